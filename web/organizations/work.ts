// The owner's agent at work for an organization, on this machine: what it does or why it can't, a switch to pause it, and a
// way to take up what was interrupted. It can be reached as well while the organization itself can't.

import { latest } from "../core/asking";
import { byName, type Exposed, expose, Script, theValue } from "../core/by-name";
import { drawRows, keepFocus, type Row } from "../core/drawing/keyed";
import { drawChanged, html, type Markup } from "../core/markup";
import { every } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { options } from "../core/page-parts/pages";
import { api } from "../core/requests/daemon";
import { deed, hasBecome, type Send } from "../core/requests/deed";
import { fit, isRecord } from "../core/shape";
import {
  failWorded,
  isDenied,
  ORG_WORK,
  type OrgWorkState,
  organizationError,
  organizationPath,
} from "./records";
import { type OrgView, organizationIsActive, organizations, type WorkPanel } from "./state";

const POLL_MS = 5000;
/** A pause that hangs is pressed again. */
const PAUSES_MS = 3000;

/**
 * Looked up anew at each call, since another view may have come on screen. Undefined without a
 * view, or when work was never started for it.
 */
const panel = (): WorkPanel | undefined => organizations._organizationView?.work;
/**
 * Each call returns a check that holds until the next call. Stopping and a finished change call it
 * just to outdate the reads that are still out.
 */
const ask = latest();

/**
 * Can be called again for the same view: the old poll ends first, and `??=` keeps the panel with
 * its last known work, refusal and chosen run.
 */
export function organizationStartWork(view: OrgView): void {
  organizationStopWork(view);
  view.work ??= {
    view,
    isReading: false,
    isSaving: false,
    unread: "",
    refused: "",
    run: "",
    isUnfolded: false,
  };
  view.work.poll = every(POLL_MS, organizationLoadWork);
  organizationLoadWork();
}

/**
 * The panel stays on the view. Without its `poll` it no longer counts as running, so late answers
 * aren't drawn and no change can begin.
 */
export function organizationStopWork(view: OrgView | null): void {
  if (!view?.work) return;
  view.work.poll?.();
  view.work.poll = undefined;
  // Answers that are still out no longer count.
  ask();
}

const isRunning = (it: WorkPanel | undefined): it is WorkPanel => !!it?.poll && organizationIsActive(it.view);

const pathOf = ({ view }: WorkPanel): string => organizationPath(view.id, "work");

/** Shows how the work stands, unless something newer was asked in the meantime. */
export async function organizationLoadWork(): Promise<void> {
  const it = panel();
  // One read at a time: a poll that falls due during a read or a change is skipped, not queued. A
  // read during a change could bring back the status from before it.
  if (!isRunning(it) || it.isReading || it.isSaving) return;
  const isLatest = ask();
  it.isReading = true;
  try {
    const work = readWork(await api(pathOf(it)));
    // Clears only `unread`. A refused change stays told until the next change begins.
    if (isLatest()) Object.assign(it, { work, unread: "" });
  } catch (failure) {
    const error = organizationError(failure);
    // A denial concerns the whole organization and goes to the page's own failure handling. Any
    // other failure is only noted, and the last known work stays on screen.
    if (isLatest() && isDenied(error)) byName.organizationShowFailure?.(it.view, failure);
    else if (isLatest()) it.unread = error.message;
  }
  // Also reset when the answer is outdated; otherwise every later poll would return at the top.
  it.isReading = false;
  if (isLatest() && isRunning(it)) render(it);
}

/**
 * Only a pause passes `stops`, which frees the buttons after 3 seconds even without an answer.
 * Resuming keeps them at rest until its request is over.
 */
const organizationSwitchWork = (enabled: boolean): Promise<void> =>
  change(
    (send, path) => send(path, "PUT", { enabled }),
    ({ status }) => status.enabled === enabled,
    !enabled,
  );

function organizationRetryWork(): Promise<void> {
  // Taken once, so that the check compares with the run that was sent, even if the owner picks
  // another one meanwhile.
  const run_id = panel()?.run;
  return change(
    (send, path) => send(`${path}/retry`, "POST", { run_id }),
    ({ status }) => status.running && status.run_id === run_id,
  );
}

const save = latest();

/** While a change is saved, the buttons rest. Returns what ends that. */
function beginSaving(it: WorkPanel): () => void {
  // Searched for each time, because drawing may have replaced the element.
  const button = () => it.view.host.querySelector<HTMLElement>(".org-work-state button");
  const hadFocus = document.activeElement === button();
  const isLast = save();
  Object.assign(it, { refused: "", isSaving: true });
  render(it);
  return () => {
    // If a pause hangs, is freed after 3 seconds and pressed again, the first request's late end
    // must not free the buttons while the second is still out.
    if (isLast()) it.isSaving = false;
    if (!isRunning(it)) return;
    render(it);
    // A button that gets disabled can lose the focus to the body. It is given back only from
    // there, so it isn't taken from anything the owner has moved to since.
    if (hadFocus && document.activeElement === document.body) button()?.focus({ preventScroll: true });
  };
}

