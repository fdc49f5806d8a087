// The matters as their owner uses them: what waits is answered once, what is half written stays, and a run can be followed.

import type { Page } from "@playwright/test";
import { asTimePasses, desktop, expect, follow, laterAnswer, phone, test } from "./panel";

/**
 * These helpers return locators, which look for their element each time they are used. That is why
 * they go on working when the page draws a list or a card anew.
 */
const list = (page: Page) => page.locator("#columns-list");
const detail = (page: Page) => page.locator(".matter");
/**
 * The title is searched for in the whole row and may be found in more than one, so the first is
 * taken.
 */
const row = (page: Page, title: string) => list(page).locator(".matter-row", { hasText: title }).first();
const letter = (page: Page) => page.locator("[data-ask-slot] .question-card");

test("what the owner approves goes out once, as it stands on the screen", async ({ page, daemon }) => {
  await page.goto("/#/s/vozud:everything");
  // The delay keeps the request under way while both halves of the double click arrive. With an
  // instant answer the button could be gone before the second half, and the test would prove less.
  await daemon.overrule({ path: "/api/asks/q4/approve", delay: 300, times: 1 });
  await letter(page).getByRole("button", { name: "改了再发" }).click();
  const text = letter(page).getByLabel("改了再发");
  // A space counts as nothing written: no request goes out and the caret returns to the field. The
  // list of requests below, with its single entry, confirms that.
  await text.fill(" ");
  await letter(page).getByRole("button", { name: "发", exact: true }).click();
  await expect(text, "an empty text is not sent").toBeFocused();
  await text.fill("水表读数是 1186。");
  await letter(page).getByRole("button", { name: "发", exact: true }).dblclick();
  await expect(letter(page)).toContainText("改了再发 · 已发");
  const sent = await daemon.requests("/api/asks/q4/approve");
  expect(sent.map(({ body }) => body)).toEqual([{ body: "水表读数是 1186。" }]);
  // Waits for the conversation to be read once more, because that is the moment when a card that
  // is no longer open could be dropped.
  await page.waitForResponse("**/api/autonomy/chat?*");
  await expect(letter(page), "what came of it stays").toContainText("已发");
});

test("an approval has its card also when the code for it, or the first read, has failed", async ({
  page,
  daemon,
}) => {
  await page.clock.install();
  // Stops the code for the pages from loading at all, whatever hash its name carries. Together
  // with the failed first read of the questions this leaves the conversation without both things a
  // card needs.
  const folders = "**/chunks/pages-*.js*";
  await page.route(folders, (route) => route.abort());
  daemon.troubled = true;
  await daemon.overrule({ path: "/api/matters/questions", status: 500, times: 1 });
  await page.goto("/#/s/vozud:everything");
  await expect(page.getByRole("alert").filter({ hasText: "没能打开" })).toBeVisible();
  // The block is lifted only after the failure has been shown, so the card that appears below
  // comes from a later try. It must appear once, however many tries there were.
  await page.unroute(folders);
  await asTimePasses(page, () => letter(page).getByRole("button", { name: "发", exact: true }).count()).toBe(
    1,
  );
});

test("a question that the Vozud asks once more can be answered once more", async ({ page, daemon }) => {
  const ask = { id: "again", matter_id: "m7", say: "要不要换号码？", quick: ["换", "留着"] };
  await page.goto("/#/matters/m7");
  // The same id is used both times. A page that remembered answered ids would hide the second
  // question, so what counts has to be that it is open again. The requests add up: one after the
  // first round, two after the second.
  for (const n of [1, 2]) {
    await daemon.play("matters.ask", { ask });
    await detail(page).getByRole("button", { name: "留着" }).click();
    await expect.poll(() => daemon.requests("/api/asks/again/answer")).toHaveLength(n);
    await expect(detail(page).locator(".question-card")).toHaveCount(0);
  }
});

for (const [address, place] of Object.entries({ "#/matters/m2": ".matter", "#/devices": "#acct-body" }))
  test(`what ${address} says of times still holds when it is left open`, async ({ page }) => {
    await page.clock.install();
    await page.goto(`/${address}`);
    const times = () => page.locator(place).getByText(/(分钟|小时)前/);
    await expect(times().first()).toBeVisible();
    // Something from 5 minutes ago is now 26 hours and 5 minutes old, so no wording in minutes or
    // hours can still be right. Every such text on the page has to be written anew, without a
    // reload.
    await page.clock.fastForward("26:00:00");
    await asTimePasses(page, () => times().count()).toBe(0);
  });

for (const [name, layout] of Object.entries({ desktop, phone }))
  test.describe(`an earlier conversation, ${name}`, () => {
    test.use(layout);

    test("takes a quick answer to what it asks", async ({ page, daemon }) => {
      await page.goto("/#/chat/__vozud__?conv=everything");
      await expect(page.getByRole("link", { name: /返回当前对话/ })).toBeVisible();
      // The last card to come moves the others.
      await expect(letter(page)).toBeVisible();
      const path = "/api/autonomy/chat";
      // Limited to POST, because the conversation itself is read from the same address and has to
      // go on working.
      await daemon.overrule({ method: "POST", path, status: 500, body: { error: "磁盘满了" }, times: 1 });
      await page.getByRole("button", { name: "38 元的" }).click();
      await expect(page.locator(".toast-error")).toContainText("磁盘满了");
      await page.getByRole("button", { name: "38 元的" }).click();
      const sent = async () =>
        (await daemon.requests("/api/autonomy/chat")).flatMap(({ method, body }) =>
          method === "POST" ? [body] : [],
        );
      const answer = { body: "38 元的", conv_id: "everything", question_id: "q2", matter_id: "m6" };
      // Both presses must carry the same question and matter: the first is the one that failed,
      // the second the repeat. A repeat that had lost its question_id would arrive as a loose
      // remark.
      await expect.poll(sent).toMatchObject([answer, answer]);
    });

    test("and so does the one that goes on, once more if it wasn't sent", async ({ page, daemon }) => {
      const path = "/api/autonomy/chat";
      await page.goto("/#/chat/__vozud__");
      await daemon.overrule({ method: "POST", path, status: 500, body: { error: "磁盘满了" }, times: 1 });
      const answer = page.locator(".quick-row").last().getByRole("button").last();
      // The browser has translated the page.
      await answer.evaluate((button) => button.replaceChildren("Leave it for now"));
      // The first press meets the failure and the second goes through. The button has to survive
      // the first, and it goes away after the second.
      for (const times of [1, 2]) {
        await answer.click();
        const posts = async () => (await daemon.requests(path)).filter(({ method }) => method === "POST");
        await expect.poll(posts).toHaveLength(times);
        expect((await posts()).at(-1)!.body).toMatchObject({ body: "先放着" });
      }
      await expect(answer).toHaveCount(0);
    });

    // An answer in plain words, without the id of a question. The first case adds the id, the
    // second answers on the card's own address, and the third sends it as it is, below words that
    // were no question.
    const said = { body: "就按你说的", conv_id: "everything" };
    // tap names an offer that the other device did not pick, so its going away can't come from
    // having been pressed. It has to go because the question as a whole is over.
    for (const { way, tap, path, data } of [
      { way: "in words", tap: "59 元的", path: "/api/autonomy/chat", data: { ...said, question_id: "q2" } },
      { way: "on its card", tap: "59 元的", path: "/api/asks/q2/answer", data: { answer: "38 元的" } },
      { way: "below the Vozud's own words", tap: "清单", path: "/api/autonomy/chat", data: said },
    ])
      test(`offers no answers to what was answered on another device, ${way}`, async ({ page, daemon }) => {
        // Its matter went on with the answer to something else, and waits no more.
        await page.goto("/#/wiki");
        await daemon.play("matters.ask", { ask: { id: "other", source: { matter_id: "m6" } } });
        await page.request.post("/api/asks/other/answer", { data: { answer: "好" } });
        await page.clock.install();
        // The query makes this a new address, so the page is loaded afresh with the clock in
        // place. A change behind the # alone would keep the document that is already running.
        await page.goto("/?anew#/chat/__vozud__?conv=everything");
        await expect(letter(page)).toBeVisible();
        // Something else was said in between.
        await daemon.play("chat.say", { conv: "everything", kind: "system", body: "分身换到了新的版本。" });
        const news = page.getByText("分身换到了新的版本。");
        // The notice proves that the open page takes in new messages. It also puts something
        // between the offer and its answer, so the page can't go only by the last message.
        await asTimePasses(page, () => news.count()).toBe(1);
        const answer = page.getByRole("button", { name: tap });
        // The offer is there once beforehand, otherwise its absence at the end would prove
        // nothing.
        await expect(answer).toHaveCount(1);
        await page.request.post(path, { data });
        await asTimePasses(page, () => answer.count()).toBe(0);
      });
  });

test("all that will go out can be read before it does, also a long address", async ({ page, daemon }) => {
  // Forty times "quotes" gives 240 letters without a gap where a line could break.
  const body = `https://example.com/${"quotes".repeat(40)}`;
  await daemon.play("matters.ask", { ask: { matter_id: "m7", reply: "approve", to: "陈屿", body } });
  await page.goto("/#/matters/m7");
  for (const width of [1280, 1000, 360]) {
    await page.setViewportSize({ width, height: 800 });
    // Loaded again at each width, so the card is laid out for that width from the start.
    await page.reload();
    const card = page.locator(".question-card");
    await expect(card).toContainText(body);
    // How much of the content lies outside the visible box. Anything above zero is text that the
    // owner approves without having been able to see it.
    const hidden = await card.evaluate((it) => it.scrollWidth - it.clientWidth);
    expect(hidden, `at ${width} px`).toBeLessThanOrEqual(0);
  }
});

