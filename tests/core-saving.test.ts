// One owner with two devices: a save changes what was touched on this one and leaves what the other has changed meanwhile.
// What gives leave shows how it stands as soon as its page is looked at again.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { withModules } from "./modules";
import { asTimePasses, desktop, expect, phone, test } from "./panel";

/**
 * Types only, as the value lives in the page. Just the last test uses it, within `page.evaluate`,
 * once `withModules` has been given these three modules.
 */
declare const modules: typeof import("../web/core/requests/fields") &
  typeof import("../web/core/drawing/keyed") &
  typeof import("../web/core/markup");

/** Another device with the same owner. */
async function second(page: Page): Promise<Page> {
  // Cookies and local storage are copied once, so the second context starts with the same sign-in
  // and shares nothing with the first from then on. The given page must already be open, since its
  // address supplies the origin.
  const storageState = await page.context().storageState();
  const context = await page
    .context()
    .browser()!
    .newContext({
      baseURL: new URL(page.url()).origin,
      viewport: page.viewportSize(),
      storageState,
    });
  return context.newPage();
}

/**
 * Only the event is sent; the page was never really hidden. It stands for the moment at which
 * someone returns to the page, and is what makes it read again.
 */
const seenAgain = (page: Page) =>
  page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")) && undefined);
/**
 * Matches either kind of layer, so a count of 0 says that nothing is open, whichever layout is
 * being tested.
 */
const over = (page: Page) => page.locator("#drawer, .m-sheet");
/**
 * Anchored at both ends, so that longer names such as 保存配置 or 保存群规矩 don't match.
 */
const save = (page: Page) => page.getByRole("button", { name: /^(💾 )?保存$/ });
/**
 * The bodies of the POST requests to one path, without the GETs that go to the same address. Tests
 * take the last one with `at(-1)`, or count them to know that a save has arrived.
 */
const sentTo = async (daemon: Daemon, path: string) =>
  (await daemon.requests(path)).filter(({ method }) => method === "POST").map(({ body }) => body);

const STRANGERS = "/api/userhome/chat/settings";
const BUDGET = "/api/token-budget";
const LIN = "linwan0000000000000000";
/**
 * Returns the opener instead of running it, so it can stand as `open` in `FORMS` or be called at
 * once with a page.
 */
const row = (name: string) => async (page: Page) => {
  await page.goto("/#/me");
  await page.getByText(name, { exact: true }).click();
};

/**
 * The three lists go by position: `typed[i]` is written into `fields[i]`, and `stored` gives the
 * values back as strings in that same order, which lets the test compare it with `typed` directly.
 */
const FORMS = [
  {
    name: "how strangers are received",
    open: row("陌生人接待"),
    fields: ["每个陌生会话的访客句数上限", /^接待规则/],
    typed: ["3", "只说主页上的"],
    stored: async (page: Page) => {
      const { max_turns, rule } = await (await page.request.get(STRANGERS)).json();
      return [String(max_turns), rule];
    },
  },
  {
    name: "a friend's name and rules",
    async open(page: Page) {
      await page.goto(`/#/chat/${LIN}`);
      await page.getByTitle("好友设置").click();
    },
    fields: ["备注名", "专属交流准则"],
    typed: ["小林", "都听她的"],
    stored: async (page: Page) => {
      const { friends } = await (await page.request.get("/api/a2a/friends")).json();
      const { note, protocol } = friends.find((one: { fingerprint: string }) => one.fingerprint === LIN);
      return [note, protocol];
    },
  },
  {
    name: "an agent",
    async open(page: Page) {
      await page.goto("/#/chat/ag_译者");
      await page.getByRole("button", { name: "Agent 设置" }).click();
    },
    fields: [/^行事指令/, /^工作目录/],
    typed: ["译得直白些", "D:/work"],
    stored: async (page: Page) => {
      const { agents } = await (await page.request.get("/api/a2a/agents")).json();
      const { persona, workdir } = agents.find((one: { name: string }) => one.name === "译者");
      return [persona, workdir];
    },
  },
  {
    name: "the daily limits",
    async open(page: Page) {
      await page.goto("/#/usage");
      await page.getByRole("button", { name: "设置额度" }).click();
    },
    fields: ["全天总量", "主人聊天"],
    typed: ["47", "2"],
    stored: async (page: Page) => {
      const { daily_total, modules } = await (await page.request.get(BUDGET)).json();
      const chat = modules.find(({ key }: { key: string }) => key === "chat");
      // The form takes millions and the daemon keeps single tokens: 47 typed is stored as
      // 47000000, and divided by 1e6 it is "47" again.
      return [String(daily_total / 1e6), String(chat.limit / 1e6)];
    },
  },
] as const;

