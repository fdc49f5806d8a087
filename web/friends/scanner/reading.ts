// Reading a code out of a picture: with the browser's own reader where there is one, else with the daemon's.

import { query } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import type { Crop } from "./zoom";

/** What browsers that can read codes offer; others lack it altogether. */
export interface BarcodeDetector {
  detect(picture: CanvasImageSource): Promise<{ rawValue: string }[]>;
}
declare const BarcodeDetector: new (options: { formats: string[] }) => BarcodeDetector;

/** Web views of apps have it in name only. */
const IN_AN_APP = /; wv\)|Quazel/i;

export function mScanNativeDetector(): BarcodeDetector | null {
  if (!("BarcodeDetector" in globalThis) || IN_AN_APP.test(navigator.userAgent)) return null;
  try {
    return new BarcodeDetector({ formats: ["qr_code"] });
  } catch {
    return null;
  }
}

/** The text of the code in a picture, given as a data address; "" when there is none, or nobody could tell. */
export async function mQRDecode(image: string): Promise<string> {
  const reply = await query("/api/qr/decode", { image }).catch(() => null);
  return fit({ text: "" }, reply).text;
}

/** A part of a picture, made smaller where its longer side is longer than `longest`. */
export function cutOut(picture: CanvasImageSource, crop: Crop, longest: number): HTMLCanvasElement {
  const { left, top, width, height } = crop;
  const scale = Math.min(1, longest / Math.max(width, height));
  const canvas = document.createElement("canvas");
  canvas.width = Math.round(width * scale);
  canvas.height = Math.round(height * scale);
  canvas.getContext("2d")!.drawImage(picture, left, top, width, height, 0, 0, canvas.width, canvas.height);
  return canvas;
}
