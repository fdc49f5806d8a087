// Messages that a search in the conversation lists has found, conversation by conversation.

import { hlMark } from "../../core/drawing/highlight";
import { html, type Markup } from "../../core/markup";
import { fmtRowTime } from "../../core/words/format";
import type { ChatHits } from "../records";

/** Of each conversation; the others are folded. */
const AT_FIRST = 3;

/** `jump` writes the call that leads to a message. */
export function chatHitsHTML(
  results: ChatHits,
  query: string,
  jump: (peer: string, messageId: string) => Markup,
): Markup {
  if (results.length === 0) return html`<p class="hits-none">没有匹配的聊天记录</p>`;
  const found = results.map(({ peer, note, hit_count, hits }) => {
    const rows = hits.map(
      ({ message_id, snippet, ts }) => html`<button type="button" onclick="${jump(peer, message_id)}">
        <span data-no-i18n>${hlMark(snippet, query)}</span>${ts && html`<time>${fmtRowTime(ts)}</time>`}</button>`,
    );
    const more = rows.slice(AT_FIRST);
    return html`<section class="hits">
      <h3><span class="cut" data-no-i18n>${note || peer}</span><small>${hit_count || hits.length} 条</small></h3>
      ${rows.slice(0, AT_FIRST)}${more.length > 0 && html`<details><summary>还有 ${more.length} 条</summary>${more}</details>`}${
        hit_count > hits.length && html`<p>只列最近 ${hits.length} 条，换个更具体的词</p>`
      }</section>`;
  });
  return html`<h2 class="hits-title">聊天记录</h2>${found}`;
}
