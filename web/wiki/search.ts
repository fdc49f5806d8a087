// Finding a document of the wiki by its name or by what it says. The hits float below the box; the arrow keys go through
// them while the owner types.

import { latest } from "../core/asking";
import { type Exposed, expose, theEvent, theValue } from "../core/by-name";
import { hlMark } from "../core/drawing/highlight";
import { icon } from "../core/drawing/icons";
import { soughtIn } from "../core/input/typing";
import { draw, html, type Markup } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { errCard } from "../core/toasts/toast";
import { navigateToWiki } from "./markdown";
import { SEARCH_HITS, type WikiSearchHit } from "./records";
import { folderOf, wpStem } from "./state";

/**
 * Each edit or focus of the box restarts a short wait, after which the daemon is asked and the
 * answer is drawn into the floating list. Every run takes a new token from `ask`, and whatever
 * comes back for an older token is dropped. Drawing and keyboard share `hits` and `chosen`: a
 * row's id carries its index in `hits`, so the two must keep the same order.
 */
const QUIET_MS = 130;
const SLOW_MS = 300;
const GONE_MS = 180;
const WIDEST = 440;

let timer: ReturnType<typeof setTimeout> | undefined;
let hits: readonly WikiSearchHit[] = [];
/** −1 for none. */
let chosen = -1;
/** No answer counts once the text has changed or the list was closed. */
const ask = latest();

const field = () => document.getElementById("wk-q") as HTMLInputElement | null;
const list = () => document.getElementById("wk-hits");

export const searchHTML = (): Markup =>
  html`<label class="search-field" id="wk-search">${icon("search")}<input type="search" id="wk-q" placeholder="搜索 Wiki" aria-label="搜索 Wiki" autocomplete="off" spellcheck="false" role="combobox" aria-expanded="false" aria-controls="wk-hits"
      oninput="${on.wikiSearch(theValue)}" onfocus="${on.wikiSearch(theValue)}" onblur="${on.wikiSearchLeave()}" onkeydown="${on.wikiSearchKey(theEvent)}"></label>
    <div id="wk-hits" role="listbox" aria-label="搜索结果" hidden></div>`;

function wikiSearch(text: string): void {
  clearTimeout(timer);
  const query = soughtIn(text);
  // Taken before the check for an empty query, so clearing the box also outdates a request still
  // under way.
  const isLatest = ask();
  if (!query) return hideWikiSearch();
  // Nobody means a hit that was there before the last word was typed.
  hits = [];
  timer = setTimeout(async () => {
    // Runs from the start of the request, so the notice comes about 430 ms after the last key.
    // Until then the previous rows stay on screen.
    const slow = setTimeout(() => isLatest() && showHits(html`<p class="empty">载入中…</p>`), SLOW_MS);
    try {
      const reply = await api(`/api/wiki/search?q=${encodeURIComponent(query)}`);
      if (isLatest()) renderWikiSearch(query, fit(SEARCH_HITS, reply).hits);
    } catch (failure) {
      if (isLatest()) showHits(failedHTML(failure, query));
    } finally {
      // Otherwise the loading notice could still replace an answer or error that came in time.
      clearTimeout(slow);
    }
  }, QUIET_MS);
}

/** Pressing the button takes nothing from the box, or the list would close. */
const failedHTML = (failure: unknown, query: string): Markup =>
  errCard(
    failure,
    btn("重试", on.wikiSearch(query), "plain", undefined, html`onmousedown="event.preventDefault()"`),
  );

function renderWikiSearch(query: string, found: readonly WikiSearchHit[]): void {
  showHits(
    found.length > 0
      ? html`${found.map((hit, i) => hitHTML(hit, i, query))}`
      : html`<p class="empty">没找到「<span data-no-i18n>${query}</span>」</p>`,
  );
  hits = found;
}

function showHits(content: Markup): void {
  const panel = list();
  if (!panel) return;
  // Drops the old choice while its rows are still there; a new list starts with none chosen.
  select(-1);
  draw(panel, content);
  const { right, bottom } = document.getElementById("wk-search")!.getBoundingClientRect();
  // In a window 1000 px wide the list gets 440, at 400 px it gets 320. It lines up with the box's
  // right edge, but with that edge at 300 the left would be −20, so it is held at 8.
  const width = Math.min(WIDEST, innerWidth * 0.8);
  Object.assign(panel.style, {
    width: `${width}px`,
    top: `${Math.round(bottom + 5)}px`,
    left: `${Math.max(8, Math.round(right - width))}px`,
  });
  panel.hidden = false;
  panel.scrollTop = 0;
  field()!.setAttribute("aria-expanded", "true");
}

function hitHTML({ path, maturity, name_match, snippet }: WikiSearchHit, i: number, query: string): Markup {
  // Pressing, not clicking: the box would lose the focus first.
  return html`<div role="option" id="wk-hit-${i}" aria-selected="false" onmousedown="${on.pickWikiSearch(path)}"><b data-no-i18n>${hlMark(wpStem(path), query)}</b>${maturity && html`<span class="chip plain">${maturity}</span>`}${!name_match && html`<span class="chip plain">内容</span>`}
    <small class="cut" data-no-i18n>${folderOf(path).replace(/\/$/, "")}</small>${snippet && html`<p data-no-i18n>${hlMark(snippet, query)}</p>`}</div>`;
}

/**
 * Stopping the timer and taking a token keep a waiting or running search from opening the list
 * again. Both happen even when the list isn't on the page.
 */
function hideWikiSearch(): void {
  clearTimeout(timer);
  ask();
  hits = [];
  const panel = list();
  if (!panel) return;
  panel.hidden = true;
  field()!.setAttribute("aria-expanded", "false");
}

const wikiSearchLeave = (): void => {
  // Focus that is back in the box when the wait ends keeps the list open.
  setTimeout(() => document.activeElement !== field() && hideWikiSearch(), GONE_MS);
};

function wikiSearchKey(event: KeyboardEvent): void {
  // Input methods need these keys; some report that only by the code 229.
  if (event.isComposing || event.keyCode === 229) return;
  const { length } = hits;
  // Escape also closes a list that shows only a notice or an error. With five hits, Down goes from
  // 4 to 0 and Up from 0 or −1 to 4; Enter with none chosen takes the first.
  if (event.key === "Escape" && !list()!.hidden) hideWikiSearch();
  else if (length === 0) return;
  else if (event.key === "ArrowDown") select((chosen + 1) % length);
  else if (event.key === "ArrowUp") select(chosen <= 0 ? length - 1 : chosen - 1);
  else if (event.key === "Enter") pickWikiSearch(hits[Math.max(0, chosen)]!.path);
  else return;
  // Reached only by keys that did something here; the others keep their usual effect in the box.
  event.preventDefault();
}

/**
 * −1 matches no row id, so it unmarks every row, empties `aria-activedescendant` and scrolls
 * nothing.
 */
function select(i: number): void {
  chosen = i;
  for (const hit of list()!.children) hit.setAttribute("aria-selected", String(hit.id === `wk-hit-${i}`));
  const hit = document.getElementById(`wk-hit-${i}`);
  field()!.setAttribute("aria-activedescendant", hit?.id ?? "");
  hit?.scrollIntoView({ block: "nearest" });
}

function pickWikiSearch(path: string): void {
  hideWikiSearch();
  navigateToWiki(path);
}

/**
 * The markup functions above read `on` only when called, so it can stand last; calling one before
 * this line has run would throw.
 */
const on = expose({ wikiSearch, wikiSearchLeave, wikiSearchKey, pickWikiSearch });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
