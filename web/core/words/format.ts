// How times, durations, sizes, amounts and long texts are written, the same on every page.

import { byName } from "../by-name";

/** "07" for 7. */
export const two = (n: number): string => String(n).padStart(2, "0");

/** A wire time as a date; nothing for an empty or unreadable one and for "never" (the year 1). */
export function timeOf(wire: unknown): Date | null {
  if (typeof wire !== "string" || wire === "" || wire.startsWith("0001")) return null;
  const date = new Date(wire);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** "09:05". */
export const fmtHM = (date: Date): string => `${two(date.getHours())}:${two(date.getMinutes())}`;

/** "2026-03-07", as date fields write it. */
export const fmtDay = (date: Date): string =>
  `${String(date.getFullYear()).padStart(4, "0")}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;

export const MINUTE_MS = 60_000;
export const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;
const midnight = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();

/** By the calendar: 0 for today, 1 for yesterday, -1 for tomorrow. */
export function daysAgo(date: Date, now = new Date()): number {
  // Some days are an hour longer or shorter.
  return Math.round((midnight(now) - midnight(date)) / DAY_MS);
}

interface AgoLimits {
  /** So long it is "刚刚". */
  readonly justMs?: number;
  /** From then on `older` says when it was. */
  readonly untilMs?: number;
  readonly older?: (date: Date) => string;
}

/** "3 分钟", "2 小时", "5 天": only whole ones count. */
export function fmtAge(ms: number): string {
  if (ms < HOUR_MS) return `${Math.floor(ms / MINUTE_MS)} 分钟`;
  return ms < DAY_MS ? `${Math.floor(ms / HOUR_MS)} 小时` : `${Math.floor(ms / DAY_MS)} 天`;
}

/** How long ago something was: "刚刚", "3 分钟前". Each page has limits of its own. */
export function fmtAgo(date: Date, limits: AgoLimits = {}, now = Date.now()): string {
  const { justMs = MINUTE_MS, untilMs = Infinity, older = fmtDay } = limits;
  const ms = now - date.getTime();
  if (ms < justMs) return "刚刚";
  return ms < untilMs ? `${fmtAge(ms)}前` : older(date);
}

const NEARLY_A_YEAR_MS = 350 * DAY_MS;

/** The year that a day needs: none, as long as everybody takes it for the nearest one of that name. */
export const fmtYear = (date: Date): string =>
  Math.abs(Date.now() - date.getTime()) < NEARLY_A_YEAR_MS ? "" : String(date.getFullYear());

/** "3月7日", and "2025年3月7日" a year later. */
export function fmtMonthDay(date: Date): string {
  const year = fmtYear(date);
  return `${year && `${year}年`}${date.getMonth() + 1}月${date.getDate()}日`;
}

/** In English the month is a word, "Mar 7": some read "3-07" as the third of July. Nothing in Chinese. */
const inWords = (date: Date): string => (byName.qzLang?.() === "en" ? byName.qzT!(fmtMonthDay(date)) : "");

/** "03-07", and "2025-03-07" a year later. */
export const fmtShortDay = (date: Date): string => inWords(date) || fmtDay(date).slice(fmtYear(date) ? 0 : 5);

/** "3-07", and "2025-3-07" a year later: the day of `fmtTime`. */
export function fmtTimeDay(date: Date): string {
  const year = fmtYear(date);
  return inWords(date) || `${year && `${year}-`}${date.getMonth() + 1}-${two(date.getDate())}`;
}

/** "3-07 09:05", in local time, and "2025-3-07 09:05" a year later; "—" for never. */
export function fmtTime(wire: unknown): string {
  const date = timeOf(wire);
  return date ? `${fmtTimeDay(date)} ${fmtHM(date)}` : "—";
}

/** For rows whose names need the room: of what has its year, the hour doesn't matter any more. */
export function fmtRowTime(wire: unknown): string {
  const date = timeOf(wire);
  return date && fmtYear(date) ? fmtTimeDay(date) : fmtTime(wire);
}

/** "03-07 09:05", in local time, for lists in which times stand below each other; nothing for never. */
export function fmtDayHM(wire: unknown): string {
  const date = timeOf(wire);
  return date ? `${fmtShortDay(date)} ${fmtHM(date)}` : "";
}

/** "3-07 09:05:41", for records that can share a minute. */
export function fmtTimeSec(wire: unknown): string {
  const date = timeOf(wire);
  return date ? `${fmtTime(wire)}:${two(date.getSeconds())}` : "—";
}

/** "09:05:41", for logs. */
export function fmtClock(wire: unknown): string {
  return timeOf(wire)?.toTimeString().slice(0, 8) ?? "--:--:--";
}

/** Whole seconds as "mm:ss", from one hour on as "h:mm:ss". */
export function fmtDur(seconds: number): string {
  const s = Math.max(0, Math.floor(seconds) || 0);
  const minutes = `${two(Math.floor(s / 60) % 60)}:${two(s % 60)}`;
  return s < 3600 ? minutes : `${Math.floor(s / 3600)}:${minutes}`;
}

/** "999ms", "59s", "01:00"; nothing for 0. */
export function fmtMs(ms: number | null | undefined): string {
  if (!ms) return "";
  if (ms < 1000) return `${ms}ms`;
  const seconds = Math.round(ms / 1000);
  return seconds < 60 ? `${seconds}s` : fmtDur(seconds);
}

/** "512 B", "12 KB", "1.5 MB". */
export function fmtSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const kilobytes = bytes / 1024;
  return kilobytes < 1024 ? `${Math.round(kilobytes)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`;
}

/** Limits are set in millions of tokens. */
const TOKEN_MEGA = 1_000_000;

/** A count of tokens in short: "980", "9,800", "142.1K", "1.84M". */
export function uKfmt(tokens: number | null | undefined): string {
  const n = tokens || 0;
  if (n >= TOKEN_MEGA) return `${Number((n / TOKEN_MEGA).toFixed(2))}M`;
  return n >= 10_000 ? `${Number((n / 1000).toFixed(1))}K` : n.toLocaleString("en-US");
}

/** What a limit's field shows, "1.23"; nothing for no limit. A small one is written out, or it would read as none. */
export function tokToMega(tokens: number): string {
  if (tokens <= 0) return "";
  return String(tokens < 10_000 ? tokens / TOKEN_MEGA : Math.round(tokens / 10_000) / 100);
}

const PLAIN_NUMBER = /^(\d+\.?\d*|\.\d+)$/;

/** What a limit's field accepts, for an owner whose "20万" or "0，5" was refused. */
export const MEGA_ACCEPTS = "请填普通数字，单位是百万 token：0.2 就是 20 万；留空或填 0 就是不限";

/** The tokens that a limit's field stands for: 0, no limit, for "0" and an empty one; undefined for no plain number. */
export function megaToTok(text: string): number | undefined {
  const typed = text.trim();
  if (typed === "") return 0;
  const mega = PLAIN_NUMBER.test(typed) ? Number(typed) : Infinity;
  if (mega === Infinity) return undefined;
  return mega > 0 ? Math.max(1, Math.round(mega * TOKEN_MEGA)) : 0;
}

/** Cuts a text after `n` units and says so with "…". */
export function trunc(text: unknown, n: number): string {
  const whole = text ? String(text) : "";
  // An emoji is two units long, and half of one is a "�".
  return whole.length > n ? `${whole.slice(0, n).replace(/[\uD800-\uDBFF]$/, "")}…` : whole;
}

/** Lines of base64 are 64 or 76 letters long, or there is only one. Addresses may be as long as they like, and keys are used. */
const PASTED_DATA =
  /[a-z]{2,12}:\/\/\S+|-----BEGIN [^-]+-----(?:(?!-----)[\s\S]){1,10000}-----END|[A-Za-z0-9+/]{60,}(?:\r?\n[A-Za-z0-9+/]{60,}){2,}(?:\r?\n[A-Za-z0-9+/]+)?={0,2}|[A-Za-z0-9+/]{200,}={0,2}/g;

/** Folds pictures and files that somebody pasted into a message as base64. What people write stays, however long it is. */
export function collapseB64(text: unknown): string {
  return String(text ?? "").replace(PASTED_DATA, (run) => {
    const isData = !/^-|:/.test(run) && [/[a-z]/, /[A-Z]/, /\d/].every((kind) => kind.test(run));
    if (!isData) return run;
    const kilobytes = Math.round((run.replace(/\s/g, "").length * 3) / 4 / 1024);
    return `［已折叠的图片/附件数据 ~${kilobytes}KB —— 请让对方改用 A2A 附件发送］`;
  });
}
