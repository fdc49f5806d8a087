// The panel's password and notices that reach a phone: what the owner types gets to the daemon and stays nowhere else.

import type { Page } from "@playwright/test";
import { DEFAULT_PASSWORD } from "../daemon/account/default-password";
import { desktop, expect, phone, test } from "./panel";

const row = (page: Page) => page.getByRole("button", { name: "修改面板密码" });
const form = (page: Page) => page.locator("form");
/**
 * The button is found by its place, because its words change from 保存 to 保存中… while a save is under
 * way.
 */
const save = (page: Page) => form(page).getByRole("button").last();

async function fill(page: Page, old: string, wanted: string): Promise<void> {
  await page.getByLabel("当前密码").fill(old);
  await page.getByLabel("新密码").fill(wanted);
}

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("a password is really changed, and is nowhere to be read", async ({ page, daemon }) => {
      daemon.troubled = true;

      await page.goto("/#/me/settings/account");
      await expect(page.getByText("还在用默认密码，建议改一个")).toBeVisible();
      await row(page).click();
      // Browsers that keep passwords go by the name, and by the form that is submitted with it.
      const submitted = await page.evaluateHandle(() => {
        // The array lives in the page, and the handle reads it as it stands at that moment.
        // Loading a new document would lose it, so both reads come before the test leaves this
        // view.
        const names: string[] = [];
        // Submit events bubble, so one listener on the window hears any form. It notes the name in
        // the username field at the moment of submitting.
        addEventListener("submit", ({ target }) =>
          names.push((target as Element).querySelector<HTMLInputElement>("[autocomplete=username]")!.value),
        );
        return names;
      });

      // Five characters are one short of the minimum. The page has to refuse by itself, which is
      // why no request may have reached the daemon.
      await fill(page, DEFAULT_PASSWORD, "12345");
      await save(page).click();
      await expect(form(page)).toContainText("新密码至少 6 位");
      expect(await daemon.requests("/api/auth/password")).toEqual([]);

      // Four characters and two digits make exactly six, so the length passes and it is the old
      // password that gets refused.
      await fill(page, "wrong", "月亮湖边12");
      await expect(form(page)).not.toContainText("新密码至少 6 位", { timeout: 1000 });
      await expect(save(page)).toHaveText("保存");
      await save(page).click();
      await expect(form(page)).toContainText("失败：当前密码不对");
      // Neither the short password nor the wrong one may cause a submit event, or a browser could
      // offer to keep a password that isn't in force.
      expect(await submitted.jsonValue()).toEqual([]);

      await fill(page, DEFAULT_PASSWORD, "月亮湖边12");
      await page.getByLabel("新密码").press("Enter");
      await expect(page.getByText("密码已修改，下次登录用新密码")).toBeVisible();
      // Exactly one submit event, carrying the owner's name, belongs to the change that worked.
      expect(await submitted.jsonValue()).toEqual(["阿澄"]);
      await expect(form(page)).toHaveCount(0);
      await expect(page.getByText("公网可访问，务必设强密码")).toBeVisible();

      // Only the part after the `#` changes, so the same document lives on, and anything it had
      // left in its markup, address or storage would still be found.
      await page.goto("/#/me");
      const everything = await page.evaluate(() =>
        [
          document.documentElement.outerHTML,
          location.href,
          ...[localStorage, sessionStorage].map((s) => JSON.stringify(s)),
        ].join(),
      );
      expect(everything).not.toContain("月亮湖边12");
      expect(everything).not.toContain(DEFAULT_PASSWORD);

      // This asks the daemon directly, so the result doesn't rest on what the page says about the
      // change.
      const signIn = (password: string) => page.request.post("/api/auth/login", { data: { password } });
      expect((await signIn(DEFAULT_PASSWORD)).status()).toBe(401);
      expect((await signIn("月亮湖边12")).ok()).toBe(true);
    });

    test("where the default password stands is said to whoever can look there", async ({ page, daemon }) => {
      const hint = page.getByText("默认密码写在登录页上");
      const status = { authed: true, default_password: true };
      // An empty reason means that signing in from elsewhere isn't blocked, and the hint is shown.
      // With a reason given it has to be absent, though the default password is still in use in
      // both cases.
      for (const [remote_login_blocked, isSaid] of [
        ["", true],
        ["先在本机改掉默认密码", false],
      ] as const) {
        await daemon.overrule({ path: "/api/auth/status", body: { ...status, remote_login_blocked } });
        await page.goto("/#/me/settings/account");
        // The second round opens the same address, which alone wouldn't load the page again with
        // the new status.
        await page.reload();
        await expect(page.getByText("还在用默认密码，建议改一个")).toBeVisible();
        await row(page).click();
        // The form has to be open before the hint is counted, or a count of 0 could pass too
        // early.
        await expect(page.getByLabel("当前密码")).toBeVisible();
        await expect(hint).toHaveCount(isSaid ? 1 : 0);
      }
    });

    test("a new password whose answer got lost counts if it holds", async ({ page, daemon }) => {
      await page.goto("/#/me/settings/account");
      await row(page).click();
      // The daemon makes the change, but its answer is cut off. This happens to one request only,
      // so the page can still find out afterwards whether the new password holds.
      await daemon.overrule({ path: "/api/auth/password", after: true, cut: true, times: 1 });
      await fill(page, DEFAULT_PASSWORD, "月亮湖边12");
      await save(page).click();
      await expect(page.getByText("密码已修改，下次登录用新密码")).toBeVisible();
    });

    test("a refusal reaches an owner who has closed the form, and leaves the next one alone", async ({
      page,
      daemon,
    }) => {
      await daemon.overrule({
        path: "/api/auth/password",
        status: 403,
        body: { error: "当前密码不对" },
        held: true,
      });
      await page.goto("/#/me/settings/account");
      await row(page).click();
      // The new password has six characters, so the page's own check lets it through and the
      // request really goes out.
      await fill(page, "wrong", "123456");
      await save(page).click();
      // Seeing this label proves that the save is under way before the form is closed.
      await expect(save(page)).toHaveText("保存中…");
      await page.keyboard.press("Escape");
      await row(page).click();
      await page.getByLabel("新密码").fill("half typed");
      await daemon.release();
      await expect(page.getByText("失败：当前密码不对")).toBeVisible();
      // The refusal belongs to the closed form. The new one has to keep its text and a button that
      // is ready, not one still saving.
      await expect(page.getByLabel("新密码")).toHaveValue("half typed");
      await expect(save(page)).toHaveText("保存");
    });
  });
}

