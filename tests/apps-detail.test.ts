// The page of one app: what it says about runs, workflows and sources, how it follows a run, and that no answer for one app
// ever shows on the page of another.

import type { Page } from "@playwright/test";
import type { AppDetail } from "../web/apps/detail/records";
import type { Daemon } from "./daemon";
import { asTimePasses, expect, laterAnswer, phone, readIsOver, test, unfold } from "./panel";

/**
 * Unlike its namesake in the tests of the controls, this one unfolds nothing. Tests that need the
 * folded parts call unfold themselves.
 */
const open = (page: Page, name: string) => page.goto(`/#/app/${name}`);
const title = (page: Page) => page.locator(".app-name > h1");
const cards = (page: Page) => page.locator(".run-card");
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const tab = (page: Page, name: string) => page.locator(".app-flows").getByRole("button", { name });
const band = (page: Page) => page.getByRole("region", { name: "运行中" });

/** What the daemon says of an app, with some of it changed. */
async function change(daemon: Daemon, page: Page, name: string, news: object): Promise<void> {
  // Starts from the daemon's answer and replaces whole top-level fields, so { runs: [] } leaves
  // the rest as it was. The body is a copy taken now: later changes in the daemon don't show in
  // it. A page already open has to read again to see it.
  const body = await page.request.get(`/api/apps/${name}`).then((answer) => answer.json());
  await daemon.overrule({
    path: `/api/apps/${name}`,
    method: "GET",
    body: { ...(body as AppDetail), ...news },
  });
}

const HOUR = "2026-12-20T08:00:00+08:00";
/**
 * Fields in more replace the defaults whole, without merging: { actions: {} } also loses the
 * summary. The default run lasts 1.234 seconds, which the page shows as 1.2s.
 */
const run = (run_id: string, more: object = {}) => ({
  run_id,
  status: "completed",
  started_at: HOUR,
  finished_at: "2026-12-20T08:00:01.234+08:00",
  distill: { relevant: true, context: "有三封要回" },
  organize: { writes: [] },
  actions: { summary: "理好了", results: [] },
  ...more,
});

test("each run says how it ended, what began it and what it came to", async ({ page, daemon }) => {
  // An irrelevant run counts as skipped even though its status is completed. The run still under
  // way has no distill at all, and that must not be read as irrelevant.
  const irrelevant = { distill: { relevant: false } };
  // Each row holds a run, words from its head, its mark and its sentence; an empty head matches
  // anything. In r3 only the last part of the trigger is shown, trimmed to 定时. r4 has the year 1
  // as its end and r7 ends before it starts, so both show — for the duration. The unknown status
  // of r7 counts as failed.
  const rows = [
    [run("r1"), "触发 manual · 1.2s", "✓ 成功", "理好了"],
    [run("r2", { ...irrelevant, actions: {} }), "", "— 跳过", "蒸馏判定与本应用无关，已跳过组织/行动"],
    [
      run("r3", {
        status: "actions_failed",
        error: "日历只读",
        input: { trigger: "brief · 新邮件 · 定时 " },
      }),
      "触发 定时 ·",
      "⚠ 行动失败",
      "蒸馏与组织已完成，行动阶段失败：日历只读",
    ],
    [
      run("r4", { status: "stopped", finished_at: "0001-01-01T00:00:00Z" }),
      "· —",
      "⏹ 手动停止",
      "用户手动停止",
    ],
    [run("r5", { status: "failed", error: "" }), "", "✕ 失败", "运行失败"],
    [run("r6", { status: "running", distill: undefined }), "", "● 运行中", "运行进行中…"],
    [run("r7", { status: "lost", finished_at: "2026-12-20T07:00:00+08:00" }), "· —", "✕ 失败", "理好了"],
  ] as const;
  await open(page, "ledger");
  await change(daemon, page, "ledger", { runs: rows.map(([one]) => one), flows: [] });
  await page.reload();
  await expect(cards(page)).toHaveCount(rows.length);
  for (const [i, [, head, pill, says]] of rows.entries()) {
    const card = cards(page).nth(i);
    // The list begins with the newest but the numbers count from the oldest: of 7 runs the card at
    // index 0 is Run #7 and the last is Run #1.
    await expect(card).toContainText(`Run #${rows.length - i}`);
    await expect(card).toContainText(head);
    await expect(card.locator(".chip")).toHaveText(pill);
    await expect(card).toContainText(says);
  }
  // Nobody knows yet what the run under way will find.
  await expect(cards(page).nth(5)).not.toContainText("判定与本应用无关");
  await expect(page.locator("#app-side")).toContainText("暂无数据");
});

