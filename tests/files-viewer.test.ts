// The file viewer: every kind of file opens in it, nothing in a file runs, and it closes like any other layer.

import { docx, pptx, xlsx } from "../daemon/files/office";
import { pdf } from "../daemon/files/pdf";
import { wav } from "../daemon/files/pictures-and-sound";
import { addressOf, openFile, openMadeUp } from "./files-open";
import { insideAndroidApp } from "./host-shells";
import { expect, phone, test } from "./panel";

/**
 * The made-up long text is measured in this, so that a case can stand exactly on two of them or a
 * single byte above.
 */
const MIB = 1024 * 1024;

test("each kind of file is shown in its way, and what can't be shown says why", async ({ page, daemon }) => {
  // What is gone or broken is on purpose here.
  daemon.troubled = true;
  // Held against the page with :text-is, which wants the whole text of an element to be this
  // sentence. The :text() of other rows is content with a part of it.
  const OLD = "老版 Word（.doc）暂不能预览，下载后用 Word / WPS 打开；另存为 .docx 就能在这里直接看";
  // Each selector is looked for inside the viewer's body. Three names end in .doc and come out in
  // three ways, so the ending alone can't decide. The long number in the JSON is above 2^53:
  // parsed and printed again it would read 12345678901234567000, so its digits have to be shown as
  // they were written.
  const cases: [path: string, shown: string][] = [
    ["行程/上海三日行程.md", "h1:text('上海三日行程')"],
    ["文档/便条.txt", ":text('灯泡（螺口）')"],
    ["文档/空的.txt", "pre"],
    ["文档/书目.csv", "th:text('读到，第几页')"],
    ["文档/设置.json", ":text('\"编号\": 12345678901234567890')"],
    ["文档/邀请函.html", "iframe"],
    ["图/标志.svg", "img"],
    ["图/外滩 傍晚.jpg", "img"],
    ["图/光谱.png", "img"],
    ["文档/租房合同.docx", ":text('房屋租赁合同')"],
    ["文档/换了名字的合同.doc", ":text('房屋租赁合同')"],
    ["文档/老通知.doc", "iframe"],
    ["文档/真的老文件.doc", `:text-is('${OLD}')`],
    ["文档/读书会.pptx", "h2:text('没读完的那几本')"],
    ["文档/家电手册.pdf", "canvas"],
    ["影音/落日.webm", "video"],
    ["影音/搬箱子.mp4", "video"],
    ["影音/提示音.wav", "audio"],
    ["影音/安静.mp3", "audio"],
    ["坏的/半份.pdf", ":text-is('打不开')"],
    ["坏的/半份.docx", ":text-is('打不开')"],
    ["坏的/半份.xlsx", ":text-is('打不开')"],
    ["坏的/半张.png", ":text-is('打不开')"],
    ["坏的/半张.svg", ":text-is('打不开')"],
    ["坏的/半段.mp4", ":text-is('这个格式这里放不了，下载后用播放器打开')"],
    ["坏的/已经不在.md", ":text-is('打不开')"],
    ["坏的/不认识.xyz", "b:text('不认识.xyz')"],
  ];
  await page.goto("/#/changelog");
  for (const [path, shown] of cases) {
    await openFile(page, path);
    // Nothing closes the viewer between two cases. The dialog's name, which is the part of the
    // path behind the folder, is what tells the new file from the one before it.
    const viewer = page.getByRole("dialog", { name: path.split("/")[1] });
    await expect(viewer.locator(".fv-body").locator(shown).first(), path).toBeVisible();
    // Broken files have to offer the download too. There may be a second such button in the body,
    // as with an unknown kind, and without first() two matches would be an error.
    await expect(viewer.getByRole("button", { name: "下载" }).first(), path).toBeVisible();
  }
  // Browsers that can't show a film play its sound, and don't call that an error.
  await openMadeUp(page, "手机拍的.mov", wav(1));
  // The content is a WAV under a film's name: it plays, but has no picture. So this hint is due,
  // and not the message for a format that can't be played.
  await expect(page.getByText("这里只有声音；如果有画面，下载后用播放器看")).toBeVisible();
});

