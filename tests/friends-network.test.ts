// The owner joins the network of Vozuds, becomes friends with people, and keeps what there is to know about them.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { withModules } from "./modules";
import { desktop, expect, phone, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Look, Walk } from "./walk-page";

/**
 * Both names exist in the page and not in the test process, so they can be used only inside
 * functions that page.evaluate runs there.
 */
declare const __walk: Walk;
declare const modules: typeof import("../web/core/address");

const LIN = "linwan0000000000000000";
const NEW = "shenmo0000000000000000";
/**
 * The name goes in percent-encoded, 沈默 as %E6%B2%88%E9%BB%98, so the card holds no Chinese
 * characters and the Chinese words around it in the tests can't be taken for a part of it.
 */
const CARD = `quazel://card?v=2&pk=${NEW}&name=${encodeURIComponent("沈默")}`;

/**
 * Names are matched as substrings unless exact is set. Without it 保存 would also find a button that
 * says 保存失败：写不进去, and the tests press these as two different steps.
 */
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
const list = (page: Page) => page.locator("#wx-rows");
/**
 * The name may stand anywhere in the row's text, so 林晚 also finds a row that says 林晚（设计）.
 */
const contact = (page: Page, name: string) => list(page).locator(".wx-ci", { hasText: name });
const pane = (page: Page) => page.locator("#wx-main");
/**
 * The desktop opens a drawer and the phone a sheet, and one locator serves both. A count of 0
 * means that neither is left in the document.
 */
const over = (page: Page) => page.locator("#drawer, .m-sheet");
/**
 * This reads the daemon's list of requests once, without waiting. Where a request may still be
 * under way, the call belongs inside expect.poll.
 */
const sent = async (daemon: Daemon, path: string) => (await daemon.requests(path)).map(({ body }) => body);

/** The lists are read again. */
const later = (page: Page) => page.clock.runFor(5000);

/**
 * Just one POST is refused, so a test can press the same button again and get the daemon's own
 * answer. The error is free text which the tests then look for on the page.
 */
const refuse = (daemon: Daemon, path: string, error: string) =>
  daemon.overrule({ method: "POST", path, status: 409, body: { error }, times: 1 });

/** What a code on the page says, read from what can be seen of it. */
async function read(page: Page, code: string): Promise<string> {
  // A screenshot has the pixels as they were painted, with whatever the browser did to their
  // colours. The image's source would read well even if nobody could scan it from the screen.
  const picture = (await page.getByAltText(code).screenshot()).toString("base64");
  const image = `data:image/png;base64,${picture}`;
  return (await (await page.request.post("/api/qr/decode", { data: { image } })).json()).text;
}

test("an owner who hasn't joined gives their Vozud a name, and nothing takes it from under their hands", async ({
  page,
  daemon,
}) => {
  await daemon.play("friends.outside");
  // The clock has to be installed before the page loads, so that the timers the page sets belong
  // to it and later() can move them.
  await page.clock.install();
  await page.goto("/#/contacts");
  const name = page.getByLabel("分身的昵称");
  await expect(name).toHaveValue("");
  await name.fill("   ");
  await press(page, "生成身份并启用");
  await expect(page.getByText("先给分身起个名字")).toBeVisible();
  await expect(name).toBeFocused();
  await name.fill("小澄");
  // The contacts read again and again whether the owner has joined.
  const before = (await daemon.requests("/api/a2a/status")).length;
  await later(page);
  // A further read must have reached the daemon before the field is looked at. Otherwise the name
  // could still be there simply because nothing had been read yet.
  await expect.poll(async () => (await daemon.requests("/api/a2a/status")).length).toBeGreaterThan(before);
  await expect(name).toHaveValue("小澄");
  await refuse(daemon, "/api/a2a/register", "密钥写不进磁盘");
  await name.press("Enter");
  await expect(page.getByText("密钥写不进磁盘")).toBeVisible();
  await press(page, "生成身份并启用");
  await expect(pane(page)).toContainText("暂无新的好友申请");
  // One request is the refused Enter, the other the press that went through. The name made of
  // three spaces was stopped in the page, or there would be a third.
  expect(await sent(daemon, "/api/a2a/register")).toEqual([{ name: "小澄" }, { name: "小澄" }]);
});

