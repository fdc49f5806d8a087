// Apps and the owner's own picture are shown as small squares, so that is all that is sent of a photo.

import { t } from "../words/labels";

/** Lets the owner choose a picture. */
export function choosePicture(use: (file: File) => void): void {
  const input = document.createElement("input");
  input.type = "file";
  input.accept = "image/svg+xml,image/png,image/jpeg,image/webp";
  input.onchange = () => input.files![0] && use(input.files![0]);
  input.click();
}

/** What the daemon takes for it: a drawing as it is, a photo made small. */
export const pictureToSend = async (file: File): Promise<object> =>
  file.type === "image/svg+xml" ? { svg: await file.text() } : { data_url: await appLogoShrink(file) };

const MAX_SIDE = 256;

/** The whole picture in the middle of a square, as a PNG data address. What is left of the square is see-through. */
export async function appLogoShrink(file: Blob): Promise<string> {
  const picture = new Image();
  picture.src = URL.createObjectURL(file);
  try {
    await picture.decode();
    const { naturalWidth, naturalHeight } = picture;
    const longer = Math.max(naturalWidth, naturalHeight);
    const canvas = document.createElement("canvas");
    canvas.width = canvas.height = Math.min(MAX_SIDE, longer);
    const [width, height] = [naturalWidth, naturalHeight].map((side) => (side * canvas.width) / longer);
    const pen = canvas.getContext("2d")!;
    pen.drawImage(picture, (canvas.width - width!) / 2, (canvas.height - height!) / 2, width!, height!);
    return canvas.toDataURL();
  } catch {
    throw new Error(t("读不了这张图"));
  } finally {
    URL.revokeObjectURL(picture.src);
  }
}
