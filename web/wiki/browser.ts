// The wiki on the desktop: what has changed in it beside what it holds. The tree stands at the left, the open document at
// the right, and a search above both.

import type { Scores } from "../chat/records";
import { errCard } from "../core/feedback";
import { t } from "../core/labels";
import { draw, html, type Markup } from "../core/markup";
import { $view, onReread, viewGuard } from "../core/page";
import { paneOf } from "./pane";
import { readWiki } from "./read";
import { openWikiFile } from "./reader";
import { wudMount } from "./review";
import { searchHTML } from "./search";
import { fileAt, wiki } from "./state";
import { hiddenUnless, wuTabsHTML } from "./tabs";
import { drawTree, firstFile, refreshWiki } from "./tree";
import { wuPrefetch } from "./updates";

/** Draws the whole page and opens a document: the wanted one, else the first. */
export async function viewWiki(wanted = ""): Promise<void> {
  const alive = viewGuard();
  const host = $view();
  // What is there stays until the new page can take its place.
  if (!paneOf()) draw(host, html`<div class="spin">载入中…</div>`);
  wuPrefetch(wanted ? "tree" : wiki._wuTab);
  let scores: Scores;
  try {
    scores = await readWiki();
  } catch (failure) {
    if (alive()) draw(host, errCard(failure));
    return;
  }
  if (!alive()) return;
  if (wanted) wiki._wuTab = "tree";
  draw(host, PAGE());
  drawTree(scores);
  wudMount(document.getElementById("wud-lst")!, document.getElementById("wud-det")!);
  onReread(refreshWiki);
  const path = fileAt(wanted)?.path ?? firstFile();
  if (path) await openWikiFile(path, true);
}

/** The page of a document: beside the tree that is there already, only the document changes. */
export async function viewWikiDoc(path: string): Promise<void> {
  if (!paneOf()) return viewWiki(path);
  onReread(refreshWiki);
  await openWikiFile(path);
}

const PAGE = (): Markup =>
  html`<div class="page wkd"><header class="wkd-head"><h1>Wiki</h1>${wuTabsHTML("view-switch")}<div id="wkd-distill"></div>${searchHTML()}</header>
    <div class="wkd-feed" data-wu-pane="feed" ${hiddenUnless("feed")}><div id="wud-lst" tabindex="0" aria-label="动态列表" role="region"></div><div id="wud-det" tabindex="0" aria-label="这条动态" role="region"></div></div>
    <div class="wk-body columns tree" data-wu-pane="tree" ${hiddenUnless("tree")}><div class="wk-tree" tabindex="0"></div>
      <div id="wk-doc" tabindex="0"><p class="empty">${t("← 展开左侧节点，选一个 .md 文件查看")}</p></div></div></div>`;
