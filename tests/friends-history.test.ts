// The owner looks something up in what was said with a friend or in a group, and goes to where it was said.

import type { Page } from "@playwright/test";
import { expect, laterAnswer, test } from "./panel";

/**
 * This function lives in the browser page. The declaration gives it a type so that the callback
 * passed to page.evaluate can name it.
 */
declare function chOpen(key: string, title: string): void;

const CHEN = "chenyu0000000000000000";
const MAMA = "mama000000000000000000";
const path = "/api/chat/history";

const panel = (page: Page) => page.getByRole("complementary", { name: "聊天记录" });
const field = (page: Page) => panel(page).getByRole("searchbox");
const chip = (page: Page, name: string) => panel(page).getByRole("button", { name, exact: true });
const found = (page: Page) => panel(page).getByRole("listitem");
/**
 * This looks inside the conversation's bubbles and not in the panel, so a search result with the
 * same words can't pass for the message itself.
 */
const said = (page: Page, text: string | RegExp) => page.locator(".wx-convb").getByText(text);

/**
 * Waiting for the focus shows that the panel is ready, so callers can type straight away.
 */
async function open(page: Page, friend = CHEN): Promise<void> {
  await page.goto(`/#/chat/${friend}`);
  // Not looked for among the buttons of thousands of messages.
  await page.locator(".conv-tools").getByRole("button", { name: "聊天记录" }).click();
  await expect(field(page)).toBeFocused();
}

/**
 * Fields in `more` win over these defaults, because they are spread last.
 */
const hit = (more: object) => ({
  id: "h1",
  ts: "2026-03-07T01:05:00Z",
  who: "陈屿",
  body: "",
  urls: [],
  artifact_name: "",
  artifact_size: 0,
  ...more,
});

