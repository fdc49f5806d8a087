// What the owner changes about an app: whether it runs, how much it may use, what it is told to do, its picture, and
// whether it stays.

import type { Page } from "@playwright/test";
import { expect, follow, phone, test, unfold } from "./panel";

/**
 * Only the part behind the # differs between two apps, so a second call in one test stays in the
 * document that is already loaded. Where a test needs everything read afresh, it calls
 * page.reload() as well.
 */
const open = async (page: Page, name: string) => {
  await page.goto(`/#/app/${name}`);
  await unfold(page);
};
/**
 * A string matches any accessible name that contains it, so "停止" would also find a longer label.
 * Tests pass an anchored pattern such as /^停止$/ where only the whole name counts.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
/**
 * Several toasts can be in the page at once. The last in document order is the one checked, so an
 * earlier message doesn't make the locator ambiguous.
 */
const toast = (page: Page) => page.locator(".toast").last();
const dialog = (page: Page) => page.locator(".ui-modal");
/**
 * Drops the reads and keeps the order of arrival. Comparing the result with toEqual therefore
 * checks which writes were made, how many, and in what sequence.
 */
const written = (requests: readonly { method: string; path: string }[]) =>
  requests.filter(({ method }) => method !== "GET").map(({ method, path }) => `${method} ${path}`);

test("stopping an app ends its own run at once, and nothing else", async ({ page, daemon }) => {
  await open(page, "morning-brief");
  // A second app is set running behind the page's back, so that the end of the test can tell
  // stopping one app from stopping everything.
  await page.request.post("/api/apps/pills/run");
  await expect(page.getByRole("region", { name: "运行中" })).toBeVisible();
  await button(page, "停止").click();
  await expect(toast(page)).toHaveText("⏹ 应用 晨间简报 已停止 · 以后不自动运行");
  await expect(page.locator(".app-name")).toContainText("⏹ 已停止");
  await expect(page.locator(".run-card").first()).toContainText("⏹ 手动停止");
  await expect(page.getByRole("region", { name: "运行中" })).toHaveCount(0);
  // The pause must come before the stop. The wildcard takes in the paths below the app, so the
  // exact list also rules out any further write to it.
  expect(written(await daemon.requests("/api/apps/morning-brief*"))).toEqual([
    "POST /api/apps/morning-brief/pause",
    "POST /api/apps/morning-brief/stop",
  ]);
  // The general stop is never called, and the run of pills, begun above, must still show on its
  // own page.
  expect(await daemon.requests("/api/stop")).toHaveLength(0);
  await open(page, "pills");
  await expect(page.getByRole("region", { name: "运行中" })).toBeVisible();
});

// Both layouts meet the same refusal but word it differently: the desktop puts a half-width colon
// before the reason, the phone a full-width one. The first value names the describe block, which
// keeps the test titles apart.
for (const [layout, options, says] of [
  ["desktop", {}, "停止失败: 磁盘只读"],
  ["phone", phone, "停止失败：磁盘只读"],
] as const) {
  test.describe(layout, () => {
    test.use(options);

    test("a run that can't be ended is told, and can still be stopped", async ({ page, daemon }) => {
      // Only the stop is made to fail, and only once. The pause before it goes through, which
      // leaves the app paused with its run still going, and the second click finds a stop that
      // works.
      const stop = {
        path: "/api/apps/morning-brief/stop",
        status: 500,
        body: { error: "磁盘只读" },
        times: 1,
      };
      await daemon.overrule(stop);
      await open(page, "morning-brief");
      await button(page, "停止").click();
      // $& puts the matched text back, so "停止失败: 磁盘只读" becomes "停止失败: 以后不自动运行了，但这一次没停下来：磁盘只读". The
      // colon that belongs to the layout stays as it was.
      const reason = says.replace(/磁盘只读/, "以后不自动运行了，但这一次没停下来：$&");
      await expect(toast(page)).toHaveText(reason);
      // In this half-done state both buttons have to be there: 运行 because the app is paused, 停止
      // because its run goes on.
      await expect(button(page, "▶ 运行")).toBeVisible();
      await button(page, "停止").click();
      await expect(toast(page)).toContainText("已停止 · 以后不自动运行");
      await expect(button(page, /^停止$/)).toHaveCount(0);
      await expect(page.getByText("● 已激活")).toHaveCount(0);
    });

    test("a refused pause is reported, and the app goes on", async ({ page, daemon }) => {
      await daemon.overrule({ path: "/api/apps/pills/pause", status: 500, body: { error: "磁盘只读" } });
      await open(page, "pills");
      await button(page, "停止").click();
      await expect(toast(page)).toHaveText(says);
      await expect(button(page, "停止")).toBeVisible();
      // The stop waits for the pause to be accepted. If it were sent regardless, the run would be
      // ended although the owner was told that stopping had failed.
      expect(await daemon.requests("/api/apps/pills/stop")).toHaveLength(0);
    });
  });
}

