// What pays, gives leave or can't be taken back takes a press only once it has stood in sight for a moment. All else is pressed as
// on any web page.

import type { Locator, Page } from "@playwright/test";
import type { Daemon } from "./daemon";
import { desktop, expect, laterAnswer, phone, pressAt, test } from "./panel";

/** What the page itself knows. */
declare const presses: string[];
/**
 * Both names come into being when draw puts them on the browser's global object. Code in the
 * test's own process can't call them; the functions in CASES can, as they are sent over and run in
 * the page.
 */
declare const part: (id: string) => HTMLElement;

/** Draws two buttons into a part of the page that scrolls. */
const draw = (page: Page): Promise<void> =>
  page.evaluate(() => {
    // The mark is the sole difference between the two buttons: one carries data-for-good, the
    // other nothing. Each notes its word when its click gets through.
    const button = (word: string, mark: string) =>
      `<p><button type="button" class="btn" onclick="presses.push('${word}')" ${mark}>${word}</button></p>`;
    // The phone layout has its own host, and the other is used where that is not found. What the
    // page had drawn there is thrown away.
    const host = document.getElementById("m-screen") ?? document.getElementById("view")!;
    // The box is 300 px high and its content far higher, so it can scroll. With 100 px above the
    // first button, a scroll by 50 px moves it and still leaves it in sight.
    host.innerHTML = `<div id="around" style="height: 300px; overflow: auto"><div id="buttons" style="padding: 100px 0 900px">${button("付款", "data-for-good")}${button("看看", "")}</div></div>`;
    // The inline onclick looks names up globally, so presses has to be there. Each drawing starts
    // it empty, and no case sees the presses of the one before.
    Object.assign(globalThis, { presses: [], part: (id: string) => document.getElementById(id) });
  });

/** What happens 0.3 s before a press, and whether that counts. */
const CASES: Record<string, readonly [happens: () => unknown, counts: boolean]> = {
  nothing: [() => {}, true],
  "it is drawn anew": [() => (part("buttons").innerHTML += ""), true],
  "another takes its place": [
    () => (part("buttons").innerHTML = part("buttons").innerHTML.replace("'付款'", "'付款', 2")),
    false,
  ],
  "what has to be read for it changes": [
    () => (part("buttons").querySelector("button")!.dataset.forGood = "付 8,000 元"),
    false,
  ],
  "it moves": [() => (part("buttons").style.paddingTop = "130px"), false],
  "it moves by a few pixels": [() => (part("buttons").style.paddingTop = "108px"), true],
  "its owner scrolls": [() => part("around").scrollBy(0, 50), true],
  "it scrolls with what has changed": [
    () => {
      // The line goes in behind both buttons and so doesn't push them. What differs from a plain
      // scroll by the same 50 px is that the content has changed too, and then the move isn't
      // forgiven.
      part("buttons").append("晚到的一行");
      part("around").scrollBy(0, 50);
    },
    false,
  ],
  "what has covered it goes": [() => part("cover").remove(), false],
  "its tab is shown again": [
    () => document.dispatchEvent(new Event("visibilitychange", { bubbles: true })),
    false,
  ],
};

/** From now on time passes only where the test lets it. */
const stopClock = async (page: Page): Promise<void> =>
  page.clock.pauseAt((await page.evaluate(() => Date.now())) + 2000);

