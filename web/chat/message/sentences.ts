// What the owner has said and the daemon doesn't hold yet, in every kind of conversation. Whatever happens on its way, a
// sentence ends in the history, or its words and files are back in the composer of their conversation:
//
//   const said = depart(input, `ag:${name}`);
//   if (!said) return;
//   redrawConversation(true);
//   try {
//     await inTurn(said, (stop) => say(path, { body: said.body, ...chatOwnerAttPayload(said.items) }, stop));
//     arrived(said);
//   } catch (failure) {
//     giveBack(said, failure);
//     toast(messageOf(failure), "error");
//   }
//   await refreshConversation();
//
// Until the history holds it, the conversation shows it at its end, with `rowsSaidTo`.

import { beginAnother, type Exposed, expose } from "../../core/by-name";
import { chatSendErrorIsDefinite, untilBack } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { html, type Markup } from "../../core/markup";
import { chatAutoGrow } from "../../core/typing";
import { keepsWords } from "../../core/unsaved";
import {
  chatDraftKey,
  chatDraftLeave,
  chatDraftPartner,
  chatDraftSending,
  chatDraftSent,
  composersOf,
  hasDraft,
  onComposer,
} from "../composer/drafts";
import { inOrder } from "../composer/in-order";
import { forgetSent, type OnItsWay } from "../composer/on-its-way";
import { pcQuoteTake } from "../composer/quote-chip";
import { chatFailHTML, chatFailKind, reasonOf } from "../composer/send-failures";
import {
  chatImgClear,
  chatImgPutBack,
  chatImgRemove,
  chatImgSnapshot,
  type TrayItem,
} from "../composer/tray";
import type { PlacedRow } from "../conversation/latest-first";
import { vozudOrganizationID } from "../conversation/paging";
import { redrawConversation } from "../conversation/view";
import { partnerName } from "../people/session-ids";
import type { MainChatState } from "../records";
import { chatOwnerPendingInner } from "./attachments";
import { bubbleRow, metaLine, ownerBubble } from "./row";

export interface Sentence {
  readonly since: number;
  /** The conversation, by the key of its drafts. */
  draftKey: string;
  /** The text as sent, quote included; "" when only attachments went, or are left. */
  body: string;
  /** What comes back of the text. */
  typed: string;
  items: readonly TrayItem[];
  /** What its composer keeps attachments in. */
  readonly tray: string;
  /** From when on it is lost if the history doesn't hold it. */
  due: number;
  /** The connection broke without an answer: only the history can tell. */
  net: boolean;
  /** Why it was refused, to stand under its bubble. */
  failure: Markup | null;
  /** The words that are back in the composer, as long as the owner leaves them as they were. */
  back: string;
  /** How its words can be told in the history. */
  way: OnItsWay;
  /** Ends its request. */
  stop: AbortController;
}

export const sending = {
  /** When the owner last sent anything: the next seconds are read more often. */
  at: 0,
  sentences: [] as readonly Sentence[],
};

/** What was said in this conversation and is neither in its history nor in its composer. */
const saidTo = (draftKey: string): Sentence[] =>
  allSaid().filter((sentence) => sentence.draftKey === draftKey);

/** What waits for its composer stands in the conversation all the same. */
const allSaid = () => [...new Set([...returned.map(({ of }) => of), ...sending.sentences])];

interface Departure {
  /** Stands in front of the words; without it the quote of the composer. */
  readonly before?: string;
  /** What stands in front doesn't come back with them. */
  readonly wordsOnly?: boolean;
}

/** Takes what a composer holds, all of it at once. Null when there is nothing to say. */
export function depart(
  input: HTMLTextAreaElement,
  tray: string,
  { before, wordsOnly }: Departure = {},
): Sentence | null {
  const words = input.value.trim();
  const items = chatImgSnapshot(tray);
  if (!words && items.length === 0) return null;
  const body = (before ?? pcQuoteTake(input)) + words;
  const draftKey = input.dataset.draftKey ?? "";
  const sentence: Sentence = {
    since: Date.now(),
    draftKey,
    body,
    typed: wordsOnly ? words : body,
    items,
    tray,
    due: Number.POSITIVE_INFINITY,
    net: false,
    failure: null,
    back: "",
    way: chatDraftSending(draftKey, wordsOnly ? words : body, body),
    stop: new AbortController(),
  };
  sending.at = sentence.since;
  // What was refused before is back in the composer, or was in what goes now.
  const others = sending.sentences.filter((other) => !other.failure || other.draftKey !== draftKey);
  sending.sentences = [...others, sentence];
  input.value = "";
  chatAutoGrow(input);
  chatImgClear(tray);
  takeBack();
  // Whatever the composer holds next is another message, for which the same button is pressed again.
  beginAnother();
  return sentence;
}

