// What the owner has before them stays where it is until they go on. So a second press, made because nothing seemed to happen,
// meets what the first one has pressed, and not what has moved up or come in its place.
//
//   data-done="已停止"    on a button whose opposite would stand there afterwards: these words do, for some seconds
//                        or until they go on

import { pressTakesTime } from "./aim";
import { showPresses } from "./by-name";
import { CONTROLS, callOf, controlAt, isSameControl, nowOf } from "./controls";
import { t } from "./labels";
import { onPageEnd, type Stop } from "./page";

/**
 * Calls `end` once, when the owner goes on: scrolls, opens another page, or presses something that isn't `near`. What they press
 * goes first; `end` gets what stands there by then, and may give back false to stay for now.
 */
export function untilTheyGoOn(
  end: (pressed?: Element) => unknown,
  near: (event: MouseEvent) => boolean = () => false,
): Stop {
  const listening = new AbortController();
  const over = onPageEnd(() => {
    listening.abort();
    end();
  });
  const options = { capture: true, passive: true, signal: listening.signal };
  for (const scroll of ["wheel", "touchmove"]) document.addEventListener(scroll, over, options);
  const pressed = (event: MouseEvent) => {
    if (near(event)) return;
    const { clientX: x, clientY: y } = event;
    const pressed = () => document.elementFromPoint(x, y) ?? document.body;
    setTimeout(() => listening.signal.aborted || end(pressed()) === false || over());
  };
  document.addEventListener("click", pressed, options);
  return over;
}

const layerOf = (part: Element): Element | null => part.closest("[aria-modal=true]");

/** Where something was pressed last. */
let layer: Element | null = null;
globalThis.addEventListener?.(
  "click",
  ({ target }) => {
    layer = layerOf(target as Element);
  },
  true,
);

const topOf = (part: Element): number => part.getBoundingClientRect().top;

/** A row of a list, around what was pressed, so that its room can be kept when it has gone. */
interface Row {
  /** Controls that do the same in the rows beside it, and where they stood. */
  readonly peers: readonly { readonly control: Element; readonly top: number }[];
  /** How far the row is above its control. */
  readonly depth: number;
  readonly row: Element;
  readonly place: number;
  readonly height: number;
  /** All that stood in the list. */
  readonly list: readonly Element[];
}

const above = (part: Element, depth: number): Element =>
  depth > 0 && part.parentElement ? above(part.parentElement, depth - 1) : part;

/** From the inside out: an answer stands beside others of the same question, and that beside other questions. */
function rowsAround(control: Element): Row[] {
  const [name] = callOf(control);
  const all = [...document.querySelectorAll(`[onclick*="${CSS.escape(name)}"]`)];
  let first = all.indexOf(control);
  let last = first;
  const rows: Row[] = [];
  let row = control as HTMLElement;
  for (let depth = 0; row.parentElement && all.length > last - first + 1; depth++) {
    const list = row.parentElement;
    const peers = [all[last + 1], all[last + 2], all[first - 1]].filter((peer) =>
      list.contains(peer ?? null),
    );
    if (peers.length > 0)
      rows.push({
        peers: peers.map((peer) => ({ control: peer!, top: topOf(peer!) })),
        depth,
        row,
        place: [...list.children].indexOf(row),
        height: row.offsetHeight,
        list: [...list.children],
      });
    while (list.contains(all[first - 1] ?? null)) first--;
    while (list.contains(all[last + 1] ?? null)) last++;
    row = list;
  }
  return rows;
}

interface Pressed {
  /** As it is drawn by now. */
  control: Element;
  readonly layer: Element | null;
  readonly x: number;
  readonly top: number;
  /** None once its owner has gone on. */
  rows: readonly Row[];
  isUnderWay: boolean;
  /** What stands in the place of its opposite. */
  says: string | null;
  /** What else could be done with the same thing when it was pressed. */
  readonly others: readonly Element[];
  /** Takes them away. */
  uncover?: Stop;
  /** What keeps the room of its row. */
  room?: HTMLElement;
}
const followed = new Set<Pressed>();

