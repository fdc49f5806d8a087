// A markdown document as one reads it: in the viewer, and as a long picture. Its look stands in markdown.css.

import { mdActivity } from "../core/drawing/markdown";
import type { Markup } from "../core/markup";
import { fvResolveURL } from "./addresses";

/** `url` is where the document lies, for what it refers to. */
export const markdownHTML = (text: string, url: string): Markup =>
  mdActivity(text, { images: true, resolve: (address) => fvResolveURL(url, address) });
