// The account's bill: what came in and what went out, added up by the service, by its own booking days. The page computes no
// money, and says where the service's window doesn't reach.

import { isWebAddress } from "../core/address";
import { latest } from "../core/asking";
import { type Exposed, expose, theElement } from "../core/by-name";
import { drawRows, keepFocus } from "../core/drawing/keyed";
import { isMobileMode } from "../core/layout";
import { draw, html, type Markup, type Part } from "../core/markup";
import { onReread, pageEvery, viewGuard } from "../core/page";
import { btn, pressable } from "../core/page-parts/buttons";
import { openPage, tabBar } from "../core/page-parts/pages";
import { dotted } from "../core/page-parts/pieces";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { errCard, messageOf, toast } from "../core/toasts/toast";
import { fmtTime, timeOf } from "../core/words/format";
import { LANG, t } from "../core/words/labels";
import { bvLoadBalance } from "./client";
import { account, bvCnyOf, bvFmtCny } from "./early";
import { availableText, bvFmtInt, bvFmtSigned, reservedText } from "./money";
import { isMoneyAwaited, on as recharge } from "./recharge";
import { BILL, type BillCoverage, type BillPeriod, type BrivoraBill } from "./records";

/**
 * The last bill read successfully, undefined until then. The functions that draw the body assert
 * it with `!`, so they may run only after paint has found it set; heroHTML copes without one.
 */
let bill: BrivoraBill | undefined;
/**
 * The message of the last failed read, empty after a good one. It can be set while `bill` is too:
 * then the error card stands above the old figures.
 */
let failed = "";
/** Money movements or single requests; stays as the owner left it. */
let _bvBillTab = "tx";
/** A booking day that is shown alone. */
let _bvBillDay = "";

/**
 * Keys must be lower case, because bvTxLabel lowers the type before it looks here.
 */
const TYPES: Readonly<Record<string, string>> = {
  recharge: "微信充值",
  wechat_recharge: "微信充值",
  consume: "模型消费结算",
  usage: "模型消费结算",
  usage_settlement: "模型消费结算",
  settlement: "模型消费结算",
  refund: "退款",
  grant: "赠送额度",
  credit: "信用额度",
  adjust: "调整",
};
/**
 * A type that isn't in the table is shown as the service wrote it, and an empty one as "其它".
 */
const bvTxLabel = (type: string): string => TYPES[type.toLowerCase()] ?? (type || "其它");

/**
 * Added to a moment so that the UTC fields of the shifted date read as Beijing time, whatever time
 * zone the device is in.
 */
const BOOKING_AHEAD_MS = 8 * 3_600_000;
/**
 * Tells a bare booking day from a moment. It checks the shape only, not whether the month or date
 * exists.
 */
const IS_DAY = /^\d{4}-\d\d-\d\d$/;

/** A moment as the service's clock has it, in the fields of UTC. */
function booked(time: string): Date | null {
  // A bare day is a booking day already and isn't shifted. "2026-09-06T16:30:00Z" becomes 00:30 on
  // the 7th, so it belongs to "2026-09-07". A time that can't be read gives null, and then an
  // empty day key, which matches no chosen day.
  const date = timeOf(time);
  return date && new Date(date.getTime() + (IS_DAY.test(time) ? 0 : BOOKING_AHEAD_MS));
}

/** The booking day of a moment; it turns at midnight in Beijing. */
const bvBillDayKey = (time: string): string => booked(time)?.toISOString().slice(0, 10) ?? "";

/** "2026-09-07" as "9/7", and in English as "Sep 7". */
const bvBillDayLabel = (day: string): string => {
  // Number drops the leading zeros: "2026-09-07" gives 9 and 7. Anything of another shape leaves
  // `month` undefined and is returned unchanged below.
  const [, month, date] = IS_DAY.test(day) ? day.split("-").map(Number) : [];
  if (!month) return day;
  return LANG === "en" ? t(`${month}月${date}日`) : `${month}/${date}`;
};

