// Short labels by key, in the panel's language. Everything else is written in Chinese on the page and translated
// there; `t` also takes such a text as its key.

import { byName } from "../by-name";
import { icon } from "../drawing/icons";
import { html, type Markup } from "../markup";

export type Language = "zh" | "en";

/** The language layer (translate.ts) has chosen it before anything was drawn. Pages without it are only in Chinese. */
export const LANG: Language = byName.qzLang?.() ?? "zh";

const I18N = {
  internal: { zh: "内在 · 你是谁", en: "INTERNAL · Who You Are" },
  external: { zh: "外在 · 你和世界", en: "EXTERNAL · You & the World" },
  runs: { zh: "次运行", en: "runs" },
  never: { zh: "从未运行", en: "never run" },
  refreshes: { zh: "次采集", en: "collections" },
  refreshNow: { zh: html`${icon("refresh")} 立即采集`, en: html`${icon("refresh")} Collect now` },
  running: { zh: "运行中…", en: "Running…" },
  noData: { zh: "暂无数据", en: "No data yet" },
  noRuns: { zh: "还没有运行记录，点「立即运行」试试", en: "No runs yet — click Run now" },
  backHome: { zh: "← 首页", en: "← Home" },
  distill: { zh: "蒸馏", en: "Distill" },
  organize: { zh: "组织", en: "Organize" },
  actions: { zh: "行动", en: "Actions" },
  member: { zh: "成员", en: "Member" },
  /** What became of something; on a button the word is a request. */
  stopped: { zh: "停下", en: "Stopped" },
  /** What became of a line or a page; on a button the word is a request. */
  deleted: { zh: "删除", en: "Deleted" },
  /** On a button; elsewhere the word means the connections themselves. */
  connect: { zh: "连接", en: "Connect" },
  /** How one does it; elsewhere the word means that somebody is verified. */
  signIn: { zh: "认证", en: "Sign-in" },
  /** A source, not a page. */
  turnOn: { zh: "打开", en: "Turn on" },
  /** What is in use, such as remote access; elsewhere the word closes what lies over the page. */
  turnOff: { zh: "关闭", en: "Turn off" },
  /** Where there are several. */
  sources: { zh: "来源", en: "Sources" },
  files: { zh: "文件", en: "Files" },
  /** On a button under one letter, which it doesn't send: it gives leave for all that follow. */
  fromNowOn: { zh: "直接办", en: "Always just do it, without asking" },
  /** As something to do; elsewhere it is what became of a matter. */
  dropIt: { zh: "不办了", en: "Drop it" },
} as const;

export function t(key: "refreshNow"): Markup;
export function t(key: string, vars?: Record<string, unknown>): string;
export function t(key: string, vars?: Record<string, unknown>): string | Markup {
  if (Object.hasOwn(I18N, key)) return I18N[key as keyof typeof I18N][LANG];
  // Filled in first: the English of a text with a name or a number in it is a rule over the whole text.
  if (byName.qzT) return byName.qzT(byName.qzT(key, vars));
  return key.replace(/\{(\w+)\}/g, (place, name) => String(vars?.[name] ?? place));
}
