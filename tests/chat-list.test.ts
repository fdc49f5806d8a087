// The chat page around the conversations: its list, the search in it, and how it keeps itself current.

import type { Locator, Page } from "@playwright/test";
import type { Friend, GroupSummary } from "../web/chat/records";
import { withModules } from "./modules";
import { desktop, expect, follow, laterAnswer, phone, readIsOver, test } from "./panel";

/**
 * These two names and the next exist only inside the browser page. Functions given to
 * page.evaluate run there and find them as globals; here the declarations only give them types and
 * create nothing in the test's own process.
 */
declare const modules: typeof import("../web/chat/people/contact-actions");
declare const a2aAccept: (id: string) => Promise<void>;
declare const a2aRejectFriendReq: typeof a2aAccept;

/**
 * Only direct children of the list count as rows. A row is then found by a button whose accessible
 * name contains the given text, so a name that is part of another would match two rows, and an
 * action on a single row would fail.
 */
const rows = (page: Page) => page.locator("#wx-rows > .wx-ci");
const row = (page: Page, name: string) => rows(page).filter({ has: page.getByRole("button", { name }) });

/**
 * The fingerprint is the note filled up with zeros to 22 characters, so different notes give
 * different friends: "甲" becomes itself and 21 zeros. What is in `more` comes last and wins, which
 * the friend without a note needs to get a fingerprint of its own.
 */
const friend = (note: string, more: Partial<Friend> = {}) => ({
  fingerprint: note.padEnd(22, "0"),
  note,
  ...more,
});
/**
 * The name serves as the id too, so two groups in one list need different names. The three members
 * are what a row shows as "3人".
 */
const group = (name: string, more: Partial<GroupSummary> = {}) => ({ gid: name, name, members: 3, ...more });

const HOUR = "2020-03-01T09:00:00Z";
const EARLIER = "2020-02-01T09:00:00Z";
/**
 * A date in the year 1 stands for no date at all: friends added then are expected below those with
 * messages, and their rows show no date.
 */
const NEVER = "0001-01-01T00:00:00Z";

// The border takes 17 pixels from the list as a classic scroll bar would, whatever kind the
// browser itself draws. The badge is waited for first, since it shares the row with the name and a
// measurement without it would be too kind.
test("beside a scroll bar that takes room the Vozud's name is whole", async ({ page }) => {
  await page.goto("/#/chat");
  const own = row(page, "我的分身");
  await expect(own.locator(".brand-badge")).toBeVisible();
  await page.addStyleTag({ content: ".wx-scroll { border-right: 17px solid }" });
  // scrollWidth is the width that the text needs and clientWidth the width it has, so a name that
  // is cut off has the greater scrollWidth.
  const isWhole = (name: Element) => name.scrollWidth <= name.clientWidth;
  await expect.poll(() => own.getByRole("button", { name: "我的分身" }).evaluate(isWhole)).toBe(true);
});

test("conversations stand in the order of their last message and say what it was", async ({
  page,
  daemon,
}) => {
  // 丙 still has to confirm and must be missing from the chat list, although its added_at is as
  // late as the newest message. 丁 and 山 share one time, as do 乙 and 戊, and the expected rows fix
  // the order within these pairs too.
  const friends = [
    friend("甲", { added_at: NEVER, online: true, pending_confirm: false }),
    friend("乙", { last_at: EARLIER, last_recalled: true, last_dir: "out" }),
    friend("丙", { pending_confirm: true, added_at: HOUR }),
    friend("丁", {
      last_at: HOUR,
      last_msg: "好",
      last_dir: "in",
      unread: 150,
      online: true,
      peer_human: true,
    }),
    friend("戊", { last_at: EARLIER, last_msg: "在吗", last_dir: "out", not_mutual: true }),
    friend("", { fingerprint: "nameless00000000000000", added_at: NEVER }),
  ];
  // 山 is muted, so its nine unread messages must not appear as a number, while the 150 of 丁 are
  // shown as "99+". 海 has been left and has no message, which puts it at the end.
  const groups = [
    group("山", { last_ts: Date.parse(HOUR), last_body: "走", muted: true, unread: 9 }),
    group("海", { left: true, left_reason: "dissolved" }),
  ];
  // The answers have to be replaced before the page opens, because it reads the lists while it
  // loads. The empty list of agents keeps their rows out of the exact comparison below.
  await daemon.overrule({ path: "/api/a2a/friends", body: { friends } });
  await daemon.overrule({ path: "/api/a2a/groups", body: { groups } });
  await daemon.overrule({ path: "/api/a2a/agents", body: { agents: [] } });
  await page.goto("/#/chat");
  // A list of patterns checks number and order as well: eight rows, no more. The first letter in a
  // pattern is the one in the picture, then comes the unread count, then the name. Without a note,
  // the name is the start of the fingerprint, "nameless", with none of its zeros.
  await expect(rows(page)).toHaveText([
    /^枢\s*我的分身/,
    /^丁\s*99\+\s*丁\s*2020-3-01\s*对方分身：好$/,
    /^\s*山\s*3人\s*2020-3-01\s*走$/,
    /^乙\s*乙\s*2020-2-01\s*你撤回了一条消息$/,
    /^戊\s*戊\s*2020-2-01\s*对方已不是好友 · 我的分身：在吗$/,
    /^甲\s*甲\s*（还没往来）$/,
    /^N\s*nameless\s*（还没往来）$/,
    /^\s*海\s*已解散\s*（还没发言）$/,
  ]);
  await expect(row(page, "丁").getByTitle("在线 · 本人在回")).toBeVisible();

  await page.goto("/#/contacts");
  // Contacts do list 丙, so its absence from the chat list was a choice of that list and not a
  // friend that got lost.
  await expect(row(page, "丙")).toContainText("等对方同意");
  await expect(row(page, "nameless")).toContainText("往来 0 条");
});

