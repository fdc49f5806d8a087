// Follows the syncs from one heartbeat to the next: says when one is through, waits for a restart that is due, and keeps the
// list of apps up to date while their data arrives.

import { OVERVIEW } from "../../apps/records";
import { apps, appsRepaintAll } from "../../apps/state";
import { type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { timeOf } from "../../core/words/format";
import { beganJustNow } from "../early";
import { joinBegun } from "../join/begun";
import { CALLED_OFF_TEXT, callOffLeftJoin } from "../join/left";
import type { AccountStatus } from "../records";
import { capsule, syncIndicatorRender } from "./capsule";
import { awaitRestart, awaitRestartOnce } from "./restart";
import { feedSpeed } from "./speed";
import { backgroundOf, transferOf } from "./state";

/** A connection that is lost so soon after a sync still means that the daemon restarts. */
const RESTARTS_WITHIN_MS = 120_000;

let expectsRestartUntil = 0;
let opState = "";
let backgroundKey = "";

function syncIndicatorTick(status: AccountStatus | undefined): void {
  followLeftJoin();
  if (status) {
    feedSpeed(status);
    followTransfer(status);
    followBackground(status);
  }
  syncIndicatorRender();
}

function syncIndicatorOffline(): void {
  if (Date.now() > expectsRestartUntil) return;
  awaitRestart();
  syncIndicatorRender();
}

/** The owner has come back from joining another Vozud. If that can't be undone any more, it is shown. */
async function followLeftJoin(): Promise<void> {
  const outcome = await callOffLeftJoin().catch(() => undefined);
  if (outcome === "called off") toast(CALLED_OFF_TEXT);
  if (outcome !== "restarts") return;
  // Once: the daemon may go on telling of a join that is over.
  joinBegun.clear();
  awaitRestart();
  syncIndicatorRender();
}

function followTransfer(status: AccountStatus): void {
  const op = transferOf(status);
  const before = opState;
  opState = op?.state ?? "";
  if (opState === "running") {
    expectsRestartUntil = Number.POSITIVE_INFINITY;
    capsule.tookOverAt = op?.started_at || capsule.tookOverAt;
  } else if (before === "running" && !op?.restart) expectsRestartUntil = Date.now() + RESTARTS_WITHIN_MS;
  if (!op || opState !== "done" || before === "done") return;

  const { started_at = "", ended_at, restart } = op;
  if (before === "running" && !status.core_incomplete)
    toast(`数据已同步${tookText("用时", started_at, ended_at)}`, "success");
  if (restart && (before === "running" || beganJustNow(started_at))) awaitRestartOnce(started_at);
  else if (before === "running") siAppsRefresh();
}

function followBackground(status: AccountStatus): void {
  const bg = backgroundOf(status);
  const wasMoving = /^(receiving|applying)\|/.test(backgroundKey);
  const key = bg ? [bg.state, bg.apps_done ?? 0, bg.current ?? ""].join("|") : "";
  if (key === backgroundKey) return;
  backgroundKey = key;
  if (wasMoving && (!bg || bg.state === "done")) {
    const from = capsule.tookOverAt || bg?.started_at;
    const ended = status.last_sync?.at;
    const isOfThisOne = (timeOf(ended)?.getTime() ?? 0) > (timeOf(from)?.getTime() ?? 0);
    toast(`应用数据已同步${tookText("共", from, isOfThisOne ? ended : undefined)}`, "success");
  }
  siAppsRefresh();
}

/** " · 用时 4.8 秒"; without an end it is now. Nothing when the times make no sense. */
function tookText(word: string, from: string | undefined, to: string | undefined): string {
  const ms =
    (to ? (timeOf(to)?.getTime() ?? Number.NaN) : Date.now()) - (timeOf(from)?.getTime() ?? Number.NaN);
  if (!(ms >= 0)) return "";
  return ` · ${word} ${ms < 10_000 ? (ms / 1000).toFixed(1) : Math.round(ms / 1000)} 秒`;
}

/** Apps whose data is still on its way say so; the list on screen is to know at once. */
async function siAppsRefresh(): Promise<void> {
  if (!document.querySelector("#apps-body, #mapp-body")) return;
  const reply = await api("/api/overview").catch(() => null);
  if (!reply) return;
  apps._appsList = fit(OVERVIEW, reply).apps;
  appsRepaintAll();
}

const on = expose({ syncIndicatorTick, syncIndicatorOffline });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
