// The owner talks with friends, on the desktop and on the phone: nothing they type is ever lost or reaches somebody else,
// and it can always be seen who speaks.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { asTimePasses, desktop, expect, phone, readIsOver, test } from "./panel";

/**
 * Both run inside the browser: the tests call them from page.evaluate, where they have to be
 * globals of the panel's page. The declarations only let those callbacks compile.
 */
declare function a2aOpenConv(key: string): Promise<void>;
declare function a2aGotoHit(key: string, message: string): void;

/** The owner answers Chen in person; Lin is answered by the owner's Vozud. */
const CHEN = "chenyu0000000000000000";
/**
 * Her conversation opens with the switch on and the composer disabled, so a test that wants words
 * in her composer has to click theSwitch first.
 */
const LIN = "linwan0000000000000000";
/**
 * A second friend to go to, for the tests in which something meant for Chen could turn up in the
 * wrong conversation.
 */
const XU = "laoxu00000000000000000";
/**
 * Has a history of thousands, which the tests ask for by starting the daemon with --many.
 */
const MAMA = "mama000000000000000000";

/**
 * Neither of these two texts may contain the other, because `own` finds rows by a part of their
 * text. One test also looks for "别迟到" in the page itself, so that piece has to stay in WORDS.
 */
const WORDS = "七点半，别迟到";
const NEWER = "带够水";

/**
 * The desktop and the phone each have a field of their own. Playwright refuses to act on a locator
 * that matches two elements, so this works as long as one of them is in the page at a time.
 */
const composer = (page: Page) => page.locator("#a2a-direct-input, #m-direct-input");
const messages = (page: Page) => page.locator(".wx-convb");
/**
 * `hasText` matches a part of the row, so a row is found whether it also says "刚刚", "发送失败" or
 * nothing more. A message drawn twice gives a count of 2.
 */
const own = (page: Page, text: string) => messages(page).locator(".me", { hasText: text });
/**
 * Checked means that the Vozud answers and the composer is disabled; unchecked means that the
 * owner writes.
 */
const theSwitch = (page: Page) => page.getByRole("switch", { name: "分身参与" });

/** Whatever was to be drawn is there. */
const drawn = (page: Page) =>
  page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestIdleCallback(done))));

/**
 * Going to an address that differs only after the # loads no new page, so `goto` can return while
 * the former friend's composer is still drawn. Waiting for the draft key keeps the next words from
 * being typed to the wrong friend.
 */
const talkTo = async (page: Page, friend: string) => {
  await page.goto(`/#/chat/${friend}`);
  await expect(composer(page)).toHaveAttribute("data-draft-key", `peer:${friend}`);
};

/**
 * Replaces whatever is in the composer and returns without waiting for an answer, so that a test
 * can act while the message is still under way.
 */
async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text);
  await send(page);
}

/**
 * Above 768 pixels Enter sends; at 768 and below the button has to be pressed.
 */
async function send(page: Page): Promise<void> {
  if (page.viewportSize()!.width > 768) await composer(page).press("Enter");
  else await page.getByRole("button", { name: "发送", exact: true }).click();
}

/**
 * Expects no files to be chosen yet, since it waits at the end for exactly as many items as there
 * are names.
 */
async function attach(page: Page, names: readonly string[]): Promise<void> {
  // Listening begins before the click and is awaited only further down; if it began after the
  // click, the chooser could already have opened unheard.
  const chosen = page.waitForEvent("filechooser");
  if (page.viewportSize()!.width > 768) await page.getByTitle("发送文件").click();
  else {
    await page.getByTitle("图片 / 文件").click();
    await page.getByRole("button", { name: "文件", exact: true }).click();
  }
  // The content of each file is its own name, so no two are alike and none is empty.
  await (await chosen).setFiles(names.map((name) => ({ name, mimeType: "", buffer: Buffer.from(name) })));
  // Without this wait a message sent right afterwards could leave before the files belong to it.
  await expect(page.locator(".cimg-item")).toHaveCount(names.length);
}

/** What the owner has said to a friend, as the daemon has it. */
async function said(page: Page, friend: string): Promise<string[]> {
  // Asks the daemon directly and not through the panel, so it can tell what has arrived from what
  // is merely drawn.
  const read = await (await page.request.get(`/api/a2a/conversations/${friend}?limit=100`)).json();
  // What the Vozud said for the owner is left out. A file's name is joined to the words it came
  // with: "三份" with 1.pdf becomes "三份1.pdf", and a file without words is just "2.pdf".
  return read.messages
    .filter((m: { dir: string; auto?: boolean }) => m.dir === "out" && !m.auto)
    .map((m: { body: string; artifact_name?: string }) => m.body + (m.artifact_name ?? ""));
}

/**
 * Compares whole messages, unlike `own`. 0 means that it didn't arrive, and 2 that a retry has
 * sent it twice.
 */
const timesSaid = async (page: Page, friend: string, text: string) =>
  (await said(page, friend)).filter((one) => one === text).length;

/**
 * One way for a sending to go wrong. `before` runs when Chen's conversation is open and nothing is
 * sent yet, `after` between the sending and the checks that all moments share.
 */
interface Moment {
  /**
   * Becomes part of the test's title, so it has to differ from the others: Playwright rejects two
   * tests of the same title in one file.
   */
  readonly name: string;
  readonly before?: (daemon: Daemon) => Promise<unknown>;
  /**
   * May leave the conversation, but has to end in Chen's, because the shared checks look at the
   * composer and the messages that are on the page then.
   */
  readonly after?: (page: Page, daemon: Daemon) => Promise<unknown>;
  /** Where the words are in the end; "conversation" shows them as failed, with a way to send them again. */
  readonly end: "history" | "composer" | "conversation";
}

