// What waits in a composer and what leaves it: words, quotes and files belong to their conversation, arrive in order, and
// none of them goes astray.

import type { BrowserContext, Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { insideAndroidApp } from "./host-shells";
import { onScreenKeyboard } from "./keyboard";
import { desktop, expect, follow, phone, test } from "./panel";

/**
 * Serves three purposes here: the POSTs that `sent` picks out, the history that `history` reads
 * with a limit, and the rules that delay or refuse messages to the Vozud. A rule without a method
 * on this path also catches the GETs.
 */
const CHAT = "/api/autonomy/chat";

/**
 * This id belongs to the desktop layout. On the phone the same conversation has `#m-vozud-input`,
 * so tests that run in both layouts find their field by `textarea[data-draft-key]:enabled`
 * instead.
 */
const composer = (page: Page) => page.locator("#vozud-input");
const messages = (page: Page) => page.locator("#vozud-body");
const quote = (page: Page) => page.locator(".pc-quote");
const waiting = (page: Page) => page.locator(".cimg-item");

/**
 * Going from one `#` address to another keeps the document and all that it holds in memory. A test
 * that wants the page really gone has to go to `about:blank` or reload.
 */
async function openChat(page: Page, address = "/#/chat"): Promise<void> {
  await page.goto(address);
  await expect(composer(page)).toBeVisible();
}

/**
 * `fill` replaces whatever stood in the field, a draft included, where `pressSequentially` adds to
 * it. Nothing here waits for the message to arrive, so two calls in a row make two quick
 * sentences.
 */
async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text);
  await composer(page).press("Enter");
}

/**
 * The wait for the file chooser has to begin before the click, or its event could pass unheard. On
 * return the file needn't be shown yet; a test that depends on that checks `waiting` itself.
 */
async function choose(page: Page, name: string, size = 9): Promise<void> {
  const [chooser] = await Promise.all([
    page.waitForEvent("filechooser"),
    page.getByTitle("发送文件").click(),
  ]);
  // The content is `size` times the letter x. Size matters where a test wants reading and sending
  // to take a while, or counts what arrives: 3,000,000 bytes become 4,000,000 characters of
  // base64.
  await chooser.setFiles({ name, mimeType: "application/pdf", buffer: Buffer.alloc(size, "x") });
}

/**
 * `files` is absent, not empty, when a message carries none. `data` is the content as base64 text,
 * so it is a third longer than the file.
 */
interface Sent {
  readonly body: string;
  readonly files?: readonly { readonly name: string; readonly data: string }[];
}

/** What has reached the daemon, in order. */
const sent = async (daemon: Daemon) =>
  (await daemon.requests(CHAT)).filter(({ method }) => method === "POST").map(({ body }) => body as Sent);

/** The owner's latest messages in the history. */
async function history(page: Page, count: number): Promise<string[]> {
  // This request comes from the test and not from the page's scripts, so a fake clock installed in
  // the page doesn't hold it up. It does show the daemon's own record, whatever the page displays.
  const read = await (await page.request.get(`${CHAT}?limit=100`)).json();
  // The direction is seen from the daemon: what comes in is what the owner wrote.
  const own = read.messages.filter((m: { dir: string }) => m.dir === "in");
  // File names are put behind the words, so a message "看这份" with one file reads "看这份 合同.pdf". With
  // fewer than `count` messages the list is simply shorter, which is why callers that expect new
  // ones poll.
  return own
    .slice(-count)
    .map((m: { body: string; files?: { name: string }[] }) =>
      [m.body, ...(m.files ?? []).map(({ name }) => name)].join(" "),
    );
}

