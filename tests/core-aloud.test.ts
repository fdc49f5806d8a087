// What those are told who only hear the page.

import type { Page } from "@playwright/test";
import { expect, phone, test } from "./panel";

/**
 * The array lives in the browser's window, so the name `heard` can be used just inside callbacks
 * that run in the page. The init script makes a new, empty one whenever a document loads, so a
 * reload would forget what was told before.
 */
declare const heard: string[];

const CHEN = "chenyu0000000000000000";

test.beforeEach(({ page }) =>
  page.addInitScript(() => {
    Object.assign(window, { heard: [] });
    // What is spoken stands only in the style of a live region.
    const hear = (line: Node) =>
      heard.push(
        getComputedStyle(line as Element, "::after")
          .content.slice(1, -1)
          .trim(),
      );
    // The observer takes in elements added directly under the live region. A line that comes a
    // second time with the same words therefore counts again as long as it is a new element. The
    // region must exist when this runs, since `observe` throws on null.
    const listen = () =>
      new MutationObserver((changes) => {
        for (const { addedNodes } of changes) addedNodes.forEach(hear);
      }).observe(document.querySelector("[aria-live=polite]")!, { childList: true });
    // An init script runs before the document is parsed, so there is no live region to find until
    // this event.
    addEventListener("DOMContentLoaded", listen);
  }),
);

/**
 * The whole list is compared, so a line too many or in the wrong order fails as surely as a
 * missing one. Polling ends at the first match, and what is told later shows up in the next
 * comparison.
 */
const heardBy = (page: Page) => expect.poll(() => page.evaluate(() => heard));

test("an answer is told once, when it is whole, each time", async ({ page, daemon }) => {
  await daemon.play("chat.pace", { factor: 0.2 });
  await page.goto("/");
  const composer = page.locator("#vozud-input");
  const ask = async (question: string) => {
    await composer.fill(question);
    await composer.press("Enter");
  };
  await ask("帮我订个餐厅");
  const works = "分身正在处理…";
  // It has said something at once, and goes on working on it.
  const found = expect.stringMatching(/^好，我去找，找到叫你。.+[^…]$/);
  await heardBy(page).toEqual([works, found]);
  await daemon.play("chat.next", { text: "好。" });
  await ask("谢谢");
  // The first answer stays in the list as a pattern: after its opening sentence at least two more
  // characters must follow, and the last must not be "…". The scripted answers can be compared
  // word for word.
  await heardBy(page).toEqual([works, found, works, "好。"]);
  await daemon.play("chat.next", { text: "好。" });
  await ask("再见");
  // The same "好。" as before has to be there twice, which fails if equal answers are told once.
  await heardBy(page).toEqual([works, found, works, "好。", works, "好。"]);
});

test("of several sentences in a row each answer is told", async ({ page }) => {
  await page.goto("/");
  for (const text of ["翻译", "做个对比", "好的"]) {
    await page.locator("#vozud-input").fill(text);
    await page.locator("#vozud-input").press("Enter");
  }
  // The line about work in progress ends in "…", so this leaves the answers. Three of them must
  // come, and the set below shows that they differ.
  const answers = () => page.evaluate(() => heard.filter((words) => !words.endsWith("…")));
  await expect.poll(answers).toHaveLength(3);
  expect(new Set(await answers()).size).toBe(3);
});

test.describe(() => {
  test.use(phone);

  test("all that a friend has said is told, once it can be heard", async ({ page, daemon }) => {
    const write = (body: string) => daemon.play("friends.write", { fingerprint: CHEN, body });
    const hide = (hidden: boolean) =>
      page.evaluate((value) => {
        // An own property on the document hides the browser's getter. It must be configurable, or
        // the second call, which shows the page again, would throw.
        Object.defineProperty(document, "hidden", { value, configurable: true });
        document.dispatchEvent(new Event("visibilitychange"));
      }, hidden);
    const isThere = (text: string) => expect(page.locator(".wx-convb").getByText(text)).toBeVisible();
    await write("在吗");
    await page.goto(`/#/chat/${CHEN}`);
    // The first message has to be on the page before more are written. It was there when the page
    // opened, and the expected list leaves it out.
    await isThere("在吗");
    await write("六点吃饭");
    await write("带上伞");
    await heardBy(page).toEqual(["六点吃饭", "带上伞"]);
    await hide(true);
    await write("改到七点");
    // Without this wait the count of two below might merely mean that the third message hasn't
    // come yet.
    await isThere("改到七点");
    expect(await page.evaluate(() => heard)).toHaveLength(2);
    await hide(false);
    await heardBy(page).toEqual(["六点吃饭", "带上伞", "改到七点"]);
  });
});

test("a question says what it is about, and what has become of it is told each time", async ({ page }) => {
  await page.goto("/#/cron");
  const task = page.getByRole("article").filter({ hasText: "早间简报" });
  await task.getByRole("button", { name: "删除" }).click();
  const question = page.getByRole("dialog", { name: "删除定时任务" });
  await expect(question).toHaveAccessibleDescription(/^删掉「早间简报」和它的运行记录？/);
  await question.getByRole("button", { name: "删除" }).click();
  await heardBy(page).toEqual(["已删除"]);
  // The first of the tasks that are left, so that the same words are due for another deletion.
  await page.getByRole("article").first().getByRole("button", { name: "删除" }).click();
  await question.getByRole("button", { name: "删除" }).click();
  await heardBy(page).toEqual(["已删除", "已删除"]);
});

test("the search names no row before somebody has typed or gone to one", async ({ page }) => {
  await page.goto("/#/wiki");
  await page.getByRole("button", { name: "搜索（Ctrl+K）" }).click();
  const field = page.getByRole("combobox", { name: "搜索", exact: true });
  const named = () => field.evaluate((one) => one.ariaActiveDescendantElement?.textContent ?? "");
  // The first row is already marked as selected, yet the field mustn't name it to a screen reader.
  // One ArrowDown then goes on to the second row, not to this one.
  await expect(page.getByRole("option", { selected: true })).toContainText("帮我看看今天的安排");
  expect(await named()).toBe("");
  await field.press("ArrowDown");
  expect(await named()).toContain("把这份合同翻成英文");
  await field.fill("pdf");
  await expect.poll(named).toContain("行程草案.pdf");
});
