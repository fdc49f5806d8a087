// What others see of the owner: the skill card, the homepage and its visitors, the Vozud's name. Whatever the panel says is
// public is held against the page that visitors get.

import type { Page } from "@playwright/test";
import type { CapabilityProfile } from "../web/discover/capability-profile";
import type { Daemon } from "./daemon";
import { expect, phone, readIsOver, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Look, Walk } from "./walk-page";

/**
 * Types a global that exists in the browser's page. Only functions handed to evaluate may use it,
 * since the test's own process has no such value.
 */
declare const __walk: Walk;

/** The homepage as somebody gets it who isn't signed in. */
const visit = async (daemon: Daemon): Promise<string> => (await fetch(`${daemon.url}/u`)).text();

const dialog = (page: Page) => page.getByRole("dialog");
const press = (page: Page, name: string) => dialog(page).getByRole("button", { name, exact: true }).click();
/**
 * Finds a row by any part of its text, so a description serves as well as a title. The test with
 * two equal titles depends on that.
 */
const item = (page: Page, name: string) => dialog(page).locator(".list-row", { hasText: name });
/**
 * The button's name tells the present state. Finding this one means the item is public, finding
 * the one below means it is hidden, so both serve as checks and not just for pressing.
 */
const hide = (page: Page, name: string) => item(page, name).getByRole("button", { name: "公开，点一下隐藏" });
const reveal = (page: Page, name: string) =>
  item(page, name).getByRole("button", { name: "已隐藏，点一下公开" });

async function openCard(page: Page): Promise<void> {
  await page.goto("/#/me");
  // The dash stands there until the card's state has been read. Waiting for another text keeps the
  // dialog from being opened before that.
  await expect(page.locator("#me-profile-sub")).not.toHaveText("—");
  await page.getByRole("button", { name: "能力名片", exact: true }).click();
}

/**
 * Asked through the page's request context, which carries the owner's cookies. The visit above
 * goes out from the test's process without them.
 */
const readCard = async (page: Page): Promise<CapabilityProfile> =>
  (await (await page.request.get("/api/a2a/profile")).json()).profile;

test("what is hidden nobody else sees, and quick presses end in the last one", async ({ page, daemon }) => {
  await openCard(page);
  // The item has to be public at first, or its absence at the end would prove nothing.
  expect(await visit(daemon)).toContain("约时间");
  // The delay makes the presses overlap with saves under way. The first item goes hidden, public,
  // hidden and must end hidden, with the second one's change kept too.
  await daemon.overrule({ path: "/api/a2a/profile", method: "POST", delay: 150 });
  await hide(page, "约时间").click();
  await reveal(page, "约时间").click();
  await hide(page, "约时间").click();
  await hide(page, "理行程").click();
  // The button can be pressed again once the saves are through. After that the visitor's page can
  // be read directly, without polling.
  await expect(dialog(page).getByRole("button", { name: "⊗ 下架" })).toBeEnabled();
  for (const name of ["约时间", "理行程"]) {
    await expect(item(page, name)).toContainText("已隐藏");
    expect(await visit(daemon)).not.toContain(name);
  }
});

test("an item that couldn't be hidden shows as public", async ({ page, daemon }) => {
  await openCard(page);
  await daemon.overrule({
    path: "/api/a2a/profile",
    method: "POST",
    status: 500,
    body: { error: "磁盘满了" },
  });
  await hide(page, "约时间").click();
  await expect(page.getByText("保存失败: 磁盘满了")).toBeVisible();
  // The button to hide is back, so the panel says public, and the visitor's page below agrees.
  await expect(hide(page, "约时间")).toBeVisible();
  expect(await visit(daemon)).toContain("约时间");
});

