// Copying a message together with its pictures. A system clipboard holds one picture at most, so the panel remembers
// the latest copy: when that very copy is pasted into a composer, all its pictures come along.

import { PATIENCE_MS } from "../../core/by-name";
import { qzCopy } from "../../core/input/copy";
import { toast } from "../../core/toasts/toast";

export interface Picture {
  readonly url: string;
  readonly name: string;
}

interface CopiedMessage {
  readonly text: string;
  readonly imgs: readonly Picture[];
  readonly at: number;
  /** The text that went onto the clipboard. */
  clip: string;
  /** The size of the picture as it was handed to the clipboard, or 0. */
  pngSize: number;
  /** Its picture is being converted, and the clipboard still has what was there before. */
  isComing: boolean;
}

const CHAT_COPIED_TTL = 30 * 60_000;

let _chatCopied: CopiedMessage | null = null;

// Something else was copied since, or may be in another program.
for (const moment of ["copy", "cut", "blur"])
  addEventListener(moment, () => {
    if (_chatCopied) _chatCopied.isComing = false;
  });

/** Copies a message and says whether that worked. */
export async function chatCopyMsg(text: string, imgs: readonly Picture[]): Promise<boolean> {
  const words = text.trim();
  const copied: CopiedMessage = {
    text: words,
    clip: words,
    imgs,
    pngSize: 0,
    isComing: imgs.length > 0,
    at: Date.now(),
  };
  _chatCopied = copied;
  if (!imgs[0]) return qzCopy(text);
  const png = chatImgPngBlob(imgs[0].url);
  png.then(
    ({ size }) => {
      copied.pngSize = size;
    },
    () => {},
  );
  try {
    const content = {
      "image/png": png,
      ...(words && { "text/plain": new Blob([words], { type: "text/plain" }) }),
    };
    // The picture is still being converted: a write that waited for it would come after the owner's click is over.
    await navigator.clipboard.write([new ClipboardItem(content)]);
    return true;
  } catch {
    copied.pngSize = 0;
    copied.clip = words || "[图片]";
    return qzCopy(copied.clip);
  } finally {
    copied.isComing = false;
  }
}

async function chatImgPngBlob(url: string): Promise<Blob> {
  const picture = new Image();
  picture.src = url;
  await picture.decode();
  const canvas = document.createElement("canvas");
  canvas.width = picture.naturalWidth;
  canvas.height = picture.naturalHeight;
  canvas.getContext("2d")!.drawImage(picture, 0, 0);
  return new Promise((done, failed) => {
    canvas.toBlob((blob) => (blob ? done(blob) : failed(new Error("no picture"))), "image/png");
  });
}

/** The remembered copy, when it may be what is being pasted: the text says so, and with a picture `isPictureOf` too. */
export function chatCopiedMatch(pasted: DataTransfer | null, files: readonly File[]): CopiedMessage | null {
  const copied = _chatCopied;
  if (!copied?.imgs.length || Date.now() - copied.at > CHAT_COPIED_TTL) return null;
  if (copied.isComing) return copied;
  const text = pasted?.getData("text/plain").trim() ?? "";
  if (files.length === 0) return text !== "" && text === copied.clip ? copied : null;
  return files.length === 1 && copied.pngSize > 0 && text === copied.text ? copied : null;
}

/** Browsers write a picture anew on its way through the clipboard, so it is converted once more to compare it. */
export async function isPictureOf(copied: CopiedMessage, pasted: File): Promise<boolean> {
  const url = URL.createObjectURL(pasted);
  const png = await chatImgPngBlob(url).catch(() => null);
  URL.revokeObjectURL(url);
  return png?.size === copied.pngSize;
}

/** Fetches the pictures of a copy as files. */
export async function chatCopiedImages(imgs: readonly Picture[]): Promise<File[]> {
  const files: File[] = [];
  // One after the other: on a slow line all at once take longer than anybody waits.
  for (const img of imgs) {
    const file = await fetchPicture(img).catch(() => null);
    if (file) files.push(file);
  }
  if (files.length === 0) toast("图片取不回来了，只粘了文字", "error");
  return files;
}

// stays Chinese: it is a file's name
async function fetchPicture({ url, name }: Picture): Promise<File | null> {
  // It has been shown, so the browser mostly has it.
  const answer = await fetch(url, { cache: "force-cache", signal: AbortSignal.timeout(PATIENCE_MS) });
  if (!answer.ok) return null;
  const bytes = await answer.blob();
  const extension = bytes.type.split("/")[1]?.replace("jpeg", "jpg") || "png";
  const full = /\.[a-z0-9]{2,5}$/i.test(name) ? name : `${name || "图片"}.${extension}`;
  return new File([bytes], full, { type: bytes.type || "image/png" });
}

/** The pictures that a bubble shows. */
export function chatBubbleImgs(bubble: Element): Picture[] {
  const shown = [...bubble.querySelectorAll<HTMLImageElement>(".cimg-grid img")];
  return shown.filter(({ src }) => src).map(({ src, alt }) => ({ url: src, name: alt || "图片" }));
}
