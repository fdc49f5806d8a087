// The steps behind an agent's turn: how they are read and written, and the panel that shows them, which has to stay as
// its owner left it while the conversation around it is drawn again and again.

import type { Page } from "@playwright/test";
import { metaHTML, stepDuration, tokenPair, traceDuration, usagePair } from "../web/chat/steps/footer";
import type { PanelPatch } from "../web/chat/steps/panel";
import { adapt, entriesOf, type Step } from "../web/chat/steps/records";
import { withModules } from "./modules";
import { expect, test } from "./panel";

/**
 * The declaration gives types alone. The value is a global of the page that `openPanel` loads, so
 * `modules` can be used only inside functions that run there through `page.evaluate`, not in the
 * test process. A module added to this type has to be added to the names in `openPanel` too.
 * Otherwise the code compiles, and the member is undefined in the browser.
 */
declare const modules: typeof import("../web/chat/conversation/paging") &
  typeof import("../web/chat/steps/panel") &
  typeof import("../web/chat/steps/wiring") &
  typeof import("../web/chat/message/turns") &
  typeof import("../web/core/drawing/keyed") &
  typeof import("../web/core/markup");

test.describe("steps", () => {
  // Each key is a raw line and each value the one step that it has to become, while null stands
  // for a line that gives no step. The near misses matter most. "💬 Agent： hi" loses its label, but
  // "💬 Agents are slow" keeps its first word, and a tool sign with nothing behind it still gives a
  // step with a default name.
  const LINES: Record<string, Partial<Step> | null> = {
    "": null,
    "● 会话开始": null,
    "🧠 先看日历": { kind: "thinking", text: "先看日历" },
    "💭先看日历": { kind: "thinking", text: "先看日历" },
    "💬 Agent： hi": { kind: "note", text: "hi" },
    "💬 Agents are slow": { kind: "note", text: "Agents are slow" },
    "🔧 read › a.txt": { kind: "tool", tool: "read", text: "a.txt" },
    "🔧 调用工具 search": { kind: "tool", tool: "search", text: "" },
    "🔧": { kind: "tool", tool: "工具", text: "" },
    "↩️ 返回：ok": { kind: "tool_result", text: "ok" },
    "↩ ✗ 没有权限": { kind: "tool_result", text: "✗ 没有权限", err: true },
    "✓ 用时 3 秒": { kind: "result", text: "用时 3 秒" },
    "📤 好了": { kind: "note", text: "好了", final: true },
    "  plain words ": { kind: "note", text: "plain words" },
  };
  for (const [line, step] of Object.entries(LINES)) {
    test(`the line "${line}"`, () => {
      // A source may list its lines as bare strings or as objects with a `text`, and both forms
      // have to give the same step.
      for (const rawLines of [[line], [{ text: line }]])
        expect(adapt({ rawLines })).toEqual(step ? [step] : []);
    });
  }

  test("an answer that was already said isn't said again", () => {
    // The first two lines differ in their sign and in one line break. They count as the same
    // answer because blanks of any kind are compared alike. The wording that came first is kept
    // with its line break, and the third line stays because it says something else.
    const rawLines = ["💬 都 对\n了", "📤 都 对 了", "📤 还有一句"];
    expect(adapt({ rawLines }).map((step) => step.text)).toEqual(["都 对\n了", "还有一句"]);
  });

  test("records of any form give steps; without a usable one the raw lines count", () => {
    // The first two records are no objects and are dropped. The third has `type` in place of
    // `kind`, an older word for thinking and a number as text, which becomes "5". The fourth has
    // an unknown kind and falls back to a note, with `err: 1` turned into true. The fifth loses
    // its negative duration and its empty tool name but remains a step.
    const steps = [
      null,
      "x",
      { type: "thought", text: 5 },
      { kind: "dance", err: 1 },
      { kind: "tool", ms: -1, tool: "" },
    ];
    expect(adapt({ steps, rawLines: ["🧠 unused"] })).toEqual([
      { kind: "thinking", text: "5" },
      { kind: "note", text: "", err: true },
      { kind: "tool", text: "" },
    ]);
    // Neither null nor 7 is usable, so the list counts as empty and the raw lines are read. In the
    // case above, three usable records were enough to leave "🧠 unused" out.
    expect(adapt({ steps: [null, 7], rawLines: ["🧠 used"] })).toEqual([{ kind: "thinking", text: "used" }]);
    // Values that aren't lists at all give an empty result and don't throw.
    expect(adapt({ steps: "no list", rawLines: 3 })).toEqual([]);
  });

  test("of more than 500 steps the newest are kept, unless the source left some out itself", () => {
    // One note more than the limit. The result again has 501 entries: a folded line that speaks
    // for note "0", then the 500 notes from "1" to "500".
    const notes = Array.from({ length: 501 }, (_, i) => ({ kind: "note", text: `${i}` }));
    const folded = adapt({ steps: notes });
    expect(folded).toHaveLength(501);
    expect(folded[0]).toEqual({ kind: "folded", text: "（前 1 步已折叠，共 501 步）" });
    expect(folded.at(1)!.text).toBe("1");
    // A list that begins with a folded line of its own has been shortened by its source, so
    // nothing more is cut: 1 + 501 = 502. Cutting again would put a second count in front that
    // knows nothing of the first.
    const byItself = [{ kind: "folded", text: "前面的省了" }, ...notes];
    expect(adapt({ steps: byItself })).toHaveLength(502);
    // Behind another step, a folded record adds nothing, and of these two records one step
    // remains.
    expect(adapt({ steps: [notes[0], byItself[0]] })).toHaveLength(1);
  });

  test("returns join the tool they follow, and the final answer shows only where it says more", () => {
    // Returns 1 and 2 follow the tool directly or through another return, so both belong to it.
    // Return 3 comes after a note has ended that run, and therefore it stands as an entry of its
    // own.
    const steps = adapt({ rawLines: ["🔧 a", "↩ 1", "↩ 2", "💬 so", "↩ 3", "📤 the end"] });
    // Writes each entry as one string, the step first and its returns after it, since `join()`
    // without an argument puts commas between them. The tool "a" with two returns reads "a,1,2".
    const shown = (bodyText?: string) =>
      entriesOf(steps, bodyText).map(({ step, results }) =>
        [step.text || step.tool, ...results.map((r) => r.text)].join(),
      );
    // Without a body to compare with, the final answer is left out. With one, it is left out when
    // both say the same apart from blanks, as "the  end" and "the end" do. Only a body with other
    // words lets it appear, because then the message itself doesn't show it.
    expect(shown()).toEqual(["a,1,2", "so", "3"]);
    expect(shown("the  end")).toEqual(["a,1,2", "so", "3"]);
    expect(shown("something else")).toEqual(["a,1,2", "so", "3", "the end"]);
  });
});