test("offers stand in a table where the Vozud asks for a choice, and what goes out stands as it is", async ({
  page,
  daemon,
}) => {
  const offers = "| 公司 | 价 |\n| --- | --- |\n| 邻里 | **1,280** |";
  // The same table in three places: in the question, in its detail, and in a letter to be sent. In
  // the first two it becomes cells, which makes two headings and two cells. In the letter the bars
  // and stars stay, since that is what will go out.
  for (const ask of [
    { say: `选哪家？\n\n${offers}` },
    { say: "选哪家？", detail: offers },
    { reply: "approve", say: "这样发？", body: offers },
  ])
    await daemon.play("matters.ask", { ask: { matter_id: "m7", ...ask } });
  await page.goto("/#/matters/m7");
  await expect(detail(page).getByRole("heading", { name: "选哪家？", exact: true })).toHaveCount(2);
  await expect(detail(page).getByRole("cell", { name: "1,280", exact: true })).toHaveCount(2);
  await expect(detail(page).locator(".question-card > blockquote")).toHaveText(offers, {
    useInnerText: true,
  });

  // Picked by the heading, which leaves out the letter: its heading is another one.
  const asked = detail(page).locator(".question-card", {
    has: page.getByRole("heading", { name: "选哪家？", exact: true }),
  });
  // With the matter held, the answered cards stay where they are. That also lets the loop go over
  // them by position; were one removed, the next would move up and be skipped.
  await daemon.overrule({ path: "/api/matters/m7", held: true });
  for (const card of await asked.all()) {
    await card.getByLabel("直接回一句").fill("邻里");
    await card.getByRole("button", { name: "回复" }).click();
    await expect(card).toContainText("已答 邻里");
  }
  await expect(detail(page).getByRole("cell"), "what is answered takes no room").toHaveCount(0);
});

test("an approval says who gets it, and what a rule would permit for good", async ({ page, daemon }) => {
  await page.goto("/#/s/vozud:everything");
  await expect(letter(page)).toContainText("给：物业前台");
  await expect(letter(page)).toContainText("以后这类 给物业回信 直接办");
  const about = { matter_id: "m7", reply: "approve" };
  const rule = { cell: "花钱", pending_id: "p" };
  // Three letters that differ in what they know. This one has a sentence of its own and a kind of
  // action that a rule could cover. The next has a readable label for its addressee, which is
  // shown instead of the bare name. The last has no sentence, so its heading is made from the
  // addressee.
  await daemon.play("matters.ask", { ask: { ...about, ...rule, say: "付 486 元买票？", to: "铁路" } });
  await daemon.play("matters.ask", {
    ask: { ...about, say: "发车次？", to: "徒步", to_label: "群 · 周末徒步" },
  });
  await daemon.play("matters.ask", { ask: { ...about, to: "陈屿", body: "到了打给我" } });
  await page.goto("/#/matters/m7");
  const card = (text: string) => detail(page).locator(".question-card", { hasText: text });
  await expect(card("付 486 元")).toContainText("给：铁路");
  await expect(card("付 486 元")).toContainText("以后这类 花钱 直接办");
  await expect(card("发车次")).toContainText("给：群 · 周末徒步");
  await expect(card("到了打给我").getByRole("heading")).toHaveText("发给 陈屿");
  // The name already stands in the heading, so the line that would repeat it is left out.
  await expect(card("到了打给我"), "said once").not.toContainText("给：");
  // Takes the middle of each part of the header, as the parts differ in height. One at 100 with a
  // height of 20 and one at 104 with a height of 14 have their middles at 110 and 111. A part that
  // had wrapped to a second line would lie much further off than 4 pixels.
  const middles = await card("付 486 元")
    .locator("header > *")
    .evaluateAll((parts) =>
      parts.map((part) => part.getBoundingClientRect()).map((it) => it.y + it.height / 2),
    );
  expect(Math.max(...middles) - Math.min(...middles), "the heading stands on one line").toBeLessThan(4);
});

test("a press on a letter that is settled elsewhere doesn't approve the next one", async ({
  page,
  daemon,
}) => {
  const ask = (id: string, body: string) => ({ id, matter_id: "m9", reply: "approve", to: "陈屿", body });
  // The second letter is laid down first, because the later one stands on top.
  for (const one of [ask("b", "第二封"), ask("a", "第一封")]) await daemon.play("matters.ask", { ask: one });
  await page.clock.install();
  await page.goto("/#/matters/m9");
  const cards = detail(page).locator(".question-card");
  await expect(cards).toHaveText([/第一封/, /第二封/]);
  const send = cards.first().getByRole("button", { name: "发", exact: true });
  // The place is remembered as numbers. A press through the locator would look for the button
  // anew, while this one has to hit whatever has moved under the pointer.
  const { x, y } = (await send.boundingBox())!;
  await page.mouse.move(x + 8, y + 8);
  // Whoever presses at once does so also where the tests are slow.
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 2000);
  await daemon.play("matters.close", { id: "a" });
  // The clock goes on in small steps until the first letter has gone. So the press below comes at
  // most a moment after the second one has moved up.
  await expect(async () => {
    await page.clock.runFor(100);
    await expect(cards).toHaveText([/第二封/], { timeout: 50 });
  }).toPass();
  // Now the pointer is over the send button of the other letter. Nobody can have read that letter
  // yet, so the press must send nothing. After another 1.3 seconds a press on the same button
  // counts.
  await page.mouse.click(x + 8, y + 8);
  expect(await daemon.requests("/api/asks/b/approve")).toHaveLength(0);
  await page.clock.runFor(1300);
  await send.click();
  await expect
    .poll(() => daemon.requests("/api/asks/b/approve"), "one that is meant for it counts")
    .toHaveLength(1);
});

test("a sum that has changed shows, and isn't approved before it was read", async ({ page, daemon }) => {
  const ask = (id: string, sum: string, more = {}) =>
    daemon.play("matters.ask", { ask: { id, reply: "approve", to: "装修队", body: sum, ...more } });
  await ask("a", "付 500 元", { matter_id: "m9" });
  await page.goto("/#/matters/m9");
  const card = detail(page).locator(".question-card");
  await expect(card).toContainText("500 元");
  await daemon.play("matters.close", { id: "a" });
  // The id stays the same and the sum changes, so the page can't tell by the id that there is
  // something new to read.
  await ask("a", "付 50,000 元", { matter_id: "m9" });
  await expect(card).toContainText("50,000 元");

  // Whoever presses before the page knows of it learns that, too, whichever way they say yes.
  await daemon.play("matters.close", { id: "q4" });
  // Agreeing can be an approval or the choice of an offer, and the two go to different addresses.
  // Both have to notice the change.
  for (const [reply, yes, path] of [
    ["approve", "发", "approve"],
    ["choose", "就这样", "answer"],
  ] as const) {
    const more = { reply, options: [yes] };
    await ask("q4", "付 500 元", { ...more, detail: "付 500 元" });
    // The path in the query differs from round to round, which makes the browser load the page
    // again instead of only following the #.
    await page.goto(`/?${path}#/s/vozud:everything`);
    await expect(letter(page)).toContainText("500 元");
    // Holds back the news, so the page still shows 500 when the button is pressed. The press has
    // to wait for that read, and when it brings 50,000 the press is dropped and the new sum is
    // shown.
    await daemon.overrule({ path: "/api/asks", held: true });
    await daemon.play("matters.close", { id: "q4" });
    await ask("q4", "付 50,000 元", { ...more, detail: "付 50,000 元" });
    await letter(page).getByRole("button", { name: yes, exact: true }).click();
    await daemon.clear();
    await expect(page.locator(".toast-error")).toContainText("这里刚有变化，看过再决定");
    await expect(letter(page)).toContainText("50,000 元");
    expect(await daemon.requests(`/api/asks/q4/${path}`)).toHaveLength(0);
    // The second press is made with the new sum in sight, and this one is sent.
    await letter(page).getByRole("button", { name: yes, exact: true }).click();
    await expect.poll(() => daemon.requests(`/api/asks/q4/${path}`)).toHaveLength(1);
  }
});

test("a result that has changed, or a rule, is agreed to only when it was read", async ({ page, daemon }) => {
  await page.goto("/#/matters/m5");
  const yes = detail(page).getByRole("button", { name: "确认" });
  await yes.waitFor();
  const path = "/api/matters/m5";
  // The true matter with one line replaced. The page was loaded before that, so what stands on the
  // screen and what the daemon answers differ at the moment of the press.
  const matter = await (await page.request.get(path)).json();
  const line = "待你确认，约好了：周日，私立医院，4,800 元";
  await daemon.overrule({ method: "GET", path, body: { ...matter, line } });
  await yes.click();
  await expect(detail(page)).toContainText("这里刚有变化，看过再决定");
  await expect(detail(page)).toContainText("4,800 元");
  // The first press ended with the notice and sent nothing. The second agrees to the line with the
  // price, which is on the screen by then.
  expect(await daemon.requests(`${path}/change`)).toEqual([]);
  await yes.click();
  await expect.poll(() => daemon.requests(`${path}/change`)).toHaveLength(1);

  await page.goto("/#/s/vozud:everything");
  const rule = letter(page).getByRole("button", { name: "直接办" });
  await rule.waitFor();
  // The question as the daemon has it, with another kind of action put in. A rule would hold from
  // then on for that kind, so it may not be learned from a press that was meant for the old one.
  const { items } = await (await page.request.get("/api/asks?status=open&ids=q4")).json();
  await daemon.overrule({
    method: "GET",
    path: "/api/asks",
    body: { items: [{ ...items[0], cell: "花钱" }] },
  });
  await rule.click();
  await expect(page.locator(".toast-error")).toContainText("这里刚有变化，看过再决定");
  await expect(letter(page)).toContainText("以后这类 花钱");
  expect(await daemon.requests("/api/agency/learn")).toEqual([]);
});

