// What sessions are called by their kind and by who paid for them, with the colour that each has wherever it shows.

import { type IconName, icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { runnerLabel } from "../../core/words/runners";
import type { UsageReport, UsageSession } from "./records";

interface Kind {
  readonly icon: IconName;
  readonly label: string;
  readonly colour: string;
}

const KINDS: Readonly<Record<string, Kind>> = {
  auto: { icon: "zap", label: "后台任务", colour: "var(--chart-1)" },
  chat: { icon: "chat", label: "主人聊天", colour: "var(--chart-2)" },
  msg: { icon: "link", label: "A2A 应答", colour: "var(--chart-4)" },
  app: { icon: "apps", label: "应用", colour: "var(--chart-3)" },
  jev: { icon: "shield", label: "判断接口", colour: "var(--chart-6)" },
  collect: { icon: "inboxs", label: "数据采集", colour: "var(--chart-5)" },
};
/**
 * A kind without an entry still gets a badge, under its own name and with a neutral icon and
 * colour. An empty kind is called 其他.
 */
export const uKindMeta = (kind: string): Kind =>
  KINDS[kind] ?? { icon: "dot", label: kind || "其他", colour: "var(--chart-7)" };

interface Source {
  /**
   * The source as it was given, or "unknown" for an empty one. The page compares and filters by
   * this key, not by the label.
   */
  readonly key: string;
  readonly label: string;
  readonly soft: string;
  readonly colour: string;
}

const SOURCES: Readonly<Record<string, readonly [label: string, soft: string, colour: string]>> = {
  brivora: ["澄枢账户", "Brivora 充值", "var(--chart-1)"],
  own_key: ["自带 key", "DeepSeek 直连", "var(--chart-2)"],
  mock: ["Mock", "开发期", "var(--chart-4)"],
  unknown: ["未知", "旧记录", "var(--chart-7)"],
  "relay-jev": ["判断接口", "服务端代理 · 不计费", "var(--chart-6)"],
};
/**
 * Keyed by the runner alone, without the "host:" that the source carries.
 */
const HOSTS: Readonly<Record<string, string>> = {
  "claude-code": "var(--chart-3)",
  codex: "var(--chart-8)",
  hermes: "var(--cf-rust)",
  kimi: "var(--chart-9)",
  workbuddy: "var(--chart-10)",
};

/**
 * Sessions without a source fall under the same key that `uSourceMeta` gives them, so both sides
 * of a comparison match.
 */
export const sourceOf = ({ source }: Pick<UsageSession, "source">): string => source || "unknown";

/** A host that pays for itself is called by its program, which the report names where it knows it. */
export function uSourceMeta(source: string, report?: UsageReport): Source {
  const key = source || "unknown";
  const known = SOURCES[key];
  if (known) return { key, label: known[0], soft: known[1], colour: known[2] };
  // What is neither in the table nor a host shows its raw key as its label.
  if (!key.startsWith("host:")) return { key, label: key, soft: "", colour: "var(--chart-6)" };
  // Takes the first entry for this source that names a runner. Without a report or such an entry,
  // the name is cut from the key: "host:codex" gives "codex". Label and colour both follow from
  // the result.
  const told = report?.summary.by_source.find((entry) => entry.source === key && entry.runner)?.runner;
  const runner = told || key.slice("host:".length);
  return { key, label: runnerLabel(runner), soft: "外部宿主", colour: HOSTS[runner] ?? "var(--chart-6)" };
}

export const dot = (colour: string): Markup => html`<i class="square" style="background:${colour}"></i>`;

/**
 * A session's own label counts before the name of its kind and is marked as not to be translated,
 * being data.
 */
export const kindBadge = ({ kind, label }: UsageSession): Markup => {
  const meta = uKindMeta(kind);
  return html`<span class="chip">${icon(meta.icon)}${label ? html`<span data-no-i18n>${label}</span>` : html`<span>${meta.label}</span>`}</span>`;
};

/**
 * Makes the same choice as `kindBadge`, as plain text.
 */
export const labelOf = ({ kind, label }: UsageSession): string => label || uKindMeta(kind).label;
