// The owner gives work to named agents: each order reaches one once, or is back in its composer, and what is changed
// belongs to the agent that the form names.

import type { Page } from "@playwright/test";
import type { NamedAgent } from "../web/chat/records";
import { desktop, expect, laterAnswer, phone, readIsOver, test } from "./panel";

const AGENT = "译者";
const OTHER = "账房";
const ORDER = "把附件二也译了";
/**
 * Encoded as it goes over the wire, because the patterns for requests are compared with addresses
 * in that form. Where the name is sent as data, it is written plainly behind ag_.
 */
const PATH = `/api/a2a/agents/${encodeURIComponent(AGENT)}`;

/**
 * The composer has another id on the phone than on the desktop, and the tests for both layouts
 * share this locator.
 */
const composer = (page: Page) => page.locator("#myag-input, #m-ag-input");
/**
 * It finds any of the owner's messages that contain the text, so counting them shows an order that
 * was doubled as well as one that was lost.
 */
const own = (page: Page, text: string) => page.locator(".wx-convb .me", { hasText: text });

/**
 * In both cases the page sees nothing but a broken connection. What differs is whether the daemon
 * has the order by then, and that decides where it must end: back in the composer to be sent
 * again, or in the conversation, where sending it again would double it.
 */
const moments = [
  { name: "it never got there", after: false, ends: "composer" },
  { name: "the connection broke behind it", after: true, ends: "conversation" },
];

