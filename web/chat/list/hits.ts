// Messages that a search in the conversation lists has found, conversation by conversation.

import { fmtTime } from "../../core/format";
import { hlMark } from "../../core/highlight";
import { html, type Markup } from "../../core/markup";
import type { ChatHits } from "../records";

/** `jump` writes the call that leads to a message. */
export function chatHitsHTML(
  results: ChatHits,
  query: string,
  jump: (peer: string, messageId: string) => Markup,
): Markup {
  if (results.length === 0) return html`<p class="hits-none">没有匹配的聊天记录</p>`;
  const found = results.map(
    ({ peer, note, hit_count, hits }) => html`<section class="hits">
      <h3><span class="cut" data-no-i18n>${note || peer}</span><small>${hit_count || hits.length} 条</small></h3>
      ${hits.map(
        ({ message_id, snippet, ts }) => html`<button type="button" onclick="${jump(peer, message_id)}">
          <span data-no-i18n>${hlMark(snippet, query)}</span>${ts && html`<time>${fmtTime(ts)}</time>`}</button>`,
      )}</section>`,
  );
  return html`<h2 class="hits-title">聊天记录</h2>${found}`;
}
