// The bill by the service's days, and the cost centre with a year of sessions.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { expect, phone, test } from "./panel";

/**
 * Both are globals of the page. The declarations only let the callbacks given to page.evaluate
 * type-check; called from the test process itself they would be undefined.
 */
declare function usageSetQuery(text: string): void;
declare function usageSetSort(key: string): void;

test.describe("west of Beijing", () => {
  // In December New York is at UTC-5 and Beijing at UTC+8, thirteen hours apart. So 17:30Z is
  // 01:30 on the 22nd there and 12:30 on the 21st here, which tells a day cut by one clock from a
  // day cut by the other.
  test.use({ timezoneId: "America/New_York" });

  test("the bill's days are the service's, its times are local", async ({ page, daemon }) => {
    const period = { count: 0, spend_cny: 0, topup_cny: 0, partial: true };
    const movement = { type: "usage", amount_cny: -1.5 };
    await daemon.overrule({
      path: "/api/brivora/bill*",
      body: {
        transactions: [
          // Already the 22nd in Beijing, and still the 21st in New York.
          { ...movement, created_at: "2026-12-21T17:30:00Z", external_id: "after-midnight" },
          { ...movement, created_at: "2026-12-21T15:30:00Z", external_id: "before-midnight" },
        ],
        summary: {
          today: { ...period, count: 200, spend_cny: 1.5 },
          yesterday: { ...period, count: 1, spend_cny: 1.5 },
          last_7d: { ...period, count: 2, spend_cny: 3 },
          daily: [
            { ...period, date: "2026-12-20" },
            { ...period, date: "2026-12-21", count: 1, spend_cny: 1.5 },
            { ...period, date: "2026-12-22", count: 1, spend_cny: 1.5, partial: false },
          ],
          coverage: { truncated: true, window: 200, from_at: "2026-12-21T15:30:00Z", from: "2026-12-21" },
        },
      },
    });
    await page.goto("/#/brivora-bill");
    const bill = page.locator("#bv-bill");
    // The window starts at 15:30Z, which is 23:30 in Beijing; by the browser's own clock it would
    // read 10:30.
    await expect(bill).toContainText("目前只够覆盖12/21 23:30 之后");
    // There were more than the service shows.
    await expect(bill.locator(".bv-tile").first()).toContainText("200+ 笔");
    await expect(bill.locator(".bv-row")).toHaveCount(2);
    // The transaction of 17:30Z belongs to this day by the service's calendar. Were days cut by
    // the browser's zone, both rows would fall on the 21st and none would be left here.
    await bill.getByRole("button", { name: "12/22" }).click();
    await expect(bill.locator(".bv-row")).toHaveCount(1);
    // The same row shows its time by the browser's clock: 17:30Z less five hours.
    await expect(bill.locator(".bv-row")).toContainText(["12-21 12:30"]);
    await expect(bill.locator(".bv-row")).toContainText(["after-midnight"]);
    // Days outside the window have no sum at all, not a sum of nothing.
    await bill.getByRole("button", { name: "12/20" }).click();
    // The day was drawn with a count of 0, yet it lies before the window's start, so a message
    // stands in for a sum, and the list isn't emptied either.
    await expect(page.getByText("的数据没有覆盖到")).toBeVisible();
    await expect(bill.locator(".bv-row")).toHaveCount(1);
  });
});

test("the days of the bill stand as high as what they cost", async ({ page }) => {
  await page.goto("/#/brivora-bill");
  const days = page.locator(".bv-day[aria-pressed]");
  await expect(days.first()).toBeVisible();
  // evaluateAll doesn't wait for anything, hence the check for a visible day before it. Costs and
  // heights are read in one go, so they belong to the same drawing. A day whose title names no
  // cost fails here on the missing match.
  const drawn = await days.evaluateAll((all) =>
    all.map((day) => ({
      cost: Number(/消费 ¥([\d.]+)/.exec((day as HTMLElement).title)![1]),
      height: day.querySelector("i")!.offsetHeight,
    })),
  );
  const [cost, height] = [
    Math.max(...drawn.map((day) => day.cost)),
    Math.max(...drawn.map((day) => day.height)),
  ];
  // One digit of precision allows a difference below 0.05. With a tallest bar of 40 pixels, a day
  // of half the highest cost may stand 19 to 21 pixels high, which leaves room for offsetHeight
  // being whole pixels.
  for (const day of drawn) expect(day.height / height).toBeCloseTo(day.cost / cost, 1);
});

/**
 * Gives the bodies of the saves alone; the page also reads its limits from this path, and those
 * requests have to be left out. Callers take the last entry for the latest save.
 */
async function savedLimits(daemon: Daemon): Promise<unknown[]> {
  const requests = await daemon.requests("/api/token-budget");
  return requests.filter(({ method }) => method === "POST").map(({ body }) => body);
}

