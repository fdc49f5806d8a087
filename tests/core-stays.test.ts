// What the owner has before them stays where it is until they go on: the second press of an impatient hand does nothing more.

import type { Locator, Page } from "@playwright/test";
import { desktop, expect, phone, pressAt, pressHastily, test } from "./panel";

/** Somebody presses, nothing seems to happen, and they press there once more, or again and again. */
async function pressTwice(page: Page, control: Locator, times = 2): Promise<void> {
  await control.waitFor();
  await page.clock.runFor(2000);
  // The place is measured once, and each press goes there as plain mouse input. Should the first
  // press put another control in the same spot, the next one lands on that; control.click() would
  // look the button up anew and wait for it.
  const { x, y, width, height } = (await control.boundingBox())!;
  for (let i = 0; i < times; i++) {
    await page.mouse.click(x + width / 2, y + height / 2);
    // Between two presses pass 8 × 50 = 400 ms of real time, in which answers can come in, and 8 ×
    // 150 = 1200 ms on the page's clock, in which its timers run. The inner i hides the outer one,
    // so the count of presses isn't disturbed.
    for (let i = 0; i < 8; i++) {
      await page.waitForTimeout(50);
      await page.clock.runFor(150);
    }
  }
}

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);
    // The clock has to be there before a test opens its page: pressTwice and the loops with runFor
    // drive the page's timers by it.
    test.beforeEach(({ page }) => page.clock.install());

    test("one approval lets one payment go", async ({ page, daemon }) => {
      const ask = (id: string, body: string) => ({
        id,
        matter_id: "m9",
        reply: "approve",
        to: "装修队",
        body,
      });
      for (const one of [ask("b", "付 5,000 元"), ask("a", "付 8,000 元")])
        await daemon.play("matters.ask", { ask: one });
      await page.goto("/#/matters/m9");
      await pressHastily(page);
      const cards = page.locator(".matter .question-card");
      // b was asked first and a last, yet a's card comes first. If it made way once approved, b's
      // button could come under the second press.
      await expect(cards).toHaveText([/8,000/, /5,000/]);
      await pressTwice(page, cards.first().getByRole("button", { name: "发", exact: true }));
      await expect(cards.first()).toContainText("已发");
      const approved = (await daemon.requests("/api/asks/*")).filter(({ path }) => path.endsWith("/approve"));
      // Comparing the whole list shows both that a was approved once and that b wasn't approved at
      // all.
      expect(approved.map(({ path }) => path)).toEqual(["/api/asks/a/approve"]);
    });

    test("one answer is for one question", async ({ page, daemon }) => {
      const ask = (id: string) => ({
        id,
        matter_id: "m9",
        reply: "choose",
        title: id,
        options: ["甲", "乙", "丙", "丁"],
      });
      for (const id of ["c", "b", "a"]) await daemon.play("matters.ask", { ask: ask(id) });
      await page.goto("/#/matters/m9");
      await pressHastily(page);
      // Three questions with the same options wait here, and four presses fall on one spot. Any
      // further question that moved up under them would add an answer to the list below.
      await pressTwice(page, page.locator(".matter").getByRole("button", { name: "丁" }).first(), 4);
      const answered = (await daemon.requests("/api/asks/*")).filter(({ path }) => path.endsWith("/answer"));
      expect(answered).toHaveLength(1);
    });

    test("what was stopped doesn't begin again", async ({ page, daemon }) => {
      // It runs by itself, and has nothing to do just now.
      daemon.troubled = true;
      await page.goto("/#/app/ledger");
      await pressHastily(page);
      // Both words are matched, so that first() still finds the button should its label change
      // from one to the other.
      const buttons = page.locator("button").filter({ hasText: /停止|运行/ });
      await pressTwice(page, buttons.first());
      expect(await daemon.requests("/api/apps/ledger/stop")).toHaveLength(1);
      expect(await daemon.requests("/api/apps/ledger/resume")).toHaveLength(0);
      // Whoever goes on finds the way back.
      await page.mouse.click(2, 400);
      await page.clock.runFor(2000);
      await pressAt(page, buttons.first());
      await expect.poll(() => daemon.requests("/api/apps/ledger/resume")).toHaveLength(1);
    });

    test("who taps on invites nobody else", async ({ page, daemon }) => {
      const group = `/api/a2a/groups/${"bookclub".padEnd(32, "0")}`;
      await page.goto(`/#/chat/g_${"bookclub".padEnd(32, "0")}`);
      await page.getByRole("button", { name: name === "phone" ? "群信息" : "群设置" }).click();
      const invite = page.getByRole("button", { name: "拉进群" });
      await invite.nth(1).scrollIntoViewIfNeeded();
      await pressHastily(page);
      await pressTwice(page, invite.nth(1), 5);
      expect(await daemon.requests(`${group}/invite`)).toHaveLength(1);
    });

    test("a strip that goes leaves the page where it is", async ({ page, daemon }) => {
      await page.goto("/#/changelog");
      const line = page.locator("#view h2, #m-screen h2").last();
      await line.waitFor();
      await daemon.offline(true);
      const banner = page.locator("#tunnel-offline-banner");
      await expect(async () => {
        await page.clock.runFor(15_000);
        await expect(banner).toBeVisible({ timeout: 200 });
      }).toPass();
      const before = await line.boundingBox();
      await daemon.offline(false);
      await expect(async () => {
        await page.clock.runFor(2000);
        await expect(banner).toHaveCount(0, { timeout: 200 });
      }).toPass();
      // With 0 digits, toBeCloseTo allows a shift of less than half a pixel. The first measure was
      // taken while the banner still showed.
      expect((await line.boundingBox())!.y).toBeCloseTo(before!.y, 0);
    });
  });
}
