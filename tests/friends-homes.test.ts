// Home pages of other Vozuds, the feed of those whom the owner follows, and the picture on the owner's own page.

import type { Page } from "@playwright/test";
import type { PeerHome } from "../web/friends/homes/records";
import type { Daemon } from "./daemon";
import { desktop, expect, follow, phone, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Look, Walk } from "./walk-page";

/**
 * The object exists in the browser, where the callbacks below run. This line supplies its type.
 */
declare const __walk: Walk;

const LIN = "linwan0000000000000000";
const QIAO = "qiaoyi0000000000000000";

/**
 * A home without a feed stands for a page that couldn't be fetched. Tests that need a readable one
 * add FEED.
 */
const HOME: PeerHome = { name: "", homepage: "", following: false, is_friend: false, error: "" };
const FEED: NonNullable<PeerHome["feed"]> = {
  name: "",
  bio: "",
  distill: 0,
  friend_count: 0,
  moment_count: 0,
  follower_count: 0,
  honor: "",
  tags: [],
  groups: [],
  moments: [],
};

/**
 * Within the panel this changes just the part after the hash, so the document and what it holds in
 * memory live on. Tests that need a fresh start reload.
 */
const visit = (page: Page, fingerprint: string) => page.goto(`/#/peerhome/${fingerprint}`);
/**
 * Exact names matter here: "关注" is also part of "＋ 关注" and "已关注".
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const posts = (page: Page) => page.locator(".ph-moment");
const field = (page: Page) => page.locator("#ph-text");

/**
 * The merge is shallow, so a `feed` given here must be complete. The answer holds until it is
 * overruled again or cleared.
 */
const answerHome = (daemon: Daemon, home: object) =>
  daemon.overrule({ path: `/api/peerhome/${LIN}`, body: { ...HOME, ...home } });

/**
 * It fails a single time, so the same action tried again gets the regular answer.
 */
const refuse = (daemon: Daemon, path: string, error: string) =>
  daemon.overrule({ path, status: 500, body: { error }, times: 1 });

