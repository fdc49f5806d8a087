// One installed app as its page shows it, and what the owner changes there: how much it may use, what it is told to do, where
// it goes on reading, its picture, and whether it stays.

import type { AppDetail, Flow, UninstallPlan } from "../../web/apps/detail/records";
import { usedByApp, usedToday } from "../billing/sessions";
import { apps, runs as knownRuns } from "../cast";
import { ago, pause } from "../clock";
import { dropCollector } from "../connections/collectors";
import { log } from "../core";
import { bytes, fields, get, phrase, post, refuse, remove } from "../http";
import { known } from "../lists";
import { writtenBy } from "../wiki";
import { lakeOf, moveCursor, progressOf } from "./cursors";
import { homeApp } from "./home";
import { published } from "./publishing";
import { endSharing } from "./sharing";
import { type InstalledApp, installed, installedApp, processing, removeApp, startRun } from "./store";

/**
 * The keys also decide which stages exist: flowOf makes one agent action per key, in this order,
 * and the prompts endpoint refuses a stage that isn't among them. A stage added here needs a label
 * in STAGES too, or the page gets an empty one while it runs.
 */
const PROMPTS: Readonly<Record<string, string>> = {
  distill: `先看是谁写来的，再看要不要今天回。
只留和主人有关的：要办的、改了时间的、在等回音的。
广告、验证码和群里的玩笑都不算。

每条一句话，写清是谁、什么事、到哪天为止。拿不准的照原话抄下来，不要猜。`,
  organize: `按事归页，不按来源归页。
同一件事已经有一页的，接着写，不要另起一页。
和旧的说法不一样时，以新的为准，并写上是哪天改的。`,
  act: `把今天要看的排成一页：先是要回的，再是要去的，最后是天气。
没有要紧的事就只写一句。
需要主人拍板的，单独问，一次只问一件。`,
};
const STAGES: Readonly<Record<string, string>> = {
  distill: phrase("蒸馏"),
  organize: phrase("组织"),
  act: phrase("行动"),
};

/** What the owner has changed, by app, workflow and stage. */
const prompts = new Map<string, string>();
/**
 * As JSON the parts can't run into each other: ("a b", "c") and ("a", "b c") give different keys,
 * which joining them with spaces would not.
 */
const promptKey = (...prompt: string[]) => JSON.stringify(prompt);

const SCHEMA = {
  today: [{ title: "text", due: "date", from: "text" }],
  weather: { high: "number", low: "number" },
};

/** Tokens a day, by app. */
const limits = new Map([
  [apps.brief.name, 500_000],
  [apps.ledger.name, 200_000],
  [apps.promises.name, 3000],
]);

/**
 * The limit is kept under the app's name, but the usage is looked up by its display name. An app
 * without an entry in the limits reports 0.
 */
export const budgetOf = ({ name, display_name }: InstalledApp) => ({
  daily_token_limit: limits.get(name) ?? 0,
  today_tokens: usedToday(usedByApp(display_name)),
});

function flowOf(app: InstalledApp, name: string, order: number): Flow {
  const agents = Object.entries(PROMPTS).map(([stage, prompt]) => {
    // Only a missing entry falls back to the default prompt. One that the owner has saved as an
    // empty string stays empty, because ?? lets it through.
    const changed = prompts.get(promptKey(app.name, name, stage));
    return { type: "agent", stage, prompt: changed ?? prompt, run: "" };
  });
  // Only apps with an interface get this step, after their agents; it has a script to run and no
  // prompt.
  const publishes = { type: "script", stage: "", prompt: "", run: "publish-data.py" };
  return {
    name,
    order,
    backfill: order === 0 ? "none" : "all",
    actions: app.has_ui ? [...agents, publishes] : agents,
    progress: progressOf(app, name),
  };
}