// Everything in this block runs twice, once for each layout.
for (const [name, layout] of Object.entries({ desktop, phone })) {
  test.describe(name, () => {
    test.use(layout);
    // The clock has to be replaced before the page loads, so that the page's timers and dates hang
    // on it from the beginning.
    test.beforeEach(({ page }) => page.clock.install());

    // Presses a bare place on the screen. A locator's own click would first wait until the button
    // is ready and uncovered and might scroll to it, which would hide what these tests look for.
    const press = async (page: Page, control: Locator): Promise<void> => {
      const { x, y, width, height } = (await control.boundingBox())!;
      const place = [x + width / 2, y + height / 2] as const;
      await (name === "phone" ? page.touchscreen.tap(...place) : page.mouse.click(...place));
    };
    // Reading also empties the list, so each check sees just the presses since the last one. No
    // press gives "", and two would give both words with a comma between.
    const taken = (page: Page) => page.evaluate(() => presses.splice(0).join());

    test("what holds for good takes a press once it has stood there for a moment", async ({ page }) => {
      await page.goto("/#/changelog");
      // The page's own content has to be there first, or it might be drawn late over the buttons.
      await page.locator("article, .page-body > *").first().waitFor();
      // Halts at 2 s after the page's present time, because a clock can't be paused in its past.
      // From here on runFor alone moves time.
      await stopClock(page);
      const pay = page.getByRole("button", { name: "付款", exact: true });
      for (const [what, [happens, counts]] of Object.entries(CASES)) {
        await draw(page);
        // The cover is laid by a word in the name of the case, so renaming that case would leave
        // its step without a cover to remove. It fills the window for the whole first second, and
        // so the button comes into sight only when it goes.
        if (what.includes("covered"))
          await page.evaluate(() =>
            part("around").insertAdjacentHTML(
              "afterend",
              '<div id="cover" style="position: fixed; inset: 0">',
            ),
          );
        // The button stands for 1000 ms, then something happens, then 300 ms pass. If the event
        // starts the wait anew, the press comes after 0.3 s and is refused; if not, the button has
        // stood for 1.3 s and the press counts.
        await page.clock.runFor(1000);
        await page.evaluate(happens);
        await page.clock.runFor(300);
        await press(page, pay);
        expect(await taken(page), what).toBe(counts ? "付款" : "");
      }

      // No time passes between drawing and pressing, so a button without the mark is shown to need
      // no wait.
      await draw(page);
      await press(page, page.getByRole("button", { name: "看看", exact: true }));
      expect(await taken(page), "all else takes it at once").toBe("看看");
      // Taps come 0.5, 1, 1.5 and 2 s after the drawing. The button has stood long enough by the
      // second one, so it is the tapping itself that keeps starting the wait anew. A pause of 700
      // ms afterwards is enough.
      for (let taps = 0; taps < 4; taps++) {
        await page.clock.runFor(500);
        await press(page, pay);
      }
      expect(await taken(page), "whoever goes on tapping hasn't read it").toBe("");
      await page.clock.runFor(700);
      await press(page, pay);
      expect(await taken(page)).toBe("付款");
    });

    test("one approval lets one payment go", async ({ page, daemon }) => {
      const ask = (id: string, body: string) => ({
        id,
        matter_id: "m9",
        reply: "approve",
        channel: "pay",
        to: "装修队",
        body,
      });
      // The question that comes last is shown first: "b" is sent before "a", and the card for
      // 8,000 stands above the one for 5,000.
      for (const one of [ask("b", "付 5,000 元"), ask("a", "付 8,000 元")])
        await daemon.play("matters.ask", { ask: one });
      await page.goto("/#/matters/m9");
      const cards = page.locator(".matter .question-card");
      await expect(cards).toHaveText([/8,000/, /5,000/]);
      // The place is measured once and kept. When the first card goes, the same spot may belong to
      // the next card, and the later taps have to land there.
      const { x, y } = (await cards.first().getByRole("button", { name: "发", exact: true }).boundingBox())!;
      const tap = () =>
        name === "phone" ? page.touchscreen.tap(x + 9, y + 9) : page.mouse.click(x + 9, y + 9);
      const approved = async () => {
        await laterAnswer(page);
        const all = await daemon.requests("/api/asks/*");
        return all.map(({ path }) => path).filter((path) => path.endsWith("/approve"));
      };
      await stopClock(page);
      await page.clock.runFor(1000);
      await tap();
      // With the clock halted the card can't go by itself, so each try lets 20 ms pass and looks
      // again. Small steps matter: a long one would let the next card stand long enough to take
      // the taps that follow.
      await expect(async () => {
        await page.clock.runFor(20);
        await expect(
          cards.filter({ hasText: "8,000" }).getByRole("button", { name: "发", exact: true }),
        ).toHaveCount(0, { timeout: 100 });
      }).toPass();
      // The taps are 400 ms apart, less than the wait, so none of them may approve the payment of
      // "b".
      for (let taps = 0; taps < 3; taps++) {
        await tap();
        await page.clock.runFor(400);
      }
      expect(await approved()).toEqual(["/api/asks/a/approve"]);
    });

    test("what comes under the finger as a row goes takes no press", async ({ page, daemon }) => {
      // Without a listener Playwright dismisses a dialog, and the deed behind it would not be
      // done.
      page.on("dialog", (question) => question.accept());
      // Eight letters and 24 zeros make an id of 32 characters, the same that padEnd builds in the
      // test on stopping below.
      const club = `bookclub${"0".repeat(24)}`;
      const settings = async (tab: string) => {
        // The button is named differently in the two layouts, and the pattern takes either name.
        await page.getByRole("button", { name: /^群(信息|设置)$/ }).click();
        await page.getByRole("group", { name: "群设置" }).getByRole("button", { name: tab }).click();
      };
      // Each entry names a page, the word on the button, the request that a press must cause and,
      // where the rows lie deeper, the steps that lead to them.
      const rows: readonly (readonly [address: string, word: string, deed: RegExp, open?: () => unknown])[] =
        [
          ["#/proposals", "删除", /outbox.dead/],
          ["#/contacts/new", "忽略", /friends.reject$/],
          [`#/chat/g_${club}`, "拒绝", /applications.reject$/, () => settings("进群与链接")],
          [`#/chat/g_${club}`, "撤下", /unpin$/, () => settings("公告与座席")],
          ["#/cron", "停止", /cron.tasks.*(run|stop)$/],
        ];
      await page.goto("/#/changelog");
      // Two notices are pinned so that one is left to move up when the first is taken down.
      for (const body of ["周五七点", "带上书"])
        await page.request.post(`/api/a2a/groups/${club}/pin`, { data: { body } });
      for (const [address, word, deed, open] of rows) {
        // The phone has no such page.
        if (name === "phone" && word === "忽略") continue;
        // The round before has left the clock halted, and a page that loads needs its timers.
        await page.clock.resume();
        await page.goto(`/${address}`);
        await open?.();
        const button = page.getByRole("button", { name: word, exact: true });
        await button.first().waitFor();
        await button.first().scrollIntoViewIfNeeded();
        await stopClock(page);
        await page.clock.runFor(1000);
        const { x, y, width, height } = (await button.first().boundingBox())!;
        const place = [x + width / 2, y + height / 2] as const;
        const tap = () => (name === "phone" ? page.touchscreen.tap(...place) : page.mouse.click(...place));
        // How many buttons bear the word before the press; one fewer later is the sign that the
        // row has gone.
        const count = await button.count();
        const deeds = async () => {
          const all = await daemon.requests();
          return all.filter(({ method, path }) => method === "POST" && deed.test(path));
        };
        // The daemon's list also holds requests from before this press, so they are counted and
        // cut off below.
        const before = (await deeds()).length;
        await tap();
        await expect(async () => {
          await page.clock.runFor(20);
          await expect(button).toHaveCount(count - 1, { timeout: 100 });
        }).toPass();
        await page.clock.runFor(300);
        // The second tap hits the same place about 0.3 s after the row went, when whatever has
        // moved there hasn't stood long enough. Exactly one new request shows that the first tap
        // counted and this one didn't.
        await tap();
        await page.clock.runFor(300);
        await laterAnswer(page);
        expect((await deeds()).slice(before), word).toHaveLength(1);
      }
    });

    test("the Vozud can be stopped above whatever is open", async ({ page, daemon }) => {
      await page.goto(`/#/chat/g_${"bookclub".padEnd(32, "0")}`);
      await page.getByRole("button", { name: name === "phone" ? "群信息" : "群设置" }).click();
      // The dialog has to be open before the question comes, since the point is that the bar can
      // be used in spite of it.
      await expect(page.locator("[aria-modal=true]")).toBeVisible();
      await daemon.play("screen.ask", { title: "给妈妈约体检", what: "打开挂号页" });
      const bar = page.locator("#ab-screen");
      // The clock is installed but not halted here; pushing it on by 500 ms a try spares waiting
      // in real time for the bar to come.
      await expect(async () => {
        await page.clock.runFor(500);
        await expect(bar.getByRole("button", { name: "终止" })).toBeVisible({ timeout: 200 });
      }).toPass();
      await pressAt(page, bar.getByRole("button", { name: "终止" }));
      await expect
        .poll(() => daemon.requests("/api/screen/decide"))
        .toContainEqual(expect.objectContaining({ body: expect.objectContaining({ choice: "terminate" }) }));
    });

    test("a strip that goes leaves the page where it is", async ({ page, daemon }) => {
      await page.goto("/#/changelog");
      const line = page.locator("#view h2, #m-screen h2").last();
      await line.waitFor();
      await daemon.offline(true);
      const banner = page.locator("#tunnel-offline-banner");
      await expect(async () => {
        // Each try moves the page 15 s ahead, so it can notice the lost connection without the
        // test waiting that long.
        await page.clock.runFor(15_000);
        await expect(banner).toBeVisible({ timeout: 200 });
      }).toPass();
      // Margins of 2000 px above and below leave room to scroll both ways, so the heading can
      // stand in the middle wherever it was on the page.
      await line.evaluate((heading) => {
        heading.style.margin = "2000px 0";
        heading.scrollIntoView({ block: "center" });
      });
      // Measured while the banner is still there, and compared once it has gone. With 0 digits the
      // places may differ by less than half a pixel.
      const before = await line.boundingBox();
      await daemon.offline(false);
      await expect(async () => {
        await page.clock.runFor(2000);
        await expect(banner).toHaveCount(0, { timeout: 200 });
      }).toPass();
      expect((await line.boundingBox())!.y).toBeCloseTo(before!.y, 0);
    });
  });
}

