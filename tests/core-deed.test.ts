// The owner learns how everything went that they have asked for: where they are, and never more than is known.

import type { Page } from "@playwright/test";
import type { Daemon, Overrule } from "./daemon";
import { withPages } from "./modules";
import { asTimePasses, desktop, expect, follow, phone, test } from "./panel";

/**
 * A part of the name is enough here, unlike with `exact`, so no two buttons of the page may share
 * the words that are given.
 */
const press = (page: Page, name: string) => page.getByRole("button", { name }).click();
const toast = (page: Page) => page.locator("#toasts");
const sent = (daemon: Daemon, what: string) => daemon.requests(`/api/post/${what}`);

/**
 * Sets what the page reads as its count. A later rule goes before an earlier one, so a test can
 * call this again to change the number midway.
 */
const letters = (daemon: Daemon, sent: number) =>
  daemon.overrule({ path: "/api/post", method: "GET", body: { sent } });

test.beforeEach(async ({ page, daemon }) => {
  await withPages(page, "core-deed");
  // The broad rule comes first and the count after it, since an answer of `ok` alone holds no
  // `sent`.
  await daemon.overrule({ path: "/api/post*", body: { ok: true } });
  await letters(daemon, 0);
});

/**
 * Waits for a count of 0, so a test that starts with another number has to open the page itself.
 */
const openPost = async (page: Page) => {
  await page.goto("/#/post");
  await expect(page.getByText("寄出过 0 封")).toBeVisible();
};

/**
 * One refusal in three wordings. A sentence from the daemon can stand alone where the owner is,
 * but "HTTP 500" needs "信没寄出" before it. On the button there is "失败" instead, and elsewhere the
 * page's name leads.
 */
const refusals: [string, Partial<Overrule>, { here: string; onButton: string; elsewhere: string }][] = [
  [
    "a sentence",
    { status: 409, body: { error: "邮筒满了" } },
    { here: "邮筒满了", onButton: "失败：邮筒满了", elsewhere: "邮局 · 信没寄出：邮筒满了" },
  ],
  [
    "a number",
    { status: 500, body: {} },
    { here: "信没寄出：HTTP 500", onButton: "失败：HTTP 500", elsewhere: "邮局 · 信没寄出：HTTP 500" },
  ],
];

test("in English the daemon's Chinese reason doesn't stand alone", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/post/letter", status: 409, body: { error: "邮筒满了" } });
  await page.goto("/?lang=en#/post");
  await press(page, "寄信");
  // The Chinese page shows "邮筒满了" alone for the same refusal. Here the page's own words about what
  // failed have to come before it.
  await expect(toast(page)).toHaveText("信没寄出：邮筒满了");
});

for (const [name, refusal, said] of refusals) {
  test.describe(`refused with ${name}`, () => {
    test("a toast says why, or the line of the form; with the name of the page once the owner is elsewhere", async ({
      page,
      daemon,
    }) => {
      await daemon.overrule({ path: "/api/post/letter", ...refusal });
      await openPost(page);
      await press(page, "寄信");
      // Exact, or the short sentence would also be found inside the longer wording meant for other
      // pages.
      await expect(toast(page).getByText(said.here, { exact: true })).toBeVisible();
      // It isn't said any more while it is tried again.
      await daemon.overrule({ path: "/api/post/letter", ...refusal, held: true, times: 1 });
      await press(page, "寄信");
      await expect.poll(() => sent(daemon, "letter")).toHaveLength(2);
      // Counted at one moment, without waiting: the second request is out and held, so the old
      // reason must be gone already.
      expect(await toast(page).getByText(said.here, { exact: true }).count()).toBe(0);
      await daemon.release();
      await expect(toast(page).getByText(said.here, { exact: true })).toBeVisible();
      // The held rule was good for one request, so this one is refused at once by the rule from
      // the start of the test.
      await press(page, "寄挂号");
      await expect(page.locator("#why")).toHaveText(said.here);

      // No `times` here, because the requests of both rounds must be held.
      await daemon.overrule({ path: "/api/post/letter", ...refusal, held: true });
      for (const button of ["寄信", "寄挂号"]) {
        await openPost(page);
        // Requests of earlier rounds stay in the list, so the test waits for one more than there
        // were.
        const before = (await sent(daemon, "letter")).length;
        await press(page, button);
        await expect.poll(() => sent(daemon, "letter")).toHaveLength(before + 1);
        await follow(page, "#/changelog");
        // The answer may come only when the page has really gone. Otherwise the failure could
        // still be told in the wording for the page itself.
        await expect(page.getByRole("heading", { name: "邮局" })).toHaveCount(0);
        await daemon.release();
        // Both buttons end in a toast, as the line of the form has gone with its page.
        await expect(toast(page).getByText(said.elsewhere, { exact: true })).toBeVisible();
        // Clears the toast, or the second round would find the one from the first.
        await page.reload();
      }
    });

    test.describe("phone", () => {
      test.use(phone);
      test("the button itself says why, until something is typed", async ({ page, daemon }) => {
        await daemon.overrule({ path: "/api/post/letter", ...refusal, held: true });
        await openPost(page);
        await press(page, "寄快递");
        await expect(page.getByRole("button", { name: "在寄…" })).toBeDisabled();
        await daemon.release();
        // Enabled again, so that the owner can try once more from the very button that tells the
        // reason.
        await expect(page.getByRole("button", { name: said.onButton })).toBeEnabled();
        await page.getByLabel("收信人").fill("妈");
        await expect(page.getByRole("button", { name: "寄快递" })).toBeVisible();
      });
    });
  });
}