test.describe("two tabs with one conversation", () => {
  // A page of the same context shares cookies and `localStorage` with the first one, as two tabs
  // of one browser do. A page from a new context would know nothing of the other's drafts.
  const another = async (context: BrowserContext) => {
    const tab = await context.newPage();
    await openChat(tab);
    return tab;
  };

  test("what was sent in one isn't offered again by the other", async ({ page, context }) => {
    await openChat(page);
    await composer(page).pressSequentially("周六三点");
    // The field is left before the second tab opens, because that tab has to find the words as
    // soon as it has loaded.
    await composer(page).blur();
    const other = await another(context);
    await expect(composer(other)).toHaveValue("周六三点");
    // The cursor goes behind the draft that was taken over, so that the last character completes
    // it: "周六三点" and "见" become the "周六三点见" expected below.
    await composer(other).press("End");
    await composer(other).pressSequentially("见");
    await composer(other).press("Enter");
    await expect(composer(page)).toHaveValue("");
    // The field has already been emptied by the other tab's sending. Loading again shows that the
    // draft is gone from where it was kept too, and not just from the screen.
    await page.reload();
    await expect(messages(page)).toContainText("周六三点见");
    await expect(composer(page)).toHaveValue("");
  });

  test("what one sends in place of a draft leaves it to the other", async ({ page, context }) => {
    await openChat(page);
    await composer(page).pressSequentially("一封长信");
    await composer(page).blur();
    const other = await another(context);
    await expect(composer(other)).toHaveValue("一封长信");
    // `say` overwrites the draft in this tab and sends other words. The long letter itself has
    // gone nowhere, so the first tab must not drop it when it hears of the message.
    await say(other, "几点了？");
    // Waiting for the message here gives the next check its meaning: before the news has reached
    // this tab, its draft would be untouched in any case.
    await expect(messages(page)).toContainText("几点了？");
    await expect(composer(page)).toHaveValue("一封长信");
  });

  test("what one was refused, and the other has sent, can't be sent once more", async ({
    page,
    context,
    daemon,
  }) => {
    // `PARTNERS` is a constant declared further down. That works because a test's body runs after
    // the whole module has been evaluated; at the top level this line would throw.
    const [, address, path] = PARTNERS["a group"];
    const input = (tab: Page) => tab.locator("#grp-input");
    const refused = page.locator(".wx-convb").getByText("发送失败");
    await page.goto(`/#/chat/${address}`);
    // One refusal is enough for the first tab. The second tab's message, with the same words, has
    // to get through.
    await daemon.overrule({ method: "POST", path, status: 500, times: 1 });
    await input(page).fill("周六三点见");
    await input(page).press("Enter");
    await expect(refused).toBeVisible();
    await expect(input(page)).toHaveValue("周六三点见");
    await page.goto("/#/wiki");
    // The conversation must have left the screen before the other tab takes over its draft.
    // Otherwise two open fields would be compared, which is another case than coming back later.
    await expect(input(page)).toHaveCount(0);
    const other = await context.newPage();
    await other.goto(`/#/chat/${address}`);
    await expect(input(other)).toHaveValue("周六三点见");
    await input(other).press("Enter");
    await expect(other.locator(".wx-convb .me", { hasText: "周六三点见" })).toHaveCount(1);
    await page.goto(`/#/chat/${address}`);
    // Coming back must show one copy, the one that was delivered, with neither the mark of failure
    // nor the old words in the field. Any of these left over would invite the owner to send it
    // again.
    await expect(page.locator(".wx-convb .me", { hasText: "周六三点见" })).toHaveCount(1);
    await expect(refused).toHaveCount(0);
    await expect(input(page)).toHaveValue("");
  });

  test("what got lost while both were closed is called a failure, whichever opens first", async ({
    page,
    context,
    daemon,
  }) => {
    await openChat(page);
    await daemon.overrule({ method: "POST", path: CHAT, hang: true });
    await say(page, "订两张车票");
    // The message has to be on its way before the page goes. Closed earlier, the test could end up
    // with nothing lost at all.
    await expect.poll(() => sent(daemon)).toHaveLength(1);
    // Leaving for a blank page ends the app's scripts in this tab, while the storage of the
    // context remains for whichever tab opens next.
    await page.goto("about:blank");
    await daemon.clear();
    const other = await context.newPage();
    // The tab that opens first shows another page than the conversation. It must not use up the
    // knowledge of the lost message, which the first tab still has to report when it opens
    // afterwards.
    await other.goto("/#/matters");
    await expect(other.locator("#view")).toContainText("正在办");
    await openChat(page);
    await expect(messages(page).locator(".me", { hasText: "订两张车票" })).toContainText("发送失败", {
      timeout: 15_000,
    });
  });

  test("each keeps its own words, and those of a closed one go on in the other", async ({
    page,
    context,
  }) => {
    const other = await another(context);
    await openChat(page);
    await composer(page).pressSequentially("一封长信");
    // The second tab gets the focus and sends while the first holds an unfinished letter. Both
    // drafts belong to one conversation, yet neither may overwrite the other as long as both tabs
    // are open.
    await composer(other).focus();
    await say(other, "几点了？");
    await expect(composer(page)).toHaveValue("一封长信");
    await composer(other).pressSequentially("还有");
    await composer(other).blur();
    await page.goto("about:blank");
    // Once the first tab is gone, its words join those of the tab that is left: its own "还有"
    // first, then the letter on a new line.
    await expect(composer(other)).toHaveValue("还有\n一封长信");
    // With both tabs gone, the joined draft has to come from storage alone, in the same order.
    await other.close();
    await openChat(page);
    await expect(composer(page)).toHaveValue("还有\n一封长信");
  });
});

test("a quote and files stay with their conversation, and are there again with it", async ({
  page,
  daemon,
}) => {
  await openChat(page, "/#/s/vozud:today");
  await messages(page).locator(".ma-bubble").last().click({ button: "right" });
  await page.getByRole("menuitem", { name: "引用" }).click();
  await choose(page, "行程.pdf");
  await expect(waiting(page)).toHaveCount(1);

  // Another conversation takes over the very composer, or a new one.
  for (const address of ["/#/chat/__vozud__?conv=weekly", "/#/s/vozud:moving"]) {
    await page.goto(address);
    await expect(quote(page)).toHaveCount(0);
    await expect(waiting(page)).toHaveCount(0);
  }
  await say(page, "几点了？");
  await expect.poll(() => sent(daemon)).toMatchObject([{ body: "几点了？" }]);
  // `toMatchObject` accepts properties it wasn't told about, so the check above would pass with
  // files attached. Their absence needs a line of its own.
  expect((await sent(daemon))[0]!.files).toBeUndefined();

  await page.goto("/#/s/vozud:today");
  await expect(quote(page)).toContainText("分身：");
  await expect(waiting(page)).toHaveCount(1);
  await say(page, "这个");
  await expect.poll(async () => (await sent(daemon)).length).toBe(2);
  const [, second] = await sent(daemon);
  // A quote travels inside the body: one line that begins with `> ` and the speaker, an empty
  // line, then the owner's words. The dot doesn't match a line break, so a quote of several lines
  // would fail here.
  expect(second!.body).toMatch(/^> 分身：.+\n\n这个$/);
  expect(second!.files).toMatchObject([{ name: "行程.pdf" }]);
});

test("files go along that were chosen right before, and arrive before the next sentence", async ({
  page,
  daemon,
}) => {
  await openChat(page);
  // The first message is answered late, which gives the two after it the chance to overtake.
  // Without the delay, the right order could be mere luck.
  await daemon.overrule({ method: "POST", path: CHAT, delay: 600, times: 1 });
  await composer(page).fill("看这份");
  await choose(page, "合同.pdf", 3_000_000);
  // Enter follows at once, without a check that the file is shown. A file still being read at this
  // moment has to go along with the sentence all the same.
  await composer(page).press("Enter");
  await say(page, "第二句");
  await say(page, "第三句");
  await expect.poll(() => history(page, 3)).toEqual(["看这份 合同.pdf", "第二句", "第三句"]);
  const [first] = await sent(daemon);
  // Base64 turns three bytes into four characters, so 3,000,000 bytes give exactly 4,000,000 with
  // no padding. A shorter string would mean that the file was cut off.
  expect(first!.files![0]!.data).toHaveLength(4_000_000);
});

