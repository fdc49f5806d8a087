// The runs of an app, in words: which workflow they belong to, how they ended, what began them and what they came to.

import { icon } from "../../core/drawing/icons";
import { html, type Markup, nothing, type Part } from "../../core/markup";
import type { Tone } from "../../core/page-parts/pieces";
import { trunc } from "../../core/words/format";
import { t } from "../../core/words/labels";
import type { AppDetail, Flow, RunContext } from "./records";
import { app } from "./state";

/** Runs of a workflow that is gone, or from before there were any, belong to the first one. */
function flowOf({ flow }: RunContext, flows: readonly Flow[]): string {
  return (flows.find(({ name }) => name === flow) ?? flows[0])?.name ?? "";
}

/** Those of the chosen workflow; without workflows all of them. */
export const chosenRuns = ({ runs, flows }: AppDetail): RunContext[] =>
  runs.filter((run) => flowOf(run, flows) === app._appFlow);

type RunClass = readonly [card: string, word: string, tone: Tone];

const ENDS: Readonly<Record<string, RunClass>> = {
  running: ["warn", "● 运行中", "going"],
  completed: ["ok", "✓ 成功", "fine"],
  actions_failed: ["warn", "⚠ 行动失败", "failed"],
  stopped: ["stop", "⏹ 手动停止", "over"],
};
const SKIPPED: RunClass = ["skip", "— 跳过", "over"];
const FAILED: RunClass = ["warn", "✕ 失败", "failed"];

/** How a run stands or ended, with the tone of its pill. */
export function runClass({ status, distill }: RunContext): RunClass {
  if (status === "completed" && distill?.relevant === false) return SKIPPED;
  return Object.hasOwn(ENDS, status) ? ENDS[status]! : FAILED;
}

/** A run in one line: in the panel's words, or in those of the Vozud. */
export function runSummary({ status, error, distill, actions }: RunContext): Markup {
  const own = (text: string | undefined, otherwise: string) =>
    text ? html`<span data-no-i18n>${text}</span>` : html`<span>${otherwise}</span>`;
  if (status === "running") return own("", "运行进行中…");
  if (status === "stopped") return own("", "用户手动停止");
  if (status === "failed") return own(error, "运行失败");
  if (distill?.relevant === false) return own(actions?.summary, "蒸馏判定与本应用无关，已跳过组织/行动");
  if (status === "actions_failed")
    return html`<span>蒸馏与组织已完成，行动阶段失败：</span><span data-no-i18n>${error}</span>`;
  return own(actions?.summary, "—");
}

/** What began a run. */
export function runTrigger({ input }: RunContext): string {
  const trigger = input?.trigger ?? "";
  return trigger.includes("·") ? trigger.slice(trigger.lastIndexOf("·") + 1).trim() : trigger || "manual";
}

export function runDuration({ started_at, finished_at }: RunContext): string {
  if (!finished_at || finished_at.startsWith("0001")) return "—";
  const ms = Date.parse(finished_at) - Date.parse(started_at);
  if (!(ms >= 0)) return "—";
  return ms < 1000 ? `${ms}ms` : `${(ms / 1000).toFixed(1)}s`;
}

/** What a run found, wrote and did; no more than `chars` of what it found. */
export function stagesHTML({ status, distill, organize, actions }: RunContext, chars: number): Markup {
  // It may yet find something, or was stopped before it did.
  if ((status === "running" || status === "stopped") && !distill?.context) return nothing;
  const stage = (name: string, body: Part) => html`<dt>${t(name)}</dt><dd>${body}</dd>`;
  if (!distill?.relevant)
    return html`<dl class="run-stages">${stage("distill", "判定与本应用无关 → 跳过组织/行动")}</dl>`;
  const lines = (texts: readonly string[], look = "") =>
    texts.map((text) => html`<p class="${look}" data-no-i18n>${text}</p>`);
  const paths = organize?.writes.map(({ path }) => path) ?? [];
  const did = actions?.results.length ? actions.results : [actions?.summary ?? ""].filter(Boolean);
  return html`<dl class="run-stages">${stage("distill", lines([trunc(distill.context, chars)]))}${stage(
    "organize",
    paths.length > 0 ? lines(paths, "path") : "无改动",
  )}${did.length > 0 ? stage("actions", lines(did)) : nothing}</dl>`;
}

/** A source that a row names, with the way to its own page. */
export const sourceLink = (collector: string): Markup =>
  html`<a class="source-link" href="#/collector/${encodeURIComponent(collector)}">${icon("inboxs")}<span data-no-i18n>${collector}</span> ›</a>`;
