// What can be done with a message on the desktop: copy it as it is seen, quote it, and take it back.

import type { Page } from "@playwright/test";
import { insideAndroidApp } from "./host-shells";
import { withModules } from "./modules";
import { desktop, expect, phone, test } from "./panel";

/**
 * Types for a global that exists only in the page. Code in the test process can't reach it, and
 * each module named here also has to be in the list that `openConversation` loads.
 */
declare const modules: typeof import("../web/chat/message/desktop-menu") &
  typeof import("../web/chat/composer/quote-chip") &
  typeof import("../web/chat/message/recall") &
  typeof import("../web/core/input/copy") &
  typeof import("../web/core/scrolling/follow") &
  typeof import("../web/core/drawing/markdown") &
  typeof import("../web/core/markup") &
  typeof import("../web/core/page") &
  typeof import("../web/chat/composer/quotes");

/**
 * The picture is contained in its address, so it can be shown without a request to the daemon.
 */
const PICTURE =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==";

/** A group conversation that holds a message of every form, as the pages draw them. */
async function openConversation(page: Page): Promise<void> {
  await withModules(
    page,
    "chat/message/desktop-menu",
    "chat/composer/quote-chip",
    "chat/message/recall",
    "core/input/copy",
    "core/scrolling/follow",
    "core/drawing/markdown",
    "core/markup",
    "core/page",
    "chat/composer/quotes",
  );
  await page.goto("/#/changelog");
  await page.evaluate((picture) => {
    const { chatQuoteHTML, chatRecallAttr, chatRecalledHTML, draw, html, mdActivity } = modules;
    const theirs = (id: string, inner: unknown) =>
      html`<div class="wx-row them" data-name="林晚" data-fp="lw"><div><div class="wx-meta">林晚 · 10:24</div>
        <div class="wx-bubble" id="${id}" data-qid="q1" data-mid="m1">${inner as string}</div></div></div>`;
    // Whether a message can be recalled depends on its age, so the owner's messages are as old as
    // this call.
    const now = new Date().toISOString();
    // One bubble that stands for three messages, 1 and the two in `_batch`. Recalling or deleting
    // it means a request for each of them.
    const mine = { id: "1", dir: "out", ts: now, _batch: [{ id: "2" }, { id: "3" }] };
    // Holds what a copy could get wrong: a quoted question at the start that isn't part of the
    // answer, a numbered list that begins at 5, bold type inside an item, and a list with dashes
    // directly after the numbers.
    const list = "> 我：带什么？\n\n要带的：\n\n5. 水\n6. 帽子\n7. **地图**\n\n- 别忘了\n\n周六见";
    const image = html`<div class="cimg-grid"><button class="cimg-cell"><img src="${picture}" alt="山" style="width:80px;height:60px"></button></div>`;
    // Ends the page that stands there, which might still draw.
    modules.viewRouteBegin();
    draw(
      modules.$view(),
      html`<div id="wx-main"><div class="wx-convb">
        ${theirs("list", chatQuoteHTML(list, mdActivity))}
        ${theirs("image", image)}
        ${theirs("file", html`<div class="catt-file" data-name="行程.pdf">行程.pdf <small>1.2 MB</small></div>`)}
        ${theirs("empty", "")}
        <div class="wx-row me"><div><div class="wx-bubble" id="mine" ${chatRecallAttr("group", "g/1", mine)}>${chatQuoteHTML("好\n我带水")}</div></div></div>
        ${chatRecalledHTML({ id: "9", dir: "out", ts: now, body: "三点见" }, "", false)}
      </div><div class="composer" id="grp-composer"><div class="ma-inputbar"><textarea id="grp-input" data-draft-key="g:1"></textarea></div></div></div>`,
    );
    modules.chatStickBottom(document.querySelector(".wx-convb")!);
  }, PICTURE);
}

/**
 * The same address may also be read, so the tests that count what was sent look at these requests
 * alone.
 */
const isPost = ({ method }: { method: string }) => method === "POST";

const menu = (page: Page) => page.locator(".pc-ctxmenu");
/**
 * Names are otherwise matched in part, and "复制" would also find "复制图片" and "复制文件名".
 */
const item = (page: Page, name: string) => menu(page).getByRole("menuitem", { name, exact: true });

/** What a paste into another text gives. */
async function pasted(page: Page): Promise<string> {
  // Emptied first, so that the value afterwards is the paste and nothing from an earlier one. The
  // keys go through the real clipboard and a text field takes its plain text, so line breaks, tabs
  // and blanks can be compared exactly.
  await page.locator("#grp-input").fill("");
  await page.locator("#grp-input").press("ControlOrMeta+V");
  return page.locator("#grp-input").inputValue();
}

