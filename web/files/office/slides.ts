// Presentations: a plain card for each slide with its title, texts, tables and pictures, in the order of the slides. The
// layout isn't reproduced. What a slide holds is read from the XML inside the file.

import type Zip from "jszip";
import { draw, html, type Markup, nothing, trusted } from "../../core/markup";
import { cutLine } from "../viewer/cards";
import type { FvState } from "../viewer/state";
import { reader } from "../viewer/vendor";
import { raised, signs } from "../word/signs";
import { readOffice } from "./office";
import { children, pictureType, reference, targetsOf, within, xmlOf } from "./parts";

/**
 * Slides past this number are neither parsed nor drawn, but the total on each card still counts
 * them.
 */
const FV_PPT_MAX_SLIDES = 300;
/**
 * Levels run from 0 to 4; whatever is nested deeper is indented like 4.
 */
const DEEPEST_LEVEL = 4;

/** What reading a slide needs: the file's parts, and which of them the slide refers to by which name. */
interface Slide {
  /**
   * Hands out addresses for picture bytes.
   */
  readonly file: FvState;
  readonly parts: Zip;
  /**
   * Belongs to one slide alone: the same name, such as rId2, can mean another part in the next
   * slide.
   */
  readonly targets: ReadonlyMap<string, string>;
}

export async function showSlides(file: FvState, body: HTMLElement): Promise<void> {
  // When the file is too large, readOffice has already drawn a card into the body, so the return
  // below leaves that in place.
  const [{ loadAsync }, bytes] = await file.until(Promise.all([reader("JSZip"), readOffice(file, body)]));
  if (!bytes) return;
  const parts = await file.until(loadAsync(bytes));
  const presentation = await xmlOf(parts, "ppt/presentation.xml");
  if (!presentation) throw new Error("no presentation");
  const targets = await targetsOf(parts, "ppt/presentation.xml");
  // The order of these entries is the order of the slides, whatever numbers their file names have.
  // An entry without a target is dropped before counting, so it isn't in the total either.
  const paths = within(presentation, "sldId")
    .map((slide) => targets.get(reference(slide, "id")))
    .filter((path) => path !== undefined);

  const cards: Markup[] = [];
  for (const [i, path] of paths.slice(0, FV_PPT_MAX_SLIDES).entries()) {
    const slide = await file.until(xmlOf(parts, path));
    // A slide that is missing leaves the numbers of the others alone.
    if (!slide) continue;
    const tree = within(slide, "spTree")[0];
    const content = tree && (await contentOf(tree, { file, parts, targets: await targetsOf(parts, path) }));
    cards.push(html`<section class="fv-slide"><small>${i + 1} / ${paths.length}</small>${content}</section>`);
  }
  // The reading inside contentOf and targetsOf doesn't go through file.until, so a viewer that
  // ended meanwhile is noticed here, before the body is drawn over.
  file.ended.throwIfAborted();
  const none = cards.length === 0 && html`<p class="fv-none">没有幻灯片</p>`;
  const more = paths.length > FV_PPT_MAX_SLIDES && cutLine(html`只显示前 ${FV_PPT_MAX_SLIDES} 页`);
  draw(body, html`<div class="fv-slides">${cards}${none}${more}</div>`);
}

async function contentOf(tree: Element, slide: Slide): Promise<Markup> {
  // The title is read first, also where it was drawn last.
  const titleFirst = (a: Element, b: Element) => Number(isTitle(b)) - Number(isTitle(a));
  // The sort is stable and works on a copy: all but the title keep their order, and a title inside
  // a group comes first only within that group. Some branches give markup and others promises;
  // Promise.all below takes both and keeps their order.
  const shapes = [...tree.children].sort(titleFirst).map((shape) => {
    if (shape.localName === "grpSp") return contentOf(shape, slide);
    if (shape.localName === "sp") return textHTML(shape);
    if (shape.localName === "pic") return pictureHTML(shape, slide);
    // Newer forms, such as formulas, with an older one behind them that may be empty.
    if (shape.localName === "AlternateContent") return contentOf(shape.firstElementChild!, slide);
    return shape.localName === "graphicFrame" ? frameHTML(shape, slide) : nothing;
  });
  return html`${await Promise.all(shapes)}`;
}

/**
 * The pattern is anchored, so "title" and "ctrTitle" count while "subTitle" stays ordinary text.
 */
const isTitle = (shape: Element): boolean =>
  shape.localName === "sp" && /^(?:ctrT|t)itle$/.test(within(shape, "ph")[0]?.getAttribute("type") ?? "");

function textHTML(shape: Element): Markup {
  // A shape without a txBody gives an empty list here, and so draws nothing.
  const paragraphs = children(children(shape, "txBody")[0], "p")
    .map((paragraph) => ({ words: textOf(paragraph), level: levelOf(paragraph) }))
    .filter(({ words }) => words.text.trim() !== "");
  if (paragraphs.length === 0) return nothing;
  if (isTitle(shape)) {
    return html`<h2 class="fv-slide-t" data-no-i18n>${lines(paragraphs.map(({ words }) => words))}</h2>`;
  }
  return html`<div class="fv-slide-b" data-no-i18n>${paragraphs.map(
    ({ words, level }) => html`<p style="--level:${level}">${words}</p>`,
  )}</div>`;
}

