// The settings of a group, in the drawer and in the phone's sheet: what the owner is writing there outlives whatever else
// happens, and what would lose a group asks first and says if it failed.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { desktop, expect, laterAnswer, phone, test } from "./panel";
import { prepareWalk } from "./walk";
import type { Look, Walk } from "./walk-page";

/**
 * Exists for the type checker alone. The name is looked up in the browser, inside the function
 * given to page.evaluate, and not in this process.
 */
declare const __walk: Walk;

/**
 * Ids are 32 characters long, so "hike" becomes "hike" and 28 zeros.
 */
const gid = (name: string) => name.padEnd(32, "0");
const HIKE = gid("hike");
const NEIGHBOURS = gid("neighbours");
const BOOKS = gid("bookclub");
const FAMILY = gid("family");

const RULES = "一个月两本。剧透的人下次请大家喝茶。";

const isDesktop = (page: Page) => page.viewportSize()!.width > 768;
/**
 * One locator for both layouts, so the tests needn't know which they run in. A count of 0 means
 * that the settings are closed.
 */
const settings = (page: Page) => page.locator("#drawer, .m-sheet");
const press = (page: Page, name: string) => settings(page).getByRole("button", { name, exact: true }).click();
/**
 * Unlike press, this matches part of a name, so a tab is still found if its button carries more
 * than the word asked for. Looking only inside the group of tabs keeps other buttons out.
 */
const tab = (page: Page, name: string) =>
  settings(page).getByRole("group", { name: "群设置" }).getByRole("button", { name }).click();
const row = (page: Page, text: string) => settings(page).locator(".list-row", { hasText: text });
const agree = (page: Page) => page.locator(".ui-modal .ok").click();
const path = (group: string, what: string) => `/api/a2a/groups/${group}/${what}`;
/**
 * Asks the daemon directly instead of reading the page, so it shows what was really kept. Rules
 * set by overrule for the same path have to be gone before.
 */
const stored = async (page: Page, group: string) =>
  (await (await page.request.get(`/api/a2a/groups/${group}`)).json()).group;
/**
 * The bodies alone, one for each request to that path, so tests can count them or look at the
 * last.
 */
const sent = async (daemon: Daemon, group: string, what: string) =>
  (await daemon.requests(path(group, what))).map(({ body }) => body);

/**
 * Returns only when the version of the member list is on show, so that tests start from settings
 * that have been read and not from the placeholder.
 */
async function openSettings(page: Page, group: string): Promise<void> {
  await page.goto(`/#/chat/g_${group}`);
  await page.getByRole("button", { name: isDesktop(page) ? "群设置" : "群信息" }).click();
  await expect(settings(page)).toContainText("名单 v");
}

