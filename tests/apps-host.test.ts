// The apps' own interfaces inside the panel, and the one that opens in place of it.

import type { Page } from "@playwright/test";
import { expect, follow, laterAnswer, phone, test, unfold } from "./panel";

const BRIEF = "/#/appui/morning-brief";
const frame = (page: Page) => page.frameLocator("iframe");
const inTheCorner = (page: Page) => page.locator(".appui-bchip");

test("an app's page shows as soon as it is there, with what its sources are doing", async ({
  page,
  daemon,
}) => {
  // The clock is taken over before the page loads, so that the page's timers follow the test when
  // `runFor` is called near the end.
  await page.clock.install();
  // 65 seconds ago reads as 01:05. The patterns below accept any seconds after 01:, so drawing may
  // take up to 54 seconds more before the text turns to 02:00.
  const since = Date.now() - 65_000;
  const source = { display_name: "", dedicated: false, collecting: false, collecting_kind: "", armed: true };
  const collecting = { ...source, collecting: true, collecting_since: new Date(since).toISOString() };
  // One collector for each state: collecting and dedicated, collecting with the kind `des`, not
  // armed, and armed but idle. The last three have an empty `display_name`, so their `id` has to
  // be shown in its place.
  await daemon.overrule({
    path: "/api/apps/morning-brief/collector-status",
    body: {
      collectors: [
        { ...collecting, id: "mail", display_name: "邮箱", dedicated: true },
        { ...collecting, id: "photos", collecting_kind: "des" },
        { ...source, id: "weather", armed: false },
        { ...source, id: "calendar" },
      ],
    },
  });
  await page.goto(BRIEF);
  await expect(page.getByRole("heading", { name: "晨间简报 · 应用界面" })).toBeVisible();
  await expect(frame(page).getByRole("heading", { name: "晨间简报" })).toBeVisible();
  await expect(page.locator(".appui-skel")).toHaveCount(0);
  await expect(inTheCorner(page)).toHaveCount(0);
  await expect(page.locator(".appui-source")).toHaveText([
    /^邮箱专属正在采集 01:\d\d$/,
    /^photos指定采集 01:\d\d$/,
    "weather未激活",
    "calendar空闲",
  ]);

  // The page stays open here, so the new text has to come from a further question that it asks by
  // itself.
  await daemon.overrule({ path: "/api/apps/morning-brief/collector-status", status: 500, body: {} });
  await expect(page.getByText("数据源状态暂不可用")).toBeVisible();

  await page.getByRole("link", { name: "返回" }).click();
  await expect(page).toHaveURL(/#\/apps$/);
  /** The answer to a later question says that nothing else has been asked. */
  const asked = async () => {
    await laterAnswer(page);
    return (await daemon.requests("/api/apps/morning-brief/collector-status")).length;
  };
  const before = await asked();
  // The count was taken after leaving, so earlier questions don't matter. A timer of up to five
  // seconds that outlived the page would fire now and raise it.
  await page.clock.runFor(5000);
  expect(await asked()).toBe(before);
});

test("a page that never comes is given up after 12 seconds, and can be tried again", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/apps/morning-brief/ui/", hang: true });
  await page.clock.install();
  await page.goto(BRIEF);
  // The stage has to be on the page before the clock is moved on; otherwise the 12 seconds could
  // pass before the page has begun to count them.
  await expect(page.locator(".appui-skel .cur")).toHaveText("静态页");
  await expect(page.locator(".appui-fail")).toHaveCount(0);
  await page.clock.runFor(12_000);
  await expect(page.getByRole("heading", { name: "加载卡在「静态页」阶段" })).toBeVisible();

  await daemon.clear();
  await page.getByRole("button", { name: "重试" }).click();
  await expect(frame(page).getByRole("heading", { name: "晨间简报" })).toBeVisible();
  await expect(page.locator(".appui-fail")).toHaveCount(0);
});