test("two messages about one letter show what is typed on either, and what is asked by now", async ({
  page,
  daemon,
}) => {
  const say = "付 500 元给装修队？";
  const pay = (text: string) =>
    daemon.play("matters.ask", { ask: { id: "pay", reply: "approve", say: text, body: "尾款" } });
  // A message in the conversation that points to the question by its id. Several of them can lead
  // to the same letter, which then has a card below each message.
  const remind = (text: string) => {
    const card = { say: text, decision: true, question_id: "pay" };
    return daemon.play("chat.say", { conv: "weekly", kind: "matter-card", card });
  };
  // The question has to exist before the messages that refer to it.
  await pay(say);
  await remind(say);
  await remind(`还等你点头：${say}`);
  await page.goto("/#/s/vozud:weekly");
  await expect(letter(page)).toHaveCount(2);
  // Both messages already contain the question word for word, so a heading on the card would say
  // it twice.
  await expect(letter(page).getByRole("heading"), "the message is the heading").toHaveCount(0);
  await letter(page).last().getByRole("button", { name: "改了再发" }).click();
  await expect(letter(page).last().getByLabel("改了再发")).toBeFocused();
  // The field was opened on the last card and is filled on the first. What is typed belongs to the
  // letter and not to one of its cards, so both show it.
  await letter(page).first().getByLabel("改了再发").fill("尾款，谢谢");
  await expect(letter(page).last().getByLabel("改了再发")).toHaveValue("尾款，谢谢");

  await daemon.play("matters.close", { id: "pay" });
  await pay("付 50,000 元给装修队？");
  await remind("这笔改过了。");
  // The two older messages still name 500, and the new one names no sum. None of the three says
  // what is asked by now, so all three cards carry the current wording as their heading.
  await expect(letter(page).getByRole("heading")).toHaveText(Array(3).fill("付 50,000 元给装修队？"));
});

test("what the Vozud has changed in a letter stands above what its owner has made of it", async ({
  page,
  daemon,
}) => {
  const write = (body: string) =>
    daemon.play("matters.ask", { ask: { id: "letter", matter_id: "m7", reply: "approve", body } });
  await write("付 500 元");
  await page.goto("/#/matters/m7");
  await detail(page).getByRole("button", { name: "改了再发" }).click();
  const own = detail(page).getByLabel("改了再发");
  await own.fill("付 500 元，谢谢");
  // While the owner's version begins with what the Vozud wrote, the original isn't shown beside
  // it. Once the Vozud has changed the letter, the original stands above the field, and the
  // owner's own text isn't touched.
  await expect(detail(page).locator("blockquote"), "it would stand there twice").toHaveCount(0);
  await daemon.play("matters.close", { id: "letter" });
  await write("付 50,000 元");
  await expect(detail(page).locator("blockquote")).toHaveText("付 50,000 元");
  await expect(own).toHaveValue("付 500 元，谢谢");
});

test.describe("on the phone", () => {
  test.use(phone);

  test("leave for good isn't given where a letter was just sent", async ({ page, daemon }) => {
    const about = { reply: "approve", to: "陈屿", body: "好", matter_id: "m7", cell: "给朋友发消息" };
    await page.goto("/#/wiki");
    // Two letters of one kind are approved from outside the page and the third stays open. So the
    // press below is the third approval in a row, which is when the offer of a rule appears.
    for (const id of ["a", "b", "c"]) {
      await daemon.play("matters.ask", { ask: { ...about, id, pending_id: id } });
      if (id !== "c") await page.request.post(`/api/asks/${id}/approve`, { data: {} });
    }
    await page.goto("/#/matters/m7");
    const send = detail(page).getByRole("button", { name: "发", exact: true });
    await expect(send).toHaveCount(1);
    // Measured before the press, because the button goes away with it.
    const sent = (await send.boundingBox())!;
    await send.click();
    const rule = detail(page).getByRole("button", { name: "直接办" });
    await expect(detail(page)).toContainText("这类已连批 3 次");
    // The button that gives leave for good begins to the right of where "send" ended. A second tap
    // on the same spot, made by mistake, therefore can't reach it.
    expect((await rule.boundingBox())!.x).toBeGreaterThan(sent.x + sent.width);
    // The rule is learned and the card says so. That message belongs to this visit: after another
    // matter was open, the card is no longer there.
    await rule.click();
    await expect(detail(page)).toContainText("已记成例外：");
    // Next time it is no news any more.
    await follow(page, "#/matters/m9");
    await expect(detail(page)).not.toContainText("已记成例外：");
    await follow(page, "#/matters/m7");
    await expect(detail(page).getByRole("heading").first()).toBeVisible();
    await expect(detail(page).locator(".question-card")).toHaveCount(0);
  });
});

test("a question that was answered on another device is over here as well", async ({
  page,
  daemon,
  errors,
}) => {
  await page.goto("/#/matters/m2");
  await expect(detail(page).locator(".question-card")).toContainText("选哪一家");
  await daemon.play("matters.close", { id: "q1" });
  // The page may still show the question as open, but the daemon refuses the answer with a 409.
  // The message names the matter and the reason, and the card goes.
  await detail(page).getByRole("button", { name: "四个人" }).click();
  await expect(page.locator(".toast-error")).toHaveText("给「选一家搬家公司」的答复没送到：这件事已经定过了");
  await expect(detail(page).locator(".question-card")).toHaveCount(0);
  // Takes the noted errors out of the list and checks that the refusal was the only one.
  expect(errors.splice(0)).toEqual([expect.stringContaining("409")]);
});

test("a matter is there before its files and questions, and what couldn't be read is asked for again", async ({
  page,
  daemon,
}) => {
  // Three parts of the page are disturbed in different ways: the questions are held, the files and
  // the list fail. The heading must come without waiting for any of them.
  await daemon.overrule({ path: "/api/asks", held: true });
  await daemon.overrule({ path: "/api/matters/m6/files", status: 500, body: { error: "盘没插" } });
  await daemon.overrule({ path: "/api/matters/list", status: 500, body: { error: "读不到" } });
  await page.goto("/#/matters/m6");
  await expect(detail(page).getByRole("heading", { name: "给妈妈换手机套餐" })).toBeVisible();
  await expect(detail(page)).toContainText("载入失败: 盘没插");
  await expect(list(page)).toContainText("读不到");
  // A list that couldn't be read must not look like one that is empty.
  await expect(list(page)).not.toContainText("还没有事项");
  await daemon.clear();
  // The questions were only late, so they arrive by themselves. The list and the files have
  // failed, and each has its own button to ask again.
  await expect(detail(page).getByPlaceholder("直接回一句")).toBeVisible();
  await list(page).getByRole("button", { name: "重试" }).click();
  await expect(row(page, "车险续保")).toBeVisible();
  await detail(page).getByRole("button", { name: "重试" }).click();
  await expect(detail(page)).not.toContainText("盘没插");
});

test("with a daemon that has no cards for questions, the question stands alone", async ({ page, daemon }) => {
  // A 404 here means that this daemon doesn't know such cards, which is no failure to be told. The
  // question is then read from the step that waits, and in the conversation the place for the card
  // stays empty.
  await daemon.overrule({ path: "/api/asks", status: 404, body: { error: "没有这个接口" } });
  await page.goto("/#/matters/m6");
  const question = detail(page).locator(".matter-step.waits");
  await expect(question).toContainText("套餐有两种合适");
  await expect(detail(page).locator("[data-failed]")).toHaveCount(0);
  await page.goto("/#/s/vozud:everything");
  await expect(page.locator(".matter-say", { has: page.locator("[data-ask-slot]") })).toContainText(
    "你点个头",
  );
  await expect(page.locator("[data-ask-slot]")).toHaveText("");
});

test("what is asked while a matter is open appears in it, and once answered it doesn't stand there again", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/matters/m6");
  const cards = detail(page).locator(".question-card");
  await expect(cards).toHaveCount(1);
  await daemon.play("matters.ask", { ask: { id: "new", matter_id: "m6", say: "要不要换号码？" } });
  await expect(cards).toHaveCount(2);
  await daemon.play("matters.close", { id: "new" });
  // Going from one card to two and back shows that the page follows by itself, in both directions,
  // without a reload.
  await expect(cards).toHaveCount(1);

  // The connection breaks when the answer has arrived, and the matter is read again only later.
  await daemon.overrule({ path: "/api/matters/m6", held: true });
  // The daemon takes the answer and the page doesn't hear of it. With the matter held as well, the
  // page has to find out from the questions that the answer has arrived.
  await daemon.overrule({ path: "/api/asks/q2/answer", cut: true, after: true });
  await detail(page).getByRole("button", { name: "38 元的" }).click();
  await expect(cards).toContainText("已答");
  // What was done stays under the hand until that goes on.
  await detail(page).locator("h1").click();
  await laterAnswer(page);
  await expect(page.locator(".toast")).toHaveCount(0);
  await expect(detail(page).locator(".matter-step.waits")).toHaveCount(0);
  await daemon.clear();
  // Once the matter can be read, its history has the answer as the newest step. The card would say
  // the same again, so it goes.
  await expect(detail(page).locator(".matter-step").first()).toContainText("38 元的");
  await expect(cards).toHaveCount(0);
});

