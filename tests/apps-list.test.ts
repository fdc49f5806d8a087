// The desktop's list of apps: finding one among sixty, arranging them, and what each can be told to do there.

import type { Locator, Page } from "@playwright/test";
import type { AppListItem, AppsView } from "../web/apps/records";
import { withModules } from "./modules";
import { asTimePasses, expect, follow, laterAnswer, readIsOver, spell, test } from "./panel";

/**
 * Types alone: no value comes of this line. `modules` is there in the page after `withModules`, so
 * it is used inside `page.evaluate` and not in the test's own process.
 */
declare const modules: typeof import("../web/apps/list/arrange") & typeof import("../web/apps/state");

const card = (page: Page, name: string): Locator => page.locator(`[data-app="${name}"]`);
const cards = (page: Page): Locator => page.locator("#apps-body [data-app]");
const search = (page: Page): Locator => page.getByRole("searchbox", { name: "搜索名字 / 描述 / 标签" });
/**
 * Names match in full, because a plain match takes parts of a name too: 置顶 would also find 取消置顶,
 * and a press could hit the wrong button.
 */
const press = (within: Page | Locator, name: string) =>
  within.getByRole("button", { name, exact: true }).click();

/**
 * The card of `ledger` stands for the list being drawn, so this needs a daemon that has that app.
 * Tests that control the page's clock install it before they call this.
 */
async function open(page: Page): Promise<void> {
  await page.goto("/#/apps");
  await expect(card(page, "ledger")).toContainText("家庭账本");
  // All that the page has read by then is drawn.
  await laterAnswer(page);
}

/**
 * The names are read in one go in the page, so their order is that of a single moment. Nothing is
 * waited for, and an empty list gives `[]`; where a change is still to come, the tests poll this.
 */
const names = (page: Page): Promise<string[]> =>
  cards(page).evaluateAll((all) => all.map((one) => (one as HTMLElement).dataset.app!));

test("apps are searched, filtered and sorted as the owner has chosen", async ({ page }) => {
  await withModules(page, "apps/list/arrange", "apps/state");
  await page.goto("/#/changelog");
  const fine = { sync_state: "ready", runs: 1, last_run: "2026-12-01T08:00:00Z", last_status: "completed" };
  const list = [
    { name: "b", display_name: "乙", description: "reads ABC", from_market: true, ...fine },
    { name: "a", display_name: "甲", ...fine, runs: 9 },
    { name: "never", display_name: "丙", last_run: "0001-01-01T00:00:00Z", paused: true },
    { name: "away", display_name: "丁", paused_on: "平板", ...fine, last_error: "没连上" },
    { name: "p2", display_name: "二", pinned: true, order: 1, ...fine },
    { name: "p1", display_name: "一", pinned: true, order: -1, ...fine },
  ];
  // Each case lays a few fields over the default view and gives the names expected among the
  // pinned and the rest. `p1` comes before `p2` by `order`, -1 against 1. By runs `a` leads with
  // 9, and `away` and `b`, with 1 each, go by name. One of several tags is enough, a pause on
  // another device isn't `paused` here but isn't `running` either, and an unknown status filters
  // nothing.
  const cases: [view: Partial<AppsView>, query: string, pinned: string, rest: string][] = [
    // Those that ran at the same time go by their names as Chinese sorts them, and whoever never ran comes last.
    [{}, "  ", "p1 p2", "away a b never"],
    [{ sort: "runs" }, "", "p1 p2", "a away b never"],
    [{}, "abc", "", "b"],
    [{}, "工作", "", "a"],
    [{ tags: ["工作", "家里"] }, "", "", "a b"],
    [{ status: "running" }, "", "p1 p2", "a b"],
    [{ status: "paused" }, "", "", "never"],
    [{ status: "failed" }, "", "", "away"],
    [{ status: "unheard of" }, "乙", "", "b"],
    [{ source: "market" }, "", "", "b"],
    [{ source: "friend" }, "", "", ""],
  ];
  // The function runs in the page and sees none of the test's variables, so the list and the cases
  // are handed over as its argument, and plain strings come back.
  const arranged = await page.evaluate(
    ([list, cases]) => {
      // Tags aren't fields of the apps in the list but are kept by app name in this state. That is
      // how `a` is found by 工作, though none of its own texts has the word.
      modules.apps._appsUI = {
        view: modules.appsDefaultView(),
        apps: { a: { tags: ["工作"] }, b: { tags: ["家里"] } },
        tags: [],
      };
      const texts = { paused_on: "", last_error: "", last_status: "", description: "" };
      const blank = { ...texts, runs: 0, order: 0, pinned: false, paused: false, from_market: false };
      const items = list.map((item) => ({ ...blank, ...item })) as unknown as AppListItem[];
      return cases.map(([view, query]) => {
        const { pinned, rest } = modules.appsArrange(items, { ...modules.appsView(), ...view }, query);
        return [pinned, rest].map((part) => part.map(({ name }) => name).join(" "));
      });
    },
    [list, cases] as const,
  );
  expect(arranged).toEqual(cases.map(([, , pinned, rest]) => [pinned, rest]));
});

