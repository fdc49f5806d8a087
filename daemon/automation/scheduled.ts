// What the Vozud does by the clock. Tasks become due by the daemon's own, run for a while and leave a line in their record.
//
// Tests play
//   cron.task   {id, …}   a task is as they say from now on

import type {
  CronRun,
  CronRunDetail,
  CronSchedule,
  CronTask,
  CronTaskList,
  TriggerTest,
} from "../../web/automation/scheduled/records";
import { runs as castRuns, many, scheduled } from "../cast";
import { after, now, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, get, post, put, refuse, remove } from "../http";
import { Job } from "../jobs";
import { known, newId } from "../lists";
import { perDay, planOf, previewOf, upcoming } from "./schedule";

/**
 * How long a run takes unless begin is told otherwise.
 */
const RUN_MS = 25_000;
/**
 * Only due heeds this; a run started by hand doesn't wait for a slot.
 */
const SLOTS = 2;
/**
 * add cuts a task's record to this length, and the list of runs uses it as its default limit.
 */
const KEPT = 200;
/** Above so many runs a day a task without a trigger command is dear. */
const OFTEN = 24;
/**
 * A fixed list; told reports those of a task's skills that aren't in it as missing.
 */
const INSTALLED = ["wechat-export", "wechat-send", "quazel", "ticktick", "ledger-book"];

/**
 * Timers and jobs hold on to the object itself, so a task is changed in place and never swapped
 * for a copy.
 */
interface Stored {
  readonly id: string;
  name: string;
  prompt: string;
  schedule: CronSchedule;
  skills: string[];
  timeout: string;
  notify: string;
  memory: boolean;
  trigger: { command: string };
  enabled: boolean;
  /** What comes of its runs. */
  outcome: "output" | "idle" | "fails";
  /**
   * The summary of a run that has output, or the error of one that fails; idle runs don't use it.
   */
  result: string;
  /** What the Vozud writes about a run. */
  report?: string;
  /**
   * Newest first; due, add and told all look at the front for the latest.
   */
  runs: CronRun[];
  /**
   * Stays after the run has ended, so ask `running` and not whether there is a job.
   */
  job?: Job;
  /**
   * Came due while the slots were taken, and begins when another run ends.
   */
  queued: boolean;
  /** Calls off what is planned next. */
  callOff: () => void;
  /**
   * An ISO time, or empty when the task is off or has no time left.
   */
  next: string;
}

/**
 * The order of insertion is the order of the list, and also that in which queued tasks are picked.
 */
const tasks = new Map<string, Stored>();

/**
 * A good run by the clock, with a new id and the present time; whatever `run` names replaces
 * these.
 */
const line = (run: Partial<CronRun>): CronRun => ({
  run_id: newId("run"),
  started: stamp(),
  last_at: "",
  count: 1,
  trigger: "schedule",
  status: "ok",
  idle: false,
  check: false,
  called_agent: true,
  summary: "",
  error: "",
  duration_ms: 48_000,
  ...run,
});

/** Plans when a task is due next. */
function plan(task: Stored): void {
  // Calling off the old timer first means a task has one at most, so plan can follow any change to
  // a task.
  task.callOff();
  task.next = "";
  // A task that is off, or whose single date has passed, gets no timer and keeps an empty `next`.
  const [next] = task.enabled ? upcoming(planOf(task.schedule), now(), 1) : [];
  if (!next) return;
  task.next = next.toISOString();
  // Timers can't be set further ahead than this.
  const wait = Math.min(next.getTime() - now(), 2 ** 31 - 1);
  // A capped wait, about 24.8 days, wakes before the time has come; then nothing runs and the rest
  // is planned anew. Planning starts from now, so several times missed in a row lead to one run
  // and aren't made up for.
  task.callOff = after(wait, () => {
    if (now() >= next.getTime()) due(task, "schedule");
    plan(task);
  });
}

