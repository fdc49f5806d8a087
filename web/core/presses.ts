// A press means what lay under the finger. The panel remembers how its page lay, from one change to the next (how-it-lay.ts). If
// something else lay under the finger, or just beside it, since the hand set out (0.6 s ago at most), what has an effect takes no
// press. A hand sets out after the last letter and the last scrolling. Menus and composers are known by heart: there, what the
// owner's own press has brought takes the next one at once. When nothing happens, that shows on the button and in the console.
//
//   data-again       never waits, and is also pressed where it lay until just now: paging, the way back, what stops the Vozud
//   data-for-good    always waits until it was read: it gives leave, pays, or can't be taken back
//   data-ranks       a list whose rows change places by themselves: the row that was aimed at opens

import { controlAt, doesWhat, findDoing } from "./controls";
import { isNear } from "./double-click";
import {
  AT_ONCE_MS,
  drawnAt,
  isAt,
  layThere,
  liesAt,
  look,
  ON_ITS_WAY_MS,
  ownersDoing,
  ROWS,
  standsSince,
} from "./how-it-lay";
import { nothingHappens } from "./nothing-happens";

/** All else only shows something: links, rows and cards, what unfolds, opens a menu or closes. */
const ACTS =
  ":is(.btn, .icon-btn, .link-btn, .tool, .acts, .view-switch > *, [role^=menuitem], [type=checkbox], [type=radio]):not(a, [aria-expanded], [aria-haspopup], [data-leave])";
const NEVER_WAITS = "[data-again], [data-leave], .stop";
/** It takes a press as soon as another one has brought it, wherever it comes. */
const BY_HEART = "[role^=menuitem], .composer *, .mc *";
/** What is pressed also where it lay until just now. */
const FOLLOWS = `${NEVER_WAITS}, ${ROWS}`;

/** How long somebody waits who sees nothing happen, and presses once more, or who reads what they pay. */
const ONCE_MORE_MS = 1200;
/** Whoever only has to press what the mouse rests on has seen it by then. */
const SEEN_MS = 250;

/** The last press that had an effect. */
let last: { readonly at: number; readonly press: MouseEvent; readonly does: string } | undefined;
let heldAt = 0;
/** The last letter and the last scrolling: a hand sets out after them. */
let busyAt = 0;
let mouseMovedAt = 0;

const setOutAt = (): number => Math.max(busyAt, performance.now() - ON_ITS_WAY_MS);

/** A label and its field are one. */
const isA = (control: Element, kind: string): boolean =>
  control.matches(kind) || !!(control as HTMLLabelElement).control?.matches(kind);

/** From when on a press there counts. */
function countsFrom(control: Element, does: string, press: MouseEvent): number {
  if (!isA(control, ACTS) || isA(control, NEVER_WAITS)) return 0;
  const isSoon = last && performance.now() < last.at + ONCE_MORE_MS;
  // What was pressed last can be pressed again, wherever it is by now.
  if (isSoon && does === last!.does) return 0;
  const since = standsSince(press, does);
  const from = [0];
  // Whoever goes on tapping hasn't read it.
  if (isA(control, "[data-for-good]")) from.push(Math.max(since, heldAt) + ONCE_MORE_MS);
  if (isA(control, ".danger")) from.push(since + ON_ITS_WAY_MS);
  if (isSoon && last!.at > busyAt && since >= last!.at && isNear(press, last!.press))
    from.push(since + ONCE_MORE_MS);
  const other = layThere(press, does, { since: setOutAt(), evenOwn: !isA(control, BY_HEART) });
  if (other) from.push(other.until + ON_ITS_WAY_MS);
  return Math.max(...from);
}

/** What has gone elsewhere while the hand was on its way, and is meant all the same. */
function goneElsewhere(control: Element | null, does: string, press: MouseEvent): Element | undefined {
  if (control && isA(control, NEVER_WAITS)) return undefined;
  const stop = findDoing(layThere(press, does, { since: setOutAt() })?.does);
  if (stop?.matches(NEVER_WAITS)) return stop;
  const row = control?.closest(ROWS);
  if (!row) return undefined;
  const rests =
    performance.now() > mouseMovedAt + ON_ITS_WAY_MS && (press as PointerEvent).pointerType === "mouse";
  const since = rests ? performance.now() - SEEN_MS : setOutAt();
  return findDoing(layThere(press, doesWhat(row), { since, rows: true })?.does);
}

/** What is under the finger, from when on it may be pressed, and what is meant in its place. */
function ask(press: MouseEvent) {
  look();
  const control = controlAt(press.target);
  const does = control ? doesWhat(control) : "";
  const from = control ? countsFrom(control, does, press) : 0;
  const meant = goneElsewhere(control, does, press);
  return { press, control, does, from, isHeld: performance.now() < from, meant };
}

