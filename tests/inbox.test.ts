// Notices lead to the very thing that they speak of, and back to where the owner was; what the Vozud did can be read and
// taken along.

import { readFile } from "node:fs/promises";
import type { Page } from "@playwright/test";
import { insideAndroidApp } from "./host-shells";
import { asTimePasses, expect, laterAnswer, phone, test } from "./panel";

/**
 * Finds a notice by any part of its text. The locator is looked up anew at each use, so it still
 * works after the list has been left and drawn again.
 */
const notice = (page: Page, text: string) => page.locator(".notice", { hasText: text });

// Declares the same tests twice, once with the default device and once with the phone's settings.
// The describe block keeps each test.use to its own round.
for (const [layout, device] of Object.entries({ desktop: {}, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(device);

    test("each notice leads to its place, or says that it is gone", async ({ page }) => {
      // Each pair holds a part of the notice's text and what must be readable where it leads. The
      // message that was taken back needs a pattern, because white space may stand between its two
      // sentences.
      const places: [string, string | RegExp][] = [
        ["这次没跑完", "完整输出"],
        ["在「家庭相册墙」下留言", "能不能按地点分一下？"],
        ["两小时没有连上", "开机联网后会自己补上"],
        ["新写了 14 篇 Wiki", "喜欢看展"],
        ["林晚接受了你的委托", "周六的路线"],
        ["撤回了你要看的那条消息", /这条消息已不在当前记录中。\s*查看通知原文 ›/],
        ["新版本装好了", "重开一次面板就是新的。"],
      ];
      // Installed before the first load, so that the timers which the page sets already belong to
      // the controlled clock.
      await page.clock.install();
      await page.goto("/#/proposals");
      for (const [title, there] of places) {
        await notice(page, title).click();
        // Its row in the list may say the same.
        await expect(page.locator(".notices")).toHaveCount(0);
        await asTimePasses(page, () => page.locator("#view").textContent()).toMatch(there);
        // Going back brings the list for the next round, and shows that opening the notice has
        // also marked it as read.
        await page.goBack();
        await expect(notice(page, title)).not.toHaveClass(/unread/);
      }
    });
  });
}

test.describe("on the phone", () => {
  test.use(phone);

  test("a friend's app stays as it is when the owner's computer comes back", async ({ page, daemon }) => {
    await page.goto("/#/friendapp/linwan0000000000000000/agenda");
    const app = page.frameLocator(".friendapp-frame").locator("body");
    await expect(app).toContainText("旧海报展");
    // Holds on to this one body element. A locator would find the body of a reloaded frame just as
    // well and so would never notice the reload.
    const opened = await app.elementHandle();
    const banner = page.locator("#tunnel-offline-banner");
    await daemon.offline(true);
    // The browser claims to be online while the daemon is still offline. The banner has to appear
    // all the same.
    await page.evaluate(() => dispatchEvent(new Event("online")));
    await expect(banner).toBeVisible();
    await daemon.offline(false);
    await expect(banner).toHaveCount(0);
    await laterAnswer(page);
    // Asked only after the banner has gone and a later answer has been waited for, since a reload
    // caused by the return could come after the banner's disappearance. An element that was
    // replaced is no longer connected.
    expect(await opened!.evaluate((body) => body.isConnected)).toBe(true);
  });

  test("the app that a friend shares opens in its frame", async ({ page }) => {
    await page.goto("/#/proposals");
    await notice(page, "共享给你").click();
    await expect(page.frameLocator(".notice-app iframe").getByRole("heading")).toBeVisible();
  });
});

test.describe("with hundreds of notices", () => {
  test.use({ daemonOptions: ["--many"] });

  test("coming back leads to where the list was", async ({ page }) => {
    await page.goto("/#/proposals");
    const far = notice(page, "第 400 次每周整理");
    await far.scrollIntoViewIfNeeded();
    // The position is relative to the viewport, so it stands for the scroll position too. It has
    // to be taken before the click. If the notice was at 400 and comes back at 402 the test
    // passes; at 403 it fails.
    const before = (await far.boundingBox())!.y;
    await far.click();
    await page.getByRole("link", { name: "← 消息中心" }).click();
    await expect.poll(async () => Math.abs((await far.boundingBox())!.y - before)).toBeLessThan(3);
  });
});

