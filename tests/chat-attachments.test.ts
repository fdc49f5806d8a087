// Everything that travels with a message: files on their way into a composer, pictures and cards in bubbles, messages
// that couldn't be sent, and emoji.

import type { Locator, Page } from "@playwright/test";
import { groupMergeBatches } from "../web/chat/message/group-batches";
import type { Daemon } from "./daemon";
import { openFile } from "./files-open";
import { insideAndroidApp } from "./host-shells";
import { withModules } from "./modules";
import { expect, follow, phone, test } from "./panel";

/**
 * withModules makes these available in the page, so only callbacks that run there may use them.
 * The offline bar and the share-in module are loaded by openComposer as well but have no type
 * here, as no callback calls them by name.
 */
declare const modules: typeof import("../web/chat/message/attachments") &
  typeof import("../web/chat/composer/copied-message") &
  typeof import("../web/chat/composer/emoji") &
  typeof import("../web/chat/message/people-attachments") &
  typeof import("../web/chat/composer/send-failures") &
  typeof import("../web/chat/composer/tray") &
  typeof import("../web/core/markup");

/** One pixel. */
const PICTURE =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==";
/**
 * Limits count in powers of two: a file of 12 * MB bytes is reported as 12.0MB.
 */
const MB = 1024 * 1024;

/** The panel with a conversation of any kind: an empty message area and a composer whose tray has this key. */
async function openComposer(page: Page, key: string): Promise<void> {
  // Asked for before the navigation. Every later callback that reads `modules` relies on this
  // call, so a test that skips openComposer can't use them.
  await withModules(
    page,
    "chat/message/attachments",
    "chat/composer/copied-message",
    "chat/composer/emoji",
    "core/frame/offline-bar",
    "chat/message/people-attachments",
    "chat/composer/send-failures",
    "chat/composer/share-in",
    "chat/composer/tray",
    "core/markup",
  );
  await page.goto("/#/following");
  // Whatever the page itself has to draw is there.
  await page.getByText(/^关注了/).waitFor();
  // Drawn last, after the page's own content has arrived; otherwise a late drawing of the page
  // could replace the composer.
  await drawComposer(page, key);
}

/**
 * Draws the composer from scratch, also over an earlier one. Waiting files are kept under their
 * key outside these elements, which is why a second call with the same key shows them again. The
 * key is handed over as an argument because the callback runs in the browser and can't see
 * variables of the test.
 */
function drawComposer(page: Page, key: string): Promise<void> {
  return page.evaluate((key) => {
    const { draw, html, ...m } = modules;
    // The phone's layout has its own screen element; elsewhere the general view is used.
    draw(
      document.querySelector("#m-screen") ?? document.querySelector("#view")!,
      html`<div id="messages"></div><div class="composer" id="box"><div class="cimg-tray" id="cimg-tray-${key}"></div>
        <textarea id="typed" data-draft-key="peer:a"></textarea>${m.chatImgBtnHTML(key)}${m.chatFileBtnHTML(key)}${m.chatEmojiBtnHTML("typed")}
        <div class="mc-panel">${m.chatEmojiTileHTML("typed")}</div></div>`,
    );
    // Wiring comes after drawing, as it looks for the new elements by their ids. The tray is then
    // filled with whatever the key already holds.
    m.chatImgWire(key, "typed", "box");
    m.chatImgRenderTray(key);
  }, key);
}

/** Name, type and size of a file; a picture of this width when it has one. */
type Sample = [name: string, type: string, size: number];

/** Drops files onto the composer. */
function drop(page: Page, files: Sample[]): Promise<void> {
  // A File can't be passed to the browser, so its description travels and the page makes up the
  // content: zeros of the wanted size. That also spares sending tens of megabytes for the cases of
  // large files.
  return page.evaluate((files) => {
    const dataTransfer = new DataTransfer();
    for (const [name, type, size] of files)
      dataTransfer.items.add(new File([new Uint8Array(size)], name, { type }));
    // The event starts at the text field and bubbles, so a listener on the box around it hears it
    // too.
    document.querySelector("#typed")!.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true }));
  }, files);
}

const thumbnails = (page: Page) => page.locator(".cimg-thumb img");
/**
 * Gives the tips of everything in the tray, such as "山.png · 1KB", in the order in which it
 * stands. Unlike the thumbnails it includes files that aren't pictures. It reads once and doesn't
 * wait, so callers poll where the files may still be on their way.
 */
const waiting = (page: Page) =>
  page
    .locator(".cimg-item [data-no-i18n][title]")
    .evaluateAll((all) => all.map((one) => one.getAttribute("title")));

test("a composer takes what the daemon will take, and says why it refuses the rest", async ({ page }) => {
  const png = (name: string, size: number): Sample => [name, "image/png", size];
  const pdf = (name: string, size: number): Sample => [name, "application/pdf", size];
  // Each is below the limit for one picture, but four make 36MB. Three make 27MB and fit under 30,
  // so the fourth is the one refused.
  const nine = ["a.png", "b.png", "c.png", "d.png"].map((name) => png(name, 9 * MB));
  // One more than the six that fit, and the last has no name at all.
  const seven = ["1.png", "2.png", "3.png", "4.png", "5.png", "6.png", ""].map((name) => png(name, 1));
  // Limits and wording hang on the key. For vozud a PDF of 12MB passes where a picture of 12MB is
  // refused, and a PDF may have up to 50MB; in mg:1 the limit for a single one is 10MB. A refused
  // file doesn't keep the others of the same drop out. A null refusal means that no message is
  // checked.
  const cases: [key: string, files: Sample[], taken: number, refusal: string | null][] = [
    ["vozud", seven, 6, "一次最多 6 个"],
    ["vozud", [png("大.png", 12 * MB), pdf("大.pdf", 12 * MB)], 1, "大.png 12.0MB，超过单张 10.0MB"],
    ["vozud", [pdf("影.pdf", 51 * MB)], 0, "影.pdf 51.0MB，超过单个 50.0MB"],
    ["vozud", nine, 3, "图片加起来超过 30.0MB 了"],
    ["vozud", [pdf("空.pdf", 0), pdf("小.pdf", 200)], 1, "空.pdf是空的"],
    ["mg:1", [png("大.png", 12 * MB), png("小.png", 1)], 1, "大.png 12.0MB，超过单个 10.0MB"],
    ["p:lin", nine, 3, "加起来超过 30.0MB 了"],
    ["ag:译者", [pdf("a.pdf", MB)], 1, null],
  ];
  await openComposer(page, "vozud");
  for (const [key, files, taken, refusal] of cases) {
    await drawComposer(page, key);
    await drop(page, files);
    const name = `${files.length} × ${files[0]![0]} for ${key}`;
    await expect(page.locator(".cimg-item"), name).toHaveCount(taken);
    if (refusal) await expect(page.locator(".toast").last(), name).toHaveText(refusal);
    // Several cases in a row use the same key, and its files outlive a new drawing. Without
    // clearing, the next count would include them, and an old message could pass for the new one.
    await page.evaluate((key) => {
      modules.chatImgClear(key);
      for (const toast of document.querySelectorAll(".toast")) toast.remove();
    }, key);
  }
});