test("a question that comes doesn't push away the one that is being answered", async ({ page, daemon }) => {
  await page.goto("/#/matters/m6");
  const answer = detail(page).getByRole("button", { name: "38 元的" });
  // Noted before the second question comes. The box is compared as a whole, place and size, so
  // even a shift of a pixel under the finger would fail.
  const before = await answer.boundingBox();
  const ask = { id: "new", matter_id: "m6", say: "妈妈的旧号码要不要注销？", quick: ["注销", "留着"] };
  await daemon.play("matters.ask", { ask });
  const cards = detail(page).locator(".question-card");
  await expect(cards).toHaveCount(2);
  expect(await answer.boundingBox()).toEqual(before);
  // What came of it stands there until the matter is read again.
  await daemon.overrule({ path: "/api/matters/m6", held: true });
  await answer.click();
  await expect(cards.first()).toContainText("已答");
  await detail(page).locator("h1").click();
  await laterAnswer(page);
  await daemon.clear();
  // A list with one pattern demands exactly one card: the answered question has gone and the newer
  // one has stayed.
  await expect(cards).toHaveText([/注销/]);
});

for (const [name, layout] of Object.entries({ desktop, phone }))
  test.describe(`a matter that is deleted elsewhere while its question is being answered, ${name}`, () => {
    test.use(layout);

    // Two orders of events. In the first half the question is closed before anything was sent, so
    // the text stays in its field. In the second the answer is sent after the matter was deleted
    // and still arrives, so the card says that it was answered, beside the notice that the matter
    // is gone.
    test("shows what wasn't sent, and what was", async ({ page, daemon }) => {
      await daemon.play("matters.ask", { ask: { id: "new", matter_id: "m7", say: "要不要换号码？" } });
      const view = page.locator("#view");
      const field = page.getByPlaceholder("直接回一句");
      daemon.troubled = true;
      await page.goto("/#/matters/m7");
      await field.fill("先问问她");
      await daemon.play("matters.close", { id: "new" });
      await page.request.post("/api/matters/m7/delete", { data: {} });
      await expect(view).toContainText("这一问已经在别处答了");
      await expect(view.getByRole("textbox")).toHaveValue("先问问她");

      await page.goto("/#/matters/m6");
      await field.fill("要 38 元的");
      await page.request.post("/api/matters/m6/delete", { data: {} });
      await page.getByRole("button", { name: "回复" }).click();
      await expect(view).toContainText("没有这件事");
      await expect(view.locator(".question-card")).toContainText("已答 要 38 元的");
    });
  });

test("an answer half written survives new questions and other matters", async ({ page, daemon }) => {
  await page.goto("/#/matters/m6");
  const field = detail(page).getByPlaceholder("直接回一句");
  await field.fill("先问问她");
  // Puts the caret in front of the text. That makes the place visible in the result: a field that
  // was drawn anew would have no focus, or would take the next letter at its end.
  await field.press("Home");
  await daemon.play("matters.ask", { ask: { matter_id: "m6", say: "要不要换号码？", reply: "say" } });
  // Asks the page to read the matter now instead of waiting for its next look.
  await page.evaluate(() => (globalThis as unknown as { matterReload(): Promise<void> }).matterReload());
  await expect(detail(page).locator(".question-card")).toHaveCount(2);
  // Typed on the keyboard without naming a field, so it goes wherever the focus is.
  await page.keyboard.type("我");
  // While it is being written on, the older question keeps its place as the first. After a visit
  // to another matter the newer one stands on top, which is why the same text is looked for in the
  // last field below.
  await expect(field.first()).toHaveValue("我先问问她");
  await row(page, "车险续保").click();
  await expect(detail(page).getByRole("heading", { name: "车险续保" })).toBeVisible();
  await row(page, "给妈妈换手机套餐").click();
  await expect(field.last()).toHaveValue("我先问问她");
});

test("an answer half written stays in sight when the question is answered elsewhere", async ({
  page,
  daemon,
  errors,
}) => {
  await daemon.play("matters.ask", { ask: { id: "new", matter_id: "m7", say: "要不要换号码？" } });
  await page.goto("/#/matters/m7");
  const card = detail(page).locator(".question-card", { hasText: "要不要换号码？" });
  // Typed key by key and broken off in the middle. The rest follows after the question has been
  // closed, again without choosing the field, so the card has to change around the field without
  // replacing it.
  await card.getByRole("textbox").pressSequentially("先问");
  await daemon.play("matters.close", { id: "new" });
  await expect(card).toContainText("这一问已经在别处答了");
  await page.keyboard.type("问她");
  await expect(card.getByRole("textbox")).toHaveValue("先问问她");
  await card.getByRole("button", { name: "知道了" }).click();
  await expect(card).toHaveCount(0);

  // This time the owner is quicker than the next look at what is open.
  await page.goto("/#/s/vozud:everything");
  await letter(page).getByRole("button", { name: "改了再发" }).click();
  await letter(page).getByLabel("改了再发").fill("水表读数是 1186。");
  // The page hasn't learned of this when the button is pressed. The refusal must lead to the same
  // card as the news would, with the text still in it.
  await daemon.play("matters.close", { id: "q4" });
  await letter(page).getByRole("button", { name: "发", exact: true }).click();
  await expect(letter(page)).toContainText("这一问已经在别处答了");
  await expect(letter(page).getByRole("textbox")).toHaveValue("水表读数是 1186。");
  expect(errors.splice(0)).toEqual([expect.stringContaining("409")]);
});

/** Where something can be written beside an answer that a tap gives. */
const BESIDE_ANSWERS = [
  { id: "m6", placeholder: "直接回一句", answer: "38 元的" },
  { id: "m2", opens: "其他（自己说）", placeholder: "写下你自己的意思", answer: /四个人/ },
  { id: "m2", opens: "否决", placeholder: "说一句为什么（可空）", answer: /四个人/ },
];
for (const [name, layout] of Object.entries({ desktop, phone }))
  test.describe(`what stands beside an answer, ${name}`, () => {
    test.use(layout);

    for (const { id, opens, placeholder, answer } of BESIDE_ANSWERS)
      test(`a tap on an answer doesn't throw away what stands under ${placeholder}`, async ({
        page,
        daemon,
      }) => {
        await page.goto(`/#/matters/${id}`);
        const card = detail(page).locator(".question-card");
        // The plain reply field is there from the start and needs no press. The other two appear
        // only when their own choice has been opened.
        if (opens) await card.getByRole("button", { name: opens }).click();
        const field = card.getByPlaceholder(placeholder);
        await field.fill("给爸爸留一张副卡");
        const tap = () => card.getByRole("button", { name: answer }).click();
        // The tap would answer the question and leave the written text behind, so a dialog shows
        // that text first. Cancelling must send nothing and keep the field; only the confirmed
        // answer makes the single request counted at the end.
        await tap();
        const dialog = page.getByRole("dialog");
        await expect(dialog).toContainText("给爸爸留一张副卡");
        await dialog.getByRole("button", { name: "取消" }).click();
        await expect(field).toHaveValue("给爸爸留一张副卡");
        expect(await daemon.requests("/api/asks/*")).toEqual([]);
        await tap();
        await dialog.getByRole("button", { name: "就这样答" }).click();
        await expect.poll(() => daemon.requests("/api/asks/*")).toHaveLength(1);
        await expect(dialog).toHaveCount(0);
      });
  });

