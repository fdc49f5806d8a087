// A quoted message travels in the text of its reply: "> name：what was said", a blank line, then the reply. So the
// daemon, other Vozuds and the model read it too, and nothing but text is ever stored.

import { withColumns } from "../../core/drawing/markdown";
import { html, type Markup, type Part } from "../../core/markup";
import { trunc } from "../../core/words/format";

const CHAT_QUOTE_MAX = 50;

// stays Chinese: it travels in the reply
/** What quotes call the owner. */
export const OWNER = "我";

/** A name is somebody else's: what stands behind a line break in it would read as the owner's own words. */
export const inOneLine = (name: string): string => name.replace(/[\n\r\u2028\u2029]+/g, " ");

/** What stands in front of a reply; a quote within the quoted text is left out. */
// stays Chinese: it travels in the reply
export function chatQuotePrefix(name: string, text: string): string {
  const said = chatQuoteSplit(text).rest.replace(/\s+/g, " ").trim();
  return `> ${inOneLine(name) || "对方"}：${trunc(said, CHAT_QUOTE_MAX)}\n\n`;
}

export function chatQuoteSplit(body: string | null | undefined): { quote: string; rest: string } {
  const lines = (body ?? "").split("\n");
  let reply = lines.findIndex((line) => !line.startsWith("> "));
  if (reply === 0) return { quote: "", rest: body ?? "" };
  if (reply < 0) reply = lines.length;
  const quote = lines.slice(0, reply).map((line) => line.slice(2));
  while (lines[reply]?.trim() === "") reply++;
  return { quote: quote.join("\n"), rest: lines.slice(reply).join("\n") };
}

/** The quote at the head of a text, if `chatQuotePrefix` has written it: people and agents quote poems and letters too, and
 *  "> **注意：** …" names nobody. */
export function chatQuoted(text: string): { name: string; said: string; rest: string } | undefined {
  const { quote, rest } = chatQuoteSplit(text);
  const [, name = "", said = ""] = /^([^*]*?)：(.*)$/s.exec(quote) ?? [];
  return said && text.startsWith(chatQuotePrefix(name, said)) ? { name, said, rest } : undefined;
}

/** A message body for its bubble: the quote as a block, then the rest, which is plain text without `markdown`. */
export function chatQuoteHTML(body: string | null | undefined, markdown?: (text: string) => Part): Markup {
  const text = body ?? "";
  if (markdown && !chatQuoted(text)) return html`${text && markdown(text)}`;
  const { quote, rest } = chatQuoteSplit(text);
  return html`${quote && html`<div class="cq-block">${quote}</div>`}${rest && (markdown ?? plainText)(rest)}`;
}

/** What the Vozud or an agent answers its owner, who is all that it quotes there: "> 结论：…" is part of the answer. */
export const answerHTML = (text: string, markdown: (text: string) => Markup): Markup =>
  chatQuoted(text)?.name === OWNER ? chatQuoteHTML(text, markdown) : markdown(text);

/** Text as it was typed, with its line breaks. */
const plainText = (text: string): Markup => html`<div class="cq-plain">${withColumns(text)}</div>`;
