// Keeps a button under the pointer while its conversation grows: follow.ts scrolls by as much as the button would move. What holds
// for good takes no press just after it has moved (presses.ts), so that stays until its owner points elsewhere, scrolls, or lets the
// pointer rest. Everything else stays only for as long as it is pressed.

import { CONTROLS, nowOf } from "../input/controls";

let aimed: Element | null | undefined;
/** The id of its message. Another one may offer an answer in the same words. */
let aimedIn = "";
let aimedTop: number | undefined;
/** The conversation that hasn't scrolled along for it: it does once nothing is aimed at. */
let held: Element | undefined;
let resting: ReturnType<typeof setTimeout> | undefined;
const RESTS_MS = 5000;
const TAP_MS = 200;

const AIMED_AT = "[data-follows] :is(button[data-for-good], [data-for-good] button)";
const PRESSED = `[data-follows] :is(${CONTROLS})`;

/** Undefined when nothing in the area is aimed at any more. It may have been drawn anew. */
function topIn(area: Element): number | undefined {
  const message = document.getElementById(aimedIn);
  aimed &&= message && nowOf(aimed, message);
  return aimed && area.contains(aimed) ? aimed.getClientRects()[0]?.top : undefined;
}

/** By how much it has moved; undefined when nothing in the area is aimed at. */
export function movedBy(area: Element): number | undefined {
  const top = topIn(area);
  if (top === undefined) return undefined;
  held = area;
  return Math.round(top - (aimedTop ?? top));
}

/** Where it stands now is its place. */
export function staysHere(area: Element): void {
  aimedTop = topIn(area);
}

export function aimNoMore(): void {
  aimed = undefined;
  held = undefined;
}

let letGo: (area: Element) => void = () => {};
/** What is to be done with a conversation that has waited for it. */
export const whenLetGo = (then: typeof letGo): void => {
  letGo = then;
};

function aim({ type, target, buttons, movementX, movementY }: PointerEvent): void {
  // The page may move below a mouse that rests.
  if (type === "pointermove" && !movementX && !movementY) return;
  letGoIn(RESTS_MS);
  const pointed = target as Element;
  // Until it is let go, whatever it is: a link, or the first word of what is being selected.
  if (type === "pointerdown") return aimAt(pointed.closest(PRESSED) ?? pointed.closest("[data-follows] *"));
  if (buttons > 0) return;
  const control = pointed.closest(AIMED_AT);
  // On the way to the button beside it.
  if (control === aimed || (!control && aimed?.closest("[data-for-good]")?.contains(pointed))) return;
  aimAt(control);
}

function letGoIn(ms: number): void {
  clearTimeout(resting);
  resting = setTimeout(aimAt, ms, null);
}

/** Only after the finger has left, a tap finds what it is for. What that opens may then move it. */
function release({ type }: Event): void {
  if (aimed?.matches(AIMED_AT)) return;
  if (type === "click" && aimed?.matches(CONTROLS)) aimAt(null);
  else letGoIn(TAP_MS);
}

function aimAt(control: Element | null): void {
  aimed = control;
  aimedIn = control?.parentElement?.closest("[id]")?.id ?? "";
  if (control) return staysHere(control.closest("[data-follows]")!);
  if (held) letGo(held);
  held = undefined;
}
const passive = { capture: true, passive: true };
for (const pointing of ["pointermove", "pointerdown"] as const)
  globalThis.document?.addEventListener(pointing, aim, passive);
for (const end of ["pointerup", "touchend", "click"])
  globalThis.document?.addEventListener(end, release, passive);
