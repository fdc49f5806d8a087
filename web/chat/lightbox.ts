// Looking at a picture of a message. The file viewer shows it when it is there, and pages through the pictures of the
// same message; without it the picture alone fills the window.

import { byName, type Exposed, expose } from "../core/by-name";
import { icon } from "../core/icons";
import { openLayer } from "../core/layers";
import { element, html } from "../core/markup";

/** Opens a picture; `cell` is the one that was clicked among the pictures of a message. */
function chatImgOpen(url: string, name: string, cell?: HTMLElement): void {
  if (!byName.openFile) {
    openLightbox(url, name);
    return;
  }
  const grid = [...(cell?.closest(".cimg-grid")?.querySelectorAll("img") ?? [])];
  const items = grid.map((img) => ({ url: img.getAttribute("src")!, name: pictureName(img.alt) }));
  const index = Math.max(
    0,
    items.findIndex((item) => item.url === url),
  );
  if (items.length > 1) byName.openFile(url, items[index]!.name, { items, index });
  else byName.openFile(url, pictureName(name));
}

/** The viewer decides by the name how to show a file. */
const pictureName = (name: string) => (/\.[a-z0-9]{1,8}$/i.test(name) ? name : `${name || "图片"}.png`);

let chatImgCloseLightbox = () => {};

function openLightbox(url: string, name: string): void {
  chatImgCloseLightbox();
  const overlay =
    element(html`<div class="cimg-lightbox" id="cimg-lightbox"><img src="${url}" alt="${name}" data-no-i18n>
    <button type="button" class="icon-btn" title="关闭">${icon("x")}</button></div>`);
  document.body.append(overlay);
  const layer = openLayer({ element: overlay, close: () => chatImgCloseLightbox(), history: true });
  chatImgCloseLightbox = () => {
    overlay.remove();
    layer.close();
  };
  overlay.addEventListener("click", chatImgCloseLightbox);
}

export const on = expose({ chatImgOpen });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
