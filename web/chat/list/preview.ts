// What was said last, as the lists show it: on one line, without the quote that it answers and the marks that lay a text out.

import { emphasized } from "../../core/drawing/markdown";
import { chatQuoteSplit } from "../composer/quotes";

/** In groups the speaker's name may stand before the quote. */
const SPEAKER = /^(?:[^\n：]+：)?(?=> )/;

export function lastWords(text: string): string {
  const speaker = SPEAKER.exec(text)?.[0] ?? "";
  const { quote, rest } = chatQuoteSplit(text.slice(speaker.length));
  return `${speaker}${withoutMarks(rest || quote)}`;
}

/** Those of an emphasis, and what is left of one that was cut off with the end of a long text. */
const LEFT = /<\/?(?:strong|em)>|~~|\*\*(?=\p{L}[^*]*$)/gu;

function withoutMarks(text: string): string {
  const code: string[] = [];
  return text
    .replace(/`([^`]+)`/g, (_, words) => {
      code.push(words);
      return "`";
    })
    .replace(/^(?=.*-.*\|)[ \t|:-]+$/gm, "")
    .replace(/^[ \t]*\|(.+)\|[ \t]*$/gm, (_, cells: string) => cells.replaceAll("|", " "))
    .replace(/^[ \t]*(?:#{1,6}|>|[-*+])[ \t]+/gm, "")
    .replace(/!?\[([^\]\n]*)\]\([^)\n]*\)/g, "$1")
    .replace(/.*/g, emphasized)
    .replace(LEFT, "")
    .replace(/`/g, () => code.shift() ?? "")
    .replace(/\s+/g, " ")
    .trim();
}
