// A conversation isn't redrawn while the owner selects text in it, or the selection would be gone.

const SKIPS_MAX = 15;
let skips = 0;

/** True when a redraw must wait. A selection that was forgotten gives way after a while. */
export function selectionHolds(pane: Element): boolean {
  const selection = getSelection();
  // What is selected in a text field is safe: no redraw touches it.
  const typing = document.activeElement?.matches("textarea, input");
  if (
    !typing &&
    selection &&
    !selection.isCollapsed &&
    pane.contains(selection.anchorNode) &&
    skips < SKIPS_MAX
  ) {
    skips++;
    return true;
  }
  skips = 0;
  return false;
}