// Every test in this block runs once per layout, and therefore has to hold for both.
for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("replies stand below their post, also when the page is opened again", async ({ page, daemon }) => {
      await visit(page, LIN);
      await button(page, "回复").first().click();
      await expect(field(page)).toBeFocused();
      await expect(field(page)).toHaveAttribute(
        "placeholder",
        "回复 林晚：周六下午三点的「旧海报」展还有两…",
      );
      // The surrounding spaces show two rules: a failed send leaves the draft exactly as typed,
      // while a sent reply appears trimmed.
      await field(page).fill(" 给我留一个 ");
      await refuse(daemon, `/api/peerhome/${LIN}/greet`, "连不上");
      await button(page, "发送").click();
      await expect(page.getByText("没发出去：连不上")).toBeVisible();
      await expect(field(page)).toHaveValue(" 给我留一个 ");
      await button(page, "发送").click();
      await expect(posts(page).first()).toContainText("我：给我留一个");
      await expect(field(page)).toBeHidden();
      // The field has gone, so the focus must return to the button that opened it. The Enter below
      // relies on that to open the field again, now empty.
      await expect(button(page, "回复").first()).toBeFocused();
      await page.keyboard.press("Enter");
      await expect(field(page)).toHaveValue("");
      await field(page).fill("<i>两个</i>也行");
      await button(page, "发送").click();
      // The markup must appear as typed. The two replies run together because the text is compared
      // without the gaps between elements.
      await expect(posts(page).first()).toContainText("我：给我留一个我：<i>两个</i>也行");

      await page.reload();
      await expect(posts(page).first()).toContainText("我：给我留一个我：<i>两个</i>也行");
      // After the reload each reply stands there once. A page that merged its stored replies with
      // fetched ones carelessly would show more than two.
      await expect(page.getByText("我：")).toHaveCount(2);
      await button(page, "发消息").click();
      await expect(page.locator(".wx-convb").getByText("<i>两个</i>也行")).toBeVisible();
    });

    test("a reply on its way leaves the one to the next post alone", async ({ page, daemon }) => {
      await visit(page, LIN);
      const reply = (post: number) => posts(page).nth(post).getByRole("button", { name: "回复" }).click();
      // The second post's draft is written first and then left for the first post, so each draft
      // has to be kept with its own post.
      await reply(1);
      await field(page).fill("第二条的");
      await reply(0);
      await field(page).fill("第一条的");
      // While the first reply is held on its way, the field is moved to the second post. The
      // answer then arrives with somebody else's draft on show.
      await daemon.overrule({ path: `/api/peerhome/${LIN}/greet`, held: true, times: 1 });
      await button(page, "发送").click();
      await expect(button(page, "发送中…")).toBeVisible();
      await reply(1);
      await expect(field(page)).toHaveValue("第二条的");
      await daemon.release();
      await expect(posts(page).first()).toContainText("我：第一条的");
      // The success that came late may clear the first post's draft but not the field that is open
      // now.
      await expect(field(page)).toHaveValue("第二条的");
    });

    test("whoever writes at length sees the line that they write", async ({ page }) => {
      await visit(page, LIN);
      await button(page, "打招呼").click();
      // Twelve lines are meant to be more than the field shows at once, so that it has to scroll.
      for (let line = 0; line < 12; line++) await page.keyboard.insertText("展上见\n");
      // This is what remains hidden below the visible part, in pixels. With a scroll height of
      // 300, scrolled by 180 in a field 120 high, it is 0. The limit of 10 allows for small
      // differences.
      const below = () =>
        field(page).evaluate((area) => area.scrollHeight - area.scrollTop - area.clientHeight);
      await expect.poll(below).toBeLessThan(10);
    });

    test("words that weren't sent are there again", async ({ page }) => {
      await visit(page, LIN);
      await button(page, "打招呼").click();
      await field(page).fill("展上见");
      // The draft has to outlast three ways of leaving: going to another page and back, closing
      // the field, and a reload, which clears everything held in memory.
      await page.getByRole("link", { name: "关注的动态" }).click();
      await expect(page.getByText("关注了 3 人")).toBeVisible();
      await page.goBack();
      await button(page, "打招呼").click();
      await expect(field(page)).toHaveValue("展上见");
      await button(page, "收起").click();
      await expect(field(page)).toBeHidden();
      await page.reload();
      await button(page, "打招呼").click();
      await expect(field(page)).toHaveValue("展上见");
    });

    test("the owner follows somebody, and their posts come into the feed", async ({ page, daemon }) => {
      await visit(page, QIAO);
      await expect(page.getByText("5 关注者")).toBeVisible();
      // The first attempt fails, and the button must still offer to follow afterwards. The
      // follower count then goes from 5 to 6, and back to 5 when the owner stops following.
      await refuse(daemon, `/api/peerhome/${QIAO}/follow`, "中心在忙");
      await button(page, "＋ 关注").click();
      await expect(page.getByText("中心在忙")).toBeVisible();
      await button(page, "＋ 关注").click();
      await expect(button(page, "已关注")).toBeVisible();
      await expect(page.getByText("6 关注者")).toBeVisible();
      await page.getByRole("link", { name: "关注的动态 ›" }).click();
      await expect(page.getByText("关注了 4 人")).toBeVisible();
      await expect(page.getByText("有 1 个人的主页这会儿打不开，他们的动态没取到")).toBeVisible();
      // The link to this person among the feed's entries shows that their posts have come in.
      await page.getByRole("link", { name: "乔一" }).click();
      await button(page, "已关注").click();
      await expect(page.getByText("5 关注者")).toBeVisible();
    });

    test("the owner's picture changes wherever it stands", async ({ page, daemon }) => {
      await page.goto("/#/me");
      await button(page, "阿澄").click();
      await button(page, "分身头像").click();
      // The picture stands in two places, the head of the page and the dialog, and each change
      // must reach both.
      const pictures = page.locator(".me-head .ava-img, #own-avatar .ava-img");
      // A hidden picture counts as 0, otherwise its natural width tells which image is shown. [0,
      // 0] therefore means that neither place has a picture of its own.
      const widths = () =>
        pictures.evaluateAll((all) =>
          (all as HTMLImageElement[]).map((one) => (one.hidden ? 0 : one.naturalWidth)),
        );
      const choose = async (name: string, mimeType: string, buffer: Buffer) => {
        // The wait begins before the click, since the file chooser's event could otherwise pass
        // unheard.
        const chooser = page.waitForEvent("filechooser");
        await button(page, "上传图片").click();
        await (await chooser).setFiles({ name, mimeType, buffer });
      };
      await expect.poll(widths).toEqual([0, 0]);

      await button(page, "✨ AI 生成").click();
      await expect(button(page, "生成中…")).toBeDisabled();
      await daemon.wait(30_000);
      await expect(page.getByText("头像已生成，不满意可以再点一次")).toBeVisible();
      await expect(button(page, "✨ AI 生成")).toBeEnabled();
      await expect(button(page, "✨ AI 生成")).toBeFocused();
      // The width of a generated picture isn't laid down here. It is enough that both places show
      // one.
      await expect.poll(widths).not.toContain(0);

      // The page draws a 1000 by 20 PNG itself. What follows the comma in the data URL is its
      // base64 content.
      const wide = await page.evaluate(() => {
        const canvas = Object.assign(document.createElement("canvas"), { width: 1000, height: 20 });
        return canvas.toDataURL().split(",")[1]!;
      });
      await choose("长图.png", "image/png", Buffer.from(wide, "base64"));
      // A width of 256 instead of 1000 shows that the large picture was scaled down before it was
      // kept.
      await expect.poll(widths).toEqual([256, 256]);
      // The name and type claim a PNG, but the content is a single character, so the failure has
      // to come from reading the picture.
      await choose("坏图.png", "image/png", Buffer.from("?"));
      await expect(page.getByText("上传失败: 读不了这张图")).toBeVisible();
      const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="31" height="31"/>';
      await choose("画.svg", "image/svg+xml", Buffer.from(svg));
      // The SVG keeps its own width of 31, unlike the wide PNG above.
      await expect.poll(widths).toEqual([31, 31]);

      await page.reload();
      // The reload closed the dialog, so one picture is left to measure.
      await expect.poll(widths).toEqual([31]);
      // The call is passed as a string, which needs no type declaration. With `void` its result is
      // undefined, so evaluate doesn't wait for what the function returns.
      await page.evaluate('void myAvatarOpen("阿澄")');
      await button(page, "恢复默认").click();
      await expect(page.getByText("已恢复默认头像")).toBeVisible();
      await expect.poll(widths).toEqual([0, 0]);
    });
  });
}

