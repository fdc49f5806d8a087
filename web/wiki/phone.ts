// The wiki on the phone: how well the Vozud knows its owner, what has changed, and the tree, whose nodes are built when
// they are first opened. A document has a page of its own.

import type { Scores } from "../chat/records";
import { type Exposed, expose } from "../core/by-name";
import { mIcon } from "../core/drawing/icons";
import { drawLong } from "../core/drawing/long-list";
import { draw, drawChanged, html, type Markup } from "../core/markup";
import { onReread, viewGuard } from "../core/page";
import { mShell } from "../core/page-parts/phone-frame";
import { progress } from "../core/page-parts/pieces";
import { onSeenAgain } from "../core/page-parts/seen-again";
import { show, showFailure } from "../core/page-parts/show";
import { mSpin } from "../core/page-parts/snapshots";
import { type SchemaNode, schemaChildrenOf, schemaDimensionsUnder } from "../core/requests/schema";
import type { Shaped } from "../core/shape";
import { mdShareAvailable } from "../files/can-share";
import { linkAgain, mdToHTML, stripFrontmatter } from "./markdown";
import { mMat, wpLoad, wpMobRow, wpRefresh } from "./pins";
import { readDocument, readScores, readWiki } from "./read";
import type { WIKI_DOC, WikiFile } from "./records";
import { on as share } from "./share";
import { filesByNode, wiki, wikiAddress, wpStem } from "./state";
import { hiddenUnless, wuTabsHTML } from "./tabs";
import { _mWikiOpen, _mwLazy, build, on as unfold } from "./unfold";
import { wuApplyHit, wuPrefetch, wuReadAgain } from "./updates";
import { wumMount } from "./updates-phone";

/**
 * Kept outside the page, so the details stay open when the block is drawn again or the owner comes
 * back.
 */
let _mWikiDimsOpen = false;

/**
 * Draws the frame of the page first and lets each part fill itself, so a failure in the scores
 * doesn't keep the tree away, nor the reverse.
 */
export async function mWiki(): Promise<void> {
  const screen = mShell({ tab: "wiki", title: "知识库 Wiki" });
  const alive = viewGuard();
  // Begun before any wait, so it is under way while the feed is fetched.
  const tree = readWiki();
  // A version that never rejects, for waiting only. The failure itself is shown by `fillTree`,
  // which gets `tree`.
  const treeSettled = tree.catch(() => {});
  // The last picture stands until there is anew what it shows.
  if (mSpin(screen)) await (wiki._wuTab === "feed" ? wuPrefetch() : treeSettled);
  // The owner may have gone to another page during the wait, and the screen is then no longer this
  // page's to draw.
  if (!alive()) return;
  draw(
    screen,
    html`<div id="mw-distill"></div>${wuTabsHTML("m-seg")}<div id="mw-feed" data-wu-pane="feed" ${hiddenUnless("feed")}></div>
      <div data-wu-pane="tree" ${hiddenUnless("tree")}><div id="mwp-box"></div><div id="mw-tree"><div class="spin">载入中…</div></div></div>`,
  );
  // Used for the first filling and for each reread. It looks up its host every time.
  const readBeside = () => Promise.all([fillDistill(document.getElementById("mw-distill")!), wpLoad()]);
  readBeside();
  const place = document.getElementById("mw-tree")!;
  fillTree(place, tree);
  // The wiki is read before the tree is touched, so `fillTree` gets a promise that is already
  // fulfilled and draws at once.
  onReread(() => {
    // What stands there stays when it can't be read.
    const again = readWiki().then(
      () => fillTree(place, Promise.resolve()),
      () => {},
    );
    return Promise.all([again, readBeside(), wuReadAgain()]);
  });
  onSeenAgain(wuReadAgain);
  wumMount(document.getElementById("mw-feed")!, screen);
}

