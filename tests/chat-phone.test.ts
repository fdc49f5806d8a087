// Conversations on the phone: the list of them, the owner's with their Vozud, and what a finger can do with a message.

import type { Locator, Page } from "@playwright/test";
import { insideAndroidApp } from "./host-shells";
import { asTimePasses, expect, follow, laterAnswer, phone, test } from "./panel";

// Holds for the whole file; a describe further down may replace parts of it, such as the viewport.
test.use(phone);

const OWN = "/#/chat/__vozud__";
const input = (page: Page) => page.locator("#m-vozud-input");
const send = (page: Page) => page.getByRole("button", { name: "发送", exact: true });
const messages = (page: Page) => page.locator("#mconv-body");
/**
 * The last match is taken because the same words may stand in several messages, for instance in
 * one that quotes another. The text is matched as a part, so a few characters of a long message
 * are enough.
 */
const bubble = (page: Page, text: string) =>
  messages(page).locator(".mb-bub, .ma-bubble").filter({ hasText: text }).last();
/**
 * Looks at everything in the row, the preview of the last message included, so it may match more
 * than one.
 */
const row = (page: Page, text: string) => page.locator(".wx-ci").filter({ hasText: text });

/** Holds a finger on something for as long as a long press takes. */
async function hold(page: Page, target: Locator): Promise<void> {
  // Only once it keeps its place.
  await target.tap({ trial: true });
  // The box is measured in the coordinates of the viewport, which are also those of the touch
  // event below. The trial tap above has scrolled the target into view and waited until it stands
  // still.
  const { x, y, width, height } = (await target.boundingBox())!;
  const devtools = await page.context().newCDPSession(page);
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
  await devtools.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
  // This is real time, independent of a clock installed in the page. The finger stays down because
  // the touch is sent in two halves; a tap would lift it at once.
  await page.waitForTimeout(900);
  // The end of a touch carries no points: the list names the fingers that are still down.
  await devtools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await devtools.detach();
}

/** Whatever slides or fades in has done so. */
const inPlace = (page: Page) =>
  page.evaluate(async () => {
    // An animation set off by the latest change may not exist before the next frame, and would be
    // missed below.
    await new Promise(requestAnimationFrame);
    const ending = document
      .getAnimations()
      .filter(({ effect }) => Number.isFinite(effect!.getComputedTiming().endTime));
    // Animations without an end were filtered out, since waiting for them wouldn't end either. One
    // that is cancelled rejects its promise, which is as good as finished here, hence allSettled.
    await Promise.allSettled(ending.map(({ finished }) => finished));
  });

/** The controls that a finger can't hit within 40 px of height, wherever it has to land to hit them. */
const smallTargets = (page: Page, part = "body") =>
  page.locator(part).evaluate((root) => {
    // Asks what really lies on top at that point, so padding that takes taps counts and a part
    // covered by something else doesn't. Outside the viewport there is no element, and
    // contains(null) is false.
    const hits = (control: Element, x: number, y: number) =>
      control.contains(document.elementFromPoint(x, y));
    // A control that is large enough adds nothing and one that is too small adds a sentence about
    // itself. A failing comparison with the empty list therefore names the culprits.
    return [...root.querySelectorAll("a[href], button, input, textarea")].flatMap((it) => {
      // A tap anywhere on a row of the list opens it.
      const control = it.matches(".wx-ci .cut") ? it.closest(".wx-ci")! : it;
      const { left, top, width, height } = control.getBoundingClientRect();
      const [x, y] = [left + width / 2, top + height / 2];
      // What is cut off at the top or bottom, or covered at its centre, can't be measured in this
      // position and is left out.
      const cutOff = top < 0 || top + height > innerHeight;
      if (cutOff || !hits(control, x, y)) return [];
      let reach = 1;
      // Walks pixel by pixel up and then down from the centre, which itself counts as 1. With 20
      // hits above and 19 below, the reach is 40 and just enough.
      for (const step of [-1, 1]) for (let at = y + step; hits(control, x, at); at += step) reach++;
      return reach >= 40 ? [] : [`${it.className} “${it.textContent?.trim()}” has ${reach} px`];
    });
  });

test("from the list to the Vozud, who hears everything and answers", async ({ page, daemon }) => {
  await daemon.play("chat.pace", { factor: 0 });
  await page.goto("/");
  await row(page, "我的分身").tap();
  await expect(page.locator(".m-title")).toHaveText("帮我看看今天的安排");
  await input(page).pressSequentially("写一段代码");
  // On the phone Enter breaks the line and doesn't send. Both lines therefore end up in one bubble
  // and, as the last check shows, in a single POST.
  await input(page).press("Enter");
  await input(page).pressSequentially("要短的");
  await send(page).tap();
  await expect(input(page)).toHaveValue("");
  // The line break may be an element and not a character. It counts in the rendered text, which
  // useInnerText compares, but not in textContent.
  await expect(bubble(page, "要短的")).toHaveText("写一段代码\n要短的", { useInnerText: true });
  await expect(messages(page).locator("pre").last()).toBeInViewport();
  const sent = await daemon.requests("/api/autonomy/chat");
  expect(sent.filter(({ method }) => method === "POST")).toHaveLength(1);
});

test("whoever watches the steps of long work sees the latest", async ({ page, daemon }) => {
  await daemon.play("chat.pace", { factor: 0 });
  await daemon.play("chat.hold", { at: "working" });
  // The index starts at 0, so the steps are numbered from 1 to 12, and the thirteenth below is
  // new.
  const steps = Array.from({ length: 12 }, (_, n) => `💬 第 ${n + 1} 本看完了`);
  await daemon.play("chat.next", { first: "好，我慢慢看。", steps, text: "都看完了。" });
  await page.goto(OWN);
  await input(page).fill("把相册都看一遍");
  await send(page).tap();
  await expect(messages(page)).toContainText("第 12 本看完了");
  await messages(page).getByRole("button", { name: "处理过程", exact: true }).tap();
  const path = "/api/autonomy/chat";
  // The daemon's real answer is taken and only one step added. To the page the next read looks
  // like the same work, one step further on.
  const body = await (await page.request.get(path)).json();
  body.processing_lines.push("💬 第 13 本看完了");
  await daemon.overrule({ method: "GET", path, body });
  // Being in the list isn't enough: it has to have scrolled along to the new step.
  await expect(messages(page).locator(".pp-rows").getByText("第 13 本看完了")).toBeInViewport();
});