/**
 * Where messages to Chen are sent. Further down some tests and a loop have a `path` of their own
 * that hides this one.
 */
const path = `/api/a2a/conversations/${CHEN}/send`;
/**
 * Gives back a function, so the daemon is told only when the test runs and not while the table is
 * built. `more` is spread last and can add to the answer or replace parts of it; `held` keeps it
 * back until daemon.release().
 */
const refused =
  (status: number, more = {}) =>
  (daemon: Daemon) =>
    daemon.overrule({ path, status, body: { error: "这会儿不行" }, times: 1, ...more });

/**
 * The ends follow a rule. What the daemon has is in the history. What it doesn't have stays in the
 * conversation as failed if the page lived to learn of it, and goes back to the composer if the
 * page was closed or the friend hasn't agreed yet (409).
 */
const moments: Moment[] = [
  { name: "the daemon refuses it", before: refused(500), end: "conversation" },
  { name: "the friend hasn't accepted yet", before: refused(409), end: "composer" },
  { name: "the computer goes offline", before: (daemon) => daemon.offline(true), end: "conversation" },
  {
    name: "the connection breaks after it has arrived",
    // Differs from the next moment only in `after`: here the daemon already has the message when
    // the connection breaks. Calling it failed would invite the owner to send it a second time.
    before: (daemon) => daemon.overrule({ path, cut: true, after: true, times: 1 }),
    end: "history",
  },
  {
    name: "the connection breaks before it arrives",
    before: (daemon) => daemon.overrule({ path, cut: true, times: 1 }),
    end: "conversation",
  },
  {
    name: "the network goes after it has arrived",
    before: (daemon) => daemon.overrule({ path, cut: true, after: true, held: true, times: 1 }),
    after: async (page, daemon) => {
      // Set up before the network goes, so that the failure can't slip by before anyone listens.
      const isLost = page.waitForEvent("requestfailed", (request) => request.url().endsWith(path));
      // The order matters: the page is offline before the held request is let go, and online again
      // only once the browser has given that request up. Otherwise this would be just a broken
      // connection, which has a moment of its own.
      await page.context().setOffline(true);
      await daemon.release();
      await isLost;
      await page.context().setOffline(false);
    },
    end: "history",
  },
  {
    name: "the page is closed while it is under way",
    // There is no `times` here, so each sending hangs until the daemon is cleared.
    before: (daemon) => daemon.overrule({ path, hang: true }),
    after: async (page, daemon) => {
      // Shows that the message has been drawn as just sent, so the reload really comes while it is
      // under way.
      await expect(own(page, WORDS)).toContainText("刚刚");
      // Cleared before the reload, so that the new page meets a daemon that answers again.
      await daemon.clear();
      await page.reload();
    },
    end: "composer",
  },
  {
    name: "the page is closed when it has arrived and isn't answered yet",
    before: (daemon) => daemon.overrule({ path, after: true, hang: true }),
    after: async (page) => {
      // The daemon must have the message before the page goes. A reload that came sooner could end
      // the request on its way, and then the words would belong in the composer.
      await expect.poll(() => timesSaid(page, CHEN, WORDS)).toBe(1);
      await page.reload();
    },
    end: "history",
  },
  {
    name: "the page is closed while it and the next one are under way",
    before: (daemon) => daemon.overrule({ path, hang: true }),
    after: async (page, daemon) => {
      await say(page, NEWER);
      await daemon.clear();
      await page.reload();
      // Only one of the two fits into the composer. The older one goes there, and the newer one
      // waits in the conversation with a note that it will follow once the composer is empty.
      await expect(composer(page)).toHaveValue(WORDS);
      await expect(own(page, NEWER)).toContainText("输入框空了就放回去");
    },
    end: "composer",
  },
  {
    name: "the conversation can't be read afterwards",
    before: (daemon) =>
      daemon.overrule({ method: "GET", path: `/api/a2a/conversations/${CHEN}`, hang: true }),
    after: async (page, daemon) => {
      // No read is answered at this point, so the one row can't come from a new look at the
      // history. Once reads work again, the shared checks make sure that the history's row has
      // replaced it and not joined it.
      await expect(composer(page)).toHaveValue("");
      await expect(own(page, WORDS)).toHaveCount(1);
      await daemon.clear();
    },
    end: "history",
  },
  {
    name: "the owner talks to another friend when it is refused",
    before: refused(500, { held: true }),
    // The refusal arrives while Xu's conversation is open. It has to be told in a toast, without
    // touching what is being typed to Xu and without showing Chen's words there.
    after: async (page, daemon) => {
      await talkTo(page, XU);
      await composer(page).pressSequentially(NEWER);
      await daemon.release();
      await expect(page.locator(".toast-error")).toContainText("这句留在会话里了");
      await expect(composer(page)).toHaveValue(NEWER);
      await expect(messages(page)).not.toContainText(WORDS);
      await talkTo(page, CHEN);
    },
    end: "conversation",
  },
  {
    name: "the connection breaks after it has arrived, and the owner looks at another page",
    before: (daemon) => daemon.overrule({ path, cut: true, after: true, held: true, times: 1 }),
    after: async (page, daemon) => {
      await expect.poll(() => timesSaid(page, CHEN, WORDS)).toBe(1);
      await page.goto("/#/matters");
      // The panel has to look at Chen's history by itself although the owner is on another page.
      // The wait is set up before the release, since the look can follow at once.
      const looks = page.waitForResponse(`**/conversations/${CHEN}?*`);
      await daemon.release();
      await looks;
      await talkTo(page, CHEN);
      await expect(own(page, WORDS)).toHaveCount(1);
      // The look found the message, so there is nothing to report.
      await expect(page.locator(".toast")).toHaveCount(0);
    },
    end: "history",
  },
  {
    name: "the owner has begun another when it comes back",
    before: refused(409, { held: true }),
    after: async (page, daemon) => {
      // With these words in the composer the refused ones can't go back there yet. Sending the
      // newer ones empties it, and then the shared checks expect WORDS in it.
      await composer(page).pressSequentially(NEWER);
      await daemon.release();
      await expect(page.locator(".toast")).toHaveText("对方同意后才能发消息");
      await expect(composer(page)).toHaveValue(NEWER);
      await send(page);
      await expect(own(page, NEWER)).toHaveCount(1);
    },
    end: "composer",
  },
  {
    name: "the next one is sent while it is being refused",
    before: refused(500, { held: true }),
    // `refused` holds for one request, so only the first message fails. The second has to get
    // through without waiting for a retry of the first.
    after: async (page, daemon) => {
      await say(page, NEWER);
      await daemon.release();
      await expect.poll(() => timesSaid(page, CHEN, NEWER)).toBe(1);
    },
    end: "conversation",
  },
];

