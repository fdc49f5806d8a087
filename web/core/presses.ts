// What has an effect takes a press only once it has stood there for a moment: answers, banners and messages move a page just as
// somebody presses it, and a hand that is on its way can't be called back. All that is remembered is since when each button
// stands where it stands. A press that comes too soon does nothing; that shows on the button and in the console.
//
//   data-again       never waits: paging, steps, the way back, what stops the Vozud
//   data-for-good    always waits for long: it gives leave for all that comes, or it pays
//   data-ranks       a list whose rows change places by themselves: the row that was aimed at opens

import "./double-click";
import { controlAt, doesWhat, functionOf, isSameControl, nowOf } from "./controls";
import { nothingHappens } from "./nothing-happens";

/** All else only shows something: links, rows and cards, what unfolds, opens a menu or closes. */
const ACTS =
  ":is(.btn, .icon-btn, .link-btn, .tool, .acts, .view-switch > *, [role^=menuitem], [type=checkbox], [type=radio]):not(a, [aria-expanded], [aria-haspopup], [data-leave], [data-again])";
const ROWS = "[data-ranks] :is(a[href], [onclick]):not([data-again])";

/** How long a hand may be on its way. */
const SOON_MS = 600;
/** How long somebody waits who sees nothing happen, and presses once more. */
const ONCE_MORE_MS = 1200;
/** What comes so soon after the owner's own press, key or scrolling is their doing. */
const AT_ONCE_MS = 100;
/** A button that moves by less stands: a reply pushes it up line by line, and a sheet rises. */
const NEAR = 30;
const BETWEEN_LOOKS_MS = 100;

interface Stands {
  readonly place: DOMRectReadOnly;
  readonly since: number;
  /** Its owner has brought it there. */
  readonly isOwn: boolean;
}
/** By what they do. */
let stands = new Map<string, readonly Stands[]>();
/** The rows that change places, with those that stood there until a moment ago before them. */
let rows: readonly { readonly row: Element; readonly place: DOMRectReadOnly; readonly until: number }[] = [];

/** When the page has changed: for the first time since it was looked at, and for the last time. */
let changedAt: number | undefined;
let latestAt = Date.now();
let isOwn = true;
let willLook = false;

/** When the owner has done something. */
let ownAt = 0;
let last: { readonly at: number; readonly press: MouseEvent; readonly calls?: string } | undefined;

function changed(): void {
  latestAt = Date.now();
  if (changedAt === undefined) isOwn = latestAt < ownAt + AT_ONCE_MS;
  changedAt ??= latestAt;
  if (!willLook) setTimeout(look, BETWEEN_LOOKS_MS);
  willLook = true;
}

/** The browser tells where everything is once it has drawn the page, which costs it next to nothing. */
function look(): void {
  willLook = false;
  const eye = new IntersectionObserver(([, ...seen]) => {
    eye.disconnect();
    remember(seen.filter(({ boundingClientRect: { width } }) => width > 0));
  });
  // With nothing to look at it would never answer.
  eye.observe(document.documentElement);
  for (const control of document.querySelectorAll(`${ACTS}, ${ROWS}`)) eye.observe(control);
}

function remember(seen: readonly IntersectionObserverEntry[]): void {
  const since = changedAt ?? latestAt;
  changedAt = undefined;
  const now = new Map<string, Stands[]>();
  for (const { target, boundingClientRect: place } of seen) {
    const does = doesWhat(target);
    now.set(does, [...(now.get(does) ?? []), { since, isOwn, ...knownAt(does, place), place }]);
  }
  stands = now;
  const inRows = seen.filter(({ target }) => target.matches(ROWS));
  const before = isOwn ? [] : rows.map((one) => ({ ...one, until: Math.min(one.until, since) }));
  rows = [
    ...before.filter(isRecent),
    ...inRows.map(({ target: row, boundingClientRect: place }) => ({ row, place, until: Infinity })),
  ];
}

const knownAt = (does: string, { x, y }: DOMRectReadOnly): Stands | undefined =>
  stands.get(does)?.find(({ place }) => Math.abs(place.x - x) < NEAR && Math.abs(place.y - y) < NEAR);

const isRecent = ({ until }: { readonly until: number }): boolean => Date.now() < until + SOON_MS;

const isAt = ({ clientX: x, clientY: y }: MouseEvent, place: DOMRectReadOnly, near = 0): boolean =>
  x >= place.left - near && x < place.right + near && y >= place.top - near && y < place.bottom + near;

function hasJustCome(control: Element | null): boolean {
  const now = Date.now();
  // So nothing can stay dead.
  if (now > latestAt + ONCE_MORE_MS) return false;
  const button = [control, (control as HTMLLabelElement | null)?.control].find((one) => one?.matches(ACTS));
  if (!button) return false;
  const place = button.getBoundingClientRect();
  const came = knownAt(doesWhat(button), place) ?? { since: latestAt, isOwn };
  const isNext =
    !!last &&
    came.since >= last.at &&
    (isAt(last.press, place, NEAR) || (!!last.calls && last.calls === functionOf(button)));
  if (isNext || button.matches("[data-for-good]")) return now < came.since + ONCE_MORE_MS;
  return !came.isOwn && now < came.since + SOON_MS;
}

/** The row that stood there when the hand set out, if another one does now. */
function aimedAt(row: Element, press: MouseEvent): Element | undefined {
  const stood = row.matches(ROWS) && rows.find((one) => isRecent(one) && isAt(press, one.place));
  return stood && !isSameControl(stood.row, row) ? stood.row : undefined;
}

/** One sees that the press was held back, and that it can be made again. */
function show(control: Element): void {
  const ring = { outline: "2px solid var(--cf-gold)", outlineOffset: "2px" };
  control.animate([ring, ring], SOON_MS);
}

/** Whether what is being pressed is held back: it is told before a choice that moves the page has been made by it. */
let isHeld = false;

function guard(press: MouseEvent): void {
  const control = controlAt(press.target);
  // The keyboard presses what has the focus.
  const isByHand = press.detail > 0;
  const aimed = control && isByHand && aimedAt(control, press);
  if (aimed || (isByHand && isHeld)) {
    press.preventDefault();
    press.stopImmediatePropagation();
    if (aimed) return (nowOf(aimed) as HTMLElement | undefined)?.click();
    nothingHappens("it has only just come here", control);
    return show(control!);
  }
  const at = Date.now();
  last = { at, press, calls: control ? functionOf(control) : undefined };
  ownAt = at;
  rows = [];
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

function listen(): void {
  const passive = { capture: true, passive: true };
  addEventListener("click", guard, true);
  addEventListener(
    "pointerdown",
    (press) => {
      isHeld = hasJustCome(controlAt(press.target));
      tellOff(press);
    },
    passive,
  );
  // Whoever is typing keeps the cursor.
  addEventListener("mousedown", (press) => isHeld && press.preventDefault(), true);
  for (const type of ["keydown", "input", "wheel", "touchmove"])
    addEventListener(
      type,
      () => {
        ownAt = Date.now();
      },
      passive,
    );
  addEventListener(
    "scroll",
    () => {
      // A page that is thrown goes on by itself for a while, and that is still its owner's doing.
      if (Date.now() < ownAt + AT_ONCE_MS) ownAt = Date.now();
      rows = [];
      changed();
    },
    passive,
  );
  addEventListener("resize", changed);
  // Nobody has seen what came meanwhile.
  document.addEventListener("visibilitychange", changed);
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
