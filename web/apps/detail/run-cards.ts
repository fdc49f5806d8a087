// The runs of a workflow on the desktop, each in one line that unfolds to what it found, wrote and did.

import { keepFocus } from "../../core/drawing/keyed";
import { drawManyRows } from "../../core/drawing/long-list";
import { runCard } from "../../core/inspect/detail-page";
import { on as logs } from "../../core/inspect/log-drawer";
import { on as wiki } from "../../core/inspect/wiki-changes";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { statusPill } from "../../core/page-parts/pieces";
import { fmtTime } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { on as controls } from "./controls";
import { on as drawers } from "./drawers";
import type { RunContext } from "./records";
import { runClass, runDuration, runSummary, runTrigger, stagesHTML } from "./runs";

/** An app that runs every hour has thousands after a year. */
export function drawRuns(host: Element, name: string, runs: readonly RunContext[]): void {
  const rows = runs.map((run, i) => {
    // Runs come newest first, so the numbers count down: of three runs the rows are #3, #2 and #1.
    // A run keeps its number when a newer one is put in front of it, since the length and its
    // index both grow by one.
    const number = runs.length - i;
    const markup = () => cardOf(name, run, number, i === 0);
    // `made` holds the number and the whole run as JSON, so it differs as soon as either does.
    // `markup` is a function, so no card is built until it is called; with thousands of runs that
    // matters.
    return { key: run.run_id, made: `${number} ${JSON.stringify(run)}`, markup };
  });
  const none = {
    key: "none",
    markup: html`<div><p class="soft">${t("noRuns")}</p>${btn("立即运行", controls.appRunNow(name), "plain", "zap")}</div>`,
  };
  drawManyRows(host, rows.length > 0 ? rows : [none], undefined, keepOpen);
}

/** What the owner has unfolded stays so when there is more to say about it. */
function keepOpen(old: Element, fresh: Element): void {
  const folded = old.classList.contains("collapsed");
  // `cardOf` unfolds only the newest run, by its place in the list. The old card's state replaces
  // that choice here, and `aria-expanded` must be its opposite: collapsed gives "false".
  fresh.classList.toggle("collapsed", folded);
  fresh.firstElementChild?.setAttribute("aria-expanded", String(!folded));
  keepFocus(old, fresh);
}

/**
 * Handed to `stagesHTML` as the limit for what a run found. Written paths and results of actions
 * are shown in full.
 */
const FOUND_CHARS = 220;

function cardOf(name: string, run: RunContext, number: number, open: boolean): Markup {
  const { run_id: id, started_at, organize } = run;
  const [look, word, tone] = runClass(run);
  const link = (words: string, act: Markup) =>
    html`<button type="button" class="link-btn" onclick="${act}">${words}</button>`;
  // The wiki link needs a commit, so a run that wrote nothing into the wiki goes without it. The
  // log's channel is `app-` and the name, the same one that the band of a running app reads.
  return runCard({
    name: `Run #${number}`,
    soft: html`${fmtTime(started_at)} · <span>触发</span> <span>${runTrigger(run)}</span> · ${runDuration(run)}`,
    pill: statusPill(tone, word),
    body: html`<p>${runSummary(run)}</p>${stagesHTML(run, FOUND_CHARS)}<footer>${link("📄 完整 Run Context", drawers.showRunContext(id))}${!!organize?.wiki_commit && link("🔀 本次 wiki 变更", wiki.showWikiDiff(name, id))}${link("📜 本次日志", logs.openLogDrawer(`app-${name}`, id))}</footer>`,
    open,
    look,
  });
}
