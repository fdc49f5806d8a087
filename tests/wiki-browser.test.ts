// The wiki as its owner uses it: finding a document, reading and hiding it, changing what the Vozud collects, keeping
// things at the top, and looking through what has changed.

import type { Page } from "@playwright/test";
import { expect, phone, test } from "./panel";

const tree = (page: Page) => page.locator(".wk-tree");
const reader = (page: Page) => page.locator("#wk-doc");
const ENERGY = "#/wiki/external%2Fdaily%2F%E4%BD%9C%E6%81%AF%E4%B8%8E%E7%B2%BE%E5%8A%9B.md";

test("a document opens with the tree open around it, its links lead on, and back leads back", async ({
  page,
}) => {
  await page.goto(`/${ENERGY}`);
  await expect(reader(page).getByRole("heading", { name: "P12 九点半以前不开会" })).toBeVisible();
  await expect(tree(page).locator(".file.on").last()).toContainText("作息与精力.md");
  await reader(page).getByRole("link", { name: "口径" }).click();
  await expect(reader(page)).toContainText("每周一早上更新");
  await page.goBack();
  await expect(reader(page)).toContainText("九点半以前不开会");
});

test("the search finds by name and by text, and goes by the arrow keys", async ({ page }) => {
  await page.goto("/#/wiki");
  await page.getByPlaceholder("搜索 Wiki").fill("香菜");
  const hits = page.locator("#wk-hits").getByRole("option");
  await expect(hits.first()).toContainText("香菜");
  const count = await hits.count();
  await page.keyboard.press("ArrowUp");
  await expect(hits.nth(count - 1)).toHaveAttribute("aria-selected", "true");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await expect(hits).toHaveCount(0);
  await expect(reader(page)).toContainText("香菜");
  await page.getByPlaceholder("搜索 Wiki").fill("没有这回事");
  await expect(page.locator("#wk-hits")).toContainText("没找到「没有这回事」");
});

test("hiding a document shows at once, and a refusal changes nothing", async ({ page, daemon }) => {
  await page.goto(`/${ENERGY}`);
  await daemon.overrule({ path: "/api/wiki/visibility", status: 500, body: { error: "写不进去" }, times: 1 });
  await reader(page).getByRole("button", { name: "设为不可见" }).click();
  await expect(page.locator(".toast")).toHaveText("操作失败: 写不进去");
  await expect(reader(page)).toContainText("九点半以前不开会");
  await reader(page).getByRole("button", { name: "设为不可见" }).click();
  await expect(reader(page)).toContainText("此文档已设为不可见");
  await expect(reader(page).getByRole("button", { name: "分享长图" })).toHaveCount(0);
});

test("what the Vozud collects can be changed; what was typed survives a refusal", async ({
  page,
  daemon,
}) => {
  daemon.troubled = true;
  await page.goto("/#/wiki");
  await page.getByRole("button", { name: "目录" }).click();
  await tree(page).locator(".node", { hasText: "世界观" }).getByTitle("看节点 schema").click();
  await reader(page).getByRole("button", { name: "编辑" }).click();
  await reader(page).getByLabel("写什么").fill("只记他自己说过的话");
  await reader(page).getByLabel("节点中文名").fill("");
  await reader(page).getByRole("button", { name: "保存" }).click();
  await expect(page.locator(".toast")).toHaveText("保存失败:名字不能为空");
  await expect(reader(page).getByLabel("写什么")).toHaveValue("只记他自己说过的话");
  await reader(page).getByLabel("节点中文名").fill("看世界");
  await reader(page).getByRole("button", { name: "保存" }).click();
  await expect(reader(page).getByRole("heading", { name: "看世界" })).toBeVisible();
  await expect(reader(page)).toContainText("只记他自己说过的话");
  await expect(tree(page)).toContainText("看世界");
});

test("pins stand at the top, open in place and can be moved", async ({ page }) => {
  await page.goto("/#/wiki");
  await page.getByRole("button", { name: "目录" }).click();
  const pins = page.locator("#wkp-box .pin");
  await expect(pins).toHaveCount(2);
  await tree(page).locator(".node", { hasText: "世界观" }).hover();
  await tree(page).locator(".node", { hasText: "世界观" }).getByTitle("置顶", { exact: true }).click();
  await expect(pins).toHaveCount(3);
  await pins.nth(2).dragTo(pins.nth(0), { targetPosition: { x: 40, y: 3 } });
  await expect(pins.nth(0)).toContainText("世界观");
  await pins.filter({ hasText: "身边的人" }).getByRole("button").first().click();
  await expect(page.locator("#wkp-box")).toContainText("陈屿");
});