test("a file that takes long isn't lost, and holds nothing up for more than a minute", async ({
  page,
  daemon,
}) => {
  // The clock has to be replaced before the app loads, so that the timers it sets run on the fake
  // one and a minute can pass quickly.
  await page.clock.install();
  await openChat(page);
  await daemon.overrule({ method: "POST", path: CHAT, hang: true, times: 1 });
  await choose(page, "合同.pdf");
  await expect(waiting(page)).toHaveCount(1);
  await say(page, "看这份");
  await say(page, "第二句");
  await expect(messages(page).getByText("刚刚")).toHaveCount(2);
  // At 50 seconds the second sentence must still wait behind the file. The next step brings the
  // total to 62, past the minute, and then it has to leave although the first message is still
  // unanswered.
  await page.clock.runFor(50_000);
  await expect(messages(page).getByText("发送中…")).toHaveCount(2);
  expect(await history(page, 1)).not.toEqual(["第二句"]);
  await page.clock.runFor(12_000);
  await expect.poll(() => history(page, 1)).toEqual(["第二句"]);
  // From two messages under way to one: the second has arrived, while the file is neither given up
  // nor reported as failed. That is also why no toast may appear.
  await expect(messages(page).getByText("发送中…"), "the file is still on its way").toHaveCount(1);
  await expect(page.locator(".toast")).toHaveCount(0);
});

/** Everybody whom the owner writes to: their name, the address of their conversation, and where messages go. */
const PARTNERS = {
  "the Vozud": ["我的分身", "__vozud__", CHAT],
  "a friend": ["陈屿", "chenyu0000000000000000", "/api/a2a/conversations/chenyu0000000000000000/send"],
  "a group": [
    "周末徒步",
    "g_hike0000000000000000000000000000",
    "/api/a2a/groups/hike0000000000000000000000000000/send",
  ],
  "an agent": ["译者", "ag_译者", "/api/a2a/agents/%E8%AF%91%E8%80%85/chat"],
} as const;

for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("a message that is refused behind its owner's back is told with whom it was for", async ({
      page,
      daemon,
    }) => {
      // The list is opened first and waited for, so that the partners' names are known by the time
      // a refusal has to be put into words. The next test covers the case without the lists.
      await page.goto("/#/chat");
      await expect(page.locator(".wx-ci", { hasText: "周末徒步" })).toBeVisible();
      for (const [name, address, path] of Object.values(PARTNERS)) {
        await page.goto(`/#/chat/${encodeURIComponent(address)}`);
        // The held answer stays back until `release`, so the refusal comes when the owner is
        // already on another page. Each partner gets a rule for one message, set before the
        // sending.
        await daemon.overrule({
          method: "POST",
          path,
          status: 500,
          body: { error: "磁盘满了" },
          held: true,
          times: 1,
        });
        await page.locator("textarea[data-draft-key]:enabled").fill("好");
        await page.getByRole("button", { name: "发送", exact: true }).click();
        await page.goto("/#/matters");
        await daemon.release();
        // Toasts of earlier partners may still be there, hence the last one. It has to name both
        // the partner and the daemon's reason.
        await expect(page.locator(".toast-error").last()).toContainText(
          new RegExp(`给「${name}」的.*磁盘满了`),
        );
      }
    });

    test("also when their conversation is all that has been read", async ({ page, daemon }) => {
      // Both lists hang for the whole test, so the name in the toast can come from nowhere but
      // what the conversation itself has delivered.
      for (const path of ["/api/a2a/friends", "/api/a2a/groups"]) await daemon.overrule({ path, hang: true });
      for (const [name, address, path] of [PARTNERS["a friend"], PARTNERS["a group"]]) {
        await page.goto(`/#/chat/${address}`);
        await daemon.overrule({ method: "POST", path, status: 500, held: true, times: 1 });
        await page.locator("textarea[data-draft-key]:enabled").fill("好");
        await page.getByRole("button", { name: "发送", exact: true }).click();
        await page.goto("/#/matters");
        // The field must be gone before the answer is released. A refusal that came while the
        // conversation was still shown would be told there, which isn't the case meant here.
        await expect(page.locator("textarea[data-draft-key]")).toHaveCount(0);
        await daemon.release();
        await expect(page.locator(".toast-error").last()).toContainText(`给「${name}」的`);
      }
    });

    for (const [who, [name, address, path]] of Object.entries(PARTNERS)) {
      test(`what is refused while the owner writes the next message to ${who} stays in sight`, async ({
        page,
        daemon,
      }) => {
        const conversation = `/#/chat/${encodeURIComponent(address)}`;
        const input = page.locator("textarea[data-draft-key]:enabled");
        const refused = page.locator(".wx-convb .me", { hasText: "头一句" });
        const body = { error: "磁盘满了" };
        // The same course runs twice: first the owner stays in the conversation, then goes to
        // another page before the refusal comes. Either way the message must end up marked in the
        // conversation, and the new draft untouched.
        for (const leaves of [false, true]) {
          await page.goto(conversation);
          await daemon.overrule({ method: "POST", path, status: 500, body, held: true, times: 1 });
          await input.fill("头一句");
          await page.getByRole("button", { name: "发送", exact: true }).click();
          // These words are written while the first message is still unanswered. As the field is
          // taken, the refused sentence can't come back into it, and has to stay among the
          // messages instead.
          await input.pressSequentially("后一句");
          if (leaves) {
            await page.goto("/#/matters");
            await expect(input).toHaveCount(0);
          }
          await daemon.release();
          if (leaves) {
            await expect(page.locator(".toast-error")).toContainText(`给「${name}」的`);
            await expect(page.locator(".toast-error")).toContainText("留在会话里了");
            await page.goto(conversation);
          }
          await expect(page.locator(".wx-convb")).toContainText("发送失败：磁盘满了");
          await expect(refused).toHaveCount(1);
          await expect(input).toHaveValue("后一句");
          // The second round begins without the failed message and the draft of the first. Left in
          // storage, they would give two refused messages where one is expected. The reload drops
          // what the page still holds in memory.
          await page.evaluate(() => localStorage.clear());
          await page.reload();
        }
      });
    }
  });
}

