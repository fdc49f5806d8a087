// From which day on the history of a conversation is collected: local days, written "2026-03-07".

import { fmtDay } from "../../core/words/format";

/** The quick ones, in the order of their menu. Three months are 90 days, the others go by the calendar. */
export const WXI_SINCE_QUICK = [
  { id: "1m", label: "最近 1 个月", months: 1 },
  { id: "3m", label: "最近 3 个月", days: 90 },
  { id: "6m", label: "最近半年", months: 6 },
  { id: "1y", label: "最近 1 年", months: 12 },
] as const;
export type Quick = (typeof WXI_SINCE_QUICK)[number]["id"];
export const WXI_SINCE_DEFAULT: Quick = "3m";

/** `month` counts from 1. */
export const daysIn = (year: number, month: number): number => new Date(year, month, 0).getDate();

export function wxiQuickDate(quick: Quick, today = new Date()): string {
  const option = WXI_SINCE_QUICK.find(({ id }) => id === quick)!;
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()];
  if ("days" in option) return fmtDay(new Date(year, month, day - option.days));
  const first = new Date(year, month - option.months, 1);
  // The 31st of a shorter month is its last day.
  first.setDate(Math.min(day, daysIn(first.getFullYear(), first.getMonth() + 1)));
  return fmtDay(first);
}

export interface Day {
  readonly y: number;
  readonly m: number;
  readonly d: number;
}

export const dayOf = (date: string): Day => {
  const [y = 0, m = 0, d = 0] = date.split("-").map(Number);
  return { y, m, d };
};
export const dateOf = ({ y, m, d }: Day): string => fmtDay(new Date(y, m - 1, d));

/** How far the months and days of a date may go: nothing lies in the future. */
export function limits(
  { y, m }: Day,
  today = new Date(),
): { readonly months: number; readonly days: number } {
  const months = y >= today.getFullYear() ? today.getMonth() + 1 : 12;
  const isThisMonth = y >= today.getFullYear() && m >= months;
  return { months, days: isThisMonth ? today.getDate() : daysIn(y, m) };
}

/** The nearest day that there is and that has come. */
export function clamp({ y, m, d }: Day): Day {
  const month = Math.min(Math.max(m, 1), limits({ y, m, d }).months);
  return { y, m: month, d: Math.min(Math.max(d, 1), limits({ y, m: month, d }).days) };
}
