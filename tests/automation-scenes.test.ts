// Scenes: started with one press, followed in the conversation, answered there, and never in the way of what the owner is
// doing.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { asTimePasses, desktop, expect, follow, phone, test } from "./panel";

const card = (page: Page, title: string | RegExp) => page.locator(".scn-card", { hasText: title });
const dialog = (page: Page) => page.locator(".scn-dlg");
/**
 * A conversation can hold several runs. Locators are looked up anew at each use, so after another
 * scene has begun this means the newest one.
 */
const run = (page: Page) => page.locator(".scn-run").last();
/**
 * `exact` keeps a short name from also matching a longer one that contains it.
 */
const button = (page: Page, name: string) => run(page).getByRole("button", { name, exact: true });
test("a scene runs, asks before it sends, and keeps its method when the owner wants that", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/scenes");
  await card(page, "把十二月的发票理好").click();
  await expect(dialog(page)).toContainText("照以前办成的做法办 · 3 次成了 3 次");
  // Pressing this entry turns it off, which arrives as `off: [1]` in the request below.
  await dialog(page).getByRole("button", { name: /^微信/ }).click();
  await dialog(page).getByRole("button", { name: "马上开始" }).dblclick();
  await expect(page).toHaveURL(/#\/chat\/__vozud__$/);
  await expect(page.locator(".scn-quote").last()).toHaveText("把十二月的发票理好，发给陈屿");
  // The path also gets reads with GET, so these are sorted out first. Of the two presses of the
  // double click just one may arrive, hence the empty `more`.
  const [started, ...more] = (await daemon.requests("/api/scenes/run")).filter(
    ({ method }) => method === "POST",
  );
  expect(started!.body).toEqual({ id: "scene-invoices", off: [1], mk_app: false });
  expect(more).toEqual([]);

  await expect(button(page, "停止")).toBeVisible();
  await daemon.wait(6000);
  await expect(run(page)).toContainText("现在发给陈屿？");
  await expect(run(page).getByRole("cell", { name: "1,106 元" })).toBeVisible();
  await button(page, "确认").click();
  await daemon.wait(5000);
  await expect(run(page)).toContainText("这次的做法记下来，下次照着办？");
  await button(page, "记下").click();
  await expect(run(page)).toContainText("做法记下了，下次照着办");
  await button(page, "处理过程").click();
  await expect(run(page).locator(".scn-steps")).toContainText("找出要用到的");
});

test("a run that asks while its owner is elsewhere is unread until they have seen it", async ({
  page,
  daemon,
}) => {
  // Asked from the daemon directly, so it doesn't depend on what the page shows.
  const unread = async () => (await (await page.request.get("/api/a2a/unread")).json()).vozud;
  // The run is begun through the daemon while another page is open; a press on a card would have
  // led into the conversation, where the question counts as seen.
  await page.goto("/#/matters");
  await daemon.play("scenes.begin", { id: "scene-invoices" });
  await daemon.wait(6000);
  expect(await unread()).toBe(1);
  await follow(page, "#/chat/__vozud__");
  // The page reports what was seen only after it has opened, so the count is polled here, while
  // the 1 above is there at once.
  await expect.poll(unread).toBe(0);
  // How it ends is seen as it comes.
  await button(page, "确认").click();
  await daemon.wait(5000);
  await expect(run(page)).toContainText("他回了一个“好”");
  await expect.poll(unread).toBe(0);
});

test("what a run asks stays inside its bubble in a narrow window", async ({ page, daemon }) => {
  await page.setViewportSize({ width: 844, height: 800 });
  await page.goto("/#/chat/__vozud__");
  await daemon.play("scenes.begin", { id: "scene-clients" });
  await daemon.wait(3000);
  await expect(button(page, "就处理选中的")).toBeVisible();
  // The run's own right edge comes first, then those of all elements in it. With its edge at 700,
  // a part may reach 701 because of rounding, but not 702.
  const edges = await run(page).evaluate((asked) =>
    [asked, ...asked.querySelectorAll("*")].map((part) => part.getBoundingClientRect().right),
  );
  expect(Math.max(...edges)).toBeLessThanOrEqual(edges[0]! + 1);
});