test("waiting files can be looked at, removed and sent, and survive a redrawn composer", async ({ page }) => {
  await openComposer(page, "vozud");
  const choose = async (button: string, files: Parameters<typeof page.setInputFiles>[1]) => {
    // The wait has to begin before the click, or the chooser could open unnoticed.
    const [chooser] = await Promise.all([page.waitForEvent("filechooser"), page.getByTitle(button).click()]);
    await chooser.setFiles(files);
  };
  const picture = Buffer.from(PICTURE, "base64");
  await choose("发送文件", [
    { name: "山.png", mimeType: "image/png", buffer: picture },
    { name: "老图.bmp", mimeType: "image/bmp", buffer: Buffer.from("bmp") },
  ]);
  // Both files together have fewer than 1024 bytes, and the sum is still shown as 1KB, not as
  // nothing.
  await expect(page.locator(".cimg-sum")).toHaveText("2/6 个 · 1KB");
  // The same file again is another attachment.
  await choose("发送图片", { name: "山.png", mimeType: "image/png", buffer: picture });
  // Three files wait but only two have a thumbnail: the BMP is treated as a plain file, which the
  // payload below confirms.
  await expect(thumbnails(page)).toHaveCount(2);
  // Takes away the first 山.png. The BMP and the second 山.png stay, in this order, also after the
  // composer is drawn anew.
  await page.getByTitle("移除").first().click();
  await drawComposer(page, "vozud");
  expect(await waiting(page)).toEqual(["老图.bmp · 1KB", "山.png · 1KB"]);
  expect(
    await page.evaluate(() => modules.chatOwnerAttPayload(modules.chatImgSnapshot("vozud"))),
    "a picture that no model reads goes as a file",
  ).toEqual({
    images: [{ name: "山.png", data: PICTURE }],
    files: [{ name: "老图.bmp", data: Buffer.from("bmp").toString("base64") }],
  });

  await thumbnails(page).click();
  const large = page.getByRole("dialog").getByAltText("山.png");
  await expect(large).toBeVisible();
  // Going back closes the large picture and leaves the address as it was, so the open viewer has
  // to have a history entry of its own.
  await page.goBack();
  await expect(large).toHaveCount(0);
  await expect(page).toHaveURL(/#\/following$/);
  await thumbnails(page).click();
  await page.keyboard.press("Escape");
  await expect(large).toHaveCount(0);
  await expect(page.locator("textarea[data-draft-key]"), "the next letter").toBeFocused();
});

test("people get a photo without its place, and the Vozud as it is", async ({ page }) => {
  // As phones write it: how to turn the photo, then 31° 13′ 49″ N. A preview inside it says so again.
  const turned =
    "45786966 0000 4d4d002a00000008 0002 011200030000000100060000 882500040000000100000026 00000000";
  const place =
    "0002 00010002000000024e000000 000200050000000300000044 00000000 0000001f000000010000000d000000010000003100000001";
  // The same block goes in twice, once for the photo and once for its preview, so cleaning just
  // the first would leave the place in the file.
  const photoWith = (place: string) =>
    Buffer.from(`ffd8 ffe10064 ${turned}${place} ffe10064 ${turned}${place} ffd9`.replaceAll(" ", ""), "hex");
  const photo = photoWith(place);
  // Every digit becomes a zero and the spaces stay, so the length is the same. What people get is
  // thus expected to have the place blanked, not cut out, with the part about turning left alone.
  const without = photoWith(place.replace(/\w/g, "0"));

  await openComposer(page, "vozud");
  // One key of each kind of conversation. The expression below matches p:, g:, mp: and mg:, which
  // are people and groups. It doesn't match vozud or mag:译者, because after the optional m there
  // has to be p or g and then a colon.
  for (const key of ["vozud", "mag:译者", "p:lin", "mp:lin", "g:1", "mg:1"]) {
    await drawComposer(page, key);
    const [chooser] = await Promise.all([
      page.waitForEvent("filechooser"),
      page.getByTitle("发送文件").click(),
    ]);
    await chooser.setFiles({ name: "IMG_1.JPG", mimeType: "image/jpeg", buffer: photo });
    // Reading a file goes on after it was chosen. Without waiting for `read`, the upload could be
    // put together before its data is there.
    const sent = await page.evaluate(async (key) => {
      const [item] = modules.chatImgSnapshot(key);
      await item!.read;
      return modules.uploadOf(item!);
    }, key);
    const data = (/^m?[pg]:/.test(key) ? without : photo).toString("base64");
    expect(sent, key).toEqual({ name: "IMG_1.JPG", data });
  }
});

test("a copied message is pasted with all its pictures, other pictures as themselves", async ({
  page,
  context,
  daemon,
}) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await openComposer(page, "vozud");
  // The sizes become part of the addresses and names, so each picture can be told from the others
  // after the paste.
  const copy = (text: string, sizes: string[]) =>
    page.evaluate(
      ([text, sizes]) =>
        modules.chatCopyMsg(
          text,
          sizes.map((size) => ({ url: `/api/autonomy/chat/images/photo-${size}-1`, name: `${size}.png` })),
        ),
      [text, sizes] as const,
    );
  // Empties the text and the tray first, so what is found afterwards comes from this paste alone.
  const paste = async () => {
    await page.locator("#typed").fill("");
    await page.evaluate(() => modules.chatImgClear("vozud"));
    await page.locator("#typed").press("ControlOrMeta+V");
  };
  expect(await copy("两张照片", ["90x60", "30x50"])).toBe(true);
  // One of the two pictures is kept back, so the tray has to say that something is still loading
  // and mustn't look complete.
  await daemon.overrule({ path: "/api/autonomy/chat/images/photo-30x50-1", held: true });
  await paste();
  await expect(page.locator(".cimg-tray")).toHaveText("载入中…");
  await daemon.release();
  await expect(thumbnails(page)).toHaveCount(2);
  await expect(page.locator(".cimg-tray")).not.toContainText("载入中…");
  await expect(page.locator("#typed")).toHaveValue("两张照片");
  // The first word of each tip is the name. The order is that of the message, although the second
  // picture came later than the first.
  expect((await waiting(page)).map((tip) => tip!.split(" ")[0])).toEqual(["90x60.png", "30x50.png"]);

  await copy("", ["90x60"]);
  await paste();
  await expect(thumbnails(page)).toHaveAttribute("alt", "90x60.png");

  // Something else has reached the clipboard since: a screenshot of the same size.
  await page.evaluate(async () => {
    // Drawn at 90 by 60, the size of the picture copied before. A page that went by the size, or
    // by its memory of the last copy, would paste the old picture instead of this one.
    const canvas = Object.assign(document.createElement("canvas"), { width: 90, height: 60 });
    canvas.getContext("2d")!.fillRect(0, 0, 40, 40);
    const blob = await new Promise<Blob>((done) => canvas.toBlob((png) => done(png!)));
    await navigator.clipboard.write([new ClipboardItem({ "image/png": blob })]);
  });
  await paste();
  await expect(thumbnails(page)).toHaveCount(1);
  expect((await waiting(page))[0]).toMatch(/^截图-\d{14}\.png · 1KB$/);

  // A copy without pictures must not bring back those of an earlier one.
  await copy("只有字", []);
  await paste();
  await expect(page.locator("#typed")).toHaveValue("只有字");
  await expect(thumbnails(page)).toHaveCount(0);
});

