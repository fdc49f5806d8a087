// A conversation follows its newest message until its owner scrolls away from it, and again when they come back.
// Only their own scrolling decides: pictures that load, panels that open and the phone's keyboard don't.
//
//   const before = chatScrollSnap(area, soft);
//   drawRows(area, rows);
//   chatScrollApply(area, before);

import { aimNoMore, movedBy, staysHere, whenLetGo } from "./aimed-at";
import { byName } from "./by-name";
import { scrollsAlong } from "./presses";

const CHAT_STICK_PX = 80;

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
export const chatNearBottom = (area: Element): boolean => restBelow(area) < CHAT_STICK_PX;

/** Whether the owner is still at the bottom; they may have scrolled away with the event still to come. */
function stillFollows(area: Element, { stuck, knownTop }: Follower): boolean {
  return stuck && (area.scrollTop === knownTop || chatNearBottom(area));
}

/** Where a conversation stands before it is drawn. One that is opened (`soft` false) begins at the bottom. */
export function chatScrollSnap(area: Element | null, soft: boolean): ScrollSnap {
  if (!soft || !area) return { stick: true, top: 0 };
  const follower = followers.get(area);
  return { stick: follower ? stillFollows(area, follower) : chatNearBottom(area), top: area.scrollTop };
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
  if (stillFollows(area, followers.get(area)!)) scrollAlong(area);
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

  let width = area.clientWidth;
  /** When a phone is turned the browser may scroll by itself. */
  const isTurned = () => area.clientWidth !== width;
  const follow = () => {
    follower.stuck = (isTurned() && follower.stuck) || stillFollows(area, follower);
    width = area.clientWidth;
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
  area.addEventListener(
    "scroll",
    () => {
      if (isTurned()) return;
      // Content may have grown between the panel's own scrolling and this event.
      const byOwner = area.scrollTop !== follower.knownTop;
      if (byOwner) aimNoMore();
      if (chatNearBottom(area)) follower.stuck = true;
      else if (byOwner) follower.stuck = false;
      follower.knownTop = area.scrollTop;
    },
    { passive: true },
  );
}
