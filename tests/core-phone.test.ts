// The phone layout: which page an address opens, the way back, the frame with its marks and colours, sheets and
// questions, and the pictures with which pages open again.

import type { Page } from "@playwright/test";
import { mNavBackTarget, mNavNext } from "../web/core/back-stack";
import { insideAndroidApp } from "./host-shells";
import { withPages } from "./modules";
import { desktop, expect, follow, phone, test } from "./panel";

// Holds for the whole file; the group at the end sets the desktop in its place.
test.use(phone);

const title = (page: Page) => page.locator(".m-title");
const back = (page: Page) => page.getByRole("button", { name: "返回" });
/**
 * Reads the addresses that the tab remembers, the oldest first. They lie in sessionStorage and so
 * outlast a reload. If nothing has been stored yet the result is null, whatever the type says.
 */
const stack = (page: Page) => page.evaluate(() => JSON.parse(sessionStorage.getItem("qz.mnav")!));

test("with letters at 160 % neither a name at the top nor a sum is cut off", async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 640 });
  await page.goto("/#/chat/chenyu0000000000000000");
  // Enlarges the letters as a phone's setting would, through the custom properties that hold the
  // sizes. The values are set on the root element itself, where they win over the style sheet:
  // 10px becomes 16px.
  await page.evaluate(() => {
    const { style } = document.documentElement;
    const sizes = getComputedStyle(document.documentElement);
    for (const size of ["--t11", "--t12", "--t13", "--t14", "--t16", "--t22", "--title", "--large"]) {
      const larger = sizes.getPropertyValue(size).replace(/\d+(?=px)/g, (px) => String(Number(px) * 1.6));
      style.setProperty(size, larger);
    }
  });
  await expect(page.locator(".friend-title")).toContainText("陈屿");
  const [name, top] = await Promise.all(
    [".friend-title", ".m-top"].map((part) => page.locator(part).boundingBox()),
  );
  // The bar starts at the top edge, so the name fits if its box begins at 0 or below and ends
  // within the bar's height.
  expect(name!.y).toBeGreaterThanOrEqual(0);
  expect(name!.y + name!.height).toBeLessThanOrEqual(top!.height);

  await follow(page, "#/brivora-bill");
  await expect(page.locator("#bv-bill")).toContainText("¥20.00");
  // A scroll width equal to the window's 360 means that nothing sticks out at the side, the sum
  // included.
  expect(await page.locator("#m-screen").evaluate((screen) => screen.scrollWidth)).toBe(360);
});

test("every address opens a phone page, and one that has none opens the chat list", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/a2a/conversations/100%25", body: {} });
  await page.goto("/");
  const pages = {
    "#/": "聊天",
    "#/usage": "成本中心",
    "#/s/vozud:weekly": "周报怎么写得短一点",
    "#/s/c1": "聊天",
    "#/collectors": "连接 · 数据源",
    "#/agent": "分身会话",
    "#/app": "聊天",
    "#/friendapp/lin": "聊天",
    "#/contacts/new": "聊天",
    "#/tasks/detail": "任务汇总",
    "#/me/card?from=scan": "能力名片",
    "#/settings": "我的",
  };
  for (const [address, name] of Object.entries(pages)) {
    // Goes by way of the wiki each time. Several addresses in the table end at 聊天, and without a
    // different title in between the check would be content with the page before.
    await follow(page, "#/wiki");
    await expect(title(page)).toHaveText("知识库 Wiki");
    await follow(page, address);
    await expect(title(page), address).toHaveText(name);
  }
  // Not valid percent-encoding: the page opens with the segment as it stands.
  await page.goto("/#/chat/100%");
  await expect(back(page)).toBeVisible();
});

