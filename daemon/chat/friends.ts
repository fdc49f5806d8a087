// The owner's friends, each behind a panel of their own, and what was said with them. Lists and counts are worked out
// from the messages, so they always agree.

import type { A2aStatus, FRIENDS, Friend } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";
import { fields, get, numberIn, post, refuse } from "../http";
import { attachment } from "./attachments";
import { vozudUnread, windowOf } from "./history";
import { discard, lineOf, type Message, NO_ATTACHMENT, RECALL_SECONDS, recall, written } from "./messages";
import { stepsOf } from "./steps";

export interface FriendMessage extends Message {
  /** Written by a Vozud, not by a person. */
  auto?: boolean;
  /**
   * Set beside `auto` on what the owner's own Vozud wrote. A message from the friend's Vozud
   * carries `auto` alone.
   */
  by?: "vozud";
}

/**
 * Kept whole in `network.people`. `friendOf` takes off `messages` and `vozud_on` before a person
 * goes into the list, so a field added here shows up there unless it is taken off too.
 */
export interface Person {
  readonly fingerprint: string;
  note: string;
  online: boolean;
  /** The friend answers in person. */
  peer_human: boolean;
  /**
   * `readd` sets it, and while it is true sending is refused with 409.
   */
  pending_confirm: boolean;
  not_mutual: boolean;
  added_at: string;
  /** The owner's Vozud answers for them. */
  vozud_on: boolean;
  messages: FriendMessage[];
  /**
   * Stored rather than worked out from `messages`: reading the conversation puts it back to 0, and
   * sending leaves it as it was.
   */
  unread: number;
}

type Requests = Shaped<typeof FRIENDS>["requests_in"];

/**
 * The lists in here are replaced as well as changed (`takeRequest` assigns a new `requests`), so
 * read them through `network` each time; a list held on to goes stale.
 */
export const network = {
  name: "阿澄",
  people: [] as Person[],
  requests: [] as Requests,
  protocol: "约时间可以直接答应，要花钱的先问我。",
};

/** How the Vozud came to a message of its own, by the message's id. */
export const workBehind = new Map<string, readonly string[]>();

get(
  "/api/a2a/status",
  (): A2aStatus => ({
    enabled: true,
    name: network.name,
    pending_count: network.requests.length,
    name_placeholder: "给自己起个名字",
    default_proxy: "",
  }),
);

get(
  "/api/a2a/friends",
  (): Shaped<typeof FRIENDS> => ({
    name: network.name,
    friends: network.people.map(friendOf),
    requests_in: network.requests,
    vozud_unread: vozudUnread(),
    unread_total: friendsUnread(),
  }),
);

/**
 * Every friend counts in full; there is no muting here as there is for groups.
 */
export const friendsUnread = (): number => network.people.reduce((sum, { unread }) => sum + unread, 0);

/**
 * `vozud_on` is named only to keep it out of `person`, and so out of the list.
 */
function friendOf({ messages, vozud_on: _on, ...person }: Person): Friend {
  const last = messages.at(-1);
  // A recalled last message gives an empty `last_msg` but still its time and direction;
  // `last_recalled` is what tells it from a conversation without messages, where `last_at` is
  // empty too.
  return {
    ...person,
    last_msg: last && !last.recalled ? lineOf(last) : "",
    last_at: last?.ts ?? "",
    last_dir: last?.dir ?? "",
    last_recalled: last?.recalled ?? false,
    msg_count: messages.length,
  };
}

/**
 * Throws the 404 itself, so a handler that calls it first changes nothing for an unknown
 * fingerprint.
 */
function personOf(fingerprint: string): Person {
  const person = network.people.find((friend) => friend.fingerprint === fingerprint);
  if (!person) throw refuse(404, "没有这位好友");
  return person;
}

post("/api/a2a/friends/accept", ({ body }) => {
  // Taking the request also removes it, so accepting the same one twice ends in a 404 instead of a
  // second person with the same fingerprint.
  const { from, name, at } = takeRequest(body);
  network.people.push({
    fingerprint: from,
    note: name,
    online: true,
    peer_human: false,
    pending_confirm: false,
    not_mutual: false,
    added_at: at,
    vozud_on: true,
    messages: [],
    unread: 0,
  });
});

