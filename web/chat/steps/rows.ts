// The steps of a turn as rows. Thinking and tools open by themselves (they are `details`), so an opened row needs no
// bookkeeping: it stays open for as long as its element lives.

import { type IconName, icon } from "../../core/drawing/icons";
import type { Row } from "../../core/drawing/keyed";
import { mdActivity } from "../../core/drawing/markdown";
import { html, type Markup, nothing } from "../../core/markup";
import { t } from "../../core/words/labels";
import { stepDuration } from "./footer";
import { type Entry, entriesOf, oneLine, type Step } from "./records";

/** The rows of a turn that may still be growing, keyed so that only what is new gets drawn. */
export function stepRows(steps: readonly Step[], live: boolean, bodyText?: string): Row[] {
  const alike = new Map<string, number>();
  return entriesOf(steps, bodyText).map(({ at, step, results }) => {
    const running = live && step.kind === "thinking" && at === steps.length - 1;
    // Not the place in the list: the daemon drops the oldest steps of a long turn. And not the whole text, which
    // grows while the agent thinks.
    const name = `${step.kind} ${step.tool} ${step.text.slice(0, 8)}`;
    const count = (alike.get(name) ?? 0) + 1;
    alike.set(name, count);
    return {
      key: `${name} ${count}`,
      made: JSON.stringify([step, results, running]),
      markup: () => rowHTML({ at, step, results }, { running }),
    };
  });
}

interface RowOptions {
  /** The agent is still at this thought. */
  readonly running?: boolean;
  /** Shows durations, all arguments and all returns. */
  readonly whole?: boolean;
}

export function rowHTML({ step, results }: Entry, { running = false, whole = false }: RowOptions): Markup {
  const time = whole ? timeMark(step.ms) : nothing;
  switch (step.kind) {
    case "thinking":
      return thinkingRow(step, running, time);
    case "tool":
      return toolRow(step, results, whole);
    case "tool_result":
      return plainRow(
        "undo",
        html`<div class="pp-text">${returned(step, whole)}</div>${time}`,
        step.err && "pp-err",
      );
    case "result":
      return plainRow("check", html`<div class="pp-text">${step.text}${cut(step)}</div>${time}`, "pp-dim");
    case "folded":
      return plainRow("more", html`<div class="pp-text">${t(step.text)}</div>`, "pp-dim");
    default:
      return plainRow(
        step.err && "warn",
        html`<div class="pp-text pp-md">${mdActivity(step.text)}${cut(step)}</div>${time}`,
        step.err && "pp-err",
      );
  }
}

/** A line in place of steps. */
export const dimRow = (text: string): Markup =>
  plainRow(undefined, html`<div class="pp-text">${text}</div>`, "pp-dim");

export function plainRow(
  symbol: IconName | false | undefined,
  content: Markup,
  look: string | undefined,
): Markup {
  return html`<div class="pp-row pp-line ${look}">${symbol && icon(symbol)}${content}</div>`;
}

const cut = (step: Step) => step.truncated && t("（已截断）");
const timeMark = (ms = 0) => (ms > 0 ? html`<span class="pp-time">${stepDuration(ms)}</span>` : nothing);

const PREVIEW = 72;

function thinkingRow(step: Step, running: boolean, time: Markup): Markup {
  const line = oneLine(step.text);
  const long = line.length > PREVIEW;
  // Of a thought in progress the end is news, of a finished one the beginning says what it is about.
  const preview = running
    ? `${long ? "…" : ""}${line.slice(-PREVIEW)}`
    : `${line.slice(0, PREVIEW)}${long ? "…" : ""}`;
  return html`<details class="pp-row pp-think ${running && "pp-running"}"><summary class="pp-line" title="${t("点开看完整思考")}">${icon("brain")}<b>${
    running ? t("思考中") : t("已思考")
  }</b><span class="pp-brief">${preview}</span></summary><div class="pp-out">${step.text}${cut(step)}${time}</div></details>`;
}

function toolRow(step: Step, results: readonly Step[], whole: boolean): Markup {
  const name = step.tool || t("工具");
  const details = whole && step.detail;
  const opens = results.length > 0 || !!details;
  const failed = results.some((result) => result.err);
  const took = results.reduce((sum, result) => sum + (result.ms ?? 0), 0) || step.ms;
  const line = html`${icon("dot")}<b>${name}</b><span class="pp-brief" title="${step.text}">${step.text}</span>${
    opens && html`<span class="pp-more">${t("展开 ›")}</span>`
  }${whole && timeMark(took)}`;
  const look = html`pp-row pp-tool${failed && " pp-tool-err"}`;
  const title = `${name} › ${step.text}`.trim();
  if (!opens) return html`<div class="${look} pp-line" title="${title}">${line}</div>`;
  return html`<details class="${look}"><summary class="pp-line" title="${title}">${line}</summary>${
    details && html`<div class="pp-args">${prettyJSON(details)}</div>`
  }${
    results.length > 0 &&
    html`<div class="pp-out${failed && " pp-err"}">${results.map((result, i) => [i > 0 && "\n", returned(result, whole)])}</div>`
  }</details>`;
}

function returned(result: Step, whole: boolean): string {
  const text = (whole && result.detail) || result.text;
  return `${text || t("（无返回）")}${cut(result) || ""}`;
}

function prettyJSON(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text), null, 2);
  } catch {
    return text;
  }
}
