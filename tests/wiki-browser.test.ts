// The wiki as its owner uses it: finding a document, reading and hiding it, changing what the Vozud collects, and keeping
// things at the top.

import type { Page } from "@playwright/test";
import { desktop, expect, follow, phone, pressAt, readIsOver, test } from "./panel";

/**
 * Both locators look their element up again at every use, so a test can hold on to them while the
 * tree or the document is drawn anew. They fit the desktop layout; the phone tests further down go
 * by #mw-tree and .fv-md instead.
 */
const tree = (page: Page) => page.locator(".wk-tree");
const reader = (page: Page) => page.locator("#wk-doc");
/**
 * The path is percent-encoded, its slashes as %2F, so that all of it stands as one piece behind
 * #/wiki/. Decoded it is external/daily/作息与精力.md, the name that the assertions on the tree look
 * for.
 */
const ENERGY = "#/wiki/external%2Fdaily%2F%E4%BD%9C%E6%81%AF%E4%B8%8E%E7%B2%BE%E5%8A%9B.md";

test("a document opens with the tree open around it, its links lead on, and back leads back", async ({
  page,
}) => {
  await page.goto(`/${ENERGY}`);
  await expect(reader(page).getByRole("heading", { name: "P12 九点半以前不开会" })).toBeVisible();
  // An assertion on one element fails when its locator matches several, so .last() settles for
  // one, should more than one row carry the mark.
  await expect(tree(page).locator(".file.on").last()).toContainText("作息与精力.md");
  await reader(page).getByRole("link", { name: "口径" }).click();
  await expect(reader(page)).toContainText("每周一早上更新");
  await page.goBack();
  await expect(reader(page)).toContainText("九点半以前不开会");
});

test("a document that was open before is in sight in the tree when it opens again", async ({ page }) => {
  // In a low window the opened tree is less likely to fit, so being in the viewport takes
  // scrolling and isn't had for free.
  await page.setViewportSize({ width: 1280, height: 600 });
  await page.goto("/#/wiki");
  await page.getByRole("button", { name: "目录" }).click();
  // The locator is evaluated anew each time: a node that was opened drops out of it, and closed
  // ones that come to light inside it join. Those still hidden in a closed node are left out,
  // since a click on them would wait in vain.
  const closed = tree(page).locator(".node [aria-expanded=false]").filter({ visible: true });
  // count() doesn't wait. Before the tree has arrived it would return 0, and the loop below would
  // end without opening anything.
  await closed.first().waitFor();
  while ((await closed.count()) > 0) await closed.first().click();
  // The first name comes twice on purpose: its second turn is the document that was open before,
  // with another one opened in between.
  for (const name of ["口径.md", "thinking.md", "口径.md"]) {
    await tree(page).getByRole("link", { name }).last().click();
    await expect(reader(page).getByRole("heading", { name })).toBeVisible();
    await expect(tree(page).locator(".file.on").last()).toBeInViewport();
  }
});

test("the search finds by name and by text, and goes by the arrow keys", async ({ page }) => {
  await page.goto("/#/wiki");
  await page.getByPlaceholder("搜索 Wiki").fill("香菜");
  const hits = page.locator("#wk-hits").getByRole("option");
  await expect(hits.first()).toContainText("香菜");
  // The count is taken only after the first hit has appeared, because count() returns whatever is
  // there at that moment. ArrowUp with nothing chosen yet goes round to the end: of four hits it
  // selects the one at index 3.
  const count = await hits.count();
  await page.keyboard.press("ArrowUp");
  await expect(hits.nth(count - 1)).toHaveAttribute("aria-selected", "true");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await expect(hits).toHaveCount(0);
  await expect(reader(page)).toContainText("香菜");
  await page.getByPlaceholder("搜索 Wiki").fill("没有这回事");
  await expect(page.locator("#wk-hits")).toContainText("没找到「没有这回事」");
});

test("a search that fails leaves no hits of another word, and is made again", async ({ page, daemon }) => {
  await page.goto("/#/wiki");
  const hits = page.locator("#wk-hits");
  await page.getByPlaceholder("搜索 Wiki").fill("香菜");
  await expect(hits.getByRole("option").first()).toContainText("香菜");
  // Only the second search is made to fail, so the hits of the first are still on the screen when
  // the error comes. They have to give way to it, or they would pass for hits of the new word.
  await daemon.overrule({ path: "/api/wiki/search", status: 500, body: { error: "索引坏了" } });
  await page.getByPlaceholder("搜索 Wiki").fill("跑步");
  await expect(hits).toContainText("索引坏了");
  await expect(hits.getByRole("option")).toHaveCount(0);
  // The overrule has no limit of times, so it has to be lifted before the retry, which would
  // otherwise meet the same error.
  await daemon.clear();
  await hits.getByRole("button", { name: "重试" }).click();
  await expect(hits.getByRole("option").first()).toContainText("跑步");
});

