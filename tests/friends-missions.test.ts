// The owner follows what the Vozuds have taken on for each other, and where their points came from and went.

import type { Page } from "@playwright/test";
import { desktop, expect, phone, test } from "./panel";

const OWNER = "acheng0000000000000000";
const LIN = "linwan0000000000000000";

const list = (page: Page) => page.getByLabel("任务列表");
const reading = (page: Page) => page.getByLabel("任务详情");
/**
 * The title needs to match just a part of the button's name, which may hold more than the title.
 */
const open = (page: Page, title: string) => list(page).getByRole("button", { name: title }).click();
const tab = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
/** Each step as its mark, whether it has a time, and its words. */
const steps = async (page: Page) =>
  (
    await page
      .getByRole("listitem")
      .filter({ has: page.locator("time") })
      .allInnerTexts()
  ).map((text) => text.replace(/\s+/g, " ").replace(/[\d-]+ \d\d:\d\d:\d\d/, "@"));

/**
 * The zero before the hour is fixed, so this works for the hours 0 to 9.
 */
const at = (hour: number) => `2026-03-07T0${hour}:05:03Z`;
/**
 * The id contains a slash on purpose. Addresses must encode it, so "id/open" becomes "id%2Fopen",
 * and the page has to decode it again.
 */
const mission = (status: string, more: object = {}) => ({
  id: `id/${status}`,
  title: status,
  goal: "把路线画好",
  acceptance: [],
  status,
  from: OWNER,
  to: LIN,
  budget: 0,
  ts: at(0),
  history: [],
  ...more,
});

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("a mission shows how far it has come, and how it ended", async ({ page, daemon }) => {
      const passed = ["assigned", "in_progress", "delivered", "rework", "delivered", "accepted", "settled"];
      // The entries get the hours 1 to 7 in order, which puts the two deliveries at 3 and 5.
      const history = passed.map((status, i) => ({ status, ts: at(i + 1) }));
      // ✓ marks a step that is done, ● the current one, ✕ an end and a number what is still to
      // come. Each case has the same full history, so it is the status that decides how far the
      // steps go and which of them show a time. An unknown status such as "paused" counts as the
      // first step.
      const cases: [string, string[]][] = [
        [
          "in_progress",
          ["✓ @ 任务发出", "● @ 对方接单 · 进行中", "3 已交付，待验收", "4 验收通过", "5 已结算到账"],
        ],
        [
          "rework",
          ["✓ @ 任务发出", "✓ @ 对方接单 · 进行中", "↻ @ 交付被打回，重做中", "4 验收通过", "5 已结算到账"],
        ],
        [
          "accepted",
          ["✓ @ 任务发出", "✓ @ 对方接单 · 进行中", "✓ @ 已交付，待验收", "● @ 验收通过", "5 已结算到账"],
        ],
        [
          "settled",
          ["✓ @ 任务发出", "✓ @ 对方接单 · 进行中", "✓ @ 已交付，待验收", "✓ @ 验收通过", "✓ @ 已结算到账"],
        ],
        ["rejected", ["✓ @ 任务发出", "✕ 对方婉拒了任务"]],
        ["cancelled", ["✕ 任务已取消"]],
        ["paused", ["● @ 任务发出", "2 对方接单 · 进行中", "3 已交付，待验收", "4 验收通过", "5 已结算到账"]],
      ];
      const sent = cases.map(([status]) => mission(status, { history }));
      await daemon.overrule({ path: "/api/a2a/missions", body: { sent } });
      for (const [status, expected] of cases) {
        await page.goto(`/#/tasks/detail/${encodeURIComponent(`id/${status}`)}`);
        await expect(page.getByRole("heading", { name: status, exact: true })).toBeVisible();
        // The steps are read once, without waiting, so the heading of the right mission has to be
        // visible before.
        expect(await steps(page), status).toEqual(expected);
        const release = page.getByRole("link", { name: "结算放款待你在「待确认」里点头" });
        await expect(release).toHaveCount(status === "accepted" ? 1 : 0);
      }
      // Delivered twice: the later time counts.
      await page.goto(`/#/tasks/detail/${encodeURIComponent("id/accepted")}`);
      const delivered = page.getByRole("listitem").filter({ hasText: "已交付" }).locator("time");
      // The hour is worked out in the browser so that it follows the page's time zone. Eight hours
      // ahead of UTC, 05:05:03 would be expected as 13:05:03.
      const local = await page.evaluate((time) => new Date(time).getHours(), at(5));
      await expect(delivered).toContainText(`${String(local).padStart(2, "0")}:05:03`);
    });

    test("a message about a mission leads to that message", async ({ page }) => {
      await page.goto("/#/tasks/detail/t1");
      await page.getByRole("link", { name: "林晚" }).click();
      await expect(page.getByText("她建议从").first()).toBeInViewport();
      await expect(page).toHaveURL(new RegExp(`#/chat/${LIN}\\?message=`));
    });

    test("settling a mission pays for it, and the wallet leads back to it", async ({ page, daemon }) => {
      await page.goto("/#/dozuvada");
      const balance = page.locator("strong", { hasText: "✦" });
      await expect(balance).toHaveText("✦ 1,280");
      await daemon.play("missions.enter", { id: "t12", status: "settled" });
      // Leaving and coming back makes the wallet ask again. The balance then differs by 47, from
      // 1,280 to 1,327.
      await page.goto("/#/tasks");
      await page.goBack();
      await expect(balance).toHaveText("✦ 1,327");
      // On the phone the ledger is behind a tab. Comparing the objects works because
      // Object.entries hands out the same `phone` that was imported.
      if (layout === phone) await tab(page, "流水");
      await page.getByRole("link", { name: "理一份三号楼的闲置清单" }).click();
      await expect(page.getByText("已结算到账")).toBeVisible();
      // The exact match keeps "已结算到账" from counting as the status "已结算".
      await expect(page.getByText("已结算", { exact: true }).last()).toBeVisible();
    });

    test("the wallet says where its figures come from, and nothing before it knows", async ({
      page,
      daemon,
    }) => {
      await daemon.overrule({ path: "/api/a2a/dozuvada", status: 502 });
      await page.goto("/#/dozuvada");
      // Waiting for a part that shows without the balance makes sure that the page is drawn before
      // the absences below are checked.
      await expect(page.getByText("上架能力名片").first()).toBeVisible();
      await expect(page.getByText("✦ —").first()).toBeVisible();
      // Until an answer has come, the page must name no source, claim no empty ledger and show no
      // totals.
      await expect(page.getByText(/链上$|离线快照|暂无|累计赚入/)).toHaveCount(0);
      await daemon.clear();
      // Now the wallet does answer, but without reaching the source of the points. The last known
      // balance is shown, marked as an offline snapshot.
      await daemon.play("points.reach", { reached: false });
      await tab(page, "重试");
      await expect(page.getByText("⚠ 离线快照")).toBeVisible();
      await expect(page.getByText("✦ 1,280").first()).toBeVisible();
    });
  });
}

