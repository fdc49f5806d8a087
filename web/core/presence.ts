// Whether somebody is at this device. A panel that stands open in an empty room reads nothing for its owner: their phone would
// not tell them of it.

import { MINUTE_MS } from "./format";

/** Nobody reads on for longer without a key or the pointer. */
const AWAY_MS = 2 * MINUTE_MS;

let signAt = Date.now();
const comesBack = new Set<() => unknown>();

export const isSomebodyThere = (): boolean => !document.hidden && Date.now() - signAt < AWAY_MS;

/** Runs whenever the owner comes back to this page. */
export const whenBack = (run: () => unknown): void => void comesBack.add(run);

function sign(event: Event): void {
  const { type, movementX, movementY } = event as PointerEvent;
  // The page may move below a mouse that rests.
  if (type === "pointermove" && !movementX && !movementY) return;
  // A page that was hidden is seen again.
  const isBack = type === "visibilitychange" ? !document.hidden : !isSomebodyThere();
  signAt = Date.now();
  if (isBack) for (const run of comesBack) run();
}

for (const given of ["pointermove", "pointerdown", "keydown", "wheel", "visibilitychange"])
  document.addEventListener(given, sign, { capture: true, passive: true });
