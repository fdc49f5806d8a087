// What is said in one conversation leaves in its order: each message waits until the one before it has arrived.

/** By conversation, the end of the message that went out last. */
const latest = new Map<string, Promise<unknown>>();

/** Something that doesn't end holds up the next one for `hangsMs`. */
export function inOrder<T>(conversation: string, send: () => Promise<T>, hangsMs: number): Promise<T> {
  const before = latest.get(conversation) ?? Promise.resolve();
  const sent = before.then(send);
  const isLate = () => new Promise((late) => setTimeout(late, hangsMs));
  const over: Promise<unknown> = before
    .then(() => Promise.race([sent, isLate()]))
    .catch(() => {})
    .then(() => latest.get(conversation) === over && latest.delete(conversation));
  latest.set(conversation, over);
  return sent;
}
