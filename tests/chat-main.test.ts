// The owner talks with their Vozud on the desktop: nothing they type is ever lost, nothing disturbs them while
// they write, and what they see is what there is.

import type { Page, Request } from "@playwright/test";
import type { Daemon } from "./daemon";
import { asTimePasses, expect, laterAnswer, readIsOver, test } from "./panel";

/**
 * The sentence whose fate most of the delivery tests follow. Neither text contains the other, so a
 * row or a composer holding one can't pass for the other.
 */
const WORDS = "把第 4 页补上";
const NEWER = "还有一件事";

const composer = (page: Page) => page.locator("#vozud-input");
const messages = (page: Page) => page.locator("#vozud-body");

/**
 * `fill` replaces whatever the composer holds, and the function returns once Enter is pressed, not
 * once the message has arrived. Whoever needs the arrival has to wait for it separately, by
 * `landed` or by what is drawn.
 */
async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text);
  await composer(page).press("Enter");
}

/** Whatever was to be drawn is there. */
const drawn = (page: Page) =>
  page.evaluate(
    () =>
      new Promise((done) =>
        requestAnimationFrame(() => requestAnimationFrame(() => requestIdleCallback(done))),
      ),
  );

/** How often the owner's words stand in the daemon's history. */
async function landed(page: Page, text: string): Promise<number> {
  // Asked through `page.request` and not read off the screen, so a row that the panel draws ahead
  // of the daemon's answer doesn't count.
  const read = await (await page.request.get("/api/autonomy/chat?limit=100")).json();
  // The whole body has to match: a sentence that was sent twice gives 2, and one that is merely
  // quoted inside a longer message gives 0.
  return read.messages.filter((m: { dir: string; body: string }) => m.dir === "in" && m.body === text).length;
}