test("an app that has never run is run from where the page says so", async ({ page, daemon }) => {
  await open(page, "ledger");
  await change(daemon, page, "ledger", { runs: [] });
  await page.reload();
  await expect(page.locator("#app-runs")).toContainText("还没有运行记录，点「立即运行」试试");
  // The changed answer has to go first. With its empty list still in force, the run begun by the
  // click would never appear.
  await daemon.clear();
  await button(page, "立即运行").click();
  await expect(band(page)).toBeVisible();
  await expect(cards(page).first()).toContainText("● 运行中");
});

test("runs are listed and numbered by workflow", async ({ page, daemon }) => {
  // The first workflow gets the backfill none and the second all, so the side column must change
  // its wording along with the tab.
  const flow = (name: string, order: number) => ({ name, order, backfill: order ? "all" : "none" });
  // n3 belongs to 周报. n2 names a workflow that no longer exists and n1 names none, so both are
  // listed under the first one, 日报, as Run #2 and Run #1. Each workflow counts for itself, which
  // makes n3 Run #1 as well.
  const runs = [run("n3", { flow: "周报" }), run("n2", { flow: "早就没有了" }), run("n1")];
  await open(page, "ledger");
  await change(daemon, page, "ledger", { runs, flows: [flow("日报", 0), flow("周报", 1)] });
  await page.reload();
  await expect(cards(page).locator("b")).toHaveText(["Run #2", "Run #1"]);
  await expect(page.locator("#app-side")).toContainText("增量起订");
  await tab(page, "周报").click();
  await expect(cards(page).locator("b")).toHaveText(["Run #1"]);
  await expect(page.locator("#app-side")).toContainText("全量起订");
});

