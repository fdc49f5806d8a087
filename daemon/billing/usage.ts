// The cost centre: what was used today, this week and in all, by source and by kind.

import type { UsageReport, UsageSession } from "../../web/billing/usage/records";
import { now } from "../clock";
import { get, phrase } from "../http";
import { modelAccount } from "./account";
import { START, sessionsSince, startOfDay, tokensOf } from "./sessions";
import { balance } from "./wallet";

/**
 * Builds the usage report from the sessions that began within the range asked for. The same totals
 * are made for all of them, for each kind and for each source, while the trend covers seven days
 * whatever the range. The wallet adds what was really charged, next to the estimated costs of the
 * sessions.
 */
const DAY_MS = 86_400_000;

/** In groups that have the same of something, in the order in which they first come. */
function groups(all: readonly UsageSession[], of: "source" | "kind"): UsageSession[][] {
  // A Map keeps the order of insertion, and sessions come newest first, so the group used most
  // recently leads. No group is empty, which is why callers may read its first member.
  const found = new Map<string, UsageSession[]>();
  for (const one of all) {
    const group = found.get(one[of]) ?? [];
    group.push(one);
    found.set(one[of], group);
  }
  return [...found.values()];
}

const sum = (all: readonly UsageSession[], of: (one: UsageSession) => number): number =>
  all.reduce((total, one) => total + of(one), 0);

function totals(all: readonly UsageSession[]) {
  // Tokens read from the cache are included here, unlike in the daily limits, so the two figures
  // for today differ.
  const tokens = sum(all, tokensOf);
  return {
    count: all.length,
    billed_tokens: tokens,
    tokens,
    input_tokens: sum(all, (one) => one.input_tokens),
    output_tokens: sum(all, (one) => one.output_tokens),
    cache_read_tokens: sum(all, (one) => one.cache_read_tokens),
    cache_create_tokens: sum(all, (one) => one.cache_create_tokens),
    est_cost_cny: sum(all, (one) => one.est_cost_cny),
    unpriced_count: all.filter((one) => one.price_unknown).length,
  };
}

function trend(): UsageReport["summary"]["trend"] {
  const today = startOfDay(now());
  return [6, 5, 4, 3, 2, 1, 0].map((ago) => {
    // Going back whole days of 24 hours can miss midnight by an hour when the clocks change. Half
    // a day more lands near noon of the right day, and startOfDay brings it back to its midnight.
    const from = startOfDay(today - ago * DAY_MS + DAY_MS / 2);
    // sessionsSince has no upper end, so later days have to be cut off here.
    const its = sessionsSince(from).filter(({ at }) => Date.parse(at) < from + DAY_MS);
    const date = new Date(from);
    const day = [date.getMonth() + 1, date.getDate()].map((n) => String(n).padStart(2, "0")).join("-");
    const bySource = groups(its, "source").map((ones) => [ones[0]!.source, sum(ones, tokensOf)]);
    return { day, tokens: sum(its, tokensOf), by_source: Object.fromEntries(bySource) };
  });
}

get("/api/usage", ({ query }): UsageReport => {
  const range = query.get("range") ?? "today";
  // An unknown range is treated as today.
  const all = sessionsSince((range in START ? START[range as keyof typeof START] : START.today)());
  // Count and tokens are taken out because the summary gives them under other names.
  const { count, tokens, ...whole } = totals(all);
  const money = balance();
  // The wallet gives its spending for today only, so other ranges have no billed sum to show
  // beside the estimate.
  const bill = range === "today" ? money.today_spent_cny : undefined;
  return {
    summary: {
      ...whole,
      total_tokens: tokens,
      session_count: count,
      by_kind: groups(all, "kind").map((ones) => ({ kind: ones[0]!.kind, label: "", ...totals(ones) })),
      by_source: groups(all, "source").map((ones) => ({
        ...{ source: ones[0]!.source, runner: ones[0]!.runner, ...totals(ones) },
        ...{
          bill_cny: ones[0]!.source === "brivora" ? bill : undefined,
          bill_note: phrase("Brivora 账单 · 今日"),
        },
      })),
      trend: trend(),
    },
    sessions: all,
    brivora: modelAccount.source === "brivora" ? money : undefined,
  };
});
