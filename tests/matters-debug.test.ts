// The views into the engine behind the matters: running a duty by hand, and getting rid of what tests have left.

import type { Page } from "@playwright/test";
import { expect, phone, test } from "./panel";

/**
 * Runs duties of the engine by hand and deletes test data, on the phone and on the observation
 * page, and holds what the daemon was sent against what the owner chose. Marks of time must arrive
 * unchanged, and nothing may be deleted that wasn't picked or confirmed. Failures are set up
 * through overrule, and each has to be told in the page's own place for it.
 */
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
    // The empty string stands for a run in which the field is left alone; the second run sets a
    // time of its own.
    for (const since of ["", "2026-12-01T08:00:00"]) {
      await duty(page).getByRole("button", { name: "补读漏掉的变化" }).click();
      if (since) await duty(page).locator("input").fill(since);
      await duty(page).getByRole("button", { name: "立即跑一次" }).click();
      await expect(page.locator(".toast").last()).toContainText("「补读漏掉的变化」已触发");
      // A run that worked folds the row, so the next turn has to begin by unfolding it.
      await expect(duty(page).getByRole("button", { name: "立即跑一次" })).toBeHidden();
    }
    // Six decimals show that the mark wasn't rebuilt from a JavaScript date, which has only three.
    // The typed time is local, so it is converted in the page, whose time zone may differ from
    // that of the test.
    expect(await bodies()).toEqual([
      { duty: "reread", since: expect.stringMatching(/\.\d{6}Z$/) },
      { duty: "reread", since: await page.evaluate(() => new Date("2026-12-01T08:00:00").toISOString()) },
    ]);
  });

  test("a mark on the full minute keeps its fine part", async ({ page, daemon }) => {
    // Through a date .123456 would come back as .123, and with zero seconds the time could be
    // shortened to the minute.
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

  test("a duty that didn't run can be tried again as it was set up", async ({ page, daemon }) => {
    const path = "/api/matters/duties/run";
    await page.goto("/#/internal-debug");
    await duty(page).getByRole("button", { name: "补读漏掉的变化" }).click();
    await duty(page).locator("input").fill("2026-12-01T08:00:00");
    await daemon.overrule({ path, status: 409, body: { error: "引擎忙" }, times: 1 });
    const run = duty(page).getByRole("button", { name: "立即跑一次" });
    await run.click();
    await expect(page.locator(".toast-error")).toHaveText("没有跑：引擎忙");
    await run.click();
    await expect(page.locator(".toast").last()).toContainText("已触发");
    const [first, second] = (await daemon.requests(path)).map(({ body }) => body);
    // After the refusal the row stays open with its time, so the second press sends the same body
    // without anything being filled in again.
    expect(second).toEqual(first);
  });

  test("parts say what pressing them does, and one that can't be read keeps its title", async ({
    page,
    daemon,
  }) => {
    await daemon.overrule({ path: "/api/matters/asks", status: 500 });
    await page.goto("/#/internal-debug");
    await expect(page.locator(".section", { hasText: "今日打扰主人" })).toContainText("读取失败");
    // The word names what a press will do: 展开 while the part is folded, 收起 once it is open.
    const gaps = page.locator("summary", { hasText: "能力缺口" });
    await expect(gaps.getByText("收起")).toBeHidden();
    await gaps.getByText("展开").click();
    await expect(gaps.getByText("收起")).toBeVisible();
  });

  test("what stays behind is counted, whatever the daemon says about it", async ({ page, daemon }) => {
    const list = [{ kind: "event", title: "变化登记", items: [{ key: "event:0", title: "测试" }] }];
    await page.goto("/#/internal-debug/purge");
    await page.getByRole("button", { name: "整批清理" }).click();
    const dialog = page.locator(".m-confirm");
    await expect(dialog).toContainText("另有 1 项不在清理范围，不动。");
    await dialog.getByRole("button", { name: "取消" }).click();
    // The answer names two things that were left alone. The toast has to count the entries, here
    // 2, whatever their words say.
    await daemon.overrule({
      path: purges,
      body: { groups: list, backup_dir: "~/b", not_touched: ["变了", "也变了"] },
    });
    await page.getByText("变化登记", { exact: true }).click();
    await page.locator("details", { hasText: "变化登记" }).getByLabel("全选").check();
    await page.locator("#md-go").click();
    await dialog.getByRole("button", { name: "删除" }).click();
    await expect(page.locator(".toast")).toHaveText("已删除，备份在 ~/b；2 项已变化没删");
  });

  test("only what is chosen goes, and the choice outlives another range", async ({ page, daemon }) => {
    await page.goto("/#/internal-debug/purge");
    const go = page.locator("#md-go");
    await expect(go).toBeDisabled();
    await page.getByText("变化登记", { exact: true }).click();
    const group = page.locator("details", { hasText: "变化登记" });
    await group.getByLabel("全选").check();
    await group.getByLabel("测试变化登记 2").uncheck();
    // With one entry taken out, the box for all of them mustn't claim that everything is chosen.
    await expect(group.getByLabel("全选")).not.toBeChecked();
    await page.getByRole("button", { name: "筛选" }).click();
    // The list had four entries and one was unchecked. The three others are still chosen after the
    // filter was applied.
    await expect(go).toHaveText("删除所选（3 项）");
    await go.click();
    await page.locator(".m-confirm").getByRole("button", { name: "删除" }).click();
    await expect(page.locator(".toast")).toHaveText("已删除，备份在 ~/.quazel/backup/debug");
    const sent = (await daemon.requests(purges)).map(({ body }) => body as { keys?: string[] });
    // Requests that only read the list carry no keys and add nothing. event:1 is missing, as it
    // belongs to the entry that was unchecked.
    expect(sent.flatMap(({ keys }) => keys ?? [])).toEqual(["event:0", "event:2", "event:3"]);
    // Boxes in a folded group aren't found by their role, so it is opened before they are counted.
    // Two are left: the one for all and the one for the spared entry.
    await page.getByText("变化登记", { exact: true }).click();
    await expect(group.getByRole("checkbox")).toHaveCount(2);
  });
});

test("what can't be read says why", async ({ page, daemon }) => {
  await page.goto("/#/changelog");
  await daemon.overrule({ path: "/api/matters/debug", status: 500, body: { error: "引擎没开" } });
  await page.goto("/matters-debug.html");
  await expect(page.locator("#area-run")).toHaveText("读取失败：引擎没开");
});

test("the observation page shows every part, and deletes only when it is told to", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/changelog");
  await page.goto("/matters-debug.html#session=chat-3");
  await expect(page.getByRole("heading", { name: "共同记忆（最近 100 条）" })).toBeAttached();
  await expect(page.locator("#pp-max"), "the session that the address names").toBeVisible();
  // The session named in the address lies over the page and has to be closed before the table can
  // be used.
  await page.keyboard.press("Escape");
  const remove = page.getByRole("row", { name: "车险续保" }).getByRole("button", { name: "删除这件事" });
  // The handler must be there before the press, because the browser's question holds up the page
  // until it is answered. Dismissing it must send nothing.
  page.once("dialog", (dialog) => dialog.dismiss());
  await remove.click();
  expect(await daemon.requests("/api/matters/m8/delete")).toHaveLength(0);
  page.on("dialog", (dialog) => dialog.accept());
  await remove.click();
  // The row goes once the deletion is through, so the requests are read only after that.
  await expect(remove).toHaveCount(0);
  expect((await daemon.requests("/api/matters/m8/delete")).map(({ body }) => body)).toEqual([{ reason: "" }]);
});