test("the stack of addresses after a step", () => {
  // Exactly as many as the stack may hold. The last row adds one more, so "#/0" has to go and the
  // length stays 60.
  const sixty = Array.from({ length: 60 }, (_, i) => `#/${i}`);
  // Each row holds a name, the stack before, the address opened, how it was reached, and the stack
  // after. In "so it may meet itself", b gives up its place, which leaves a on top; opening a then
  // adds nothing, and the result is a single entry.
  const steps: [string, string[], string, { backing?: boolean; replace?: boolean }, string[]][] = [
    ["a new address goes on top", ["a", "b"], "c", {}, ["a", "b", "c"]],
    ["a reload adds nothing", ["a", "b"], "b", {}, ["a", "b"]],
    ["the page before is a step back", ["a", "b", "c"], "b", {}, ["a", "b"]],
    ["a page further down is a new step", ["a", "b", "c"], "a", {}, ["a", "b", "c", "a"]],
    ["our own step back finds its target on top", ["a", "b"], "b", { backing: true }, ["a", "b"]],
    ["a replaced address gives up its place", ["a", "b"], "c", { replace: true }, ["a", "c"]],
    ["so it may meet itself", ["a", "b"], "a", { replace: true }, ["a"]],
    ["the first address can be replaced too", [], "a", { replace: true }, ["a"]],
    ["the oldest of more than 60 goes", sixty, "c", {}, [...sixty.slice(1), "c"]],
  ];
  for (const [name, before, to, { backing = false, replace = false }, after] of steps) {
    expect(mNavNext(before, to, backing, replace), name).toEqual(after);
  }
  // The target comes with the stack that remains after the step. From the later a in a, b, a the
  // way leads to b. Where nothing lies before the page, the parent is the target and the stack is
  // emptied.
  const ways: [string, string[], string, ReturnType<typeof mNavBackTarget>][] = [
    ["to the page before", ["a", "b", "c"], "c", { to: "b", stack: ["a", "b"] }],
    ["from the latest visit", ["a", "b", "a"], "a", { to: "b", stack: ["a", "b"] }],
    ["the first page has only its parent", ["a", "b"], "a", { to: "parent", stack: [] }],
    ["so has a page that the tab doesn't know", ["a"], "x", { to: "parent", stack: [] }],
  ];
  for (const [name, before, from, target] of ways) {
    expect(mNavBackTarget(before, from, "parent"), name).toEqual(target);
  }
});

test("back follows the way the owner came, the browser's own steps included", async ({ page }) => {
  await page.goto("/#/scenes");
  await page.getByRole("link", { name: "我的" }).tap();
  await expect(title(page)).toHaveText("我的");
  await follow(page, "#/brain");
  await follow(page, "#/portrait");
  await page.goBack();
  await expect(title(page)).toHaveText("分身的大脑");
  await page.reload();
  // The browser's step back took the portrait off the stack, and the reload added nothing, so the
  // page now open is the last entry.
  expect(await stack(page)).toEqual(["#/scenes", "#/me", "#/brain"]);
  await back(page).tap();
  await expect(title(page)).toHaveText("我的");
  expect(await stack(page)).toEqual(["#/scenes", "#/me"]);
});

test("a page opened by a link leads back to its parent, never to itself", async ({ page }) => {
  await page.goto("/#/brain");
  await back(page).tap();
  await expect(title(page)).toHaveText("我的");
  // The parent has taken the place of the page that was left. If "#/brain" were still below it,
  // going back again would return there.
  expect(await stack(page)).toEqual(["#/me"]);
});

test("while the owner's computer is offline nothing is asked, pages can be left, and the open one comes by itself", async ({
  page,
  daemon,
}) => {
  await withPages(page, "core-phone");
  await page.goto("/#/me");
  await expect(title(page)).toHaveText("我的");
  const screen = page.locator("#m-screen");
  const banner = page.locator("#tunnel-offline-banner");
  await daemon.offline(true);
  // This visit is how the panel finds out that the computer is gone. The requests are counted only
  // once the banner stands, because before that the page has every reason to ask.
  await follow(page, "#/score");
  await expect(banner).toHaveCount(1);
  await back(page).tap();
  await expect(title(page)).toHaveText("我的");
  const before = await daemon.requests("/api/*");
  await follow(page, "#/score");
  await expect(screen).toContainText("你的电脑当前离线");
  // The list grows at its end, so cutting off the earlier length leaves what was asked since.
  // Asking after the daemon's health is allowed: that's how its return can be noticed.
  const since = (await daemon.requests("/api/*")).slice(before.length).map(({ path }) => path);
  expect(since.filter((path) => path !== "/api/health")).toEqual([]);
  await daemon.offline(false);
  // Nothing is tapped or opened after the return, so the page has to ask again by itself.
  await expect(screen).toHaveText(/^蒸馏度/);
  await expect(banner).toHaveCount(0);
});

