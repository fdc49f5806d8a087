// The list of installed apps, what the daemon offers besides, and starting, pausing and stopping what they do.

import type { AppListItem, InstallReply, OverviewData, RecommendedApp } from "../../web/apps/records";
import { friends, marketApps, sources } from "../cast";
import { pause } from "../clock";
import { get, post, refuse } from "../http";
import { known } from "../lists";
import { overviewParts } from "../overview";
import { pinOf } from "./preferences";
import { addApp, type InstalledApp, installed, installedApp, startRun, stopRun } from "./store";

const listed = (): AppListItem[] =>
  installed.map((app) => {
    const { name, display_name, description, logo, has_ui, from_market, paused, paused_on } = app;
    const { added_at, is_new, sync_state, runs } = app;
    // The newest run comes first. An app that has never run gets a date in the year 1 and empty
    // strings instead of missing fields.
    const last = runs[0];
    return {
      ...{ name, display_name, description, logo, has_ui, from_market, paused, paused_on },
      ...{ added_at, is_new, sync_state, ...pinOf(name) },
      runs: runs.length,
      last_run: last?.started_at ?? "0001-01-01T00:00:00Z",
      last_status: last?.status ?? "",
      last_error: last?.error ?? "",
    };
  });

get("/api/apps", (): Pick<OverviewData, "apps"> => ({ apps: listed() }));
// The function itself is handed over, not its result, so the overview can ask for the list as it
// is at that moment.
overviewParts.apps = listed;

// startRun says whether it has started one; a false answer is passed on as already running.
post("/api/apps/:name/run", ({ params }) => ({ already_running: !startRun(installedApp(params.name)) }));

post("/api/apps/:name/pause", ({ params }) => {
  installedApp(params.name).paused = true;
});

post("/api/apps/:name/resume", ({ params }) => {
  const app = installedApp(params.name);
  app.paused = false;
  // What came in meanwhile is made up for.
  const behind = app.sources.length;
  // This counts sources, not events: an app with two sources reports 2, however much has come in.
  // One without sources has nothing to catch up on and isn't started.
  if (behind > 0) startRun(app, "补上落下的");
  return { replay_queued: behind, replay_error: "" };
});

post("/api/apps/:name/stop", ({ params }) => {
  if (!stopRun(installedApp(params.name))) throw refuse(409, "没有正在进行的运行");
});

const FIRST_OF_ALL_MS = 9000;
/**
 * Applies only to starting everything at once; the endpoint for a single app doesn't ask it.
 */
const canRun = ({ paused, paused_on, sync_state }: InstalledApp) =>
  !paused && !paused_on && sync_state === "ready";

post("/api/apps/run-all", () => {
  // The second filter does the starting and keeps just the apps for which startRun agreed, so the
  // reply leaves out those that didn't start. The index counts the apps that canRun let through:
  // they get 9000, 9700, 10400 and so on, and one that doesn't start still uses up its step.
  const started = installed
    .filter(canRun)
    .filter((app, i) => startRun(app, "一键蒸馏", FIRST_OF_ALL_MS + 700 * i));
  return { apps: started.map(({ name }) => name), count: started.length };
});

interface Offer {
  readonly app: { name: string; title: string; about: string };
  readonly author: string;
  readonly brings: readonly { id: string; name: string }[];
  readonly skills?: readonly string[];
  /** It comes from the market, which installs it. */
  readonly onMarket?: boolean;
}

const OFFERS: readonly Offer[] = [
  { app: marketApps.fridge, author: friends.mama.name, brings: [sources.photos], skills: ["认图"] },
  { app: marketApps.packing, author: friends.xiaoman.name, brings: [sources.weather], onMarket: true },
  { app: marketApps.chores, author: friends.he.name, brings: [], onMarket: true },
];

// Whether an offer is installed is looked up by name at each request, so it changes as soon as the
// app is added or removed. An offer that isn't on the market has an empty market_id.
get("/api/official-apps", (): { official_apps: RecommendedApp[] } => ({
  official_apps: OFFERS.map(({ app, author, brings, onMarket }) => ({
    name: app.name,
    display_name: app.title,
    description: app.about,
    author_name: author,
    version: "1.2.0",
    brings: brings.map(({ id, name }) => ({ id, display_name: name })),
    installed: installed.some(({ name }) => name === app.name),
    market_id: onMarket ? app.name : "",
  })),
}));

const INSTALL_MS = 1500;

async function install(name: string): Promise<Partial<InstallReply>> {
  const {
    app,
    brings,
    skills = [],
  } = known(
    OFFERS.find(({ app }) => app.name === name),
    "没有这个应用",
  );
  // The offer is looked up before the wait and the app added after it, so for these 1500 ms the
  // lists still show it as not installed.
  await pause(INSTALL_MS);
  // The app keeps the ids of its sources, by which its collectors are found, while the receipt
  // below gives their names for reading. Skills are only reported back and not stored with the
  // app.
  addApp(app.name, {
    display_name: app.title,
    description: app.about,
    has_ui: true,
    from_market: true,
    sources: brings.map(({ id }) => id),
  });
  return {
    ok: true,
    name: app.name,
    receipt: { collectors_installed: brings.map(({ name }) => name) },
    skills_installed: [...skills],
  };
}

post("/api/official-apps/:name/install", ({ params }) => install(params.name));