const running = () => [...tasks.values()].filter(({ job }) => job?.running).length;

/**
 * A time that comes while the task still runs is noted as skipped; otherwise the task begins, or
 * queues when the slots are taken.
 */
function due(task: Stored, trigger: string): void {
  if (task.job?.running) {
    // Skips in a row share one line: three of them leave a count of 3, with last_at on the latest.
    const [skip] = task.runs;
    if (skip?.status === "skipped") Object.assign(skip, { count: skip.count + 1, last_at: stamp() });
    else
      task.runs.unshift(
        line({ status: "skipped", trigger, summary: "上一次还没跑完", called_agent: false, duration_ms: 0 }),
      );
    return;
  }
  // A flag and not a list, so a task that comes due again while it waits still runs once.
  task.queued = running() >= SLOTS;
  if (!task.queued) begin(task, trigger);
}

function begin(task: Stored, trigger: string, ms = RUN_MS): void {
  // Must be cleared here, or the search at the end of a run would find this task again.
  task.queued = false;
  const started = stamp();
  // Read at the start, so a change made during the run counts from the next one.
  const { outcome, result } = task;
  const check = task.trigger.command !== "";
  // The line is written when the job ends. An idle run with a trigger command never reached the
  // agent, as the command had found nothing; without one the agent itself had to look, hence
  // `called_agent: !check`.
  task.job = new Job(ms, () => {
    const took = { started, trigger, check, duration_ms: ms };
    if (outcome === "fails") add(task, line({ ...took, status: "failed", error: result }));
    else if (outcome === "idle")
      add(task, line({ ...took, idle: true, called_agent: !check, summary: "无事可做" }));
    else add(task, line({ ...took, summary: result }));
    // The end of a run frees a slot, which goes to the first queued task in the map's order, not
    // to the one that has waited longest. "schedule" holds for it because only due queues, and it
    // is called by the timer.
    const waiting = [...tasks.values()].find(({ queued }) => queued);
    if (waiting) begin(waiting, "schedule");
  });
}

/**
 * Idle checks in a row are folded into the newest line: `started` stays at the first, last_at
 * moves on and the count grows. Any other line between them starts a new one, so a quiet day of 26
 * checks takes up one place of the 200 and not 26.
 */
function add(task: Stored, run: CronRun): void {
  const [latest] = task.runs;
  const quiet = run.idle && run.check && latest?.idle && latest.check;
  if (quiet) Object.assign(latest, { count: latest.count + 1, last_at: run.started });
  else task.runs = [run, ...task.runs].slice(0, KEPT);
}

/**
 * The task as the page sees it. What can be derived is worked out anew on each call from the
 * schedule, the record and the job, so nothing has to be kept in step.
 */
