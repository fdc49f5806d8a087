// What the cost centre shows, and how its parts ask for a new drawing.

import type { TokenBudget, UsageReport } from "./records";

export const RANGES = [
  { id: "session", label: "本会话" },
  { id: "today", label: "今日" },
  { id: "7d", label: "近 7 天" },
  { id: "all", label: "全部" },
];

export const usage = {
  range: "today",
  report: undefined as UsageReport | undefined,
  /** Why there is none. */
  failed: "",
  /** One source alone, or "all"; the list of sessions follows it. */
  source: "all",
  trendSource: "all",
  budget: undefined as TokenBudget | undefined,
  /** It couldn't be read. */
  noBudget: false,
  /** Draws all of the body. */
  paint: (_keepTyped?: boolean) => {},
  /** Reads all of it again. */
  load: async () => {},
};

export const rangeLabel = (): string => RANGES.find(({ id }) => id === usage.range)?.label ?? "";

/** Estimates; money of the account is written another way. */
export const uYuan = (cny: number): string => `¥ ${(cny || 0).toFixed(2)}`;

export const percent = (part: number, whole: number): number => Math.round((part / (whole || 1)) * 100);