/** "9/7 10:40", by the service's clock. */
function bvBillAtLabel(time: string): string {
  // A bare day has no clock time, so only its day label is written.
  const date = IS_DAY.test(time) ? null : booked(time);
  return date
    ? `${bvBillDayLabel(bvBillDayKey(time))} ${date.toISOString().slice(11, 16)}`
    : bvBillDayLabel(time);
}

/** From when on the service's window holds everything. */
function bvBillSinceLabel({ from_at, from }: BillCoverage): string {
  // The exact moment is preferred; the day alone serves when there is none.
  const start = from_at || from;
  const label = bvBillAtLabel(start);
  // Found only if the label ends in a clock time, so a window known just by its day never reads
  // "今天".
  const clock = /\d\d:\d\d$/.exec(label)?.[0];
  return clock && bvBillDayKey(start) === bvBillDayKey(new Date().toISOString()) ? `今天 ${clock}` : label;
}

function bvBillCoverageText(coverage: BillCoverage): string {
  const { truncated, window, from } = coverage;
  // With everything covered, only the first day is named. Without that day the text is empty, and
  // coverageHTML then draws nothing.
  if (!truncated)
    return from ? `统计自 ${bvBillDayLabel(from)} 起的全部流水 · 按 Brivora 记账日（北京时间）归日` : "";
  const since = bvBillSinceLabel(coverage);
  return `Brivora 只提供最近 ${bvFmtInt(window)} 笔流水，目前只够覆盖${since ? `${since} 之后` : "最近一小段"}；更早的消费请到 Brivora 控制台查看`;
}

/**
 * Compares booking days, not the date written in the timestamp, so a row's day agrees with the
 * bars. With no day chosen the rows pass through as they are.
 */
const ofDay = <Row extends { created_at: string }>(rows: readonly Row[]): readonly Row[] =>
  _bvBillDay ? rows.filter(({ created_at }) => bvBillDayKey(created_at) === _bvBillDay) : rows;

function coverageHTML(coverage: BillCoverage): Part {
  const text = bvBillCoverageText(coverage);
  // `||` rather than `??`, so that an empty address in the bill also falls back to the one that
  // came with the balance.
  const console = bill!.billing_url || account._bvBalance?.billing_url || "";
  const link =
    coverage.truncated &&
    isWebAddress(console) &&
    html` <a href="${console}" target="_blank" rel="noopener noreferrer">打开控制台 ↗</a>`;
  return (
    !!text &&
    html`<p class="${coverage.truncated ? "bv-box warns" : "bv-soft"}"><span>${text}</span>${link}</p>`
  );
}