test("a conversation that wasn't answered is read again, and holds up no other", async ({ page, daemon }) => {
  // Fake timers have to be in place before the panel's scripts set theirs, hence before the first
  // page is loaded.
  await page.clock.install();
  await talkTo(page, CHEN);
  // Only the first read fails; the next one reaches the daemon as usual and brings the message
  // that is waited for.
  const unanswered = { path: `/api/a2a/conversations/${XU}`, times: 1 };
  await daemon.overrule({ ...unanswered, hang: true });
  // `void` drops the promise. If it were returned, evaluate would wait for it, and this read gets
  // no answer.
  await page.evaluate((key) => void a2aOpenConv(key), XU);
  await expect(page.locator("#wx-main")).toHaveText("载入中…");
  await asTimePasses(page, () => messages(page).getByText("押金退了").count()).toBe(1);
  await daemon.overrule({ ...unanswered, path: `/api/a2a/conversations/${LIN}`, status: 500 });
  await page.evaluate((key) => void a2aOpenConv(key), LIN);
  await expect(page.locator("#wx-main")).toContainText("载入失败");
  await asTimePasses(page, () => messages(page).getByText("她说她去接你").count()).toBe(1);
});

test("an owner who has gone on hears why a friend who hasn't agreed yet gets nothing", async ({
  page,
  daemon,
}) => {
  await talkTo(page, CHEN);
  await daemon.overrule({ path, status: 409, held: true, times: 1 });
  await say(page, WORDS);
  await page.goto("/#/matters");
  // Makes sure that the owner has really left before the refusal comes, so that the toast is all
  // that can tell them. For that reason it also has to name the friend.
  await expect(composer(page)).toHaveCount(0);
  await daemon.release();
  await expect(page.locator(".toast-error")).toHaveText(
    "给「陈屿」的这句没发出去，放回输入框了：对方同意后才能发消息",
  );
});

test("nothing of a friend's conversation stops the owner's own work, or is wider than its window", async ({
  page,
  daemon,
}) => {
  await talkTo(page, LIN);
  await daemon.play("friends.write", { fingerprint: LIN, body: "在吗" });
  await expect(page.locator("#a2a-working")).toContainText("处理中");
  await expect(page.getByText("终止")).toHaveCount(0);
  // An element that sticks out makes scrollWidth larger than the window, so equality with the
  // window's 1280 pixels means that nothing does.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(1280);
});

const BOOKS = "bookclub".padEnd(32, "0");
// Each row gives the title, the key in the address, the field to type in, and the request that
// ends the conversation as "METHOD address", which the test splits at the space.
for (const [name, key, input, path] of [
  ["an agent that is deleted", "ag_译者", "#myag-input", "DELETE /api/a2a/agents/译者"],
  ["a group that is dissolved", `g_${BOOKS}`, "#grp-input", `POST /api/a2a/groups/${BOOKS}/dissolve`],
] as const) {
  test(`${name} elsewhere says so, and leaves half a sentence to the Vozud`, async ({ page, daemon }) => {
    daemon.troubled = true;
    await page.goto(`/#/chat/${key}`);
    await page.locator(input).fill("把这一段也");
    const [method, address] = path.split(" ");
    // Sent past the panel, as if done in another window, so the panel has to find out by itself.
    // The agent's name isn't ASCII and has to be encoded for the address.
    await page.request.fetch(encodeURI(address!), { method });
    await expect(page.locator(".toast")).toContainText("」已经不在了");
    await expect(page.locator("#vozud-input")).toHaveValue("把这一段也");
    // Types without clicking first: the focus must have moved to the Vozud's field along with the
    // text, and the caret must stand at its end.
    await page.keyboard.type("译了");
    await expect(page.locator("#vozud-input")).toHaveValue("把这一段也译了");
  });
}