test("the computer is found again although a question for it never got an answer", async ({
  page,
  daemon,
}) => {
  await page.addInitScript(() => {
    // Makes every time limit 20 times shorter, so 10 seconds take half a second and the test
    // needn't wait in full for the lost question. The original is kept first because the
    // replacement calls it.
    const timeout = AbortSignal.timeout.bind(AbortSignal);
    AbortSignal.timeout = (ms) => timeout(ms / 20);
  });
  await page.goto("/#/me");
  await expect(title(page)).toHaveText("我的");
  const banner = page.locator("#tunnel-offline-banner");
  await daemon.offline(true);
  await follow(page, "#/wiki");
  await expect(banner).toHaveCount(1);
  // Set before the computer returns, so that the first health question after that is the one left
  // without an answer. The banner can go only if that question is given up and another one
  // follows.
  await daemon.overrule({ path: "/api/health", hang: true, times: 1 });
  await daemon.offline(false);
  await expect(banner).toHaveCount(0);
});

test("the tabs show where the owner is and what waits", async ({ page, daemon }) => {
  const unread = page.locator("#m-chat-tab-badge");
  const lit = page.locator(".m-tab[aria-current]");
  await daemon.overrule({ path: "/api/a2a/unread", body: { total: 100 } });
  await page.goto("/#/wiki");
  await expect(unread).toHaveText("99+");
  await expect(lit).toHaveText(/Wiki/);
  // From here on reading the count fails. Opening another page asks again, and the number on the
  // tab must neither vanish nor become 0.
  await daemon.overrule({ path: "/api/a2a/unread", status: 500 });
  await page.getByRole("link", { name: "场景" }).tap();
  await expect(lit).toHaveText("场景");
  await expect(unread, "a failed read keeps the number").toHaveText("99+");
  await daemon.overrule({ path: "/api/a2a/unread", body: { total: 0 } });
  // A tap on the lit tab draws its page again.
  await page.getByRole("link", { name: "场景" }).tap();
  await expect(unread).toBeHidden();
});

test("what waits is counted while the owner stays on a page, with one question for each count", async ({
  page,
  daemon,
}) => {
  // Sets what both questions will answer from now on: the first number belongs to the chat tab,
  // the second to the bell.
  const counts = async (total: number, unread_notice: number) => {
    await daemon.overrule({ path: "/api/a2a/unread", body: { total } });
    await daemon.overrule({ path: "/api/inbox", body: { unread_notice } });
  };
  // The clock is replaced before the page loads, so its timers start on the false time and run
  // only when the test moves it.
  await page.clock.install();
  await counts(1, 2);
  await page.goto("/#/wiki");
  await expect(page.locator("#m-chat-tab-badge")).toHaveText("1");
  await counts(3, 4);
  const asked = async () =>
    (await daemon.requests()).map(({ path }) => path).filter((path) => /unread|inbox/.test(path));
  // Taken before the clock moves, so the slice below holds just what the 15 seconds bring. Exactly
  // two entries are expected: a second question for the same count would fail.
  const before = await asked();
  await page.clock.runFor(15_000);
  await expect(page.locator("#m-chat-tab-badge")).toHaveText("3");
  // They leave together, and either may be first.
  await expect
    .poll(async () => (await asked()).slice(before.length).sort())
    .toEqual(["/api/a2a/unread", "/api/inbox"]);
  // The bell has heard of it as well, before its page asks.
  await daemon.overrule({ path: "/api/inbox", status: 500 });
  await page.getByRole("link", { name: "首页" }).tap();
  await expect(page.locator("#m-bell-dot")).toHaveText("4");
});