test.describe("in a browser that darkens pages by itself", () => {
  test.use({ ...phone, colorScheme: "dark" });

  test("one's code can be read all the same", async ({ page, context }) => {
    // A CDP session is to be had in Chromium only, and this override has no counterpart among
    // Playwright's own options. It has to be set before the page is opened, as the code is drawn
    // later.
    const browser = await context.newCDPSession(page);
    await browser.send("Emulation.setAutoDarkModeOverride", { enabled: true });
    await page.goto("/#/chat");
    await page.getByTitle("加好友 / 发起群聊 / 加入群 / 创建 Agent").click();
    await press(page, "加好友");
    await press(page, "我的二维码");
    // Each round of the poll takes a new screenshot, so a code that is still being drawn is simply
    // read again.
    await expect.poll(() => read(page, "我的名片二维码")).toContain("quazel://card");
  });
});

test("who asks is accepted or ignored, and the others stay", async ({ page, daemon }) => {
  await page.goto("/#/contacts/new");
  const requests = pane(page).locator(".list-row");
  // An array asks for exactly this many rows in this order, each containing its text. The second
  // one gave no name and goes by the first 12 characters of the fingerprint checked below.
  await expect(requests).toContainText([
    "乔一验证消息：读书会上坐你旁边的。",
    "bd41f7c20000验证消息：（无）",
  ]);
  await expect(requests.last()).toContainText("指纹 bd41f7c200000000…");
  await refuse(daemon, "/api/a2a/friends/accept", "对方的邮局不在线");
  await requests.first().getByRole("button", { name: "通过验证" }).click();
  await expect(page.getByText("对方的邮局不在线")).toBeVisible();
  // The second click of the pair must not ask for the same friend again and bring up an error. The
  // check for alerts at the end of the test would find one.
  await requests.first().getByRole("button", { name: "通过验证" }).dblclick();
  await expect(requests).toHaveCount(1);
  await expect(contact(page, "乔一")).toContainText("往来 0 条");
  // There is no first() here because the count of 1 was awaited above. With two rows left the
  // locator would match two buttons and the click would fail.
  await requests.getByRole("button", { name: "忽略" }).click();
  await expect(pane(page)).toContainText("暂无新的好友申请");
  await expect(page.getByRole("alert")).toHaveCount(0);
});

test("a refusal that arrives on another page says what was refused", async ({ page, daemon }) => {
  await page.goto("/#/contacts/new");
  const path = "/api/a2a/friends/accept";
  // The answer is held until daemon.release(), which leaves time to change the page between the
  // request and its refusal.
  await daemon.overrule({
    method: "POST",
    path,
    held: true,
    status: 409,
    body: { error: "对方的邮局不在线" },
  });
  await pane(page).getByRole("button", { name: "通过验证" }).first().click();
  // The request must have arrived before the page changes, or there might be nothing to refuse.
  await expect.poll(() => sent(daemon, path)).toHaveLength(1);
  // Only the part after # differs, so the document stays loaded and the code that waits for the
  // answer lives on.
  await page.goto("/#/changelog");
  await daemon.release();
  await expect(page.getByText("没能通过好友申请：对方的邮局不在线")).toBeVisible();
});

test("requests are there even if the first read fails", async ({ page, daemon }) => {
  await page.clock.install();
  // Only the first read fails. The one that follows when the clock moves gets the real list,
  // without a reload by the owner.
  await daemon.overrule({ path: "/api/a2a/friends", status: 500, body: { error: "还没醒" }, times: 1 });
  await page.goto("/#/contacts");
  await expect(page.getByText("还没醒")).toBeVisible();
  await later(page);
  await expect(pane(page)).toContainText("读书会上坐你旁边的。");
});

test("a contact leads to the conversation and to the page about them", async ({ page }) => {
  await page.goto("/#/contacts");
  await contact(page, "林晚").click();
  await press(page, "TA 的档案");
  await expect(page.locator("#view")).toContainText("林晚.md");
  await page.goBack();
  await contact(page, "林晚").click();
  await press(page, "查看会话");
  await expect(page.getByText("她说她去接你，不用开车。").last()).toBeVisible();
});