test("a poll draws only what is new, and disturbs nobody who types or tabs", async ({ page, daemon }) => {
  // The clock must be replaced before the page loads, or the page would start its poll on the real
  // one and runFor would not move it.
  await page.clock.install();
  await page.goto("/#/chat");
  await expect(row(page, "林晚")).toContainText("她说她去接你");
  // The mark of the Vozud's brain comes with the version, which isn't in a hurry.
  await page.clock.runFor(1000);
  await expect(page.locator("#wx-list .brand-badge")).toBeVisible();
  await page.getByRole("searchbox").fill("晚");
  await expect(page.locator("#wx-srch-box")).toContainText("林晚");

  // The handle points at the live array in the page. The observer goes on filling it after this
  // call has returned, and jsonValue reads later what has gathered by then.
  const writes = await page.evaluateHandle(() => {
    const seen: string[] = [];
    const watcher = new MutationObserver((changes) => {
      // A changed text node has no outerHTML, so its text is noted instead. Either way a failure
      // shows what was written and not just that something was.
      for (const { target } of changes) seen.push((target as HTMLElement).outerHTML ?? target.nodeValue);
    });
    // Attributes are watched as well, and an observer reports one that is set to the value it
    // already had. A poll that writes the same state again is therefore caught too.
    const everything = { childList: true, subtree: true, attributes: true, characterData: true };
    watcher.observe(document.querySelector("#wx-list")!, everything);
    return seen;
  });
  const polls = async () => (await daemon.requests("/api/a2a/friends")).length;
  const before = await polls();
  // A poll skips its turn while the answer to the last one is out.
  await expect
    .poll(async () => {
      await page.clock.runFor(5000);
      return polls();
    })
    .toBeGreaterThanOrEqual(before + 2);
  await laterAnswer(page);
  expect(await writes.jsonValue()).toEqual([]);

  // The search for "晚" hides this row, and a lookup by role passes over hidden elements, so it is
  // found by its text. The handle holds on to this very element, which shows at the end whether it
  // was kept or replaced by a new one.
  const chen = await rows(page).filter({ hasText: "陈屿" }).first().elementHandle();
  // The real answer is fetched and one field of it changed. Everything else stays equal, so only
  // one row has a reason to be drawn again.
  const answer = await (
    await fetch(`${daemon.url}/api/a2a/friends`, { headers: await session(page) })
  ).json();
  answer.friends[0].last_msg = "晚点到";
  await daemon.overrule({ path: "/api/a2a/friends", body: answer });
  await page.clock.runFor(5000);
  await expect(row(page, "林晚")).toContainText("晚点到");
  await expect(page.getByRole("searchbox")).toBeFocused();
  await expect(page.getByRole("searchbox")).toHaveValue("晚");
  expect(await chen!.evaluate((element) => element.isConnected)).toBe(true);
});

/**
 * The test's own fetch doesn't share the browser's cookies. They are put into one header, as "a=1;
 * b=2", so that the daemon takes the request for one from the page.
 */
async function session(page: Page): Promise<Record<string, string>> {
  const cookies = await page.context().cookies();
  return { Cookie: cookies.map(({ name, value }) => `${name}=${value}`).join("; ") };
}

test("the keyboard opens a conversation and stays on its row when that is drawn again", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/chat");
  const lin = row(page, "林晚").getByRole("button");
  await lin.focus();
  await page.keyboard.press("Enter");
  await expect(row(page, "林晚")).toHaveClass(/\bon\b/);
  await expect(row(page, "我的分身")).not.toHaveClass(/\bon\b/);
  // The fingerprint stays the same while the last message disappears, so the row has to be drawn
  // with other text, now below a new friend. Focus must survive both the new content and the new
  // surroundings.
  await daemon.overrule({
    path: "/api/a2a/friends",
    body: { friends: [friend("x"), { fingerprint: "linwan0000000000000000", note: "林晚" }] },
  });
  await page.clock.runFor(5000);
  await expect(row(page, "林晚")).toContainText("（还没往来）");
  await expect(lin).toBeFocused();
});

