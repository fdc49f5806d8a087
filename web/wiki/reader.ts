// One document of the wiki on the desktop: what it is, whether others may see it, its history, and its text.

import { byName, callUp, type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { drawChanged, html, type Markup, nothing } from "../core/markup";
import { viewGuard } from "../core/page";
import { btn, pressable } from "../core/page-parts/buttons";
import { showFailure } from "../core/page-parts/show";
import { isMissing } from "../core/requests/daemon";
import { deed, hasEnded, holds } from "../core/requests/deed";
import { uiConfirm } from "../core/surfaces/dialogs";
import { openMenu } from "../core/surfaces/menu";
import { toast } from "../core/toasts/toast";
import { fmtTime } from "../core/words/format";
import { t } from "../core/words/labels";
import { mdShareAvailable } from "../files/can-share";
import { link, mdToHTML, openWith, stripFrontmatter } from "./markdown";
import { fillPane, paneOf, takePane } from "./pane";
import { readDocument } from "./read";
import { on as share } from "./share";
import { baseName, fileAt, folderOf, readTree, wiki } from "./state";
import { markOpen, onTree, openTree, refreshWiki } from "./tree";
import { wuApplyHit, wuSetTab } from "./updates";

/** The open document as the daemon told it; "" when it couldn't be read. */
let told = "";

/** The open document may have changed meanwhile, or be gone. Whoever is reading it stays where they are. */
export async function rereadDocument(): Promise<void> {
  const path = wiki.opened;
  // Serves as the mark of the version on screen: if it differs after the wait, another opening has
  // finished meanwhile.
  const before = told;
  if (!path) return;
  // A document that is missing becomes "gone", which differs from what was told and leads to
  // reopening. Any other failure gives back the old text, so a passing fault leaves the page
  // alone.
  const now = await readDocument(path).then(JSON.stringify, (failure) =>
    isMissing(failure) ? "gone" : before,
  );
  // The owner may have opened something else by now.
  if (now === before || told !== before || wiki.opened !== path) return;
  const pane = paneOf();
  // Noted before the reopening, which replaces the pane's content with the loading sign.
  const place = pane?.scrollTop;
  await openWikiFile(path, true);
  if (place && wiki.opened === path) pane!.scrollTop = place;
}

/** Opens a document in the reading pane. `stay` leaves the tab as it is. */
export async function openWikiFile(path: string, stay = false): Promise<void> {
  if (!stay && wiki._wuTab !== "tree") wuSetTab("tree");
  markOpen(path);
  // This claim and the view guard are both asked again after the wait. Otherwise a slow answer
  // could overwrite a document that was opened later.
  const isLatest = takePane();
  const alive = viewGuard();
  // Without a pane nothing is requested.
  if (!fillPane(html`<div class="spin">${t("载入中…")}</div>`)) return;
  try {
    const doc = await readDocument(path);
    if (!alive() || !isLatest()) return;
    // Set only after the two checks, so that it belongs to the document on screen.
    told = JSON.stringify(doc);
    const text = stripFrontmatter(doc.content);
    wuApplyHit(fillPane(docHTML(path, doc.visible, doc.hidden_by, text))!, path);
    // Its history tells what a hidden one says.
    if (doc.visible) byName.loadWikiHistory?.(path);
  } catch (failure) {
    // The failure of an opening that has been overtaken is dropped without a word.
    if (!alive() || !isLatest()) return;
    // Differs from any answer, so the next rereadDocument that gets through opens the document
    // again.
    told = "";
    showFailure(fillPane(nothing)!, failure, () => openWikiFile(path, true));
    // Deleted elsewhere: then the tree is out of date as well.
    if (isMissing(failure)) openTree().catch(() => {});
  }
}

function docHTML(path: string, visible: boolean, hiddenBy: string, text: string): Markup {
  const name = baseName(path);
  const why =
    hiddenBy === "node" ? "此文件所属节点已设为不可见(可单独把本文档设为可见以覆盖)" : "此文档已设为不可见";
  const word = t(visible ? "设为不可见" : "设为可见");
  const sign = visible ? "🔓" : "🔒";
  // The button asks for the opposite of what holds now.
  const flip = on.toggleWikiVisible(path, !visible);
  return html`<header class="wk-doch"><div><div class="wk-title"><h2>📄 <span data-no-i18n>${name}</span>${!visible && html` <span title="${t("不可见")}">🔒</span>`}</h2><button type="button" class="link-btn" id="doc-hist-link" onclick="${callUp("openWikiHistoryDrawer", path)}"></button></div>
      <p><span data-no-i18n>${folderOf(path)}</span><span id="wk-about">${aboutHTML(path)}</span> · ${t("由应用持续蒸馏写入")}</p></div>
    <div class="btns">${btn(`${sign} ${word}`, flip, "quiet", undefined, html`title="${word}" ${!visible && "data-for-good"}`)}${visible && mdShareAvailable() && btn(t("分享长图"), share.wikiShareLongImage(path), "quiet", "share")}
      ${btn(t("设置"), on.toggleWikiGear(theElement, path), "quiet", "gear", html`id="wk-doc-gear" aria-haspopup="true"`)}</div></header>
    ${visible ? html`<div class="md fv-md" data-no-i18n>${mdToHTML(text)}</div>` : html`<p class="empty">🔒 ${t("不可见")} · ${t(why)}</p>`}`;
}

/** What only the tree knows of a document. */
function aboutHTML(path: string): Markup {
  const file = fileAt(path);
  if (!file) return nothing;
  // The size is counted in bytes: 1536 is shown as 1.5 KB.
  return html` · ${t("最后更新")} ${fmtTime(file.modified)} · ${(file.size / 1024).toFixed(1)} KB`;
}

// The tree may come later than the document that is open beside it.
onTree(() => {
  const about = document.getElementById("wk-about");
  // The element is there only while a document's header is drawn, not during loading or after a
  // failure.
  if (!about) return;
  drawChanged(about, aboutHTML(wiki.opened));
  link(paneOf()!);
});

async function toggleWikiVisible(path: string, visible: boolean): Promise<void> {
  const done = await deed<unknown>(
    "操作失败: {message}",
    async (send) => {
      await send("/api/wiki/visibility", "POST", { path, visible });
      // The entry already known is changed in place as soon as the daemon has agreed. A document
      // that the tree doesn't know falls to a throwaway object.
      Object.assign(fileAt(path) ?? {}, { visible });
    },
    {
      sets: `/api/wiki/visibility ${path}`,
      look: holds(
        async () => {
          // fileAt answers from what was read last, so the tree has to be read again before its
          // answer says anything about the change.
          await readTree();
          return fileAt(path);
        },
        (file) => file?.visible === visible,
      ),
    },
  );
  if (!done) return;
  toast(visible ? "已设为可见" : "已设为不可见");
  await refreshWiki();
  // Drawn anew because a hidden document shows a reason instead of its text. If the owner has
  // moved on, their page is left as it is.
  if (wiki.opened === path) await openWikiFile(path, true);
}

function toggleWikiGear(button: HTMLElement, path: string): void {
  const remove = pressable(on.confirmWikiDelete(path), "", html`${icon("trash")}${t("删除此 wiki")}`);
  openMenu(button, remove, { look: "danger" });
}

async function confirmWikiDelete(path: string): Promise<void> {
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
  // Whether it is over is judged by the tree, read afresh: as long as the document is listed
  // there, the deletion hasn't happened.
  const done = await deed("删除失败: {message}", (send) => send("/api/wiki/file/delete", "POST", { path }), {
    look: hasEnded(() => readTree().then(() => fileAt(path) !== undefined)),
  });
  if (!done) return;
  toast(t("已删除 {name}", { name }), "success");
  if (wiki.opened === path) {
    markOpen("");
    // The answer isn't needed; taking the pane makes a load that is still under way no longer the
    // latest, so it can't draw over the notice.
    takePane();
    fillPane(html`<p class="empty">${t("这篇 Wiki 文档已删除。← 从左侧选另一篇查看")}</p>`);
  }
  await refreshWiki();
}

// Hands on the path alone, so that a link opens with `stay` false and brings the tree's tab
// forward.
openWith((path) => openWikiFile(path));

export const on = expose({
  toggleWikiVisible,
  toggleWikiGear,
  confirmWikiDelete,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