test("a key that is pressed twice deletes nothing", async ({ page, daemon }) => {
  await page.clock.install();
  await page.goto("/#/cron");
  const remove = page.locator(".cron-card").first().getByRole("button", { name: "删除" });
  await remove.waitFor();
  await stopClock(page);
  const deleted = async () => (await daemon.requests("/api/*")).filter(({ method }) => method === "DELETE");
  const question = page.locator("[aria-modal=true]");
  // A browser clicks a button for Enter when the key goes down and for Space when it comes up, so
  // the two keys are tried apart.
  for (const key of ["Enter", "Space"]) {
    await remove.focus();
    // The first press opens the question. The others follow 300 ms apart and may reach a button in
    // it, where they must not count as a yes.
    for (let i = 0; i < 3; i++) {
      await page.keyboard.press(key);
      await page.clock.runFor(300);
    }
    await expect(question).toBeVisible();
    // Closing the question brings the page back to where it was, so the second key starts from the
    // same state.
    await page.keyboard.press("Escape");
    await expect(question).toHaveCount(0);
  }
  expect(await deleted()).toEqual([]);
  await remove.focus();
  await page.keyboard.press("Enter");
  // The counterpart: after 700 ms the same key does confirm, so the empty list above isn't due to
  // a question that can't be answered.
  await page.clock.runFor(700);
  await page.keyboard.press("Enter");
  await expect.poll(deleted).toHaveLength(1);
});