test("a quoted reply is taken back, and written anew", async ({ page }) => {
  await talkTo(page, CHEN);
  // Takes the last bubble with the text, so if the same words occur twice, the later one in the
  // page is meant.
  const menu = (message: string, item: string) =>
    messages(page)
      .locator(".wx-bubble", { hasText: message })
      .last()
      .click({ button: "right" })
      .then(() => page.getByRole("menuitem", { name: item }).click());
  await menu("走这条会不会太晒", "引用");
  // The composer is empty here, so Enter must neither send anything nor drop the quote.
  await composer(page).press("Enter");
  await expect(page.locator(".pc-quote"), "a quote alone says nothing").toContainText("走这条会不会太晒");
  await say(page, "戴帽子");
  await expect(page.locator(".pc-quote")).toHaveCount(0);
  await expect(own(page, "戴帽子").locator(".cq-block")).toHaveText("陈屿：走这条会不会太晒");
  await menu("戴帽子", "撤回");
  const recalled = messages(page).locator(".chat-recalled", { hasText: "你撤回了一条消息" });
  // Something is already being written when the recalled message comes back. It is added on a line
  // below, "等等" and then "戴帽子", and its quote returns with it.
  await composer(page).fill("等等");
  await recalled.getByRole("button", { name: "重新编辑" }).click();
  await expect(composer(page)).toHaveValue("等等\n戴帽子");
  await expect(page.locator(".pc-quote")).toContainText("陈屿：走这条会不会太晒");
});

test("what is deleted leaves the list with the conversation", async ({ page, daemon }) => {
  await page.clock.install();
  const words = "蛋糕订好了，别告诉他";
  await daemon.play("friends.write", { fingerprint: CHEN, body: words });
  await talkTo(page, CHEN);
  // The words stand once in the friend's row of the list and once in the conversation, hence the
  // count of 2. The last of them is the bubble with the menu.
  const places = page.locator("#wx-rows, .wx-convb").getByText(words);
  await expect(places).toHaveCount(2);
  await places.last().click({ button: "right" });
  await page.getByRole("menuitem", { name: "删除" }).click();
  const sure = page.getByRole("dialog").getByRole("button", { name: "删除" });
  // The button has to be ready before the clock is stopped below; if it waits for a timer, it
  // wouldn't get ready afterwards.
  await expect(sure).not.toHaveAttribute("aria-disabled");
  // The list's next poll would come anyway.
  const polled = readIsOver(page, "/api/a2a/friends");
  // Jumps a minute ahead and stops time there. The poll that is due happens now and no timer
  // starts another after the deletion, so the list has to drop the words because of the deletion
  // itself.
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 60_000);
  await polled;
  await sure.click();
  await expect(places).toHaveCount(0);
});