test("a document waits for nothing beside it, and each part that couldn't be read is asked for again", async ({
  page,
  daemon,
}) => {
  // The overrules are set before the page opens, so that the very first reads meet them. The pins
  // hang and the two others fail, while the document itself is left alone and has to appear
  // regardless.
  await daemon.overrule({ path: "/api/wiki/pins", hang: true });
  await daemon.overrule({ path: "/api/scores", status: 500 });
  await daemon.overrule({ path: "/api/schema", status: 500, body: { error: "读不到" } });
  await page.goto(`/${ENERGY}`);
  await expect(reader(page)).toContainText("九点半以前不开会");
  await expect(tree(page)).toContainText("载入失败: 读不到");
  // A zero would pass the failed read off as an empty result.
  await expect(tree(page)).not.toContainText("0 维");
  await daemon.clear();
  // This one press is all the test does after the daemon is well again. The marked row, the size
  // in the document and the percentage must follow without a reload.
  await tree(page).getByRole("button", { name: "重试" }).click();
  await expect(tree(page).locator(".file.on").last()).toContainText("作息与精力.md");
  await expect(reader(page)).toContainText("KB");
  await expect(page.locator("#wkd-distill")).toContainText("%");
  await reader(page).getByRole("link", { name: "口径" }).click();
  await expect(reader(page)).toContainText("每周一早上更新");
});

test("the tree comes although a document was opened before it was there", async ({ page, daemon }) => {
  // The first read of the tree is held back and then answered with an error, and the limit of one
  // lets a further read through. The marked row at the end can therefore come only from another
  // read.
  await daemon.overrule({ path: "/api/wiki/tree", held: true, status: 500, times: 1 });
  await page.goto("/#/wiki");
  await page.getByRole("button", { name: "目录" }).click();
  // toHaveText with a string compares the whole text, so this also says that nothing but the
  // loading note stands in the tree.
  await expect(tree(page)).toHaveText("载入中…");
  await follow(page, ENERGY);
  await expect(reader(page)).toContainText("九点半以前不开会");
  await daemon.release();
  await expect(tree(page).locator(".file.on").last()).toContainText("作息与精力.md");
  await expect(reader(page)).toContainText("九点半以前不开会");
});

test("hiding a document shows at once, and a refusal changes nothing", async ({ page, daemon }) => {
  await page.goto(`/${ENERGY}`);
  // The refusal holds for one request. The same button pressed a second time below gets through,
  // which shows that the refused press has left the page in working order.
  await daemon.overrule({ path: "/api/wiki/visibility", status: 500, body: { error: "写不进去" }, times: 1 });
  await reader(page).getByRole("button", { name: "设为不可见" }).click();
  await expect(page.locator(".toast")).toHaveText("操作失败: 写不进去");
  await expect(reader(page)).toContainText("九点半以前不开会");
  // The button is seen while the document is still open to view, so its absence after the hiding
  // can't come from a name that matched nothing in the first place.
  const history = reader(page).getByRole("button", { name: "修改历史" });
  await expect(history).toBeVisible();
  await reader(page).getByRole("button", { name: "设为不可见" }).click();
  await expect(reader(page)).toContainText("此文档已设为不可见");
  // It tells what the document says.
  await expect(history).toHaveCount(0);
  await expect(reader(page).getByRole("button", { name: "分享长图" })).toHaveCount(0);
  await expect(tree(page).locator(".file.on .wk-lock")).toHaveCount(1);
});

test("a document that was deleted is gone from the tree, and the others stay as they were", async ({
  page,
}) => {
  await page.goto(`/${ENERGY}`);
  await reader(page).getByRole("button", { name: "设置" }).click();
  await page.getByRole("menuitem", { name: "删除此 wiki" }).click();
  // The menu item and the button that confirms have the same name; only their roles tell them
  // apart.
  await page.getByRole("button", { name: "删除此 wiki" }).click();
  await expect(reader(page)).toContainText("这篇 Wiki 文档已删除");
  await expect(tree(page).getByText("作息与精力.md")).toHaveCount(0);
  await expect(tree(page).getByText("一周吃什么.md")).toBeVisible();
  // It was pinned as well, and can still be taken off there.
  await expect(page.locator("#wkp-box .gone")).toHaveText(/作息与精力/);
});