function told(task: Stored): CronTask {
  const {
    id,
    name,
    prompt,
    schedule,
    skills,
    enabled,
    memory,
    notify,
    timeout,
    trigger,
    runs,
    job,
    queued,
    next,
  } = task;
  const { kind, describe } = planOf(schedule);
  const per_day = perDay(planOf(schedule), now());
  // A folded line counts for the day of its latest check, so one begun yesterday and still growing
  // is today's.
  const isToday = ({ started, last_at }: CronRun) =>
    new Date(last_at || started).toDateString() === new Date(now()).toDateString();
  const today = runs.filter(isToday);
  // Adds up the counts, since one line can stand for many checks.
  const sum = (of: readonly CronRun[]) => of.reduce((total, { count }) => total + count, 0);
  // The index of the first line that didn't fail is the number of failures before it: failed,
  // failed, ok gives 2. Skips are taken out first so that they don't break a streak. -1 means that
  // nothing but failures is left, or nothing at all, and then the failed lines are counted below.
  const failures = runs
    .filter(({ status }) => status !== "skipped")
    .findIndex(({ status }) => status !== "failed");
  // Every 5 minutes is 288 runs a day, far above 24, so such a task needs a trigger unless it has
  // a command.
  const has_trigger = trigger.command !== "";
  return {
    ...{
      id,
      name,
      prompt,
      kind,
      describe,
      schedule,
      skills,
      enabled,
      memory,
      notify,
      timeout,
      trigger,
      queued,
    },
    missing_skills: skills.filter((skill) => !INSTALLED.includes(skill)),
    has_trigger,
    needs_trigger: !has_trigger && per_day >= OFTEN,
    running: !!job?.running,
    running_since: job?.running ? new Date(job.since).toISOString() : "",
    last_skip: runs.find(({ status }) => status === "skipped"),
    next_run: next,
    per_day,
    today: {
      checks: sum(today),
      agent: sum(today.filter(({ called_agent }) => called_agent)),
      output: today.filter(({ status, idle }) => status === "ok" && !idle).length,
      failed: today.filter(({ status }) => status === "failed").length,
    },
    last_run: runs[0],
    fail_streak: failures < 0 ? runs.filter(({ status }) => status === "failed").length : failures,
    backoff_until: "",
    retry_at: "",
    retry_trigger: "",
    run_count: sum(runs),
  };
}

/**
 * Defaults for samples and for what the owner sends. Samples share these very objects, so a task's
 * skills or trigger must be replaced and not altered in place.
 */
const PLAIN = {
  skills: [] as string[],
  timeout: "",
  notify: "on_output",
  memory: true,
  trigger: { command: "" },
};

function keep(task: Omit<Stored, "callOff" | "next" | "queued">): Stored {
  // callOff has to exist from the start, because plan calls it before anything else.
  const stored: Stored = { ...task, callOff: () => {}, next: "", queued: false };
  tasks.set(task.id, stored);
  plan(stored);
  return stored;
}

/**
 * Runs are passed separately, and whatever PLAIN has a default for may be left out.
 */
type Sample = Omit<Parameters<typeof keep>[0], "runs" | keyof typeof PLAIN> & Partial<typeof PLAIN>;

/** A task, and what came of it the last times that its schedule came round, the newest first. */
function sample(task: Sample, ...runs: readonly Partial<CronRun>[]): Stored {
  const { on } = planOf(task.schedule);
  const today = new Date(now());
  const times: string[] = [];
  // A line with a count of 5 needs five times, so the trails sample below asks for 5 + 1 = 6.
  const wanted = runs.reduce((sum, { count = 1 }) => sum + count, 0);
  // Goes back a day at a time until there are enough, so a sample with runs needs a schedule that
  // has come round before.
  for (let ago = 0; times.length < wanted; ago++) {
    const day = new Date(today.getFullYear(), today.getMonth(), today.getDate() - ago);
    // A day's times ascend; reversed, they carry on the order of newest first. Those later today
    // are left out.
    for (const time of on(day).reverse()) if (time <= today) times.push(time.toISOString());
  }
  const dated = runs.map((run) => {
    // Each run takes its share from the front: the first is its latest time and the last its
    // earliest. Five half-hourly checks up to 21:30 get `started` 19:30 and last_at 21:30; a
    // single run gets no last_at.
    const [last = "", ...earlier] = times.splice(0, run.count ?? 1);
    return line({ started: earlier.at(-1) ?? last, last_at: earlier.length > 0 ? last : "", ...run });
  });
  return keep({ ...PLAIN, ...task, runs: dated });
}

/**
 * Used for the newest record and again as `result`, so later runs fail in the same way.
 */
const BILLS_FAILED =
  "燃气公司的网页要重新登录\nError: 401 Unauthorized\n    at signIn (/home/acheng/.quazel/skills/ledger-book/scripts/gas.mjs:88:15)\n    at async readBill (/home/acheng/.quazel/skills/ledger-book/scripts/gas.mjs:31:5)\n    at async main (/home/acheng/.quazel/skills/ledger-book/scripts/all.mjs:12:3)";

