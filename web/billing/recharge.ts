// Topping the account up: a package, a code to pay with, and the money in the account. An order is made once for one press;
// whatever is paid after this is closed shows in the bill.

import { currentAddress, isWebAddress } from "../core/address";
import { type Exposed, expose, theElement } from "../core/by-name";
import { type IconName, icon } from "../core/drawing/icons";
import { drawRows, keepFocus } from "../core/drawing/keyed";
import { COPIED_MS, sayFor } from "../core/input/button-words";
import { qzCopy } from "../core/input/copy";
import { isMobileMode } from "../core/layout";
import { element, html, type Markup, type Part } from "../core/markup";
import { every, reread, type Stop } from "../core/page";
import { btn, cross, pressable } from "../core/page-parts/buttons";
import { stepsBar } from "../core/page-parts/forms";
import { api, isMissing } from "../core/requests/daemon";
import { deed, Look } from "../core/requests/deed";
import { fit } from "../core/shape";
import { stored } from "../core/stored";
import { openBox } from "../core/surfaces/dialogs";
import { closeByMask, type Layer, openLayer } from "../core/surfaces/layers";
import { speak } from "../core/toasts/aloud";
import { messageOf, toast } from "../core/toasts/toast";
import { fmtTime } from "../core/words/format";
import { t } from "../core/words/labels";
import { bvLoadBalance, bvRefreshAll, reconnect } from "./client";
import { account, bvFmtCny } from "./early";
import { availableText } from "./money";
import {
  bvRcErrorKind,
  bvRechargeInit,
  bvRechargeReduce,
  disownedOrder,
  type RechargeEvent,
  type RechargeState,
} from "./recharge-state";
import {
  type BrivoraBill,
  type BrivoraPackage,
  ORDER_STATUS,
  PACKAGES,
  RECHARGE_ORDER,
  type RechargeOrder,
} from "./records";

const BV_RC_POLL_MS = 3000;

/** One opening of the dialog; answers for an earlier one change nothing here. */
interface Opening {
  readonly host: HTMLElement;
  readonly close: () => void;
}

let open: Opening | undefined;
let s: RechargeState = bvRechargeInit();
/** An order is being made. */
let busy = false;
let stopPoll: Stop = () => {};

/** Phones may drop the page while its owner pays in WeChat. Then this is still the order to look for. */
const unsettled = stored("qz.recharge", RECHARGE_ORDER);

export function bvOpenRecharge(): void {
  if (open) return;
  // An order that was on its way when this was closed is the one to pay.
  if (!busy) s = bvRechargeInit();
  open = overlay();
  render();
  const order = unsettled.get();
  if (order.out_trade_no) goOnWith(order);
  else if (!busy) fetchPackages();
}

/** One that nobody has paid in time was left long ago, and another one is wanted. */
async function goOnWith(order: RechargeOrder): Promise<void> {
  const mine = open;
  const isOver = await readOrder(order.out_trade_no).then(({ state }) => state === "expired", isMissing);
  if (open !== mine) return;
  if (isOver) fetchPackages();
  else follow(order);
}

const readOrder = async (number: string) =>
  fit(ORDER_STATUS, await api(`/api/brivora/orders/${encodeURIComponent(number)}`));

/** A sheet on the phone, a window on the desktop; both ask before they close on an order that waits. */
function overlay(): Opening {
  const look = isMobileMode() ? "m m-sheet-mask bv-recharge" : "ui-modal-mask bv-recharge";
  const mask = element(
    html`<div class="${look}"><div class="${isMobileMode() ? "m-sheet" : "ui-modal"}" aria-label="充值"></div></div>`,
  );
  const host = mask.firstElementChild as HTMLElement;
  const leave = () => bvRcClose();
  document.body.append(mask);
  const layer: Layer = openLayer({ element: host, close: leave });
  closeByMask(mask, leave);
  return {
    host,
    close: () => {
      mask.remove();
      layer.close();
    },
  };
}

