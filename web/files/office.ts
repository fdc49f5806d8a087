// What the previews of office documents share. Their files are read whole, and only up to a size that a phone bears.
// Mostly the daemon says the size first, and a larger one isn't even fetched.

import { draw } from "../core/markup";
import { fileCard, sizeText } from "./cards";
import type { FvState } from "./state";

const FV_OFFICE_MAX = 40 * 1024 * 1024;

/** The file's bytes; nothing when there are too many, which the viewer then says. */
export async function readOffice(file: FvState, body: HTMLElement): Promise<ArrayBuffer | null> {
  const reply = await file.request();
  let size = Number(reply.headers.get("Content-Length"));
  if (size > FV_OFFICE_MAX) {
    reply.body?.cancel();
  } else {
    const bytes = await reply.arrayBuffer();
    if (bytes.byteLength <= FV_OFFICE_MAX) return bytes;
    size = bytes.byteLength;
  }
  draw(body, fileCard(file.name, `文件较大（${sizeText(size)}），下载后查看`));
  return null;
}
