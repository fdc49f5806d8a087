// The days on which something was said in a conversation, month by month.

import { html, type Markup } from "../../core/markup";
import { fmtDay } from "../../core/words/format";

interface CalendarActs {
  /** Writes the call that goes on or back by so many months. */
  readonly turn: (months: number) => Markup;
  /** Writes the call that leads to a day, given as 2025-03-07. */
  readonly go: (day: string) => Markup;
}

/** The first day of the month in which something was said last. */
export function latestMonth(days: ReadonlySet<string>): Date | undefined {
  const last = [...days].sort().at(-1);
  if (!last) return undefined;
  const [year, month] = last.split("-").map(Number);
  return new Date(year!, month! - 1, 1);
}

const WEEK = ["一", "二", "三", "四", "五", "六", "日"];

export const monthTitle = (date: Date): string => `${date.getFullYear()} 年 ${date.getMonth() + 1} 月`;

const monthOf = (day: string) => day.slice(0, "2025-03".length);

export function calendarHTML(days: ReadonlySet<string>, first: Date, { turn, go }: CalendarActs): Markup {
  const months = [...days].map(monthOf).sort();
  const shown = monthOf(fmtDay(first));
  const year = first.getFullYear();
  const month = first.getMonth();
  const length = new Date(year, month + 1, 0).getDate();
  // Weeks begin on Monday.
  const blanks = (first.getDay() + 6) % 7;
  const dates = Array.from({ length }, (_, i) => new Date(year, month, i + 1));
  return html`<div class="ch-cal">
    <header><button type="button" class="icon-btn" aria-label="上个月" ${shown <= months[0]! && "disabled"} onclick="${turn(-1)}">‹</button>
      <h3 aria-live="polite">${monthTitle(first)}</h3>
      <button type="button" class="icon-btn" aria-label="下个月" ${shown >= months.at(-1)! && "disabled"} onclick="${turn(1)}">›</button></header>
    <div class="ch-days">${WEEK.map((day) => html`<small>${day}</small>`)}${Array.from({ length: blanks }, () => html`<i></i>`)}${dates.map(
      (date) => {
        const day = fmtDay(date);
        return days.has(day)
          ? html`<button type="button" onclick="${go(day)}">${date.getDate()}</button>`
          : html`<span>${date.getDate()}</span>`;
      },
    )}</div>
    <p>有消息的日子可点，点了跳到那天第一条</p></div>`;
}