/** Words for a conversation that go without its composer, and leave that as it is. */
export function aside(draftKey: string, words: string): HTMLTextAreaElement {
  const input = document.createElement("textarea");
  input.value = words;
  input.dataset.draftKey = draftKey;
  return input;
}

/** How long a sentence may be missing from the history, while the Vozud is idle, before it counts as lost. */
const LOST_AFTER_MS = 45_000;

/** How long the next sentence waits for an answer that doesn't come. An upload takes as long as it takes. */
const HANGS_MS = 3000;
const UPLOAD_HANGS_MS = 60_000;

/** Runs the request of a sentence as soon as its files are read and the sentences before it have arrived. */
export function inTurn<T>(sentence: Sentence, post: (stop: AbortSignal) => Promise<T>): Promise<T> {
  const { draftKey, items, stop } = sentence;
  const isDue = () => {
    sentence.due = Date.now() + LOST_AFTER_MS;
  };
  const send = async () => {
    await Promise.all(items.map(({ read }) => read));
    // Only then can the history be expected to hold it.
    if (items.length === 0) isDue();
    try {
      return await post(stop.signal);
    } finally {
      if (items.length > 0) isDue();
    }
  };
  return inOrder(draftKey, send, items.length > 0 ? UPLOAD_HANGS_MS : HANGS_MS);
}

/** Ends the wait for a sentence; false when it was over already. */
export function settle(sentence: Sentence): boolean {
  const waited = sending.sentences.includes(sentence);
  sending.sentences = sending.sentences.filter((other) => other !== sentence);
  return waited;
}

/** The daemon has it. It stays in sight until the history holds it. */
export function arrived({ draftKey, typed, way }: Sentence): void {
  if (way.takenAt === undefined) chatDraftSent(draftKey, typed, true, false, way);
}

/** Friends and groups get each file in a message of its own. */
const isInParts = ({ draftKey, items }: Sentence) => items.length > 1 && /^(peer|g):/.test(draftKey);
/** The Vozud's history holds everything word for word. */
const isWordForWord = ({ draftKey }: Sentence) => draftKey.startsWith("vozud");

/** What was given back with its files, and may arrive all the same. */
const givenUp = new Set<Sentence>();

/** The history was read, and shows by itself what it holds. */
function heard(draftKey: string, asked: number): void {
  const waiting = [...givenUp].filter((one) => one.draftKey === draftKey);
  for (const one of new Set([...saidTo(draftKey), ...waiting])) {
    const { isHeard, takenAt = asked } = one.way;
    if (isHeard && !isInParts(one)) arrived(one);
    else if (takenAt >= asked || isWordForWord(one)) continue;
    withdraw(one);
  }
}

/** Nothing of a sentence waits any more, also where it was given back. */
export function withdraw(sentence: Sentence): void {
  settle(sentence);
  givenUp.delete(sentence);
  forgetSent(sentence.draftKey, sentence.way);
  returned = returned.filter(({ of }) => of !== sentence);
  if (sentence.failure) for (const { id } of sentence.items) chatImgRemove(sentence.tray, id);
}

const LOOKS_EVERY_MS = 2000;
/** The daemon may be busy with it for a moment longer. */
const LOOKS = 3;

/**
 * A connection that breaks behind a message isn't a failure yet: as soon as the daemon answers again, `look` finds out
 * whether it has arrived.
 */
