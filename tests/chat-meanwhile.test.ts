// The world goes on while the owner is in a conversation: the connection breaks, other devices open other conversations,
// requests hang, tabs are hidden. What the owner does here stays theirs.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { expect, phone, readIsOver, test } from "./panel";

/**
 * One constant serves the typing, the search for the owner's bubble and the comparison with the
 * posted body, so the three can't drift apart.
 */
const WORDS = "把第 4 页补上";

/**
 * The desktop pages and the phone use different ids. Joining both selectors lets one test body run
 * in either layout, as long as only one of the two is on the page: Playwright refuses to act on a
 * locator that matches twice.
 */
const composer = (page: Page) => page.locator("#vozud-input, #m-vozud-input");
const messages = (page: Page) => page.locator("#vozud-body, #mconv-body");
const title = (page: Page) => page.locator(".sess-ttl, .m-title");

/**
 * The page reads and writes the conversation under the same path, so the polls would be counted
 * too without this filter. The result is a snapshot of the daemon's log, which is why callers that
 * expect a request still to come wrap it in expect.poll.
 */
async function posts(daemon: Daemon, path: string) {
  return (await daemon.requests(path)).filter(({ method }) => method === "POST");
}

/** Another device of the owner's opens a conversation. */
const openElsewhere = (page: Page, conv: string) =>
  page.request.post(`/api/chat/sessions/vozud%3A${conv}/switch`);

/** Lets one poll of a page pass, until its answer is on the screen. */
async function poll(page: Page, path = "/api/autonomy/chat"): Promise<void> {
  // The wait begins before the clock moves. Begun afterwards, it could miss an answer that had
  // already come and would then wait for another one.
  const read = readIsOver(page, path);
  // This needs page.clock.install() earlier in the test, and a page that polls the given path at
  // least once in five seconds of its own time.
  await page.clock.runFor(5000);
  await read;
  // The answer is in, but what it changes may be drawn only with the next frame.
  await page.evaluate(() => new Promise(requestAnimationFrame));
}

/** Lets several polls of a page pass on a clock that the test has installed. */
async function polls(page: Page): Promise<void> {
  // One after the other, not 15 seconds in one go: each round ends with an answer, so afterwards
  // the page has really taken in three of them.
  for (let i = 0; i < 3; i++) await poll(page);
}

// The same promise is tested on the chat page and at the address of one single conversation, where
// %3A is the encoded colon of vozud:today.
for (const address of ["/#/chat", "/#/s/vozud%3Atoday"]) {
  test(`${address}: the connection comes back, and the owner types on`, async ({ page, daemon }) => {
    await page.goto(address);
    await expect(messages(page)).toContainText("补好了");
    await composer(page).fill("写到一半");
    // 40 px is off the top, so a redraw that put the scroll position back to 0 would show in the
    // comparison at the end.
    await messages(page).evaluate((area) => area.scrollTo(0, 40));
    await daemon.offline(true);
    await expect(page.locator("#tunnel-offline-banner")).toBeVisible();
    // The cursor goes after the second character, 写到|一半. A letter typed there later gives 写到了一半.
    // If the field were rebuilt with its text but without its cursor, the letter would land
    // elsewhere, and a check of the text alone wouldn't notice.
    await composer(page).evaluate((input: HTMLTextAreaElement) => input.setSelectionRange(2, 2));
    const place = () => messages(page).evaluate((area) => area.scrollTop);
    // Measured while the banner stands and compared when it has gone, so neither its coming nor
    // its going may move the conversation.
    const before = await place();
    const reads = (await daemon.requests("/api/autonomy/chat")).length;
    await daemon.offline(false);
    await expect(page.locator("#tunnel-offline-banner")).toHaveCount(0);
    // That the banner has gone doesn't mean that the conversation was read again. Only a read
    // beyond those counted before shows that the page is catching up, which is when a redraw could
    // disturb the owner.
    await expect
      .poll(async () => (await daemon.requests("/api/autonomy/chat")).length)
      .toBeGreaterThan(reads);
    // The keyboard writes to whatever has the focus. A fill would focus the composer by itself and
    // so hide that the focus had been lost.
    await page.keyboard.type("了");
    await expect(composer(page)).toHaveValue("写到了一半");
    expect(await place()).toBe(before);
  });
}