test("hiding one item doesn't bring back what was hidden on another device", async ({ page, daemon }) => {
  await openCard(page);
  // The dialog must have drawn the old state before the other device changes it, since the test is
  // about a panel that holds an outdated card.
  await expect(hide(page, "理行程")).toBeVisible();
  const { profile } = await (await page.request.get("/api/a2a/profile")).json();
  profile.services[1].hidden = true;
  await page.request.post("/api/a2a/profile", { data: profile });
  // If the save sent the card as this panel last saw it, the second service would become public
  // again. The row also has to turn hidden here, so the panel takes over the other change.
  await hide(page, "约时间").click();
  await expect(reveal(page, "理行程")).toBeVisible();
  expect(await visit(daemon)).not.toContain("理行程");
});

test("the Vozud revises the card and writes it anew, and what was hidden stays so", async ({
  page,
  daemon,
}) => {
  await openCard(page);
  const wish = dialog(page).getByLabel("跟分身说怎么改");
  // Refused once. The second Enter reaches the daemon's own answer.
  await daemon.overrule({ path: "/api/a2a/profile/revise", status: 503, body: { error: "在忙" }, times: 1 });
  await wish.fill("把周报隐藏");
  await wish.press("Enter");
  await expect(page.getByText("改失败: 在忙")).toBeVisible();
  // The wish stays in its field after a failure, which is why the next Enter needs no typing.
  await expect(wish).toHaveValue("把周报隐藏");
  await wish.press("Enter");
  await expect(wish).toBeDisabled();
  await daemon.wait(3000);
  await expect(reveal(page, "周报")).toBeVisible();

  await press(page, "✨ 重新生成");
  await expect(dialog(page)).toContainText("分身在读 wiki");
  await daemon.wait(6000);
  // One item was hidden by the wish, the other before the test began. Writing the card anew must
  // keep both hidden.
  await expect(reveal(page, "周报")).toBeVisible();
  await expect(reveal(page, "妈妈的体检")).toBeVisible();
  expect(await visit(daemon)).not.toContain("妈妈的体检");
});

test("of two items with one name only the one is shown that was pressed", async ({ page, daemon }) => {
  // The card is replaced while the panel stands on another page, so opening it afterwards reads
  // the new one.
  await page.goto("/#/wiki");
  const card = await readCard(page);
  // The titles are equal and both items are hidden, so a choice kept by title alone would show
  // both.
  card.contexts = [
    { title: "客户", desc: "晚上才回信", hidden: true },
    { title: "客户", desc: "张总的报价底线", hidden: true },
  ];
  await page.request.post("/api/a2a/profile", { data: card });
  await openCard(page);
  await reveal(page, "晚上才回信").click();
  // Polled, because the press returns before its save has reached the daemon.
  await expect.poll(() => visit(daemon)).toContain("晚上才回信");
  await expect(reveal(page, "报价底线")).toBeVisible();
  expect(await visit(daemon)).not.toContain("报价底线");

  // Reworded, it is still the one that is hidden.
  card.contexts[0]!.hidden = card.contexts[1]!.hidden = false;
  // The draft calls both items public and rewords the second. The first is unchanged and was
  // shown, so the reworded one has to be recognised as the hidden one, although neither its title
  // nor its text singles it out by itself.
  card.contexts[1]!.desc = "报价最低到哪里";
  await daemon.overrule({ path: "/api/a2a/profile/draft", body: card });
  await press(page, "✨ 重新生成");
  await expect(reveal(page, "报价最低到哪里")).toBeVisible();
  await expect(hide(page, "晚上才回信")).toBeVisible();
  expect(await visit(daemon)).not.toContain("报价最低");
});

