// The conversations in the desktop's rail, the window that one of them fills, its partner, and the chip that says who
// answers.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { withModules } from "./modules";
import { asTimePasses, desktop, expect, follow, laterAnswer, phone, test } from "./panel";

/**
 * Only a type for the compiler. The value is used inside the page.evaluate callbacks of the last
 * test, which run in the browser and see the browser's globals, not the imports of this module.
 */
declare const modules: typeof import("../web/chat/people/conversations");

const rail = (page: Page) => page.locator("#sess-list");
/**
 * A string name matches any part of a row's accessible name, so the title alone is enough though a
 * row also shows a mark and counts. It has to fit one row only: a click on a locator that matches
 * several fails.
 */
const rowOf = (page: Page, title: string) => rail(page).getByRole("button", { name: title });
/**
 * Matches the mere presence of the attribute, whatever its value. It may match no row, which
 * several tests use to say that the page shows none of the listed conversations.
 */
const open = (page: Page) => rail(page).locator("[aria-current]");
const windowTitle = (page: Page) => page.locator(".sess-page h1");

test("a conversation opens with the window to itself, and a second click keeps what was typed", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/matters");
  await expect(open(page)).toHaveCount(0);
  await rowOf(page, "上海三日行程").click();
  await expect(windowTitle(page)).toContainText("上海三日行程");
  await expect(page.locator("#wx-list")).toHaveCount(0);
  await expect(open(page)).toContainText("上海三日行程");
  // The id vozud:shanghai is percent-encoded in the path, so its colon appears as %3A. One request
  // at this point makes the count of two below attributable to the second click.
  expect(await daemon.requests("/api/chat/sessions/vozud%3Ashanghai/switch")).toHaveLength(1);

  const input = page.locator("#vozud-input");
  await input.fill("还有一件事");
  await rowOf(page, "上海三日行程").click();
  // The second click changes nothing visible that could be waited for, so the request itself is
  // polled. Only after it has been made does the unchanged input prove that the click kept the
  // words.
  await expect.poll(() => daemon.requests("/api/chat/sessions/vozud%3Ashanghai/switch")).toHaveLength(2);
  await expect(input).toHaveValue("还有一件事");

  // The chat page goes on with the conversation that is now the current one.
  await page.locator("#nav-chat").click();
  await expect(page.locator("#wx-list")).toBeVisible();
  await expect(open(page)).toContainText("上海三日行程");
});

test("the list marks the conversation on this page, whichever another tab has opened", async ({
  page,
  context,
}) => {
  // The clock has to be replaced before the page loads, or the page's own timers would run on the
  // real one and asTimePasses couldn't move them.
  await page.clock.install();
  await page.goto("/#/chat");
  await expect(open(page)).toContainText("帮我看看今天的安排");
  const tab = await context.newPage();
  await tab.goto("/#/chat");
  await rowOf(tab, "上海三日行程").click();
  await expect(open(tab)).toContainText("上海三日行程");
  // Counting begins after the other tab has switched. The first answer may still belong to a
  // request made before that, so the test waits for more than one before it looks at the mark
  // again.
  let listed = 0;
  page.on("response", (answer) => {
    // The question mark leaves out the paths below this one, such as a switch or a new
    // conversation, and counts the reads of the list alone.
    if (answer.url().includes("/api/chat/sessions?")) listed++;
  });
  await asTimePasses(page, async () => listed).toBeGreaterThan(1);
  await expect(open(page)).toContainText("帮我看看今天的安排");
});

test("a new conversation has a place in the list before anything was said, also after a reload", async ({
  page,
  daemon,
}) => {
  await page.goto("/");
  const rows = rail(page).locator(".sess-row");
  // The 22 rows are the first 20 personal conversations and the 2 of organizations. The new one
  // makes 23 further down, which also shows that the reloads in between added no second row for
  // it.
  await expect(rows).toHaveCount(22);
  await page.locator("#sess-new").click();
  // The row's whole text is compared: the mark 枢 runs straight into the title 新会话, and nothing
  // such as a count or a draft may stand beside them.
  await expect(open(page)).toHaveText("枢新会话");
  const address = page.url();
  // The daemon doesn't switch to a conversation without messages, and may say so in any way.
  const path = `/api/chat/sessions/${address.split("/").at(-1)}/switch`;
  for (const status of [404, 400]) {
    await daemon.overrule({ path, status, body: { error: "空的" } });
    // The wait is set up before the reload and awaited after it, because the answer could
    // otherwise come and go before anybody listens for it.
    const refused = page.waitForResponse(`**${path}`);
    await page.reload();
    await refused;
    await laterAnswer(page);
    await expect(open(page)).toHaveText("枢新会话");
    expect(page.url()).toBe(address);
  }
  // Ends the refusals, so that the conversation can be written in from here on.
  await daemon.clear();
  await expect(rows).toHaveCount(23);

  const partner = page.locator("#sess-pickbtn");
  await expect(partner).toHaveAttribute("title", "选择这个会话和谁聊");
  await page.locator("#vozud-input").fill("周末去看海");
  await page.keyboard.press("Enter");
  await expect(partner).toHaveAttribute("title", "对象已锁定（本会话已开聊）");
  await expect(open(page)).toContainText("周末去看海");
  await partner.click();
  await expect(page.locator("#sess-pickpop")).toContainText("本会话已和 我的分身 开聊，对象不能换");
  // The popup still opens for a locked conversation and explains why, but it offers no button that
  // could be pressed.
  await expect(page.locator("#sess-pickpop button:enabled")).toHaveCount(0);
});

test.describe("a new conversation opens empty, before the daemon has said what is in it", () => {
  // Defines the same test for both layouts. They differ only in the address and in the gestures
  // that begin a conversation, which come in as a function.
  const opens = (name: string, address: string, begin: (page: Page) => Promise<void>) =>
    test(name, async ({ page, daemon }) => {
      await page.goto(address);
      const input = page.getByRole("textbox", { name: "和你的分身说点什么" });
      await expect(page.getByText("补好了")).toBeVisible();
      // From here on no history arrives. Whatever empties the page after begin can therefore come
      // only from the page itself and not from an answer of the daemon.
      await daemon.overrule({ path: "/api/autonomy/chat", hang: true });
      await begin(page);
      await expect(page.getByText("补好了")).toHaveCount(0);
      await input.fill("周末去看海");
      // The rule names no method, so it would catch the message too, which is posted to the same
      // path. It has to go before the owner sends anything.
      await daemon.clear();
      await page.getByRole("button", { name: "发送", exact: true }).click();
      await expect(page.getByText("周末去看海").first()).toBeVisible();
      // Checked a second time because the history can be read again by now, and must not bring
      // back the text of the conversation that was left.
      await expect(page.getByText("补好了")).toHaveCount(0);
    });

  opens("desktop", "/#/chat", (page) => page.locator("#sess-new").click());
  // test.use holds for its whole group, so the phone gets a group of its own and the desktop test
  // above keeps the usual viewport.
  test.describe(() => {
    test.use(phone);
    opens("phone", "/#/chat/__vozud__", async (page) => {
      await page.locator(".m-conv-title").tap();
      await page.getByRole("button", { name: "新会话" }).tap();
    });
  });
});

