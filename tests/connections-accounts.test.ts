// The accounts that the Vozud is connected to: connecting one in every way there is, what the list says about each, and
// taking one back.

import type { Locator, Page } from "@playwright/test";
import { insideAndroidApp } from "./host-shells";
import { withModules } from "./modules";
import { expect, follow, phone, test } from "./panel";

/**
 * Only the type is taken here, so the panel's module isn't loaded into the test process. The name
 * has a value in the browser alone, inside page.evaluate, and only in tests that called
 * withModules for this path first.
 */
declare const modules: typeof import("../web/connections/accounts/state");

const ADD = "/api/connectors/add";

const dialog = (page: Page) => page.getByRole("dialog");
const rows = (page: Page) => page.locator("#cx-connected > *");
/**
 * hasText finds a part of the text anywhere in the row, so one name can match several rows: "在线日历"
 * matches both calendar accounts. Clicks and text assertions need exactly one match, and fail
 * otherwise.
 */
const row = (page: Page, name: string) => rows(page).filter({ hasText: name });
const available = (page: Page, name: string) => page.locator("#cx-avail-body > *").filter({ hasText: name });
/**
 * Exact names keep "连接" from also hitting a button such as "同意并连接". The click fails if two buttons
 * in the place bear the name, so pass the dialog or a row when the page has several.
 */
const press = (place: Page | Locator, name: string) =>
  place.getByRole("button", { name, exact: true }).click();
const toast = (page: Page, text: string) => expect(page.locator("#toasts")).toContainText(text);

/**
 * Waits for a connected row, so that no test presses anything before the list is there. With an
 * empty or failing list it would time out; tests of those go to the page themselves.
 */
async function open(page: Page, mobile = false): Promise<void> {
  await page.goto(mobile ? "/#/mcollectors/connectors" : "/#/collectors/connectors");
  await expect(rows(page).first()).toBeVisible();
}

/** Presses a button that opens a page of the provider, and returns that page. */
async function provider(page: Page, button: Locator): Promise<Page> {
  // The wait for the new page starts before the click. Begun afterwards, it could miss a page that
  // opens at once.
  const [opened] = await Promise.all([page.context().waitForEvent("page"), button.click()]);
  await opened.getByRole("heading", { name: "授权" }).waitFor();
  return opened;
}

// The test is registered once for each layout. The empty object leaves the default settings as
// they are, and the key "phone" is also what picks the phone's route in open().
for (const [name, layout] of Object.entries({ desktop: {}, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("an account is connected on the provider's page", async ({ page, daemon }) => {
      await open(page, name === "phone");
      const opened = await provider(page, available(page, "滴答清单").getByRole("button"));
      // A page from elsewhere gets no hold of the panel.
      expect(await opened.evaluate(() => window.opener)).toBeNull();
      await expect(dialog(page)).toContainText("等待授权");
      await press(opened, "允许");
      // This passing state is checked before daemon.wait, because afterwards the dialog closes by
      // itself.
      await expect(dialog(page)).toContainText("已授权 · 正在连接");
      await daemon.wait(5000);
      await toast(page, "滴答清单 已连接");
      await expect(dialog(page)).toHaveCount(0);
      await expect(row(page, "滴答清单")).toContainText("查看详情");
      // The account has moved from one list to the other. That doesn't hold for every connector:
      // mail and the calendar are still offered while they have a row.
      await expect(available(page, "滴答清单")).toHaveCount(0);
    });
  });
}

test("whoever is turned away learns why, and can try again", async ({ page }) => {
  await open(page);
  const opened = await provider(page, available(page, "滴答清单").getByRole("button"));
  await press(opened, "拒绝");
  await expect(dialog(page)).toContainText("授权未完成");
  await expect(dialog(page)).toContainText("你在授权页上点了拒绝");
  // Going through provider() again proves that the retry opens another page; without one, the wait
  // for it would time out.
  await provider(page, dialog(page).getByRole("button", { name: "重试" }));
  await expect(dialog(page)).toContainText("等待授权");
  await press(dialog(page), "取消");
  // Cancelling ends the waiting, not the connection: its row stays and can be authorised later.
  await expect(row(page, "滴答清单")).toContainText("待授权");
});

