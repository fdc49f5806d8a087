// The conversation on a phone whose processor is four times slower than this one.

import type { Page } from "@playwright/test";
import { expect, phone } from "../tests/panel";
import { bench, median } from "./bench";

bench.use(phone);

const SLOWER = 4;
const FRAMES = 200;
/** What a finger moves in a frame when it flicks. */
const FLICK_PX = 120;

async function slowDown(page: Page, rate: number): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate });
}

bench("From the chat list to the conversation, on a slow phone", async ({ page, figure }) => {
  const times: number[] = [];
  await slowDown(page, SLOWER);
  for (let i = 0; i < 9; i++) {
    await page.goto("/#/");
    await expect(page.locator("#wx-rows .wx-ci").first()).toBeVisible();
    times.push(
      await page.evaluate(
        () =>
          new Promise<number>((done) => {
            const begun = performance.now();
            location.hash = "#/chat/__vozud__";
            const look = () => {
              const usable =
                document.querySelector("#mconv-body .mb-row") && document.querySelector("#m-vozud-input");
              if (usable) setTimeout(() => done(performance.now() - begun));
              else requestAnimationFrame(look);
            };
            requestAnimationFrame(look);
          }),
      ),
    );
  }
  figure("conversation and composer", median(times), "ms");
});

bench("Scrolling through 5,000 messages on a slow phone", async ({ page, figure }) => {
  await page.goto("/");
  await page.request.post("/api/chat/sessions/vozud%3Amoving/switch");
  await page.goto("/#/chat/__vozud__");
  const area = page.locator("#mconv-body");
  await expect(async () => {
    await area.evaluate((scroller) => scroller.scrollTo(0, 0));
    await expect(page.locator("#msg-__vozud__-0")).toBeInViewport({ timeout: 300 });
  }).toPass({ timeout: 120_000 });
  await page.waitForTimeout(2000);
  await slowDown(page, SLOWER);
  const frames = await area.evaluate(
    (scroller, [count, step]) =>
      new Promise<number[]>((done) => {
        const lengths: number[] = [];
        let before = performance.now();
        const next = (now: number) => {
          lengths.push(now - before);
          before = now;
          scroller.scrollBy(0, step!);
          if (lengths.length < count!) requestAnimationFrame(next);
          else done(lengths);
        };
        requestAnimationFrame(next);
      }),
    [FRAMES, FLICK_PX],
  );
  figure("messages on the page", await area.locator("[id^=msg-]").count());
  figure("a frame", median(frames), "ms");
  figure("the longest frame", Math.max(...frames.slice(2)), "ms");
  figure(`frames over 50 ms, of ${FRAMES}`, frames.slice(2).filter((ms) => ms > 50).length);
});
