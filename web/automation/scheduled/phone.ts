// Scheduled tasks on the phone, where the owner follows and steers them; writing one down is for the desktop.

import { addressQuery, safeDecode } from "../../core/address";
import { byName, type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { btn, pressable } from "../../core/page-parts/buttons";
import { theTick } from "../../core/page-parts/forms";
import { openPage } from "../../core/page-parts/pages";
import { statusPill } from "../../core/page-parts/pieces";
import { show, showOnce } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { mCloseSheet, mConfirm, mSheet } from "../../core/surfaces/phone-sheets";
import { fmtTime } from "../../core/words/format";
import { deleteTask, enableTask, isWanted, readTask, readTasks, steerTask, taskPath } from "./actions";
import { AGAIN_MS } from "./page";
import { CRON_RUNS, type CronRun, type CronTask, type CronTaskList } from "./records";
import { on as detail } from "./run-detail";
import { cronRel, cronTime, cronTimes, latestOf } from "./words";

/**
 * Goes out as `limit` when a task's sheet asks for its runs. The sheet draws what comes back
 * without cutting it again.
 */
const RUNS = 10;

/**
 * The order decides. A running task says so whatever came before, and a streak of failures
 * outranks the switch: a disabled task with `fail_streak` 3 shows "连续失败 3 次", and that it is off
 * is then left to timing().
 */
function badge({ running, fail_streak, enabled }: CronTask): Markup {
  if (running) return statusPill("going", "运行中");
  if (fail_streak > 0)
    return statusPill("failed", fail_streak > 1 ? `连续失败 ${fail_streak} 次` : "上次失败");
  return enabled ? statusPill("fine", "正常") : statusPill("over", "已停用");
}

/**
 * One remark at most, and the first that fits wins: a queued task says that it waits, even when it
 * is disabled. A running one gets none, since its badge tells that already. Without a `next_run`
 * the result is false, as elsewhere here for a part that isn't drawn.
 */
function timing({ running, queued, enabled, next_run }: CronTask): Part {
  if (running) return false;
  if (queued) return html` · <span>排队中，有空位就跑</span>`;
  if (!enabled) return html` · <span>已停用</span>`;
  return !!next_run && html` · <span>下次</span> ${html`<span>${cronRel(next_run)}</span>`}`;
}

/**
 * A task with a trigger shows both numbers of today, zeros too. The hint about a missing trigger
 * is for a task without one that the daemon has marked; other tasks get nothing.
 */
function counts({ has_trigger, needs_trigger, today }: CronTask): Part {
  if (has_trigger)
    return html` · <span>今天检查 ${today.checks} 次</span> · <span>叫了分身 ${today.agent} 次</span>`;
  return needs_trigger && html` · <span>没写触发器，每次都叫分身</span>`;
}

/** What came of a run; `many` says that its line stands for several. */
function outcome(run: CronRun, many: Part, tag: Part = false): Markup {
  // Failure is asked first, so a run that is marked idle but timed out still reads as an error.
  // `many` is drawn in the idle and skipped branch alone; elsewhere the count stays unsaid.
  const { status, error, summary, idle } = run;
  // Text from the record is kept from translation, while the panel's own fallback is not: with an
  // empty summary, own(summary, "已完成") gives a span without the attribute.
  const own = (text: string, otherwise = "") =>
    html`<span ${!!text && "data-no-i18n"}>${text || otherwise}</span>`;
  if (status === "failed" || status === "timeout")
    return html`<span class="err">${tag}${own(error || summary)}</span>`;
  if (status === "interrupted")
    return html`<span class="soft">${tag}<span>被打断：</span>${own(error || summary)}</span>`;
  if (idle || status === "skipped")
    return html`<span class="soft">${tag}${own(summary, "无事可做")}${many}</span>`;
  return html`<span>${tag}${own(summary, "已完成")}</span>`;
}

/**
 * For a merged line with `count` 4 the time is that of the latest run, and "（连续 4 次）" is handed to
 * outcome(), which decides whether it is drawn.
 */
function lastLine({ last_run: run }: CronTask): Markup {
  if (!run) return html`<span class="soft">还没跑过</span>`;
  const row = cronTimes(run) > 1 && html`<span>（连续 ${run.count} 次）</span>`;
  return html`<time>${fmtTime(latestOf(run))}</time> ${outcome(run, row)}`;
}

/** In a sheet it closes that first. */
function mCronRunBtn({ id, running }: CronTask, inSheet = false): Markup {
  return running
    ? btn("停止", on.mCronStop(id, inSheet), "stop")
    : btn("立即运行", on.mCronRun(id, inSheet), "plain", "play", "data-for-good");
}

/**
 * The name, the body and the history button share one call that opens the sheet. The switch also
 * passes its own element; by that mCronToggle knows that no sheet has to be closed.
 */
function rowHTML(task: CronTask): Markup {
  const { id, name, kind, describe, enabled } = task;
  const open = on.mCronDetail(id, name);
  return html`<div class="m-cron ${!enabled && "off"}"><header>${pressable(open, "m-cron-name", name, html`data-no-i18n`)}${badge(task)}
    <input type="checkbox" role="switch" class="sw" ${isWanted(task) && "checked"} aria-label="${name}" data-no-i18n onchange="${on.mCronToggle(id, theTick, theElement)}"></header>
    ${pressable(open, "m-cron-open", html`<span>${icon(kind === "every" ? "clock" : "calendar")}<span>${describe}</span>${timing(task)}${counts(task)}</span><span class="brief">${lastLine(task)}</span>`)}
    <div class="btns">${mCronRunBtn(task)}${btn("最近运行", open, "quiet", "history")}</div></div>`;
}

/**
 * The list is left empty here. `fill` in mCron draws the rows into it by key, so a later reading
 * can update rows without rebuilding the page around them.
 */
function listHTML({ tasks }: CronTaskList): Markup {
  if (!tasks.length)
    return html`<div class="empty">${icon("clock")}<h2>还没有定时任务</h2><p>在电脑上新建，或在聊天里跟分身说「帮我每天早上…」</p></div>`;
  return html`<div class="row-list"></div><p class="m-cron-note">新建和编辑请在电脑上做，或在聊天里跟分身说「帮我每天…」。</p>`;
}

/** `sub` is a task whose sheet opens, still encoded; with a run in the address the message centre shows that one. */
export async function mCron(sub: string): Promise<void> {
  const run = addressQuery().get("run");
  // Needs both a task and a run, and returns before a page is opened. If nothing is registered
  // under that name, the call does nothing.
  if (sub && run) return void byName.viewNotificationRun?.(safeDecode(sub), run);
  let wanted = safeDecode(sub);
  const screen = openPage({ title: "定时任务", back: "#/me" });
  await show(screen, readTasks, listHTML, {
    everyMs: AGAIN_MS,
    fill({ tasks }) {
      // The task's id is the key that ties a row to its earlier drawing from one reading to the
      // next.
      const rows = tasks.map((task) => ({ key: task.id, markup: rowHTML(task) }));
      // Without tasks listHTML draws the empty notice, which has no ".row-list"; the lookup would
      // then give null.
      if (rows.length > 0) drawRows(screen.querySelector(".row-list")!, rows, keepFocus);
      const task = tasks.find(({ id }) => id === wanted);
      // An id that isn't in the list still opens a sheet, with the id standing in for the name.
      if (wanted) mCronDetail(wanted, task?.name ?? wanted);
      // Emptied after the first filling; otherwise a later one would open the sheet again after
      // the owner has closed it.
      wanted = "";
    },
  });
}

/**
 * Triggers that get a word in front of the outcome. Others, such as "manual", find no entry and go
 * without.
 */
const TAGS: Readonly<Record<string, string>> = { catchup: "补跑", retry: "重试" };

function runHTML(id: string, run: CronRun): Markup {
  const tag = TAGS[run.trigger] && html`<span>${TAGS[run.trigger]}</span> · `;
  // A line for 3 runs gives " ×3", one for a single run gives false.
  const many = cronTimes(run) > 1 && ` ×${run.count}`;
  // The panel has to stay the very next element after the button: cronRunOpen finds it as the next
  // sibling, not by an id.
  return html`<button type="button" class="m-cron-run" aria-expanded="false" onclick="${detail.cronRunOpen(theElement, id, run.run_id)}"><time>${cronTime(run.started)}</time><span class="brief">${outcome(run, many, tag)}</span></button><div class="cron-run-panel" hidden></div>`;
}

/**
 * The sheet opens at once with its name, and its body follows when the task and its runs have both
 * arrived. If either request fails, neither part is drawn.
 */
async function mCronDetail(id: string, name: string): Promise<void> {
  const sheet = mSheet(html`<div class="m-cron-sheet"><h2 data-no-i18n>${name}</h2><div></div></div>`);
  // The direct child `div` left empty in the markup above; the heading beside it stays as it is
  // when the body is drawn.
  const body = sheet.querySelector(".m-cron-sheet > div")!;
  await showOnce(
    body,
    () => Promise.all([readTask(id), api(taskPath(id, `/runs?limit=${RUNS}`))]),
    ([task, runs]) => draw(body, detailHTML(task, fit(CRON_RUNS, runs).runs)),
  );
}

/**
 * Its buttons act from within the sheet: run and stop get `true` for that, and the switch gets no
 * element. It asks for the opposite of the state that was read when the sheet opened.
 */
function detailHTML(task: CronTask, runs: readonly CronRun[]): Markup {
  const { id, name, describe, skills, prompt, enabled } = task;
  const lines = runs.length ? runs.map((run) => runHTML(id, run)) : html`<p class="soft">还没跑过</p>`;
  return html`<p class="soft"><span>${describe}</span>${skills.map((skill) => html` · <span data-no-i18n>${skill}</span>`)}</p>
    <p class="m-cron-prompt" data-no-i18n>${prompt}</p><h3>最近运行</h3><div>${lines}</div>
    <div class="btns">${mCronRunBtn(task, true)}${btn(enabled ? "停用" : "启用", on.mCronToggle(id, !enabled))}${btn("删除", on.mCronDelete(id, name), "danger")}</div>
    <p class="m-cron-note">编辑请在电脑上做</p>`;
}

async function mCronDelete(id: string, name: string): Promise<void> {
  // Taken before the question is asked, so that it is the sheet the owner pressed the button in,
  // or null.
  const sheet = document.querySelector(".m-cron-sheet");
  const text = html`<span>删掉「</span><span data-no-i18n>${name}</span><span>」和它的运行记录？正在跑的话会先停下，分身留的笔记会保留。</span>`;
  if (!(await mConfirm("删除定时任务", text, { danger: true }))) return;
  // mCloseSheet isn't told which sheet to close, so it is called only while the one remembered
  // above is still in the document, and only after a deletion that succeeded.
  if ((await deleteTask(id, false)) && sheet?.isConnected) mCloseSheet();
}

/** The buttons of the sheet close it first. */
function mCronToggle(id: string, enabled: boolean, box?: HTMLElement): Promise<void> {
  // No box means that the call came from the sheet. From the list, the box goes on to enableTask.
  if (!box) mCloseSheet();
  return enableTask(id, { enabled, box });
}

function mCronRun(id: string, inSheet: boolean): Promise<void> {
  // Closed before the request goes out, so the owner is back on the list while it is under way.
  if (inSheet) mCloseSheet();
  return steerTask(id, "run", "已开始运行");
}

function mCronStop(id: string, inSheet: boolean): Promise<void> {
  if (inSheet) mCloseSheet();
  return steerTask(id, "stop", "已停止，不算失败");
}

/**
 * The functions above use `on` before this line, which works because they run only when something
 * is drawn or pressed, after the module has loaded. A new handler must be added here to be
 * reachable from markup through `on`.
 */
const on = expose({ mCronDetail, mCronDelete, mCronToggle, mCronRun, mCronStop });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
