// An organization's own page inside the panel: what it can have done there, for how long, and that nothing the owner does
// around it loads it again.

import { addressOf } from "./files-open";
import { withModules } from "./modules";
import { OrganizationPage, READERS, type Send, takeFocus } from "./organizations-page";
import { expect, follow, phone, test } from "./panel";

const ADDRESS = `/#/organizations/${READERS}`;

// A name that isn't the machine's own: browsers then count the connection as insecure.
test.use({
  daemonOptions: ["--host", "panel.test"],
  launchOptions: {
    executablePath: process.env.QZ_CHROMIUM,
    args: ["--host-resolver-rules=MAP panel.test 127.0.0.1"],
  },
});

test("the members' page works through the panel", async ({ page, daemon }) => {
  await page.goto(ADDRESS);
  await OrganizationPage.in(page);
  const club = page.frameLocator(".org-node-frame");

  await club.getByLabel("订周六下午的场地").check();
  // Its answer gets lost.
  const commands = `/api/organizations/${READERS}/commands`;
  // Set after the tick and before the addition, so that the one answer cut off is meant to be the
  // addition's.
  await daemon.overrule({ path: commands, after: true, cut: true, times: 1 });
  await club.getByLabel("再加一件").fill("带一壶茶");
  await club.getByRole("button", { name: "加上" }).click();
  await expect(club.getByLabel("带一壶茶")).not.toBeChecked();
  await expect(club.getByLabel("订周六下午的场地")).toBeChecked();
  // Distinct ids are counted, not requests: one for the tick and one for the addition. A repeat
  // after the lost answer has to carry the id of the first try, or there would be three.
  const ids = (await daemon.requests(commands)).map(
    ({ body }) => (body as { request_id: string }).request_id,
  );
  expect(new Set(ids).size).toBe(2);

  await club.getByRole("button", { name: "成员" }).click();
  // An image that hasn't loaded has a natural width of 0, so the width is polled until the picture
  // has really arrived through the panel.
  await expect
    .poll(() =>
      club
        .locator("img")
        .last()
        .evaluate((face: HTMLImageElement) => face.naturalWidth),
    )
    .toBe(64);
  // Reading the clipboard back in the test needs a permission of its own, besides the one for
  // writing.
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  await club.getByRole("button", { name: "复制邀请" }).click();
  await expect(club.getByText("邀请已复制")).toBeVisible();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain("来云上读书会坐坐");

  await club.getByRole("button", { name: "资料" }).click();
  await club.getByRole("button", { name: "阅读" }).first().click();
  await expect(club.getByText("没读完也来")).toBeVisible();
  await club
    .getByLabel("放一份进来")
    .setInputFiles({ name: "场地照片.txt", mimeType: "text/plain", buffer: Buffer.from("二楼靠窗") });
  await expect(club.getByText("场地照片.txt")).toBeVisible();
  // The wait for the download begins before the click; begun after it, a quick download could be
  // missed.
  const [download] = await Promise.all([
    page.waitForEvent("download"),
    club.getByRole("button", { name: "下载" }).last().click(),
  ]);
  expect(download.suggestedFilename()).toBe("场地照片.txt");

  await club.getByRole("button", { name: "关上" }).click();
  await expect(page.locator(".org-node-frame")).toHaveCount(0);
  await expect(page).toHaveURL(/#\/organizations\?list=1$/);
});

test("a page opens at its node's own address only", async ({ page }) => {
  await withModules(page, "organizations/frame/address");
  await page.goto("/");
  const addresses = await page.evaluate(() => {
    const { organizationFrameURL } =
      modules as unknown as typeof import("../web/organizations/frame/address");
    // Gives what follows the host in the address, or the message of the refusal, so that both
    // kinds of result fit in one list.
    const opened = (endpoint: string, path: string) => {
      const organization = { id: "o1", name: "", public_key: "", page: path };
      try {
        const [, rest] = organizationFrameURL({ endpoint, organization }, "c", { a: "1 2", b: "" }).split(
          "node.test",
        );
        return rest;
      } catch (failure) {
        return (failure as Error).message;
      }
    };
    return [
      opened("https://node.test/api/v1", "rooms/?x=1#/home"),
      opened("https://node.test/api", ""),
      opened("https://node.test", "http://node.test/"),
      opened("https://node.test", "https://me@node.test/"),
      opened("https://node.test", "//elsewhere.test/"),
      opened("https://node.test", "javascript:alert(1)"),
      opened("javascript:alert(1)", "javascript:alert(1)"),
      opened("nowhere", "/"),
    ];
  });
  // The parameters go into the fragment, after & where the page already has one and after # where
  // it doesn't. The space in a becomes a plus, and the empty b is left out.
  const own = `qz_org_embed=1&org_id=o1&channel=c&parent_origin=${encodeURIComponent(new URL(page.url()).origin)}&a=1+2`;
  const refused = "组织页面必须与已验证的节点地址同源";
  expect(addresses).toEqual([`/rooms/?x=1#/home&${own}`, `/#${own}`, ...Array(6).fill(refused)]);
});
/**
 * Each test here that needs modules loads a different one, so the global has no type of its own
 * and is cast where it is used.
 */
declare const modules: unknown;

test("a download is called what its node says, and never becomes a path", async ({ page }) => {
  await withModules(page, "organizations/frame/file-name");
  await page.goto("/");
  // Headers on the left, expected names on the right. An encoded name beats a plain one, whatever
  // the case of its key, but %E6%8 is cut short and can't be decoded, so plain.txt is used.
  // Separators and line breaks are replaced after decoding: %2e%2e%2fx%0Ay is first ../x, a line
  // break and y, then .._x_y. A bare .. leaves nothing usable and gives resource.
  const table: Record<string, string> = {
    "": "resource",
    attachment: "resource",
    "attachment; filename*=UTF-8''%E6%8A%A5%E5%91%8A.pdf": "报告.pdf",
    "attachment; filename=plain.txt; FileName* = utf-8''%E6%8A%A5.txt": "报.txt",
    "attachment; filename=plain.txt; filename*=UTF-8''%E6%8": "plain.txt",
    "attachment; filename=../x": ".._x",
    'attachment; filename="a\\"b; c.txt"': 'a"b; c.txt',
    'attachment; filename="..\\\\..\\\\x\r\ny"': ".._.._x__y",
    "attachment; filename*=UTF-8''%2e%2e%2fx%0Ay": ".._x_y",
    "attachment; filename=..": "resource",
  };
  const names = await page.evaluate((headers) => {
    const { organizationResourceFilename } = modules as typeof import("../web/organizations/frame/file-name");
    return headers.map((header) => organizationResourceFilename(header));
  }, Object.keys(table));
  // The names come back in the order of the keys, so the index pairs each with its header again.
  expect(Object.fromEntries(Object.keys(table).map((header, i) => [header, names[i]]))).toEqual(table);
});

test("a request that comes twice is carried out once", async ({ page, daemon }) => {
  await page.goto(ADDRESS);
  const club = await OrganizationPage.in(page);
  const commands = `/api/organizations/${READERS}/commands`;
  // The delay keeps the first request under way while the other two arrive, so they meet an
  // unfinished one and not a stored answer.
  await daemon.overrule({ path: commands, delay: 200 });
  // The last argument gives every message the same request_id, once, whatever the title; the title
  // decides whether it is a true repeat.
  const add = (title: string) =>
    club.ask("command", { request_id: title, kind: "task.add", payload: { title } }, { request_id: "once" });

  // The third differs in content under the same id and is the one refused. Its refusal is still
  // found in the first place, because it comes back ahead of the two delayed answers and the id
  // can't tell the three apart.
  const answers = await Promise.all([add("带伞"), add("带伞"), add("带两把伞")]);
  // The refusal doesn't wait for the others.
  expect(answers[0]).toMatchObject({ error: { status: 409, code: "request_conflict" } });
  expect(answers[1]).toMatchObject({ ok: true, data: { task: { title: "带伞" } } });
  expect(answers[2]).toEqual(answers[1]);
  expect(await daemon.requests(commands)).toHaveLength(1);

  // After many others it is forgotten, and counts as new.
  await club.run(async () => {
    // Sent one after another, these 64 push the id once out of what is remembered, so the same
    // addition then reaches the daemon as a second request.
    for (let i = 0; i < 64; i++) await (globalThis as never as { send: Send }).send("descriptor", null, {});
  }, null);
  await add("带伞");
  expect(await daemon.requests(commands)).toHaveLength(2);
});

test("when the authorisation ends, the page goes and a download under way isn't saved", async ({
  page,
  daemon,
}) => {
  // The clock is installed before the page loads, so that the timers the panel sets from the start
  // obey the test.
  await page.clock.install();
  await page.goto(ADDRESS);
  const club = await OrganizationPage.in(page);
  const downloads: unknown[] = [];
  page.on("download", (download) => downloads.push(download));
  const file = `/api/organizations/${READERS}/resources/charter/versions/1/download`;
  await daemon.overrule({ path: file, held: true });
  // Not awaited, since the answer is held back until the release below. The catch keeps a
  // rejection from failing the test once the frame has gone.
  club.ask("resource.download", { id: "charter", version: "1" }).catch(() => {});
  // The download has to have reached the daemon before the authorisation is withdrawn; otherwise
  // it might never have been under way.
  await expect.poll(() => daemon.requests(file)).toHaveLength(1);

  await daemon.play("organization", { trouble: "withdrawn" });
  // Listening starts before the release, so the answer can't slip by unnoticed.
  const answered = page.waitForResponse(`**${file}`);
  await page.clock.runFor(30_000);
  await expect(page.getByText("暂时无法访问组织")).toBeVisible();
  await expect(page.locator(".org-node-frame")).toHaveCount(0);
  await daemon.release();
  await (await answered).finished();
  // The answer has come in full by now. One more second gives a late save the time to show itself
  // before the list is found empty.
  await page.clock.runFor(1000);
  expect(downloads).toEqual([]);
});

test("a refusal reaches the page before the page goes", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto(ADDRESS);
  const club = await OrganizationPage.in(page);
  // With the clock standing still, nothing the panel has put on a timer can take the page away
  // before the answer to session is read. The second run afterwards lets that happen.
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);
  daemon.troubled = true;
  await daemon.play("organization", { trouble: "withdrawn" });
  expect(await club.ask("session")).toMatchObject({ error: { status: 403, code: "membership_revoked" } });
  await page.clock.runFor(1000);
  await expect(page.getByText("组织授权不可用")).toBeVisible();
  await expect(page.locator(".org-node-frame")).toHaveCount(0);
});

