// The wiki's own markdown, what a link in it leads to, and which words of a line count as changed.

import type { Page } from "@playwright/test";
import { withModules } from "./modules";
import { expect, test } from "./panel";

declare const modules: typeof import("../web/wiki/markdown") &
  typeof import("../web/wiki/word-diff") &
  typeof import("../web/wiki/state");

async function open(page: Page): Promise<void> {
  await withModules(page, "wiki/markdown", "wiki/word-diff", "wiki/state");
  await page.goto("/#/changelog");
}

/**
 * Each key is passed to expect as its message, so a failing case is named. In the table case a row
 * of one cell isn't filled up and a row of three isn't cut to the two columns of the head. A <br>
 * in a cell survives there, while the <img> further down comes out escaped.
 */
const SOURCES: Record<string, [source: string, markup: string]> = {
  "nothing at all": [" \n\n", '<p class="muted">（空文件）</p>'],
  "a paragraph over two lines": ["一\n  二\r\n\n三", "<p>一 二</p><p>三</p>"],
  "headings begin at the margin": ["# 大\n #不是\n#### 也不是", "<h1>大</h1><p>#不是 #### 也不是</p>"],
  "text under an item stays in its list": [
    "- 一\n  - 二\n说明\n\n后",
    "<ul><li>一</li><li>二</li><p>说明</p></ul><p>后</p>",
  ],
  "rules may mix their signs": ["*-*\n- - -", "<hr><ul><li>- -</li></ul>"],
  "rows keep their own cells": [
    "| a | b |\n|:-|-:|\n| 1<br>1 |\n| 2 | 3 | 4 |\n后",
    "<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>1<br>1</td></tr><tr><td>2</td><td>3</td><td>4</td></tr></tbody></table><p>后</p>",
  ],
  "one column is no table": ["| a |\n|---|", "<p>| a | |---|</p>"],
  "markup is text": [
    '<img src=x onerror="a"> `**b**`',
    "<p>&lt;img src=x onerror=&quot;a&quot;&gt; <code>**b**</code></p>",
  ],
  "code is no markup, and a star that marks nothing stays": [
    "`[[林晚]]` **`c`** 2**3，3**2；** 重 ** **重 **",
    "<p><code>[[林晚]]</code> <strong><code>c</code></strong> 2**3，3**2；** 重 ** <strong>重 </strong></p>",
  ],
};

test("documents read as their source says, and nothing in them is markup", async ({ page }) => {
  await open(page);
  for (const [name, [source, markup]] of Object.entries(SOURCES))
    expect(await page.evaluate((text) => modules.mdToHTML(text).text, source), name).toBe(markup);
  // Only the first text has fields between two fences and loses them, together with the blank line
  // after. An unclosed fence and an empty pair must come back untouched, hence cut.slice(1) as the
  // expectation.
  const cut = ["---\nid: a\n---\n\n# 头", "---\n没有结尾", "---\n---\n头"];
  expect(await page.evaluate((texts) => texts.map(modules.stripFrontmatter), cut)).toEqual([
    "# 头",
    ...cut.slice(1),
  ]);
});

test("a link finds its document by name, node or piece, and never guesses between two", async ({ page }) => {
  await open(page);
  const found = await page.evaluate(() => {
    const file = (path: string, id = "") => ({
      path,
      id,
      maturity: "",
      revisions: 0,
      visible: true,
      modified: "",
      size: 0,
    });
    // The ids and names collide on purpose. "people" is the id of two files and gives null, while
    // "x" is the id of a/goals.md and the name of b/x.md, and the name wins. The mdToHTML call
    // below resolves against this same tree, because the page isn't loaded again.
    modules.wiki._wikiTree = {
      a: [file("a/林晚.md", "people"), file("a/工作 R&D.md", "work"), file("a/goals.md", "x")],
      b: [file("b/陈屿.md", "people"), file("b/林晚.md"), file("b/x.md", "y")],
    };
    return ["林晚", "work", "people", "x", "R&D", "人-陈屿", "人-物", "没有"].map(modules.resolveWikiLink);
  });
  expect(found).toEqual([
    "a/林晚.md",
    "a/工作 R&D.md",
    null,
    "b/x.md",
    "a/工作 R&D.md",
    "b/陈屿.md",
    null,
    null,
  ]);
  const link = await page.evaluate(() => modules.mdToHTML("[[工作 R&D]] [[没有]]").text);
  expect(link).toContain("#/wiki/a%2F%E5%B7%A5%E4%BD%9C%20R%26D.md");
  expect(link).toContain('class="wikilink dangling"');
});

test("the words that changed are marked, unless the lines have too little in common", async ({ page }) => {
  await open(page);
  // The third value joins the segments with "|", a changed one being written as -old+new; null
  // means no marking. In the times the shared hyphen is drawn into the change. Taking words and
  // spaces singly, the long pair has 499 by 501 pieces, or 249999 pairs, and is still compared;
  // 502 by 502 gives null, though both texts are equal.
  const cases: [string, string, string | null][] = [
    ["a b", "a c", "a| |-b+c"],
    // Where both ways are as good, what was there goes first.
    ["甲乙", "乙甲", "-甲+|乙|-+甲"],
    ["time: 10-12 ok", "time: 11-13 ok", "time|:| |-10-12+11-13| |ok"],
    ["2024-10-05", "2025-11-06", null],
    ["", "a", null],
    ["a ".repeat(250).trim(), "a ".repeat(251).trim(), "long"],
    ["a ".repeat(251), "a ".repeat(251), null],
  ];
  for (const [before, after, expected] of cases) {
    const segments = await page.evaluate(([a, b]) => modules.wudWordDiff(a, b), [before, after] as const);
    const said =
      segments?.map((one) => ("same" in one ? one.same : `-${one.del}+${one.add}`)).join("|") ?? null;
    // For the long pair it only matters that segments came at all, so what is over 100 characters
    // is reduced to "long".
    expect(
      said !== null && said.length > 100 ? "long" : said,
      `${before.slice(0, 20)} → ${after.slice(0, 20)}`,
    ).toBe(expected);
  }
});
