// The file viewer: one layer over the panel in which every file opens, on the desktop and the phone. It loads with the
// first file.
//
// Each kind of file draws itself into the viewer's body (render.ts) and gives back what it holds when its FvState ends.

import { callUp, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { isPhonePage } from "../../core/layout";
import { addSheet } from "../../core/look/sheets";
import { draw, element, html, type Markup } from "../../core/markup";
import { cross } from "../../core/page-parts/buttons";
import { type Layer, openLayer } from "../../core/surfaces/layers";
import { mdShareAvailable } from "../can-share";
import { fileNameHTML, fileNameOf, fileTypeIcon } from "../names";
import { on as cards } from "./cards";
import { wireGestures } from "./gestures";
import { canZoom } from "./kinds";
import { toggleMax } from "./maximise";
import { fullScreen } from "./player";
import { render } from "./render";
import { FvState, fvBody, type Gallery, viewer } from "./state";
import sheet from "./viewer.css" with { type: "text" };
import { fileViewerZoom, fileViewerZoomReset, zoomBar } from "./zoom";

addSheet("viewer", sheet);

/**
 * Set while the viewer is on the page. It outlives a change of file, because openFile draws the
 * next file into the same overlay.
 */
let layer: Layer | undefined;

/** Shows a file, in place of the one that is open. */
export function openFile(url: string, name?: string, gallery?: Gallery): void {
  if (!url) return;
  // A gallery of one picture is dropped, so neither the counter nor the step buttons are drawn for
  // it.
  const several = gallery && gallery.items.length > 1 ? gallery : undefined;
  const file = new FvState(url, name || fileNameOf(url), several);
  // Aborts the old file's requests and runs its releases before the new file takes its place.
  viewer.file?.end();
  viewer.file = file;

  const overlay = document.getElementById("fv") ?? openOverlay();
  // Read before drawing, because the focused button goes away with the old markup.
  const pressed = document.activeElement?.id;
  // Assigning the whole class name also removes the class of the previous file's kind.
  overlay.className = `fv show fv-k-${file.kind}`;
  overlay.setAttribute("aria-label", file.name);
  draw(overlay, viewerHTML(file));
  const body = fvBody()!;
  // Whoever pages through pictures with a button keeps it.
  const steps = [...overlay.querySelectorAll<HTMLElement>(".fv-step:enabled")];
  // A step button that has become disabled isn't among the steps: after paging to the last picture
  // with "fv-next", the focus goes to the body instead.
  (steps.find(({ id }) => id === pressed) ?? body).focus({ preventScroll: true });
  if (file.kind === "image" || file.kind === "svg") wireGestures(file, body);
  render(file, body);
}

function openOverlay(): HTMLElement {
  const overlay = element(html`<div id="fv"></div>`);
  document.body.append(overlay);
  layer = openLayer({
    element: overlay,
    close: closeFileViewer,
    history: true,
    mark: "fileViewer",
    keys: pressKey,
  });
  return overlay;
}

/**
 * Ends the file first, then clears it, so that paging and zooming find nothing to act on. With
 * nothing open, each step does nothing.
 */
function closeFileViewer(): void {
  viewer.file?.end();
  viewer.file = null;
  document.getElementById("fv")?.remove();
  layer?.close();
  layer = undefined;
}

function viewerHTML({ name, kind, gallery }: FvState): Markup {
  const video = kind === "video";
  const onPhone = isPhonePage();
  // A video's button asks for full screen, other files' for a larger viewer. On a phone only
  // videos get the button.
  const size = video ? "全屏" : "最大化";
  const canShare = kind === "md" && mdShareAvailable();
  return html`<div class="fv-box"><div class="fv-head">${fileTypeIcon(name)}<b id="fv-title">${fileNameHTML(name)}</b>
    ${gallery && html`<small>${gallery.index + 1} / ${gallery.items.length}</small>`}
    <div class="fv-acts">${canShare && html`<button type="button" class="fv-act" id="fv-share" disabled onclick="${callUp("fileViewerShare")}">${icon("share")}<span>分享长图</span></button>`}
    ${
      (video || !onPhone) &&
      html`<button type="button" class="fv-act fv-size" title="${size}" aria-label="${size}" onclick="${on.fileViewerMax()}">${icon("expand")}<span>${size}</span></button>`
    }
    <button type="button" class="fv-act fv-dl" title="下载" onclick="${cards.fileViewerDownload()}">${icon("download")}<span>下载</span></button>
    ${cross(on.closeFileViewer())}</div></div>
    <div class="fv-body" tabindex="0" role="region" aria-label="${name}"><div class="spin">载入中…</div></div>
    ${gallery && stepsHTML(gallery)}${canZoom(kind) && zoomBar()}</div>`;
}

/**
 * Past either end there is no item, so that button is disabled: at index 0 of three pictures
 * `items[-1]` is undefined, at index 2 `items[3]` is. The ids let openFile give the focus back.
 */
function stepsHTML({ index, items }: Gallery): Markup {
  const step = (by: number, id: string, name: string) =>
    html`<button type="button" class="fv-step" id="${id}" title="${name}" aria-label="${name}" onclick="${on.fileViewerGo(by)}"${!items[index + by] && html` disabled`}>${icon("back")}</button>`;
  return html`${step(-1, "fv-prev", "上一张")}${step(1, "fv-next", "下一张")}`;
}

/** The next picture of the message, or the one before. */
function fileViewerGo(by: number): void {
  // The arrow keys come here unchecked, so a missing gallery or neighbour must do nothing. From
  // index 1, a step of 1 opens `items[2]` with a copy of the gallery at index 2.
  const gallery = viewer.file?.gallery;
  const next = gallery?.items[gallery.index + by];
  if (gallery && next) openFile(next.url, next.name, { ...gallery, index: gallery.index + by });
}

/**
 * Enlarges the viewer when there is no player, or when fullScreen returns a falsy value for it.
 */
function fileViewerMax(): void {
  const player = document.querySelector<HTMLElement>("#fv .fv-qt");
  if (!player || !fullScreen(player)) toggleMax();
}

function pressKey(event: KeyboardEvent): void {
  // There is a file whenever this runs: openFile sets it before the layer opens, and closing the
  // viewer closes the layer too.
  const file = viewer.file!;
  const { key } = event;
  if ((event.ctrlKey || event.metaKey) && canZoom(file.kind) && /^[-_=+0]$/.test(key)) {
    // The browser would zoom the whole panel.
    event.preventDefault();
    // Not `fileViewerZoom(0)`, which at 100 % would zoom in instead of staying there.
    if (key === "0") fileViewerZoomReset();
    else fileViewerZoom(/[=+]/.test(key) ? 1 : -1);
  } else if (key === "ArrowLeft" || key === "ArrowRight") {
    fileViewerGo(key === "ArrowLeft" ? -1 : 1);
  }
}

export const on = expose({ openFile, closeFileViewer, fileViewerGo, fileViewerMax });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