test.describe("whatever happens to a sentence on its way, it arrives or comes back", () => {
  // One row of the table below. `before` runs with the page open and nothing of `WORDS` typed yet,
  // `after` runs once `WORDS` has been sent, and `end` chooses the closing checks. The loop under
  // the table turns each row into a test of its own.
  interface Moment {
    readonly name: string;
    readonly before?: (page: Page, daemon: Daemon) => Promise<unknown>;
    readonly after?: (page: Page, daemon: Daemon) => Promise<unknown>;
    /** Where the words are in the end. */
    readonly end: "history" | "composer";
  }
  // Sending and reading share this address, so the `method` in a rule decides which of the two it
  // disturbs.
  const path = "/api/autonomy/chat";
  // Returns a function that fits `before`. With `times: 1` the rule is spent on `WORDS`, and later
  // messages get the daemon's ordinary answer.
  const refused = (status: number) => (_: Page, daemon: Daemon) =>
    daemon.overrule({ method: "POST", path, status, body: { error: "这会儿不行" }, times: 1 });
  // Passes the page's time in steps of five seconds, 60 making twelve rounds and 100 making
  // twenty. Between the steps `laterAnswer` gives real requests their turn; one long jump would
  // run the timers without the failed reads that belong between them.
  const unread = async (page: Page, seconds: number) => {
    for (let passed = 0; passed < seconds; passed += 5) {
      await page.clock.runFor(5000);
      await laterAnswer(page);
    }
  };
  // Only the part after the # changes, so the document and its scripts live on and can still
  // receive the answer to a message under way. `page.reload()` is the harder case, where
  // everything in memory is gone.
  const leave = (page: Page) => page.goto("/#/wiki");
  const back = (page: Page) => page.goto("/#/chat");

  const moments: Moment[] = [
    { name: "the daemon refuses it", before: refused(500), end: "composer" },
    { name: "the conversation is busy", before: refused(409), end: "composer" },
    { name: "the computer goes offline", before: (_, daemon) => daemon.offline(true), end: "composer" },
    {
      name: "the connection breaks after it has arrived",
      // `after: true` lets the message arrive before the connection is cut. The panel sees the
      // same break as in the case without it, yet here the sentence has to end up in the history
      // exactly once.
      before: (_, daemon) => daemon.overrule({ method: "POST", path, cut: true, after: true, times: 1 }),
      end: "history",
    },
    {
      name: "its conversation can't be read for a minute",
      // Without `times` the rule stands until `daemon.clear()`, so each read fails in the
      // meantime.
      before: (_, daemon) => daemon.overrule({ method: "GET", path, status: 500 }),
      after: async (page, daemon) => {
        // A minute without a read is not yet a reason to give up: the composer stays empty and no
        // toast appears. The next case goes on to 100 seconds, by which time the panel has to
        // admit that it doesn't know.
        await unread(page, 60);
        await expect(composer(page)).toHaveValue("");
        await expect(page.locator(".toast")).toHaveCount(0);
        await daemon.clear();
      },
      end: "history",
    },
    {
      name: "its conversation can't be read for so long that nobody knows, and then it can",
      before: (_, daemon) => daemon.overrule({ method: "GET", path, status: 500 }),
      after: async (page, daemon) => {
        await unread(page, 100);
        await asTimePasses(page, () => page.getByText("不知道给「我的分身」的这句送到没有").count()).toBe(1);
        // While nobody knows, the words are offered again, although they did arrive.
        await expect(composer(page)).toHaveValue(WORDS);
        await daemon.clear();
        // Once the history can be read and shows the sentence, the copy in the composer has to go,
        // or the owner would easily send it a second time.
        await asTimePasses(page, () => composer(page).inputValue()).toBe("");
      },
      end: "history",
    },
    {
      name: "the connection breaks before it arrives",
      // No `after` here, so the sentence never gets into the history, and the search for it has to
      // end with the words back in the composer.
      before: (_, daemon) => daemon.overrule({ method: "POST", path, cut: true, times: 1 }),
      after: async (page) => {
        // The notice shows that the panel has begun to look for the sentence. If the clock jumped
        // before that, the 46 seconds would be used up before the waiting starts.
        await expect(messages(page)).toContainText("连接中断，正在确认这句话是否送达…");
        await page.clock.fastForward(46_000);
      },
      end: "composer",
    },
    {
      name: "the page is closed while it is under way",
      // The request gets no answer at all and the page that waits for it is thrown away, so the
      // words can come back only from something that outlives the page.
      before: (_, daemon) => daemon.overrule({ method: "POST", path, hang: true, times: 1 }),
      after: (page) => page.reload(),
      end: "composer",
    },
    {
      name: "the page is closed when it has arrived and isn't answered yet",
      before: (_, daemon) => daemon.overrule({ method: "POST", path, after: true, hang: true }),
      after: async (page) => {
        // Reloading before the daemon has the sentence could abort the request, and this would
        // become the case above, with the opposite end.
        await expect.poll(() => landed(page, WORDS)).toBe(1);
        await page.reload();
      },
      end: "history",
    },
    {
      name: "the owner looks at another page when it is refused",
      // `held` keeps the refusal back until `daemon.release()`. That fixes the order: the owner
      // has left the conversation for certain before the answer comes.
      before: (_, daemon) => daemon.overrule({ method: "POST", path, status: 500, held: true, times: 1 }),
      after: async (page, daemon) => {
        await leave(page);
        await daemon.release();
        // The owner isn't looking at the conversation, so a notice on the other page has to tell
        // them; the words themselves are checked after the way back.
        await expect(page.getByText("这句没发出去，放回输入框了")).toBeVisible();
        await back(page);
      },
      end: "composer",
    },
    {
      name: "the owner looks at another page when the connection breaks",
      // As in the case before, but the break is no clear refusal: the panel has to find out by
      // itself that the sentence is missing, while another page is open.
      before: (_, daemon) => daemon.overrule({ method: "POST", path, cut: true, held: true, times: 1 }),
      after: async (page, daemon) => {
        await leave(page);
        await daemon.release();
        // The panel looks for it now and then.
        await asTimePasses(page, () => page.getByText("这句话没送到分身").count()).toBe(1);
        await back(page);
      },
      end: "composer",
    },
    {
      name: "the owner leaves another half-written one behind when it is refused",
      before: (_, daemon) => daemon.overrule({ method: "POST", path, status: 500, held: true, times: 1 }),
      after: async (page, daemon) => {
        // Sending emptied the composer, so this becomes a new draft, typed while the fate of
        // `WORDS` is still open.
        await composer(page).pressSequentially(NEWER);
        await leave(page);
        await daemon.release();
        await expect(page.locator(".toast-error")).toContainText("给「我的分身」的这句没发出去");
        await back(page);
        // The newer draft keeps its place, and the returned words must not overwrite it or be
        // appended to it.
        await expect(composer(page)).toHaveValue(NEWER);
        // Sending `NEWER` empties the composer, and only then is there room for `WORDS`, which the
        // closing check expects.
        await composer(page).press("Enter");
      },
      end: "composer",
    },
    {
      name: "the next one is sent while it is being refused",
      // The single use of the rule goes to `WORDS`, which is sent first. `NEWER` isn't touched by
      // it, so only one of the two has to come back.
      before: (_, daemon) => daemon.overrule({ method: "POST", path, status: 500, held: true, times: 1 }),
      after: async (page, daemon) => {
        await say(page, NEWER);
        await daemon.release();
      },
      end: "composer",
    },
    {
      name: "the next one is sent while its connection breaks",
      before: (_, daemon) => daemon.overrule({ method: "POST", path, cut: true, held: true, times: 1 }),
      after: async (page, daemon) => {
        await say(page, NEWER);
        await daemon.release();
        await expect(messages(page)).toContainText("连接中断，正在确认这句话是否送达…");
        await page.clock.fastForward(46_000);
      },
      end: "composer",
    },
    {
      name: "the page is closed while it and the next one are under way",
      before: (_, daemon) => daemon.overrule({ method: "POST", path, hang: true, times: 1 }),
      after: async (page) => {
        await say(page, NEWER);
        // Waiting until `NEWER` has landed leaves `WORDS` as the one open sentence when the page
        // goes. The reload must give back that one and not the one that arrived.
        await expect.poll(() => landed(page, NEWER)).toBe(1);
        await page.reload();
      },
      end: "composer",
    },
    {
      name: "a new conversation is begun and used while it is being refused",
      before: (_, daemon) => daemon.overrule({ method: "POST", path, status: 500, held: true, times: 1 }),
      after: async (page, daemon) => {
        // The refusal will belong to a conversation that is no longer the open one. `NEWER` is
        // sent and seen in the new one first, so that mixing up the two would show.
        await page.getByRole("button", { name: "新聊天" }).click();
        await expect(page.locator(".sess-ttl")).toContainText("新会话");
        await say(page, NEWER);
        await expect(messages(page)).toContainText(NEWER);
        await daemon.release();
        // The toast has to name the conversation, as the owner is now in a different one and
        // wouldn't know where to look.
        await expect(page.locator(".toast-error")).toContainText(
          "会话「帮我看看今天的安排」里给「我的分身」的这句没发出去",
        );
        // The words went back to the conversation they were written in, so the closing check has
        // to be made there.
        await page.goto("/#/s/vozud:today");
      },
      end: "composer",
    },
    {
      name: "the turn before it is stopped while its connection breaks",
      // `NEWER` goes first and is held at work, which gives the owner a turn to stop. The rule is
      // laid down after that, so the cut hits `WORDS` and not the turn before it.
      before: async (page, daemon) => {
        await daemon.play("chat.hold", { at: "working" });
        await say(page, NEWER);
        await expect(page.locator("#vozud-loading").getByText("终止")).toBeVisible();
        await daemon.overrule({ method: "POST", path, cut: true, times: 1 });
      },
      after: async (page) => {
        await page.locator("#vozud-loading").getByText("终止").click();
        await expect(page.locator(".toast")).toHaveText("已终止当前处理");
        // Stopping the earlier turn must neither end the search for `WORDS` nor pass for its
        // arrival; after the wait the sentence still has to come back.
        await page.clock.fastForward(46_000);
      },
      end: "composer",
    },
  ];

  for (const { name, before, after, end } of moments) {
    test(name, async ({ page, daemon }) => {
      // Installed before the page is opened, so that the timers the panel sets while loading
      // already run on the clock the cases move.
      await page.clock.install();
      await page.goto("/#/chat");
      await expect(composer(page)).toBeVisible();
      // The rule has to stand before the sentence is sent, or the message might slip through
      // untouched.
      await before?.(page, daemon);
      await say(page, WORDS);
      await after?.(page, daemon);
      if (end === "composer") {
        await expect(composer(page)).toHaveValue(WORDS);
      } else {
        // Exactly one row: the one drawn on sending and the one read from the history have to
        // become the same. Zero would be a lost sentence, two a doubled one.
        await expect(messages(page).locator(".me", { hasText: WORDS })).toHaveCount(1);
        await expect(composer(page)).toHaveValue("");
        // One row on the screen could still hide two entries, so the daemon's history is counted
        // as well.
        expect(await landed(page, WORDS)).toBe(1);
      }
    });
  }

  test("words that come back wait until the owner has finished the next sentence", async ({
    page,
    daemon,
  }) => {
    await page.goto("/#/chat");
    // The refusal is held until `NEWER` has been typed, so it surely meets a composer in use.
    await daemon.overrule({ method: "POST", path, status: 500, held: true, times: 1 });
    await say(page, WORDS);
    await composer(page).pressSequentially(NEWER);
    await daemon.release();
    // Until the failed sentence can return to the composer, its row in the conversation tells that
    // it failed.
    await expect(messages(page)).toContainText("发送失败");
    await expect(composer(page)).toHaveValue(NEWER);
    await composer(page).press("Enter");
    // Sending the newer sentence makes room, and the older one moves in without any further action
    // by the owner.
    await expect(composer(page)).toHaveValue(WORDS);
    await expect(messages(page).locator(".me", { hasText: NEWER })).toHaveCount(1);
  });

  // Both messages are the same picture without a word of text. If the panel looked for the second
  // by its content alone, it would find the first and take the lost one for delivered.
  test("pictures alone come back too, though the message before was one", async ({ page, daemon }) => {
    await page.clock.install();
    await page.goto("/#/chat");
    const tray = page.locator("#cimg-tray-vozud .cimg-item");
    const sendPicture = async () => {
      // The wait for the file chooser begins before the click that opens it; begun afterwards, it
      // could miss the event.
      const chosen = page.waitForEvent("filechooser");
      await page.getByTitle("发送图片（也可以直接 Ctrl+V 粘贴或拖进来）").click();
      await (await chosen).setFiles({ name: "a.png", mimeType: "image/png", buffer: Buffer.from("png") });
      await expect(tray).toHaveCount(1);
      await page.getByRole("button", { name: "发送", exact: true }).click();
      await expect(tray).toHaveCount(0);
    };
    await sendPicture();
    // The first picture has to lose this label before the second is sent. From then on the label
    // can stand only for the second one.
    await expect(messages(page).getByText("刚刚")).toHaveCount(0);
    await daemon.overrule({ method: "POST", path, cut: true, times: 1 });
    await sendPicture();
    await expect(messages(page).getByText("刚刚")).toBeVisible();
    await page.clock.fastForward(46_000);
    // The picture is back in the tray, ready to be sent again.
    await expect(tray).toHaveCount(1);
  });

  test("a refused sentence stays in its own conversation", async ({ page, daemon }) => {
    await page.goto("/#/chat");
    await daemon.overrule({ method: "POST", path, status: 500, times: 1 });
    await say(page, WORDS);
    await expect(messages(page)).toContainText("发送失败");
    await page.goto("/#/s/vozud:weekly");
    await expect(page.locator(".sess-ttl")).toContainText("周报");
    // Neither the failed row nor the returned draft may show in another conversation; the way back
    // to the first shows that they weren't simply dropped.
    await expect(messages(page)).not.toContainText(WORDS);
    await expect(composer(page)).toHaveValue("");
    await page.goto("/#/s/vozud:today");
    await expect(composer(page)).toHaveValue(WORDS);
  });

  test("what was typed in a conversation that is deleted goes on in the next", async ({ page }) => {
    await page.goto("/#/chat");
    await composer(page).pressSequentially(WORDS);
    await page.locator(".wx-convh").getByRole("button", { name: "设置" }).click();
    await page.getByRole("menuitem", { name: "删除这个会话" }).click();
    await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
    // The header changes when the next conversation has taken over. Without this wait the composer
    // of the deleted one could satisfy the check after it.
    await expect(page.locator(".sess-ttl")).not.toContainText("今天的安排");
    await expect(composer(page)).toHaveValue(WORDS);
  });

  // The same loss is noticed in two ways. By the message: the conversation is deleted first and
  // the sending gets the 404. By a read: the sentence is sent, its 404 is held, and the deletion
  // follows, so the panel learns of it before the answer to the message comes.
  for (const found of ["by the message", "by a read before"])
    test(`a message to a conversation that was deleted elsewhere, found out ${found}, goes on in the next`, async ({
      page,
      daemon,
    }) => {
      await page.goto("/#/chat");
      await expect(page.locator(".sess-ttl")).toContainText("今天的安排");
      const held = found === "by a read before";
      await daemon.overrule({ method: "POST", path, status: 404, held, times: 1 });
      // Sent past the panel's own buttons, as another device would do it, so the open page has to
      // find out by itself. `%3A` is the colon of `vozud:today`, encoded for the path.
      const remove = () => page.request.post("/api/chat/sessions/vozud%3Atoday/delete", { data: {} });
      if (!held) await remove();
      await say(page, WORDS);
      if (held) await remove();
      await expect(page.getByText("这个会话在别处删掉了")).toBeVisible();
      await expect(page.locator(".sess-ttl")).not.toContainText("今天的安排");
      // In the held case the 404 arrives only now, after the panel has moved on. It must not bring
      // back the old conversation or cost the owner the words.
      await daemon.release();
      await expect(composer(page)).toHaveValue(WORDS);
      await expect(messages(page)).not.toContainText(WORDS);
      // The next conversation has to be one the owner can write in, not one that shows this
      // notice.
      await expect(page.getByText("现在不能在这里发言")).toHaveCount(0);
    });

  test("a suggestion leaves the owner's own words in place", async ({ page, daemon }) => {
    await daemon.play("blank");
    await page.goto("/#/chat");
    await composer(page).fill(WORDS);
    await page.getByRole("button", { name: "帮我认识你" }).click();
    await page.getByRole("button", { name: "你能帮我做什么" }).click();
    // The suggestion goes on a line of its own below what was there, and it isn't sent.
    await expect(composer(page)).toHaveValue(`${WORDS}\n你能帮我做什么`);
  });

  test("a sentence typed just before the page closes is there again", async ({ page }) => {
    await page.goto("/#/chat");
    await composer(page).pressSequentially(WORDS);
    // There is no wait between the last key and the reload, so a draft that is saved only after a
    // pause would be missing here.
    await page.reload();
    await expect(composer(page)).toHaveValue(WORDS);
  });
});

