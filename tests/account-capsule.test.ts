// The capsule that tells of a sync: every stage of a takeover, what happens when it breaks off there, and the restart at its
// end. Also the figures of the progress widget.

import type { Page } from "@playwright/test";
import * as texts from "../web/account/sync-texts";
import type { Daemon } from "./daemon";
import { asTimePasses, expect, phone, test } from "./panel";

const pill = (page: Page) => page.locator("#sync-pill");
const details = (page: Page) => page.locator("#sync-detail");
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
/**
 * Makes the panel ask for the status now, so that a test needn't wait for the next heartbeat.
 */
const beat = (page: Page) => page.evaluate("acctPollStatus()");

/** The Vozud is on the phone, and the owner has signed in here. */
async function takeOver(page: Page, daemon: Daemon, ends = {}): Promise<void> {
  // The Vozud has to be elsewhere before it can be taken over. The ends decide how the takeover
  // finishes, such as incomplete or with a restart.
  await daemon.play("away", ends);
  // These requests share their cookies with the page, so whatever they set holds when the page is
  // opened later.
  await page.request.get("/", { headers: { accept: "text/html" } });
  await page.request.post("/api/account/activate", { data: { via: "login" } });
}

/** What the capsule says at each stage, and its popover. */
const STAGES = [
  ["handshake", "正在同步数据", "正在等上一台设备交出数据…"],
  ["manifest", "正在同步数据", "正在核对数据清单…"],
  ["need", "正在同步数据", "正在比对本机已有的数据…"],
  ["receiving", "正在同步数据 · 50%", "正在从 我的手机 同步数据…"],
  ["assembling", "数据已收到，正在整理", "正在落盘…"],
  ["importing", "数据已收到，正在写入本机", "正在落盘…"],
] as const;

// One test for each stage, so a failure names the stage at which it happened.
for (const [stage, says, step] of STAGES)
  test(`a takeover that breaks off at "${stage}" is told, and tried again`, async ({ page, daemon }) => {
    await takeOver(page, daemon);
    // Held before the page opens; otherwise the sync could move on while the capsule and its
    // popover are being read.
    await daemon.play("transfer.hold", { stage });
    await page.goto("/#/matters");
    await expect(pill(page)).toContainText(says);
    await press(page, "查看详情");
    await expect(details(page)).toContainText(step);

    // The popover is still open from above, so the reason has to appear in it without another
    // click.
    await daemon.play("transfer.break", { error: "对方离线了" });
    await expect(pill(page)).toContainText("同步未完成");
    await expect(details(page)).toContainText("对方离线了");
    // Whoever comes back later finds it, and the other try goes on by itself.
    await page.reload();
    // After the reload the page has no memory of its own, so the failure and its button must come
    // from what the daemon reports.
    await press(page, "重试");
    await expect(pill(page)).toContainText("正在同步数据");
    // After these 40 seconds the main data is there, and the capsule turns to the apps' data,
    // which follows separately.
    await daemon.wait(40_000);
    await expect(page.getByText(/^数据已同步 · 用时/)).toBeVisible();
    await expect(pill(page)).toContainText("应用数据同步中");
  });

test("what hasn't come whole isn't called synced", async ({ page, daemon }) => {
  await takeOver(page, daemon, { incomplete: true });
  await page.goto("/#/matters");
  await expect(pill(page)).toContainText("正在同步数据");
  await daemon.wait(40_000);
  // Waits for the end to show before the count below, which looks just once and would prove
  // nothing earlier.
  await expect(pill(page)).toContainText("最新数据没拉全");
  // It would go by itself.
  expect(await page.getByText(/^数据已同步/).count()).toBe(0);
});

test.describe("on the phone", () => {
  test.use(phone);

  test("the capsule has a row of its own, and moves on with the pages", async ({ page, daemon }) => {
    await takeOver(page, daemon);
    await page.goto("/#/matters");
    // The "+" demands that the row follows the top bar directly, not merely that it is somewhere
    // on the page.
    await expect(page.locator(".m-top + #sync-row")).toContainText("正在同步数据");
    // Only the hash changes, so the document isn't loaded anew and the row has to find its place
    // on the next page by itself.
    await page.goto("/#/wiki");
    await expect(page.locator(".m-top + #sync-row")).toContainText("正在同步数据");
  });
});