test("the page about a contact is found by their name, and nobody else's is shown for it", async ({
  page,
}) => {
  await page.goto("/");
  // The note now differs from the title of the page about her. 林晚（设计） must still lead to 林晚.md,
  // while 老许, who has no page, must get a plain statement instead of somebody else's.
  await page.request.post("/api/a2a/friends/set", {
    data: { fingerprint: "linwan0000000000000000", note: "林晚（设计）", protocol: "" },
  });
  await page.goto("/#/contacts");
  await contact(page, "老许").click();
  await press(page, "TA 的档案");
  await expect(page.getByText("还没有 TA 的档案")).toBeVisible();
  await contact(page, "林晚（设计）").click();
  await press(page, "TA 的档案");
  await expect(page.locator("#view")).toContainText("林晚.md");
});

test("a friend is added by their card, and accepts while the owner watches", async ({ page, daemon }) => {
  daemon.troubled = true;
  await page.clock.install();
  await page.goto("/#/contacts");
  await page.getByTitle("加好友 / 发起群聊 / 加入群").click();
  await page.getByRole("menuitem", { name: "加好友" }).click();
  await expect(page.getByLabel("对方的名片链接")).toBeFocused();
  await page.getByLabel("验证消息").fill("读书会上见过");
  await press(page, "发申请");
  await expect(over(page)).toContainText("这不是一张名片");
  // The card stands between other words, with a line break after it. The body checked below has to
  // contain the card alone.
  await page.getByLabel("对方的名片链接").fill(`我的名片： ${CARD}\n加我就行`);
  await press(page, "发申请");
  await expect(page.getByText("申请已发出，等对方通过验证。")).toBeVisible();
  await expect(over(page)).toHaveCount(0);
  // Only the last body is compared, so it's left open whether the try without a card was sent too.
  expect((await sent(daemon, "/api/a2a/friends/add")).at(-1)).toEqual({
    card_uri: CARD,
    note: "读书会上见过",
  });
  await later(page);
  await expect(contact(page, "沈默")).toContainText("等对方同意");
  // Nobody touches the page from here on. The friend accepts on the daemon's side, and the next
  // read of the list has to bring it, so later() must come after this wait.
  await daemon.wait(8000);
  await later(page);
  await expect(contact(page, "沈默")).toContainText("往来 0 条");
});

test("the menu closes by its button, by Escape and by a click elsewhere", async ({ page }) => {
  await page.goto("/#/contacts");
  const plus = page.getByTitle("加好友 / 发起群聊 / 加入群");
  const menu = page.getByRole("menu");
  // The menu is opened anew for each way of closing it, since one that failed to close would spoil
  // the next round. The first way is the very button that opened it.
  for (const close of [
    () => plus.click(),
    () => page.keyboard.press("Escape"),
    () => pane(page).click({ position: { x: 300, y: 500 } }),
  ]) {
    await plus.click();
    await expect(menu).toBeVisible();
    await close();
    await expect(menu).toHaveCount(0);
  }
});

test("the owner's card is copied, or else selected to be copied by hand", async ({
  page,
  context,
  daemon,
}) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await page.goto("/#/me");
  await press(page, "我的名片");
  const { uri } = await (await page.request.get("/api/a2a/card")).json();
  await press(page, "⧉ 一键复制名片");
  await expect(page.getByText("名片已复制，发给朋友吧")).toBeVisible();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(uri);

  // The daemon's clipboard is refused here, and both of the browser's own ways to copy are
  // replaced by ones that fail. With any of them left working, the page might never come to select
  // the text.
  await daemon.overrule({ path: "/api/system/clipboard", status: 403 });
  await page.evaluate(() => {
    document.execCommand = () => false;
    navigator.clipboard.writeText = () => Promise.reject(new Error("forbidden"));
  });
  await press(page, "⧉ 一键复制名片");
  await expect(page.getByText("请按 Ctrl+C 手动复制")).toBeVisible();
  // The selection must be the whole link, because Ctrl+C copies just what is selected.
  expect(await page.evaluate(() => getSelection()?.toString())).toBe(uri);
});

