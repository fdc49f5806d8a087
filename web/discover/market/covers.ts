// What an app looks like, as its listing shows it. Covers come from strangers and are only ever pictures: markup
// becomes the source of an image, where nothing in it can run or load.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { html, type Markup } from "../../core/markup";
import { emojiOf, type MarketEntry, nameOf } from "./records";

/** In the list; the daemon keeps the covers, and each is asked for when it comes into sight. */
export function coverHTML(entry: MarketEntry, alt: string): Markup {
  const { id, has_cover, cover_url, cover_svg } = entry;
  const address = cover_url || `/api/app-market/${encodeURIComponent(id)}/cover`;
  return framed(entry, has_cover || cover_url || cover_svg ? address : "", alt);
}

/** On the page of the app. */
export function pictureHTML(entry: MarketEntry): Markup {
  const picture = entry.cover_svg || entry.cover || entry.shot;
  return framed(entry, /<svg[\s>]/i.test(picture) ? asImage(picture) : picture, `${nameOf(entry)} 界面截图`);
}

function framed(entry: MarketEntry, address: string, alt: string): Markup {
  const image = html`<img src="${address}" alt="${alt}" loading="lazy" referrerpolicy="no-referrer" onerror="${on.marketNoCover(theElement)}">`;
  return html`<span class="market-cover">${!!address && image}<span class="market-no-cover" ${!!address && "hidden"}><i data-no-i18n>${emojiOf(entry)}</i><b data-no-i18n>${nameOf(entry)}</b><small>暂无封面预览</small></span></span>`;
}

/** Read as a page reads it, markup that a strict reader would refuse still makes a picture. */
function asImage(markup: string): string {
  const svg = new DOMParser().parseFromString(markup, "text/html").querySelector("svg");
  // It may stand in a comment only.
  return svg ? `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(svg))}` : "";
}

function marketNoCover(image: HTMLElement): void {
  (image.nextElementSibling as HTMLElement).hidden = false;
  image.remove();
}

const on = expose({ marketNoCover });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
