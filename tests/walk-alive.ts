// Whether everything that can be seen answers a press. What holds for good takes none until it has stood there for a moment
// (web/core/input/presses.ts), so a page that draws it anew again and again would hold it back for ever.

import { CONTROLS, hits, scrolledTo } from "./walk-hits";
import type { Fault } from "./walk-page";
import { kindOf, type Place, readAll, top } from "./walk-press";
import { clocks, settle } from "./walk-settle";

/** The middle of its first line: between the lines of a link there is nothing. */
function placeOf(control: Element): Place {
  const { left, top, width, height } = control.getClientRects()[0]!;
  return { x: left + width / 2, y: top + height / 2 };
}

const isReached = (control: Element): boolean => {
  const { x, y } = placeOf(control);
  return hits(control, x, y);
};

/** Something may really have come with one of these seconds, but not with each. */
const SECONDS = 3;

async function heldBack(): Promise<Element[]> {
  let held = [...document.querySelectorAll("[data-for-good]")];
  for (let i = 0; i < SECONDS && held.length > 0; i++) {
    readAll();
    for (const tick of clocks.values()) tick();
    await settle();
    held = [...top().querySelectorAll("[aria-disabled=true]:is(button, a, input)")];
  }
  return held;
}

/** What can be seen, but not pressed. */
export async function deadControls(): Promise<Fault[]> {
  const controls = [...top().querySelectorAll(`:is(${CONTROLS}):not(:disabled, .sr, .sr *)`)].filter(
    (one) =>
      one.checkVisibility({ visibilityProperty: true, opacityProperty: true }) &&
      one.getClientRects().length > 0,
  );
  // Scrolling takes its time, so that of what is out of sight one of each kind has to do.
  const kinds = new Set(controls.filter(isReached).map(kindOf));
  const others = controls.filter((one) => !kinds.has(kindOf(one)) && kinds.add(kindOf(one)));
  const covered = others.filter((one) => !scrolledTo(one, () => isReached(one)));
  return [
    ...covered.map((one): Fault => [one, "isn't reached by a press: it is inert, or below something else"]),
    ...(await heldBack()).map((one): Fault => [one, "holds back every press, as if it had only just come"]),
  ];
}
