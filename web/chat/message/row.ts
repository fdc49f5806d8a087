// One message as a row, the same in every conversation: who said it at the outer edge, and beside that the bubble, with a
// small line above it and what belongs to it below.

import { html, type Markup, type Part } from "../../core/markup";
import { t } from "../../core/words/labels";
import { face, ME } from "../people/avatars";
import { VOZUD } from "../state";

const ownerFace = face(ME, "");
const vozudFace = face(VOZUD, "");

export interface MessageRow {
  readonly id: string;
  readonly ts?: string;
  /** The owner's own words stand on the right. */
  readonly mine: boolean;
  readonly phone: boolean;
  /** Without it the owner, or their Vozud. */
  readonly who?: Markup;
  readonly meta?: Markup | false;
  readonly bubble: Markup;
  readonly below?: Markup;
}

export function bubbleRow({ id, ts, mine, phone, who, meta, bubble, below }: MessageRow): Markup {
  const row = `${phone ? "mb-row" : "wx-row"} ${mine ? "me" : "them"}`;
  // Others have their name above the bubble, or in the head of the conversation.
  const by = mine ? t("我") : !who && t("分身");
  return html`<div class="${row}" id="${id}" data-message-ts="${ts}">${who ?? (mine ? ownerFace : vozudFace)}<div class="msg-col" ${by && html`data-by="${by}"`}>${meta}${bubble}${below}</div></div>`;
}

export const metaLine = (text: Part, phone: boolean) =>
  html`<div class="${phone ? "mb-meta" : "wx-meta"}">${text}</div>`;

/** The owner's own words: a quote block first, the rest as plain text. */
export const ownerBubble = (inner: { html: Markup; cls: string }, phone: boolean) =>
  html`<div class="${phone ? "mb-bub" : "wx-bubble"}${inner.cls}" data-no-i18n>${inner.html}</div>`;