for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("an agent that its owner has deleted isn't said to have been deleted elsewhere", async ({
      page,
    }) => {
      await page.goto("/#/chat");
      await page.goto(`/#/chat/ag_${encodeURIComponent(AGENT)}`);
      await page.getByRole("button", { name: "Agent 设置" }).click();
      await page.getByRole("button", { name: "删除这个 Agent" }).click();
      await page.locator(".ui-modal .ok").click();
      await expect(page).toHaveURL(/#\/chat$/);
      // The step back leads to what was open before, and must not end at the address of the agent
      // that is gone.
      await page.goBack();
      await expect(page).toHaveURL(/#\/chat$/);
      await page.reload();
      await expect(page.getByText("2 个 Agent")).toBeVisible();
      await expect(page).toHaveURL(/#\/chat$/);
    });

    test("nothing is read of an agent that its owner is just deleting", async ({ page, daemon }) => {
      await page.goto(`/#/chat/ag_${encodeURIComponent(AGENT)}`);
      await page.getByRole("button", { name: "Agent 设置" }).click();
      await page.getByRole("button", { name: "删除这个 Agent" }).click();
      // The deletion is carried out, but its answer is held back. In that gap the page still shows
      // an agent that the daemon no longer has.
      await daemon.overrule({ method: "DELETE", path: PATH, after: true, held: true });
      await page.locator(".ui-modal .ok").click();
      // The methods in the order of their requests, for the agent's own address and whatever
      // begins with it.
      const asked = async () => (await daemon.requests(`${PATH}*`)).map(({ method }) => method);
      await expect.poll(asked).toContain("DELETE");
      // As when the owner comes back to the tab.
      await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
      await laterAnswer(page);
      // Anything read after the deletion would stand behind it in the list, so it is enough to
      // look at the last one.
      expect((await asked()).at(-1)).toBe("DELETE");
      await daemon.release();
      await expect(page).toHaveURL(/#\/chat$/);
    });

    test("a sentence stays whole when another window opens another conversation", async ({ page }) => {
      await page.goto(`/#/chat/ag_${encodeURIComponent(AGENT)}`);
      await composer(page).fill("把附件二");
      // This request doesn't come from the page's own code, so to the page it is as if another
      // window had done it.
      await page.request.post("/api/chat/sessions/new", { data: { agent: `ag_${AGENT}` } });
      await expect(page.getByText(/^还没吩咐过/)).toBeVisible();
      // The keys go to whatever has the focus. The sentence becomes whole only if the new
      // conversation left the words, the focus and the caret as they were.
      await page.keyboard.type("也译了");
      await expect(composer(page)).toHaveValue(ORDER);
    });

    for (const { name, after, ends } of moments) {
      test(`an order is in one place when ${name}`, async ({ page, daemon }) => {
        await page.goto(`/#/chat/ag_${encodeURIComponent(AGENT)}`);
        await composer(page).fill(ORDER);
        // Just the first attempt is cut off, so an order that the page sent a second time by
        // itself would get through and be counted.
        await daemon.overrule({ method: "POST", path: `${PATH}/chat`, cut: true, after, times: 1 });
        await page.getByRole("button", { name: "发送", exact: true }).click();
        if (after) await expect(page.getByText("正在干活…")).toBeVisible();
        // The three checks belong together: the order is back in the composer with a notice, or in
        // the conversation with the composer empty. Both at once, or neither, is wrong.
        await expect(composer(page)).toHaveValue(ends === "composer" ? ORDER : "");
        await expect(own(page, ORDER)).toHaveCount(ends === "composer" ? 0 : 1);
        await expect(page.getByText("没吩咐成")).toHaveCount(ends === "composer" ? 1 : 0);
      });
    }
  });
}

test.describe("on the phone", () => {
  test.use(phone);

  test("what is said in a conversation from before arrives there, once, whichever another device has opened", async ({
    page,
    daemon,
  }) => {
    const address = `/#/chat/ag_${encodeURIComponent(AGENT)}`;
    // It asks the daemon directly, past the page, which conversation is open there and what is in
    // it.
    const current = async () => (await page.request.get(`${PATH}/messages`)).json();
    await page.goto("/#/chat");
    const { conv_id } = await current();
    // The page gets to know the old conversation and leaves it. Meanwhile another device opens a
    // new one and says so much in it that the daemon is clearly somewhere else when the page
    // returns.
    const goAway = async () => {
      await page.goto(address);
      await expect(page.getByText("合同已经译完")).toBeVisible();
      await page.goto("/#/wiki");
      await page.request.post("/api/chat/sessions/new", { data: { agent: `ag_${AGENT}` } });
      for (let i = 1; i <= 8; i++)
        await page.request.post(`${PATH}/chat`, { data: { body: `另一件事 ${i}` } });
    };
    const say = async (words: string) => {
      await page.goto(address);
      await composer(page).fill(words);
      await page.getByRole("button", { name: "发送", exact: true }).click();
      // Both have to hold in the same answer: the daemon is back in the conversation from before,
      // and the words are in it.
      await expect.poll(current).toMatchObject({
        conv_id,
        messages: expect.arrayContaining([expect.objectContaining({ body: words })]),
      });
    };

    await goAway();
    // The page now knows neither what is open at the daemon nor, because the answer to its order
    // is cut off, that the order has arrived. The limit in the address keeps this rule away from
    // the test's own readings, which have none.
    await daemon.overrule({ method: "GET", path: `${PATH}/messages?limit=15`, held: true, times: 1 });
    await daemon.overrule({ method: "POST", path: `${PATH}/chat`, cut: true, after: true, times: 1 });
    await say(ORDER);
    await daemon.clear();
    // With the readings free again the page finds its order at the daemon. The entry that was
    // still being sent has to become that message and not stand beside it.
    await expect(own(page, "发送中")).toHaveCount(0);
    await expect(own(page, ORDER)).toHaveCount(1);
    await expect(composer(page)).toHaveValue("");

    await goAway();
    // This time every reading by the page fails. The rule concerns the page's own requests; those
    // that the test makes through page.request pass by it, so the check can still see the daemon.
    await page.route(`**${PATH}/messages?*`, (route) => route.fulfill({ status: 500 }));
    await say("附件三也要");
  });

  test.describe("another device has opened another conversation, and going on in this one takes long", () => {
    const switched = "/api/chat/sessions/*";
    const open = (page: Page, name: string) => page.goto(`/#/chat/ag_${encodeURIComponent(name)}`);

    test.beforeEach(async ({ page, daemon }) => {
      // Both conversations are shown once, so that the page knows them before anything changes.
      await open(page, OTHER);
      await expect(page.getByText("把十二月的账先理一遍")).toBeVisible();
      await open(page, AGENT);
      await expect(page.getByText("合同已经译完")).toBeVisible();
      await page.goto("/#/wiki");
      await page.request.post("/api/chat/sessions/new", { data: { agent: `ag_${AGENT}` } });
      await page.request.post(`${PATH}/chat`, { data: { body: "另一件事" } });
      // The reading is held, so the owner types before the page can learn that another
      // conversation is open.
      await daemon.overrule({ method: "GET", path: `${PATH}/messages`, held: true, times: 1 });
      await open(page, AGENT);
      await composer(page).fill(ORDER);
      // This is in place before the reading is released, because its answer is what makes the page
      // ask to switch back. The tests then begin with that request sent and unanswered.
      await daemon.overrule({ method: "POST", path: switched, held: true, times: 1 });
      await daemon.release();
      await expect.poll(async () => (await daemon.requests(switched)).at(-1)?.path).toMatch(/switch$/);
    });

    test("the other one shows, with what was being typed", async ({ page }) => {
      // While the way back takes long, the page shows what is really open at the daemon and keeps
      // the words that were typed for the old conversation.
      await expect(own(page, "另一件事")).toBeVisible();
      await expect(composer(page)).toHaveValue(ORDER);
    });

    test("whoever goes on to another agent doesn't wait for it", async ({ page, daemon }) => {
      // Each held reading puts the function here that lets it go on, so the test decides when it
      // is answered.
      const answers: (() => void)[] = [];
      await page.route(`**/api/a2a/agents/${encodeURIComponent(OTHER)}/messages?*`, async (route) => {
        await new Promise<void>((answer) => answers.push(answer));
        await route.continue();
      });
      await open(page, OTHER);
      // The other agent is asked about although the switch for the first one is still without an
      // answer.
      await expect.poll(() => answers.length).toBe(1);
      const isOver = page.waitForResponse(/\/switch$/);
      await daemon.release();
      await isOver;
      // The switch has been answered by now, while the owner is already elsewhere. The reading for
      // the other agent comes after it and still has to be shown.
      answers[0]!();
      await expect(page.getByText("正在干活…")).toBeVisible();
    });
  });

  test("half an order is there again, whatever conversation another device has begun", async ({ page }) => {
    // As another device would do it: something is said in the conversation that is open, then a
    // new and empty one takes its place.
    const begin = async () => {
      await page.request.post(`${PATH}/chat`, { data: { body: "另一件事" } });
      await page.request.post("/api/chat/sessions/new", { data: { agent: `ag_${AGENT}` } });
    };
    await page.goto(`/#/chat/ag_${encodeURIComponent(AGENT)}`);
    await composer(page).fill(ORDER);
    // Leaving the field means that the words are no longer being typed when the conversation
    // changes, and they have to be there all the same.
    await composer(page).blur();
    await begin();
    await expect(page.getByText(/^还没吩咐过/)).toBeVisible();
    await expect(composer(page)).toHaveValue(ORDER);
    await page.getByRole("button", { name: "返回" }).tap();
    // The second time it happens while the agent isn't on the screen, so the words must have been
    // kept apart from the open view.
    await begin();
    await page.goto(`/#/chat/ag_${encodeURIComponent(AGENT)}`);
    await expect(page.getByText(/^还没吩咐过/)).toBeVisible();
    await expect(composer(page)).toHaveValue(ORDER);
  });
});

test("a conversation stays with its address, and whole, whatever another window opens", async ({ page }) => {
  await page.goto("/#/chat");
  const post = async (path: string, data = {}) => (await page.request.post(path, { data })).json();
  const current = async () => (await page.request.get(`${PATH}/messages`)).json();
  // The name goes into the id as the hex of its UTF-8 bytes, so 译者 gives ag:e8af91e88085: and then
  // the conversation. The colons are encoded where the id becomes part of an address.
  const idOf = (conv: string) => `ag:${Buffer.from(AGENT).toString("hex")}:${conv}`;
  const switchTo = (conv: string) => post(`/api/chat/sessions/${encodeURIComponent(idOf(conv))}/switch`);
  const { conv_id: first } = await current();
  await post("/api/chat/sessions/new", { agent: `ag_${AGENT}` });
  await post(`${PATH}/chat`, { body: "另一件事" });
  const { conv_id: second } = await current();

  await page.goto(`/#/s/${encodeURIComponent(idOf(first))}`);
  await composer(page).fill("把附件二");
  await switchTo(second);
  // Before the page has read again it can't know of the change, and the checks below would prove
  // nothing.
  await readIsOver(page, `${PATH}/messages`);
  await composer(page).press("End");
  await page.keyboard.type("也译了");
  await expect(composer(page)).toHaveValue(ORDER);
  await expect(own(page, "另一件事")).toHaveCount(0);
  await page.keyboard.press("Enter");
  await expect(own(page, ORDER)).toHaveCount(1);
  const holds = (body: string) => ({
    conv_id: first,
    messages: expect.arrayContaining([expect.objectContaining({ body })]),
  });
  // The order itself has brought the daemon back: before it was sent, the second conversation was
  // the open one.
  await expect.poll(current).toMatchObject(holds(ORDER));

  // Nobody has said anything in this one, so no list has it.
  await post("/api/chat/sessions/new", { agent: `ag_${AGENT}` });
  // The daemon now has a new conversation open that is in no list the page could have read, and
  // the order still has to go to the one in the address.
  await composer(page).fill("附件三也要");
  await page.keyboard.press("Enter");
  await expect.poll(current).toMatchObject(holds("附件三也要"));

  await switchTo(second);
  // Nobody says anything this time. Coming back to the window is enough for the page to make its
  // own conversation the open one again.
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await expect.poll(current).toMatchObject({ conv_id: first });
  await expect(own(page, ORDER)).toHaveCount(1);
});

test("a list that was asked for before a conversation was opened doesn't lead back to the one before", async ({
  page,
}) => {
  await page.goto("/#/chat");
  const post = (path: string, data = {}) => page.request.post(path, { data });
  const current = async () => (await page.request.get(`${PATH}/messages`)).json();
  const addressOf = (conv: string) => `/#/s/ag:${Buffer.from(AGENT).toString("hex")}:${conv}`;
  const { conv_id: first } = await current();
  await post("/api/chat/sessions/new", { agent: `ag_${AGENT}` });
  await post(`${PATH}/chat`, { body: "另一件事" });
  const { conv_id: second } = await current();
  // Both are shown once, and the second comes last, so it is the one that an old list would lead
  // back to.
  for (const conv of [first, second]) {
    await page.goto(addressOf(conv));
    await expect(own(page, conv === first ? "合同" : "另一件事").first()).toBeVisible();
  }
  await page.goto("/#/wiki");

  /** Answers as things stood when it was asked. */
  const late = async (path: string) => {
    // The function inside runs at once, so by the time this is handed back it is the one that lets
    // the answer go.
    let answer = () => {};
    const answered = new Promise<void>((goOn) => {
      answer = goOn;
    });
    // It is handed back inside an object, so waiting for late() doesn't wait for the request as
    // well. It settles once the daemon's answer is in hand, which is when the list can no longer
    // change.
    const asked = new Promise<void>((isAsked) =>
      page.route(path, async (route) => {
        // The daemon is asked straight away and just the handing over waits, so what arrives later
        // is really old.
        const response = await route.fetch();
        isAsked();
        await answered;
        await route.fulfill({ response });
      }),
    );
    return { asked, answer };
  };
  const list = await late("**/api/chat/sessions?*");
  // The list has to be in hand before the first conversation is opened, so that it still names the
  // second one as open.
  await list.asked;
  const agents = await late("**/api/a2a/agents");
  const messages = await late(`**${PATH}/messages?*`);
  const switched = page.waitForResponse(/\/switch$/);
  await page.goto(addressOf(first));
  await switched;
  const listed = page.waitForResponse(/\/api\/chat\/sessions\?/);
  // The old list arrives after the switch is done. Then come the agents, and the messages last, so
  // at each step the page has something old to fall for.
  list.answer();
  await listed;
  await laterAnswer(page);
  agents.answer();
  await expect(composer(page)).toBeEditable();
  await expect(own(page, "另一件事")).toHaveCount(0);
  messages.answer();
  await composer(page).fill(ORDER);
  await page.keyboard.press("Enter");
  await expect(own(page, ORDER)).toHaveCount(1);
  await expect.poll(current).toMatchObject({
    conv_id: first,
    messages: expect.arrayContaining([expect.objectContaining({ body: ORDER })]),
  });
});

test("an order that is still leaving arrives before another conversation with the agent opens", async ({
  page,
  daemon,
}) => {
  await page.goto(`/#/chat/ag_${encodeURIComponent(AGENT)}`);
  const current = async () => (await page.request.get(`${PATH}/messages`)).json();
  const { conv_id: first } = await current();
  await daemon.overrule({ method: "POST", path: `${PATH}/chat`, held: true, times: 1 });
  // The waiting begins before the click, or the chooser could open before anyone listens.
  const chooser = page.waitForEvent("filechooser");
  await page.getByTitle("发送文件").click();
  await (await chooser).setFiles({
    name: "附件二.txt",
    mimeType: "text/plain",
    buffer: Buffer.from("第一条"),
  });
  await composer(page).fill(ORDER);
  await composer(page).press("Enter");
  // Just the first has left; the answer to it is held back, and so everything behind it has to
  // wait.
  await expect.poll(() => daemon.requests(`${PATH}/chat`)).toHaveLength(1);
  // This one waits behind it.
  await composer(page).fill("附件三也要");
  await composer(page).press("Enter");
  // The braces give nothing back, so this doesn't wait for the promise. Otherwise the test could
  // stand still here, as the new conversation waits for the order that is released further down.
  await page.evaluate((agent) => {
    (window as unknown as { sessNew(agent: string): Promise<boolean> }).sessNew(agent);
  }, `ag_${AGENT}`);
  // These words are for the new conversation, though it isn't open yet, and must not end up in the
  // one that is being left.
  await page.keyboard.type("再写个摘要");
  await daemon.release();
  await expect(composer(page)).toHaveValue("再写个摘要");
  await expect(own(page, ORDER)).toHaveCount(0);
  // The new one is empty at the daemon too, so neither order slipped into it after the change.
  expect((await current()).messages).toEqual([]);
  await page.goto(`/#/s/ag:${Buffer.from(AGENT).toString("hex")}:${first}`);
  await expect(own(page, ORDER)).toHaveCount(1);
  await expect(own(page, "附件三也要")).toHaveCount(1);
});

test("the first order for a new agent outlives a name that is refused", async ({ page, daemon }) => {
  daemon.troubled = true;
  const drawer = page.locator("#drawer");
  const name = drawer.getByRole("textbox", { name: "名字" });
  // The answer is held while the order is typed without a click into any field. So the words have
  // to be caught while the form is still being sent, before it is known whether the agent will
  // exist.
  const create = async (called: string, order: string) => {
    await name.fill(called);
    await daemon.overrule({ method: "POST", path: "/api/a2a/agents", held: true, times: 1 });
    await drawer.getByRole("button", { name: "创建", exact: true }).click();
    await page.keyboard.type(order);
    await daemon.release();
  };
  await page.goto("/#/chat");
  await page.getByTitle("加好友 / 发起群聊 / 加入群 / 创建 Agent").click();
  await page.getByRole("menuitem", { name: "创建 Agent" }).click();
  await create(AGENT, "先查三家，");
  // The name is already taken. The focus goes back to it so that another can be typed, and the
  // words from before are kept.
  await expect(name).toBeFocused();
  await create("调研员", "再比价");
  // Both halves are there in the order in which they were typed, one from the attempt that was
  // refused and one from the next.
  await expect(composer(page)).toHaveValue("先查三家，再比价");
});

test("whoever steps back from a form that is still being sent writes on where they are", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat/chenyu0000000000000000");
  const chen = page.locator("#a2a-direct-input");
  await expect(chen).toBeFocused();
  await page.getByTitle("加好友 / 发起群聊 / 加入群 / 创建 Agent").click();
  await page.getByRole("menuitem", { name: "创建 Agent" }).click();
  await page.locator("#drawer").getByRole("textbox", { name: "名字" }).fill("调研员");
  await daemon.overrule({ method: "POST", path: "/api/a2a/agents", held: true, times: 1 });
  await page.locator("#drawer").getByRole("button", { name: "创建", exact: true }).click();
  await page.goBack();
  await expect(page.locator("#drawer")).toHaveCount(0);
  // Nothing is clicked before typing, so the focus has to be back in the conversation by itself,
  // although the form has no answer yet.
  await page.keyboard.type("ok");
  await expect(chen).toHaveValue("ok");
  await daemon.release();
});

