// When a schedule comes round, for the preview and for the tasks themselves. Times are local, as the owner means them: what
// a change to summer time leaves out happens right after it, and what comes twice happens once.

import type { CronPreview, CronSchedule } from "../../web/automation/scheduled/records";
import { phrase } from "../http";

/**
 * The search in upcoming ends after this many days, so a cron that fits no day, such as 31
 * February, gives an empty list instead of a loop without end.
 */
const DAYS_AHEAD = 366;

/** A schedule as the daemon has understood it; `on` gives its times on one day. */
interface Plan {
  readonly kind: "every" | "cron" | "at";
  readonly describe: string;
  /**
   * The times may lie in the past or, for a single date, on another day than the one asked for;
   * upcoming sorts that out.
   */
  readonly on: (day: Date) => Date[];
}

const two = (n: number) => String(n).padStart(2, "0");
/**
 * Minutes beyond 59 roll over into hours, so 1290 becomes 21:30. A local time that the clock jumps
 * over moves on by the size of the jump.
 */
const at = (day: Date, minutes: number): Date =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes);

/**
 * Minutes since midnight: 9:30 gives 570. 24:00 is let through as 1440, so that a window can reach
 * the end of the day.
 */
function minutesOf(clock: string): number {
  const [, hours = "", minutes = ""] = /^(\d{1,2}):(\d\d)$/.exec(clock) ?? [];
  const total = Number(hours) * 60 + Number(minutes);
  if (!hours || Number(minutes) > 59 || total > 1440) throw new Error("生效时段写成 09:00-22:00");
  return total;
}

function interval(every: string, window: string): Plan {
  const [, count = "", unit = ""] = /^(\d{1,4})(m|h|d)$/.exec(every) ?? [];
  // Text that doesn't match gives NaN and "0m" gives 0; the test below catches both.
  const step = Number(count) * { m: 1, h: 60, d: 1440 }[unit as "m" | "h" | "d"];
  if (!step) throw new Error("间隔写成 5m 或 2h，最小 1 分钟");
  // A window without a dash leaves `to` undefined, and one that runs past midnight has `from`
  // above `to`; both are refused.
  const [from, to] = window ? window.split(/[-–]/).map(minutesOf) : [0, 1440];
  if (from === undefined || to === undefined || from >= to) throw new Error("生效时段写成 09:00-22:00");
  const length = { m: `${count} 分钟`, h: `${count} 小时`, d: `${count} 天` }[unit as "m" | "h" | "d"];
  // The end is left out: 30m in 09:00-22:00 is (1320 - 540) / 30 = 26 times, the last at 21:30.
  // Counting starts afresh each day, so 7h gives 0, 7, 14 and 21 o'clock.
  const times = Array.from({ length: Math.ceil((to - from) / step) }, (_, i) => from + i * step);
  return {
    kind: "every",
    describe: phrase(`每 ${length}${window && ` · ${window}`}`),
    on: (day) => times.map((minutes) => at(day, minutes)),
  };
}

/**
 * The order is that of the five parts, which expression pairs with these by index. Weekdays reach
 * 7 because Sunday may be 0 or 7.
 */
const FIELDS = [
  { name: "分", from: 0, to: 59 },
  { name: "时", from: 0, to: 23 },
  { name: "日", from: 1, to: 31 },
  { name: "月", from: 1, to: 12 },
  { name: "周", from: 0, to: 7 },
] as const;

function numbersOf(text: string, { name, from, to }: (typeof FIELDS)[number]): Set<number> {
  const numbers = new Set<number>();
  for (const part of text.split(",")) {
    const [, first, last, step] = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/.exec(part) ?? [part];
    const begin = first === undefined ? from : Number(first);
    // A lone number with a step runs to the end of the field: 5/20 in minutes gives 5, 25 and 45,
    // while a plain 5 gives just 5.
    const end = first === undefined || (step && !last) ? to : Number(last ?? first);
    if (!/^[\d*]/.test(part) || begin < from || end > to || begin > end || step === "0")
      throw new Error(`cron 的“${name}”不对：${part}`);
    for (let n = begin; n <= end; n += Number(step ?? 1)) numbers.add(n);
  }
  return numbers;
}

const WEEK = "日一二三四五六";

