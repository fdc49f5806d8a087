// A list that orders itself leaves its rows where they are while somebody is about to press one: while a finger touches it, or the
// mouse has moved on it of late. A mouse that only lies there holds nothing back. The next drawing puts them in order.

import { keyOf, type Row } from "../drawing/keyed";
import { CONTROLS } from "../input/controls";

const MOUSE_MS = 5000;
/** A finger that comes so soon after a drawing was on its way before. */
const UNSEEN_MS = 350;
/** A list glides on for so long after a finger has left it, and moves with every frame. */
const GLIDES_MS = 3000;
const FRAMES_MS = 100;

let scrolledAt = Number.NEGATIVE_INFINITY;
addEventListener(
  "scroll",
  () => {
    scrolledAt = performance.now();
  },
  { capture: true, passive: true },
);

/** By list. */
const staysUntil = new WeakMap<Element, number>();
/** The very rows that stood there before they moved, and where the list began. */
const before = new WeakMap<Element, { rows: readonly Element[]; top: number; until: number }>();

function watch(list: Element): void {
  let glidesUntil = 0;
  const leave = () => void staysUntil.set(list, 0);
  leave();
  list.addEventListener("pointermove", (event) => {
    const { pointerType, movementX, movementY } = event as PointerEvent;
    if (pointerType === "mouse" && (movementX || movementY))
      staysUntil.set(list, performance.now() + MOUSE_MS);
  });
  const swipe = () => {
    glidesUntil = performance.now() + GLIDES_MS;
  };
  const touch = ({ target }: Event) => {
    staysUntil.set(list, Number.POSITIVE_INFINITY);
    // The row may be drawn anew meanwhile.
    for (const end of ["touchend", "touchcancel"]) target!.addEventListener(end, leave, { once: true });
    target!.addEventListener("touchmove", swipe, { passive: true });
    // Whoever stops a list that glides presses nothing.
    if (performance.now() >= Math.min(glidesUntil, scrolledAt + FRAMES_MS)) putBack(list);
  };
  list.addEventListener("touchstart", touch, { passive: true });
}

/** What the finger was aimed at is under it again. */
function putBack(list: Element): void {
  const stood = before.get(list);
  if (!stood || performance.now() >= stood.until) return;
  list.replaceChildren(...stood.rows);
  // Whoever has just come back is led along with what they had opened (left-off.ts).
  for (let area = list.parentElement; area; area = area.parentElement)
    area.scrollTop += list.getBoundingClientRect().top - stood.top;
}

const canBePressed = (row: Element): boolean => row.matches(CONTROLS) || row.querySelector(CONTROLS) !== null;

/** These rows in the order in which they are to be drawn now. A new one puts all in order. */
export function staying(list: Element, rows: readonly Row[]): readonly Row[] {
  if (!staysUntil.has(list)) watch(list);
  const places = new Map([...list.children].map((row, i) => [keyOf(row), i]));
  const isNew = ({ key }: Row) => !places.has(key);
  if (performance.now() < staysUntil.get(list)! && !rows.some(isNew))
    return [...rows].sort((a, b) => places.get(a.key)! - places.get(b.key)!);
  // Nobody had aimed at "载入中…", nor at where there was nothing.
  const moves = [...list.children].some(
    (row, i) => i < rows.length && keyOf(row) !== rows[i]!.key && canBePressed(row),
  );
  // Of several drawings in a row nobody has seen but what stood there before the first.
  if (moves && performance.now() >= (before.get(list)?.until ?? 0))
    before.set(list, {
      rows: [...list.children],
      top: list.getBoundingClientRect().top,
      until: performance.now() + UNSEEN_MS,
    });
  return rows;
}
