// The owner's page: every setting under its group, with its state beside it, on a page that stays calm.

import type { Page } from "@playwright/test";
import { desktop, expect, phone, readIsOver, test } from "./panel";

/** A row, by the name of its setting. */
const row = (page: Page, name: string) =>
  page.locator(".list-row", { has: page.locator(".list-row-name", { hasText: name }) });
/**
 * Limiting the search to the named navigation keeps a button elsewhere with the same words from
 * matching. Without `exact`, part of the name is enough.
 */
const tab = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "设置" }).getByRole("button", { name });
const head = (page: Page) => page.locator("[data-me-block=head]");

test("each setting says how it stands, and opens from there", async ({ page }) => {
  await page.goto("/#/me");
  await expect(row(page, "蒸馏度")).toContainText("44% · 内在 46% · 外在 42%");
  await expect(row(page, "zu钱包")).toContainText("1,280 CL");
  await tab(page, "账户与安全").click();
  await expect(row(page, "修改面板密码")).toContainText("还在用默认密码，建议改一个");
  await tab(page, "关于与更新").click();
  await expect(page.getByText("澄枢 Quazel · v1.0.0")).toBeVisible();
  await row(page, "更新日志").click();
  await expect(page.getByRole("heading", { name: "更新日志" })).toBeVisible();
});

test("what the rows say fits whatever the daemon answers", async ({ page, daemon }) => {
  // Each case gives an answer, the row it feeds and the exact text expected. Missing fields count
  // as zero, a mission that is done isn't counted, and sent and received ones are added: one
  // `open` and one `in_progress` make 2. A plain `missions` list and the spelling `in-progress`
  // have to be understood too.
  const cases: [path: string, body: unknown, name: string, says: string][] = [
    ["/api/scores", {}, "蒸馏度", "0% · 内在 0% · 外在 0%"],
    ["/api/a2a/missions", { sent: [{ status: "done" }] }, "在办任务", "暂无任务"],
    [
      "/api/a2a/missions",
      { sent: [{ status: "open" }], received: [{ status: "in_progress" }] },
      "在办任务",
      "2 个进行中",
    ],
    ["/api/a2a/missions", { missions: [{ status: "in-progress" }] }, "在办任务", "1 个进行中"],
    ["/api/cron/tasks", { summary: { total: 0 } }, "定时任务", "让分身到点做一件事"],
    ["/api/cron/tasks", { summary: { total: 3 } }, "定时任务", "3 个 · 0 个在跑"],
    ["/api/a2a/dozuvada", {}, "zu钱包", "0 CL"],
    ["/api/a2a/dozuvada", { balance: 1234567 }, "zu钱包", "1,234,567 CL"],
  ];
  for (const [path, body, name, says] of cases) {
    await daemon.overrule({ path, body });
    await page.goto("/#/me");
    // From the second case on, the address is the same as before, so `goto` alone loads no new
    // document. The reload makes the page start again and read the new answer.
    await page.reload();
    // A string given to `toHaveText` has to be the whole text, so leftovers of another wording
    // fail. The body is passed as the message, which tells the cases apart when one breaks.
    await expect(row(page, name).locator(".list-row-value"), JSON.stringify(body)).toHaveText(says);
  }
  const score = { path: "/api/scores", body: { total: 150 } };
  // Holding the answer back gives the test time to see the dash that stands for a score not known
  // yet.
  await daemon.overrule({ ...score, held: true });
  await page.reload();
  await expect(head(page).getByTitle("蒸馏度"), "not 0 before that is known").toHaveText("—");
  // The page is loaded once more further down and needs the score then, so the rule has to stand
  // without `held` from here on.
  await daemon.overrule(score);
  await daemon.release();
  // With a total of 150 the picture stops at 100%, while the row below still says 150%.
  await expect(head(page).getByRole("img", { name: "蒸馏度 100%" })).toBeVisible();

  // A failed read shows a dash, unlike the empty answer above, which counts as 0 CL. The score
  // beside it must not suffer from the failure.
  await daemon.overrule({ path: "/api/a2a/dozuvada", status: 500 });
  await page.reload();
  await expect(row(page, "蒸馏度")).toContainText("150%");
  await expect(row(page, "zu钱包").locator(".list-row-value")).toHaveText("—");
});