test("the first words of a conversation go on in another one, if another device has left it", async ({
  page,
  daemon,
}) => {
  daemon.troubled = true;
  await page.goto("/#/chat");
  const { sessions } = await (await page.request.get("/api/chat/sessions?limit=50")).json();
  const { id } = sessions.find(({ agent }: { agent: string }) => agent === `ag_${AGENT}`);
  await page.evaluate(
    (agent) => (window as unknown as { sessNew(agent: string): void }).sessNew(agent),
    `ag_${AGENT}`,
  );
  await expect(page.getByText(/^还没吩咐过/)).toBeVisible();
  // The address of the new and still empty conversation, to see later that the page has moved on
  // from it.
  const left = page.url();
  // Another device goes back to the older conversation before anything was said in the new one.
  await page.request.post(`/api/chat/sessions/${encodeURIComponent(id)}/switch`);
  await composer(page).fill(ORDER);
  await page.keyboard.press("Enter");
  await expect(page).not.toHaveURL(left);
  // The order isn't sent by itself into a conversation that the owner hadn't chosen. It waits in
  // the composer, and pressing the button then sends it once.
  await expect(composer(page)).toHaveValue(ORDER);
  await page.getByRole("button", { name: "发送", exact: true }).click();
  await expect(own(page, ORDER)).toHaveCount(1);
  await expect(composer(page)).toHaveValue("");
});

