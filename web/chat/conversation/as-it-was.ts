// What is known of a conversation before it has been read: which one opens where there are several, and what stood there last time.
// So whoever comes back finds it at once. All of it is only in the memory of this page.

import { agentKey, agentOf, conversationOf, groupOf, sessParseId } from "../people/conversations";
import { chat, VOZUD } from "../state";

/** Of the conversations with the Vozud and with each agent, the one that opens, whichever device has made it so. */
const current = new Map<string, { readonly conv: string; readonly askedAt: number }>();
export const currentWith = (partner: string): string | undefined => current.get(partner)?.conv;

/** An answer that was asked for before the owner has opened another one says nothing any more. */
export function noteCurrent(id: string, askedAt = performance.now()): void {
  const { partner, conv } = sessParseId(id) ?? {};
  if (partner && conv && askedAt >= (current.get(partner)?.askedAt ?? 0))
    current.set(partner, { conv, askedAt });
}

const KEPT = 20;
/** The last reads, under the keys of their drafts, the latest at the end. */
const reads = new Map<string, unknown>();

export function keepRead(draftKey: string, read: unknown): void {
  reads.delete(draftKey);
  reads.set(draftKey, read);
  if (reads.size > KEPT) reads.delete(reads.keys().next().value!);
}

export function lastRead(draftKey: string): unknown {
  const { partner, conv } = conversationOf(draftKey);
  const [, organization] = /^org:(.+)/.exec(conv) ?? [];
  const isOpen = organization ? chat._sessOrgs.some(({ id }) => id === organization) : isThere(partner);
  return isOpen ? reads.get(draftKey) : undefined;
}

/** A conversation has ended, or something was taken out of one: nothing of that may come back. */
export const forgetReads = (): void => reads.clear();

/** Whoever isn't in the lists any more is gone, whichever device has seen to that. Nobody can tell before they were read. */
export function isThere(partner: string): boolean {
  const { _a2aData, _askedAt, _groups, _myAgents } = chat;
  const group = groupOf(partner);
  if (group) return _askedAt.groups === 0 || _groups.some(({ gid }) => gid === group);
  if (agentOf(partner))
    return _askedAt.agents === 0 || _myAgents.some(({ name }) => agentKey(name) === partner);
  return (
    partner === VOZUD || !_a2aData || _a2aData.friends.some(({ fingerprint }) => fingerprint === partner)
  );
}