let drawn: MutationObserver | undefined;
/** Until the page is left. */
let isFollowing = false;

/** The page may have been drawn anew: the same control is another element then, or another control is in its place. */
function follow(press: Pressed): void {
  const now = nowOf(press.control);
  if (now) press.control = now;
  const stands = press.says !== null && (now ?? cover(press));
  if (stands) scrollAlong(stands, press.top);
  else if (!now) keepRoom(press);
  if (press.isUnderWay) press.control.setAttribute("aria-busy", "true");
}

const SOON_MS = 3000;

/** As far as a hand trembles, and a page that is still coming moves. */
const NEAR = 30;
/** By so much its row may have grown. */
const A_FEW_LINES = 80;

/** The buttons for what a control is about; some say more of it. */
function buttonsLike(control: Element): Element[] {
  const [, subject] = callOf(control);
  return [...document.querySelectorAll("button[onclick]")].filter((one) => {
    const [, its] = callOf(one);
    return its.startsWith(subject) || (its !== "" && subject.startsWith(its));
  });
}

/** What would undo it, such as the button that begins again what was stopped, gives way to the words that it is done. */
function cover({ control, x, top, says, others }: Pressed): Element | undefined {
  const fromFinger = (one: Element) => {
    const { left, right } = one.getBoundingClientRect();
    return Math.max(left - x, x - right, 0);
  };
  const [opposite] = buttonsLike(control)
    .filter((one) => fromFinger(one) < NEAR && Math.abs(topOf(one) - top) < A_FEW_LINES)
    .filter((one) => !others.some((other) => isSameControl(other, one)))
    .toSorted((a, b) => fromFinger(a) - fromFinger(b));
  opposite?.setAttribute("data-stays", t(says!));
  return opposite;
}

/** The row has gone, or is a smaller one by now. The others stay where they were, also when something has come above them. */
function keepRoom(press: Pressed): void {
  if (press.room?.isConnected) return;
  // Whoever was asked has answered elsewhere.
  if (press.layer !== layer) {
    press.rows = [];
    return forget(press);
  }
  for (const { peers, depth, row, place, height, list: before } of press.rows) {
    const peer = peers.find(({ control }) => nowOf(control));
    const now = peer && nowOf(peer.control)!;
    const list = now && above(now, depth).parentElement;
    if (!list) continue;
    const next = list.children[place];
    const isGone =
      list.childElementCount < before.length ||
      peers.some((one) => next?.contains(nowOf(one.control) ?? null));
    // The row has only moved.
    if (!isGone && next !== row && before.includes(next!)) return;
    press.room = (isGone ? document.createElement(list.children[0]!.tagName) : next) as HTMLElement;
    press.room.style.minHeight = `${height}px`;
    if (isGone) list.insertBefore(press.room, next ?? null);
    scrollAlong(now, peer.top);
    return;
  }
  // With the last row gone there is nothing left to hit.
  if (press.rows.length > 0) for (const one of followed) goOn(one);
}

function forget(press: Pressed): void {
  if (press.isUnderWay || press.rows.length > 0 || press.says) return;
  followed.delete(press);
  if (followed.size === 0) drawn?.disconnect();
}

/** Gives up some room, and takes it back if what was just `pressed` would move. */
function closes(pressed: Element | undefined, close: () => void, open: () => void): boolean {
  const top = pressed && topOf(pressed);
  close();
  if (!pressed || Math.abs(scrollAlong(pressed, top!).rest) < 1) return true;
  open();
  scrollAlong(pressed, top!);
  return false;
}

function goOn(press: Pressed, pressed?: Element): boolean {
  if (pressed && press.isUnderWay) return false;
  // What goes from now on needs none.
  press.rows = [];
  const { room } = press;
  if (room) {
    const { minHeight, display } = room.style;
    const close = { minHeight: "", display: room.firstChild ? display : "none" };
    const set = (style: object) => () => void Object.assign(room.style, style);
    if (!closes(pressed, set(close), set({ minHeight, display }))) return false;
    if (!room.firstChild) room.remove();
  }
  forget(press);
  return true;
}