for (const [who, [, address, path]] of Object.entries(PARTNERS)) {
  test(`the same words to ${who} once more are another message, and so is a picture behind them`, async ({
    page,
    daemon,
  }) => {
    const posts = async () =>
      (await daemon.requests(path)).filter(({ method }) => method === "POST").map(({ body }) => body as Sent);
    await page.goto(`/#/chat/${encodeURIComponent(address)}`);
    const input = page.locator("textarea[data-draft-key]:enabled");
    const send = page.getByRole("button", { name: "发送", exact: true });
    // With the first answer held back, the second "好" and the picture are sent while the fate of
    // the first is open. That is when equal messages could be taken for one sent twice.
    await daemon.overrule({ method: "POST", path, held: true, after: true, times: 1, body: {} });
    for (let i = 0; i < 2; i++) {
      await input.fill("好");
      await send.click();
      await expect(input).toHaveValue("");
    }
    // A picture reaches the field as it would from the clipboard: a paste event made by hand, with
    // the file in its data. It bubbles and can be cancelled like a real one, so handlers further
    // up see it too.
    await input.evaluate((it) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(["x"], "a.png", { type: "image/png" }));
      it.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
    });
    await expect(waiting(page)).toHaveCount(1);
    await send.click();
    await expect(waiting(page)).toHaveCount(0);
    await daemon.release();
    // A picture without words has an empty body, so it counts as a third message of its own. The
    // list proves number and order together.
    await expect.poll(async () => (await posts()).map(({ body }) => body)).toEqual(["好", "好", ""]);
  });
}

test.describe("with a keyboard on the screen", () => {
  const input = (page: Page) => page.locator("textarea[data-draft-key]:enabled");
  const send = (page: Page) => page.getByRole("button", { name: "发送", exact: true });
  const said = async (daemon: Daemon, path: string) =>
    (await daemon.requests(path))
      .filter(({ method }) => method === "POST")
      .map(({ body }) => (body as Sent).body);

  test.describe("of a phone", () => {
    test.use(phone);
    for (const [who, [, address, path]] of Object.entries(PARTNERS)) {
      test(`the last word to ${who} leaves with its message`, async ({ page, daemon }) => {
        await page.goto(`/#/chat/${encodeURIComponent(address)}`);
        const keyboard = await onScreenKeyboard(page);
        await input(page).tap();
        await keyboard.type("see you tomorrow");
        await send(page).tap();
        // The next word follows the tap directly. Anything that remained of the first message in
        // the field or the keyboard would turn up beside "ok", both in the value and in what is
        // sent.
        await keyboard.type("ok");
        await expect(input(page)).toHaveValue("ok");
        await send(page).tap();
        await expect.poll(() => said(daemon, path)).toEqual(["see you tomorrow", "ok"]);
      });
    }
  });

  test.describe("of a tablet", () => {
    // Touch is switched on without the phone's options, so the desktop layout is used with a
    // finger. `tap` needs a context that has touch.
    test.use({ hasTouch: true });
    test("Enter sends at once, and not only the words before the last", async ({ page, daemon }) => {
      await openChat(page);
      const keyboard = await onScreenKeyboard(page);
      await input(page).tap();
      for (const words of ["see you tomorrow", "ok"]) {
        await keyboard.type(words);
        await keyboard.enter();
        await expect(input(page)).toHaveValue("");
      }
      await expect.poll(() => said(daemon, CHAT)).toEqual(["see you tomorrow", "ok"]);
    });
  });
});

test("what comes back while the owner types on doesn't run together with it", async ({ page, daemon }) => {
  await openChat(page);
  await daemon.offline(true);
  await composer(page).focus();
  // The line break at the end is typed as the Enter key, which sends. Offline, the sentence can't
  // leave and comes back into the field while the owner still has the cursor there.
  await page.keyboard.type("第一句\n");
  await expect(composer(page)).toHaveValue("第一句");
  await page.keyboard.type("two");
  // The returned sentence and the new word are kept on separate lines, "第一句" and "two", rather
  // than becoming "第一句two".
  await expect(composer(page)).toHaveValue("第一句\ntwo");
});

test("what is typed while the first conversation can't be read is there once it can", async ({
  page,
  daemon,
}) => {
  const path = "/api/autonomy/chat";
  await daemon.overrule({ method: "GET", path, status: 500, body: { error: "还没醒" } });
  await page.goto("/#/chat");
  await expect(page.getByText("还没醒")).toBeVisible();
  // No field is clicked or filled beforehand; the keys go to the page as it is while it shows the
  // error. The page isn't loaded again by the test either, so it must recover by itself and still
  // have the word.
  await page.keyboard.type("three");
  await daemon.clear();
  await expect(composer(page)).toHaveValue("three");
});

test("what came back and is sent again at once leaves nothing for the next words", async ({
  page,
  daemon,
}) => {
  await openChat(page);
  await daemon.overrule({ method: "POST", path: "/api/autonomy/chat", status: 409, times: 1 });
  await composer(page).focus();
  await page.keyboard.type("第一句\n");
  await expect(composer(page)).toHaveValue("第一句");
  // The returned words leave again by the button, and typing goes on without a pause. If the field
  // still counted them as returned, "two" would find them, or a line break, in front of it.
  await page.getByRole("button", { name: "发送", exact: true }).click();
  await page.keyboard.type("two");
  await expect(composer(page)).toHaveValue("two");
});