test("one press shows everything new, but nothing that its owner has hidden", async ({ page, daemon }) => {
  await openCard(page);
  const card = await readCard(page);
  const writeAnew = async (more: string) => {
    // The draft claims that everything is public. The descriptions grow on the same objects, so
    // the second call turns "，写细了" into "，写细了一点", the text counted further down.
    for (const item of [...card.services, ...card.skills, ...card.contexts])
      Object.assign(item, { desc: item.desc + more, hidden: false });
    await daemon.overrule({ path: "/api/a2a/profile/draft", body: card });
    await press(page, "✨ 重新生成");
  };
  // What nobody has looked at yet is still new when the card is written once more.
  await writeAnew("，写细了");
  await expect(dialog(page).getByRole("button", { name: "公开新写的 6 条" })).toBeVisible();
  // The first six weren't looked at before this second draft. They must still be offered as six,
  // and not pass for known.
  await writeAnew("一点");
  await press(page, "公开新写的 6 条");
  await expect(dialog(page).getByRole("button", { name: /^公开新写的/ })).toHaveCount(0);
  // Six matches mean that each offered item is out in its latest wording.
  expect((await visit(daemon)).match(/写细了一点/g)).toHaveLength(6);
  // The hidden items were reworded too, but they are neither counted in the six nor shown by the
  // press.
  expect(await visit(daemon)).not.toMatch(/摄像头|妈妈/);

  // Now the hidden item changes its title as well as its description, and must still be taken for
  // the one its owner has hidden.
  card.contexts[1]!.title = "陪家人去医院";
  await writeAnew("。");
  await press(page, "公开新写的 6 条");
  await expect(dialog(page).getByRole("button", { name: /^公开新写的/ })).toHaveCount(0);
  expect(await visit(daemon)).not.toMatch(/摄像头|医院/);
});

test("on the plaza nothing new is shown before its owner has read it", async ({ page, daemon }) => {
  await openCard(page);
  const card = (await (await page.request.get("/api/a2a/profile")).json()).profile;
  // Three things differ from the card on the plaza: a hidden item with a new title, a service with
  // a new description, and the summary. They make up the three that are held back below.
  card.contexts[1] = { title: "妈妈体检的安排", desc: card.contexts[1].desc, hidden: false };
  card.services[0].desc = "约时间，也说得出为什么没空";
  card.summary = "最近在忙妈妈的事。";
  await daemon.overrule({ path: "/api/a2a/profile/draft", body: card });
  await press(page, "✨ 重新生成");
  await expect(page.getByText("3 条先隐藏着，看过再公开")).toBeVisible();
  const reworded = item(page, "妈妈体检的安排");
  await expect(reworded).toContainText("先隐藏，等你看过");
  expect(await visit(daemon)).not.toMatch(/妈妈|为什么没空/);
  // Unchanged items stay public; holding back touches what is new.
  expect(await visit(daemon)).toContain("理行程");
  await reveal(page, "约时间").click();
  // Waits until the save is through before the visitor's page is read.
  await expect(dialog(page).getByRole("button", { name: "⊗ 下架" })).toBeEnabled();
  expect(await visit(daemon)).toContain("为什么没空");
  await reveal(page, "新的简介").click();
  // A held back summary has a row of its own, which goes away once it is public.
  await expect(item(page, "新的简介")).toHaveCount(0);
  expect(await visit(daemon)).toContain("最近在忙妈妈的事。");

  // Off the plaza, too, what was hidden may be there in other words.
  await press(page, "⊗ 下架");
  // The description is still the old one and the title is new. Though the card is off the plaza,
  // the item stays hidden, while the unchanged service stays marked as public.
  card.contexts[1].title = "妈妈去医院";
  await daemon.overrule({ path: "/api/a2a/profile/draft", body: card });
  await press(page, "✨ 重新生成");
  await expect(reveal(page, "妈妈去医院")).toBeVisible();
  await expect(hide(page, "理行程")).toBeVisible();
});