test("the connection comes back, and a half-filled drawer stays", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  await page.getByTitle("社交准则 · 设置").click();
  const rules = page.locator("#drawer textarea, .drawer textarea").first();
  await rules.fill("先问我");
  await daemon.offline(true);
  await expect(page.locator("#tunnel-offline-banner")).toBeVisible();
  await daemon.offline(false);
  await expect(page.locator("#tunnel-offline-banner")).toHaveCount(0);
  // Nothing opens the drawer again in between, so both it and the unsaved words must have outlived
  // the reconnection.
  await expect(rules).toHaveValue("先问我");
});

// Each row gives a name, the options for test.use and an address. The options differ from row to
// row, so each gets a describe of its own, to which test.use is confined; an empty object changes
// nothing.
for (const [name, use, address] of [
  ["the chat page", {}, "/#/chat"],
  ["a window of its own", {}, "/#/s/vozud%3Atoday"],
  ["the phone", phone, "/#/chat/__vozud__"],
] as const) {
  test.describe(name, () => {
    test.use(use);
    test("keeps its conversation when another device opens another one", async ({ page, daemon }) => {
      // Installed before the page loads, so that the timers the page sets while starting already
      // run on this clock.
      await page.clock.install();
      await page.goto(address);
      await expect(title(page)).toContainText("帮我看看今天的安排");
      await composer(page).fill(WORDS);
      // The request goes out beside the page's own scripts, so the page can learn of the switch
      // only from what it reads later. By now it has a draft to lose.
      await openElsewhere(page, "weekly");
      await polls(page);
      await expect(title(page)).toContainText("帮我看看今天的安排");
      await expect(composer(page)).toHaveValue(WORDS);
      await page.getByRole("button", { name: "发送", exact: true }).click();
      await expect(messages(page).locator(".me", { hasText: WORDS })).toBeVisible();
      // The conversation current in the daemon is weekly, yet the message must name today, the one
      // on the screen. Without conv_id checked here, words could turn up in the right bubble and
      // still go to the wrong conversation. Other fields of the body are left open by
      // toMatchObject.
      const [sent] = await posts(daemon, "/api/autonomy/chat");
      expect(sent?.body).toMatchObject({ body: WORDS, conv_id: "today" });
    });
  });
}

test("the Vozud in the list leads to the conversation that is current now", async ({ page }) => {
  await page.goto("/#/chat");
  await expect(title(page)).toContainText("帮我看看今天的安排");
  await openElsewhere(page, "weekly");
  // The page still shows today's conversation when the row is clicked, so the click has to ask
  // which one is current instead of going back to the one it knows.
  await page.locator("#wx-rows .wx-ci").first().click();
  await expect(title(page)).toContainText("周报怎么写得短一点");
});

test("a window of its own marks nothing while another conversation is the current one", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/s/vozud%3Atoday");
  await expect(messages(page)).toContainText("补好了");
  await openElsewhere(page, "weekly");
  await polls(page);
  const marks = async () => (await posts(daemon, "/api/autonomy/chat/read")).length;
  // Taken after the switch has been polled, so that marks from the opening of the window are part
  // of the baseline and only later ones count.
  const before = await marks();
  await daemon.play("chat.say", { conv: "today", body: "快递到了。", proactive: true });
  await polls(page);
  await expect(messages(page)).toContainText("快递到了。");
  expect(await marks()).toBe(before);
  // Once its conversation is current again, the window owes one mark for the message it has been
  // showing. Three polls pass, and still there may be only one more than before.
  await openElsewhere(page, "today");
  await polls(page);
  expect(await marks()).toBe(before + 1);
});

test("a request that never answers holds up nothing else", async ({ page, daemon }) => {
  await page.clock.install();
  // Set before the page is opened, so that even its first read of the groups gets no answer.
  await daemon.overrule({ path: "/api/a2a/groups", hang: true });
  await page.goto("/#/chat");
  await expect(messages(page)).toContainText("补好了");
  // Twelve rounds are a minute of page time with that request still open. If the chat's polling
  // waited for the groups, the first round would already not end.
  for (let i = 0; i < 12; i++) await poll(page);
  await composer(page).fill(WORDS);
  await composer(page).press("Enter");
  await expect.poll(async () => (await posts(daemon, "/api/autonomy/chat")).length).toBe(1);
  await daemon.play("chat.say", { body: "快递到了。" });
  await expect(messages(page)).toContainText("快递到了。");
});

