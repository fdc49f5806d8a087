// What a new choice of WeChat conversations does: who goes, who comes and from when on, and how the import goes on.

import type { Page } from "@playwright/test";
import { withModules } from "./modules";
import { expect, phone, test } from "./panel";

/**
 * The text matches in part, so a name may occur in more than one label; the first one is taken to
 * keep the strict locators from failing.
 */
const row = (page: Page, name: string) => page.locator("#wxi-list label").filter({ hasText: name }).first();
const added = (page: Page, name: string) => page.locator("#wxi-a > *").filter({ hasText: name });
const since = (page: Page, name: string) => added(page, name).locator("[data-since]");
/**
 * Exact names matter here: "采集 1 个" is also the beginning of "采集 1 个 · 停采 1 个", and a loose match
 * couldn't tell an import alone from one that also removes.
 */
const press = (page: Page, name: string) =>
  page.getByRole("dialog").getByRole("button", { name, exact: true }).click();
/** The menu lies over the window, beside it in the page. */
const pick = (page: Page, name: string) => page.locator("#wxi-sp").getByRole("button", { name }).click();
const ZHOU = "周老师";

async function open(page: Page): Promise<void> {
  await page.goto("/#/collectors/connectors");
  await page.getByRole("button", { name: "书房的电脑" }).click();
  await page.getByRole("button", { name: "选择联系人" }).click();
  await expect(row(page, ZHOU)).toBeVisible();
}

test("who is added comes from the chosen day on, and the import is found again from the card", async ({
  page,
  daemon,
}) => {
  await open(page);
  // The list is opened in full first, because the people picked next needn't be among those shown
  // at the start.
  await press(page, "展开全部 (240)");
  for (const name of [ZHOU, "何雨桐", "阿哲", "三号楼"]) await row(page, name).click();
  await expect(since(page, ZHOU)).toHaveText("最近 3 个月");

  await since(page, "何雨桐").click();
  // A press beside the menu only puts it away.
  await row(page, "小满").click();
  await expect(page.locator("#wxi-sp")).toBeHidden();
  // Four were just added to those already taken, which makes 8. The click on 小满 would have changed
  // the number by one if it had gone through to the row.
  await expect(page.locator("#wxi-count")).toHaveText("已选 8 个");

  await since(page, "何雨桐").click();
  await pick(page, "全部");
  await expect(since(page, "何雨桐")).toHaveText("全部");
  await since(page, "阿哲").click();
  await pick(page, "自定义");
  // The third entry is the year two before the current one, so the years run backwards from today.
  // Year and month are set before the day, since they decide which days can be chosen.
  await page.getByLabel("年", { exact: true }).selectOption({ index: 2 });
  await page.getByLabel("月", { exact: true }).selectOption("2");
  await page.getByLabel("日", { exact: true }).selectOption("28");
  await pick(page, "确定");
  const year = new Date().getFullYear() - 2;
  await expect(since(page, "阿哲")).toHaveText(`从 ${year}-02-28 起`);

  // Two quick presses must lead to one import, which the count of requests below proves.
  await page.getByRole("button", { name: "采集 4 个" }).dblclick();
  await expect(page.getByRole("heading", { name: "正在导入…" })).toBeVisible();
  const sent = await daemon.requests("/api/connectors/wechat/import");
  expect(sent).toHaveLength(1);
  const {
    friends,
    groups,
    since: dates,
  } = sent[0]!.body as Record<"friends" | "groups", string[]> & { since: object };
  expect([friends.length, groups.length]).toEqual([3, 1]);
  // Worked out in the page, so that day and zone are those the window itself uses. The Swedish
  // locale serves only to write the date as year-month-day.
  const ninety = await page.evaluate(() => new Date(Date.now() - 90 * 86_400_000).toLocaleDateString("sv"));
  // friends[1] is missing on purpose: for 何雨桐 the whole history was chosen, and that is expressed
  // by having no date. The others have the default of 90 days or the day picked by hand.
  expect(dates).toEqual({ [friends[0]!]: ninety, [friends[2]!]: `${year}-02-28`, [groups[0]!]: ninety });

  await press(page, "后台继续");
  await expect(page.getByRole("button", { name: /正在导入 \d\/4 人/ })).toBeVisible();
  await daemon.wait(11_000);
  await page.getByRole("button", { name: "导入有 1 个失败" }).click();
  await expect(page.getByRole("heading", { name: "采集完成，有几个没读成" })).toBeVisible();
  await expect(page.getByText("3 个读完，1 个失败")).toBeVisible();
  await press(page, "重试");
  await daemon.wait(3000);
  await expect(page.getByRole("heading", { name: "采集完成", exact: true })).toBeVisible();
  await press(page, "完成");
  await expect(page.getByText("采集完成，已落到分身记忆")).toBeVisible();
  await expect(page.getByRole("button", { name: /导入/ })).toHaveCount(0);
});

test("who is removed goes first, and isn't removed twice when the rest fails", async ({ page, daemon }) => {
  await open(page);
  // 林晚 is already being collected, so this click takes her out, while the next one adds somebody.
  // The button then names both numbers.
  await row(page, "林晚").click();
  await row(page, ZHOU).click();
  await daemon.overrule({
    path: "/api/connectors/wechat/remove",
    status: 500,
    body: { error: "正忙" },
    times: 1,
  });
  await press(page, "采集 1 个 · 停采 1 个");
  await expect(page.getByRole("alert").getByText("正忙")).toBeVisible();
  // Removing comes first, and when it fails the import isn't even tried.
  expect(await daemon.requests("/api/connectors/wechat/import")).toEqual([]);

  await daemon.overrule({
    path: "/api/connectors/wechat/import",
    status: 500,
    body: { error: "磁盘满了" },
    times: 1,
  });
  await press(page, "采集 1 个 · 停采 1 个");
  await expect(page.getByText("磁盘满了")).toBeVisible();
  await expect(page.getByText("没有要停采的")).toBeVisible();
  await press(page, "采集 1 个");
  await expect(page.getByRole("heading", { name: "正在导入…" })).toBeVisible();
  // One failed and one successful removal make 2. The third press sent none, because the window
  // had noted that the removal was done although the import after it failed.
  expect(await daemon.requests("/api/connectors/wechat/remove")).toHaveLength(2);
});

