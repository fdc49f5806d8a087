// The look of the connections, for their pages and for others that look like them. It stands by itself, so that those
// others get it without the connections: importing this file adds the sheet.

import { type IconName, icon } from "../../core/drawing/icons";
import { addSheet } from "../../core/look/sheets";
import { html, type Markup, nothing, type Part } from "../../core/markup";
import { type Act, pressable } from "../../core/page-parts/buttons";
import { t } from "../../core/words/labels";
import sheet from "./shared.css" with { type: "text" };

addSheet("connections-shared", sheet);

/** `ok` is fine, `exp` wants the owner soon, `run` is under way, `err` has failed, `loc` only tells. */
type PillTone = "ok" | "exp" | "run" | "err" | "loc";

const SIGNS: Record<PillTone, IconName | undefined> = {
  ok: "check",
  exp: "clock",
  run: undefined,
  err: "warn",
  loc: undefined,
};

export const spinner = html`<i class="cx-spin"></i>`;

/** How something stands. A sentence from elsewhere is cut where it gets too long, and whole in its `title`. */
export function pill(
  tone: PillTone,
  word: Part,
  { sign, title }: { sign?: IconName; title?: string } = {},
): Markup {
  const name = sign ?? SIGNS[tone];
  const drawing = tone === "run" ? spinner : name && icon(name);
  return html`<span class="cx-pill ${tone}" ${title !== undefined && html`title="${title}"`}>${drawing}<span class="cut">${word}</span></span>`;
}

/** The head of a section; the control stands at its right. */
export const sectionHead = (title: Part, soft: Part = nothing, control: Part = nothing): Markup =>
  html`<header class="cx-sec"><h2 class="t">${title}</h2>${soft}${control}</header>`;

/** What is wrong, in a line of its own. */
export const errorLine = (message: Part): Markup =>
  html`<p class="cx-errline" role="alert">${icon("warn")}<span data-no-i18n>${message}</span></p>`;

interface ItemOptions {
  readonly face: Markup;
  readonly name: string;
  readonly pills?: Part;
  readonly soft: string;
  /** Lines below that. */
  readonly lines?: Part;
  readonly controls?: Part;
  /** Unfolds what stands `below`; without it the row doesn't unfold. */
  readonly toggle?: Act;
  readonly below?: Markup | false;
}

/** A connection or a source. On the phone the rows stand in one card, and no arrow says that they unfold. */
export function itemHTML(phone: boolean, item: ItemOptions): Markup {
  const { face, name, pills, soft, lines, controls, toggle, below } = item;
  const unfolds = toggle && html`aria-expanded="${String(!!below)}"`;
  const title = pressable(toggle, "cx-name", t(name), html`data-no-i18n ${unfolds}`);
  return html`<div class="${phone ? "cxm-item" : "cx-item"} ${!!below && "open"}"><div class="cx-row">${!phone && toggle && html`<span class="tw">${icon("chev")}</span>`}${face}
    <div class="bd"><div class="nm">${title}${pills}</div><p class="ds">${soft}</p>${lines}</div>${!!controls && html`<div class="cx-ctl">${controls}</div>`}</div>
    ${!!below && html`<div class="${phone ? "cxm-exp" : "cx-exp"}">${below}</div>`}</div>`;
}
