// The inner state of the engine that carries out the matters, for those who look into it.

import { anything, dict, fit, optional, type Shaped } from "../../core/shape";

const RUN = {
  id: "",
  runner: "",
  unconstrained: false,
  started: "",
  duration_ms: 0,
  tokens: 0,
  non_cached_tokens: optional(0),
  what: "",
  error: "",
};
export type Run = Shaped<typeof RUN>;

const MATTER = {
  id: "",
  title: "",
  kind: "",
  status: "",
  updated_at: "",
  queue_reason: "",
  error: "",
  goal: "",
  anchor: "",
  checkpoint: "",
  next: "",
  result: "",
  acceptance: [""],
  deps: [""],
  waits: [{ id: "", kind: "", gate: false, required: false, satisfied: false, note: "" }],
  actions: [{ id: "", kind: "", status: "", summary: "", last_error: "" }],
  evidence: [{ verified: false, ref: "", text: "", check: "" }],
  tokens: 0,
  non_cached_tokens: 0,
  non_cached_unknown: false,
  duration_ms: 0,
  sessions: [RUN],
};
export type EngineMatter = Shaped<typeof MATTER>;

const DUTY_RUN = {
  at: "",
  outcome: "",
  since: "",
  reason: "",
  reregistered: 0,
  batch: "",
  reregister_note: "",
  matter_ids: [""],
  budget: "",
};
export type DutyRun = Shaped<typeof DUTY_RUN>;

const DUTY = {
  name: "",
  title: "",
  trigger: "",
  last_check: "",
  last_fired: "",
  next_due: "",
  last_outcome: "",
  skips: 0,
  skip_reason: "",
  notice: "",
  summary: "",
  matter_id: "",
  tokens: 0,
  non_cached_tokens: 0,
  error: "",
  principles: [""],
  takes_since: false,
  /** How far its input has been seen, finer than a field for a time can show. */
  input_mark: "",
  manual_run: optional(DUTY_RUN),
};
export type Duty = Shaped<typeof DUTY>;

const GUARD = {
  /** Why the work in the background stands still until the owner has acted. */
  block: optional({ cause: "", since: "", confirmed: false, next_trial: "", trials: 0, raw: "" }),
  trial_due: false,
  trial_due_why: "",
  plan: { strict: false, strict_why: "", runner: "", measured: false, peak: 0, reserve: 0 },
  running_usage: optional(0),
  running_usage_why: "",
  gate: "",
  caps: [{ kind: "", used: 0, cap: 0 }],
  overshoots: [
    { at: "", matter: "", session: "", runner: "", tokens: 0, used_after: 0, cap: 0, cap_kind: "" },
  ],
  block_history: [{ cause: "", since: "", cleared: "", cleared_by: "", matter: "", trials: 0 }],
};

/** The interface that judges whether things belong together and whether they are done. */
const JEV = {
  state: "",
  state_zh: "",
  proxy: { server: "", checked_at: "", proxy: "" },
  fingerprint: "",
  key_location: "",
  today: { calls: 0, ok: 0, failed: 0, elapsed_ms: 0, input_tokens: 0, output_tokens: 0 },
  pending_retries: 0,
  thresholds: {
    relate_deliver_at: optional(0),
    verify_pass_at: optional(0),
    verify_reject_at: optional(0),
    verify_rule: "",
  },
  usable: false,
  unusable_why: "",
  last_ok_at: "",
  last_error: "",
  last_error_at: "",
  last_skip: "",
  last_skip_at: "",
  retries: [
    {
      kind: "",
      ref: "",
      status: "",
      attempts: 0,
      next_at: "",
      reason: "",
      outcome: "",
      created_at: "",
      updated_at: "",
    },
  ],
  recent_calls: [
    {
      at: "",
      point: "",
      ref: "",
      ok: false,
      kind: "",
      elapsed_ms: 0,
      questions: 0,
      usage: optional(anything()),
      error: "",
    },
  ],
};

export const DEBUG_SNAPSHOT = {
  now: "",
  engine_on: true,
  engine: "",
  /** "mock" only pretends to work. */
  runner: "",
  constrained: false,
  max_parallel: 0,
  reserve: 0,
  auto_used: 0,
  auto_quota: 0,
  daily_cap: 0,
  epoch: 0,
  frozen: false,
  gaps: [""],
  guard: GUARD,
  jev: optional(JEV),
  duties: [DUTY],
  matters: [MATTER],
  questions: [
    {
      id: "",
      matter_id: "",
      kind: "",
      role: "",
      title: "",
      status: "",
      answer: "",
      answer_how: "",
      note: "",
      options: [""],
      expires_at: "",
    },
  ],
  events: [
    {
      id: "",
      at: "",
      ts: "",
      source: "",
      summary: "",
      status: "",
      deliveries: [{ matter_id: "", wake: false, reason: "" }],
      route: optional({ rule: "", conclusion: "", principles: [""], jev: "" }),
    },
  ],
  wiki_patches: [{ id: "", ts: "", state: "", path: "", matter_id: "", sources: [""], reason: "" }],
  commitments: [{ id: "", what: "", to: "", due: "", source: "", status: "" }],
  memory: [{ id: "", type: "", text: "", source: "", owner_said: false }],
};
export type DebugSnapshot = Shaped<typeof DEBUG_SNAPSHOT>;

/** How often the owner was disturbed today. */
export const ASKS_DAY = {
  day: "",
  tz: "",
  tz_note: "",
  rounds: 0,
  questions: 0,
  repeats: 0,
  important: 0,
  consults: 0,
  categories: [{ label: "", category: "", rounds: 0, questions: 0, repeats: 0 }],
  items: [
    {
      at: "",
      category: "",
      category_label: "",
      matter_id: "",
      matter_title: "",
      matter_deleted: false,
      title: "",
      reason: "",
      questions: 0,
      repeat: false,
      repeat_n: 0,
      channels: [""],
    },
  ],
  consult_items: [{ at: "", title: "" }],
};
export type AsksDay = Shaped<typeof ASKS_DAY>;

const TOKENS = { calls: 0, input: 0, output: 0, cache_read: 0 };
export type Tokens = Shaped<typeof TOKENS>;

/** What each matter has used, as the panel counts it and as the engine does. */
export const FLOW_USAGE = {
  off: false,
  since: "",
  until: "",
  matters: [
    {
      matter: "",
      panel: "",
      title: "",
      rounds: 0,
      ...TOKENS,
      jev: { calls: 0 },
      from: "",
      mismatch: false,
      kernel: dict(0),
    },
  ],
  rounds: 0,
  total: TOKENS,
  mismatches: 0,
  chat: TOKENS,
  jev_unattributed: TOKENS,
  jev_unattributed_refs: [""],
};
export type FlowUsage = Shaped<typeof FLOW_USAGE>;

/** What running a duty by hand has brought, for the owner to read. */
export const dutyResult = (reply: unknown): DutyRun => fit(DUTY_RUN, reply);

/** The day is counted where the page is read: the daemon's own clock may stand elsewhere. */
export function mdAsksURL(): string {
  const zone = encodeURIComponent(Intl.DateTimeFormat().resolvedOptions().timeZone ?? "");
  return `/api/matters/asks?tz=${zone}&tzoff=${-new Date().getTimezoneOffset()}`;
}
