// Links to files of the daemon open in the viewer, wherever they stand: in a message, in a document, on a page. With Ctrl or
// the middle button they are downloaded: in a tab, what somebody has sent would be a page of the panel and run script there.

import { byName, type Exposed, expose, theElement, theEvent } from "../core/by-name";
import { html, type Markup, type Part } from "../core/markup";
import { pathFrom } from "./addresses";
import { decoded, FV_FILE_API, fileDownload, fileNameOf } from "./names";

/** For the click of a link to a file; true when the browser should go on with it. */
export function fileLinkOpen(link: Element, event: Event): boolean {
  const address = link.getAttribute("href");
  if (!address) return true;
  event.preventDefault();
  byName.openFile?.(address, fileNameOf(address, link));
  return false;
}

/**
 * A file by its name, which opens it in the viewer. Where the address leads neither to the daemon nor to the web there is nothing
 * to open.
 */
export const fileLink = (url: string, name: string, shown: Part = name, look = ""): Markup =>
  /^(\/(?!\/)|https?:)/.test(url)
    ? html`<a class="${look}" href="${url}" data-name="${name}" data-no-i18n onclick="return ${on.fileLinkOpen(theElement, theEvent)}">${shown}</a>`
    : html`<span class="${look}" title="${name}" data-no-i18n>${shown}</span>`;

/** However the address is spelled, it counts where it leads. */
const isFile = ({ origin, pathname, search }: HTMLAnchorElement): boolean =>
  origin === location.origin && FV_FILE_API.test(`/${pathFrom("", decoded(pathname))}${search}`);

function follow(event: MouseEvent): void {
  // A Word document has a tree of its own.
  const link = (event.composedPath()[0] as Element).closest<HTMLAnchorElement>("a[href]");
  if (event.defaultPrevented || event.button > 1 || !link || !isFile(link)) return;
  if (event.button !== 0 || event.ctrlKey || event.metaKey || event.shiftKey) {
    const address = link.getAttribute("href")!;
    event.preventDefault();
    fileDownload(address, fileNameOf(address, link));
  } else if (!link.matches("[onclick], [download]")) fileLinkOpen(link, event);
}

document.addEventListener("click", follow);
document.addEventListener("auxclick", follow);

export const on = expose({ fileLinkOpen });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
