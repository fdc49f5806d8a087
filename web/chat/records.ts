// What the daemon answers about conversations: the owner's own with their Vozud, and the lists of friends,
// groups, named agents and conversation segments that the chat page shows beside it.

import { anything, dict, optional, type Shaped } from "../core/shape";

/** Tokens that one model turn used. */
export const USAGE = {
  input_tokens: optional(0),
  output_tokens: optional(0),
  cache_read_tokens: optional(0),
  cache_create_tokens: optional(0),
  total_tokens: optional(0),
  non_cached_tokens: optional(0),
  all_tokens: optional(0),
  model: optional(""),
  available: optional(true),
  cost_usd: optional(0),
};
export type Usage = Shaped<typeof USAGE>;

/** One message of the owner's conversation. `dir` "in" is the owner, anything else the Vozud's side. */
export const OWNER_MSG = {
  ts: "",
  dir: "",
  /** Missing for a plain message; "system", "scene", "scene-run", "matter-card", "dm-remind" or "ob-guide". */
  kind: optional(""),
  body: "",
  images: optional([{ id: "", name: "", w: optional(0), h: optional(0) }]),
  files: optional([{ id: "", name: "", size: 0 }]),
  error_kind: optional(""),
  error_data: optional({
    available_grains: optional(0),
    available_cny: optional(0),
    estimated_cost_grains: optional(0),
    estimated_cost_cny: optional(0),
    overdraft_limit_grains: optional(0),
    overdraft_limit_cny: optional(0),
    host: optional(""),
    balance: optional(""),
    has_own_key: optional(false),
    detail: optional(""),
  }),
  mission_id: optional(""),
  title: optional(""),
  session_id: optional(""),
  dur_ms: optional(0),
  usage: optional(USAGE),
  runner: optional(""),
  model: optional(""),
  proactive: optional(false),
  /** Written by the fast path; with `handoff` the slow path goes on until `handoff_done`. */
  fast: optional(false),
  handoff: optional(false),
  handoff_done: optional(false),
  quick: optional([""]),
  /** Cards that other folders draw. */
  card: optional(anything()),
  dm_remind: optional(anything()),
  scene_id: optional(""),
  scene_quote: optional(""),
  scene_run: optional(anything()),
};
export type OwnerMsg = Shaped<typeof OWNER_MSG>;

const WAITING = { id: "", status: "" };

/** The owner's conversation as one read returns it: a window of messages and the turn that is running. */
export const MAIN_CHAT = {
  messages: [OWNER_MSG],
  offset: 0,
  total: 0,
  conv_id: "",
  current_conv_id: "",
  processing: false,
  processing_since: 0,
  /** Raw action lines: texts, or objects with a `text`. */
  processing_lines: [anything<string | { text: string }>()],
  processing_runner: "",
  processing_model: "",
  processing_image: false,
  streaming: false,
  streaming_text: "",
  streaming_since: "",
  queued_ts: [0],
  pending: [WAITING],
  app_pending: [WAITING],
  organization: optional({ id: "", name: "" }),
};
export type MainChatState = Shaped<typeof MAIN_CHAT>;

export const FRIEND = {
  fingerprint: "",
  /** What the owner calls them, and what their own card says. */
  note: "",
  name: "",
  online: false,
  peer_human: false,
  pending_confirm: false,
  /** Any true value counts. */
  not_mutual: anything<boolean>(),
  last_msg: "",
  last_at: "",
  added_at: "",
  last_recalled: false,
  last_dir: "",
  msg_count: 0,
  unread: 0,
  /** There is a document about them in the wiki. */
  has_doc: false,
  /** How the Vozud behaves towards them; "" is as towards everybody. */
  protocol: "",
};
export type Friend = Shaped<typeof FRIEND>;

export const GROUP = {
  gid: "",
  name: "",
  members: 0,
  unread: 0,
  last_ts: 0,
  last_body: "",
  last_artifact: "",
  last_recalled: false,
  last_recalled_mine: false,
  last_recalled_name: "",
  muted: false,
  left: false,
  left_reason: "",
  version: 0,
  applications: 0,
  /** The owner made it. */
  mine: false,
};
export type GroupSummary = Shaped<typeof GROUP>;

export const FRIENDS = {
  name: "",
  /** The owner's own. */
  fingerprint: "",
  friends: [FRIEND],
  requests_in: [{ id: "", name: "", from: "", note: "", at: "" }],
  vozud_unread: 0,
  unread_total: 0,
};
/** The chat page's data: the friends reply with the groups beside it. */
export type A2aData = Shaped<typeof FRIENDS> & { groups: GroupSummary[] };

export const GROUPS = { groups: [GROUP] };

export const A2A_STATUS = {
  enabled: false,
  name: "",
  vozud_name: "",
  pending_count: 0,
  /** The daemon made the name up. */
  name_placeholder: false,
  fingerprint: "",
  default_proxy: "",
};
export type A2aStatus = Shaped<typeof A2A_STATUS>;

