// The centred bars between messages that say when the next ones were written.

import { html, type Markup, nothing } from "../../core/markup";
import { daysAgo, fmtDay, fmtHM, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";

const CHAT_TIME_GAP_MS = 5 * 60 * 1000;

const sameDay = (one: Date, other: Date) => fmtDay(one) === fmtDay(other);

/** "今天", "昨天", "11月3日", with the year when it is another one. */
function chatDayLabel(time: Date): string {
  const days = daysAgo(time);
  if (days === 0) return t("今天");
  if (days === 1) return t("昨天");
  const day = `${time.getMonth() + 1}月${time.getDate()}日`;
  return time.getFullYear() === new Date().getFullYear() ? day : `${time.getFullYear()}年${day}`;
}

/** "14:32" today, "昨天 14:32" before. */
function chatTimeLabel(time: Date): string {
  return daysAgo(time) === 0 ? fmtHM(time) : `${chatDayLabel(time)} ${fmtHM(time)}`;
}

/** A bar before a message that comes on another day or a while after the one before. */
export function chatTimeSep(before: string, wire: string): Markup {
  const time = timeOf(wire);
  const previous = timeOf(before);
  if (!time) return nothing;
  const near = previous && Math.abs(time.getTime() - previous.getTime()) < CHAT_TIME_GAP_MS;
  if (near && sameDay(previous, time)) return nothing;
  return html`<div class="chat-day chat-time">${chatTimeLabel(time)}</div>`;
}

/** A bar before the first message of a day, for conversations whose messages carry their own time. */
export function chatDaySep(before: string, wire: string): Markup {
  const time = timeOf(wire);
  const previous = timeOf(before);
  if (!time || (previous && sameDay(previous, time))) return nothing;
  return html`<div class="chat-day">${chatDayLabel(time)}</div>`;
}
