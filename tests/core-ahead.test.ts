// What a page needs is asked for before the panel's script has come (web/ahead.ts), and the page takes it.

import { desktop, expect, phone, test } from "./panel";

const PAGES = [
  "",
  "#/",
  "#/chat",
  "#/chat/__vozud__",
  "#/chat/linwan0000000000000000",
  "#/chat/g_hike0000000000000000000000000000",
  `#/chat/${encodeURIComponent("ag_译者")}`,
  "#/matters",
  "#/matters/m2",
  "#/apps",
  "#/wiki",
  "#/me",
];

declare const askedAhead: Map<string, unknown>;

for (const [layout, options] of Object.entries({ desktop, phone }))
  test(`no answer that was asked for ahead comes in vain, ${layout}`, async ({ browser, daemon }) => {
    for (const address of PAGES) {
      const page = await browser.newPage(options);
      let panelMayCome = () => {};
      const comes = new Promise<void>((goOn) => {
        panelMayCome = goOn;
      });
      await page.route("**/chunks/*.js", (route) => comes.then(() => route.continue()));
      await page.goto(`${daemon.url}/${address}`, { waitUntil: "commit" });
      await page.waitForFunction(() => "askedAhead" in window);
      const answers = () => page.evaluate(() => [...askedAhead.keys()]);
      const scripts = () => page.locator("link[rel=modulepreload]").count();
      await expect.poll(async () => (await answers()).length + (await scripts()), address).toBeGreaterThan(0);
      panelMayCome();
      await expect.poll(answers, address).toEqual([]);
      await page.close();
    }
  });
