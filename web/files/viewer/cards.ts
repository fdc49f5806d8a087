// What stands in the viewer when a file can't be shown there, or not all of it: always with its download.

import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { fileDownload, fileTypeIcon } from "../names";
import { viewer } from "./state";

/** The file's name and its download, and in red why it isn't shown. `more` stands beside the download. */
export const fileCard = (name: string, why = "", more?: Markup): Markup =>
  html`<div class="fv-card">${fileTypeIcon(name)}<b data-no-i18n>${name}</b>${why && html`<p class="err">${why}</p>`}<div class="btns">${more}${downloadButton("btn")}</div></div>`;

/** The line where something was left out. */
export const cutLine = (what: Markup): Markup =>
  html`<div class="fv-cut"><span>${what}</span>${downloadButton("btn ghost small")}</div>`;

const downloadButton = (cls: string) =>
  html`<button type="button" class="${cls}" onclick="${on.fileViewerDownload()}">${icon("download")}下载</button>`;

function fileViewerDownload(): void {
  if (viewer.file) fileDownload(viewer.file.url, viewer.file.name);
}

export const on = expose({ fileViewerDownload });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
