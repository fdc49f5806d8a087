// Tells when a page has settled. It counts the page's requests and timers, so it stands before any of its scripts.

import { blankPage } from "./walk-looks";
import { send, traffic } from "./walk-traffic";

const { setTimeout, setInterval, clearTimeout, clearInterval } = window;
export const timers = new Set<unknown>();
/** What the page does every second, or more often. */
export const clocks = new Map<unknown, () => void>();
const SECOND = 1000;

export function watch(): void {
  window.fetch = send;
  const later = (run: TimerHandler, ms?: number, ...args: unknown[]) => {
    const timer = setTimeout(() => {
      timers.delete(timer);
      if (typeof run === "function") run(...args);
    }, ms);
    timers.add(timer);
    return timer;
  };
  const again = (run: TimerHandler, ms?: number, ...args: unknown[]) => {
    const tick = () => {
      // What is pressed is to be answerable for what happens meanwhile.
      if (typeof run === "function" && traffic.holds === "nothing") run(...args);
    };
    const timer = setInterval(tick, ms);
    timers.add(timer);
    if (!ms || ms <= SECOND) clocks.set(timer, tick);
    return timer;
  };
  const stop = (timer?: number) => {
    timers.delete(timer);
    clocks.delete(timer);
    clearTimeout(timer);
    clearInterval(timer);
  };
  Object.assign(window, { setTimeout: later, setInterval: again, clearTimeout: stop, clearInterval: stop });
}

const CALM_FRAMES = 3;
const PATIENCE_MS = 3000;
/** A page that shows nothing yet has more time, and so has an answer that isn't there yet: the machine may be busy. */
const BUSY_MS = 7000;

/** A page within the page, whose colours the panel takes over once it is there. */
function isLoading({ contentDocument: inner, src }: HTMLIFrameElement): boolean {
  return !!inner && (inner.readyState !== "complete" || (inner.URL === "about:blank" && src !== ""));
}

/** Waits until nothing is being loaded and nothing new comes into the document. A page that `opens` has to show something. */
export async function settle(opens = false): Promise<void> {
  let calm = 0;
  const watcher = new MutationObserver(() => (calm = 0));
  watcher.observe(document, { childList: true, subtree: true, characterData: true, attributes: true });
  const end = performance.now() + PATIENCE_MS;
  const isLate = () =>
    performance.now() < end + BUSY_MS && (traffic.open > 0 || (opens && blankPage().length > 0));
  while ((calm < CALM_FRAMES && performance.now() < end) || isLate()) {
    // What the page has put off until it is idle comes first.
    await new Promise((next) => requestIdleCallback(next, { timeout: PATIENCE_MS }));
    await new Promise(requestAnimationFrame);
    calm = traffic.open || [...document.querySelectorAll("iframe")].some(isLoading) ? 0 : calm + 1;
  }
  watcher.disconnect();
}
