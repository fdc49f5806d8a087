// The conversation on a phone whose processor is four times slower than this one.

import type { Page } from "@playwright/test";
import { expect, phone } from "../tests/panel";
import { bench, clockWork, median } from "./bench";

bench.use(phone);

const SLOWER = 4;
const FRAMES = 200;
/** What a finger moves in a frame when it flicks. */
const FLICK_PX = 120;

/**
 * The session stays attached on purpose, because the browser drops an emulation when the session
 * that set it ends.
 */
async function slowDown(page: Page, rate: number): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate });
}

bench("From the chat list to the conversation, on a slow phone", async ({ page, figure }) => {
  const times: number[] = [];
  await slowDown(page, SLOWER);
  for (let i = 0; i < 9; i++) {
    // From the second run on, only the hash changes here, so the page isn't loaded anew. The first
    // run alone starts cold, and the median of nine keeps it from deciding the figure.
    await page.goto("/#/");
    await expect(page.locator("#wx-rows .wx-ci").first()).toBeVisible();
    times.push(
      await page.evaluate(
        () =>
          new Promise<number>((done) => {
            const begun = performance.now();
            location.hash = "#/chat/__vozud__";
            const look = () => {
              // The time ends with whichever comes last, the first message or the input.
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
  // One scroll to the top may not reach the first message, as older ones can be added above while
  // it runs. The pair is repeated until message 0 is in view, for two minutes at most.
  await expect(async () => {
    await area.evaluate((scroller) => scroller.scrollTo(0, 0));
    await expect(page.locator("#msg-__vozud__-0")).toBeInViewport({ timeout: 300 });
  }).toPass({ timeout: 120_000 });
  await page.waitForTimeout(2000);
  // Slowed only now, so that fetching the history goes at full speed and just the scrolling is
  // measured slow.
  await slowDown(page, SLOWER);
  const frames = await area.evaluate(
    (scroller, [count, step]) =>
      new Promise<number[]>((done) => {
        const lengths: number[] = [];
        let before = performance.now();
        const next = (now: number) => {
          // A length spans the time from one frame to the next, so it includes what the scroll in
          // the earlier frame caused. 200 frames of 120 px move the view by up to 24,000 px.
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
  // The first length counts from the call instead of from a frame, and the start can disturb the
  // second, so both are left out of the extremes.
  figure("the longest frame", Math.max(...frames.slice(2)), "ms");
  figure(`frames over 50 ms, of ${FRAMES}`, frames.slice(2).filter((ms) => ms > 50).length);
});

/** By then the panel has loaded whatever it loads while nothing else is to be done. */
const LOADED_MS = 15_000;
/**
 * Bold and italic text, a list, a table, a quote and a link take turns, so that the reply keeps
 * opening and closing different kinds of markup. Cutting to 6000 characters may end it in the
 * middle of one.
 */
const PART = `**三天够了**，这样走最省力：

1. 第一天到得晚，只去外滩，*别排观光隧道*
2. 第二天上午看博物馆，先预约

| 哪天 | 去哪儿 | 花多少 |
|---|---|---|
| 周六 | 外滩、豫园 | 280 元 |
| 周日 | 上海博物馆 | 免费 |

> 周一闭馆的很多，[这里](https://example.com/hours)有时间表。

`;

bench("A long reply, while it is being written, on a slow phone", async ({ page, daemon, figure }) => {
  await page.goto("/#/chat/__vozud__");
  await page.waitForTimeout(LOADED_MS);
  const text = PART.repeat(60).slice(0, 6000);
  // Set before the question is sent, since it decides the reply that comes next.
  await daemon.play("chat.next", { text, wordMs: 20 });
  await page.locator("#m-vozud-input").fill("上海怎么玩");
  await page.getByRole("button", { name: "发送", exact: true }).tap();
  const bubble = page.locator("#m-vozud-stream-text");
  await expect(bubble).toBeVisible();
  // Sending and the bubble's first appearance are over by now, so the work and the time cover only
  // the writing.
  await slowDown(page, SLOWER);
  const work = await clockWork(page);
  const begun = Date.now();
  // The streaming bubble disappears when the reply is complete, which ends the measurement.
  await expect(bubble).toHaveCount(0, { timeout: 200_000 });
  figure("letters", text.length);
  figure("written in", (Date.now() - begun) / 1000, "s");
  // To be read against the line above: 12 s busy out of 40 s written would leave the page free for
  // 70% of the time.
  figure("in which the page is busy for", (await work()) / 1000, "s");
});