test("a page's colour reaches the top bar and the phone's status bar, and ends with the page", async ({
  page,
  daemon,
}) => {
  await withPages(page, "core-phone");
  await daemon.overrule({ path: "/api/inbox", body: { unread_notice: 2 } });
  const app = await insideAndroidApp(page);
  await page.goto("/");
  // Each row has the colour a page asks for, the one the app is told, and whether it counts as
  // light. Grey 150 is still dark and 151 is light, so the border lies between them. Half
  // transparent keeps its colour, while an opacity of 0.3 gives white. A colour by name, such as
  // black, ends as white as well.
  const colours: [string, string, boolean][] = [
    ["#2a6464", "#2a6464", false],
    ["#FFE", "#ffffee", true],
    ["rgb(150, 150, 150)", "#969696", false],
    ["rgb(151 151 151 / 0.5)", "#979797", true],
    ["rgba(0, 0, 0, 0.3)", "#ffffff", true],
    ["black", "#ffffff", true],
  ];
  for (const [colour, hex, light] of colours) {
    await follow(page, `#/tinted/${encodeURIComponent(colour)}`);
    await expect(title(page)).toHaveText(colour);
    // Only the last call counts, since opening a page may tell the app more than one colour on the
    // way.
    await expect.poll(() => app.calls.at(-1), colour).toEqual(["statusBar", hex, light]);
    const bar = page.locator(".m-top.m-top-tint");
    // Takes the hex digits apart in pairs: #2a6464 becomes rgb(42, 100, 100), the form in which
    // the browser reports it.
    await expect(bar).toHaveCSS("background-color", `rgb(${Buffer.from(hex.slice(1), "hex").join(", ")})`);
    await expect(page.locator(".m-top-dark"), colour).toHaveCount(light ? 0 : 1);
  }
  await follow(page, "#/me");
  // The next page sets no tint, so the bar and the app must both go back to white; otherwise the
  // colour would stay for every page that follows.
  await expect.poll(() => app.calls.at(-1)).toEqual(["statusBar", "#ffffff", true]);
  await expect(page.locator(".m-top-tint")).toHaveCount(0);
});

test("a question waits for its answer; a tap beside it means no", async ({ page }) => {
  await withPages(page, "core-phone");
  await page.goto("/#/asking");
  // The tags are part of the name that is looked for, so the question must show them as letters
  // and not turn them into markup.
  const question = page.getByRole("dialog", { name: "删除「<i>周报</i>」？" });
  const answers: [() => Promise<void>, string][] = [
    [() => question.getByRole("button", { name: "取消" }).tap(), "没删。"],
    [() => page.touchscreen.tap(10, 400), "没删。"],
    [() => page.keyboard.press("Escape"), "没删。"],
    [() => question.getByRole("button", { name: "删掉" }).tap(), "删了。"],
  ];
  let said = "";
  for (const [answer, text] of answers) {
    await page.locator("#delete").tap();
    await question.getByLabel("也删附件").check();
    // Ticking the box and tapping the heading are taps inside the question. It has to stay open
    // through both, or the answer after them would find nothing to tap.
    await question.getByRole("heading").tap();
    await answer();
    await expect(question).toBeHidden();
    // The page appends a sentence for every answer, so the expected text grows with each round:
    // after the second one it is "没删。没删。". An answer that counted twice, or not at all, would
    // show.
    said += text;
    await expect(page.locator("#m-screen")).toContainText(said);
  }
});

