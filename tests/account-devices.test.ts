// The owner's devices: where the Vozud is, a code for a new device, the backup with its agreement, names and removal; and the
// heartbeat that leads back to sign-in.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { asTimePasses, expect, phone, readIsOver, test } from "./panel";

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
const toggle = (page: Page, name: string) => page.getByRole("switch", { name });
const code = (page: Page) => page.locator(".acct-code");
/**
 * Leaves out what was merely read. The length of the result tells how often the panel has really
 * asked for a change.
 */
const sentTo = async (daemon: Daemon, path: string) =>
  (await daemon.requests(path)).filter(({ method }) => method !== "GET").map(({ body }) => body);

/**
 * Waits for a sentence that depends on the status, so the tests begin with a page that has been
 * filled.
 */
async function open(page: Page): Promise<void> {
  await page.goto("/#/devices");
  await expect(page.getByText("分身正在 这台设备 上。")).toBeVisible();
}

// The same tests run in both layouts; the name is also what they branch on where the layouts
// differ.
for (const [name, layout] of Object.entries({ desktop: {}, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("a new device joins with six digits, and a half-typed name survives it", async ({
      page,
      daemon,
    }) => {
      await open(page);
      await press(page, "添加设备");
      await expect(code(page)).toHaveText(/^\d{6}$/);
      const digits = await code(page).textContent();
      await page.reload();
      // The same digits after a reload: the page shows the code that is already out and doesn't
      // ask for another.
      await expect(code(page)).toHaveText(digits!);
      await expect(page.getByText("10 分钟内有效")).toBeVisible();

      await press(page, "本机设备名");
      const field = page.getByPlaceholder("1–32 字符");
      // Left unsaved while the device joins, so the page redraws around a field that is in use.
      await field.fill("书房的");
      await daemon.play("code.used");
      await expect(page.locator("#acct-add .sp-bar")).toBeVisible();
      await daemon.wait(30_000);
      await expect(page.locator("#acct-add")).toContainText("「新买的笔记本」已加入");
      await expect(page.locator("#acct-list")).toContainText("新买的笔记本");
      // The new device has changed the list by now; neither the text nor the focus may have been
      // lost on the way.
      await expect(field).toHaveValue("书房的");
      await expect(field).toBeFocused();
    });

    test("half a name for this device is there again when one comes back", async ({ page, daemon }) => {
      await open(page);
      await press(page, "本机设备名");
      const field = page.getByPlaceholder("1–32 字符");
      await field.fill("书房的");
      // Pressed once more, the row doesn't take it away.
      await press(page, "本机设备名");
      await expect(field).toHaveValue("书房的");
      await page.goto("/#/wiki");
      // The list of devices comes before the page that it belongs on.
      await daemon.overrule({ path: "/api/account/status", delay: 500 });
      await page.goBack();
      // The field could be right at first and then be overwritten by the late answer, so the check
      // waits until that has been dealt with.
      await readIsOver(page, "/api/account/status");
      await expect(field).toHaveValue("书房的");
      await expect(page.getByText("还没保存")).toBeVisible();
    });

    test("a double click asks once whether a device shall go, and it goes once", async ({ page, daemon }) => {
      await open(page);
      let questions = 0;
      page.on("dialog", (question) => {
        questions++;
        return question.accept();
      });
      // The answer is held back, so the clicks that follow meet a removal that is still under way.
      await daemon.overrule({ path: "/api/account/devices/d3", held: true });
      const remove = page.locator("#acct-list .list-row", { hasText: "客厅平板" }).getByRole("button");
      await remove.dblclick();
      // On the phone the question is part of the page and is answered here. On the desktop it is
      // the browser's own dialog, which the handler above counts and accepts.
      if (name === "phone") await press(page, "确定");
      const sent = () => sentTo(daemon, "/api/account/devices/d3");
      await expect.poll(sent).toHaveLength(1);
      // A click during the removal must neither ask again nor send a second request.
      await remove.click();
      await expect(page.getByRole("dialog")).toHaveCount(0);
      expect(questions).toBe(name === "phone" ? 0 : 1);
      await daemon.release();
      await expect(page.getByText("已移除 客厅平板")).toBeVisible();
      // Counted once more after the end, in case a second request had merely been waiting for the
      // first.
      expect(await sent()).toHaveLength(1);
    });

    test("the backup is turned on only with the agreement", async ({ page, daemon }) => {
      await daemon.play("backup", { opt_in: false, state: "off" });
      await open(page);
      const backup = toggle(page, "云端备份");
      await backup.click();
      const agree = page.getByRole("button", { name: "同意并开启" });
      // Disabled until the box is ticked.
      await expect(agree).toBeDisabled();
      await press(page, "拒绝");
      await expect(agree).toHaveCount(0);
      await expect(backup).not.toBeChecked();
      // Opening the agreement and refusing it must not reach the daemon at all.
      expect(await sentTo(daemon, "/api/account/cloud-backup")).toEqual([]);

      await backup.click();
      await page.getByLabel("我已仔细阅读并同意").check();
      // Fails just once, so the second click below goes through to the daemon.
      await daemon.overrule({
        path: "/api/account/cloud-backup",
        status: 503,
        body: { error: "云端忙" },
        times: 1,
      });
      await agree.click();
      // The agreement stays open after the failure with its box still ticked, so that one more
      // click is enough.
      await expect(page.getByRole("alert")).toHaveText("云端忙");
      await agree.click();
      await expect(agree).toHaveCount(0);
      await expect(backup).toBeChecked();
      await expect(page.getByText("备份中…")).toBeVisible();
      await daemon.wait(10_000);
      await expect(page.locator("#acct-vault")).toContainText("已开启 · 刚刚");
    });
  });
}

