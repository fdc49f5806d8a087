// Quoting in a composer: the quote waits in its conversation until the next send there takes it, and a chip shows it.
// The quote may point at a question of a matter, which the reply then answers.

import { byName, type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { element, html } from "../../core/markup";
import { dict, fit, optional, type Shaped } from "../../core/shape";
import { stored } from "../../core/stored";
import { openPopover } from "../../core/surfaces/popover";
import { t } from "../../core/words/labels";
import { composerOf } from "./composer";
import { composersOf, onComposer } from "./drafts";
import { chatQuoted, chatQuotePrefix } from "./quotes";

/** The question of a matter that a message answers. */
export interface ReplyRef {
  qid?: string;
  mid?: string;
  /** Stands in front of the typed text. */
  prefix?: string;
}

const QUOTED = {
  name: "",
  text: "",
  qid: "",
  mid: "",
  /** What it has written into the text itself, to call whoever is quoted. */
  call: optional(""),
  /** The row of the quoted message. */
  row: optional(""),
};
type Quoted = Shaped<typeof QUOTED>;

/** By conversation, under the key of its drafts. They last as long as what was typed below them. */
const QUOTES_LS = "chat.quotes";
const all = stored(QUOTES_LS, dict(QUOTED));
const quotes = {
  get: (draftKey: string): Quoted | undefined => all.get()[draftKey],
  set: (draftKey: string, quoted: Quoted) => all.set({ ...all.get(), [draftKey]: quoted }),
  delete(draftKey: string) {
    const { [draftKey]: gone, ...others } = all.get();
    if (gone) all.set(others);
  },
};

const keyOf = (composer: Element) => composer.querySelector("textarea")?.dataset.draftKey ?? "";

/** Attaches a quote of a message to what is being written, in place of the one it had. */
export function pcQuoteSet(
  input: HTMLTextAreaElement,
  bubble: HTMLElement,
  quoted: Pick<Quoted, "name" | "text" | "call">,
): void {
  const { qid = "", mid = "" } = bubble.dataset;
  const row = bubble.closest("[id^=msg-]")?.id;
  quotes.set(input.dataset.draftKey ?? "", { ...quoted, qid, mid, row });
  showQuote(composerOf(input)!);
}

/** Whom the quote has called in the text itself. */
export const pcQuoteCall = (input: HTMLTextAreaElement): string | undefined =>
  quotes.get(input.dataset.draftKey ?? "")?.call;

/** Puts the quote at the head of a text back, unless there is another one, and returns the rest. */
export function pcQuoteBack(draftKey: string, text: string, about: object = {}): string {
  const quoted = chatQuoted(text);
  if (!quoted || quotes.get(draftKey)) return text;
  const { question_id: qid, matter_id: mid } = fit({ question_id: "", matter_id: "" }, about);
  quotes.set(draftKey, { name: quoted.name, text: quoted.said, qid, mid });
  showQuotesOf(draftKey);
  return quoted.rest;
}

/** What was recalled mustn't go out once more, in a quote. */
export function pcQuoteRecalled(draftKey: string): void {
  const row = quotes.get(draftKey)?.row;
  if (row && document.getElementById(row)?.matches(".chat-recalled")) pcQuoteDrop(draftKey);
}

export function pcQuoteDrop(draftKey: string): void {
  quotes.delete(draftKey);
  showQuotesOf(draftKey);
}

function showQuotesOf(draftKey: string): void {
  for (const input of composersOf(draftKey)) {
    const composer = composerOf(input);
    if (composer) showQuote(composer);
  }
}

function showQuote(composer: HTMLElement): void {
  pcQuotePreviewClose();
  composer.querySelector(".pc-quote")?.remove();
  const quoted = quotes.get(keyOf(composer));
  if (!quoted) return;
  const line = html`<span data-no-i18n>${prefixOf(quoted).replace(/^> /, "").trim()}</span>`;
  // On the phone the message itself is a finger's breadth away.
  const shown = composer.matches("[data-mc]")
    ? html`<span class="pc-quote-text cut">${line}</span>`
    : html`<button type="button" class="pc-quote-text cut" title="点一下看原文" onclick="${on.pcQuotePreview(theElement)}">${line}</button>`;
  const chip = element(html`<div class="pc-quote">${shown}
    <button type="button" class="icon-btn" title="不引用了" onclick="${on.pcQuoteClear(theElement)}">${icon("x")}</button></div>`);
  (composer.querySelector(".ma-inputbar, .mc-row") ?? composer.querySelector("textarea"))?.before(chip);
}

const prefixOf = ({ name, text }: Quoted) => chatQuotePrefix(name, text);

onComposer({
  serves(input) {
    const composer = composerOf(input);
    if (composer) showQuote(composer);
  },
  moved(from, to) {
    const quoted = quotes.get(from);
    if (!quoted) return;
    quotes.delete(from);
    if (!quotes.get(to)) quotes.set(to, quoted);
    showQuotesOf(to);
  },
  beside: (draftKey) => (quotes.get(draftKey) ? [t("引用")] : []),
});

// What a composer shows is what it sends, also when another tab has chosen or taken the quote.
addEventListener("storage", ({ key }) => {
  if (key !== QUOTES_LS) return;
  for (const input of document.querySelectorAll("textarea[data-draft-key]")) {
    const composer = composerOf(input);
    if (composer) showQuote(composer);
  }
});

/** The owner quotes nobody any more, or somebody else: who was only called for the quote isn't any more either. */
export function pcQuoteClear(part: Element): void {
  const composer = composerOf(part);
  const input = composer?.querySelector("textarea");
  if (!composer || !input) return;
  const { call } = quotes.get(keyOf(composer)) ?? {};
  drop(composer);
  const at = call ? input.value.indexOf(call) : -1;
  if (at < 0) return;
  input.setRangeText("", at, at + call!.length, "preserve");
  input.dispatchEvent(new Event("input", { bubbles: true }));
}

function drop(composer: HTMLElement): void {
  quotes.delete(keyOf(composer));
  showQuote(composer);
}

/** Takes the quote for a send, which puts it in front of the message; `reference` learns what it answers. */
export function pcQuoteTake(input: Element, reference?: ReplyRef): string {
  const composer = composerOf(input);
  const quoted = composer && quotes.get(keyOf(composer));
  if (!quoted) return "";
  const { qid, mid } = quoted;
  if (reference && qid) Object.assign(reference, { qid, mid });
  drop(composer);
  return prefixOf(quoted);
}

/** What a message answers: the reply chosen on a matter, else the quoted question, else a quick reply. */
export function chatReplyOf(reply: ReplyRef | null, quoted: ReplyRef | null): ReplyRef | null {
  // Always taken, so that it can't end up on a later message.
  const quick = byName.matterQuickTake?.() ?? null;
  if (reply) return reply;
  return quoted?.qid ? { qid: quoted.qid, mid: quoted.mid ?? "", prefix: "" } : quick;
}

let pcQuotePreviewClose = () => {};

/** Shows the whole quoted text above its chip. */
function pcQuotePreview(part: Element): void {
  pcQuotePreviewClose();
  const composer = composerOf(part);
  const quoted = composer && quotes.get(keyOf(composer));
  if (!quoted) return;
  const chip = composer.querySelector(".pc-quote")!.getBoundingClientRect();
  const text = element(
    html`<div class="pc-quote-pop" data-no-i18n>${quoted.name || t("对方")}：${quoted.text.trim()}</div>`,
  );
  Object.assign(text.style, {
    left: `${Math.max(8, chip.left)}px`,
    bottom: `${innerHeight - chip.top + 6}px`,
    width: `${Math.max(240, chip.width)}px`,
  });
  pcQuotePreviewClose = openPopover(text).close;
}

export const on = expose({ pcQuotePreview, pcQuoteClear });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
