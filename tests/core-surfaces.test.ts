// What lies over the page: layers and how the back button, Escape and the focus treat them, dialogs, the drawer, the
// rail's popover, and the two actions of the whole panel.

import type { Locator, Page } from "@playwright/test";
import { withModules } from "./modules";
import { expect, follow, test } from "./panel";

/**
 * Only types are declared here: the object itself lives in the page, and functions handed to
 * evaluate use it there. openPanel doesn't load phone-sheets or panel-actions, so tests that need
 * those call withModules themselves.
 */
declare const modules: typeof import("../web/core/surfaces/dialogs") &
  typeof import("../web/core/surfaces/drawer") &
  typeof import("../web/core/surfaces/history") &
  typeof import("../web/core/surfaces/layers") &
  typeof import("../web/core/surfaces/phone-sheets") &
  typeof import("../web/core/markup") &
  typeof import("../web/core/requests/panel-actions");
/**
 * Also a global of the page. A test has to set it to an empty list there before anything is pushed
 * to it.
 */
declare const answers: unknown[];
/** A full-screen layer with two buttons; the first closes it. */
declare const viewer: { open(id: string): void; close(id: string): void };

/** Opens the panel on a page that was reached from another one, so that a step back too many would show. */
async function openPanel(page: Page): Promise<void> {
  await withModules(
    page,
    "core/surfaces/dialogs",
    "core/surfaces/drawer",
    "core/surfaces/history",
    "core/surfaces/layers",
    "core/markup",
  );
  // The history now holds the wiki and, once the click below is through, the scenes. Many tests
  // end with a step back to the wiki: one entry left over would keep them on the scenes, one step
  // too many would take them past it.
  await page.goto("/#/wiki");
  await page.locator("#nav-scenes").click();
  // The address changes a moment before the panel hears of it.
  await expect(page.locator("#nav-scenes")).toHaveAttribute("aria-current", "page");
  await page.evaluate(() => {
    const { element, html, openLayer } = modules;
    // The same close serves the button and openLayer, so a layer closed from outside, as by the
    // back button, also removes its element. It names layer before that is declared, which works
    // because nothing calls it until openLayer has returned.
    const open = (id: string) => {
      const surface =
        element(html`<div id="${id}" class="test-viewer" style="position:fixed;inset:0;z-index:80">
        <button>close</button><button>other</button></div>`);
      const close = () => {
        surface.remove();
        layer.close();
      };
      document.body.append(surface);
      const layer = openLayer({ element: surface, close, history: true, mark: id });
      surface.querySelector("button")!.onclick = close;
    };
    // Closing goes through the button's own click handler, so a test that closes by script takes
    // the same path as one that presses the button.
    const close = (id: string) => document.querySelector<HTMLElement>(`#${id} button`)!.click();
    Object.assign(globalThis, { viewer: { open, close } });
  });
}

/** Steps in the history are taken one after the other: once ours is over, so is any that was asked for before. */
const stepsAreOver = (page: Page) =>
  page.evaluate(async () => {
    // What has just closed asks for its step a moment later.
    await new Promise((later) => setTimeout(() => setTimeout(later)));
    // The step back below leaves exactly this extra entry, so the page ends up where it was. The
    // entry repeats the current state, which keeps anyone who reads history.state in between from
    // seeing a change.
    history.pushState(history.state, "");
    const { navigation } = window as unknown as { navigation: { back(): { finished: Promise<unknown> } } };
    await navigation.back().finished;
  });

/** Where only the hash of an address is replaced, Safari leaves the entry its state. */
function keepStateAsSafariDoes(): void {
  // The navigate event comes before the address changes, so history.state is still that of the
  // entry about to be replaced. Other changes of the hash forget what was kept; pushState and
  // replaceState raise the event without hashChange and leave it alone.
  let kept: unknown;
  const { navigation } = window as unknown as { navigation: EventTarget };
  navigation.addEventListener("navigate", (event) => {
    const { navigationType, hashChange } = event as Event & { navigationType: string; hashChange: boolean };
    if (hashChange) kept = navigationType === "replace" ? history.state : undefined;
  });
  // Listening in the capture phase puts the old state back before the listeners without capture on
  // the window run, so these already read what Safari would show them. The function is sent to the
  // page as source and can use nothing from outside itself.
  addEventListener("popstate", () => kept && history.replaceState(kept, ""), true);
}

const openViewer = (page: Page, id: string) => page.evaluate((id) => viewer.open(id), id);
/**
 * Viewers are appended to the body as they open, so the ids come in the order of opening, the top
 * one last.
 */
const viewers = (page: Page) =>
  page.evaluate(() => [...document.querySelectorAll(".test-viewer")].map((viewer) => viewer.id));