test("a page that never speaks gives way to a word about it, and opens again", async ({ page, daemon }) => {
  await page.clock.install();
  await daemon.play("organization", { page: "/nothing-here/" });
  daemon.troubled = true;
  await page.goto(ADDRESS);
  await expect(page.getByText("正在打开组织页面…")).toBeVisible();
  // The panel waits for a sign from the page; fifteen seconds of its clock are enough for it to
  // give up and remove the frame.
  await page.clock.runFor(15_000);
  await expect(page.getByText("组织页面未能建立连接")).toBeVisible();
  await expect(page.locator(".org-node-frame")).toHaveCount(0);

  // The node's page gets a working path first, so that the button has something to open.
  await daemon.play("organization", { page: "/readers/" });
  await page.getByRole("button", { name: "重新打开" }).click();
  await OrganizationPage.in(page);
});

test("what happens around the page never loads it again", async ({ page }) => {
  await page.goto(ADDRESS);
  const club = await OrganizationPage.in(page);
  // The number is set once per document and then kept. A frame that was loaded again would have a
  // fresh global object and draw another number.
  const mark = () => club.run(() => ((globalThis as { mark?: number }).mark ??= Math.random()), null);
  const loaded = await mark();

  const ask = page.getByRole("link", { name: "询问我的 Agent" });
  const chat = page.getByRole("complementary", { name: "询问我的 Agent" });
  await ask.click();
  const inside = chat.frameLocator("iframe");
  await expect(inside.getByText("组织上下文")).toBeVisible();
  await expect(inside.getByPlaceholder("和你的分身说点什么…")).toBeFocused();
  await expect(inside.getByRole("link", { name: "返回组织" })).toBeHidden();
  // The conversation is already open, so a request from the page, even one naming another
  // organization, must not add a second frame.
  await club.ask("chat.open", { organization: "another" });
  await expect(chat.locator("iframe")).toHaveCount(1);

  // Narrowing the window changes the layout with the conversation open: the tabs appear and the
  // link points to another chat address. Both are undone by widening it again, and the frame has
  // to survive each change.
  await page.setViewportSize({ width: 700, height: 800 });
  await expect(page.locator("#org-responsive-tabs nav")).toBeVisible();
  await expect(page.locator("#org-responsive-tabs [aria-current]")).toHaveCount(0);
  await expect(ask).toHaveAttribute("href", `#/chat/__vozud__?org_id=${READERS}`);
  await chat.getByRole("button", { name: "关闭对话" }).click();
  await expect(chat).toHaveCount(0);
  // Once the conversation is gone, the focus goes back to the organization's page and isn't lost.
  await expect(page.locator(".org-node-frame")).toBeFocused();

  await page.setViewportSize({ width: 1280, height: 800 });
  await expect(page.locator("#org-responsive-tabs")).toBeHidden();
  await expect(ask).toHaveAttribute("href", `#/chat?org_id=${READERS}`);
  expect(await mark()).toBe(loaded);
});

