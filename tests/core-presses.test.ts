// A press means what stood there a moment ago. The page here changes just before.

import type { Locator, Page } from "@playwright/test";
import { desktop, expect, phone, pressAt, pressHastily, test } from "./panel";

declare const pressed: string[];

/**
 * Puts rows on the page, from the top down: a button for each word, and a gap where there is none. Buttons with the same first
 * letter call the same function. Each case has a place of its own, or the next tap would be the second half of a double one.
 */
const show = (page: Page, left: number, ...rows: string[]): Promise<void> =>
  page.evaluate(
    ([left, ...rows]) => {
      const marks: Record<string, string> = {
        "+": 'class="btn" data-again',
        "∞": 'class="btn" data-for-good',
        ">": 'class="card"',
      };
      const row = (word: string) => {
        const act = `press("test${word[0]}","${word}")`.replaceAll('"', "&quot;");
        const button = `<button type="button" ${marks[word.at(-1)!] ?? 'class="btn"'} onclick="${act}">${word}</button>`;
        return `<p style="height: 60px; margin: 0 0 0 ${left}px">${word && button}</p>`;
      };
      (document.getElementById("m-screen") ?? document.getElementById("view")!).innerHTML = rows
        .map(row)
        .join("");
    },
    [String(left), ...rows],
  );

/** Lets time pass, and the panel look at its page. */
async function pass(page: Page, ms: number): Promise<void> {
  await page.clock.runFor(ms);
  await page.evaluate(
    () =>
      new Promise<void>((seen) => {
        new IntersectionObserver((_, eye) => {
          eye.disconnect();
          seen();
        }).observe(document.body);
      }),
  );
}

interface Case {
  readonly before: string[];
  readonly after: string[];
  /** Their own press on the first button brings the change about. */
  readonly isOwn?: boolean;
  /** How long ago the page changed when the press comes. */
  readonly ago: number;
  /** Which button it comes on, if not the first. */
  readonly at?: number;
  readonly presses?: string;
}

const CASES: Record<string, Case> = {
  "another one has moved up": { before: ["a", "b"], after: ["b"], ago: 500 },
  "another one has moved up, and was seen": { before: ["a", "b"], after: ["b"], ago: 700, presses: "b" },
  "it has come where nothing stood": { before: [""], after: ["a"], ago: 50, presses: "a" },
  "it was drawn anew": { before: ["a"], after: ["a"], ago: 50, presses: "a" },
  "it goes on to the next page of a list": { before: ["a"], after: ["b+"], ago: 50, presses: "b+" },
  "it only shows something": { before: ["a"], after: ["b>"], ago: 50, presses: "b>" },
  "it gives leave for good": { before: [""], after: ["a∞"], ago: 1100 },
  "it gives leave for good, and has stood there": { before: [""], after: ["a∞"], ago: 1300, presses: "a∞" },
  "their own press has put it in its place": { before: ["a"], after: ["b"], isOwn: true, ago: 1100 },
  "their own press has put it there, and it was seen": {
    before: ["a"],
    after: ["b"],
    isOwn: true,
    ago: 1300,
    presses: "b",
  },
  "their own press has brought it elsewhere": {
    before: ["a", "", ""],
    after: ["", "", "b"],
    isOwn: true,
    ago: 50,
    presses: "b",
  },
  "their own press has let the next one move up": {
    before: ["a", "b", "b2"],
    after: ["b", "b2"],
    isOwn: true,
    ago: 400,
    at: 1,
  },
};

