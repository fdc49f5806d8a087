// The owner's groups: what the lists and the conversations show of them, and what the owner sends there.

import type { GROUPS, GroupSummary } from "../web/chat/records";
import type { Shaped } from "../web/core/shape";
import type { GROUP_MESSAGES, GROUP_REPLY } from "../web/groups/records";
import { owner } from "./cast";
import { stamp } from "./clock";
import { discard, messageId, NO_ATTACHMENT, RECALL_SECONDS, recall, written } from "./friends/messages";
import { workBehind } from "./friends/people";
import { memberOf } from "./groups/joining";
import "./groups/said";
import "./groups/settings";
import { type Group, groupOf, groups, isMine, linkOf, namesOf } from "./groups/table";
import { hear, liveTraces, stopTurn, typingIn } from "./groups/turns";
import { fields, get, numberIn, post, refuse } from "./http";
import { known, windowOf } from "./lists";

/** What counts towards the badges. */
export const groupsUnread = (): number =>
  groups.reduce((sum, { local, unread }) => sum + (local.muted ? 0 : unread), 0);

get("/api/a2a/groups", (): Shaped<typeof GROUPS> => ({ groups: groups.map(summaryOf) }));

function summaryOf(group: Group): GroupSummary {
  const { gid, name, members, version, unread, left_reason, messages, applications, local } = group;
  // Stopped messages are passed over, but a recalled one still counts: it gives the time and sets
  // the recalled flags, while its text stays empty.
  const last = messages.findLast(({ status }) => status !== "stopped");
  // Looked up among the present members, so the name is empty for a speaker who is no longer one,
  // and for a group without messages.
  const speaker = (last && members.find(({ fingerprint }) => fingerprint === last.from)?.name) ?? "";
  const text = last && !last.recalled ? last.body : "";
  return {
    gid,
    name,
    members: members.length,
    version,
    unread,
    muted: local.muted,
    applications: isMine(group) ? applications.length : 0,
    mine: isMine(group),
    left: left_reason !== "",
    left_reason,
    // Nobody looks for a new one below those of last year.
    last_ts: Date.parse(last?.ts ?? group.founded),
    last_body: text && last?.dir === "in" ? `${speaker}：${text}` : text,
    last_artifact: last?.artifact_name ?? "",
    last_recalled: last?.recalled ?? false,
    last_recalled_mine: last?.recalled === true && last.dir === "out",
    last_recalled_name: last?.recalled ? speaker : "",
  };
}

get("/api/a2a/groups/:gid", ({ params, query }): Shaped<typeof GROUP_REPLY> => {
  const group = groupOf(params.gid);
  const { gid, name, members, version, left_reason, founder, admins, pins, local, voices, profile } = group;
  // The first 20 unless the query asks for another number; the members count in the reply still
  // covers the whole group.
  const first = members.slice(0, numberIn(query, "members", 20));
  // Pins and commanders can point to people beyond that first page, so their names are sent
  // separately. A commander entry of "*" equals no fingerprint and adds no name.
  const mentioned = new Set([...pins.map(({ from }) => from), ...Object.values(local.commanders).flat()]);
  return {
    group: {
      gid,
      name,
      members: members.length,
      version,
      mine: isMine(group),
      left: left_reason !== "",
      left_reason,
      my_role: isMine(group) ? "owner" : admins.includes(owner.fingerprint) ? "admin" : "member",
      my_fp: owner.fingerprint,
      owner_fp: founder.fingerprint,
      uri: linkOf(group),
      pins,
      local,
      voices,
      profile,
      member_list: first.map((member) => memberOf(member, group)),
    },
    names: namesOf(members.filter(({ fingerprint }) => mentioned.has(fingerprint))),
    typing: typingIn(group),
  };
});

get("/api/a2a/groups/:gid/messages", ({ params, query }): Shaped<typeof GROUP_MESSAGES> => {
  const group = groupOf(params.gid);
  // This is -1 when the query names no message, or one that the group doesn't have, and windowOf
  // receives it as it is.
  const wanted = group.messages.findIndex(({ id }) => id === query.get("message"));
  const window = windowOf(group.messages, numberIn(query, "limit", 100), wanted);
  // Names are sent just for the senders in this window, so a group of hundreds doesn't repeat its
  // whole list with every page. A sender who is no longer a member gets no name.
  const speakers = new Set(window.messages.map(({ from }) => from));
  return {
    ...window,
    names: namesOf(group.members.filter(({ fingerprint }) => speakers.has(fingerprint))),
    traces: Object.fromEntries(
      window.messages.flatMap(({ id, agent }) => {
        const lines = workBehind.get(id);
        // An empty list makes flatMap drop the message, so traces holds just the messages with
        // recorded work.
        if (!lines) return [];
        // The time isn't measured but reckoned at 1300 ms a line: four lines give 5200.
        const trace = { steps: lines.length, elapsed_ms: lines.length * 1300, runner: "velagent" };
        return [[id, { ...trace, voice: agent ?? "" }]];
      }),
    ),
    live_traces: liveTraces(group),
    artifact_peer: `g_${params.gid}`,
    artifacts_pending: [],
    artifacts_progress: {},
    recall_window_sec: RECALL_SECONDS,
  };
});

post("/api/a2a/groups/:gid/read", ({ params }) => {
  // This also takes the group's share out of groupsUnread, which adds these numbers up afresh on
  // each call.
  groupOf(params.gid).unread = 0;
});

post("/api/a2a/groups/:gid/stop", ({ params, body }) => ({
  stopped: stopTurn(groupOf(params.gid), fields(body, { voice: "" }).voice),
}));

post("/api/a2a/groups/:gid/send", ({ params, body }) => {
  const group = groupOf(params.gid);
  // Both refusals come before the body is read and before hear, so a refused message leaves
  // nothing behind. Whatever the reason for leaving, a text that isn't empty closes the group to
  // the owner.
  if (group.left_reason) throw refuse(403, "你已经不在这个群里了");
  if (group.profile.speak_who === "owner" && !isMine(group)) throw refuse(403, "本群仅群主可发言");
  const sent = fields(body, { body: "" }, { attachment: NO_ATTACHMENT, batch: "" });
  // An empty batch must not become a field of the message: spreading an empty string below adds
  // nothing.
  const { batch } = sent;
  hear(group, {
    ...written(sent.body, sent.attachment),
    from: owner.fingerprint,
    ...(batch && { batch }),
  });
});

post("/api/a2a/groups/:gid/retry", ({ params, body }) => {
  const { messages } = groupOf(params.gid);
  const { id } = fields(body, { id: "" });
  const failed = known(
    messages.find((message) => message.id === id && message.status === "error"),
    "没有要重发的消息",
  );
  // The new status takes this message out of the search above, so the same id can't be sent a
  // second time. The copy keeps the other fields but gets its own id, time and status, and goes to
  // the end of the conversation.
  failed.status = "retried";
  messages.push({ ...failed, id: messageId(), ts: stamp(), status: "sent" });
});

post("/api/a2a/groups/:gid/messages/:id/recall", ({ params }) =>
  recall(groupOf(params.gid).messages, params.id),
);
post("/api/a2a/groups/:gid/messages/:id/delete", ({ params }) =>
  discard(groupOf(params.gid).messages, params.id),
);
