// The markdown that people and agents write in messages, as safe markup: a small subset, line by line. A reply is
// drawn again for every word that streams in, so each step reads the text once, whatever it holds.

import { esc, html, type Markup, type Part, trusted } from "../markup";

interface MarkdownOptions {
  /** Draws images; otherwise their syntax gives "!" and a link. */
  readonly images?: boolean;
  /** Maps each address of a link or image before it is judged, say a relative one to an absolute one. */
  readonly resolve?: (address: string) => string;
  /** The text is still being written: a mark shows as what it is going to be, or not yet. */
  readonly growing?: boolean;
}

/** Writes the words of one line, or of one cell of a table. */
type Inline = (text: string, inCell?: boolean) => Markup;

export function mdActivity(source: string | null | undefined, options: MarkdownOptions = {}): Markup {
  const text = String(source ?? "");
  const lines = options.growing ? finished(text.trimEnd().split("\n")) : text.split("\n");
  // The text in it is escaped, or markup already; the tags around it are written here.
  return trusted(blocks(lines, (words, inCell) => inline(words, options, inCell)));
}

/** A mark at the head of a line, and what it marks. */
const MARKED = /^(\s*(?:\d+[.)]?|[-*_]+|#{1,4}|>|`+)(?:\s+|$))?(.*)$/s;

/** The lines of an unfinished text without what its last one has only begun. */
function finished(lines: readonly string[]): readonly string[] {
  const before = lines.slice(0, -1);
  const last = lines.at(-1)!;
  for (let i = 0; i < lines.length; i++) {
    if (!FENCE.test(lines[i]!)) continue;
    const isBegun = i === before.length || /^\s*`+$/.test(last);
    i = codeEnd(lines, i);
    if (i >= before.length) return isBegun ? before : lines;
  }
  if (last.trim().startsWith("|")) {
    // A table is one from its second line on, and grows by whole lines.
    const head = before.findLastIndex((line) => !isRow(line)) + 1;
    const whole = last.slice(0, last.lastIndexOf("|") + 1);
    const rows = cellsOf(whole).length < cellsOf(lines[head]!).length ? before : [...before, whole];
    return isSeparator(rows[head + 1]) ? rows : before.slice(0, head);
  }
  const [, mark = "", text = ""] = MARKED.exec(last)!;
  const shown = withMarksClosed(text);
  return shown === "" && mark !== "" ? before : [...before, mark + shown];
}

function withMarksClosed(text: string): string {
  // The last marks open something that isn't there yet, or close what is.
  const words = text.replace(/(^|[^*`])[*`]+$/, "$1");
  const [, ticks] = /(`{1,3})[^`]*$/.exec(words.replace(CODE, "")) ?? [];
  const shown = ticks ? words + ticks : words.replace(BEGUN_LINK, "$1");
  const [, stars = ""] = LAST_OPEN.exec(emphasized(shown.replace(CODE, "`"))) ?? [];
  const closed = shown.trimEnd() + stars;
  return stars && !emphasized(closed).endsWith("*") ? closed : shown;
}

const CODE = /(`{1,3})([^`]+)\1/g;
/** No marked words begin with these: "王**、李**" are two people whose names a bank has hidden. */
const NOT_FIRST = String.raw`\s、，。；：！？）)`;
/** Stars between digits mark nothing. */
const BOLD = new RegExp(String.raw`\d\*+(?=\d)|\*\*(?![${NOT_FIRST}])([^*]*(?:[^*\d]|\d(?!\*+\d)))\*\*`, "g");
const LAST_OPEN = /(?:^|[^*\d]|\d(?!\*+\d))(\*{1,3})[^*\s][^*]*$/;

export const withBold = (text: string): string =>
  text.replace(BOLD, (all, words) => (words ? `<strong>${words}</strong>` : all));

export function emphasized(text: string): string {
  const pieces = withBold(text).split("*");
  const last = pieces.length - 1;
  let out = pieces[0]!;
  for (let i = 1; i <= last; i++) {
    const [before, words, after] = pieces.slice(i - 1, i + 2) as [string, string, string];
    // Between two stars there is nothing.
    const isAlone = (i === 1 || before) && (i + 1 === last || after);
    if (isAlone && isMarked(before, words, after)) out += `<em>${words}</em>${pieces[++i]}`;
    else out += `*${words}`;
  }
  return out;
}

