// The search palette: one box over every desktop page that finds conversations, matters, wiki pages, people, files and
// connections. Empty, it lists the latest conversations. The arrow keys move through the rows while the owner types,
// and the mouse selects the same rows.

import { latest } from "../asking";
import { byName, type Exposed, expose, theEvent, theValue } from "../by-name";
import { icon } from "../drawing/icons";
import { soughtIn } from "../input/typing";
import { isMobileMode } from "../layout";
import { addSheet } from "../look/sheets";
import { drawChanged, element, html, type Markup } from "../markup";
import { btn } from "../page-parts/buttons";
import { api } from "../requests/daemon";
import { fit, type Shaped } from "../shape";
import { closeByMask, type Layer, openLayer } from "../surfaces/layers";
import { messageOf } from "../toasts/toast";
import { fmtTime, timeOf } from "../words/format";
import { type Bounds, dateFilter, OPEN } from "./dates";
import { GS_KINDS, type RowLook, SEARCH_ITEM, type SearchItem, type SearchKind, VOZUD } from "./kinds";
import sheet from "./search.css" with { type: "text" };

addSheet("search", sheet);

const GS_RECENT = 6;
const GS_DEBOUNCE = 250;

interface Row extends RowLook {
  readonly time?: string;
  readonly open: () => void;
}

interface Section {
  readonly head: Markup;
  readonly rows: readonly Row[];
}

const SEARCH = { groups: [{ type: "", label: "", total: 0, items: [SEARCH_ITEM] }] };

let _gsRows: readonly Row[] = [];
let _gsSel = 0;

let mask: HTMLElement | null = null;
let layer: Layer | undefined;

/** The kind that was chosen; "" for all. */
let _gsTab = "";
let _gsDates = OPEN;
/** The last answer and what was asked; both empty while the latest conversations are listed. */
let _gsGroups: Shaped<typeof SEARCH>["groups"] = [];
let _gsQ = "";

/** No answer counts once the text has changed. */
const ask = latest();
let _gsTimer: ReturnType<typeof setTimeout> | undefined;
/** The rows don't answer yet what was asked. */
let _gsWaits = false;
/** Enter was pressed meanwhile: the first row is opened once it is there. */
let _gsOpens = false;

const part = (id: string) => document.getElementById(id)!;
const field = () => part("gs-q") as HTMLInputElement;

function gsOpen(): void {
  if (isMobileMode()) return;
  gsClose();
  _gsTab = "";
  _gsDates = OPEN;
  mask = element(html`<div class="gs-mask"><div class="gs" aria-label="搜索">
    <div class="gs-head">${icon("search")}<input id="gs-q" type="text" data-passing placeholder="搜索会话 / 事项 / Wiki / 分身…" aria-label="搜索"
      autocomplete="off" spellcheck="false" role="combobox" aria-expanded="true" aria-controls="gs-body"
      oninput="${on.gsOnInput(theValue)}" onkeydown="${on.gsKey(theEvent)}">
      <button type="button" class="icon-btn" title="关闭（Esc）" onclick="${on.gsClose()}">${icon("x")}</button></div>
    <div id="gs-filters"><div id="gs-tabs" role="group" aria-label="搜索范围"></div></div>
    <div id="gs-body"></div>
    <div class="gs-foot"><span><kbd>↑</kbd><kbd>↓</kbd>选择</span><span><kbd>Enter</kbd>打开</span><span><kbd>Esc</kbd>关闭</span></div>
  </div></div>`);
  document.body.append(mask);
  part("gs-filters").append(dateFilter(gsDateApply));
  closeByMask(mask, gsClose);
  layer = openLayer({ element: mask.querySelector<HTMLElement>(".gs")!, close: gsClose });
  field().focus();
  gsLoadRecent();
}

function gsClose(): void {
  ask();
  clearTimeout(_gsTimer);
  mask?.remove();
  mask = null;
  layer?.close();
}