test("limits are set in millions, and typed ones survive a look at something else", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/usage");
  const budget = page.locator(".budget");
  await expect(budget).toContainText("已用尽：数据采集");
  await budget.getByRole("button", { name: "设置额度" }).click();
  await budget.getByLabel("主人聊天").fill("0.5");
  // The typed value isn't saved yet. It has to outlive a switch of the account, a change of the
  // range and a trip to another page, since it would be lost if a new drawing filled the field
  // from the saved limits.
  await page.getByRole("button", { name: "澄枢账户", exact: true }).first().click();
  await expect(budget.getByLabel("主人聊天")).toHaveValue("0.5");
  await page.getByRole("button", { name: "近 7 天" }).click();
  await expect(page).toHaveURL(/7d$/);
  await expect(budget.getByLabel("主人聊天")).toHaveValue("0.5");
  await page.goto("/#/changelog");
  await page.goBack();
  await expect(budget.getByLabel("主人聊天")).toHaveValue("0.5");
  await expect(budget).toContainText("还没保存");
  // The hold has to be there before the press, so that the save is still under way when the owner
  // leaves. The message then has to appear on a page that has no budget card.
  await daemon.overrule({ path: "/api/token-budget", held: true });
  await budget.getByRole("button", { name: "保存" }).click();
  await page.goto("/#/changelog");
  await daemon.clear();
  await expect(page.getByText("每日 Token 额度已保存")).toBeVisible();
  await page.goBack();
  await expect(budget).toContainText("/ 上限 500K");
  // Only the chat limit was typed, 0.5 million. The total and the limit of collect go along
  // unchanged, so a save of one field doesn't wipe the others.
  expect((await savedLimits(daemon)).at(-1)).toMatchObject({
    daily_total: 20_000_000,
    by_module: { chat: 500_000, collect: 5000 },
  });
  // Nothing would be lost any more.
  const asked: string[] = [];
  // Once a listener is there, Playwright leaves the dialog to it, and the reload would hang if it
  // weren't accepted. With everything saved the page must not ask before it is left.
  page.on("dialog", (dialog) => {
    asked.push(dialog.type());
    return dialog.accept();
  });
  await page.reload();
  expect(asked).toEqual([]);
});

test("while limits are being saved nothing more can be typed that would be lost", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/usage");
  const budget = page.locator(".budget");
  await budget.getByRole("button", { name: "设置额度" }).click();
  await budget.getByLabel("全天总量").fill("47");
  // Only the POST is held. Reads are still answered, so the card can be drawn anew for another
  // range while the save is pending, and the lock has to survive that.
  await daemon.overrule({ path: "/api/token-budget", method: "POST", held: true });
  await budget.getByRole("button", { name: "保存" }).click();
  await page.getByRole("button", { name: "全部", exact: true }).first().click();
  await expect(page).toHaveURL(/all$/);
  const other = budget.getByLabel("主人聊天");
  // Focusing a disabled field does nothing and raises no error, so a field that stays without
  // focus is one that can't be typed into.
  await other.focus();
  await expect(other).not.toBeFocused();
  await daemon.clear();
  await expect(page.getByText("每日 Token 额度已保存")).toBeVisible();
  await expect(budget).toContainText("/ 上限 47M");
});

test("saving one limit leaves that of a part alone that has come since", async ({ page, daemon }) => {
  await page.goto("/#/usage");
  const budget = page.locator(".budget");
  await budget.getByRole("button", { name: "设置额度" }).click();
  // The new part is a copy of a real one with another key and limit, so it has every field the
  // page may read.
  const known = await (await page.request.get("/api/token-budget")).json();
  const modules = [...known.modules, { ...known.modules[0], key: "calls", limit: 7000 }];
  // This comes after the form was opened, so the form was drawn without the new part. The page can
  // learn of it only by reading the limits again before it saves. The POST isn't overruled and
  // arrives as usual.
  await daemon.overrule({ path: "/api/token-budget", method: "GET", body: { ...known, modules } });
  await budget.getByLabel("全天总量").fill("47");
  await budget.getByRole("button", { name: "保存" }).click();
  await expect(page.getByText("每日 Token 额度已保存")).toBeVisible();
  // An array has to match in length too, so this also says that there was exactly one save.
  expect(await savedLimits(daemon)).toMatchObject([{ by_module: { calls: 7000 } }]);
});

test("a limit that is no plain number is refused, and a small one is shown and can be taken away", async ({
  page,
  daemon,
}) => {
  // The figures of the usage never arrive, and the limits must still be open to editing without
  // them.
  await daemon.overrule({ path: "/api/usage*", hang: true });
  await page.goto("/#/usage");
  const budget = page.locator(".budget");
  const field = budget.getByLabel("主人聊天");
  const save = budget.getByRole("button", { name: "保存" });
  await budget.getByRole("button", { name: "设置额度" }).click();
  // A number with a Chinese unit, one with a full-width comma, and an exponent that was never
  // finished. They are typed key by key, so the field sees what it would see from an owner.
  for (const text of ["20万", "0，5", "5e"]) {
    await field.fill("");
    await field.pressSequentially(text);
    await save.click();
    // Messages of the earlier rounds may still be on the page, hence the last one.
    await expect(page.getByText("请填普通数字，单位是百万 token").last()).toBeVisible();
    await expect(field).toBeFocused();
  }
  expect(await savedLimits(daemon)).toEqual([]);
  for (const [text, tokens] of [
    ["0.003", 3000],
    ["0", 0],
  ] as const) {
    await field.fill(text);
    await field.press("Enter");
    // The form closes when the save is through; reading the requests before that could miss it.
    await expect(save).toHaveCount(0);
    expect((await savedLimits(daemon)).at(-1)).toMatchObject({ by_module: { chat: tokens } });
    await budget.getByRole("button", { name: "设置额度" }).click();
    // 0.003 million is 3000 and comes back as it was typed. A limit of 0 means none, so its field
    // is empty when the form opens again.
    await expect(field).toHaveValue(tokens ? text : "");
  }
});

