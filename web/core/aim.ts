// A press does what stood under the finger when its owner decided to press, or nothing. Answers, banners and messages move a
// page just as somebody presses it, and a hand that is on its way can't be called back: so the panel remembers for a moment
// which control stood where, and holds back a press that hits another one. That shows on the control and in the console.
//
//   data-again       several quick presses are meant: paging, steps
//   data-for-good    what can't easily be taken back takes no press until it has stood there for a while
//   data-follows     a list whose rows change places by themselves: a row that has moved away is still the one that opens

import { CONTROLS, callOf, controlAt, doesWhat, isSameControl } from "./controls";
import { nothingHappens } from "./nothing-happens";

/** How long a press may have been on its way. */
const ON_ITS_WAY_MS = 600;
/** What stood there for less was never aimed at. */
const SEEN_MS = 200;
/** What comes so soon after the owner's own press, key or letter is their doing. */
const OWN_MS = 100;
/** Whoever moves the mouse sees where it goes, and knows what has changed so long before. */
const KNOWN_MS = 400;
const FOR_GOOD_MS = 1500;
/** Who presses again at the same place means what was there, until something else has stood there for so long. */
const ONCE_MORE_MS = 1500;
/** As far as a hand trembles. */
const NEAR = 30;
const FIRST_SCREEN_MS = 1000;
/** A page that goes on changing is looked at this often. */
const BETWEEN_LOOKS_MS = 100;

/** A press on these only puts the cursor there. */
const WRITTEN_IN =
  "textarea, input:not([type=checkbox], [type=radio], [type=button], [type=submit], [type=file])";

const isIn = (controls: readonly Element[], control: Element): boolean =>
  controls.some((one) => isSameControl(one, control));

/** Where the controls stood, from a change of the page until the next one. */
interface Look {
  readonly since: number;
  /** The owner's own press has brought it about. */
  readonly isOwn: boolean;
  readonly stands: readonly IntersectionObserverEntry[];
}
let looks: readonly Look[] = [];

/** Since when the controls that hold for good stand where they do, by what they do. */
let forGood = new Map<string, { readonly since: number; readonly place: string }>();

/** Since when the page may look otherwise than in the last of them. */
let changedAt: number | undefined;
let isOwn = false;

/** What the owner does. */
const own = {
  typedAt: 0,
  movedAt: 0,
  scrolledAt: 0,
  pressedAt: 0,
  pressed: null as Element | null,
  /** The daemon is asked for what was pressed. */
  isDeed: false,
};

/** The last press, as long as its owner hasn't gone on from its place. */
interface Last extends Point {
  /** A question, for one. */
  readonly layer: Element | null;
}
let last: Last | null = null;

/** What was pressed takes a while. */
export function pressTakesTime(control: Element): void {
  if (own.pressed && isSameControl(control, own.pressed)) own.isDeed = true;
}

let address = "";
let nextLook: ReturnType<typeof setTimeout> | undefined;
let forgetting: ReturnType<typeof setTimeout> | undefined;
let eye: IntersectionObserver | undefined;

/** Nobody has aimed at anything on a page that has only just opened. */
function forgetOtherPages(): void {
  if (address === location.hash) return;
  address = location.hash;
  looks = [];
  last = null;
}

/** Nor at what lay below something that the owner has just opened. */
export function layerOpens(): void {
  if (Date.now() > own.pressedAt + ON_ITS_WAY_MS) return;
  looks = [];
  last = null;
}

function changed(): void {
  const now = Date.now();
  changedAt ??= now;
  if (now < own.pressedAt + OWN_MS) isOwn = true;
  // What they are looking for while they type comes to where they look.
  else if (now < own.typedAt + OWN_MS) looks = [];
  nextLook ??= setTimeout(look, BETWEEN_LOOKS_MS);
}

/** The browser tells where everything is once it has drawn the page, which costs it next to nothing. */
function look(): void {
  nextLook = undefined;
  eye?.disconnect();
  const top = [...document.querySelectorAll("[aria-modal=true]")].at(-1) ?? document.body;
  const controls = top.querySelectorAll(CONTROLS);
  eye = new IntersectionObserver(remember);
  for (const control of controls) eye.observe(control);
  // With nothing to look at it would never answer.
  if (controls.length === 0) remember([]);
}

