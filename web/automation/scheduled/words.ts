// How schedules and runs are worded, the same on the page, in the drawers and on the phone.

import { html, type Markup } from "../../core/markup";
import { daysAgo, fmtHM, fmtTime, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import type { CronRun, CronTask } from "./records";

export const CRON_TRIGGER_ZH: Readonly<Record<string, string>> = {
  manual: "手动",
  catchup: "补跑",
  retry: "重试",
  schedule: "定时",
};

/** How many runs a line stands for. */
export const cronTimes = (run: CronRun | undefined): number => Math.max(1, run?.count ?? 1);

/** When a line's latest run began. */
export const latestOf = (run: CronRun): string => (cronTimes(run) > 1 && run.last_at) || run.started;

/** A trigger command found nothing to do, and the Vozud was never called. */
export const scriptIdle = (run: CronRun): boolean => run.idle && run.check && !run.called_agent;

/** "09:05" today, "3-07 09:05" on any other day. */
export function cronTime(wire: string): string {
  const date = timeOf(wire);
  return date && daysAgo(date) === 0 ? fmtHM(date) : fmtTime(wire);
}

/** A time ahead, as one says it. */
export function cronRel(wire: string): string {
  const date = timeOf(wire);
  if (!date) return "—";
  const seconds = (date.getTime() - Date.now()) / 1000;
  if (seconds < -30) return "已过";
  if (seconds < 60) return "马上";
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes} 分钟后`;
  const hours = Math.round(minutes / 60);
  const day = -daysAgo(date);
  if (day === 0) return hours < 6 ? `${hours} 小时后` : `今天 ${fmtHM(date)}`;
  return day === 1 ? `明天 ${fmtHM(date)}` : fmtTime(wire);
}

/** How often a schedule comes round. */
export function perDay(n: number): string {
  if (n >= 1) return `约 ${Math.round(n)} 次/天`;
  return n * 7 >= 1 ? `约 ${Math.round(n * 7)} 次/周` : `约 ${Math.round(n * 30)} 次/月`;
}

export function cronPerDay({ per_day, kind }: CronTask): string {
  if (per_day) return perDay(per_day);
  return kind === "at" ? "只跑一次" : "";
}

/** A sentence in the owner's language, its numbers in bold. */
export const boldNumbers = (sentence: string, values: Record<string, unknown>): Markup =>
  html`<span data-no-i18n>${t(sentence, values)
    .split(/(\d+)/)
    .map((part, i) => (i % 2 ? html`<b>${part}</b>` : part))}</span>`;