test("a message that a search has found is shown, however far back it is", async ({ page, daemon }) => {
  // Minutes above 59 carry over into the hours, so the message with index 199 is from 06:19 and no
  // two have the same time.
  const at = (i: number) => new Date(Date.UTC(2026, 0, 5, 3, i)).toISOString();
  const messages = Array.from({ length: 200 }, (_, i) => ({ ts: at(i), role: "owner", body: `第 ${i} 句` }));
  await page.goto("/#/chat");
  const { sessions } = await (await page.request.get("/api/chat/sessions?limit=50")).json();
  const { id } = sessions.find(({ agent }: { agent: string }) => agent === `ag_${AGENT}`);
  const conv_id = id.split(":").at(-1);
  await daemon.overrule({ path: `${PATH}/messages`, body: { messages, total: 200, offset: 0, conv_id } });
  // The message is named by its time in milliseconds, so this has to be the exact time that was
  // given to the one with index 20, far above what a conversation shows when it opens at its end.
  const found = [id, `ag-${Date.parse(at(20))}`];
  await page.evaluate(
    ([session, message]) =>
      (window as unknown as { sessOpen(...args: string[]): void }).sessOpen(session!, message!),
    found,
  );
  await expect(page.getByText("第 20 句", { exact: true })).toBeInViewport();
});

