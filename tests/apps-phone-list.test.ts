// The phone's tab of apps: the same list, arranged in sheets, with what a finger can do on a card.

import type { Locator, Page } from "@playwright/test";
import { expect, phone, test } from "./panel";

test.use(phone);

const card = (page: Page, name: string): Locator => page.locator(`[data-app="${name}"]`);
const cards = (page: Page): Locator => page.locator("#mapp-body [data-app]");
/**
 * The exact match keeps 清空 apart from 清空筛选, and 运行 apart from 运行次数. Playwright's tap needs a
 * context with touch, so the helper depends on the phone settings above.
 */
const tap = (within: Page | Locator, name: string) => within.getByRole("button", { name, exact: true }).tap();

/**
 * The ledger's name shows that the list has been answered, so tests that begin here can count and
 * sort cards straight away.
 */
async function open(page: Page): Promise<void> {
  await page.goto("/#/apps");
  await expect(card(page, "ledger")).toContainText("家庭账本");
}

test("while the list is on its way, its controls look as they will", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/overview", hang: true });
  await page.goto("/#/apps");
  await expect(page.getByRole("searchbox")).toBeVisible();
  await expect(page.getByRole("button", { name: "清空" })).toBeHidden();
  await expect(page.getByRole("button", { name: "切换视图" }).locator("svg")).toBeVisible();
});

test("an app goes by its name while its page is on its way", async ({ page, daemon }) => {
  await open(page);
  // The list has been read by now and stays usable; just the app's own answer is kept back. The
  // title and the dialog below must therefore take the name from what the list told.
  await daemon.overrule({ path: "/api/apps/ledger", held: true });
  await page.goto("/#/app/ledger");
  await expect(page.locator(".m-title")).toHaveText("家庭账本");
  await expect(page.getByText("载入中…")).toBeVisible();
  await page.goBack();
  await tap(card(page, "ledger"), "更多");
  await page.getByRole("menuitem", { name: "改标签" }).tap();
  await expect(page.getByRole("dialog")).toContainText("给「家庭账本」打标签");
});

test("filters and sorting are chosen in sheets and take effect at once", async ({ page, daemon }) => {
  await open(page);
  await expect(page.getByText("60 个应用 ·")).toBeVisible();
  await tap(page, "筛选");
  const sheet = page.getByRole("dialog");
  await tap(sheet, "广场装的");
  await tap(sheet, "每月");
  await tap(sheet, "家里");
  // The sheet is still open here, so the narrowing doesn't wait for 完成. A source and two tags
  // together leave one card of 60.
  await expect(cards(page)).toHaveCount(1);
  await tap(sheet, "完成");
  const filter = page.getByRole("button", { name: "筛选", exact: true });
  // The badge counts choices, not kinds of filter: one source and two tags make 3. With nothing
  // chosen it is empty, not 0.
  await expect(filter).toHaveText("3");
  // The view is saved by a request of its own, which may come after the cards have changed.
  // Polling the latest one allows for that.
  await expect
    .poll(async () => (await daemon.requests("/api/apps-ui/view")).at(-1)?.body)
    .toMatchObject({
      source: "market",
      tags: ["每月", "家里"],
    });

  await page.getByRole("searchbox").fill("没有这样的");
  await expect(page.getByText("共 60 个应用，被当前条件筛掉 60 个")).toBeVisible();
  await filter.tap();
  // Clearing the filters empties the search box too, otherwise the words typed above would still
  // hide all 60.
  await tap(sheet, "清空筛选");
  await expect(cards(page)).toHaveCount(60);
  await expect(page.getByRole("searchbox")).toHaveValue("");
  await expect(filter).toHaveText("");

  await tap(page, "排序");
  await tap(sheet, "运行次数");
  // Choosing an order closes this sheet by itself, while the filter sheet stays until 完成 because
  // several choices can be made there.
  await expect(sheet).toHaveCount(0);
  // The first behind the three that are pinned.
  await expect(cards(page).nth(3)).toContainText("妈妈的药盒");
});

test("the foot of a card never opens the app; its head does", async ({ page }) => {
  await open(page);
  const ledger = card(page, "ledger");
  await ledger.getByText("每月", { exact: true }).tap();
  await tap(ledger, "运行");
  await expect(page.getByText("已触发「家庭账本」运行 · 进详情看进度")).toBeVisible();
  const choose = (name: string) => page.getByRole("menuitem", { name }).tap();
  await tap(ledger, "更多");
  await choose("上移");
  await expect(cards(page).first()).toContainText("家庭账本");
  await tap(ledger, "更多");
  // One move was enough to reach the top, where there is nothing left to move past. A disabled
  // item can't be tapped, so Escape closes the menu.
  await expect(page.getByRole("menuitem", { name: "上移" })).toBeDisabled();
  await page.keyboard.press("Escape");
  await expect(page).toHaveURL(/#\/apps$/);

  await tap(page, "切换视图");
  // The other view has no run button on the card, but the menu is still there and must not open
  // the app either.
  await expect(ledger.getByRole("button", { name: "运行" })).toHaveCount(0);
  await tap(ledger, "更多");
  await choose("取消置顶");
  await expect(cards(page).first()).not.toContainText("家庭账本");
  await expect(page).toHaveURL(/#\/apps$/);
  await ledger.getByRole("link", { name: "家庭账本" }).tap();
  await expect(page).toHaveURL(/#\/appui\/ledger$/);
});

test("what was typed before the apps are there is looked for, and stays", async ({ page, daemon }) => {
  await open(page);
  await page.goto("/#/me");
  await daemon.overrule({ path: "/api/overview", delay: 1000, after: true });
  await page.goto("/#/apps");
  const box = page.getByRole("searchbox");
  // The keys go out one after another to a box that is focused once. If the arriving list replaced
  // the box, the focus or some of the letters would be lost.
  await box.pressSequentially("发票");
  await expect(cards(page)).toHaveCount(1);
  await expect(box).toBeFocused();
  await expect(box).toHaveValue("发票");
});

test("without apps it leads to the market; without an answer it says why", async ({ page, daemon }) => {
  await daemon.play("blank");
  await page.goto("/#/dashboard");
  await expect(page.getByText("还没有应用")).toBeVisible();
  await expect(page.getByRole("link", { name: "去应用广场逛逛" })).toHaveAttribute("href", "#/discover/app");
  await expect(page.getByRole("searchbox")).toBeVisible();
  await daemon.overrule({ path: "/api/overview", status: 500, body: { error: "读不出来" } });
  // Nothing kept in localStorage may stand in for the answer after the reload, or the error
  // wouldn't show.
  await page.evaluate(() => localStorage.clear());
  await page.reload();
  await expect(page.getByText("读不出来")).toBeVisible();
  await expect(page.getByRole("searchbox")).toBeHidden();
});
