// What has changed in the wiki: reading it, calling an entry wrong, taking a change back, and lists of any length.

import type { Page } from "@playwright/test";
import { withModules } from "./modules";
import { expect, phone, readIsOver, test } from "./panel";

declare const modules: typeof import("../web/wiki/updates-parts");

const list = (page: Page) => page.locator("#wud-lst");
const detail = (page: Page) => page.locator("#wud-det");
/**
 * A name given as a string matches any part of the button's name, so the title is enough even when
 * the row says more.
 */
const row = (page: Page, title: string) => list(page).getByRole("button", { name: title });
const heading = (page: Page, name: string) => detail(page).getByRole("heading", { name, exact: true });
/**
 * This looks through the whole page and not only #wud-det, so it also serves the phone tests,
 * which don't use the detail pane.
 */
const reason = (page: Page) => page.getByPlaceholder("原因（可不填）");
const WRONG = "九点半以前不开会";

test("a half-written reason survives whatever changes meanwhile; then the entry is wrong in its document too", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/wiki");
  // No row is pressed first: the test relies on the newest change, the one titled WRONG, being
  // open by itself.
  await detail(page).getByRole("button", { name: "这条记错了" }).click();
  await expect(reason(page)).toBeFocused();
  await page.keyboard.type("是十点");

  // First the same change is drawn anew in another view, then another change takes its place. The
  // second must show no reason field, and coming back must bring the text again, so the draft
  // belongs to its change and not to the pane.
  await detail(page).getByRole("tab", { name: "统一" }).click();
  await expect(reason(page)).toHaveValue("是十点");
  await row(page, "快递一律放门口的柜子").click();
  await expect(reason(page)).toHaveCount(0);
  await row(page, WRONG).click();
  await expect(reason(page)).toHaveValue("是十点");

  // So much is learnt while the connection is gone that the change is on none of the pages that a window holds. How many
  // these are depends on the days that the list names.
  for (let i = 0; i < 40; i++) await daemon.play("wiki.learn");
  await daemon.offline(true);
  await page.getByRole("button", { name: "全部已读" }).click();
  await expect(page.locator("#tunnel-offline-banner")).toBeVisible();
  // The focus is set before the connection returns, so the reading that follows has to leave the
  // field and its focus alone. The missing row shows that the list has been read anew; only then
  // do the heading and the focus prove anything.
  await reason(page).focus();
  await daemon.offline(false);
  await expect(row(page, WRONG)).toHaveCount(0);
  await expect(heading(page, WRONG)).toBeVisible();
  await expect(reason(page)).toBeFocused();
  // The caret may stand anywhere after focus(), so End makes sure that 半 is added last and the
  // reason becomes 是十点半.
  await page.keyboard.press("End");
  await page.keyboard.type("半");

  // With times: 1 only the first press is refused. The draft has to outlive the refusal, so the
  // second press can send it without any typing and reach the daemon itself.
  await daemon.overrule({ path: "/api/wiki/entries/op", status: 500, body: { error: "正忙" }, times: 1 });
  await detail(page).getByRole("button", { name: "标成推翻" }).click();
  await expect(page.locator(".toast").last()).toHaveText("正忙");
  await expect(reason(page)).toHaveValue("是十点半");
  await detail(page).getByRole("button", { name: "标成推翻" }).click();
  // The row was gone from the list a moment ago, so finding it there as the chosen one shows that
  // the list was read again after the rejection and the selection went along.
  await expect(list(page).locator(".on")).toContainText(WRONG);
  await expect(detail(page)).toContainText("主人推翻过");
  await expect(reason(page)).toHaveCount(0);
  await expect(detail(page).getByRole("button", { name: "这条记错了" })).toHaveCount(0);

  await detail(page).getByRole("button", { name: "打开 Wiki 页面" }).click();
  await expect(page.locator("#wk-doc .wu-hit")).toHaveText(`P12 ${WRONG}`);
  await expect(page.locator("#wk-doc")).toContainText("主人推翻过：是十点半");
});

test("a refusal that finds the owner at another change says what wasn't done", async ({ page, daemon }) => {
  await page.goto("/#/wiki");
  await detail(page).getByRole("button", { name: "这条记错了" }).click();
  // The answer is held until release(), which leaves time to go to another change before the
  // refusal arrives. The toast then has to name the action: "没标成推翻：正忙", where the first test,
  // still at its change, gets just "正忙".
  await daemon.overrule({ path: "/api/wiki/entries/op", status: 500, body: { error: "正忙" }, held: true });
  await detail(page).getByRole("button", { name: "标成推翻" }).click();
  await row(page, "快递一律放门口的柜子").click();
  await daemon.release();
  await expect(page.locator(".toast")).toHaveText("没标成推翻：正忙");
});

