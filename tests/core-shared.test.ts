// Small things that many pages share: amounts of tokens, names of runners, pictures of apps, and the addresses through
// which a notice leads to what it is about.

import {
  collapseB64,
  DAY_MS,
  fmtAgo,
  fmtDayHM,
  fmtMonthDay,
  fmtRowTime,
  fmtTime,
  HOUR_MS,
  MINUTE_MS,
  megaToTok,
  tokToMega,
  trunc,
  uKfmt,
} from "../web/core/words/format";
import { withModules } from "./modules";
import { expect, follow, phone, test } from "./panel";

declare const modules: typeof import("../web/core/page-parts/app-icon") &
  typeof import("../web/core/words/runners") &
  typeof import("../web/core/device/square-picture");

test("how long ago something was is told in whole units, within the limits of each page", () => {
  const now = Date.parse("2026-03-07T09:05:00");
  const told = (ms: number, limits = {}) => fmtAgo(new Date(now - ms), limits, now);
  const ages = [-5000, MINUTE_MS - 1, MINUTE_MS, HOUR_MS - 1, HOUR_MS, DAY_MS - 1, DAY_MS, 400 * DAY_MS];
  expect(ages.map((ms) => told(ms))).toEqual([
    ...["刚刚", "刚刚", "1 分钟前", "59 分钟前"],
    ...["1 小时前", "23 小时前", "1 天前", "400 天前"],
  ]);
  expect(told(119_000, { justMs: 2 * MINUTE_MS })).toBe("刚刚");
  expect(told(2 * DAY_MS - 1, { untilMs: 2 * DAY_MS })).toBe("1 天前");
  expect(told(2 * DAY_MS, { untilMs: 2 * DAY_MS })).toBe("2026-03-05");
  expect(told(HOUR_MS, { untilMs: HOUR_MS, older: () => "昨天" })).toBe("昨天");
});

test("a day that is nearly a year away stands with its year", () => {
  const ago = (days: number) => new Date(Date.now() - days * DAY_MS);
  const written = (date: Date) =>
    [fmtTime, fmtRowTime, fmtDayHM, () => fmtMonthDay(date)].map((write) => write(date.toISOString()));
  for (const days of [340, 0, -340])
    expect(written(ago(days))).toEqual([
      expect.stringMatching(/^\d+-\d\d \d\d:\d\d$/),
      expect.stringMatching(/^\d+-\d\d \d\d:\d\d$/),
      expect.stringMatching(/^\d\d-\d\d \d\d:\d\d$/),
      expect.stringMatching(/^\d+月\d+日$/),
    ]);
  expect(written(new Date(2019, 2, 7, 9, 5))).toEqual([
    ...["2019-3-07 09:05", "2019-3-07", "2019-03-07 09:05", "2019年3月7日"],
  ]);
});

test("a text is never cut in the middle of an emoji", () => {
  expect([trunc("早👋👋", 2), trunc("早👋👋", 3), trunc("早👋👋", 5)]).toEqual(["早…", "早👋…", "早👋👋"]);
});

test("tokens are written in short, and limits in millions", () => {
  const short = [0, 980, 9800, 10_000, 142_060, 1_000_000, 1_500_000, 1_844_000];
  expect(short.map(uKfmt)).toEqual(["0", "980", "9,800", "10K", "142.1K", "1M", "1.5M", "1.84M"]);
  const limits = [0, -5, 1, 4_900, 10_000, 500_000, 1_234_000, 2_000_000];
  expect(limits.map(tokToMega)).toEqual(["", "", "0.000001", "0.0049", "0.01", "0.5", "1.23", "2"]);
  const typed = {
    "": 0,
    0: 0,
    "0.00": 0,
    " 1.5 ": 1_500_000,
    ".5": 500_000,
    "0.0049": 4_900,
    "0.0000001": 1,
  };
  for (const [text, tokens] of Object.entries(typed)) expect(megaToTok(text), text).toBe(tokens);
  const refused = ["20万", "0，5", "0,5", "5e", "1e3", "2M", "两", "-3", "Infinity", ".", "9".repeat(400)];
  for (const text of refused) expect(megaToTok(text), text).toBeUndefined();
});

