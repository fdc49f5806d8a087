// What the walks look for, tried on faults made on purpose beside the same thing done well.

import { withPages } from "./modules";
import { desktop, expect, phone, test } from "./panel";
import { openForWalk, prepareWalk, visit } from "./walk";
import type { Look, Walk } from "./walk-page";

/**
 * Exists only in the browser, where walk-page.ts puts it on the window. So it may be named only
 * inside functions that Playwright runs there; in the test's own process it would throw a
 * ReferenceError.
 */
declare const __walk: Walk;

/**
 * Goes unescaped into both text and attributes below, so it must stay free of double quotes, angle
 * brackets and ampersands.
 */
const LONG = "A name that is much longer than the place that it has been given";

/** A look, the markup of a page, and the elements that are at fault in it. */
type Case = [look: Look, markup: string, faults: string[]];

/**
 * An empty list means that the look must stay silent. Such twins differ from the faulty case in
 * what excuses them: the same h1 passes once it is sticky.
 */
const ON_A_DESKTOP: Case[] = [
  ["whatIsWider", `<p class="sr" style="width:1900px">x</p>`, ["px wider than its window"]],
  ["whatIsWider", `<p class="sr">x</p>`, []],
  ["whatScrollsAsAWhole", `<h1>Wiki</h1><p style="height:3000px"></p>`, ["h1 scrolls away"]],
  ["whatScrollsAsAWhole", `<h1 style="position:sticky;top:0">Wiki</h1><p style="height:3000px"></p>`, []],
  [
    "whatScrollsAsAWhole",
    `<style>.wrap{min-height:900px!important}</style>`,
    ["html scrolls with everything"],
  ],
  [
    "deadControls",
    `<p style="position:relative"><button>Save</button><i style="position:absolute;inset:0"></i></p>`,
    ["button isn't reached"],
  ],
  ["deadControls", `<p inert><button>Save</button></p>`, ["button isn't reached"]],
  ["deadControls", `<p style="height:3000px"></p><button>Save</button><button disabled>Send</button>`, []],
];

/**
 * The styles in these cases apply to the whole document, and go when the next case replaces the
 * markup. The rim case shows that a target may be larger than its box: 24 px plus 10 px of ::after
 * on either side gives 44 × 44. Of the three disguised texts only “Ā 1” is reported, since “Ģ”
 * stands under data-no-i18n and “by Ģ” has plain letters around it.
 */
const ON_A_PHONE: Case[] = [
  ["whatSticksOut", `<i style="display:block;width:500px">x</i>`, ["i sticks out"]],
  ["whatSticksOut", `<div style="overflow:auto"><i style="display:block;width:500px">x</i></div>`, []],
  [
    "whatScrollsAsAWhole",
    `<style>body{position:static!important;height:2000px!important}</style>`,
    ["html scrolls"],
  ],
  ["whatScrollsAsAWhole", `<div style="height:3000px">x</div>`, []],
  ["smallFields", `<input style="font-size:14px">`, ["input has text of 14px"]],
  ["smallFields", `<select><option>x</select><input type="checkbox" style="font-size:9px">`, []],
  ["cutTexts", `<p class="cut">${LONG}</p>`, ["p.cut is cut short"]],
  ["cutTexts", `<p style="height:30px;overflow:hidden">${LONG} ${LONG}</p>`, ["p is cut short"]],
  ["cutTexts", `<button class="cut" style="width:90px">${LONG}</button>`, ["button.cut is cut short"]],
  ["cutTexts", `<p class="cut" title="${LONG}">${LONG}</p>`, []],
  ["cutTexts", `<p class="cut">${LONG}</p><p>${LONG}</p>`, []],
  ["cutTexts", `<a href="#/wiki"><p class="cut">${LONG}</p><p>yesterday</p></a>`, []],
  ["cutTexts", `<p style="height:0;overflow:hidden">${LONG}</p>`, []],
  ["cutTexts", `<input placeholder="${LONG}">`, ["input has no room"]],
  ["cutTexts", `<textarea placeholder="${LONG} ${LONG}" rows="1"></textarea>`, ["textarea has no room"]],
  ["cutTexts", `<input placeholder="Search"><textarea placeholder="${LONG}" rows="5"></textarea>`, []],
  ["brokenLabels", `<button style="width:70px">Save changes</button>`, ["button breaks"]],
  [
    "brokenLabels",
    `<button style="width:120px">Organizations <b class="chip">12</b></button>`,
    ["button breaks"],
  ],
  [
    "brokenLabels",
    `<b class="chip" style="width:60px;white-space:normal">in progress</b>`,
    ["b.chip breaks"],
  ],
  ["brokenLabels", `<button style="width:150px"><b style="display:block">Costs</b>this month</button>`, []],
  ["brokenLabels", `<p style="width:60px">in progress</p>`, []],
  ["chineseTexts", `<p title="好">ok</p><p lang="zh">中文</p>`, ["p says “好” in Chinese"]],
  [
    "chineseTexts",
    "<p>Ā 1</p><p data-no-i18n>Ģ</p><p>by Ģ</p>",
    ["p may translate “Ā 1”: whose words are these?"],
  ],
  ["smallTargets", `<button style="width:60px;height:24px"></button>`, ["button is 60 × 24 px"]],
  [
    "smallTargets",
    `<style>#rim{position:relative;margin:20px;width:24px;height:24px}#rim::after{content:"";position:absolute;inset:-10px}</style><button id="rim">x</button>`,
    [],
  ],
  ["smallTargets", `<div style="height:44px" onclick="0"><button type="button">open</button></div>`, []],
  ["smallTargets", `<label style="display:block;padding:12px"><input type="checkbox"> Remember</label>`, []],
  ["smallTargets", `<p>More is <a href="#/wiki">in the wiki</a>.</p>`, []],
  ["smallTargets", `<div style="height:2000px"></div><button style="width:60px;height:60px">x</button>`, []],
  ["barriers", `<p style="color:#999">pale</p>`, ["p color-contrast"]],
  ["barriers", `<img src="icon.svg">`, ["img image-alt"]],
  ["barriers", `<p>plain</p>`, []],
];

