// The account that pays for the models: how its money is written, how it is topped up, and who thinks with whose key.

import type { Page } from "@playwright/test";
import { DEFAULT_PASSWORD } from "../daemon/account/default-password";
import { asTimePasses, expect, follow, phone, test } from "./panel";

/**
 * These two are globals of the page's own scripts. The declarations give them types here; they can
 * be called just inside page.evaluate, where the code runs in the browser.
 */
declare function doLogout(): Promise<void>;
declare function bvFmtCny(cny: unknown, grains: unknown, rates: object): string;

test("an amount is written in one way, whatever the service sends", async ({ page }) => {
  await page.goto("/#/brivora-bill");
  // The yuan count first, and grains step in when they are zero or absent: 0 with 2500 grains
  // gives ¥2.50, a thousand to the yuan. 1.005 is stored slightly below its value, so plain
  // toFixed(2) would give 1.00 where 1.01 is wanted. -0.004 rounds to nothing and must lose its
  // minus. Without any readable number a dash is written, which is not the same as ¥0.00.
  const cases: [cny: unknown, grains: unknown, text: string][] = [
    [12.48, undefined, "¥12.48"],
    ["12.5", undefined, "¥12.50"],
    [-3, undefined, "-¥3.00"],
    [-0.004, undefined, "¥0.00"],
    [1.005, undefined, "¥1.01"],
    [-1.005, undefined, "-¥1.01"],
    [0, 2500, "¥2.50"],
    [undefined, -4980, "-¥4.98"],
    [0, 0, "¥0.00"],
    [undefined, 0, "¥0.00"],
    [null, null, "—"],
    ["", undefined, "—"],
    ["n/a", undefined, "—"],
  ];
  // All cases cross into the page in one call. The rates are an empty object, so the amounts must
  // come out right without any.
  const written = await page.evaluate((all) => all.map(([cny, grains]) => bvFmtCny(cny, grains, {})), cases);
  expect(written).toEqual(cases.map(([, , text]) => text));
});

/**
 * A locator is looked up afresh at each use, so this one also serves after the window was closed
 * and opened again.
 */
const dialog = (page: Page) => page.locator(".bv-recharge");
/**
 * This counts the checkout requests that reached the daemon, whatever the page shows. The tests
 * use it to prove that no second order was made.
 */
const orders = async (daemon: { requests: (path: string) => Promise<unknown[]> }) =>
  (await daemon.requests("/api/brivora/checkout")).length;

test("once money has come, no place on the page shows what there was before", async ({ page, daemon }) => {
  // Two times run here. The page's timers follow this clock, which must be installed before the
  // page loads, and the daemon's own time is moved on with daemon.wait.
  await page.clock.install();
  await page.goto("/#/brain");
  const available = page.locator("#va-usage b").nth(1);
  const before = await available.textContent();
  await page.getByRole("button", { name: "充值", exact: true }).click();
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  await expect(dialog(page)).toContainText("等待付款…");
  await daemon.wait(9000);
  // Each round gives the page three seconds to ask again and then looks for 300 ms. With the
  // usual, longer limit every round that comes too early would cost seconds of real time.
  await expect(async () => {
    await page.clock.runFor(3000);
    await expect(dialog(page)).toContainText("查看账单", { timeout: 300 });
  }).toPass();
  // The payment window knows of the money first. The amount behind it must change as well, with no
  // reload.
  await expect(available).not.toHaveText(before!);
  await expect(page.locator("#velagent-body")).toContainText((await available.textContent())!);
});

