// One run of a scheduled task: what came out of it, and how it went about it.

import { type Exposed, expose } from "../../core/by-name";
import { mdActivity } from "../../core/drawing/markdown";
import { draw, html, type Markup } from "../../core/markup";
import { showOnce } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { fmtTimeSec } from "../../core/words/format";
import { taskPath } from "./actions";
import { CRON_RUN_DETAIL, type CronRunDetail } from "./records";

/**
 * Headings for the kinds of step. A kind that isn't here is shown under its own name, and an empty
 * one as "执行事件".
 */
const STEPS: Readonly<Record<string, string>> = {
  context: "运行环境",
  skill: "技能路径",
  trigger: "触发器命令",
  trigger_result: "触发器返回",
  runner: "执行引擎",
  status: "执行状态",
  assistant: "执行说明",
  tool: "工具调用 · 完整参数",
  tool_result: "工具返回",
};
/** What one opens a run for. */
const OPEN = ["tool", "trigger"];

/**
 * `trace` may be absent, so that case is taken off before the type of one entry is read.
 */
type Step = NonNullable<CronRunDetail["trace"]>[number];

/**
 * `i` is the place that map() hands over, counted from 0, so the first step is shown as 1.
 */
function stepHTML({ kind, text, time, tool, error }: Step, i: number): Markup {
  const literal = text ? html`<pre data-no-i18n>${text}</pre>` : html`<p class="soft">（无文本输出）</p>`;
  // A failed step starts open whatever its kind. `error` may be a boolean or a text; here it
  // matters only whether it is set, and the text itself isn't drawn. An assistant's text is drawn
  // as Markdown, the rest literally.
  return html`<details class="cron-step ${error && "is-error"}" ${(error || OPEN.includes(kind)) && "open"}><summary><i>${i + 1}</i><b>${STEPS[kind] ?? (kind || "执行事件")}</b>${!!tool && html`<code data-no-i18n>${tool}</code>`}${error && html`<b class="err">失败</b>`}<time>${time && fmtTimeSec(time)}</time></summary>${kind === "assistant" ? html`<div class="md" data-no-i18n>${mdActivity(text)}</div>` : literal}</details>`;
}

export function cronRunDetailHTML({ run, output, trace }: CronRunDetail): Markup {
  const { usage, summary, count } = run;
  // Built in any case, but drawn only when `usage.available` says that the numbers mean something.
  const tokens = html` · <span>${usage.in} in / ${usage.out} out</span>${!!usage.model && html` · <span data-no-i18n>${usage.model}</span>`}`;
  // The output comes first, then the summary, then fixed words. Only those last ones are left open
  // to translation.
  const result = output
    ? html`<div class="md cron-output" data-no-i18n>${mdActivity(output)}</div>`
    : html`<p ${!!summary && "data-no-i18n"}>${summary || "（无输出）"}</p>`;
  // An absent trace and an empty one differ: the first says that nothing was saved, the second
  // draws no steps under "0 条记录".
  return html`<section class="cron-run-detail">
    <h4><span>完整输出</span>${usage.available && tokens}</h4>${result}
    <h4><span>调用过程</span><small><span>${trace?.length ?? 0} 条记录</span>${count > 1 && html` · <span>最近一次检查</span>`}</small></h4>
    ${trace ? trace.map(stepHTML) : html`<p class="soft">这次运行没有保存调用过程；旧记录无法补回。</p>`}</section>`;
}

/** Opens or closes what belongs to a run's line, which stands right behind it; each opening reads the run again. */
export async function cronRunOpen(row: HTMLElement, id: string, runID: string): Promise<void> {
  const panel = row.nextElementSibling as HTMLElement | null;
  if (!panel) return;
  // The panel's own state is what counts; class and `aria-expanded` are derived from it, so the
  // three can't drift apart. This comes before the request, so the line opens without waiting.
  panel.hidden = !panel.hidden;
  row.classList.toggle("open", !panel.hidden);
  row.setAttribute("aria-expanded", String(!panel.hidden));
  // Closing ends here and asks the daemon nothing.
  if (panel.hidden) return;
  await showOnce(
    panel,
    () => api(taskPath(id, `/runs/${encodeURIComponent(runID)}`)),
    (run) => draw(panel, cronRunDetailHTML(fit(CRON_RUN_DETAIL, run))),
  );
}

/**
 * Exported because the phone's list draws its own lines and needs this handler for them.
 */
export const on = expose({ cronRunOpen });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
