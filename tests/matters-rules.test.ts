// What a matter is said to be at, and how the steps of its run are put together. Both are taken from what the daemon sends.

import type { Page } from "@playwright/test";
import { withModules } from "./modules";
import { expect, test } from "./panel";

/**
 * Both modules are spread into one object, so the type is their intersection; of two exports with
 * one name, the later module's would win.
 */
declare const modules: typeof import("../web/matters/pills") & typeof import("../web/matters/live");

/**
 * The order matters: the script is swapped by a route, which catches just the requests made after
 * it is set.
 */
const open = async (page: Page) => {
  await withModules(page, "matters/pills", "matters/live");
  await page.goto("/#/changelog");
};

type Row = [status: string, group: string, line: string, pill: string, sub: string];

/**
 * The first three columns go in, the last two are expected. A short wait such as 等她回电 is the pill
 * itself, while the longer 等她从外地回来 moves below a plain 在等.
 */
const ROWS: readonly Row[] = [
  ["paused", "doing", "正在办：找车", "已暂停", ""],
  ["wait_confirm", "done", "待你确认，订好了", "待你确认", "订好了"],
  ["x", "you", "要你动手：去签字", "要你动手", "去签字"],
  ["x", "you", "等你定：两种合适", "等你", "两种合适"],
  ["x", "you", "要你给信息", "等你", ""],
  ["failed", "done", "没办成", "没办成", ""],
  ["done", "done", "已办完，三份都寄了", "办完", "三份都寄了"],
  ["running", "doing", "正在办：", "在办", ""],
  ["wait_external", "doing", "到 9 点再问", "等到点", "到 9 点再问"],
  ["wait_external", "doing", "等她回电", "等她回电", ""],
  ["wait_external", "doing", "等她从外地回来", "在等", "等她从外地回来"],
  ["new kind", "doing", "排着队，前面两件", "排队", "前面两件"],
];

test("a matter says where it stands in the Vozud's own words", async ({ page }) => {
  await open(page);
  // Each row comes back with its input, so one comparison covers the table and a mismatch names
  // its case.
  const said = await page.evaluate(
    (rows) =>
      rows.map(([status, group, line]) => {
        const { text, sub } = modules.mtpPill({ status, group, line });
        return [status, group, line, text, sub];
      }),
    ROWS as Row[],
  );
  expect(said).toEqual(ROWS);
});

test("a matter with parts stands where the most urgent of them does", async ({ page }) => {
  await open(page);
  const pills = await page.evaluate(() => {
    const kid = (title: string, status: string, group: string, line = "") => ({
      id: title,
      title,
      status,
      group,
      line,
      updated_at: "",
    });
    const parent = (...kids: ReturnType<typeof kid>[]) =>
      modules.mtpPill({ status: "parent", group: "doing", line: "在办", kids });
    // In the first, 乙 and 丙 both wait for the owner; 乙 comes first and gives 等你 with its name
    // before 哪天. In the second no part is waiting or running, so the parent stays at 在办 and the
    // failed part isn't mentioned.
    return [
      parent(kid("甲", "running", "doing"), kid("乙", "x", "you", "等你定：哪天"), kid("丙", "x", "you")),
      parent(kid("甲", "done", "done"), kid("乙", "failed", "done")),
    ].map(({ text, sub }) => [text, sub]);
  });
  expect(pills).toEqual([
    ["等你", "乙 · 哪天"],
    ["在办", ""],
  ]);
});

test("steps that come again, and those after a gap, end in one row of at most 500", async ({ page }) => {
  await open(page);
  const merged = await page.evaluate(() => {
    // The text of a step is its absolute position, so the ends of a merged row show which steps
    // were kept.
    const steps = (from: number, count: number) =>
      Array.from({ length: count }, (_, i) => ({ kind: "note", text: String(from + i) }));
    const show = ({ base, steps }: ReturnType<typeof modules.matterLiveMerge>) =>
      [base, steps.length, steps[0]?.text, steps.at(-1)?.text] as const;
    const held = { base: 0, steps: steps(0, 498) };
    // Held steps 0 to 497 and new ones 497 to 501 make 502, so the oldest two go and base becomes
    // 2. Steps from 600 leave a gap after 497, so the held ones are dropped. In the last, position
    // 12 is sent again and its new text 90 replaces the old.
    return [
      show(modules.matterLiveMerge(held, { from: 497, steps: steps(497, 5) })),
      show(modules.matterLiveMerge(held, { from: 600, steps: steps(600, 2) })),
      show(modules.matterLiveMerge({ base: 10, steps: steps(10, 3) }, { from: 12, steps: steps(90, 1) })),
    ];
  });
  expect(merged).toEqual([
    [2, 500, "2", "501"],
    [600, 2, "600", "601"],
    [10, 3, "10", "90"],
  ]);
});
