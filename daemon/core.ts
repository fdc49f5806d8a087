// What every page asks for, whichever feature it belongs to: the installation and its model account, the owner's
// scores and the schema behind them, the marks around the page, the logs, and stopping whatever runs.

import type { Scores } from "../web/chat/records";
import type { Schema } from "../web/core/schema";
import { ago, now } from "./clock";
import { fields, get, post, refuse } from "./http";
import { fromThisMachine } from "./session";

const VERSION = "1.0.0";
const started = now();

get("/api/health", () => ({
  version: VERSION,
  runner: "velagent",
  uptime: Math.round((now() - started) / 1000),
}));

/** What there is to know about somebody, and how well the Vozud knows it. */
const DIMENSIONS = {
  internal: {
    name: "内在",
    children: {
      worldview: ["世界观", 62],
      values: ["价值观", 55],
      personality: ["性格", 48],
      thinking: ["思维方式", 41],
      emotions: ["情绪", 23],
      goals: ["目标", 37],
      abilities: ["能力", 58],
    },
  },
  external: {
    name: "外在",
    children: {
      identity: ["身份", 80],
      relationships: ["人际关系", 52],
      work: ["工作", 71],
      daily: ["日常生活", 34],
      health: ["健康", 12],
      possessions: ["财产", 0],
    },
  },
} as const satisfies Record<string, { name: string; children: Record<string, readonly [string, number]> }>;

const dimensions = Object.values(DIMENSIONS).flatMap((group) => Object.entries(group.children));

get("/api/schema", (): Schema => {
  const groups = Object.entries(DIMENSIONS).map(([id, { name, children }]) => {
    return { id, name, type: "group", children: Object.keys(children) };
  });
  const leaves = dimensions.map(([id, [name]]) => ({ id, name, type: "dimension", children: [] }));
  return { version: 1, nodes: [...groups, ...leaves] };
});

get("/api/scores", (): Scores => {
  const average = (scores: number[]) =>
    Math.round(scores.reduce((sum, score) => sum + score, 0) / scores.length);
  const under = (group: keyof typeof DIMENSIONS) =>
    average(Object.values(DIMENSIONS[group].children).map(([, score]) => score));
  const scores = Object.fromEntries(dimensions.map(([id, [, score]]) => [id, score]));
  return {
    total: average(Object.values(scores)),
    internal: under("internal"),
    external: under("external"),
    dimensions: scores,
  };
});

get("/api/inbox", () => ({ unread_notice: 3 }));

export const modelAccount = { state: "ready", source: "brivora", has_own_key: false };

get("/api/brivora/status", () => modelAccount);

post("/api/brivora/source", ({ body }) => {
  const { source } = fields(body, { source: "" });
  if (source === "own_key" && !modelAccount.has_own_key) throw refuse(400, "还没有填自己的 key");
  return Object.assign(modelAccount, { source });
});

get("/api/account/status", () => ({
  role: "active",
  identity: { name: "阿澄" },
  device: { id: "d1", name: "书房的电脑" },
  active: { device: "d1", name: "书房的电脑", stale: false },
  op: null,
}));

const preferences = { show_organizations: true };

get("/api/config/ui", () => preferences);
post("/api/config/ui", ({ body }) => Object.assign(preferences, fields(body, { show_organizations: true })));

const APPS = [
  { name: "agenda", display_name: "日程管家" },
  { name: "reading", display_name: "读书笔记" },
  { name: "ledger", display_name: "家庭账本" },
];
const home = { name: "" };

get("/api/apps", () => ({ apps: APPS }));

get("/api/home-app", () => {
  const app = APPS.find(({ name }) => name === home.name);
  return { name: home.name, active: app !== undefined, title: app?.display_name ?? "" };
});

interface LogLine {
  time: string;
  level: "info" | "warn" | "error";
  msg: string;
}

const logs = new Map<string, LogLine[]>();

/** Writes a line into a log, such as `app-agenda` or `collector-calendar`. */
export function log(channel: string, msg: string, level: LogLine["level"] = "info", time = ago({})): void {
  logs.set(channel, [...(logs.get(channel) ?? []), { time, level, msg }]);
}

get("/api/logs", ({ query }): LogLine[] => logs.get(query.get("channel") ?? "") ?? []);

log("home", "读取应用列表 38 ms", "info", ago({ seconds: 42 }));
log("home", "读取用量 112 ms", "info", ago({ seconds: 42 }));
log("home", "首页画完，共 187 ms", "info", ago({ seconds: 41 }));

const stops = new Set<() => number>();

/** Adds something to what "stop everything" stops; `stop` says how many runs it ended. */
export function onStop(stop: () => number): void {
  stops.add(stop);
}

post("/api/stop", () => ({ stopped: [...stops].reduce((count, stop) => count + stop(), 0) }));

post("/api/system/clipboard", ({ request, body }) => {
  if (!fromThisMachine(request)) throw refuse(403, "只有这台电脑自己能写它的剪贴板");
  // The machine's real clipboard is none of our business.
  fields(body, { text: "" });
});
