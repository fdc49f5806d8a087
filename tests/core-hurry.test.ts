// What every page gets without asking for it: nothing typed is lost by a slip, nothing pressed twice happens twice, and
// going back leads to where one was.

import type { Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { withModules, withPages } from "./modules";
import { desktop, expect, follow, laterAnswer, phone, test } from "./panel";

/**
 * Types only: the object itself lives in the browser once withModules has run, so it can be used
 * inside page.evaluate and nowhere else.
 */
declare const modules: typeof import("../web/core/requests/daemon") & typeof import("../web/core/idle");

/**
 * The star takes in the addresses of single days too, so this counts letters and notes sent as
 * well as days torn out.
 */
const deeds = (daemon: Daemon) => daemon.requests("/api/diary*");
const layer = (page: Page) => page.locator("[aria-modal=true]").first();
const question = (page: Page) => page.getByText("现在关掉，刚写的就没了。");

for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);

    // Discover is visited first so that the history holds a page to go back to. The 60th day is
    // the last row: once it shows, the list has been drawn to its end.
    test.beforeEach(async ({ page, daemon }) => {
      await withPages(page, "core-hurry");
      await daemon.overrule({ path: "/api/diary*", body: { ok: true } });
      await page.goto("/#/discover");
      await page.goto("/#/diary");
      await expect(page.getByText("第 60 天")).toBeVisible();
    });

    const slips: Record<string, (page: Page) => Promise<unknown>> = {
      "a click beside it": (page) => page.mouse.click(5, 5),
      Back: (page) => page.goBack(),
      "its cross": (page) => page.getByRole("button", { name: "关闭" }).click(),
    };
    // Makes four slips on the phone and three on the desktop; each becomes a test of its own
    // below.
    if (name === "phone") slips.Escape = (page) => page.keyboard.press("Escape");
    for (const [way, slip] of Object.entries(slips)) {
      // Three rounds with the same slip: an empty form closes without a word, a written one asks
      // and stays when the owner goes on writing, and the same form closes once the words are
      // given up.
      test(`${way} closes a form at once, and asks when something was written`, async ({ page }) => {
        await page.getByRole("button", { name: "写信" }).click();
        await expect(layer(page)).toBeVisible();
        await slip(page);
        await expect(layer(page)).toHaveCount(0);

        await page.getByRole("button", { name: "写信" }).click();
        await page.locator("#letter").fill("亲爱的");
        await slip(page);
        await question(page).waitFor();
        // The form has a 取消 of its own, which the pattern matches as well. The last match is the
        // one that stands latest in the document, the button of the question.
        await page
          .getByRole("button", { name: /接着写|取消/ })
          .last()
          .click();
        await expect(question(page)).toHaveCount(0);
        // Typed at the keyboard and not filled in, so it arrives only if the focus is back in the
        // letter, with the caret behind the words that stood there.
        await page.keyboard.type("！");
        await expect(page.locator("#letter")).toHaveValue("亲爱的！");

        await slip(page);
        await page.getByRole("button", { name: "不要了" }).click();
        await expect(layer(page)).toHaveCount(0);
        await expect(page).toHaveURL(/#\/diary$/);
        // One step back has to reach the page before the diary. An entry that an opened form or a
        // question had left in the history would take up this step and keep the diary in the
        // address.
        await page.goBack();
        await expect(page).toHaveURL(/#\/discover$/);
      });
    }

    test("a long letter can be read as a whole while it is written", async ({ page }) => {
      await page.getByRole("button", { name: "写信" }).click();
      const letter = page.locator("#letter");
      await letter.fill("亲爱的爷爷：\n".repeat(12));
      // The height of the content less the height that is visible: 0 means that the field has
      // grown with its text and has nothing to scroll. The text ends in a line break, so it takes
      // thirteen lines.
      expect(await letter.evaluate((area) => area.scrollHeight - area.clientHeight)).toBe(0);
    });

    test("another page asks, too, and leaves the form open", async ({ page }) => {
      await page.getByRole("button", { name: "写信" }).click();
      await page.locator("#letter").fill("亲爱的");
      await follow(page, "#/changelog");
      await page.getByRole("button", { name: "接着写" }).click();
      await expect(page.locator("#letter")).toHaveValue("亲爱的");
      await page.getByRole("button", { name: "寄出" }).click();
      await expect(layer(page)).toHaveCount(0);
      // Staying with the form doesn't take back the link that was followed: when the letter is
      // sent, the address is that of the other page and not the diary's.
      await expect(page).toHaveURL(/#\/changelog$/);
    });

    test("saving and 取消 close without a question", async ({ page }) => {
      for (const button of ["取消", "寄出"]) {
        await page.getByRole("button", { name: "写信" }).click();
        await page.locator("#letter").fill("亲爱的");
        await page.getByRole("button", { name: button }).click();
        await expect(layer(page)).toHaveCount(0);
      }
    });

    test("what fails after its form was closed is said, and the words are there again", async ({
      page,
      daemon,
    }) => {
      await daemon.overrule({ path: "/api/diary", held: true, status: 500, body: { error: "墨水用完了" } });
      await page.getByRole("button", { name: "写信" }).click();
      await page.locator("#letter").fill("亲爱的");
      await page.getByRole("button", { name: "寄出" }).click();
      // The request has to be on its way before the step back. Earlier, the words would still
      // count as unsent and the step would bring up the question.
      await expect.poll(() => deeds(daemon)).toHaveLength(1);
      // They are on their way, so there is nothing to ask.
      await page.goBack();
      await expect(layer(page)).toHaveCount(0);
      await daemon.release();
      await expect(page.getByText("没记下：墨水用完了")).toBeVisible();
      await page.getByRole("button", { name: "写信" }).click();
      await expect(page.locator("#letter")).toHaveValue("亲爱的");
      await expect(page.getByText("还没保存")).toBeVisible();
    });

    test("a letter that is refused leaves the next one alone, and is there after it", async ({
      page,
      daemon,
    }) => {
      const letter = async (text: string) => {
        await page.getByRole("button", { name: "写信" }).click();
        await page.locator("#letter").fill(text);
      };
      const path = "/api/diary";
      // Held until release and used up after one request: the first letter is refused, while the
      // second meets the rule from beforeEach and is accepted.
      await daemon.overrule({ path, held: true, status: 500, body: { error: "墨水用完了" }, times: 1 });
      await letter("给妈妈");
      await page.getByRole("button", { name: "寄出" }).click();
      await expect.poll(() => deeds(daemon)).toHaveLength(1);
      await page.goBack();
      await letter("给爸爸");
      await daemon.release();
      await expect(page.getByText("没记下：墨水用完了")).toBeVisible();
      // The refusal comes while another letter is being written. It may be announced, but the
      // words of the first letter must not replace those in the open form.
      await expect(page.locator("#letter")).toHaveValue("给爸爸");
      await page.getByRole("button", { name: "寄出" }).click();
      await expect(layer(page)).toHaveCount(0);
      await page.getByRole("button", { name: "写信" }).click();
      // Only now, with the second letter sent and its form closed, is there room for the first one
      // to come back.
      await expect(page.locator("#letter")).toHaveValue("给妈妈");
    });

    test("a letter outlives a page that the phone has dropped", async ({ page }) => {
      await page.getByRole("button", { name: "写信" }).click();
      await page.locator("#letter").fill("亲爱的");
      // The reload makes the browser ask whether to leave. The listener has to be there
      // beforehand, and it has to answer, since Playwright waits for that once somebody listens.
      page.once("dialog", (dialog) => dialog.accept());
      await page.reload();
      await page.getByRole("button", { name: "写信" }).click();
      await expect(page.locator("#letter")).toHaveValue("亲爱的");
      await expect(page.getByText("还没保存")).toBeVisible();
    });

    test("what gets no answer is given up in the end, and can be pressed again", async ({ page, daemon }) => {
      // Installed before the press, so that the timer which gives the request up runs on the clock
      // that the test moves. "04:00" below is four minutes.
      await page.clock.install();
      await daemon.overrule({ path: "/api/diary", hang: true, times: 1 });
      await page.getByRole("button", { name: "记下" }).click();
      // Time may jump only when the request has gone out; before that there might be no timer yet
      // for the jump to reach.
      await expect.poll(() => deeds(daemon)).toHaveLength(1);
      await page.clock.fastForward("04:00");
      await expect(page.getByText("不知道办成没有")).toBeVisible();
      await page.getByRole("button", { name: "记下" }).click();
      await expect.poll(() => deeds(daemon)).toHaveLength(2);
    });

    test("what was written on a page is there when one comes back, until it is saved", async ({ page }) => {
      await page.locator("#today").fill("多云");
      await page.goto("/#/discover");
      await page.goBack();
      await expect(page.locator("#today")).toHaveValue("多云");
      await expect(page.getByText("还没保存")).toBeVisible();
      // The value with which the diary draws its field. Typing it again leaves nothing to save, so
      // the mark has to go without a request.
      await page.locator("#today").fill("晴");
      await expect(page.getByText("还没保存"), "that is what stood there").toHaveCount(0);
      await page.locator("#today").fill("多云");
      await page.goto("/#/discover");
      await page.goBack();
      await page.getByRole("button", { name: "记下" }).click();
      await expect(page.getByText("还没保存")).toHaveCount(0);
      await page.goto("/#/discover");
      await page.goBack();
      // Doesn't show what was stored, as the diary draws 晴 in any case. It shows that the draft 多云
      // was dropped when it was saved; a draft still kept would stand here instead.
      await expect(page.locator("#today")).toHaveValue("晴");
    });

    test("a reload asks only while something would be lost", async ({ page }) => {
      const asked: string[] = [];
      page.on("dialog", (dialog) => {
        asked.push(dialog.type());
        return dialog.accept();
      });
      await page.locator("#today").fill("多云");
      await page.getByRole("button", { name: "记下" }).click();
      // Waits until no button is busy. A reload during the request could still ask, and the empty
      // list below would then depend on luck.
      await expect(page.locator("[aria-busy]")).toHaveCount(0);
      await page.reload();
      expect(asked).toEqual([]);
      await page.locator("#today").fill("多云");
      await page.reload();
      expect(asked).toEqual(["beforeunload"]);
    });

    test("pressed twice, it happens once, and the next row stays", async ({ page, daemon }) => {
      // The second press comes at the same spot, where the next row may have moved up by then.
      // With its spaces the text doesn't match the 10th or 11th day.
      await page.locator(".list-row", { hasText: "第 1 天" }).first().getByRole("button").dblclick();
      await expect(page.getByText("第 1 天", { exact: true })).toHaveCount(0);
      await expect(page.getByText("第 2 天", { exact: true })).toBeVisible();

      // With the answer held, the button stays busy for as long as the test needs, and the second
      // click surely falls into that time.
      await daemon.overrule({ path: "/api/diary*", held: true, body: { ok: true } });
      const button = page.locator(".list-row", { hasText: "第 2 天" }).first().getByRole("button");
      await button.click();
      await expect(button).toHaveAttribute("aria-busy", "true");
      await button.click();
      await daemon.release();
      await expect(page.getByText("第 2 天", { exact: true })).toHaveCount(0);
      // Four presses on two rows make two requests: one for the first day, from the double click,
      // and one for the second.
      expect(await deeds(daemon)).toHaveLength(2);
    });

    test("back leads to the place in the list, and a link from elsewhere to its beginning", async ({
      page,
    }) => {
      const row = page.getByText("第 50 天");
      await row.click();
      // The end of the address is the encoded 天, the last character of a day's name, so this is
      // the page of a single day and not the list.
      await expect(page).toHaveURL(/%E5%A4%A9$/);
      await page.getByRole("button", { name: "返回" }).click();
      await expect(row).toBeInViewport();
      await follow(page, "#/wiki");
      await page.goBack();
      await expect(row).toBeInViewport();
    });
  });
}

