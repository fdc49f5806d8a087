// Groups: several people and agents at one table. Nothing the owner types is lost or reaches another group, turns that run
// side by side never mix, and whoever is called by "@" is the one who was meant.

import type { Locator, Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { onScreenKeyboard } from "./keyboard";
import { desktop, expect, laterAnswer, phone, test } from "./panel";

/**
 * A function of the panel's own page. It exists in the browser only, so the tests call it from
 * within `evaluate`.
 */
declare function a2aOpenConv(key: string): Promise<void>;

/**
 * Group ids here are 32 characters long: "hike" is followed by 28 zeros. Tests that build a link
 * use the same rule, also for a group that doesn't exist.
 */
const gid = (name: string) => name.padEnd(32, "0");
const HIKE = gid("hike");
const NEIGHBOURS = gid("neighbours");
const NOTICES = gid("notices");
const FAMILY = gid("family");
/**
 * The ids of the two friends whom the panel shows as 林晚 and 陈屿.
 */
const LIN = "linwan0000000000000000";
const CHEN = "chenyu0000000000000000";

const WORDS = "七点半，别迟到";
const NEWER = "带够水";

/**
 * The desktop and the phone layout give the field different ids. One locator for both lets the
 * same test run in either.
 */
const composer = (page: Page) => page.locator("#grp-input, #m-grp-input");
const messages = (page: Page) => page.locator(".wx-convb");
const own = (page: Page, text: string) => messages(page).locator(".me", { hasText: text });
const isDesktop = (page: Page) => page.viewportSize()!.width > 768;

/**
 * Waits until the composer carries the group's own draft key. Before that, it could still belong
 * to the group that was open last, and what is typed would land there.
 */
const talkIn = async (page: Page, group: string) => {
  await page.goto(`/#/chat/g_${group}`);
  await expect(composer(page)).toHaveAttribute("data-draft-key", `g:${group}`);
};

/**
 * `fill` replaces what stands in the composer, so a draft that has to survive must not be there
 * when this is called. On the phone the button sends, on the desktop the Enter key.
 */
async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text);
  if (isDesktop(page)) await composer(page).press("Enter");
  else await page.getByRole("button", { name: "发送", exact: true }).click();
}

/** Holds a finger on something until that has had its effect. */
async function hold(page: Page, target: Locator): Promise<void> {
  // The touch goes through the devtools because a tap would lift the finger at once. The effect
  // awaited is text in the composer, so the composer must be empty beforehand; otherwise the
  // finger is lifted right away.
  const { x, y, width, height } = (await target.boundingBox())!;
  const devtools = await page.context().newCDPSession(page);
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
  await devtools.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
  await expect(composer(page)).not.toHaveValue("");
  await devtools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await devtools.detach();
}

/**
 * Changes the group without loading the page, so that a message still on its way stays on its way.
 * `void` keeps `evaluate` from waiting for the promise; callers wait for the composer instead.
 */
const switchTo = (page: Page, group: string) => page.evaluate((key) => void a2aOpenConv(key), `g_${group}`);

/** What the owner has typed into a group, as the daemon has it. */
async function said(page: Page, group: string): Promise<string[]> {
  // Asks the daemon rather than the page, so a bubble that is merely shown doesn't count. Outgoing
  // messages with a `by` were written by an agent for the owner and are left out. A file's name is
  // joined to the words: "两份" with 1.pdf reads "两份1.pdf".
  const read = await (await page.request.get(`/api/a2a/groups/${group}/messages?limit=100`)).json();
  return read.messages
    .filter((m: { dir: string; by?: string }) => m.dir === "out" && !m.by)
    .map((m: { body: string; artifact_name?: string }) => m.body + (m.artifact_name ?? ""));
}

/**
 * Lets somebody else write into the hiking group. `more` comes last and can add fields, such as a
 * file's name or its batch, or replace the ones before it.
 */
const writes = (daemon: Daemon, from: string, body: string, more = {}) =>
  daemon.play("groups.write", { gid: HIKE, from, body, ...more });

const path = `/api/a2a/groups/${HIKE}/send`;

