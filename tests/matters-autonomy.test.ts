// How much the Vozud may do alone, and the owner's hand on it while it uses their screen.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { desktop, expect, phone, pressAt, test } from "./panel";

/**
 * Sets in the panel what the Vozud may do alone, and answers its wish to use the screen, then
 * checks both what the page shows and what the daemon was sent. Nearly all tests run once per
 * layout, desktop and phone. They put the daemon's answers out of order with overrule, sometimes
 * hold them back, and return to the usual ones with clear. Tests about the moment of a press stop
 * the page's clock and move it on in small steps.
 */
const item = (page: Page, name: string) => page.getByRole("group", { name, exact: true });
/**
 * The locator is looked up anew at each check, so it follows the mark when the group is drawn
 * again.
 */
const chosen = (page: Page, name: string) => item(page, name).locator("[aria-current]");
const dimension = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

/** What the owner has said to the Vozud's wish for the screen. */
const decisions = async (daemon: Daemon): Promise<string[]> =>
  (await daemon.requests("/api/screen/decide")).map(({ body }) => (body as { choice: string }).choice);

// The layout's name is needed inside the tests too: the row that leads to the settings is a link
// on the phone and a button on the desktop.
for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    const open = async (page: Page) => {
      await page.goto("/#/me/settings/vozud");
      // The summary shows that the settings have been read. Its numbers are the state that the
      // tests start from: five acts ask, one is denied, and there are two exceptions.
      await expect(page.getByText("按清单问 · 5 项问我 · 1 项不许 · 2 条例外")).toBeVisible();
      await page.getByRole(layout === "phone" ? "link" : "button", { name: "办事方式" }).click();
      await dimension(page, "动作").click();
    };

    test("what the owner chooses holds, and what the daemon refuses goes back", async ({ page, daemon }) => {
      await open(page);
      // Only the first choice fails. The panel has to show the daemon's own words and put the mark
      // back to 问我, where it was before the press.
      await daemon.overrule({
        path: "/api/agency/item",
        status: 500,
        body: { error: "磁盘满了" },
        times: 1,
      });
      await item(page, "花钱").getByRole("button", { name: "直接办" }).click();
      await expect(page.locator(".toast-error")).toHaveText("磁盘满了");
      await expect(chosen(page, "花钱")).toHaveText("问我");
      // The real settings are read and changed in one place, so that a later read agrees with the
      // answer to the choice. Otherwise a read could bring 问我 back and hide what is tested.
      const settings = await (await page.request.get("/api/agency")).json();
      for (const one of settings.checklist) if (one.id === "spend") one.value = "deny";
      await daemon.overrule({ method: "GET", path: "/api/agency", body: settings });
      // The owner presses 直接办, which is auto, and the daemon answers deny. The panel has to show
      // the answer, not the press.
      await daemon.overrule({ path: "/api/agency/item", body: { value: "deny" }, times: 1 });
      await item(page, "花钱").getByRole("button", { name: "直接办" }).click();
      await expect(chosen(page, "花钱"), "the daemon has the last word").toHaveText("不许");
      await daemon.clear();

      // The other device lets the Vozud do everything.
      await page.request.post("/api/agency", { data: { mode: "full" } });
      await item(page, "花钱").getByRole("button", { name: "问我" }).click();
      // The press was for a single act, yet the mode set elsewhere has to show up with it.
      await expect(chosen(page, "办事方式")).toHaveText("全权");

      await item(page, "办事方式").getByRole("button", { name: "都先问我" }).click();
      // When everything is asked first, the list of acts has no say, so it can be neither pressed
      // nor reached with the keyboard.
      await expect(page.locator("[data-dim=act]")).toHaveAttribute("inert", "");
      await page.reload();
      // A reload folds the list on the desktop. The phone has it on a page of its own and comes
      // back to it.
      if (layout === "desktop") await page.getByRole("button", { name: "办事方式" }).click();
      await expect(chosen(page, "办事方式")).toHaveText("都先问我");
    });

    test("the last choice holds, also when the page closes while an earlier one is slow", async ({
      page,
      daemon,
    }) => {
      await open(page);
      // The request is passed on to the daemon, but the page never gets the answer, as the route
      // isn't fulfilled. To the panel the first choice therefore stays under way. With times: 1
      // the second one goes through as usual.
      await page.route("**/api/agency", (route) => page.request.fetch(route.request()), { times: 1 });
      await item(page, "办事方式").getByRole("button", { name: "全权" }).click();
      // The first choice must have reached the daemon before the second is made, or it could
      // arrive later and rightly be the last.
      await expect
        .poll(() => daemon.requests("/api/agency"))
        .toContainEqual(expect.objectContaining({ method: "POST" }));
      await item(page, "办事方式").getByRole("button", { name: "都先问我" }).click();
      // The reload comes at once, while the first choice still has no answer. A panel that kept
      // the second one waiting for that answer would lose it here.
      await page.reload();
      if (layout === "desktop") await page.getByRole("button", { name: "办事方式" }).click();
      await expect(chosen(page, "办事方式")).toHaveText("都先问我");
    });

    test("quick choices end in the last one, and settings that couldn't be read are asked for again", async ({
      page,
      daemon,
    }) => {
      await open(page);
      // Holding the answer to the first choice makes the next two meet one that is still open.
      await daemon.overrule({ path: "/api/agency/item", held: true, times: 1 });
      await item(page, "花钱").getByRole("button", { name: "直接办" }).click();
      await item(page, "花钱").getByRole("button", { name: "不许" }).click();
      await item(page, "预约和改期").getByRole("button", { name: "问我" }).click();
      // The daemon hasn't answered yet, so this is the panel showing the newest choice by itself.
      await expect(chosen(page, "花钱")).toHaveText("不许");
      await daemon.release();
      const sent = async () => (await daemon.requests("/api/agency/item")).map(({ body }) => body);
      // The order differs from that of the presses: auto and deny were pressed for spend, then ask
      // for book. The second choice for spend waits for the first, while book doesn't wait for
      // another act.
      await expect.poll(sent).toEqual([
        { id: "spend", decide: "auto" },
        { id: "book", decide: "ask" },
        { id: "spend", decide: "deny" },
      ]);
      await expect(chosen(page, "花钱")).toHaveText("不许");

      await daemon.overrule({ path: "/api/agency", status: 500, body: { error: "读不到" } });
      await page.reload();
      if (layout === "desktop") await page.getByRole("button", { name: "办事方式" }).click();
      await expect(page.locator("[id^=ab-panel]")).toContainText("读不到");
      // The failure has no times, so it would meet the retry as well if it weren't cleared first.
      await daemon.clear();
      await page.getByRole("button", { name: "重试" }).click();
      await dimension(page, "动作").click();
      await expect(chosen(page, "花钱")).toHaveText("不许");
      await expect(chosen(page, "预约和改期")).toHaveText("问我");
    });

    test("an exception is written, seen where it belongs, and taken away", async ({ page }) => {
      await open(page);
      await page.getByRole("button", { name: "加例外" }).click();
      const text = page.getByLabel("例外", { exact: true });
      await expect(text).toBeFocused();
      await text.fill("给老客户报价直接发");
      // Another change leaves alone what is being written.
      await item(page, "花钱").getByRole("button", { name: "不许" }).click();
      await expect(chosen(page, "花钱")).toHaveText("不许");
      await text.press("Enter");
      // The exception was written while the acts were open, but it has to turn up in the part for
      // objects.
      const rule = page.locator("[data-dim=object] p", { hasText: "给老客户报价直接发" });
      await expect(rule).toBeVisible();
      await expect(rule).toContainText("设置页加的");
      await rule.getByRole("button", { name: "去掉" }).click();
      await expect(rule).toHaveCount(0);
    });

    test("what was chosen for an exception stays out of the next one", async ({ page, daemon }) => {
      await open(page);
      await page.getByRole("button", { name: "加例外" }).click();
      await page.getByLabel("例外", { exact: true }).fill("给老客户报价直接发");
      await page.getByLabel("怎么办").selectOption("不许");
      // The exception is sent, and the read that follows fails. The form is then drawn anew after
      // 重试, and it has to start from auto, not from the 不许 of the last one.
      await daemon.overrule({ method: "GET", path: "/api/agency", status: 500, times: 1 });
      await page.getByRole("button", { name: "加", exact: true }).click();
      await page.getByRole("button", { name: "重试" }).click();
      await page.getByRole("button", { name: "加例外" }).click();
      await expect(page.getByLabel("怎么办")).toHaveValue("auto");
    });

    test("an exception that was begun comes back with what was chosen for it", async ({ page }) => {
      await open(page);
      await page.getByRole("button", { name: "加例外" }).click();
      await page.getByLabel("例外", { exact: true }).pressSequentially("给妈妈发药单");
      await page.getByLabel("怎么办").selectOption("不许");
      await page.goto("/#/changelog");
      // Only the part behind the # changes, so the document isn't loaded again. Waiting until the
      // form is gone makes sure that the checks below don't meet the old one.
      await expect(page.getByLabel("怎么办")).toHaveCount(0);
      // The list is still unfolded.
      await page.goto("/#/me/settings/vozud");
      if (layout === "phone") await page.getByRole("link", { name: "办事方式" }).click();
      await expect(item(page, "花钱")).toBeVisible();
      await expect(page.getByLabel("例外", { exact: true })).toHaveValue("给妈妈发药单");
      // selectOption was given the label 不许; the value behind it is deny.
      await expect(page.getByLabel("怎么办")).toHaveValue("deny");
    });

    test("the Vozud asks for the screen once, and can be stopped on any page", async ({ page, daemon }) => {
      await page.goto("/#/wiki");
      await daemon.play("screen.ask", { title: "给妈妈约体检", what: "打开挂号页" });
      const bar = page.locator("#ab-screen");
      await expect(bar).toContainText("给妈妈约体检想操作这台电脑：打开挂号页");
      // The question stands for one minute. The pattern takes 1:00 and 0:59 to 0:50, which leaves
      // a slow run ten seconds.
      await expect(bar.locator("time")).toHaveText(/^(1:00|0:5\d)$/);
      await bar.getByRole("button", { name: "允许" }).click();
      await expect(bar).toContainText("给妈妈约体检 正在操作 ·");
      // One read that fails doesn't take the stop away, not even for a moment.
      const stop = bar.getByRole("button", { name: "停" });
      // The class is put on this very element. If the bar were built anew after the failed read,
      // the new button would lack it, even if it looked the same.
      await stop.evaluate((button) => button.classList.add("same"));
      const read = (status: number) =>
        page.waitForResponse((one) => one.url().endsWith("/api/screen/state") && one.status() === status);
      // The wait is set up before the failure is, so the answer with 500 can't slip by. The panel
      // asks by itself, and the next good read shows that it went on.
      const fails = read(500);
      await daemon.overrule({ path: "/api/screen/state", status: 500, times: 1 });
      await fails;
      await read(200);
      await expect(stop).toHaveClass(/same/);
      await stop.click();
      await expect(bar).toHaveText("");
      // The panel itself reports shown before the owner has pressed anything.
      expect(await decisions(daemon)).toEqual(["shown", "allow", "stop"]);
    });

    test("who permits the screen and thinks better of it at once has permitted nothing", async ({
      page,
      daemon,
    }) => {
      await page.goto("/#/wiki");
      await daemon.play("screen.ask", { title: "给妈妈约体检", what: "打开挂号页" });
      const bar = page.locator("#ab-screen");
      await expect.poll(() => decisions(daemon)).toEqual(["shown"]);
      // The panel reads the question again before it permits anything, and that takes a while.
      const asks = await (await page.request.get("/api/screen/state")).json();
      // The held answer still holds the open question. The read behind 允许 hangs on it, which
      // leaves time to press 稍后.
      await daemon.overrule({ path: "/api/screen/state", body: asks, held: true });
      await bar.getByRole("button", { name: "允许" }).click();
      await bar.getByRole("button", { name: "稍后" }).click();
      await expect.poll(() => decisions(daemon)).toEqual(["shown", "later"]);
      await daemon.clear();
      await expect(bar).toHaveText("");
      // What was read late has been answered by the time of the next look.
      await page.waitForRequest("**/api/screen/state");
      // Had the late read still led to a permission, allow would stand third in the list.
      expect(await decisions(daemon)).toEqual(["shown", "later"]);
    });

    test("no text turns the question for the screen around, or pushes its answers away", async ({
      page,
      daemon,
    }) => {
      await page.goto("/#/wiki");
      // The part that repeats has six characters, so 2400 of them follow the amount.
      const what = `转账 ¥5000${"，一步一步来".repeat(400)}`;
      // The character at the title's end turns the direction of the text behind it. The check
      // below joins the title directly to the panel's own words, so it has to be gone from there.
      await daemon.play("screen.ask", { title: "约体检\u202e", what });
      const bar = page.locator("#ab-screen");
      await expect(bar).toContainText("约体检想操作这台电脑：转账 ¥5000");
      await expect(bar.getByRole("button", { name: "终止" })).toBeInViewport();
    });

    test("the stop comes between nobody and what they press or type", async ({ page, daemon }) => {
      // The clock has to be installed before the page loads, so that the page's timers run on it
      // from the start.
      await page.clock.install();
      await page.goto("/#/apps");
      const field = page.getByRole("searchbox");
      await field.pressSequentially("徒");
      const before = (await field.boundingBox())!;
      const bar = page.locator("#ab-screen");
      const allow = bar.getByRole("button", { name: "允许" });
      // The clock can only be paused at a time still to come, and it runs on while the page is
      // asked for it; the second is the margin.
      await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);
      await daemon.play("screen.ask", { title: "给妈妈约体检", what: "打开挂号页" });
      // Each look lets 200 ms pass on the page. In steps this small the button is found soon after
      // it appears, before a press on it would count.
      const comes = async () => {
        await page.clock.runFor(200);
        return allow.count();
      };
      await expect.poll(comes, { intervals: [50] }).toBe(1);
      await pressAt(page, allow);
      await page.keyboard.insertText("步");
      // The early press has neither permitted anything nor taken the focus, so the second
      // character lands behind the first.
      await expect(field, "the cursor stays").toHaveValue("徒步");
      const { height } = (await bar.boundingBox())!;
      // The field may move down by the height of the bar and no more.
      expect((await field.boundingBox())!.y - before.y).toBeLessThanOrEqual(height);
      await page.clock.runFor(1300);
      // By now they know what they press.
      await pressAt(page, allow);
      await expect.poll(() => decisions(daemon)).toEqual(["shown", "allow"]);
    });

    test("no press permits what it wasn't meant for", async ({ page, daemon }) => {
      await page.clock.install();
      await page.goto("/#/wiki");
      const ask = (device: string, title: string) =>
        daemon.play("screen.ask", { device, title, what: "看一眼" });
      const cards = page.locator("#ab-screen .ab-ask");
      const allow = (n: number) => cards.nth(n).getByRole("button", { name: "允许" });
      await ask("phone", "第一件");
      await expect(cards).toHaveCount(1);
      const place = await allow(0).boundingBox();
      await ask("computer", "第二件");
      await expect(cards).toHaveCount(2);
      await expect(cards.nth(1), "it waits below").toContainText("第二件");
      // The second question mustn't move the button of the first, which the owner may be about to
      // press.
      expect(await allow(0).boundingBox()).toEqual(place);
      // The first one is over, and the second takes its place under the pointer.
      await page.mouse.move(place!.x + 5, place!.y + 5);
      await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);
      const { id } = (await (await page.request.get("/api/screen/state")).json()).phone;
      // The question is ended past the panel, so no press there explains why the card goes.
      await page.request.post("/api/screen/decide", { data: { id, choice: "terminate" } });
      const left = async () => {
        await page.clock.runFor(200);
        return cards.count();
      };
      await expect.poll(left, { intervals: [50] }).toBe(1);
      // Bare down and up press where the pointer already rests. A click on a locator would look
      // for its button first.
      await page.mouse.down();
      await page.mouse.up();
      await expect(cards).toContainText("第二件");
      await daemon.wait(60_000);
      await expect.poll(left).toBe(0);
      // This is read after the second question has run out as well, so a permission sent late
      // would be in the list.
      expect(await decisions(daemon)).not.toContain("allow");
    });
  });
}