test.describe("on the phone", () => {
  test.use(phone);

  test("one press makes one order, and only credited money counts", async ({ page, daemon }) => {
    await page.clock.install();
    // With this outcome a payment is seen well before its money is credited, so the state in
    // between can be looked at.
    await daemon.play("pay", { outcome: "late" });
    await page.goto("/#/brivora-bill");
    await page.getByRole("button", { name: "充值", exact: true }).click();
    await dialog(page)
      .getByRole("button", { name: /^50 元/ })
      .click();
    // The answer is held back for 300 ms so that the second click of the double click falls into
    // the wait for the first. One order must come of it.
    await daemon.overrule({ path: "/api/brivora/checkout", delay: 300, times: 1 });
    await dialog(page).getByRole("button", { name: "微信支付" }).dblclick();
    await expect(dialog(page).getByRole("img", { name: "微信支付二维码" })).toBeVisible();
    expect(await orders(daemon)).toBe(1);

    await daemon.wait(9000);
    await expect(async () => {
      await page.clock.runFor(3000);
      // Paid isn't credited: nine seconds on, the window may say that the payment was made, but
      // not yet name an amount as arrived.
      await expect(dialog(page)).toContainText("已支付，等待入账…", { timeout: 300 });
    }).toPass();
    await dialog(page).getByRole("button", { name: "关闭" }).first().click();
    // Closing the window now raises a question. Choosing to wait must leave the order and its
    // polling as they were, which the credit below shows.
    await page.getByRole("button", { name: "继续等待" }).click();

    await daemon.wait(7 * 60_000);
    await expect(async () => {
      await page.clock.runFor(3000);
      await expect(dialog(page)).toContainText("已到账 ¥50.00", { timeout: 300 });
    }).toPass();
    await dialog(page).getByRole("button", { name: "查看账单" }).click();
    await expect(dialog(page)).toHaveCount(0);
    await expect(page.locator("#bv-bill")).toContainText("+¥50.00");
    expect(await orders(daemon)).toBe(1);
  });

  test("an order is still the one to pay after the phone has dropped its page", async ({ page, daemon }) => {
    await page.clock.install();
    await page.goto("/#/brivora-bill");
    const recharge = page.getByRole("button", { name: "充值", exact: true });
    const choose = dialog(page).getByRole("button", { name: "微信支付" });
    // The bill already has one such row before anything is paid. That is why dropped can wait for
    // the first of them, and why the new money makes two.
    const booked = page.locator("#bv-bill").getByText("+¥20.00", { exact: true });
    // One round makes an order, reloads the page while it is unpaid, and lets 15 seconds pass for
    // the daemon. The reload clears what scripts held in memory, so the page must find the order
    // again in another way.
    const dropped = async () => {
      await recharge.click();
      await choose.click();
      await expect(dialog(page)).toContainText("请用微信扫码支付¥20.00");
      await page.reload();
      await expect(booked.first()).toBeVisible();
      await daemon.wait(15_000);
    };
    await dropped();
    await page.clock.runFor(5000);
    await expect(booked, "the bill looks for it").toHaveCount(2);
    // Opening the window again must lead to the finished order and not to the packages, because
    // that order hasn't been acknowledged yet.
    await recharge.click();
    await expect(dialog(page)).toContainText("已到账 ¥20.00");
    await dialog(page).getByRole("button", { name: "完成" }).click();
    // The second round ends in an order that expired. Such an order is no longer to be paid, so
    // the window has to offer a new choice.
    await daemon.play("pay", { outcome: "expired" });
    await dropped();
    await recharge.click();
    await expect(choose, "another one is wanted").toBeEnabled();
    // Two rounds, two orders: neither the reloads nor the openings in between made another.
    expect(await orders(daemon)).toBe(2);
  });

  test("whoever signs in next gets no order of somebody else's", async ({ page }) => {
    await page.goto("/#/brivora-bill");
    const recharge = page.getByRole("button", { name: "充值", exact: true });
    const choose = dialog(page).getByRole("button", { name: "微信支付" });
    await recharge.click();
    await choose.click();
    await expect(dialog(page)).toContainText("请用微信扫码支付¥20.00");
    // The order is still unpaid when its owner signs out. The sign-in that follows uses the same
    // page, so whatever it had remembered of the order would still be at hand.
    await page.evaluate(() => doLogout());
    await page.getByLabel("密码", { exact: true }).fill(DEFAULT_PASSWORD);
    await page.keyboard.press("Enter");
    await recharge.click();
    // The button can be pressed, so the window shows packages again and not the code of the former
    // order.
    await expect(choose).toBeEnabled();
  });

  test("a payment page opens beside the order, which stays in sight", async ({ page, context, daemon }) => {
    // The link leads to a page of the daemon itself, so the new tab opens without a foreign
    // service.
    const code_url = `${daemon.url}/join`;
    const order = { out_trade_no: "T1", amount_cny: 20, qr_svg: "", qrcode_url: "", code_url };
    await daemon.overrule({ path: "/api/brivora/checkout", body: order });
    await page.goto("/#/brivora-bill");
    await page.getByRole("button", { name: "充值", exact: true }).click();
    await dialog(page).getByRole("button", { name: "微信支付" }).click();
    // The wait for the new page begins before the click, or its opening could be missed.
    const opened = context.waitForEvent("page");
    await dialog(page).getByRole("link", { name: "用微信打开" }).click();
    await expect(await opened).toHaveURL(code_url);
    await expect(dialog(page)).toContainText("T1");
  });
});