/** The order that may have been paid without anybody knowing it yet. */
const waitingOrder = (): RechargeOrder | null => (s.step === "qr" || s.step === "timeout" ? s.order : null);

const COMES_MS = 10 * 60_000;
/** The order that the window was closed on, or its page was dropped on, and until when its money may come. */
let left = { number: unsettled.get().out_trade_no, until: Date.now() + COMES_MS };

/** Whether that money isn't in the bill yet, which holds these movements. */
export const isMoneyAwaited = (booked: BrivoraBill["transactions"]): boolean =>
  left.number !== "" &&
  Date.now() < left.until &&
  !booked.some(({ external_id }) => external_id === left.number);

/** The bill goes on looking for its money. */
function leaveOrder(order: RechargeOrder | null | undefined): void {
  if (order) left = { number: order.out_trade_no, until: Date.now() + COMES_MS };
}

function bvRcClose(force = false): void {
  if (!open) return;
  const order = waitingOrder();
  if (order && !force) return askFirst(order);
  leaveOrder(order ?? disownedOrder(s));
  if (order) unsettled.clear();
  closeQuestion();
  stopPoll();
  open.close();
  open = undefined;
}

let closeQuestion = () => {};

/** Whoever has paid must not pay again because the window is gone. */
function askFirst({ out_trade_no }: RechargeOrder): void {
  const title = "订单还在等待付款";
  const question = html`<div class="ui-modal-head">${title}</div><div class="ui-modal-body"><p><span>订单</span> <code data-no-i18n>${out_trade_no}</code> <span>仍然有效。</span></p><p><span>如果你</span><b>已经扫码付款</b><span>，请等到账后再关——到账后会出现在账单里，不要重复扫码。</span></p><p>确定现在关闭？</p></div>
    <div class="ui-modal-foot">${btn("继续等待", on.bvRcWait())}${btn("仍然关闭", on.bvRcClose(true), "danger")}</div>`;
  closeQuestion = openBox(title, question).close;
}

const bvRcWait = (): void => closeQuestion();

function dispatch(event: RechargeEvent): void {
  s = bvRechargeReduce(s, event);
  const order = waitingOrder();
  if (order) unsettled.set(order);
  else {
    unsettled.clear();
    // What it asks about may have come to an end behind it.
    closeQuestion();
  }
  render();
}

/** Leads back to choosing; true when there is something to choose from. */
async function fetchPackages(): Promise<boolean> {
  const mine = open;
  try {
    // The choice doesn't wait for it.
    bvLoadBalance().then(render);
    const { packages } = fit(PACKAGES, await api("/api/brivora/packages"));
    // Somebody was quicker: there is an order to pay by now.
    if (open === mine && !(s.step === "qr" && s.order)) dispatch({ type: "packages", packages });
    return true;
  } catch (failure) {
    if (open !== mine) return false;
    s = {
      ...bvRechargeInit(),
      step: "failed",
      error: { kind: bvRcErrorKind(failure), message: messageOf(failure) },
    };
    render();
    return false;
  }
}

/** So long nobody waits for a code to pay with. */
const CODE_MS = 20_000;
/** Nobody has seen the code of an order that got lost, so nobody can have paid. */
const codeLost = () => new Error(t("连接断了一下，没拿到付款码。没有扣钱，可以重新下单。"));

async function bvRcCheckout(): Promise<void> {
  if (!s.picked || busy) return;
  busy = true;
  render();
  let refusal: unknown;
  const isLate = new Promise<never>((_, fail) => setTimeout(() => fail(codeLost()), CODE_MS));
  const order = await deed(
    "充值没成",
    (send) => {
      const answer = send("/api/brivora/checkout", "POST", { price_key: s.picked }, undefined, CODE_MS);
      return Promise.race([answer, isLate]).catch((failure) => {
        refusal = failure;
        throw failure;
      });
    },
    // The dialog says why by itself.
    { at: () => true, look: new Look(async () => (refusal = codeLost())) },
  );
  busy = false;
  // The dialog may have been closed meanwhile.
  if (!open) return;
  const mine = open;
  if (order) return follow(fit(RECHARGE_ORDER, order));
  dispatch({ type: "checkout_err", error: refusal });
  if (!s.error?.refetch) return;
  if (!(await fetchPackages()) || open !== mine) return;
  s = { ...s, error: { kind: "session_expired", refetched: true } };
  render();
}

