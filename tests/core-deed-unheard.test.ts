// Requests that are cut off before they arrive, where something older looks just like what they were to bring about. Nobody
// may take that for an answer, and what was typed stays.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { asTimePasses, expect, test } from "./panel";

/**
 * The name must match as a whole: "发" is also a part of "改了再发" and "发送".
 */
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
const UNKNOWN = "不知道办成没有";

/**
 * The loop below runs a case in a fixed order: `before` with a daemon that answers, then the cut
 * on `path`, then `act`. Afterwards `says` must be visible, `lies` must be absent from toasts and
 * dialogs, and `field`, if there is one, must still hold something.
 */
interface Case {
  readonly it: string;
  /** Where it was so before. */
  readonly before: (page: Page, daemon: Daemon) => Promise<unknown>;
  /**
   * Cut for POST alone, so the page can still read from the same path.
   */
  readonly path: string;
  /** Ends in the press that nobody hears. */
  readonly act: (page: Page, daemon: Daemon) => Promise<unknown>;
  /**
   * Left out where the page can't tell how it ended: the loop then expects `UNKNOWN`.
   */
  readonly says?: string;
  readonly lies: RegExp;
  /** The field that keeps its words. */
  readonly field?: (page: Page) => ReturnType<Page["locator"]>;
}

const QIAO = "qiaoyi0000000000000000";
const LIN = "linwan0000000000000000";
/**
 * Returns right after the press without waiting for an answer, because `act` uses it for a request
 * that gets none. Whoever needs the greeting delivered waits for the field to go.
 */
const greet = async (page: Page, text: string) => {
  await press(page, "打招呼");
  await page.locator("#ph-text").fill(text);
  await press(page, "发送");
};

