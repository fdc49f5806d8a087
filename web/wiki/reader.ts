// One document of the wiki on the desktop: what it is, whether others may see it, its history, and its text.

import { attempt } from "../core/asking";
import { btn } from "../core/buttons";
import { byName, type Exposed, expose, theEvent } from "../core/by-name";
import { api } from "../core/daemon";
import { uiConfirm } from "../core/dialogs";
import { errCard, toast } from "../core/feedback";
import { fmtTime } from "../core/format";
import { icon } from "../core/icons";
import { t } from "../core/labels";
import { draw, html, type Markup } from "../core/markup";
import { viewGuard } from "../core/page";
import { fit } from "../core/shape";
import { mdShareAvailable } from "../files/can-share";
import { mdToHTML, openWith, stripFrontmatter } from "./markdown";
import { WIKI_DOC } from "./records";
import { baseName, browser, fileAt, folderOf, wiki } from "./state";
import { markOpen } from "./tree";
import { wuApplyHit, wuSetTab } from "./updates";

const paneOf = () => document.getElementById("wk-doc");

/** Opens a document in the reading pane. `stay` leaves the tab as it is. */
export async function openWikiFile(path: string, stay = false): Promise<void> {
  if (!stay && wiki._wuTab !== "tree") wuSetTab("tree");
  markOpen(path);
  const pane = paneOf();
  if (!pane) return;
  const alive = viewGuard();
  draw(pane, html`<div class="spin">${t("载入中…")}</div>`);
  try {
    const doc = fit(WIKI_DOC, await api(`/api/wiki/file?path=${encodeURIComponent(path)}`));
    if (!alive() || !pane.isConnected) return;
    const text = stripFrontmatter(doc.content);
    shared = doc.visible ? { text, title: baseName(path).replace(/\.md$/i, ""), url: "" } : null;
    draw(pane, docHTML(path, doc.visible, doc.hidden_by, text));
    pane.scrollTop = 0;
    wuApplyHit(pane, path);
    byName.loadWikiHistory?.(path);
  } catch (failure) {
    if (alive()) draw(pane, errCard(failure));
  }
}

function docHTML(path: string, visible: boolean, hiddenBy: string, text: string): Markup {
  const name = baseName(path);
  const file = fileAt(path);
  const about =
    file && html` · ${t("最后更新")} ${fmtTime(file.modified)} · ${(file.size / 1024).toFixed(1)} KB`;
  const why =
    hiddenBy === "node" ? "此文件所属节点已设为不可见(可单独把本文档设为可见以覆盖)" : "此文档已设为不可见";
  const show = visible
    ? btn(`🔓 ${t("设为不可见")}`, on.toggleWikiVisible(path, false), "quiet")
    : btn(`🔒 ${t("设为可见")}`, on.toggleWikiVisible(path, true), "quiet");
  return html`<header class="wk-doch"><div><h1>📄 <span data-no-i18n>${name}</span>${!visible && html` <span title="${t("不可见")}">🔒</span>`}</h1>
      <p><span data-no-i18n>${folderOf(path)}</span>${about} · ${t("由应用持续蒸馏写入")} <button type="button" class="link-btn" id="doc-hist-link" onclick="${on.wikiHistory(path)}"></button></p></div>
    <div class="btns">${show}${visible && mdShareAvailable() && btn(t("分享长图"), on.wikiShareLongImage(), "quiet", "share")}
      <span class="wk-gear"><button type="button" id="wk-doc-gear" class="icon-btn" title="${t("设置")}" aria-haspopup="true" aria-expanded="false" onclick="${on.toggleWikiGear(theEvent)}">${icon("gear")}</button>
      <span id="wk-gear-menu" class="pc-ctxmenu danger" hidden><button type="button" onclick="${on.confirmWikiDelete(path)}">${icon("trash")}${t("删除此 wiki")}</button></span></span></div></header>
    ${visible ? html`<div class="md">${mdToHTML(text)}</div>` : html`<p class="empty">🔒 ${t("不可见")} · ${t(why)}</p>`}`;
}

let shared: { text: string; title: string; url: string } | null = null;
const wikiShareLongImage = (): void => {
  if (shared) byName.mdShareOpen?.(shared);
};

const wikiHistory = (path: string): void => void byName.openWikiHistoryDrawer?.(path);

async function toggleWikiVisible(path: string, visible: boolean): Promise<void> {
  const done = await attempt("操作失败: {message}", () =>
    api("/api/wiki/visibility", "POST", { path, visible }),
  );
  if (done === undefined) return;
  toast(visible ? "已设为可见" : "已设为不可见");
  await browser.redraw(path);
}

function showGear(open: boolean): void {
  const menu = document.getElementById("wk-gear-menu");
  if (!menu) return;
  menu.hidden = !open;
  document.getElementById("wk-doc-gear")!.setAttribute("aria-expanded", String(open));
}

function toggleWikiGear(event: Event): void {
  event.stopPropagation();
  showGear(document.getElementById("wk-gear-menu")!.hidden !== false);
}

document.addEventListener("click", (event) => {
  if (!(event.target as Element).closest?.(".wk-gear")) showGear(false);
});

async function confirmWikiDelete(path: string): Promise<void> {
  showGear(false);
  const name = baseName(path);
  const agreed = await uiConfirm({
    title: "删除这篇 Wiki 文档",
    body: html`<p>📄 <span data-no-i18n>${name}</span></p><p>确定删除<b>这一篇 Wiki 文档本身</b>吗？</p>
      <p class="err"><span>文档文件</span> <code>${path}</code> <span>会被删除，之后在目录里不再出现，蒸馏度会相应重算。</span></p>
      <p>注意：这删的是<b>整篇文档</b>，不是蒸馏度树里的某个节点。删除后这一条无法在面板里撤销，历史记录也会一并移除。</p>`,
    okText: "删除此 wiki",
    danger: true,
  });
  if (!agreed) return;
  const done = await attempt("删除失败: {message}", () => api("/api/wiki/file/delete", "POST", { path }));
  if (done === undefined) return;
  toast(t("已删除 {name}", { name }), "success");
  shared = null;
  await browser.redraw(null, false);
  const pane = paneOf();
  if (pane) draw(pane, html`<p class="empty">${t("这篇 Wiki 文档已删除。← 从左侧选另一篇查看")}</p>`);
}

openWith((path) => openWikiFile(path));

export const on = expose({
  toggleWikiVisible,
  toggleWikiGear,
  confirmWikiDelete,
  wikiShareLongImage,
  wikiHistory,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