test("another partner means another conversation; the same one changes nothing", async ({ page, daemon }) => {
  await page.goto("/#/wiki");
  await page.locator("#sess-new").click();
  const started = () => daemon.requests("/api/chat/sessions/new");
  const choose = async (name: string) => {
    await page.locator("#sess-pickbtn").click();
    await page.locator("#sess-pickpop").getByRole("button", { name }).click();
    await expect(page.locator("#sess-pickpop")).toHaveCount(0);
  };
  await choose("我的分身");
  await choose("译者");
  await expect(open(page)).toHaveText("译新会话");
  // Three steps, two requests: the click on #sess-new asks for a conversation with __vozud__,
  // choosing 我的分身 again asks for nothing, and 译者 asks for one with ag_译者.
  expect((await started()).map(({ body }) => body)).toEqual([{ agent: "__vozud__" }, { agent: "ag_译者" }]);
});

test("what was typed goes along to another partner, and stays where it was if there is none", async ({
  page,
  daemon,
}) => {
  await page.goto("/");
  await page.locator("#sess-new").click();
  // The owner's own Vozud and the agents have separate inputs, so a change of partner has to carry
  // the words from one element to the other.
  const [own, agents] = [page.locator("#vozud-input"), page.locator("#myag-input")];
  await own.fill("把这段话译成英文");
  // Listening begins before the click that opens the file chooser, and the promise is awaited only
  // afterwards. The file itself exists in memory alone.
  const chosen = page.waitForEvent("filechooser");
  await page.getByTitle("发送文件").click();
  await (await chosen).setFiles({ name: "合同.txt", mimeType: "text/plain", buffer: Buffer.from("甲方") });
  const choose = async (name: string) => {
    await page.locator("#sess-pickbtn").click();
    await page.locator("#sess-pickpop").getByRole("button", { name }).click();
  };
  const path = "/api/chat/sessions/new";
  // With times: 1 only the first choice of 译者 is refused. The same choice repeated below then goes
  // through, so one test covers both the failure and the move.
  await daemon.overrule({ path, status: 500, body: { error: "太多了" }, times: 1 });
  await choose("译者");
  await expect(page.getByText("新会话失败：太多了")).toBeVisible();
  await expect(own).toHaveValue("把这段话译成英文");

  await choose("译者");
  await expect(agents).toHaveValue("把这段话译成英文");
  await expect(page.locator(".cimg-item")).toContainText("合同.txt");
  await expect(agents).toBeFocused();
  // Typed without a click, so it arrives only if the focus and the caret have moved along. The
  // full text is checked further down, after the conversation was left and found again.
  await page.keyboard.type("，要正式");
  // The conversation with the Vozud that was begun first no longer has a row beside the agent's:
  // one begun conversation has moved on to another partner, and there aren't two.
  await expect(rail(page).locator(".new")).toHaveCount(1);
  // Nobody has looked at the agent's other conversations.
  expect(await daemon.requests("/api/a2a/agents/*/read")).toEqual([]);
  // The agent's older conversation keeps its unread badge, in line with the read request that was
  // never made.
  await expect(rowOf(page, "把这份合同翻成英文").locator(".pending-badge")).toHaveText("1");

  // An agent hears only in its current conversation, so the words go on in a new one.
  await page.locator("#sess-new").click();
  await choose("译者");
  // The second conversation with the same agent begins empty. The words belong to the first one
  // and don't follow the partner into every conversation with it.
  await expect(agents).toHaveValue("");
  await rowOf(page, "新会话").click();
  await expect(agents).toHaveValue("把这段话译成英文，要正式");
  await expect(rail(page).locator(".new")).toHaveCount(1);
});

test("words for an agent are found again after another device has opened a conversation with it", async ({
  page,
  daemon,
}) => {
  daemon.troubled = true;
  await page.goto("/");
  await page.locator("#sess-new").click();
  await page.locator("#sess-pickbtn").click();
  await page.locator("#sess-pickpop").getByRole("button", { name: "译者" }).click();
  const input = page.locator("#myag-input");
  await input.fill("把这段话译成英文");
  await page.locator("#nav-wiki").click();
  // data-sess holds the id of the row's conversation. It is read from the page so that the request
  // below can name the conversation without the test knowing its id.
  const older = await rowOf(page, "把这份合同翻成英文").getAttribute("data-sess");
  // The request goes past the page's own code, as one from another device would. The page can
  // learn of the switch only from what it reads of the daemon later.
  await page.request.post(`/api/chat/sessions/${encodeURIComponent(older!)}/switch`);
  await rowOf(page, "新会话").click();
  await expect(input).toHaveValue("把这段话译成英文");
  await expect(windowTitle(page)).toHaveText("新会话");
});

test.describe("a conversation that is deleted elsewhere leaves its words to the current one", () => {
  // conv is the id without its vozud: prefix. It is used for the path of the deletion as well as
  // for the check on the message that is sent in the end.
  const goesOn = (name: string, address: string, conv: string) =>
    test(name, async ({ page, daemon }) => {
      daemon.troubled = true;
      await page.goto(address);
      const input = page.getByRole("textbox", { name: "和你的分身说点什么" });
      // Each layout draws its messages with a class of its own, so any of the three will do. The
      // conversation has to be on screen before it is deleted.
      await expect(page.locator(".mb-row, .wx-bubble, .ma-bubble").first()).toBeVisible();
      await input.fill("还有一件事");
      const gone = `/api/chat/sessions/${encodeURIComponent(`vozud:${conv}`)}/delete`;
      // Deleted by a direct request, so the page isn't told. The letters typed next are to reach
      // the input while the page still shows the deleted conversation.
      await page.request.post(gone, { data: {} });
      await input.press("End");
      await page.keyboard.type("，别忘");
      await expect(page.getByText("这个会话在别处删掉了")).toBeVisible();
      // In a window of its own, whose address names the deleted conversation, no further letter is
      // typed. The other two pages get one more, which is why 了 is optional in the pattern below.
      if (!address.startsWith("/#/s/")) await page.keyboard.type("了");
      await expect(input).toHaveValue(/^还有一件事，别忘了?$/);
      const sent = page.waitForRequest(
        (one) => one.method() === "POST" && one.url().endsWith("/api/autonomy/chat"),
      );
      await page.getByRole("button", { name: "发送", exact: true }).click();
      const { conv_id } = (await sent).postDataJSON();
      // The message has to name a conversation, and another one than the deleted one. A missing
      // conv_id would fail here just as the old id would.
      expect([undefined, conv]).not.toContain(conv_id);
    });

  goesOn("in a window of its own", "/#/s/vozud:shanghai", "shanghai");
  goesOn("on the chat page", "/#/chat", "today");
  test.describe(() => {
    test.use(phone);
    goesOn("on the phone", "/#/chat/__vozud__", "today");
  });
});

