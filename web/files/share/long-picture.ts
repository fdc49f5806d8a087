// Draws a part of the page into a PNG, however long it is. The browser does it: a copy of the part, with all that it
// shows and all of its look inside, is a drawing that a canvas takes.

import { dataAddressOf } from "../../core/device/data-address";
import { t } from "../../core/words/labels";

/** As sharp as on a good screen. */
const SCALE = 2;
/** Browsers draw no canvas with a longer side. */
const LONGEST_SIDE = 65_535;

const PATIENCE_MS = 6000;
const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** Resolves when each picture in there has loaded or failed, but waits for none for ever. */
export async function picturesThere(part: Element): Promise<void> {
  const loading = [...part.querySelectorAll("img")].map((img) => img.decode().catch(() => {}));
  await Promise.race([Promise.all(loading), wait(PATIENCE_MS)]);
}

/** `sheet` is the look that a late folder has brought for it. */
export async function pictureOf(part: HTMLElement, sheet: string): Promise<Blob> {
  await picturesThere(part);
  const styles = (await panelStyles()) + sheet;
  const found = await Promise.all([...part.querySelectorAll("img")].map(bytesOf));
  const pictures = found.filter((address) => address !== undefined);
  // Only now, since what can't be had is gone.
  const width = Math.max(1, Math.round(part.getBoundingClientRect().width));
  const height = Math.max(1, part.scrollHeight);
  const copy = part.cloneNode(true) as HTMLElement;
  for (const [i, img] of copy.querySelectorAll("img").entries()) img.src = pictures[i]!;
  Object.assign(copy.style, { width: `${width}px`, maxWidth: "none", margin: "0" });
  return drawn(vector(copy, styles, width, height), width, height, pictures.length > 0);
}

/** A picture as an address that holds it. One that can't be fetched leaves the page, and so the drawing. */
async function bytesOf(img: HTMLImageElement): Promise<string | undefined> {
  try {
    const reply = await fetch(img.currentSrc || img.src, { signal: AbortSignal.timeout(PATIENCE_MS) });
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`);
    return await dataAddressOf(await reply.blob());
  } catch {
    img.remove();
    return undefined;
  }
}

let panelSheet: string | undefined;

/** The look that all pages share. */
async function panelStyles(): Promise<string> {
  if (panelSheet !== undefined) return panelSheet;
  const link = document.querySelector('link[href^="style.css"]');
  const reply = await fetch(link?.getAttribute("href") ?? "/style.css").catch(() => undefined);
  if (!reply?.ok) throw new Error(t("样式取不到"));
  return (panelSheet = await reply.text());
}

/** Documents may hold characters that XML has no place for. */
const NOT_IN_XML = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;

function vector(copy: Element, styles: string, width: number, height: number): string {
  // The layout's class stands on the root here as well, so that the same rules hold.
  const { className } = document.documentElement;
  const look = `<style><![CDATA[${styles.replaceAll("]]>", "]]&gt;")}]]></style>`;
  const page = `<div xmlns="http://www.w3.org/1999/xhtml">${look}${new XMLSerializer().serializeToString(copy)}</div>`;
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" class="${className}" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${page}</foreignObject></svg>`;
  return drawing.replace(NOT_IN_XML, "");
}

/** Safari and Firefox begin with the pictures inside a drawing when it is first used, and don't say when they are there. */
const INSIDE_MS = 1000;

async function drawn(drawing: string, width: number, height: number, hasPictures: boolean): Promise<Blob> {
  const image = new Image();
  const loaded = new Promise((done, fail) => {
    image.onload = done;
    image.onerror = () => fail(new Error(t("画不出来")));
  });
  // Were it a `blob:` address, browsers wouldn't let the canvas give the picture back.
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(drawing)}`;
  await loaded;
  const scale = Math.max(1, Math.min(SCALE, LONGEST_SIDE / height));
  const canvas = document.createElement("canvas");
  canvas.width = width * scale;
  canvas.height = height * scale;
  const pen = canvas.getContext("2d")!;
  const draw = () => {
    pen.fillStyle = "white";
    pen.fillRect(0, 0, canvas.width, canvas.height);
    pen.drawImage(image, 0, 0, canvas.width, canvas.height);
  };
  draw();
  if (hasPictures) {
    await wait(INSIDE_MS);
    draw();
  }
  const save = () => new Promise<Blob | null>((done) => canvas.toBlob(done));
  let png = await save();
  if (!png && scale > 1) {
    // Phones draw no canvas as large as that.
    Object.assign(canvas, { width, height });
    draw();
    png = await save();
  }
  if (!png) throw new Error(t("导出失败"));
  return png;
}
