// Choosing whose WeChat conversations the Vozud may read: finding people among very many, and keeping the choice.

import type { Page } from "@playwright/test";
import type { WechatSessions } from "../web/connections/local/records";
import { withModules } from "./modules";
import { desktop, expect, phone, readIsOver, test } from "./panel";

const row = (page: Page, name: string) => page.locator("#wxi-list label").filter({ hasText: name });
const names = (page: Page) => page.locator("#wxi-list label b").allTextContents();
const confirm = (page: Page) => page.getByRole("button", { name: /^(确认|停采 1 个)$/ });
const press = (page: Page, name: string) =>
  page.locator("#wxi-mask").getByRole("button", { name, exact: true }).click();
const search = (page: Page) => page.getByPlaceholder("搜索名字 / 微信号 / 群名");
const count = (page: Page) => page.locator("#wxi-count");

const openAgain = (page: Page) =>
  page.evaluate(() => (window as unknown as { wxiOpen(): Promise<void> }).wxiOpen());

async function open(page: Page): Promise<void> {
  await page.goto("/");
  await openAgain(page);
}

type Sample = Partial<WechatSessions["friends"][number]>;
const contact = (name: string, more: Sample = {}): Sample => ({ wxid: `id_${name}`, name, ...more });
const SOME = {
  friends: [
    contact("甲", { msgs: 5, last_ts: 30, recent: true, tags: ["同事"], imported: true }),
    contact("乙", { msgs: 0, tags: ["西安同学"] }),
    contact("丙", { msgs: 9, last_ts: 10, tags: ["同事", "家人"] }),
    contact("丁", { msgs: 5, last_ts: 20, recent: true }),
    contact("", { wxid: "id_nameless" }),
  ],
  groups: [
    { id: "g1", name: "早餐群", members: "甲、戊", friends: ["id_甲"], recent: true },
    { id: "g2", name: "业主群", count: 7 },
  ],
};

for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(layout, () => {
    test.use(options);

    test("whoever is collected is chosen, and only a change can be confirmed", async ({ page, daemon }) => {
      await daemon.overrule({ path: "/api/connectors/wechat/sessions", body: SOME });
      await open(page);
      await expect(count(page)).toHaveText("已选 1 个");
      await expect(row(page, "甲").getByRole("checkbox").first()).toBeChecked();
      await expect(confirm(page)).toBeDisabled();
      await row(page, "甲").first().click();
      await expect(page.getByLabel("删除", { exact: true })).toContainText("甲");
      await expect(confirm(page)).toBeEnabled();
      await press(page, "撤销");
      await expect(confirm(page)).toBeDisabled();

      // Four of five until the owner asks for more.
      await expect(page.getByText("id_nameless")).toHaveCount(0);
      await press(page, "展开全部 (5)");
      await expect(page.getByText("id_nameless")).toBeVisible();
    });
  });
}

const slips: Record<string, (page: Page) => Promise<unknown>> = {
  "a click beside it": (page) => page.mouse.click(3, 3),
  Back: (page) => page.goBack(),
  Escape: (page) => page.keyboard.press("Escape"),
  "its cross": (page) => page.getByRole("dialog").getByRole("button", { name: "关闭" }).click(),
};
test("people who were picked outlive every slip", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/connectors/wechat/sessions", body: SOME });
  await open(page);
  await row(page, "乙").click();
  for (const slip of Object.values(slips)) {
    await slip(page);
    await page.getByRole("button", { name: "接着写" }).click();
    await expect(count(page)).toHaveText("已选 2 个");
  }
  // A menu folds without a question.
  await press(page, "筛选 ▾");
  await page.keyboard.press("Escape");
  await expect(page.getByRole("button", { name: "近期聊过" })).toHaveCount(0);
  await expect(page.getByRole("dialog")).toHaveCount(1);
  await press(page, "取消");
  await expect(page.getByRole("dialog")).toHaveCount(0);
});

test("search, filter and tags work together, and all that are found can be chosen at once", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/connectors/wechat/sessions", body: SOME });
  await open(page);
  await search(page).fill(" ID_丙");
  await expect.poll(() => names(page)).toEqual(["丙"]);
  await page.getByText("全选").click();
  await expect(count(page)).toHaveText("已选 2 个");
  await page.getByText("全选").click();
  await expect(count(page)).toHaveText("已选 1 个");
  await search(page).fill("戊");
  await expect.poll(() => names(page)).toEqual(["早餐群"]);
  await search(page).fill("没有这个人");
  await expect(page.getByText("没有对上的，换个词试试")).toBeVisible();
  await search(page).fill("");

  await press(page, "筛选 ▾");
  await press(page, "近期聊过");
  await expect.poll(() => names(page)).toEqual(["甲", "丁", "早餐群"]);
  await press(page, "筛选 ▾");
  await page.getByRole("button", { name: "标签", exact: false }).first().click();
  // By the initials of 同事, once the input method is through with them.
  const tags = page.getByPlaceholder("搜索标签");
  await tags.dispatchEvent("compositionstart");
  await tags.evaluate((field: HTMLInputElement) => {
    field.value = "xa";
    field.dispatchEvent(new InputEvent("input", { isComposing: true }));
  });
  await expect(page.locator("#wxi-tag-list button")).toHaveCount(3);
  await tags.dispatchEvent("compositionend");
  await expect(page.locator("#wxi-tag-list button")).toHaveText([/西安同学/]);
  await tags.fill("TS");
  await page.locator("#wxi-tag-list button").click();
  await expect.poll(() => names(page)).toEqual(["甲", "早餐群"]);
  await expect(page.locator("#wxi-chips > *")).toHaveText(["近期聊过", "标签·同事", "清空"]);

  // A press beside the menu folds it, and still ticks what it hits.
  await row(page, "早餐群").click({ position: { x: 30, y: 20 } });
  await expect(tags).toHaveCount(0);
  await expect(count(page)).toHaveText("已选 2 个");
  await page.locator("#wxi-chips").getByText("清空").click();
  await expect(page.locator("#wxi-chips")).toBeEmpty();
});