test("two tabs that each set a limit leave both", async ({ page, context, daemon }) => {
  const other = await context.newPage();
  const tabs = [
    [page, "主人聊天"],
    [other, "替你应答"],
  ] as const;
  // Both forms are opened before either is saved, so the second tab starts from limits that don't
  // have the first one's change.
  for (const [tab] of tabs) {
    await tab.goto("/#/usage");
    await tab.getByRole("button", { name: "设置额度" }).click();
  }
  for (const [tab, module] of tabs) {
    await tab.getByLabel(module).fill("1");
    await tab.getByRole("button", { name: "保存" }).click();
    await expect(tab.getByText("每日 Token 额度已保存")).toBeVisible();
  }
  // The last save is the second tab's. It has to carry the chat limit set in the first, or that
  // one would be overwritten by what the tab had loaded.
  expect((await savedLimits(daemon)).at(-1)).toMatchObject({
    by_module: { chat: 1_000_000, a2a: 1_000_000, collect: 5000 },
  });
});

test.describe("after a busy year", () => {
  test.use({ daemonOptions: ["--many"] });

  // Opened details are rows of the same table body and would spoil the count.
  const rows = (page: Page) => page.locator("#usage-rows tbody tr:not(.details)");

  test("ten thousand sessions are searched and sorted at once", async ({ page }) => {
    await page.goto("/#/usage/all");
    await expect(rows(page)).toHaveCount(50);
    // Within the press itself, however busy the machine is, and never more rows than one can look through.
    const found = await page.evaluate(() => {
      const steps = [() => usageSetQuery("codex"), () => usageSetSort("cost"), () => usageSetQuery("")];
      return steps.map((step) => {
        step();
        return [...document.querySelectorAll("#usage-rows tbody tr:not(.details)")].map(
          (row) => row.textContent!,
        );
      });
    });
    expect(found.map(({ length }) => length)).toEqual([50, 50, 50]);
    // The second list was sorted while the search was still on, so sorting mustn't drop it. The
    // third, with the search emptied, has to hold other sessions again.
    for (const row of [...found[0]!, ...found[1]!]) expect(row).toContain("Codex");
    expect(found[2]!.every((row) => row.includes("Codex"))).toBe(false);
    await page.getByPlaceholder("搜类型 / 模型 / 会话 ID").fill("没有这样的会话");
    await expect(page.locator("#usage-rows")).toContainText("没有符合条件的会话");
  });

  test.describe("on the phone, in English", () => {
    test.use(phone);

    test("sessions are counted in English, and found by the words that stand there", async ({ page }) => {
      await page.goto("/?lang=en#/me/settings/usage");
      await page.getByRole("button", { name: "All", exact: true }).first().click();
      const list = page.locator("#usage-rows");
      // At least a thousand, with the comma of English numbers: "1,234 items" fits, "999 items"
      // doesn't.
      await expect(list).toContainText(/^\d+,\d{3} items/);
      // Typed in lower case and in English, so the search has to go by the translated label and
      // ignore case.
      await page.getByPlaceholder("Search kind, model or session ID").fill("your chats");
      await expect(list.locator(".usage-card").first()).toContainText("Your chats");
    });
  });
});

test.describe("on the phone", () => {
  test.use(phone);

  test("the search of the sessions stays where it is while new figures are drawn", async ({
    page,
    daemon,
  }) => {
    await page.goto("/#/usage");
    const search = page.locator("#usage-q");
    await search.scrollIntoViewIfNeeded();
    await search.tap();
    const top = async () => (await search.boundingBox())!.y;
    const before = await top();
    // A real report with one number changed to something easily found. It is overruled only after
    // the first drawing, so 777 on the page proves that new figures were drawn.
    const report = await (await page.request.get("/api/usage?range=today")).json();
    report.summary.session_count = 777;
    await daemon.overrule({ path: "/api/usage*", body: report });
    await page.evaluate(() => dispatchEvent(new Event("online")));
    await expect(page.getByText("777")).toBeVisible();
    // Not even one pixel of movement is allowed; a field that slips while it is being typed into
    // is what this guards against.
    expect(await top()).toBe(before);
    await expect(search).toBeFocused();
  });
});
