// Who else can see an app, and what friends share of theirs.

import type { Page } from "@playwright/test";
import { insideAndroidApp } from "./host-shells";
import { takeFocus } from "./organizations-page";
import { desktop, expect, follow, phone, readIsOver, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Look, Walk } from "./walk-page";

/**
 * This is a declaration for the type checker and creates nothing. The object exists in the page
 * once prepareWalk has run, and is used there inside page.evaluate.
 */
declare const __walk: Walk;

const BRIEF = "/#/app/morning-brief";
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
/**
 * A section is found by its heading because the dialog's parts share button names and row classes.
 */
const block = (page: Page, name: string) =>
  page.locator(".section", { has: page.getByRole("heading", { name }) });
const row = (page: Page, name: string) => page.locator("#fs-list .list-row", { hasText: name });

async function openDialog(page: Page, address = BRIEF): Promise<void> {
  await page.goto(address);
  await press(page, "📤 分享");
}

// The third entry is the text that opens the sharing dialog in that layout. Inside this loop it
// hides the constant of the same name further down, which is an API path.
for (const [layout, options, open] of [
  ["desktop", {}, "📤 分享"],
  ["phone", phone, "分享给好友"],
] as const)
  test.describe(layout, () => {
    test.use(options);

    test("a friend is let in, and out again while nobody can get here", async ({ page, daemon }) => {
      await page.goto(BRIEF);
      await page.getByText(open, { exact: true }).click();
      await expect(row(page, "林晚")).toContainText("已分享 · 访问 4 次");
      // Another friend may have the same name.
      await expect(row(page, "陈屿")).toContainText("chenyu00");
      await row(page, "陈屿").getByRole("button", { name: "分享" }).click();
      await expect(row(page, "陈屿")).toContainText("已分享 · 尚未访问");

      await daemon.play("tunnel", { state: "error" });
      // "已分享" stands there until they go on.
      await row(page, "陈屿").getByRole("button", { name: "撤销" }).click();
      await expect(row(page, "陈屿")).toContainText("未分享");
      // Without the tunnel a share can still be taken back, but none can be given, since the
      // friend couldn't get here.
      await expect(row(page, "陈屿").getByRole("button", { name: "分享" })).toBeDisabled();
      await page.getByRole("link", { name: "「我的 · 远程访问」" }).click();
      await expect(page.locator("#fs-list")).toHaveCount(0);
      await expect(page).toHaveURL(/#\/me$/);
    });

    test("what others can open by now is shown so, also in a dialog that was opened before", async ({
      page,
      daemon,
    }) => {
      const link = block(page, "公开分享");
      const begin = page.getByText(open, { exact: true });
      await page.goto(BRIEF);
      await begin.click();
      // Just the POSTs are held. The reads still get through, so the dialog opened a second time
      // shows the state from before either change.
      for (const path of ["/api/friendshare/public/morning-brief", "/api/friendshare/grant"])
        await daemon.overrule({ path, method: "POST", held: true });
      await press(page, "开启公开分享");
      await row(page, "陈屿").getByRole("button", { name: "分享" }).click();
      await page.keyboard.press("Escape");
      await expect(row(page, "陈屿")).toHaveCount(0);
      await begin.click();
      await expect(link).toContainText("未开启");
      await expect(row(page, "陈屿")).toContainText("未分享");
      const sent = async () => (await daemon.requests("/api/friendshare/*")).map(({ method }) => method);
      // Both changes must have reached the daemon before the answers are let go. Counting the
      // POSTs leaves out the reads, which match the same pattern.
      await expect.poll(async () => (await sent()).filter((method) => method === "POST")).toHaveLength(2);
      await daemon.release();
      // The answers belong to a dialog that has been closed, yet the one open now has to show what
      // they brought about.
      await expect(link).toContainText("✅ 已开启 · 任何人");
      await expect(row(page, "陈屿")).toContainText("已分享 · 尚未访问");

      // Nobody gets here without remote access, whatever is shared.
      await daemon.play("tunnel", { state: "error" });
      await page.keyboard.press("Escape");
      await begin.click();
      await expect(link).toContainText("对方无法访问共享应用");
      await expect(link).not.toContainText("任何人打开");
      // Closing must remain possible without remote access, because the share is still there and
      // would work again once the tunnel is back.
      await expect(link.getByRole("button", { name: "关闭公开分享" })).toBeEnabled();
    });
  });

test("a part of the dialog that can't be read can be asked for again", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/friendshare/app/*", status: 500, body: { error: "读不到名单" } });
  await openDialog(page);
  await expect(page.locator("#fs-list")).toContainText("读不到名单");
  // Clearing the overrule lets the daemon answer for itself, so 重试 has a list to fetch. The rest
  // of the dialog isn't opened anew.
  await daemon.clear();
  await press(page, "重试");
  await expect(row(page, "林晚")).toContainText("已分享");
});

test("a public link is opened, copied, and closed", async ({ page, context }) => {
  // The browser lets a page read the clipboard only with permission, and the test compares what
  // was copied with the address shown.
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await openDialog(page);
  const link = block(page, "公开分享");
  await link.getByRole("button", { name: "开启公开分享" }).click();
  await expect(page.getByText("已开启并复制链接")).toBeVisible();
  const address = await link.locator("code").innerText();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(address);

  await link.getByRole("button", { name: "关闭公开分享" }).click();
  // The confirmation has the same name as the button that opened it, so the second click is looked
  // for inside that dialog.
  await page.getByRole("dialog", { name: "关闭公开分享" }).getByRole("button", { name: "关闭" }).click();
  await expect(link).toContainText("未开启");
  // What was pressed is gone, and the focus stays near by.
  await expect(link.getByRole("button", { name: "开启公开分享" })).toBeFocused();
});

/**
 * Comments carry Unix time in whole seconds. A negative age gives a moment in the future.
 */
const seconds = (ago: number) => Math.floor(Date.now() / 1000) - ago;
const DAY = 86_400;

test("what was done about a link, a friend or a comment is told as done without its answer", async ({
  page,
  daemon,
}) => {
  // The daemon does what is asked and the answer is lost, once. A request that follows gets
  // through and can find out how things really stand.
  const lose = (path: string) => daemon.overrule({ path, method: "POST", after: true, cut: true, times: 1 });
  const link = "/api/friendshare/public/trails";
  await openDialog(page, "/#/app/trails");
  await lose(link);
  await press(page, "开启公开分享");
  // No clipboard permission is given in this test, so the message may say that the link was copied
  // or just that sharing is on.
  await expect(page.getByText(/^已开启(并复制链接|公开分享)/).first()).toBeVisible();
  await lose(`${link}/revoke`);
  await press(page, "关闭公开分享");
  await page.getByRole("dialog", { name: "关闭公开分享" }).getByRole("button", { name: "关闭" }).click();
  await expect(page.getByText("已关闭公开分享")).toBeVisible();
  await lose("/api/friendshare/grant");
  await row(page, "陈屿").getByRole("button", { name: "分享" }).click();
  await expect(row(page, "陈屿")).toContainText("已分享 · 尚未访问");
  // None of the steps may have left a message of failure. The texts are read at once, without
  // waiting, after the last step has shown its result.
  expect(await page.getByText(/没开启|没关闭|没分享|连接断了/).allTextContents()).toEqual([]);
});

test("an organization that was left has nothing of the owner's any more", async ({ page }) => {
  await page.goto("/#/changelog");
  const { organizations } = await (await page.request.get("/api/organizations")).json();
  // The organization is left through the API, behind the page's back, and found by name because
  // its id isn't known beforehand.
  for (const { organization } of organizations)
    if (organization.name === "云上读书会")
      await page.request.post(`/api/organizations/${organization.id}/leave`, { data: { request_id: "r1" } });
  await openDialog(page, "/#/app/reading");
  // Waiting for a row comes first: an empty block that is still loading would pass the next check
  // without proving anything.
  await expect(block(page, "发布到组织").locator(".list-row").first()).toBeVisible();
  await expect(block(page, "发布到组织")).not.toContainText("云上读书会");
});

test("comments say how old they are, and are deleted one by one", async ({ page, daemon }) => {
  const path = "/api/friendshare/public/agenda/comments";
  // The ages sit at the edges between units. Fifty seconds in the future still reads 刚刚, and 90
  // seconds are rounded down to one minute. One minute short of a day is 23 hours, and one minute
  // short of 30 days is 29 days. At 30 days the date takes over. The missing minute leaves time
  // for the test to run without crossing the edge.
  const ages = [-50, 90, 3600, DAY - 60, DAY, 30 * DAY - 60, 30 * DAY];
  const comments = ages.map((age, i) => ({
    id: `c${i}`,
    nickname: `访客${i}`,
    text: "好",
    ts: seconds(age),
  }));
  // The expected date is built in the time zone of the test run, without leading zeros. getMonth
  // counts from 0, hence the 1 added below.
  const date = new Date(seconds(30 * DAY) * 1000);
  await daemon.overrule({ path: `${path}/all`, body: { comments } });
  await openDialog(page, "/#/app/agenda");
  await press(page, "管理留言");
  const list = page.locator("#fs-cmt-list");
  await expect(list.locator(".list-row-value")).toHaveText([
    "刚刚",
    "1 分钟前",
    "1 小时前",
    "23 小时前",
    "1 天前",
    "29 天前",
    `${date.getMonth() + 1} 月 ${date.getDate()} 日`,
  ]);

  // Counting starts at 0, so this is the second comment, c1, and the request checked below must
  // name that one.
  await list.getByRole("button", { name: "删除" }).nth(1).click();
  // The list is read again after the deletion, so its new content has to be in place before the
  // yes.
  await daemon.overrule({ path: `${path}/all`, body: { comments: [] } });
  await page.getByRole("dialog", { name: "删除留言" }).getByRole("button", { name: "删除" }).click();
  await expect(list).toHaveText("还没有留言");
  // The pressed button vanished with its comment. The focus must land on something that still
  // exists, or the keyboard would have lost its place.
  await expect(page.getByRole("button", { name: "管理留言" })).toBeFocused();
  expect(await daemon.requests(`${path}/c1/delete`)).toHaveLength(1);
  await press(page, "管理留言");
  // The same button closes the list again, and then even the line saying that there are no
  // comments is gone.
  await expect(list).toBeEmpty();
});

test("an organization gets the app, its latest data, and loses it", async ({ page }) => {
  await openDialog(page, "/#/app/reading");
  const readers = page.locator("#fs-org-block .list-row", { hasText: "云上读书会" });
  // The row says briefly that the last update failed; the reason is kept in its title. A
  // successful update removes both.
  await expect(readers.getByText("上次自动更新失败")).toHaveAttribute("title", "组织节点 30 秒没有回应");
  await readers.getByRole("button", { name: "更新" }).click();
  await expect(readers.getByText("上次自动更新失败")).toHaveCount(0);
  await readers.getByRole("button", { name: "取消发布" }).click();
  await expect(readers).toContainText("未发布");
});

test("an organization that loses the app while an update is on its way doesn't have it afterwards", async ({
  page,
  daemon,
}) => {
  await openDialog(page, "/#/app/reading");
  const readers = page.locator("#fs-org-block .list-row", { hasText: "云上读书会" });
  // The update is the first POST and is held. With times set to 1, the withdrawal after it goes
  // straight through and overtakes it.
  await daemon.overrule({ path: "/api/organizations/*", method: "POST", held: true, times: 1 });
  await readers.getByRole("button", { name: "更新" }).click();
  await expect(page.getByText("正在打包并发布到组织…")).toBeVisible();
  await readers.getByRole("button", { name: "取消发布" }).click();
  // The wait is set up before the release, since the answer could otherwise pass before anyone
  // listens for it.
  const published = page.waitForResponse("**/apps/reading/publish");
  await daemon.release();
  await published;
  // The daemon is asked directly, because the row alone could look right while the late update had
  // published the app again. One organization that still has it is enough to fail.
  const isThere = async () => {
    const { organizations } = await (await page.request.get("/api/orgapps/reading")).json();
    return organizations.some((one: { name: string; published: boolean }) => one.published);
  };
  await expect.poll(isThere).toBe(false);
  await expect(readers).toContainText("未发布");
});

test("a late answer about one app doesn't show for another", async ({ page, daemon }) => {
  await openDialog(page);
  await expect(row(page, "林晚")).toContainText("已分享");
  await daemon.overrule({ path: "/api/friendshare/revoke", held: true });
  await row(page, "林晚").getByRole("button", { name: "撤销" }).click();
  await press(page, "关闭");
  // The move to the other app stays within the same loaded page. A reload would drop the held
  // answer and with it the case being tested.
  await follow(page, "#/app/agenda");
  await expect(page.getByRole("heading", { name: "日程管家" })).toBeVisible();
  await press(page, "📤 分享");
  await expect(row(page, "林晚")).toContainText("未分享");
  // This too is set up before the release. Without waiting for the answer to be read, the check
  // below could pass before it had any effect.
  const late = readIsOver(page, "/api/friendshare/revoke");
  await daemon.release();
  await late;
  const read = await daemon.requests("/api/friendshare/app/*");
  // There is one read for each dialog and no third. The late answer about morning-brief may not
  // make the list of agenda load again.
  expect(read.map(({ path }) => path.split("/").at(-1))).toEqual(["morning-brief", "agenda"]);
});

/**
 * This is the request that yields the address of a friend's app; the tests below overrule it to
 * hand out other addresses.
 */
const open = "/api/friendshare/open";
const theirs = (page: Page) => page.frameLocator('iframe[title="好友共享应用"]');

test("a friend's app opens from the list, as a guest", async ({ page, errors }) => {
  await page.goto("/#/apps");
  await page.getByRole("link", { name: "林晚的看展日程" }).click();
  await expect(page.getByRole("heading", { name: /林晚的看展日程 · 好友共享/ })).toBeVisible();
  await expect(theirs(page).getByText("旧海报展")).toBeVisible();
  await expect(page.getByRole("link", { name: "↗ 新窗口打开" })).toHaveAttribute("rel", /noopener/);
  const panel = page.url();
  // It may not lead the panel elsewhere.
  await theirs(page)
    .locator("body")
    .evaluate(() => {
      // The browser may throw when a frame tries to move the page above it. The error is swallowed
      // here because the proof is the message in the console and the unchanged address.
      try {
        top!.location.href = "about:blank";
      } catch {}
    });
  // Taking the entries out with splice leaves the list of errors empty again, so this expected one
  // doesn't remain in it.
  await expect
    .poll(() => errors.splice(0))
    .toEqual([expect.stringContaining("Unsafe attempt to initiate navigation")]);
  expect(page.url()).toBe(panel);
});

test("what is searched over a friend's app doesn't end in it", async ({ page }) => {
  await page.goto("/#/friendapp/linwan0000000000000000/agenda");
  await expect(theirs(page).getByText("旧海报展")).toBeVisible();
  await page.keyboard.press("Control+k");
  const search = page.getByRole("combobox", { name: "搜索" });
  await expect(search).toBeFocused();
  await page.keyboard.type("体检");
  // The friend's app grabs the focus in the middle of typing. The second half is sent to whatever
  // has the focus, so the whole word in the box shows that the search got it back.
  await theirs(page).locator("body").evaluate(takeFocus);
  await page.keyboard.type("报告");
  await expect(search).toHaveValue("体检报告");
});

test("only the friend's own page can say that it lets nobody in", async ({ page }) => {
  await page.goto("/#/friendapp/linwan0000000000000000/agenda");
  await expect(page.getByRole("heading", { name: /agenda · 好友共享/ })).toBeVisible();
  // The message has the right content, but it is sent by the panel's window and not by the frame.
  // The app must stay open, so the sender has to be checked and not just the type.
  await page.evaluate(() => window.postMessage({ type: "quazel-friendshare-forbidden" }, "*"));
  await expect(theirs(page).getByText("旧海报展")).toBeVisible();

  await page.goto("/#/friendapp/heyutong00000000000000/balcony");
  await expect(page.getByText("这个环境不允许内嵌好友的应用")).toBeVisible();
  await expect(page.locator("iframe")).toHaveCount(0);
});

// These are an empty answer, a script, an address without a scheme that names another host, and a
// bare path that would lead into the panel itself. A refusal must also leave no frame behind.
for (const url of ["", "javascript:alert(1)", "//elsewhere.test/app", "/apps/ledger/ui/"])
  test(`“${url}” isn't taken for a friend's address`, async ({ page, daemon }) => {
    await daemon.overrule({ path: open, body: { url } });
    await page.goto("/#/friendapp/linwan0000000000000000/agenda");
    await expect(page.getByText("拿不到访问地址（分享可能已被撤销）")).toBeVisible();
    await expect(page.locator("iframe")).toHaveCount(0);
  });

test("the panel's own pages aren't taken for a friend's", async ({ page, daemon }) => {
  // This one is complete and well formed, so its form gives no reason to refuse it. What rules it
  // out is that it has the panel's own origin.
  await daemon.overrule({ path: open, body: { url: `${daemon.url}/apps/ledger/ui/` } });
  await page.goto("/#/friendapp/linwan0000000000000000/agenda");
  await expect(page.getByText("拿不到访问地址（分享可能已被撤销）")).toBeVisible();
});

test.describe("phone", () => {
  test.use(phone);

  test("a friend's app opens in a window of its own", async ({ page, context, daemon }) => {
    await page.goto("/#/apps");
    // Listening starts before the click and is awaited after it, or the new window could open
    // unnoticed.
    const opened = context.waitForEvent("page");
    await page.getByRole("button", { name: "林晚的看展日程" }).click();
    const theirs = await opened;
    await expect(theirs.getByText("旧海报展")).toBeVisible();
    // Without an opener the friend's page has no handle on the panel's window and can't send it
    // elsewhere.
    expect(await theirs.evaluate(() => opener)).toBeNull();
    await expect(page).toHaveURL(/#\/apps$/);

    await daemon.overrule({ path: open, body: {} });
    await page.getByRole("button", { name: "林晚的看展日程" }).click();
    await expect(page.getByText("打不开：没拿到访问地址")).toBeVisible();
  });

  // The shell is imitated before the page loads, so the panel finds it from the start. It must
  // then choose the frame, and one page in the context proves that no window was opened.
  test("inside the Android app, which has no windows, it opens in the panel", async ({ page, context }) => {
    await insideAndroidApp(page);
    await page.goto("/#/apps");
    await page.getByRole("button", { name: "林晚的看展日程" }).click();
    await expect(theirs(page).getByText("旧海报展")).toBeVisible();
    expect(context.pages()).toHaveLength(1);
    await page.getByRole("button", { name: "返回" }).click();
    await expect(page).toHaveURL(/#\/apps$/);
  });
});

/**
 * These are source texts run in the page, where the functions live on window. Together with the
 * apps they name, the flags bring up different forms of the dialogs.
 */
const OPENS = [
  "openFriendShare('reading', true, false)",
  "openFriendShare('agenda', false, true)",
  "openFriendShare('ledger', false, false)",
  "shareApp('reading', true)",
  "unpublishApp('agenda')",
  "transferApp('agenda')",
  "acceptAppTransfer('ledger')",
  "setHomeApp('ledger', true)",
];
/**
 * The keys are options the daemon is started with, and the values are the inspections that make
 * sense for each. Hostile data is searched for scripts that run, Latin data for leftover Chinese
 * and for layout.
 */
const LOOKS: Record<string, Look[]> = {
  "--hostile": ["scriptThatRuns"],
  "--latin": ["chineseTexts", "whatSticksOut", "cutTexts", "smallTargets", "barriers"],
};

// Two layouts and two disguises make four groups. The index tells them apart: 0 is the desktop, 1
// the phone, which is narrowed to 360 pixels so that long texts have less room.
for (const [i, layout] of [desktop, { ...phone, viewport: { width: 360, height: 740 } }].entries())
  for (const [disguise, looks] of Object.entries(LOOKS))
    test.describe(`${i ? "phone" : "desktop"}, ${disguise}`, () => {
      // What is still fading in has less contrast.
      test.use({ ...layout, daemonOptions: [disguise], contextOptions: { reducedMotion: "reduce" } });

      test("every dialog about an app is safe, in English, and fits", async ({ page }) => {
        await prepareWalk(page);
        await page.goto(`/${disguise === "--latin" ? "?lang=en" : ""}#/changelog`);
        // The page below has walks of its own.
        await page.addStyleTag({ content: ".wrap { display: none !important }" });
        const dialog = page.locator("[aria-modal]");
        // The names of the inspections are handed over as an argument because the function runs in
        // the browser and can't see the test's variables. An empty result means that nothing was
        // found.
        const look = () => page.evaluate((wanted) => __walk.look(wanted), looks);
        for (const opens of OPENS) {
          // void discards what the call returns. Otherwise evaluate would wait for a returned
          // promise, which might not settle while the dialog is open.
          await page.evaluate(`void ${opens}`);
          await expect(dialog, opens).toBeVisible();
          // Looking while a part is still loading would inspect a spinner instead of the content
          // that replaces it.
          await expect(dialog.locator(".spin"), opens).toHaveCount(0);
          expect(await look(), opens).toEqual([]);
          await page.keyboard.press("Escape");
          // The dialog must be gone before the next one opens, since the locator would otherwise
          // match two.
          await expect(dialog, opens).toHaveCount(0);
        }
        await page.evaluate("void shareApp('reading', true)");
        // The loop never gets past the question. Saying yes here brings up the progress panel, and
        // waiting for its first line makes sure that there is something to inspect.
        await dialog.locator(".ok, .yes").click();
        await expect(page.locator("#share-prog-log .log-l").first()).toBeVisible();
        expect(await look()).toEqual([]);
      });
    });
