// Joining: the Vozud of another device comes to this one with the six digits that the other device shows.

import type { Page } from "@playwright/test";
import { DEFAULT_PASSWORD } from "../daemon/account/default-password";
import type { Daemon } from "./daemon";
import { asTimePasses, desktop, expect, laterAnswer, phone, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Look, Walk } from "./walk-page";

/**
 * `__walk` lives in the browser page, not in the test process. This declaration adds no code; it
 * lets the type checker accept the callback that `page.evaluate` runs over there.
 */
declare const __walk: Walk;

// Whoever isn't signed in isn't told whose Vozud is here, which browsers report.
test.beforeEach(({ daemon }) => {
  daemon.troubled = true;
});

const STATUS = "/api/account/join/status";
const START = "/api/account/join/start";

const code = (page: Page) => page.getByLabel("6 位配对码");
/**
 * Without `exact` a name would match as a substring and regardless of case.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
/**
 * The mark alone is looked for, because the words after it differ: "‹ 返回面板" for somebody signed
 * in, "‹ 返回" on a new machine.
 */
const back = (page: Page) => page.getByRole("link", { name: "‹" });
/**
 * Gives the bodies of the POST requests in the order the daemon lists them. Comparing the whole
 * list therefore also checks that nothing was sent twice.
 */
const sentTo = async (daemon: Daemon, path: string) =>
  (await daemon.requests(path)).filter(({ method }) => method === "POST").map(({ body }) => body);

