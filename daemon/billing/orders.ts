// Topping the account up. Whoever holds the phone here pays after a few seconds, and the money is in the account a little
// later.
//
// Tests play
//   pay   {outcome}   how the next order goes: "late" (paid, and credited after minutes), "unpaid", "failed", "expired" or
//                     "other_owner"

import type { OrderStatus, RechargeOrder } from "../../web/billing/records";
import { after, now, stamp } from "../clock";
import { onPlay } from "../controls";
import { fields, get, post, refuse } from "../http";
import { known, newId } from "../lists";
import { qrCode } from "../qr";
import { available, book, GRAINS_PER_CNY, inYuan } from "./wallet";

/**
 * Plays a top-up from the list of packages to the money in the wallet. Reading the packages opens
 * a window of 30 minutes for buying; checkout then stores a pending order and sets timers that
 * change it as the outcome demands. Clients follow the order by asking for its number. Only "paid"
 * and "late" ever book money, and an outcome set by a test holds for one order.
 */
type Outcome = "paid" | "late" | "unpaid" | "failed" | "expired" | "other_owner";

const PAID_MS = 8000;
/**
 * Both times count from checkout, as PAID_MS does, so a normal order is credited 4 seconds after
 * it is paid. An outcome without an entry is never credited.
 */
const CREDITED_MS: Partial<Record<Outcome, number>> = { paid: 12_000, late: 7 * 60_000 };
const SESSION_MS = 30 * 60_000;

const PACKAGES = [10, 20, 50, 100].map((cny) => ({
  price_key: `cny-${cny}`,
  name: `${cny} 元`,
  amount_cny: cny,
  grains: cny * GRAINS_PER_CNY,
  credits: cny,
}));

let next: Outcome = "paid";
onPlay("pay", ({ outcome }: { outcome: Outcome }) => {
  next = outcome;
});

/** Packages can be bought for a while after they were read. */
let sessionSince = now();

get("/api/brivora/packages", () => {
  sessionSince = now();
  return { code: "ok", packages: PACKAGES };
});

const orders = new Map<string, OrderStatus & { readonly foreign: boolean }>();

post("/api/brivora/checkout", ({ body }): RechargeOrder => {
  const { price_key } = fields(body, { price_key: "" });
  // Only reading the packages restarts this time; a checkout does not.
  if (now() - sessionSince > SESSION_MS)
    throw refuse(409, "充值会话已过期", { code: "RECHARGE_SESSION_EXPIRED" });
  const pack = known(
    PACKAGES.find((one) => one.price_key === price_key),
    "没有这个套餐",
  );
  // Taken and reset together, so the order after this one is paid normally. An expired session is
  // refused earlier and leaves the outcome waiting.
  const outcome = next;
  next = "paid";
  const out_trade_no = newId("R").toUpperCase();
  // With "unpaid" and "other_owner" no timer is set, so the order stays as it is here.
  const order = {
    ...{ out_trade_no, state: "pending", credited: false, trade_state: "NOTPAY", error: "" },
    ...{ balance_grains: undefined, balance_cny: undefined, foreign: outcome === "other_owner" },
  };
  orders.set(out_trade_no, order);
  // Changes the very object that the map holds, which is how a later request for the order sees
  // them.
  const becomes = (ms: number, change: Partial<OrderStatus>) => after(ms, () => Object.assign(order, change));
  if (outcome === "failed") becomes(PAID_MS, { state: "failed", error: "银行没有放行这笔付款" });
  if (outcome === "expired") becomes(PAID_MS, { state: "expired" });
  const credited = CREDITED_MS[outcome];
  if (credited) {
    // The payment shows in trade_state first; state remains "pending" until the money is credited.
    becomes(PAID_MS, { trade_state: "SUCCESS" });
    after(credited, () => {
      // Booked before the balance is read, so that the balance in the order includes it: 20 yuan
      // add 20,000 grains.
      book("wechat_recharge", pack.grains, out_trade_no);
      const money = { balance_grains: available(), balance_cny: inYuan(available()) };
      Object.assign(order, { state: "credited", credited: true, ...money });
    });
  }
  const code_url = `weixin://wxpay/bizpayurl?pr=${out_trade_no}`;
  const { amount_cny, grains, credits } = pack;
  return {
    ...{ out_trade_no, qr_svg: qrCode(code_url), qrcode_url: "", code_url },
    ...{ amount_cny, grains, credits, created_at: stamp() },
  };
});

get("/api/brivora/orders/:number", ({ params }) => {
  // The mark is taken out here because it is no part of what clients are told.
  const { foreign, ...order } = known(orders.get(params.number), "没有这个订单");
  if (foreign) throw refuse(403, "订单不属于当前账户", { code: "ORDER_OWNER_MISMATCH" });
  return order;
});