test("a file goes back to what it was, and a refusal is said", async ({ page, daemon }) => {
  await page.goto("/#/wiki");
  await row(page, "旧房的水电").click();
  // This press only asks. Nothing is sent until the button named exactly 撤回 is pressed, and exact
  // is needed because 撤回这次修改 contains that word too.
  await detail(page).getByRole("button", { name: "撤回这次修改" }).click();
  await expect(detail(page)).toContainText("撤回这次修改，「旧房的水电」回到改之前的样子？");
  await daemon.overrule({
    path: "/api/wiki/updates/revert",
    status: 409,
    body: { error: "后来又改过" },
    times: 1,
  });
  await detail(page).getByRole("button", { name: "撤回", exact: true }).click();
  await expect(page.locator(".toast")).toHaveText("后来又改过");
  // A refusal also closes the question, so the next attempt has to start again from 撤回这次修改.
  await expect(detail(page).getByRole("button", { name: "撤回", exact: true })).toHaveCount(0);

  await detail(page).getByRole("button", { name: "撤回这次修改" }).click();
  await detail(page).getByRole("button", { name: "撤回", exact: true }).click();
  await expect(page.locator(".toast").last()).toHaveText("已撤回");
  await expect(row(page, "旧房的水电")).toHaveCount(0);
  await expect(heading(page, "旧房的水电")).toHaveCount(0);
  // A row that is gone says nothing about the document itself, so the tree is asked whether the
  // file is there.
  await page.getByRole("button", { name: "目录" }).click();
  await page
    .locator(".wk-tree")
    .getByRole("button", { name: /日常生活/ })
    .click();
  await expect(page.locator(".wk-tree").getByRole("link", { name: "旧房的水电" })).toBeVisible();
});

test("the list is filtered and gone through by key; what is looked at is read", async ({ page, daemon }) => {
  await page.goto("/#/wiki");
  await expect(heading(page, WRONG)).toBeVisible();
  await row(page, WRONG).focus();
  // ArrowUp on the first row must do nothing. Had it moved or wrapped round, the ArrowDown after
  // it wouldn't end on the second row.
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("ArrowDown");
  await expect(heading(page, "快递一律放门口的柜子")).toBeVisible();
  await expect(row(page, "快递一律放门口的柜子")).toBeFocused();
  await page.keyboard.press("ArrowDown");
  await expect(heading(page, "十二月的开销")).toBeVisible();
  await expect(page.getByRole("button", { name: "全部已读" })).toHaveCount(0);
  await expect(page.locator(".wkd-dot")).toHaveCount(0);
  // Three changes were shown, the one open at the start and two reached by ArrowDown, so three
  // requests are expected; the ArrowUp that led nowhere must not add one.
  const read = (await daemon.requests("/api/wiki/updates/read")).map(({ body }) => body);
  expect(read).toHaveLength(3);

  const who = page.getByLabel("谁改的");
  await who.selectOption("你");
  await expect(list(page).locator(".wud-row")).toHaveCount(1);
  await expect(heading(page, "每周三晚上跑步")).toBeVisible();
  // The two filters work together: the one row left by 你 isn't a 事实, so the list says 没有 and the
  // pane empties instead of keeping the change shown last.
  await page.getByLabel("类型").selectOption("事实");
  await expect(list(page)).toContainText("没有");
  await expect(detail(page)).toBeEmpty();
  // Only the first filter is taken back. The row that appears has therefore passed the type
  // filter, which still stands at 事实.
  await who.selectOption("全部");
  await expect(row(page, "快递一律放门口的柜子")).toBeVisible();
});

test("the dimensions to choose from have their names, also when those come last", async ({
  page,
  daemon,
}) => {
  // While the schema is held the list is already there, and the dimension can be chosen by its
  // value, daily. When the names arrive, the options must be relabelled without losing that
  // choice.
  await daemon.overrule({ path: "/api/schema", held: true });
  await page.goto("/#/wiki");
  await expect(row(page, WRONG)).toBeVisible();
  const dimension = page.getByLabel("维度");
  await dimension.selectOption("daily");
  await daemon.release();
  await expect(dimension.locator(":checked")).toHaveText("日常生活");
  await expect(row(page, "快递一律放门口的柜子")).toBeVisible();
});

