// The key that opens and closes the search palette, which loads with its first use.

import { byName } from "../by-name";
import { isMobileMode } from "../layout";

const AT_ONCE_MS = 100;

/** While the palette is still on its way, nobody means the field below it by what they type, nor to send that. */
function leaveField(): void {
  if (!document.getElementById("gs-q")) (document.activeElement as HTMLElement | null)?.blur();
}

// Before anything on the page that has keys of its own, such as a terminal.
addEventListener(
  "keydown",
  (event) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey, repeat } = event;
    if (!(ctrlKey || metaKey) || altKey || shiftKey || key.toLowerCase() !== "k" || isMobileMode()) return;
    event.preventDefault();
    event.stopPropagation();
    const loading: unknown = repeat ? undefined : byName.gsToggle?.();
    if (loading instanceof Promise) setTimeout(leaveField, AT_ONCE_MS);
  },
  true,
);