// A refusal brings its own `error` text, which is shown as it is. A cut connection brings none, so
// the panel's own words are expected.
for (const [trouble, answer, says] of [
  ["a refusal", { status: 500, body: { error: "界面文件没了" } }, "界面文件没了"],
  ["a broken connection", { cut: true }, "连不上澄枢"],
] as const)
  test(`${trouble} isn't shown as the app's page`, async ({ page, daemon }) => {
    await daemon.overrule({ path: "/apps/morning-brief/ui/", ...answer });
    await page.goto(BRIEF);
    await expect(page.locator(".appui-fail")).toContainText(says);
    await expect(page.locator("iframe")).not.toHaveClass(/shown/);
    await daemon.clear();
    await page.getByRole("button", { name: "重试" }).click();
    await expect(frame(page).getByRole("heading", { name: "晨间简报" })).toBeVisible();
  });

test("a broken connection is seen also where the browser doesn't tell of it", async ({ page, daemon }) => {
  await page.addInitScript(() => {
    // `load` doesn't bubble, but it passes the document while capturing, before it gets to the
    // frame. Stopped there, it reaches no listener on the `iframe` element, so the panel has to
    // find out about the failure in another way.
    document.addEventListener("load", (event) => event.stopImmediatePropagation(), true);
  });
  await daemon.overrule({ path: "/apps/morning-brief/ui/", cut: true });
  await page.goto(BRIEF);
  await expect(page.locator(".appui-fail")).toContainText("连不上澄枢");
});

test("a broken connection is seen also where the frame just stays blank", async ({ page, errors }) => {
  await page.route("**/apps/morning-brief/ui/", (route) => {
    // A route that is neither continued, fulfilled nor aborted stays pending, so the frame's own
    // navigation gets no answer and no error. Other requests for the same address are aborted, and
    // the failure can be learned from these.
    if (!route.request().isNavigationRequest()) return route.abort();
  });
  await page.goto(BRIEF);
  await expect(page.locator(".appui-fail")).toContainText("连不上澄枢");
  // The browser reports the aborted request as an error. `splice(0)` takes the entries out and
  // leaves the list empty, and the comparison demands exactly this one.
  expect(errors.splice(0)).toEqual([expect.stringContaining("ERR_FAILED")]);
});

test("a backend that starts slowly is waited for in the corner", async ({ page, daemon }) => {
  await page.goto("/#/appui/ledger");
  await expect(inTheCorner(page)).toContainText("应用后端启动中…");
  await expect(frame(page).getByRole("heading", { name: "家庭账本" })).toBeVisible();
  await daemon.wait(10_000);
  await expect(inTheCorner(page)).toHaveCount(0);
  await expect(frame(page).getByText("菜场和超市")).toBeVisible();
});

test("a backend that never starts is named after 28 seconds", async ({ page }) => {
  await page.clock.install();
  await page.goto("/#/appui/gift-ideas");
  await expect(inTheCorner(page)).toContainText("应用后端启动中…");
  // Real answers must be able to arrive between the steps, so the clock goes on by 3 seconds a try
  // instead of in one leap. Ten tries make 30 seconds, past the 28. The short timeout keeps a try
  // that comes too early from holding up the next.
  await expect(async () => {
    await page.clock.runFor(3000);
    await expect(inTheCorner(page)).toContainText("后端仍未就绪，卡在「数据接口」阶段", { timeout: 50 });
  }).toPass();
  await inTheCorner(page).getByRole("button", { name: "重试" }).click();
  await expect(inTheCorner(page)).toContainText("应用后端启动中…");
});