test("a provider with two pages leads on to the second", async ({ page, daemon }) => {
  // Set before the page loads, so the row offers "重新授权" from the first reading on.
  await daemon.play("connector", { id: "feishu", status: "needs_auth" });
  await open(page);
  const first = await provider(page, row(page, "飞书").getByRole("button", { name: "重新授权" }));
  await expect(dialog(page)).toContainText("第 1 步 · 在浏览器里创建应用");
  await press(first, "创建");
  await expect(dialog(page)).toContainText("第 2 步 · 确认授权");
  // The second page is offered as a link in the dialog. The pattern ends in $, so nothing may
  // follow the id in the address.
  await expect(dialog(page).getByRole("link", { name: "打开授权页" })).toHaveAttribute(
    "href",
    /\/provider\/feishu$/,
  );
});

test("the first connection is counted at once, and so is what it collects", async ({ page, daemon }) => {
  await daemon.play("blank");
  // open() can't be used here, since it waits for a connected row.
  await page.goto("/#/collectors/connectors");
  await press(available(page, "邮箱"), "添加");
  await dialog(page).getByLabel("邮箱地址").fill("acheng@mail.example");
  await dialog(page).getByLabel("授权码").fill("hunter2");
  await press(dialog(page), "连接");
  // The three figures stand in separate elements, hence the \s* between them. No reload comes
  // before this, so the panel itself must bring the counts up to date after connecting.
  await expect(page.locator(".page-head")).toContainText(/采集\s*1\s*连接器\s*1\s*1 个连接/);
});

test("a second account isn't connected because the first one is", async ({ page, daemon }) => {
  await open(page);
  const opened = await provider(page, available(page, "在线日历").getByRole("button"));
  const reads = async () => (await daemon.requests("/api/connectors")).length;
  const before = await reads();
  // At least two more readings must follow: with 3 before, it waits for 5. By then the panel has
  // seen the list with the older calendar account in it, and the dialog must still be waiting for
  // the new one.
  await expect.poll(reads).toBeGreaterThan(before + 1);
  await expect(dialog(page)).toContainText("等待授权");
  await press(opened, "允许");
  await daemon.wait(5000);
  await expect(dialog(page)).toHaveCount(0);
  await expect(row(page, "在线日历")).toHaveCount(2);
  // Exactly one row may show its details, or the assertion fails for having two matches. That row
  // must be the new account's and not the older "在线日历 · 家里".
  await expect(row(page, "查看详情")).not.toContainText("在线日历 · 家里");
});

test("a code is scanned; its fields fill themselves", async ({ page, daemon }) => {
  await open(page);
  await press(available(page, "企业微信"), "添加");
  await expect(dialog(page).getByRole("img")).toHaveAttribute("src", /^\/api\/qr\.svg\?text=http/);
  await expect(dialog(page)).toContainText("用企业微信扫一扫");
  // Nothing is pressed in the panel after the scan; the dialog has to notice by itself that the
  // state has changed.
  await daemon.play("scan", { id: "wecom" });
  await expect(dialog(page)).toContainText("已授权 · 正在连接");
  await daemon.wait(5000);
  await toast(page, "企业微信 已连接");

  await press(available(page, "网盘"), "添加");
  // This connector shows a code to compare, and its page opens only at the press of a button, not
  // together with the dialog.
  await expect(dialog(page)).toContainText("验证码：KQ7-4MX");
  await expect(dialog(page).getByRole("button", { name: "打开授权页" })).toBeVisible();
});

test("a token is nowhere but in its field, and then gone", async ({ page, daemon }) => {
  const token = "wrong-hunter2";
  // outerHTML holds attributes but not what is typed into a field, so the token may stand in its
  // input without being found here. It would be found if it were written into a value attribute,
  // the address, either storage or the history's state.
  const everywhere = () =>
    page.evaluate(
      () =>
        document.documentElement.outerHTML +
        location.href +
        JSON.stringify([{ ...localStorage }, { ...sessionStorage }, history.state]),
    );
  await open(page);
  await press(available(page, "邮箱"), "添加");
  await expect(dialog(page)).toContainText("再加一个账号 · 邮箱");
  const connect = dialog(page).getByRole("button", { name: "连接", exact: true });
  const code = dialog(page).getByLabel("授权码");
  await dialog(page).getByLabel("邮箱地址").fill("acheng@mail.example");
  // Blanks alone count as no code, so the form can't be sent with them.
  await code.fill("   ");
  await expect(connect).toBeDisabled();
  await code.fill(token);
  // The field is masked by a style, so the test reads the computed style to tell hidden from
  // shown.
  await expect(code).toHaveCSS("-webkit-text-security", "disc");
  await press(dialog(page), "显示");
  await expect(code).toHaveCSS("-webkit-text-security", "none");
  await code.press("Enter");
  await expect(dialog(page)).toContainText("对方说这个码不对，再核对一下");
  // A refused code stays in the field to be corrected, yet must not have got anywhere else on the
  // way.
  await expect(code).toHaveValue(token);
  expect(await everywhere()).not.toContain(token);

  await code.fill("hunter3");
  // The second click of the pair must send nothing. The list of requests below would otherwise
  // have three entries instead of two.
  await connect.dblclick();
  await toast(page, "已连接");
  await expect(code).toHaveCount(0);
  expect(await everywhere()).not.toContain("hunter3");
  const sent = await daemon.requests(ADD);
  // Compares the number and order of the requests as well as their content: first the refused
  // code, then the accepted one. update is false because an account is added, not renewed.
  expect(sent.map(({ body }) => body)).toEqual(
    [token, "hunter3"].map((code) => ({
      id: "mail",
      fields: { address: "acheng@mail.example", code },
      update: false,
    })),
  );
});

