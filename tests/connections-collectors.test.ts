// The collectors: how each stands in the list and on its own page, what the owner can do with one, and filling in a period
// of the past.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { withModules } from "./modules";
import { expect, follow, laterAnswer, phone, test, unfold } from "./panel";

/**
 * Types only, so nothing is loaded by this declaration. The functions exist in the browser page,
 * and only after withModules has been called with their path; the tests below do that before they
 * open a page. That is why the name is used inside page.evaluate alone: in the test's own process
 * it would be a ReferenceError.
 */
declare const modules: typeof import("../web/connections/collectors/coverage") &
  typeof import("../web/connections/collectors/placement");

/**
 * A string name matches any part of a button's name, a regular expression gives finer control. The
 * click is strict and patient: it fails when two buttons match, and it waits until the one that
 * matches is visible and enabled, so callers need no wait of their own for that.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).click();
const toast = (page: Page) => page.locator(".toast");

/**
 * Comes after a switch-off on the same page. The inactive mark is awaited first, so that the press
 * meets a page which already shows the collector as off and doesn't race the redraw.
 */
async function switchOnAgain(page: Page): Promise<void> {
  await expect(page.getByText("⏸ 未激活")).toBeVisible();
  // "已停用" stands there until they go on.
  await press(page, "激活");
}

/** Resolves once a toast has said it. Asked in each frame, and from before: soon afterwards the panel loads again. */
const said = (page: Page, text: string) =>
  page.waitForFunction(
    (text) => [...document.querySelectorAll(".toast")].some(({ textContent }) => textContent === text),
    text,
  );

/** Lets the run that was just asked for come to its end. */
async function letItRun(daemon: Daemon, id: string): Promise<void> {
  // The open end of the pattern lets one helper serve both a plain run, whose path ends in
  // refresh, and the run that follows a reset.
  const asked = () => daemon.requests(`/api/collectors/${id}/re*`);
  // The daemon must have the request before its time moves on; otherwise the wait could be over
  // before the run has begun. Any earlier request for the same collector satisfies this at once,
  // so within one test it holds only for the first run of each id.
  await expect.poll(async () => (await asked()).length).toBeGreaterThan(0);
  await daemon.wait(6000);
}

