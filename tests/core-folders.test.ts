// Folders that load later: what the owner sees while one is on its way or can't be had, and that nothing they asked of
// it in the meantime is lost or done twice.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { withPages } from "./modules";
import { desktop, expect, follow, phone, test } from "./panel";

/** The late folder of core-folders.pages.ts, as the daemon serves it. */
const BAKERY = {
  path: "/bakery.js",
  headers: { "Content-Type": "text/javascript" },
  text: `
    export const drawLoaf = (host, flour) => host.replaceChildren("一个" + flour + "面包");
    globalThis.bake = (loaves) => {
      document.body.append(Object.assign(document.createElement("p"), { textContent: "烤好了" + loaves + "个" }));
    };`,
};

/**
 * Both overrides go in before the address is opened, because an address like /#/bread/黑麦 asks for
 * the folder as soon as its page is wanted. A test that needs a failing folder overrules the same
 * path again after this.
 */
async function open(page: Page, daemon: Daemon, address: string): Promise<void> {
  await withPages(page, "core-folders");
  await daemon.overrule(BAKERY);
  await page.goto(address);
}

/** Keeps the folder on its way until the returned function is called. */
async function holdUp(page: Page): Promise<() => void> {
  // The executor of a promise runs at once, so arrive is the real resolve by the time it is
  // returned. The empty function is only there so that the variable has a value from the start.
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => (arrive = resolve));
  await page.route(BAKERY.path, async (route) => {
    // Each request waits for the same promise: once it is resolved, later ones pass without delay.
    // With fallback the request goes on to whoever else answers it, so the text stays that of
    // BAKERY.
    await arrival;
    await route.fallback();
  });
  return arrive;
}

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("a page whose folder can't be loaded says so, and opens at the next try", async ({
      page,
      daemon,
    }) => {
      await open(page, daemon, "/#/shop");
      // The shop needs nothing from the folder to be drawn, so the answer can still be turned into
      // a failure before the bread page asks for it.
      await daemon.overrule({ path: BAKERY.path, status: 500 });
      await page.goto("/#/bread/黑麦");
      await expect(page.getByText("这一页没能载入")).toBeVisible();
      // Trying again has to lead to a fresh request. A browser may remember a module that failed
      // under its address, and then importing the same address again would fail without asking.
      await daemon.overrule(BAKERY);
      await page.getByRole("button", { name: "再试一次" }).click();
      await expect(page.getByText("一个黑麦面包")).toBeVisible();
      await expect(page.getByText("这一页没能载入")).toHaveCount(0);
    });

    test("a folder that gets no answer is given up after a minute", async ({ page, daemon }) => {
      // Installed before the page loads, so that the timers the panel sets from its start are
      // under the test's control.
      await page.clock.install();
      await open(page, daemon, "/#/shop");
      // Neither an answer nor an error ever comes, so only the panel's own limit can end the wait.
      // Two wait for it here: the call from the button and the bread page.
      await daemon.overrule({ path: BAKERY.path, hang: true });
      await page.getByRole("button", { name: "烤两个" }).click();
      await follow(page, "#/bread/黑麦");
      await expect(page.getByText("载入中…")).toBeVisible();
      await page.clock.runFor(60_000);
      // One notice is for the call and one for the page. Both offer another try, which is why the
      // button below is taken with first(): Playwright refuses to click when a locator matches
      // two.
      await expect(page.getByText("澄枢没有回答")).toHaveCount(2);
      await daemon.overrule(BAKERY);
      await page.getByRole("button", { name: "再试一次" }).first().click();
      await expect(page.getByText("一个黑麦面包")).toBeVisible();
    });

    test("a page that takes long says so, after a moment in which the last one stays", async ({
      page,
      daemon,
    }) => {
      // The hold is in place before the page opens, so that no request for the folder can slip
      // past it.
      const arrive = await holdUp(page);
      await page.clock.install();
      await open(page, daemon, "/#/shop");
      const lastPage = page.getByRole("button", { name: "烤两个" });
      await expect(lastPage).toBeVisible();
      // From here on the page's time moves only by runFor. The target has to lie ahead of the
      // page's clock, and the minute leaves room for what has passed since it was installed.
      await page.clock.pauseAt(Date.now() + 60_000);
      await follow(page, "#/bread/黑麦");
      // The limit is 100 ms: after 99 the shop still stands there, and with 1 more the loading
      // notice takes its place. A folder that comes sooner causes no flicker.
      await page.clock.runFor(99);
      await expect(lastPage).toBeVisible();
      await page.clock.runFor(1);
      await expect(page.getByText("载入中…")).toBeVisible();
      arrive();
      await expect(page.getByText("一个黑麦面包")).toBeVisible();
      await expect(page.getByText("载入中…")).toHaveCount(0);
    });
  });
}

test("a page that arrives after the owner has gone on isn't drawn", async ({ page, daemon }) => {
  const arrive = await holdUp(page);
  await open(page, daemon, "/#/bread/黑麦");
  await expect(page.getByText("载入中…")).toBeVisible();
  await follow(page, "#/shop");
  // The wait is set up before the folder is let go, or the response could pass before anybody
  // listens for it.
  const arrived = page.waitForResponse("**/bakery.js");
  arrive();
  await arrived;
  await expect(page.getByRole("button", { name: "烤两个" })).toBeVisible();
  // Another flour than the first time, so that the text can only come from this visit and not from
  // a late drawing of the one that was left. It also shows that the folder itself was kept.
  await follow(page, "#/bread/小麦");
  await expect(page.getByText("一个小麦面包")).toBeVisible();
});