test("one sheet at a time; the loading times are read only while their sheet is open", async ({
  page,
  daemon,
}) => {
  await withPages(page, "core-phone");
  await page.clock.install();
  // The message contains tags to show that a log line is drawn as text. Its time is given in UTC
  // and expected eight hours later, in the local time of the browser that runs the test.
  await daemon.overrule({
    path: "/api/logs",
    body: [{ time: "2024-05-01T01:02:03Z", level: "info", msg: "<b>apps</b> 120ms" }],
  });
  await page.goto("/#/asking");
  await page.locator("#sheet").tap();
  await page.getByRole("button", { name: "诊断" }).tap();
  // The button stands in a sheet and opens another. One dialog means that the second has replaced
  // the first and doesn't lie on top of it.
  await expect(page.getByRole("dialog")).toHaveCount(1);
  const log = page.locator("#m-perf-log");
  await expect(log).toHaveText("09:02:03  <b>apps</b> 120ms", { useInnerText: true });
  await daemon.overrule({ path: "/api/logs", status: 500, body: { error: "日志没了" } });
  // Enough time for the open sheet to read again: it then shows the new error instead of the old
  // lines.
  await page.clock.runFor(1500);
  await expect(log).toHaveText("日志没了");
  await page.getByRole("button", { name: "关闭" }).tap();
  await expect(page.getByRole("dialog")).toHaveCount(0);
  // Counted once the sheet is gone. A timer that went on running would add requests during the
  // five seconds that follow.
  const asked = (await daemon.requests("/api/logs")).length;
  await page.clock.runFor(5000);
  expect(await daemon.requests("/api/logs")).toHaveLength(asked);
});

test("a copy button says how it went and gets its label back, also after two taps", async ({
  page,
  daemon,
  context,
}) => {
  await withPages(page, "core-phone");
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await page.clock.install();
  await page.goto("/#/asking");
  const copy = page.locator("#copy");
  await copy.tap();
  await expect(copy).toHaveText("已复制");
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe("名片");
  // The second tap comes while the button still says 已复制. Had it taken that for its label, the
  // button would never say 复制 again.
  await copy.tap();
  await page.clock.runFor(1300);
  await expect(copy).toHaveText("复制");

  await daemon.overrule({ path: "/api/system/clipboard", status: 500 });
  // Closes the remaining ways to the clipboard after the daemon's own has been made to fail. The
  // button may report a failure only when none of them works.
  await page.evaluate(() => {
    document.execCommand = () => false;
    navigator.clipboard.writeText = () => Promise.reject(new Error("denied"));
  });
  await copy.tap();
  await expect(copy).toHaveText("复制失败");
});

const snapshots = (page: Page) =>
  page.evaluate(() => {
    // Gives pairs of address and markup length, in the order in which they are stored; the tests
    // below compare that order. With nothing stored yet the list is empty.
    const stored: Record<string, { html: string }> = JSON.parse(localStorage.getItem("qz.mSnap.v1") ?? "{}");
    return Object.entries(stored).map(([address, { html }]) => [address, html.length]);
  });

test("a page opens with its last picture while its data is on the way", async ({ page, daemon }) => {
  await withPages(page, "core-phone");
  const screen = page.locator("#m-screen");
  await daemon.overrule({ path: "/api/scores", body: { total: 41 } });
  await page.goto("/#/score");
  await expect(screen).toHaveText("蒸馏度 41%");
  // From here on the data never arrive, so the 41 % after the reload can only come from the stored
  // picture.
  await daemon.overrule({ path: "/api/scores", hang: true });
  await page.reload();
  await expect(screen, "after a reload").toHaveText("蒸馏度 41%");
  // Another address is another page, which has no picture yet and leaves none.
  await follow(page, "#/score?of=lin");
  await expect(screen).toHaveText("载入中…");
  await follow(page, "#/me");
  await expect(title(page)).toHaveText("我的");
  // The address with a parameter was open too but never got beyond 载入中…, and that must not be kept
  // as a picture.
  expect((await snapshots(page)).map(([address]) => address)).toEqual(["#/score"]);
  await daemon.overrule({ path: "/api/scores", body: { total: 42 } });
  await follow(page, "#/score");
  // The picture bridges the wait and nothing more: as soon as the new data are there they take its
  // place.
  await expect(screen).toHaveText("蒸馏度 42%");
});

