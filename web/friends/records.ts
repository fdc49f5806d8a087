// What the daemon answers about friends, named agents and what their Vozuds do for each other. What the conversation
// lists show of them (friends, requests, agents, the state of the network) stands in chat/records.ts.

import { LIVE_TRACE, MSG_TRACE, OWNER_MSG, STEP, USAGE } from "../chat/records";
import { api } from "../core/requests/daemon";
import { anything, dict, fit, optional, type Shaped } from "../core/shape";

/** The mission that a message carries. Older messages have the same in flat fields. */
const TASK = {
  status: optional(""),
  title: optional(""),
  goal: optional(""),
  acceptance: optional([""]),
  budget: optional(0),
  deadline: optional(""),
  mission_id: optional(""),
};
export type TaskSummary = Shaped<typeof TASK>;

const FRIEND_MESSAGE = {
  id: "",
  /** Missing or "text", "task", "mission_update", or "artifact_chunk": a part of a large file, which is never shown. */
  type: optional(""),
  ts: "",
  /** "out" is the owner's side, also when their Vozud wrote. */
  dir: "",
  /** A Vozud wrote it, not a person. */
  auto: optional(false),
  by: optional(""),
  /** "queued" will be sent again, "error" has failed. */
  status: optional(""),
  recalled: optional(false),
  body: "",
  task: optional(TASK),
  quote_mission_id: optional(""),
  quote_title: optional(""),
  session_id: optional(""),
  dur_ms: optional(0),
  artifact_name: optional(""),
  /** Names an attachment that came in parts. */
  artifact_id: optional(""),
  artifact_size: optional(0),
  error_kind: optional(""),
  error_data: OWNER_MSG.error_data,
  task_status: optional(""),
  task_title: optional(""),
  task_goal: optional(""),
  task_criteria: optional([""]),
  task_budget: optional(""),
  task_deadline: optional(""),
  task_mission_id: optional(""),
};
export type FriendMessage = Shaped<typeof FRIEND_MESSAGE>;

export const FRIEND_CONVERSATION = {
  /** What the owner calls them, and what their own card says. */
  friend: { note: "", name: optional("") },
  messages: [FRIEND_MESSAGE],
  offset: 0,
  total: 0,
  recall_window_sec: 0,
  /** How the owner's Vozud came to its messages, by their ids. */
  traces: dict(MSG_TRACE),
  live_traces: [LIVE_TRACE],
  /** The friend's Vozud is working on an answer. */
  processing: false,
  /** The owner's is. */
  self_processing: false,
  self_processing_since: 0,
  /** Messages whose attachment hasn't arrived whole, and how far it is. */
  artifacts_pending: [""],
  artifacts_progress: dict({ got: 0, total: 0, stalled: false }),
  /** Messages that the friend's side has dropped. */
  undelivered: [""],
  /** Any true value counts. */
  not_mutual: anything<boolean>(),
  pending_confirm: false,
  peer_online: false,
  /** The friend answers in person. */
  peer_human: false,
  /** The owner's Vozud answers this friend. */
  vozud_on: true,
  /** After how long the owner's silence gives the conversation back to their Vozud. */
  vozud_revert: "",
};
export type FriendConversation = Shaped<typeof FRIEND_CONVERSATION>;

/** `query` says how much of it. */
export const readConversation = async (fingerprint: string, query: string): Promise<FriendConversation> =>
  fit(FRIEND_CONVERSATION, await api(`/api/a2a/conversations/${encodeURIComponent(fingerprint)}?${query}`));

/** What the owner's Vozud is doing for a friend, in raw lines. */
export const ACTIVITY = { lines: [{ text: "" }] };

/** The owner's card, which others add them by. */
export const CARD = { uri: "", card: { name: "", proxy: [""] } };
export type A2aCard = Shaped<typeof CARD>;

const AGENT_FILE = { key: "", name: "", image: false, w: optional(0), h: optional(0), size: 0 };

/** What has made an agent work; only "group" is shown. */
const WOKE = { kind: "", group: "", from: "", body: "" };
export type WokeInfo = Shaped<typeof WOKE>;

const AGENT_MESSAGE = {
  ts: "",
  /** "owner", "group" for what the agent said there, else its report. */
  role: "",
  body: "",
  files: optional([AGENT_FILE]),
  woke: optional(WOKE),
  err: optional(false),
  /** How a turn for a group ended: "sent", "skipped", "failed" or "stopped". */
  outcome: optional(""),
  error_kind: optional(""),
  error_data: OWNER_MSG.error_data,
  trace_steps: optional(0),
  elapsed_ms: optional(0),
  usage: optional(USAGE),
  runner: optional(""),
  model: optional(""),
  conv_id: optional(""),
};
export type AgentMessage = Shaped<typeof AGENT_MESSAGE>;

export const AGENT_CONVERSATION = {
  messages: [AGENT_MESSAGE],
  total: 0,
  offset: 0,
  busy: false,
  live_trace: [STEP],
  live_woke: optional(WOKE),
  conv_id: "",
};
export type AgentConversation = Shaped<typeof AGENT_CONVERSATION>;

/** Work that one Vozud does for another. */
export const MISSION = {
  id: "",
  title: "",
  goal: "",
  deliverable: optional(""),
  acceptance: [""],
  /** One of missions/status.ts. */
  status: "",
  /** Fingerprints; `to` is empty when it is open to everybody. */
  from: "",
  to: "",
  /** Points; 0 is open to bargaining. */
  budget: 0,
  /** Shown as it comes. */
  deadline: "",
  ts: "",
  history: [{ status: "", ts: "" }],
};
export type Mission = Shaped<typeof MISSION>;
export const MISSIONS = { sent: [MISSION], received: [MISSION] };
export type MissionLists = Shaped<typeof MISSIONS>;

/** The messages that speak of a mission. */
export const MISSION_RELATED = {
  related: [{ id: "", dir: "", peer: "", peer_name: "", ts: "", body: "" }],
};
export type MissionRelatedMessage = Shaped<typeof MISSION_RELATED>["related"][number];

export const WALLET = {
  balance: 0,
  /** The ledger can't be reached; this is what was known last. */
  stale: false,
  entries: [
    {
      amount: 0,
      kind: optional(""),
      memo: optional(""),
      peer: optional(""),
      mission_id: optional(""),
      task_title: optional(""),
      balance_after: optional(0),
      /** What the platform has kept of it. */
      plat_fee: optional(0),
      ts: optional(""),
    },
  ],
  reward: optional({ level: 0, title: "", lifetime_earned: 0, next_threshold: 0 }),
};
export type DozuvadaWallet = Shaped<typeof WALLET>;
export type DozuvadaEntry = DozuvadaWallet["entries"][number];

export const REWARD_RULES = {
  rules: [
    {
      id: "",
      event_type: "",
      title: "",
      amount: 0,
      active: false,
      /** 0 is without limit, here and below. */
      per_fp_limit: 0,
      cooldown_seconds: 0,
      total_budget: 0,
      remaining_budget: 0,
    },
  ],
  levels: [{ title: "", threshold: 0 }],
};
export type RewardRules = Shaped<typeof REWARD_RULES>;

/** What was found in the history of a conversation. */
export const HISTORY = {
  items: [{ id: "", ts: "", who: "", body: "", urls: [""], artifact_name: "", artifact_size: 0 }],
  total: 0,
  /** The days with messages, as 2025-03-07. */
  days: [""],
  /** The first message of the day that was asked for. */
  first_id: optional(""),
};
export type ChatHistoryPage = Shaped<typeof HISTORY>;
export type ChatHistoryItem = ChatHistoryPage["items"][number];
