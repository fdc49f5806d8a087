// What every conversation does for its reader, whoever it is with: earlier messages come in above what they are looking at,
// and only what they have seen counts as read.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { asTimePasses, desktop, expect, laterAnswer, phone, test } from "./panel";

/**
 * The key stands in the chat address and in the friend routes alike. A group's id, by contrast,
 * gets a "g_" prefix in the address and none in its API path.
 */
const CHEN = "chenyu0000000000000000";
const HIKE = "hike0000000000000000000000000000";
const URGENT = "急事：车票改到七点";

const messages = (page: Page) => page.locator(".wx-convb");
/**
 * The whole text has to match, so a count of 1 can't come from a longer message that merely
 * contains these words.
 */
const message = (page: Page, text: string) => messages(page).getByText(text, { exact: true });
/**
 * Pixels left beneath the visible part: with a scrollHeight of 2000, a scrollTop of 1200 and a
 * clientHeight of 500 it is 300, and 0 means the reader is at the end. Rounded because scrollTop
 * can be fractional.
 */
const below = (page: Page) =>
  messages(page).evaluate((area) => Math.round(area.scrollHeight - area.scrollTop - area.clientHeight));

/** A friend says very much within a minute. */
async function chatter(daemon: Daemon, count: number): Promise<void> {
  // Each write is awaited before the next, so the numbers follow the order of arrival and the
  // newest message is always number count.
  for (let i = 1; i <= count; i++)
    await daemon.play("friends.write", { fingerprint: CHEN, body: `第 ${i} 句` });
}

/**
 * Waiting for the last message to be in view also checks that a conversation opens at its end,
 * which the tests that scroll up from there rely on.
 */
async function open(page: Page, last: string): Promise<void> {
  await page.goto(`/#/chat/${CHEN}`);
  await expect(message(page, last)).toBeInViewport();
}

