// Drawing the current address again, whichever of the two layouts is on screen. It stands apart from the
// routers so that files below them can ask for it.

import { byName } from "./by-name";
import { isMobileMode } from "./layout";
import { reread } from "./page";

/** Draws the current address again; a page that fails to draw keeps what it showed. */
export function redrawPage(): void {
  try {
    if (isMobileMode()) byName.mobileRender?.();
    else byName.render?.();
  } catch (failure) {
    console.warn("redraw failed", failure);
  }
}

/** The connection is back: the page reads its data again, and is drawn anew only if it can't do that by itself. */
export async function refreshPage(): Promise<void> {
  if (!(await reread())) redrawPage();
}