test("after a refusal the next letter goes into the code, with the reason in sight", async ({ page }) => {
  // A window this low may not have room for the whole form, so the reason could end up out of
  // sight when the focus moves to the code. At least 90 percent of it has to be visible.
  await page.setViewportSize({ width: 1280, height: 360 });
  await open(page);
  await press(available(page, "邮箱"), "添加");
  await dialog(page).getByLabel("邮箱地址").fill("a@b.example");
  const code = dialog(page).getByLabel("授权码");
  await code.fill("wrong");
  await press(dialog(page), "连接");
  await expect(code).toBeFocused();
  await expect(dialog(page).getByText("对方说这个码不对，再核对一下")).toBeInViewport({ ratio: 0.9 });
  // What was refused isn't saved.
  await page.keyboard.press("Escape");
  await press(page, "接着写");
  await expect(code).toHaveValue("wrong");
});

test("whoever closes the form doesn't wait for its answer, and hears how it ended", async ({
  page,
  daemon,
}) => {
  await open(page);
  const fill = async (code: string) => {
    await press(available(page, "邮箱"), "添加");
    await dialog(page).getByLabel("邮箱地址").fill("a@b.example");
    await dialog(page).getByLabel("授权码").fill(code);
    await press(dialog(page), "连接");
  };
  // times: 1 spends the held failure on the first request, so the second form gets the daemon's
  // usual answer.
  await daemon.overrule({ path: ADD, held: true, status: 502, body: { error: "对方没应答" }, times: 1 });
  await fill("1");
  await expect(dialog(page).getByLabel("授权码")).toBeDisabled();
  // "取消" drops the form without asking, unlike the ways of leaving in the next test. That is why
  // fill() can open a new one right away.
  await press(dialog(page), "取消");
  await fill("2");
  // The second request succeeds while the first is still held. Only then is the first released,
  // and its failure must be told although its form is long gone.
  await toast(page, "已连接");
  await daemon.release();
  await toast(page, "邮箱 没连上：对方没应答");
});

test("an address and a code outlive a slip", async ({ page }) => {
  await open(page);
  await press(available(page, "邮箱"), "添加");
  await dialog(page).getByLabel("邮箱地址").fill("a@b.example");
  // Each way of leaving is a function, so that it runs in its turn: a click in the corner of the
  // window, a step back, the close button and Escape. All four must bring up the question that
  // offers "接着写", which leaves the form open for the next.
  const slips = [
    () => page.mouse.click(5, 5),
    () => page.goBack(),
    () => press(dialog(page), "关闭"),
    () => page.keyboard.press("Escape"),
  ];
  for (const slip of slips) {
    await slip();
    await press(page, "接着写");
    await expect(dialog(page).getByLabel("邮箱地址")).toHaveValue("a@b.example");
  }
  // It outlives its page, so another one puts nothing at risk.
  await follow(page, "#/changelog");
  // Being in the document is enough for the heading, because the dialog still lies over the new
  // page.
  await expect(page.getByRole("heading", { name: "更新日志" })).toBeAttached();
  await expect(dialog(page)).toHaveCount(1);
  await expect(dialog(page).getByLabel("邮箱地址")).toHaveValue("a@b.example");
  // Cancelling is meant, not a slip, so the filled-in address goes without a question.
  await press(dialog(page), "取消");
  await expect(dialog(page)).toHaveCount(0);
});