test("a backup that waits for its first upload isn't called off while something else runs", async ({
  page,
  daemon,
}) => {
  // The backup is agreed to, but nothing has been uploaded yet; the text must tell this apart from
  // both off and done.
  await daemon.play("backup", { opt_in: true, state: "pending" });
  await open(page);
  const backup = page.locator("#acct-vault");
  await expect(backup).toContainText("已开启 · 等待第一次备份");
  await press(page, "添加设备");
  await expect(code(page)).toBeVisible();
  // Another operation locks the switch, but locked must not look like switched off.
  await expect(toggle(page, "云端备份")).toBeDisabled();
  await expect(toggle(page, "云端备份")).toBeChecked();
  await expect(backup).toContainText("已开启 · 等待第一次备份");
});

test("a device that went although the answer got lost isn't called a failure", async ({ page, daemon }) => {
  await open(page);
  // The daemon does remove the device, and then the connection is cut. The panel has no answer to
  // go by and must find out in another way what has become of it.
  await daemon.overrule({ path: "/api/account/devices/d3", after: true, cut: true });
  // Set up before the click, because the dialog opens while the click is still going on.
  page.once("dialog", (question) => question.accept());
  await page.locator("#acct-list .list-row", { hasText: "客厅平板" }).getByRole("button").click();
  await expect(page.getByText("已移除 客厅平板")).toBeVisible();
});

test("what was done isn't called a failure when its answer gets lost", async ({ page, daemon }) => {
  await daemon.play("backup", { opt_in: false, state: "off" });
  await open(page);
  // Each of these requests takes effect once and loses its answer. What follows goes through them
  // one by one.
  for (const path of ["cloud-backup", "devices/add", "devices/add/cancel", "pin-center", "device"])
    await daemon.overrule({ path: `/api/account/${path}`, method: "POST", after: true, cut: true, times: 1 });

  await toggle(page, "云端备份").click();
  await page.getByLabel("我已仔细阅读并同意").check();
  await press(page, "同意并开启");
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await expect(toggle(page, "云端备份")).toBeChecked();

  await press(page, "添加设备");
  await expect(code(page)).toHaveText(/^\d{6}$/);
  await press(page, "取消");
  await expect(code(page)).toHaveCount(0);

  await toggle(page, "固定中心").click();
  await expect(page.getByText("本机", { exact: true })).toBeVisible();
  await press(page, "本机设备名");
  await page.getByPlaceholder("1–32 字符").fill("书架旁边");
  await press(page, "保存");
  await expect(page.getByText("本机设备名已改为「书架旁边」")).toBeVisible();
  // Looked at after all five, so that an error from any of them that is still showing would be
  // found.
  await expect(page.locator(".toast-error")).toHaveCount(0);
  // One request each: the panel found out that it had worked, and didn't simply send the change
  // again.
  for (const path of ["cloud-backup", "pin-center", "device", "devices/add", "devices/add/cancel"])
    expect(await sentTo(daemon, `/api/account/${path}`)).toHaveLength(1);
});

