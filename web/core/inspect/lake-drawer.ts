// What a collector has noticed, change by change: the events of its lake as a table in the drawer, page by page, with a
// filter above each column.

import { latest } from "../asking";
import { type Exposed, expose } from "../by-name";
import { draw, html, type Markup } from "../markup";
import { pageSteps } from "../page-parts/pieces";
import { showFailure } from "../page-parts/show";
import { api } from "../requests/daemon";
import { anything, dict, fit, type Shaped } from "../shape";
import { letDrag, openDrawer } from "../surfaces/drawer";
import { fmtTime } from "../words/format";
import { t } from "../words/labels";

/**
 * Serves both as the limit asked for and as the step of the pager, so pages follow one another
 * without gap or overlap.
 */
const EVT_PAGE = 200;

/**
 * The types below are derived from this sample, and each answer is fitted to it, so a field that
 * is to be read from an event has to stand here too.
 */
const LAKE_PAGE = {
  events: [{ seq: 0, change: "", id: "", data: dict(anything()), observed_at: "" }],
  total: 0,
  offset: 0,
};
type LakePage = Shaped<typeof LAKE_PAGE>;
type LakeEvent = LakePage["events"][number];

const MIN_WIDTH = 44;
/**
 * For a column whose style gives no readable width, or zero.
 */
const USUAL_WIDTH = 120;

/**
 * The drawer has to be open first: renderEvtPage finds its body and the pager's place by id, and
 * does nothing without them.
 */
export function openLake(id: string): void {
  const place = html`<div id="evt-pager"></div>`;
  const body = openDrawer("📄 events.jsonl", `${id} · Lake 变化事件`, html`载入中…`, place);
  body.classList.add("evt-mode");
  renderEvtPage(id, 0);
}

/**
 * Shared by all pages and collectors, so that a newer question overtakes any older one still under
 * way.
 */
const ask = latest();

/**
 * Asks for one page and draws pager and table from the answer. An answer or a failure that comes
 * after a newer question is dropped, so quick presses can't end on the wrong page.
 */
async function renderEvtPage(id: string, offset: number): Promise<void> {
  const body = document.getElementById("drawer-body");
  const place = document.getElementById("evt-pager");
  if (!body || !place) return;
  const isLatest = ask();
  try {
    const address = `/api/collectors/${encodeURIComponent(id)}/events?offset=${offset}&limit=${EVT_PAGE}`;
    const page = fit(LAKE_PAGE, await api(address));
    if (!isLatest()) return;
    // The place of the focused button among the pager's, kept so that the button there has the
    // focus after drawing. If the focus is elsewhere this is -1, which finds no button, and the
    // focus stays where it is.
    const pressed = [...place.querySelectorAll("button")].indexOf(
      document.activeElement as HTMLButtonElement,
    );
    draw(place, pagerHTML(id, page));
    place.querySelectorAll("button")[pressed]?.focus();
    draw(body, page.events.length > 0 ? tableHTML(page.events) : NO_EVENTS);
    body.scrollTop = 0;
    // Only after drawing, since the grips belong to the table just drawn. Without events there are
    // none.
    initEvtResize(body);
  } catch (failure) {
    if (isLatest()) showFailure(body, failure, () => renderEvtPage(id, offset));
  }
}

const NO_EVENTS = html`<p class="none">events.jsonl 为空，还没采集到任何变化</p>`;

function pagerHTML(id: string, { events, total, offset }: LakePage): Markup {
  // With 450 events and offset 400, back is 200 and next is 600, which isn't below the total, so
  // there is no step onward and the text reads 401–450. Without events it reads 0–0.
  const [back, next] = [Math.max(0, offset - EVT_PAGE), offset + EVT_PAGE];
  const here = `第 ${total ? offset + 1 : 0}–${offset + events.length} 条`;
  const steps = pageSteps(
    offset > 0 && on.renderEvtPage(id, back),
    here,
    next < total && on.renderEvtPage(id, next),
  );
  return html`<span>共 ${total} 条</span>${steps}`;
}

/**
 * What `text` gives is shown in the cell and in its tooltip, and is what the filter compares.
 */
interface Column {
  readonly title: Markup;
  readonly width: number;
  readonly text: (event: LakeEvent) => string;
}