get("/api/apps/:name", ({ params }): AppDetail => {
  const app = installedApp(params.name);
  const { name, display_name, description, has_ui, runs, flows, paused, logo, from_market, job } = app;
  const running = job?.running ?? false;
  const progress = processing(app);
  // Runs stand newest first, so this finds the latest completed one even when a newer run has
  // failed or is still going. Its end is given as the time of the interface's data, or "" when
  // none has completed.
  const last = runs.find(({ status }) => status === "completed");
  return {
    config: {
      ...{ name, display_name, description, version: "1.3.0" },
      ...(has_ui && { ui: { title: display_name, data_schema: "" }, data_schema: SCHEMA }),
    },
    runs,
    flows: flows.map((flow, order) => flowOf(app, flow, order)),
    subscriptions: app.sources.map((collector) => ({ collector })),
    ...(has_ui && { ui: { has_ui, data_updated_at: last?.finished_at ?? "" } }),
    ...{ paused, running, logo, from_market },
    running_since: running ? runs[0]!.started_at : "",
    ...(progress && { processing: { ...progress, stage: STAGES[progress.stage] ?? "" } }),
    home: homeApp() === app,
    published: published.has(name),
    ...budgetOf(app),
  };
});

post("/api/apps/:name/subscriptions/reset", ({ params, body }) => {
  const app = installedApp(params.name);
  const { flow, collector, sequence } = fields(body, { flow: "", collector: "", sequence: 0 });
  // Both must belong to this app, because moveCursor would otherwise quietly make a cursor for a
  // pair that doesn't exist.
  if (!app.flows.includes(flow) || !app.sources.includes(collector)) throw refuse(404, "没有这条订阅");
  if (sequence > lakeOf(collector)) throw refuse(400, "湖里还没有这么多");
  // The cursor has to move before the run starts, since a new run takes the cursor's place at that
  // time as its beginning. With 5000 events in the lake and a cursor at 4800, a reset to 1000
  // returns 4800, and the run stands at 1000 + 0.5 * 4000 = 3000 when it is half done.
  const previous_sequence = moveCursor(app, flow, collector, sequence);
  startRun(app, "回放");
  return { previous_sequence, sequence };
});

post("/api/apps/:name/token-budget", ({ params, body }) => {
  const { daily_token_limit } = fields(body, { daily_token_limit: 0 });
  limits.set(installedApp(params.name).name, daily_token_limit);
  return { daily_token_limit };
});

post("/api/apps/:name/prompts", ({ params, body }) => {
  const app = installedApp(params.name);
  const { flow, stage, prompt } = fields(body, { flow: "", stage: "", prompt: "" });
  if (!app.flows.includes(flow) || !(stage in PROMPTS)) throw refuse(404, "没有这个阶段");
  prompts.set(promptKey(app.name, flow, stage), prompt);
});

/** The sources that nothing else reads. */
const onlyFor = (app: InstalledApp): string[] =>
  app.sources.filter((source) => !installed.some((other) => other !== app && other.sources.includes(source)));

get("/api/apps/:name/uninstall-plan", ({ params }): UninstallPlan => {
  const app = installedApp(params.name);
  // The removal below asks onlyFor as well, so the plan names the collectors that would really go,
  // as long as no app comes or goes in between. A source that a second app reads is listed as
  // kept.
  const goes = onlyFor(app);
  return {
    display_name: app.display_name,
    delete_items: [
      `应用文件（~/.quazel/apps/${app.name}）`,
      `${app.runs.length} 次运行的记录和日志`,
      ...(app.has_ui ? ["应用界面和它的数据"] : []),
    ],
    delete_collectors: goes,
    keep_collectors: app.sources.filter((source) => !goes.includes(source)),
    market_entry_kept: published.has(app.name),
  };
});

remove("/api/apps/:name", ({ params }) => {
  const app = installedApp(params.name);
  const deleted_collectors = onlyFor(app);
  for (const source of deleted_collectors) dropCollector(source);
  removeApp(app.name);
  endSharing(app.name);
  return { deleted_collectors };
});

interface Picture {
  readonly type: string;
  readonly data: string | Uint8Array;
}
const pictures = new Map<string, Picture>();
/**
 * Counts the pictures set for all apps together. It numbers their addresses and also picks the
 * ground of the next generated one.
 */
let changes = 0;

