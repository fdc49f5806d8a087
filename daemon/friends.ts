// The owner's friends and the network that their Vozuds meet on. Lists and counts are worked out from the messages, so
// they always agree.

import type { A2aStatus, FRIENDS, Friend } from "../web/chat/records";
import type { Shaped } from "../web/core/shape";
import type { FriendConversation } from "../web/friends/records";
import { friends, owner } from "./cast";
import { attachment } from "./chat/attachments";
import { vozudUnread } from "./chat/history";
import { stepsOf } from "./chat/steps";
import "./friends/agents";
import "./friends/history";
import "./friends/homes";
import "./friends/reminders";
import { stamp } from "./clock";
import { hasDocument, RELAY } from "./friends/joining";
import { discard, lineOf, NO_ATTACHMENT, RECALL_SECONDS, recall, written } from "./friends/messages";
import { friendsUnread, network, newFriend, type Person, personOf, workBehind } from "./friends/people";
import { ANSWERING, deliver, ownerIsHere, talkWith } from "./friends/talk";
import { bytes, fields, get, numberIn, post, refuse, reply } from "./http";
import { known, windowOf } from "./lists";

get(
  "/api/a2a/status",
  (): A2aStatus => ({
    enabled: network.joined,
    name: owner.name,
    vozud_name: "",
    pending_count: network.requests.length,
    name_placeholder: !network.joined,
    fingerprint: owner.fingerprint,
    default_proxy: RELAY,
  }),
);

// Each call works the list out again from `network`, so changes made by the other routes show at
// the next request.
get(
  "/api/a2a/friends",
  (): Shaped<typeof FRIENDS> => ({
    name: owner.name,
    fingerprint: owner.fingerprint,
    friends: network.people.map(friendOf),
    requests_in: network.requests,
    vozud_unread: vozudUnread(),
    unread_total: friendsUnread(),
  }),
);

/**
 * Messages, `vozud_on` and `revert` are taken out by name so that the rest can be spread into the
 * answer; a new field of `Person` goes out with it unless it is named here too. A recalled last
 * message leaves its text empty, and one without a line of its own shows its task's title. With no
 * messages at all, the text fields are "" and the count is 0.
 */
function friendOf({ messages, vozud_on: _on, revert: _revert, ...person }: Person): Friend {
  const last = messages.at(-1);
  return {
    ...person,
    has_doc: hasDocument(person.note),
    last_msg: last && !last.recalled ? lineOf(last) || (last.task?.title ?? "") : "",
    last_at: last?.ts ?? "",
    last_dir: last?.dir ?? "",
    last_recalled: last?.recalled ?? false,
    msg_count: messages.length,
  };
}

// The request leaves the list before the friend is added, so accepting twice can't add the same
// person twice. Without a name, the first 8 characters of the fingerprint stand in.
post("/api/a2a/friends/accept", ({ body }) => {
  const { from, name, at } = takeRequest(body);
  network.people.push(newFriend(from, name || from.slice(0, 8), { online: true, added_at: at }));
});

// `void` drops the request that `takeRequest` returns, so the handler gives back nothing.
post("/api/a2a/friends/reject", ({ body }) => void takeRequest(body));

/**
 * Finds a request by its id and removes it, for accepting and rejecting alike. Whichever comes
 * second finds nothing, and `known` gets undefined together with the message that the request has
 * been dealt with.
 */
function takeRequest(body: unknown): (typeof network.requests)[number] {
  const { id } = fields(body, { id: "" });
  const request = known(
    network.requests.find((one) => one.id === id),
    "这条申请已经处理过了",
  );
  network.requests = network.requests.filter((one) => one !== request);
  return request;
}

// Marks the person as waiting for confirmation again. While that lasts, the send route answers
// with 409.
post("/api/a2a/friends/:fingerprint/readd", ({ params }) => {
  const person = personOf(params.fingerprint);
  person.not_mutual = false;
  person.pending_confirm = true;
});

get("/api/a2a/protocol", () => ({ protocol: network.protocol }));
post("/api/a2a/protocol", ({ body }) => {
  network.protocol = fields(body, { protocol: "" }).protocol;
});

// Sample data that is under way: a film that has got stuck, and a word of thanks that nobody received.
talkWith(personOf(friends.chen.fingerprint)).arriving.film = { got: 31, total: 80, stalled: true };
talkWith(personOf(friends.xu.fingerprint)).undelivered.add("thanks");
// Runs after the sample states above are in place, once for each person in the network.
for (const person of network.people) ownerIsHere(person);

