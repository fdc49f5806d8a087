// When a banner comes or goes by itself, or what was changed elsewhere is drawn, the page scrolls along: what its owner is about
// to press or to read stays where it is.

import { CONTROLS, controlAt, nowOf } from "../input/controls";

/** It is under the pointer, has the focus, or stands in the middle of the window. */
function whatIsMeant(): Element | null {
  const pointed = document.querySelectorAll(`:is(${CONTROLS}):is(:hover, :focus)`);
  const middle = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
  return [...pointed].at(-1) ?? controlAt(middle) ?? middle;
}

export function holdStill(change: () => void): void {
  const meant = whatIsMeant();
  const top = meant?.getBoundingClientRect().top;
  change();
  const now = meant && nowOf(meant);
  for (let area = now?.parentElement; area; area = area.parentElement)
    if (/auto|scroll/.test(getComputedStyle(area).overflowY))
      area.scrollTop += now!.getBoundingClientRect().top - top!;
}
