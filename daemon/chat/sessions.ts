// The sidebar's list: every conversation that the owner has had with their Vozud or with a named agent, and beside it
// those about organizations.

import type { ORG_SESSIONS, SESSIONS, SessionRow } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";
import { disguised, undisguised } from "../disguise";
import {
  type Agent,
  agentOf,
  agents,
  currentOf,
  forgetSegment,
  makeCurrent,
  newSegment,
} from "../friends/agents";
import { fields, get, phrase, post, refuse } from "../http";
import { pageOf } from "../lists";
import {
  byLastUse,
  type Conversation,
  conversationOf,
  cut,
  history,
  listed,
  newConversation,
  previewOf,
  titleOf,
  updatedAt,
} from "./history";
import { isBusy } from "./vozud";

const VOZUD = "__vozud__";
export const VOZUD_NAME = phrase("我的分身");

/** The name of an agent travels in hexadecimal digits, so that no character of it meets the separators. */
const hex = (name: string): string => Buffer.from(String(disguised(name))).toString("hex");

/**
 * The two prefixes are what parse tells apart, so both have to change together. The hexadecimal
 * name contains no colon, which leaves the second colon as the sure end of it.
 */
export const sessionId = (conversation: string, agent?: Agent): string =>
  agent ? `ag:${hex(agent.name)}:${conversation}` : `vozud:${conversation}`;

/** The conversation's id, and whose it is unless it is the Vozud's. */
function parse(id: string): { conversation: string; agent?: Agent } {
  const [, own] = /^vozud:(.+)$/.exec(id) ?? [];
  if (own) return { conversation: own };
  // Digits are accepted in pairs only, because decoding would drop a half byte silently. Whatever
  // follows the next colon is the conversation, further colons included.
  const [, name, conversation] = /^ag:((?:[\da-f]{2})+):(.+)$/.exec(id) ?? [];
  // Any id of neither form ends here with a 400, before an agent is looked up.
  if (!name || !conversation) throw refuse(400, "会话编号不对");
  return { conversation, agent: agentOf(undisguised(Buffer.from(name, "hex").toString())) };
}

/**
 * Brings two kinds of conversation into one shape. The search builds on these rows too, so a
 * conversation left out here is not found there either.
 */
export function sessionRows(): SessionRow[] {
  const own = listed().map((conversation) => ({
    id: sessionId(conversation.id),
    agent: VOZUD,
    name: VOZUD_NAME,
    title: titleOf(conversation),
    updated_at: updatedAt(conversation),
    unread: conversation.unread,
    busy: isBusy(conversation),
    count: conversation.messages.length,
    current: conversation.id === history.current,
  }));
  // Segments without messages are left out first, since `updated_at` reads the last message. Work
  // under way is known per agent and not per segment, so just the current segment shows as busy.
  // If the owner hasn't spoken in a segment, its title is cut from an empty text.
  const others = agents.flatMap((agent) =>
    agent.segments
      .filter(({ messages }) => messages.length > 0)
      .map((segment) => ({
        id: sessionId(segment.id, agent),
        agent: `ag_${agent.name}`,
        name: agent.name,
        title: cut(segment.messages.find(({ role }) => role === "owner")?.body ?? "", 18),
        updated_at: segment.messages.at(-1)!.ts,
        unread: segment.unread,
        busy: agent.underWay.size > 0 && segment === currentOf(agent),
        count: segment.messages.length,
        current: segment === currentOf(agent),
      })),
  );
  // Latest first. Comparing as text works because the times are ISO strings of one format.
  return [...own, ...others].sort((a, b) => b.updated_at.localeCompare(a.updated_at));
}

get("/api/chat/sessions", ({ query }): Shaped<typeof SESSIONS> => {
  // The whole list is kept beside the page, because `unread_total` counts the unread messages of
  // every row and not just of those on the page.
  const rows = sessionRows();
  const { items: sessions, total } = pageOf(rows, query, 20);
  return {
    sessions,
    total,
    unread_total: rows.reduce((sum, { unread }) => sum + unread, 0),
  };
});

post("/api/chat/sessions/new", ({ body }) => {
  const { agent: key } = fields(body, {}, { agent: VOZUD });
  if (key === VOZUD) return { id: sessionId(newConversation().id), agent: key };
  // Agents travel as ag_ and their name; only that leading prefix is removed, so a name that
  // contains ag_ further on stays whole. The answer returns the key with its prefix, as it came.
  const agent = agentOf(key.replace(/^ag_/, ""));
  return { id: sessionId(newSegment(agent).id, agent), agent: key };
});

const EMPTY = "这个会话还没有内容";

// A conversation that doesn't exist and one without messages are refused alike with a 404, and
// what was current stays so.
post("/api/chat/sessions/:id/switch", ({ params }) => {
  const { conversation: id, agent } = parse(params.id);
  if (agent) {
    const segment = agent.segments.find((one) => one.id === id);
    if (!segment?.messages.length) throw refuse(404, EMPTY);
    makeCurrent(agent, segment);
  } else {
    if (!conversationOf(id)?.messages.length) throw refuse(404, EMPTY);
    // Followers of "" move along by themselves, since tell compares with history.current at each
    // event. Nothing is sent to them from here.
    history.current = id;
  }
});

post("/api/chat/sessions/:id/delete", ({ params }) => {
  const { conversation: id, agent } = parse(params.id);
  if (agent) return forgetSegment(agent, id);
  // This puts a new array in place of the old one, so other code has to read history.own afresh
  // instead of holding on to it.
  history.own = history.own.filter((conversation) => conversation.id !== id);
  if (history.current !== id) return undefined;
  // Reached only when the current conversation was deleted. The first one listed takes over, or a
  // new one if none is left, so that `current` doesn't point at something gone. The removal above
  // has to come first, or the deleted one could be chosen again.
  history.current = (listed()[0] ?? newConversation()).id;
  return { current_id: sessionId(history.current) };
});

get("/api/chat/sessions/organizations", (): Shaped<typeof ORG_SESSIONS> => {
  // Sorted as a copy, because sort works in place and would otherwise reorder the shared list.
  const organizations = [...history.organizations].sort(byLastUse);
  return {
    organizations: organizations.map((conversation) => ({
      id: conversation.id,
      name: conversation.organization!.name,
      preview: previewOf(conversation),
      updated_at: updatedAt(conversation),
      unread: conversation.unread,
      busy: isBusy(conversation),
      count: conversation.messages.length,
    })),
    unread_total: unreadOf(organizations),
  };
});

const unreadOf = (conversations: readonly Conversation[]): number =>
  conversations.reduce((sum, { unread }) => sum + unread, 0);

// An unknown id is passed over without an error. Repeating the call changes nothing further.
post("/api/chat/sessions/organizations/:id/read", ({ params }) => {
  const conversation = history.organizations.find(({ id }) => id === params.id);
  if (conversation) conversation.unread = 0;
});

/** What the phone lists: the conversations with the Vozud only. */
get("/api/autonomy/chat/conversations", () => ({
  conversations: listed().map((conversation) => ({
    id: conversation.id,
    title: titleOf(conversation),
    current: conversation.id === history.current,
    unread: conversation.unread,
    updated_at: updatedAt(conversation),
    last: previewOf(conversation),
  })),
}));