test.describe("the next letter goes into the conversation on the screen", () => {
  const CHEN = "/#/chat/chenyu0000000000000000";
  const chen = (page: Page) => page.locator("#a2a-direct-input");
  /** What the owner does with the mouse. */
  const presses: Record<string, (page: Page, daemon: Daemon) => Promise<unknown>> = {
    "a click on the send button": async (page) => {
      await chen(page).fill("第一句");
      await page.getByRole("button", { name: "发送", exact: true }).click();
    },
    "choosing a file": (page) => choose(page, "合同.pdf"),
    "removing it": async (page) => {
      await choose(page, "合同.pdf");
      await page.getByTitle("移除").click();
    },
    "giving up a quote": async (page) => {
      await page.locator(".wx-convb .them .wx-bubble").first().click({ button: "right" });
      await page.getByRole("menuitem", { name: "引用" }).click();
      await page.getByTitle("不引用了").click();
    },
    "deleting a message": async (page) => {
      await page.locator(".wx-convb .them .wx-bubble").first().click({ button: "right" });
      await page.getByRole("menuitem", { name: "删除" }).click();
      await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
      // An input method finds its place only there.
      await expect(chen(page)).toBeFocused();
    },
    "a look at what is beside the conversation": async (page) => {
      await page.getByTitle("好友设置").click();
      await expect(page.getByRole("textbox", { name: "备注名" })).toBeVisible();
      await page.locator("#scrim").click({ position: { x: 300, y: 400 } });
      await expect(chen(page)).toBeFocused();
    },
    "the same in Safari, where buttons take no focus": async (page, daemon) => {
      // A listener on the window imitates buttons that take no focus: it cancels the press and
      // passes the focus to the nearest ancestor with a `tabindex`. It starts at the button's
      // parent so that the button itself can't be chosen. A press the app has cancelled already is
      // left alone.
      await page.evaluate(() =>
        addEventListener("mousedown", (event) => {
          const button = (event.target as Element).closest("button");
          if (!button || event.defaultPrevented) return;
          event.preventDefault();
          button.parentElement!.closest<HTMLElement>("[tabindex]")?.focus();
        }),
      );
      await presses["a look at what is beside the conversation"]!(page, daemon);
    },
    "reading on in the messages": async (page) => {
      await page.locator(".wx-convb").click({ position: { x: 300, y: 10 } });
      await expect(chen(page)).toBeFocused();
    },
    "leaving the menu of a message": async (page) => {
      await page.locator(".wx-convb .them .wx-bubble").first().click({ button: "right" });
      await page.keyboard.press("Escape");
      await expect(chen(page)).toBeFocused();
    },
    "leaving a picture": async (page) => {
      await page.locator(".wx-convb .cimg-grid img").first().click();
      await page.getByRole("dialog").waitFor();
      await page.keyboard.press("ArrowRight");
      await page.keyboard.press("Escape");
      await expect(chen(page)).toBeFocused();
    },
    "taking over from the Vozud": async (page) => {
      const both = page.getByRole("switch", { name: "分身参与" });
      await both.click();
      await expect(chen(page)).toBeDisabled();
      await both.click();
      await expect(chen(page)).toBeEnabled();
    },
    "a look at another page, and back": async (page) => {
      await page.goto("/#/chat");
      await page.locator("#wx-rows").getByRole("button", { name: "陈屿", exact: true }).click();
      await expect(chen(page)).toBeFocused();
      await page.goto("/#/wiki");
      await expect(chen(page)).toHaveCount(0);
      await page.goBack();
      await expect(chen(page)).toBeFocused();
    },
    "a click on a name whose row shows a draft": async (page) => {
      await chen(page).fill("一半");
      const row = (name: string) => page.locator("#wx-rows").getByRole("button", { name, exact: true });
      await row("周末徒步").click();
      await expect(page.locator("#grp-input")).toBeFocused();
      await row("陈屿").click();
      await expect(chen(page)).toHaveValue("一半");
      // The value is emptied directly, because `fill` would focus the field and so bring about
      // what the test wants to find out. The draft has to go, since the common check expects
      // exactly "a b".
      await chen(page).evaluate((input: HTMLTextAreaElement) => {
        input.value = "";
      });
    },
  };
  for (const [name, press] of Object.entries(presses)) {
    test(`after ${name}`, async ({ page, daemon }) => {
      await page.goto(CHEN);
      await expect(chen(page)).toBeVisible();
      await press(page, daemon);
      // Nothing focuses the field between the mouse action and these keys. The space in the middle
      // matters: on a button that had kept the focus it would count as a press.
      await page.keyboard.type("a b");
      await expect(chen(page)).toHaveValue("a b");
    });
  }

  test("after a turn was stopped", async ({ page, daemon }) => {
    // The turn is held while the Vozud works, so that there is time to stop it. Otherwise the
    // answer could be finished before the button is found.
    await daemon.play("chat.hold", { at: "working" });
    await openChat(page);
    await say(page, "帮我查一下");
    // It stands beside the steps first, and then in the answer.
    await page
      .locator("#vozud-body")
      .getByRole("button", { name: /终止|停止/ })
      .last()
      .click();
    await page.keyboard.type("a b");
    await expect(composer(page)).toHaveValue("a b");
  });

  test("or says why nobody can write there, and a space presses nothing", async ({ page }) => {
    await openChat(page);
    await page.locator("#wx-rows").getByRole("button", { name: "林晚", exact: true }).click();
    await expect(chen(page)).toBeDisabled();
    // The listed clicks stay in the page and are read through the handle later. Listening in the
    // capture phase also catches clicks that a handler further down would stop. A space on a
    // focused button gives such a click.
    const presses = await page.evaluateHandle(() => {
      const pressed: string[] = [];
      addEventListener("click", ({ target }) => pressed.push((target as Element).outerHTML), true);
      return pressed;
    });
    await page.keyboard.type(" a b");
    const why = page.getByRole("status").filter({ hasText: "先关掉上方的「分身参与」" });
    await expect(why).toHaveCount(1);
    const bottom = await why.evaluate((line) => line.getBoundingClientRect().bottom);
    const both = page.getByRole("switch", { name: "分身参与" });
    // The hint must end above the switch that it tells the owner to use, not cover it.
    expect(bottom, "the switch can be seen").toBeLessThan((await both.boundingBox())!.y);
    expect(await presses.jsonValue()).toEqual([]);
    await both.click();
    await expect(chen(page)).toBeFocused();
  });

  test("and the messages can still be scrolled by keyboard, and selected", async ({ page }) => {
    // The low window makes the messages longer than their box. Without something to scroll, none
    // of the keys below could move anything.
    await page.setViewportSize({ width: 1280, height: 480 });
    await openChat(page);
    const text = messages(page).locator("p", { hasText: "今天有三件事" });
    const top = () => messages(page).evaluate(({ scrollTop }) => scrollTop);
    const atRest = async () => {
      // Minus one is no possible reading, so at least two are taken. The loop ends when two in a
      // row agree, that is, when a smooth scroll has come to rest.
      let at = -1;
      await expect.poll(async () => at === (at = await top())).toBe(true);
      return at;
    };
    const selected = () => page.evaluate(() => String(getSelection()));
    // For each key the sign of the movement is compared: 1 for down, -1 for up. The order of the
    // keys counts, since each needs room in its direction: PageDown follows Home, and PageUp
    // follows End.
    const moves = async (keys: Record<string, 1 | -1>) => {
      for (const [key, way] of Object.entries(keys)) {
        const before = await atRest();
        await page.keyboard.press(key);
        await expect.poll(async () => Math.sign((await top()) - before), key).toBe(way);
        await expect(composer(page)).toBeFocused();
      }
    };
    await text.click({ position: { x: 2, y: 8 } });
    await expect(composer(page)).toBeFocused();
    await moves({ End: 1, PageUp: -1, ArrowDown: 1, ArrowUp: -1, Home: -1, PageDown: 1 });

    await composer(page).fill("一半");
    await moves({ PageUp: -1, PageDown: 1 });
    // With words in the field, Home belongs to the text: the cursor goes to its beginning, and
    // "写了" lands before "一半". The page keys, tested just above, still move the messages.
    await page.keyboard.press("Home");
    await page.keyboard.type("写了");
    await expect(composer(page)).toHaveValue("写了一半");
    // Twenty lines are more than the field shows, so now the page keys have to scroll the draft
    // rather than the messages.
    await composer(page).fill("一行\n".repeat(20));
    const line = () => composer(page).evaluate(({ scrollTop }) => scrollTop);
    const last = await line();
    for (let pages = 0; pages < 2; pages++) await page.keyboard.press("PageUp");
    await expect.poll(line, "a long draft scrolls itself").toBeLessThan(last);
    await composer(page).fill("");

    await text.click({ position: { x: 2, y: 8 } });
    await expect(composer(page)).toBeFocused();
    // The first click has passed the focus on to the composer, yet a Shift-click must still extend
    // from where that click was. The selection therefore begins with the start of the paragraph.
    await text.click({ position: { x: 60, y: 8 }, modifiers: ["Shift"] });
    expect(await selected(), "from the last click on").toMatch(/^今天有/);
    await text.click({ position: { x: 60, y: 8 }, button: "right" });
    await page.keyboard.press("Escape");
    expect(await selected()).toMatch(/^今天有/);
    await page.keyboard.press("ControlOrMeta+C");
    await expect(composer(page), "what is copied needs no selection").toBeFocused();
  });

  test.describe("on a tablet", () => {
    test.use({ hasTouch: true });

    test("but a tap brings up no keyboard, and gives the cursor only beside a real one", async ({ page }) => {
      await page.goto("/#/matters");
      await page.getByRole("button", { name: "周报怎么写得短一点" }).tap();
      await messages(page).locator(".ma-bubble").first().waitFor();
      await expect(page.locator("textarea:focus")).toHaveCount(0);
      const answer = messages(page).locator(".ma-bubble").first();
      await composer(page).tap();
      // The screen's keys have no place on a keyboard.
      const screen = await page.context().newCDPSession(page);
      // The key is sent through the protocol without a `code`, as `page.keyboard` would add one
      // for a letter. The app has to take it for a key on the screen, so the tap that follows must
      // not bring back the cursor.
      await screen.send("Input.dispatchKeyEvent", { type: "keyDown", key: "a", text: "a" });
      await answer.tap();
      await expect(composer(page)).not.toBeFocused();
      // These keys do carry a code, which shows that a real keyboard is there. They reach the
      // field although it has lost the focus, giving "ab c", and from now on a tap may give it the
      // cursor.
      await page.keyboard.type("b c");
      await expect(composer(page)).toHaveValue("ab c");
      await answer.tap();
      await expect(composer(page)).toBeFocused();
    });
  });

  test("but not while the owner is in another field", async ({ page }) => {
    await openChat(page);
    const search = page.locator("#wx-list").getByRole("searchbox");
    await search.click();
    await page.keyboard.type("a b");
    await expect(search).toHaveValue("a b");
    await expect(composer(page)).toHaveValue("");
  });
});