test("a word leads to the message that has it, and the panel gives way", async ({ page }) => {
  await open(page);
  await expect(panel(page)).toContainText("输入关键词，或选上面的类别 / 日期");
  // The spaces around the word aren't part of the search: the mark below holds the bare word.
  await field(page).fill(" 重新画 ");
  await expect(found(page)).toHaveCount(1);
  await expect(found(page).locator("mark")).toHaveText("重新画");
  await found(page).getByRole("button").click();
  await expect(panel(page)).toHaveCount(0);
  await expect(said(page, "周日的路线我重新画了一下")).toBeInViewport();
  expect(page.url()).toMatch(/#\/chat\/chenyu0+\?message=\w+$/);
});

test("each kind shows its own, and chosen again it is given up", async ({ page }) => {
  await open(page);
  await chip(page, "文件").click();
  // The array form asks for some item with this text and lets others stand beside it. A plain
  // string would demand that there be a single item.
  await expect(found(page)).toContainText(["XLSX徒步装备.xlsx18 KB"]);
  await expect(field(page)).toHaveAttribute("placeholder", "搜索文件名");
  await chip(page, "图片与视频").click();
  // The year is optional in the pattern, so both "03-07 09:05" and "2025-12-30 09:05" would do.
  await expect(panel(page).getByTitle(/^白云岭全程\.mp4 · (\d{4}-)?\d\d-\d\d \d\d:\d\d$/)).toBeVisible();
  const months = await panel(page).getByRole("heading", { name: /年/ }).allTextContents();
  // With a single heading the uniqueness check below would prove nothing.
  expect(months.length).toBeGreaterThan(1);
  expect(new Set(months).size, "each month once").toBe(months.length);
  await chip(page, "链接").click();
  const link = found(page).getByRole("link");
  await expect(link).toHaveAttribute("href", "https://maps.example/baiyun?from=metro-north");
  await expect(link).toHaveAttribute("rel", /noopener/);
  await field(page).fill("没说过的");
  await expect(panel(page)).toContainText("没有找到");
  // The word goes before the kind does. With neither left, the panel is back at its opening hint
  // and its general placeholder.
  await field(page).fill("");
  await chip(page, "链接").click();
  await expect(panel(page)).toContainText("输入关键词");
  await expect(field(page)).toHaveAttribute("placeholder", "搜索");
});

test("the calendar leads from the latest month back to the first words", async ({ page }) => {
  await open(page);
  await chip(page, "日期").click();
  const earlier = chip(page, "上个月");
  await expect(chip(page, "下个月")).toBeDisabled();
  // A click waits until the button is enabled, whereas isEnabled tells the state of the moment.
  // Without this first click the loop could end before it had begun.
  await earlier.click();
  while (await earlier.isEnabled()) await earlier.click();
  await panel(page).getByRole("button", { name: /^\d+$/ }).first().click();
  await expect(said(page, "上回白云岭的照片，挑了两张")).toBeInViewport();
});

test("typing leaves the calendar, and only the latest answer is shown", async ({ page, daemon }) => {
  await open(page);
  await chip(page, "日期").click();
  await expect(chip(page, "上个月")).toBeVisible();
  // The hold catches a single request, so the first word's answer waits while the second word's
  // comes through.
  await daemon.overrule({ path, held: true, times: 1 });
  // The listener is set up before anything is typed, so the response can't be missed. The address
  // carries the word percent-encoded, hence the encoding here.
  const late = page.waitForResponse((response) => response.url().includes(encodeURIComponent("太晒")));
  await field(page).fill("太晒");
  // The first word's request must be out, and so have used up the hold, before the second word is
  // typed. Otherwise the wrong answer might be held.
  await expect.poll(async () => (await daemon.requests(path)).length).toBe(3);
  await field(page).fill("清单");
  await expect(found(page)).toContainText(["装备清单整理好了"]);
  await daemon.release();
  await late;
  // Checking right after the release would pass before the late answer had a chance to replace the
  // list.
  await laterAnswer(page);
  await expect(found(page)).toContainText(["装备清单整理好了"]);
});

test("what was said is shown as text, whatever it and the search consist of", async ({ page, daemon }) => {
  const items = [
    hit({ body: "a+b (c) & <i>amp</i>" }),
    hit({ id: "h2", ts: "2019-03-07T01:05:00Z", urls: ["javascript:alert(1)", "https://a.example/+b"] }),
    hit({ id: "h3", artifact_name: "README" }),
  ];
  // The same three items come back whatever is searched for, so the marks checked below are the
  // panel's own work.
  await daemon.overrule({ path, body: { items, total: 250, days: [] } });
  await open(page);
  await field(page).fill("+B");
  // The plus sign is taken literally and case is ignored. One mark is in "a+b", the other at the
  // end of the https address.
  await expect(found(page).locator("mark")).toHaveText(["+b", "+b"]);
  await field(page).fill("amp");
  // The second mark is inside "example" in the address. Had the ampersand been escaped before
  // marking, its "&amp;" would add a third.
  await expect(found(page).locator("mark")).toHaveText(["amp", "amp"]);
  await expect(found(page).first()).toContainText("a+b (c) & <i>amp</i>");
  // 01:05 UTC reads 09:05, so the page is expected to run eight hours ahead of UTC.
  await expect(found(page).nth(1)).toContainText("2019-03-07 09:05");
  // Of the two addresses in the second item, the javascript: one must stay plain text.
  await expect(found(page).getByRole("link")).toHaveCount(1);
  await expect(found(page).nth(2)).toContainText("📎 README");
  await expect(panel(page)).toContainText("共 250 条，只列最近 3 条，换个更具体的词");
});

test("Escape closes the panel alone, and so does going elsewhere", async ({ page }) => {
  await open(page);
  const menu = page.getByRole("button", { name: "更多" }).first();
  await menu.click();
  await page.keyboard.press("Escape");
  await expect(panel(page)).toHaveCount(0);
  // The menu was opened after the panel, yet one Escape takes the panel and leaves the menu
  // expanded.
  await expect(menu).toHaveAttribute("aria-expanded", "true");
  await page.getByRole("button", { name: "聊天记录" }).click();
  await page.locator("#wx-rows").getByText("妈妈", { exact: true }).click();
  await expect(panel(page)).toHaveCount(0);
  await page.getByRole("button", { name: "聊天记录" }).click();
  await expect(panel(page)).toContainText("与 妈妈 的聊天记录");
  await page.goto("/#/wiki");
  await expect(panel(page)).toHaveCount(0);
});

test("a failure is said where the answer would be, and the next try works", async ({ page, daemon }) => {
  // This has to stand before the panel opens, since it is the opening request that fails.
  await daemon.overrule({ path, status: 500, body: { error: "记录正在整理" }, times: 1 });
  await open(page);
  await expect(panel(page)).toContainText("记录正在整理");
  await panel(page).getByRole("button", { name: "重试" }).click();
  await expect(panel(page)).toContainText("输入关键词");
  await field(page).fill("太晒");
  await expect(found(page)).toHaveCount(1);
});

test("a group's history is searched in the same way", async ({ page }) => {
  await page.goto("/#/chat");
  const groups = await (await page.request.get("/api/a2a/groups")).json();
  const { gid } = groups.groups.find(({ name }: { name: string }) => name === "周末徒步");
  // The callback runs in the browser and can't see this test's variables, so the key is handed
  // over as an argument.
  await page.evaluate((key) => chOpen(key, ""), `g_${gid}`);
  await field(page).fill("古道");
  await expect(found(page)).toContainText(["陈屿的分身"]);
});

test.describe("in a conversation of 5,000 messages", () => {
  test.use({ daemonOptions: ["--many"] });

  test("the very first one is a search away, also while the latest are being read", async ({
    page,
    daemon,
  }) => {
    await open(page, MAMA);
    const conversation = `/api/a2a/conversations/${MAMA}`;
    // The limit lies above the 5,000 messages, so the first entry of the answer is the very first
    // message.
    const { messages } = await (await page.request.get(`${conversation}?limit=6000`)).json();
    await field(page).fill("第 1 句");
    await expect(found(page)).toHaveCount(1);
    // The delay keeps the latest messages loading while the result is clicked, which is the
    // overlap under test.
    await daemon.overrule({ path: conversation, delay: 1000, times: 1 });
    // Both start together so that the request set off by the new message can't go by before anyone
    // listens for it.
    await Promise.all([
      page.waitForRequest(`**${conversation}?*`),
      daemon.play("friends.write", { fingerprint: MAMA, body: "在吗" }),
    ]);
    await found(page).getByRole("button").click();
    const first = page.locator(`#msg-${messages[0].id}`);
    // An expectation that isn't met at once takes stock of the whole page, which holds up one of this size for long.
    await first.waitFor();
    await expect(first).toBeInViewport();
  });
});
