// The owner's groups and what was said in them.

import type { GROUPS, GroupSummary } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";
import { fields, get, numberIn, post, refuse } from "../http";
import { stamp, windowOf } from "./history";
import { discard, type Message, messageId, NO_ATTACHMENT, RECALL_SECONDS, recall, written } from "./messages";

export interface GroupMessage extends Message {
  /** The speaker's fingerprint. */
  from: string;
  by?: "vozud";
  /** The named agent that spoke for its owner. */
  agent?: string;
  /**
   * "error" marks a message that can be sent again. `retry` turns that into "retried" and gives
   * the new copy "sent".
   */
  status?: string;
  /** Joins what was sent in one go. */
  batch?: string;
}

export interface Group {
  readonly gid: string;
  name: string;
  /** Names by fingerprint; the owner is "self". */
  members: Record<string, string>;
  muted: boolean;
  /**
   * Empty while the owner is in the group. Any other value makes the summary say `left` and the
   * send handler refuse.
   */
  left_reason: string;
  /**
   * Also decides `mine` in the summary: a group with none counts as somebody else's.
   */
  applications: number;
  messages: GroupMessage[];
  unread: number;
}

/**
 * Emptied in place by `forgetPeople`, never assigned anew, so the modules that import it keep
 * seeing the same array.
 */
export const groups: Group[] = [];

/** What counts towards the badges. */
export const groupsUnread = (): number =>
  groups.reduce((sum, { muted, unread }) => sum + (muted ? 0 : unread), 0);

get("/api/a2a/groups", (): Shaped<typeof GROUPS> => ({ groups: groups.map(summaryOf) }));

/**
 * Whatever isn't taken out of `group` here goes into the summary unchanged, `unread` and `muted`
 * among it; `members` shrinks from names to a count.
 */
function summaryOf({ messages, members, ...group }: Group): GroupSummary {
  const last = messages.at(-1);
  // Empty when the speaker's fingerprint isn't among the members.
  const speaker = last ? (members[last.from] ?? "") : "";
  const text = last && !last.recalled ? last.body : "";
  // Only what others said gets the speaker's name in front: 何雨桐's question about the ladder reads
  // "何雨桐：谁家有梯子借一下", the owner's own words stand alone. A recalled message leaves `last_body` empty
  // and puts the speaker into `last_recalled_name` instead. `last_ts` is in milliseconds, 0 for a
  // group without messages.
  return {
    ...group,
    members: Object.keys(members).length,
    version: 1,
    // Only who made a group gets the applications for it.
    mine: group.applications > 0,
    left: group.left_reason !== "",
    last_ts: last ? Date.parse(last.ts) : 0,
    last_body: text && last?.dir === "in" ? `${speaker}：${text}` : text,
    last_artifact: last?.artifact_name ?? "",
    last_recalled: last?.recalled ?? false,
    last_recalled_mine: last?.recalled === true && last.dir === "out",
    last_recalled_name: last?.recalled ? speaker : "",
  };
}

function groupOf(gid: string): Group {
  const group = groups.find((one) => one.gid === gid);
  if (!group) throw refuse(404, "没有这个群");
  return group;
}

get("/api/a2a/groups/:gid/messages", ({ params, query }) => {
  const { messages, members } = groupOf(params.gid);
  const wanted = messages.findIndex(({ id }) => id === query.get("message"));
  return {
    ...windowOf(messages, numberIn(query, "limit", 100), wanted),
    names: members,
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
  // Refused for any reason of leaving; reading the old messages still works.
  if (left_reason) throw refuse(403, "你已经不在这个群里了");
  const sent = fields(body, { body: "" }, { attachment: NO_ATTACHMENT, batch: "" });
  const { batch } = sent;
  // An empty `batch` spreads to nothing, so the message has no such key at all. "self" has to
  // match the owner's key in `members`, or the summary finds no name.
  messages.push({ ...written(sent.body, sent.attachment), from: "self", ...(batch && { batch }) });
});

post("/api/a2a/groups/:gid/retry", ({ params, body }) => {
  const { messages } = groupOf(params.gid);
  const { id } = fields(body, { id: "" });
  // Both must hold. After one retry the status is "retried", so a second retry of the same id gets
  // the 404 and sends no double.
  const failed = messages.find((message) => message.id === id && message.status === "error");
  if (!failed) throw refuse(404, "没有要重发的消息");
  failed.status = "retried";
  // The failed message stays where it was. Its copy goes to the end with an id and time of its
  // own, which must come after the spread to win over the old ones.
  messages.push({ ...failed, id: messageId(), ts: stamp(), status: "sent" });
});

post("/api/a2a/groups/:gid/messages/:id/recall", ({ params }) =>
  recall(groupOf(params.gid).messages, params.id),
);
post("/api/a2a/groups/:gid/messages/:id/delete", ({ params }) =>
  discard(groupOf(params.gid).messages, params.id),
);