test("nothing is shown to others that its owner hasn't read", async ({ page, daemon }) => {
  await openCard(page);
  // Set up before the press, so that the read which follows it can't be missed.
  const read = readIsOver(page, "/api/a2a/profile");
  await press(page, "⊗ 下架");
  await read;
  // "已下架" stands there until they go on.
  const { profile } = await (await page.request.get("/api/a2a/profile")).json();
  // Writes past the panel, as another device would. The same snapshot is used both times, so the
  // second call also overwrites what was chosen in the panel in between.
  const changeElsewhere = (change: { desc: string; hidden: boolean }) => {
    Object.assign(profile.contexts[1], change);
    return page.request.post("/api/a2a/profile", { data: profile });
  };
  // The item is now public with words that this panel hasn't shown. Publishing must be refused
  // once and the new words drawn; after that the owner can decide, and here hides the item before
  // publishing.
  await changeElsewhere({ desc: "查哪些项目", hidden: false });
  await press(page, "↑ 上架广场");
  await expect(page.getByText("上架失败: 这里刚有变化，看过再决定")).toBeVisible();
  await expect(item(page, "妈妈的体检")).toContainText("查哪些项目");
  expect(await visit(daemon)).not.toContain("妈妈的体检");
  await hide(page, "妈妈的体检").click();
  await press(page, "↑ 上架广场");
  await expect(dialog(page).getByText("已上架广场")).toBeVisible();

  // The same rule for a single item: the first press brings the changed text into view and shows
  // nothing to others, the second makes it public.
  await changeElsewhere({ desc: "查出了什么", hidden: true });
  await reveal(page, "妈妈的体检").click();
  await expect(page.getByText("这条刚改过，看过再公开")).toBeVisible();
  await expect(item(page, "妈妈的体检")).toContainText("查出了什么");
  expect(await visit(daemon)).not.toContain("妈妈的体检");
  await reveal(page, "妈妈的体检").click();
  await expect.poll(() => visit(daemon)).toContain("查出了什么");

  await dialog(page).getByLabel("跟分身说怎么改").fill("理行程写具体点");
  await page.keyboard.press("Enter");
  await daemon.wait(3000);
  await expect(page.getByText("1 条先隐藏着，看过再公开")).toBeVisible();
  await expect(item(page, "理行程")).toContainText("做完给你一份说明");
  // The whole service is missing for visitors, not just its new description.
  expect(await visit(daemon)).not.toContain("理行程");
});

test("what was hidden stays so when the answer to a wish doesn't say it", async ({ page, daemon }) => {
  await openCard(page);
  const card = await readCard(page);
  // Takes the hidden mark out of each context. An item without it must not be read as public when
  // the owner had hidden it.
  const shown = card.contexts.map(({ hidden, ...context }) => context);
  await daemon.overrule({ path: "/api/a2a/profile/revise", body: { ...card, contexts: shown } });
  await dialog(page).getByLabel("跟分身说怎么改").fill("写短一点");
  await page.keyboard.press("Enter");
  await expect(item(page, "妈妈的体检")).toContainText("先隐藏，等你看过");
  expect(await visit(daemon)).not.toContain("妈妈的体检");
});

test("what is new stays hidden also on a card that another device has published", async ({
  page,
  daemon,
}) => {
  await openCard(page);
  await press(page, "⊗ 下架");
  await expect(dialog(page).getByText("未上架")).toBeVisible();
  // The panel still shows the card as off the plaza. Whether new words are held back has to follow
  // the daemon's state and not this outdated one.
  await page.request.post("/api/a2a/profile/publish");
  await dialog(page).getByLabel("跟分身说怎么改").fill("理行程写具体点");
  await page.keyboard.press("Enter");
  // The wish must have reached the daemon before its wait begins, or the wait could be over before
  // the work has started.
  await expect.poll(() => daemon.requests("/api/a2a/profile/revise")).toHaveLength(1);
  await daemon.wait(3000);
  await expect(item(page, "理行程")).toContainText("先隐藏，等你看过");
  expect(await visit(daemon)).not.toContain("做完给你一份说明");
});

test("whether others see the card is true also when another device has changed it", async ({ page }) => {
  await openCard(page);
  await press(page, "⊗ 下架");
  await expect(dialog(page).getByText("未上架")).toBeVisible();
  await page.request.post("/api/a2a/profile/publish");
  // Stands for coming back to the page, on which the panel reads the state again. The last part
  // keeps the event's result from being handed back.
  await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")) && undefined);
  await expect(dialog(page).getByText("已上架广场")).toBeVisible();
  await press(page, "关闭");
  await page.request.post("/api/a2a/profile/unpublish");
  // Changed while the dialog was closed, so opening it has to read the state once more.
  await page.getByRole("button", { name: "能力名片", exact: true }).click();
  await expect(dialog(page).getByText("未上架")).toBeVisible();
});

