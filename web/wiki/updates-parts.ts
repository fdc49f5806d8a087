// What both layouts show a change of the wiki with: its marks, the list by days, what can be done about it, and the
// question before that is done.

import { type Exposed, expose, theValue } from "../core/by-name";
import { drawRows, keepFocus, type Row } from "../core/drawing/keyed";
import { isMobileMode } from "../core/layout";
import { drawChanged, html, type Markup } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { statusPill, type Tone } from "../core/page-parts/pieces";
import { askBeforeReload } from "../core/requests/unsaved";
import { errCard } from "../core/toasts/toast";
import { daysAgo, fmtHM, timeOf } from "../core/words/format";
import { t } from "../core/words/labels";
import type { WikiUpdate } from "./records";
import { on as feed, WU, wuHasUnread, wuReject, wuRevert } from "./updates";

const ACTIONS: Readonly<Record<string, readonly [label: string, tone: Tone]>> = {
  new: ["新记", "fine"],
  mod: ["修改", "going"],
  del: [t("deleted"), "failed"],
  mrg: ["合并", "over"],
};
export function actionPill(action: string): Markup | false {
  const known = Object.hasOwn(ACTIONS, action) && ACTIONS[action]!;
  return known && statusPill(known[1], known[0]);
}

const KINDS: Readonly<Record<string, string>> = { P: "偏好", F: "事实", C: "承诺" };
export const kindOf = ({ entry_id }: WikiUpdate): string | undefined => KINDS[entry_id[0] ?? ""];

/** How an entry stands. A whole file has no standing. */
const STANDINGS: Readonly<Record<string, Tone>> = {
  主人确认: "fine",
  主人说过: "fine",
  推断: "over",
  主人推翻过: "failed",
  已被替代: "failed",
};
export const hasStanding = ({ status }: WikiUpdate): boolean => Object.hasOwn(STANDINGS, status);
export const standingPill = ({ status }: WikiUpdate): Markup | false =>
  status !== "" && statusPill((Object.hasOwn(STANDINGS, status) && STANDINGS[status]) || "over", status);

export function wuDayLabel(time: string, now = new Date()): string {
  const date = timeOf(time);
  if (!date) return "";
  const days = daysAgo(date, now);
  if (days === 0) return "今天";
  if (days === 1) return "昨天";
  const day = `${date.getMonth() + 1} 月 ${date.getDate()} 日`;
  return date.getFullYear() === now.getFullYear() ? day : `${date.getFullYear()} 年 ${day}`;
}

export const wuHM = (time: string): string => {
  const date = timeOf(time);
  return date ? fmtHM(date) : "";
};

interface Day {
  readonly label: string;
  readonly items: WikiUpdate[];
}

/** Neighbours of the same day. */
function byDay(items: readonly WikiUpdate[]): Day[] {
  const now = new Date();
  const days: Day[] = [];
  for (const item of items) {
    const label = wuDayLabel(item.time, now);
    if (days.at(-1)?.label !== label) days.push({ label, items: [] });
    days.at(-1)!.items.push(item);
  }
  return days;
}

/** Where the list stands: its days, and below them what there is to say. */
export const listFrame = (): Markup => html`<div class="wu-days"></div><div class="wu-end"></div>`;

/** Draws the list into its frame. Of thousands of changes only those are touched that look different now. */
export function drawList(
  host: Element,
  items: readonly WikiUpdate[],
  head: (day: Day, first: boolean) => Markup,
  row: (item: WikiUpdate) => Markup,
  state: (item: WikiUpdate) => Pick<Row, "made">,
): void {
  const [list, end] = [host.querySelector(".wu-days")!, host.querySelector(".wu-end")!];
  const days = byDay(WU.failure ? [] : items);
  const frame = html`<section><header class="wu-day"></header><div class="m-cells"></div></section>`;
  drawRows(
    list,
    days.map(({ label }) => ({ key: label, markup: frame })),
  );
  for (const [i, day] of days.entries()) {
    const [top, rows] = list.children[i]!.children as unknown as [Element, Element];
    drawChanged(top, head(day, i === 0));
    drawRows(
      rows,
      day.items.map((item) => ({ key: item.id, markup: () => row(item), ...state(item) })),
      keepFocus,
    );
  }
  drawChanged(end, endHTML(items.length));
}