test.describe("what is typed before a conversation is there waits for it", () => {
  test("letter by letter", async ({ page, daemon }) => {
    await page.goto("/#/wiki");
    await expect(rowOf(page, "上海三日行程")).toBeVisible();
    // Every answer takes 300 ms, while 26 letters at 40 ms each take about a second. The
    // conversation thus appears in the middle of the alphabet, and its letters fall on both sides
    // of that moment.
    await daemon.overrule({ path: "/api/*", delay: 300 });
    // A lost, doubled or misplaced letter shows at once in the alphabet. The argument before is
    // what the input is expected to hold already when the typing begins.
    const lands = async (input: string, before = "") => {
      await page.keyboard.type("abcdefghijklmnopqrstuvwxyz", { delay: 40 });
      await expect(page.locator(input)).toHaveValue(`${before}abcdefghijklmnopqrstuvwxyz`);
      await expect(page.locator(input)).toBeFocused();
    };
    await page.locator("#sess-new").click();
    await lands("#vozud-input");
    // The two rows lead from the Vozud's input to an agent's, so the waiting letters have to find
    // a different element each time.
    for (const [title, input] of [
      ["上海三日行程", "#vozud-input"],
      ["把这份合同翻成英文", "#myag-input"],
    ] as const) {
      await rowOf(page, title).click();
      await expect(open(page)).toContainText(title);
      await lands(input);
    }
    // The column of the chat page leads to everybody.
    await page.locator("#nav-chat").click();
    const column = page.locator("#wx-rows");
    for (const [name, input] of [
      ["陈屿", "#a2a-direct-input"],
      ["周末徒步", "#grp-input"],
      ["账房", "#myag-input"],
    ] as const) {
      await column.getByRole("button", { name, exact: true }).click();
      await expect(page.locator(".wx-convh")).toContainText(name);
      await lands(input);
    }
    await column.getByRole("button", { name: "我的分身" }).click();
    // The Vozud's current conversation is still 上海三日行程, opened last in the rail above, where one
    // alphabet was left as a draft. The second alphabet is added to it.
    await lands("#vozud-input", "abcdefghijklmnopqrstuvwxyz");
  });

  test("and is sent if the owner has pressed Enter", async ({ page, daemon }) => {
    await page.goto("/#/chat");
    await expect(page.locator("#vozud-input")).toBeVisible();
    // The answer is held back until daemon.release, so everything typed up to then is typed
    // without a conversation to receive it.
    await daemon.overrule({ path: "/api/chat/sessions/new", held: true, times: 1 });
    await page.locator("#sess-new").click();
    await page.keyboard.type("好的");
    // Shift+Enter only breaks the line, whereas the Enter two lines below ends the message. So 好的
    // and 就这样 are sent as one message of two lines, and 还有 stays behind as the next draft.
    await page.keyboard.press("Shift+Enter");
    await page.keyboard.type("就这样");
    await page.keyboard.press("Enter");
    await page.keyboard.type("还有");
    await daemon.release();
    await expect(page.locator(".wx-bubble").getByText("就这样")).toBeVisible();
    await expect(page.locator("#vozud-input")).toHaveValue("还有");
    await expect(page.locator("#vozud-input")).toBeFocused();
    // The history is read by GET from the same path, so only the posts are messages.
    const posted = (await daemon.requests("/api/autonomy/chat")).filter(({ method }) => method === "POST");
    expect(posted.map(({ body }) => (body as { body: string }).body)).toEqual(["好的\n就这样"]);
  });

  test("also if the owner begins one with somebody else meanwhile", async ({ page, daemon }) => {
    await page.goto("/");
    await page.locator("#sess-new").click();
    // The request for this first conversation has to be answered before the next rule is set,
    // since that rule holds a single request and is meant for the one with 译者.
    await expect(open(page)).toHaveText("枢新会话");
    await page.locator("#sess-pickbtn").click();
    await daemon.overrule({ path: "/api/chat/sessions/new", held: true, times: 1 });
    await page.locator("#sess-pickpop").getByRole("button", { name: "译者" }).click();
    await page.keyboard.type("译成英文");
    await page.keyboard.press("Enter");
    await page.keyboard.type("要正式");
    // The held rule is already used up by the request for 译者, so this conversation comes at once
    // and overtakes the one that is still on its way.
    await page.locator("#sess-new").click();
    await expect(page.locator("#vozud-input")).toBeFocused();
    await daemon.release();
    const path = `/api/a2a/agents/${encodeURIComponent("译者")}/chat`;
    const said = async () => (await daemon.requests(path)).map(({ body }) => (body as { body: string }).body);
    await expect.poll(said).toEqual(["译成英文"]);
    // Neither the message nor the draft meant for 译者 may show up in the input that has the focus
    // now.
    await expect(page.locator("#vozud-input")).toHaveValue("");
    await rowOf(page, "译成英文").click();
    // What followed the Enter is kept as that conversation's draft: 译成英文 was sent and gives the
    // row its name, 要正式 waits in the input.
    await expect(page.locator("#myag-input")).toHaveValue("要正式");
  });

  test("also in an organization's", async ({ page, daemon }) => {
    await page.goto("/#/chat");
    await expect(page.locator("#vozud-input")).toBeVisible();
    // Only the reading of the history is held. A message goes to the same path by POST and must
    // not be caught by this rule.
    await daemon.overrule({ method: "GET", path: "/api/autonomy/chat", held: true });
    await rowOf(page, "云上读书会").click();
    // This element has the focus while the conversation has no input yet, so it is where the keys
    // go that are typed next.
    await expect(page.locator("#type-ahead")).toBeFocused();
    await page.keyboard.type("下次聚会");
    await page.keyboard.press("Enter");
    await page.keyboard.type("几点");
    await daemon.release();
    // The rule isn't limited by times. release answers what has been waiting, and clear keeps
    // later reads from being held in turn.
    await daemon.clear();
    await expect(page.getByText("组织上下文 · 云上读书会")).toBeVisible();
    await expect(page.locator("#vozud-input")).toHaveValue("几点");
    await expect(page.locator(".wx-bubble").getByText("下次聚会")).toBeVisible();
    const posted = (await daemon.requests("/api/autonomy/chat")).filter(({ method }) => method === "POST");
    // The message has to carry the organization's id, though it was written before that
    // conversation could be shown.
    expect(posted.map(({ body }) => body)).toEqual([
      expect.objectContaining({ body: "下次聚会", org_id: "yunshangdushuhui000001" }),
    ]);
  });

  test("also in an older one, where it is kept", async ({ page, daemon }) => {
    await page.goto("/#/chat");
    await expect(page.locator("#vozud-input")).toBeVisible();
    await daemon.overrule({ method: "GET", path: "/api/autonomy/chat", held: true });
    await follow(page, "#/chat/__vozud__?conv=weekly");
    await expect(page.locator("#type-ahead")).toBeFocused();
    await page.keyboard.type("abc");
    await daemon.release();
    await daemon.clear();
    await expect(page.getByText("正在查看通知所在会话")).toBeVisible();
    await page.keyboard.type("def");
    await follow(page, "#/s/vozud:weekly");
    // The draft belongs to the conversation and not to the address: abc was typed before it was
    // there, def while it was viewed from the chat page, and its own window shows both.
    await expect(page.locator("#vozud-input")).toHaveValue("abcdef");
  });

  test("also while nobody can write in the one behind it", async ({ page, daemon }) => {
    await page.goto("/#/chat/linwan0000000000000000");
    // The input on screen takes no text at all, so the words typed below can't pass through it on
    // their way to the new agent.
    await expect(page.locator("#a2a-direct-input")).toBeDisabled();
    await page.getByTitle("加好友 / 发起群聊 / 加入群 / 创建 Agent").click();
    await page.getByText("创建 Agent", { exact: true }).click();
    await page.getByLabel("名字（即 @点名词，创建后不可改）").fill("园丁");
    // Limited to POST, so that only the creation of the agent waits and reading the agents goes on
    // as usual.
    await daemon.overrule({ method: "POST", path: "/api/a2a/agents", held: true, times: 1 });
    await page.getByRole("button", { name: "创建", exact: true }).click();
    await page.keyboard.type("先浇花");
    await page.keyboard.press("Enter");
    await daemon.release();
    await expect(page.locator(".wx-bubble").getByText("先浇花")).toBeVisible();
  });

  test("also before the panel has loaded all of itself", async ({ page, daemon }) => {
    // A handler that does nothing leaves the request open for good. As an image belongs to what a
    // page loads, the window's load event doesn't fire during the test.
    await page.route("**/slow.png", () => {});
    // An init script runs before the page's own scripts, so the image is pending from the very
    // beginning.
    await page.addInitScript(() => {
      new Image().src = "/slow.png";
    });
    // By default goto waits for the load event, which doesn't come here. commit returns as soon as
    // the navigation has begun to receive its document.
    await page.goto("/#/chat", { waitUntil: "commit" });
    await expect(page.locator("#vozud-input")).toBeVisible();
    const path = "/api/a2a/conversations/chenyu0000000000000000";
    await daemon.overrule({ path, held: true, times: 1 });
    await page.locator("#wx-rows").getByRole("button", { name: "陈屿", exact: true }).click();
    await page.keyboard.type("first");
    await daemon.release();
    await expect(page.locator("#a2a-direct-input")).toHaveValue("first");
  });

  test("also when the conversation on screen is deleted elsewhere", async ({ page, daemon }) => {
    daemon.troubled = true;
    await page.goto("/#/s/vozud:shanghai");
    const input = page.locator("#vozud-input");
    await expect(page.locator(".wx-bubble").first()).toBeVisible();
    await input.fill("还有");
    // Set only after the conversation is on screen. From here each step by which the page finds
    // out about the deletion and opens another conversation takes time, during which the typing
    // goes on.
    await daemon.overrule({ path: "/api/*", delay: 300 });
    await page.request.post("/api/chat/sessions/vozud%3Ashanghai/delete", { data: {} });
    // Seven alphabets are 182 letters, at 50 ms each about nine seconds of typing. That is meant
    // to outlast the discovery of the deletion and the move to the chat page.
    const words = "abcdefghijklmnopqrstuvwxyz".repeat(7);
    await page.keyboard.type(words, { delay: 50 });
    await expect(page).toHaveURL(/#\/chat$/);
    await expect(input).toHaveValue(`还有${words}`);
  });

  test("in the middle of a word of an input method", async ({ page, daemon }) => {
    const composer = page.locator("#vozud-input");
    await page.goto("/#/chat");
    await expect(composer).toBeVisible();
    // Playwright's keyboard has no way to leave a composition unfinished, so the browser's
    // debugging protocol is used directly. This ties the test to Chromium.
    const keys = await page.context().newCDPSession(page);
    // Replaces the text that is being composed and puts the caret behind it, without committing
    // it. Calling it again with more letters continues the same composition.
    const compose = (text: string) =>
      keys.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
    await daemon.overrule({ path: "/api/chat/sessions/new", held: true, times: 1 });
    await page.locator("#sess-new").click();
    // insertText enters the characters without key events, as an input method does with a finished
    // word. The next word is then begun and left open.
    await page.keyboard.insertText("周末");
    await compose("qu");
    // The conversation arrives between qu and qukan. Taking the focus away or moving the text now
    // would end the composition or break it in two.
    await daemon.release();
    await expect(composer).toBeVisible();
    await compose("qukan");
    // Commits the word in place of the letters composed so far, so neither qu nor qukan may remain
    // in the value checked at the end.
    await keys.send("Input.insertText", { text: "去看海" });
    await expect(composer).toBeFocused();
    await page.keyboard.type("!");
    await expect(composer).toHaveValue("周末去看海!");
  });

  test("even if the owner has gone on to somebody else by then", async ({ page, daemon }) => {
    await page.goto("/#/chat");
    await expect(page.locator("#vozud-input")).toBeVisible();
    await daemon.overrule({ path: "/api/chat/sessions/new", held: true, times: 1 });
    await page.locator("#sess-new").click();
    await page.keyboard.type("周末去看海");
    await page.locator("#wx-rows").getByRole("button", { name: "林晚" }).click();
    await expect(page.locator(".wx-convh")).toContainText("林晚");
    await daemon.release();
    // The row exists although its conversation was never shown. Opening it is the first occasion
    // for the waiting words to reach an input.
    await rowOf(page, "新会话").click();
    await expect(page.locator("#vozud-input")).toHaveValue("周末去看海");
  });

  test("also while another conversation with the Vozud is opened", async ({ page, daemon }) => {
    await page.goto("/#/chat");
    await expect(page.locator("#vozud-input")).toBeVisible();
    await daemon.overrule({ path: "/api/chat/sessions/new", held: true, times: 1 });
    await page.locator("#sess-new").click();
    await page.keyboard.type("周末去看海");
    await rowOf(page, "上海三日行程").click();
    await expect(windowTitle(page)).toContainText("上海三日行程");
    await expect(page.locator(".wx-bubble").first()).toBeVisible();
    // Both conversations use the same input element. It has to be empty here, or the words would
    // be in the wrong conversation.
    await expect(page.locator("#vozud-input")).toHaveValue("");
    await daemon.release();
    // The row goes by the words that wait in it, which also shows that they were assigned to it
    // without its being open.
    await rowOf(page, "周末去看海").click();
    await expect(page.locator("#vozud-input")).toHaveValue("周末去看海");
  });

  test("and is said there though another conversation with the Vozud is open by then", async ({
    page,
    daemon,
  }) => {
    await page.goto("/#/chat");
    await expect(page.locator("#vozud-input")).toBeVisible();
    await daemon.overrule({ path: "/api/chat/sessions/new", held: true, times: 1 });
    await page.locator("#sess-new").click();
    await page.keyboard.type("周末去看海");
    await page.keyboard.press("Enter");
    await rowOf(page, "上海三日行程").click();
    await expect(windowTitle(page)).toContainText("上海三日行程");
    await expect(page.locator(".wx-bubble").first()).toBeVisible();
    await daemon.release();
    await rowOf(page, "周末去看海").click();
    await expect(page.locator(".wx-bubble").getByText("周末去看海")).toBeVisible();
    const posted = (await daemon.requests("/api/autonomy/chat")).filter(({ method }) => method === "POST");
    // One post in all: the message is sent on the arrival of its conversation, and opening that
    // conversation afterwards doesn't send it again.
    expect(posted).toHaveLength(1);
    expect(posted[0]!.body).not.toMatchObject({ conv_id: "shanghai" });
  });
});

test.describe("a conversation that comes late waits until the owner is back from", () => {
  // begin and remove are the two ways to ask for a conversation that comes late. The functions
  // after them take the owner elsewhere meanwhile and return the field that has the focus there.
  const begin = (page: Page) => page.locator("#sess-new").click();
  const remove = async (page: Page) => {
    await page.locator(".wx-convh").getByTitle("设置").click();
    await page.getByRole("menuitem", { name: "删除这个会话" }).click();
    await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  };
  const search = async (page: Page) => {
    await page.keyboard.press("Control+k");
    return page.getByRole("dialog").getByRole("combobox");
  };
  const form = async (page: Page) => {
    await page.getByTitle("社交准则 · 设置").click();
    const field = page.getByRole("dialog").getByRole("textbox").first();
    await field.click();
    // The field may hold text already. With the caret at its end, the typed words follow that text
    // and can be separated from it below.
    await field.press("Control+End");
    return field;
  };
  const column = async (page: Page) => {
    const box = page.getByRole("searchbox", { name: "搜索" });
    await box.click();
    return box;
  };
  for (const [name, ask, path, go] of [
    ["a form", begin, "/api/chat/sessions/new", form],
    ["the search", begin, "/api/chat/sessions/new", search],
    ["the search of the column", begin, "/api/chat/sessions/new", column],
    ["the search, in place of a deleted one", remove, "/api/chat/sessions/vozud%3Atoday/delete", search],
  ] as const) {
    test(name, async ({ page, daemon }) => {
      await page.clock.install();
      await page.goto("/#/chat");
      await expect(page.getByText("补好了")).toBeVisible();
      await daemon.overrule({ path, held: true, times: 1 });
      await ask(page);
      const field = await go(page);
      await expect(field).toBeFocused();
      // Remembered so that the final check can take it away and compare just what was typed,
      // whether or not the field was empty.
      const before = await field.inputValue();
      await page.keyboard.type("tea for ");
      // Half of the sentence is typed before the answer and half after it. If the conversation
      // opened in between, the second half would go elsewhere or the field would lose the focus.
      const answered = page.waitForResponse(`**${path}`);
      await daemon.release();
      await answered;
      // Long enough for whatever would open by itself.
      await laterAnswer(page);
      // The page's clock is the installed one, so its timers need this push. A delayed opening
      // would happen now, before the rest of the sentence is typed.
      await page.clock.runFor(1000);
      await page.keyboard.type("two or three");
      await expect(field).toBeFocused();
      expect((await field.inputValue()).replace(before, "")).toBe("tea for two or three");
      // The new conversation has arrived and is in the list, though it hasn't been opened over the
      // field. A deletion begins none, so this isn't asked of it.
      if (ask === begin) await expect(rail(page).locator(".new")).toHaveText("枢新会话");
      // Leaves this one test, not the loop. The rest applies to the search over the page, which
      // Escape closes. Only then does the waiting conversation open and take the focus.
      if (go !== search) return;
      await page.keyboard.press("Escape");
      await expect(page).toHaveURL(/#\/s\//);
      await expect(page.locator("#vozud-input")).toBeFocused();
    });
  }
});

test("a question that comes while the owner is typing isn't answered by a space", async ({ page }) => {
  await page.goto("/#/chat");
  await page.getByTitle("社交准则 · 设置").click();
  const field = page.getByRole("dialog").getByRole("textbox").first();
  await field.fill("be kind");
  // Changes only the hash, so the page isn't loaded again and has to ask about the unsaved form
  // itself.
  await page.evaluate(() => location.assign("#/wiki"));
  await expect(page.getByRole("button", { name: "接着写" })).toBeFocused();
  await page.keyboard.type(" and brief");
  // The space typed first, while the question has the focus, doesn't reach the field. The letters
  // after it do, and so does the later space, which makes be kind and and brief meet without a
  // gap.
  await expect(field).toHaveValue("be kindand brief");
});

test("begun conversations can be told apart, also by a file, and stay in their places", async ({
  page,
  daemon,
}) => {
  // It doesn't switch to a conversation without messages.
  daemon.troubled = true;
  await page.goto("/#/chat");
  const rows = rail(page).locator(".new");
  const input = page.locator("#vozud-input");
  // The last conversation gets no words, only the file below, so that its name in the list has to
  // come from the file.
  for (const words of ["买菜", "订票", ""]) {
    const before = page.url();
    await page.locator("#sess-new").click();
    // Waits until the new conversation has its own address. Otherwise the words could be filled
    // into the one before it.
    await expect(page).not.toHaveURL(before);
    await expect(page.getByText("你好，我是你的分身")).toBeVisible();
    await input.fill(words);
  }
  const chosen = page.waitForEvent("filechooser");
  await page.getByTitle("发送文件").click();
  await (await chosen).setFiles({ name: "合同.txt", mimeType: "text/plain", buffer: Buffer.from("甲方") });
  await expect(page.locator(".cimg-item")).toBeVisible();
  await rowOf(page, "上海三日行程").click();
  // The newest stands first, so the order is the reverse of the loop. toHaveText with an array
  // also demands exactly these three rows.
  await expect(rows).toHaveText([/合同.txt/, /订票/, /买菜/]);
  await rows.nth(2).click();
  await expect(input).toHaveValue("买菜");
  // The row that is open shows the plain title in place of its draft, but keeps the third place.
  // After the next click the same happens to the first row, and 买菜 has its name back.
  await expect(rows).toHaveText([/合同.txt/, /订票/, "枢新会话"]);
  await rows.first().click();
  await expect(page.locator(".cimg-item")).toContainText("合同.txt");
  await expect(rows).toHaveText(["枢新会话", /订票/, /买菜/]);
});

test("a new conversation has one place in the list after a reload, however many messages were on their way", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat");
  await page.locator("#sess-new").click();
  await expect(page.getByText("你好，我是你的分身")).toBeVisible();
  daemon.troubled = true;
  // Neither message is ever answered, so both are still on their way when the owner leaves and the
  // page is loaded again.
  await daemon.overrule({ path: "/api/autonomy/chat", method: "POST", hang: true });
  const input = page.locator("#vozud-input");
  for (const words of ["买菜", "订票"]) {
    await input.fill(words);
    await input.press("Enter");
  }
  await rowOf(page, "上海三日行程").click();
  await expect(page.getByText("园里有电瓶车")).toBeVisible();
  await page.reload();
  await expect(page.getByText("园里有电瓶车")).toBeVisible();
  // Two unanswered messages in one conversation must not be taken for two conversations when the
  // list is rebuilt.
  await expect(rail(page).locator(".new")).toHaveCount(1);
});

test.describe("what was begun in a new conversation is found again from another one", () => {
  const words = "把搬家的事列一列";
  const input = (page: Page) => page.getByRole("textbox", { name: "和你的分身说点什么" });
  // Tells the layouts apart by what is visible: the rail's button on the desktop, otherwise the
  // drawer behind the title. The tests below can thus be written once for both.
  const begin = async (page: Page) => {
    if (await page.locator("#sess-new").isVisible()) return page.locator("#sess-new").click();
    await page.locator(".m-conv-title").tap();
    return page.getByRole("button", { name: "新会话" }).tap();
  };
  const choose = async (page: Page, title: string) => {
    const drawer = page.locator(".m-conv-title");
    if (!(await drawer.isVisible())) return rowOf(page, title).click();
    // A hand is slower than the history, which still holds the drawer that has just closed.
    await page.waitForFunction(() => !history.state?.layers);
    await drawer.tap();
    return page.locator("#m-conv-list").getByRole("button", { name: title }).tap();
  };
  // Going away includes the proof that the other conversation is really shown and that its input
  // didn't inherit the words.
  const leave = async (page: Page) => {
    await choose(page, "上海三日行程");
    await expect(page.getByText("园里有电瓶车")).toBeVisible();
    await expect(input(page)).toHaveValue("");
  };

  // go is what happens between writing the words and coming back. It has to end in another
  // conversation, from which choose then returns to the begun one.
  const found = (name: string, go: (page: Page, daemon: Daemon) => Promise<unknown>) =>
    test(name, async ({ page, daemon }) => {
      // It doesn't switch to a conversation without messages.
      daemon.troubled = true;
      await page.goto("/#/chat/__vozud__");
      await expect(input(page)).toBeVisible();
      await begin(page);
      await expect(page.getByText("你好，我是你的分身")).toBeVisible();
      await input(page).fill(words);
      await go(page, daemon);
      await choose(page, "新会话");
      await expect(input(page)).toHaveValue(words);
      await input(page).press("Enter");
      await page.getByRole("button", { name: "发送", exact: true }).click();
      await expect
        .poll(() => daemon.requests("/api/autonomy/chat"))
        .toContainEqual(
          expect.objectContaining({ method: "POST", body: expect.objectContaining({ body: words }) }),
        );
    });

  for (const [layout, viewport] of [
    ["desktop", desktop],
    ["phone", phone],
  ] as const) {
    // The names of the layouts keep the titles apart. Playwright refuses two tests with the same
    // full title in one file.
    test.describe(layout, () => {
      test.use(viewport);
      found("half a sentence", leave);
      found("half a sentence, after a reload", async (page) => {
        await leave(page);
        await page.reload();
      });
      found("a sentence that was refused meanwhile", async (page, daemon) => {
        const path = "/api/autonomy/chat";
        // The refusal is prepared but held until the owner is in the other conversation, so the
        // words have to be put back into one that isn't on screen.
        await daemon.overrule({ method: "POST", path, status: 500, held: true, times: 1 });
        await page.getByRole("button", { name: "发送", exact: true }).click();
        await leave(page);
        await daemon.release();
        await expect(page.getByText("放回输入框了")).toBeVisible();
      });
    });
  }

  test.describe(() => {
    test.use(phone);
    test("a file without words, on the phone", async ({ page }) => {
      await page.goto("/#/chat/__vozud__");
      await expect(input(page)).toBeVisible();
      await begin(page);
      await expect(page.getByText("你好，我是你的分身")).toBeVisible();
      const chosen = page.waitForEvent("filechooser");
      await page.getByTitle("图片 / 文件").tap();
      await page.getByRole("button", { name: "文件", exact: true }).tap();
      await (await chosen).setFiles({
        name: "合同.txt",
        mimeType: "text/plain",
        buffer: Buffer.from("甲方"),
      });
      await expect(page.locator(".cimg-item")).toBeVisible();
      await leave(page);
      // The drawer names the conversation by its draft, and with no words that is the file's name.
      await choose(page, "[草稿] 合同.txt");
      await expect(page.locator(".cimg-item")).toContainText("合同.txt");
    });
  });
});

test("deleting the conversation on screen opens the one that is current then", async ({ page, daemon }) => {
  await page.goto("/#/s/vozud%3Aweekly");
  const remove = async () => {
    await page.locator(".wx-convh").getByTitle("设置").click();
    await page.getByRole("menuitem", { name: "删除这个会话" }).click();
    await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  };
  const path = "/api/chat/sessions/vozud%3Aweekly/delete";
  // Only the first attempt is refused. The conversation has to survive it on screen, and the
  // second attempt deletes it.
  await daemon.overrule({ path, status: 500, body: { error: "磁盘满了" }, times: 1 });
  await remove();
  await expect(page.getByText("删除失败：磁盘满了")).toBeVisible();
  await expect(windowTitle(page)).toContainText("周报怎么写得短一点");

  await remove();
  await expect(windowTitle(page)).toContainText("帮我看看今天的安排");
  await expect(open(page)).toContainText("帮我看看今天的安排");
  await expect(rowOf(page, "周报怎么写得短一点")).toHaveCount(0);
});

test("while a new conversation is on its way nothing is for the old one, which is there again if there is none", async ({
  page,
  daemon,
}) => {
  const path = "/api/chat/sessions/new";
  const composer = page.locator("#vozud-input");
  await page.goto("/#/chat");
  await composer.click();
  await daemon.overrule({ path, held: true, status: 500, body: { error: "太多了" }, times: 1 });
  // A double click asks twice in a row, but only one request may result. The count at the end of
  // the test covers it.
  await page.locator("#sess-new").dblclick();
  await page.keyboard.type("新的");
  // Nothing of the old conversation is left to write in while the request is held, neither its
  // messages nor its input.
  await expect(page.locator("#wx-main")).toHaveText("载入中…");
  await daemon.release();
  await expect(page.getByText("新会话失败：太多了")).toBeVisible();
  await expect(composer, "nothing that was typed is lost").toHaveValue("新的");

  // The owner has gone on to somebody else by then, and stays there.
  await daemon.overrule({ path, held: true, times: 1 });
  await page.locator("#sess-new").click();
  await page.locator("#wx-rows").getByRole("button", { name: "林晚" }).click();
  await expect(page.locator(".wx-convh")).toContainText("林晚");
  const answered = page.waitForResponse(`**${path}`);
  await daemon.release();
  await answered;
  await laterAnswer(page);
  await expect(page.locator(".wx-convh")).toContainText("林晚");
  // One request for the double click and one for the later single click.
  expect(await daemon.requests(path)).toHaveLength(2);
});

test("a new conversation that comes late doesn't open over the one that its owner has gone back to", async ({
  page,
  daemon,
}) => {
  const path = "/api/chat/sessions/new";
  const friend = page.locator("#wx-rows").getByRole("button", { name: "陈屿" });
  await page.clock.install();
  await page.goto("/#/chat");
  await friend.click();
  const composer = page.locator("#a2a-direct-input");
  await expect(composer).toBeFocused();
  // The request is held while the owner goes to the waiting page and back, so the answer comes
  // when the friend's conversation has been opened anew.
  await daemon.overrule({ path, held: true, times: 1 });
  await page.locator("#sess-new").click();
  await expect(page.locator("#type-ahead")).toBeFocused();
  await friend.click();
  await expect(composer).toBeFocused();
  await page.keyboard.type("seven ");
  await daemon.release();
  // The row appears once the answer has been dealt with. From here on, an opening by mistake would
  // show in the words typed below.
  await expect(rail(page).locator(".new")).toHaveText("枢新会话");
  // A click among the messages and a second on the clock offer two more occasions for the late
  // conversation to open. The rest of the sentence still has to reach the friend's input.
  await page.locator("#a2a-body").click();
  await page.clock.runFor(1000);
  await page.keyboard.type("tonight");
  await expect(composer).toHaveValue("seven tonight");
});

test("what is typed for a new conversation isn't for the friend whose own comes late", async ({
  page,
  daemon,
}) => {
  const friend = "**/api/a2a/conversations/chenyu0000000000000000?*";
  const input = page.locator("#vozud-input");
  await page.goto("/#/chat");
  await expect(input).toBeVisible();
  // Replaced by the promise's own resolve function when the request arrives. Calling it then lets
  // the friend's conversation through at a moment the test chooses.
  let letThrough = () => {};
  await page.route(friend, async (route) => {
    await new Promise<void>((goOn) => {
      letThrough = goOn;
    });
    await route.continue();
  });
  const asked = page.waitForRequest(friend);
  await page.locator("#wx-rows").getByRole("button", { name: "陈屿" }).click();
  await asked;
  await daemon.overrule({ path: "/api/chat/sessions/new", held: true, times: 1 });
  await page.locator("#sess-new").click();
  await page.keyboard.type("between us: ");
  const answered = page.waitForResponse(friend);
  // The friend's answer comes first, while the new conversation is still held. It must not take
  // the focus or the first half of the sentence.
  letThrough();
  await answered;
  await laterAnswer(page);
  await page.keyboard.type("a present for him");
  await daemon.release();
  await expect(input).toHaveValue("between us: a present for him");
});

test.describe("the conversation that was left can be written in again, also while nothing can be read", () => {
  const comesBack = (name: string, address: string, begin: (page: Page) => Promise<void>) =>
    test(name, async ({ page, daemon }) => {
      await page.goto(address);
      const input = page.getByRole("textbox", { name: "和你的分身说点什么" });
      await expect(page.getByText("补好了")).toBeVisible();
      // The first round refuses at once, the second only after release, when the old conversation
      // has already left the screen and has to be brought back.
      for (const held of [false, true]) {
        // The history can't be read either, so the messages that are seen again below can't have
        // come from a new answer of the daemon.
        await daemon.overrule({ path: "/api/autonomy/chat", status: 502, body: { error: "忙" } });
        await daemon.overrule({ path: "/api/chat/sessions/new", status: 502, body: { error: "忙" }, held });
        await begin(page);
        if (held) {
          await expect(page.getByText("补好了")).toHaveCount(0);
          await daemon.release();
        }
        await expect(page.getByText("新会话失败：忙")).toBeVisible();
        await input.click();
        await page.keyboard.type("写着");
        // The draft of the first round is still there in the second, so 写着 is then followed by
        // another 写着.
        await expect(input).toHaveValue(held ? "写着写着" : "写着");
        await expect(page.getByText("补好了")).toBeVisible();
        await input.press("End");
        await daemon.clear();
      }
    });

  comesBack("desktop", "/#/chat", (page) => page.locator("#sess-new").click());
  test.describe(() => {
    test.use(phone);
    comesBack("phone", "/#/chat/__vozud__", async (page) => {
      await page.locator(".m-conv-title").tap();
      await page.getByRole("button", { name: "新会话" }).tap();
    });
  });
});

test("a new conversation that doesn't come can be asked for again", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/wiki");
  const begin = page.locator("#sess-new");
  const path = "/api/chat/sessions/new";
  await daemon.overrule({ path, hang: true, times: 1 });
  await begin.click();
  // The second click comes while the first request is unanswered and must not cause another. Had
  // it done so, the total at the end would be three.
  await begin.click();
  await expect.poll(() => daemon.requests(path)).toHaveLength(1);
  // Only after the page has reported that it is still waiting does a click ask again. The rule was
  // for one request, so this one is answered.
  await asTimePasses(page, () => page.getByText("还在等澄枢回答").count()).toBe(1);
  await begin.click();
  await expect(open(page)).toHaveText("枢新会话");
  expect(await daemon.requests(path)).toHaveLength(2);
});