for (const [name, layout] of Object.entries({ desktop, phone }))
  test.describe(`what happens elsewhere, ${name}`, () => {
    test.use(layout);

    // Goes to the daemon directly, as another device would, so the page learns nothing of it from
    // its own requests. A deletion has an address of its own, and the other changes share one and
    // name their intent.
    const elsewhere = (page: Page, id: string, intent: string, more = {}) =>
      intent === "delete"
        ? page.request.post(`/api/matters/${id}/delete`, { data: {} })
        : page.request.post(`/api/matters/${id}/change`, { data: { intent, ...more } });
    // Moves the page's clock by two seconds before each look, so the page gets to its regular
    // reads without real waiting. It needs a clock that the test has installed. It compares texts,
    // which is why counts and conditions are turned into strings where it is used.
    const soon = (page: Page, text: () => Promise<string | null>) =>
      expect.poll(async () => {
        await page.clock.runFor(2000);
        return text();
      });

    test("shows in the open matter, and what is written there stays", async ({ page, daemon }) => {
      await page.clock.install();
      await page.goto("/#/matters/m7");
      await expect(detail(page).getByRole("heading", { name: "周六徒步的车票" })).toBeVisible();
      await elsewhere(page, "m7", "update", { note: "改坐下午的车" });
      await soon(page, () => detail(page).textContent()).toContain("改要求：改坐下午的车");
      await page.getByTitle("更多").last().click();
      await page.getByRole("menuitem", { name: "改要求" }).click();
      const note = page.locator("#mtp-note");
      await note.fill("要靠窗的");
      daemon.troubled = true;
      await elsewhere(page, "m7", "delete");
      const reads = async () => (await daemon.requests("/api/matters/m7")).length;
      const before = await reads();
      // Waits for three more reads: with 4 before, the seventh ends it. By then the page has had
      // time to learn that the matter is gone and still has to leave the note alone.
      await soon(page, async () => String((await reads()) > before + 2)).toBe("true");
      await expect(note).toHaveValue("要靠窗的");
      // Giving up the note removes the reason to keep the old picture, and the page says that the
      // matter is gone.
      await page.getByRole("button", { name: "取消" }).click();
      await soon(page, () => page.locator("#view").textContent()).toContain("没有这件事");
    });

    test("shows in the list", async ({ page }) => {
      await page.clock.install();
      await page.goto("/#/matters");
      const gone = page.locator(".matter-row", { hasText: "车险续保" });
      await expect(gone).toBeVisible();
      await elsewhere(page, "m8", "delete");
      await soon(page, async () => String(await gone.count())).toBe("0");
    });

    test("isn't done a second time by a late press", async ({ page, daemon }) => {
      await page.goto("/#/matters/m5");
      const confirm = detail(page).getByRole("button", { name: "确认" });
      await expect(confirm).toBeVisible();
      // A page that nobody sees doesn't look again.
      await page.evaluate(() => Object.defineProperty(document, "hidden", { value: true }));
      // The confirmation is made elsewhere, and the page still shows its button because it doesn't
      // look again while hidden.
      await elsewhere(page, "m5", "confirm");
      await confirm.click();
      await expect(confirm).toHaveCount(0);
      // This one request is the one from elsewhere. The press has looked at the matter first and
      // found nothing left to confirm.
      expect(await daemon.requests("/api/matters/m5/change")).toHaveLength(1);
    });

    test("leaves nothing to accept or to change, and keeps what was written", async ({ page, daemon }) => {
      daemon.troubled = true;
      await page.clock.install();
      await page.goto("/#/matters/m10");
      const promote = detail(page).getByRole("button", { name: "转正" });
      await expect(promote).toBeVisible();
      // A page that nobody sees doesn't look again.
      const see = (isSeen: boolean) =>
        page.evaluate(
          (hidden) => Object.defineProperty(document, "hidden", { value: hidden, configurable: true }),
          !isSeen,
        );
      // The property is defined as configurable, because it has to be set a second time. A fixed
      // one would throw on the change back.
      await see(false);
      await elsewhere(page, "m10", "drop");
      await promote.click();
      // The suggestion was dropped, so there is nothing left to accept. The message names the
      // action that failed and stands in the matter itself.
      await expect(detail(page).getByRole("alert")).toContainText("「转正」没办成：没有这件事");
      await see(true);

      const note = page.locator("#mtp-note");
      await page.goto("/#/matters/m7");
      await expect(detail(page).getByRole("heading", { name: "周六徒步的车票" })).toBeVisible();
      await page.getByTitle("更多").last().click();
      await page.getByRole("menuitem", { name: "改要求" }).click();
      await note.fill("要靠窗的");
      // The connection breaks, too, so that nothing but the matter itself can tell.
      await daemon.overrule({ path: "/api/matters/m7/change", cut: true });
      await elsewhere(page, "m7", "delete");
      // The request breaks off before the daemon has handled it. Whether the matter still exists
      // can then be learned only by reading it, and the note has to outlast that.
      await detail(page).getByRole("button", { name: "发送" }).click();
      await soon(page, () => detail(page).textContent()).toContain("「改要求」没办成：没有这件事");
      await expect(note).toHaveValue("要靠窗的");

      await page.goto("/#/matters");
      // The same from the list, where the action belongs to a row instead of the open matter.
      await page.locator(".matter-row.parent").first().getByRole("button", { name: "更多" }).click();
      await page.getByRole("menuitem", { name: "改要求" }).click();
      await note.fill("先搬书架");
      await elsewhere(page, "m1", "delete");
      const reads = async () => (await daemon.requests("/api/matters/list")).length;
      const before = await reads();
      // Two further reads of a list that no longer has this matter. The row with the open note
      // must stay until the owner cancels, and only then may it go.
      await soon(page, async () => String((await reads()) > before + 1)).toBe("true");
      await expect(note).toHaveValue("先搬书架");
      await page.getByRole("button", { name: "取消" }).click();
      await soon(page, async () => String(await note.count())).toBe("0");
      await soon(page, () => page.locator("#view").textContent()).not.toContain("搬家到临江路");

      await page.locator(".matter-row", { hasText: "周六徒步的车票" }).click();
      await expect(page.locator("#view")).toContainText("没有这件事");
      // Notes are kept for each matter: this one was written before the other and comes back with
      // the matter it belongs to, even though that has been deleted.
      await expect(note, "what was written before is still there, too").toHaveValue("要靠窗的");
    });

    test("has given a part its place, and decided on a suggestion", async ({ page, daemon }) => {
      await page.goto("/#/changelog");
      const all = await (await page.request.get("/api/matters/list")).json();
      // The daemon's real list, changed so that it lags behind: a part that has its place is
      // marked as having none, and a finished matter as a suggestion. The page believes the list
      // until it looks at the part itself.
      const { kids } = all.you.find(({ id }: { id: string }) => id === "m1");
      Object.assign(kids[1], { unplaced: true });
      Object.assign(all.done[0], { candidate: true });
      await daemon.overrule({ path: "/api/matters/list", body: all });
      await page.goto("/#/matters");
      await page.getByRole("button", { name: "移到…" }).click();
      await page.getByRole("menuitem", { name: "车险续保" }).click();
      // The press has found out that the part already has a place. The page names that place and
      // sends no change.
      await expect(page.locator(".toast")).toContainText("已经在别处归到「搬家到临江路」了");
      expect(await daemon.requests(`/api/matters/${kids[1].id}/change`)).toEqual([]);
      await expect(page.locator(".matter-group.done").getByRole("button", { name: "转正" })).toHaveCount(0);
    });
  });

test("a decision says that it is under way", async ({ page, daemon }) => {
  await page.goto("/#/matters/m5");
  // The pattern takes in matters and groups alike, so that all three decisions below stay under
  // way together.
  await daemon.overrule({ method: "POST", path: "/api/matter*", held: true });
  const buttons = [
    detail(page).getByRole("button", { name: "确认" }),
    list(page).getByRole("button", { name: "转正" }),
    list(page).getByRole("button", { name: "归组" }),
  ];
  for (const button of buttons) {
    // Each button is marked as busy while the ones before it are still waiting. One decision on
    // its way neither blocks the next nor loses its mark to it.
    await button.click();
    await expect(button).toHaveAttribute("aria-busy", "true");
  }
  await daemon.clear();
  for (const button of buttons) await expect(button).toHaveCount(0);
});

test("the steps of a run go on over the whole screen as well", async ({ page, daemon }) => {
  await daemon.play("matters.run", { id: "m7", steps: 6, ms: 60_000 });
  await page.goto("/#/matters/m7");
  // The large view is opened before the step arrives. The text is absent first and present later,
  // so the view goes on with the run and isn't a copy from the moment it was opened.
  await detail(page).getByRole("button", { name: "放大" }).click();
  const steps = page.locator("#pp-max");
  await expect(steps).not.toContainText("报价单.pdf");
  await daemon.wait(30_000);
  await expect(steps).toContainText("报价单.pdf");
});

test("of what was said about a criterion the latest that counts can be seen", async ({ page, daemon }) => {
  await page.goto("/#/matters/m2");
  const matter = await (await page.request.get("/api/matters/m2")).json();
  // The day is put behind a zero, so it has to be a single digit.
  const said = (kind: string, text: string, day: number) => ({
    kind,
    source: "",
    text,
    at: `2022-12-0${day}T09:00:00Z`,
  });
  // Laid down out of order on purpose. First come the two that count, the newer before the older:
  // day 2, then day 1. Then come the hearsay, marked as not counting, and the old entry, although
  // both are later in date. The fifth has a kind that the page doesn't know and is left out.
  const notes = [
    said("migration", "旧的", 9),
    said("owner", "先来", 1),
    said("relay", "听说", 8),
    said("program", "后来", 2),
    said("rumour", "谁知道", 9),
  ];
  Object.assign(matter.acceptance_proof[0], { notes });
  await daemon.overrule({ path: "/api/matters/m2", body: matter });
  await page.reload();
  const lines = detail(page).locator(".matter-note:visible");
  // One of the four is in sight at first, which leaves the three that the button announces.
  await expect(lines).toHaveText([/后来/]);
  await detail(page).getByText("还有 3 条").click();
  await expect(lines).toHaveText([/后来/, /先来/, /听说 · 不算数/, /旧的/]);
});

test("criteria that were added elsewhere stay when the owner saves theirs", async ({ page, daemon }) => {
  await page.goto("/#/matters/m2");
  const [quotes, insurance] = ["至少比过三家，有书面报价", "贵重物品有保险"];
  // Sends the whole list of criteria and not a single addition. That is why saving an old copy of
  // it could take away what was added in between.
  const add = (...acceptance: string[]) =>
    page.request.post("/api/matters/m2/change", { data: { intent: "acceptance", acceptance } });
  await expect(detail(page)).toContainText(insurance);
  // Added after the page has shown the matter. It must nevertheless be in the field below, so the
  // criteria are fetched when the owner starts to change them.
  await add(quotes, insurance, "钢琴单独报价");
  await detail(page).locator("section", { hasText: "目标" }).getByRole("button", { name: "改" }).click();
  const field = detail(page).getByRole("textbox", { name: "改验收条件" });
  await expect(field, "they are read when the owner begins").toHaveValue(/钢琴单独报价$/);
  await expect(field).toBeFocused();
  // The owner takes out the insurance and puts in a new line. In the meantime a fourth criterion
  // is added elsewhere, to the list that still has the insurance.
  await field.fill(`${quotes}\n有人在场\n钢琴单独报价`);
  await add(quotes, insurance, "钢琴单独报价", "周六上午");
  await detail(page).getByRole("button", { name: "保存" }).click();
  await expect(field).toHaveCount(0);
  const { body } = (await daemon.requests("/api/matters/m2/change")).at(-1)!;
  // What the owner did is applied to the newest list: the insurance is gone, their own line is in,
  // and the criterion from elsewhere stands at the end although the field never showed it.
  expect(body).toEqual({
    intent: "acceptance",
    acceptance: [quotes, "有人在场", "钢琴单独报价", "周六上午"],
  });
});

