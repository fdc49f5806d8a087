// How many tokens may be used in a day: in all, by each part of the panel, by each app. What is used up calls no model until
// midnight.

import { btn, press } from "../../core/buttons";
import { type Exposed, expose, theValue } from "../../core/by-name";
import { api } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import { megaToTok, tokToMega, uKfmt } from "../../core/format";
import { t } from "../../core/labels";
import { html, type Markup, type Part } from "../../core/markup";
import { nameList } from "../../core/pieces";
import { fit } from "../../core/shape";
import { TOKEN_BUDGET, type TokenBudget } from "./records";
import { percent, usage } from "./state";

/** From here on a bar warns. */
const SOON = 80;

let isOpen = false;
let isEditing = false;
/** What is typed and not saved yet, by field. Another range of time is another page, and the editor outlives it. */
const typed = new Map<string, string>();

const isUsedUp = (used: number, limit: number): boolean => limit > 0 && used >= limit;

function bar(used: number, limit: number): Markup {
  if (limit <= 0)
    return html`<span class="budget-bar"></span><small><span>已用 ${uKfmt(used)} · 不限</span></small>`;
  const share = Math.min(100, percent(used, limit));
  const over = isUsedUp(used, limit);
  const look = over ? "over" : share >= SOON ? "soon" : "";
  return html`<span class="budget-bar ${look}"><i style="width:${share}%"></i></span><small><span>已用 ${uKfmt(used)} / 上限 ${uKfmt(limit)} ${share}%</span>${over && html` <b class="err">已用尽 · 今天不再调用</b>`}</small>`;
}

const field = (id: string, tokens: number, label: string): Markup =>
  html`<input class="inp" type="number" min="0" step="0.1" id="${id}" value="${typed.get(id) ?? tokToMega(tokens)}" placeholder="留空 = 不限" aria-label="${label}" oninput="${on.usageBudgetTyped(id, theValue)}">`;

function summaryHTML({ daily_total, usage: now, modules, apps, blocked }: TokenBudget): Markup {
  const used = uKfmt(now.total);
  const today =
    daily_total > 0
      ? `今日已用 ${used} / 总量上限 ${uKfmt(daily_total)} ${Math.min(100, percent(now.total, daily_total))}%`
      : `今日已用 ${used} · 总量不限`;
  const limited = (all: readonly { limit: number }[]) => all.filter(({ limit }) => limit > 0).length;
  const [inModules, inApps] = [limited(modules), limited(apps)];
  const set = [
    daily_total > 0 && "总量",
    inModules > 0 && `${inModules} 个模块`,
    inApps > 0 && `${inApps} 个应用`,
  ].filter(Boolean);
  const over = [
    ...modules.filter(({ key }) => blocked[key]).map(({ label }) => label),
    ...apps
      .filter(({ used, limit }) => isUsedUp(used, limit))
      .map(({ display_name, name }) => display_name || name),
  ];
  return html`<span>${today}</span> · <span>${set.length ? `已设 ${set.join("、")}上限` : "尚未设任何上限"}</span>${over.length > 0 && html` · <b class="err"><span>已用尽：</span>${nameList(over)}</b>`}`;
}

function row(name: Part, soft: Part, used: number, limit: number, over: boolean, edits?: Markup): Markup {
  const value = edits
    ? html`<small><span>已用 ${uKfmt(used)} · 上限</span> ${edits} M <span>（百万 token）</span></small>`
    : bar(used, limit);
  return html`<div class="budget-row ${over && "over"}"><div>${name}<small>${soft}</small></div><div>${value}</div></div>`;
}

function appsHTML({ apps, usage: now }: TokenBudget): Markup {
  const shown = apps.filter(({ used, limit }) => used > 0 || limit > 0);
  const one = ({ name, display_name, used, limit, installed }: TokenBudget["apps"][number]) =>
    row(
      html`<b data-no-i18n>${display_name || name}</b>`,
      installed
        ? html`<a href="#/app/${encodeURIComponent(name)}">应用详情页改上限 ›</a>`
        : "已卸载 / 改名，只剩今日用量",
      used,
      limit,
      isUsedUp(used, limit),
    );
  const none = "今天还没有应用调用；每个应用自己的上限在该应用详情页「每日 Token 上限」里设。";
  return html`<h4><span>按应用</span> <small>· <span>今日</span> <span data-no-i18n>${now.day}</span></small></h4>${shown.length ? shown.map(one) : html`<p class="bv-soft">${none}</p>`}`;
}

