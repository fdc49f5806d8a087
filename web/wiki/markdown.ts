// The wiki's own markdown: a few line rules, and links in double square brackets to other documents. What it doesn't know
// stays as text.

import { type Exposed, expose, theEvent } from "../core/by-name";
import { tableAt, withBold, withLines } from "../core/drawing/markdown";
import { esc, html, type Markup, replace, trusted } from "../core/markup";
import { t } from "../core/words/labels";
import { allFiles, readTree, wikiAddress, wpStem } from "./state";

/** The document that a link names: by its file name, its node, or a piece of either that fits only one. */
export function resolveWikiLink(name: string): string | null {
  const files = allFiles().map(({ path, id }) => ({ path, id, stem: wpStem(path) }));
  const only = (fits: (file: (typeof files)[number]) => boolean) => {
    const found = files.filter(fits);
    return found.length === 1 ? found[0]!.path : null;
  };
  const exact = files.find(({ stem }) => stem === name);
  if (exact) return exact.path;
  const whole = only(({ id }) => id !== "" && id === name);
  if (whole !== null) return whole;
  for (const piece of name.split(/[-_]/).filter(({ length }) => length >= 2)) {
    const small = piece.toLowerCase();
    const found = only(({ id }) => id === piece) ?? only(({ stem }) => stem.toLowerCase().includes(small));
    if (found !== null) return found;
  }
  return null;
}

/** Cuts off the block of facts that a document may begin with. */
export const stripFrontmatter = (source: string): string =>
  source.startsWith("---") ? source.replace(/^---\s*\n[\s\S]*?\n---\s*\n?/, "") : source;

const LINK = /\[\[([^\]\n\r\u2028\u2029]+)\]\]/g;

/** For readers who don't have the other documents, such as those of a picture. */
export const withoutLinks = (source: string): string => source.replace(LINK, "$1");

const ENTITIES: Readonly<Record<string, string>> = { "&lt;": "<", "&gt;": ">", "&quot;": '"', "&amp;": "&" };
const unescaped = (text: string) => text.replace(/&(?:lt|gt|quot|amp);/g, (entity) => ENTITIES[entity]!);

function linkHTML(name: string): string {
  const path = resolveWikiLink(unescaped(name));
  // The name was escaped with its line, and holds no marks but ours.
  const label = trusted(name);
  return path === null
    ? html`<span class="wikilink dangling" title="${t("未找到对应 wiki 文件")}">${label}</span>`.text
    : html`<a class="wikilink" href="${wikiAddress(path)}" onclick="return ${on.wikiFollow(path, theEvent)}">${label}</a>`
        .text;
}

const danglingIn = (text: Element) => text.querySelectorAll(".wikilink.dangling");

/** Looks up those links again that lead nowhere. */
export function link(text: Element): void {
  // What stands in the link was written by `inline`.
  for (const dangling of danglingIn(text)) replace(dangling, trusted(linkHTML(dangling.innerHTML)));
}

/** Looks up what leads nowhere when the documents may not have been read yet, or there are new ones. */
export async function linkAgain(text: Element): Promise<void> {
  if (danglingIn(text).length === 0) return;
  await readTree().catch(() => {});
  link(text);
}

function inline(text: string, inCell = false): Markup {
  // Code stands aside while the rest is marked.
  const code: string[] = [];
  const rest = esc(text).replace(/`([^`]+)`/g, (_, words) => `<code ${code.push(words) - 1}>`);
  const marked = withBold(inCell ? withLines(rest) : rest)
    .replace(LINK, (_, name: string) => linkHTML(name))
    .replace(/<code (\d+)>/g, (_, place) => `<code>${code[place]}</code>`);
  // Escaped first; the tags since then are ours.
  return trusted(marked);
}

export function mdToHTML(source: string | null | undefined): Markup {
  const lines = (source ?? "").split("\n").map((line) => line.trimEnd());
  const written: Markup[] = [];
  let paragraph: Markup[] = [];
  let list: Markup[] | null = null;

  const endParagraph = () => {
    if (paragraph.length === 0) return;
    const lines = paragraph.flatMap((line, i) => (i > 0 ? [" ", line] : [line]));
    (list ?? written).push(html`<p>${lines}</p>`);
    paragraph = [];
  };
  const endBoth = () => {
    endParagraph();
    if (list) written.push(html`<ul>${list}</ul>`);
    list = null;
  };
  const block = (markup: Markup) => {
    endBoth();
    written.push(markup);
  };

  for (let i = 0; i < lines.length; i++) {
    const line = lines[i]!;
    const text = line.trim();
    const heading = /^(#{1,3})\s(.*)$/s.exec(line);
    const table = tableAt(lines, i, inline);
    if (text === "") endBoth();
    else if (table) {
      block(table.markup);
      i = table.end;
    } else if (heading) {
      const inside = inline(heading[2]!);
      const level = heading[1]!.length;
      block(
        level === 1
          ? html`<h1>${inside}</h1>`
          : level === 2
            ? html`<h2>${inside}</h2>`
            : html`<h3>${inside}</h3>`,
      );
    } else if (line.startsWith(">"))
      block(html`<blockquote>${inline(line.replace(/^>\s?/, ""))}</blockquote>`);
    else if (/^[-*]{3,}$/.test(text)) block(html`<hr>`);
    else if (/^[-*]\s/.test(text)) {
      endParagraph();
      list ??= [];
      list.push(html`<li>${inline(text.slice(2))}</li>`);
    } else paragraph.push(inline(text));
  }
  endBoth();
  return written.length > 0 ? html`${written}` : html`<p class="muted">${t("（空文件）")}</p>`;
}

/** Opens a document here; with a key held down the browser does what it does with any link. */
function wikiFollow(path: string, event: MouseEvent): boolean {
  if (event.ctrlKey || event.metaKey || event.shiftKey) return true;
  navigateToWiki(path);
  return false;
}

let open: (path: string) => unknown = () => {};
/** The reader of the layout on screen, for a document whose address is open already. */
export function openWith(reader: (path: string) => unknown): void {
  open = reader;
}

export function navigateToWiki(path: string): void {
  const address = wikiAddress(path);
  if (location.hash === address) open(path);
  else location.hash = address;
}

export const on = expose({ wikiFollow });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
