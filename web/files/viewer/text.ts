// Text files of any length. Of a long one only the beginning and the end are read and shown, so a log of hundreds of
// megabytes opens as fast as a note.

import { html, type Markup } from "../../core/markup";
import { fmtSize } from "../../core/words/format";
import { cutLine } from "./cards";
import type { FvState } from "./state";

const MIB = 1024 * 1024;
/** The longest text that is shown whole, and how much of each end there is of a longer one. */
const FV_TEXT_MAX = 2 * MIB;
const FV_TEXT_PART = MIB / 2;

/** How far from a cut the end of a line is looked for. */
const LINE_REACH = 64 * 1024;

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
    return longText(total, ...(await Promise.all([beginningOf(reply), readTail(file, total)])));
  }
  // Something on the way may have ignored the range and sent it all.
  const bytes = new Uint8Array(await file.read(reply));
  if (bytes.length <= FV_TEXT_MAX) return textOf(bytes);
  return longText(bytes.length, bytes.subarray(0, FV_TEXT_PART), bytes.subarray(-FV_TEXT_PART));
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

/** The end is read as the beginning was. */
function longText(total: number, beginning: Uint8Array, end: Uint8Array): LongText {
  const encoding = encodingOf(beginning);
  const [head, tail] = [textOf(beginning, encoding), textOf(end, encoding)];
  const lastLine = head.lastIndexOf("\n") + 1;
  return {
    total,
    // Where no line ends near the cut, at least no character is cut.
    head: lastLine > head.length - LINE_REACH ? head.slice(0, lastLine) : head.replace(/\ufffd+$/, ""),
    tail: tail.slice(tail.slice(0, LINE_REACH).indexOf("\n") + 1).replace(/^\ufffd+/, ""),
  };
}

export const textOf = (bytes: Uint8Array, encoding = encodingOf(bytes)): string =>
  new TextDecoder(encoding).decode(bytes);

const LOOK_AT = 4096;

/** UTF-8, or what Excel, Notepad and older programs write in a Chinese Windows. */
function encodingOf(bytes: Uint8Array): string {
  // In UTF-16 the other byte of line ends, blanks and digits is 0, also where no mark at the beginning says so. From 4E on
  // it may belong to a Chinese character.
  const zeros = [0, 0];
  bytes.subarray(0, LOOK_AT).forEach((byte, i) => {
    if (byte === 0 && bytes[i ^ 1]! < 0x4e) zeros[i % 2]!++;
  });
  const lean = (zeros[1]! - zeros[0]!) / Math.min(bytes.length, LOOK_AT);
  if ((bytes[0] === 0xff && bytes[1] === 0xfe) || lean > 0.01) return "utf-16le";
  if ((bytes[0] === 0xfe && bytes[1] === 0xff) || lean < -0.01) return "utf-16be";
  const text = new TextDecoder().decode(bytes, { stream: true });
  const broken = text.split("\ufffd").length - 1;
  // A program that cuts its lines may break some characters of UTF-8, but not most.
  return broken > 0 && broken >= text.replace(/[\0-\x7f\ufffd]+/g, "").length ? "gb18030" : "utf-8";
}

/** The browser lays out only the blocks that are in sight. */
const LINES_IN_BLOCK = 200;
const BLOCK = new RegExp(`(?:[^\\n]*\\n){1,${LINES_IN_BLOCK}}|[^\\n]+$`, "g");

export const preHTML = (text: string): Markup =>
  html`<pre class="fv-text" data-no-i18n>${text.match(BLOCK)?.map((block) => html`<div>${block}</div>`)}</pre>`;

export function longTextHTML({ total, head, tail }: LongText): Markup {
  const missing = Math.max(0, total - FV_TEXT_PART * (tail ? 2 : 1));
  return html`${preHTML(head)}${cutLine(html`中间 ${fmtSize(missing)} 未显示`)}${tail && preHTML(tail)}`;
}
