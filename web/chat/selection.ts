// A conversation isn't redrawn while the owner selects text in it, or the selection would be gone.

const HELD_MAX = 15;
let held = 0;
document.addEventListener("selectionchange", () => {
  held = 0;
});

/** Whether text inside an element is selected. What is selected in a text field is safe: no redraw touches it. */
export function selectedIn(area: Element): boolean {
  const selection = getSelection();
  if (!selection || selection.isCollapsed || !area.contains(selection.anchorNode)) return false;
  return !document.activeElement?.matches("textarea, input");
}

/**
 * True when a redraw must wait. On the phone it waits until the selection ends; on the desktop, where selections are
 * forgotten, it doesn't for ever.
 */
export function selectionHolds(pane: Element, phone: boolean): boolean {
  return selectedIn(pane) && (phone || held++ < HELD_MAX);
}
