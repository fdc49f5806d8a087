// A menu: what can be done with something, as buttons below the one that was pressed, or where the mouse was when its
// right button was. Whatever is chosen closes it, and so does all that would leave it behind.

import { element, html, type Markup } from "../markup";
import { openPopover, type Popover } from "./popover";

interface MenuOptions {
  readonly id?: string;
  /** Classes of its own; `danger` for one that holds only what can't be undone. */
  readonly look?: string;
}

const GAP = 4;
const EDGE = 8;
/** Two fingers leave a trackpad with a little movement. */
const TREMBLE = 4;

let menu: Popover | undefined;

/**
 * Opens a menu below the button that was pressed, or at the place of a right click, and returns it. The same button closes
 * it again.
 */
export function openMenu(
  at: HTMLElement | MouseEvent,
  entries: Markup,
  options: MenuOptions = {},
): HTMLElement | undefined {
  const { id, look } = options;
  const button = at instanceof HTMLElement ? at : undefined;
  const same = menu && !menu.signal.aborted && button?.getAttribute("aria-expanded") === "true";
  menu?.close();
  if (same) return undefined;

  const surface = element(
    html`<div class="pc-ctxmenu ${look}" ${id && html`id="${id}"`} role="menu">${entries}</div>`,
  );
  const items = itemsOf(surface);
  for (const item of surface.querySelectorAll(":is(button, a):not([role])"))
    item.setAttribute("role", "menuitem");
  menu = openPopover(surface, (pressed) => byKey(surface, pressed), button);
  const { close, signal } = menu;
  button?.setAttribute("aria-expanded", "true");
  signal.addEventListener("abort", () => button?.removeAttribute("aria-expanded"));
  if (at instanceof HTMLElement) placeBelow(at, surface);
  else placeAt(at, surface);
  (items.find((item) => item.hasAttribute("aria-current")) ?? items[0])?.focus({ preventScroll: true });

  // Before the entry acts: what it opens then gets the focus.
  surface.addEventListener("click", close, { capture: true });
  // The owner's selection stays, which some entries are about.
  surface.addEventListener("mousedown", (pressed) => pressed.preventDefault());
  // Not with every "scroll": a conversation scrolls by itself while a reply is being written.
  const away = (event: Event) => {
    // A finger trembles as it taps.
    const stays = event.type === "touchmove" || surface.scrollHeight > surface.clientHeight;
    const isWithin = surface.contains(event.target as Node) && stays;
    const trembles = event instanceof WheelEvent && Math.hypot(event.deltaX, event.deltaY) < TREMBLE;
    if (!isWithin && !trembles) close();
  };
  for (const type of ["wheel", "touchmove"])
    document.addEventListener(type, away, { capture: true, passive: true, signal });
  // A press inside a frame can't be heard here; it takes the focus away from the panel.
  for (const type of ["blur", "resize"]) addEventListener(type, close, { signal });
  return surface;
}

/** Below its button, or above where there is more room; a menu that is longer than that scrolls. */
function placeBelow(button: HTMLElement, surface: HTMLElement): void {
  const { top, bottom, right } = button.getBoundingClientRect();
  const { style, offsetWidth: width } = surface;
  const below = innerHeight - EDGE - GAP - bottom;
  const above = top - GAP - EDGE;
  const isBelow = surface.offsetHeight <= below || below >= above;
  style.maxHeight = `${isBelow ? below : above}px`;
  style.top = `${isBelow ? bottom + GAP : top - GAP - surface.offsetHeight}px`;
  // It grows to the left: in another language it may be wider in a moment.
  const left = inside(right - width, width, innerWidth);
  style.right = `${innerWidth - left - width}px`;
}

function placeAt({ clientX, clientY }: MouseEvent, { style, offsetWidth, offsetHeight }: HTMLElement): void {
  style.left = `${inside(clientX, offsetWidth, innerWidth)}px`;
  style.top = `${inside(clientY, offsetHeight, innerHeight)}px`;
}

const inside = (wanted: number, size: number, room: number): number =>
  Math.max(EDGE, Math.min(wanted, room - size - EDGE));

const itemsOf = (list: HTMLElement): HTMLElement[] => [
  ...list.querySelectorAll<HTMLElement>("button:enabled, a[href]"),
];

function byKey(surface: HTMLElement, event: KeyboardEvent): void {
  // It stands at the end of the document; the way on is from where it was opened.
  if (event.key === "Tab") menu?.close();
  else moveInMenu(surface, event);
}

/** The arrow keys in whatever offers a choice of buttons, and the keys for its first and last one. */
export function moveInMenu(list: HTMLElement, event: KeyboardEvent): void {
  const items = itemsOf(list);
  const at = items.indexOf(document.activeElement as HTMLElement);
  const steps: Record<string, number> = { ArrowDown: at + 1, ArrowUp: Math.max(at, 0) - 1 };
  // In a text field beside the buttons they belong to the text.
  if (at >= 0) Object.assign(steps, { Home: 0, End: -1 });
  const next = steps[event.key];
  if (next === undefined || items.length === 0) return;
  event.preventDefault();
  items.at(next % items.length)!.focus();
}
