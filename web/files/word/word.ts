// Reads Word documents and shows them page by page: a library does both, once the file is as it needs it (source.ts). It
// draws what the document says, styles included, so that stands in a tree of its own, where it can't change the look of the panel.
// Nothing in a document runs.

import { draw, html, replace } from "../../core/markup";
import { decoded } from "../names";
import { isOldArchive, readOffice } from "../office/office";
import { fileCard } from "../viewer/cards";
import type { FvState } from "../viewer/state";
import { reader } from "../viewer/vendor";
import { signs } from "./signs";
import { GUIDE, readable } from "./source";
import pages from "./word.css" with { type: "text" };

const OPTIONS = {
  className: "docx",
  inWrapper: true,
  ignoreWidth: false,
  ignoreHeight: false,
  breakPages: true,
  ignoreLastRenderedPageBreak: true,
  experimental: false,
  useBase64URL: true,
  renderHeaders: true,
  renderFooters: true,
  renderFootnotes: true,
  renderEndnotes: true,
  // Web pages inside the document, which would run in the panel.
  renderAltChunks: false,
};

export async function showWord(file: FvState, body: HTMLElement): Promise<void> {
  const [, bytes] = await file.until(Promise.all([reader("docx"), readOffice(file, body)]));
  if (bytes && isOldArchive(bytes)) showOldFormat(file, body);
  else if (bytes) await drawWord(file, body, bytes);
}

/** The format that Word itself used to write can't be shown, whatever the file is called. */
export function showOldFormat({ name }: FvState, body: HTMLElement): void {
  const why = "老版 Word（.doc）暂不能预览，下载后用 Word / WPS 打开；另存为 .docx 就能在这里直接看";
  draw(body, fileCard(name, why));
}

export async function drawWord(file: FvState, body: HTMLElement, bytes: ArrayBuffer): Promise<void> {
  const { renderAsync } = await file.until(reader("docx"));
  const drawing = document.createElement("div");
  const render = (source: ArrayBuffer) => renderAsync(source, drawing, undefined, OPTIONS);
  await file.until(
    readable(bytes)
      .then(render)
      .catch(() => render(bytes)),
  );
  // A long address in a table would push the other columns off the paper.
  for (const words of drawing.querySelectorAll<HTMLElement>("td span"))
    if (/[!-~]{30}/.test(words.textContent)) words.style.overflowWrap = "anywhere";
  // Where a section or a heading begins a page, the reader may begin two.
  for (const page of drawing.querySelectorAll(".docx-wrapper > section"))
    if (page.querySelector(":scope > article:empty") && page.parentElement!.childElementCount > 1)
      page.remove();
  disarm(drawing);
  writeSigns(drawing);
  for (const guide of drawing.querySelectorAll(`.docx_${GUIDE}`)) {
    const words = guide.parentElement!;
    const ruby = replace(words, html`<ruby><rt>${guide.textContent}</rt></ruby>`);
    guide.remove();
    ruby.prepend(words);
  }

  draw(body, html`<div class="fv-docx"></div>`);
  const tree = body.firstElementChild!.attachShadow({ mode: "open" });
  const look = document.createElement("style");
  look.textContent = pages;
  tree.append(...drawing.childNodes, look);
  tree.addEventListener("click", jump);
  joinColumns(tree);
  placeShapes(tree);
  fitPages(tree, body);
}

/** Takes out whatever could run or call home, and every link that leads neither to the web, to a mail nor to a place
 *  inside. */