test("cells are pasted as their text, and pictures as pictures", async ({ page, context }) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await openComposer(page, "vozud");
  const cells = "<table><tr><td>林晚</td><td>1200</td></tr></table>";
  const picture = '<img src="https://example.com/a.png" alt="山">';
  // In each case the clipboard holds a PNG too, so the page has to decide by what lies beside it.
  // Cells count as text and their picture is dropped. An image element counts as a picture, and
  // neither its address nor a lone space is typed into the field.
  const copied: Record<string, [html: string, text: string, typed: string, pictures: number]> = {
    "cells of a spreadsheet": [cells, "林晚\t1200", "林晚\t1200", 0],
    "a picture on a web page": [picture, "", "", 1],
    "one with its address": [picture, "https://example.com/a.png", "", 1],
    "a picture in a document": [`<p>${picture}&nbsp;</p>`, " ", "", 1],
    "a screenshot": ["", "", "", 1],
  };
  for (const [what, [html, text, typed, pictures]] of Object.entries(copied)) {
    await page.evaluate(
      async ([html, text, picture]) => {
        const png = await fetch(`data:image/png;base64,${picture}`).then((it) => it.blob());
        // Empty strings are filtered out, so the type is missing from the clipboard altogether.
        // For the screenshot only the PNG is left.
        const beside = Object.entries({ "text/html": html, "text/plain": text }).filter(([, it]) => it);
        await navigator.clipboard.write([
          new ClipboardItem({ "image/png": png, ...Object.fromEntries(beside) }),
        ]);
        modules.chatImgClear("vozud");
      },
      [html, text, PICTURE] as const,
    );
    await page.locator("#typed").fill("");
    await page.locator("#typed").press("ControlOrMeta+V");
    await expect(thumbnails(page), what).toHaveCount(pictures);
    await expect(page.locator("#typed"), what).toHaveValue(typed);
  }
});

test("a screenshot that is pasted before its conversation is there waits in its composer", async ({
  page,
  context,
  daemon,
}) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  const conversation = "/api/a2a/conversations/chenyu0000000000000000";
  // While this answer is held the conversation has no composer of its own, and the keys go to the
  // field #type-ahead.
  await daemon.overrule({ method: "GET", path: `${conversation}*`, held: true });
  await page.goto("/#/chat");
  await page.evaluate(async (picture) => {
    const png = await fetch(`data:image/png;base64,${picture}`).then((it) => it.blob());
    await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
  }, PICTURE);
  await page.locator("#wx-rows").getByText("陈屿", { exact: true }).click();
  await expect(page.locator("#type-ahead")).toBeFocused();
  await page.keyboard.press("ControlOrMeta+V");
  await page.keyboard.type("看这个");
  // With a file waiting, Enter must not send. It ends up as a line break after the text, as the
  // value below shows, so the words can't leave without their picture.
  await page.keyboard.press("Enter");
  await daemon.clear();
  await expect(page.locator("#a2a-direct-input")).toHaveValue("看这个\n");
  await expect(thumbnails(page)).toHaveCount(1);
  expect(await daemon.requests(`${conversation}/send`), "nothing goes without it").toEqual([]);

  // Now the owner leaves before the conversation has come. The file has no composer to go to, and
  // the message has to name the person it was meant for, not the one who is open now.
  await daemon.overrule({ method: "GET", path: "/api/a2a/conversations/linwan*", held: true });
  await page.locator("#wx-rows").getByText("林晚", { exact: true }).click();
  await expect(page.locator("#type-ahead")).toBeFocused();
  await page.keyboard.press("ControlOrMeta+V");
  await page.locator("#wx-rows").getByText("陈屿", { exact: true }).click();
  await expect(page.locator(".toast-error")).toHaveText("贴给「林晚」的文件没留住，再贴一次");
});