for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("reading back never moves what is being read, page by page", async ({ page, daemon }) => {
      await chatter(daemon, 75);
      await open(page, "第 75 句");
      // Each pair holds the message being read and one that a single scroll to the top must bring
      // in. In the first round 65 is read and 50 has to arrive, while 30 must still be absent, so
      // one scroll fetches one page and not the whole history.
      for (const [first, earlier] of [
        [65, 50],
        [50, 35],
        [35, 20],
      ]) {
        const reading = message(page, `第 ${first} 句`);
        await expect(reading).toHaveCount(1);
        const place = () => reading.evaluate((row) => Math.round(row.getBoundingClientRect().top));
        // Something comes in below with the same answer.
        await daemon.play("friends.write", { fingerprint: CHEN, body: "还有" });
        // Scrolling and measuring share one synchronous call, so the position is taken before the
        // page can react to the scroll and put earlier messages in above. findLast picks the
        // innermost element, since wrappers with the same text come before it in document order.
        const before = await messages(page).evaluate((area, text) => {
          area.scrollTo(0, 0);
          const row = [...area.querySelectorAll("*")].findLast(({ textContent }) => textContent === text)!;
          return Math.round(row.getBoundingClientRect().top);
        }, `第 ${first} 句`);
        // Without this wait the next check could pass simply because nothing had been put in above
        // yet.
        await expect(message(page, `第 ${earlier} 句`)).toHaveCount(1);
        // Both positions are rounded to whole pixels, so a shift of one or two is tolerated.
        expect(Math.abs((await place()) - before)).toBeLessThan(3);
        await expect(message(page, `第 ${earlier! - 20} 句`)).toHaveCount(0);
      }
    });

    test("a message that an address leads to is shown, however old it is", async ({ page }) => {
      await page.goto("/");
      const { messages: all } = await (
        await page.request.get("/api/autonomy/chat?conv=moving&limit=6000")
      ).json();
      // A message can be named by its number or by its ts. The second name is read from entry 3000
      // of the list and must lead to the row whose id ends in 3000, so both ways agree on counting
      // from the start of the conversation.
      for (const [place, name] of [
        [4000, "__vozud__-4000"],
        [3000, all[3000].ts],
      ]) {
        await page.goto(`/#/chat/__vozud__?conv=moving&message=${encodeURIComponent(name)}`);
        await expect(page.locator(`#msg-__vozud__-${place}`)).toBeInViewport();
        // Going to an address that differs only after the # keeps the document and its memory. The
        // reload makes the same address work from nothing.
        await page.reload();
        await expect(page.locator(`#msg-__vozud__-${place}`)).toBeInViewport();
      }
    });

    test("whoever comes back finds a conversation as it was, and goes on there while it is read", async ({
      page,
      daemon,
    }) => {
      const friend = `/api/a2a/conversations/${CHEN}`;
      const group = `/api/a2a/groups/${HIKE}`;
      // Per conversation: its key in the address, the route that reads it, the route that marks it
      // read, the event that makes a message come in, and the fields that say whose it is.
      const talks = [
        ["__vozud__", "/api/autonomy/chat", "/api/autonomy/chat/read", "chat.say", {}],
        [CHEN, friend, `${friend}/read`, "friends.write", { fingerprint: CHEN }],
        [`g_${HIKE}`, `${group}/messages`, `${group}/read`, "groups.write", { gid: HIKE, from: CHEN }],
      ] as const;
      for (const [key, path, marked, writes, who] of talks) {
        const marks = async () => (await daemon.requests(marked)).length;
        const input = page.locator("[data-conversation] ~ * textarea");
        for (let i = 1; i <= 20; i++) await daemon.play(writes, { ...who, body: `第 ${i} 句` });
        await page.goto(`/#/chat/${key}`);
        await expect(message(page, "第 20 句")).toBeInViewport();
        // Leaving before the first mark was sent could let it arrive later and be mistaken for one
        // caused by the return.
        await expect.poll(marks).toBeGreaterThan(0);
        await page.goto("/#/wiki");
        await daemon.play(writes, { ...who, body: URGENT });
        const seen = await marks();

        // Only GET is held, so what shows on return can come only from what the page kept, while
        // sending a message still goes through.
        await daemon.overrule({ method: "GET", path, held: true });
        await page.goto(`/#/chat/${key}`);
        await expect(message(page, "第 20 句")).toBeInViewport();
        await input.pressSequentially("马上");
        await page.getByRole("button", { name: "发送", exact: true }).click();
        // This second text stays unsent: it is the draft that must survive the arrival of the real
        // answer.
        await input.pressSequentially("还有");
        // Away from the end, the reader can't have seen what arrives beneath, so no mark may
        // follow until the scroll to the bottom further down.
        await messages(page).evaluate((area) => area.scrollBy(0, -300));
        const before = await below(page);
        expect([await message(page, URGENT).count(), await marks()]).toEqual([0, seen]);
        await daemon.clear();
        await expect(message(page, URGENT)).toHaveCount(1);
        await expect(message(page, "马上")).toHaveCount(1);
        await expect(input).toHaveValue("还有");
        // The distance to the end has to grow, because the new message went in below and the view
        // didn't jump down to it. The number of marks stays as it was.
        expect([(await below(page)) > before, await marks()]).toEqual([true, seen]);
        await messages(page).evaluate((area) => area.scrollTo(0, area.scrollHeight));
        await expect.poll(marks).toBeGreaterThan(seen);
      }
    });

    test("words for a conversation that was deleted elsewhere meanwhile go on in the current one", async ({
      page,
      daemon,
    }) => {
      const path = "/api/autonomy/chat";
      const input = page.locator("[data-conversation] ~ * textarea");
      await page.goto("/#/chat/__vozud__");
      await expect(messages(page)).toContainText("补好了");
      await page.goto("/#/wiki");
      await page.request.post("/api/chat/sessions/vozud%3Atoday/delete");
      // The hold covers one request, so the page learns of the deletion only on release, after the
      // words have been typed into the conversation it still shows.
      await daemon.overrule({ method: "GET", path, held: true, times: 1 });
      await page.goto("/#/chat/__vozud__");
      await input.fill("还有一件事");
      await daemon.release();
      await expect(messages(page)).toContainText("三句话说完");
      await expect(input).toHaveValue("还有一件事");
    });

    test("a late answer from before doesn't keep the current conversation away", async ({ page, daemon }) => {
      const path = "/api/autonomy/chat";
      await page.goto("/#/chat/__vozud__");
      await expect(messages(page)).toContainText("补好了");
      await page.goto("/#/wiki");
      // This request is left unanswered while its reader goes away again, and its answer comes
      // only during the next visit, when another conversation is current.
      await daemon.overrule({ method: "GET", path, held: true, after: true, times: 1 });
      await page.goto("/#/chat/__vozud__");
      await expect(messages(page)).toContainText("补好了");
      await page.goto("/#/wiki");
      await page.request.post("/api/chat/sessions/vozud%3Aweekly/switch");
      // Fixes the order of the two answers: the old one is let go and given time to arrive before
      // the new request even reaches the daemon. If the page took the old one for current, the
      // text expected at the end wouldn't show.
      await page.route(
        `**${path}?*`,
        async (route) => {
          await daemon.release();
          await laterAnswer(page);
          await route.continue();
        },
        { times: 1 },
      );
      await page.goto("/#/chat/__vozud__");
      await expect(messages(page)).toContainText("三句话说完");
    });

    test("what comes in below counts as read once its reader is there", async ({ page, daemon }) => {
      const marks = async () => (await daemon.requests(`/api/a2a/conversations/${CHEN}/read`)).length;
      await chatter(daemon, 30);
      await open(page, "第 30 句");
      await expect.poll(marks).toBeGreaterThan(0);
      await messages(page).evaluate((area) => area.scrollBy(0, -300));
      const before = await marks();
      await daemon.play("friends.write", { fingerprint: CHEN, body: URGENT });
      await expect(message(page, URGENT)).toHaveCount(1);
      // The message is known to be in the page by now, so this means below the visible part and
      // not merely absent.
      await expect(message(page, URGENT)).not.toBeInViewport();
      const { unread } = await unreadFrom(page);
      // Both sides are compared: the daemon still counts one unread message, and the page has sent
      // no further mark.
      expect([unread, await marks()]).toEqual([1, before]);

      await messages(page).evaluate((area) => area.scrollTo(0, area.scrollHeight));
      await expect.poll(async () => (await unreadFrom(page)).unread).toBe(0);
    });

    test("what comes while nobody is there counts as read once somebody moves again", async ({
      page,
      daemon,
    }) => {
      const talks = [
        ["__vozud__", "/api/autonomy/chat/read", "chat.say", {}],
        [CHEN, `/api/a2a/conversations/${CHEN}/read`, "friends.write", { fingerprint: CHEN }],
        [`g_${HIKE}`, `/api/a2a/groups/${HIKE}/read`, "groups.write", { gid: HIKE, from: CHEN }],
      ] as const;
      // The clock has to be replaced before the page loads, or its timers would run on real time.
      await page.clock.install();
      for (const [key, path, writes, who] of talks) {
        const marks = async () => (await daemon.requests(path)).length;
        await page.goto(`/#/chat/${key}`);
        await asTimePasses(page, marks).toBeGreaterThan(0);
        const seen = await marks();
        // First the counterpart: soon after opening, a message that comes in is marked read
        // without any gesture from the reader.
        await daemon.play(writes, { ...who, body: "坐在这里才看得到" });
        await asTimePasses(page, () => message(page, "坐在这里才看得到").count()).toBe(1);
        await asTimePasses(page, marks).toBeGreaterThan(seen);

        // Two and a half minutes without a gesture, after which an open conversation no longer
        // counts as being looked at.
        await page.clock.fastForward(150_000);
        const before = await marks();
        await daemon.play(writes, { ...who, body: URGENT });
        await asTimePasses(page, () => message(page, URGENT).count()).toBe(1);
        // The message is already showing. A mark wrongly sent for it gets five seconds of page
        // time and a further wait to turn up before the count is compared.
        await page.clock.runFor(5000);
        await laterAnswer(page);
        expect(await marks(), key).toBe(before);
        // The gesture only shows that somebody is there; neither the tap near the corner nor the
        // mouse movement scrolls to anything.
        if (layout === "phone") await messages(page).tap({ position: { x: 5, y: 5 } });
        else for (const y of [300, 310, 320]) await page.mouse.move(700, y);
        await expect.poll(marks, key).toBeGreaterThan(before);
      }
    });
  });
}

