// Typing a message: what was typed and not sent is never lost, and Enter sends only when it is meant to.

import type { Page } from "@playwright/test";
import { withModules } from "./modules";
import { expect, test } from "./panel";

/**
 * Exists in the page, not in the test. The exports of the listed modules are reached through one
 * object, hence the joined types, so the list in `beforeEach` has to match this one.
 */
declare const modules: typeof import("../web/chat/composer/drafts") &
  typeof import("../web/chat/message/outbox") &
  typeof import("../web/core/requests/daemon") &
  typeof import("../web/core/markup") &
  typeof import("../web/core/page") &
  typeof import("../web/core/input/typing");

test.beforeEach(async ({ page }) => {
  await withModules(
    page,
    "chat/composer/drafts",
    "chat/message/outbox",
    "core/requests/daemon",
    "core/markup",
    "core/page",
    "core/input/typing",
  );
  await page.goto("/#/changelog");
});

/** Draws the composer of a conversation the way every page does, over the one that was there. */
async function openComposer(page: Page, key: string) {
  await page.evaluate((key) => {
    // Taken before the draw, which replaces the text area and with it the text, the focus and the
    // selection.
    const before = modules.chatCaptureDraft("box");
    // The button gives a test somewhere to put the focus, so that the text area loses it.
    const markup = modules.html`<textarea id="box" data-draft-key="${key}"></textarea><button>别处</button>`;
    // Ends the page that stands there, which might still draw.
    modules.viewRouteBegin();
    modules.draw(modules.$view(), markup);
    // Needs the new text area, so it comes after the draw. What was captured may belong to another
    // conversation, and then just the stored draft of this one may appear.
    modules.chatRestoreDraft("box", before);
  }, key);
  return page.locator("#box");
}

/**
 * Reads the text of the drawn markup: tags typed in a draft come out as characters if they were
 * escaped, and would be missing if they had become elements.
 */
const preview = (page: Page, key: string) =>
  page.evaluate(
    (key) => modules.element(modules.html`<p>${modules.chatDraftPreviewHTML(key)}</p>`).textContent,
    key,
  );

declare const answer: (failure?: { status: number }) => void;

/** A kind of conversation in which nothing was ever said, and whose next answer the test gives. */
const openChannel = (page: Page) =>
  page.evaluate(() => {
    // The promise stays open until the test calls `answer`. A new post replaces that function, so
    // it settles the latest one.
    const post = () =>
      new Promise((taken, refused) => {
        const answer = (failure?: object) =>
          failure ? refused(Object.assign(new Error("这会儿不行"), failure)) : taken({});
        // Set when a message is really being posted, so its presence tells a test that the send
        // has got this far.
        Object.assign(window, { answer });
      });
    // An empty history: nothing in it can show that a message has arrived after all.
    modules.channel("try", { post, history: async () => ({ end: 0, said: [] }) });
  });

const send = (page: Page) =>
  page.evaluate(() => {
    const message = modules.take(document.querySelector<HTMLTextAreaElement>("#box")!);
    // Not awaited, since the send ends only after the test has called `answer`, and `evaluate`
    // would otherwise hang.
    void modules.send(message!);
  });

test.describe("a draft is there again after", () => {
  const ways: Record<string, (page: Page) => Promise<unknown>> = {
    "the page is loaded again at once": (page) => page.reload(),
    "another conversation was opened": (page) => openComposer(page, "g:1"),
    "another conversation took over the text area": (page) =>
      page.evaluate(() => modules.chatDraftBind("box", "peer:b")),
    "the composer was drawn again": (page) => openComposer(page, "peer:a"),
  };
  for (const [name, leave] of Object.entries(ways)) {
    test(name, async ({ page }) => {
      // The spaces at both ends and the line break must survive too, so a draft can't be trimmed
      // when it is stored. Typing key by key gives the page no other sign that the owner has
      // finished.
      await (await openComposer(page, "peer:a")).pressSequentially(" 周六三点\n见 ");
      await leave(page);
      await expect(await openComposer(page, "peer:a")).toHaveValue(" 周六三点\n见 ");
    });
  }
});

test("a redraw keeps the text, the focus and the selection, but not in another conversation", async ({
  page,
}) => {
  const box = await openComposer(page, "peer:a");
  await box.fill("周六三点");
  // Selects the last character, 点. What is typed after the redraw replaces it: 周六三 and 两点 make
  // 周六三两点. A lost selection would leave 周六三点两点.
  await box.press("Shift+ArrowLeft");
  await openComposer(page, "peer:a");
  await page.keyboard.type("两点");
  await expect(box).toHaveValue("周六三两点");
  await openComposer(page, "peer:b");
  await expect(box).toHaveValue("");
  // `box` is a locator and finds whichever text area stands there now, so this looks at the one of
  // the other conversation.
  await expect(box).not.toBeFocused();
});

