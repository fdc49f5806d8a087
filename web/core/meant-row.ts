// Messages come in, and the rows of a list change places just as its owner presses one. For a moment a press still opens the
// row that stood there before, unless they have moved on since and know what they press.

import { keyOf, type Row } from "./keyed";

/** How long a press may have been on its way. */
const ON_ITS_WAY_MS = 600;

/** What stood there for less was never aimed at, such as the order that a page had when it was left. */
const SEEN_MS = 400;

interface Place {
  readonly key: string | undefined;
  readonly top: number;
  readonly bottom: number;
}

/** By list, how its rows stood before each of the latest changes. */
const before = new WeakMap<Element, { readonly at: number; readonly places: readonly Place[] }[]>();

/** Since when its rows have stood as they do. */
const stood = new WeakMap<Element, number>();

/** Call it right before these rows are drawn. */
export function keepPlaces(list: Element, rows: readonly Row[]): void {
  const next = new Map(rows.map(({ key }, i) => [key, i]));
  const now = [...(list.children as Iterable<HTMLElement>)];
  if (!stood.has(list)) stood.set(list, Date.now());
  if (now.every((row, i) => next.get(keyOf(row) ?? "") === i)) return;
  const isSeen = Date.now() > stood.get(list)! + SEEN_MS;
  stood.set(list, Date.now());
  if (!isSeen) return;
  // Nobody has aimed at a heading, or at a word that the rest still loads.
  const pressed = now.filter((row) => row.onclick);
  const places = pressed.map((row) => {
    const { top, bottom } = row.getBoundingClientRect();
    return { key: keyOf(row), top, bottom };
  });
  if (!before.has(list)) wire(list);
  before.get(list)!.push({ at: Date.now(), places });
}

function wire(list: Element): void {
  before.set(list, []);
  const forget = () => before.set(list, []);
  list.addEventListener("wheel", forget, { passive: true });
  list.addEventListener("touchmove", forget, { passive: true });
  list.addEventListener("pointermove", (event) => {
    const { movementX, movementY, pointerType } = event as PointerEvent;
    if (pointerType !== "touch" && (movementX || movementY)) forget();
  });
  list.addEventListener("click", (event) => openMeant(event as MouseEvent, list), true);
}

function openMeant(event: MouseEvent, list: Element): void {
  const recent = before.get(list)!.filter(({ at }) => Date.now() < at + ON_ITS_WAY_MS);
  // What the owner brings about by this press is no surprise to them.
  setTimeout(() => before.set(list, []));
  const meant = recent[0]?.places.find(({ top, bottom }) => event.clientY >= top && event.clientY < bottom);
  // The keyboard presses what has the focus.
  if (!meant || event.detail === 0) return;
  const row = [...(list.children as Iterable<HTMLElement>)].find((one) => keyOf(one) === meant.key);
  if (row?.contains(event.target as Element)) return;
  event.preventDefault();
  event.stopPropagation();
  row?.click();
}
