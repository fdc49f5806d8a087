// The drawers that show what happened: a log while it is written, a lake's changes as a table, and diffs and revisions
// of the wiki. No page opens them by itself, so the tests call them.

import type { Page } from "@playwright/test";
import { withModules } from "./modules";
import { expect, readIsOver, test } from "./panel";

/**
 * One object carries the exports of these modules together. A module named here but not loaded in
 * beforeEach would satisfy the compiler and fail in the browser.
 */
declare const modules: typeof import("../web/core/inspect/log-drawer") &
  typeof import("../web/core/inspect/lake-drawer") &
  typeof import("../web/core/inspect/diff") &
  typeof import("../web/core/surfaces/drawer") &
  typeof import("../web/core/inspect/wiki-changes");

const body = (page: Page) => page.locator("#drawer-body");

test.beforeEach(async ({ page }) => {
  await withModules(
    page,
    "core/inspect/drawers",
    "core/inspect/log-drawer",
    "core/inspect/lake-drawer",
    "core/inspect/diff",
    "core/surfaces/drawer",
    "core/inspect/wiki-changes",
  );
  await page.goto("/#/matters");
});

const LOG = "/api/logs?channel=collector-calendar";
const lines = (count: number, from = 0) =>
  Array.from({ length: count }, (_, i) => ({
    time: "2026-03-05T09:05:07+08:00",
    level: "info",
    msg: `line ${from + i}`,
  }));

test("a log follows its end, but not away from what the owner reads", async ({ page, daemon }) => {
  await daemon.overrule({ path: LOG, body: lines(100) });
  await page.evaluate(() => modules.openLogDrawer("collector-calendar"));
  await expect(page.getByRole("dialog", { name: "📜 采集日志" })).toContainText("collector-calendar");
  await expect(body(page).getByText("line 99")).toBeInViewport();
  await expect(body(page)).toContainText("09:05:07 INFO  line 0");

  // A full log drops a line for each that comes: their number stays the same.
  await daemon.overrule({ path: LOG, body: lines(100, 5) });
  await expect(body(page).getByText("line 104")).toBeInViewport();

  // Scrolls away from the end, as an owner does who reads further up. From here on the log must
  // stop following.
  await body(page).evaluate((log) => log.scrollTo(0, 400));
  const read = body(page).getByText("line 30");
  const place = (await read.boundingBox())!.y;
  await daemon.overrule({ path: LOG, body: lines(120, 5) });
  await page.getByRole("button", { name: "立即刷新" }).click();
  // Attached and not in view: the new end lies below what the owner is reading.
  await expect(body(page).getByText("line 124")).toBeAttached();
  expect((await read.boundingBox())!.y).toBe(place);
});

test("a log says why it can't be read, recovers, and ends with its drawer", async ({ page, daemon }) => {
  // Has to come before the drawer opens, so that its timers belong to the clock that is run
  // forward at the end.
  await page.clock.install();
  await page.evaluate(() => modules.openLogDrawer("app-agenda", "昨天早上"));
  await expect(page.getByRole("dialog", { name: "📜 应用日志" })).toContainText("昨天早上");
  await expect(body(page)).toContainText("写好 2 页，提交");
  await daemon.overrule({ path: "/api/logs", status: 500, body: { error: "日志坏了" } });
  // Both texts in one piece: the reason is put after the lines that were already read, which stay
  // where they are.
  await expect(body(page)).toContainText("写好 2 页，提交载入失败: 日志坏了");
  await daemon.clear();
  await expect(body(page)).not.toContainText("日志坏了");

  await page.getByRole("button", { name: "停止运行" }).click();
  await expect(page.locator(".toast")).toBeVisible();
  expect(await daemon.requests("/api/stop")).toHaveLength(1);
  await page.getByRole("button", { name: "关闭" }).click();
  // Counted after the drawer is closed. Ten seconds of timers then run, and an equal number shows
  // that the reading has ended with it.
  const asked = (await daemon.requests("/api/logs")).length;
  await page.clock.runFor(10_000);
  expect(await daemon.requests("/api/logs")).toHaveLength(asked);
});

test("a log that never comes holds up nothing, however long it stays open", async ({ page, daemon }) => {
  await page.clock.install();
  await daemon.overrule({ path: "/api/logs", hang: true });
  await page.evaluate(() => modules.openLogDrawer("app-agenda"));
  // Ten minutes of timers against an address that doesn't answer. If reads piled up, they could
  // take the connections that the stop button needs.
  await page.clock.runFor(10 * 60_000);
  await page.getByRole("button", { name: "停止运行" }).click();
  await expect(page.getByText("⏹ 已停止 2 个进行中的运行")).toBeVisible();
});