test("a press may come without a pointer, but a finger's never begins as it leaves", async ({ page }) => {
  await page.clock.install();
  await page.goto("/#/changelog");
  await page.locator(".page-body > *").first().waitFor();
  await stopClock(page);
  const pay = page.getByRole("button", { name: "付款", exact: true });
  // Sends made-up events straight to an element, so a test can leave out the pointerdown that a
  // real press begins with.
  const give = (target: Locator, ...types: string[]) =>
    target.evaluate((element, types) => {
      const press = { bubbles: true, cancelable: true, detail: 1, pointerType: "touch" };
      // The class has to fit the event. A MouseEvent takes no notice of pointerType, so the kind
      // of pointer is known from the pointerdown alone.
      for (const type of types)
        element.dispatchEvent(new (type === "pointerdown" ? PointerEvent : MouseEvent)(type, press));
    }, types);
  // Lets the button stand, presses it with mouse events alone and tells what was taken. Calls add
  // up: after taken(300) is refused, taken(1000) presses the same button again.
  const taken = async (stood: number) => {
    await page.clock.runFor(stood);
    await give(pay, "mousedown", "mouseup", "click");
    return page.evaluate(() => presses.splice(0).join());
  };
  await draw(page);
  expect(await taken(300)).toBe("");
  expect(await taken(1000)).toBe("付款");
  // The finger goes down before the button is drawn, so the click that follows ends a press that
  // began elsewhere. It is refused though the button has stood for a second by then. The next
  // press counts, so one pointerdown spoils no more than one press.
  await give(page.locator("body"), "pointerdown");
  await draw(page);
  expect(await taken(1000), "it came under the finger").toBe("");
  expect(await taken(1000)).toBe("付款");
});