test("an order that got lost says so, and the next one is for what was chosen", async ({ page, daemon }) => {
  await page.goto("/#/brivora-bill");
  await page.getByRole("button", { name: "充值", exact: true }).click();
  const choice = dialog(page).getByRole("button", { name: /^50 元/ });
  await choice.click();
  // The line is cut after the daemon has done its part, so an order may exist there of which the
  // page got no answer.
  await daemon.overrule({ path: "/api/brivora/checkout", after: true, cut: true, times: 1 });
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  await expect(dialog(page)).toContainText("没拿到付款码。没有扣钱");
  await dialog(page).getByRole("button", { name: "重新选套餐" }).click();
  // The choice of 50 must survive the failure. Falling back to the package chosen at the start,
  // which is 20, would make the next order one for the wrong amount.
  await expect(choice).toHaveAttribute("aria-pressed", "true");
});

test("an order that gets no answer can soon be made again", async ({ page, daemon }) => {
  await page.clock.install();
  await daemon.overrule({ path: "/api/brivora/checkout", hang: true, times: 1 });
  await page.goto("/#/brivora-bill");
  await page.getByRole("button", { name: "充值", exact: true }).click();
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  // This waits until the order is really under way. If the clock jumped earlier, the time limit of
  // the request might not have begun.
  await expect(dialog(page).getByRole("button", { name: "下单中…" })).toBeDisabled();
  await page.clock.fastForward(20_000);
  await expect(dialog(page)).toContainText("没拿到付款码。没有扣钱");
  await dialog(page).getByRole("button", { name: "重新选套餐" }).click();
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  await expect(dialog(page)).toContainText("请用微信扫码支付");
  // The order that got no answer counts as well, so the two are that one and the repeated one.
  expect(await orders(daemon)).toBe(2);
});

test("an order whose answer finds the window closed is the one to pay when it is opened again", async ({
  page,
  daemon,
}) => {
  // No number of times is given, so every order would be held until the release. A second one
  // would therefore show in the count at the end.
  await daemon.overrule({ path: "/api/brivora/checkout", held: true });
  await page.goto("/#/brivora-bill");
  const recharge = page.getByRole("button", { name: "充值", exact: true });
  await recharge.click();
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  // Here Escape closes the window at once. The page has no order yet to ask about, unlike when a
  // code is already shown.
  await page.keyboard.press("Escape");
  await expect(dialog(page)).toHaveCount(0);
  await recharge.click();
  // Another choice would be overtaken by the answer.
  await expect(dialog(page).getByRole("button", { name: /^50 元/ })).toBeDisabled();
  await daemon.release();
  // The answer belongs to a window that is gone, yet the reopened one must take it over: 20 yuan,
  // the choice made before closing.
  await expect(dialog(page)).toContainText("请用微信扫码支付¥20.00");
  expect(await orders(daemon)).toBe(1);
});