/**
 * Counts what was asked to begin, whoever asked: requests made with `page.request` are in the
 * daemon's list, too.
 */
const starts = async (daemon: Daemon) =>
  (await daemon.requests("/api/scenes/run")).filter(({ method }) => method === "POST");

test("a scene that began unheard isn't offered again, and one that didn't begin is", async ({
  page,
  daemon,
}) => {
  // One leaves the cards as it begins, the other stays.
  for (const [i, title] of ["把十二月的发票理好", "客户的微信过一天没回"].entries()) {
    await page.goto("/#/scenes");
    await card(page, title).click();
    // The start reaches the daemon, but its answer is lost. The page has to find out that the
    // scene began and go to the conversation, without sending the start again.
    await daemon.overrule({ path: "/api/scenes/run", method: "POST", after: true, cut: true, times: 1 });
    await dialog(page).getByRole("button", { name: "马上开始" }).click();
    await expect(page).toHaveURL(/#\/chat\/__vozud__$/);
    // The daemon's list grows over both rounds: one start after the first, two after the second. A
    // repeated request would make it longer.
    expect(await starts(daemon)).toHaveLength(i + 1);
  }
  await page.goto("/#/scenes");
  await card(page, "接妈妈去看牙").click();
  // Here the request is held, and its connection is cut when it is let go, so nothing has begun.
  // That is the moment in which the button must be locked, and free again afterwards.
  await daemon.overrule({ path: "/api/scenes/run", method: "POST", held: true, cut: true, times: 1 });
  const start = dialog(page).getByRole("button", { name: "马上开始" });
  await start.click();
  // What is chosen now would make it another scene, and start that one, too.
  await expect(start).toBeDisabled();
  await daemon.release();
  await expect(page.getByText(/没开始：连不上澄枢/)).toBeVisible();
  await expect(start).toBeEnabled();
});

test("a job that found no conversation because its owner went on isn't taken for begun", async ({
  page,
  daemon,
}) => {
  await daemon.play("blank");
  await daemon.play("connector", { id: "wechat", status: "connected" });
  await page.goto("/#/scenes");
  await card(page, /每晚 9 点/).click();
  await daemon.overrule({ path: "/api/chat/sessions/new", held: true, times: 1 });
  await dialog(page).getByRole("button", { name: "马上开始" }).click();
  // The request has to be under way before the owner leaves. Otherwise the test would only show a
  // page that was left too early to ask.
  await expect.poll(() => daemon.requests("/api/chat/sessions/new")).toHaveLength(1);
  await follow(page, "#/changelog");
  // The new conversation arrives when the page that wanted it is no longer open, so the owner must
  // be told that the job wasn't handed over.
  await daemon.release();
  await expect(page.getByText("没打开聊天，稍后再试")).toBeVisible();
});

test("a scene that was started elsewhere is gone here, too, once the owner tries", async ({
  page,
  daemon,
  errors,
}) => {
  await page.goto("/#/scenes");
  await card(page, "问房东暖气").click();
  // The dialog is open already, so the page can't know of this start until its own button is
  // pressed.
  await page.request.post("/api/scenes/run", { data: { id: "scene-heating" } });
  await dialog(page).getByRole("button", { name: "马上开始" }).click();
  await expect(page.getByText("这张场景卡已经不在了")).toBeVisible();
  await expect(dialog(page)).toHaveCount(0);
  await expect(card(page, "问房东暖气")).toHaveCount(0);
  // The one start is that of the other device, made above. The page found the card gone before it
  // sent a start of its own.
  expect(await starts(daemon)).toHaveLength(1);
  // `splice` takes the expected error out of the list as it is checked, so that none is left over.
  expect(errors.splice(0)).toEqual([expect.stringContaining("404")]);
});

test("in English a run asks in English, and shows what it would keep", async ({ page, daemon }) => {
  await page.goto("/?lang=en#/chat/__vozud__");
  await daemon.play("scenes.begin", { id: "scene-invoices", script: "asksTwice" });
  await expect(button(page, "No")).toBeVisible();
  await expect(button(page, "Confirm")).toBeVisible();
  await daemon.play("scenes.begin", { id: "scene-album" });
  await daemon.wait(6000);
  // The element's text is compared as a whole, with the draft, the question and both buttons run
  // together. What the run has written stays in its own language; only the interface around it is
  // in English.
  await expect(run(page).locator(".scn-draft")).toHaveText(
    "先按日子挑照片，一页最多三张，再配上地点。Keep this way of doing it for next time?No needKeep",
  );
});

test("what the owner is choosing outlives every read of the run and of the conversation", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat/__vozud__");
  await daemon.play("scenes.begin", { id: "scene-clients" });
  await daemon.wait(3000);
  const scope = run(page).locator(".scn-scope");
  await expect(scope).toContainText("已按你以前的规矩理好了 12 条");
  await scope.getByRole("checkbox", { name: /房东老许/ }).uncheck();
  await scope.getByPlaceholder(/补一句细化/).fill("只回认识的");
  const reads = async () =>
    (await daemon.requests("/api/scenes/run")).filter(({ method }) => method === "GET").length;
  const before = await reads();
  // Waits for at least three more reads: from 4 it goes on until 7. A page that built the question
  // anew with each read would have lost the words, the focus or the tick by then.
  await expect.poll(reads).toBeGreaterThan(before + 2);
  await expect(scope.getByPlaceholder(/补一句细化/)).toHaveValue("只回认识的");
  await expect(scope.getByPlaceholder(/补一句细化/)).toBeFocused();
  await expect(scope.getByRole("checkbox", { name: /房东老许/ })).not.toBeChecked();
  await button(page, "就处理选中的").click();
  await expect(scope).toHaveCount(0);
  const [choice] = await daemon.requests("/api/scenes/run/scope");
  // Only `k2` is left of the picks because the landlord's row was unticked; the line that was
  // filled in goes along as `refine`.
  expect(choice!.body).toMatchObject({ picks: ["k2"], refine: "只回认识的", learn: false, all: false });
});