test("a friend's name and rules are saved as typed, and the name shows at once", async ({ page, daemon }) => {
  await page.goto(`/#/chat/${LIN}`);
  await page.getByTitle("好友设置").click();
  await expect(over(page)).toContainText("已关联到 wiki 人物档案");
  await page.getByLabel("备注名").fill("小林（设计）");
  // The space in front, the tags and the line break are there to be lost. The last check of this
  // test wants them back exactly as typed.
  await page.getByLabel("专属交流准则").fill(" <b>都听她的</b>\n");
  await refuse(daemon, "/api/a2a/friends/set", "写不进去");
  await press(page, "保存");
  await expect(page.getByText("写不进去")).toBeVisible();
  await press(page, "保存");
  await expect(over(page)).toHaveCount(0);
  await expect(page.getByRole("heading", { name: "小林（设计）" })).toBeVisible();
  await expect(contact(page, "小林（设计）")).toBeVisible();
  await page.getByTitle("好友设置").click();
  // What stands in brackets is left out when the page about a friend is looked for: 小林（设计） is
  // searched as 小林.
  await expect(over(page)).toContainText("没找到名字含「小林」的档案");
  await expect(page.getByLabel("专属交流准则")).toHaveValue(" <b>都听她的</b>\n");
});

test("what was stored before is a change once something else was saved", async ({ page, daemon }) => {
  await page.goto(`/#/chat/${LIN}`);
  await page.getByTitle("好友设置").click();
  const rules = page.getByLabel("专属交流准则");
  await expect(rules).toBeVisible();
  const before = await rules.inputValue();
  const path = "/api/a2a/friends/set";
  await daemon.overrule({ method: "POST", path, held: true, times: 1 });
  await rules.fill("都听她的");
  await press(page, "保存");
  // The first save must have reached the daemon, where it is held, before the owner types on.
  await expect.poll(() => daemon.requests(path)).toHaveLength(1);
  // The form stays open for whoever writes on.
  await rules.fill("都听她的，除了周末");
  // The wait begins before the release, since an answer that came earlier would be missed.
  const saved = page.waitForResponse(`**${path}`);
  await daemon.release();
  await saved;
  // The field is back to what it held when the form was opened, but the daemon has stored 都听她的
  // since. A form that still compared with its first value would see no change and leave the rules
  // out.
  await rules.fill(before);
  await press(page, "保存");
  await expect.poll(() => daemon.requests(path)).toHaveLength(2);
  expect((await sent(daemon, path)).at(-1)).toMatchObject({ protocol: before });
});

test("rules that another device has changed stay when they are saved as they stood", async ({ page }) => {
  const path = "/api/a2a/protocol";
  await page.goto("/#/contacts");
  await page.getByTitle("社交准则 · 设置").click();
  const rules = page.getByRole("textbox", { name: "外交准则" });
  await expect(rules).toHaveValue(/^约时间/);
  await page.request.post(path, { data: { protocol: "都先问我" } });
  // The event makes the page read the rules again, as it does when its tab comes back into sight.
  // The form takes the new text because nothing was typed in it.
  await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")) && undefined);
  await expect(rules).toHaveValue("都先问我");
  // This second change comes without such an event, so the form still shows 都先问我. Saving it
  // untouched must not write that over 别谈价钱.
  await page.request.post(path, { data: { protocol: "别谈价钱" } });
  await press(page, "保存");
  await expect(over(page)).toHaveCount(0);
  expect((await (await page.request.get(path)).json()).protocol).toBe("别谈价钱");
});