function statsHTML(): Markup {
  const { summary, summary_unavailable, today } = bill!;
  // The summary's own coverage comes first, then the bill's, then an empty record in the right
  // shape, so that the fields can be read below without further checks.
  const coverage = summary?.coverage ?? bill!.coverage ?? fit(BILL.coverage, {})!;
  if (!summary) {
    const why =
      summary_unavailable === "no_rate"
        ? "统计暂不可用：服务端没有给出汇率，只能看逐笔流水"
        : "统计暂不可用（后端未返回 summary）";
    return html`<p class="bv-soft">${why}</p>${coverageHTML(coverage)}`;
  }
  const since = bvBillSinceLabel(coverage) || "最近";
  const outside = (what: string) =>
    `Brivora 只给最近 ${bvFmtInt(coverage.window)} 笔流水，本机窗口从 ${since} 起，${what}的数据没有覆盖到`;
  const inPart = `只统计到 ${since} 之后的部分`;
  // A period that the window cuts and in which nothing was counted: its zero means "not known" and
  // must not be shown as "nothing spent".
  const isOutside = ({ partial, count }: BillPeriod) => partial && count <= 0;
  const toppedUp = ({ topup_cny }: BillPeriod) => (bvCnyOf(topup_cny, undefined) ?? 0) > 0;
  /** `more` is "+" when there were more than could be counted. */
  const factsOf = (period: BillPeriod, more = "", requests: Part = false) =>
    dotted(
      `${bvFmtInt(period.count)}${more} 笔`,
      toppedUp(period) && `充值 ${bvFmtCny(period.topup_cny)}`,
      requests,
    );

  const { today: now, yesterday, last_7d, daily } = summary;
  // `what` names the period in the tip where the label alone wouldn't do, as with the top-up tile.
  const tile = (label: string, period: BillPeriod, value: string, soft: Markup, what = label, look = "") => {
    // Today's is always the newest that there is.
    const empty = period !== now && isOutside(period);
    // Cut by the window but with something counted: the figure is shown and marked as incomplete.
    // It excludes `empty`, so a tile is never both.
    const short = period !== now && period.partial && !empty;
    const tip = empty ? outside(what) : short ? inPart : "";
    const inside = html`<span>${label}${short && html` <i class="chip">不完整</i>`}</span><strong class="${look}">${empty ? "—" : value}</strong><small>${empty ? "无数据" : soft}</small>`;
    // Without a tip there is neither a handler nor a title. With one, a press shows the same text,
    // because bvBillTip reads it from the title.
    return pressable(
      tip ? on.bvBillTip(theElement) : undefined,
      `bv-tile ${empty ? "muted" : ""}`,
      inside,
      tip && html`title="${tip}"`,
    );
  };
  // A missing count is left out, while a real 0 is still written.
  const requests = today.requests !== undefined && `${bvFmtInt(today.requests)} 次请求`;
  // The last 0 matters when `daily` is empty: Math.max of nothing is -Infinity.
  const most = Math.max(...daily.map(({ spend_cny }) => bvCnyOf(spend_cny, undefined) ?? 0), 0);

  const bar = (day: (typeof daily)[number]) => {
    const spend = bvCnyOf(day.spend_cny, undefined) ?? 0;
    const label = bvBillDayLabel(day.date);
    // Such a day can't be chosen, as it has no rows to show; a press only explains why.
    if (isOutside(day))
      return pressable(
        on.bvBillTip(theElement),
        "bv-day outside",
        html`<i></i><span>${label}</span>`,
        html`title="${outside(label)}"`,
      );
    // The bar's share of the dearest day, with a floor so that small spending stays visible. If
    // the most is 12.50, then 3.00 gives 0.240, and 0.10 gives 0.008, which is raised to 0.040.
    // Days without spending get 0, and the check on `most` avoids dividing by zero.
    const part = most > 0 && spend > 0 ? Math.max(spend / most, 0.04).toFixed(3) : 0;
    const words = [
      `${day.date} 消费 ${bvFmtCny(day.spend_cny)}`,
      toppedUp(day) && `充值 ${bvFmtCny(day.topup_cny)}`,
      `${day.count} 笔`,
      day.partial && inPart,
    ];
    // Each piece is translated by itself before joining, since the joined sentence changes with
    // every day.
    const tip = words
      .map((word) => word && t(word))
      .filter(Boolean)
      .join(" · ");
    const look = `bv-day ${day.date === _bvBillDay ? "on" : ""} ${day.partial ? "partial" : ""} ${day.count ? "" : "flat"}`;
    const dot = toppedUp(day) && html`<em title="有充值"></em>`;
    return pressable(
      on.bvBillSetDay(day.date),
      look,
      html`<i style="--part:${part}">${dot}</i><span>${label}</span>`,
      html`title="${tip}" aria-pressed="${String(day.date === _bvBillDay)}"`,
    );
  };
  // `!!` turns an empty day into false, so nothing is drawn. Clearing passes "", which differs
  // from the chosen day and therefore resets it.
  const only =
    !!_bvBillDay &&
    html`<p class="bv-only"><span>只看</span> <b>${bvBillDayLabel(_bvBillDay)}</b> <span>的流水</span> ${pressable(on.bvBillSetDay(""), "link-btn", "清除")}</p>`;
  return html`<div class="bv-tiles">${tile("今天", now, bvFmtCny(now.spend_cny), factsOf(now, now.partial ? "+" : "", requests))}${tile("昨天", yesterday, bvFmtCny(yesterday.spend_cny), factsOf(yesterday))}${tile("近 7 天", last_7d, bvFmtCny(last_7d.spend_cny), factsOf(last_7d))}${tile("充值（近 7 天）", last_7d, bvFmtCny(last_7d.topup_cny), html`<span>${bvFmtInt(last_7d.count)} 笔流水</span>`, "近 7 天充值", "in")}</div>
    <section class="section"><header><h2>近 7 天每日消费</h2><small>点某一天只看当天流水 · 按 Brivora 记账日（北京时间）</small></header>
    <div class="bv-days">${daily.length ? daily.map(bar) : html`<p class="bv-soft">暂无数据</p>`}</div>${coverageHTML(coverage)}</section>${only}`;
}