test.describe("on the phone", () => {
  test.use(phone);

  test("an app can be stopped while its page is still being read", async ({ page, daemon }) => {
    await open(page, "pills");
    // The first visit has to show the app before it is left, because the second one gets no answer
    // to its reading and can only build on what is already known.
    await expect(button(page, "停止")).toBeVisible();
    await follow(page, "#/me");
    // The hang is set after the page has been left, so it catches the reading made on return. The
    // path has no wildcard, so the stop isn't held up by it.
    await daemon.overrule({ path: "/api/apps/pills", hang: true });
    await follow(page, "#/app/pills");
    await button(page, "停止").click();
    // The click is over before its requests are, as the pause goes first, so the count is polled
    // instead of read once.
    await expect.poll(() => daemon.requests("/api/apps/pills/stop")).toHaveLength(1);
  });
});

test("starting an app says what it has missed", async ({ page, daemon }) => {
  const resume = "/api/apps/trails/resume";
  const drawer = page.locator("#drawer");
  // Each row gives the daemon's reply, the toast, and whether the log drawer opens. Nothing queued
  // opens no drawer; 2 queued opens it. In the middle row 3 are queued but there is also an error,
  // and the error is what gets told.
  for (const [reply, says, log] of [
    [{ replay_queued: 0 }, "▶ 应用已启动 · 所有订阅已追平", false],
    [{ replay_queued: 3, replay_error: "湖打不开" }, "应用已启动，但积压回放失败: 湖打不开", true],
    [{ replay_queued: 2 }, "▶ 应用已启动 · 2 条落后订阅已入队", true],
  ] as const) {
    await daemon.overrule({ path: resume, body: reply });
    await open(page, "trails");
    // The new document drops the toast and drawer of the round before, which could otherwise
    // satisfy or spoil the checks of this one.
    await page.reload();
    await button(page, "▶ 运行").click();
    await expect(toast(page)).toHaveText(says);
    await expect(drawer).toHaveCount(log ? 1 : 0);
  }
  await expect(drawer).toContainText("启动回放 · 实时监控");
});