// Everything in this loop runs twice, once for each layout, so a locator or text used here has to
// fit both.
for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("the notice above the messages opens the notices", async ({ page }) => {
      await page.goto(`/#/chat/g_${HIKE}`);
      await page.getByRole("button", { name: "周日七点半" }).click();
      await expect(settings(page).locator(".grp-pin").first()).toBeVisible();
    });

    test("saving leaves what another device has closed meanwhile, also where it wasn't read again", async ({
      page,
      daemon,
    }) => {
      await openSettings(page, BOOKS);
      // Has no limit of times, so each attempt of the page to read the group anew fails until
      // daemon.clear. The page must therefore save from what it knew before the other device
      // wrote.
      await daemon.overrule({ method: "GET", path: `/api/a2a/groups/${BOOKS}`, status: 500 });
      await tab(page, "群规矩");
      await settings(page)
        .getByLabel(/^群规（/)
        .fill(RULES);
      const closed = { join: "invite", public: false, speak_agents: false };
      await page.request.post(path(BOOKS, "profile"), { data: { profile: closed } });
      const seats = { agents: ["译者", "校对"], commanders: { 译者: [], 校对: [] } };
      await page.request.post(path(BOOKS, "local"), { data: seats });
      await press(page, "保存群规矩");
      await expect(page.getByText("群规矩已保存（全群生效）")).toBeVisible();
      await tab(page, "公告与座席");
      await settings(page)
        .getByLabel(/^群免打扰/)
        .click();
      await expect(page.getByText("本群设置已保存")).toBeVisible();
      await daemon.clear();
      // The rules come from this page, the three closed fields from the other device. Had the page
      // sent its whole profile as it had read it, join, public and speak_agents would have gone
      // back to their old values. The same holds for the seats beside muted.
      expect(await stored(page, BOOKS)).toMatchObject({
        profile: { ...closed, rules: RULES },
        local: { muted: true, ...seats },
      });
      // One seat leaves the others alone.
      await settings(page).getByRole("switch", { name: "译者" }).click();
      // An array has to match in full, so 译者 is really off duty and 校对 has kept its seat. Polled,
      // since no message is awaited after the click.
      await expect
        .poll(async () => (await stored(page, BOOKS)).local)
        .toMatchObject({ agents: ["校对"], commanders: { 校对: [] } });
    });

    test("rules being written outlive everything else, and both tabs are saved together", async ({
      page,
      daemon,
    }) => {
      await openSettings(page, BOOKS);
      await tab(page, "群规矩");
      const rules = settings(page).getByLabel(/^群规（/);
      await rules.fill(RULES);
      await tab(page, "进群与链接");
      // Mixes a comma, its Chinese form, 、 and a space, and names 读书 twice. Five entries come out
      // as four tags further down.
      await settings(page)
        .getByLabel(/^群标签/)
        .fill("读书, 短篇，读书、茶 小说");
      await row(page, "乔一").getByRole("button", { name: "通过" }).click();
      await expect(row(page, "上次读书会")).toHaveCount(0);
      await tab(page, "成员");
      await expect(row(page, "乔一")).toContainText("没进群");
      await row(page, "林晚").getByRole("button", { name: "移除" }).click();
      await agree(page);
      // Looks for the button and not for the row, as a row with that name may still stand
      // elsewhere in the settings.
      await expect(row(page, "林晚").getByRole("button", { name: "移除" })).toHaveCount(0);
      await tab(page, "群规矩");
      // By now the tab was changed several times, an application was accepted and a member
      // removed. None of it may put the stored rules back into the field.
      await expect(rules).toHaveValue(RULES);
      await daemon.overrule({
        path: path(BOOKS, "profile"),
        status: 500,
        body: { error: "签名失败" },
        times: 1,
      });
      await press(page, "保存群规矩");
      await expect(page.getByText("保存失败：签名失败")).toBeVisible();
      await expect(rules).toHaveValue(RULES);
      // On the phone the button itself says why.
      await settings(page).locator(".grp-save > button:visible").click();
      await expect(page.getByText("群规矩已保存（全群生效）")).toBeVisible();
      // Tags and rules were written in different tabs but go out in one request. toEqual also
      // refuses extra fields, so nothing untouched is sent along, where it could overwrite a
      // change made elsewhere.
      expect((await sent(daemon, BOOKS, "profile")).at(-1), "and nothing else").toEqual({
        profile: { tags: ["读书", "短篇", "茶", "小说"], rules: RULES },
      });
      await tab(page, "进群与链接");
      await expect(settings(page).getByLabel(/^群标签/)).toHaveValue("读书、短篇、茶、小说");
    });

    test("a switch that was set back elsewhere right after it was saved shows that", async ({ page }) => {
      await openSettings(page, BOOKS);
      await tab(page, "公告与座席");
      const muted = settings(page).getByLabel(/^群免打扰/);
      await muted.check();
      // Waiting for this message puts the two writes in order: the one from outside has to be the
      // later one.
      await expect(page.getByText("本群设置已保存")).toBeVisible();
      await page.request.post(path(BOOKS, "local"), { data: { muted: false } });
      // Nothing is clicked or reloaded in between. The open settings have to find out by
      // themselves.
      await expect(muted).not.toBeChecked();
    });

    test("a price that was hidden again before saving is no loss", async ({ page }) => {
      await openSettings(page, BOOKS);
      await tab(page, "进群与链接");
      const way = settings(page).getByLabel("怎么进群");
      await way.selectOption("付费入群");
      // The field has an id of its own in each layout, and only one of the two is there.
      await settings(page).locator("#grp-p-price, #m-grp-p-price").fill("88");
      await way.selectOption("仅限受邀");
      await press(page, "保存群规矩");
      await expect(page.getByText("群规矩已保存（全群生效）")).toBeVisible();
      // Going back must close the settings at once. Were the hidden 88 still counted as something
      // unsaved, a question would come up and the settings would stay.
      await page.goBack();
      await expect(settings(page)).toHaveCount(0);
    });

    test("a link comes and goes with the way people join", async ({ page }) => {
      await openSettings(page, BOOKS);
      await tab(page, "进群与链接");
      const way = settings(page).getByLabel("怎么进群");
      const listed = settings(page).getByLabel(/^公开——/);
      await expect(listed).toBeDisabled();
      await way.selectOption("仅限受邀");
      // Playwright waits until a box is enabled before it unchecks it, so this also shows that
      // choosing 仅限受邀 has freed the box that was locked before.
      await listed.uncheck();
      await press(page, "保存群规矩");
      await expect(page.getByText("群链接已收起")).toBeVisible();
      await expect(settings(page)).toContainText("本群仅限受邀，没有链接");
      await way.selectOption("付费入群");
      // The tick taken away a moment ago is back without a click, as the new way of joining brings
      // it along.
      await expect(listed).toBeChecked();
      await expect(settings(page)).toContainText("点「保存」后这里出现群链接");
      await press(page, "保存群规矩");
      // Without price and address the save is refused, so the group still has no link when the
      // next way is chosen.
      await expect(page.getByText("付费群要填价格和收款地址")).toBeVisible();
      await way.selectOption("开放（自动通过）");
      await tab(page, "群规矩");
      // Saved from another tab than the one where the way of joining was chosen. The link has to
      // be made all the same.
      await press(page, "保存群规矩");
      await expect(page.getByText("已保存，群链接已生成")).toBeVisible();
      await press(page, "群二维码");
      const code = settings(page).getByAltText("群二维码");
      await expect(code).toBeVisible();
      // An image that failed to load can still count as visible, but its natural width is 0.
      // Polled, since loading takes a while.
      await expect
        .poll(() => code.evaluate((image: HTMLImageElement) => image.naturalWidth))
        .toBeGreaterThan(0);
    });

    test("among five hundred the latest search counts, whatever comes late", async ({ page, daemon }) => {
      await openSettings(page, NEIGHBOURS);
      const people = settings(page).locator("#grp-mem-list .list-row");
      await expect(settings(page)).toContainText("共 500 人");
      await expect(people.first()).toContainText("何雨桐");
      const search = settings(page).getByPlaceholder(/^搜成员/);
      await daemon.overrule({ path: path(NEIGHBOURS, "members"), held: true, times: 1 });
      // Serves for requests and responses alike, as both have url(). The search word stands
      // encoded in the address, so it is encoded here too.
      const isSlow = (exchange: { url(): string }) => exchange.url().includes(encodeURIComponent("张"));
      // Both waits are set up before the typing, or the request could have passed before anyone
      // listened.
      const asked = page.waitForRequest(isSlow);
      const slow = page.waitForResponse(isSlow);
      await search.fill("张");
      // The rule holds one request only. Going on before 张 was asked for could let 陈 be the one
      // that is held.
      await asked;
      await search.fill("陈");
      await expect(settings(page)).toContainText("命中");
      await daemon.release();
      await slow;
      // The late answer must have reached the page before the next checks. Otherwise they would
      // pass merely because 张 hadn't arrived yet.
      await laterAnswer(page);
      await expect(people.first()).toContainText("陈");
      await expect(people.filter({ hasText: "张" })).toHaveCount(0);
      await search.fill("没有这个人");
      await expect(settings(page)).toContainText("没搜到匹配的成员");
      await expect(settings(page)).toContainText("命中 0 人 / 共 500 人");
      await daemon.overrule({
        path: path(NEIGHBOURS, "members"),
        status: 500,
        body: { error: "名单打不开" },
        times: 1,
      });
      // Emptying the search asks for the list again, and that request meets the failure. The error
      // has to take the place of the earlier result.
      await search.fill("");
      await expect(settings(page)).toContainText("成员载入失败：名单打不开");
    });

    test("the list goes on by itself twice, then waits to be asked", async ({ page }) => {
      const offsets: string[] = [];
      // Listens before the settings open, so that the first page with offset 0 is counted as well.
      page.on("request", (request) => {
        const { pathname, searchParams } = new URL(request.url());
        if (pathname === path(NEIGHBOURS, "members")) offsets.push(searchParams.get("offset")!);
      });
      await openSettings(page, NEIGHBOURS);
      const people = settings(page).locator("#grp-mem-list .list-row");
      const more = settings(page).getByRole("button", { name: /^加载更多/ });
      // Scrolling to the button at 50 and at 100 loads the next fifty. At 150 it no longer does,
      // which leaves 500 - 150 = 350 to be asked for.
      for (const shown of [50, 100, 150]) {
        await expect(people).toHaveCount(shown);
        await more.scrollIntoViewIfNeeded();
      }
      await expect(more).toHaveText("加载更多（还有 350 人）");
      await more.click();
      await expect(people).toHaveCount(200);
      // The exact list also rules out a page that was fetched twice or skipped.
      expect(offsets).toEqual(["0", "50", "100", "150"]);
    });

    test("quick changes of how the owner takes part end in the last one", async ({ page, daemon }) => {
      await openSettings(page, BOOKS);
      await tab(page, "公告与座席");
      // Only the first save is slow. The mute and the new commander follow without waiting for it,
      // so they can overtake it if the page doesn't keep the order.
      await daemon.overrule({ path: path(BOOKS, "local"), delay: 500, times: 1 });
      await settings(page)
        .getByLabel(/参与自动应答$/)
        .check();
      await settings(page)
        .getByLabel(/^群免打扰/)
        .check();
      const agent = settings(page).locator(".grp-agrow", { hasText: "译者" });
      await expect(agent.locator(".grp-chip")).toHaveText("陈屿");
      await agent.getByPlaceholder("搜群成员加进白名单").fill("林");
      await agent.getByRole("button", { name: /^林晚/ }).click();
      await expect(agent.locator(".grp-chip")).toHaveText(["陈屿", "林晚"]);
      const last = {
        vozud_on: true,
        mode: "mention",
        muted: true,
        agents: ["译者"],
        commanders: { 译者: ["chenyu0000000000000000", "linwan0000000000000000"] },
      };
      // Compared in full: vozud_on comes from the first change, muted from the second, 林晚 from the
      // third. A slow first save that landed last with old values would undo one of the others.
      // Polled, as the saves may still be under way.
      await expect.poll(async () => (await stored(page, BOOKS)).local).toEqual(last);
    });

    test("whoever may no longer command an agent, or an agent off duty, doesn't come back with another change", async ({
      page,
      daemon,
    }) => {
      await openSettings(page, BOOKS);
      await tab(page, "公告与座席");
      const agent = settings(page).locator(".grp-agrow", { hasText: "译者" });
      await expect(agent.locator(".grp-chip")).toHaveText("陈屿");
      /** While a change that was made here is on its way. */
      const elsewhere = async (change: () => Promise<unknown>, local: object) => {
        await daemon.overrule({ method: "GET", path: `/api/a2a/groups/${BOOKS}`, held: true });
        await change();
        await page.request.post(path(BOOKS, "local"), { data: local });
        await daemon.clear();
      };
      const seats = async () => (await stored(page, BOOKS)).local;

      // Typed before anything is held, so that only the click on 林晚 falls into the blocked time.
      await agent.getByPlaceholder("搜群成员加进白名单").fill("林");
      const add = () => agent.getByRole("button", { name: /^林晚/ }).click();
      await elsewhere(add, { commanders: { 译者: ["xiaoman"] } });
      // The page still showed 陈屿 when 林晚 was added. Only 林晚 may be added to what the other device
      // wrote. Sending the list as shown would bring 陈屿 back and lose xiaoman.
      await expect.poll(seats).toMatchObject({ commanders: { 译者: ["xiaoman", "linwan0000000000000000"] } });

      const onlyMe = () => agent.getByLabel("谁能指挥它").selectOption("仅我自己");
      await elsewhere(onlyMe, { agents: [], commanders: {} });
      // Waits until the page shows the seat as empty before the stored state is read once.
      // Choosing who may command 译者 must not put it on duty again.
      await expect(settings(page).getByRole("switch", { name: "译者" })).not.toBeChecked();
      expect(await seats()).toMatchObject({ agents: [], commanders: {} });
    });

    test("a notice that can't be posted stays in its field", async ({ page, daemon }) => {
      await openSettings(page, BOOKS);
      await tab(page, "公告与座席");
      const field = settings(page).getByLabel(/^发一条群公告/);
      await field.fill("周五七点，老地方");
      await daemon.overrule({ path: path(BOOKS, "pin"), status: 500, body: { error: "邮局不通" }, times: 1 });
      await press(page, "置顶公告");
      await expect(page.getByText("邮局不通")).toBeVisible();
      await expect(field).toHaveValue("周五七点，老地方");
      // After the failure the button may show the error instead of its usual name, so either is
      // accepted. The text is sent as it still stands in the field, without typing it again.
      await settings(page)
        .getByRole("button", { name: /置顶公告|失败/ })
        .click();
      await expect(settings(page).locator(".grp-pin")).toContainText("周五七点，老地方");
      // The field is emptied only by a success, which is the counterpart to the check after the
      // failure above.
      await expect(field).toHaveValue("");
      await press(page, "撤下");
      await expect(settings(page)).toContainText("还没有公告");
    });

    test("settings are there at once, and say what is still to come or couldn't be read", async ({
      page,
      daemon,
    }) => {
      const failing = { status: 500, body: { error: "名单锁着" }, times: 1 };
      await page.goto(`/#/chat/g_${BOOKS}`);
      // The failure is used up by a single read of the group. It is set only when the chat is
      // there, so that the settings meet it and not the chat.
      await expect(page.locator("#grp-input, #m-grp-input")).toBeVisible();
      await daemon.overrule({ path: `/api/a2a/groups/${BOOKS}`, held: true, ...failing });
      await page.getByRole("button", { name: isDesktop(page) ? "群设置" : "群信息" }).click();
      await expect(settings(page)).toContainText("载入中…");
      // The tabs have to work while the group is still being read, and the error must then show in
      // the tab chosen meanwhile.
      await tab(page, "进群与链接");
      await daemon.release();
      await expect(settings(page)).toContainText("名单锁着");
      await daemon.overrule({ path: path(BOOKS, "applications"), ...failing });
      await press(page, "重试");
      // The group can be read by now and only the applications fail. What did arrive is shown,
      // with the error beside it.
      await expect(settings(page)).toContainText("quazel://group");
      await expect(settings(page)).toContainText("名单锁着");
      await press(page, "重试");
      await expect(row(page, "乔一")).toBeVisible();
      // Another device is quicker.
      await page.request.post(path(BOOKS, "applications/reject"), { data: { fp: "qiaoyi0000000000000000" } });
      await row(page, "乔一").getByRole("button", { name: "通过" }).click();
      await expect(row(page, "乔一")).toHaveCount(0);
      // Alerts without text are left out. Accepting somebody who was already turned down elsewhere
      // has to give one message, not several.
      await expect(page.getByRole("alert").filter({ hasText: /./ })).toHaveCount(1);
    });

    test("a slip asks before it loses a notice, and never once the rules are saved", async ({ page }) => {
      await openSettings(page, BOOKS);
      await tab(page, "进群与链接");
      await settings(page)
        .getByLabel(/^群标签/)
        .fill("读书, 短篇");
      await press(page, "保存群规矩");
      await expect(page.getByText("群规矩已保存（全群生效）")).toBeVisible();
      // A point in the corner of the window, beside the settings, which closes them. The tags are
      // saved, so no question may hold this up.
      await page.mouse.click(5, 5);
      await expect(settings(page)).toHaveCount(0);
      await openSettings(page, BOOKS);
      await tab(page, "公告与座席");
      await settings(page)
        .getByLabel(/^发一条群公告/)
        .fill("周五七点，老地方");
      await page.mouse.click(5, 5);
      await expect(page.getByText("现在关掉，刚写的就没了。")).toBeVisible();
      await page.getByRole("button", { name: "接着写" }).click();
      // 接着写 has to lead back to the same text and not to a form built anew.
      await expect(settings(page).getByLabel(/^发一条群公告/)).toHaveValue("周五七点，老地方");
    });

    test("a notice that fails after its form was closed comes back, and only in its own group", async ({
      page,
      daemon,
    }) => {
      // A locator is looked up anew at each use, so this one can be made before any settings are
      // open and later finds the field of whichever group is shown.
      const field = settings(page).getByLabel(/^发一条群公告/);
      await openSettings(page, BOOKS);
      await tab(page, "公告与座席");
      await field.fill("周五七点，老地方");
      await daemon.overrule({
        path: path(BOOKS, "pin"),
        held: true,
        status: 500,
        body: { error: "邮局不通" },
      });
      await press(page, "置顶公告");
      // The notice is still on its way, so the settings close without asking. Its failure arrives
      // only after the release.
      await page.mouse.click(5, 5);
      await expect(settings(page)).toHaveCount(0);
      await daemon.release();
      await expect(page.getByText("邮局不通")).toBeVisible();
      const { group, ...rest } = await (await page.request.get(`/api/a2a/groups/${FAMILY}`)).json();
      // Changes the role in the answer only, nothing is stored. The rest is passed on as it was
      // read, so that the page gets a complete group.
      const ours = { ...rest, group: { ...group, my_role: "admin" } };
      await daemon.overrule({ path: `/api/a2a/groups/${FAMILY}`, body: ours });
      // Given as a string, this runs in the page and calls its own function, which opens the
      // settings of a group without going there first.
      await page.evaluate(`${isDesktop(page) ? "groupSettingsDrawer" : "mGroupInfoSheet"}("${FAMILY}")`);
      await tab(page, "公告与座席");
      await expect(field).toHaveValue("");
      await page.evaluate(`${isDesktop(page) ? "groupSettingsDrawer" : "mGroupInfoSheet"}("${BOOKS}")`);
      await tab(page, "公告与座席");
      // The text was kept for the group it was written for: 家 sees an empty field above, and here
      // it is back, marked as not saved.
      await expect(field).toHaveValue("周五七点，老地方");
      await expect(settings(page)).toContainText("还没保存");
    });

    test("a step back doesn't lead to a group that was left", async ({ page, daemon }) => {
      // Its page may just be reading it anew, and doesn't find it any more.
      daemon.troubled = true;
      // Puts the plain chat list into the history before the group, so that the step back at the
      // end has somewhere to go other than the group.
      await page.goto("/#/chat");
      await openSettings(page, HIKE);
      await press(page, "退出群聊（存档保留）");
      await agree(page);
      await expect(page).toHaveURL(/#\/chat$/);
      await expect(settings(page)).toHaveCount(0);
      // The address is already right before this. Only the step back shows whether the entry of
      // the group is still in the history.
      await page.goBack();
      await expect(page).toHaveURL(/#\/chat$/);
    });

    test("whoever leaves is asked, told when it fails, and then out", async ({ page, daemon }) => {
      for (const [group, name, what, error] of [
        [HIKE, "退出群聊（存档保留）", "leave", "邮局不通"],
        [BOOKS, "解散群", "dissolve", "名单锁着"],
      ] as const) {
        await openSettings(page, group);
        await press(page, name);
        await page.locator(".ui-modal .cancel").click();
        // Cancelling must not send anything. This has to be looked at before the first real
        // attempt, which would be counted too.
        expect(await sent(daemon, group, what)).toEqual([]);
        await daemon.overrule({
          path: path(group, what),
          status: 500,
          body: { error },
          times: 1,
        });
        await press(page, name);
        await agree(page);
        await expect(page.getByText(error)).toBeVisible();
        // Found by class and not by name, since the label may have changed after the failure. The
        // question comes again for the second attempt.
        await settings(page).locator(".grp-leave .btn").click();
        await agree(page);
        await expect(settings(page)).toHaveCount(0);
        await expect
          .poll(async () => (await page.request.get(`/api/a2a/groups/${group}`)).status())
          .toBe(404);
        await expect(page).toHaveURL(/#\/chat$/);
        await expect(page.locator(`[data-peer="g_${group}"]`)).toHaveCount(0);
        // Another group still stands in the list, so the one that is missing was really taken out
        // and the list isn't simply empty.
        await expect(page.locator(`[data-peer="g_${NEIGHBOURS}"]`)).toBeVisible();
      }
    });

    test("what was changed isn't called a failure because its answer got lost, nor done twice", async ({
      page,
      daemon,
    }) => {
      // The order matters: 小满 must be in the group before being removed, a notice must be posted
      // before it is taken down, and dissolving comes last because it ends the group for all the
      // others.
      const changes: [what: string, tab: string, change: () => Promise<unknown>, says: string][] = [
        [
          "invite",
          "成员",
          () => row(page, "小满").getByRole("button", { name: "拉进群" }).click(),
          "已拉进群",
        ],
        ["kick", "成员", () => row(page, "小满").getByRole("button", { name: "移除" }).click(), "已移除"],
        ["applications/reject", "进群与链接", () => press(page, "拒绝"), "已拒绝"],
        ["pin", "公告与座席", () => press(page, "置顶公告"), "公告已置顶"],
        ["unpin", "公告与座席", () => press(page, "撤下"), "公告已撤下"],
        [
          "local",
          "公告与座席",
          () =>
            settings(page)
              .getByLabel(/^群免打扰/)
              .check(),
          "本群设置已保存",
        ],
        ["profile", "群规矩", () => press(page, "保存群规矩"), "群规矩已保存"],
        ["dissolve", "成员", () => press(page, "解散群"), "群已解散"],
      ];
      await openSettings(page, BOOKS);
      for (const [what, where, change, says] of changes) {
        // One cut answer for each step, set just before it, so that it can't be used up by another
        // change.
        await daemon.overrule({ path: path(BOOKS, what), after: true, cut: true, times: 1 });
        await tab(page, where);
        if (what === "pin")
          await settings(page)
            .getByLabel(/^发一条群公告/)
            .fill("周五七点");
        // Two have applied.
        if (what === "applications/reject")
          await row(page, "乔一").getByRole("button", { name: "拒绝" }).click();
        else await change();
        if (["kick", "dissolve"].includes(what)) await agree(page);
        await expect(page.getByText(says), what).toBeVisible();
        // The list is read after the success message. A repeated request would make it two. The
        // second argument of expect names the step in the report.
        expect(await sent(daemon, BOOKS, what), what).toHaveLength(1);
      }
    });

    test("a switch that couldn't be saved shows how things stand", async ({ page, daemon }) => {
      await openSettings(page, BOOKS);
      await tab(page, "公告与座席");
      // Without a limit of times, so it meets both switches of the loop.
      await daemon.overrule({ path: path(BOOKS, "local"), status: 500, body: { error: "写不进去" } });
      for (const name of [/^群免打扰/, "译者"]) {
        const wish = settings(page).getByRole("switch", { name });
        const before = await wish.isChecked();
        await wish.click();
        // The message of the first switch may still be there during the second round, so the
        // newest is taken.
        await expect(page.getByText("写不进去").last()).toBeVisible();
        // Compared with the state before the click and not with a fixed one, since the two
        // switches needn't start alike.
        await expect(wish).toBeChecked({ checked: before });
      }
    });

    test("settings that were closed stay closed when an answer comes late", async ({ page, daemon }) => {
      await openSettings(page, BOOKS);
      await daemon.overrule({ path: path(BOOKS, "invite"), held: true, times: 1 });
      await row(page, "小满").getByRole("button", { name: "拉进群" }).click();
      await settings(page).getByRole("button", { name: "关闭" }).click();
      await daemon.release();
      // This message proves that the late answer has been dealt with. Only then does it mean
      // something that the settings are still closed.
      await expect(page.getByText(/^已拉进群/)).toBeVisible();
      await expect(settings(page)).toHaveCount(0);
    });
  });
}