test("the conversation opened last is the current one, and can be read before the daemon knows", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/wiki");
  // The answers to the switches are held and never released, so each title below appears without
  // the daemon's consent.
  await daemon.overrule({ path: "/api/chat/sessions/vozud*", held: true });
  for (const title of ["上海三日行程", "周报怎么写得短一点", "上海三日行程"]) {
    await rowOf(page, title).click();
    await expect(windowTitle(page)).toContainText(title);
  }
  const switches = async () =>
    (await daemon.requests("/api/chat/sessions/vozud*")).map(({ path }) => path.split("/")[4]);
  // The order matters: the daemon takes the last switch for the current conversation. The repeated
  // shanghai must be sent again, not dropped as already done.
  await expect.poll(switches).toEqual(["vozud%3Ashanghai", "vozud%3Aweekly", "vozud%3Ashanghai"]);
});

test("an address that can't be opened says why and leads to the chat page", async ({ page, daemon }) => {
  await daemon.overrule({
    path: "/api/chat/sessions/vozud%3Agone/switch",
    status: 404,
    body: { error: "没了" },
  });
  await daemon.overrule({ path: "/api/chat/sessions/ag%3A41*", body: {} });
  // One case for each way to fail: an id that can't be parsed, a conversation the daemon refuses
  // with a reason of its own, and an agent that isn't found.
  for (const [id, why] of [
    ["nonsense", "会话 id 不合法"],
    ["vozud:gone", "打不开这个会话：没了"],
    ["ag:41:s1", "没有这个 Agent"],
  ] as const) {
    await page.goto(`/#/s/${encodeURIComponent(id)}`);
    await expect(page.getByText(why)).toBeVisible();
    await expect(page).toHaveURL(/#\/chat$/);
  }
});

test("what was written in a conversation stays there when its owner has to sign in to open it", async ({
  page,
  daemon,
}) => {
  const composer = page.locator("#vozud-input");
  await page.goto("/#/s/vozud:weekly");
  await composer.fill("只给他看");
  await page.goto("/#/s/vozud:today");
  await expect(windowTitle(page)).toContainText("帮我看看今天的安排");
  // Opening the conversation is refused once on each of the two requests, the switch and the first
  // read, so that neither gets through without signing in.
  for (const path of ["/api/chat/sessions/vozud%3Aweekly/switch", "/api/autonomy/chat?conv=weekly&limit=1"])
    await daemon.overrule({ path, status: 401, times: 1 });
  await page.goto("/#/s/vozud:weekly");
  await expect(page).toHaveURL(/#\/chat$/);
  await expect(composer).toBeEnabled();
  // The draft must not appear on the chat page under a conversation it wasn't written in. The
  // rules are used up by then, and the next visit finds it in its place.
  await expect(composer).toHaveValue("");
  await page.goto("/#/s/vozud:weekly");
  await expect(composer).toHaveValue("只给他看");
});

test("the list loads more on demand", async ({ page }) => {
  await page.goto("/");
  const rows = page.locator("#sess-personal .sess-row");
  await expect(rows).toHaveCount(20);
  await page.getByRole("button", { name: "加载更多（还有 5 条）" }).click();
  // The 20 rows shown at first and the 5 that the button announces.
  await expect(rows).toHaveCount(25);
  await expect(page.locator(".sess-more")).toHaveCount(0);
});

test("a group stays closed as the owner left it, and opens for whoever enters it", async ({ page }) => {
  await page.goto("/");
  const rows = page.locator("#sess-org .sess-row");
  await page.getByTitle("收起组织会话").press("Enter");
  // The same button now carries the opposite title and still has the focus, so the keyboard could
  // open the group again at once.
  await expect(page.getByTitle("展开组织会话")).toBeFocused();
  await expect(rows.first()).toBeHidden();

  // The folded rail has no groups.
  await page.getByTitle("收起侧栏").click();
  await expect(rows.first()).toBeVisible();
  await page.getByTitle("展开侧栏").click();
  await expect(rows.first()).toBeHidden();

  const organization = await rows.first().getAttribute("data-sess");
  // The id is passed as an argument because the callback runs in the browser and can't see the
  // test's variables.
  await page.evaluate((id) => location.assign(`#/chat?org_id=${id}`), organization);
  await expect(open(page)).toContainText("云上读书会");
  // The text alone would also be found in a closed group, so the visibility is asked for
  // separately.
  await expect(open(page)).toBeVisible();

  await page.evaluate(() => location.assign("#/matters"));
  await page.reload();
  // The count comes first, since toBeHidden is also satisfied when there is no row at all.
  await expect(rows).toHaveCount(2);
  // Entering the conversation opened the group for that visit only. After leaving it and a reload,
  // the owner's own choice holds again.
  await expect(rows.first()).toBeHidden();
});

test("an organization's conversation opens again after another one was opened in the list", async ({
  page,
}) => {
  await page.goto("/");
  await rowOf(page, "云上读书会").click();
  await expect(open(page)).toContainText("云上读书会");
  await page.locator("#wx-rows").getByRole("button", { name: "林晚" }).click();
  await expect(open(page)).toHaveCount(0);
  await rowOf(page, "云上读书会").click();
  await expect(page.locator("#vozud-strips")).toContainText("云上读书会");
});

test("from an older conversation, and from an organization's, the list leads back to the current one", async ({
  page,
}) => {
  for (const query of ["conv=weekly", "org_id=yunshangdushuhui000001"]) {
    await page.goto(`/#/chat/__vozud__?${query}`);
    const title = page.locator("#wx-main h1");
    await expect(title).toBeVisible();
    // Makes sure that the page starts out with another conversation. Otherwise the last check
    // could pass without the click doing anything.
    await expect(title).not.toContainText("帮我看看今天的安排");
    await page.locator("#wx-rows").getByRole("button", { name: "我的分身" }).click();
    await expect(title).toContainText("帮我看看今天的安排");
  }
});

test("the score above the conversation and the one in the rail are the same, also when it has changed", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/chat/__vozud__");
  const scores = page.locator(".distill b, #me-distill-av text");
  // The array asks for exactly two elements in document order, the plain number and the labelled
  // one.
  await expect(scores).toHaveText(["44", "蒸馏度 44"]);
  // Keeps whatever else the real answer holds and changes the total alone.
  const now = { ...(await (await page.request.get("/api/scores")).json()), total: 51 };
  await daemon.overrule({ path: "/api/scores", body: now });
  await asTimePasses(page, () => scores.allTextContents()).toEqual(["51", "蒸馏度 51"]);
});

test("without organizations there is one plain list, and large counts stay small", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/chat/sessions/organizations", status: 404 });
  // Each value tests a substitution: the empty title becomes 新会话, 100 unread become 99+, and the
  // name a gives the mark A.
  const row = { id: "ag:41:s1", agent: "ag_a", name: "a", title: "", updated_at: "", unread: 100, count: 3 };
  await daemon.overrule({
    path: "/api/chat/sessions",
    body: { sessions: [row], total: 1, unread_total: 100 },
  });
  await page.goto("/");
  // The text of the whole list is compared, so any heading of a group would make it fail.
  await expect(rail(page)).toHaveText("A99+新会话");
  await expect(rail(page).locator(".sess-row")).toHaveAttribute("title", "a · 新会话 · 3 条");
});

