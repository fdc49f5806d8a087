// What every conversation says about a turn in the same way: the head of a running row with its age, the keys of
// the process panels, and the footer of a turn.

import { icon } from "../../core/drawing/icons";
import { html, type Markup, nothing } from "../../core/markup";
import { every, type Stop } from "../../core/page";
import { fmtDur, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import type { LiveTrace, MsgTrace, OwnerMsg } from "../records";
import type { PanelMeta } from "./footer";

/** Stands above the steps wherever somebody else takes part in the conversation. */
export const PP_PRIVACY = "仅你可见，对方看不到的处理细节";

/**
 * The key of a running turn's panel. `conversation` is `__vozud__`, a friend's fingerprint, `g:<gid>` or
 * `ag:<name>`; `voice` a named agent that works in a group.
 */
export function procLiveKey(conversation: string, voice = ""): string {
  return `live:${conversation}:${voice}`;
}

/** The footer of a turn; a message's own duration serves when its turn left nothing else. */
export function procMeta(summary: MsgTrace | null | undefined, durMs = 0): PanelMeta | undefined {
  const { elapsed_ms = 0, usage, runner, model } = summary ?? {};
  if (elapsed_ms > 0 || usage || runner || model) return { elapsed_ms, usage, runner, model };
  return durMs > 0 ? { elapsed_ms: durMs } : undefined;
}

/** The owner's own conversation has no summaries beside its messages: the message itself is one. */
export function ownerTurnBrief(m: OwnerMsg): MsgTrace {
  return { elapsed_ms: m.dur_ms, usage: m.usage, runner: m.runner, model: m.model };
}

/** A friend conversation or a group, as a read of its turns names it. */
export type ProcConversation = { readonly gid: string } | { readonly peer: string };

export function procQuery(conversation: ProcConversation): string {
  return "gid" in conversation
    ? `gid=${encodeURIComponent(conversation.gid)}`
    : `peer=${encodeURIComponent(conversation.peer)}`;
}

interface RunningHead {
  readonly who?: string;
  /** A mark of who is speaking; it brings its own separator. */
  readonly tag?: Markup;
  /** Start of the turn in Unix milliseconds. */
  readonly since?: number;
  readonly mobile?: boolean;
}

/**
 * The head of a running row: "林晚 · 处理中 · 已 12 秒". It is built like the head of a finished message, so the row
 * keeps its place and height when the reply lands.
 */
export function procHeadHTML({ who, tag, since, mobile }: RunningHead): Markup {
  const lead = html`${who && html`<span data-no-i18n>${who}</span>`}${tag}`;
  const age = since ? html` · ${clock("proc-age", since)}` : nothing;
  return html`<span class="${mobile ? "mb-meta" : "wx-meta"} proc-head" data-quazel-work-head="1">${lead}${lead.text && " · "}${t("处理中")}${age}</span>`;
}

/** The stopwatch beside the steps of a running turn: "已处理 00:12". */
export const procElapsedHTML = (since: number): Markup => clock("wx-elapsed", since);

/** Written by the ticks alone: a row whose markup changed every second would be drawn every time. */
function clock(name: string, since: number): Markup {
  procAgeTimer();
  return html`<span class="${name}" data-proc-since="${since}"></span>`;
}

/** Who speaks for the owner in a group: a named agent, or the Vozud. */
export function procVoiceTag(voice: string): Markup {
  return voice
    ? html` <span class="grp-bytag agent" data-no-i18n>${icon("gear")} ${voice}</span>`
    : html` <span class="grp-bytag">${icon("bot")} ${t("分身")}</span>`;
}

function procAgeText(since: number): string {
  const seconds = Math.max(0, Math.floor((Date.now() - since) / 1000));
  const minutes = Math.floor(seconds / 60);
  if (minutes === 0) return t(`已 ${seconds} 秒`);
  if (minutes < 60) return t(`已 ${minutes} 分 ${seconds % 60} 秒`);
  return t(`已 ${Math.floor(minutes / 60)} 时 ${minutes % 60} 分`);
}

let _procAgeTimer: Stop | undefined;

/** One tick for all clocks of running turns. It ends by itself when none is left. */
function procAgeTimer(): void {
  // The clock that is being built is in the document by then, and nothing has been painted yet.
  queueMicrotask(writeClocks);
  _procAgeTimer ??= every(1000, () => {
    if (writeClocks()) return;
    _procAgeTimer?.();
    _procAgeTimer = undefined;
  });
}

function writeClocks(): boolean {
  const clocks = document.querySelectorAll<HTMLElement>("[data-proc-since]");
  for (const mark of clocks) {
    const since = Number(mark.dataset.procSince);
    const watch = mark.classList.contains("wx-elapsed");
    const text = watch ? t(`已处理 ${fmtDur((Date.now() - since) / 1000)}`) : procAgeText(since);
    if (mark.textContent !== text) mark.textContent = text;
  }
  return clocks.length > 0;
}

/** When a turn began, as far as its steps tell; 0 when they don't. */
export function procSinceOf(steps: LiveTrace["steps"]): number {
  const times = steps.map((step) => timeOf(step.ts)?.getTime()).filter((time) => time !== undefined);
  return times.length > 0 ? Math.min(...times) : 0;
}