/**
 * Opens the card of a node through the button in its row. The text is matched as a part of the
 * row's text, and a click needs exactly one match, so `node` has to single out one row. A node
 * inside a closed one needs its parent opened first, as the tests with 人际关系 do.
 */
const cardOf = (page: Page, node: string) =>
  tree(page).locator(".wk-row", { hasText: node }).getByTitle("看节点 schema").click();

test("who sees a node shows as it is by now, whichever device has changed it", async ({ page, daemon }) => {
  await page.goto(`/${ENERGY}`);
  await expect(tree(page)).toContainText("世界观");
  // page.request sends from outside the page's own scripts, as another device would. The page has
  // to find out about the change by itself.
  const elsewhere = (path: string, data: object) => page.request.post(`/api/schema/node${path}`, { data });
  await elsewhere("/worldview/visibility", { visible: false });
  await cardOf(page, "世界观");
  const flip = (word: string) => reader(page).getByRole("button", { name: word });
  await expect(flip("设为可见")).toBeVisible();
  await elsewhere("/worldview/visibility", { visible: true });
  await elsewhere("", { parent: "network", node: { id: "neighbour", name: "邻居" } });
  // The event is only dispatched, and the page stays visible all the while. One return to the page
  // has to bring both changes made above: the flipped visibility and the new child.
  await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
  await expect(flip("设为不可见")).toBeVisible();
  await expect(tree(page).locator("#row-n-neighbour")).toHaveCount(1);

  await elsewhere("/worldview/visibility", { visible: false });
  await daemon.offline(true);
  // The connection comes back only after the page has noticed that it was gone; a shorter gap
  // might pass without any new read.
  await expect(page.locator("#tunnel-offline-banner")).toBeVisible();
  await daemon.offline(false);
  await expect(flip("设为可见")).toBeVisible();
});

test("a press that was to hide a node doesn't show it to others", async ({ page, daemon }) => {
  // The clock has to be in place before the page loads, so that the page's timers and dates run by
  // it from the start.
  await page.clock.install();
  await page.goto(`/${ENERGY}`);
  await expect(tree(page)).toContainText("世界观");
  const path = "/api/schema/node/worldview/visibility";
  await page.request.post(path, { data: { visible: false } });
  // The clock can only be paused at a time still to come, so the page's own present serves as the
  // base. From here on time moves only by runFor, and how fast the test machine is no longer
  // matters.
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);
  await cardOf(page, "世界观");
  const show = reader(page).getByRole("button", { name: "设为可见" });
  await expect(show).toBeVisible();
  // The clock has stood still since before the card opened, so for the page this press comes at
  // the very moment the button appears. It must not count; the same press a second later does.
  await pressAt(page, show);
  await page.clock.runFor(1000);
  await pressAt(page, show);
  await expect(reader(page).getByRole("button", { name: "设为不可见" })).toBeVisible();
  // One request is the test's own post above, the other the second press. Had the first press been
  // sent as well, there would be three.
  expect(await daemon.requests(path)).toHaveLength(2);
});