test("without the friends the owner still has their Vozud, and nobody claims that there are none", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  const path = "/api/a2a/friends";
  // The error comes 300 ms late, which leaves time to begin a sentence before the list is drawn
  // with it. The draft is checked after that drawing.
  await daemon.overrule({ path, status: 500, body: { error: "坏了" }, delay: 300 });
  await page.goto("/#/chat");
  await composer(page).fill(WORDS);
  await expect(page.locator("#wx-list")).toContainText("坏了");
  // This counts only because the error is known to be on the screen: a list that isn't drawn yet
  // would lack these words too.
  await expect(page.locator("#wx-list")).not.toContainText("还没有会话");
  await expect(composer(page)).toHaveValue(WORDS);

  await daemon.clear();
  await page.clock.runFor(5000);
  const friend = page.locator("#wx-list").getByText("林晚");
  await expect(friend).toBeVisible();
  await daemon.overrule({ path, status: 500 });
  // Waiting starts before the clock moves, and only the path is compared, so a query in the
  // address makes no difference.
  const failed = page.waitForResponse((answer) => new URL(answer.url()).pathname === path);
  await page.clock.runFor(5000);
  await failed;
  // A later answer is on the screen by now.
  await daemon.play("chat.say", { body: "快递到了。" });
  // The message was said after the failed read. Once it is visible, the page has drawn again since
  // the failure, and the friend who is still there isn't merely left over from an older picture.
  await page.clock.runFor(5000);
  await expect(messages(page)).toContainText("快递到了。");
  await expect(friend).toBeVisible();
  await expect(composer(page)).toHaveValue(WORDS);
});

/** The second sentence waits while the Vozud works on the first. */
async function sayBoth(page: Page): Promise<void> {
  // Each bubble is awaited before the next sentence is typed, which fixes their order. With the
  // daemon held at its work, the second one has to queue.
  for (const words of ["第一件事", "第二件事"]) {
    await composer(page).fill(words);
    await composer(page).press("Enter");
    await expect(messages(page).locator(".me", { hasText: words })).toBeVisible();
  }
}

test("after one turn was stopped the next can be stopped too", async ({ page, daemon }) => {
  // Held before the page opens, so that the turn begun by the first sentence can't finish by
  // itself before it is stopped.
  await daemon.play("chat.hold", { at: "working" });
  await page.goto("/#/chat");
  await sayBoth(page);
  const stop = page.locator("#vozud-loading").getByText("终止");
  await stop.click();
  await expect(messages(page).locator(".me", { hasText: "第二件事" })).not.toContainText("排队中");
  // The first turn has gone and the second has left the queue, so this button belongs to the
  // second.
  await expect(stop).toBeVisible();
  // The second half of a double click was meant for the first.
  await stop.hover();
  // A click count of 2 is what a browser reports for the second press of a double click. If the
  // page took it as a click of its own, it would end the second turn, and the click after it would
  // find no button. In all, three clicks on the button make two stops.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await stop.click();
  await expect(page.locator("#vozud-loading")).toHaveCount(0);
  await expect.poll(async () => (await posts(daemon, "/api/autonomy/chat/stop")).length).toBe(2);
});

test("on a dead line a turn is stopped once, and the next one goes on", async ({ page, daemon }) => {
  await page.clock.install();
  await daemon.play("chat.hold", { at: "working" });
  await page.goto("/#/chat");
  await sayBoth(page);
  const next = messages(page).locator(".me", { hasText: "第二件事" });
  await expect(next).toContainText("排队中");
  const stop = page.locator("#vozud-loading").getByText("终止");
  await expect(stop).toBeVisible();
  // From here on requests get no answer, the stop included, so the page has to go on without the
  // daemon's word.
  await daemon.overrule({ path: "/api/*", held: true });
  await stop.click();
  // Ten steps of a second instead of one of ten: between them the page gets to run what its timers
  // have set off.
  for (let i = 0; i < 10; i++) await page.clock.runFor(1000);
  await expect(stop).toHaveCount(0);
  await daemon.clear();
  await polls(page);
  await expect(next).not.toContainText("排队中");
  await expect(stop).toBeVisible();
  // A stop that was sent again after the line came back would hit the second sentence, which is
  // running by then. So the daemon may have seen just one.
  expect(await posts(daemon, "/api/autonomy/chat/stop")).toHaveLength(1);
});