test("whoever goes back finds in the list what they have just said, whatever that knows yet", async ({
  page,
  daemon,
}) => {
  // Goes by the exact name on the button. Words inside a row could also come from a preview, in
  // which one partner may be mentioned by another.
  const of = (name: string) =>
    page.locator(".wx-ci", { has: page.getByRole("button", { name, exact: true }) });
  await page.goto("/");
  // The list puts a different prefix before the owner's words for each kind of partner: 我方 for the
  // friend, 我 for 译者, and none in the group.
  for (const [partner, says] of [
    ["陈屿", "我方：我先出门了"],
    ["周末徒步", "我先出门了"],
    ["译者", "我：我先出门了"],
  ] as const) {
    await of(partner).tap();
    // The conversation has to be there before all reads are held, or there would be nothing to
    // write into.
    await expect(messages(page).locator(".mb-row").first()).toBeVisible();
    await daemon.overrule({ method: "GET", path: "/api/*", held: true });
    // Neither the message nor a read is answered while the owner goes back, so the preview can
    // come only from what the page itself remembers.
    await daemon.overrule({ method: "POST", path: "/api/a2a/*", held: true });
    await page.locator("[data-mc] textarea").fill("我先出门了");
    await send(page).tap();
    await page.locator(".m-back").tap();
    await expect(of(partner)).toContainText(says);
    // Lets the held requests go, so that the next partner's conversation can be read.
    await daemon.clear();
  }
});

test("the newest message stays in view when the phone is turned", async ({ page }) => {
  await page.goto("/#/chat/chenyu0000000000000000");
  await expect(page.locator(".mb-bub, .mb-row").last()).toBeInViewport();
  const below = () =>
    page
      .locator(".mconv-body")
      .evaluate((area) => Math.round(area.scrollHeight - area.scrollTop - area.clientHeight));
  // Lying down first and then upright again: the conversation gets lower and higher in turn, and
  // each change could leave the end out of sight.
  for (const size of [
    { width: 844, height: 390 },
    { width: 390, height: 844 },
  ]) {
    await page.setViewportSize(size);
    // Less than 2 px instead of exactly 0 leaves room for rounding.
    await expect.poll(below).toBeLessThan(2);
  }
});

test("the keyboard stays open for the next sentence", async ({ page }) => {
  await page.goto(OWN);
  await input(page).tap();
  // The field is tapped only once, before the loop. The second sentence goes through the keyboard
  // alone and arrives only if sending the first hasn't taken the focus away.
  for (const words of ["一", "二"]) {
    await page.keyboard.type(words);
    await send(page).tap();
    await expect(input(page)).toHaveValue("");
    await expect(input(page)).toBeFocused();
  }
});

test("a sentence that comes all at once, as dictated ones do, is seen whole", async ({ page }) => {
  await page.goto(OWN);
  await input(page).tap();
  // It fits into one line until 发送 stands beside it.
  await page.keyboard.insertText("上个月的水费和电费一共是多少钱？");
  await expect(send(page)).toBeVisible();
  // Text that is higher than the field is partly out of sight; the difference is how much of it.
  const hidden = await input(page).evaluate((field) => field.scrollHeight - field.clientHeight);
  expect(hidden).toBeLessThanOrEqual(0);
});

test("the composer shows what can be done with it", async ({ page }) => {
  await page.goto(OWN);
  const plus = page.locator(".mc-plus");
  const panel = page.locator(".mc-panel");
  await expect(input(page)).toBeVisible();
  await expect(send(page)).toBeHidden();
  await input(page).tap();
  await plus.tap();
  await expect(panel).toBeVisible();
  // On a phone the keyboard goes with the focus, and the panel needs that space.
  await expect(input(page), "the keyboard makes room").not.toBeFocused();
  await input(page).tap();
  await expect(panel).toBeHidden();

  await plus.tap();
  await page.getByRole("button", { name: "表情" }).tap();
  await page.getByRole("button", { name: "😀" }).tap();
  await page.getByRole("button", { name: "😂" }).tap();
  await expect(input(page)).toHaveValue("😀😂");
  await expect(send(page)).toBeVisible();
  await input(page).fill("");
  await expect(send(page)).toBeHidden();

  // The listener must be there before the tap that opens the chooser, or the event would pass
  // unnoticed. It is awaited only once 文件 has been tapped.
  const picker = page.waitForEvent("filechooser");
  await plus.tap();
  await page.getByRole("button", { name: "‹ 图片 / 文件" }).tap();
  await page.getByRole("button", { name: "文件", exact: true }).tap();
  await (await picker).setFiles({ name: "行程.txt", mimeType: "text/plain", buffer: Buffer.from("周六") });
  // The text was emptied above, so the attached file alone brings the button back.
  await expect(send(page)).toBeVisible();
  await send(page).tap();
  await expect(bubble(page, "行程.txt")).toBeVisible();
});

