// An organization that can't be shown: its page and all that it shared close at once. The owner can still try again, leave it,
// and see to their agent's work.

import { type Exposed, expose } from "../core/by-name";
import { drawChanged, html, type Markup } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { ApiError, isOffline } from "../core/requests/daemon";
import { errCard } from "../core/toasts/toast";
import { on as addresses, ORGANIZATION_LIST } from "./addresses";
import { organizationStopFrame } from "./frame/stop";
import { on as leaving } from "./leave";
import { listPage, showInPage, stateHTML } from "./look";
import { isDenied, type OrgFailure, organizationError } from "./records";
import { organizationLastVisited, organizationRemember } from "./remembered";
import { type OrgView, organizationIsActive } from "./state";
import { organizationStartWork, organizationStopWork } from "./work";

const needsLogin = ({ code }: OrgFailure): boolean => code === "authentication_required";

const headOf = (error: OrgFailure) =>
  isDenied(error)
    ? { label: "组织授权不可用", title: "暂时无法访问组织" }
    : { label: "连接暂时不可用", title: "暂时连不上组织节点" };

function organizationFailureHTML(error: OrgFailure, id: string, canLeave: boolean): Markup {
  if (needsLogin(error))
    return stateHTML({
      label: "需要登录",
      title: "先登录个人澄枢",
      text: "组织连接需要验证当前个人会话。",
      actions: btn("登录个人澄枢", "/login.html", "main"),
      failed: true,
    });
  return stateHTML({
    ...headOf(error),
    text: error.message,
    note: isDenied(error)
      ? "共享页面和上下文已关闭。如成员资格已被撤销，请联系组织确认或恢复权限。"
      : "连接记录已保留。节点恢复后，可重新验证并继续。",
    actions: html`${btn("重新连接", addresses.organizationNavigate(id), "main")}${btn("返回组织列表", ORGANIZATION_LIST)}${canLeave && btn("退出组织", leaving.organizationShowLeave(), "danger")}`,
    failed: true,
  });
}

/** An office window has nothing else to offer. */
const officeFailureHTML = (error: OrgFailure): Markup =>
  stateHTML({
    ...headOf(error),
    ...(needsLogin(error) && { title: "请先在澄枢主窗口登录" }),
    text: error.message,
    actions: btn("重新连接", on.organizationReload(), "main"),
    failed: true,
  });

const organizationReload = (): void => location.reload();

/** Until its connection is known only the owner's own machine was asked, and while that is offline nobody is. */
const isOwnTrouble = ({ connection }: OrgView, failure: unknown): boolean =>
  (failure instanceof ApiError || failure instanceof TypeError) &&
  (connection === undefined || isOffline(failure)) &&
  ![401, 403, 404].includes(organizationError(failure).status);

/** Polls go on and may find the same again; then nothing is drawn, and whatever the owner has open there stays. */
export function organizationShowFailure(view: OrgView, failure: unknown): void {
  organizationStopWork(view);
  organizationStopFrame(view);
  if (!organizationIsActive(view)) return;
  const error = organizationError(failure);
  const content = view.host.querySelector("#org-content");
  if (isOwnTrouble(view, failure)) {
    const again = view.popout ? on.organizationReload() : addresses.organizationNavigate(view.id);
    showInPage(content ?? view.host.querySelector("#page-body")!, errCard(failure, btn("重试", again)));
    return;
  }
  if (view.popout) {
    drawChanged(content ?? view.host, officeFailureHTML(error));
    return;
  }
  const isGone = !needsLogin(error) && [401, 403, 404].includes(error.status);
  if (isGone && view.id && view.id === organizationLastVisited()) organizationRemember("");
  const isKnown = view.id !== "" && view.connection !== undefined;
  const hasWork = isKnown && !needsLogin(error) && error.code !== "origin_forbidden";
  const block = html`${organizationFailureHTML(error, view.id, isKnown)}${hasWork && html`<div id="org-work" role="group" aria-label="我的 Agent 组织工作"></div>`}`;
  if (content) showInPage(content, block);
  else drawChanged(view.host, listPage("连接你的 Agent 与组织", block, false));
  if (hasWork) organizationStartWork(view);
}

const on = expose({ organizationShowFailure, organizationReload });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