/** `isDone` tells by how the work stands whether it was changed, for when the answer gets lost. */
async function change(
  how: (send: Send, path: string) => Promise<unknown>,
  isDone: (work: OrgWorkState) => boolean,
  stops = false,
): Promise<void> {
  const it = panel();
  // The last known work is needed as the state from which `hasBecome` starts, so nothing can be
  // changed before a first good read.
  if (!isRunning(it) || !it.work) return;
  const end = beginSaving(it);
  // For a pause `end` runs twice, by this timer and when the request is over. The second run just
  // draws once more.
  if (stops) setTimeout(end, PAUSES_MS);
  const path = pathOf(it);
  let denial: unknown;
  // `at` gets only the words of an error, so a denial is kept here as a whole before it is thrown
  // on.
  const heard = (failure: unknown): never => {
    if (isDenied(organizationError(failure))) denial = failure;
    return failWorded(failure);
  };
  const work = await deed("组织工作没改成", async (send) => readWork(await how(send, path).catch(heard)), {
    at(error) {
      if (denial) {
        byName.organizationShowFailure?.(it.view, denial);
        return organizationIsActive(it.view);
      }
      // Kept even if the view has stopped, and drawn should the same view start its work again.
      it.refused = error;
      if (isRunning(it)) render(it);
      return isRunning(it);
    },
    stops,
    look: hasBecome(
      it.work,
      async () => readWork(await api(path)),
      (now) => isDone(now) && now,
    ),
  });
  if (work) {
    // What is still being read tells of the time before.
    ask();
    Object.assign(it, { work, unread: "" });
  }
  // Comes after the new work is set, because `end` draws the panel.
  end();
}

function readWork(reply: unknown): OrgWorkState {
  // Checked before `fit`, which fills gaps from the template: a reply without `enabled` would
  // otherwise read as false and be shown as paused.
  if (!isRecord(reply) || !isRecord(reply.status) || typeof reply.status.enabled !== "boolean")
    throw new Error("本机服务返回了无效的组织工作状态");
  return fit(ORG_WORK, reply);
}

type Message = readonly [title: string, explanation: string];

const RECOVERY: Message = ["有工作需要恢复", "先核实组织中已提交的进展与成果，再选择对应工作重试。"];

/**
 * By the code in `status.error`. An unknown code falls through to the checks of the state, and to
 * the general message for errors if none of them fits.
 */
const ERRORS = new Map<string, Message>([
  [
    "scoped_runner_required",
    [
      "我的 Agent 还没准备好，暂时接不了组织工作",
      "到「我的 → 分身的大脑」选一个 Agent（如 ZOD 或 VelAgent）；分配给你的工作会一直保留，选好后自动开始。",
    ],
  ],
  [
    "identity_unavailable",
    ["个人 Agent 身份尚未就绪", "请检查个人身份设置；组织工作使用你已有的同一个 Agent。"],
  ],
  ["authorization_changed", ["组织授权需要确认", "成员资格、岗位或节点身份已改变，请重新核实连接与授权。"]],
  ["organization_unavailable", ["暂时连不上组织", "连接恢复后继续接收工作，已记录的请求会保留。"]],
  [
    "agent_busy",
    [
      "组织里已有一轮工作在进行中",
      "这台机器同一时间只跑一轮组织工作。等在跑的那一轮结束、或它的执行租约到期后，排队的工作会自动接上，不用做什么。",
    ],
  ],
  ["recovery_required", RECOVERY],
  ["execution_failed", ["本次组织工作未完成", "已保留本机执行记录；核实已提交结果后再恢复。"]],
  ["local_worker_unavailable", ["本机工作服务暂时不可用", "请检查是否有另一个个人澄枢进程正在处理该组织。"]],
  [
    "local_storage_unavailable",
    ["无法读取本机工作记录", "请检查个人数据目录的可用性；已有记录不会被自动重建。"],
  ],
]);

const isInterrupted = (state: string): boolean => state === "recovery_required" || state === "interrupted";

/** What to tell the owner. That they have paused it goes before whatever else is wrong. */
function organizationWorkMessage({ enabled, error, state, running }: OrgWorkState["status"]): Message {
  if (!enabled) return ["组织工作已暂停", "已暂停接收和执行这个组织的工作；随时可恢复。"];
  // A known code goes before the state: with "agent_busy" and `running` true, the owner reads the
  // message about the busy machine, not the one about work being done.
  const known = ERRORS.get(error);
  if (known) return known;
  if (state === "running" || running)
    return ["我的 Agent 正在处理组织工作", "使用当前岗位与共享资料执行，实际进展和成果会记录在组织中。"];
  if (isInterrupted(state)) return RECOVERY;
  if (state === "stopped")
    return ["本机组织工作服务未启动", "启动个人澄枢服务后，会自动接收已任职组织的工作。"];
  if (error || state === "error") return ["组织工作暂时不可用", "请检查本机服务状态后重试读取。"];
  // Also reached by a state that nothing above knows, as long as `error` is empty.
  return ["已开启组织工作", "有分配给我的 Agent 的工作时自动处理，进展和成果保存在组织中。"];
}