test("an address that doesn't answer holds up no other page", async ({ page, daemon }) => {
  // Browsers commonly open six connections to a host over HTTP/1.1. Eight apps without an answer
  // are more than that, so the wiki would wait in line if each of them kept one.
  await daemon.overrule({ path: "/api/apps/*", hang: true });
  // Pictures of apps hang as well, and with them the end of loading.
  const soon = { waitUntil: "domcontentloaded" } as const;
  await page.goto("/#/apps", soon);
  for (const app of [
    "ledger",
    "agenda",
    "morning-brief",
    "pills",
    "invoices",
    "school",
    "album",
    "weather",
  ]) {
    await page.goto(`/#/app/${app}`, soon);
    // Each app's request has to have arrived before the next page is opened, or the apps might be
    // passed over too fast to hold anything up.
    await expect.poll(async () => (await daemon.requests(`/api/apps/${app}`)).length).toBeGreaterThan(0);
  }
  await page.goto("/#/wiki", soon);
  await expect(page.getByText("九点半以前不开会").first()).toBeVisible();
});

test("what can wait leaves connections for what the owner waits for, and so does each part of the daemon", async ({
  page,
  daemon,
}) => {
  await withModules(page, "core/requests/daemon", "core/idle");
  await page.clock.install();
  await page.goto("/#/changelog");
  // Stands the page's clock still, so that no timer gives up a request or starts another while the
  // arrivals are counted.
  await page.clock.pauseAt(Date.now() + 60_000);
  for (const path of ["/api/later*", "/api/now*"]) await daemon.overrule({ path, held: true, body: {} });
  await page.evaluate(() => {
    const ask = (part: string) => [1, 2, 3, 4].map((n) => modules.api(`/api/${part}/${n}`));
    // What can wait is asked first, on purpose: if requests simply went out in order, these four
    // would take the places before the urgent ones.
    modules.needed({ canWait: true }, () => ask("later"));
    ask("now");
  });
  const arrived = async () =>
    [await daemon.requests("/api/later*"), await daemon.requests("/api/now*")].map(({ length }) => length);
  // Of eight requests five go out: two of those that can wait and three of the others. The
  // remaining three stay in the page until an answer makes room.
  await expect.poll(arrived).toEqual([2, 3]);
  await laterAnswer(page);
  // The poll is content with the first moment at which the numbers fit. Counting again after a
  // while shows that they are a limit and not a stage on the way to more.
  expect(await arrived()).toEqual([2, 3]);
  await daemon.release();
  await expect.poll(arrived).toEqual([4, 4]);
  await daemon.release();
});