test("devices that couldn't be read aren't called none, and hold up nothing", async ({ page, daemon }) => {
  // The list first hangs and then fails. While it hangs, the rest of the page has to be usable;
  // once it fails, the reason has to appear.
  await daemon.overrule({ path: "/api/account/devices", held: true, status: 500, body: { error: "邮局忙" } });
  await open(page);
  // Checked before the release, so the switch can't have waited for the list.
  await expect(toggle(page, "云端备份")).toBeVisible();
  await daemon.release();
  await expect(page.getByText("设备列表没读到：邮局忙")).toBeVisible();
  // An empty list and an unread one are different things; the owner must not conclude that the
  // other devices are gone.
  await expect(page.getByText("还没有其它设备")).toHaveCount(0);
  // The overruled answer isn't limited to one time, so without this the retry would get the same
  // error.
  await daemon.clear();
  await press(page, "重试");
  await expect(page.locator("#acct-list")).toContainText("客厅平板");
});

test("this device gets another name", async ({ page }) => {
  await open(page);
  await press(page, "本机设备名");
  const field = page.getByPlaceholder("1–32 字符");
  await expect(field).toBeFocused();
  // A space alone counts as empty. The field stays open with the message, and the right name goes
  // into the same field.
  await field.fill(" ");
  await field.press("Enter");
  await expect(page.getByText("名字不能为空")).toBeVisible();
  await field.fill("书房的台式机");
  await field.press("Enter");
  await expect(page.getByText("本机设备名已改为「书房的台式机」")).toBeVisible();
  await expect(page.locator("#acct-my-name")).toHaveText("书房的台式机");
  await expect(field).toHaveCount(0);
  // The field that had the focus is gone. Focus returns to the button that opened it, so whoever
  // uses the keyboard goes on from there.
  await expect(page.getByRole("button", { name: "本机设备名" })).toBeFocused();
});

test("a code that is called off is no failure", async ({ page }) => {
  await open(page);
  await press(page, "添加设备");
  await expect(code(page)).toBeVisible();
  await press(page, "取消");
  await expect(code(page)).toHaveCount(0);
  await page.reload();
  // Waits for the page as it is without a code, so that the absence checked next means something.
  await expect(page.getByText("本机出一个 6 位配对码")).toBeVisible();
  await expect(page.getByText("已取消")).toHaveCount(0);
});

test("without a code the page says why, and offers another try", async ({ page, daemon }) => {
  await open(page);
  await daemon.overrule({
    path: "/api/account/devices/add",
    status: 500,
    body: { error: "邮局连不上" },
    times: 1,
  });
  await press(page, "添加设备");
  await expect(page.locator("#acct-add")).toContainText("邮局连不上");
  // A heartbeat brings a status that knows nothing of the failed request; the reason must survive
  // it.
  await page.evaluate("acctPollStatus()");
  await expect(page.locator("#acct-add")).toContainText("邮局连不上");
  await press(page, "重新出码");
  await expect(code(page)).toBeVisible();
});

test("a backup that can't be turned off says so, and stays on", async ({ page, daemon }) => {
  await open(page);
  // Fails every time, so the switch can't end up on through a later success of turning off.
  await daemon.overrule({ path: "/api/account/cloud-backup", status: 500, body: { error: "云端忙" } });
  // Turning off asks through the browser's dialog, where turning on shows the agreement.
  page.once("dialog", (question) => question.accept());
  await toggle(page, "云端备份").click();
  await expect(page.getByRole("alert")).toHaveText("云端忙");
  await expect(toggle(page, "云端备份")).toBeChecked();
});

test("a device is removed after a question, and the pinned one can't be", async ({ page, daemon }) => {
  await open(page);
  const tablet = page.locator("#acct-list .list-row", { hasText: "客厅平板" });
  // Each handler answers one dialog. The first says no and nothing may be sent; the second, set
  // later, says yes.
  page.once("dialog", (question) => question.dismiss());
  await tablet.getByRole("button").click();
  expect(await sentTo(daemon, "/api/account/devices/d3")).toEqual([]);
  page.once("dialog", (question) => question.accept());
  await tablet.getByRole("button").click();
  await expect(page.getByText("已移除 客厅平板")).toBeVisible();
  await expect(tablet).toHaveCount(0);

  await toggle(page, "固定中心").click();
  await expect(page.getByText("分身固定在 这台设备 上。")).toBeVisible();
  // With the center pinned, the page says that something can't be used and doesn't leave the owner
  // to find out by trying.
  await expect(page.getByText("固定中心时不可用")).toBeVisible();
});