/** Stands above the figures, whether there are any or not. */
export function budgetHTML(): Markup {
  const budget = usage.budget;
  const head = (buttons: Part) =>
    html`<header><h3>每日 Token 额度</h3><small>· 总量 → 按模块 → 每个应用，任一用尽当天不再调用，零点自动恢复</small><span class="btns">${buttons}</span></header>`;
  if (!budget)
    return html`<section class="budget">${head(false)}<p><span>暂时拿不到额度设置（接口未就绪或拉取失败）。</span> ${press(on.usageAgain(), "link-btn", "重试 ›")}</p></section>`;
  const edit = btn("设置额度", on.usageBudgetEdit(), "plain", "edit");
  if (!isOpen)
    return html`<section class="budget closed"><h3>每日 Token 额度</h3><p>${summaryHTML(budget)}</p><span class="btns">${btn("展开 ▾", on.usageBudgetToggle(), "quiet")}${edit}</span></section>`;
  const { daily_total, usage: now, modules, blocked } = budget;
  const buttons = isEditing
    ? html`${btn("取消", on.usageBudgetCancel(), "quiet")}${btn("保存", on.usageBudgetSave(), "main")}`
    : html`${edit}${btn("收起 ▴", on.usageBudgetToggle(), "quiet")}`;
  const whole = row(
    html`<b>全天总量</b>`,
    "所有模块合计",
    now.total,
    daily_total,
    isUsedUp(now.total, daily_total),
    isEditing ? field("tb-total", daily_total, "全天总量") : undefined,
  );
  const each = modules.map(({ key, label, desc, used, limit }) =>
    row(
      html`<b data-no-i18n>${label}</b>`,
      html`<span data-no-i18n>${desc}</span>`,
      used,
      limit,
      !!blocked[key],
      isEditing ? field(`tb-mod-${key}`, limit, label) : undefined,
    ),
  );
  const hint =
    "1M = 100 万计费 token，和上面的计费总量是同一个数（含缓存读）。可填小数（0.5 = 50 万）。参考：deepseek-v4-flash 每 1M 约 ¥3–9。留空或 0 = 不限。";
  return html`<section class="budget">${head(buttons)}${whole}${each}${appsHTML(budget)}${isEditing && html`<p class="bv-soft">${hint}</p>`}</section>`;
}

function usageBudgetToggle(): void {
  isOpen = !isOpen;
  usage.paint();
}

function usageBudgetEdit(): void {
  isOpen = isEditing = true;
  usage.paint();
  document.getElementById("tb-total")?.focus();
}

const usageBudgetTyped = (id: string, text: string): void => void typed.set(id, text);

function usageBudgetCancel(): void {
  isEditing = false;
  typed.clear();
  usage.paint(false);
}

/** What a field says; one that was left alone keeps the exact limit, which it may show rounded. */
function limitIn(id: string, stored: number): number {
  const text = (document.getElementById(id) as HTMLInputElement).value;
  return text === tokToMega(stored) ? stored : megaToTok(text);
}

async function usageBudgetSave(): Promise<void> {
  const { daily_total, modules } = usage.budget!;
  const body = {
    daily_total: limitIn("tb-total", daily_total),
    by_module: Object.fromEntries(modules.map(({ key, limit }) => [key, limitIn(`tb-mod-${key}`, limit)])),
  };
  try {
    usage.budget = fit(TOKEN_BUDGET, await api("/api/token-budget", "POST", body));
  } catch (failure) {
    return toast(t("保存失败: {message}", { message: messageOf(failure) }), "error");
  }
  isEditing = false;
  typed.clear();
  toast("每日 Token 额度已保存", "success");
  usage.paint(false);
}

const usageAgain = (): Promise<void> => usage.load();

export const on = expose({
  usageBudgetToggle,
  usageBudgetEdit,
  usageBudgetTyped,
  usageBudgetCancel,
  usageBudgetSave,
  usageAgain,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
