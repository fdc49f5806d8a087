// Notices, push messages and old bookmarks lead to addresses that say more than which page: `notice` led here, `message`
// is what to look at. Both routers ask this file before they draw.

import { addressQuery, currentAddress } from "../address";
import { bringToMiddle } from "../bring-to-middle";
import { api } from "../daemon";
import { element, html, type Markup } from "../markup";
import { $view, onPageEnd, pageAfter, pageEvery, reread } from "../page";
import { refreshBells } from "../phone-frame";
import { panel } from "../state";

/** On these pages a notice has something to show; on any other its own text is shown instead. */
const KNOW_NOTICES =
  "chat friends contacts proposals notifications comments tasks cron discover app appui apps dashboard friendapp wiki me organizations files";
/** What the notices of a run, a report, a shared app or a comment lead to, whether or not the address names them. */
const READ_BY_VISIT = /^#\/(cron\/[^/?]+\?run=|discover\/fb\/|friendapp\/|comments\/)/;
const LOOK_EVERY_MS = 200;
const PATIENCE_MS = 10_000;
const NOTICES = "#/proposals";

/** True when it replaced the address, which begins another route. */
export function notificationRouteNormalize(): boolean {
  const address = betterAddress(currentAddress());
  if (!address) return false;
  panel._mNavReplaceNext = true;
  location.replace(address);
  return true;
}

function betterAddress(address: string): string | undefined {
  if (address.startsWith("#/a2a/chat/")) return address.replace("/a2a/chat/", "/chat/");
  if (address === "#discover") return "#/discover";
  const notice = addressQuery().get("notice");
  const page = address.slice(2).split(/[/?]/)[0]!;
  return notice && !KNOW_NOTICES.split(" ").includes(page) ? noticeAddress(notice) : undefined;
}

export const noticeAddress = (id: string): string => `#/notifications/${encodeURIComponent(id)}`;

/** Marks as read what led to this address, and finds the message that it names once the page is drawn. */
export function notificationRouteBegin(): void {
  const address = currentAddress();
  const query = addressQuery();
  const notice = query.get("notice") ?? "";
  const message = query.get("message") ?? "";
  if (notice) markNoticeRead({ id: notice });
  if (READ_BY_VISIT.test(address)) markNoticeRead({ target: address });
  if (message) findMessage(message, notice);
  // No page shows these any more.
  else if (query.has("decisions"))
    pageAfter(PATIENCE_MS, () => sayMissing("暂时无法打开拍板中心，请重试。", notice));
}

/** One notice, or all that lead to an address. That it failed is no news: the notice just stays unread. */
export async function markNoticeRead(which: { id: string } | { target: string }): Promise<void> {
  const marked = await api("/api/notices/read", "POST", which).then(
    () => true,
    () => false,
  );
  if (!marked) return;
  // The owner may be back in the list already.
  if (currentAddress() === NOTICES) reread();
  await refreshBells();
}

/** The message may come with the page, with a later read, or not at all. */
function findMessage(message: string, notice: string): void {
  const stopLooking = pageEvery(LOOK_EVERY_MS, () => {
    const row =
      document.getElementById(`msg-${message}`) ??
      document.querySelector(`[data-message-ts="${CSS.escape(message)}"]`);
    if (!row) return;
    stopLooking();
    stopWaiting();
    bringToMiddle(row);
    row.classList.add("notification-focus");
  });
  const stopWaiting = pageAfter(PATIENCE_MS, () => {
    stopLooking();
    sayMissing("这条消息已不在当前记录中。", notice);
  });
}

function sayMissing(sentence: string, notice: string): void {
  const original: Markup | false =
    notice !== "" && html` <a href="${noticeAddress(notice)}">查看通知原文 ›</a>`;
  const strip = element(html`<p class="notification-missing" role="status">${sentence}${original}</p>`);
  (document.getElementById("m-screen") ?? $view()).prepend(strip);
  onPageEnd(() => strip.remove());
}

/** Asks for the part of a conversation's history that holds the linked message; "" when the address names none. */
export function notificationMessageQuery(separator: string): string {
  const message = addressQuery().get("message");
  return message ? `${separator}message=${encodeURIComponent(message)}` : "";
}