export async function hasArrived(failure: unknown, look: () => Promise<boolean>): Promise<boolean> {
  if (chatSendErrorIsDefinite(failure)) return false;
  for (let looks = 0; looks < LOOKS; looks++) {
    if (looks > 0) await new Promise((goOn) => setTimeout(goOn, LOOKS_EVERY_MS));
    await untilBack();
    if (await look().catch(() => false)) return true;
  }
  return false;
}

/** What came back and waits until its composer is free. */
interface Returned {
  readonly of: Sentence;
  text: string;
  items: readonly TrayItem[];
}

let returned: Returned[] = [];

/**
 * Puts a sentence back, each part as soon as the owner has nothing of their own there. Until then the conversation shows it,
 * with the reason. Of one that went out in several requests only the rest comes back; the text went with the first. Returns
 * whether the composer has it all.
 */
export function giveBack(sentence: Sentence, failure?: unknown, sent = 0): boolean {
  return putBack(sentence, failure, sent, sentence.typed, !chatSendErrorIsDefinite(failure));
}

/** The same for one that should have been in the history long ago. It mustn't leave any more. */
export function giveUp(sentence: Sentence): boolean {
  sentence.stop.abort();
  return putBack(sentence, undefined, 0, sentence.body, true);
}

function putBack(
  sentence: Sentence,
  failure: unknown,
  sent: number,
  words: string,
  mayArrive: boolean,
): boolean {
  const text = sent > 0 ? "" : words;
  settle(sentence);
  const isFree = !text || !hasDraft(sentence.draftKey);
  chatDraftSent(sentence.draftKey, words, sent > 0, mayArrive, sentence.way);
  if (mayArrive && sentence.items.length > 0) givenUp.add(sentence);
  if (sent > 0) Object.assign(sentence, { body: "", typed: "" });
  sentence.items = sentence.items.slice(sent);
  sentence.failure = chatFailHTML(chatFailKind(failure), null, failure ? messageOf(failure) : "");
  const items = sentence.items.filter(({ b64 }) => b64);
  const back = { of: sentence, text, items };
  returned.push(back);
  takeBack();
  return isFree && back.items.length === 0;
}

/** Whether the owner has gone on from the conversation with these drafts. */
export const isLeft = (draftKey: string): boolean => composersOf(draftKey).length === 0;

/** Who has gone on to another page sees neither the words nor the reason, nor whom they were for. */
export function tellElsewhere({ draftKey }: Sentence, failure: unknown, isBack: boolean): void {
  const message = reasonOf(chatFailKind(failure)) || messageOf(failure);
  const words = isBack
    ? "给「{name}」的这句没发出去，放回输入框了：{message}"
    : "给「{name}」的这句没发出去，留在会话里了：{message}";
  toast(t(words, { name: partnerName(chatDraftPartner(draftKey)), message }), "error");
}

/** Lets a sentence stand in the conversation with the reason why it was refused. */
export function showRefused(sentence: Sentence, why: Markup): void {
  sentence.failure = why;
  sending.sentences = [...sending.sentences, sentence];
}

/**
 * A refused sentence goes out once more, exactly as it stands in the conversation. Whatever else is in the composer stays
 * there. Undefined when it is under way already.
 */
export function sayAgain(since: number): Sentence | undefined {
  const sentence = allSaid().find((one) => one.since === since && one.failure);
  if (!sentence) return;
  const { draftKey, typed, items, tray, back } = sentence;
  returned = returned.filter(({ of }) => of !== sentence);
  givenUp.delete(sentence);
  forgetSent(draftKey, sentence.way);
  const way = chatDraftSending(draftKey, typed, sentence.body);
  const [input] = composersOf(draftKey);
  if (back && input) write(input, input.value.replace(back, () => "").trim());
  for (const { id } of items) chatImgRemove(tray, id);
  const whole = items.filter(({ b64 }) => b64);
  Object.assign(sentence, { failure: null, back: "", way, stop: new AbortController(), items: whole });
  sending.sentences = [...sending.sentences.filter((other) => other !== sentence), sentence];
  return sentence;
}

function write(input: HTMLTextAreaElement, text: string): void {
  input.value = text;
  input.dispatchEvent(new Event("input", { bubbles: true }));
}

