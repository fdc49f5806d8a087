// The panel beside a conversation with a friend or a group, which looks through all that was ever said there: by word,
// by kind and by day. What is found leads to its place in the conversation.

import { a2aOpenConv } from "../../chat/pages/desktop";
import { chat } from "../../chat/state";
import { latest } from "../../core/asking";
import { renamePage } from "../../core/back-stack";
import { type Exposed, expose, theValue } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { onKey } from "../../core/input/key-order";
import { soughtIn } from "../../core/input/typing";
import { addSheet } from "../../core/look/sheets";
import { element, html, type Markup } from "../../core/markup";
import { onPageEnd, onReread, pageAfter, type Stop } from "../../core/page";
import { btn, iconBtn } from "../../core/page-parts/buttons";
import { searchField } from "../../core/page-parts/pages";
import { api } from "../../core/requests/daemon";
import { deed } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { type Layer, openLayer } from "../../core/surfaces/layers";
import { errCard, messageOf } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { type ChatHistoryPage, HISTORY } from "../records";
import { calendarHTML, latestMonth } from "./calendar";
import sheet from "./history.css" with { type: "text" };
import { chMediaHTML, chRowHTML } from "./hits";

addSheet("history", sheet);

/**
 * How long typing must rest before chInput's search goes out; each keystroke starts the wait
 * again.
 */
const CH_DEBOUNCE = 250;

/**
 * The keys become the chips' data-kind, in this order. All but "date" are also sent to the daemon
 * as the kind. "all" has no entry, because it means that no chip is chosen.
 */
const KINDS = {
  file: { label: "文件", search: "搜索文件名" },
  media: { label: "图片与视频", search: "搜索图片与视频" },
  link: { label: "链接", search: "搜索链接" },
  date: { label: "日期", search: "搜索" },
};
type Kind = keyof typeof KINDS;

interface Panel {
  readonly peer: string;
  readonly surface: HTMLElement;
  readonly layer: Layer;
  /** What ends with it. */
  readonly ends: readonly Stop[];
  /**
   * As typed; chLoad passes it through soughtIn before it asks.
   */
  q: string;
  kind: Kind | "all";
  /**
   * Replaced by each answer that chLoad accepts, whatever the kind, and read by the calendar.
   */
  days: ReadonlySet<string>;
  /** The first day of the month that the calendar shows. */
  month?: Date | undefined;
  /**
   * Calls off the search that chInput has put off.
   */
  typing?: Stop;
}

/**
 * Undefined while no panel is open, which the functions below check first. Its identity also tells
 * chGoDate whether the same panel is still there after a wait.
 */
let _ch: Panel | undefined;
const ask = latest();

function chOpen(peer: string, title: string): void {
  chClose();
  const name = title ? `与 ${title} 的聊天记录` : "聊天记录";
  const chips = Object.entries(KINDS).map(
    ([kind, { label }]) =>
      html`<button type="button" data-kind="${kind}" onclick="${on.chKind(kind as Kind)}">${label}</button>`,
  );
  const surface = element(html`<aside class="ch-panel" aria-labelledby="ch-title">
    <header><h2 id="ch-title">${name}</h2>${iconBtn("x", "关闭（Esc）", on.chClose())}</header>
    ${searchField("ch-search", "搜索", "", on.chInput(theValue))}
    <div class="choice-chips" role="group" aria-label="类别">${chips}</div>
    <div id="ch-found" tabindex="0"><div class="spin">载入中…</div></div></aside>`);
  // The panel must be in the document, and _ch set, before the focus and chLoad below: both look
  // their elements up by id, and chLoad returns at once without _ch.
  document.body.append(surface);
  const layer = openLayer({ element: surface, close: chClose, modal: false });
  const ends = [onPageEnd(chClose), onReread(chLoad), onPageEnd(onKey("history of a conversation", chKey))];
  _ch = { peer, surface, layer, ends, q: "", kind: "all", days: new Set() };
  document.getElementById("ch-search")!.focus();
  chLoad();
}

function chClose(): void {
  if (!_ch) return;
  const { surface, layer, ends, typing } = _ch;
  // Cleared before anything is taken down, so that a second call in the midst of it, say through
  // the layer, which also holds chClose, returns at the first line.
  _ch = undefined;
  // An answer that is still out finds nobody.
  ask();
  typing?.();
  for (const end of ends) end();
  surface.remove();
  layer.close();
}

function chKey(event: KeyboardEvent): void {
  // Input methods use Escape for themselves.
  if (event.key !== "Escape" || event.isComposing || event.keyCode === 229) return;
  event.preventDefault();
  chClose();
}

function chInput(value: string): void {
  if (!_ch) return;
  _ch.q = value;
  // Under "date" chLoad draws the calendar and not a list, so typing a word there goes back to
  // searching all kinds.
  if (_ch.kind === "date") _ch.kind = "all";
  _ch.typing?.();
  _ch.typing = pageAfter(CH_DEBOUNCE, chLoad);
}

/** The kind that is chosen already is given up again. */
function chKind(kind: Kind): void {
  if (!_ch) return;
  _ch.kind = _ch.kind === kind ? "all" : kind;
  chLoad();
}

/**
 * Runs at the start of each load, so the chips and the field change before the answer is there.
 * With "all" no chip matches and all are released.
 */
