// The owner's groups and what is said in them.

import type { GROUPS, GroupSummary } from "../web/chat/records";
import type { Shaped } from "../web/core/shape";
import { groups as cast, owner, withDetails } from "./cast";
import { ago, stamp } from "./clock";
import { onBlank } from "./controls";
import {
  discard,
  type Message,
  messageId,
  NO_ATTACHMENT,
  RECALL_SECONDS,
  recall,
  written,
} from "./friends/messages";
import { DETAILS } from "./groups/said";
import { fields, get, numberIn, post, refuse } from "./http";
import { known, windowOf } from "./lists";

export interface GroupMessage extends Message {
  /** The speaker's fingerprint. */
  from: string;
  by?: "vozud";
  /** The named agent that spoke for its owner. */
  agent?: string;
  status?: string;
  /** Joins what was sent in one go. */
  batch?: string;
}

export interface Group {
  readonly gid: string;
  name: string;
  founder: { fingerprint: string };
  members: readonly { fingerprint: string; name: string }[];
  muted: boolean;
  left_reason: string;
  applications: number;
  messages: GroupMessage[];
  unread: number;
}

export const groups = withDetails(cast, DETAILS).map(({ said, ...group }): Group => {
  const messages = said.map(([when, { fingerprint: from }, body, more]): GroupMessage => {
    const dir = from === owner.fingerprint ? "out" : "in";
    return { id: messageId(), ts: ago(when), dir, from, body, ...more };
  });
  return { muted: false, left_reason: "", applications: 0, unread: 0, messages, ...group };
});

onBlank(() => {
  groups.length = 0;
});

/** What counts towards the badges. */
export const groupsUnread = (): number =>
  groups.reduce((sum, { muted, unread }) => sum + (muted ? 0 : unread), 0);

get("/api/a2a/groups", (): Shaped<typeof GROUPS> => ({ groups: groups.map(summaryOf) }));

const namesOf = ({ members }: Group): Record<string, string> =>
  Object.fromEntries(members.map(({ fingerprint, name }) => [fingerprint, name]));

function summaryOf(group: Group): GroupSummary {
  const { messages, members, founder, ...summary } = group;
  const last = messages.at(-1);
  const speaker = last ? (namesOf(group)[last.from] ?? "") : "";
  const text = last && !last.recalled ? last.body : "";
  return {
    ...summary,
    members: members.length,
    version: 1,
    mine: founder.fingerprint === owner.fingerprint,
    left: summary.left_reason !== "",
    last_ts: last ? Date.parse(last.ts) : 0,
    last_body: text && last?.dir === "in" ? `${speaker}：${text}` : text,
    last_artifact: last?.artifact_name ?? "",
    last_recalled: last?.recalled ?? false,
    last_recalled_mine: last?.recalled === true && last.dir === "out",
    last_recalled_name: last?.recalled ? speaker : "",
  };
}

const groupOf = (gid: string): Group =>
  known(
    groups.find((one) => one.gid === gid),
    "没有这个群",
  );

get("/api/a2a/groups/:gid/messages", ({ params, query }) => {
  const group = groupOf(params.gid);
  const wanted = group.messages.findIndex(({ id }) => id === query.get("message"));
  return {
    ...windowOf(group.messages, numberIn(query, "limit", 100), wanted),
    names: namesOf(group),
    traces: {},
    live_traces: [],
    artifact_peer: `g_${params.gid}`,
    artifacts_pending: [],
    artifacts_progress: {},
    recall_window_sec: RECALL_SECONDS,
  };
});

post("/api/a2a/groups/:gid/read", ({ params }) => {
  groupOf(params.gid).unread = 0;
});

post("/api/a2a/groups/:gid/send", ({ params, body }) => {
  const { messages, left_reason } = groupOf(params.gid);
  if (left_reason) throw refuse(403, "你已经不在这个群里了");
  const sent = fields(body, { body: "" }, { attachment: NO_ATTACHMENT, batch: "" });
  const { batch } = sent;
  messages.push({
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
  failed.status = "retried";
  messages.push({ ...failed, id: messageId(), ts: stamp(), status: "sent" });
});

post("/api/a2a/groups/:gid/messages/:id/recall", ({ params }) =>
  recall(groupOf(params.gid).messages, params.id),
);
post("/api/a2a/groups/:gid/messages/:id/delete", ({ params }) =>
  discard(groupOf(params.gid).messages, params.id),
);
