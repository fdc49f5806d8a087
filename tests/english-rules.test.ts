// The check that finds texts without English, in markup, in plain code, and put together from parts, and what doesn't fit
// together in the dictionaries.

import { spawnSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "@playwright/test";

/**
 * The doubled backslash leaves `\d` in the written file; a single one would be lost in the
 * template string.
 */
const DICTIONARY = `Object.assign(globalThis, {
  QZ_I18N_EN: { 保存: "Save", "保存 · 取消": "Save · cancel", 名字: "Name" },
  QZ_I18N_EN_RULES: [[/^共 (\\d+) 条$/, "$1 items"], [/^没存上：(.+)$/, "Not saved: $1"]],
});`;

/** What is written on a page, with § for $, and what of it has no English. */
const CASES: [code: string, ...missing: string[]][] = [
  ["html`<p>保存 <b title='x'>删除</b></p>`", "删除"],
  ['html`<input placeholder="名字"><img alt="照片">`', "照片"],
  ["html`<p>共 §{n} 条</p><p>共 §{n} 个</p>`", "共 {…} 个"],
  ["html`<p>§{n ? '保存' : '取消'}</p>`", "取消"],
  ["html`<p>保存§{n && ' · 取消'}</p><p>§{n && html`<i>保存</i>`}名字</p>`"],
  ["html`<p data-no-i18n>§{n || '保存'}</p>`", "保存   (needs t(…) here)"],
  ["html`<p data-no-i18n><b data-i18n>保存</b>§{t('名字')}</p>`"],
  ["const half = (word: string) => html`<p>§{word} · 取消</p>`; half('保存'); half('名字')", "名字 · 取消"],
  ["toast('已删除')", "已删除"],
  ["toast(t('共 {n} 条', { n }))"],
  ["deed('没存上', () => {}); deed('没删掉', () => {})", "没删掉：{message}"],
  ["if (n === '删除' || n.startsWith('删')) n = 删['除']; type Word = '删除'"],
  ["// stays Chinese: it names a file\nconst name = (day: string) => `活动日志_§{day}.csv`"],
  ["const word = LANG === 'en' ? 'Delete' : '删除'; // 删除"],
];

/**
 * The rule is deliberately loose: `(.+)条` also takes "共 1 条", which lets a folder's stricter rule
 * for the same text collide with it.
 */
const CORE = `export const en = { 保存: "Save" }; export const rules = [[/^共 (.+)条$/, "$1 items"]];`;
/** What another folder's `en.ts` says, and what is wrong with it beside the core's. */
const ENGLISH: [en: string, rules: string, fault: string][] = [
  ["保存: 'Keep'", "", '"保存" is "Keep" here and "Save" in web/core/en.ts'],
  ["Save: 'Save'", "", '"Save" holds nothing Chinese, so it is never looked up'],
  ["'删  除': 'Delete'", "", '"删  除" has blanks that no look-up has'],
  ["取消: '取消'", "", '"取消" isn\'t English'],
  ["'{n} 页': '{n} pages'", "", '"{n} pages" has a placeholder: write a rule for the filled text'],
  ["", "[/^还有/, 'More']", "/^还有/ has flags, or isn't for whole texts"],
  ["", "[/^保(.)$/, 'Save $1']", '"保存" has an entry and matches /^保(.)$/'],
  ["", "[/^共 (\\d+) 条$/, '$1']", '"共 1 条" matches /^共 (\\d+) 条$/ and /^共 (.+)条$/'],
  ["", "[/^(?=第)第$/, 'No.']", 'sampleOf can\'t read /^(?=第)第$/ yet: it gives "=第第"'],
  ["", "[/^最近 (\\d+) 天$/, '$1 天']", '/^最近 (\\d+) 天$/ gives "1 天", which isn\'t English'],
  ["名字: 'Name'", "", "web/dictionary.ts doesn't join it with the others"],
];

/** What the check says of a panel that consists of some files. */
function saidOf(files: Record<string, string>): string[] {
  // Each test has an output folder of its own, so the panels of tests that run side by side don't
  // mix.
  const root = test.info().outputPath("panel");
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(`${root}/web/${name}`), { recursive: true });
    writeFileSync(`${root}/web/${name}`, text);
  }
  // The path of the tool is relative, so the tests have to be started from the project's root.
  // `process.execPath` runs it with the same Node as the tests.
  const { stderr, status } = spawnSync(process.execPath, ["tools/english.mjs", root], { encoding: "utf8" });
  // Holds for panels with at least one fault, which both tests provide; one without faults would
  // need another expectation.
  expect(status).toBe(1);
  // The last line ends in a newline, which would leave an empty entry.
  return stderr.split("\n").filter(Boolean);
}

test("it finds what has no English, and only that", () => {
  // Every case gets a file named after its index, which is how a complaint finds its way back to
  // its case.
  const pages = CASES.map(([code], i) => [`notes/${i}.ts`, `${code.replaceAll("§", "$")};\n`]);
  const said = saidOf({
    "index.html":
      '<script src="language.js" data-dictionary="dictionary.js"></script>\n<script src="panel.js"></script>',
    "language.ts": "",
    "dictionary.ts": DICTIONARY,
    "panel.ts": CASES.map((_, i) => `import("./notes/${i}");`).join("\n"),
    ...Object.fromEntries(pages),
    // Nobody loads it, so nobody reads it.
    "notes/alone.ts": "toast('已删除');\n",
  });
  // Rebuilds the shape of CASES from the output: the code, then what was said of its file without
  // the leading location. The ".ts:" in the prefix keeps case 1 from taking the lines of case 11.
  // A case with nothing to find must come out as its code alone, so false alarms fail as well.
  const found = CASES.map(([code], i) => [
    code,
    ...said.flatMap((line) => (line.startsWith(`web/notes/${i}.ts:`) ? line.replace(/^\S+ /, "") : [])),
  ]);
  expect(found).toEqual(CASES);
  // The same `toast('已删除')` is reported in a case above, so silence here comes from the file not
  // being imported.
  expect(said.join()).not.toContain("alone");
});

test("it finds what doesn't fit together in the folders' dictionaries", () => {
  // The last folder is left out on purpose: its fault is that the dictionary doesn't join it. The
  // other ten are required by index.
  const joined = [...ENGLISH.keys()].slice(0, -1).map((i) => `require("./${i}/en")`);
  const folders = ENGLISH.map(([en, rules], i) => [
    `${i}/en.ts`,
    `export const en = { ${en} }; export const rules = [${rules}];`,
  ]);
  const said = saidOf({
    "dictionary.ts": `const folders = [${joined}, require("./core/en")];
      globalThis.QZ_I18N_EN = Object.assign({}, ...folders.map(({ en }) => en));
      globalThis.QZ_I18N_EN_RULES = folders.flatMap(({ rules }) => rules);`,
    "core/en.ts": CORE,
    ...Object.fromEntries(folders),
  });
  // Sorted on both sides, as the order of the complaints doesn't matter. Comparing whole lists
  // also proves that no folder gets a second complaint and that the core gets none.
  expect(said.toSorted()).toEqual(ENGLISH.map(([, , fault], i) => `web/${i}/en.ts: ${fault}`).toSorted());
});