function columnsOf(events: readonly LakeEvent[]): Column[] {
  // Every field that occurs on this page, once, so another page may have other columns. Events
  // with a, b and with b, c give a, b, c.
  const fields = [...new Set(events.flatMap(({ data }) => Object.keys(data)))];
  return [
    { title: html`#seq`, width: 60, text: ({ seq }) => String(seq) },
    { title: html`变化`, width: 66, text: ({ change }) => t(change === "created" ? "新增" : "变更") },
    { title: html`记录 id`, width: 150, text: ({ id }) => id },
    ...fields.map((field) => ({
      title: html`<span data-no-i18n>${field}</span>`,
      width: 160,
      // An event without the field gets an empty cell. Only its own fields count, or a field
      // called "toString" could be found on the prototype.
      text: ({ data }: LakeEvent) => (Object.hasOwn(data, field) ? textOf(data[field]) : ""),
    })),
    { title: html`采集时间`, width: 130, text: ({ observed_at }) => fmtTime(observed_at) },
  ];
}

/**
 * Objects and arrays become JSON, null and undefined an empty text; 0 and false stay visible.
 */
function textOf(value: unknown): string {
  return typeof value === "object" && value !== null ? JSON.stringify(value) : String(value ?? "");
}

function tableHTML(events: readonly LakeEvent[]): Markup {
  const columns = columnsOf(events);
  // With two fields in the data: 60 + 66 + 150 + 2 × 160 + 130 = 726.
  const width = columns.reduce((sum, column) => sum + column.width, 0);
  // Index 1 is the column of the change, as columnsOf orders them. Its class takes the raw value,
  // not the translated word.
  const row = (event: LakeEvent) =>
    html`<tr>${columns.map(({ text }, i) => {
      const shown = text(event);
      return html`<td title="${shown}">${i === 1 ? html`<span class="evt-${event.change}">${shown}</span>` : shown}</td>`;
    })}</tr>`;
  // One index ties together a column's col, heading, grip, filter and cells; filtering and
  // resizing rely on that order.
  return html`<table class="evtbl" style="width:${width}px"><colgroup>${columns.map((column) => html`<col style="width:${column.width}px">`)}</colgroup>
    <thead><tr class="evtbl-h">${columns.map(({ title }, i) => html`<th id="evt-c${i}">${title}<i class="col-rz" data-col="${i}"></i></th>`)}</tr>
    <tr class="evtbl-f">${columns.map((_, i) => html`<td><input type="text" data-passing placeholder="筛选…" aria-labelledby="evt-c${i}" oninput="${on.filterEvtTable()}"></td>`)}</tr></thead>
    <tbody data-no-i18n>${events.map(row)}</tbody></table>`;
}

/** Hides the rows that any of the filters doesn't match. */
function filterEvtTable(): void {
  // The nth input is compared with the nth cell, ignoring case. An empty filter matches every row,
  // and only the page that is shown is searched.
  const table = document.querySelector<HTMLTableElement>(".evtbl")!;
  const wanted = [...table.querySelectorAll("input")].map(({ value }) => value.trim().toLowerCase());
  for (const row of table.tBodies[0]!.rows) {
    row.hidden = !wanted.every((text, i) => row.cells[i]!.textContent.toLowerCase().includes(text));
  }
}

/** Lets the owner drag the edges of the columns. */
function initEvtResize(body: HTMLElement): void {
  const columns = [...body.querySelectorAll("col")];
  const widthOf = (column: HTMLElement) => Number.parseFloat(column.style.width) || USUAL_WIDTH;
  for (const grip of body.querySelectorAll<HTMLElement>(".col-rz")) {
    const column = columns[Number(grip.dataset.col)]!;
    // The width at the start of the drag is kept, and `by` is added to that: from 160, a `by` of
    // -150 would give 10, and is held at 44.
    letDrag(grip, () => {
      const before = widthOf(column);
      return (by) => {
        column.style.width = `${Math.max(MIN_WIDTH, before + by)}px`;
        // The table's width has to remain the sum of its columns, as tableHTML set it.
        const width = columns.reduce((sum, each) => sum + widthOf(each), 0);
        body.querySelector<HTMLElement>(".evtbl")!.style.width = `${width}px`;
      };
    });
  }
}

export const on = expose({ openLake, renderEvtPage, filterEvtTable });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
