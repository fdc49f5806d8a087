// A press means what lay under the finger when the hand set out. The page here changes just before, or while the finger is down.

import type { Locator, Page } from "@playwright/test";
import { desktop, expect, phone, pressAt, pressHastily, test } from "./panel";

declare const pressed: string[];

/** By what stands on them, how far down the buttons are. */
type Buttons = Readonly<Record<string, number>>;

/**
 * Puts buttons on the page, 32 px high; what they say ends with what they are. Those with the same first letter call the same
 * function. Each case has a place of its own, or the next tap would be the second half of a double one.
 */
const show = (page: Page, left: number, buttons: Buttons, height = 400): Promise<void> =>
  page.evaluate(
    ({ left, buttons, height }) => {
      const marks: Record<string, string> = {
        "+": 'class="btn" data-again',
        "∞": 'class="btn" data-for-good',
        "!": 'class="btn danger"',
        ">": 'class="card"',
        "~": 'class="btn sw"',
        "=": 'role="menuitem"',
        "-": 'class="list-row-name acts"',
      };
      const button = ([word, top]: [string, number]) => {
        const act = `press("test${word[0]}","${word}")`.replaceAll('"', "&quot;");
        const isRow = word.endsWith("-");
        const look = isRow
          ? ""
          : `position: absolute; left: ${left}px; top: ${top}px; width: 70px; height: 32px; min-height: 0; padding: 0`;
        return `<button type="button" ${marks[word.at(-1)!] ?? 'class="btn"'} style="${look}" onclick="${act}">${word}</button>`;
      };
      const host = document.getElementById("m-screen") ?? document.getElementById("view")!;
      const all = Object.entries(buttons).map(button).join("");
      host.innerHTML = `<div id="buttons" style="position: relative; height: ${height}px; overflow: hidden">${all}</div>`;
    },
    { left, buttons, height },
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
  readonly before: Buttons;
  readonly after: Buttons;
  /** What brings the change about, if it doesn't come by itself. A press is on what stands uppermost. */
  readonly by?: "press" | "Back" | "typing" | "scrolling";
  /** How long ago the page changed when the press comes; none when it changes while the finger is down. */
  readonly ago?: number;
  /** They see nothing happen, and press once more. */
  readonly again?: boolean;
  /** How far down they press. */
  readonly at?: number;
  /** How much of the page is in sight. */
  readonly height?: number;
  /** What takes the press. */
  readonly takes?: string;
}

const CASES: Record<string, Case> = {
  "another one has moved up": { before: { a: 0, b: 60 }, after: { b: 0 }, ago: 500 },
  "another one has moved up, and was seen": {
    before: { a: 0, b: 60 },
    after: { b: 0 },
    ago: 700,
    takes: "b",
  },
  "all have moved up by one line": { before: { a: 22, b: 62 }, after: { a: 0, b: 40 }, ago: 400, at: 46 },
  "leave for good has moved up by one line": {
    before: { a: 22, "b∞": 62 },
    after: { a: 0, "b∞": 40 },
    ago: 400,
    at: 46,
  },
  "it has come where nothing stood": { before: {}, after: { a: 0 }, ago: 50, takes: "a" },
  "it was drawn anew": { before: { a: 0 }, after: { a: 0 }, ago: 50, takes: "a" },
  "it has moved by a line, and the finger is still on it": {
    before: { a: 0, b: 60 },
    after: { a: 12, b: 72 },
    ago: 50,
    at: 20,
    takes: "a",
  },
  "another one lay just beside": { before: { a: 0 }, after: { b: 34 }, ago: 50, at: 36 },
  "it was a row, which is pressed anywhere": { before: { "a-": 0 }, after: { b: 90 }, ago: 50, at: 100 },
  "another one was half in sight": { before: { a: 0 }, after: { b: 0 }, ago: 50, at: 5, height: 12 },
  "it goes on to the next page of a list": { before: { a: 0 }, after: { "b+": 0 }, ago: 50, takes: "b+" },
  "what never waits has just gone elsewhere": {
    before: { "a+": 0 },
    after: { b: 0, "a+": 90 },
    ago: 50,
    takes: "a+",
  },
  "it only shows something": { before: { a: 0 }, after: { "b>": 0 }, ago: 50, takes: "b>" },
  "it gives leave for good": { before: {}, after: { "a∞": 0 }, ago: 1100 },
  "it gives leave for good, and has stood there": { before: {}, after: { "a∞": 0 }, ago: 1300, takes: "a∞" },
  "their own press has put it in its place": { before: { a: 0 }, after: { b: 0 }, by: "press", ago: 1100 },
  "their own press has put it there, and it was seen": {
    before: { a: 0 },
    after: { b: 0 },
    by: "press",
    ago: 1300,
    takes: "b",
  },
  "their own press has brought it where nothing stood": {
    before: { a: 0 },
    after: { b: 90 },
    by: "press",
    ago: 50,
    at: 100,
    takes: "b",
  },
  "their own press has brought it where something else stood": {
    before: { a: 0, c: 90 },
    after: { b: 90 },
    by: "press",
    ago: 500,
    at: 100,
  },
  "their own press has opened a menu": {
    before: { a: 0, c: 90 },
    after: { "b=": 90 },
    by: "press",
    ago: 50,
    at: 100,
    takes: "b=",
  },
  "their own press has brought what destroys something": {
    before: { a: 0 },
    after: { a: 0, "b!": 90 },
    by: "press",
    ago: 500,
    at: 100,
  },
  "their own press has brought what destroys something, and it was seen": {
    before: { a: 0 },
    after: { a: 0, "b!": 90 },
    by: "press",
    ago: 700,
    at: 100,
    takes: "b!",
  },
  "their own press has let the next one move up": {
    before: { a: 0, b: 60, c: 120 },
    after: { b: 0, c: 60 },
    by: "press",
    ago: 400,
    at: 70,
  },
  "they flip a switch back that has moved by it": {
    before: { "a~": 0, b: 45 },
    after: { "a~": 45, b: 90 },
    by: "press",
    ago: 400,
    at: 55,
    takes: "a~",
  },
  "what they type lets the next one come where they have pressed": {
    before: { a: 0 },
    after: { b: 0 },
    by: "typing",
    ago: 400,
    takes: "b",
  },
  "they have scrolled it there": {
    before: { a: 0, b: 60 },
    after: { b: 0 },
    by: "scrolling",
    ago: 400,
    takes: "b",
  },
  "Back has brought it": { before: { a: 0 }, after: { b: 0 }, by: "Back", ago: 500 },
  "it comes while the finger is on another": { before: { a: 0, b: 60 }, after: { b: 0 } },
  "it moves up while the finger is on another that stays": {
    before: { a: 0, b: 60 },
    after: { b: 0, a: 60 },
  },
  "a page comes while the finger is on a button": { before: { a: 0 }, after: { "b>": 0 } },
  "the next one comes while they press once more, and they go on pressing": {
    before: { a: 0, b: 60 },
    after: { b: 0 },
    by: "press",
    again: true,
  },
  "it is drawn anew while the finger is on it": { before: { a: 0 }, after: { a: 0 }, takes: "a" },
};

