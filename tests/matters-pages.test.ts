// The matters as their owner uses them: what waits is answered once, what is half written stays, and a run can be followed.

import type { Page } from "@playwright/test";
import { expect, phone, test } from "./panel";

const list = (page: Page) => page.locator("#columns-list");
const detail = (page: Page) => page.locator(".matter");
const row = (page: Page, title: string) => list(page).locator(".matter-row", { hasText: title }).first();
const letter = (page: Page) => page.locator("[data-ask-slot] .question-card");

test("what the owner approves goes out once, as it stands on the screen", async ({ page, daemon }) => {
  await page.goto("/#/s/vozud:everything");
  await daemon.overrule({ path: "/api/asks/q4/approve", delay: 300, times: 1 });
  await letter(page).getByRole("button", { name: "改了再发" }).click();
  const text = letter(page).getByLabel("改了再发");
  await text.fill(" ");
  await letter(page).getByRole("button", { name: "发", exact: true }).click();
  await expect(text, "an empty text is not sent").toBeFocused();
  await text.fill("水表读数是 1186。");
  await letter(page).getByRole("button", { name: "发", exact: true }).dblclick();
  await expect(letter(page)).toHaveCount(0);
  const sent = await daemon.requests("/api/asks/q4/approve");
  expect(sent.map(({ body }) => body)).toEqual([{ body: "水表读数是 1186。" }]);
});

test("a question that was answered on another device is over here as well", async ({
  page,
  daemon,
  errors,
}) => {
  await page.goto("/#/matters/m2");
  await expect(detail(page).locator(".question-card")).toContainText("选哪一家");
  await daemon.play("matters.close", { id: "q1" });
  await detail(page).getByRole("button", { name: "四个人" }).click();
  await expect(page.locator(".toast-error")).toHaveText("这件事已经定过了");
  await expect(detail(page).locator(".question-card")).toHaveCount(0);
  expect(errors.splice(0)).toEqual([expect.stringContaining("409")]);
});

test("an answer half written survives new questions and other matters", async ({ page, daemon }) => {
  await page.goto("/#/matters/m6");
  const field = detail(page).getByPlaceholder("直接回一句");
  await field.fill("先问问她");
  await field.press("Home");
  await daemon.play("matters.ask", { ask: { matter_id: "m6", say: "要不要换号码？", reply: "say" } });
  await page.evaluate(() => (globalThis as unknown as { matterReload(): Promise<void> }).matterReload());
  await expect(detail(page).locator(".question-card")).toHaveCount(2);
  await page.keyboard.type("我");
  await expect(field.last()).toHaveValue("我先问问她");
  await row(page, "车险续保").click();
  await expect(detail(page).getByRole("heading", { name: "车险续保" })).toBeVisible();
  await row(page, "给妈妈换手机套餐").click();
  await expect(field.last()).toHaveValue("我先问问她");
});

test("the last of several quick choices is shown, and back leaves the page", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  await page.locator("#vozud-input").waitFor();
  await page.getByRole("link", { name: "事项" }).click();
  await expect(detail(page)).toBeVisible();
  await daemon.overrule({ path: "/api/matters/m8", delay: 400, times: 1 });
  await row(page, "车险续保").click();
  await row(page, "周六徒步的车票").click();
  await expect(detail(page).getByRole("heading", { name: "周六徒步的车票" })).toBeVisible();
  await page.waitForTimeout(500);
  await expect(detail(page).getByRole("heading", { name: "周六徒步的车票" })).toBeVisible();
  await expect(page).toHaveURL(/#\/matters\/m7$/);
  await page.keyboard.press("ArrowDown");
  await expect(detail(page).getByRole("heading", { name: "车险续保" })).toBeVisible();
  await page.goBack();
  await expect(page.locator("#vozud-input")).toBeVisible();
});

test("an action that fails says why and keeps its note, also when a run ends meanwhile", async ({
  page,
  daemon,
}) => {
  await daemon.play("matters.run", { id: "m7", steps: 4, ms: 1500 });
  await page.goto("/#/matters/m7");
  await expect(detail(page).locator(".matter-live")).toContainText("正在做");
  await detail(page).getByRole("button", { name: "更多", exact: true }).first().click();
  await page.getByRole("button", { name: "暂停" }).click();
  const note = page.locator("#mtp-note");
  await note.fill("等陈屿回来");
  await expect(detail(page).locator(".matter-step").first()).toContainText("这一轮办完了");
  await expect(detail(page).locator(".matter-live")).toHaveCount(0);
  await expect(note).toHaveValue("等陈屿回来");
  await daemon.overrule({
    path: "/api/matters/m7/change",
    status: 500,
    body: { error: "停不下来" },
    times: 1,
  });
  const go = detail(page).getByRole("button", { name: "确定" });
  await go.click();
  await expect(detail(page).getByRole("alert")).toHaveText("没办成：停不下来");
  await go.click();
  await expect(detail(page)).toContainText("已暂停：等陈屿回来");
  await expect(row(page, "周六徒步的车票")).toContainText("已暂停");
});

test("a page that nothing happens on writes nothing", async ({ page }) => {
  await page.goto("/#/matters/m8");
  await expect(detail(page)).toBeVisible();
  await page.waitForTimeout(500);
  await page.evaluate(() => {
    const writes: string[] = [];
    Object.assign(window, { writes });
    new MutationObserver((all) => writes.push(...all.map(({ type }) => type))).observe(
      document.querySelector("#view")!,
      { subtree: true, childList: true, characterData: true, attributes: true },
    );
  });
  await page.waitForTimeout(6000);
  expect(await page.evaluate(() => (window as unknown as { writes: string[] }).writes)).toEqual([]);
});

test.describe("on the phone", () => {
  test.use(phone);

  test("a matter with parts unfolds, and a part leads back to it", async ({ page }) => {
    await page.goto("/#/matters");
    const moving = page.locator(".matter-row", { hasText: "搬家到临江路" }).first();
    const part = page.locator(".matter-row.kid", { hasText: "宽带和燃气过户" });
    await expect(part).toBeVisible();
    await moving.click();
    await expect(part).toHaveCount(0);
    await page.reload();
    await expect(moving).toBeVisible();
    await expect(part, "the choice is remembered").toHaveCount(0);
    await moving.click();
    await part.click();
    await expect(detail(page).getByRole("heading", { name: "宽带和燃气过户" })).toBeVisible();
    await page.locator(".m-top").getByRole("button").first().click();
    await expect(moving).toBeVisible();
  });

  test("the changes that reached a matter can all be seen", async ({ page }) => {
    await page.goto("/#/matters/m7");
    await expect(detail(page)).toContainText("收到 120 条 · 叫醒 5");
    await detail(page).getByRole("button", { name: "更早的变化还有 70 条" }).click();
    await expect(detail(page).getByText("更早的变化还有")).toHaveCount(0);
  });
});