// Everything in this block runs twice, once for each layout. Where the gestures differ, the tests
// ask `isDesktop`.
for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("a refused message is back in its composer, and never in another group's", async ({
      page,
      daemon,
    }) => {
      await talkIn(page, HIKE);
      // The refusal is held back until `release`, which gives the owner time to go to another
      // group and write there before it arrives.
      await daemon.overrule({ path, status: 403, held: true, times: 1 });
      await say(page, WORDS);
      await switchTo(page, FAMILY);
      await expect(composer(page)).toHaveAttribute("data-draft-key", `g:${FAMILY}`);
      await composer(page).pressSequentially(NEWER);
      await daemon.release();
      // The owner is in the other group when the refusal comes, so a toast has to tell of it, and
      // the text being written there must stay as it is.
      await expect(page.locator(".toast-error")).toContainText("的这句没发出去");
      await expect(composer(page)).toHaveValue(NEWER);
      await switchTo(page, HIKE);
      await expect(composer(page)).toHaveValue(WORDS);
      await expect(messages(page)).toContainText("发送失败：现在不能在这里发言");
      await messages(page).getByRole("button", { name: "重试" }).click();
      await expect(own(page, WORDS)).toHaveCount(1);
      await expect(composer(page)).toHaveValue("");
      // The first entry was in the group before the test. Comparing whole lists shows that the
      // message arrived once, and that the family got none of it.
      expect(await said(page, HIKE)).toEqual(["山上有吃的吗", WORDS]);
      expect(await said(page, FAMILY)).toEqual(["我周六到"]);
    });

    test("what was refused goes out again as it stands there, without what was written since", async ({
      page,
      daemon,
    }) => {
      await talkIn(page, HIKE);
      // Two failures: the first send and the first retry. The second retry is the one that gets
      // through.
      await daemon.overrule({ path, status: 500, times: 2 });
      await say(page, WORDS);
      await expect(composer(page)).toHaveValue(WORDS);
      await composer(page).press("End");
      // The refused words are back in the composer and the new ones are added behind them, so both
      // now stand in one text.
      await composer(page).pressSequentially(NEWER);
      const retry = messages(page).getByRole("button", { name: "重试" });
      await retry.click();
      // The retry has taken the refused words out of the composer again and left what was written
      // after them.
      await expect(composer(page)).toHaveValue(NEWER);
      // This time the composer isn't empty, so the refused words can't go back into it. They wait
      // in the conversation, with a note that they return once it is empty.
      await expect(messages(page)).toContainText("输入框空了就放回去");
      await retry.click();
      await expect.poll(() => said(page, HIKE)).toEqual(["山上有吃的吗", WORDS]);
      await expect(own(page, WORDS)).toHaveCount(1);
      await page.reload();
      await expect(composer(page)).toHaveValue(NEWER);
    });

    test("a message whose connection broke behind it is said once", async ({ page, daemon }) => {
      await talkIn(page, HIKE);
      // The daemon takes the message in and only then is the connection cut. To the panel this
      // looks like a failure, and sending once more must not make a second message of it.
      await daemon.overrule({ path, cut: true, after: true, times: 1 });
      await say(page, WORDS);
      await expect.poll(() => said(page, HIKE)).toEqual(["山上有吃的吗", WORDS]);
      await expect(own(page, WORDS)).toHaveCount(1);
      // The time is part of what a message shows once it has arrived, so the row can't be the one
      // still waiting.
      await expect(own(page, WORDS).locator("time")).toBeVisible();
      await expect(composer(page)).toHaveValue("");
      await expect(messages(page)).not.toContainText("发送失败");
    });

    test("what has arrived isn't in the composer again after a reload, what hasn't is", async ({
      page,
      daemon,
    }) => {
      await talkIn(page, HIKE);
      // This request hangs before the daemon has taken anything in. The reload ends it, and the
      // words must come back from the draft.
      await daemon.overrule({ path, hang: true, times: 1 });
      await say(page, NEWER);
      await page.reload();
      await expect(composer(page)).toHaveValue(NEWER);
      await composer(page).fill(WORDS);
      // Here the daemon takes the message in and then never answers. The page learns of it only
      // from the conversation it reads after the reload, and the draft has to go.
      await daemon.overrule({ path, after: true, hang: true, times: 1 });
      await say(page, WORDS);
      // The reload has to wait for this. Before the message is with the daemon, the draft would
      // rightly still be there.
      await expect.poll(() => said(page, HIKE)).toEqual(["山上有吃的吗", WORDS]);
      await page.reload();
      await expect(own(page, WORDS)).toHaveCount(1);
      await expect(composer(page)).toHaveValue("");
    });

    test("the parts of a message carry one mark, which says how many there are", async ({ page, daemon }) => {
      await talkIn(page, HIKE);
      const names = ["1.pdf", "2.pdf"];
      // The files are pasted by an event made in the page, as the test has no clipboard with files
      // in it. The event has to bubble and be cancelable, like a real one.
      await composer(page).evaluate((input, names) => {
        const clipboardData = new DataTransfer();
        for (const name of names) clipboardData.items.add(new File([name], name));
        input.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
      }, names);
      await expect(page.locator(".cimg-item")).toHaveCount(2);
      await say(page, "两份");
      await say(page, "没有");
      // Two files make two messages: the words go with the first file, and the second goes alone.
      // The sentence sent right afterwards must wait its turn behind both.
      await expect.poll(() => said(page, HIKE)).toEqual(["山上有吃的吗", "两份1.pdf", "2.pdf", "没有"]);
      const parts = (await daemon.requests(path)).map(({ body }) => body as { batch?: string });
      expect(parts[0]!.batch).toMatch(/^b[a-z0-9]{14,}-2$/);
      // Both parts carry the same mark, whose ending "-2" gives their number. A message of a
      // single part has none.
      expect(parts.map(({ batch }) => batch)).toEqual([parts[0]!.batch, parts[0]!.batch, undefined]);
    });

    test("a send that hangs in one group doesn't silence another", async ({ page, daemon }) => {
      await talkIn(page, HIKE);
      // No `times` here, so every send to this group hangs for the rest of the test. The path
      // holds the group's id, which leaves the other group free.
      await daemon.overrule({ path, hang: true });
      await say(page, WORDS);
      await switchTo(page, FAMILY);
      await expect(composer(page)).toHaveAttribute("data-draft-key", `g:${FAMILY}`);
      await say(page, NEWER);
      await expect.poll(() => said(page, FAMILY)).toEqual(["我周六到", NEWER]);
    });

    test("messages are there even if the group's details aren't", async ({ page, daemon }) => {
      const refused = { status: 500, body: { error: "磁盘满了" } };
      // Two ways of failing: details that never come, and details that are refused at once. Each
      // is tried on a group of its own.
      for (const [group, trouble] of [[HIKE, { hang: true }] as const, [FAMILY, refused] as const]) {
        await page.goto("/#/chat");
        await expect(page.locator(`[data-peer=g_${group}]`)).toBeVisible();
        // Set up only when the list is there, so that the list itself loads undisturbed. The path
        // names the details alone; messages have a longer one and still get through.
        await daemon.overrule({ path: `/api/a2a/groups/${group}`, ...trouble });
        await page.goto(`/#/chat/g_${group}`);
        await expect(messages(page)).toContainText(group === HIKE ? "山上有吃的吗" : "我周六到");
        await expect(composer(page)).toBeVisible();
      }
    });

    test("a group whose details always come late still shows who may speak", async ({ page, daemon }) => {
      await page.goto("/#/chat");
      await expect(page.locator(`[data-peer=g_${NOTICES}]`)).toBeVisible();
      await daemon.overrule({ path: `/api/a2a/groups/${NOTICES}`, delay: 1500 });
      await page.goto(`/#/chat/g_${NOTICES}`);
      await expect(messages(page)).toContainText("下周一上午停水");
      // The rule about who may speak comes with the details, a second and a half late. The group
      // must take it up then, although its messages were drawn long before.
      await expect(page.locator(".grp-mute")).toHaveText("本群仅群主可发言");
    });

    test("turns side by side keep their own steps and stop, and say how they ended", async ({
      page,
      daemon,
    }) => {
      await talkIn(page, HIKE);
      // One message calls two agents, so two turns run at the same time in one group.
      await writes(daemon, LIN, "@译者 @校对 看一下路线");
      const turn = (name: string) => messages(page).locator(".wx-row, .mb-row", { hasText: `${name}正在` });
      await expect(turn("译者")).toHaveCount(1);
      await expect(turn("校对")).toHaveCount(1);
      // A double click on purpose: the row may vanish after the first click, and the second must
      // not stop the turn that moves into its place.
      await turn("校对").getByRole("button", { name: "停止" }).dblclick();
      await expect(turn("校对")).toHaveCount(0);
      await expect(messages(page)).toContainText("已停止");
      // The other turn has to outlive the stop; further down it ends by itself, with its answer.
      await expect(turn("译者")).toHaveCount(1);
      await daemon.wait(20_000);
      await expect(messages(page)).toContainText("译好了");
      await expect(turn("译者")).toHaveCount(0);
    });

    test("somebody is called from among five hundred, whose names repeat", async ({ page }) => {
      await talkIn(page, NEIGHBOURS);
      const list = page.getByRole("listbox", { name: "点名" });
      const option = list.getByRole("option");
      // An "@" behind a letter, behind a slash or behind another "@" is no call. The field is
      // emptied between the tries, so that each one begins afresh.
      for (const nobody of ["lin@", "qz.cn/@", "@@"]) {
        await composer(page).pressSequentially(nobody);
        await expect(list, "an address or a face calls nobody").toHaveCount(0);
        await composer(page).fill("");
      }
      await composer(page).pressSequentially("问问@张");
      // Only the search knows them all.
      await expect(option.nth(7)).toBeVisible();
      const names = await option.locator("b").allTextContents();
      // A name that comes up a second time in the list. The "!" relies on there being at least two
      // namesakes among those shown.
      const twice = names.find((name, i) => names.indexOf(name) !== i)!;
      const namesakes = option.filter({ hasText: twice }).locator("code");
      // Namesakes can be told apart only by the code beside the name, so no code may come twice
      // among them.
      expect(new Set(await namesakes.allTextContents()).size).toBe(await namesakes.count());
      if (isDesktop(page)) {
        // The list opens with its last entry marked. One step up marks the second to last, which
        // is `at(-2)` below, while the tap on the phone takes the last one.
        await page.keyboard.press("ArrowUp");
        await page.keyboard.press("Enter");
      } else await option.last().tap();
      // By the keyboard it is the one above whom the list began with.
      await expect(composer(page)).toHaveValue(`问问${names.at(isDesktop(page) ? -2 : -1)} `);
      await expect(composer(page)).toBeFocused();
      await expect(list).toHaveCount(0);
      // Enter has chosen a name. Had it reached the composer as well, the unfinished sentence
      // would have been sent.
      expect(await said(page, NEIGHBOURS), "the key was for the list").toEqual([]);
    });

    test("whoever stands in the list of names stays there while the daemon finds others", async ({
      page,
      daemon,
    }) => {
      await talkIn(page, NEIGHBOURS);
      const option = page.getByRole("listbox", { name: "点名" }).getByRole("option");
      // The search among all members is held back, so at first the list shows only whom the page
      // already knows: one person.
      await daemon.overrule({ path: `/api/a2a/groups/${NEIGHBOURS}/members?limit=12*`, held: true });
      await composer(page).pressSequentially("@王");
      await expect(option).toHaveCount(1);
      const name = await option.locator("b").textContent();
      // The place of that one entry is remembered before the others come, as for an owner who is
      // already about to click.
      const { x, y, height } = (await option.boundingBox())!;
      await daemon.release();
      await expect(option).toHaveCount(8);
      // Clicks the old place, not the entry. If the seven that came later had pushed the first one
      // away, somebody else would be called.
      await page.mouse.click(x + 40, y + height / 2);
      await expect(composer(page)).toHaveValue(`${name} `);
      // The next time, they are marked again.
      await composer(page).fill("");
      await composer(page).pressSequentially("@王");
      // The same word is typed anew, with all the results there from the start. Enter takes the
      // marked entry, which must again be the same person.
      await composer(page).press("Enter");
      await expect(composer(page)).toHaveValue(`${name} `);
      await composer(page).fill("@所有人");
      await expect(option).toHaveText(/@all/);
    });

    test("a group never reads what the owner notes about a member", async ({ page, daemon }) => {
      // A note for the owner's eyes only. It replaces the name on the owner's screen, and the test
      // looks for it wherever text goes out to the group.
      const data = { fingerprint: CHEN, note: "老陈（别借钱给他）", protocol: "" };
      await page.goto("/#/chat");
      await page.request.post("/api/a2a/friends/set", { data });
      await page.reload();
      await expect(page.locator(`[data-peer=g_${HIKE}]`)).toBeVisible();
      // As of members beyond the first, the group's details say nothing of them yet.
      await daemon.overrule({ path: `/api/a2a/groups/${HIKE}`, hang: true });
      await talkIn(page, HIKE);
      const row = messages(page).locator(".wx-row, .mb-row", { hasText: "山上没有店" });
      await expect(row).toContainText(data.note);
      const theirFace = row.getByTitle("看 TA 的主页");
      // The two layouts reach the mention differently: a menu under the other mouse button, or a
      // finger held on the face. The finger needs the composer empty, which it is here.
      if (isDesktop(page)) {
        await theirFace.click({ button: "right" });
        await page.getByRole("menuitem", { name: /^@/ }).click();
      } else await hold(page, theirFace);
      await expect(composer(page)).toHaveValue("@陈屿 ");
      const bubble = row.locator(".wx-bubble, .mb-bub");
      // On the phone the menu comes up for selected text, so the words of the bubble are selected.
      if (isDesktop(page)) await bubble.click({ button: "right" });
      else await bubble.evaluate((one) => getSelection()!.selectAllChildren(one));
      await page.getByRole("menuitem", { name: "引用" }).click();
      await say(page, "@陈屿 好");
      // Both the line of the quote and the mention carry the name that the member goes by in the
      // group, although the row on the screen shows the note.
      await expect
        .poll(async () => (await said(page, HIKE)).at(-1))
        .toBe("> 陈屿：带够水，山上没有店\n\n@陈屿 好");
    });

    test("the owner is taken out while typing, and let in again", async ({ page, daemon }) => {
      await talkIn(page, HIKE);
      // The failure is held back until the owner has begun the next sentence. The refused words
      // then find the composer taken and stay in the conversation.
      await daemon.overrule({ path, status: 500, held: true, times: 1 });
      await say(page, NEWER);
      await composer(page).pressSequentially(WORDS);
      await daemon.release();
      await expect(messages(page)).toContainText("发送失败");
      await daemon.play("groups.remove", { gid: HIKE });
      await expect(page.locator(".grp-mute")).toHaveText("你已不在此群，不能发言");
      // The composer is gone with the right to speak, so the unfinished sentence is shown in a
      // field of its own, where it can still be read.
      await expect(page.getByRole("textbox", { name: "写到一半的话" })).toHaveValue(WORDS);
      await expect(own(page, NEWER)).toHaveCount(1);
      await expect(messages(page)).toContainText("山上没有店");
      await daemon.play("groups.invite", { gid: HIKE });
      await expect(composer(page)).toBeEnabled();
      // The draft has outlived both the removal and the return, and it is the sentence that was
      // being typed, not the refused one.
      await expect(composer(page)).toHaveValue(WORDS);
    });

    test("a group is founded once, however often it takes", async ({ page, daemon }) => {
      await page.goto("/#/chat");
      await page
        .getByTitle(/发起群聊|加好友/)
        .first()
        .click();
      await page.getByText("发起群聊", { exact: true }).click();
      const form = page.locator(".grp-form");
      const submit = form.getByRole("button").last();
      // Submits and expects the form to name what is missing. The form stays open each time, so
      // the next field can be filled in on top of what is already there.
      const missing = async (what: string) => {
        await submit.click();
        await expect(form).toContainText(what);
      };
      await missing("群名不能为空");
      await form.getByLabel("群名", { exact: true }).fill("周三夜跑");
      await missing("至少选一位好友");
      await form.getByLabel("林晚").check();
      // Searching drops nobody.
      await form.getByRole("searchbox").fill("陈");
      await form.getByLabel("陈屿").check();
      // The first friend no longer matches the search, yet stays chosen.
      await expect(form.locator(".grp-chip")).toHaveCount(2);
      // Whether the group is listed publicly depends on how people get in: with "paid" the box
      // can't be changed, and after the change to "invite" it is ticked.
      const listed = form.getByRole("checkbox", { name: /^公开/ });
      await form.getByLabel("怎么进群").selectOption("paid");
      await expect(listed).toBeDisabled();
      await missing("付费群要填价格和收款地址");
      await form.getByLabel("怎么进群").selectOption("invite");
      await expect(listed).toBeChecked();
      // Two kinds of comma and one tag twice; the request below must hold "夜跑" and "江边" once each.
      await form.getByLabel(/^群标签/).fill("夜跑、江边,夜跑");

      const creates = { path: "/api/a2a/groups/create", method: "POST" };
      // The daemon founds the group, but its answer is lost. Together with the double click there
      // are two chances of founding it again.
      await daemon.overrule({ ...creates, cut: true, after: true, times: 1 });
      await submit.dblclick();
      await expect(composer(page)).toBeVisible();
      const { groups } = await (await page.request.get("/api/a2a/groups")).json();
      // Counted in the daemon's own list, where a second group of the same name would show.
      expect(groups.filter((group: { name: string }) => group.name === "周三夜跑")).toHaveLength(1);
      const [request] = await daemon.requests(creates.path);
      expect(request!.body).toMatchObject({
        members: [LIN, "chenyu0000000000000000"],
        profile: { template: "standard", join: "invite", public: true, tags: ["夜跑", "江边"] },
      });
    });

    test("a link leads to what its group asks for", async ({ page, errors }) => {
      await page.goto("/#/chat");
      await page
        .getByTitle(/发起群聊|加好友/)
        .first()
        .click();
      await page.getByText("加入群", { exact: true }).click();
      const form = page.locator(".grp-form");
      const look = form.getByRole("button", { name: "解析群卡" });
      const resolve = async (group: string) => {
        await form.getByLabel("群链接").fill(`quazel://group?id=${gid(group)}`);
        await look.click();
      };
      await look.click();
      await expect(form).toContainText("先贴群链接");
      await resolve("nowhere");
      await expect(form).toContainText("解析不到");
      // The failed lookup is expected to leave one error in the browser. `splice(0)` takes it out
      // of the list while comparing, so that it doesn't stand there as an unexpected one later.
      expect(errors.splice(0)).toEqual([expect.stringContaining("404")]);
      await resolve("public4");
      await expect(form).toContainText("本群仅限受邀加入");
      // The button that looks up the link is the only one left, so there is no way to apply to a
      // group that goes by invitation.
      await expect(form.getByRole("button")).toHaveCount(1);
      // The same form is used again for a group that asks for money. Without proof of payment the
      // application is stopped in the form, and with a hash it goes out.
      await resolve("public3");
      const pay = form.getByRole("button", { name: "已付款，提交凭证申请" });
      await pay.click();
      await expect(form).toContainText("付费群需要先付款并贴交易哈希");
      await form.getByLabel(/^付款交易哈希/).fill("0xabc");
      await pay.click();
      await expect(form).toHaveCount(0);
      await expect(page.locator(".toast")).toHaveText("入群申请已发出，等群主审批");
    });
  });
}

