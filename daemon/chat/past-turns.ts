// What the Vozud did in its finished turns: the lines that its runner printed, and the whole record with every prompt,
// argument and return.

import type { Usage } from "../../web/chat/records";
import { get, numberIn, refuse } from "../http";
import { stepOf } from "./steps";

export interface PastTurn {
  readonly id: string;
  readonly kind: "chat" | "matter";
  readonly started_at: string;
  readonly duration_ms: number;
  readonly runner: string;
  readonly model: string;
  /**
   * "died" makes the whole record partial and gives it an error; other values pass through
   * unchanged.
   */
  readonly outcome: string;
  readonly usage: Usage;
  readonly prompt: string;
  /**
   * Kept as printed. The list sends them as they are, the whole record has `traceStep` take them
   * apart.
   */
  readonly lines: readonly string[];
}

/** Oldest first. */
export const pastTurns: PastTurn[] = [];

/** What a turn of that many lines and characters uses; the same for the same turn. */
export function usageOf(model: string, lines: number, characters: number): Usage {
  // Four lines and 100 characters make 1880 tokens in, 240 out and 5800 from the cache: 2120
  // non-cached, 7920 in all. The cost is then 7920 × 0.4 = 3168 millionths of a dollar, 0.003168,
  // rounded to whole millionths.
  const input_tokens = 640 + 310 * lines;
  const output_tokens = 40 + characters + 25 * lines;
  const cache_read_tokens = 2_200 + 900 * lines;
  const non_cached_tokens = input_tokens + output_tokens;
  const all_tokens = non_cached_tokens + cache_read_tokens;
  return {
    input_tokens,
    output_tokens,
    cache_read_tokens,
    cache_create_tokens: 0,
    total_tokens: all_tokens,
    non_cached_tokens,
    all_tokens,
    model,
    available: true,
    cost_usd: Math.round(all_tokens * 0.4) / 1e6,
  };
}

get("/api/autonomy/sessions", ({ query }) => {
  const kind = query.get("kind");
  const wanted = kind ? pastTurns.filter((turn) => turn.kind === kind) : pastTurns;
  // `slice` takes the newest from the end and `reverse` puts them first. The order of the calls
  // matters: without a kind `wanted` is `pastTurns` itself, and reversing it before the copy would
  // turn the stored list around.
  const sessions = wanted.slice(-numberIn(query, "limit", 80)).reverse();
  // The prompt is left out and the usage cut down to two numbers; both are whole in the trace of a
  // single turn.
  return {
    sessions: sessions.map(({ usage, prompt: _prompt, lines, ...session }) => ({
      ...session,
      tokens: usage.all_tokens,
      non_cached_tokens: usage.non_cached_tokens,
      lines: lines.map((text) => ({ text })),
    })),
  };
});

get("/api/autonomy/sessions/trace", ({ query }) => {
  const turn = pastTurns.find(({ id }) => id === query.get("id"));
  if (!turn) throw refuse(404, "没有这次会话的完整记录");
  const { id, started_at, model, runner, prompt, lines, duration_ms, usage, outcome } = turn;
  // The time of each step comes from its place, 90 ms for the first, 227 for the second and never
  // above 989, so reading the record twice shows the same. These don't add up to `duration_ms`.
  return {
    id,
    started_at,
    resumed: false,
    partial: outcome === "died",
    system_prompt: "你是主人的分身。先看资料再动手；要往外发的、要花钱的，先问主人。",
    prompt,
    model,
    runner,
    steps: lines.map((line, i) => traceStep(line, 90 + ((i * 137) % 900))),
    end: {
      duration_ms,
      usage,
      non_cached_tokens: usage.non_cached_tokens,
      all_tokens: usage.all_tokens,
      error: outcome === "died" ? "runner exited with status 1" : "",
    },
  };
});

/** The whole record calls some kinds by other names. */
const RECORDED_AS: Record<string, string> = { thinking: "reasoning", note: "assistant", result: "status" };

function traceStep(line: string, ms: number) {
  const step = stepOf(line);
  const { kind, text, tool } = step;
  // A tool call shows its text as the input of a JSON argument, a return shows the text itself.
  // For other kinds `detail` is undefined and so disappears from the JSON answer.
  const detail = tool
    ? JSON.stringify({ input: text, limit: 20 })
    : kind === "tool_result"
      ? text
      : undefined;
  // `kind` stands after the spread to replace the one from `stepOf`: "thinking" goes out as
  // "reasoning", and a kind without another name keeps its own.
  return { ...step, kind: RECORDED_AS[kind] ?? kind, detail, ms };
}
