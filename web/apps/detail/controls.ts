// Starting, stopping and removing an app. Stopping ends the run of this app alone; removing one says beforehand what goes
// with it. The two layouts ask and report in their own words.

import { byName, type Exposed, expose } from "../../core/by-name";
import { sayFor } from "../../core/input/button-words";
import { html, type Markup } from "../../core/markup";
import { reread } from "../../core/page";
import { api, isDefinite } from "../../core/requests/daemon";
import { deed, hasBecome, hasEnded, isGone } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { replacePage } from "../../core/surfaces/history";
import { mConfirm } from "../../core/surfaces/phone-sheets";
import { messageOf, toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { refreshHomeAppEntry } from "../home-entry";
import { isOpen, refreshApp } from "../open-app";
import { apps, titleKnownOf } from "../state";
import { stillWaits } from "../still-waits";
import { UNINSTALL_PLAN, type UninstallPlan } from "./records";
import { pathOf, readDetail } from "./state";

/** It no longer runs by itself, and what it is doing ends. */
const stopApp = (name: string, failed: string): Promise<boolean | undefined> =>
  deed(
    failed,
    async (send) => {
      // Failures that leave open whether the order arrived. They are thrown only after both orders
      // have been sent.
      const lost: unknown[] = [];
      // Without an answer to the first, the second is needed all the same.
      const order = (what: "pause" | "stop") =>
        send(`${pathOf(name)}/${what}`, "POST").catch((failure) => {
          // A definite failure ends this order at once. Any other is only noted and the order
          // resolves, so a lost "pause" doesn't keep "stop" from being sent.
          if (isDefinite(failure)) throw failure;
          lost.push(failure);
        });
      // Pausing goes first: the other way round, the app could begin another run by itself between
      // the two orders.
      await order("pause");
      await order("stop").catch(async (failure) => {
        // Most often it is doing nothing, which is no failure.
        const { running } = await readDetail(name).catch(() => ({ running: true }));
        // If the detail can't be read either, the app is taken to be running, so the failure isn't
        // swallowed. With a lost "pause" this message would claim too much, since nobody knows
        // whether the app is paused; the lost failure is thrown below instead.
        if (running && lost.length === 0)
          throw new Error(
            t("以后不自动运行了，但这一次没停下来：{message}", { message: messageOf(failure) }),
          );
      });
      if (lost.length > 0) throw lost[0];
      return true;
    },
    {
      look: hasEnded(async () => {
        // True while the stop is still incomplete: it takes both, the app paused and no run under
        // way.
        const { paused, running } = await readDetail(name);
        return !paused || running;
      }),
      stops: true,
    },
  );

/** It runs by itself again, and makes up for what it has missed. True when the daemon hasn't said how much that is. */
const resumeApp = (name: string, failed: string): Promise<unknown> =>
  deed(failed, (send) => send(`${pathOf(name)}/resume`, "POST"), {
    look: hasEnded(async () => (await readDetail(name)).paused),
  });

const sayResumed = (name: string): void =>
  toast(t("「{name}」已恢复 · 以后按计划自动运行", { name: titleKnownOf(name) }), "success");

async function setAppRun(name: string): Promise<void> {
  // Taken before the first wait, so that it can tell later whether the owner is still there for
  // the answer.
  const waits = stillWaits();
  const reply = await resumeApp(name, "运行失败: {message}");
  if (reply === undefined) return;
  const { replay_queued: queued, replay_error: error } = fit({ replay_queued: 0, replay_error: "" }, reply);
  // The bare `true` has to be sorted out first, because it carries no figures: further down it
  // could pass for "nothing to catch up on". An error goes before the count, so a replay that
  // failed isn't announced as a success.
  if (reply === true) sayResumed(name);
  else if (error) toast(t("应用已启动，但积压回放失败: {error}", { error }), "error");
  else if (queued > 0) toast(t("▶ 应用已启动 · {queued} 条落后订阅已入队", { queued }), "success");
  else toast("▶ 应用已启动 · 所有订阅已追平", "success");
  // The log opens by itself only when there is a replay to watch and the owner hasn't gone on to
  // something else.
  if (queued > 0 && waits()) byName.openLogDrawer?.(`app-${name}`, t("启动回放 · 实时监控"));
  await refreshApp(name);
}

/** Whether a run has begun. A short one may be over by now. */
export const hasBegun = (name: string) =>
  hasBecome(
    apps._appsList.find((one) => one.name === name)?.last_status === "running",
    async () => (await readDetail(name)).running,
    (is) => is || undefined,
  );

/** Once, whether or not it runs by itself. */
const runOnce = (name: string, at?: Element | null): Promise<unknown> =>
  deed("触发失败：{message}", (send) => send(`${pathOf(name)}/run`, "POST", {}), {
    at,
    look: hasBegun(name),
  });

async function appRunNow(name: string): Promise<void> {
  // Compared with undefined, not tested for truth: an empty answer from the daemon is still a run
  // that was triggered.
  if ((await runOnce(name)) !== undefined) await refreshApp(name);
}

async function setAppStop(name: string): Promise<void> {
  if (await stopApp(name, "停止失败: {message}"))
    toast(t("⏹ 应用 {name} 已停止 · 以后不自动运行", { name: titleKnownOf(name) }));
  // Also after a failure: the pause may have taken hold although the current run went on, and the
  // page has to show that.
  await refreshApp(name);
}

/**
 * `paused` is the state the button was drawn for and decides the direction. A failed resume leaves
 * the page as it is, while a failed stop still rereads it, since half of it may have worked.
 */
async function mAppTogglePause(name: string, paused: boolean): Promise<void> {
  if (paused) {
    if ((await resumeApp(name, "运行失败：{message}")) === undefined) return;
    sayResumed(name);
  } else if (await stopApp(name, "停止失败：{message}"))
    toast(t("「{name}」已停止 · 以后不自动运行", { name: titleKnownOf(name) }), "success");
  await refreshApp(name);
}

/** By then the run shows in what the daemon says. */
const STARTED_MS = 1500;

async function mAppRun(name: string): Promise<void> {
  // Looked up before the wait, so the words and the lock go to the button that was pressed, even
  // if the page is redrawn meanwhile. The phone page must hold this id.
  const button = document.getElementById("m-runbtn") as HTMLButtonElement;
  if ((await runOnce(name, button)) === undefined) return;
  sayFor(STARTED_MS, button, t("已触发，运行中…"));
  button.disabled = true;
  // The button stays locked for as long as it shows its words. Only then is the app read again;
  // read at once, it might not show the run yet.
  await new Promise((done) => setTimeout(done, STARTED_MS));
  button.disabled = false;
  await refreshApp(name);
}

/**
 * What differs between the layouts. `doneWith` must contain {gone}, which takes the names of the
 * removed collectors; a `confirm` that resolves to false ends the removal before anything is
 * deleted.
 */
interface Words {
  readonly noPlan: string;
  readonly failed: string;
  readonly done: string;
  readonly doneWith: string;
  readonly confirm: (title: string, plan: UninstallPlan) => Promise<boolean>;
}

/**
 * Makes a layout's handler from its words. The order is the same for both: fetch the plan, ask
 * with it, delete, report.
 */
const uninstall =
  ({ noPlan, failed, done, doneWith, confirm }: Words) =>
  async (name: string): Promise<void> => {
    const waits = stillWaits();
    const reply = await deed(noPlan, () => api(`${pathOf(name)}/uninstall-plan`));
    // Without a plan there is no question and so no deletion. If the owner has moved on while it
    // was being fetched, no dialog comes up over the other page.
    if (reply === undefined || !waits()) return;
    const plan = fit(UNINSTALL_PLAN, reply);
    if (!(await confirm(t("删除「{title}」？", { title: plan.display_name || name }), plan))) return;
    const deleted = await deed(failed, (send) => send(pathOf(name), "DELETE"), {
      look: isGone(() => readDetail(name)),
    });
    if (deleted === undefined) return;
    // It may have been the home app.
    refreshHomeAppEntry();
    const { deleted_collectors: gone } = fit({ deleted_collectors: [""] }, deleted);
    toast(gone.length > 0 ? t(doneWith, { gone: gone.join("、") }) : done, "success");
    // The page of a removed app is replaced rather than left in the history, so that going back
    // doesn't lead to it. Anywhere else the current view is just read again.
    if (isOpen(name)) replacePage("#/apps");
    else await reread();
  };

const items = (plan: UninstallPlan): Markup =>
  html`<ul>${plan.delete_items.map((item) => html`<li data-no-i18n>${item}</li>`)}</ul>`;

const openAppUninstall = uninstall({
  noPlan: "无法生成删除清单: {message}",
  failed: "删除失败: {message}",
  done: "应用已完整删除",
  doneWith: "应用已完整删除 · 已删除独占采集器 {gone}",
  // Says outright when no collector goes along, since that is part of what the owner agrees to.
  // Collectors that stay, and the note on the market, appear only when the plan has them.
  confirm: (title, plan) => {
    const { delete_collectors: goes, keep_collectors: stays, market_entry_kept: listed } = plan;
    const block = (look: string, name: string, ids: readonly string[]) =>
      html`<p class="fate ${look}"><b>${name}</b><span data-no-i18n>${ids.join("、")}</span></p>`;
    const body = html`<div class="uninstall"><p class="fate goes"><b>! 删除后本机数据无法恢复</b><small>再次安装会作为全新安装重新采集和运行。</small></p>${items(plan)}
      ${goes.length > 0 ? block("goes", "一并删除的独占采集器与 Lake", goes) : html`<p class="fate"><b>独占采集器</b><span>没有需要一并删除的独占采集器</span></p>`}
      ${stays.length > 0 && block("stays", "继续保留的共享或原有采集器与 Lake", stays)}
      ${listed && html`<small>如应用已发布到广场，广场版本不会自动下架；这里只删除本机副本。</small>`}</div>`;
    return uiConfirm({ title, body, okText: "确认删除应用", danger: true, wide: true });
  },
});

const mAppUninstall = uninstall({
  noPlan: "无法生成删除清单：{message}",
  failed: "删除失败：{message}",
  done: "应用已删除",
  doneWith: "应用已删除 · 已删独占采集器 {gone}",
  confirm: (title, plan) => {
    const { delete_collectors: goes, keep_collectors: stays } = plan;
    // An empty list gives false, which draws nothing, so the shorter phone sheet has no line for
    // it.
    const line = (name: string, ids: readonly string[]) =>
      ids.length > 0 && html`<p><span>${name}</span><span data-no-i18n>${ids.join("、")}</span></p>`;
    const body = html`<div class="uninstall"><p><b>删除后本机数据无法恢复</b>，再装是全新安装。</p>${items(plan)}${line("一并删除独占采集器：", goes)}${line("保留共享采集器：", stays)}</div>`;
    return mConfirm(title, body, { okText: "确认删除", danger: true });
  },
});

/**
 * Has to stand below the two uninstall handlers: they are constants and don't exist before their
 * lines have run.
 */
export const on = expose({
  appRunNow,
  setAppRun,
  setAppStop,
  mAppTogglePause,
  mAppRun,
  openAppUninstall,
  mAppUninstall,
});
/**
 * Types only: it makes these names known to whoever calls them through `byName`.
 */
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
