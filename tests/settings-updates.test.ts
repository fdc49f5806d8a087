// Looking for updates, and what the programs that carry the panel make of them.

import type { Page } from "@playwright/test";
import { insideAndroidApp, insideDesktopShell } from "./host-shells";
import { expect, phone, test } from "./panel";

/**
 * Either id may match, depending on the layout that is drawn. The assertions below take a single
 * element, so both ids must not be in the page at once.
 */
const row = (page: Page) => page.locator("#upd-sub-pc, #upd-sub-m");
const box = (page: Page) => page.locator("#upd-box-pc, #upd-box-m");
const check = (page: Page) => page.getByRole("button", { name: "检查更新", exact: true }).click();

/**
 * Waits for the idle hint, so that a press right after it meets a row that is already drawn.
 */
async function open(page: Page): Promise<void> {
  await page.goto("/#/me/settings/about");
  await expect(row(page)).toContainText("点一下看看有没有新版");
}

/** What the daemon finds, and what the owner reads then. */
const FOUND = [
  [{}, "当前版本 v1.0.0 · 有新版本可升级", "到官网下载新版：quazel.invalid"],
  [{ form: "desktop", channel: "beta" }, "当前版本 v1.0.0 尝鲜 · 有新版本可升级", "想马上装"],
  [{ form: "skill" }, "当前版本 v1.0.0 · 有新版本可升级", "python3 ~/.agents/skills/quazel/self-update.py"],
  [{ candidate: "1.0.5" }, "当前版本 v1.0.0 · 有新版本可升级", "发现新版本 v1.0.5"],
  [{ has_update: false }, "已是最新版本 v1.0.0", ""],
  [{ has_update: false, dev_build: true, latest: "" }, "开发构建（1.0.0），不参与升级 · 线上最新 v?", ""],
] as const;

test("the row says what was found, and what to do on this installation", async ({ page, daemon }) => {
  await open(page);
  const first = { form: "binary", channel: "stable", candidate: "1.1.0", latest: "1.1.0", has_update: true };
  for (const [found, says, below] of FOUND) {
    // The spread comes last and wins over the defaults. With candidate 1.0.5, latest stays 1.1.0,
    // and the box has to name v1.0.5: the candidate is what is offered.
    await daemon.play("update", { ...first, dev_build: false, ...found });
    await check(page);
    await expect(row(page)).toHaveText(says);
    await expect(box(page)).toContainText(below);
  }
  // What the daemon remembers may be old.
  for (const { query } of await daemon.requests("/api/update/check")) expect(query).toBe("force=1");
});

test("a check that fails can be repeated, and one at a time is enough", async ({ page, daemon }) => {
  // Must come before the page is opened, so that the panel's timers run on this clock and can be
  // moved on by hand further down.
  await page.clock.install();
  await open(page);
  // Held, the answer stays away until the release below, which leaves time for a second press
  // while the first check is still running.
  await daemon.overrule({
    path: "/api/update/check",
    status: 502,
    body: { error: "下载站没有回应" },
    held: true,
  });
  await check(page);
  await expect(row(page)).toHaveText("正在检查…");
  await check(page);
  await daemon.release();
  await expect(box(page).getByRole("alert")).toHaveText("下载站没有回应");
  // Two presses, one request: the second was swallowed, not queued.
  expect(await daemon.requests("/api/update/check")).toHaveLength(1);

  await daemon.clear();
  await daemon.play("update", { has_update: false });
  await check(page);
  await expect(row(page)).toHaveText("已是最新版本 v1.0.0");
  // The result is only shown for a while. Within five seconds of the page's time the row is back
  // at its idle hint, without the test really waiting.
  await page.clock.runFor(5000);
  await expect(row(page)).toContainText("点一下看看有没有新版");
});

/** The host's state, what the owner reads, and what the button asks of the host. */
const HOST_STATES = [
  [{}, "点一下，桌面版就去下载新版并校验", "下载并更新", "checkUpdate"],
  [{ state: "checking" }, "桌面版正在检查更新…"],
  [{ state: "downloading", percent: 45, latest: "1.1.0" }, "正在下载 v1.1.0 · 45%"],
  [{ state: "downloading", percent: -1 }, "正在下载 v1.1.0…"],
  [
    { state: "ready", ready: "1.2.0" },
    "新版 v1.2.0 已下载并校验通过，更新只需几秒。",
    "更新并重启",
    "applyUpdate",
  ],
  [{ state: "applying" }, "正在更新到 v1.1.0，完成后澄枢会自动重启…"],
  [{ state: "failed", err: "x".repeat(95) }, `（${"x".repeat(90)}）`, "重试", "checkUpdate"],
  [{ noPkg: true, platform: "darwin" }, "这个版本暂时没有 macOS 的自动更新包", "打开下载页", "openDownload"],
  [{ repair: true, repairMode: "restart" }, "", "重新打开", "reopenApp"],
  [{ repair: true, repairMode: "fetching", current: "1.0.0" }, "正在重新安装 v1.0.0，完成后自动重启…"],
  [{ repair: true, repairMode: "nopkg" }, "", "打开下载页", "openDownload"],
  [{ repair: true, repairMode: "?" }, "", "重新安装", "repairInstall"],
  [
    { repair: true, repairMode: "?", state: "ready", ready: "1.1.0", current: "1.0.0" },
    "",
    "更新并重启",
    "applyUpdate",
  ],
] as const;

