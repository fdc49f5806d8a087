// The interface kit in a page like those that the Vozud writes for its apps: plain markup, plain selects.

import type { ElementHandle, Locator, Page } from "@playwright/test";
import { expect, test } from "./panel";

/**
 * Each select stands for one case. The first has a placeholder, a group, a disabled option and a
 * hidden one; `taste` sits inside its label and has a tabindex of 3; `many` and `native` are to
 * stay without a trigger; `none` has nothing to choose.
 */
const FORM = `
  <form id="f">
    <label for="city">城市</label>
    <select id="city" data-placeholder="随便哪里">
      <option value="bj">北京</option>
      <option value="sh">上海</option>
      <optgroup label="南方" id="south">
        <option value="gz">广州</option>
        <option value="sz" disabled>深圳</option>
      </optgroup>
      <option value="hidden" hidden>藏起来的</option>
      <option value="cd">成都</option>
    </select>
    <label>口味 <select name="taste" tabindex="3"><option>Mild</option><option>Medium</option><option>Hot</option></select></label>
    <select id="many" multiple><option>一</option></select>
    <select id="native" data-cf-native title="原样"><option>一</option></select>
    <select id="none" aria-label="空的" data-placeholder="还没有可选的"></select>
    <button type="reset">重来</button>
  </form>
  <div id="box"></div>`;

/** Opens a page of an app with this in its body; `said` collects the events of its selects. */
async function open(page: Page, body = FORM, head = '<script src="/assets/quazel-ui.js" defer></script>') {
  const text = `<!doctype html><html lang="zh"><head><meta name="viewport" content="width=device-width">${head}</head><body class="cf-app">${body}</body></html>`;
  // This must be set before `goto`, which then gets the text from here. The pattern takes only the
  // page's own address, so the requests under `/assets/` go on as usual.
  await page.route("**/apps/sample/ui/", (route) =>
    route.fulfill({ contentType: "text/html; charset=utf-8", body: text }),
  );
  await page.goto("/apps/sample/ui/");
  // `goto` has waited for the load event, so deferred scripts have run before these listeners
  // exist. Both events bubble, so one listener each on the window is enough. A new `open` starts
  // with a new array.
  await page.evaluate(() => {
    const said: string[] = [];
    Object.assign(window, { said });
    for (const name of ["input", "change"])
      addEventListener(name, (event) => said.push(`${name} ${(event.target as HTMLSelectElement).value}`));
  });
}

/**
 * `splice(0)` empties the array as it reads it, so each call returns just the events since the
 * last one.
 */
const said = (page: Page) => page.evaluate(() => (window as unknown as { said: string[] }).said.splice(0));
/**
 * A string matches a part of the name, so 谁 also finds a trigger whose name goes on with the
 * chosen option.
 */
const trigger = (page: Page, name: string | RegExp): Locator => page.getByRole("button", { name });
const list = (page: Page) => page.locator(".cf-select-pop");

test("a choice reaches the page as if its own select had changed", async ({ page }) => {
  await open(page);
  await trigger(page, "城市：北京").click();
  // Options of a group stand in line with the others. The disabled one is listed, the hidden one
  // isn't.
  await expect(list(page).getByRole("option")).toHaveText(["北京", "上海", "广州", "深圳", "成都"]);
  // `force` skips Playwright's wait for an enabled element, which a disabled option would never
  // pass. The click must leave the list open.
  await list(page).getByRole("option", { name: "深圳" }).click({ force: true });
  await expect(list(page)).toBeVisible();
  await list(page).getByRole("option", { name: "广州" }).click();
  await expect(list(page)).toHaveCount(0);
  await expect(trigger(page, "城市：广州")).toBeFocused();
  // `said` wasn't read before, so this exact pair also shows that the click on the disabled option
  // sent nothing.
  expect(await said(page)).toEqual(["input gz", "change gz"]);

  // Choosing what is chosen already closes the list without any event, as a native select does.
  await trigger(page, "城市：广州").click();
  await list(page).getByRole("option", { name: "广州" }).click();
  expect(await said(page)).toEqual([]);

  // Resetting a form sends neither `input` nor `change` to its controls, so a trigger that only
  // listened to those would still say 广州.
  await page.getByRole("button", { name: "重来" }).click();
  await expect(trigger(page, "城市：北京")).toBeVisible();
  for (const id of ["many", "native"]) await expect(page.locator(`#${id} + .cf-select`)).toHaveCount(0);
  await trigger(page, "空的：还没有可选的").click();
  await expect(list(page)).toHaveCount(0);
});