test.describe("notices on the phone", () => {
  test.use(phone);

  // `-` and `_` belong to the URL-safe alphabet of base64, and 87 characters come without padding.
  // The page has to allow for both when it turns the key into bytes.
  const KEY = "BP-_".padEnd(87, "A");

  /** A browser with a push service that answers at once. */
  async function withPush(page: Page, { permission = "granted", subscribed = false } = {}): Promise<void> {
    await page.addInitScript(
      ([answer, before]) => {
        const window = globalThis as unknown as Record<string, unknown>;
        const toJSON = () => ({
          endpoint: "https://push.example/1",
          expirationTime: null,
          keys: { p256dh: "p", auth: "a" },
        });
        // Session storage outlives the change to the sign-in page, where a global variable would
        // be gone by the time the test looks.
        const unsubscribe = async () => sessionStorage.setItem("unsubscribed", "1");
        let subscription = before ? { toJSON, unsubscribe } : null;
        const pushManager = {
          getSubscription: async () => subscription,
          async subscribe({ userVisibleOnly, applicationServerKey }: PushSubscriptionOptionsInit) {
            // The bytes are copied into a plain array so that they can be handed back to the test.
            // A key passed on as text would show up as characters, not numbers.
            window.askedWith = [userVisibleOnly, [...(applicationServerKey as Uint8Array)].slice(0, 3)];
            subscription = { toJSON, unsubscribe };
            return subscription;
          },
        };
        const registration = { pushManager };
        // `navigator.serviceWorker` has only a getter, so a plain assignment wouldn't replace it.
        Object.defineProperty(navigator, "serviceWorker", {
          value: {
            ready: Promise.resolve(registration),
            register: async () => registration,
            getRegistration: async () => registration,
            addEventListener() {},
          },
        });
        window.Notification = { permission: answer, requestPermission: async () => answer };
      },
      [permission, subscribed] as const,
    );
    await page.goto("/#/me/settings/ui");
  }
  const push = (page: Page) => page.getByRole("button", { name: "开启推送通知" });
  const ON = "已开启 · 分身有事会推到这台手机";

  test("the phone is subscribed once, and says so on later days", async ({ page, daemon }) => {
    // The key has to be set before `withPush`, which opens the page as its last step.
    await daemon.overrule({ path: "/api/push/key", body: { key: KEY } });
    await withPush(page);
    await push(page).tap();
    await expect(page.getByText("推送已开启！分身有事时会推到这台手机。")).toBeVisible();
    await expect(page.getByText(ON)).toBeVisible();
    expect(await page.evaluate(() => (globalThis as unknown as { askedWith: unknown }).askedWith)).toEqual([
      true,
      [4, 255, 191],
    ]);
    // Comparing the whole list also proves that the subscription was sent once, with the fields
    // that `toJSON` gives.
    expect((await daemon.requests("/api/push/subscribe")).map(({ body }) => body)).toEqual([
      { endpoint: "https://push.example/1", expirationTime: null, keys: { p256dh: "p", auth: "a" } },
    ]);
  });

  test("a phone that was subscribed before says so", async ({ page }) => {
    await withPush(page, { subscribed: true });
    await expect(page.getByText(ON)).toBeVisible();
  });

  test("whoever signs out gets no more of them here", async ({ page, daemon }) => {
    // Whatever the page was still asking is refused then.
    daemon.troubled = true;
    await withPush(page, { subscribed: true });
    await page.goto("/#/me/settings/account");
    await page.getByRole("button", { name: "退出登录" }).tap();
    await expect(page).toHaveTitle("澄枢 · 登录");
    expect(await page.evaluate(() => sessionStorage.getItem("unsubscribed"))).toBe("1");
  });

  test("whatever stands in the way is named", async ({ page, daemon }) => {
    await withPush(page, { permission: "default" });
    await push(page).tap();
    await expect(page.getByText("没有授权通知，无法推送")).toBeVisible();
    await expect(page.getByText(ON)).toHaveCount(0);

    // Only the answer to the question changes; `permission` still says "default". The second press
    // therefore has to go by the new answer, and gets as far as the key, which fails next.
    await page.evaluate(() => Object.assign(Notification, { requestPermission: async () => "granted" }));
    await daemon.overrule({ path: "/api/push/key", status: 500, body: { error: "没有密钥" } });
    await push(page).tap();
    await expect(page.getByRole("dialog", { name: "开启失败" })).toContainText("开启失败：没有密钥");
  });
});

test.describe("an iPad", () => {
  // The later `userAgent` replaces the one from `phone`, if it has one, and the rest of the layout
  // stays.
  test.use({ ...phone, userAgent: "Mozilla/5.0 (iPad; CPU OS 17_0 like Mac OS X) AppleWebKit/605.1.15" });

  test("first needs the panel on its home screen", async ({ page }) => {
    await page.goto("/#/me/settings/ui");
    await page.getByRole("button", { name: "开启推送通知" }).tap();
    await expect(page.getByRole("dialog", { name: "先添加到主屏幕" })).toContainText("Safari 底部「分享」");
  });
});
