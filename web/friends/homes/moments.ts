// A post as the home page that it stands on shows it, and the feed of all whom the owner follows. What the owner has
// replied to it from this device stays below it.

import { icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { dict } from "../../core/shape";
import { stored } from "../../core/stored";
import { fmtTime } from "../../core/words/format";
import type { Moment } from "./records";

/** By the post's id, in the order in which they were sent. */
const repliesTo = (fingerprint: string) => stored(`ph-replies:${fingerprint}`, dict([{ t: "", ts: 0 }]));

export function keepReply(fingerprint: string, id: string, text: string): void {
  const replies = repliesTo(fingerprint);
  const all = replies.get();
  const earlier = Object.hasOwn(all, id) ? all[id]! : [];
  replies.set({ ...all, [id]: [...earlier, { t: text, ts: Date.now() }] });
}

export const ownReplyHTML = (text: string): Markup =>
  html`<p><b>我：</b><span data-no-i18n>${text}</span></p>`;

function ownRepliesHTML(fingerprint: string, id: string): Markup {
  const all = repliesTo(fingerprint).get();
  const replies = Object.hasOwn(all, id) ? all[id]! : [];
  return html`<div class="ph-replies">${replies.map(({ t }) => ownReplyHTML(t))}</div>`;
}

/** `reply` is what the button below a post on its own home page does. */
export function phMomentHTML({ id, ts, text, by }: Moment, fingerprint = "", reply?: Markup): Markup {
  return html`<article class="ph-moment"><header><time>${fmtTime(ts)}</time>${
    by === "vozud" && html`<span class="chip">${icon("bot")}分身代发</span>`
  }${reply && btn("回复", reply, "quiet", "chat")}</header>
    <p data-no-i18n>${text}</p>${reply && ownRepliesHTML(fingerprint, id)}</article>`;
}