test("a greeting to a stranger arrives as a friend request", async ({ page, daemon }) => {
  await visit(page, QIAO);
  await expect(button(page, "发消息")).toHaveCount(0);
  await button(page, "打招呼").click();
  await expect(field(page)).toHaveAttribute("placeholder", "跟 乔一 打个招呼（TA 会在「新的朋友」里看到）");
  await field(page).fill("上次坐你旁边的");
  await button(page, "发送").click();
  await expect(page.getByText("已发出，TA 通过好友申请后就能聊了")).toBeVisible();
  const [sent] = await daemon.requests(`/api/peerhome/${QIAO}/greet`);
  // The greeting answers no post, so the post's text is sent empty, and nothing is stored among
  // the replies to this person.
  expect(sent!.body).toEqual({ text: "上次坐你旁边的", moment_text: "" });
  expect(await page.evaluate(`localStorage["ph-replies:${QIAO}"]`)).toBeUndefined();
});

test("a greeting that has arrived isn't offered again, wherever its answer finds the owner", async ({
  page,
  daemon,
}) => {
  await visit(page, QIAO);
  await button(page, "打招呼").click();
  await field(page).fill("上次坐你旁边的");
  await daemon.overrule({ path: `/api/peerhome/${QIAO}/greet`, held: true, times: 1 });
  await button(page, "发送").click();
  // The owner is on another page when the answer arrives. The notice must appear there, and the
  // draft must be cleared although its field no longer exists.
  await follow(page, "#/changelog");
  await daemon.release();
  await expect(page.getByText("已发出，TA 通过好友申请后就能聊了")).toBeVisible();
  await visit(page, QIAO);
  await button(page, "打招呼").click();
  await expect(field(page)).toHaveValue("");
});

test("a greeting that has arrived isn't called lost when the connection breaks", async ({ page, daemon }) => {
  for (const [fingerprint, says] of [
    [LIN, "已发给 TA"],
    [QIAO, "已发出，TA 通过好友申请后就能聊了"],
  ] as const) {
    const path = `/api/peerhome/${fingerprint}/greet`;
    // The greeting gets through and just its answer is lost, so the page has to report success to
    // a friend and to a stranger alike.
    await daemon.overrule({ path, after: true, cut: true });
    await visit(page, fingerprint);
    await button(page, "打招呼").click();
    await field(page).fill("展上见");
    await button(page, "发送").click();
    await expect(page.getByText(says)).toBeVisible();
    await expect(field(page)).toBeHidden();
    // A single request shows that the page didn't settle its doubt by sending again, which would
    // have greeted twice.
    expect(await daemon.requests(path)).toHaveLength(1);
  }
  await expect(page.getByText("没发出去")).toHaveCount(0);
});

