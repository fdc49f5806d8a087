// The installed apps and what they did: sixty of them, in every state an app can be in. Whatever starts, stops, changes
// or removes one goes through here.
//
//   const app = installedApp(params.name);
//   if (!startRun(app)) return { already_running: true };

import { apps, devices, runs as knownRuns, pages, sources, withDetails } from "../cast";
import { after, ago } from "../clock";
import { onBlank } from "../controls";
import { log, onStop } from "../core";
import { phrase } from "../http";
import { Job } from "../jobs";
import { known, newId } from "../lists";
import { OTHER_APPS } from "./others";

/** One run, as the app's page tells it. */
export interface Run {
  readonly run_id: string;
  readonly flow: string;
  status: "running" | "completed" | "actions_failed" | "stopped" | "failed";
  error: string;
  readonly started_at: string;
  finished_at: string;
  readonly input: { readonly trigger: string };
  distill: { relevant: boolean; context: string };
  organize: { writes: { path: string }[]; wiki_commit?: string };
  actions: { summary: string; results: string[] };
}

export interface InstalledApp {
  readonly name: string;
  display_name: string;
  description: string;
  logo: string;
  has_ui: boolean;
  readonly from_market: boolean;
  paused: boolean;
  /** The device that runs it instead of this one. */
  readonly paused_on: string;
  readonly added_at: string;
  is_new: boolean;
  readonly sync_state: "ready" | "pending" | "receiving";
  /** Its workflows; most have one. */
  readonly flows: readonly string[];
  /** The ids of the sources that it reads. */
  readonly sources: readonly string[];
  /** What every run of it ends with, and whether only its last stage does. */
  fails: string;
  failsActing: boolean;
  /** Newest first, with the one under way. */
  runs: Run[];
  job?: Job;
}

const NEVER = "0001-01-01T00:00:00Z";
const MAIN_FLOW = "日常整理";

/** What a run found, wrote and did; past and new runs take turns with them. */
const OUTCOMES = [
  {
    context: "来了 3 条新内容，其中 1 条和上周说的不一样，以新的为准。",
    writes: [pages.figures.path],
    summary: "理好 1 页，没有要你决定的事",
    results: ["更新了界面上的数据", "给你留了一句话"],
  },
  {
    context: "新增 5 条，重复的 2 条并在一起了。",
    writes: [pages.energy.path, pages.lin.path],
    summary: "理好 2 页",
    results: ["更新了界面上的数据"],
  },
  { context: "", writes: [], summary: "", results: [] },
  {
    context: "只有一处小改动：时间往后挪了半小时。",
    writes: [],
    summary: "没有要写的，记下了时间",
    results: [],
  },
];

/** What the log says while a run goes on. */
const STEPS = [
  "读取新内容",
  "蒸馏：挑出和这个应用有关的",
  "组织：写进 Wiki",
  "行动：更新界面上的数据",
  "收尾",
];
const STAGES = ["distill", "organize", "act"];
const BATCHES = 6;
const RUN_MS = 24_000;

const LONG_AGO = 24 * 400;

function newApp(name: string, about: Partial<InstalledApp>): InstalledApp {
  return {
    name,
    display_name: "",
    description: "",
    logo: "",
    has_ui: false,
    from_market: false,
    paused: false,
    paused_on: "",
    added_at: ago({ hours: LONG_AGO }),
    is_new: false,
    sync_state: "ready",
    flows: [MAIN_FLOW],
    sources: [],
    fails: "",
    failsActing: false,
    runs: [],
    ...about,
  };
}

function newRun(app: InstalledApp, turn: number, started_at: string, trigger: string): Run {
  const flow = app.flows[turn % app.flows.length]!;
  return {
    run_id: newId("r"),
    flow,
    status: "running",
    error: "",
    started_at,
    finished_at: NEVER,
    input: { trigger },
    distill: { relevant: true, context: "" },
    organize: { writes: [] },
    actions: { summary: "", results: [] },
  };
}

/** Writes down what came of a run. */
function finish(app: InstalledApp, run: Run, turn: number, finished_at: string): void {
  const { context, writes, summary, results } = OUTCOMES[turn % OUTCOMES.length]!;
  run.finished_at = finished_at;
  run.distill = { relevant: context !== "", context };
  run.status = !app.fails ? "completed" : app.failsActing ? "actions_failed" : "failed";
  run.error = app.fails;
  if (run.status === "failed") return;
  run.organize = { writes: writes.map((path) => ({ path })) };
  if (writes.length > 0) run.organize.wiki_commit = run.run_id;
  if (!app.fails) run.actions = { summary, results: [...results] };
}

/** `count` runs that ended, one every `hours`, the latest `hours` ago. Only the latest of a failing app has failed. */
function past(app: InstalledApp, count: number, hours: number): void {
  const fine = { ...app, fails: "" };
  for (let turn = 0; turn < count; turn++) {
    const since = (count - turn) * hours;
    const run = newRun(
      app,
      turn,
      ago({ hours: since }),
      phrase(`${app.name} · ${turn % 5 ? "定时" : "新内容"}`),
    );
    const end = ago({ hours: since, seconds: -20 - (turn % 50) });
    finish(turn === count - 1 ? app : fine, run, turn, end);
    app.runs.unshift(run);
  }
}

