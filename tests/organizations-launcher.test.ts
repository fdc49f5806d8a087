// The list of organizations, the way into one of them, and what stands in its place when it can't be shown.

import type { Page } from "@playwright/test";
import { GARDEN, OrganizationPage, READERS } from "./organizations-page";
import { expect, phone, readIsOver, test } from "./panel";

/**
 * With nothing behind it, this address leads straight into the organization that was open last.
 * The query in LIST keeps the list on the screen even when one is remembered.
 */
const ENTRY = "/#/organizations";
const LIST = "/#/organizations?list=1";
/**
 * `what` names one of the reads that an organization is opened by, so that a test can overrule or
 * hold just that one: `connection` and `snapshot` decide whether it is shown, `work` is asked for
 * after them.
 */
const pathOf = (id: string, what: string) => `/api/organizations/${id}/${what}`;
const rows = (page: Page) => page.getByRole("region", { name: "已加入的组织" }).getByRole("link");
/**
 * A key that was never written gives null, while an organization that was forgotten leaves an
 * empty string. The table of troubles below relies on that difference.
 */
const remembered = (page: Page) => page.evaluate(() => localStorage.getItem("quazel-last-organization-v1"));

// Each test within is declared twice. The desktop entry is empty because it overrides nothing: the
// default layout stays.
for (const [name, layout] of Object.entries({ desktop: {}, phone })) {
  test.describe(name, () => {
    test.use(layout);

    test("the organization that was open last is entered at once, and left by one step back", async ({
      page,
      daemon,
    }) => {
      // Gives the history a place to return to. The step back further down must land here, so the
      // way from ENTRY into the organization may not leave an entry of its own: going back to
      // ENTRY would lead straight in again.
      await page.goto("/#/me");
      await page.goto(ENTRY);
      await rows(page).filter({ hasText: "青苗社区花园" }).click();
      await expect(page.getByText("这个组织通过 Agent 协作")).toBeVisible();
      await expect(page.getByText("已验证成员连接")).toBeVisible();
      await expect(page.getByText("周日晚上排好下一周")).toBeVisible();
      await expect(page.getByText("当前岗位可读取 11 份组织文档")).toBeVisible();
      await expect(page.getByText("还有 3 份，可通过 Agent 询问。")).toBeVisible();

      await page.goto("/#/me");
      // Waits until the organization is off the screen. Otherwise the check after the next visit
      // could be met by what was still standing there from the first one.
      await expect(page.getByText("这个组织通过 Agent 协作")).toBeHidden();
      await page.goto(ENTRY);
      await expect(page).toHaveURL(new RegExp(`#/organizations/${GARDEN}$`));
      await expect(page.getByText("这个组织通过 Agent 协作")).toBeVisible();
      await page.goBack();
      await expect(page).toHaveURL(/#\/me$/);

      // GARDEN is still remembered here, and yet both rows are shown and neither is entered.
      await page.goto(LIST);
      await expect(rows(page)).toHaveCount(2);

      // Left elsewhere in the meantime, it is forgotten, and the only one that remains is entered instead.
      await daemon.overrule({
        path: "/api/organizations",
        body: { organizations: [{ organization: { id: READERS } }] },
      });
      await page.goto("/#/me");
      await page.goto(ENTRY);
      // GARDEN is remembered but no longer in the answer, which names READERS alone. So the
      // address has to end in READERS without a click.
      await expect(page).toHaveURL(new RegExp(`#/organizations/${READERS}$`));
      // Polled, because the address may change a moment before the storage is written.
      await expect.poll(() => remembered(page)).toBe(READERS);
    });
  });
}

test.describe("on the phone", () => {
  test.use(phone);

  test("the list leads out of the organizations, and so does the owner's own conversation", async ({
    page,
  }) => {
    // `exact` keeps out a button whose name merely contains these two characters.
    const back = page.getByRole("button", { name: "返回", exact: true });
    await page.goto("/#/me");
    await page.goto(`${ENTRY}/${GARDEN}`);
    await page.getByRole("link", { name: "返回组织列表" }).click();
    await expect(rows(page)).toHaveCount(2);
    // The places visited so far are the owner's page, GARDEN and the list. A button that merely
    // showed the previous view would return to GARDEN; this one has to leave the organizations
    // altogether.
    await back.click();
    await expect(page).toHaveURL(/#\/me$/);

    await page.goto(`${ENTRY}/${GARDEN}`);
    await page.getByRole("link", { name: "询问我的 Agent" }).click();
    await page.getByRole("link", { name: "展开" }).click();
    await page.getByRole("link", { name: "切回个人对话" }).click();
    await expect(page).toHaveURL(/__vozud__$/);
    // The conversation was reached from within GARDEN, but going back leads to the list of chats
    // and not into the organization.
    await back.click();
    await expect(page).toHaveURL(/#\/chat$/);
  });
});

test("without organizations, or without an identity, the owner learns what to do", async ({
  page,
  daemon,
}) => {
  await daemon.play("blank");
  await page.goto(ENTRY);
  await expect(page.getByText("让你的 Agent，走进共同的事业")).toBeVisible();
  await daemon.overrule({
    path: "/api/organizations",
    body: { identity_error: { message: "密钥还没生成" } },
  });
  // The page has already taken the answer without organizations. Loading it again makes it ask
  // under the new rule.
  await page.reload();
  await expect(page.getByText("密钥还没生成")).toBeVisible();
  // The button can be pressed although there is no identity yet. The press is answered with an
  // alert that says what has to be done first.
  await page.getByRole("button", { name: "加入第一个组织" }).click();
  await expect(page.getByRole("alert")).toHaveText("个人 Agent 身份尚未就绪，请先完成个人身份设置。");
});

/**
 * A good answer for READERS. The cases below spread it and change one field, so that a refusal can
 * come from that field alone: with the other key, for example, the id and the name still match.
 */
const organization = { id: READERS, name: "云上读书会", public_key: "ed25519:7Qx2mHk0vC5rYw9TzLb4" };
const viewer = { id: "acheng-agent" };

/** What an answer of the daemon leads to: the title, a word of the text, whether the owner can leave, and what stays known. */
const TROUBLES = {
  "another organization answers": {
    what: "connection",
    body: { organization: { id: GARDEN } },
    says: ["暂时连不上组织节点", "组织身份与连接记录不一致"],
    leave: false,
    kept: true,
  },
  "the connection is gone": {
    what: "connection",
    status: 404,
    body: { error: "没有加入这个组织" },
    says: ["暂时连不上组织节点", "没有加入这个组织"],
    leave: false,
    kept: false,
  },
  "the members' context belongs to another one": {
    what: "snapshot",
    body: { organization: { ...organization, id: GARDEN }, viewer },
    says: ["暂时连不上组织节点", "组织返回了无效的成员上下文"],
    leave: true,
    kept: true,
  },
  "the agent isn't named": {
    what: "snapshot",
    body: { organization, viewer: {} },
    says: ["暂时连不上组织节点", "组织返回了无效的成员上下文"],
    leave: true,
    kept: true,
  },
  "the key has changed": {
    what: "snapshot",
    body: { organization: { ...organization, public_key: "ed25519:other" }, viewer },
    says: ["暂时连不上组织节点", "组织身份指纹发生变化，请联系组织确认"],
    leave: true,
    kept: true,
  },
  "the membership was withdrawn": {
    what: "snapshot",
    status: 403,
    body: { error: "x", message: "你的 Agent 已不在这个组织里" },
    says: ["暂时无法访问组织", "你的 Agent 已不在这个组织里"],
    leave: true,
    kept: false,
  },
  "the session has ended": {
    what: "connection",
    status: 401,
    body: { code: "authentication_required" },
    says: ["先登录个人澄枢", "组织连接需要验证当前个人会话。"],
    leave: false,
    kept: true,
  },
  "an error that isn't JSON": {
    what: "snapshot",
    status: 502,
    text: "<h1>Bad gateway",
    says: ["暂时连不上组织节点", "HTTP 502"],
    leave: true,
    kept: true,
  },
};

test("nothing of an organization is shown before it is verified", async ({ page, daemon }) => {
  await page.goto(LIST);
  // What is left in `answer` after the expectations are taken out goes to the daemon as it is. For
  // "the connection is gone" that is `{ status: 404, body }`, while `what` picks the path.
  for (const [trouble, { what, says, leave, kept, ...answer }] of Object.entries(TROUBLES)) {
    await test.step(trouble, async () => {
      // Written anew in each round, because a round with `kept: false` leaves an empty string
      // behind, and the next one may expect READERS to have stayed.
      await page.evaluate((id) => localStorage.setItem("quazel-last-organization-v1", id), READERS);
      await daemon.overrule({ path: pathOf(READERS, what), ...answer });
      // The rule above covers the paths of READERS, so this relies on READERS being the first row.
      // With another order the click would open an organization that has no trouble.
      await rows(page).first().click();
      const alert = page.locator("#view").getByRole("alert");
      await expect(alert.getByRole("heading")).toHaveText(says[0]!);
      await expect(alert).toContainText(says[1]!);
      // In the table, trouble with the connection offers neither leaving nor pausing, and trouble
      // with the snapshot offers both: by then the owner's own connection has been confirmed.
      await expect(page.getByRole("button", { name: "退出组织" })).toHaveCount(leave ? 1 : 0);
      await expect(page.getByRole("button", { name: "暂停组织工作" })).toHaveCount(leave ? 1 : 0);
      // Counted and not just checked for being hidden: before the verification neither the frame
      // nor the toolbar may be in the document at all.
      await expect(page.locator("iframe, .org-toolbar")).toHaveCount(0);
      // Forgotten in two cases, the missing connection (404) and the withdrawn membership (403).
      // The others may pass, so they keep it. This reads once without waiting, so the storage has
      // to be settled when the alert stands.
      expect(await remembered(page)).toBe(kept ? READERS : "");
      // Has to come before the next round. The 401 for the connection, if it stayed, would show
      // the login again where the following case expects "HTTP 502" from the snapshot.
      await daemon.clear();
      await page.goto(LIST);
    });
  }
});

test("trouble on the owner's own machine isn't put down to an organization", async ({ page, daemon }) => {
  for (const [address, path] of [
    [LIST, "/api/organizations"],
    [`${ENTRY}/${READERS}`, pathOf(READERS, "connection")],
  ] as const) {
    await page.goto("/#/me");
    // `times: 1` spends the failure on the first read, so that the retry below gets an ordinary
    // answer.
    await daemon.overrule({ path, status: 500, body: { error: "磁盘读不出来" }, times: 1 });
    await page.goto(address);
    await expect(page.getByText("载入失败: 磁盘读不出来")).toBeVisible();
    // These words are in the heading for an organization that can't be reached. Here the daemon
    // itself has failed, so they may not appear.
    await expect(page.getByText("组织节点")).toHaveCount(0);
    await page.getByRole("button", { name: "重试" }).click();
    // One selector serves both addresses. The check is strict about matches, so exactly one of the
    // two views may be there.
    await expect(page.locator(".org-columns, .org-open")).toBeVisible();
  }
});

test("an address that leads out of the organizations asks the daemon for nothing", async ({
  page,
  daemon,
}) => {
  // A browser would resolve `/api/organizations/../connection` to `/api/connection`, which is an
  // address outside the organizations. That is why the requests for the short path are looked up
  // below.
  await page.goto(`${ENTRY}/..`);
  await expect(page.getByText("组织身份与连接记录不一致")).toBeVisible();
  expect(await daemon.requests("/api/connection")).toEqual([]);
});

test("back online, an open organization stays as it is, and one that failed comes back", async ({
  page,
  daemon,
}) => {
  await page.goto(`${ENTRY}/${READERS}`);
  await OrganizationPage.in(page);
  // Marks this very element. If the frame were drawn anew when the connection returns, the mark
  // would be gone, and with it whatever the owner was doing in there.
  await page.locator(".org-node-frame").evaluate((frame) => frame.setAttribute("data-old", ""));
  const banner = page.locator("#tunnel-offline-banner");
  await daemon.offline(true);
  // The banner is awaited both ways, so that the page has really noticed the loss and the return
  // before the frame is looked at.
  await expect(banner).toBeVisible();
  await daemon.offline(false);
  await expect(banner).toBeHidden();
  await expect(page.locator(".org-node-frame[data-old]")).toBeVisible();

  await daemon.offline(true);
  await expect(banner).toBeVisible();
  await page.goto(`${ENTRY}/${GARDEN}`);
  await expect(page.getByText("载入失败: 你的电脑当前离线")).toBeVisible();
  await daemon.offline(false);
  // No button is pressed in between: coming back online is enough to repeat the read that failed.
  await expect(page.getByText("这个组织通过 Agent 协作")).toBeVisible();
});

test("an address can name where the organization's page opens, once", async ({ page }) => {
  const open = `${ENTRY}/${READERS}?open_tab=`;
  // Each row holds the query, what reaches the frame, and what stays in the address. An id of 257
  // characters is dropped while its tab still counts. "Tasks" with a capital is no tab, so nothing
  // is passed on and the query stays untouched.
  for (const [query, target, left] of [
    ["tasks&open_id=t2", { tab: "tasks", id: "t2" }, ""],
    [`tasks&open_id=${"x".repeat(257)}`, { tab: "tasks", id: null }, ""],
    ["Tasks&open_id=t2", { tab: null, id: null }, "?open_tab=Tasks&open_id=t2"],
  ] as const) {
    // Leaves the organization first, so that the frame read below can't be the one from the round
    // before.
    await page.goto("/#/me");
    await page.goto(open + query);
    const address = await page.locator(".org-node-frame").getAttribute("src");
    const parameters = new URLSearchParams(address!.split("#")[1]);
    expect({ tab: parameters.get("qz_org_tab"), id: parameters.get("qz_org_target") }).toEqual(target);
    // A place that was taken is gone from the address, so loading the page again doesn't lead
    // there a second time.
    expect(new URL(page.url()).hash).toBe(`#/organizations/${READERS}${left}`);
  }
});

test("an answer that comes after the owner has left draws nothing", async ({ page, daemon }) => {
  await daemon.overrule({ path: pathOf(GARDEN, "snapshot"), held: true });
  await page.goto(`${ENTRY}/${GARDEN}`);
  await expect(page.getByText("正在验证成员资格…")).toBeVisible();
  // The wait begins before the page is left, since leaving may give the read up at once, which
  // counts as over too. It is awaited only after the release, because the answer is held until
  // then.
  const answered = readIsOver(page, pathOf(GARDEN, "snapshot"));
  await page.goto(LIST);
  await daemon.release();
  await answered;
  await expect(rows(page)).toHaveCount(2);
  await expect(page.locator(".org-toolbar")).toHaveCount(0);
  // The work would be read for an organization that has opened. No such request shows that the
  // late answer was dropped and didn't merely stay unseen.
  expect(await daemon.requests(pathOf(GARDEN, "work"))).toEqual([]);
});

test.describe("the entry in the navigation", () => {
  const entry = (page: Page) => page.locator("#nav-organizations");
  const toggle = (page: Page) => page.getByRole("switch", { name: /显示组织节点|Show organization nodes/ });

  test("goes and comes with the owner's choice, as the daemon has saved it", async ({ page, daemon }) => {
    await page.goto("/#/me/settings/ui");
    await expect(toggle(page)).toBeChecked();
    await page.locator("#pcrail-more-btn").click();
    await expect(entry(page)).toBeVisible();
    await page.keyboard.press("Escape");
    // By keyboard, and quicker than the daemon: the last press counts.
    await daemon.overrule({ method: "POST", path: "/api/config/ui", held: true, times: 1 });
    await toggle(page).focus();
    // The switch starts on, so three presses make it off, on, off. The first save is still held
    // during the other two, and its answer may not bring back an older choice.
    for (let presses = 0; presses < 3; presses++) await page.keyboard.press("Space");
    await expect(toggle(page)).not.toBeChecked();
    await daemon.release();
    // The entry follows once the daemon has answered, whereas the switch has shown the last choice
    // since before the release.
    await expect(entry(page)).toHaveClass(/hidden/);
    await expect(toggle(page)).toBeFocused();
    await page.reload();
    // Comes first because a switch that has read nothing good is unchecked as well; that alone
    // would prove nothing about what was saved.
    await expect(toggle(page)).toBeEnabled();
    await expect(toggle(page)).not.toBeChecked();

    await daemon.overrule({ method: "POST", path: "/api/config/ui", body: { show_organizations: false } });
    // The click asks for on, but the daemon answers that it is off. The answer wins.
    await toggle(page).click();
    await expect(toggle(page)).toBeEnabled();
    await expect(toggle(page)).not.toBeChecked();
  });

  test("stays hidden until a good answer says otherwise", async ({ page, daemon }) => {
    // The text "true" is not the boolean, and it may not be taken for a yes.
    await daemon.overrule({ path: "/api/config/ui", body: { show_organizations: "true" } });
    await page.goto("/#/me/settings/ui");
    await expect(page.getByText("读取设置失败：配置响应无效")).toBeVisible();
    await expect(toggle(page)).not.toBeChecked();
    await expect(entry(page)).toHaveClass(/hidden/);

    await daemon.overrule({ path: "/api/config/ui", status: 500, body: { error: "disk full" } });
    // The query stands before the "#", so the document loads anew, now in English. The rule above
    // names no method, and the save meets it as well.
    await page.goto("/?lang=en#/me/settings/ui");
    await expect(toggle(page)).toBeEnabled();
    await toggle(page).click();
    await expect(page.getByText("Could not save settings: disk full")).toBeVisible();
  });
});
