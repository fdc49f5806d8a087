// What the owner has sent and the history of its conversation doesn't hold yet. The history tells what has arrived, also when
// no answer came: whatever was sent stands in it behind all that was known then.

import { chatQuoteSplit } from "./quotes";

export interface OnItsWay {
  /** What its owner has typed, and what became of it with a quote in front. */
  readonly text: string;
  readonly body: string;
  /** The place in the history from which on it can stand; unknown in one that wasn't read before. */
  from?: number;
  isHeard?: boolean;
  /** When the daemon has taken it. */
  takenAt?: number;
  /** It was given up, and may arrive all the same. */
  isLost?: boolean;
}

/** What a read holds of a conversation. */
export interface History {
  /** The place behind its last message. */
  readonly end: number;
  readonly said: readonly { readonly at: number; readonly body: string; readonly hasFiles: boolean }[];
}

interface Message {
  readonly body: string;
  readonly images?: readonly unknown[];
  readonly files?: readonly unknown[];
  readonly artifact_name?: string;
}

/** What the owner has said in person, in messages of which the first has the place `offset`. */
export function historyOf<M extends Message>(
  messages: readonly M[],
  offset: number,
  isOwn: (message: M) => boolean,
): History {
  const said = messages.flatMap((m, i) => {
    const hasFiles = !!(m.artifact_name || m.images?.length || m.files?.length);
    return isOwn(m) ? [{ at: offset + i, body: m.body, hasFiles }] : [];
  });
  return { end: offset + messages.length, said };
}

/** Whether a message is what became of a typed text; a quote in front of it was not typed. */
export function isSentFrom(text: string, body: string): boolean {
  return [body, chatQuoteSplit(body).rest].some((part) => part.trim() === text.trim());
}

/** By conversation, under the key of its drafts. */
const sent = new Map<string, readonly OnItsWay[]>();
const histories = new Map<string, History>();

export const historyIn = (key: string): History | undefined => histories.get(key);

/** In the order in which they set out. */
export const sentTo = (key: string): readonly OnItsWay[] => sent.get(key) ?? [];
export const isUnanswered = ({ takenAt, isLost }: OnItsWay): boolean => takenAt === undefined && !isLost;
export const conversationsSentTo = (): string[] => [...sent.keys()];

export function setsOut(key: string, text: string, body: string): OnItsWay {
  const one = { text, body, from: histories.get(key)?.end };
  sent.set(key, [...sentTo(key), one]);
  return one;
}

export function forgetSent(key: string, one: OnItsWay): void {
  sent.set(
    key,
    sentTo(key).filter((other) => other !== one),
  );
}

/** What was said in a conversation that is gone can't be found in the one that takes its place. */
export function moveSent(from: string, to: string): void {
  const moved = sentTo(from).filter(isUnanswered);
  for (const one of moved) one.from = undefined;
  sent.set(to, [...sentTo(to), ...moved]);
  sent.delete(from);
}

/** The history was read. Finds in it what was sent; `older` is what an earlier page had sent. */
export function historyRead(key: string, history: History, older: readonly OnItsWay[]): void {
  histories.set(key, history);
  const said = [...history.said];
  for (const one of [...older, ...sentTo(key)]) {
    const { from, text, body } = one;
    if (from === undefined) continue;
    const place = said.findIndex(
      (m) => m.at >= from && (body ? isSentFrom(body, m.body) || isSentFrom(text, m.body) : m.hasFiles),
    );
    one.isHeard = place >= 0;
    one.from = one.isHeard ? said.splice(place, 1)[0]!.at : history.end;
  }
  sent.set(
    key,
    sentTo(key).filter((one) => !one.isHeard || isUnanswered(one)),
  );
}