test("the daily limit is a plain number of millions, and shows how much is left", async ({
  page,
  daemon,
}) => {
  const budget = page.locator(".app-budget");
  const field = dialog(page).getByRole("textbox");
  // Reads the limits out of the request bodies in the order they were sent, so the test sees the
  // exact numbers and not the page's rounded "200K".
  const limits = async () =>
    (await daemon.requests("/api/apps/promises/token-budget")).map(
      ({ body }) => (body as { daily_token_limit: number }).daily_token_limit,
    );
  await open(page, "promises");
  await page.request.post("/api/apps/promises/run");
  // The run begun above must have time to use up the limit of 3,000 before the page is read again.
  await daemon.wait(30_000);
  await page.reload();
  await expect(budget).toContainText("/ 上限 3,000 tok（100%） 已用尽，今天不再调用");
  await expect(page.locator(".app-name")).toContainText("⏸ 今日额度用尽");
  await budget.getByRole("button").click();
  // One entry has a unit, one a full-width comma, one an exponent without digits. Each must stay
  // in the field so that it can be corrected.
  for (const refused of ["20万", "0，5", "5e"]) {
    await field.fill(refused);
    await page.keyboard.press("Enter");
    await expect(toast(page)).toContainText("请填普通数字");
    await expect(field).toHaveValue(refused);
  }
  // The refusals are made in the page itself: none of the three entries may have reached the
  // daemon.
  expect(await limits()).toEqual([]);
  // The entry counts millions: 0.2 × 1,000,000 is sent as 200000 and shown as 200K.
  await field.fill("0.2");
  await page.keyboard.press("Enter");
  await expect(toast(page)).toHaveText("已设：承诺本 每日上限 200K tok");
  // Each round first finds the entry of the round before in the field. 0.004 becomes 4,000, and 0
  // isn't a limit of nothing but takes the limit away.
  for (const [shown, entry, says, shows] of [
    ["0.2", "0.004", "已设：承诺本 每日上限 4,000 tok", "上限 4,000 tok（100%）"],
    ["0.004", "0", "已取消 承诺本 的每日上限", "上限 不限"],
  ] as const) {
    await budget.getByRole("button").click();
    await expect(field).toHaveValue(shown);
    await field.fill(entry);
    await page.keyboard.press("Enter");
    await expect(toast(page)).toHaveText(says);
    await expect(budget).toContainText(shows);
  }
  expect(await limits()).toEqual([200_000, 4_000, 0]);
  // Left alone, it stays as another device has set it.
  await page.request.post("/api/apps/promises/token-budget", { data: { daily_token_limit: 300_000 } });
  await budget.getByRole("button").click();
  // The page still holds the cancelled limit, hence the empty field. Pressing Enter without typing
  // must not write that old state over the 300,000 set meanwhile; the toast shows the newer
  // figure.
  await expect(field).toHaveValue("");
  await page.keyboard.press("Enter");
  await expect(toast(page)).toHaveText("已设：承诺本 每日上限 300K tok");
  await expect(budget).toContainText("上限 300K");
});

test("a prompt says that it is saved only as long as that is true", async ({ page, daemon }) => {
  const prompts = "/api/apps/pills/prompts";
  const drawer = page.locator("#drawer");
  const editor = drawer.getByRole("textbox", { name: "组织 prompt" });
  const edit = () => button(page, /组织 prompt/).click();
  await open(page, "pills");
  await edit();
  await editor.fill("一种药一页");
  // The failure is used up by the first save. The same button then works a second time without the
  // text being typed again.
  await daemon.overrule({ path: prompts, status: 500, body: { error: "文件被占用" }, times: 1 });
  await button(page, "💾 保存").click();
  await expect(drawer).toContainText("「妈妈的药盒」的组织 prompt 保存失败: 文件被占用");
  await expect(editor).toHaveValue("一种药一页");
  await button(page, "💾 保存").click();
  await expect(drawer).toContainText("✓ 已保存 · 下次运行生效");
  // The failed save was recorded too, so the last request is the one that counts.
  expect((await daemon.requests(prompts)).at(-1)!.body).toEqual({
    flow: "日常整理",
    stage: "organize",
    prompt: "一种药一页",
  });

  // The cursor goes to the end first, so that the new words are added to the saved text. Any
  // change has to take the saved mark away at once.
  await editor.press("End");
  await page.keyboard.type("，写清几点吃");
  await expect(drawer).not.toContainText("已保存");
  // A click beside the drawer tries to close it. With unsaved words in it that leads to a
  // question, and only 不要了 lets them go.
  await page.mouse.click(300, 400);
  await button(page, "不要了").click();
  await expect(drawer).toHaveCount(0);
  await edit();
  // The drawer comes back with the text last saved, without the words that were given up.
  await expect(editor).toHaveValue("一种药一页");
});

test("a prompt opens as it is by now", async ({ page, daemon }) => {
  await open(page, "pills");
  // The first reading has to be over before the prompt is changed and the failure is set.
  // Otherwise the page might already know the new text, or use up the single failure while
  // loading.
  await expect(button(page, /组织 prompt/)).toBeVisible();
  const data = { flow: "日常整理", stage: "organize", prompt: "一种药一页" };
  await page.request.post("/api/apps/pills/prompts", { data });
  await daemon.overrule({ path: "/api/apps/pills", status: 500, body: { error: "磁盘忙" }, times: 1 });
  await button(page, /组织 prompt/).click();
  await expect(page.locator("#drawer")).toContainText("磁盘忙");
  // Saving stays barred while the current text is unknown, since the page only has the older one
  // and would write it over the newer.
  await expect(button(page, "💾 保存")).toBeDisabled();
  await button(page, "重试").click();
  await expect(page.locator("#drawer").getByRole("textbox")).toHaveValue("一种药一页");
  await expect(button(page, "💾 保存")).toBeEnabled();
});