test("the page's own code is followed at once", async ({ page }) => {
  await open(page);
  const city = page.locator("#city + .cf-select");
  // A step has a name, a change made inside the page and a check made from the test. The first
  // function is sent to the browser, so it can use only its argument and the page's globals. The
  // steps build on each other: "removed" looks for the text that "renamed" has set.
  const steps: [string, (select: HTMLSelectElement) => void, () => Promise<void>][] = [
    ["value", (s) => void (s.value = "sh"), () => expect(city).toHaveText("上海")],
    ["selectedIndex", (s) => void (s.selectedIndex = -1), () => expect(city).toHaveText("随便哪里")],
    [
      "renamed",
      (s) => {
        // The step before left nothing chosen. Without this line the new name of the first option
        // wouldn't show on the trigger.
        s.value = "bj";
        s.options[0]!.text = "北平";
      },
      () => expect(city).toHaveText("北平"),
    ],
    ["disabled", (s) => void (s.disabled = true), () => expect(city.locator("button")).toBeDisabled()],
    ["hidden", (s) => void (s.style.display = "none"), () => expect(city).toBeHidden()],
    [
      "shown",
      (s) => {
        s.style.display = "";
        s.disabled = false;
      },
      () => expect(city).toBeVisible(),
    ],
    [
      "moved",
      (s) => document.querySelector("#box")!.append(s),
      () => expect(page.locator("#box > #city + .cf-select")).toBeVisible(),
    ],
    [
      "removed",
      (s) => s.remove(),
      () => expect(page.locator(".cf-select", { hasText: "北平" })).toHaveCount(0),
    ],
  ];
  // A handle keeps pointing to this very element while it is moved and even after its removal,
  // when `#city` finds nothing any more.
  const select = (await page.locator("#city").elementHandle()) as ElementHandle<HTMLSelectElement> | null;
  for (const [name, act, holds] of steps) {
    await test.step(name, async () => {
      await select!.evaluate(act);
      await holds();
    });
  }
  // Changes made by script send no events on a native select, so the kit must not send any on
  // their behalf either.
  expect(await said(page)).toEqual([]);
  await select!.evaluate((element) => document.querySelector("#box")!.append(element));
  await expect(page.locator("#box > #city + .cf-select")).toHaveText("北平");
  // It comes back as the page made it: reached by Tab, measured at its full width.
  await expect(page.locator("#box .cf-select-btn")).not.toHaveAttribute("tabindex", /./);
});

test("selects that come later, also as copies of a row, get one live trigger each", async ({ page }) => {
  await open(
    page,
    '<div class="row"><select aria-label="谁"><option>林晚</option><option>陈屿</option></select></div>',
  );
  // A deep copy takes along the markup that the kit has put beside the select, but no listeners
  // added by script. The copied trigger would be dead, and simply adding another would make three
  // where two are expected.
  await page.evaluate(() => {
    const row = document.querySelector(".row")!;
    row.after(row.cloneNode(true));
  });
  await expect(page.locator(".cf-select")).toHaveCount(2);
  await trigger(page, "谁").nth(1).click();
  await list(page).getByRole("option", { name: "陈屿" }).click();
  await expect(page.locator(".cf-select")).toHaveText(["林晚", "陈屿"]);
});

