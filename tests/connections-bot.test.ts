// The Vozud's contact in the owner's WeChat: the row that tells of it, and the dialog that binds it.

import type { Page } from "@playwright/test";
import { withModules } from "./modules";
import { asTimePasses, expect, laterAnswer, phone, test } from "./panel";

/**
 * Has a value only in the browser, after withModules. Of it, the test of the last message's age
 * alone makes use.
 */
declare const modules: typeof import("../web/connections/bot/dialog");

const SETTINGS = "/#/me/settings/connect";
const row = (page: Page) => page.locator(".list-row").filter({ hasText: "微信" });
const dialog = (page: Page) => page.getByRole("dialog");
const number = (page: Page) => page.getByLabel("手机上显示的数字");
/**
 * Looks in the dialog only, and fails when two dialogs with such a button are open. Buttons
 * outside are pressed without it.
 */
const press = (page: Page, name: string) => dialog(page).getByRole("button", { name, exact: true }).click();
const open = (page: Page) => row(page).getByRole("button").click();

for (const [name, layout] of Object.entries({ desktop: {}, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("a scan, a word on the phone and a number bind the contact", async ({ page, daemon }) => {
      await page.goto(SETTINGS);
      await expect(row(page)).toContainText("在微信里直接跟分身说话 · 没绑");
      await open(page);
      await expect(dialog(page).getByAltText("微信登录二维码")).toBeVisible();
      // Each state is played only after the one before has shown in the dialog; played in a row,
      // the panel could miss some of them.
      await daemon.play("weixin.login", { status: "scaned" });
      await expect(dialog(page)).toContainText("在手机上点确认");
      await daemon.play("weixin.login", { status: "need_verifycode" });
      // The field takes the focus by itself, so the number can be typed without a click.
      await expect(number(page)).toBeFocused();
      await number(page).fill("2468");
      await press(page, "确定");
      await daemon.wait(1000);
      await expect(dialog(page)).toHaveCount(0);
      // The s flag lets the dot cross line breaks between the parts of the row. The date is
      // matched by its form, since it depends on the day of the run.
      await expect(row(page)).toContainText(/已连上.*阿澄的微信 · \d\d-\d\d 绑定/s);
    });
  });
}

test("the second wrong number is answered like the first", async ({ page, daemon }) => {
  await page.goto(SETTINGS);
  await open(page);
  await daemon.play("weixin.login", { status: "need_verifycode", content: "x" });
  // The sentence from the first number may still stand there when the second is sent. The emptied
  // field is what shows that the second was answered too.
  for (const code of ["0000", "000"]) {
    await number(page).fill(code);
    await number(page).press("Enter");
    await expect(number(page)).toHaveValue("");
    await expect(dialog(page)).toContainText("数字不对，再填一次");
  }
});

test("a right number after a wrong one isn't called wrong, and can be sent again when it gets lost", async ({
  page,
  daemon,
}) => {
  await page.goto(SETTINGS);
  await open(page);
  await daemon.play("weixin.login", { status: "need_verifycode", content: "x" });
  await number(page).fill("0000");
  await press(page, "确定");
  await expect(dialog(page)).toContainText("数字不对，再填一次");
  const verify = { path: "/api/weixin/login/verify", times: 1 };
  await daemon.overrule({ ...verify, held: true });
  // By what is expected below, the cut meets the first sending and the hold the second. So the
  // number is sent again before release() lets its answer through.
  await daemon.overrule({ ...verify, cut: true });
  await number(page).fill("2468");
  await press(page, "确定");
  await expect(dialog(page)).not.toContainText("数字不对");
  await expect(page.getByText("不知道办成没有")).toBeVisible();
  // A wrong number empties the field; one whose answer got lost stays, ready to be sent again.
  await expect(number(page)).toHaveValue("2468");
  await press(page, "确定");
  await daemon.release();
  await daemon.wait(1000);
  await expect(dialog(page)).toHaveCount(0);
  await expect(row(page)).toContainText("已连上");
});

// The content is what the code is drawn from: with an empty one there is no image. An error from
// the daemon takes the place of the general "没绑上".
for (const [state, says, button] of [
  [{ status: "expired", content: "x" }, "二维码过期了", "换一张"],
  [{ status: "failed", content: "" }, "没绑上", "重试"],
  [{ status: "failed", content: "x", error: "网络不通" }, "网络不通", "重试"],
] as const) {
  test(`a login that ended is begun anew: ${says}`, async ({ page, daemon }) => {
    await page.goto(SETTINGS);
    await open(page);
    await expect(dialog(page).getByAltText("微信登录二维码")).toBeVisible();
    await daemon.play("weixin.login", state);
    await expect(dialog(page)).toContainText(says);
    await expect(dialog(page).getByRole("img")).toHaveCount(state.content ? 1 : 0);
    await press(page, button);
    await expect(dialog(page)).toContainText("用微信扫一下");
  });
}