test.describe("phone", () => {
  test.use(phone);

  for (const [app, colour] of [
    ["morning-brief", "rgb(42, 100, 100)"],
    // Its top is see-through; it only declares a colour.
    ["trails", "rgb(220, 236, 234)"],
  ] as const)
    test(`the top bar takes the colour of ${app}`, async ({ page }) => {
      await page.goto(`/#/appui/${app}`);
      await expect(page.locator(".m-top")).toHaveCSS("background-color", colour);
      await page.getByTitle("应用设置").click();
      await expect(page).toHaveURL(new RegExp(`#/app/${app}$`));
    });

  test("the home app is set on the phone too, and the first page leads back to it", async ({ page }) => {
    // `/index.html` is used because the root leads to the app once it is the home app.
    await page.goto("/index.html#/app/morning-brief");
    await page.getByText("设为首页", { exact: true }).click();
    await page.getByRole("button", { name: "确定" }).click();
    await expect(page.getByText("已把「晨间简报」设为首页")).toBeVisible();
    await page.goto("/index.html#/");
    await page.getByRole("link", { name: "首页应用 · 晨间简报" }).click();
    await expect(page).toHaveURL(/\/apps\/morning-brief\/ui\/$/);
  });
});

test("a panel that was opened at the root stays one when that becomes an app", async ({ page }) => {
  await page.goto("/#/apps");
  await follow(page, "#/matters");
  await follow(page, "#/app/morning-brief");
  await page.getByRole("button", { name: "⋯ 更多" }).click();
  await page.locator("#app-more-menu").getByText("设为首页").click();
  await page.getByRole("dialog").getByRole("button", { name: "设为首页" }).click();
  // The root now belongs to the app, so the panel's address has moved to `/index.html`. The
  // entries for the matters and the list were made under the root before that, and the steps back
  // have to show the panel there too.
  await expect(page).toHaveURL(/\/index\.html#\/app\/morning-brief$/);
  const title = page.locator("#view h1").first();
  await page.goBack();
  await expect(title).toHaveText("事项");
  // Going back may be served by the page that is still loaded; a reload asks for the address anew.
  await page.reload();
  await expect(title).toHaveText("事项");
  await page.goBack();
  await expect(title).toHaveText("应用");
  await page.evaluate("qzSetLang('en')");
  await expect(title).toHaveText("Apps");
});

test("the home app opens at the root, and the panel stays in reach", async ({ page, errors }) => {
  const choose = async (item: string) => {
    await page.getByRole("button", { name: "⋯ 更多" }).click();
    await page.locator("#app-more-menu").getByText(item).click();
  };
  const entry = page.locator("#nav-homeapp");
  await page.goto("/#/app/morning-brief");
  await expect(entry).toBeHidden();
  // Another home app is set past the page, which isn't loaded again. The dialog must still name it
  // as the one to be replaced.
  await page.request.post("/api/home-app", { data: { name: "ledger" } });

  await choose("设为首页");
  const dialog = page.getByRole("dialog", { name: "设为首页" });
  await expect(dialog).toContainText("澄枢面板仍在 /index.html");
  await expect(dialog).toContainText("当前首页是「家庭账本」，会被替换。");
  await dialog.getByRole("button", { name: "设为首页" }).click();
  await expect(entry).toHaveText(/首页应用 · 晨间简报/);

  await entry.click();
  await expect(page).toHaveURL(/\/apps\/morning-brief\/ui\/$/);
  await page.goto("/index.html#/app/morning-brief");
  await choose("取消首页");
  await expect(entry).toBeHidden();
  // Without `maxRedirects: 0` a redirect from the root to an app would be followed and could end
  // in 200 as well.
  const root = await page.request.get("/", { maxRedirects: 0 });
  expect(root.status()).toBe(200);

  // Nothing leads to an app that is gone.
  await choose("设为首页");
  await dialog.getByRole("button", { name: "设为首页" }).click();
  await expect(entry).toBeVisible();
  await unfold(page);
  await page.getByRole("button", { name: "删除应用" }).click();
  await page.getByRole("button", { name: "确认删除应用" }).click();
  await expect(page).toHaveURL(/#\/apps$/);
  await expect(entry).toBeHidden();
  // Its page may have asked for it once more.
  for (const error of errors.splice(0)) expect(error).toContain("404");
});