/** What Word or a mail would get. */
async function pastedMarkup(page: Page): Promise<string> {
  // This promise is deliberately not awaited yet. It ends with the paste, which the key press
  // below brings about, so waiting here would wait forever.
  const markup = page.evaluate(
    () =>
      new Promise<string>((resolve) => {
        // The clipboard's content can be read only while the event is being handled, which is why
        // the markup is taken inside the listener.
        const take = (event: ClipboardEvent) => resolve(event.clipboardData!.getData("text/html"));
        document.addEventListener("paste", take, { once: true });
      }),
  );
  // The pages under test have one of these two fields. The paste also leaves its plain text there,
  // so `pasted` has to empty the field before it looks.
  await page.locator("#grp-input, #vozud-input").press("ControlOrMeta+V");
  return markup;
}

/** Selects from within one text to within another, as by dragging. */
const select = (page: Page, from: string, to: string) =>
  page.evaluate(
    ([from, to]) => {
      // Finds the first text node of the list that contains the words. They have to lie within one
      // node: a phrase that runs from bold into plain type isn't found, and the test then stops
      // with the error below.
      const place = (words: string) => {
        const texts = document.createTreeWalker(document.getElementById("list")!, NodeFilter.SHOW_TEXT);
        while (texts.nextNode()) {
          const at = texts.currentNode.nodeValue!.indexOf(words);
          if (at >= 0) return [texts.currentNode, at] as const;
        }
        throw new Error(`no ${words}`);
      };
      const [start, startAt] = place(from);
      const [end, endAt] = place(to);
      // The end is counted from the start of the last words, so their length is added to include
      // them. For "图" to "别忘" the selection begins at the second character of "地图" and ends behind
      // "忘".
      getSelection()!.setBaseAndExtent(start, startAt, end, endAt + to.length);
    },
    [from, to] as const,
  );

