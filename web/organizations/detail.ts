// One organization, once it is certain that it is still the one that was joined: its own page, or what it shares when it has
// none, with the agent's work beside it.

import { type Exposed, expose, theElement, theEvent } from "../core/by-name";
import { drawRows } from "../core/drawing/keyed";
import { organizationChatURL } from "../core/layout";
import { draw, html, type Markup } from "../core/markup";
import { btn, pressable } from "../core/page-parts/buttons";
import { section } from "../core/page-parts/pages";
import { listRow, rowList } from "../core/page-parts/pieces";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { openMenu } from "../core/surfaces/menu";
import { ORGANIZATION_LIST } from "./addresses";
import { organizationMonitorAuthorization, organizationMountFrame } from "./frame/mount";
import { on as sideChat } from "./frame/side-chat";
import { on as leaving } from "./leave";
import { detailPage, showInPage, stateHTML, workingHTML } from "./look";
import { ORG_CONNECTION, type OrgSnapshot, organizationPath } from "./records";
import { organizationPendingLeave, organizationRemember } from "./remembered";
import { type OrgView, organizationIsActive, organizationTakeSnapshot } from "./state";
import { organizationStartWork } from "./work";

/** Nothing that the organization shares is shown before its members' context has been verified. */
export async function openDetail(view: OrgView): Promise<void> {
  // Two requests run one after the other: the connection, which carries the organization's name,
  // page and endpoint, then the snapshot with members, roles and documents. Nothing is caught
  // here, so a failed request, an answer that doesn't fit or a page that can't be mounted rejects
  // the promise and is left to the caller.
  const connection = fit(ORG_CONNECTION, await api(organizationPath(view.id, "connection")));
  // The view may have ended while the answer was on its way, as `organizationDispose` takes it out
  // of `organizations`. A late answer is then dropped silently, before it touches the view or the
  // page. The same check is needed again after the second wait.
  if (!organizationIsActive(view)) return;
  // An answer about another organization stops here, before it is stored or drawn and before the
  // snapshot is asked for. The message is also a key in `en`, so both texts have to change
  // together.
  if (connection.organization.id !== view.id) throw new Error("组织身份与连接记录不一致");
  // Stored before anything else is drawn from it: `organizationRenderDetail` and `toolbarHTML`
  // read `view.connection` with `!` and would throw without it.
  view.connection = connection;
  // The heading can be drawn from the connection alone while the members are still being checked.
  // `organizationRenderDetail` later looks for `#org-content` without a null check, so the page
  // drawn here has to contain it.
  draw(view.host, detailPage(connection, workingHTML("正在验证成员资格…")));
  const snapshot = await api(organizationPath(view.id, "snapshot"));
  if (!organizationIsActive(view)) return;
  // Comes before the drawing, because `organizationRenderHeadless` draws nothing while the view
  // has no snapshot. If this throws, the organization is neither remembered nor rendered.
  organizationTakeSnapshot(view, snapshot);
  organizationRemember(view.id);
  organizationRenderDetail(view);
}

/** Throws when the organization's own page can't be mounted. */
function organizationRenderDetail(view: OrgView): void {
  const content = view.host.querySelector("#org-content")!;
  // While it is uncertain whether the owner has left, only the notice is drawn. Returning here
  // also means that no frame is mounted, no authorization check begins and no work is started for
  // this view.
  if (organizationPendingLeave(view.id)) {
    draw(content, LEAVING(view.id));
    return;
  }
  // Both places start out empty. `organizationRenderHeadless` finds the second by its id, so
  // renaming it here alone would leave that page blank without an error.
  const page = html`<div id="org-frame-status" role="status"></div><div id="org-node-page"></div>`;
  // An empty string means that the organization has no page of its own. This one answer decides
  // the order of the parts, the "paged" class and who fills the content.
  const hasPage = view.connection!.organization.page !== "";
  // Its own page begins at the top.
  const parts = hasPage ? [page, WORK, toolbarHTML(view)] : [toolbarHTML(view), WORK, page];
  // The parts must be on the page before either branch below runs, since the headless drawing
  // looks its place up in the document and gives up quietly when it isn't there.
  showInPage(content, html`<div class="org-open ${hasPage && "paged"}">${parts}</div>`, true);
  if (hasPage) {
    organizationMountFrame(view);
  } else {
    // Without a frame the content comes straight from the snapshot, and the regular check of the
    // authorization is started separately.
    organizationRenderHeadless(view);
    organizationMonitorAuthorization(view);
  }
  // Started with or without a page, but after the work panel has been put into the document. When
  // mounting the frame throws, this line isn't reached.
  organizationStartWork(view);
}

