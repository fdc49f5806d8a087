// What the owner says to a friend in person. Their Vozud is out of the conversation then.

import { redrawConversation, refreshConversation } from "../chat/conversation/view";
import { chatPeerFailNote, chatPeerSend, latestWith } from "../chat/message/failed-sends";
import { arrived, depart, giveBack, isLeft, tellElsewhere, withdraw } from "../chat/message/sentences";
import { FRIEND_WAIT_MSG } from "../chat/people/peer-status";
import { ApiError } from "../core/daemon";
import { toast } from "../core/feedback";
import { timeOf } from "../core/format";

/** Sends what a composer holds. What can't be sent stays in the conversation, or is back in the composer. */
export async function sendToFriend(
  fingerprint: string,
  input: HTMLTextAreaElement | null,
  tray: string,
): Promise<void> {
  const said = input && !input.disabled && depart(input, tray);
  if (!said) return;
  redrawConversation(true);
  const { body, items, way } = said;
  const { sent, error } = await chatPeerSend(fingerprint, body, items, way);
  if (!error) {
    arrived(said);
    return refreshConversation();
  }
  if ((error as ApiError).status === 409) {
    const why = new ApiError(FRIEND_WAIT_MSG);
    const isBack = giveBack(said, why, sent);
    redrawConversation();
    if (isLeft(said.draftKey)) return tellElsewhere(said, why, isBack);
    toast(FRIEND_WAIT_MSG);
    return refreshConversation();
  }
  // From here on it is kept as one that failed.
  arrived(said);
  withdraw(said);
  await chatPeerFailNote(fingerprint, sent > 0 ? "" : body, items.slice(sent), error, way.from);
}

const CLOCKS_DIFFER_MS = 120_000;

/** Whether a friend's conversation holds these words of the owner's own, said at about this time or later. */
export async function isSaidTo(fingerprint: string, words: string, since: number): Promise<boolean> {
  return (await latestWith(fingerprint)).messages.some(
    ({ dir, auto, body, ts }) =>
      dir === "out" &&
      !auto &&
      body.endsWith(words) &&
      (timeOf(ts)?.getTime() ?? 0) > since - CLOCKS_DIFFER_MS,
  );
}
