// The markdown that people and agents write in messages, as safe markup: a small subset, line by line. A reply is
// drawn again for every word that streams in, so each step reads the text once, whatever it holds.

import { esc, type Markup, trusted } from "./markup";

interface MarkdownOptions {
  /** Draws images; otherwise their syntax gives "!" and a link. */
  readonly images?: boolean;
  /** Maps each address of a link or image before it is judged, say a relative one to an absolute one. */
  readonly resolve?: (address: string) => string;
  /** The text is still being written: a mark shows as what it is going to be, or not yet. */
  readonly growing?: boolean;
}

export function mdActivity(source: string | null | undefined, options: MarkdownOptions = {}): Markup {
  const lines = String(source ?? "").split("\n");
  // All text comes out of `inline` or `esc` escaped; the tags around it are written here.
  return trusted(blocks(options.growing ? finished(lines) : lines, (text) => inline(text, options)));
}

/** A mark at the head of a line, and what it marks. */
const MARKED = /^(\s*(?:\d+[.)]?|[-*_]+|#{1,4}|>)(?:\s+|$))?(.*)$/s;

/** The lines of an unfinished text without what its last one has only begun. */
function finished(lines: readonly string[]): readonly string[] {
  const fences = lines.filter((line) => line.trim().startsWith("```"));
  if (fences.length % 2 === 1) return lines;
  const end = lines.at(-1) === "" ? lines.length - 2 : lines.length - 1;
  const before = lines.slice(0, end);
  const last = lines[end] ?? "";
  if (last.trim().startsWith("|")) {
    // A table is one from its second line on.
    const head = before.findLastIndex((line) => !TABLE_ROW.test(line.trim())) + 1;
    if (!TABLE_SEPARATOR.test(lines[head + 1]?.trim() ?? "")) return before.slice(0, head);
    return end === head + 1 || TABLE_ROW.test(last.trim()) ? lines : before;
  }
  const [, mark = "", text = ""] = MARKED.exec(last)!;
  const shown = withMarksClosed(text);
  return shown === "" && mark !== "" ? before : [...before, mark + shown];
}

function withMarksClosed(text: string): string {
  let shown = text.replace(/!?\[([^[\]]*)(?:\](?:\([^()\s]*)?)?$/, "$1");
  if ((shown.split("`").length - 1) % 2 === 1)
    shown = shown.endsWith("`") ? shown.slice(0, -1) : `${shown}\``;
  // The last asterisks open something that isn't there yet, or close what is.
  shown = shown.replace(/\*+$/, "");
  const [, open] = LAST_OPEN.exec(emphasized(shown.replace(/`[^`]*`/g, "`"))) ?? [];
  return open ? shown.trimEnd() + open : shown;
}

/** Ends with a character behind which a star can end something. */
const WORDS = String.raw`(?!\s)([^*]*(?:[^*\s\d]|\d(?!\*+\d)))`;
const PRODUCT = String.raw`\d\*+(?=\d)`;
const BOLD = new RegExp(String.raw`${PRODUCT}|\*\*${WORDS}\*\*`, "g");
const ITALIC = new RegExp(String.raw`${PRODUCT}|(^|[^*])\*${WORDS}\*`, "g");
const LAST_OPEN = /(?:^|[^*\d]|\d(?!\*+\d))(\*\*?)[^*\s][^*]*$/;

/** A star between digits marks nothing, nor does one with a blank between it and the words that it would mark. */
export const withBold = (text: string): string =>
  text.replace(BOLD, (all, words) => (words ? `<strong>${words}</strong>` : all));

const emphasized = (text: string): string =>
  withBold(text).replace(ITALIC, (all, before, words) => (words ? `${before}<em>${words}</em>` : all));

const HEADING = /^(#{1,4})\s(.+)$/s;
const TABLE_ROW = /^\|.*\|$/s;
const TABLE_SEPARATOR = /^\|?\s*:?-{3,}:?\s*(?:\|\s*:?-{3,}:?\s*)+\|?$/;
const RULE = /^[-*_]{3,}$/;
const ITEM = /^(?:(\d+)[.)]|[-*])\s+(.+)$/s;

function blocks(lines: readonly string[], inline: (text: string) => string): string {
  let out = "";
  let paragraph: string[] = [];
  let list = "";
  const endParagraph = () => {
    if (paragraph.length > 0) out += `<p>${paragraph.join("<br>")}</p>`;
    paragraph = [];
  };
  const endBlock = () => {
    endParagraph();
    if (list) out += `</${list}>`;
    list = "";
  };
  const lineAt = (i: number) => lines[i]?.trim() ?? "";

  for (let i = 0; i < lines.length; i++) {
    const line = lineAt(i);
    // Indentation means nothing, except that a heading has none.
    const heading = HEADING.exec(lines[i]!.trimEnd());
    const item = ITEM.exec(line);
    if (line.startsWith("```")) {
      endBlock();
      const first = ++i;
      while (i < lines.length && !lineAt(i).startsWith("```")) i++;
      out += `<pre><code>${esc(lines.slice(first, i).join("\n"))}</code></pre>`;
    } else if (line === "") {
      endBlock();
    } else if (heading) {
      endBlock();
      const level = heading[1]!.length;
      out += `<h${level}>${inline(heading[2]!)}</h${level}>`;
    } else if (TABLE_ROW.test(line) && TABLE_SEPARATOR.test(lineAt(i + 1))) {
      endBlock();
      out += `<table><thead>${tableRow(line, "th", inline)}</thead><tbody>`;
      for (i++; TABLE_ROW.test(lineAt(i + 1)); i++) out += tableRow(lineAt(i + 1), "td", inline);
      out += "</tbody></table>";
    } else if (line.startsWith(">")) {
      endBlock();
      out += `<blockquote>${inline(line.replace(/^>\s?/, ""))}</blockquote>`;
    } else if (RULE.test(line)) {
      endBlock();
      out += "<hr>";
    } else if (item) {
      const [, number, text] = item;
      const kind = number ? "ol" : "ul";
      endParagraph();
      if (list !== kind) {
        endBlock();
        out += Number(number) > 1 ? `<ol start="${Number(number)}">` : `<${kind}>`;
        list = kind;
      }
      out += `<li>${inline(text!)}</li>`;
    } else {
      // A text line under an item stays inside its list, which goes on behind it.
      paragraph.push(inline(line));
    }
  }
  endBlock();
  return out;
}

function tableRow(line: string, cell: "th" | "td", inline: (text: string) => string): string {
  const cells = line.slice(1, -1).split("|");
  return `<tr>${cells.map((text) => `<${cell}>${inline(text.trim())}</${cell}>`).join("")}</tr>`;
}

/** The steps follow one another over the whole text. It is escaped first, so that every "<" in it is our own. */
function inline(source: string, { images, resolve }: MarkdownOptions): string {
  // Code and tags with attributes wait here, and a mark like "<a 0>" stands in the text for each: a later step that matched
  // inside an attribute could break it open.
  const parked: string[] = [];
  const park = (tag: string, markup: string) => `<${tag} ${parked.push(markup) - 1}>`;
  const unparked = (text: string) => text.replace(/<(?:a|img|code) (\d+)>/g, (_, place) => parked[place]!);

  const addressOf = (written: string, allowed: RegExp): string | null => {
    // What looked like an address, but holds emphasis by now, stays text.
    if (written.includes("<")) return null;
    const address = resolve ? resolve(unescaped(written)) : unescaped(written);
    return allowed.test(address) ? esc(address) : null;
  };

  let text = emphasized(esc(source).replace(/`([^`]+)`/g, (_, code) => park("code", `<code>${code}</code>`)));
  if (images) {
    text = replaceReferences(text, /!\[/g, (alt, written) => {
      const address = addressOf(written, /^(?:https?:\/\/|\/)/i);
      return address && park("img", `<img src="${address}" alt="${unparked(alt).replace(/<[^>]*>/g, "")}">`);
    });
  }
  text = replaceReferences(text, /\[/g, (label, written) => {
    const address = label && addressOf(written, /^(?:https?:\/\/|[/#])/i);
    return address && `${park("a", `<a ${linkTo(address)}>`)}${label}</a>`;
  });
  return unparked(linkBareAddresses(text));
}

const linkTo = (address: string) => `href="${address}" target="_blank" rel="noopener"`;

const CHARACTERS: Record<string, string> = { "&quot;": '"', "&lt;": "<", "&gt;": ">", "&amp;": "&" };

function unescaped(text: string): string {
  return text.replace(/&(?:quot|lt|gt|amp);/g, (entity) => CHARACTERS[entity]!);
}

/**
 * Replaces `[label](address)` wherever `write` gives something for it. This is no single regular expression, since
 * that would read on to the end of the text from every open bracket.
 */
function replaceReferences(
  text: string,
  opening: RegExp,
  write: (label: string, address: string) => string | null,
): string {
  const openingFrom = finder(text, opening);
  const addressEndFrom = finder(text, /[)\s]/g);
  let out = "";
  let done = 0;
  let from = 0;
  for (let close = text.indexOf("]"); close >= 0; close = text.indexOf("]", from)) {
    const start = openingFrom(from);
    from = close + 1;
    if (start > close || text[close + 1] !== "(") continue;
    const end = addressEndFrom(close + 2);
    if (text[end] !== ")" || end === close + 2) continue;
    const label = text.slice(text.indexOf("[", start) + 1, close);
    const written = write(label, text.slice(close + 2, end));
    out += text.slice(done, start) + (written || text.slice(start, end + 1));
    done = from = end + 1;
  }
  return out + text.slice(done);
}

/** Finds the next match from further and further on, and reads the text only once for all of them. */
function finder(text: string, pattern: RegExp): (from: number) => number {
  let found = -1;
  return (from) => {
    if (found < from) {
      pattern.lastIndex = from;
      found = pattern.exec(text)?.index ?? text.length;
    }
    return found;
  };
}

/** Ends at blanks, quotes, angle brackets and full-width punctuation. */
const BARE_ADDRESS = /https?:\/\/(?:(?!&(?:quot|lt|gt);)[^\s"'<>\u3000-\u303f\uff01-\uff0f\uff1a-\uff20])+/gi;
const SHORTEST_LINK = 9;

function linkBareAddresses(text: string): string {
  let inside = 0;
  const linked = text.split(/(<[^>]*>)/).map((piece) => {
    if (piece.startsWith("<a ")) inside++;
    else if (piece === "</a>") inside = Math.max(0, inside - 1);
    else if (inside === 0) return piece.replace(BARE_ADDRESS, bareLink);
    return piece;
  });
  return linked.join("");
}

/** Links one address; the punctuation behind it belongs to the sentence. */
function bareLink(run: string): string {
  let end = run.length;
  while (".,;:!?)]".includes(run[end - 1]!) && !run.endsWith("&amp;", end)) end--;
  const address = run.slice(0, end);
  return end < SHORTEST_LINK ? run : `<a ${linkTo(address)}>${address}</a>${run.slice(end)}`;
}
