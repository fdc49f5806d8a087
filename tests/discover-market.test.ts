// The discover page with its plazas, and the app market: finding an app, seeing what it needs, installing and updating it.

import type { Page } from "@playwright/test";
import { asTimePasses, expect, follow, phone, readIsOver, test } from "./panel";

/**
 * A string must be the whole name, so "安装" doesn't also find "补齐依赖并安装". A pattern may match any
 * part of it.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: typeof name === "string" });
const cards = (page: Page) => page.locator(".market-card");
/**
 * The id goes into localStorage before the page's scripts run, so the listing opens although the
 * address names only the discover page. This happens at every load: tests can overrule the
 * listing, reload, and be on the same app again.
 */
const openListing = async (page: Page, id: string): Promise<void> => {
  await page.addInitScript((open) => localStorage.setItem("qz-disc-app", open), id);
  await page.goto("/#/discover");
};
/**
 * The button has one of two ids. Actions on a locator demand a single match, so a page that showed
 * both at once would fail the test.
 */
const installButton = (page: Page) => page.locator("#disc-install-btn, #m-install-btn");
const APP = "/api/app-market/a";
const INSTALL = `${APP}/install`;

test("the plaza is remembered, and an address can name one", async ({ page }) => {
  await page.goto("/#/discover");
  await expect(page.getByText(/^共 \d+ 个应用上架中$/)).toBeVisible();
  // An address with a plaza both opens it and makes it the remembered one, which the plain address
  // then shows, even after a reload.
  await follow(page, "#/discover/cap");
  await expect(page.getByText("只读浏览——想合作？在聊天里跟你的分身说")).toBeVisible();
  await page.goto("/#/discover");
  await page.reload();
  await expect(page.getByText("只读浏览——想合作？在聊天里跟你的分身说")).toBeVisible();

  await follow(page, "#/discover/fb/f1");
  await expect(page.getByText("← 返回系统反馈")).toBeVisible();
  await button(page, /需求/).click();
  // Choosing a tab takes the report out of the address; otherwise a reload would lead back to it.
  await expect(page).toHaveURL(/#\/discover$/);
  await expect(page.getByText("需求广场 · 即将上线")).toBeVisible();
  // A plaza nobody knows changes nothing: the one that was open stays.
  await follow(page, "#/discover/nowhere");
  await expect(page.getByText("需求广场 · 即将上线")).toBeVisible();
});

test("a reload keeps the open app; the address of the market, and its tab, lead to the list", async ({
  page,
}) => {
  await page.goto("/#/discover");
  await button(page, /承诺本/).click();
  await expect(page.getByRole("heading", { name: "承诺本" })).toBeVisible();
  await page.reload();
  await expect(page.getByRole("heading", { name: "承诺本" })).toBeVisible();
  // Pressing the tab of the plaza one is already in closes the open app.
  await button(page, /应用广场 新/).click();
  await expect(cards(page).first()).toBeVisible();
  await button(page, /承诺本/).click();
  await button(page, "← 返回应用广场").click();
  // The focus returns to the card that was opened, so someone at the keyboard goes on from there.
  await expect(button(page, /承诺本/)).toBeFocused();
  await button(page, /承诺本/).click();
  await follow(page, "#/discover/app");
  await expect(cards(page).first()).toBeVisible();
});

/**
 * Three shapes of the same thing: a count as text, other field names with a count that is no
 * number, and an entry with hardly anything. The list has to draw all of them.
 */
const ENTRIES = [
  { id: "a", display_name: "Weekly", author: "乔一", install_count: "12", tags: ["周报"], has_cover: true },
  { id: "b", name: "board", by: "麦子", installs: "many", icon: "🗳️" },
  { id: "c", cover_url: "https://pictures.example/c.png" },
];

test("one looks for an app by any of its words, and only covers that exist are asked for", async ({
  page,
  context,
  daemon,
}) => {
  // The request is answered inside the browser, so the test needs no network. This must be in
  // place before the page loads.
  await context.route("https://pictures.example/**", (route) => route.fulfill({ status: 404 }));
  await daemon.overrule({ path: `${APP}/cover`, status: 404 });
  await daemon.overrule({ path: "/api/app-market", body: { apps: ENTRIES } });
  await page.goto("/#/discover");
  // "12" becomes a number of installations, while "many" is dropped and the line ends with the
  // author. An entry without any name is called "应用".
  await expect(cards(page)).toHaveText([/Weekly · 乔一 · 12 装/, /board · 麦子$/, /应用/]);
  // None of the three has a picture in the end.
  await expect(page.getByText("暂无封面预览")).toHaveCount(3);
  await expect(page.locator(".market-card .market-no-cover:visible")).toHaveCount(3);
  // Only the first entry has `has_cover`, so only its cover is asked of the daemon, and just once
  // although the answer is 404. The third brings an address of its own, which never goes through
  // the daemon.
  for (const [id, asked] of [
    ["a", 1],
    ["b", 0],
    ["c", 0],
  ])
    expect(await daemon.requests(`/api/app-market/${id}/cover`)).toHaveLength(Number(asked));

  const search = page.getByRole("searchbox");
  // Blanks alone count as no word and keep all three. Capitals make no difference, and tags and
  // authors are searched too, the author also where the field is `by`.
  for (const [word, found] of [
    ["  ", 3],
    ["周报", 1],
    ["WEEK", 1],
    ["麦子", 1],
    ["nothing", 0],
  ] as const) {
    await search.fill(word);
    await expect(cards(page)).toHaveCount(found);
  }
  await expect(page.getByText("没有匹配的应用")).toBeVisible();
  await button(page, "↺ 刷新").click();
  // The refresh lists everything again, although the word that matched nothing still stands in the
  // box.
  await expect(cards(page)).toHaveCount(3);
  await expect(search).toHaveValue("nothing");

  await daemon.overrule({ path: "/api/app-market", status: 502, body: { error: "广场连不上" } });
  await button(page, "↺ 刷新").click();
  await expect(page.getByText("刷新失败：广场连不上")).toBeVisible();
  // A refresh that fails leaves the list it had, and only says why.
  await expect(cards(page)).toHaveCount(3);
});

for (const [name, layout] of Object.entries({ desktop: {}, phone }))
  test.describe(name, () => {
    test.use(layout);

    test("an app that is opened again stands in the market, and a step back leads to its card", async ({
      page,
    }) => {
      await page.goto("/#/discover");
      const card = button(page, /小学课程表/);
      await card.click();
      await expect(installButton(page)).toBeVisible();
      await follow(page, "#/collectors");
      await expect(installButton(page)).toHaveCount(0);
      await follow(page, "#/discover");
      await expect(installButton(page)).toBeVisible();
      await expect(page.getByRole("heading", { name: "连接" })).toHaveCount(0);
      // Two steps back are told apart here: the first closes the app and shows its card, the
      // second leaves for the page before. Had reopening added steps of its own, the second would
      // not arrive there.
      await page.goBack();
      await expect(card).toBeInViewport();
      await page.goBack();
      await expect(page).toHaveURL(/#\/collectors$/);
    });
  });

test("a listing says what it needs, and its markup is only a picture", async ({ page, daemon }) => {
  // The markup would set `__ran` in two ways, by its load event and by a script element. Drawn as
  // an image, it runs neither.
  const attack = `<svg viewBox="0 0 9 9" onload="window.__ran=1"><script>window.__ran=1</script><rect width="9" height="9"/></svg>`;
  // The listing holds awkward values on purpose: a name with tags, a number for a version, no
  // author, a platform in capitals beside an unknown one, and a table without a name, which is why
  // two tables are counted and not three.
  const listing = {
    ...{ cover_svg: attack, display_name: "<b>甲</b>", version: 2 },
    deps: { skills: ["认图", "提醒"], platforms: ["DARWIN", "haiku"] },
    local_missing: { skills: ["认图"] },
    data_schema: { tables: ["人", { name: "事" }, {}] },
    ...{ installed: true, installed_version: "1" },
  };
  await daemon.overrule({ path: APP, body: listing });
  await openListing(page, "a");
  const about = page.locator(".market-about");
  for (const says of ["<b>甲</b>", "by — · v2 · 通用模板", "无", "✗ 认图 缺 → 安装时引导", "✓ 提醒 你已有"])
    await expect(about).toContainText(says);
  await expect(about).toContainText("✓ macOS / haiku");
  await expect(about).toContainText("2 张表，跟着模板带走（结构），你的数据不外流。");
  await expect(page.locator(".market-install small")).toHaveText("已装到「我的应用」 · 当前 v1");
  const picture = page.getByRole("img", { name: "<b>甲</b> 界面截图" });
  // A width above zero means that the image was decoded. Only after that does the missing `__ran`
  // say anything, since before it nothing could have run yet.
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(0);
  expect(await page.evaluate(() => "__ran" in window)).toBe(false);
});

/**
 * The rows show which fact wins when several hold. An unsupported system beats all else, an update
 * beats being the author, and being the author beats a copy that is here. Missing collectors
 * change the label of an installation; missing skills don't.
 */
const buttons: [listing: object, label: string, works: boolean][] = [
  [{ unsupported_os: true, own: true, installed: true, updatable: true }, "🚫 本机系统不支持", false],
  [{ own: true, installed: true, updatable: true, version: "2" }, "⬆ 更新到 v2", true],
  [{ installed: true, updatable: true }, "⬆ 更新到 新版本", true],
  [{ own: true, local_has: true, version: "2" }, "我的作品 ✓（广场 v2）", false],
  [{ own: true }, "我的作品 · 本机未安装", false],
  [{ installed: true }, "✓ 已安装", false],
  [{ local_missing: { collectors: ["手环"] } }, "补齐依赖并安装", true],
  [{ local_missing: { skills: ["认图"] } }, "安装", true],
];

test("the button says what can be done here", async ({ page, daemon }) => {
  await openListing(page, "a");
  for (const [listing, label, works] of buttons) {
    // The newest overrule for a path replaces the one before, so each round reloads into its own
    // row of the table.
    await daemon.overrule({ path: APP, body: { name: "a", ...listing } });
    await page.reload();
    await expect(installButton(page)).toHaveText(label);
    await expect(installButton(page)).toBeEnabled({ enabled: works });
  }
});

test("what is missing is named first, and the next press installs all the same", async ({ page, daemon }) => {
  await openListing(page, "deep-sleep");
  await installButton(page).click();
  await expect(page.getByText("缺依赖（采集器：手环）——再点一次将补齐并安装")).toBeVisible();
  await installButton(page).click();
  await expect(installButton(page)).toHaveText("处理中…");
  // The installation takes time on the daemon's clock, which is moved by hand. Until then the
  // button stays at "处理中…", so the line above can't miss it.
  await daemon.wait(2000);
  await expect(page.getByText("已装入「我的应用」· 记得装上缺的依赖才能正常跑")).toBeVisible();
  await expect(installButton(page)).toHaveText("✓ 已安装（最新 v3.1）");
  // The first press went out without a confirmation and installed nothing; the second carries it.
  expect((await daemon.requests("/api/app-market/deep-sleep/install")).map(({ query }) => query)).toEqual([
    "",
    "confirm=1",
  ]);
  await follow(page, "#/apps");
  await expect(page.getByText("睡得怎么样").first()).toBeVisible();
});

test("an installation whose connection broke is waited for, and not begun again", async ({
  page,
  daemon,
}) => {
  const path = "/api/app-market/chores/install";
  await openListing(page, "chores");
  // The daemon does the work but the connection breaks before it answers, so the panel has to find
  // out by itself that the app has arrived.
  await daemon.overrule({ path, after: true, cut: true });
  await installButton(page).click();
  await expect(installButton(page)).toHaveText("处理中…");
  await daemon.wait(2000);
  await expect(page.getByText("「家务轮值表」 已添加到「我的应用」")).toBeVisible();
  await expect(installButton(page)).toHaveText("✓ 已安装（最新 v1.2.0）");
  // A second request would mean that the panel had started the installation over.
  expect(await daemon.requests(path)).toHaveLength(1);
});

test("an installation whose request got lost can soon be pressed again, while the panel goes on looking", async ({
  page,
  daemon,
}) => {
  const path = "/api/app-market/chores/install";
  // Each try moves the page's clock by a second and looks at the button almost without waiting, so
  // the time that passes is the page's and hardly the test's.
  const pressable = () =>
    expect(async () => {
      await page.clock.runFor(1000);
      await expect(installButton(page)).toBeEnabled({ timeout: 1 });
    }).toPass();
  await page.clock.install();
  await openListing(page, "chores");
  // Without `after`, the request is cut before anything is installed. This holds for two presses,
  // and the third request goes through.
  await daemon.overrule({ path, cut: true, times: 2 });
  for (const times of [1, 2]) {
    // The time is read in the page, because `runFor` moves that clock and not the one in Node.
    const before = await page.evaluate(() => Date.now());
    await installButton(page).click();
    await expect(installButton(page)).toBeDisabled();
    await pressable();
    expect(await page.evaluate(() => Date.now())).toBeLessThan(before + 20_000);
    // One request for each press: while the panel looks for the app, it doesn't ask for the
    // installation again.
    expect(await daemon.requests(path)).toHaveLength(times);
  }
  // The last one has arrived after all.
  const arrived = page.request.post(path);
  // The request must have reached the daemon before its clock is moved, or the two seconds would
  // pass with no installation under way. It is the third, and the test sent it, not the panel.
  await expect.poll(() => daemon.requests(path)).toHaveLength(3);
  await daemon.wait(2000);
  await arrived;
  // Now the page's clock has to move as well, so that the panel looks once more and finds the app.
  await page.clock.runFor(3000);
  await expect(page.locator(".toast-act")).toHaveText(/「家务轮值表」 已添加到「我的应用」/);
  await expect(installButton(page)).toHaveText("✓ 已安装（最新 v1.2.0）");
});

test("the owner's own app stays on the market when its copy here is deleted", async ({ page }) => {
  await page.goto("/#/changelog");
  // The copy is deleted past the panel, before the listing is first opened.
  await page.request.delete("/api/apps/agenda");
  await follow(page, "#/discover/app/agenda");
  await expect(installButton(page)).toHaveText("我的作品 · 本机未安装");
});

/**
 * A failure comes in three forms: an error status, a good status whose body says no and why, and
 * one that gives no reason, for which the panel has words of its own.
 */
const failures: [answer: object, says: string][] = [
  [{ status: 502, body: { error: "下载断了" } }, "下载断了"],
  [{ body: { ok: false, error: "签名对不上" } }, "签名对不上"],
  [{ body: { ok: false } }, "安装未完成"],
];

test("a failure says why, and the next press begins from the start", async ({ page, daemon }) => {
  await daemon.overrule({ path: APP, body: { installed: true, updatable: true, version: "2" } });
  await openListing(page, "a");
  for (const [answer, says] of failures) {
    await daemon.overrule({ path: INSTALL, times: 1, ...answer });
    await installButton(page).click();
    await expect(page.getByText(says, { exact: true })).toBeVisible();
    await expect(installButton(page)).toHaveText("⬆ 更新到 v2");
  }
  // None of the three carries a confirmation: a failure never counts as the first of two presses.
  expect((await daemon.requests(INSTALL)).map(({ query }) => query)).toEqual(["", "", ""]);
});

test("an update asks before it touches what was changed here", async ({ page, daemon }) => {
  await openListing(page, "promises");
  // The notice names three of the four files and ends in dots; the dialog below has to name them
  // all.
  await expect(page.getByText(/你装后改过 4 个文件（页面.html、提醒.md、样式.css…）/)).toBeVisible();
  await installButton(page).click();
  await button(page, "补齐依赖并安装").click();
  const dialog = page.getByRole("dialog");
  await expect(dialog).toContainText("页面.html、提醒.md、样式.css、口气.md");
  await dialog.getByRole("button", { name: "取消" }).click();
  // Cancelling gives the button back, and the next press goes straight to the dialog.
  await expect(installButton(page)).toBeEnabled();
  await installButton(page).click();
  await dialog.getByRole("button", { name: /保留我的修改/ }).click();
  await daemon.wait(2000);
  await expect(page.getByText("✅ 已更新 v1.2 → v1.4（保留了你改过的 4 个文件）")).toBeVisible();
  await expect(installButton(page)).toHaveText("✓ 已安装（最新 v1.4）");
  // The last request carries the confirmation and the choice together. With "keep" the changed
  // files stay as they are.
  expect((await daemon.requests("/api/app-market/promises/install")).at(-1)!.query).toBe(
    "confirm=1&policy=keep",
  );
});

test("whoever goes elsewhere while an app loads or installs stays there", async ({ page, daemon }) => {
  await page.goto("/#/discover");
  // Only the first reading is held; the app is opened again further down and must then be answered
  // at once.
  await daemon.overrule({ path: "/api/app-market/chores", held: true, times: 1 });
  const late = readIsOver(page, "/api/app-market/chores");
  await button(page, /家务轮值表/).click();
  await button(page, "← 返回应用广场").click();
  await daemon.release();
  await late;
  // The listing arrives after the owner went back, and must not cover the list.
  await expect(cards(page).first()).toBeVisible();

  await button(page, /家务轮值表/).click();
  await installButton(page).click();
  await button(page, /能力广场/).click();
  // The installation goes on without its page. Its end is told in a toast, and the plaza chosen
  // meanwhile stays.
  await daemon.wait(2000);
  await expect(page.locator(".toast-act")).toContainText("「家务轮值表」 已添加到「我的应用」");
  await expect(page.locator(".cap-card").first()).toBeVisible();
  await expect(installButton(page)).toHaveCount(0);
});

test("a listing that can't be read shows what the list knew, or why, and can be read again", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/app-market/chores", status: 500, body: { error: "广场连不上" } });
  await page.goto("/#/discover");
  await button(page, /家务轮值表/).click();
  // The listing failed, but the list was loaded before and knows enough to show and even to
  // install the app.
  await expect(page.getByText("谁洗碗，谁倒垃圾，一周一换。")).toBeVisible();
  await installButton(page).click();
  await daemon.wait(2000);
  await expect(installButton(page)).toHaveText("✓ 已安装（最新 v1.2.0）");
  // After a reload the app is opened with no list to draw on, so the reason is shown instead.
  await page.reload();
  await expect(page.getByText("载入失败: 广场连不上")).toBeVisible();
  await daemon.clear();
  await button(page, "重试").click();
  await expect(page.getByRole("heading", { name: "家务轮值表" })).toBeVisible();
  await button(page, "← 返回应用广场").click();
  await expect(cards(page).first()).toBeVisible();
});

for (const [name, layout] of Object.entries({ desktop: {}, phone }))
  test.describe(name, () => {
    test.use(layout);

    test("an app that has left the market is said to be gone once", async ({ page, errors }) => {
      const said = page.getByText("应用加载失败");
      // The message goes away with time, and the page's clock has to be under control before the
      // page loads for that to be hurried.
      await page.clock.install();
      await openListing(page, "left");
      await expect(said).toBeVisible();
      await expect(cards(page).first()).toBeVisible();
      await follow(page, "#/changelog");
      await asTimePasses(page, () => said.count()).toBe(0);
      await follow(page, "#/discover");
      await expect(cards(page).first()).toBeVisible();
      // The app must have been forgotten after the first failure, or coming back would try to open
      // it and complain again. A full load wouldn't do here, since it would put the id back.
      await expect(said).toHaveCount(0);
      // Browsers report what isn't there.
      errors.splice(0);
    });
  });

test("an update that turns out to have a question asks nobody who has gone elsewhere", async ({
  page,
  daemon,
}) => {
  await openListing(page, "promises");
  const body = { needs_confirm: "local_modified", upgrade: { local_modified: ["页面.html"] } };
  // The answer is a question, and it is held so that the owner can be gone before it arrives.
  await daemon.overrule({ path: "/api/app-market/promises/install", held: true, body });
  await installButton(page).click();
  await expect(installButton(page)).toHaveText("处理中…");
  await follow(page, "#/changelog");
  // Released any earlier, the answer might still find the listing open, where asking would be
  // right.
  await expect(installButton(page)).toHaveCount(0);
  await daemon.release();
  await expect(page.getByText("「承诺本」还没更新：你改过它的文件")).toBeVisible();
  await expect(page.getByRole("dialog")).toHaveCount(0);
  // Nothing was confirmed in the owner's absence, so no second request went out.
  expect(await daemon.requests("/api/app-market/promises/install")).toHaveLength(1);
});

test.describe("phone", () => {
  test.use(phone);

  test("the arrow leads out of the page, whatever was seen in it", async ({ page }) => {
    await page.goto("/#/apps");
    await follow(page, "#/discover");
    await button(page, /能力/).tap();
    await follow(page, "#/discover/fb/f1");
    await button(page, /应用/).first().tap();
    await expect(cards(page).first()).toBeVisible();
    await button(page, "返回").tap();
    // One tap leads to the page before, though two plazas and a report were seen in between.
    await expect(page).toHaveURL(/#\/apps$/);
    await follow(page, "#/discover");
    await page.reload();
    await button(page, "返回").tap();
    // After a reload the panel no longer knows where the owner came from, and the arrow leads to
    // "me".
    await expect(page).toHaveURL(/#\/me$/);
  });

  test("in English the tabs don't fit, and the arrow stays in reach", async ({ page }) => {
    await page.goto("/?lang=en#/discover");
    await button(page, /Feedback/).tap();
    await expect(page.getByText("Your Vozud files the reports")).toBeVisible();
    // The chosen tab has to be scrolled into sight, with a tenth of it allowed to be cut off,
    // while the arrow must be seen whole.
    await expect(button(page, /Feedback/)).toBeInViewport({ ratio: 0.9 });
    await expect(page.locator(".m-back")).toBeInViewport({ ratio: 1 });
  });

  test("an update saves what was changed here, if the owner agrees", async ({ page, daemon }) => {
    await page.goto("/#/discover");
    await button(page, /承诺本/).tap();
    await installButton(page).tap();
    // The first tap only names what is missing, and the label stays that of an update.
    await expect(page.getByText("——再点一次补齐并安装")).toBeVisible();
    await expect(installButton(page)).toHaveText("⬆ 更新到 v1.4");
    // Another tap so soon would be the second half of a double one, which agrees to nothing.
    await installButton(page).click();
    await expect(page.getByText(/应用「承诺本」从 v1.2 更新到 v1.4。你装后改过：页面.html/)).toBeVisible();
    await button(page, "确定").tap();
    await daemon.wait(2000);
    // Agreeing here replaces the changed files after a backup, whereas the other test chose to
    // keep them.
    await expect(page.getByText("✅ 已更新 v1.2 → v1.4（已备份 4 个改过的文件）")).toBeVisible();
    await expect(installButton(page)).toHaveText("✓ 已更新");
    await expect(installButton(page)).toBeDisabled();
    await expect(page.getByText("当前 v1.4")).toBeVisible();
    await button(page, "返回").tap();
    await expect(cards(page).first()).toBeVisible();
    // The toast outlives the listing it came from, and its button leads to the updated app, named
    // in the address.
    await button(page, "去看看").tap();
    await expect(page).toHaveURL(/highlight=promises/);
  });
});