test.describe("the heartbeat", () => {
  /** The operation began so many seconds before the test asks for it, however long the others took. */
  const status = (role: string, op?: { readonly kind: string; readonly secondsAgo?: number }) => ({
    path: "/api/account/status",
    body: {
      role,
      identity: { name: "阿澄" },
      op: op && { ...op, started_at: new Date(Date.now() - (op.secondsAgo ?? 0) * 1000).toISOString() },
    },
  });
  // A takeover that ended 60 seconds ago still keeps the panel open, one that ended 300 seconds
  // ago doesn't. The limit lies somewhere between, and these tests don't fix it more closely.
  const stays = [
    ["its own takeover runs", { kind: "activate", state: "running" }],
    ["its own takeover has failed", { kind: "activate", state: "failed" }],
    ["its own takeover has just ended", { kind: "activate", state: "done", secondsAgo: 60 }],
  ] as const;
  const leaves = [
    ["the Vozud has gone elsewhere", undefined],
    ["a takeover ended long ago", { kind: "activate", state: "done", secondsAgo: 300 }],
    ["only a code is out", { kind: "add", state: "running" }],
  ] as const;

  for (const [why, op] of leaves)
    test(`leads to sign-in when ${why}`, async ({ page, daemon }) => {
      // Opened while the Vozud is still here, so that it is the heartbeat that notices the change
      // and not the first load.
      await page.goto("/#/devices");
      await expect(page.locator("#acct-body")).toBeVisible();
      await daemon.play("standing", { frozen: { active_name: "我的手机" } });
      await daemon.overrule(status("frozen", op));
      // The panel may be quicker with its own heartbeat, and this document gone.
      await page.evaluate("void acctPollStatus()").catch(() => {});
      // Whoever signs in again is back here.
      await expect(page).toHaveURL(/\/login\.html#\/devices$/);
    });

  test("keeps the panel open while the Vozud is on its way here", async ({ page, daemon }) => {
    await page.goto("/#/devices");
    // All three cases run in the same open page; had one of them led away, the next check would
    // fail.
    for (const [, op] of stays) {
      await daemon.overrule(status("frozen", op));
      await page.evaluate("acctPollStatus()");
      await expect(page.locator("#acct-status")).toContainText("上使用。本机是节点");
    }
  });

  test("goes on for whoever stays with half-typed words, and leads them to sign-in later", async ({
    page,
    daemon,
  }) => {
    await page.clock.install();
    await open(page);
    await press(page, "本机设备名");
    const field = page.getByPlaceholder("1–32 字符");
    await field.fill("还没写完");
    const questions: string[] = [];
    let stays = true;
    // One handler for both attempts: it refuses to leave until the flag below is turned, and notes
    // the type of each question.
    page.on("dialog", (question) => {
      questions.push(question.type());
      return stays ? question.dismiss() : question.accept();
    });
    await daemon.play("standing", { frozen: { active_name: "我的手机" } });
    await daemon.overrule(status("frozen"));
    await asTimePasses(page, async () => questions.length).toBe(1);
    // Whoever stays is told why the page no longer works as before, and the words in the field are
    // kept.
    await expect(page.getByText("要重新登录才能继续")).toBeVisible();
    await expect(field).toHaveValue("还没写完");
    // From here on the owner agrees to leave, so the next attempt of the heartbeat gets through.
    stays = false;
    await asTimePasses(page, async () => page.url()).toContain("/login.html#/devices");
    // Exactly two: the panel hasn't pestered the owner in between, and no other kind of dialog has
    // come up.
    expect(questions).toEqual(["beforeunload", "beforeunload"]);
  });

  test("asks again before it believes that nobody is signed in", async ({ page, daemon }) => {
    await open(page);
    // Just this one path answers 401; the sign-in itself is still valid.
    await daemon.overrule({ path: "/api/account/status", status: 401, body: {} });
    // Waiting begins before the heartbeat, or the answer might come too early to be noticed.
    const asked = page.waitForResponse("**/api/auth/status");
    await page.evaluate("acctPollStatus()");
    await asked;
    // The second question was answered with a valid sign-in, so the 401 alone doesn't lead away.
    await expect(page.getByText("分身正在 这台设备 上。")).toBeVisible();
    // Now the sign-in is really over, and both answers agree.
    await page.request.post("/api/auth/logout");
    // With void the call returns at once; waiting for its promise would break when the page is
    // left.
    await page.evaluate("void acctPollStatus()");
    await expect(page).toHaveURL(/\/login\.html(#|$)/);
    // Nor does the way back lead to what was there.
    await page.goBack();
    // The browser could show the old page from its memory, with the names of the devices still on
    // it.
    await expect(page.getByText("书房的电脑")).toHaveCount(0);
  });
});