test("a search hides what doesn't match and finds messages, to which it leads", async ({ page, daemon }) => {
  await page.clock.install();
  // The address starts with another conversation and a message in it, so the click on a hit
  // further down has something stale to get rid of.
  await page.goto("/#/chat/linwan0000000000000000?message=1");
  await expect(row(page, "林晚")).toHaveClass(/\bon\b/);
  const box = page.getByRole("searchbox");
  // However slowly the machine types, it is one word.
  await page.clock.pauseAt(Date.now() + 3000);
  await box.pressSequentially("口径");
  // Only now can the page's wait after the last character run out. Had the clock run during
  // typing, a slow machine might have asked for "口" first, and the single query expected below
  // would be two.
  await page.clock.resume();
  // Not even the owner's own row stays, as no name contains the word. The hit below comes from the
  // messages, which the daemon searches.
  await expect(rows(page).filter({ visible: true })).toHaveCount(0);
  const hit = page.locator(".hits button").first();
  await expect(hit.locator(".hl").first()).toHaveText("口径");
  const asked = await daemon.requests("/api/a2a/search");
  expect(asked.map(({ query }) => decodeURIComponent(query))).toEqual(["q=口径"]);

  await hit.click();
  await expect(page.locator(".msg-flash", { hasText: "口径" })).toBeInViewport();
  // What the address said belonged to the other conversation.
  await expect(page).toHaveURL(/#\/chat\/__vozud__$/);
  await expect(box).toHaveValue("口径");

  // As a regular expression this text would be invalid because of its open bracket, so it would
  // throw if it were ever used as a pattern. It must be taken literally, and the page has to say
  // that nothing matches.
  await box.fill(".*(");
  await expect(page.locator("#wx-srch-box")).toHaveText("没有匹配的聊天记录");
  await box.fill("");
  await expect(page.locator("#wx-srch-box")).toBeEmpty();
  await expect(row(page, "林晚")).toBeVisible();
});

test("what is typed after a click on a name goes into the conversation, also if a draft was there", async ({
  page,
}) => {
  await page.goto("/#/chat");
  const name = (of: string) => row(page, of).getByRole("button", { name: of });
  await name("周末徒步").click();
  const composer = page.locator("#grp-input");
  await composer.fill("周六");
  await name("一家人").click();
  // Leaving the group turns the unfinished text into a draft on its row. That also proves it was
  // stored before the group is opened again.
  await expect(row(page, "周末徒步")).toContainText("[草稿] 周六");
  await name("周末徒步").click();
  // The keys go to whatever has focus; nothing here clicks or fills the composer. The result shows
  // both that the click on the name moved the focus there and that the caret stood behind the
  // draft: "周六" and then "八点见".
  await page.keyboard.type("八点见");
  await expect(composer).toHaveValue("周六八点见");
});

test("all messages that a search counts can be reached", async ({ page, daemon }) => {
  // All five hits are sent for the first conversation, and three show at once, which leaves the
  // "还有 2 条" that unfolds the rest. The second has nine by count but only two sent, so there is
  // nothing to unfold and the page must say that it lists just the latest two.
  const hits = Array.from({ length: 5 }, (_, i) => ({
    message_id: `m${i}`,
    snippet: `第 ${i} 次散步`,
    ts: HOUR,
  }));
  const results = [
    { peer: "__vozud__", note: "分身", hit_count: 5, hits },
    { peer: "x", note: "甲", hit_count: 9, hits: hits.slice(0, 2) },
  ];
  await daemon.overrule({ path: "/api/a2a/search", body: { results } });
  await page.goto("/#/chat");
  await page.getByRole("searchbox").fill("散步");
  const [own, other] = [page.locator(".hits").first(), page.locator(".hits").last()];
  await expect(own.getByRole("button").filter({ visible: true })).toHaveCount(3);
  await own.getByText("还有 2 条").click();
  await expect(own.getByRole("button").filter({ visible: true })).toHaveCount(5);
  await expect(other).toContainText("只列最近 2 条");
});

test("lists show what was said, without the quote before it and the marks in it", async ({
  page,
  daemon,
}) => {
  // Each key is a message as it was sent, each value what the list must show. A quote goes only if
  // something follows it; alone it is all there is to show. Stars go only where they are a pair
  // around words: "*明天*" loses them, "3*4*5" and "2**3" don't, and inside backticks they stay.
  const said = {
    "> 我：三点还是四点？\n\n**三点**，在`北门`": "三点，在北门",
    "> 只有一句引用": "只有一句引用",
    "# 明天\n\n- 带伞\n- [地图](https://example.com)": "明天 带伞 地图",
    "| 时间 | 事 |\n| --- | :-: |\n| 三点 | 看展 |": "时间 事 三点 看展",
    "3*4*5 = 60，a_b 和 [图片] 照旧": "3*4*5 = 60，a_b 和 [图片] 照旧",
    "牛奶*2 鸡蛋*30，王*明、李**，*明天*见 (*^_^*)": "牛奶*2 鸡蛋*30，王*明、李**，明天见 (*^_^*)",
    "`**/*.md` 和 `a*b`，2**3 是 **8**": "**/*.md 和 a*b，2**3 是 8",
  };
  // The number in a friend's name is the position of the message in `said`. Text keys keep the
  // order in which they were written, so the loop below can match each row to its expected text by
  // the same number.
  const friends = Object.keys(said).map((last_msg, i) => friend(`友${i}`, { last_msg, last_dir: "in" }));
  // In a group the speaker's name stands before the quote, so the quote isn't at the very start.
  // Only the name and the answer may be left: "林晚：去".
  const groups = [group("山", { last_body: "林晚：> 我：去吗\n\n*去*" })];
  await daemon.overrule({ path: "/api/a2a/friends", body: { friends } });
  await daemon.overrule({ path: "/api/a2a/groups", body: { groups } });
  await page.goto("/#/chat");
  for (const [i, shown] of Object.values(said).entries())
    await expect(row(page, `友${i}`).locator(".wx-ci-l")).toHaveText(`对方分身：${shown}`);
  await expect(row(page, "山").locator(".wx-ci-l")).toHaveText("林晚：去");
});

test("a muted group keeps its bell, however long its name is", async ({ page, daemon }) => {
  const name = "三号楼邻居互助与闲置交换以及周末一起遛狗的人";
  await daemon.overrule({
    path: "/api/a2a/groups",
    body: { groups: [group(name, { muted: true, last_ts: 1 })] },
  });
  await page.goto("/#/chat");
  const bell = row(page, name).getByTitle("已开免打扰");
  // Being visible isn't enough: a long name could push the bell partly out of the window or
  // squeeze it. Hence it must be in view as a whole, and wider than 8 pixels.
  await expect(bell).toBeInViewport({ ratio: 1 });
  expect((await bell.boundingBox())!.width).toBeGreaterThan(8);
});

test("an answer to an earlier search isn't shown", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  const late = { results: [{ peer: "__vozud__", note: "旧", hit_count: 1, hits: [] }] };
  // Only the search for "a" is held back. The one for "口径" is answered at once, so the answers
  // arrive in the opposite order of the questions.
  await daemon.overrule({ path: "/api/a2a/search?q=a", body: late, held: true });
  const box = page.getByRole("searchbox");
  await box.fill("a");
  await expect.poll(async () => (await daemon.requests("/api/a2a/search")).length).toBe(1);
  await box.fill("口径");
  await expect(page.locator(".hits").first()).toBeVisible();
  // The wait begins before the release, so that the end of the reading can't be missed. Without it
  // the last check would pass simply because the old answer hadn't arrived yet.
  const isOver = readIsOver(page, "/api/a2a/search");
  await daemon.release();
  await isOver;
  await expect(page.locator("#wx-srch-box")).not.toContainText("旧");
});

