// The panel is open all day, mostly with nobody looking. Time runs fast here: the page's own clock goes on as soon as
// all requests have been answered.

import type { Page } from "@playwright/test";
import { openForWalk } from "../tests/walk";
import type { Walk } from "../tests/walk-page";
import { bench } from "./bench";

type Watched = Window & { __walk: Walk; __writes: number };

/**
 * Moves the page's clock on by one step, then waits until no request is open, so that answers
 * can't fall behind the polls. A step of 5 takes an hour in 720 rounds. The last step isn't
 * shortened: 10 seconds in steps of 4 would run 12.
 */
async function pass(page: Page, seconds: number, step = 1): Promise<void> {
  for (let second = 0; second < seconds; second += step) {
    await page.clock.runFor(step * 1000);
    await page.waitForFunction(() => (window as unknown as Watched).__walk.traffic.open === 0);
  }
}

async function memory(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  // Without a collection first, the figure would include garbage that merely hasn't been cleared
  // yet.
  await devtools.send("HeapProfiler.collectGarbage");
  const { usedSize } = await devtools.send("Runtime.getHeapUsage");
  await devtools.detach();
  return usedSize / 1_000_000;
}

bench("Left open, untouched, on the conversation", async ({ page, daemon, figure }) => {
  // The clock has to be in place before the page opens, or timers set during loading would run on
  // real time.
  await page.clock.install();
  await openForWalk(page, 1, "/#/chat");
  await pass(page, 10);
  await page.evaluate(() => {
    const watched = window as unknown as Watched;
    watched.__writes = 0;
    const options = { childList: true, subtree: true, characterData: true, attributes: true };
    // Counts mutation records, not callbacks: one callback may bring many records, and one record
    // may cover several added nodes. Observing starts after ten seconds on the page's clock, so
    // the opening itself isn't counted.
    new MutationObserver((changes) => (watched.__writes += changes.length)).observe(document, options);
  });
  const asked = (await daemon.requests()).length;
  await pass(page, 60);
  figure("requests in an idle minute", (await daemon.requests()).length - asked);
  figure(
    "changes to the document in an idle minute",
    await page.evaluate(() => (window as unknown as Watched).__writes),
  );

  // Taken after the idle minute, so that the later figure differs only by the hour in between.
  const before = await memory(page);
  await pass(page, 3600, 5);
  figure("memory", before, "MB");
  figure("memory after an hour of polls", await memory(page), "MB");
});
