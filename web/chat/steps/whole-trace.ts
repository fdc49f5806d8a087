// The whole record of one background session, for whoever wants to know exactly what happened: the prompts, every
// call with all its arguments, every return, every duration.

import { icon } from "../../core/drawing/icons";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { showFailure } from "../../core/page-parts/show";
import { type ApiError, api, whenMissing } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { timeOf } from "../../core/words/format";
import { LANG, t } from "../../core/words/labels";
import { SESSION_RECORDS, SESSION_TRACE, type SessionRecord, type SessionTrace } from "../records";
import { footLine, grouped, metaHTML, tokenPair, totalTokens, traceDuration, usagePair } from "./footer";
import { maxOpen } from "./overlay";
import { adapt, entriesOf, oneLine, type StepKind } from "./records";
import { dimRow, plainRow, rowHTML } from "./rows";

interface TraceSource {
  readonly id: string;
  /** Narrows the search for a session that has no full record. */
  readonly kind?: "matter" | "chat";
  readonly title?: string;
}

/** Opens the record over the whole screen; whatever goes wrong is said there. */
export async function openTrace({ id, kind, title }: TraceSource): Promise<void> {
  // The screen opens before anything is asked for, so the waiting line, the record and a failure
  // all have a place to appear.
  const screen = maxOpen(html`<b>${id}</b> <span>${title}</span>`, nothing);
  // The owner may have closed it by then, or opened another.
  const fill = async (): Promise<void> => {
    // Drawn at the start of each run, because `fill` is also handed to `showFailure`: running it
    // again replaces the failure with the waiting line.
    draw(screen, dimRow(t("正在取处理过程…")));
    try {
      const shown = await traceOf(id, kind);
      if (screen.isConnected) draw(screen, shown);
    } catch (failure) {
      if (screen.isConnected) showFailure(screen, failure, fill);
    }
  };
  await fill();
}

/** What goes on inside the Vozud is for whoever has signed in, and says so. */
export const signedIn = <T>(answer: Promise<T>): Promise<T> =>
  answer.catch((failure: ApiError) => {
    // The same error object is changed and thrown on, so handlers further down the chain still see
    // its `status`.
    if (failure.status === 401) failure.message = t("需要先登录面板");
    throw failure;
  });

/**
 * Asks for the full trace first and falls back to the session list when that comes back as
 * `undefined`. `kind` matters only for the fallback. Failures that aren't turned into `undefined`
 * reach the catch in `openTrace`.
 */
async function traceOf(id: string, kind = ""): Promise<Markup> {
  const path = `/api/autonomy/sessions/trace?id=${encodeURIComponent(id)}`;
  const trace = await signedIn(api(path)).catch(whenMissing(undefined));
  return trace === undefined
    ? traceLinesHTML(await sessionRecord(id, kind))
    : traceHTML(fit(SESSION_TRACE, trace));
}

async function sessionRecord(id: string, kind: string): Promise<SessionRecord | undefined> {
  // An empty `kind` adds nothing to the query, while "chat" gives `?limit=500&kind=chat`.
  const answer = await signedIn(api(`/api/autonomy/sessions?limit=500${kind && `&kind=${kind}`}`));
  // A session that isn't among those returned gives `undefined`, which `traceLinesHTML` draws as a
  // record without steps.
  return fit(SESSION_RECORDS, answer).sessions.find((session) => session.id === id);
}

const errorRow = (text: string) => plainRow("warn", html`<div class="pp-text">${text}</div>`, "pp-err");

/**
 * Translates the kinds of a trace into those of the rows; `traceHTML` turns any kind not listed
 * here into "note".
 */
const KINDS: Record<string, StepKind> = {
  reasoning: "thinking",
  tool: "tool",
  tool_result: "tool_result",
  status: "result",
};
/**
 * Compared with the text after `oneLine`: 160 characters stay as they are, 161 become the first
 * 160 and an ellipsis.
 */
const TOOL_BRIEF = 160;