test("only a Vozud that has joined the network has a card, a homepage and visitors", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/a2a/status", body: { enabled: false, fingerprint: "ab12", name: "" } });
  await page.goto("/#/me");
  await expect(head(page)).toHaveText(/我的分身/);
  await expect(head(page).getByRole("button")).toHaveCount(0);
  await expect(row(page, "关注的动态")).toBeVisible();
  // A count of 0 also holds on a page that isn't drawn yet, so the row that stays is awaited
  // first.
  for (const name of ["我的名片", "外交准则", "陌生人接待"]) await expect(row(page, name)).toHaveCount(0);
});

test("the page is drawn once, and a status that can't be read changes nothing", async ({ page, daemon }) => {
  await page.goto("/#/me");
  // The first read has to be over before the rules change, or there would be no known balance to
  // keep.
  await expect(row(page, "zu钱包")).toContainText("1,280 CL");
  await tab(page, "模型与用量").click();
  await expect(row(page, "成本中心")).toBeVisible();

  // Whatever is drawn anew from here on loses its mark.
  await daemon.overrule({ path: "/api/a2a/status", status: 500, held: true });
  await daemon.overrule({ path: "/api/a2a/dozuvada", held: true });
  // The wait is set up before the press that leads to the read, so an early answer can't slip by.
  // It is awaited only after the daemon is cleared.
  const answered = readIsOver(page, "/api/a2a/status");
  await tab(page, "分身与办事").click();
  // This reads the text once, without retrying. A row that went blank or back to a dash during the
  // new read would fail here, where `toContainText` would wait until it recovered.
  expect(await row(page, "zu钱包").textContent()).toContain("1,280 CL");
  await head(page).evaluate((drawn) => drawn.setAttribute("data-mark", ""));
  await daemon.clear();
  // The mark is there already, so the checks below would pass at once. They mean something only
  // after the answer has arrived.
  await answered;
  await expect(head(page)).toHaveAttribute("data-mark");
  await expect(head(page)).toContainText("主页");
});

test("a Vozud that couldn't be read isn't called one without a name", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/a2a/status", status: 500, body: { error: "网络忙" } });
  await page.goto("/#/me");
  await expect(head(page)).toContainText("载入失败：网络忙");
  await expect(row(page, "关注的动态")).toBeVisible();
  // The rule goes before the retry is pressed, so that the second read can succeed and fill both
  // the head and the rows that depend on it.
  await daemon.clear();
  await head(page).getByRole("button", { name: "重试" }).click();
  await expect(head(page)).toContainText("阿澄");
  await expect(row(page, "陌生人接待")).toBeVisible();
});

test("everything can be set while the network doesn't answer", async ({ page, daemon }) => {
  // Nothing ends this hang within the test, so the password row has to appear without waiting for
  // the status.
  await daemon.overrule({ path: "/api/a2a/status", hang: true });
  await page.goto("/#/me");
  await tab(page, "账户与安全").click();
  await expect(row(page, "修改面板密码")).toBeVisible();
});

