// What every session of the last year has used, with weeks in which the computer was off. Prices are estimates; the account's
// own bill stands elsewhere.

import type { UsageReport, UsageSession } from "../../web/billing/usage/records";
import { agents, apps, friends, many } from "../cast";
import { now } from "../clock";
import { onBlank } from "../controls";
import { get, phrase } from "../http";
import { modelAccount } from "./account";
import { balance } from "./wallet";

const DAY_MS = 86_400_000;

const startOfDay = (time: number): number => new Date(time).setHours(0, 0, 0, 0);

type Means = Pick<UsageSession, "source" | "runner" | "model">;
const ACCOUNT: Means = { source: "brivora", runner: "velagent", model: "even-4" };
const OWN_KEY: Means = { source: "own_key", runner: "zod", model: "deepseek-chat" };
const CODEX: Means = { source: "host:codex", runner: "codex", model: "" };
const JUDGE: Means = { source: "relay-jev", runner: "", model: "judge-1" };

/** What a day brings, over and over. */
const KINDS: readonly [kind: string, label: string, means: Means, tokens: number][] = [
  ["chat", "", ACCOUNT, 48_000],
  ["auto", "", ACCOUNT, 310_000],
  ["app", apps.brief.title, ACCOUNT, 92_000],
  ["collect", "", OWN_KEY, 36_000],
  ["msg", `${friends.lin.name} · ${agents.translator.name}`, ACCOUNT, 21_000],
  ["chat", "", CODEX, 180_000],
  ["jev", "", JUDGE, 900],
  ["auto", "", OWN_KEY, 140_000],
  ["chat", "", ACCOUNT, 7000],
];

/** Yuan for a million tokens; nobody knows what a program pays that the owner installed. */
const PRICES: Readonly<Record<string, number>> = { brivora: 1.6, own_key: 1.1, "relay-jev": 0 };

function sessionOf(i: number, at: number): UsageSession {
  const [kind, label, means, tokens] = KINDS[i % KINDS.length]!;
  const size = Math.round(tokens * (0.6 + ((i * 37) % 80) / 100));
  const price = PRICES[means.source];
  // Now and then a program reports nothing.
  const available = i % 23 !== 5;
  const split = available
    ? {
        input_tokens: Math.round(size * 0.12),
        output_tokens: Math.round(size * 0.05),
        cache_read_tokens: Math.round(size * 0.78),
        cache_create_tokens: Math.round(size * 0.05),
      }
    : { input_tokens: 0, output_tokens: 0, cache_read_tokens: 0, cache_create_tokens: 0 };
  return {
    ...{ session_id: `s-${i}`, at: new Date(at).toISOString(), kind, label, ...means, ...split, available },
    est_cost_cny: available && price ? (size / 1e6) * price : 0,
    price_unknown: price === undefined,
    duration_ms: 4000 + ((i * 7919) % 600_000),
  };
}

const wasOff = (day: number): boolean => (day > 40 && day < 62) || day % 17 === 9;

/** The newest first; today's are spread over what there is of today. */
function year(): UsageSession[] {
  const all: UsageSession[] = [];
  const [start, today] = [now(), startOfDay(now())];
  const perDay = many() ? 30 : 9;
  for (let day = 0; day < 365; day++) {
    if (wasOff(day)) continue;
    const [from, until] = day ? [today - day * DAY_MS, today - (day - 1) * DAY_MS] : [today, start];
    for (let i = 0; i < perDay; i++)
      all.push(sessionOf(all.length, until - ((i + 0.5) / perDay) * (until - from)));
  }
  return all;
}

/** Made when they are first asked for: few pages do, and a year of them would take a sixth of the daemon's start. */
let sessions: UsageSession[] | undefined;
onBlank(() => {
  sessions = [];
});

const since = (time: number): UsageSession[] => {
  sessions ??= year();
  return sessions.filter(({ at }) => Date.parse(at) >= time);
};

export const tokensOf = (one: UsageSession): number =>
  one.input_tokens + one.output_tokens + one.cache_read_tokens + one.cache_create_tokens;

/** In groups that have the same of something, in the order in which they first come. */
function groups(all: readonly UsageSession[], of: "source" | "kind"): UsageSession[][] {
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

/** As limits count it: what is read from the cache costs next to nothing. */
export const usedToday = (kinds?: readonly string[]): number =>
  sum(
    since(startOfDay(now())).filter(({ kind }) => !kinds || kinds.includes(kind)),
    (one) => tokensOf(one) - one.cache_read_tokens,
  );

function totals(all: readonly UsageSession[]) {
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
    const from = startOfDay(today - ago * DAY_MS + DAY_MS / 2);
    const its = since(from).filter(({ at }) => Date.parse(at) < from + DAY_MS);
    const date = new Date(from);
    const day = [date.getMonth() + 1, date.getDate()].map((n) => String(n).padStart(2, "0")).join("-");
    const bySource = groups(its, "source").map((ones) => [ones[0]!.source, sum(ones, tokensOf)]);
    return { day, tokens: sum(its, tokensOf), by_source: Object.fromEntries(bySource) };
  });
}

const STARTS: Readonly<Record<string, () => number>> = {
  today: () => startOfDay(now()),
  "7d": () => startOfDay(now()) - 6 * DAY_MS,
  all: () => 0,
};

get("/api/usage", ({ query }): UsageReport => {
  const range = query.get("range") ?? "today";
  const all = since((STARTS[range] ?? STARTS.today!)());
  const { count, tokens, ...whole } = totals(all);
  const money = balance();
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