test.describe("on a small phone", () => {
  // Later keys win in a spread, so only the size of the phone is replaced.
  test.use({ ...phone, viewport: { width: 360, height: 640 } });

  // Runs before the page's own scripts, so that they already find this object and put their
  // listeners on it.
  test.beforeEach(({ page }) =>
    page.addInitScript(() => {
      // The test browser has no keyboard on the screen. An event target with the same fields can
      // be resized by hand, and Object.assign keeps its dispatchEvent working.
      const seen = Object.assign(new EventTarget(), { width: 360, height: 640, offsetTop: 0, scale: 1 });
      Object.defineProperty(window, "visualViewport", { value: seen });
    }),
  );
  /** It leaves so much to be seen. */
  const openKeyboard = (page: Page, height: number, offsetTop = 0) =>
    page.evaluate((change) => Object.assign(visualViewport!, change).dispatchEvent(new Event("resize")), {
      height,
      offsetTop,
    });

  test("the keyboard hides neither the composer nor the last message", async ({ page }) => {
    await page.goto(OWN);
    await input(page).tap();
    // In the second case the visible part is also shifted: 300 px from 120 on, so the composer has
    // to end at 420 and the top bar to begin at 120.
    for (const [height, offsetTop] of [
      [340, 0],
      [300, 120],
    ] as const) {
      await openKeyboard(page, height, offsetTop);
      // Gives the upper and lower edge of a part, rounded to whole pixels so that they can be
      // compared with the sizes above.
      const edges = async (part: Locator) => {
        const { y, height } = (await part.boundingBox())!;
        return [Math.round(y), Math.round(y + height)] as const;
      };
      await expect.poll(async () => (await edges(page.locator(".mc")))[1]).toBe(height + offsetTop);
      const [top] = await edges(page.locator(".mc"));
      // The message may end higher up, but not below the upper edge of the composer.
      await expect.poll(async () => (await edges(bubble(page, "补好了")))[1]).toBeLessThanOrEqual(top);
      expect((await edges(page.locator(".m-top")))[0]).toBe(offsetTop);
    }
  });

  // Friend and group explain themselves with different elements, each named in its row; the rest
  // of the test is the same for both.
  for (const [partner, key, aside] of [
    ["a friend", "chenyu0000000000000000", ".own-words"],
    ["a group", "g_hike0000000000000000000000000000", ".info-strip"],
  ] as const)
    test(`what explains the talk with ${partner} makes room while one types, and is back after the next tap`, async ({
      page,
    }) => {
      await page.goto(`/#/chat/${key}`);
      const explains = page.locator(aside).first();
      await expect(explains).toBeVisible();
      await page.locator("#m-screen textarea[data-draft-key]").tap();
      await openKeyboard(page, 340);
      await expect(explains).toBeHidden();
      const last = messages(page).locator(".mb-bub").last();
      // Not awaited here, because it resolves only with the click. The explanation comes back on
      // that tap and moves the messages, so the test makes sure that the click still reached the
      // bubble under the finger.
      const pressed = last.evaluate(
        (bubble) => new Promise((hit) => bubble.addEventListener("click", () => hit(true), { once: true })),
      );
      await last.tap();
      expect(await pressed).toBe(true);
      await expect(explains).toBeVisible();
    });

  test("a finger hits every control", async ({ page, daemon }) => {
    /** What stands there once it is open, and how one gets there. */
    const places: [string, string, () => Promise<unknown>][] = [
      ["the list", "周末徒步", () => page.goto("/")],
      ["contacts", "小满", () => page.getByRole("button", { name: "通讯录" }).tap()],
      ["a conversation", "补好了", () => page.goto(OWN)],
      ["the panel", "表情", () => page.locator(".mc-plus").tap()],
      [
        "a quote",
        "分身：补好了",
        async () => {
          // The menu is measured while it is open, since choosing 引用 closes it and the check after
          // the loop's step would come too late.
          await hold(page, bubble(page, "补好了"));
          await expect.poll(() => smallTargets(page, "#m-selmenu")).toEqual([]);
          await page.getByRole("menuitem", { name: "引用" }).tap();
        },
      ],
      [
        "a turn under way",
        "停止",
        async () => {
          // Held beforehand, so that the turn is still under way and its 停止 still there when the
          // controls are measured.
          await daemon.play("chat.hold", { at: "working" });
          await input(page).fill("帮我查一家能带狗的餐厅");
          await send(page).tap();
        },
      ],
      ["the drawer", "新会话", () => page.locator(".m-conv-title").tap()],
    ];
    // The order matters: all places are visited on one page, and some begin where the one before
    // ended, as the panel does in the open conversation.
    for (const [place, sign, go] of places) {
      await go();
      // The same words may also stand in a part that is hidden, so only visible ones count as the
      // sign of having arrived.
      await expect(page.getByText(sign).filter({ visible: true }).first()).toBeVisible();
      // A control that is still sliding would be measured in a place where it doesn't stay.
      await inPlace(page);
      // What follows the composer, as that grows, may be half covered for a moment.
      await expect.poll(() => smallTargets(page), place).toEqual([]);
    }
  });
});

test.describe("holding a finger on a message", () => {
  test("copies it, or quotes it under the name of who said it", async ({ page, daemon, context }) => {
    await context.grantPermissions(["clipboard-read", "clipboard-write"]);
    // The asterisks are there for the copy below, which must hold the words as they are displayed
    // and not their markup.
    await daemon.play("chat.say", { body: "快递在驿站，**九点**关门。", proactive: true });
    await page.goto(OWN);
    await hold(page, bubble(page, "快递"));
    const menu = page.getByRole("menu");
    // These are the entries for a message of the Vozud's. One that the owner has sent to a friend
    // can also be recalled and deleted, as a later test shows.
    await expect(menu.getByRole("menuitem")).toHaveText(["复制", "引用", "全选"]);
    await menu.getByText("复制").tap();
    await expect(menu).toHaveCount(0);
    expect(await page.evaluate(() => navigator.clipboard.readText())).toBe("快递在驿站，九点关门。");

    await hold(page, bubble(page, "快递"));
    await page.evaluate(async () => {
      // The menu follows the selection a moment later; a tap before that would miss it.
      const followed = new Promise<unknown>((moved) =>
        new MutationObserver(moved).observe(document.querySelector("#m-selmenu")!, { attributes: true }),
      );
      const text = getSelection()!.getRangeAt(0).startContainer;
      // A selection can begin in an element or in a text node. The walker finds the first text
      // inside an element; below a text node there is nothing, so it returns null and the node
      // itself is used.
      const words = document.createTreeWalker(text, NodeFilter.SHOW_TEXT).nextNode() ?? text;
      // Narrows the selection to the first two characters, 快递, which are all that the quote may
      // contain afterwards.
      getSelection()!.setBaseAndExtent(words, 0, words, 2);
      await followed;
    });
    await menu.getByText("引用").tap();
    await expect(page.locator(".pc-quote")).toHaveText("分身：快递");
    await input(page).fill("几点的？");
    await send(page).tap();
    await expect(bubble(page, "几点的？").locator(".cq-block")).toHaveText("分身：快递");
    const [sent] = (await daemon.requests("/api/autonomy/chat")).filter(({ method }) => method === "POST");
    // The quote travels inside the text, as a line that begins with an angle bracket, and an empty
    // line separates it from the owner's words.
    expect(sent!.body).toMatchObject({ body: "> 分身：快递\n\n几点的？" });
  });

  test("copies it with its pictures, and quotes a file by its name", async ({ page, context }) => {
    await context.grantPermissions(["clipboard-read", "clipboard-write"]);
    await page.goto(OWN);
    // Aims at the words and not at the middle of the bubble, where the finger could come down on a
    // picture.
    const words = bubble(page, "行程草案").getByText("再从这两张照片里");
    await hold(page, words);
    await page.getByRole("menuitem", { name: "复制" }).tap();
    // Copying to the clipboard takes a moment. The notice tells that it is done and that pasting
    // gets the new content.
    await expect(page.getByText("已复制")).toBeVisible();
    await input(page).focus();
    await page.keyboard.press("ControlOrMeta+V");
    // The pictures come along as pictures, while the file is represented only by its name in the
    // text.
    await expect(page.locator(".cimg-tray img")).toHaveCount(2);
    await expect(input(page)).toHaveValue(/行程草案\.pdf/);
    await hold(page, words);
    await page.getByRole("menuitem", { name: "引用" }).tap();
    await expect(page.locator(".pc-quote")).toContainText("行程草案.pdf");
  });

  test("takes it back, also if it is only a link", async ({ page }) => {
    const fingerprint = "chenyu0000000000000000";
    const body = "https://example.com/list";
    // The message is sent while another page is shown, so the conversation already contains it
    // when it opens.
    await page.goto("/#/changelog");
    await page.request.post(`/api/a2a/conversations/${fingerprint}/send`, { data: { body } });
    await page.goto(`/#/chat/${fingerprint}`);
    const link = messages(page).getByRole("link", { name: body });
    // A browser has its own idea of a long press on a link, and lifting the finger could follow
    // it. Neither may happen here: the menu has to come, and the last check makes sure that no
    // second page was opened.
    await hold(page, link);
    await page.getByRole("menuitem", { name: "撤回" }).tap();
    await expect(link).toHaveCount(0);
    expect(page.context().pages(), "it wasn't opened").toHaveLength(1);
  });

  test("finds all that can be done with it on the screen, also in English", async ({ page }) => {
    await page.setViewportSize({ width: 360, height: 800 });
    const fingerprint = "chenyu0000000000000000";
    await page.goto("/?lang=en#/changelog");
    await page.request.post(`/api/a2a/conversations/${fingerprint}/send`, { data: { body: "See you at 3" } });
    // This address no longer names the language, so the English menu also shows that the choice
    // was remembered.
    await page.goto(`/#/chat/${fingerprint}`);
    await hold(page, bubble(page, "See you at 3"));
    const menu = page.getByRole("menu");
    await expect(menu.getByRole("menuitem")).toHaveText(["Copy", "Quote", "Select all", "Recall", "Delete"]);
    // A ratio of 1 demands the whole menu. Five entries with English words take more room than the
    // three Chinese ones of a Vozud's message.
    await expect(menu).toBeInViewport({ ratio: 1 });
  });

  test("a file or a picture that went to the wrong one is taken back", async ({ page }) => {
    const fingerprint = "chenyu0000000000000000";
    // Both rounds send the same data under another name. The ending decides whether a file card or
    // a picture is expected.
    for (const [name, place] of [
      ["票.txt", ".catt-file"],
      ["票.png", ".cimg-grid"],
    ] as const) {
      await page.goto("/#/changelog");
      const data = { body: "", attachment: { name, data: "iVBORw0KGgo=" } };
      await page.request.post(`/api/a2a/conversations/${fingerprint}/send`, { data });
      await page.goto(`/#/chat/${fingerprint}`);
      await hold(page, messages(page).locator(`.me ${place}`).last());
      await page.getByRole("menuitem", { name: "撤回" }).tap();
      await expect(messages(page).locator(`.me ${place}`)).toHaveCount(0);
      await expect(page.locator("#fv.show")).toHaveCount(0);
    }
  });

  test("the Android app learns of it and may show its own menu", async ({ page }) => {
    // Prepared before the page is opened, so that the page finds itself in the app from the start.
    const app = await insideAndroidApp(page);
    await page.clock.install();
    await page.goto(OWN);
    await app.event("qz-float-state", { __qzNativeSel: true });
    await hold(page, bubble(page, "补好了"));
    expect(app.calls).toContainEqual(["bubbleTouch", true]);
    // The selection has to stay although the page shows no menu, since the app's own menu works on
    // it.
    await expect.poll(() => page.evaluate(() => String(getSelection()))).toContain("补好了");
    // Half a second of page time gives the page's menu its chance to appear. Without it, the count
    // of 0 could just be too early.
    await page.clock.runFor(500);
    await expect(page.getByRole("menu")).toHaveCount(0);
  });
});

