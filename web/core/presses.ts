// What has an effect takes a press only if it was what the hand set out for. Answers, banners and messages move a page just as
// somebody presses it, and a hand that is on its way can't be called back: a press means what stood there a moment ago. If
// something else stands there by now, nothing happens; that shows on the button and in the console.
//
//   data-again       never waits: paging, steps, the way back, what stops the Vozud
//   data-for-good    always waits until it was read: it gives leave, or it pays
//   data-ranks       a list whose rows change places by themselves: the row that was aimed at opens

import "./double-click";
import { CONTROLS, controlAt, doesWhat } from "./controls";
import { nothingHappens } from "./nothing-happens";

/** All else only shows something: links, rows and cards, what unfolds, opens a menu or closes. */
const ACTS =
  ":is(.btn, .icon-btn, .link-btn, .tool, .acts, .view-switch > *, [role^=menuitem], [type=checkbox], [type=radio]):not(a, [aria-expanded], [aria-haspopup], [data-leave], [data-again])";
const ROWS = "[data-ranks] :is(a[href], [onclick]):not([data-again])";

/** How long a hand may be on its way. */
const SOON_MS = 600;
/** How long somebody waits who sees nothing happen, and presses once more. */
const ONCE_MORE_MS = 1200;
/** Where they press then. */
const NEAR = 20;
/** What comes so soon after the owner's own press, key or scrolling is their doing. */
const AT_ONCE_MS = 100;
/** What moves by less stands: a reply pushes it up line by line, and a sheet rises. */
const STEP = 30;
const BETWEEN_LOOKS_MS = 100;

interface Stands {
  /** Pages that were left aren't kept for it. */
  readonly control: WeakRef<Element>;
  readonly does: string;
  /** What the row around it does, where rows change places. */
  readonly row: string | null;
  readonly place: DOMRect;
  readonly since: number;
  readonly until: number;
}
/** What can be pressed, and where until a moment ago something else could; what is inside another comes after it. */
let standing: readonly Stands[] = [];

/** When the page has changed: for the first time since it was looked at, and for the last time. */
let changedAt: number | undefined;
let latestAt = Date.now();
let isOwn = true;
let willLook = false;

/** When the owner has done something, and their press if it was that. */
let ownAt = 0;
let last: { readonly at: number; readonly press: MouseEvent } | undefined;
let heldAt = 0;

function changed(): void {
  latestAt = Date.now();
  if (changedAt === undefined) isOwn = latestAt < ownAt + AT_ONCE_MS;
  changedAt ??= latestAt;
  if (!willLook) setTimeout(look, BETWEEN_LOOKS_MS);
  willLook = true;
}

function rowOf(control: Element): string | null {
  const row = control.closest(ROWS);
  return row && doesWhat(row);
}

const isStill = ({ until }: Stands): boolean => until === Infinity;
const isRecent = ({ until }: Stands): boolean => Date.now() < until + SOON_MS;

function look(): void {
  willLook = false;
  if (changedAt === undefined || document.hidden) return;
  const since = changedAt;
  changedAt = undefined;
  const before = standing.filter(isStill);
  const now: Stands[] = [];
  const stayed = new Set<Stands>();
  for (const control of document.querySelectorAll(CONTROLS)) {
    // Measured, what the browser hasn't drawn yet would be drawn.
    if (control.checkVisibility?.({ contentVisibilityAuto: true }) === false) continue;
    const place = control.getBoundingClientRect();
    const hit = document.elementFromPoint(place.x + place.width / 2, place.y + place.height / 2);
    if (!hit || !control.contains(hit)) continue;
    const does = doesWhat(control);
    const known = before.find(
      (one) => (one.does === does || one.control.deref() === control) && isStep(one.place, place),
    );
    if (known) stayed.add(known);
    now.push({
      control: new WeakRef(control),
      does,
      row: rowOf(control),
      place,
      since: known?.since ?? since,
      until: Infinity,
    });
  }
  const gone = before.filter((one) => !stayed.has(one)).map((one) => ({ ...one, until: since }));
  const recent = [...standing.filter((one) => !isStill(one)), ...gone].filter(isRecent);
  const isByPress = last !== undefined && since < last.at + AT_ONCE_MS;
  // What an answered row lets close up moves by itself: whoever goes on aims at where the next row stood.
  const moved = now.filter((one) => one.since === since);
  const hasClosedUp = ({ does, place }: Stands) =>
    moved.some((one) => one.does === does && (one.place.y < place.y || one.place.x < place.x));
  const meant = isOwn ? recent.filter((one) => isByPress && hasClosedUp(one)) : recent;
  standing = [...meant, ...now];
}

