// The scripts that a matter has left running on the owner's computer, beside its detail on the desktop: their list, or the
// log of one.

import { type Exposed, expose } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { drawRows, type Row } from "../core/drawing/keyed";
import { qzCopy } from "../core/input/copy";
import { html, type Markup, type Part } from "../core/markup";
import { pageEvery, type Stop } from "../core/page";
import { iconBtn } from "../core/page-parts/buttons";
import { api } from "../core/requests/daemon";
import { deed, hasBecome } from "../core/requests/deed";
import { chatScrollApply, chatScrollSnap } from "../core/scrolling/follow";
import { fit } from "../core/shape";
import { daysAgo, fmtAge, fmtHM, MINUTE_MS, timeOf } from "../core/words/format";
import { mtpAgo } from "./pills";
import { WATCH_LOG, WATCHES, type Watch, type WatchLog } from "./records";
import { pathOf } from "./state";

const MTW_POLL = 4000;

/**
 * The one state that all of this shares. mtwAttach picks the matter, refresh fills list and log
 * from the daemon, the buttons change sel and src, and paint draws whatever stands here. An empty
 * sel means that the list shows; a sel with a null log means that the log is still loading.
 */
const _mtw = {
  /** The matter. */
  id: "",
  list: [] as readonly Watch[],
  /** The script whose log is open. */
  sel: "",
  src: false,
  log: null as WatchLog | null,
};
/**
 * Does nothing at first, so that mtwAttach can call it without asking whether a poll runs.
 */
let stop: Stop = () => {};

/** Shows the scripts of this matter, and keeps them current while it is on screen. */
export function mtwAttach(id: string): void {
  // Attaching the same matter again keeps the open log; only another one starts afresh.
  if (id !== _mtw.id) Object.assign(_mtw, { id, list: [], sel: "", src: false, log: null });
  // The former poll ends before a new one starts, or each attach would add another. An empty id
  // leaves none running.
  stop();
  paint();
  if (!id) return;
  stop = pageEvery(MTW_POLL, () => (document.hidden ? undefined : refresh()));
  refresh();
}

/**
 * Nothing is written until the answers are in, so a failed request leaves list and log as they
 * were. The matter or the script can change during each wait, hence the comparisons with _mtw
 * afterwards.
 */
async function refresh(): Promise<void> {
  const { id } = _mtw;
  const base = `${pathOf(id)}/watches`;
  try {
    const list = fit(WATCHES, await api(base)).watches;
    // Read after the first wait, so a script opened meanwhile gets its log in this same turn.
    const { sel } = _mtw;
    const log =
      sel && list.some((watch) => watch.id === sel)
        ? fit(WATCH_LOG, await api(`${base}/${encodeURIComponent(sel)}`))
        : null;
    if (id !== _mtw.id) return;
    _mtw.list = list;
    // Another script was opened, or the log closed, while this one loaded: the list still counts,
    // the log doesn't.
    if (sel !== _mtw.sel) return paint();
    // Without a log, either none was open or its script has left the list; both lead back to the
    // list.
    Object.assign(_mtw, log ? { log } : { log, sel: "", src: false });
  } catch {
    // What is known stays; the next turn asks again.
    return;
  }
  paint();
}

function paint(): void {
  const host = document.getElementById("mtw-sec");
  if (!host) return;
  const { list, sel, log } = _mtw;
  const none = list.length === 0;
  if (host.hidden !== none) host.hidden = none;
  // Until the log arrives, the script's entry in the list stands in, so its name and state show at
  // once.
  const chosen = log?.id === sel ? log : list.find(({ id }) => id === sel);
  const box = host.querySelector<HTMLElement>(".script-log");
  const before = chatScrollSnap(box, true);
  drawRows(host, chosen ? logRows(chosen) : listRows(list));
  const after = host.querySelector<HTMLElement>(".script-log");
  // The same box gets back the position measured before drawing; a new one starts at its end.
  if (after) chatScrollApply(after, box === after ? before : { stick: true, top: 0 });
}

/** How it stands, and for how long. */
function stateHTML({ status, retrying, since }: Watch): Markup {
  if (status === "running" && retrying) return html`出错了，正在重试`;
  if (status === "paused") return html`已暂停`;
  // A status that isn't named here reads as stopped.
  const word = { running: "运行中", failed: "出错停了", done: "已结束" }[status] ?? "已停";
  const time = status === "running" ? durationText(since) : mtpAgo(since);
  return html`<span>${word}</span>${!!time && html` · <span>${time}</span>`}`;
}

/**
 * Retrying comes before running, so a script that runs but keeps failing looks like an error.
 */
const lookOf = ({ status, retrying }: Watch): string =>
  status === "failed" || retrying ? "err" : status === "running" ? "run" : "off";

function durationText(since: string): string {
  const time = timeOf(since);
  if (!time) return "";
  const ms = Date.now() - time.getTime();
  // A start slightly ahead of this computer's clock gives a negative span, which also reads as
  // just now.
  return ms < MINUTE_MS ? "刚刚" : fmtAge(ms);
}