test("the sorting is remembered, and whoever never wrote comes last in both directions", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/connectors/wechat/sessions", body: SOME });
  await open(page);
  await press(page, "排序 ▾");
  await press(page, "条数");
  await expect.poll(async () => (await names(page)).slice(0, 4)).toEqual(["丙", "甲", "丁", "乙"]);
  await press(page, "↓");
  await expect.poll(async () => (await names(page)).slice(0, 4)).toEqual(["甲", "丁", "丙", "乙"]);
  await page.keyboard.press("Escape");
  await openAgain(page);
  await expect.poll(async () => (await names(page)).slice(0, 4)).toEqual(["甲", "丁", "丙", "乙"]);
  await page.getByRole("button", { name: "去掉" }).click();
  expect(await page.evaluate(() => localStorage.getItem("qz.wxi.sort"))).toBeNull();
});

test("Escape folds what is open, and then leaves; an answer that comes later changes nothing", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/connectors/wechat/sessions", held: true, body: SOME, times: 1 });
  await daemon.overrule({
    path: "/api/connectors/wechat/sessions",
    status: 500,
    body: { error: "微信没开" },
    times: 1,
  });
  await open(page);
  await expect(page.getByText("读不到微信数据：微信没开")).toBeVisible();
  await expect(page.getByText("全选")).toHaveCount(0);
  await press(page, "筛选 ▾");
  await page.keyboard.press("Escape");
  await expect(page.getByRole("dialog")).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(page.getByRole("dialog")).toHaveCount(0);

  await page.evaluate(() => void (window as unknown as { wxiOpen(): Promise<void> }).wxiOpen());
  await expect(page.getByText("正在读这台电脑的微信…")).toBeVisible();
  const late = readIsOver(page, "/api/connectors/wechat/sessions");
  await press(page, "取消");
  await daemon.release();
  await late;
  await expect(page.getByRole("dialog")).toHaveCount(0);
});

test.describe("with 20,000 conversations", () => {
  test.use({ daemonOptions: ["--many"] });

  test("counts come later and leave the choice alone, and no list draws them all", async ({
    page,
    daemon,
  }) => {
    await open(page);
    await expect(row(page, "林晚").first()).toContainText("统计中");
    await search(page).fill("林");
    await row(page, "林晚").first().click();
    await daemon.wait(6000);
    await expect(row(page, "林晚").first()).toContainText(/共 \d+ 条/);
    await expect(search(page)).toHaveValue("林");
    await expect(row(page, "林晚").first().getByRole("checkbox")).not.toBeChecked();

    await search(page).fill("");
    await page.getByText("全选").click();
    await expect(count(page)).toHaveText("已选 20000 个");
    const added = page.locator("#wxi-a > *");
    await expect(added).toHaveCount(300);
    await page.locator("#wxi-scroll-a").evaluate((list) => list.scrollTo(0, list.scrollHeight));
    await expect.poll(() => added.count()).toBeGreaterThan(300);

    // Only those who show have their pictures looked for, and nobody twice.
    const asked = (await daemon.requests("/api/connectors/wechat/avatars")).map(
      ({ body }) => (body as { ids: string[] }).ids,
    );
    expect(Math.max(...asked.map(({ length }) => length))).toBeLessThanOrEqual(400);
    expect(new Set(asked.flat()).size).toBe(asked.flat().length);
  });
});

test("counting that fails ends the wait for it", async ({ page, daemon }) => {
  const body = { ...SOME, stats_ready: false, computing: true };
  await daemon.overrule({ path: "/api/connectors/wechat/sessions", body });
  await open(page);
  await expect(row(page, "乙")).toContainText("统计中");
  await daemon.overrule({
    path: "/api/connectors/wechat/sessions",
    body: { ...body, computing: false, error: "坏了" },
  });
  await expect(row(page, "乙")).toContainText("没聊过");
});

declare const modules: typeof import("../web/connections/local/pinyin");

test("initials of common characters", async ({ page }) => {
  await withModules(page, "connections/local/pinyin");
  await page.goto("/");
  const cases = {
    同事: "ts",
    西安同学: "xatx",
    "大学 2018 级": "dx2018j",
    七巴他她它夕丫阿: "qbtttxya",
    "😀é": "",
  };
  const found = await page.evaluate(
    (all) => all.map((text) => modules.wxiPyInitials(text)),
    Object.keys(cases),
  );
  expect(found).toEqual(Object.values(cases));
});