test.describe("in half of a computer's screen", () => {
  // Narrow enough for the phone's layout, but with a mouse and no touch: how the page behaves may
  // not follow from its width alone.
  test.use({ viewport: { width: 683, height: 700 }, hasTouch: false, isMobile: false });

  test("Enter sends, and the right mouse button brings what a held finger does", async ({ page }) => {
    await page.goto(OWN);
    await input(page).click();
    await page.keyboard.type("明天");
    await page.keyboard.press("Shift+Enter");
    await page.keyboard.type("去哪里");
    // Here the same field sends on Enter, and a new line takes Shift. On a touch phone Enter makes
    // the line break.
    await page.keyboard.press("Enter");
    await expect(input(page)).toHaveValue("");
    await expect(bubble(page, "明天")).toHaveText(/明天\s*去哪里/);
    // Once for the owner's message and once for the Vozud's.
    for (const text of ["明天", "补好了"]) {
      await bubble(page, text).click({ button: "right" });
      await page.getByRole("menuitem", { name: "引用" }).click();
      await expect(page.locator(".pc-quote")).toContainText(text);
    }
    await expect(input(page)).toBeFocused();
  });

  test("Escape closes that menu, and what comes shows, also when the menu was forgotten", async ({
    page,
    daemon,
  }) => {
    const fingerprint = "chenyu0000000000000000";
    await page.clock.install();
    await page.goto(`/#/chat/${fingerprint}`);
    const menu = page.getByRole("menu");
    // The first round closes the menu with Escape; the second leaves it open. A new message has to
    // come through in both.
    for (const [how, words] of [
      ["closed", "三点见"],
      ["forgotten", "带伞"],
    ] as const) {
      await messages(page).locator(".mb-bub").last().click({ button: "right" });
      // The menu comes after a delay that runs on the installed clock.
      await page.clock.runFor(500);
      await expect(menu).toBeVisible();
      if (how === "closed") {
        await page.keyboard.press("Escape");
        await page.clock.runFor(500);
        await expect(menu).toHaveCount(0);
      }
      await daemon.play("friends.write", { fingerprint, body: words });
      await asTimePasses(page, () => messages(page).getByText(words).count()).toBe(1);
    }
  });
});

/**
 * Makes 30 paragraphs, numbered from 0 to 29, with an empty line between them. A number behind the
 * words thus picks out the beginning, the middle or the end of a message.
 */
const long = (what: string) => Array.from({ length: 30 }, (_, i) => `${what} ${i}`).join("\n\n");

test("long replies are folded, and stay open once they were opened", async ({ page, daemon }) => {
  await daemon.play("chat.say", { body: long("第一篇") });
  await page.goto(OWN);
  const height = async (text: string) => Math.round((await bubble(page, text).boundingBox())!.height);
  // 220 px is the height of a folded message; an open one with this text has to exceed 360.
  expect(await height("第一篇")).toBe(220);
  // Each folded message needs its button, and a short one must not get any, so both counts are
  // equal.
  await expect(page.locator(".m-fold-btn")).toHaveCount(await page.locator(".m-fold").count());
  await page.getByRole("button", { name: "展开全文" }).last().tap();
  expect(await height("第一篇")).toBeGreaterThan(360);
  await daemon.play("chat.say", { body: long("第二篇") });
  await expect(bubble(page, "第二篇")).toBeVisible();
  await expect(
    page.getByText("第一篇 0", { exact: true }),
    "who opens it reads on from there",
  ).toBeInViewport();
  expect(await height("第二篇")).toBe(220);
  // The second reply caused the conversation to be drawn again, and the first one must not have
  // closed on that occasion.
  expect(await height("第一篇")).toBeGreaterThan(360);
  await page.getByRole("button", { name: "收起" }).tap();
  expect(await height("第一篇")).toBe(220);
  // Folding takes away much of the height above the reader. The view has to follow, or it would
  // end up far from the message that was just closed.
  await expect(bubble(page, "第一篇")).toBeInViewport();
});