test("what a bubble holds decides its form", async ({ page }) => {
  await openComposer(page, "vozud");
  // Everything is drawn and measured in one call in the page and comes back as plain strings, so
  // the expected table below can be compared as a whole.
  const results = await page.evaluate(() => {
    const { chatAttsBubbleInner, chatOwnerBubbleInner, draw, html } = modules;
    const host = document.querySelector("#messages")!;
    const picture = {
      name: "a.png",
      url: "/api/autonomy/chat/images/photo-40x30-1",
      image: true,
      w: 40,
      h: 30,
    };
    // A picture that hasn't arrived yet: 6 parts of 14 are there. Its size of 5,452,595 bytes is
    // 5.2MB when divided by 1024 twice.
    const arriving = {
      ...picture,
      pending: true,
      prog: { got: 6, total: 14, stalled: false },
      size: 5_452_595,
    };
    const file = { name: "b.pdf", url: "/api/x" };
    const words = html`<p>文字</p>`;
    // Turns a bubble into one line: the classes of its parts in order, joined by plus signs, then
    // a bar and the bubble's own class. "cimg-grid one| cimg-only" is a single grid in a bubble
    // that holds just pictures. The class after the bar starts with a space, so it can be appended
    // to others.
    const look = ({ html, cls }: ReturnType<typeof chatAttsBubbleInner>) => {
      draw(host, html);
      const parts = [...host.children].map((part) => (part.matches("p") ? "text" : part.className));
      return [parts.join(" + "), cls].join("|");
    };
    // Pictures that are there come first in a grid, and one that is still arriving is drawn like a
    // file. The null in the batch leaves no part behind. Once there is text or more than one file,
    // the bubble has no special class.
    return {
      "one picture": look(chatOwnerBubbleInner([picture], [], html``)),
      "one file": look(chatOwnerBubbleInner([], [file], html``)),
      "two files": look(chatOwnerBubbleInner([], [file, file], html``)),
      "picture, text and file": look(chatOwnerBubbleInner([picture], [file], words)),
      "arriving picture": look(chatAttsBubbleInner([arriving], html``)),
      "batch with text": look(chatAttsBubbleInner([file, arriving, null, picture, picture], words)),
      "batch of pictures": look(chatAttsBubbleInner([picture, picture], html``)),
      progress: [
        { got: 6, total: 14, stalled: true },
        { got: 6, total: 14, stalled: false },
        { got: 0, total: 14, stalled: false },
        { got: 20, total: 14, stalled: false },
        null,
      ].map((prog) => {
        // 6 of 14 is 42.9 percent, shown as 43. More parts than the total stops at 100 percent.
        // With nothing received, or no progress known, there is no bar at all, and the dash stands
        // for that.
        draw(host, chatAttsBubbleInner([{ ...arriving, prog }], html``).html);
        const bar = host.querySelector<HTMLElement>(".bar i");
        return `${host.querySelector("small")!.textContent} ${bar?.style.width ?? "-"}`;
      }),
    };
  });
  expect(results).toEqual({
    "one picture": "cimg-grid one| cimg-only",
    "one file": "catt-file| catt-only",
    "two files": "catt-file + catt-file|",
    "picture, text and file": "cimg-grid one + text + catt-file|",
    "arriving picture": "catt-file| catt-only",
    "batch with text": "cimg-grid + catt-file + text + catt-file|",
    "batch of pictures": "cimg-grid| cimg-only",
    progress: [
      "接收中断 · 6/14 43%",
      "接收中 6/14 · 5.2MB 43%",
      "等待接收 · 5.2MB -",
      "接收中 20/14 · 5.2MB 100%",
      "5.2MB -",
    ],
  });
});

test("a file that is dropped on the messages waits in their composer", async ({ page }) => {
  await page.goto("/#/chat/__vozud__");
  await expect(page.locator("#vozud-body .wx-row").last()).toBeVisible();
  // Fires dragover and then drop at the same target, as a browser does. `more` adds a second type
  // to the dragged data, which is how a picture dragged within the page differs from a file from
  // outside.
  const dropOn = (place: string, more: string) =>
    page.locator(place).evaluate((target, more) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File(["12"], "价目表.txt"));
      if (more) dataTransfer.setData(more, "<img>");
      for (const type of ["dragover", "drop"])
        target.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }));
    }, more);
  await dropOn("#wx-rows", "");
  // A browser hands out a picture of the page so.
  await dropOn("#vozud-body", "text/html");
  // Neither drop may count: the first landed on the list beside the messages, the second carried
  // HTML along with the file.
  expect(await waiting(page)).toEqual([]);
  await dropOn("#vozud-body", "");
  await expect.poll(() => waiting(page)).toEqual(["价目表.txt · 1KB"]);
});

/** What has reached the Vozud. */
const said = async (daemon: Daemon) =>
  (await daemon.requests("/api/autonomy/chat")).filter(({ method }) => method === "POST");

test("what one writes doesn't wait for photos, and all of them come", async ({ page, daemon }) => {
  const at = "/api/autonomy/chat/images/photo-40x30-";
  const images = Array.from({ length: 8 }, (_, i) => ({ id: `photo-40x30-${i}`, name: `${i}.jpg` }));
  // Each of the eight is held, so no download ends while the message is being written.
  for (const i of images.keys()) await daemon.overrule({ path: at + i, held: true });
  await daemon.play("chat.say", { body: "", images });
  await page.goto("/#/chat");
  // Waits until at least one photo was asked for. Only then does the message have to compete with
  // downloads that don't end.
  await expect.poll(() => daemon.requests(`${at}*`)).not.toHaveLength(0);
  await page.locator("#vozud-input").fill("晚上吃什么");
  await page.keyboard.press("Enter");
  await expect.poll(() => said(daemon)).toHaveLength(1);

  await daemon.clear();
  // Three of the eight fail. The other five still have to load, so a failure mustn't block those
  // that wait behind it.
  for (const i of [5, 6, 7]) await daemon.overrule({ path: at + i, status: 500 });
  await daemon.release();
  for (const { name } of images.slice(0, 5)) {
    const picture = page.getByAltText(name, { exact: true });
    await picture.scrollIntoViewIfNeeded();
    await expect(picture).toHaveJSProperty("naturalWidth", 40);
    // Asked after the picture has loaded: the photos that arrive around it mustn't push it out of
    // sight.
    await expect(picture).toBeInViewport();
  }
});

