// The workflows of an app: how far each has read its sources, which it can be made to read again, and the steps that it
// takes with what it finds.

import { type Exposed, expose } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { progress as bar } from "../../core/page-parts/pieces";
import { deed } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { uiPrompt } from "../../core/surfaces/dialogs";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { refreshApp } from "../open-app";
import type { Flow, ProgressRow, Step } from "./records";
import { sourceLink } from "./runs";
import { app, paintApp, pathOf } from "./state";

/** Whether a workflow began with what was new then, or with all there was. */
export const backfillText = ({ backfill }: Flow): string => (backfill === "none" ? "增量起订" : "全量起订");

/** How far a workflow has read one source, in words; and how much of it, while there is more to read. */
export function readingOf({ lake_max, last_seq }: ProgressRow): { says: string; percent?: number } {
  if (lake_max === 0) return { says: "— 湖中暂无数据" };
  const pending = lake_max - last_seq;
  if (pending <= 0) return { says: `✓ 已处理完 · seq ${last_seq}` };
  const percent = Math.round((100 * last_seq) / lake_max);
  return { says: `待处理 ${pending} 条 · ${percent}%`, percent };
}

/** `reset` is what the button says on this page, and `more` its further attributes. */
export function resetButton(
  app: string,
  flow: string,
  { collector, last_seq, lake_max }: ProgressRow,
  reset: string,
  more: Markup,
): Markup {
  const act = on.resetSubscriptionCursor(app, flow, collector, last_seq, lake_max);
  return btn(reset, act, "quiet", undefined, more);
}

/** How far the chosen workflow has read each of its sources, in `host`. It moves while the app runs. */
export function drawProgress(host: Element, app: string, flow: Flow | undefined): void {
  const rows = flow?.progress.map((row) => ({
    key: row.collector,
    markup: progressRow(app, flow.name, row),
  }));
  const none = { key: "none", markup: html`<p class="soft">${t("noData")}</p>` };
  drawRows(host, rows?.length ? rows : [none], keepFocus);
}

function progressRow(app: string, flow: string, row: ProgressRow): Markup {
  const { says, percent } = readingOf(row);
  const title = html`title="重置这条订阅的 sequence 并立即回放"`;
  return html`<div class="reading">${sourceLink(row.collector)}${resetButton(app, flow, row, "↺ 重置", title)}<small>${says}</small>${percent !== undefined && bar(percent)}</div>`;
}

/** Lets a workflow read a source again from an earlier place; the daemon begins with that at once. */
async function resetSubscriptionCursor(
  name: string,
  flow: string,
  collector: string,
  current: number,
  lakeMax: number,
): Promise<void> {
  const body = html`<p data-no-i18n>${flow} · <b>${collector}</b></p><p>当前 <span data-no-i18n>seq <b>${current}</b> · Lake max <b>${lakeMax}</b></span></p>
    <p><small>确认后会立即重新处理新 sequence 之后的 Lake 数据。</small></p>`;
  const entry = await uiPrompt({
    title: "重置订阅 sequence",
    about: `${name} ${flow} ${collector}`,
    body,
    value: "0",
    placeholder: "0",
    okText: "重置并触发",
  });
  if (entry === null) return;
  if (!/^\d+$/.test(entry.trim())) return toast("sequence 必须是大于等于 0 的整数", "error");
  const sequence = Number(entry);
  if (!Number.isSafeInteger(sequence) || sequence > lakeMax)
    return toast(t("sequence 不能大于 Lake 当前最大值 {lakeMax}", { lakeMax }), "error");
  const reply = await deed("重置失败: {message}", (send) =>
    send(`${pathOf(name)}/subscriptions/reset`, "POST", { flow, collector, sequence }),
  );
  if (reply === undefined) return;
  const { previous_sequence: before, sequence: now } = fit({ previous_sequence: 0, sequence: 0 }, reply);
  toast(`${collector} sequence ${before} → ${now} · ${t("已触发回放")}`, "success");
  await refreshApp(name);
}

const PROMPTS = new Map([
  ["distill", "蒸馏 prompt"],
  ["organize", "组织 prompt"],
  ["act", "行动 prompt"],
]);

/** What the prompt of a stage is called. */
export const promptName = (stage: string): string => PROMPTS.get(stage) ?? stage;

export const oneLine = (prompt: string): string => prompt.replace(/\s*\n\s*/g, " ");

/** What a step does that no agent takes. */
export const mechanical = ({ type, run }: Step): string => (run ? `${type} · ${run}` : type);

/** Shows another workflow of the app. */
function pickAppFlow(flow: string): void {
  app._appFlow = flow;
  paintApp();
}

export const on = expose({ resetSubscriptionCursor, pickAppFlow, mPickAppFlow: pickAppFlow });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