test("photos don't make a message a long one", async ({ page, daemon }) => {
  const images = Array.from({ length: 6 }, (_, i) => ({ id: `photo-40x30-${i}`, name: `${i}.jpg` }));
  // One photo with a long text still folds because of the text. Six photos with two characters
  // don't, however much room they take.
  await daemon.play("chat.say", { body: long("路上"), images: images.slice(0, 1) });
  await daemon.play("chat.say", { body: "到了", images });
  await page.goto(OWN);
  await expect(bubble(page, "路上 29")).toHaveClass(/m-fold-shut/);
  await expect(bubble(page, "到了")).toHaveAttribute("data-fold", "0");
});

test("a long reply that was read while it was written doesn't fold when it is finished", async ({
  page,
  daemon,
}) => {
  await page.goto(OWN);
  await daemon.play("chat.hold", { at: "writing" });
  await daemon.play("chat.next", { text: long("写着"), wordMs: 5 });
  await input(page).fill("写一篇长的");
  await send(page).tap();
  // Paragraph 14 stands about halfway, so the test goes on only when a good part of the text is
  // there and the reply is still marked as being written.
  await expect(bubble(page, "写着 14")).toHaveClass(/streaming/);
  await daemon.play("chat.release");
  await expect(bubble(page, "写着 29")).not.toHaveClass(/streaming/);
  // This one wasn't watched while it grew and so has to fold. It shows that folding works here and
  // that the reply before it is an exception.
  await daemon.play("chat.say", { body: long("说了") });
  await expect(bubble(page, "说了 29")).toHaveClass(/m-fold-shut/);
  // First as it stands, then after leaving the conversation and coming back, when the messages are
  // drawn anew.
  for (const again of [false, true]) {
    if (again) {
      await page.goto("/#/matters");
      await page.goBack();
    }
    // The class list has to end in m-fold. A closed message has m-fold-shut behind it and doesn't
    // match.
    await expect(bubble(page, "写着 29")).toHaveClass(/m-fold$/);
  }
});

test("a table of costs shows its sums on a small phone, whoever sends it", async ({ page, daemon }) => {
  const body = "| 项目 | 单价 | 数量 | 合计 |\n|-|-|-|-|\n| 会议室租金 | 1,200 元 | 3 天 | 3,600 元 |";
  await daemon.play("chat.say", { body });
  await page.setViewportSize({ width: 360, height: 640 });
  await page.goto(OWN);
  await expect(page.getByRole("cell", { name: "3,600 元" })).toBeInViewport({ ratio: 1 });
  // Lines with tabs between the cells are what a copied piece of a spreadsheet looks like; the
  // owner's message has to become a table as well.
  await input(page).fill("项目\t单价\t数量\t合计\n会议室租金\t1,500 元\t3 天\t4,500 元");
  await send(page).tap();
  await expect(page.getByRole("cell", { name: "4,500 元" })).toBeInViewport({ ratio: 1 });
});

