// A conversation follows its newest message until its owner scrolls up, however little, and again when they come back down.
// Only their own scrolling decides: pictures that load, panels that open and the phone's keyboard don't.
//
//   const before = chatScrollSnap(area, soft);
//   drawRows(area, rows);
//   chatScrollApply(area, before);

import { byName } from "../by-name";
import { scrollsAlong } from "../input/presses";
import { aimNoMore, movedBy, staysHere, whenLetGo } from "./aimed-at";

const NEAR_PX = 80;
/** At the very end there may be so much left, since the browser rounds. */
const ROUNDED_PX = 2;
/** Between two scrollings. */
const PAUSE_MS = 200;
/** A thumb that pulls back trembles by so much. */
const TREMBLES_PX = 8;

interface ScrollSnap {
  readonly stick: boolean;
  readonly top: number;
}

interface Follower {
  stuck: boolean;
  /** What was in view when the panel has scrolled last, or has seen the owner scroll. */
  top: number;
  bottom: number;
  width: number;
}

const followers = new WeakMap<Element, Follower>();

/** How many pixels lie below what is in view. */
export function restBelow(area: Element): number {
  return area.scrollHeight - area.scrollTop - area.clientHeight;
}

/** Whether the newest is in view. */
export const chatNearBottom = (area: Element): boolean => restBelow(area) < NEAR_PX;

function inView(area: Element) {
  // An iPhone goes on beyond the end, and comes back by itself.
  const top = area.scrollTop + Math.min(restBelow(area), 0);
  return { top, bottom: top + area.clientHeight, width: area.clientWidth };
}

/** When a phone is turned the browser may scroll by itself. */
const isTurned = (area: Element, { width }: Follower): boolean => area.clientWidth !== width;

/**
 * How far down the owner has scrolled since; the event may still be to come. Their scrolling moves both edges, and a composer
 * or a keyboard that comes or goes only one.
 */
function scrolledBy(area: Element, follower: Follower): number {
  if (isTurned(area, follower)) return 0;
  const { top, bottom } = follower;
  const now = inView(area);
  const [above, below] = [now.top - top, now.bottom - bottom] as const;
  return above > 0 && below > 0 ? Math.min(above, below) : Math.min(Math.max(above, below), 0);
}

/**
 * Whether the owner follows, by where they have scrolled to. What grows below them doesn't move them, and what becomes shorter
 * leaves them at the end.
 */
const follows = (area: Element, follower: Follower): boolean =>
  restBelow(area) < ROUNDED_PX || (follower.stuck && scrolledBy(area, follower) >= 0);

/** Where a conversation stands before it is drawn. One that is opened (`soft` false) begins at the bottom. */
export function chatScrollSnap(area: Element | null, soft: boolean): ScrollSnap {
  if (!soft || !area) return { stick: true, top: 0 };
  const follower = followers.get(area);
  return { stick: follower ? follows(area, follower) : chatNearBottom(area), top: area.scrollTop };
}

/** Brings a conversation that was drawn back to where it stood; the area may be a new element. */
export function chatScrollApply(area: Element | null, before?: ScrollSnap): void {
  if (!area) return;
  // Long messages fold first, so that the position is one of the final layout.
  byName.mFoldScan?.();
  const stick = before?.stick ?? true;
  chatStickWire(area, stick);
  if (!stick) return panelScrolls(area, before!.top);
  scrollAlong(area);
  requestAnimationFrame(() => scrollAlong(area));
}

/** Goes to the newest message and follows from there. */
export function chatStickBottom(area: Element): void {
  aimNoMore();
  chatStickWire(area, true);
  panelScrolls(area, area.scrollHeight);
}

whenLetGo(scrollAlong);

/** Shows the newest message in a conversation that follows it. */
function scrollAlong(area: Element): void {
  const moved = movedBy(area);
  if (moved !== undefined) panelScrolls(area, area.scrollTop + moved);
  // Also whom WebKit has left below the end of what has become shorter, where nothing is.
  else if (follows(area, followers.get(area)!))
    panelScrolls(area, Math.min(area.scrollHeight, topOfWriting(area)));
}

/** How far an area may scroll along while its owner writes in it, as in a card: their words stay in sight. */
function topOfWriting(area: Element): number {
  const field = document.activeElement;
  if (!field?.matches("textarea, input.inp") || !area.contains(field)) return Number.POSITIVE_INFINITY;
  const view = area.getBoundingClientRect();
  const { top, bottom } = field.getBoundingClientRect();
  // Who has scrolled on reads what is said below.
  return bottom < view.top ? Number.POSITIVE_INFINITY : area.scrollTop + Math.max(top - view.top, 0);
}

/** The panel scrolls, and not its owner. */
export function panelScrolls(area: Element, top: number): void {
  const follower = followers.get(area);
  // The owner may have scrolled up just before.
  if (follower) follower.stuck &&= follows(area, follower);
  // Even to where it stands already, this would end a smooth scrolling that is under way.
  if (area.scrollTop !== top) {
    area.scrollTop = top;
    scrollsAlong();
  }
  if (follower) Object.assign(follower, inView(area));
  staysHere(area);
}

/**
 * Makes an area follow from now on, or not. Its children are watched one by one, so a long conversation stands in one
 * list element of its own.
 */
function chatStickWire(area: Element, stuck: boolean): void {
  const known = followers.get(area);
  if (known) {
    Object.assign(known, { stuck, ...inView(area) });
    return;
  }
  const follower: Follower = { stuck, ...inView(area) };
  followers.set(area, follower);
  (area as HTMLElement).dataset.follows = "";

  const follow = () => {
    const { stuck } = follower;
    if (isTurned(area, follower)) Object.assign(follower, inView(area));
    follower.stuck = follows(area, follower);
    // Otherwise what their finger lies on would be brought back.
    if (stuck && !follower.stuck) aimNoMore();
    if (!area.isConnected) {
      // The observers would keep the whole conversation in memory.
      sizes.disconnect();
      children.disconnect();
    } else scrollAlong(area);
  };
  const sizes = new ResizeObserver(follow);
  const children = new MutationObserver((changes) => {
    for (const { addedNodes, removedNodes } of changes) {
      for (const node of addedNodes) if (node instanceof Element) sizes.observe(node);
      for (const node of removedNodes) if (node instanceof Element) sizes.unobserve(node);
    }
    follow();
  });
  for (const element of [area, ...area.children]) sizes.observe(element);
  children.observe(area, { childList: true });
  area.addEventListener("load", follow, true);
  let [scrolledAt, end, down] = [0, 0, 0];
  area.addEventListener(
    "scroll",
    ({ timeStamp }) => {
      if (isTurned(area, follower)) return;
      const by = scrolledBy(area, follower);
      if (by !== 0) aimNoMore();
      down = by < 0 ? 0 : down + by;
      // A key or the wheel leads down to where the end was when it was pressed.
      if (by <= 0 || timeStamp > scrolledAt + PAUSE_MS) end = area.scrollTop + restBelow(area);
      scrolledAt = timeStamp;
      const isBack =
        (down > TREMBLES_PX && chatNearBottom(area)) || (by > 0 && area.scrollTop > end - ROUNDED_PX);
      follower.stuck = isBack || follows(area, follower);
      Object.assign(follower, inView(area));
    },
    { passive: true },
  );
}