test("the conversation list shows a draft as long as there is one", async ({ page }) => {
  const box = await openComposer(page, "g:1");
  await box.fill("<b>带\n\n水</b>");
  // Leaves the text area before the preview is read, as an owner does who looks at the list.
  await page.getByText("别处").focus();
  // The tags stay visible as text, and the two line breaks shrink to one space.
  expect(await preview(page, "g:1")).toBe("[草稿] <b>带 水</b>");
  // A blank draft counts as none, so the mark disappears as well.
  await box.fill(" ");
  await page.getByText("别处").focus();
  expect(await preview(page, "g:1")).toBe("");
});

test("of too many drafts the oldest goes", async ({ page }) => {
  await page.clock.install();
  // From 0 to 100 makes 101 drafts. Losing number 0 and keeping number 1 puts the limit at 100.
  for (let i = 0; i <= 100; i++) {
    await page.evaluate((i) => modules.chatDraftPut(`peer:${i}`, "稿"), i);
    // One millisecond apart, so that it is clear which draft is the oldest.
    await page.clock.runFor(1);
  }
  expect(await preview(page, "peer:0")).toBe("");
  expect(await preview(page, "peer:1")).toBe("[草稿] 稿");
});

test.describe("a message on its way", () => {
  test.beforeEach(({ page }) => openChannel(page));

  // What the owner has typed meanwhile, how the send ends, and what the composer then holds when it is drawn anew.
  const endings: Record<string, [typed: string, isTaken: boolean, left: string]> = {
    "arrives: nothing is left": ["", true, ""],
    "arrives while the next is typed: that stays": ["还有", true, "还有"],
    "is refused: it is back": ["", false, "好"],
    "is refused while the next is typed: that stays": ["还有", false, "还有"],
  };
  for (const [name, [typed, isTaken, left]] of Object.entries(endings)) {
    test(name, async ({ page }) => {
      const box = await openComposer(page, "try:a");
      await box.fill("好");
      await send(page);
      // A redraw while the message is out: it must appear neither in the composer nor in the list
      // as a draft, or the owner might send it twice.
      await openComposer(page, "try:a");
      await expect(box, "no draft while it is on its way").toHaveValue("");
      expect(await preview(page, "try:a")).toBe("");
      await box.fill(typed);
      // The send may have something to do before it posts, and until then there is no `answer` to
      // call.
      await page.waitForFunction(() => "answer" in window);
      await page.evaluate((isTaken) => answer(isTaken ? undefined : { status: 500 }), isTaken);
      // Goes by way of another conversation, so that the text comes from what is stored and not
      // from what the last text area held.
      await openComposer(page, "try:b");
      await expect(await openComposer(page, "try:a")).toHaveValue(left);
    });
  }

  for (const [name, typed, left] of [
    ["comes back when the page ends first", "", "好"],
    ["waits for what was typed since when the page ends", "还有", "还有"],
  ] as const) {
    test(name, async ({ page }) => {
      const box = await openComposer(page, "try:a");
      await box.fill("好");
      await send(page);
      // Typed key by key, not filled in, so nothing at all happens to the field when `typed` is
      // empty.
      await box.pressSequentially(typed);
      await page.getByText("别处").focus();
      await page.reload();
      // The reload has ended the open send together with its channel, so the kind of conversation
      // must be made known again before its composer is drawn.
      await openChannel(page);
      await expect(await openComposer(page, "try:a")).toHaveValue(left);
      await box.fill("");
      // With "还有" typed, emptying the field makes room and "好" comes back. With nothing typed, "好"
      // was already there and has just been deleted, so the field stays empty.
      await expect(box).toHaveValue(typed && "好");
    });
  }
});

