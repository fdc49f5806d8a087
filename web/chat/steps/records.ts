// The steps of an agent turn, from whichever source the daemon has them: structured records, or the raw lines that
// a running agent prints. Everything that draws steps reads them through `adapt`.

import { isRecord } from "../../core/shape";
import { t } from "../../core/words/labels";

const KINDS = ["thinking", "tool", "tool_result", "note", "result", "folded"] as const;
export type StepKind = (typeof KINDS)[number];

export interface Step {
  /** "folded" tells of steps that were left out; "result" is a runner's own report that it has finished. */
  readonly kind: StepKind;
  readonly text: string;
  readonly tool?: string;
  readonly err?: true;
  /** The daemon shortened the text. */
  readonly truncated?: true;
  /** The turn's answer, which mostly stands in the conversation already. */
  readonly final?: true;
  /** All arguments of a tool, or all that it returned; only the whole trace shows them. */
  readonly detail?: string;
  readonly ms?: number;
}

interface StepSources {
  readonly steps?: unknown;
  /** Used when there are no structured steps. */
  readonly rawLines?: unknown;
}

/** The steps to draw. Of a very long turn the newest are kept, behind a notice of how many are missing. */
export function adapt({ steps, rawLines }: StepSources): Step[] {
  const structured = Array.isArray(steps) ? steps.map(stepOf).filter((step) => step !== null) : [];
  return fold(structured.length === 0 && Array.isArray(rawLines) ? stepsOfLines(rawLines) : structured);
}

const KIND_OF_TYPE: Record<string, StepKind> = { thought: "thinking", tool: "tool", result: "result" };

function stepOf(record: unknown): Step | null {
  if (!isRecord(record)) return null;
  const { kind, type, text, tool, err, truncated, final, detail, ms } = record;
  return {
    kind: KINDS.find((known) => known === (kind || KIND_OF_TYPE[String(type)])) ?? "note",
    text: String(text ?? ""),
    ...(typeof tool === "string" && tool !== "" && { tool }),
    ...(err ? { err: true } : {}),
    ...(truncated ? { truncated: true } : {}),
    ...(final ? { final: true } : {}),
    ...(typeof detail === "string" && detail !== "" && { detail }),
    ...(typeof ms === "number" && ms > 0 && { ms }),
  };
}

/** A text on one line: to compare texts that only differ in their white space, and for previews. */
export const oneLine = (text: string): string => text.replace(/\s+/g, " ").trim();

/** Each line says by its first character what it reports. Some senders put a variation selector behind it. */
const MARKED_LINE = /^(●|🧠|💭|💬|🔧|↩|✓|📤)?\uFE0F?\s*(.*)$/su;

function stepsOfLines(lines: readonly unknown[]): Step[] {
  const steps: Step[] = [];
  const noted = new Set<string>();
  for (const entry of lines) {
    const line = String((isRecord(entry) ? entry.text : entry) ?? "").trim();
    const [, mark, rest = ""] = MARKED_LINE.exec(line)!;
    if (line === "" || mark === "●" || (mark === "📤" && noted.has(oneLine(rest)))) continue;
    const step = stepOfLine(mark, rest);
    if (step.kind === "note") noted.add(oneLine(step.text));
    steps.push(step);
  }
  return steps;
}

function stepOfLine(mark: string | undefined, rest: string): Step {
  switch (mark) {
    case "🧠":
    case "💭":
      return { kind: "thinking", text: rest };
    case "💬":
      return { kind: "note", text: rest.replace(/^Agent\s*[:：]\s*/, "") };
    case "🔧":
      return toolStep(rest);
    case "↩": {
      const text = rest.replace(/^返回\s*[:：]\s*/, "");
      return { kind: "tool_result", text, ...(text.startsWith("✗") && { err: true }) };
    }
    case "✓":
      return { kind: "result", text: rest };
    case "📤":
      return { kind: "note", text: rest, final: true };
    default:
      return { kind: "note", text: rest };
  }
}

/** "read › a.txt", or "调用工具 read". */
function toolStep(call: string): Step {
  const [name = "", ...brief] = call.split("›");
  const tool = brief.length > 0 ? name : name.replace(/^调用工具/, "");
  return { kind: "tool", tool: tool.trim() || t("工具"), text: brief.join("›").trim() };
}

const MAX_STEPS = 500;

function fold(steps: Step[]): Step[] {
  // The source left steps out itself and says how many.
  if (steps[0]?.kind === "folded") return steps;
  const turn = steps.filter((step) => step.kind !== "folded");
  const dropped = turn.length - MAX_STEPS;
  if (dropped <= 0) return turn;
  const notice = `（前 ${dropped} 步已折叠，共 ${turn.length} 步）`;
  return [{ kind: "folded", text: notice }, ...turn.slice(dropped)];
}

/** What one row shows: a step, and for a tool what it returned. */
export interface Entry {
  /** Place of the step in its list. */
  readonly at: number;
  readonly step: Step;
  readonly results: Step[];
}

/** Puts returns to their tools. `bodyText` is the reply above the steps, which isn't repeated among them. */
export function entriesOf(steps: readonly Step[], bodyText = ""): Entry[] {
  const entries: Entry[] = [];
  for (const [at, step] of steps.entries()) {
    const last = entries.at(-1);
    const follows = last?.step.kind === "tool" && last.at + last.results.length === at - 1;
    if (step.kind === "tool_result" && follows) last.results.push(step);
    else if (!step.final || step.kind !== "note" || saysMore(step, bodyText))
      entries.push({ at, step, results: [] });
  }
  return entries;
}

const saysMore = (answer: Step, bodyText: string) =>
  bodyText !== "" && oneLine(answer.text) !== oneLine(bodyText);
