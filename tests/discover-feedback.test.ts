// The feedback board: finding reports, following one, and confirming that a fix works.

import type { Page } from "@playwright/test";
import { withModules } from "./modules";
import { expect, follow, laterAnswer, phone, readIsOver, test } from "./panel";

/**
 * Only a type: nothing of this name exists in Node. It is used inside a callback that runs in the
 * browser, and a use outside of one would throw.
 */
declare const modules: typeof import("../web/discover/feedback/attachments");

/**
 * The board is chosen in localStorage before the page's own scripts run, so the plain address
 * lands on it. An init script runs at every load, so a reload within a test starts here too.
 */
const open = async (page: Page): Promise<void> => {
  await page.addInitScript(() => localStorage.setItem("qz-disc-plaza", "bug"));
  await page.goto("/#/discover");
  await expect(page.locator("#fb-list .spin")).toHaveCount(0);
};
const titles = (page: Page) => page.locator("#fb-list .list-row-name > span:last-child");
/**
 * The text is matched in part, because a chip's label also holds its count, as in "待处理2".
 */
const chip = (page: Page, name: string) => page.locator("#fb-chips button").filter({ hasText: name });
const search = (page: Page) => page.getByRole("searchbox", { name: "搜反馈" });
const confirm = (page: Page) => page.getByRole("button", { name: "确认已解决" });

/**
 * What counts is that an entry's `author_fp` equals the answer's `mine_fp`; that makes the report
 * the owner's.
 */
const ME = "me0000000000";
/**
 * The day comes from the length of the id: "open" has 4 letters and gets 2026-12-05, "unheard of"
 * has 10 and gets 2026-12-02. The remainder keeps it between 1 and 9, so one digit after the 0 is
 * enough. `more` is spread last and can replace any of these fields, the time included.
 */
const entry = (id: string, status: string, more: object = {}) => ({
  ...{ id, title: id, status, created_at: `2026-12-0${(id.length % 9) + 1}T08:00:00Z` },
  ...more,
});

test("every chip shows its reports and says how many there are", async ({ page, daemon }) => {
  const entries = [
    entry("open", "open"),
    entry("ack", "ack", { author_fp: ME }),
    entry("doing", "doing"),
    entry("fixed", "fixed", { author_fp: ME }),
    entry("released", "released"),
    entry("closed", "closed", { author_fp: ME, close_reason: "wontfix" }),
    entry("unheard of", "triage"),
  ];
  await daemon.overrule({ path: "/api/feedback", body: { entries, mine_fp: ME } });
  await open(page);
  // Both sides are sorted, so this says which reports are listed and not in what order. Reading
  // the titles doesn't wait for anything, hence the retries while the list is drawn anew.
  const shown = async (...expected: string[]) =>
    expect(async () =>
      expect((await titles(page).allTextContents()).sort()).toEqual(expected.sort()),
    ).toPass();
  // With no state chosen, the released and the closed report are left out, while one with an
  // unknown status is listed, its raw word showing.
  await shown("open", "ack", "doing", "fixed", "unheard of");
  await expect(page.getByText("triage")).toBeVisible();
  // The counts add up to six of the seven entries: "triage" belongs to none of the four states.
  for (const [name, count, ...expected] of [
    ["待处理", 2, "open", "ack"],
    ["处理中", 1, "doing"],
    ["已修复", 1, "fixed"],
    ["已归档", 2, "released", "closed"],
  ] as const) {
    await expect(chip(page, name)).toHaveText(`${name}${count}`);
    await chip(page, name).click();
    await shown(...expected);
  }
  // The owner's own are a switch beside the state.
  await expect(chip(page, "我提交的")).toHaveText("我提交的1");
  // The archive is still chosen from the last round of the loop, and the switch narrows it
  // further: of the owner's three, "ack", "fixed" and "closed", only the last is archived.
  await chip(page, "我提交的").click();
  await shown("closed");
  // The counts follow the switch. "全部" leaves out the archive here as well, so the owner's three
  // make 2.
  await expect(chip(page, "全部")).toHaveText("全部2");
  await expect(chip(page, "处理中")).toHaveText("处理中0");
  await chip(page, "处理中").click();
  await expect(page.getByRole("heading", { name: "没有符合筛选条件的反馈" })).toBeVisible();
});