test("the list follows the typing, and the box stays the owner's", async ({ page }) => {
  await page.clock.install();
  await open(page);
  await expect(cards(page)).toHaveCount(60);
  const box = search(page);
  // A mark on the element itself: were the box replaced in a redraw, the mark would be gone, and
  // the check at the end would fail.
  await box.evaluate((input) => input.setAttribute("data-same", ""));
  await box.pressSequentially("发票");
  await expect(cards(page)).toHaveCount(1);
  await expect(box).toBeFocused();

  // An input method is at work: its letters aren't a search yet.
  const word = await spell(page, "gui");
  // The list is redrawn by force in the middle of composing, which must neither take the
  // unfinished letters away nor search for them. The box then reads 发票gui while the one card for
  // 发票 stays.
  await page.evaluate(() => (window as unknown as { appsRepaint(): void }).appsRepaint());
  await page.clock.runFor(300);
  await expect(box).toHaveValue("发票gui");
  await expect(cards(page)).toHaveCount(1);
  await word.choose("归类");
  await expect(page.getByText("没有应用匹配「发票归类」")).toBeVisible();
  await expect(page.getByText("共 60 个应用，被当前条件筛掉 60 个。")).toBeVisible();

  await press(page.locator("#apps-body"), "清空筛选");
  await expect(cards(page)).toHaveCount(60);
  await expect(box).toHaveValue("");
  await expect(box).toHaveAttribute("data-same", "");
});

test("pins come first, keep the order that the owner gives them, and the focus stays", async ({
  page,
  daemon,
}) => {
  await open(page);
  await card(page, "pills").getByRole("button", { name: "置顶" }).click();
  await expect
    .poll(async () => (await names(page)).slice(0, 4))
    .toEqual(["pills", "morning-brief", "ledger", "agenda"]);
  await expect(card(page, "pills").getByRole("button", { name: "上移" })).toBeDisabled();
  const down = card(page, "pills").getByRole("button", { name: "下移" });
  await down.press("Enter");
  // Moving puts the card elsewhere in the list. Were the focus lost on the way, someone at the
  // keyboard couldn't simply press again.
  await expect(down).toBeFocused();
  await down.press("Enter");
  const order = ["morning-brief", "ledger", "pills", "agenda"];
  // Two steps down take `pills` from place 0 to place 2. The last request is the one looked at,
  // since the first step may have been sent by itself; it carries the order of the pinned apps,
  // not a single move.
  await expect
    .poll(async () => (await daemon.requests("/api/apps-ui/order")).at(-1)?.body)
    .toEqual({
      apps: order,
    });
  await page.reload();
  await expect.poll(async () => (await names(page)).slice(0, 4)).toEqual(order);
});

