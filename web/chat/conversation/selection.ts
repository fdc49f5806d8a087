// A conversation isn't redrawn while the owner selects text in it, or the selection would be gone.

import { hasMouse } from "../../core/layout";

const HELD_MAX = 15;
let held = 0;
/** Whether anything may be selected. Asking the browser makes it lay out the page, which is too much for each word. */
let maybe = true;
document.addEventListener("selectionchange", () => {
  held = 0;
  maybe = true;
});

/** Whether text inside an element is selected. What is selected in a text field is safe: no redraw touches it. */
export function selectedIn(area: Element): boolean {
  if (!maybe) return false;
  const selection = getSelection();
  maybe = !!selection && !selection.isCollapsed;
  const typing = document.activeElement?.matches("textarea, input");
  return maybe && !typing && area.contains(selection!.anchorNode);
}

/**
 * True when a redraw must wait. On the phone it waits until the selection ends; by mouse, where selections are forgotten, it
 * doesn't for ever.
 */
export function selectionHolds(pane: Element, phone: boolean): boolean {
  return selectedIn(pane) && ((phone && !hasMouse()) || held++ < HELD_MAX);
}
