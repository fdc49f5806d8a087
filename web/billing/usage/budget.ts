// How many tokens may be used in a day: in all, by each part of the panel, by each app. What is used up calls no model until
// midnight.

import { latest } from "../../core/asking";
import { type Exposed, expose, theEvent } from "../../core/by-name";
import { chatEnterSends } from "../../core/input/typing";
import { html, type Markup, type Part } from "../../core/markup";
import { btn, pressable } from "../../core/page-parts/buttons";
import { nameList } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { type Fields, saveTouched, standingIn } from "../../core/requests/saving";
import { forgetWords } from "../../core/requests/unsaved";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { MEGA_ACCEPTS, megaToTok, tokToMega, uKfmt } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { TOKEN_BUDGET, type TokenBudget } from "./records";
import { percent, usage } from "./state";

/** From here on a bar warns. */
const SOON = 80;

/**
 * Open and editing live in the module, not in the page, so they outlast every redraw. Editing
 * shows only while the section is open, which is why `usageBudgetEdit` sets both.
 */
let isOpen = false;
let isEditing = false;
/** The form closes with the answer, and with it whatever would be typed until then: it takes nothing meanwhile. */
let isSaving = false;

/**
 * A limit of 0 or less means no limit and can't be used up. Reaching the limit is enough: 100 of
 * 100 is used up, 99 of 100 isn't.
 */
const isUsedUp = (used: number, limit: number): boolean => limit > 0 && used >= limit;

function bar(used: number, limit: number): Markup {
  // Leaves before the share is worked out, since there is nothing to divide by without a limit.
  if (limit <= 0)
    return html`<span class="budget-bar"></span><small><span>已用 ${uKfmt(used)} · 不限</span></small>`;
  // Use can run past its limit, but the bar's width and the figure beside it stop at 100.
  const share = Math.min(100, percent(used, limit));
  const over = isUsedUp(used, limit);
  // "over" is tested first because a full bar is also past `SOON`. A share of 85 with something
  // left gives "soon", a share of 50 gives no class.
  const look = over ? "over" : share >= SOON ? "soon" : "";
  return html`<span class="budget-bar ${look}"><i style="width:${share}%"></i></span><small><span>已用 ${uKfmt(used)} / 上限 ${uKfmt(limit)} ${share}%</span>${over && html` <b class="err">已用尽 · 今天不再调用</b>`}</small>`;
}

/** A field for numbers would say nothing of a "20万" that it doesn't take. */
const field = (id: string, tokens: number, label: string): Markup =>
  html`<input class="inp" inputmode="decimal" id="${id}" value="${tokToMega(tokens)}" placeholder="留空 = 不限" aria-label="${label}" autocomplete="off" onkeydown="${on.usageBudgetKey(theEvent)}">`;

const TOTAL = "tb-total";
/**
 * A module's field id is also the key under which `limitFields` and the save hold its limit, so
 * all three must build it here. The module "chat" has the field "tb-mod-chat".
 */
const fieldOf = (module: string): string => `tb-mod-${module}`;

function summaryHTML({ daily_total, usage: now, modules, apps, blocked }: TokenBudget): Markup {
  const used = uKfmt(now.total);
  const today =
    daily_total > 0
      ? `今日已用 ${used} / 总量上限 ${uKfmt(daily_total)} ${Math.min(100, percent(now.total, daily_total))}%`
      : `今日已用 ${used} · 总量不限`;
  // Counts the entries that have a limit; 0 means unlimited and is left out.
  const limited = (all: readonly { limit: number }[]) => all.filter(({ limit }) => limit > 0).length;
  const [inModules, inApps] = [limited(modules), limited(apps)];
  // Each part is translated by itself, because they are then joined into one string with the words
  // around them. A limit on the whole and on two modules gives 已设 总量、2 个模块上限.
  const set = [
    daily_total > 0 && t("总量"),
    inModules > 0 && t(`${inModules} 个模块`),
    inApps > 0 && t(`${inApps} 个应用`),
  ].filter(Boolean);
  // Modules go by the daemon's `blocked`, while apps have no such flag here and are judged by
  // their own use and limit.
  const over = [
    ...modules.filter(({ key }) => blocked[key]).map(({ label }) => t(label)),
    ...apps
      .filter(({ used, limit }) => isUsedUp(used, limit))
      .map(({ display_name, name }) => display_name || name),
  ];
  return html`<span>${today}</span> · <span>${set.length ? `已设 ${set.join("、")}上限` : "尚未设任何上限"}</span>${over.length > 0 && html` · <b class="err"><span>已用尽：</span>${nameList(over)}</b>`}`;
}

