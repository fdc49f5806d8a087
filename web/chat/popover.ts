// A small surface over the page, such as a menu or a preview. It goes away by itself: with a press anywhere else,
// with Escape, and with the page.

import { openLayer } from "../core/layers";
import { onPageEnd, type Stop } from "../core/page";

export interface Popover {
  readonly close: Stop;
  /** For listeners that live as long as the popover. */
  readonly signal: AbortSignal;
}

/** A press on the `opener` doesn't close it: that button decides for itself. */
export function openPopover(
  surface: HTMLElement,
  keys?: (event: KeyboardEvent) => void,
  opener?: Element,
): Popover {
  const open = new AbortController();
  const { signal } = open;
  document.body.append(surface);
  const layer = openLayer({ element: surface, modal: false, close: () => close(), keys });
  const close = onPageEnd(() => {
    open.abort();
    surface.remove();
    layer.close();
  });
  const pressed = (event: MouseEvent) => {
    const place = event.target as Node;
    if (!surface.contains(place) && !opener?.contains(place)) close();
  };
  document.addEventListener("mousedown", pressed, { capture: true, signal });
  return { close, signal };
}