test("words that couldn't be saved come back in their own prompt, and in no other", async ({
  page,
  daemon,
}) => {
  const drawer = page.locator("#drawer");
  const editor = drawer.getByRole("textbox");
  // The answer to the save is held back until release(), which gives the test time to close the
  // drawer before the failure arrives.
  await daemon.overrule({
    path: "/api/apps/pills/prompts",
    held: true,
    status: 500,
    body: { error: "盘满" },
  });
  await open(page, "pills");
  await button(page, /组织 prompt/).click();
  await editor.fill("一种药一页");
  await button(page, "💾 保存").click();
  await drawer.getByRole("button", { name: "关闭" }).click();
  await expect(drawer).toHaveCount(0);
  await daemon.release();
  await expect(toast(page)).toHaveText("「妈妈的药盒」的组织 prompt 保存失败: 盘满");
  // The same stage of another app comes first, then another stage of the same app, and only then
  // the prompt the words belong to. Words kept by app alone or by stage alone would turn up in one
  // of the first two.
  for (const [app, prompt, says] of [
    ["ledger", /组织 prompt/, /^按事归页/],
    ["pills", /蒸馏 prompt/, /^先看是谁/],
    ["pills", /组织 prompt/, "一种药一页"],
  ] as const) {
    // The last two rows are the same app, so opening it again would not change the address. The
    // detour makes sure that its page is left in between.
    await page.goto("/#/changelog");
    await open(page, app);
    await button(page, prompt).click();
    await expect(editor).toHaveValue(says);
  }
});