for (const { name, open, fields, typed, stored } of FORMS)
  test(`${name}: two devices, each with another change, both hold`, async ({ page }) => {
    // This form is opened before the other device saves, so it holds old values by the time it is
    // saved itself. That order is the point of the test.
    await open(page);
    const field = (on: Page, i: number) => on.getByLabel(fields[i]!).first();
    await expect(field(page, 0)).toBeVisible();
    const before = await field(page, 0).inputValue();
    const other = await second(page);
    await open(other);
    await field(other, 0).fill(typed[0]);
    await save(other).click();
    // The field disappears when the form closes, which is the sign that the other device's save is
    // through before this one goes on.
    await expect(field(other, 0)).toHaveCount(0);
    // Changed and changed back is nothing that was meant.
    await field(page, 0).fill("9");
    // Field 0 is back at the value that this device read at the start. If it were sent all the
    // same, it would overwrite what the other device has just stored.
    await field(page, 0).fill(before);
    await field(page, 1).fill(typed[1]);
    await save(page).click();
    await expect(field(page, 0)).toHaveCount(0);
    // The first value comes from the other device and the second from this one; both must be there
    // in the end.
    expect(await stored(page)).toEqual(typed);
    await other.context().close();
  });

test("who gives no number opens nothing that is closed, also where it was closed elsewhere", async ({
  page,
  daemon,
}) => {
  const turns = page.getByLabel("每个陌生会话的访客句数上限");
  for (const [closed, before] of [
    [false, "10"],
    [true, "10"],
    [false, "0"],
  ] as const) {
    // Each round sets its own starting point, since the rounds share one daemon and the one before
    // leaves its result there.
    await page.request.post(STRANGERS, { data: { max_turns: Number(before), rule: "" } });
    await row("陌生人接待")(page);
    await expect(turns).toHaveValue(before);
    // Comes after the form has shown 10, so the form doesn't know that 0 is stored now.
    if (closed) await page.request.post(STRANGERS, { data: { max_turns: 0, rule: "" } });
    await turns.fill("");
    await save(page).click();
    await expect(over(page)).toHaveCount(0);
    // An empty field keeps what is stored at the time of saving. Open at 10 it stays 10; closed
    // elsewhere after 10 was read, it stays 0; and 0 from the start stays 0.
    const max_turns = closed || before === "0" ? 0 : 10;
    expect((await sentTo(daemon, STRANGERS)).at(-1)).toEqual({ max_turns, rule: "" });
  }
});