test.describe("layers", () => {
  test.beforeEach(({ page }) => openPanel(page));

  test("the back button closes the top layer, and leaves the page once none is open", async ({ page }) => {
    await openViewer(page, "lower");
    await openViewer(page, "upper");
    // Without void the arrow would return the promise of the answer, and evaluate would wait for a
    // reply that nobody gives.
    await page.evaluate(() => void modules.uiConfirm({ title: "sure?" }));
    await page.goBack();
    await expect(page.locator(".ui-modal")).toHaveCount(0);
    expect(await viewers(page)).toEqual(["lower", "upper"]);
    await page.goBack();
    expect(await viewers(page)).toEqual(["lower"]);
    await page.goBack();
    expect(await viewers(page)).toEqual([]);
    await expect(page).toHaveURL(/#\/scenes$/);
    await page.goBack();
    await expect(page).toHaveURL(/#\/wiki$/);
  });

  // Each way has to end with only "lower" open, since the checks are shared. The third closes the
  // layer below first, then the upper one, and opens "lower" anew: three were opened and two
  // closed, so one entry may remain.
  const waysOut: Record<string, (page: Page) => Promise<void>> = {
    Escape: (page) => page.keyboard.press("Escape"),
    "its own button": (page) => page.locator("#upper button").first().click(),
    "its own button after another layer below": async (page) => {
      await page.evaluate(() => viewer.close("lower"));
      await page.locator("#upper button").first().click();
      await openViewer(page, "lower");
    },
  };
  for (const [way, leave] of Object.entries(waysOut)) {
    test(`a layer that closes by ${way} takes its history entry along`, async ({ page }) => {
      await openViewer(page, "lower");
      await openViewer(page, "upper");
      await leave(page);
      expect(await viewers(page)).toEqual(["lower"]);
      // The entry of a closed layer is given back a moment after the layer has gone. Waiting for
      // the count in the state to fall from 2 to 1 keeps the test's own step from running into
      // that one.
      await page.waitForFunction(() => history.state.layers === 1);
      await page.goBack();
      expect(await viewers(page)).toEqual([]);
      await expect(page).toHaveURL(/#\/scenes$/);
      await page.goBack();
      await expect(page).toHaveURL(/#\/wiki$/);
    });
  }

  test("what opens or closes during a step back is reckoned with", async ({ page }) => {
    // The second timer mostly comes while the browser is busy with the step that the first closing asked for.
    for (let i = 0; i < 10; i++) {
      await page.evaluate(() => {
        viewer.open("lower");
        viewer.open("upper");
        viewer.close("upper");
        setTimeout(() => viewer.close("lower"));
      });
      // The state is null on the page's own entry, so both layers have given theirs back. Ten
      // rounds would pile up any entry that was left behind, and the last step to the wiki would
      // then miss it.
      await page.waitForFunction(() => history.state === null);
    }
    await page.evaluate(() => {
      viewer.open("first");
      viewer.close("first");
      setTimeout(() => viewer.open("second"));
    });
    // The viewer's id was handed over as its mark, which is the key that shows up in the state. So
    // this waits for the entry of the second layer, not for one left by the first.
    await page.waitForFunction(() => history.state?.second === 1);
    await page.goBack();
    expect(await viewers(page)).toEqual([]);
    await page.goBack();
    await expect(page).toHaveURL(/#\/wiki$/);
  });

  // Each case gives what happens in the page, the address expected then, the viewers still open,
  // and the address after one more step back. A replaced page leaves the wiki behind it, a page
  // gone on to leaves the scenes, and a layer over the new page only closes.
  const meanwhile: Record<string, [happens: () => void, page: RegExp, open: string[], before: RegExp]> = {
    "another page is to take the place of this one": [
      () => modules.replacePage("#/apps"),
      /#\/apps$/,
      [],
      /#\/wiki$/,
    ],
    "its owner also goes on": [
      () => {
        modules.replacePage("#/apps");
        location.hash = "#/matters";
      },
      /#\/matters$/,
      [],
      /#\/scenes$/,
    ],
    "another page opens, and something over it": [
      () => {
        location.hash = "#/apps";
        viewer.open("upper");
      },
      /#\/apps$/,
      ["upper"],
      /#\/apps$/,
    ],
  };
  for (const [what, [happens, there, open, before]] of Object.entries(meanwhile)) {
    test(`a step back that is under way undoes nothing when ${what}`, async ({ page }) => {
      const asItCloses = () => {
        viewer.open("lower");
        viewer.close("lower");
        modules.followInHistory();
      };
      // Both functions are joined as source text and run in one go, so no trip between test and
      // page gives the step back time to finish in between. They can therefore use only globals of
      // the page, such as viewer and modules.
      await page.evaluate(`(${asItCloses})(); (${happens})()`);
      await stepsAreOver(page);
      await expect(page).toHaveURL(there);
      expect(await viewers(page)).toEqual(open);
      await page.goBack();
      await expect(page).toHaveURL(before);
      expect(await viewers(page)).toEqual([]);
    });
  }

  test("another page closes the layers without a step back, also when they close first", async ({ page }) => {
    await openViewer(page, "lower");
    await openViewer(page, "upper");
    await follow(page, "#/matters");
    await expect.poll(() => viewers(page)).toEqual([]);
    await openViewer(page, "third");
    // The layer closes and the address changes in the same task, before the step back for the
    // layer can have been taken. Taken afterwards, it would lead away from the new page.
    await page.evaluate(() => {
      viewer.close("third");
      location.hash = "#/apps";
    });
    await expect(page.locator("#nav-apps")).toHaveClass(/active/);
    await stepsAreOver(page);
    await expect(page).toHaveURL(/#\/apps$/);
  });

  test("another page takes the place of a layer's entry, in Safari as well", async ({ page }) => {
    await page.evaluate(keepStateAsSafariDoes);
    await openViewer(page, "viewer");
    await page.evaluate(() => {
      viewer.close("viewer");
      location.replace("#/matters");
    });
    await expect(page.locator("#nav-matters")).toHaveClass(/active/);
    // The address is new, but the state still counts the layer that has closed. The panel must not
    // take this leftover as a reason to step back, which the next lines check.
    expect(await page.evaluate(() => history.state.layers)).toBe(1);
    await stepsAreOver(page);
    await expect(page).toHaveURL(/#\/matters$/);
    // A new layer over an entry with a leftover count needs an entry of its own: the first step
    // back closes it and stays on the matters, the second reaches the scenes, because
    // location.replace used up the entry of the first layer.
    await openViewer(page, "next");
    await page.goBack();
    expect(await viewers(page)).toEqual([]);
    await expect(page).toHaveURL(/#\/matters$/);
    await page.goBack();
    await expect(page).toHaveURL(/#\/scenes$/);
  });

  const goneFrom: Record<string, (page: Page) => Promise<unknown>> = {
    "reloads the page": (page) => page.reload(),
    "comes back from another page": async (page) => {
      await follow(page, "#/matters");
      await expect(page.locator("#nav-matters")).toHaveClass(/active/);
      await page.goBack();
    },
  };
  for (const [how, go] of Object.entries(goneFrom)) {
    test(`a layer that is gone when the owner ${how} costs no step back`, async ({ page }) => {
      await openViewer(page, "viewer");
      await go(page);
      // A reload keeps an entry and its state, but not the layer drawn on the page. Once the state
      // is null the panel has left the stale entry by itself, so the single step back below is
      // enough to reach the wiki.
      await page.waitForFunction(() => history.state === null);
      await expect(page).toHaveURL(/#\/scenes$/);
      await page.goBack();
      await expect(page).toHaveURL(/#\/wiki$/);
    });
  }

  test("whatever covers the page closes with the back button", async ({ page }) => {
    const covers: Record<string, () => void> = {
      ".ui-modal": () => void modules.uiConfirm({ title: "sure?" }),
      "#drawer": () => void modules.openDrawer("日志", "", modules.html``),
    };
    // Each cover is opened from the scenes and closed by one step back, which must not change the
    // address. The last step then shows that neither of them left an entry.
    for (const [surface, open] of Object.entries(covers)) {
      await page.evaluate(open);
      await page.goBack();
      await expect(page.locator(surface)).toHaveCount(0);
      await expect(page).toHaveURL(/#\/scenes$/);
    }
    await page.goBack();
    await expect(page).toHaveURL(/#\/wiki$/);
  });

  test("an answer that leads to another page does so, however soon it comes", async ({ page }) => {
    // The waits, in milliseconds, let the new address come before, during or after the step back
    // that the closed dialog asks for. From the second round on, the page first has to return from
    // the apps to the scenes.
    for (const wait of [0, 1, 2, 3, 5]) {
      await page.evaluate(async (wait) => {
        location.hash = "#/scenes";
        const answer = modules.uiConfirm({ title: "sure?" });
        document.querySelector<HTMLElement>(".ui-modal-btn.cancel")!.click();
        await answer;
        await new Promise((later) => setTimeout(later, wait));
        location.hash = "#/apps";
      }, wait);
      await stepsAreOver(page);
      await expect(page).toHaveURL(/#\/apps$/);
    }
  });

  test("Tab stays inside the top layer, and closing gives the focus back", async ({ page }) => {
    await page.locator("#nav-matters").focus();
    await openViewer(page, "viewer");
    const focused = () => page.evaluate(() => document.activeElement!.textContent);
    const seen = [];
    // The viewer has just two buttons. The third Tab goes round from "other" to "close", and the
    // first Shift+Tab goes round the other way, from "close" to "other".
    for (const key of ["Tab", "Tab", "Tab", "Shift+Tab", "Shift+Tab"]) {
      await page.keyboard.press(key);
      seen.push(await focused());
    }
    expect(seen).toEqual(["close", "other", "close", "other", "close"]);
    await page.keyboard.press("Escape");
    await expect(page.locator("#nav-matters")).toBeFocused();
  });
});

test.describe("dialogs", () => {
  test.beforeEach(async ({ page }) => {
    await openPanel(page);
    await page.evaluate(() => Object.assign(globalThis, { answers: [] }));
  });

  type Step = (page: Page) => Promise<unknown>;
  // Makes one step out of several, each awaited before the next starts, so a table of cases can
  // hold a whole sequence as a single value.
  const inTurn =
    (...steps: Step[]): Step =>
    async (page) => {
      for (const step of steps) await step(page);
    };
  const press = (...keys: string[]) => inTurn(...keys.map((key) => (page: Page) => page.keyboard.press(key)));
  const click = (selector: string) => (page: Page) => page.locator(selector).click();
  const besideIt = (page: Page) => page.mouse.click(5, 5);
  /** The Enter that ends the word of an input method, as browsers report it. */
  const composing = (page: Page) =>
    page.evaluate(() => {
      // Either sign alone marks an Enter that belongs to the input method, so they are sent as two
      // events. A dialog that heeded only one of them would be answered by the other.
      for (const how of [{ isComposing: true }, { keyCode: 229 }]) {
        const init = { key: "Enter", bubbles: true, cancelable: true, ...how };
        document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", init));
      }
    });

  test("every way out of a question gives its answer", async ({ page }) => {
    // The answer is true for Enter and the OK button and false for every other way out. Enter on
    // the cancel button counts as cancel: the focused button comes before the rule that Enter
    // agrees.
    const ways: [way: string, Step, answer: boolean][] = [
      ["Enter", press("Enter"), true],
      [
        "Enter in a field of the body",
        inTurn((p) => p.locator(".ui-modal input").focus(), press("Enter")),
        true,
      ],
      ["the OK button", click(".ui-modal-btn.ok"), true],
      ["Enter on the cancel button", press("Shift+Tab", "Enter"), false],
      ["the cancel button", click(".ui-modal-btn.cancel"), false],
      ["Escape", press("Escape"), false],
      ["a click beside it", besideIt, false],
    ];
    for (const [way, leave, answer] of ways) {
      await page.evaluate(() => {
        // A body whose own elements have the classes of the buttons.
        const body = modules.html`<input><table><tr><td class="ok">1</td><td class="cancel">2</td></tr></table>`;
        modules
          .uiConfirm({ title: "<b>删除？</b>", body, danger: true })
          .then((answer) => answers.push(answer));
      });
      // Keys and raw mouse clicks don't wait for anything, unlike a click on a locator, so the
      // test makes sure first that the dialog can be answered.
      await expect(page.locator(".ui-modal-btn.ok")).toBeEnabled();
      await leave(page);
      await expect(page.locator(".ui-modal-mask")).toHaveCount(0);
      // splice(0) hands over the answers and empties the list for the next round. Comparing the
      // whole list also catches a way out that answers twice.
      expect(await page.evaluate(() => answers.splice(0)), way).toEqual([answer]);
    }
  });

  test("a prompt gives the text as typed, or null", async ({ page }) => {
    // The first key replaces "old", so the text is selected at the start, and blanks around the
    // answer are kept. An emptied field gives "", which is not the null of a cancelled prompt.
    // From the field, one Tab reaches cancel and two reach OK. In a multiline prompt Enter is part
    // of the text.
    const cases: [options: object, Step, answer: string | null][] = [
      [{ value: "old" }, press(" ", "n", " ", "Enter"), " n "],
      [{ value: "old" }, press("Delete", "Tab", "Tab", "Enter"), ""],
      [{ value: "old" }, press("Tab", "Enter"), null],
      [{ value: "old" }, press("Escape"), null],
      [{ value: "old" }, besideIt, null],
      [{ value: "old" }, inTurn(composing, press("n", "Enter")), "n"],
      [{ multiline: true }, press("a", "Enter", "b", "Tab", "Tab", "Enter"), "a\nb"],
    ];
    for (const [options, leave, answer] of cases) {
      await page.evaluate((options) => {
        modules.uiPrompt({ title: "改名", ...options }).then((answer) => answers.push(answer));
      }, options);
      await leave(page);
      await expect(page.locator(".ui-modal-mask")).toHaveCount(0);
      expect(await page.evaluate(() => answers.splice(0))).toEqual([answer]);
    }
  });

  test("selecting text beyond a dialog's edge doesn't close it", async ({ page }) => {
    await page.evaluate(() => void modules.uiAlertModal({ body: modules.html`<p id="result">12 files</p>` }));
    await page.locator("#result").hover();
    await page.mouse.down();
    // When a button is pressed in one element and released in another, the browser sends the click
    // to the nearest element around both. To a dialog that looked at the click alone, this would
    // be a click beside it.
    await page.mouse.move(20, 20);
    await page.mouse.up();
    await expect(page.locator("#result")).toBeVisible();
  });

  test("Enter answers the top dialog, Escape all of them, and a layer below stays", async ({ page }) => {
    await openViewer(page, "viewer");
    await page.evaluate(() => {
      // Three dialogs lie on each other, "third" on top. Enter takes that one only; Escape then
      // answers the other two with false, from the top down, which is the order in the list below.
      for (const title of ["first", "second", "third"]) {
        modules.uiAlertModal({ title }).then((answer) => answers.push([title, answer]));
      }
    });
    await page.keyboard.press("Enter");
    await expect(page.locator(".ui-modal")).toHaveCount(2);
    await page.keyboard.press("Escape");
    await expect(page.locator(".ui-modal")).toHaveCount(0);
    expect(await page.evaluate(() => answers)).toEqual([
      ["third", true],
      ["second", false],
      ["first", false],
    ]);
    expect(await viewers(page)).toEqual(["viewer"]);
  });

  test("a double click opens a question but doesn't answer it", async ({ page }) => {
    // detail counts the clicks of a quick series, so it is 2 for the second half of a double
    // click. If such a click reached the body, "below" would stand among the answers, and the
    // comparison at the end would fail.
    await page.evaluate(() => {
      document.getElementById("sess-new")!.onclick = () =>
        void modules.uiConfirm({ title: "删除？" }).then((answer) => answers.push(answer));
      // Nor does it press what lies below the question once that is gone.
      document.body.addEventListener("click", ({ detail }) => detail > 1 && answers.push("below"));
    });
    await page.locator("#sess-new").dblclick();
    await expect(page.locator(".ui-modal")).toHaveCount(1);
    await page.locator(".ui-modal-btn.ok").dblclick();
    expect(await page.evaluate(() => answers)).toEqual([true]);
  });

  test("an Enter that is held down opens a question but doesn't answer it", async ({ page }) => {
    await page.evaluate(() => {
      const button = document.getElementById("sess-new")!;
      button.onclick = () =>
        void modules.uiConfirm({ title: "删除？" }).then((answer) => answers.push(answer));
      button.focus();
    });
    // A second down without an up in between is a repeat, as from a key held down. The first one
    // presses the focused button and opens the question; the repeat must not press its OK button.
    await page.keyboard.down("Enter");
    await page.keyboard.down("Enter");
    await page.keyboard.up("Enter");
    await expect(page.locator(".ui-modal")).toHaveCount(1);
    expect(await page.evaluate(() => answers)).toEqual([]);
  });
});

test.describe("the drawer", () => {
  test.beforeEach(({ page }) => openPanel(page));

  const open = (page: Page) =>
    page.evaluate(() => void modules.openDrawer("日志", "<agenda>", modules.html`<p>…</p>`));
  const width = async (page: Page) => Math.round((await page.locator("#drawer").boundingBox())!.width);

  test("it opens as wide as the owner left it, within limits", async ({ page }) => {
    // Only numbers from 360 up count as a width: nothing, a word, or 359 gives the usual 640, not
    // the nearest limit. Too large a number is cut to the widest the window allows, here 1178.
    for (const [stored, expected] of [
      ["", 640],
      ["wide", 640],
      ["359", 640],
      ["420", 420],
      ["5000", 1178],
    ] as const) {
      await page.evaluate((stored) => localStorage.setItem("quazel-drawer-w", stored), stored);
      await open(page);
      expect(await width(page), `stored "${stored}"`).toBe(expected);
    }
    // The angle brackets of the subtitle are shown as text; taken for markup, they would have made
    // an empty element.
    await expect(page.locator("#drawer .sub")).toHaveText("<agenda>");
  });

  test("its edge can be dragged, and the width is kept", async ({ page }) => {
    await open(page);
    // The mouse below goes to a fixed point near the left edge. Until the opening animations have
    // ended, the edge may be somewhere else, and the press would miss it.
    await page
      .locator("#drawer")
      .evaluate((drawer) => Promise.all(drawer.getAnimations().map((a) => a.finished)));
    await page.mouse.move(643, 400);
    await page.mouse.down();
    // The width is 640 − (x − 643): 743 gives 540 and 843 gives 440. At −50 it would be 1333 and
    // is cut to 1178, at 1270 it would be 13 and is raised to 360. Going past a limit doesn't
    // shift the later values.
    for (const [x, expected] of [
      [743, 540],
      [-50, 1178],
      [1270, 360],
      [843, 440],
    ] as const) {
      await page.mouse.move(x, 400);
      expect(await width(page)).toBe(expected);
    }
    await page.mouse.up();
    // Once the button is up, the pointer no longer moves the edge. Had this move still counted,
    // the drawer would open wider than 440.
    await page.mouse.move(300, 400);
    await open(page);
    expect(await width(page)).toBe(440);
  });

  test("its timer ends with it, and another page closes it", async ({ page }) => {
    await page.clock.install();
    await page.evaluate(() => {
      Object.assign(globalThis, { answers: [] });
      modules.openDrawer("first", "", modules.html``);
      modules.drawerEvery(20, () => answers.push("first"));
      modules.openDrawer("second", "", modules.html``);
      modules.drawerEvery(20, () => answers.push("second"));
    });
    // The installed clock runs on by itself, so the ticks come without runFor. If the timer of the
    // first drawer had outlived it, both names would be in the list and the set would have two
    // members.
    await page.waitForFunction(() => answers.length > 2);
    expect(await page.evaluate(() => new Set(answers).size)).toBe(1);
    await page.keyboard.press("Escape");
    await expect(page.locator("#drawer")).toBeVisible();
    await follow(page, "#/apps");
    await expect(page.locator("#drawer, #scrim, .drawer-open")).toHaveCount(0);
    const ticks = () => page.evaluate(() => answers.length);
    const atTheEnd = await ticks();
    // A second holds fifty ticks of 20 ms, so a timer that was still alive would show in the
    // count.
    await page.clock.runFor(1000);
    expect(await ticks()).toBe(atTheEnd);
  });
});

test("what is typed in a drawer or a sheet is there again when another one has come in its place", async ({
  page,
}) => {
  await withModules(page, "core/surfaces/drawer", "core/surfaces/phone-sheets", "core/markup");
  await page.goto("/#/changelog");
  for (const surface of ["drawer", "sheet"] as const) {
    // Both forms use the same id for their field and differ only in the title. So the words typed
    // under one title must not turn up under the other, and must be there when the first title
    // returns.
    const open = (title: string) =>
      page.evaluate(
        ([surface, title]) => {
          const form = modules.html`<label>${title}<textarea id="words"></textarea></label>`;
          if (surface === "drawer") modules.openDrawer(title, "", form);
          else modules.mSheet(modules.html`<h2>${title}</h2>${form}`);
        },
        [surface, title] as const,
      );
    const words = page.locator("#words");
    await open("留言");
    await words.fill("周六三点见");
    await open("新的朋友");
    await expect(words).toHaveValue("");
    await open("留言");
    await expect(words).toHaveValue("周六三点见");
    await expect(page.getByRole("dialog")).toContainText("还没保存");
    // The field is emptied before closing, so no draft is left that could turn up in the round
    // with the sheet, which uses the same titles.
    await words.fill("");
    await page.getByRole("dialog").getByRole("button", { name: "关闭" }).click();
    await expect(words).toHaveCount(0);
  }
});

/** As an extension does that helps to write: the page hears of the new words, and nothing before. */
const writeFor = (field: Locator, words: string) =>
  field.evaluate((field, words) => {
    // Setting a value from a script raises no event, so the input event has to be sent by hand. No
    // key is pressed, and whoever keeps drafts by listening for keys would miss these words.
    (field as HTMLInputElement).value = words;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  }, words);

test("what is typed in a dialog on a page is there again when its owner comes back", async ({ page }) => {
  await page.goto("/#/organizations");
  const join = page.getByRole("button", { name: "加入组织" }).first();
  const address = page.getByLabel("组织节点地址");
  for (const [words, write] of [
    ["https://lab.example.com", () => address.fill("https://lab.example.com")],
    ["https://helped.example.com", () => writeFor(address, "https://helped.example.com")],
  ] as const) {
    await join.click();
    await write();
    await follow(page, "#/changelog");
    await expect(address).toHaveCount(0);
    await follow(page, "#/organizations");
    await join.click();
    await expect(address).toHaveValue(words);
    // Clearing the field before Escape leaves no address behind for the next round, which has to
    // find its own words.
    await address.fill("");
    await page.keyboard.press("Escape");
    await expect(address).toHaveCount(0);
  }
});

test.describe("更多 in the rail", () => {
  test("pointing at it opens it, and it waits for the pointer to come back", async ({ page }) => {
    await page.clock.install();
    await page.goto("/");
    const popover = page.locator("#pcrail-more-pop");
    // The click comes right behind the pointer, which has opened it.
    await page.locator("#pcrail-more-btn").click();
    await expect(popover).toBeVisible();
    await page.hover("#nav-contacts");
    await page.clock.runFor(1000);
    await expect(popover).toBeVisible();
    // Away from the rail the popover goes without a call to runFor: an installed clock keeps
    // running, and the check waits for it.
    await page.mouse.move(800, 500);
    await expect(popover).toBeHidden();
  });

  test("the way to a conversation may cross it", async ({ page }) => {
    await page.clock.install();
    await page.goto("/#/chat");
    const row = page.locator("#wx-rows").getByText("陈屿", { exact: true });
    await expect(row).toBeVisible();
    // The clock jumps a minute ahead of the page's own time and then stands still. From here no
    // timer of the page fires, so for the page the pointer goes from the button to the row in an
    // instant.
    await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 60_000);
    await page.hover("#pcrail-more-btn");
    // The mouse goes to the corner of the name and clicks whatever lies there. A click on the
    // locator would wait until nothing covered the row, and so hide the very case that is tested.
    const { x, y } = (await row.boundingBox())!;
    await page.mouse.click(x, y);
    await expect(page).toHaveURL(/#\/chat\/chenyu/);
  });

  test("the keyboard opens it, Escape closes it, a link in it leads on", async ({ page }) => {
    await page.goto("/");
    const button = page.locator("#pcrail-more-btn");
    await button.focus();
    await page.keyboard.press("Enter");
    await expect(button).toHaveAttribute("aria-expanded", "true");
    await page.keyboard.press("Tab");
    await page.keyboard.press("Escape");
    await expect(page.locator("#pcrail-more-pop")).toBeHidden();
    await expect(button).toBeFocused();
    // Opened anew, the popover takes two Tabs to reach the link to discover. The button is marked
    // active afterwards, since the page now open is one of those inside it.
    await page.keyboard.press("Enter");
    await page.keyboard.press("Tab");
    await page.keyboard.press("Tab");
    await page.keyboard.press("Enter");
    await expect(page).toHaveURL(/#\/discover$/);
    await expect(page.locator("#pcrail-more-pop")).toBeHidden();
    await expect(button).toHaveClass(/active/);
  });

  test("its dot shows while a count inside it does", async ({ page }) => {
    await page.goto("/");
    const dot = page.locator("#pcrail-more-dot");
    const badge = page.locator("#a2a-badge");
    // The panel may just be counting itself.
    for (const waiting of [true, false])
      await expect(async () => {
        await badge.evaluate((it, hidden) => it.classList.toggle("hidden", hidden), !waiting);
        await expect(dot).toBeVisible({ visible: waiting, timeout: 500 });
      }).toPass();
  });
});

/** Where a menu opens, its button, and its first and last entry. */
const menus: Record<string, [address: string, button: string, first: string, last: string]> = {
  "of a conversation": ["#/chat", "设置", "删除这个会话", "删除这个会话"],
  "of what can be begun": ["#/contacts", "加好友 / 发起群聊 / 加入群", "发起群聊", "创建 Agent"],
  "of a matter": ["#/matters/m7", "更多", "暂停", "删除"],
  "of a document": [
    `#/wiki/${encodeURIComponent("external/daily/作息与精力.md")}`,
    "设置",
    "删除此 wiki",
    "删除此 wiki",
  ],
};
for (const [whose, [address, name, first, last]] of Object.entries(menus)) {
  test(`the menu ${whose} is used by keyboard, and gives the focus back`, async ({ page }) => {
    await page.goto(`/${address}`);
    const button = page.locator("#view").getByRole("button", { name, exact: true }).first();
    const item = (name: string) => page.getByRole("menu").getByRole("menuitem", { name, exact: true });
    await button.press("Enter");
    await expect(item(first)).toBeFocused();
    // The arrows go round: down from the last entry leads to the first, and up from the first to
    // the last. In a menu with a single entry every key has to keep the focus there.
    for (const [key, reached] of [
      ["End", last],
      ["ArrowDown", first],
      ["ArrowUp", last],
      ["Home", first],
    ] as const) {
      await page.keyboard.press(key);
      await expect(item(reached), key).toBeFocused();
    }
    await page.keyboard.press("Escape");
    await expect(page.getByRole("menu")).toHaveCount(0);
    await expect(button).toBeFocused();
    await page.keyboard.press("Enter");
    await expect(item(first)).toBeFocused();
    // The pointer moves off the menu and the wheel turns by one pixel. That must not close the
    // menu or take its focus; only the click at the same spot does.
    await page.mouse.move(1270, 790);
    await page.mouse.wheel(0, 1);
    await expect(item(first), "two fingers leave a trackpad").toBeFocused();
    await page.mouse.click(1270, 790);
    await expect(page.getByRole("menu")).toHaveCount(0);
    // Whoever takes the mouse in a conversation goes on writing.
    const composer = page.locator("#vozud-input");
    await expect(address!.startsWith("#/chat") ? composer : button).toBeFocused();
  });
}

const LONG = "分身正在更新，请过几分钟再试一次。".repeat(4);

test("stopping everything says how many runs it stopped", async ({ page, daemon }) => {
  await withModules(page, "core/requests/panel-actions");
  await page.goto("/");
  // The three answers cover a count, a count of zero, which has a sentence of its own, and a
  // failure, where the daemon's own text is shown in full.
  for (const [answer, said] of [
    [{ body: { stopped: 2 } }, "⏹ 已停止 2 个进行中的运行"],
    [{ body: { stopped: 0 } }, "当前没有进行中的运行"],
    [{ status: 500, body: { error: LONG } }, `停止失败: ${LONG}`],
  ] as const) {
    await daemon.overrule({ method: "POST", path: "/api/stop", ...answer });
    await page.evaluate(() => modules.doStop());
    await expect(page.locator(".toast").last()).toHaveText(said);
  }
  const covered = await page.locator(".toast").evaluateAll((toasts) => {
    const boxes = toasts.map((toast) => toast.getBoundingClientRect());
    // Each toast's lower edge is compared with the upper edge of the next, the last one's with the
    // bottom of the window. A toast ending at 700 above one that starts at 690 would be counted.
    return boxes.filter(({ bottom }, i) => bottom > (boxes[i + 1]?.top ?? innerHeight)).length;
  });
  expect(covered, "toasts under another one").toBe(0);
});

test("signing out reloads the page, unless nobody heard of it or it was refused", async ({
  page,
  daemon,
}) => {
  await withModules(page, "core/requests/panel-actions");
  await page.goto("/");
  // times: 1 spends the refusal on this one attempt, so the later ones meet other conditions.
  await daemon.overrule({ path: "/api/auth/logout", status: 500, body: { error: "写不进去" }, times: 1 });
  await page.evaluate(() => modules.doLogout());
  await expect(page.locator(".toast-error")).toHaveText("退出登录失败: 写不进去");
  await daemon.offline(true);
  await page.evaluate(() => modules.doLogout());
  await expect(page.locator(".toast-error").last()).toHaveText("退出登录失败: 你的电脑当前离线");
  await daemon.offline(false);
  // Once it may have been heard, only the daemon can tell whether the owner is still in.
  await daemon.overrule({ path: "/api/auth/logout", after: true, cut: true, times: 1 });
  await page.reload();
  // Earlier attempts may be on record already, so the last check counts from here. Exactly one
  // more means that the request wasn't sent again although its answer was cut off.
  const { length } = await daemon.requests("/api/auth/logout");
  // The wait for the load has to begin before the signing out, or a quick reload could be missed.
  // void lets evaluate return at once; waiting inside a page that is being reloaded would fail.
  await Promise.all([page.waitForEvent("load"), page.evaluate(() => void modules.doLogout())]);
  expect(await daemon.requests("/api/auth/logout")).toHaveLength(length + 1);
});

test("signing out leaves every tab, whatever is half typed there", async ({ page, context, daemon }) => {
  // Whatever the pages were still asking is refused then.
  daemon.troubled = true;
  await page.goto("/#/me/settings/account");
  const other = await context.newPage();
  for (const tab of [page, other]) {
    // Dismissing the browser's question about leaving means staying. So a tab that asked because
    // of the half-typed name would never reach the sign-in page, and the check of the titles would
    // fail.
    tab.on("dialog", (question) => question.dismiss());
    await tab.goto("/#/me/settings/account");
    await tab.getByRole("textbox", { name: "你的网址名称" }).pressSequentially("x");
  }
  await page.getByRole("button", { name: "退出登录" }).click();
  for (const tab of [page, other]) await expect(tab).toHaveTitle("澄枢 · 登录");
});
