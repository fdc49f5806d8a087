// What becomes of a sentence to the Vozud: a read finds it in the history, or the owner gets it back.

import type { ApiError } from "../../core/daemon";
import { toast } from "../../core/feedback";
import { fit } from "../../core/shape";
import { chatDraftHeard } from "../composer/drafts";
import { type History, historyOf } from "../composer/on-its-way";
import { giveUp, isLeft, type Sentence, saidIn, sending } from "../message/sentences";
import { MAIN_CHAT, type MainChatState } from "../records";
import { chat } from "../state";
import { type Face, inputOf } from "./face";
import { readConversation } from "./read";

/** What the owner has said in their own conversation. */
export const ownWordsIn = ({ messages, offset }: MainChatState): History =>
  historyOf(messages, offset, ({ dir, kind }) => dir === "in" && !kind);

/** Gives back what the history should hold by now and doesn't. */
export function reconcile(d: MainChatState): void {
  for (const sentence of saidIn(d)) settleBy(d, sentence);
}

const isAwaited = (sentence: Sentence) => !sentence.failure && sending.sentences.includes(sentence);

function settleBy({ processing }: MainChatState, sentence: Sentence): void {
  if (!isAwaited(sentence) || processing || Date.now() <= sentence.due) return;
  const isBack = giveUp(sentence);
  toast(
    isBack ? "这句话没送到分身，已放回输入框，请重发" : "这句话没送到分身，留在会话里了，请重发",
    "error",
  );
}

const LOOKS_EVERY_MS = 5000;
/** How much may be said in a conversation while a sentence is waited for. */
const SAID_SINCE = 50;

/** Nobody reads the conversation of an owner who is elsewhere, and they would never hear that a sentence is lost. */
export async function lookAfter(sentence: Sentence): Promise<void> {
  const limit = chat._vozudLastMsgs.length + SAID_SINCE;
  while (isAwaited(sentence)) {
    await new Promise((goOn) => setTimeout(goOn, LOOKS_EVERY_MS));
    const { draftKey } = sentence;
    if (Date.now() <= sentence.due || !isLeft(draftKey)) continue;
    const [, organization = "", conv = ""] = /^vozud:(?:org:(.+)|(.+))$/.exec(draftKey) ?? [];
    const asked = performance.now();
    const d = await readConversation(organization, conv, limit).catch(emptyIfGone);
    if (!d) continue;
    chatDraftHeard(draftKey, ownWordsIn(d), asked);
    settleBy(d, sentence);
  }
}

/** A conversation that was deleted holds nothing. */
const emptyIfGone = ({ status }: ApiError) => status === 404 && fit(MAIN_CHAT, {});

let suggested = { value: "", own: "" };

/** Puts a suggestion into the composer, unsent: behind the owner's words, and in place of the suggestion before. */
export function suggest(face: Face, text: string): void {
  const input = inputOf(face);
  if (!input) return;
  const own = input.value === suggested.value ? suggested.own : input.value.trim();
  input.value = [own, text].filter(Boolean).join("\n");
  suggested = { value: input.value, own };
  input.dispatchEvent(new Event("input", { bubbles: true }));
  input.focus();
}