// `void` drops the request that `takeRequest` returns, so the handler answers with nothing.
post("/api/a2a/friends/reject", ({ body }) => void takeRequest(body));

function takeRequest(body: unknown): Requests[number] {
  const { id } = fields(body, { id: "" });
  const request = network.requests.find((one) => one.id === id);
  if (!request) throw refuse(404, "这条申请已经处理过了");
  network.requests = network.requests.filter((one) => one !== request);
  return request;
}

// Asking again moves a friend from "not mutual" to "waiting": sending stays refused until
// `pending_confirm` is cleared.
post("/api/a2a/friends/:fingerprint/readd", ({ params }) => {
  const person = personOf(params.fingerprint);
  person.not_mutual = false;
  person.pending_confirm = true;
});

get("/api/a2a/protocol", () => ({ protocol: network.protocol }));
post("/api/a2a/protocol", ({ body }) => {
  network.protocol = fields(body, { protocol: "" }).protocol;
});

get("/api/a2a/conversations/:fingerprint", ({ params, query }) => {
  const { messages, note, online, peer_human, pending_confirm, not_mutual, vozud_on } = personOf(
    params.fingerprint,
  );
  // -1 when the query names no message or one that isn't in this conversation.
  const wanted = messages.findIndex(({ id }) => id === query.get("message"));
  // Messages without an entry in `workBehind` drop out. The double brackets are needed because
  // `flatMap` removes one level, which leaves the [id, trace] pairs that `Object.fromEntries`
  // takes. Four lines give 4 steps and 4 × 1300 = 5200 ms.
  const traces = messages.flatMap(({ id }) => {
    const lines = workBehind.get(id);
    return lines ? [[id, { steps: lines.length, elapsed_ms: lines.length * 1300, runner: "velagent" }]] : [];
  });
  return {
    friend: { note },
    ...windowOf(messages, numberIn(query, "limit", 100), wanted),
    recall_window_sec: RECALL_SECONDS,
    traces: Object.fromEntries(traces),
    live_traces: [],
    processing: false,
    self_processing: false,
    artifacts_pending: [],
    artifacts_progress: {},
    undelivered: [],
    not_mutual,
    pending_confirm,
    peer_online: online,
    peer_human,
    vozud_on,
    vozud_revert: "2h",
  };
});

get("/api/a2a/activity/:fingerprint", () => ({ lines: [] }));

post("/api/a2a/conversations/:fingerprint/read", ({ params }) => {
  personOf(params.fingerprint).unread = 0;
});

post("/api/a2a/conversations/:fingerprint/send", ({ params, body }) => {
  const person = personOf(params.fingerprint);
  // Checked before the body is read, so nothing joins the conversation while the friend hasn't
  // agreed.
  if (person.pending_confirm) throw refuse(409, "对方还没通过好友申请");
  const sent = fields(body, { body: "" }, { attachment: NO_ATTACHMENT });
  person.messages.push(written(sent.body, sent.attachment));
});

post("/api/a2a/conversations/:fingerprint/messages/:id/recall", ({ params }) =>
  recall(personOf(params.fingerprint).messages, params.id),
);
post("/api/a2a/conversations/:fingerprint/messages/:id/delete", ({ params }) =>
  discard(personOf(params.fingerprint).messages, params.id),
);

get("/api/a2a/trace", ({ query }) => {
  // The query has only the message's id, not the friend's, so all conversations are searched. An
  // unknown id and a message without recorded work both give empty steps, not an error.
  const message = network.people
    .flatMap(({ messages }) => messages)
    .find(({ id }) => id === query.get("mid"));
  return { steps: message ? stepsOf(workBehind.get(message.id) ?? [], message.ts) : [] };
});

get("/api/a2a/artifact", ({ query }) => attachment(query.get("msg") ?? "", query.get("name") ?? ""));
