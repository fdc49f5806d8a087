// Shows a file the way its kind asks for. Nothing that a file says can run: text is escaped, drawings are shown as
// pictures, pages stand in a frame that may do nothing.

import { type Exposed, expose } from "../../core/by-name";
import { takeLine } from "../../core/line";
import { draw, html } from "../../core/markup";
import { pressable } from "../../core/page-parts/buttons";
import { markdownHTML } from "../markdown";
import { fvExt } from "../names";
import { showSheets } from "../office/sheets";
import { showSlides } from "../office/slides";
import { showOldWord } from "../word/old-word";
import { showWord } from "../word/word";
import { fileCard } from "./cards";
import { csvHTML } from "./csv";
import type { FileKind } from "./kinds";
import { showMedia } from "./media";
import { pageHTML } from "./page-frame";
import { showPdf } from "./pdf";
import { showPicture } from "./picture";
import { type FvState, fvBody, viewer } from "./state";
import { longTextHTML, preHTML, readText } from "./text";

type Show = (file: FvState, body: HTMLElement) => void | Promise<void>;

const SHOW: Record<FileKind, Show> = {
  other: ({ name }, body) => draw(body, fileCard(name)),
  image: (file, body) => showPicture(file, body, file.url, () => fail(file, body)),
  pdf: showPdf,
  video: (file, body) => showMedia(file, body, () => fail(file, body)),
  audio: (file, body) => showMedia(file, body, () => fail(file, body)),
  docx: showWord,
  doc: showOldWord,
  sheet: showSheets,
  pptx: showSlides,
  svg: whenRead((text, file, body) =>
    showPicture(file, body, file.addressOf(text, "image/svg+xml"), () => fail(file, body)),
  ),
  md: whenRead((text, file, body) => {
    file.text = text;
    document.getElementById("fv-share")?.removeAttribute("disabled");
    draw(body, html`<div class="md fv-md file-prev-md" data-no-i18n>${markdownHTML(text, file.url)}</div>`);
  }),
  html: whenRead((text, _file, body) => draw(body, pageHTML(text))),
  json: whenRead((text, _file, body) => draw(body, preHTML(tidied(text)))),
  csv: whenRead((text, { name }, body) => draw(body, csvHTML(text, fvExt(name) === "tsv" ? "\t" : ","))),
  text: whenRead((text, _file, body) => draw(body, preHTML(text))),
};

export async function render(file: FvState, body: HTMLElement): Promise<void> {
  let leaveLine = () => {};
  try {
    const shown = SHOW[file.kind](file, body);
    // Not before: a picture goes on with what has come of it for its conversation.
    leaveLine = takeLine();
    file.onEnd(leaveLine);
    await shown;
  } catch (failure) {
    // The readers say so in words of their own.
    if (!/password/i.test(String(failure))) fail(file, body);
    else if (!file.ended.aborted) draw(body, fileCard(file.name, "有密码，下载后打开"));
  } finally {
    leaveLine();
  }
}

function fail(file: FvState, body: HTMLElement): void {
  // It is read again by itself when the line is back (redraw.ts).
  const again = pressable(on.fileViewerAgain(), "btn ghost again", "重试");
  if (!file.ended.aborted) draw(body, fileCard(file.name, "打不开", again));
}

async function fileViewerAgain(): Promise<void> {
  const { file } = viewer;
  const body = fvBody();
  if (!file || !body) return;
  draw(body, html`<div class="spin">载入中…</div>`);
  await render(file, body);
}

/** A text that is too long to be shown whole is shown as text, whatever its kind. */
function whenRead(show: (text: string, file: FvState, body: HTMLElement) => void): Show {
  return async (file, body) => {
    const text = await readText(file);
    if (typeof text === "string") show(text, file, body);
    else draw(body, longTextHTML(text));
  };
}

/** Where the browser can, numbers stay as they are written: long ones would lose their last digits. */
const asWritten = (_key: string, value: unknown, context?: { source?: string }) =>
  typeof value === "number" && context?.source && "rawJSON" in JSON
    ? (JSON as unknown as { rawJSON(text: string): unknown }).rawJSON(context.source)
    : value;

function tidied(json: string): string {
  try {
    return JSON.stringify(JSON.parse(json, asWritten), null, 2);
  } catch {
    return json;
  }
}

const on = expose({ fileViewerAgain });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