/** What was last read stands there until the answer. */
async function fillDistill(host: HTMLElement): Promise<void> {
  draw(host, wiki.scores ? distillHTML(wiki.scores) : html`<div class="spin">载入中…</div>`);
  try {
    drawChanged(host, distillHTML(await readScores()));
  } catch (failure) {
    // With scores from an earlier read on screen, a failed read changes nothing; otherwise the
    // failure takes the place of the spinner and can try again.
    if (!wiki.scores) showFailure(host, failure, () => fillDistill(host));
  }
}

/**
 * Waits for the reading it is given and then draws from the shared state, not from a result.
 * Trying again after a failure starts a new read.
 */
async function fillTree(host: HTMLElement, reading: Promise<void>): Promise<void> {
  try {
    await reading;
  } catch (failure) {
    return showFailure(host, failure, () => fillTree(host, readWiki()));
  }
  if (!host.isConnected) return;
  // The builders hold the nodes and files of the last drawing. They go before `subtree` registers
  // new ones, so none is left for a node that has disappeared.
  _mwLazy.clear();
  const files = filesByNode();
  const half = (title: string, group: string) => {
    const dimensions = schemaDimensionsUnder(group);
    return html`<h2 class="mw-half">${title}（${dimensions.length} 维）</h2><div class="m-cells">${dimensions.map((node) => subtree(node, 0, files))}</div>`;
  };
  draw(host, html`${half("内在 · 你的认知", "internal")}${half("外在 · 你和世界", "external")}`);
  // `subtree` leaves an open node unhidden but empty below, so its contents have to be built here.
  for (const did of _mWikiOpen) build(did);
  // What names nodes may have come before them.
  wpRefresh();
  // The dimensions come from the schema, which may have arrived after the scores; drawn again, the
  // block has their names.
  if (wiki.scores) drawChanged(document.getElementById("mw-distill")!, distillHTML(wiki.scores));
}

/**
 * The bounds belong to the higher step: 50 gets the first colour, 49 and 25 the second, 24 the
 * grey.
 */
const scoreColor = (score: number): string => (score >= 50 ? "#5EA8A7" : score >= 25 ? "#C4A05A" : "#bbb");

/**
 * The two halves come first in the details, then each dimension under them. The flag decides both
 * the hidden state and the label, so a new drawing keeps what the owner opened.
 */
function distillHTML({ total, internal, external, dimensions }: Scores): Markup {
  const line = (label: Markup, score: number, colour: string) =>
    html`<div style="--of:${colour}"><p>${label}<b>${score}%</b></p>${progress(score)}</div>`;
  const dims = ["internal", "external"].flatMap(schemaDimensionsUnder).map(({ id, name }) => {
    // A dimension that has no score yet counts as 0.
    const score = dimensions[id] ?? 0;
    return line(html`<span data-no-i18n>${name}</span>`, score, scoreColor(score));
  });
  return html`<section class="mw-distill"><p class="head"><span>分 身 蒸 馏 度</span><b>${total}%</b></p>${progress(total)}
    <button type="button" class="link-btn" id="mw-dims-tg" aria-expanded="${String(_mWikiDimsOpen)}" onclick="${on.mwToggleDistill()}">${switchText()}</button>
    <div id="mw-dims" ${!_mWikiDimsOpen && "hidden"}>${line(html`<span>内在 · 你是谁</span>`, internal, "var(--act)")}${line(html`<span>外在 · 你的世界</span>`, external, "var(--warn)")}${dims}</div></section>`;
}

const switchText = () => (_mWikiDimsOpen ? "收起 ▴" : "展开明细 ▾");

/**
 * Changes the elements in place instead of drawing the block again. The flag is flipped first,
 * since `switchText` reads it.
 */
function mwToggleDistill(): void {
  _mWikiDimsOpen = !_mWikiDimsOpen;
  document.getElementById("mw-dims")!.hidden = !_mWikiDimsOpen;
  const button = document.getElementById("mw-dims-tg")!;
  button.textContent = switchText();
  button.setAttribute("aria-expanded", String(_mWikiDimsOpen));
}

const indent = (depth: number) => html`style="--depth:${depth}"`;

