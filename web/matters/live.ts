// The run that works on the open matter, step by step, for as long as it goes on. Its record stands in the history
// afterwards; the matter is then read again.

import { ProcessPanel } from "../chat/steps/panel";
import type { Row } from "../core/drawing/keyed";
import { html, type Markup } from "../core/markup";
import { onPageEnd, type Stop } from "../core/page";
import { statusDot } from "../core/page-parts/pieces";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { t } from "../core/words/labels";
import { LIVE, type Live, type Matter } from "./records";
import { matters, pathOf } from "./state";

const MTL_POLL_MS = 2500;
const MTL_IDLE_MS = 5000;
const MTL_MAX = 500;

interface Held {
  /** Where in the run the first step stands. */
  readonly base: number;
  readonly steps: Live["steps"];
}

const NONE: Held = { base: 0, steps: [] };

let followed = "";
let stop: Stop = () => {};
let held = NONE;
let view: Live | null = null;
/** The run at whose end the matter was read again. */
let reloaded = "";

/** Adds what has come; the last step may have grown and come again. After a gap only the newest steps are held. */
export function matterLiveMerge({ base, steps }: Held, reply: Pick<Live, "from" | "steps">): Held {
  const at = reply.from - base;
  const fits = steps.length > 0 && at >= 0 && at <= steps.length;
  const all = fits ? [...steps.slice(0, at), ...reply.steps] : reply.steps;
  const from = fits ? base : reply.from;
  const over = Math.max(0, all.length - MTL_MAX);
  return { base: from + over, steps: all.slice(over) };
}

/**
 * Follows the open matter while something may be at work on it. `paint` draws what has changed, and `end` reads the
 * matter again.
 */
export function matterLiveStart(m: Matter, paint: () => void, end: () => void): void {
  stop();
  if (m.id !== followed) {
    reloaded = "";
    clear();
  }
  followed = m.id;
  if (!m.live_session && (m.group !== "doing" || m.paused)) return clear();
  let timer: ReturnType<typeof setTimeout>;
  let over = false;
  stop = onPageEnd(() => {
    over = true;
    clearTimeout(timer);
  });
  const tick = async () => {
    const after = held.base + held.steps.length;
    const reply = await api(`${pathOf(m.id)}/live?after=${view ? after : 0}`).catch(() => null);
    if (over) return;
    timer = setTimeout(tick, reply ? take(m, fit(LIVE, reply), paint, end) : 2 * MTL_IDLE_MS);
  };
  tick();
}

function clear(): void {
  held = NONE;
  view = null;
}

/** Takes over an answer, and says when to ask again. */
function take(m: Matter, reply: Live, paint: () => void, end: () => void): number {
  const isRecorded = m.timeline.some(({ kind, session }) => kind === "session" && session === reply.session);
  if (!reply.session || (reply.done && isRecorded)) {
    if (view) {
      clear();
      paint();
    }
    return MTL_IDLE_MS;
  }
  if (view && view.session !== reply.session) {
    clear();
    // What was asked for were the later steps of the run before.
    if (reply.from > 0) return 0;
  }
  held = matterLiveMerge(held, reply);
  view = reply;
  paint();
  if (reply.more) return 0;
  if (!reply.done) return MTL_POLL_MS;
  if (reloaded !== reply.session) {
    reloaded = reply.session;
    end();
  }
  return MTL_IDLE_MS;
}

const ENDS = ["done", "cancelled", "failed"];

/** The run as a row of the detail. Its steps are brought up to date in place, with `showLive`. */
export function liveRow(): Row[] {
  if (!view) return [];
  const { session, running, total, error } = view;
  const m = matters.cur;
  const stops = running && m && (m.paused || ENDS.includes(m.status));
  const state = stops ? "正在停下" : running ? "正在做" : "刚做完";
  const last = running
    ? ""
    : error
      ? t("这一轮中途出错：{message}", { message: error })
      : "这一轮办完了，正在整理结果…";
  return [
    { key: `live ${session} head`, markup: headHTML(state, running, total) },
    { key: `live ${session}`, made: "", markup: () => html`<div>${panelHTML(view!)}</div>` },
    ...(last ? [{ key: `live ${session} end`, markup: html`<p class="matter-soft">${last}</p>` }] : []),
  ];
}

const headHTML = (state: string, running: boolean, total: number): Markup =>
  html`<p class="matter-live">${statusDot(running ? "going" : "over", html`<b>${state}</b>`)} <span>${total.toLocaleString()} 步</span></p>`;

const keyOf = (run: string) => `mlive:${run}`;

function optionsOf({ running, runner, model }: Live) {
  const folded = {
    kind: "folded",
    text: `（前 ${held.base} 步没有显示，办完后点「看全过程」看完整记录）`,
  };
  return {
    steps: held.base > 0 ? [folded, ...held.steps] : held.steps,
    live: running,
    meta: { runner, model },
    emptyLive: "（刚开始，正在读资料…）",
  };
}

const panelHTML = (run: Live): Markup =>
  ProcessPanel.render({ id: keyOf(run.session), collapsed: false, ...optionsOf(run) });

/** Brings the steps up to date, where the owner is reading. */
export function showLive(area: Element): void {
  if (!view) return;
  ProcessPanel.update(keyOf(view.session), optionsOf(view));
  ProcessPanel.mount(area);
}