test("everything works from the keyboard", async ({ page }) => {
  // The clock has to be installed before the page sets its timers; `runFor` below then passes the
  // pause between two words without a real wait.
  await page.clock.install();
  await open(page);
  const city = page.locator("#city + .cf-select button");
  const at = () => list(page).locator(".is-active");
  await city.focus();
  await page.keyboard.press("Space");
  await expect(at()).toHaveText("北京");
  // Every key starts from where the one before has led. The second `ArrowDown` on 成都 stays there,
  // so the end doesn't wrap round to 北京.
  for (const [key, text] of [
    ["ArrowDown", "上海"],
    ["ArrowDown", "广州"],
    // Over what can't be chosen, and what is hidden.
    ["ArrowDown", "成都"],
    ["ArrowDown", "成都"],
    ["Home", "北京"],
    ["PageDown", "成都"],
    ["PageUp", "北京"],
    ["End", "成都"],
  ] as const) {
    await page.keyboard.press(key);
    await expect(at(), key).toHaveText(text);
  }
  // The active option is 成都 by now, but leaving with Escape must not choose it.
  await page.keyboard.press("Escape");
  await expect(city).toBeFocused();
  expect(await said(page)).toEqual([]);
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("End");
  await page.keyboard.press("Enter");
  await expect(city).toHaveText("成都");
  expect(await said(page)).toEqual(["input cd", "change cd"]);

  // Letters choose at once on a closed list, and only lead to an option in an open one.
  const taste = page.locator('[name="taste"] + .cf-select button');
  await expect(taste).toHaveAttribute("tabindex", "3");
  // The name is the label's own text and the chosen option. The label encloses the select, so its
  // whole text content would bring in Medium and Hot, too.
  await expect(taste).toHaveAccessibleName("口味：Mild");
  await taste.focus();
  // Mild and Medium both begin with an m, so it takes the second letter to tell them apart.
  // However many letters it takes, just one change may be reported.
  await page.keyboard.type("me");
  await expect(taste).toHaveText("Medium");
  expect(await said(page)).toEqual(["input Medium", "change Medium"]);
  await page.keyboard.press("F4");
  // A new word begins after a pause.
  await page.clock.runFor(1000);
  await page.keyboard.type("h");
  await expect(at()).toHaveText("Hot");
  // Tab closes the list without taking the active Hot: the choice stays Medium.
  await page.keyboard.press("Tab");
  await expect(list(page)).toHaveCount(0);
  await expect(taste).toHaveText("Medium");
});

const options = (count: number) =>
  Array.from({ length: count }, (_, i) => `<option>第 ${i + 1} 项</option>`).join("");

test("a list opens where there is room, and follows its trigger", async ({ page }) => {
  await page.setViewportSize({ width: 900, height: 600 });
  // At 540 px in a window of 600, less than 60 px are left below the second trigger, so its list
  // has to open upwards. The tall block after both makes the page scroll.
  const select = (name: string, top: number) =>
    `<div style="position:absolute;top:${top}px;left:20px"><select aria-label="${name}">${options(30)}</select></div>`;
  await open(page, `${select("上", 20)}${select("下", 540)}<div style="height:2000px"></div>`);
  const boxes = async (name: string) => {
    await trigger(page, name).click();
    return { list: (await list(page).boundingBox())!, button: (await trigger(page, name).boundingBox())! };
  };
  const upper = await boxes("上");
  // With 0 digits `toBeCloseTo` accepts a difference of less than half a pixel, which leaves room
  // for fractions in the layout.
  expect(upper.list.y).toBeCloseTo(upper.button.y + upper.button.height + 4, 0);
  await page.evaluate(() => scrollTo(0, 10));
  await expect.poll(async () => (await list(page).boundingBox())!.y).toBeCloseTo(upper.list.y - 10, 0);
  // Without scrolling back, the lower trigger would stand 10 px higher than laid out.
  await page.evaluate(() => scrollTo(0, 0));
  const lower = await boxes("下");
  // Thirty options fill the list up to its greatest height. With the gap of 4 px it reaches from
  // about 256 to 536.
  expect(lower.list.height).toBe(280);
  expect(lower.list.y + lower.list.height).toBeCloseTo(lower.button.y - 4, 0);
  await expect(list(page)).toHaveCount(1);
  await page.mouse.click(700, 300);
  await expect(list(page)).toHaveCount(0);
});