test("what is read on one device is read on the others", async ({ page, context, daemon }) => {
  await page.clock.install();
  await page.goto("/#/proposals");
  await expect(notice(page, "两小时没有连上")).toHaveClass(/unread/);
  const other = await context.newPage();
  await other.goto("/#/notifications/n3");
  // Waits until the daemon has heard of the reading, so that the first page can learn of it with
  // its next refresh. Exactly one request also shows that the list alone marks nothing as read.
  await expect.poll(async () => (await daemon.requests("/api/notices/read")).length).toBe(1);
  await expect
    .poll(async () => {
      // Each round of the poll moves the clock on by 31 seconds at once, so a refresh that hangs
      // on a timer comes without real waiting.
      await page.clock.runFor(31_000);
      return notice(page, "两小时没有连上").getAttribute("class");
    })
    .not.toContain("unread");
  await expect(page.locator("#pending-badge")).toHaveText("2");
  await page.getByRole("button", { name: "全部已读" }).click();
  await expect(page.locator("#pending-badge")).toBeHidden();
});

test("a message that couldn't be sent is sent again or given up", async ({ page, daemon }) => {
  const letters = page.locator(".stuck-mail");
  await page.goto("/#/proposals");
  await expect(letters).toContainText("⚠ 有 2 条消息发不出去（已停止重试，不会再打扰邮局）");
  // The double click checks that a second press sends nothing: of two stuck messages one remains,
  // and the second request taken from the list below is undefined.
  await letters.getByRole("button", { name: "重发" }).dblclick();
  await expect(letters).toContainText("有 1 条消息发不出去");
  const [again, twice] = await daemon.requests("/api/a2a/outbox/dead/*");
  expect(twice).toBeUndefined();
  // The id is "letter 1/林". Its slash has to travel as %2F, or it would split the path into one
  // more segment.
  expect(again!.path).toBe("/api/a2a/outbox/dead/letter%201%2F%E6%9E%97/retry");
  // The handler has to be there before the click, because the native dialog blocks the page until
  // it is answered. The first answer is no, so the message and its button are still there for the
  // second try, which is accepted.
  page.once("dialog", (asked) => {
    expect(asked.message()).toMatch(/^发给 房东老许\n确定放弃/);
    return asked.dismiss();
  });
  await letters.getByRole("button", { name: "删除" }).click();
  page.once("dialog", (asked) => asked.accept());
  await letters.getByRole("button", { name: "删除" }).click();
  await expect(letters).toHaveCount(0);
});

test("what became of a message is looked up when the answer gets lost", async ({ page, daemon }) => {
  const letters = page.locator(".stuck-mail");
  await page.goto("/#/proposals");
  // The resend takes effect although its answer is cut off. The panel therefore has to report
  // success and count one message instead of two, not show an error.
  await daemon.overrule({ path: "/api/a2a/outbox/dead/*", cut: true, after: true });
  await letters.getByRole("button", { name: "重发" }).click();
  await expect(page.getByText("已放回待发队列")).toBeVisible();
  await expect(letters).toContainText("有 1 条消息发不出去");
});

test("one that was dealt with elsewhere loses its buttons with the refusal", async ({ page, errors }) => {
  await page.goto("/#/proposals");
  const again = page.getByRole("button", { name: "重发" });
  // The list has to be on the screen before the message is deleted elsewhere. Otherwise the panel
  // would load without it, and there would be no outdated button to press.
  await expect(again).toBeVisible();
  // The panel that is signed in on another device.
  await page.request.post(`/api/a2a/outbox/dead/${encodeURIComponent("letter 1/林")}/delete`);
  await again.click();
  await expect(page.getByText("这条消息已经不在了")).toBeVisible();
  await expect(again).toHaveCount(0);
  // The refusal leaves exactly one error, the 404. splice(0) also empties the array, so the
  // expected error doesn't stay in it.
  expect(errors.splice(0)).toEqual([expect.stringContaining("404")]);
});