function rowHTML(at: string, name: Part, soft: string, value: string, isIn: boolean): Markup {
  return html`<div class="bv-row"><time>${fmtTime(at)}</time><div>${name}<small data-no-i18n>${soft}</small></div><b class="${isIn ? "in" : "out"}">${value}</b></div>`;
}

function movementsHTML(): Markup {
  const rows = ofDay(bill!.transactions);
  if (!rows.length) return html`<p class="bv-soft">暂无资金流水</p>`;
  // The sign comes from bvCnyOf, not from the raw field, because an entry may carry a 0 in yuan
  // beside its grains. With 0 yuan, -2500 grains and 1000 grains to the yuan it is -2.5, so the
  // row counts as outgoing. An unknown amount counts as incoming.
  return html`${rows.map(({ created_at, type, external_id, amount_cny, amount_grains }) => {
    const isIn = (bvCnyOf(amount_cny, amount_grains) ?? 0) >= 0;
    const soft = [type, external_id].filter(Boolean).join(" · ");
    return rowHTML(
      created_at,
      html`<span>${bvTxLabel(type)}</span>`,
      soft,
      bvFmtSigned(amount_cny, amount_grains),
      isIn,
    );
  })}`;
}

function requestsHTML(): Markup {
  const rows = ofDay(bill!.details);
  if (!rows.length) return html`<p class="bv-soft">暂无消费明细</p>`;
  // Costs arrive as positive numbers and are negated to read as spending: 0.03 becomes "-¥0.03".
  // An unknown cost must be passed on as undefined, since negating null would give a zero instead
  // of "—".
  return html`${rows.map(({ created_at, total_tokens, billing_type, cost_cny, cost_grains }) => {
    const cost = bvCnyOf(cost_cny, cost_grains);
    const name = html`<span>对话</span> · ${bvFmtInt(total_tokens)} tokens`;
    return rowHTML(created_at, name, billing_type, bvFmtCny(cost === null ? undefined : -cost), false);
  })}`;
}

function bodyHTML(): Markup {
  const tabs = [
    { id: "tx", label: "资金流水" },
    { id: "detail", label: "消费明细" },
  ];
  const isTx = _bvBillTab === "tx";
  const hint = isTx
    ? "只显示最近的流水（接口不支持翻页）"
    : "消费明细来自近期日志窗口，不是完整历史；请求内容不显示";
  return html`${statsHTML()}${tabBar("流水", _bvBillTab, tabs, (id) => on.bvBillSetTab(id))}<div class="bv-rows">${isTx ? movementsHTML() : requestsHTML()}</div><p class="bv-soft">${hint}</p>`;
}