test("what the owner types into a node survives a refusal, other documents and what the Vozud writes", async ({
  page,
  daemon,
}) => {
  daemon.troubled = true;
  await page.goto(`/${ENERGY}`);
  await cardOf(page, "世界观");
  await reader(page).getByRole("button", { name: "编辑" }).click();
  await reader(page).getByLabel("写什么").fill("只记他自己说过的话");
  // An empty name is what gets the save refused. The text in the other field has to outlast that.
  await reader(page).getByLabel("节点中文名").fill("");
  await reader(page).getByRole("button", { name: "保存" }).click();
  await expect(page.locator(".toast")).toHaveText("保存失败:名字不能为空");
  await expect(reader(page).getByLabel("写什么")).toHaveValue("只记他自己说过的话");
  // Changed back, it was left alone.
  await reader(page).getByLabel("描述").press("x");
  await reader(page).getByLabel("描述").press("Backspace");

  await tree(page).getByText("一周吃什么.md").click();
  await expect(reader(page)).toContainText("周五出去吃");
  // The Vozud rewrites the description while another document lies over the half-written node, so
  // the form has to bring old drafts and new stored text together when it opens again.
  await daemon.play("wiki.schema", { id: "worldview", desc: "分身刚改过的描述" });
  await cardOf(page, "世界观");
  await reader(page).getByRole("button", { name: "编辑" }).click();
  await expect(reader(page).getByLabel("写什么")).toHaveValue("只记他自己说过的话");
  // The two are the text that was filled in and the name that was emptied. The description was
  // typed back to what it had been, so it isn't a draft and shows the Vozud's newer text.
  await expect(reader(page).getByText("还没保存")).toHaveCount(2);
  await expect(reader(page).getByLabel("描述")).toHaveValue("分身刚改过的描述");
  // Opening the form once more must not turn the untouched description into a draft that would
  // hide later changes.
  await cardOf(page, "世界观");
  await reader(page).getByRole("button", { name: "编辑" }).click();
  await expect(reader(page).getByLabel("描述")).toHaveValue("分身刚改过的描述");
  // This changes a field that the owner hasn't touched while the form is open. Saving must not put
  // the older value back, which is why the text is looked for again after the save.
  await daemon.play("wiki.schema", { id: "worldview", format_hint: "分身又添了一句" });

  await reader(page).getByLabel("节点中文名").fill("看世界");
  await reader(page).getByRole("button", { name: "保存" }).click();
  await expect(reader(page).getByRole("heading", { name: "看世界" })).toBeVisible();
  for (const text of ["只记他自己说过的话", "分身刚改过的描述", "分身又添了一句"])
    await expect(reader(page)).toContainText(text);
  await expect(tree(page)).toContainText("看世界");
  // Saved, so there is nothing left to come back to.
  await reader(page).getByRole("button", { name: "编辑" }).click();
  await expect(reader(page).getByLabel("节点中文名")).toHaveValue("看世界");
});

for (const [layout, use] of Object.entries({ desktop, phone }))
  test.describe(`a node that is given a child, ${layout}`, () => {
    test.use(use);
    test("keeps its own documents", async ({ page }) => {
      await page.goto("/#/wiki");
      const node = { id: "clients", name: "客户", type: "item", children: [] };
      await page.request.post("/api/schema/node", { data: { parent: "network", node } });
      // The child was added behind the page's back; after the reload the tree is drawn with it
      // from the start.
      await page.reload();
      await page.getByRole("button", { name: "目录" }).click();
      // One locator for both layouts: each draws its tree under a selector of its own.
      const all = page.locator(".wk-tree, #mw-tree");
      // The order matters, as the second node lies inside the first. A pinned node has a button of
      // the same name, so .last() keeps the click from being ambiguous.
      for (const name of ["人际关系", "身边的人"]) await all.getByRole("button", { name }).last().click();
      await expect(all.getByText("客户")).toBeVisible();
      await expect(all.getByRole("link", { name: /林晚/ }).last()).toBeVisible();
    });
  });

test("the cursor in a node stays when its texts are read once more", async ({ page, daemon }) => {
  await page.goto(`/${ENERGY}`);
  await cardOf(page, "世界观");
  // The next read of the schema is held, so that the form is open and a piece of its text selected
  // before the answer arrives.
  await daemon.overrule({ path: "/api/schema", held: true, times: 1 });
  await reader(page).getByRole("button", { name: "编辑" }).click();
  const text = reader(page).getByLabel("写什么");
  await text.evaluate((field: HTMLTextAreaElement) => field.setSelectionRange(2, 4));
  // The wait is set up before the release, or the answer could slip by unheard. It is needed
  // because the check below reads the cursor once and doesn't try again: too early, it would find
  // the 2 whatever the answer did.
  const read = readIsOver(page, "/api/schema");
  await daemon.release();
  await read;
  expect(await text.evaluate((field: HTMLTextAreaElement) => field.selectionStart)).toBe(2);
});

test("what was called off in a node never comes back over a newer text", async ({ page, daemon }) => {
  await page.goto(`/${ENERGY}`);
  const text = reader(page).getByLabel("描述");
  const edit = async () => {
    await cardOf(page, "世界观");
    await reader(page).getByRole("button", { name: "编辑" }).click();
  };
  await edit();
  await text.fill("算了");
  await reader(page).getByRole("button", { name: "取消" }).click();
  // The first round shows whether the dropped words beat a newer text at once, the second whether
  // they come back after the page was left and returned to.
  for (const now of ["分身刚改过的描述", "后来又改了"]) {
    await daemon.play("wiki.schema", { id: "worldview", desc: now });
    await edit();
    await expect(text).toHaveValue(now);
    await follow(page, "#/changelog");
    await page.goBack();
  }
});