test("what is new and couldn't be hidden is said to be public", async ({ page, daemon }) => {
  await openCard(page);
  await expect(hide(page, "理行程")).toBeVisible();
  const path = "/api/a2a/profile";
  // Just the saving of the card is refused. The wish has a path of its own and is carried out, so
  // the new words are public by the time hiding them fails.
  await daemon.overrule({ path, method: "POST", status: 500, body: { error: "磁盘满了" } });
  await dialog(page).getByLabel("跟分身说怎么改").fill("理行程写具体点");
  await page.keyboard.press("Enter");
  await daemon.wait(3000);
  await expect(page.getByText("新写的已经公开，没能先隐藏: 磁盘满了")).toBeVisible();
  await expect(item(page, "理行程")).toContainText("做完给你一份说明");
  await expect(hide(page, "理行程")).toBeVisible();
  // The message and the button both say public, and this holds them to what visitors get.
  expect(await visit(daemon)).toContain("做完给你一份说明");
});

test("a card that came after its page was drawn isn't written anew", async ({ page, daemon }) => {
  await page.goto("/#/me");
  // Read before the daemon is switched to its blank state, to have a card to put back later.
  const card = await readCard(page);
  await daemon.play("blank");
  await page.reload();
  // The page was drawn without a card, and the card arrives after that. Opening must look again
  // instead of trusting the row, or a draft would be asked for over an existing card.
  await expect(page.locator("#me-profile-sub")).toHaveText("还没生成");
  await page.request.post("/api/a2a/profile", { data: card });
  await page.getByRole("button", { name: "能力名片", exact: true }).click();
  await expect(hide(page, "约时间")).toBeVisible();
  expect(await daemon.requests("/api/a2a/profile/draft")).toEqual([]);
});

test("the first card is written at once, then put on the plaza and taken off", async ({ page, daemon }) => {
  await daemon.play("blank");
  // Nothing here asks for a draft: with no card stored, opening the dialog starts the writing by
  // itself.
  await openCard(page);
  await daemon.wait(6000);
  await press(page, "↑ 上架广场");
  await expect(dialog(page).getByText("已上架广场")).toBeVisible();
  expect(await visit(daemon)).toContain("约时间");
  await press(page, "⊗ 下架");
  await expect(dialog(page).getByText("未上架")).toBeVisible();
  await press(page, "关闭");
  // The row on the page behind must follow the dialog, without a reload.
  await expect(page.locator("#me-profile-sub")).toHaveText("未上架");
  expect(await visit(daemon)).not.toContain("约时间");
});

test.describe("on the phone", () => {
  test.use(phone);

  test("the card shows what others see, and whether they see it", async ({ page }) => {
    await page.goto("/#/me/settings/vozud");
    await page.getByRole("link", { name: "能力名片" }).click();
    const screen = page.locator("#m-screen");
    await expect(screen).toContainText("🌱 蒸馏度 44%● 接单中已上架广场");
    // The private item is counted here but not named, as the last check on this screen shows.
    await expect(screen).toContainText("🛠 Skills · 1 私有 / 3");
    await expect(screen).toContainText("约时间");
    await expect(screen).not.toContainText("妈妈的体检");
  });
});

/** Forms over the owner's page: what opens them, their field, and what is said when a save fails behind the owner's back. */
const FORMS = [
  ["strangerChatSettings", /^接待规则/, "/api/userhome/chat/settings", "陌生人接待没存上：磁盘满了"],
  ["renameVozud", /^分身名字/, "/api/a2a/profile/name", "改名失败：磁盘满了"],
] as const;