test("an answer doesn't take away the form that is being filled in", async ({ page, daemon }) => {
  await open(page);
  // Neither status nor body is given: the answer is only delayed, and the row that appears after
  // the release shows that the connection was made.
  await daemon.overrule({ path: ADD, held: true, times: 1 });
  await press(available(page, "企业微信"), "添加");
  await press(available(page, "邮箱"), "添加");
  const address = dialog(page).getByLabel("邮箱地址");
  await address.fill("acheng@");
  await daemon.release();
  // Shows that the late answer has reached the panel. Without this wait the address would be
  // checked before anything could have disturbed it.
  await expect(row(page, "企业微信")).toBeVisible();
  await expect(address).toHaveValue("acheng@");
});

test("an answer that comes late opens nothing over another page, and says where to go on", async ({
  page,
  daemon,
}) => {
  await open(page);
  await daemon.overrule({ path: ADD, held: true, times: 1 });
  await press(available(page, "企业微信"), "添加");
  // The request must have arrived before the page is left; otherwise there might be no answer to
  // come late.
  await expect.poll(() => daemon.requests(ADD)).toHaveLength(1);
  await page.goto("/#/changelog");
  await daemon.release();
  await toast(page, "企业微信 还等你授权");
  // Checked after the toast, when the late answer has been dealt with. Before it, the absence of a
  // dialog would prove nothing.
  await expect(dialog(page)).toHaveCount(0);
  await press(page, "去看看");
  await expect(row(page, "企业微信")).toContainText("待授权");
});

test("only pages of the web are opened", async ({ page, daemon }) => {
  await open(page);
  const url = "javascript:globalThis.ran=1";
  await daemon.overrule({ path: ADD, body: { authorize_url: url, connection: { id: "todo" } } });
  await press(available(page, "滴答清单"), "添加");
  await expect(dialog(page)).toContainText("等待授权");
  // The dialog waits as usual but offers no link, since the address isn't one of http or https.
  await expect(dialog(page).getByRole("link")).toHaveCount(0);
  await press(dialog(page), "取消");

  // The same address comes a second way, as the link of a capability. If pressing "去授权" ran it in
  // this page, `ran` would appear on the global object.
  const capabilities = [{ id: "x", name: "群消息", available: false, reason: "没开放", link: url }];
  await daemon.play("connector", { id: "docs", capabilities });
  // The closed dialog first takes its step back in the history.
  await page.waitForFunction(() => !history.state?.layers);
  await page.reload();
  await press(rows(page).first(), "腾讯文档");
  await press(rows(page).first(), "去授权");
  expect(await page.evaluate(() => "ran" in globalThis)).toBe(false);
});

test("in the Android app, signing in fills in the token", async ({ page, daemon }) => {
  const app = await insideAndroidApp(page);
  await daemon.play("connector", { id: "meeting", status: "connected" });
  await open(page);
  // The row is taken by its position, so the test relies on this connector being the fourth. Its
  // name is a button that unfolds the row, where "更新凭据" can then be pressed.
  await press(rows(page).nth(3), "腾讯会议");
  await press(rows(page).nth(3), "更新凭据");
  const signIn = () => press(dialog(page), "登录后自动获取");
  await signIn();
  await expect.poll(() => app.calls.filter(([name]) => name === "captureToken")).toHaveLength(1);
  // Plays the app's part by calling the page's global function. `more` is spread last, so a result
  // can also carry another connector's id.
  const result = (more: object) =>
    app.callPage("__qzCaptureResult", { id: "meeting", field: "token", ...more });
  // A result for another connector must change nothing: the dialog goes on waiting.
  await result({ id: "mail", value: "no" });
  await expect(dialog(page)).toContainText("登录后会自动填好并连接");
  await press(dialog(page), "取消");
  // Nobody waits for this value after the cancelling. The list of requests below has "t0ken"
  // alone, so neither this one nor "no" was sent.
  await result({ value: "too late" });
  await signIn();
  await result({ error: "没登录成" });
  await expect(dialog(page)).toContainText("没登录成");
  await signIn();
  await result({ value: "t0ken" });
  await toast(page, "腾讯会议 已连接");
  // The token was sent without a press on "连接". update is true because the connection exists and
  // only its credential is new.
  expect((await daemon.requests(ADD)).map(({ body }) => body)).toEqual([
    { id: "meeting", fields: { token: "t0ken" }, update: true },
  ]);

  // Pages open outside the app, in the provider's own app where there is one.
  const pages = { authorize_url: "https://todo.example", authorize_app_url: "todo://allow" };
  await daemon.overrule({ path: ADD, body: { ...pages, connection: { id: "todo" } } });
  await press(available(page, "滴答清单"), "添加");
  await expect.poll(() => app.calls).toContainEqual(["openUrl", "todo://allow"]);
});