/** Joined markup is markup still. */
const lines = (paragraphs: readonly Markup[]): Markup => trusted(paragraphs.join("\n"));

/**
 * A missing lvl becomes NaN and then 0; "7" becomes 4.
 */
const levelOf = (paragraph: Element): number =>
  Math.min(DEEPEST_LEVEL, Number(children(paragraph, "pPr")[0]?.getAttribute("lvl")) || 0);

async function pictureHTML(shape: Element, { file, parts, targets }: Slide): Promise<Markup> {
  const path = targets.get(reference(within(shape, "blip")[0], "embed")) ?? "";
  // The type comes from the extension. Without a path, or with a format that isn't in the table of
  // pictures, it is undefined; the bytes are then not read and a note takes the picture's place.
  const type = pictureType(path);
  const bytes = type && (await parts.file(path)?.async("arraybuffer"));
  const picture = bytes && html`<img src="${file.addressOf(bytes, type)}" alt="">`;
  // A film keeps its still picture, if there is one, and gets the note as well.
  const isFilm = within(shape, "videoFile").length > 0;
  return html`${picture}${isFilm ? cutLine(html`这里有视频`) : !picture && cutLine(html`这里有图片`)}`;
}

/** A table, a diagram, or a chart that nobody draws here. */
async function frameHTML(shape: Element, slide: Slide): Promise<Markup> {
  const { parts, targets } = slide;
  const [table, picture] = [within(shape, "tbl")[0], within(shape, "pic")[0]];
  if (table) return tableHTML(table);
  if (picture) return pictureHTML(picture, slide);
  // Only a diagram has relIds, whose "dm" names the part with its texts. For a chart nothing is
  // found, so it ends at the note below.
  const diagram = await xmlOf(parts, targets.get(reference(within(shape, "relIds")[0], "dm")) ?? "");
  const words = diagram
    ? within(diagram, "p")
        .map(textOf)
        .filter(({ text }) => text)
    : [];
  if (words.length === 0) return cutLine(html`这里有图表`);
  return html`<div class="fv-slide-b" data-no-i18n>${words.map((word) => html`<p>${word}</p>`)}</div>`;
}

function tableHTML(table: Element): Markup {
  // Each cell stands for itself; merged ones aren't joined.
  const cellHTML = (cell: Element) => html`<td>${lines(within(cell, "p").map(textOf))}</td>`;
  return html`<div class="fv-slide-tbl" data-no-i18n><table class="fv-table">${children(table, "tr").map(
    (row) => html`<tr>${children(row, "tc").map(cellHTML)}</tr>`,
  )}</table></div>`;
}

function textOf(paragraph: Element): Markup {
  // Names without a prefix match in any namespace, so this finds the texts of formulas too, in
  // document order.
  const runs = paragraph.querySelectorAll("r > t, fld > t, br, oMath");
  const parts = Array.from(runs, (run) => {
    if (run.localName === "br") return "\n";
    if (run.localName === "oMath") return formulaOf(run);
    // formulaOf has already taken the text inside a formula; without this check it would appear
    // twice.
    return run.closest("oMath") ? "" : wordsOf(run);
  });
  return html`${parts}`;
}

const PARTS: Readonly<Record<string, string>> = { num: "", den: "/", sub: "_", sup: "^" };

/** A formula in one line, such as x^2/(a+b). */
function formulaOf(part: Element): string {
  if (part.localName === "t") return part.textContent;
  // The sign of a sum or an integral stands in an attribute, not in a text. Where none is given,
  // it is an integral.
  if (part.localName === "naryPr")
    return within(part, "chr")[0]?.getAttributeNS(part.namespaceURI, "val") ?? "∫";
  const text = Array.from(part.children, formulaOf).join("");
  if (part.localName === "d") return `(${text})`;
  if (part.localName === "deg") return raised(text);
  // "e" is also the base of a power, where it gets no sign; only directly under a root does it get
  // one.
  const sign =
    part.parentElement?.localName === "rad" && part.localName === "e" ? "√" : PARTS[part.localName];
  // Longer parts get brackets to keep the line unambiguous: a denominator "a+b" becomes "/(a+b)",
  // an exponent "2" just "^2". An empty part leaves no lone sign behind.
  return sign === undefined || !text ? text : sign + (text.length > 1 ? `(${text})` : text);
}

/** Arrows are often letters of another font that only signs are taken from. */
function wordsOf({ previousElementSibling: look, textContent }: Element): Markup {
  // The element before the text holds the look of its run, if there is one.
  const font = look && within(look, "sym")[0]?.getAttribute("typeface");
  // Plain ASCII from blank to tilde stays as it is; only other characters are looked up in the
  // sign font.
  const words = font ? textContent.replace(/[^ -~]/g, (sign) => signs(font, sign)) : textContent;
  // Above 0 is raised and below 0 lowered: "30000" gives sup, "-25000" gives sub. Without the
  // attribute it is 0, plain text.
  const height = Number.parseFloat(look?.getAttribute("baseline") ?? "0");
  if (height > 0) return html`<sup>${words}</sup>`;
  return height < 0 ? html`<sub>${words}</sub>` : html`${words}`;
}
