// A log of 200 MB that takes no room: all of its lines are equally long, so any part of it can be made up as it is read.

import type { Stored } from "../answers";

const LINE = 100;
const LINES = 2 * 1024 * 1024;
const START = Date.UTC(2026, 10, 1);
const EVERY_MS = 2140;

const EVENTS = [
  "INFO  收集器 mail 取到 3 封新邮件",
  "INFO  事项 m1 往前走了一步",
  "DEBUG 心跳，没有新的事情",
  "WARN  日历没有回答，过一会儿再问",
  "INFO  Wiki 记下一条",
];

/** One line; its last word fills it up. */
function line(n: number): string {
  const text = `${new Date(START + n * EVERY_MS).toISOString()} ${EVENTS[n % EVENTS.length]} #${n + 1} `;
  const room = LINE - 1 - Buffer.byteLength(text);
  return `${text}${(n * 0x9e3779b1).toString(16).padStart(room, "0").slice(-room)}\n`;
}

export const longLog: Stored = {
  length: LINE * LINES,
  subarray(from, to) {
    const first = Math.floor(from / LINE);
    const count = Math.ceil(to / LINE) - first;
    const lines = Buffer.from(Array.from({ length: count }, (_, i) => line(first + i)).join(""));
    return lines.subarray(from - first * LINE, to - first * LINE);
  },
};