test("what may have arrived is a change when it is changed back", async ({ page, daemon }) => {
  // Installed before the page opens, so that the page's timers run on the test's clock from the
  // beginning.
  await page.clock.install();
  await row("陌生人接待")(page);
  const turns = page.getByLabel("每个陌生会话的访客句数上限");
  await expect(turns).toHaveValue("10");
  // Refused, or lost on its way, it holds nowhere: another device has the say.
  for (const [loss, says] of [
    [{ status: 500, body: { error: "磁盘满了" } }, "磁盘满了"],
    [{ cut: true }, "连不上澄枢"],
  ] as const) {
    await turns.fill("50");
    // With `times: 1` just this one save fails, and the next round, or the next save, meets the
    // daemon as usual.
    await daemon.overrule({ method: "POST", path: STRANGERS, ...loss, times: 1 });
    await save(page).click();
    await asTimePasses(page, () => page.getByText(says).isVisible()).toBe(true);
  }
  await page.request.post(STRANGERS, { data: { max_turns: 0, rule: "" } });
  // 10 is what was first read, and neither attempt at 50 was stored. So this counts as untouched,
  // and the 0 from the other device is what the next save must carry, although the field shows 10.
  await turns.fill("10");
  await page.getByLabel(/^接待规则/).fill("只说主页上的");
  await daemon.overrule({ method: "POST", path: STRANGERS, held: true, times: 1 });
  await save(page).click();
  await expect
    .poll(async () => (await sentTo(daemon, STRANGERS)).at(-1))
    .toEqual({ max_turns: 0, rule: "只说主页上的" });
  // On its way, it may hold by the time that the next one arrives.
  await page.getByLabel(/^接待规则/).fill("");
  // The empty rule is also what was read at first, yet the rule sent before is still held and may
  // be stored. Emptying the field therefore has to go out as a change, or the earlier text would
  // remain.
  await save(page).click();
  await daemon.release();
  await expect(over(page)).toHaveCount(0);
  expect((await sentTo(daemon, STRANGERS)).at(-1)).toEqual({ max_turns: 0, rule: "" });
});

for (const [layout, options] of Object.entries({ desktop, phone }))
  test.describe(`on the ${layout}`, () => {
    // Applies to the tests of this group alone, so the same steps run once with each layout's
    // options.
    test.use(options);

    test("what the Vozud may do shows how it stands when it is looked at again", async ({ page, daemon }) => {
      const spend = (on: Page) => on.getByRole("group", { name: "花钱", exact: true });
      const open = async (on: Page) => {
        await on.goto("/#/me/settings/vozud");
        await on.getByRole(layout === "phone" ? "link" : "button", { name: "办事方式" }).click();
        await on.getByRole("button", { name: "动作", exact: true }).click();
        await expect(spend(on)).toBeVisible();
      };
      await open(page);
      await page.getByRole("button", { name: "加例外" }).click();
      // This draft is never saved. It has to outlast both readings further down, which draw the
      // page around it anew.
      await page.getByLabel("例外", { exact: true }).pressSequentially("给妈妈发药单");
      const other = await second(page);
      await open(other);
      const wish = spend(other).getByRole("button", { name: "直接办" });
      await wish.click();
      await expect(wish).toHaveAttribute("aria-current", "true");
      // Rules that are new on the other device stand above what is about to be pressed here.
      for (const text of ["车费", "饭钱", "药费"])
        await page.request.post("/api/agency/exception", { data: { text, on: "spend", decide: "auto" } });

      const next = page.getByRole("group", { name: "预约和改期" }).getByRole("button", { name: "不许" });
      // Not every browser sees to it by itself, and a page that is too short can't scroll along.
      const style = "* { overflow-anchor: none } #m-screen { padding-bottom: 200px }";
      // With the browser's own scroll anchoring off, only the page's code can keep the button in
      // place. The padding leaves room to scroll.
      await page.addStyleTag({ content: style });
      await next.hover();
      // Measured against the window after `hover` has scrolled the button into view, so it tells
      // whether the button moves under the pointer.
      const { y } = (await next.boundingBox())!;
      await daemon.overrule({ method: "GET", path: "/api/agency", status: 500, times: 1 });
      // Waiting begins before the event is sent, as an answer that came in between would be
      // missed.
      const refused = page.waitForResponse((reply) => reply.status() === 500);
      await seenAgain(page);
      await refused;
      // The failed reading must leave the old state standing, not an empty or broken one.
      await expect(spend(page).locator("[aria-current]")).toHaveText("问我");
      await seenAgain(page);
      await expect(spend(page).locator("[aria-current]")).toHaveText("直接办");
      // Three new rules now stand above the button, but it may have moved by less than half a
      // pixel: that is what precision 0 allows.
      expect((await next.boundingBox())!.y).toBeCloseTo(y, 0);
      await expect(page.getByLabel("例外", { exact: true })).toHaveValue("给妈妈发药单");
      await other.context().close();
    });
  });