test("the sixth digit brings the Vozud here, and a reload doesn't stop it", async ({ page, daemon }) => {
  await page.goto("/join.html");
  await expect(page.getByText("本机已有的分身会被替换（旧数据自动进备份）。")).toBeVisible();
  await expect(code(page)).toBeFocused();
  // Of these eight keystrokes the field keeps 4, 8, 2, 0 and 9; the blank, the letter and the
  // hyphen are dropped. That leaves five digits, so Enter is answered with the alert.
  await page.keyboard.type("48 a2-09");
  await expect(code(page)).toHaveValue("48209");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("alert")).toHaveText("配对码是 6 位数字");
  // This completes 482091, and the join starts without Enter. The Enter that follows mustn't start
  // it a second time, which is why exactly one body is expected.
  await page.keyboard.type("1");
  await expect(page.getByText("正在同步数据…", { exact: true })).toBeVisible();
  await page.keyboard.press("Enter");
  expect(await sentTo(daemon, START)).toEqual([{ code: "482091" }]);

  await button(page, "查看详情").click();
  await daemon.wait(8000);
  await expect(page.locator("#sync")).toContainText("正在从 我的手机 同步数据…");
  // The pattern fixes the total and leaves the amount received open, as that depends on the moment
  // at which the page last looked.
  await expect(page.locator("#sync")).toContainText(/MB \/ 652 MB/);
  await button(page, "收起").click();
  await expect(page.locator("#sync")).toBeHidden();

  // The reloaded page has no typed code to go by. It has to learn from the daemon that a join is
  // running, and show its progress instead of the field.
  await page.reload();
  await expect(page.getByText("正在同步数据…", { exact: true })).toBeVisible();
  await expect(code(page)).toBeHidden();
  // The page must hear of the restart before the daemon goes away, so the status is set first and
  // the restart played after it. Meanwhile the way back is gone.
  await daemon.overrule({ path: STATUS, body: { state: "restarting" } });
  await expect(page.getByText("正在进入…")).toBeVisible();
  await daemon.play("restart", { ms: 2000 });
  await expect(back(page)).toBeHidden();
  await expect(page).toHaveURL(/\/login\.html(#|$)/);
  await expect(page.getByLabel("密码", { exact: true })).toBeVisible();
});

test("a restart that nobody saw is waited for all the same", async ({ page, daemon }) => {
  await page.clock.install();
  // `pauseAt` can only move the clock forward, hence a moment a little ahead of now. From then on
  // the page's timers run only when `runFor` moves them.
  await page.clock.pauseAt(Date.now() + 3000);
  await daemon.overrule({ path: STATUS, body: { state: "restarting" } });
  await page.goto("/join.html");
  await expect(page.getByText("正在进入…")).toBeVisible();
  // An answer that took seconds of this clock would be given up.
  for (let seconds = 0; seconds < 7; seconds++) {
    await page.clock.runFor(1000);
    await laterAnswer(page);
  }
  await expect(page).toHaveURL(/join\.html$/);
  // No restart is ever played here, so the page has to move on by itself. Every attempt grants it
  // one more second of its own clock and then 200 ms of real time to change the address; the exact
  // second is left open.
  await expect(async () => {
    await page.clock.runFor(1000);
    await expect(page).toHaveURL(/login\.html(#|$)/, { timeout: 200 });
  }).toPass();
});

test("a code that is refused can be typed anew at once", async ({ page, daemon }) => {
  await page.goto("/join.html");
  // Three kinds of refusal: with the daemon's own words, without any, and a connection that
  // breaks. For the latter two the page has to supply the sentence itself.
  const refusals = [
    [{ status: 400, body: { error: "码已经用过了" } }, "码已经用过了"],
    [{ status: 400, body: {} }, "配对码不对"],
    [{ cut: true }, "无法连接本机澄枢服务"],
  ] as const;
  for (const [answer, says] of refusals) {
    // `times: 1` uses the answer up within its round, so the next round meets its own refusal and
    // not this one.
    await daemon.overrule({ path: START, times: 1, ...answer });
    await code(page).fill("482091");
    await expect(page.getByRole("alert")).toHaveText(says);
    await expect(code(page)).toHaveValue("");
    await expect(code(page)).toBeFocused();
  }
  // One digit is enough to take the old alert away, and too few to send another code.
  await page.keyboard.type("1");
  await expect(page.getByRole("alert")).toBeHidden();
});

test("a join that ends says how, and begins anew only when the owner wants it", async ({ page, daemon }) => {
  // The second reason contains `<b>` on purpose. It is expected letter for letter, so the page has
  // to show it as text and not build an element from it.
  const ends = [
    [{ state: "expired" }, "配对码已过期，请在另一台设备上重新「添加设备」"],
    [{ state: "failed", error: "另一台设备断开了 <b>" }, "另一台设备断开了 <b>"],
  ] as const;
  await page.goto("/join.html");
  for (const [end, says] of ends) {
    await code(page).fill("482091");
    await expect(button(page, "查看详情")).toBeVisible();
    // Waiting for the details button first makes sure that a join is under way, as otherwise there
    // would be nothing to break.
    await daemon.play("join.break", end);
    await expect(page.getByText(says, { exact: true })).toBeVisible();
    await expect(button(page, "查看详情")).toBeHidden();
    await button(page, "重新输入").click();
    await expect(code(page)).toBeFocused();
    await expect(button(page, "重新输入")).toBeHidden();
  }
  // One cancel for each of the two rounds.
  expect(await sentTo(daemon, "/api/account/join/cancel")).toHaveLength(2);
});

test("older daemons tell less, and ask for a session when they are through", async ({ page, daemon }) => {
  // This body names no sending device, so the details have to do with the sizes: 1048576 bytes are
  // 1 MB and 4194304 bytes are 4 MB.
  await daemon.overrule({
    path: STATUS,
    body: { state: "receiving", received_bytes: 1048576, total_bytes: 4194304 },
  });
  await page.goto("/join.html");
  await button(page, "查看详情").click();
  await expect(page.locator("#sync")).toContainText("1 MB / 4 MB");
  await daemon.overrule({ path: STATUS, status: 500, body: {} });
  // Two failed looks in a row are awaited, so that the page has also had to carry on after the
  // first. The details must still be open then.
  for (let i = 0; i < 2; i++) await page.waitForResponse((answer) => answer.status() === 500);
  await expect(button(page, "收起")).toBeVisible();
  // At this point a 401 doesn't count as a failure: the page takes it as the sign that the join is
  // through.
  await daemon.overrule({ path: STATUS, status: 401, body: {} });
  await expect(page.getByText("正在进入…")).toBeVisible();
});

// Each key completes the title of its test, and each value describes how the answer to the start
// gets lost.
for (const [how, lost] of Object.entries({
  breaks: { cut: true },
  "is a proxy's": { status: 504, text: "<html>" },
}))
  test(`a join whose answer ${how} is followed all the same`, async ({ page, daemon }) => {
    await page.goto("/join.html");
    await daemon.overrule({ path: START, after: true, ...lost, times: 1 });
    await code(page).fill("482091");
    await expect(button(page, "查看详情")).toBeVisible();
    // The code mustn't be sent again because its answer was lost. The page finds the running join
    // without a second request.
    expect(await sentTo(daemon, START)).toHaveLength(1);
  });

test.describe("the way back", () => {
  test("leads to the panel for who is signed in, and calls the join off", async ({ page, daemon }) => {
    // `page.request` shares its cookies with the browser context, so this signs the page in as
    // well.
    await page.request.post("/api/auth/login", { data: { password: DEFAULT_PASSWORD } });
    // The address says that the owner came from the first run, yet for somebody signed in the link
    // still leads to the panel. The same address on a new machine leads back to the first run.
    await page.goto("/join.html?from=onboarding");
    await code(page).fill("482091");
    await expect(button(page, "查看详情")).toBeVisible();
    await expect(back(page)).toHaveText("‹ 返回面板");
    await page.request.post("/api/home-app", { data: { name: "ledger" } });
    await back(page).click();
    await expect(page.locator("#nav-homeapp")).toBeVisible();
    expect(await sentTo(daemon, "/api/account/join/cancel")).toHaveLength(1);
  });

  for (const [layout, use] of Object.entries({ desktop, phone }))
    test.describe(layout, () => {
      test.use(use);

      test("of the browser calls the join off as well, also after a reload", async ({ page }) => {
        await page.goto("/#/devices");
        await page.getByRole("link", { name: "加入已有分身" }).click();
        await code(page).fill("482091");
        await expect(button(page, "查看详情")).toBeVisible();
        // After the reload it is a fresh document that has to call the join off, not the one in
        // which the code was typed.
        await page.reload();
        await expect(button(page, "查看详情")).toBeVisible();
        // Going back takes two steps. The first lands on `index.html`, and by then the daemon must
        // be idle; the second reaches the devices page where the owner began.
        await page.goBack();
        await expect(page).toHaveURL(/:\d+\/index\.html(#.*)?$/);
        expect(await (await page.request.get(STATUS)).json()).toMatchObject({ state: "idle" });
        await page.goBack();
        await expect(page).toHaveURL(/#\/devices$/);
      });

      test("leads to the panel when it is too late, which says that it restarts", async ({
        page,
        daemon,
      }) => {
        await page.goto("/#/devices");
        await page.getByRole("link", { name: "加入已有分身" }).click();
        await code(page).fill("482091");
        await daemon.overrule({ path: STATUS, body: { state: "restarting" } });
        await expect(page.getByText("正在进入…")).toBeVisible();
        await page.goBack();
        await expect(page.locator("#sync-pill")).toContainText("正在重启…");
        // It is waited for once, whatever the daemon goes on saying.
        const anew = page.waitForEvent("load");
        await daemon.play("restart", { ms: 1500 });
        await anew;
        await page.evaluate("acctPollStatus()");
        await page.waitForLoadState("networkidle");
        // `count` looks once and doesn't retry, so the extra poll and its requests have to be over
        // before this line.
        expect(await page.locator("#sync-pill").count()).toBe(0);
      });
    });

  test("calls a join off that couldn't be called off at first", async ({ page, daemon }) => {
    await page.goto("/#/devices");
    await page.getByRole("link", { name: "加入已有分身" }).click();
    await code(page).fill("482091");
    await expect(button(page, "查看详情")).toBeVisible();
    // The first cancel fails and the ones after it reach the daemon. Nothing here triggers
    // another, so the test polls until one sent by the page itself has worked.
    await daemon.overrule({ path: "/api/account/join/cancel", status: 500, times: 1 });
    await page.goBack();
    await expect.poll(async () => (await (await page.request.get(STATUS)).json()).state).toBe("idle");
  });

  test("says nothing of a cancelled join when that came too late", async ({ page, daemon }) => {
    const cancel = "/api/account/join/cancel";
    await page.goto("/join.html");
    await code(page).fill("482091");
    await expect(button(page, "查看详情")).toBeVisible();
    // The answer is held back until `release`, so the test can change the status while the cancel
    // is still open. Were it answered at once, the panel would have its refusal before the daemon
    // appeared idle.
    await daemon.overrule({ path: cancel, held: true, status: 409, body: { error: "已经到了" } });
    await page.goto("/#/matters");
    await expect.poll(() => daemon.requests(cancel)).toHaveLength(1);
    // The join has gone through, and the daemon has restarted with what came.
    await daemon.overrule({ path: STATUS, body: { state: "idle" } });
    // Counted before the release, so that the poll below can only end with a look that came later.
    // Otherwise the absence of the message might be checked too early.
    const looks = (await daemon.requests(STATUS)).length;
    await daemon.release();
    await expect.poll(async () => (await daemon.requests(STATUS)).length).toBeGreaterThan(looks);
    await laterAnswer(page);
    expect(await page.getByText("这次加入已取消").count()).toBe(0);
  });

  test("by another address calls the join off as well, and says so", async ({ page }) => {
    // A locator is looked up anew at each use, so this one serves both addresses.
    const said = page.getByText("离开了加入页面，这次加入已取消");
    for (const address of ["/#/matters", "/login.html"]) {
      await page.goto("/join.html");
      await code(page).fill("482091");
      await expect(button(page, "查看详情")).toBeVisible();
      await page.goto(address);
      await expect(said).toBeVisible();
      await page.request.post("/api/auth/logout");
    }
  });

  test.describe("on a new machine", () => {
    test.use({ daemonOptions: ["--new"] });

    test("leads to where the first run was", async ({ page }) => {
      await page.goto("/join.html?from=onboarding");
      await expect(back(page)).toHaveText("‹ 返回");
      // With no Vozud on the machine there is nothing to replace, so the warning stays away.
      await expect(page.getByText("本机已有的分身会被替换")).toBeHidden();
      await back(page).click();
      await expect(page).toHaveURL(/\/onboarding\.html#s2$/);
    });

    test("a join that ended while nobody looked leads to sign-in", async ({ page, daemon }) => {
      // The clock is installed before the page loads, so that the page's timers are made on it and
      // can be moved later.
      await page.clock.install();
      await page.goto("/join.html");
      await code(page).fill("482091");
      await expect(button(page, "查看详情")).toBeVisible();
      // To the end and past the restart, between two looks.
      await daemon.wait(45_000);
      await daemon.wait(10_000);
      await asTimePasses(page, async () => page.url()).toMatch(/\/login\.html(#|$)/);
    });
  });
});

const LOOKS: Look[] = ["whatSticksOut", "cutTexts", "smallTargets", "barriers"];

for (const [layout, use] of Object.entries({ desktop, phone }))
  test.describe(layout, () => {
    // Reduced motion keeps animations from shifting things while they are being measured.
    test.use({ ...use, contextOptions: { reducedMotion: "reduce" } });

    test("everything fits and can be reached", async ({ page, daemon }) => {
      await prepareWalk(page);
      // The callback is carried into the page as source text and can't reach this file's
      // constants, so the looks are passed as an argument. An empty list means that nothing was
      // found.
      const look = async () => expect(await page.evaluate((looks) => __walk.look(looks), LOOKS)).toEqual([]);
      await page.goto("/join.html");
      await expect(page.getByText("本机已有的分身会被替换")).toBeVisible();
      await look();
      await code(page).fill("482091");
      await button(page, "查看详情").click();
      await daemon.wait(8000);
      await expect(page.locator("#sync")).toContainText("正在从");
      await look();
    });
  });