test("a picture that is still being drawn when the connection breaks comes all the same", async ({
  page,
  daemon,
}) => {
  const path = "/api/homepage/avatar/generate";
  await daemon.overrule({ path, cut: true, times: 1 });
  await page.goto("/#/me");
  await page.evaluate('void myAvatarOpen("阿澄")');
  await button(page, "✨ AI 生成").click();
  // The break must not count as a failure: the button goes on waiting until a picture turns up.
  await expect(button(page, "生成中…")).toBeDisabled();
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="31" height="31"/>';
  // The test puts a picture in place itself, as though the drawing had finished. The page has to
  // notice it without asking for a second drawing.
  await page.request.post("/api/homepage/avatar", { data: { svg } });
  await expect(page.getByText("头像已生成，不满意可以再点一次")).toBeVisible();
  expect(await daemon.requests(path)).toHaveLength(1);
});

test("a page whose owner is away is asked for again", async ({ page, daemon }) => {
  await refuse(daemon, `/api/peerhome/${LIN}`, "中心在忙");
  await visit(page, LIN);
  await expect(page.getByText("中心在忙")).toBeVisible();
  // Failures come in two forms, a request refused with a status and a good answer with `error`
  // filled in. Both must offer another try, and the third attempt gets the real page.
  await daemon.overrule({
    path: `/api/peerhome/${LIN}`,
    body: { ...HOME, error: "TA 的电脑没开" },
    times: 1,
  });
  await button(page, "重试").click();
  await expect(page.getByText("TA 的电脑没开")).toBeVisible();
  await button(page, "重试").click();
  await expect(posts(page).first()).toContainText("旧海报");
  // The two failed rounds must not have left extra compose areas behind.
  await expect(page.locator("#ph-compose")).toHaveCount(1);
});

test("at most one group of the profile is open", async ({ page }) => {
  await visit(page, LIN);
  // The buttons are found by their full names, number included, so a wrong count would fail the
  // test too.
  const [skills, shared] = [button(page, "能办的事 2"), button(page, "公开的应用 1")];
  await skills.click();
  await expect(page.getByText("约时间")).toBeVisible();
  await shared.click();
  await expect(page.getByText("约时间")).toBeHidden();
  const link = page.getByRole("link", { name: "承诺本 ›" });
  await expect(link).toHaveAttribute("href", "https://linwan.relay.example/apps/promises");
  // Clicking the open group again closes it, so it is also possible that none is open.
  await shared.click();
  await expect(link).toBeHidden();
});

test("an address from outside leads out of the panel, and only to the web", async ({ page, daemon }) => {
  // Two leading slashes make a browser read what follows as a host. Simply joined or resolved,
  // this path could lead away from the friend's own address.
  const groups = [{ name: "应用", rows: [{ title: "相册", path: "//evil.example/a" }] }];
  const addresses = {
    "https://lin.example/u": ["https://lin.example/evil.example/a", "https://lin.example/u"],
    "javascript:alert(1)//u": [],
    "/u": [],
    "": [],
  };
  for (const [homepage, links] of Object.entries(addresses)) {
    await answerHome(daemon, { homepage, feed: { ...FEED, groups } });
    await visit(page, LIN);
    await button(page, "应用 1").click();
    await expect(page.getByText("相册")).toBeVisible();
    // Links starting with # stay inside the panel and are left out. The list is read at once, so
    // the group's row has to be visible first.
    const out = await page
      .locator(".page-body a:not([href^='#'])")
      .evaluateAll((all) => (all as HTMLAnchorElement[]).map(({ href, target, rel }) => [href, target, rel]));
    expect(out, homepage).toEqual(links.map((link) => [link, "_blank", "noopener"]));
    // Each round visits the same address. Going elsewhere in between makes the page ask for its
    // changed answer.
    await page.goto("/#/following");
  }
});

test("a page that says little, or nothing, still lets the owner write", async ({ page, daemon }) => {
  await answerHome(daemon, { feed: FEED });
  await visit(page, LIN);
  // Without a name the first eight characters of the fingerprint stand in, here "linwan00".
  await expect(page.locator(".ph-head h2")).toHaveText(LIN.slice(0, 8));
  await expect(page.locator(".ph-counts")).toHaveText("0 动态0 关注者");
  await expect(page.getByText("TA 还没发过公开动态")).toBeVisible();
  await button(page, "打招呼").click();
  await expect(field(page)).toHaveAttribute("placeholder", /^跟 TA 打个招呼/);

  await page.goto("/#/following");
  // This home has no feed at all. Following isn't offered then, but a friend can still be written
  // to, with the wording meant for friends.
  await answerHome(daemon, { is_friend: true });
  await visit(page, LIN);
  await expect(page.getByText("TA 的主页现在打不开")).toBeVisible();
  await expect(button(page, "＋ 关注")).toHaveCount(0);
  await button(page, "打招呼").click();
  await expect(field(page)).toHaveAttribute("placeholder", "给 TA 发一句");
});

