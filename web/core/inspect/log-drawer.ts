// The log of an app's or a collector's runs in the drawer, as it is being written.

import { once } from "../asking";
import { type Exposed, expose } from "../by-name";
import { icon } from "../drawing/icons";
import { drawRows, type Row } from "../drawing/keyed";
import { html, type Markup } from "../markup";
import { api } from "../requests/daemon";
import { on as actions } from "../requests/panel-actions";
import { restBelow } from "../scrolling/follow";
import { fit, type Shaped } from "../shape";
import { drawerEvery, openDrawer } from "../surfaces/drawer";
import { messageOf } from "../toasts/toast";
import { fmtClock } from "../words/format";

/** A log as the daemon answers it, the oldest line first. */
export const LOG = [{ time: "", level: "", msg: "" }];
export type LogLine = Shaped<typeof LOG>[number];

const EVERY_MS = 1500;
const NEAR_PX = 60;

/** `channel` names the log: `app-<name>`, `collector-<id>`. */
export function openLogDrawer(channel: string, sub = ""): void {
  const title = channel.startsWith("collector-") ? "📜 采集日志" : "📜 应用日志";
  const tools = html`<span class="log-live">实时 · 每 1.5s 刷新</span>
    <button type="button" class="tool" onclick="${on.fillLogDrawer(channel)}">${icon("refresh")}立即刷新</button>
    <button type="button" class="tool" title="立即终止正在运行的 Agent 进程；这不是关闭日志窗口" onclick="${actions.doStop()}">■ 停止运行</button>`;
  openDrawer(title, sub || channel, html`<p>载入中…</p>`, tools);
  known = [];
  // One question at a time, however long its answer takes: "停止运行" needs one of the browser's few connections.
  const fill = once(() => fillLogDrawer(channel));
  fill();
  drawerEvery(EVERY_MS, fill);
}

/** The rows of the log in the open drawer. They stay when a later read fails. */
let known: readonly Row[] = [];

async function fillLogDrawer(channel: string): Promise<void> {
  const body = document.getElementById("drawer-body");
  if (!body) return;
  const read = await api(`/api/logs?channel=${encodeURIComponent(channel)}`).then(
    (reply) => ({ rows: logRows(fit(LOG, reply)) }),
    (failure) => ({ failed: { key: "failure", markup: unread(failure) } }),
  );
  // It may be the log of another channel by now.
  if (!body.isConnected) return;
  if ("rows" in read) known = read.rows;
  drawLog(body, "rows" in read ? known : [...known, read.failed]);
}

/** Below what is known already; the next look comes by itself. */
const unread = (failure: unknown): Markup =>
  html`<p class="none" data-i18n>载入失败: <span>${messageOf(failure)}</span></p>`;

/** Shows the rows of a log, and its end to whoever isn't reading further up. */
export function drawLog(area: Element, rows: readonly Row[]): void {
  const follow = restBelow(area) < NEAR_PX;
  if (drawRows(area, rows) && follow) area.scrollTop = area.scrollHeight;
}

/** Lines that are there already stay as they are, so the owner can read and select while others come. */
export function logRows(lines: readonly LogLine[], none = "（暂无日志）"): Row[] {
  if (lines.length === 0) return [{ key: "none", markup: html`<p class="none">${none}</p>` }];
  const times = new Map<string, number>();
  const rows = lines.map((line) => {
    const made = `${line.time} ${line.level} ${line.msg}`;
    const nth = (times.get(made) ?? 0) + 1;
    times.set(made, nth);
    return { key: `${nth} ${made}`, made, markup: () => logLineHTML(line) };
  });
  return [...rows, { key: "live", markup: html`<i class="log-cursor"></i>` }];
}

const KINDS: Readonly<Record<string, string>> = { error: "e", warn: "w" };

export function logLineHTML({ time, level, msg }: LogLine): Markup {
  return html`<div class="log-l" data-no-i18n><span class="t">${fmtClock(time)}</span> <span class="${KINDS[level] ?? "i"}">${level.toUpperCase().padEnd(5)}</span> ${msg}</div>`;
}

export const on = expose({ openLogDrawer, fillLogDrawer });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
