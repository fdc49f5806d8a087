// What is said in one conversation leaves in its order: each message waits until the one before it has arrived.

import { chatSendErrorIsDefinite } from "../../core/daemon";

/**
 * A page that is closed breaks its connections first. What is on its way then becomes a draft, and nothing may follow it:
 * timers don't run any more.
 */
const CLOSES_WITHIN_MS = 100;

/** By conversation, the end of the message that went out last. */
const latest = new Map<string, Promise<unknown>>();

const wait = (ms: number) => new Promise<void>((over) => setTimeout(over, ms));

/** An answer that doesn't come holds up the next message for `hangsMs`. */
export function inOrder<T>(conversation: string, send: () => Promise<T>, hangsMs: number): Promise<T> {
  const before = latest.get(conversation) ?? Promise.resolve();
  const answer = before.then(send);
  const failed = (failure: unknown) =>
    chatSendErrorIsDefinite(failure) ? undefined : wait(CLOSES_WITHIN_MS);
  const over: Promise<unknown> = before
    .then(() => Promise.race([answer.catch(failed), wait(hangsMs)]))
    .then(() => {
      if (latest.get(conversation) === over) latest.delete(conversation);
    });
  latest.set(conversation, over);
  return answer;
}
