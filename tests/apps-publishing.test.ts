// Putting an app on the market, taking it off, and handing over its authorship.

import type { Page } from "@playwright/test";
import { expect, phone, test } from "./panel";

const STATUS = "/api/apps/agenda/share/status";
/**
 * Two dialogs follow each other: the question asks before anything is sent, and this panel then
 * reports on the work.
 */
const panel = (page: Page) => page.getByRole("dialog", { name: "上架到应用广场" });
const question = (page: Page) => page.getByRole("dialog", { name: "分享到应用广场" });
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/** Begins it the way a button anywhere in the panel does. */
const call = (page: Page, name: "shareApp" | "transferApp", ...args: unknown[]) =>
  page.evaluate(
    ([name, args]) =>
      void (window as unknown as Record<string, (...args: unknown[]) => void>)[name]!(...args),
    [name, args] as const,
  );

// The status lives with the daemon and not in the window, so closing the panel stops nothing and
// calling shareApp again joins the work that is running.
test("the work goes on when its window is closed, and is found again", async ({ page, daemon }) => {
  await page.goto("/#/app/reading");
  await press(page, "📤 分享");
  await press(page, "↑ 分享到广场");
  // A first publication needs the samples, so the box is ticked and can't be changed. An update,
  // tested further down, may leave them out.
  await expect(question(page).getByRole("checkbox")).toBeChecked();
  await expect(question(page).getByRole("checkbox")).toBeDisabled();
  await press(page, "确认分享");
  await expect(panel(page)).toContainText("读应用的界面和数据结构");
  await panel(page).getByTitle("关闭").click();
  await expect(panel(page)).toHaveCount(0);

  // No question this time, and no second start.
  await daemon.wait(30_000);
  // The panel has to open straight away, at a later step than the one it was closed on. A question
  // here would mean that the running work wasn't noticed.
  await call(page, "shareApp", "reading", false);
  await expect(panel(page)).toContainText("造 24 条示例数据");
  await daemon.wait(30_000);
  await expect(panel(page)).toContainText("✅ 已上架到应用广场");
  await expect(panel(page)).toContainText("上架完成");
  // The comparison covers the whole test: although shareApp ran twice, one POST was sent, and its
  // mock_data comes from the ticked box.
  expect(await daemon.requests("/api/apps/reading/share")).toEqual([
    expect.objectContaining({ method: "POST", body: { mock_data: true } }),
  ]);

  // The page below knows of it.
  await panel(page).getByText("关闭", { exact: true }).click();
  await press(page, "📤 分享");
  await expect(page.getByRole("button", { name: "↻ 更新广场版本" })).toBeVisible();
});

// The failure has to come first. After it the app still offers 分享到广场, which the second round
// presses again; after a success that button would read 更新广场版本.
test("how a publication ended is told also when its window was closed", async ({ page, daemon }) => {
  const status = "/api/apps/trails/share/status";
  for (const [result, says, offers] of [
    [{ error: "截图失败" }, "「Weekend trail conditions」上架失败：截图失败", "↑ 分享到广场"],
    [{ ok: true }, "「Weekend trail conditions」已上架到应用广场", "↻ 更新广场版本"],
  ] as const) {
    // This replaces the end that the round before left behind. Otherwise the second round would
    // begin with a publication that is already done.
    await daemon.overrule({ path: status, body: { state: "none" } });
    await page.goto("/#/app/trails");
    await press(page, "📤 分享");
    await press(page, "↑ 分享到广场");
    await expect(question(page)).toBeVisible();
    // The state changes between the question and the yes: nothing runs while the question is
    // asked, and the panel finds work under way once it is confirmed.
    await daemon.overrule({ path: status, body: { state: "running" } });
    await press(page, "确认分享");
    await page.keyboard.press("Escape");
    await expect(panel(page)).toHaveCount(0);
    // The status is overruled here but the start is not, so the daemon has a publication of its
    // own. In the test above two waits of 30 000 brought one to its end, and this wait is as long.
    // After it the app can be offered as published.
    if ("ok" in result) await daemon.wait(60_000);
    await daemon.overrule({ path: status, body: { state: "done", result } });
    // The panel is closed, so the message must appear on the page itself and carry the app's name.
    await expect(page.getByText(says)).toBeVisible();
    await press(page, "📤 分享");
    await expect(page.getByRole("button", { name: offers })).toBeVisible();
    await page.keyboard.press("Escape");
  }
});

