// Word documents, page by page. The library draws what the document says, styles included, so it draws them into a tree
// of their own: there they can't change the look of the panel. Nothing in a document runs.

import { draw, html } from "../core/markup";
import { decoded } from "./names";
import { readOffice } from "./office";
import type { FvState } from "./state";
import { reader } from "./vendor";
import pages from "./word-pages.css" with { type: "text" };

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
  if (bytes) await drawWord(file, body, bytes);
}

export async function drawWord(file: FvState, body: HTMLElement, bytes: ArrayBuffer): Promise<void> {
  const { renderAsync } = await file.until(reader("docx"));
  const drawing = document.createElement("div");
  await file.until(renderAsync(bytes, drawing, undefined, OPTIONS));
  disarm(drawing);

  draw(body, html`<div class="fv-docx"></div>`);
  const tree = body.firstElementChild!.attachShadow({ mode: "open" });
  const look = document.createElement("style");
  look.textContent = pages;
  tree.append(...drawing.childNodes, look);
  tree.addEventListener("click", jump);
  fitPages(tree, body);
}

/** Takes out whatever could run, and every link that leads neither to the web, to a mail nor to a place inside. */
function disarm(drawing: Element): void {
  for (const part of drawing.querySelectorAll("*")) {
    if (part.matches("script, iframe, object, embed")) part.remove();
    for (const { name } of [...part.attributes]) if (/^on/i.test(name)) part.removeAttribute(name);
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

/** A place inside the document isn't an address of the panel. */
function jump(event: Event): void {
  const link = (event.target as Element).closest('a[href^="#"]');
  if (!link) return;
  event.preventDefault();
  const place = decoded(link.getAttribute("href")!.slice(1));
  (event.currentTarget as ShadowRoot).getElementById(place)?.scrollIntoView();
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
