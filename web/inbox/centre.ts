// The message centre: what the system has to tell, each notice a link to the very thing it speaks of, and above them
// what couldn't be sent.

import { type Exposed, expose } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { noticeAddress } from "../core/frame/deep-links";
import { isMobileMode } from "../core/layout";
import { drawChanged, html, type Markup } from "../core/markup";
import { reread } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { showUnreadNotices } from "../core/page-parts/counts";
import { openPage } from "../core/page-parts/pages";
import { show } from "../core/page-parts/show";
import { api } from "../core/requests/daemon";
import { deed, hasBegun } from "../core/requests/deed";
import { fit } from "../core/shape";
import { fmtTime } from "../core/words/format";
import { INBOX, type Inbox, type Notice } from "./records";
import { drawStuckMail, readStuckMail } from "./stuck-mail";

/** Places that a notice can't mean: they only lead home. */
const TOO_GENERAL = ["#/", "#/proposals", "#/chat", "#/dashboard"];

/** Where the card of a notice leads; one that names no place shows its own text. */
function notificationDestination({ id, url }: Notice): string {
  const current = url.replace("/#/a2a/chat/", "/#/chat/").replace("/#discover", "/#/discover");
  const address = current.includes("#") ? current.slice(current.indexOf("#")) : "";
  if (!address.startsWith("#/") || TOO_GENERAL.includes(address)) return noticeAddress(id);
  const [path, query] = address.split(/\?(.*)/s);
  const all = new URLSearchParams(query);
  all.set("notice", id);
  return `${path}?${all}`;
}

const readNotices = async (): Promise<Inbox> => fit(INBOX, await api("/api/inbox?tab=notice&limit=0"));

function read(): Promise<Inbox> {
  readStuckMail();
  return readNotices();
}

/** New ones come, and others are read on another device. */
const AGAIN_MS = 30_000;

/** Three lines are too few to leave one empty. */
const preview = (text: string): string => text.replace(/\n\s*\n/g, "\n");

function cardHTML(notice: Notice): Markup {
  const { summary, body, at, status } = notice;
  const unread = status === "unread";
  return html`<a class="notice ${unread && "unread"}" href="${notificationDestination(notice)}">${icon("bell")}
    <h2 data-no-i18n>${summary}</h2><p data-no-i18n>${preview(body)}</p>
    <small><time>${fmtTime(at)}</time> · <span>${unread ? "未读" : "已读"}</span></small>${icon("chev", "arrow")}</a>`;
}

function listHTML({ items }: Inbox): Markup {
  const none = html`<div class="empty">${icon("bell")}<h2>暂无系统通知</h2><p>聊天消息在对应会话查看，待拍板在拍板中心处理。</p></div>`;
  return html`<div id="stuck-mail"></div>${items.length ? html`<div class="notices">${items.map(cardHTML)}</div>` : none}`;
}

/** In both layouts. */
export function viewNotificationCenter(): Promise<void> {
  const readAll = html`<span id="notices-read-all"></span>`;
  const phone = isMobileMode();
  const body = openPage({
    title: "消息中心",
    soft: html`<span class="notices-lead"><span>系统通知与发送异常</span>${phone && readAll}</span>`,
    actions: readAll,
    phone: { back: "#/" },
  });
  const fill = ({ unread_notice }: Inbox) => {
    const button = unread_notice > 0 && btn("全部已读", on.notificationReadAll(), "quiet", "check");
    drawChanged(document.getElementById("notices-read-all")!, html`${button}`);
    drawStuckMail();
    showUnreadNotices(unread_notice);
  };
  return show(body, read, listHTML, { fill, everyMs: AGAIN_MS });
}

async function notificationReadAll(): Promise<void> {
  await deed("没标成全部已读", (send) => send("/api/notices/read", "POST", { system_only: true }), {
    look: hasBegun(async () => (await read()).unread_notice === 0),
  });
  await reread();
}

export const on = expose({ notificationReadAll });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
