// Whether somebody is at this page. One that stands open in an empty room reads nothing for its owner, or their phone would not
// tell them of it.

import { MINUTE_MS } from "../words/format";

/** Nobody reads on for longer without a key or the pointer. */
const AWAY_MS = 2 * MINUTE_MS;

let movedAt = Date.now();
const comesBack = new Set<() => unknown>();

export const isSomebodyThere = (): boolean => !document.hidden && Date.now() - movedAt < AWAY_MS;

/** Runs whenever somebody comes back to this page. */
export const whenBack = (run: () => unknown): void => void comesBack.add(run);

function moved(wasAway = !isSomebodyThere()): void {
  movedAt = Date.now();
  if (wasAway) for (const run of comesBack) run();
}

const quiet = { capture: true, passive: true };
// Some hands are only heard as a click: those of a screen reader, or a voice that names a button. The panel clicks by itself, too.
for (const hand of ["pointerdown", "keydown", "wheel", "click"])
  addEventListener(hand, ({ isTrusted }) => isTrusted && moved(), quiet);
addEventListener(
  "pointermove",
  ({ movementX, movementY }) => {
    // The page may also move below a mouse that rests.
    if (movementX || movementY) moved();
  },
  quiet,
);
document.addEventListener("visibilitychange", () => {
  if (!document.hidden) moved(true);
});