/** "(*^_^*)" and others like it. */
const FACE = /^(?:[\^´￣¯@/\\:★°≧•_>-]|\.(?!\.)|&gt;)/;
const WORDS = new RegExp(String.raw`^[^${NOT_FIRST}](?:.*[^\s、])?$`, "s");
const ONE_WORD = /^\p{L}[\p{L}\d]*$/u;
/** The signs around a star in an amount ("鸡蛋*30 牛奶*2") or a hidden name ("王*明、李*华"), but not in "和*E. coli*一样". */
const AMID = /^(?:\w|\p{Lo}(?![a-z]))[\p{L}\d]$/iu;

/** Whether two stars mark what is between them. One star is more often a sign of its own. */
function isMarked(before: string, words: string, after: string): boolean {
  if (!WORDS.test(words) || FACE.test(words) || /^\d/.test(after)) return false;
  return ONE_WORD.test(words) || !AMID.test(before.slice(-1) + words[0]);
}

const HEADING = /^(#{1,4})\s(.+)$/s;
/** Of one sign, and a quote holds words: "-_-" and ">_<" are faces, as is an item "- -". */
const RULE = /^([-*_])\1{2,}$/;
const QUOTE = /^>(?![^\s\p{L}\d>]{1,4}[<>])\s?(.*)$/su;
const ITEM = /^(?:(\d+)[.)]|[-*](?! -[^\p{L}\d]*$))\s+(.+)$/su;
/** Code on one line, as in "```npm start```", is only a part of its text. */
const FENCE = /^\s*(`{3,})(markdown|md)?[^`]*$/;

/** What has no language is mostly a letter, written to be copied. A paragraph is one line there, and may be wrapped. */
const NO_LANGUAGE = /^\s*`{3,}\s*(?:te?xt|plaintext|markdown|md|email)?\s*$/i;
/** They would fall apart. */
const COLUMNS_OR_DRAWING = /[^\s.!?] {2}|\t|[\u2500-\u259f]|^\s*[|+]/;
/** So many letters fit into any line. */
const FITS = 20;

function codeText(lines: readonly string[], mayWrap: boolean): string {
  const wraps = (line: string) => mayWrap && line.length > FITS && !COLUMNS_OR_DRAWING.test(line);
  return lines.map((line) => (wraps(line) ? `<span>${esc(line)}</span>` : esc(line))).join("\n");
}

/** The line that ends the code begun at `start`. A longer fence holds shorter ones, and markdown holds code of its own. */
function codeEnd(lines: readonly string[], start: number): number {
  const [, fence = "", holdsCode] = FENCE.exec(lines[start]!)!;
  let isInner = false;
  for (let i = start + 1; i < lines.length; i++) {
    const line = lines[i]!.trimStart();
    if (!line.startsWith(fence)) continue;
    if (!isInner && !(holdsCode && /^`+\w/.test(line))) return i;
    isInner = !isInner;
  }
  return lines.length;
}

/** Lists lie flat, but those within another are set in, and each has numbers of its own. */
interface Level {
  readonly inset: number;
  written: number;
  number: number;
}

/**
 * The number that an item shows. One that is only repeated, as in "1. 1. 1.", stands for the next, but "12. 30" and "12. 31" are
 * days; bullets have none.
 */
function numberIn(level: Level, written: number, text: string): number {
  level.number = written === level.written && !/^\d+(?:\s|$)/.test(text) ? level.number + 1 : written;
  level.written = written;
  return level.number;
}

