// The key that opens and closes the search palette, which loads with its first use.

import { byName } from "./by-name";
import { isMobileMode } from "./layout";

// Before anything on the page that has keys of its own, such as a terminal.
addEventListener(
  "keydown",
  (event) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey, repeat } = event;
    if (!(ctrlKey || metaKey) || altKey || shiftKey || key.toLowerCase() !== "k" || isMobileMode()) return;
    event.preventDefault();
    event.stopPropagation();
    if (!repeat) byName.gsToggle?.();
  },
  true,
);