// The empty object changes nothing for the desktop, so these tests run there with the defaults.
for (const [layout, device] of Object.entries({ desktop: {}, phone }))
  test.describe(`on the ${layout}`, () => {
    test.use(device);

    test("what is chosen and half written is there after another page, and after one more message", async ({
      page,
      daemon,
    }) => {
      await page.goto("/#/chat/__vozud__");
      const { id } = (await daemon.play("scenes.begin", { id: "scene-clients", script: "choosesTwice" })) as {
        id: string;
      };
      const landlord = run(page).getByRole("checkbox", { name: /房东老许/ });
      const line = run(page).getByPlaceholder(/补一句细化/);
      await landlord.uncheck();
      await line.fill("只回认识的");
      // Leaving takes the question off the page, so what was chosen and written has to be kept
      // somewhere outside of it.
      await follow(page, "#/changelog");
      await follow(page, "#/chat/__vozud__");
      await expect(line).toHaveValue("只回认识的");
      await expect(landlord).not.toBeChecked();

      // The real answer serves as a pattern, so that the changed reads below differ from it in
      // nothing but the clusters.
      const asks = await (await page.request.get(`/api/scenes/run?id=${id}`)).json();
      const [first, ...others] = asks.scope.clusters;
      const says = (...clusters: object[]) =>
        daemon.overrule({
          path: "/api/scenes/run",
          method: "GET",
          body: { ...asks, scope: { ...asks.scope, clusters } },
        });
      await line.focus();
      // Only the number in a row changes here, so it is still the same question, and the field
      // must not even lose the focus.
      await says({ ...first, n: 47 }, ...others);
      await expect(run(page)).toContainText("47 条");
      await expect(line).toBeFocused();
      await expect(line).toHaveValue("只回认识的");
      await expect(landlord).not.toBeChecked();
      // Another row is another question, and what was chosen in it still holds.
      await says({ ...first, id: "k9", who: "物业", on: true }, first, ...others);
      await expect(run(page)).toContainText("物业");
      await expect(line).toHaveValue("只回认识的");
      await expect(landlord).not.toBeChecked();
      await expect(run(page).getByRole("checkbox", { name: /物业/ })).toBeChecked();
    });
  });