test("answers that come late leave the next page alone", async ({ page, daemon }) => {
  await visit(page, QIAO);
  await button(page, "回复").click();
  await field(page).fill("我也在读");
  // The pattern covers both the follow and the greeting, so two answers are under way when the
  // owner moves on.
  await daemon.overrule({ path: `/api/peerhome/${QIAO}/*`, held: true });
  await button(page, "＋ 关注").click();
  await button(page, "发送").click();
  await visit(page, LIN);
  await button(page, "回复").first().click();
  await field(page).fill("还没写完");
  await daemon.clear();
  await expect(page.getByText("已关注，TA 的新动态会出现在「关注的动态」里")).toBeVisible();
  await expect(page.getByText("已发出，TA 通过好友申请后就能聊了")).toBeVisible();
  await expect(field(page)).toHaveValue("还没写完");
  // The other person's follow must not raise the count shown on this page.
  await expect(page.getByText("13 关注者")).toBeVisible();
  await expect(page.getByText("我也在读")).toHaveCount(0);
  await visit(page, QIAO);
  // The late reply wasn't lost either: it is kept for the page on which it was written.
  await expect(posts(page)).toContainText("我：我也在读");
});

test("the feed comes when the connection does, is asked for anew, and says why it is empty", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/changelog");
  // The panel is loaded before the connection goes, so what fails is the feed's request and not
  // the page itself.
  await daemon.offline(true);
  await page.goto("/#/following");
  await expect(button(page, "重试")).toBeVisible();
  await daemon.offline(false);
  // Nobody presses the retry button: the feed must load by itself once the connection is back.
  await expect(posts(page)).toHaveCount(5);
  // Two people are followed but no posts are given, which must read differently from following
  // nobody, as checked further down.
  await daemon.overrule({ path: "/api/following/feed", body: { following: 2 }, times: 1 });
  await button(page, "刷新").click();
  await expect(page.getByText("关注的人还没有新动态")).toBeVisible();
  // The last request is the one that the button made. It must ask for fresh data, unlike a mere
  // opening of the page.
  expect((await daemon.requests("/api/following/feed")).at(-1)!.query).toBe("fresh=1");
  await daemon.play("blank");
  await button(page, "刷新").click();
  await expect(page.getByText("还没关注任何人")).toBeVisible();
});

/**
 * Each daemon option is paired with the checks that make sense for its data. The names are those
 * that __walk.look accepts.
 */
const LOOKS: Record<string, Look[]> = {
  "--hostile": ["scriptThatRuns"],
  "--latin": ["chineseTexts", "whatSticksOut", "cutTexts", "smallTargets", "barriers"],
};

// The phone is narrowed to 360 pixels here, which leaves less room for texts that don't fit.
for (const [name, layout] of Object.entries({
  desktop,
  phone: { ...phone, viewport: { width: 360, height: 740 } },
})) {
  for (const [disguise, looks] of Object.entries(LOOKS)) {
    test.describe(`${name}, ${disguise.slice(2)}`, () => {
      test.use({ ...layout, daemonOptions: [disguise], contextOptions: { reducedMotion: "reduce" } });

      test("what opens on these pages fits, is safe and in English", async ({ page }) => {
        // The preparation comes before the first navigation, so that it is in place when the page
        // loads.
        await prepareWalk(page);
        await page.goto(`/${disguise === "--latin" ? "?lang=en" : ""}#/peerhome/${LIN}`);
        // A group and a reply field are opened first, because the look covers what is on the page
        // at that moment. An empty list means that it found nothing.
        await page.locator(".choice-chips > button").last().click();
        await page.locator(".ph-moment .btn").first().click();
        await expect(field(page)).toBeVisible();
        expect(await page.evaluate((wanted) => __walk.look(wanted), looks)).toEqual([]);
        await page.evaluate('void myAvatarOpen("")');
        // The first button is pressed to bring up the status line, so that this is looked at as
        // well.
        await page.locator("#own-avatar .btn").first().click();
        await expect(page.locator("#own-avatar [role=status]")).toBeVisible();
        // The page below has been looked at.
        await page.addStyleTag({ content: ".wrap { display: none !important }" });
        expect(await page.evaluate((wanted) => __walk.look(wanted), looks)).toEqual([]);
      });
    });
  }
}