function row(name: Part, soft: Part, used: number, limit: number, over: boolean, edits?: Markup): Markup {
  // With a field to edit, the row shows use and field in place of the bar. The field counts in
  // millions, so the unit stands behind it.
  const value = edits
    ? html`<small class="budget-limit"><span>已用 ${uKfmt(used)} · 上限</span> ${edits} M <span>（百万 token）</span></small>`
    : bar(used, limit);
  return html`<div class="budget-row ${over && "over"}"><div>${name}<small>${soft}</small></div><div>${value}</div></div>`;
}

function appsHTML({ apps, usage: now }: TokenBudget): Markup {
  // Apps with neither use nor limit are left out. One that is gone but was used today keeps its
  // row, without the link to a page of its own.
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
  return html`<h4><span>按应用</span> <small>· <span>今日</span> <span>${now.day}</span></small></h4>${shown.length ? shown.map(one) : html`<p class="bv-soft">${none}</p>`}`;
}

/** Stands above the figures, whether there are any or not. */
export function budgetHTML(): Markup {
  const budget = usage.budget;
  const head = (buttons: Part) =>
    html`<header><h3>每日 Token 额度</h3><small>· 总量 → 按模块 → 每个应用，任一用尽当天不再调用，零点自动恢复</small><span class="btns">${buttons}</span></header>`;
  // `budget` and `noBudget` together tell three states apart: neither is set while the first read
  // is out, `noBudget` alone after it failed, and a budget counts before both.
  if (!budget && !usage.noBudget)
    return html`<section class="budget closed"><h3>每日 Token 额度</h3><p>载入中…</p></section>`;
  if (!budget)
    return html`<section class="budget">${head(false)}<p><span>暂时拿不到额度设置（接口未就绪或拉取失败）。</span> ${pressable(on.usageAgain(), "link-btn", "重试 ›")}</p></section>`;
  const edit = btn("设置额度", on.usageBudgetEdit(), "plain", "edit");
  if (!isOpen)
    return html`<section class="budget closed"><h3>每日 Token 额度</h3><p>${summaryHTML(budget)}</p><span class="btns">${btn("展开 ▾", on.usageBudgetToggle(), "quiet")}${edit}</span></section>`;
  const { daily_total, usage: now, modules, blocked } = budget;
  const buttons = isEditing
    ? html`${btn("取消", on.usageBudgetCancel(), "quiet")}${btn("保存", on.usageBudgetSave(), "main")}`
    : html`${edit}${btn("收起 ▴", on.usageBudgetToggle(), "quiet")}`;
  // The whole day is a row like the modules' below, except that it is judged by its own figures,
  // whereas a module goes by `blocked`. While editing, each of these rows gets a field; apps keep
  // their bars.
  const whole = row(
    html`<b>全天总量</b>`,
    "所有模块合计",
    now.total,
    daily_total,
    isUsedUp(now.total, daily_total),
    isEditing ? field(TOTAL, daily_total, "全天总量") : undefined,
  );
  const each = modules.map(({ key, label, desc, used, limit }) =>
    row(
      html`<b>${label}</b>`,
      html`<span>${desc}</span>`,
      used,
      limit,
      !!blocked[key],
      isEditing ? field(fieldOf(key), limit, label) : undefined,
    ),
  );
  const hint =
    "1M = 100 万非缓存 token（输入 + 输出 + 缓存写），和应用的上限算法一样。缓存读取不算，所以比计费总量小。可填小数（0.5 = 50 万）。参考：deepseek-v4-flash 每 1M 约 ¥3–9。留空或 0 = 不限。";
  // Another range of time is another page, and the editor outlives it.
  return html`<section class="budget" id="usage-budget" data-about="usage-budget" ${isSaving && "inert"}>${head(buttons)}${whole}${each}${appsHTML(budget)}${isEditing && html`<p class="bv-soft">${hint}</p>`}</section>`;
}

function usageBudgetToggle(): void {
  isOpen = !isOpen;
  usage.paint();
}

function usageBudgetEdit(): void {
  isOpen = isEditing = true;
  usage.paint();
  // The field exists only after the paint, so the focus has to come last.
  document.getElementById(TOTAL)?.focus();
}

/**
 * Looked up anew each time, because a paint may have put another element in its place.
 */
const form = () => document.getElementById("usage-budget");

/**
 * Serves both for cancelling and after a save. What was typed is forgotten while the form is still
 * on the page, and `paint(false)` doesn't carry it over into the new drawing. With the usual
 * `paint()` the old words would be kept.
 */
