// Whether everything that can be seen answers a press, also on a page that goes on changing. Presses are held back while
// something has only just come (web/core/presses.ts), so a page that never comes to rest could hold them back for ever.

import { CONTROLS, hits, scrolledTo } from "./walk-hits";
import type { Fault } from "./walk-page";
import { kindOf, type Place, top } from "./walk-press";
import { clocks, settle } from "./walk-settle";
import { traffic } from "./walk-traffic";

/** What has stood there for so long may be pressed, whatever it does. */
const LONG_ENOUGH_MS = 1300;
/** Something may really have come just before a press, but not before each. */
const TRIES = 3;

let isTrying = false;
let isHeard = false;
// The window has held back by now what it wants to, and nothing of the document's own has heard of the press yet.
document.addEventListener(
  "click",
  (press) => {
    if (!isTrying) return;
    isHeard = true;
    press.preventDefault();
    press.stopImmediatePropagation();
  },
  true,
);

function answers({ x, y }: Place, target = document.elementFromPoint(x, y)): boolean {
  isHeard = false;
  isTrying = true;
  const press = { bubbles: true, cancelable: true, detail: 1, clientX: x, clientY: y };
  target?.dispatchEvent(new PointerEvent("pointerdown", press));
  target?.dispatchEvent(new MouseEvent("click", press));
  isTrying = false;
  return isHeard;
}

/** With every press, the panel looks where everything stands. Here is nothing. */
const letItLook = (): boolean => answers({ x: -99, y: -99 }, document.documentElement);

/** Two presses beside each other would be a double one. */
const isHeld = (place: Place): boolean => {
  letItLook();
  return !answers(place);
};

/** The middle of its first line: between the lines of a link there is nothing. */
function placeOf(control: Element): Place {
  const { left, top, width, height } = control.getClientRects()[0]!;
  return { x: left + width / 2, y: top + height / 2 };
}

const isReached = (control: Element): boolean => {
  const { x, y } = placeOf(control);
  return hits(control, x, y);
};

const { now } = performance;
/** The panel remembers when things came, so that its clock never goes back. */
let ahead = 0;
performance.now = () => now.call(performance) + ahead;

/** Where no press is taken although the same has stood there for long, because the page has changed once more. */
async function heldBack(places: readonly Place[]): Promise<readonly Place[]> {
  let held = places;
  for (let i = 1; i <= TRIES && held.length > 0; i++) {
    letItLook();
    ahead += LONG_ENOUGH_MS;
    for (const tick of clocks.values()) tick();
    if (traffic.open > 0) await settle();
    // Where nothing changes any more, the panel lets every press through, whatever it remembers.
    for (let turn = 0; turn < 2; turn++) document.body.classList.toggle("goes-on");
    await null;
    held = held.filter(isHeld);
  }
  return held;
}

/** What can be seen, but not pressed. */
export async function deadControls(): Promise<Fault[]> {
  // For ordinary tests the panel holds nothing back (panel.ts).
  dispatchEvent(new Event("hasty"));
  const controls = [...top().querySelectorAll(`:is(${CONTROLS}):not(:disabled, .sr, .sr *)`)].filter(
    (one) =>
      one.checkVisibility({ visibilityProperty: true, opacityProperty: true }) &&
      one.getClientRects().length > 0,
  );
  const inSight = controls.filter(isReached);
  // Scrolling takes its time, so that of what is out of sight one of each kind has to do.
  const kinds = new Set(inSight.map(kindOf));
  const others = controls.filter((one) => !kinds.has(kindOf(one)) && kinds.add(kindOf(one)));
  const covered = others.filter((one) => !scrolledTo(one, () => isReached(one)));
  const held = (await heldBack(inSight.map(placeOf))).map(({ x, y }) => document.elementFromPoint(x, y)!);
  return [
    ...covered.map((one): Fault => [one, "isn't reached by a press: it is inert, or below something else"]),
    ...held.map(
      (one): Fault => [one.closest("label") ?? one, "holds back every press, as if it had only just come"],
    ),
  ];
}