test("a poll that brings nothing new writes nothing into the rail", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/s/vozud%3Aweekly");
  await expect(open(page)).toContainText("周报怎么写得短一点");
  // The chip is filled in after the page is there. Waiting for it keeps its first text from being
  // counted as a write.
  await expect(page.locator("#vozud-host")).toContainText("澄枢账户");
  const reads = async () => (await daemon.requests("/api/chat/sessions")).length;
  const before = await reads();
  // The handle keeps the array in the browser, where the observer goes on adding to it. jsonValue
  // fetches its contents at the end.
  const writes = await page.evaluateHandle(() => {
    const seen: string[] = [];
    const watcher = new MutationObserver((records) =>
      seen.push(...records.map(({ type, target }) => `${type} ${(target as Element).className}`)),
    );
    for (const part of document.querySelectorAll("#sess-list, .composer"))
      watcher.observe(part, { subtree: true, childList: true, attributes: true, characterData: true });
    return seen;
  });
  // The clock is moved in single steps with a wait for the request after each, so that three
  // separate polls are seen and not one late one.
  for (let poll = 1; poll <= 3; poll++) {
    await page.clock.runFor(5000);
    await expect.poll(reads).toBeGreaterThanOrEqual(before + poll);
  }
  expect(await writes.jsonValue()).toEqual([]);
});