test("a lake turns its pages, filters and widens its columns", async ({ page, daemon }) => {
  await page.evaluate(() => modules.openLake("calendar"));
  const pager = page.locator("#evt-pager");
  // Visible rows only, so that a row which a filter hides isn't counted.
  const rows = body(page).locator("tbody tr:visible");
  await expect(pager).toContainText("第 1–200 条");
  await expect(pager.getByRole("button", { name: "上一页" })).toBeDisabled();
  await expect(body(page).locator("th")).toHaveText([
    "#seq",
    "变化",
    "记录 id",
    "title",
    "start",
    "people",
    "moved",
    "采集时间",
  ]);

  const filter = (column: string) => body(page).getByRole("textbox", { name: column, exact: true });
  // The spaces around the word have to be ignored for rows to be found.
  await filter("title").fill(" 体检 ");
  await filter("变化").fill("变更");
  await expect(rows.first()).toContainText("true");
  const both = await rows.count();
  // Guards the comparison below: with no rows at all, twice nothing would fit as well.
  expect(both).toBeGreaterThan(5);
  await filter("变化").fill("");
  // Both filters applied together before. With one emptied the other still holds, and it alone
  // finds twice as many rows.
  expect(await rows.count()).toBe(2 * both);

  const header = body(page).locator("th").nth(2);
  const edge = (await header.boundingBox())!;
  // Takes hold 3 pixels inside the right edge of the third column. Moving to 57 pixels beyond the
  // edge is a way of 60, and the width follows while the button is still down.
  await page.mouse.move(edge.x + edge.width - 3, edge.y + 8);
  await page.mouse.down();
  await page.mouse.move(edge.x + edge.width + 57, edge.y + 8);
  expect((await header.boundingBox())!.width).toBe(edge.width + 60);
  // Back to the left edge of the column, which would leave a width of 3 pixels. The column stops
  // at 44, its least width.
  await page.mouse.move(edge.x, edge.y + 8);
  await page.mouse.up();
  expect((await header.boundingBox())!.width).toBe(44);

  const next = pager.getByRole("button", { name: "下一页" });
  // Pressed by key, to show that the focus is still on the button after the pager has changed and
  // that the next Enter turns another page.
  await next.press("Enter");
  await expect(pager).toContainText("第 201–400 条");
  await expect(next).toBeFocused();
  // The word in the title filter was never removed, yet 200 rows show: the filter doesn't go along
  // to the next page.
  await expect(rows).toHaveCount(200);
  await next.press("Enter");
  await expect(pager).toContainText(/第 401–(\d+) 条/);
  await expect(next).toBeDisabled();
  // Two pages of 200 are skipped for the third. The last request counts, as the earlier pages were
  // asked for at the same address.
  expect((await daemon.requests("/api/collectors/calendar/events")).at(-1)!.query).toBe(
    "offset=400&limit=200",
  );

  // An id with a slash in it, and a lake without entries: the pager then counts from 0 to 0.
  await page.evaluate(() => modules.openLake("mail/1"));
  await expect(body(page)).toHaveText("events.jsonl 为空，还没采集到任何变化");
  await expect(pager).toContainText("第 0–0 条");
});

test("an answer that comes late is drawn nowhere else", async ({ page, daemon }) => {
  // Holds back one request for each address. Whatever is asked there afterwards gets the ordinary
  // answer at once.
  const late = { held: true, times: 1 };
  await daemon.overrule({
    path: "/api/collectors/slow/events",
    ...late,
    status: 500,
    body: { error: "晚了" },
  });
  await daemon.overrule({ path: "/api/wiki/filediff", ...late, body: { diff: "+晚了" } });
  const lakeIsOver = readIsOver(page, "/api/collectors/slow/events");
  // Opened in one go, so the second lake takes over the drawer while the first is still being
  // read.
  await page.evaluate(() => {
    modules.openLake("slow");
    modules.openLake("calendar");
  });
  await expect(body(page)).toContainText("方案评审");
  await daemon.release();
  await lakeIsOver;
  // The same check as before the release, now that the late failure has arrived and could have
  // been drawn over the calendar.
  await expect(body(page)).toContainText("方案评审");

  await page.evaluate(() => modules.openWikiHistoryDrawer("external/work/口径.md"));
  // The drawer's own first diff is the one held back; this press asks for a second, which
  // overtakes it.
  await page.getByRole("button", { name: "新建" }).click();
  await expect(page.locator("#hist-diff")).toContainText("销售额含退货。");
  const diffIsOver = readIsOver(page, "/api/wiki/filediff");
  await daemon.release();
  await diffIsOver;
  await expect(page.locator("#hist-diff")).not.toContainText("晚了");
});

