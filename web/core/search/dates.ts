// The search palette's date filter: one day, or a range that may be open at either end. Days are those of the owner's
// clock. A bound is a time in Unix milliseconds that still belongs to the range; 0 leaves that end open.

import { icon } from "../drawing/icons";
import { element, html } from "../markup";
import { fmtDay } from "../words/format";

export interface Bounds {
  readonly since: number;
  readonly until: number;
}

export const OPEN: Bounds = { since: 0, until: 0 };

const gsDayStartMs = (day: string): number => (day ? new Date(`${day}T00:00:00`).getTime() : 0);
const gsDayEndMs = (day: string): number => (day ? new Date(`${day}T23:59:59.999`).getTime() : 0);

const gsMsToDay = (ms: number): string => (ms ? fmtDay(new Date(ms)) : "");

/** Builds the filter, which tells every change of its bounds. */
export function dateFilter(changed: (bounds: Bounds) => void): HTMLElement {
  const bar = element(html`<div class="gs-dates" role="group" aria-label="时间">
    <span class="gs-dates-h">${icon("calendar")}时间</span>
    <span class="gs-modes"><button type="button">某天</button><button type="button">区间</button></span>
    <input type="date" data-passing max="9999-12-31"><label>至 <input type="date" data-passing max="9999-12-31" aria-label="结束日期"></label>
    <button type="button" class="link-btn">清除</button></div>`);
  const [oneDay, range, clear] = bar.querySelectorAll("button");
  const [from, to] = bar.querySelectorAll("input");
  let wholeDay = true;
  let bounds = OPEN;

  const fill = (field: HTMLInputElement, day: string) => {
    // Writing the same date again would throw away a half-typed one.
    if (field.value !== day) field.value = day;
  };
  const show = () => {
    oneDay!.setAttribute("aria-pressed", String(wholeDay));
    range!.setAttribute("aria-pressed", String(!wholeDay));
    from!.setAttribute("aria-label", wholeDay ? "日期" : "开始日期");
    to!.parentElement!.hidden = wholeDay;
    clear!.hidden = !bounds.since && !bounds.until;
    fill(from!, gsMsToDay(bounds.since));
    fill(to!, gsMsToDay(bounds.until));
  };
  const limit = (to: Partial<Bounds>) => {
    bounds = { ...bounds, ...to };
    show();
    changed(bounds);
  };
  const choose = (whole: boolean) => () => {
    wholeDay = whole;
    show();
  };
  oneDay!.onclick = choose(true);
  range!.onclick = choose(false);
  from!.onchange = () => {
    const since = gsDayStartMs(from!.value);
    limit(wholeDay ? { since, until: gsDayEndMs(from!.value) } : { since });
  };
  to!.onchange = () => limit({ until: gsDayEndMs(to!.value) });
  clear!.onclick = () => {
    limit(OPEN);
    from!.focus();
  };
  show();
  return bar;
}