test("deleting an app says what goes with it, and asks", async ({ page, daemon }) => {
  await daemon.overrule({
    path: "/api/apps/trails/uninstall-plan",
    body: {
      display_name: "周末路况",
      delete_items: ["应用文件", "9 次运行的记录"],
      delete_collectors: ["roads"],
      keep_collectors: ["weather"],
      market_entry_kept: true,
    },
  });
  await open(page, "trails");
  const ask = () => button(page, "删除应用").click();
  await ask();
  await expect(dialog(page)).toContainText("删除「周末路况」？");
  // What goes, what stays and what happens to the market entry must all be named, not just the
  // deletions.
  for (const words of ["9 次运行的记录", "roads", "weather", "广场版本不会自动下架"])
    await expect(dialog(page)).toContainText(words);
  await button(page, "取消").click();
  // A deletion would go to exactly this path, so the empty list shows that cancelling sent
  // nothing.
  expect(written(await daemon.requests("/api/apps/trails"))).toEqual([]);

  // Only DELETE is refused, and only once, so the page can still read the app and the second
  // attempt succeeds.
  await daemon.overrule({
    path: "/api/apps/trails",
    method: "DELETE",
    status: 409,
    body: { error: "正在运行" },
    times: 1,
  });
  await ask();
  await button(page, "确认删除应用").click();
  await expect(toast(page)).toHaveText("删除失败: 正在运行");
  // After a refusal the owner stays on the page of the app, which still exists.
  await expect(page).toHaveURL(/#\/app\/trails$/);

  await ask();
  await button(page, "确认删除应用").click();
  await expect(toast(page)).toHaveText("应用已完整删除");
  await expect(page).toHaveURL(/#\/apps$/);
  // The daemon is asked directly, because the page going to the list doesn't prove that the app is
  // gone.
  expect((await page.request.get("/api/apps/trails")).status()).toBe(404);
});

test("a picture that takes its time draws over no other page", async ({ page, daemon }) => {
  const picture = page.locator(".app-logo-prev");
  await open(page, "pills");
  await button(page, "AI 生成").click();
  await expect(button(page, "生成中…")).toBeDisabled();
  await expect(page.locator("#app-logo-tip")).toContainText("AI 正在画，约半分钟");

  await open(page, "ledger");
  // The busy state belongs to the app whose picture is being drawn, so the button of another app
  // stays usable.
  await expect(button(page, "AI 生成")).toBeEnabled();
  // The picture is finished while ledger is on show. The toast may appear there, but the image
  // must not.
  await daemon.wait(9000);
  await expect(toast(page)).toHaveText("Logo 已生成，不满意可以再点一次");
  await expect(page.locator(".app-name > h1")).toHaveText("家庭账本");
  await expect(picture.locator("img")).toHaveCount(0);

  await open(page, "pills");
  await expect(picture.locator("img")).toHaveCount(1);
  await button(page, "恢复默认").click();
  await expect(toast(page)).toHaveText("已恢复默认图标");
  // Without a picture the app shows the first character of its name, here 妈 from 妈妈的药盒.
  await expect(picture).toHaveText("妈");
});

test("a drawing is uploaded as it is, and what is no picture is refused", async ({ page, daemon }) => {
  const upload = async (name: string, mimeType: string, text: string) => {
    // The wait for the chooser starts before the click and is awaited after it. The other way
    // round, the event could pass before anyone listened.
    const chooser = page.waitForEvent("filechooser");
    await button(page, "上传图片").click();
    await (await chooser).setFiles({ name, mimeType, buffer: Buffer.from(text) });
  };
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"/>`;
  await open(page, "pills");
  // Name and type both claim a PNG, so only a look at the content can find that it isn't one.
  await upload("a.png", "image/png", "no picture");
  await expect(toast(page)).toHaveText("上传失败: 读不了这张图");
  await upload("a.svg", "image/svg+xml", svg);
  await expect(toast(page)).toHaveText("Logo 已更换");
  // The drawing must arrive as the same text that was chosen, not redrawn as pixels.
  expect(
    (await daemon.requests("/api/apps/pills/logo")).find(({ method }) => method === "POST")?.body,
  ).toEqual({
    svg,
  });
});

test("the menu holds the rest, and closes with whatever is chosen", async ({ page }) => {
  const menu = page.locator("#app-more-menu");
  await open(page, "ledger");
  await expect(menu).toBeHidden();
  await button(page, "⋯ 更多").click();
  // Given a list, toHaveText checks the number and order of the items as well as their words, so a
  // new menu item has to be added here.
  await expect(menu.getByRole("menuitem")).toHaveText([
    "✎ 编辑",
    "设为首页",
    "Token 上限 · 200K",
    "📜 应用日志",
  ]);
  await button(page, "⋯ 更多").click();
  await expect(menu).toBeHidden();
  await button(page, "⋯ 更多").click();
  await menu.getByRole("menuitem", { name: "编辑" }).click();
  await expect(toast(page)).toHaveText("此操作请跟 Agent 对话完成");
  await expect(menu).toBeHidden();
});

test.describe("phone", () => {
  test.use(phone);

  test("an app is stopped, started and deleted from its page", async ({ page, daemon, errors }) => {
    // This visit puts an entry into the history, which is where the step back at the end has to
    // land.
    await page.goto("/#/changelog");
    await open(page, "pills");
    await button(page, "停止").click();
    await expect(toast(page)).toHaveText("「妈妈的药盒」已停止 · 以后不自动运行");
    // It wasn't doing anything just then.
    expect(errors.splice(0)).toEqual([expect.stringContaining("409")]);
    await button(page, "▶ 运行").click();
    await expect(toast(page)).toHaveText("「妈妈的药盒」已恢复 · 以后按计划自动运行");
    await expect(button(page, "停止")).toBeVisible();

    await button(page, "卸载应用").click();
    const question = page.getByRole("dialog", { name: "删除「妈妈的药盒」？" });
    await expect(question).toContainText("120 次运行的记录和日志");
    // Nothing is deleted before the browser has followed the question out of its history.
    await daemon.overrule({ path: "/api/apps/pills", method: "DELETE", held: true });
    await question.getByRole("button", { name: "确认删除" }).click();
    await page.waitForFunction(() => !history.state?.layers);
    await daemon.release();
    await expect(page).toHaveURL(/#\/apps$/);
    await expect(toast(page)).toHaveText("应用已删除");
    // A step back leads past what is gone.
    await page.goBack();
    await expect(page).toHaveURL(/#\/changelog$/);
    // The path has no wildcard, so the earlier pause and resume, which lie below it, don't appear.
    // What remains is a single deletion.
    expect(written(await daemon.requests("/api/apps/pills"))).toEqual(["DELETE /api/apps/pills"]);
  });
});

for (const [layout, options, says] of [
  ["desktop", {}, "⏹ 应用 妈妈的药盒 已停止 · 以后不自动运行"],
  ["phone", phone, "「妈妈的药盒」已停止 · 以后不自动运行"],
] as const)
  test.describe(layout, () => {
    test.use(options);

    test("what was done is told as done, also when its answer is lost", async ({ page, daemon }) => {
      // The request takes effect and then its answer is cut off. An empty argument means the app
      // itself, which is deleted; the others are steps posted below it.
      const lose = (what: string) =>
        daemon.overrule({
          path: `/api/apps/pills${what}`,
          method: what ? "POST" : "DELETE",
          after: true,
          cut: true,
        });
      await open(page, "pills");
      await page.request.post("/api/apps/pills/run");
      await lose("/pause");
      await lose("/stop");
      await button(page, "停止").click();
      await expect(toast(page)).toHaveText(says);
      // The stop really happened, although the page never got the answer to it.
      const { running } = await (await page.request.get("/api/apps/pills")).json();
      expect(running).toBe(false);
      await lose("/resume");
      await button(page, "▶ 运行").click();
      // The answer that would tell how much was missed is lost, so the desktop gives the same
      // plain sentence as the phone.
      await expect(toast(page)).toHaveText("「妈妈的药盒」已恢复 · 以后按计划自动运行");
      await lose("");
      // The two layouts label this button differently, and their closing messages differ too,
      // hence the patterns with alternatives.
      await button(page, /^(删除应用|卸载应用)/).click();
      await button(page, /^确认删除/).click();
      await expect(page).toHaveURL(/#\/apps$/);
      await expect(page.getByText(/应用已(完整)?删除/)).toBeVisible();
    });
  });

test("a limit that wasn't taken names its app, and is there again as what isn't saved yet", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({
    path: "/api/apps/morning-brief/token-budget",
    status: 500,
    body: { error: "磁盘满了" },
  });
  await page.goto("/#/apps");
  const limit = page.locator("[data-app=morning-brief]").getByRole("button", { name: "上限" });
  await limit.click();
  await expect(page.getByRole("dialog")).toBeVisible();
  // Before anything has failed, the dialog must not claim unsaved input, or the same words at the
  // end would prove nothing.
  await expect(page.getByRole("dialog")).not.toContainText("还没保存");
  await page.getByRole("dialog").getByRole("textbox").fill("3");
  await page.keyboard.press("Enter");
  await expect(page.getByText("「晨间简报」的上限没存上：磁盘满了")).toBeVisible();
  await limit.click();
  // The refused 3 is offered again instead of the limit in force, and marked so that nobody takes
  // it for saved.
  await expect(page.getByRole("dialog").getByRole("textbox")).toHaveValue("3");
  await expect(page.getByRole("dialog")).toContainText("还没保存");
});

test("what fails after its owner has left the app is told with the name that people read", async ({
  page,
  daemon,
}) => {
  const path = "/api/apps/morning-brief/pause";
  await daemon.overrule({ path, held: true, status: 409, body: { error: "正在升级" } });
  await page.goto("/#/app/morning-brief");
  await page.locator("#app-actions").getByRole("button", { name: "停止" }).click();
  // The owner may leave only once the pause is on its way; leaving earlier could mean that it was
  // never sent.
  await expect.poll(() => daemon.requests(path)).not.toHaveLength(0);
  await follow(page, "#/changelog");
  // The page has to be gone before the answer is released, so that the failure is told from
  // elsewhere. There it needs the app's name: 晨间简报, not morning-brief.
  await expect(page.locator("#app-actions")).toHaveCount(0);
  await daemon.release();
  await expect(page.getByText("晨间简报 · 停止失败: 正在升级", { exact: true })).toBeVisible();
});