test("the list stays where it is while the owner goes from mission to mission", async ({ page, daemon }) => {
  // The last mission has no title, so the list and the heading must fall back to its goal.
  const many = Array.from({ length: 40 }, (_, i) =>
    mission("open", { id: `n${i}`, title: i === 39 ? "" : `第 ${i} 件`, goal: `目标 ${i}`, to: "" }),
  );
  const received = [mission("settled", { id: "r", title: "接来的", from: "", budget: 50 })];
  await daemon.overrule({ path: "/api/a2a/missions", body: { sent: many, received } });
  await page.goto("/#/tasks");
  await expect(reading(page)).toHaveText("点左侧任务查看详情");
  await open(page, "目标 39");
  await expect(reading(page).getByRole("heading", { name: "目标 39" })).toBeVisible();
  // The fortieth entry is far down the list. If opening it redrew the list from the top, it would
  // lose both its place on the screen and the focus.
  await expect(list(page).getByRole("button", { name: "目标 39" })).toBeInViewport();
  await expect(list(page).getByRole("button", { name: "目标 39" })).toBeFocused();

  await tab(page, "我接的");
  await expect(list(page)).toContainText("+50 zu");
  await expect(list(page)).toContainText("我发 · 已结算");
  // Changing lists empties the reading pane, as the mission that was open belongs to the other
  // list.
  await expect(reading(page)).toHaveText("点左侧任务查看详情");
  // The address still names it.
  await tab(page, "我发的");
  await open(page, "目标 39");
  // With nobody in `to` the mission reads as open to takers, and a budget of 0 as negotiable.
  await expect(reading(page)).toContainText("开放任务");
  await expect(reading(page)).toContainText("议价");
});