test("nobody is said to work on a sentence that hasn't left, and one that was given up and arrives is no draft any more", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/chat");
  await expect(composer(page)).toBeVisible();
  // The daemon takes it and doesn't say so; nobody can read the history meanwhile.
  await daemon.overrule({ method: "POST", path: "/api/autonomy/chat", held: true, times: 1 });
  await say(page, WORDS);
  // Ten seconds are well before the panel gives up: the row says it is still sending, and no sign
  // of work may appear for a sentence the daemon hasn't confirmed.
  await page.clock.runFor(10_000);
  await expect(messages(page).locator(".me", { hasText: WORDS })).toContainText("发送中…");
  await expect(page.locator("#vozud-loading")).toHaveCount(0);
  // Long enough without an answer, the words are handed back as a draft although nobody refused
  // them.
  await page.clock.runFor(46_000);
  await expect(composer(page)).toHaveValue(WORDS);
  // Puts the same sentence into the history as the owner's, as if it had arrived late after all.
  await daemon.play("chat.say", { dir: "in", body: WORDS });
  // Each look first moves the page's clock on by a second, so that reads waiting for a timer come
  // due while the test polls.
  const left = async () => {
    await page.clock.runFor(1000);
    return composer(page).inputValue();
  };
  await expect.poll(left).toBe("");
  await expect(page.locator(".toast").last()).toContainText("其实送到了");
  // The row that was given up and the message that turned up have to be one, not two side by side.
  await expect(messages(page).locator(".me", { hasText: WORDS })).toHaveCount(1);
});