function remember(entries: readonly IntersectionObserverEntry[]): void {
  eye?.disconnect();
  forgetOtherPages();
  const now = Date.now();
  const since = changedAt ?? now;
  const before = looks.filter((_, i) => (looks[i + 1]?.since ?? now) > now - FOR_GOOD_MS);
  // Out of sight it has no area to hit, and may move up from there all the same.
  const stands = entries.filter(({ boundingClientRect: { width } }) => width > 0);
  forGood = new Map(
    stands
      .filter(({ isIntersecting, target }) => isIntersecting && target.matches("[data-for-good]"))
      .map(({ target, boundingClientRect: { x, y } }) => {
        const [does, place] = [doesWhat(target), `${x} ${y}`];
        const before = forGood.get(does);
        return [does, before?.place === place ? before : { since, place }];
      }),
  );
  looks = [...before, { since, isOwn, stands }];
  // What has changed since is seen next time.
  changedAt = nextLook && now;
  isOwn = false;
  // A page that rests holds on to nothing that is gone.
  clearTimeout(forgetting);
  forgetting = setTimeout(() => {
    looks = looks.slice(-1);
  }, FOR_GOOD_MS);
}

interface Point {
  readonly x: number;
  readonly y: number;
}
interface Press extends Point {
  readonly at: number;
  readonly isMouse: boolean;
}
let down: Press = { at: 0, x: 0, y: 0, isMouse: false };

const isAt = ({ x, y }: Point, { left, right, top, bottom }: DOMRectReadOnly): boolean =>
  x >= left && x < right && y >= top && y < bottom;

/** The controls that stand somewhere, from the inside out. */
function controlsAt({ x, y }: Press): Element[] {
  const found: Element[] = [];
  let control = controlAt(document.elementFromPoint(x, y));
  for (; control; control = controlAt(control.parentElement)) found.push(control);
  return found;
}

/** What stood at one point, from a change of the page until the next one. */
interface Span {
  readonly since: number;
  readonly until: number;
  readonly isOwn: boolean;
  readonly controls: readonly Element[];
}

const spansAt = (press: Press): Span[] =>
  looks.map(({ since, isOwn, stands }, i) => {
    const there = stands.filter((one) => isAt(press, one.intersectionRect));
    const until = looks[i + 1]?.since ?? changedAt ?? press.at;
    return { since, until, isOwn, controls: there.map(({ target }) => controlAt(target)!) };
  });

/** What one may have aimed at: it stood there for a while, and until a moment ago. */
function seenIn(spans: readonly Span[], since: number): Element[] {
  const isSeen = (control: Element) => {
    const its = spans.filter(({ controls }) => isIn(controls, control));
    const ms = its.reduce((sum, span) => sum + span.until - span.since, 0);
    return ms >= SEEN_MS && its.at(-1)!.until > since;
  };
  return spans.flatMap(({ controls }) => controls).filter(isSeen);
}

/**
 * What their own press has brought there is what they wanted. But where it has asked the daemon for something, they can't have
 * known what else moves up then, nor that another device has done what they are about to do, so that its opposite comes.
 */
function isUnforeseen(control: Element, before: readonly Look[]) {
  const wasElsewhere = before.some(({ stands }) =>
    isIn(
      stands.map(({ target }) => target),
      control,
    ),
  );
  const [, subject] = callOf(control);
  return (meant: Element) =>
    own.isDeed && (wasElsewhere || meant === own.pressed || (subject !== "" && callOf(meant)[1] === subject));
}

const layerOf = (control: Element): Element | null => control.closest("[aria-modal=true]");

const isNear = (a: Point, b: Point): boolean => Math.abs(a.x - b.x) < NEAR && Math.abs(a.y - b.y) < NEAR;

/**
 * A hand that sees nothing happen presses once more. By then the next row has moved up, the opposite has come, or the row itself
 * is there; or a question is gone, and what lay below it is there.
 */
function isOnceMore(control: Element, press: Press): boolean {
  if (!last || !isNear(last, press)) return false;
  if (last.layer && last.layer !== layerOf(control)) return true;
  const [name, subject] = callOf(own.pressed!);
  const [, about = ""] = subject.split('"');
  // A link in the same row names it, too.
  return own.isDeed && about !== "" && (callOf(control)[0] === name || doesWhat(control).includes(about));
}

interface Held {
  readonly why: string;
  /** What the press was meant for. */
  readonly meant?: Element;
}