for (const [layout, options] of Object.entries({ desktop, phone }))
  test.describe(`a switch that waits for its button, on the ${layout}`, () => {
    test.use(options);

    test("is asked about like a word, unless it is back where it was, or on its way", async ({
      page,
      daemon,
    }) => {
      const group = "bookclub".padEnd(32, "0");
      const open = async () => {
        await page.goto(`/#/chat/g_${group}`);
        await page.getByRole("button", { name: layout === "phone" ? "群信息" : "群设置" }).click();
        await over(page).getByRole("button", { name: "群规矩", exact: true }).click();
      };
      const speaks = page.getByRole("switch", { name: "允许分身发言" });
      // A click in the upper left corner, beside the open layer, which closes it unless a question
      // comes up first.
      const slip = () => page.mouse.click(5, 5);
      const question = page.getByText("现在关掉，刚写的就没了。");
      await open();
      await speaks.uncheck();
      await slip();
      await expect(question).toBeVisible();
      await page.getByRole("button", { name: "接着写" }).click();
      await expect(speaks).not.toBeChecked();
      // Back at its first position, the switch holds nothing that could be lost, so the next click
      // closes without asking.
      await speaks.check();
      await slip();
      await expect(over(page)).toHaveCount(0);

      await open();
      await speaks.uncheck();
      await page.locator("[id$=grp-p-rules]").fill("先看再说");
      const path = `/api/a2a/groups/${group}/profile`;
      // It is still being read how things stand.
      await daemon.overrule({ path: path.replace("/profile", ""), method: "GET", held: true });
      await page.getByRole("button", { name: "保存群规矩" }).click();
      // The save has been pressed but waits for the held reading. Closing now must neither ask nor
      // stop it; the message after `clear` shows that it went through with the drawer shut.
      await slip();
      await expect(over(page)).toHaveCount(0);
      await daemon.clear();
      await expect(page.getByText("群规矩已保存（全群生效）")).toBeVisible();
      await open();
      // Opened anew, the switch shows what the daemon stored, and as nothing has been touched
      // since, the drawer closes without a question.
      await expect(speaks).not.toBeChecked();
      await slip();
      await expect(over(page)).toHaveCount(0);

      // What was refused after its drawer was closed is there again.
      await open();
      await speaks.check();
      const body = { error: "硬盘满了" };
      await daemon.overrule({ path, method: "POST", held: true, times: 1, status: 500, body });
      await page.getByRole("button", { name: "保存群规矩" }).click();
      // The first of the two is the save from before; the second is the one being held. Waiting
      // for it makes sure that the request is out before the drawer closes.
      await expect.poll(() => sentTo(daemon, path)).toHaveLength(2);
      await slip();
      await expect(over(page)).toHaveCount(0);
      await daemon.release();
      await expect(page.getByText("保存失败：硬盘满了")).toBeVisible();
      await open();
      // The daemon still has the switch off, since it refused the change. What is seen here is the
      // kept draft, and the note beside it says so.
      await expect(speaks).toBeChecked();
      await expect(page.getByText("还没保存")).toBeVisible();
      // Until another device sets the very same.
      await page.request.post(path, { data: { profile: { speak_agents: true } } });
      await seenAgain(page);
      // The draft and the stored value are now the same, so nothing is left to save and the note
      // has to go.
      await expect(page.getByText("还没保存")).toHaveCount(0);
    });
  });