test.describe("the drawer", () => {
  // Two full pages of twenty and a rest of five. The second conversation has more unread messages
  // than the badge writes out, so it says 99+.
  const conversations = Array.from({ length: 45 }, (_, i) => ({
    id: `c${i}`,
    title: `会话 ${i}`,
    unread: i === 1 ? 150 : 0,
    updated_at: "2024-05-01T01:02:03Z",
    last: "好",
  }));
  const drawer = (page: Page) => page.getByRole("dialog", { name: "会话" });
  const open = (page: Page) => page.locator(".m-act[title=会话]").tap();

  test("shows twenty conversations at a time, and goes with the back button", async ({ page, daemon }) => {
    await page.goto("/#/chat");
    await row(page, "我的分身").tap();
    await daemon.overrule({ path: "/api/autonomy/chat/conversations", body: { conversations } });
    await open(page);
    const rows = drawer(page).locator("#m-conv-list > *");
    // Nobody has spoken in the open conversation yet, so the daemon doesn't list it.
    await expect(rows.first()).toHaveText("新会话");
    // The open conversation comes first and c0 after it, which puts c1 with its 150 unread
    // messages in third place.
    await expect(rows.nth(2)).toContainText("99+");
    for (const left of [25, 5]) {
      // The open conversation, those shown so far, and one more row that loads the next: with 25
      // left that is 1 + 20 + 1 = 22, and with 5 left 42. At the end this extra row is gone and 46
      // remain.
      await expect(rows).toHaveCount(1 + 45 - left + 1);
      await rows.last().tap();
    }
    await expect(rows).toHaveCount(46);
    // The first step back closes only the drawer and the second leaves the conversation, so
    // opening the drawer must count as a step of its own.
    await page.goBack();
    await expect(drawer(page)).toHaveCount(0);
    await expect(input(page)).toBeVisible();
    await page.goBack();
    await expect(row(page, "我的分身")).toBeVisible();
  });

  test("changes over, also from an address that names another conversation", async ({ page, daemon }) => {
    await page.goto(`${OWN}?conv=today`);
    await input(page).fill("没写完");
    await open(page);
    await drawer(page).getByRole("button", { name: "周报怎么写得短一点" }).tap();
    await expect(page.locator(".m-title")).toHaveText("周报怎么写得短一点");
    await expect(messages(page)).toContainText("三句话说完");
    await expect(messages(page)).not.toContainText("补好了");
    // The draft belongs to the conversation in which it was begun. It isn't carried along, and it
    // is there again on the return below.
    await expect(input(page)).toHaveValue("");
    await open(page);
    await drawer(page).getByRole("button", { name: "新会话" }).tap();
    await expect(page.locator(".m-title")).toHaveText("新会话");
    // What comes later stands below, and the greeting stays where it is.
    await expect(page.getByText("更多场景")).toBeVisible();
    await expect(page.getByText("你好，我是你的分身")).toBeInViewport();
    await page.getByRole("button", { name: "介绍一下你自己" }).tap();
    await expect(input(page)).toHaveValue("介绍一下你自己");
    await open(page);
    await drawer(page).getByRole("button", { name: "帮我看看今天的安排" }).tap();
    await expect(input(page)).toHaveValue("没写完");

    await daemon.overrule({ path: "/api/chat/sessions/*", status: 500, body: { error: "忙" } });
    await open(page);
    await drawer(page).getByRole("button", { name: "周报怎么写得短一点" }).tap();
    // When the daemon refuses the switch, the owner reads why and stays in the conversation they
    // had.
    await expect(page.locator(".toast")).toHaveText("切换失败：忙");
    await expect(messages(page)).toContainText("补好了");
  });

  test("puts the conversation before away while the next one is read", async ({ page, daemon }) => {
    await page.goto(OWN);
    await expect(messages(page)).toContainText("补好了");
    await open(page);
    // Held only after the drawer is open, so that what waits is the read of the conversation
    // chosen next.
    await daemon.overrule({ method: "GET", path: "/api/autonomy/chat", held: true });
    await drawer(page).getByRole("button", { name: "周报怎么写得短一点" }).tap();
    // The text of the whole screen is compared, so nothing of the conversation before may remain
    // beside it.
    await expect(page.locator("#m-screen")).toHaveText("载入中…");
    await daemon.clear();
    await expect(messages(page)).toContainText("三句话说完");
  });

  test("begins a late conversation, also from an address that names another", async ({ page, daemon }) => {
    const path = "/api/chat/sessions/new";
    await page.goto(`${OWN}?conv=weekly`);
    await expect(messages(page)).toContainText("三句话说完");
    // Only the first request is held, and the release below answers it after the loading screen
    // has been seen.
    await daemon.overrule({ path, held: true, times: 1 });
    await open(page);
    await drawer(page).getByRole("button", { name: "新会话" }).tap();
    await expect.poll(() => daemon.requests(path)).toHaveLength(1);
    await expect(page.locator("#m-screen")).toHaveText("载入中…");
    await daemon.release();
    await expect(page.locator(".m-title")).toHaveText("新会话");
    await expect(input(page)).toBeFocused();
  });

  test.describe("the last conversation that was asked for opens, whatever order the answers come in", () => {
    const NEW = "/api/chat/sessions/new";
    const SHANGHAI = "/api/chat/sessions/vozud%3Ashanghai/switch";
    // Each case names what is chosen first, the path whose answer is held back, what is chosen
    // next and the title that must remain. In the last case the same thing is asked for twice.
    const cases = [
      { first: "新会话", late: NEW, next: "上海三日行程", title: "上海三日行程" },
      { first: "上海三日行程", late: SHANGHAI, next: "周报怎么写得短一点", title: "周报" },
      { first: "新会话", late: NEW, next: "帮我看看今天的安排", title: "帮我看看今天的安排" },
      { first: "新会话", late: NEW, next: "新会话", title: "新会话" },
    ];
    for (const { first, late, next, title } of cases) {
      test(`${first}, then ${next}`, async ({ page, daemon }) => {
        await page.goto(OWN);
        await expect(messages(page)).toContainText("补好了");
        const choose = async (name: string) => {
          await open(page);
          await drawer(page).getByRole("button", { name }).first().tap();
          await expect(drawer(page)).toHaveCount(0);
        };
        await daemon.overrule({ path: late, held: true, after: true, times: 1 });
        await choose(first);
        await expect(page.locator("#m-screen")).toHaveText("载入中…");
        await choose(next);
        const answered = page.waitForResponse(`**${late}`);
        // If both wishes are the same, they share one request, as the count at the end confirms.
        // Its answer has to come before there is a composer to type into. In the other cases the
        // second conversation must open while the first answer is still held.
        if (first === next) await daemon.release();
        await input(page).tap();
        await page.keyboard.type("轮椅");
        await daemon.release();
        await answered;
        // Typed slowly, so that the late answer has time to be dealt with between two letters. A
        // field drawn anew or a change of conversation would lose some of them.
        await page.keyboard.type("要提前订", { delay: 60 });
        await expect(input(page)).toHaveValue("轮椅要提前订");
        await expect(page.locator(".m-title")).toContainText(title);
        expect(await daemon.requests(late)).toHaveLength(1);
      });
    }
  });
});

test("a first read that hangs holds up no conversation", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/");
  const hangs = page.waitForRequest("**/api/autonomy/chat?*");
  // Just one read hangs. The next poll is answered, and it has to fill the conversation without
  // waiting for the first.
  await daemon.overrule({ path: "/api/autonomy/chat", hang: true, times: 1 });
  await row(page, "我的分身").tap();
  await hangs;
  await page.clock.runFor(5000);
  await expect(messages(page)).toContainText("补好了");
  await expect(input(page)).toBeEnabled();
});

test("a turn that the account couldn't reach can be continued with a key, however long its cause", async ({
  page,
  daemon,
}) => {
  // Two stretches of 96 characters each without a space. Such a cause must not push the button out
  // of the narrow screen.
  const detail = `lookup https://${"gateway.".repeat(12)}example/v1?trace=${"0123456789abcdef".repeat(6)}: no such host`;
  await daemon.play("chat.say", {
    body: "连不上",
    error_kind: "brivora_unreachable",
    error_data: { detail },
  });
  await daemon.overrule({ path: "/api/brivora/status", held: true });
  await page.goto(OWN);
  const card = page.locator(".account-card").last();
  const key = card.getByRole("textbox");
  const save = card.getByRole("button", { name: "保存并继续" });
  await expect(save).toBeInViewport({ ratio: 1 });
  // The card is drawn again when the state of the account is known.
  await key.fill("sk-1");
  // A handle stays with this very element, while the locator finds whichever field is there at the
  // moment. Only the handle can tell that the old one was replaced.
  const before = await key.elementHandle();
  await daemon.clear();
  // Once the old field has left the document, the card has been drawn again, and the check below
  // reads the value of the new one.
  await expect.poll(() => before!.evaluate((it) => it.isConnected)).toBe(false);
  await expect(key).toHaveValue("sk-1");
  await daemon.overrule({
    path: "/api/config/velagent",
    method: "POST",
    status: 500,
    body: { error: "磁盘满了" },
  });
  await save.tap();
  await expect(page.getByText("操作失败：磁盘满了")).toBeVisible();
  await expect(key).toHaveValue("sk-1");
  // What is typed into a field is a property and isn't part of the serialized page. The key would
  // appear here only if the page had written it into its markup, for instance to save it over a
  // redraw.
  expect(await page.content(), "a key is no part of the page").not.toContain("sk-1");
  await daemon.clear();
  await save.tap();
  await expect(card).toContainText("已切到自带 key");

  // On another device the owner lets the account pay again.
  await page.request.post("/api/brivora/source", { data: { source: "brivora" } });
  await page.locator(".m-back").tap();
  await row(page, "我的分身").tap();
  // The saved key is still known, so the card offers to change over to it and doesn't ask for it
  // again.
  await expect(card.getByRole("button", { name: "切到自带 key 继续" })).toBeVisible();
});