test("WeChat is connected only after its agreement", async ({ page, daemon }) => {
  await open(page);
  await press(page, "书房的电脑");
  const wechat = page.locator("#cx-root .cx-item").filter({ hasText: "微信" });
  // WeChat starts out connected, so it is taken back first: once in the row and once more in the
  // dialog that asks.
  await press(wechat, "断开");
  await press(dialog(page), "断开");
  await toast(page, "已断开 微信");

  const connect = () => wechat.getByRole("button", { name: "连接" }).click();
  // Locators are looked up anew at each use, so these three serve both the first dialog and the
  // one opened after the refusal.
  const agree = dialog(page).getByRole("button", { name: "同意并连接" });
  const box = dialog(page).getByRole("checkbox");
  const text = dialog(page).getByRole("region");
  await connect();
  // Ticking and unticking must not rebuild the text. A region made anew would start at 0 instead
  // of 100, and the reader would lose the place.
  await text.evaluate((region) => region.scrollTo(0, 100));
  await box.check();
  await box.uncheck();
  await expect(agree).toBeDisabled();
  expect(await text.evaluate((region) => region.scrollTop)).toBe(100);
  await press(dialog(page), "拒绝");
  await toast(page, "未连接微信");

  await connect();
  const consent = { path: "/api/connectors/wechat/consent", method: "POST" };
  await daemon.overrule({ ...consent, status: 500, body: { error: "磁盘满了" }, times: 1 });
  await box.check();
  await agree.click();
  await expect(dialog(page)).toContainText("磁盘满了");
  // The box isn't ticked again after the failure, so the dialog must have kept the consent for the
  // second try.
  await agree.click();
  await toast(page, "微信 已连接");
});

test("a connection that can't be taken back says so", async ({ page, daemon }) => {
  await open(page);
  await press(row(page, "飞书"), "断开");
  // Without a sentence of the daemon's the panel says what has failed.
  const cases: [refusal: object, says: string][] = [
    [{ body: { error: "它正忙" } }, "它正忙"],
    [{ body: {} }, "飞书 没断开：HTTP 500"],
  ];
  for (const [refusal, says] of cases) {
    // A case replaces the body only, while the status stays 500. That is where the "HTTP 500" of
    // the second sentence comes from.
    await daemon.overrule({ path: "/api/connectors/feishu", status: 500, ...refusal, times: 1 });
    await press(dialog(page), "断开");
    // The toast of the case before may still be there, so the newest is read, and its whole text
    // must match.
    await expect(page.locator(".toast-error").last()).toHaveText(says);
  }
  // Both failures are used up, so this press gets through. The dialog has stayed open since the
  // first refusal.
  await press(dialog(page), "断开");
  await toast(page, "已断开 飞书");
  await expect(row(page, "飞书")).toHaveCount(0);
});

test("each connection says how it is, and offers what comes next", async ({ page, daemon }) => {
  const connected = { status: "connected" };
  // The pill is the text right behind the name, so an empty one means that the name stands alone.
  // A read_need takes the place of the general "上次没读成", and a status without a case of its own,
  // such as "asleep", is offered like something not yet connected.
  const cases: [news: object, pill: string, button: string][] = [
    [connected, "已连接", "断开"],
    [{ ...connected, read_state: "ready" }, "已读到 0 条", "断开"],
    [{ ...connected, read_state: "reading" }, "正在读", "断开"],
    [{ ...connected, read_state: "need" }, "上次没读成", "断开"],
    [{ ...connected, read_state: "need", read_need: "等你解锁" }, "等你解锁", "断开"],
    [{ status: "pending" }, "待授权", "重新授权"],
    [{ status: "connecting" }, "连接中", "重新授权"],
    [{ status: "needs_auth" }, "授权过期", "重新授权"],
    [{ status: "error" }, "连接出错", "重试"],
    [{ status: "asleep" }, "", "添加"],
  ];
  // Spread before the news, so that no case inherits from the one before: "等你解锁" would otherwise
  // still be set when "pending" is played.
  const cleared = { read_state: "", read_count: 0, read_need: "" };
  await withModules(page, "connections/accounts/state");
  await open(page);
  const first = rows(page).first();
  for (const [news, pill, button] of cases) {
    await daemon.play("connector", { id: "docs", ...cleared, ...news });
    // Has the panel read the list now, without a reload between the cases.
    await page.evaluate(() => modules.cxLoad());
    await expect(first.getByRole("button", { name: button })).toBeVisible();
    await expect(first.locator(".nm")).toHaveText(`腾讯文档${pill}`);
  }
});