test("a count that was asked for before the owner looked doesn't come back", async ({ page, daemon }) => {
  // The first answer carries four unread messages but is held until the page has reported the
  // conversation as read. The count is then out of date on arrival and must not bring the badge
  // back. Later polls get the daemon's usual answer.
  await daemon.overrule({
    path: "/api/a2a/friends",
    body: { friends: [], vozud_unread: 4 },
    held: true,
    times: 1,
  });
  await page.goto("/#/chat");
  await expect.poll(async () => (await daemon.requests("/api/autonomy/chat/read")).length).toBe(1);
  const isOver = readIsOver(page, "/api/a2a/friends");
  await daemon.release();
  await isOver;
  await expect(row(page, "我的分身")).toBeVisible();
  await expect(row(page, "我的分身").locator(".wx-unread")).toHaveCount(0);
});

test("folded, only those agents show that have news, work or are open", async ({ page, daemon }) => {
  // Each agent stands for one case: nothing at all, an old message, work under way, and unread
  // messages. By last_ts the order is 9, 5, 1, 0, and folding must leave that order as it is.
  const agents = [
    { name: "新来的", last_ts: 0 },
    { name: "闲着", last_ts: 5 },
    { name: "忙着", busy: true, last_ts: 1 },
    { name: "有话说", unread: 2, last_ts: 9 },
  ];
  await daemon.overrule({ path: "/api/a2a/agents", body: { agents } });
  // The daemon doesn't know these invented agents, so the one that is opened below needs an answer
  // for its messages.
  await daemon.overrule({ path: `/api/a2a/agents/${encodeURIComponent("闲着")}/messages`, body: {} });
  await page.goto("/#/chat");
  const shown = rows(page)
    .filter({ has: page.getByText("Agent", { exact: true }) })
    .getByRole("button");
  const fold = page.getByRole("button", { name: "4 个 Agent" });
  await expect(shown).toHaveText(["有话说", "忙着"]);
  await fold.click();
  await expect(shown).toHaveText(["有话说", "闲着", "忙着", "新来的"]);
  await expect(row(page, "我的分身")).toHaveClass(/\bon\b/);
  // Now 闲着 is open, and it has to stay when the list is folded, though it has neither news nor
  // work. As soon as another conversation is opened, that reason is gone and so is its row.
  await row(page, "闲着").click();
  await fold.click();
  await expect(shown).toHaveText(["有话说", "闲着", "忙着"]);
  await row(page, "我的分身").click();
  await expect(shown).toHaveText(["有话说", "忙着"]);
});