test.describe("in a conversation", () => {
  test.beforeEach(({ page }) => openConversation(page));

  test("the menu offers what makes sense for the place that was clicked", async ({ page }) => {
    // The same bubble gives different menus: on the picture itself there is something to copy,
    // beside it there is not. The owner's own message alone can be recalled or deleted.
    const offers: Record<string, string[]> = {
      "#list": ["复制", "放大阅读", "引用"],
      "#image img": ["复制图片", "引用"],
      "#image": ["引用"],
      "#file .catt-file": ["复制文件名", "引用"],
      "#mine": ["复制", "放大阅读", "引用", "撤回", "删除"],
    };
    for (const [place, items] of Object.entries(offers)) {
      // So close to the upper edge, the click on `#image` has to meet the bubble and miss the
      // picture, or its menu would be that of the line before.
      await page.locator(place).click({ button: "right", position: { x: 20, y: 3 } });
      await expect(menu(page).getByRole("menuitem"), place).toHaveText(items);
      await page.keyboard.press("Escape");
      await expect(menu(page)).toHaveCount(0);
    }
    const kept = await page.evaluate(() => {
      const event = new MouseEvent("contextmenu", { bubbles: true, cancelable: true });
      // `dispatchEvent` returns false when a listener has cancelled the event. True therefore
      // means that the page has left the right click to the browser.
      return document.getElementById("empty")!.dispatchEvent(event);
    });
    expect(kept, "the browser's own menu on an empty bubble").toBe(true);
  });

  test("the menu stays while a reply is being written, until the owner scrolls", async ({ page }) => {
    await page.locator("#list").click({ button: "right" });
    // Does with an open menu what an arriving reply does: the area is scrolled by the program, and
    // the row that the menu belongs to is even taken away. The pause leaves time for the scroll
    // event to arrive.
    await page.evaluate(() => {
      const area = document.querySelector<HTMLElement>(".wx-convb")!;
      area.style.cssText = "flex:none;height:200px;overflow:auto";
      area.scrollTop = 50;
      document.getElementById("list")!.closest(".wx-row")!.remove();
      return new Promise((resolve) => setTimeout(resolve, 100));
    });
    // The row is no longer in the document, so the quote has to come from what the menu took when
    // it was opened.
    await item(page, "引用").click();
    await expect(page.locator(".pc-quote")).toContainText("林晚：要带的");

    await page.locator("#mine").click({ button: "right" });
    // A turn of the wheel comes from the owner and closes the menu, unlike the change of
    // `scrollTop` above.
    await page.mouse.wheel(0, -20);
    await expect(menu(page)).toHaveCount(0);
  });

  test("a copy reads as the message did, lists and lines included", async ({ page }) => {
    // The quoted question is missing from the first copy, the numbers still begin at 5, and the
    // stars around the bold word are gone.
    const copies: Record<string, string> = {
      "#list": "要带的：\n\n5. 水\n6. 帽子\n7. 地图\n- 别忘了\n\n周六见",
      "#mine": "好\n我带水",
      "#file .catt-file": "行程.pdf",
    };
    for (const [place, text] of Object.entries(copies)) {
      await page.locator(place).click({ button: "right" });
      await menu(page).getByRole("menuitem").first().click();
      // Notices of earlier copies may still be there, so the newest is the one to look at.
      await expect(page.locator(".toast").last()).toHaveText("已复制");
      expect(await pasted(page), place).toBe(text);
    }
  });

  test("a selected part keeps the numbers that it shows", async ({ page }) => {
    // Each case has the words at both ends and the text expected. A number goes along even when
    // the selection begins inside its item: from "图" in the seventh one, the copy reads "7. 图". A
    // selection within a plain paragraph gets nothing added.
    const parts: [from: string, to: string, text: string][] = [
      ["帽子", "地图", "6. 帽子\n7. 地图"],
      ["图", "别忘", "7. 图\n- 别忘"],
      ["带的", "水", "带的：\n\n5. 水"],
      ["六", "见", "六见"],
    ];
    for (const [from, to, text] of parts) {
      await select(page, from, to);
      await page.keyboard.press("ControlOrMeta+C");
      expect(await pasted(page)).toBe(text);
      // Pasting has moved the focus into the text field, so the part is selected once more before
      // it is copied by the menu.
      await select(page, from, to);
      // The right click has to land on the selected text, so it goes three pixels into the first
      // rectangle of the selection. `toJSON` makes a plain object of it, whose numbers can be
      // handed back to the test.
      const { x, y } = await page.evaluate(() => getSelection()!.getRangeAt(0).getClientRects()[0]!.toJSON());
      await page.mouse.click(x + 3, y + 3, { button: "right" });
      await item(page, "复制").click();
      // The menu copies on its own time, so the paste is repeated until it brings the expected
      // text.
      await expect.poll(() => pasted(page)).toBe(text);
    }
  });

  test("Word and mail get lists, tables and code as such, and nothing of the panel's own", async ({
    page,
  }) => {
    await page.evaluate(() => {
      const text =
        "1. **一**\n   - 甲\n2. [二](https://e.com/)\n\n|a|b|\n|-|-|\n|一<br>二|[三](/api/files/c)|\n\n```\n  d\n e\n```";
      modules.draw(document.getElementById("list")!, modules.mdActivity(text));
      getSelection()!.selectAllChildren(document.getElementById("list")!);
    });
    await page.keyboard.press("ControlOrMeta+C");
    // The inner list stands outside its item, and the outer one is opened again with `start="2"`
    // so that it goes on counting. The link to another site keeps its address, while the one that
    // begins with a slash loses it and stays as words, because it leads somewhere only within the
    // panel.
    const markup =
      '<ol><li><strong>一</strong></li></ol><ul><ul><li>甲</li></ul></ul><ol start="2"><li><a href="https://e.com/">二</a></li></ol>' +
      '<table border="1"><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>一<br>二</td><td><a>三</a></td></tr></tbody></table><pre><code>  d\n e</code></pre>';
    expect(await pastedMarkup(page)).toContain(markup);
    // In plain text the cells of a row are parted by tabs. The line break in the first cell
    // remains a line break, so that row takes up two lines.
    expect(await pasted(page)).toBe("1. 一\n   - 甲\n2. 二\na\tb\n一\n二\t三\n  d\n e");

    await page.locator("#list").click({ button: "right" });
    await item(page, "复制").click();
    expect(await pastedMarkup(page), "by the menu").toContain(markup);

    // The blank before "e" is indentation and has to survive, although it stands at the very
    // beginning of the copy.
    await select(page, " e", " e");
    await page.keyboard.press("ControlOrMeta+C");
    expect(await pasted(page), "code begins with its blanks").toBe(" e");
  });

  test("a word, a number or a line goes into the middle of a sentence", async ({ page }) => {
    // Gives the same copy in both its forms. The markup is read first, because `pasted` empties
    // the field and fills it again.
    const copied = async () => {
      await page.keyboard.press("ControlOrMeta+C");
      return [await pastedMarkup(page), await pasted(page)];
    };
    await select(page, "地图", "地图");
    // The bold type goes along, but not the list, the item or its number. With those, the word
    // would break the sentence that it is pasted into.
    expect(await copied()).toEqual(["<strong>地图</strong>", "地图"]);
    // This selects up to the beginning of the next line.
    await page.getByText("帽子").click({ clickCount: 3 });
    expect(await copied()).toEqual(["帽子", "帽子"]);
    // This bubble has two lines, and the click at a height of 16 pixels meets the first. The copy
    // must end before the second and bring no line break.
    await page.locator("#mine").click({ clickCount: 3, position: { x: 20, y: 16 } });
    expect(await copied(), "the first of two lines").toEqual(["好", "好"]);
    await page.evaluate(() =>
      modules.draw(document.getElementById("list")!, modules.mdActivity("一共 **1,106 元**")),
    );
    await page.locator("#list").click({ button: "right" });
    await item(page, "复制").click();
    expect(await pastedMarkup(page)).toBe("一共 <strong>1,106 元</strong>");
  });

  test("a selection over several messages has their lines, without faces and buttons", async ({ page }) => {
    await page.evaluate(() => {
      const area = document.querySelector<HTMLElement>(".wx-convb")!;
      const { draw, html } = modules;
      // As long conversations are drawn: in parts, of which only those in sight are laid out.
      const said = html`<div style="content-visibility:auto"><div class="wx-row"><span data-unsaid>晚</span><div class="cq-plain">${"一\n二"}</div><button type="button">重试</button></div></div>`;
      draw(area, html`${said}${said}`);
      getSelection()!.selectAllChildren(area);
    });
    await page.keyboard.press("ControlOrMeta+C");
    // The second message may not be laid out at all while it is out of sight, yet its lines have
    // to be in the copy like those of the first.
    expect(await pasted(page)).toBe("一\n二\n一\n二");
    // How many boxes lie around the lines is left open, but nothing else may stand between them,
    // neither a name nor a button.
    expect(await pastedMarkup(page)).toMatch(/^(?:<div>)+一<br>二(?:<\/?div>)+一<br>二(?:<\/div>)+$/);
  });

  test("a reply that begins with a poem or a letter is copied whole", async ({ page }) => {
    // None of these begins like the quoted question in `openConversation`, where a short name, a
    // colon and the words stand in a single plain line. A poem, a greeting over two lines, a text
    // that is nothing but a quote, and a bold heading are all part of what was said, and dropping
    // them would lose words.
    const texts = {
      "> 人生到处知何似\n> ——苏轼\n\n说的是**无常**": "人生到处知何似\n——苏轼\n\n说的是无常",
      "> 林女士：\n> 您好！\n\n发吗？": "林女士：\n您好！\n\n发吗？",
      "> 明天十点前交": "明天十点前交",
      "> **注意：** 周一闭馆\n\n周二去": "注意： 周一闭馆\n\n周二去",
    };
    for (const [text, copy] of Object.entries(texts)) {
      await page.evaluate((text) => {
        const { chatQuoteHTML, draw, mdActivity } = modules;
        draw(document.getElementById("list")!, chatQuoteHTML(text, mdActivity));
      }, text);
      await page.locator("#list").click({ button: "right" });
      await item(page, "复制").click();
      await expect.poll(() => pasted(page)).toBe(copy);
    }
  });

  test("a quote goes into the composer, can be read whole, and leaves with the message", async ({ page }) => {
    // Eighty characters, more than the fifty that the chip and the sent quote keep. The window
    // with the original has to show all of them.
    const long = "很长的话".repeat(20);
    await page.evaluate((long) => {
      modules.draw(document.getElementById("list")!, modules.mdActivity(long));
      const mentions = {
        grpAtName: () => "晚",
        grpMentionInsert(name: string) {
          document.querySelector<HTMLTextAreaElement>("#grp-input")!.value += `@${name} `;
        },
      };
      // Those of the groups' folder may come later, and don't know of this page.
      for (const [name, mine] of Object.entries(mentions))
        Object.defineProperty(window, name, { get: () => mine, set() {} });
    }, long);
    const input = page.locator("#grp-input");
    const chip = page.locator(".pc-quote");
    // Quoting the same person a second time replaces the quote, but the field must not get the
    // name again.
    for (let i = 0; i < 2; i++) {
      await input.focus();
      await page.locator("#list").click({ button: "right" });
      await item(page, "引用").click();
    }
    await expect(input, "mentioned once").toHaveValue("@晚 ");
    await expect(chip).toHaveText(`林晚：${long.slice(0, 50)}…`);

    await chip.getByTitle("点一下看原文").click();
    await expect(page.locator(".pc-quote-pop")).toHaveText(`林晚：${long}`);
    await page.keyboard.press("Escape");
    await expect(page.locator(".pc-quote-pop")).toHaveCount(0);

    const taken = await page.evaluate(() => {
      const answers = {};
      // Taking the quote does three things at once: it returns the lines that go before the
      // message, writes into `answers` which question and message are meant, and removes the chip.
      const quote = modules.pcQuoteTake(document.getElementById("grp-input")!, answers);
      return { quote, answers };
    });
    expect(taken).toEqual({ quote: `> 林晚：${long.slice(0, 50)}…\n\n`, answers: { qid: "q1", mid: "m1" } });
    await expect(chip).toHaveCount(0);

    await page.locator("#mine").click({ button: "right" });
    await item(page, "引用").click();
    // A quote is a single line, so the line break of the message has become a blank.
    await expect(chip).toHaveText("我：好 我带水");
    await chip.getByTitle("不引用了").click();
    await expect(chip).toHaveCount(0);
    // A quote that was taken back leaves an empty string, which can be put before a message
    // without changing it.
    expect(await page.evaluate(() => modules.pcQuoteTake(document.getElementById("grp-input")!))).toBe("");
  });

  test("a message in large type", async ({ page }) => {
    await page.locator("#mine").click({ button: "right" });
    await item(page, "放大阅读").click();
    await expect(page.locator(".pc-read-text")).toHaveText("好\n我带水", { useInnerText: true });
    await page.getByLabel("关闭").click();
    await expect(page.locator(".pc-read")).toHaveCount(0);
  });

  test("recalling stops at the first refusal", async ({ page, daemon }) => {
    const messages = "/api/a2a/groups/g%2F1/messages";
    // The general answer comes first and the refusal for message 2 after it, so that one address
    // differs from the rest. The slash in the group's id has to be encoded, or the path would have
    // one part more.
    await daemon.overrule({ path: `${messages}/*`, body: {} });
    await daemon.overrule({ path: `${messages}/2/recall`, status: 400, body: { error: "太久了" } });
    await page.locator("#mine").click({ button: "right" });
    await item(page, "撤回").click();
    await expect(page.locator(".toast-error")).toHaveText("太久了");
    // The messages are recalled one after the other. The first went through, the second was
    // refused, and number 3 must not have been asked for at all.
    expect((await daemon.requests(`${messages}/*`)).map(({ path }) => path)).toEqual([
      `${messages}/1/recall`,
      `${messages}/2/recall`,
    ]);
  });

  test("deleting asks first", async ({ page, daemon }) => {
    const messages = "/api/a2a/groups/g%2F1/messages/*";
    await daemon.overrule({ path: messages, body: {} });
    // The same steps with both answers: cancelling sends nothing, confirming sends one request for
    // each of the three messages in the bubble.
    for (const [answer, requests] of [
      ["取消", 0],
      ["删除", 3],
    ] as const) {
      await page.locator("#mine").click({ button: "right" });
      await item(page, "删除").click();
      await page.locator(".ui-modal-foot").getByText(answer).click();
      await expect.poll(async () => (await daemon.requests(messages)).length).toBe(requests);
    }
  });

  test("a message can be recalled for as long as the daemon says, also from an older drawing", async ({
    page,
  }) => {
    const offered = async () => {
      await page.locator("#mine").click({ button: "right" });
      const texts = await menu(page).getByRole("menuitem").allTextContents();
      await page.keyboard.press("Escape");
      return texts.includes("撤回");
    };
    // Read in the page just after the messages were drawn, so the bubble is as old as this moment
    // or slightly older. 115 seconds later it is still within the window, and 120 seconds later it
    // is past it.
    const start = await page.evaluate(() => Date.now());
    await page.clock.setFixedTime(start + 115_000);
    expect(await offered()).toBe(true);
    await page.clock.setFixedTime(start + 120_000);
    expect(await offered()).toBe(false);
    // The bubble isn't drawn again between these lines. The window therefore has to be looked up
    // when the menu opens, not when the message is drawn.
    await page.evaluate(() => modules.chatRecallWinSet({ recall_window_sec: 300 }));
    expect(await offered()).toBe(true);
  });

  test("a recalled text goes back into the composer, or to the clipboard when that is locked", async ({
    page,
  }) => {
    const input = page.locator("#grp-input");
    const edit = page.getByText("重新编辑");
    // Ends in blanks and an empty line. Those are dropped, and the recalled text begins on a new
    // line behind what was already written.
    await input.fill("还有  \n ");
    await edit.click();
    await expect(input).toHaveValue("还有\n三点见");
    await expect(input).toBeFocused();
    await input.evaluate((input: HTMLTextAreaElement) => {
      // A field that is locked can't take the text. It must not be lost then, and so it goes to
      // the clipboard.
      input.readOnly = true;
    });
    await edit.click();
    await expect(page.locator(".toast")).toHaveText("输入框现在不能打字，原文已复制");
    await input.evaluate((input: HTMLTextAreaElement) => {
      input.readOnly = false;
    });
    expect(await pasted(page)).toBe("三点见");
  });
});