test("quick presses end in the last one, also while the daemon is slow", async ({ page, daemon }) => {
  await open(page);
  await daemon.overrule({ path: "/api/apps-ui/*", held: true, body: {} });
  for (const name of ["置顶", "取消置顶", "置顶"])
    await card(page, "pills").getByRole("button", { name, exact: true }).click();
  for (const layout of ["紧凑列表", "网格", "紧凑列表"]) await press(page, layout);
  await daemon.clear();
  const bodies = async (path: string) => (await daemon.requests(path)).map(({ body }) => body);
  // The three pin requests leave in the order of the presses, so the last one that the daemon gets
  // is what the owner meant.
  await expect
    .poll(() => bodies("/api/apps-ui/pin"))
    .toEqual([true, false, true].map((pinned) => ({ app: "pills", pinned })));
  // What was only passed over never leaves.
  for (const view of await bodies("/api/apps-ui/view")) expect(view).toMatchObject({ layout: "list" });
});

test("a question that needs an answer first isn't asked on another page", async ({ page, daemon }) => {
  await open(page);
  await daemon.overrule({ path: "/api/apps/agenda", held: true, body: { daily_token_limit: 5 } });
  await press(card(page, "agenda"), "上限");
  await expect(card(page, "agenda").getByRole("button", { name: "上限" })).toHaveAttribute(
    "aria-busy",
    "true",
  );
  await follow(page, "#/changelog");
  await expect(card(page, "agenda")).toHaveCount(0);
  // The wait for the read is set up before the answer is let go, so that its end can't be missed.
  // Without it the check for no dialog would pass at once, before the answer had a chance to open
  // one.
  const late = readIsOver(page, "/api/apps/agenda");
  await daemon.release();
  await late;
  await expect(page.getByRole("dialog")).toHaveCount(0);
});

test("whoever goes down the list is asked about the app that they pressed last", async ({ page, daemon }) => {
  await open(page);
  const limit = (name: string) => card(page, name).getByRole("button", { name: "上限" });
  for (const name of ["agenda", "ledger"]) {
    await daemon.overrule({ path: `/api/apps/${name}`, held: true, body: { daily_token_limit: 5 } });
    await limit(name).click();
    // The first question must have reached the daemon before the next button is pressed, so that
    // both are open when they are let go together.
    await expect.poll(() => daemon.requests(`/api/apps/${name}`)).toHaveLength(1);
  }
  await daemon.release();
  await expect(page.getByRole("dialog")).toContainText("每日 Token 上限 · 家庭账本");
});

test("a tablet that is turned keeps the cards that it had", async ({ page }) => {
  await open(page);
  await page.setViewportSize({ width: 768, height: 1024 });
  await search(page).fill("账本");
  await expect(cards(page)).not.toHaveCount(60);
  await expect(card(page, "ledger").getByRole("button", { name: "上限" })).toBeVisible();
});

