// The part of a walk that runs inside the page: it goes to an address, waits until the page has settled, and looks.

import * as fit from "./walk-fit";
import * as looks from "./walk-looks";

/** What a look has found: a sentence, and the element that it is about if there is one. */
export type Fault = string | [Element, string];
const everyLook = { ...looks, ...fit };
export type Look = keyof typeof everyLook;

/** The same for the test, with the words by which the element is found again. */
export interface Finding {
  readonly fault: string;
  readonly example: string;
}

const { setTimeout, setInterval, clearTimeout, clearInterval, fetch } = window;
let requests = 0;
const timers = new Set<unknown>();

/** Counts requests and timers, so this runs before any of the page's own scripts. */
function watch(): void {
  window.fetch = (...request) => {
    requests++;
    return fetch(...request).finally(() => requests--);
  };
  const later = (run: TimerHandler, ms?: number, ...args: unknown[]) => {
    const timer = setTimeout(() => {
      timers.delete(timer);
      if (typeof run === "function") run(...args);
    }, ms);
    timers.add(timer);
    return timer;
  };
  const again = (run: TimerHandler, ms?: number, ...args: unknown[]) => {
    const timer = setInterval(run, ms, ...args);
    timers.add(timer);
    return timer;
  };
  const stop = (timer?: number) => {
    timers.delete(timer);
    clearTimeout(timer);
    clearInterval(timer);
  };
  Object.assign(window, { setTimeout: later, setInterval: again, clearTimeout: stop, clearInterval: stop });
}

const CALM_FRAMES = 3;
const PATIENCE_MS = 3000;
/** A page that shows nothing yet has more time: the machine may be busy. */
const BUSY_MS = 7000;

/** A page within the page, whose colours the panel takes over once it is there. */
function isLoading({ contentDocument: inner, src }: HTMLIFrameElement): boolean {
  return !!inner && (inner.readyState !== "complete" || (inner.URL === "about:blank" && src !== ""));
}

/** Waits until nothing is being loaded and nothing new comes into the document. */
async function settle(): Promise<void> {
  let calm = 0;
  const watcher = new MutationObserver(() => (calm = 0));
  watcher.observe(document, { childList: true, subtree: true, characterData: true, attributes: true });
  const end = performance.now() + PATIENCE_MS;
  const isLate = () => performance.now() < end + BUSY_MS && looks.blankPage().length > 0;
  while ((calm < CALM_FRAMES && performance.now() < end) || isLate()) {
    // What the page has put off until it is idle comes first.
    await new Promise((next) => requestIdleCallback(next, { timeout: PATIENCE_MS }));
    await new Promise(requestAnimationFrame);
    calm = requests || [...document.querySelectorAll("iframe")].some(isLoading) ? 0 : calm + 1;
  }
  watcher.disconnect();
}

/** A name by which a developer finds the element: its own classes, or those of what it is in. */
function nameOf(element: Element): string {
  if (!element.parentElement) return element.localName;
  const own = [element.localName + (element.id && `#${element.id}`), ...element.classList].join(".");
  return element.id || element.classList.length ? own : `${nameOf(element.parentElement)} > ${own}`;
}

function finding(fault: Fault): Finding {
  if (typeof fault === "string") return { fault, example: "" };
  const [element, sentence] = fault;
  const text = element.parentElement ? element.textContent?.trim() : "";
  const words = text || element.getAttribute("aria-label") || element.getAttribute("title") || "";
  return { fault: `${nameOf(element)} ${sentence}`, example: words.replace(/\s+/g, " ").slice(0, 40) };
}

const walk = {
  timers,
  async look(wanted: readonly Look[]): Promise<Finding[]> {
    return (await Promise.all(wanted.map((look) => everyLook[look]()))).flat().map(finding);
  },
  async visit(address: string, wanted: readonly Look[] = []): Promise<Finding[]> {
    location.hash = address;
    await settle();
    return walk.look(wanted);
  },
};
export type Walk = typeof walk;
Object.assign(window, { __walk: walk });
watch();
