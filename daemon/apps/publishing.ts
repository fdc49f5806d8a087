// Publishing an app on the market: the Vozud takes a minute for it and writes down what it does, whether anybody looks on
// or not. Also taking an app off the market, and handing its authorship over.

import type { ShareJobStatus, ShareOutcome } from "../../web/apps/sharing/records";
import { apps } from "../cast";
import { after } from "../clock";
import { log } from "../core";
import { personOf } from "../friends/people";
import { accepted, fields, get, post, refuse } from "../http";
import { Job } from "../jobs";
import { type InstalledApp, installedApp } from "./store";

/** What the market has from this machine, by name. It stays there when the app itself is deleted here. */
export const published = new Map<string, InstalledApp>(
  [apps.brief, apps.agenda].map(({ name }) => [name, installedApp(name)]),
);

interface Work {
  readonly job: Job;
  result?: ShareOutcome;
}
const works = new Map<string, Work>();

const WITH_SAMPLES_MS = 60_000;
const WITHOUT_MS = 15_000;
const CHECK = ["读应用的界面和数据结构", "体检：找到 2 处个人信息，换成通用占位", "补全详情和分类"];
const SAMPLES = ["造 24 条示例数据", "打开界面，等它画完", "截第 1 张图", "截第 2 张图，选它当封面"];

function publish(app: InstalledApp, samples: boolean): Work {
  const steps = [...CHECK, ...(samples ? SAMPLES : []), "打包，送到应用广场"];
  const ms = samples ? WITH_SAMPLES_MS : WITHOUT_MS;
  const channel = `share-${app.name}`;
  const work: Work = {
    job: new Job(ms, () => {
      log(channel, "上架完成");
      published.set(app.name, app);
      work.result = { ok: true, published: true, warning: "", error: "" };
    }),
  };
  for (const [i, step] of steps.entries()) after((i * ms) / steps.length, () => log(channel, step));
  return work;
}

post("/api/apps/:name/share", ({ params, body }) => {
  const app = installedApp(params.name);
  const { mock_data } = fields(body, { mock_data: true });
  if (!works.get(app.name)?.job.running) works.set(app.name, publish(app, mock_data));
  return accepted({ started: true });
});

get("/api/apps/:name/share/status", ({ params }): ShareJobStatus => {
  const work = works.get(installedApp(params.name).name);
  if (!work) return { state: "none" };
  return work.result ? { state: "done", result: work.result } : { state: "running" };
});

post("/api/apps/:name/unpublish", ({ params }) => {
  if (!published.delete(installedApp(params.name).name)) throw refuse(409, "它不在应用广场上");
});

post("/api/apps/:name/transfer/initiate", ({ params, body }) => {
  installedApp(params.name);
  personOf(fields(body, { target_fp: "" }).target_fp);
});

post("/api/apps/:name/transfer/accept", ({ params }) => {
  const app = installedApp(params.name);
  const { name, from_market } = app;
  // Only this one's author has offered it.
  if (!from_market || name !== apps.ledger.name) throw refuse(409, "作者还没有发起转交");
  published.set(name, app);
  return { version: "1.4.0", new_id: `${name}-acheng` };
});