test("a message that has arrived isn't given back because much was said since", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/try", cut: true });
  await page.evaluate(() => {
    const all = Array.from({ length: 5 }, (_, at) => ({ at, body: `${at}`, files: [] as string[] }));
    const post = (_: unknown, stop: AbortSignal) => {
      // The message arrives although its request fails, and 60 others follow. With the five from
      // before that makes 66 entries, and "好" is at index 5.
      for (const body of ["好", ...Array(60).fill("还有")]) all.push({ at: all.length, body, files: [] });
      return modules.say("/api/try", {}, stop);
    };
    // By default the last 50 are given, here 16 to 65, which leaves out index 5. Whoever takes
    // this page for the whole history would think that "好" was lost and give it back.
    const history = async (_: string, limit = 50) => {
      const said = all.slice(-limit);
      return { begin: all.length - said.length, end: all.length, said };
    };
    modules.channel("try", { post, history });
  });
  const box = await openComposer(page, "try:a");
  await box.fill("好");
  const end = page.evaluate(() =>
    modules.send(modules.take(document.querySelector<HTMLTextAreaElement>("#box")!)!),
  );
  // Null would mean that the message isn't known to have arrived.
  expect(await end).not.toBeNull();
  await expect(box).toHaveValue("");
});

test.describe("Enter", () => {
  // What is left out takes the defaults of the loop: a second since the last word, nothing sent,
  // no line broken.
  interface Press {
    key?: { shiftKey?: boolean; isComposing?: boolean; keyCode?: number };
    /** Milliseconds since an input method has finished a word. */
    after?: number;
    sends?: boolean;
    /**
     * Separate from `sends`, because an Enter that has just chosen a word must do neither.
     */
    breaksLine?: boolean;
  }
  const presses: Record<string, Press> = {
    "sends by itself": { sends: true },
    "breaks the line with Shift": { key: { shiftKey: true }, breaksLine: true },
    "belongs to an input method that is at work": { key: { isComposing: true }, breaksLine: true },
    "belongs to an input method that only tells by its code": { key: { keyCode: 229 }, breaksLine: true },
    "does nothing when it has just chosen a word": { after: 100 },
    "sends once the word stands there": { after: 200, sends: true },
  };
  for (const [name, { key, after = 1000, sends = false, breaksLine = false }] of Object.entries(presses)) {
    test(name, async ({ page }) => {
      const box = await openComposer(page, "peer:a");
      // The clock stands still at 0 for the end of the word and at `after` for the key. The
      // outcome depends on that distance and not on the speed of the machine: 100 is too soon, 200
      // is enough.
      await page.clock.setFixedTime(0);
      await box.dispatchEvent("compositionend");
      await page.clock.setFixedTime(after);
      const did = await box.evaluate((box, key) => {
        let sends = false;
        box.onkeydown = (event) => {
          sends = modules.chatEnterSends(event);
          if (sends) event.preventDefault();
        };
        // Must be cancelable, or `preventDefault` would have no effect and the line would seem to
        // break in all cases.
        const press = new KeyboardEvent("keydown", { key: "Enter", cancelable: true, ...key });
        // `dispatchEvent` runs the handler at once and returns false if the default was prevented.
        // It has to stand before `sends`, which is read after the handler has set it.
        return { breaksLine: box.dispatchEvent(press), sends };
      }, key);
      expect(did).toEqual({ sends, breaksLine });
    });
  }

  /** What browsers report of somebody quick: keys that go down and up, and the end of a word. */
  const reports: Record<string, readonly [report: string, sends: boolean]> = {
    "sends at once what the space bar has picked": ["+Space end -Space +Enter", true],
    "sends it also before the space bar is up": ["+Space end +Enter", true],
    "sends it where the key is reported after the word": ["end +Space -Space +Enter", true],
    "doesn't send letters that it has only taken": ["+Digit4 -Digit4 end +Enter", false],
    "sends them when it is pressed again": ["+Digit4 -Digit4 end +Enter -Enter +Enter", true],
  };
  for (const [name, [report, sends]] of Object.entries(reports)) {
    test(name, async ({ page }) => {
      const box = await openComposer(page, "peer:a");
      // All the reports happen at one moment, so the time since the word can't decide. What counts
      // is which keys went down and up around its end.
      await page.clock.setFixedTime(1000);
      const did = await box.evaluate((box, report) => {
        let sends = false;
        box.onkeydown = (event) => {
          sends = modules.chatEnterSends(event);
        };
        // The first character says which way the key goes, and the rest is its code: "+Space" is a
        // keydown of Space. For "end" the first character is "e", which stands for no key event,
        // so it becomes the end of a word.
        for (const [way, ...code] of report.split(" ")) {
          const type = { "+": "keydown", "-": "keyup" }[way!];
          const key = { key: code.join(""), code: code.join(""), bubbles: true };
          box.dispatchEvent(type ? new KeyboardEvent(type, key) : new CompositionEvent("compositionend"));
        }
        // Each keydown overwrites the result, so the last one decides. In "+Enter -Enter +Enter"
        // the first press may be held back as long as the second sends.
        return sends;
      }, report);
      expect(did).toBe(sends);
    });
  }
});
