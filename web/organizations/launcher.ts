// The organizations that the owner's agent works in. Whoever has one, or comes back to one, is led there at once.

import { addressQuery } from "../core/address";
import { renamePage } from "../core/back-stack";
import { theElement } from "../core/by-name";
import { isMobileMode } from "../core/layout";
import { draw, html, type Markup } from "../core/markup";
import { appIconHTML } from "../core/page-parts/app-icon";
import { btn } from "../core/page-parts/buttons";
import { section } from "../core/page-parts/pages";
import { listRow, rowList, statusDot } from "../core/page-parts/pieces";
import { organizationRoute } from "./addresses";
import { on as joining } from "./join";
import { on as leaving } from "./leave";
import { ABOUT, listPage, noticeHTML, organizationIcon } from "./look";
import { type OrgConnection, type OrgList, readOrganizations } from "./records";
import {
  organizationLastVisited,
  organizationPending,
  organizationRemember,
  type PendingOrgRequests,
} from "./remembered";
import { type OrgView, organizationIsActive, organizations } from "./state";

/** Draws the list, unless there is an organization to enter at once: then it returns that one's id, with its address. */
export async function openList(view: OrgView): Promise<string> {
  const list = await readOrganizations();
  // The read takes time, and the owner may have gone elsewhere meanwhile. Then nothing is stored
  // or drawn, and the empty id leads nowhere.
  if (!organizationIsActive(view)) return "";
  // The join dialog relies on this: it refuses to open without an identity, and takes the agent's
  // name from it.
  organizations._organizationIdentity = list.identity;
  const pending = organizationPending();
  const id = toEnter(list, pending);
  // With an id the host stays undrawn, since the caller goes on with that organization.
  if (id) renamePage(organizationRoute(id));
  else draw(view.host, listHTML(list, pending));
  return id;
}

/**
 * The last visited organization goes first, then a sole one; otherwise the list is shown. With a
 * and b joined, a last visit to b gives b, and a last visit to c gives "". With only a joined, the
 * answer is a, whatever was visited.
 */
function toEnter({ organizations: all }: OrgList, { joins, leaves }: PendingOrgRequests): string {
  const ids = all.map(({ organization }) => organization.id);
  const last = organizationLastVisited();
  const isStillThere = ids.includes(last);
  // This comes before the reasons to stay on the list, so a stale last visit is forgotten even
  // when the list is shown.
  if (last && !isStillThere) organizationRemember("");
  const isAskedFor = addressQuery().get("list") === "1";
  // Requests that aren't settled keep the owner here, because their notices stand in the list. The
  // two records are merged only to see whether either has an entry.
  if (isAskedFor || Object.keys({ ...joins, ...leaves }).length > 0) return "";
  return isStillThere ? last : ids.length === 1 ? ids[0]! : "";
}

function listHTML({ organizations: all, identity, identity_error }: OrgList, pending: PendingOrgRequests) {
  // The request's number goes along, as the dialog looks up the kept request by it and fills in
  // what was sent. Leaving, below, goes by the organization's id instead.
  const joins = Object.values(pending.joins).map(({ request_id, organization_id, organization_name }) =>
    noticeHTML(
      html`<span data-no-i18n>${organization_name || organization_id}</span> <span>· 上次加入的结果还未确认</span>`,
      "可使用原请求继续确认，不会重复加入。",
      btn("继续加入", joining.organizationOpenJoin(request_id)),
    ),
  );
  // The clicked button is handed over too, so that it can be disabled while the request runs.
  const leaves = Object.entries(pending.leaves).map(([id, { name }]) =>
    noticeHTML(
      html`<span data-no-i18n>${name || id}</span> <span>· 退出结果待确认</span>`,
      "网络中断时会保留原请求，重试后确认最终状态。",
      btn("继续退出", leaving.organizationRetryLeave(id, theElement)),
    ),
  );
  const noIdentity =
    !identity &&
    noticeHTML(
      "个人 Agent 身份尚未就绪",
      identity_error?.message || "请先在个人澄枢中完成分身身份设置，再使用邀请加入组织。",
      btn("前往我的", "#/me"),
    );
  // The slot at the end starts empty and has to be there: the join dialog opens inside it, and
  // without it the owner would only be led back to this list.
  const body = html`${joins}${leaves}${noIdentity}<div class="org-columns">
    <section aria-label="已加入的组织">${all.length > 0 ? rowList(all.map(rowHTML)) : NONE}</section>${STEPS}</div><div id="org-join-slot"></div>`;
  return listPage(ABOUT, body, all.length > 0);
}

/**
 * The status is the same for every row. It tells of a stored connection, and nothing here asks the
 * node. The phone's layout leaves it out.
 */
function rowHTML({ endpoint, organization: { id, name } }: OrgConnection): Markup {
  return listRow({
    name,
    own: true,
    face: appIconHTML({ name }, "", organizationIcon()),
    soft: html`<span data-no-i18n>${endpoint}</span><br><span>组织指纹</span> <span data-no-i18n>${id}</span>`,
    value: isMobileMode() ? undefined : html`${statusDot("fine", "连接已保存")}<br><span>打开时验证 ›</span>`,
    act: organizationRoute(id),
  });
}

/**
 * Opened without a number, the dialog starts afresh and resumes no kept request.
 */
const NONE = html`<div class="empty">${organizationIcon()}<h2>让你的 Agent，走进共同的事业</h2><p>这里会显示你已加入的组织。</p><p>收到邀请后，输入组织节点地址即可开始。</p>${btn("加入第一个组织", joining.organizationOpenJoin(), "main")}</div>`;

const step = (title: string, text: string): Markup => html`<li><b>${title}</b><p>${text}</p></li>`;

const STEPS = html`<aside class="org-steps">${section(
  "从一份邀请开始",
  html`<ol>${step("发现组织", "输入组织节点地址，核对名称和身份指纹。")}${step("接受岗位邀请", "用一次性邀请加入，填写 Agent 名称和责任人。")}${step("让协作发生", "打开组织页面，或请你的 Agent 读取岗位与共享上下文。")}</ol>
    <p>组织页面由各组织提供，与你的个人澄枢一起留在当前窗口。</p>`,
)}</aside>`;