test("what the owner types beside the page doesn't end in it", async ({ page }) => {
  await page.goto(ADDRESS);
  const club = await OrganizationPage.in(page);
  await page.getByRole("link", { name: "询问我的 Agent" }).click();
  const composer = page.frameLocator(".org-chat-frame").getByPlaceholder("和你的分身说点什么…");
  await expect(composer).toBeFocused();
  await page.keyboard.type("别告诉");
  // The page tries to take the focus in the middle of a sentence. The second half typed after it
  // must still land in the composer.
  await club.run(takeFocus, null);
  await page.keyboard.type("他们");
  await expect(composer).toHaveValue("别告诉他们");
});

test.describe("on a phone", () => {
  test.use(phone);

  test("a step back closes the conversation that covers the page, and leaves the page as it is", async ({
    page,
  }) => {
    // Starting elsewhere puts an entry in the history before the organization, which the last step
    // back can then return to.
    await page.goto("/#/me");
    await follow(page, ADDRESS.slice(1));
    const club = await OrganizationPage.in(page);
    const mark = () => club.run(() => ((globalThis as { mark?: number }).mark ??= Math.random()), null);
    const loaded = await mark();
    const chat = page.getByRole("complementary", { name: "询问我的 Agent" });
    const stepBack = () => page.evaluate(() => history.back());
    // Both ways of closing are tried in turn on the same page. Neither may leave an entry behind
    // in the history, or the single step back after the loop wouldn't reach /me.
    for (const close of [stepBack, () => chat.getByRole("button", { name: "关闭对话" }).tap()]) {
      await page.getByRole("link", { name: "询问我的 Agent" }).tap();
      await expect(chat.frameLocator("iframe").getByText("组织上下文")).toBeVisible();
      await close();
      await expect(chat).toHaveCount(0);
      expect(await mark()).toBe(loaded);
    }
    await page.goBack();
    await expect(page).toHaveURL(/#\/me$/);
  });

  for (const browser of ["a browser of today", "an older browser"]) {
    test(`the conversation closes with a file open in it, and a step back leaves the page, in ${browser}`, async ({
      page,
      daemon,
    }) => {
      // Takes the Navigation API away before any script of the page runs, in its frames too, so
      // the panel has to manage with the older history.
      if (browser !== "a browser of today")
        await page.addInitScript(() => Object.defineProperty(window, "navigation", { value: undefined }));
      await page.goto("/#/me");
      const talk = `/api/autonomy/chat?org_id=${READERS}`;
      // The daemon's real answer is fetched and the first 线上 in it turned into a link to a file,
      // so the rest of the conversation stays as it was. This has to be in place before the
      // conversation opens.
      const said = await (await page.request.get(talk)).text();
      const file = `[书单](${addressOf("行程/稳达搬家-报价单.pdf")})`;
      await daemon.overrule({ path: talk, text: said.replace("线上", file) });
      await follow(page, ADDRESS.slice(1));
      await page.getByRole("link", { name: "询问我的 Agent" }).tap();
      const chat = page.getByRole("complementary", { name: "询问我的 Agent" });
      await chat.frameLocator("iframe").getByRole("link", { name: "书单" }).tap();
      await expect(chat.frameLocator("iframe").getByRole("dialog")).toBeVisible();
      await chat.getByRole("button", { name: "关闭对话" }).tap();
      // The file was still open in the inner frame when the conversation closed. One step back
      // must nevertheless leave the organization, not stop at something left over from that frame.
      await page.goBack();
      await expect(page).toHaveURL(/#\/me$/);
    });
  }
});

test.describe("on a tablet", () => {
  test.use({ hasTouch: true });

  test("a finger leads from what the owner writes into the page", async ({ page }) => {
    await page.goto(ADDRESS);
    const club = await OrganizationPage.in(page);
    await page.getByRole("link", { name: "询问我的 Agent" }).click();
    const composer = page.frameLocator(".org-chat-frame").getByPlaceholder("和你的分身说点什么…");
    await composer.tap();
    await page.keyboard.type("别告诉他们");
    // Whoever has just pressed a key is still writing.
    await page.waitForTimeout(500);
    // The page gets an input of its own, added last, so that the locator below finds it and there
    // is a place for the typing to go.
    await club.run(() => document.body.append(document.createElement("input")), null);
    await club.locator("input").last().tap();
    await page.keyboard.type("你好");
    await expect(club.locator("input").last()).toHaveValue("你好");
  });
});

test("uploads also work over plain http on a local address", async ({ page, daemon }) => {
  await page.goto(`http://panel.test:${new URL(daemon.url).port}${ADDRESS}`);
  // Makes sure the conditions are as meant: without a secure context there is no crypto.subtle, so
  // the upload can't depend on it.
  expect(await page.evaluate(() => [isSecureContext, typeof crypto.subtle])).toEqual([false, "undefined"]);
  const club = await OrganizationPage.in(page);
  const sent = await club.run(async (text) => {
    const bytes = new TextEncoder().encode(text).buffer;
    const { send } = globalThis as never as { send: Send };
    const one = { request_id: "upload" };
    const upload = (name: string) => send("resource.upload", { bytes, name, relative_path: "照片" }, one);
    // All three share one request_id and are sent in turn. The second is an exact repeat and
    // succeeds without another upload; the third has a different name and is a conflict.
    return [await upload("窗.txt"), await upload("窗.txt"), await upload("门.txt")];
  }, "二楼靠窗");
  // The size is 12 because each of the four characters takes three bytes in UTF-8.
  expect(sent).toMatchObject([
    { ok: true, data: { resource: { name: "窗.txt", path: "照片", size: 12 } } },
    { ok: true },
    { error: { code: "request_conflict" } },
  ]);
  expect(await daemon.requests(`/api/organizations/${READERS}/resources/uploads`)).toHaveLength(1);
});
