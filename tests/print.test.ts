// What the browser prints, where nothing scrolls.

import { openMadeUp } from "./files-open";
import { desktop, expect, phone, test } from "./panel";

for (const [name, layout] of Object.entries({ desktop, phone }))
  test.describe(name, () => {
    test.use(layout);

    test("a long page is printed whole, and without the menu", async ({ page, errors }) => {
      await page.goto("/#/brivora-bill");
      await expect(page.locator(".bv-row")).toHaveCount(200);
      // Latin1 turns each byte of the PDF into one character, so the binary file can be searched
      // as text. The word boundary leaves out "/Type /Pages", the node that gathers the sheets, so
      // that the sheets alone are counted. Without a match this is null, and the next line fails.
      const sheets = (await page.pdf()).toString("latin1").match(/\/Type \/Page\b/g);
      expect(sheets!.length).toBeGreaterThan(8);
      // pdf() applies the print styles by itself, but the locators below look at the live page,
      // which has to be switched to them.
      await page.emulateMedia({ media: "print" });
      await expect(page.getByRole("navigation")).toHaveCount(0);
      await expect(page.getByText("可用余额")).toBeVisible();
      // On paper it has to be.
      await expect.poll(() => errors.splice(0)).toEqual([expect.stringContaining("higher than its window")]);
    });

    test("over a page its file is printed, or a word on how to", async ({ page }) => {
      await page.goto("/#/brivora-bill");
      await expect(page.getByText("可用余额")).toBeVisible();
      await openMadeUp(page, "a.html", "<p>Hello</p>");
      const frame = page.getByTitle("网页");
      const hint = page.getByText("要打印整份文件，请先下载");
      await expect(frame).toBeVisible();
      // Checked on screen first, or its being visible later would say nothing about printing.
      await expect(hint).toBeHidden();
      await page.emulateMedia({ media: "print" });
      await expect(hint).toBeVisible();
      await expect(frame).toBeHidden();
      await expect(page.getByText("可用余额")).toBeHidden();
    });
  });

test("a message in large type is printed whole, on white paper", async ({ page, daemon }) => {
  // With a blank line between each two, 第 1 行 to 第 90 行 take more than two sheets in large type.
  const body = Array.from({ length: 90 }, (_, i) => `第 ${i + 1} 行`).join("\n\n");
  await daemon.play("chat.say", { body, fast: true });
  await page.goto("/#/chat/__vozud__");
  await page.locator("#vozud-body .ma-bubble").last().click({ button: "right" });
  await page.getByRole("menuitem", { name: "放大阅读" }).click();
  const large = page.locator(".pc-read");
  await expect(large).toBeVisible();
  const sheets = (await page.pdf()).toString("latin1").match(/\/Type \/Page\b/g);
  expect(sheets!.length).toBeGreaterThan(2);
  await page.emulateMedia({ media: "print" });
  // Fully transparent, so the white of the paper shows through.
  await expect(large).toHaveCSS("background-color", "rgba(0, 0, 0, 0)");
  await expect(page.locator("#vozud-body")).toBeHidden();
});
