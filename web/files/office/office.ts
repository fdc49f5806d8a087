// What the previews of office documents share. Their files are read whole, and only up to a size that a phone bears.
// Mostly the daemon says the size first, and a larger one isn't even fetched.

import { draw } from "../../core/markup";
import { fmtSize } from "../../core/words/format";
import { fileCard } from "../viewer/cards";
import type { FvState } from "../viewer/state";

const FV_OFFICE_MAX = 40 * 1024 * 1024;

const OLD_ARCHIVE = 0xd0cf11e0;
const SECTOR = 512;

/** What Word, Excel and PowerPoint wrote until 2007. */
export const isOldArchive = (bytes: ArrayBuffer): boolean =>
  bytes.byteLength >= 4 && new DataView(bytes).getUint32(0) === OLD_ARCHIVE;

/**
 * A newer document that has a password is an encrypted package inside an old archive. An old Word document says so in one bit at
 * the beginning of its text.
 */
function hasPassword(bytes: ArrayBuffer): boolean {
  if (bytes.byteLength < SECTOR || !isOldArchive(bytes)) return false;
  const names = new TextDecoder("utf-16le").decode(bytes);
  const text = 2 * names.indexOf("WordDocument");
  if (text < 0) return names.includes("EncryptedPackage");
  // Behind the name stands the sector in which the text begins.
  const view = new DataView(bytes);
  const head = SECTOR * (1 + view.getUint32(text + 116, true));
  return head + 11 < bytes.byteLength && view.getUint8(head + 11) % 2 === 1;
}

/** The file's bytes; nothing when there are too many, which the viewer then says. */
export async function readOffice(file: FvState, body: HTMLElement): Promise<ArrayBuffer | null> {
  const reply = await file.request();
  let size = Number(reply.headers.get("Content-Length"));
  if (size > FV_OFFICE_MAX) {
    reply.body?.cancel();
  } else {
    const bytes = await file.read(reply);
    if (bytes.byteLength <= FV_OFFICE_MAX) {
      if (hasPassword(bytes)) throw new Error("password");
      return bytes;
    }
    size = bytes.byteLength;
  }
  draw(body, fileCard(file.name, `文件较大（${fmtSize(size)}），下载后查看`));
  return null;
}
