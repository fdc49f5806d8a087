// Settings of the device in hand, the portrait of the owner, and beginning the first run again.

import type { Page } from "@playwright/test";
import { insideAndroidApp, insideDesktopShell } from "./host-shells";
import { expect, phone, test } from "./panel";

/**
 * Looked up by role and name at each use, so it still finds the switch after a redraw or a reload.
 */
const float = (page: Page) => page.getByRole("switch", { name: "悬浮窗" });

test.describe("the floating window", () => {
  test("quick presses end in the last wish", async ({ page, daemon }) => {
    await page.goto("/#/me/settings/ui");
    await expect(float(page)).toBeEnabled();
    // The delay keeps earlier changes under way while the next presses come. From off, three
    // presses wish for on, off, on, so the end must be on.
    await daemon.overrule({ path: "/api/float/enabled", delay: 200, after: true });
    await float(page).click();
    await float(page).click();
    await float(page).click();
    await expect(page.getByText("悬浮窗已打开")).toBeVisible();
    // The reload shows that the last wish was stored and not just drawn.
    await page.reload();
    await expect(float(page)).toBeChecked();

    await float(page).click();
    await expect(page.getByText("关着 · 平时不显示")).toBeVisible();
    await expect(float(page)).not.toBeChecked();
  });

  test("a change that fails shows what is stored", async ({ page, daemon }) => {
    // The refusal has no limit of times, so it holds for the whole test. The switch has to go back
    // to off, and the message carries the daemon's own words.
    await daemon.overrule({ path: "/api/float/enabled", status: 500, body: { error: "没有屏幕" } });
    await page.goto("/#/me/settings/ui");
    await float(page).click();
    await expect(page.getByText("没改成：没有屏幕")).toBeVisible();
    await expect(float(page)).not.toBeChecked();
  });

  test("the desktop shell keeps it, and the daemon isn't asked", async ({ page, daemon }) => {
    await insideDesktopShell(page, { injected: { __qzDesktopFloat: true } });
    await page.goto("/#/me/settings/ui");
    await expect(float(page)).toBeChecked();
    await float(page).click();
    await expect(page.getByText("悬浮窗已关闭")).toBeVisible();
    // An empty list covers reading as well as writing: neither the first state nor the change may
    // go through the daemon.
    expect(await daemon.requests("/api/float/*")).toEqual([]);
  });

  test("a shell that says nothing counts as off, and changes nothing", async ({ page }) => {
    // Installed before the page loads, so that the page's timers run on this clock and the waits
    // below take no real time.
    await page.clock.install();
    await page.addInitScript(() => {
      // The function takes messages and does nothing with them, so the panel waits for an answer
      // that doesn't come.
      Object.assign(window, { qzDesktop: Object.assign(() => {}, { localFloat: true }) });
    });
    await page.goto("/#/me/settings/ui");
    await expect(page.getByText("载入中…", { exact: true })).toBeVisible();
    // While the answer is awaited the switch can't be pressed. After 3100 ms of page time the
    // panel has given up, and it counts as off.
    await expect(float(page)).toBeDisabled();
    await page.clock.runFor(3100);
    await expect(float(page)).toBeEnabled();
    await float(page).click();
    // The change waits for the shell in the same way, then is reported as failed and leaves the
    // switch off.
    await page.clock.runFor(3100);
    await expect(page.getByText("没改成：电脑上的设置没读到")).toBeVisible();
    await expect(float(page)).not.toBeChecked();
  });
});

test.describe("notifications on the phone", () => {
  // A push subscription belongs to a service worker's registration, so these tests need workers
  // allowed.
  test.use({ ...phone, serviceWorkers: "allow" });

  // The first two share the name AbortError and differ in the message alone, so the name isn't
  // enough to choose the reason. The last two differ in both and lead to the same sentence.
  const REASONS: [name: string, message: string, says: string][] = [
    ["AbortError", "Registration failed - push service error", "这个浏览器连不上它的推送服务"],
    ["AbortError", "Registration failed - permission denied", "没有授权通知，无法推送"],
    ["NotAllowedError", "User denied permission", "没有授权通知，无法推送"],
  ];
  for (const [name, message, says] of REASONS)
    test(`a browser that can't subscribe says why: ${name}, ${message}`, async ({ page, context }) => {
      // With the permission granted, the refusal comes from subscribe itself and not from the
      // browser's question.
      await context.grantPermissions(["notifications"]);
      await page.addInitScript(
        ([name, message]) => {
          // DOMException takes the message first and the name second, the other way round than the
          // table. Being an init script, it replaces subscribe before the page's own code runs.
          PushManager.prototype.subscribe = () => Promise.reject(new DOMException(message, name));
        },
        [name, message] as const,
      );
      await page.goto("/#/me/settings/ui");
      await page.getByText("开启推送通知").tap();
      await expect(page.getByRole("dialog", { name: "开启失败" })).toContainText(`开启失败：${says}`);
    });
});

