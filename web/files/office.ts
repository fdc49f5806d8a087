// What the previews of office documents share. Their files are read whole, and only up to a size that a phone bears.

import { draw } from "../core/markup";
import { fileCard, sizeText } from "./cards";
import type { FvState } from "./state";

const FV_OFFICE_MAX = 40 * 1024 * 1024;

/** The file's bytes; nothing when there are too many, which the viewer then says. */
export async function readOffice(file: FvState, body: HTMLElement): Promise<ArrayBuffer | null> {
  const bytes = await file.read();
  if (bytes.byteLength <= FV_OFFICE_MAX) return bytes;
  draw(body, fileCard(file.name, `文件较大（${sizeText(bytes.byteLength)}），下载后查看`));
  return null;
}
