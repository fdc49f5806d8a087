// Text files of any length. Of a long one only the beginning and the end are read and shown, so a log of hundreds of
// megabytes opens as fast as a note.

import { html, type Markup } from "../core/markup";
import { cutLine, sizeText } from "./cards";
import type { FvState } from "./state";

const MIB = 1024 * 1024;
/** The longest text that is shown whole, and how much of each end there is of a longer one. */
const FV_TEXT_MAX = 2 * MIB;
const FV_TEXT_PART = MIB / 2;

/** How far from a cut the end of a line is looked for. */
const LINE_REACH = 64 * 1024;
const LINE_END = 10;

interface LongText {
  readonly total: number;
  readonly head: string;
  readonly tail: string;
}

/** The file's text, or the two ends of a long one. */
export async function readText(file: FvState): Promise<string | LongText> {
  const reply = await file.request(`bytes=0-${FV_TEXT_MAX}`);
  if (reply.status === 416) return "";
  const said = reply.status === 206 ? /\/(\d+)\s*$/.exec(reply.headers.get("Content-Range") ?? "") : null;
  if (said && Number(said[1]) > FV_TEXT_MAX) {
    const total = Number(said[1]);
    const [head, tail] = await Promise.all([beginningOf(reply), readTail(file, total)]);
    return { total, head: headText(head), tail: tailText(tail) };
  }
  // Something on the way may have ignored the range and sent it all.
  const bytes = new Uint8Array(await reply.arrayBuffer());
  if (bytes.length <= FV_TEXT_MAX) return new TextDecoder().decode(bytes);
  const [head, tail] = [bytes.subarray(0, FV_TEXT_PART), bytes.subarray(-FV_TEXT_PART)];
  return { total: bytes.length, head: headText(head), tail: tailText(tail) };
}

/** As much as is shown of it; the rest isn't waited for. */
async function beginningOf(reply: Response): Promise<Uint8Array> {
  const bytes = new Uint8Array(FV_TEXT_PART);
  const reader = reply.body!.getReader();
  let length = 0;
  while (length < FV_TEXT_PART) {
    const { value } = await reader.read();
    if (!value) break;
    bytes.set(value.subarray(0, FV_TEXT_PART - length), length);
    length += value.length;
  }
  reader.cancel();
  return bytes.subarray(0, length);
}

async function readTail(file: FvState, total: number): Promise<Uint8Array> {
  try {
    const reply = await file.request(`bytes=${total - FV_TEXT_PART}-${total - 1}`);
    if (reply.status === 206) return new Uint8Array(await reply.arrayBuffer());
  } catch {
    file.ended.throwIfAborted();
  }
  return new Uint8Array();
}

/** Ends with a whole line, or at least with a whole character. */
function headText(bytes: Uint8Array): string {
  const end = bytes.lastIndexOf(LINE_END);
  const whole = end > bytes.length - LINE_REACH ? bytes.subarray(0, end + 1) : bytes;
  return new TextDecoder().decode(whole).replace(/\ufffd+$/, "");
}

function tailText(bytes: Uint8Array): string {
  const start = bytes.subarray(0, LINE_REACH).indexOf(LINE_END) + 1;
  return new TextDecoder().decode(bytes.subarray(start)).replace(/^\ufffd+/, "");
}

/** The browser lays out only the blocks that are in sight. */
const LINES_IN_BLOCK = 200;
const BLOCK = new RegExp(`(?:[^\\n]*\\n){1,${LINES_IN_BLOCK}}|[^\\n]+$`, "g");

export const preHTML = (text: string): Markup =>
  html`<pre class="fv-text" data-no-i18n>${text.match(BLOCK)?.map((block) => html`<div>${block}</div>`)}</pre>`;

export function longTextHTML({ total, head, tail }: LongText): Markup {
  const missing = Math.max(0, total - FV_TEXT_PART * (tail ? 2 : 1));
  return html`${preHTML(head)}${cutLine(html`中间 ${sizeText(missing)} 未显示`)}${tail && preHTML(tail)}`;
}
