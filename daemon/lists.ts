// What lists have in common, whichever feature keeps them: finding one, pages, the latest few, ids for what is new.

import { refuse } from "./answers";
import { now } from "./clock";
import { numberIn } from "./http";

/** What was looked for; the request is refused when it isn't there: `known(groups.find(…), "没有这个群")`. */
export function known<One>(found: One | undefined, otherwise: string): One {
  if (found === undefined) throw refuse(404, otherwise);
  return found;
}

/**
 * The part of a list that a page asks for by `offset` and `limit`; a limit of 0 means all of it. Replies call the items
 * by their own name: `const { items: runs, total } = pageOf(all, query)`.
 */
export function pageOf<One>(list: readonly One[], query: URLSearchParams, size = 100) {
  const offset = Math.max(0, numberIn(query, "offset", 0));
  const limit = numberIn(query, "limit", size) || list.length;
  return { items: list.slice(offset, offset + limit), offset, total: list.length };
}

export interface Window<Message> {
  messages: Message[];
  offset: number;
  total: number;
}

/** The latest `limit` messages, or as many more as it takes to show the one at `wanted`. */
export function windowOf<Message>(messages: readonly Message[], limit: number, wanted = -1): Window<Message> {
  const latest = Math.max(0, messages.length - limit);
  const offset = wanted < 0 ? latest : Math.min(latest, wanted);
  return { messages: messages.slice(offset), offset, total: messages.length };
}

let made = 0;

/** An id that nothing in the sample data has. */
export const newId = (prefix: string): string => `${prefix}-${now().toString(36)}${++made}`;