test("a file's history shows each revision, and the log of the run that wrote it", async ({
  page,
  daemon,
}) => {
  const path = "external/work/口径.md";
  await page.evaluate((path) => modules.openWikiHistoryDrawer(path), path);
  const below = page.locator("#hist-diff");
  await expect(page.locator(".hist-row")).toHaveCount(3);
  await expect(page.locator(".hist-row.on")).toContainText("run r-20261221-0700");
  await expect(below.locator(".del")).toHaveText("销售额含退货。");
  await expect(below.locator(".ctx").first()).toHaveText("# 口径");

  await page.getByRole("button", { name: "手动修改" }).click();
  // The added empty line holds a no-break space, which keeps a line without text from collapsing.
  await expect(below.locator(".add")).toHaveText(["\u00a0", "每周一早上更新。"]);
  await page.getByRole("button", { name: "运行日志" }).click();
  await expect(below).toContainText("WARN  口径这一页和会话里说的不一样");
  // The log was opened while the manual change was chosen, so the choice has moved to the revision
  // that the run wrote.
  await expect(page.locator(".hist-row.on")).toContainText("run r-20261221-0700");
  await daemon.overrule({ path: "/api/wiki/filediff*", status: 500, body: { error: "仓库锁着" } });
  await page.getByRole("button", { name: "新建" }).click();
  await expect(below).toContainText("仓库锁着");
  await daemon.clear();
  await below.getByRole("button", { name: "重试" }).click();
  await expect(below).toContainText("销售额含退货。");

  // The test supplies the link that loadWikiHistory fills, found by its id. The page without a
  // history comes second, so an empty text proves that the earlier count was cleared.
  const link = await page.evaluate(async (path) => {
    const link = document.createElement("a");
    link.id = "doc-hist-link";
    document.body.append(link);
    await modules.loadWikiHistory(path);
    const counted = link.textContent;
    await modules.loadWikiHistory("internal/new.md");
    return [counted, link.textContent];
  }, path);
  expect(link).toEqual(["🕘 修改历史 · 3 ›", ""]);
  await page.evaluate(() => modules.openWikiHistoryDrawer("internal/new.md"));
  await expect(body(page)).toHaveText("暂无修改记录");
});

test("what a run has changed in the wiki", async ({ page }) => {
  await page.evaluate(() => modules.showWikiDiff("agenda", "r-20261221-0700"));
  // Here the plus sign stays in front of the line, unlike in a file's history, where it is taken
  // off.
  await expect(body(page).locator(".add")).toHaveText([/^\+销售额不含退货/, /^\+周末下午有空/]);
  await page.evaluate(() => modules.showWikiDiff("agenda", "r/0"));
  await expect(body(page)).toHaveText("无内容变更。");
});

test("diffs are read line by line", async ({ page }) => {
  const head = "diff --git a/a.md b/a.md\nindex 1..2\n--- a/a.md\n+++ b/a.md\n@@ -1,4 +1,4 @@\n";
  // Draws a diff into a loose element and returns the kind and text of each line. The class begins
  // with "diff-l " and the kind follows after these seven characters, so a plain line gives an
  // empty kind. Reading the text back also shows that <b> was written as text and not as a tag.
  const kinds = (how: "diffHTML" | "fileDiffHTML", diff: string) =>
    page.evaluate(
      ([how, diff]) => {
        const host = document.createElement("div");
        host.innerHTML = modules[how](diff).text;
        return [...host.querySelectorAll(".diff-l")].map((line) => [
          line.className.slice(7),
          line.textContent,
        ]);
      },
      [how, diff] as const,
    );
  expect(await kinds("diffHTML", `${head} a\n-<b>\n+c\n\n`)).toEqual([
    ["meta", "diff --git a/a.md b/a.md"],
    ["meta", "index 1..2"],
    ["meta", "--- a/a.md"],
    ["meta", "+++ b/a.md"],
    ["hunk", "@@ -1,4 +1,4 @@"],
    ["", " a"],
    ["del", "-<b>"],
    ["add", "+c"],
  ]);
  // The removed line "-- x" looks like a part of the head.
  expect(await kinds("fileDiffHTML", `${head} \n a\n \n--- x\n+<b>\n \n`)).toEqual([
    ["ctx", "a"],
    ["ctx", "\u00a0"],
    ["del", "-- x"],
    ["add", "<b>"],
  ]);
  // fileDiffHTML leaves out the head and the hunk line, so a diff that has nothing else gives no
  // lines. In the case above it also drops the blank lines at both ends and keeps the one in the
  // middle.
  expect(await kinds("fileDiffHTML", head)).toEqual([]);
});