test("both days of a range count, and a time that can't be read never does", async ({ page, daemon }) => {
  // These times carry no offset, so the browser reads them as local time, and the edges of a day
  // fall at its own midnight whatever the time zone. The entries lie one millisecond before and
  // right at each edge.
  const at = (title: string, created_at: string) => entry(title, "open", { created_at });
  const entries = [
    at("before", "2026-11-30T23:59:59.999"),
    at("first", "2026-12-01T00:00:00"),
    at("last", "2026-12-03T23:59:59.999"),
    at("after", "2026-12-04T00:00:00"),
    at("unreadable", "yesterday"),
  ];
  await daemon.overrule({ path: "/api/feedback", body: { entries } });
  await open(page);
  for (const [id, day] of [
    ["fb-from", "2026-12-01"],
    ["fb-to", "2026-12-03"],
  ])
    await page.locator(`#${id}`).evaluate((field, to) => {
      // Setting a value from a script fires no event, so "change" has to be sent by hand. It
      // doesn't bubble, and therefore reaches listeners on the field itself.
      (field as HTMLInputElement).value = to!;
      field.dispatchEvent(new Event("change"));
    }, day);
  // The newest stands first. The report whose time is unreadable stays listed whatever the range,
  // ahead of the dated ones.
  await expect(titles(page)).toHaveText(["unreadable", "last", "first"]);
  await expect(page.getByRole("button", { name: "开始日期 2026-12-01" })).toBeVisible();
  await chip(page, "今天").click();
  await expect(titles(page)).toHaveText(["unreadable"]);
  // The second press brings back all five and not the three from before: "今天" took the place of
  // the range, which doesn't return.
  await chip(page, "今天").click();
  await expect(titles(page)).toHaveCount(5);
});

test("what was typed is asked for once, and an input method is left alone", async ({ page, daemon }) => {
  // The page's timers must be under the test's control from the start, so this comes before the
  // page is opened.
  await page.clock.install();
  await open(page);
  // One item for each request so far, in order; null where the address had no `kw` at all.
  const asked = async () =>
    (await daemon.requests("/api/feedback")).map(({ query }) => new URLSearchParams(query).get("kw"));
  // However slowly the machine types, it is one word.
  await page.clock.pauseAt(Date.now() + 3000);
  await search(page).pressSequentially("图标 ");
  await page.clock.resume();
  await expect(titles(page).first()).toHaveText("想给任务换个图标");
  // The null is the first load. Three typed characters made one request, and the blank at the end
  // was cut off.
  expect(await asked()).toEqual([null, "图标"]);

  await search(page).fill("");
  await expect.poll(asked).toEqual([null, "图标", null]);
  // A composition can't be made with ordinary key presses, so the test speaks to the browser over
  // its debugging protocol, which works in Chromium only.
  const keys = await page.context().newCDPSession(page);
  await keys.send("Input.imeSetComposition", { text: "tu", selectionStart: 2, selectionEnd: 2 });
  // Time enough for a delayed search to go out, if the unfinished "tu" had started one. The count
  // must stay at three.
  await page.clock.runFor(400);
  await laterAnswer(page);
  expect(await asked()).toHaveLength(3);
  // This ends the composition, and only the finished character is asked for.
  await keys.send("Input.insertText", { text: "图" });
  await expect.poll(asked).toEqual([null, "图标", null, "图"]);
  await expect(search(page)).toHaveValue("图");
  await expect(search(page)).toBeFocused();
});

test("an answer to an older question doesn't replace a newer one", async ({ page, daemon }) => {
  await open(page);
  const old = "/api/feedback?limit=500&sort=updated";
  // The path includes the query, so only the list sorted by "updated" is held back; the one sorted
  // by "created" is answered at once.
  await daemon.overrule({ path: old, body: { entries: [entry("old", "open")] }, held: true });
  const newer = readIsOver(page, "/api/feedback");
  await page.getByLabel("反馈排序").selectOption("updated");
  await page.getByLabel("反馈排序").selectOption("created");
  await newer;
  // The wait is set up before the release, or the answer could be over before anyone listens.
  const late = page.waitForResponse(`**${old}`);
  await daemon.release();
  await late;
  // The first title proves something only after the old answer has reached the page and had its
  // chance to replace the list.
  await laterAnswer(page);
  await expect(titles(page).first()).toHaveText("希望 Wiki 页可以打印");
});

