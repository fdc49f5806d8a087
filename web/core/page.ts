// The page that is on screen: who it is, and what ends with it. Asynchronous page code takes a check with
// `viewGuard` before its first request and drops whatever arrives after the owner has left. Timers, listeners
// and clean-up that a page starts through this file end by themselves at the next route.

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

export function currentViewToken(): number {
  return _viewToken;
}

/** The element every page is drawn into. */
export function $view(): HTMLElement {
  return document.getElementById("view")!;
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

/** Repeats `tick` until the next route. */
export function pageEvery(ms: number, tick: () => void): Stop {
  const timer = setInterval(tick, ms);
  return onPageEnd(() => clearInterval(timer));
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
