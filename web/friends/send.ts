// What the owner says to a friend in person. Their Vozud is out of the conversation then.

import { composersOf } from "../chat/composer/drafts";
import { rewrite } from "../chat/composer/part";
import { uploadOf } from "../chat/composer/tray";
import { type Answer, channel, type Message, send, sentTo, take } from "../chat/message/outbox";
import { partnerOf } from "../chat/people/conversations";
import { FRIEND_WAIT_MSG } from "../chat/people/peer-status";
import { atMost } from "../core/asking";
import { type ApiError, api, say } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { messageOf } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { shutComposer } from "./composer";
import { ownWordsIn } from "./messages";
import { FRIEND_CONVERSATION } from "./records";
import { dmRemindRead, isAnswered } from "./reminders/card";

const pathOf = (to: string) => `/api/a2a/conversations/${encodeURIComponent(partnerOf(to))}`;

/** The friend hasn't agreed yet. */
const isTooSoon = (failure: unknown) => (failure as ApiError | undefined)?.status === 409;

function post({ to, body, files: [file] }: Message, stop: AbortSignal): Promise<unknown> {
  const sent = say(`${pathOf(to)}/send`, { body, ...(file && { attachment: uploadOf(file) }) }, stop);
  return sent.catch((failure: Error) => {
    if (isTooSoon(failure)) failure.message = FRIEND_WAIT_MSG;
    throw failure;
  });
}

async function history(to: string, limit = 50) {
  const d = fit(FRIEND_CONVERSATION, await api(`${pathOf(to)}?limit=${limit}`));
  return { ...ownWordsIn(d), isShut: shutComposer(d) !== false };
}

channel("peer", {
  apart: true,
  again: true,
  post,
  history,
  stays: (failure) => !isTooSoon(failure),
  says: (failure) => (isTooSoon(failure) ? FRIEND_WAIT_MSG : undefined),
});

const says = (failure: unknown) => t("没发出去：{message}", { message: messageOf(failure) });

/** Nobody's words wait for longer to hear that. */
const SOON_MS = 3000;

/**
 * An answer to what the Vozud has reminded its owner of. Who has just answered on another device hears of it before a second one
 * leaves.
 */
channel("remind", {
  isAside: true,
  async hearsThere(to) {
    const [, id = "", peer = ""] = to.split(":");
    if (isAnswered(id, peer)) return;
    await atMost(SOON_MS, dmRemindRead(id));
    if (isAnswered(id, peer)) throw new Error(t("你已经在别处回过 TA 了"));
  },
  post,
  history,
  says,
});

/** What a friend hears about one of their posts, which stands in front of it then. */
channel("home", {
  isAside: true,
  post: ({ to, body, about }, stop) =>
    say(`/api/peerhome/${encodeURIComponent(partnerOf(to))}/greet`, { text: body, ...about }, stop),
  history,
  says,
});

/** Shows what is on its way from such a field, which takes nothing else then. Says whether there is any. */
export function showGoing(field: HTMLTextAreaElement): boolean {
  const going = sentTo(field.dataset.draftKey!).find(({ state }) => state !== "refused" && state !== "back");
  field.readOnly = going !== undefined;
  if (going) field.value = going.words;
  return field.readOnly;
}

/** Sends what the field holds. It shows the words until it is known what has become of them. */
export async function sendFrom(field: HTMLTextAreaElement, about?: object): Promise<Answer> {
  const message = take(field, { about });
  if (!message) return null;
  showGoing(field);
  const answer = await send(message);
  // By now it may stand in another one.
  for (const input of composersOf(message.to)) {
    if (!input.readOnly) continue;
    input.readOnly = false;
    rewrite(input, "");
  }
  return answer;
}