/**
 * The first character is the sign and the rest is the text: "+" gives a, "-" gives d and anything
 * else c. So "-- 周一早上可以排评审" is a removed line whose text begins with "- ".
 */
const line = (text: string) => ({ t: { "+": "a", "-": "d" }[text[0]!] ?? "c", s: text.slice(1) });

test("a change is seen in three ways, with its words marked and its context opened once for all", async ({
  page,
  daemon,
}) => {
  // The first run removes three lines and adds one, which leaves two without a partner. The first
  // x carries its two hidden lines in h; the last has none to open.
  const diff = [
    { t: "x", s: "", h: ["头一行", "第二行"] },
    line("-- 周一早上可以排评审"),
    line("-# 旧标题"),
    line("-多余的一行"),
    line("+- 周一早上尽量不排评审"),
    line(" 照旧"),
    line("-# 标题"),
    line("+正文"),
    line("-* "),
    line("+* 新的一条"),
    { t: "x", s: "" },
  ];
  const item = { id: "u", entry_id: "P1", time: "2026-12-01T08:00:00Z", title: "评审", path: "a/b.md", diff };
  await daemon.overrule({ path: "/api/wiki/updates", body: { items: [item], unread: 0, next: "" } });
  await page.goto("/#/wiki");
  const lines = detail(page).locator(".wud-lines");
  // Of the pairs only the first has enough in common for its words to be marked. The two .none
  // places stand opposite the removed lines that have no partner, 3 − 1 = 2.
  await expect(lines.locator("del")).toHaveText(["可以"]);
  await expect(lines.locator("ins")).toHaveText(["尽量不"]);
  await expect(lines.locator(".none")).toHaveCount(2);
  // Side by side, a context line stands in both columns, hence two matches for 第二行. In the unified
  // view it is there once, and without another press, so what was opened stays open when the view
  // changes.
  await lines.getByRole("button", { name: "上下 2 行" }).click();
  await expect(lines.getByText("第二行")).toHaveCount(2);

  await detail(page).getByRole("tab", { name: "统一" }).click();
  // After the two opened lines come three removed, one added and one unchanged. The last run
  // alternates in the data (− + − +) but is shown with both removals before both additions.
  await expect(lines.locator("i")).toHaveText(["", "", "−", "−", "−", "+", "", "−", "−", "+", "+"]);
  await expect(lines.getByText("第二行")).toHaveCount(1);

  await page.reload();
  await detail(page).getByRole("tab", { name: "只看结果" }).click();
  // The markdown signs are dropped, so "# 标题" becomes 原来 标题. The last line replaced a bare "* "
  // with no text, so it counts as newly added and not as changed.
  await expect(lines.locator("small")).toHaveText(["原来 可以", "", "原来 标题", "补了一段"]);
  await lines.getByRole("button", { name: "删掉 2 行" }).click();
  await expect(lines.locator(".gone")).toHaveText(["旧标题", "多余的一行"]);
  // The chosen view has to outlive a reload, which the selected tab shows without being pressed
  // again.
  await page.reload();
  await expect(detail(page).getByRole("tab", { name: "只看结果" })).toHaveAttribute("aria-selected", "true");
});

test("what wasn't marked as read stays unread", async ({ page, daemon }) => {
  await page.goto("/#/wiki");
  const all = page.getByRole("button", { name: "全部已读" });
  // The answer is held so that the button can be seen to go before the daemon has said anything.
  // With no error text in the body, the toast has to fall back on the status, HTTP 500.
  await daemon.overrule({ path: "/api/wiki/updates/read", status: 500, held: true });
  await all.click();
  await expect(all).toHaveCount(0);
  const asked = async () => JSON.stringify(await daemon.requests("/api/wiki/updates/read"));
  // The rule may only be cleared once the request has reached it; otherwise the press could be
  // answered normally and there would be no failure to see.
  await expect.poll(asked).toContain('"all":true');
  await daemon.clear();
  await expect(page.getByText("没标成全部已读：HTTP 500")).toBeVisible();
  await expect(all).toBeVisible();
  await all.click();
  await expect(all).toHaveCount(0);
});