test("a matter that waits because of one of its parts leads to that part", async ({ page }) => {
  await page.goto("/#/matters/m1");
  // The question isn't put in the matter above but in its part, so the waiting step offers a link
  // there.
  await detail(page).locator(".matter-step.waits").getByRole("link").click();
  await expect(detail(page).locator(".question-card")).toContainText("选哪一家");
});

test("the last of several quick choices is shown, and back leaves the page", async ({ page, daemon }) => {
  await page.goto("/#/chat");
  await page.locator("#vozud-input").waitFor();
  await page.getByRole("link", { name: "事项" }).click();
  await expect(detail(page)).toBeVisible();
  // The first choice gets its answer last. The next one is made meanwhile, and the late answer
  // must change neither the heading nor the address.
  await daemon.overrule({ path: "/api/matters/m8", held: true, times: 1 });
  await row(page, "车险续保").click();
  await row(page, "周六徒步的车票").click();
  await expect(detail(page).getByRole("heading", { name: "周六徒步的车票" })).toBeVisible();
  // Set up before the answer is released, since it could otherwise be over before anyone listens
  // for it.
  const late = page.waitForResponse("**/api/matters/m8");
  await daemon.release();
  await late;
  await laterAnswer(page);
  await expect(detail(page).getByRole("heading", { name: "周六徒步的车票" })).toBeVisible();
  await expect(page).toHaveURL(/#\/matters\/m7$/);
  await page.keyboard.press("ArrowDown");
  await expect(detail(page).getByRole("heading", { name: "车险续保" })).toBeVisible();
  // Three matters were chosen since the chat, yet one step back leads there. Going from one matter
  // to another may therefore not add an entry to the browser's history.
  await page.goBack();
  await expect(page.locator("#vozud-input")).toBeVisible();
});

test("what is on screen belongs to the matter that is chosen, however slow or broken its answer", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/matters/m3");
  await expect(detail(page).locator(".matter-live")).toContainText("正在做");
  await row(page, "车险续保").click();
  await expect(detail(page).getByRole("heading", { name: "车险续保" })).toBeVisible();
  // The live part belongs to the run of the matter before and has to go with it, even where the
  // new matter has no run to put in its place.
  await expect(detail(page).locator(".matter-live"), "the run of the one before").toHaveCount(0);

  const reading = page.getByLabel("事项详情");
  await row(page, "给妈妈约体检").click();
  await expect(reading.getByRole("button", { name: "确认" })).toBeVisible();
  // This time no answer comes. The former matter was on the screen with a button to confirm, and
  // leaving it there would let the owner confirm under the wrong name.
  await daemon.overrule({ path: "/api/matters/m8", hang: true, times: 1 });
  await row(page, "车险续保").click();
  await expect(reading).toHaveText("载入中…");

  await daemon.overrule({ path: "/api/matters/m9", status: 500, body: { error: "读不到" }, times: 1 });
  await row(page, "补上方案").click();
  await expect(reading).toContainText("读不到");
  // Folding draws the list anew without choosing anything. The reason for the failure on the other
  // side must not be lost by that.
  await page.getByRole("button", { name: "展开", exact: true }).first().click();
  await expect(page.locator(".matter-row.kid")).toHaveCount(0);
  await expect(reading, "folding a row keeps the reason").toContainText("读不到");
});

test("a card that changes, or can't be read again, keeps the caret of whoever writes on it", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/matters/m6");
  const field = detail(page).getByPlaceholder("直接回一句");
  await field.fill("先问问她");
  await field.press("Home");
  const reload = () =>
    page.evaluate(() => (globalThis as unknown as { matterReload(): Promise<void> }).matterReload());
  // The first reload fails and the second brings a changed card. Each is followed by one letter on
  // the keyboard: the first gives 我 in front of the text, the second 得 right behind it. The result
  // holds only if the caret stood still both times.
  await daemon.overrule({ path: "/api/matters/m6", status: 500, times: 1 });
  await reload();
  await page.keyboard.type("我");
  // The id stays q2 while the content changes, so it is the same card with more on it.
  const changed = { id: "q2", reply: "say", say: "哪个套餐？", detail: "又多了一种", matter_id: "m6" };
  await daemon.overrule({ path: "/api/asks", body: { items: [changed] } });
  await reload();
  await expect(detail(page)).toContainText("又多了一种");
  await page.keyboard.type("得");
  await expect(field).toHaveValue("我得先问问她");
});