test("a photo that is on the page isn't downloaded once more to send it on", async ({
  page,
  context,
  daemon,
}) => {
  const photo = "/api/autonomy/chat/images/photo-41x30-1";
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await daemon.play("chat.say", { body: "", images: [{ id: "photo-41x30-1", name: "1.jpg" }] });
  await page.goto("/#/chat");
  const shown = page.getByAltText("1.jpg", { exact: true });
  // The width of 41 shows that the photo is really loaded. Copying earlier could count as its
  // first download and blur the number below.
  await expect(shown).toHaveJSProperty("naturalWidth", 41);
  await shown.click({ button: "right" });
  await page.getByRole("menuitem", { name: "复制图片" }).click();
  await page.locator("#vozud-input").press("ControlOrMeta+V");
  await expect(page.locator("#cimg-tray-vozud img")).toHaveCount(1);
  // One request in all, the one that showed the photo. Copying and pasting have to make do with
  // what the page already has.
  expect(await daemon.requests(photo)).toHaveLength(1);
});

test("a photo can be pasted as soon as 复制图片 was pressed, however long the browser takes with it", async ({
  page,
  context,
  daemon,
}) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  // Runs before the page's own code, so each later toBlob call goes through this wrapper and
  // starts three seconds late. The inner arrow function keeps `this`, the canvas that the original
  // needs.
  await page.addInitScript(() => {
    const { toBlob } = HTMLCanvasElement.prototype;
    HTMLCanvasElement.prototype.toBlob = function (...how) {
      setTimeout(() => toBlob.apply(this, how), 3000);
    };
  });
  await daemon.play("chat.say", { body: "", images: [{ id: "photo-41x30-1", name: "1.jpg" }] });
  await page.goto("/#/chat");
  const shown = page.getByAltText("1.jpg", { exact: true });
  await expect(shown).toHaveJSProperty("naturalWidth", 41);
  // Something older lies on the clipboard. If the paste didn't wait for the copy under way, this
  // text would land in the composer; the empty value at the end rules that out.
  await page.evaluate(() => navigator.clipboard.writeText("早先复制的"));
  await shown.click({ button: "right" });
  await page.getByRole("menuitem", { name: "复制图片" }).click();
  const composer = page.locator("#vozud-input");
  await composer.press("ControlOrMeta+V");
  await expect(page.locator("#cimg-tray-vozud img")).toHaveCount(1);
  await expect(composer).toHaveValue("");
});

test("photos leave the line to a file that is opened above them", async ({ page, daemon }) => {
  const photos = "/api/autonomy/chat/images/photo-40x30-*";
  const images = Array.from({ length: 6 }, (_, i) => ({ id: `photo-40x30-${i}`, name: `${i}.jpg` }));
  await daemon.overrule({ path: photos, held: true });
  await daemon.play("chat.say", { body: "", images });
  await page.goto("/#/chat");
  // Three of the six are asked for, and the others wait their turn. This is the state in which the
  // downloads take up the line.
  await expect.poll(() => daemon.requests(photos)).toHaveLength(3);
  // The file never arrives, so the viewer stays in its loading state while the photos are looked
  // at.
  await daemon.overrule({ path: "/api/files/dl", hang: true });
  await openFile(page, "文档/便条.txt");
  await expect(page.getByRole("dialog")).toContainText("载入中…");
  // The downloads that had already begun are taken back as well, so the opened file doesn't have
  // to share the line with them.
  await expect(page.locator(".cimg-cell > [loading=eager]"), "not even half loaded ones go on").toHaveCount(
    0,
  );
  await daemon.clear();
  await page.keyboard.press("Escape");
  // The conversation may show older pictures too, so only the last six are looked at.
  const loaded = () =>
    page
      .locator(".cimg-cell > img")
      .evaluateAll((all: HTMLImageElement[]) => all.slice(-6).map((one) => one.naturalWidth));
  await expect.poll(loaded).toEqual(images.map(() => 40));
});

test("a photo that was opened while it was on its way is as large as ever after that", async ({
  page,
  daemon,
}) => {
  const photo = "photo-300x400-1";
  await daemon.overrule({ path: `/api/autonomy/chat/images/${photo}`, held: true });
  await daemon.play("chat.say", { body: "", images: [{ id: photo, name: "1.jpg" }] });
  await page.goto("/#/chat");
  const shown = page.locator(".cimg-cell > img").last();
  // Clicked while its download is held, so the viewer opens before the photo has any size of its
  // own.
  await shown.click();
  await expect(page.getByRole("dialog")).toContainText("载入中…");
  await daemon.release();
  await expect(page.locator("#fv img")).toHaveJSProperty("naturalWidth", 300);
  await page.keyboard.press("Escape");
  await expect(shown).toHaveJSProperty("naturalWidth", 300);
  const height = () => shown.evaluate((picture: HTMLElement) => picture.offsetHeight);
  // The height after this detour. The reload below loads the same photo without a hold, and both
  // ways have to end at the same height, or the messages would stand differently next time.
  const opened = await height();
  await daemon.clear();
  await page.reload();
  await expect(shown).toHaveJSProperty("naturalWidth", 300);
  await expect.poll(height).toBe(opened);
});

