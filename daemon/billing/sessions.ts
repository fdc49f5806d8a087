// What every session of the last year has used, with weeks in which the computer was off. The cost centre, the limits, the
// account's bill and what each app has used are all summed from these, so they agree.

import type { UsageSession } from "../../web/billing/usage/records";
import { installed, uninstalled } from "../apps/store";
import { agents, friends, many } from "../cast";
import { now } from "../clock";
import { onBlank } from "../controls";

const DAY_MS = 86_400_000;

export const startOfDay = (time: number): number => new Date(time).setHours(0, 0, 0, 0);

type Means = Pick<UsageSession, "source" | "runner" | "model">;
const ACCOUNT: Means = { source: "brivora", runner: "velagent", model: "even-4" };
const OWN_KEY: Means = { source: "own_key", runner: "zod", model: "deepseek-chat" };
const CODEX: Means = { source: "host:codex", runner: "codex", model: "" };
const JUDGE: Means = { source: "relay-jev", runner: "", model: "judge-1" };

type Kind = readonly [kind: string, label: string, means: Means, tokens: number];

/** What a day brings besides the runs of the apps, over and over. */
const KINDS: readonly Kind[] = [
  ["chat", "", ACCOUNT, 48_000],
  ["auto", "", ACCOUNT, 310_000],
  // It was uninstalled this morning.
  ["app", "旧账本", ACCOUNT, 19_000],
  ["collect", "", OWN_KEY, 36_000],
  ["msg", `${friends.lin.name} · ${agents.translator.name}`, ACCOUNT, 21_000],
  ["chat", "", CODEX, 180_000],
  ["jev", "", JUDGE, 900],
  ["auto", "", OWN_KEY, 140_000],
  ["chat", "", ACCOUNT, 7000],
];

/** Yuan for a million tokens; nobody knows what a program pays that the owner installed. */
const PRICES: Readonly<Record<string, number>> = { brivora: 1.6, own_key: 1.1, "relay-jev": 0 };

function sessionOf(
  i: number,
  [kind, label, means, tokens]: Kind,
  when: Pick<UsageSession, "session_id" | "at" | "duration_ms">,
): UsageSession {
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
    ...{ ...when, kind, label, ...means, ...split, available },
    est_cost_cny: available && price ? (size / 1e6) * price : 0,
    price_unknown: price === undefined,
  };
}

const wasOff = (day: number): boolean => (day > 40 && day < 62) || day % 17 === 9;

/** Today's are spread over what there is of today. */
function year(): UsageSession[] {
  const all: UsageSession[] = [];
  const [start, today] = [now(), startOfDay(now())];
  const perDay = many() ? 30 : KINDS.length;
  for (let day = 0; day < 365; day++) {
    if (wasOff(day)) continue;
    const [from, until] = day ? [today - day * DAY_MS, today - (day - 1) * DAY_MS] : [today, start];
    for (let n = 0; n < perDay; n++) {
      const i = all.length;
      const at = new Date(until - ((n + 0.5) / perDay) * (until - from)).toISOString();
      const duration_ms = 4000 + ((i * 7919) % 600_000);
      all.push(sessionOf(i, KINDS[i % KINDS.length]!, { session_id: `s-${i}`, at, duration_ms }));
    }
  }
  return all;
}

/** Made when they are first asked for: few pages do, and a year of them would take a sixth of the daemon's start. */
let sessions: UsageSession[] | undefined;
onBlank(() => {
  sessions = [];
});

const TOKENS_OF_A_RUN = 30_000;

const ofApps = (since: string): UsageSession[] =>
  [...installed, ...uninstalled].flatMap(({ display_name, runs }) =>
    runs.flatMap(({ status, run_id: session_id, started_at: at, finished_at }, i) => {
      if (status === "running" || at < since) return [];
      const kind = ["app", display_name, ACCOUNT, TOKENS_OF_A_RUN] as const;
      const duration_ms = Date.parse(finished_at) - Date.parse(at);
      return sessionOf(runs.length - i, kind, { session_id, at, duration_ms });
    }),
  );

/** Those that began since then, the newest first. */
export function sessionsSince(time: number): UsageSession[] {
  sessions ??= year();
  const since = new Date(time).toISOString();
  const all = [...sessions.filter(({ at }) => at >= since), ...ofApps(since)];
  return all.sort((a, b) => (a.at < b.at ? 1 : -1));
}

/** Where the periods begin that figures are given for. */
export const START = {
  today: () => startOfDay(now()),
  "7d": () => startOfDay(now()) - 6 * DAY_MS,
  all: () => 0,
};

export const tokensOf = (one: UsageSession): number =>
  one.input_tokens + one.output_tokens + one.cache_read_tokens + one.cache_create_tokens;

/** As limits count it: what is read from the cache costs next to nothing. */
export const usedToday = (counts: (one: UsageSession) => boolean = () => true): number =>
  sessionsSince(START.today())
    .filter(counts)
    .reduce((sum, one) => sum + tokensOf(one) - one.cache_read_tokens, 0);

export const usedByApp =
  (title: string) =>
  ({ kind, label }: UsageSession): boolean =>
    kind === "app" && label === title;
