// Looking through all that was said with a friend or in a group.

import type { ChatHistoryItem, ChatHistoryPage } from "../../web/friends/records";
import { typeOf } from "../answers";
import { owner } from "../cast";
import { type Group, groups } from "../groups/table";
import { get } from "../http";
import { known } from "../lists";
import { contains } from "../search";
import type { Message } from "./messages";
import { type Person, personOf } from "./people";

/**
 * Limits the items sent, not the total, which still counts every hit.
 */
const HITS_LISTED = 100;

const byVozud = (name: string) => `${name}的分身`;

const withFriend = ({ messages, note }: Person): ChatHistoryItem[] =>
  messages.filter(isThere).map((message) => {
    const name = message.dir === "out" ? owner.name : note;
    // Mission cards have an empty body, so their title stands in, both for showing and for
    // searching. The operator must be || because an empty string has to fall through.
    const text = message.body || message.task?.title;
    return itemOf(message, message.auto ? byVozud(name) : name, text);
  });

const inGroup = ({ messages, members }: Group): ChatHistoryItem[] =>
  messages.filter(isThere).map((message) => {
    // Someone who isn't among the members now gets an empty name.
    const name = members.find(({ fingerprint }) => fingerprint === message.from)?.name ?? "";
    return itemOf(message, message.by === "vozud" ? byVozud(name) : name);
  });

const isThere = ({ recalled }: Message) => !recalled;

/**
 * A message with neither words nor a task arrives here with body undefined, and the default turns
 * it back into the message's own empty string.
 */
function itemOf(message: Message, who: string, body = message.body): ChatHistoryItem {
  const { id, ts, artifact_name = "", artifact_size = 0 } = message;
  // Chinese text may follow a link without a space, so full-width punctuation ends it, as do
  // whitespace, angle brackets and parentheses. ASCII full stops and commas stay part of it.
  const urls = body.match(/https?:\/\/[^\s<>()（），。；！？]+/g) ?? [];
  return { id, ts, who, body, urls, artifact_name, artifact_size };
}

function said(key: string): ChatHistoryItem[] {
  // The prefix alone decides: g_7 means the group with gid 7, anything else is taken for a
  // friend's fingerprint.
  if (!key.startsWith("g_")) return withFriend(personOf(key));
  const group = groups.find(({ gid }) => `g_${gid}` === key);
  return inGroup(known(group, "没有这个群"));
}

const isMedia = (name: string) => /^(image|video)\//.test(typeOf(name));

/** What each kind is searched by; nothing for a message of another kind. */
const KINDS: Record<string, (item: ChatHistoryItem) => string> = {
  // The line break keeps the end of the body and the start of the file name from reading as one
  // word.
  all: ({ body, artifact_name }) => `${body}\n${artifact_name}`,
  file: ({ artifact_name: name }) => (isMedia(name) ? "" : name),
  media: ({ artifact_name: name }) => (isMedia(name) ? name : ""),
  link: ({ body, urls }) => (urls.length > 0 ? body : ""),
};

/** By the calendar of this machine, which is the owner's. */
function dayOf({ ts }: ChatHistoryItem): string {
  const date = new Date(ts);
  const two = (n: number) => String(n).padStart(2, "0");
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}

get("/api/chat/history", ({ query }): ChatHistoryPage => {
  const all = said(query.get("peer") ?? "");
  // A Set keeps the order of first appearance, so the days follow the order of the messages.
  const days = [...new Set(all.map(dayOf))];
  const date = query.get("date");
  // A date overrides kind and search. It yields just the first message of that day as a place to
  // jump to, or no items and no first_id if the day is empty.
  if (date) {
    const first = all.find((item) => dayOf(item) === date);
    return { items: first ? [first] : [], total: first ? 1 : 0, days, ...(first && { first_id: first.id }) };
  }
  const kind = query.get("kind") ?? "all";
  const q = (query.get("q") ?? "").trim();
  const textOf = known(KINDS[kind], "没有这种消息");
  // Everything at once would be the conversation itself.
  const found = q || kind !== "all" ? all.filter((item) => textOf(item) && contains(q, textOf(item))) : [];
  // Messages run from old to new, so of 250 hits this sends the last 100, newest first, with a
  // total of 250.
  return { items: found.slice(-HITS_LISTED).reverse(), total: found.length, days };
});
