// The wiki on the phone: how well the Vozud knows its owner, what has changed, and the tree, whose nodes are built when
// they are first opened. A document has a page of its own.

import { SCORES } from "../chat/records";
import { byName, type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { scoreColor } from "../core/format";
import { mIcon } from "../core/icons";
import { draw, html, type Markup } from "../core/markup";
import { viewGuard } from "../core/page";
import { mErr, mShell } from "../core/phone-frame";
import { loadSchema, type SchemaNode, schemaChildrenOf, schemaDimensionsUnder } from "../core/schema";
import { fit, type Shaped } from "../core/shape";
import { mSpin } from "../core/snapshots";
import { mdShareAvailable } from "../files/can-share";
import { barHTML, takeTree } from "./browser";
import { mdToHTML, stripFrontmatter } from "./markdown";
import { mMat, wpLoad, wpMobHTML, wpMobRow } from "./pins";
import { WIKI_DOC, type WikiFile } from "./records";
import { filesByNode, wiki, wikiAddress, wpStem } from "./state";
import { on as tabs, wuApplyHit, wuHasUnread, wuMount, wuPrefetch } from "./updates";

/** Nodes that stand open, by the id of what is below them, and what closed ones will hold. */
const _mWikiOpen = new Set<string>();
const _mwLazy = new Map<string, () => Markup>();
let _mWikiScroll = 0;
let _mWikiDimsOpen = false;

export async function mWiki(): Promise<void> {
  const screen = mShell({ tab: "wiki", title: "知识库 Wiki" });
  mSpin(screen);
  const alive = viewGuard();
  wuPrefetch();
  let scores = fit(SCORES, null);
  try {
    const [, tree, reply] = await Promise.all([
      loadSchema(),
      api("/api/wiki/tree"),
      api("/api/scores").catch(() => null),
      wpLoad(),
    ]);
    if (!alive()) return;
    takeTree(tree);
    scores = fit(SCORES, reply);
  } catch (failure) {
    if (alive()) draw(screen, mErr(failure));
    return;
  }
  _mwLazy.clear();
  const files = filesByNode();
  const half = (title: string, group: string) => {
    const dimensions = schemaDimensionsUnder(group);
    return html`<h2 class="mw-half">${title}（${dimensions.length} 维）</h2><div class="m-cells">${dimensions.map((node) => subtree(node, 0, files))}</div>`;
  };
  const tab = (name: "feed" | "tree", label: string) =>
    html`<button type="button" class="wkd-tab ${wiki._wuTab === name && "on"}" data-t="${name}" aria-pressed="${String(wiki._wuTab === name)}" onclick="${tabs.wuSetTab(name)}"><span>${label}</span>${name === "feed" && wuHasUnread() && html`<i class="wkd-dot"></i>`}</button>`;
  draw(
    screen,
    html`${distillHTML(scores)}<div class="m-seg">${tab("feed", "动态")}${tab("tree", "目录")}</div>
      <div id="mw-feed" data-wu-pane="feed" ${wiki._wuTab !== "feed" && "hidden"}></div>
      <div data-wu-pane="tree" ${wiki._wuTab !== "tree" && "hidden"}><div id="mwp-box">${wpMobHTML()}</div>${half("内在 · 你的认知", "internal")}${half("外在 · 你和世界", "external")}</div>`,
  );
  wuMount(document.getElementById("mw-feed")!, screen, "mobile");
  screen.scrollTop = _mWikiScroll;
  screen.addEventListener("scroll", () => (_mWikiScroll = screen.scrollTop), { passive: true });
}

function distillHTML({ total, internal, external, dimensions }: Shaped<typeof SCORES>): Markup {
  const line = (label: Markup, score: number, colour: string) =>
    html`<p>${label}<b style="color:${colour}">${score}%</b></p>${barHTML(score)}`;
  const dims = ["internal", "external"].flatMap(schemaDimensionsUnder).map(({ id, name }) => {
    const score = dimensions[id] ?? 0;
    return line(html`<span data-no-i18n>${name}</span>`, score, scoreColor(score));
  });
  return html`<section class="mw-distill"><p class="head"><span>分 身 蒸 馏 度</span><b>${total}%</b></p>${barHTML(total)}
    <button type="button" class="link-btn" id="mw-dims-tg" aria-expanded="${String(_mWikiDimsOpen)}" onclick="${on.mwToggleDistill()}">${_mWikiDimsOpen ? "收起 ▴" : "展开明细 ▾"}</button>
    <div id="mw-dims" ${!_mWikiDimsOpen && "hidden"}>${line(html`<span>内在 · 你是谁</span>`, internal, "var(--act)")}${line(html`<span>外在 · 你的世界</span>`, external, "var(--warn)")}${dims}</div></section>`;
}

function mwToggleDistill(): void {
  _mWikiDimsOpen = !_mWikiDimsOpen;
  document.getElementById("mw-dims")!.hidden = !_mWikiDimsOpen;
  const button = document.getElementById("mw-dims-tg")!;
  button.textContent = _mWikiDimsOpen ? "收起 ▴" : "展开明细 ▾";
  button.setAttribute("aria-expanded", String(_mWikiDimsOpen));
}

const indent = (depth: number) => html`style="--depth:${depth}"`;

function subtree(node: SchemaNode, depth: number, files: Map<string, WikiFile[]>): Markup {
  const { id, name, multiplicity, scoring } = node;
  const children = schemaChildrenOf(id);
  const own = files.get(id) ?? [];
  if (children.length === 0 && multiplicity !== "many") {
    if (own.length === 1 && scoring?.method === "none") return fileRow(own[0]!, depth);
    if (own.length === 0)
      return html`<div class="mw-row none" ${indent(depth + 1)}>○ <span data-no-i18n>${name}</span></div>`;
  }
  const did = `mw-${id}`;
  const below = () =>
    children.length > 0
      ? html`${children.map((child) => subtree(child, depth + 1, files))}`
      : own.length > 0
        ? html`${own.map((file) => fileRow(file, depth + 1))}`
        : html`<div class="mw-row none" ${indent(depth + 1)}>（空）</div>`;
  const open = _mWikiOpen.has(did);
  if (!open) _mwLazy.set(did, below);
  return html`<div class="mw-row" ${indent(depth)}><button type="button" class="mw-name" aria-expanded="${String(open)}" onclick="${on.mwToggle(did)}"><i id="arr-${did}">${open ? "▾" : "▸"}</i><span class="cut" data-no-i18n>${name}</span>${children.length === 0 && html`<small>${own.length}</small>`}</button>${wpMobRow("node", id, name)}</div><div id="${did}" ${!open && "hidden"}>${open && below()}</div>`;
}

function fileRow({ path, maturity }: WikiFile, depth: number): Markup {
  const name = wpStem(path);
  return html`<div class="mw-row" ${indent(depth)}><a class="mw-name" href="${wikiAddress(path)}">${mMat(maturity)} <span class="cut" data-no-i18n>${name}</span></a>${wpMobRow("file", path, name)}</div>`;
}

/** Opens or closes an element that has an arrow; what it holds is built the first time. */
function mwToggle(did: string): void {
  const below = document.getElementById(did);
  if (!below) return;
  const open = below.hidden || below.classList.contains("hidden");
  const build = open && _mwLazy.get(did);
  if (build) {
    draw(below, build());
    _mwLazy.delete(did);
  }
  below.hidden = !open;
  below.classList.remove("hidden");
  const arrow = document.getElementById(`arr-${did}`);
  if (arrow) arrow.textContent = open ? "▾" : "▸";
  arrow?.closest("[aria-expanded]")?.setAttribute("aria-expanded", String(open));
  if (!did.startsWith("mw-")) return;
  if (open) _mWikiOpen.add(did);
  else _mWikiOpen.delete(did);
}

let shared: { text: string; title: string; url: string } | null = null;

export async function mWikiDoc(path: string): Promise<void> {
  shared = null;
  const title = wpStem(path);
  const action =
    mdShareAvailable() &&
    html`<button type="button" class="m-act hidden" id="mw-share" title="分享长图" onclick="${on.mWikiShare()}">${mIcon("share")}</button>`;
  const titleHTML = html`<span data-no-i18n>${title}</span>`;
  const screen = mShell({ titleHTML, back: "#/wiki", ...(action && { action }) });
  mSpin(screen);
  const alive = viewGuard();
  try {
    const { content, visible } = fit(WIKI_DOC, await api(`/api/wiki/file?path=${encodeURIComponent(path)}`));
    if (!alive()) return;
    if (!visible) return draw(screen, html`<p class="m-empty">🔒 此文档已设为不可见</p>`);
    const text = stripFrontmatter(content);
    draw(screen, html`<div class="md mw-doc">${mdToHTML(text)}</div>`);
    shared = { text, title, url: "" };
    document.getElementById("mw-share")?.classList.remove("hidden");
    wuApplyHit(screen, path);
  } catch (failure) {
    if (alive()) draw(screen, mErr(failure));
  }
}

const mWikiShare = (): void => {
  if (shared) byName.mdShareOpen?.(shared);
};

export const on = expose({ mwToggle, mwToggleDistill, mWikiShare });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