test("the owner sees their sentence, the steps, the words as they come, and the answer", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat");
  await expect(messages(page)).toContainText("补好了");
  await daemon.play("chat.pace", { factor: 0.1 });
  // Holds the turn while it is writing, so the states in between stay long enough to be checked;
  // `chat.release` lets it finish.
  await daemon.play("chat.hold", { at: "writing" });
  await say(page, "帮我看看今天的安排");
  await expect(messages(page).locator(".wx-row.me").last()).toContainText("帮我看看今天的安排");
  await expect(page.locator("#vozud-loading")).toContainText("处理中");
  await expect(page.locator("#vozud-stream-text")).toContainText("今天有三件事");
  await daemon.play("chat.release");
  await expect(messages(page).locator(".wx-row.them").last()).toContainText("今天有三件事");
  // The rows for work in progress have to go once the finished answer stands in the conversation,
  // or the same text would be seen twice.
  await expect(page.locator("#vozud-loading, #vozud-stream")).toHaveCount(0);
});

test("until an answer has its first word, the one before doesn't stand in its place", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat");
  await say(page, "帮我看看今天的安排");
  await expect(messages(page)).toContainText("要不要我先把第 4 页补上");
  const speaks = page.locator("#vozud-stream-text");
  // The bubble of the first answer has to be gone, so that the one expected below can only belong
  // to the new turn.
  await expect(speaks).toHaveCount(0);
  const path = "/api/autonomy/chat";
  const read = await (await page.request.get(`${path}?limit=100`)).json();
  // A minute ahead of now, so the new turn surely begins later than the answer that has just been
  // given.
  const streaming_since = new Date(Date.now() + 60_000).toISOString();
  const begun = { processing: true, streaming: true, streaming_text: "", streaming_since };
  // A real read with four fields laid over it: the history still ends with the previous answer,
  // while the state says that a new one has begun without a word. The bubble has to be there and
  // be empty, not filled with the last answer.
  await daemon.overrule({ method: "GET", path, body: { ...read, ...begun } });
  await expect(speaks).toHaveText("");
});