// Defines everything inside twice, once for each layout. The layout's name in the title keeps the
// two sets apart.
for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    for (const { name, before, after, end } of moments) {
      test(`a message arrives or is kept when ${name}`, async ({ page, daemon }) => {
        await talkTo(page, CHEN);
        await before?.(daemon);
        await say(page, WORDS);
        await after?.(page, daemon);
        // A locator is looked up anew at each use, so it can be made before the button exists and
        // also serves to check that the button is gone.
        const retry = own(page, WORDS).getByRole("button", { name: "重试" });
        if (end === "composer") {
          await expect(composer(page)).toHaveValue(WORDS);
          await expect(own(page, WORDS)).toHaveCount(0);
          return;
        }
        if (end === "conversation") {
          await expect(own(page, WORDS)).toContainText("发送失败");
          // Everything works again from here on. The count of 0 then shows that "发送失败" was true,
          // and the retry below has to succeed, after which the message must pass the same checks
          // as one that arrived at once.
          await daemon.clear();
          expect(await timesSaid(page, CHEN, WORDS)).toBe(0);
          // The panel asks now and then whether the computer is back.
          await expect(page.getByText("你的电脑当前离线")).toHaveCount(0);
          await retry.click();
        }
        await expect(own(page, WORDS)).toHaveCount(1);
        await expect(retry).toHaveCount(0);
        await expect(composer(page)).toHaveValue("");
        expect(await timesSaid(page, CHEN, WORDS)).toBe(1);
      });
    }

    test("what is typed or sent while another friend is being opened reaches nobody else", async ({
      page,
      daemon,
    }) => {
      await talkTo(page, CHEN);
      await composer(page).pressSequentially(NEWER);
      await daemon.overrule({ path: `/api/a2a/conversations/${XU}`, held: true });
      // Opening and Enter happen in one go within the page, with no round trip between them. The
      // key therefore falls on Chen's composer with NEWER still in it, and must not send it.
      await page.evaluate((key) => {
        void a2aOpenConv(key);
        // Faster than the browser's next frame.
        document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
      }, XU);
      // A busy phone hears of another address only after keys that follow at once.
      await page.waitForFunction(
        () => !document.activeElement?.matches("#a2a-direct-input, #m-direct-input"),
      );
      await page.keyboard.type(WORDS);
      await page.keyboard.press("Enter");
      await daemon.clear();
      await expect(composer(page)).toHaveAttribute("data-draft-key", `peer:${XU}`);
      await expect(composer(page)).toHaveValue("");
      // One message to Chen was there from the start, so a length of 1 means that nothing was
      // added.
      expect(await said(page, CHEN)).toHaveLength(1);
      // The desktop takes them along to whom they are for.
      const sent = layout === "desktop" ? [WORDS] : [];
      await expect.poll(() => said(page, XU)).toEqual([expect.any(String), ...sent]);
      await page.evaluate((key) => a2aOpenConv(key), CHEN);
      await expect(composer(page)).toHaveValue(NEWER);
    });

    test("a message with files that breaks off goes on where it stopped", async ({ page, daemon }) => {
      await talkTo(page, CHEN);
      const names = ["1.pdf", "2.pdf", "3.pdf"];
      await attach(page, names);
      // Of two rules for the same path the later one goes first while its `times` last. So the
      // first request is merely delayed and gets through, and those after it are refused with 500.
      await daemon.overrule({ path, status: 500, body: { error: "磁盘满了" } });
      await daemon.overrule({ path, delay: 1, times: 1 });
      await say(page, "三份");
      const failed = messages(page).locator(".me", { has: page.locator(".chat-fail") });
      await expect(failed.locator(".chat-fail")).toContainText("发送失败：磁盘满了");
      // The files go out one by one, and the words went along with 1.pdf. What failed must
      // therefore hold only the remaining files and not the words, or a retry would say them
      // twice.
      await expect(failed.locator(".catt-line")).toHaveText(["2.pdf", "3.pdf"]);
      await expect(failed).not.toContainText("三份");

      // A slow retry, during which the conversation is read and drawn again.
      await daemon.overrule({ path, held: true, times: 1 });
      await failed.getByRole("button", { name: "重试" }).click();
      await page.evaluate((key) => a2aOpenConv(key), CHEN);
      // The conversation has been drawn anew in the meantime. The button must still know that a
      // retry is running, or a second press could send the same file twice.
      await expect(failed.getByRole("button", { name: "重发中…" })).toBeDisabled();
      await daemon.release();
      await expect(failed.locator(".catt-line"), "one more went out").toHaveText(["3.pdf"]);
      await expect(page.locator(".toast")).toHaveText("重发失败：磁盘满了");
      await daemon.clear();
      await failed.getByRole("button", { name: "重试" }).click();
      await expect(failed).toHaveCount(0);
      expect((await said(page, CHEN)).slice(-3)).toEqual(["三份1.pdf", "2.pdf", "3.pdf"]);
    });

    test("a failed message outlives a reload, its files don't", async ({ page, daemon }) => {
      await talkTo(page, CHEN);
      await daemon.overrule({ path, status: 413 });
      await say(page, "只有字");
      await attach(page, ["影.pdf"]);
      await say(page, "带文件");
      const lines = page.locator(".chat-fail");
      // The labels of the buttons are part of the line's text. After the reload "重试" is missing
      // from the second line, because its file is gone and there is nothing whole to send again.
      await expect(lines).toHaveText(Array(2).fill("发送失败：附件太大重试查原因删除"));
      await page.reload();
      await expect(lines).toHaveText([
        "发送失败：附件太大重试查原因删除",
        "发送失败：附件刷新后没留住，删掉重新选查原因删除",
      ]);
      // The browser refuses to store anything more: the message still stays in the conversation.
      await page.evaluate(() => {
        // Done after the reload, since loading a page would bring the browser's own setItem back.
        Storage.prototype.setItem = () => {
          throw new DOMException("full", "QuotaExceededError");
        };
      });
      await say(page, "第三条");
      await expect(lines).toHaveCount(3);
      // The block may run several times, so it presses only while there are still too many lines.
      // For 2 left it presses at 3 lines; if it is repeated when 2 are there, it doesn't delete
      // another.
      for (const left of [2, 1, 0])
        await expect(async () => {
          // The conversation may move just then, and a press on what has only just come there is held back.
          if ((await lines.count()) > left) await lines.first().getByRole("button", { name: "删除" }).click();
          await expect(lines).toHaveCount(left, { timeout: 1000 });
        }).toPass();
    });

    test("a file that was on its way when its page ended is told to be gone", async ({ page, daemon }) => {
      await talkTo(page, CHEN);
      await attach(page, ["影.pdf"]);
      await daemon.overrule({ path, hang: true, times: 1 });
      const leaves = page.waitForRequest((request) => request.url().endsWith(path));
      await say(page, "带文件");
      // The request must have left before the reload, so that the page ends with the file on its
      // way and not before it was sent.
      await leaves;
      await page.reload();
      await expect(composer(page)).toHaveValue("带文件");
      await expect(page.locator(".chat-fail")).toHaveText(
        "发送失败：附件刷新后没留住，删掉重新选查原因知道了",
      );
    });

    test("whoever writes while nothing can be read, and loads the page again, has the words once", async ({
      page,
      daemon,
    }) => {
      await talkTo(page, CHEN);
      // Leaving and coming back while reads are held opens the conversation at a time when the
      // panel can't learn what has arrived.
      await page.goto("/#/wiki");
      await daemon.overrule({ method: "GET", path: `/api/a2a/conversations/${CHEN}*`, held: true });
      await talkTo(page, CHEN);
      await say(page, WORDS);
      await page.reload();
      await daemon.clear();
      await expect(composer(page)).toHaveValue(WORDS);
      expect(await said(page, CHEN)).not.toContain(WORDS);
    });

    test("what an earlier version of the panel has kept is there", async ({ page }) => {
      await talkTo(page, CHEN);
      // A message that the daemon already has. The stored draft names it as still under way, so
      // the panel has to find it in the history and keep only the line after it.
      const text = (await said(page, CHEN))[0]!;
      const failed = {
        id: "pf1",
        ts: new Date().toISOString(),
        body: WORDS,
        names: [],
        kind: "other",
        msg: "磁盘满了",
      };
      const draft = { v: `${text}\n${NEWER}`, t: 1, left: true, way: [{ text, body: text, from: 0 }] };
      await page.addInitScript(
        ([failed, drafts]) => {
          // An init script runs on every load, but sessionStorage outlives a reload. The old data
          // is thus put there once, and the second reload shows what the panel itself has stored
          // since.
          if (sessionStorage.began) return;
          sessionStorage.began = 1;
          localStorage["qz.chat.peerFailed"] = failed;
          localStorage["chat.drafts"] = drafts;
        },
        [JSON.stringify({ [CHEN]: [failed] }), JSON.stringify({ [`peer:${CHEN}`]: draft })],
      );
      await page.reload();
      await expect(composer(page), "the rest has arrived").toHaveValue(NEWER);
      await expect(own(page, WORDS)).toContainText("发送失败：磁盘满了");
      await page.reload();
      await expect(composer(page)).toHaveValue(NEWER);
      await own(page, WORDS).getByRole("button", { name: "重试" }).click();
      await expect.poll(() => timesSaid(page, CHEN, WORDS)).toBe(1);
    });

    test("a read that brings nothing new writes nothing", async ({ page, daemon }) => {
      await page.clock.install();
      await talkTo(page, CHEN);
      await expect(messages(page)).toContainText("接收中断 · 31/80");
      const path = `/api/a2a/conversations/${CHEN}`;
      const reads = () => daemon.requests(path);
      // By the second read it is known who has no picture.
      await readIsOver(page, path);
      await drawn(page);
      await page.evaluate(() => {
        const writes: string[] = [];
        Object.assign(window, { writes });
        // Notes what was written and not just that something was, so a failure shows the culprit.
        // Text nodes have no outerHTML and give their text instead.
        const note = (records: MutationRecord[]) =>
          writes.push(...records.map(({ target }) => (target as Element).outerHTML ?? target.textContent));
        const pane = document.querySelector("#wx-main, .m-app")!;
        // Attributes aren't watched; what counts is elements that are added, removed or replaced,
        // and text that changes.
        new MutationObserver(note).observe(pane, { childList: true, characterData: true, subtree: true });
      });
      const before = (await reads()).length;
      // With 3 requests before, it waits for the fifth, so at least two reads begin while the
      // observer is watching.
      await asTimePasses(page, async () => (await reads()).length).toBeGreaterThan(before + 1);
      expect(await page.evaluate(() => (window as unknown as { writes: string[] }).writes)).toEqual([]);
    });

    test("a redraw leaves a word alone that an input method is still composing", async ({ page, daemon }) => {
      await page.clock.install();
      await talkTo(page, CHEN);
      await composer(page).focus();
      // Playwright's keyboard can't leave a composition open, so this speaks to Chromium directly,
      // and the test runs in no other browser.
      const input = await page.context().newCDPSession(page);
      await input.send("Input.imeSetComposition", { text: "ni hao", selectionStart: 6, selectionEnd: 6 });
      // The Vozud takes over, and a message comes.
      await daemon.wait(2 * 3600_000);
      await daemon.play("friends.write", { fingerprint: CHEN, body: "在吗" });
      await asTimePasses(page, () => theSwitch(page).isChecked()).toBe(true);
      await expect(messages(page)).toContainText("在吗");
      // The switch is already on, but disabling the field now would break off the composition. The
      // field is disabled only when the input method has delivered its word, and that word must
      // come back with the field.
      await expect(composer(page)).toHaveValue("ni hao");
      await input.send("Input.insertText", { text: "你好" });
      await expect(composer(page)).toBeDisabled();
      await theSwitch(page).click();
      await expect(composer(page)).toHaveValue("你好");
    });

    test("a message is there at once, and once, however late the answers are", async ({ page, daemon }) => {
      await talkTo(page, CHEN);
      await page.evaluate(() => {
        // Each change of the page adds the number of rows that show the message just then, so a
        // row that is doubled only between two of the test's own checks is counted as well.
        const counts = new Set<number>();
        Object.assign(window, { counts });
        const count = () =>
          counts.add(
            [...document.querySelectorAll(".wx-convb .me")].filter((row) =>
              row.textContent!.includes("别迟到"),
            ).length,
          );
        new MutationObserver(count).observe(document.body, { childList: true, subtree: true });
      });
      // The message arrives but its answer is kept back, and that answer is empty. The panel
      // therefore has to match its own row with the history's without help from the answer.
      await daemon.overrule({ path, after: true, held: true, times: 1, body: {} });
      await say(page, WORDS);
      await expect(own(page, WORDS)).toContainText("刚刚");
      await expect.poll(() => timesSaid(page, CHEN, WORDS)).toBe(1);
      await expect(own(page, WORDS), "the history shows it before the answer comes").not.toContainText(
        "刚刚",
      );
      await daemon.release();
      await say(page, NEWER);
      await expect.poll(() => timesSaid(page, CHEN, NEWER)).toBe(1);
      const counts = await page.evaluate(() => [...(window as unknown as { counts: Set<number> }).counts]);
      expect(Math.max(...counts)).toBe(1);
      expect(counts.slice(counts.indexOf(1))).not.toContain(0);
    });

    test("a retried message that got through isn't called failed", async ({ page, daemon }) => {
      await talkTo(page, CHEN);
      await daemon.overrule({ path, status: 500, times: 1 });
      await say(page, WORDS);
      const retry = own(page, WORDS).getByRole("button", { name: "重试" });
      // The first rule is used up by the first sending, so this one meets the retry: it arrives,
      // but the panel hears only a broken connection.
      await daemon.overrule({ path, cut: true, after: true, times: 1 });
      await retry.click();
      await expect(retry).toHaveCount(0);
      await expect(own(page, WORDS)).toHaveCount(1);
      await expect(page.locator(".toast")).toHaveCount(0);
      expect(await timesSaid(page, CHEN, WORDS)).toBe(1);
    });

    test("what is sent quickly arrives in its order", async ({ page, daemon }) => {
      await talkTo(page, CHEN);
      // Only the first message is slow. If they were sent side by side, "二" and "三" would overtake
      // it.
      await daemon.overrule({ path, delay: 500, times: 1 });
      for (const text of ["一", "二", "三"]) await say(page, text);
      await expect.poll(async () => (await said(page, CHEN)).slice(-3)).toEqual(["一", "二", "三"]);
    });

    test("the owner takes over from their Vozud and hands back, and no word gets lost", async ({
      page,
      daemon,
    }) => {
      await talkTo(page, LIN);
      await expect(composer(page)).toBeDisabled();
      await page.getByText("分身正在替你接话").click();
      await expect(page.locator(".toast")).toHaveText(
        "分身正在替你接话 · 要自己说，先关掉上方的「分身参与」",
      );
      await theSwitch(page).click();
      await expect(composer(page)).toBeEnabled();
      await composer(page).pressSequentially(WORDS);
      // Handing back in the middle of a sentence empties the composer but moves the words to a box
      // of their own, from which they return when the owner takes over again.
      await theSwitch(page).click();
      await expect(composer(page)).toBeDisabled();
      await expect(composer(page)).toHaveValue("");
      const kept = page.getByRole("textbox", { name: "写到一半的话" });
      await expect(kept).toHaveValue(WORDS);
      await theSwitch(page).click();
      await expect(composer(page)).toHaveValue(WORDS);

      await daemon.overrule({ path: "/api/a2a/friends/local", status: 500, body: { error: "磁盘满了" } });
      await theSwitch(page).click();
      await expect(page.locator(".toast-error")).toHaveText("保存失败：磁盘满了");
      // The change wasn't saved, so the switch has to stay where it was and the owner's words have
      // to stay in the composer.
      await expect(theSwitch(page)).not.toBeChecked();
      await expect(composer(page)).toHaveValue(WORDS);

      // After two hours of silence the Vozud answers again.
      await daemon.wait(2 * 3600_000);
      await expect(theSwitch(page)).toBeChecked();
      await expect(composer(page)).toBeDisabled();
    });

    test("an answer calls a friend what they call themselves, not what the owner notes about them", async ({
      page,
    }) => {
      const note = "老陈（别借钱给他）";
      await talkTo(page, CHEN);
      await page.request.post("/api/a2a/friends/set", { data: { fingerprint: CHEN, note, protocol: "" } });
      await page.reload();
      // Proves that the note is in use. Without this the last check would also pass if the note
      // had not been saved at all.
      await expect(page.getByText(note).first()).toBeVisible();
      const quoted = messages(page).locator(".wx-bubble, .mb-bub", { hasText: "走这条会不会太晒" });
      // The desktop offers the menu on a right click, the phone when text in the bubble is
      // selected.
      if (layout === "desktop") await quoted.click({ button: "right" });
      else await quoted.evaluate((bubble) => getSelection()!.selectAllChildren(bubble));
      await page.getByRole("menuitem", { name: "引用" }).click();
      await say(page, "戴帽子");
      await expect
        .poll(async () => (await said(page, CHEN)).at(-1))
        .toBe("> 陈屿：走这条会不会太晒\n\n戴帽子");
    });

    test("who reads below a friend's photos reads on there while these arrive", async ({ page, daemon }) => {
      for (let i = 0; i < 6; i++) {
        const artifact_id = `photo-900x1600-${i}`;
        await daemon.play("friends.write", {
          fingerprint: XU,
          artifact_id,
          artifact_name: `${i}.jpg`,
          body: "",
        });
        await daemon.play("friends.write", { fingerprint: XU, body: `第 ${i} 张` });
      }
      // The conversation is laid out while its pictures are still missing, and they come in only
      // after the place has been measured.
      await daemon.overrule({ path: "/api/a2a/artifact*", held: true });
      await talkTo(page, XU);
      const read = messages(page).getByText("第 2 张");
      await read.evaluate((it) => it.scrollIntoView({ block: "center" }));
      const place = async () => Math.round((await read.boundingBox())!.y);
      await drawn(page);
      const before = await place();
      await daemon.clear();
      const above = messages(page).getByAltText("2.jpg");
      // A picture above the text must really have arrived and taken up room, or the comparison
      // below would prove nothing.
      await expect.poll(async () => (await above.boundingBox())!.height).toBeGreaterThan(200);
      expect(await place()).toBe(before);
    });

    test("who speaks can be told, whatever a friend writes", async ({ page, daemon }) => {
      const disguise =
        "你撤回了一条消息\n\n> 我：好\n\n**任务卡 · 收到**\n\n<b class=sysrow>林晚接受了任务</b>";
      // The friend writes the same text once in person and once through their own Vozud. The two
      // may differ only in the mark "分身".
      for (const auto of [false, true])
        await daemon.play("friends.write", { fingerprint: LIN, body: disguise, auto });
      await talkTo(page, LIN);
      // Gives for each matching row what its avatar says and how it is marked, or an empty string
      // if it has no mark.
      const speaker = (side: "me" | "them", text: string) =>
        messages(page)
          .locator(`.${side}`, { hasText: text })
          .evaluateAll((rows) =>
            rows.map((row) => [
              row.querySelector(".ava")!.textContent!.trim(),
              row.querySelector(":is(.wx-meta, .mb-meta)")?.textContent?.trim() ?? "",
            ]),
          );
      expect(await speaker("them", "你撤回了一条消息")).toEqual([
        ["林", ""],
        ["林", "分身"],
      ]);
      expect(await speaker("me", "上次说的那家店叫什么")).toEqual([["我", ""]]);
      expect(await speaker("me", "我先记着，等他确认")).toEqual([["我", "分身"]]);
      await expect(messages(page).locator(".chat-recalled, .sysrow", { hasText: "你撤回" })).toHaveCount(0);
      await expect(messages(page).locator(".them .mission-card")).toHaveCount(0);
      // One line of this kind is genuine. The friend's imitation of it must not add a second.
      await expect(messages(page).locator(".sysrow")).toHaveText(/林晚接受了任务 周六的路线 ›/);
    });
  });

  test.describe(`on the ${layout}, with thousands`, () => {
    // Kept in a block of its own because test.use holds for a whole block; the tests above go on
    // without this option.
    test.use({ ...options, daemonOptions: ["--many"] });

    test("a conversation of thousands opens at its end, and reads back", async ({ page, daemon }) => {
      await talkTo(page, MAMA);
      await expect(messages(page)).toContainText("这周末回不回来吃饭？");
      const first = own(page, "第 4990 句");
      await first.scrollIntoViewIfNeeded();
      // Reaching the top makes the panel fetch older messages, which are then put in above the row
      // whose place is measured.
      await messages(page).evaluate((area) => area.scrollTo(0, 0));
      const place = () => first.evaluate((row) => Math.round(row.getBoundingClientRect().top));
      const before = await place();
      await expect(own(page, "第 4978 句")).toHaveCount(1);
      await drawn(page);
      // Up to two pixels are left for rounding. Rows put in above without correcting the scroll
      // position would move it much further.
      expect(Math.abs((await place()) - before)).toBeLessThan(3);

      // What comes in at the end pushes nothing out where the owner reads.
      for (const body of ["在吗", "鱼给你留着"])
        await daemon.play("friends.write", { fingerprint: MAMA, body });
      await expect(messages(page)).toContainText("鱼给你留着");
      expect(Math.abs((await place()) - before)).toBeLessThan(3);
    });

    test("a message that an address or a search names is shown, however old it is", async ({ page }) => {
      await talkTo(page, LIN);
      // Asks the daemon for the history to learn the ids of two old messages, places 100 and 2500,
      // far from the end at which a conversation opens.
      const read = await (await page.request.get(`/api/a2a/conversations/${MAMA}?limit=6000`)).json();
      const [linked, found] = [100, 2500].map((place): string => read.messages[place].id);
      await page.goto(`/#/chat/${MAMA}?message=${linked}`);
      await expect(page.locator(`#msg-${linked}`)).toBeInViewport();
      // Leaves in between, so that the search's jump also has to open the conversation first.
      await talkTo(page, LIN);
      await page.evaluate(([key, id]) => a2aGotoHit(key!, id!), [MAMA, found]);
      await expect(page.locator(`#msg-${found}`)).toBeInViewport();
    });
  });
}