function chChipsSync({ surface, kind }: Panel): void {
  for (const chip of surface.querySelectorAll<HTMLElement>("[data-kind]")) {
    const chosen = chip.dataset.kind === kind;
    chip.classList.toggle("on", chosen);
    chip.ariaPressed = String(chosen);
  }
  const field = surface.querySelector("input")!;
  field.placeholder = field.ariaLabel = t(kind === "all" ? "搜索" : KINDS[kind].search);
}

/**
 * The two callers ask different things of one address: chLoad sends kind and q, chGoDate a date
 * and a limit. URLSearchParams escapes the values.
 */
const historyOf = async (peer: string, query: Record<string, string>): Promise<ChatHistoryPage> =>
  fit(HISTORY, await api(`/api/chat/history?${new URLSearchParams({ peer, ...query })}`));

async function chLoad(): Promise<void> {
  if (!_ch) return;
  const panel = _ch;
  chChipsSync(panel);
  const isLatest = ask();
  // The calendar needs only the days of the answer, so it asks as "all" does; "date" is never sent
  // as a kind.
  const kind = panel.kind === "date" ? "all" : panel.kind;
  const q = soughtIn(panel.q);
  const place = document.getElementById("ch-found")!;
  // A list stays until the next one is there; a hint or "没有找到" would speak of something else.
  if ((q || kind !== "all") && place.querySelector("p.empty")) showFound(emptyLine("正在搜索…"));
  // showFound takes this off again. An answer that is no longer the latest leaves it, since the
  // newer load will end it.
  place.ariaBusy = "true";
  try {
    const found = await historyOf(panel.peer, { kind, q });
    if (!isLatest()) return;
    panel.days = new Set(found.days);
    // Read from the panel again, not from what was asked: chInput may have left the calendar
    // meanwhile, and its own search starts only after the pause.
    if (panel.kind === "date") chCalRender();
    else showFound(foundHTML(found, kind, q));
  } catch (failure) {
    // A failure that comes late must not cover the result of a newer search either.
    if (!isLatest()) return;
    const why = messageOf(failure) || "加载失败";
    showFound(errCard(failure, btn("重试", on.chLoad()), html`<p>${why}</p>`));
  }
}

/**
 * chLoad looks for exactly this p.empty to decide whether "正在搜索…" may take the place of what is
 * shown.
 */
const emptyLine = (says: string): Markup => html`<p class="empty">${says}</p>`;

/**
 * An empty answer has two meanings: with a word or a kind nothing was found, without either the
 * owner is told how to begin. With 230 hits and 100 items sent, the line below the list names both
 * numbers; with 100 of 100 it is left out.
 */
function foundHTML({ items, total }: ChatHistoryPage, kind: string, q: string): Markup {
  if (items.length === 0)
    return emptyLine(q || kind !== "all" ? "没有找到" : "输入关键词，或选上面的类别 / 日期");
  const list =
    kind === "media"
      ? chMediaHTML(items, on.chGo)
      : html`<ul>${items.map((item) => chRowHTML(item, kind, q, on.chGo))}</ul>`;
  const more = `共 ${total} 条，只列最近 ${items.length} 条，换个更具体的词`;
  return html`<div>${list}${total > items.length && html`<p class="ch-more">${more}</p>`}</div>`;
}

function showFound(markup: Markup): void {
  const place = document.getElementById("ch-found")!;
  place.ariaBusy = null;
  // The whole result is one row under a fixed key. The list goes back to the top only if drawRows
  // returns true, so otherwise the owner keeps their place.
  if (drawRows(place, [{ key: "found", markup }], keepFocus)) place.scrollTop = 0;
}

function chCalRender(): void {
  if (!_ch) return;
  const { days } = _ch;
  // Set only once, so a month that the owner has turned to survives a reread.
  _ch.month ??= latestMonth(days);
  const { month } = _ch;
  const acts = { turn: on.chMonth, go: on.chGoDate };
  showFound(month && days.size > 0 ? calendarHTML(days, month, acts) : emptyLine("这个聊天还没有消息"));
}

function chMonth(step: number): void {
  if (!_ch?.month) return;
  // Date carries the overflow: December 2024 is month 11, one step on gives 12, which becomes
  // January 2025. Day 1 exists in every month, so no short month is skipped.
  _ch.month = new Date(_ch.month.getFullYear(), _ch.month.getMonth() + step, 1);
  chCalRender();
}

/** Leads to the first message of a day. */
async function chGoDate(date: string): Promise<void> {
  if (!_ch) return;
  const panel = _ch;
  const found = await deed("那天的消息没读到", () => historyOf(panel.peer, { date, limit: "1" }));
  // By now the panel may be closed or belong to another conversation; then the answer leads
  // nowhere. A day without a first_id does nothing.
  if (_ch === panel && found?.first_id) chGo(found.first_id);
}

/** Leads to a message. The page stays; its conversation reads as far back as the address says. */
function chGo(id: string): void {
  if (!_ch || !id) return;
  const { peer } = _ch;
  // The message to mark and the address are both set before the conversation is opened, because
  // opening it reads them.
  chat._flashMsgId = id;
  renamePage(`#/chat/${encodeURIComponent(peer)}?message=${encodeURIComponent(id)}`);
  a2aOpenConv(peer);
}

/**
 * Each entry writes a call as markup for an onclick, as in on.chGo(id). The functions above use it
 * only when they run, after this line has been reached.
 */
const on = expose({ chOpen, chClose, chLoad, chInput, chKind, chMonth, chGoDate, chGo });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