test("notices don't wait for the outbox, which says that it couldn't be read", async ({ page, daemon }) => {
  // The answer of the outbox is held back until release(), so the notice below can only be seen if
  // the list doesn't wait for it. clear() then lifts the rule, and the retry gets the real outbox.
  await daemon.overrule({ path: "/api/a2a/outbox", held: true, status: 500, body: { error: "邮局没开门" } });
  await page.goto("/#/proposals");
  await expect(notice(page, "两小时没有连上")).toBeVisible();
  await daemon.release();
  await expect(page.getByText("邮局没开门")).toBeVisible();
  await daemon.clear();
  await page.getByRole("button", { name: "重试" }).click();
  await expect(page.locator(".stuck-mail")).toContainText("有 2 条消息发不出去");
});

test("a notice that can't be read has another try and the way back", async ({ page, daemon }) => {
  // The rule holds for one request only, so the retry succeeds without clearing it.
  await daemon.overrule({ path: "/api/notices/n3", status: 500, times: 1 });
  await page.goto("/#/notifications/n3");
  await expect(page.getByRole("heading", { name: "无法打开提醒" })).toBeVisible();
  await expect(page.getByRole("link", { name: "← 消息中心" })).toBeVisible();
  await page.getByRole("button", { name: "重试" }).click();
  await expect(page.getByRole("heading", { name: /两小时没有连上/ })).toBeVisible();
});

test("a comment that its owner deletes from its notice is gone from the whole page", async ({ page }) => {
  await page.goto("/#/comments/album/c2");
  const words = page.getByText("能不能按地点分一下？");
  // One occurrence beforehand gives the zero at the end its meaning: the words were there, and
  // nowhere else.
  await expect(words).toHaveCount(1);
  await page.getByRole("button", { name: "删除" }).click();
  // The button in the dialog has the same name as the one that opened it, so the search is limited
  // to the dialog.
  await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  await expect(page.getByText("这条留言已被删除")).toBeVisible();
  await expect(words).toHaveCount(0);
});

test("the exported log is whole, in the zone of the device, and runs nothing", async ({ page, daemon }) => {
  const at = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  const many = Array.from({ length: 500 }, (_, i) => ({
    ts: at(i),
    kind: "research",
    summary: `第 ${i} 件`,
  }));
  const last = {
    ts: "2026-03-05T08:00:00+08:00",
    kind: "group_send",
    group: "=HYPERLINK(1)",
    summary: '他说"好",\n走',
  };
  await daemon.overrule({ path: "/api/a2a/activity", body: { entries: [last] } });
  // The later rule answers first. Its three uses go to the opening of the page, the change of the
  // start and the first part of the export. The fourth request, with offset 500, falls through to
  // the rule above and gets the last entry.
  await daemon.overrule({ path: "/api/a2a/activity", body: { entries: many }, times: 3 });
  await page.goto("/#/activity");
  await page.getByLabel("起").fill("2026-03-05T00:00");
  // The wait starts before the click and is awaited after it, so a quick download can't be missed.
  const saved = page.waitForEvent("download");
  await page.getByRole("button", { name: "导出" }).click();
  const download = await saved;
  const text = await readFile((await download.path())!, "utf8");
  const lines = text.split("\r\n");
  expect(download.suggestedFilename()).toMatch(/^活动日志_2026-03-050000-.*2359\.csv$/);
  expect(lines[0]).toBe("\ufeffid,时间,类别,群名,摘要,result");
  // One header, 500 entries, the last entry and the empty string after the final line break make
  // 503. The bare \n inside the last summary doesn't split it, because rows end with \r\n.
  expect(lines).toHaveLength(503);
  // The group begins with "=", which a spreadsheet would run as a formula, so an apostrophe goes
  // in front. Quotes are doubled, and the field with a comma and a line break is quoted. The empty
  // first and last fields are id and result.
  expect(lines.at(-2)).toBe(`,2026-03-05T08:00:00+08:00,group_send,'=HYPERLINK(1),"他说""好"",\n走",`);
  const asked = (await daemon.requests("/api/a2a/activity")).map(({ query }) => new URLSearchParams(query));
  expect(asked.at(-1)!.get("since")).toBe("2026-03-05T00:00:00+08:00");
  expect(asked.at(-1)!.get("offset")).toBe("500");
});