test("another window shows the quote that goes along, and loses it when it has gone", async ({ page }) => {
  const address = "/#/chat/chenyu0000000000000000";
  await page.goto(address);
  // A second page of the same context shares its storage with the first, as two windows of one
  // browser do.
  const other = await page.context().newPage();
  await other.goto(address);
  // The other window has to be ready before the quote is chosen in the first.
  await expect(other.locator("#a2a-direct-input")).toBeVisible();
  await page.locator(".wx-row.them .wx-bubble", { hasText: "走这条" }).click({ button: "right" });
  await item(page, "引用").click();
  await expect(other.locator(".pc-quote")).toContainText("陈屿：");
  await other.locator("#a2a-direct-input").fill("好");
  await other.locator("#a2a-direct-input").press("Enter");
  // The message was sent from the second window, and the chip has to go from the first as well.
  // Left there, it would go out again with the next message.
  await expect(page.locator(".pc-quote")).toHaveCount(0);
});

test("what is recalled meanwhile, here or elsewhere, doesn't go out once more in a quote", async ({
  page,
}) => {
  const conversation = "/api/a2a/conversations/chenyu0000000000000000";
  await page.goto("/#/chat/chenyu0000000000000000");
  // Sent past the page, by a direct request, and later recalled in the same way. To the page this
  // looks like something done on another device, which it has to learn from the daemon.
  await page.request.post(`${conversation}/send`, { data: { body: "卡号 6222" } });
  await page.locator("#a2a-body").getByText("卡号 6222").click({ button: "right" });
  await item(page, "引用").click();
  await expect(page.locator(".pc-quote")).toContainText("卡号 6222");
  // The message just sent is the last of the conversation, and its id is needed for the recall.
  const { messages } = await (await page.request.get(conversation)).json();
  await page.request.post(`${conversation}/messages/${messages.at(-1).id}/recall`);
  await expect(page.getByText("你撤回了一条消息")).toBeVisible();
  await expect(page.locator(".pc-quote")).toHaveCount(0);
});

