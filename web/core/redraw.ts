// Drawing the current address again, whichever of the two layouts is on screen. It stands apart from the
// routers so that files below them can ask for it.

import { byName } from "./by-name";

/** Draws the current address again; a page that fails to draw keeps what it showed. */
export function redrawPage(): void {
  try {
    if (byName.isMobileMode?.()) byName.mobileRender?.();
    else byName.render?.();
  } catch (failure) {
    console.warn("redraw failed", failure);
  }
}