test("the log follows the day, except where the owner has chosen one", async ({ page, daemon }) => {
  await page.clock.install({ time: new Date("2027-01-05T23:58:30+08:00") });
  await page.goto("/#/activity");
  const [from, to] = [page.getByLabel("起"), page.getByLabel("止")];
  await expect(to).toHaveValue("2027-01-05T23:59");
  // Reads the bounds of the newest request and keeps only their days. The end shown as 23:59 is
  // asked for as a bound on the following day, hence the 6th for a field that shows the 5th.
  const asked = async () => {
    const query = new URLSearchParams((await daemon.requests("/api/a2a/activity")).at(-1)!.query);
    return ["since", "until"].map((bound) => query.get(bound)!.slice(0, 10));
  };
  await from.fill("2027-01-01T00:00");
  await expect.poll(asked).toEqual(["2027-01-01", "2027-01-06"]);
  // From 23:58:30 on, 125 seconds lead to 00:00:35 of the next day. The end, which nobody has
  // touched, has to move along; the start was filled in by hand and has to stay.
  await page.clock.runFor(125_000);
  await expect.poll(asked).toEqual(["2027-01-01", "2027-01-07"]);
  await expect(to).toHaveValue("2027-01-06T23:59");
  await expect(from).toHaveValue("2027-01-01T00:00");
});

test("a log that can't be read doesn't look like a quiet day", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/a2a/activity", status: 500, body: { error: "日志读不出来" } });
  await page.goto("/#/activity");
  await expect(page.locator("#activity")).toContainText("日志读不出来");
  // Checked after the error has appeared. Before that, the text would be missing simply because
  // nothing had loaded yet.
  await expect(page.getByText("暂无动态")).toHaveCount(0);
});

test("the same day of two years is two days", async ({ page, daemon }) => {
  const [year, summary] = [new Date().getFullYear(), "问了三家的报价"];
  // Two entries of the same month and day, one year apart; grouping by month and day alone would
  // merge them. Only the heading of the earlier year names its year, and the array checks number
  // and order of the headings as well.
  const entries = [year, year - 1].map((year) => ({ ts: `${year}-03-05T12:00:00`, summary }));
  await daemon.overrule({ path: "/api/a2a/activity", body: { entries } });
  await page.goto("/#/activity");
  await expect(page.locator("#activity h2")).toHaveText(["3月5日", `${year - 1}年3月5日`]);
});

test("a log that is longer than the page says so", async ({ page, daemon }) => {
  // Soon after midnight there would be nothing of today.
  const entries = [{ ts: new Date().toISOString(), summary: "问了三家的报价" }];
  await daemon.overrule({ path: "/api/a2a/activity", body: { entries } });
  await page.goto("/#/activity");
  await expect(page.locator(".activity > li")).toHaveCount(1);
  const rest = page.getByText("这里只列最近 100 条，导出的是全部。");
  // The list has its single entry by now, so the hint is missing for good reason and not because
  // the page is still loading.
  await expect(rest).toHaveCount(0);
  // The rule has to go before the start is changed, since that change asks for the log again. From
  // such an early start the daemon's own log has more than the 100 entries that the page lists.
  await daemon.clear();
  await page.getByLabel("起").fill("2020-01-01T00:00");
  await expect(rest).toBeVisible();
});

test("inside the Android app the phone saves the log", async ({ page, daemon }) => {
  // Has to come before goto, because the app's methods are put into the page by a script that runs
  // as it loads.
  const app = await insideAndroidApp(page, {});
  await page.goto("/#/activity");
  await page.getByRole("button", { name: "导出" }).click();
  await expect
    .poll(() => app.calls.find(([name]) => name === "download")?.[1])
    .toMatch(/^\/api\/a2a\/activity\/export\?since=/);
  // The one request is that of the list. The export was handed to the app as an address, and the
  // page didn't collect the entries itself.
  expect(await daemon.requests("/api/a2a/activity")).toHaveLength(1);
});