// Runs the tests below in both layouts. A step that finds its elements in one place alone would
// fail in the other.
for (const [name, layout] of Object.entries({ desktop: {}, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("the Vozud gets another name", async ({ page, daemon }) => {
      await page.goto("/#/me");
      await page.getByRole("button", { name: "阿澄", exact: true }).click();
      await press(page, "分身名字");
      const field = page.getByLabel("分身名字（1–32 字符）");
      await expect(field).toBeFocused();
      // Typed without a click, so the field must have the focus. Blanks count as an empty name and
      // are refused before anything is sent, which the single request at the end confirms.
      await page.keyboard.type("  ");
      await page.keyboard.press("Enter");
      await expect(page.getByText("名字不能为空")).toBeVisible();
      await field.fill("小澄");
      await page.keyboard.press("Enter");
      await expect(page.getByText("分身已改名为「小澄」，指纹不变")).toBeVisible();
      await expect(page.getByRole("button", { name: "小澄", exact: true })).toBeVisible();
      expect(await daemon.requests("/api/a2a/profile/name")).toHaveLength(1);
    });

    for (const [opens, label, path, says] of FORMS)
      test(`what ${opens} couldn't save is told later, and kept`, async ({ page, daemon }) => {
        await page.goto("/#/me");
        await expect(page.getByRole("button", { name: "阿澄", exact: true })).toBeVisible();
        // Opens the form through the page's global function, the same way in both layouts.
        await page.evaluate(`${opens}()`);
        await page.getByLabel(label).fill("只聊书");
        // The failing answer is held back until release, which leaves time to go away while the
        // save is under way. It is limited to POST, so reading the settings still works.
        await daemon.overrule({ path, method: "POST", held: true, status: 500, body: { error: "磁盘满了" } });
        await page.getByRole("button", { name: /保存$/ }).click();
        const sent = async () => (await daemon.requests(path)).filter(({ method }) => method === "POST");
        // The save must have arrived before the form is left, or going back might come before it
        // was sent.
        await expect.poll(sent).toHaveLength(1);
        await page.goBack();
        await expect(page.getByLabel(label)).toHaveCount(0);
        await daemon.release();
        await expect(page.getByText(says)).toBeVisible();
        // Opened again, the form has to bring back the unsaved text and say that it isn't stored.
        await page.evaluate(`${opens}()`);
        await expect(page.getByLabel(label)).toHaveValue("只聊书");
        await expect(page.getByText("还没保存")).toBeVisible();
      });

    test("the homepage closes and opens for others", async ({ page, daemon }) => {
      await page.goto("/#/me");
      await page.getByRole("button", { name: "主页", exact: true }).click();
      await expect(page.getByLabel("公开链接（发给别人就能看）")).toHaveValue(
        "https://acheng.relay.example/u",
      );
      // The choice opens in a dialog in one layout and in the drawer in the other; this takes
      // whichever is there.
      const only = dialog(page).or(page.locator("#drawer")).getByRole("button", { name: "只有我自己" });
      await only.click();
      await expect(only).toHaveAttribute("aria-pressed", "true");
      expect(await visit(daemon)).toContain("主页还没公开");
      await expect(page.getByText("没有可以给别人的链接")).toBeVisible();
      // Once the page is closed to others, its link must not be offered for copying.
      await expect(page.getByLabel("公开链接（发给别人就能看）")).toHaveCount(0);

      await daemon.overrule({ path: "/api/moments/settings", status: 500, body: { error: "写不进去" } });
      await page.getByRole("button", { name: "任何人（公开）" }).click();
      await expect(page.getByText("改不动：写不进去")).toBeVisible();
      // After the refused change the earlier choice is still the pressed one.
      await expect(only).toHaveAttribute("aria-pressed", "true");
    });

    test("what was saved isn't called a failure when its answer gets lost", async ({ page, daemon }) => {
      // Once per path, the save is carried out and then its answer is cut off. To the panel this
      // looks like a broken connection, so it has to find out what is stored before it says
      // anything.
      const lose = (path: string) =>
        daemon.overrule({ path, method: "POST", after: true, cut: true, times: 1 });
      await page.goto("/#/me");
      await expect(page.getByRole("button", { name: "阿澄", exact: true })).toBeVisible();
      for (const [opens, label, path, says] of [
        ["renameVozud", /^分身名字/, "/api/a2a/profile/name", "分身已改名为「只聊书」，指纹不变"],
        ["strangerChatSettings", /^接待规则/, "/api/userhome/chat/settings", "陌生人接待设置已保存"],
      ] as const) {
        await lose(path);
        await page.evaluate(`${opens}()`);
        await page.getByLabel(label).fill("只聊书");
        await page.getByRole("button", { name: /保存$/ }).click();
        await expect(page.getByText(says)).toBeVisible();
        // The form closes as after an ordinary save and doesn't keep the text as unsaved.
        await expect(page.getByLabel(label)).toHaveCount(0);
      }
      await lose("/api/moments/settings");
      await page.evaluate("myHomepage()");
      await page.getByRole("button", { name: "只有我自己" }).click();
      await expect(page.getByText("主页已对外关闭", { exact: true })).toBeVisible();
    });

    test("visitors get as many sentences as the owner says", async ({ page, daemon }) => {
      await page.goto("/#/me/settings/vozud");
      await page.getByRole("button", { name: "陌生人接待" }).click();
      const turns = page.getByLabel(/^每个陌生会话的访客句数上限/);
      await expect(turns).toHaveValue("10");
      // An emptied field doesn't send zero or nothing: the request below carries 10, the number
      // that stood there before.
      await turns.fill("");
      await page.getByLabel(/^接待规则/).fill("只聊书。");
      await page.getByRole("button", { name: /保存$/ }).click();
      await expect(turns).toHaveCount(0);
      const sent = (await daemon.requests("/api/userhome/chat/settings")).at(-1);
      expect(sent?.body).toEqual({ max_turns: 10, rule: "只聊书。" });
    });

    test("a save leaves alone what was written on another device meanwhile", async ({ page, daemon }) => {
      const path = "/api/userhome/chat/settings";
      await page.goto("/#/me/settings/vozud");
      await page.getByRole("button", { name: "陌生人接待" }).click();
      const turns = page.getByLabel(/^每个陌生会话的访客句数上限/);
      await turns.fill("20");
      // Written after the form was opened, so the form still holds the old rule.
      await page.request.post(path, { data: { max_turns: 10, rule: "只聊书。" } });
      await page.getByRole("button", { name: /保存$/ }).click();
      await expect(turns).toHaveCount(0);
      // The number comes from this form and the rule from the other device: just the field that
      // was changed here replaces what is stored.
      expect((await daemon.requests(path)).at(-1)?.body).toEqual({ max_turns: 20, rule: "只聊书。" });
    });
  });
}