test("an order that goes wrong says what to do, and is never made again by itself", async ({
  page,
  daemon,
  errors,
}) => {
  await page.clock.install();
  // Each outcome is paired with words that tell it from the others. The late one stands last
  // because its window is needed again after the loop.
  const outcomes: [outcome: string, says: string | RegExp][] = [
    ["failed", "银行没有放行这笔付款"],
    ["expired", "订单已过期"],
    ["other_owner", "这个订单不属于当前账户"],
    ["late", "5 分钟内未查到到账"],
  ];
  await page.goto("/#/brivora-bill");
  for (const [i, [outcome, says]] of outcomes.entries()) {
    await daemon.play("pay", { outcome });
    await page.getByRole("button", { name: "充值", exact: true }).click();
    await dialog(page).getByRole("button", { name: "微信支付" }).click();
    await expect(dialog(page)).toContainText("订单号");
    await daemon.wait(9000);
    await expect(async () => {
      // The late outcome shows after five minutes of the page's time, so it moves in steps of 100
      // seconds and gets there in a few rounds. The others need just a few polls.
      await page.clock.runFor(outcome === "late" ? 100_000 : 3000);
      await expect(dialog(page)).toContainText(says, { timeout: 300 });
    }).toPass();
    // One order for each outcome so far, so after the third there must be three. An order repeated
    // by the page itself would show at once, with the outcome as the message.
    expect(await orders(daemon), outcome).toBe(i + 1);
    // The window of the late order stays open, because the button that looks again is in it.
    if (outcome !== "late") await dialog(page).getByRole("button", { name: "关闭" }).last().click();
  }
  // Paid all the same: looking again finds the money of that very order.
  await daemon.wait(8 * 60_000);
  await dialog(page).getByRole("button", { name: "再查一次" }).click();
  await expect(dialog(page)).toContainText("已到账 ¥20.00");
  // Looking again asked about the fourth order and made no fifth.
  expect(await orders(daemon)).toBe(outcomes.length);
  // The order of another owner is answered with 403, which the browser reports as an error. Taking
  // it out of the list with splice also checks that it was the only one.
  expect(errors.splice(0)).toEqual([expect.stringContaining("403")]);
});

test("the question whether to leave an unpaid order goes away when the money is there", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/brivora-bill");
  await page.getByRole("button", { name: "充值", exact: true }).click();
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  await expect(dialog(page)).toContainText("订单号");
  // Once an order is shown, Escape asks before it closes. The polling has to go on behind the
  // question.
  await page.keyboard.press("Escape");
  const question = page.getByRole("dialog", { name: "订单还在等待付款" });
  await expect(question).toBeVisible();
  await daemon.wait(15_000);
  await expect(async () => {
    await page.clock.runFor(3000);
    await expect(dialog(page)).toContainText("已到账 ¥20.00", { timeout: 300 });
  }).toPass();
  // With the money there the question has lost its point, so it must go by itself. The window
  // under it stays and tells the amount.
  await expect(question).toHaveCount(0);
  await expect(dialog(page)).toBeVisible();
});

test("money that comes after the window was closed appears in the bill by itself", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/brivora-bill");
  await page.getByRole("button", { name: "充值", exact: true }).click();
  await dialog(page)
    .getByRole("button", { name: /^50 元/ })
    .click();
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  await expect(dialog(page)).toContainText("订单号");
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "仍然关闭" }).click();
  const bill = page.locator("#bv-bill");
  // The bill has to be drawn before the next check, which would also pass on an empty place.
  await expect(bill).toContainText("资金流水");
  await expect(bill).not.toContainText("+¥50.00");
  await daemon.wait(15_000);
  await expect(async () => {
    await page.clock.runFor(5000);
    await expect(bill).toContainText("+¥50.00", { timeout: 300 });
  }).toPass();
  // Nothing is looked for any more.
  const asked = async () => (await daemon.requests("/api/brivora/bill")).length;
  // The bill was asked for again and again until the money came. From here on the count must stand
  // still, even over 20 more seconds of the page's time.
  const atTheEnd = await asked();
  await page.clock.runFor(20_000);
  expect(await asked()).toBe(atTheEnd);
});