/**
 * None of these tells whether the request was carried out. The 504 and the 503 have a status like
 * the 500 among the refusals, but they come from something on the way, so they mustn't count as a
 * refusal.
 */
const losses: Record<string, Partial<Overrule>> = {
  "never comes": { cut: true },
  "breaks off in its middle": { text: '{"ok": tr' },
  "a proxy gives up waiting for": { status: 504, text: "<html>" },
  "is lost with the computer that was to give it": {
    delay: 700,
    status: 503,
    headers: { "X-Quazel-Tunnel": "offline" },
  },
};
for (const [name, loss] of Object.entries(losses)) {
  test(`an answer that ${name} is looked up, or the page shows how things stand`, async ({
    page,
    daemon,
  }) => {
    await page.clock.install();
    await openPost(page);
    await daemon.overrule({ path: "/api/post/parcel", ...loss });
    // Both requests fail alike. The parcel has a `look` that can find out what happened, and the
    // letter has none.
    await daemon.overrule({ path: "/api/post/letter", ...loss });

    await press(page, "寄包裹");
    // The count is still 0 when it is looked up, so it is known that the parcel didn't go, and the
    // page may say so.
    await asTimePasses(page, () => toast(page).textContent()).toContain("包裹没寄出：");
    // The next look finds 1 where the page had shown 0. That proves the parcel sent, though its
    // answer was lost as before.
    await letters(daemon, 1);
    await press(page, "寄包裹");
    await expect(toast(page)).toContainText("寄出了");

    await press(page, "寄信");
    // With nothing to look up for a letter, the page reads its count anew and leaves the judgement
    // to the owner. It mustn't claim that the letter failed.
    await expect(page.getByText("寄出过 1 封")).toBeVisible();
    await expect(toast(page)).toContainText("不知道办成没有");
    await expect(toast(page)).not.toContainText("信没寄出");
  });
}

test("what was so before is no proof: nobody knows then, and the words stay", async ({ page, daemon }) => {
  // Replaces the 0 from `beforeEach`. The condition for a parcel, more than 0, is thus met before
  // anything is sent.
  await letters(daemon, 1);
  await page.clock.install();
  await page.goto("/#/post");
  await expect(page.getByText("寄出过 1 封")).toBeVisible();
  await page.getByLabel("收信人").fill("妈");
  await daemon.overrule({ path: "/api/post/parcel", cut: true });
  await press(page, "寄包裹");
  await asTimePasses(page, () => toast(page).textContent()).toContain("不知道办成没有");
  await expect(toast(page)).not.toContainText("寄出了");
  // The owner may want to try again, so the form isn't emptied while the outcome is in doubt.
  await expect(page.getByLabel("收信人")).toHaveValue("妈");
});