test("what people and the Vozud have written keeps its lines", async ({ page }) => {
  for (const [address, line] of [
    ["#/matters/m2", "书架先拆，书按层装箱。"],
    ["#/matters/m2", "- 人手和时间都问清了"],
    ["#/tasks/detail/t1", "2. 午饭在松间，要提前一天订"],
    ["#/scenes", "陈屿两条，都在问车票"],
  ] as const) {
    await page.goto(`/${address}`);
    await expect(page.locator("body")).toHaveText(new RegExp(`\\n${line}\\n`), { useInnerText: true });
  }
});

test("a key is handed over whole, also an encrypted one, and what is too long for a key is folded", () => {
  const key = (lines: number) =>
    `-----BEGIN RSA PRIVATE KEY-----\nDEK-Info: AES-128-CBC,02DF\n\n${`${"aB1/".repeat(16)}\n`.repeat(lines)}-----END RSA PRIVATE KEY-----`;
  expect(collapseB64(`钥匙：\n${key(50)}`)).toBe(`钥匙：\n${key(50)}`);
  expect(collapseB64(key(200))).toContain("已折叠");
  for (const piece of ["-----BEGIN ", "-----BEGIN A-----a"]) collapseB64(piece.repeat(200_000));
});

test("a runner has a name, and an unknown one its id", async ({ page }) => {
  await withModules(page, "core/words/runners");
  await page.goto("/");
  const names = () =>
    page.evaluate(() => {
      const ids = ["claude", "zod", "deepseek-harness", "mock", "constructor", "Newer", ""];
      return ids.map(modules.runnerLabel);
    });
  expect(await names()).toEqual(["Claude Code", "ZOD", "ZOD", "演示", "constructor", "Newer", "Agent"]);
  await page.setViewportSize({ width: 390, height: 844 });
  expect((await names())[3]).toBe("Mock");
});

test("an app without a logo always has the same colour", async ({ page }) => {
  await withModules(page, "core/page-parts/app-icon");
  await page.goto("/");
  const icons = await page.evaluate(() =>
    [{ name: "" }, { name: "a" }, { name: "日程管家" }, { name: "a", logo: '/x".png' }].map(
      (app) => modules.appIconHTML(app, "big", "<").text,
    ),
  );
  expect(icons[0]).toContain("#3aa087");
  expect(icons[1]).toMatch(/class="app-tile big".*#5b8db8.*>&lt;</);
  expect(icons[2]).toContain("#8a7bb8");
  expect(icons[3]).toMatch(/big has-logo"[^>]*><img src="\/x&quot;\.png"/);
});

test("a photo becomes a small square that shows all of it", async ({ page }) => {
  await withModules(page, "core/device/square-picture");
  await page.goto("/");
  const seen = await page.evaluate(async () => {
    const photo = new OffscreenCanvas(1000, 500);
    const pen = photo.getContext("2d")!;
    pen.fillRect(0, 0, 1000, 500);
    const picture = new Image();
    picture.src = await modules.appLogoShrink(await photo.convertToBlob());
    await picture.decode();
    const square = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
    square.drawImage(picture, 0, 0);
    const filled = [10, 128, 246].map((y) => square.getImageData(128, y, 1, 1).data[3]);
    const broken = await modules.appLogoShrink(new Blob(["?"])).catch(String);
    return { size: [picture.width, picture.height], filled, broken };
  });
  expect(seen).toEqual({ size: [256, 256], filled: [0, 255, 0], broken: "Error: 读不了这张图" });
});

test("old addresses and notices lead to a page that can show them", async ({ page, daemon }) => {
  // Some of these speak of what isn't there.
  daemon.troubled = true;
  const leadsTo = {
    "#/a2a/chat/linwan0000000000000000?message=m1": "#/chat/linwan0000000000000000?message=m1",
    "#discover": "#/discover",
    "#/?notice=n 1/2": "#/notifications/n%201%2F2",
    "#?notice=n1": "#/notifications/n1",
    "#/activity?notice=n1": "#/notifications/n1",
    "#/activity?notice=": "#/activity?notice=",
    "#/chat/__vozud__?notice=n1": "#/chat/__vozud__?notice=n1",
  };
  for (const [from, to] of Object.entries(leadsTo)) {
    await page.goto("/#/wiki");
    const steps = await page.evaluate(() => history.length);
    await follow(page, from);
    await expect.poll(() => page.evaluate(() => location.hash), { message: from }).toBe(to);
    expect(await page.evaluate(() => history.length), from).toBe(steps + 1);
  }
});

test("what a notice led to is read", async ({ page, daemon }) => {
  await page.goto("/#/chat/__vozud__?notice=n1");
  await expect(page.locator("#pending-badge")).toHaveText("2");
  const { tasks } = await (await page.request.get("/api/cron/tasks")).json();
  const { runs } = await (await page.request.get(`/api/cron/tasks/${tasks[0].id}/runs`)).json();
  const run = `#/cron/${tasks[0].id}?run=${runs[0].run_id}&notice=n2`;
  await page.goto(`/${run}`);
  await expect(page.locator("#pending-badge")).toHaveText("1");
  const told = async () => (await daemon.requests("/api/notices/read")).map(({ body }) => body);
  // The last two leave together, and either may be first.
  await expect.poll(told).toHaveLength(3);
  expect(await told()).toEqual(expect.arrayContaining([{ id: "n1" }, { id: "n2" }, { target: run }]));

  // Its look comes with it, and not later with the message centre.
  await page.reload();
  expect(await page.locator("h1 + time").evaluate((time) => getComputedStyle(time).display)).toBe("block");
});

test("a proxy's page in place of an answer is no answer", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/discover*", text: "<!doctype html><title>Wi-Fi</title>" });
  await page.goto("/#/discover/cap");
  await expect(page.locator("#cap-grid")).toContainText("载入失败: 澄枢没有回答");
});

test("a list that fails a second time says so again", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/discover*", status: 500 });
  await page.goto("/#/discover/cap");
  const failed = page.locator("#cap-grid").getByText("载入失败");
  for (const tag of ["写作", "代码"]) {
    await expect(failed).toBeVisible();
    await page.getByRole("button", { name: tag, exact: true }).click();
  }
  await expect(failed).toBeVisible();
});