function clock(at: string): string {
  const time = timeOf(at);
  if (!time) return "";
  // Today gives "09:05", another day "3-7 09:05"; getMonth counts from 0.
  return daysAgo(time) === 0 ? fmtHM(time) : `${time.getMonth() + 1}-${time.getDate()} ${fmtHM(time)}`;
}

function listRows(list: readonly Watch[]): Row[] {
  const head = html`<header><h2>后台脚本</h2><small>${list.length}</small></header>`;
  return [
    { key: "head", markup: head },
    ...list.map((watch) => ({ key: watch.id, markup: watchHTML(watch) })),
  ];
}

function watchHTML(watch: Watch): Markup {
  const { id, name, last_line, last_at } = watch;
  const last: Part = last_line
    ? html`<small class="cut" data-no-i18n>${clock(last_at)} ${last_line}</small>`
    : html`<small>还没有新内容</small>`;
  return html`<button type="button" class="script ${lookOf(watch)}" onclick="${on.mtwOpen(id)}"><i class="matter-dot"></i><b class="cut" data-no-i18n>${name}</b><small class="cut">${stateHTML(watch)}</small>${last}${icon("chev")}</button>`;
}

function logRows(watch: Watch | WatchLog): Row[] {
  // An entry of the list has none of these fields. Missing lines show the loading text, whereas an
  // empty log shows an empty box.
  const { lines, path = "", cmd = "", source = "" } = watch as Partial<WatchLog>;
  const head = html`<header>${iconBtn("back", "返回", on.mtwBack())}<b class="cut" data-no-i18n>${watch.name}</b></header>`;
  const state = html`<div class="script-state ${lookOf(watch)}"><i class="matter-dot"></i><small class="cut">${stateHTML(watch)}</small>${iconBtn("code", "看脚本", on.mtwSrc(), html`aria-pressed="${String(_mtw.src)}"`)}${canStop(watch) && iconBtn("stop", "停", on.mtwStop())}</div>`;
  // An empty path falls through to the command, which is then also what gets copied.
  const address = path || cmd;
  const script = html`<div class="script-source"><p><code data-no-i18n>${address}</code>${iconBtn("copy", "复制地址", on.mtwCopy(address))}</p>${!!source && html`<pre data-no-i18n tabindex="0">${source}</pre>`}</div>`;
  return [
    { key: "log head", markup: head },
    { key: "state", markup: state },
    ...(_mtw.src ? [{ key: "source", markup: script }] : []),
    {
      key: `log ${watch.id}`,
      markup: html`<div class="script-log" tabindex="0">${lines?.map(lineHTML) ?? "载入中…"}</div>`,
    },
  ];
}

/** The daemon's own lines are the panel's words. */
const lineHTML = ({ at, kind, text }: WatchLog["lines"][number]): Markup =>
  html`<p class="${kind}"><time data-no-i18n>${clock(at)}</time> ${kind === "sys" ? html`<span>${text}</span>` : html`<span data-no-i18n>${text}</span>`}</p>`;

function mtwOpen(id: string): void {
  // The old log goes first, so that it never shows under the new name; refresh then loads without
  // waiting for the poll.
  Object.assign(_mtw, { sel: id, src: false, log: null });
  paint();
  refresh();
}

function mtwBack(): void {
  Object.assign(_mtw, { sel: "", src: false, log: null });
  paint();
}

function mtwSrc(): void {
  // Needs no request, since the source comes with the log.
  _mtw.src = !_mtw.src;
  paint();
}

const SAID_MS = 1200;

/** Says that it was copied only when it was. */
async function mtwCopy(text: string): Promise<void> {
  if (!(await qzCopy(text))) return;
  // Looked up after the copying, as the row may have been redrawn or closed meanwhile.
  const button = document.querySelector(".script-source .icon-btn");
  button?.classList.add("copied");
  setTimeout(() => button?.classList.remove("copied"), SAID_MS);
}

/**
 * Decides both whether the stop button shows and whether a stop has taken effect, so a paused
 * script counts as not yet stopped.
 */
const canStop = ({ status }: Pick<Watch, "status">): boolean => ["running", "paused"].includes(status);

async function mtwStop(): Promise<void> {
  // Taken before the request, so that opening another script meanwhile can't change which one is
  // stopped or checked.
  const { id, sel, list } = _mtw;
  const path = `${pathOf(id)}/watches/${encodeURIComponent(sel)}`;
  const name = list.find((watch) => watch.id === sel)?.name ?? sel;
  await deed<unknown>(`脚本「${name}」没停下`, (send) => send(`${path}/stop`, "POST", {}), {
    look: hasBecome(
      { status: "running" },
      async () => fit(WATCH_LOG, await api(path)),
      (now) => !canStop(now),
    ),
    stops: true,
  });
  await refresh();
}

const on = expose({ mtwOpen, mtwBack, mtwSrc, mtwCopy, mtwStop });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
