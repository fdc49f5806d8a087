// What conversations need of the model account at once: how money is written, who pays for a program's models, and how the
// account stands. Everything else of it loads late.

import { latest } from "../core/asking";
import { type Exposed, expose } from "../core/by-name";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { messageOf } from "../core/toasts/toast";
import {
  type Amount,
  BRIVORA_STATUS,
  type BrainConfig,
  type BrivoraBalance,
  type BrivoraStatus,
} from "./records";

/** The two sources of the built-in programs' models. */
export type Source = "brivora" | "own_key";
export const isSource = (value: unknown): value is Source => value === "brivora" || value === "own_key";

/** What is known of the account, in all of the panel. */
export const account = {
  _bvStatus: undefined as BrivoraStatus | undefined,
  _bvBalance: undefined as BrivoraBalance | undefined,
  /** The brain's configuration, once its page has read it. */
  config: undefined as BrainConfig | undefined,
};

type Rates = Pick<BrivoraBalance, "grains_per_cny" | "credits_per_cny">;

const present = (value: Amount): number | undefined => {
  const number = value === null || value === "" ? Number.NaN : Number(value);
  return Number.isNaN(number) ? undefined : number;
};

/** Grains, the service's own unit, in a yuan. */
function cnyRate(rates: Rates = account._bvBalance ?? {}): number {
  const grains = present(rates.grains_per_cny) ?? 0;
  const credits = present(rates.credits_per_cny) ?? 0;
  return grains > 0 ? grains : credits > 0 ? credits * 1000 : 1000;
}

/** An amount in yuan; some entries fill only the grains and leave a 0 beside them. */
export function bvCnyOf(cny: Amount, grains: Amount, rates?: Rates): number | null {
  const yuan = present(cny);
  const own = present(grains);
  return yuan || !own ? (yuan ?? (own === 0 ? 0 : null)) : own / cnyRate(rates);
}

/** Half a cent goes away from zero; the tiny addend keeps 1.005 from going down. */
const cents = (yuan: number): number => Math.sign(yuan) * Math.floor(Math.abs(yuan) * 100 + 0.5 + 1e-9);

/** "¥12.48", "-¥3.00", "—": the one way in which money of the account is written. */
export function bvFmtCny(cny?: Amount, grains?: Amount, rates?: Rates): string {
  const yuan = bvCnyOf(cny, grains, rates);
  if (yuan === null) return "—";
  const all = cents(yuan);
  return `${all < 0 ? "-" : ""}¥${(Math.abs(all) / 100).toFixed(2)}`;
}

/** Where the built-in programs' models come from. */
export function bvSourceOf(
  status: { source: string } | undefined = account._bvStatus,
  config: { intelligence_source: string } | undefined = account.config,
): Source {
  if (isSource(status?.source)) return status.source;
  return isSource(config?.intelligence_source) ? config.intelligence_source : "brivora";
}

const BUILT_IN = ["", "velagent", "zod", "mock"];

/** Programs that the owner installed bring models and keys of their own. */
export const bvRunnerUsesSource = (runner: string): boolean =>
  BUILT_IN.includes(runner) || !!account.config?.hosts.find(({ name }) => name === runner)?.bundled;

/** Called when the owner has changed something there: reads that began before tell how it was. */
export const askStatus = latest();

/** Reads how the account stands; that it can't be read is a state too. */
export async function bvLoadStatus(): Promise<BrivoraStatus> {
  const isLatest = askStatus();
  const status = await api("/api/brivora/status").then(
    (reply): BrivoraStatus => fit(BRIVORA_STATUS, reply),
    (failure): BrivoraStatus => ({
      ...fit(BRIVORA_STATUS, null),
      state: "unavailable",
      reason: messageOf(failure),
      unread: true,
    }),
  );
  if (isLatest() || !account._bvStatus) account._bvStatus = status;
  return account._bvStatus;
}

const bvStatusNow = (): BrivoraStatus | undefined => account._bvStatus;

const on = expose({ bvFmtCny, bvSourceOf, bvRunnerUsesSource, bvLoadStatus, bvStatusNow });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
