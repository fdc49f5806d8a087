// The account's money in the sentences that tell of it.

import { account, bvCnyOf, bvFmtCny } from "./early";
import type { Amount, BrivoraBalance } from "./records";

/** With a plus in front of what came in. */
export function bvFmtSigned(cny?: Amount, grains?: Amount): string {
  const yuan = bvCnyOf(cny, grains);
  return `${yuan === null || yuan < 0 ? "" : "+"}${bvFmtCny(cny, grains)}`;
}

export const bvFmtInt = (n: number): string => Math.round(n || 0).toLocaleString("en-US");

/** How far the balance may go below zero, where the service says so. */
export function bvOverdraftText(balance: BrivoraBalance): string {
  const { overdraft_limit_cny: cny, overdraft_limit_grains: grains } = balance;
  const limit = bvCnyOf(cny, grains, balance);
  return limit && limit > 0 ? `信用额度内（可欠 ${bvFmtCny(cny, grains, balance)}）` : "信用额度内";
}

export const bvTodaySpentLine = (balance: BrivoraBalance | undefined): string =>
  `今天已花 ${bvFmtCny(balance?.today_spent_cny, balance?.today_grain_spent)}`;

export const availableText = (): string =>
  bvFmtCny(account._bvBalance?.available_cny, account._bvBalance?.available_grains);

export const reservedText = (): string =>
  bvFmtCny(account._bvBalance?.reserved_cny, account._bvBalance?.reserved_grains);

/** Keys are known by their ends. */
export const bvKeyTail = (id: string): string => (id ? `…${id.slice(-4)}` : "—");

export const bvHostOf = (address: string): string =>
  address.replace(/^https?:\/\//i, "").replace(/\/.*$/s, "");
