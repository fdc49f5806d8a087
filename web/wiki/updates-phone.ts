// What has changed in the wiki, on the phone: one column of cards, in which a change opens in place.

import { type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { draw, html, type Markup } from "../core/markup";
import { mCloseSheet, mSheet } from "../core/surfaces/phone-sheets";
import type { DiffLine, WikiUpdate } from "./records";
import { type Face, WU, wuFind, wuMarkRead, wuMount, wuRender } from "./updates";
import {
  actionPill,
  actionsHTML,
  carryOut,
  drawList,
  forgetReason,
  kindOf,
  listFrame,
  questionHTML,
  readAll,
  type Step,
  standingPill,
  wuHM,
} from "./updates-parts";

/**
 * The frame has to be in place first: wuMount observes the children that host has at that moment,
 * so parts drawn later would go unwatched, and it renders into them at once.
 */
export function wumMount(host: HTMLElement, screen: HTMLElement): void {
  draw(host, listFrame());
  wuMount(host, screen, face);
}

const face: Face = {
  draw() {
    drawList(
      WU.host!,
      WU.items,
      ({ label }, first) => html`<h2>${label}</h2>${first && readAll()}`,
      itemHTML,
      madeOf,
    );
  },
  // wuReject gets here after folding the rejected change and loading the first page again, so
  // WU.open is empty unless another card was opened meanwhile. The toggle then opens the new
  // change and marks it read.
  follow(_before, now) {
    // The owner may have opened another one by now.
    if (!WU.open) wuToggle(now.id);
  },
};

/** An open change shows everything, so its markup says by itself whether it is the same. */
function madeOf(item: WikiUpdate): { made?: string } {
  // A closed card prints none of these three, so they stay out of its key. unread and status stay
  // in, since either one alters the card.
  const { diff: _diff, quote: _quote, patch: _patch, ...shown } = item;
  return item.id === WU.open ? {} : { made: JSON.stringify(shown) };
}

function itemHTML(item: WikiUpdate): Markup {
  const { id, author, title, summary, time, action, source, status, unread } = item;
  const open = id === WU.open;
  const kind = kindOf(item);
  return html`<article class="wu-item ${unread && "unread"}"><button type="button" class="wu-row" aria-expanded="${String(open)}" onclick="${on.wuToggle(id)}">
      <span class="wu-who ${author === "owner" && "owner"}">${icon(author === "owner" ? "user" : "vozud")}</span><span class="wu-text"><span class="wu-title ${status === "主人推翻过" && "struck"}">${kind && html`<span>${kind}</span> · `}<span data-no-i18n>${title}</span></span>
      ${!open && html`<span class="cut" data-no-i18n>${summary}</span>`}<span class="wu-marks"><time>${wuHM(time)}</time>${actionPill(action)}<span data-no-i18n>${source}</span>${standingPill(item)}</span></span>${icon("chev")}</button>${open && openHTML(item)}</article>`;
}

const SHOWN_LINES = 8;
/**
 * The empty sign for "x" is kept, because ?? gives way only to a missing kind; such a kind is
 * indented by two hard spaces instead.
 */
const SIGNS: Readonly<Record<string, string>> = { a: "+ ", d: "- ", x: "" };

function openHTML(item: WikiUpdate): Markup {
  const { id, summary, quote, path, entry_id, diff } = item;
  // Eight lines are shown whole; nine become the first eight and a "…" row.
  const lines: readonly DiffLine[] =
    diff.length > SHOWN_LINES ? [...diff.slice(0, SHOWN_LINES), { t: "x", s: "…" }] : diff;
  return html`<div class="wu-open" data-no-i18n><p data-no-i18n>${summary}</p>${quote && html`<blockquote data-no-i18n>${quote}</blockquote>`}
    <p class="wu-path">${path}${entry_id && ` · ${entry_id}`}</p>
    ${lines.length > 0 && html`<div class="wu-diff">${lines.map(({ t, s }) => html`<p class="${t}">${SIGNS[t] ?? "\u00a0\u00a0"}${s}</p>`)}</div>`}
    <div class="btns">${actionsHTML(item, { reject: on.wuAskReject(id), revert: on.wuAskRevert(id) })}</div></div>`;
}

function wuToggle(id: string): void {
  // One card is open at most: with A open, pressing B moves on to B, and pressing B again leaves
  // none.
  WU.open = WU.open === id ? "" : id;
  const item = wuFind(WU.open);
  // unread is cleared before wuMarkRead first waits, so the render below already draws the card as
  // read.
  if (item) wuMarkRead(item);
  wuRender();
}

/** What the sheet asks about. The list may have lost it by the time the owner answers. */
let asked: { readonly step: Step; readonly item: WikiUpdate } | null = null;

function ask(step: Step, id: string): void {
  const item = wuFind(id);
  if (!item) return;
  // The sheet asks before it drops words; whatever was dropped is to stay so.
  forgetReason(item);
  asked = { step, item };
  mSheet(questionHTML(step, item, on.wuCallOff(), on.wuGo(theElement)));
}

const wuAskReject = (id: string): void => ask("reject", id);
const wuAskRevert = (id: string): void => ask("revert", id);

/**
 * ask fills `asked` before the sheet appears and nothing empties it, so it is set for both
 * answers.
 */
function wuCallOff(): void {
  forgetReason(asked!.item);
  mCloseSheet();
}

function wuGo(button: HTMLButtonElement): Promise<boolean> {
  const { step, item } = asked!;
  // The owner may have left this sheet before the callback runs. Once the button is out of the
  // document, closing could hit a different sheet.
  return carryOut(step, item, button, () => button.isConnected && mCloseSheet());
}

/**
 * The templates above read `on` only when they draw, which must not happen before this line has
 * run.
 */
const on = expose({ wuToggle, wuAskReject, wuAskRevert, wuCallOff, wuGo });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