function follow(order: RechargeOrder): void {
  dispatch({ type: "checkout_ok", order, now: Date.now() });
  startPoll();
}

function startPoll(): void {
  stopPoll();
  stopPoll = every(BV_RC_POLL_MS, bvRcPollOnce);
  bvRcPollOnce();
}

async function bvRcPollOnce(): Promise<void> {
  const mine = open;
  const number = s.order?.out_trade_no;
  if (!mine || s.step !== "qr" || !number) return stopPoll();
  let event: RechargeEvent;
  try {
    event = { type: "order", order: await readOrder(number) };
  } catch (failure) {
    event = { type: "order_err", error: failure };
  }
  // An answer for another order, or for a window that is gone, says nothing about this one.
  if (open !== mine || s.order?.out_trade_no !== number || s.step !== "qr") return;
  dispatch(event);
  dispatch({ type: "tick", now: Date.now() });
  const { step } = s as RechargeState;
  if (step !== "qr") stopPoll();
  if (step !== "done") return;
  const { balance_grains, balance_cny } = s.poll ?? {};
  if (balance_grains != null && account._bvBalance)
    Object.assign(account._bvBalance, { available_grains: balance_grains, available_cny: balance_cny });
  render();
  bvRefreshAll();
  // It stands behind the dialog.
  if (currentAddress() === BILL) reread();
}

const NOT_ASKED = "这次没查成，会继续查询";

/** Whoever asks gets an answer, also when there is nothing new. */
async function bvRcAskNow(): Promise<void> {
  const mine = open;
  await bvRcPollOnce();
  if (open !== mine || s.step !== "qr") return;
  toast(s.error ? NOT_ASKED : "还没有到账，会继续查询");
}

/** Asks after the order that there is, which may be paid; it never makes another one. */
function bvRcRecheck(): void {
  dispatch({ type: "recheck", now: Date.now() });
  startPoll();
}

async function bvRcRelogin(): Promise<void> {
  const mine = open;
  if (!(await reconnect("重新登录失败：{message}"))) return;
  toast("已重新登录澄枢账户", "success");
  if (open !== mine) return;
  if (disownedOrder(s)) bvRcRecheck();
  else await bvRcAgain();
}

async function bvRcCopy(text: string, place: HTMLElement): Promise<void> {
  if (!(await qzCopy(text))) return toast("复制失败，请手动复制", "error");
  sayFor(COPIED_MS, place, t(text === s.order?.out_trade_no ? "已复制订单号" : "已复制"));
}

/** What a package or an order brings. */
function creditOf(of: BrivoraPackage | RechargeOrder | null): string {
  if (!of) return "—";
  const { grains, credits, amount_cny } = of;
  if (grains != null && grains !== "") return bvFmtCny(undefined, grains);
  return credits != null && credits !== ""
    ? bvFmtCny(undefined, Number(credits) * 1000)
    : bvFmtCny(amount_cny);
}

function box(sign: IconName, title: Part, text: Part): Markup {
  return html`<div class="bv-box warns">${icon(sign)}<div><b>${title}</b><p>${text}</p></div></div>`;
}

const orderLine = (order: RechargeOrder): Markup =>
  pressable(
    on.bvRcCopy(order.out_trade_no, theElement),
    "link-btn bv-order",
    html`订单号 ${order.out_trade_no || "—"}（点击复制）`,
    html`title="点击复制"`,
  );

