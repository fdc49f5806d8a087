// The band that says how far the run under way has come. While it goes on, the page reads the app every few seconds and
// changes only what moves; when it has ended, the page is drawn with what came of it.

import type { Row } from "../../core/drawing/keyed";
import { LOG } from "../../core/inspect/log-drawer";
import { html } from "../../core/markup";
import { pageEvery, type Stop } from "../../core/page";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { fmtDur, fmtTimeSec, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { procText } from "./progress";
import type { AppDetail } from "./records";
import { app, paintApp, readApp } from "./state";

const POLL_MS = 3000;

let stops: Stop[] = [];
/** When the run under way began, in Unix milliseconds. */
let _appSince = 0;

export const runningRows = ({ running, running_since }: AppDetail): Row[] =>
  running
    ? [
        {
          key: `running ${running_since}`,
          made: "",
          markup: () =>
            html`<section class="under-way" aria-label="运行中"><div><p><b>⏳ 运行中</b><span>开始 ${fmtTimeSec(running_since)}</span><span id="app-proc" data-no-i18n></span></p><p id="app-activity" data-no-i18n>${t("⋯ 运行中…")}</p></div><time><span class="sr">已运行</span> <span id="app-elapsed">00:00</span></time></section>`,
        },
      ]
    : [];

/** Follows the run under way, if there is one; called after each drawing of the page. */
export function followRun(name: string, { running, running_since, processing }: AppDetail): void {
  for (const stop of stops) stop();
  stops = [];
  if (!running) return;
  _appSince = timeOf(running_since)?.getTime() ?? Date.now();
  say("app-proc", procText(processing));
  updateAppElapsed();
  stops = [pageEvery(1000, updateAppElapsed), pageEvery(POLL_MS, () => pollAppRunning(name))];
}

function say(id: string, words: string): void {
  const place = document.getElementById(id);
  if (place && place.textContent !== words) place.textContent = words;
}

function updateAppElapsed(): void {
  say("app-elapsed", fmtDur((Date.now() - _appSince) / 1000));
}

/** What can't be read now is read the next time. */
async function pollAppRunning(name: string): Promise<void> {
  const detail = await readApp(name).catch(() => undefined);
  if (!detail) return;
  // Not only the run may have changed: this answer also counts for whoever has asked a moment before.
  paintApp(detail);
  if (!detail.running) return;
  const lines = await api(`/api/logs?channel=${encodeURIComponent(`app-${name}`)}`).catch(() => null);
  const last = fit(LOG, lines).at(-1);
  if (last && app._appDetail === detail) say("app-activity", `⋯ ${last.msg}`);
}