export const AGENTS = {
  agents: [
    {
      name: "",
      persona: "",
      workdir: "",
      unread: 0,
      busy: false,
      last_ts: 0,
      last_role: "",
      last_body: "",
    },
  ],
};
export type NamedAgent = Shaped<typeof AGENTS>["agents"][number];

export const UNREAD = { total: 0, vozud: 0 };

/** A conversation segment: `vozud:<conv>`, or `ag:<hex name>:<conv>` of a named agent. */
export const SESSIONS = {
  sessions: [
    {
      id: "",
      agent: "",
      name: "",
      title: "",
      updated_at: "",
      unread: 0,
      busy: false,
      count: 0,
      current: false,
    },
  ],
  total: 0,
  unread_total: 0,
};
export type SessionRow = Shaped<typeof SESSIONS>["sessions"][number];

export const ORG_SESSIONS = {
  organizations: [{ id: "", name: "", preview: "", updated_at: "", unread: 0, busy: false, count: 0 }],
  unread_total: 0,
};
export type OrgSessionRow = Shaped<typeof ORG_SESSIONS>["organizations"][number];

/** The owner's conversations with their Vozud, newest first; one without messages isn't listed yet. */
export const CONVERSATIONS = {
  conversations: [{ id: "", title: "", current: false, unread: 0, updated_at: "", last: "" }],
};
export type VozudConversation = Shaped<typeof CONVERSATIONS>["conversations"][number];

/** Message contents that match a search, conversation by conversation. */
export const CHAT_HITS = {
  results: [{ peer: "", note: "", hit_count: 0, hits: [{ message_id: "", snippet: "", ts: "" }] }],
};
export type ChatHits = Shaped<typeof CHAT_HITS>["results"];

/** One step of an agent turn, as traces and live turns carry it. */
export const STEP = {
  kind: "",
  type: optional(""),
  text: "",
  tool: optional(""),
  err: optional(false),
  truncated: optional(false),
  final: optional(false),
  detail: optional(""),
  ms: optional(0),
  ts: optional(""),
};

/** How well the Vozud knows the owner, 0 to 100, in all and for each dimension of the wiki. */
export const SCORES = { total: 0, internal: 0, external: 0, dimensions: dict(0) };
export type Scores = Shaped<typeof SCORES>;

/** A finished turn in few words; its steps are read when the owner asks for them. */
export const MSG_TRACE = {
  steps: optional(0),
  elapsed_ms: optional(0),
  usage: optional(USAGE),
  runner: optional(""),
  model: optional(""),
  /** The named agent that spoke; empty for the Vozud. */
  voice: optional(""),
};
export type MsgTrace = Shaped<typeof MSG_TRACE>;

/** A running turn; of a long one the daemon sends the newest steps. */
export const LIVE_TRACE = { voice: "", steps: [STEP], since: optional("") };
export type LiveTrace = Shaped<typeof LIVE_TRACE>;

/** A turn of a named agent in its conversation. */
const AGENT_TURN = { ...MSG_TRACE, ts: "", conv_id: optional(""), trace_steps: optional(0) };
export type AgentTurn = Shaped<typeof AGENT_TURN>;

/** A background session of the Vozud: `S-<n>` works on a matter, `chat-<n>` answers in the owner's conversation. */
const SESSION_RECORD = {
  id: "",
  started_at: "",
  duration_ms: 0,
  runner: "",
  model: "",
  outcome: "",
  /** All tokens, and those not read from the cache. */
  tokens: 0,
  non_cached_tokens: 0,
  lines: [anything<string | { text: string }>()],
};
export type SessionRecord = Shaped<typeof SESSION_RECORD>;
export const SESSION_RECORDS = { sessions: [SESSION_RECORD] };

/** Everything about one background session. */
export const SESSION_TRACE = {
  id: "",
  started_at: "",
  /** It continued an earlier session. */
  resumed: false,
  /** Its end was never recorded. */
  partial: false,
  system_prompt: "",
  prompt: "",
  model: "",
  runner: "",
  steps: [
    { kind: "", text: "", tool: optional(""), err: optional(false), detail: optional(""), ms: optional(0) },
  ],
  end: optional({
    duration_ms: 0,
    usage: optional(USAGE),
    non_cached_tokens: optional(0),
    all_tokens: optional(0),
    error: "",
  }),
};
export type SessionTrace = Shaped<typeof SESSION_TRACE>;

/** Which program thinks for the owner, and with whose model. */
export const BRAIN = {
  builtin: false,
  active_runner: "",
  runner: "",
  active_product: "",
  hosts: [{ name: "", product: "", bundled: false }],
  model: "",
  brivora_model: "",
  brivora_model_default: "",
  intelligence_source: "",
};
export type BrainConfig = Shaped<typeof BRAIN>;
export const MODELS = { models: { chat_effective: "", default: "" } };
