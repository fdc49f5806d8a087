// What is said in one conversation leaves in its order: each message waits until the one before it has arrived.

import { hangs } from "../../core/requests/daemon";

/** By conversation, the end of the message that went out last. */
const latest = new Map<string, Promise<unknown>>();

/** Something that hangs holds up the next one for `hangsMs`, and for as long as the line is dead. */
export function inOrder<T>(conversation: string, send: () => Promise<T>, hangsMs: number): Promise<T> {
  const before = latest.get(conversation) ?? Promise.resolve();
  const sent = before.then(send);
  const over: Promise<unknown> = before
    .then(() => hangs(sent, hangsMs))
    .then(() => latest.get(conversation) === over && latest.delete(conversation));
  latest.set(conversation, over);
  return sent;
}