test.describe("another device has opened another conversation since this one was open", () => {
  test.use(phone);
  const AGENT = "ag_译者";
  const input = (page: Page) => page.locator("[data-conversation] ~ * textarea");
  const elsewhere = (page: Page, id: string) =>
    page.request.post(`/api/chat/sessions/${encodeURIComponent(id)}/switch`);
  /** Back in the conversation, which shows as it was. */
  async function comeBack(page: Page, daemon: Daemon, partner: string, path: string): Promise<void> {
    // The hold must be in place before the page asks, otherwise the fresh answer could replace the
    // kept view at once. It stays until the caller clears it.
    await daemon.overrule({ method: "GET", path, held: true });
    await page.goto(`/#/chat/${encodeURIComponent(partner)}`);
  }

  test("with the Vozud that one comes, unless its owner has begun to write", async ({ page, daemon }) => {
    const path = "/api/autonomy/chat";
    await page.goto("/#/chat/__vozud__");
    await expect(messages(page)).toContainText("补好了");
    await page.goto("/#/");
    await elsewhere(page, "vozud:shanghai");
    await comeBack(page, daemon, "__vozud__", path);
    await expect(messages(page)).toContainText("补好了");
    await daemon.clear();
    await expect(messages(page)).toContainText("植物园要走很久吗");

    await page.goto("/#/");
    await elsewhere(page, "vozud:today");
    await comeBack(page, daemon, "__vozud__", path);
    await expect(messages(page)).toContainText("植物园要走很久吗");
    // Two characters typed before the answer comes are enough to tie the reader to the
    // conversation on screen, though the daemon's current one is already vozud:today.
    await input(page).pressSequentially("那就");
    await daemon.clear();
    // Nothing inside an inert element can be typed into, so the rest of the sentence waits until
    // none is left.
    await expect(page.locator("[inert]")).toHaveCount(0);
    await input(page).pressSequentially("去植物园");
    await page.getByRole("button", { name: "发送", exact: true }).click();
    await expect(message(page, "那就去植物园")).toHaveCount(1);
    const said = async () => (await daemon.requests(path)).filter(({ method }) => method === "POST");
    // Reading and sending share one path, hence the filter for POST. Exactly one message may have
    // gone out, in one piece and addressed to shanghai, not to the conversation that is current
    // elsewhere.
    await expect.poll(said).toMatchObject([{ body: { body: "那就去植物园", conv_id: "shanghai" } }]);
  });

  test("who has only put the cursor there, or scrolled by key, sees what is new in that one", async ({
    page,
    daemon,
  }) => {
    // Neither gesture writes anything, so in contrast to typed words they must not keep the old
    // conversation on screen.
    for (const [id, comes] of [
      ["vozud:shanghai", () => input(page).tap()],
      ["vozud:weekly", () => input(page).press("PageUp")],
    ] as const) {
      await page.goto("/#/chat/__vozud__");
      await expect(messages(page).locator(".mb-row").first()).toBeVisible();
      await page.goto("/#/");
      await elsewhere(page, id);
      // Played after the switch, so the words land in the newly current conversation, and seeing
      // them proves that this one came.
      await daemon.play("chat.say", { body: `${id} 里有急事` });
      await comeBack(page, daemon, "__vozud__", "/api/autonomy/chat");
      await comes();
      await daemon.clear();
      await expect(message(page, `${id} 里有急事`)).toBeInViewport();
    }
  });

  test("what was said to an agent is said where it stood", async ({ page, daemon }) => {
    const path = `/api/a2a/agents/${encodeURIComponent("译者")}/messages`;
    const current = async () => (await (await page.request.get(path)).json()).conv_id;
    await page.goto(`/#/chat/${encodeURIComponent(AGENT)}`);
    await expect(messages(page)).toContainText("把这份合同翻成英文");
    await page.goto("/#/");
    const here = await current();
    await page.request.post("/api/chat/sessions/new", { data: { agent: AGENT } });
    // Makes sure the new session really became current. Otherwise the later check for a return to
    // the first one would hold without anything having happened.
    expect(await current()).not.toBe(here);
    await comeBack(page, daemon, AGENT, path);
    await input(page).fill("第 7 条再看看");
    await page.getByRole("button", { name: "发送", exact: true }).click();
    await daemon.clear();
    // Sending into the conversation on screen makes that one current again.
    await expect.poll(current).toBe(here);
    await expect(message(page, "第 7 条再看看")).toHaveCount(1);
    await expect(messages(page)).toContainText("把这份合同翻成英文");
  });
});

