// What the owner can do with a collector: collect now, switch it on and off, begin anew, delete it. The same on the
// desktop and the phone, which differ in how they say it.

import { onceEach } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { openLogDrawer } from "../../core/inspect/log-drawer";
import { isMobileMode } from "../../core/layout";
import { html } from "../../core/markup";
import { reread } from "../../core/page";
import { deed, hasEnded, holds } from "../../core/requests/deed";
import { fit, type Shaped } from "../../core/shape";
import { asked } from "../../core/surfaces/confirmed";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { replacePage } from "../../core/surfaces/history";
import { mConfirm } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { collectorPath, isOpen, showBegun } from "./address";
import { logChannel } from "./history";
import { nameKnownOf } from "./names";
import { COLLECTED, RESET } from "./records";
import { endOfNextRun, readCollectors } from "./run";

/** The daemon answers when the run has ended, however long that takes; meanwhile the page follows it. */
const collect = onceEach(async (id: string): Promise<void> => {
  const phone = isMobileMode();
  const look = endOfNextRun(id, ({ run, hasBegun }) => {
    if (!run) return hasBegun && { stopped: true, new_events: 0 };
    return run.ok ? { stopped: false, new_events: run.events } : new Error(run.error);
  });
  const following = showBegun();
  const done = await deed(
    phone ? "采集失败：{message}" : "采集失败: {message}",
    async (send) => fit(COLLECTED, await send(`${collectorPath(id)}/refresh`, "POST")),
    { look },
  );
  if (done && !phone) toast(t(done.stopped ? "⏹ 采集已停止" : `采集完成 · ${done.new_events} 条新变化`));
  await following;
  await reread();
});

function doRefresh(id: string): Promise<void> {
  openLogDrawer(logChannel(id), "本次采集 · 实时监控");
  return collect(id);
}

async function armCollector(id: string, armed: boolean): Promise<void> {
  const phone = isMobileMode();
  const failed = armed ? "激活失败: {message}" : "禁用失败: {message}";
  const done = await deed<unknown>(
    phone ? "操作失败：{message}" : failed,
    (send) => send(`${collectorPath(id)}/${armed ? "arm" : "disarm"}`, "POST"),
    {
      sets: `${collectorPath(id)}/armed`,
      look: holds(readCollectors, (all) => all.find((one) => one.id === id)?.armed === armed),
    },
  );
  if (done && !phone)
    toast(t(armed ? "✓ 采集器 {id} 已激活" : "⏸ 采集器 {id} 已禁用", { id: nameKnownOf(id) }));
  // The owner may be back in the list already, which was read before.
  await reread();
}

/** So long is the toast in sight before the panel loads again. */
const READ_MS = { reset: 450, deleted: 300 };

const resetCollectorLake = onceEach(
  async (id: string, armed: boolean, button: HTMLElement): Promise<void> => {
    if (!(await sureToReset(id, armed))) return;
    const look = endOfNextRun(id, ({ run, hasBegun, isEmpty }) =>
      run || hasBegun
        ? { refresh_error: run?.error ?? "", refresh_started: true, new_events: run?.events ?? 0 }
        : isEmpty && fit(RESET, {}),
    );
    const done = await deed(
      "重置失败：{message}",
      async (send) => fit(RESET, await send(`${collectorPath(id)}/reset`, "POST", {})),
      { at: button, look },
    );
    if (!done) return;
    tellReset(done);
    // All areas of the panel then read what there is now. Whoever has gone on meanwhile isn't torn out of what they do.
    setTimeout(() => isOpen(id) && location.reload(), READ_MS.reset);
  },
);

function tellReset({ refresh_error, refresh_started, new_events }: Shaped<typeof RESET>): void {
  const phone = isMobileMode();
  if (refresh_error) {
    const failed = phone ? "已重置，但重新采集失败：{message}" : "数据已重置，但重新采集失败：{message}";
    toast(t(failed, { message: refresh_error }), "error");
  } else if (refresh_started) {
    const written = phone ? "新增" : "Lake 新写入";
    toast(t(`已重置并重新采集，${written} ${new_events} 条变化`));
  } else toast(t(phone ? "已完成重置，激活后开始采集" : "已完成重置；采集器未激活，激活后会开始采集"));
}

function sureToReset(id: string, armed: boolean): Promise<boolean> {
  if (isMobileMode()) {
    const then = armed ? "重置后立即重新采集。" : "当前未激活，重置后需激活才会采集。";
    return mConfirm(
      "重置并重新采集",
      html`<span>将删除该采集器的 Lake 事件与快照，清空采集进度，并把所有订阅 sequence 重置为 0。采集历史、采集器配置、应用、运行记录和 Wiki 都会保留。</span> <span>${then}</span>`,
      { danger: true },
    );
  }
  const body = html`<p>这会从头采集并重新触发所有订阅应用：</p>
    <ul class="collector-loses"><li>删除该采集器的 Lake 事件与快照</li><li>清空增量、回溯和覆盖进度</li><li>所有订阅工作流的 sequence 重置为 0</li></ul>
    <p>采集历史、采集器配置、应用、运行记录和 Wiki 都会保留。</p>
    <p><b>${armed ? "当前采集器已激活，重置后会立即重新采集。" : "当前采集器未激活，重置后需先激活才会采集。"}</b></p>`;
  return uiConfirm({
    title: t("重置「{id}」采集器？", { id: nameKnownOf(id) }),
    body,
    okText: armed ? "确认重置并重新采集" : "确认重置",
    danger: true,
  });
}

async function deleteCollectorCfg(id: string, button: HTMLElement): Promise<void> {
  const choice = await whatToDelete(id);
  if (!choice) return;
  const purges = choice === "purge";
  const done = await deed(
    "删除失败：{message}",
    (send) => send(`${collectorPath(id)}${purges ? "?purge=1" : ""}`, "DELETE"),
    { at: button, look: hasEnded(async () => (await readCollectors()).some((one) => one.id === id)) },
  );
  if (!done) return;
  toast(t(purges ? "采集器与数据已删除" : "采集器已删除（数据留着）"));
  if (!isOpen(id)) return;
  if (isMobileMode()) return replacePage("#/mcollectors");
  replacePage("#/collectors");
  setTimeout(() => location.hash === "#/collectors" && location.reload(), READ_MS.deleted);
}

/** What goes: the configuration alone, or the data with it; nothing when the owner thinks better of it. */
type Deletes = "configuration" | "purge" | undefined;

/** In one question, so that whoever calls it off has called off all of it. */
async function whatToDelete(id: string): Promise<Deletes> {
  const title = t("删除「{id}」采集器？", { id: nameKnownOf(id) });
  const body = html`<p>采集器配置会先备份到 backups/collectors/ 再删掉，定时采集随即停止。</p>
    <label class="collector-purge"><input type="checkbox" id="collector-purge">连已采到的数据（Lake 事件、采集进度、订阅游标）一起清掉</label>
    <p>不勾的话数据留着，同名采集器再建能接着用。</p>`;
  const answer = asked(title, body, { okText: "确认删除", danger: true });
  const tick = document.getElementById("collector-purge") as HTMLInputElement;
  if (await answer) return tick.checked ? "purge" : "configuration";
  return undefined;
}

export const on = expose({
  doRefresh,
  mColRefresh: collect,
  armCollector,
  resetCollectorLake,
  deleteCollectorCfg,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
