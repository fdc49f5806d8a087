// The apps' own interfaces, as the Vozud has built them: pages by themselves that stand on the interface kit. Most are
// there at once. The ledger's program needs ten seconds to start, that of the gift book never does, and the page of the
// warranties doesn't even load within the panel.

import { Answer } from "../answers";
import { apps } from "../cast";
import { after, ago } from "../clock";
import { collectorNow } from "../connections/collectors";
import { get, page } from "../http";
import { type InstalledApp, installed, installedApp } from "./store";

const NEVER_LOADS = "warranty";
const STARTS_IN_MS: Readonly<Record<string, number>> = {
  [apps.ledger.name]: 10_000,
  "gift-ideas": Number.POSITIVE_INFINITY,
};

get("/apps/:name/ui/", ({ params, request }) => {
  const app = installedApp(params.name);
  const isFramed = request.headers["sec-fetch-dest"] === "iframe";
  return app.name === NEVER_LOADS && isFramed ? new Answer(() => {}) : page(pageOf(app));
});

/** Whose program is up; it starts with the first question after it. */
const programs = new Map<string, boolean>();

get("/api/apps/:name/backend-status", ({ params: { name } }) => {
  const ms = STARTS_IN_MS[name];
  if (ms !== undefined && !programs.has(name)) {
    programs.set(name, false);
    if (Number.isFinite(ms)) after(ms, () => programs.set(name, true));
  }
  return { has_backend: ms !== undefined, ready: programs.get(name) ?? false };
});

const dayAgo = (days: number): string => ago({ days }).slice(5, 10);

type Line = readonly [time: string, text: string, source?: string];

const LINES: Readonly<Record<string, readonly Line[]>> = {
  [apps.brief.name]: [
    ["07:10", "房东老许问，暖气周四上午来修行不行", "邮箱"],
    ["09:30", "方案评审改到十点，地点不变", "日历"],
    ["12:00", "中午有小雨，伞在门口", "天气"],
    ["18:40", "林晚发来展览的票，周六下午三点", "邮箱"],
  ],
  [apps.ledger.name]: [
    [dayAgo(1), "菜场和超市　186.40 元"],
    [dayAgo(2), "打车两次　57.00 元"],
    [dayAgo(3), "妈妈的药　132.80 元"],
    [dayAgo(4), "物业和水费　214.50 元"],
  ],
};

/** For an app without lines of its own: what its latest runs have found. */
function latest({ runs }: InstalledApp): Line[] {
  const told = runs.filter(({ distill }) => distill.context).slice(0, 5);
  return told.map(({ started_at, distill }) => [started_at.slice(5, 10), distill.context]);
}

const STYLE = `<style>
h1, h2 { margin: 0; }
.cf-topbar { background: #2a6464; }
.cf-topbar > * { color: #fff; }
body.cf-app.plain, .plain .cf-topbar { background: none; border: 0; }
.plain .cf-topbar > * { color: #2a6464; }
.cf-li-time { color: #b04c2c; }
.cf-li-src { color: #66645b; }
.waits .cf-li { visibility: hidden; }
#panel { position: fixed; right: 16px; bottom: 16px; padding: 8px 14px; border-radius: 99px; background: #2f7675; color: #fff; }
</style>`;

/** Only when it is open by itself there is a way back to lead to; and a program that isn't up has nothing to show yet. */
const SCRIPT = `<script>
document.getElementById("panel").hidden = top !== window;
const look = async () => {
  const { ready } = await fetch("../../../api/apps/" + document.body.dataset.app + "/backend-status").then((a) => a.json());
  if (ready) document.body.classList.remove("waits");
  else setTimeout(look, 1000);
};
if (document.body.matches(".waits")) look().catch(() => {});
</script>`;

function pageOf(app: InstalledApp): string {
  const { name, display_name: title, description } = app;
  // One has a see-through top, and only declares its colour.
  const plain = name === apps.trails.name;
  const looks = `cf-app ${plain ? "plain" : ""} ${name in STARTS_IN_MS ? "waits" : ""}`;
  const lines = (LINES[name] ?? latest(app)).map(
    ([time, text, source = ""]) =>
      `<div class="cf-li"><span class="cf-li-time">${time}</span><span class="cf-li-main">${text}</span><span class="cf-li-src">${source}</span></div>`,
  );
  return `<!doctype html><html lang="zh-CN"><head><meta charset="utf-8"><title>${title}</title>
    <meta name="viewport" content="width=device-width, initial-scale=1">${plain ? '<meta name="theme-color" content="#dcecea">' : ""}
    <link rel="icon" href="/icon.svg"><link rel="stylesheet" href="/assets/quazel-ui.css">${STYLE}</head>
    <body class="${looks}" data-app="${name}"><header class="cf-topbar"><h1 class="cf-title">${title}</h1></header>
    <main class="cf-body"><p>${description}</p><section class="cf-card"><h2 class="cf-card-h">最近</h2>
    <div class="cf-card-b">${lines.join("") || "还没有内容，等第一次运行。"}</div></section></main>
    <a id="panel" href="/index.html" hidden>枢 回到面板</a>${SCRIPT}</body></html>`;
}

get("/api/apps/:name/collector-status", ({ params }) => {
  const { name, sources } = installedApp(params.name);
  // One that nobody else reads works for this app alone.
  const isDedicated = (id: string) =>
    installed.every((app) => app.name === name || !app.sources.includes(id));
  const collectors = sources.flatMap((id) => collectorNow(id) ?? []);
  return { collectors: collectors.map((one) => ({ ...one, dedicated: isDedicated(one.id) })) };
});
