// The desktop's page of scheduled tasks: what the Vozud does by the clock, how each task stands, and what came of it.

import { addressQuery, safeDecode } from "../../core/address";
import { byName, type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus, keyOf } from "../../core/drawing/keyed";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import { btn, iconBtn } from "../../core/page-parts/buttons";
import { theTick } from "../../core/page-parts/forms";
import { openPage } from "../../core/page-parts/pages";
import { statusPill, type Tone } from "../../core/page-parts/pieces";
import { show } from "../../core/page-parts/show";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { fmtMs, fmtTime, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { deleteTask, enableTask, isWanted, readTasks, steerTask, tasks } from "./actions";
import { on as editor } from "./editor";
import { cronHistory, on as history } from "./history";
import type { CronTask, CronTaskList } from "./records";
import { CRON_TEMPLATES } from "./templates";
import { boldNumbers, CRON_TRIGGER_ZH, cronPerDay, cronRel, cronTimes, latestOf, scriptIdle } from "./words";

/**
 * Milliseconds between two readings of the list while the page is shown.
 */
export const AGAIN_MS = 10_000;

const hinted = (tone: Tone, word: Part, hint: string): Markup =>
  html`<span title="${hint}">${statusPill(tone, word)}</span>`;

/**
 * Elapsed time is rounded to whole seconds before formatting, so 61,400 ms is shown as 61,000. A
 * start that lies ahead of this machine's clock counts as zero and not as a negative time.
 */
function runningBadge({ running_since, last_skip }: CronTask): Markup {
  const since = timeOf(running_since)?.getTime();
  const elapsed =
    since === undefined ? "" : fmtMs(Math.max(0, Math.round((Date.now() - since) / 1000)) * 1000);
  // Only a skip that began during the current run counts; an older one belongs to an earlier run.
  // Without a known start neither the time nor the skips are shown.
  const skipped = since !== undefined && last_skip && Date.parse(last_skip.started) >= since;
  return statusPill(
    "going",
    html`<span>运行中</span>${!!elapsed && ` · ${elapsed}`}${!!skipped && html` · <span>期间跳过 ${cronTimes(last_skip)} 次</span>`}`,
  );
}

function failureBadge({ fail_streak, backoff_until, retry_at, retry_trigger }: CronTask): Markup {
  // A backoff takes precedence over a planned retry. `retry_at` is shown only if its trigger
  // really is "retry", since the field alone doesn't say what kind of run is coming.
  const next = backoff_until
    ? html` · <span>${cronRel(backoff_until)}</span><span>再试</span>`
    : !!retry_at && retry_trigger === "retry" && html` · <span>${cronRel(retry_at)}</span><span>重试</span>`;
  // One failure reads "上次失败"; from two on the number is given, as in "连续失败 3 次".
  const word = html`<span>${fail_streak > 1 ? `连续失败 ${fail_streak} 次` : "上次失败"}</span>${next}`;
  return hinted("failed", word, "连续失败会自动推迟下一次；连续失败 5 次且超过 1 小时才会自动停用");
}

function cronStatusBadges(task: CronTask): Markup {
  const { running, fail_streak, enabled, missing_skills, needs_trigger } = task;
  const costly = "一小时以内的任务没写触发器：每次到点都叫分身，很烧 token";
  // Failure replaces "正常", which needs a task that is enabled, not running and without a streak.
  // The other badges are independent: a running task can still show its failures, and a disabled
  // one keeps them beside "已停用".
  return html`${running && runningBadge(task)}${fail_streak > 0 ? failureBadge(task) : !running && enabled && statusPill("fine", "正常")}${
    missing_skills.length > 0 && statusPill("soon", "技能未装")
  }${needs_trigger && hinted("soon", "每次都叫分身", costly)}${!enabled && statusPill("over", "已停用")}`;
}

/**
 * Turns the last run into one line. The status is tested before the idle marks, so a failed or
 * interrupted run is never described as having had nothing to do, and script idle comes before
 * plain idle because its wording is the more exact one.
 */
function cronLastLine({ last_run: run }: CronTask): Markup {
  if (!run) return html`<p class="cron-last soft"><span>上次</span> <span>还没跑过</span></p>`;
  const { trigger, status, error, summary, idle } = run;
  // Only make-up runs and retries are named here.
  const extra = ["catchup", "retry"].includes(trigger) && html`·<span>${CRON_TRIGGER_ZH[trigger]}</span>`;
  // The mark against translation is set only if the run left text of its own; the fallback word
  // has to stay translatable.
  const own = (text: string, otherwise: string) =>
    html`<span ${!!text && "data-no-i18n"}>${text || otherwise}</span>`;
  const row = cronTimes(run) > 1 && html`<span>（连续 ${run.count} 次）</span>`;
  const [look, text] =
    status === "failed" || status === "timeout"
      ? ["err", own(error || summary, "失败")]
      : status === "interrupted"
        ? ["soft", html`<span>被打断：</span>${own(error || summary, "")}`]
        : status === "skipped"
          ? ["soft", own(summary, "")]
          : scriptIdle(run)
            ? ["soft", html`<span>脚本说无事，没叫分身</span>${row}`]
            : idle
              ? ["soft", html`<span>无事可做</span>`]
              : ["", own(summary, "已完成")];
  return html`<p class="cron-last brief"><span class="soft"><span>上次</span>${extra}</span> <time>${fmtTime(latestOf(run))}</time> <span class="${look}">${text}</span></p>`;
}

/**
 * A running task shows no time here, since its badge already tells how long it has been going.
 * Queued comes before enabled, so a waiting run is announced even if the task has been switched
 * off.
 */
function timingHTML({ running, queued, enabled, next_run }: CronTask): Part {
  if (running) return false;
  if (queued)
    return html`<span title="同时在跑的任务已满，有空位马上跑，不会跳过">排队中 · 有空位就跑</span>`;
  return enabled
    ? html`<span><span>下次</span> <b>${cronRel(next_run)}</b></span>`
    : html`<span>已停用</span>`;
}

function cronCard(task: CronTask): Markup {
  const { id, name, kind, describe, skills, missing_skills, has_trigger, trigger, enabled, today, running } =
    task;
  // Without a trigger each check calls the Vozud, so a separate number of calls would only repeat
  // the checks. The names in braces must be fields of `today`.
  const counts = has_trigger
    ? "今天检查 {checks} 次 · 叫了分身 {agent} 次 · 有产出 {output} 次"
    : "今天 {checks} 次 · 有产出 {output} 次";
  const skill = (one: string) => {
    const missing = missing_skills.includes(one);
    return html`<span class="cron-chip ${missing && "miss"}"><span data-no-i18n>${one}</span>${missing && html` · <span>未装</span>`}</span>`;
  };
  // A piece of attribute markup, not an element: `btn` receives it as its last argument for the
  // stop button, where the other button passes "data-for-good".
  const stop = html`title="停掉这次运行，记为被打断，不算失败"`;
  // The switch's position comes from isWanted, while the dimmed look and the switch's title follow
  // `enabled`, so the two can differ. The title goes through `t` by hand because the input is
  // marked against translation for the sake of the name in its label.
  return html`<article class="cron-card ${!enabled && "off"}">
    <header><h2 data-no-i18n>${name}</h2>${cronStatusBadges(task)}
      <input type="checkbox" role="switch" class="sw" ${isWanted(task) && "checked"} title="${t(enabled ? "停用" : "启用")}" aria-label="${name}" data-no-i18n onchange="${on.cronToggle(id, theTick, theElement)}"></header>
    <p class="cron-when">${icon(kind === "every" ? "clock" : "calendar")}<span>${describe}</span>${skills.map(skill)}${has_trigger && html`<span class="cron-chip" title="${trigger.command}">先脚本判断</span>`}</p>
    ${cronLastLine(task)}
    <p class="cron-counts">${boldNumbers(counts, today)}${today.failed > 0 && html`<span class="err">失败 ${today.failed} 次</span>`}${timingHTML(task)}<span>${cronPerDay(task)}</span></p>
    <div class="btns">${running ? btn("停止", on.cronStop(id), "stop", undefined, stop) : btn("立即运行", on.cronRunNow(id), "plain", "play", "data-for-good")}${btn("历史", history.cronHistory(id, name, describe), "quiet", "history")}${btn("编辑", editor.cronEdit(id), "quiet", "edit")}${iconBtn("trash", "删除", on.cronDelete(id, name))}</div></article>`;
}

function cronEmpty(): Markup {
  // The empty id stands for a new task, and the index tells the editor which template to begin
  // with.
  const card = ({ name, desc, when, icon: sign }: (typeof CRON_TEMPLATES)[number], i: number) =>
    html`<button type="button" onclick="${editor.cronEdit("", i)}"><b>${name}</b><span>${desc}</span><small>${icon(sign)}<span>${when}</span></small></button>`;
  return html`<div class="cron-empty"><div class="empty">${icon("clock")}<h2>还没有定时任务</h2><p>用你自己的话写一件事，定好什么时候做、要用哪些技能。到点分身去做，做完在这里留一条记录；值得说的会到消息中心和手机上。</p></div>
    <div class="cron-templates">${CRON_TEMPLATES.map(card)}</div><p class="soft">或者直接在聊天里跟分身说「帮我每天早上…」，它会拟一条任务让你确认。</p></div>`;
}

/**
 * `tasks` here is the list from the answer and hides the imported `tasks`, which drawTasks uses
 * for `made`. With no tasks a sentence replaces the row of zeros; the model is shown in either
 * case.
 */
function statsHTML({ tasks, summary, model }: CronTaskList): Markup {
  const totals = boldNumbers(
    "{total} 个任务 · {running} 个在跑 · 今天检查 {today_checks} 次 · 叫了分身 {today_agent} 次 · 有产出 {today_output} 次",
    summary,
  );
  return html`<p class="cron-stats">${tasks.length ? totals : html`<span>让分身到点做一件事。</span>`} · <span>模型：</span><b ${!!model && "data-no-i18n"}>${model || "宿主默认"}</b> <a href="#/brain">去设置 ›</a></p>`;
}

/**
 * Holds only the two places that drawTasks looks up by id on each reading, so refreshing the list
 * doesn't rebuild the page around it.
 */
const FRAME = html`<div id="cron-stats"></div><div id="cron-list"></div>`;

/** The cards keep their elements, so nobody loses a button that they are about to press. */
function drawTasks(list: CronTaskList): void {
  drawChanged(document.getElementById("cron-stats")!, statsHTML(list));
  const rows = list.tasks.map((task) => ({ key: task.id, markup: cronCard(task) }));
  const cards = document.getElementById("cron-list")!;
  // The invitation for an empty list is a row too, under the empty key, so the first real task
  // replaces it like any other row.
  drawRows(cards, rows.length ? rows : [{ key: "", markup: cronEmpty() }], keepFocus);
  // `made` holds the id of a card to bring into view. If this list doesn't have it yet, the id
  // stays for the next reading; once the card is found it is cleared, so later refreshes don't
  // scroll the page again.
  const made = tasks.made && [...cards.children].find((card) => keyOf(card) === tasks.made);
  if (!made) return;
  made.scrollIntoView({ block: "nearest" });
  tasks.made = "";
}

/** `sub` is a task whose history opens, still encoded; with a run in the address the message centre shows that one. */
export async function viewCron(sub: string): Promise<void> {
  const run = addressQuery().get("run");
  // Leaves before openPage, so this page is neither drawn nor read for such an address.
  if (sub && run) return void byName.viewNotificationRun?.(safeDecode(sub), run);
  const body = openPage({
    title: "定时任务",
    soft: "用你自己的话写一件事，定好什么时候做。到点分身去做，做完留一条记录。",
    actions: btn("新建任务", editor.cronEdit(), "main", "plus"),
    back: "#/me",
  });
  // Decoded once so that it can be compared with the plain ids in the list.
  let wanted = safeDecode(sub);
  await show(body, readTasks, () => FRAME, {
    everyMs: AGAIN_MS,
    fill(list) {
      drawTasks(list);
      // The list only supplies the name and description. An id that isn't in it still opens the
      // drawer, and cronHistory then reads the task by itself.
      const task = list.tasks.find(({ id }) => id === wanted);
      // The owner may have begun to write another one meanwhile.
      if (wanted && !document.getElementById("drawer")) cronHistory(wanted, task?.name, task?.describe);
      // Cleared after the first fill, whether or not the drawer was opened; otherwise the next
      // refresh would reopen a history that has just been closed.
      wanted = "";
    },
  });
}

/**
 * `enabled` is the state that the switch has just been given, and the box goes along so that
 * enableTask has the element at hand.
 */
const cronToggle = (id: string, enabled: boolean, box: HTMLElement): Promise<void> =>
  enableTask(id, { enabled, failed: "操作失败: {message}", box });

const cronRunNow = (id: string): Promise<void> => steerTask(id, "run", "已开始运行，结果稍后出现在「上次」");

const cronStop = (id: string): Promise<void> =>
  steerTask(id, "stop", "已停止这次运行（记为被打断，不算失败）");

async function cronDelete(id: string, name: string): Promise<void> {
  const body = html`<p><span>删掉「</span><span data-no-i18n>${name}</span><span>」和它的运行记录？正在跑的话会先停下。</span></p>
    <label class="cron-workspace"><input type="checkbox" id="cron-workspace">连工作目录（分身留的笔记）一起删</label>`;
  // The dialog is gone by the time of the answer.
  const asked = uiConfirm({ title: "删除定时任务", danger: true, okText: "删除", body });
  const box = document.getElementById("cron-workspace") as HTMLInputElement;
  // The tick is read after the answer from the element kept above, so a change made just before
  // confirming counts. Without a yes nothing is deleted.
  if (await asked) await deleteTask(id, box.checked);
}

/**
 * cronCard uses `on` although it stands further up; that works because it reads it only when a
 * card is drawn, after the module has loaded.
 */
export const on = expose({ cronToggle, cronRunNow, cronStop, cronDelete });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