const address: Overrule = { path: "/api/post/address", body: { ok: true } };
/** What becomes of the first of several saves; the later ones are answered at once. */
const saves: [how: string, first: Partial<Overrule>, set: string[], sent: string[], inTheEnd: string][] = [
  ["answered at once", {}, ["甲", "乙"], ["甲", "乙"], "寄到乙"],
  [
    "nobody knows who has won when an earlier one is through",
    { held: true },
    ["甲", "乙"],
    ["甲", "乙"],
    "不知道",
  ],
  ["one in between doesn't go out", { held: true }, ["甲", "乙", "丙"], ["甲", "丙"], "不知道"],
  ["the first once more, while it is still out", { held: true }, ["甲", "乙", "甲"], ["甲", "甲"], "不知道"],
  ["without an answer nobody knows", { cut: true }, ["甲"], ["甲"], "不知道"],
  [
    "without an answer once there is another",
    { held: true, cut: true },
    ["甲", "乙"],
    ["甲", "乙"],
    "不知道",
  ],
];
// For example, 甲 is held, 乙 waits behind it, and 丙 takes the place of 乙: the daemon gets 甲 and 丙.
// When 甲 is answered after 丙, nobody can say which of them stands, so the last toast is "不知道".
for (const [how, first, set, expected, inTheEnd] of saves) {
  test(`what is set goes out once: ${how}`, async ({ page, daemon }) => {
    await page.clock.install();
    await openPost(page);
    await daemon.overrule(address);
    // Laid over the plain rule for one request: the first save gets the special treatment, and the
    // later ones fall through to the quick answer.
    await daemon.overrule({ ...address, ...first, times: 1 });
    const arrived = async () =>
      (await sent(daemon, "address")).map(({ body }) => (body as { to: string }).to);
    for (const to of set) {
      await page.getByLabel("收信人").fill(to);
      await press(page, "改地址");
      // Makes sure that the first save is out, and has used up its rule, before the next is typed.
      // From then on it holds at once, so the others follow quickly.
      await expect.poll(arrived).toContain("甲");
    }
    if (first.held) {
      // The last save is answered while the first is still held. Releasing the first before this
      // would lose the case in which it arrives late.
      await asTimePasses(page, () => toast(page).textContent()).toContain(`寄到${set.at(-1)}`);
      await daemon.release();
    }
    await asTimePasses(page, () => toast(page).textContent()).toContain(inTheEnd);
    // With 甲, 乙, 甲 this toast was right a moment ago, as the step above has waited for it. It has
    // to give way once the first 甲 arrives late.
    await expect(toast(page)).not.toContainText("寄到甲");
    expect(await arrived()).toEqual(expected);
  });
}

test("what is typed while a save is slow says that it isn't saved", async ({ page, daemon }) => {
  await openPost(page);
  await daemon.overrule({ ...address, held: true, times: 1 });
  const field = page.getByLabel("收信人");
  await field.fill("甲");
  await press(page, "改地址");
  await field.fill("乙");
  await daemon.release();
  // The toast names what was sent, not what the field holds by now.
  await expect(toast(page)).toContainText("寄到甲");
  // The field says 乙 while 甲 is saved, so a successful save mustn't make the form look settled.
  await expect(page.getByText("还没保存")).toBeVisible();
  await press(page, "改地址");
  await expect(toast(page)).toContainText("寄到乙");
  await expect(page.getByText("还没保存")).toHaveCount(0);
});

test("words that wait for an earlier save aren't lost when they are refused", async ({ page, daemon }) => {
  await openPost(page);
  const path = "/api/post/name";
  await daemon.overrule({ path, status: 500, body: { error: "太长" } });
  // The first name is accepted, but held. The second has to wait for it and then meets the refusal
  // of the rule above.
  await daemon.overrule({ path, body: { ok: true }, held: true, times: 1 });
  const field = page.getByRole("dialog").getByRole("textbox");
  for (const name of ["邮局", "很长的邮局"]) {
    await press(page, "改名");
    await field.fill(name);
    await field.press("Enter");
    // The prompt must have closed, or the next round could type into the old one.
    await expect(field).toHaveCount(0);
  }
  await daemon.release();
  await expect(toast(page)).toContainText("太长");
  await press(page, "改名");
  // `rename` opens its prompt with an empty value, so these words come from the refused save.
  await expect(field).toHaveValue("很长的邮局");
});

test("what stops something isn't held back by a request that hangs", async ({ page, daemon }) => {
  await page.clock.install();
  await openPost(page);
  await daemon.overrule({ path: "/api/post/stop", hang: true });
  // However slow the machine is, the double click is one.
  await page.clock.pauseAt(Date.now() + 3000);
  await page.getByRole("button", { name: "停运" }).dblclick();
  // A second later, a press is no longer taken for part of the double click, and it must go out
  // although the first request still hangs.
  await page.clock.runFor(1000);
  await expect.poll(() => sent(daemon, "stop")).toHaveLength(1);
  await press(page, "停运");
  await expect.poll(() => sent(daemon, "stop")).toHaveLength(2);
});

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);
    test("offline, nothing is said to come by itself that doesn't", async ({ page, daemon }) => {
      await openPost(page);
      await daemon.offline(true);
      await press(page, "寄信");
      await expect(toast(page)).toContainText("信没寄出：你的电脑当前离线");
      // Nobody will send the letter by itself once the computer is back, so a promise of that kind
      // would mislead the owner.
      await expect(toast(page)).not.toContainText("自动恢复");
    });
  });
}