test("a conversation of a year opens at its end and is read back to its beginning", async ({ page }) => {
  // Some of it is long, and folds.
  await page.route("**/api/autonomy/chat?*", async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    // Two of every ten messages, those at places 8 and 9, become long, so heights change while
    // older ones are added above.
    for (const [i, message] of json.messages.entries()) if (i % 10 > 7) message.body = long("搬家");
    // Passing on the original response keeps its status and headers; only the body is replaced.
    await route.fulfill({ response, json });
  });
  await page.goto(OWN);
  await page.locator(".m-conv-title").tap();
  await page.getByRole("button", { name: "搬家那一年" }).tap();
  await expect(page.locator("#msg-__vozud__-4999")).toBeInViewport();
  // The last part of an id is the number of the message: msg-__vozud__-4900 gives 4900.
  const first = () =>
    messages(page)
      .locator("[id^=msg-]")
      .first()
      .evaluate((it) => Number(it.id.split("-").at(-1)));
  // The newest hundred, 4900 to 4999, are there at first. Older ones come a hundred at a time.
  await expect.poll(first).toBe(4900);

  // Whatever is added above, the message that is being read stays where it is.
  const read = page.locator("#msg-__vozud__-4903");
  // Bringing this message to the top also brings the view near the beginning of what is loaded,
  // and that fetches the next hundred. Its position is noted in the same step, before any of them
  // can arrive.
  const y = await read.evaluate((it) => {
    it.scrollIntoView({ block: "start" });
    return it.getBoundingClientRect().y;
  });
  await expect.poll(first).toBe(4800);
  expect(Math.abs((await read.boundingBox())!.y - y)).toBeLessThan(3);

  await messages(page).evaluate(async (area) => {
    // Goes back to the top frame after frame, because each added portion moves the view away from
    // it again, until the very first message exists.
    while (!document.getElementById("msg-__vozud__-0")) {
      area.scrollTo(0, 0);
      await new Promise(requestAnimationFrame);
    }
  });
  // Exactly 5000 means that no portion was skipped and none was added twice.
  await expect(messages(page).locator("[id^=msg-]")).toHaveCount(5000);
});

test("a message from long ago is found again, as often as the owner looks for it", async ({
  page,
  daemon,
}) => {
  await page.goto(OWN);
  await page.locator(".m-conv-title").tap();
  await page.getByRole("button", { name: "搬家那一年" }).tap();
  await expect(page.locator("#msg-__vozud__-4999")).toBeInViewport();
  const hits = [{ message_id: "__vozud__-40", snippet: "很久以前" }];
  await daemon.overrule({ path: "/api/a2a/search", body: { results: [{ peer: "__vozud__", hits }] } });
  // The second round leads to the same message from a new search. An address or a target that was
  // used up by the first visit would show here.
  for (let i = 0; i < 2; i++) {
    await page.goto("/");
    await page.getByRole("searchbox").fill(`很久 ${i}`);
    await page.getByRole("button", { name: "很久以前" }).tap();
    await expect(page.locator("#msg-__vozud__-40")).toBeInViewport();
  }
});

test("the list finds people and what was said, and leads there", async ({ page, daemon }) => {
  await page.goto("/");
  const search = page.getByRole("searchbox");
  await search.fill("林");
  await expect(row(page, "林晚")).toBeVisible();
  await expect(row(page, "妈妈").first()).toBeHidden();
  await search.fill("比较紧");
  const hit = page.getByRole("button", { name: "今天有三件事" });
  await expect(hit).toBeVisible();
  // Typing may cause several searches, so their words are collected and only the last one is
  // compared.
  const asked = (await daemon.requests("/api/a2a/search")).map(({ query }) =>
    new URLSearchParams(query).get("q"),
  );
  expect(asked.at(-1)).toBe("比较紧");
  await hit.tap();
  await expect(page.locator(".msg-flash", { hasText: "今天有三件事" })).toBeInViewport({ ratio: 0.9 });
  await page.getByRole("button", { name: "返回" }).tap();
  await expect(search, "the search is still there").toHaveValue("比较紧");
  await expect(hit).toBeVisible();
});

test("the list shows its segments, and nothing moves while there is nothing new", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  await page.goto("/");
  const segments = page.locator(".m-seg button");
  await expect(segments).toHaveText(["消息 3", "组织 1", "通讯录"]);
  await expect(page.locator(".wx-ci:not([hidden])").first()).toContainText("我的分身");
  await expect(row(page, "阿哲"), "who hasn't accepted can't talk").toHaveCount(0);
  // Pictures that arrive late would count as changes, so the observer starts only when these two
  // are there.
  await expect(page.locator(".ava-img"), "who has none is known by now").toHaveCount(2);
  await page.evaluate(() => {
    const changes: string[] = [];
    Object.assign(window, { changes });
    // Keeps the markup of whatever changes, so that a failure shows what moved and not only that
    // something did.
    new MutationObserver((all) =>
      changes.push(...all.map(({ target }) => (target as Element).outerHTML)),
    ).observe(document.getElementById("view")!, {
      subtree: true,
      childList: true,
      attributes: true,
      characterData: true,
    });
  });
  const polls = async () => (await daemon.requests("/api/a2a/friends")).length;
  const before = await polls();
  // Each poll waits for the answer to the one before it.
  const later = async () => {
    // Moves the clock once for each look at the log instead of far ahead at once, so that the
    // requests get real time to be answered.
    await page.clock.runFor(5000);
    return polls();
  };
  // Three more reads of the friends have to happen; otherwise an unchanged list would prove
  // nothing.
  await expect.poll(later).toBeGreaterThanOrEqual(before + 3);
  expect(await page.evaluate("changes")).toEqual([]);

  await segments.nth(1).tap();
  await row(page, "云上读书会").tap();
  await expect(messages(page)).toBeVisible();
  await expect(page.locator(".org-bar")).toContainText("云上读书会");
  await page.getByRole("button", { name: "返回" }).tap();
  // The way back leads to the segment from which the conversation was opened, not to the first
  // one.
  await expect(segments.nth(1)).toHaveAttribute("aria-pressed", "true");
  await segments.nth(2).tap();
  await expect(row(page, "阿哲")).toContainText("等对方同意");
});

test("the list comes back where it was left, however long it is", async ({ page, daemon }) => {
  // Long enough that friend 700 lies far below the first screen and the list must have its full
  // length again before the position can be restored.
  const friends = Array.from({ length: 900 }, (_, i) => ({ fingerprint: `friend-${i}`, note: `朋友 ${i}` }));
  await daemon.overrule({ path: "/api/a2a/friends", body: { friends } });
  await page.goto("/");
  const far = row(page, "朋友 700");
  await far.scrollIntoViewIfNeeded();
  await far.evaluate((it) => it.scrollIntoView({ block: "center" }));
  // A frame for the scroll event to reach the page, which may note the position from it.
  await far.evaluate(() => new Promise(requestAnimationFrame));
  const place = async () => Math.round((await far.boundingBox())!.y);
  const before = await place();
  await far.tap();
  await page.getByRole("button", { name: "返回" }).tap();
  await expect(far).toBeInViewport();
  await expect.poll(place).toBe(before);
});

