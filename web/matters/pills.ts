// What a matter is at, in a word and a soft line. Both come out of the one sentence that the Vozud wrote; nothing is added
// to it. A matter with parts stands where the most urgent of them stands.

import { html, type Markup } from "../core/markup";
import { statusPill, type Tone } from "../core/page-parts/pieces";
import { daysAgo, fmtAgo, fmtHM, fmtMonthDay, HOUR_MS, timeOf } from "../core/words/format";
import { t } from "../core/words/labels";
import type { MatterRow } from "./records";

interface Pill {
  readonly cls: "you" | "doing" | "doing run" | "doing wait" | "done" | "cand";
  readonly text: string;
  readonly sub: string;
}

type Kid = Omit<MatterRow, "kids" | "kid_you" | "unplaced_n">;
/** A row of the list, one of its kids, or the whole matter. */
type Shown = Pick<MatterRow, "status" | "group" | "line" | "kids">;

// stays Chinese: the Vozud's sentences begin so
const BEGINNINGS = {
  toConfirm: "待你确认，",
  doing: "正在办：",
  queued: "排着队，",
  byHand: "要你动手：",
  decide: "等你定：",
  tell: "要你给信息：",
  done: "已办完，",
  waiting: "在等：",
} as const;

/** What follows a beginning; undefined when the line begins otherwise. */
function after(line: string, beginning: keyof typeof BEGINNINGS): string | undefined {
  const text = BEGINNINGS[beginning];
  return line.startsWith(text) ? line.slice(text.length) : undefined;
}

const SHORT = 5;

export function mtpPill(row: Shown): Pill {
  const { status, group, line } = row;
  if (status === "parent") return mtpParentPill(row);
  if (status === "candidate") return { cls: "cand", text: "候选", sub: line };
  if (status === "paused") return { cls: "doing wait", text: "已暂停", sub: "" };
  if (status === "wait_confirm")
    return { cls: group === "you" ? "you" : "done", text: "待你确认", sub: after(line, "toConfirm") ?? "" };
  if (group === "you") return waitingPill(line);
  if (group === "done") return donePill(status, line);
  if (status === "running") return { cls: "doing run", text: "在办", sub: after(line, "doing") ?? "" };
  if (status === "wait_external") return externalPill(line);
  return { cls: "doing wait", text: "排队", sub: after(line, "queued") ?? "" };
}

function waitingPill(line: string): Pill {
  const byHand = after(line, "byHand");
  if (byHand !== undefined) return { cls: "you", text: "要你动手", sub: byHand };
  const sub = after(line, "decide") ?? after(line, "tell") ?? (line === "要你给信息" ? "" : line);
  return { cls: "you", text: "等你", sub };
}

const ENDED: Readonly<Record<string, string>> = { failed: "没办成", cancelled: "不办了" };

function donePill(status: string, line: string): Pill {
  // stays Chinese: sentences that say no more than the pill
  const says = ["已办完", "没办成", "不办了"].includes(line) ? "" : after(line, "done") || line;
  return { cls: "done", text: ENDED[status] ?? "办完", sub: says };
}

function externalPill(line: string): Pill {
  const pill = (text: string, sub: string): Pill => ({ cls: "doing wait", text, sub });
  if (line.startsWith("到 ")) return pill("等到点", line);
  if (line === "在等外面的回音") return pill("在等", "");
  const whatFor = after(line, "waiting");
  if (whatFor !== undefined) return pill("在等", whatFor);
  return line.startsWith("等") && [...line].length <= SHORT ? pill(line, "") : pill("在等", line);
}

/** The most urgent first; 9 is over. */
function mtpKidRank({ group, status }: Shown): number {
  if (group === "done") return 9;
  if (group === "you") return 0;
  return status === "running" ? 1 : status === "wait_external" ? 2 : 3;
}

function mtpParentPill({ kids = [], line }: Shown): Pill {
  const live = kids.filter((kid) => mtpKidRank(kid) < 9);
  const [first] = live.sort((a, b) => mtpKidRank(a) - mtpKidRank(b));
  if (!first) return { cls: "doing", text: "在办", sub: line === "在办" ? "" : line };
  const { cls, text, sub } = mtpPill(first);
  return { cls, text, sub: sub ? `${first.title} · ${sub}` : first.title };
}

const TONES: Record<string, Tone> = { you: "waits", doing: "going", done: "over", cand: "over" };

/** What is at work blinks, what waits is a ring. */
export function mtpPillHTML({ cls, text }: Pill): Markup {
  const [kind, way] = cls.split(" ");
  const dot = kind === "doing" && html`<i class="matter-dot ${way}"></i>`;
  return kind === "cand"
    ? html`<span class="chip open">${text}</span>`
    : statusPill(TONES[kind!]!, html`${dot}${text}`);
}

/** The word and the look of a matter below another one, which stands still when that one does. */
export function kidState(kid: Kid, parent: Shown): { cls: string; word: string } {
  const word = mtpPill(kid).text;
  if (kid.group === "done") return { cls: "k-done", word };
  const frozen = { paused: "已暂停", cancelled: "不办了" }[parent.status];
  if (frozen || kid.status === "paused") return { cls: "k-frz", word: frozen ?? word };
  if (kid.group === "you") return { cls: "k-you", word };
  return { cls: kid.status === "running" ? "k-run" : "k-wait", word };
}

/** How long ago, on rows and heads. Hours count within the same day, and for a while past midnight. */
export function mtpAgo(at: string): string {
  const time = timeOf(at);
  if (!time) return "";
  const days = daysAgo(time);
  const older = () => (days === 1 ? "昨天" : fmtMonthDay(time));
  return t(fmtAgo(time, { untilMs: days === 0 ? Infinity : 6 * HOUR_MS, older }));
}

/** "今天 09:05", in a history. */
export function mtpWhen(at: string): string {
  const time = timeOf(at);
  return time ? `${mtpDay(at)} ${fmtHM(time)}` : "";
}

export function mtpDay(at: string): string {
  const time = timeOf(at);
  if (!time) return "";
  return daysAgo(time) === 0 ? t("今天") : t(fmtMonthDay(time));
}
