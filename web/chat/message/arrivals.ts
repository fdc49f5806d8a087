// Which messages have arrived, as far as the history of their conversation tells. The same words may have been said before, so
// each place in it stands for one message only.

import type { History, Said } from "../composer/history";
import type { Channel } from "./outbox";
import type { KeptMessage } from "./outbox-store";

/** It has left its page, and nobody has refused it. */
export const isOut = ({ state }: KeptMessage): boolean =>
  state === "leaving" || state === "unsure" || state === "taken";

/** What was given up after it had left may arrive all the same. */
export const mayBeThere = (message: KeptMessage): boolean => !!message.mayArrive || isOut(message);

/** Whether it would be seen there: more may have been said since than was read. */
export const reaches = ({ begin = 0 }: History, { from = begin }: KeptMessage): boolean => begin <= from;

/** Where a history holds the messages that were sent there. Those that it doesn't hold are missing. */
export function placesIn<M extends KeptMessage>(
  { said }: History,
  sent: readonly M[],
  { apart, isAside }: Partial<Channel> = {},
): Map<M, number> {
  const left = [...said];
  const places = new Map<M, number>();
  // An answer is the better proof: what was taken is there before what got none.
  const taken = sent.filter(({ state }) => state === "taken");
  for (const message of new Set([...taken, ...sent.filter(mayBeThere)])) {
    const { from, state, names } = message;
    const body = message.body.trim();
    const isIt = ({ at, body: words, files }: Said) =>
      at >= (from ?? 0) &&
      // What a post is answered with stands behind its words.
      (isAside ? words.trim().endsWith(body) : words.trim() === body) &&
      files.length > 0 === names.length > 0 &&
      (!apart || names.length === 0 || files.includes(names[0]!));
    const isRead = from !== undefined;
    // What was there before is no proof. Without an answer it has to be known what that was.
    if (!isRead && state !== "taken") continue;
    const place = isRead ? left.findIndex(isIt) : left.findLastIndex(isIt);
    if (place >= 0) places.set(message, left.splice(place, 1)[0]!.at);
  }
  return places;
}