test("work that one took on is told as one's own, beside the list that has it", async ({ page, daemon }) => {
  // Sender and recipient are swapped against the default, so the owner is the one who does the
  // work.
  const taken = (status: string) =>
    mission(status, { from: LIN, to: OWNER, history: [{ status, ts: at(1) }] });
  const received = [taken("in_progress"), taken("accepted")];
  await daemon.overrule({ path: "/api/a2a/missions", body: { sent: [mission("open")], received } });
  await page.goto(`/#/tasks/detail/${encodeURIComponent("id/in_progress")}`);
  await expect(reading(page)).toContainText("你接单 · 进行中");
  await expect(reading(page)).not.toContainText("对方");
  // The address alone names a received mission, and the list that contains it must become the
  // current one without a click.
  await expect(page.getByRole("button", { name: "我接的", exact: true })).toHaveAttribute(
    "aria-current",
    "true",
  );
  // Its payment waits for the friend.
  await open(page, "accepted");
  // The heading is awaited first. Otherwise the check below could pass on the mission that was
  // open before.
  await expect(reading(page).getByRole("heading", { name: "accepted" })).toBeVisible();
  await expect(reading(page)).not.toContainText("待你");
});

test("missions that can't be read aren't called none", async ({ page, daemon }) => {
  // No number of times is given, so the failure lasts until it is cleared, also across the change
  // of tab.
  await daemon.overrule({ path: "/api/a2a/missions", status: 500, body: { error: "账本锁着" } });
  await page.goto("/#/tasks/detail/t1");
  await expect(list(page)).toContainText("账本锁着");
  await tab(page, "我接的");
  await expect(page.getByText("暂无任务")).toHaveCount(0);
  await daemon.clear();
  await tab(page, "重试");
  await expect(list(page)).toContainText("校对展览的小册子");
});

test("what the Vozuds do meanwhile is there at the next look", async ({ page, daemon }) => {
  await page.goto("/#/tasks/detail/t1");
  await expect(reading(page).getByText("进行中", { exact: true }).first()).toBeVisible();
  await daemon.wait(5 * 60_000);
  // Without a reload, choosing the mission in the list must bring its new status.
  await open(page, "周六的路线");
  await expect(reading(page).getByText("已交付", { exact: true }).first()).toBeVisible();
});

test.describe("on the phone", () => {
  test.use(phone);

  test("a mission that nobody knows shows as far as it is known", async ({ page }) => {
    await page.goto("/#/tasks");
    await tab(page, "我接的");
    // On the phone the entries are links, not the buttons that `open` looks for.
    await page.getByRole("link", { name: "校对展览的小册子" }).click();
    await expect(page.getByText("三十二页，只挑错字，不改句子。")).toBeVisible();
    await page.goto("/#/tasks/detail/gone");
    await expect(page.getByRole("heading", { name: "(无标题)" })).toBeVisible();
    // For an unknown id the first step is the current one. There is no "@" in it because there is
    // no time to show.
    expect((await steps(page))[0]).toBe("● 任务发出");
  });
});

const day = 86_400_000;
/**
 * Times count back from now, so that entries keep their side of the seven-day limit whenever the
 * test runs.
 */
const ago = (days: number) => new Date(Date.now() - days * day).toISOString();

test("the ledger is filtered by direction, kind and time, and its totals aren't", async ({
  page,
  daemon,
}) => {
  // The entries run from old to new, and the page lists them the other way round. The zero entry
  // has neither kind nor time and still keeps its place.
  const entries = [
    { amount: 100, kind: "seed", memo: "很久以前", ts: ago(200) },
    { amount: 19, kind: "earn", memo: "上月", plat_fee: 1, ts: ago(8) },
    { amount: -30, kind: "freeze", memo: "冻住的", ts: ago(1) },
    { amount: 0, memo: "零", mission_id: "t1" },
    { amount: -2, kind: "fee", memo: "手续费", ts: ago(1), balance_after: 1087 },
  ];
  await daemon.overrule({ path: "/api/a2a/dozuvada", body: { balance: 87, stale: false, entries } });
  await page.goto("/#/dozuvada");
  const memos = async () => {
    const rows = await page.getByRole("region", { name: "zu流水" }).locator("tbody tr").allInnerTexts();
    // Each row is traced back to its entry by the memo in it, which leaves the layout of the other
    // columns open.
    return rows.map((row) => entries.find(({ memo }) => row.includes(memo))?.memo);
  };
  const figures = page.locator("dl").first();
  // Earned is 100 + 19 = 119 and spent 30 + 2 = 32. The frozen 30 comes from the freeze entry, and
  // the platform's share of 3 is the fee of 1 within the earning plus the separate fee of 2.
  const totals =
    "📈 累计赚入 +119 完成 1 个任务 📉 累计花出 −32 发任务 / 抽成 🧾 流水笔数 5 全部记录 ⏳ 冻结中 30 待结算占用 💸 平台抽成 3 协作手续费累计";
  const saysTotals = () =>
    expect.poll(async () => (await figures.innerText()).replace(/\s+/g, " ")).toBe(totals);
  // This waits until the figures are there, since `memos` reads the rows as they are at that
  // moment.
  await saysTotals();
  expect(await memos()).toEqual(["手续费", "零", "冻住的", "上月", "很久以前"]);
  await expect(page.getByRole("link", { name: "查看关联任务" })).toBeVisible();

  await tab(page, "赚入");
  // Entries above zero count as earned, so 100 and 19 remain and the zero entry is left out.
  await expect(page.getByText("筛出 2 条")).toBeVisible();
  expect(await memos()).toEqual(["上月", "很久以前"]);
  await expect(page.getByRole("button", { name: "赚入", exact: true })).toBeFocused();
  await tab(page, "全部");
  await page.getByLabel("时间").selectOption("近 7 天");
  // The limit drops the entries of 8 and 200 days ago. The one without a time stays, which makes
  // three.
  await expect(page.getByText("筛出 3 条")).toBeVisible();
  expect(await memos()).toEqual(["手续费", "零", "冻住的"]);
  await page.getByLabel("类型").selectOption("退款");
  await expect(page.getByText("没有符合筛选条件的记录")).toBeVisible();
  // No entry is left in the table, yet the totals must still describe the whole ledger.
  await saysTotals();
});