test("a refused message comes back as it was typed, also if it begins like a quote", async ({
  page,
  daemon,
}) => {
  daemon.troubled = true;
  const path = "/api/autonomy/chat";
  await daemon.overrule({ method: "POST", path, status: 409 });
  await page.goto("/#/chat");
  const input = page.locator("#vozud-input");
  // 99 characters, more than the fifty that a chip keeps. If a refused text were taken apart into
  // a quote and a message, this one would come back shortened.
  const long = "这是王姐上周说的原话，".repeat(9);
  const texts = [`> 王姐：${long}\n\n照这个回她`, "> 王姐：六点见\n> 带上伞\n\n好吗", "> 王姐：六点见\n好吗"];
  for (const [i, typed] of texts.entries()) {
    await input.fill(typed);
    await input.press("Enter");
    // Until the request has gone out, the field still holds the text simply because nothing was
    // sent. Counting the requests first makes sure that the text seen below is the one that came
    // back.
    await expect.poll(async () => (await daemon.requests(path)).filter(isPost).length).toBe(i + 1);
    await expect(input).toHaveValue(typed);
    await expect(page.locator(".pc-quote")).toHaveCount(0);
  }
});

test("a message answers one question at most, and a quick reply is never left for the next", async ({
  page,
}) => {
  await openConversation(page);
  const answered = await page.evaluate(() => {
    const quick = { qid: "quick", mid: "" };
    const chosen = { qid: "chosen", mid: "" };
    // Three rounds with less to go by each time: a reply that was chosen together with a quote,
    // then the quote alone, then neither. The order of preference is chosen, quoted, quick.
    const answers = [chosen, null, null].map((reply, i) => {
      // A new waiting reply for every round. The function below hands it out once, and the length
      // tells afterwards whether it was taken. It has to be gone in the first two rounds too,
      // where it isn't used, or it would attach itself to the next message.
      const waiting = [quick];
      Object.assign(window, { matterQuickTake: () => waiting.pop() ?? null });
      const reference = modules.chatReplyOf(reply, i < 2 ? { qid: "quoted" } : {});
      return [reference?.qid, waiting.length];
    });
    return answers;
  });
  expect(answered).toEqual([
    ["chosen", 0],
    ["quoted", 0],
    ["quick", 0],
  ]);
});