test("whoever comes back to the changes from the tree finds the latest", async ({ page, daemon }) => {
  await page.goto("/#/wiki");
  await expect(row(page, WRONG)).toBeVisible();
  const newest = await list(page).locator(".wud-row").first().getAttribute("data-id");
  await page.getByRole("button", { name: "目录" }).click();
  // The entry is learnt while the tree is shown, so the list can only have it if 动态 brings it up
  // to date.
  await daemon.play("wiki.learn");
  await page.getByRole("button", { name: "动态" }).click();
  await expect(list(page).locator(".wud-row").first()).not.toHaveAttribute("data-id", newest!);
});

test("whoever looks at the changes again finds the latest, and all there was if it can't be read", async ({
  page,
  daemon,
}) => {
  // The event is sent by hand, without the page ever having been hidden. dispatchEvent returns a
  // boolean, and "&& undefined" keeps that out of the result.
  const lookAgain = () =>
    page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")) && undefined);
  await page.goto("/#/wiki");
  await expect(heading(page, WRONG)).toBeVisible();
  const first = list(page).locator(".wud-row").first();
  const newest = await first.getAttribute("data-id");
  await daemon.play("wiki.learn");
  await lookAgain();
  await expect(first).not.toHaveAttribute("data-id", newest!);
  await expect(heading(page, WRONG)).toBeVisible();
  // The owner has read on to the last one, and now there is one more before it.
  const rows = list(page).locator(".wud-row");
  // The full number is asked from the daemon directly, since the list holds only the pages
  // scrolled to so far.
  const { items } = await (await page.request.get("/api/wiki/updates?limit=200")).json();
  // Each scroll to the last row may bring another page. The short timeout of 300 ms lets a round
  // fail quickly, so that toPass scrolls again until all rows are there.
  await expect(async () => {
    await rows.last().scrollIntoViewIfNeeded();
    await expect(rows).toHaveCount(items.length, { timeout: 300 });
  }).toPass();
  await rows.last().click();
  const title = await detail(page).locator("h1").textContent();
  await daemon.play("wiki.learn");
  // The wait is set up before the look that causes the reading, and awaited after it, so that a
  // quick answer isn't missed. Without it the title could be compared before the new list had
  // arrived.
  const read = readIsOver(page, "/api/wiki/updates");
  await lookAgain();
  await read;
  await expect(detail(page).locator("h1")).toHaveText(title!);
  // This time the reading fails. The rows already there must stay, and the loading line must not
  // be left behind.
  await daemon.overrule({ path: "/api/wiki/updates", status: 500, body: { error: "还没醒" } });
  const failed = readIsOver(page, "/api/wiki/updates");
  await lookAgain();
  await failed;
  await expect(list(page)).not.toContainText("加载中…");
  await expect(first).toBeVisible();
});

test("an entry isn't taken for another one whose number begins the same", async ({ page, daemon }) => {
  const path = "a/b.md";
  const item = { id: "u", entry_id: "P1", time: "2026-12-01T08:00:00Z", title: "评审", path, exists: true };
  await daemon.overrule({ path: "/api/wiki/updates", body: { items: [item], unread: 0, next: "" } });
  // P12 stands before P1 in the document, so a search that only compares the beginning would stop
  // at the wrong heading. The full-width colon after P1 must also count as the end of the number.
  await daemon.overrule({ path: "/api/wiki/file", body: { content: "## P12 午休\n\n## P1：评审\n" } });
  await page.goto("/#/wiki");
  await detail(page).getByRole("button", { name: "打开 Wiki 页面" }).click();
  await expect(page.locator("#wk-doc .wu-hit")).toHaveText("P1：评审");
});

test("a change leads to its entry, also in a document that was open before", async ({ page }) => {
  // The window is kept low so that being in the viewport says something: an entry further down is
  // only seen if the page scrolls to it. From the second round on a document has already been
  // open.
  await page.setViewportSize({ width: 1280, height: 600 });
  await page.goto("/#/wiki");
  for (const change of ["每周三晚上跑步", "快递一律放门口的柜子", "九点半以前不开会"]) {
    await page.getByRole("button", { name: "动态" }).click();
    await list(page).getByText(change).click();
    await detail(page).getByRole("button", { name: "打开 Wiki 页面" }).click();
    await expect(page.locator("#wk-doc .wu-hit")).toContainText(change);
    await expect(page.locator("#wk-doc .wu-hit")).toBeInViewport();
  }
});

