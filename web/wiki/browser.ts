// The wiki on the desktop: what has changed in it beside what it holds. The tree stands at the left, the open document at
// the right, and a search above both.

import { SCORES } from "../chat/records";
import { type Exposed, expose, theEvent, theValue } from "../core/by-name";
import { api } from "../core/daemon";
import { errCard } from "../core/feedback";
import { t } from "../core/labels";
import { draw, html, type Markup } from "../core/markup";
import { $view, viewGuard } from "../core/page";
import { searchField } from "../core/pages";
import { loadSchema, schemaDimensionsUnder } from "../core/schema";
import { fit, type Shaped } from "../core/shape";
import { wpLoad } from "./pins";
import { openWikiFile } from "./reader";
import { WIKI_TREE } from "./records";
import { wudMount } from "./review";
import { on as search } from "./search";
import { browser, fileAt, wiki } from "./state";
import { firstFile, openAbove, treeHTML } from "./tree";
import { on as tabs, wuHasUnread, wuPrefetch } from "./updates";

/** Takes over a reply; an older daemon answers with the documents alone. */
export function takeTree(reply: unknown): void {
  const wrapped = typeof reply === "object" && reply !== null && "tree" in reply ? reply : { tree: reply };
  const { tree, node_visible } = fit(WIKI_TREE, wrapped);
  wiki._wikiTree = tree;
  wiki.node_visible = node_visible;
}

/** Draws the whole page and opens a document: the wanted one, else the first. `open` false opens none. */
export async function viewWiki(wanted: string | null = null, open = true): Promise<void> {
  const alive = viewGuard();
  const host = $view();
  // A redraw keeps what is there until the new page can take its place.
  if (!document.getElementById("wk-doc")) draw(host, html`<div class="spin">载入中…</div>`);
  wuPrefetch(wanted ? "tree" : wiki._wuTab);
  let scores: Shaped<typeof SCORES>;
  try {
    const [, tree, reply] = await Promise.all([
      loadSchema(),
      api("/api/wiki/tree"),
      api("/api/scores"),
      wpLoad(),
    ]);
    if (!alive()) return;
    takeTree(tree);
    scores = fit(SCORES, reply);
  } catch (failure) {
    if (alive()) draw(host, errCard(failure));
    return;
  }
  if (wanted) wiki._wuTab = "tree";
  draw(host, pageHTML(scores));
  wudMount(document.getElementById("wud-lst")!, document.getElementById("wud-det")!);
  const file = open ? (wanted && fileAt(wanted)) || firstFile() : undefined;
  if (!file) return;
  if (file.id) openAbove(file.id);
  await openWikiFile(file.path, true);
}

browser.redraw = viewWiki;

const hidden = (pane: string) => wiki._wuTab !== pane && "hidden";

function pageHTML(scores: Shaped<typeof SCORES>): Markup {
  const tab = (name: "feed" | "tree", label: string) =>
    html`<button type="button" class="wkd-tab ${wiki._wuTab === name && "on"}" data-t="${name}" onclick="${tabs.wuSetTab(name)}"><span>${label}</span>${name === "feed" && wuHasUnread() && html`<i class="wkd-dot"></i>`}</button>`;
  return html`<div class="page wkd"><header class="wkd-head"><h1>Wiki</h1><div class="view-switch" role="group" aria-label="Wiki">${tab("feed", "动态")}${tab("tree", "目录")}</div>
      <div class="wkd-distill"><button type="button" aria-expanded="false" onclick="${on.wikiToggleDims()}"><span>蒸馏度</span>${barHTML(scores.total)}<b>${scores.total}%</b></button>
        <div id="wkd-dims" hidden>${dimsHTML(scores)}</div></div>
      <div id="wk-search" role="combobox" aria-expanded="false" aria-controls="wk-hits" onkeydown="${search.wikiSearchKey(theEvent)}" onfocusin="${search.wikiSearchAgain()}" onfocusout="${search.wikiSearchLeave()}">${searchField("wk-q", "搜索 Wiki", "", search.wikiSearch(theValue))}</div></header>
    <div class="wkd-feed" data-wu-pane="feed" ${hidden("feed")}><div id="wud-lst" tabindex="0" aria-label="动态列表" role="region"></div><div id="wud-det" tabindex="0" aria-label="这条动态" role="region"></div></div>
    <div class="wk-body columns tree" data-wu-pane="tree" ${hidden("tree")}><div class="wk-tree" tabindex="0">${treeHTML(scores.dimensions)}</div>
      <div id="wk-doc" tabindex="0"><p class="empty">${t("← 展开左侧节点，选一个 .md 文件查看")}</p></div></div></div>`;
}

export const barHTML = (score: number): Markup =>
  html`<span class="bar"><i style="width:${Math.min(100, Math.max(0, score))}%"></i></span>`;

function dimsHTML({ internal, external, dimensions }: Shaped<typeof SCORES>): Markup {
  const half = (group: "internal" | "external", score: number) =>
    html`<div><p class="half"><span>${t(group)}</span>${barHTML(score)}<b>${score}%</b></p>${schemaDimensionsUnder(
      group,
    ).map(
      ({ id, name }) =>
        html`<p><span data-no-i18n>${name}</span>${barHTML(dimensions[id] ?? 0)}<b>${dimensions[id] ?? 0}%</b></p>`,
    )}</div>`;
  return html`${half("internal", internal)}${half("external", external)}`;
}

function wikiToggleDims(open?: boolean): void {
  const dims = document.getElementById("wkd-dims");
  if (!dims) return;
  dims.hidden = open === undefined ? !dims.hidden : !open;
  dims.previousElementSibling!.setAttribute("aria-expanded", String(!dims.hidden));
}

document.addEventListener("click", (event) => {
  if (!(event.target as Element).closest?.(".wkd-distill")) wikiToggleDims(false);
});

export const on = expose({ wikiToggleDims });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