test("an update may leave out the samples, and says so", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/apps/agenda/share", body: { started: true } });
  // The changelog has no share button for this app. The dialog is called up through the function
  // on window, which works from whatever page is open.
  await page.goto("/#/changelog");
  await call(page, "shareApp", "agenda", true);
  // The third argument of shareApp, true here, makes it an update, and with that the box can be
  // unticked. The body below then has mock_data false.
  await question(page).getByRole("checkbox").uncheck();
  await daemon.overrule({ path: STATUS, body: { state: "done", result: { ok: true } } });
  await press(page, "确认分享");
  await expect(panel(page)).toContainText("本次跳过造数据与截图，广场封面保留旧图。");
  expect(await daemon.requests("/api/apps/agenda/share")).toEqual([
    expect.objectContaining({ body: { mock_data: false } }),
  ]);
});

// Each case gives the answer to the start, then the status answers in the order they are heard,
// where a number stands for an HTTP status. In the second case "running" sets the count of "none"
// back to zero. After it come none (1), 500, none (2) and none (3). The 500 neither counts nor
// resets: if it counted, the end would come one answer sooner, and if it reset, six answers
// wouldn't be enough.
for (const { it, start, states, ends } of [
  {
    it: "a start that is refused",
    start: { status: 409, body: { error: "这个应用还没有界面" } },
    states: [],
    ends: "这个应用还没有界面",
  },
  {
    it: "work that nobody knows of, three times in a row",
    start: { cut: true },
    states: ["none", "running", "none", 500, "none", "none"],
    ends: "上架没有跑起来或被中断了，请重试",
  },
  {
    it: "work that ends badly without a word",
    start: { body: { started: true } },
    states: ["running", "done"],
    ends: "分身未能完成分享",
  },
])
  test(`${it} ends in a failure`, async ({ page, daemon }) => {
    // The page's timers must be replaced before the page loads, so that the pauses between status
    // requests can be run through below without real waiting.
    await page.clock.install();
    await page.goto("/#/changelog");
    await call(page, "shareApp", "agenda", false);
    // The status is asked once before the question appears. Waiting for the question keeps that
    // request from using up the first of the prepared states.
    await expect(question(page)).toBeVisible();
    await daemon.overrule({ path: "/api/apps/agenda/share", ...start });
    // The latest word counts, so the last state is said first.
    for (const state of [...states].reverse()) {
      const answer = typeof state === "number" ? { status: state, body: {} } : { body: { state } };
      await daemon.overrule({ path: STATUS, times: 1, ...answer });
    }
    await press(page, "确认分享");
    // One round of 2000 ms on the page's clock may not reach the end, so it is repeated until the
    // failure shows. The 100 ms are real time and keep a round without a result short.
    await expect(async () => {
      await page.clock.runFor(2000);
      await expect(panel(page)).toContainText("❌ 上架失败", { timeout: 100 });
    }).toPass();
    await expect(panel(page)).toContainText(ends);
    const asked = (await daemon.requests(STATUS)).length;
    // One request belongs to the time before the question and is taken off. The rest must equal
    // the prepared states: fewer means giving up early, more means asking on after the end. A
    // refused start has no states, so nothing may be asked after it.
    expect(asked - 1).toBe(states.length);
  });

test.describe("phone", () => {
  test.use(phone);

  // The start can be answered with the end itself, good or bad, or with the news that work has
  // begun. In the last case the end has to come from the status.
  for (const { says, body, ends } of [
    { says: "that it is done", body: { published: true, warning: "封面先用旧的" }, ends: "封面先用旧的" },
    { says: "why it failed", body: { error: "广场不收空应用" }, ends: "广场不收空应用" },
    { says: "only that it has begun", body: { started: true }, ends: "封面是分身用示例数据" },
  ])
    test(`an answer that says ${says} is understood`, async ({ page, daemon }) => {
      await daemon.overrule({ path: "/api/apps/agenda/share", body });
      // This plain success carries neither the warning nor the error. If the first two cases took
      // their end from here, their texts would be missing.
      await daemon.overrule({ path: STATUS, body: { state: "done", result: { ok: true } } });
      await page.goto("/#/changelog");
      await call(page, "shareApp", "agenda", false);
      // On the phone the button that confirms is called 确定, not 确认分享.
      await press(page, "确定");
      await expect(panel(page)).toContainText(ends);
    });
});