test("after a deletion the address names what is shown", async ({ page }) => {
  await page.goto("/#/matters/m11");
  await detail(page).getByRole("button", { name: "更多", exact: true }).first().click();
  await page.locator("#mtp-menu").getByText("删除").click();
  await detail(page).getByRole("button", { name: "确定" }).click();
  // The deleted matter is replaced by another one on the screen. The address has to follow, or a
  // reload would look for the deleted one.
  await expect(detail(page).getByRole("heading", { name: "搬家到临江路" })).toBeVisible();
  await expect(page).toHaveURL(/#\/matters\/m1$/);
});

test("the list can be used by keyboard alone", async ({ page }) => {
  await page.goto("/#/matters/m8");
  await expect(detail(page).getByRole("heading", { name: "车险续保" })).toBeVisible();
  const fold = page.getByRole("button", { name: "展开", exact: true }).first();
  await fold.press("Enter");
  await expect(page.locator(".matter-row.kid")).toHaveCount(0);
  // The list has been drawn anew by the fold. The focus has to be on the same button again,
  // otherwise the keyboard would start from the top of the page.
  await expect(fold).toBeFocused();
  await list(page).getByRole("button", { name: "更多" }).first().press("Enter");
  await expect(page.locator("#mtp-menu")).toBeVisible();
  // Outside a menu this key goes to the next matter, as the test of quick choices shows. While the
  // menu is open it belongs to the menu.
  await page.keyboard.press("ArrowDown");
  await expect(page, "an arrow in a menu chooses no other matter").toHaveURL(/m8$/);
});

test("by keyboard, one goes on from where one was", async ({ page }) => {
  await page.goto("/#/matters/m6");
  const source = page.getByLabel("按来源筛");
  await source.focus();
  // The filter changes the list at each step, and the focus stays in the filter all the same. The
  // address at the end shows that the arrows haven't chosen a matter on the way.
  for (const origin of ["chat", "mail"]) {
    await page.keyboard.press("ArrowDown");
    await expect(source).toHaveValue(origin);
    await expect(source).toBeFocused();
  }
  await expect(page).toHaveURL(/m6$/);

  const more = detail(page).getByRole("button", { name: "更多", exact: true }).first();
  await more.press("Enter");
  await page.getByRole("menuitem", { name: "暂停" }).press("Enter");
  // Cancelling takes away the element that had the focus, so it goes back to the button from which
  // the menu was opened.
  await detail(page).getByRole("button", { name: "取消" }).press("Enter");
  await expect(more).toBeFocused();

  const answer = detail(page).getByRole("button", { name: "38 元的" });
  // It has just moved up.
  await expect(answer).toBeEnabled();
  await answer.press("Enter");
  await expect(detail(page).locator(".matter-step").first()).toContainText("38 元的");
  // The answered card is gone together with its button. The heading of the history takes the
  // focus, right above the new step.
  await expect(detail(page).getByRole("heading", { name: "经过" })).toBeFocused();
});

test("an action that fails says why and keeps its note, also when a run ends meanwhile", async ({
  page,
  daemon,
}) => {
  await daemon.play("matters.run", { id: "m7", steps: 4, ms: 20_000 });
  await page.goto("/#/matters/m7");
  await expect(detail(page).locator(".matter-live")).toContainText("正在做");
  await detail(page).getByRole("button", { name: "更多", exact: true }).first().click();
  await page.getByRole("menuitem", { name: "暂停" }).click();
  const note = page.locator("#mtp-note");
  await note.fill("等陈屿回来");
  // The run comes to its end while the note stands open. The matter is drawn anew with a new step
  // and without its live part, and the note has to come through that unchanged.
  await daemon.wait(80_000);
  await expect(detail(page).locator(".matter-step").first()).toContainText("这一轮办完了");
  await expect(detail(page).locator(".matter-live")).toHaveCount(0);
  await expect(note).toHaveValue("等陈屿回来");
  await daemon.overrule({
    path: "/api/matters/m7/change",
    status: 500,
    body: { error: "停不下来" },
    times: 1,
  });
  const go = detail(page).getByRole("button", { name: "确定" });
  await go.click();
  await expect(detail(page).getByRole("alert")).toHaveText("「周六徒步的车票」的「暂停」没办成：停不下来");
  // The same button works again without writing the note anew. The failure was laid down for one
  // request, so this time the pause is carried out, with the words from before.
  await go.click();
  await expect(detail(page)).toContainText("已暂停：等陈屿回来");
  await expect(row(page, "周六徒步的车票")).toContainText("已暂停");
});

test("a long wish that was refused is still where its last words are", async ({ page, daemon }) => {
  const note = page.locator("#mtp-note");
  await page.goto("/#/matters/m7");
  await detail(page).getByRole("button", { name: "更多", exact: true }).first().click();
  await page.getByRole("menuitem", { name: "改要求" }).click();
  // Forty lines, more than the field shows at once, so that it has to scroll.
  await note.fill("下午的车也行\n".repeat(40));
  await note.press("End");
  await daemon.overrule({ path: "/api/matters/m7/change", status: 409, body: { error: "正忙" } });
  await detail(page).getByRole("button", { name: "发送" }).click();
  await expect(detail(page)).toContainText("正忙");
  // The part of the text that lies below the visible one. With a text of 900 pixels, a field of
  // 200 and 700 scrolled away, it is 0 and the end is in sight. A field drawn anew would start at
  // the top and give 700.
  const below = () => note.evaluate((area) => area.scrollHeight - area.scrollTop - area.clientHeight);
  await expect.poll(below).toBeLessThan(10);
});

test("a note outlives another action, and whoever has left learns that it wasn't taken", async ({
  page,
  daemon,
}) => {
  const note = page.locator("#mtp-note");
  const open = async (action: string) => {
    await detail(page).getByRole("button", { name: "更多", exact: true }).first().click();
    await page.getByRole("menuitem", { name: action }).click();
  };
  await page.goto("/#/matters/m7");
  await open("改要求");
  await note.fill("改坐下午的车");
  // Each action has a note of its own: the pause begins empty, and the words for the changed
  // requirement come back when that action is opened again.
  await open("暂停");
  await expect(note).toHaveValue("");
  await open("改要求");
  await expect(note).toHaveValue("改坐下午的车");

  // The answer is both held and a failure. It arrives after the owner has gone to another page, so
  // no line is there to show it, and a message has to name the matter and the action.
  await daemon.overrule({ path: "/api/matters/m7/change", status: 500, body: { error: "正忙" }, held: true });
  await detail(page).getByRole("button", { name: "发送" }).click();
  await expect.poll(() => daemon.requests("/api/matters/m7/change")).toHaveLength(1);
  await page.getByRole("link", { name: "应用", exact: true }).click();
  await daemon.clear();
  await expect(page.locator(".toast-error")).toHaveText("事项 · 「周六徒步的车票」的「改要求」没办成：正忙");
  await page.goBack();
  // The words weren't taken, so they are still there on return.
  await expect(note).toHaveValue("改坐下午的车");

  // An answer that got lost on its way back is no failure.
  await daemon.overrule({ path: "/api/matters/m7/change", cut: true, after: true, times: 1 });
  await detail(page).getByRole("button", { name: "发送" }).click();
  // Here the change was made and only its answer broke off. The note closes as after a success,
  // since sending it again would do the thing twice.
  await expect(note).toHaveCount(0);
  await expect(detail(page)).toContainText("改要求：改坐下午的车");
});

test("a late answer leaves the question open that was asked since", async ({ page, daemon }) => {
  await page.goto("/#/matters/m5");
  await detail(page).getByRole("button", { name: "不对" }).click();
  // Keeps the confirmation under way while the owner opens another action.
  await daemon.overrule({ path: "/api/matters/m5/change", held: true, times: 1 });
  await detail(page).getByRole("button", { name: "确认" }).click();
  await detail(page).getByRole("button", { name: "更多", exact: true }).first().click();
  await page.getByRole("menuitem", { name: "删除" }).click();
  await daemon.release();
  await expect(detail(page).locator(".matter-top")).toContainText("办完");
  // The confirmed matter is drawn anew, and the question about deleting stands on it still. An
  // answer may close only the action that it belongs to.
  await expect(detail(page)).toContainText("删除这件事？");
});

test("the open part of a matter stays in the list once it no longer waits", async ({ page }) => {
  await page.goto("/#/matters/m2");
  await detail(page).getByRole("button", { name: "¥1,280" }).click();
  // The answer has moved the matter above it to another group. The open part stays visible there,
  // so the owner doesn't lose sight of what they have just decided.
  await expect(list(page).locator(".doing")).toContainText("搬家到临江路");
  await expect(list(page).locator(".kid", { hasText: "选一家搬家公司" })).toBeVisible();
});

test("words that wait behind another action can be seen again after it", async ({ page }) => {
  const note = page.locator("#mtp-note");
  const open = async (action: string) => {
    await detail(page).getByRole("button", { name: "更多", exact: true }).first().click();
    await page.getByRole("menuitem", { name: action }).click();
  };
  await page.goto("/#/matters/m7");
  await open("改要求");
  await note.fill("改坐下午的车");
  await open("暂停");
  await detail(page).getByRole("button", { name: "确定" }).click();
  await expect(detail(page).locator(".matter-top")).toContainText("已暂停");
  // The pause was opened over words that hadn't been sent. When it is done, they come back by
  // themselves.
  await expect(note).toHaveValue("改坐下午的车");
});

test("what fails after the owner has chosen another matter is told by its name", async ({ page, daemon }) => {
  // The failure is held until another matter is open, so that it arrives where the screen no
  // longer shows what it is about. The message has to give the title itself.
  const post = (path: string) =>
    daemon.overrule({ method: "POST", path, status: 500, body: { error: "磁盘满了" }, held: true });
  const begun = [
    {
      id: "m6",
      path: "/api/asks/q2/answer",
      button: "38 元的",
      told: "给「给妈妈换手机套餐」的答复没送到：磁盘满了",
    },
    {
      id: "m5",
      path: "/api/matters/m5/change",
      button: "确认",
      told: "「给妈妈约体检」的「确认」没办成：磁盘满了",
    },
  ];
  for (const { id, path, button, told } of begun) {
    await page.goto(`/#/matters/${id}`);
    await post(path);
    await detail(page).getByRole("button", { name: button }).click();
    await expect.poll(() => daemon.requests(path)).toHaveLength(1);
    await row(page, "车险续保").click();
    await expect(detail(page).getByRole("heading", { name: "车险续保" })).toBeVisible();
    await daemon.release();
    // A message from the round before may still stand, so the newest is taken.
    await expect(page.locator(".toast-error").last()).toHaveText(told);
  }
});

test("what fails further down in the list is told where its owner looks", async ({ page, daemon }) => {
  const path = "/api/matters/m10/change";
  await page.goto("/#/matters/m10");
  await daemon.overrule({ path, status: 409, body: { error: "排满了" }, held: true, times: 1 });
  await detail(page).getByRole("button", { name: "转正" }).click();
  await expect.poll(() => daemon.requests(path)).toHaveLength(1);
  // Another matter is chosen in the list before the failure comes. The row of the suggestion may
  // be out of sight by then, so a message tells of it by name.
  await row(page, "搬家到临江路").getByRole("button", { name: "搬家到临江路" }).click();
  await daemon.release();
  await expect(page.locator(".toast-error")).toHaveText(/「给读书会排一月的书单」的「转正」没办成：排满了/);
});

test("the next word goes behind what was written, also when it wasn't taken", async ({ page, daemon }) => {
  await page.goto("/#/matters/m7");
  const note = page.locator("#mtp-note");
  for (const [action, go] of [
    ["暂停", "确定"],
    ["改要求", "发送"],
  ]) {
    await detail(page).getByRole("button", { name: "更多", exact: true }).first().click();
    await page.getByRole("menuitem", { name: action }).click();
    // Typed straight after the choice, without a press on the field, so the note has to take the
    // focus when it opens.
    await page.keyboard.type("等陈屿");
    await daemon.overrule({ path: "/api/matters/m7/change", status: 409, body: { error: "正忙" }, times: 1 });
    await detail(page).getByRole("button", { name: go }).click();
    await expect(detail(page).getByRole("alert")).toContainText("正忙");
    await expect(note).toBeFocused();
    // After the refusal the caret must stand behind the last word. At the start of the field the
    // result would read the wrong way round.
    await page.keyboard.type("回来");
    await expect(note).toHaveValue("等陈屿回来");
    await detail(page).getByRole("button", { name: "取消" }).click();
  }
  // The failure is told beside the action, and a second message elsewhere would only repeat it.
  await expect(page.locator(".toast"), "it stands where one looks").toHaveCount(0);

  // The same for an answer to a question. Here the failure comes as a message of the page, and the
  // caret returns to the field just the same.
  await page.goto("/#/matters/m6");
  const answer = detail(page).getByLabel("直接回一句");
  await answer.fill("59 元的");
  await daemon.overrule({ path: "/api/asks/q2/answer", status: 409, body: { error: "正忙" }, times: 1 });
  await detail(page).getByRole("button", { name: "回复" }).click();
  await expect(page.locator(".toast-error")).toContainText("正忙");
  await expect(answer).toBeFocused();
  await page.keyboard.type("吧");
  await expect(answer).toHaveValue("59 元的吧");
});

test("a part can be moved to any of thirty matters", async ({ page, daemon }) => {
  const matter = (i: number, more = {}) => ({
    ...{ id: `x${i}`, title: `第 ${i} 件`, status: "queued", group: "doing", line: "", updated_at: "" },
    ...more,
  });
  const kids = [matter(100, { unplaced: true })];
  // The first of the 31 is the parent of the part that has no place, which leaves thirty others
  // where it could go.
  const doing = Array.from({ length: 31 }, (_, i) => matter(i, i === 0 ? { status: "parent", kids } : {}));
  await daemon.overrule({ path: "/api/matters/list", body: { you: [], doing, done: [], groups: [] } });
  await page.goto("/#/matters/m7");
  await page.getByRole("button", { name: "展开", exact: true }).click();
  await page.getByRole("button", { name: "移到…" }).click();
  const menu = page.locator("#mtp-menu");
  // The menu must begin and end within 800 pixels, however many entries it has. The rest has to be
  // reached by scrolling inside it, and the last entry is brought into view that way.
  const { y, height } = (await menu.boundingBox())!;
  expect(y).toBeGreaterThanOrEqual(0);
  expect(y + height).toBeLessThanOrEqual(800);
  await menu.hover();
  await page.mouse.wheel(0, 3000);
  await expect(menu.getByText("就放在")).toBeInViewport();
});

test("the address of a script is copied over plain http, too", async ({ page, context }) => {
  // Browsers keep it for secure connections.
  await page.addInitScript(() => Object.defineProperty(navigator, "clipboard", { value: undefined }));
  await page.goto("/#/matters/m2");
  await page.getByRole("button", { name: "每小时看一次报价邮件" }).click();
  await page.getByRole("button", { name: "看脚本" }).click();
  await page.getByRole("button", { name: "复制地址" }).click();
  // A second page of the same browser pastes what was copied. This checks the clipboard itself and
  // not what the first page says about it.
  const elsewhere = await context.newPage();
  await elsewhere.setContent("<textarea></textarea>");
  await elsewhere.locator("textarea").press("ControlOrMeta+V");
  await expect(elsewhere.locator("textarea")).toHaveValue("~/.quazel/scripts/quotes.mjs");
});

test("a page that nothing happens on writes nothing", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/matters/m8");
  await expect(detail(page).locator(".matter-files")).toContainText("无");
  await laterAnswer(page);
  // By then every button takes a press.
  await page.clock.runFor(1000);
  // The observer is set up once the page has come to rest, so that loading isn't counted. Its list
  // hangs on window because each evaluate is a call of its own and the last one has to find it
  // again.
  await page.evaluate(() => {
    const writes: string[] = [];
    Object.assign(window, { writes });
    new MutationObserver((all) => writes.push(...all.map(({ type }) => type))).observe(
      document.querySelector("#view")!,
      { subtree: true, childList: true, characterData: true, attributes: true },
    );
  });
  // Two more reads have to take place while the observer runs. Without them the test would pass on
  // a page that does nothing at all.
  const reads = async () => (await daemon.requests("/api/matters/list")).length;
  const before = await reads();
  await expect
    .poll(async () => {
      await page.clock.runFor(2000);
      return reads();
    })
    .toBeGreaterThan(before + 1);
  await laterAnswer(page);
  // Even writing the same text again would be noted here. Such writes would disturb a selection or
  // the focus, so a read that brings nothing new may not touch the view.
  expect(await page.evaluate(() => (window as unknown as { writes: string[] }).writes)).toEqual([]);
});