test("in a tunnel pages can still be read, a press hears at once that it came to nothing, and the rest comes after it", async ({
  page,
  context,
  errors,
}) => {
  const matter = page.getByRole("button", { name: "车险续保" });
  await page.goto("/#/matters");
  await expect(matter).toBeVisible();
  await follow(page, "#/cron");
  const run = page.getByRole("button", { name: "立即运行" }).first();
  await expect(run).toBeVisible();
  await context.setOffline(true);
  await run.click();
  await expect(page.locator("#toasts")).toContainText("定时任务没开始运行：连不上澄枢");
  // Starts to listen before the page is opened; the failed request could otherwise be over before
  // anybody waits for it.
  const unread = page.waitForEvent("requestfailed", (request) => request.url().endsWith("/matters/list"));
  await follow(page, "#/matters");
  await unread;
  // The check below would pass at once, before the page has dealt with the failure. The pause
  // gives a wrong error message time to push out the matter.
  await page.waitForTimeout(100);
  await expect(matter).toBeVisible();
  // This page hasn't been open before, so there is no picture to show and it has to name the
  // failure. Once the network is back it must fill by itself.
  await follow(page, "#/proposals");
  await expect(page.locator("#m-screen")).toContainText("连不上澄枢");
  await context.setOffline(false);
  await expect(page.locator("#m-screen")).toContainText("新版本装好了");
  // Takes the collected errors out of the list and accepts only those that the missing network
  // explains.
  for (const error of errors.splice(0)) expect(error).toContain("ERR_INTERNET_DISCONNECTED");
});

test("what was opened in a tunnel comes after it, though the browser never noticed that", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/matters");
  await expect(page.getByRole("button", { name: "车险续保" })).toBeVisible();
  await daemon.overrule({ path: "/api/*", held: true, cut: true });
  // Listens before the page opens and is awaited after it, so the clock moves only when the page
  // has really asked and its request is on the way.
  const asked = page.waitForRequest("**/api/config/velagent");
  await follow(page, "#/brain");
  await asked;
  // The browser itself is never set offline here, so it reports no return of the network. The page
  // has to find out by some other means that its request led nowhere.
  await page.clock.fastForward(5000);
  await daemon.clear();
  await expect(page.locator("#m-screen")).toContainText("运行模式");
});

test("only pages that ask for it leave a picture in the browser", async ({ page }) => {
  const asking = [
    ...["#/wiki", "#/wiki/internal/worldview.md", "#/matters", "#/matters/m2", "#/data", "#/data-matters"],
    ...["#/apps", "#/app/agenda", "#/mcollectors", "#/me/settings/usage", "#/portrait", "#/changelog"],
  ];
  // Visited first, so that a picture left by one of them would stand ahead of those that are
  // expected.
  const others = ["#/devices", "#/brain", "#/brivora-bill", "#/cron", "#/mskills", "#/proposals", "#/tasks"];
  await page.goto("/#/me");
  for (const address of [...others, ...asking]) {
    // Marks the screen that is open now. The check below looks for one without the mark, so it
    // can't be satisfied by the page before, and it waits until that screen has more than a
    // loading text.
    await page.locator("#m-screen").evaluate((screen) => screen.classList.add("before"));
    await follow(page, address);
    await expect(page.locator("#m-screen:not(.before)"), address).not.toHaveText(/^$|载入中/);
  }
  // One page more, so that the last address of the list has been left as well before the storage
  // is read.
  await follow(page, "#/scenes");
  await expect(title(page)).toHaveText("场景");
  expect((await snapshots(page)).map(([address]) => address)).toEqual(asking);
});

test("a failure is no picture, and neither is a page in the other language", async ({ page, daemon }) => {
  await withPages(page, "core-phone");
  const screen = page.locator("#m-screen");
  await daemon.overrule({ path: "/api/scores", body: { total: 41 } });
  await page.goto("/#/score");
  await expect(screen).toHaveText("蒸馏度 41%");
  await daemon.overrule({ path: "/api/scores", status: 500, body: { error: "忘了" } });
  await page.reload();
  await expect(screen).toHaveText("载入失败: 忘了");
  await daemon.overrule({ path: "/api/scores", hang: true });
  // The failure was the latest thing that the page showed. That 41 % comes back proves that it
  // didn't overwrite the picture.
  await page.reload();
  await expect(screen).toHaveText("蒸馏度 41%");
  // The data still hang, so the page could show the stored picture or the loading text. The
  // picture holds Chinese and must not appear in the English panel.
  await page.goto("/?lang=en#/score");
  await expect(screen).toHaveText("Loading…");
});