function pickHTML(): Markup {
  const { packages, picked, error } = s;
  const expired = error?.refetched && box("warn", "充值会话已过期", "已自动取新的会话，请重新选择套餐。");
  const one = (pack: BrivoraPackage) =>
    pressable(
      on.bvRcPick(pack.price_key),
      `bv-pack ${pack.price_key === picked ? "on" : ""}`,
      html`<span data-no-i18n>${pack.name}</span><strong>${bvFmtCny(pack.amount_cny, pack.grains)}</strong><small><span>充值到账</span> ${creditOf(pack)}</small>`,
      html`aria-pressed="${String(pack.price_key === picked)}" ${busy && "disabled"}`,
    );
  const all = packages?.length
    ? html`<div class="bv-packs">${packages.map(one)}</div>`
    : box("info", "没有可选套餐", "服务端没有下发套餐，稍后再试。");
  const now =
    !!account._bvBalance && html`<span class="bv-now"><span>当前可用</span> ${availableText()}</span>`;
  const off = (!packages || !picked || busy) && html`disabled`;
  return html`${expired}${packages ? all : html`<div class="spin">载入套餐…</div>`}<p class="bv-soft"><span>套餐由服务端下发；实际支付金额以下单后的订单为准。</span> ${now}</p>
    <footer class="btns">${btn("取消", on.bvRcClose())}${btn(busy ? "下单中…" : "微信支付", on.bvRcCheckout(), "main", undefined, html`data-for-good="${JSON.stringify(packages)}" ${off}`)}</footer>`;
}