test("a photo that was sent is kept for as long as anybody has it", async ({ page, daemon }) => {
  // Failing requests belong to this test: isThere asks for an address that is meant to be gone.
  daemon.troubled = true;
  await page.goto("/#/chat");
  const drop = (name: string) =>
    page.evaluate(
      async ([name, picture]) => {
        const png = await fetch(`data:image/png;base64,${picture}`).then((it) => it.blob());
        const dataTransfer = new DataTransfer();
        dataTransfer.items.add(new File([png], name!, { type: "image/png" }));
        const composer = document.getElementById("vozud-input")!;
        composer.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
      },
      [name, PICTURE],
    );
  const addressOf = async (picture: Locator) => (await picture.getAttribute("src"))!;
  await drop("送出.png");
  await page.getByRole("button", { name: "发送", exact: true }).click();
  // Waits until the provisional message has given way to the real one. The address read before
  // that might not be the one that stays.
  await expect(page.locator("[id*=optimistic]")).toHaveCount(0);
  const sent = await addressOf(page.getByAltText("送出.png"));
  await page.getByAltText("送出.png").click();
  const download = page.waitForEvent("download");
  await page.getByRole("dialog").getByTitle("下载").click();
  expect((await download).url(), "the app that carries the panel has to find it").toContain("/api/");
  await page.keyboard.press("Escape");
  // The counterpart to the photo that was sent: this one is taken out of the tray again, so nobody
  // needs it afterwards.
  await drop("不送.png");
  const taken = await addressOf(page.getByAltText("不送.png"));
  await page.getByTitle("移除").click();
  const devtools = await page.context().newCDPSession(page);
  // Tells whether an address still leads to anything. Garbage is collected first, as the picture
  // may be let go only when nothing refers to it any more; a fetch that fails means it is gone.
  const isThere = async (address: string) => {
    await devtools.send("HeapProfiler.collectGarbage");
    return page.evaluate(
      (at) =>
        fetch(at).then(
          () => true,
          () => false,
        ),
      address,
    );
  };
  // Polled, since the clean-up after a collection comes at no fixed moment. The sent photo is
  // asked for afterwards, when collections have already run, so finding it means that it was
  // really kept.
  await expect.poll(() => isThere(taken)).toBe(false);
  expect(await isThere(sent)).toBe(true);
});

test("a phone's portrait photo stands upright, before and after it was sent", async ({ page }) => {
  await page.goto("/#/chat");
  const jpeg = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 120, height: 90 });
    return canvas.toDataURL("image/jpeg").split(",")[1]!;
  });
  // The canvas is 120 by 90, so without the note the photo would lie on its side. The note goes in
  // right after the first two bytes, which open a JPEG, and the picture data stays untouched.
  const lying = Buffer.from(jpeg, "base64");
  // The note that it has to be turned.
  const turn = "ffe100224578696600004d4d002a00000008000101120003000000010006000000000000";
  const photo = Buffer.concat([lying.subarray(0, 2), Buffer.from(turn, "hex"), lying.subarray(2)]);
  const chosen = page.waitForEvent("filechooser");
  await page.getByTitle(/^发送图片/).click();
  await (await chosen).setFiles({ name: "IMG_1.jpg", mimeType: "image/jpeg", buffer: photo });
  await page.getByRole("button", { name: "发送", exact: true }).click();
  const shown = page.getByAltText("IMG_1.jpg").last();
  const size = () => shown.evaluate((img) => [img.clientWidth, img.clientHeight]);
  // Width and height change places, already while the message is provisional.
  await expect.poll(size).toEqual([90, 120]);
  await expect(page.locator("[id*=optimistic]")).toHaveCount(0);
  // The sender's page goes on using its own copy after the message was sent. Only the reload makes
  // it take the daemon's address.
  await expect(shown, "not downloaded for who has just sent it").toHaveAttribute("src", /^blob:/);
  await page.reload();
  await expect(shown).toHaveAttribute("src", /^\/api/);
  await expect.poll(size).toEqual([90, 120]);
  // The attribute is 90 and not 120, so the measured width takes the turning into account.
  await expect(shown, "as the daemon has measured it").toHaveAttribute("width", "90");
});

test("photos that a tunnel has cost come once it is over, and what one writes doesn't wait for them", async ({
  page,
  context,
  daemon,
}) => {
  daemon.troubled = true;
  const images = Array.from({ length: 6 }, (_, i) => ({ id: `photo-40x30-${i}`, name: `${i}.jpg` }));
  await daemon.play("chat.say", { body: "", images });
  const photos = page.locator(".cimg-cell > img");
  /** The conversation had two before. */
  const haveCome = (before: number, width: number) =>
    expect
      .poll(() =>
        photos.evaluateAll((all: HTMLImageElement[]) =>
          all.map(({ loading, complete, naturalWidth }) => [loading, complete, naturalWidth]),
        ),
      )
      .toEqual([before, before, ...images.map(() => width)].map((wide) => ["eager", true, wide]));
  // Cut off in the browser, so these attempts never reach the daemon and don't count among its
  // requests below.
  await page.route("**/chat/images/**", (route) => route.abort());
  await page.goto("/#/chat");
  // Complete with a width of 0 is how a browser reports a picture that failed.
  await haveCome(0, 0);
  // Set before the route is lifted, so that the new attempts are caught and stay pending.
  await daemon.overrule({ path: "/api/autonomy/chat/images/*", held: true });
  await page.unroute("**/chat/images/**");
  // Going offline and back gives the page the signal that the network has returned; the photos
  // must then be asked for without the owner doing anything.
  await context.setOffline(true);
  await context.setOffline(false);
  await expect.poll(() => daemon.requests("/api/autonomy/chat/images/*")).toHaveLength(3);
  await page.locator("#vozud-input").fill("先看这句");
  await page.keyboard.press("Enter");
  // The three downloads are still held here, so the message has found its way past them.
  await expect.poll(() => said(daemon)).toHaveLength(1);
  await daemon.clear();
  // The two older pictures are 1200 wide and come back as well; the six new ones are 40 wide.
  await haveCome(1200, 40);
});