test("a wish for the card is kept until it came true, wherever the owner is", async ({ page, daemon }) => {
  await openCard(page);
  const wish = dialog(page).getByLabel("跟分身说怎么改");
  await daemon.overrule({
    path: "/api/a2a/profile/revise",
    held: true,
    status: 503,
    body: { error: "在忙" },
  });
  await wish.fill("把周报隐藏");
  await wish.press("Enter");
  await expect(dialog(page).getByText("分身在改…（约 10s）")).toBeVisible();
  // The card is read before it leaves, and until then the panel would ask about it.
  await expect.poll(() => daemon.requests("/api/a2a/profile/revise")).toHaveLength(1);
  await page.keyboard.press("Escape");
  await expect(dialog(page)).toHaveCount(0);
  // The failure arrives with the dialog closed. It must be told on the page, and the wish must be
  // back in its field when the dialog opens again.
  await daemon.release();
  await expect(page.getByText("改失败: 在忙")).toBeVisible();
  await page.getByRole("button", { name: "能力名片", exact: true }).click();
  await expect(wish).toHaveValue("把周报隐藏");
});

test("a card that couldn't be read is read again in its dialog", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/a2a/profile", status: 500, body: { error: "磁盘忙" } });
  await page.goto("/#/me");
  await page.getByRole("button", { name: "能力名片", exact: true }).click();
  await expect(dialog(page)).toContainText("磁盘忙");
  // Lifts the refusal, so that the retry in the dialog can succeed without the page being loaded
  // again.
  await daemon.clear();
  await press(page, "重试");
  await expect(hide(page, "约时间")).toBeVisible();
});

