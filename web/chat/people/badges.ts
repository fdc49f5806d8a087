// What waits for the owner in the conversations, as counts on the rail, the phone's tabs and in the lists, and how a
// count goes away once they have looked: on screen at once, then at the daemon.

import { byName, type Exposed, expose } from "../../core/by-name";
import { needed } from "../../core/idle";
import { html, type Markup, nothing } from "../../core/markup";
import { countText, showChatUnread, showCount } from "../../core/page-parts/counts";
import { api, say } from "../../core/requests/daemon";
import { fit, type Shaped } from "../../core/shape";
import { A2A_STATUS, type A2aStatus, UNREAD } from "../records";
import { chat, VOZUD } from "../state";

type Unread = Shaped<typeof UNREAD> | null;

let reading: Promise<Unread> = Promise.resolve(null);
let next: Promise<Unread> | undefined;

/**
 * Unread messages of all conversations. Also returns what the daemon said, if it did. It is asked once at a time: whoever wants
 * to know meanwhile shares the next answer.
 */
export function refreshChatBadge(): Promise<Unread> {
  next ??= reading.then(() => {
    next = undefined;
    reading = needed({ canWait: true }, readUnread);
    return reading;
  });
  return next;
}

async function readUnread(): Promise<Unread> {
  const reply = await api("/api/a2a/unread").catch(() => null);
  const unread = reply ? fit(UNREAD, reply) : null;
  if (unread) {
    showChatUnread(unread.total);
    byName.mRenderChat?.();
  }
  byName.refreshMattersBadge?.();
  return unread;
}

/** Friend requests, and friends' replies that wait for the owner's word. */
export const showPending = ({ pending_count }: A2aStatus): void =>
  showCount("a2a-badge", pending_count, String(pending_count));

async function refreshA2ABadge(): Promise<void> {
  const reply = await api("/api/a2a/status").catch(() => null);
  if (reply) showPending(fit(A2A_STATUS, reply));
}

/** When the owner last looked at each conversation; without end while the daemon is being told. */
const lookedAt = new Map<string, number>();
const told = new Map<string, Promise<unknown>>();

/** The unread messages of a conversation, given what the daemon counted when it was asked at `askedAt`. */
export function stillUnread(key: string, counted: number, askedAt: number): number {
  return askedAt > (lookedAt.get(key) ?? 0) ? counted : 0;
}

/** The count on a conversation's avatar. */
export function unreadMark(count: number): Markup {
  return count > 0 ? html`<span class="pending-badge wx-unread">${countText(count)}</span>` : nothing;
}

/** The owner has looked at a conversation; `path` tells the daemon. */
export async function markRead(key: string, path: string): Promise<void> {
  lookedAt.set(key, Number.POSITIVE_INFINITY);
  byName.a2aRenderList?.();
  // Each look counts: something may have come since the last, also if the daemon hasn't answered that yet.
  const telling = say(path, undefined).catch(() => {});
  told.set(key, telling);
  await telling;
  if (told.get(key) === telling) lookedAt.set(key, Date.now());
  refreshChatBadge();
}

export const a2aMarkPeerRead = (key: string): Promise<void> =>
  markRead(key, `/api/a2a/conversations/${encodeURIComponent(key)}/read`);

/** The row's count is the sum of all segments, so all are read; a segment's own window marks only itself. */
export async function a2aMarkVozudRead(): Promise<void> {
  await markRead(VOZUD, `/api/autonomy/chat/read${chat._sessMode ? "" : "?all=1"}`);
}

export const on = expose({ refreshChatBadge, refreshA2ABadge });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
