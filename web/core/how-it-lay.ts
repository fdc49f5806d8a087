// Remembers how the page lay, from one change to the next: what could be pressed, what that did, and exactly where. A hand that
// is on its way can't be called back, so a press (presses.ts) is held against the page that its owner saw when it set out.

import { CONTROLS, doesWhat } from "./controls";

/** How long a hand may be on its way. */
export const ON_ITS_WAY_MS = 600;
/** What comes so soon after the owner's own press, key or scrolling is their doing. */
export const AT_ONCE_MS = 100;
const BETWEEN_LOOKS_MS = 100;
/** What moves by less still stands: a reply pushes it up line by line, and a sheet rises. */
const STEP = 30;
/** A finger is wide, and a browser gives it to the nearest button. */
const BESIDE = 6;
/** More rows than a window shows: they stand below each other, and only those in sight are gone through. */
const MANY_ROWS = 100;

type Point = Pick<MouseEvent, "clientX" | "clientY">;

/** Something that could be pressed. One that lies as it did at the last look is the very same object. */
interface Lies {
  readonly does: string;
  /** The part of it that is in sight. */
  readonly place: DOMRect;
  /** Since when it stands there, give or take a line. */
  readonly since: number;
  /** A row of a list whose rows change places by themselves. */
  readonly isRow: boolean;
}

/** How the page lay until it changed. What lies within something else comes after it. */
interface View {
  readonly all: readonly Lies[];
  readonly until: number;
  /** All that changed was the owner's doing. */
  readonly isOwn: boolean;
}

let ended: readonly View[] = [];
let now: readonly Lies[] = [];
/** What lies below something else needn't be looked for again as long as nothing there changes. */
let covered: readonly Lies[] = [];
let covers: readonly DOMRect[] = [];

/** Since the last look: when the page has changed for the first time, and whether all of it was the owner's doing. */
let changedAt: number | undefined;
let isOwn = true;
let lookedAt = 0;
let willLook = false;

/** When anything was last drawn. */
export let drawnAt = performance.now();

let ownAt = 0;
/** The owner does something: what changes at once changes by it. */
export function ownersDoing(): void {
  ownAt = performance.now();
}

function changed(): void {
  const at = performance.now();
  const isByOwner = at < ownAt + AT_ONCE_MS;
  isOwn = isByOwner && (isOwn || changedAt === undefined);
  changedAt ??= at;
  if (!willLook) setTimeout(look, Math.max(0, lookedAt + BETWEEN_LOOKS_MS - at));
  willLook = true;
}

/** Brings it up to date, which otherwise happens a moment after each change. */
export function look(): void {
  willLook = false;
  const since = changedAt;
  changedAt = undefined;
  // Nobody sees what comes meanwhile.
  if (since === undefined || document.hidden) return;
  lookedAt = performance.now();
  const seen: Seen = { controls: [], covers: [] };
  goThrough(document.body, wholeWindow(), seen);
  const moved = [...unlike(covers, seen.covers), ...unlike(seen.covers, covers)];
  const before = [...now, ...covered];
  const [lying, below]: [Lies[], Lies[]] = [[], []];
  for (const [control, place, own] of seen.controls) {
    const does = doesWhat(control);
    const isLike = (one: Lies) => one.does === does && isSame(one.place, place);
    const known = moved.some((one) => common(one, place)) ? undefined : before.find(isLike);
    if (known && covered.includes(known)) below.push(known);
    else if (known) lying.push(known);
    else {
      const stood = now.find((one) => one.does === does && isStep(one.place, place));
      const lies = { does, place, since: stood?.since ?? since, isRow: control.matches(ROWS) };
      (isOnTop(control, own) ? lying : below).push(stood && isSame(stood.place, place) ? stood : lies);
    }
  }
  const recent = ended.filter(({ until }) => since < until + ON_ITS_WAY_MS);
  ended = [...recent, { all: now, until: since, isOwn }];
  [now, covered, covers] = [lying, below, seen.covers];
}

/** They change places by themselves. */
export const ROWS = "[data-ranks] :is(a[href], [onclick])";

interface Seen {
  /** Each with what takes its presses, and with its own part of that. */
  readonly controls: [Element, DOMRect, DOMRect][];
  /** What may lie over others. */
  readonly covers: DOMRect[];
}

/** Notes what is in sight of an element's children, and of theirs. */
function goThrough(parent: Element, sight: DOMRect, seen: Seen): void {
  for (const element of rowsIn(parent, sight)) {
    const box = element.getBoundingClientRect();
    const { display, position, overflowX, overflowY, zIndex } = getComputedStyle(element);
    // Browsers look through what is inert.
    if (display === "none" || element.matches("[inert]")) continue;
    const around = position === "fixed" ? wholeWindow() : sight;
    const place = common(box, around);
    if (!place && box.width > 0 && box.height > 0) continue;
    if (place && element.matches(CONTROLS)) {
      const row = position === "static" ? rowOf(element) : undefined;
      seen.controls.push([element, (row && common(row.getBoundingClientRect(), around)) ?? place, place]);
    }
    if (place && position !== "static" && (position !== "relative" || zIndex !== "auto"))
      seen.covers.push(place);
    const clips = overflowX !== "visible" || overflowY !== "visible";
    if (!clips || place) goThrough(element, clips ? place! : sight, seen);
  }
}

