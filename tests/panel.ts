// What every test starts from: a daemon of its own, and a page that keeps an eye on the console.
//
//   test("a friend's message raises the badge", async ({ page, daemon }) => {
//     await page.goto("/#/chat");
//     await daemon.play("friend-writes");
//     await expect(page.locator("#chat-badge")).toHaveText("1");
//   });

import { test as base, expect, type Locator, type Page, type Request } from "@playwright/test";
import { Daemon } from "./daemon";

export { expect };

/** The two layouts, for `test.use(phone)`. Tests run on the desktop unless they say otherwise. */
export const desktop = { viewport: { width: 1280, height: 800 } };
export const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

interface Fixtures {
  /** More options for the daemon: `test.use({ daemonOptions: ["--latin"] })`. */
  daemonOptions: string[];
  daemon: Daemon;
  /**
   * The errors that reached the console. Whatever is left here at the end fails the test, so a test that expects an
   * error takes it out: `expect(errors.splice(0)).toEqual([expect.stringContaining("…")])`.
   */
  errors: string[];
}

export const test = base.extend<Fixtures>({
  daemonOptions: [[], { option: true }],

  daemon: async ({ daemonOptions }, use) => {
    const daemon = await Daemon.start(daemonOptions);
    await use(daemon);
    await daemon.stop();
  },

  baseURL: async ({ daemon }, use) => use(daemon.url),

  errors: async ({ context, daemon }, use) => {
    await context.addInitScript(watchSize);
    const errors: string[] = [];
    context.on("weberror", (event) => errors.push(event.error().stack || String(event.error())));
    context.on("console", (message) => {
      if (message.type() !== "error" && message.type() !== "assert") return;
      // The browser itself reports each failed request; that is news only when the test didn't ask for it.
      if (daemon.troubled && /^(Failed to load resource|WebSocket|EventSource)/.test(message.text())) return;
      // A frame that runs nothing says so of each script, also of the one above.
      if (/^Blocked script execution in 'about:srcdoc'/.test(message.text())) return;
      const { url, lineNumber } = message.location();
      errors.push(`${message.text()} (${url}:${lineNumber})`);
    });
    await use(errors);
  },

  page: async ({ page, errors }, use, info) => {
    const back = page.goBack.bind(page);
    page.goBack = async (options) => {
      await historyFollowed(page);
      return back(options);
    };
    tapAsAHand(page);
    await use(page);
    // Lets a last word through that is still on its way.
    if (!page.isClosed()) await page.evaluate(() => 0).catch(() => {});
    expect(errors, "errors in the console").toEqual([]);
    // Playwright takes a picture of each page that is still open, and throws it away when the test has passed.
    if (info.status === info.expectedStatus) for (const open of page.context().pages()) await open.close();
  },
});

/**
 * Only areas within the panel scroll. Were the panel itself larger than its window for a single frame, it would jerk aside for a
 * scroll bar, which this browser hides. An animation that goes by scrolling begins as soon as there is something to scroll, and
 * costs nothing until then.
 */
function watchSize(): void {
  const watch = () => {
    for (const [axis, size] of [
      ["block", "higher"],
      ["inline", "wider"],
    ] as const) {
      const timeline = new ScrollTimeline({ source: document.documentElement, axis });
      const scrolls = new Animation(new KeyframeEffect(null, null), timeline);
      scrolls.play();
      scrolls.ready.then(() => {
        if (document.getElementById("view")?.checkVisibility())
          console.error(`The panel itself was ${size} than its window`);
      });
    }
  };
  document.addEventListener("readystatechange", watch, { once: true });
}

/** Presses where something stands, whatever comes there just then. */
export async function pressAt(page: Page, control: Locator): Promise<void> {
  const { x, y, width, height } = (await control.boundingBox())!;
  await page.mouse.click(x + width / 2, y + height / 2);
}

/** What lies over the page has steps in the history, which the browser takes a moment for. A hand is slower than that. */
const historyFollowed = (page: Page): Promise<unknown> =>
  page.waitForFunction(() => {
    const { layers, at } = history.state ?? {};
    return (at === location.href ? layers : 0) === document.querySelectorAll("[aria-modal=true]").length;
  });

/** So soon after the rows of a list have moved, a finger finds those that stood there before (web/core/scrolling/stay-put.ts). */
const QUICK_MS = 400;

const orderAround = (row: Locator): Promise<string | undefined> =>
  row.evaluate((part) => part.closest("#wx-rows")?.textContent ?? undefined);

/** Whoever taps on a row has seen where it stands. */
function tapAsAHand(page: Page): void {
  const locators = Object.getPrototypeOf(page.locator("html")) as Locator & { isHand?: boolean };
  if (locators.isHand) return;
  const { tap } = locators;
  locators.isHand = true;
  locators.tap = async function (this: Locator, options) {
    for (let seen = await orderAround(this); seen !== undefined; ) {
      await new Promise((over) => setTimeout(over, QUICK_MS));
      const order = await orderAround(this);
      if (order === seen) break;
      seen = order;
    }
    return tap.call(this, options);
  };
}

/** Spells a word as an input method does: its letters stand in the field, and are still being worked on. */
export async function spell(
  page: Page,
  letters: string,
): Promise<{ choose(word: string): Promise<unknown> }> {
  const browser = await page.context().newCDPSession(page);
  for (let end = 1; end <= letters.length; end++) {
    const text = letters.slice(0, end);
    await browser.send("Input.imeSetComposition", { text, selectionStart: end, selectionEnd: end });
  }
  return { choose: (word) => browser.send("Input.insertText", { text: word }) };
}

/** Opens an address as a link on the page does, and returns once the panel has heard of it. */
export const follow = (page: Page, address: string): Promise<void> =>
  page.evaluate(
    (to) =>
      new Promise<void>((heard) => {
        addEventListener("hashchange", () => heard(), { once: true });
        location.hash = to;
      }),
    address,
  );

/** Unfolds all of a page that is needed now and then. */
export async function unfold(page: Page): Promise<void> {
  const folded = page.locator("details.section:not([open]) > summary");
  await folded.first().waitFor();
  while ((await folded.count()) > 0) await folded.first().click();
}

/** Whatever was answered before has been taken by the page. */
export const laterAnswer = (page: Page): Promise<unknown> =>
  page.evaluate(() => fetch("/api/health").then((reply) => reply.text()));

/**
 * Looks again after each second of the page's time, of which many pass at once. The page was opened after
 * `page.clock.install()`:
 *
 *   await asTimePasses(page, () => page.locator(".toast").count()).toBe(0);
 */
export const asTimePasses = <T>(page: Page, look: () => Promise<T>) =>
  expect.poll(
    async () => {
      // It may just be leaving for another document.
      await page.clock.runFor(1000).catch(() => {});
      await laterAnswer(page).catch(() => {});
      return look();
    },
    { intervals: [0] },
  );

/** The next read of an address is over: answered, and the answer taken, or given up because its page was left. */
export async function readIsOver(page: Page, path: string): Promise<void> {
  const isIt = (request: Request) => new URL(request.url()).pathname === path;
  await Promise.race([page.waitForEvent("requestfinished", isIt), page.waitForEvent("requestfailed", isIt)]);
  await laterAnswer(page);
}