test("a first page that didn't come is asked for again; one that never comes says so", async ({
  page,
  daemon,
}) => {
  // Without times the rule holds for every request until clear(), so the retry fails as well.
  // After that, coming back from the tree has to ask again by itself, with no press on 重试.
  await daemon.overrule({ path: "/api/wiki/updates", status: 500, body: { error: "还没醒" } });
  await page.goto("/#/wiki");
  await expect(list(page)).toContainText("还没醒");
  await list(page).getByRole("button", { name: "重试" }).click();
  await expect(list(page)).toContainText("还没醒");
  await daemon.clear();
  await page.getByRole("button", { name: "目录" }).click();
  await page.getByRole("button", { name: "动态" }).click();
  await expect(row(page, WRONG)).toBeVisible();
  await expect(list(page)).not.toContainText("还没醒");
});

test.describe("with thousands of changes", () => {
  test.use({ daemonOptions: ["--many"], viewport: { width: 1280, height: 1800 } });

  test("pages come while their end is in sight, and never out of sight", async ({ page, daemon }) => {
    const asked = async () => (await daemon.requests("/api/wiki/updates")).length;
    await page.goto("/#/wiki");
    const rows = list(page).locator(".wud-row");
    await expect(rows.nth(25)).toBeAttached();
    await expect(list(page)).not.toContainText("加载中…");
    // At ten rows a page, the 26th row needs three requests, and fewer than five shows that
    // loading stops once the height is filled.
    const filled = await asked();
    expect(filled).toBeLessThan(5);
    await rows.last().scrollIntoViewIfNeeded();
    // Rows count from zero, so with three pages loaded the last is number 29, and number 30 exists
    // only if scrolling has brought a fourth page.
    await expect(rows.nth(filled * 10)).toBeAttached();

    await expect(list(page)).not.toContainText("加载中…");
    // One more request is expected, the one that is held next. It is let go only after the tree
    // has taken the list's place, so its rows arrive out of sight and must not set off another
    // request.
    const before = (await asked()) + 1;
    await daemon.overrule({ path: "/api/wiki/updates*", held: true });
    await list(page).evaluate((area) => area.scrollTo(0, area.scrollHeight));
    await expect.poll(asked).toBe(before);
    await page.getByRole("button", { name: "目录" }).click();
    await daemon.clear();
    await expect(list(page)).not.toContainText("加载中…");
    // Opening a document gives a stray request time to show itself before the count is compared
    // for the last time.
    await page
      .locator(".wk-tree")
      .getByRole("button", { name: /价值观/ })
      .click();
    await page.locator(".wk-tree").getByRole("link", { name: "values.md" }).click();
    await expect(page.locator("#wk-doc")).toContainText("答应了就做到");
    expect(await asked()).toBe(before);
  });
});

test.describe("on the phone", () => {
  test.use(phone);

  test("a change opens in place; a reason outlives a slip, and a refusal", async ({ page, daemon }) => {
    await page.goto("/#/wiki");
    const item = page.locator(".wu-item", { hasText: WRONG });
    await item.getByRole("button").tap();
    // The change opens shortened: nine paragraphs, the last of them just "…".
    await expect(item.locator(".wu-diff p")).toHaveCount(9);
    await expect(item.locator(".wu-diff p").last()).toHaveText("…");
    await item.getByRole("button", { name: "这条记错了" }).tap();
    await reason(page).fill("是十点");
    // Closing with something written asks first, and 接着写 leads back to the text as it was.
    await page.getByRole("button", { name: "关闭" }).tap();
    await page.getByRole("button", { name: "接着写" }).tap();
    await expect(reason(page)).toHaveValue("是十点");
    await daemon.overrule({ path: "/api/wiki/entries/op", status: 500, body: { error: "正忙" }, times: 1 });
    await page.getByRole("button", { name: "标成推翻" }).tap();
    await expect(page.locator(".toast")).toHaveText("正忙");
    await page.getByRole("button", { name: "标成推翻" }).tap();
    const first = page.locator(".wu-item").first();
    await expect(first.locator(".struck")).toContainText(WRONG);
    await expect(first.locator(".wu-open")).toContainText("是十点");
    await expect(reason(page)).toHaveCount(0);
    // The refused attempt may be among the requests, so only the last one is looked at: it must
    // carry the entry's number, P12, and the reason as typed.
    const sent = await daemon.requests("/api/wiki/entries/op");
    expect(sent.at(-1)!.body).toEqual({ id: "P12", action: "reject", reason: "是十点" });
  });
});

