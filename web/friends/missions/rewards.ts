// The owner's level, which grows with what they have earned in all, and the public rules for earning more.

import { html, type Markup } from "../../core/markup";
import { section } from "../../core/page-parts/pages";
import { dotted, listRow, progress, rowList, statusPill } from "../../core/page-parts/pieces";
import type { DozuvadaWallet, RewardRules } from "../records";

/**
 * Turns the reward part of the wallet answer and the public reward rules into two pieces of
 * markup: a level badge with a progress bar, and a list of what earns points. Both builders depend
 * on their arguments alone and return false when there is nothing to show, so a caller can place
 * the result in a template or test it before making a row. Each active rule becomes one row, with
 * its limits as short phrases.
 */
export function honorHTML(reward: DozuvadaWallet["reward"]): Markup | false {
  if (!reward || reward.level <= 0) return false;
  const { level, title, lifetime_earned: earned, next_threshold: next } = reward;
  const highest = next <= 0;
  // Capped because the total may already be past the threshold: 450 of 600 gives 75, 700 of 600
  // gives 100. A threshold of 0 or less means there is no further level, and skips the division.
  const percent = highest ? 100 : Math.min(100, Math.round((earned / next) * 100));
  const badge = html`🏅 Lv${level} · <span data-no-i18n>${title}</span>`;
  const far = highest ? "已达最高等级" : `距下一级 ${earned.toLocaleString()} / ${next.toLocaleString()}`;
  return html`<div class="wallet-level"><span title="按累计获得分级，花钱不掉级">${statusPill("soon", badge)}</span>${progress(percent)}<small>${far}</small></div>`;
}

const EVENTS = new Map([
  ["card_publish", "上架能力名片"],
  ["app_publish", "上架新应用"],
  ["feedback_submit", "提交系统反馈"],
  ["mission_settle", "任务结算"],
]);

const _rewardEventLabel = (event: string): string | undefined => EVENTS.get(event);

type Rule = RewardRules["rules"][number];

function limitsOf(rule: Rule): string[] {
  const { per_fp_limit: times, cooldown_seconds: pause, total_budget, remaining_budget } = rule;
  const limits = [];
  if (times > 0) limits.push(`每人限 ${times} 次`);
  // From an hour up the pause is rounded to whole hours, so 5400 seconds reads as 2 hours; 0 adds
  // no limit.
  if (pause >= 3600) limits.push(`冷却 ${Math.round(pause / 3600)} 小时`);
  else if (pause > 0) limits.push(`冷却 ${pause} 秒`);
  if (total_budget > 0 && remaining_budget <= 0) limits.push("本期额度已发完");
  return limits;
}

function ruleRow(rule: Rule): Markup {
  // The table of events is asked only when the rule has no title; the id is the last resort.
  const label = !rule.title && _rewardEventLabel(rule.event_type);
  return listRow({
    name: label || rule.title || rule.id,
    own: !label,
    soft: dotted(...limitsOf(rule)),
    value: html`<b class="zu in">✦ +${rule.amount.toLocaleString()}</b>`,
  });
}

/** Nothing when there is nothing to earn. */
export function rulesHTML(all: RewardRules | null): Markup | false {
  const rules = all?.rules.filter(({ active, amount }) => active && amount > 0) ?? [];
  if (!all || rules.length === 0) return false;
  const ladder = all.levels
    .map(({ title, threshold }) => `${title} ${threshold.toLocaleString()}`)
    .join(" → ");
  // `!!` turns an empty ladder into false, so that no bare heading is left behind.
  const levels =
    !!ladder &&
    html`<p class="wallet-ladder"><span>等级按累计获得升级（花钱不掉级）：</span><span data-no-i18n>${ladder}</span></p>`;
  return section("💡 如何获得zu", html`${rowList(rules.map(ruleRow))}${levels}`, {
    soft: "· 平台发放规则公示",
  });
}