test.describe("with the service worker", () => {
  test.use({ serviceWorkers: "allow" });

  test("a push message shows, and its click turns an open panel to what it speaks of", async ({
    page,
    context,
    daemon,
  }) => {
    await context.grantPermissions(["notifications"]);
    await page.goto("/#/wiki");
    const devtools = await context.newCDPSession(page);
    let registrationId = "";
    // The listener is set before the domain is enabled, so that no report of a registration is
    // lost. Several may come; the first id whose scope belongs to this daemon is kept.
    devtools.on("ServiceWorker.workerRegistrationUpdated", ({ registrations }) => {
      registrationId ||=
        registrations.find(({ scopeURL }) => scopeURL.startsWith(daemon.url))?.registrationId ?? "";
    });
    await devtools.send("ServiceWorker.enable");
    // The registration itself can't be passed out of the page, so the promise is made to end in
    // undefined. Only the waiting matters.
    await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined));
    await expect.poll(() => registrationId).not.toBe("");
    const push = (data: string) =>
      devtools.send("ServiceWorker.deliverPushMessage", { origin: daemon.url, registrationId, data });
    // Without a screen there is nobody to show them to, and nobody to click. They are kept where the worker looks for them.
    const worker = context.serviceWorkers()[0]!;
    await worker.evaluate(() => {
      const { registration } = globalThis as unknown as { registration: ServiceWorkerRegistration };
      const all: object[] = [];
      const showNotification = async (title: string, options: object) => {
        // Closing removes the notification from the array, as a real one would vanish from the
        // screen. The later counts rely on this.
        const notification = { title, ...options, close: () => all.splice(all.indexOf(notification), 1) };
        all.push(notification);
      };
      Object.assign(registration, { showNotification, getNotifications: async () => all });
    });
    const shown = () =>
      worker.evaluate(async () => {
        const self = globalThis as unknown as { registration: ServiceWorkerRegistration };
        return (await self.registration.getNotifications()).map(({ title, body, data }) => [
          title,
          body,
          data.url,
        ]);
      });
    // A push that isn't JSON becomes the body, under a default title and with the start page as
    // its target. In the JSON one, "/#/chat/…" turns into "/index.html#/chat/…".
    await push("只有几个字");
    await push(JSON.stringify({ title: "林晚", body: "到了", url: "/#/chat/__vozud__" }));
    await expect.poll(shown).toEqual([
      ["澄枢", "只有几个字", "/index.html"],
      ["林晚", "到了", "/index.html#/chat/__vozud__"],
    ]);

    const clickLatest = () =>
      worker.evaluate(async () => {
        const self = globalThis as unknown as { registration: ServiceWorkerRegistration } & EventTarget;
        const notification = (await self.registration.getNotifications()).at(-1);
        let opens: unknown;
        // Keeps the work that the click handler hands over, so that it can be awaited before the
        // function returns. A rejection is ignored here, as the checks look at what became of the
        // panel.
        const waitUntil = (work: unknown) => {
          opens = work;
        };
        self.dispatchEvent(Object.assign(new Event("notificationclick"), { notification, waitUntil }));
        await Promise.resolve(opens).catch(() => {});
      });
    // A panel that is loaded anew loses what is half typed.
    const panel = await page.evaluateHandle(() => document.body);
    await clickLatest();
    await expect(page).toHaveURL(/#\/chat\/__vozud__$/);
    expect(await panel.evaluate((body) => body.isConnected)).toBe(true);
    // Of the two notifications the clicked one has closed itself, and the plain one is left.
    expect(await shown()).toHaveLength(1);

    await push(JSON.stringify({ title: "林晚", body: "人呢", url: "/#/chat/__vozud__" }));
    await expect.poll(shown).toHaveLength(2);
    await clickLatest();
    // This time the panel is already at the target, so its address would prove nothing. Only the
    // surviving body shows that the click didn't load the page again.
    expect(await panel.evaluate((body) => body.isConnected), "about the page that is open").toBe(true);
  });
});