test("a choice that is on its way isn't called lost when its window is closed", async ({ page, daemon }) => {
  await open(page);
  await row(page, ZHOU).click();
  await daemon.overrule({ path: "/api/connectors/wechat/import", held: true });
  await press(page, "采集 1 个");
  // The window closes while the import is still unanswered. Only after the release may the page
  // say what became of it, and it has to say that it goes on.
  await page.keyboard.press("Escape");
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await daemon.release();
  await expect(page.getByText("已安排到后台，关掉这页也会继续")).toBeVisible();
});

test("only removing opens no progress, and all of a history needs no dates", async ({ page, daemon }) => {
  await open(page);
  await row(page, "林晚").click();
  await press(page, "停采 1 个");
  await expect(page.getByText("已停采，分身以后不再采集他们")).toBeVisible();
  await expect(page.getByRole("dialog")).toHaveCount(0);

  await page.getByRole("button", { name: "选择联系人" }).click();
  await row(page, "林晚").click();
  await added(page, "林晚").getByRole("button", { name: "全部 · 林晚" }).click();
  await press(page, "采集 1 个");
  await expect(page.getByRole("heading", { name: "正在导入…" })).toBeVisible();
  const [sent] = await daemon.requests("/api/connectors/wechat/import");
  // The field is left out entirely, not sent as an empty object, when nobody has a starting day.
  expect(sent!.body).not.toHaveProperty("since");
});

test.describe("on the phone", () => {
  test.use(phone);

  test("progress shows a thousand rows by what matters, and waits out a daemon that is away", async ({
    page,
    daemon,
  }) => {
    const states = ["done", "queued", "failed", "running"];
    // The states take turns, so each has 250 rows and k3 is the first that is running. The sums in
    // the body fit: 250 rows that are done with 7 messages each make 1750. The names are empty, so
    // the key has to be shown instead.
    const rows = Array.from({ length: 1000 }, (_, i) => ({
      key: `k${i}`,
      name: "",
      state: states[i % 4],
      n: 7,
      err: "没读到",
    }));
    const body = { state: "counting", total: 1000, done: 250, failed: 250, msgs: 1750, note: "", rows };
    // Only the first question fails. The window must stay open in its loading state and ask again
    // by itself, as nothing is pressed before the heading changes.
    await daemon.overrule({ path: "/api/connectors/wechat/import/status", status: 500, times: 1 });
    await page.goto("/");
    await page.evaluate(() => (window as unknown as { wxiImpOpen(): void }).wxiImpOpen());
    await expect(page.getByRole("heading", { name: "载入中…" })).toBeVisible();
    await daemon.overrule({ path: "/api/connectors/wechat/import/status", body });
    await expect(page.getByRole("heading", { name: "正在导入…" })).toBeVisible();
    const shown = page.locator("#wxi-imp-rows .wxi-change");
    // Of 1000 rows 300 are drawn, in order of urgency: the 250 running ones first, then 50 of the
    // failed. That is why the first is k3 and the last is a failure.
    await expect(shown).toHaveCount(300);
    await expect(shown.first()).toContainText("k3正在读 · 已 7 条");
    await expect(shown.last()).toContainText("失败 · 没读到");
    await page.keyboard.press("Escape");
    await expect(page.getByText("进度在卡片上看")).toBeVisible();
  });
});

declare const modules: typeof import("../web/connections/local/dates");

test("days of the calendar", async ({ page }) => {
  await withModules(page, "connections/local/dates");
  await page.goto("/");
  const found = await page.evaluate(() => {
    const { wxiQuickDate, limits, clamp, daysIn } = modules;
    // Months count from 0 in a Date, so this is 31 March, a day that many months lack. One month
    // back has to end on 28 February and six back on 30 September instead of running over into the
    // next month. Ninety days back is 31 + 28 + 31, which gives 31 December. From 29 February a
    // year back is the 28th.
    const march = new Date(2026, 2, 31);
    const thisYear = new Date().getFullYear();
    return {
      month: wxiQuickDate("1m", march),
      half: wxiQuickDate("6m", march),
      ninety: wxiQuickDate("3m", march),
      year: wxiQuickDate("1y", new Date(2024, 1, 29)),
      thisMonth: limits({ y: 2026, m: 3, d: 1 }, new Date(2026, 2, 9)),
      lastYear: limits({ y: 2025, m: 2, d: 1 }, new Date(2026, 2, 9)),
      leap: daysIn(2024, 2),
      future: clamp({ y: thisYear, m: 12, d: 31 }),
    };
  });
  const now = new Date();
  expect(found).toEqual({
    month: "2026-02-28",
    half: "2025-09-30",
    ninety: "2025-12-31",
    year: "2023-02-28",
    thisMonth: { months: 3, days: 9 },
    lastYear: { months: 12, days: 28 },
    leap: 29,
    future: { y: now.getFullYear(), m: now.getMonth() + 1, d: now.getDate() },
  });
});
