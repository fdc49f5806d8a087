// Files named .doc. Many of them are newer documents or web pages under an old name, which their content tells; only
// the format that Word itself used to write can't be shown.

import { draw } from "../../core/markup";
import { readOffice } from "../office/office";
import { isPage, pageHTML } from "../viewer/page-frame";
import type { FvState } from "../viewer/state";
import { textOf } from "../viewer/text";
import { drawWord, showOldFormat } from "./word";

const ZIP = [0x50, 0x4b, 3, 4];
const LOOK_AT = 4096;

export async function showOldWord(file: FvState, body: HTMLElement): Promise<void> {
  const content = await file.until(readOffice(file, body));
  if (!content) return;
  const bytes = new Uint8Array(content);
  if (ZIP.every((byte, i) => bytes[i] === byte)) await drawWord(file, body, content);
  else if (isPage(textOf(bytes.subarray(0, LOOK_AT)))) draw(body, pageHTML(textOf(bytes)));
  else showOldFormat(file, body);
}
