// In English nothing about matters stays Chinese, either when it opens, runs or fails. The daemon speaks in Latin letters.

import type { Locator, Page } from "@playwright/test";
import { desktop, expect, phone, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Walk } from "./walk-page";

/**
 * Lives in the page and not in the test process, so it can be reached only from inside a function
 * handed to page.evaluate. The three tests below call prepareWalk before they first open an
 * address.
 */
declare const __walk: Walk;

const look = (page: Page) => page.evaluate(() => __walk.look(["chineseTexts"]));
/**
 * look reads the page once and doesn't wait, so a text that is still to come would pass unnoticed.
 * Waiting for the locator first rules that out. The locator is the signal to look and the name in
 * the failure message; look itself gets the page alone, so it isn't narrowed to that element.
 */
const read = async (page: Page, what: Locator) => {
  await expect(what).toBeVisible();
  expect(await look(page), String(what)).toEqual([]);
};

for (const [layout, options] of Object.entries({ desktop, phone }))
  test.describe(`in English, ${layout}`, () => {
    // daemonOptions stands after the spread, so it wins over one that the layout might bring.
    // Without Latin data, the titles the daemon hands out would themselves count as Chinese texts.
    test.use({ ...options, daemonOptions: ["--latin"] });

    // Without an item it checks the whole menu and leaves it open, so the caller has to close it.
    // With one it presses that entry, and the exact match keeps a longer entry with the same words
    // from being taken.
    const menuOf = async (page: Page, item?: string) => {
      await page.getByTitle("More").last().click();
      const menu = page.locator("#mtp-menu");
      if (!item) return read(page, menu);
      await menu.getByText(item, { exact: true }).click();
    };

    test("the actions on a matter, and what becomes of them", async ({ page, daemon }) => {
      await prepareWalk(page);
      await page.goto("/?lang=en#/matters/m7");
      await expect(page.locator(".matter")).toBeVisible();
      await menuOf(page);
      await page.keyboard.press("Escape");
      const line = page.locator("#matter-action");
      // Each action is opened and its line read, but none is confirmed. So the matter is still
      // unchanged when the pause is tried in earnest below.
      for (const action of ["Change requirements", "Already done", "Pause", "Drop it", "Delete"]) {
        await menuOf(page, action);
        await read(page, line);
      }
      await menuOf(page, "Pause");
      const path = "/api/matters/m7/change";
      // The held answer keeps the pause under way long enough for "Pausing" to be read. Releasing
      // it lets the 500 arrive, and the same line then shows the failure.
      await daemon.overrule({ path, status: 500, held: true, times: 1 });
      await line.locator(".btn").last().click();
      await read(page, line.getByText("Pausing"));
      await daemon.release();
      await read(page, line.getByRole("alert"));
      await daemon.play("matters.run", { id: "m7", steps: 4, ms: 60_000 });
      await read(page, page.locator(".matter-live"));
    });

    test("why a matter exists, and the questions in it", async ({ page, daemon }) => {
      await prepareWalk(page);
      await page.goto("/?lang=en#/matters/m12");
      const reason = page.locator(".matter-birth");
      await read(page, reason);
      await reason.getByRole("button").click();
      await read(page, reason.locator("dl"));
      // Only the part behind the # changes, so the page isn't loaded afresh. The locator finds the
      // element of the new matter, whose reasons are expected to stand open without a press.
      await page.goto("/?lang=en#/matters/m2");
      await read(page, reason.locator("dl"));
      const card = page.locator(".question-card");
      await card.getByRole("button", { name: "Something else" }).click();
      await read(page, card.getByRole("textbox"));
      await card.getByRole("button", { name: "Reject" }).first().click();
      await read(page, card.getByText("Why reject it?"));
      await daemon.play("matters.ask", {
        ask: {
          id: "n",
          matter_id: "m8",
          reply: "approve",
          to: "Ann",
          body: "Hi",
          cell: "Mail",
          pending_id: "p",
        },
      });
      await page.goto("/?lang=en#/matters/m8");
      await card.getByRole("button", { name: "Just do it" }).click();
      await read(page, card.getByText("Saved as exception"));
      await card.getByRole("button", { name: "Edit first" }).click();
      await read(page, card.getByRole("textbox"));
      await card.getByRole("textbox").fill("Hello");
      // The letter is closed while an edited text still stands in its field, which is what makes
      // the card stay and explain itself.
      await daemon.play("matters.close", { id: "n" });
      await read(page, card.getByText("was answered elsewhere"));
      await daemon.play("matters.ask", { ask: { id: "o", matter_id: "m8", reply: "approve", body: "Hi" } });
      await card.getByRole("button", { name: "Don't send" }).click();
      // What came of it stands there until the matter is read again.
      await daemon.overrule({ path: "/api/matters/m8", held: true });
      await card.getByRole("button", { name: "Not the right moment" }).click();
      await read(page, card.getByText("Not sent"));
      await daemon.clear();
    });

    test("a part that has no place yet, and the screen", async ({ page, daemon }) => {
      await prepareWalk(page);
      // What a test passes in is spread last, so it replaces the defaults, as with status "parent"
      // for a matter that has kids.
      const matter = (id: string, more = {}) => ({
        ...{ id, title: `Matter ${id}`, status: "queued", group: "doing", line: "", updated_at: "" },
        ...more,
      });
      const kids = [matter("k", { unplaced: true })];
      // The first matter holds one part without a place, and unplaced_n agrees with that. The
      // title "Matter a" comes back in the menu entry that is read below.
      const doing = [matter("a", { status: "parent", kids, unplaced_n: 1 }), matter("b")];
      await daemon.overrule({ path: "/api/matters/list", body: { you: [], doing, done: [], groups: [] } });
      await page.goto("/?lang=en#/matters");
      await page.locator(".matter-fold").click();
      await page.getByRole("button", { name: "Move…" }).click();
      await read(page, page.locator("#mtp-menu").getByText("Leave it in “Matter a”"));
      await page.keyboard.press("Escape");
      await daemon.play("screen.ask", { title: "Trip", what: "open the map" });
      const bar = page.locator("#ab-screen");
      await read(page, bar.getByRole("button", { name: "Allow" }));
      await bar.getByRole("button", { name: "Allow" }).click();
      await read(page, bar.getByRole("button", { name: "Stop" }));
    });
  });
