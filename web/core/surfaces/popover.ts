// A small surface over the page, such as a menu or a preview. It goes away by itself: with a press anywhere else,
// with Escape, and with the page.

import { element, html, type Markup } from "../markup";
import { onPageEnd, type Stop } from "../page";
import { openLayer } from "./layers";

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

let menu: Popover | undefined;

const GAP = 4;
const EDGE = 8;

/**
 * Opens a menu of buttons below the one that was pressed, or above it when there is no room. The same button closes it
 * again, and so does whatever is chosen.
 */
export function openMenu(event: Event, id: string, look: string, entries: Markup): void {
  event.stopPropagation();
  const button = event.currentTarget as HTMLElement;
  const same = menu && !menu.signal.aborted && button.getAttribute("aria-expanded") === "true";
  closeMenu();
  if (same) return;
  const surface = element(html`<div class="pc-ctxmenu ${look}" id="${id}">${entries}</div>`);
  menu = openPopover(surface, undefined, button);
  button.setAttribute("aria-expanded", "true");
  menu.signal.addEventListener("abort", () => button.removeAttribute("aria-expanded"));
  surface.addEventListener("click", closeMenu);
  const { right, top, bottom } = button.getBoundingClientRect();
  const below = bottom + GAP;
  const above = Math.max(EDGE, top - surface.offsetHeight - GAP);
  surface.style.top = `${below + surface.offsetHeight > innerHeight - EDGE ? above : below}px`;
  surface.style.right = `${Math.max(EDGE, innerWidth - right)}px`;
  surface.querySelector("button")?.focus();
}

export function closeMenu(): void {
  menu?.close();
}