test("a reload asks while a half-written node is out of sight", async ({ page }) => {
  const asked: string[] = [];
  // With a listener in place Playwright leaves the dialog to it, and the page stands still until
  // it is answered. Accepting lets the reload go on.
  page.on("dialog", (dialog) => {
    asked.push(dialog.type());
    return dialog.accept();
  });
  await page.goto(`/${ENERGY}`);
  await cardOf(page, "健康");
  await reader(page).getByRole("button", { name: "编辑" }).click();
  await reader(page).getByLabel("描述").pressSequentially("半句话");
  await cardOf(page, "世界观");
  await expect(reader(page).getByRole("heading", { name: "世界观" })).toBeVisible();
  await page.reload();
  expect(asked).toEqual(["beforeunload"]);
  await expect(reader(page)).toContainText("九点半以前不开会");
  // The accepted reload has thrown the draft away, so nothing is unsaved any more and the list has
  // to stay at one question.
  await page.reload();
  expect(asked).toHaveLength(1);
});

test("what is typed while a node is being saved isn't thrown away", async ({ page, daemon }) => {
  await page.goto(`/${ENERGY}`);
  await cardOf(page, "健康");
  await reader(page).getByRole("button", { name: "编辑" }).click();
  await reader(page).getByLabel("描述").fill("第一句");
  // Only the first PATCH is held. It carries the first sentence, and the second is typed while it
  // is on its way; the later save gets through unhindered.
  await daemon.overrule({ method: "PATCH", path: "/api/schema/node/health", held: true, times: 1 });
  await reader(page).getByRole("button", { name: "保存" }).click();
  await reader(page).getByLabel("描述").fill("第一句，第二句");
  await daemon.release();
  await expect(page.locator(".toast")).toContainText("已保存");
  // The answer to the first save knows only the first sentence. Filling the form from it would
  // lose the second.
  await expect(reader(page).getByLabel("描述")).toHaveValue("第一句，第二句");
  await reader(page).getByRole("button", { name: "保存" }).click();
  await expect(reader(page).locator(".wk-card > p")).toHaveText("第一句，第二句");
});

test("a document that comes late doesn't take the place of a form", async ({ page, daemon }) => {
  await page.goto(`/${ENERGY}`);
  await expect(reader(page)).toContainText("九点半以前不开会");
  await daemon.overrule({ path: "/api/wiki/file*", held: true });
  // The wait begins before the click that asks for the document, and ends before the form is
  // looked at. Without it the last assertion would pass at once, with the late answer still to
  // come.
  const late = readIsOver(page, "/api/wiki/file");
  await tree(page).getByText("一周吃什么.md").click();
  await cardOf(page, "健康");
  await reader(page).getByRole("button", { name: "编辑" }).click();
  await reader(page).getByLabel("描述").fill("半句话");
  await daemon.release();
  await late;
  await expect(reader(page).getByLabel("描述")).toHaveValue("半句话");
});

test("when the computer was away, a form keeps its text and a document comes after all", async ({
  page,
  daemon,
}) => {
  // Takes the daemon away, runs `meanwhile`, and brings it back. Waiting for the banner to show
  // and then to go makes sure that the page has noticed both turns, so that one outage doesn't run
  // into the next.
  const away = async (meanwhile: () => Promise<void>) => {
    await daemon.offline(true);
    await meanwhile();
    await expect(page.locator("#tunnel-offline-banner")).toBeVisible();
    await daemon.offline(false);
    await expect(page.locator("#tunnel-offline-banner")).toHaveCount(0);
  };
  await page.goto(`/${ENERGY}`);
  await cardOf(page, "健康");
  await reader(page).getByRole("button", { name: "编辑" }).click();
  await reader(page).getByLabel("描述").fill("半句话");
  await away(async () => {});
  await expect(reader(page).getByLabel("描述")).toHaveValue("半句话");
  // The document is asked for during the outage and fails. Nobody presses retry afterwards; the
  // return of the connection alone has to bring it.
  await away(async () => {
    await tree(page).getByText("一周吃什么.md").click();
    await expect(reader(page)).toContainText("载入失败");
  });
  await expect(reader(page)).toContainText("周五出去吃");
  const path = "external/daily/一周吃什么.md";
  await away(async () => {});
  await expect(reader(page)).toContainText("周五出去吃");
  // The document is hidden while the connection is there, and the page isn't told. The outage that
  // follows is what makes it read the document again; the one before, with nothing changed, had to
  // leave it as it was.
  await page.request.post("/api/wiki/visibility", { data: { path, visible: false } });
  await away(async () => {});
  await expect(reader(page)).toContainText("此文档已设为不可见");
});