/**
 * Takes the place of the whole content, so the toolbar and the work panel are missing as well. Its
 * one button goes on with the same organization's leaving through `organizationRetryLeave`.
 */
const LEAVING = (id: string): Markup =>
  stateHTML({
    label: "退出待确认",
    title: "正在等待退出结果",
    text: "在最终状态确认前，组织共享页面保持关闭。",
    actions: btn("继续确认退出", leaving.organizationRetryLeave(id), "main"),
  });

/**
 * The same markup serves every organization, so nothing about a particular one may go in here. It
 * holds only waiting texts until the work has been read. Its ids allow for one such panel on the
 * page at a time.
 */
const WORK = html`<details class="org-work-panel"><summary><span>我的 Agent ·</span> <span id="org-work-summary">正在读取工作状态…</span></summary><div id="org-work" role="group" aria-label="我的 Agent 组织工作">${workingHTML("正在读取组织工作状态…")}</div></details>`;

/**
 * A real link as well as a click handler: opened in a new tab it follows its own address. `look`
 * is the whole class, "btn ghost" in the toolbar and "btn" in the headless page.
 */
const chatLink = (id: string, word: string, look: string): Markup =>
  html`<a class="${look}" href="${organizationChatURL(id)}" onclick="${sideChat.organizationChatClick(theEvent)}" data-organization-chat>${word}</a>`;

/**
 * Needs a view whose connection has been stored. The organization's name is marked `data-no-i18n`
 * because it is the organization's own wording, while the labels around it have entries in `en`.
 */
function toolbarHTML({ id, connection }: OrgView): Markup {
  const { endpoint, organization } = connection!;
  // The way back uses `ORGANIZATION_LIST` and not `organizationRoute("")`, which gives the address
  // without `list=1`.
  return html`<div class="org-toolbar"><a class="icon-btn" href="${ORGANIZATION_LIST}" aria-label="返回组织列表">←</a>
    <div><b class="cut" data-no-i18n>${organization.name}</b><span class="chip fine" title="${endpoint}">已验证成员连接</span></div>
    ${chatLink(id, "询问我的 Agent", "btn ghost")}<button type="button" class="icon-btn" aria-label="组织选项" aria-haspopup="true" onclick="${on.organizationMenu(theElement)}">•••</button></div>`;
}

/**
 * `button` is the element that was pressed, handed over through `theElement`, and the menu opens
 * at it. Leaving is its only entry, and choosing it calls `organizationShowLeave` without an id.
 */
function organizationMenu(button: HTMLElement): void {
  openMenu(button, pressable(leaving.organizationShowLeave(), "", "退出组织"), { look: "danger" });
}

/**
 * How many documents are listed by name; the rest are only counted. With 11 documents, 8 rows
 * appear and the line below them says 3 more. With exactly 8 the difference is 0 and that line is
 * left out.
 */
const DOCUMENTS = 8;

