// What the daemon tells of the tokens that were used, session by session, and of the daily limits.

import { dict, optional, type Shaped } from "../../core/shape";

const TOKENS = {
  input_tokens: 0,
  output_tokens: 0,
  cache_read_tokens: 0,
  cache_create_tokens: 0,
};

const USAGE_SESSION = {
  session_id: "",
  at: "",
  kind: "",
  label: "",
  source: "",
  runner: "",
  model: "",
  ...TOKENS,
  est_cost_cny: 0,
  price_unknown: false,
  /** The program reports no figures for it. */
  available: optional(true),
  duration_ms: 0,
};
export type UsageSession = Shaped<typeof USAGE_SESSION>;

export const USAGE = {
  summary: {
    billed_tokens: 0,
    total_tokens: 0,
    ...TOKENS,
    est_cost_cny: 0,
    unpriced_count: 0,
    session_count: 0,
    by_kind: [{ kind: "", label: "", count: 0, billed_tokens: 0, tokens: 0, est_cost_cny: 0 }],
    by_source: [
      {
        source: "",
        runner: "",
        count: 0,
        billed_tokens: 0,
        tokens: 0,
        ...TOKENS,
        est_cost_cny: 0,
        unpriced_count: 0,
        bill_cny: optional(0),
        bill_note: "",
      },
    ],
    trend: [{ day: "", tokens: 0, by_source: dict(0) }],
  },
  /** The newest first. */
  sessions: [USAGE_SESSION],
  brivora: optional({
    today_spent_cny: optional(0),
    today_grain_spent: optional(0),
    available_cny: optional(0),
    available_grains: optional(0),
    stale: false,
  }),
};
export type UsageReport = Shaped<typeof USAGE>;

export const TOKEN_BUDGET = {
  /** 0 is no limit, here and below. */
  daily_total: 0,
  usage: { total: 0, day: "" },
  modules: [{ key: "", label: "", desc: "", used: 0, limit: 0 }],
  apps: [{ name: "", display_name: "", used: 0, limit: 0, installed: false }],
  blocked: dict(false),
};
export type TokenBudget = Shaped<typeof TOKEN_BUDGET>;
