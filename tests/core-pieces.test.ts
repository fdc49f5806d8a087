// The shared pieces, all on pages that only the tests have: they fit with names that are too long, in English and in
// both layouts; the keyboard reaches them; and what the owner does to one of them reaches its page.

import type { Page } from "@playwright/test";
import { withPages } from "./modules";
import { expect, phone, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Look, Walk } from "./walk-page";

/**
 * It exists in the browser and not in the test's own process, so it may be used just inside
 * functions given to page.evaluate.
 */
declare const __walk: Walk;

// Returning the promise makes each test wait until the pages are in place, before its first goto.
test.beforeEach(({ page }) => withPages(page, "core-pieces"));

const LOOKS: Look[] = [
  "whatSticksOut",
  "whatScrollsAsAWhole",
  "cutTexts",
  "brokenLabels",
  "smallTargets",
  "silentControls",
  "barriers",
  "chineseTexts",
];

/**
 * Loads the app once and then visits the addresses inside it. Faults are gathered instead of
 * thrown, so a single run names them for every address; an empty list means that nothing was
 * found.
 */
async function faultsOf(page: Page, addresses: string[]): Promise<string[]> {
  await prepareWalk(page);
  await page.goto("/?lang=en");
  const faults: string[] = [];
  for (const address of addresses) {
    // Values for the browser go in as an argument, as the function can't see the variables around
    // it there. The const assertion keeps the pair a tuple, so that to and looks have their own
    // types.
    const found = await page.evaluate(([to, looks]) => __walk.visit(to, looks), [address, LOOKS] as const);
    faults.push(...found.map(({ fault, example }) => `${address}: ${fault} (${example})`));
  }
  return faults;
}

test.describe("with names that are too long, nothing is cut off, out of reach or hard to read", () => {
  test.use({ daemonOptions: ["--latin"] });

  test("on the desktop", async ({ page }) => {
    expect(await faultsOf(page, ["#/pieces/show", "#/pieces/change", "#/pieces/bar", "#/columns"])).toEqual(
      [],
    );
  });

  // A describe for each width lets test.use give it its own viewport, which has to follow the
  // spread of phone to win over it.
  for (const width of [360, 390]) {
    test.describe(`${width} px`, () => {
      test.use({ ...phone, viewport: { width, height: 844 } });
      test(`on a phone of ${width} px`, async ({ page }) => {
        expect(await faultsOf(page, ["#/pieces/show", "#/pieces/change", "#/pieces/bar"])).toEqual([]);
      });
    });
  }
});

test("a row acts wherever it is pressed, but for its own buttons", async ({ page }) => {
  await page.goto("/#/pieces/show");
  const row = page.locator(".list-row", { hasText: "Morning brief" });
  await row.click({ position: { x: 300, y: 40 } });
  await expect(page).toHaveTitle("row Morning brief");
  // If the press went on to the row, its deed would write over the title.
  await row.getByRole("button", { name: "停止" }).click();
  await expect(page).toHaveTitle("stop ");
  await row.getByRole("button", { name: "Morning brief" }).press("Enter");
  await expect(page).toHaveTitle("row Morning brief");
});

test("with the keyboard, details unfold and choices open their forms", async ({ page }) => {
  await page.goto("/#/pieces/show");
  // The view switch above the table has the same label, so the second button of that name is the
  // one of the first table row.
  const details = page.getByRole("button", { name: "详情", exact: true }).nth(1);
  await expect(page.getByText("s-7f3a-1022")).toBeHidden();
  await details.press("Enter");
  await expect(details).toHaveAttribute("aria-expanded", "true");
  await expect(page.getByText("s-7f3a-1022")).toBeVisible();
  await details.press("Enter");
  await expect(page.getByText("s-7f3a-1022")).toBeHidden();

  await page.getByRole("link", { name: "设置" }).first().press("Enter");
  const key = page.getByLabel("未命名事项");
  await expect(key).toHaveValue("Acheng");
  // The arrow moves from "vel" to the next entry, "codex", and choosing it takes the form away.
  await page.getByRole("radio", { name: "VelAgent" }).press("ArrowDown");
  await expect(page).toHaveTitle("agent codex");
  await expect(key).toBeHidden();
});

test("fields tell their page what the owner has put into them", async ({ page }) => {
  await page.goto("/#/pieces/change");
  await page.getByRole("switch", { name: "消息中心" }).click();
  await expect(page).toHaveTitle("night false");
  await page.getByLabel("选择", { exact: true }).selectOption("apps");
  await expect(page).toHaveTitle("lang apps");
  await page.getByLabel("未命名事项").fill("小满");
  // fill changes the text but leaves the focus in the field; a browser reports the change when the
  // field is left.
  await page.keyboard.press("Tab");
  await expect(page).toHaveTitle("name 小满");
});

test("the drawer for settings leaves the page in sight, whatever width the owner likes for logs", async ({
  page,
}) => {
  // An init script runs before those of the page, so the stored width is there when the page first
  // looks.
  await page.addInitScript(() => localStorage.setItem("quazel-drawer-w", "900"));
  await page.goto("/#/drawer");
  await expect(page.locator("#drawer")).toHaveCSS("width", "480px");
});