test("of two quick answers to a question none reaches the next one", async ({ page, daemon }) => {
  await page.goto("/#/chat/__vozud__");
  await daemon.play("scenes.begin", { id: "scene-clients", script: "choosesTwice" });
  const all = run(page).getByRole("button", { name: "这次全处理" });
  // A trial click waits until the button can be pressed, but doesn't press it. The two real
  // presses below then follow each other without delay.
  await all.click({ trial: true });
  // With the reads held, the page can't learn of the next question between the two presses. The
  // second one must be dropped just because the first was given.
  await daemon.overrule({ path: "/api/scenes/run", method: "GET", after: true, held: true });
  await all.click();
  await run(page).getByRole("button", { name: "就处理选中的" }).click();
  await daemon.clear();
  await expect(run(page)).toContainText("签新合同");
  expect(await daemon.requests("/api/scenes/run/scope")).toHaveLength(1);
});

test("what a run has prepared may be another draft under the same words: that is to be read first", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat/__vozud__");
  const { id } = (await daemon.play("scenes.begin", { id: "scene-invoices", script: "asksTwice" })) as {
    id: string;
  };
  await expect(button(page, "确认")).toBeVisible();
  const asks = await (await page.request.get(`/api/scenes/run?id=${id}`)).json();
  const held = { path: "/api/scenes/run", method: "GET", held: true };
  // The copy differs only in its `output`; the question and its buttons are the same, so comparing
  // the words of the question wouldn't notice it.
  await daemon.overrule({ ...held, body: { ...asks, output: "另一份草稿" } });
  // The answer has to wait for a fresh read and be compared with what stands on the page. The read
  // that is let go below brings the other draft, so no consent may leave.
  await button(page, "确认").click();
  await daemon.release();
  await expect(page.getByText("这里刚有变化，看过再决定")).toBeVisible();
  expect(await daemon.requests("/api/scenes/run/confirm")).toEqual([]);
});

test("a scene that is under way isn't begun once more, however slow its check is", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/scenes");
  await page.request.post("/api/scenes/run", { data: { id: "scene-clients" } });
  // The scene began after the page was loaded, and the held check keeps the dialog from saying so.
  // The press comes before the page can know.
  await daemon.overrule({ path: "/api/scenes/check", held: true });
  await card(page, "客户的微信过一天没回").click();
  await dialog(page).getByRole("button", { name: "马上开始" }).click();
  await daemon.clear();
  await expect(page).toHaveURL(/#\/chat\/__vozud__$/);
  // The one start is the one made above with `page.request`; the press just leads to the run that
  // is there.
  expect(await starts(daemon)).toHaveLength(1);
});

test("nor is one that another device has begun while its dialog stood open here", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/scenes");
  await card(page, "客户的微信过一天没回").click();
  // The check must be finished before the other device begins. The dialog then holds an answer
  // that is out of date when the button is pressed.
  await expect(dialog(page).getByText("要用到的都连着")).toBeVisible();
  await page.request.post("/api/scenes/run", { data: { id: "scene-clients" } });
  await dialog(page).getByRole("button", { name: "马上开始" }).click();
  await expect(page).toHaveURL(/#\/chat\/__vozud__$/);
  expect(await starts(daemon)).toHaveLength(1);
});