/**
 * Gives a node one of three shapes: its single document, a plain row when there is nothing, or a
 * row that unfolds. A childless node with two documents unfolds and shows the number 2.
 */
function subtree(node: SchemaNode, depth: number, files: Map<string, WikiFile[]>): Markup {
  const { id, name, multiplicity, scoring } = node;
  const children = schemaChildrenOf(id);
  const own = files.get(id) ?? [];
  // A node that may have many instances always unfolds, even with one document or none.
  if (children.length === 0 && multiplicity !== "many") {
    if (own.length === 1 && scoring?.method === "none") return fileRow(own[0]!, depth);
    if (own.length === 0)
      return html`<div class="mw-row none" ${indent(depth + 1)}>○ <span data-no-i18n>${name}</span></div>`;
  }
  // One id for the block below, the key of its builder and the mark that it is open; the arrow has
  // it with arr- in front.
  const did = `mw-${id}`;
  const open = _mWikiOpen.has(did);
  // Only registers the builder. The children get theirs when this one runs, so a deep branch costs
  // nothing until it is opened.
  _mwLazy.set(did, (below) => {
    // Only a node of many instances gets here with nothing; the others have returned above.
    if (children.length + own.length === 0)
      return draw(below, html`<div class="mw-row none" ${indent(depth + 1)}>（空）</div>`);
    // A node that is given children keeps the documents that it had.
    draw(below, html`${children.map((child) => subtree(child, depth + 1, files))}<div></div>`);
    // The empty div has to stay last, as it is the host of the documents' list.
    drawLong(below.lastElementChild!, own, (file) => fileRow(file, depth + 1));
  });
  return html`<div class="mw-row" ${indent(depth)}><button type="button" class="mw-name" aria-expanded="${String(open)}" onclick="${unfold.mwToggle(did)}"><i id="arr-${did}">${open ? "▾" : "▸"}</i><span class="cut" data-no-i18n>${name}</span>${children.length === 0 && html`<small>${own.length}</small>`}</button>${wpMobRow("node", id, name)}</div><div id="${did}" ${!open && "hidden"}></div>`;
}

/**
 * The pin goes by the full path, while the row shows just the stem.
 */
function fileRow({ path, maturity }: WikiFile, depth: number): Markup {
  const name = wpStem(path);
  return html`<div class="mw-row" ${indent(depth)}><a class="mw-name" href="${wikiAddress(path)}">${mMat(maturity)} <span class="cut" data-no-i18n>${name}</span></a>${wpMobRow("file", path, name)}</div>`;
}

export async function mWikiDoc(path: string): Promise<void> {
  const title = wpStem(path);
  // False where sharing isn't available, and then nothing is spread into the frame below. The
  // button starts hidden, and `fill` uncovers it once the document turns out to be visible.
  const action =
    mdShareAvailable() &&
    html`<button type="button" class="m-act hidden" id="mw-share" title="分享长图" onclick="${share.wikiShareLongImage(path)}">${mIcon("share")}</button>`;
  const titleHTML = html`<span data-no-i18n>${title}</span>`;
  const screen = mShell({ titleHTML, back: "#/wiki", ...(action && { action }) });
  await show(screen, () => readDocument(path), docHTML, {
    picture: true,
    fill({ visible }) {
      document.getElementById("mw-share")?.classList.toggle("hidden", !visible);
      // A hidden document has no text on the page to mark or to link.
      if (!visible) return;
      wuApplyHit(screen, path);
      // Links drawn before the tree was read may lead nowhere; these are looked up again without
      // holding up the page.
      linkAgain(screen);
    },
  });
}

/**
 * For a hidden document only the notice is drawn, and its content stays out of the page.
 */
const docHTML = ({ content, visible }: Shaped<typeof WIKI_DOC>): Markup =>
  visible
    ? html`<div class="md fv-md" data-no-i18n>${mdToHTML(stripFrontmatter(content))}</div>`
    : html`<p class="m-empty">🔒 此文档已设为不可见</p>`;

export const on = expose({ mwToggleDistill });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