test.describe("the list", () => {
  // Spread into the entries below, where a later key wins: the third one turns last_ok to false by
  // naming it after the spread. The expectations leave the hour open as \d\d and fix only the day
  // and the minutes, so they don't depend on the exact zone in which the hour is written.
  const RAN = { last_ok: true, last_refresh: "2020-03-07T01:05:00Z", refresh_interval: "30m" };
  // Fields are left out on purpose, to show what stands in for them. The sum in the heading
  // follows from these four: a missing "armed" counts as on, so 4 minus the one with false gives 3
  // active, and missing "refreshes" count as none, so 5 + 5 gives 10. Without a display_name the
  // id serves as the name, which is why "off off" and "new new" are expected.
  const COLLECTORS = [
    { id: "wechat", display_name: "微信", mode: "incremental", subscribers: 2, ...RAN, refreshes: 5 },
    { id: "off", armed: false, ...RAN, refreshes: 5 },
    {
      id: "elsewhere",
      remote_seen: true,
      ...RAN,
      last_ok: false,
      placement: { kind: "device", label: "平板" },
    },
    { id: "new", mode: "other", node: "nas" },
  ];
  const overview = { path: "/api/overview", body: { collectors: COLLECTORS } };

  test("each card says how its collector stands", async ({ page, daemon }) => {
    await daemon.overrule(overview);
    await page.goto("/#/collectors");
    await expect(page.getByText("4 个连接 · 3 已激活 · 累计 10 次采集")).toBeVisible();
    const cards = page.locator(".collector-card");
    // Cards are compared by position, so the patterns keep the order of COLLECTORS. The s flag
    // lets a dot run over line breaks inside a card. Where a pattern ends in $, nothing may
    // follow: the third and fourth have no number of runs, and no text about one may appear. An
    // interval that isn't known is written as a dash.
    for (const [i, says] of [
      [/微信 wechat.*流式.*💻 本机.*每 30m 采一次 · 2 个应用在用.*✓ 2020-3-07 \d\d:05 · 5 次采集/s],
      [/off off.*⏸ 未激活 · 5 次采集/s],
      [/elsewhere.*平板.*⚠ 2020-3-07 \d\d:05$/s],
      [/new new\s*🖥 nas.*每 — 采一次 · 0 个应用在用.*○ 从未运行$/s],
    ].entries()) {
      await expect(cards.nth(i)).toHaveText(says);
    }
    // The corner is clicked and not the middle, so that it is the card itself that opens the
    // collector and not some control that lies on it.
    await cards.nth(3).click({ position: { x: 5, y: 5 } });
    await expect(page).toHaveURL(/#\/collector\/new$/);
  });

  test("without collectors, and without an answer, the page says so", async ({ page, daemon }) => {
    await daemon.play("blank");
    await page.goto("/#/collectors");
    await expect(page.getByRole("heading", { name: "还没有连接" })).toBeVisible();
    // Just one answer fails. The reload meets it, and the press on the retry button then gets the
    // ordinary answer of the blank daemon, so the same page has to get from the error to the empty
    // list without another reload.
    await daemon.overrule({ path: "/api/overview", status: 500, body: { error: "读不到" }, times: 1 });
    await page.reload();
    await expect(page.getByText("载入失败: 读不到")).toBeVisible();
    // The failure must stay within the list: the way to the other tab has to remain usable.
    await expect(page.getByRole("link", { name: "连接器" })).toBeVisible();
    await press(page, "重试");
    await expect(page.getByRole("heading", { name: "还没有连接" })).toBeVisible();
  });

  test("the connectors don't wait for the collectors", async ({ page, daemon }) => {
    // An answer that never comes is stricter than a slow one: a page that waited for both requests
    // would stay empty until the test timed out.
    await daemon.overrule({ path: "/api/overview", hang: true });
    await page.goto("/#/collectors/connectors");
    await expect(page.locator("#cx-root")).toContainText("已连接");
  });

  test("a tab that couldn't be read is there when the connection is back", async ({ page, daemon }) => {
    await page.goto("/#/collectors");
    // The panel has to be fully there before the connection goes, because offline nothing of it
    // could be fetched any more.
    await expect(page.getByText("已激活 ·")).toBeVisible();
    await daemon.offline(true);
    // Only the hash differs, so this is a move within the loaded document and works without a
    // connection. Afterwards nothing is pressed or reloaded: the tab has to ask again by itself
    // once the daemon can be reached.
    await page.goto("/#/collectors/connectors");
    await expect(page.locator("#cx-root")).toContainText("你的电脑当前离线");
    await daemon.offline(false);
    await expect(page.locator("#cx-root")).toContainText("已连接");
  });

  test("another connection is asked for in the chat, behind what was begun there", async ({ page }) => {
    await page.goto("/#/chat");
    const input = page.locator("#vozud-input");
    await input.fill("先别忘了买票");
    await page.goto("/#/collectors");
    await page.getByRole("button", { name: "添加连接" }).first().click();
    // The draft stays in front, then comes a line break, then the request. There is no s flag
    // here, so the request has to be a single line, and it must end with the open phrase that the
    // owner completes. Focus is checked next, as the owner should be able to type on at once.
    await expect(input).toHaveValue(/^先别忘了买票\n帮我添加一个数据连接：.*我想接的是：$/);
    await expect(input).toBeFocused();
  });

  test("a connector takes a collector over without opening it", async ({ page, daemon }) => {
    await page.goto("/#/collectors");
    await press(page, "换成连接器采集");
    await expect(toast(page)).toHaveText("已换成连接器采集");
    // Other requests below the same path may be recorded too, such as the list being read, so the
    // expected one is looked for among them instead of comparing the whole record.
    expect(await daemon.requests("/api/connectors/*")).toContainEqual(
      expect.objectContaining({ method: "POST", body: { template: "mail", old: "mail" } }),
    );
    await expect(page.getByRole("button", { name: "换成连接器采集" })).toHaveCount(0);
    // A click on a card opens its collector, as the first test of the list shows. The press on
    // this button must not count as one.
    await expect(page).toHaveURL(/#\/collectors$/);
  });

  // The same check runs for both tabs in both layouts. A name that begins with "m" gets the
  // phone's settings; test.use applies to a whole describe block, so each name needs a block of
  // its own.
  for (const tab of ["collectors", "collectors/connectors", "mcollectors", "mcollectors/connectors"])
    test.describe(tab, () => {
      test.use(tab.startsWith("m") ? phone : {});

      test("what was connected elsewhere shows as soon as it is looked at again", async ({
        page,
        daemon,
      }) => {
        await page.goto(`/#/${tab}`);
        const [path, name] = tab.endsWith("connectors")
          ? ["/api/connectors", "接在别处的邮箱"]
          : ["/api/overview", "接在别处的日历"];
        const known = await (await page.request.get(path)).json();
        // The two answers keep their entries under different keys; whichever is present is taken.
        // The list is a part of "known", so the unshift below changes the very body that is then
        // given to the daemon.
        const list = known.connections ?? known.collectors;
        await expect(page.getByText(list[0].name ?? list[0].display_name).first()).toBeVisible();
        // The first entry is copied to get a complete one, then gets its own id. Setting both
        // "name" and "display_name" makes the same line fit either kind of list.
        list.unshift({ ...list[0], id: "elsewhere", name, display_name: name });
        // The altered answer is put in place only after the page has shown the old list, so the
        // new entry can come from nothing but a second request.
        await daemon.overrule({ path, body: known });
        // The event is sent by hand in place of a real return to the tab; the page isn't reloaded
        // and its address doesn't change.
        await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")) && undefined);
        await expect(page.getByText(name)).toBeVisible();
      });
    });

  test.describe("on the phone", () => {
    test.use(phone);

    test("rows keep the last run of an inactive collector", async ({ page, daemon }) => {
      await daemon.overrule(overview);
      await page.goto("/#/mcollectors");
      const rows = page.locator(".list-row");
      // Unlike the wide cards, the rows count readers and not runs: 2 for the first, and 0 where
      // the field is missing. The second row shows its last run although the collector is off,
      // while the wide card for it has only the number of runs.
      await expect(rows.nth(0)).toHaveText(/微信\s*流式.*✓ 2020-3-07 \d\d:05 · 2 订阅/s);
      await expect(rows.nth(1)).toHaveText(/off.*未激活.*✓ 2020-3-07 \d\d:05 · 0 订阅/s);
      await expect(rows.nth(2)).toHaveText(/平板.*⚠ 2020-3-07/s);
      await expect(rows.nth(3)).toHaveText(/0 订阅 · 从未采集/);
      await rows.nth(0).click();
      await expect(page).toHaveURL(/#\/collector\/wechat$/);
    });
  });
});

test.describe("one collector", () => {
  const runs = (page: Page) => page.locator(".run-card");
  const state = (page: Page) => page.locator("#collector-state");

  test("who reads it goes by the name that people know, on the first page too", async ({ page, daemon }) => {
    const readers = page.locator("#collector-readers");
    // Opened directly and not by way of the list, so the page can't rely on names that the list
    // has loaded before. When the overview then hangs, the reader's id takes the place of its
    // name.
    await page.goto("/#/collector/mail");
    await expect(readers).toContainText("晨间简报");
    // Without the names the page is there all the same.
    await daemon.overrule({ path: "/api/overview", hang: true });
    await page.reload();
    await expect(readers).toContainText("morning-brief");
  });

  test("collecting now shows the log, then the new run", async ({ page, daemon }) => {
    await page.goto("/#/collector/wechat");
    await expect(runs(page).first()).toContainText("采集 #412");
    await press(page, "立即采集");
    await expect(page.getByRole("dialog")).toContainText("本次采集 · 实时监控");
    await expect(page.locator("#drawer-body")).toContainText("开始采集");
    // Checked before the daemon's time moves on, while the run is certain to be still under way.
    await expect(state(page)).toContainText("● 采集中");
    await letItRun(daemon, "wechat");
    await expect(toast(page)).toHaveText("采集完成 · 14 条新变化");
    await press(page, "关闭");
    // The new run is one above the former first, 412 + 1, and its 14 changes are the number that
    // the toast gave. The list has to take it in without a reload.
    await expect(runs(page).first()).toHaveText(/采集 #413.*✓ 有变化.*拉取 94 条，diff 出 14 条变化/s);
    // The card that was first until now has moved to second place and must be folded, so that only
    // the newest run can stand open.
    await expect(runs(page).nth(1).getByText("本次总结")).toBeHidden();
    await expect(page.getByRole("button", { name: "立即采集" })).toBeEnabled();
  });

  test("a run that is stopped from its log says so", async ({ page }) => {
    await page.goto("/#/collector/wechat");
    await press(page, "立即采集");
    await press(page, "停止运行");
    // Filtered by its text, because another toast may stand beside it, and a bare locator would
    // fail on two.
    await expect(toast(page).filter({ hasText: "⏹ 采集已停止" })).toBeVisible();
    await press(page, "关闭");
    // A stopped run leaves no card behind: the first one is still the run from before.
    await expect(runs(page).first()).toContainText("采集 #412");
    await expect(page.getByRole("button", { name: "立即采集" })).toBeEnabled();
  });

  test("a run that fails says why, and the page stays usable", async ({ page, daemon, errors }) => {
    await page.goto("/#/collector/drive");
    await expect(state(page)).toContainText("● 失败");
    await press(page, "立即采集");
    await letItRun(daemon, "drive");
    await expect(toast(page)).toHaveText("采集失败: 网盘说登录过期了，要重新授权才能读。");
    await press(page, "关闭");
    await expect(runs(page).first()).toContainText("· 错误: 网盘说登录过期了");
    await expect(page.getByRole("button", { name: "立即采集" })).toBeEnabled();
    // The browser logs the failed answer, and that is expected here. splice takes the messages out
    // as it hands them over, so none is left in the list, and comparing the whole array shows that
    // there was exactly one. The other tests that provoke an error end in the same way.
    expect(errors.splice(0)).toEqual([expect.stringContaining("502")]);
  });

  test("a run under way is followed to its end", async ({ page, daemon }) => {
    // The clock has to be in place before the page is opened, so that the page's own timers are
    // made on it. Only then can runFor below drive them without real waiting.
    await page.clock.install();
    await page.goto("/#/collector/filesystem");
    // Its text leads there while there is no run yet.
    await expect(page.getByRole("button", { name: "📄 events.jsonl" })).toBeVisible();
    await unfold(page);
    // The daemon starts this scene with a run that is already a minute or more old. Minutes 01 and
    // 02 are both allowed, since time goes on while the page loads.
    await expect(state(page)).toHaveText(/● 采集中已运行 0[12]:\d\d.*Lake 1,840 条/);
    await expect(page.locator("#collector-activity")).toHaveText("⋯ 开始采集");
    await expect(page.getByRole("button", { name: "删除采集器" })).toBeDisabled();
    await expect(page.getByText("还没有按次采集记录")).toBeVisible();
    await daemon.wait(240_000);
    await expect(state(page)).toHaveText(/● 正常.*新增 \d+ 条/);
    await expect(runs(page)).toHaveCount(1);
    // Counted after the end has been shown. The page's clock is then pushed on by 2.5 seconds: if
    // the page were still asking at short intervals, the number would grow, so an equal number
    // means that following the run has ended with it.
    const asked = (await daemon.requests("/api/collectors/filesystem")).length;
    await page.clock.runFor(2500);
    // What had been asked before would be there by now.
    await laterAnswer(page);
    expect(await daemon.requests("/api/collectors/filesystem")).toHaveLength(asked);
  });

  test("a run whose connection breaks in its middle tells how it ended, and begins once", async ({
    page,
    daemon,
    errors,
  }) => {
    await page.goto("/#/collector/wechat");
    // The empty function is only a first value for the compiler. The promise runs its callback at
    // once, so breakOff is the real resolver before anything can call it.
    let breakOff = () => {};
    const broken = new Promise<void>((resolve) => {
      breakOff = resolve;
    });
    // Parts what the daemon gets from what the page sees. The run is ordered through page.request,
    // which page.route doesn't intercept, so the daemon really begins it. The page's own request
    // stays open until breakOff is called and is then aborted, like a connection that drops in the
    // middle of a run.
    await page.route("**/api/collectors/wechat/refresh", async (route) => {
      page.request.post(route.request().url()).catch(() => {});
      await broken;
      await route.abort();
    });
    await press(page, "立即采集");
    await press(page, "关闭");
    await expect(page.getByRole("button", { name: "采集中…" })).toBeDisabled();
    // The listener must be there before the connection breaks, as the page may ask for the
    // daemon's health right away and the request would be missed. Seeing it shows that the page
    // has noticed the break before the run is brought to its end.
    const asked = page.waitForRequest("**/api/health");
    breakOff();
    await asked;
    await letItRun(daemon, "wechat");
    await expect(toast(page)).toHaveText("采集完成 · 14 条新变化");
    // The one request is the one that the route handler passed on. Had the page tried again, the
    // handler would have ordered a second run and the count would be 2.
    expect(await daemon.requests("/api/collectors/wechat/refresh")).toHaveLength(1);
    expect(errors.splice(0)).toEqual([expect.stringContaining("ERR_FAILED")]);
  });

  /** What is done although its answer got lost, and what then says so. */
  const LOST: readonly (readonly [path: string, act: (page: Page) => Promise<unknown>, says: string])[] = [
    ["disarm", (page) => press(page, "禁用"), "⏸ 采集器 我的微信 已禁用"],
    ["arm", switchOnAgain, "✓ 采集器 我的微信 已激活"],
    [
      "collect-range",
      (page) => press(page, "指定采集").then(() => press(page, "开始采集")),
      "已开始指定采集",
    ],
    [
      "owner",
      (page) => page.getByRole("combobox", { name: "在哪台设备" }).selectOption("我的手机"),
      "· 补齐中",
    ],
  ];

  test("what was done isn't called a failure when its answer gets lost", async ({ page, daemon }) => {
    await page.goto("/#/collector/wechat");
    // The four steps share one page, and their order matters: switching on needs the collector to
    // be off, which the step before brings about, and the move to another device comes last
    // because it takes several buttons off the page.
    for (const [action, act, says] of LOST) {
      const path = `/api/collectors/wechat/${action}`;
      // The order is carried out and just its answer is lost, a single time. The page has to find
      // out from the daemon's state what became of it.
      await daemon.overrule({ path, after: true, cut: true, times: 1 });
      await act(page);
      await expect(page.getByText(says)).toBeVisible();
      // One request only: the result was learned by looking, not by giving the order again.
      expect(await daemon.requests(path)).toHaveLength(1);
    }
    await expect(page.getByRole("alert")).toHaveCount(0);
  });

  test("moved to another device, it can't be collected from here", async ({ page, daemon, errors }) => {
    await page.goto("/#/collector/wechat");
    const device = page.getByRole("combobox", { name: "在哪台设备" });
    await device.selectOption("客厅平板");
    await expect(toast(page)).toHaveText("客厅平板不在线，换不过去。");
    await expect(device).toBeEnabled();
    // After the refusal the choice goes back to the device that still holds the collector, instead
    // of staying on the one that was picked.
    await expect(device).toHaveValue("d1");
    expect(errors.splice(0)).toEqual([expect.stringContaining("409")]);

    await device.selectOption("我的手机");
    await expect(page.getByText("· 补齐中")).toBeVisible();
    // These buttons are gone and not merely disabled, because they act on this device. Switching
    // off is still offered, as the next expectation shows.
    for (const name of ["立即采集", "重置并重新采集", "删除采集器"])
      await expect(page.getByRole("button", { name })).toHaveCount(0);
    await expect(page.getByRole("button", { name: "禁用" })).toBeVisible();
    // The refused move was recorded as well, so the last request is the one that counts.
    expect((await daemon.requests("/api/collectors/wechat/owner")).at(-1)!.body).toEqual({ node: "d2" });
  });

  test("from a device that isn't there any more it can be moved to the only other one", async ({
    page,
    daemon,
  }) => {
    const path = "/api/collectors/wechat";
    await page.goto("/#/changelog");
    const detail = await (await page.request.get(path)).json();
    Object.assign(detail.placement, { kind: "device", device: "d9", label: "旧电脑" });
    // Only one device is left to choose, and the current one, d9, isn't in the list. A select with
    // a single option shows that option as chosen, and the owner couldn't pick it as a change. So
    // the page has to add the old device itself, which the :checked expectation proves.
    detail.owner_options = detail.owner_options.slice(-1);
    await daemon.overrule({ path, body: detail });
    await page.goto("/#/collector/wechat");
    const device = page.getByRole("combobox", { name: "在哪台设备" });
    await expect(device.locator(":checked")).toHaveText("旧电脑");
    await device.selectOption(detail.owner_options[0].label);
    await expect.poll(() => daemon.requests(`${path}/owner`)).toHaveLength(1);
  });

  test("which daemon collects decides, also where others name the device", async ({ page }) => {
    await withModules(page, "connections/collectors/placement");
    await page.goto("/#/changelog");
    // Each case is laid over the same defaults. If on_server is given it decides, even against
    // "here": false gives true, and true gives false. Without it "here" decides, so false alone
    // gives true. With neither, the collector counts as being on this daemon.
    const elsewhere = await page.evaluate(() =>
      [{ on_server: false, here: true }, { on_server: true, here: false }, { here: false }, {}].map((where) =>
        modules.collectorNotOnServer({ kind: "device", device: "", label: "", held: false, ...where }),
      ),
    );
    expect(elsewhere).toEqual([true, false, true, false]);
  });

  test("it is switched off and on", async ({ page, daemon }) => {
    await page.goto("/#/collector/wechat");
    await press(page, "禁用");
    await expect(toast(page)).toHaveText("⏸ 采集器 我的微信 已禁用");
    // No number of times is given, so switching on keeps failing until daemon.clear() below. The
    // same button is then pressed again and must work.
    await daemon.overrule({ path: "/api/collectors/wechat/arm", status: 500, body: { error: "忙" } });
    await switchOnAgain(page);
    // The toast about switching off may still be standing, so the newest one is read.
    await expect(toast(page).last()).toHaveText("激活失败: 忙");
    await daemon.clear();
    await press(page, "激活");
    await expect(page.getByText("● 已激活")).toBeVisible();
  });

  test("a reset says what goes, and collects from the beginning", async ({ page, daemon }) => {
    await page.goto("/#/collector/wechat");
    await unfold(page);
    await press(page, "重置并重新采集");
    const dialog = page.getByRole("dialog");
    await expect(dialog).toContainText("重置「我的微信」采集器？");
    await expect(dialog).toContainText("重置后会立即重新采集");
    await dialog.getByRole("button", { name: "确认重置并重新采集" }).click();
    await expect(page.getByRole("button", { name: "重置后重新采集中…" })).toBeDisabled();
    // Both waits begin before the run may end. The message stands only briefly before the panel
    // loads again, so a wait that began afterwards could miss either of them.
    const ended = [page.waitForEvent("load"), said(page, "已重置并重新采集，Lake 新写入 14 条变化")];
    await letItRun(daemon, "wechat");
    await Promise.all(ended);
    // Read after the reload. Exactly the 14 newly written entries are expected, which means that
    // what was stored before the reset is gone.
    await expect(page.locator("#collector-lake")).toContainText("14 条");
  });

  test("whoever has gone on during a reset stays where they are", async ({ page, daemon }) => {
    await page.clock.install();
    await page.goto("/#/collector/wechat");
    await unfold(page);
    await press(page, "重置并重新采集");
    await press(page, "确认重置并重新采集");
    await expect(page.getByRole("button", { name: "重置后重新采集中…" })).toBeVisible();
    await page.goto("/#/chat");
    await page.locator("#vozud-input").fill("写到一半");
    let loads = 0;
    // Listening starts only now, so the loads that the test itself caused don't count. After the
    // run has ended the page's clock goes on by a second, which gives a delayed reload its chance
    // to happen and to be counted.
    page.on("load", () => loads++);
    await letItRun(daemon, "wechat");
    await expect(toast(page)).toContainText("已重置并重新采集");
    await page.clock.runFor(1000);
    await laterAnswer(page);
    expect(loads).toBe(0);
  });

  test("the data goes only with the tick of the very dialog that is confirmed", async ({ page, daemon }) => {
    // The page may be reading again what is just being deleted.
    daemon.troubled = true;
    await page.goto("/#/collector/wechat");
    await unfold(page);
    const dialog = page.getByRole("dialog");
    await press(page, "删除采集器");
    await dialog.getByRole("checkbox").check();
    await dialog.getByRole("button", { name: "取消" }).click();
    await press(page, "删除采集器");
    // The tick was set in a dialog that was then cancelled. If it lived on, confirming the second
    // dialog would delete the data without the owner having asked for it there.
    await expect(dialog.getByRole("checkbox")).not.toBeChecked();
    const kept = [page.waitForEvent("load"), said(page, "采集器已删除（数据留着）")];
    await dialog.getByRole("button", { name: "确认删除" }).click();
    await Promise.all(kept);
    await expect(page).toHaveURL(/#\/collectors$/);

    await page.goto("/#/collector/mail");
    await unfold(page);
    await press(page, "删除采集器");
    await dialog.getByRole("checkbox").check();
    const purged = [page.waitForEvent("load"), said(page, "采集器与数据已删除")];
    await dialog.getByRole("button", { name: "确认删除" }).click();
    await Promise.all(purged);
    const deleted = (await daemon.requests("/api/collectors/*")).filter(({ method }) => method === "DELETE");
    // The two deletions differ in nothing but the query, so the address is what tells whether the
    // data went. Comparing the whole list also shows that the cancelled dialog sent nothing.
    expect(deleted.map(({ path, query }) => [path, query])).toEqual([
      ["/api/collectors/wechat", ""],
      ["/api/collectors/mail", "purge=1"],
    ]);
  });

  test.describe("on the phone", () => {
    test.use(phone);

    test("it is collected, and the page follows", async ({ page, daemon, errors }) => {
      await page.goto("/#/collector/drive");
      // What has failed is in sight.
      const runs = page.locator(".section", { hasText: "采集记录" });
      await expect(runs).toContainText("累计 31 次");
      // The total is 31 but only 30 rows are drawn: the heading gives the full number, the list
      // stops short of it.
      await expect(runs.locator(".list-row")).toHaveCount(30);
      await expect(runs.getByText("网盘说登录过期了").first()).toBeVisible();
      await press(page, "立即采集一次");
      await expect(page.getByText("● 采集中…")).toBeVisible();
      await expect(page.getByRole("button", { name: "采集中…" })).toBeDisabled();
      await letItRun(daemon, "drive");
      await expect(toast(page)).toContainText("采集失败：网盘说登录过期了");
      await expect(page.getByRole("button", { name: "立即采集一次" })).toBeEnabled();
      expect(errors.splice(0)).toEqual([expect.stringContaining("502")]);

      await page.goto("/#/collector/ticktick");
      await press(page, "立即采集一次");
      await letItRun(daemon, "ticktick");
      // A collector without earlier runs: its total becomes 1 without the page being opened anew.
      await expect(page.getByText("累计 1 次")).toBeVisible();
      await expect(page.getByText(/^新增 \d+ 条$/).first()).toBeVisible();
    });

    test("what was changed shows in the list also for who is back there before the answer", async ({
      page,
      daemon,
    }) => {
      await page.goto("/#/mcollectors");
      await page.getByText("我的微信").tap();
      // Held back, the answer comes only with daemon.release(). That leaves time to go back to the
      // list while the order is still open.
      await daemon.overrule({ path: "/api/collectors/wechat/disarm", held: true });
      await press(page, "禁用自动采集");
      await page.goBack();
      const row = page.locator(".list-row", { hasText: "我的微信" });
      await expect(row).toBeVisible();
      // The list must not claim the change before the daemon has confirmed it. After the release
      // the row has to change by itself, although the page that gave the order has been left.
      await expect(row).not.toContainText("未激活");
      await daemon.release();
      await expect(row).toContainText("未激活");
    });

    test("whoever calls the deletion off has called off all of it", async ({ page, daemon }) => {
      await page.goto("/#/collector/wechat");
      await unfold(page);
      const dialog = page.getByRole("dialog");
      // On the phone a step back closes the dialog just as its button does. It must not leave the
      // collector's page as well, because the next round of the loop presses the delete button
      // there again.
      const ways = [() => dialog.getByRole("button", { name: "取消" }).tap(), () => page.goBack()];
      for (const callOff of ways) {
        await press(page, "删除采集器");
        await expect(dialog).toContainText("删除「我的微信」采集器？");
        await callOff();
        await expect(dialog).toHaveCount(0);
      }
      await press(page, "删除采集器");
      await dialog.getByText("一起清掉").tap();
      await dialog.getByRole("button", { name: "确认删除" }).tap();
      await expect(page).toHaveURL(/#\/mcollectors$/);
      await expect(page.getByText("我的微信")).toHaveCount(0);
      // A step back doesn't lead to what is gone.
      await page.goBack();
      await expect(page).not.toHaveURL(/wechat/);
      // Over the whole test there is one deletion, the confirmed one with its tick. Each dialog
      // that was called off would otherwise have added an entry.
      const deleted = (await daemon.requests()).filter(({ method }) => method === "DELETE");
      expect(deleted.map(({ query }) => query)).toEqual(["purge=1"]);
    });

    test("a collector goes by its name while its page is on its way", async ({ page, daemon }) => {
      await page.goto("/#/mcollectors");
      await daemon.overrule({ path: "/api/collectors/mail", held: true });
      await page.getByText("邮箱").tap();
      // The collector's own answer is still held back here, so the name can only come from what
      // the list already knew.
      await expect(page.locator(".m-title")).toHaveText("邮箱");
      await expect(page.getByText("载入中…")).toBeVisible();
      await daemon.clear();
      await expect(page.getByText("采集配置")).toBeVisible();
      await expect(page.locator(".m-title")).toHaveText("邮箱");
    });
  });
});

test.describe("filling in a period", () => {
  const readout = (page: Page) => page.locator("#cov-readout");
  const ends = (page: Page) => page.getByRole("slider");

  // The text of the readout marks the point at which the choice is ready. Without that wait a key
  // or a press could come before the sliders have their places.
  async function open(page: Page, id = "wechat"): Promise<void> {
    await page.goto(`/#/collector/${id}`);
    await press(page, "指定采集");
    await expect(readout(page)).not.toBeEmpty();
  }

  // Takes the first recorded request and doesn't wait for one; with none recorded it throws.
  // Callers therefore first wait for a toast or poll for the request, and use it where the first
  // is the one they mean.
  async function periodSent(daemon: Daemon, id: string): Promise<{ start: string; end: string }> {
    const [request] = await daemon.requests(`/api/collectors/${id}/collect-range`);
    return request!.body as { start: string; end: string };
  }

  test("only a collector that is on says that it goes on", async ({ page }) => {
    await page.goto("/#/collector/weather");
    await expect(page.getByText("⏸ 未激活")).toBeVisible();
    await expect(page.getByText("指定采集", { exact: true })).toBeVisible();
    await expect(page.getByText("● 增量采集 · 持续监控")).toHaveCount(0);
    await press(page, "激活");
    await expect(page.getByText("● 增量采集 · 持续监控")).toBeVisible();
  });

  test("what is missing is collected, and is then no longer missing", async ({ page, daemon }) => {
    await open(page);
    await expect(readout(page)).toHaveText(
      /^指定采集 \d{4}-\d\d-\d\d → 现在·持续 · 补 1 段（已覆盖 75%） · 右端到现在，采完转增量$/,
    );
    await press(page, "开始采集");
    await expect(toast(page)).toHaveText("已开始指定采集");
    await expect(page.getByText("⛏ 指定采集进行中")).toBeVisible();
    const { start, end } = await periodSent(daemon, "wechat");
    // The difference is turned from milliseconds into days. Expected are 9.8 months of 365.25 / 12
    // = 30.4375 days, about 298.3 days. With one digit of precision the result may be off by less
    // than 0.05 days, some 72 minutes, which leaves room for rounding and for the time the test
    // takes.
    expect((Date.parse(end) - Date.parse(start)) / 86_400_000).toBeCloseTo(9.8 * 30.4375, 1);

    await daemon.wait(30_000);
    await expect(page.getByText("● 增量采集 · 持续监控")).toBeVisible();
    await press(page, "指定采集");
    await expect(readout(page)).toContainText("此段已全部采集 ✓");
    await press(page, "开始采集");
    await expect(toast(page).last()).toHaveText("所选区间已全部采集过 ✓ 无需采集");
    // The second press was answered without an order to the daemon: the period is covered, so the
    // count stays at the one request from before.
    expect(await daemon.requests("/api/collectors/wechat/collect-range")).toHaveLength(1);
  });

  test("another period that is chosen soon after the first one is asked for as well", async ({
    page,
    daemon,
  }) => {
    daemon.troubled = true;
    await open(page);
    const start = page.getByRole("button", { name: "开始采集" });
    await start.click();
    await press(page, "指定采集");
    await press(page, "3月");
    await ends(page).last().press("PageDown");
    await press(page, "全部");
    await start.click();
    await expect(toast(page).last()).toHaveText("✗ 正在采集，等这一次结束再来。");
    // The daemon refuses the second period, and that is fine here. What counts is that it was sent
    // at all: a page that ignored the press because of the first order would leave the count at 1.
    expect(await daemon.requests("/api/collectors/wechat/collect-range")).toHaveLength(2);
  });

  test("a collector gets the period that was chosen for it, whichever is open by then", async ({
    page,
    daemon,
  }) => {
    await open(page);
    // Moves the right end away from "now". The period then differs from the one that is offered at
    // first, and the last expectation can tell the two apart.
    await ends(page).last().press("PageDown");
    const collector = "/api/collectors/wechat";
    // With this answer held, the order gets stuck before it is sent, and the owner can go to
    // another collector meanwhile. Once released it must still go to wechat, with the period
    // chosen there.
    await daemon.overrule({ path: collector, held: true });
    await press(page, "开始采集");
    await follow(page, "#/collector/mail");
    await expect(page.locator("#collector-state")).toContainText("上次采集");
    await daemon.clear();
    await expect.poll(() => daemon.requests(`${collector}/collect-range`)).toHaveLength(1);
    const { end } = await periodSent(daemon, "wechat");
    expect((Date.now() - Date.parse(end)) / 86_400_000).toBeGreaterThan(20);
  });

  test("the ends are dragged and moved by keys, and never cross", async ({ page }) => {
    await open(page);
    const [left, right] = [ends(page).first(), ends(page).last()];
    const bar = (await page.locator("#cov-bar").boundingBox())!;
    const end = (await right.boundingBox())!;
    await page.mouse.move(end.x + end.width / 2, end.y + 5);
    await page.mouse.down();
    // The pointer goes 90 pixels below the handle's top, well off it, and the drag has to go on
    // all the same: only the horizontal place counts. The middle of the bar is 50, and as that
    // reads as six months ago, the whole bar is twelve months.
    await page.mouse.move(bar.x + bar.width / 2, end.y + 90);
    await expect(right).toHaveAttribute("aria-valuenow", "50");
    await expect(page.locator("#cov-flag-right")).toHaveText("6月前");
    await page.mouse.move(bar.x - 50, end.y);
    await page.mouse.up();
    await expect(left).toHaveAttribute("aria-valuenow", "18");
    // The pointer was pulled past the bar's left edge, yet the right end stops at 20, two above
    // the left end's 18. The 18 itself fits a start 9.8 months back on a bar of twelve: 2.2 / 12
    // is about 18 percent.
    await expect(right).toHaveAttribute("aria-valuenow", "20");
    await page.mouse.move(bar.x + 200, end.y);
    // The button has been let go, so a further move of the pointer must change nothing.
    await expect(right).toHaveAttribute("aria-valuenow", "20");

    await right.press("End");
    await expect(readout(page)).toContainText("现在·持续");
    await left.press("Home");
    await left.press("ArrowRight");
    await expect(left).toHaveAttribute("aria-valuenow", "1");
    await expect(readout(page)).toContainText("含未知区，采时探测最早边界");
  });

  test("whoever leaves with an end still in hand finds the next collector", async ({ page }) => {
    await open(page);
    const end = (await ends(page).last().boundingBox())!;
    await page.mouse.move(end.x + end.width / 2, end.y + 5);
    await page.mouse.down();
    await page.mouse.move(end.x - 50, end.y + 5);
    await follow(page, "#/collector/mail");
    await expect(page.locator("#collector-state")).toContainText("上次采集");
    // The button comes up on the other collector's page, where the handle that was taken hold of
    // is gone. Neither that nor going back may disturb the pages.
    await page.mouse.up();
    await follow(page, "#/collector/wechat");
    await expect(page.locator("#collector-state")).toContainText("上次采集");
  });

  test("a shorter span keeps the period the right way round", async ({ page, daemon }) => {
    await open(page, "ticktick");
    await ends(page).last().press("PageDown");
    // With the press above this makes six steps back. On wechat one step is more than 20 days, as
    // an earlier test shows; at that rate six are over 120 days, further back than a bar of three
    // months reaches. The shorter span then has to bring both ends back into order.
    for (let i = 0; i < 5; i++) await ends(page).last().press("PageDown");
    await press(page, "3月");
    // The choice is drawn anew for the other span, and whoever works by keyboard must not lose
    // their place.
    await expect(page.getByRole("button", { name: "3月" })).toBeFocused();
    await press(page, "开始采集");
    await expect(toast(page)).toHaveText("已开始指定采集");
    const { start, end } = await periodSent(daemon, "ticktick");
    expect(Date.parse(start)).toBeLessThan(Date.parse(end));
  });

  test("all of it begins with the beginning of time", async ({ page, daemon }) => {
    await open(page, "mail");
    await press(page, "全部");
    await expect(readout(page)).toContainText("最早（全部） → 现在·持续");
    await daemon.overrule({
      path: "/api/collectors/mail/collect-range",
      status: 409,
      body: { error: "正忙" },
    });
    await press(page, "开始采集");
    await expect(toast(page)).toHaveText("✗ 正忙");
    const [request] = await daemon.requests("/api/collectors/mail/collect-range");
    expect(request!.body).toMatchObject({ start: "1970-01-01T00:00:00.000Z" });
    // A refusal leaves the choice as it was, so the owner can try again without choosing anew.
    await expect(readout(page)).toContainText("最早（全部）");
  });

  test("a run that begins by itself shows, and leaves the choice alone", async ({ page, daemon }) => {
    await page.clock.install();
    await open(page);
    await press(page, "6月");
    // Not awaited yet: the test has to look at the page while the run goes on. It is awaited at
    // the end, once the daemon's time has passed the run.
    const run = page.request.post("/api/collectors/wechat/refresh");
    await expect
      .poll(async () => {
        // Each look first moves the page's clock on by five seconds, so that its next regular
        // question to the daemon falls due without real waiting.
        await page.clock.runFor(5000);
        return page.locator("#collector-state").textContent();
      })
      .toContain("● 采集中");
    await expect(page.getByText("● 增量采集中…")).toBeVisible();
    await expect(page.getByRole("button", { name: "6月" })).toHaveAttribute("aria-current", "true");
    await daemon.wait(6000);
    await run;
  });

  test("gaps are what the covered stretches leave", async ({ page }) => {
    await withModules(page, "connections/collectors/coverage");
    await page.goto("/#/changelog");
    // Places on the bar run from 0 to 1. Nothing covered leaves the whole period, full cover
    // leaves none, and a stretch in the middle leaves one gap on each side. In the last case 0.3
    // to 0.303 isn't covered either but doesn't come back as a gap. The rounding to three digits
    // would still show it, so it is covSubtract that drops so small a gap.
    const { gaps, words } = await page.evaluate(() => ({
      gaps: [
        modules.covSubtract([0.2, 0.8], []),
        modules.covSubtract([0.2, 0.8], [[0, 1]]),
        modules.covSubtract([0.2, 0.8], [[0.4, 0.5]]),
        modules.covSubtract(
          [0.2, 0.8],
          [
            [0, 0.3],
            [0.303, 0.7],
            [0.8, 1],
          ],
        ),
      ].map((all) => all.map((gap) => gap.map((place) => Math.round(place * 1000) / 1000))),
      words: [0, 0.15, 0.6, 9.5, 12, 18, 27].map(modules.agoText),
    }));
    expect(gaps).toEqual([
      [[0.2, 0.8]],
      [],
      [
        [0.2, 0.4],
        [0.5, 0.8],
      ],
      [[0.7, 0.8]],
    ]);
    // Ages are in months. 0.15 still counts as now, 0.6 and 9.5 round up to 1 and 10, and from 12
    // on years are used with at most one decimal: 18 / 12 is 1.5, and 27 / 12 = 2.25 becomes 2.3.
    expect(words).toEqual(["现在", "现在", "1月前", "10月前", "1年前", "1.5年前", "2.3年前"]);
  });
});
