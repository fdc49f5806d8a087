// A conversation follows its newest message until its owner scrolls up, however little, and again when they come back down.
// Only their own scrolling decides: pictures that load, panels that open and the phone's keyboard don't.
//
//   const before = chatScrollSnap(area, soft);
//   drawRows(area, rows);
//   chatScrollApply(area, before);

import { aimNoMore, movedBy, staysHere, whenLetGo } from "./aimed-at";
import { byName } from "./by-name";
import { scrollsAlong } from "./presses";

const NEAR_PX = 80;
/** At the very end there may be so much left, since the browser rounds. */
const ROUNDED_PX = 2;
/** Between two scrollings. */
const PAUSE_MS = 200;

interface ScrollSnap {
  readonly stick: boolean;
  readonly top: number;
}

interface Follower {
  stuck: boolean;
  /** Where the panel has scrolled to last, or has seen the owner scroll to. */
  knownTop: number;
}

const followers = new WeakMap<Element, Follower>();

/** How many pixels lie below what is in view. */
export function restBelow(area: Element): number {
  return area.scrollHeight - area.scrollTop - area.clientHeight;
}

/** Whether the newest is in view. */
export const chatNearBottom = (area: Element): boolean => restBelow(area) < NEAR_PX;

/**
 * Whether the owner follows, by where they have scrolled to; the event may still be to come. What grows below them doesn't move
 * them, and what becomes shorter leaves them at the end.
 */
const follows = (area: Element, { stuck, knownTop }: Follower): boolean =>
  restBelow(area) < ROUNDED_PX || (stuck && area.scrollTop >= knownTop);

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

whenLetGo((area) => {
  if (follows(area, followers.get(area)!)) scrollAlong(area);
});

/** Shows the newest message in a conversation that follows it. */
function scrollAlong(area: Element): void {
  const moved = movedBy(area);
  if (moved !== undefined) panelScrolls(area, area.scrollTop + moved);
  // WebKit leaves a reader below the end of what has become shorter, where nothing is.
  else if (followers.get(area)!.stuck || restBelow(area) < 0) panelScrolls(area, area.scrollHeight);
}

/** The panel scrolls, and not its owner. */
export function panelScrolls(area: Element, top: number): void {
  // Even to where it stands already, this would end a smooth scrolling that is under way.
  if (area.scrollTop !== top) {
    area.scrollTop = top;
    scrollsAlong();
  }
  const follower = followers.get(area);
  if (follower) follower.knownTop = area.scrollTop;
  staysHere(area);
}

/**
 * Makes an area follow from now on, or not. Its children are watched one by one, so a long conversation stands in one
 * list element of its own.
 */
function chatStickWire(area: Element, stuck: boolean): void {
  const known = followers.get(area);
  if (known) {
    known.stuck = stuck;
    return;
  }
  const follower: Follower = { stuck, knownTop: area.scrollTop };
  followers.set(area, follower);
  (area as HTMLElement).dataset.follows = "";

  let [width, height] = [area.clientWidth, area.clientHeight];
  /** The browser may scroll by itself then: a phone was turned, or a line was deleted below. */
  const isResized = () => area.clientWidth !== width || area.clientHeight !== height;
  const follow = () => {
    const { stuck } = follower;
    follower.stuck = (isResized() && stuck) || follows(area, follower);
    // Otherwise what their finger lies on would be brought back.
    if (stuck && !follower.stuck) aimNoMore();
    [width, height] = [area.clientWidth, area.clientHeight];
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
  let [scrolledAt, end] = [0, 0];
  area.addEventListener(
    "scroll",
    ({ timeStamp }) => {
      if (isResized()) return;
      const { scrollTop } = area;
      if (scrollTop !== follower.knownTop) aimNoMore();
      const isDown = scrollTop > follower.knownTop;
      // A key or the wheel leads down to where the end was when it was pressed.
      if (!isDown || timeStamp > scrolledAt + PAUSE_MS) end = scrollTop + restBelow(area);
      scrolledAt = timeStamp;
      follower.stuck = follows(area, follower) || (isDown && scrollTop > end - ROUNDED_PX);
      // An iPhone goes on beyond the end, and comes back by itself.
      follower.knownTop = scrollTop + Math.min(restBelow(area), 0);
    },
    { passive: true },
  );
}
