// The views into the engine behind the matters: running a duty by hand, and getting rid of what tests have left.

import type { Page } from "@playwright/test";
import { expect, phone, test } from "./panel";

const purges = "/api/matters/debug/purge-test-data";

test.describe("on the phone", () => {
  test.use(phone);

  const duty = (page: Page) => page.locator(".fold-row", { hasText: "补读漏掉的变化" });

  test("a duty goes on from the very mark that it had, unless the owner changes it", async ({
    page,
    daemon,
  }) => {
    await page.goto("/#/internal-debug");
    const bodies = async () => (await daemon.requests("/api/matters/duties/run")).map(({ body }) => body);
    for (const since of ["", "2026-12-01T08:00:00"]) {
      await duty(page).getByRole("button", { name: "补读漏掉的变化" }).click();
      if (since) await duty(page).locator("input").fill(since);
      await duty(page).getByRole("button", { name: "立即跑一次" }).click();
      await expect(page.locator(".toast").last()).toContainText("「补读漏掉的变化」已触发");
      await expect(duty(page).getByRole("button", { name: "立即跑一次" })).toBeHidden();
    }
    expect(await bodies()).toEqual([
      { duty: "reread", since: expect.stringMatching(/\.\d{6}Z$/) },
      { duty: "reread", since: await page.evaluate(() => new Date("2026-12-01T08:00:00").toISOString()) },
    ]);
  });

  test("a mark on the full minute keeps its fine part", async ({ page, daemon }) => {
    const input_mark = "2026-12-01T00:08:00.123456Z";
    const duties = [{ name: "reread", title: "补读漏掉的变化", takes_since: true, input_mark }];
    await daemon.overrule({ path: "/api/matters/debug", body: { engine_on: true, duties } });
    await page.goto("/#/internal-debug");
    await duty(page).getByRole("button", { name: "补读漏掉的变化" }).click();
    await duty(page).getByRole("button", { name: "立即跑一次" }).click();
    await expect(page.locator(".toast")).toContainText("已触发");
    const [sent] = await daemon.requests("/api/matters/duties/run");
    expect(sent!.body).toEqual({ duty: "reread", since: input_mark });
  });

  test("only what is chosen goes, and the choice outlives another range", async ({ page, daemon }) => {
    await page.goto("/#/internal-debug/purge");
    const go = page.locator("#md-go");
    await expect(go).toBeDisabled();
    await page.getByText("变化登记", { exact: true }).click();
    const group = page.locator("details", { hasText: "变化登记" });
    await group.getByLabel("全选").check();
    await group.getByLabel("测试变化登记 2").uncheck();
    await expect(group.getByLabel("全选")).not.toBeChecked();
    await page.getByRole("button", { name: "筛选" }).click();
    await expect(go).toHaveText("删除所选（3 项）");
    await go.click();
    await page.locator(".m-confirm").getByRole("button", { name: "删除" }).click();
    await expect(page.locator(".toast")).toHaveText("已删除，备份在 ~/.quazel/backup/debug");
    const sent = (await daemon.requests(purges)).map(({ body }) => body as { keys?: string[] });
    expect(sent.flatMap(({ keys }) => keys ?? [])).toEqual(["event:0", "event:2", "event:3"]);
    await page.getByText("变化登记", { exact: true }).click();
    await expect(group.getByRole("checkbox")).toHaveCount(2);
  });
});

test("the observation page shows every part, and deletes only when it is told to", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/changelog");
  await page.goto("/matters-debug.html#session=chat-3");
  await expect(page.getByRole("heading", { name: "共同记忆（最近 100 条）" })).toBeAttached();
  await expect(page.locator("#pp-max"), "the session that the address names").toBeVisible();
  await page.keyboard.press("Escape");
  const remove = page.getByRole("row", { name: "车险续保" }).getByRole("button", { name: "删除这件事" });
  page.once("dialog", (dialog) => dialog.dismiss());
  await remove.click();
  expect(await daemon.requests("/api/matters/m8/delete")).toHaveLength(0);
  page.on("dialog", (dialog) => dialog.accept());
  await remove.click();
  await expect(remove).toHaveCount(0);
  expect((await daemon.requests("/api/matters/m8/delete")).map(({ body }) => body)).toEqual([{ reason: "" }]);
});
