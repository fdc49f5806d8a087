// Notices, push messages and old bookmarks lead to addresses that say more than which page: `notice` led here, `message`
// is what to look at. Both routers ask this file before they draw.

import { addressQuery, currentAddress, type Route } from "../address";
import { replaceAddress } from "../back-stack";
import { element, html, type Markup } from "../markup";
import { $view, onPageEnd, pageAfter, pageEvery, reread } from "../page";
import { refreshBells } from "../page-parts/counts";
import { quietly } from "../requests/daemon";
import { bringToMiddle } from "../scrolling/bring-to-middle";

const LOOK_EVERY_MS = 200;
const PATIENCE_MS = 10_000;
const NOTICES = "#/proposals";

/** True when it replaced the address, which begins another route. */
export function notificationRouteNormalize(route: Route | undefined): boolean {
  const address = betterAddress(currentAddress(), route);
  if (!address) return false;
  replaceAddress(address);
  return true;
}

function betterAddress(address: string, route: Route | undefined): string | undefined {
  if (address.startsWith("#/a2a/chat/")) return address.replace("/a2a/chat/", "/chat/");
  if (address === "#discover") return "#/discover";
  const notice = addressQuery().get("notice");
  return notice && !route?.notices ? noticeAddress(notice) : undefined;
}

export const noticeAddress = (id: string): string => `#/notifications/${encodeURIComponent(id)}`;

/** Marks as read what led to this address, and finds the message that it names once the page is drawn. */
export function notificationRouteBegin({ notices }: Route): void {
  const address = currentAddress();
  const query = addressQuery();
  const notice = query.get("notice") ?? "";
  const message = query.get("message") ?? "";
  if (notice) markNoticeRead({ id: notice });
  if (notices instanceof RegExp && notices.test(address)) markNoticeRead({ target: address });
  if (message) findMessage(message, notice);
  // No page shows these any more.
  else if (query.has("decisions"))
    pageAfter(PATIENCE_MS, () => sayMissing("暂时无法打开拍板中心，请重试。", notice));
}

/** One notice, or all that lead to an address. That it failed is no news: the notice just stays unread. */
export async function markNoticeRead(which: { id: string } | { target: string }): Promise<void> {
  if ((await quietly("/api/notices/read", which)) === undefined) return;
  // The owner may be back in the list already.
  if (currentAddress() === NOTICES) reread();
  await refreshBells();
}

/** The message may come with the page, with a later read, or not at all. */
function findMessage(message: string, notice: string): void {
  const stopLooking = pageEvery(LOOK_EVERY_MS, () => {
    const row =
      document.getElementById(`msg-${message}`) ??
      document.querySelector(
        `[data-message-ts="${CSS.escape(message)}"], [data-holds~="${CSS.escape(message)}"]`,
      );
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