test("a message about a matter is copied and quoted without what only leads there", async ({ page }) => {
  await page.goto("/#/s/vozud:everything");
  const message = page.locator(".matter-say", { hasText: "查看事项" }).last();
  // A few characters from the start are enough to recognize the message. They go into a regular
  // expression below, where punctuation would have a meaning of its own.
  const words = (await message.locator("p").first().innerText()).slice(0, 8);
  const input = page.locator("#vozud-input");
  await message.click({ button: "right", position: { x: 20, y: 12 } });
  await item(page, "复制").click();
  await input.press("ControlOrMeta+V");
  await expect(input).toHaveValue(new RegExp(words));
  // The link to the matter and the line on its origin help only inside the panel, so neither may
  // be in the copy.
  await expect(input).not.toHaveValue(/查看事项|来自：/);
  await message.click({ button: "right", position: { x: 20, y: 12 } });
  await item(page, "引用").click();
  const quote = page.locator(".composer", { has: input });
  await expect(quote).toContainText(words.slice(0, 4));
  await expect(quote).not.toContainText("查看事项");
});

test("the owner's own rows out of a spreadsheet have columns, in large type too, and tabs when they are copied", async ({
  page,
}) => {
  const text = "看看：\n杯子\t560\t0\n盘子\t25\t12\n谢谢";
  await page.goto("/#/chat/__vozud__");
  const composer = page.locator("#vozud-input");
  await composer.fill(text);
  await composer.press("Enter");
  const bubble = page.locator("#vozud-body .me .wx-bubble").last();
  const large = page.locator(".pc-read-text");
  await expect(bubble.getByRole("cell")).toHaveText(["杯子", "560", "0", "盘子", "25", "12"]);
  await bubble.click({ button: "right" });
  await item(page, "放大阅读").click();
  await expect(large.getByRole("cell")).toHaveText(["杯子", "560", "0", "盘子", "25", "12"]);
  // Selecting everything in the large view has to stay within the message, since the copy is
  // compared with the whole text that was sent, tabs and line breaks included.
  await page.keyboard.press("ControlOrMeta+A");
  await page.keyboard.press("ControlOrMeta+C");
  await page.keyboard.press("Escape");
  await composer.press("ControlOrMeta+V");
  await expect(composer).toHaveValue(text);
  // Emptied so that the second copy, by the menu of the bubble, is compared by itself and not
  // appended to the first.
  await composer.fill("");
  await bubble.click({ button: "right" });
  await item(page, "复制").click();
  await composer.press("ControlOrMeta+V");
  await expect(composer).toHaveValue(text);
});