/** What the finger came down on. */
let down: ReturnType<typeof ask> | undefined;

function begin(press: PointerEvent): void {
  down = ask(press);
  if (isOnScrollBar(press)) scrollsAt = performance.now();
  tellOff(press);
}

/** What the finger came down on, if it lies there still, drawn anew, or has gone elsewhere and is meant all the same. */
function stillMeant({ press: began, does, isHeld }: ReturnType<typeof ask>, press: MouseEvent) {
  look();
  const now = isNear(began, press) ? findDoing(does) : undefined;
  const isThere = !isHeld && liesAt(press, does);
  return isThere || now?.matches(FOLLOWS) ? (now as HTMLElement | undefined) : undefined;
}

/** A browser makes no click of it if what the mouse came down on has gone meanwhile. */
function leave(press: MouseEvent): void {
  const came = down;
  if (came?.control?.isConnected !== false) return;
  setTimeout(() => {
    if (down !== came) return;
    down = undefined;
    stillMeant(came, press)?.click();
  });
}

function end(press: MouseEvent): void {
  // The keyboard presses what has the focus.
  if (press.detail === 0) return ownersDoing();
  const came = down;
  down = undefined;
  const control = controlAt(press.target);
  const isSame = control && (came?.control === control || came?.does === doesWhat(control));
  // It must still be there when the finger leaves. If that came down on nothing, the click is asked about.
  const hasGone = came?.control && !isSame;
  const asked = came && (isSame || came.meant) ? came : ask(press);
  const meant = asked.meant ?? (hasGone ? stillMeant(came, press) : undefined);
  if (!meant && !asked.isHeld && !(hasGone && control)) {
    // What has changed before isn't their doing.
    look();
    last = { at: performance.now(), press, does: control ? doesWhat(control) : "" };
    return ownersDoing();
  }
  press.preventDefault();
  press.stopImmediatePropagation();
  if (meant) return (meant as HTMLElement).click();
  heldAt = performance.now();
  nothingHappens("it has only just come here", control);
  show(control!, Math.max(asked.from - heldAt, ON_ITS_WAY_MS));
}

/** One sees that the press was held back, and from when on it counts. */
function show(control: Element, ms: number): void {
  const ring = { outline: "2px solid var(--cf-gold)", outlineOffset: "2px" };
  control.animate([ring, ring], ms);
}

/** Browsers look through what is inert, and say nothing of what is switched off. */
function tellOff(press: PointerEvent): void {
  const inert = [...document.querySelectorAll("[inert]")];
  const part = inert.find((one) => isAt(press, one.getBoundingClientRect()));
  const off = part ?? (press.target as Element).closest(":disabled");
  if (off) nothingHappens("it is switched off, or waits for an answer", off);
}

/** On a scroll bar the press is all that is heard of the mouse. */
function isOnScrollBar({ target, offsetX, offsetY }: PointerEvent): boolean {
  const { clientWidth, clientHeight } = target as Element;
  return clientWidth > 0 && (offsetX >= clientWidth || offsetY >= clientHeight);
}

function type(): void {
  const busy = () => (busyAt = performance.now());
  busy();
  // They see what comes of it with the next frame.
  requestAnimationFrame(() => setTimeout(busy));
  ownersDoing();
}

/** When the owner's hand has last moved what scrolls, and when that has last moved. */
let scrollsAt = 0;
let scrolledAt = 0;

function scroll(): void {
  const now = performance.now();
  // A page that is thrown goes on by itself for a while. One that follows what is being written moves when that is drawn.
  const goesOn = now < busyAt + AT_ONCE_MS && drawnAt <= scrolledAt;
  scrolledAt = now;
  if (now < scrollsAt + AT_ONCE_MS || goesOn) type();
}

function listen(): void {
  const passive = { capture: true, passive: true };
  addEventListener("pointerdown", begin, passive);
  addEventListener("mouseup", leave, true);
  addEventListener("click", end, true);
  // Whoever is typing keeps the cursor.
  addEventListener("mousedown", (press) => down?.isHeld && press.preventDefault(), true);
  addEventListener("keydown", type, passive);
  // Of a switch or a choice it is no more than an event.
  addEventListener("input", (event) => event instanceof InputEvent && type(), passive);
  for (const moving of ["wheel", "touchmove"])
    addEventListener(moving, () => (scrollsAt = performance.now()), passive);
  addEventListener("scroll", scroll, passive);
  addEventListener("contextmenu", ownersDoing, passive);
  const move = ({ movementX, movementY }: PointerEvent) => {
    if (movementX || movementY) mouseMovedAt = performance.now();
  };
  addEventListener("pointermove", move, passive);
}
// Pages that are read without a browser have nobody who presses.
if (globalThis.document) listen();