// The same order is followed in two ways, and each ends in another place: signing in again leads
// back to the window, and the bill shows a row with a plus.
for (const [way, says] of Object.entries({ 重新登录: "已到账 ¥50.00", 去账单确认: "+¥50.00" }))
  test(`a paid order that the account doesn't know just then is followed after ${way}`, async ({
    page,
    daemon,
  }) => {
    await page.clock.install();
    await daemon.play("pay", { outcome: "late" });
    await page.goto("/#/brivora-bill");
    await page.getByRole("button", { name: "充值", exact: true }).click();
    await dialog(page)
      .getByRole("button", { name: /^50 元/ })
      .click();
    await dialog(page).getByRole("button", { name: "微信支付" }).click();
    await expect(dialog(page)).toContainText("订单号");
    // Every question about an order gets this refusal until daemon.clear, though the order really
    // belongs to the account.
    await daemon.overrule({
      path: "/api/brivora/orders/*",
      status: 403,
      body: { error: "订单不属于当前账户", code: "ORDER_OWNER_MISMATCH" },
    });
    const press = dialog(page).getByRole("button", { name: way });
    await asTimePasses(page, () => dialog(page).textContent()).toContain("这个订单不属于当前账户");
    // The refusal is lifted before the press, so what the page asks afterwards finds the order
    // again.
    await daemon.clear();
    await press.click();
    // No button to pay means that the window hasn't gone back to the packages, where the paid
    // order could be paid a second time.
    await expect(dialog(page).getByRole("button", { name: "微信支付" })).toHaveCount(0);
    await daemon.wait(8 * 60_000);
    // The heading is meant for the window and the row for the bill. One locator covers both, and
    // exactly one match may carry the amount.
    await asTimePasses(page, () => page.locator("h3, .bv-row", { hasText: says }).count()).toBe(1);
    expect(await orders(daemon)).toBe(1);
  });

test("packages that were read too long ago are read again, without an order", async ({
  page,
  daemon,
  errors,
}) => {
  await page.goto("/#/brivora-bill");
  await page.getByRole("button", { name: "充值", exact: true }).click();
  await expect(dialog(page)).toContainText("100 元");
  // Only the daemon's time moves, so the page doesn't notice that its packages have become too
  // old. It learns that from the refusal of the order.
  await daemon.wait(31 * 60_000);
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  // The page has read the packages again but ordered nothing by itself, since the choice may no
  // longer be the same. It takes another press.
  await expect(dialog(page)).toContainText("已自动取新的会话，请重新选择套餐。");
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  await expect(dialog(page)).toContainText("订单号");
  expect(errors.splice(0)).toEqual([expect.stringContaining("409")]);
});

test("packages that there weren't are there the next time", async ({ page, daemon }) => {
  // The empty list is sent once. The second opening therefore shows whether the page asks again or
  // keeps the emptiness.
  await daemon.overrule({ path: "/api/brivora/packages", body: { packages: [] }, times: 1 });
  await page.goto("/#/brivora-bill");
  const recharge = page.getByRole("button", { name: "充值", exact: true });
  await recharge.click();
  await expect(dialog(page)).toContainText("没有可选套餐");
  await page.keyboard.press("Escape");
  await recharge.click();
  await expect(dialog(page)).toContainText("100 元");
});

test("a balance that doesn't come holds back neither the bill nor a recharge", async ({ page, daemon }) => {
  // The balance never gets an answer here. Bill and packages must not wait for it, or the page
  // would stay blank for as long.
  await daemon.overrule({ path: "/api/brivora/balance", hang: true });
  await page.goto("/#/brivora-bill");
  await expect(page.getByText("近 7 天每日消费")).toBeVisible();
  await page.getByRole("button", { name: "充值", exact: true }).click();
  await expect(dialog(page)).toContainText("100 元");
});

const save = (page: Page) => page.locator(".brain-save button");

