// What the owner says to a friend in person. Their Vozud is out of the conversation then.

import { chatDraftSent } from "../chat/composer/drafts";
import type { PlacedRow } from "../chat/conversation/latest-first";
import { redrawConversation, refreshConversation } from "../chat/conversation/view";
import { chatPeerFailNote, chatPeerSend } from "../chat/message/failed-sends";
import {
  arrived,
  depart,
  giveBack,
  isLeft,
  rowsSaidTo,
  type Sentence,
  saidTo,
  settle,
  tellElsewhere,
} from "../chat/message/sentences";
import { FRIEND_WAIT_MSG } from "../chat/people/peer-status";
import { type ApiError, api } from "../core/daemon";
import { toast } from "../core/feedback";
import { timeOf } from "../core/format";
import { pageAfter } from "../core/page";
import { chatSendErrorIsDefinite } from "../core/sent";
import { fit } from "../core/shape";
import { FRIEND_CONVERSATION, type FriendConversation } from "./records";

/** Most messages are in the history before anybody could miss them. */
const MISSED_AFTER_MS = 1000;

/** Sends what a composer holds. What can't be sent stays in the conversation, or is back in the composer. */
export async function sendToFriend(fingerprint: string, inputId: string, tray: string): Promise<void> {
  const input = document.getElementById(inputId) as HTMLTextAreaElement | null;
  const said = input && !input.disabled && depart(input, tray);
  if (!said) return;
  redrawConversation(true);
  pageAfter(MISSED_AFTER_MS, redrawConversation);
  const { sent, error, after } = await chatPeerSend(fingerprint, said.body, said.items);
  if (!error) {
    chatDraftSent(said.draftKey, said.typed, true);
    unread.set(said, performance.now());
    return refreshConversation();
  }
  if ((error as ApiError).status === 409) {
    const isBack = giveBack(said, error, sent);
    redrawConversation();
    if (isLeft(said.draftKey)) return tellElsewhere(error, isBack, fingerprint);
    toast(FRIEND_WAIT_MSG);
    return refreshConversation();
  }
  arrived(said);
  const rest = sent > 0 ? "" : said.body;
  await chatPeerFailNote(fingerprint, rest, said.items.slice(sent), error, after, (isThere) =>
    hasArrived(error, async () => isThere(await latestWith(fingerprint))),
  );
}

/** By when they were sent, the messages that stay in sight until their conversation has been read again. */
const unread = new Map<Sentence, number>();

/** The conversation was read; `asked` says when that began. */
export function settleRead(draftKey: string, asked: number): void {
  for (const said of saidTo(draftKey)) {
    const sentAt = unread.get(said);
    if (sentAt === undefined || sentAt > asked) continue;
    unread.delete(said);
    settle(said);
  }
}

const isMissed = ({ since }: Sentence) => Date.now() - since >= MISSED_AFTER_MS;

/** What has been on its way for so long that the owner would miss it. */
export function rowsOnTheirWay(draftKey: string, name: string, phone: boolean): PlacedRow[] {
  return saidTo(draftKey).some(isMissed) ? rowsSaidTo(draftKey, name, phone) : [];
}

const LOOKS_EVERY_MS = 2000;
/** The daemon may be busy with it for a moment longer. */
const LOOKS = 3;

/**
 * A connection that breaks behind a message isn't a failure yet: as soon as the daemon answers again, `look` finds out
 * whether it has arrived.
 */
export async function hasArrived(failure: unknown, look: () => Promise<boolean>): Promise<boolean> {
  if (chatSendErrorIsDefinite(failure)) return false;
  for (let looks = 0; looks < LOOKS; ) {
    try {
      if (await look()) return true;
      looks++;
    } catch (unread) {
      const { status, tunnelOffline } = unread as ApiError;
      if (status && !tunnelOffline) looks++;
    }
    await new Promise((goOn) => setTimeout(goOn, LOOKS_EVERY_MS));
  }
  return false;
}

const CLOCKS_DIFFER_MS = 120_000;

async function latestWith(fingerprint: string): Promise<FriendConversation["messages"]> {
  const reply = await api(`/api/a2a/conversations/${encodeURIComponent(fingerprint)}?limit=15`);
  return fit(FRIEND_CONVERSATION, reply).messages;
}

/** Whether a friend's conversation holds these words of the owner's own, said at about this time or later. */
export async function isSaidTo(fingerprint: string, words: string, since: number): Promise<boolean> {
  return (await latestWith(fingerprint)).some(
    ({ dir, auto, body, ts }) =>
      dir === "out" &&
      !auto &&
      body.endsWith(words) &&
      (timeOf(ts)?.getTime() ?? 0) > since - CLOCKS_DIFFER_MS,
  );
}