test("the desktop shell's progress shows as it comes", async ({ page }) => {
  const shell = await insideDesktopShell(page);
  await open(page);
  await check(page);
  // All rows run in one page, one after the other. The applying row expects v1.1.0 though its own
  // state names no version, so take care when moving rows. Rows without a third entry must show no
  // button.
  for (const [state, says, button, action] of HOST_STATES) {
    await shell.event("qz-desktop-update", { __qzDesktopUpdate: state });
    // The failed row sends 95 characters and expects 90 directly between the brackets, so a longer
    // error is cut there.
    await expect(box(page)).toContainText(says);
    if (!button) {
      await expect(box(page).getByRole("button")).toHaveCount(0);
      continue;
    }
    // Emptied in place, since the shell goes on writing to this same array. The exact comparison
    // below then proves that this press asked the host once, and for nothing else.
    shell.calls.length = 0;
    await box(page).getByRole("button", { name: button }).click();
    await expect.poll(() => shell.calls, button).toEqual([["qzDesktop", action]]);
    await expect(box(page).getByRole("button")).toBeDisabled();
  }
});

test("an update that broke off comes first, whatever the daemon says", async ({ page, daemon }) => {
  await daemon.play("update", { has_update: false });
  // Injected, the state is there without any event from the shell. The daemon reports no update,
  // so the row would say so if its answer came first.
  await insideDesktopShell(page, {
    injected: { __qzDesktopUpdate: { repair: true, repairMode: "restart" } },
  });
  await open(page);
  await check(page);
  await expect(row(page)).toHaveText("澄枢需要重新打开一次才能完成更新");
  await expect(box(page).getByRole("button", { name: "重新打开" })).toBeVisible();
});

test("a shell that knows nothing of updates gets no buttons", async ({ page }) => {
  await insideDesktopShell(page, { can: { updateUI: false } });
  await open(page);
  await check(page);
  await expect(box(page)).toContainText("到官网下载新版");
  // Counted only after the text has appeared, as a box not yet drawn would have no buttons either.
  await expect(box(page).getByRole("button")).toHaveCount(0);
});

test.describe("on a phone that shows another device", () => {
  test.use(phone);

  /** What the app has come to, once it has begun to look. */
  const VERDICTS = [
    [{ state: "uptodate" }, "已是最新版本 v0.9.0", ""],
    [{ state: "uptodate", noPkg: true, latest: "1.1.0" }, "有新版本可升级", "没有 安卓 的自动更新包"],
    [{ state: "failed", err: "没有网络" }, "点一下看看有没有新版", "没有网络"],
    [{ state: "downloading", percent: 3, latest: "1.1.0" }, "有新版本可升级", "正在下载 v1.1.0 · 3%"],
  ] as const;

  test("the app itself looks for updates", async ({ page, daemon }) => {
    const app = await insideAndroidApp(page, {
      answers: { appVersion: "0.9.0" },
      injected: { QZ_API_BASE: daemon.url },
    });
    await open(page);
    await expect(row(page)).toContainText("v0.9.0");
    // Spreads the news last, so a verdict could replace the platform.
    const state = (news: object) =>
      app.event("qz-desktop-update", { __qzDesktopUpdate: { platform: "android", ...news } });
    for (const [verdict, says, below] of VERDICTS) {
      app.calls.length = 0;
      await check(page);
      // The app must have been asked before any state is sent, or the state wouldn't belong to
      // this check. Other calls may stand beside this one.
      await expect.poll(() => app.calls).toContainEqual(["qzDesktop", "checkUpdate"]);
      // Left over from the last time.
      await state({ state: "uptodate" });
      // A verdict counts only once the app has reported that it is checking. The same uptodate
      // state is passed over here and accepted in the first round below.
      await expect(row(page)).toHaveText("正在检查…");
      await state({ state: "checking" });
      await state(verdict);
      await expect(row(page)).toContainText(says);
      await expect(box(page)).toContainText(below);
    }
    // Four checks, and the daemon was never asked: inside the app the answer comes from the app
    // alone.
    expect(await daemon.requests("/api/update/check")).toEqual([]);

    await state({ state: "ready", ready: "1.1.0" });
    await box(page).getByRole("button", { name: "安装" }).click();
    await expect.poll(() => app.calls).toContainEqual(["qzDesktop", "applyUpdate"]);
  });

  test("an app that never answers is given up", async ({ page, daemon }) => {
    await page.clock.install();
    await insideAndroidApp(page, { injected: { QZ_API_BASE: daemon.url } });
    await open(page);
    await check(page);
    await expect(row(page)).toHaveText("正在检查…");
    // No event is ever sent here, so only the panel's own timer can end the check, within a minute
    // of the page's time.
    await page.clock.runFor(60_000);
    await expect(box(page).getByRole("alert")).toHaveText("检查超时");
  });
});