test("a wrong entry is called wrong; a half-written reason survives what comes meanwhile", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/wiki");
  const detail = page.locator("#wud-det");
  await expect(detail.getByRole("heading", { name: "九点半以前不开会" })).toBeVisible();
  await detail.getByRole("button", { name: "这条记错了" }).click();
  await detail.getByPlaceholder("原因（可不填）").fill("是十点");
  await daemon.play("wiki.learn");
  await page.getByRole("button", { name: "全部已读" }).click();
  await expect(detail.getByPlaceholder("原因（可不填）")).toHaveValue("是十点");
  await daemon.overrule({ path: "/api/wiki/entries/op", status: 500, body: { error: "正忙" }, times: 1 });
  await detail.getByRole("button", { name: "标成推翻" }).click();
  await expect(page.locator(".toast")).toHaveText("正忙");
  await detail.getByRole("button", { name: "标成推翻" }).click();
  await expect(page.locator("#wud-lst .on")).toContainText("九点半以前不开会");
  await expect(detail).toContainText("主人推翻过");
  const [sent] = (await daemon.requests("/api/wiki/entries/op")).slice(-1);
  expect(sent!.body).toEqual({ id: "P12", action: "reject", reason: "是十点" });
});

test("changes can be seen in three ways, filtered, and gone through by key", async ({ page }) => {
  await page.goto("/#/wiki");
  const detail = page.locator("#wud-det");
  await expect(detail.locator("ins").first()).toHaveText("半");
  await detail.getByRole("button", { name: /上下 6 行/ }).click();
  await expect(detail.getByText("上午清醒，午后两点最困。").first()).toBeVisible();
  await detail.getByRole("tab", { name: "只看结果" }).click();
  await expect(detail.getByText("新加")).toBeVisible();
  await expect(detail.getByText("上午清醒，午后两点最困。")).toBeVisible();
  await page.locator("#wud-lst").focus();
  await page.keyboard.press("ArrowDown");
  await expect(detail.getByRole("heading", { name: "快递一律放门口的柜子" })).toBeVisible();
  await page.getByLabel("谁改的").selectOption("你");
  await expect(page.locator(".wud-row")).toHaveCount(1);
  await expect(detail.getByRole("heading", { name: "每周三晚上跑步" })).toBeVisible();
});

test.describe("on the phone", () => {
  test.use(phone);

  test("nodes open, a change leads to its entry, and what was left open is open again", async ({ page }) => {
    await page.goto("/#/wiki");
    await page.getByRole("button", { name: /九点半以前不开会/ }).tap();
    await page.getByRole("button", { name: "打开 Wiki 页面" }).tap();
    await expect(page.locator(".wu-hit")).toHaveText("P12 九点半以前不开会");
    await expect(page.locator(".wu-hit")).toBeInViewport();
    await page.getByRole("button", { name: "返回" }).tap();
    await page.getByRole("button", { name: "目录" }).tap();
    await page.getByRole("button", { name: /日常生活/ }).tap();
    await page.getByRole("button", { name: /一周吃什么/ }).tap();
    await page.getByRole("link", { name: /一周吃什么/ }).tap();
    await expect(page.locator(".mw-doc")).toContainText("不吃香菜");
    await page.getByRole("button", { name: "返回" }).tap();
    await expect(page.getByRole("link", { name: /一周吃什么/ })).toBeVisible();
  });
});

test.describe("with 2,000 documents", () => {
  test.use({ daemonOptions: ["--many"] });

  test("the tree is there and the search answers", async ({ page }) => {
    await page.goto(`/${ENERGY}`);
    await expect(reader(page)).toContainText("九点半以前不开会");
    await page.getByPlaceholder("搜索 Wiki").fill("第 1999 位");
    await expect(page.locator("#wk-hits")).toContainText("第 1999 位");
  });
});