// Joins what is stored with the person and what is under way in `talkWith`. `theirs` and `ours`
// may be missing, which reads as not running and, for `ours`, as since 0.
get("/api/a2a/conversations/:fingerprint", ({ params, query }): FriendConversation => {
  const person = personOf(params.fingerprint);
  const { messages, note, name, online, peer_human, pending_confirm, not_mutual, vozud_on, revert } = person;
  const { theirs, ours, undelivered, arriving } = talkWith(person);
  // -1 when no message is asked for or the id is unknown; `windowOf` gets it as it is.
  const wanted = messages.findIndex(({ id }) => id === query.get("message"));
  // Covers the whole conversation, not just the window that is returned. Messages without recorded
  // work are left out, and the time is made up from the number of lines: three give 3,900 ms.
  const traces = messages.flatMap(({ id }) => {
    const lines = workBehind.get(id);
    return lines ? [[id, { steps: lines.length, elapsed_ms: lines.length * 1300, runner: "velagent" }]] : [];
  });
  return {
    friend: { note, name },
    ...windowOf(messages, numberIn(query, "limit", 100), wanted),
    recall_window_sec: RECALL_SECONDS,
    traces: Object.fromEntries(traces),
    live_traces: ours?.running ? [{ voice: "", steps: stepsOf(ours.soFar(ANSWERING), stamp()) }] : [],
    processing: theirs?.running ?? false,
    self_processing: ours?.running ?? false,
    self_processing_since: ours?.since ?? 0,
    artifacts_pending: Object.keys(arriving),
    artifacts_progress: arriving,
    undelivered: [...undelivered],
    not_mutual,
    pending_confirm,
    peer_online: online,
    peer_human,
    vozud_on,
    vozud_revert: revert,
  };
});

get("/api/a2a/activity/:fingerprint", () => ({ lines: [] }));

post("/api/a2a/conversations/:fingerprint/read", ({ params }) => {
  personOf(params.fingerprint).unread = 0;
});

// The check comes before the body is read, so nothing is delivered to someone who hasn't confirmed
// yet.
post("/api/a2a/conversations/:fingerprint/send", ({ params, body }) => {
  const person = personOf(params.fingerprint);
  if (person.pending_confirm) throw refuse(409, "对方还没通过好友申请");
  const sent = fields(body, { body: "" }, { attachment: NO_ATTACHMENT });
  deliver(person, written(sent.body, sent.attachment));
});

// One request changes one of two things: a `revert` that isn't empty is stored and `vozud_on` is
// left alone, otherwise `vozud_on` is set.
post("/api/a2a/friends/local", ({ body }) => {
  const given = fields(body, { fingerprint: "" }, { vozud_on: true, revert: "" });
  const person = personOf(given.fingerprint);
  if (given.revert) person.revert = given.revert;
  else person.vozud_on = given.vozud_on;
  // Looks at the person and not at the request, so an answer of ours under way is also stopped
  // when only `revert` was changed while `vozud_on` was already off.
  if (!person.vozud_on) talkWith(person).ours?.stop();
  ownerIsHere(person);
});

post("/api/a2a/conversations/:fingerprint/messages/:id/recall", ({ params }) =>
  recall(personOf(params.fingerprint).messages, params.id),
);
post("/api/a2a/conversations/:fingerprint/messages/:id/delete", ({ params }) =>
  discard(personOf(params.fingerprint).messages, params.id),
);

// The request names a message but no friend, so the search goes through everybody's messages. An
// unknown id, or a message without recorded work, leads to no error: the first gives an empty
// list, the second passes an empty one to `stepsOf`.
get("/api/a2a/trace", ({ query }) => {
  const message = network.people
    .flatMap(({ messages }) => messages)
    .find(({ id }) => id === query.get("mid"));
  return { steps: message ? stepsOf(workBehind.get(message.id) ?? [], message.ts) : [] };
});

get("/api/a2a/artifact", ({ query }) => attachment(query.get("msg") ?? "", query.get("name") ?? ""));

/** The colours of those who have a picture. */
const PICTURES: Record<string, readonly [back: string, front: string]> = {
  [friends.lin.fingerprint]: ["#f3dfae", "#8a6431"],
  [friends.mama.fingerprint]: ["#f2c9b4", "#7c3a24"],
};

/** A figure in the friend's own colours. Who has no picture gets no content, which browsers don't report. */
get("/api/peeravatar/:fingerprint", ({ params }) => {
  const colours = PICTURES[params.fingerprint];
  if (!colours) return reply(204);
  const [back, front] = colours;
  return bytes(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" fill="${back}"/><circle cx="32" cy="25" r="12" fill="${front}"/><path d="M8 64a24 22 0 0 1 48 0z" fill="${front}"/></svg>`,
    { name: "avatar.svg" },
  );
});
// Tells from the same table whether there is a picture: "1" goes with an image from the route
// above, "" with its 204.
get("/api/peeravatar/:fingerprint/ver", ({ params }) => ({ v: params.fingerprint in PICTURES ? "1" : "" }));
