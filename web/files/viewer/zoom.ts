// Looking closer, by the buttons, the keys and a double click. Each kind of file zooms in its own way.

import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { type FvState, viewer } from "./state";

const STEPS = [0.5, 0.75, 1, 1.5, 2, 3];
/** A zoom so close to a step stands on it. */
const ON_STEP = 0.01;

export const zoomBar = (): Markup =>
  html`<div class="fv-zoom">
    <button type="button" class="icon-btn" title="缩小（⌘/Ctrl −）" onclick="${on.fileViewerZoom(-1)}">${icon("minus")}</button>
    <button type="button" class="fv-pct" title="回到原大（⌘/Ctrl 0）" onclick="${on.fileViewerZoomReset()}">100%</button>
    <button type="button" class="icon-btn" title="放大（⌘/Ctrl +）" onclick="${on.fileViewerZoom(1)}">${icon("plus")}</button></div>`;

/** Zooms about a point of the window, or about the middle. */
export function zoomFile(file: FvState, zoom: number, point?: { x: number; y: number }): void {
  file.zoomTo?.(zoom, point);
  const percent = document.querySelector("#fv .fv-pct");
  if (percent) percent.textContent = `${Math.round(file.zoom * 100)}%`;
}

/** One step closer or further away; 0 goes to and fro between 100 % and 200 %, or the width at which a long picture can
 *  be read. */
export function fileViewerZoom(direction: number, point?: MouseEvent): void {
  const file = viewer.file;
  if (!file) return;
  const last = STEPS.at(-1)!;
  const { own, viewer: full } = file.widths?.() ?? { own: 1, viewer: 1 };
  const closer =
    STEPS.find((step) => step > file.zoom + ON_STEP) ?? Math.max(file.zoom, Math.min(file.zoom * 2, own));
  const further = Math.max(file.zoom / 2, STEPS.findLast((step) => step < file.zoom - ON_STEP) ?? STEPS[0]!);
  const legible = Math.min(own, full);
  const toAndFro = file.zoom !== 1 ? 1 : legible > last ? legible : 2;
  zoomFile(file, direction > 0 ? closer : direction < 0 ? further : toAndFro, point);
}

export function fileViewerZoomReset(): void {
  if (viewer.file) zoomFile(viewer.file, 1);
}

export const on = expose({ fileViewerZoom, fileViewerZoomReset });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