/** The code is only ever a picture: what the service sends never becomes a part of the page. */
function codeHTML({ qr_svg, qrcode_url, code_url }: RechargeOrder): Markup {
  const picture = (address: string) =>
    html`<div class="bv-code"><img class="qr" src="${address}" alt="微信支付二维码" width="224" height="224"></div>`;
  if (/^\s*<svg[\s>]/i.test(qr_svg) && !/<script/i.test(qr_svg))
    return picture(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(qr_svg)}`);
  if (isWebAddress(qrcode_url)) return picture(qrcode_url);
  if (!code_url) return html`<div class="bv-code"><p>未返回二维码</p></div>`;
  // A page in place of the panel would take this order along, and whoever comes back might pay again.
  const apart = isWebAddress(code_url) && html`target="_blank" rel="noopener"`;
  const opens =
    isMobileMode() &&
    /^(https?|weixin|wxp):/i.test(code_url) &&
    btn("用微信打开", code_url, "plain", undefined, apart);
  return html`<div class="bv-link"><p>没有二维码图，用下面的支付链接：</p><code data-no-i18n>${code_url}</code><div class="btns">${opens}${btn("复制链接", on.bvRcCopy(code_url, theElement))}</div></div>`;
}

function payHTML(order: RechargeOrder): Markup {
  const late = s.step === "timeout";
  const paid = /SUCCESS/i.test(s.tradeState);
  const state = late
    ? html`<span>已停止自动查询</span>`
    : html`<i class="bv-dot"></i><b>${paid ? "已支付，等待入账…" : "等待付款…"}</b> <span>${s.error ? NOT_ASKED : `每 ${BV_RC_POLL_MS / 1000} 秒查询一次`}</span>`;
  const over =
    late &&
    box(
      "warn",
      "5 分钟内未查到到账",
      html`<span>订单仍然有效：如果你已付款，到账后会出现在账单里；</span><u>不要重复扫码。</u>`,
    );
  return html`${over}${codeHTML(order)}<div class="bv-pay"><span>请用微信扫码支付</span><strong>${bvFmtCny(order.amount_cny)}</strong><span>到账 <b>${creditOf(order)}</b></span><p role="status">${state}</p></div>
    ${box("warn", "已扫码但余额未到账前不要关闭本窗口", "到账只以「已入账」为准，扫码成功不等于到账。")}${orderLine(order)}
    <footer class="btns">${btn("去账单确认", on.bvRcBill())}${late ? btn("再查一次", on.bvRcRecheck(), "main") : btn("已付款但没到账？", on.bvRcAskNow())}${btn("关闭", on.bvRcClose())}</footer>`;
}

function doneHTML(): Markup {
  const { order, poll } = s;
  const balance =
    poll?.balance_grains == null ? availableText() : bvFmtCny(poll.balance_cny, poll.balance_grains);
  const at = fmtTime(order?.created_at || new Date().toISOString());
  return html`<div class="bv-done">${icon("check")}<h3><span>已到账</span> ${creditOf(order)}</h3><p><span>当前可用</span> ${balance}</p></div>
    <div class="bv-row"><time>${at}</time><div><span>微信充值</span><small><span>订单</span> <span data-no-i18n>${order?.out_trade_no}</span></small></div><b class="in">+${creditOf(order)}</b></div>
    <footer class="btns">${btn("查看账单", on.bvRcBill())}${btn("完成", on.bvRcClose(true), "main")}</footer>`;
}

function failedHTML(): Markup {
  const { kind, message } = s.error ?? { kind: "other" };
  const said = !!message && html`<span data-no-i18n>${message}</span>`;
  const texts: Readonly<Record<string, readonly [IconName, string, Part]>> = {
    session_expired: ["warn", "充值会话已过期", "已自动取新的会话，请重新选择套餐。"],
    owner_mismatch: [
      "warn",
      "这个订单不属于当前账户",
      "可能你在别的设备重新生成过 Key。点「重新登录」取回当前账户后再试。",
    ],
    pay_unavailable: ["info", "支付服务暂不可用", "稍后再试；你的余额不受影响。"],
    expired: ["clock", "订单已过期", "二维码超过有效期未支付。余额不受影响，重新选套餐会生成新订单。"],
    failed: ["warn", "支付未完成", said || "微信支付侧返回失败。余额不受影响。"],
  };
  const [sign, title, text] = texts[kind] ?? (["warn", "充值没成", said || "未知错误"] as const);
  return html`${box(sign, title, text)}${s.order && orderLine(s.order)}
    <footer class="btns">${kind === "owner_mismatch" && btn("重新登录", on.bvRcRelogin(), "main")}${s.order && btn("去账单确认", on.bvRcBill())}${btn("重新选套餐", on.bvRcAgain())}${btn("关闭", on.bvRcClose(true))}</footer>`;
}

const STEPS = { pick: 0, qr: 1, timeout: 1, failed: 1, done: 2 };
const TITLES = {
  pick: "充值 · 1/3 选套餐",
  qr: "充值 · 2/3 微信扫码",
  timeout: "充值 · 超时",
  done: "充值 · 3/3 已到账",
  failed: "充值 · 失败",
};

/** The step that was told to those who only hear it. */
let told: RechargeState["step"] = "pick";

function render(): void {
  if (!open) return;
  const { step, order } = s;
  const body =
    step === "pick"
      ? pickHTML()
      : step === "done"
        ? doneHTML()
        : step === "failed" || !order
          ? failedHTML()
          : payHTML(order);
  const markup = html`<div class="bv-rc"><header><h2>${TITLES[step]}</h2>${cross(on.bvRcClose())}</header>${stepsBar(["选套餐", "扫码", "到账"], STEPS[step])}${body}</div>`;
  drawRows(open.host, [{ key: "recharge", markup }], keepFocus);
  if (step !== told && step !== "pick") speak(open.host.querySelector(".bv-done, .bv-pay, .bv-box")!);
  told = step;
}

const bvRcPick = (price_key: string): void => dispatch({ type: "pick", price_key });

const BILL = "#/brivora-bill";

function bvRcBill(): void {
  bvRcClose(true);
  location.hash = BILL;
}

/** Fresh packages; a new order is only made by paying again. */
async function bvRcAgain(): Promise<void> {
  const { picked } = s;
  leaveOrder(disownedOrder(s));
  s = bvRechargeInit();
  render();
  await fetchPackages();
  if (s.packages?.some(({ price_key }) => price_key === picked)) bvRcPick(picked);
}

export const on = expose({
  bvOpenRecharge,
  bvRcClose,
  bvRcWait,
  bvRcPick,
  bvRcCheckout,
  bvRcAskNow,
  bvRcRecheck,
  bvRcRelogin,
  bvRcCopy,
  bvRcBill,
  bvRcAgain,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