/** Called whenever a composer may have become free. */
function takeBack(): void {
  const waited = returned.length;
  for (const back of returned) {
    const { of, text, items } = back;
    const place = { key: of.tray, conversation: of.draftKey };
    if (items.length > 0 && chatImgPutBack(place, items)) back.items = [];
    const [input] = composersOf(of.draftKey);
    if (!text || !input) continue;
    const typed = input.value.trim();
    // Its draft may have brought a text back already.
    if (typed && typed !== text.trim()) continue;
    back.text = "";
    of.back = text.trim();
    if (typed) continue;
    write(input, text);
    cameBack = { input, at: Date.now() };
  }
  returned = returned.filter(({ text, items }) => text || items.length > 0);
  // The conversation may be in the middle of being drawn.
  if (returned.length < waited) queueMicrotask(redrawConversation);
}

let cameBack: { readonly input: HTMLTextAreaElement; readonly at: number } | undefined;
const TYPES_ON_MS = 1500;

// Whoever types on while words come back does so in a line of its own, or the two would run together.
document.addEventListener(
  "keydown",
  ({ target, key, keyCode, ctrlKey, metaKey }) => {
    const isLetter = (key.length === 1 && !ctrlKey && !metaKey) || keyCode === 229;
    if (!cameBack || !isLetter) return;
    const { input, at } = cameBack;
    const end = input.value.length;
    if (target === input && input.selectionStart === end && Date.now() - at < TYPES_ON_MS)
      input.setRangeText("\n", end, end, "end");
    cameBack = undefined;
  },
  true,
);

onComposer({
  serves: takeBack,
  heard,
  moved(from, to) {
    // The reason was that of a conversation which is gone. The words are in the composer of the next one.
    sending.sentences = sending.sentences.filter((one) => one.draftKey !== from || !one.failure);
    for (const one of allSaid().filter(({ draftKey }) => draftKey === from)) {
      one.draftKey = to;
      one.failure &&= chatFailHTML("other", null);
    }
  },
});
document.addEventListener("input", () => {
  for (const one of sending.sentences) {
    const [input] = one.back ? composersOf(one.draftKey) : [];
    if (input && !input.value.includes(one.back)) one.back = "";
  }
  takeBack();
});
// Unlike words, files are gone with the page.
keepsWords(() => allSaid().some(({ items, way }) => items.length > 0 && way.takenAt === undefined));
addEventListener("pagehide", () => {
  for (const { of, text } of returned) chatDraftLeave(of.draftKey, text);
});

/** From then on a sentence no longer looks as if it had arrived. */
const SLOW_MS = 3000;

/** The sentences of a conversation as rows; the ids of their elements begin with `name`, as those of its view do. */
export function rowsSaidTo(draftKey: string, name: string, phone: boolean): PlacedRow[] {
  return saidTo(draftKey).flatMap((sentence) => {
    const { since, body, items, failure } = sentence;
    const id = `${name}-optimistic-${since}`;
    const bubble = ownerBubble(chatOwnerPendingInner(body, items), phone);
    const isSlow = !failure && Date.now() - since > SLOW_MS;
    const meta = metaLine(isSlow ? "发送中…" : "刚刚", phone);
    const said = { key: id, markup: bubbleRow({ id, mine: true, phone, meta, bubble }) };
    if (!failure) return [said];
    const waits = returned.some(({ of }) => of === sentence);
    const end = waits
      ? html`<span>输入框空了就放回去</span>`
      : html`<button type="button" class="link-btn" onclick="${on.dismissSendFailure(since)}">知道了</button>`;
    return [said, { key: `${id} failure`, markup: html`<div class="send-failure">${failure}${end}</div>` }];
  });
}

function dismissSendFailure(since: number): void {
  sending.sentences = sending.sentences.filter((sentence) => sentence.since !== since);
  redrawConversation();
}

/** The owner's own conversation, as a read names it. */
const keyOf = (d: MainChatState) => chatDraftKey("vozud", vozudOrganizationID(), d.conv_id);
export const saidIn = (d: MainChatState): Sentence[] => saidTo(keyOf(d));
export const sentenceRows = (d: MainChatState, prefix: string, phone: boolean): PlacedRow[] =>
  rowsSaidTo(keyOf(d), `${prefix}vozud`, phone);

export const on = expose({ dismissSendFailure });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