function endEditing(): void {
  isEditing = false;
  const here = form();
  if (here) forgetWords(here);
  usage.paint(false);
  // The button that was pressed is gone.
  if (document.activeElement === document.body)
    form()?.querySelector("button")?.focus({ preventScroll: true });
}

/** The limits by their fields: undefined is none that can be read. */
const limitFields = ({ modules }: TokenBudget): Fields<Record<string, number | undefined>> =>
  Object.fromEntries(
    [TOTAL, ...modules.map(({ key }) => fieldOf(key))].map((id) => [id, ({ text }) => megaToTok(text(id))]),
  );

const PATH = "/api/token-budget";
/**
 * Every answer passes through `fit`, so the rest of the code can count on the shape of
 * `TOKEN_BUDGET`.
 */
const read = async (): Promise<TokenBudget> => fit(TOKEN_BUDGET, await api(PATH));

/**
 * Each call makes the earlier ones outdated and returns a test for whether it is still the latest.
 * Reads and a finished save share it.
 */
const ask = latest();

export async function readBudget(): Promise<void> {
  const isLatest = ask();
  // Both outcomes become values to assign, so nothing is thrown. A failure carries no `budget`,
  // and the one already known stays; `noBudget` is set just when there is none to show.
  const known = await read().then(
    (budget) => ({ budget, noBudget: false }),
    () => ({ noBudget: !usage.budget }),
  );
  // An answer overtaken by a later read or by a save is dropped, or old limits would replace newer
  // ones.
  if (!isLatest()) return;
  Object.assign(usage, known);
  usage.paint();
}

/**
 * Checks the fields, locks the form, lets `saveTouched` read and send, then either closes the form
 * or leaves it open. It relies on a budget being there, since the form can't be drawn without one.
 */
async function usageBudgetSave(): Promise<void> {
  const fields = limitFields(usage.budget!);
  // Stops at the first field whose text `megaToTok` can't read, before anything is sent or locked.
  // The entry's key is the field's id, so it also finds the input to focus.
  const unread = Object.entries(standingIn(fields)).find(([, tokens]) => tokens === undefined);
  if (unread) {
    toast(MEGA_ACCEPTS, "error");
    return document.getElementById(unread[0])!.focus();
  }
  // The paint makes it take effect: it draws the section as `inert`.
  isSaving = true;
  usage.paint();
  // Holds the newest budget that the save has seen: the known one, then what `read` brings, then
  // the daemon's answer. `usage.budget` itself stays untouched until the save has succeeded.
  let stored = usage.budget!;
  const saved = await saveTouched("保存失败: {message}", fields, {
    sets: PATH,
    async read() {
      stored = await read();
      // Gives the stored limits under the ids of the fields, the same keys as in `limitFields`, so
      // that the two can be compared.
      const { daily_total, modules } = stored;
      const limits = modules.map(({ key, limit }) => [fieldOf(key), limit] as const);
      return { [TOTAL]: daily_total, ...Object.fromEntries(limits) };
    },
    // The daemon takes all limits at once, also of what has come with an update since.
    async save(send, { [TOTAL]: daily_total, ...limits }) {
      // Goes through the modules just read, not those the form was drawn with, and turns field ids
      // back into module keys: the value at "tb-mod-chat" is sent as `by_module.chat`.
      const by_module = stored.modules.map(({ key }) => [key, limits[fieldOf(key)]] as const);
      const body = { daily_total, by_module: Object.fromEntries(by_module) };
      stored = fit(TOKEN_BUDGET, await send(PATH, "POST", body));
    },
  });
  // Released before either way out. After a failure the form is painted again, still open and with
  // what was typed, and can be used once more.
  isSaving = false;
  if (!saved) return usage.paint();
  // Reads that are still out don't know of it.
  ask();
  // Set before `endEditing`, whose paint then already shows the new limits.
  usage.budget = stored;
  toast("每日 Token 额度已保存", "success");
  endEditing();
}

/** Whoever ends a number with Enter takes the limit for set. */
function usageBudgetKey(event: KeyboardEvent): void {
  if (chatEnterSends(event)) usageBudgetSave();
}

/**
 * `load` is put on `usage` by the page, so it is looked up at the moment of the press and not when
 * this module loads.
 */
const usageAgain = (): Promise<void> => usage.load();

/**
 * Functions further up already use `on`. That works because they run when something is drawn or
 * pressed, after the module has been evaluated.
 */
export const on = expose({
  usageBudgetToggle,
  usageBudgetEdit,
  usageBudgetCancel: endEditing,
  usageBudgetSave,
  usageBudgetKey,
  usageAgain,
});
/**
 * Adds the types of these handlers to the shared interface; it has no effect when the program
 * runs.
 */
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
