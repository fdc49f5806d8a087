// The account's bill. The service shows its latest 200 movements, so the sums of older days are incomplete or missing.

import type { BillPeriod, BrivoraBill } from "../../web/billing/records";
import { now } from "../clock";
import { get } from "../http";
import { allMovements, balance, bookingDay, inYuan, type Movement, spentToday } from "./wallet";

/**
 * Answers with the balance and the bill, both made from the wallet's movements. The bill keeps the
 * newest 200 rows and sums its periods from those alone, marking the ones that the cut may have
 * shortened. The separate figure for today comes from spentToday, which knows no such cut.
 */
const WINDOW = 200;
const DAY_MS = 86_400_000;

const isTopUp = ({ type }: Movement): boolean => type.endsWith("recharge");

get("/api/brivora/balance", balance);

get("/api/brivora/bill", (): BrivoraBill => {
  const rows = allMovements().slice(0, WINDOW);
  const truncated = allMovements().length > WINDOW;
  const from_at = rows.at(-1)?.at ?? "";
  const first = from_at && bookingDay(from_at);
  const { requests, grains } = spentToday();

  // A period is partial if it reaches back to the day of the oldest row kept, since that day may
  // have lost rows too. With that row on 2024-03-05, the 5th is partial and the 6th alone is not.
  // Dates in this form compare correctly as strings.
  const period = (days: readonly string[]): BillPeriod => {
    const its = rows.filter(({ at }) => days.includes(bookingDay(at)));
    const topUps = its.filter(isTopUp);
    // Refunds and grants carry no tokens and are no recharge, so they add to the count but to
    // neither sum.
    const spend = its.filter(({ tokens }) => tokens !== undefined);
    return {
      count: its.length,
      spend_cny: inYuan(-spend.reduce((sum, row) => sum + row.grains, 0)),
      topup_cny: inYuan(topUps.reduce((sum, row) => sum + row.grains, 0)),
      partial: truncated && days.some((day) => day <= first),
    };
  };
  // Oldest first, which the slices below rely on: the last is today, the one before it yesterday.
  const days = [6, 5, 4, 3, 2, 1, 0].map((ago) => bookingDay(now() - ago * DAY_MS));
  return {
    transactions: rows.map(({ at, type, id, grains }) => ({
      ...{ created_at: at, type, external_id: id, amount_cny: inYuan(grains), amount_grains: grains },
    })),
    details: rows
      .filter(({ tokens }) => tokens !== undefined)
      .map(({ at, tokens = 0, grains }) => ({
        ...{ created_at: at, total_tokens: tokens, billing_type: "按量" },
        ...{ cost_cny: inYuan(-grains), cost_grains: -grains },
      })),
    today: { requests, spent_cny: inYuan(grains), grain_spent: grains },
    summary: {
      today: period(days.slice(-1)),
      yesterday: period(days.slice(-2, -1)),
      last_7d: period(days),
      daily: days.map((date) => ({ date, ...period([date]) })),
      coverage: { truncated, window: WINDOW, from_at, from: first },
    },
    coverage: undefined,
    summary_unavailable: "",
    billing_url: balance().billing_url,
  };
});