// The newest run takes its id from the cast, so that it can be referred to from elsewhere; the
// others get new ones.
sample(
  {
    ...scheduled.bills,
    enabled: true,
    outcome: "fails",
    prompt:
      "每天晚上把水、电、燃气和宽带的账单读一遍，记进账本。\n要登录的网页停下来告诉我，不要自己试密码。",
    schedule: { cron: "40 21 * * *" },
    skills: ["ledger-book"],
    result: BILLS_FAILED,
  },
  { run_id: castRuns.bills.id, status: "failed", error: BILLS_FAILED },
  { summary: "记了 3 笔，合计 399.15 元" },
  { trigger: "retry", summary: "记了 2 笔，合计 213.75 元" },
);
// `report` becomes the body of the output in the details of a run.
sample(
  {
    ...scheduled.brief,
    enabled: true,
    outcome: "output",
    prompt: "把今天的日程、天气和没回的消息理成一页，八点前放到聊天里。",
    schedule: { cron: "0 8 * * *" },
    skills: ["quazel"],
    result: "今天三件事：方案评审、取快递、给妈妈打电话",
    report:
      "| 时间 | 事 | 要带的 |\n| --- | --- | --- |\n| 10:00 | 方案评审，第 4 页的数据还没核对 | 电脑、转接头 |\n| 17:30 | 取快递，柜子晚上八点清 | 取件码在短信里 |\n| 晚饭后 | 给妈妈打电话 | — |\n\n**没回的消息** 两条：\n\n- 陈屿问周日几个人\n- 周老师催回执\n\n下午四点以后有雨，记得带伞。",
  },
  { summary: "今天三件事：方案评审、取快递、给妈妈打电话" },
  { summary: "今天两件事：体检、看展" },
);
/**
 * Kept in a variable because it is set running below.
 */
const week = sample(
  {
    ...scheduled.week,
    enabled: true,
    outcome: "output",
    prompt: "每周日晚上回顾这一周：做完了什么，答应过谁什么，下周要留意什么。",
    schedule: { cron: "0 20 * * 0" },
    result: "这周做完 9 件，答应过的 2 件还开着",
  },
  { summary: "这周做完 11 件，答应过的 1 件还开着" },
);
// 26 checks a day are above OFTEN, but the command keeps needs_trigger false. trail-radar isn't in
// INSTALLED and so shows as missing.
sample(
  {
    ...scheduled.trails,
    enabled: true,
    outcome: "idle",
    prompt: "周五下午看看周末的天气和路况，适合出门就给两条路线。",
    schedule: { every: "30m", window: "09:00-22:00" },
    skills: ["trail-radar", "wechat-send"],
    trigger: { command: 'python "%QUAZEL_SKILLS_ROOT%/trail-radar/changed.py"' },
    result: "",
  },
  { count: 5, idle: true, check: true, called_agent: false, duration_ms: 900 },
  { check: true, summary: "周六有雨，改到周日：白云岭，来回四小时" },
);
// Off, so it has no next time, though its record is still dated by the schedule.
sample(
  {
    ...scheduled.rent,
    enabled: false,
    outcome: "output",
    prompt: "月底对一遍房租和押金，有出入就告诉我。",
    schedule: { cron: "0 18 28 * *" },
    result: "房租对上了，押金少退 200 元",
  },
  { status: "interrupted", error: "电脑睡着了" },
);
// Every 5 minutes without a command, so this is the sample for which needs_trigger is true. Its
// record starts empty.
sample({
  ...scheduled.sleep,
  enabled: true,
  outcome: "idle",
  prompt: "我十一点半还在电脑前，就提醒我一次。",
  schedule: { every: "5m" },
  result: "",
});
// Runs for 15 minutes from the start and takes one of the two slots meanwhile.
begin(week, "manual", 900_000);