function traceHTML(trace: SessionTrace): Markup {
  const steps = trace.steps.map(({ kind, text, tool, err, detail, ms }) => {
    const brief = oneLine(text);
    const short = brief.length > TOOL_BRIEF ? `${brief.slice(0, TOOL_BRIEF)}…` : brief;
    // Only a tool's text is shortened; its `detail` goes on uncut, as do the texts of other steps.
    return { kind: KINDS[kind] ?? "note", text: kind === "tool" ? short : text, tool, err, detail, ms };
  });
  const rows = entriesOf(adapt({ steps })).map((entry) => rowHTML(entry, { whole: true }));
  // Missing times and unset flags are filtered out, so the join leaves no stray separators.
  const tags = [
    timeOf(trace.started_at)?.toLocaleString(LANG === "en" ? "en-US" : "zh-CN"),
    trace.resumed && t("续接"),
    trace.partial && t("未收尾"),
  ].filter(Boolean);
  return html`${tags.length > 0 && html`<div class="pp-tags">${tags.join(" · ")}</div>`}${prompt("system", trace.system_prompt)}${prompt(
    t("用户段"),
    trace.prompt,
  )}<div class="pp-rows">${rows.length > 0 ? rows : dimRow(t("没有步骤"))}${!!trace.end?.error && errorRow(trace.end.error)}</div>${traceFoot(trace)}`;
}

const prompt = (label: string, text: string) =>
  html`<details class="pp-prompt"><summary><b>${label}</b> ${t(`${grouped(text.length)} 字`)}</summary><div class="pp-out">${text}</div></details>`;

/**
 * Usage counts as available unless it says `false` outright. The model named in the usage goes
 * before the trace's own.
 */
function traceFoot({ end, model, runner }: SessionTrace): Markup {
  const usage = end?.usage;
  return footLine([
    !!end?.duration_ms && html`${icon("clock")} ${traceDuration(end.duration_ms)}`,
    ...(usage && usage.available !== false ? tokenParts(end) : []),
    usage?.model || model,
    runner,
  ]);
}

function tokenParts({
  usage = {},
  non_cached_tokens: nc,
  all_tokens: all,
}: NonNullable<SessionTrace["end"]>): (string | false)[] {
  const {
    input_tokens = 0,
    output_tokens = 0,
    cache_read_tokens = 0,
    cache_create_tokens = 0,
    cost_usd,
  } = usage;
  // One of the two ready figures is enough to skip `usagePair`; the other may then be `undefined`.
  const pair = nc !== undefined || all !== undefined ? { nc, all } : usagePair(usage);
  // With 0 tokens read from the cache and 500 written, the cache part still shows both; it goes
  // only when their sum is 0. A cost of 0.01234 reads $0.0123, and a cost of 0 is left out.
  return [
    t(`输入 ${grouped(input_tokens)}`),
    t(`输出 ${grouped(output_tokens)}`),
    cache_read_tokens + cache_create_tokens > 0 &&
      t(`缓存 ${grouped(cache_read_tokens)} / ${grouped(cache_create_tokens)}`),
    (pair && tokenPair(pair.nc, pair.all)) || `${grouped(totalTokens(usage))} tokens`,
    !!cost_usd && `$${cost_usd.toFixed(4)}`,
  ];
}

/** A session of which only the raw lines are left, or nothing. */
function traceLinesHTML(record: SessionRecord | undefined): Markup {
  const rows = entriesOf(adapt({ rawLines: record?.lines })).map((entry) => rowHTML(entry, {}));
  return html`<div class="pp-tags">${t("这条没有完整记录")}</div><div class="pp-rows">${rows.length > 0 ? rows : dimRow(t("这轮没有留下过程记录"))}</div>${
    record && recordFoot(record)
  }`;
}

function recordFoot({ duration_ms, model, runner, tokens, non_cached_tokens }: SessionRecord): Markup {
  // Without a total there is no usage at all. A total of 1200 with 0 non-cached tokens passes on
  // the 1200 alone, since 0 is treated as not known.
  const usage = tokens
    ? { non_cached_tokens: non_cached_tokens || undefined, all_tokens: tokens }
    : undefined;
  return metaHTML({ elapsed_ms: duration_ms, model, runner, usage });
}