test("rows out of a spreadsheet have columns though the parts of a sum are set in", async ({ page }) => {
  await page.goto("/#/chat/__vozud__");
  const composer = page.locator("#vozud-input");
  // Each case has the words by which its bubble is found, the text, and the cells in reading
  // order. The two blanks before "现金" and the four before "房租" are no reason to take the rows for
  // code. Trailing tabs make empty cells, while "这个月：" has no tab and stays outside the table.
  for (const [begin, text, cells] of [
    [
      "流动资产",
      "流动资产\t\t\n  现金\t560\t0\n  存货\t25\t12%",
      ["流动资产", "", "", "现金", "560", "0", "存货", "25", "12%"],
    ],
    ["这个月", "这个月：\n    房租\t¥3,000.50\n    水电\t-", ["房租", "¥3,000.50", "水电", "-"]],
  ] as const) {
    await composer.fill(text);
    await composer.press("Enter");
    // Messages of earlier rounds are still in the conversation, so the bubble is looked up by its
    // words.
    const bubble = page.locator("#vozud-body .me .wx-bubble").filter({ hasText: begin });
    await expect(bubble.getByRole("cell")).toHaveText([...cells]);
  }
});

test("code that one has sent keeps its indentation, whatever stands behind its tabs", async ({ page }) => {
  await page.goto("/#/chat/__vozud__");
  const composer = page.locator("#vozud-input");
  // Here tabs stand before comments, and the lines are set in as code is. Such a text must not
  // become a table, in contrast to the sums in the test before.
  for (const [begin, rest] of [
    ["int a;", "\t// 一\n  int b;\t// 二"],
    ["list = {", "\n    a: 1,\t// 一\n    b: 2,\t// 二\n}"],
  ] as const) {
    await composer.fill(begin + rest);
    await composer.press("Enter");
    const bubble = page.locator("#vozud-body .me .wx-bubble").filter({ hasText: begin });
    await expect(bubble).toBeVisible();
    // `toHaveText` treats every run of blanks as one and would not notice lost indentation, so the
    // text is compared character by character.
    expect(await bubble.innerText()).toBe(begin + rest);
  }
});

test("the last line of a conversation is copied without the panel below it", async ({ page }) => {
  await page.goto("/#/chat/g_hike0000000000000000000000000000");
  // Three clicks select up to the beginning of whatever comes next. After the last message that is
  // something of the panel, which must not reach the clipboard.
  await page.locator(".wx-convb").getByText("带够水，山上没有店").click({ clickCount: 3 });
  await page.keyboard.press("ControlOrMeta+C");
  expect(await pastedMarkup(page)).toBe("带够水，山上没有店");
});

test("what is folded up or hidden in a message stays out of other people's mail", async ({ page }) => {
  await page.goto("/#/s/vozud:everything");
  const reminder = page.locator(".dmr").last();
  for (const message of [page.locator(".scn-run"), reminder]) {
    // Selects everything in the message, including parts that are folded up or hidden and so
    // aren't visible to the person who copies.
    await message.evaluate((message) => getSelection()!.selectAllChildren(message));
    await page.keyboard.press("ControlOrMeta+C");
    const markup = await pastedMarkup(page);
    // The first paragraph has to be there, or an empty copy would pass the check for unwanted
    // words below.
    expect(markup).toContain(await message.locator("p").first().innerText());
    expect(markup).not.toMatch(/你点开始时同意|已回复|去处理/);
  }
  await reminder.locator("p").last().click({ clickCount: 3 });
  await page.keyboard.press("ControlOrMeta+C");
  expect(await pastedMarkup(page)).toBe("<b>何雨桐</b> 想借你的梯子，周末用");
});

// Both layouts run the same test. Their fields differ in an "m-" before the id, so the selectors
// below name both.
for (const [layout, options] of Object.entries({ desktop, phone }))
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("the Vozud quotes only its owner, while it is writing and after", async ({ page, daemon }) => {
      await page.goto("/#/chat/__vozud__");
      await daemon.play("chat.hold", { at: "writing" });
      // The first line looks like a quote with a name and a colon, but "结论" is no speaker. It has
      // to stay an ordinary block quote of the answer.
      await daemon.play("chat.next", { text: "> 结论：周六去\n\n周日有雨" });
      await page.locator("#vozud-input, #m-vozud-input").fill("哪天去？");
      await page.getByRole("button", { name: "发送", exact: true }).click();
      const written = page.locator("#vozud-stream-text, #m-vozud-stream-text");
      // Shows a part of the answer while the turn is held, so the text being written can be
      // checked before the finished message takes its place.
      await daemon.play("chat.push", { type: "text", text: "> 结论：周六去\n\n周日" });
      await expect(written.locator("blockquote")).toHaveText("结论：周六去");
      await daemon.play("chat.release");
      await expect(written).toHaveCount(0);
      const last = page.locator(".them .ma-bubble").last();
      await expect(last.locator("blockquote")).toHaveText("结论：周六去");
      await expect(last).toContainText("周日有雨");
      // The same form with "我" in front is a quote of the owner, and it is drawn as such.
      await daemon.play("chat.say", { dir: "out", body: "> 我：哪天去？\n\n周六" });
      await expect(last.locator(".cq-block")).toHaveText("我：哪天去？");
    });
  });