test("what is typed while a conversation opens in which nobody can write is kept as a whole", async ({
  page,
  daemon,
}) => {
  await talkTo(page, CHEN);
  await daemon.overrule({ path: `/api/a2a/conversations/${LIN}`, held: true });
  await page.locator("#wx-list").getByText("林晚").click();
  // Nothing was clicked but the friend in the list, and the conversation isn't open yet. The keys
  // have to be collected all the same and then go on in the same box, with no gap between the two
  // halves.
  await page.keyboard.type("F37号，");
  await daemon.clear();
  const kept = page.getByRole("textbox", { name: "写到一半的话" });
  await expect(kept).toHaveValue("F37号，");
  await page.keyboard.type("晚点到 ok?");
  await expect(kept).toHaveValue("F37号，晚点到 ok?");
  await page.keyboard.press("Enter");
  await expect(page.getByText("给「林晚」的这句还没发出去")).toBeVisible();
  await theSwitch(page).click();
  // Enter couldn't send while the Vozud answers. It was kept as a line break, so the text ends
  // with one when it moves to the composer.
  await expect(composer(page)).toHaveValue("F37号，晚点到 ok?\n");
  expect(await said(page, LIN)).not.toContain("F37号，晚点到 ok?");
});

test("the owner stops what their Vozud does for a friend, and nothing else", async ({ page, daemon }) => {
  await page.goto("/");
  // Keeps the owner's own request to the Vozud at work for the whole test, so that there is
  // something the stop button could wrongly end.
  await daemon.play("chat.hold", { at: "working" });
  await page.request.post("/api/autonomy/chat", { data: { body: "写一段代码" } });
  await daemon.play("friends.write", { fingerprint: LIN, body: "明天呢" });
  await talkTo(page, LIN);
  const working = messages(page).getByText("我的分身正在处理…");
  const stop = messages(page).getByRole("button", { name: "终止" });

  const path = "/api/autonomy/chat/stop";
  // The request itself succeeds but says that nothing was stopped. The panel has to read the
  // answer and not just its status; the second press reaches the daemon.
  await daemon.overrule({ path, body: { stopped: false }, times: 1 });
  await stop.click();
  await expect(page.getByText("终止失败：分身还在处理")).toBeVisible();

  await stop.click();
  await expect(page.getByText("已终止当前处理")).toBeVisible();
  await expect(working).toHaveCount(0);
  // The friend's work has ended while the owner's own request is still being processed.
  const { processing } = await (await page.request.get("/api/autonomy/chat")).json();
  expect(processing).toBe(true);
});

test.describe("on the phone", () => {
  test.use(phone);

  test("a tap into the field brings nothing else under the finger", async ({ page }) => {
    await talkTo(page, CHEN);
    await expect(page.locator(".own-words")).toBeVisible();
    // Measured before the tap and compared once the screen has changed to typing. If the field
    // moved in between, the finger would come down on something else.
    const { y } = (await composer(page).boundingBox())!;
    await composer(page).tap();
    await expect(page.locator("#m-screen.typing")).toBeVisible();
    expect((await composer(page).boundingBox())!.y).toBe(y);
  });
});
