// What pays, gives leave or can't be taken back takes a press only once it has stood in sight for a moment, as browsers do it with
// their own questions. Until then it is `aria-disabled`. All else takes a press at once, but for the second half of a double click
// (double-click.ts).
//
// The mark is `data-for-good`, on a button or on what holds several. Questions set it by themselves. It may name what has to be read
// before, such as a draft that comes late: when that changes, the moment begins anew.

import { nothingHappens } from "../nothing-happens";

const FOR_GOOD =
  ":is(button, a[href], [type=checkbox], [type=radio]):is([data-for-good], [data-for-good] *, [aria-modal=true] .danger:not(.stop))";
/** Where they are. Beside thousands of messages a browser finds each of these at once, and FOR_GOOD not at all. */
const PLACES = ["[data-for-good]", ".danger"];

const MOMENT_MS = 600;
/** What moves by less still stands there. */
const STEP = 12;

interface Stands {
  readonly x: number;
  readonly y: number;
  readonly isCovered: boolean;
  /** What has to be read for it. */
  readonly about: string | undefined;
  /** How far all that it stands in is scrolled, and how long that is. */
  readonly scrolled: number;
  readonly length: number;
  readonly since: number;
}
let standing = new Map<Element, Stands>();

function controls(): Set<Element> {
  const places = PLACES.flatMap((place) => [...document.querySelectorAll(place)]);
  const all = places.flatMap((place) => [place, ...place.querySelectorAll("*")]);
  return new Set(all.filter((one) => one.matches(FOR_GOOD)));
}

const aboutOf = (control: Element) => control.closest<HTMLElement>("[data-for-good]")?.dataset.forGood;

/** What a button says and does, if that says all: with `this` in it, the next row's may read the same. */
function wordOf(control: Element): string | undefined {
  const call = control.getAttribute("onclick");
  return call && !/\bthis\b/.test(call) ? control.textContent + call : undefined;
}

/** Where those stood that are gone. What takes the place of one, and says and does the very same, has stood there all along. */
function goneFrom(last: typeof standing) {
  const gone = new Map([...last].flatMap(([one, was]) => (one.isConnected ? [] : [[wordOf(one), was]])));
  gone.delete(undefined);
  return gone;
}

const isWaiting = (control: Element): boolean => control.ariaDisabled === "true";

let willLook = false;
let scrollsByItself = false;

/** How a control stands now, and since when, given how the same one stood `last`. */
function standingOf(control: Element, last: Stands | undefined, now: number): Stands {
  const { x, y, width, height } = control.getBoundingClientRect();
  const hit = document.elementFromPoint(x + width / 2, y + height / 2);
  const isCovered = !!hit && !control.contains(hit);
  let [scrolled, length] = [0, 0];
  for (let area = control.parentElement; area; area = area.parentElement) {
    scrolled += area.scrollTop + area.scrollLeft;
    length += area.scrollHeight;
  }
  const about = aboutOf(control);
  const before = last?.about === about ? last : undefined;
  const isNear = before && Math.abs(x - before.x) < STEP && Math.abs(y - before.y) < STEP;
  // What scrolls along with a change is part of it.
  const byOwner = before && scrolled !== before.scrolled && length === before.length && !scrollsByItself;
  const stays = before && (byOwner || (isNear && (isCovered || !before.isCovered)));
  const since = stays ? before.since : now;
  // What moves little by little has moved in the end.
  const place = isNear && !byOwner ? { x: before.x, y: before.y } : { x, y };
  return { ...place, isCovered, about, scrolled, length, since };
}

/** Sees what is new, what has moved or changed, what was covered until now, and what has stood there for long enough. */
function look(): void {
  const now = performance.now();
  const last = standing;
  const gone = goneFrom(last);
  standing = new Map();
  for (const control of controls())
    standing.set(control, standingOf(control, last.get(control) ?? gone.get(wordOf(control)), now));
  scrollsByItself = false;
  // Only now, or the browser would measure the whole page again for each of them.
  for (const [control, { since }] of standing) {
    const waits = now < since + MOMENT_MS;
    if (waits !== isWaiting(control)) control.ariaDisabled = waits ? "true" : null;
    if (waits) lookSoon();
  }
}

/** After the next frame, when everything has its place, also what is held there (follow.ts). A page that nobody sees has none. */
function lookSoon(): void {
  if (willLook) return;
  willLook = true;
  requestAnimationFrame(() =>
    setTimeout(() => {
      willLook = false;
      look();
    }),
  );
}

/** The panel scrolls, and not its owner. */
export function scrollsAlong(): void {
  scrollsByItself = true;
  lookSoon();
}

/** A label stands for its field. */
function forGoodAt(target: EventTarget | null): Element | null {
  const element = target as Element;
  return (element.closest("label")?.control ?? element).closest(FOR_GOOD);
}

/** What the finger came down on, if that took a press by then, and what could be read by then. */
let pressed: { readonly control: Element; readonly about: string | undefined } | undefined;

/** Its `mousedown` comes only as it leaves, and would count for what has appeared under it. */
let isFinger = false;

function begin({ target, timeStamp }: Event): void {
  look();
  const control = forGoodAt(target);
  const stands = control && standing.get(control);
  // On a busy machine a press is heard of late: what counts is when it was made.
  pressed = stands && timeStamp >= stands.since + MOMENT_MS ? { control, about: stands.about } : undefined;
  if (!control || pressed) return;
  // Whoever goes on tapping hasn't read it, also when the tap is the second half of a double one (double-click.ts).
  standing.delete(control);
  look();
}

function end(press: MouseEvent): void {
  isFinger = false;
  // The keyboard clicks without counting, and nothing comes down before.
  if (press.detail === 0) begin(press);
  const control = forGoodAt(press.target);
  if (!control || (control === pressed?.control && aboutOf(control) === pressed.about)) return;
  press.preventDefault();
  press.stopImmediatePropagation();
  nothingHappens("it has only just come here", control);
  control.animate({ opacity: [0.5, 0.5] }, MOMENT_MS);
}

function listen(): void {
  new MutationObserver(lookSoon).observe(document, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ["class", "style", "hidden", "open", "inert", "data-for-good"],
  });
  const passive = { capture: true, passive: true };
  for (const change of ["resize", "load", "transitionend", "animationend"])
    addEventListener(change, lookSoon, passive);
  addEventListener("visibilitychange", () => {
    // Nothing has stood in sight while the page was hidden.
    standing.clear();
    lookSoon();
  });
  addEventListener("scroll", look, passive);
  addEventListener(
    "pointerdown",
    (press) => {
      isFinger = press.pointerType !== "mouse";
      begin(press);
    },
    passive,
  );
  // Screen readers press without a pointer in Firefox, and WebKit forgets it after its own menu was open.
  addEventListener("mousedown", (press) => isFinger || begin(press), passive);
  addEventListener("click", end, true);
}
// Pages that are read without a browser have nobody who presses.
if (globalThis.document) listen();