test.describe("on the phone", () => {
  test.use(phone);

  test("what comes late of one matter leaves the one alone that was opened since", async ({
    page,
    daemon,
  }) => {
    await page.goto("/#/matters/m5");
    const yes = detail(page).getByRole("button", { name: "确认" });
    await yes.waitFor();
    const path = "/api/matters/m5";
    const matter = await (await page.request.get(path)).json();
    // The press first reads the matter again, and that read is held. By the time it brings the
    // changed line, the owner is in another matter.
    await daemon.overrule({ method: "GET", path, body: { ...matter, line: "4,800 元" }, held: true });
    await yes.tap();
    await follow(page, "#/matters/m2");
    const more = page.getByTitle("更多").last();
    await more.waitFor();
    await daemon.release();
    await expect(page.locator(".toast-error")).toContainText("这里刚有变化，看过再决定");
    // A page that reads for so long is emptied.
    await page.waitForTimeout(500);
    // The menu of the matter that is open now must still work: what came late concerned the other
    // one.
    await more.tap();
    await expect(page.locator("#mtp-menu")).toBeVisible();
  });

  test("a matter with parts unfolds, and a part leads back to it", async ({ page }) => {
    await page.goto("/#/matters");
    const moving = page.locator(".matter-row", { hasText: "搬家到临江路" }).first();
    const part = page.locator(".matter-row.kid", { hasText: "宽带和燃气过户" });
    await expect(part).toBeVisible();
    // The parts are shown at first, so this press folds them away. After the reload they stay
    // folded, and the next press brings them back.
    await moving.click();
    await expect(part).toHaveCount(0);
    await page.reload();
    await expect(moving).toBeVisible();
    await expect(part, "the choice is remembered").toHaveCount(0);
    await moving.click();
    await part.click();
    await expect(detail(page).getByRole("heading", { name: "宽带和燃气过户" })).toBeVisible();
    await page.locator(".m-top").getByRole("button").first().click();
    await expect(moving).toBeVisible();
  });

  test("a tap on the lower edge of a step at work opens that step", async ({ page }) => {
    await page.goto("/#/matters/m3");
    // A step that is followed directly by another. Its lower edge meets the upper edge of the next
    // one, and there a tap could open the wrong step.
    const step = detail(page).locator("details:has(> .pp-line):has(+ details > .pp-line)").first();
    await expect(step).toBeVisible();
    const { height } = (await step.boundingBox())!;
    // Ten pixels above the lower edge, whatever the height of the step.
    await step.tap({ position: { x: 60, y: height - 10 } });
    await expect(step).toHaveAttribute("open");
  });

  test("the last picture of a matter takes no answers", async ({ page, daemon }) => {
    const answer = page.getByRole("button", { name: "¥1,280" });
    await page.goto("/#/matters/m2");
    await expect(answer).toBeEnabled();
    // With the read held, the reload shows the matter as it was seen last. The question may have
    // been answered since, so its offers can't be pressed until the new state is there.
    await daemon.overrule({ path: "/api/matters/m2", held: true });
    await page.reload();
    await expect(answer).toBeDisabled();
    await daemon.clear();
    await expect(answer).toBeEnabled();
  });

  test("a matter that is gone has no menu", async ({ page, daemon }) => {
    daemon.troubled = true;
    await page.goto("/#/matters/nope");
    await expect(page.getByText("没有这件事")).toBeVisible();
    // There is nothing that a menu could act on, so no button offers one.
    await expect(page.getByRole("button", { name: "更多", exact: true })).toHaveCount(0);
  });

  test("a deletion that takes long leaves the owner where they have gone", async ({ page, daemon }) => {
    await page.goto("/#/matters/m11");
    await page.getByRole("button", { name: "更多", exact: true }).click();
    await page.locator("#mtp-menu").getByText("删除").click();
    // The deletion is confirmed and then hangs while the owner goes to another page. When it is
    // done, it would lead on to another matter, and that may no longer happen.
    await daemon.overrule({ path: "/api/matters/m11/delete", held: true, times: 1 });
    const deleted = page.waitForResponse("**/api/matters/m11/delete");
    await page.getByRole("button", { name: "确定" }).click();
    await follow(page, "#/data-matters");
    await expect(page.getByRole("link", { name: "选一家搬家公司" })).toBeVisible();
    await daemon.release();
    await deleted;
    await laterAnswer(page);
    await expect(page).toHaveURL(/#\/data-matters$/);
  });

  test("a matter opens at its history, with all of what woke the Vozud", async ({ page }) => {
    await page.goto("/#/matters/m8");
    // Opens the files in one matter, so that it can be seen that the next one begins at its
    // history all the same.
    await page.getByRole("button", { name: "文件" }).click();
    await expect(detail(page)).toContainText("没有文件");
    await page.goto("/#/matters/m7");
    const woken = detail(page).locator(".matter-woken");
    await expect(woken).toContainText("叫醒这一轮的：周末徒步");
    await expect(woken).toContainText("（和人数有关）");
    await woken.getByRole("button", { name: "更多" }).click();
    await expect(woken.getByText("可能再多两个人，一个带孩子")).toBeVisible();
  });

  test("the changes that reached a matter can all be seen", async ({ page }) => {
    await page.goto("/#/matters/m7");
    await expect(detail(page)).toContainText("收到 120 条 · 叫醒 5");
    // 120 have come in and 70 are announced as older, which leaves 50 that are there from the
    // start. One press brings all the rest, and the button goes.
    await detail(page).getByRole("button", { name: "更早的变化还有 70 条" }).click();
    await expect(detail(page).getByText("更早的变化还有")).toHaveCount(0);
  });

  test("whoever reads older changes isn't disturbed by new ones", async ({ page, daemon }) => {
    await page.goto("/#/matters/m7");
    await detail(page).getByRole("button", { name: "更早的变化还有 70 条" }).click();
    await detail(page)
      .getByText(/^收到 \d+ 条新变化/)
      .first()
      .click();
    // The 61st line lies beyond the first 50, so it is there only after the older ones have been
    // loaded.
    const line = detail(page).locator(".matter-quiet p").nth(60);
    await line.getByRole("button", { name: "更多" }).click();
    await line.evaluate((it) => it.scrollIntoView({ block: "center" }));
    // Found by the word that an opened line carries, not by its number. A new line at the top
    // would move the numbers, and the locator would then point to the neighbour.
    const opened = detail(page).locator(".matter-quiet p", { hasText: "收起" });
    await expect(opened.getByText("可能再多两个人")).toBeVisible();
    const place = async () => (await opened.boundingBox())?.y;
    const before = await place();
    const data = { intent: "update", note: "改坐下午的车" };
    await page.request.post("/api/matters/m7/change", { data });
    await expect(detail(page)).toContainText("改要求：改坐下午的车");
    // The new step is put in above the line that is being read. The page has to scroll by the same
    // amount, so that the line stays at its height on the screen.
    expect(await place()).toBe(before);

    const now = await (await page.request.get("/api/matters/m7?inbox=all")).json();
    // Made from a real line with another id, text and time, so it has all the fields the page
    // needs. The total goes up with it, from 120 to 121.
    const news = { ...now.inbox.lines[1], event_id: "new", text: "又有一班车", at: new Date().toISOString() };
    now.inbox = { ...now.inbox, total: 121, lines: [news, ...now.inbox.lines] };
    await daemon.overrule({ path: "/api/matters/m7", body: now });
    await expect(detail(page)).toContainText("又有一班车");
    expect(await place()).toBe(before);
  });
});

test.describe("where a new owner begins", () => {
  test.use({ daemonOptions: ["--new"] });

  test("the daemon goes on for as long as they like", async ({ daemon }) => {
    // An hour as the daemon is asked to count it. Its address is then called from the test itself,
    // so no open page takes part in the result.
    await daemon.wait(3_600_000);
    expect((await fetch(`${daemon.url}/api/health`)).status).toBe(200);
  });
});