test("while the owner's computer is offline the wallet says so, and comes by itself", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/tasks");
  // The panel must have loaded before the connection goes, so that the wallet is what fails to
  // load.
  await expect(list(page)).toContainText("周六的路线");
  await daemon.offline(true);
  await page.goto("/#/dozuvada");
  await expect(page.locator("#wallet-unread")).toContainText("你的电脑当前离线，连上后自动恢复");
  await daemon.offline(false);
  // Nothing is clicked here: the notice has to go, and the figures have to come, on the
  // reconnection alone.
  await expect(page.locator("#wallet-unread")).toHaveCount(0);
  await expect(page.getByText("累计赚入")).toBeVisible();
});

test("levels and rules say what is still to be earned", async ({ page, daemon }) => {
  const rule = (more: object) => ({ id: "x", event_type: "", title: "", amount: 5, active: true, ...more });
  // The first rule takes its name from the event type, and the second falls back to its id. The
  // third has a budget and no sign of anything left in it, so it reads as used up. The inactive
  // rule and the one without a reward must not be listed.
  const rules = [
    rule({ event_type: "mission_settle", cooldown_seconds: 5400, per_fp_limit: 3 }),
    rule({ id: "bare", cooldown_seconds: 59 }),
    rule({ title: "发完了", total_budget: 10 }),
    rule({ title: "停了", active: false }),
    rule({ title: "没有奖励", amount: 0 }),
  ];
  await daemon.overrule({
    path: "/api/a2a/reward/rules",
    body: { rules, levels: [{ title: "新手", threshold: 0 }] },
  });
  // The width is what was earned divided by the next threshold: 1,500 of 3,000 gives 50%, while
  // 4,000 of 3,000 is capped at 100%. Without a next threshold the highest level is reached. Level
  // 0 has empty expectations, as nothing is to be shown.
  const levels: [object, string, string][] = [
    [
      { level: 2, title: "热心", lifetime_earned: 1500, next_threshold: 3000 },
      "距下一级 1,500 / 3,000",
      "50%",
    ],
    [
      { level: 2, title: "热心", lifetime_earned: 4000, next_threshold: 3000 },
      "距下一级 4,000 / 3,000",
      "100%",
    ],
    [{ level: 9, title: "热心", lifetime_earned: 9000 }, "已达最高等级", "100%"],
    [{ level: 0, title: "热心" }, "", ""],
  ];
  for (const [reward, far, width] of levels) {
    await daemon.overrule({ path: "/api/a2a/dozuvada", body: { balance: 1, entries: [], reward } });
    // The detour through another page makes the wallet load again with the new answer.
    await page.goto("/#/tasks");
    await page.goto("/#/dozuvada");
    if (!far) {
      await expect(page.getByText("热心")).toHaveCount(0);
      continue;
    }
    await expect(page.getByText(far)).toBeVisible();
    await expect(page.locator(".progress > i")).toHaveAttribute("style", `width:${width}`);
  }
  const rows = page.locator("section", { hasText: "如何获得zu" }).locator(".list-row");
  // Three of the five rules remain. 5,400 seconds are an hour and a half and are shown rounded as
  // 2 hours, whereas 59 seconds stay seconds.
  expect((await rows.allInnerTexts()).map((text) => text.replace(/\s+/g, " "))).toEqual([
    "任务结算 每人限 3 次 · 冷却 2 小时 ✦ +5",
    "bare 冷却 59 秒 ✦ +5",
    "发完了 本期额度已发完 ✦ +5",
  ]);
});
