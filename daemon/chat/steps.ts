// The lines that a runner prints while it works, and the steps they stand for. Sample turns are written as such lines.

import type { STEP } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";

export type Step = Shaped<typeof STEP>;

const KINDS: readonly [mark: string, kind: string][] = [
  ["🧠", "thinking"],
  ["💭", "thinking"],
  ["💬", "note"],
  ["🔧", "tool"],
  ["↩", "tool_result"],
  ["✓", "result"],
  ["📤", "note"],
];

export function stepOf(line: string): Step {
  const [mark = "", kind = "note"] = KINDS.find(([start]) => line.startsWith(start)) ?? [];
  const text = line
    .slice(mark.length)
    .trim()
    .replace(/^(返回|Agent)[:：]\s*/, "");
  if (kind !== "tool") return text.startsWith("✗") ? { kind, text, err: true } : { kind, text };
  const [tool = "", ...brief] = text.split(" › ");
  return { kind, tool, text: brief.join(" › ") };
}

/** The steps with their times, the last of them at `end`. */
export function stepsOf(lines: readonly string[], end: string): Step[] {
  const last = Date.parse(end);
  return lines.map((line, i) => ({
    ...stepOf(line),
    ts: new Date(last - (lines.length - i) * 1300).toISOString(),
  }));
}
