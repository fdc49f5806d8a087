// What notices lead to and no other folder shows: their own text, what visitors wrote under a shared app, one run of a
// scheduled task, and on the phone an app that a friend shares.

import { publicPath, renderFsComments } from "../apps/sharing/comments";
import { friendFrame, readFriendApp } from "../apps/sharing/friend-app";
import { SHARE_COMMENT } from "../apps/sharing/records";
import { CRON_RUN_DETAIL } from "../automation/scheduled/records";
import { cronRunDetailHTML } from "../automation/scheduled/run-detail";
import { addressQuery, safeDecode } from "../core/address";
import { type Exposed, expose } from "../core/by-name";
import { markNoticeRead, noticeAddress } from "../core/frame/deep-links";
import { isMobileMode } from "../core/layout";
import { addSheet } from "../core/look/sheets";
import { draw, html, type Markup } from "../core/markup";
import { $view } from "../core/page";
import { mShell } from "../core/page-parts/phone-frame";
import { show } from "../core/page-parts/show";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { errCard, messageOf } from "../core/toasts/toast";
import { fmtTime } from "../core/words/format";
import sheet from "./inbox.css" with { type: "text" };
import { NOTICE } from "./records";

// Not in pages.ts: reports and scheduled tasks open these without the others.
addSheet("inbox", sheet);

/** Where these pages draw; the title shows only in the phone's frame. */
function surface(title: string): HTMLElement {
  if (isMobileMode()) {
    const screen = mShell({ title, back: "#/proposals" });
    screen.classList.add("page-body");
    return screen;
  }
  const body = html`<div class="page"><div class="page-frame"><div class="page-scroll" tabindex="0"><div class="page-body" id="page-body"></div></div></div></div>`;
  draw($view(), body);
  return document.getElementById("page-body")!;
}

const backLink = (address: string, word: string): Markup =>
  html`<p class="notice-back"><a href="${address}">← ${word}</a></p>`;
const toCentre = backLink("#/proposals", "消息中心");

/** What stands in place of something that can't be opened, with the way back that it would have had. */
const lost =
  (title: string, out: Markup) =>
  (failure: unknown, again: Markup): Markup =>
    html`${out}${errCard(failure, again, html`<h1>${title}</h1><p>${messageOf(failure)}</p>`)}`;

/** `id` as it stands in the address. */
export function viewNotificationDetail(id: string): Promise<void> {
  let marked = false;
  return show(
    surface("通知详情"),
    async () => fit(NOTICE, await api(`/api/notices/${encodeURIComponent(decodeURIComponent(id))}`)),
    ({ summary, at, body }) =>
      html`${toCentre}<h1 data-no-i18n>${summary}</h1><time>${fmtTime(at)}</time><div class="notice-text" data-no-i18n>${body}</div>`,
    {
      fill: ({ id }) => {
        if (!marked) markNoticeRead({ id });
        marked = true;
      },
      failed: lost("无法打开提醒", toCentre),
    },
  );
}

/** Both as they stand in the address. */
export function viewNotificationComments(app: string, id: string): Promise<void> {
  const [name, wanted] = [safeDecode(app), safeDecode(id)];
  const read = async () =>
    fit({ comments: [SHARE_COMMENT] }, await api(publicPath(name, "/comments/all"))).comments;
  return show(
    surface("应用留言"),
    read,
    (comments) => {
      const isGone = !!wanted && !comments.some(({ id }) => id === wanted);
      const above = isGone && html`<p>这条留言已被删除，以下是现有留言。</p>`;
      return html`${toCentre}<h1><span data-no-i18n>${name}</span> · <span>留言</span></h1>${above}<div id="fs-cmt-list" data-open="1" data-wanted="${wanted}"></div>`;
    },
    {
      fill: (comments) => renderFsComments(name, document.getElementById("fs-cmt-list")!, comments),
      failed: lost("无法打开留言", toCentre),
    },
  );
}

/** One run of a scheduled task. */
function viewNotificationRun(id: string, run: string): Promise<void> {
  const notice = addressQuery().get("notice");
  const out = notice ? backLink(noticeAddress(notice), "通知原文") : backLink("#/cron", "任务列表");
  const path = `/api/cron/tasks/${encodeURIComponent(id)}/runs/${encodeURIComponent(run)}`;
  return show(
    surface("本次运行"),
    async () => fit(CRON_RUN_DETAIL, await api(path)),
    (detail) =>
      html`${backLink(`#/cron/${encodeURIComponent(id)}`, "任务运行记录")}<h1>本次运行</h1><time>${fmtTime(detail.run.started)}</time>${cronRunDetailHTML(detail)}`,
    { failed: lost("运行记录无法打开", out) },
  );
}

/** On the phone; the desktop has a page of its own for it. */
export function viewMobileNotificationApp(friend: string, app: string): Promise<void> {
  const toApps = backLink("#/apps", "应用列表");
  let address = "";
  return show(
    surface("好友共享应用"),
    // The page stays, whatever becomes of the connection to our own machine.
    async () => (address ||= await readFriendApp(friend, app)),
    (address) => html`${toApps}<div class="notice-app">${friendFrame(address)}</div>`,
    { failed: lost("应用无法打开", toApps) },
  );
}

export const on = expose({ viewNotificationRun });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
