// The markdown of messages: what it becomes, that nothing in it can run, and that no text makes it slow.

import { mdActivity } from "../web/core/drawing/markdown";
import { expect, test } from "./panel";

/**
 * Builds the anchor that the cases expect. Both parts go in as they are, so a caller writes them
 * already escaped, with &amp; for an ampersand. Without a second argument the address is its own
 * label, as for an address that stands bare in a text.
 */
const link = (address: string, text = address) =>
  `<a href="${address}" target="_blank" rel="noopener">${text}</a>`;

/**
 * Each name leads to a source and the exact markup expected from it, so a changed attribute or
 * blank fails the case. A numbered list carries a start unless it begins at 1, and a jump opens a
 * new list: 0, 1, 7 gives one list from 0 with two items and another from 7. Dates must not be
 * counted on: "12. 30" and "12. 31" become two lists that both start at 12.
 */
const cases: Record<string, [source: string, markup: string]> = {
  "nothing gives nothing": ["", ""],
  "lines of one paragraph": ["一\n  二  \n\n三", "<p>一<br>二</p><p>三</p>"],
  emphasis: ["**重** *轻* `码` 2*3", "<p><strong>重</strong> <em>轻</em> <code>码</code> 2*3</p>"],
  "a star that marks nothing stays": [
    "`3*4` 是 12，`5*6` 是 30；3*4 是 12，5*6 是 30；2**3，3**2；12 * 4 瓶，24 * 4 瓶；** 重 ** *轻 *；3*4 是*十二*",
    "<p><code>3*4</code> 是 12，<code>5*6</code> 是 30；3*4 是 12，5*6 是 30；2**3，3**2；12 * 4 瓶，24 * 4 瓶；** 重 ** *轻 *；3*4 是<em>十二</em></p>",
  ],
  "amounts, hidden names and faces hold stars": [
    "牛奶*2 鸡蛋*30，250ml*16盒*2提，鸡蛋(大)*2 牛奶(小)*1\n王*明、李*华，王**、李**，*明、*华，138****1234\n(*^_^*) (*￣︶￣*) (*>﹏<*) \\*^o^*/",
    "<p>牛奶*2 鸡蛋*30，250ml*16盒*2提，鸡蛋(大)*2 牛奶(小)*1<br>王*明、李*华，王**、李**，*明、*华，138****1234<br>(*^_^*) (*￣︶￣*) (*&gt;﹏&lt;*) \\*^o^*/</p>",
  ],
  "a face is neither a rule, nor a quote, nor a point": ["-_-\n>_<\n- -!", "<p>-_-<br>&gt;_&lt;<br>- -!</p>"],
  "days stay the days that they are": [
    "12. 30 周三\n12. 31 周四\n1. 1 周五\n1. 2 周六",
    '<ol start="12"><li>30 周三</li></ol><ol start="12"><li>31 周四</li></ol><ol><li>1 周五</li></ol><ol><li>2 周六</li></ol>',
  ],
  "stars around words": [
    "*一，二* “*三 四*”，痕迹是*偶然*的，有***三件 事，***要办\n*笑了笑，摇头*没事。*优点：*快，和*E. coli*一样\n推荐*《三体》*和*《活着》*",
    "<p><em>一，二</em> “<em>三 四</em>”，痕迹是<em>偶然</em>的，有<em><strong>三件 事，</strong></em>要办<br><em>笑了笑，摇头</em>没事。<em>优点：</em>快，和<em>E. coli</em>一样<br>推荐<em>《三体》</em>和<em>《活着》</em></p>",
  ],
  "a blank before the last stars": ["**注意： **甲方", "<p><strong>注意： </strong>甲方</p>"],
  "code is no markup": [
    "`**a** [b](/c)` **`d`** [`e`](/f)",
    `<p><code>**a** [b](/c)</code> <strong><code>d</code></strong> ${link("/f", "<code>e</code>")}</p>`,
  ],
  headings: ["# 大\n#### 小\n##### 不是", "<h1>大</h1><h4>小</h4><p>##### 不是</p>"],
  "a list goes on": ["1. 一\n2) 二\n- 三", "<ol><li>一</li><li>二</li></ol><ul><li>三</li></ul>"],
  "a list begins again after other text": [
    "1. 一\n\n然后\n\n2. 二",
    '<ol><li>一</li></ol><p>然后</p><ol start="2"><li>二</li></ol>',
  ],
  "a second list under a line of text has its own numbers": [
    "早\n1. 一\n2. 二\n晚\n1. 三",
    "<p>早</p><ol><li>一</li><li>二</li></ol><p>晚</p><ol><li>三</li></ol>",
  ],
  "a list within another has its own numbers, and the outer one goes on": [
    "1. 一\n   1. 甲\n   2. 乙\n2. 二\n   - 丙",
    '<ol><li>一</li></ol><ol><li aria-level="2">甲</li><li aria-level="2">乙</li></ol><ol start="2"><li>二</li></ol><ul><li aria-level="2">丙</li></ul>',
  ],
  "one number for all items counts on": [
    "1. 一\n   - 甲\n1. 二\n\n1. 三",
    '<ol><li>一</li></ol><ul><li aria-level="2">甲</li></ul><ol start="2"><li>二</li></ol><ol start="3"><li>三</li></ol>',
  ],
  "items show the numbers that they have": [
    "0. 零\n1. 一\n7. 七",
    '<ol start="0"><li>零</li><li>一</li></ol><ol start="7"><li>七</li></ol>',
  ],
  "text under an item stays in its list": ["- 一\n说明\n- 二", "<ul><li>一</li><p>说明</p><li>二</li></ul>"],
  "quotes and rules end a paragraph": [
    "前\n> 引\n>引\n***\n后",
    "<p>前</p><blockquote>引</blockquote><blockquote>引</blockquote><hr><p>后</p>",
  ],
  "a table with an uneven row": [
    "| 名 | 数 |\n|:---|---:|\n| *a* | 1 |\n|b|\n后",
    "<table><thead><tr><th>名</th><th>数</th></tr></thead><tbody><tr><td><em>a</em></td><td>1</td></tr><tr><td>b</td></tr></tbody></table><p>后</p>",
  ],
  "rows out of a spreadsheet": [
    "买：\n品名\t数量\n\t*2*\n后",
    "<p>买：</p><table><tbody><tr><td>品名</td><td>数量</td></tr><tr><td></td><td><em>2</em></td></tr></tbody></table><p>后</p>",
  ],
  "a list out of Word is none": [
    "•\t带护照\n1.1\t目的\n（一）\t总则\n\n1.\t甲方",
    "<p>•\t带护照<br>1.1\t目的<br>（一）\t总则</p><ol><li>甲方</li></ol>",
  ],
  "rows that begin with an amount, or with a sign at their end, aren't such a list": [
    "单价（元）\t品名\n12.50\t午饭\n50%\t定金",
    "<table><tbody><tr><td>单价（元）</td><td>品名</td></tr><tr><td>12.50</td><td>午饭</td></tr><tr><td>50%</td><td>定金</td></tr></tbody></table>",
  ],
  "a cell has lines, but not in its code": [
    "|a|b|\n|-|:-:|\n|**一<br>二**<br/>三<br />四|`<br>`|",
    "<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td><strong>一<br>二</strong><br>三<br>四</td><td><code>&lt;br&gt;</code></td></tr></tbody></table>",
  ],
  "one column is no table": ["|a|\n|---|", "<p>|a|<br>|---|</p>"],
  "code keeps everything": [
    "```js\n  a < b  \n\n# c\n```\n后",
    "<pre><code>  a &lt; b  \n\n# c</code></pre><p>后</p>",
  ],
  "code in a step begins at its own margin": [
    "1. 一\n   ```py\n   if a:\n       b\n\n  c\n   ```",
    "<ol><li>一</li></ol><pre><code>if a:\n    b\n\nc</code></pre>",
  ],
  "a longer fence holds shorter ones, and markdown holds code": [
    "````\n```\na\n```\n````\n```markdown\n```js\nb\n```\nc\n```\nd",
    "<pre><code>```\na\n```</code></pre><pre><code>```js\nb\n```\nc</code></pre><p>d</p>",
  ],
  "a letter in code without a language may be wrapped, but not its table": [
    "```\n林女士：\n您好！合同第七条的“合理期限”，建议写明。\n项目              单价            金额\n```\n```py\nprint('您好！合同第七条的“合理期限”')\n```",
    "<pre><code>林女士：\n<span>您好！合同第七条的“合理期限”，建议写明。</span>\n项目              单价            金额</code></pre><pre><code>print('您好！合同第七条的“合理期限”')</code></pre>",
  ],
  "code that is still being written": ["看：\n```\n**a**", "<p>看：</p><pre><code>**a**</code></pre>"],
  "markup is text": ['<img src=x onerror="a">', "<p>&lt;img src=x onerror=&quot;a&quot;&gt;</p>"],

  "links to the web, the daemon and the page": [
    "[**a**](HTTPS://e.com/?a=1&b=2) [b](/f) [c](#/x)",
    `<p>${link("HTTPS://e.com/?a=1&amp;b=2", "<strong>a</strong>")} ${link("/f", "b")} ${link("#/x", "c")}</p>`,
  ],
  "other schemes stay text": [
    "[a](javascript:x) [b](data:text/html,x) [c](e.com)",
    "<p>[a](javascript:x) [b](data:text/html,x) [c](e.com)</p>",
  ],
  "an address ends before full-width marks and the sentence's own": [
    "看 http://e.com/a?b&c。（http://e.com/x）(http://e.com/y).",
    `<p>看 ${link("http://e.com/a?b&amp;c")}。（${link("http://e.com/x")}）(${link("http://e.com/y")}).</p>`,
  ],
  "an address ends at quotes and brackets": [
    '"http://e.com" http://e.com<b> http://e.com/?a&',
    `<p>&quot;${link("http://e.com")}&quot; ${link("http://e.com")}&lt;b&gt; ${link("http://e.com/?a&amp;")}</p>`,
  ],
  "Chinese goes on behind an address, or belongs to it": [
    "上http://e.cn查询12月的票，看http://e.cn/a即可；http://e.cn/词条 “http://e.cn/b”",
    `<p>上${link("http://e.cn")}查询12月的票，看${link("http://e.cn/a")}即可；${link("http://e.cn/词条")} “${link("http://e.cn/b")}”</p>`,
  ],
  "brackets in addresses and labels": [
    "[a](/M_(p)_x) http://e.com/M_(p) [[1]](/b)[[2]](/c)",
    `<p>${link("/M_(p)_x", "a")} ${link("http://e.com/M_(p)")} ${link("/b", "[1]")}${link("/c", "[2]")}</p>`,
  ],
  "too short to be an address": ["http://a http://ab", `<p>http://a ${link("http://ab")}</p>`],
  "no link in a link or in code": [
    "[http://e.com](/x) `http://e.com`",
    `<p>${link("/x", "http://e.com")} <code>http://e.com</code></p>`,
  ],
  "pictures only where they are wanted": ["![图](/a.png)", `<p>!${link("/a.png", "图")}</p>`],
};

