// How much waits for the owner: the counts on the rail, on the phone's tabs and on the bells of both.

import { latest } from "../asking";
import { api } from "../requests/daemon";
import { fit } from "../shape";
import { panel } from "../state";

/** A count as its mark shows it. */
export const countText = (count: number) => (count > 99 ? "99+" : String(count));

/** Writes a count into its mark, wherever that is on screen; none is shown for 0. */
export function showCount(id: string, count: number, text = countText(count)): void {
  const mark = document.getElementById(id);
  if (!mark) return;
  if (mark.textContent !== text) mark.textContent = text;
  mark.classList.toggle("hidden", count <= 0);
}

/** The number of unread messages, on the rail and on the phone's home tab. */
export function showChatUnread(count: number): void {
  panel._mChatUnread = count;
  for (const id of ["chat-badge", "m-chat-tab-badge"]) showCount(id, count);
}

/** The number of unread notices, on the rail's bell and on the phone's. */
export function showUnreadNotices(count: number): void {
  panel._unreadNotices = count;
  showCount("pending-badge", count, String(count));
  showCount("m-bell-dot", count);
}

const askForBells = latest();

/** Brings both bells up to date; without an answer they keep what they showed. */
export async function refreshBells(): Promise<void> {
  const isLatest = askForBells();
  const reply = await api("/api/inbox").catch(() => null);
  if (reply && isLatest()) showUnreadNotices(fit({ unread_notice: 0 }, reply).unread_notice);
}