test("a brain that couldn't be read is read again with its account", async ({ page, daemon }) => {
  // Just the first reading fails. The retry must fetch the account too, and not merely the
  // settings, so the amount spent today is looked for.
  await daemon.overrule({ path: "/api/config/velagent", status: 500, times: 1 });
  await page.goto("/#/brain");
  await page.getByRole("button", { name: "重试" }).click();
  await expect(page.locator("#velagent-body")).toContainText("今天已花 ¥");
});

test("the account and the own key each have their models, and a key is never shown again", async ({
  page,
  daemon,
  errors,
}) => {
  await daemon.play("account", { state: "unavailable", reason: "dial tcp: timeout" });
  await page.goto("/#/brain");
  const body = page.locator("#velagent-body");
  await expect(body).toContainText("澄枢账户（未就绪）");
  await body.getByRole("button", { name: "重试连接" }).click();
  await expect(body).toContainText("正在连接澄枢账户…");
  await daemon.wait(3000);
  // The account becomes ready in the daemon's time, and it is this press that makes the page look
  // again.
  await body.getByRole("button", { name: "刷新" }).click();
  await expect(body.locator("#va-model")).toContainText("均衡 4 · 输入 ¥0.5 / 输出 ¥2 每百万");

  await body.getByText("自带 DeepSeek key").click();
  // Without a key no list of models can be had, so the model is a field to fill in. Once the key
  // is saved, the list takes its place.
  await expect(body.getByPlaceholder("无法获取清单，手填模型 ID")).toBeVisible();
  await save(page).click();
  await expect(body).toContainText("请先填入 DeepSeek API Key");
  await body.getByLabel("DeepSeek API Key").fill("sk-secret-5678");
  await save(page).click();
  await expect(body).toContainText("已保存，即时生效");
  // Of the saved key the field shows the last four characters behind an ellipsis. The check of the
  // page's markup below wouldn't cover this, because what stands in a field isn't part of it.
  await expect(body.getByLabel("DeepSeek API Key")).toHaveValue("…5678");
  await expect(body.locator("#va-model")).toContainText("DeepSeek Chat");
  expect(await page.content()).not.toContain("secret");
  // The models of an account that wasn't there.
  expect(errors.splice(0)).toEqual([expect.stringContaining("502")]);
});

test("a new key whose answer gets lost is looked up, and not called a failure", async ({ page, daemon }) => {
  const rotate = "/api/brivora/rotate";
  await page.goto("/#/brain");
  const press = async () => {
    await page.getByRole("button", { name: "重新生成 Key" }).click();
    await page.getByRole("dialog").getByRole("button", { name: "重新生成" }).click();
  };
  // This time the line is cut before anything was done, so calling it a failure is right. The next
  // round is cut after the key was renewed, and looks the same to the page until it asks.
  await daemon.overrule({ path: rotate, cut: true });
  await press();
  await expect(page.getByText("重新生成失败：连不上澄枢")).toBeVisible();
  await daemon.overrule({ path: rotate, cut: true, after: true });
  await press();
  await expect(page.getByText(/^已重新生成 Key（…/)).toBeVisible();
  // The ending of the old key must be gone from the page, so the message of success alone isn't
  // enough.
  await expect(page.locator(".bv-key")).not.toContainText("3f9a");
});

test("of two sources chosen quickly the last one counts", async ({ page, daemon }) => {
  await page.goto("/#/brain");
  const [account, ownKey] = ["澄枢账户", "自带 DeepSeek key"].map((name) =>
    page.locator(".bv-sources label", { hasText: name }),
  );
  await daemon.overrule({ path: "/api/brivora/source", held: true, times: 1 });
  await ownKey!.click();
  // The first choice has to reach the daemon before the second is clicked. Otherwise the page
  // might send just the last one, and there would be no order of answers to test.
  await expect.poll(() => daemon.requests("/api/brivora/source")).toHaveLength(1);
  await account!.click();
  await daemon.release();
  await expect(page.getByText(/^已切到澄枢账户/)).toBeVisible();
  await expect(page.getByText(/^已切到自带/)).toHaveCount(0);
  await expect(account!.getByRole("radio")).toBeChecked();
  const sent = (await daemon.requests("/api/brivora/source")).map(({ body }) => body);
  // Both choices are sent, in the order of the clicks, so the daemon ends up with the same source
  // that the page shows.
  expect(sent).toEqual([{ source: "own_key" }, { source: "brivora" }]);
});