test("without the network the owner's own conversations are all there, and stay current", async ({
  page,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/a2a/status", body: { enabled: false } });
  await page.clock.install();
  await page.goto("/#/chat");
  await expect(page.locator("#vozud-input")).toBeVisible();
  await expect(row(page, "译者")).toBeVisible();
  await expect(page.getByText("还没有会话")).toBeVisible();
  // Another conversation has to be open when the owner's Vozud speaks. In the open one the message
  // would count as read, and no badge would tell that the list had been kept current.
  await row(page, "译者").click();
  await expect(page.locator(".wx-convh h1")).toHaveText("把这份合同翻成英文");
  await daemon.play("chat.say", { body: "有件事要告诉你" });
  await page.clock.runFor(5000);
  await expect(row(page, "我的分身").locator(".wx-unread")).toHaveText("1");
  // The page itself has asked once, before anybody could know.
  expect((await daemon.requests("/api/a2a/friends")).length).toBeLessThan(2);
});

test("from the contacts a group opens on the chat page, and the way back leads to them", async ({ page }) => {
  await page.goto("/#/contacts");
  await row(page, "读书会筹备").click();
  await expect(page).toHaveURL(/#\/chat\/g_/);
  await expect(row(page, "读书会筹备")).toHaveClass(/\bon\b/);
  await expect(page.locator("#nav-chat")).toHaveAttribute("aria-current", "page");
  await page.goBack();
  await expect(row(page, "读书会筹备")).toContainText("我是群主");
});

test.describe("the address names the conversation that is open, so every link leads to whoever it names", () => {
  const YUNSHANG = "#/chat?org_id=yunshangdushuhui000001";
  const press = (page: Page, name: string) =>
    page.locator("#wx-main").getByText(name, { exact: true }).click();
  // Each test opens `from`, then goes to 陈屿 by a click, then leaves by `go`; `to` must be open at
  // the end. Where `from` already names 何雨桐, the link leads back to the address the page began
  // with. Had the click on 陈屿 not changed the address, following that link would change nothing
  // and the browser would report no move.
  interface Way {
    readonly from: string;
    readonly to: string;
    readonly go: (page: Page) => Promise<unknown>;
  }
  const ways: Record<string, Way> = {
    "a contact's card": {
      from: "#/chat/heyutong00000000000000",
      to: "何雨桐",
      async go(page) {
        await page.goto("/#/contacts");
        await row(page, "何雨桐").click();
        await press(page, "查看会话");
      },
    },
    "the search over everything": {
      from: "#/chat/heyutong00000000000000",
      to: "何雨桐",
      async go(page) {
        await page.keyboard.press("Control+k");
        await page.getByPlaceholder("搜索会话 / 事项 / Wiki / 分身…").fill("何雨桐");
        await page.getByRole("option", { name: "何雨桐 好友" }).click();
      },
    },
    "the way out of an organization": {
      from: "#/chat",
      to: "我的分身",
      async go(page) {
        await page.goto(`/${YUNSHANG}`);
        await page.getByText("切回个人对话").click();
      },
    },
    "a step back": {
      from: "#/chat",
      to: "陈屿",
      // The page began at an address without a name, so only what the click wrote into the address
      // can bring 陈屿 back, both here and after the reload below.
      async go(page) {
        await page.goto("/#/matters");
        await page.goBack();
      },
    },
    "a reload": { from: "#/chat", to: "陈屿", go: (page) => page.reload() },
  };
  for (const [name, { from, to, go }] of Object.entries(ways))
    test(name, async ({ page }) => {
      await page.goto(`/${from}`);
      await row(page, "陈屿").click();
      await expect(page.locator(".wx-convh")).toContainText("陈屿");
      await go(page);
      await expect(page.locator(".wx-convh")).toContainText(to);
      await expect(row(page, to)).toHaveClass(/\bon\b/);
    });
});

test("a friend's new picture appears in the list, also when they had none before", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/chat");
  const picture = row(page, "小满").locator(".ava-img");
  await expect(row(page, "小满")).toBeVisible();
  await expect(picture).toHaveCount(0);
  const path = "/api/peeravatar/xiaoman000000000000000";
  // The version and the picture have separate addresses. Opening the conversation asks for the
  // version, and the list takes it over with a later poll: "2" ends up in the src as "?v=2".
  await daemon.overrule({ path: `${path}/ver`, body: { v: "2" } });
  const svg = { "Content-Type": "image/svg+xml" };
  await daemon.overrule({ path, text: '<svg xmlns="http://www.w3.org/2000/svg"/>', headers: svg });
  await row(page, "小满").click();
  await expect.poll(async () => (await daemon.requests(`${path}/ver`)).length).toBe(1);
  await page.clock.runFor(5000);
  await expect(picture).toHaveAttribute("src", `${path}?v=2`);
});

test("loading the page again leaves one poll, and a list that can't be read says so", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/#/contacts");
  await expect(row(page, "新的朋友")).toContainText("乔一 请求加你");
  // Both answers to requests are given at the same time, so the lists are loaded again twice, with
  // the loads overlapping. That is when a second poll could be left running.
  await page.evaluate(() => Promise.all([a2aAccept("r1"), a2aRejectFriendReq("r2")]));
  await expect(row(page, "新的朋友")).toContainText("暂无新申请");
  await expect(row(page, "乔一")).toBeVisible();
  const reads = async () => (await daemon.requests("/api/a2a/friends")).length;
  const before = await reads();
  // A second poll would be ahead by the third time.
  for (const times of [1, 2, 3]) {
    await page.clock.runFor(5000);
    await expect.poll(reads).toBeGreaterThanOrEqual(before + times);
  }
  // Fifteen seconds at one poll every five make exactly three requests. The loop above only sets a
  // lower limit; this line sets the upper one.
  expect(await reads()).toBe(before + 3);

  await daemon.overrule({ path: "/api/a2a/friends", status: 500, body: { error: "坏了" } });
  // Only the part after # changes, so the page isn't loaded anew and still has the friends it read
  // before. The reload further down takes that knowledge away, and then the failure has to be
  // told.
  await page.goto("/#/chat");
  await expect(row(page, "乔一"), "what is known stays").toBeVisible();
  await page.goto("/#/contacts");
  await page.reload();
  await expect(page.getByText("好友没读到：坏了")).toBeVisible();
  // With the friends unread, the page may show its heading but must not claim that there are no
  // requests. That sentence is expected only after the retry has worked.
  await expect(page.locator("#wx-main")).toHaveText("通讯录");
  await daemon.clear();
  await page.getByRole("button", { name: "重试" }).click();
  await expect(row(page, "乔一")).toBeVisible();
  await expect(page.locator("#wx-main")).toContainText("暂无新的好友申请");
});