test.describe("footers", () => {
  test("durations are rounded before they are split", () => {
    // Reduces the footer's markup to its words, so that the expectations below don't depend on how
    // its parts are tagged.
    const written = (ms: number) =>
      metaHTML({ elapsed_ms: ms })
        .text.replace(/<[^>]*>/g, "")
        .trim();
    // The unit has to be chosen after rounding. 999.7 ms rounds to 1000 and is written in seconds;
    // 59,960 ms rounds to 60.0 seconds and becomes "1 分 0 秒", not "60.0 秒". In the same way
    // 119,600 ms is 120 whole seconds, which gives two minutes and not "1 分 60 秒".
    expect([450, 999.7, 12_340, 59_960, 119_600, 125_000].map(written)).toEqual([
      "450 毫秒",
      "1.0 秒",
      "12.3 秒",
      "1 分 0 秒",
      "2 分 0 秒",
      "2 分 5 秒",
    ]);
    // `map` hands the index to the function as a second argument. `traceDuration` and
    // `stepDuration` are passed directly, so an optional second parameter added to either would
    // receive 0, 1 and so on here.
    expect([400, 61_500].map(traceDuration)).toEqual(["0.4 秒", "1 分 2 秒"]);
    // A step's duration is written shorter than a turn's. It has one decimal below ten seconds and
    // whole seconds from there on, without minutes: 9,940 ms gives 9.9, 9,960 ms would round to
    // 10.0 and is written as 10, and 75,400 ms stays "75 秒".
    expect([999, 9_940, 9_960, 75_400].map(stepDuration)).toEqual(["999 毫秒", "9.9 秒", "10 秒", "75 秒"]);
  });

  test("tokens are told apart as far as the record allows", () => {
    // Two zeros leave nothing to tell, so there is no text. Null is different from zero: it means
    // that the number isn't known and is written as a dash. A number that comes as a string, such
    // as "≥900", is taken over as it is.
    expect(tokenPair(0, 0)).toBe("");
    expect(tokenPair(null, 1234)).toBe("非缓存 — · 含缓存 1,234");
    expect(tokenPair("≥900", 0)).toBe("非缓存 ≥900 · 含缓存 0");
    // Without the cached reads the turn used 100 + 20 = 120 tokens, and the total less the reads,
    // 1120 − 1000, gives the same.
    const split = {
      input_tokens: 100,
      output_tokens: 20,
      cache_read_tokens: 1000,
      cache_create_tokens: 0,
      total_tokens: 1120,
    };
    expect(usagePair(split)).toEqual({ nc: 120, all: 1120 });
    // Input and output are missing here, so the part without cached reads comes from the total:
    // 500 − 400 = 100. A total alone can't be divided, which is why the next case gives null and
    // the footer then writes a single number.
    expect(usagePair({ cache_read_tokens: 400, total_tokens: 500 })).toEqual({ nc: 100, all: 500 });
    expect(usagePair({ total_tokens: 500 })).toBeNull();
    // The runner comes from a record and may hold any characters, so it has to reach the markup
    // escaped.
    expect(metaHTML({ usage: { total_tokens: 500 }, model: "m", runner: "<r>" }).text).toContain(
      "500 tokens · m · &lt;r&gt;",
    );
    expect(metaHTML({ elapsed_ms: 0 }).text).toBe("");
  });
});

/**
 * Draws a conversation as every conversation is drawn: rows with the markup of their panels, again after each read.
 * What is in `words` stands beside a panel, so other words make another row.
 */