test("whoever looks at the panel again can stop the Vozud at once", async ({ page, daemon }) => {
  const path = "/api/screen/state";
  await page.clock.install();
  await page.goto("/#/wiki");
  // The page has to be up and asking before it is hidden, or its first read could pass for the one
  // that looking again brings.
  await expect.poll(() => daemon.requests(path)).not.toHaveLength(0);
  // The property is laid over the browser's own on the document. It has to be configurable, as the
  // second call defines it again, and the event must be sent by hand.
  const hide = (hidden: boolean) =>
    page.evaluate((value) => {
      Object.defineProperty(document, "hidden", { value, configurable: true });
      document.dispatchEvent(new Event("visibilitychange"));
    }, hidden);
  await hide(true);
  // From now on no time passes on the page.
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);
  const computer = { id: "s1", state: "operating", title: "给妈妈约体检" };
  await daemon.overrule({ path, body: { computer } });
  // With the clock standing still no timer can start a read, so the stop can only come from the
  // page being visible again.
  await hide(false);
  await expect(page.locator("#ab-screen").getByRole("button", { name: "停" })).toBeVisible();
});

for (const [layout, options] of Object.entries({ desktop, phone }))
  test.describe(`an older daemon, ${layout}`, () => {
    test.use(options);

    test("has two ways, and they go when a newer one answers", async ({ page, daemon }) => {
      // Only reading is replaced, by an answer without a checklist. The choice below still reaches
      // the daemon.
      await daemon.overrule({ path: "/api/agency", method: "GET", body: { mode: "ask", default: "ask" } });
      await page.goto("/#/me/agency");
      if (layout === "phone") await expect(page, "it leads to the row").toHaveURL(/#\/me\/settings$/);
      await page.goto("/#/me/settings/vozud");
      const ways = page.getByRole("group", { name: "办事方式" });
      await expect(ways.locator("[aria-pressed=true]")).toHaveText("重要的事问我");
      await ways.getByRole("button", { name: "分身全权" }).click();
      await expect(ways.locator("[aria-pressed=true]")).toHaveText("分身全权");
      await daemon.clear();
      // Leaving and coming back makes the panel ask for the settings again, now that the newer
      // answer is there.
      await page.goto("/#/changelog");
      await page.goto("/#/me/settings/vozud");
      // The match is exact because 分身全权, the older way, contains 全权 too.
      await expect(page.getByText("全权", { exact: true })).toBeVisible();
      await expect(ways).toHaveCount(0);
      await page.getByRole(layout === "phone" ? "link" : "button", { name: "办事方式" }).click();
      await expect(chosen(page, "办事方式")).toHaveText("全权");
    });
  });