if (many()) {
  for (let i = 0; i < 60; i++) {
    const name = `第 ${i + 1} 件到点的事`;
    const runs = Array.from({ length: KEPT }, (_, n) => ({ summary: `第 ${KEPT - n} 次` }));
    const schedule = { cron: `${i} 7 * * *` };
    // Every fifth is off, which leaves 48 of the 60 planned, a minute apart from 7:01.
    const enabled = i % 5 > 0;
    sample(
      { id: `many-${i}`, name, prompt: name, enabled, outcome: "output", result: name, schedule },
      ...runs,
    );
  }
}

// Timers and jobs are stopped before the map is emptied; after that nothing would lead to them any
// more, and they would go on for tasks that are gone.
onBlank(() => {
  for (const { callOff, job } of tasks.values()) {
    callOff();
    job?.stop();
  }
  tasks.clear();
});
// Any field may change, the schedule and `enabled` among them, so the task is always planned
// again.
onPlay("cron.task", ({ id, ...changed }: { id: string } & Partial<Stored>) => {
  plan(Object.assign(taskOf(id), changed));
});

/**
 * The task must have at least one run.
 */
export const lastRunOf = (id: string): string => taskOf(id).runs[0]!.started;

const taskOf = (id: string): Stored => known(tasks.get(id), "没有这个定时任务");

// The totals are added up from the tasks as told, so they agree with the rows.
get("/api/cron/tasks", (): CronTaskList => {
  const all = [...tasks.values()].map(told);
  const sum = (of: keyof CronTask["today"]) => all.reduce((total, { today }) => total + today[of], 0);
  const summary = {
    total: all.length,
    running: running(),
    today_checks: sum("checks"),
    today_agent: sum("agent"),
    today_output: sum("output"),
  };
  return { tasks: all, summary, model: "" };
});

const SAVED = { name: "", prompt: "", schedule: {} };

/** What the owner has written; the daemon keeps nothing that it can't do. */
function written(body: unknown) {
  // Checked in full before the callers touch a task, so a refused body changes nothing.
  const { name, prompt, schedule, skills, timeout, notify, memory, trigger } = fields(body, SAVED, PLAIN);
  if (!name.trim()) throw refuse(400, "给它起个名字");
  if (!prompt.trim()) throw refuse(400, "还没写做什么");
  try {
    // Called only to see whether it throws. plan and told read the schedule later without a catch,
    // so one that can't be read must not get in.
    planOf(schedule);
  } catch (failure) {
    throw refuse(400, (failure as Error).message);
  }
  return { name: name.trim(), prompt: prompt.trim(), schedule, skills, timeout, notify, memory, trigger };
}

post("/api/cron/tasks", ({ body }) => {
  const task = written(body);
  const result = `按你说的做了：${task.name}`;
  return {
    task: told(keep({ ...task, id: newId("s"), enabled: true, outcome: "output", result, runs: [] })),
  };
});
get("/api/cron/tasks/:id", ({ params }) => ({ task: told(taskOf(params.id)) }));
// The record and the outcome stay; only the owner's fields are replaced. The timer still follows
// the old schedule until plan is called.
put("/api/cron/tasks/:id", ({ params, body }) => {
  const task = Object.assign(taskOf(params.id), written(body));
  plan(task);
  return { task: told(task) };
});
// The timer and the job go first, since both hold the task and would carry on after it has left
// the map.
remove("/api/cron/tasks/:id", ({ params }) => {
  const task = taskOf(params.id);
  task.callOff();
  task.job?.stop();
  tasks.delete(task.id);
});
// Switching off goes through plan as well, which drops the timer and empties `next`.
post("/api/cron/tasks/:id/enabled", ({ params, body }) => {
  const task = Object.assign(taskOf(params.id), fields(body, { enabled: true }));
  plan(task);
});
post("/api/cron/tasks/:id/run", ({ params }) => {
  const task = taskOf(params.id);
  // begin would put a new job in place of the running one, which could then no longer be stopped
  // from here.
  if (task.job?.running) throw refuse(409, "这个任务正在跑");
  begin(task, "manual");
});
post("/api/cron/tasks/:id/stop", ({ params }) => {
  const task = taskOf(params.id);
  const { job } = task;
  // stop tells whether there was a run to stop, and only then is a line written. It carries the
  // time that really passed, not the planned length.
  if (!job?.stop()) throw refuse(409, "它没有在跑");
  const started = new Date(job.since).toISOString();
  add(task, line({ started, status: "interrupted", error: "你停的", duration_ms: now() - job.since }));
});