function gsToggle(): void {
  if (mask) gsClose();
  else gsOpen();
}

const STEPS = new Map([
  ["ArrowDown", 1],
  ["ArrowUp", -1],
]);

function gsKey(event: KeyboardEvent): void {
  // Input methods need these keys; some report that only by the code 229.
  if (event.isComposing || event.keyCode === 229) return;
  const step = STEPS.get(event.key);
  const { length } = _gsRows;
  if (step) {
    event.preventDefault();
    if (length) gsSelect((_gsSel + step + length) % length, true);
  }
  const isEnter = event.key === "Enter";
  // Nobody means a row that was there before the last word was typed.
  _gsOpens = isEnter && _gsWaits;
  if (isEnter && !_gsWaits) gsGo(_gsSel);
}

function gsSelect(i: number, reveal = false): void {
  _gsSel = i;
  const row = document.getElementById(`gs-row-${i}`);
  const before = document.querySelector('.gs-row[aria-selected="true"]');
  if (row === before && !reveal) return;
  before?.setAttribute("aria-selected", "false");
  row?.setAttribute("aria-selected", "true");
  // Who has typed nothing and gone to no row yet would hear one, and their letters would be a screen reader's keys.
  const isMeant = reveal || field().value !== "";
  field().setAttribute("aria-activedescendant", (isMeant && row?.id) || "");
  if (reveal) row?.scrollIntoView({ block: "nearest" });
}

/** Opens what a row stands for. */
function gsGo(i: number): void {
  const row = _gsRows[i];
  if (!row) return;
  gsClose();
  row.open();
}

function wait(waits: boolean): void {
  _gsWaits = waits;
  part("gs-body").setAttribute("aria-busy", String(waits));
}

function gsOnInput(text: string): void {
  _gsOpens = false;
  ask();
  clearTimeout(_gsTimer);
  const query = soughtIn(text);
  if (!query) {
    gsLoadRecent();
    return;
  }
  wait(true);
  _gsTimer = setTimeout(gsSearch, GS_DEBOUNCE, query);
}

/** Shows what the rail has loaded, then what the daemon says. */
async function gsLoadRecent(): Promise<void> {
  const isLatest = ask();
  _gsGroups = [];
  _gsQ = "";
  wait(false);
  part("gs-filters").hidden = true;
  _gsSel = 0;
  gsPaintRecent({ sessions: byName.sessLoaded?.() });
  const reply = await api(`/api/chat/sessions?offset=0&limit=${GS_RECENT}`).catch(() => null);
  if (reply && isLatest()) gsPaintRecent(reply);
}

function gsPaintRecent(reply: unknown): void {
  const { sessions } = fit({ sessions: [SEARCH_ITEM] }, reply);
  const rows = sessions.slice(0, GS_RECENT).map((session) => rowOf(GS_KINDS.session!, session, ""));
  const begin: Row = {
    mark: html`<span class="gs-tile">${icon("plus")}</span>`,
    title: html`新会话`,
    open: () => byName.sessNew?.(VOZUD),
  };
  const recent = rows.length > 0 ? [{ head: html`最近`, rows }] : [];
  gsPaint([...recent, { head: html`操作`, rows: [begin] }]);
}

async function gsSearch(query: string): Promise<void> {
  const isLatest = ask();
  clearTimeout(_gsTimer);
  wait(true);
  const asked = new URLSearchParams({ q: query });
  for (const [name, value] of Object.entries({ types: _gsTab, ..._gsDates })) {
    if (value) asked.set(name, String(value));
  }
  try {
    const { groups } = fit(SEARCH, await api(`/api/search?${asked}`));
    if (!isLatest()) return;
    _gsGroups = groups;
    _gsQ = query;
    gsPaintResults();
  } catch (failure) {
    if (!isLatest()) return;
    gsPaintFilters();
    gsPaint([], html`搜索失败：<span>${messageOf(failure)}</span><br>${btn("重试", on.gsSetTab(_gsTab))}`);
  }
  wait(false);
  if (_gsOpens) gsGo(0);
}

