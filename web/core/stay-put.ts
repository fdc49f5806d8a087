// A list that orders itself leaves its rows where they are while somebody is about to press one: while a finger touches it, or the
// mouse has moved on it of late. A mouse that only lies there holds nothing back. The next drawing puts them in order.

import { keyOf, type Row } from "./keyed";

const MOUSE_MS = 5000;
/** By list. */
const staysUntil = new WeakMap<Element, number>();

function watch(list: Element): void {
  const leave = () => void staysUntil.set(list, 0);
  leave();
  list.addEventListener("pointermove", (event) => {
    const { pointerType, movementX, movementY } = event as PointerEvent;
    if (pointerType === "mouse" && (movementX || movementY))
      staysUntil.set(list, performance.now() + MOUSE_MS);
  });
  const touch = ({ target }: Event) => {
    staysUntil.set(list, Number.POSITIVE_INFINITY);
    // The row may be drawn anew meanwhile.
    for (const end of ["touchend", "touchcancel"]) target!.addEventListener(end, leave, { once: true });
  };
  list.addEventListener("touchstart", touch, { passive: true });
}

/** These rows in the order in which they are to be drawn now. A new one puts all in order. */
export function staying(list: Element, rows: readonly Row[]): readonly Row[] {
  if (!staysUntil.has(list)) watch(list);
  const places = new Map([...list.children].map((row, i) => [keyOf(row), i]));
  const isNew = ({ key }: Row) => !places.has(key);
  if (performance.now() >= staysUntil.get(list)! || rows.some(isNew)) return rows;
  return [...rows].sort((a, b) => places.get(a.key)! - places.get(b.key)!);
}