test("people get children of the owner's own, which can be deleted again", async ({ page, daemon }) => {
  await page.goto(`/${ENERGY}`);
  await cardOf(page, "健康");
  await expect(reader(page).getByRole("button", { name: "添加子节点" })).toHaveCount(0);
  // The row of the node to be opened lies inside this one and can't be clicked while it is closed.
  await tree(page).getByRole("button", { name: "人际关系" }).click();
  await tree(page).locator("#row-n-network").getByTitle("看节点 schema").click();
  await reader(page).getByRole("button", { name: "添加子节点" }).click();
  // Blanks alone count as empty. The id given further down has blanks around it too, and is
  // expected to reach the daemon as “classmate”.
  await reader(page).getByLabel("id").fill("  ");
  await reader(page).getByLabel("中文名").fill("同学");
  await reader(page).getByRole("button", { name: "添加" }).click();
  await expect(page.locator(".toast")).toHaveText("id 和中文名必填");
  await reader(page).getByLabel("id").fill(" classmate ");
  await reader(page).getByLabel("可有多个").check();
  // Two presses in quick succession may send only one POST, which the filtered list of requests
  // confirms below.
  await reader(page).getByRole("button", { name: "添加" }).dblclick();
  await expect(reader(page).getByRole("heading", { name: "同学" })).toBeVisible();
  await expect(tree(page).getByRole("button", { name: "同学" })).toBeInViewport();
  const sent = (await daemon.requests("/api/schema/node")).filter(({ method }) => method === "POST");
  expect(sent).toHaveLength(1);
  // toMatchObject leaves room for further fields. Those named here must be as given, among them
  // the two maturity texts, which go out empty because nobody filled them in.
  expect(sent[0]!.body).toMatchObject({
    parent: "network",
    node: { id: "classmate", name: "同学", multiplicity: "many", maturity: { empty: "", mature: "" } },
  });

  // The scores find a node in the tree that is gone by then.
  await daemon.overrule({ path: "/api/scores", delay: 300 });
  // With 300 ms against 900, scores asked for at the same time come about 600 ms before the tree,
  // while the old one with the deleted node still stands.
  await daemon.overrule({ path: "/api/wiki/tree", delay: 900 });
  await reader(page).getByRole("button", { name: "删除" }).click();
  await page.getByRole("button", { name: "确定" }).click();
  await expect(reader(page).getByRole("heading", { name: "身边的人" })).toBeVisible();
  await expect(tree(page).getByText("同学")).toHaveCount(0);
});

test("pins stand at the top, open in place and can be moved", async ({ page, daemon }) => {
  await page.goto(`/${ENERGY}`);
  const pins = page.locator("#wkp-box .pin");
  await expect(pins).toHaveCount(2);
  const worldview = tree(page).locator("#row-n-worldview");
  await worldview.hover();
  await daemon.overrule({
    path: "/api/wiki/pins",
    method: "POST",
    status: 500,
    body: { error: "满了" },
    times: 1,
  });
  // 置顶 is also a part of 取消置顶, and without `exact` a title counts as soon as it contains the text.
  await worldview.getByTitle("置顶", { exact: true }).click();
  await expect(page.locator(".toast")).toHaveText("置顶没存下：满了");
  await expect(pins).toHaveCount(2);
  await worldview.getByTitle("置顶", { exact: true }).click();
  await expect(pins).toHaveCount(3);
  // The row it was pinned from stays closed.
  await expect(tree(page).locator("#files-n-worldview")).toBeHidden();
  // The drop lands 3 pixels below the upper edge of the first pin, which has to put the dragged
  // one before it and not after it.
  await pins.nth(2).dragTo(pins.nth(0), { targetPosition: { x: 40, y: 3 } });
  await expect(pins.nth(0)).toContainText("世界观");
  // The pin is found by its text, since the first drag has moved the others one place down.
  await pins.filter({ hasText: "作息与精力" }).dragTo(pins.nth(0), { targetPosition: { x: 40, y: 3 } });
  await expect(pins.nth(0)).toContainText("作息与精力");
  await page.locator("#wkp-box").getByRole("button", { name: "身边的人" }).click();
  await page.locator("#wkp-box").getByRole("link", { name: "陈屿" }).click();
  await expect(reader(page)).toContainText("徒步的领头人");
  // Opened from the box, the document is marked there too, and an assertion on a single text
  // allows only one mark in it.
  await expect(page.locator("#wkp-box .on")).toHaveText("陈屿");
});

