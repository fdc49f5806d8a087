// The bubble in which the Vozud is speaking, and the waiting line of an answer that goes on in the background.
// What belongs to which: while the fast path writes, its bubble grows in place; when it hands the rest over, its
// answer carries a waiting line until the slow path has added its text.

import { type Exposed, expose, theEvent } from "../../core/by-name";
import { mdActivity } from "../../core/drawing/markdown";
import { paced } from "../../core/drawing/pace";
import { drawGrown, html, type Markup } from "../../core/markup";
import { timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { answerHTML } from "../composer/quotes";
import type { PlacedRow } from "../conversation/latest-first";
import { mFoldKeep } from "../conversation/phone-fold";
import { selectedIn } from "../conversation/selection";
import type { MainChatState, OwnerMsg } from "../records";
import { VOZUD } from "../state";
import type { PanelMeta } from "../steps/footer";
import { ProcessPanel } from "../steps/panel";
import type { Step } from "../steps/records";
import { procLiveKey } from "../steps/wiring";
import { chatLiveText } from "./push";
import { bubbleRow } from "./row";

type Writing = Pick<MainChatState, "streaming_text"> & Partial<MainChatState>;
type ActionLines = MainChatState["processing_lines"];

/** What comes by itself meanwhile answers nothing: a remark, a reminder, a line of the system. */
const answersNothing = ({ kind, proactive, error_kind }: OwnerMsg): boolean =>
  !error_kind && (!!proactive || kind === "dm-remind" || kind === "system");

const lastSaid = (messages: readonly OwnerMsg[]) => messages.findLast((m) => !answersNothing(m));

/** The fast path is writing and its sentence hasn't reached the history yet. */
export function chatStreamOn(d: MainChatState): boolean {
  if (!d.processing || !d.streaming) return false;
  const last = lastSaid(d.messages);
  const since = timeOf(d.streaming_since);
  const landed = last?.dir === "out" && since && (timeOf(last.ts)?.getTime() ?? 0) >= since.getTime();
  return !landed;
}

// The fast path may write ⟪办⟫ to hand work over: a signal for the daemon, never for the owner, whole or half.
const HANDOFF_MARK = /[⟪⟦《]\s*办\s*[⟫⟧》]/g;
const HANDOFF_MARK_BEGUN = /[⟪⟦《]\s*办?\s*$/;

function chatStreamText(d: Writing): string {
  return chatLiveText(d.streaming_text, d.conv_id || undefined)
    .replace(HANDOFF_MARK, "")
    .replace(HANDOFF_MARK_BEGUN, "")
    .trimEnd();
}

/** A pause in speaking: three dots that breathe. */
export const waitingDots = html`<span class="dots" role="img" aria-label="…"><i></i><i></i><i></i></span>`;

/** Looks as the message will once it has landed, so that nothing moves then. What has only just begun may not show yet. */
function chatStreamInner(text: string): Markup {
  const words = answerHTML(text, (rest) => mdActivity(rest, { growing: true }));
  return words.text ? words : waitingDots;
}

/** The latest words, and where they go. */
let latest: { readonly bubble: Element; readonly d: Writing } | undefined;

function write(): void {
  const { bubble, d } = latest!;
  if (!selectedIn(bubble)) drawGrown(bubble, chatStreamInner(chatStreamText(d)));
}

const writeSoon = paced(write);

/**
 * Writes the growing text into its bubble; false when the bubble isn't on the page. While text in it is selected the
 * words wait.
 */
export function chatStreamPatch(bubbleId: string, d: Writing): boolean {
  const bubble = document.getElementById(bubbleId);
  if (!bubble) return false;
  latest = { bubble, d };
  // One that has just been made is never seen empty.
  if (bubble.hasChildNodes()) writeSoon();
  else write();
  return true;
}

/** An answer whose words came while its owner was there stays open on the phone when it has become a message. */
export function chatStreamLanded(bubbleId: string, d: MainChatState): void {
  if (!latest || latest.bubble !== document.getElementById(bubbleId) || chatStreamOn(d)) return;
  const read = chatStreamText(latest.d);
  // Only its message holds them, whatever else was said meanwhile; where the turn was stopped, behind a word on that.
  const message = read && d.messages.findLast(({ dir, body }) => dir !== "in" && body.includes(read));
  if (message) mFoldKeep(message.ts);
}

/** The row in which the Vozud is speaking; `prefix` begins its ids, `stop` ends the turn. */
export function streamRow(prefix: string, phone: boolean, stop: Markup, stopping: boolean): PlacedRow {
  const bubble = html`<div class="ma-bubble streaming" data-fold="0" data-no-i18n id="${prefix}vozud-stream-text"></div>`;
  const below = stopControl(stop, stopping);
  // The bubble grows by itself: the row is made once for a turn and then left alone.
  const markup = () => bubbleRow({ id: `${prefix}vozud-stream`, mine: false, phone, bubble, below });
  return { key: "stream", made: `${stopping} ${stop}`, markup };
}

const isAnswer = (m: OwnerMsg) => m.dir !== "in" && !m.kind && !m.proactive;

/** The handed-off answer that the slow path still works on; −1 without one. */
export function chatHandoffLiveIndex(messages: readonly OwnerMsg[], processing: boolean): number {
  if (!processing) return -1;
  // An answer given on the spot to a question slipped in meanwhile doesn't take the waiting line over.
  const index = messages.findLastIndex((m) => isAnswer(m) && !(m.fast && !m.handoff));
  const m = messages[index];
  return m?.handoff && !m.handoff_done ? index : -1;
}

function chatOwnerAnswered(messages: readonly OwnerMsg[]): boolean {
  const last = lastSaid(messages) ?? messages.at(-1);
  return !!last && last.dir !== "in" && !(last.handoff && !last.handoff_done);
}

/** Whether a row of its own shows that the Vozud is working. */
export function chatProcRowOn(d: MainChatState, liveHandoff: number): boolean {
  // After its answer the daemon may go on for its own bookkeeping, which isn't the owner's business.
  if (!d.processing || liveHandoff >= 0 || chatOwnerAnswered(d.messages)) return false;
  return !chatStreamOn(d) || d.processing_lines.length > 0;
}

/** Whether a message offers the steps behind it. An answer given on the spot has none. */
export function chatOwnerTraceOn(m: OwnerMsg): boolean {
  return m.dir !== "in" && m.kind !== "matter-card" && (!m.fast || !!m.handoff_done);
}

/** The step in progress, in one line. */
function chatHandoffStepText(steps: readonly Step[]): string {
  for (const step of steps.toReversed()) {
    if (step.kind === "folded" || step.kind === "tool_result") continue;
    const text = step.kind === "tool" ? `${step.tool || t("工具")} ${step.text}` : step.text;
    const line = text
      .replace(/[*`]+/g, "")
      .replace(/^#+\s*/, "")
      .replace(/\s+/g, " ")
      .trim();
    if (line) return line;
  }
  return "";
}

let _chatHoProcOpen = false;
const handoffKey = () => procLiveKey(VOZUD, "handoff");

/** Closes the panel of the last hand-off, so that the next one starts closed. */
export function chatHandoffEnded(): void {
  _chatHoProcOpen = false;
}

/** What stands under an answer while the slow path goes on: dots, the step in progress, its panel, a stop. */
export function chatHandoffWaitHTML(
  stop: Markup,
  stopping: boolean,
  lines: ActionLines,
  meta?: PanelMeta,
): Markup {
  const steps = ProcessPanel.adapt({ rawLines: lines });
  const step = chatHandoffStepText(steps);
  const control = stopControl(stop, stopping);
  if (steps.length === 0)
    return html`<div class="ma-handoff-wait" data-unsaid>${waitingDots}${control}</div>`;
  return html`<div class="ma-handoff-wait has-step" data-unsaid>${waitingDots}<span class="cut" title="${step}">${step}</span><button type="button" class="link-btn ma-handoff-tg"
    aria-expanded="${String(_chatHoProcOpen)}" onclick="${on.chatHandoffProcToggle(theEvent)}">${toggleLabel()}</button>${control}</div>${ProcessPanel.render(
      {
        id: handoffKey(),
        live: true,
        rawLines: lines,
        steps: [],
        meta,
        bare: true,
        collapsed: !_chatHoProcOpen,
      },
    )}`;
}

const stopControl = (stop: Markup, stopping: boolean): Markup =>
  stopping
    ? html`<span class="ma-handoff-stop">${t("正在停止…")}</span>`
    : html`<button type="button" class="link-btn ma-handoff-stop" onclick="event.stopPropagation();${stop}">${t("停止")}</button>`;

const toggleLabel = () => (_chatHoProcOpen ? t("收起") : t("处理过程"));

/** Opens or closes the steps of the answer in progress, without drawing the conversation. */
function chatHandoffProcToggle(event: Event): void {
  event.stopPropagation();
  _chatHoProcOpen = !_chatHoProcOpen;
  ProcessPanel.update(handoffKey(), { toggle: true });
  for (const button of document.querySelectorAll(".ma-handoff-tg")) {
    button.textContent = toggleLabel();
    button.setAttribute("aria-expanded", String(_chatHoProcOpen));
  }
}

export const on = expose({ chatHandoffProcToggle });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