test("what went wrong is tried again from the row", async ({ page, daemon }) => {
  await open(page);
  const refresh = "/api/connectors/meeting/refresh";
  // The error comes in the body of the answer. It must be told in the daemon's words, and the row
  // must keep its "重试" for the second press.
  await daemon.overrule({ path: refresh, body: { error: "还是没有应答" }, times: 1 });
  await press(row(page, "腾讯会议"), "重试");
  await toast(page, "还是没有应答");
  await press(row(page, "腾讯会议"), "重试");
  await toast(page, "腾讯会议 已恢复");
  await expect(row(page, "腾讯会议")).toContainText("正在读");
});

test("an older collector goes on through the connection, which leads to it wherever the list stood", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/collectors");
  const overview = await (await page.request.get("/api/overview")).json();
  // Forty more cards make the list long enough to be scrolled, while the real collectors are kept
  // in front of them.
  const more = Array.from({ length: 40 }, (_, i) => ({ id: `more-${i}` }));
  const collectors = [...overview.collectors, ...more];
  await daemon.overrule({ path: "/api/overview", body: { ...overview, collectors } });
  await page.reload();
  // Leaves the list at its end. Coming back through the connection must show the right card whole,
  // wherever the list was before.
  await page.locator(".collector-card").last().scrollIntoViewIfNeeded();
  await page.getByRole("link", { name: "连接器" }).click();
  await press(row(page, "邮箱 · 工作"), "邮箱 · 工作");
  await press(row(page, "邮箱 · 工作"), "换成连接器采集");
  await toast(page, "已换成连接器采集");
  const user = row(page, "邮箱 · 工作")
    .locator("p", { hasText: "在用" })
    .getByRole("button", { name: "邮箱" });
  await user.click();
  await expect(page.locator(".cx-flash")).toBeInViewport({ ratio: 1 });
});

test("in English a connector is found by the words that stand there", async ({ page }) => {
  // The language belongs to the query, so it has to stand before the #; behind it, it would be
  // part of the route.
  await page.goto("/?lang=en#/collectors/connectors");
  await page.locator("#cx-q").fill("ticktick");
  const found = page.locator("#cx-avail-body > *");
  await expect(found).toHaveCount(1);
  await expect(found).toContainText("To-dos, events and habits");
});

test("searching goes on undisturbed while the list changes", async ({ page, daemon }) => {
  await withModules(page, "connections/accounts/state");
  await open(page);
  const found = page.locator("#cx-avail-body > *");
  const field = page.getByPlaceholder("搜索");
  // Blanks count: "清单 " finds nothing, although "滴答清单" is on offer.
  for (const [text, count] of [
    ["习惯打卡", 1],
    ["清单待办", 1],
    ["清单 ", 0],
    ["更没有的", 0],
  ] as const) {
    await field.fill(text);
    if (count) await expect(found).toHaveCount(count);
    else await expect(found).toHaveText("没有匹配的连接器");
  }
  await field.fill("清单");
  // Puts the caret between the two characters. If the new list replaced the field or moved the
  // caret to its end, the next character would give "清单的" instead of "清的单".
  await field.press("ArrowLeft");
  await daemon.play("connector", { id: "docs", status: "error" });
  await page.evaluate(() => modules.cxLoad());
  await expect(rows(page).first()).toContainText("连接出错");
  await field.pressSequentially("的");
  await expect(field).toHaveValue("清的单");
});

test("without an answer the tab says why, and asks anew", async ({ page, daemon }) => {
  // Without `times` the failure lasts until daemon.clear(), however often the panel asks.
  await daemon.overrule({ path: "/api/connectors", status: 500, body: { error: "正在启动" } });
  await page.goto("/#/collectors/connectors");
  await expect(page.getByText("正在启动")).toBeVisible();
  await daemon.clear();
  await daemon.play("catalogue", { stale: true, connectors: [] });
  await page.reload();
  await expect(page.getByText("目录载入失败")).toBeVisible();
  // The second half has no reload: the press alone must fetch the catalogue anew and fill the
  // list.
  await press(page.locator("#cx-avail-body"), "重试");
  await expect(available(page, "滴答清单")).toBeVisible();
});
