// How long the owner looks at an empty window, and what has to travel for it. Each run has a browser without a memory.

import type { Browser, BrowserContextOptions } from "@playwright/test";
import { desktop, phone } from "../tests/panel";
import { bench, median } from "./bench";

const RUNS = 9;

interface Opening {
  /** Milliseconds from the request for the page to a first screen that can be used. */
  ms: number;
  files: { packed: number; unpacked: number }[];
  questions: number;
}

const openings = [
  { name: "Opening the panel", layout: desktop, slower: 1 },
  { name: "Opening the panel on a processor four times slower", layout: desktop, slower: 4 },
  { name: "Opening the panel on a phone with a processor four times slower", layout: phone, slower: 4 },
];

for (const { name, layout, slower } of openings) {
  bench(name, async ({ browser, daemon, figure }) => {
    const runs: Opening[] = [];
    for (let run = 0; run < RUNS; run++) runs.push(await open(browser, daemon.url, layout, slower));
    const { files, questions } = runs[0]!;
    const sum = (key: "packed" | "unpacked") => files.reduce((total, file) => total + file[key], 0) / 1000;
    figure("first usable screen", median(runs.map((run) => run.ms)), "ms");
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
  await page.addInitScript(watchForFirstScreen);
  await page.goto(url);
  const opening = await page.evaluate(() => (window as unknown as { __usable: Promise<Opening> }).__usable);
  await context.close();
  return opening;
}

/** Runs in the page: waits for the first painted frame with a page in it that no longer loads. */
function watchForFirstScreen(): void {
  const usable = new Promise<Opening>((done) => {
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
      done({ ms, files: sizes, questions: questions!.length });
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