test("a picture has its own shape, whatever the daemon has measured", async ({ page }) => {
  await openComposer(page, "vozud");
  await page.evaluate(() => {
    const { chatOwnerBubbleInner, draw, html } = modules;
    const url = "/api/autonomy/chat/images/photo-90x120-1";
    // The measures are the wrong way round: the photo itself is 90 by 120. It has to end at 120 by
    // 160, the same three to four, once it has loaded, hence the poll.
    const wrong = { name: "b.jpg", url, image: true, w: 120, h: 90 };
    draw(document.querySelector("#messages")!, chatOwnerBubbleInner([wrong], [], html``).html);
  });
  const other = page.getByAltText("b.jpg");
  await expect.poll(() => other.evaluate((img) => [img.clientWidth, img.clientHeight])).toEqual([120, 160]);
});

test("what a member sends in one go becomes one message, unless a part of it has its own state", () => {
  // By default all parts share one batch, sender and direction, so a case only names what sets its
  // part apart.
  const part = (id: string, more = {}) => ({ id, batch: "b", from: "lin", dir: "in", ...more });
  // Shortens each result to its ids and its body. The first part keeps its own id and holds those
  // it took in under _batch, so three merged parts read "123". A message that took in none has no
  // _batch, hence the default.
  const merged = (...messages: ReturnType<typeof part>[]) =>
    groupMergeBatches(messages as (ReturnType<typeof part> & { body?: string })[]).map(
      ({ id, body, _batch = [] }) => [id + _batch.map(({ id }) => id).join(""), body],
    );
  // The middle part has no text and leaves no gap: the two bodies are joined by a single blank
  // line. The status "sent" is no obstacle to merging.
  const three = [part("1", { body: "甲" }), part("2"), part("3", { body: "乙", status: "sent" })];
  const before = structuredClone(three);
  expect(merged(...three)).toEqual([["123", "甲\n\n乙"]]);
  expect(three, "a poll draws the same messages again").toEqual(before);
  // It is the middle one of three that differs. Three messages remain and not two, so the outer
  // parts aren't joined across it either, which would change the order.
  const apart: [string, object, number][] = [
    ["failed", { status: "error" }, 3],
    ["recalled", { recalled: true }, 3],
    ["of somebody else", { from: "chen" }, 3],
    ["without a batch", { batch: "" }, 3],
  ];
  for (const [name, more, count] of apart)
    expect(merged(part("1"), part("2", more), part("3")), name).toHaveLength(count);
});

test("a failure has a reason, and a list of what to check with the likely cause marked", async ({
  page,
  context,
  daemon,
}) => {
  // Without the network, polls fail.
  daemon.troubled = true;
  await openComposer(page, "vozud");
  // The error is made in the page out of a message and extra fields, since chatFailKind runs
  // there.
  const kindOf = (message: string, fields: object = {}) =>
    page.evaluate(([message, fields]) => modules.chatFailKind(Object.assign(new Error(message), fields)), [
      message,
      fields,
    ] as const);
  // The fields can outweigh the words: "network down" with status 500 is no network failure,
  // because a server has answered. A text about size is recognised at status 400 too, and what
  // fits nothing becomes "other".
  const kinds: [message: string, fields: object, kind: string][] = [
    ["离线", { status: 503, tunnelOffline: true }, "pc-offline"],
    ["Failed to fetch", {}, "network"],
    ["network down", { status: 500 }, "other"],
    ["附件超过 50 MB", { status: 400 }, "too-big"],
    ["没有这个群", { status: 404 }, "no-perm"],
    ["Unexpected token", {}, "other"],
  ];
  for (const [message, fields, kind] of kinds) expect(await kindOf(message, fields), message).toBe(kind);

  await page.evaluate(() => {
    const { chatFailHTML, draw, html } = modules;
    // A known kind has its own wording, so the text passed with it doesn't appear. An unknown one
    // shows its text, cut after 40 characters with an ellipsis.
    const rows = html`${chatFailHTML("too-big", null, "不说这个")}${chatFailHTML("other", null, "长".repeat(50))}`;
    draw(document.querySelector("#messages")!, rows);
  });
  const rows = page.locator(".chat-fail");
  await expect(rows).toHaveText(["发送失败：附件太大查原因", `发送失败：${"长".repeat(40)}…查原因`]);
  const likely = page.locator("li:has(.probable)");
  await rows.first().getByRole("button").click();
  await expect(likely).toContainText("每个附件最大 10MB");
  await rows.first().getByRole("button", { name: "收起" }).click();
  await expect(likely).toHaveCount(0);

  await context.setOffline(true);
  await expect(page.getByRole("status")).toHaveText("网络断开了，消息暂时发不出去，恢复后会自动收起");
  // Being offline comes before everything else; with a network, this status would speak for a file
  // that is too big.
  expect(await kindOf("太大", { status: 413 })).toBe("offline");
  // The same row that blamed the size before now marks the missing network, so the likely cause is
  // worked out when the list is opened and not when the row is drawn.
  await rows.first().getByRole("button", { name: "查原因" }).click();
  await expect(likely).toContainText("这台设备现在没联网");
  await context.setOffline(false);
  await expect(page.getByRole("status")).toHaveText("网络恢复了");
});

test("emoji go to the caret, and the latest stand first next time", async ({ page }) => {
  await openComposer(page, "vozud");
  const input = page.locator("#typed");
  const popup = page.locator("#cemo-pop");
  // After the first use an emoji can stand among the latest ones as well as in the full list, so
  // the last match is pressed.
  const pick = (emoji: string) => popup.getByRole("button", { name: emoji }).last().click();
  await input.fill("ab");
  // Puts the caret between the two letters. Each emoji then has to go after the one before it, and
  // b stays at the end.
  await input.press("ArrowLeft");
  await page.getByTitle("表情").click();
  await pick("🔥");
  await pick("❤️");
  await pick("🔥");
  await expect(input).toHaveValue("a🔥❤️🔥b");
  await expect(input).toBeFocused();
  await page.getByTitle("表情").click();
  // The same button closes what it has opened. It is opened once more because the latest ones are
  // looked at in a fresh popup.
  await expect(popup).toHaveCount(0);
  await page.getByTitle("表情").click();
  // 🔥 was picked twice but stands there once, and first, as it was also the last one picked.
  await expect(popup.locator(".cemo-grid").first()).toHaveText("🔥❤️");
  await expect(popup.locator(".cemo-grid").last().getByRole("button")).toHaveCount(112);
  // A press anywhere outside closes the popup; the event alone is enough, without a whole click.
  await page.locator("#messages").dispatchEvent("pointerdown");
  await expect(popup).toHaveCount(0);
});

