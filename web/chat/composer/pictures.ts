// A picture of a message opens in the file viewer, which pages through all the pictures of that message.

import { byName, type Exposed, expose } from "../../core/by-name";

/** `cell` is the one that was clicked among the pictures of a message. */
function chatImgOpen(url: string, name: string, cell?: HTMLElement): void {
  const grid = [...(cell?.closest(".cimg-grid")?.querySelectorAll("img") ?? [])];
  const items = grid.map((img) => ({ url: img.getAttribute("src")!, name: pictureName(img.alt) }));
  const index = grid.findIndex((img) => cell?.contains(img));
  byName.openFile?.(items[index]?.url ?? url, pictureName(name), { items, index });
}

/** The viewer decides by the name how to show a file. */
// stays Chinese: it is a file's name
const pictureName = (name: string) => (/\.[a-z0-9]{1,8}$/i.test(name) ? name : `${name || "图片"}.png`);

export const on = expose({ chatImgOpen });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
