// Presentations: a plain card for each slide with its title, texts, tables and pictures, in the order of the slides. The
// layout isn't reproduced. What a slide holds is read from the XML inside the file.

import type Zip from "jszip";
import { draw, html, type Markup, nothing } from "../core/markup";
import { pathFrom } from "./addresses";
import { cutLine } from "./cards";
import { byExtension, fvExt } from "./names";
import { readOffice } from "./office";
import type { FvState } from "./state";
import { reader } from "./vendor";

const FV_PPT_MAX_SLIDES = 300;
/**
 * Levels count from 0, so a slide's text has at most five depths; whatever is deeper is indented
 * like level 4.
 */
const DEEPEST_LEVEL = 4;
/**
 * A picture whose extension isn't listed gets no type in `pictureHTML`, which then leaves it out
 * without unpacking it.
 */
const PICTURES = byExtension({
  "image/png": "png",
  "image/jpeg": "jpg jpeg",
  "image/gif": "gif",
  "image/bmp": "bmp",
  "image/webp": "webp",
  "image/svg+xml": "svg",
});

const RELATIONSHIPS = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";

/** What reading a slide needs: the file's parts, and which of them the slide refers to by which name. */
interface Slide {
  readonly file: FvState;
  readonly parts: Zip;
  /**
   * Holds for this one slide only: another slide may use the same name, such as `rId2`, for a
   * different part.
   */
  readonly targets: ReadonlyMap<string, string>;
}

export async function showSlides(file: FvState, body: HTMLElement): Promise<void> {
  const [{ loadAsync }, bytes] = await file.until(Promise.all([reader("JSZip"), readOffice(file, body)]));
  if (!bytes) return;
  const parts = await file.until(loadAsync(bytes));
  const presentation = await xmlOf(parts, "ppt/presentation.xml");
  if (!presentation) throw new Error("no presentation");
  const targets = await targetsOf(parts, "ppt/presentation.xml");
  // The presentation's own list gives the order, since the numbers in the parts' names needn't
  // follow it: `slide3.xml` may well come first. Entries without a known target drop out here and
  // aren't counted in the total.
  const paths = within(presentation, "sldId")
    .map((slide) => targets.get(reference(slide, "id")))
    .filter((path) => path !== undefined);

  const cards: Markup[] = [];
  for (const [i, path] of paths.slice(0, FV_PPT_MAX_SLIDES).entries()) {
    const slide = await file.until(xmlOf(parts, path));
    // A slide that is missing leaves the numbers of the others alone.
    if (!slide) continue;
    // A slide without a shape tree still gets its card, with nothing but the number.
    const tree = within(slide, "spTree")[0];
    const content = tree && (await contentOf(tree, { file, parts, targets: await targetsOf(parts, path) }));
    cards.push(html`<section class="fv-slide"><small>${i + 1} / ${paths.length}</small>${content}</section>`);
  }
  // Reading relationships and pictures above isn't wrapped in `until`, so the file may have ended
  // meanwhile. Without this, its slides would be drawn over whatever the body shows by then.
  file.ended.throwIfAborted();
  const none = cards.length === 0 && html`<p class="fv-none">没有幻灯片</p>`;
  const more = paths.length > FV_PPT_MAX_SLIDES && cutLine(html`只显示前 ${FV_PPT_MAX_SLIDES} 页`);
  draw(body, html`<div class="fv-slides">${cards}${none}${more}</div>`);
}

/**
 * Groups are walked by calling this again, so their shapes land where the group stands. Pictures
 * unpack at the same time, yet `Promise.all` keeps the order of the shapes. Other kinds, such as
 * connecting lines, give nothing.
 */
async function contentOf(tree: Element, slide: Slide): Promise<Markup> {
  const shapes = [...tree.children].map((shape) => {
    if (shape.localName === "grpSp") return contentOf(shape, slide);
    if (shape.localName === "sp") return textHTML(shape);
    if (shape.localName === "pic") return pictureHTML(shape, slide);
    return shape.localName === "graphicFrame" ? tableHTML(shape) : nothing;
  });
  return html`${await Promise.all(shapes)}`;
}

