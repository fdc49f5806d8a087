// The wiki on the desktop: what has changed in it beside what it holds. The tree stands at the left, the open document at
// the right, and a search above both.

import { draw, html, type Markup } from "../core/markup";
import { $view, onReread, viewGuard } from "../core/page";
import { onSeenAgain } from "../core/page-parts/seen-again";
import { showFailure } from "../core/page-parts/show";
import { t } from "../core/words/labels";
import { rereadNode } from "./node-card";
import { paneOf } from "./pane";
import { openWikiFile, rereadDocument } from "./reader";
import { wudMount } from "./review";
import { searchHTML } from "./search";
import { fileAt, wiki } from "./state";
import { hiddenUnless, wuTabsHTML } from "./tabs";
import { columnOf, firstFile, markOpen, openTree } from "./tree";
import { wuReadAgain, wuRender } from "./updates";

/** What it says, and who sees that, may have been changed elsewhere. */
const readAgain = () =>
  Promise.all([openTree().catch(() => {}), rereadDocument(), rereadNode(), wuReadAgain()]);

/** Draws the whole page and opens a document: the wanted one, else the first. */
export async function viewWiki(wanted = ""): Promise<void> {
  if (wanted) wiki._wuTab = "tree";
  wiki.opened = "";
  draw($view(), PAGE());
  wudMount(document.getElementById("wud-lst")!, document.getElementById("wud-det")!);
  onReread(readAgain);
  onSeenAgain(readAgain);
  // It doesn't wait for the tree beside it.
  if (wanted) openWikiFile(wanted, true);
  await fillTree(wanted);
}

async function fillTree(wanted: string): Promise<void> {
  const alive = viewGuard();
  try {
    await openTree();
  } catch (failure) {
    const column = columnOf();
    if (alive() && column) showFailure(column, failure, () => fillTree(wanted));
    return;
  }
  if (!alive()) return;
  // The names of the dimensions to choose from have come with the tree.
  wuRender();
  // The owner may have opened something else by now.
  const isFree = wiki.opened
    ? wiki.opened === wanted && !fileAt(wanted)
    : paneOf()!.querySelector(":scope > .empty") !== null;
  const first = firstFile();
  if (isFree && first) await openWikiFile(first, true);
  else markOpen(wiki.opened);
}

/** The page of a document: beside the tree that is there already, only the document changes. */
export async function viewWikiDoc(path: string): Promise<void> {
  if (!paneOf()) return viewWiki(path);
  onReread(readAgain);
  onSeenAgain(readAgain);
  // Whoever opens a document before the tree is there has left the page that was waiting for it.
  if (!document.getElementById("wkp-box")) fillTree("");
  await openWikiFile(path);
}

const PAGE = (): Markup =>
  html`<div class="page wkd"><header class="wkd-head"><h1>Wiki</h1>${wuTabsHTML("view-switch")}<div id="wkd-distill"></div>${searchHTML()}</header>
    <div class="wkd-feed" data-wu-pane="feed" ${hiddenUnless("feed")}><div id="wud-lst" tabindex="0" aria-label="动态列表" role="region"></div><div id="wud-det" tabindex="0" aria-label="这条动态" role="region"></div></div>
    <div class="wk-body columns tree" data-no-i18n data-wu-pane="tree" ${hiddenUnless("tree")}><div class="wk-tree" tabindex="0"><div class="spin">${t("载入中…")}</div></div>
      <div id="wk-doc" tabindex="0"><p class="empty">${t("← 展开左侧节点，选一个 .md 文件查看")}</p></div></div></div>`;