test("a turn can be stopped, and the next sentence needn't wait for its end", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  await daemon.play("chat.hold", { at: "working" });
  await say(page, "帮我看看今天的安排");
  await expect(page.locator("#vozud-loading").getByText("终止")).toBeVisible();
  // The turn is held at work, so this sentence can't be answered yet; it has to be accepted and
  // shown as queued.
  await say(page, NEWER);
  await expect(messages(page).locator(".me", { hasText: NEWER })).toContainText("排队中");
  await page.locator("#vozud-loading").getByText("终止").click();
  await expect(page.locator(".toast")).toHaveText("已终止当前处理");
});

for (const [at, row] of Object.entries({ working: "#vozud-loading", writing: "#vozud-stream" }))
  test(`what is said unasked while the Vozud is ${at} doesn't hide that`, async ({ page, daemon }) => {
    await page.goto("/#/chat");
    await daemon.play("chat.hold", { at });
    await say(page, at === "working" ? "帮我看看今天的安排" : "你好");
    // The two rows word their stop button differently, and the pattern accepts both.
    const stop = page.locator(row).getByText(/终止|停止/);
    await expect(stop).toBeVisible();
    for (const said of [{ proactive: true }, { kind: "system" }]) {
      // The name of the field becomes part of the text, which ends in "proactive" the first time
      // and in "kind" the second. So the second wait can't be met by the first message.
      const body = `顺便说一句${Object.keys(said)}`;
      await daemon.play("chat.say", { body, ...said });
      await expect(messages(page)).toContainText(body);
      await expect(stop).toBeVisible();
    }
  });

