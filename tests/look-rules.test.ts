// The check that holds the look together: it finds each kind of raw measure, and says what to write in its place.

import { spawnSync } from "node:child_process";
import { copyFileSync, mkdirSync, writeFileSync } from "node:fs";
import { expect, test } from "@playwright/test";

/**
 * Runs tools/look.mjs as its own process over a small web folder and compares what it writes to
 * stderr with the faults expected. Each test hands faultsIn its sheets and pages as strings; these
 * are written beside copies of the real palette and tokens, so the tokens proposed follow from the
 * values in use. The exit status has to agree with the output: 1 with at least one line, 0 with
 * none. Several tests cut the messages further, down to the place and the selector.
 */
function faultsIn(folder: string, files: Record<string, string>): string[] {
  for (const sub of ["core/look", "assets", "wiki"]) mkdirSync(`${folder}/web/${sub}`, { recursive: true });
  // These paths and tools/look.mjs are relative, so the tests have to run from the root of the
  // repository.
  for (const sheet of ["palette", "tokens"])
    copyFileSync(`web/core/look/${sheet}.css`, `${folder}/web/core/look/${sheet}.css`);
  for (const [name, text] of Object.entries(files)) writeFileSync(`${folder}/web/${name}`, text);
  const check = spawnSync(process.execPath, ["tools/look.mjs", folder], { encoding: "utf8" });
  const lines = check.stderr.split("\n").filter(Boolean);
  // A script that crashes ends with 1 as well, but then its stack trace is among the lines and
  // fails the comparison in the test.
  expect(check.status).toBe(lines.length ? 1 : 0);
  return lines.map((line) => line.replace(/ stands for itself: write/, " →").replace(/\.$/, ""));
}

test("sheets that keep to the tokens pass", () => {
  // Each line comes close to a fault: measures in a comment, an id that reads like a hex colour, a
  // raw size in a custom property, zeros, percentages, a 1px border and em.
  const sound = `/* 15px, #123456 */
.a > #fade { --icon: 18px; width: 300px; padding: calc(var(--s2) + env(safe-area-inset-top)) 0 10%; }
.a:hover { font: 600 var(--t13); line-height: 18px; margin: 0 auto calc(-1 * var(--s1)); border: 1px solid var(--cf-teal); }
.b { &:is(.c, .d) { border-radius: var(--r) 0 0; background: url(a.png) transparent; margin-left: 1.4em; } }
`;
  const page = `html\`<i style="width:\${share}%;background:\${colour}"></i>\`;\n`;
  expect(
    faultsIn(test.info().outputPath("sound"), {
      "wiki/page.css": sound,
      "wiki/page.ts": page,
      "assets/kit.css": ".a { color: #123; }",
    }),
  ).toEqual([]);
});

test("each raw measure is found in its line, with what to write instead", () => {
  const sheet = `.a {
  font-size: 12.5px;
  font: 600 15px / 1.5 var(--cf-font);
  line-height: 1.6;
  color: #2f7574;
  background: white;
  box-shadow: 0 1px 2px
    rgb(80 70 40 / 10%);
  border-radius: 9px 0;
  padding: 0 var(--s2) 11px;
  margin: -15px;
}
.b { & i { gap: 0.5rem } }
`;
  const page = `html\`<i style="color:#fff">\`;\nhtml\`<i style="font-size:13px">\`;\n`;
  // Both sides are sorted as text, which puts :10 before :2, so the order of the messages doesn't
  // count here.
  expect(
    faultsIn(test.info().outputPath("faulty"), { "wiki/page.css": sheet, "wiki/page.ts": page }).toSorted(),
  ).toEqual(
    [
      "web/wiki/page.css:2: 12.5px → font: var(--t12)",
      "web/wiki/page.css:3: 600 15px / 1.5 var(--cf-font) → font: var(--t14)",
      "web/wiki/page.css:4: 1.6 → a text with its line, such as font: var(--t13)",
      "web/wiki/page.css:5: #2f7574 → var(--act)",
      "web/wiki/page.css:6: white → a colour of web/core/look/tokens.css",
      "web/wiki/page.css:8: rgb(80 70 40 / 10%) → color-mix(in srgb, var(--cf-ink) 20%, transparent)",
      "web/wiki/page.css:9: 9px → var(--r)",
      "web/wiki/page.css:10: 11px → var(--s3)",
      "web/wiki/page.css:11: -15px → var(--s4)",
      "web/wiki/page.css:13: 0.5rem → var(--s2)",
      "web/wiki/page.ts:1: #fff → var(--cf-card)",
      "web/wiki/page.ts:2: font-size:13px → its text into a sheet",
    ].toSorted(),
  );
});

