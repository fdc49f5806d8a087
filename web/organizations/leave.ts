// Leaving an organization. What it shared closes before anything is sent, and stays closed until it is certain that the
// owner's agent is out: a request without a good answer is kept, and only ever repeated.

import { type Exposed, expose } from "../core/by-name";
import { html, type Markup } from "../core/markup";
import { onPageEnd, pageAfter } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { deed, Look, type Send } from "../core/requests/deed";
import { openBox } from "../core/surfaces/dialogs";
import { toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { ORGANIZATION_LIST, organizationNavigate } from "./addresses";
import { organizationStopFrame } from "./frame/stop";
import { showInPage, stateHTML, workingHTML } from "./look";
import { connectionTo, failWorded, organizationPath, organizationRequestID } from "./records";
import {
  forgetLeave,
  organizationLastVisited,
  organizationPendingLeave,
  organizationRemember,
  rememberLeave,
} from "./remembered";
import { organizationIsActive, organizations } from "./state";
import { organizationStopWork } from "./work";

/**
 * Does nothing until a question has been opened, since a retry from the list or from the unsettled
 * page calls it too.
 */
let closeQuestion = () => {};

function organizationShowLeave(): void {
  const view = organizations._organizationView;
  const slot = view?.host.querySelector("#org-leave-slot");
  if (!slot || !view?.connection || !organizationIsActive(view)) return;
  const { id, name } = view.connection.organization;
  const title = t("退出 {name}？", { name: name || id });
  const { box, close } = openBox(
    title,
    html`<h2 class="ui-modal-head" data-no-i18n>${title}</h2>
      <div class="ui-modal-body"><p>你的 Agent 将失去该组织的岗位与共享上下文访问权。再次加入需要新的邀请。</p></div>
      <div class="ui-modal-foot">${btn("继续留在组织", on.organizationStay())}${btn("确认退出组织", on.organizationRetryLeave(view.id), "danger")}</div>`,
    { into: slot },
  );
  box.setAttribute("role", "alertdialog");
  closeQuestion = onPageEnd(close);
}

/**
 * Looks up the closer at the time of the click, because each question that opens puts its own in
 * place.
 */
const organizationStay = (): void => closeQuestion();

/** Sends the request, or the same one again. */
async function organizationRetryLeave(id: string, button?: HTMLButtonElement): Promise<void> {
  closeQuestion();
  if (button) button.disabled = true;
  const view = organizations._organizationView;
  // Any other page, the list included, or a connection that hasn't loaded leaves only the id as a
  // name.
  const name = (view?.id === id && view.connection?.organization.name) || id;
  // A kept request goes out again with its old number and name. Only when none is kept for this
  // organization does a new number arise.
  const leave = organizationPendingLeave(id) ?? { request_id: organizationRequestID(), name };
  // Kept before it is sent, so that an answer that never comes still leaves something to repeat.
  rememberLeave(id, leave);
  // Looked up anew at each use, as the owner may leave the page while the request runs. It is null
  // once the view isn't active or has no such element.
  const content = () => (view && organizationIsActive(view) ? view.host.querySelector("#org-content") : null);
  // Only the page of this very organization is shut down. It isn't brought back when the request
  // fails; the notice of the unsettled result takes its place.
  if (view?.id === id) {
    organizationStopWork(view);
    organizationStopFrame(view);
    const slot = content();
    if (slot) showInPage(slot, workingHTML("正在确认退出结果…"));
  }
  const request = (send: Send) =>
    send(organizationPath(id, "leave"), "POST", { request_id: leave.request_id });
  // On the list a toast says it, which has to name what failed.
  const failed = content() ? "退出结果尚未确认" : "退出结果尚未确认：{message}";
  // The message goes into the page if that is still there; returning false leaves it to the toast.
  // The look at the connections counts as success once this one is gone, and says nothing while it
  // still stands.
  const done = await deed(failed, (send) => request(send).catch(failWorded), {
    at(text) {
      const slot = content();
      if (slot) showInPage(slot, unsureHTML(id, text));
      return slot !== null;
    },
    look: new Look(async () => !(await connectionTo(id)) || undefined),
  });
  // Without success the request stays kept, and the list goes on offering to repeat it.
  if (done) {
    forgetLeave(id);
    // A last visit to another organization stays remembered.
    if (organizationLastVisited() === id) organizationRemember("");
    toast("已退出组织", "success");
  }
  // After success both the list and this organization's page give way to the list. After a failure
  // the id is empty, so only an open list is refreshed, and the organization's page keeps its
  // notice with the retry button.
  showWhatIsLeft(done ? id : "");
  if (button) button.disabled = false;
}

const AGAIN_MS = 1000;

/** The owner may have gone on meanwhile, perhaps to join another one. */
function showWhatIsLeft(id: string): void {
  const shown = organizations._organizationView;
  if (!shown || !["", id].includes(shown.id) || !organizationIsActive(shown)) return;
  // An open dialog, such as one for joining, would lose what is typed in it. So this looks again
  // every second, with all conditions checked afresh, until the dialog is closed or the owner is
  // elsewhere.
  if (shown.host.querySelector("[aria-modal=true]")) pageAfter(AGAIN_MS, () => showWhatIsLeft(id));
  else organizationNavigate("");
}

/**
 * The retry passes no button, as the page's content is replaced at once by the notice of work in
 * progress.
 */
const unsureHTML = (id: string, text: string): Markup =>
  stateHTML({
    label: "退出待确认",
    title: "尚未确认退出结果",
    text,
    note: "原请求已保存，重试会继续确认同一次退出。组织共享页面已关闭。",
    actions: html`${btn("重试退出", on.organizationRetryLeave(id), "main")}${btn("返回组织列表", ORGANIZATION_LIST)}`,
    failed: true,
  });

export const on = expose({ organizationShowLeave, organizationStay, organizationRetryLeave });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