test("an agent quotes only its owner, and in a group whoever it answers", async ({ page, daemon }) => {
  const body = "> 结论：第三条要改\n\n其余照旧";
  const ts = new Date().toISOString();
  // The two messages differ in nothing but their role, so only that can make the difference in how
  // the quote is shown.
  const messages = ["agent", "group"].map((role) => ({ ts, role, body }));
  await daemon.overrule({ path: `${PATH}/messages`, body: { messages, total: 2, offset: 0 } });
  await page.goto(`/#/chat/ag_${encodeURIComponent(AGENT)}`);
  // A list here wants exactly as many elements as it has entries. So one of the two messages has
  // an ordinary quote and the other the panel's own block, and neither has both.
  await expect(page.locator(".them blockquote")).toHaveText(["结论：第三条要改"]);
  await expect(page.locator(".them .cq-block")).toHaveText(["结论：第三条要改"]);
});

test("an agent that is saved late leaves the form of the next one alone", async ({ page, daemon }) => {
  const persona = page.getByRole("textbox", { name: "行事指令" });
  const save = page.getByRole("button", { name: "保存", exact: true });
  const change = async (name: string, words: string) => {
    await page.locator("#wx-list").getByText(name, { exact: true }).click();
    // The settings button belongs to the agent that is open, so the change to this one has to be
    // complete before it is pressed.
    await expect(composer(page)).toHaveAttribute("placeholder", new RegExp(`^吩咐 ${name}`));
    await page.getByRole("button", { name: "Agent 设置" }).click();
    await persona.fill(words);
  };
  await page.goto("/#/chat");
  // The first agent's save is held, so its form is closed and the next one is filled in before the
  // answer comes.
  await daemon.overrule({ method: "POST", path: PATH, held: true, times: 1 });
  await change(AGENT, "译得直白些");
  await save.click();
  await page.getByRole("button", { name: "关闭" }).click();
  await change("账房", "每月一号对账");
  await daemon.release();
  await expect(page.getByText("已保存（下一轮生效）")).toBeVisible();
  // The late answer reports its success but must neither close this form nor replace the words in
  // it.
  await expect(persona).toHaveValue("每月一号对账");
  await save.click();
  // The form's own save, on the other hand, does close it.
  await expect(persona).toHaveCount(0);
  // Read from the daemon, because a form could show the right words while they had been saved
  // under the other name.
  const { agents } = await (await page.request.get("/api/a2a/agents")).json();
  const known = Object.fromEntries(agents.map((one: NamedAgent) => [one.name, one.persona]));
  expect(known).toMatchObject({ [AGENT]: "译得直白些", 账房: "每月一号对账" });
});
