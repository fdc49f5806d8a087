// Finding what was said: for the chat list, which searches every conversation, and for the palette.

import type { CHAT_HITS, SessionRow } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";
import { agents, currentOf } from "../friends/agents";
import { network } from "../friends/people";
import { groups } from "../groups/table";
import { get } from "../http";
import { contains, searchable } from "../search";
import { isPicture } from "./attachments";
import { current, history } from "./history";
import { sessionId, sessionRows, VOZUD_NAME } from "./sessions";

/**
 * What `message_id` is made of depends on the conversation: a position for the Vozud, a timestamp
 * for named agents, the message's own id for people and groups.
 */
interface Hit {
  message_id: string;
  snippet: string;
  ts: string;
}

/** The messages of a conversation that contain the text, the latest first. */
function hitsIn<Message extends { ts: string; body: string; recalled?: boolean }>(
  messages: readonly Message[],
  text: string,
  idOf: (message: Message, index: number) => string,
): Hit[] {
  return messages
    .flatMap((message, index) => {
      // A recalled message yields no snippet and so no hit, but it keeps its place in the count.
      // Filtering it out beforehand would shift the index that idOf receives.
      const snippet = message.recalled ? "" : around(message.body, text);
      return snippet ? [{ message_id: idOf(message, index), snippet, ts: message.ts }] : [];
    })
    .reverse();
}

/** The text with a little of what stands before and behind it; nothing when it isn't there. */
function around(body: string, text: string): string {
  if (!contains(text, body)) return "";
  // Strips ** and backticks around a stretch that begins with a letter, and folds line breaks into
  // spaces. 「**退货**」 loses its marks, while 「**1.1 kg**」 keeps them because it begins with a
  // digit.
  const plain = body.replace(/(\*\*|`)(\p{L}[^*`]*)\1/gu, "$2").replace(/\s+/g, " ");
  // Positions are taken in the stripped text, since the snippet is cut from that. If the words
  // occur in the raw body only, this is -1 and the snippet starts at the beginning.
  const at = plain.toLowerCase().indexOf(text.toLowerCase());
  // Twelve characters before and forty after the match. A two-letter word at position 20 gives 8
  // to 62, with an ellipsis in front; at position 5 the cut starts at 0 and needs none.
  const from = Math.max(0, at - 12);
  const to = at + text.length + 40;
  return `${from > 0 ? "…" : ""}${plain.slice(from, to).trim()}${to < plain.length ? "…" : ""}`;
}

get("/api/a2a/search", ({ query }): Shaped<typeof CHAT_HITS> => {
  const text = (query.get("q") ?? "").trim();
  if (!text) return { results: [] };
  // Only the Vozud's current conversation is looked through here; the palette's search below goes
  // through segments() instead. The id counts from the oldest message of the whole list.
  const own = hitsIn(current().messages, text, (_message, i) => `__vozud__-${i}`);
  const conversations = [
    { peer: "__vozud__", note: VOZUD_NAME, hits: own },
    ...agents.map((agent) => ({
      peer: `ag_${agent.name}`,
      note: agent.name,
      hits: hitsIn(currentOf(agent).messages, text, ({ ts }) => `ag-${Date.parse(ts)}`),
    })),
    ...network.people.map(({ fingerprint, note, messages }) => ({
      peer: fingerprint,
      note,
      hits: hitsIn(messages, text, ({ id }) => id),
    })),
    ...groups.map(({ gid, name, messages }) => ({
      peer: `g_${gid}`,
      note: name,
      hits: hitsIn(messages, text, ({ id }) => id),
    })),
  ];
  // Conversations without a hit drop out, so `hit_count` is at least 1 in what is sent.
  const results = conversations
    .filter(({ hits }) => hits.length > 0)
    .map((result) => ({ ...result, hit_count: result.hits.length }));
  return { results };
});

/** A message of the Vozud's or a named agent's conversations, as a search sees it. */
interface Spoken {
  ts: string;
  dir: string;
  body: string;
  attachments: readonly string[];
}

const namesOf = (files: readonly { name: string }[] = []): string[] => files.map(({ name }) => name);

/**
 * Joins the rows of the sidebar with what was said in them. Both sides build their keys with
 * sessionId, so its format can change without touching this function.
 */
function segments(): (SessionRow & { messages: readonly Spoken[] })[] {
  const spoken = new Map<string, Spoken[]>();
  for (const { id, messages } of history.own) {
    const said = messages.map(({ images, files, ...message }) => {
      return { ...message, attachments: [...namesOf(images), ...namesOf(files)] };
    });
    spoken.set(sessionId(id), said);
  }
  for (const agent of agents) {
    for (const { id, messages } of agent.segments) {
      const said = messages.map(({ ts, role, body, files }) => {
        // Translates an agent's roles into the directions that the Vozud's messages use, so that
        // the searches below can treat both alike.
        return { ts, dir: role === "owner" ? "in" : "out", body, attachments: namesOf(files) };
      });
      spoken.set(sessionId(id, agent), said);
    }
  }
  // The `!` relies on sessionRows listing nothing but conversations from history.own and the
  // agents' segments. A row from another source would arrive here without messages and break the
  // searches.
  return sessionRows().map((row) => ({ ...row, messages: spoken.get(row.id)! }));
}

searchable("session", (text, isThen) =>
  segments().flatMap(({ messages, ...segment }) => {
    const hits = messages.flatMap(({ ts, dir, body }, index) => {
      // The time is checked first, so a message outside the period gets no snippet, whatever it
      // says.
      const snippet = isThen(ts) && around(body, text);
      return snippet ? [{ dir, snippet, index, ts: Date.parse(ts) }] : [];
    });
    // A matching title is enough on its own. The result then has no `hit` and a `hit_count` of 0.
    if (hits.length === 0 && !contains(text, segment.title)) return [];
    // Messages run from oldest to newest, so the last hit is the latest.
    const hit = hits.at(-1);
    // What was said then is found, however long the conversation has gone on since.
    const then = hit && !isThen(segment.updated_at) && { updated_at: new Date(hit.ts).toISOString() };
    // `then` replaces `updated_at` when the conversation's last use lies outside the period. If
    // March was asked for and the talk went on into May, the row carries the time of the hit in
    // March. Otherwise `then` is undefined or false, and spreading it adds nothing.
    return [{ ...segment, ...then, hit, hit_count: hits.length }];
  }),
);

/** Files, or pictures and videos, by their names. */
const attachments = (pictures: boolean) => (text: string) =>
  segments().flatMap(({ id, agent, title, messages }) =>
    messages.flatMap(({ ts, attachments }, index) =>
      attachments
        .filter((name) => isPicture(name) === pictures && contains(text, name))
        .map((name) => ({
          id,
          agent,
          title: name,
          media_kind: pictures ? "image" : "document",
          sub: `来自「${title}」`,
          updated_at: ts,
          hit: { index, ts: Date.parse(ts) },
        })),
    ),
  );

// The same search registered twice with opposite flags, so an attachment's name turns up under
// exactly one of the two kinds.
searchable("file", attachments(false));
searchable("media", attachments(true));

// Compares names only, not messages. The `agent` keys have the same form as the `peer` keys of the
// chat list's search.
searchable("vozud", (text) =>
  [
    { agent: "__vozud__", name: VOZUD_NAME, title: VOZUD_NAME },
    ...agents.map(({ name }) => ({ agent: `ag_${name}`, name, title: name })),
    ...network.people.map(({ fingerprint, note }) => ({ agent: fingerprint, name: note, title: note })),
  ].filter(({ name }) => contains(text, name)),
);