test("what other apps share on a tablet waits in the composer that is there", async ({ page }) => {
  const shared = JSON.stringify([{ text: "周六的票" }, { id: "1", name: "票.pdf", mime: "" }]);
  const app = await insideAndroidApp(page, { answers: { shareInTake: shared } });
  // Stands in for the app, which serves the shared files under this path.
  await page.route("/__sharein/*", (request) => request.fulfill({ body: "内容" }));
  await page.goto("/#/chat");
  const input = page.locator("#vozud-input");
  await input.fill("帮我看看");
  await app.event("qz-share-in");
  // The shared text goes on a line of its own below what was already typed, and replaces nothing.
  await expect(input).toHaveValue("帮我看看\n周六的票");
  await expect(page.locator(".composer", { has: input }).getByText("票.pdf")).toBeVisible();
});

test.describe("on the phone", () => {
  test.use(phone);

  test("emoji take the place of the panel's tiles until the owner goes back", async ({ page }) => {
    await openComposer(page, "m-vozud");
    const panel = page.locator(".mc-panel");
    await panel.getByText("表情").tap();
    await panel.getByRole("button", { name: "😀" }).tap();
    await panel.getByRole("button", { name: "👍" }).tap();
    // Two in a row without opening the list again: on the phone it stays open after a pick.
    await expect(page.locator("#typed")).toHaveValue("😀👍");
    await expect(panel.getByText("表情", { exact: true })).toBeHidden();
    await panel.getByText("‹ 图片 / 文件").tap();
    await expect(panel.getByText("表情", { exact: true })).toBeVisible();
  });

  test("what other apps share waits in the composer for the owner's words", async ({ page, daemon }) => {
    // A good file, a text, a file that can't be fetched, one without a name and an empty one. The
    // text has no id, as there is nothing to fetch for it.
    const shared = [
      { id: "1", name: "票.pdf", mime: "application/pdf" },
      { text: "周六的票" },
      { id: "2", name: "没了.pdf", mime: "" },
      { id: "3", name: "", mime: "text/plain" },
      { id: "4", name: "空.txt", mime: "text/plain" },
    ];
    const app = await insideAndroidApp(page, { answers: { shareInTake: JSON.stringify(shared) } });
    daemon.troubled = true;
    // The id is the last character of the address. The second file answers 404 and the fourth has
    // no content; the others get a few bytes.
    await page.route("/__sharein/*", (request) => {
      const id = request.request().url().at(-1);
      return request.fulfill({ status: id === "2" ? 404 : 200, body: id === "4" ? "" : "内容" });
    });
    await page.goto("/#/chat/__vozud__");
    await page.locator("#m-vozud-input").fill("帮我看看");
    await app.event("qz-share-in");
    await expect(page.locator("#m-vozud-input")).toHaveValue("帮我看看\n周六的票");
    // Only the two usable files wait, and the one without a name gets a general one.
    await expect.poll(() => waiting(page)).toEqual(["票.pdf · 1KB", "文件 · 1KB"]);
    const done = app.calls.filter(([name]) => name === "shareInDone").map(([, id]) => id);
    // Each file is reported as done, also those that failed, so the app isn't left waiting for
    // them.
    expect(done).toEqual(["1", "2", "3", "4"]);
    // Each failure has its own message, and the closing one counts just the two files that are
    // waiting, not the text.
    await expect(page.locator(".toast")).toHaveText([
      "没了.pdf 没取到，再分享一次试试",
      "空.txt是空的",
      "已放进待发区（2 个），说一句要做什么再发",
    ]);
  });

  test("what other apps share waits in the conversation that opens, also if another device has begun it", async ({
    page,
  }) => {
    const shared = JSON.stringify([{ id: "1", name: "票.pdf", mime: "" }]);
    const app = await insideAndroidApp(page, { answers: { shareInTake: shared } });
    await page.route("/__sharein/*", (request) => request.fulfill({ body: "内容" }));
    await page.goto("/#/chat/__vozud__");
    const input = page.locator("#m-vozud-input");
    // The draft key belongs to the session that is open now, so a change of it shows that another
    // one has taken its place.
    const before = (await input.getAttribute("data-draft-key"))!;
    await follow(page, "#/matters");
    // Sent past the page, as another device would do it. The page is on another view and its
    // composer still belongs to the old session.
    await page.request.post("/api/chat/sessions/new", { data: { agent: "__vozud__" } });
    await app.event("qz-share-in");
    await expect(input).not.toHaveAttribute("data-draft-key", before);
    // Had the file been put under the old key, the tray of the new session would be empty.
    await expect.poll(() => waiting(page)).toEqual(["票.pdf · 1KB"]);
  });

  test("a shared text that finds no composer isn't lost in silence", async ({ page, daemon }) => {
    // The conversation can't be loaded, so no composer ever appears for the text.
    await daemon.overrule({ method: "GET", path: "/api/autonomy/chat", status: 500 });
    // Installed before the page loads, so the timers it starts run on this clock and eleven
    // seconds pass without waiting.
    await page.clock.install();
    const shared = JSON.stringify([{ text: "周六的票" }]);
    const app = await insideAndroidApp(page, { answers: { shareInTake: shared } });
    await page.goto("/#/chat/__vozud__");
    await app.event("qz-share-in");
    await page.clock.runFor(11_000);
    // By then the page must have given up and say so. A shared text has no file name, so the
    // message calls it 文字.
    await expect(page.locator(".toast")).toHaveText("文字 没取到，再分享一次试试");
  });
});