test("pictures keep within their limits, the latest first", async ({ page }) => {
  await withPages(page, "core-phone");
  await page.goto("/");
  // Opens a page whose paragraph is the whole markup and waits until it has exactly the wanted
  // length, so the next step can't come before the page is drawn.
  const open = async (address: string, length: number) => {
    await follow(page, address);
    await expect
      .poll(() => page.evaluate(() => document.querySelector("#m-screen > p")?.outerHTML.length))
      .toBe(length);
  };
  // One page more than the 12 that are kept. The first has to go, and numbers 2 to 13 remain in
  // the order in which they were opened.
  for (let i = 1; i <= 13; i++) await open(`#/score/20?${i}`, 20);
  await follow(page, "#/me");
  await expect(title(page)).toHaveText("我的");
  const addresses = (await snapshots(page)).map(([address]) => address);
  expect(addresses).toEqual(Array.from({ length: 12 }, (_, i) => `#/score/20?${i + 2}`));

  // One character above the limit for a single picture, so it isn't kept, while 400,000 still is.
  // Six of those make 2,400,000 characters and stay; the seventh would bring the sum to 2,800,000,
  // so the oldest goes. The small pictures from before have to make way too.
  await open("#/score/400001", 400_001);
  for (let i = 1; i <= 7; i++) await open(`#/score/400000?${i}`, 400_000);
  await follow(page, "#/me");
  await expect(title(page)).toHaveText("我的");
  expect(await snapshots(page)).toEqual([2, 3, 4, 5, 6, 7].map((i) => [`#/score/400000?${i}`, 400_000]));
});

