// What becomes of a sentence to the Vozud: a read finds it in the history, or the owner gets it back.

import type { ApiError } from "../../core/daemon";
import { toast } from "../../core/feedback";
import { chatSentCount } from "../../core/sent";
import { fit } from "../../core/shape";
import { arrived, giveBack, isLeft, type Sentence, saidIn, saidTo, sending } from "../message/sentences";
import { MAIN_CHAT, type MainChatState, type OwnerMsg } from "../records";
import { chat } from "../state";
import { type Face, inputOf } from "./face";
import { readConversation } from "./read";

const hasAttachment = (m: OwnerMsg) => m.dir === "in" && !m.kind && !!(m.images?.length || m.files?.length);

/** How many messages of the owner could be this one. */
function countLike(messages: readonly OwnerMsg[], body: string): number {
  return body ? chatSentCount(messages, body) : messages.filter(hasAttachment).length;
}

/** How many messages like a sentence there are without it. */
const others = new WeakMap<Sentence, number>();

/** Notes what the history holds as a sentence sets out. The owner may say the same again. */
export function lookOutFor(sentence: Sentence): void {
  const { body, draftKey } = sentence;
  const same = saidTo(draftKey).filter(
    (other) => other !== sentence && !other.failure && other.body === body,
  );
  others.set(sentence, countLike(chat._vozudLastMsgs, body) + same.length);
  lookAfter(sentence, chat._vozudLastMsgs.length + SAID_SINCE);
}

/** Settles what was said against a read of its conversation. */
export function reconcile(_: Face, d: MainChatState): void {
  for (const sentence of saidIn(d)) settleBy(d, sentence);
}

const isAwaited = (sentence: Sentence) => !sentence.failure && sending.sentences.includes(sentence);

function settleBy(d: MainChatState, sentence: Sentence): void {
  if (!isAwaited(sentence)) return;
  if (countLike(d.messages, sentence.body) > others.get(sentence)!) arrived(sentence);
  else if (!d.processing && Date.now() > sentence.due) {
    const isBack = giveBack(sentence, undefined, 0, sentence.body);
    toast(
      isBack ? "这句话没送到分身，已放回输入框，请重发" : "这句话没送到分身，留在会话里了，请重发",
      "error",
    );
  }
}

const LOOKS_EVERY_MS = 5000;
/** How much may be said in a conversation while a sentence is waited for. */
const SAID_SINCE = 50;

/** Nobody reads the conversation of an owner who is elsewhere, and they would never hear that a sentence is lost. */
async function lookAfter(sentence: Sentence, limit: number): Promise<void> {
  while (isAwaited(sentence)) {
    await new Promise((goOn) => setTimeout(goOn, LOOKS_EVERY_MS));
    if (Date.now() <= sentence.due || !isLeft(sentence.draftKey)) continue;
    const [, organization = "", conv = ""] = /^vozud:(?:org:(.+)|(.+))$/.exec(sentence.draftKey) ?? [];
    const d = await readConversation(organization, conv, limit).catch(emptyIfGone);
    if (d) settleBy(d, sentence);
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