test("a consent is for one question, however quickly the next one comes", async ({ page, daemon }) => {
  await page.goto("/#/chat/__vozud__");
  await daemon.play("scenes.begin", { id: "scene-invoices", script: "asksTwice" });
  // The second press may fall on the next question, which has a button with the same name. It must
  // not count for the 200 yuan.
  await button(page, "确认").dblclick();
  await expect(run(page)).toContainText("定金 200 元，现在付？");
  await expect(button(page, "确认")).toBeVisible();
  const consents = () => daemon.requests("/api/scenes/run/confirm");
  expect(await consents()).toHaveLength(1);

  // The connection breaks after the word has left; what came of it is looked up, and nothing is sent again.
  await daemon.overrule({ path: "/api/scenes/run/confirm", after: true, cut: true, times: 1 });
  // While the reads are held, the page can't find out whether its word arrived. A further press in
  // that time must not send it again.
  await daemon.overrule({ path: "/api/scenes/run", method: "GET", held: true });
  await button(page, "确认").click();
  await button(page, "确认").click();
  await daemon.clear();
  await expect(run(page)).toContainText("付好了。");
  // One consent for each of the two questions, though the button was pressed four times.
  expect(await consents()).toHaveLength(2);
});

test("an answer is for what stood on this page, though another device has answered that already", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat/__vozud__");
  // Both kinds of question go through the same steps. Each has its own path, so the count of
  // requests below starts from nothing in either round.
  const cases = [
    {
      script: "asksTwice",
      step: "confirm",
      press: "确认",
      first: "现在发给陈屿？",
      next: "定金 200 元，现在付？",
      end: "付好了。",
    },
    {
      script: "choosesTwice",
      step: "scope",
      press: "这次全处理",
      first: "房东老许",
      next: "房屋中介",
      end: "都回了。",
    },
  ];
  for (const { script, step, press, first, next, end } of cases) {
    const { id } = (await daemon.play("scenes.begin", { id: "scene-clients", script })) as { id: string };
    await expect(run(page)).toContainText(first);
    await expect(button(page, press)).toBeVisible();
    // Keeps the old question on the page while the other device answers it, so that the press is
    // meant for something already settled.
    await daemon.overrule({ path: "/api/scenes/run", method: "GET", held: true });
    // One body serves both paths: `ok` is the consent, `all` the choice of everything.
    await page.request.post(`/api/scenes/run/${step}`, { data: { id, ok: true, all: true } });
    await button(page, press).click();
    await daemon.clear();
    await expect(run(page)).toContainText(next);
    await expect(run(page)).not.toContainText(first);
    await expect(page.getByText("这里刚有变化，看过再决定").last()).toBeVisible();
    // That is the other device's answer; the late press here has sent nothing. Only the press
    // after the new question is shown goes through.
    expect(await daemon.requests(`/api/scenes/run/${step}`)).toHaveLength(1);
    await button(page, press).click();
    await expect(run(page)).toContainText(end);
  }
});

test("a run that gets stuck shows where, and one without a connection goes on when it is back", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/chat/__vozud__");
  // The first two reads fail, so the page must go on asking by itself; otherwise it would never
  // get to the place where the run stopped.
  await daemon.overrule({ path: "/api/scenes/run", method: "GET", cut: true, times: 2 });
  await daemon.play("scenes.begin", { id: "scene-heating" });
  await daemon.wait(3000);
  await expect(run(page)).toContainText("我先停下了，没有再往下点。你看一眼手机。");
  await expect(run(page).getByRole("img", { name: "手机停下时的样子" })).toBeVisible();
});

