// The record of one task, in the drawer: a line for each run, which unfolds what came of it.

import { latest } from "../../core/asking";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { statusPill, type Tone } from "../../core/page-parts/pieces";
import { showFailure, showOnce } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { openDrawer } from "../../core/surfaces/drawer";
import { fmtHM, fmtMs, fmtTimeSec, timeOf } from "../../core/words/format";
import { readTask, taskPath } from "./actions";
import { CRON_RUNS, type CronRun, type CronTask } from "./records";
import { on as detail } from "./run-detail";
import { boldNumbers, CRON_TRIGGER_ZH, cronTimes, scriptIdle } from "./words";

/**
 * "failed" has no entry: stateOf gives that look to whatever status isn't listed, so an unknown
 * one shows as a failure and not as a success. A timeout shares the tone of a failure but keeps
 * its own word.
 */
const STATES: Readonly<Record<string, readonly [Tone, string]>> = {
  ok: ["fine", "完成"],
  skipped: ["over", "跳过"],
  interrupted: ["over", "被打断"],
  timeout: ["failed", "超时"],
};

function stateOf(run: CronRun): Markup {
  // The script's "nothing to do" is tested before the status, so such a run gets its own word
  // whatever status it carries.
  const [tone, word] = scriptIdle(run)
    ? (["over", "脚本说无事"] as const)
    : (STATES[run.status] ?? (["failed", "失败"] as const));
  return statusPill(tone, word);
}

/** What a line stands for besides its first run. */
function merged(run: CronRun): Markup | false {
  // A line that stands for a single run gets no count; `false` draws nothing.
  if (cronTimes(run) < 2) return false;
  const until = timeOf(run.last_at);
  // With a count of 12 and a last run at 10:55 this reads "×12（到 10:55）"; without a usable last
  // time the bracket is left out.
  return html` ×<b>${run.count}</b>${until && html`<span>（到 ${fmtHM(until)}）</span>`}`;
}

/**
 * The order of the tests decides: script idle, then failures, then interruptions, then idle or
 * skipped runs, and the plain summary for the rest. Only the two branches that can stand for
 * several runs add the merged count.
 */
function summaryOf(run: CronRun): Markup {
  const { status, error, summary, idle } = run;
  // Text that came out of a run is marked so that it isn't translated; the fixed phrases below are
  // left unmarked because they have entries in the dictionary.
  const own = (text: string, look = "") => html`<span class="${look}" data-no-i18n>${text}</span>`;
  if (scriptIdle(run))
    return html`<span class="soft"><span>触发器退出码 1 · 没叫分身 · 0 token</span>${merged(run)}</span>`;
  // The error is preferred, and an empty one falls back to the summary, so a failure without a
  // message still shows what is known.
  if (status === "failed" || status === "timeout") return own(error || summary, "err");
  if (status === "interrupted") return own(error || summary, "soft");
  if (idle || status === "skipped")
    return html`<span class="soft">${summary ? own(summary) : html`<span>无事可做</span>`}${merged(run)}</span>`;
  return own(summary);
}

function lineHTML(id: string, run: CronRun): Markup {
  // The hidden panel comes right after its button, and `aria-expanded` starts as false to agree
  // with it. A trigger without a word of its own reads "定时", and an empty duration becomes a dash.
  return html`<button type="button" class="cron-run" aria-expanded="false" onclick="${detail.cronRunOpen(theElement, id, run.run_id)}">
    <time>${fmtTimeSec(run.started)}</time><span>${CRON_TRIGGER_ZH[run.trigger] ?? "定时"}</span>${stateOf(run)}<span>${fmtMs(run.duration_ms) || "—"}</span><span class="brief">${summaryOf(run)}</span></button><div class="cron-run-panel" hidden></div>`;
}

/**
 * One counter serves the whole module, so opening another task's history also outdates a request
 * that is still under way for the previous one.
 */
const ask = latest();

/** Reads the lines of a drawer; of several answers only the latest counts. */
async function cronHistoryLoad(lines: HTMLElement, id: string, outputOnly: boolean): Promise<void> {
  // Taken before the request starts and checked after it, on success and on failure. If the filter
  // is ticked and quickly unticked, a slow filtered answer that arrives last is dropped and
  // doesn't overwrite the full list.
  const isLatest = ask();
  let runs: readonly CronRun[];
  try {
    const path = taskPath(id, `/runs?limit=100${outputOnly ? "&output_only=1" : ""}`);
    ({ runs } = fit(CRON_RUNS, await api(path)));
  } catch (failure) {
    // The retry goes through the whole function again and so becomes the latest request itself.
    if (isLatest()) showFailure(lines, failure, () => cronHistoryLoad(lines, id, outputOnly));
    return;
  }
  if (!isLatest()) return;
  const head = html`<div class="cron-run head" aria-hidden="true"><span>时间</span><span>触发</span><span>状态</span><span>耗时</span><span>摘要</span></div>`;
  const all = html`${head}${runs.map((run) => lineHTML(id, run))}`;
  draw(lines, runs.length ? all : html`<p class="soft cron-none">还没有运行记录</p>`);
}

/** `name` and `describe` are the task's own, where they are known already. */
export async function cronHistory(id: string, name = "", describe = ""): Promise<void> {
  // Without a name or description, as for a task that the list doesn't contain, the separators go
  // too and the fixed words stand alone.
  const body = openDrawer(
    html`${!!name && html`<span data-no-i18n>${name}</span> · `}<span>运行历史</span>`,
    html`${!!describe && html`<span>${describe}</span> · `}<span>保留最近 200 条，连续的跳过和「脚本说无事」合成一行</span>`,
    nothing,
    undefined,
    true,
  );
  const showTask = ({ today, run_count }: CronTask): Promise<void> => {
    // `run_count` belongs to the task and not to its counts for today, so it is merged in to fill
    // the last placeholder.
    const counts = boldNumbers(
      "今天检查 {checks} 次 · 叫了分身 {agent} 次 · 有产出 {output} 次 · 失败 {failed} 次 · 累计 {run_count} 次",
      { ...today, run_count },
    );
    draw(
      body,
      html`<p class="soft">${counts}</p>
      <p class="cron-filter"><label><input type="checkbox" onchange="${on.cronHistoryFilter(id, theElement)}">只看有产出的</label> · <span>点一行看完整输出</span></p>
      <div id="cron-runs"><p class="soft">载入中…</p></div>`,
    );
    // The holder exists only after the draw above, so the lookup has to follow it. `false` matches
    // the checkbox, which starts unticked.
    return cronHistoryLoad(body.querySelector("#cron-runs")!, id, false);
  };
  await showOnce(body, () => readTask(id), showTask);
}

/**
 * The box is read when it changes, and the lines are replaced inside the same holder, so the
 * filter itself keeps its state.
 */
const cronHistoryFilter = (id: string, box: HTMLElement): Promise<void> =>
  cronHistoryLoad(document.getElementById("cron-runs")!, id, (box as HTMLInputElement).checked);

export const on = expose({ cronHistory, cronHistoryFilter });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