test("when the last of two sources is refused, the one that holds shows", async ({ page, daemon }) => {
  await page.goto("/#/brain");
  const [account, ownKey] = ["澄枢账户", "自带 DeepSeek key"].map((name) =>
    page.locator(".bv-sources label", { hasText: name }),
  );
  const path = "/api/brivora/source";
  await daemon.overrule({ path, held: true, times: 1 });
  await ownKey!.click();
  await expect.poll(() => daemon.requests(path)).toHaveLength(1);
  await account!.click();
  // The refusal is set after the click and still meets the second choice, because that one isn't
  // sent until the first has its answer. It must stand before the release.
  await daemon.overrule({ path, status: 409, body: { error: "账户还没就绪" } });
  await daemon.release();
  await expect(page.getByText(/账户还没就绪/)).toBeVisible();
  // The first choice went through and the second didn't, so the page has to show the own key, and
  // neither the last click nor the source from before both.
  await expect(ownKey!.getByRole("radio")).toBeChecked();
});

test("in English a source that nobody knows is told in English", async ({ page, daemon }) => {
  // The answer is a success in form but names a source that isn't one of the two the page offers.
  // The message for it must be in the language of the page.
  await daemon.overrule({ path: "/api/brivora/source", body: { source: "host" } });
  await page.goto("/?lang=en#/brain");
  await page.locator(".bv-sources label", { hasText: "Your own DeepSeek key" }).click();
  await expect(page.getByText("The service named an unknown source: host")).toBeVisible();
  await expect(page.locator(".toast")).not.toContainText("后端");
});

test("the card of a turn that ran out of money tells the balance of now", async ({ page, daemon }) => {
  const [spent, later] = [
    [-4.98, "-¥4.98"],
    [20, "¥20.00"],
  ] as const;
  // Both units are sent and must agree, a thousand grains to the yuan, since an amount may be
  // written from either.
  const balance = (available_cny: number) =>
    daemon.overrule({
      path: "/api/brivora/balance",
      body: { available_cny, available_grains: available_cny * 1000, updated_at: "2026-12-22T08:00:00Z" },
    });
  // The page first learns of 12 yuan. The cards below must not show this older amount, nor the one
  // from the round before.
  await balance(12);
  await page.goto("/#/brivora-bill");
  await expect(page.locator(".bv-hero")).toContainText("¥12.00");
  const failed = { dir: "out", kind: "text", body: "账户余额不足", error_kind: "brivora_quota_exhausted" };
  for (const [i, [yuan, text]] of [spent, later].entries()) {
    await balance(yuan);
    // The failed turn comes with empty error_data, so the card can't take a balance from the
    // message and has to ask for it. Each round has another minute in its time, which makes it
    // another turn.
    await daemon.overrule({
      path: "/api/autonomy/chat",
      method: "GET",
      body: { conv_id: "c-1", messages: [{ ...failed, ts: `2026-12-22T08:0${i}:00Z`, error_data: {} }] },
    });
    await follow(page, "#/chat/__vozud__");
    await expect(page.locator(".account-card")).toContainText(`可用 ${text}`);
    // Leaving after the first round makes the next one a new visit. After the last round the page
    // stays on the chat, because the recharge starts from its card.
    if (yuan === spent[0]) await follow(page, "#/changelog");
  }
  // Its owner tops up from there.
  await balance(70);
  await page.getByRole("button", { name: "去充值" }).click();
  await dialog(page)
    .getByRole("button", { name: /^50 元/ })
    .click();
  await dialog(page).getByRole("button", { name: "微信支付" }).click();
  await expect(dialog(page).getByRole("img", { name: "微信支付二维码" })).toBeVisible();
  await daemon.wait(7 * 60_000);
  await expect(dialog(page)).toContainText("已到账");
  // The card was drawn with ¥20.00 and must change in place once the money has arrived.
  await expect(page.locator(".account-card")).toContainText("可用 ¥70.00");
});