/** Undefined when the press was meant for this control. */
function heldBack(control: Element, press: Press): Held | undefined {
  forgetOtherPages();
  const { at, isMouse } = press;
  if (control.matches("[data-stays]")) return { why: "what was done here stays until its owner goes on" };
  if (control.matches("[data-for-good]") && at < (forGood.get(doesWhat(control))?.since ?? at) + FOR_GOOD_MS)
    return { why: "it holds for good, and has only just come here" };
  const spans = spansAt(press);
  const without = spans.findLastIndex(({ controls }) => !isIn(controls, control));
  const came = spans[without + 1];
  const known = Math.max(at - ON_ITS_WAY_MS, isMouse ? own.movedAt - KNOWN_MS : 0);
  if (without < 0) return undefined;
  const cameAt = came?.since ?? changedAt ?? at;
  if (at < cameAt + ONCE_MORE_MS && isOnceMore(control, press))
    return { why: "something else was pressed here just before", meant: own.pressed! };
  if (cameAt <= known) return undefined;

  const seen = seenIn(spans.slice(0, without + 1), known);
  if (isIn(seen, control)) return undefined;
  // On a phone a press beside a control counts for the nearest one: what it was beside stands there still.
  const here = controlsAt(press);
  const ownAt = spans.findLastIndex(({ isOwn }, i) => isOwn && i <= without + 1);
  const sinceOwn = spans.slice(Math.max(ownAt, 0), without + 1).flatMap(({ controls }) => controls);
  const isUnforeseenFor = isUnforeseen(control, looks.slice(0, without + 1));
  const meant = seen.findLast(
    (one) => (isIn(here, control) || !isIn(here, one)) && (isIn(sinceOwn, one) || isUnforeseenFor(one)),
  );
  if (meant) return { why: "another control stood here a moment ago", meant };
  const isAlert = !!control.closest("[role=alert]") && !came?.isOwn;
  return isAlert ? { why: "it has only just appeared" } : undefined;
}

/** One sees that the press was held back, and that it can be made again. */
function show(control: Element): void {
  const ring = { outline: "2px solid var(--cf-gold)", outlineOffset: "2px" };
  control.animate([ring, ring], ON_ITS_WAY_MS);
}

/** The control that is pressed by hand, and why it is held back. */
function pressOf(event: MouseEvent): { control?: Element; held?: Held } {
  const control = controlAt(event.target);
  // The keyboard presses what has the focus.
  if (!control || event.detail === 0) return {};
  const field = (control as HTMLLabelElement).control ?? control;
  return control.matches("[data-again]") || field.matches(WRITTEN_IN)
    ? { control }
    : { control, held: heldBack(control, down) };
}

/** Browsers look through what is inert, and so a press on it hits whatever it stands in. */
function tellInert(): void {
  const parts = [...document.querySelectorAll("[inert]")];
  const part = parts.find((one) => isAt(down, one.getBoundingClientRect()));
  if (part)
    nothingHappens("this part of the page is inert: it is switched off, or waits for an answer", part);
}

function guard(event: MouseEvent): void {
  const { control, held } = pressOf(event);
  if (event.detail > 0) tellInert();
  if (!control) return;
  if (!held) {
    Object.assign(own, { pressedAt: Date.now(), pressed: control, isDeed: false });
    const { x, y } = down;
    // Who closes something knows what lies below.
    const layer = control.matches("[data-leave]") ? null : layerOf(control);
    last = { x, y, layer };
    return;
  }
  event.preventDefault();
  event.stopImmediatePropagation();
  const { why, meant } = held;
  const rows = control.closest("[data-follows]")?.querySelectorAll<HTMLElement>(CONTROLS) ?? [];
  const moved = meant && [...rows].find((row) => isSameControl(row, meant));
  if (moved) return moved.click();
  nothingHappens(why, control);
  show(control);
}

function listen(): void {
  const passive = { capture: true, passive: true };
  addEventListener(
    "pointerdown",
    ({ clientX: x, clientY: y, pointerType }) => {
      down = { at: Date.now(), x, y, isMouse: pointerType === "mouse" };
    },
    passive,
  );
  addEventListener(
    "pointermove",
    ({ buttons, movementX, movementY, clientX: x, clientY: y }) => {
      if (buttons === 0 && (movementX || movementY)) own.movedAt = Date.now();
      if (last && !isNear(last, { x, y })) last = null;
    },
    passive,
  );
  addEventListener("click", guard, true);
  // Whoever is typing keeps the cursor, and a list to choose from stays closed.
  addEventListener("mousedown", (event) => pressOf(event).held && event.preventDefault(), true);
  for (const type of ["keydown", "input"])
    addEventListener(
      type,
      () => {
        own.typedAt = Date.now();
      },
      passive,
    );
  // A page that is thrown goes on by itself for a while, and that is still its owner's doing.
  for (const type of ["wheel", "touchmove", "scroll"])
    addEventListener(
      type,
      () => {
        const now = Date.now();
        if (type !== "scroll" || now < own.scrolledAt + OWN_MS) {
          own.scrolledAt = now;
          looks = [];
          last = null;
        }
        changed();
      },
      passive,
    );
  addEventListener("resize", changed);
  // The first screen comes first; nobody has aimed at anything there yet.
  setTimeout(() => {
    changed();
    new MutationObserver(changed).observe(document, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
      attributeFilter: ["class", "style", "hidden", "open", "inert"],
    });
  }, FIRST_SCREEN_MS);
}
// Pages that are read without a browser have nobody who presses.
if (globalThis.document) listen();