for (const [layout, options] of Object.entries({ desktop: {}, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("a linked message is brought into view, or the page says that it is gone", async ({ page }) => {
      await page.clock.install();
      await page.goto("/#/chat/__vozud__?message=__vozud__-1&notice=n1");
      await page.clock.runFor(1000);
      const message = page.locator("#msg-__vozud__-1");
      await expect(message).toBeInViewport();
      await expect(message).toHaveClass(/notification-focus/);

      await page.clock.pauseAt(Date.now() + 5000);
      await page.goto("/#/chat/__vozud__?message=gone&notice=n1");
      await page.clock.runFor(9000);
      const gone = page.getByText("这条消息已不在当前记录中。");
      await expect(gone).toBeHidden();
      // It looks again after each answer, and those take their own time.
      await expect
        .poll(async () => {
          await page.clock.runFor(500);
          return gone.isVisible();
        })
        .toBe(true);
      await page.clock.resume();
      await expect(gone).toBeInViewport();
      await expect(page.getByRole("textbox", { name: "和你的分身说点什么…" })).toBeInViewport({ ratio: 1 });
      await gone.getByRole("link").click();
      await expect(page).toHaveURL(/#\/notifications\/n1$/);
      await expect(gone).toBeHidden();
    });

    test("an earlier conversation can be read, and written to only once it is the current one", async ({
      page,
      daemon,
    }) => {
      const input = page.getByRole("textbox", { name: "和你的分身说点什么…" });
      // Each was the current one when it was last read.
      for (const [conv, name] of Object.entries({
        weekly: "周报怎么写得短一点",
        today: "帮我看看今天的安排",
      })) {
        await page.goto(`/#/s/vozud:${conv}`);
        await expect(page.getByRole("heading", { name })).toBeVisible();
        await expect(input).toBeEnabled();
      }
      await page.goto("/#/chat/__vozud__?conv=weekly");
      await expect(input).toBeDisabled();
      await page.getByRole("link", { name: "返回当前对话继续聊天" }).click();
      await expect(input).toBeEnabled();
      await expect(page.getByText("正在查看通知所在会话")).toBeHidden();
      // Another device goes on in it.
      await page.request.post("/api/chat/sessions/vozud%3Aweekly/switch");
      await page.goto("/#/chat/__vozud__?conv=weekly");
      await expect(input).toHaveAttribute("data-draft-key", "vozud:weekly");
      await expect(input).toBeEnabled();
      // In a tunnel the current one is there as it was.
      await page.goto("/#/me");
      await expect(input).toHaveCount(0);
      await daemon.overrule({ path: "/api/autonomy/chat", cut: true });
      await page.goto("/#/chat/__vozud__?conv=weekly");
      await expect(input).toBeEnabled();
    });
  });
}
