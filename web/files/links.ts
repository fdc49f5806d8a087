// Links to files of the daemon open in the viewer, wherever they stand: in a message, in a document, on a page.

import { byName, type Exposed, expose } from "../core/by-name";
import { FV_FILE_API, fileNameOf } from "./names";

/** For the click of a link to a file; true when the browser should go on with it. */
export function fileLinkOpen(link: Element, event: Event): boolean {
  const address = link.getAttribute("href");
  if (!address) return true;
  event.preventDefault();
  byName.openFile?.(address, fileNameOf(address, link));
  return false;
}

document.addEventListener("click", (event) => {
  if (event.defaultPrevented || event.button !== 0 || event.ctrlKey || event.metaKey || event.shiftKey)
    return;
  const link = (event.target as Element).closest("a[href]");
  if (!link || link.matches("[onclick], [download]")) return;
  if (FV_FILE_API.test(link.getAttribute("href")!)) fileLinkOpen(link, event);
});

export const on = expose({ fileLinkOpen });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
