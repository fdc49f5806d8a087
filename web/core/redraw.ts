// Drawing the current address again, whichever of the two layouts is on screen. It stands apart from the
// routers so that files below them can ask for it.

import { currentAddress } from "./address";
import { byName } from "./by-name";
import { isMobileMode } from "./layout";
import { pageAfter, reread } from "./page";

const AGAIN_MS = 1000;

/** Draws the current address again; a page that fails to draw keeps what it showed. */
export function redrawPage(): void {
  try {
    if (isMobileMode()) byName.mobileRender?.();
    else byName.render?.();
  } catch (failure) {
    console.warn("redraw failed", failure);
  }
}

/** Leads to an address, also to the one that is open: its page may show something else by now. */
export function goTo(address: string): void {
  if (currentAddress() === address) redrawPage();
  else location.hash = address;
}

/** The page reads its data again. One that can't is drawn anew, as soon as nothing lies over it. */
export async function refreshPage(): Promise<void> {
  // What lies over it and couldn't be read (show.ts) is asked for once more.
  for (const again of document.querySelectorAll<HTMLElement>("[aria-modal=true] .again")) again.click();
  if (await reread()) return;
  if (document.querySelector("[aria-modal=true]")) pageAfter(AGAIN_MS, refreshPage);
  else redrawPage();
}