test("a run is followed to its end, and what the owner has unfolded stays so", async ({ page, daemon }) => {
  await open(page, "morning-brief");
  await expect(band(page)).toContainText("第 1/6 批 · 蒸馏中");
  await expect(band(page)).toContainText(/已运行 00:\d\d/);
  const pending = page.locator("#src-rows .reading", { hasText: "mail" });
  // The text is kept as it stands now, since the test only needs to see that the reading moves on
  // during the run, not by how much.
  const before = await pending.innerText();
  const older = button(page, /Run #105/);
  // An older run is unfolded before the page refreshes itself. At the end it must still be open
  // and have the focus, which would be lost if a refresh put a new element in its place.
  await older.click();
  await daemon.wait(100_000);
  await expect(band(page)).toContainText("组织中");
  await expect(band(page)).toContainText("⋯ 组织：写进 Wiki");
  await expect(pending).not.toHaveText(before);

  await daemon.wait(140_000);
  await expect(band(page)).toHaveCount(0);
  await expect(cards(page).first().locator(".chip")).not.toHaveText("● 运行中");
  await expect(pending).toContainText("✓ 已处理完");
  await expect(older).toHaveAttribute("aria-expanded", "true");
  await expect(older).toBeFocused();
});

test("only the page of a running app asks again, and only once at a time", async ({ page, daemon }) => {
  /** The answer to a later question says that nothing else has been asked. */
  const asked = async () => {
    // Without this wait a request still on its way would be missed, and the count would come out
    // too low.
    await laterAnswer(page);
    return (await daemon.requests("/api/apps/morning-brief")).length;
  };
  // The clock has to be installed before the page loads, so that the page's timers obey it.
  await page.clock.install();
  await open(page, "morning-brief");
  await expect(band(page)).toBeVisible();
  // Changing tabs draws the page anew several times. If each change started its own round of
  // asking, the count below would rise by more than one.
  for (const name of ["周末回顾", "晨间整理", "周末回顾"]) await tab(page, name).click();
  const before = await asked();
  await page.clock.runFor(3500);
  // While an answer is still out, it leaves out a turn.
  await expect.poll(asked).toBe(before + 1);

  await page.getByRole("link", { name: "返回应用" }).click();
  // Counted again after leaving, so that a request sent just before isn't blamed on the closed
  // page. From here on the number must not rise at all.
  const left = await asked();
  await page.clock.runFor(3500);
  expect(await asked()).toBe(left);
});

test("a late answer for one app never shows on the page of another", async ({ page, daemon }) => {
  await page.clock.install();
  await open(page, "morning-brief");
  await expect(band(page)).toBeVisible();
  // Stops the page's clock at a moment ahead of it, so that no further reading begins unnoticed.
  // The wait that follows lets any earlier one finish before answers are held back.
  await page.clock.pauseAt(Date.now() + 3000);
  await laterAnswer(page);
  await daemon.overrule({ path: "/api/apps/morning-brief", method: "GET", held: true });
  let isAsked = false;
  // The listener is set up before time moves on and isn't awaited here. The flag lets the test
  // push the clock forward until the request has really gone out.
  page.waitForRequest("**/api/apps/morning-brief").then(() => {
    isAsked = true;
  });
  await asTimePasses(page, async () => isAsked).toBe(true);
  // The clock must run again before the other app is opened, as its page relies on timers of its
  // own.
  await page.clock.resume();
  await open(page, "pills");
  await expect(title(page)).toHaveText("妈妈的药盒");
  // Begun before the release, so the end of the late reading can't be missed. Checking the title
  // without waiting for it would pass even if the late answer did harm a moment later.
  const late = readIsOver(page, "/api/apps/morning-brief");
  await daemon.release();
  await late;
  await expect(title(page)).toHaveText("妈妈的药盒");
  await expect(band(page)).toHaveCount(0);
  await unfold(page);
  // The prompt must belong to the app on show too, not just the title: its drawer names the file
  // that would be written.
  await button(page, /蒸馏 prompt/).click();
  await expect(page.getByRole("dialog")).toContainText("写回 pills.yaml");
});

test("a subscription is read again from where the owner says", async ({ page, daemon }) => {
  const reset = "/api/apps/morning-brief/subscriptions/reset";
  const dialog = page.getByRole("dialog", { name: "重置订阅 sequence" });
  const ask = async (entry: string) => {
    await page.locator(".reading", { hasText: "weather" }).getByRole("button", { name: "重置" }).click();
    await expect(dialog).toContainText("晨间整理 · weather");
    await expect(dialog).toContainText("当前 seq 365 · Lake max 365");
    await dialog.getByRole("textbox").fill(entry);
    await dialog.getByRole("button", { name: "重置并触发" }).click();
  };
  await open(page, "morning-brief");
  // -1 and 1e2 aren't plain digits. 366 is one above the current maximum of 365. The long number
  // is beyond what JavaScript can hold exactly and must still be refused as too large.
  for (const [entry, says] of [
    ["-1", "sequence 必须是大于等于 0 的整数"],
    ["1e2", "sequence 必须是大于等于 0 的整数"],
    ["366", "sequence 不能大于 Lake 当前最大值 365"],
    ["99999999999999999999", "sequence 不能大于 Lake 当前最大值 365"],
  ] as const) {
    await ask(entry);
    await expect(page.locator(".toast").last()).toHaveText(says);
  }
  // All four entries are refused in the page, before any request is made.
  expect(await daemon.requests(reset)).toHaveLength(0);

  // The spaces are dropped and the text is sent as the number 300. Going back from 365 leaves
  // entries to be read again, so the source shows as waiting.
  await ask(" 300 ");
  await expect(page.locator(".toast").last()).toHaveText("weather sequence 365 → 300 · 已触发回放");
  expect((await daemon.requests(reset)).at(-1)!.body).toEqual({
    flow: "晨间整理",
    collector: "weather",
    sequence: 300,
  });
  await expect(page.locator(".reading", { hasText: "weather" })).toContainText("待处理");
});

test("drawers show what an app reads, writes and keeps", async ({ page }) => {
  const drawer = page.locator("#drawer");
  // Opens a drawer, looks for all the words and closes it again, so that the next button isn't
  // covered and no text is left over from the drawer before.
  const see = async (name: string, ...says: string[]) => {
    await button(page, name).click();
    for (const words of says) await expect(drawer).toContainText(words);
    await drawer.getByRole("button", { name: "关闭" }).click();
  };
  await open(page, "morning-brief");
  await unfold(page);
  await see("数据源", "接入总览", "晨间整理, 周末回顾 使用");
  await see("写入贡献", "应用累计", "写入");
  await see("界面与数据", "~/.quazel/apps/morning-brief/ui/", '"today"');
  await see("完整 Run Context", '"status": "running"');
});

test("a prompt that is saved as it stood shows what another device has written, and is never emptied", async ({
  page,
  daemon,
}) => {
  await open(page, "pills");
  await unfold(page);
  await button(page, /蒸馏 prompt/).click();
  const prompt = page.getByRole("dialog").getByRole("textbox");
  await expect(prompt).toBeVisible();
  const news = { flow: "日常整理", stage: "distill", prompt: "只看药单" };
  // Written past the open drawer, which still shows the older text. Saving without an edit must
  // not put that older text back.
  await page.request.post("/api/apps/pills/prompts", { data: news });
  await button(page, "💾 保存").click();
  await expect(page.getByText("✓ 已保存 · 下次运行生效")).toBeVisible();
  await expect(prompt).toHaveValue("只看药单");
  // Now the workflow is missing from what the daemon says. The save has to end in an error, and
  // the text must not be replaced by nothing.
  await change(daemon, page, "pills", { flows: [] });
  await button(page, "💾 保存").click();
  await expect(page.getByRole("dialog")).toContainText("保存失败: 未找到该阶段");
  const sent = (await daemon.requests("/api/apps/pills/prompts")).map(({ body }) => body);
  // The first entry is the other device's own request, the second the save that followed. The save
  // without a workflow sent nothing, or there would be a third.
  expect(sent).toEqual([news, news]);
});

test("an app that can't be read says why, and is there when the connection is back", async ({
  page,
  daemon,
}) => {
  await open(page, "ledger");
  await expect(title(page)).toHaveText("家庭账本");
  // The connection goes before the second app is opened, so its page has nothing of its own to
  // show yet.
  await daemon.offline(true);
  await open(page, "pills");
  await expect(page.getByText("载入失败: 你的电脑当前离线")).toBeVisible();
  await daemon.offline(false);
  // Nobody reloads or clicks here: the page has to read the app again by itself.
  await expect(title(page)).toHaveText("妈妈的药盒");
});

test("what was deleted elsewhere isn't shown as if it were still there", async ({ page, daemon }) => {
  for (const [address, name] of [
    ["/app/pills", "妈妈的药盒"],
    ["/collector/wechat", "我的微信"],
  ] as const) {
    await page.goto(`/#${address}`);
    await expect(page.getByRole("heading", { name, exact: true }).first()).toBeVisible();
    await expect(page.getByText(/上次/).first()).toBeVisible();
    // The page's addresses use the singular and the daemon's paths the plural: /app/pills becomes
    // /api/apps/pills, /collector/wechat becomes /api/collectors/wechat.
    const path = `/api${address.replace("/app/", "/apps/").replace("/collector/", "/collectors/")}`;
    // The 404 is in place before the connection is cut, so the first reading after its return
    // already finds the thing gone. Until then the older content may stay on show.
    await daemon.overrule({ path, status: 404, body: { error: "没有这一个" } });
    await daemon.offline(true);
    await expect(page.getByText("你的电脑当前离线").first()).toBeVisible();
    await daemon.offline(false);
    await expect(page.getByText("载入失败: 没有这一个")).toBeVisible();
    await expect(page.getByText(/上次/)).toHaveCount(0);
  }
});

test("whoever changes an app that was deleted elsewhere sees that it is gone", async ({ page, errors }) => {
  await open(page, "pills");
  await expect(title(page)).toHaveText("妈妈的药盒");
  // Sent without the page's doing, so the page still offers 停止 for an app that no longer exists.
  await page.request.delete("/api/apps/pills");
  await page.getByRole("button", { name: "停止" }).click();
  await expect(page.getByText(/^载入失败: /)).toBeVisible();
  await expect(page.getByText("● 已激活")).toHaveCount(0);
  // The 404 is expected here, and splice(0) takes it out of the collected errors.
  expect(errors.splice(0).join()).toContain("404");
});

test("the Vozud is asked for an app behind what the owner had begun to write", async ({ page }) => {
  const composer = page.locator("#vozud-input");
  await page.goto("/#/chat");
  await composer.fill("周六带什么");
  await page.goto("/#/apps");
  await button(page, "让分身帮你建").click();
  // The owner's words stay first and the request begins on a new line. It ends at the colon, so
  // that typing can go on there.
  await expect(composer).toHaveValue(/^周六带什么\n帮我建一个应用：.*我想要的是：$/);
  await expect(composer).toBeFocused();
});

test.describe("on the phone", () => {
  test.use(phone);

  test("the page counts all runs and shows the latest thirty", async ({ page, daemon }) => {
    await open(page, "ledger");
    await change(daemon, page, "ledger", { runs: Array.from({ length: 45 }, (_, i) => run(`p${i}`)) });
    await page.reload();
    // The heading may still be folded away at this point, so it only has to exist, not be visible.
    // It counts all 45 runs although the list stops at 30.
    await expect(page.getByRole("heading", { name: "运行记录（45）" })).toBeAttached();
    await expect(page.locator(".run-row")).toHaveCount(30);
    await unfold(page);
    const second = page.locator(".run-row").nth(1);
    await expect(second.getByText("有三封要回")).toBeHidden();
    await second.getByRole("button").click();
    await expect(second.getByText("有三封要回")).toBeVisible();
  });

  test("a run begins from here, or the button says why not", async ({ page, daemon }) => {
    const start = page.locator("#m-runbtn");
    // The first press fails once, so the button must show the reason and still be usable for the
    // second.
    await daemon.overrule({ path: "/api/apps/pills/run", status: 500, body: { error: "忙" }, times: 1 });
    await open(page, "pills");
    await start.click();
    await expect(start).toHaveText("触发失败：忙");
    // Held without a status or body of its own, so the run really begins once it is released. In
    // between, the button can be seen waiting.
    await daemon.overrule({ path: "/api/apps/pills/run", held: true, times: 1 });
    await start.click();
    await expect(start).toHaveText("触发中…");
    await daemon.release();
    await expect(start).toHaveText("已触发，运行中…");
    // The button stays barred after the run was accepted, so that a second press can't ask for
    // another before the list shows the first. Then it gets its usual label back.
    await expect(start).toBeDisabled();
    await expect(page.locator(".run-row").first()).toContainText("● 运行中");
    await expect(start).toBeEnabled();
    await expect(start).toHaveText("⚗ 立即蒸馏");
  });
});

test("what was opened from the menu gives the focus back to the menu's button", async ({ page }) => {
  await open(page, "ledger");
  const more = page.getByTitle("更多操作");
  await more.click();
  await page.getByRole("menuitem", { name: "应用日志" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "关闭" }).click();
  // The menu item that was clicked has gone with the menu, so it can't take the focus back. The
  // button that opened the menu is still there.
  await expect(more).toBeFocused();
});
