// Finding a document of the wiki by its name or by what it says. The hits float below the box; the arrow keys go through
// them while the owner types.

import { latest } from "../core/asking";
import { type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { hlMark } from "../core/highlight";
import { draw, element, html, type Markup } from "../core/markup";
import { onPageEnd } from "../core/page";
import { fit } from "../core/shape";
import { navigateToWiki } from "./markdown";
import { SEARCH_HITS, type WikiSearchHit } from "./records";
import { folderOf, wpStem } from "./state";

const QUIET_MS = 130;
const GONE_MS = 180;
const WIDEST = 440;

let timer: ReturnType<typeof setTimeout> | undefined;
let hits: readonly WikiSearchHit[] = [];
/** −1 for none. */
let chosen = -1;
const ask = latest();

const box = () => document.getElementById("wk-search");
const field = () => document.getElementById("wk-q") as HTMLInputElement | null;
const list = () => document.getElementById("wk-hits");

function wikiSearch(text: string): void {
  clearTimeout(timer);
  const query = text.trim();
  const isLatest = ask();
  if (!query) return hide();
  timer = setTimeout(async () => {
    const reply = await api(`/api/wiki/search?q=${encodeURIComponent(query)}`).catch(() => null);
    if (reply && isLatest() && box()) show(query, fit(SEARCH_HITS, reply).hits);
  }, QUIET_MS);
}

const wikiSearchAgain = (): void => {
  if (!list()) wikiSearch(field()?.value ?? "");
};

function show(query: string, found: readonly WikiSearchHit[]): void {
  hits = found;
  chosen = -1;
  const panel =
    list() ??
    document.body.appendChild(element(html`<div id="wk-hits" role="listbox" aria-label="搜索结果"></div>`));
  onPageEnd(hide);
  draw(
    panel,
    found.length > 0
      ? html`${found.map((hit, i) => hitHTML(hit, i, query))}`
      : html`<p class="empty">没找到「<span data-no-i18n>${query}</span>」</p>`,
  );
  const { right, bottom } = box()!.getBoundingClientRect();
  const width = Math.min(WIDEST, innerWidth * 0.8);
  Object.assign(panel.style, {
    width: `${width}px`,
    top: `${Math.round(bottom + 5)}px`,
    left: `${Math.max(8, Math.round(right - width))}px`,
  });
  box()!.setAttribute("aria-expanded", "true");
}

function hitHTML({ path, maturity, name_match, snippet }: WikiSearchHit, i: number, query: string): Markup {
  // Pressing, not clicking: the box would lose the focus first.
  return html`<div role="option" id="wk-hit-${i}" aria-selected="false" onmousedown="${on.pickWikiSearch(path)}"><b data-no-i18n>${hlMark(wpStem(path), query)}</b>${maturity && html`<span class="chip plain">${maturity}</span>`}${!name_match && html`<span class="chip plain">内容</span>`}
    <small class="cut" data-no-i18n>${folderOf(path).replace(/\/$/, "")}</small>${snippet && html`<p data-no-i18n>${hlMark(snippet, query)}</p>`}</div>`;
}

function hide(): void {
  list()?.remove();
  hits = [];
  box()?.setAttribute("aria-expanded", "false");
}

const wikiSearchLeave = (): void => {
  setTimeout(() => !box()?.contains(document.activeElement) && hide(), GONE_MS);
};

function wikiSearchKey(event: KeyboardEvent): void {
  if (event.isComposing || event.keyCode === 229) return;
  if (event.key === "Escape" && list()) return hide();
  const { length } = hits;
  if (length === 0) return;
  if (event.key === "ArrowDown") select(chosen < 0 ? 0 : (chosen + 1) % length);
  else if (event.key === "ArrowUp") select(chosen <= 0 ? length - 1 : chosen - 1);
  else if (event.key === "Enter") pickWikiSearch(hits[Math.max(0, chosen)]!.path);
  else return;
  event.preventDefault();
}

function select(i: number): void {
  chosen = i;
  for (const hit of list()!.children) hit.setAttribute("aria-selected", String(hit.id === `wk-hit-${i}`));
  field()!.setAttribute("aria-activedescendant", `wk-hit-${i}`);
  document.getElementById(`wk-hit-${i}`)!.scrollIntoView({ block: "nearest" });
}

function pickWikiSearch(path: string): void {
  hide();
  navigateToWiki(path);
}

export const on = expose({ wikiSearch, wikiSearchAgain, wikiSearchLeave, wikiSearchKey, pickWikiSearch });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