test.describe("inside the Android app", () => {
  test.use(phone);

  // Everything granted. Each case below overrides one or two of these fields, so its sentence can
  // be traced to them.
  const LOCATION = { allowed: true, fine: true, coarse: true, services: true, background: true };

  /** What the app answers from now on; it says so with an event. */
  const answer = (
    page: Page,
    name: "locationState" | "a11yState" | "floatPref",
    text: string,
    event: string,
  ) =>
    page.evaluate(
      ([name, text, event]) => {
        // The new answer is put in place before the event goes out, because a listener that asks
        // on the event must get the new text. The values are passed as arguments, since this
        // function runs in the page and can't see the test's variables.
        (window as unknown as { QuazelLocal: Record<string, () => string> }).QuazelLocal[name!] = () => text!;
        dispatchEvent(new Event(event!));
      },
      [name, text, event],
    );

  test("the floating window waits for the system's permission", async ({ page }) => {
    await insideAndroidApp(page, { answers: { floatPref: "0", setFloatPref: true } });
    await page.goto("/#/me/settings/ui");
    await float(page).tap();
    // The app took the wish, but floatPref still says "0". The switch follows what the app
    // reports, and turns on once that is "1".
    await expect(float(page)).not.toBeChecked();
    await answer(page, "floatPref", "1", "qz-float-state");
    await expect(float(page)).toBeChecked();
  });

  test("the row about the location says what is missing", async ({ page }) => {
    await insideAndroidApp(page);
    await page.goto("/#/me/settings/connect");
    const row = page.locator(".list-row", { hasText: "允许分身获取位置" });
    // The want_ fields are absent from the full state, and absent counts as wanted: the empty case
    // reads as precise. With fine false and coarse still true it becomes approximate only; with
    // both false no permission is left.
    const cases: [object, string][] = [
      [{ allowed: false }, "关着：分身问不到你的位置"],
      [{ fine: false, coarse: false }, "还没给定位权限：点开关重新授权，或去系统设置里给"],
      [{ services: false }, "手机定位服务关着：分身问起时会取不到"],
      [{}, "精确位置 · 分身问起时当场取一次，不留历史"],
      [{ want_precise: false }, "大致位置 · 分身问起时当场取一次，不留历史"],
      [{ fine: false }, "只有大致位置 · 分身问起时当场取一次，不留历史"],
      [{ background: false }, "精确位置 · 只在 App 打开时能取到（系统设置里改成「始终允许」后台也能取）"],
      [{ want_background: false }, "精确位置 · 只在 App 打开时能取到 · 分身问起时当场取一次，不留历史"],
    ];
    for (const [state, says] of cases) {
      await answer(page, "locationState", JSON.stringify({ ...LOCATION, ...state }), "qz-location-state");
      // The state is given as the message, so a failure names its case.
      await expect(row.locator("small"), JSON.stringify(state)).toHaveText(says);
    }
    // What the app can't say changes nothing.
    await answer(page, "locationState", "?", "qz-location-state");
    // "?" isn't JSON. The last readable state had allowed true, so the switch stays on.
    await expect(row.getByRole("switch")).toBeChecked();
  });

  test("operating the phone takes two of the system's pages on Android 13, and one before", async ({
    page,
  }) => {
    const app = await insideAndroidApp(page, { answers: { a11yState: '{"enabled":false,"sdk":33}' } });
    await page.goto("/#/me/settings/connect");
    const row = page.getByRole("button", { name: "让分身操作手机" });
    // Reads the calls anew at each poll and keeps the argument of those that opened the settings.
    const asked = () =>
      app.calls.filter(([name]) => name === "openA11ySettings").map(([, restricted]) => restricted);
    for (let i = 0; i < 3; i++) await row.tap();
    // On sdk 33 the presses alternate between the two pages, beginning with the restricted one. On
    // sdk 30, below, each press gives false.
    await expect.poll(asked).toEqual([true, false, true]);
    await answer(page, "a11yState", '{"enabled":false,"sdk":30}', "qz-a11y-state");
    await row.tap();
    await row.tap();
    await expect.poll(asked).toEqual([true, false, true, false, false]);
    await answer(page, "a11yState", '{"enabled":true,"running":true,"sdk":33}', "qz-a11y-state");
    await expect(page.getByText("已开启：分身能替你读界面、点按、输入")).toBeVisible();
  });

  test("the first run begins again, with what was read from the phone cleared", async ({ page, daemon }) => {
    await insideAndroidApp(page);
    await page.goto("/#/me/settings/about");
    const row = page.getByRole("button", { name: "重新走一遍首次引导" });
    // The handler must stand before the tap, because a native dialog blocks the page until it is
    // answered. Each is registered once, so the refusal doesn't also meet the second question.
    page.once("dialog", (question) => question.dismiss());
    await row.tap();
    // Refusing sends nothing, so the single request at the end belongs to the accepted question.
    expect(await daemon.requests("/api/onboarding/reset")).toEqual([]);
    page.once("dialog", (question) => question.accept());
    await row.tap();
    await expect(page).toHaveURL(/\/onboarding\.html$/);
    expect(await daemon.requests("/api/onboarding/reset")).toMatchObject([{ body: { clear_sources: true } }]);
  });
});

