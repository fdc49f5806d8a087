// The owner's conversations with their Vozud, and everybody else on the chat page.
//
// To see something by hand, write to the Vozud: "帮我看看今天的安排" works through steps, "帮我查一家能带狗的餐厅" hands
// the work on and goes on with it, "写一段代码", "做个对比", "写一篇长文" and "翻译" answer in kind. "演示" lists what
// happens too rarely to wait for (an empty account, a missing runtime, a turn that dies …); "演示：余额用完" shows it.
//
// Tests play
//   chat.pace      {factor}        how long the Vozud takes for everything: 1 like a person, 0 no time at all
//   chat.next      {id}            one of demonstrations.ts with the owner's next sentence, whatever it says
//                  {text, wordMs?} or this answer, with so many milliseconds for every three characters
//   chat.hold      {at}            turns stand still while "thinking", when done "working", or halfway "writing"
//   chat.release                   and go on
//   chat.say       {conv?, …}      the Vozud or the system says something by itself: fields of a message
//   chat.push      {type, …}       any event on the push stream of the current conversation

import type { MainChatState, UNREAD } from "../web/chat/records";
import type { Shaped } from "../web/core/shape";
import { demonstrationOf } from "./chat/demonstrations";
import { type Conversation, conversationOf, current, history, vozudUnread } from "./chat/history";
import { follow, tell } from "./chat/push";
import "./chat/samples";
import "./chat/search";
import "./chat/sessions";
import { attachment, keep, keepPicture, type Sent } from "./chat/attachments";
import { greet, hear, interject, isBusy, read, release, stop, vozud } from "./chat/vozud";
import { onBlank, onPlay } from "./controls";
import { onStop } from "./core";
import { agentsUnread } from "./friends/agents";
import { friendsUnread } from "./friends/people";
import { stopAnswers } from "./friends/talk";
import { groupsUnread } from "./groups";
import { accepted, events, type Follow, fields, get, numberIn, post, refuse, socket } from "./http";
import { known } from "./lists";
import { answerInChat } from "./matters/asks";

get("/api/autonomy/chat", ({ query }): MainChatState => {
  const organization = query.get("org_id");
  if (organization) return read(organizationOf(organization), Infinity);
  return read(ownOf(query.get("conv")), numberIn(query, "limit", 100));
});

post("/api/autonomy/chat", ({ body }) => {
  const sent = fields(
    body,
    { body: "" },
    { org_id: "", conv_id: "", question_id: "", images: [] as Sent[], files: [] as Sent[] },
  );
  if (sent.org_id) {
    const conversation = organizationOf(sent.org_id);
    if (isBusy(conversation)) throw refuse(409, "上一句还在处理，等它说完再发");
    hear(conversation, { body: sent.body });
  } else {
    hear(ownOf(sent.conv_id), {
      body: sent.body,
      images: sent.images.length > 0 ? sent.images.map(keepPicture) : undefined,
      files: sent.files.length > 0 ? sent.files.map(keep) : undefined,
    });
    answerInChat(sent.question_id, sent.body);
  }
  return accepted();
});

/** Without a conversation it is what the Vozud does for others: its friends, or else organizations. */
post("/api/autonomy/chat/stop", ({ query }) => {
  const id = query.get("conv");
  if (id) return { stopped: stop(ownOf(id)) };
  return { stopped: stopAnswers() > 0 || history.organizations.filter(stop).length > 0 };
});

onStop(() => [...history.own, ...history.organizations].filter(stop).length);

post("/api/autonomy/chat/read", ({ query }) => {
  const read = query.get("all") ? history.own : [current()];
  for (const conversation of read) conversation.unread = 0;
});

get("/api/autonomy/chat/images/:id", ({ params }) => attachment(params.id));
get("/api/autonomy/chat/files/:id", ({ params, query }) => attachment(params.id, query.get("name") ?? ""));

get("/api/chat/stream", ({ query }) => events(followed(query.get("conv"))));

get("/api/chat/ws", ({ query }) => {
  const start = followed(query.get("conv"));
  return socket((peer) => {
    peer.onMessage = (message) => {
      const { type, conv } = JSON.parse(String(message));
      const conversation = conversationOf(conv || query.get("conv"));
      if (type === "cancel" && conversation) stop(conversation);
    };
    peer.onClose = start(peer.emit);
  });
});

function followed(id: string | null): Follow {
  const conversation = ownOf(id);
  return follow(id ?? "", (emit) => greet(conversation, emit));
}

/** The owner's own conversation of that id; without one the current. */
const ownOf = (id: string | null): Conversation => known(conversationOf(id), "没有这个会话");

const organizationOf = (id: string): Conversation =>
  known(
    history.organizations.find((organization) => organization.id === id),
    "你不在这个组织里",
  );

get(
  "/api/a2a/unread",
  (): Shaped<typeof UNREAD> => ({
    total: vozudUnread() + friendsUnread() + groupsUnread() + agentsUnread(),
    vozud: vozudUnread(),
  }),
);

onPlay("chat.pace", ({ factor }) => {
  vozud.pace = factor;
});
onPlay("chat.next", ({ id, ...plan }) => {
  vozud.nextPlan = id ? demonstrationOf(id) : plan;
});
onPlay("chat.hold", ({ at = "thinking" }) => {
  vozud.waitsAt = at;
});
onPlay("chat.release", release);
onPlay("chat.say", ({ conv = null, ...said }) => interject(ownOf(conv), said));
onPlay("chat.push", ({ type, ...event }) => tell(current(), type, event));
onBlank(() => {
  history.own.length = history.organizations.length = 0;
  history.current = "";
});
