// Whether a document can be shared as one long picture here. Pages that offer it ask first; share/share.ts does it.

import { host } from "../core/device/host";

/** The Android app photographs the page; a browser has to be able to draw it by itself. */
export const mdShareAvailable = (): boolean =>
  host.QuazelLocal?.shareLongImage !== undefined ||
  ["XMLSerializer", "Image", "Blob"].every((name) => name in globalThis);
