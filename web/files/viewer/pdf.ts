// PDF files, page by page. Every page has its place and size from the start, but a picture only while it is near: a
// document of 500 pages then costs no more than a short one.

import type { PDFPageProxy, RenderTask } from "pdfjs-dist";
import { draw, html } from "../../core/markup";
import { unprinted } from "./page-frame";
import type { FvState } from "./state";
import { PDF_FOLDER, pdfLibrary } from "./vendor";

const MARGIN = 16;
const NARROWEST = 200;
/** At the width of a large monitor only the head of a page would be in sight. One that is as wide as that may fill it. */
const WIDEST = 1200;
/** The width while the viewer has none. */
const UNKNOWN_WIDTH = 360;
const SHARPEST = 3;
/** Some phones draw nothing at all on larger pictures. */
const LARGEST_PIXELS = 16_000_000;

/** Pages that are asked for together: one by one, each would wait for the way to the reader and back. */
const AT_ONCE = 50;

/** Pages are drawn when they come so near, and let go when they are so far away. */
const NEAR = "600px 0px";
const FAR = "3000px 0px";

interface Page {
  readonly content: PDFPageProxy;
  readonly canvas: HTMLCanvasElement;
  /** Its own measures. */
  readonly width: number;
  readonly height: number;
  /** How many pixels a unit of these gets in the picture that is there or on its way; 0 without one. */
  scale: number;
  drawing?: RenderTask;
}

export async function showPdf(file: FvState, body: HTMLElement): Promise<void> {
  const [{ getDocument }, data] = await file.until(Promise.all([pdfLibrary(), file.read()]));
  const opening = getDocument({
    data,
    cMapUrl: `${PDF_FOLDER}cmaps/`,
    cMapPacked: true,
    standardFontDataUrl: `${PDF_FOLDER}standard_fonts/`,
    wasmUrl: `${PDF_FOLDER}wasm/`,
    iccUrl: `${PDF_FOLDER}iccs/`,
    // Fonts and forms may hold programs.
    isEvalSupported: false,
    enableXfa: false,
  });
  file.onEnd(() => opening.destroy());
  const pdf = await file.until(opening.promise);

  draw(body, html`<div class="fv-pages"></div>${unprinted}`);
  const pages = new Pages(file, body);
  const numbers = Array.from({ length: pdf.numPages }, (_, i) => i + 1);
  while (numbers.length > 0) {
    const some = numbers.splice(0, AT_ONCE).map((n) => pdf.getPage(n));
    for (const page of await file.until(Promise.all(some))) pages.add(page);
  }
}

class Pages {
  private readonly pages = new Map<Element, Page>();
  private readonly near = new Set<Page>();
  private readonly comingNear: IntersectionObserver;
  private readonly goingFar: IntersectionObserver;
  /** What a page may be wide at 100 %. */
  private width = 0;
  private isDrawing = false;

  constructor(
    private readonly file: FvState,
    private readonly body: HTMLElement,
  ) {
    this.comingNear = this.observe(NEAR, (page, isNear) => {
      if (isNear) this.near.add(page);
      else this.near.delete(page);
      this.drawNear();
    });
    this.goingFar = this.observe(FAR, (page, isThere) => isThere || letGo(page));
    this.measure();
    const resized = new ResizeObserver(() => {
      if (this.measure()) this.fit();
    });
    resized.observe(body);
    file.zoomTo = (zoom) => {
      file.zoom = zoom;
      this.fit();
    };
    file.onEnd(() => {
      for (const observer of [this.comingNear, this.goingFar, resized]) observer.disconnect();
      for (const page of this.pages.values()) letGo(page);
    });
  }

  private observe(rootMargin: string, tell: (page: Page, isInside: boolean) => void): IntersectionObserver {
    const root = this.body;
    return new IntersectionObserver(
      (entries) => {
        for (const { target, isIntersecting } of entries) tell(this.pages.get(target)!, isIntersecting);
      },
      { root, rootMargin },
    );
  }

  add(content: PDFPageProxy): void {
    const { width, height } = content.getViewport({ scale: 1 });
    const canvas = document.createElement("canvas");
    canvas.className = "fv-page";
    canvas.width = canvas.height = 0;
    const page: Page = { content, canvas, width, height, scale: 0 };
    this.pages.set(canvas, page);
    this.setSize(page);
    this.body.firstElementChild!.append(canvas);
    this.comingNear.observe(canvas);
    this.goingFar.observe(canvas);
  }

  /** Whether the viewer has another width than before. */
  private measure(): boolean {
    const before = this.width;
    this.width = Math.max(NARROWEST, (this.body.clientWidth || UNKNOWN_WIDTH) - MARGIN);
    return this.width !== before;
  }

  private widthOf({ width, height }: Page): number {
    const whole = (this.body.clientHeight * width) / height;
    return Math.min(this.width, Math.max(WIDEST, whole)) * this.file.zoom;
  }

  private setSize(page: Page): void {
    const { canvas, width, height } = page;
    const shown = Math.round(this.widthOf(page));
    canvas.style.width = `${shown}px`;
    canvas.style.height = `${Math.round((shown * height) / width)}px`;
  }

  /** Gives all pages their new size. What is read stays in sight, a little blurred until it is drawn again. */
  private fit(): void {
    const { body } = this;
    const down = body.scrollTop / body.scrollHeight;
    const across = (body.scrollLeft + body.clientWidth / 2) / body.scrollWidth;
    for (const page of this.pages.values()) this.setSize(page);
    body.scrollTo(across * body.scrollWidth - body.clientWidth / 2, down * body.scrollHeight);
    for (const page of this.near) page.drawing?.cancel();
    this.drawNear();
  }

  private scaleFor(page: Page): number {
    const { width, height } = page;
    const sharp = (this.widthOf(page) * Math.min(devicePixelRatio || 1, SHARPEST)) / width;
    return Math.min(sharp, Math.sqrt(LARGEST_PIXELS / (width * height)));
  }

  /** One page after the other: several at once would hold up the scrolling. */
  private async drawNear(): Promise<void> {
    if (this.isDrawing) return;
    this.isDrawing = true;
    const next = () => [...this.near].find((page) => page.scale !== this.scaleFor(page));
    for (let page = next(); page; page = next()) await drawPage(page, this.scaleFor(page));
    this.isDrawing = false;
  }
}

async function drawPage(page: Page, scale: number): Promise<void> {
  const { content, canvas } = page;
  page.scale = scale;
  const viewport = content.getViewport({ scale });
  const picture = document.createElement("canvas");
  picture.width = Math.floor(viewport.width);
  picture.height = Math.floor(viewport.height);
  const drawing = content.render({ canvas: picture, viewport });
  page.drawing = drawing;
  try {
    await drawing.promise;
  } catch {
    // Taken back, or broken: then the page stays white, and the others are all right.
    return;
  }
  canvas.width = picture.width;
  canvas.height = picture.height;
  canvas.getContext("2d")!.drawImage(picture, 0, 0);
  // Some browsers keep the memory of a picture for long after it has gone.
  picture.width = 0;
}

function letGo(page: Page): void {
  if (!page.scale) return;
  page.drawing?.cancel();
  page.scale = 0;
  page.canvas.width = page.canvas.height = 0;
  page.content.cleanup();
}
