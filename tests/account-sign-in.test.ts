// The way into the panel: sign-in with everything that may stand between the owner and their Vozud.

import type { Page } from "@playwright/test";
import { DEFAULT_PASSWORD } from "../daemon/account/default-password";
import type { Daemon } from "./daemon";
import { insideAndroidApp, insideDesktopShell } from "./host-shells";
import { asTimePasses, desktop, expect, phone, readIsOver, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Look, Walk } from "./walk-page";

declare const __walk: Walk;

const password = (page: Page) => page.getByLabel("密码", { exact: true });
const unlock = (page: Page) => page.getByRole("button", { name: "解 锁" });
const message = (page: Page) => page.getByRole("alert");
const panel = (page: Page) => page.locator("#view");

/**
 * Replaces whatever the field holds and submits from there. It returns once the key is pressed,
 * without waiting for an answer, so callers have to wait for the outcome they expect.
 */
async function signIn(page: Page, text = DEFAULT_PASSWORD): Promise<void> {
  await password(page).fill(text);
  await page.keyboard.press("Enter");
}

const sentTo = async (daemon: Daemon, path: string) =>
  (await daemon.requests(path)).filter(({ method }) => method === "POST").map(({ body }) => body);

/** What the daemon says of the Vozud's place. */
const standing = (daemon: Daemon, state: object) => daemon.play("standing", state);