test("the apps' data follows in the background, and a failure there can be closed", async ({
  page,
  daemon,
}) => {
  await takeOver(page, daemon);
  // One second past the 40 that the main data takes, so the break below hits the apps' data.
  await daemon.wait(41_000);
  await page.goto("/#/matters");
  await expect(pill(page)).toContainText("应用数据同步中");
  await daemon.play("transfer.break", { error: "磁盘满了" });
  await expect(pill(page)).toContainText("同步未完成");
  await press(page, "关闭");
  await expect(pill(page)).toHaveCount(0);
  // The daemon still reports the failure. That it stays closed after a reload shows that the panel
  // has stored the owner's choice.
  await page.reload();
  // Without a fresh status, the missing capsule could just mean that none had been read yet.
  await beat(page);
  await expect(page.getByRole("heading", { name: "事项" })).toBeVisible();
  await expect(pill(page)).toHaveCount(0);
  // Another one is news.
  await daemon.play("transfer.break", { error: "对方离线了" });
  // The reason differs from the one that was closed, and that is enough to show the capsule again.
  await beat(page);
  await expect(pill(page)).toContainText("同步未完成");
  await press(page, "重试");
  await expect(pill(page)).toContainText("应用数据同步中");
  await daemon.wait(60_000);
  await beat(page);
  await expect(page.getByText(/^应用数据已同步/)).toBeVisible();
  await expect(pill(page)).toHaveCount(0);
});

test("a failure that was closed is news again after a time without one, also after a reload", async ({
  page,
  daemon,
}) => {
  // The same failure is reported both times, so it can't count as news merely because its text
  // differs.
  const failed = { state: "failed", error: "磁盘满了" };
  // Replaces the whole status answer. Without an argument there is no background sync in it,
  // neither running nor failed.
  const standing = (bg_sync?: object) =>
    daemon.overrule({ path: "/api/account/status", body: { role: "active", bg_sync } });
  await standing(failed);
  await page.goto("/#/matters");
  await press(page, "关闭");
  await expect(pill(page)).toHaveCount(0);
  await standing();
  await page.reload();
  await expect(page.getByRole("heading", { name: "事项" })).toBeVisible();
  await beat(page);
  // The panel has to forget the closed failure first. If the failure came back before that, it
  // would still be taken for the old one.
  await expect.poll(() => page.evaluate(() => localStorage.getItem("qz.syncPill.dismissed"))).toBeNull();
  await standing(failed);
  await beat(page);
  await expect(pill(page)).toContainText("同步未完成");
});

test("what a takeover has missed can be fetched", async ({ page, daemon }) => {
  await takeOver(page, daemon, { incomplete: true });
  await daemon.wait(41_000);
  await page.goto("/#/matters");
  await expect(pill(page)).toContainText("最新数据没拉全");
  await press(page, "重新拉取最新数据");
  await expect(pill(page)).toContainText("正在拉取最新数据");
  await daemon.wait(40_000);
  // Both the notice and the progress of fetching contain these words, so one check covers the end
  // of either.
  await expect(pill(page)).not.toContainText("最新数据");
});

test("what is missing lies on the device that the daemon names", async ({ page, daemon }) => {
  // The two names differ on purpose: the last sync came from the phone, but the missing data is on
  // the tablet, and the popover must name the latter.
  const last_sync = { at: "2026-03-07T09:05:00Z", from: { name: "我的手机" } };
  const core_incomplete = { reason: "", peer_name: "客厅平板" };
  await daemon.overrule({
    path: "/api/account/status",
    body: { role: "active", last_sync, core_incomplete },
  });
  await page.goto("/#/matters");
  await press(page, "查看详情");
  await expect(details(page)).toContainText("客厅平板 上还有没拉过来的最新数据。");
  await expect(details(page)).toContainText("让 客厅平板 开着、联网");
});

test("the panel waits for the daemon's restart and begins anew, once", async ({ page, daemon }) => {
  // Installed before the page loads, so that the page's timers run on the clock that the test
  // moves.
  await page.clock.install();
  await takeOver(page, daemon, { restart: true });
  await page.goto("/#/matters");
  await expect(pill(page)).toContainText("正在同步数据");
  daemon.troubled = true;
  const loads: string[] = [];
  // Listens only after the first load, so the one load counted below is the panel beginning anew.
  page.on("load", () => loads.push(page.url()));
  await daemon.wait(40_000);
  await expect(pill(page)).toContainText("正在重启…");
  await asTimePasses(page, async () => loads.length).toBe(1);
  // Another heartbeat after the reload must not bring the capsule back.
  await beat(page);
  await expect(page.getByRole("heading", { name: "事项" })).toBeVisible();
  await expect(pill(page)).toHaveCount(0);
});