test("friends who don't answer don't hold up a word to one's own Vozud", async ({ page, daemon }) => {
  await daemon.overrule({ path: "/api/a2a/*", hang: true });
  await page.goto("/#/chat/__vozud__");
  const composer = page.locator("#view textarea").first();
  for (const words of ["在吗", "今天有什么安排", "帮我记一下"]) {
    await composer.fill(words);
    await composer.press("Enter");
    // Well before the first read is given up.
    await expect
      .poll(async () => JSON.stringify(await daemon.requests("/api/autonomy/chat*")))
      .toContain(words);
  }
});

test("a panel that was opened offline has everything once the computer is back", async ({ page, daemon }) => {
  await daemon.offline(true);
  await page.goto("/");
  await expect(page.locator("#tunnel-offline-banner")).toBeVisible();
  await daemon.offline(false);
  await expect(page.locator("#quazel-ver")).toContainText("v");
  await expect(page.locator("#tunnel-offline-banner")).toHaveCount(0);
});

test("after a tunnel nothing is asked over and over, though the daemon can't say that it is well", async ({
  page,
  context,
  daemon,
}) => {
  await daemon.overrule({ path: "/api/health", status: 500 });
  await page.goto("/#/chat");
  await expect(page.locator("#wx-list")).toContainText("林晚");
  // Set up before the connection goes, because it notices only requests made after this call.
  const wonders = page.waitForRequest("**/api/health");
  await context.setOffline(true);
  await wonders;
  // Counted from before the connection returns, so that the first burst is included. A hundred in
  // two seconds is a generous bound: it lets ordinary reads pass and catches a loop, which would
  // go on because the health check keeps failing.
  let asked = 0;
  page.on("request", () => asked++);
  await context.setOffline(false);
  await page.waitForTimeout(2000);
  expect(asked).toBeLessThan(100);
});