test("an hour of reads leaves the composer, the caret and the reading position alone", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/s/vozud:moving");
  await expect(messages(page).locator(".wx-row").last()).toBeVisible();
  await composer(page).fill("写到一半的话");
  // Selects characters 2 to 4 and keeps the element itself on `window`. A new textarea with the
  // same text would look alike, and the comparison at the end tells them apart.
  await composer(page).evaluate((input: HTMLTextAreaElement) => {
    input.setSelectionRange(2, 4);
    Object.assign(window, { composerThen: input });
  });
  const read = messages(page).locator("#msg-__vozud__-4950");
  await read.scrollIntoViewIfNeeded();
  await drawn(page);
  // The distance of one row from the top of the window, in whole pixels, stands for the reading
  // position.
  const reading = () => read.evaluate((row) => Math.round(row.getBoundingClientRect().top));
  const before = await reading();
  // Thirty jumps of two minutes each. `fastForward` fires a due timer at most once per jump, so a
  // single jump of an hour would give a repeating read just one turn.
  for (let minutes = 0; minutes < 60; minutes += 2) await page.clock.fastForward(120_000);
  // After an hour without news comes a message that does change the conversation, below the place
  // being read. It must not pull the owner down to it.
  await daemon.play("chat.say", { conv: "moving", dir: "out", body: "新窗帘到了。", proactive: true });
  await page.clock.fastForward(6000);
  await expect(messages(page)).toContainText("新窗帘到了。");
  expect(await reading()).toBe(before);
  // In order: the same element, still focused, the selection from 2 to 4, and the text unchanged.
  const kept = await composer(page).evaluate((input: HTMLTextAreaElement) => [
    input === (window as unknown as { composerThen: Element }).composerThen,
    input === document.activeElement,
    input.selectionStart,
    input.selectionEnd,
    input.value,
  ]);
  expect(kept).toEqual([true, true, 2, 4, "写到一半的话"]);
});

/** Counts what is written into the conversation from now on, apart from the elements that `but` matches. */
async function countWrites(page: Page, but = "none"): Promise<() => Promise<string[]>> {
  // Matched against the elements around each change. The default `none` is read as a tag name that
  // no element here has, so nothing is left out. The list lives in the page and would be gone
  // after a reload.
  await page.evaluate((except) => {
    const writes: string[] = [];
    Object.assign(window, { writes });
    new MutationObserver((records) => {
      for (const { target, type } of records) {
        // Changed text is reported on the text node, which has neither `closest` nor an id, so its
        // parent stands for it.
        const element = target instanceof Element ? target : target.parentElement;
        // A text node already removed has no parent, and it is counted too rather than passed
        // over.
        if (!element?.closest(except))
          writes.push(`${type} in ${element?.id || element?.className || element?.tagName}`);
      }
    }).observe(document.getElementById("wx-main")!, { childList: true, characterData: true, subtree: true });
  }, but);
  return () => page.evaluate(() => (window as unknown as { writes: string[] }).writes);
}

test("a read that brings nothing new writes nothing", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/chat");
  await expect(messages(page)).toContainText("补好了");
  await expect(page.locator("#vozud-host")).toContainText("·");
  // The first read and its drawing have to be finished before counting starts, or their writes
  // would be taken for those of a later read.
  await readIsOver(page, "/api/autonomy/chat");
  await drawn(page);
  const writes = await countWrites(page);
  // The wait after this asks for more than one further read: with 3 so far, it goes on until there
  // are 5.
  const reads = (await daemon.requests("/api/autonomy/chat")).length;
  await asTimePasses(page, async () => (await daemon.requests("/api/autonomy/chat")).length).toBeGreaterThan(
    reads + 1,
  );
  expect(await writes()).toEqual([]);
});

test("a streamed word touches one bubble", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  await daemon.play("chat.hold", { at: "writing" });
  await say(page, "你好");
  await expect(page.locator("#vozud-stream-text")).toBeVisible();
  await readIsOver(page, "/api/autonomy/chat");
  await drawn(page);
  // Everything but the bubble being written is watched, so one word that redraws the list, the
  // header or the composer fails the test.
  const writes = await countWrites(page, "#vozud-stream-text");
  await daemon.play("chat.push", { type: "text", text: "一个字一个字地" });
  await expect(page.locator("#vozud-stream-text")).toContainText("一个字一个字地");
  // The first push has seven characters, so offset 7 continues right at its end.
  await daemon.play("chat.push", { type: "delta", offset: 7, append: "写出来" });
  await expect(page.locator("#vozud-stream-text")).toContainText("一个字一个字地写出来");
  expect(await writes()).toEqual([]);
  await daemon.play("chat.release");
});