function endHTML(shown: number): Markup {
  if (WU.loading) return html`<p class="wu-loading">加载中…</p>`;
  const why = WU.failure || WU.stuck;
  if (why) return errCard(why, btn("重试", feed.wuAgain()));
  const none = WU.loaded && shown === 0 && !WU.next;
  return html`${none && html`<p class="empty">${WU.items.length > 0 ? "没有" : "还没有改动"}</p>`}`;
}

export const readAll = (): Markup | false =>
  wuHasUnread() &&
  html`<button type="button" class="link-btn" onclick="${feed.wuReadAll()}">全部已读</button>`;

/** What the owner can do about a change: an entry is wrong, a whole file goes back to what it was. */
export type Step = "reject" | "revert";

export function stepOf({ rejectable, revertable, entry_id, patch }: WikiUpdate): Step | undefined {
  if (entry_id) return rejectable ? "reject" : undefined;
  return revertable && patch != null ? "revert" : undefined;
}

export function actionsHTML(item: WikiUpdate, ask: Record<Step, Markup>): Markup {
  const step = stepOf(item);
  return html`${item.exists && btn(t("打开 Wiki 页面"), feed.wuOpenPage(item.id), "plain", "open")}${
    step === "reject" && btn(t("这条记错了"), ask.reject, "danger", "flag")
  }${step === "revert" && btn(t("撤回这次修改"), ask.revert, "danger", "undo")}`;
}

/** Why entries are wrong, as far as the owner has written it. It lasts until it is sent or called off. */
const reasons = new Map<string, string>();
askBeforeReload(() => [...reasons.values()].some(Boolean));
const wuNoteReason = (entry: string, reason: string): void => void reasons.set(entry, reason);
export const forgetReason = ({ entry_id }: WikiUpdate): boolean => reasons.delete(entry_id);

export function questionHTML(step: Step, item: WikiUpdate, cancel: Markup, go: Markup): Markup {
  const { title, entry_id } = item;
  const ask = (question: Markup, word: string) =>
    html`<div class="wu-ask">${question}<div class="btns">${btn("取消", cancel)}${btn(word, go, "danger", undefined, "data-for-good")}</div></div>`;
  if (step === "revert")
    return ask(
      html`<p data-no-i18n>${t("撤回这次修改，「{title}」回到改之前的样子？", { title })}</p>`,
      "撤回",
    );
  return ask(
    html`<p>标成〔主人推翻过〕，分身以后不再用这条？</p>
      <input class="inp" placeholder="原因（可不填）" aria-label="原因（可不填）" id="wu-reason-${entry_id}" value="${reasons.get(entry_id)}" oninput="${on.wuNoteReason(entry_id, theValue)}">`,
    "标成推翻",
  );
}

/** Does what the question was about. Says whether the daemon has taken it; `close` closes the question. */
export async function carryOut(
  step: Step,
  item: WikiUpdate,
  button: HTMLButtonElement,
  close: () => void,
): Promise<boolean> {
  button.disabled = true;
  const field = button.closest(".wu-ask")?.querySelector("input");
  field?.toggleAttribute("readonly", true);
  const sent = () => {
    forgetReason(item);
    close();
  };
  const reason = reasons.get(item.entry_id)?.trim() ?? "";
  // On the desktop the owner may be reading about another change by then.
  const at = isMobileMode() ? undefined : button;
  const done = step === "reject" ? await wuReject(item, reason, sent, at) : await wuRevert(item, sent, at);
  button.disabled = false;
  field?.toggleAttribute("readonly", false);
  return done;
}

const on = expose({ wuNoteReason });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