test("an update that can't leave isn't taken for the one before", async ({ page, daemon }) => {
  await page.goto("/#/changelog");
  // The status still reports the success of an earlier publication. Whoever read it after a lost
  // start would announce an update that never left.
  await daemon.overrule({ path: STATUS, body: { state: "done", result: { ok: true } } });
  // A star spans slashes, as other patterns in these tests show, so the status is cut off along
  // with the start.
  await daemon.overrule({ path: "/api/apps/agenda/share*", cut: true, times: 3 });
  await call(page, "shareApp", "agenda", true);
  await press(page, "确认分享");
  await expect(panel(page)).toContainText("❌ 上架失败");
  await expect(panel(page)).toContainText("连不上澄枢");
  // Without "after", a cut request doesn't reach the daemon, so no start is on record and a
  // failure is the true answer.
  expect(await daemon.requests("/api/apps/agenda/share")).toEqual([]);
});

test("an app doesn't come off the market while it is being put there", async ({ page, daemon }) => {
  // The status is read when the removal is confirmed, and a running publication stops it before a
  // request goes out.
  await daemon.overrule({ path: "/api/apps/morning-brief/share/status", body: { state: "running" } });
  await page.goto("/#/app/morning-brief");
  await press(page, "📤 分享");
  await press(page, "⊗ 下架");
  await press(page, "确认下架");
  await expect(page.getByText("它正在上架，完成后才能下架")).toBeVisible();
  expect(await daemon.requests("/api/apps/morning-brief/unpublish")).toEqual([]);
});

test("an app comes off the market only after a yes", async ({ page, daemon }) => {
  await page.goto("/#/app/morning-brief");
  await press(page, "📤 分享");
  await press(page, "⊗ 下架");
  await press(page, "取消");
  // Opening the confirmation and refusing it must leave the daemon untouched. The share menu is
  // gone afterwards and has to be opened again for the second try.
  expect(await daemon.requests("/api/apps/morning-brief/unpublish")).toEqual([]);
  await press(page, "📤 分享");
  await press(page, "⊗ 下架");
  await press(page, "确认下架");
  await expect(page.getByText("已从应用广场下架")).toBeVisible();
  await press(page, "📤 分享");
  await expect(page.getByRole("button", { name: "↑ 分享到广场" })).toBeVisible();
});

// With "after" and "cut" together the daemon carries out the request and the answer is lost. The
// page can't tell this from a request that never arrived, so it may claim neither success nor
// failure.
test("nobody knows whether a new author has an offer whose answer is lost", async ({ page, daemon }) => {
  await daemon.overrule({
    path: "/api/apps/agenda/transfer/initiate",
    after: true,
    cut: true,
    times: 1,
  });
  await page.goto("/#/changelog");
  await call(page, "transferApp", "agenda");
  await page.getByRole("option", { name: "林晚" }).click();
  await page.getByRole("button", { name: "发起转交" }).click();
  await expect(page.getByText("不知道办成没有")).toBeVisible();
});

// Without the list there is nobody to choose, so the dialog shows a field for the fingerprint
// instead. Its placeholder and its button differ from those of the normal dialog.
test("a fingerprint can be typed although the friends couldn't be read", async ({ page, daemon }) => {
  const path = "/api/apps/agenda/transfer/initiate";
  await daemon.overrule({ path: "/api/a2a/friends", status: 500 });
  await daemon.overrule({ path, body: {} });
  await page.goto("/#/changelog");
  await call(page, "transferApp", "agenda");
  await expect(page.getByText("好友名单没读到。")).toBeVisible();
  await page.getByPlaceholder("对方的 A2A 身份指纹").fill(" feedface ");
  await press(page, "继续转交");
  await expect(page.getByText("转交邀请已发起")).toBeVisible();
  // The spaces around the typed fingerprint are gone by the time it is sent.
  expect((await daemon.requests(path)).map(({ body }) => body)).toEqual([{ target_fp: "feedface" }]);
});