test.describe("what has yet to load", () => {
  test.use(phone);

  test("opens nothing over the page that the owner has gone on to", async ({ page }) => {
    await page.goto("/#/");
    await page.getByText("周末徒步").first().tap();
    const settings = page.getByTitle("群信息");
    await settings.waitFor();
    let arrive = () => {};
    const arrives = new Promise<void>((done) => {
      arrive = done;
    });
    // Keeps the code of the settings on its way until arrive is called, so the owner can leave
    // while it is loading.
    await page.route("**/chunks/settings-*.js*", async (route) => {
      await arrives;
      await route.continue();
    });
    const asked = page.waitForRequest("**/chunks/settings-*.js*");
    await settings.tap();
    await asked;
    await page.goBack();
    // Listens before arrive lets the file go, or its end could be missed.
    const loaded = page.waitForEvent("requestfinished", (request) => /settings-.*js/.test(request.url()));
    arrive();
    await loaded;
    // Going on to another page and seeing its content comes first: the absence of a layer, checked
    // at once, would also hold before the late code had a chance to open one.
    await page.getByRole("link", { name: "我的" }).tap();
    await expect(page.getByText("账户与安全")).toBeVisible();
    await expect(page.locator("[aria-modal=true]")).toHaveCount(0);
  });
});

test("a file that is pressed twice opens with nothing selected in it", async ({ page, daemon }) => {
  await page.goto("/#/chat/chenyu0000000000000000");
  const file = page.getByRole("link", { name: "徒步装备" });
  await file.waitFor();
  await daemon.overrule({ path: "/api/a2a/artifact*", held: true });
  await file.click();
  await expect(layer(page)).toContainText("载入中…");
  // The second half of a double click, made by hand because the layer has to be open between the
  // two presses. The pointer hasn't moved, so it now meets the layer, where a press with a count
  // of two would normally select a word.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await page.evaluate(() => String(getSelection()))).toBe("");
});

test("a deed whose answer was lost is looked up, and the page shows how things stand", async ({
  page,
  daemon,
}) => {
  await page.goto("/#/apps");
  const agenda = page.locator("[data-app=agenda]");
  await daemon.overrule({ path: "/api/apps/agenda/pause", after: true, cut: true, times: 1 });
  // The message and the app's own entry are checked separately: one says that the deed was done,
  // the other that the page has been drawn again with the new state.
  await agenda.getByRole("button", { name: "暂停" }).click();
  await expect(page.getByText("」已暂停")).toBeVisible();
  await expect(agenda.getByText("已停止")).toBeVisible();
});