/** The words give way when the mouse leaves, too: whoever comes back sees what stands there. */
function uncoverLater(press: Pressed, isNear: (event: MouseEvent) => boolean): void {
  const left = new AbortController();
  press.uncover = untilTheyGoOn(() => {
    left.abort();
    press.says = null;
    forget(press);
    for (const one of document.querySelectorAll("[data-stays]")) one.removeAttribute("data-stays");
  }, isNear);
  const moved = (event: PointerEvent) =>
    press.isUnderWay || event.pointerType !== "mouse" || isNear(event) || press.uncover!();
  addEventListener("pointermove", moved, { capture: true, passive: true, signal: left.signal });
}

/** Shows that a press is under way, also where its control is drawn anew meanwhile. */
showPresses((pressed, { detail, clientX: x, clientY: y }) => {
  // The keyboard presses what has the focus, wherever that is.
  const isByHand = detail > 0;
  const rows = isByHand ? rowsAround(pressed) : [];
  const others = buttonsLike(pressed);
  const top = topOf(pressed);
  return () => {
    // What was chosen in a menu goes with it, and the focus is back on the menu's button.
    const control = nowOf(pressed) ?? document.activeElement?.closest("[onclick]") ?? pressed;
    const says = isByHand ? control.getAttribute("data-done") : null;
    const press: Pressed = { control, layer, x, top, rows, isUnderWay: true, says, others };
    followed.add(press);
    pressTakesTime(pressed);
    drawn ??= new MutationObserver(() => {
      for (const one of followed) follow(one);
    });
    drawn.observe(document.body, { childList: true, subtree: true });
    if (!isFollowing)
      onPageEnd(() => {
        isFollowing = false;
        followed.clear();
        drawn!.disconnect();
      });
    isFollowing = true;
    follow(press);
    const isNear = (event: MouseEvent) =>
      Math.abs(event.clientX - x) < NEAR && Math.abs(event.clientY - y) < NEAR;
    if (says) uncoverLater(press, isNear);
    if (rows.length > 0) untilTheyGoOn((elsewhere) => goOn(press, elsewhere), isNear);
    return () => {
      press.isUnderWay = false;
      press.control.removeAttribute("aria-busy");
      forget(press);
      // Who wants to undo it after all needn't go away first.
      setTimeout(() => press.uncover?.(), SOON_MS);
    };
  };
});

/** Scrolls so that a part of the page stands where it stood, and gives back how much is missing. */
function scrollAlong(part: Element, top: number): { readonly area?: HTMLElement; readonly rest: number } {
  let area: HTMLElement | undefined;
  for (let around = part.parentElement; around; around = around.parentElement) {
    if (!/auto|scroll/.test(getComputedStyle(around).overflowY)) continue;
    around.scrollTop += topOf(part) - top;
    area = around;
  }
  return { area, rest: top - topOf(part) };
}

/** What its owner is about to press: it is under the pointer, has the focus, or stands in the middle of the window. */
function whatIsMeant(): Element | null {
  const pointed = document.querySelectorAll(`:is(${CONTROLS}):is(:hover, :focus)`);
  const middle = () => document.elementFromPoint(innerWidth / 2, innerHeight / 2);
  return [...pointed].at(-1) ?? controlAt(middle()) ?? middle();
}

/**
 * Changes the page by itself: what its owner is about to press stays where it is, by scrolling along. Where that can't go so
 * far, the room of what has gone is kept.
 */
export function holdStill(change: () => void): void {
  const meant = whatIsMeant();
  const top = meant && topOf(meant);
  change();
  const now = meant && nowOf(meant);
  if (!now) return;
  const { area, rest } = scrollAlong(now, top!);
  if (!area || rest < 1) return;
  const set = (border: string) => () => {
    area.style.borderTop = border;
  };
  const room = `${rest}px solid transparent`;
  set(room)();
  untilTheyGoOn((pressed) => closes(pressed, set(""), set(room)));
}