/** The name of a row, or of a card, lies over all of it. */
function rowOf(control: Element): Element | null | undefined {
  const { position, inset } = getComputedStyle(control, "::after");
  return position === "absolute" && inset === "0px" ? (control as HTMLElement).offsetParent : undefined;
}

function rowsIn(parent: Element, sight: DOMRect): Iterable<Element> {
  const { children } = parent;
  // What is folded up has a place only once it is measured.
  if (parent.matches("details:not([open])")) return parent.querySelectorAll(":scope > summary");
  if (children.length < MANY_ROWS) return children;
  return rowsInSight(children, sight);
}

function* rowsInSight(rows: HTMLCollection, sight: DOMRect): Generator<Element> {
  let [first, end] = [0, rows.length];
  while (first < end) {
    const middle = (first + end) >> 1;
    if (rows[middle]!.getBoundingClientRect().bottom > sight.top) end = middle;
    else first = middle + 1;
  }
  for (let i = first; i < rows.length; i++) {
    if (rows[i]!.getBoundingClientRect().top >= sight.bottom) return;
    yield rows[i]!;
  }
}

const wholeWindow = () => new DOMRect(0, 0, innerWidth, innerHeight);

function common(a: DOMRect, b: DOMRect): DOMRect | undefined {
  const [x, y] = [Math.max(a.left, b.left), Math.max(a.top, b.top)];
  const [width, height] = [Math.min(a.right, b.right) - x, Math.min(a.bottom, b.bottom) - y];
  return width > 0 && height > 0 ? new DOMRect(x, y, width, height) : undefined;
}

function isOnTop(control: Element, { x, y, width, height }: DOMRect): boolean {
  const hit = document.elementFromPoint(x + width / 2, y + height / 2);
  return !!hit && control.contains(hit);
}

const isSame = (a: DOMRect, b: DOMRect): boolean =>
  Math.abs(a.x - b.x) < 1 &&
  Math.abs(a.y - b.y) < 1 &&
  Math.abs(a.width - b.width) < 1 &&
  Math.abs(a.height - b.height) < 1;
const isStep = (a: DOMRect, b: DOMRect): boolean => Math.abs(a.x - b.x) < STEP && Math.abs(a.y - b.y) < STEP;
const unlike = (some: readonly DOMRect[], others: readonly DOMRect[]): DOMRect[] =>
  some.filter((one) => !others.some((other) => isSame(one, other)));

export const isAt = (
  { clientX: x, clientY: y }: Point,
  { left, right, top, bottom }: DOMRect,
  near = 0,
): boolean => x >= left - near && x < right + near && y >= top - near && y < bottom + near;

/** What a finger would have pressed: what lay under it, or else whatever lay just beside it. */
function under(at: Point, all: readonly Lies[]): readonly Lies[] {
  const inner = all.findLast(({ place }) => isAt(at, place));
  return inner ? [inner] : all.filter(({ place }) => isAt(at, place, BESIDE));
}

interface Question {
  /** Since when it matters. */
  readonly since: number;
  /** Only rows of lists that change places by themselves. */
  readonly rows?: boolean;
  /** Also what the owner's own press has taken away: its place may be where a slip is corrected. */
  readonly evenOwn?: boolean;
}

/** What lay under the finger in place of what does `does`, and until when. */
export function layThere(
  at: Point,
  does: string,
  { since, rows, evenOwn }: Question,
): { readonly does: string; readonly until: number } | undefined {
  const wanted = (all: readonly Lies[]) => (rows ? all.filter(({ isRow }) => isRow) : all);
  let after = now;
  for (let i = ended.length - 1; i >= 0 && ended[i]!.until > since; i--) {
    const { all: before, until, isOwn } = ended[i]!;
    const still = under(at, wanted(after));
    const other = under(at, wanted(before)).find((one) => one.does !== does && !still.includes(one));
    if (other) return isOwn && !evenOwn ? undefined : { does: other.does, until };
    after = before;
  }
  return undefined;
}

export const liesAt = (at: Point, does: string): boolean =>
  now.some((one) => one.does === does && isAt(at, one.place));

/** Since when something stands where it is pressed. What nobody has seen come has been there since the page was last drawn. */
export const standsSince = (at: Point, does: string): number =>
  now.findLast((one) => one.does === does && isAt(at, one.place, BESIDE))?.since ?? drawnAt;

function listen(): void {
  const drawn = () => {
    drawnAt = performance.now();
    changed();
  };
  new MutationObserver(drawn).observe(document, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ["class", "style", "hidden", "open", "inert"],
  });
  addEventListener("resize", changed);
  for (const change of ["scroll", "load", "visibilitychange"])
    document.addEventListener(change, changed, { capture: true, passive: true });
}
// Pages that are read without a browser have nobody who presses.
if (globalThis.document) listen();
