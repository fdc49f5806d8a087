// What every page asks for, whichever feature it belongs to: the installation, the logs, and stopping whatever runs.

import { fromThisMachine } from "./account/session";
import { ago, now } from "./clock";
import { fields, get, post, refuse } from "./http";
import "./qr";
import "./search";
import { VERSION } from "./version";

const started = now();

get("/api/health", () => ({
  version: VERSION,
  runner: "velagent",
  uptime: Math.round((now() - started) / 1000),
}));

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