/** For an organization without a page of its own. The regular check draws it again, and changes only what is new. */
function organizationRenderHeadless(view: OrgView): void {
  // Looked up anew at each drawing, because the regular check can come when the place is gone, for
  // instance after the notice about leaving has replaced the content. It then does nothing.
  const host = view.host.querySelector("#org-node-page");
  if (!host || !view.snapshot) return;
  // The time of this drawing on the owner's device, in its own format, and not a time taken from
  // the snapshot.
  const time = new Date().toLocaleTimeString();
  // The keys tell the rows apart from one drawing to the next, so they must stay distinct and
  // stable. The time differs between checks, and in a row of its own it leaves the other markup
  // unchanged.
  drawRows(host, [
    {
      key: "about",
      markup: html`<section class="org-state"><small>连接已就绪</small><h2>这个组织通过 Agent 协作</h2><p>组织暂未提供独立页面。你的 Agent 可以读取当前岗位允许的组织上下文，并通过组织接口参与协作。</p><div class="btns">${chatLink(view.id, "与我的 Agent 聊这个组织 ›", "btn")}</div></section>`,
    },
    { key: "posts", markup: postsHTML(view.snapshot) },
    { key: "context", markup: documentsHTML(view.snapshot) },
    { key: "time", markup: html`<small>读取时间 ${time} · 内容来自组织实时授权</small>` },
  ]);
}

/**
 * Puts three parts of the snapshot together: the viewer's id finds its entry among the members,
 * and its `role_ids` pick the roles. The posts keep the order of `roles`: with roles a, b, c and
 * `role_ids` c, a, the rows are a, then c. An id without a matching role yields no row.
 */
function postsHTML({ viewer, members, roles }: OrgSnapshot): Markup {
  const me = members.find(({ id }) => id === viewer.id);
  const posts = roles.filter(({ id }) => viewer.role_ids.includes(id));
  // A viewer who isn't among the members is shown under a general label. `!!` turns a missing or
  // empty `owner_name` into a plain `false`, so the part about the person responsible is left out.
  // Names are kept from translation, and the label stands in a span of its own to match its key in
  // `en`.
  const who = html`${me ? html`<span data-no-i18n>${me.name}</span>` : "个人 Agent"}${!!me?.owner_name && html` <span>· 责任人</span> <span data-no-i18n>${me.owner_name}</span>`}`;
  // An empty description of the duties gives way to a fixed sentence, which is translated, whereas
  // the organization's own words are marked `data-no-i18n`.
  const rows = posts.map(({ name, responsibilities }) =>
    listRow({
      name,
      own: true,
      soft: responsibilities
        ? html`<span class="org-duties" data-no-i18n>${responsibilities}</span>`
        : "组织尚未填写岗位职责",
    }),
  );
  return section("我的 Agent 岗位", posts.length > 0 ? rowList(rows) : html`<p>当前没有已分配的岗位。</p>`, {
    soft: who,
  });
}

/**
 * Takes the first documents in the order in which the snapshot lists them, without sorting. One
 * with an empty title goes by its path.
 */
function documentsHTML({ documents }: OrgSnapshot): Markup {
  const rows = documents
    .slice(0, DOCUMENTS)
    .map(({ title, path }) => listRow({ name: title || path, own: true, icon: "doc" }));
  // Zero or negative when everything fits, and then the line about further documents isn't drawn:
  // 3 documents give -5.
  const more = documents.length - DOCUMENTS;
  // The number beside the heading counts all documents, not just the rows shown, so with 11 it
  // says 11 above 8 rows. An empty list still gets one row, which says that nothing has been
  // shared.
  return section(
    "共享上下文",
    html`${rowList(rows.length > 0 ? rows : listRow({ name: "组织尚未向当前岗位共享文档" }))}${more > 0 && html`<p class="org-more">还有 ${more} 份，可通过 Agent 询问。</p>`}`,
    { soft: html`当前岗位可读取 ${documents.length} 份组织文档` },
  );
}

/**
 * `toolbarHTML` uses `on` although it is defined only here. That works because the toolbar is
 * built when a view is opened, after the module has run to its end. `organizationRenderHeadless`
 * is exposed too, so it can be called by name from outside this module.
 */
const on = expose({ organizationMenu, organizationRenderHeadless });
/**
 * Adds the types of the exposed functions to `Named` by declaration merging. It has no effect at
 * run time, and follows by itself when a function is added to `expose` above.
 */
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
