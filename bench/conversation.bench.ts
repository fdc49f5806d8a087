// What a word, a read and an opening cost in a short conversation and in one of 5,000.

import { expect } from "../tests/panel";
import { bench, clockWork, median } from "./bench";

/**
 * The reply arrives as one opening push and 199 deltas, one character each, so this is both the
 * length to wait for and the divisor of the work.
 */
const WORDS = 200;

const conversations = [
  { name: "a few messages", conv: "today", all: false },
  { name: "5,000 messages", conv: "moving", all: false },
  { name: "5,000 messages, all of them scrolled back to", conv: "moving", all: true },
];

// The two long entries open the same conversation. Only the last one jumps back to its first
// message before measuring, so the difference between them is what the added rows cost.
for (const { name, conv, all } of conversations) {
  bench(`A conversation of ${name}`, async ({ page, daemon, figure }) => {
    await page.goto(`/#/s/vozud:${conv}`);
    const area = page.locator("#vozud-body");
    await expect(area.locator(".wx-row").first()).toBeAttached();
    if (all) {
      const begun = Date.now();
      await page.evaluate((id) => (window as never as Named).sessOpen(id, "__vozud__-0"), `vozud:${conv}`);
      await expect(area.locator("#msg-__vozud__-0")).toBeVisible({ timeout: 60_000 });
      figure("jumping to the first message", Date.now() - begun, "ms");
      // The jump leaves the view at the oldest message. The reply is written at the other end, so
      // the view goes back there first.
      await area.evaluate((scroller) => scroller.scrollTo(0, scroller.scrollHeight));
    }
    await daemon.play("chat.hold", { at: "writing" });
    await page.locator("#vozud-input").fill("你好");
    await page.locator("#vozud-input").press("Enter");
    await expect(page.locator("#vozud-stream-text")).toBeVisible();
    await page.waitForTimeout(3000);

    const rows = await area.locator(".wx-row").count();
    figure("messages on the page", rows);
    // The page also works when no word comes. Its resting rate is taken over two seconds and
    // deducted for as long as the streaming lasts: 40 ms of work in 2000 ms give 0.02, so a run of
    // 3000 ms with 460 ms of work counts as 460 - 60 = 400 ms, or 2 ms a word.
    const resting = await clockWork(page);
    await page.waitForTimeout(2000);
    const idle = (await resting()) / 2000;
    const work = await clockWork(page);
    const begun = Date.now();
    await daemon.play("chat.push", { type: "text", text: "字" });
    // The push before the loop has already written character 0. Each delta names the place where
    // its own character goes, so the offsets run from 1 to 199 without a gap.
    for (let offset = 1; offset < WORDS; offset++) {
      await daemon.play("chat.push", { type: "delta", offset, append: "字" });
    }
    // The work may be read only when the last word stands in the page; otherwise words still on
    // their way would go uncounted.
    await expect(page.locator("#vozud-stream-text")).toHaveText("字".repeat(WORDS));
    figure("work for a streamed word", ((await work()) - idle * (Date.now() - begun)) / WORDS, "ms");
    await daemon.play("chat.release");
    await expect(page.locator("#vozud-stream")).toHaveCount(0);
    await page.waitForTimeout(1000);

    const reads: number[] = [];
    for (let i = 0; i < 9; i++) {
      reads.push(
        await page.evaluate(async () => {
          // Both times are taken inside the page, so the way between test and browser isn't part
          // of the figure.
          const begun = performance.now();
          await (window as never as Named).a2aRenderVozudConv(true);
          return performance.now() - begun;
        }),
      );
    }
    figure("a read that brings nothing new", median(reads), "ms");
  });
}

interface Named {
  sessOpen(id: string, anchor?: string): void;
  a2aRenderVozudConv(soft: boolean): Promise<void>;
}

bench("From the click on a conversation to its last message", async ({ page, figure }) => {
  await page.goto("/#/s/vozud:today");
  for (const [name, title, last] of [
    ["a few messages", "周报", ""],
    ["5,000 messages", "搬家那一年", "#msg-__vozud__-4999"],
  ] as const) {
    const times: number[] = [];
    for (let i = 0; i < 9; i++) {
      // Each run starts from a third conversation, and waits for its title, so that the click that
      // is timed always has to change what is shown.
      await page.locator("#sess-list").getByText("上海三日行程").click();
      await expect(page.locator(".sess-ttl")).toContainText("上海三日行程");
      times.push(
        await page.evaluate(
          ([title, last]) =>
            new Promise<number>((done) => {
              // Only elements without children are looked at, as every ancestor of the title
              // contains its text too. The click bubbles up from there to whatever listens.
              const row = [...document.querySelectorAll<HTMLElement>("#sess-list *")].find(
                (element) => !element.childElementCount && element.textContent!.includes(title!),
              )!;
              const begun = performance.now();
              row.click();
              const look = () => {
                const shown = document.querySelector(".sess-ttl")?.textContent?.includes(title!);
                const there = last
                  ? document.querySelector(last)
                  : document.querySelector("#vozud-body .wx-row");
                // Rows alone prove nothing, since those of the conversation before also match; the
                // title tells whose they are.
                if (shown && there) setTimeout(() => done(performance.now() - begun));
                else requestAnimationFrame(look);
              };
              requestAnimationFrame(look);
            }),
          [title, last],
        ),
      );
    }
    figure(name, median(times), "ms");
  }
});