test.describe("one after the other on the phone", () => {
  test.use(phone);

  test("what is new moves nothing under the finger", async ({ page, daemon }) => {
    await page.goto("/#/wiki");
    const item = page.locator(".wu-item", { hasText: WRONG });
    await expect(item).toBeVisible();
    // The position is taken before anything new arrives. toBeCloseTo with -1 allows a difference
    // of less than 5 pixels, so a new item above has to be made up for by scrolling.
    const { y } = (await item.boundingBox())!;
    await daemon.play("wiki.learn");
    await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")) && undefined);
    // Only when another item stands first has the new one been drawn, and only then does comparing
    // positions mean anything.
    await expect(page.locator(".wu-item").first()).not.toContainText(WRONG);
    expect((await item.boundingBox())!.y).toBeCloseTo(y, -1);
  });

  test("a late answer leaves the change open that is being read", async ({ page, daemon }) => {
    await page.goto("/#/wiki");
    await page.locator(".wu-item", { hasText: WRONG }).getByRole("button").tap();
    await page.getByRole("button", { name: "这条记错了" }).tap();
    // No status is given, so the press does succeed, just late. The poll makes sure that the
    // request is under way before the owner goes back and opens another change.
    await daemon.overrule({ path: "/api/wiki/entries/op", held: true });
    await page.getByRole("button", { name: "标成推翻" }).tap();
    await expect.poll(() => daemon.requests("/api/wiki/entries/op")).toHaveLength(1);
    await page.goBack();
    const other = page.locator(".wu-item", { hasText: "快递一律放门口的柜子" });
    await other.getByRole("button").first().tap();
    await expect(other.locator(".wu-open")).toBeVisible();
    await daemon.clear();
    await expect(page.getByText("已标成主人推翻过")).toBeVisible();
    // The rejection has reached the list, which has therefore been drawn again, and still the
    // other change must be open.
    await expect(page.locator(".wu-item").first().locator(".struck")).toContainText(WRONG);
    await expect(other.locator(".wu-open")).toBeVisible();
  });
});

test.describe("far down on the phone", () => {
  test.use({ ...phone, daemonOptions: ["--many"] });

  test("whoever comes back from a document finds the change that led there", async ({ page, daemon }) => {
    await page.goto("/#/wiki");
    const items = page.locator(".wu-item");
    // Going down in steps of ten lets each page arrive before the next is needed; a jump to number
    // 29 would wait for a row that isn't there yet.
    for (const last of [9, 19, 29]) await items.nth(last).scrollIntoViewIfNeeded();
    await items.nth(28).getByRole("button").tap();
    await page.getByRole("button", { name: "打开 Wiki 页面" }).tap();
    await expect(page.locator(".wu-hit")).toBeInViewport();
    // Until it has its answer, the page stands there as its last picture, and takes presses.
    await daemon.overrule({ path: "/api/wiki/updates", held: true });
    // The held answer isn't released in this test, so all that follows must work from what the
    // page kept: the open change in sight, and the 目录 button leading to the tree.
    await page.getByRole("button", { name: "返回" }).tap();
    await expect(page.locator(".wu-open")).toBeInViewport();
    await expect(page.locator(".m-seg")).toBeInViewport();
    await page.getByRole("button", { name: "目录" }).tap();
    await expect(page.getByRole("heading", { name: "置顶" })).toBeInViewport();
  });
});

test("a day is named by the calendar", async ({ page }) => {
  await withModules(page, "wiki/updates-parts");
  await page.goto("/#/changelog");
  // The times carry no offset and are read as local time, so the labels don't depend on the time
  // zone. Hours apart don't decide: almost 24 hours within one date is 今天, while 20 minutes across
  // midnight is 昨天. A coming day gets its date, and the year is added when it differs from the
  // current one.
  const cases: [time: string, now: string, label: string][] = [
    ["2026-12-23T00:05:00", "2026-12-23T23:59:00", "今天"],
    ["2026-12-22T23:50:00", "2026-12-23T00:10:00", "昨天"],
    ["2026-12-21T12:00:00", "2026-12-23T12:00:00", "12 月 21 日"],
    ["2025-12-31T12:00:00", "2026-01-02T12:00:00", "2025 年 12 月 31 日"],
    ["2026-12-24T01:00:00", "2026-12-23T23:00:00", "12 月 24 日"],
  ];
  for (const [time, now, label] of cases)
    expect(
      await page.evaluate(([time, now]) => modules.wuDayLabel(time, new Date(now)), [time, now] as const),
    ).toBe(label);
});