test("what was done shows also when its answer got lost", async ({ page, daemon }) => {
  // The daemon carries the request out, and then the connection breaks. That happens once, so
  // whatever the panel asks next to find out what became of it gets a real answer.
  const loseOne = (path: string) => daemon.overrule({ path, after: true, cut: true, times: 1 });
  await page.goto(`/${ENERGY}`);
  const press = (name: string) => reader(page).getByRole("button", { name }).click();
  // Earlier messages may still be on the screen, so the newest is the one that counts.
  const said = (text: string) => expect(page.locator(".toast").last()).toHaveText(text);

  await loseOne("/api/wiki/visibility");
  await press("设为不可见");
  await expect(reader(page)).toContainText("此文档已设为不可见");

  await loseOne("/api/wiki/file/delete");
  await press("设置");
  await page.getByRole("menuitem", { name: "删除此 wiki" }).click();
  await page.getByRole("button", { name: "删除此 wiki" }).click();
  await expect(reader(page)).toContainText("这篇 Wiki 文档已删除");

  await tree(page).getByRole("button", { name: "人际关系" }).click();
  await cardOf(page, "身边的人");
  await loseOne("/api/schema/node/network/visibility");
  await press("设为不可见");
  await said("节点已设为不可见");
  await expect(reader(page).getByRole("button", { name: "设为可见" })).toBeVisible();

  // Creating is the delicate case: sent a second time, the same request would meet a node that is
  // already there. The panel still has to end with the message of success.
  await loseOne("/api/schema/node");
  await press("添加子节点");
  await reader(page).getByLabel("id").fill("classmate");
  await reader(page).getByLabel("中文名").fill("同学");
  await press("添加");
  await expect(reader(page).getByRole("heading", { name: "同学" })).toBeVisible();
  await said("已添加 classmate");
});