/**
 * A failed read hides a refusal for the time being. The next good read clears `unread`, and the
 * refusal shows again.
 */
const errorOf = ({ unread, refused }: WorkPanel): string => unread || refused;

/** Writes only what has changed, so the focus, the chosen run and the unfolded part survive the poll. */
function render(it: WorkPanel): void {
  const { view, work } = it;
  const error = errorOf(it);
  const slot = view.host.querySelector("#org-work");
  if (!slot) return;
  const summary = view.host.querySelector("#org-work-summary");
  const title = work && organizationWorkMessage(work.status)[0];
  if (summary) drawChanged(summary, html`${error ? "工作状态需检查" : (title ?? "暂时无法读取工作状态")}`);
  // The unread notice appears only until a first read succeeds. Later failures are shown inside
  // the state row, beside the last known work.
  drawRows(slot, work ? rows(it, work) : [{ key: "unread", markup: unreadHTML(error) }], keepFocus);
}

const unreadHTML = (error: string): Markup =>
  html`<div class="org-work-state"><b role="status">暂时无法读取组织工作状态</b><p>${error || "请稍后重试。"}</p>${btn("重新读取", on.organizationLoadWork())}</div>`;

function rows(it: WorkPanel, { status, run_ids }: OrgWorkState): Row[] {
  // The chosen run is kept while it is listed. With runs a and b and nothing chosen, a current run
  // b is taken; if the current one isn't listed, it is a, and "" without any runs.
  if (!run_ids.includes(it.run))
    it.run = run_ids.includes(status.run_id) ? status.run_id : (run_ids[0] ?? "");
  const isGoingOn = status.running || status.state === "running";
  // Work that waits its turn wasn't interrupted.
  const hasFailed = status.error !== "" && status.error !== "agent_busy";
  // An idle agent with "execution_failed" and one recorded run gets the recovery part; with
  // "agent_busy" it doesn't, unless the state says interrupted. Being paused doesn't prevent it.
  const canRecover = !isGoingOn && run_ids.length > 0 && (hasFailed || isInterrupted(status.state));
  const state: Row = { key: "state", markup: workHTML(it, status) };
  if (!canRecover) return [state];
  return [
    state,
    {
      key: "recovery",
      // What the owner has unfolded and chosen is no reason to draw it again.
      made: JSON.stringify([run_ids, it.isSaving]),
      // Reads the run and the unfolding from the panel when it is called, so a redraw caused by
      // saving brings both back as they were.
      markup: () => recoveryHTML(it, run_ids),
    },
  ];
}

/**
 * The button carries the opposite of the status drawn here, so a press asks for what its label
 * says.
 */
function workHTML(it: WorkPanel, status: OrgWorkState["status"]): Markup {
  const { isSaving } = it;
  const error = errorOf(it);
  const { enabled, runner, model } = status;
  const [title, explanation] = organizationWorkMessage(status);
  const word = isSaving ? "正在保存…" : enabled ? "暂停组织工作" : "恢复组织工作";
  const more = html`${!enabled && "data-for-good"} ${isSaving && "disabled"}`;
  return html`<div class="org-work-state"><b role="status">${title}</b><p>${explanation}</p>
    ${!!runner && html`<small data-no-i18n>${[runner, model].filter(Boolean).join(" · ")}</small>`}
    ${!!error && html`<p class="err" role="alert">${error}</p>`}
    ${btn(word, on.organizationSwitchWork(!enabled), "plain", undefined, more)}</div>`;
}

/**
 * Evaluated in the handler, where `this` is the `details` element. One that is drawn open fires
 * `toggle` too, which merely stores true again.
 */
const isOpen = new Script<boolean>("this.open");

function recoveryHTML({ run, isUnfolded, isSaving }: WorkPanel, runs: readonly string[]): Markup {
  const choices = runs.map((id) => ({ id, label: id }));
  return html`<details class="org-recovery" ${isUnfolded && "open"} ontoggle="${on.organizationUnfoldRecovery(isOpen)}"><summary>恢复中断的工作</summary>
    <p>请先在组织中核实已提交的结果。这里仅列出本机记录的工作编号，重试前还会检查是否允许恢复。</p>
    <label class="field"><span>工作编号</span><select class="inp" data-no-i18n onchange="${on.organizationChooseRun(theValue)}">${options(choices, run)}</select></label>
    ${btn("重试所选工作", on.organizationRetryWork(), "plain", undefined, isSaving && "disabled")}</details>`;
}

/**
 * Nothing is drawn here, since the browser has already unfolded the part. The note is for the next
 * time it is drawn.
 */
function organizationUnfoldRecovery(isUnfolded: boolean): void {
  const it = panel();
  if (it) it.isUnfolded = isUnfolded;
}

/**
 * This is the run that a retry sends.
 */
function organizationChooseRun(run: string): void {
  const it = panel();
  if (it) it.run = run;
}

/**
 * The functions above use `on` before this line. That works because they run only after the module
 * has loaded; a call at the top level further up would throw.
 */
const on = expose({
  organizationLoadWork,
  organizationSwitchWork,
  organizationRetryWork,
  organizationUnfoldRecovery,
  organizationChooseRun,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