test("a login that can't begin says why", async ({ page, daemon }) => {
  const failure = { status: 502, body: { error: "微信没应答" } };
  await daemon.overrule({ path: "/api/weixin/login", method: "POST", ...failure });
  await page.goto(SETTINGS);
  await open(page);
  await expect(dialog(page)).toContainText("微信没应答");
});

test("there is a code to scan although the answer that brought it got lost", async ({ page, daemon }) => {
  // Only POST is overruled, so the panel can still read the login from the same path by GET and
  // find its code there.
  await daemon.overrule({ path: "/api/weixin/login", method: "POST", after: true, cut: true });
  await page.goto(SETTINGS);
  await open(page);
  await expect(dialog(page).getByAltText("微信登录二维码")).toBeVisible();
});

test("a half-typed number outlives polls, also those that fail", async ({ page, daemon }) => {
  // The clock is replaced before the page loads, so that the timers of its polls run on it.
  await page.clock.install();
  await page.goto(SETTINGS);
  await open(page);
  await daemon.play("weixin.login", { status: "need_verifycode", content: "x" });
  await number(page).fill("24");
  // The login is begun on the same path by POST, so only GET counts as a poll.
  const polls = async () =>
    (await daemon.requests("/api/weixin/login")).filter(({ method }) => method === "GET").length;
  const before = await polls();
  await daemon.overrule({ path: "/api/weixin/login", status: 500, times: 1 });
  // At least three more polls are wanted. Only one fails, so the polling must have gone on after
  // it.
  await asTimePasses(page, polls).toBeGreaterThan(before + 2);
  await expect(number(page)).toHaveValue("24");
  await press(page, "关闭");
  await page.getByRole("button", { name: "不要了" }).click();
  await expect(dialog(page)).toHaveCount(0);
  const after = await polls();
  // Runs every timer due in the next five seconds. A poll that had outlived the dialog would fire
  // here and raise the count.
  await page.clock.runFor(5000);
  // What had been asked before would be there by now.
  await laterAnswer(page);
  expect(await polls()).toBe(after);
});

test("a bound contact says whose it is, and is taken back", async ({ page, daemon }) => {
  // A time in the year 1 means that there is none. The panel must show a dash for it, and leave
  // the binding out of the row, rather than print the date.
  const never = "0001-01-01T00:00:00Z";
  await daemon.play("weixin", { state: "stopped", account: { bound_at: never }, last_msg_at: never });
  await page.goto(SETTINGS);
  await expect(row(page)).toContainText("阿澄的微信");
  await expect(row(page)).not.toContainText("绑定");
  await open(page);
  await expect(dialog(page)).toContainText(/账号\s*阿澄的微信\s*绑定\s*—\s*最近一条\s*—/);
  await press(page, "解绑");
  // The question is a dialog of its own and is looked up by its name, which tells it from the
  // contact's dialog.
  await page.getByRole("dialog", { name: "解绑微信" }).getByRole("button", { name: "解绑" }).click();
  await expect(dialog(page)).toHaveCount(0);
  await expect(row(page)).toContainText("没绑");
});

test("a login that has lapsed wants a new scan", async ({ page, daemon }) => {
  await daemon.play("weixin", { state: "expired" });
  await page.goto(SETTINGS);
  await expect(row(page)).toContainText("登录过期了");
  // Opening a lapsed contact leads straight to the code, where a stopped one still shows its
  // account.
  await open(page);
  await expect(dialog(page)).toContainText("用微信扫一下");
});

test("the last message has an age", async ({ page }) => {
  await withModules(page, "connections/bot/dialog");
  await page.goto("/");
  const ages = await page.evaluate(() => {
    const now = Date.parse("2026-03-07T09:05:00+08:00");
    // -30 lies half a minute ahead, as when two clocks differ, and still counts as just now. 61
    // seconds make one full minute, 3600 one hour, and a whole day gives the date: 09:05 less
    // 86,400 seconds is 09:05 on 6 March. That text needs a browser in the +08:00 zone.
    return [-30, 59, 61, 3600, 86_400].map((seconds) =>
      modules.wxAgo(new Date(now - seconds * 1000).toISOString(), now),
    );
  });
  expect(ages).toEqual(["刚刚", "刚刚", "1 分钟前", "1 小时前", "2026-03-06 09:05"]);
});

test("a contact that is bound isn't cut off because an answer failed", async ({ page, daemon }) => {
  await daemon.play("weixin");
  await page.goto(SETTINGS);
  await expect(row(page)).toContainText("已连上");
  // Set only after the row has loaded. Earlier, the row's own reading would use up the single
  // failure, and the dialog would never meet it.
  await daemon.overrule({ path: "/api/weixin", status: 500, body: { error: "正忙" }, times: 1 });
  await open(page);
  await expect(dialog(page)).toContainText("正忙");
  await press(page, "重试");
  await expect(dialog(page)).toContainText("最近一条");
  // No login may have been asked for, neither begun nor read: an answer that failed doesn't mean
  // that the contact is unbound.
  expect(await daemon.requests("/api/weixin/login")).toEqual([]);
});