/** Something may happen between its coming down and its leaving. */
async function fingerOn(page: Page, touches: boolean) {
  const glass = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchEnd", ...touchPoints: { x: number; y: number }[]) =>
    glass.send("Input.dispatchTouchEvent", { type, touchPoints });
  return {
    async down(x: number, y: number): Promise<void> {
      if (touches) return void (await touch("touchStart", { x, y }));
      await page.mouse.move(x, y);
      await page.mouse.down();
    },
    up: () => (touches ? touch("touchEnd") : page.mouse.up()),
  };
}

const goBack = (page: Page): Promise<void> =>
  page.evaluate(
    () =>
      new Promise((gone) => {
        addEventListener("popstate", () => gone(), { once: true });
        history.pushState(null, "");
        history.back();
      }),
  );

const scroll = (page: Page): Promise<void> =>
  page.evaluate(() => {
    for (const event of ["wheel", "scroll"]) dispatchEvent(new Event(event));
  });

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
      const finger = await fingerOn(page, layout === phone);
      for (const [what, one] of Object.entries(CASES)) {
        const { before, after, by, ago, again, at = 10, height, takes = "" } = one;
        const left = (Object.keys(done).length % 4) * 80;
        await show(page, left, {});
        const { x, y } = (await page.locator("#buttons").boundingBox())!;
        const place = [x + left + 10, y + at] as const;
        await pass(page, 2000);
        await show(page, left, before, height);
        await pass(page, 2000);
        await page.evaluate(() => Object.assign(globalThis, { pressed: [] }));
        if (by === "press" || by === "typing") {
          await finger.down(x + left + 10, y + 10);
          await finger.up();
          expect(await page.evaluate(() => pressed.splice(0).length), what).toBe(1);
          // Whatever the clock says, two taps in a row are a double one.
          if (at === 10) await page.waitForTimeout(600);
        }
        if (by === "typing") await page.keyboard.press("a");
        if (by === "Back") await goBack(page);
        if (by === "scrolling") await scroll(page);
        if (ago === undefined) {
          await finger.down(...place);
          await show(page, left, after, height);
          await finger.up();
          await pass(page, 10);
        } else {
          await show(page, left, after, height);
          await pass(page, Math.min(200, ago));
          // A page may go on changing.
          await page.evaluate(() => document.body.classList.toggle("changes"));
          await pass(page, ago - Math.min(200, ago));
          await page.evaluate(() => document.body.classList.toggle("changes"));
          await finger.down(...place);
          await finger.up();
        }
        if (again) {
          await page.waitForTimeout(600);
          await pass(page, 300);
          await finger.down(...place);
          await finger.up();
        }
        done[what] = await page.evaluate(() => pressed.join());
        wanted[what] = takes;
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

  test("a double tap opens a sheet and leaves it open, also where each half counts as the first", async ({
    page,
  }) => {
    await page.goto("/#/me");
    const owner = page.getByRole("button", { name: "阿澄" });
    await owner.waitFor();
    await pressHastily(page);
    const { x, y } = (await owner.boundingBox())!;
    for (let half = 0; half < 2; half++) await page.mouse.click(x + 9, y + 9);
    await page.waitForTimeout(500);
    await expect(page.locator(".m-sheet")).toBeVisible();
  });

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
