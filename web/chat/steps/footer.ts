// What a turn took: its time, its tokens, and who did the work. Each kind of duration has its own way of being
// written, but all round first and split then, so that nobody ever reads "1 分 60 秒".

import { icon } from "../../core/drawing/icons";
import { html, type Markup, nothing } from "../../core/markup";
import { t } from "../../core/words/labels";
import type { Usage } from "../records";

/** What a turn's footer can say. */
export interface PanelMeta {
  readonly elapsed_ms?: number;
  /** All tokens, from records that don't split them. */
  readonly tokens?: number;
  readonly model?: string;
  readonly runner?: string;
  readonly usage?: Usage;
}

const tenths = (ms: number): number => Math.round(ms / 100);
const secondsText = (ms: number): string => t(`${(tenths(ms) / 10).toFixed(1)} 秒`);

/** "0.4 秒", "12.3 秒", "2 分 5 秒". */
export function traceDuration(ms: number): string {
  if (tenths(ms) < 600) return secondsText(ms);
  const seconds = Math.round(ms / 1000);
  return t(`${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`);
}

/** "450 毫秒" below a second, and from there on as in `traceDuration`. */
function turnDuration(ms: number): string {
  return Math.round(ms) < 1000 ? t(`${Math.round(ms)} 毫秒`) : traceDuration(ms);
}

/** "450 毫秒", "9.5 秒", "75 秒": the mark of a single step. */
export function stepDuration(ms: number): string {
  if (Math.round(ms) < 1000) return t(`${Math.round(ms)} 毫秒`);
  return tenths(ms) < 100 ? secondsText(ms) : t(`${Math.round(ms / 1000)} 秒`);
}

export const grouped = (n: number): string => n.toLocaleString("en-US");

type Count = number | string | null | undefined;

/** "非缓存 120 · 含缓存 1,120"; nothing when both are missing or 0. A text such as "≥900" stands as it is. */
export function tokenPair(nc: Count, all: Count): string {
  if (!nc && !all) return "";
  const shown = (count: Count) => (typeof count === "number" ? grouped(count) : count || "—");
  return t(`非缓存 ${shown(nc)} · 含缓存 ${shown(all)}`);
}

/** Tokens without and with those read from the cache; nothing when the usage doesn't tell them apart. */
export function usagePair(usage: Usage | null | undefined): { nc?: number; all?: number } | null {
  if (!usage) return null;
  const {
    input_tokens = 0,
    output_tokens = 0,
    total_tokens = 0,
    cache_read_tokens,
    cache_create_tokens,
  } = usage;
  let { non_cached_tokens: nc, all_tokens: all } = usage;
  if (cache_read_tokens !== undefined || cache_create_tokens !== undefined) {
    const read = cache_read_tokens ?? 0;
    const fresh = input_tokens + output_tokens + (cache_create_tokens ?? 0);
    nc ??= fresh || Math.max(0, total_tokens - read);
    all ??= Math.max(fresh + read, total_tokens);
  }
  return nc === undefined && all === undefined ? null : { nc, all };
}

export function totalTokens(usage: Usage | undefined): number {
  return usage?.total_tokens || (usage?.input_tokens ?? 0) + (usage?.output_tokens ?? 0);
}

/** The footer of a turn, with `more` at its end; nothing when there is neither. */
export function metaHTML(meta: PanelMeta | null | undefined, more?: Markup | false): Markup {
  if (!meta) return footLine([more]);
  const { elapsed_ms = 0, usage } = meta;
  const pair = usagePair(usage);
  const count = meta.tokens || totalTokens(usage);
  return footLine([
    elapsed_ms > 0 && html`${icon("clock")} ${turnDuration(elapsed_ms)}`,
    (pair && tokenPair(pair.nc, pair.all)) || (count > 0 && `${grouped(count)} tokens`),
    meta.model || usage?.model,
    meta.runner,
    more,
  ]);
}

/** Joins the parts that there are. */
export function footLine(parts: readonly (Markup | string | false | null | undefined)[]): Markup {
  const known = parts.filter((part) => part);
  if (known.length === 0) return nothing;
  return html`<div class="pp-meta">${known.map((part, i) => [i > 0 && " · ", part!])}</div>`;
}
