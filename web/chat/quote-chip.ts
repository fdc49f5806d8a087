// Quoting in a composer: it carries the quote as data until the next send takes it, and a chip shows it. The quote may
// point at a question of a matter, which the reply then answers.

import { byName, type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/icons";
import { element, html } from "../core/markup";
import { chatQuotePrefix } from "../core/quotes";
import { openPopover } from "./popover";

/** The desktop's composers that can take a quote, by their text areas. */
const PC_QUOTE_INPUTS = ["vozud-input", "a2a-direct-input", "grp-input", "myag-input"];
const COMPOSERS = ".composer, .grp-composer, [data-mc]";

/** The question of a matter that a message answers. */
export interface ReplyRef {
  qid?: string;
  mid?: string;
  /** Stands in front of the typed text. */
  prefix?: string;
}

/** The composer on screen. */
export function pcQuoteComposer(): HTMLElement | null {
  const inputs = PC_QUOTE_INPUTS.map((id) => document.getElementById(id));
  return inputs.find((input) => input?.getClientRects().length)?.closest<HTMLElement>(COMPOSERS) ?? null;
}

export interface Quoted {
  readonly name: string;
  readonly text: string;
  readonly qid: string;
  readonly mid: string;
}

/** Attaches a quote to a composer, in place of the one it had. */
export function pcQuoteSet(composer: HTMLElement, { name, text, qid, mid }: Quoted): void {
  pcQuoteClear(composer);
  composer.dataset.quote = chatQuotePrefix(name, text);
  composer.dataset.quoteFull = `${name || "对方"}：${text.trim()}`;
  chatQuoteRefSet(composer, qid, mid);
  const line = html`<span data-no-i18n>${quoteLine(composer)}</span>`;
  // On the phone the message itself is a finger's breadth away.
  const shown = composer.matches("[data-mc]")
    ? html`<span class="pc-quote-text cut">${line}</span>`
    : html`<button type="button" class="pc-quote-text cut" title="点一下看原文" onclick="${on.pcQuotePreview(theElement)}">${line}</button>`;
  const chip = element(html`<div class="pc-quote">${shown}
    <button type="button" class="icon-btn" title="不引用了" onclick="${on.pcQuoteClear(theElement)}">${icon("x")}</button></div>`);
  (composer.querySelector(".ma-inputbar, .mc-row") ?? composer.querySelector("textarea"))?.before(chip);
}

const quoteLine = (composer: HTMLElement) => composer.dataset.quote!.replace(/^> /, "").trim();
const composerOf = (part: Element) => part.closest<HTMLElement>(COMPOSERS);

function pcQuoteClear(part: Element): void {
  pcQuotePreviewClose();
  const composer = composerOf(part);
  if (!composer) return;
  delete composer.dataset.quote;
  delete composer.dataset.quoteFull;
  chatQuoteRefSet(composer, "", "");
  composer.querySelector(".pc-quote")?.remove();
}

/** Takes the quote for a send, which puts it in front of the message; `reference` learns what it answers. */
export function pcQuoteTake(input: Element, reference?: ReplyRef): string {
  const composer = composerOf(input);
  const quote = composer?.dataset.quote;
  if (!composer || !quote) return "";
  if (reference) chatQuoteRefGet(composer, reference);
  pcQuoteClear(composer);
  return quote;
}

function chatQuoteRefSet(composer: HTMLElement, qid: string, mid: string): void {
  delete composer.dataset.quoteQid;
  delete composer.dataset.quoteMid;
  if (qid) Object.assign(composer.dataset, { quoteQid: qid, quoteMid: mid });
}

function chatQuoteRefGet(composer: HTMLElement, reference: ReplyRef): void {
  const { quoteQid, quoteMid = "" } = composer.dataset;
  if (quoteQid) Object.assign(reference, { qid: quoteQid, mid: quoteMid });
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
  const chip = composer?.querySelector(".pc-quote")?.getBoundingClientRect();
  if (!composer || !chip) return;
  const text = element(html`<div class="pc-quote-pop" data-no-i18n>${composer.dataset.quoteFull}</div>`);
  Object.assign(text.style, {
    left: `${Math.max(8, chip.left)}px`,
    bottom: `${innerHeight - chip.top + 6}px`,
    width: `${Math.max(240, chip.width)}px`,
  });
  pcQuotePreviewClose = openPopover(text).close;
}

export const on = expose({ pcQuotePreview, pcQuoteClear });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