test("on the phone a page that takes long leads back to where its owner came from, or waits until it knows its parent", async ({
  page,
  daemon,
}) => {
  await page.setViewportSize(phone.viewport);
  const arrive = await holdUp(page);
  const back = page.getByRole("button", { name: "返回" });
  await open(page, daemon, "/#/bread/黑麦");
  await expect(page.getByText("载入中…")).toBeVisible();
  // Opened straight from an address, the page has no earlier one to lead back to, and its parent
  // is named only in the call to mShell, which needs the folder. After the shop there is somewhere
  // to go, so the button is there while loading.
  await expect(back).toHaveCount(0);
  await follow(page, "#/shop");
  await follow(page, "#/bread/小麦");
  await expect(page.getByText("载入中…")).toBeVisible();
  await back.click();
  await expect(page.getByRole("button", { name: "烤两个" })).toBeVisible();
  await follow(page, "#/bread/小麦");
  arrive();
  await expect(page.getByText("一个小麦面包")).toBeVisible();
  await expect(back).toBeVisible();
});

test("a function called before its folder is there does its work, once for each call", async ({
  page,
  daemon,
}) => {
  await open(page, daemon, "/#/shop");
  const bake = page.getByRole("button", { name: "烤两个" });
  // The first click finds the folder missing and has to load it, the second finds the folder's own
  // bake. Each adds one line, so the counts must be 1 and then 2: a lost call leaves too few, a
  // repeated one too many.
  for (const times of [1, 2]) {
    await bake.click();
    await expect(page.getByText("烤好了2个")).toHaveCount(times);
  }
});

test("the owner is told when what they asked for can't be loaded, and can ask again", async ({
  page,
  daemon,
}) => {
  await open(page, daemon, "/#/shop");
  await daemon.overrule({ path: BAKERY.path, status: 500 });
  const bake = page.getByRole("button", { name: "烤两个" });
  await bake.click();
  await expect(page.getByRole("alert")).toContainText("没能打开");
  await daemon.overrule(BAKERY);
  await bake.click();
  await expect(page.getByText("烤好了2个")).toBeVisible();
});

test("a script that several folders share, once lost, is there after another try", async ({
  page,
  daemon,
}) => {
  const flour = { path: "/flour.js", headers: BAKERY.headers };
  await open(page, daemon, "/#/shop");
  // The failure now lies one level deeper: bakery.js itself arrives, but can't run because its
  // import is lost. Asking anew for bakery.js alone may not be enough if the browser remembers the
  // failed flour.js.
  await daemon.overrule({ ...BAKERY, text: `import "/flour.js"; ${BAKERY.text}` });
  await daemon.overrule({ ...flour, status: 500 });
  const bake = page.getByRole("button", { name: "烤两个" });
  await bake.click();
  const again = page.getByRole("alert").getByRole("button", { name: "再试一次" });
  await expect(again).toBeVisible();
  await daemon.overrule({ ...flour, text: "" });
  await again.click();
  await expect(again).toHaveCount(0);
  await bake.click();
  await expect(page.getByText("烤好了2个")).toBeVisible();
});

test("who tries again without a connection keeps the panel", async ({ page, daemon, context }) => {
  await open(page, daemon, "/#/shop");
  await daemon.overrule({ path: BAKERY.path, status: 500 });
  const bake = page.getByRole("button", { name: "烤两个" });
  await bake.click();
  await daemon.overrule(BAKERY);
  // The folder could be had again, but there is no connection. A reload now would put the
  // browser's error page in place of the panel, so the alert that is still there shows that none
  // was made.
  await context.setOffline(true);
  const again = page.getByRole("button", { name: "再试一次" });
  await again.click();
  await expect(page.getByRole("alert")).toContainText("连不上澄枢");
  await context.setOffline(false);
  await again.click();
  await expect(again).toHaveCount(0);
  await bake.click();
  await expect(page.getByText("烤好了2个")).toBeVisible();
});

test("what a page asks for by itself is told of only once, and comes when it is asked for again", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await open(page, daemon, "/#/shop");
  await expect(page.getByRole("button", { name: "烤两个" })).toBeVisible();
  // With the clock stopped no timer of the page can take a notice away between the two calls, so
  // the count below isn't flattered.
  await page.clock.pauseAt(Date.now() + 60_000);
  await daemon.overrule({ path: BAKERY.path, status: 500 });
  // evaluate waits for whatever bake returns, so if that is a promise, the call is over before the
  // next one starts.
  const bake = () => page.evaluate(() => (globalThis as unknown as { bake(n: number): unknown }).bake(2));
  for (const _ of [1, 2]) await bake();
  // count() looks once and doesn't wait, so a second notice that soon disappeared couldn't go
  // unnoticed as it could with toHaveCount.
  expect(await page.getByRole("alert").count()).toBe(1);
  await daemon.overrule(BAKERY);
  await bake();
  await expect(page.getByText("烤好了2个")).toBeVisible();
});