for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);
    // Each entry has the list that hangs, the words before "没读到" and a row that will be missing.
    // With the status nothing is missing, so its test ends early, after checking that no failure
    // is reported.
    for (const [part, name, missing] of [
      ["status", "", ""],
      ["friends", "好友", "林晚"],
      ["groups", "群聊", "周末徒步"],
      ["agents", "Agent ", "译者"],
    ] as const) {
      test(`everybody else can be reached while the daemon says nothing about a2a/${part}`, async ({
        page,
        daemon,
      }) => {
        await page.clock.install();
        await daemon.overrule({ path: `/api/a2a/${part}`, hang: true });
        await page.goto("/#/chat");
        for (const other of ["我的分身", "林晚", "周末徒步", "译者"])
          if (other !== missing) await expect(row(page, other)).toBeVisible();
        const list = page.locator("#wx-rows");
        if (!missing) return expect(list).not.toContainText("没读到");
        await expect(list).toContainText("载入中…");
        // As long as one list is on its way, the page can't know that there are no conversations
        // and must not say so.
        await expect(page.getByText("还没有会话")).toHaveCount(0);
        // The page gives up on a request by its own clock, so a minute and a second pass here
        // without anybody waiting for them.
        await page.clock.runFor(61_000);
        await expect(list).toContainText(`${name}没读到：澄枢没有回答`);
        await daemon.clear();
        // A read that was under way may have brought them by now.
        const again = list.getByRole("button", { name: "重试" });
        // A click by the locator would wait for a button that may already be gone. evaluateAll
        // takes what is there at this moment, even if that is nothing.
        await again.evaluateAll((buttons: HTMLElement[]) => buttons[0]?.click());
        await expect(row(page, missing)).toBeVisible();
        await expect(list).not.toContainText(/没读到|载入中/);
      });
    }

    test("the rows stay where they are while somebody is about to press one", async ({ page, daemon }) => {
      await page.clock.install();
      await page.goto("/#/chat");
      const names = () => page.locator("#wx-rows .wx-ci-h > .cut").allTextContents();
      await expect(row(page, "林晚")).toBeVisible();
      await expect(row(page, "周末徒步")).toBeVisible();
      await page.clock.runFor(1000);
      // The page's clock is not the test's, so the time to pause at is read from the page. From
      // here on its timers move only when the test says so, and the rows can't change between
      // measuring and pressing.
      await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);
      const before = await names();
      const { x, y } = (await row(page, "林晚").boundingBox())!;
      // Playwright's touchscreen can only tap. A finger that goes down and stays there needs the
      // browser's own protocol.
      const glass = await page.context().newCDPSession(page);
      const touch = (type: "touchStart" | "touchEnd", ...touchPoints: { x: number; y: number }[]) =>
        glass.send("Input.dispatchTouchEvent", { type, touchPoints });
      const mouse = layout === "desktop";
      if (mouse) await page.mouse.move(x + 80, y + 20);
      else await touch("touchStart", { x: x + 90, y: y + 20 });
      await daemon.play("friends.write", { fingerprint: "laoxu00000000000000000", body: "在吗" });
      let steps = 0;
      await expect(async () => {
        // The mouse moves by one pixel back and forth, x + 90 and then x + 91, because a hand that
        // is about to press isn't still. The finger needs no such thing: it is simply down until
        // touchEnd.
        if (mouse) await page.mouse.move(x + 90 + (steps++ % 2), y + 20);
        await page.clock.runFor(1000);
        await expect(row(page, "老许")).toContainText("在吗", { timeout: 200 });
      }).toPass();
      // The news of 老许 has already been drawn into its row, but the row hasn't moved up yet.
      // Content may change under the pointer, places may not.
      expect(await names()).toEqual(before);
      if (!mouse) await touch("touchEnd");
      // For the mouse nothing is done to end the waiting. It rests where it was, and that it no
      // longer moves must be enough for the rows to take their new order.
      await expect(async () => {
        await page.clock.runFor(1000);
        expect(await names()).not.toEqual(before);
      }).toPass();
    });
  });
}

test.describe("on a phone", () => {
  test.use(phone);

  test("a tap that was on its way while the rows moved opens what it was aimed at", async ({
    page,
    daemon,
  }) => {
    await page.clock.install();
    await page.goto("/");
    await expect(row(page, "译者")).toBeVisible();
    await page.clock.runFor(1000);
    await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);
    const place = async () => (await row(page, "陈屿").boundingBox())!;
    const { x, y, height } = await place();
    await daemon.play("friends.write", { fingerprint: "laoxu00000000000000000", body: "在吗" });
    // The clock goes on in small steps, so the tap follows within about a tenth of a second of the
    // page's time after the rows have moved. Larger steps could let the page treat the old places
    // as long gone.
    await expect(async () => {
      await page.clock.runFor(100);
      expect((await place()).y).not.toBe(y);
    }).toPass({ intervals: [10] });
    // The tap goes to where 陈屿 was before the move, and another row may lie there now. What counts
    // is what was under the finger's target when the person aimed.
    await page.touchscreen.tap(x + 90, y + height / 2);
    await expect(page).toHaveURL(/chenyu/);
  });

  test("a finger that stops a gliding list moves nothing, though rows have just moved", async ({
    page,
    daemon,
  }) => {
    // A low window makes sure that the list is longer than the screen and can glide at all.
    await page.setViewportSize({ width: 390, height: 500 });
    await page.clock.install();
    await page.goto("/");
    await expect(row(page, "译者")).toBeVisible();
    await page.clock.runFor(1000);
    await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);
    const names = () => page.locator("#wx-rows .wx-ci-h > .cut").allTextContents();
    const glide = () =>
      page.locator("#m-screen").evaluate(async (area) => {
        area.scrollBy(0, 100);
        // The listener is added after the scrolling was asked for and still isn't late, since the
        // browser sends the event with a later frame and not during scrollBy.
        await new Promise((scrolled) => area.addEventListener("scroll", scrolled, { once: true }));
      });
    const before = await names();
    const glass = await page.context().newCDPSession(page);
    const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...ys: number[]) =>
      glass.send("Input.dispatchTouchEvent", { type, touchPoints: ys.map((y) => ({ x: 200, y })) });
    await glide();
    await daemon.play("friends.write", { fingerprint: "laoxu00000000000000000", body: "在吗" });
    const path = "/api/a2a/friends";
    const reads = (await daemon.requests(path)).length;
    // Holding the answer lets the test choose when the new order arrives: the poll has asked, but
    // the rows can move only after the finger's first gesture is over.
    await daemon.overrule({ path, held: true });
    await expect(async () => {
      await page.clock.runFor(500);
      expect((await daemon.requests(path)).length).toBeGreaterThan(reads);
    }).toPass();
    await touch("touchStart", 300);
    for (const y of [340, 300]) await touch("touchMove", y);
    await touch("touchEnd");
    await daemon.release();
    await expect(async () => {
      await page.clock.runFor(20);
      expect(await names()).not.toEqual(before);
    }).toPass();
    await glide();
    // This is not awaited yet, as it ends only with the touch that follows; waiting here would
    // wait forever. On the window, the capturing listener runs before the page's handlers and the
    // other one after those that let the event through, so the difference is how far they moved
    // the rows.
    const moved = page.evaluate(
      () =>
        new Promise((tell) => {
          const top = () => document.getElementById("wx-rows")!.getBoundingClientRect().top;
          let from = 0;
          addEventListener("touchstart", () => (from = top()), { capture: true, once: true });
          addEventListener("touchstart", () => tell(top() - from), { once: true });
        }),
    );
    await touch("touchStart", 300);
    expect(await moved).toBe(0);
    expect(await names()).not.toEqual(before);
    await touch("touchEnd");
  });

  test("last time's rows wait until all of them are known, and other lists don't", async ({
    page,
    daemon,
  }) => {
    await page.goto("/");
    await expect(row(page, "译者")).toBeVisible();
    await follow(page, "#/me");
    // The script runs before the page's own on the next load. It looks in every frame where the
    // row of 林晚 stands and keeps each distinct place, so a row that jumps even once leaves two
    // entries.
    await page.addInitScript(() => {
      const places = new Set<number>();
      Object.assign(window, { places });
      const look = () => {
        const lin = document.querySelector<HTMLElement>("[data-peer^=linwan]");
        if (lin) places.add(lin.offsetTop);
        requestAnimationFrame(look);
      };
      look();
    });
    await daemon.overrule({ path: "/api/a2a/agents", held: true });
    // Nobody waits for long, however slow the machine is.
    await page.clock.setFixedTime(Date.now());
    // The changed query makes this a real new load. A different part after # alone would keep the
    // old page, and neither the script above nor the remembered rows would come into play.
    await page.goto("/?again#/");
    await expect.poll(async () => (await daemon.requests("/api/a2a/agents")).length).toBeGreaterThan(1);
    // What arrives together is drawn together.
    await page.waitForTimeout(1000);
    await daemon.release();
    await expect(page.locator("#wx-rows > .wx-ci").first()).toBeVisible();
    await laterAnswer(page);
    // One place means that the row appeared and never moved. None would mean it wasn't seen at
    // all, which would be a failure as well.
    expect(await page.evaluate("places.size")).toBe(1);
    await page.reload();
    await page.getByRole("button", { name: "通讯录" }).first().tap();
    await expect(row(page, "阿哲")).toContainText("等对方同意");
  });
});

