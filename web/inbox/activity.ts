// What the Vozud has been doing, a line for each thing, by day, for a period that the owner chooses.

import { latest } from "../core/asking";
import { type Exposed, expose, theElement, theValue } from "../core/by-name";
import { type IconName, icon } from "../core/drawing/icons";
import { mdActivity } from "../core/drawing/markdown";
import { isMobileMode } from "../core/layout";
import { draw, html, type Markup, type Part } from "../core/markup";
import { onReread, pageEvery, viewGuard } from "../core/page";
import { btn, pressable } from "../core/page-parts/buttons";
import { openPage } from "../core/page-parts/pages";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { errCard } from "../core/toasts/toast";
import { fmtHM, MINUTE_MS, timeOf } from "../core/words/format";
import { exportActivity } from "./export";
import { choose, period, periodQuery } from "./period";
import { ACTIVITY, type ActivityEntry } from "./records";

const SHOWN = 100;
/** What says that somebody's fingerprint is meant. */
const FINGERPRINT = /^[\w-]{22}$/;

/** The desktop draws most of them, the phone writes each as a sign. */
const KINDS: Readonly<Record<string, readonly [desktop: IconName | Markup, phone: string]>> = {
  task_received: ["task", "📋"],
  task_sent: ["mail", "📬"],
  task_delivered: ["box", "📦"],
  task_accepted: [html`🤝`, "🤝"],
  profile_updated: ["card", "🪪"],
  profile_publish: ["card", "🪪"],
  conversation: ["chat", "💬"],
  research: ["search", "🔍"],
  autonomy: [html`⚡`, "⚡"],
  settlement: [html`✓`, "✓"],
  group_send: ["chat", "📝"],
};

function signOf(kind: string): Part {
  const [desktop, phone] = KINDS[kind] ?? ["doc", "📝"];
  if (isMobileMode()) return phone;
  return typeof desktop === "string" ? icon(desktop) : desktop;
}

/** Leads to what an entry speaks of. */
function chipHTML({ kind, ref, mission_id, task_title }: ActivityEntry): Part {
  if (!ref) return false;
  const link = (address: string, sign: string, word: Part) =>
    pressable(address, "activity-ref", html`${sign} ${word} ›`);
  if (kind.startsWith("task") || mission_id) {
    const title = task_title ? html`<span data-no-i18n>${task_title}</span>` : html`<span>查看任务</span>`;
    return link(`#/tasks/detail/${encodeURIComponent(mission_id || ref)}`, "🔗", title);
  }
  if (kind === "autonomy") return link("#/proposals", "⚡", html`<span>查看待确认</span>`);
  if (FINGERPRINT.test(ref))
    return link(`#/chat/${encodeURIComponent(ref)}`, "💬", html`<span>打开聊天</span>`);
  return html`<span class="activity-ref" data-no-i18n>${ref}</span>`;
}

function entryHTML(entry: ActivityEntry): Markup {
  const time = timeOf(entry.ts);
  return html`<li><i aria-hidden="true">${signOf(entry.kind)}</i><div class="md" data-no-i18n>${mdActivity(entry.summary)}</div><time>${time && fmtHM(time)}</time>${chipHTML(entry)}</li>`;
}

/** The year says itself only where it isn't this one. */
function dayOf({ ts }: ActivityEntry): string {
  const date = timeOf(ts);
  if (!date) return "";
  const year = date.getFullYear() === new Date().getFullYear() ? "" : `${date.getFullYear()}年`;
  return `${year}${date.getMonth() + 1}月${date.getDate()}日`;
}

function timelineHTML(entries: readonly ActivityEntry[]): Markup {
  if (!entries.length) return html`<div class="empty">${icon("history")}<p>暂无动态</p></div>`;
  const days = new Map<string, ActivityEntry[]>();
  for (const entry of entries) {
    const day = dayOf(entry);
    days.set(day, [...(days.get(day) ?? []), entry]);
  }
  return html`${[...days].map(([day, rows]) => html`<section class="section"><header><h2>${day}</h2></header><ol class="activity">${rows.map(entryHTML)}</ol></section>`)}${entries.length >= SHOWN && html`<p class="activity-rest">这里只列最近 ${SHOWN} 条，导出的是全部。</p>`}`;
}

const BOUNDS = { from: "起", to: "止" };
type Bound = keyof typeof BOUNDS;

/** The period that is on screen. */
let shown = "";
const ask = latest();

/** Of several periods chosen quickly only the latest shows. */
async function read(): Promise<void> {
  const host = document.getElementById("activity");
  if (!host) return;
  const isLatest = ask();
  const alive = viewGuard();
  shown = periodQuery();
  // In a field that the owner has touched, their own value stays. Firefox would empty one that is no whole date yet.
  for (const name of ["from", "to"] as const) {
    const field = document.getElementById(`activity-${name}`) as HTMLInputElement;
    if (field.value) field.defaultValue = period()[name];
  }
  let markup: Markup;
  try {
    const reply = await api(`/api/a2a/activity?limit=${SHOWN}&${shown}`);
    markup = timelineHTML(fit(ACTIVITY, reply).entries);
  } catch (failure) {
    // What can't be read must not look like a quiet day; what is shown already stays.
    if (!host.querySelector(".spin, [data-failed]")) return;
    markup = errCard(failure, btn("重试", on.activityAgain()));
  }
  if (isLatest() && alive()) draw(host, markup);
}

/** In both layouts. */
export async function viewActivity(): Promise<void> {
  const field = (name: Bound) =>
    html`<label>${BOUNDS[name]}<input class="inp" type="datetime-local" id="activity-${name}" data-passing value="${period()[name]}" onchange="${on.activityBound(name, theValue)}"></label>`;
  const body = openPage({
    title: "活动日志",
    soft: "分身最近在做什么——工作流水，摘要级记录",
    back: "#/me",
  });
  draw(
    body,
    html`<div class="activity-period">${field("from")}${field("to")}${btn("导出", on.activityExport(theElement), "plain", "download", html`data-busy="导出中…"`)}</div><div id="activity"><div class="spin">载入中…</div></div>`,
  );
  onReread(read);
  pageEvery(MINUTE_MS, followDay);
  await read();
}

/** The page may be open at midnight. */
function followDay(): void {
  if (periodQuery() !== shown) activityAgain();
}

function activityAgain(): void {
  draw(document.getElementById("activity")!, html`<div class="spin">载入中…</div>`);
  read();
}

function activityBound(name: Bound, value: string): void {
  choose(name, value);
  activityAgain();
}

const activityExport = (button: HTMLElement): Promise<void> => exportActivity(button as HTMLButtonElement);

const on = expose({ activityAgain, activityBound, activityExport });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