test("a file that takes its time says how far it is", async ({ page }) => {
  await page.goto("/#/changelog");
  // The speed is in bytes a second, and -1 leaves that direction without a limit.
  const line = { offline: false, latency: 0, downloadThroughput: 50_000, uploadThroughput: -1 };
  // The line becomes slow after the panel has loaded and before the file is asked for, so it is
  // the file alone that takes long. Such a session exists in Chromium only.
  await (await page.context().newCDPSession(page)).send("Network.emulateNetworkConditions", line);
  await openFile(page, "文档/家电手册.pdf");
  // The percentage stands there only during loading, so the slow line has to keep it up until this
  // check has seen it.
  await expect(page.getByRole("dialog")).toContainText(/载入中… \d+%/);
});

test("a picture in a document lies beside it, and a link to another file opens that", async ({ page }) => {
  await page.goto("/#/changelog");
  await openFile(page, "行程/上海三日行程.md");
  const picture = page.getByAltText("外滩的傍晚");
  // naturalWidth is 0 until a picture has been decoded, and stays 0 if it can't be. The real width
  // therefore proves that the address beside the document led to the picture, which an img element
  // in the page wouldn't.
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(1200);
  await page.getByRole("link", { name: "预订单在这里" }).click();
  await expect(page.getByRole("dialog", { name: "稳达搬家-报价单.pdf" })).toBeVisible();
  // Two files have been opened, but a single step back has to leave no viewer at all, and the page
  // below where it was.
  await page.goBack();
  await expect(page.getByRole("dialog")).toHaveCount(0);
  await expect(page).toHaveURL(/#\/changelog$/);
});

test("a file that somebody has sent never opens as a page, however its link is spelled", async ({
  page,
  daemon,
}) => {
  // The stand-in doesn't know the last spelling; others may.
  daemon.troubled = true;
  const friend = "chenyu0000000000000000";
  const file = addressOf("文档/邀请函.html");
  const host = new URL(daemon.url).host;
  // The first four resolve to one address: a browser drops the dot, completes //host with the
  // page's own scheme and takes a backslash for a slash. In the last, %61 is an "a" and %2F a
  // slash. Whoever compares just the beginning of the link's text finds the first one and misses
  // the others.
  const spellings = [
    file,
    `/.${file}`,
    `//${host}${file}`,
    `/\\${host}${file}`,
    file.replace("api/", "%61pi%2F"),
  ];
  await page.goto(`/#/chat/${friend}`);
  for (const [i, address] of spellings.entries()) {
    await daemon.play("friends.write", { fingerprint: friend, body: `[邀请${i}](${address})` });
    const link = page.getByRole("link", { name: `邀请${i}` });
    // Either of these clicks would normally open the link in a tab of its own, where the page
    // would run with the panel's origin. It has to become a download instead.
    const byMiddle = () => link.click({ button: "middle" });
    const withKey = () => link.click({ modifiers: ["ControlOrMeta"] });
    for (const click of [byMiddle, withKey]) {
      // The waiting begins before the click, or a quick download could be over before anyone
      // listens for it.
      const [download] = await Promise.all([page.waitForEvent("download"), click()]);
      expect(download.suggestedFilename(), address).toBe("邀请函.html");
    }
    // The mouse's own button for a step back.
    const isPrevented = await link.evaluate(
      (it) => !it.dispatchEvent(new MouseEvent("auxclick", { button: 3, bubbles: true, cancelable: true })),
    );
    // dispatchEvent returns false once a listener has called preventDefault, so the negation is
    // true when the click was swallowed. The middle button arrives as auxclick as well, hence the
    // listener has to look at which button it was and leave button 3 to the browser.
    expect(isPrevented).toBe(false);
    await link.click();
    await expect(page.getByRole("dialog", { name: "邀请函.html" }), address).toBeVisible();
    // The viewer has to be gone before the next round, which clicks on a link in the page below.
    await page.keyboard.press("Escape");
  }
  // Neither a middle click nor one with the key held has left a second tab behind.
  expect(page.context().pages()).toHaveLength(1);
});

test("whoever has a picture of a document learns nothing of the panel", async ({ page }) => {
  const picture = "https://example.com/a.svg";
  // The picture is answered here, so nothing depends on the network, while the request can still
  // be looked at with its headers.
  await page.route(picture, (route) =>
    route.fulfill({ contentType: "image/svg+xml", body: '<svg xmlns="http://www.w3.org/2000/svg"/>' }),
  );
  await page.goto("/#/changelog");
  const [request] = await Promise.all([
    page.waitForRequest(picture),
    openMadeUp(page, "a.md", `![](${picture})`),
  ]);
  // A browser left to its habits would send at least the panel's origin along to another host.
  // Null means that the header is missing altogether.
  expect(await request.headerValue("referer")).toBeNull();
});

test("of a long text both ends are shown, as fast as a short one", async ({ page, daemon }) => {
  await page.goto("/#/changelog");
  await openFile(page, "日志/收集器.log");
  const body = page.locator(".fv-body");
  // Half a MiB is shown from each end, as the made-up sizes below work out, and the rest is named
  // as left out.
  await expect(body.getByText("中间 199.0 MB 未显示")).toBeAttached();
  await expect(body).toContainText("#1 ");
  await body.press("End");
  // Being in the page isn't enough here: the End key has to bring the very last line into sight.
  await expect(body.getByText("#2097152 ")).toBeInViewport();
  // Speed is measured by what is asked for and not by the clock: one request for each end, however
  // long the file is.
  expect((await daemon.requests("/api/files/dl")).length).toBe(2);

  /** A file of so many bytes, one line to the kilobyte, as a server sends it. */
  const serve = (size: number, how: "in ranges" | "always whole" | "without its end") =>
    page.route("**/api/matters/m1/files/long.txt", (route) => {
      // The character takes three bytes in UTF-8, so 341 of them and the line break make 1024.
      // repeat() drops the fraction of a line, and the dots fill up to the exact size. With one
      // byte above 2 MiB, the last half MiB begins one byte into a character, which is where a
      // careless cut would show.
      const lines = `${"夜".repeat(341)}\n`.repeat(size / 1024);
      const file = Buffer.from(lines + ".".repeat(size % 1024));
      if (how === "always whole") return route.fulfill({ body: file });
      // The viewer has to name both ends of the range; a request without them ends the test with
      // an error here.
      const [, from, to] = /bytes=(\d+)-(\d+)/.exec(route.request().headers().range!)!;
      // The beginning still arrives, and any later part fails.
      if (how === "without its end" && from !== "0") return route.fulfill({ status: 500 });
      const headers = { "Content-Range": `bytes ${from}-${to}/${size}` };
      // The last byte of a range belongs to it, but subarray stops before its second argument,
      // hence the one more.
      return route.fulfill({ status: 206, headers, body: file.subarray(Number(from), Number(to) + 1) });
    });
  // Up to 2 MiB the text is whole. One byte more and only half a MiB from each end remains, so
  // 2097153 - 1048576 bytes are left out, or 1.0 MB. Of 3 MiB that leaves 2.0 MB, also when the
  // server ignores the range. If the end fails, just the first half MiB is there and 2.5 MB are
  // missing.
  const cases = [
    [2 * MIB, "in ranges", null],
    [2 * MIB + 1, "in ranges", "中间 1.0 MB 未显示"],
    [3 * MIB, "always whole", "中间 2.0 MB 未显示"],
    [3 * MIB, "without its end", "中间 2.5 MB 未显示"],
  ] as const;
  daemon.troubled = true;
  for (const [size, how, cut] of cases) {
    await page.unrouteAll();
    await serve(size, how);
    // The address is the same for every case, so the viewer can't go by what it got for it the
    // time before.
    await openFile(page, "/api/matters/m1/files/long.txt");
    await expect(body.locator("pre").first(), how).toContainText("夜夜");
    await expect(body.locator(".fv-cut"), how).toHaveCount(cut ? 1 : 0);
    if (cut) await expect(body.locator(".fv-cut"), how).toContainText(cut);
    // No cut goes through a character.
    expect((await body.textContent())!.includes("\ufffd"), how).toBe(false);
  }
});

test("a text is read as it was written, whatever a Chinese Windows writes", async ({ page }) => {
  // These bytes stand for the name 张三 as the cases expect to read it. They aren't valid UTF-8,
  // which is how the viewer can notice.
  const gbk = Buffer.from("d5c5c8fd", "hex");
  const utf16 = (text: string) => Buffer.from(text, "utf16le");
  const drawing = (encoding: string) =>
    `<?xml version="1.0" encoding="${encoding}"?><svg xmlns="http://www.w3.org/2000/svg" width="90" height="9"><text>张三</text></svg>`;
  // A string would be written out as UTF-8 whatever the drawing declares. So the name is cut out,
  // and the GBK bytes are put between the two halves.
  const [before, after] = drawing("GB2312").split("张三");
  const cases: [name: string, content: Buffer, shown: string][] = [
    ["a.csv", Buffer.concat([gbk, Buffer.from(",12")]), "th:text-is('张三')"],
    ["a.txt", gbk, "pre div:text('张三')"],
    ["b.txt", utf16("\ufeff张三"), "pre div:text('张三')"],
    ["c.txt", utf16("上海一月\r\n1 张三"), "pre div:text('1 张三')"],
    ["d.txt", utf16("上海一月\r\n1 张三").swap16(), "pre div:text('1 张三')"],
    // A program has cut a line in the middle of a character.
    [
      "a.log",
      Buffer.concat([Buffer.from("张三\n"), Buffer.from("李").subarray(0, 2)]),
      "pre div:text('张三')",
    ],
    ["a.html", Buffer.concat([Buffer.from("<meta charset=gb2312><p>"), gbk]), "iframe[srcdoc$='张三']"],
    ["a.svg", Buffer.concat([Buffer.from(before!), gbk, Buffer.from(after!)]), "img"],
    ["b.svg", utf16(`\ufeff${drawing("UTF-16")}`), "img"],
  ];
  await page.goto("/#/changelog");
  for (const [name, content, shown] of cases) {
    await openMadeUp(page, name, content);
    // There is no first() here: a second match would be an error, so the text has to stand in one
    // place.
    await expect(page.locator(".fv-body").locator(shown), name).toBeVisible();
  }
  // Of a long text the end is read as the beginning, though a cut may go through a character of either.
  const line = "上海一月份的会议";
  // A line takes 18 bytes in the first file and 5 in the second, which makes 2,340,000 and
  // 2,500,000 bytes, both above 2 MiB, so both are cut. Half a MiB is 104857 lines of the second
  // file and 3 bytes, which ends between the two bytes of a character.
  for (const [name, content] of [
    ["e.txt", utf16(`${line}\n`.repeat(130_000))],
    ["f.txt", Buffer.concat(Array(500_000).fill(Buffer.concat([gbk, Buffer.from("\n")])))],
  ] as const) {
    await openMadeUp(page, name, content);
    const ends = page.locator(".fv-body pre");
    await expect(ends, name).toHaveCount(2);
    const words = name === "e.txt" ? line : "张三";
    // Once all whole lines are taken out nothing may be left. Half a line, or one character read
    // wrongly, at either side of the cut would remain.
    for (const text of await ends.allTextContents()) expect(text.replaceAll(`${words}\n`, ""), name).toBe("");
  }
});

test("nothing in a file runs, nor does its name", async ({ page }) => {
  // Whatever runs leaves this mark on the window, and the loop below looks for it after every
  // file.
  const run = "window.__ran=1";
  const attack = `<img src=x onerror="${run}"><script>${run}</script><svg onload="${run}"></svg>`;
  const quoted = `"><img src=x onerror="${run}">`;
  // Markup, a quote that ends an attribute early, and addresses that are code. Browsers drop a tab
  // inside an address, so the one that is split by a tab would still be read as javascript:.
  const markdown = `${attack}\n\n![${quoted}](/x${quoted})\n\n[jetzt](javascript:${run})\n\n[a](java\tscript:${run}) [b](data:text/html,${attack})`;
  // In a frame, window is the frame's own, so the page also tries to leave its mark on parent and
  // top. Besides that it tries to take the whole tab to another address.
  const page1 = `<!doctype html><body onload="${run};parent.__ran=1;top.__ran=1">${attack}<a id=a href="javascript:${run}">a</a><form action="/api/auth/logout" method=post><button>go</button></form><script>parent.__ran=1;top.location="/stolen"</script>`;
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90" onload="${run}"><script>${run}</script><foreignObject width="90" height="90"><body xmlns="http://www.w3.org/1999/xhtml"><img src="x" onerror="${run}"/></body></foreignObject><rect width="90" height="90"/></svg>`;
  // Here the links come from the document's own list of targets and not from its text. w:altChunk
  // asks for another part to be taken in as content, and the page from above is packed along as
  // page.html.
  const word = docx(
    [
      attack,
      { link: "script", to: `javascript:${run}` },
      { link: "daemon", to: "/api/auth/logout" },
      { link: "web", to: "https://example.com/" },
      // A colour that would go on as a rule for the whole panel, and a shape that would cover it.
      {
        raw: '<w:p><w:r><w:rPr><w:color w:val="auto;}#view{display:none}"/></w:rPr><w:t>!</w:t></w:r></w:p>',
      },
      {
        raw: `<w:p><w:r><w:pict><v:rect style="position:fixed;inset:0;background:red" onclick="${run}"/></w:pict></w:r></w:p>`,
      },
      { raw: '<w:altChunk r:id="rId4"/>' },
    ],
    { "page.html": page1, "styles.xml": "" },
  );
  // The selector at the end of a row proves that the file was really shown; a viewer that refused
  // everything would otherwise pass. In the last three rows the content is harmless and it is the
  // name that carries the code.
  const files: [name: string, content: string | Buffer, shown: string][] = [
    ["a.md", markdown, ".fv-md"],
    ["a.html", page1, "iframe"],
    ["a.doc", page1, "iframe"],
    ["a.svg", drawing, "img"],
    ["a.txt", attack, "pre"],
    ["a.json", JSON.stringify({ [attack]: attack }), "pre"],
    ["a.csv", `${attack},=cmd|'/c calc'!A1\n"${attack.replaceAll('"', '""')}",2`, "td"],
    ["a.docx", word, "section"],
    ["a.xlsx", xlsx({ [attack]: [[attack, `=HYPERLINK("javascript:${run}")`]], b: [[quoted]] }), "td"],
    ["a.pptx", pptx([{ title: attack, lines: [quoted], table: [[attack]] }]), "h2"],
    ["a.pdf", pdf([[[72, 72, attack]]]), "canvas"],
    [`${attack}.txt`, "a", "pre"],
    [`${quoted}');${run};//.xyz`, "a", "b"],
    [`${quoted}');${run};//.mp3`, "a", "b"],
  ];
  // With a listener the dialogs are left to the test. Saying yes to each means that a question
  // about leaving the page wouldn't hold it back, and the address at the end would tell.
  page.on("dialog", (dialog) => dialog.accept());
  await page.goto("/#/changelog");
  for (const [name, content, shown] of files) {
    await openMadeUp(page, name, content);
    // The name is compared as text, so its markup has to be seen as letters. As an element it
    // would be missing here.
    await expect(page.locator("#fv-title")).toHaveText(name);
    await expect(page.locator(".fv-body").locator(shown).first(), name).toBeVisible();
    // What would run at a click, also inside the document's own tree.
    const links = page.locator(".fv-body :is(a, area)[href]");
    // getAttribute gives the address as it was written, not as the browser completes it. The
    // pattern has no place for /api/, so the link in the Word file that would log the owner out
    // may not remain a link either.
    for (const href of await links.evaluateAll((all) => all.map((link) => link.getAttribute("href")))) {
      expect(href, name).toMatch(/^(https?:|mailto:|#|\/x)/);
    }
    expect(await page.evaluate(() => "__ran" in window), name).toBe(false);
    // The colour in the Word file would hide this element if it got through as a rule.
    await expect(page.locator("#view"), name).toBeVisible();
  }
  await expect(page).toHaveURL(/#\/changelog$/);
});

test("it closes by its button, by Escape and by the back button, and gives the focus back", async ({
  page,
  daemon,
}) => {
  // The link has to stand in a conversation, since the focus is to return to the composer there.
  await daemon.play("chat.say", { body: `这是[报价单](${addressOf("行程/稳达搬家-报价单.pdf")})` });
  await page.goto("/#/chat");
  const link = page.getByRole("link", { name: "报价单", exact: true });
  const viewer = page.getByRole("dialog", { name: "稳达搬家-报价单.pdf" });
  const ways = [
    () => viewer.getByRole("button", { name: "关闭" }).click(),
    () => page.keyboard.press("Escape"),
    () => page.goBack(),
  ];
  for (const close of ways) {
    await link.click();
    await expect(viewer).toBeVisible();
    await close();
    await expect(viewer).toHaveCount(0);
    // Whoever has the mouse in hand goes on writing.
    await expect(page.locator("#vozud-input")).toBeFocused();
    // However the viewer was closed, the address is that of the conversation again. If a way left
    // a step behind, the back button in the last round would lead somewhere else.
    await expect(page).toHaveURL(/#\/chat$/);
  }
  // Whoever wants the file itself gets it.
  await Promise.all([page.waitForEvent("download"), link.click({ modifiers: ["ControlOrMeta"] })]);
  await expect(viewer).toHaveCount(0);
});

test("an answer that comes late belongs to no other file", async ({ page, daemon }) => {
  await daemon.overrule({ path: addressOf("文档/便条.txt"), text: "late", held: true });
  await page.goto("/#/changelog");
  await openFile(page, "文档/便条.txt");
  await openFile(page, "文档/书目.csv");
  await expect(page.getByRole("cell", { name: "夜航船" })).toBeVisible();
  // The note is now asked for a second time. The first request was overtaken by another file and
  // this one is dropped by closing, so two late answers are waiting when the last file opens.
  await openFile(page, "文档/便条.txt");
  await page.keyboard.press("Escape");
  await openFile(page, "坏的/不认识.xyz");
  await daemon.release();
  await daemon.clear();
  // It is answered after them.
  await page.evaluate(
    (address) => fetch(address).then((answer) => answer.text()),
    addressOf("文档/便条.txt"),
  );
  // The pattern covers the whole body, so a single word of the late note would break it.
  await expect(page.locator(".fv-body")).toHaveText(/^不认识.xyz\s*下载$/);
});

test("a picture or a film that takes its time says so", async ({ page, daemon }) => {
  await page.goto("/#/changelog");
  await daemon.overrule({ path: addressOf("图/光谱.png"), held: true });
  await openFile(page, "图/光谱.png");
  // The answer has to be held back before the file is opened, or the picture could be there before
  // the words are seen.
  await expect(page.locator(".fv-body")).toHaveText("载入中…");
  await daemon.release();
  await expect(page.locator(".fv-body")).toHaveText("");
  await expect(page.locator(".fv-body img")).toBeVisible();

  await daemon.overrule({ path: addressOf("影音/落日.webm"), held: true });
  await openFile(page, "影音/落日.webm");
  const waits = page.getByText("载入中…");
  // A film that nobody has started isn't waiting for anything, though its data is held back. The
  // words may come with the click on the button.
  await expect(waits).toBeHidden();
  await page.locator(".fv-qt-big").click();
  await expect(waits).toBeVisible();
  await daemon.release();
  await expect(waits).toBeHidden();
});

test("a file that didn't come is asked for again", async ({ page, daemon }) => {
  await page.goto("/#/changelog");
  for (const [path, shown] of [
    ["行程/上海三日行程.md", "h1"],
    ["图/光谱.png", "img"],
    ["影音/搬箱子.mp4", "video"],
  ] as const) {
    await daemon.overrule({ path: addressOf(path), status: 500 });
    await openFile(page, path);
    await expect(page.locator(".fv-body")).toContainText("打不开");
    // The failure is lifted before the button is pressed, so the second attempt is the first one
    // that can succeed.
    await daemon.clear();
    await page.getByRole("button", { name: "重试" }).click();
    await expect(page.locator(".fv-body").locator(shown), path).toBeVisible();
  }
  // From here on the page's timers run when the test says so. The films above needed the real
  // ones.
  await page.clock.install();
  const silent = addressOf("文档/便条.txt");
  await daemon.overrule({ path: silent, hang: true });
  await openFile(page, "文档/便条.txt");
  // The request must be under way before the clock moves, or the minute could pass before the
  // viewer had begun to wait.
  await expect
    .poll(async () => (await daemon.requests("/api/files/dl")).at(-1)?.query)
    .toContain(silent.split("?")[1]);
  // A server that says nothing at all counts as a failure within a minute, which passes here at
  // once.
  await page.clock.runFor(60_000);
  await expect(page.locator(".fv-body")).toContainText("打不开");
});

test("a file is downloaded under its name, by the app where there is one", async ({
  page,
  browser,
  daemon,
}) => {
  await page.goto("/#/changelog");
  await openFile(page, "文档/便条.txt");
  const [download] = await Promise.all([
    page.waitForEvent("download"),
    page.getByRole("button", { name: "下载" }).click(),
  ]);
  expect(download.suggestedFilename()).toBe("便条.txt");

  // A page made from the browser itself doesn't get the settings of the test's own page, so the
  // address and the phone's size are handed over here.
  const inApp = await browser.newPage({ ...phone, baseURL: daemon.url });
  // The app has to be around the page before the panel loads, so that the panel finds it when it
  // starts.
  const app = await insideAndroidApp(inApp);
  await inApp.goto("/#/changelog");
  await openFile(inApp, "文档/便条.txt");
  await inApp.getByRole("button", { name: "下载" }).click();
  await expect
    .poll(() => app.calls)
    .toContainEqual(["download", `${addressOf("文档/便条.txt")}&dl=1`, "便条.txt"]);
  // Nobody else closes this page, since it isn't the one that the test was given.
  await inApp.close();
});

test.describe("on the phone, in English", () => {
  test.use(phone);

  test("it fills the screen and speaks English", async ({ page }) => {
    await page.goto("/?lang=en#/changelog");
    await openFile(page, "日志/收集器.log");
    await expect(page.getByText("199.0 MB in between left out")).toBeAttached();
    const box = await page.locator(".fv-box").boundingBox();
    // The numbers are the phone's whole screen, so no edge of the page below remains visible.
    expect(box).toEqual({ x: 0, y: 0, width: 390, height: 844 });
    await page.getByRole("button", { name: "Close" }).click();
    await expect(page.getByRole("dialog")).toHaveCount(0);
  });
});
