// What the owner has said and the daemon doesn't hold yet, in every kind of conversation. Whatever happens on its way, a
// sentence ends in the history, or its words and files are back in the composer of their conversation:
//
//   const said = depart(input, `ag:${name}`);
//   if (!said) return;
//   redrawConversation(true);
//   try {
//     await inTurn(said, () => api(path, "POST", { body: said.body, ...chatOwnerAttPayload(said.items) }));
//     arrived(said);
//   } catch (failure) {
//     giveBack(said, failure);
//     toast(inWords("没发出去：{message}", failure), "error");
//   }
//   await refreshConversation();
//
// Until then the conversation shows it at its end, with `sentenceRows`.

import { beginAnother, type Exposed, expose } from "../../core/by-name";
import { messageOf, toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { html, type Markup } from "../../core/markup";
import { CHAT_SEND_CONFIRM_MS } from "../../core/sent";
import { chatAutoGrow } from "../../core/typing";
import {
  chatDraftKey,
  chatDraftLeave,
  chatDraftPreview,
  chatDraftSending,
  chatDraftSent,
  composersOf,
  onComposer,
} from "../composer/drafts";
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
import { VOZUD } from "../state";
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
}

export const sending = {
  /** When the owner last sent anything: the next seconds are read more often. */
  at: 0,
  sentences: [] as readonly Sentence[],
};

/** What was said in this conversation and is neither in its history nor in its composer. */
export const saidTo = (draftKey: string): Sentence[] =>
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
  };
  chatDraftSending(draftKey, sentence.typed);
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

/** How long a sentence waits for the files of the one before it. */
const HANGS_MS = 60_000;

/** By conversation, what the next sentence has to wait for. */
const uploads = new Map<string, Promise<unknown>>();

/** Runs the request of a sentence as soon as its files are read and those of the sentences before it have arrived. */
export function inTurn<T>(sentence: Sentence, post: () => Promise<T>): Promise<T> {
  const { draftKey, items } = sentence;
  const before = uploads.get(draftKey);
  const request = async () => {
    await before;
    await Promise.all(items.map(({ read }) => read));
    // An upload takes as long as it takes; only then can the history be expected to hold it.
    if (items.length === 0) sentence.due = Date.now() + CHAT_SEND_CONFIRM_MS;
    try {
      return await post();
    } finally {
      if (items.length > 0) sentence.due = Date.now() + CHAT_SEND_CONFIRM_MS;
    }
  };
  const answer = request();
  if (!before && items.length === 0) return answer;
  const hangs = new Promise((over) => setTimeout(over, HANGS_MS));
  const over = Promise.race([answer.catch(() => {}), hangs]).then(() => {
    if (uploads.get(draftKey) === over) uploads.delete(draftKey);
  });
  uploads.set(draftKey, over);
  return answer;
}

/** Ends the wait for a sentence; false when it was over already. */
export function settle(sentence: Sentence): boolean {
  const waited = sending.sentences.includes(sentence);
  sending.sentences = sending.sentences.filter((other) => other !== sentence);
  return waited;
}

/** The daemon has it. */
export function arrived(sentence: Sentence): void {
  settle(sentence);
  chatDraftSent(sentence.draftKey, sentence.typed, true);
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
export function giveBack(sentence: Sentence, failure?: unknown, sent = 0, words = sentence.typed): boolean {
  const text = sent > 0 ? "" : words;
  settle(sentence);
  const isFree = !text || !chatDraftPreview(sentence.draftKey);
  chatDraftSent(sentence.draftKey, words, sent > 0);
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
export function tellElsewhere(failure: unknown, isBack: boolean, key = VOZUD): void {
  const message = reasonOf(chatFailKind(failure)) || messageOf(failure);
  const words = isBack
    ? "给「{name}」的这句没发出去，放回输入框了：{message}"
    : "给「{name}」的这句没发出去，留在会话里了：{message}";
  toast(t(words, { name: partnerName(key), message }), "error");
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
  chatDraftSending(draftKey, typed);
  const [input] = composersOf(draftKey);
  if (back && input) write(input, input.value.replace(back, () => "").trim());
  for (const { id } of items) chatImgRemove(tray, id);
  Object.assign(sentence, { failure: null, back: "", items: items.filter(({ b64 }) => b64) });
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
    if (!typed) write(input, text);
  }
  returned = returned.filter(({ text, items }) => text || items.length > 0);
  // The conversation may be in the middle of being drawn.
  if (returned.length < waited) queueMicrotask(redrawConversation);
}

onComposer({
  serves: takeBack,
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