test.describe("on the desktop", () => {
  test.use(desktop);

  test("the page stays when the window becomes narrow; the next address gets the phone layout", async ({
    page,
  }) => {
    await page.goto("/#/brain");
    const rail = page.locator(".wrap > header");
    // Changes the size without opening anything. The layout is chosen when an address opens, so
    // whatever the owner was doing here isn't thrown away.
    await page.setViewportSize({ width: 700, height: 800 });
    await expect(rail).toBeVisible();
    await follow(page, "#/me");
    await expect(title(page)).toHaveText("我的");
    await expect(rail).toBeHidden();
    await page.setViewportSize(desktop.viewport);
    await follow(page, "#/brain");
    await expect(rail).toBeVisible();
    await expect(title(page)).toHaveCount(0);
  });

  test("a conversation has room in a narrow window, and a turned phone, and the others stay in reach", async ({
    page,
  }) => {
    await page.goto("/#/chat");
    const text = page.locator("#vozud-body .wx-bubble, #vozud-body .ma-bubble").last();
    const friend = page.locator("#wx-rows").getByText("林晚", { exact: true });
    const earlier = page.locator("#sess-list .sess-row").getByText("周报怎么写得短一点");
    const fold = page.locator("#pcrail-fold");
    for (const size of [
      { width: 683, height: 700 },
      { width: 390, height: 844 },
    ]) {
      await page.setViewportSize(size);
      // Polled because the columns may need a moment to settle after the size changes. 150 pixels
      // is the least width at which the conversation counts as readable.
      await expect.poll(async () => (await text.boundingBox())!.width).toBeGreaterThan(150);
      await expect(page.locator("#vozud-send")).toBeInViewport({ ratio: 1 });
      // A trial click checks that the row is visible and not covered, but doesn't press it, so the
      // conversation stays open.
      await friend.click({ trial: true });
      await expect(earlier).toBeHidden();
      await fold.click();
      await expect(earlier).toBeVisible();
      // A click on the conversation closes the list again. The place lies inside the 150 pixels
      // that every bubble has here; the list still has to leave it free.
      await text.click({ position: { x: 140, y: 10 } });
      await expect(earlier).toBeHidden();
    }
    await page.setViewportSize(desktop.viewport);
    await expect(earlier).toBeVisible();
    await earlier.click();
    await expect(page.locator("#vozud-body")).toContainText("先写结论");
    await page.setViewportSize({ width: 683, height: 700 });
    await fold.click();
    // This conversation was opened above on the wide screen. Choosing it again changes nothing in
    // what is selected, yet in a narrow window it must still lead to the phone's page.
    await earlier.click();
    await expect(title(page), "also the one that is open").toHaveText("周报怎么写得短一点");
  });

  test("in a window cut in half a question stands over the page, and a sheet at its foot", async ({
    page,
  }) => {
    const half = { width: 700, height: 800 };
    await page.goto("/#/devices");
    const remove = page.getByRole("button", { name: "移除" }).last();
    // Waits until the desktop layout is drawn. If the window shrank earlier, the page might open
    // as a phone page and the test would look at something else.
    await expect(remove).toBeVisible();
    await page.setViewportSize(half);
    await remove.click();
    const question = page.getByRole("dialog", { name: "移除" });
    const { x, y, width, height } = (await question.boundingBox())!;
    // The middle of the question has to be the middle of the window, here 350 and 400. Rounding
    // takes care of halves of a pixel.
    expect([x + width / 2, y + height / 2].map(Math.round)).toEqual([half.width / 2, half.height / 2]);
    await question.getByRole("button", { name: "取消" }).click();

    await page.setViewportSize(desktop.viewport);
    await follow(page, "#/scenes");
    const scene = page.locator(".scn-open").first();
    await expect(scene).toBeVisible();
    await page.setViewportSize(half);
    await scene.click();
    const sheet = page.locator(".m-sheet");
    await expect(sheet).toHaveCSS("background-color", "rgb(255, 255, 255)");
    // The sheet may still be moving, so its place is read until it rests: the left edge at 0, the
    // full width of 700, and the lower edge at 800.
    await expect
      .poll(async () => {
        const box = (await sheet.boundingBox())!;
        return [box.x, box.width, box.y + box.height].map(Math.round);
      })
      .toEqual([0, half.width, half.height]);
  });

  // Both ways into a conversation share one test. The path is the request that each sends on its
  // click, and the last value is the title of the page that opens.
  for (const { it, press, path, called } of [
    {
      it: "a new conversation",
      press: (page: Page) => page.getByTitle("新聊天"),
      path: "/api/chat/sessions/new",
      called: "新会话",
    },
    {
      it: "an earlier one",
      press: (page: Page) => page.locator("#sess-list .sess-row", { hasText: "周报怎么写得短一点" }),
      path: "/api/chat/sessions/*",
      called: "周报怎么写得短一点",
    },
  ])
    test(`in a window cut in half ${it} opens with what was typed for it`, async ({ page, daemon }) => {
      await page.goto("/#/chat");
      await expect(page.locator("#vozud-input")).toBeVisible();
      await page.setViewportSize({ width: 700, height: 800 });
      // Keeps the answer back, so that the typing falls between the click and the new page.
      // Without it the page could open before the first letter.
      await daemon.overrule({ method: "POST", path, held: true });
      await press(page).click();
      await page.keyboard.type("明天去哪里吃饭");
      await daemon.release();
      // The phone layout has an input of its own, so the text must be carried over from wherever
      // it was typed.
      const input = page.locator("#m-vozud-input");
      await expect(input).toHaveValue("明天去哪里吃饭");
      // Nothing is clicked first, so this letter arrives only if the new input already has the
      // focus. The reload then shows that the draft is kept, the last letter included.
      await page.keyboard.type("？");
      await page.reload();
      await expect(input).toHaveValue("明天去哪里吃饭？");
      await expect(title(page)).toHaveText(called);
    });

  test("in one made whole again the phone's drawer leads to the desktop's page", async ({ page }) => {
    await page.setViewportSize({ width: 700, height: 800 });
    await page.goto("/#/chat/__vozud__?conv=weekly");
    await expect(title(page)).toHaveText("周报怎么写得短一点");
    // The page was drawn for the phone and stays that way in the wide window. Choosing a
    // conversation from its drawer opens another address, and that one must come in the desktop
    // layout.
    await page.setViewportSize(desktop.viewport);
    await page.getByTitle("会话", { exact: true }).last().click();
    await page.locator("#m-conv-list button", { hasText: "明天要带伞吗" }).click();
    await expect(page.locator("#vozud-body")).toContainText("下午四点以后有雨");
  });
});