test.describe("what waits in a conversation doesn't go out unseen", () => {
  const row = (page: Page) => page.locator("#wx-rows").getByRole("button", { name: "陈屿", exact: true });
  const chen = (page: Page) => page.locator("#a2a-direct-input");
  const SEND = "/api/a2a/conversations/chenyu0000000000000000/send";

  // What leads to a message waits until it has been read, also where the owner was before.
  const toMessage = (page: Page) => follow(page, "#/chat/chenyu0000000000000000?message=1");
  type Step = (page: Page) => Promise<unknown>;
  // Each case says what is left waiting, how the owner returns, and what the field holds after "好"
  // and Enter. Coming back by the list, Enter adds nothing: "工资的事好". Coming by a link to a
  // message, the new words stand on their own line and Enter remains as a line break.
  const waits: Record<string, [leave: Step, comeBack: Step, together: string]> = {
    "half a sentence": [(page) => chen(page).fill("工资的事"), (page) => row(page).click(), "工资的事好"],
    "a file": [(page) => choose(page, "工资条.pdf"), (page) => row(page).click(), "好"],
    "half a sentence, out of sight": [(page) => chen(page).fill("工资的事"), toMessage, "工资的事\n好\n"],
    "a file, out of sight": [(page) => choose(page, "工资条.pdf"), toMessage, "好\n"],
  };
  for (const [name, [leave, comeBack, together]] of Object.entries(waits)) {
    test(name, async ({ page, daemon }) => {
      await openChat(page);
      await row(page).click();
      await expect(chen(page)).toBeFocused();
      await leave(page);
      await page.locator("#wx-rows").getByRole("button", { name: "我的分身" }).click();
      await expect(composer(page)).toBeFocused();
      await expect(page.locator("#wx-rows").getByText("[草稿]"), "it can be seen in the list").toBeVisible();
      // The rule is set after the first visit, so it catches the reading on return. Until
      // `release`, the owner types into a conversation whose messages haven't come yet.
      await daemon.overrule({
        method: "GET",
        path: "/api/a2a/conversations/chenyu0000000000000000",
        held: true,
        times: 1,
      });
      await comeBack(page);
      await page.keyboard.type("好");
      await page.keyboard.press("Enter");
      await daemon.release();
      await expect(chen(page)).toHaveValue(together);
      await expect(page.locator(".toast")).toContainText("看过再发");
      // The first Enter must send nothing, and the toast says why. After that the draft has been
      // seen, so the second Enter sends it, as one message.
      expect(await daemon.requests(SEND)).toEqual([]);
      await chen(page).press("Enter");
      await expect.poll(async () => (await daemon.requests(SEND)).length).toBe(1);
    });
  }

  test("a new sentence goes out although its owner has gone on, and what can't go is told", async ({
    page,
    daemon,
  }) => {
    await openChat(page);
    const name = (who: string) => page.locator("#wx-rows").getByRole("button", { name: who, exact: true });
    // None of the conversations can be read while the owner hurries through them. Each sentence
    // has to wait for its own conversation and not end up in the one that is on the screen when
    // reading works again.
    await daemon.overrule({ method: "GET", path: "/api/a2a/*", held: true });
    // The Vozud answers Lin.
    for (const who of ["陈屿", "周末徒步", "林晚", "我的分身"]) {
      await name(who).click();
      if (who === "我的分身") break;
      await page.keyboard.type("好");
      await page.keyboard.press("Enter");
    }
    await daemon.clear();
    // In Lin's conversation the owner can't write while the Vozud takes part, so this sentence
    // becomes a draft there and is reported. The other two must go out without a word.
    await expect(page.locator(".toast-error")).toHaveText("给「林晚」的这句还没发出去，留在那边的草稿里了");
    // The two expected messages are awaited first. The zero comes last and after the toast, since
    // a check for nothing would pass at once if it were made too early.
    for (const [path, times] of [
      [SEND, 1],
      ["/api/a2a/groups/hike0000000000000000000000000000/send", 1],
      ["/api/a2a/conversations/linwan0000000000000000/send", 0],
    ] as const)
      await expect.poll(async () => (await daemon.requests(path)).length, path).toBe(times);
    await expect(page.locator("#wx-rows").getByText("[草稿]")).toHaveCount(1);
  });
});