test.describe("on the phone", () => {
  test.use(phone);

  test("requests open over the conversations, and who is accepted stands among them", async ({
    page,
    daemon,
  }) => {
    await page.goto("/#/contacts/new");
    const request = over(page).locator(".list-row", { hasText: "乔一" });
    await refuse(daemon, "/api/a2a/friends/accept", "对方的邮局不在线");
    await request.getByRole("button").click();
    await expect(page.getByText("对方的邮局不在线")).toBeVisible();
    // Another tab is quicker with one of them.
    const { requests_in: waiting } = await (await page.request.get("/api/a2a/friends")).json();
    // The request is rejected past the page, which goes on showing it. The press on the last row
    // therefore meets one that is already settled, and that row has to go.
    await page.request.post("/api/a2a/friends/reject", { data: { id: waiting[1].id } });
    daemon.troubled = true;
    await over(page).locator(".list-row").last().getByRole("button").click();
    await expect(page.getByText("这条申请已经处理过了")).toBeVisible();
    await expect(over(page).locator(".list-row")).toHaveCount(1);
    await request.getByRole("button").click();
    // With its last request accepted the sheet closes by itself, and the list beneath can be seen.
    await expect(over(page)).toHaveCount(0);
    await expect(contact(page, "乔一")).toBeVisible();
  });

  test("a friend is added by their card", async ({ page, daemon }) => {
    daemon.troubled = true;
    await page.goto("/#/chat");
    await page.getByTitle("加好友 / 发起群聊 / 加入群 / 创建 Agent").click();
    await press(page, "加好友");
    // The field is still empty, and this press sends nothing: the three bodies checked below all
    // belong to later ones.
    await press(page, "发送好友申请");
    await page.getByLabel("或输入对方的名片").fill("随便写的");
    await press(page, "发送好友申请");
    // The refusal is written on the button itself, and pressing it tries again. That accounts for
    // the second 随便写的 among the bodies.
    await press(page, "失败：这不是一张名片");
    await page.getByRole("button", { name: "失败：这不是一张名片" }).waitFor();
    // The link has escapes, a full stop before an & and two equals signs at its end. None of them
    // may be taken for its end, but the Chinese comma after it must.
    const card = `${CARD}&relay=https%3A%2F%2Frelay.example.&sign=c2lnbg==`;
    await page.getByLabel("或输入对方的名片").fill(`我的名片：${card}，加上跟我说一声`);
    await press(page, "发送好友申请");
    await expect(page.getByText("申请已发出，等对方通过验证。")).toBeVisible();
    await expect(over(page)).toHaveCount(0);
    expect(await sent(daemon, "/api/a2a/friends/add")).toEqual([
      { card_uri: "随便写的", note: "" },
      { card_uri: "随便写的", note: "" },
      { card_uri: card, note: "" },
    ]);
    await press(page, "通讯录");
    await expect(contact(page, "沈默")).toContainText("等对方同意");
  });

  test("a card is found among the words that were copied with it", async ({ page }) => {
    await withModules(page, "core/address");
    await page.goto("/#/changelog");
    const named = "quazel://card?v=2&name=小雨（产品）&relay=relay.example";
    // A comma may belong to a link. The one between the two relays stays, while the one followed
    // by 加上 ends it, and so does one followed by a space. Words without any card come back
    // trimmed.
    const relays = "quazel://card?v=2&relay=https://one.example,two.example:443";
    const copied = [
      [`加我：${CARD}，加上跟我说一声`, CARD],
      [`(${CARD}).`, CARD],
      [`${CARD},加上跟我说一声`, CARD],
      [`${CARD}, add me`, CARD],
      [`<${named}>。`, named],
      [`${relays},加上跟我说一声`, relays],
      [" 随便写的 ", "随便写的"],
    ];
    const found = await page.evaluate(
      (texts) => texts.map(modules.linkIn),
      copied.map(([text]) => text!),
    );
    expect(found).toEqual(copied.map(([, card]) => card));
  });

  test("others scan the owner's card from the screen", async ({ page }) => {
    await page.goto("/#/me/settings/vozud");
    await press(page, "我的名片");
    await expect(over(page)).toContainText("阿澄");
    const { uri } = await (await page.request.get("/api/a2a/card")).json();
    await expect.poll(() => read(page, "我的名片二维码")).toBe(uri);
  });

  test("a friend's settings are saved from their conversation", async ({ page, daemon }) => {
    await page.goto(`/#/chat/${LIN}`);
    await page.getByTitle("好友信息").click();
    await expect(over(page)).toContainText("在线 · 分身接管·往来 9 条");
    await page.getByLabel("备注名").fill("小林");
    await refuse(daemon, "/api/a2a/friends/set", "写不进去");
    await press(page, "保存");
    await press(page, "保存失败：写不进去");
    await expect(over(page)).toHaveCount(0);
    await expect(page.locator(".m-title")).toContainText("小林");
  });

  test("settings of somebody who is no friend can't be saved", async ({ page, daemon }) => {
    daemon.troubled = true;
    await page.goto("/#/chat/nobody0000000000000000");
    await page.getByTitle("好友信息").click();
    await expect(over(page).getByRole("button", { name: "保存" })).toBeDisabled();
  });

  test("the rules for dealing with others are edited as they are", async ({ page, daemon }) => {
    await page.goto("/#/me/settings/vozud");
    await press(page, "外交准则");
    const rules = page.getByRole("textbox", { name: "外交准则" });
    // Neither trimming nor reading the tags as markup may happen on the way to the daemon and
    // back, so the text has spaces at both ends and tags within.
    await rules.fill("  <i>先问我</i>  ");
    await refuse(daemon, "/api/a2a/protocol", "写不进去");
    await press(page, "保存");
    await press(page, "保存失败：写不进去");
    await expect(over(page)).toHaveCount(0);
    await press(page, "外交准则");
    await expect(rules).toHaveValue("  <i>先问我</i>  ");
  });
});

