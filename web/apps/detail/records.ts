// What the daemon says about one app: what it is, what it did, run by run, and how far it has read its sources.

import { anything, optional, type Shaped } from "../../core/shape";

/** Older records lack some of the rest. They are shown as they are, so nothing is put into them. */
const RUN_CONTEXT = {
  run_id: "",
  /** "running", "completed", "actions_failed", "stopped"; anything else has failed. */
  status: "",
  started_at: "",
  finished_at: optional(""),
  error: optional(""),
  flow: optional(""),
  /** What began it is the last of its parts between "·". */
  input: optional({ trigger: optional("") }),
  /** Whether what is new concerns this app, and what of it. */
  distill: optional({ relevant: optional(false), context: optional("") }),
  organize: optional({ writes: [{ path: "" }], wiki_commit: optional(anything()) }),
  actions: optional({ summary: optional(""), results: [""] }),
};
export type RunContext = Shaped<typeof RUN_CONTEXT>;

/** How far a workflow has read a source. Both are places in the source's lake; 0 is before its first event. */
const PROGRESS_ROW = { collector: "", lake_max: 0, last_seq: 0 };
export type ProgressRow = Shaped<typeof PROGRESS_ROW>;

const FLOW = {
  name: "",
  order: 0,
  /** "none": it began with what was new then, and not with all there was. */
  backfill: "",
  /** Only steps of the type "agent" have a stage and a prompt: "distill", "organize" or "act". */
  actions: [{ type: "", stage: "", prompt: "", run: "" }],
  progress: [PROGRESS_ROW],
};
export type Flow = Shaped<typeof FLOW>;
export type Step = Flow["actions"][number];

/** The run under way: what it took in, in how many batches, and how many of them are done. */
const BATCH_PROGRESS = { events: 0, total: 0, done: 0, stage: "", percent: optional(0) };
export type BatchProgress = Shaped<typeof BATCH_PROGRESS>;

export const APP_DETAIL = {
  config: {
    name: "",
    display_name: "",
    description: "",
    version: "",
    ui: optional({ title: "", data_schema: "" }),
    data_schema: optional(anything()),
  },
  /** Newest first. */
  runs: [RUN_CONTEXT],
  flows: [FLOW],
  subscriptions: [{ collector: "" }],
  ui: optional({ has_ui: false, data_updated_at: "" }),
  /** The owner has stopped it: it doesn't run by itself. */
  paused: false,
  running: false,
  running_since: "",
  processing: optional(BATCH_PROGRESS),
  /** It opens in place of the panel. */
  home: false,
  logo: "",
  published: false,
  from_market: false,
  /** 0 is no limit. */
  daily_token_limit: 0,
  today_tokens: 0,
};
export type AppDetail = Shaped<typeof APP_DETAIL>;

export const UNINSTALL_PLAN = {
  display_name: "",
  delete_items: [""],
  /** Sources that only this app reads. */
  delete_collectors: [""],
  keep_collectors: [""],
  market_entry_kept: false,
};
export type UninstallPlan = Shaped<typeof UNINSTALL_PLAN>;