const CASES: Case[] = [
  {
    it: "a second greeting to somebody who has the first",
    before: async (page) => {
      await page.goto(`/#/peerhome/${QIAO}`);
      await greet(page, "上次坐你旁边的");
      // The first greeting must be through before the loop cuts the path, or there would be
      // nothing older to mistake for the second.
      await expect(page.locator("#ph-text")).toBeHidden();
    },
    path: `/api/peerhome/${QIAO}/greet`,
    act: (page) => greet(page, "展上见"),
    lies: /已发出/,
    field: (page) => page.locator("#ph-text"),
  },
  {
    it: "a friend's greeting in the same words",
    before: async (page) => {
      await page.goto(`/#/peerhome/${LIN}`);
      await greet(page, "周末愉快");
      await expect(page.locator("#ph-text")).toBeHidden();
    },
    path: `/api/peerhome/${LIN}/greet`,
    // The same words as in `before`: finding them there says nothing about this request.
    act: (page) => greet(page, "周末愉快"),
    says: "没发出去",
    lies: /已发/,
    field: (page) => page.locator("#ph-text"),
  },
  {
    it: "a word to a matter that says the same already",
    before: (page) => page.goto("/#/matters/m7"),
    path: "/api/matters/*",
    act: async (page) => {
      await page.locator(".matter-row.parent").getByTitle("更多").first().click();
      await page.getByRole("menuitem", { name: "改要求" }).click();
      // One very common character, so a mere search for it in the matter's text could succeed
      // though the note never came.
      await page.locator("#mtp-note").fill("的");
      await press(page, "发送");
    },
    says: "没办成：连不上澄枢",
    lies: /已/,
    field: (page) => page.locator("#mtp-note"),
  },
  {
    it: "an edited letter whose question is withdrawn just then",
    before: async (page, daemon) => {
      // The id returns in the path that is cut and in `matters.close`, and all three must agree.
      const ask = { id: "new", matter_id: "m7", reply: "approve", to: "陈屿", body: "票买好了" };
      await daemon.play("matters.ask", { ask });
      await page.goto("/#/matters/m7");
    },
    path: "/api/asks/new/approve",
    act: async (page, daemon) => {
      await press(page, "改了再发");
      await page.getByLabel("改了再发").fill("票买好了，下午那班");
      // Laid over the loop's own cut, because here the request has to stay out while the question
      // goes away. It breaks off after `release`.
      await daemon.overrule({ path: "/api/asks/new/approve", held: true, cut: true });
      await press(page, "发");
      // The order matters from here: the request is out, the question is withdrawn, and then the
      // connection breaks. Closing the question sooner could take away the card before the letter
      // is sent.
      await expect.poll(() => daemon.requests("/api/asks/new/approve")).toHaveLength(1);
      await daemon.play("matters.close", { id: "new" });
      await daemon.release();
    },
    says: "不知道你写的发出去没有",
    lies: /已发/,
    field: (page) => page.locator(".question-card textarea"),
  },
  {
    it: "an agent whose name is taken",
    before: async (page) => {
      // Made by a direct request, without the page's form, while the path still answers. An agent
      // of this name in the list is thus no sign that the form has worked.
      await page.request.post("/api/a2a/agents", { data: { name: "账房", persona: "" } });
      await page.goto("/#/chat");
    },
    path: "/api/a2a/agents",
    act: async (page) => {
      await page.evaluate("myAgentCreateDrawer()");
      await page.locator("#myag-f-name").fill("账房");
      await press(page, "创建");
    },
    lies: /已创建/,
    field: (page) => page.locator("#myag-f-name"),
  },
  {
    it: "a friend request, when another friend comes",
    before: (page) => page.goto("/#/contacts"),
    path: "/api/a2a/friends/add",
    act: async (page, daemon) => {
      // `void` makes the expression undefined, so `evaluate` doesn't wait for a promise that might
      // stay open as long as the drawer does.
      await page.evaluate("void a2aAddFriendDrawer()");
      await page.locator("#a2a-add-card").fill("quazel://card?v=2&pk=abcdefghijklmnopqrstuv&name=阿南");
      // The real list plus one stranger. It is longer than before, yet the newcomer isn't the one
      // who was asked, so a grown list proves nothing.
      const { friends } = await (await page.request.get("/api/a2a/friends")).json();
      await daemon.overrule({
        path: "/api/a2a/friends",
        body: { friends: [...friends, { fingerprint: "somebodyelse0000000000", note: "别人" }] },
      });
      await press(page, "发申请");
    },
    says: "好友申请没发出",
    lies: /申请已发出/,
    field: (page) => page.locator("#a2a-add-card"),
  },
  {
    it: "a new password",
    before: (page) => page.goto("/#/me/settings/account"),
    path: "/api/auth/password",
    act: async (page) => {
      await page.getByRole("button", { name: "面板密码" }).click();
      // An old password that is wrong. The loop cuts one POST for this path, so a second try would
      // reach the daemon and get its own answer.
      await page.locator("#pwd-old").fill("不是它");
      await page.locator("#pwd-new").fill("月亮湖边12");
      await page.getByRole("dialog").getByRole("button", { name: "保存" }).click();
    },
    says: "失败：连不上澄枢",
    lies: /已修改|不知道/,
    field: (page) => page.locator("#pwd-new"),
  },
  {
    it: "an installation",
    before: async (page) => {
      // Has to be in the storage before the page's scripts run, since the page reads there which
      // app to open.
      await page.addInitScript(() => localStorage.setItem("qz-disc-app", "chores"));
      await page.goto("/#/discover");
    },
    path: "/api/app-market/chores/install",
    act: async (page, daemon) => {
      await page.locator("#disc-install-btn").click();
      // Lets the test go on once the number of requests for the app is no longer one, so that the
      // page has looked again after the press.
      await expect.poll(() => daemon.requests("/api/app-market/chores")).not.toHaveLength(1);
      // Moves the page's clock on by five seconds per attempt until the button stops being busy.
      // The short timeout lets an attempt fail quickly, so that the next one can move the clock
      // again.
      await expect(async () => {
        await page.clock.runFor(5000);
        await expect(page.locator("#disc-install-btn")).not.toHaveText("处理中…", { timeout: 100 });
      }).toPass();
    },
    lies: /已添加/,
  },
  {
    it: "an app that was put on the market before",
    before: async (page, daemon) => {
      // The status of an earlier share, finished and successful. Read after the cut request, it
      // looks just like the success of the new one.
      await daemon.overrule({
        path: "/api/apps/agenda/share/status",
        body: { state: "done", result: { ok: true } },
      });
      await page.goto("/#/changelog");
    },
    path: "/api/apps/agenda/share",
    act: async (page) => {
      await page.evaluate('void shareApp("agenda", true)');
      await press(page, "确认分享");
    },
    says: "上架没有跑起来或被中断了，请重试",
    lies: /✅/,
  },
];