test("an answer has its bubble at once, however fast its words come", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/chat");
  await expect(messages(page)).toContainText("补好了");
  // Counted by the browser's network layer, which knows of an event even when the panel hasn't
  // drawn anything for it yet.
  let arrived = 0;
  const devtools = await page.context().newCDPSession(page);
  devtools.on("Network.eventSourceMessageReceived", () => arrived++);
  await devtools.send("Network.enable");
  // From here the page's clock stands still except for `runFor`, so the test alone decides how
  // much time passes between two words.
  await page.clock.pauseAt(Date.now() + 60_000);
  // What was due until then has been read.
  await page.waitForTimeout(2000);
  const reads = async () => (await daemon.requests("/api/autonomy/chat")).length;
  const before = await reads();
  // Eight pushes, each with the whole text so far and one character more, with 20 ms of page time
  // after each. If every word put the next read off again, there would be none while the words
  // keep coming.
  for (let words = 1; words < 9; words++) {
    await daemon.play("chat.push", { type: "text", text: "字".repeat(words) });
    // The word has to be in the browser before the clock moves, or several could arrive together
    // and the even pace would be lost.
    await expect.poll(() => arrived).toBeGreaterThanOrEqual(words);
    await page.clock.runFor(20);
  }
  await laterAnswer(page);
  expect(await reads()).toBeGreaterThan(before);
});

test("a link in an answer takes a press while the rest is being written", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  await daemon.play("chat.hold", { at: "writing" });
  // The link comes first and nine short sentences follow, so the bubble goes on growing long after
  // the link can be pressed.
  await daemon.play("chat.next", { text: `先看[事项](#/matters)。\n\n${"再看别的。".repeat(9)}` });
  await say(page, "你好");
  const answer = page.locator("#vozud-stream-text");
  // The first half of it. What is pressed stays there; what is only pointed at doesn't.
  await expect(answer).toContainText("再看别的。再看别的。再看");
  await answer.getByRole("link", { name: "事项" }).hover();
  // Press and release are separate, with text arriving in between. A browser makes a click of them
  // only if the pressed link is still in place, so a redraw that replaces it would swallow the
  // click.
  await page.mouse.down();
  await daemon.play("chat.release");
  await expect(answer).toContainText("再看别的。".repeat(5));
  // Awaited before the button is let go, since the window may open at once.
  const opened = page.waitForEvent("popup");
  await page.mouse.up();
  expect((await opened).url()).toContain("#/matters");
});

test("the panel answers however many tabs are open", async ({ page, context }) => {
  const look = async (tab: Page) => {
    await tab.goto("/#/chat");
    await expect(composer(tab)).toBeVisible();
  };
  // Seven tabs, and the test's own page as the eighth. Browsers keep about six connections per
  // host over HTTP/1.1, so if every tab held on to its push stream, the last ones would wait for a
  // page that never loads.
  for (let tabs = 0; tabs < 7; tabs++) {
    const tab = await context.newPage();
    await look(tab);
    // Without a window no tab is ever hidden.
    await tab.evaluate(() => {
      // Setting the property alone tells nobody; the event makes the panel look at it.
      Object.defineProperty(document, "hidden", { value: true });
      document.dispatchEvent(new Event("visibilitychange"));
    });
  }
  await look(page);
});

test("the push stream holds no connection when the owner has gone elsewhere", async ({ page }) => {
  const isStream = (request: Request) => request.url().includes("/api/chat/stream");
  // Away by the address and away by a click in the list, since either has to close the stream.
  const ways: ((page: Page) => Promise<unknown>)[] = [
    () => page.goto("/#/wiki"),
    () => page.locator("#wx-rows").getByRole("button", { name: "林晚" }).click(),
  ];
  for (const leave of ways) {
    const opened = page.waitForEvent("request", isStream);
    await page.goto("/#/chat/__vozud__");
    await opened;
    // The browser reports a stream that the page breaks off as a failed request, which here is the
    // wanted end.
    const ended = page.waitForEvent("requestfailed", isStream);
    await leave(page);
    await ended;
  }
});

test("scrolling back loads earlier messages under a steady eye", async ({ page }) => {
  await page.goto("/#/s/vozud:moving");
  await expect(messages(page).locator("#msg-__vozud__-4999")).toBeVisible();
  // It comes later, above the conversation.
  await expect(page.getByText("蒸馏度")).toBeVisible();
  const first = messages(page).locator("#msg-__vozud__-4900");
  await first.scrollIntoViewIfNeeded();
  const place = () => first.evaluate((row) => Math.round(row.getBoundingClientRect().top));
  // Close to the top, but not at it, which is where the panel has to fetch what came before.
  await messages(page).evaluate((area) => area.scrollTo(0, 60));
  // What comes into sight is laid out with the next frames.
  await drawn(page);
  const before = await place();
  // A message from a hundred numbers earlier is now in the page, so content has been added above
  // the row whose place was measured.
  await expect(messages(page).locator("#msg-__vozud__-4800")).toHaveCount(1);
  await drawn(page);
  // Up to two pixels are allowed for rounding; a jump by the height of the added messages would be
  // far more.
  expect(Math.abs((await place()) - before)).toBeLessThan(3);
});