// Registers one test for each entry while the file loads, so every case passes or fails under its
// own name. They need no page: the markup is compared as a string.
for (const [name, [source, markup]] of Object.entries(cases)) {
  test(name, () => expect(mdActivity(source).text).toBe(markup));
}

test("pictures in documents, with addresses that belong to the document", () => {
  // With images allowed, what resolve returns is what ends up in the markup. "R&D.png" becomes
  // "/files/R&D.png" and is escaped after that, in the src as well as in the alt.
  const options = {
    images: true,
    // Addresses that begin with # or / already have their place and stay; anything else is taken
    // as a file beside the document, so "b.md" becomes "/files/b.md".
    resolve: (address: string) => (/^[#/]/.test(address) ? address : `/files/${address}`),
  };
  // "#a" is a place in the page and no picture, so it remains a link behind its exclamation mark
  // even though images are allowed.
  expect(mdActivity("![R&D](R&D.png) ![x](#a) [**b**](b.md)", options).text).toBe(
    `<p><img src="/files/R&amp;D.png" alt="R&amp;D"> !${link("#a", "x")} ${link("/files/b.md", "<strong>b</strong>")}</p>`,
  );
});

// Each tries to make a later step write into the attributes of a tag that an earlier step has finished.
const ATTACKS = [
  "![a [b](/missing) more](/x/onerror=run()//)",
  "![x](/a*b*http://e/onerror=run()//)",
  "![`a](/x) http://e/onerror=run()//`",
  '![x](/"onerror="run())',
  "[![a](/x) b](/y/onmouseover=run()//) [c](/*d*/onmouseover=run()//)",
  "<a 0> [a](/x) <img 0 onerror=run()>",
];

test("no text gets a script or an attribute of its own into the page", async ({ page }) => {
  for (const source of ATTACKS) {
    // The browser's own parser decides what counts as an attribute, which a comparison of strings
    // couldn't tell. Images are switched on so that the tags for pictures are built too.
    await page.setContent(mdActivity(source, { images: true }).text);
    const attributes = await page.evaluate(() =>
      [...document.body.querySelectorAll("*")].flatMap((element) => element.getAttributeNames()),
    );
    // The names that links and pictures need. Lists add others, such as start and aria-level, so a
    // source that produces a numbered list from 2 on would fail here until its attribute is added.
    const known = ["href", "target", "rel", "src", "alt"];
    expect(
      attributes.filter((name) => !known.includes(name)),
      source,
    ).toEqual([]);
  }
});

// Nothing is measured here: the time limit of the test is the check. A step that looks through the
// rest of the text again for each of 200,000 pieces would need some 20 billion looks and never
// finish in time.
test("long and unfinished constructs cost no more than other text", () => {
  for (const piece of [
    "[",
    "![",
    "](",
    "](a",
    "`",
    "**",
    "* a",
    "http://",
    "|",
    "<",
    "```\n",
    "#",
    "1. a\n",
    "<br>",
    "[a](b(",
    "[[a]",
    "http://a(",
    "http://查a",
  ]) {
    mdActivity(piece.repeat(200_000), { images: true });
    // The same piece once more as a text still being written. The x at the end keeps the text from
    // stopping right at a mark, so a search for the closing one has to pass over everything.
    mdActivity(`${piece.repeat(200_000)}x`, { growing: true });
  }
});

test("a star that marks nothing stays while a text is still being written", () => {
  // Each text breaks off where a star could still turn out to open an emphasis. The renderer must
  // not hold it back or mark anything: the result has to equal that of the finished text.
  for (const text of ["3*4 是 12，5*6", "12 * 4 瓶，24", "`3*4` 是", "牛奶*2", "王*明、"])
    expect(mdActivity(text, { growing: true }).text).toBe(mdActivity(text).text);
});

test("a text that is still being written only ever grows, and shows no mark that goes again", () => {
  // The message mixes nested lists, a fence within a longer fence, a table with a bar inside code,
  // and brackets in an address. Cut at any character, it leaves one of these half written.
  const text = `今天有**三件事**，下午比*较*紧，***别忘***：

1. **11:00** 和林晚确认\`周六\`的时间，见[日程](https://e.com/a_(b)_c)[[1]](/d)
   1. 带伞
2. 方案评审
- 取快递

\`\`\`\`markdown
\`\`\`sh
npm i
\`\`\`
\`\`\`\`

## 明天
| 时间 | 事 |
|---|---|
| 九点 | **开会** |
| 十点 | \`a | b\` |

再见。`;
  // Compares what a reader sees, without tags. Angle brackets of the text itself are escaped in
  // the markup, so the pattern meets real tags only.
  const shownBy = (markup: string) => markup.replace(/<[^>]*>/g, "");
  const whole = shownBy(mdActivity(text).text);
  let before = "";
  // The keys run from 0 to the last index and the slice ends one further, so the loop covers every
  // beginning from one character up to the whole message.
  for (const end of text.split("").keys()) {
    // Blanks at the end are cut because a beginning may stop before the word that follows them.
    const shown = shownBy(mdActivity(text.slice(0, end + 1), { growing: true }).text).trimEnd();
    // Once "今天有**三" has arrived, the visible text may be at most "今天有三". Stars shown for a moment
    // would not be a beginning of the finished text, which has none.
    expect(whole.startsWith(shown), shown).toBe(true);
    // Text that has been shown may not be withdrawn, not even when the next character changes what
    // the line means. Holding something back for a while is allowed, since an equal length passes.
    expect(shown.length, shown).toBeGreaterThanOrEqual(before.length);
    before = shown;
  }
  // With the last character there, both modes must agree on the markup too, not just on the
  // visible text.
  expect(mdActivity(text, { growing: true }).text).toBe(mdActivity(text).text);
});