test("tags are given, filtered by, renamed and taken away", async ({ page, daemon }) => {
  await open(page);
  await press(card(page, "invoices"), "改标签");
  const dialog = page.getByRole("dialog");
  await expect(dialog.getByRole("textbox")).toHaveValue("每月");
  await press(dialog, "家里");
  await press(dialog, "家里");
  await expect(dialog.getByRole("textbox")).toHaveValue("每月，家里");
  await daemon.overrule({ path: "/api/apps-ui/tags", status: 500, body: { error: "磁盘满了" }, times: 1 });
  // The text mixes both kinds of comma, an empty gap and markup. The markup has to come out as
  // letters on the card, in the menu and in the notice.
  await dialog.getByRole("textbox").fill("每月, <b>税</b>，，家里");
  await press(dialog, "确定");
  await expect(page.getByText("标签保存失败：磁盘满了")).toBeVisible();
  // What was typed is still there.
  await press(card(page, "invoices"), "改标签");
  await expect(dialog.getByRole("textbox")).toHaveValue("每月, <b>税</b>，，家里");
  await expect(dialog).toContainText("还没保存");
  await press(dialog, "确定");
  // A press on a tag filters by it and doesn't open the card's app, which the unchanged address
  // shows.
  await press(card(page, "invoices"), "<b>税</b>");
  await expect(cards(page)).toHaveCount(1);
  await expect(page).toHaveURL(/#\/apps$/);

  const menu = page.locator("#apps-tagmenu");
  const tags = page.locator("#apps-filter");
  await expect(tags).toHaveText("标签1");
  await tags.click();
  await expect(menu.getByRole("menuitemcheckbox", { name: "<b>税</b>" })).toBeChecked();
  const row = menu.locator("div", { hasText: "<b>税</b>" });
  await row.getByRole("menuitem", { name: "改名" }).click();
  // The spaces around the new name are dropped: the notice speaks of 「报税」.
  await dialog.getByRole("textbox").fill(" 报税 ");
  await press(dialog, "确定");
  await expect(page.getByText("标签「<b>税</b>」已改名为「报税」· 1 个应用同步")).toBeVisible();
  // The filter goes by the new name.
  await expect(cards(page)).toHaveCount(1);

  await tags.click();
  await menu.locator("div", { hasText: "报税" }).getByRole("menuitem", { name: "删除" }).click();
  await press(dialog, "删除");
  await expect(page.getByText("标签「报税」已删除")).toBeVisible();
  await expect(cards(page)).toHaveCount(60);
  await expect(card(page, "invoices")).not.toContainText("报税");
});

test("tags are edited as they are by now, and what is too much is told", async ({ page }) => {
  await open(page);
  // The tags change past the open page. The box must show both, so the dialog can't rely on what
  // the list had read before.
  await page.request.post("/api/apps-ui/tags", { data: { app: "invoices", tags: ["每月", "报税"] } });
  await press(card(page, "invoices"), "改标签");
  const words = page.getByRole("dialog").getByRole("textbox");
  await expect(words).toHaveValue("每月，报税");
  // Eleven words, ten of them different. The first eight stay, up to 八, while 九 and 十 are left
  // out, with 九 named once though it was typed twice.
  await words.fill("一，二，三，四，五，六，七，八，九，十，九");
  await press(page.getByRole("dialog"), "确定");
  await expect(page.getByText("最多 8 个标签，没留下：九、十")).toBeVisible();
  await expect(card(page, "invoices")).toContainText("八");
});

test("what is arranged on another device meanwhile stays", async ({ page, daemon }) => {
  const pinned = ["morning-brief", "ledger", "agenda"];
  const ui = async () => (await page.request.get("/api/apps-ui")).json();
  const other = (what: string, data: object) => page.request.post(`/api/apps-ui/${what}`, { data });
  await open(page);
  expect((await names(page)).slice(0, 3)).toEqual(pinned);
  await other("pin", { app: "pills", pinned: true });
  await other("pin", { app: "morning-brief", pinned: false });
  // The page had drawn the older pins, while by now they are `pills`, `ledger`, `agenda`. Moving
  // `agenda` up one place in that order gives `pills`, `agenda`, `ledger`. Going by the older ones
  // would leave out `pills` and bring `morning-brief` back.
  await press(card(page, "agenda"), "上移");
  const orders = async () => (await daemon.requests("/api/apps-ui/order")).map(({ body }) => body);
  await expect.poll(orders).toEqual([{ apps: ["pills", "agenda", "ledger"] }]);

  await press(card(page, "invoices"), "改标签");
  const words = page.getByRole("dialog").getByRole("textbox");
  await expect(words).toHaveValue("每月");
  // This comes in while the dialog is open. Measured against the 每月 it began with, the owner has
  // taken 每月 away and added 家里, and the other device has added 报税. Both changes are kept, which
  // gives 家里 and 报税.
  await other("tags", { app: "invoices", tags: ["每月", "报税"] });
  await words.fill("家里");
  await press(page.getByRole("dialog"), "确定");
  await expect.poll(async () => (await ui()).apps.invoices.tags).toEqual(["家里", "报税"]);

  const { view } = await ui();
  await other("view", { ...view, sort: "runs", status: "paused" });
  // The owner changes the layout and nothing else, so the sort and status set elsewhere must
  // survive the save.
  await press(page, "紧凑列表");
  await expect
    .poll(async () => (await ui()).view)
    .toEqual({ ...view, sort: "runs", status: "paused", layout: "list" });
});

test("a card follows the run that was begun on it to its end", async ({ page, daemon }) => {
  await page.clock.install();
  await open(page);
  const never = cards(page).filter({ hasText: "从未运行" }).first();
  // The name is read once and the card found by it. `never` is looked up anew at each use and
  // would turn to another card as soon as this one no longer says 从未运行.
  const fresh = card(page, (await never.getAttribute("data-app"))!);
  await press(fresh, "运行");
  await expect(fresh).toContainText("运行中");
  await daemon.wait(60_000);
  await page.clock.runFor(3000);
  await expect(fresh).toContainText("1 次");
});

test("a run that ends moves no card until the owner looks for something", async ({ page, daemon }) => {
  await page.clock.install();
  await open(page);
  await expect(cards(page)).toHaveCount(60);
  const before = await names(page);
  const last = before.at(-1)!;
  await press(card(page, last), "运行");
  await daemon.wait(60_000);
  await page.clock.runFor(3000);
  // The run must be seen to have ended before the order is compared; earlier it would be unchanged
  // anyway.
  await expect(card(page, last)).toContainText("1 次");
  expect(await names(page)).toEqual(before);

  // A blank filters nothing out, but it counts as looking for something, and so the list is sorted
  // afresh.
  await search(page).fill(" ");
  await page.clock.runFor(1000);
  // The first after the pinned ones.
  const pinned = await page.getByRole("button", { name: "取消置顶" }).count();
  await expect.poll(async () => (await names(page)).indexOf(last)).toBe(pinned);
});

test("what the daemon refuses about pins isn't shown as done", async ({ page, daemon }) => {
  await open(page);
  await expect(cards(page)).toHaveCount(60);
  const before = await names(page);
  const refusal = { status: 500, body: { error: "磁盘满了" } };
  await daemon.overrule({ path: "/api/apps-ui/pin", ...refusal });
  await daemon.overrule({ path: "/api/apps-ui/order", ...refusal });
  const first = card(page, before[0]!);
  for (const [button, says] of [
    ["取消置顶", "「晨间简报」取消置顶失败：磁盘满了"],
    ["下移", "排序保存失败：磁盘满了"],
  ] as const) {
    await press(first, button);
    await expect(page.getByText(says, { exact: true })).toBeVisible();
    // Polled, since the card may already have moved and has to go back after the refusal.
    await expect.poll(() => names(page)).toEqual(before);
  }
});

test("a failure that is told on another page names the app", async ({ page, daemon }) => {
  const refusal = { held: true, status: 409, body: { error: "正在升级" } };
  for (const [button, path, says] of [
    ["运行", "/api/apps/agenda/run", "应用 · 「日程管家」触发失败：正在升级"],
    ["暂停", "/api/apps/agenda/pause", "应用 · 「日程管家」暂停失败：正在升级"],
    ["取消置顶", "/api/apps-ui/pin", "应用 · 「日程管家」取消置顶失败：正在升级"],
  ] as const) {
    await open(page);
    await daemon.overrule({ path, ...refusal });
    await press(card(page, "agenda"), button);
    // The request has to be on its way before the page is left, and its refusal comes after the
    // list is gone. With no card beside it, the text has to name the app by itself.
    await expect.poll(() => daemon.requests(path)).not.toHaveLength(0);
    await follow(page, "#/changelog");
    await expect(card(page, "agenda")).toHaveCount(0);
    await daemon.release();
    await expect(page.getByText(says, { exact: true })).toBeVisible();
  }
});

test("an app is run and paused where it stands, and a refusal is told", async ({ page, daemon }) => {
  await open(page);
  const agenda = card(page, "agenda");
  await press(agenda, "运行");
  await expect(page.getByText("已触发「日程管家」运行 · 进详情看进度")).toBeVisible();
  await press(agenda, "运行");
  await expect(page.getByText("「日程管家」上一轮还在跑，没有重复启动")).toBeVisible();

  await daemon.overrule({
    path: "/api/apps/agenda/pause",
    status: 409,
    body: { error: "正在升级" },
    times: 1,
  });
  await press(agenda, "暂停");
  await expect(page.getByText("暂停失败：正在升级")).toBeVisible();
  await press(agenda, "暂停");
  await expect(agenda.getByText("已停止")).toBeVisible();
  await press(agenda, "恢复");
  await expect(agenda.getByRole("button", { name: "暂停" })).toBeVisible();

  await daemon.overrule({ path: "/api/apps-ui/pin", status: 500, body: { error: "磁盘满了" } });
  await press(agenda, "取消置顶");
  // The text is matched as a part, so it is also found within 取消置顶失败：磁盘满了.
  await expect(page.getByText("置顶失败：磁盘满了")).toBeVisible();
  await expect(page).toHaveURL(/#\/apps$/);
});

test("an app whose data is still arriving only says so", async ({ page }) => {
  await page.clock.install();
  await open(page);
  const album = card(page, "album");
  await expect(album.getByRole("button", { name: "运行" })).toHaveCount(0);
  const says = page.getByText("应用数据还在同步，稍等");
  await album.getByRole("button", { name: "家庭相册墙" }).press("Enter");
  await expect(says).toBeVisible();
  for (const part of ["p", ".app-tile", ".apps-state"]) {
    // The notice of the round before has to be gone first, or the next check would pass on it
    // without the click having done anything.
    await asTimePasses(page, () => says.count()).toBe(0);
    const { x, y } = (await album.locator(part).boundingBox())!;
    await page.mouse.click(x + 5, y + 5);
    await expect(says).toBeVisible();
  }
  await expect(page).toHaveURL(/#\/apps$/);
});

test("what was done is told as done, also when its answer is lost", async ({ page, daemon }) => {
  await open(page);
  const agenda = card(page, "agenda");
  const order = "/api/apps-ui/order";
  // The daemon does what it is asked and then drops the connection, so the page sees a failure for
  // something that has happened.
  await daemon.overrule({ path: order, after: true, cut: true, times: 1 });
  const ordered = page.waitForEvent("requestfailed", (request) => request.url().endsWith(order));
  await press(agenda, "上移");
  await ordered;
  // Unpinning has no notice of success to wait for, so its text is empty and the check is skipped;
  // the last line of the test still looks for a notice of failure.
  for (const [button, path, says] of [
    ["取消置顶", "/api/apps-ui/pin", ""],
    ["运行", "/api/apps/agenda/run", "已触发「日程管家」运行 · 进详情看进度"],
    ["暂停", "/api/apps/agenda/pause", "「日程管家」已暂停 · 以后不自动运行"],
    ["恢复", "/api/apps/agenda/resume", "「日程管家」已恢复"],
  ] as const) {
    await daemon.overrule({ path, after: true, cut: true, times: 1 });
    await press(agenda, button);
    if (says) await expect(page.getByText(says, { exact: true })).toBeVisible();
  }
  await daemon.overrule({ path: "/api/apps/run-all", after: true, cut: true });
  await press(page, "一键蒸馏全部");
  await expect(page.getByText(/^⚗ 已触发 \d\d 个应用蒸馏$/)).toBeVisible();

  // An installation goes on without its connection, and isn't begun again.
  const path = "/api/official-apps/fridge/install";
  await daemon.overrule({ path, after: true, held: true, cut: true });
  // However long this takes, it isn't over before the page has been left.
  const offers = "/api/official-apps";
  // The offers are frozen as they are now, with the app among them. Otherwise the finished
  // installation could take the offer away before the page is looked at again.
  await daemon.overrule({ path: offers, body: await (await page.request.get(offers)).json() });
  const offer = page.locator(".apps-offer", { hasText: "冰箱里还有什么" });
  await press(offer, "安装");
  // Going from one `#` address to another doesn't load the document again, so the panel runs on
  // and can still know of the installation.
  await page.goto("/#/changelog");
  await page.goto("/#/apps");
  await expect(offer.getByRole("button", { name: "安装中…" })).toBeDisabled();
  await daemon.overrule({ path: offers });
  await daemon.release();
  await expect(page.getByText("已添加到「我的应用」：冰箱里还有什么")).toBeVisible();
  await expect(offer).toHaveCount(0);
  await expect(card(page, "fridge")).toBeVisible();
  expect(await daemon.requests(path)).toHaveLength(1);
  await expect(page.getByText(/失败[:：]|没装上|连接断了/)).toHaveCount(0);
});

const INSTALL = "/api/official-apps/fridge/install";
/**
 * The reply, the text that tells of it and the button afterwards. Tests take these by place: the
 * first three leave the offer open to another try, and the fourth closes it, so a new entry has to
 * respect that order. Without an `error`, 安装未完成 stands in.
 */
const refusals: [reply: object, says: string, button: string][] = [
  [{ ok: false, error: "空间不够" }, "空间不够", "安装"],
  [{ ok: false }, "安装未完成", "安装"],
  [
    { ok: false, needs_confirm: "local_modified" },
    "检测到本地修改，请到应用广场选择保留、备份或覆盖后再更新",
    "安装",
  ],
  [{ ok: true, unsupported_os: true, unsupported_note: "要有摄像头" }, "要有摄像头", "🚫 本机不支持"],
];

test("a recommended app is installed and leads to its card", async ({ page, daemon }) => {
  await open(page);
  const offer = page.locator(".apps-offer", { hasText: "冰箱里还有什么" });
  for (const [body, says, button] of refusals.slice(0, 3)) {
    await daemon.overrule({ path: INSTALL, body });
    await press(offer, "安装");
    await expect(page.getByText(says, { exact: true })).toBeVisible();
    await expect(offer.getByRole("button", { name: button, exact: true })).toBeEnabled();
  }
  await daemon.clear();
  await press(offer, "安装");
  await expect(offer.getByRole("button")).toHaveText("安装中…");
  await daemon.wait(2000);
  const notice = page.locator(".toast-act");
  await expect(notice).toContainText("已添加到「我的应用」：冰箱里还有什么 · 已带来数据源:手机相册(默认关着");
  await expect(offer).toHaveCount(0);
  await press(notice, "去看看");
  await expect(card(page, "fridge")).toHaveClass(/app-flash/);
  await expect(card(page, "fridge")).toBeInViewport();
  await expect(notice).toHaveCount(0);
});

test("what came short of an install is said, and a system that can't run it isn't asked again", async ({
  page,
  daemon,
}) => {
  await open(page);
  const offer = page.locator(".apps-offer", { hasText: "冰箱里还有什么" });
  const [body, says, button] = refusals[3]!;
  await daemon.overrule({ path: INSTALL, body, times: 1 });
  await press(offer, "安装");
  await expect(page.getByText(says)).toBeVisible();
  await expect(offer.getByRole("button", { name: button })).toBeDisabled();

  // In the page as loaded the offer stays closed; after the reload the button says 安装 again and
  // can be pressed.
  await page.reload();
  const missing = { package: "pictures", skill: "认图", ok: false };
  // `ok` is true although three things are lacking, so the app counts as added, and the notice has
  // to name each: the source 天气, the skill 朗读 and the package `pictures`.
  const reply = {
    ok: true,
    python_deps: [missing],
    missing: { collectors: ["天气"] },
    skills_failed: { 朗读: "x" },
  };
  await daemon.overrule({ path: INSTALL, body: reply });
  await press(offer, "安装");
  await expect(page.getByRole("alert")).toContainText("· pictures（认图 需要）：");
  await expect(page.locator(".toast-act")).toContainText(
    "：冰箱里还有什么 · 还缺数据源:天气 · ⚠ 能力装失败:朗读 · ⚠ 缺 Python 包:pictures",
  );
});

test("all apps are run at once and followed to the end, wherever the owner goes", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await open(page);
  // Nothing can be learned of `gone`. It counts as finished, so that the total can be reached, and
  // is listed with a question mark: 1 of 2 while `agenda` runs.
  await daemon.overrule({ path: "/api/apps/run-all", body: { apps: ["agenda", "gone"], count: 2 } });
  await daemon.overrule({ path: "/api/apps/agenda", body: { running: true, processing: { events: 8 } } });
  await press(page, "一键蒸馏全部");
  const banner = page.locator("#run-all-banner");
  await expect(banner.locator("summary")).toHaveText("⚗ 蒸馏中 · 1 / 2 个已完成");
  await expect(banner.locator("p")).toHaveText(["agenda 共 8 条", "? gone"]);
  await expect(banner.getByText("? gone")).toBeHidden();
  await expect(page.locator("#run-all-btn")).toHaveText("一键蒸馏全部");

  await page.goto("/#/changelog");
  await expect(banner).toHaveCount(0);
  await daemon.overrule({ path: "/api/apps/agenda", body: { running: false } });
  const asked = async () => (await daemon.requests("/api/apps/agenda")).length;
  const before = await asked();
  await page.clock.runFor(3000);
  // The asking goes on without the banner, so the list can show the end on coming back.
  await expect.poll(asked).toBeGreaterThan(before);
  await page.goto("/#/apps");
  await expect(banner).toContainText("✓ 全部完成 · 2 / 2 个已完成");
  await page.clock.runFor(10_000);
  await expect(banner).toBeHidden();
  const atTheEnd = await asked();
  await page.clock.runFor(10_000);
  // With both apps finished the asking has to stop too: ten more seconds add no request.
  expect(await asked()).toBe(atTheEnd);
});

test("without any app the page offers one, and it doesn't wait for what it can do without", async ({
  page,
  daemon,
}) => {
  // None of these three may hold up the cards: `open` waits for the card of `ledger`, and it has
  // to come although one answer fails and two don't arrive.
  await daemon.overrule({ path: "/api/apps-ui", status: 500 });
  await daemon.overrule({ path: "/api/apps-ui/usage*", hang: true });
  await daemon.overrule({ path: "/api/official-apps", hang: true });
  await open(page);
  // What isn't known isn't called nothing.
  await expect(card(page, "ledger")).toContainText("近 7 天用量 —");

  await daemon.clear();
  await daemon.play("blank");
  await page.reload();
  await expect(page.getByText("还没有应用")).toBeVisible();
  // With no apps there is nothing to search, so the box is left out; it is back once the first app
  // is installed.
  await expect(search(page)).toHaveCount(0);
  await page.getByRole("button", { name: "安装推荐 · 冰箱里还有什么" }).click();
  await daemon.wait(2000);
  await expect(card(page, "fridge")).toBeVisible();
  await expect(search(page)).toBeVisible();

  await daemon.overrule({ path: "/api/overview", status: 500, body: { error: "读不出来" } });
  await page.reload();
  await expect(page.getByText("载入失败: 读不出来")).toBeVisible();
});