test("the page that was asked for opens after signing in, without the pictures of an earlier owner", async ({
  page,
}) => {
  await page.request.post("/api/auth/login", { data: { password: DEFAULT_PASSWORD } });
  await page.request.post("/api/auth/logout");
  // The script runs before the page's own scripts, and again in every document loaded later. So
  // the check for null has to come before signing in, as the panel's load would put the entry
  // back.
  await page.addInitScript(() => localStorage.setItem("qz.mSnap.v1", "{}"));
  await page.goto("/#/wiki");
  await expect(page).toHaveTitle("澄枢 · 登录");
  await expect(password(page)).toBeFocused();
  await expect(page.getByLabel("分身的名字")).toHaveValue("阿澄");
  expect(await page.evaluate(() => localStorage.getItem("qz.mSnap.v1"))).toBeNull();
  await signIn(page);
  await expect(panel(page)).toBeVisible();
  await expect(page).toHaveURL(/\/#\/wiki/);

  // Somebody already signed in is passed on at once, and the part after the hash goes along.
  await page.goto("/login.html#/matters");
  await expect(page).toHaveURL(/\/index\.html#\/matters$/);
});

test("a browser of 2021 signs in, and a conversation opens in it", async ({ page }) => {
  // As far as a newer one can play it.
  await page.addInitScript(() => {
    // Pairs of a place and the names to be removed from it, before any script of the page runs.
    // `Reflect.deleteProperty` reports a failure by its result instead of throwing, so a name that
    // is missing or fixed doesn't stop the rest.
    const lost: [object, string[]][] = [
      [AbortSignal, ["timeout"]],
      [AbortSignal.prototype, ["reason", "throwIfAborted"]],
      [Array.prototype, ["at", "findLast", "findLastIndex", "toReversed", "toSorted"]],
      [HTMLElement.prototype, ["inert"]],
      [Object, ["hasOwn"]],
      [String.prototype, ["at"]],
    ];
    for (const [place, names] of lost) for (const name of names) Reflect.deleteProperty(place, name);
  });
  await page.goto("/login.html#/chat/linwan0000000000000000");
  await signIn(page);
  await expect(page.getByText("她说她去接你，不用开车。").first()).toBeVisible();
});

for (const address of ["/#/chat", "/login.html", "/join.html", "/onboarding.html"])
  test(`a browser that is too old says so at ${address}, in both languages`, async ({ page }) => {
    await page.addInitScript(() => {
      // Every question about a feature is answered with no, so even a current browser passes for
      // one that is too old.
      CSS.supports = () => false;
    });
    // It stops loading there.
    await page.goto(address, { waitUntil: "commit" });
    // The `s` flag lets the dot run across line breaks between the two languages, and `^` rules
    // out any text ahead of the notice.
    await expect(page.locator("body")).toHaveText(/^这个浏览器太旧.*This browser is too old/s);
  });

test("a wrong password and an empty one are said, and can be typed over", async ({ page, daemon }) => {
  daemon.troubled = true;
  await page.goto("/login.html");
  await unlock(page).click();
  await expect(message(page)).toHaveText("请输入密码");
  await signIn(page, "falsch");
  await expect(message(page)).toHaveText("密码不对");
  await expect(password(page)).toBeFocused();
  // Typed without clearing the field first. That the value is "again" and not "falschagain" shows
  // that the refused password gave way.
  await page.keyboard.type("again");
  await expect(password(page)).toHaveValue("again");

  // An answer can fail by its status, by not being JSON, or by not coming at all. For the broken
  // connection just the beginning is fixed, with at least one character of detail after it.
  const failures = [
    [{ status: 401, text: "" }, "密码错误，请重试"],
    [{ status: 502, text: "<html>" }, "HTTP 502"],
    [{ cut: true }, /^无法连接服务: ./],
  ] as const;
  for (const [answer, says] of failures) {
    await daemon.overrule({ path: "/api/auth/login", times: 1, ...answer });
    await signIn(page);
    await expect(message(page)).toHaveText(says);
    // The button has to recover after every failure; a page left locked would make the next
    // attempt impossible.
    await expect(unlock(page)).toBeEnabled();
  }
});

test.describe("a new installation", () => {
  test.use({ daemonOptions: ["--new"] });

  test("is named with the first sign-in, also after a start that took its time", async ({ page, daemon }) => {
    const name = page.getByLabel("分身的名字");
    // The first look at the status fails, so the page can't know yet that the installation is new.
    // The name field is therefore hidden at first and appears, focused, once a later look
    // succeeds.
    await daemon.overrule({
      path: "/api/auth/status",
      times: 1,
      status: 503,
      body: { error: "正在启动" },
    });
    await page.goto("/login.html");
    await expect(unlock(page)).toBeVisible();
    await expect(name).toBeHidden();
    await expect(name).toBeFocused();
    await signIn(page);
    await expect(message(page)).toHaveText("先给分身起个名字");
    await expect(name).toBeFocused();
    // The blanks around the name are typed on purpose and are gone from what is sent. The single
    // body below also shows that the attempt without a name never reached the daemon.
    await page.keyboard.type(" 小北 ");
    await signIn(page);
    await expect(panel(page)).toBeVisible();
    expect(await sentTo(daemon, "/api/auth/login")).toEqual([{ password: DEFAULT_PASSWORD, name: "小北" }]);
  });
});

test("a start that took its time never asks an owner for their Vozud's name", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/auth/status", times: 1, status: 502, body: { error: "正在启动" } });
  await page.goto("/login.html");
  await signIn(page);
  await expect(panel(page)).toBeVisible();
  // The body has no name in it: a failed look at the status mustn't be taken for a new
  // installation.
  expect(await sentTo(daemon, "/api/auth/login")).toEqual([{ password: DEFAULT_PASSWORD }]);
});

test("the default password is told only as long as it holds", async ({ page, daemon }) => {
  const hint = page.getByText("默认密码");
  await page.goto("/login.html");
  await expect(hint).toContainText(DEFAULT_PASSWORD);
  // Changing the password needs a session, so the owner signs in for it and out again. The login
  // page stays open all the while and knows nothing of the change.
  await page.request.post("/api/auth/login", { data: { password: DEFAULT_PASSWORD } });
  await page.request.post("/api/auth/password", { data: { old: DEFAULT_PASSWORD, new: "月亮湖边12" } });
  await page.request.post("/api/auth/logout");
  // Has the page look at the status now, instead of the test waiting for its next turn.
  await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
  await expect(hint).toBeHidden();
  // Fetched from the test process without the browser's cookies. The password mustn't stand in the
  // pages as they are delivered either, not merely be hidden in them.
  for (const path of ["/login.html", "/onboarding.html", "/"])
    expect(await (await fetch(daemon.url + path)).text()).not.toContain(DEFAULT_PASSWORD);
});

test.describe("what keeps the owner out", () => {
  // Each key is the title of a test, `state` is what the daemon reports, and `says` is the exact
  // text on the page. The percentage of 130.6 in the first case is shown as 100, so it is capped.
  const CASES = {
    "a move that goes on": {
      state: { sync: { active: true, kind: "join", message: "", percent: 130.6 } },
      says: "正在同步数据，完成后才能登录 · 100%",
    },
    "a version that is too old": {
      state: { sync: { active: true, kind: "upgrade", message: "先升级，再登录" } },
      says: "先升级，再登录",
    },
    "a device that was removed": { state: { removed: "这台设备已经被移除" }, says: "这台设备已经被移除" },
    "the default password, from outside": {
      state: { remote_login_blocked: "先在本机改掉默认密码" },
      says: "先在本机改掉默认密码",
    },
  };
  for (const [name, { state, says }] of Object.entries(CASES))
    test(name, async ({ page, daemon }) => {
      await page.clock.install();
      await page.goto("/login.html");
      await expect(unlock(page)).toBeEnabled();
      // Typed before the obstacle appears. It must still be there when the obstacle is gone, so
      // the page may not rebuild or empty the field meanwhile.
      await password(page).fill("half typ");
      await standing(daemon, state);
      await asTimePasses(page, () => page.getByText(says, { exact: true }).isVisible()).toBe(true);
      await expect(unlock(page)).toBeDisabled();
      // A disabled button alone might not keep Enter from submitting. The empty list at the end
      // shows that nothing was sent.
      await page.keyboard.press("Enter");
      await expect(page.getByRole("link", { name: "加入已有分身" })).toBeVisible();
      // An empty state lifts the obstacle, and the page has to notice that by itself, without a
      // reload.
      await standing(daemon, {});
      await asTimePasses(page, () => unlock(page).isEnabled()).toBe(true);
      await expect(page.getByText(says, { exact: true })).toBeHidden();
      await expect(password(page)).toHaveValue("half typ");
      expect(await sentTo(daemon, "/api/auth/login")).toEqual([]);
    });

  test("a move that began just now", async ({ page, daemon }) => {
    daemon.troubled = true;
    await page.goto("/login.html");
    await expect(unlock(page)).toBeEnabled();
    // Set up after the button was enabled, so that the page first took the way for free. The
    // refusal of the sign-in carries the same `sync` as the status, and the button must lock on
    // account of it.
    const sync = { active: true, kind: "handover", message: "正在交给新的中心" };
    await daemon.overrule({ path: "/api/auth/status", body: { sync } });
    await daemon.overrule({ path: "/api/auth/login", status: 409, body: { error: "稍等", sync } });
    await signIn(page);
    await expect(page.getByText("正在交给新的中心")).toBeVisible();
    await expect(message(page)).toHaveText("稍等");
    await expect(unlock(page)).toBeDisabled();
  });
});

test.describe("a Vozud that runs elsewhere", () => {
  const activate = "/api/account/activate";
  const restore = "/api/account/cloud-restore";
  // An answer without a `mode` names no other place to go to, so the page opens its own panel
  // afterwards.
  const begun = { path: activate, body: {} };

  test("stays there until the owner signs in here, and then comes over", async ({ page, daemon }) => {
    await standing(daemon, { frozen: { active_name: "我的手机" }, center_here: false });
    await daemon.overrule(begun);
    await page.request.post("/api/auth/login", { data: { password: DEFAULT_PASSWORD } });
    await page.goto("/login.html");
    // The session made above isn't enough to fetch the Vozud. The page ends it by itself, and
    // nothing is activated until the owner signs in on this page.
    await expect.poll(() => sentTo(daemon, "/api/auth/logout")).toHaveLength(1);
    await expect(page.getByTitle("分身在另外一台设备上")).toBeVisible();
    expect(await sentTo(daemon, activate)).toEqual([]);
    await signIn(page);
    await expect.poll(() => sentTo(daemon, activate)).toEqual([{ via: "login" }]);
    await expect(page).toHaveURL(/\/index\.html$/);
  });

  test("counts as on its way when nobody says so in time", async ({ page, daemon }) => {
    // Three times that for the move.
    await page.addInitScript(() => Object.assign(window, { QZ_LOGIN_FETCH_TIMEOUT_MS: "1000" }));
    await standing(daemon, { frozen: true });
    await daemon.overrule({ path: activate, hang: true });
    await page.goto("/login.html");
    await signIn(page);
    await expect(message(page)).toHaveText("正在联系上一台设备…");
    await expect(unlock(page)).toBeDisabled();
    await expect(page).toHaveURL(/\/index\.html$/);
  });

  test("that can't come leaves the reason, and nobody signed in", async ({ page, daemon }) => {
    await standing(daemon, { frozen: true });
    await daemon.overrule({ path: activate, status: 400, body: { error: "这台设备上没有分身" } });
    await page.goto("/login.html");
    await signIn(page);
    await expect(message(page)).toHaveText("这台设备上没有分身");
    await expect(unlock(page)).toBeEnabled();
    // The password was right, so a session had begun. When the move fails, the page has to end it
    // again, or the owner would be signed in here without their Vozud.
    expect((await page.request.get("/api/inbox")).status()).toBe(401);

    // Whoever signs in in another tab stays there, and this one stays here.
    await page.request.post("/api/auth/login", { data: { password: DEFAULT_PASSWORD } });
    // Looked at once while the Vozud is still elsewhere and once when nothing is in the way. In
    // neither case may this page end the other tab's session, as the 200 shows, nor drop its
    // message.
    for (const state of [{ frozen: true }, {}]) {
      await standing(daemon, state);
      // The wait is set up before the event that causes the look, since a quick answer could
      // otherwise be missed.
      const looked = readIsOver(page, "/api/auth/status");
      await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
      await looked;
      expect((await page.request.get("/api/inbox")).status()).toBe(200);
    }
    await expect(message(page)).toHaveText("这台设备上没有分身");
  });

  // The answer that sends the owner to another device: its address, its name and a session for it.
  // The tests differ in the address they pass in.
  const centre = (url: string) => ({
    path: activate,
    body: { mode: "connect_center", center: { url, name: "书房的电脑" }, center_session: "s-1" },
  });

  test("and is to stay there takes the owner there", async ({ page, daemon }) => {
    // Both names lead to the same daemon, but to the browser they are different origins, so the
    // change of address is visible. The two slashes added below have to come out as one.
    const there = daemon.url.replace("127.0.0.1", "localhost");
    await standing(daemon, { pinned: { here: false } });
    await daemon.overrule(centre(`${there}//`));
    await page.goto("/login.html");
    await signIn(page);
    await expect(page.getByText("分身固定在「书房的电脑」上 · 正在连接")).toBeVisible();
    await expect(page).toHaveURL(`${there}/`);
  });

  test("and has no address one can trust opens this device's own panel", async ({ page, daemon }) => {
    await standing(daemon, { pinned: { here: false } });
    // An address with this scheme would run as script if the page followed it. It is expected to
    // be passed over in favour of the device's own panel.
    await daemon.overrule(centre("javascript:alert(1)"));
    await page.goto("/login.html");
    await signIn(page);
    await expect(page).toHaveURL(`${daemon.url}/index.html`);
  });

  test("and is to stay there is handed to the phone's app", async ({ page, daemon }) => {
    const app = await insideAndroidApp(page);
    await standing(daemon, { pinned: { here: false } });
    await daemon.overrule(centre("http://192.168.1.4:8420"));
    await page.goto("/login.html");
    await signIn(page);
    // Inside the app the page doesn't go there itself. It hands over the address and the session,
    // and stays where it is.
    await expect.poll(() => app.calls).toContainEqual(["connectCenter", "http://192.168.1.4:8420", "s-1"]);
    await expect(page).toHaveURL(/login\.html(#|$)/);
  });

  test("on a device that is gone comes out of the cloud when the owner agrees", async ({ page, daemon }) => {
    // `backup_at` has no time zone, and its hour and minute appear unchanged on the page: 09:05
    // stays 09:05.
    const away = {
      pinned: { here: false },
      cloud_restore: { state: "ok", name: "书房的电脑", backup_at: "2020-03-07T09:05:00" },
    };
    await standing(daemon, away);
    await daemon.overrule({ path: restore, body: {} });
    await page.clock.install();
    await page.goto("/login.html");
    await expect(page.getByText("主设备「书房的电脑」已下线，已退出登录")).toBeVisible();
    await expect(page.getByText("（备份更新于 2020年3月7日 09:05）")).toBeVisible();
    const wish = page.getByRole("button", { name: "从云端恢复到这台设备" });

    // Before signing in, the click merely notes the wish and asks for the password. The question
    // itself comes after a successful sign-in.
    await wish.click();
    await expect(message(page)).toHaveText("先解锁，解锁后从云端恢复");
    await expect(password(page)).toBeFocused();
    // The handler has to be registered before the sign-in that raises the question, as Playwright
    // dismisses a dialog that nobody listens for. Saying no ends the session and restores nothing.
    page.once("dialog", (question) => question.dismiss());
    await signIn(page);
    await expect.poll(() => sentTo(daemon, "/api/auth/logout")).toHaveLength(1);
    await expect(unlock(page)).toBeEnabled();
    expect(await sentTo(daemon, restore)).toEqual([]);

    // Nobody takes the panel for a restored one when it can't be asked how things stand.
    await wish.click();
    // The status is cut off while the question is open, so it is the look after the owner's yes
    // that fails. No restore may follow, and the page has to stay here.
    page.once("dialog", async (question) => {
      await daemon.overrule({ path: "/api/auth/status", cut: true, times: 1 });
      await question.accept();
    });
    await signIn(page);
    await expect(message(page)).toHaveText(/^无法连接服务/);
    await expect(page).toHaveURL(/\/login\.html$/);
    expect(await sentTo(daemon, restore)).toEqual([]);

    // What didn't get there is offered again, also to somebody who is still signed in.
    await daemon.overrule({ path: restore, cut: true, times: 1 });
    await standing(daemon, { ...away, authed: true });
    await wish.click();
    page.once("dialog", (question) => question.accept());
    await signIn(page);
    await expect(message(page)).toHaveText(/^无法连接服务/);
    // More than `asked + 1` means at least two further looks. The offer has to outlast them,
    // although the status now reports a session.
    const asked = (await daemon.requests("/api/auth/status")).length;
    await asTimePasses(page, async () => (await daemon.requests("/api/auth/status")).length).toBeGreaterThan(
      asked + 1,
    );
    await expect(wish).toBeEnabled();

    await wish.click();
    page.once("dialog", (question) => question.accept());
    await signIn(page);
    await expect(page).toHaveURL(/\/index\.html$/);
    // Two requests: the one that was cut off and this last one. The attempts that ended earlier
    // sent none, and the Vozud was never activated along the way.
    expect(await sentTo(daemon, restore)).toEqual([{}, {}]);
    expect(await sentTo(daemon, activate)).toEqual([]);
  });

  test("on a device that is back meanwhile stays there, with all that the cloud hasn't got", async ({
    page,
    daemon,
  }) => {
    // The two states differ in `cloud_restore.state` alone: `ok` offers the cloud, while `online`
    // means that the device can be reached again.
    const gone = { pinned: { here: false }, cloud_restore: { state: "ok", name: "书房的电脑" } };
    const back = { pinned: { here: false }, cloud_restore: { state: "online", name: "书房的电脑" } };
    await daemon.overrule(centre("http://192.168.1.4:8420"));
    const wish = page.getByRole("button", { name: "从云端恢复到这台设备" });
    // Makes the page look at the status and returns when that look is over, so the steps after it
    // can count on the page knowing the new state.
    const seen = async () => {
      const looked = readIsOver(page, "/api/auth/status");
      await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
      await looked;
    };
    // In the app the other device's address is handed over instead of opened, so the page doesn't
    // leave for a place that this test can't reach.
    await insideAndroidApp(page);

    // Seen before signing in, it isn't even asked about.
    await standing(daemon, gone);
    await page.goto("/login.html");
    await wish.click();
    // The wish was noted while the device was gone. Once it is back, the wish must lapse: signing
    // in goes straight to activation.
    await standing(daemon, back);
    await seen();
    await expect(message(page)).toBeHidden();
    await signIn(page);
    await expect.poll(() => sentTo(daemon, activate)).toHaveLength(1);

    // It comes back while the owner thinks about the question.
    await page.request.post("/api/auth/logout");
    await standing(daemon, gone);
    await page.goto("/login.html");
    await wish.click();
    // Here the device returns between the question and the answer, so the page has to look again
    // after the yes. The second activation, and no restore at all, shows that it did.
    page.once("dialog", async (question) => {
      await standing(daemon, back);
      await question.accept();
    });
    await signIn(page);
    await expect.poll(() => sentTo(daemon, activate)).toHaveLength(2);
    expect(await sentTo(daemon, restore)).toEqual([]);
  });
});

test.describe("a finger", () => {
  test.use(phone);

  test("is asked for once by itself, and can be asked for again", async ({ page }) => {
    await page.request.post("/api/auth/login", { data: { password: DEFAULT_PASSWORD } });
    // A token can be had only with a session, so it is made before signing out. Afterwards it is
    // the one thing that lets the owner in through the finger.
    const made = await page.request.post("/api/auth/biometric/device-token", { data: { name: "手机" } });
    const { token } = (await made.json()) as { token: string };
    await page.request.post("/api/auth/logout");
    const app = await insideAndroidApp(page, { answers: { biometricEnrolled: true } });
    const prompts = () => app.calls.filter(([method]) => method === "biometricLogin").length;
    await page.goto("/login.html");
    await expect.poll(prompts).toBe(1);
    // Plays the app's answer to the first prompt. A cancelled or expired one goes without a
    // message and leaves the button usable.
    await app.callPage("__qzBioResult", false, "已取消或超时");
    const finger = page.getByRole("button", { name: "指纹 / 面容解锁" });
    await expect(finger).toBeEnabled();
    await expect(message(page)).toBeHidden();

    await finger.click();
    await app.callPage("__qzBioResult", false, "");
    await expect(message(page)).toHaveText("指纹验证失败");
    // One prompt by itself and one by the click. The failure in between didn't raise another on
    // its own.
    expect(prompts()).toBe(2);
    await finger.click();
    await app.callPage("__qzBioResult", true, token);
    await expect(page).toHaveURL(/\/index\.html$/);
  });
});

test.describe("a finger, after signing out", () => {
  test.use(phone);

  test("isn't asked for by itself", async ({ page }) => {
    await page.request.post("/api/auth/login", { data: { password: DEFAULT_PASSWORD } });
    await page.request.post("/api/auth/biometric/device-token", { data: { name: "手机" } });
    const app = await insideAndroidApp(page, { answers: { biometricEnrolled: true } });
    // The owner signs out through the panel here, unlike above, where the session ends by a bare
    // request. The login page reached this way must not raise the prompt.
    await page.goto("/#/me/settings/account");
    await page.getByRole("button", { name: "退出登录" }).click();
    // By then the page would have asked.
    await expect(page.getByRole("button", { name: "指纹 / 面容解锁" })).toBeEnabled();
    expect(app.calls.filter(([method]) => method === "biometricLogin")).toEqual([]);
  });
});

test("a new version is found before signing in, and the desktop shell installs it", async ({
  page,
  daemon,
}) => {
  const shell = await insideDesktopShell(page, { injected: { __qzDesktopUpdate: { platform: "darwin" } } });
  await page.goto("/login.html");
  await page.getByRole("button", { name: "检查更新" }).click();
  await expect(page.getByRole("heading", { name: "发现新版本 v1.1.0" })).toBeVisible();
  await page.getByRole("button", { name: "下载并更新" }).click();
  // The shell reports its progress through events, and the page just follows them. The button for
  // restarting appears once the shell says that the version is ready.
  await shell.event("qz-desktop-update", {
    __qzDesktopUpdate: { state: "downloading", percent: 40, latest: "1.1.0" },
  });
  await expect(page.getByText("正在下载 v1.1.0 · 40%", { exact: true })).toBeVisible();
  await shell.event("qz-desktop-update", { __qzDesktopUpdate: { state: "ready", ready: "1.1.0" } });
  await page.getByRole("button", { name: "更新并重启" }).click();
  // Three buttons were pressed, but the shell was called twice, first to check and then to apply.
  // The exact list also rules out a repeated call.
  expect(shell.calls).toEqual([
    ["qzDesktop", "checkUpdate"],
    ["qzDesktop", "applyUpdate"],
  ]);

  // The version carries a tag to show that it is printed as text and not taken as markup.
  await daemon.play("update", { has_update: false, current: "<i>1.0.0" });
  await page.getByRole("button", { name: "检查更新" }).click();
  await expect(page.getByText("已是最新版本 v<i>1.0.0")).toBeVisible();
});

const LOOKS: Look[] = ["whatSticksOut", "cutTexts", "smallTargets", "barriers"];

for (const [layout, use] of Object.entries({ desktop, phone }))
  test.describe(layout, () => {
    test.use({ ...use, contextOptions: { reducedMotion: "reduce" } });

    test("everything fits and can be reached", async ({ page, daemon }) => {
      // An awkward state for the layout: a locked sign-in with a long message and, below it, a
      // cloud offer whose device name is 40 characters long.
      await standing(daemon, {
        sync: { active: true, kind: "upgrade", message: "这台设备的澄枢太旧，升级后才能登录", percent: 40 },
        cloud_restore: { state: "ok", name: "很".repeat(40), backup_at: "2020-03-07T09:05:00" },
      });
      await prepareWalk(page);
      await page.goto("/login.html");
      // The update dialog is opened as well, so the looks judge the page with everything on it at
      // once.
      await page.getByRole("button", { name: "去升级" }).click();
      await expect(page.getByRole("heading", { name: /发现新版本/ })).toBeVisible();
      expect(await page.evaluate((looks) => __walk.look(looks), LOOKS)).toEqual([]);
    });
  });