test("a narrow screen gets a sheet, and a tap beside it goes no further", async ({ page }) => {
  await page.setViewportSize({ width: 600, height: 700 });
  // The extra button lies under the point that is tapped below and writes into the same `said`, so
  // a tap that came through would show there as "under".
  await open(
    page,
    `${FORM}<button onclick="said.push('under')" style="position:fixed;top:300px">底下</button>`,
  );
  await trigger(page, /^城市/).click();
  await expect(list(page)).toHaveClass(/is-sheet/);
  await expect(list(page).locator(".cf-select-head")).toHaveText("城市");
  await page.mouse.click(10, 310);
  await expect(list(page)).toHaveCount(0);
  expect(await said(page)).toEqual([]);
  // One pixel more is the other side of the limit: 600 still gets the sheet, 601 the list at its
  // trigger.
  await page.setViewportSize({ width: 601, height: 700 });
  await trigger(page, /^城市/).click();
  await expect(list(page)).not.toHaveClass(/is-sheet/);
});

test("a select in a dialog can be used, and only the dialog's own Escape closes that", async ({ page }) => {
  // A transformed element becomes the frame for everything with a fixed position inside it. A list
  // placed by the window's coordinates alone would be off in such a dialog.
  const head =
    '<script src="/assets/quazel-ui.js" defer></script><style>dialog { transform: scale(1) }</style>';
  await open(page, `<dialog>${FORM}</dialog>`, head);
  // A modal dialog lies in the top layer and makes the rest of the page inert, so a list outside
  // it couldn't be clicked.
  await page.locator("dialog").evaluate((dialog) => (dialog as HTMLDialogElement).showModal());
  // The widths lead to the list at its trigger and to the sheet. The second round begins with what
  // the first has chosen.
  for (const [width, chosen, next] of [
    [1000, "北京", "成都"],
    [600, "成都", "上海"],
  ] as const) {
    await page.setViewportSize({ width, height: 500 });
    await trigger(page, `城市：${chosen}`).click();
    // This Escape may close the list only; if the dialog went with it, the next click would find
    // no trigger.
    await page.keyboard.press("Escape");
    await expect(list(page)).toHaveCount(0);
    await trigger(page, `城市：${chosen}`).click();
    await expect(list(page)).toBeInViewport({ ratio: 1 });
    await list(page).getByRole("option", { name: next }).click();
    await expect(trigger(page, `城市：${next}`)).toBeFocused();
  }
  await page.keyboard.press("Escape");
  await expect(page.locator("dialog")).toBeHidden();
});

test("the style sheet comes with the script, once", async ({ page }) => {
  const script = '<script src="/assets/quazel-ui.js" defer></script>';
  const sheets = () => page.locator('link[rel="stylesheet"]').count();
  await open(page, FORM, script + script);
  expect(await sheets()).toBe(1);
  await expect(page.locator("#city + .cf-select")).toHaveCount(1);
  // The query makes this address differ from the plain one, and still no second sheet may be
  // added. `open` sets another route for the same page, and Playwright asks the newest first.
  await open(page, FORM, `<link rel="stylesheet" href="/assets/quazel-ui.css?v=2">${script}`);
  expect(await sheets()).toBe(1);
});

test("columns stand side by side down to 761 px", async ({ page }) => {
  await open(page, '<div class="cf-row"><div class="cf-col">左</div><div class="cf-col">右</div></div>');
  const sideBySide = async (width: number) => {
    await page.setViewportSize({ width, height: 600 });
    const [left, right] = await Promise.all(["左", "右"].map((text) => page.getByText(text).boundingBox()));
    return left!.y === right!.y;
  };
  // This check is repeated until the style sheet applies. The measurements below are taken once
  // and would be wrong before that.
  await expect(page.locator("body")).toHaveCSS("background-color", "rgb(244, 243, 238)");
  // The entries are awaited one after the other, so the two widths don't get mixed up.
  expect([await sideBySide(761), await sideBySide(760)]).toEqual([true, false]);
});