test("Enter in the search opens the first one that it has found, a person or a message", async ({ page }) => {
  await page.goto("/#/chat");
  const search = page.getByRole("searchbox");
  await search.fill("陈屿");
  await search.press("Enter");
  await expect(page.locator("#wx-main h1").first()).toHaveText("陈屿");
  const composer = page.locator("#a2a-direct-input");
  await expect(composer, "what is typed next is for them").toBeFocused();
  await expect(composer, "the key was for the search").toHaveValue("");
  const found = page.locator("#wx-srch-box .hits").first();
  await search.fill("口径");
  await expect(found).toContainText("我的分身");
  await search.fill("口径一家人");
  // Enter follows at once, while the page may still hold the hits for "口径". They belong to a
  // shorter word and must not be opened, so the conversation with 陈屿 stays.
  await search.press("Enter");
  await expect(found).toBeHidden();
  await expect(composer, "what was found for another word isn't meant").toBeVisible();
  await search.fill("口径");
  await expect(found).toContainText("我的分身");
  await search.press("Enter");
  await expect(page.locator("#wx-main")).toContainText("我核对了一遍口径");
});

test("a search that failed says so and can be made again", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  const found = page.locator("#wx-srch-box");
  await page.getByRole("searchbox").fill("口径");
  await expect(found.locator(".hits").first()).toBeVisible();
  // The failure is held back so that the time before it can be looked at: the earlier hits must be
  // gone as soon as the word has changed, not only when the answer is there.
  await daemon.overrule({ path: "/api/a2a/search", held: true, status: 500, body: { error: "索引坏了" } });
  await page.getByRole("searchbox").fill("口径的");
  await expect(found, "what was found for another word goes").toHaveText("正在搜索…");
  await daemon.release();
  await expect(found).toContainText("没能搜索聊天记录：索引坏了");
  await daemon.clear();
  await page.getByRole("searchbox").fill("口径");
  await expect(found.locator(".hits").first()).toBeVisible();
});

test("a search and the steps of an answer that a tunnel has cut come by themselves", async ({
  page,
  context,
  daemon,
}) => {
  daemon.troubled = true;
  await page.goto("/#/chat");
  const found = page.locator("#wx-srch-box");
  const steps = page.locator(".pp-entry").last();
  await steps.waitFor();
  await context.setOffline(true);
  // Both requests are made while the browser is offline, so both fail. After the connection
  // returns the test touches nothing, and whatever appears then was asked for again by the page
  // itself.
  await steps.click();
  await page.getByRole("searchbox").fill("口径");
  const unread = page.getByText("没取到处理过程");
  await expect(unread).toBeVisible();
  await expect(found).toContainText("没能搜索聊天记录");
  await context.setOffline(false);
  await expect(unread).toHaveCount(0);
  await expect(found.locator(".hits").first()).toBeVisible();
});

