// What models have cost, in two lines: the account's own bill, and an estimate over everything.

import { html, type Markup } from "../core/markup";
import { uKfmt } from "../core/words/format";
import { bvFmtCny } from "./early";
import type { UsageReport } from "./usage/records";
import { uYuan } from "./usage/state";

/**
 * Draws from the report it is given and keeps nothing itself. `summary` has to be there; `brivora`
 * may be missing, and the first line then says that the account isn't in use.
 */
export function bvUsageLinesHTML({ summary, brivora }: UsageReport): Markup {
  // Both amounts are passed in yuan and in grains; stale ones stay visible and get a chip.
  const bill = brivora
    ? html`<span>今日</span> <b>${bvFmtCny(brivora.today_spent_cny, brivora.today_grain_spent)}</b> · <span>可用</span> <b data-bv-avail="known">${bvFmtCny(brivora.available_cny, brivora.available_grains)}</b>${brivora.stale && html` <span class="chip">离线数据</span>`}`
    : html`<span>当前未走澄枢账户</span>`;
  return html`<p><span>Brivora 账单（权威）：</span>${bill}</p><p><span>本地估算（全部 runner，仅供对比）：</span><span>输入</span> ${uKfmt(summary.input_tokens)} · <span>输出</span> ${uKfmt(summary.output_tokens)} · <span>约</span> ${uYuan(summary.est_cost_cny)}</p>`;
}