function disarm(drawing: Element): void {
  // Sheets are read only inside a document.
  const aside = document.implementation.createHTMLDocument();
  for (const part of drawing.querySelectorAll<HTMLElement>("*")) {
    if (part.matches("script, iframe, object, embed")) part.remove();
    if (part.matches("style")) {
      const { sheet } = aside.head.appendChild(part.cloneNode(true)) as HTMLStyleElement;
      part.textContent = Array.from(sheet!.cssRules, ({ cssText }) => inside(cssText)).join("\n");
    } else if (/[(\\]/.test(part.getAttribute("style") ?? ""))
      part.style.cssText = inside(part.style.cssText);
    for (const { name } of [...part.attributes]) if (/^on/i.test(name)) part.removeAttribute(name);
    // The colours of shapes stand here as they were written.
    for (const colour of ["fill", "stroke"])
      if (/url\(|\\/i.test(part.getAttribute(colour) ?? "")) part.removeAttribute(colour);
  }
  for (const link of drawing.querySelectorAll("a[href]")) {
    const address = link.getAttribute("href")!.trim();
    if (/^(?:https?|mailto):/i.test(address)) {
      link.setAttribute("target", "_blank");
      link.setAttribute("rel", "noopener noreferrer");
    } else if (!address.startsWith("#")) {
      link.removeAttribute("href");
    }
  }
}

function writeSigns(drawing: Element): void {
  for (const run of drawing.querySelectorAll<HTMLElement>('[style*="font-family"]')) {
    for (const part of run.childNodes)
      if (part instanceof Text) part.data = signs(run.style.fontFamily, part.data);
  }
}

/** A picture on the web would tell whoever wrote the document when it is read. The browser has spelled these rules out;
 *  only in variables it leaves everything as it was written. */
const inside = (rules: string): string =>
  rules
    .replace(/(?:^|[{;])\s*--[^;]*/g, (variable) => variable.replaceAll("\\", ""))
    .replace(/url\((?!\s*["']?data:)[^)]*\)?/gi, "none");

/** A place inside the document isn't an address of the panel. */
function jump(event: Event): void {
  const link = (event.target as Element).closest('a[href^="#"]');
  if (!link) return;
  event.preventDefault();
  const place = decoded(link.getAttribute("href")!.slice(1));
  (event.currentTarget as ShadowRoot).getElementById(place)?.scrollIntoView();
}

/** A page here may be as long as several sheets of paper. Its columns would run down all of them, so it gets only one. */
function joinColumns(tree: ShadowRoot): void {
  const isLong = (page: HTMLElement) =>
    page.offsetHeight > 1.5 * Number.parseFloat(getComputedStyle(page).minHeight);
  for (const page of [...tree.querySelectorAll("section")].filter(isLong))
    for (const text of page.querySelectorAll("article")) text.style.columnCount = "";
}

/** Shapes are placed from where the words on their page begin, and none above the paper. */
function placeShapes(tree: ShadowRoot): void {
  for (const page of tree.querySelectorAll("section")) {
    const shapes = page.querySelectorAll("svg");
    if (shapes.length === 0) continue;
    const paper = getComputedStyle(page);
    for (const side of ["left", "right", "top", "bottom"])
      page.style.setProperty(`--${side}`, paper.getPropertyValue(`padding-${side}`));
    page.style.setProperty("--height", paper.minHeight);
    const sheet = Number.parseFloat(paper.minHeight);
    const onPaper: SVGSVGElement[] = [];
    for (const shape of shapes) {
      const { style, parentElement } = shape;
      const above = page.getBoundingClientRect().top - shape.getBoundingClientRect().top;
      if (style.top) {
        if (!shape.closest("td, footer")) onPaper.push(shape);
        else if (parentElement!.offsetTop > sheet) style.top = "auto";
      } else if (above > 0) style.translate = `0 ${above}px`;
      else makeRoom(shape);
      // Its frame would run through words that need more room here.
      const { bottom, height } = shape.getBoundingClientRect();
      const end =
        [...shape.querySelectorAll("foreignObject span")].at(-1)?.getBoundingClientRect().bottom ?? 0;
      if (end > bottom) style.height = `${height + end - bottom + BESIDE / 3}px`;
    }
    placeOnSheets(onPaper, page, sheet);
  }
}

/** A page here may go on over several sheets of paper. The shapes of a later one keep their distances, and begin beside
 *  their words, but below those of the sheet before. */
function placeOnSheets(shapes: readonly SVGSVGElement[], page: HTMLElement, height: number): void {
  const wordsOf = ({ parentElement }: Element) => parentElement!.offsetTop;
  // Without its edges, and as lines may be closer here.
  const sheetOf = (shape: Element) => Math.max(0, Math.floor(wordsOf(shape) / (0.72 * height) - 0.1));
  const { top } = page.getBoundingClientRect();
  const lines: DOMRect[] = [];
  let end = 0;
  for (const sheet of new Set(shapes.map(sheetOf))) {
    const own = shapes.filter((shape) => sheetOf(shape) === sheet);
    const places = own.map((shape) => shape.getBoundingClientRect());
    // Lines may be wider here, too: this far down, only what would hide words is on a later sheet for certain.
    const hides = places.some((box, i) => own[i]!.textContent && lines.some((line) => meet(box, line)));
    if (hides || wordsOf(own[0]!) > height) {
      const down = Math.max(top + wordsOf(own[0]!), end) - Math.min(...places.map(({ top }) => top));
      for (const { style } of own) style.translate = `0 ${down}px`;
      page.style.minHeight = `${height + down}px`;
    }
    for (const shape of own) {
      end = Math.max(end, shape.getBoundingClientRect().bottom);
      for (const words of shape.querySelectorAll("foreignObject span"))
        lines.push(words.getBoundingClientRect());
    }
  }
}

const meet = (a: DOMRect, b: DOMRect): boolean =>
  a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;

/** Between a text box and the words around it. */
const BESIDE = 12;

/** Words go around a text box, or on below it, if the document says so, and if that leaves it in its place. */
function makeRoom(shape: SVGSVGElement): void {
  const { style } = shape;
  const wrap = style.getPropertyValue("--wrap");
  if (!wrap || wrap === "none") return;
  const place = style.cssText;
  const box = shape.getBoundingClientRect();
  const room = shape.closest("p, section")!.getBoundingClientRect();
  let left = box.left - room.left;
  let right = room.right - box.right;
  style.position = "relative";
  style.left = "0";
  style.float = left < right ? "left" : "right";
  if (wrap !== "topAndBottom") [left, right] = left < right ? [left, BESIDE] : [BESIDE, right];
  const above = style.marginTop || "0px";
  style.margin = `${above} ${right}px ${BESIDE / 3}px ${left}px`;
  style.shapeOutside = `inset(${above} 0 0)`;
  const now = shape.getBoundingClientRect();
  if (Math.hypot(now.left - box.left, now.top - box.top) > 2 * BESIDE) style.cssText = place;
}

const MARGIN = 8;
const SMALLEST = 0.3;

/** Pages are as wide as their paper, and so wider than a phone. */
function fitPages(tree: ShadowRoot, body: HTMLElement): void {
  const wrapper = tree.querySelector<HTMLElement>(".docx-wrapper");
  if (!wrapper) return;
  const widest = Math.max(...[...wrapper.children].map((page) => (page as HTMLElement).offsetWidth));
  const needed = widest + 2 * MARGIN;
  if (needed > body.clientWidth) wrapper.style.zoom = String(Math.max(SMALLEST, body.clientWidth / needed));
}