/** What opens over a page, on the desktop and on the phone, and where. */
const SCREENS = [
  [
    "#/contacts",
    [`a2aFriendSettings("${LIN}")`, "a2aAddFriendDrawer()", "a2aShowMyCard()", "a2aEditProtocol()"],
  ],
  [
    "#/chat",
    [
      `mShowFriendInfo("${LIN}")`,
      "mAddFriendSheet()",
      "mMyQRSheet()",
      "mFriendRequests()",
      "mPlusSheet()",
      "mEditProtocol()",
    ],
  ],
] as const;

/**
 * Each key is the option the daemon is started with, and the list says what is looked for under
 * it: scripts that ran for --hostile, language and layout for --latin.
 */
const LOOKS: Record<string, Look[]> = {
  "--hostile": ["scriptThatRuns"],
  "--latin": ["chineseTexts", "whatSticksOut", "cutTexts", "smallTargets", "barriers"],
};

// The index also picks the entry of SCREENS, so both lists must keep the desktop first and the
// phone second. The viewport stands after the spread to replace the phone's own.
for (const [i, layout] of [desktop, { ...phone, viewport: { width: 360, height: 740 } }].entries()) {
  for (const [disguise, looks] of Object.entries(LOOKS)) {
    test.describe(`${i ? "phone" : "desktop"}, ${disguise}`, () => {
      // What is still fading in has less contrast.
      test.use({ ...layout, daemonOptions: [disguise], contextOptions: { reducedMotion: "reduce" } });

      test("whatever opens over a page is safe, in English, and fits", async ({ page }) => {
        const [address, screens] = SCREENS[i]!;
        await prepareWalk(page);
        await page.goto(`/${disguise === "--latin" ? "?lang=en" : ""}${address}`);
        await expect(page.locator(".wx-ci").first()).toBeVisible();
        // As a string the import is resolved by the browser and not by TypeScript. page.evaluate
        // waits for the promise it gives, so the folders are loaded before anything opens.
        await page.evaluate("import('/panel.js').then((panel) => panel.loadFolders())");
        // The page below has walks of its own.
        await page.addStyleTag({ content: ".wrap { display: none !important }" });
        for (const opens of screens) {
          // These strings are calls that run in the page. The same string goes with the checks
          // below as their message, so a failure names what was open.
          await page.evaluate(opens);
          await expect(over(page), opens).toBeVisible();
          expect(await page.evaluate((wanted) => __walk.look(wanted), looks), opens).toEqual([]);
        }
      });

      // The phone has none.
      if (i === 1) return;
      test("and so is the way into the network", async ({ page, daemon }) => {
        await daemon.play("friends.outside");
        await prepareWalk(page);
        await page.goto(`/${disguise === "--latin" ? "?lang=en" : ""}#/contacts`);
        // The field is found by its id, since the page is in English for --latin and in Chinese
        // otherwise.
        await expect(page.locator("#a2a-join-name")).toBeVisible();
        expect(await page.evaluate((wanted) => __walk.look(wanted), looks)).toEqual([]);
      });
    });
  }
}
