// How long the owner looks at an empty window, and what has to travel for it. Each run has a browser without a memory. The
// same screen as plain markup, without a script, tells how much of that time is the browser's own.

import type { Browser, BrowserContextOptions } from "@playwright/test";
import { desktop, phone } from "../tests/panel";
import { bench, median } from "./bench";

const RUNS = 9;

/** What the page itself tells. */
interface Screen {
  /** Milliseconds from the request for the page to a first screen that can be used. */
  ms: number;
  files: { packed: number; unpacked: number }[];
  questions: number;
  /** The screen as it then stands, without its scripts. */
  markup: string;
}

interface Opening extends Screen {
  /** How often the browser has laid out the page by then: once more whenever a script measures what it has written. */
  layouts: number;
}

const openings = [
  { name: "Opening the panel", layout: desktop, slower: 1 },
  { name: "Opening the panel on a processor four times slower", layout: desktop, slower: 4 },
  { name: "Opening the panel on a phone with a processor four times slower", layout: phone, slower: 4 },
];

for (const { name, layout, slower } of openings) {
  bench(name, async ({ browser, daemon, figure }) => {
    const { markup } = await open(browser, daemon.url, layout, slower);
    const headers = { "Content-Type": "text/html; charset=utf-8" };
    await daemon.overrule({ path: "/plain.html", text: markup, headers });
    const runs: Opening[] = [];
    const plain: Opening[] = [];
    for (let run = 0; run < RUNS; run++) {
      runs.push(await open(browser, daemon.url, layout, slower));
      plain.push(await open(browser, `${daemon.url}/plain.html`, layout, slower));
    }
    const { files, questions } = runs[0]!;
    const sum = (key: "packed" | "unpacked") => files.reduce((total, file) => total + file[key], 0) / 1000;
    const [panel, bare] = [runs, plain].map((openings) => median(openings.map(({ ms }) => ms)));
    figure("first usable screen", panel!, "ms");
    figure("layouts until it is there", median(runs.map(({ layouts }) => layouts)));
    figure("beside the same page as plain markup", panel! / bare!, "times");
    figure("files asked for", files.length);
    figure("their size as they travel", sum("packed"), "kB");
    figure("their size unpacked", sum("unpacked"), "kB");
    figure("questions to the daemon before the screen is there", questions);
  });
}

async function open(
  browser: Browser,
  url: string,
  layout: BrowserContextOptions,
  slower: number,
): Promise<Opening> {
  const context = await browser.newContext(layout);
  const page = await context.newPage();
  const devtools = await context.newCDPSession(page);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: slower });
  await devtools.send("Performance.enable");
  await page.addInitScript(watchForFirstScreen);
  // What comes after the first screen doesn't count.
  await page.goto(url, { waitUntil: "commit" });
  const opening = await page.evaluate(() => (window as unknown as { __usable: Promise<Screen> }).__usable);
  const { metrics } = await devtools.send("Performance.getMetrics");
  await context.close();
  return { ...opening, layouts: metrics.find(({ name }) => name === "LayoutCount")!.value };
}

/** Runs in the page: waits for the first painted frame with a page in it that no longer loads. */
function watchForFirstScreen(): void {
  const usable = new Promise<Screen>((done) => {
    const measure = () => {
      const ms = performance.now();
      const [page] = performance.getEntriesByType("navigation") as PerformanceResourceTiming[];
      const loaded = performance.getEntriesByType("resource") as PerformanceResourceTiming[];
      const [files, questions] = [false, true].map((asked) =>
        loaded.filter((e) => (e.initiatorType === "fetch") === asked),
      );
      const sizes = [page!, ...files!].map((e) => ({
        packed: e.encodedBodySize,
        unpacked: e.decodedBodySize,
      }));
      const screen = document.documentElement.cloneNode(true) as Element;
      for (const script of screen.querySelectorAll("script")) script.remove();
      const markup = `<!doctype html>${screen.outerHTML}`;
      done({ ms, files: sizes, questions: questions!.length, markup });
    };
    const look = () => {
      const view = document.getElementById("view");
      // A task that follows a frame runs when the frame has been painted.
      if (view?.firstElementChild && !view.querySelector(".spin")) setTimeout(measure);
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  Object.assign(window, { __usable: usable });
}
