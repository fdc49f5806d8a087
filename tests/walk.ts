// Walking through the panel: every address that web/routes.ts names, one after the other in one page, as an owner
// clicks through it. Pages that are added later are walked through without a line here.

import type { Page } from "@playwright/test";

/** What the page tells a walk; see `instrument`. */
interface Instruments {
  /** Requests under way. */
  requests: number;
  /** Timers that are still to run. */
  timers: Set<unknown>;
}
type InstrumentedWindow = Window & { __walk: Instruments };

/** Counts requests and timers from inside the page. Runs there before any of the page's own scripts. */
function instrument(): void {
  const walk: Instruments = { requests: 0, timers: new Set() };
  (window as unknown as InstrumentedWindow).__walk = walk;

  const ask = window.fetch;
  window.fetch = (...request) => {
    walk.requests++;
    return ask(...request).finally(() => walk.requests--);
  };

  const { setTimeout, setInterval, clearTimeout, clearInterval } = window;
  const later = (run: TimerHandler, ms?: number, ...args: unknown[]) => {
    const timer = setTimeout(() => {
      walk.timers.delete(timer);
      if (typeof run === "function") run(...args);
    }, ms);
    walk.timers.add(timer);
    return timer;
  };
  const again = (run: TimerHandler, ms?: number, ...args: unknown[]) => {
    const timer = setInterval(run, ms, ...args);
    walk.timers.add(timer);
    return timer;
  };
  const stop = (timer?: number) => {
    walk.timers.delete(timer);
    clearTimeout(timer);
    clearInterval(timer);
  };
  Object.assign(window, { setTimeout: later, setInterval: again, clearTimeout: stop, clearInterval: stop });
}

const CALM_FRAMES = 3;
const PATIENCE_MS = 3000;

/** Goes to an address and waits until its page has settled: no request under way and nothing new in the document. */
export async function visit(page: Page, address: string): Promise<void> {
  await page.evaluate(
    async ([to, calmFrames, patience]) => {
      const { __walk: walk } = window as unknown as InstrumentedWindow;
      let calm = 0;
      const watcher = new MutationObserver(() => (calm = 0));
      watcher.observe(document, { childList: true, subtree: true, characterData: true, attributes: true });
      const end = performance.now() + patience;
      location.hash = to;
      while (calm < calmFrames && performance.now() < end) {
        await new Promise(requestAnimationFrame);
        calm = walk.requests ? 0 : calm + 1;
      }
      watcher.disconnect();
    },
    [address, CALM_FRAMES, PATIENCE_MS] as const,
  );
}

/** How many timers of the page are still to run. */
export async function timersOf(page: Page): Promise<number> {
  return page.evaluate(() => (window as unknown as InstrumentedWindow).__walk.timers.size);
}

/** Opens the panel for a walk and returns every address that has a page in this layout. */
export async function openForWalk(page: Page, start = "/"): Promise<string[]> {
  await page.addInitScript(instrument);
  await page.goto(start);
  return page.evaluate(async () => {
    // Leads to the very script that the page has loaded.
    const { routes } = (await import(`${location.origin}/panel.js`)) as typeof import("../web/panel");
    const layout = document.documentElement.classList.contains("m") ? "phone" : "desktop";
    return [...new Set(routes.flatMap((route) => (route[layout] ? route.visit : [])))];
  });
}

/**
 * Goes to every address and looks at it. Returns each fault once, with the addresses where it is. `heard` fills by
 * itself as the walk goes on, such as the errors of the console.
 */
export async function walk(
  page: Page,
  start: string,
  looks: (() => string[])[],
  heard: string[] = [],
): Promise<string[]> {
  const places = new Map<string, Set<string>>();
  for (const address of await openForWalk(page, start)) {
    await visit(page, address);
    const faults = (await Promise.all(looks.map((look) => page.evaluate(look)))).flat();
    for (const fault of [...faults, ...heard.splice(0)]) {
      places.set(fault, (places.get(fault) ?? new Set()).add(address));
    }
  }
  return [...places].map(([fault, [first, ...others]]) => {
    const more = others.length ? ` and ${others.length} more` : "";
    return `${first}${more}: ${fault}`;
  });
}
