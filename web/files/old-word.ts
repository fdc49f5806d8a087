// Files named .doc. Many of them are newer documents or web pages under an old name, which their content tells; only
// the format that Word itself used to write can't be shown.

import { draw } from "../core/markup";
import { fileCard } from "./cards";
import { readOffice } from "./office";
import { pageHTML } from "./page-frame";
import type { FvState } from "./state";
import { drawWord } from "./word";

const ZIP = [0x50, 0x4b, 3, 4];
const LOOK_AT = 4096;

export async function showOldWord(file: FvState, body: HTMLElement): Promise<void> {
  const content = await file.until(readOffice(file, body));
  if (!content) return;
  const bytes = new Uint8Array(content);
  if (ZIP.every((byte, i) => bytes[i] === byte)) await drawWord(file, body, content);
  else if (isPage(textOf(bytes.subarray(0, LOOK_AT)))) draw(body, pageHTML(textOf(bytes)));
  else {
    const why = "老版 Word（.doc）暂不能预览，下载后用 Word / WPS 打开；另存为 .docx 就能在这里直接看";
    draw(body, fileCard(file.name, why));
  }
}

const isPage = (text: string): boolean =>
  /^\ufeff?\s*<(?:!doctype|html|\?xml|head|body|meta|div|table|style|p[\s>])/i.test(text) ||
  /urn:schemas-microsoft-com:office/i.test(text);

/** UTF-8, unless that gives so many broken characters that it must be the older Chinese encoding. */
function textOf(bytes: Uint8Array): string {
  const text = new TextDecoder().decode(bytes);
  const broken = text.split("\ufffd").length - 1;
  if (broken <= 4 || broken <= text.length / 200) return text;
  try {
    return new TextDecoder("gb18030").decode(bytes);
  } catch {
    return text;
  }
}