/** Each picture has an address of its own, so that no page goes on showing the old one. */
function setPicture(app: InstalledApp, picture: Picture): void {
  pictures.set(app.name, picture);
  // The logo endpoint doesn't read n; it only makes the address differ from the one before. As it
  // isn't a v, caching() answers "no-cache" for it.
  app.logo = `/api/apps/${encodeURIComponent(app.name)}/logo?n=${++changes}`;
}

get("/api/apps/:name/logo", ({ params }) => {
  const { type, data } = known(pictures.get(params.name), "它没有自己的图标");
  // The type must be passed along: without a name, bytes() would fall back to
  // application/octet-stream. An SVG's type contains "xml", so it is also sent with the sandbox
  // policy.
  return bytes(data, { type });
});

const drawing = (svg: string): Picture => ({ type: "image/svg+xml", data: svg });

post("/api/apps/:name/logo", ({ params, body }) => {
  const { svg, data_url } = fields(body, {}, { svg: "", data_url: "" });
  // Only a base64 PNG matches. Any other data address leaves png undefined, and the request is
  // then refused unless it brings an svg as well. When both are usable, the PNG wins.
  const [, png] = /^data:image\/png;base64,(.+)$/.exec(data_url) ?? [];
  if (!png && !svg.includes("<svg")) throw refuse(400, "这不是图片");
  setPicture(
    installedApp(params.name),
    png ? { type: "image/png", data: Buffer.from(png, "base64") } : drawing(svg),
  );
});

remove("/api/apps/:name/logo", ({ params }) => {
  installedApp(params.name).logo = "";
});

const GROUNDS = ["#f7eedb", "#eaf3f2", "#eeebf5"];
const sunrise = (ground: string) =>
  drawing(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" fill="${ground}"/><g fill="none" stroke="#7d5f22" stroke-width="3" stroke-linecap="round"><path d="M14 44h36M22 38a10 10 0 0 1 20 0M32 17v5M16 24l3 3M48 24l-3 3"/></g></svg>`,
  );
const DRAWS_MS = 8000;

/** Each time on another ground. */
post("/api/apps/:name/logo/generate", async ({ params }) => {
  const app = installedApp(params.name);
  await pause(DRAWS_MS);
  // The counter is read after the pause and before setPicture raises it. Of two requests that
  // overlap, the second to finish therefore sees the first one's picture counted and takes the
  // next ground. With the counter at 1 the ground is "#eaf3f2", at 2 "#eeebf5", and at 3 it is the
  // first again.
  setPicture(app, sunrise(GROUNDS[changes % GROUNDS.length]!));
});
// Runs while the module loads, so it must stay below the declarations of pictures, changes and
// GROUNDS. It brings the counter to 1.
setPicture(installedApp(apps.brief.name), sunrise(GROUNDS[0]!));

const RUN_LOG = [
  [58, "开始整理昨天的记录", "info"],
  [41, "读了 3 段会话、12 条日历", "info"],
  [17, "口径这一页和会话里说的不一样，以会话为准", "warn"],
  [3, "写好 2 页，提交", "info"],
] as const;
/**
 * The times are worked out once, so the run's own log and the daemon's log, filled in the next
 * line, show the same ones.
 */
const runLog = RUN_LOG.map(([seconds, msg, level]) => ({ time: ago({ days: 1, seconds }), level, msg }));
for (const { time, level, msg } of runLog) log(`app-${knownRuns.agenda.of}`, msg, level, time);

get("/api/apps/:app/runs/:run/log", ({ params }) => (params.run === knownRuns.agenda.id ? runLog : []));

/** What the wiki doesn't remember of a run, its record does. */
get("/api/apps/:app/runs/:run/wikidiff", ({ params }) => {
  const run = installedApp(params.app).runs.find(({ run_id }) => run_id === params.run);
  // Each write becomes a hunk with one blank line of context and one added line, which is what the
  // counts 1 and 2 in its header say.
  const added = run?.organize.writes.map(
    ({ path }) => `--- a/${path}\n+++ b/${path}\n@@ -4,1 +4,2 @@\n \n+${run.distill.context}\n`,
  );
  // An empty diff from the wiki counts as none, hence || and not ??. A run that isn't found, or
  // that wrote nothing, ends up as "".
  return { diff: writtenBy(params.run) || (added?.join("") ?? "") };
});
