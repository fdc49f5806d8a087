// A conversation follows its newest message, unless its owner has scrolled away.

import type { Page } from "@playwright/test";
import { withModules } from "./modules";
import { expect, test } from "./panel";

/**
 * These exist in the browser only, so modules can be used just inside functions that run in the
 * page. Such functions are sent over as text and see nothing of the test's own variables except
 * what is passed to them.
 */
declare const modules: typeof import("../web/core/scrolling/follow") &
  typeof import("../web/core/markup") &
  typeof import("../web/core/page") &
  typeof import("../web/core/input/typing");

/** A conversation of tall rows over a composer, as it is when somebody has just opened it. */
test.beforeEach(async ({ page }) => {
  await withModules(page, "core/scrolling/follow", "core/markup", "core/page", "core/input/typing");
  await page.goto("/#/changelog");
  // The first move of a mouse counts as none: it comes from nowhere.
  await page.mouse.move(0, 0);
  await page.evaluate(() => {
    // Twenty rows of 100 px make at least 2000 px in an area lower than 600, so there is plenty to
    // scroll, and 300 px up is still far from the top.
    const rows = Array.from({ length: 20 }, () => modules.html`<p style="height:100px">行</p>`);
    const conversation = modules.html`<div style="display:flex;flex-direction:column;height:600px">
      <div id="area" style="flex:1;overflow:auto">${rows}</div><textarea id="box" rows="1"></textarea></div>`;
    // Ends the page that stands there, which might still draw.
    modules.viewRouteBegin();
    modules.draw(modules.$view(), conversation);
    const area = document.getElementById("area")!;
    // Snapshot and apply with no change in between put the conversation at its end, where every
    // test here starts.
    modules.chatScrollApply(area, modules.chatScrollSnap(area, false));
  });
});

/** How far the last message is out of sight, in pixels. */
const below = (page: Page) =>
  page.evaluate(() => {
    const area = document.getElementById("area")!;
    // 0 means that the end is in sight. With a content of 2000 px, a view of 560 and a scrollTop
    // of 1140, 300 px are left below. Rounded, because scrollTop may be a fraction and would then
    // miss 0 by a hair.
    return Math.round(area.scrollHeight - area.scrollTop - area.clientHeight);
  });

/** Scrolls as with the scroll bar: how a turn of the wheel arrives depends on how busy the machine is. */
async function scrollTo(page: Page, left: number): Promise<void> {
  // The listener may be added after the position is set, since the browser sends the scroll event
  // only with a later frame. The position must really change, though: without a change no event
  // comes and this waits until the test times out.
  await page.evaluate((left) => {
    const area = document.getElementById("area")!;
    area.scrollTop = area.scrollHeight - area.clientHeight - left;
    return new Promise((resolve) => area.addEventListener("scroll", resolve, { once: true }));
  }, left);
}