/**
 * What each entry of LATE hands to the common test: a button that is already there, and the means
 * to let something new come beside it.
 */
interface Late {
  readonly button: Locator;
  /** The deed that its press sends off. */
  readonly deed: string;
  /**
   * Lets the news come. The page may show it later, when its own clock moves on.
   */
  readonly comes: () => Promise<unknown>;
  /**
   * Fails as long as the news isn't in sight, so it can be called again and again until it passes.
   */
  readonly isThere: () => Promise<unknown>;
}
/** What comes beside a button that has long stood there. */
const LATE: Record<string, (page: Page, daemon: Daemon) => Promise<Late>> = {
  async "another question of a scene"(page, daemon) {
    await page.goto("/#/chat/__vozud__");
    const id = await daemon.play("scenes.begin", { id: "scene-clients", script: "choosesTwice" });
    const question = page.locator(".scn-scope");
    await question.waitFor();
    const run = await (await page.request.get("/api/scenes/run", { params: id as { id: string } })).json();
    // Takes the real answer and changes one name, so that the page gets the same question with
    // other content.
    run.scope.clusters[0].who = "物业";
    return {
      button: question.getByRole("button", { name: "这次全处理" }),
      deed: "/api/scenes/run/scope",
      // This changes what the daemon will answer; the page sees it when it next asks, which the
      // steps of the clock bring about.
      comes: () => daemon.overrule({ path: "/api/scenes/run", method: "GET", body: run }),
      isThere: () => expect(question).toContainText("物业", SOON),
    };
  },
  async "a draft"(page, daemon) {
    await page.goto("/#/chat/__vozud__?conv=everything");
    // The answer is held back before the press that asks for it, so that the send button is there
    // while its text is still missing.
    await daemon.overrule({ path: "/api/a2a/dm-remind/*", method: "POST", held: true });
    await page.getByRole("button", { name: "一键回复" }).first().click();
    return {
      button: page.locator("#dmr-send"),
      deed: "/api/a2a/conversations/*",
      comes: () => daemon.release(),
      // Any one character will do: the field is empty until the draft has come.
      isThere: () => expect(page.locator("#dmr-text")).toHaveValue(/./, SOON),
    };
  },
  async "what is for sale"(page, daemon) {
    await page.goto("/#/brivora-bill");
    // Held before the press as well, so the way to pay stands there before the packages do.
    await daemon.overrule({ path: "/api/brivora/packages", held: true });
    await page.getByRole("button", { name: "充值", exact: true }).click();
    return {
      button: page.getByRole("button", { name: "微信支付" }),
      deed: "/api/brivora/checkout",
      comes: () => daemon.release(),
      isThere: () => expect(page.getByText("充值到账").first()).toBeVisible(SOON),
    };
  },
  async "another matter in a group"(page, daemon) {
    await page.goto("/#/matters");
    const proposal = page.locator(".matter-proposal");
    await proposal.waitFor();
    const list = await (await page.request.get("/api/matters/list")).json();
    // Another first item in an otherwise equal list: the button stays the same, but what it would
    // agree to doesn't.
    list.groups[0].items[0] = "卖掉老房子";
    return {
      button: proposal.getByRole("button", { name: "归组" }),
      deed: "/api/matter-groups/*",
      comes: () => daemon.overrule({ path: "/api/matters/list", body: list }),
      isThere: () => expect(proposal).toContainText("卖掉老房子", SOON),
    };
  },
};
/**
 * Named above before it is set, which works because those functions run inside the tests, after
 * the whole module has been read. The short limit ends a vain look soon, so that the clock can
 * take its next step.
 */