test("the chip names the program and the model that answer", async ({ page, daemon }) => {
  const codex = { active_runner: "codex", hosts: [{ name: "codex", product: "Codex" }] };
  // The part of a model's name before the slash is dropped: maker/even-4 reads even-4. Without a
  // model the product is named, and with own_key the program takes the place of the account.
  const cases = [
    { config: { active_runner: "velagent" }, model: "maker/even-4", text: "澄枢账户 · even-4" },
    { config: { active_runner: "zod", active_product: "ZOD" }, model: "", text: "澄枢账户 · ZOD" },
    {
      config: { active_runner: "velagent", intelligence_source: "own_key", builtin: true, model: "own/m" },
      model: "",
      text: "VelAgent · m",
    },
    { config: codex, model: "", text: "Codex · 宿主默认模型" },
    {
      config: { active_runner: "inlet", hosts: [{ name: "inlet", product: "Inlet", bundled: true }] },
      model: "even-4",
      text: "澄枢账户 · even-4",
    },
  ];
  for (const { config, model, text } of cases) {
    await daemon.overrule({ path: "/api/config/velagent", body: config });
    await daemon.overrule({ path: "/api/config/models", body: { models: { chat_effective: model } } });
    await page.goto("/");
    // The reload makes the page read the configuration afresh for each case, even where goto finds
    // it at the same address.
    await page.reload();
    await expect(page.locator("#vozud-host")).toHaveText(text);
  }
});

