// The first run: a new owner gives their Vozud something to go by and a name, and is led into their first conversation.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { insideAndroidApp } from "./host-shells";
import { desktop, expect, phone, readIsOver, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Look, Walk } from "./walk-page";

/**
 * Nothing is created here: the object lives in the browser page, so it can be used only inside a
 * function handed to `page.evaluate`.
 */
declare const __walk: Walk;

// A `test.use` further in replaces this array instead of adding to it, so the layout tests at the
// end have to repeat `--new`.
test.use({ daemonOptions: ["--new"] });

/**
 * Exact matching keeps 对 from also finding 不太对, and 继续 from finding 连接 1 项并继续. Playwright ignores
 * `exact` for a regular expression, so a pattern has to bring its own `^` and `$`.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
/**
 * Finds a card by the name inside it, not by its whole text, because the status on the card
 * changes during a test. The locator is looked up anew at each use, so it can be kept across those
 * changes.
 */
const source = (page: Page, name: string) =>
  page.locator(".source").filter({ has: page.getByText(name, { exact: true }) });
/**
 * The bodies come in the order of the requests, and requests with other methods are dropped, so a
 * test can compare the whole sequence of saved steps.
 */
const steps = async (daemon: Daemon) =>
  (await daemon.requests("/api/onboarding"))
    .filter(({ method }) => method === "POST")
    .map(({ body }) => body);

test("a new owner comes from an empty machine to their first conversation", async ({ page, daemon }) => {
  await page.goto("/");
  await expect(page).toHaveURL(/\/onboarding\.html$/);
  await button(page, "开始").click();
  await expect(source(page, "电脑里的文件").getByRole("checkbox")).toBeChecked();
  await expect(page.getByText("手机日历 · 手机通讯录")).toBeVisible();
  await button(page, "连接 1 项并继续").click();

  // The keys typed next go to whatever has the focus, so the field must have it first or the name
  // would be lost.
  await expect(page.getByLabel("你叫什么名字")).toBeFocused();
  await page.keyboard.type("小北");
  await page.keyboard.press("Enter");

  await expect(page.getByText("桌面上有一份改到第 4 页的方案。")).toBeVisible();
  await expect(page.getByText("正在仔细认你")).toBeVisible();
  await expect(button(page, "先去跟它聊，我接着认")).toBeEnabled();
  // This covers the 24 seconds the page reports below, so the recognition has ended by the time
  // its results are expected.
  await daemon.wait(30_000);
  await expect(page.getByRole("heading", { name: "我先认出了这些" })).toBeVisible();
  await expect(page.getByText("用了 24 秒")).toBeVisible();
  await expect(page.locator("#n-read")).toHaveText("42");
  await expect(page.locator("#n-recognised")).toHaveText("1");
  await expect(page.locator("#n-percent")).not.toHaveText("0%");

  await button(page, "去跟它聊").click();
  // "/" may be an app by now.
  await expect(page).toHaveURL(/\/index\.html#\/chat\/__vozud__$/);
  await expect(page.locator("#vozud-input")).toBeVisible();
  // A second visit to the root must lead to the panel again and not back into the wizard, which
  // shows that the end of the first run was kept.
  await page.goto("/");
  await expect(page.locator("#vozud-input")).toBeVisible();
  // Compared as a whole, so a missing, repeated or reordered step fails. It is read last, when the
  // panel is already showing and the closing step has been sent.
  expect(await steps(daemon)).toEqual([
    { action: "name", name: "小北" },
    { action: "owner_name", name: "小北" },
    { action: "first_run_done", name: "小北" },
  ]);
});

test("whoever puts it off is in the panel, until they begin it again", async ({ page }) => {
  await page.goto("/onboarding.html#s1");
  await button(page, "以后再说").click();
  await expect(page.locator("#vozud-input")).toBeVisible();
  // The request is made from inside the page so that it carries the page's session; without one
  // this path answers 401. `evaluate` waits for the returned promise, so the reset is answered
  // before the next visit.
  await page.evaluate(() =>
    fetch("/api/onboarding/reset", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: '{"clear_sources":false}',
    }),
  );
  await page.goto("/");
  await expect(page.getByText("你好，我是你的分身")).toBeVisible();
});

