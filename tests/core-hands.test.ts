// Hands as people have them: the mouse moves a little as it clicks, and keys are pressed to read on, wherever the focus was left.

import type { Locator, Page } from "@playwright/test";
import { expect, laterAnswer, test } from "./panel";

/**
 * A conversation in which the owner can't write, so no composer is there to take the keys.
 */
const SHUT = "#/chat/linwan0000000000000000";

/** Presses in the middle of it, and lets go so far beside it. */
async function clickMoving(page: Page, control: Locator, by: number): Promise<void> {
  // The mouse works with positions in the window and scrolls nothing into view by itself, unlike a
  // click on a locator. So the box is measured only after the scrolling.
  await control.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await control.boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  // Several small moves, as from a hand, so that whatever listens for dragging hears more than a
  // single jump.
  await page.mouse.move(x + width / 2 + by, y + height / 2, { steps: 4 });
  await page.mouse.up();
}

test("a click counts though the mouse moves a little", async ({ page }) => {
  // Covers whichever view the clicked thing opens, so the same check serves pictures and
  // attachments.
  const viewer = page.locator(".fv-body, .img-view, [aria-modal=true]").first();
  for (const by of [1, 4, 8]) {
    await page.goto("/#/chat/__vozud__");
    for (const thing of [".cimg-cell", "a.catt-in"]) {
      await clickMoving(page, page.locator(`#vozud-body ${thing}`).first(), by);
      await expect(viewer, `${thing} by ${by} px`).toBeVisible();
      await page.keyboard.press("Escape");
      // The view has to be gone before the next thing is clicked, or it would pass for the one
      // that this click should open.
      await expect(viewer).toHaveCount(0);
    }
    await clickMoving(page, page.locator("#wx-rows .ava-img").first(), by);
    await expect(page, `a photo by ${by} px`).toHaveURL(/#\/chat\/linwan/);
    await clickMoving(page, page.locator("#nav-scenes"), by);
    await expect(page, `the menu by ${by} px`).toHaveURL(/#\/scenes$/);
  }
  await page.goto("/#/chat/__vozud__");
  await clickMoving(page, page.locator("#vozud-body .cimg-cell").first(), 150);
  await expect(viewer, "what is taken elsewhere isn't clicked").toHaveCount(0);
  await clickMoving(page, page.locator("#nav-scenes"), 40);
  // The address is right from the start, so the check below would succeed at once. Something has
  // to be awaited first to give a wrong move the time to show.
  await laterAnswer(page);
  await expect(page, "nor are words along which the mouse is dragged").toHaveURL(/#\/chat\/__vozud__$/);
});

/**
 * Lives in the page, where draw puts it on globalThis; the onclick in the markup and the evaluate
 * at the end both find it there.
 */
declare const pressed: string[];

test("a button that is drawn anew while it is held is pressed", async ({ page }) => {
  await page.goto("/#/changelog");
  await page.locator(".page-body > *").first().waitFor();
  const cases = [
    { what: "drawn anew", counts: true },
    { what: "moved by that", space: 60, counts: true },
    { what: "left before it is let go", by: 100, counts: false },
    { what: "for good", mark: "data-for-good", counts: false },
  ];
  for (const { what, space = 0, by = 0, mark = "", counts } of cases) {
    // Setting innerHTML makes a new button each time. When the mouse goes down on one element and
    // up on another, the browser sends no click to either, so the panel has to see to it that the
    // press counts. The list is emptied as well, so it holds only what came after the last
    // drawing.
    const draw = (before: number) =>
      page.evaluate(
        ([before, mark]) => {
          document.getElementById("page-body")!.innerHTML =
            `<p style="padding-left: ${before}px"><button type="button" onclick="pressed.push('停')" ${mark}>停</button></p>`;
          Object.assign(globalThis, { pressed: [] });
        },
        [before, mark] as const,
      );
    await draw(0);
    const { x, y } = (await page.getByRole("button", { name: "停" }).boundingBox())!;
    await page.mouse.move(x + 5, y + 5);
    await page.mouse.down();
    // Between down and up. With a space of 60 the new button starts 60 px further right, so the
    // pointer, 5 px inside the old one, is no longer over it, and the press counts all the same.
    await draw(space);
    await page.mouse.move(x + 5 + by, y + 5);
    await page.mouse.up();
    // Exactly one entry: a press that is passed on by the panel and also clicked by the browser
    // would give two.
    expect(await page.evaluate(() => pressed), what).toHaveLength(counts ? 1 : 0);
  }
});

test.describe("in a low window", () => {
  test.use({ viewport: { width: 1280, height: 520 } });

  const top = (page: Page, area: string) => page.locator(area).evaluate((one) => one.scrollTop);

  test("the keys that scroll move what is read, however it was opened", async ({ page }) => {
    // Some pages are filled only after a moment. A key pressed while there is nothing to scroll
    // would be lost, so reads waits for at least 40 px of overflow first.
    const isLong = (area: string) =>
      page.locator(area).evaluate((one) => one.scrollHeight > one.clientHeight + 40);
    const reads = async (way: string, area: string, key: string) => {
      await expect.poll(() => isLong(area)).toBe(true);
      await page.keyboard.press(key);
      await expect.poll(() => top(page, area), `${way}, ${key}`).toBeGreaterThan(0);
    };
    for (const key of ["PageDown", "End", "ArrowDown", "Space", "Control+End", "Meta+ArrowDown"]) {
      // Starting on another page makes the click in the menu a real change of page, and leaves the
      // focus on the menu, outside of what is to be scrolled.
      await page.goto("/#/wiki");
      await page.locator("#nav-scenes").click();
      await reads("by the menu", ".page-scroll", key);
    }
    await page.reload();
    await reads("after a reload", ".page-scroll", "PageDown");
    await page.goto("/#/chat/g_bookclub000000000000000000000000");
    await page.getByRole("button", { name: "群设置" }).click();
    await page.locator("#drawer").getByRole("button", { name: "公告与座席" }).click();
    await reads("in a drawer", "#drawer-body", "PageDown");

    await page.goto(`/${SHUT}`);
    // This conversation opens at its end, so here the key has to lead up, and the position is
    // compared with where it started instead of with 0.
    await expect(page.locator("#a2a-body .wx-row").last()).toBeInViewport();
    const end = await top(page, "#a2a-body");
    await page.keyboard.press("PageUp");
    await expect.poll(() => top(page, "#a2a-body"), "where nobody can write").toBeLessThan(end);
  });

  test("whoever has chosen by mouse reads on by key, and by keyboard one chooses as ever", async ({
    page,
  }) => {
    await page.goto("/#/changelog");
    await page.locator(".page-body > *").first().waitFor();
    // Each field comes with a key that would both change it and scroll the page, so the two
    // meanings compete.
    const fields = {
      "a list": ['<select id="field"><option>1<option selected>2<option>3</select>', "ArrowDown"],
      "one of several": [
        '<input type="radio" name="one" id="field" checked><input type="radio" name="one">',
        "ArrowDown",
      ],
      "a switch": ['<input type="checkbox" id="field">', "Space"],
    } as const;
    for (const [what, [markup, key]] of Object.entries(fields)) {
      await page.evaluate((markup) => {
        document.getElementById("page-body")!.innerHTML =
          `<button type="button">before</button>${markup}<div style="height: 2000px">`;
      }, markup);
      const field = page.locator("#field");
      // Value and checked together serve all three: the list changes its value, from 2 to 3, while
      // the other two keep theirs and change checked.
      const state = () => field.evaluate((one: HTMLInputElement) => `${one.value} ${one.checked}`);
      await field.click();
      // The click has opened the list. Escape closes it without a choice, or the arrow would move
      // within the open list.
      if (what === "a list") await page.keyboard.press("Escape");
      // Read after the click, since that by itself turns the switch on. Only what the key does
      // from here on is compared.
      const chosen = await state();
      await page.keyboard.press(key);
      await expect.poll(() => top(page, ".page-scroll"), what).toBeGreaterThan(0);
      expect(await state(), what).toBe(chosen);

      // From the button before it, Tab moves the focus into the field by keyboard. The same key
      // must now change the field, as those who use no mouse depend on it.
      await page.getByRole("button", { name: "before" }).focus();
      await page.keyboard.press("Tab");
      await expect(field).toBeFocused();
      await page.keyboard.press(key);
      expect(await state(), `${what}, by keyboard`).not.toBe(chosen);
    }
  });
});

test("keys that scroll don't lead out of an open menu", async ({ page }) => {
  await page.goto("/#/chat/__vozud__");
  await page.locator("#vozud-body .ma-bubble").first().waitFor();
  const more = page.locator("#pcrail-more-btn");
  await more.press("Enter");
  await page.keyboard.press("ArrowDown");
  // The arrow would scroll the page if the menu were shut. Here it must neither do that by taking
  // the focus away nor close the way into the menu, which Tab then takes.
  await expect(more).toBeFocused();
  await page.keyboard.press("Tab");
  await page.keyboard.press("ArrowDown");
  await expect(page.locator("#pcrail-more-pop a").first()).toBeFocused();
});

test("who selects all has what they read, and nobody else's words", async ({ page }) => {
  const all = async () => {
    await page.keyboard.press("ControlOrMeta+A");
    return page.evaluate(() => String(getSelection()).trim());
  };
  await page.goto(`/${SHUT}`);
  await expect(page.locator("#a2a-body .wx-row").last()).toBeInViewport();
  const said = await all();
  expect(said).toContain("周六的路线");
  // These words stand elsewhere in the panel, and the browser's own select all would take them in
  // too.
  expect(said).not.toContain("我的分身");

  await page.goto("/#/chat/__vozud__");
  const message = page.locator("#vozud-body .ma-bubble").first();
  await message.click({ button: "right", position: { x: 20, y: 12 } });
  await page.getByRole("menuitem", { name: "放大阅读" }).click();
  const words = await page.locator(".pc-read-text").innerText();
  // The conversation is still there behind the reading view, so equality shows that nothing of it
  // was selected along.
  expect(await all()).toBe(words.trim());
  await page.keyboard.press("Escape");

  const composer = page.locator("#vozud-input");
  await composer.fill("一句话");
  await composer.press("ControlOrMeta+A");
  // Typing replaces what is selected, so a bare "a" is left only if the whole text of the field
  // was. With the selection elsewhere, the sentence would still be there.
  await page.keyboard.type("a");
  await expect(composer, "in a field it is its text").toHaveValue("a");
});

test.describe("on a tablet", () => {
  const lying = { width: 1180, height: 820 };
  const upright = { width: 820, height: 1180 };
  test.use({ viewport: lying, hasTouch: true, isMobile: true });

  test("what was read is in sight when it is turned, and has room", async ({ page, daemon }) => {
    const words = "每晚不超过四十分钟，做完请家长签字，第二天早上交给组长。".repeat(6);
    const body = Array.from({ length: 60 }, (_, i) => `第 ${i} 条：${words}`).join("\n\n");
    await daemon.play("chat.say", { body, fast: true });
    await page.goto("/#/chat/__vozud__");
    const conversation = page.locator("#vozud-body");
    const read = page.getByText("第 40 条");
    await read.evaluate((line) => line.scrollIntoView());
    // Nobody turns it within the same tenth of a second.
    await page.waitForTimeout(300);
    // Narrower columns break the long paragraphs into more lines, so everything above the 40th
    // grows and an unchanged scrollTop would show an earlier one. The last size is the first
    // again, which checks the way back too.
    for (const size of [upright, { width: 590, height: 820 }, lying]) {
      await page.setViewportSize(size);
      await expect(read, `${size.width} px`).toBeInViewport();
      const { width } = (await conversation.boundingBox())!;
      expect(width, `${size.width} px`).toBeGreaterThan(size.width * 0.5);
    }
  });

  test("a finger that rests on a message brings its menu, though the browser asks for none", async ({
    page,
    context,
  }) => {
    await page.goto("/#/chat/__vozud__");
    const message = page.locator("#vozud-body").getByText("补好了");
    // Playwright's own touch support only taps. To rest or slide a finger, the events are sent
    // through the browser's devtools protocol, which ties this test to Chromium.
    const devtools = await context.newCDPSession(page);
    const touch = (
      type: "touchStart" | "touchMove" | "touchEnd",
      ...touchPoints: { x: number; y: number }[]
    ) => devtools.send("Input.dispatchTouchEvent", { type, touchPoints });
    const menu = page.getByRole("menu");
    // The finger that slides 30 px comes first, while no menu is open yet; the one that trembles
    // by 4 px leaves its menu open for the tap below.
    for (const { by, opens } of [
      { by: 30, opens: false },
      { by: 4, opens: true },
    ]) {
      // Measured anew each time, as the sliding finger may have scrolled the conversation.
      const { x, y } = (await message.boundingBox())!;
      await touch("touchStart", { x: x + 9, y: y + 9 });
      await touch("touchMove", { x: x + 9, y: y + 9 + by });
      await page.waitForTimeout(700);
      await touch("touchEnd");
      await expect(menu, `${by} px`).toHaveCount(opens ? 1 : 0);
    }
    await page.getByRole("menuitem", { name: "引用" }).tap();
    await expect(page.locator(".pc-quote")).toContainText("补好了");
  });
});
