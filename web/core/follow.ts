// A conversation follows its newest message until its owner scrolls away from it, and again when they come back.
// Only their own scrolling decides: pictures that load, panels that open and the phone's keyboard don't.
//
//   const before = chatScrollSnap(area, soft);
//   drawRows(area, rows);
//   chatScrollApply(area, before);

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
  /** What has pointed at it last, and when a finger has come down on a card with such buttons. */
  isMouse: boolean;
  fingerAt: number;
  later?: ReturnType<typeof setTimeout>;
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
  if (!stick) return setOwnScroll(area, before!.top);
  scrollAlong(area);
  requestAnimationFrame(() => scrollAlong(area));
}

/** Goes to the newest message and follows from there. */
export function chatStickBottom(area: Element): void {
  chatStickWire(area, true);
  setOwnScroll(area, area.scrollHeight);
}

const LATER_MS = 200;
const FINGER_MS = 2000;

/** What holds for good (presses.ts) takes no press while it moves, so it stays as long as its owner is about to press it. */
function isAimedAt(area: Element, { isMouse, fingerAt }: Follower): boolean {
  if (!isMouse) return performance.now() < fingerAt + FINGER_MS;
  return !!area.querySelector("button:hover:is([data-for-good], [data-for-good] *)");
}

/** Shows the newest message in a conversation that follows it. */
function scrollAlong(area: Element): void {
  const follower = followers.get(area)!;
  clearTimeout(follower.later);
  if (!follower.stuck) return;
  if (isAimedAt(area, follower)) follower.later = setTimeout(() => scrollAlong(area), LATER_MS);
  else setOwnScroll(area, area.scrollHeight);
}

/** Scrolls without that counting as the owner's scrolling. */
export function setOwnScroll(area: Element, top: number): void {
  // Even to where it stands already, this would end a smooth scrolling that is under way.
  if (area.scrollTop !== top) {
    area.scrollTop = top;
    scrollsAlong();
  }
  const follower = followers.get(area);
  if (follower) follower.knownTop = area.scrollTop;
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
  const follower: Follower = { stuck, knownTop: area.scrollTop, isMouse: false, fingerAt: -FINGER_MS };
  followers.set(area, follower);
  (area as HTMLElement).dataset.follows = "";

  let width = area.clientWidth;
  /** When a phone is turned the browser may scroll by itself. */
  const isTurned = () => area.clientWidth !== width;
  const follow = () => {
    const follows = (isTurned() && follower.stuck) || stillFollows(area, follower);
    width = area.clientWidth;
    if (!area.isConnected) {
      // The observers would keep the whole conversation in memory.
      sizes.disconnect();
      children.disconnect();
    } else if (follows) scrollAlong(area);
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
  area.addEventListener("pointerover", (event) => {
    const { pointerType, target } = event as PointerEvent;
    follower.isMouse = pointerType === "mouse";
    if ((target as Element).closest("[data-for-good], [data-about]:has([data-for-good])"))
      follower.fingerAt = performance.now();
  });
  area.addEventListener(
    "scroll",
    () => {
      if (isTurned()) return;
      if (chatNearBottom(area)) follower.stuck = true;
      // Content may have grown between the panel's own scrolling and this event.
      else if (area.scrollTop !== follower.knownTop) follower.stuck = false;
      follower.knownTop = area.scrollTop;
    },
    { passive: true },
  );
}
