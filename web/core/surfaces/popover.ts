// A small surface over the page, such as a menu or a preview. It goes away by itself: with a press anywhere else,
// with Escape, and with the page.

import { onPageEnd, type Stop } from "../page";
import { openLayer } from "./layers";

export interface Popover {
  readonly close: Stop;
  /** For listeners that live as long as the popover. */
  readonly signal: AbortSignal;
}

const CONTROLS = "a, button, input, select, textarea, summary, [contenteditable]";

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
    const place = event.target as Element;
    if (surface.contains(place) || opener?.contains(place)) return;
    // A press on nothing in particular would take the focus away again from where it is given back.
    if (surface.contains(document.activeElement) && !place.closest(CONTROLS)) event.preventDefault();
    close();
  };
  document.addEventListener("mousedown", pressed, { capture: true, signal });
  return { close, signal };
}