/** Somebody presses, nothing seems to happen, and within a second they press there once more, and again. */
async function pressImpatiently(page: Page, control: Locator, times = 2): Promise<void> {
  await control.waitFor();
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 2000);
  const { x, y, width, height } = (await control.boundingBox())!;
  for (let i = 0; i < times; i++) {
    await page.mouse.click(x + width / 2, y + height / 2);
    await page.waitForTimeout(300);
    await pass(page, 300);
  }
}

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);
    test.beforeEach(({ page }) => page.clock.install());

    test("a button that has just come takes no press", async ({ page }) => {
      await page.goto("/#/changelog");
      await page.locator("article, .page-body > *").first().waitFor();
      await pressHastily(page);
      await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 2000);
      await page.evaluate(() => {
        const press = (word: string) => pressed.push(word);
        Object.assign(globalThis, { testa: press, testb: press });
      });
      const done: Record<string, string> = {};
      const wanted: Record<string, string> = {};
      const press = async (at = 0) => {
        const { x, y } = (await page.locator("p button").nth(at).boundingBox())!;
        if (layout === phone) await page.touchscreen.tap(x + 10, y + 10);
        else await page.mouse.click(x + 10, y + 10);
      };
      for (const [what, { before, after, isOwn, ago, at, presses = "" }] of Object.entries(CASES)) {
        const left = (Object.keys(done).length % 4) * 80;
        await show(page, left);
        await pass(page, 2000);
        await show(page, left, ...before);
        await pass(page, 2000);
        if (isOwn) await press();
        // Whatever the clock says, two taps in a row are a double one.
        if (isOwn && layout === phone) await page.waitForTimeout(400);
        await show(page, left, ...after);
        await pass(page, 200);
        // A page may go on changing.
        await page.evaluate(() => document.body.classList.toggle("changes"));
        await pass(page, Math.max(0, ago - 200));
        await page.evaluate(() => {
          document.body.classList.toggle("changes");
          Object.assign(globalThis, { pressed: [] });
        });
        await press(at);
        done[what] = await page.evaluate(() => pressed.join());
        wanted[what] = presses;
      }
      expect(done).toEqual(wanted);
    });

    test("one approval lets one payment go", async ({ page, daemon }) => {
      const ask = (id: string, body: string) => ({
        id,
        matter_id: "m9",
        reply: "approve",
        channel: "pay",
        to: "装修队",
        body,
      });
      for (const one of [ask("b", "付 5,000 元"), ask("a", "付 8,000 元")])
        await daemon.play("matters.ask", { ask: one });
      await page.goto("/#/matters/m9");
      await pressHastily(page);
      const cards = page.locator(".matter .question-card");
      await expect(cards).toHaveText([/8,000/, /5,000/]);
      await pressImpatiently(page, cards.first().getByRole("button", { name: "发", exact: true }), 3);
      const approved = (await daemon.requests("/api/asks/*")).filter(({ path }) => path.endsWith("/approve"));
      expect(approved.map(({ path }) => path)).toEqual(["/api/asks/a/approve"]);
    });

    test("what was stopped doesn't begin again under the same finger", async ({ page, daemon }) => {
      // It runs by itself, and has nothing to do just now.
      daemon.troubled = true;
      await page.goto("/#/app/ledger");
      await pressHastily(page);
      const buttons = page.locator("button").filter({ hasText: /停止|运行/ });
      await pressImpatiently(page, buttons.first(), 3);
      expect(await daemon.requests("/api/apps/ledger/stop")).toHaveLength(1);
      expect(await daemon.requests("/api/apps/ledger/resume")).toHaveLength(0);
      await pass(page, 1500);
      await pressAt(page, buttons.first());
      await expect.poll(() => daemon.requests("/api/apps/ledger/resume")).toHaveLength(1);
    });

    test("the Vozud can be stopped above whatever is open", async ({ page, daemon }) => {
      await page.goto(`/#/chat/g_${"bookclub".padEnd(32, "0")}`);
      await page.getByRole("button", { name: name === "phone" ? "群信息" : "群设置" }).click();
      await pressHastily(page);
      await expect(page.locator("[aria-modal=true]")).toBeVisible();
      await daemon.play("screen.ask", { title: "给妈妈约体检", what: "打开挂号页" });
      const bar = page.locator("#ab-screen");
      await expect(async () => {
        await page.clock.runFor(500);
        await expect(bar.getByRole("button", { name: "终止" })).toBeVisible({ timeout: 200 });
      }).toPass();
      await pressAt(page, bar.getByRole("button", { name: "终止" }));
      await expect
        .poll(() => daemon.requests("/api/screen/decide"))
        .toContainEqual(expect.objectContaining({ body: expect.objectContaining({ choice: "terminate" }) }));
    });

    test("a strip that goes leaves the page where it is", async ({ page, daemon }) => {
      await page.goto("/#/changelog");
      const line = page.locator("#view h2, #m-screen h2").last();
      await line.waitFor();
      await daemon.offline(true);
      const banner = page.locator("#tunnel-offline-banner");
      await expect(async () => {
        await page.clock.runFor(15_000);
        await expect(banner).toBeVisible({ timeout: 200 });
      }).toPass();
      await line.evaluate((heading) => {
        heading.style.margin = "2000px 0";
        heading.scrollIntoView({ block: "center" });
      });
      const before = await line.boundingBox();
      await daemon.offline(false);
      await expect(async () => {
        await page.clock.runFor(2000);
        await expect(banner).toHaveCount(0, { timeout: 200 });
      }).toPass();
      expect((await line.boundingBox())!.y).toBeCloseTo(before!.y, 0);
    });
  });
}

test.describe("on the phone", () => {
  test.use(phone);

  test("a whole word that was put in at once can be sent at once", async ({ page }) => {
    await page.goto("/#/chat/__vozud__");
    const field = page.locator("#m-screen textarea[data-draft-key]");
    await field.waitFor();
    await pressHastily(page);
    await field.tap();
    await page.waitForTimeout(500);
    await page.keyboard.insertText("好的");
    const { x, y } = (await page.getByRole("button", { name: "发送" }).boundingBox())!;
    await page.waitForTimeout(200);
    await page.touchscreen.tap(x + 10, y + 10);
    await expect(field).toHaveValue("");
  });
});
