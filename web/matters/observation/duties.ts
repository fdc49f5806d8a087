// Running one of the engine's own duties by hand, from where it has last read on or from another time.

import type { ApiError } from "../../core/daemon";
import { messageOf } from "../../core/feedback";
import { fmtClock, fmtDay, timeOf } from "../../core/format";
import { LANG, t } from "../../core/labels";
import { html, type Markup } from "../../core/markup";
import type { Duty } from "./records";

/** A time as its field holds it, to the second. */
export function mdLocalInput(wire: string): string {
  const time = timeOf(wire);
  return time ? `${fmtDay(time)}T${fmtClock(wire)}` : "";
}

/** The same back again; "" for what is no time. */
export function mdInputISO(value: string): string {
  const time = new Date(value);
  return value && !Number.isNaN(time.getTime()) ? time.toISOString() : "";
}

export function sinceField({ name, title, takes_since, input_mark }: Duty): Markup | false {
  if (!takes_since) return false;
  const value = mdLocalInput(input_mark);
  const label = `${title || name} · ${t("上次看到")}`;
  return html`<input type="datetime-local" class="inp" step="1" id="md-since-${name}" data-passing aria-label="${label}" value="${value}" data-drawn="${value}" data-mark="${input_mark}">${!value && html`<small>从启动时</small>`}`;
}

/** Where the owner wants it to begin; the mark itself when they left it alone. */
export function mdDutySince(name: string): string {
  const field = document.getElementById(`md-since-${name}`) as HTMLInputElement | null;
  if (!field?.value) return "";
  const { drawn = "", mark } = field.dataset;
  const since = mdInputISO(field.value);
  // Browsers leave out seconds that are 00, so the texts may differ where the times don't.
  return mark && since === mdInputISO(drawn) ? mark : since;
}

const OUTCOMES: Readonly<Record<string, string>> = { fired: "已触发", skipped: "跳过", disabled: "已停用" };
export const outcomeWord = (outcome: string): string => OUTCOMES[outcome] ?? outcome;

export const mdApiErr = (failure: unknown): string =>
  (failure as ApiError).status === 401 ? t("需要先登录面板") : messageOf(failure);

const MARKS: Readonly<Record<string, string>> = {
  "（": " (",
  "）": ")",
  "：": ": ",
  "；": "; ",
  "，": ", ",
  "～": "–",
};

/** What the engine says, with the marks of the panel's language between its parts. */
export const marked = (text: string): string =>
  LANG === "en" ? text.replace(/[（）：；，～]/g, (mark) => MARKS[mark]!) : text;
