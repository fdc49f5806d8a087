// The message of a friend or a group that the owner wants to see: one that the address names, or one that a search found.

import { addressQuery } from "../../core/address";
import { notificationMessageQuery } from "../../core/frame/deep-links";
import { viewGuard } from "../../core/page";
import { chat } from "../state";

/** What a search has found counts more than what the address has led to before. */
export const wantedMessage = (): string => chat._flashMsgId || (addressQuery().get("message") ?? "");

/** Asks the daemon to reach back to it. */
export const wantedMessageQuery = (): string =>
  chat._flashMsgId ? `&message=${encodeURIComponent(chat._flashMsgId)}` : notificationMessageQuery("&");

/** Holds for the page on which it was done. */
let isFollowed = () => false;

/** Lets the next drawing jump to the message that the address names, once each time that it is opened. */
export function followLinkedMessage(): void {
  if (isFollowed()) return;
  isFollowed = viewGuard();
  chat._flashMsgId = addressQuery().get("message") || chat._flashMsgId;
}
