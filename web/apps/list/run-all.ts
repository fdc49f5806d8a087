// Starting every app at once, and the banner that follows them: how many are done, and unfolded how far each one is. The
// poll goes on while the owner visits other pages, until the last app has finished.

import { once } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, type Row } from "../../core/drawing/keyed";
import { drawChanged, html, type Markup } from "../../core/markup";
import { every, type Stop } from "../../core/page";
import { progress } from "../../core/page-parts/pieces";
import { refreshPage } from "../../core/redraw";
import type { ApiError } from "../../core/requests/daemon";
import { deed, hasBecome } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { procText } from "../detail/progress";
import { readDetail } from "../detail/state";
import type { AppListItem } from "../records";
import { apps as known, readOverview } from "../state";
import { isRunning } from "./item";

const POLL_MS = 3000;
const ENDED_SHOWS_MS = 4000;

let _runAllApps: readonly string[] = [];
let stopPoll: Stop = () => {};
/** What the banner says, in short and of each app; nothing while it is hidden. */
let says: { readonly head: Markup; readonly apps: readonly Row[] } | undefined;

export const RUN_ALL = html`<details id="run-all-banner" hidden><summary></summary><div tabindex="0"></div></details>`;

/** Shows the banner as it stands, on a page that was just drawn too. */
export function paintRunAll(): void {
  const banner = document.getElementById("run-all-banner");
  if (!banner) return;
  banner.hidden = !says;
  if (!says) return;
  drawChanged(banner.firstElementChild!, says.head);
  drawRows(banner.lastElementChild!, says.apps);
}

const namesOfRunning = (apps: readonly AppListItem[]) => apps.filter(isRunning).map(({ name }) => name);

const readRunning = async () => namesOfRunning((await readOverview()).apps);

async function doRunAll(): Promise<void> {
  const reply = await deed("一键蒸馏失败: {message}", (send) => send("/api/apps/run-all", "POST"), {
    at: document.getElementById("run-all-btn"),
    look: hasBecome(namesOfRunning(known._appsList), readRunning, (now, before) => {
      const apps = now.filter((name) => !before.includes(name));
      return apps.length > 0 ? { apps, count: apps.length } : undefined;
    }),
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
    const apps: Row[] = [];
    let running = 0;
    for (const name of names) {
      const { piece, runs } = await progressOf(name);
      // Another run of all has begun meanwhile.
      if (names !== _runAllApps) return;
      if (runs) running++;
      apps.push({ key: name, markup: piece });
    }
    const done = names.length - running;
    const head = html`${icon("chev", "turns")}<b>${running > 0 ? "⚗ 蒸馏中" : "✓ 全部完成"}</b> · <span>${done} / ${names.length} 个已完成</span>${progress((100 * done) / names.length)}`;
    says = { head, apps };
    paintRunAll();
    if (running === 0) finish();
  });
  stopPoll = every(POLL_MS, tick);
  tick();
}

async function progressOf(name: string): Promise<{ piece: Markup; runs: boolean }> {
  const done = (mark: string) => html`<p class="done" data-no-i18n>${mark} ${name}</p>`;
  try {
    const { running, processing } = await readDetail(name);
    if (!running) return { piece: done("✓"), runs: false };
    return { piece: html`<p data-no-i18n><b>${name}</b> ${procText(processing)}</p>`, runs: true };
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