const SOON = { timeout: 500 };

test.describe("on the phone", () => {
  test.use(phone);

  for (const [what, prepare] of Object.entries(LATE))
    test(`${what} that comes late is read before a press answers it`, async ({ page, daemon }) => {
      await page.clock.install();
      const { button, deed, comes, isThere } = await prepare(page, daemon);
      await stopClock(page);
      await page.clock.runFor(1000);
      // Measured before the news comes, like the place a finger is already aiming at.
      const { x, y } = (await button.boundingBox())!;
      await comes();
      await expect(async () => {
        await page.clock.runFor(100);
        await isThere();
      }).toPass();
      const sent = async () => {
        await laterAnswer(page);
        return (await daemon.requests(deed)).filter(({ method }) => method === "POST");
      };
      // Counted first, because preparing may already have sent requests that match.
      const before = (await sent()).length;
      // The button itself has stood for over a second, but the text beside it is new, so this tap
      // must send nothing. After 700 ms more the same button sends exactly one request.
      await page.touchscreen.tap(x + 9, y + 9);
      expect(await sent()).toHaveLength(before);
      await page.clock.runFor(700);
      await button.tap();
      await expect.poll(sent).toHaveLength(before + 1);
    });

  test("a double tap opens a sheet and leaves it open, also where each half counts as the first", async ({
    page,
  }) => {
    await page.goto("/#/me");
    const owner = page.getByRole("button", { name: "阿澄" });
    await owner.waitFor();
    // Both halves run in one go inside the page, each with a detail of 1, where a browser would
    // normally count the second click as 2.
    await owner.evaluate((button) => {
      const { x, y } = button.getBoundingClientRect();
      const place = { bubbles: true, cancelable: true, clientX: x + 9, clientY: y + 9 };
      for (let half = 0; half < 2; half++) {
        // Looked up anew for each half, because the first may already have put the sheet under the
        // finger.
        const target = document.elementFromPoint(place.clientX, place.clientY)!;
        target.dispatchEvent(new PointerEvent("pointerdown", { ...place, pointerType: "touch" }));
        target.dispatchEvent(new MouseEvent("click", { ...place, detail: 1 }));
      }
    });
    await expect(page.locator(".m-sheet")).toBeVisible();
  });

  test("an answer takes the tap that ends the typing", async ({ page, daemon }) => {
    await page.goto("/#/chat/__vozud__");
    const answer = page.getByRole("button", { name: "先放着" });
    await answer.waitFor();
    await page.locator("#m-screen textarea[data-draft-key]").tap();
    // The head line is hidden while someone types. The next tap ends the typing and brings it
    // back, which may shift the page under the finger, yet the answer has to count.
    await expect(page.locator(".m-head-line")).toBeHidden();
    await answer.tap();
    await expect
      .poll(() => daemon.requests("/api/autonomy/chat"))
      .toContainEqual(expect.objectContaining({ body: expect.objectContaining({ body: "先放着" }) }));
    await expect(page.locator(".m-head-line")).toBeVisible();
  });

  test("a whole word that was put in at once can be sent at once", async ({ page }) => {
    await page.goto("/#/chat/__vozud__");
    const field = page.locator("#m-screen textarea[data-draft-key]");
    await field.waitFor();
    await field.tap();
    // No clock is installed in this test, so these pauses pass in real time.
    await page.waitForTimeout(500);
    // Puts the word in with an input event and no key presses, as a keyboard with suggestions may
    // do.
    await page.keyboard.insertText("好的");
    const { x, y } = (await page.getByRole("button", { name: "发送" }).boundingBox())!;
    await page.waitForTimeout(200);
    await page.touchscreen.tap(x + 10, y + 10);
    // The field is emptied when the word has been sent; had the tap been refused, the word would
    // still be there.
    await expect(field).toHaveValue("");
  });
});