/** Whoever follows does so in the next frame. */
const settled = (page: Page) =>
  page.evaluate(async () => {
    // One frame would do for following; the others leave room for what that sets off. Needed where
    // a test shows that nothing moved, as polling for that would succeed at once.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  });

/** What may happen below the owner's eyes while they read. */
const changes: Record<string, (page: Page) => Promise<void>> = {
  "a message arrives": (page) =>
    page.evaluate(() => {
      const area = document.getElementById("area")!;
      // Taken before the message is added: afterwards a reader who was at the end would look like
      // one who is 300 px above it.
      const before = modules.chatScrollSnap(area, true);
      area.append(modules.element(modules.html`<p style="height:300px">新</p>`));
      modules.chatScrollApply(area, before);
    }),
  "a message grows": (page) =>
    page.evaluate(() => {
      // Nothing tells the scrolling code of this change, which has to notice the new height by
      // itself.
      const last = document.querySelector<HTMLElement>("#area > :last-child")!;
      last.style.height = `${last.offsetHeight + 300}px`;
    }),
  "the keyboard opens": (page) =>
    page.evaluate(() => {
      const page = document.getElementById("area")!.parentElement!;
      // The area is the part that gives way in the column, so it loses the whole 200 px. Two
      // rounds bring the page from 600 to 400 and then to 200 px.
      page.style.height = `${page.offsetHeight - 200}px`;
    }),
  "the composer grows": async (page) => {
    await page.locator("#box").fill("一\n二\n三\n四");
    // Nothing in this markup calls chatAutoGrow when the text changes, so the test does it.
    await page.evaluate(() => modules.chatAutoGrow(document.querySelector<HTMLTextAreaElement>("#box")!));
  },
};

for (const [name, change] of Object.entries(changes)) {
  test(`${name}: it follows`, async ({ page }) => {
    await change(page);
    await expect.poll(() => below(page)).toBe(0);
    // Once more, because following scrolls too: if that were taken for the owner scrolling away,
    // only the first change would be followed.
    await change(page);
    await expect.poll(() => below(page)).toBe(0);
  });

  for (const [place, left] of Object.entries({ "further up": 300, "half a line up": 12 }))
    test(`${name}: a reader ${place} stays where they are until they come back`, async ({ page }) => {
      await scrollTo(page, left);
      // The position is compared and not the distance to the end, which grows with the change even
      // when the reader stays put.
      const top = await page.evaluate(() => document.getElementById("area")!.scrollTop);
      await change(page);
      await settled(page);
      expect(await page.evaluate(() => document.getElementById("area")!.scrollTop)).toBe(top);

      await scrollTo(page, 0);
      await change(page);
      await expect.poll(() => below(page)).toBe(0);
    });
}

test("whoever writes in a message keeps their words in sight, and is followed again afterwards", async ({
  page,
}) => {
  await page.evaluate(() => {
    const letter = modules.html`<p><textarea aria-label="信" rows="4"></textarea></p>`;
    document.getElementById("area")!.append(modules.element(letter));
  });
  // The letter has to be in sight before it is clicked. Otherwise Playwright would scroll to it,
  // and that would count as scrolling away.
  await expect.poll(() => below(page)).toBe(0);
  await page.getByLabel("信").click();
  // Three messages of 300 px are 900 px, more than the area is high, so the letter would be out of
  // sight if they were followed.
  for (let messages = 0; messages < 3; messages++) await changes["a message arrives"]!(page);
  await settled(page);
  await expect(page.getByLabel("信")).toBeInViewport({ ratio: 0.9 });
  // Back at the end they read on there, with the cursor still in the letter.
  await scrollTo(page, 0);
  await changes["a message arrives"]!(page);
  await expect.poll(() => below(page)).toBe(0);
});

test("whoever comes back down to the last message is followed, though some blank is left below it", async ({
  page,
}) => {
  await scrollTo(page, 300);
  // It is the direction that counts: 60 px from the end is followed when reached from above, while
  // a reader who went just 12 px up from the end is left alone.
  await scrollTo(page, 60);
  await changes["a message grows"]!(page);
  await expect.poll(() => below(page)).toBe(0);
});

test("whoever has come back down reads on where they are, whatever they press or leave", async ({ page }) => {
  await page.evaluate(() => {
    const answer = modules.html`<p style="height:100px">办吗？<button type="button" data-for-good>好</button></p>`;
    // The third row from the end gets the question, so that it is in sight when 60 px are left
    // below.
    modules.draw(document.getElementById("area")!.children[17]!, answer);
  });
  const row = page.getByText("行").nth(-3);
  const hands = {
    click: () => row.click(),
    "right click": () => row.click({ button: "right" }),
    "select a word": () => row.dblclick(),
    "leave an answer": async () => {
      await page.getByRole("button", { name: "好" }).hover();
      await page.mouse.move(0, 0);
    },
  };
  await page.clock.install();
  for (const [what, does] of Object.entries(hands)) {
    // Each round goes up and comes down again, so that it starts from the same state whatever the
    // hand before it did.
    await scrollTo(page, 300);
    await scrollTo(page, 60);
    await does();
    // A minute lets run out whatever timer the press or the hover may have started. None of them
    // may end in a jump to the end, so exactly 60 px must be left.
    await page.clock.fastForward(60_000);
    expect(await below(page), what).toBe(60);
  }
});

/** The panel hears of the scrolling only after what comes with it. */
const meanwhile: Record<string, (area: HTMLElement) => void> = {
  "the composer grows": (area) => {
    area.scrollTop -= 500;
    document.getElementById("box")!.style.height = "80px";
  },
  "the composer shrinks": (area) => {
    area.scrollTop -= 500;
    document.getElementById("box")!.style.height = "10px";
  },
  "earlier messages are drawn": (area) => {
    area.scrollTop -= 500;
    // The distance from the top of the view to the end of the content stays the same when
    // something is added above. With 2000 px of content and a scrollTop of 940 it is 1060; 400 px
    // more above give 2400 - 1060 = 1340, and the same rows are in sight.
    const below = area.scrollHeight - area.scrollTop;
    area.prepend(modules.element(modules.html`<p style="height:400px">早</p>`));
    modules.panelScrolls(area, area.scrollHeight - below);
  },
};

for (const [name, change] of Object.entries(meanwhile))
  test(`whoever scrolls up just as ${name} stays there`, async ({ page }) => {
    // Runs in one go in the page, so the owner's scrolling and the change beside it are both done
    // before any scroll event is sent.
    await page.locator("#area").evaluate(change);
    await settled(page);
    await changes["a message grows"]!(page);
    await settled(page);
    // 500 px up and 300 px of growth make about 800, give or take what the composer's new height
    // takes or gives. Someone who was followed would be at 0.
    expect(await below(page)).toBeGreaterThan(700);
  });

test("a thumb that pulls back trembles, and isn't followed for that", async ({ page }) => {
  const moved = await page.evaluate(async () => {
    const area = document.getElementById("area")!;
    const last = document.querySelector<HTMLElement>("#area > :last-child")!;
    // The scroll event comes with the frame, and the timer after it lets the handlers of that
    // frame finish, so that each change is dealt with before the next.
    const next = async (change: () => void) => {
      change();
      await new Promise(requestAnimationFrame);
      await new Promise((resolve) => setTimeout(resolve));
    };
    const grow = () => (last.style.height = `${last.offsetHeight + 24}px`);
    for (let line = 0; line < 9; line++) await next(grow);
    // 27 px up and then 1 px down, all while lines of 24 px arrive. By direction alone the last
    // pixel would look like coming back to the end; the three lines after it must not move the
    // view at all.
    for (const by of [-9, -9, -9, 1]) await next(() => (area.scrollTop += by));
    const { scrollTop } = area;
    for (let line = 0; line < 3; line++) await next(grow);
    return area.scrollTop - scrollTop;
  });
  expect(moved).toBe(0);
});

test("what becomes shorter moves a reader at the end, who is followed all the same", async ({ page }) => {
  // When the last row shrinks, from 100 to 40 px or from 400 to 90, the browser has to lower
  // scrollTop itself. That arrives as scrolling up, yet the owner did nothing and must still be at
  // the end.
  for (const height of [40, 400, 90, 500]) {
    await page.evaluate((height) => {
      document.querySelector<HTMLElement>("#area > :last-child")!.style.height = `${height}px`;
    }, height);
    await settled(page);
    expect(await below(page)).toBe(0);
  }
});

test("what is pressed stays below the pointer until it is let go", async ({ page }) => {
  const grow = changes["a message grows"]!;
  const pressed = page.getByText("行").nth(-3);
  await pressed.hover();
  await page.mouse.down();
  // Following would shift the row up by the 300 px that the message grows, and the button would be
  // let go over something else.
  const before = await pressed.boundingBox();
  await grow(page);
  await settled(page);
  expect(await pressed.boundingBox()).toEqual(before);
  await page.mouse.up();
  await expect.poll(() => below(page)).toBe(0);

  // Installed only now, as the first half runs in real time. This press never gets its mouse up,
  // as when the button is let go outside the window, and after a minute it no longer holds
  // anything back.
  await page.clock.install();
  await page.mouse.down();
  await grow(page);
  await page.clock.fastForward(60_000);
  await expect.poll(() => below(page), "nobody has heard of the end of this press").toBe(0);
});

test("a card stays where it is while its owner is about to press what holds for good", async ({ page }) => {
  await page.evaluate(() => {
    const card = modules.html`<p data-about="letter" style="height:100px">付 8,000 元<button type="button" data-for-good>发</button></p><p style="height:100px">好</p>`;
    // As in the panel.
    document.getElementById("area")!.style.overflowAnchor = "none";
    modules.draw(document.getElementById("area")!, card);
    for (let i = 0; i < 8; i++)
      document.getElementById("area")!.prepend(modules.element(modules.html`<p style="height:100px">行</p>`));
  });
  await expect.poll(() => below(page)).toBe(0);
  const pay = page.getByRole("button", { name: "发", exact: true });
  await pay.hover();
  const before = await pay.boundingBox();
  const grow = changes["a message grows"]!;
  await grow(page);
  // What stands above it has loaded late.
  await page.evaluate(async () => {
    // From 100 to 412 px above the card: it keeps its place only if scrollTop rises by the same
    // 312. The browser's own scroll anchoring is switched off above, so the panel has to do this.
    document.querySelector<HTMLElement>("#area > :first-child")!.style.height = "412px";
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  });
  expect(await pay.boundingBox()).toEqual(before);
  // Just the 300 px by which the last row grew are left; the growth above the card has been evened
  // out and adds nothing here.
  expect(await below(page)).toBe(300);
  await page.mouse.move(0, 0);
  await expect.poll(() => below(page), "then it goes on").toBe(0);

  await page.clock.install();
  await pay.hover();
  await grow(page);
  // A mouse that doesn't move again sends no event on which the hold could end, so time has to end
  // it.
  await page.clock.fastForward(60_000);
  await expect.poll(() => below(page), "also when the mouse is left lying there").toBe(0);
});

test("whoever has answered, or goes to the end, sees what comes then", async ({ page }) => {
  await page.evaluate(() => {
    const asks = (id: string) =>
      modules.html`<p id="${id}" style="height:100px">办吗？<button type="button" data-for-good onclick="void this">好</button></p>`;
    const rows = Array.from({ length: 8 }, () => modules.html`<p style="height:100px">行</p>`);
    modules.draw(document.getElementById("area")!, modules.html`${asks("first")}${rows}${asks("last")}`);
  });
  const grow = changes["a message grows"]!;
  const answer = page.locator("#last button");
  await answer.hover();
  await grow(page);
  await expect.poll(() => below(page)).toBe(300);
  // Going to the end is a clear wish and outweighs the pointer, which still lies where the button
  // was. Without that, the next growth would again leave 300 px below.
  await page.evaluate(() => modules.chatStickBottom(document.getElementById("area")!));
  await grow(page);
  await expect.poll(() => below(page), "the mouse only lies there").toBe(0);

  // The row has grown twice, from 100 to 700 px, which is more than the area shows. At its old
  // height the button at its top is in sight again.
  await page.locator("#last").evaluate((row) => (row.style.height = "100px"));
  await answer.hover({ position: { x: 3, y: 3 } });
  // Otherwise Playwright scrolls to try it elsewhere, and whoever scrolls up isn't followed.
  await expect(answer).toBeEnabled();
  await answer.click();
  // An earlier question has an answer in the same words.
  await page.evaluate(() => document.querySelector("#last button")!.remove());
  // The pointer hasn't moved since the click. That the answer was given has to end the hold, and
  // the button of the first question, with the same words, mustn't be taken for the one that was
  // pressed.
  await grow(page);
  await expect.poll(() => below(page)).toBe(0);
});