test("a message that was searched for is found while the conversation is still opening", async ({ page }) => {
  await page.goto("/#/s/vozud:moving");
  // Attached is enough here: waiting for the conversation to settle would miss the moment this
  // test is about.
  await expect(messages(page).locator(".wx-row").first()).toBeAttached();
  await page.evaluate(() => {
    const panel = window as unknown as { sessOpen(id: string, anchor: string): void };
    // Opens the conversation that is already being opened, now with a message far above its end,
    // so the ordinary opening must not scroll it away again.
    panel.sessOpen("vozud:moving", "__vozud__-3000");
  });
  await expect(page.locator("#msg-__vozud__-3000")).toBeInViewport();
});

test("an answer to a matter carries its question, and a refusal gives the question back", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat");
  await expect(composer(page)).toBeVisible();
  await page.evaluate(() => {
    const panel = window as unknown as { matterReplySet(question: object): void };
    // Sets the question through the panel's global function, without going through a matter first.
    panel.matterReplySet({ qid: "q1", mid: "m1", title: "周六的路线", ask: "走哪条？" });
  });
  const chip = page.locator(".matter-reply");
  await expect(chip).toContainText("回「周六的路线」：走哪条？");
  // Refuses once, so the second Enter further down gets through without anything being typed
  // again.
  await daemon.overrule({ method: "POST", path: "/api/autonomy/chat", status: 500, times: 1 });
  await say(page, "走湖边");
  await expect(composer(page)).toHaveValue("走湖边");
  // Text and question have to come back together; the text alone would be sent as an ordinary
  // message the next time.
  await expect(chip).toContainText("走哪条？");
  await composer(page).press("Enter");
  await expect(messages(page).locator(".wx-row.me").last()).toContainText("走湖边");
  await expect(chip).toHaveCount(0);
  // The refused attempt is among the requests as well, so the last POST is the one that went
  // through.
  const sent = (await daemon.requests("/api/autonomy/chat")).filter(({ method }) => method === "POST").at(-1);
  // The question is quoted above the answer, and both ids go along, so the message can be read by
  // itself and still be assigned. Other fields in the request are left open.
  expect(sent?.body).toMatchObject({
    body: "> 回「周六的路线」：走哪条？\n\n走湖边",
    question_id: "q1",
    matter_id: "m1",
  });
});

test("a failed turn offers the way on in place of an answer", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  await daemon.play("chat.next", { id: "brivora_unreachable" });
  await say(page, "继续");
  const card = messages(page).locator(".account-card").last();
  await expect(card).toContainText("澄枢账户暂时连不上");
  // Only the switch of the source fails, and only once. Saving the key goes to another address and
  // isn't affected.
  await daemon.overrule({
    method: "POST",
    path: "/api/brivora/source",
    status: 500,
    body: { error: "切不过去" },
    times: 1,
  });
  await card.getByRole("textbox").fill("my-own-key");
  await card.getByRole("button").click();
  // The key is kept, the switch failed: neither is claimed to be otherwise.
  await expect(page.locator(".toast-error")).toHaveText("操作失败：切不过去");
  // The key needn't be entered again: this button repeats just the step that failed.
  await card.getByRole("button", { name: "切到自带 key 继续" }).click();
  await expect(card).toContainText("已切到自带 key");
  const [saved] = await daemon.requests("/api/config/velagent");
  expect(saved).toBeDefined();
  // Looks through the page's markup, where the key must not turn up once it has done its work.
  expect(await page.content()).not.toContain("my-own-key");
});

test("a key that couldn't be saved is still there after a look at another conversation", async ({
  page,
  daemon,
}) => {
  const error_data = { detail: "no such host" };
  await daemon.play("chat.say", { body: "连不上", error_kind: "brivora_unreachable", error_data });
  await page.goto("/#/chat");
  // A locator is looked up anew at every use, so the same name finds the textbox again after the
  // card has been left and drawn afresh.
  const key = messages(page).locator(".account-card").last().getByRole("textbox");
  await key.fill("my-own-key");
  // Held, so the failure arrives while another conversation is open and the card with the key
  // isn't in sight.
  await daemon.overrule({
    method: "POST",
    path: "/api/config/velagent",
    status: 500,
    body: { error: "磁盘满了" },
    held: true,
  });
  await page.getByRole("button", { name: "保存并继续" }).last().click();
  const row = (name: string) => page.locator("#wx-rows").getByRole("button", { name, exact: true });
  await row("陈屿").click();
  await expect(page.locator("#a2a-direct-input")).toBeVisible();
  await daemon.release();
  await expect(page.locator(".toast-error")).toContainText("磁盘满了");
  await row("我的分身").click();
  await expect(key).toHaveValue("my-own-key");
  // Copies both storages into plain objects, so that one text holds every stored entry and can be
  // searched at once.
  const kept = await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]));
  expect(kept, "in memory only").not.toContain("my-own-key");
});