test("what is said on a dead line arrives in its order", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/chat");
  await expect(messages(page)).toContainText("补好了");
  await daemon.overrule({ path: "/api/*", cut: true });
  // While everything else is cut off, the first POST is left open: the page can't know whether
  // that sentence has arrived.
  await daemon.overrule({ method: "POST", path: "/api/autonomy/chat", held: true, times: 1 });
  for (const words of ["先别付款", "等我电话再付"]) {
    await composer(page).fill(words);
    await composer(page).press("Enter");
  }
  await expect.poll(() => posts(daemon, "/api/autonomy/chat")).toHaveLength(1);
  for (let i = 0; i < 10; i++) await page.clock.runFor(1000);
  // Ten seconds later the second sentence still waits. Sent now, it could overtake the first, and
  // 等我电话再付 before 先别付款 says something else.
  expect(await posts(daemon, "/api/autonomy/chat")).toHaveLength(1);
  await daemon.clear();
  await expect.poll(() => posts(daemon, "/api/autonomy/chat")).toHaveLength(2);
});

test("a stop shows at once, however long the daemon takes", async ({ page, daemon }) => {
  await daemon.play("chat.hold", { at: "writing" });
  await page.goto("/#/chat");
  await composer(page).fill("你好");
  await composer(page).press("Enter");
  // No answer to the stop ever comes, so the words expected below can only be the page's own
  // doing.
  await daemon.overrule({ path: "/api/autonomy/chat/stop", hang: true });
  await page.locator("#vozud-stream").getByText("停止").click();
  await expect(page.locator("#vozud-stream")).toContainText("正在停止…");
});

test("words in an answer stay selected while it is being written", async ({ page, daemon }) => {
  await daemon.play("chat.hold", { at: "writing" });
  await page.goto("/#/chat");
  await composer(page).fill("你好");
  await composer(page).press("Enter");
  const bubble = page.locator("#vozud-stream-text");
  // By now the daemon itself stands still, and what follows goes on from its words, so nothing takes them away again.
  const begun = "我在。今天想先做哪";
  await expect(bubble).toHaveText(begun);
  const text = `${begun}一个字一个字地写`;
  // The stream may not be there yet.
  await expect(async () => {
    // This push carries the whole text, so repeating it until the stream is there does no harm.
    // Pieces that are appended wouldn't bear repetition.
    await daemon.play("chat.push", { type: "text", text });
    await expect(bubble).toHaveText(text, { timeout: 1000 });
  }).toPass();
  await bubble.dblclick();
  const selected = () => page.evaluate(() => String(getSelection()));
  const before = await selected();
  // Two empty selections would be equal as well, so the comparison at the end needs this one to
  // hold something.
  expect(before).not.toBe("");
  let arrived = 0;
  const devtools = await page.context().newCDPSession(page);
  // Arrivals are counted in the browser's network layer, because the bubble needn't show them
  // while something in it is selected.
  devtools.on("Network.eventSourceMessageReceived", () => arrived++);
  await devtools.send("Network.enable");
  for (let more = 0; more < 32; more++) {
    // The offset is the length of everything sent so far. The text has 17 characters, so the
    // pieces go from offset 17 to 48, and the last one, 完, follows at 49.
    await daemon.play("chat.push", { type: "delta", offset: text.length + more, append: "字" });
    await expect.poll(() => arrived).toBeGreaterThan(more);
    await page.evaluate(() => new Promise(requestAnimationFrame));
  }
  expect(await selected()).toBe(before);
  // With the selection gone nothing holds the text back, and it must be complete: what came
  // meanwhile was at most put off, not dropped.
  await page.evaluate(() => getSelection()!.removeAllRanges());
  await daemon.play("chat.push", { type: "delta", offset: text.length + 32, append: "完" });
  await expect(bubble).toHaveText(`${text}${"字".repeat(32)}完`);
});

test("a forgotten selection doesn't hold the conversation for ever", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/chat");
  await messages(page).getByText("补好了").dblclick();
  await daemon.play("chat.say", { body: "快递到了。" });
  // The conversation itself isn't read meanwhile.
  const later = async () => {
    // Waiting for a read of the conversation would not end while the selection holds it, so the
    // rounds are timed by the count of unread messages.
    await poll(page, "/api/a2a/unread");
    return messages(page).textContent();
  };
  // Seven rounds are 35 seconds of page time in which the selection is respected. Only after them
  // may the page give it up.
  for (let i = 0; i < 7; i++) expect(await later()).not.toContain("快递到了。");
  for (const news of ["快递到了。", "又来了一个。"]) {
    // The first message was sent before the loop. The second shows that the hold is over for good
    // and didn't just let one message through.
    if (news !== "快递到了。") await daemon.play("chat.say", { body: news });
    await expect.poll(later).toContain(news);
  }
});