function gsPaintResults(): void {
  gsPaintFilters();
  const sections = _gsGroups.flatMap(({ type, label, total, items }) => {
    // A newer daemon may know kinds that this panel doesn't.
    const kind = Object.hasOwn(GS_KINDS, type) && GS_KINDS[type];
    if (!kind || items.length === 0) return [];
    const { length } = items;
    const head = html`${label} <b>${total}</b>${total > length && html`<span> · 只列前 ${length} 个</span>`}`;
    return [{ head, rows: items.map((item) => rowOf(kind, item, _gsQ)) }];
  });
  const scope = GS_KINDS[_gsTab]?.label ?? "会话 / 事项 / Wiki / 分身";
  _gsSel = 0;
  gsPaint(
    sections,
    html`没有找到包含 「<b data-no-i18n>${_gsQ}</b>」 的内容<br>换个关键词试试；搜索范围：<span>${scope}</span>`,
  );
}

function rowOf(kind: SearchKind, item: SearchItem, query: string): Row {
  const time = timeOf(item.updated_at) ? fmtTime(item.updated_at) : "";
  return { ...kind.look(item, query), time, open: () => kind.open(item) };
}

/** Draws the sections, or says why there are none. */
function gsPaint(sections: readonly Section[], otherwise?: Markup): void {
  _gsRows = sections.flatMap(({ rows }) => rows);
  let i = 0;
  const lists = sections.map(
    ({ head, rows }) =>
      html`<section role="group"><h3>${head}</h3>${rows.map((row) => rowHTML(row, i++))}</section>`,
  );
  const body = part("gs-body");
  drawChanged(
    body,
    i > 0
      ? html`<div role="listbox" aria-label="搜索结果">${lists}</div>`
      : html`<p class="empty" role="status">${otherwise}</p>`,
  );
  body.scrollTop = 0;
  gsSelect(_gsSel < i ? _gsSel : 0);
}

function rowHTML({ mark, title, line, time }: Row, i: number): Markup {
  return html`<div role="option" id="gs-row-${i}" class="gs-row" aria-selected="false" onmousemove="${on.gsSelect(i)}" onclick="${on.gsGo(i)}">${mark}
    <div class="gs-text"><div class="gs-title">${title}</div>${!!line && html`<div class="gs-line">${line}</div>`}</div>
    ${!!time && html`<time>${time}</time>`}<i aria-hidden="true">↵</i></div>`;
}

function gsPaintFilters(): void {
  part("gs-filters").hidden = false;
  drawChanged(part("gs-tabs"), gsTabsHTML());
}

const hasDates = () => _gsDates.since !== 0 || _gsDates.until !== 0;

function gsTabsHTML(): Markup {
  const tab = (type: string, label: string, off = false) => html`<button type="button" data-gstype="${type}"
    aria-pressed="${String(type === _gsTab)}" ${off && html`disabled title="按时间筛不适用"`} onclick="${on.gsSetTab(type)}">${label}</button>`;
  const kinds = Object.entries(GS_KINDS);
  return html`${tab("", "全部")}${kinds.map(([type, { label, timeless }]) => tab(type, label, timeless && hasDates()))}`;
}

function gsSetTab(type: string): void {
  _gsTab = type;
  searchAgain();
  field().focus();
}

function gsDateApply(dates: Bounds): void {
  _gsDates = dates;
  if (hasDates() && GS_KINDS[_gsTab]?.timeless) _gsTab = "";
  searchAgain();
}

/** Asks once more, perhaps under other filters. */
function searchAgain(): void {
  _gsOpens = false;
  gsPaintFilters();
  const query = soughtIn(field().value);
  if (query) gsSearch(query);
}

const on = expose({ gsOpen, gsToggle, gsClose, gsOnInput, gsKey, gsSelect, gsGo, gsSetTab });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