test("a page with a waiting file asks before it is loaded again", async ({ page }) => {
  await openChat(page);
  await choose(page, "合同.pdf");
  await expect(waiting(page)).toHaveCount(1);
  const asked = page.waitForEvent("dialog");
  // The reload isn't awaited yet: it can't finish before the question is answered, so waiting here
  // would block the test. The wait for the dialog is begun even earlier, so as not to miss it.
  const reload = page.reload();
  const dialog = await asked;
  expect(dialog.type()).toBe("beforeunload");
  await dialog.accept();
  await reload;
});

test("two quick sentences arrive in their order, and one that hangs holds up the next for a moment only", async ({
  page,
  daemon,
}) => {
  await openChat(page);
  await daemon.overrule({ method: "POST", path: CHAT, delay: 500, times: 1 });
  for (const words of ["第一句", "第二句"]) await say(page, words);
  await expect.poll(() => history(page, 2)).toEqual(["第一句", "第二句"]);
  // Unlike a file, a mere sentence that hangs may not delay the next one for a minute. No fake
  // clock is used here, so "第四句" has to arrive within the time the poll itself allows.
  await daemon.overrule({ method: "POST", path: CHAT, hang: true, times: 1 });
  for (const words of ["第三句", "第四句"]) await say(page, words);
  await expect(messages(page).locator(".me", { hasText: "第三句" })).toContainText("发送中…");
  await expect.poll(() => history(page, 1)).toEqual(["第四句"]);
});

test("what is said in a tunnel doesn't look as if it had arrived, and its owner hears soon after that it hasn't", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/chat/chenyu0000000000000000");
  const field = page.locator("#a2a-direct-input");
  await field.fill("快到站了");
  // The connection is cut after the page has loaded and the words are in the field, for reading as
  // well as for sending.
  await daemon.overrule({ path: "/api/*", cut: true });
  await field.press("Enter");
  const said = page.locator(".me", { hasText: "快到站了" });
  await expect(said).toContainText("刚刚");
  // For a moment the message may look like any other, with "刚刚". Four seconds on, it must admit
  // that it is still being sent.
  await page.clock.runFor(4000);
  await expect(said).toContainText("发送中…");
  // By now the daemon is asked only once a minute.
  for (let i = 0; i < 14; i++) await page.clock.runFor(10_000);
  await expect(said).toContainText("发送中…");
  await daemon.clear();
  // The clock isn't pushed on any more once the line is back. The owner must learn of the failure
  // within fifteen seconds, although the pauses between attempts had grown long.
  await expect(said).toContainText("发送失败", { timeout: 15_000 });
});

test("a composer that has grown shrinks again, however long its hint is", async ({ page }) => {
  // A narrow window and the English hint belong together: a long hint takes more room than the
  // short one, and mustn't keep the emptied field tall. The comparison at the end is therefore
  // exact.
  await page.setViewportSize({ width: 900, height: 700 });
  await openChat(page, "/?lang=en#/chat");
  const height = () => composer(page).evaluate((box) => box.getBoundingClientRect().height);
  const empty = await height();
  await composer(page).fill("one\ntwo\nthree");
  expect(await height()).toBeGreaterThan(2 * empty);
  await composer(page).press("Enter");
  await expect(composer(page)).toHaveValue("");
  expect(await height()).toBe(empty);
});

test("the keys that begin a new line in other programs do so here", async ({ page, daemon }) => {
  await openChat(page);
  await composer(page).focus();
  // Three keys add a line and the last one sends, so four letters leave as one message. Had one of
  // the first three sent it, the list would hold several shorter ones.
  for (const key of ["Control+Enter", "Alt+Enter", "Shift+Enter", "Enter"]) {
    await page.keyboard.type("a");
    await page.keyboard.press(key);
  }
  await expect.poll(async () => (await sent(daemon)).map(({ body }) => body)).toEqual(["a\na\na\na"]);
});

