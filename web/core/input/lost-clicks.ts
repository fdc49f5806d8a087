// Clicks that a browser doesn't count: a hand moves a little as it clicks, and what lies under it is dragged; or what was pressed
// has been drawn anew by the time that it is let go.

import { isNear, nowOf } from "./controls";

/** Until it has been taken somewhere. */
let dragged: DragEvent | undefined;

addEventListener("dragstart", (event) => {
  dragged = event;
});
addEventListener(
  "dragover",
  (event) => {
    if (dragged && !isNear(event, dragged)) dragged = undefined;
  },
  true,
);
addEventListener("dragend", ({ target }) => {
  if (dragged && target instanceof HTMLElement) target.click();
});

let pressed: { readonly control: Element; readonly event: MouseEvent } | undefined;

addEventListener(
  "mousedown",
  (event) => {
    const control = event.button === 0 && (event.target as Element).closest("button");
    pressed = control ? { control, event } : undefined;
  },
  true,
);
addEventListener(
  "mouseup",
  (event) => {
    // What holds for good is pressed as it stands (presses.ts).
    if (!pressed || pressed.control.isConnected || pressed.control.closest("[data-for-good]")) return;
    const now = isNear(event, pressed.event) && nowOf(pressed.control);
    if (now instanceof HTMLElement) now.click();
  },
  true,
);
