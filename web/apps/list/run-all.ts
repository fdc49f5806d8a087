// Starting every app at once, and the banner that follows them. The poll goes on while the owner visits other pages, until
// the last app has finished.

import { once } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import type { ApiError } from "../../core/daemon";
import { deed } from "../../core/deed";
import { toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import { every, type Stop } from "../../core/page";
import { refreshPage } from "../../core/redraw";
import { fit } from "../../core/shape";
import { procText } from "../detail/progress";
import { readDetail } from "../detail/state";
import { apps as known, readOverview } from "../state";
import { isRunning } from "./item";

const POLL_MS = 3000;
const ENDED_SHOWS_MS = 4000;

let _runAllApps: readonly string[] = [];
let stopPoll: Stop = () => {};
/** What the banner says; nothing while it is hidden. */
let says: Markup | undefined;

/** Shows the banner as it stands, on a page that was just drawn too. */
export function paintRunAll(): void {
  const banner = document.getElementById("run-all-banner");
  if (!banner) return;
  banner.hidden = !says;
  if (says) drawChanged(banner, says);
}

async function doRunAll(): Promise<void> {
  const ran = known._appsList.filter(isRunning).map(({ name }) => name);
  const reply = await deed("一键蒸馏失败: {message}", (send) => send("/api/apps/run-all", "POST"), {
    at: document.getElementById("run-all-btn"),
    look: async () => {
      const running = (await readOverview()).apps.filter(isRunning).map(({ name }) => name);
      const apps = running.filter((name) => !ran.includes(name));
      return apps.length > 0 ? { apps, count: apps.length } : undefined;
    },
  });
  if (reply === undefined) return;
  const { apps, count } = fit({ apps: [""], count: 0 }, reply);
  toast(apps.length > 0 ? t("⚗ 已触发 {count} 个应用蒸馏", { count }) : "没有可触发的应用(可能都在运行中)");
  // Those of the time before may still be under way.
  if (apps.length > 0) startRunAllPoll(apps);
}

function startRunAllPoll(names: readonly string[]): void {
  stopPoll();
  _runAllApps = names;
  const tick = once(async () => {
    const pieces: Part[] = [];
    let running = false;
    for (const name of names) {
      const { piece, runs } = await progressOf(name);
      // Another run of all has begun meanwhile.
      if (names !== _runAllApps) return;
      running ||= runs;
      pieces.push(pieces.length > 0 && " · ", piece);
    }
    says = html`<b>${running ? "⚗ 蒸馏中" : "✓ 全部完成"}</b> · ${pieces}`;
    paintRunAll();
    if (!running) finish();
  });
  stopPoll = every(POLL_MS, tick);
  tick();
}

async function progressOf(name: string): Promise<{ piece: Markup; runs: boolean }> {
  const done = (mark: string) => html`<span class="done" data-no-i18n>${mark} ${name}</span>`;
  try {
    const { running, processing } = await readDetail(name);
    if (!running) return { piece: done("✓"), runs: false };
    return { piece: html`<span data-no-i18n><b>${name}</b> ${procText(processing)}</span>`, runs: true };
  } catch (failure) {
    // Without an answer it may well be running.
    const { status, tunnelOffline } = failure as ApiError;
    return { piece: done("?"), runs: !status || tunnelOffline === true };
  }
}

/** Says so for a moment, then the list shows what came of it. */
function finish(): void {
  stopPoll();
  const names = _runAllApps;
  setTimeout(() => {
    if (names !== _runAllApps) return;
    says = undefined;
    paintRunAll();
    if (document.getElementById("apps-body")) refreshPage();
  }, ENDED_SHOWS_MS);
}

export const on = expose({ doRunAll });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
