// A press does what stood under the finger when its owner decided to press, or nothing. The page here changes just before.

import type { Page } from "@playwright/test";
import { desktop, expect, phone, pressAt, pressHastily, test } from "./panel";

declare const pressed: string[];

/**
 * Puts rows on the page, from the top down: a button for each word, and a gap where there is none. Each case has a place of its
 * own, or the next tap would be the second half of a double one.
 */
const show = (page: Page, left: number, ...rows: string[]): Promise<void> =>
  page.evaluate(
    ([left, ...rows]) => {
      const marks: Record<string, string> = { "+": "data-again", "∞": "data-for-good" };
      const row = (word: string) => {
        const button = `<button type="button" class="btn" ${marks[word.at(-1)!]} onclick="pressed.push('${word}')">${word}</button>`;
        return `<p style="height: 60px; margin: 0 0 0 ${left}px" ${word.endsWith("!") && "role=alert"}>${word && button}</p>`;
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
  /** How long ago the page changed when the press comes. */
  readonly ago?: number;
  readonly presses?: string;
  readonly onTheWay?: (page: Page) => Promise<unknown>;
}

const CASES: Record<string, Case> = {
  "the next row moves up: nothing": { before: ["a", "b"], after: ["b"] },
  "a row moves down: nothing": { before: ["a"], after: ["c", "a"] },
  "the same one drawn anew": { before: ["a"], after: ["a"], presses: "a" },
  "something comes where nothing stood": { before: [""], after: ["a"], presses: "a" },
  "a warning comes where nothing stood: nothing": { before: [""], after: ["a!"] },
  "one knows by now": { before: ["a", "b"], after: ["b"], ago: 700, presses: "b" },
  "the next page of a list": { before: ["a"], after: ["b+"], presses: "b+" },
  "what holds for good, half a second later: nothing": { before: [""], after: ["a∞"], ago: 700 },
  "what holds for good, once it has stood there": { before: [""], after: ["a∞"], ago: 1600, presses: "a∞" },
  "its owner has scrolled": {
    before: ["a", "b"],
    after: ["b"],
    presses: "b",
    onTheWay: (page) => page.evaluate(() => dispatchEvent(new Event("touchmove"))),
  },
};

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("a page that moves just then gets no press that was meant for something else", async ({ page }) => {
      await page.clock.install();
      await page.goto("/#/changelog");
      await page.locator("article, .page-body > *").first().waitFor();
      await pressHastily(page);
      await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 2000);
      const done: Record<string, string> = {};
      const wanted: Record<string, string> = {};
      for (const [what, { before, after, ago = 50, presses = "", onTheWay }] of Object.entries(CASES)) {
        await page.evaluate(() => Object.assign(globalThis, { pressed: [] }));
        const left = (Object.keys(done).length % 4) * 80;
        await show(page, left);
        await pass(page, 2000);
        await show(page, left, ...before);
        await pass(page, 1000);
        await show(page, left, ...after);
        await pass(page, ago);
        await onTheWay?.(page);
        const { x, y } = (await page.locator("p .btn").first().boundingBox())!;
        if (layout === phone) await page.touchscreen.tap(x + 10, y + 10);
        else await page.mouse.click(x + 10, y + 10);
        done[what] = await page.evaluate(() => pressed.join());
        wanted[what] = presses;
      }
      expect(done).toEqual(wanted);
    });

    test("their own press puts nothing else below the next one", async ({ page, daemon }) => {
      await page.clock.install();
      const letter = (n: number) => ({
        id: `z${n}`,
        matter_id: "m7",
        reply: "approve",
        to: "陈屿",
        body: `第 ${n} 封`,
      });
      for (const n of [3, 2, 1]) await daemon.play("matters.ask", { ask: letter(n) });
      await page.goto("/#/matters/m7");
      const send = page.locator(".matter .question-card").getByRole("button", { name: "发", exact: true });
      await expect(send).toHaveCount(3);
      await pressHastily(page);
      await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 2000);
      await pass(page, 1000);
      const { x, y } = (await send.nth(1).boundingBox())!;
      // Nobody here has heard of it yet: the third one will stand there.
      await daemon.play("matters.close", { id: "z2" });
      await pressAt(page, send.first());
      await expect(send).toHaveCount(1);
      await pass(page, 300);
      await page.mouse.click(x + 10, y + 10);
      await pass(page, 300);
      const asked = (await daemon.requests("/api/asks/*")).filter(({ path }) => path.endsWith("/approve"));
      expect(asked.map(({ path }) => path)).toEqual(["/api/asks/z1/approve"]);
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
    // The panel begins to look at its page when the first screen is there.
    await page.waitForTimeout(1500);
    await field.tap();
    await page.waitForTimeout(500);
    await page.keyboard.insertText("好的");
    const { x, y } = (await page.getByRole("button", { name: "发送" }).boundingBox())!;
    await page.waitForTimeout(200);
    await page.touchscreen.tap(x + 10, y + 10);
    await expect(field).toHaveValue("");
  });
});