for (const { it, before, path, act, says = UNKNOWN, lies, field } of CASES)
  test(`${it}: nobody calls it done when it never arrives`, async ({ page, daemon }) => {
    // Installed before the page loads, so that the timers of the page run on this clock from the
    // start.
    await page.clock.install();
    await before(page, daemon);
    // Set after `before`, which in several cases needs the very same path to work.
    await daemon.overrule({
      path,
      method: "POST",
      cut: true,
      times: path.endsWith("password") ? 1 : undefined,
    });
    await act(page, daemon);
    await asTimePasses(page, () => page.getByText(says).first().isVisible()).toBe(true);
    // At once: a toast goes by itself.
    expect(await page.locator("#toasts, [role=dialog]").getByText(lies).allTextContents()).toEqual([]);
    // Any words left will do: the check is that the form wasn't emptied, not what exactly it
    // holds.
    if (field) await expect(field(page)).not.toHaveValue("");
  });

/** Saves that pages make, twice in a row: the first one is slow and arrives after the second. */
const SAVES: [
  what: string,
  path: string,
  open: string,
  save: (page: Page, text: string) => Promise<unknown>,
][] = [
  [
    "the prompt of a task",
    "/api/cron/tasks/*",
    "#/cron",
    async (page, text) => {
      // The form may still be open from the first save, and then there is no need to go through
      // the list again.
      if ((await page.locator("#cron-prompt").count()) === 0)
        await page.getByRole("button", { name: "编辑" }).first().click();
      await page.locator("#cron-prompt").fill(text);
      await page.locator("#cron-form").getByRole("button", { name: "保存", exact: true }).click();
    },
  ],
  [
    "the limit of an app",
    "/api/apps/morning-brief/token-budget",
    "#/apps",
    async (page, text) => {
      await page.locator("[data-app=morning-brief]").getByRole("button", { name: "上限" }).click();
      await page.getByRole("dialog").getByRole("textbox").fill(text);
      await page.getByRole("dialog").getByRole("button", { name: "保存" }).click();
    },
  ],
];

for (const [what, path, address, save] of SAVES)
  test(`${what}: its owner hears that an earlier save has arrived after the last one`, async ({
    page,
    daemon,
  }) => {
    await page.clock.install();
    await page.goto(`/${address}`);
    // The pages differ in the method they save with, so both are held. With `times: 1` it is the
    // first save that waits, and the second is answered at once.
    for (const method of ["PUT", "POST"]) await daemon.overrule({ path, method, held: true, times: 1 });
    // Reads go to the same path and are left out, so the length is the number of saves.
    const sent = async () =>
      (await daemon.requests(path))
        .filter(({ method }) => method !== "GET")
        .map(({ body }) => JSON.stringify(body));
    await save(page, "5");
    // The first save must have taken the held rule before the second goes out, or the wrong one
    // would be late.
    await expect.poll(sent).toHaveLength(1);
    await save(page, "0.5");
    await asTimePasses(page, sent).toHaveLength(2);
    // Now "5" is answered, after "0.5" has been: the daemon may end up with the older value, and
    // the owner has to be told.
    await daemon.release();
    const told = page.locator("#toasts").getByText(/先前那一次到得更晚/);
    await asTimePasses(page, () => told.isVisible()).toBe(true);
    // Still two: the page tells its owner, but doesn't send the last value again by itself.
    expect(await sent()).toHaveLength(2);
  });