const isStep = (a: DOMRect, b: DOMRect): boolean => Math.abs(a.x - b.x) < STEP && Math.abs(a.y - b.y) < STEP;

const isAt = ({ clientX: x, clientY: y }: MouseEvent, place: DOMRect, near = 0): boolean =>
  x >= place.left - near && x < place.right + near && y >= place.top - near && y < place.bottom + near;

/** What stood where somebody presses, until it went or moved a moment ago by itself. */
const stoodAt = (press: MouseEvent, isOther: (one: Stands) => boolean): Stands | undefined =>
  standing.findLast((one) => !isStill(one) && isRecent(one) && isAt(press, one.place) && isOther(one));

function isTooSoon(control: Element | null, press: MouseEvent): boolean {
  const button = [control, (control as HTMLLabelElement | null)?.control].find((one) => one?.matches(ACTS));
  if (!button) return false;
  const now = Date.now();
  const since = standing.find((one) => isStill(one) && one.control.deref() === control)?.since ?? latestAt;
  // Whoever goes on tapping hasn't read it.
  if (button.matches("[data-for-good]")) return now < Math.max(since, heldAt) + ONCE_MORE_MS;
  // So nothing can stay dead.
  if (now > latestAt + ONCE_MORE_MS) return false;
  const does = doesWhat(control!);
  const isOther = (one: Stands) => one.does !== does;
  const isNext = last && since >= last.at && isAt(last.press, button.getBoundingClientRect(), NEAR);
  return isNext ? now < since + ONCE_MORE_MS : !!stoodAt(press, isOther);
}

/** One sees that the press was held back, and that it can be made again. */
function show(control: Element): void {
  const ring = { outline: "2px solid var(--cf-gold)", outlineOffset: "2px" };
  control.animate([ring, ring], SOON_MS);
}

/** What becomes of the press under way. It is told before a choice that moves the page has been made by it. */
let isHeld = false;
let aimedAt: string | null | undefined;

function begin(press: PointerEvent): void {
  look();
  // On a scroll bar it is all that is heard of it.
  ownAt = Date.now();
  const control = controlAt(press.target);
  isHeld = isTooSoon(control, press);
  const row = control && rowOf(control);
  aimedAt = row && stoodAt(press, (one) => !!one.row && one.row !== row)?.row;
  tellOff(press);
}

function end(press: MouseEvent): void {
  // The keyboard presses what has the focus.
  const isByHand = press.detail > 0;
  if (isByHand && (isHeld || aimedAt)) {
    press.preventDefault();
    press.stopImmediatePropagation();
    if (aimedAt)
      return [...document.querySelectorAll<HTMLElement>(ROWS)]
        .find((row) => doesWhat(row) === aimedAt)
        ?.click();
    heldAt = Date.now();
    const control = controlAt(press.target);
    nothingHappens("it has only just come here", control);
    return show(control!);
  }
  ownAt = Date.now();
  last = { at: ownAt, press };
  // What comes from now on comes after it.
  changedAt = undefined;
}

/** Browsers look through what is inert, and say nothing of what is switched off. */
function tellOff(press: PointerEvent): void {
  const inert = [...document.querySelectorAll("[inert]")];
  const part = inert.find((one) => isAt(press, one.getBoundingClientRect()));
  const off = part ?? (press.target as Element).closest(":disabled");
  if (off) nothingHappens("it is switched off, or waits for an answer", off);
}

function type(): void {
  ownAt = Date.now();
}

/** Whoever scrolls doesn't press once more. */
function move(): void {
  ownAt = Date.now();
  last = undefined;
}

function scroll(): void {
  // A page that is thrown goes on by itself for a while, and that is still its owner's doing.
  if (Date.now() < ownAt + AT_ONCE_MS) ownAt = Date.now();
  // By whatever means: they mean the row that they see now.
  standing = standing.map((one) => ({ ...one, row: null }));
  changed();
}

function comeBack(): void {
  // Nobody has seen what came meanwhile.
  changedAt = undefined;
  changed();
}

function listen(): void {
  const passive = { capture: true, passive: true };
  addEventListener("pointerdown", begin, passive);
  addEventListener("click", end, true);
  // Whoever is typing keeps the cursor.
  addEventListener("mousedown", (press) => isHeld && press.preventDefault(), true);
  for (const typing of ["keydown", "input"]) addEventListener(typing, type, passive);
  for (const moving of ["wheel", "touchmove"]) addEventListener(moving, move, passive);
  addEventListener("scroll", scroll, passive);
  addEventListener("resize", changed);
  document.addEventListener("visibilitychange", comeBack);
  new MutationObserver(changed).observe(document, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ["class", "style", "hidden", "open", "inert"],
  });
}
// Pages that are read without a browser have nobody who presses.
if (globalThis.document) listen();