test("only a short answer on its brain leads to the settings, and that is never copied", async ({
  page,
  daemon,
}) => {
  // Both texts mention an API key. The first is short and says that something is missing, so it
  // gets a link to the settings. The second runs to well over a hundred characters and only talks
  // about keys, so it gets none.
  const answers: [text: string, leads: number][] = [
    ["我的大脑还没连上。\n配一个 API key 就好。", 1],
    [`API key 是你的钥匙，别贴到群里。${"用完就作废，再要一把新的。".repeat(9)}`, 0],
  ];
  await page.goto("/#/chat");
  for (const [body, leads] of answers) {
    await daemon.play("chat.say", { dir: "out", body });
    const last = page.locator(".them .ma-bubble").last();
    await expect(last).toContainText(body.split("\n")[0]!);
    await expect(last.getByRole("link", { name: "去设置" })).toHaveCount(leads);
    await last.click({ button: "right", position: { x: 20, y: 12 } });
    await item(page, "复制").click();
    await page.locator("#vozud-input").fill("");
    await page.locator("#vozud-input").press("ControlOrMeta+V");
    // The link stands in the bubble of the first answer, but the copy has to be exactly the words
    // that were said.
    await expect(page.locator("#vozud-input")).toHaveValue(body);
  }
});

test("only a few messages can be recalled", async ({ page }) => {
  await openConversation(page);
  const now = new Date().toISOString();
  const message = { id: "1", dir: "out", ts: now };
  // Each case changes a message that can be recalled in one respect and tells whether it still can
  // be. The last has a time that can't be parsed, so its age is unknown and the answer has to be
  // no.
  const cases: [object, boolean][] = [
    [{}, true],
    [{ type: "text", status: "sent", by: "vozud" }, true],
    [{ dir: "in" }, false],
    [{ recalled: true }, false],
    [{ type: "card" }, false],
    [{ status: "error" }, false],
    [{ ts: "gestern" }, false],
  ];
  for (const [difference, can] of cases) {
    const did = await page.evaluate((m) => modules.chatCanRecall(m), { ...message, ...difference });
    expect(did, JSON.stringify(difference)).toBe(can);
  }
});

test.describe("the clipboard is reached", () => {
  const copy = (page: Page) => page.evaluate(() => modules.qzCopy("名片"));
  /** Takes ways away, as browsers do outside a secure page or without a click. */
  const without = (page: Page, ...names: ("command" | "clipboard")[]) =>
    page.evaluate((names) => {
      if (names.includes("command")) document.execCommand = () => false;
      // The property is defined on `navigator` itself and hides the one that it inherits, which
      // has no setter and could not simply be overwritten.
      if (names.includes("clipboard")) Object.defineProperty(navigator, "clipboard", { value: undefined });
    }, names);

  test("through the Android app", async ({ page }) => {
    // Has to come before the conversation is opened, so that the page already finds the app when
    // it loads.
    const app = await insideAndroidApp(page);
    await openConversation(page);
    expect(await copy(page)).toBe(true);
    expect(app.calls).toContainEqual(["copyText", "名片"]);
  });

  test("by the browser's command, which leaves the focus where it was", async ({ page }) => {
    await openConversation(page);
    // Without the clipboard object the browser's command is left. The field that was in use has to
    // have the focus again afterwards, so that the owner can go on typing.
    await without(page, "clipboard");
    await page.locator("#grp-input").focus();
    expect(await copy(page)).toBe(true);
    await expect(page.locator("#grp-input")).toBeFocused();
    expect(await pasted(page)).toBe("名片");
  });

  test("by the browser's clipboard", async ({ page, context }) => {
    // Headless browsers refuse access to the clipboard unless the context has been given the right
    // to it.
    await context.grantPermissions(["clipboard-read", "clipboard-write"]);
    await openConversation(page);
    await without(page, "command");
    expect(await copy(page)).toBe(true);
    expect(await pasted(page)).toBe("名片");
  });

  test("by the daemon, or not at all", async ({ page, daemon }) => {
    await openConversation(page);
    // With both ways of the browser gone, the text goes to the daemon. When that refuses as well,
    // the result has to be false, so that nobody is told of a copy that wasn't made.
    await without(page, "command", "clipboard");
    await daemon.overrule({ path: "/api/system/clipboard", body: {} });
    expect(await copy(page)).toBe(true);
    expect(await daemon.requests("/api/system/clipboard")).toMatchObject([{ body: { text: "名片" } }]);
    await daemon.overrule({ path: "/api/system/clipboard", status: 403 });
    expect(await copy(page)).toBe(false);
  });

  test("never with an empty text, which would take away what is there", async ({ page }) => {
    await openConversation(page);
    // Fills the clipboard first. The blank text is then refused, and the paste at the end shows
    // that the earlier one is still there.
    expect(await copy(page)).toBe(true);
    expect(await page.evaluate(() => modules.qzCopy(" \n"))).toBe(false);
    expect(await pasted(page)).toBe("名片");
  });
});
