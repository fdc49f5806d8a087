// What there is to say in plain words and figures about data that moves between the owner's devices (progress.ts).

import { DAY_MS, fmtAgo, timeOf } from "../core/words/format";
import type { BgSync, LastSync, SyncCategory, SyncTotals } from "./records";

/** A count or a size in whatever form it came; 0 for everything that is none. */
export function num(value: unknown): number {
  // Number() reads "12" as 12 and null or "" as 0, while undefined becomes NaN. The test below
  // turns NaN, infinities and negatives into 0 too, so the other functions can add, compare and
  // divide without checks of their own.
  const number = Number(value);
  return Number.isFinite(number) && number > 0 ? number : 0;
}

const KB = 1024;
const MB = KB * KB;
const GB = KB * MB;
const SECOND_MS = 1000;

/**
 * toFixed() pads with zeros and Number() takes them off again: 2 MB reads "2 MB", not "2.0 MB".
 */
const rounded = (number: number, digits: number): number => Number(number.toFixed(digits));

/** "12 KB", "3.4 MB", "1.25 GB". */
export function fmtBytes(size: unknown): string {
  const bytes = num(size);
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${Math.round(bytes / KB)} KB`;
  // One decimal below 100 MB and none from there on: "3.4 MB", but "650 MB".
  if (bytes < GB) return `${rounded(bytes / MB, bytes < 100 * MB ? 1 : 0)} MB`;
  return `${rounded(bytes / GB, 2)} GB`;
}

/** "59 秒", "1 分 1 秒", "1 小时 15 分". */
export function took(ms: unknown): string {
  // Rounding to whole seconds comes before the split, so that 59 600 ms becomes 60 seconds and
  // reads "1 分钟", never "60 秒".
  const all = Math.round(num(ms) / SECOND_MS);
  const minutes = Math.floor(all / 60);
  const seconds = all % 60;
  if (minutes === 0) return `${seconds} 秒`;
  // From an hour on the seconds are dropped: 4 500 000 ms are 75 minutes, which gives "1 小时 15 分".
  if (minutes >= 60) return `${Math.floor(minutes / 60)} 小时 ${minutes % 60} 分`;
  return seconds === 0 ? `${minutes} 分钟` : `${minutes} 分 ${seconds} 秒`;
}

/**
 * Empty for a speed that is zero or unknown. Below 0.1 MB/s it counts in KB: 51 200 gives "50
 * KB/s", 1 572 864 gives "1.5 MB/s".
 */
export function fmtSpeed(bytesPerSecond: unknown): string {
  const speed = num(bytesPerSecond);
  if (speed === 0) return "";
  if (speed / MB < 0.1) return `${Math.round(speed / KB)} KB/s`;
  return `${rounded(speed / MB, speed < 10 * MB ? 2 : 0)} MB/s`;
}

/** How much longer it takes; nothing while that is anybody's guess. */
export function etaText(received: unknown, total: unknown, bytesPerSecond: unknown): string {
  const speed = num(bytesPerSecond);
  const rest = num(total) - num(received);
  // At speed 0 this is Infinity or NaN, but the test for less than 1 KB/s comes first below, so
  // neither gets to took(). With 10 MB left at 1 MB/s it is 10 000 ms, "剩约 10 秒".
  const ms = (rest / speed) * SECOND_MS;
  return speed < KB || rest <= 0 || ms > DAY_MS ? "" : `剩约 ${took(ms)}`;
}

export function ago(wire: unknown): string {
  const then = timeOf(wire);
  return then ? fmtAgo(then, { untilMs: 30 * DAY_MS }) : "";
}

/**
 * Empty parts fall out together with their separator, which is why the lines built here pass ""
 * for what they leave out.
 */
const dotted = (parts: readonly string[]): string => parts.filter(Boolean).join(" · ");

export const within = (percent: number): number => Math.min(100, Math.max(0, percent));

/** How much has come, in percent; nothing while the whole isn't known. */
export const shareOf = (received: unknown, total: unknown): number | undefined =>
  num(total) > 0 ? within((num(received) / num(total)) * 100) : undefined;

/** "3.4 MB / 650 MB". */
export function amounts(received: unknown, total: unknown): string {
  // Without a known total there is nothing to compare with. The left figure is held at the total,
  // so it can't overtake the right one.
  if (num(total) === 0) return "";
  return `${fmtBytes(Math.min(num(received), num(total)))} / ${fmtBytes(total)}`;
}

export const bgPct = ({ received_bytes, total_bytes }: Partial<BgSync> = {}): number | undefined =>
  shareOf(received_bytes, total_bytes);

/**
 * Every phase but "core" is worded as app data, and every state but "applying" as syncing. A
 * record in phase "core" with 3.4 MB of 650 MB reads "数据同步中 · 3.4 MB / 650 MB".
 */
export function bgLine(
  bg: Partial<BgSync> = {},
  options: { apps?: boolean; noCurrent?: boolean } = {},
): string {
  const what = bg.phase === "core" ? "数据" : "应用数据";
  // Apps are counted only when the caller asks for it and there is more than one; the number done
  // is capped at this total.
  const all = num(bg.apps_total);
  return dotted([
    `${what}${bg.state === "applying" ? "落盘中" : "同步中"}`,
    options.noCurrent ? "" : (bg.current ?? ""),
    amounts(bg.received_bytes, bg.total_bytes),
    options.apps && all > 1 ? `${Math.min(num(bg.apps_done), all)}/${all} 个应用` : "",
  ]);
}

/**
 * The figures that totalOf() adds up. One that isn't listed is absent from a summed total, and
 * num() then reads it as 0.
 */
const TOTALS = [
  "files",
  "bytes",
  "transferred_files",
  "transferred_bytes",
  "reused_files",
  "reused_bytes",
  "appended_files",
  "appended_bytes",
  "patched_files",
  "patched_bytes",
] as const;

const sum = (list: readonly SyncTotals[], key: keyof SyncTotals): number =>
  list.reduce((all, one) => all + num(one[key]), 0);

/**
 * A category without the `pending` mark counts as having come, and a record without categories
 * gives two empty lists.
 */
export const splitUp = ({ categories = [] }: Partial<LastSync>) => ({
  came: categories.filter(({ pending }) => !pending),
  pending: categories.filter(({ pending }) => pending),
});

/** What the sync has really moved: what still comes in the background has a line of its own. */
export function totalOf(last: Partial<LastSync>): SyncTotals {
  // The record's own total is used only when nothing is pending. Otherwise the categories that
  // came are added up: with 300 files here and 200 pending, the total says 300.
  const { came, pending } = splitUp(last);
  if (last.total && pending.length === 0) return last.total;
  return Object.fromEntries(TOTALS.map((key) => [key, sum(came, key)]));
}

export function appendedText(record: SyncTotals = {}): string {
  // Appended and patched files both had only their changes sent, so they count together: 2 and 1
  // make 3. If only the bytes are known, the second wording does without a number of files.
  const files = num(record.appended_files) + num(record.patched_files);
  const bytes = num(record.appended_bytes) + num(record.patched_bytes);
  if (files > 0) return `其中 ${files} 个文件只传了变化部分${bytes > 0 ? `（${fmtBytes(bytes)}）` : ""}`;
  return bytes > 0 ? `其中 ${fmtBytes(bytes)} 只是变化部分` : "";
}

export const cameNothing = (record: SyncTotals): boolean =>
  num(record.transferred_files) === 0 && num(record.transferred_bytes) === 0;

export function summaryLine(
  last: Partial<LastSync> = {},
  { appended = true }: { appended?: boolean } = {},
): string {
  const total = totalOf(last);
  const came = num(total.transferred_bytes);
  // "全部" needs both: at least as many bytes moved as there are, and none reused.
  const isAll = came >= num(total.bytes) && num(total.reused_bytes) === 0;
  return dotted([
    `共 ${num(total.files)} 个文件`,
    fmtBytes(total.bytes),
    num(total.files) > 0 && cameNothing(total)
      ? "本机已是最新，未传输"
      : `实传 ${fmtBytes(came)}${isAll ? "（全部）" : ""}`,
    appended ? appendedText(total) : "",
  ]);
}

export const nameOf = ({ label, path }: SyncCategory): string => (label || path).trim();

export function pendingText(last: Partial<LastSync> = {}): string {
  const { pending } = splitUp(last);
  if (pending.length === 0) return "";
  // Size and names cover the pending categories alone. Nameless ones drop out of the list, and
  // "应用" stands in when no name is left; a size of 0 is not mentioned.
  const bytes = sum(pending, "bytes");
  const names = pending.map(nameOf).filter(Boolean).join("、") || "应用";
  return `${names}数据${bytes > 0 ? `（${fmtBytes(bytes)}）` : ""}将在进入后继续同步`;
}