async function draw(page: Page, panels: Record<string, PanelPatch>, words = ""): Promise<void> {
  // The arguments are serialized on their way into the browser. `panels` can therefore carry plain
  // data but no functions and no finished markup. A test that needs markup in a patch calls
  // `ProcessPanel.update` inside the page, as the one on scrolling does for `controls`.
  await page.evaluate(
    ([panels, words]) => {
      const { drawRows, element, html, ProcessPanel } = modules;
      const view = document.getElementById("view")!;
      // The container is made only when the view has none. Later calls must meet the same `#rows`
      // with its earlier rows, or every drawing would be a first one and the tests on what is kept
      // would show nothing. A test that empties the view gets a new container here.
      if (!view.querySelector("#rows")) view.replaceChildren(element(html`<div id="rows"></div>`));
      // The panel's id is also the key of its row, so a later call with the same id draws over the
      // same row.
      const rows = Object.entries(panels).map(([id, options]) => ({
        key: id,
        markup: html`<div class="wx-row them"><div class="msg-col">${words}${ProcessPanel.render({ id, ...options })}</div></div>`,
      }));
      // Drawing comes first, because `mount` is given the view and has to find the new panels in
      // it. It runs after each drawing, also when no row has changed.
      drawRows(view.querySelector("#rows")!, rows);
      ProcessPanel.mount(view);
    },
    [panels, words] as const,
  );
}

/**
 * The key goes between quotes into a CSS selector, so ids with colons or Chinese characters work
 * as they stand. A quotation mark in an id would break it.
 */
const panel = (page: Page, key: string) => page.locator(`.pp[data-pp-key="${key}"]`);
const entry = (page: Page, key: string) => panel(page, key).locator(".pp-entry");
/**
 * `first` shifts the numbers in the texts, so that a second turn has steps that can't be mistaken
 * for those of the first: `notes(2, 500)` gives "step 500" and "step 501".
 */
const notes = (count: number, first = 0) =>
  Array.from({ length: count }, (_, i) => ({ kind: "note", text: `step ${first + i}` }));

async function openPanel(page: Page): Promise<void> {
  const names = [
    "chat/conversation/paging",
    "chat/steps/panel",
    "chat/steps/wiring",
    "chat/message/turns",
    "core/drawing/keyed",
    "core/markup",
  ];
  await withModules(page, ...names);
  await page.goto("/#/scenes");
  // Loading the page doesn't mean that the global is there yet. An evaluation that used `modules`
  // before this wait is over could end in a ReferenceError.
  await page.waitForFunction(() => "modules" in globalThis);
}