test("whoever selects the name above a conversation that shows as it was gets what is new in it", async ({
  page,
  daemon,
}) => {
  await page.goto(`/#/chat/${CHEN}`);
  await expect(messages(page).locator(".wx-row").first()).toBeVisible();
  await page.goto("/#/wiki");
  await daemon.play("friends.write", { fingerprint: CHEN, body: URGENT });
  await daemon.overrule({ method: "GET", path: `/api/a2a/conversations/${CHEN}`, held: true });
  await page.goto(`/#/chat/${CHEN}`);
  await page.locator(".wx-convh h1").dblclick();
  // An empty selection would mean the double click had selected nothing, and the rest would then
  // prove nothing about selecting.
  expect(await page.evaluate(() => String(getSelection()))).not.toBe("");
  await daemon.clear();
  await expect(message(page, URGENT)).toBeInViewport();
  await expect(page.locator("#wx-main [inert]")).toHaveCount(0);
});

test("what was open before can be read without an answer, and nothing comes back of what is gone", async ({
  page,
  daemon,
}) => {
  const path = "/api/autonomy/chat";
  const wanted = messages(page).getByText("植物园要走很久吗");
  await page.goto("/#/s/vozud:shanghai");
  await expect(wanted).toBeInViewport();
  await page.goto("/#/s/vozud:weekly");
  await expect(messages(page)).toContainText("三句话说完");

  // A failing answer must leave the kept messages readable. The notice carries the error text from
  // the body after its own words.
  await daemon.overrule({ method: "GET", path, status: 500, body: { error: "忙" } });
  await page.goto("/#/s/vozud:shanghai");
  await expect(wanted).toBeInViewport();
  await expect(page.getByText("新消息没读到：忙")).toBeVisible();
  await daemon.clear();

  await page.locator(".wx-convh").getByTitle("设置").click();
  await page.getByRole("menuitem", { name: "删除这个会话" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  await expect(messages(page)).toContainText("补好了");
  await daemon.overrule({ method: "GET", path, held: true });
  await page.goto("/#/s/vozud:shanghai");
  // The whole text of the main area is compared, so a single kept message of the deleted
  // conversation would fail this while the answer is held.
  await expect(page.locator("#wx-main")).toHaveText("载入中…");
});

/** What the daemon tells every device of the owner's about this friend. */
async function unreadFrom(page: Page): Promise<{ unread: number }> {
  const { friends } = await (await page.request.get("/api/a2a/friends")).json();
  // The friend has to be in the list: without an entry, callers would read unread from undefined
  // and throw.
  return friends.find(({ fingerprint }: { fingerprint: string }) => fingerprint === CHEN);
}

test("a window that one page doesn't fill is read back until it is full, and stays at the end", async ({
  page,
  daemon,
}) => {
  await page.setViewportSize({ width: 1280, height: 2600 });
  await chatter(daemon, 90);
  await open(page, "第 90 句");
  // Content taller than its area is what full means here, as only then is there anything to
  // scroll.
  await expect
    .poll(() => messages(page).evaluate((area) => area.scrollHeight > area.clientHeight))
    .toBe(true);
  await expect(message(page, "第 90 句")).toBeInViewport();
  expect(await below(page)).toBe(0);
  // Reading back stops once the window is full, so the oldest of the 90 messages isn't fetched.
  await expect(message(page, "第 1 句")).toHaveCount(0);
});

test("what is said in haste leaves before any list is read again", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/chat");
  const names = ["译者", "账房", "陈屿"];
  const row = (name: string) => page.locator("#wx-rows").getByRole("button", { name, exact: true });
  for (const name of names) await expect(row(name)).toBeVisible();
  // Holds lists and conversations alike, so requests pile up while three messages are typed in
  // quick succession.
  await daemon.overrule({ method: "GET", path: "/api/a2a/*", held: true });
  for (const name of names) {
    // The keyboard types into whatever has the focus, so selecting a row must put the cursor in
    // the input even though the conversation hasn't been answered.
    await row(name).click();
    await page.keyboard.type(`你好${name}`);
    await page.keyboard.press("Enter");
  }
  await row("林晚").click();
  // Every list is due by now.
  await page.clock.runFor(6000);
  // Counted before the hold is lifted, so that slicing here leaves just the requests recorded from
  // then on.
  const before = (await daemon.requests("/api/a2a/*")).length;
  await daemon.clear();
  const since = async () => (await daemon.requests("/api/a2a/*")).slice(before);
  const said = async () =>
    (await since()).flatMap(({ method, body }) => {
      const words = (body as { body?: string } | null)?.body;
      return method === "POST" && words ? [words] : [];
    });
  const words = names.map((name) => `你好${name}`);
  // Sorted on both sides because only the set of messages matters, not their order. Each must
  // appear exactly once.
  await expect.poll(async () => (await said()).sort()).toEqual(words.sort());
  const paths = (await since()).map(({ path }) => path);
  const firstList = paths.findIndex((path) => /\/(friends|groups|status|unread)$/.test(path));
  const lastRead = paths.findIndex((path) => path.includes("/chenyu"));
  // Passes when no list was requested at all, or when the first list comes after the first request
  // naming /chenyu: with that one at index 2, a list at 4 is fine and one at 1 fails. The paths
  // are printed on failure.
  expect(firstList < 0 || firstList > lastRead, paths.join(" ")).toBe(true);
});
