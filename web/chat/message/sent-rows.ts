// How a message looks until the history of its conversation shows it: as it will, and if it was refused, with the reason and
// the ways on.

import { icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { fmtTime } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { chatDraftPreviewHTML, previewOf } from "../composer/drafts";
import { chatQuoteHTML, chatQuoteSplit } from "../composer/quotes";
import { chatFailHTML } from "../composer/send-failures";
import type { PlacedRow } from "../conversation/latest-first";
import { type AttachmentItem, chatAttLabel, chatOwnerPendingInner, comingItem } from "./attachments";
import { canGoAgain, hintFor, type Message, on, SLOW_MS, sentElsewhere, sentTo, willBeBack } from "./outbox";
import type { KeptMessage } from "./outbox-store";
import { bubbleRow, metaLine, ownerBubble } from "./row";

/** Also if its composer has it back. */
const isRefused = ({ state }: KeptMessage): boolean => state === "refused" || state === "back";

const timeOf = ({ since }: KeptMessage) => fmtTime(new Date(since).toISOString());

/** One message again, as far as it hasn't arrived, while its files go out one by one. */
function inOne(message: Message): Message {
  const { to, body, whole } = message;
  if (!whole) return message;
  const parts = sentTo(to).filter((part) => part.whole === whole);
  const [files, names] = [parts.flatMap((part) => part.files), parts.flatMap((part) => part.names)];
  return { ...whole, body, files, names };
}

/**
 * What was said in a conversation and isn't in its history yet; the ids of the rows begin with `name`. What belongs to the `last`
 * message of the history stands with that (`filesBehind`).
 */
export function rowsSentTo(to: string, name: string, phone: boolean, last?: string): PlacedRow[] {
  const row = (message: KeptMessage, bubble: Markup, meta: string, below?: Markup) => {
    const id = `${name}-optimistic-${message.id}`;
    return {
      key: id,
      markup: bubbleRow({ id, mine: true, phone, meta: metaLine(meta, phone), bubble, below }),
    };
  };
  const bubbleOf = ({ body, names }: KeptMessage) => {
    const files = names.map((file) => html`<div class="catt-line">${icon("clip")}${file}</div>`);
    return ownerBubble({ html: html`${chatQuoteHTML(body)}${files}`, cls: "" }, phone);
  };
  const mine = sentTo(to)
    .filter(({ state, isTold }) => !(state === "back" && isTold))
    // The first part that is on its way stands for all of them.
    .filter(({ whole }, i, all) => !whole || (whole !== all[i - 1]?.whole && whole.batch !== last));
  return [
    ...sentElsewhere(to).map((message) => {
      if (!isRefused(message)) return row(message, bubbleOf(message), "发送中…");
      const { kind = "other", text } = message.why ?? {};
      return row(message, bubbleOf(message), timeOf(message), chatFailHTML(kind, null, text));
    }),
    ...mine.map((message) => {
      const { state, isAgain, why } = message;
      const shown = inOne(message);
      // Until it has arrived it may be refused once more, and the reason stays below it.
      const goesAgain = !isRefused(message) && !!isAgain && !!why && state !== "taken";
      if (isRefused(message) || goesAgain)
        return row(shown, bubbleOf(shown), timeOf(shown), failureHTML(message, goesAgain));
      const isSlow = Date.now() - shown.since > SLOW_MS;
      const bubble = ownerBubble(chatOwnerPendingInner(shown.body, shown.files), phone);
      return row(shown, bubble, isSlow ? "发送中…" : "刚刚");
    }),
  ];
}

/** The files of a message that are still on their way, where its first ones have arrived. */
export const filesBehind = (to: string, batch: string): AttachmentItem[] =>
  sentTo(to).flatMap(({ whole, files }) => (whole?.batch === batch ? files.map(comingItem) : []));

/** What lists say of a conversation where something has been on its way for a while, or was refused; otherwise its draft. */
export function waitsHTML(to: string): Markup {
  const slow = sentTo(to).filter(({ since, state }) => state === "refused" || Date.now() - since > SLOW_MS);
  const last = [...sentElsewhere(to), ...slow].findLast(({ state }) => state !== "taken" && state !== "back");
  if (!last) return chatDraftPreviewHTML(to);
  const text = previewOf([chatQuoteSplit(last.body).rest, ...last.names]);
  const says = last.state === "refused" ? "发送失败" : "发送中…";
  return html`<span class="list-draft"><span>${says}</span> <span data-no-i18n>${text}</span></span>`;
}

interface Last {
  readonly text: string;
  readonly at: number;
}

/** What its owner has said there last, unless a list that was asked for at `askedAt` knows of it. */
export function saidSince(to: string, askedAt: number): Last | undefined {
  const isNews = ({ state, takenAt = Number.POSITIVE_INFINITY }: Message) =>
    state !== "refused" && state !== "back" && performance.timeOrigin + takenAt > askedAt;
  const last = sentTo(to).findLast(isNews);
  return last && { text: last.body || chatAttLabel(last.names[0]!), at: last.since };
}

function failureHTML(message: Message, busy: boolean): Markup {
  const { id, state, names, files, why = { kind: "other", text: "" } } = message;
  const dismiss = html`<button type="button" class="chat-fail-del" data-for-good ${busy && "disabled"} onclick="${on.chatSendDismiss(id)}">${state === "back" ? "知道了" : "删除"}</button>`;
  const more = willBeBack(message) ? html`<span>输入框空了就放回去</span>` : dismiss;
  if (names.length > files.length)
    return chatFailHTML("other", null, t("附件刷新后没留住，删掉重新选"), { more });
  const retry = canGoAgain(message) ? on.chatSendAgain(id) : null;
  return chatFailHTML(why.kind, retry, why.text, { busy, more, hint: hintFor(message) });
}