test("on the desktop the first run begins again and keeps every source", async ({ page, daemon }) => {
  await page.goto("/#/me/settings/about");
  await page.getByRole("button", { name: "重新走一遍首次引导" }).click();
  // Exact, because these words also begin the name of the row that opened the question.
  await page.getByRole("button", { name: "重新走", exact: true }).click();
  await expect(page).toHaveURL(/\/onboarding\.html$/);
  expect(await daemon.requests("/api/onboarding/reset")).toMatchObject([{ body: { clear_sources: false } }]);
});

test.describe("the portrait", () => {
  // The button changes its label while the work runs, so the pattern takes both names.
  const again = (page: Page) => page.getByRole("button", { name: /重新整理|整理中…/ });

  test("is put together again while the owner waits", async ({ page, daemon }) => {
    await page.goto("/#/portrait");
    await expect(page.getByText("上次整理：")).toBeVisible();
    await again(page).click();
    // Checked before the daemon's wait, after which the work is done and the button can be pressed
    // again.
    await expect(again(page)).toBeDisabled();
    await daemon.wait(7000);
    await expect(page.getByRole("heading", { name: "最近" })).toBeVisible();
    await expect(again(page)).toBeEnabled();
  });

  test("that is being put together already is followed to its end", async ({ page, daemon }) => {
    await page.goto("/#/wiki");
    // Started past the panel, which therefore has to learn from the daemon that the work is
    // running.
    await page.request.post("/api/wiki/brain/compile");
    await page.goto("/#/portrait");
    await expect(again(page)).toBeDisabled();
    await daemon.wait(7000);
    await expect(page.getByRole("heading", { name: "最近" })).toBeVisible();
  });

  test("says how it stands", async ({ page, daemon }) => {
    const cases: [object, string][] = [
      [{ running: true, summary: "# 你" }, "正在重新整理…"],
      [{ state: { compiled_at: "0001-01-01T00:00:00Z", error: "模型没应答" } }, "上次没整理成：模型没应答"],
      [{}, "还没整理过"],
    ];
    for (const [body, says] of cases) {
      await daemon.overrule({ path: "/api/wiki/brain", body });
      // Going to the address where the page already stands would not draw it again, so each round
      // leaves first and has the new answer read.
      await page.goto("/#/wiki");
      await page.goto("/#/portrait");
      await expect(page.getByText(says)).toBeVisible();
    }
    // The last case, an empty answer, is still in force here: without a summary the page says so.
    await expect(page.getByText("还没有整理出来")).toBeVisible();
    await daemon.overrule({ path: "/api/wiki/brain/compile", status: 409, body: { error: "正忙" } });
    await again(page).click();
    await expect(page.getByText("正忙")).toBeVisible();
    // After the refusal the button must not stay disabled, or the owner couldn't try again.
    await expect(again(page)).toBeEnabled();
  });
});

test("the release that is running is marked, however its version is written", async ({ page, daemon }) => {
  const releases = [
    { version: "1.2.0", date: "", groups: [{ kind: "other", label: "别的", items: ["<b>粗</b>"] }] },
    { version: "1.1.0", date: "12-01" },
  ];
  // The version comes with a "v", without one, and empty. The first two are written alike on the
  // page; the empty one shows a dash and marks no release.
  for (const [current, line, marked] of [
    ["v1.2.0", "当前版本 v1.2.0。", "v1.2.0"],
    ["1.1.0", "当前版本 v1.1.0。", "v1.1.0"],
    ["", "当前版本 v—。", undefined],
  ]) {
    await daemon.overrule({ path: "/api/changelog", body: { current, releases } });
    await page.goto("/#/wiki");
    await page.goto("/#/changelog");
    await expect(page.getByText(line!)).toBeVisible();
    if (marked) await expect(page.locator("article", { hasText: marked })).toContainText("当前版本");
    // Exact text counts the mark alone and leaves out the line above, which goes on with a
    // version.
    await expect(page.getByText("当前版本", { exact: true })).toHaveCount(marked ? 1 : 0);
  }
  // The tags can be read as letters, so the item's text wasn't taken as HTML.
  await expect(page.getByText("<b>粗</b>")).toBeVisible();
  await expect(page.getByText("（本版无条目）")).toBeVisible();
});
