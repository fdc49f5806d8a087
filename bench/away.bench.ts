// Most owners open the panel on their phone, away from home: through the relay each request takes longer, however little it asks
// for, and so a page is there the sooner the fewer of its requests wait for one another. The first screen is the measure for all.

import type { Browser, Page } from "@playwright/test";
import { phone } from "../tests/panel";
import { bench, median } from "./bench";

const RUNS = 5;
const SLOWER = 4;

/** What tells that a page can be read. */
const PAGES = {
  "#/": "text=跟你的分身直接对话",
  "#/chat/__vozud__": "#msg-__vozud__-5",
  "#/chat/linwan0000000000000000": ".mb-bub",
  "#/chat/g_hike0000000000000000000000000000": ".mb-bub",
  "#/matters": "text=周六徒步的车票",
  "#/matters/m2": "text=经过",
  "#/apps": "[data-app]",
  "#/wiki": ".wu-row",
};

async function farAway(browser: Browser, latency: number, slower: number): Promise<Page> {
  const page = await browser.newPage(phone);
  const devtools = await page.context().newCDPSession(page);
  const line = { offline: false, latency, downloadThroughput: -1, uploadThroughput: -1 };
  await devtools.send("Network.emulateNetworkConditions", line);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: slower });
  return page;
}

async function load(page: Page, address: string, tells: string): Promise<number> {
  await page.goto("about:blank");
  const begun = Date.now();
  await page.goto(address, { waitUntil: "commit" });
  await page.locator(tells).first().waitFor();
  return Date.now() - begun;
}

bench(
  "On a phone away from home, where each request takes 150 ms longer",
  async ({ browser, daemon, figure }) => {
    let firstScreen = 0;
    for (const [address, tells] of Object.entries(PAGES)) {
      const [first, again]: [number[], number[]] = [[], []];
      for (let run = 0; run < RUNS; run++) {
        const page = await farAway(browser, 150, SLOWER);
        first.push(await load(page, `${daemon.url}/${address}`, tells));
        await page.waitForTimeout(1500);
        again.push(await load(page, `${daemon.url}/${address}`, tells));
        await page.close();
      }
      firstScreen ||= median(first);
      figure(`${address.slice(0, 22)}, the first time`, median(first), "ms");
      figure("  beside the first screen", median(first) / firstScreen, "times");
      figure("  once the phone had dropped the page", median(again), "ms");
    }
  },
);

const CONVERSATIONS = {
  "the Vozud": "__vozud__",
  "a friend": "linwan0000000000000000",
  "a group": "g_hike0000000000000000000000000000",
  "an agent": "ag_译者",
};

bench(
  "Back in a conversation, where each request takes 400 ms longer",
  async ({ browser, daemon, figure }) => {
    const page = await farAway(browser, 400, 1);
    for (const [name, key] of Object.entries(CONVERSATIONS)) {
      const times: number[] = [];
      // The first one isn't back yet.
      for (let run = 0; run <= RUNS; run++) {
        await page.goto(`${daemon.url}/#/`);
        await page.locator("#wx-rows .wx-ci").first().waitFor();
        await page.waitForTimeout(1500);
        times.push(
          await page.evaluate(
            (address) =>
              new Promise<number>((done) => {
                const begun = performance.now();
                location.hash = address;
                const look = () => {
                  // A task that follows a frame runs when the frame has been painted.
                  if (document.querySelector("#mconv-body .mb-row"))
                    setTimeout(() => done(performance.now() - begun));
                  else requestAnimationFrame(look);
                };
                requestAnimationFrame(look);
              }),
            `#/chat/${encodeURIComponent(key)}`,
          ),
        );
        await page.waitForTimeout(1500);
      }
      figure(name, median(times.slice(1)), "ms");
    }
  },
);