interface Details extends Partial<InstalledApp> {
  /** How many runs it had, and the hours between them. */
  readonly ran: readonly [count: number, everyHours: number];
}

const DETAILS: Record<keyof typeof apps, Details> = {
  brief: { ran: [212, 24], has_ui: true, flows: ["晨间整理", "周末回顾"] },
  ledger: { ran: [86, 26], has_ui: true },
  agenda: { ran: [64, 25] },
  invoices: { ran: [37, 40], fails: "邮箱的授权过期了，重新连上就好" },
  reading: { ran: [18, 168], has_ui: true, is_new: true, added_at: ago({ hours: 20 }) },
  trails: { ran: [9, 200], has_ui: true, paused: true },
  pills: { ran: [120, 12] },
  utilities: { ran: [10, 100], fails: "界面上的图没画出来：少了十一月的读数", failsActing: true },
  promises: { ran: [23, 30], paused_on: devices.phone.name },
  album: { ran: [5, 50], has_ui: true, sync_state: "receiving" },
};

const fromCast = withDetails(apps, DETAILS).map(({ title, about, author, ran, sources, ...details }) => {
  const app = newApp(details.name, {
    ...details,
    display_name: title,
    description: about,
    from_market: author !== undefined,
    sources: sources.map(({ id }) => id),
  });
  past(app, ...ran);
  return app;
});

const feeds = Object.values(sources).map(({ id }) => id);

/** As people name their machines. */
const OTHER_DEVICE = "二楼书房靠窗那张桌子上的旧笔记本（插着电源的那台）";

const others = OTHER_APPS.map(([name, display_name, description], i) => {
  const app = newApp(name, {
    display_name,
    description,
    added_at: ago({ days: 20 + 7 * i }),
    from_market: i % 3 === 1,
    has_ui: i % 4 === 0,
    paused: i % 11 === 6,
    paused_on: i === 1 ? OTHER_DEVICE : "",
    fails: i % 17 === 9 ? "等了一分钟，没有等到回答" : "",
    sources: [feeds[i % feeds.length]!],
  });
  const neverRan = i % 13 === 8;
  if (!neverRan) past(app, 2 + ((i * 7) % 40), 9 + ((i * 5) % 90));
  return app;
});

export let installed: InstalledApp[] = [...fromCast, ...others];
/** What they have cost stays on the bill. */
export const uninstalled: InstalledApp[] = [];

onBlank(() => {
  for (const app of installed) stopRun(app);
  installed = [];
  uninstalled.length = 0;
});

export const installedApp = (name: string): InstalledApp =>
  known(
    installed.find((app) => app.name === name),
    "没有这个应用",
  );

/** The run that others point at is one of its app's own. */
const agenda = installedApp(knownRuns.agenda.of);
agenda.runs[1] = { ...agenda.runs[1]!, run_id: knownRuns.agenda.id };
agenda.runs[1].organize = {
  writes: [{ path: pages.figures.path }, { path: pages.energy.path }],
  wiki_commit: knownRuns.agenda.id,
};

/** Says how far the run under way has come; nothing while none is. */
export function processing({ job }: InstalledApp) {
  if (!job?.running) return undefined;
  const { progress } = job;
  return {
    events: 4 * BATCHES,
    total: BATCHES,
    done: Math.floor(progress * BATCHES),
    stage: STAGES[Math.min(STAGES.length - 1, Math.floor(progress * STAGES.length))]!,
    percent: Math.round(100 * progress),
  };
}

/** Begins a run; false when one is under way already. */
export function startRun(app: InstalledApp, trigger = "手动", ms = RUN_MS): boolean {
  if (app.job?.running) return false;
  const turn = app.runs.length;
  const run = newRun(app, turn, ago({}), phrase(`${app.name} · ${trigger}`));
  app.runs.unshift(run);
  const channel = `app-${app.name}`;
  const job = new Job(ms, () => {
    finish(app, run, turn, ago({}));
    log(channel, run.error || "运行完成", run.error ? "error" : "info");
  });
  app.job = job;
  for (const [i, step] of STEPS.entries())
    after((i * ms) / STEPS.length, () => job.running && log(channel, step));
  return true;
}

/** Ends the run under way; false when there was none. */
export function stopRun(app: InstalledApp): boolean {
  if (!app.job?.stop()) return false;
  const run = app.runs[0]!;
  run.status = "stopped";
  run.finished_at = ago({});
  log(`app-${app.name}`, "主人停下了这次运行", "warn");
  return true;
}

onStop(() => installed.filter(stopRun).length);

/** Puts a new app on the list, or a newer one in the place of the old. */
export function addApp(name: string, about: Partial<InstalledApp>): InstalledApp {
  const app = newApp(name, { added_at: ago({}), is_new: true, ...about });
  removeApp(name);
  installed.push(app);
  return app;
}

export function removeApp(name: string): void {
  const gone = installed.filter((app) => app.name === name);
  for (const app of gone) stopRun(app);
  uninstalled.push(...gone);
  installed = installed.filter((app) => !gone.includes(app));
}

/** The daemon has just begun with the morning. */
startRun(installedApp(apps.brief.name), "定时", 4 * 60_000);
