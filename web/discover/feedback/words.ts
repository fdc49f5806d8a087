// What the board's states, kinds and grades are called and how they look, on the list and on a report. A newer board may
// know more of them; those show as they come.

import { html, type Markup, nothing } from "../../core/markup";
import { t } from "../../core/words/labels";

type Words = ReadonlyMap<string, string>;

/** Each with its look; a released report counts as closed. */
const STATUS = new Map<string, readonly [word: string, look: string]>([
  ["open", ["待处理", "soon"]],
  ["ack", ["已确认", "fb-ack"]],
  ["doing", ["处理中", "fb-doing"]],
  ["fixed", ["已修复", "fine"]],
  ["released", ["已关闭", "over"]],
  ["closed", ["已关闭", "over"]],
]);

export const KINDS = new Map<string, readonly [sign: string, word: string]>([
  ["bug", ["🐞", "BUG"]],
  ["feature", ["💡", "需求"]],
  ["perf", ["⚡", "性能优化"]],
  ["ux", ["✨", "体验优化"]],
  ["docs", ["📖", "文档"]],
  ["other", ["💡", "其他建议"]],
]);

/** By whoever reported it. */
const SEVERITIES: Words = new Map([
  ["s1", "S1 无法使用"],
  ["s2", "S2 功能损坏"],
  ["s3", "S3 体验问题"],
  ["s4", "S4 建议"],
]);

/** By the makers, whatever the reporter said. */
export const GRADES: Words = new Map([
  ["fatal", "致命"],
  ["major", "严重"],
  ["normal", "一般"],
  ["minor", "轻微"],
  ["suggestion", "建议"],
]);

const CLOSED_BECAUSE: Words = new Map([
  ["duplicate", "与已有反馈重复"],
  ["invalid", "无法复现/非问题"],
  ["wontfix", "暂不处理"],
  ["self", "提报者已关闭"],
  ["confirmed", "提报者已确认解决"],
]);

/** The panel's own word, or whatever the board calls it. */
const shown = (word: string | undefined, key: string): Markup =>
  word === undefined ? html`<span data-no-i18n>${key}</span>` : html`<span>${word}</span>`;

export function statusTag(status: string, sign = ""): Markup {
  const [word, look] = STATUS.get(status) ?? [undefined, "over"];
  return html`<span class="chip ${look}">${sign}${shown(word, status)}</span>`;
}

export const statusFact = (status: string): Markup => {
  const [word, look] = STATUS.get(status) ?? [undefined, "over"];
  return html`<i class="fb-dot ${look}"></i>${shown(word, status)}`;
};

export const signOf = (category: string): string => KINDS.get(category)?.[0] ?? "💡";

export const kindHTML = (category: string, otherwise = "其他建议"): Markup =>
  html`<span>${signOf(category)} ${category ? shown(KINDS.get(category)?.[1], category) : html`<span>${otherwise}</span>`}</span>`;

export const severityHTML = (severity: string): Markup =>
  severity ? shown(SEVERITIES.get(severity), severity) : html`—`;

/** The colour alone, with its word above it. */
export function severityDot(severity: string): Markup {
  const word = SEVERITIES.get(severity) ?? severity;
  return html`<i class="fb-dot ${SEVERITIES.has(severity) && severity}" ${!!word && html`role="img" title="${word}" aria-label="${word}"`}></i>`;
}

/** Nothing for a report that hasn't been graded. */
export function fbGradeTag(level: string, code: string): Markup {
  const word = GRADES.get(level);
  if (!word) return nothing;
  return html`<span class="chip fb-grade ${level}" title="${t(word)}${!!code && ` · ${code}`}">${word}</span>`;
}

export const closedBecause = (reason: string): Markup => shown(CLOSED_BECAUSE.get(reason), reason);