test("by keyboard, one stays where one has chosen who sees the homepage", async ({ page }) => {
  await page.goto("/#/me");
  await page.getByRole("button", { name: "主页", exact: true }).click();
  const onlyMe = page.locator("#drawer").getByRole("button", { name: "只有我自己" });
  await onlyMe.press("Enter");
  await expect(onlyMe).toHaveAttribute("aria-pressed", "true");
  // Choosing changes the buttons. If they were replaced without care for the focus, a keyboard
  // user would have to start over.
  await expect(onlyMe).toBeFocused();
});

test("nobody claims to know who sees the homepage when that couldn't be read", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/moments", status: 500, body: { error: "读不到" } });
  await page.goto("/#/me");
  await page.getByRole("button", { name: "主页", exact: true }).click();
  await expect(page.getByText("现在谁能看没读到：读不到")).toBeVisible();
  // No choice may look pressed while the answer is unknown. After the retry exactly one is, since
  // the text check accepts a single match.
  await expect(page.locator("#drawer [aria-pressed=true]")).toHaveCount(0);
  await daemon.clear();
  await page.locator("#drawer").getByRole("button", { name: "重试" }).click();
  await expect(page.locator("#drawer [aria-pressed=true]")).toHaveText("任何人（公开）");
});

/** Everything that opens over the owner's page, by what opens it. */
const SCREENS = [
  ["meProfileOpen", "mMeProfileSheet"],
  ["renameVozud", "renameVozud"],
  ["myHomepage", "mMyHomepage"],
  ["strangerChatSettings", "mStrangerChatSettings"],
  ["profileOpenEditor", ""],
  ["bioOpen", "mBioOpen"],
] as const;

/**
 * The keys are options for the daemon, and each has its own list of what is looked for in the
 * page.
 */
const LOOKS: Record<string, Look[]> = {
  "--latin": ["chineseTexts", "barriers", "whatSticksOut", "cutTexts", "brokenLabels", "smallTargets"],
  "--hostile": ["scriptThatRuns"],
};

// The index chooses the layout, its name in the title, and the column of SCREENS: 0 for desktop, 1
// for phone.
for (const [i, layout] of [{}, phone].entries()) {
  for (const [disguise, looks] of Object.entries(LOOKS)) {
    test.describe(`${i === 0 ? "desktop" : "phone"}, ${disguise.slice(2)}`, () => {
      // Less motion, so that sizes and positions aren't measured in the middle of an animation.
      test.use({ ...layout, daemonOptions: [disguise], contextOptions: { reducedMotion: "reduce" } });

      test("what opens over the page fits, is translated, and shuts nobody out", async ({ page }) => {
        await prepareWalk(page);
        await page.goto(`/${disguise === "--latin" ? "?lang=en" : ""}#/me`);
        // Either the desktop row has its text or the phone's ring is there; one selector serves
        // both layouts.
        await expect(page.locator("#me-profile-sub:not(:text-is('—')), #m-me-ring")).toBeVisible();
        // The page below has walks of its own.
        await page.addStyleTag({ content: ".wrap { display: none !important }" });
        // An empty name means that this layout has no such screen, and it is dropped.
        for (const opens of SCREENS.map((names) => names[i]!).filter(Boolean)) {
          // With void the expression gives nothing back, so evaluate doesn't wait for a promise
          // the function may return.
          await page.evaluate(`void ${opens}()`);
          await expect(page.locator("#drawer, [role=dialog]").last(), opens).toBeVisible();
          // The looks must meet the loaded content and not a spinner, which would hide faults in
          // what comes after it.
          await expect(page.locator("#drawer .spin, [role=dialog] .spin"), opens).toHaveCount(0);
          expect(await page.evaluate((wanted) => __walk.look(wanted), looks), opens).toEqual([]);
          // Closes what either layout may have opened, so that the next round doesn't find the old
          // screen under the new one.
          await page.evaluate("closeDrawer(), mCloseSheet()");
          await page.keyboard.press("Escape");
        }
      });
    });
  }
}