test("a folder's sheet doesn't restyle what all pages share", () => {
  // A selector passes if each of its alternatives names something of the page's own. In :is(.day,
  // .card) > .btn the way through .card has only shared classes, and :not(.day) names nothing that
  // the element has.
  const sheet = `.btn,
.day .btn { color: inherit; }
.day { & .btn { gap: 0; } &:hover { gap: 0; } }
:is(.day, .card) > .btn { gap: 0; }
.btn:not(.day) { gap: 0; }
.card { @media print { & [data-day] { gap: 0; } & p { gap: 0; } } }
`;
  expect(
    faultsIn(test.info().outputPath("restyles"), {
      "core/base.css": ".btn { & > .card { gap: 0; } }",
      "wiki/page.css": sheet,
      "wiki/lonely-page.css": ".btn { gap: 0; }",
    }).map((line) => line.replace(/ restyles .*/, "")),
  ).toEqual([
    "web/wiki/page.css:1: .btn, .day .btn",
    "web/wiki/page.css:4: :is(.day, .card) > .btn",
    "web/wiki/page.css:5: .btn:not(.day)",
    "web/wiki/page.css:6: & p",
  ]);
});

test("what stands behind a :has() is named", () => {
  // What counts is the last part of the selector: .c:first-child and :is(.c, .d) name a class,
  // :first-child and :not(.d) don't. A :has() inside :not() counts too.
  const sheet = `.a:has(.b) > :first-child { gap: 0; }
.a:has(.b) > .c:first-child, .a > :has(.b) { gap: 0; }
.a:not(:has(.b:not(.c))) > :not(.d) { gap: 0; }
.a:has(.b) > :is(.c, .d) { gap: 0; }
.a:not(.b) > :last-child { gap: 0; }
`;
  expect(
    faultsIn(test.info().outputPath("dear"), { "wiki/page.css": sheet }).map((line) =>
      line.replace(/ slows .*/, ""),
    ),
  ).toEqual([
    "web/wiki/page.css:1: .a:has(.b) > :first-child",
    "web/wiki/page.css:3: .a:not(:has(.b:not(.c))) > :not(.d)",
  ]);
});

test("what people need doesn't hang on :has()", () => {
  const sheet = `.a:has(.b) { color: inherit; margin: 0; display: none; }
.a:has(.b) .c { gap: 0; overflow: auto; }
.a:is(.c, :has(> .b)) { height: 100%; }
.a:has(.b)::before { position: absolute; }
@media print {
  @supports selector(:has(*)) {
    .a:has(.b) { display: grid; }
  }
  .a:has(.b) { display: grid; }
}
@media (width < 9px) {
  .a { color: inherit; }
}
`;
  expect(
    faultsIn(test.info().outputPath("hangs"), { "wiki/page.css": sheet }).map((line) =>
      line.replace(/ hangs .*|: write .*/, ""),
    ),
  ).toEqual([
    "web/wiki/page.css:11: older browsers don't know @media (width < 9px)",
    "web/wiki/page.css:2: overflow: auto",
    "web/wiki/page.css:3: height: 100%",
    "web/wiki/page.css:9: display: grid",
  ]);
});