test("copying an answer under way takes its words, not its steps", async ({ page, daemon, context }) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await openChat(page);
  await daemon.play("chat.pace", { factor: 0.2 });
  await daemon.play("chat.hold", { at: "working" });
  await say(page, "帮我查一家能带狗的餐厅");
  const answer = messages(page).locator(".ma-bubble:has(.ma-handoff-wait.has-step)");
  // The steps are unfolded on purpose. Only when they stand in the bubble does it mean something
  // that the copy leaves them out.
  await answer.getByRole("button", { name: "处理过程" }).click();
  const copied = () => page.evaluate(() => navigator.clipboard.readText());
  await answer.click({ button: "right", position: { x: 20, y: 12 } });
  await page.getByRole("menuitem", { name: "复制" }).click();
  await expect(page.locator(".toast")).toHaveText("已复制");
  const words = await copied();
  expect(await answer.locator("p").first().textContent()).toBe(words);

  // The selection runs from the start of the question's row to behind the second child of the
  // answer's row. It thus spans the open steps as well, and the copy must still consist of the
  // question and the answer's words.
  await page.evaluate(() => {
    const rows = [...document.querySelectorAll("#vozud-body .wx-row")].slice(-2);
    getSelection()!.setBaseAndExtent(rows[0]!, 0, rows[1]!, 2);
  });
  await page.keyboard.press("ControlOrMeta+C");
  expect((await copied()).split(/\n+/)).toEqual(["帮我查一家能带狗的餐厅", words]);
});

test("every message has its menu by keyboard, and all of them cost one stop", async ({ page }) => {
  await openChat(page);
  await composer(page).focus();
  const bubbles = messages(page).locator(".wx-bubble, .ma-bubble");
  // Past what belongs to it: the way to its steps, and two answers to tap.
  for (let i = 0; i < 4; i++) await page.keyboard.press("Shift+Tab");
  await expect(bubbles.last()).toBeFocused();
  // One bubble alone can be reached by Tab, and the arrows move between them. With a stop for each
  // message, a long conversation would stand between the composer and the rest of the page.
  expect(await messages(page).locator(":is(.wx-bubble, .ma-bubble)[tabindex='0']").count()).toBe(1);
  await page.keyboard.press("ArrowUp");
  await expect(bubbles.nth(-2)).toBeFocused();
  for (const key of ["ContextMenu", "Shift+F10"]) {
    await page.keyboard.press(key);
    await expect(page.getByRole("menuitem", { name: "复制" })).toBeFocused();
    // Closing the menu has to return the focus to the bubble it was opened on, or the second key
    // in this loop would have nothing to act on.
    await page.keyboard.press("Escape");
    await expect(bubbles.nth(-2)).toBeFocused();
  }
  await page.keyboard.press("Shift+F10");
  // The menu opens on "复制", and one step up from there leads to the item that quotes. Choosing it
  // takes the focus to the composer, where the owner goes on writing.
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Enter");
  await expect(quote(page)).toContainText("我：");
  await expect(composer(page)).toBeFocused();
});

test("a conversation that has begun says why its partner stays", async ({ page }) => {
  await openChat(page);
  await composer(page).focus();
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  const why = page.locator("#sess-pickpop");
  await expect(why).toBeFocused();
  await expect(why).toContainText("本会话已和 我的分身 开聊，对象不能换");
  await page.keyboard.press("Escape");
  await expect(page.getByTitle("对象已锁定（本会话已开聊）")).toBeFocused();
});

test.describe("on the phone", () => {
  test.use(phone);
  const ORGANIZATION = "/#/chat/__vozud__?org_id=yunshangdushuhui000001";

  test("what other apps share goes to the owner's own conversation", async ({ page, daemon }) => {
    const shared = JSON.stringify([{ text: "周六的票" }, { id: "1", name: "票.pdf", mime: "" }]);
    // The surroundings of the app are set up before the page is opened, so that they are there
    // when its scripts start. What was shared is one text and one file; the file's content is
    // fetched separately through the route below.
    const app = await insideAndroidApp(page, { answers: { shareInTake: shared } });
    await page.route("/__sharein/*", (route) => route.fulfill({ body: "内容" }));
    const input = page.locator("#m-vozud-input");
    await page.goto(ORGANIZATION);
    await input.fill("制度在哪？");
    // The owner's own conversation takes a moment to load when the shared things come in. They
    // must wait for it and not drop into the organization's conversation, which is still on the
    // screen.
    await daemon.overrule({ method: "GET", path: CHAT, delay: 300 });
    await app.event("qz-share-in");
    // The field now shows the shared text alone. The question begun in the organization's
    // conversation stays there, and is found again below without the shared file.
    await expect(input).toHaveValue("周六的票");
    await expect(waiting(page)).toHaveCount(1);
    await page.goto(ORGANIZATION);
    await expect(input).toHaveValue("制度在哪？");
    await expect(waiting(page)).toHaveCount(0);
  });

  test("a long list of short lines is folded, and the menu on it leaves with it", async ({
    page,
    daemon,
  }) => {
    await daemon.play("chat.say", { body: `\`\`\`\n${"- 水\n".repeat(24)}\`\`\`` });
    // The list of conversations is visited first so that `goBack` later leads there.
    await page.goto("/#/chat");
    await page.goto("/#/chat/__vozud__");
    const list = page.locator("#mconv-body .ma-bubble").last();
    await expect(page.getByRole("button", { name: "展开全文" }).last()).toBeVisible();
    // The whole list has 24 lines; folded, its bubble has a fixed height of 220 pixels.
    expect((await list.boundingBox())!.height).toBe(220);
    // The selection brings up a menu that stands outside the bubble, so it doesn't vanish with the
    // conversation by itself and is checked for after going back.
    await list.evaluate((bubble) => getSelection()!.selectAllChildren(bubble));
    const menu = page.locator("#m-selmenu");
    await expect(menu).toBeVisible();
    await page.goBack();
    await expect(page.locator("#m-chat")).toBeVisible();
    await expect(menu).toHaveCount(0);
  });
});
