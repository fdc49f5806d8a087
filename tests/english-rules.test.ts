// The check that finds texts without English: in markup, in plain code, and put together from parts.

import { spawnSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test } from "@playwright/test";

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

test("it finds what has no English, and only that", () => {
  const root = test.info().outputPath("panel");
  mkdirSync(`${root}/web/notes`, { recursive: true });
  const page =
    '<script src="language.js" data-dictionary="dictionary.js"></script>\n<script src="panel.js"></script>';
  writeFileSync(`${root}/web/index.html`, page);
  writeFileSync(`${root}/web/language.ts`, "");
  writeFileSync(`${root}/web/dictionary.ts`, DICTIONARY);
  writeFileSync(`${root}/web/panel.ts`, CASES.map((_, i) => `import("./notes/${i}");`).join("\n"));
  for (const [i, [code]] of CASES.entries())
    writeFileSync(`${root}/web/notes/${i}.ts`, `${code.replaceAll("§", "$")};\n`);
  // Nobody loads it, so nobody reads it.
  writeFileSync(`${root}/web/notes/alone.ts`, "toast('已删除');\n");

  const { stderr, status } = spawnSync(process.execPath, ["tools/english.mjs", root], { encoding: "utf8" });
  expect(status).toBe(1);
  const found = CASES.map(([code], i) => [
    code,
    ...stderr
      .split("\n")
      .flatMap((line) => (line.startsWith(`web/notes/${i}.ts:`) ? line.replace(/^\S+ /, "") : [])),
  ]);
  expect(found).toEqual(CASES);
  expect(stderr).not.toContain("alone");
});