test("who may visit and come in from elsewhere shows when it is looked at again", async ({ page }) => {
  await row("陌生人接待")(page);
  const turns = page.getByLabel("每个陌生会话的访客句数上限");
  await expect(turns).toHaveValue("10");
  // `page.request` goes past the page's own code, so the open form can learn of this change only
  // by reading again.
  await page.request.post(STRANGERS, { data: { max_turns: 0, rule: "" } });
  await seenAgain(page);
  await expect(turns).toHaveValue("0");

  await page.goto("/#/me/settings/account");
  const tunnel = page.getByRole("switch", { name: "开启远程访问" });
  await expect(tunnel).toBeChecked();
  await page.request.post("/api/tunnel", { data: { enabled: false, handle: "acheng" } });
  await seenAgain(page);
  await expect(tunnel).not.toBeChecked();

  await page.goto("/#/usage");
  await expect(page.locator(".budget")).toContainText("今日已用");
  // 47e6 tokens are shown as 47M.
  await page.request.post(BUDGET, { data: { daily_total: 47e6, by_module: {} } });
  await seenAgain(page);
  await expect(page.locator(".budget")).toContainText("总量上限 47M");
});

test("a long text from before the phone dropped its page is there, whatever another device has saved since", async ({
  page,
}) => {
  const open = row("陌生人接待");
  await open(page);
  const rule = page.getByLabel(/^接待规则/);
  await rule.fill("只说主页上的");
  // With unsaved text the page may ask before it is left. The handler must be in place before
  // `reload`, which would otherwise wait for an answer.
  page.once("dialog", (dialog) => dialog.accept());
  await page.reload();
  await page.request.post(STRANGERS, { data: { max_turns: 3, rule: "先问是谁" } });
  await open(page);
  await expect(rule).toHaveValue("只说主页上的");
  await expect(over(page)).toContainText("还没保存");
  await save(page).click();
  await expect(over(page)).toHaveCount(0);
  const stored = await (await page.request.get(STRANGERS)).json();
  // Only the rule was touched here, so it replaces the other device's text, while the 3 that was
  // set there stays.
  expect(stored).toMatchObject({ max_turns: 3, rule: "只说主页上的" });
});

test("what was saved while the phone was in the pocket isn't offered once more", async ({ page, daemon }) => {
  const open = row("陌生人接待");
  await open(page);
  const rule = page.getByLabel(/^接待规则/);
  await rule.fill("只说主页上的");
  await daemon.overrule({ method: "POST", path: STRANGERS, held: true, times: 1 });
  await save(page).click();
  // The save must have reached the daemon before the page is hidden, so that its answer is what
  // arrives in the hidden state.
  await expect.poll(() => sentTo(daemon, STRANGERS)).toHaveLength(1);
  await page.evaluate(() => {
    // Properties set on the document itself cover the inherited ones, so code that asks finds the
    // page hidden from here on.
    Object.defineProperty(document, "hidden", { value: true });
    Object.defineProperty(document, "visibilityState", { value: "hidden" });
    document.dispatchEvent(new Event("visibilitychange"));
  });
  await daemon.release();
  await expect(over(page)).toHaveCount(0);
  // The phone drops the page without a word to it.
  const again = await page.context().newPage();
  // A new page starts with an empty session storage, unlike local storage, which the context
  // shares. It is copied so that the new page finds whatever the old one had kept.
  const kept = await page.evaluate(() => ({ ...sessionStorage }));
  // Runs before the page's own scripts, so the kept entries are there when these first look.
  await again.addInitScript((kept) => Object.assign(sessionStorage, kept), kept);
  await page.request.post(STRANGERS, { data: { max_turns: 3, rule: "先问是谁" } });
  await open(again);
  // Had the draft survived its own successful save, it would show here in place of what was stored
  // later.
  await expect(again.getByLabel(/^接待规则/)).toHaveValue("先问是谁");
});

/** What is set, how, and what then shows it. */
const SHOWN: [
  what: string,
  path: string,
  address: string,
  set: (page: Page) => Promise<void>,
  shows: (page: Page) => Promise<void>,
][] = [
  [
    "who answers a friend",
    "/api/a2a/friends/local",
    `#/chat/${LIN}`,
    (page) => page.getByRole("switch", { name: "分身参与" }).click(),
    (page) => expect(page.getByText("分身不插手")).toBeVisible(),
  ],
  [
    "the daily limits",
    BUDGET,
    "#/usage",
    async (page) => {
      await page.getByRole("button", { name: "设置额度" }).click();
      await page.getByLabel("全天总量").fill("47");
      await save(page).click();
    },
    (page) => expect(page.locator(".budget")).toContainText("/ 上限 47M"),
  ],
  [
    "where the Vozud stays",
    "/api/account/pin-center",
    "#/devices",
    (page) => page.getByRole("switch", { name: "固定中心" }).click(),
    (page) => expect(page.getByRole("switch", { name: "固定中心" })).toBeChecked(),
  ],
];