test.describe("on the phone", () => {
  test.use(phone);

  test("no pin seems to be gone before the documents are known, and a red dot tells of changes", async ({
    page,
    daemon,
  }) => {
    await daemon.overrule({ path: "/api/wiki/tree", held: true });
    const pinsRead = readIsOver(page, "/api/wiki/pins");
    await page.goto("/#/wiki");
    await expect(page.locator(".wkd-dot")).toBeVisible();
    await page.getByRole("button", { name: "目录" }).tap();
    // Only once the pins have been answered does the zero below say anything: they are known, but
    // aren't shown until the tree can tell which of their documents exist. Before that, zero would
    // merely mean that nothing has arrived.
    await pinsRead;
    const pins = page.locator("#mwp-box .mw-row");
    await expect(pins).toHaveCount(0);
    await daemon.release();
    await expect(pins).toHaveCount(2);
    await expect(page.locator("#mwp-box .gone")).toHaveCount(0);
  });

  test("something new at the top shows also when the answer got lost", async ({ page, daemon }) => {
    await page.goto("/#/wiki");
    await page.getByRole("button", { name: "目录" }).tap();
    const pins = page.locator("#mwp-box .mw-row");
    await expect(pins).toHaveCount(2);
    // Only the POST loses its answer; reading the pins stays possible, and that can show that the
    // third one is there. No message may appear, since the pin was in fact stored.
    await daemon.overrule({ path: "/api/wiki/pins", method: "POST", after: true, cut: true, times: 1 });
    await page.locator("#mw-tree .mw-row", { hasText: "健康" }).getByRole("button", { name: "更多" }).tap();
    await page.getByRole("button", { name: "置顶", exact: true }).tap();
    await expect(pins).toHaveCount(3);
    await expect(page.locator(".toast")).toHaveCount(0);
  });

  test("nodes open, a change leads to its entry, and what was left open is open again", async ({ page }) => {
    await page.goto("/#/wiki");
    await page.getByRole("button", { name: /九点半以前不开会/ }).tap();
    await page.getByRole("button", { name: "打开 Wiki 页面" }).tap();
    await expect(page.locator(".wu-hit")).toHaveText("P12 九点半以前不开会");
    await expect(page.locator(".wu-hit")).toBeInViewport();
    await page.getByRole("button", { name: "返回" }).tap();
    await page.getByRole("button", { name: "目录" }).tap();
    await page.getByRole("button", { name: /日常生活/ }).tap();
    await page.getByRole("link", { name: /一周吃什么/ }).tap();
    await expect(page.locator(".fv-md")).toContainText("周五出去吃");
    await page.getByRole("link", { name: "林晚" }).tap();
    await expect(page.locator(".fv-md")).toContainText("喜欢看展");
    // The first step back goes from the person to the document, the second to the tree. There the
    // link has to be visible without another tap on its folder, which was left open.
    await page.getByRole("button", { name: "返回" }).tap();
    await page.getByRole("button", { name: "返回" }).tap();
    await expect(page.getByRole("link", { name: /一周吃什么/ })).toBeVisible();
  });

  test("links lead on before the wiki itself was opened", async ({ page, daemon }) => {
    await page.goto(`/#/wiki/${encodeURIComponent("external/daily/一周吃什么.md")}`);
    await expect(page.getByRole("link", { name: "林晚" })).toBeVisible();
    await page.getByRole("button", { name: "分享长图" }).tap();
    // In a picture they are plain words.
    await expect(page.getByRole("dialog", { name: "分享长图" })).toContainText("和林晚吃饭不点香菜");
    // The dialog has to go first, as it lies over the link that is tapped next.
    await page.keyboard.press("Escape");
    await page.getByRole("link", { name: "林晚" }).tap();
    await expect(page.locator(".fv-md")).toContainText("喜欢看展");
    await daemon.overrule({ path: "/api/wiki/brain", body: { summary: "常和[[林晚]]在一起" } });
    await page.goto("/#/portrait");
    // The goto before changes only what follows the #, which keeps the document loaded. Only the
    // reload brings a fresh one, in which the wiki hasn't been opened yet.
    await page.reload();
    await page.getByRole("link", { name: "林晚" }).tap();
    await expect(page.locator(".fv-md")).toContainText("喜欢看展");
  });

  test("what another device has hidden isn't shared as a picture", async ({ page }) => {
    const path = "external/daily/一周吃什么.md";
    await page.goto(`/#/wiki/${encodeURIComponent(path)}`);
    const share = page.getByRole("button", { name: "分享长图" });
    // The page has to have drawn the document as a visible one before it is hidden from outside.
    // The tap then falls on a button that is out of date, and has to end in the note instead of a
    // picture.
    await share.waitFor();
    await page.request.post("/api/wiki/visibility", { data: { path, visible: false } });
    await share.tap();
    await expect(page.locator(".m-empty")).toHaveText("🔒 此文档已设为不可见");
    await expect(page.getByRole("dialog")).toHaveCount(0);
    await expect(share).toBeHidden();
  });

  test("pins are moved and taken off by the finger", async ({ page, daemon }) => {
    await page.goto("/#/wiki");
    await page.getByRole("button", { name: "目录" }).tap();
    const pins = page.locator("#mwp-box .mw-row");
    await pins.nth(0).getByRole("button", { name: "下移" }).tap();
    await expect(pins.nth(0)).toContainText("身边的人");
    const [sent] = (await daemon.requests("/api/wiki/pins")).slice(-1);
    // The whole new order is sent, not just the step. With the document first and the node second,
    // moving the first one down gives node, then file; each key says by its prefix which of the
    // two it is.
    expect(sent!.body).toEqual({
      action: "reorder",
      keys: ["node:network", "file:external/daily/作息与精力.md"],
    });
    await pins.nth(1).getByRole("button", { name: "更多" }).tap();
    await page.getByRole("button", { name: "取消置顶" }).tap();
    await expect(pins).toHaveCount(1);
  });
});

test.describe("with 2,000 documents", () => {
  test.use({ daemonOptions: ["--many"] });

  test("the search finds any of them, and the tree shows where it is", async ({ page }) => {
    // Another document is opened first, so the tree stands open somewhere else and has to move to
    // the hit.
    await page.goto(`/${ENERGY}`);
    // By its number this one stands near the end of the 2,000, where a search or a tree that
    // covers only the first part would miss it.
    await page.getByPlaceholder("搜索 Wiki").fill("第 1999 位");
    await page.locator("#wk-hits").getByRole("option").first().click();
    await expect(reader(page)).toContainText("在读书会上见过");
    await expect(tree(page).locator(".file.on").last()).toBeInViewport();
  });
});