/**
 * Each key is handed to the daemon as an option and also chooses what is looked for. Layout
 * matters only in the second, where long Latin words replace the Chinese ones.
 */
const LOOKS: Record<string, Look[]> = {
  "--hostile": ["scriptThatRuns"],
  "--latin": ["chineseTexts", "whatSticksOut", "cutTexts", "smallTargets", "barriers"],
};

// 小满 is the name the owner uses and 叶小满 follows in brackets. Where there is no second name to
// show, no empty or repeated brackets may appear.
test("who could be invited goes by the owner's name for them and by their own", async ({ page }) => {
  await openSettings(page, BOOKS);
  await expect(row(page, "小满（叶小满）")).toBeVisible();
  await expect(row(page, "妈妈")).not.toContainText("（");
});

// The index tells the layouts apart: 0 is the desktop, 1 the phone, here set to 360 by 740. With
// two disguises this makes four tests.
for (const [i, layout] of [desktop, { ...phone, viewport: { width: 360, height: 740 } }].entries()) {
  for (const [disguise, looks] of Object.entries(LOOKS)) {
    test.describe(`${i ? "phone" : "desktop"}, ${disguise}`, () => {
      // What is still fading in has less contrast.
      test.use({ ...layout, daemonOptions: [disguise], contextOptions: { reducedMotion: "reduce" } });

      test("all tabs are safe, in English, and fit", async ({ page }) => {
        // Has to come before the page is opened, as __walk is used in it later on.
        await prepareWalk(page);
        await page.goto(`/${disguise === "--latin" ? "?lang=en" : ""}#/chat`);
        await expect(page.locator(".wx-ci").first()).toBeVisible();
        // The page below has walks of its own.
        await page.addStyleTag({ content: ".wrap { display: none !important }" });
        for (const group of [BOOKS, HIKE, gid("flat")]) {
          // Doesn't use openSettings, which looks for Chinese labels that aren't there in English.
          await page.evaluate(`${i ? "mGroupInfoSheet" : "groupSettingsDrawer"}("${group}")`);
          const tabs = settings(page).locator("#grp-set-tabs button");
          // tabs.all() doesn't wait for anything. Without this check it could return fewer tabs,
          // and those missing would never be looked at.
          await expect(tabs).toHaveCount(4);
          for (const one of await tabs.all()) {
            await one.click();
            // The function runs in the browser and can't see variables from here, so looks is
            // passed as an argument. An empty list means no faults, and the message names group
            // and tab.
            const faults = await page.evaluate((wanted) => __walk.look(wanted), looks);
            expect(faults, `${group}, ${await one.textContent()}`).toEqual([]);
          }
        }
      });
    });
  }
}
