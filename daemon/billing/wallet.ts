// The money of the model account: every movement since it was opened, the newest first. All sums are made from these.

import { many } from "../cast";
import { now, stamp } from "../clock";
import { onBlank } from "../controls";
import { newId } from "../lists";

/** The service's own unit. */
export const GRAINS_PER_CNY = 1000;
const OVERDRAFT_CNY = 5;
const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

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

/** Gives the same sums whenever the daemon starts. */
const wave = (i: number): number => Math.abs(Math.sin(i * 12.9898) * 43_758.5453) % 1;

function past(): Movement[] {
  const start = now();
  const all: Movement[] = [];
  // Some 40 requests a day, fewer at its beginning: the 200 that the service shows reach back a part of the week.
  for (let i = 0; i < (many() ? 5000 : 600); i++) {
    const at = new Date(start - (i + 0.4) * 0.6 * HOUR_MS).toISOString();
    const tokens = 2000 + Math.round(wave(i) * 90_000);
    all.push({
      at,
      type: "usage_settlement",
      id: `req-${90_000 - i}`,
      grains: -Math.round(tokens / 900),
      tokens,
    });
  }
  const more = (days: number, type: string, id: string, cny: number) =>
    all.push({ at: new Date(start - days * DAY_MS).toISOString(), type, id, grains: cny * GRAINS_PER_CNY });
  more(2.3, "wechat_recharge", "R20261220-0417", 20);
  more(3.1, "refund", "req-89871", 0.32);
  more(16, "wechat_recharge", "R20261206-0093", 20);
  more(30, "grant", "welcome", 3);
  if (many()) more(125, "wechat_recharge", "R20260820-0002", 230);
  return all.sort((a, b) => b.at.localeCompare(a.at));
}

let movements = past();
/** What is held back for requests that are still running. */
let reserved = 120;

export const allMovements = (): readonly Movement[] => movements;
export const available = (): number => movements.reduce((sum, { grains }) => sum + grains, -reserved);

export function book(type: string, grains: number, id = newId("m")): void {
  movements.unshift({ at: stamp(), type, id, grains });
}

onBlank(() => {
  movements = [];
  reserved = 0;
});

export const inYuan = (grains: number): number => grains / GRAINS_PER_CNY;

export function spentToday(): { readonly requests: number; readonly grains: number } {
  const today = bookingDay(now());
  const paid = movements.filter(({ at, tokens }) => tokens !== undefined && bookingDay(at) === today);
  return { requests: paid.length, grains: paid.reduce((sum, { grains }) => sum - grains, 0) };
}

export function balance() {
  const { grains } = spentToday();
  return {
    available_cny: inYuan(available()),
    available_grains: available(),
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
