/*
 * Holds back a failing reply to a skill's installation until the page has moved to another route,
 * and prints the toasts before and after its release.
 */
import { expect, test } from "./panel";

test("x", async ({ page, daemon }) => {
  page.on("console", (m) => console.log(m.text()));
  await page.goto("/#/skills/discover");
  await daemon.overrule({
    path: "/api/skills/install",
    held: true,
    times: 1,
    status: 500,
    body: { error: "磁盘满了" },
  });
  await page
    .locator("#sk-card .list-row", { hasText: "路况雷达" })
    .first()
    .getByRole("button", { name: "安装" })
    .click();
  // Navigating sooner could leave before the request was sent.
  await expect.poll(() => daemon.requests("/api/skills/install")).toHaveLength(1);
  await page.goto("/#/changelog");
  await page.waitForTimeout(500);
  console.log(
    await page
      .locator("#toasts")
      .innerHTML()
      .catch(() => "none"),
  );
  // The 500 arrives only now, with the changelog open.
  await daemon.release();
  await page.waitForTimeout(1500);
  console.log(await page.evaluate(() => document.querySelector("#toasts")?.outerHTML ?? "no toasts"));
  await page.screenshot({ path: "/tmp/zz1.png" });
});