test("a phone that wakes up before its network shows the balance of now", async ({
  page,
  context,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/brivora-bill");
  await expect(page.getByText("可用余额")).toBeVisible();
  await daemon.overrule({ path: "/api/brivora/balance", body: { available_cny: 3.21 } });
  // The order imitates the waking: first no network, then a jump of 26 hours, and one more second
  // in which whatever is due runs and fails. Only then does the network return, and the page must
  // try again.
  await context.setOffline(true);
  await page.clock.fastForward("26:00:00");
  await page.clock.runFor(1000);
  await context.setOffline(false);
  await expect(page.getByText("¥3.21")).toBeVisible();
});

test("what the own key still has is asked for at every visit", async ({ page, daemon }) => {
  await daemon.play("account", { source: "own_key", has_own_key: true });
  await page.goto("/#/changelog");
  // The second round is the one that tests: it must show ¥0.12 and not the ¥30.00 of the visit
  // before. Going to the changelog in between makes it a new visit.
  for (const text of ["¥30.00", "¥0.12"]) {
    const body = { key_set: true, supported: true, text };
    await daemon.overrule({ path: "/api/config/velagent/balance", body });
    await follow(page, "#/brain");
    await expect(page.locator(".bv-own")).toContainText(text);
    await follow(page, "#/changelog");
  }
});

test("an own key that isn't there yet is asked for", async ({ page }) => {
  await page.goto("/#/brain");
  await page.locator(".bv-sources label", { hasText: "自带 DeepSeek key" }).click();
  // The switch itself succeeds without a key. So the page must say at once what is still to be
  // done, and the current source keeps the warning in sight.
  await expect(page.getByText("已切到自带 key，还要填上 Key 才能用")).toBeVisible();
  await expect(page.locator(".bv-current")).toContainText("还没有 Key，填好之前每一轮都会报错");
});

test("what a save got through stays, and the next press sends the rest", async ({ page, daemon }) => {
  await page.goto("/#/brain");
  const body = page.locator("#velagent-body");
  await body.getByText("选择一个").click();
  await body.getByLabel("选择宿主").selectOption({ label: "WorkBuddy" });
  await body.getByLabel("WorkBuddy API Key").fill("wb-1234");
  await body.locator("#va-mdl-default").fill("own-model");
  // A save consists of several requests, and the one with the models comes last. It fails once,
  // when the key and the runner have already been stored.
  await daemon.overrule({
    path: "/api/config/models",
    method: "POST",
    status: 500,
    body: { error: "磁盘满了" },
    times: 1,
  });
  await save(page).click();
  await expect(body).toContainText("保存失败：磁盘满了");
  // What wasn't stored stays in its field as typed, while the stored key already appears
  // shortened. The form thus shows which part is still open.
  await expect(body.locator("#va-mdl-default")).toHaveValue("own-model");
  await expect(body.getByLabel("WorkBuddy API Key")).toHaveValue("…1234");

  await save(page).click();
  await expect(body).toContainText("已保存，即时生效");
  // The same paths are also read with GET, so only what was written is kept.
  const sent = (await daemon.requests("/api/config/*")).filter(({ method }) => method === "POST");
  // Names of fields are compared, not their values. The first press sends key, runner and models,
  // and the second sends the models alone, which makes four. A page that began from the start
  // would send six.
  expect(
    sent.map(({ path, body }) => [path.replace("/api/config/", ""), Object.keys(body as object)]),
  ).toEqual([
    ["velagent", ["workbuddy_api_key"]],
    ["velagent/runner", ["runner"]],
    ["models", ["runner", "default", "stages"]],
    ["models", ["runner", "default", "stages"]],
  ]);
});
