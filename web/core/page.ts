// The page that is on screen: who it is, and what ends with it. Asynchronous page code takes a check with
// `viewGuard` before its first request and drops whatever arrives after the owner has left. Timers, listeners
// and clean-up that a page starts through this file end by themselves at the next route.

import { PATIENCE_MS } from "./by-name";
import { needed } from "./idle";

let _viewToken = 0;
const endings = new Set<() => void>();

/** Begins another route: late answers of the old page are dropped, its timers and listeners end. */
export function viewRouteBegin(): number {
  _viewToken++;
  for (const end of [...endings]) end();
  return _viewToken;
}

/** Returns a check that holds until another route begins. */
export function viewGuard(): () => boolean {
  const token = _viewToken;
  return () => token === _viewToken;
}

/** The element every page is drawn into. */
export function $view(): HTMLElement {
  return document.getElementById("view")!;
}

/** What lies over the page, and over all else that does. */
export const topLayer = (): Element | undefined => [...document.querySelectorAll("[aria-modal=true]")].at(-1);

/** Neither it nor what is around it is hidden. */
export const isDisplayed = (part: Element): boolean =>
  // Older browsers have to measure it.
  part.checkVisibility?.() ?? part.getClientRects().length > 0;

/** Nothing lies over it, nor is it scrolled away. */
export function isInSight(part: Element): boolean {
  const { left, top, bottom } = part.getBoundingClientRect();
  // Browsers look through what is inert.
  const place = part.closest("[inert]")?.parentElement ?? part;
  return place.contains(document.elementFromPoint(left + 1, (top + bottom) / 2));
}

/** Ends something early; harmless when it has ended already. */
export type Stop = () => void;

/** Runs `end` once: at the next route, or when the returned function is called. */
export function onPageEnd(end: () => void): Stop {
  const once = () => {
    if (endings.delete(once)) end();
  };
  endings.add(once);
  return once;
}

/**
 * Repeats `tick` for as long as the panel is open. While the promise of the last one is still out, the next ones are
 * skipped: a browser has six connections to the daemon, and a poll that piles up would take them all.
 */
export function every(ms: number, tick: () => unknown): Stop {
  let waitsUntil = 0;
  const timer = setInterval(() => {
    if (Date.now() < waitsUntil) return;
    const answer = needed({ canWait: true }, tick);
    if (!(answer instanceof Promise)) return;
    const until = Date.now() + PATIENCE_MS;
    waitsUntil = until;
    answer.finally(() => {
      if (waitsUntil === until) waitsUntil = 0;
    });
  }, ms);
  return () => clearInterval(timer);
}

/** Repeats `tick` until the next route, but never while the promise of the last one is still out. */
export function pageEvery(ms: number, tick: () => unknown): Stop {
  return onPageEnd(every(ms, tick));
}

const rereads = new Set<() => unknown>();

/**
 * Says how the page on screen reads its data again without being drawn anew, for when the connection has come back:
 * what the owner is typing or reading then stays. A page that doesn't say so is drawn from the start.
 */
export function onReread(read: () => unknown): Stop {
  rereads.add(read);
  return onPageEnd(() => rereads.delete(read));
}

/** Lets the page read again, and waits for it; false when it can't. */
export async function reread(): Promise<boolean> {
  const reads = [...rereads].map((read) => read());
  await Promise.all(reads);
  return reads.length > 0;
}

/** Runs `run` after a while, unless another route begins first. */
export function pageAfter(ms: number, run: () => void): Stop {
  const timer = setTimeout(() => {
    stop();
    run();
  }, ms);
  const stop = onPageEnd(() => clearTimeout(timer));
  return stop;
}

/** Listens on something that outlives the page (the window, the document) until the next route. */
export function pageListen<E extends Event>(
  target: EventTarget,
  type: string,
  listener: (event: E) => void,
  options?: AddEventListenerOptions,
): Stop {
  target.addEventListener(type, listener as EventListener, options);
  return onPageEnd(() => target.removeEventListener(type, listener as EventListener, options));
}