test("coming back, the owner finds the board as they left it", async ({ page }) => {
  await open(page);
  await page.getByLabel("反馈排序").selectOption("updated");
  await expect(page.getByText("第 1 / 2 页")).toBeVisible();
  await page.getByRole("button", { name: "下一页 ›" }).click();
  await titles(page).first().click();
  await page.getByRole("button", { name: "← 返回系统反馈" }).click();
  await expect(page.getByText("第 2 / 2 页")).toBeVisible();
  await expect(page.getByLabel("反馈排序")).toHaveValue("updated");
  // Fewer reports have fewer pages.
  await chip(page, "处理中").click();
  // The state is chosen while page 2 is open, and its three reports must show all the same instead
  // of an empty second page.
  await expect(page.getByText("第 2 / 2 页")).toHaveCount(0);
  await expect(titles(page)).toHaveCount(3);
});

test("a board out of reach shows what is remembered, and no answer at all why", async ({ page, daemon }) => {
  await daemon.play("board", { offline: true });
  await open(page);
  await expect(page.getByText("⚠ 官方反馈板暂不可达，显示本地缓存")).toBeVisible();
  await expect(titles(page)).toHaveCount(10);
  // Unlike a board that is offline, a request that fails leaves no list standing: the reason takes
  // its place. The word in the search box survives, and the retry asks for it again.
  await daemon.overrule({ path: "/api/feedback", status: 500, body: { error: "坏了" } });
  await search(page).fill("打印");
  await expect(page.getByText("载入失败: 坏了")).toBeVisible();
  await expect(titles(page)).toHaveCount(0);
  await daemon.clear();
  await page.getByRole("button", { name: "重试" }).click();
  await expect(titles(page).first()).toContainText("打印");
});

