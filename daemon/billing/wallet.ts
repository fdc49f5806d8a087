// The money of the model account: what came in, and what the sessions have cost. All sums are made from these.

import { many } from "../cast";
import { ago, now, stamp } from "../clock";
import { onBlank } from "../controls";
import { newId } from "../lists";
import { sessionsSince, tokensOf } from "./sessions";

/** The service's own unit. */
export const GRAINS_PER_CNY = 1000;
const OVERDRAFT_CNY = 5;
const HOUR_MS = 3_600_000;

export interface Movement {
  readonly at: string;
  readonly type: string;
  readonly id: string;
  /** Less than nothing when it went out. */
  readonly grains: number;
  /** Those of the request that was paid for. */
  readonly tokens?: number;
}

/** Its days turn at midnight in Beijing. */
export const bookingDay = (time: string | number): string =>
  new Date(new Date(time).getTime() + 8 * HOUR_MS).toISOString().slice(0, 10);

const cameIn = (days: number, type: string, id: string, cny: number): Movement => ({
  ...{ at: ago({ days }), type, id, grains: cny * GRAINS_PER_CNY },
});

let income = [
  cameIn(2.3, "wechat_recharge", "R-0417", 20),
  cameIn(3.1, "refund", "req-89871", 0.32),
  cameIn(16, "wechat_recharge", "R-0093", 20),
  cameIn(125, "wechat_recharge", "R-0002", many() ? 710 : 240),
  cameIn(365, "grant", "welcome", 3),
];
/** What is held back for requests that are still running. */
let reserved = 120;

/** The account pays for each session that it thinks for. */
const payments = (since = 0): Movement[] =>
  sessionsSince(since)
    .filter(({ source, est_cost_cny }) => source === "brivora" && est_cost_cny > 0)
    .map((one) => ({
      ...{ at: one.at, type: "usage_settlement", id: one.session_id, tokens: tokensOf(one) },
      grains: -Math.round(one.est_cost_cny * GRAINS_PER_CNY),
    }));

export const allMovements = (): readonly Movement[] =>
  [...income, ...payments()].sort((a, b) => (a.at < b.at ? 1 : -1));
export const available = (): number =>
  [...income, ...payments()].reduce((sum, { grains }) => sum + grains, -reserved);

export function book(type: string, grains: number, id = newId("m")): void {
  income.push({ at: stamp(), type, id, grains });
}

onBlank(() => {
  income = [];
  reserved = 0;
});

export const inYuan = (grains: number): number => grains / GRAINS_PER_CNY;

export function spentToday(): { readonly requests: number; readonly grains: number } {
  const paid = payments(Date.parse(`${bookingDay(now())}T00:00:00+08:00`));
  return { requests: paid.length, grains: paid.reduce((sum, { grains }) => sum - grains, 0) };
}

export function balance() {
  const { grains } = spentToday();
  const left = available();
  return {
    available_cny: inYuan(left),
    available_grains: left,
    reserved_cny: inYuan(reserved),
    reserved_grains: reserved,
    today_spent_cny: inYuan(grains),
    today_grain_spent: grains,
    overdraft_limit_cny: OVERDRAFT_CNY,
    overdraft_limit_grains: OVERDRAFT_CNY * GRAINS_PER_CNY,
    grains_per_cny: GRAINS_PER_CNY,
    billing_url: "https://console.brivora.example/billing",
    updated_at: new Date(now()).toISOString(),
    stale: false,
  };
}
