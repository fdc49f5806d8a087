// The sources that a device has of its own: the Android app grants them, the daemon reads them, and the cards follow.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { insideAndroidApp } from "./host-shells";
import { expect, phone, test } from "./panel";

const PHONE = { id: "d2", name: "我的手机" };
const COMPUTER = { id: "d1", name: "书房的电脑" };

const card = (page: Page, name: string) =>
  page
    .locator("#cx-root .cxm-item, #cx-root .cx-item")
    .filter({ has: page.getByText(name, { exact: true }) });
const connect = (page: Page, name: string) =>
  card(page, name).getByRole("button", { name: "连接", exact: true });

/** Opens the sources of a device, with the panel running on the device `here`. */
async function open(page: Page, daemon: Daemon, here = PHONE, device = here): Promise<void> {
  await daemon.play("sources.here", { device: here.id });
  await page.goto(
    page.viewportSize()!.width < 500 ? "/#/mcollectors/connectors" : "/#/collectors/connectors",
  );
  await page.getByRole("button", { name: device.name }).click();
}

test.describe("in the Android app", () => {
  test.use(phone);

  test("one answer of the system decides about every source that was asked for", async ({ page, daemon }) => {
    const app = await insideAndroidApp(page);
    await open(page, daemon);
    for (const name of ["通话记录", "短信", "手机里的文件"]) {
      await connect(page, name).click();
      await expect(card(page, name)).toContainText("授权中");
    }
    expect(app.calls).toContainEqual(["requestPermissions", '["android.permission.READ_CALL_LOG"]']);
    await app.callPage("__qzPermResult", {
      "android.permission.READ_CALL_LOG": true,
      "android.permission.READ_MEDIA_IMAGES": true,
      "android.permission.READ_MEDIA_VIDEO": true,
    });
    await expect(card(page, "通话记录")).toContainText("正在读");
    await expect(card(page, "短信")).toContainText("没给权限");
    await expect(connect(page, "短信")).toBeVisible();

    // Files aren't sent by the app: the daemon collects them itself.
    const [armed] = await daemon.requests("/api/onboarding/source-folders");
    expect(armed!.body).toEqual({ collector: "android-files", extra_roots: ["/sdcard/Download"] });
    await expect.poll(() => app.calls).toContainEqual(["ingestNow"]);
    await daemon.wait(7000);
    await expect(card(page, "手机里的文件")).toContainText("已读到 42 条");
  });

  test("what was refused, and then granted in the settings, is read on return", async ({ page, daemon }) => {
    const granted = { "android.permission.READ_SMS": true, "android.permission.READ_CALL_LOG": true };
    const app = await insideAndroidApp(page, { answers: { permissionState: JSON.stringify(granted) } });
    await open(page, daemon);
    await connect(page, "短信").click();
    await app.callPage("__qzPermResult", {});
    await expect(card(page, "短信")).toContainText("没给权限");
    await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
    await expect(card(page, "短信")).toContainText("正在读");
    // Nobody has asked for this one.
    await expect(connect(page, "通话记录")).toBeVisible();
  });

  for (const [state, says] of [
    [{ allowed: true, fine: false, coarse: true }, "已允许"],
    [{ allowed: true, fine: false, coarse: false }, "没给权限"],
    [{ allowed: false, fine: true, coarse: true }, "连接"],
  ] as const) {
    test(`where the phone is: ${JSON.stringify(state)}`, async ({ page, daemon }) => {
      await insideAndroidApp(page, { answers: { locationState: JSON.stringify(state) } });
      await open(page, daemon);
      await expect(card(page, "位置")).toContainText(says);
    });
  }

  test("the way to the accessibility settings leads past the restricted ones every other time", async ({
    page,
    daemon,
  }) => {
    const app = await insideAndroidApp(page);
    await daemon.play("sources.card", { id: "android-adb", state: "unconnected" });
    await open(page, daemon);
    for (let i = 0; i < 3; i++) await connect(page, "让分身操作手机").click();
    const asked = () => app.calls.filter(([name]) => name === "openA11ySettings").map(([, flag]) => flag);
    await expect.poll(asked).toEqual([true, false, true]);
  });

  test("what the owner has to do stands in the pill when it is short", async ({ page, daemon }) => {
    await insideAndroidApp(page);
    const short = "请先打开手机的无线调试";
    await daemon.play("sources.card", { id: "android-adb", state: "need", need: `${short}。` });
    await open(page, daemon);
    const control = card(page, "让分身操作手机");
    await expect(control.locator(".cx-pill")).toHaveText(`${short}。`);
    await daemon.play("sources.card", { id: "android-adb", need: `${short}开关` });
    // The card is looked after while the tab shows.
    await expect(control.locator(".cx-pill")).toHaveText("要你处理");
    await expect(control.locator(".cx-errline")).toHaveText(`${short}开关`);
  });
});

test("without the app, permissions can't be asked for, and the phone is reached by the daemon", async ({
  page,
  daemon,
}) => {
  await daemon.play("sources.card", { id: "android-adb", state: "unconnected" });
  await open(page, daemon);
  await expect(card(page, "短信")).toBeVisible();
  await expect(connect(page, "短信")).toHaveCount(0);

  await daemon.overrule({
    path: "/api/phone/connect",
    status: 409,
    body: { error: "手机不在家里的网络" },
    times: 1,
  });
  await connect(page, "让分身操作手机").click();
  await expect(page.getByRole("alert")).toHaveText("手机不在家里的网络");
  await connect(page, "让分身操作手机").click();
  await expect(card(page, "让分身操作手机")).toContainText("正在连");
  await daemon.wait(7000);
  await expect(card(page, "让分身操作手机")).toContainText("已连接");
});

test("the sources of other devices only show how they stand", async ({ page, daemon }) => {
  await open(page, daemon, COMPUTER, PHONE);
  await expect(card(page, "手机日历")).toContainText("已读到 214 条");
  await expect(page.locator("#cx-root .cx-item").getByRole("button")).toHaveCount(0);
});

test("people can be chosen only while WeChat is connected, and the settings open on this computer", async ({
  page,
  daemon,
}) => {
  await open(page, daemon, COMPUTER);
  const choose = card(page, "微信聊天记录").getByRole("button", { name: "选择联系人" });
  await expect(choose).toBeEnabled();

  const data = await (await page.request.get("/api/connectors")).json();
  const wechat = data.connections.find(({ id }: { id: string }) => id === "wechat");
  Object.assign(wechat, { status: "error", error: "读不到微信的文件" });
  await daemon.overrule({ path: "/api/connectors", body: data });
  await page.reload();
  await page.getByRole("button", { name: COMPUTER.name }).click();
  await expect(choose).toBeDisabled();
  await expect(card(page, "微信聊天记录")).toContainText("读不到微信的文件");
  await page.getByRole("button", { name: "去打开权限" }).click();
  await expect(page.getByText("已打开系统设置")).toBeVisible();
  expect((await daemon.requests("/api/system/open-settings"))[0]!.body).toEqual({ pane: "full-disk" });
});