for (const [name, layout] of Object.entries({ desktop: {}, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("the owner confirms a fix of their own, on the list or on the report", async ({ page, daemon }) => {
      await open(page);
      await expect(confirm(page)).toHaveCount(1);
      await daemon.overrule({
        path: "/api/feedback/f1/confirm",
        status: 502,
        body: { error: "板子忙" },
        times: 1,
      });
      await confirm(page).click();
      await expect(page.getByText("确认失败：板子忙")).toBeVisible();
      // The refusal was for one request only. The button has to come back, or the owner couldn't
      // try again.
      await expect(confirm(page)).toBeEnabled();
      await titles(page).getByText("日历里的全天日程排在最后").click();
      await expect(page).toHaveURL(/#\/discover\/fb\/f1$/);
      // The answer gets lost, and the report tells.
      await daemon.overrule({ path: "/api/feedback/f1/confirm", after: true, cut: true });
      await confirm(page).click();
      await expect(page.getByText("已确认，这条反馈已归档")).toBeVisible();
      await expect(page.getByText("已关闭 · 提报者已确认解决")).toBeVisible();
      // The page got no answer to its press, so it can only know of the success by reading the
      // report again.
      await expect(confirm(page)).toHaveCount(0);
      await page.goBack();
      await chip(page, "已归档").click();
      await expect(titles(page).getByText("日历里的全天日程排在最后")).toBeVisible();
    });

    test("a report that can't be read gives way to its notice, or to the list", async ({ page, daemon }) => {
      await page.goto("/#/changelog");
      await daemon.overrule({ path: "/api/feedback/gone", status: 404, body: { error: "没有这条反馈" } });
      // With a notice in the address, the notice is shown in place of the missing report. Without
      // one, as below, the error is said and the address falls back to the list.
      await follow(page, "#/discover/fb/gone?notice=n4");
      await expect(page.getByRole("heading", { name: "你的反馈有了回复" })).toBeVisible();
      await follow(page, "#/discover/fb/gone");
      await expect(page.getByText("详情加载失败：没有这条反馈").first()).toBeVisible();
      await expect(titles(page)).toHaveCount(10);
      await expect(page).toHaveURL(/#\/discover$/);
    });
  });
}

test("an answer that comes after the owner has left draws nothing", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/feedback/f1", held: true });
  await open(page);
  const late = readIsOver(page, "/api/feedback/f1");
  const asked = page.waitForRequest("**/api/feedback/f1");
  await follow(page, "#/discover/fb/f1");
  // Leaving before the request is out might mean that no late answer ever comes, and the test
  // would pass without testing anything.
  await asked;
  await page.goBack();
  await expect(titles(page)).toHaveCount(10);
  await daemon.release();
  await late;
  // The same check as before the release, now that the answer is in: the list must still stand.
  await expect(titles(page)).toHaveCount(10);
  await expect(page.locator(".fb-report")).toHaveCount(0);
});

test("whatever hangs on a report is a picture or a file", async ({ page }) => {
  await withModules(page, "discover/feedback/attachments");
  await page.goto("/#/changelog");
  const web = "https://files.example/a.pdf";
  // Pairs of what comes in and what is made of it. Names that are missing are numbered by
  // position, counted from 1, so a case put in between changes "附件-6". A bare string is taken for
  // a PNG, line breaks in the data go, a type loses its parameters and capitals, and a web address
  // wins over data. An address of another kind is treated as data.
  const cases = [
    ["iVBOR", { name: "截图-1.png", mime: "image/png", src: "data:image/png;base64,iVBOR" }],
    [
      { data: "QUI\nD\n" },
      { name: "附件-2", mime: "application/octet-stream", src: "data:application/octet-stream;base64,QUID" },
    ],
    [
      { name: "a.log", mime: "Text/Plain; charset=utf-8", data: "QQ==" },
      { name: "a.log", mime: "text/plain", src: "data:text/plain;base64,QQ==" },
    ],
    [
      { name: "a.pdf", mime: "application/pdf", url: web, data: "QQ==" },
      { name: "a.pdf", mime: "application/pdf", src: web },
    ],
    [
      { name: "x", mime: "text/html", url: "javascript:alert(1)" },
      { name: "x", mime: "text/html", src: "data:text/html;base64,javascript:alert(1)" },
    ],
    [
      null,
      { name: "附件-6", mime: "application/octet-stream", src: "data:application/octet-stream;base64," },
    ],
  ] as const;
  const made = await page.evaluate(
    (values) => values.map((value, i) => modules._fbNormalizeAtt(value, i)),
    cases.map(([value]) => value),
  );
  expect(made).toEqual(cases.map(([, expected]) => expected));
});

test("pictures open in a circle, files in the viewer", async ({ page }) => {
  await page.goto("/#/discover/fb/f1");
  await page.getByRole("button", { name: "很宽.png" }).click();
  const box = page.getByRole("dialog", { name: "截图附件预览" });
  // The report has three pictures and the last was opened, so the next is 1, and the one before 1
  // is 3 again.
  await expect(box).toContainText("3 / 3");
  await page.getByRole("button", { name: "下一张" }).click();
  await expect(box).toContainText("1 / 3");
  await page.keyboard.press("ArrowLeft");
  await expect(box).toContainText("3 / 3");
  const picture = box.getByAltText("截图附件原图");
  // The picture is fitted to the window first, and a click shows it at its full 1600 pixels. Its
  // size is polled because it may still be loading or changing.
  await expect.poll(async () => (await picture.boundingBox())!.width).toBeLessThan(1280);
  await picture.click();
  await expect.poll(async () => (await picture.boundingBox())!.width).toBe(1600);
  await page.keyboard.press("Escape");
  await expect(box).toHaveCount(0);
  // Escape closes the picture alone; the report beneath it stays open.
  await expect(page.getByRole("heading", { name: "日历里的全天日程排在最后" })).toBeVisible();

  await page.getByRole("link", { name: "panel.log" }).click();
  await expect(page.getByRole("dialog", { name: "panel.log" })).toContainText("全天日程 3 条");
});