function blocks(lines: readonly string[], inline: Inline): string {
  let out = "";
  let paragraph: Markup[] = [];
  let list = "";
  let next = 1;
  let depth = 0;
  const levels: Level[] = [];
  const endParagraph = () => {
    if (paragraph.length > 0) out += `<p>${paragraph.join("<br>")}</p>`;
    paragraph = [];
  };
  const endList = () => {
    if (list) out += `</${list}>`;
    list = "";
  };
  const endBlock = () => {
    endParagraph();
    endList();
  };

  for (let i = 0; i < lines.length; i++) {
    const line = lines[i]!.trim();
    if (line === "") {
      endBlock();
      continue;
    }
    const item = ITEM.exec(line);
    const inset = lines[i]!.replaceAll("\t", "    ").search(/\S/);
    // A line ends the lists that it doesn't stand in.
    while (levels.length > 0 && levels.at(-1)!.inset >= (item ? inset + 1 : inset)) levels.pop();
    // Otherwise indentation means nothing, except that a heading has none.
    const heading = HEADING.exec(lines[i]!.trimEnd());
    const quote = QUOTE.exec(line);
    const table = tableAt(lines, i, inline) ?? (item || quote ? undefined : pastedAt(lines, i, inline));
    if (FENCE.test(line)) {
      endBlock();
      const end = codeEnd(lines, i);
      // Within a step, the whole block is set in.
      const margin = lines[i]!.search(/\S/);
      const code = lines.slice(i + 1, end).map((text) => text.slice(Math.min(margin, text.search(/\S|$/))));
      out += `<pre><code>${codeText(code, NO_LANGUAGE.test(line))}</code></pre>`;
      i = end;
    } else if (heading) {
      endBlock();
      const level = heading[1]!.length;
      out += `<h${level}>${inline(heading[2]!)}</h${level}>`;
    } else if (table) {
      endBlock();
      out += table.markup.text;
      i = table.end;
    } else if (quote) {
      endBlock();
      out += `<blockquote>${inline(quote[1]!)}</blockquote>`;
    } else if (RULE.test(line)) {
      endBlock();
      out += "<hr>";
    } else if (item) {
      const [, digits, text] = item;
      if (inset - (levels.at(-1)?.inset ?? -2) > 1) levels.push({ inset, written: NaN, number: NaN });
      const number = numberIn(levels.at(-1)!, Number(digits), text!);
      const kind = digits ? "ol" : "ul";
      // Text between two lists of numbers is the title of the second.
      if (digits && (number !== next || levels.length !== depth)) endList();
      endParagraph();
      if (list !== kind) {
        endList();
        out += digits && number !== 1 ? `<ol start="${number}">` : `<${kind}>`;
        list = kind;
      }
      next = number + 1;
      depth = levels.length;
      out += `<li${depth > 1 ? ` aria-level="${depth}"` : ""}>${inline(text!)}</li>`;
    } else {
      // A text line under an item stays inside its list, which goes on behind it.
      paragraph.push(inline(line));
    }
  }
  endBlock();
  return out;
}

/** Word puts a tab behind the sign or the number of a point. Rows may begin with "单价（元）", "50%" or "12.50", too. */
const POINT =
  /^\s*(?:[^\p{L}\d\s]|o|[（(]?[\w一二三四五六七八九十]{1,3}[.．、)）]|1?\d(?:\.1?\d)+|第.{1,3}[条章节])\t[^\t]*$/u;

/** Rows out of a spreadsheet, from a line on. */
function pastedAt(lines: readonly string[], start: number, inline: Inline): ReturnType<typeof tableAt> {
  if (!/\S\t/.test(lines[start]!) || POINT.test(lines[start]!)) return;
  let end = start + 1;
  while (lines[end]?.includes("\t")) end++;
  if (end === start + 1) return;
  const rows = lines
    .slice(start, end)
    .map((line) => line.split("\t").map((text) => inline(text.trim(), true)));
  const cells = rows.map((row) => html`<tr>${row.map((cell) => html`<td>${cell}</td>`)}</tr>`);
  return { markup: html`<table><tbody>${cells}</tbody></table>`, end: end - 1 };
}

/** A cell that is nothing but an amount, a share, a time or a number to call, such as "¥1,200.50", "-3%" or "12:30". */
const FIGURE = /\t *[-+¥￥$€]*\d(?:[\d.,:/ -]*[\d%])? *(?:\t|$)/;

/** Text as it was typed, with its line breaks; only rows out of a spreadsheet have columns, or 560 and 0 would read 5600. */
export function withColumns(text: string): Markup {
  const lines = text.split("\n");
  const parts: Part[] = [];
  let from = 0;
  for (let i = 0; i < lines.length; i++) {
    const rows = pastedAt(lines, i, (words) => html`${words}`);
    if (!rows) continue;
    const begin = i;
    i = rows.end;
    // Code may have tabs between its words, too, but it is indented. Only the first line of a message never is. The parts of a sum
    // are set in as well, with their figures behind the tabs.
    const areIndented = (by: string, first = begin) =>
      lines.slice(first, i + 1).every((line) => line.startsWith(by));
    const hasFigures = lines.slice(begin, i + 1).some((line) => FIGURE.test(line));
    if (areIndented("\t") || (areIndented("  ", begin || 1) && !hasFigures)) continue;
    parts.push(lines.slice(from, begin).join("\n"), rows.markup);
    from = i + 1;
  }
  return html`${[...parts, lines.slice(from).join("\n")]}`;
}

const isRow = (line = "") => /^\|.*\|$/s.test(line.trim());
const isSeparator = (line = "") => /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)+\|?$/.test(line.trim());
const cellsOf = (row: string) => row.trim().slice(1, -1).split("|");