test("the address opens a screen, and only an exact one", async ({ page }) => {
  // Anything but an exact, known hash falls back to the first screen: `#s4` is out of range,
  // `#s1x` has a tail and `#S1` differs in case.
  const screens = { "": "s0", "#s1": "s1", "#s2": "s2", "#s3": "s3", "#s4": "s0", "#s1x": "s0", "#S1": "s0" };
  for (const [hash, screen] of Object.entries(screens)) {
    // Going to an address that differs only in its hash wouldn't load the document again. The
    // blank page between makes each round a fresh start.
    await page.goto("about:blank");
    await page.goto(`/onboarding.html${hash}`);
    // The expectation needs a single match, so two screens visible at once fail as well as a wrong
    // one. The hash is passed along to tell which round failed.
    await expect(page.locator("main > :visible"), hash).toHaveId(screen);
  }
});

test("a name that was typed is still there after a look at the page that joins a Vozud", async ({ page }) => {
  await page.goto("/onboarding.html?lang=en");
  await button(page, "Start").click();
  await page.locator("#s1-go").click();
  const name = page.locator("#name");
  const look = page.locator("a[href^='/join.html']");
  const ways = {
    "its own way back": () => page.locator("#back").click(),
    "the browser's": () => page.evaluate(() => history.back()),
  };
  for (const [way, goBack] of Object.entries(ways)) {
    // The value names the way back, so the second round can't pass on a name left over from the
    // first.
    await name.fill(`小北，${way}`);
    await look.click();
    await expect(page).toHaveURL(/\/join\.html/);
    await goBack();
    // The pattern leaves room for a query between the page and the hash, as the visit began with
    // `?lang=en`.
    await expect(page, way).toHaveURL(/\/onboarding\.html.*#s2$/);
    await expect(name).toBeVisible();
    await expect(name).toHaveValue(`小北，${way}`);
  }
});

test("whatever the owner has done is still there after a reload", async ({ page, daemon }) => {
  // Each stage gives the screen, what is done there and what must be seen after a reload. Their
  // order matters: the source connected in the first is what makes the second lead to recognition
  // and not to the screen for nothing connected, and the third watches that same recognition go
  // on.
  const stages: [at: string, act: () => Promise<void>, seen: () => Promise<void>][] = [
    [
      "#s1",
      () => source(page, "微信聊天记录").getByRole("button").click(),
      () => expect(source(page, "微信聊天记录")).toContainText("已连接"),
    ],
    [
      "#s2",
      async () => {
        await page.getByLabel("你叫什么名字").fill("小北");
        await button(page, "就这样").click();
        // Waiting for the next screen lets the save finish; a reload right after the click could
        // cut it off.
        await expect(page.getByText("正在仔细认你")).toBeVisible();
      },
      () => expect(page.getByLabel("你叫什么名字")).toHaveValue("小北"),
    ],
    ["#s3", () => daemon.wait(12_000), () => expect(page.getByText(/^(用了 )?[12]\d 秒$/)).toBeVisible()],
  ];
  for (const [at, act, seen] of stages) {
    await page.goto("about:blank");
    await page.goto(`/onboarding.html${at}`);
    await act();
    // The reload throws away what the page held in memory, so whatever is seen afterwards has to
    // come from somewhere that outlasts it.
    await page.reload();
    // For the last stage this accepts 10 to 29 seconds. After a wait of 12 seconds, a count that
    // began again at the reload would show a single digit and fail.
    await seen();
  }
});

test("without a session it answers only the wizard, only here, and only while it is open", async ({
  daemon,
}) => {
  // This runs in the test's own process and not in the page, so no browser cookie goes along.
  // `headers` stands after the spread, so headers given in `more` would be replaced.
  const ask = (path: string, { host = "127.0.0.1", ...more }: { host?: string } & RequestInit = {}) =>
    fetch(daemon.url + path, { ...more, headers: { Host: host, "Content-Type": "application/json" } });
  const post = { method: "POST", body: "{}" };
  // The first two paths are asked while the wizard is open to show that their later 401 comes from
  // closing it. The other two are refused even now, `reset` among them although it belongs to the
  // wizard.
  expect((await ask("/api/onboarding/sources")).status).toBe(200);
  expect((await ask("/api/scores")).status).toBe(200);
  expect((await ask("/api/wiki/tree")).status).toBe(401);
  expect((await ask("/api/onboarding/reset", post)).status).toBe(401);
  await ask("/api/onboarding", { method: "POST", body: '{"action":"dismiss"}' });
  expect((await ask("/api/onboarding/sources")).status).toBe(401);
  expect((await ask("/api/scores")).status).toBe(401);
});

test("who opens it when it is over signs in first", async ({ page, daemon }) => {
  daemon.troubled = true;
  // `page.request` shares its cookies with the page, so the wizard is closed from the same browser
  // context that opens it next.
  await page.request.post("/api/onboarding", { data: { action: "dismiss" } });
  await page.goto("/onboarding.html#s1");
  await expect(page).toHaveURL(/\/login\.html(#|$)/);
});

test.describe("on a computer", () => {
  test("why a source failed stays on its card until it is tried again", async ({ page, daemon }) => {
    await page.goto("/onboarding.html#s1");
    const wechat = source(page, "微信聊天记录");
    // Without `times` the failure holds for every further attempt until `clear`, so the card can't
    // recover by itself in between.
    await daemon.overrule({ path: "/api/connectors/add", status: 500, body: { error: "要先允许读取磁盘" } });
    await wechat.getByRole("button").click();
    await expect(wechat).toContainText("要先允许读取磁盘");
    // The poll that began then brings a list that knows nothing of it.
    const before = (await daemon.requests("/api/onboarding/sources")).length;
    await expect
      .poll(async () => (await daemon.requests("/api/onboarding/sources")).length)
      .toBeGreaterThan(before);
    await expect(wechat).toContainText("要先允许读取磁盘");

    await wechat.getByRole("button", { name: "去打开权限" }).click();
    await expect(page.getByText("已打开系统设置：把澄枢打开后回来点「重试」")).toBeVisible();
    // Matching against an array also compares its length, so exactly one request to open the
    // settings is allowed.
    expect(await daemon.requests("/api/system/open-settings")).toMatchObject([
      { body: { pane: "full-disk" } },
    ]);
    // The override has to go before the retry is clicked, or the retry would meet the same 500.
    await daemon.clear();
    await wechat.getByRole("button", { name: "重试" }).click();
    await expect(wechat).toContainText("已连接");
    // 磁盘 is part of the earlier reason, so this fails if the old message is left beside the new
    // state.
    await expect(wechat).not.toContainText("磁盘");
  });

  test("files that couldn't be collected can be tried again after the first choice", async ({
    page,
    daemon,
  }) => {
    await page.goto("/onboarding.html#s1");
    // With `times: 1` only the first attempt fails, and the retry further down gets a real answer
    // without a `clear`.
    await daemon.overrule({
      path: "/api/onboarding/source-folders",
      times: 1,
      status: 500,
      body: { error: "没有读取权限" },
    });
    await button(page, "连接 1 项并继续").click();
    // A failed collection doesn't hold the owner on the first screen: the name is asked for
    // anyway, and the failure is met on going back.
    await page.getByLabel("你叫什么名字").waitFor();
    await button(page, "返回").click();
    // The failed source is no longer counted as a choice to connect and nothing else is connected,
    // so there is nothing to go on with.
    await expect(button(page, "至少连上一项")).toBeDisabled();
    await source(page, "电脑里的文件").getByRole("button", { name: "重试" }).click();
    await expect(source(page, "电脑里的文件")).toContainText("已连接");
    await button(page, "继续").click();
    await expect(page.getByLabel("你叫什么名字")).toBeVisible();
  });

  test("an account that was let in on its provider's page shows so by itself", async ({ page, daemon }) => {
    await page.goto("/onboarding.html#s1");
    const docs = source(page, "腾讯文档");
    // The listener is set up before the click, as the popup could otherwise open unnoticed. It is
    // awaited only after the click, since waiting here would block the click that opens it.
    const opened = page.waitForEvent("popup");
    await docs.getByRole("button", { name: "+ 连接" }).click();
    const provider = await opened;
    await provider.getByRole("button", { name: "允许" }).click();
    // Chromium doesn't always close a page that is just being loaded.
    await provider.getByText("可以回到澄枢了").waitFor();
    await provider.close();
    // The poll goes on, though it has nothing else to wait for.
    const reads = async () => (await daemon.requests("/api/onboarding/sources")).length;
    const before = await reads();
    // Two further reads are required: if `before` is 5, the count has to reach 7. A single read
    // that was already due when the popup closed isn't enough.
    await expect.poll(reads).toBeGreaterThan(before + 1);
    // Nothing is clicked from here on. The card has to move from reading to 320 items through the
    // page's own polling, after 5 and then 14 seconds in all.
    await daemon.wait(5000);
    await expect(docs).toContainText("已连接，正在读");
    await daemon.wait(9000);
    await expect(docs).toContainText("已读到 320 条");
  });

  test("an address that isn't one of the web is never opened", async ({ page, daemon }) => {
    await daemon.overrule({
      path: "/api/connectors/add",
      body: { authorize_url: "javascript:document.title='ran'" },
    });
    await page.goto("/onboarding.html#s1");
    await source(page, "腾讯文档").getByRole("button").click();
    await expect(source(page, "腾讯文档").getByRole("button")).toBeVisible();
    // The two checks cover both ways of opening the address: a new tab would raise the count of
    // pages, and running the script in this one would change the title to `ran`.
    expect(page.context().pages()).toHaveLength(1);
    await expect(page).toHaveTitle("澄枢");
  });

  test("a list that can't be read says so, and comes as soon as it can", async ({ page, daemon }) => {
    await daemon.overrule({ path: "/api/onboarding/sources", status: 500, body: { error: "还在启动" } });
    await page.goto("/onboarding.html#s1");
    await expect(page.getByText("读不到连接列表：还在启动")).toBeVisible();
    await expect(button(page, "至少留一项")).toBeDisabled();
    await daemon.clear();
    // There is no reload after `clear`, so the button can change only because the page asked for
    // the list again by itself.
    await expect(button(page, "连接 1 项并继续")).toBeEnabled();
    await expect(page.getByText("只存在你自己的设备里，不给任何人。")).toBeVisible();
  });
});

test.describe("on the phone", () => {
  test.use(phone);

  // A string and not an object, because the app's bridge hands its state to the page as JSON text.
  const LOCATION = { fine: '{"allowed":true,"fine":true,"coarse":true}' };
  // Builds the answer of the permission dialog: `granted("READ_SMS")` gives
  // `{"android.permission.READ_SMS": true}`. A refused permission is simply absent.
  const granted = (...names: string[]) =>
    Object.fromEntries(names.map((name) => [`android.permission.${name}`, true]));

  test.beforeEach(({ daemon }) => daemon.play("sources.here", { device: "d2" }));

  // The app's bridge is put in place before the page loads, so that the page's scripts find it
  // from the start. The card for 短信 is awaited because the list arrives only after the page does,
  // and the returned `app` holds the recorded calls and plays the system's part.
  async function open(page: Page, answers = {}) {
    const app = await insideAndroidApp(page, { answers });
    await page.goto("/onboarding.html#s1");
    await expect(source(page, "短信")).toBeVisible();
    return app;
  }

  test("the system asks for everything at once, and for the place after that", async ({ page, daemon }) => {
    const app = await open(page);
    await button(page, "全选").tap();
    await button(page, "授权 6 项并继续").tap();
    await expect(button(page, "正在授权…")).toBeDisabled();
    // Each recorded call is an array that starts with its name. Other calls to the bridge are
    // filtered out, so only the order in which the system is asked matters.
    const asked = () =>
      app.calls.map(([name]) => name).filter((name) => /^(request|setLocation)/.test(String(name)));
    // Six sources were chosen, but one dialog asks for their permissions together, and the place
    // isn't asked for until that dialog is answered.
    expect(await asked()).toEqual(["requestPermissions"]);

    // The answer holds nothing for the call log, so that card ends as refused while the calendar
    // and the files go ahead.
    await app.callPage(
      "__qzPermResult",
      granted("READ_CALENDAR", "READ_SMS", "READ_MEDIA_IMAGES", "READ_MEDIA_VIDEO"),
    );
    await expect.poll(asked).toEqual(["requestPermissions", "setLocationAllowed"]);
    await expect(source(page, "手机日历")).toContainText("已连接，正在读");
    await expect(source(page, "通话记录")).toContainText("没给权限 · 点这里去设置");
    expect(await daemon.requests("/api/onboarding/source-folders")).toMatchObject([
      { body: { collector: "android-files", extra_roots: [] } },
    ]);
    expect(app.calls).toContainEqual(["ingestNow"]);
    // The place is still unanswered, so the button stays busy although the other sources are
    // settled.
    await expect(button(page, "正在授权…")).toBeDisabled();

    // The bridge is replaced by a copy in which only the location state differs. The state is
    // passed as an argument because the function runs in the page and can't see the test's
    // variables. This comes before the event, so that the page finds the new state when it is told
    // to look.
    await page.evaluate((state) => {
      (window as unknown as { QuazelLocal: object }).QuazelLocal = {
        ...(window as unknown as { QuazelLocal: object }).QuazelLocal,
        locationState: () => state,
      };
    }, LOCATION.fine);
    await app.event("qz-location-state");
    await expect(source(page, "位置")).toContainText("已允许");
    await button(page, "继续").tap();
    await expect(page.getByLabel("你叫什么名字")).toBeVisible();
  });

  test("who has said no twice is led to the settings, and what they grant there counts", async ({ page }) => {
    // The stored state already grants the messages, but the page doesn't take it up until it gets
    // the focus back. That lets the dialog refuse twice first.
    const app = await open(page, { permissionState: JSON.stringify(granted("READ_SMS")) });
    const sms = source(page, "短信");
    for (let i = 0; i < 2; i++) {
      await sms.getByRole("button").tap();
      await expect(sms).toContainText("授权中");
      // An empty answer grants nothing, so it counts as a refusal.
      await app.callPage("__qzPermResult", {});
      await expect(sms).toContainText("没给权限");
    }
    await sms.getByRole("button").tap();
    await expect.poll(() => app.calls).toContainEqual(["openAppSettings"]);
    // The third tap must not ask again: Android may stop showing its dialog after repeated
    // refusals, so the request would lead nowhere.
    expect(app.calls.filter(([name]) => name === "requestPermissions")).toHaveLength(2);
    // Stands for coming back from the system settings. The page then reads the permission state,
    // which holds the messages but not the call log.
    await page.evaluate(() => dispatchEvent(new Event("focus")));
    await expect(sms).toContainText("已连接，正在读");
    await expect(source(page, "通话记录")).not.toContainText("已连接");
  });

  test("files that were granted but can't be collected say why", async ({ page, daemon }) => {
    const app = await open(page);
    await daemon.overrule({
      path: "/api/onboarding/source-folders",
      status: 500,
      body: { error: "存储满了" },
    });
    const files = source(page, "手机里的文件");
    await files.getByRole("button").tap();
    await app.callPage("__qzPermResult", granted("READ_MEDIA_IMAGES", "READ_MEDIA_VIDEO"));
    await expect(files).toContainText("存储满了");
    // The daemon's own list knows nothing of it.
    await readIsOver(page, "/api/onboarding/sources");
    // `requestAnimationFrame` is called with the promise's `resolve`, so this waits for the next
    // frame and gives the page a chance to draw the list it has just read.
    await page.evaluate(() => new Promise(requestAnimationFrame));
    await expect(files).toContainText("存储满了");
  });

  test("a browser that can't ask for permissions goes on without", async ({ page }) => {
    await page.goto("/onboarding.html#s1");
    const sms = source(page, "短信");
    // Without the app's bridge no dialog can come, so the tap only ticks the source, and going on
    // doesn't wait for an answer.
    await sms.getByRole("button").tap();
    await expect(sms.getByRole("checkbox")).toBeChecked();
    await button(page, /^授权 \d 项并继续$/).tap();
    await expect(page.getByLabel("你叫什么名字")).toBeVisible();
  });
});

test.describe("the name", () => {
  const name = (page: Page) => page.getByLabel("你叫什么名字");
  const avatars = (page: Page) => page.locator(".avatar");
  // The buffer is filled with zeros and is no real image. These tests depend on its size and its
  // declared type, not on what it contains.
  const picture = (bytes: number) => ({
    name: "me.png",
    mimeType: "image/png",
    buffer: Buffer.alloc(bytes),
  });

  test("has to be one, and its first character is the avatar's", async ({ page, daemon }) => {
    await page.goto("/onboarding.html#s2");
    // Spaces alone count as no name.
    await name(page).fill("   ");
    await button(page, "就这样").click();
    await expect(page.getByText("先告诉我你叫什么")).toBeVisible();
    await expect(name(page)).toBeFocused();
    // The first character takes two UTF-16 code units. Cutting the name by `[0]` or `charAt(0)`
    // would leave half of it, which can't be shown.
    await name(page).fill("𠮷野");
    await expect(avatars(page).nth(1)).toContainText("𠮷");
    await avatars(page).nth(1).click();
    await button(page, "就这样").click();
    await expect(page.getByText("你还没给我什么")).toBeVisible();
    const [sent] = await daemon.requests("/api/homepage/avatar");
    // Checks that both colours of the chosen avatar are there in this order, and that the
    // character stands alone at the end of the text element.
    expect((sent!.body as { svg: string }).svg).toMatch(/#23733A.*#3FDC85.*>𠮷<\/text>/);
    expect((await page.request.get("/u/avatar")).headers()["content-type"]).toBe("image/svg+xml");
  });

  test("a picture of one megabyte is taken, and not a byte more", async ({ page, daemon }) => {
    await page.goto("/onboarding.html#s2");
    await name(page).fill("小北");
    const upload = page.getByLabel("上传一张图片");
    // 1,048,577 bytes is one too many, and 1,048,576 below is just allowed, so the pair fixes the
    // limit to the byte.
    await upload.setInputFiles(picture(1024 * 1024 + 1));
    await expect(page.getByText("图片要在 1 MB 以内")).toBeVisible();
    // A refused picture leaves the earlier choice pressed.
    await expect(avatars(page).first()).toHaveAttribute("aria-pressed", "true");
    await upload.setInputFiles(picture(1024 * 1024));
    await expect(page.getByText("图片要在 1 MB 以内")).toBeHidden();
    await button(page, "就这样").click();
    await expect.poll(() => daemon.requests("/api/homepage/avatar")).toHaveLength(1);
  });

  test("a picture that is taken back is gone for everybody", async ({ page }) => {
    const typeShown = async () => (await page.request.get("/u/avatar")).headers()["content-type"];
    await page.goto("/onboarding.html#s2");
    // The type served at the start is remembered rather than assumed, and taking the picture back
    // has to lead to it again.
    const before = await typeShown();
    await name(page).fill("小北");
    // A GIF differs in type from the drawn avatars, which are SVG, so the content type alone tells
    // which one is being served.
    await page
      .getByLabel("上传一张图片")
      .setInputFiles({ ...picture(9), name: "me.gif", mimeType: "image/gif" });
    await button(page, "就这样").click();
    await expect.poll(typeShown).toBe("image/gif");
    await button(page, "返回").click();
    await avatars(page).first().click();
    await button(page, "就这样").click();
    await expect.poll(typeShown).toBe(before);
  });

  test("is saved also when nobody can sign in, and the avatar waits", async ({ page, daemon }) => {
    await daemon.overrule({ path: "/api/auth/login", status: 401, body: { error: "密码不对" } });
    await page.goto("/onboarding.html#s2");
    await name(page).fill("小北");
    await avatars(page).nth(2).click();
    await button(page, "就这样").click();
    // The next screen shows by then.
    await expect(page.getByText("头像先没存，进去后在「我的」里再换")).toBeVisible();
    await expect(page.getByText("你还没给我什么")).toBeVisible();
    // The avatar isn't even sent when signing in fails, while the name is kept and is there on the
    // way back.
    expect(await daemon.requests("/api/homepage/avatar")).toEqual([]);
    await button(page, "返回").click();
    await expect(name(page)).toHaveValue("小北");
  });

  test("that can't be saved stays where it was typed, and an answer that gets lost holds nobody up", async ({
    page,
    daemon,
  }) => {
    // Only POST is overruled, so the page can still read its state from the same path.
    await daemon.overrule({
      path: "/api/onboarding",
      method: "POST",
      status: 500,
      body: { error: "磁盘满了" },
    });
    await page.goto("/onboarding.html#s2");
    await name(page).fill("小北");
    await button(page, "就这样").click();
    await expect(page.getByText("磁盘满了")).toBeVisible();
    await expect(name(page)).toHaveValue("小北");
    // The focus has to return to the button, as Enter is pressed further down to try again without
    // another click.
    await expect(button(page, "就这样")).toBeFocused();
    await daemon.clear();
    await daemon.overrule({ path: "/api/onboarding", method: "POST", after: true, cut: true, times: 1 });
    // Here the answer is lost after the name was sent, and the page must go on to the next screen
    // all the same.
    await page.keyboard.press("Enter");
    await expect(page.getByText("你还没给我什么")).toBeVisible();
  });
});

test.describe("what was recognised", () => {
  // One source that is ready is enough for the third screen to recognise; without one it says that
  // nothing is connected.
  const connected = { id: "pc-files", state: "ready", count: 12 };

  test("can be said to be right or wrong, and is there again on the next visit", async ({ page, daemon }) => {
    await daemon.play("sources.card", connected);
    await page.goto("/onboarding.html#s3");
    await expect(page.getByText("正在仔细认你")).toBeVisible();
    await daemon.wait(30_000);
    const wrong = button(page, "不太对");
    await wrong.click();
    await expect(wrong).toHaveAttribute("aria-pressed", "true");
    await button(page, "对").click();
    await expect(wrong).toHaveAttribute("aria-pressed", "false");
    const note = "方案你自己写，数字要核两遍才放进去。";
    // Changing one's mind sends a second step and doesn't withdraw the first, so both verdicts are
    // recorded, in order and with the sentence they judge.
    await expect
      .poll(() => steps(daemon))
      .toEqual([
        { action: "recognize", verdict: "wrong", note },
        { action: "recognize", verdict: "right", note },
      ]);

    await daemon.overrule({
      path: "/api/onboarding",
      method: "POST",
      status: 500,
      body: { error: "磁盘满了" },
    });
    await wrong.click();
    await expect(page.getByText("没记下：磁盘满了")).toBeVisible();
    // The mark must not stay on when the verdict wasn't saved, or the page would show something
    // the daemon doesn't have.
    await expect(wrong).toHaveAttribute("aria-pressed", "false");

    await page.reload();
    await expect(page.getByText("认完了")).toBeVisible();
    await expect(page.getByText(note)).toBeVisible();
  });

  // Each entry is the end's name, the answer to the request for recognition, and the texts it must
  // produce: `elapsed_sec: 7` becomes 用了 7 秒.
  const ENDS: [string, object, string[]][] = [
    ["nothing new", { state: "done", elapsed_sec: 7 }, ["认完了", "用了 7 秒", "这一轮没认出什么新东西"]],
    ["a failure", { state: "failed", error: "模型没有应答" }, ["这轮没认成", "模型没有应答", "先看到这些"]],
    ["later", { state: "idle", engine_off: true }, ["进去之后我在后台慢慢认", "去跟它聊"]],
  ];
  for (const [end, body, texts] of ENDS)
    test(`says how it ended: ${end}`, async ({ page, daemon }) => {
      await daemon.play("sources.card", connected);
      await daemon.overrule({ path: "/api/onboarding/recognize-now", body });
      await page.goto("/onboarding.html#s3");
      for (const text of texts) await expect(page.locator("#s3")).toContainText(text);
    });

  test("nothing connected is said, with the way back", async ({ page, daemon }) => {
    await page.goto("/onboarding.html#s3");
    await expect(page.getByText("刚才一项都没连上，我现在对你一无所知。")).toBeVisible();
    // With nothing to read, the recognition isn't even asked for.
    expect(await daemon.requests("/api/onboarding/recognize-now")).toEqual([]);
    await button(page, "回去再给我一些").click();
    await expect(button(page, "连接 1 项并继续")).toBeVisible();
  });
});

test("the first button works before the daemon has answered anything", async ({ page, daemon }) => {
  // The requests are left without an answer rather than failed, so a button that waited for one of
  // them would never work.
  await daemon.overrule({ path: "/api/*", hang: true });
  await page.goto("/");
  await button(page, "开始").click();
  await expect(button(page, "以后再说")).toBeVisible();
});

/**
 * Says which checks run under which disguise. The checks of text and layout go with `--latin`,
 * whose pages are opened in English, so leftover Chinese can be told apart there.
 */
const LOOKS: Record<string, Look[]> = {
  "--hostile": ["scriptThatRuns"],
  "--latin": ["chineseTexts", "whatSticksOut", "cutTexts", "smallTargets", "barriers"],
};

// Two layouts and two disguises give four tests. The desktop object goes in unchanged and the
// phone one is a new copy, which is why comparing with `desktop` by identity works below.
for (const layout of [desktop, { ...phone, viewport: { width: 360, height: 740 } }]) {
  for (const [disguise, looks] of Object.entries(LOOKS)) {
    test.describe(`${layout === desktop ? "desktop" : "phone"}, ${disguise}`, () => {
      // What is still fading in has less contrast.
      test.use({
        ...layout,
        daemonOptions: ["--new", disguise],
        contextOptions: { reducedMotion: "reduce" },
      });

      test("every screen is safe, in English, and fits", async ({ page, daemon }) => {
        if (layout !== desktop) await daemon.play("sources.here", { device: "d2" });
        for (const id of ["pc-files", "android-files", "android-calendar"])
          await daemon.play("sources.card", { id, state: "ready", count: 1204 });
        // This has to come before the first visit, so that `__walk` is there on the pages opened
        // afterwards.
        await prepareWalk(page);
        // Each look returns what it found, and an empty list passes. The wanted checks are passed
        // in as an argument because the function runs in the page, and `place` names the screen in
        // a failure.
        const look = async (place: string) =>
          expect(await page.evaluate((wanted) => __walk.look(wanted), looks), place).toEqual([]);
        for (const screen of ["s0", "s1", "s2", "s3"]) {
          await page.goto("about:blank");
          await page.goto(`/onboarding.html${disguise === "--latin" ? "?lang=en" : ""}#${screen}`);
          if (screen === "s1") await expect(page.locator(".source").first()).toBeVisible();
          // This screen is looked at twice, during the recognition and after it, because the two
          // states show different elements.
          if (screen === "s3") {
            await expect(page.locator(".recognising")).toBeVisible();
            await look("while it recognises");
            await daemon.wait(30_000);
            await expect(page.locator(".word")).toBeVisible();
          }
          await look(screen);
        }
        // Opened on the last screen of the loop, so the note is looked at with the finished
        // recognition behind it.
        await page.evaluate(() => (window as unknown as { dataNote(open: boolean): void }).dataNote(true));
        await look("the note on data");
      });
    });
  }
}