for (const [layout, device] of Object.entries({ desktop: {}, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(device);

    // The texts that were sent as messages, in order. The same path is also read with GET, and
    // those requests have no message.
    const sent = async (daemon: Daemon) =>
      (await daemon.requests("/api/autonomy/chat"))
        .filter(({ method }) => method === "POST")
        .map(({ body }) => (body as { body: string }).body);

    test("one that everybody has is asked for in a new conversation", async ({ page, daemon }) => {
      await daemon.play("blank");
      await daemon.play("connector", { id: "wechat", status: "connected" });
      await page.goto("/#/scenes");
      await card(page, /每晚 9 点/).click();
      await dialog(page).getByRole("button", { name: /^事项/ }).click();
      // The list of what it may do is shorter now, and the button has moved: too quick a press comes to nothing.
      await expect(async () => {
        // The press and the check are repeated together until the dialog closes within a second of
        // a press.
        await dialog(page).getByRole("button", { name: "马上开始" }).click();
        await expect(dialog(page)).toHaveCount(0, { timeout: 1000 });
      }).toPass();
      await expect.poll(() => sent(daemon)).toHaveLength(1);
      // The message is the card's words, an empty line, and in brackets how it is done, what was
      // turned off above and the name for a timed job. It is compared whole, so any change of the
      // wording has to be made here, too.
      expect(await sent(daemon)).toEqual([
        "每晚 9 点，告诉我今天答应了别人什么\n\n（照场景卡上说的办：每晚 9 点把你当天在聊天里答应别人的事列出来：答应了谁、什么事、什么时候要给；这些不用：事项（把答应的事记成事项，到点提醒你）；要建定时任务的话，名字就叫「今日承诺」）",
      ]);
    });

    test("it goes into the conversation that is open when the daemon gives that back", async ({
      page,
      daemon,
    }) => {
      await daemon.play("blank");
      await daemon.play("connector", { id: "wechat", status: "connected" });
      await page.goto("/#/scenes");
      const made = await (await page.request.post("/api/chat/sessions/new", { data: {} })).json();
      // The daemon answers the wish for a new conversation with the one that is open already.
      // Nothing changes its address then, so a page that waited for a change would never send the
      // job.
      await daemon.overrule({ path: "/api/chat/sessions/new", body: made });
      await follow(page, layout === "phone" ? "#/chat/__vozud__" : `#/s/${made.id}`);
      await expect(page.getByPlaceholder(/和你的分身说点什么/)).toBeVisible();
      await follow(page, "#/scenes");
      await card(page, /每晚 9 点/).click();
      await dialog(page).getByRole("button", { name: "马上开始" }).click();
      await expect.poll(() => sent(daemon)).toHaveLength(1);
      await expect(page.locator(".me, .mb-bub").first()).toContainText("每晚 9 点");
    });

    test("started from an empty conversation it leaves the composer alone", async ({ page, daemon }) => {
      await daemon.play("blank");
      await daemon.play("connector", { id: "wechat", status: "connected" });
      await page.goto("/#/chat/__vozud__");
      const composer = page.getByPlaceholder(/和你的分身说点什么/);
      // The unfinished draft must neither be sent with the job nor be replaced by it: the message
      // begins with the card's title, and the draft stays in its field.
      await composer.fill("我想问");
      await card(page, "帮我回复微信消息").click();
      await dialog(page).getByRole("button", { name: "马上开始" }).click();
      await expect.poll(() => sent(daemon)).toHaveLength(1);
      expect((await sent(daemon))[0]).toMatch(/^帮我回复微信消息\n/);
      await expect(composer).toHaveValue("我想问");
    });
  });
}

