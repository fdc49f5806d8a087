// What the daemon tells of the account that pays for the models: its state, its money, its orders and its bill.

import { BRAIN } from "../chat/records";
import { anything, optional, type Shaped } from "../core/shape";

export type Amount = number | string | null | undefined;
/** Of two ways to say an amount the service may leave out either, and it writes numbers as it likes. */
const amount = optional(anything<number | string | null>());

export const BRIVORA_STATUS = {
  source: "",
  /** What this very turn would use; "none" while the account is chosen and not ready. */
  effective_source: "",
  state: "",
  reason: "",
  last_error: "",
  next_retry_at: "",
  key_id: "",
  workspace_id: "",
  has_own_key: false,
  active_runner_kind: "",
  active_runner: "",
  upstream: "",
  base_url: "",
};
export type BrivoraStatus = Shaped<typeof BRIVORA_STATUS> & {
  /** The daemon didn't say; `reason` tells why. */
  readonly unread?: true;
};

export const BRIVORA_BALANCE = {
  available_cny: amount,
  available_grains: amount,
  reserved_cny: amount,
  reserved_grains: amount,
  today_spent_cny: amount,
  today_grain_spent: amount,
  overdraft_limit_cny: amount,
  overdraft_limit_grains: amount,
  grains_per_cny: amount,
  credits_per_cny: amount,
  billing_url: "",
  updated_at: "",
  stale: false,
  error: "",
};
export type BrivoraBalance = Shaped<typeof BRIVORA_BALANCE>;

export const OWN_KEY_BALANCE = {
  key_set: false,
  supported: false,
  host: "",
  text: "",
  low: false,
  usable: true,
  error: "",
};
export type OwnKeyBalance = Shaped<typeof OWN_KEY_BALANCE>;

export const ACCOUNT_MODELS = {
  models: [
    {
      id: "",
      name: "",
      pricing: optional({ prompt: amount, input: amount, completion: amount, output: amount }),
    },
  ],
  default: "",
};
export type BrivoraModel = Shaped<typeof ACCOUNT_MODELS>["models"][number];

/** The whole of it; the composer's chip reads a part. */
export const BRAIN_CONFIG = {
  ...BRAIN,
  product: "",
  restart_required: false,
  hosts: [{ name: "", product: "", available: false, bundled: false, reason: "", source: "" }],
  key_set: false,
  key_masked: "",
  base_url: "",
  workbuddy_key_set: false,
  workbuddy_key_masked: "",
  brivora_masked: "",
  brivora_key_id: "",
};
export type BrainConfig = Shaped<typeof BRAIN_CONFIG>;
export type RunnerChoice = BrainConfig["hosts"][number];

export const PACKAGES = {
  packages: [{ price_key: "", name: "", amount_cny: amount, grains: amount, credits: amount }],
};
export type BrivoraPackage = Shaped<typeof PACKAGES>["packages"][number];

export const RECHARGE_ORDER = {
  out_trade_no: "",
  qr_svg: "",
  qrcode_url: "",
  code_url: "",
  amount_cny: amount,
  credits: amount,
  grains: amount,
  created_at: "",
};
export type RechargeOrder = Shaped<typeof RECHARGE_ORDER>;

export const ORDER_STATUS = {
  out_trade_no: "",
  state: "",
  /** The money is in the account; nothing else says so. */
  credited: false,
  trade_state: "",
  balance_grains: amount,
  balance_cny: amount,
  error: "",
};
export type OrderStatus = Shaped<typeof ORDER_STATUS>;

const PERIOD = { count: 0, spend_cny: amount, topup_cny: amount, partial: false };
const COVERAGE = { truncated: false, window: 200, from_at: "", from: "" };

export const BILL = {
  transactions: [{ created_at: "", type: "", external_id: "", amount_cny: amount, amount_grains: amount }],
  details: [{ created_at: "", total_tokens: 0, billing_type: "", cost_cny: amount, cost_grains: amount }],
  today: { requests: optional(0), spent_cny: amount, grain_spent: amount },
  /** By the service's booking day. */
  summary: optional({
    today: PERIOD,
    yesterday: PERIOD,
    last_7d: PERIOD,
    daily: [{ date: "", ...PERIOD }],
    coverage: optional(COVERAGE),
  }),
  coverage: optional(COVERAGE),
  summary_unavailable: "",
  billing_url: "",
};
export type BrivoraBill = Shaped<typeof BILL>;
export type BillPeriod = Shaped<typeof PERIOD>;
export type BillCoverage = Shaped<typeof COVERAGE>;
