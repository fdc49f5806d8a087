// Imports of WeChat conversations: one after the other, in the background. One in five can't be read at first.

import type { ImportJob } from "../../web/connections/accounts/records";
import { now } from "../clock";
import { onBlank } from "../controls";
import { fields, get, post } from "../http";
import { collected, messagesIn } from "./local-wechat";

/**
 * Nothing ticks during an import: how far it has come is worked out from `begins` and `ends`
 * whenever someone asks, and `fails` shows only once `ends` has passed.
 */
interface Reading {
  readonly key: string;
  readonly name: string;
  readonly msgs: number;
  /** Unix milliseconds. */
  begins: number;
  ends: number;
  fails: boolean;
}

let queue: Reading[] = [];

/** However many there are, an import takes half a minute at most. */
const EACH_MS = 2500;
const ALL_MS = 30_000;

function enqueue(readings: readonly Reading[]): void {
  // Four readings get 2500 ms each, 10 seconds together; twenty get 30,000 / 20 = 1500 ms each, so
  // that the whole still takes 30 seconds.
  const each = Math.min(EACH_MS, ALL_MS / readings.length);
  let next = Math.max(now(), ...queue.slice(-1).map(({ ends }) => ends));
  for (const one of readings) {
    one.begins = next;
    one.ends = next += each;
  }
}

function rowOf({ key, name, msgs, begins, ends, fails }: Reading): ImportJob["rows"][number] {
  // The share of its time that has passed, held between 0 and 1. With 1000 of 2500 ms gone it is
  // 0.4, and of 200 messages 80 count as read.
  const part = Math.min(1, Math.max(0, (now() - begins) / (ends - begins)));
  const state = part === 0 ? "queued" : part < 1 ? "running" : fails ? "failed" : "done";
  return {
    key,
    name,
    state,
    n: fails ? 0 : Math.floor(part * msgs),
    err: state === "failed" ? "聊天记录的文件正被微信占用" : "",
  };
}

function status(): ImportJob {
  const rows = queue.map(rowOf);
  const count = (state: string) => rows.filter((row) => row.state === state).length;
  const [done, failed] = [count("done"), count("failed")];
  const state = rows.length === 0 ? "idle" : done + failed === rows.length ? "done" : "running";
  // Asking for the status also changes something: a conversation whose import has failed no longer
  // counts as collected, until a retry adds it again.
  for (const row of rows) if (row.state === "failed") collected.delete(row.key);
  return {
    state,
    total: rows.length,
    done,
    failed,
    msgs: rows.reduce((sum, { n }) => sum + n, 0),
    note: "",
    rows,
  };
}

/** For the card of the source; nothing while there is none. */
export function importSummary(): ImportJob | undefined {
  // The card gets the totals without the rows.
  return queue.length > 0 ? { ...status(), rows: [] } : undefined;
}

get("/api/connectors/wechat/import/status", status);

post("/api/connectors/wechat/import", ({ body }) => {
  const wanted = fields(
    body,
    { friends: [] as string[], groups: [] as string[], names: {} as Record<string, string> },
    { since: {} },
  );
  const keys = [...wanted.friends, ...wanted.groups];
  const readings = keys.map(
    (key, i): Reading => ({
      key,
      name: wanted.names[key] ?? "",
      msgs: messagesIn(key),
      begins: 0,
      ends: 0,
      fails: i % 5 === 1,
    }),
  );
  // A finished list is replaced, so that its totals don't mix with the new ones; a running one
  // grows.
  if (status().state !== "running") queue = [];
  // Must come before the push: `enqueue` looks at the last reading in the queue to find when the
  // work before it ends, and the new ones still have 0 there.
  enqueue(readings);
  queue.push(...readings);
  for (const key of keys) collected.add(key);
  return status();
});

post("/api/connectors/wechat/import/retry", ({ body }) => {
  const { keys } = fields(body, { keys: [] as string[] });
  // Only failures that already show can be tried again; an empty list of keys means all of them.
  const again = queue.filter(
    ({ key, fails, ends }) => fails && ends <= now() && (keys.length === 0 || keys.includes(key)),
  );
  for (const one of again) {
    one.fails = false;
    collected.add(one.key);
  }
  // The same objects move to the end, so the times that `enqueue` then sets on `again` are those
  // that the queue shows.
  queue = [...queue.filter((one) => !again.includes(one)), ...again];
  enqueue(again);
  return status();
});

/**
 * Only the list of imports goes; `collected` keeps its keys.
 */
const forget = (): void => {
  queue = [];
};
post("/api/connectors/wechat/import/dismiss", forget);
onBlank(forget);