test.describe("the panel", () => {
  test.beforeEach(({ page }) => openPanel(page));

  test("shows what there is, and nothing where there is nothing", async ({ page }) => {
    // The four panels cover what there can be to show: nothing at all, a footer alone, a turn
    // whose single step is its final answer, and a turn that has just begun. The final answer
    // isn't repeated among the steps, so the opened panel of `finished` says that there is no
    // record.
    await draw(page, {
      none: {},
      footer: { meta: { elapsed_ms: 1500 } },
      finished: { steps: [{ kind: "note", text: "done", final: true }], meta: { runner: "VelAgent" } },
      starting: { live: true },
    });
    await expect(panel(page, "none")).toHaveCount(0);
    await expect(panel(page, "footer")).toHaveText("1.5 秒");
    await expect(panel(page, "finished")).toHaveText("▸ 看处理过程");
    await entry(page, "finished").click();
    await expect(entry(page, "finished")).toHaveText("▾ 收起");
    await expect(panel(page, "finished")).toContainText("这轮没有留下过程记录");
    await expect(panel(page, "finished").locator(".pp-foot")).toHaveText("VelAgent · 放大", {
      useInnerText: true,
    });
    await entry(page, "starting").click();
    await expect(panel(page, "starting")).toContainText("（刚启动，正在读资料…）");
  });

  test("a poll writes only what is new, however long the turn", async ({ page }) => {
    // `collapsed: false` opens the panel once. The drawings below leave it out, and the panel has
    // to stay as it is when a patch doesn't mention it.
    await draw(page, { live: { live: true, steps: notes(500), collapsed: false } });
    await page.evaluate(() => {
      const written: string[] = [];
      Object.assign(globalThis, { written });
      const name = (node: Node) => node.textContent!.trim();
      // Notes the type of every change and the text of every node that came or went, with a minus
      // before those that went. It is installed after the first drawing, so the 500 rows of that
      // one aren't in the list.
      new MutationObserver((records) => {
        for (const { type, addedNodes, removedNodes } of records)
          written.push(
            type,
            ...[...removedNodes].map((node) => `-${name(node)}`),
            ...[...addedNodes].map(name),
          );
      }).observe(document.getElementById("view")!, {
        childList: true,
        attributes: true,
        characterData: true,
        subtree: true,
      });
    });
    // `splice(0)` returns the list and empties it in one go, so each call tells only what has been
    // written since the last.
    const written = () =>
      page.evaluate(() => (globalThis as unknown as { written: string[] }).written.splice(0));
    await draw(page, { live: { live: true, steps: notes(500) } });
    // The same steps once more must not touch the document at all. Even an attribute set to its
    // old value would be noted here.
    expect(await written()).toEqual([]);
    await draw(page, { live: { live: true, steps: notes(501) } });
    // With 501 steps the first makes room for the folded line and the last is added. A list that
    // was built anew would also bring the texts of the 499 steps between them. The sets leave
    // aside in how many records the browser reports this.
    expect(new Set(await written())).toEqual(
      new Set(["childList", "-step 0", "（前 1 步已折叠，共 501 步）", "step 500"]),
    );
  });

  test("opened steps stay open while they grow, while old ones roll off, and when the row is drawn anew", async ({
    page,
  }) => {
    const thought = (text: string) => ({ kind: "thinking", text });
    const tool = { kind: "tool", tool: "read", text: "a.txt" };
    const live = (...steps: object[]) => draw(page, { live: { live: true, steps } });
    // The tool stands fourth and the thought last, so the thought counts as still going on and is
    // labelled "思考中". The clicks that follow open the panel, then the thought, then what the tool
    // returned.
    await live(...notes(3), tool, { kind: "tool_result", text: "40 rows" }, thought("first the calendar"));
    await entry(page, "live").click();
    await page.getByText("思考中").click();
    await page.getByText("展开 ›").click();
    // Now the three notes are gone from the front, the thought has grown, and a note stands behind
    // it. Tool and thought have both moved up by three places and the thought has another text.
    // Neither place nor text alone would therefore find the opened steps again.
    await live(
      tool,
      { kind: "tool_result", text: "40 rows" },
      thought("first the calendar, then the mail"),
      ...notes(1),
    );
    const shown = async () => {
      await expect(page.getByText("40 rows")).toBeVisible();
      await expect(page.locator(".pp-out", { hasText: "then the mail" })).toBeVisible();
      await expect(page.getByText("已思考")).toBeVisible();
    };
    await shown();
    // A patch without steps. Those from before have to be kept, along with which of them are open.
    const again = { live: { live: true } };
    await draw(page, again, "other words");
    await shown();
    // Empties the view altogether, so nothing in the document can remember what was open. What
    // appears after the next drawing has to come from state that is held outside the elements.
    await page.evaluate(() => document.getElementById("view")!.replaceChildren());
    await draw(page, again);
    await shown();
  });

  test("the list follows its end until its owner scrolls up, and stays there through every drawing", async ({
    page,
  }) => {
    const body = page.locator(".pp-body");
    // Zero means that the end is in sight. Positions can be fractions of a pixel, hence the
    // rounding.
    const fromEnd = () => body.evaluate((it) => Math.round(it.scrollHeight - it.scrollTop - it.clientHeight));
    const top = () => body.evaluate((it) => it.scrollTop);
    const scrollTo = async (where: number) => {
      await body.evaluate((it, where) => it.scrollTo(0, where), where);
      // Browsers report a scroll in the next frame, before the callbacks of that frame. After this
      // wait a listener for it has run, so the next drawing can already know where the owner has
      // gone.
      await page.evaluate(() => new Promise(requestAnimationFrame));
    };
    await draw(page, { live: { live: true, steps: notes(40), collapsed: false } });
    expect(await fromEnd()).toBe(0);
    await draw(page, { live: { live: true, steps: notes(60) } });
    expect(await fromEnd()).toBe(0);
    // A place well above the end. From here on more steps, another row and a changed head must
    // each leave the list at exactly 100.
    await scrollTo(100);
    await draw(page, { live: { live: true, steps: notes(80) } });
    expect(await top()).toBe(100);
    await draw(page, { live: { live: true, steps: notes(81) } }, "other words");
    expect(await top()).toBe(100);
    // `html` gives a value of the page, so the controls are made there and not handed over from
    // the test.
    await page.evaluate(() => modules.ProcessPanel.update("live", { controls: modules.html`正在停止…` }));
    await expect(panel(page, "live").locator(".pp-head")).toHaveText("▾ 收起正在停止…");
    expect(await top()).toBe(100);
    // The browser stops at the end when the number is too large. Being back at the end makes the
    // list follow again, which the drawing below shows with another row as well.
    await scrollTo(1e6);
    await draw(page, { live: { live: true, steps: notes(90) } }, "yet other words");
    expect(await fromEnd()).toBe(0);
    // The next turn has the same panel, and nobody has scrolled in it yet.
    await scrollTo(100);
    // The count falls from 90 to 2 and the numbers begin at 500, which makes it another turn under
    // the same key. Forty steps at last are enough to scroll, and the list must follow them
    // although the owner had left the one before at 100.
    for (const count of [2, 4, 40]) await draw(page, { live: { live: true, steps: notes(count, 500) } });
    expect(await fromEnd()).toBe(0);
  });

  test("fetched steps open at their beginning, in view", async ({ page }) => {
    await draw(page, { turn: { pending: true } });
    await page.evaluate(() => {
      // A box of 300 pixels with 290 above the panel leaves almost no room below its button. What
      // opens there would be out of sight unless the conversation is scrolled along.
      document.getElementById("rows")!.style.cssText = "height:300px;overflow:auto;padding-top:290px";
    });
    await entry(page, "turn").click();
    await expect(page.getByText("正在取处理过程…")).toBeInViewport({ ratio: 1 });
    // The fetched steps take the place of the waiting line and are taller than it, so coming into
    // view once, at the click, isn't enough. "step 6" is the last of the seven.
    await page.evaluate((steps) => modules.ProcessPanel.update("turn", { steps, pending: false }), notes(7));
    await expect(page.getByText("step 6")).toBeInViewport({ ratio: 1 });
    // Fifty steps don't fit, and this turn isn't live. Unlike the list of a running turn, it stays
    // at its beginning.
    await page.evaluate((steps) => modules.ProcessPanel.update("turn", { steps }), notes(50));
    expect(await page.locator(".pp-body").evaluate((it) => it.scrollTop)).toBe(0);
  });

  test("with the mouse on steps that have nothing to scroll, the conversation scrolls", async ({ page }) => {
    await draw(page, { turn: { steps: notes(3), collapsed: false } });
    const conversation = page.locator("#rows");
    await conversation.evaluate((it) => {
      // The space at the bottom gives the conversation something to scroll, while three steps
      // don't fill their own list. If the list held on to the wheel, the conversation would stay
      // at zero.
      it.style.cssText = "height:300px;overflow:auto;padding-bottom:900px";
    });
    await page.getByText("step 1").hover();
    await page.mouse.wheel(0, 60);
    // The wheel call returns before the page has scrolled, so the position is asked for until it
    // changes.
    await expect.poll(() => conversation.evaluate((it) => it.scrollTop)).toBeGreaterThan(0);
  });

  test("two agents whose names have the same length keep their panels apart", async ({ page }) => {
    const working = (who: string) => ({ live: true, steps: [{ kind: "note", text: `${who} reads` }] });
    // The two ids differ in their last character alone. A key that kept just the length, or put
    // the same filler in place of each such character, would make them one, and a click on the
    // second would open the first.
    await draw(page, { "live:g:1:小明": working("ming"), "live:g:1:小红": working("hong") });
    await entry(page, "live:g:1:小红").click();
    await expect(panel(page, "live:g:1:小红")).toContainText("hong reads");
    await expect(panel(page, "live:g:1:小明")).toHaveText("▸ 看处理过程");
  });

  test("the whole screen shows a copy that closes with the back button", async ({ page }) => {
    const steps = [
      { kind: "tool", tool: "read", text: "a.txt" },
      { kind: "tool_result", text: "40 rows" },
    ];
    await draw(page, { turn: { steps, collapsed: false, privacyNote: "仅你可见，对方看不到的处理细节" } });
    await page.getByRole("button", { name: "放大" }).click();
    const screen = page.getByRole("dialog", { name: "处理过程 仅你可见" });
    // The tool is opened in the copy. The last line of the test shows that the panel below has
    // kept its own state, in which the same return is hidden.
    await screen.getByText("a.txt").click();
    await expect(screen.getByText("40 rows")).toBeVisible();
    await page.goBack();
    await expect(screen).toHaveCount(0);
    // Going back closes the copy and stays on the page, so opening it must have added a step to
    // the history.
    await expect(page).toHaveURL(/#\/scenes$/);
    await expect(panel(page, "turn").getByText("40 rows")).toBeHidden();
  });
});

test.describe("turns", () => {
  test.beforeEach(({ page }) => openPanel(page));

  const TRACE = "/api/a2a/trace";
  const SESSIONS = "/api/autonomy/sessions";
  const AGENT = "/api/a2a/agents/%E8%AF%91%E8%80%85/trace";
  const steps = { steps: [{ kind: "note", text: "from the record" }] };
  // The session asked for is the second in the list, and the first has no lines. Taking the first
  // one instead of looking for the id would show nothing.
  const sessions = { sessions: [{ id: "chat-9" }, { id: "chat-7", lines: ["💬 from the lines"] }] };
  const NONE = "这轮没有留下过程记录";
  const FAILED = "没取到处理过程，收起再点开会再取一次";

  // These functions aren't called here. `drawTurn` puts their source text into the page, so they
  // may use `modules` and literals but no constant or helper of this file.
  const draws = {
    // The peer holds an ampersand and the message id a slash. Both have to be encoded in the
    // query, or the address would be split in the wrong place.
    friend: () => modules.msgTraceHTML({ peer: "lin&wan" }, "m/1", { steps: 3 }, "chat-7"),
    owner: () => modules.msgTraceHTML(null, "", { runner: "VelAgent" }, "chat-7"),
    agent: () =>
      modules.agentTurnProcHTML("译者", { ts: "2025-01-01T00:00:00Z", conv_id: "c 2", trace_steps: 5 }),
  };
  // A case has its name, the function in `draws`, the daemon's answers by path, the text that the
  // opened panel shows, and the requests in their order. For the agent, the time goes out in
  // milliseconds, so 2025-01-01T00:00:00Z is asked for as 1735689600000, and the blank in "c 2"
  // becomes %20.
  const cases: [string, keyof typeof draws, Record<string, unknown>, shown: string, asks: string[]][] = [
    [
      "a friend's message shows its record",
      "friend",
      { [TRACE]: steps },
      "from the record",
      [`${TRACE}?mid=m%2F1&peer=lin%26wan`],
    ],
    [
      "a message without a record shows the lines of its session",
      "friend",
      { [TRACE]: { steps: [] }, [SESSIONS]: sessions },
      "from the lines",
      [`${TRACE}?mid=m%2F1&peer=lin%26wan`, `${SESSIONS}?limit=80`],
    ],
    [
      "the owner's messages go by their session",
      "owner",
      { [SESSIONS]: sessions },
      "from the lines",
      [`${SESSIONS}?limit=80`],
    ],
    [
      "a session that is too old has left nothing",
      "owner",
      { [SESSIONS]: { sessions: [] } },
      NONE,
      [`${SESSIONS}?limit=80`],
    ],
    [
      "a named agent's turn goes by its time",
      "agent",
      { [AGENT]: steps },
      "from the record",
      [`${AGENT}?ts=1735689600000&conv=c%202`],
    ],
  ];
  const drawTurn = (page: Page, turn: keyof typeof draws) =>
    page.evaluate(
      `modules.drawChanged(document.getElementById("view"), (${draws[turn]})()); modules.ProcessPanel.mount(document.body)`,
    );

  for (const [name, turn, answers, shown, asks] of cases) {
    test(`${name}, and is read once`, async ({ page, daemon }) => {
      for (const [path, body] of Object.entries(answers))
        await daemon.overrule({ method: "GET", path, body });
      await drawTurn(page, turn);
      const button = page.locator(".pp-entry");
      await button.click();
      await expect(page.locator(".pp-rows")).toHaveText(shown);
      // Closing, opening again and drawing again are what could cause a second read. It would
      // appear as one more entry in the list of requests at the end.
      await button.click();
      await button.click();
      await drawTurn(page, turn);
      await expect(page.locator(".pp-rows")).toHaveText(shown);
      // The page asks for other things as well, so only the paths that this case answers are
      // compared.
      const asked = (await daemon.requests()).filter(({ path }) => path in answers);
      expect(asked.map(({ path, query }) => `${path}?${query}`)).toEqual(asks);
    });
  }

  test("a read that failed is made again at the next opening", async ({ page, daemon }) => {
    await daemon.overrule({ method: "GET", path: TRACE, status: 500 });
    await daemon.overrule({ method: "GET", path: SESSIONS, body: { sessions: [] } });
    await drawTurn(page, "friend");
    await page.locator(".pp-entry").click();
    await expect(page.locator(".pp-rows")).toHaveText(FAILED);
    // A drawing alone must not ask again. Conversations are drawn at every poll, and one failed
    // read would otherwise turn into a request each time. Closing and opening is what starts the
    // next.
    await drawTurn(page, "friend");
    await expect(page.locator(".pp-rows")).toHaveText(FAILED);
    await page.locator(".pp-entry").click();
    // The good answer is put in place while the panel is closed, so the opening after it is the
    // first read that can succeed.
    await daemon.overrule({ method: "GET", path: TRACE, body: steps });
    await page.locator(".pp-entry").click();
    await expect(page.locator(".pp-rows")).toHaveText("from the record");
  });

  test("a panel closes again while its steps are on their way", async ({ page, daemon }) => {
    // The answer is held back until `release`, which keeps the panel in its waiting state for as
    // long as the test looks at it.
    await daemon.overrule({ method: "GET", path: SESSIONS, held: true, body: sessions });
    await drawTurn(page, "owner");
    const button = page.locator(".pp-entry");
    await button.click();
    await expect(page.locator(".pp-rows")).toHaveText("正在取处理过程…");
    await button.click();
    await expect(page.locator(".pp-rows")).toHaveCount(0);
    await daemon.release();
  });

  test("a turn with nothing to open shows its own footer and never another's", async ({ page }) => {
    const lines = await page.evaluate(() => {
      const { agentTurnProcHTML, draw, html, msgTraceHTML } = modules;
      // The first turn has just a duration and the last just a runner, so each has a footer and no
      // button. The one between them has an empty record and must not take over the footer of a
      // neighbour.
      const turns = [
        msgTraceHTML(null, "", null, "", 1500),
        msgTraceHTML(null, "", {}),
        agentTurnProcHTML("译者", { ts: "", runner: "r" }),
      ];
      draw(document.getElementById("view")!, html`${turns.map((turn) => html`<p>${turn}</p>`)}`);
      // HTML ends a paragraph where a block such as a `div` begins, so a panel written inside one
      // can land beside it. The second selector finds it there, and empty lines are dropped
      // afterwards.
      return [...document.querySelectorAll("#view > p, #view > .pp")]
        .map((line) => line.textContent!.trim())
        .filter(Boolean);
    });
    expect(lines).toEqual(["1.5 秒", "r"]);
  });

  test("a group's running turns each have a row that counts their time", async ({ page, daemon }) => {
    // The owner has no picture.
    await daemon.overrule({ method: "GET", path: "/u/avatar", status: 404 });
    await page.clock.install({ time: "2025-01-01T09:00:00Z" });
    // Stops the clock at ten, so that the durations are exact. The first turn began at 09:59:01
    // and has run 59 seconds. The second has no `since` and counts from its first step at nine,
    // which makes one hour and no minutes.
    await page.clock.pauseAt("2025-01-01T10:00:00Z");
    const drawRunning = () =>
      page.evaluate(() => {
        const { drawChanged, html, liveTracesHTML, ProcessPanel } = modules;
        const traces = [
          { voice: "", steps: [], since: "2025-01-01T09:59:01Z" },
          { voice: "译者", steps: [{ kind: "note", text: "reads", ts: "2025-01-01T09:00:00Z" }] },
        ];
        const rows = liveTracesHTML(
          traces,
          "g:7",
          false,
          "阿澄",
          (voice) => html`<button>终止${voice}</button>`,
        );
        const wrote = drawChanged(document.getElementById("view")!, html`${rows}`);
        ProcessPanel.mount(document.body);
        // Tells whether the drawing has changed the document, which the last line of the test asks
        // for.
        return wrote;
      });
    await drawRunning();
    const rows = page.locator(".wx-row");
    await expect(rows.first().locator(".proc-head")).toHaveText("阿澄 分身 · 处理中 · 已 59 秒");
    await expect(rows.last().locator(".proc-head")).toHaveText("阿澄 译者 · 处理中 · 已 1 时 0 分");
    await expect(rows.first()).toContainText("我的分身正在干活…");
    await expect(rows.last()).toContainText("译者正在干活…");
    await expect(rows.last().getByRole("button", { name: "终止译者" })).toBeVisible();
    // Moves the stopped clock on by one second and runs the timers that are due. 59 seconds become
    // 60 and are written as "1 分 0 秒", without any new drawing.
    await page.clock.runFor(1000);
    await expect(rows.first()).toContainText("已 1 分 0 秒");
    // Time alone changes no markup, so a poll leaves the rows alone.
    expect(await drawRunning()).toBe(false);
  });
});

test.describe("the whole record of a session", () => {
  test.beforeEach(({ page }) => openPanel(page));

  const TRACE = "/api/autonomy/sessions/trace";
  const LIST = "/api/autonomy/sessions";
  // `evaluate` waits for a promise that the function returns. The test with the held answer
  // therefore keeps the result of this call and awaits it later.
  const open = (page: Page) =>
    page.evaluate(() => modules.ProcessPanel.openTrace({ id: "S-12", kind: "matter", title: "补数据" }));

  test("holds the prompts, all arguments, all returns and every duration", async ({ page, daemon }) => {
    // The 200 letters make the arguments longer than the 160 characters that the short line shows.
    // The short line has to be cut there and end in an ellipsis, while the opened step has them
    // whole and indented.
    const call = { path: "周报.xlsx", note: "x".repeat(200) };
    await daemon.overrule({
      method: "GET",
      path: TRACE,
      body: {
        started_at: "2025-01-01T10:00:00Z",
        partial: true,
        system_prompt: "s".repeat(1234),
        prompt: "<b>核对</b>",
        model: "vel",
        steps: [
          { kind: "reasoning", text: "look first", ms: 2300 },
          { kind: "tool", tool: "read", text: JSON.stringify(call), detail: JSON.stringify(call) },
          { kind: "tool_result", text: "40 行", detail: "all 40 rows", ms: 412 },
          { kind: "final", text: "done" },
        ],
        end: { duration_ms: 61_500, usage: { available: false, input_tokens: 5 }, error: "exit 1" },
      },
    });
    await open(page);
    const screen = page.getByRole("dialog", { name: "S-12 补数据" });
    // The start is given as ten o'clock UTC and expected as 18:00, so this line holds in a browser
    // whose time zone is eight hours ahead.
    await expect(screen).toContainText("2025/1/1 18:00:00 · 未收尾");
    await expect(screen.getByText("1,234 字")).toBeVisible();
    await screen.getByText("用户段").click();
    // The prompt's tags have to appear as characters. Drawn as markup, they would be missing from
    // the text.
    await expect(screen.getByText("<b>核对</b>")).toBeVisible();
    const tool = screen.locator(".pp-tool");
    await expect(tool.locator(".pp-brief")).toHaveText(`${JSON.stringify(call).slice(0, 160)}…`);
    // The duration belongs to the return in the record, but it is shown on the tool that the
    // return was joined to.
    await tool.getByText("412 毫秒").click();
    await expect(tool.getByText("all 40 rows")).toBeVisible();
    await expect(tool.locator(".pp-args")).toHaveText(JSON.stringify(call, null, 2), { useInnerText: true });
    await expect(screen.getByText("done")).toBeVisible();
    await expect(screen.getByText("exit 1")).toBeVisible();
    // 61,500 ms are rounded to 62 seconds. The usage says of itself that it isn't available, so
    // its five input tokens must not appear between duration and model.
    await expect(screen.locator(".pp-meta")).toHaveText("1 分 2 秒 · vel");
  });

  const record = { id: "S-12", lines: ["💬 worked"], duration_ms: 900, tokens: 1200 };
  // Behind the name stand the daemon's answer for the whole record, its answer for the list of
  // sessions, and the texts expected in this order. A 404 for the record leads on to the list,
  // where a session's lines may still be found. The other failures of the record are told at once.
  const answers: [string, object, object, string[]][] = [
    [
      "lines alone",
      { status: 404 },
      { body: { sessions: [record] } },
      ["这条没有完整记录", "worked", "900 毫秒 · 非缓存 — · 含缓存 1,200"],
    ],
    ["nothing at all", { status: 404 }, { body: {} }, ["这条没有完整记录", "这轮没有留下过程记录"]],
    ["a list that can't be read", { status: 404 }, { status: 500 }, ["HTTP 500"]],
    ["a stranger", { status: 401 }, {}, ["需要先登录面板"]],
    ["a reason", { status: 500, body: { error: "磁盘满了" } }, {}, ["磁盘满了"]],
    ["a bare status", { status: 502, text: "<html>" }, {}, ["HTTP 502"]],
    ["no connection", { cut: true }, {}, ["连不上澄枢"]],
  ];
  for (const [name, trace, list, shown] of answers) {
    test(`says so when there is ${name}`, async ({ page, daemon }) => {
      await daemon.overrule({ method: "GET", path: LIST, ...list });
      await daemon.overrule({ method: "GET", path: TRACE, ...trace });
      await open(page);
      const lines = page.locator(".pp-max-body").locator(".pp-tags, .pp-row, .pp-meta, [data-failed]");
      // With a list of texts, `toContainText` looks for elements that have them in this order and
      // lets others stand between them.
      await expect(lines).toContainText(shown);
    });
  }

  test("an answer that comes after the owner has closed it is dropped", async ({ page, daemon }) => {
    await daemon.overrule({ method: "GET", path: TRACE, held: true, body: { steps: [] } });
    // Not awaited here, since the answer is held and the call would not come back before the
    // release.
    const opened = open(page);
    await expect(page.getByText("正在取处理过程…")).toBeVisible();
    await page.keyboard.press("Escape");
    await daemon.release();
    // The late answer has been dealt with once this returns. Looking for the dialog earlier would
    // find none simply because nothing had arrived yet.
    await opened;
    await expect(page.locator("#pp-max")).toHaveCount(0);
  });
});

test.describe("paging", () => {
  test.beforeEach(({ page }) => openPanel(page));

  test("scrolling to the top reads an earlier page, until there is none", async ({ page }) => {
    const asked = await page.evaluate(async () => {
      const { chatPageApply, chatPageLimit, chatPageState, draw, html, pagesOf } = modules;
      const area = document.getElementById("view")!;
      area.style.cssText = "height:300px;overflow:auto;display:block";
      const state = chatPageState();
      const asked: number[] = [];
      // Plays a conversation of 40 messages. The state names the size of the next read, and the
      // answer tells it through `offset` how many messages lie before the page: 15 leaves 25, 30
      // leaves 10, and 40 leaves none.
      const read = async () => {
        const limit = Math.min(40, chatPageLimit(state, "lin"));
        asked.push(limit);
        chatPageApply(state, { offset: 40 - limit, total: 40 });
        draw(
          area,
          html`${Array.from({ length: limit }, (_, i) => html`<p style="height:50px">message ${40 - limit + i}</p>`)}`,
        );
      };
      const frame = () => new Promise(requestAnimationFrame);
      await read();
      pagesOf(state).wire(area, read);
      for (const _ of [1, 2, 3]) {
        // Near the top a read is due. Moving away to 300 afterwards makes the next round a real
        // movement again, since setting a position that is already there causes no scroll event.
        area.scrollTop = 50;
        await frame();
        area.scrollTop = 300;
        await frame();
      }
      // Another conversation begins with a first page of its own, whatever has been read in the
      // one before.
      asked.push(chatPageLimit(state, "another"));
      return asked;
    });
    // The second and third numbers come from the first two rounds. The third round adds none,
    // because the offset has reached zero.
    expect(asked).toEqual([15, 30, 40, 15]);
  });

  test("an organization's conversation is one with a whole id in the address", async ({ page }) => {
    // An id has 22 characters, here with both signs that are allowed besides letters and digits.
    // The rejected addresses have 23 characters, 21, then 22 with a full stop among them, and at
    // last a whole id that stands in the path and not behind a question mark.
    const id = "Ab3_-6789012345678901x";
    for (const [address, organization] of [
      [`#/chat?org_id=${id}`, id],
      [`#/chat/__vozud__?a=1&org_id=${id}?b=2`, id],
      [`#/chat?org_id=${id}y`, ""],
      [`#/chat?org_id=${id.slice(1)}`, ""],
      [`#/chat?org_id=${id.slice(1)}.`, ""],
      [`#/chat/org_id=${id}`, ""],
    ] as const) {
      // `replaceState` changes the address without a `hashchange` event, so the function is asked
      // about each address while the page stays where it is.
      await page.evaluate((address) => history.replaceState(null, "", address), address);
      expect(await page.evaluate(() => modules.vozudOrganizationID()), address).toBe(organization);
    }
  });
});

test("the owner watches a turn at work and looks its steps up afterwards", async ({ page, daemon }) => {
  await daemon.play("chat.pace", { factor: 0 });
  // The turn stops while it is at work and goes on at `chat.release`. Without this it could be
  // over before its steps have been opened.
  await daemon.play("chat.hold", { at: "working" });
  await page.goto("/#/chat");
  await page.locator("#vozud-input").fill("帮我看看今天的安排");
  await page.keyboard.press("Enter");
  const running = page.locator("#vozud-loading");
  await running.getByText("▸ 看处理过程").click();
  await expect(running.locator(".pp-tool").first()).toBeVisible();
  await daemon.play("chat.release");
  await expect(running).toHaveCount(0);
  // The running row has gone, and with it the panel that was open. The same steps are looked up
  // again from the finished message, which is the last one with a button.
  await page.locator(".pp-entry").last().click();
  const steps = page.locator(".pp-rows");
  await steps.getByText("展开 ›").first().click();
  await expect(steps.locator(".pp-tool .pp-out").first()).toBeVisible();
  await expect(page.locator(".pp-foot")).toContainText("含缓存");
});