test("the chip follows who pays, also when another device has changed that", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  await expect(page.locator("#vozud-host")).toHaveText("澄枢账户 · 均衡");
  await follow(page, "#/brain");
  await expect(page.getByText("已就绪")).toBeVisible();
  // The change arrives while the owner is on another page, so the chip has to be right on the
  // return without a reload.
  await daemon.play("account", { source: "own_key", has_own_key: true });
  await follow(page, "#/chat");
  await expect(page.locator("#vozud-host")).toHaveText("VelAgent · 均衡");
});

test("ids hold any agent's name, and no other text passes for one", async ({ page }) => {
  await withModules(page, "chat/people/conversations");
  await page.goto("/");
  // The names contain what could confuse an id: a colon and a slash, the ag_ prefix twice, and
  // characters outside ASCII.
  const agents = ["__vozud__", "ag_译者", "ag_a:b/c", "ag_ag_x", "ag_😀"];
  // Each agent goes into an id and back out. The conversation c:1 has a colon of its own, which
  // must not be taken for a separator.
  const back = await page.evaluate(
    (agents) => agents.map((agent) => modules.sessParseId(modules.sessIdFor(agent, "c:1"))),
    agents,
  );
  expect(back).toEqual(agents.map((partner) => ({ partner, conv: "c:1" })));
  // These lack a part, have an agent part that can't be read, or begin with another prefix. The
  // filter returns the ones that parse, so the expected result is an empty list.
  const wrong = ["", "vozud:", "ag:41", "ag::c1", "ag:41:", "ag:4:c1", "ag:ff:c1", "ag:zz:c1", "g:41:c1"];
  expect(await page.evaluate((ids) => ids.filter((id) => modules.sessParseId(id)), wrong)).toEqual([]);
});
