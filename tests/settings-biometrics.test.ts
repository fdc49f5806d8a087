// Signing in with a finger or a face: in the browser with a passkey of Chromium's own pretended device, in the Android app
// through its prompt.

import type { CDPSession, Page } from "@playwright/test";
import { insideAndroidApp, insideDesktopShell } from "./host-shells";
import { withModules } from "./modules";
import { expect, phone, test } from "./panel";

/**
 * Gives types to the callbacks of page.evaluate, which run in the browser. The value has to be
 * there already, which is why withModules is called before the page is opened.
 */
declare const modules: typeof import("../web/settings/biometrics");

// Passkeys need a name in the address.
test.use({ baseURL: async ({ daemon }, use) => use(daemon.url.replace("127.0.0.1", "localhost")) });

/**
 * Gives the page's browser a pretended device that holds passkeys and answers by itself, and
 * returns the DevTools session with a switch for whether the finger is recognised. Call it before
 * anything on the page asks for a passkey.
 */
async function withFinger(
  page: Page,
): Promise<CDPSession & { setAccepted(accepted: boolean): Promise<void> }> {
  const session = await page.context().newCDPSession(page);
  // Has to come first: the protocol refuses to add a device while its WebAuthn domain is off.
  await session.send("WebAuthn.enable");
  const { authenticatorId } = await session.send("WebAuthn.addVirtualAuthenticator", {
    options: {
      protocol: "ctap2",
      transport: "internal",
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  });
  // With false the device stays plugged in and keeps its passkeys, but the check of the user
  // fails, as with a wrong finger.
  const setAccepted = async (isUserVerified: boolean) => {
    await session.send("WebAuthn.setUserVerified", { authenticatorId, isUserVerified });
  };
  return Object.assign(session, { setAccepted });
}

const screen = (page: Page) => page.getByRole("dialog");
const rowOf = (page: Page, name: string) => screen(page).locator(".list-row", { hasText: name });
const enable = (page: Page) => screen(page).getByRole("button", { name: "在此设备启用" });

/**
 * Waits for a row that comes with the list from the daemon, so that no test presses a button
 * before the list is there. Where the list is empty or can't be read, the tests open the dialog
 * themselves, as this would wait in vain.
 */
async function open(page: Page): Promise<void> {
  await page.goto("/#/me/settings/account");
  await page.getByRole("button", { name: "指纹 / 面容登录" }).click();
  await expect(rowOf(page, "Mac · Safari")).toBeVisible();
}

test("a finger that was set up signs in, until it is turned off", async ({ page, daemon }) => {
  // Whoever isn't signed in is refused, which browsers report, also of the panel's last requests.
  daemon.troubled = true;
  const finger = await withFinger(page);
  await withModules(page, "settings/biometrics");
  await open(page);
  await enable(page).click();
  await expect(rowOf(page, "本设备")).toContainText("Linux · Chrome");
  await expect(page.locator("#me-bio-sub")).toHaveText("本设备已启用");

  // Asks for something that needs a session, so a refusal shows up as false and not as an
  // exception.
  const mayEnter = () => page.evaluate(async () => (await fetch("/api/a2a/status")).ok);
  const signOut = () => page.evaluate(() => fetch("/api/auth/logout", { method: "POST" }).then(() => {}));
  // Turns both ends into a string: "in" for success, otherwise the message an owner would read. A
  // refused login therefore doesn't throw here, and the tests can compare the wording.
  const signIn = () =>
    page.evaluate(() => modules.QZBio.login().then(() => "in", modules.QZBio.friendlyError));
  await signOut();
  expect(await mayEnter()).toBe(false);
  // Refused first and accepted afterwards, with the same passkey: a failed attempt mustn't use it
  // up or block the next one.
  await finger.setAccepted(false);
  expect(await signIn()).toBe("已取消或超时");
  await finger.setAccepted(true);
  expect(await signIn()).toBe("in");
  expect(await mayEnter()).toBe(true);

  await rowOf(page, "本设备").getByRole("button", { name: "停用" }).click();
  await expect(enable(page)).toBeVisible();
  await expect(page.locator("#me-bio-sub")).toHaveText("未启用");
  await signOut();
  // The passkey is still on the pretended device, so it is the daemon or the panel that has to say
  // no. The wording is left open.
  expect(await signIn()).not.toBe("in");
});

test("a device whose finger was turned off elsewhere can be set up again", async ({ page, daemon }) => {
  await withFinger(page);
  await open(page);
  await enable(page).click();
  await expect(rowOf(page, "本设备")).toBeVisible();
  // The browser's own note of which passkey is its own. It outlives the deletion below, which goes
  // past the panel, and so is out of date after the reload.
  const id = await page.evaluate(() => localStorage.getItem("qz_bio_cred"));
  await page.request.delete(`/api/auth/biometric/webauthn/${encodeURIComponent(id!)}`);
  await page.reload();
  await open(page);
  await expect(enable(page)).toBeVisible();
  await expect(page.locator("#me-bio-sub")).toHaveText("未启用");

  // It may have been the last one.
  await enable(page).click();
  await expect(rowOf(page, "本设备")).toBeVisible();
  // Null in place of empty lists, which the panel has to take for "none".
  const none = { credentials: null, device_tokens: null };
  await daemon.overrule({ path: "/api/auth/biometric", body: none });
  await page.reload();
  await page.getByRole("button", { name: "指纹 / 面容登录" }).click();
  await expect(enable(page)).toBeVisible();
  await expect(page.locator("#me-bio-sub")).toHaveText("未启用");
});

test("what goes wrong is said, and can be tried again", async ({ page, daemon }) => {
  const finger = await withFinger(page);
  await open(page);
  await finger.setAccepted(false);
  await enable(page).click();
  await expect(screen(page).getByRole("alert")).toHaveText("已取消或超时");
  await expect(enable(page)).toBeEnabled();

  // Just the deletion of this one passkey fails; the list itself is still read as usual.
  await daemon.overrule({ path: "/api/auth/biometric/webauthn/pk-mac", status: 500, body: { error: "忙" } });
  await rowOf(page, "Mac · Safari").getByRole("button", { name: "删除" }).click();
  await expect(screen(page).getByRole("alert")).toHaveText("忙");
  // The row may go when the daemon has deleted the passkey, not when the button was pressed.
  await expect(rowOf(page, "Mac · Safari")).toBeVisible();

  await daemon.overrule({ path: "/api/auth/biometric", status: 500, body: { error: "读不到" } });
  await page.reload();
  await page.getByRole("button", { name: "指纹 / 面容登录" }).click();
  await expect(screen(page).getByRole("alert")).toHaveText("读不到");
  await expect(enable(page)).toBeVisible();
});

test("the Mac's own window leads to the browser", async ({ page }) => {
  const shell = await insideDesktopShell(page);
  // Runs before the page's own scripts at the next navigation, so it has to be registered before
  // open().
  await page.addInitScript(() => {
    // Defined on the object itself, because navigator.userAgent is a getter without a setter and
    // an assignment would change nothing.
    Object.defineProperty(navigator, "userAgent", {
      value: "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)",
    });
  });
  await open(page);
  await screen(page).getByRole("button", { name: "在浏览器打开面板" }).click();
  // Compares the whole list, so a second call to the shell would fail this too.
  await expect.poll(() => shell.calls).toEqual([["qzDesktop", "open-browser"]]);
});

test.describe("in the Android app", () => {
  test.use(phone);

  test("the app gets a token, which nobody else can read", async ({ page, daemon }) => {
    const app = await insideAndroidApp(page);
    await open(page);
    await enable(page).click();
    // Each call is kept as an array with its name first. Undefined until the app has been asked,
    // which is what the poll waits out.
    const asked = () => app.calls.find(([name]) => name === "biometricEnroll") as string[] | undefined;
    await expect.poll(asked).toBeTruthy();
    const [, token, id] = asked()!;
    // Gathers the places where a script or an onlooker could find the token: the markup, both
    // storages and the address.
    const readable = await page.evaluate(
      () =>
        document.documentElement.outerHTML + JSON.stringify([localStorage, sessionStorage]) + location.href,
    );
    expect(readable).not.toContain(token);

    // Refused, so nobody may get in by it.
    await app.callPage("__qzBioResult", false, "手指太湿");
    await expect(screen(page).getByRole("alert")).toHaveText("手指太湿");
    // The token was handed out before the app answered, so a refusal has to withdraw it at the
    // daemon. The list must hold exactly this one request, a DELETE.
    await expect
      .poll(() => daemon.requests(`/api/auth/biometric/device-token/${id}`))
      .toEqual([expect.objectContaining({ method: "DELETE" })]);

    await enable(page).click();
    // Counted, because asked() would go on finding the first call.
    await expect.poll(() => app.calls.filter(([name]) => name === "biometricEnroll").length).toBe(2);
    await app.callPage("__qzBioResult", true);
    await expect(page.getByText("指纹 / 面容登录已启用")).toBeVisible();
    await expect(screen(page).getByText("Linux · 澄枢 App")).toBeVisible();
  });
});