function textHTML(shape: Element): Markup {
  const paragraphs = children(children(shape, "txBody")[0], "p")
    .map((paragraph) => ({ text: textOf(paragraph), level: levelOf(paragraph) }))
    .filter(({ text }) => text.trim() !== "");
  if (paragraphs.length === 0) return nothing;
  // Matches `title` and `ctrTitle` but not `subTitle`, which stays body text, as does a shape
  // without a placeholder type.
  if (/^(?:ctrT|t)itle$/.test(within(shape, "ph")[0]?.getAttribute("type") ?? "")) {
    return html`<h2 class="fv-slide-t" data-no-i18n>${paragraphs.map(({ text }) => text).join("\n")}</h2>`;
  }
  return html`<div class="fv-slide-b" data-no-i18n>${paragraphs.map(
    ({ text, level }) => html`<p style="--level:${level}">${text}</p>`,
  )}</div>`;
}

/**
 * A missing `lvl` becomes NaN or 0 and ends as 0; a `lvl` of 7 ends as 4.
 */
const levelOf = (paragraph: Element): number =>
  Math.min(DEEPEST_LEVEL, Number(children(paragraph, "pPr")[0]?.getAttribute("lvl")) || 0);

/**
 * Goes from the name in `blip` to a path by way of `targets`, then by its extension to a type. A
 * picture that is only linked has no target here, so nothing is shown for it.
 */
async function pictureHTML(shape: Element, { file, parts, targets }: Slide): Promise<Markup> {
  const blip = within(shape, "blip")[0];
  const path = targets.get(blip ? reference(blip, "embed") : "") ?? "";
  const type = PICTURES.get(fvExt(path));
  const bytes = type && (await parts.file(path)?.async("arraybuffer"));
  return bytes ? html`<img src="${file.addressOf(bytes, type)}" alt="">` : nothing;
}

/**
 * Charts and diagrams come in the same kind of frame; having no `tbl`, they are left out.
 */
function tableHTML(shape: Element): Markup {
  const table = within(shape, "tbl")[0];
  if (!table) return nothing;
  const cellHTML = (cell: Element) => html`<td>${within(cell, "p").map(textOf).join("\n")}</td>`;
  return html`<div class="fv-slide-tbl" data-no-i18n><table class="fv-table">${children(table, "tr").map(
    (row) => html`<tr>${children(row, "tc").map(cellHTML)}</tr>`,
  )}</table></div>`;
}

/** Names in these files carry prefixes that every program chooses for itself. */
const children = (parent: Element | undefined, name: string): Element[] =>
  [...(parent?.children ?? [])].filter(({ localName }) => localName === name);
/**
 * Finds elements at any depth, in document order, whereas `children` looks only one level down.
 */
const within = (tree: Element | Document, name: string): Element[] => [
  ...tree.getElementsByTagNameNS("*", name),
];
/**
 * The namespace matters: a `sldId` also has a plain `id`, such as 256, beside the `r:id` that
 * names its part.
 */
const reference = (element: Element, name: string): string =>
  element.getAttributeNS(RELATIONSHIPS, name) ?? "";

function textOf(paragraph: Element): string {
  const runs = within(paragraph, "*").filter(({ localName }) => localName === "t" || localName === "br");
  return runs.map((run) => (run.localName === "br" ? "\n" : run.textContent)).join("");
}

/** One part of the file; nothing when it is missing or broken. */
async function xmlOf(parts: Zip, path: string): Promise<Document | null> {
  const text = await parts.file(path)?.async("text");
  if (text === undefined) return null;
  const xml = new DOMParser().parseFromString(text, "application/xml");
  // The parser doesn't throw on broken XML but returns a document with a `parsererror` in it.
  return within(xml, "parsererror").length > 0 ? null : xml;
}

/** The parts that another one refers to, by the names it uses for them. What lies outside the file is never fetched. */
async function targetsOf(parts: Zip, path: string): Promise<Map<string, string>> {
  // For `ppt/slides/slide1.xml` the folder is `ppt/slides/`, and the relationships are read from
  // `ppt/slides/_rels/slide1.xml.rels`. Without that part the map is empty, and every lookup in it
  // finds nothing.
  const [, folder = "", name = ""] = /^(.*?)([^/]*)$/s.exec(path)!;
  const relations = await xmlOf(parts, `${folder}_rels/${name}.rels`);
  const inside = relations
    ? within(relations, "Relationship").filter(
        (relation) => relation.getAttribute("TargetMode") !== "External",
      )
    : [];
  return new Map(
    inside.map((relation) => [
      relation.getAttribute("Id") ?? "",
      pathFrom(folder, relation.getAttribute("Target") ?? ""),
    ]),
  );
}
