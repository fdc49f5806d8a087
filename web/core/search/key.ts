// The key that opens and closes the search palette, which loads with its first use.

import { byName } from "../by-name";
import { onKey } from "../input/key-order";
import { isMobileMode } from "../layout";
import { element, html } from "../markup";
import { openLayer } from "../surfaces/layers";

/** While the palette is still on its way, a field out of sight takes what is typed for it. */
async function typeAhead(loading: Promise<unknown>): Promise<void> {
  const early = element(
    html`<input style="position:fixed;top:0;opacity:0" data-passing aria-label="搜索">`,
  ) as HTMLInputElement;
  document.body.append(early);
  // As with what is opened from a menu, closing the palette leads back to where the owner was before.
  const layer = openLayer({ element: early, modal: false, close: () => {} });
  early.focus({ preventScroll: true });
  await loading.catch(() => {});
  const field = document.getElementById("gs-q") as HTMLInputElement | null;
  if (field && early.value) {
    field.value = early.value + field.value;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }
  layer.close();
  early.remove();
}

onKey("search", (event) => {
  const { key, ctrlKey, metaKey, altKey, shiftKey, repeat } = event;
  if (!(ctrlKey || metaKey) || altKey || shiftKey || key.toLowerCase() !== "k" || isMobileMode()) return;
  event.preventDefault();
  const loading: unknown = repeat ? undefined : byName.gsToggle?.();
  if (loading instanceof Promise) typeAhead(loading);
});