for (const [name, layout, cases] of [
  ["desktop", desktop, ON_A_DESKTOP],
  ["phone", phone, ON_A_PHONE],
] as const) {
  test.describe(name, () => {
    test.use(layout);

    // All cases of a layout share one page, so the first that fails ends the test and hides those
    // after it. State inside the page lasts from case to case as well: barriers() checks the rail
    // only the first time.
    test("each look finds its fault, and only that", async ({ page, errors }) => {
      await openForWalk(page, 1, "/?lang=en");
      // Nothing happens by itself on this page, so nothing draws over the markup that the cases
      // put there.
      await visit(page, "#/changelog");
      for (const [look, markup, faults] of cases) {
        // The function is sent to the browser as source and can't see the loop's variables, hence
        // the argument. Elements couldn't come back either; look() has already turned them into
        // strings.
        const found = await page.evaluate(
          ([look, markup]) => {
            (document.querySelector("#m-screen") ?? document.querySelector("#view"))!.innerHTML = markup;
            // Starts in the same task as the change of markup, before the page can react to it.
            // Only one look runs, as others may object to the same markup.
            return __walk.look([look]);
          },
          [look, markup] as const,
        );
        // nameOf() climbs to the nearest element with an id or a class. A bare button is therefore
        // named with its container in front, which is cut off here, while p.cut already stands
        // alone and stays as it is.
        const names = found.map(({ fault }) => fault.replace(/^.*(#m-screen\.m-screen|#view) > /, ""));
        const expected = faults.map((fault) => expect.stringContaining(fault));
        // Compares the whole list, so one finding too many fails as surely as one too few.
        expect(names, `${look}: ${markup}`).toEqual(expected);
      }
      // Some of these faults make the panel itself too large.
      expect(errors.splice(0).filter((error) => !error.includes("than its window"))).toEqual([]);
    });
  });
}

/** An address of walk-hasty.pages.ts, and what is wrong there. */
const HASTY: [address: string, look: Look, fault?: string][] = [
  ["#/twice", "hurry", "send “寄出” sends POST /api/diary"],
  ["#/once", "hurry"],
  ["#/loose", "hurry", "openLoose “记” opens “随手记”, which loses words by Escape, a click beside it"],
  ["#/safe", "hurry"],
  ["#/late", "hurry", "readLate “读”: its late answer draws into the next page"],
  ["#/in-time", "hurry"],
  ["#/boasting", "unheard", "“已记下” is a lie, after #/boasting: boast “记下”"],
  ["#/careless", "unheard", "forget “记下” loses “慢慢来"],
  ["#/modest", "unheard"],
  ["#/pretending", "failing", "says “还没有日记” though it couldn't be read"],
  ["#/honest", "failing"],
  ["#/restless", "deadControls", "holds back every press"],
  ["#/ticking", "deadControls"],
];

// Each address gets a test and thus a fresh document, because the walk remembers there which kinds
// of control it has pressed and wouldn't press them again at the next address.
for (const [address, look, fault] of HASTY) {
  test(`${look} finds ${fault ? "the fault" : "nothing"} at ${address}`, async ({ page, daemon }) => {
    await withPages(page, "walk-hasty");
    await daemon.overrule({ path: "/api/diary", body: { ok: true } });
    await prepareWalk(page);
    // Has to be added before goto(), since init scripts run ahead of the page's own. It needs
    // __walk to be there by then.
    if (look === "failing") await page.addInitScript(() => __walk.refuseReads());
    await page.goto(`/${address}`);
    const found = await visit(page, address, [look]);
    // Other findings may stand beside the expected one, unlike in the cases above.
    expect(found.map((one) => one.fault).join()).toContain(fault ?? "");
    // Decides the addresses without a fault, where a single finding of whatever kind fails the
    // test.
    expect(found.length > 0).toBe(fault !== undefined);
  });
}