test("after a call that made the phone drop the page, each list is where it was, and a conversation at its end", async ({
  page,
}) => {
  await page.goto("/");
  const far = row(page, "周老师");
  await far.evaluate((it) => it.scrollIntoView({ block: "center" }));
  // Right after a reload the row may have no box yet. It then counts as 0, and the poll tries
  // again instead of failing.
  const place = async () => Math.round((await far.boundingBox())?.y ?? 0);
  const before = await place();
  await page.reload();
  await expect.poll(place).toBe(before);
  await far.tap();
  await expect(messages(page)).toBeVisible();
  await page.reload();
  // A conversation is treated differently from a list: after a reload it opens at its last message
  // and not where the view was.
  await expect(messages(page).locator("[id^=msg-]").last()).toBeInViewport();
  await page.getByRole("button", { name: "返回" }).tap();
  await expect.poll(place).toBe(before);
});

test("the top of the list is in sight after a reload, whatever stood above it for a while", async ({
  page,
  daemon,
}) => {
  await page.goto("/");
  await expect(row(page, "周老师")).toBeVisible();
  // The banner pushes the list down and then goes again. What it did to the scroll position must
  // not be taken for the owner's own scrolling and restored later.
  await daemon.offline(true);
  await expect(page.locator("#tunnel-offline-banner")).toBeVisible();
  await daemon.offline(false);
  await page.reload();
  await expect(row(page, "周老师")).toBeVisible();
  await laterAnswer(page);
  await expect(page.getByRole("button", { name: "通讯录" }).first()).toBeInViewport({ ratio: 1 });
  // The button in view isn't enough, as it could stay visible with a small shift; the list itself
  // has to stand at 0.
  expect(await page.locator("#m-screen").evaluate((list) => list.scrollTop)).toBe(0);
});

test("the top of the list is in sight after a step back, though a banner and the opened row have gone", async ({
  page,
}) => {
  await page.goto("/");
  const opened = row(page, "译者");
  await expect(opened).toBeVisible();
  // Calls the page's own function, so that the banner stands there without any break in the
  // connection.
  await page.evaluate("showTunnelOfflineBanner(true)");
  await opened.tap();
  await expect(messages(page)).toBeVisible();
  await page.evaluate("showTunnelOfflineBanner(false)");
  await page.goBack();
  await expect(row(page, "周老师")).toBeVisible();
  // On the return two things above are missing, the banner and this row. A position restored
  // without regard to that would hide the top of the list.
  await expect(opened, "it has been read").toHaveCount(0);
  await expect(page.getByRole("button", { name: "通讯录" }).first()).toBeInViewport({ ratio: 1 });
});

test("a step back leads to the older message that has led away, and any other way to the newest", async ({
  page,
}) => {
  await page.goto("/");
  await row(page, "我的分身").tap();
  const newest = messages(page).locator("[id^=msg-]").last();
  await expect(newest).toBeInViewport();
  await follow(page, "#/chat/__vozud__?conv=everything");
  const friends = messages(page).locator(".dmr-one");
  // Two messages in turn, so that the second return can't be satisfied by the place remembered
  // from the first.
  for (const i of [0, 1]) {
    await friends.nth(i).getByText("去处理").tap();
    await expect(page.locator("#m-direct-input")).toBeVisible();
    await page.goBack();
    await expect(friends.nth(i)).toBeInViewport();
  }
  await page.goBack();
  // The same address as before, but reached by a link and not by a step back, so the remembered
  // place must not be used.
  await follow(page, "#/chat/__vozud__?conv=everything");
  await expect(newest).toBeInViewport();
});

test("what was read stays when a later read fails, and nobody is said to be alone before that is known", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  const nobody = page.getByText("还没有会话");
  // Either of the two reads may fail, and both have to leave the list in the same state.
  for (const path of ["/api/a2a/status", "/api/a2a/friends"]) {
    await daemon.overrule({ path, status: 500, body: { error: "没读到" } });
    await page.goto("/");
    await expect(page.locator("#m-chat")).toContainText("没读到");
    await expect(row(page, "我的分身")).toBeVisible();
    await expect(row(page, "译者")).toBeVisible();
    // The error is on the screen by now, and a failed read doesn't prove that there are no
    // conversations.
    await expect(nobody).toHaveCount(0);
    await daemon.clear();
    await page.clock.runFor(5000);
    await expect(row(page, "林晚")).toBeVisible();
    // The same failure again, but this time after a good read: the known rows stay, and no error
    // takes their place.
    await daemon.overrule({ path, status: 500, body: { error: "没读到" } });
    // Changing to the contacts and back draws both lists again while the read fails, so they have
    // to be built from what is remembered.
    await page.getByRole("button", { name: "通讯录" }).tap();
    await expect(row(page, "阿哲")).toBeVisible();
    await page.getByRole("button", { name: "消息" }).tap();
    await page.clock.runFor(5000);
    await expect(row(page, "林晚")).toBeVisible();
    await expect(page.getByText("没读到")).toHaveCount(0);
  }
});

test("what the daemon can't say is missing, and nothing else", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/a2a/friends", status: 500, body: { error: "好友没了" } });
  await page.goto("/");
  await expect(page.locator("#m-chat")).toContainText("好友没读到：好友没了");
  await page.getByRole("button", { name: "通讯录" }).tap();
  // With this switched off, the empty list of contacts is a known fact and may be stated, unlike
  // the failed read before it.
  await daemon.overrule({ path: "/api/a2a/status", body: { enabled: false } });
  await page.reload();
  await expect(page.locator("#m-chat")).toContainText("通讯录还没有人");
  await page.getByRole("button", { name: "消息" }).tap();
  await expect(row(page, "我的分身")).toBeVisible();
  await expect(row(page, "译者")).toBeVisible();

  await daemon.overrule({ path: "/api/autonomy/chat", status: 500, body: { error: "想不起来" } });
  await row(page, "我的分身").tap();
  // 重试 is the label of the button behind the message. The comparison covers the whole screen, so
  // nothing else may be left on it.
  await expect(page.locator("#m-screen")).toHaveText("载入失败: 想不起来重试");
  // Nobody taps 重试 afterwards: once the daemon answers again, the conversation has to appear by
  // itself.
  await daemon.clear();
  await expect(input(page)).toBeVisible();
  await expect(messages(page)).toContainText("补好了");
});
