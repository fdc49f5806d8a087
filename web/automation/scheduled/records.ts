// What the daemon tells of scheduled tasks and their runs. It keeps them, runs them and words their schedules; the panel
// computes none.

import { anything, optional, type Shaped } from "../../core/shape";

/** One line of a task's record; the daemon merges runs in a row that did nothing. */
const CRON_RUN = {
  run_id: "",
  started: "",
  /** Of a merged line: when its latest run began. */
  last_at: "",
  /** How many runs it stands for. */
  count: 1,
  /** "schedule", "manual", "catchup" or "retry". */
  trigger: "",
  /** "ok", "failed", "timeout", "interrupted" or "skipped". */
  status: "",
  /** There was nothing to do. */
  idle: false,
  /** A command had decided first, whether the Vozud was needed. */
  check: false,
  called_agent: false,
  summary: "",
  error: "",
  duration_ms: 0,
};
export type CronRun = Shaped<typeof CRON_RUN>;

/** One of three: an interval with an optional part of the day, a cron expression, or one time. */
const CRON_SCHEDULE = {
  every: optional(""),
  window: optional(""),
  cron: optional(""),
  at: optional(""),
};
export type CronSchedule = Shaped<typeof CRON_SCHEDULE>;

export const CRON_TASK = {
  id: "",
  name: "",
  prompt: "",
  /** "every" is an interval, "at" one time. */
  kind: "",
  describe: "",
  schedule: CRON_SCHEDULE,
  skills: [""],
  missing_skills: [""],
  enabled: false,
  /** What came of the last run goes into the next one. */
  memory: optional(true),
  notify: optional(""),
  timeout: "",
  trigger: { command: "" },
  has_trigger: false,
  /** It runs so often that calling the Vozud each time is dear. */
  needs_trigger: false,
  running: false,
  running_since: "",
  last_skip: optional(CRON_RUN),
  queued: false,
  next_run: "",
  per_day: 0,
  today: { checks: 0, agent: 0, output: 0, failed: 0 },
  last_run: optional(CRON_RUN),
  fail_streak: 0,
  backoff_until: "",
  retry_at: "",
  retry_trigger: "",
  run_count: 0,
};
export type CronTask = Shaped<typeof CRON_TASK>;

export const CRON_TASKS = {
  tasks: [CRON_TASK],
  summary: { total: 0, running: 0, today_checks: 0, today_agent: 0, today_output: 0 },
  /** Empty for the host's own choice. */
  model: "",
};
export type CronTaskList = Shaped<typeof CRON_TASKS>;

export const CRON_TASK_REPLY = { task: CRON_TASK };
export const CRON_RUNS = { runs: [CRON_RUN] };

export const CRON_RUN_DETAIL = {
  run: { ...CRON_RUN, usage: { available: false, in: 0, out: 0, model: "" } },
  /** Markdown. */
  output: "",
  /** Old records have none. */
  trace: optional([{ kind: "", text: "", time: "", tool: "", error: anything<boolean | string>() }]),
};
export type CronRunDetail = Shaped<typeof CRON_RUN_DETAIL>;

export const CRON_PREVIEW = { ok: false, error: "", describe: "", upcoming: [""], per_day: 0 };
export type CronPreview = Shaped<typeof CRON_PREVIEW>;

export const TRIGGER_TEST = {
  /** "has_work" or "nothing"; anything else went wrong. */
  verdict: "",
  exit: 0,
  error: "",
  output: "",
  stderr: "",
  ms: 0,
};
export type TriggerTest = Shaped<typeof TRIGGER_TEST>;

export const CRON_SKILLS = { skills: [""] };
