// The apps that the Vozud has built or the owner installed, and what their runs did.

import { apps, runs } from "./cast";
import { ago } from "./clock";
import { log } from "./core";
import { get } from "./http";
import { writtenBy } from "./wiki";

const installed = Object.values(apps).map(({ name, title, about }) => {
  return { name, display_name: title, description: about };
});

get("/api/apps", () => ({ apps: installed }));

/** The app that opens in place of the panel; none at first. */
const home = { name: "" };

get("/api/home-app", () => {
  const app = installed.find(({ name }) => name === home.name);
  return { name: home.name, active: app !== undefined, title: app?.display_name ?? "" };
});

const RUN_LOG = [
  [58, "开始整理昨天的记录", "info"],
  [41, "读了 3 段会话、12 条日历", "info"],
  [17, "口径这一页和会话里说的不一样，以会话为准", "warn"],
  [3, "写好 2 页，提交", "info"],
] as const;
const runLog = RUN_LOG.map(([seconds, msg, level]) => ({ time: ago({ days: 1, seconds }), level, msg }));
for (const { time, level, msg } of runLog) log(`app-${runs.agenda.of}`, msg, level, time);

get("/api/apps/:app/runs/:run/log", ({ params }) => (params.run === runs.agenda.id ? runLog : []));

get("/api/apps/:app/runs/:run/wikidiff", ({ params }) => ({ diff: writtenBy(params.run) }));