function heroHTML(): Markup {
  const balance = account._bvBalance;
  // Before the first bill both values are undefined, and bvFmtCny writes "—".
  const today = bvFmtCny(bill?.today.spent_cny, bill?.today.grain_spent);
  const stale = balance?.stale && html`<span class="chip">离线数据</span>`;
  const actions = html`<div class="btns">${btn("充值", recharge.bvOpenRecharge(), "main", "card")}${btn("刷新", on.bvBillRefresh(), "plain", "refresh")}</div>`;
  return html`<div class="bv-hero"><div><span>可用余额</span>${stale}<strong>${availableText()}</strong><small><span>今天已花 ${today}</span> · <span>处理中 ${reservedText()}</span></small></div>${actions}</div>`;
}

const host = (): HTMLElement | null => document.getElementById("bv-bill");

/**
 * Redraws everything from the module's state, so whoever changes that state calls this afterwards.
 * It does nothing once the page's element is gone.
 */
function paint(): void {
  const place = host();
  if (!place) return;
  const trouble =
    !!failed &&
    errCard(
      failed,
      btn("重试", on.bvBillRefresh()),
      html`<h2>账单读取失败</h2><p data-no-i18n>${failed}</p>`,
    );
  // The last one stays below it.
  const body = bill ? bodyHTML() : !failed && html`<div class="spin">载入中…</div>`;
  // The keys stay the same between paints, which lets drawRows match the blocks it drew before.
  const rows = [
    { key: "hero", markup: heroHTML() },
    { key: "body", markup: html`<div class="bv-body">${trouble}${body}</div>` },
  ];
  drawRows(place, rows, keepFocus);
}

/**
 * Each call makes the newest request the one that counts; the function it returns tells whether
 * that still holds.
 */
const ask = latest();

async function load(): Promise<void> {
  const alive = viewGuard();
  // One that was asked for before a payment doesn't know of it.
  const isLatest = ask();
  // The bill doesn't wait for it.
  bvLoadBalance().then(() => alive() && paint());
  // Both outcomes are turned into the same pair. A failure carries the current bill along, so the
  // assignment below keeps the old figures.
  const reply = await api("/api/brivora/bill?limit=200").then(
    (answer) => ({ bill: fit(BILL, answer), failed: "" }),
    (failure) => ({ bill, failed: messageOf(failure) }),
  );
  // Checked after the wait: the owner may have left the page, or a newer read may have begun, and
  // a late answer must not overwrite its result.
  if (!alive() || !isLatest()) return;
  ({ bill, failed } = reply);
  paint();
}

/** So often it looks for money that was promised to appear here. */
const FOLLOW_MS = 5000;

/** In both layouts. */
export async function viewBvBill(): Promise<void> {
  // These variables outlive the page, so each opening starts without the previous day, bill or
  // error.
  _bvBillDay = "";
  bill = undefined;
  failed = "";
  const phone = isMobileMode();
  const body = openPage({
    title: phone ? "账单" : "澄枢账户 · 账单",
    soft: !phone && "余额与账单以 Brivora 为准 · 统计按 Brivora 记账日（北京时间）",
    back: "#/brain",
  });
  // Must be drawn before load runs, because paint looks for this element and gives up without it.
  draw(body, html`<div id="bv-bill"><div class="spin">载入中…</div></div>`);
  onReread(load);
  // Reads again only while a payment is awaited; otherwise the timer costs no request. Before the
  // first bill it checks against an empty list.
  pageEvery(FOLLOW_MS, () => isMoneyAwaited(bill?.transactions ?? []) && load());
  await load();
}

function bvBillSetTab(tab: string): void {
  _bvBillTab = tab;
  paint();
}

/** Choosing a day that is chosen already shows all days again. */
function bvBillSetDay(day: string): void {
  _bvBillDay = day === _bvBillDay ? "" : day;
  paint();
}

/** Phones have no pointer that could rest on something. */
const bvBillTip = (element: HTMLElement): void => toast(element.title);

/**
 * The drawing functions above use `on` only when they are called, so it can stand last. Calling
 * one of them while the module is still loading would throw.
 */
const on = expose({ bvBillRefresh: load, bvBillSetTab, bvBillSetDay, bvBillTip });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