// The order matters: the save is held, then reading is made to fail, and only then is the save let
// go. What shows afterwards can't come from a new reading, so it must come from the save itself.
for (const [what, path, address, set, shows] of SHOWN)
  test(`${what}: what was saved shows although it can't be read again`, async ({ page, daemon }) => {
    await page.goto(`/${address}`);
    await daemon.overrule({ method: "POST", path, held: true });
    await set(page);
    await expect.poll(() => sentTo(daemon, path)).toHaveLength(1);
    await daemon.overrule({ method: "GET", path: "/api/*", status: 500 });
    // Set up before the release, because the reading that fails may follow the save at once.
    // Waiting for it makes sure that the check comes after the failure.
    const refused = page.waitForResponse((reply) => reply.status() === 500);
    await daemon.release();
    await refused;
    await shows(page);
  });

test("a model that is typed while no list can be had stays when one comes, and is saved", async ({
  page,
}) => {
  await page.goto("/#/wiki");
  await page.request.post("/api/config/velagent/runner", { data: { runner: "workbuddy" } });
  await page.goto("/#/brain");
  const form = page.locator("#velagent-body");
  const model = form.locator("#va-mdl-default");
  await model.fill("wb-9");
  // Its list comes with the key.
  await form.locator("#va-wb-key").fill("wb-secret-1");
  await form.getByRole("button", { name: "保存配置" }).click();
  await expect(form).toContainText("已保存，即时生效");
  // The field may have been drawn anew with a list by now; the typed name has to stay, whether or
  // not the list has it.
  await expect(model).toHaveValue("wb-9");
  const { models } = await (await page.request.get("/api/config/models?runner=workbuddy")).json();
  // Asks the daemon too, since the field alone would also show a name that was never stored.
  expect(models.default).toBe("wb-9");
});

test("what is chosen stays while its list is read anew, and what is typed however often that comes", async ({
  page,
}) => {
  // Asked for before `goto`, so that the modules are at hand in the page that opens.
  await withModules(page, "core/requests/fields", "core/drawing/keyed", "core/markup");
  await page.goto("/#/changelog");
  const list = '<select id="model"><option>usual</option><option>large</option></select>';
  const waits = '<select id="model" disabled><option>…</option></select>';
  const drawForm = (markup: string) =>
    page.evaluate((text) => {
      // The first call creates the form and later ones find it again, so each draw meets what the
      // one before left behind.
      const form =
        document.getElementById("form") ?? document.body.appendChild(document.createElement("form"));
      form.id = "form";
      // The key stays the same while `made` differs at each draw: it is one and the same row, with
      // new content every time.
      const row = { key: "model", markup: modules.trusted(`<div>${text}</div>`), made: `${Math.random()}` };
      modules.drawRows(form, [row], modules.keepTyped);
    }, markup);
  const model = page.locator("#model");
  await drawForm(list);
  await model.selectOption("large");
  // While waiting, the select is disabled and has no option "large", so the choice can't live in
  // the element itself. Two such draws in a row show that the second doesn't take the placeholder
  // for the choice.
  for (const markup of [waits, waits, list]) await drawForm(markup);
  await expect(model).toHaveValue("large");

  await drawForm('<input id="model">');
  await model.fill("my-own");
  // Here the input gives way to a select whose options don't include "my-own". The typed name must
  // outlast the change of element, and a further draw of the same list as well.
  for (const markup of [waits, list, list]) await drawForm(markup);
  await expect(model).toHaveValue("my-own");
});