test("a hidden tab marks nothing as read until it is shown", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/chat");
  await expect(messages(page)).toContainText("补好了");
  const marks = async () => (await posts(daemon, "/api/autonomy/chat/read")).length;
  await expect.poll(marks).toBe(1);
  const hide = (hidden: boolean) =>
    page.evaluate((value) => {
      // An own property on the document covers the inherited one. It has to be configurable, or
      // the second call couldn't define it again.
      Object.defineProperty(document, "hidden", { value, configurable: true });
      // Changing the property tells nobody; the page learns of it from this event.
      document.dispatchEvent(new Event("visibilitychange"));
    }, hidden);
  await hide(true);
  await daemon.play("chat.say", { body: "快递到了。" });
  await polls(page);
  expect(await marks()).toBe(1);
  await hide(false);
  await expect.poll(marks).toBe(2);
});

test("a group that the owner has left takes nobody out of the conversation that they have gone on to", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat/g_hike0000000000000000000000000000");
  await page.getByRole("button", { name: "群设置" }).click();
  const leave = "/api/a2a/groups/hike0000000000000000000000000000/leave";
  // The owner's leave stays unanswered until the release below, by which time they are in another
  // conversation.
  await daemon.overrule({ path: leave, held: true, times: 1 });
  await page.getByRole("button", { name: "退出群聊（存档保留）" }).click();
  await page.locator(".ui-modal .ok").click();
  await page.locator("#drawer").getByRole("button", { name: "关闭" }).click();
  const rows = page.locator("#wx-rows");
  await rows.getByRole("button", { name: "陈屿", exact: true }).click();
  await expect(page.locator("#a2a-direct-input")).toBeFocused();
  await daemon.release();
  // This notice shows that the page has dealt with the late answer. Before it, the checks of focus
  // and address would say nothing.
  await expect(page.getByText("已退出群聊")).toBeVisible();
  await expect(rows.getByRole("button", { name: "周末徒步" })).toHaveCount(0);
  await expect(page.locator("#a2a-direct-input")).toBeFocused();
  await expect(page).toHaveURL(/#\/chat\/chenyu/);
});

test("what the owner opens has the cursor, and what comes by itself doesn't take it", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat");
  await expect(composer(page)).toBeFocused();
  await page.getByRole("button", { name: "新聊天" }).click();
  await expect(title(page)).toContainText("新会话");
  await expect(composer(page)).toBeFocused();

  // With the conversation half a second late, the click into the search comes first, and the
  // composer appears while the cursor is already elsewhere.
  await daemon.overrule({ path: "/api/autonomy/chat", delay: 500 });
  await page.locator("#nav-chat").click();
  const search = page.locator("#wx-list").getByRole("searchbox");
  await search.click();
  await expect(composer(page)).toBeVisible();
  // A letter goes where the cursor is once everything has settled.
  await expect(messages(page)).toContainText("你好，我是你的分身");
  await page.keyboard.type("a");
  await expect(search).toHaveValue("a");
});

for (const [name, use, address] of [
  ["desktop", {}, "/#/chat"],
  ["phone", phone, "/#/chat/__vozud__"],
] as const) {
  test.describe(name, () => {
    test.use(use);
    test("a long sentence leaves the last message in view", async ({ page }) => {
      await page.goto(address);
      await expect(messages(page)).toContainText("补好了");
      await composer(page).click();
      // Eight line breaks and a last character make nine lines, so the composer grows at the cost
      // of the conversation above it.
      for (let line = 0; line < 8; line++) {
        await page.keyboard.type("字");
        await page.keyboard.press("Shift+Enter");
      }
      await page.keyboard.type("完");
      // What lies below the visible part: an area of 1000 px that shows 400 of them from 600 on
      // has 0 left. It is rounded because scroll positions can be fractions.
      const below = () =>
        messages(page).evaluate((area) => Math.round(area.scrollHeight - area.scrollTop - area.clientHeight));
      await expect.poll(below).toBe(0);
    });
  });
}