/** The table that begins at a line, if one does, and its last line. */
export function tableAt(
  lines: readonly string[],
  start: number,
  inline: Inline,
): { readonly markup: Markup; readonly end: number } | undefined {
  if (!isRow(lines[start]) || !isSeparator(lines[start + 1])) return;
  const row = (line: string) => cellsOf(line).map((text) => inline(text.trim(), true));
  const head = row(lines[start]!).map((cell) => html`<th>${cell}</th>`);
  const body: Markup[] = [];
  let end = start + 1;
  while (isRow(lines[end + 1]))
    body.push(html`<tr>${row(lines[++end]!).map((cell) => html`<td>${cell}</td>`)}</tr>`);
  return { markup: html`<table><thead><tr>${head}</tr></thead><tbody>${body}</tbody></table>`, end };
}

/** The only way to have lines in a cell. The text is escaped, and its code stands aside. */
export const withLines = (text: string): string => text.replace(/&lt;br(?: ?\/)?&gt;/g, "<br>");

/** The steps follow one another over the whole text. It is escaped first, so that every "<" in it is our own. */
function inline(source: string, { images, resolve }: MarkdownOptions, inCell = false): Markup {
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

  let text = esc(source).replace(CODE, (_, _ticks, code) => park("code", `<code>${code}</code>`));
  if (inCell) text = withLines(text);
  text = emphasized(text);
  if (images) {
    text = text.replace(IMAGE, (all, alt, written) => {
      const address = addressOf(written, /^(?:https?:\/\/|\/)/i);
      return address
        ? park("img", `<img src="${address}" alt="${unparked(alt).replace(/<[^>]*>/g, "")}">`)
        : all;
    });
  }
  text = text.replace(LINK, (all, label, written) => {
    const address = label && addressOf(written, /^(?:https?:\/\/|[/#])/i);
    return address ? `${park("a", `<a ${linkTo(address)}>`)}${label}</a>` : all;
  });
  return trusted(unparked(linkBareAddresses(text)));
}

const linkTo = (address: string) => `href="${address}" target="_blank" rel="noopener"`;

const CHARACTERS: Record<string, string> = { "&quot;": '"', "&lt;": "<", "&gt;": ">", "&amp;": "&" };

function unescaped(text: string): string {
  return text.replace(/&(?:quot|lt|gt|amp);/g, (entity) => CHARACTERS[entity]!);
}

// Labels such as "[1]" and addresses such as "/Mercury_(planet)" hold brackets themselves, one deep. A pattern that read on
// past any others would do so from each of them.
const LABEL = String.raw`[^[\]]*(?:\[[^[\]]*\][^[\]]*)*`;
const ADDRESS = String.raw`[^()\s]*(?:\([^()\s]*\)[^()\s]*)*`;
const REFERENCE = String.raw`\[(${LABEL})\]\((${ADDRESS})\)`;
const LINK = new RegExp(REFERENCE, "g");
const IMAGE = new RegExp(`!${REFERENCE}`, "g");
const BEGUN_LINK = new RegExp(String.raw`\[(${LABEL}(?:\[[^[\]]*)?)(?:\](?:\(${ADDRESS}(?:\([^()\s]*)?)?)?$`);

/** Ends at blanks, quotes, angle brackets, brackets that it hasn't opened, and Chinese punctuation. */
const LETTERS = String.raw`(?:(?!&(?:quot|lt|gt);)[^\s"'<>()\u2010-\u2027\u3000-\u303f\uff01-\uff0f\uff1a-\uff20])*`;
/** Chinese right behind a name such as "www.12306.cn" is the sentence going on. */
const BARE_ADDRESS = new RegExp(
  String.raw`https?:\/\/(?:[a-z\d.:-]*[a-z\d](?=\p{sc=Han})|${LETTERS}(?:\(${LETTERS}\)${LETTERS})*)`,
  "giu",
);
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

/** Links one address; the punctuation behind it belongs to the sentence, and so does Chinese behind a letter. */
function bareLink(run: string): string {
  let end = run.replace(/^([!-~]*[a-z\d])\p{sc=Han}+$/iu, "$1").length;
  while (".,;:!?]".includes(run[end - 1]!) && !run.endsWith("&amp;", end)) end--;
  const address = run.slice(0, end);
  return end < SHORTEST_LINK ? run : `<a ${linkTo(address)}>${address}</a>${run.slice(end)}`;
}