test("whoever stays with half-typed words after a restart isn't told of it for good", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await takeOver(page, daemon, { restart: true });
  await page.goto("/#/devices");
  await press(page, "本机设备名");
  const name = page.getByPlaceholder("1–32 字符");
  await name.fill("还没写完");
  daemon.troubled = true;
  let stays = false;
  // The half-typed name makes the browser ask before the page is left. Dismissing the question
  // keeps the page, and the flag shows that the panel did try to reload.
  page.on("dialog", (question) => {
    stays = true;
    return question.dismiss();
  });
  await daemon.wait(40_000);
  await asTimePasses(page, async () => stays).toBe(true);
  // No reload clears the capsule here, so the panel has to take the message away by itself.
  await asTimePasses(page, () => pill(page).getByText("正在重启…").count()).toBe(0);
  await expect(name).toHaveValue("还没写完");
});

test("a lost connection is no restart when nothing was moving", async ({ page, daemon }) => {
  await page.goto("/#/devices");
  // The page is up before the connection is cut, so it is the heartbeat that fails and not the
  // first load.
  await expect(page.locator("#acct-body")).toBeVisible();
  await daemon.overrule({ path: "/api/account/status", cut: true });
  await beat(page);
  await expect(pill(page)).toHaveCount(0);
});

const MB = 1024 * 1024;

// Most values sit on either side of a limit. One byte less than a megabyte rounds to 1024 KB and
// isn't lifted to 1 MB. 59.4 seconds stay seconds, while 59.5 round to 60 and become a minute. A
// tenth of a megabyte is 104,857.6 bytes, so 104,857 per second still reads as KB and 104,858 as
// MB.
test("amounts, times and speeds read as they should", () => {
  const { fmtBytes, took, fmtSpeed, etaText, bgPct, bgLine, summaryLine } = texts;
  // No time left is given below 1 KB per second or when everything has come; 90 MB at 1 MB per
  // second give 90 seconds. Six apps done out of five are shown as 5/5.
  for (const [told, text] of [
    [fmtBytes(1023), "1023 B"],
    [fmtBytes(MB - 1), "1024 KB"],
    [fmtBytes(3.4 * MB), "3.4 MB"],
    [fmtBytes(1024 * MB), "1 GB"],
    [fmtBytes("nonsense"), "0 B"],
    [took(59_400), "59 秒"],
    [took(59_500), "1 分钟"],
    [took(61_000), "1 分 1 秒"],
    [took(3_600_000), "1 小时 0 分"],
    [fmtSpeed(104_857), "102 KB/s"],
    [fmtSpeed(104_858), "0.1 MB/s"],
    [fmtSpeed(2.5 * MB), "2.5 MB/s"],
    [fmtSpeed(0), ""],
    [etaText(0, MB, 1023), ""],
    [etaText(MB, MB, MB), ""],
    [etaText(0, 90 * MB, MB), "剩约 1 分 30 秒"],
    [String(bgPct({ state: "applying", received_bytes: 50, total_bytes: 100 })), "50"],
    [
      bgLine({ state: "receiving", apps_done: 6, apps_total: 5 }, { apps: true }),
      "应用数据同步中 · 5/5 个应用",
    ],
    [summaryLine({}), "共 0 个文件 · 0 B · 实传 0 B（全部）"],
  ] as const)
    expect(told).toBe(text);
});

test("what still comes in the background isn't counted as moved", () => {
  // Both categories have the same amounts, and the total counts both. The summary has to arrive at
  // 10 files and 5 MB, without the pending half.
  const part = { files: 10, bytes: 5 * MB, transferred_files: 10, transferred_bytes: 5 * MB };
  const last = {
    categories: [
      { ...part, path: "wiki", label: "Wiki", pending: false },
      { ...part, path: "apps", label: "", pending: true },
    ],
    total: { files: 20, bytes: 10 * MB },
  };
  expect(texts.summaryLine(last)).toBe("共 10 个文件 · 5 MB · 实传 5 MB（全部）");
  // The label is empty, so the path stands in for it.
  expect(texts.pendingText(last)).toBe("apps数据（5 MB）将在进入后继续同步");
});
