// What the daemon answers about matters: the work that the Vozud carries on by itself.

import { STEP } from "../chat/records";
import { anything, optional, type Shaped } from "../core/shape";

const ROW = {
  id: "",
  title: "",
  /** "parent", "candidate", "paused", "wait_confirm", "running", "wait_external", "failed", "cancelled"; else it is queued. */
  status: "",
  /** "you", "doing" or "done". */
  group: "",
  /** Where it stands, in the Vozud's own sentence. */
  line: "",
  updated_at: "",
  /** To be placed below another matter. */
  unplaced: optional(false),
  candidate: optional(false),
  /** Comes with the panel. */
  system: optional(false),
  origin: optional(""),
  origin_label: optional(""),
};

const MATTER_ROW = {
  ...ROW,
  /** How many of its kids wait for the owner, and how many are to be placed. */
  kid_you: optional(0),
  unplaced_n: optional(0),
  kids: optional([ROW]),
};
export type MatterRow = Shaped<typeof MATTER_ROW>;

/** Matters that look as if they belonged together. */
const GROUP_PROPOSAL = { id: "", title: "", items: [""], origin: optional("") };
export type MatterGroupProposal = Shaped<typeof GROUP_PROPOSAL>;

export const MATTER_LIST = {
  you: [MATTER_ROW],
  doing: [MATTER_ROW],
  done: [MATTER_ROW],
  groups: [GROUP_PROPOSAL],
};
export type MatterList = Shaped<typeof MATTER_LIST>;

/** How the verdict on a criterion came about; `kind` is "owner", "program", "relay", "unknown" or "migration". */
const PROOF_NOTE = { source: "", text: "", kind: "", at: "" };
export type ProofNote = Shaped<typeof PROOF_NOTE>;

const PROOF = {
  text: "",
  ok: false,
  proof: "",
  at: "",
  /** "met", "unmet" or "unsure"; older daemons send none. */
  state: "",
  notes: [PROOF_NOTE],
};
export type AcceptanceProof = Shaped<typeof PROOF>;

const TIMELINE_STEP = { kind: "", text: "", full: "", at: "", session: "", href: "" };
export type TimelineStep = Shaped<typeof TIMELINE_STEP>;

/** A change that has reached the matter. */
const INBOX_LINE = {
  event_id: "",
  source: "",
  text: "",
  full: "",
  at: "",
  woke: false,
  session: "",
  reason: "",
};
export type InboxLine = Shaped<typeof INBOX_LINE>;

const BIRTH = {
  why: "",
  sources: [{ who: "", where: "", at: "", text: "", cut: 0, files: [""] }],
  by: "",
  at: "",
  session: "",
  checks: [{ name: "", result: "", bad: false, detail: "" }],
  review: optional({ verdict: "", why: "", at: "", session: "", anchor: "", searched: [""] }),
};
export type Birth = Shaped<typeof BIRTH>;

export const MATTER = {
  ...MATTER_ROW,
  parent_id: "",
  parent_title: "",
  can_confirm: false,
  can_reject: false,
  can_change: false,
  paused: false,
  question_id: "",
  ask: "",
  goal: "",
  acceptance: [""],
  acceptance_proof: [PROOF],
  timeline: [TIMELINE_STEP],
  inbox: { lines: [INBOX_LINE], total: 0, woke: 0 },
  birth: optional(BIRTH),
  birth_path: "",
  anchor: "",
  live_session: "",
};
export type Matter = Shaped<typeof MATTER>;

const MATTER_FILE = { name: "", url: "", size: 0 };
export const MATTER_FILES = { title: "", groups: [{ key: "", label: "", files: [MATTER_FILE] }] };
export type MatterFiles = Shaped<typeof MATTER_FILES>;
export const MATTER_FOLDERS = { matters: [{ id: "", title: "", count: 0 }] };

/** What the Vozud asks the owner: to say something, to choose, or to release an action. */
const ASK = {
  id: "",
  status: "",
  /** "say", "choose" or "approve". */
  reply: "",
  say: "",
  title: "",
  to: "",
  to_label: "",
  channel: "",
  /** What will go out, word for word. */
  body: "",
  detail: "",
  at: "",
  source: { label: "", url: "", matter_id: "", matter_title: "" },
  matter_id: "",
  files: [anything()],
  quick: [""],
  options: [anything()],
  because: "",
  /** The kind of action, for a rule about it. */
  cell: "",
  pending_id: "",
  /** Releasing lets the Vozud send by itself; the panel can't. */
  grant: false,
};
export type Ask = Shaped<typeof ASK>;
export const ASKS = { items: [ASK] };

/** The run that works on a matter, from its step `from` on. */
export const LIVE = {
  session: "",
  running: false,
  done: false,
  more: false,
  from: 0,
  steps: [STEP],
  total: 0,
  runner: "",
  model: "",
  error: "",
};
export type Live = Shaped<typeof LIVE>;

/** A script that goes on in the background. */
const WATCH = {
  id: "",
  name: "",
  status: "",
  retrying: false,
  since: "",
  last_line: "",
  last_at: "",
};
export type Watch = Shaped<typeof WATCH>;
export const WATCHES = { watches: [WATCH] };
export const WATCH_LOG = { ...WATCH, lines: [{ at: "", kind: "", text: "" }], path: "", cmd: "", source: "" };
export type WatchLog = Shaped<typeof WATCH_LOG>;