function expression(cron: string): Plan {
  const parts = cron.split(/\s+/);
  if (parts.length !== FIELDS.length) throw new Error("cron 表达式是五段：分 时 日 月 周");
  const [minutes, hours, days, months, weekdays] = parts.map((part, i) => numbersOf(part, FIELDS[i]!));
  // getDay says 0 for Sunday, so a written 7 needs its 0 beside it.
  if (weekdays!.has(7)) weekdays!.add(0);
  const [minute, hour, day, , week] = parts as [string, string, string, string, string];
  // With both a day and a weekday either of them will do.
  const fits = (date: Date): boolean => {
    const byDay = days!.has(date.getDate());
    const byWeek = weekdays!.has(date.getDay());
    // A starred field holds every value, so "and" leaves the other to decide: `0 9 * * 1` is
    // Mondays. `0 9 1 * 1` is Mondays and the first of the month.
    return (
      months!.has(date.getMonth() + 1) && (day !== "*" && week !== "*" ? byDay || byWeek : byDay && byWeek)
    );
  };
  // The sets keep the order in which the numbers were written; sample in scheduled.ts reverses a
  // day's times and needs them ascending.
  const clocks = [...hours!].flatMap((h) => [...minutes!].map((m) => h * 60 + m)).sort((a, b) => a - b);
  const when = week === "1-5" ? "工作日" : /^[0-6]$/.test(week) ? `每周${WEEK[Number(week)]}` : "每天";
  const plain = /^\d+ \d+ \* \* /.test(cron);
  return {
    kind: "cron",
    describe: plain ? phrase(`${when} ${two(Number(hour))}:${two(Number(minute))}`) : `cron ${cron}`,
    on: (date) => (fits(date) ? clocks.map((clock) => at(date, clock)) : []),
  };
}

function once(text: string): Plan {
  const date = new Date(text.replace(" ", "T"));
  if (!/^\d{4}-\d\d-\d\d \d{1,2}:\d\d$/.test(text) || Number.isNaN(date.getTime()))
    throw new Error("时间写成 2026-09-13 09:00");
  // The day is ignored and the same date comes back each time.
  return { kind: "at", describe: phrase(`${text} 跑一次`), on: () => [date] };
}

/** What a schedule means; it throws in the owner's words when it means nothing. */
export function planOf({ every, window = "", cron, at: time }: CronSchedule): Plan {
  // `every` goes before `cron`, and `cron` before `at`; the window counts only with `every`.
  if (every !== undefined) return interval(every, window);
  return cron === undefined ? once(time ?? "") : expression(cron);
}

/** The next times after a moment. */
export function upcoming(plan: Plan, after: number, count: number): Date[] {
  // Kept as milliseconds, since equal Date objects would count as different ones in a Set. A time
  // equal to `after` is left out, so a task that has just come due isn't planned for the same
  // moment again.
  const found = new Set<number>();
  const day = new Date(after);
  for (let ahead = 0; ahead < DAYS_AHEAD && found.size < count; ahead++) {
    // Built from the calendar and not by adding 24 hours, which would drift when a day has 23 or
    // 25.
    const times = plan.on(new Date(day.getFullYear(), day.getMonth(), day.getDate() + ahead));
    for (const time of times) if (time.getTime() > after) found.add(time.getTime());
  }
  return [...found]
    .sort((a, b) => a - b)
    .slice(0, count)
    .map((time) => new Date(time));
}

/** How often it comes round, over the next four weeks. */
export function perDay(plan: Plan, after: number): number {
  // A single date would otherwise be counted on each of the 28 days.
  if (plan.kind === "at") return 0;
  const today = new Date(after);
  // Four whole weeks hold each weekday four times, so a Monday task gives 4 / 28 whatever today
  // is.
  const days = Array.from(
    { length: 28 },
    (_, i) => new Date(today.getFullYear(), today.getMonth(), today.getDate() + i),
  );
  return days.reduce((sum, day) => sum + plan.on(day).length, 0) / days.length;
}

export function previewOf(schedule: CronSchedule, after: number): CronPreview {
  // A schedule that can't be read becomes an answer with its message, not a failed request.
  try {
    const plan = planOf(schedule);
    const next = upcoming(plan, after, 3).map((time) => time.toISOString());
    return { ok: true, error: "", describe: plan.describe, upcoming: next, per_day: perDay(plan, after) };
  } catch (failure) {
    return { ok: false, error: (failure as Error).message, describe: "", upcoming: [], per_day: 0 };
  }
}