test.describe("on a small phone, above its keyboard", () => {
  // So low a window leaves little room above the composer, and the list of names has to fit into
  // it.
  test.use({ ...phone, viewport: { width: 360, height: 370 } });

  test("all of the list of names can be seen, and a tap leaves nothing of the word", async ({ page }) => {
    await talkIn(page, HIKE);
    const keyboard = await onScreenKeyboard(page);
    await composer(page).tap();
    // Several lines make the composer tall, which leaves the list even less room.
    await composer(page).fill("水\n灯\n\n\n");
    await keyboard.type("ask @");
    const list = page.getByRole("listbox", { name: "点名" });
    await expect(list).toBeInViewport({ ratio: 1 });
    await expect(list.getByRole("option", { selected: true })).toBeInViewport({ ratio: 1 });
    await keyboard.type("林");
    await list.getByText("@林晚").tap();
    await keyboard.type("well");
    // The half-typed "林" is replaced together with its "@", and a single space stands between the
    // name and the next word.
    await expect(composer(page)).toHaveValue("水\n灯\n\n\nask @林晚 well");
  });
});

test.describe("on the desktop", () => {
  test("keys belong to the input method while it composes", async ({ page }) => {
    await talkIn(page, HIKE);
    await composer(page).pressSequentially("@");
    await expect(page.getByRole("listbox", { name: "点名" })).toBeVisible();
    const input = await page.context().newCDPSession(page);
    // Starts a composition as an input method would: "lin" stands in the field but isn't settled
    // yet.
    await input.send("Input.imeSetComposition", { text: "lin", selectionStart: 3, selectionEnd: 3 });
    // While composing, Enter confirms the input method's word. It must neither pick a name from
    // the open list nor send the message.
    await composer(page).dispatchEvent("keydown", { key: "Enter", isComposing: true, bubbles: true });
    await expect(composer(page)).toHaveValue("@lin");
    expect(await said(page, HIKE)).toEqual(["山上有吃的吗"]);
  });

  test("a face mentions its member by the other button", async ({ page }) => {
    await talkIn(page, HIKE);
    await composer(page).pressSequentially("周日来吗");
    await composer(page).press("ArrowLeft");
    await composer(page).press("ArrowLeft");
    await messages(page).getByTitle("看 TA 的主页").first().click({ button: "right" });
    await page.getByRole("menuitem", { name: "@林晚" }).click();
    // The caret stood two characters before the end. The mention goes in there, with a space on
    // either side, and not at the end of the text.
    await expect(composer(page)).toHaveValue("周日 @林晚 来吗");
  });

  // Fills in the form and submits it without waiting for the daemon, so that a test can go on
  // while the founding is still under way.
  async function found(page: Page, name: string): Promise<void> {
    await page.getByTitle(/发起群聊/).click();
    await page.getByText("发起群聊", { exact: true }).click();
    const form = page.locator(".grp-form");
    await form.getByLabel("群名", { exact: true }).fill(name);
    await form.getByLabel("林晚").check();
    await form.getByRole("button", { name: "建群并发出邀请" }).click();
  }

  test("what is written for two groups that are being founded reaches the one that it is for", async ({
    page,
    daemon,
  }) => {
    const path = "/api/a2a/groups/create";
    await page.goto("/#/chat");
    // Only the first founding is held back; the second one goes through at once and overtakes it.
    await daemon.overrule({ path, held: true, times: 1 });
    await found(page, "周三夜跑");
    // Typed on the keyboard, without clicking into a field first, so the new group's composer has
    // to have the focus by itself. One sentence is sent and another left as a draft, both before
    // the daemon has answered.
    await page.keyboard.type("七点集合");
    await page.keyboard.press("Enter");
    await page.keyboard.type("带灯");
    await page.getByRole("button", { name: "关闭", exact: true }).click();
    await found(page, "周四读诗");
    await page.keyboard.type("读谁的");
    await expect(page.getByRole("heading", { name: "周四读诗" })).toBeVisible();
    // The second group's composer holds its own words only; neither the draft nor the waiting
    // message of the first has moved over.
    await expect(composer(page)).toHaveValue("读谁的");
    await daemon.release();
    await page.locator("#wx-list").getByText("周三夜跑").click();
    await expect(composer(page)).toHaveValue("带灯");
    // The group has its real id by now. It is read from the draft key, "g:" and then the id, to
    // ask the daemon what arrived there.
    const group = (await composer(page).getAttribute("data-draft-key"))!.slice("g:".length);
    await expect.poll(() => said(page, group)).toEqual(["七点集合"]);
  });

  test("a group that takes long to found doesn't hold up the next", async ({ page, daemon }) => {
    await page.goto("/#/chat");
    await daemon.overrule({ path: "/api/a2a/groups/create", hang: true, times: 1 });
    await found(page, "周三夜跑");
    await page.getByRole("button", { name: "关闭", exact: true }).click();
    await found(page, "周四读诗");
    // The first request is never answered. If foundings waited for each other, this heading would
    // not appear.
    await expect(page.getByRole("heading", { name: "周四读诗" })).toBeVisible();
  });

  test("whoever gives up a group that was begun is asked once", async ({ page }) => {
    await page.goto("/#/chat");
    await page.getByTitle(/发起群聊/).click();
    await page.getByText("发起群聊", { exact: true }).click();
    const friends = page.locator(".grp-friends").getByRole("checkbox");
    for (const friend of [0, 1, 2]) await friends.nth(friend).check();
    await page.getByRole("button", { name: "关闭", exact: true }).click();
    await page.getByRole("button", { name: "不要了" }).click();
    // One answer has to be enough, however many fields were touched: no second question and no
    // form may be left.
    await expect(page.getByRole("dialog")).toHaveCount(0);
  });

  test("a turn without an account shows how the owner has mended that", async ({ page, daemon }) => {
    // An agent's turn that failed and has no words of its own. `dir` and `by` mark it as the
    // owner's agent, and `error_kind` goes with the card for mending the account.
    const turn = { dir: "out", by: "vozud", status: "error", error_kind: "brivora_unreachable" };
    await writes(daemon, "acheng0000000000000000", "", turn);
    await talkIn(page, HIKE);
    const card = page.locator(".account-card");
    await card.getByRole("textbox").fill("sk-mine");
    await card.getByRole("button", { name: "保存并继续" }).click();
    await expect(card).toContainText("已切到自带 key");
  });

  test("only data is folded, and whatever people write stays", async ({ page, daemon }) => {
    // The link has 20 + 4 × 75 = 320 characters, exactly as many as the data below (16 × 20).
    // Length alone can't decide what is folded.
    const link = `https://example.com/${"aB3/".repeat(75)}`;
    const words = Array.from({ length: 60 }, (_, i) => `Word${i}`).join("\n");
    const data = "iVBORw0KGgo3aB7x".repeat(20);
    await talkIn(page, HIKE);
    await writes(daemon, LIN, link);
    await writes(daemon, LIN, words);
    // The data stands between words in one message. Only the block may be folded; the sentence
    // after it must keep its bold type.
    await writes(daemon, LIN, `看图：\n\`\`\`\n${data}\n\`\`\`\n**图在上面**`);
    await expect(messages(page).getByRole("link", { name: link })).toBeVisible();
    await expect(messages(page)).toContainText("Word59");
    await expect(messages(page).locator("pre")).toContainText("已折叠的图片/附件数据");
    await expect(messages(page).locator("strong")).toHaveText("图在上面");
  });

  test("whoever is quoted is mentioned, and nobody who isn't any more", async ({ page }) => {
    await talkIn(page, HIKE);
    await messages(page).getByText("山上没有店").click({ button: "right" });
    await page.getByRole("menuitem", { name: "引用" }).click();
    await expect(composer(page)).toHaveValue("@陈屿 ");
    await composer(page).pressSequentially("@译者 几点");
    await messages(page).getByText("这周日走哪条？").click({ button: "right" });
    await page.getByRole("menuitem", { name: "引用" }).click();
    // The mention of 陈屿 came with the first quote and goes with it. The one of 译者 was typed by
    // hand and stays, and 林晚, who is quoted now, is added at the end.
    await expect(composer(page)).toHaveValue("@译者 几点 @林晚 ");
    await composer(page).pressSequentially("出发");
    await messages(page).getByText("这周日走哪条？").click({ button: "right" });
    await page.getByRole("menuitem", { name: "引用" }).click();
    await expect(composer(page), "quoted once more").toHaveValue("@译者 几点 @林晚 出发");
    await page.getByTitle("不引用了").click();
    // Giving up the quote takes out its mention from the middle of the text, along with one space,
    // and leaves the words on both sides.
    await expect(composer(page)).toHaveValue("@译者 几点 出发");
  });

  test("a name with line breaks puts no words into the owner's mouth", async ({ page }) => {
    // The name is changed on its way from the daemon, in the answers about friends as well as
    // about groups, so the page knows no other form of it.
    await page.route(/\/api\/a2a\/(friends|groups)/, async (route) => {
      const response = await route.fetch();
      // The doubled backslashes put the characters "\n" into the JSON text. Real line breaks
      // inside a JSON string would make the answer unreadable.
      const body = (await response.text()).replaceAll('"陈屿"', '"陈屿\\n\\n我出钱"');
      await route.fulfill({ response, body });
    });
    await talkIn(page, HIKE);
    await messages(page).getByText("山上没有店").click({ button: "right" });
    await page.getByRole("menuitem", { name: "引用" }).click();
    await expect(composer(page)).toHaveValue("@陈屿 我出钱 ");
    await composer(page).press("Enter");
    // The quote ends at the blank line. If the name kept its breaks, its second half would stand
    // below the quote, as if the owner had written it.
    await expect
      .poll(() => said(page, HIKE))
      .toContainEqual(expect.stringMatching(/^> 陈屿 我出钱：.*\n\n@陈屿 我出钱$/));
    // Requests may still be in the handler when the test ends. Their errors would otherwise be
    // held against it.
    await page.unrouteAll({ behavior: "ignoreErrors" });
  });

  /** Chooses photos to go along with the next sentence. */
  async function choosePhotos(page: Page, names: readonly string[]): Promise<void> {
    const buffer = Buffer.from(
      "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
      "base64",
    );
    // Waits for the file dialog before the click that opens it. The photos share the same bytes
    // and differ in name only.
    const chosen = page.waitForEvent("filechooser");
    await page.getByTitle(/^发送图片/).click();
    await (await chosen).setFiles(names.map((name) => ({ name, mimeType: "image/png", buffer })));
  }

  test("photos with a sentence are one message from the moment they leave", async ({ page, daemon }) => {
    await talkIn(page, HIKE);
    const photos = ["1.png", "2.png", "3.png"];
    await choosePhotos(page, photos);
    // Every send is held, and each `release` lets the one that waits go on, so the row can be
    // looked at after each photo.
    await daemon.overrule({ path, held: true });
    const rows = await messages(page).locator(".me").count();
    await say(page, "山顶的");
    // The photos leave one after another: the second request comes only when the first is
    // answered. All this time the page must show one row with three pictures.
    for (let sent = 1; sent <= photos.length; sent++) {
      await expect.poll(() => daemon.requests(path)).toHaveLength(sent);
      await laterAnswer(page);
      await expect(own(page, "山顶的").locator("img")).toHaveCount(photos.length);
      await expect(messages(page).locator(".me")).toHaveCount(rows + 1);
      await daemon.release();
    }
    await expect(own(page, "山顶的")).toContainText(/\d:\d\d/);
    await expect(own(page, "山顶的").locator("img")).toHaveCount(photos.length);
    await expect(messages(page).locator(".me")).toHaveCount(rows + 1);
  });

  // The same story twice, once with an answer from somebody else in between. That answer ends the
  // run of the owner's messages, so the later photo may stand in a row of its own. The empty text
  // in the first case makes the check for it pass.
  for (const [answered, words] of Object.entries({
    "": "",
    ", also if somebody has answered it": "发错群了吧",
  }))
    test(`photos that still wait don't follow a recalled one${answered}; what has left can be recalled as well`, async ({
      page,
      daemon,
    }) => {
      await talkIn(page, HIKE);
      await choosePhotos(page, ["1.png", "2.png", "3.png", "4.png"]);
      await daemon.overrule({ path, held: true });
      await say(page, "山顶的");
      const photos = messages(page).locator(".me .wx-bubble img");
      const recall = async (shown: Locator) => {
        const row = messages(page).locator(".me", { has: shown });
        // A message can be recalled only when it has arrived, and the time in its row shows that.
        await expect(row, "it has arrived").toContainText(/\d:\d\d/);
        await shown.click({ button: "right" });
        await page.getByRole("menuitem", { name: "撤回" }).click();
      };
      await expect.poll(() => daemon.requests(path)).toHaveLength(1);
      await daemon.release();
      await expect.poll(() => daemon.requests(path)).toHaveLength(2);
      if (words) await writes(daemon, LIN, words);
      await expect(messages(page)).toContainText(words);
      // At this moment the first photo has arrived, the second is on its way, and two are still
      // waiting. The recall takes back the first and drops those that wait.
      await recall(page.getByText("山顶的"));
      await expect(messages(page)).toContainText("你撤回了一条消息");
      await expect(photos).toHaveCount(1);
      await daemon.release();
      // The photo that was on its way arrives after the recall, and it can then be recalled by
      // itself.
      await recall(page.locator(".wx-bubble img"));
      await expect(photos).toHaveCount(0);
      // Four photos were chosen, but only two requests were made.
      expect(await daemon.requests(path)).toHaveLength(2);
    });

  test("whoever looks for one of several files is led to all that came with it", async ({ page, daemon }) => {
    await talkIn(page, HIKE);
    const names = ["一.pdf", "二.pdf", "三.pdf"];
    // Twenty messages before the files and twenty after them put some distance between the files
    // and the end of the conversation.
    const talk = async (words: string) => {
      for (let i = 0; i < 20; i++) await writes(daemon, LIN, `${words} ${i}`);
    };
    await talk("早");
    for (const artifact_name of names) await writes(daemon, LIN, "", { artifact_name, batch: "b1-3" });
    await talk("晚");
    for (const name of names) {
      // Leaving the page altogether forces a real load. A mere change behind the "#" would keep
      // the page, and with it the list of rows lit for the file before.
      await page.goto("about:blank");
      await talkIn(page, HIKE);
      await page.evaluate(() => {
        const lit: string[] = [];
        Object.assign(window, { lit });
        const look = () => {
          for (const row of document.querySelectorAll(".msg-flash")) lit.push(row.textContent!);
        };
        // The highlight may be gone before the test can look, so each change of a class is watched
        // and the text of a lit row kept.
        new MutationObserver(look).observe(document.body, { attributeFilter: ["class"], subtree: true });
      });
      await page.getByRole("button", { name: "聊天记录" }).click();
      await page.getByRole("button", { name: "文件", exact: true }).click();
      await page.getByRole("listitem").filter({ hasText: name }).getByRole("button").click();
      const led = () => page.evaluate(() => (window as unknown as { lit: string[] }).lit[0]);
      // All three names must be in the first row that lights up, whichever file was looked for.
      // The "s" lets the dots run across line breaks.
      await expect.poll(led, name).toMatch(/一.*二.*三/s);
    }
  });

  test("a link to one of several files opens the group, however little of it is read", async ({
    page,
    daemon,
  }) => {
    const file = (id: string) => ({ id, from: LIN, dir: "in", batch: "b1-2", artifact_name: `${id}.pdf` });
    const messages = [file("二"), file("三")];
    // Only the last two of 32 messages are handed out, so the page has to find the wanted file in
    // a small part of the conversation.
    const body = { messages, offset: 30, total: 32 };
    await daemon.overrule({ path: `/api/a2a/groups/${HIKE}/messages`, body });
    for (const wanted of ["二", "三"]) {
      await page.goto(`/#/chat/g_${HIKE}?message=${wanted}`);
      // Both links must lead to an element that shows 三.pdf, since the two files came as one
      // message; the link to 二 shows that the whole is meant.
      await expect(page.locator(".notification-focus")).toContainText("三.pdf");
    }
  });

  test("the list of names lets the focus go on", async ({ page }) => {
    await talkIn(page, HIKE);
    const list = page.getByRole("listbox", { name: "点名" });
    await composer(page).pressSequentially("@");
    await expect(list).toBeVisible();
    // Tab must not be caught by the list: the list closes and the focus leaves the composer, so
    // that people who use the keyboard aren't stuck in it.
    await page.keyboard.press("Tab");
    await expect(list).toHaveCount(0);
    await expect(composer(page)).not.toBeFocused();
  });
});