get("/api/cron/tasks/:id/runs", ({ params, query }) => {
  // The presence of output_only is enough, whatever its value. The filter comes before the limit,
  // so the limit counts matching runs.
  const wanted = (run: CronRun) => !query.has("output_only") || (run.status === "ok" && !run.idle);
  return {
    runs: taskOf(params.id)
      .runs.filter(wanted)
      .slice(0, Number(query.get("limit") ?? KEPT)),
  };
});

get("/api/cron/tasks/:id/runs/:run", ({ params }): CronRunDetail => {
  const task = taskOf(params.id);
  const run = known(
    task.runs.find(({ run_id }) => run_id === params.run),
    "这次运行的记录已经删了",
  );
  const { started: time, called_agent, summary, error } = run;
  const step = (kind: string, text: string, more = {}) => ({
    kind,
    text,
    time,
    tool: "",
    error: false,
    ...more,
  });
  const usage = { available: called_agent, in: 8200, out: 640, model: "qz-large" };
  // The steps are made up from the flags of the run: the trigger steps appear if it had a check,
  // the agent's if the agent was called.
  const trace = [
    step("context", `工作目录 ~/.quazel/cron/${task.id}\n上次运行 ${task.runs[1]?.summary ?? "没有"}`),
    ...(run.check
      ? [step("trigger", task.trigger.command), step("trigger_result", called_agent ? "周六有雨" : "")]
      : []),
    ...(called_agent
      ? [
          step("assistant", `先看看上次记下的**笔记**，再接着做。`),
          step("tool", '{"path": "notes.md", "lines": 40}', { tool: "read_file" }),
          step("tool_result", "上次记到十二月二十日。", { error: run.status === "failed" }),
        ]
      : []),
  ];
  const { report = "- 读了工作目录里的笔记\n- 和上次比过，没有重复" } = task;
  // A failed run has no summary and shows its error. Idle checks and skips never called the agent,
  // so they fall to their error too, which is empty.
  const output = summary && called_agent ? `## ${summary}\n\n${report}` : error;
  return { run: { ...run, usage }, output, trace };
});

get("/api/cron/skills", () => ({ skills: INSTALLED }));
// A schedule that can't be read still gets a normal answer here, with `ok` false.
post("/api/cron/preview", ({ body }) => previewOf(fields(body, { schedule: {} }).schedule, now()));

/** No command is ever run here; what it would say follows from its words. */
post("/api/cron/trigger-test", async ({ body }): Promise<TriggerTest> => {
  const { command } = fields(body, { command: "", task_id: "" });
  // "exit 3" in the command gives 3, which is an error. Without such words, "new" anywhere gives
  // 0, work to do, and anything else gives 1, nothing.
  const exit = /exit (\d+)/.exec(command)?.[1] ?? (command.includes("new") ? "0" : "1");
  const verdict = { 0: "has_work", 1: "nothing" }[exit] ?? "error";
  const output = exit === "0" ? "阿棠：周末有空吗？\n\n阿棠：想约你看展\n" : "";
  return {
    verdict,
    exit: Number(exit),
    error: "",
    output,
    stderr: Number(exit) > 1 ? "找不到这个脚本" : "",
    ms: 320,
  };
});
