// What the lists of both layouts say about one app, and what the owner can have it do there and then.

import { latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { html, type Markup, type Part } from "../../core/markup";
import { pageEvery, type Stop, viewGuard } from "../../core/page";
import { pressable } from "../../core/page-parts/buttons";
import { statusDot } from "../../core/page-parts/pieces";
import { deed, hasBecome } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { fmtTime } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { hasBegun } from "../detail/controls";
import { pathOf, readDetail } from "../detail/state";
import type { AppListItem } from "../records";
import { apps, appsRepaintAll, readOverview, titleKnownOf } from "../state";
import { appsIsFailed, appsSyncing, appsUsageOf } from "./arrange";

/** Where the app opens: its own interface, or else what there is to know about it. */
export const addressOf = ({ has_ui, name }: AppListItem): string =>
  `#/${has_ui ? "appui" : "app"}/${encodeURIComponent(name)}`;
export const detailOf = (name: string): string => `#/app/${encodeURIComponent(name)}`;

/** In a word. A failure says why when one points at it; it lies above the rest of the card and opens the same. */
export function appsStatusDot(item: AppListItem): Markup {
  const { paused_on, last_status, last_error, paused, runs } = item;
  if (paused_on) return statusDot("over", html`暂停 · <span data-no-i18n>${paused_on}</span>`);
  if (last_status === "running") return statusDot("going", "运行中");
  if (paused) return statusDot("over", "已暂停");
  if (appsIsFailed(item)) {
    const why = last_error || t("最近一次运行失败");
    const more = html`title="${why}" tabindex="-1" data-no-i18n`;
    return pressable(addressOf(item), "", statusDot("failed", t("最近失败")), more);
  }
  return runs ? statusDot("fine", "正常") : statusDot("over", "从未运行");
}

export function appsMetaLine(item: AppListItem): Markup {
  if (appsSyncing(item)) return html`应用数据还在同步`;
  const { runs, last_run } = item;
  return html`${appsStatusDot(item)}${runs > 0 && html` · <span>${runs} 次 · ${fmtTime(last_run)}</span>`}`;
}

const PLAIN_BELOW = 10_000;

/** `none` is said when it has used nothing. */
export function appsUsageText(name: string, none: string): Part {
  const usage = appsUsageOf(name);
  if (!usage) return "近 7 天用量 —";
  const { tokens, cost_cny } = usage;
  if (tokens <= 0) return none;
  const count = tokens < PLAIN_BELOW ? tokens : `${(tokens / PLAIN_BELOW).toFixed(1)} 万`;
  return `近 7 天 ${count} tokens · ¥${cost_cny.toFixed(2)}`;
}

function appsSyncBlocked(): void {
  toast("应用数据还在同步，稍等");
}

const POLL_MS = 3000;
export const isRunning = ({ last_status }: AppListItem): boolean => last_status === "running";
let stopPoll: Stop = () => {};
const ask = latest();

/** As long as an app runs, its card follows it, and says in the end what came of it. */
export function followRuns(): void {
  stopPoll();
  // What was asked before knows nothing of the newest run.
  ask();
  if (apps._appsList.some(isRunning)) stopPoll = pageEvery(POLL_MS, readRuns);
}

async function readRuns(): Promise<void> {
  const isLatest = ask();
  const reply = await readOverview().catch(() => null);
  if (!reply || !isLatest()) return;
  const fresh = new Map(reply.apps.map((item) => [item.name, item]));
  for (const item of apps._appsList) {
    // What the owner arranges may be newer here.
    const { runs, last_run, last_status, last_error } = fresh.get(item.name) ?? item;
    Object.assign(item, { runs, last_run, last_status, last_error });
  }
  appsRepaintAll();
  if (!apps._appsList.some(isRunning)) stopPoll();
}

async function appsQuickRun(name: string): Promise<void> {
  const alive = viewGuard();
  const title = titleKnownOf(name);
  const reply = await deed(`「${title}」触发失败：{message}`, (send) => send(`${pathOf(name)}/run`, "POST"), {
    look: hasBegun(name),
  });
  if (reply === undefined) return;
  const item = apps._appsList.find((item) => item.name === name);
  if (item) item.last_status = "running";
  if (alive()) {
    appsRepaintAll();
    followRuns();
  }
  const { already_running } = fit({ already_running: false }, reply);
  toast(
    already_running
      ? t("「{name}」上一轮还在跑，没有重复启动", { name: title })
      : t("已触发「{name}」运行 · 进详情看进度", { name: title }),
  );
}

async function appsQuickPause(name: string, paused: boolean): Promise<void> {
  const title = titleKnownOf(name);
  const [what, failed] = paused ? ["resume", "恢复失败"] : ["pause", "暂停失败"];
  const done = await deed(
    `「${title}」${failed}：{message}`,
    (send) => send(`${pathOf(name)}/${what}`, "POST"),
    {
      look: hasBecome(
        paused,
        async () => (await readDetail(name)).paused,
        (now) => now !== paused,
      ),
      stops: !paused,
    },
  );
  if (done !== undefined) {
    const item = apps._appsList.find((item) => item.name === name);
    if (item) item.paused = !paused;
    const says = paused ? "「{name}」已恢复" : "「{name}」已暂停 · 以后不自动运行";
    toast(t(says, { name: title }));
  }
  appsRepaintAll();
}

export const on = expose({ appsSyncBlocked, appsQuickRun, appsQuickPause });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