test("the rules for dealing with others close when they are saved, and only then", async ({
  page,
  daemon,
}) => {
  const path = "/api/a2a/protocol";
  await page.goto("/#/chat");
  await daemon.overrule({
    method: "GET",
    path,
    held: true,
    status: 500,
    body: { error: "读不出" },
    times: 1,
  });
  await page.getByTitle("社交准则 · 设置").click();
  const drawer = page.getByRole("dialog", { name: "外交准则" });
  const save = drawer.getByRole("button", { name: "保存" });
  await expect(drawer).toContainText("载入中…");
  // As long as the rules haven't been read, saving is barred; otherwise an empty box could
  // overwrite what the daemon has.
  await expect(save).toBeDisabled();
  await daemon.release();
  await drawer.getByRole("button", { name: "重试" }).click();
  const rules = drawer.getByRole("textbox");
  await rules.fill("先问我");
  // After this failure the drawer has to stay open with the text in it, since the next save
  // presses the same button without filling the box again.
  await daemon.overrule({ method: "POST", path, status: 500, body: { error: "写不进去" }, times: 1 });
  await save.click();
  await expect(page.getByText("保存失败：写不进去")).toBeVisible();

  // Whoever has gone on reads what it was.
  await daemon.overrule({
    method: "POST",
    path,
    held: true,
    status: 500,
    body: { error: "磁盘满了" },
    times: 1,
  });
  await save.click();
  await follow(page, "#/matters");
  await daemon.release();
  // Away from the drawer the message has to say what it is about, so the drawer's name stands
  // before it. The earlier one, beside the open drawer, did without.
  await expect(page.getByText("外交准则 · 保存失败：磁盘满了")).toBeVisible();
  await follow(page, "#/chat");
  await page.getByTitle("社交准则 · 设置").click();
  await expect(rules).toHaveValue("先问我");

  // What is written while the first words are being saved isn't saved yet.
  await daemon.overrule({ method: "POST", path, held: true, after: true, body: {}, times: 1 });
  await save.click();
  const saves = async () => (await daemon.requests(path)).filter(({ method }) => method === "POST");
  // The two failed attempts count too, so the third request is the one now held. Only once it is
  // out may the text be changed, or the new words would be saved with it.
  await expect.poll(saves).toHaveLength(3);
  await rules.fill("先问我，花钱的事");
  await daemon.release();
  await expect(save).not.toHaveAttribute("aria-busy");
  await expect(rules).toHaveValue("先问我，花钱的事");
  await save.click();
  await expect(drawer).toHaveCount(0);
});

test("a contact's note begins with their name", async ({ page }) => {
  await withModules(page, "chat/people/contact-actions");
  await page.goto("/");
  // The name ends at the first space, bracket or similar mark after any leading spaces. A bracket
  // at the very start doesn't end it, or "(小) 满" would have no name; it gives "(小)". A note of
  // nothing but spaces gives an empty name.
  const notes = { "周老师（三年二班）": "周老师", " 林晚 · 设计，上海": "林晚", "(小) 满": "(小)", "  ": "" };
  const names = await page.evaluate((all) => all.map(modules.personNameJs), Object.keys(notes));
  expect(names).toEqual(Object.values(notes));
});

test("everybody looks the same in the rail, the list and the search", async ({ page }) => {
  await page.goto("/#/chat");
  const faceIn = (place: Locator) =>
    place
      .locator(".ava, .sess-ava")
      .first()
      .evaluate((it) => [it.firstChild!.textContent, getComputedStyle(it).backgroundColor]);
  const inRail = await faceIn(page.locator(".sess-row").filter({ hasText: "把这份合同翻成英文" }));
  const translator = await faceIn(row(page, "译者"));
  const chen = await faceIn(row(page, "陈屿"));
  expect(inRail).toEqual(translator);
  // Equal looks would prove little if everybody had the same ones, so two people must differ
  // before the search is compared with them.
  expect(chen).not.toEqual(translator);
  await page.keyboard.press("Control+k");
  const found = page.getByRole("dialog").getByRole("option");
  for (const [name, looks] of [
    ["译者", translator],
    ["陈屿", chen],
  ] as const) {
    await page.getByRole("combobox", { name: "搜索" }).fill(name);
    // The name may also turn up in other kinds of results. The label "Agent" or "好友" picks the
    // person.
    const person = found.filter({ has: page.getByText(/^(Agent|好友)$/) }).filter({ hasText: name });
    expect(await faceIn(person)).toEqual(looks);
  }
});

test("in English, what the panel says in the place of a message is English too", async ({ page, daemon }) => {
  // The first two are what the panel puts in place of a picture or a file, and only those are
  // translated, with the file's name left as it is. The third has no brackets: somebody wrote that
  // word, so it stays.
  const friends = [
    friend("甲", { last_msg: "[图片]", last_dir: "in" }),
    friend("乙", { last_msg: "[附件 书单.csv]", last_dir: "in" }),
    friend("丙", { last_msg: "图片", last_dir: "in" }),
  ];
  await daemon.overrule({ path: "/api/a2a/friends", body: { friends } });
  await page.goto("/?lang=en#/chat");
  await expect(row(page, "甲")).toContainText("Their Vozud: [Picture]");
  await expect(page.locator(".sess-row").first().getByTitle("My Vozud")).toBeVisible();
  await expect(row(page, "乙")).toContainText("[Attachment 书单.csv]");
  await expect(row(page, "丙")).toContainText("图片");
  await page.locator(".sess-row").filter({ hasText: "把你会发的消息都" }).click();
  const cards = page.locator(".account-card");
  // The wait for the first card matters, because all() takes the cards that are there at that
  // moment and waits for none. With no cards yet, the loop would check nothing and pass.
  await expect(cards.first()).toContainText("needed: about ¥");
  for (const card of await cards.all()) await expect(card).not.toContainText(/[一-鿿]/);
});