test("an address that comes back from an earlier offer doesn't replace who is chosen now", async ({
  page,
  daemon,
}) => {
  const path = "/api/apps/agenda/transfer/initiate";
  const dialog = page.getByRole("dialog", { name: "转交作者" });
  const go = dialog.getByRole("button", { name: "发起转交" });
  // The refusal is held back and used once, so it meets the first offer, and the second one gets
  // the daemon's own answer.
  await daemon.overrule({ path, status: 500, body: { error: "找不到这个身份" }, held: true, times: 1 });
  await page.goto("/#/changelog");
  await call(page, "transferApp", "agenda");
  await press(page, "找不到？输入其他身份指纹");
  await dialog.getByPlaceholder("对方的完整 A2A 身份指纹").fill("feedface");
  await go.click();
  // The first request must have arrived before the dialog is opened again. Otherwise the second
  // offer could be the one that takes the held refusal.
  await expect.poll(() => daemon.requests(path)).toHaveLength(1);
  await call(page, "transferApp", "agenda");
  await dialog.getByRole("option", { name: "林晚" }).click();
  await daemon.release();
  // Once the refusal is on the page, the old address has had its chance to come back. The button
  // below must still name the friend chosen since.
  await expect(page.getByText("找不到这个身份")).toBeVisible();
  await expect(go).toHaveText("发起转交给林晚");
  await go.click();
  await expect(page.getByText("转交邀请已发起")).toBeVisible();
  const [, second] = await daemon.requests(path);
  expect(second!.body).toEqual({ target_fp: "linwan0000000000000000" });
});

test("the new author is a friend, or whoever has the fingerprint", async ({ page, daemon }) => {
  const path = "/api/apps/morning-brief/transfer/initiate";
  // The lengths are chosen around a limit: 18 characters are shown whole, while 19 are cut to the
  // first ten and the last six, so 0123456789abcdef012 becomes 0123456789…def012. A friend without
  // a note gets a substitute name, and one without a fingerprint isn't listed, since nothing could
  // be offered to them.
  const friends = [
    { fingerprint: "0123456789abcdef01", note: "" },
    { fingerprint: "0123456789abcdef012", note: "林晚" },
    { fingerprint: "", note: "没有指纹" },
  ];
  await daemon.overrule({ path: "/api/a2a/friends", body: { friends } });
  await daemon.overrule({ path, body: {} });
  await page.goto("/#/changelog");
  const dialog = page.getByRole("dialog", { name: "转交作者" });
  const rows = dialog.getByRole("option");
  const go = dialog.getByRole("button", { name: "发起转交" });

  await call(page, "transferApp", "morning-brief");
  // Given a list, toHaveText also checks the number of rows, so this proves that the third friend
  // is left out.
  await expect(rows).toHaveText([/未备注好友\s*0123456789abcdef01/, /林晚\s*0123456789…def012/]);
  await expect(go).toBeDisabled();
  // The spaces around the search are ignored; with them no name would match.
  await dialog.getByPlaceholder("搜索好友姓名").fill(" 林 ");
  await expect(rows).toHaveCount(1);
  await rows.click();
  await go.click();
  await expect(page.getByText("转交邀请已发起")).toBeVisible();

  // Whoever is chosen stays in sight, whatever is looked for, and the button names them.
  await call(page, "transferApp", "morning-brief");
  await rows.first().click();
  await dialog.getByPlaceholder("搜索好友姓名").fill("林晚");
  // The first row doesn't match 林晚 and stays because it is chosen. The s flag lets the pattern run
  // across line breaks within a row.
  await expect(rows).toHaveText([/未备注好友.*✓/s, /林晚/]);
  await expect(go).toHaveText("发起转交给未备注好友");
  // The choice moves to the friend who matches, so the other row loses its reason to stay and one
  // is left.
  await rows.last().click();
  await expect(rows).toHaveText([/林晚.*✓/s]);
  await expect(go).toHaveText("发起转交给林晚");
  await page.keyboard.press("Escape");

  await call(page, "transferApp", "morning-brief");
  await rows.first().click();
  await dialog.getByRole("button", { name: "找不到？输入其他身份指纹" }).click();
  const field = dialog.getByPlaceholder("对方的完整 A2A 身份指纹");
  await field.fill("  ");
  // A friend was chosen a moment ago, but the typed field now decides, and spaces alone are no
  // fingerprint.
  await expect(go).toBeDisabled();
  await field.fill(" feedface ");
  await go.click();
  await expect(dialog).toHaveCount(0);

  await call(page, "transferApp", "morning-brief");
  await rows.first().click();
  await page.keyboard.press("Escape");
  await expect(dialog).toHaveCount(0);
  const asked = await daemon.requests(path);
  // The dialog was opened four times here. The second and fourth ended with Escape, with a friend
  // already chosen, and must have sent nothing.
  expect(asked.map(({ body }) => body)).toEqual([
    { target_fp: "0123456789abcdef012" },
    { target_fp: "feedface" },
  ]);
});