test.describe("on the phone", () => {
  test.use(phone);

  test("a job doesn't go into a conversation that its owner has opened meanwhile", async ({
    page,
    daemon,
  }) => {
    await daemon.play("blank");
    await daemon.play("connector", { id: "wechat", status: "connected" });
    await page.goto("/#/scenes");
    // Makes two conversations with a message in each. 买牛奶 is the older one, so it can be opened
    // from the list while the new one is still on its way.
    for (const body of ["买牛奶", "浇花"]) {
      await page.request.post("/api/chat/sessions/new", { data: {} });
      await page.request.post("/api/autonomy/chat", { data: { body } });
    }
    await card(page, /每晚 9 点/).tap();
    await daemon.overrule({ path: "/api/chat/sessions/new", held: true, times: 1 });
    await dialog(page).getByRole("button", { name: "马上开始" }).tap();
    // Two of the three were made above; the third is the job's own, held until the owner is
    // elsewhere.
    await expect.poll(() => daemon.requests("/api/chat/sessions/new")).toHaveLength(3);
    await page.getByRole("button", { name: "会话", exact: true }).tap();
    await page.getByRole("button", { name: /买牛奶/ }).tap();
    await expect(page.locator(".mb-bub").first()).toHaveText("买牛奶");
    await daemon.release();
    await expect(page.getByText("没打开聊天，稍后再试")).toBeVisible();
    const said = (await daemon.requests("/api/autonomy/chat")).filter(({ method }) => method === "POST");
    // Only the two messages from above: the job was put neither into the conversation that was
    // opened nor anywhere else.
    expect(said).toHaveLength(2);
  });

  test("a job whose conversation is slow leaves the one alone that its owner has opened meanwhile", async ({
    page,
    daemon,
  }) => {
    await daemon.overrule({ path: "/api/scenes", body: { conns: { wechat: true } } });
    await page.clock.install();
    await page.goto("/#/scenes");
    // The new conversation's address opens, but its messages don't come, so the job still waits
    // when the owner goes on to another one.
    await daemon.overrule({ path: "/api/autonomy/chat", method: "GET", held: true });
    await card(page, /每晚 9 点/).tap();
    await dialog(page).getByRole("button", { name: "马上开始" }).tap();
    await expect(page).toHaveURL(/#\/chat\/__vozud__$/);
    await follow(page, "#/chat/chenyu0000000000000000");
    const composer = page.locator("#m-screen textarea");
    await composer.fill("周末去吗");
    await asTimePasses(page, () => page.getByText("没打开聊天，稍后再试").count()).toBe(1);
    // Typing goes on at the end of the same text after the message has appeared. Had the job
    // touched this field, the words or the focus would be gone.
    await composer.press("End");
    await composer.pressSequentially("？");
    await expect(composer).toHaveValue("周末去吗？");
  });

  test("a double tap puts one card away, and not the next one", async ({ page, daemon }) => {
    await page.goto("/#/scenes");
    const cross = page.getByRole("button", { name: "不感兴趣" });
    // The place is measured once and both taps go there, 15 px inside the cross. When the first
    // card goes, the next one may move up to that very spot.
    const { x, y } = (await cross.first().boundingBox())!;
    // Nobody presses before they have seen it.
    await page.waitForTimeout(1000);
    const count = await cross.count();
    for (let taps = 0; taps < 2; taps++) await page.touchscreen.tap(x + 15, y + 15);
    await expect(cross).toHaveCount(count - 1);
    await expect.poll(() => daemon.requests("/api/scenes/dismiss")).toHaveLength(1);
  });
});

test("a run that begins in another conversation than the empty one that is open shows there", async ({
  page,
  errors,
}) => {
  await page.goto("/#/chat/__vozud__");
  const begin = async (title: string) => {
    await card(page, title).getByRole("button", { name: title }).click();
    await dialog(page).getByRole("button", { name: "马上开始" }).click();
    await expect(page.locator(".scn-quote").last()).toContainText(title);
  };
  await page.getByRole("button", { name: "新聊天", exact: true }).click();
  await expect(page).toHaveURL(/#\/s\//);
  const empty = page.url();
  // Nothing was said in it, so the other one stays the current one when its owner comes back.
  await page.getByRole("button", { name: /明天要带伞吗/ }).click();
  await expect(page).toHaveURL(/talk-/);
  await page.goBack();
  await expect(page).toHaveURL(empty);
  await begin("把十二月的发票理好");
  await expect(page).toHaveURL(/#\/chat\/__vozud__$/);

  await page.getByRole("button", { name: "新聊天", exact: true }).click();
  // This time the empty conversation is new and no other was opened since, so the run begins in it
  // and the address stays.
  await begin("接妈妈去看牙");
  await expect(page).toHaveURL(/#\/s\//);
  // An empty conversation can't be made the current one.
  for (const error of errors.splice(0)) expect(error).toContain("404");
});

test("under an empty conversation nothing asks for a source that was connected since", async ({
  page,
  daemon,
}) => {
  await daemon.play("blank");
  await page.goto("/#/chat/__vozud__");
  const reply = card(page, "帮我回复微信消息");
  await expect(reply).toContainText("接上微信聊天记录");
  // The page isn't told of the new connection. The dialog has to ask afresh when it opens, and the
  // card behind it must take over what the dialog has learnt.
  await daemon.play("connector", { id: "wechat", status: "connected" });
  await reply.click();
  await expect(dialog(page).getByRole("button", { name: "马上开始" })).toBeEnabled();
  await dialog(page).getByRole("button", { name: "取消" }).click();
  await expect(reply).not.toContainText("接上微信聊天记录");

  await daemon.play("connector", { id: "wechat", status: "off" });
  // Going to another page and back is enough for the card to be read anew; no reload is needed.
  await follow(page, "#/changelog");
  await follow(page, "#/chat/__vozud__");
  await expect(reply).toContainText("接上微信聊天记录");
});

test("a source that a scene can do without doesn't hold it up when it was disconnected since", async ({
  page,
  daemon,
}) => {
  await daemon.play("blank");
  // Only WeChat changes between the two states; the calendar stays connected.
  const pool = (wechat: boolean) =>
    daemon.overrule({ path: "/api/scenes", body: { conns: { wechat, cal: true } } });
  await pool(true);
  await page.goto("/#/scenes");
  const brief = card(page, "每天早上 8 点");
  await expect(brief).toBeVisible();
  // The source goes only after the card was shown, so card and dialog start from different states.
  // The dialog names what is missing, but doesn't lock the button, unlike for a scene that needs
  // it.
  await pool(false);
  await brief.click();
  await expect(dialog(page)).toContainText("接上微信聊天记录");
  await expect(dialog(page).getByRole("button", { name: "马上开始" })).toBeEnabled();
});

for (const [layout, options] of Object.entries({ desktop, phone }))
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    test("a missing source is named on the card and leads to where it is connected", async ({
      page,
      daemon,
    }) => {
      await daemon.play("blank");
      // Each row has the card's title, the words on the button that replaces the start, the
      // section it leads to, and the entry that must be visible there.
      const sources: [title: string, word: string, place: string, name: string][] = [
        ["帮我回复微信消息", "先接上微信聊天记录", "书房的电脑", "微信聊天记录"],
        ["外卖、网购要退款时", "先连接手机", "我的手机", "让分身操作手机"],
        ["邮箱里需要我回的邮件", "先连接邮箱", "通用", "邮箱"],
      ];
      for (const [title, word, place, name] of sources) {
        await page.goto("/#/scenes");
        await card(page, title).click();
        await dialog(page).getByRole("button", { name: word }).click();
        // The body checks and then reloads, so the second round looks at a fresh page: the place
        // must be found again from the address or from what was stored, not just from the press.
        for (const _ of ["at once", "after a reload"]) {
          await expect(page.locator("#cx-root [aria-current]")).toHaveText(place);
          await expect(page.locator("#cx-root").getByText(name, { exact: true })).toBeVisible();
          await page.reload();
        }
      }
    });
  });