test("going through the groups adds no steps to the way back, and keeps the keyboard's place", async ({
  page,
}) => {
  await page.goto("/#/wiki");
  await page.getByRole("link", { name: "我的" }).click();
  await tab(page, "模型与用量").focus();
  for (const name of ["模型与用量", "连接与权限", "文件与工具", "通知与界面"]) {
    await expect(tab(page, name)).toBeVisible();
    await tab(page, name).press("Enter");
    await expect(tab(page, name)).toHaveAttribute("aria-current", "true");
    // Pressing Enter focused the button first. If opening the group replaced that button with a
    // new one, the focus would be lost here.
    await expect(tab(page, name)).toBeFocused();
  }
  // The one that is shown already.
  await tab(page, "通知与界面").click();
  // Four groups were opened and one was pressed again, yet a single step back has to reach the
  // wiki. An entry in the history for each group would end on another group instead.
  await page.goBack();
  await expect(page).toHaveURL(/#\/wiki$/);
});

test.describe("phone", () => {
  test.use(phone);

  test("two presses lead to any setting, and back leads the same way", async ({ page }) => {
    await page.goto("/#/me");
    await row(page, "分身与办事").getByRole("link").tap();
    await expect(row(page, "定时任务")).toContainText(/6 个 · 1 个在跑 · 今天 \d 次有产出/);
    await row(page, "分身眼里的你").getByRole("link").tap();
    await expect(page.getByRole("heading", { name: "平时" })).toBeVisible();
    await page.getByRole("button", { name: "返回" }).tap();
    // Two taps led in, so two presses lead out: first to the group, then to the list of groups.
    await page.getByRole("button", { name: "返回" }).tap();
    await expect(row(page, "关于与更新")).toBeVisible();
  });

  test("what only the app can do isn't offered in a browser", async ({ page }) => {
    await page.goto("/#/me/settings/ui");
    await expect(row(page, "语言 / Language")).toContainText("中文");
    await expect(row(page, "悬浮窗")).toHaveCount(0);
    await page.goto("/#/me/settings/about");
    await expect(row(page, "更新日志")).toBeVisible();
    await expect(row(page, "服务状态")).toHaveCount(0);
    await expect(row(page, "重新走一遍首次引导")).toHaveCount(0);
  });
});

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("an address without a group, or with one that doesn't exist, opens the page", async ({ page }) => {
      for (const address of ["#/settings", "#/me/settings", "#/me/settings/nonsense"]) {
        // Leaving for the wiki first takes the head off the screen. Otherwise the second and third
        // address could pass on what the one before had drawn.
        await page.goto("/#/wiki");
        await page.goto(`/${address}`);
        await expect(head(page), address).toBeVisible();
      }
    });

    test("who came into English by mistake can read the way back", async ({ page }) => {
      await page.goto("/?lang=en#/me/settings/ui");
      if (layout !== phone) await page.getByText("Notifications & display").click();
      // Part of the name is enough for `row`, and the label has 语言 in it in both languages, so the
      // row is found before and after the change.
      await row(page, "语言").getByRole("button").click();
      await expect(row(page, "语言")).toContainText("中文");
    });

    test("an older daemon's two ways of working stand in the row", async ({ page, daemon }) => {
      await daemon.overrule({ path: "/api/agency", method: "GET", body: { mode: "ask", default: "ask" } });
      await page.goto("/#/me/settings/vozud");
      const way = (name: string) =>
        page.getByRole("group", { name: "办事方式" }).getByRole("button", { name });
      await expect(way("重要的事问我")).toHaveAttribute("aria-pressed", "true");

      // The failure is limited to one POST, and the GET rule stays as it is. The refused change
      // has to leave the old choice pressed.
      await daemon.overrule({
        path: "/api/agency",
        method: "POST",
        status: 500,
        body: { error: "磁盘满了" },
        times: 1,
      });
      await way("分身全权").click();
      await expect(page.getByText("没改成：磁盘满了")).toBeVisible();
      await expect(way("重要的事问我")).toHaveAttribute("aria-pressed", "true");

      await daemon.overrule({ path: "/api/agency", method: "POST", body: { mode: "full" } });
      await way("分身全权").click();
      await expect(way("分身全权")).toHaveAttribute("aria-pressed", "true");
      await expect(way("重要的事问我")).toHaveAttribute("aria-pressed", "false");
    });
  });
}

test("what waits for a button stays chosen when the owner's name arrives late", async ({ page, daemon }) => {
  // These changes are only made on the page and not saved, so a redraw caused by the late status
  // could wipe them out.
  const flips = {
    account: () => page.getByRole("switch", { name: "开启远程访问" }).uncheck(),
    async vozud() {
      await page.getByRole("button", { name: "办事方式" }).click();
      await page.getByRole("button", { name: "加例外" }).click();
      await page.getByLabel("怎么办").selectOption("不许");
    },
  };
  const holds = {
    account: () => expect(page.getByRole("switch", { name: "开启远程访问" })).not.toBeChecked(),
    // The option was chosen by its label 不许; `deny` is the value behind it.
    vozud: () => expect(page.getByLabel("怎么办")).toHaveValue("deny"),
  };
  for (const group of ["account", "vozud"] as const) {
    await daemon.overrule({ path: "/api/a2a/status", held: true });
    await page.goto(`/#/me/settings/${group}`);
    // The second group differs from the first only after the `#`, so without a reload the status
    // might not be asked for again.
    await page.reload();
    await flips[group]();
    const answered = readIsOver(page, "/api/a2a/status");
    await daemon.clear();
    // The choice has to be checked after the late answer has been read, since before that nothing
    // could have undone it.
    await answered;
    await holds[group]();
  }
});
