// Rows with an arrow, on the phone: what is below one is built when it is first opened. An app's runs open the same way, so
// this loads without the rest of the wiki.

import { type Exposed, expose } from "../core/by-name";

/** Nodes that stand open, by the id of what is below them, and what fills closed ones. */
export const _mWikiOpen = new Set<string>();
export const _mwLazy = new Map<string, (below: HTMLElement) => void>();

/** Fills what is below a node, once; and what stands open in there. */
export function build(did: string): void {
  const below = document.getElementById(did);
  const fill = below && _mwLazy.get(did);
  if (!fill) return;
  _mwLazy.delete(did);
  fill(below);
  for (const inner of below.querySelectorAll<HTMLElement>("[id^=mw-]:not([hidden])")) build(inner.id);
}

/** Only the wiki's nodes are found open again. */
function mwToggle(did: string): void {
  const below = document.getElementById(did);
  if (!below) return;
  const open = below.hidden;
  if (open) build(did);
  below.hidden = !open;
  const arrow = document.getElementById(`arr-${did}`);
  if (arrow) arrow.textContent = open ? "▾" : "▸";
  arrow?.closest("[aria-expanded]")?.setAttribute("aria-expanded", String(open));
  if (!did.startsWith("mw-")) return;
  if (open) _mWikiOpen.add(did);
  else _mWikiOpen.delete(did);
}

export const on = expose({ mwToggle });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
