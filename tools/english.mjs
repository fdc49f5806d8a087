// Finds what the panel would say in Chinese to somebody who reads English: texts in the code that no `en.ts` has. The walk in
// English sees pages as they open; this sees what opens, runs and fails as well. And it finds what doesn't fit together in the
// folders' dictionaries.
//
// What is no text of the interface, such as the name of a file or words for the Vozud, says so on its line or the one before:
// `// stays Chinese: …`. In a file's first lines that holds for the whole file.

import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { argv, exit } from "node:process";
import { runInThisContext } from "node:vm";
import { build } from "esbuild";
import { SyntaxKind } from "typescript/ast";
import { API } from "typescript/sync";

const root = resolve(argv[2] ?? join(import.meta.dirname, ".."));
const read = (file) => readFileSync(join(root, file), "utf8");

/** Whatever the pages load that have the dictionary. */
const files = new Set(
  readdirSync(join(root, "web"))
    .filter((name) => name.endsWith(".html"))
    .map((name) => read(`web/${name}`))
    .filter((page) => page.includes("data-dictionary"))
    .flatMap((page) =>
      [...page.matchAll(/<script [^>]*src="([\w-]+)\.js"/g)].map(([, name]) => `web/${name}.ts`),
    ),
);
for (const file of files)
  for (const [, path] of read(file).matchAll(/(?:\bfrom |\bimport |\bimport\()"(\.[^"]+)"/g)) {
    const imported = `${join(dirname(file), path)}.ts`;
    if (existsSync(join(root, imported))) files.add(imported);
  }

const folders = readdirSync(join(root, "web"), { recursive: true })
  .filter((name) => /(?:^|[\\/])en\.ts$/.test(name))
  .map((name) => `web/${name.replaceAll("\\", "/")}`);
const { outputFiles } = await build({
  stdin: {
    contents: `import "./web/dictionary";
      globalThis.FOLDERS = [${folders.map((file) => `["${file}", require("./${file}")]`)}];`,
    resolveDir: root,
  },
  bundle: true,
  write: false,
  loader: { ".svg": "text" },
});
runInThisContext(outputFiles[0].text);
const { QZ_I18N_EN: table, QZ_I18N_EN_RULES: rules, FOLDERS } = globalThis;

const CHINESE = /[\u3000-\u303f\u3400-\u9fff\uff01-\uff5e]/;
const WORD = /[\u3400-\u9fff]/;

/** In a text, what is only known when the page runs. */
const VALUE = "\uE000";
const EXAMPLES = [
  "3",
  "Ann",
  "12:30",
  "38%",
  "2026",
  "2026-05-01",
  "05-01",
  "1.2",
  "1.2 MB",
  "3 分钟",
  "3 分钟前",
  "",
];

/** A text that a rule's pattern matches: "某" for any text, ones for digits, the first of several choices. */
function sampleOf(pattern) {
  let text = pattern.source
    .slice(1, -1)
    .replace(/\(\?![^)]*\)/g, "")
    .replace(/\\d(?:\{(\d)\}|\+)?/g, (_, times) => "1".repeat(times ?? 1))
    // Escaped characters step aside until the groups are gone.
    .replace(/\\(.)/g, (_, escaped) => String.fromCharCode(0xe000 + escaped.charCodeAt(0)))
    .replace(/\[(.)[^\]]*\][+*]?/g, "$1")
    .replace(/\.[+*]\??/g, "某");
  while (text.includes("(")) text = text.replace(/\((?:\?:)?([^()|]*)[^()]*\)/g, "$1");
  return text
    .replaceAll("?", "")
    .replace(/[\ue000-\ue07f]/g, (aside) => String.fromCharCode(aside.charCodeAt(0) - 0xe000));
}

function* faultsOfEntry([key, english]) {
  if (!CHINESE.test(key)) yield `"${key}" holds nothing Chinese, so it is never looked up`;
  // A text of several lines is one that code asks for.
  if (key !== key.trim().replace(/[^\S\n]+/g, " ")) yield `"${key}" has blanks that no look-up has`;
  if (CHINESE.test(english)) yield `"${english}" isn't English`;
  if (/\{\w+\}/.test(english)) yield `"${english}" has a placeholder: write a rule for the filled text`;
  const [other] = FOLDERS.find(([, folder]) => folder.en[key] === table[key]);
  if (table[key] !== english) yield `"${key}" is "${english}" here and "${table[key]}" in ${other}`;
}

function* faultsOfRule([pattern, english]) {
  if (!/^\/\^.*\$\/$/.test(pattern)) return yield `${pattern} has flags, or isn't for whole texts`;
  for (const key in table) if (pattern.test(key)) yield `"${key}" has an entry and matches ${pattern}`;
  const sample = sampleOf(pattern);
  if (!pattern.test(sample)) return yield `sampleOf can't read ${pattern} yet: it gives "${sample}"`;
  for (const [other] of rules)
    if (other !== pattern && other.test(sample)) yield `"${sample}" matches ${pattern} and ${other}`;
  const text = sample.replace(pattern, english);
  if (CHINESE.test(text.replaceAll("某", ""))) yield `${pattern} gives "${text}", which isn't English`;
}

function* faultsOfFolder({ en, rules: own }) {
  const joined = new Set([...Object.keys(table), ...rules.map(([pattern]) => pattern)]);
  if (![...Object.keys(en), ...own.map(([pattern]) => pattern)].every((one) => joined.has(one)))
    return yield "web/dictionary.ts doesn't join it with the others";
  for (const entry of Object.entries(en)) yield* faultsOfEntry(entry);
  for (const rule of own) yield* faultsOfRule(rule);
}

const faults = FOLDERS.flatMap(([file, folder]) =>
  Array.from(faultsOfFolder(folder), (fault) => `${file}: ${fault}`),
);

const isKnown = (text) =>
  !CHINESE.test(text) || Object.hasOwn(table, text) || rules.some(([pattern]) => pattern.test(text));

/** The words among which a rule chooses that knows the longest part of a text. */
function choicesFor(text) {
  const part = text.split(VALUE).reduce((longest, part) => (part.length > longest.length ? part : longest));
  const sources = rules.map(([{ source }]) => source).filter((source) => source.includes(part.trim()));
  const lists = sources.flatMap((source) => source.match(/(?<=[(:])[^()?:\\]*\|[^()\\]*(?=\))/g) ?? []);
  return lists.flatMap((list) => list.split("|"));
}

/** Whether a text is known with some examples in the place of its values. */
function isKnownWithValues(text, examples = EXAMPLES) {
  if (!text.includes(VALUE)) return isKnown(text) || isKnown(text.trim().replace(/\s+/g, " "));
  return examples.some((example) => isKnownWithValues(text.replace(VALUE, example), examples));
}

const known = new Map();
/** A value may also be an element of its own. */
function hasEnglish(text) {
  if (!known.has(text))
    known.set(
      text,
      isKnownWithValues(text) ||
        (text.includes(VALUE) && text.split(VALUE).every(hasEnglish)) ||
        // What would follow the dot has a condition of its own.
        (text.endsWith(" · ") && hasEnglish(text.slice(0, -3))) ||
        isKnownWithValues(text, choicesFor(text)),
    );
  return known.get(text);
}

const {
  ArrowFunction,
  AsExpression,
  BinaryExpression,
  Block,
  CallExpression,
  CaseClause,
  ConditionalExpression,
  ElementAccessExpression,
  FunctionDeclaration,
  FunctionExpression,
  Identifier,
  ImportDeclaration,
  InterfaceDeclaration,
  LiteralType,
  NewExpression,
  NonNullExpression,
  NoSubstitutionTemplateLiteral,
  ParenthesizedExpression,
  PropertyAssignment,
  ReturnStatement,
  SatisfiesExpression,
  StringLiteral,
  TaggedTemplateExpression,
  TemplateExpression,
  TypeAliasDeclaration,
} = SyntaxKind;
const is = (node, ...kinds) => kinds.includes(node.kind);
const isText = (node) => is(node, StringLiteral, NoSubstitutionTemplateLiteral);
const isFunction = (node) => is(node, ArrowFunction, FunctionExpression, FunctionDeclaration);
const isMarkup = (node) => is(node, TaggedTemplateExpression) && node.tag.text === "html";

/** They compare texts or take them apart. */
const COMPARES =
  /^(?:includes|startsWith|endsWith|indexOf|split|replace|replaceAll|has|localeCompare|error|warn|log|info)$/;
const MANY = 60;
const DEEP = 5;
const ATTRIBUTE = /(?:^|\s)(title|placeholder|aria-label|alt|data-busy)="([^"]*)"/g;
const PARTS = /<!--.*?-->|<(\/?)([\w-]+)((?:"[^"]*"|[^">])*)>|([^<]+)/gs;
const EMPTY = /^(?:br|img|input|hr|link|meta|source)$/;
const ENTITIES = { lt: "<", gt: ">", amp: "&", quot: '"', nbsp: " " };
const STAYS = /\/\/ stays Chinese: ./;

const api = new API({ cwd: root });

function check(file) {
  const code = read(file);
  const lines = code.split("\n");
  if (!CHINESE.test(code) || lines.slice(0, 6).some((line) => STAYS.test(line))) return;
  const lease = api.createSourceFile(join(root, file), code);
  const source = lease.sourceFile;
  const all = [];
  const knowsLanguage = (node) =>
    is(node, ConditionalExpression) && /\bLANG\b|^\s*en$/.test(code.slice(node.pos, node.condition.end));
  const collect = (node) => {
    if (is(node, LiteralType, TypeAliasDeclaration, InterfaceDeclaration, ImportDeclaration)) return;
    // Both languages stand here.
    if (knowsLanguage(node)) return;
    if (is(node, PropertyAssignment) && /^(?:zh|key)$/.test(node.name.text)) return;
    all.push(node);
    node.forEachChild(collect);
  };
  collect(source);
  const calls = all.filter((node) => is(node, CallExpression));
  /** Texts that are part of a longer one, which is looked at as a whole. */
  const parts = new Set();
  /** Texts that stay Chinese wherever they stand. */
  const staying = new Set();
  const found = new Set();

  const lineOf = (node) => code.slice(0, node.getStart(source)).split("\n").length;
  const stays = (node) => {
    if (!STAYS.test(code)) return false;
    for (let around = node; around.parent; around = around.parent) {
      const line = lineOf(around);
      if (STAYS.test(lines[line - 1]) || STAYS.test(lines[line - 2] ?? "")) return true;
    }
    return false;
  };
  const report = (node, text, why = "") => {
    const shown = text.trim().replaceAll(VALUE, "{…}").replaceAll("\n", "\\n");
    if (found.has(shown) || staying.has(shown) || stays(node)) return;
    found.add(shown);
    faults.push(`${file}:${lineOf(node)}: ${shown}${why && `   (${why})`}`);
  };

  /** What a function gives back. */
  const resultsOf = ({ body }) =>
    !is(body, Block)
      ? [body]
      : all
          .filter(
            (node) =>
              is(node, ReturnStatement) && node.expression && node.pos >= body.pos && node.end <= body.end,
          )
          .map((node) => node.expression);

  /** What a name stands for at a place: a constant, a function, or what a function of this file is called with. */
  function meaningsOf(name, place, within) {
    for (let around = place.parent; around; around = around.parent) {
      if (isFunction(around)) {
        const position = around.parameters.findIndex((parameter) => parameter.name.text === name);
        if (position >= 0) {
          const called = around.name?.text ?? around.parent.name?.text;
          const given =
            within.get(around) ?? calls.filter((call) => called && call.expression.text === called);
          return given.map((call) => call.arguments[position]).filter(Boolean);
        }
      }
      for (const statement of around.statements ?? []) {
        if (is(statement, FunctionDeclaration) && statement.name.text === name) return [statement];
        for (const { name: named, initializer } of statement.declarationList?.declarations ?? []) {
          if (named.text === name && initializer) return [initializer];
          const position = named.elements?.findIndex((element) => element.name?.text === name) ?? -1;
          const lists = is(initializer ?? statement, ConditionalExpression)
            ? [initializer.whenTrue, initializer.whenFalse]
            : [initializer];
          if (position >= 0) return lists.map((list) => list?.elements?.[position]).filter(Boolean);
        }
      }
    }
    return [];
  }

  /** What an expression may say, in markup as well. */
  function textsOf(node, depth = 0, within = new Map()) {
    const of = (part) => textsOf(part, depth + 1, within);
    const some = (texts) => (texts.length > 0 ? [...new Set(texts)].slice(0, MANY) : [VALUE]);
    if (is(node, ParenthesizedExpression, AsExpression, NonNullExpression, SatisfiesExpression))
      return textsOf(node.expression, depth, within);
    if (isText(node) || is(node, TemplateExpression)) {
      parts.add(node);
      if (isText(node) && stays(node)) staying.add(node.text.trim());
      // Whoever writes it under a condition says by it whose words stand there.
      return node.text === "data-no-i18n" ? [""] : templateTexts(node, depth, within);
    }
    if (knowsLanguage(node)) return [VALUE];
    if (isMarkup(node)) return of(node.template);
    if (is(node, ConditionalExpression)) return some([...of(node.whenTrue), ...of(node.whenFalse)]);
    if (is(node, BinaryExpression)) {
      const sign = code.slice(node.left.end, node.right.getStart(source)).trim();
      if (sign === "&&") return ["", ...of(node.right)];
      if (sign === "||" || sign === "??") return some([...of(node.left), ...of(node.right)]);
      if (sign === "+") return combined([of(node.left), of(node.right)]);
    }
    if (depth >= DEEP) return [VALUE];
    // Whoever may have nothing to write asks before they do.
    const something = (texts) => some(texts.filter((text) => text !== ""));
    if (is(node, Identifier))
      return something(
        meaningsOf(node.text, node, within)
          .filter((one) => !isFunction(one))
          .flatMap(of),
      );
    if (is(node, CallExpression) && is(node.expression, Identifier)) {
      const called = meaningsOf(node.expression.text, node, within).filter(isFunction);
      const says = called.flatMap((one) =>
        resultsOf(one).flatMap((result) => textsOf(result, depth + 1, new Map([...within, [one, [node]]]))),
      );
      return something(says);
    }
    return [VALUE];
  }

  /** Every way to put some parts together; where there are too many, each part is seen at least once. */
  function combined(choices) {
    if (choices.reduce((count, texts) => count * texts.length, 1) <= MANY)
      return choices.reduce(
        (starts, ends) => starts.flatMap((start) => ends.map((end) => start + end)),
        [""],
      );
    const most = Math.max(...choices.map((texts) => texts.length));
    return Array.from({ length: most }, (_, i) => choices.map((texts) => texts[i % texts.length]).join(""));
  }

  function templateTexts(node, depth, within) {
    if (isText(node)) return [node.text];
    const spans = node.templateSpans.flatMap(({ expression, literal }) => [
      textsOf(expression, depth, within),
      [literal.text],
    ]);
    return combined([[node.head.text], ...spans]);
  }

  function checkMarkup(node, markup) {
    const say = (text, isSkipped) => {
      const shown = text.replace(/&(lt|gt|amp|quot|nbsp);/g, (_, name) => ENTITIES[name]);
      if (isSkipped ? WORD.test(shown) : !hasEnglish(shown))
        report(node, shown, isSkipped ? "needs t(…) here" : "");
    };
    const attributes = (text, isSkipped) => {
      for (const [, name, value] of text.matchAll(ATTRIBUTE)) say(value, isSkipped && name !== "data-busy");
    };
    // A piece that stands inside a tag.
    if (!markup.includes("<") && /(?:^|\s)[\w-]+="/.test(markup)) return attributes(markup, false);
    const open = [false];
    for (const [, closes, name, inside, text] of markup.matchAll(PARTS)) {
      if (text) say(text, open.at(-1));
      else if (closes) open.length > 1 && open.pop();
      else if (name) {
        const isSkipped = /data-no-i18n/.test(inside) || /^(?:code|pre)$/.test(name);
        const state = /data-i18n/.test(inside) ? false : isSkipped || open.at(-1);
        attributes(inside, state);
        if (!EMPTY.test(name) && !inside.endsWith("/")) open.push(state);
      }
    }
  }

  function checkText(node, texts) {
    const { parent } = node;
    if (!texts.some((text) => WORD.test(text))) return;
    if (
      is(parent, BinaryExpression) &&
      /^[=!]==$/.test(code.slice(parent.left.end, parent.right.getStart(source)).trim())
    )
      return;
    if (parent.name === node || is(parent, CaseClause, ElementAccessExpression)) return;
    const name = is(parent, CallExpression, NewExpression)
      ? (parent.expression.name ?? parent.expression).text
      : "";
    if (COMPARES.test(name) || name === "File") return;
    const isDeed = name === "deed" && parent.arguments[0] === node;
    for (const text of texts) {
      // Behind what wasn't done stands the reason; the name of a deed may come from anywhere.
      const failed = text.includes("{message}") ? text : `${text}：{message}`;
      const ways = isDeed ? [failed] : [text, failed, text.replace(/\{\w+\}/g, VALUE)];
      if (!ways.some(hasEnglish)) report(node, ways[0]);
    }
  }

  /** The whole ones among some texts, with what they may say. */
  const whole = (nodes) => {
    const texts = nodes.map((node) => [node, templateTexts(node)]);
    return texts.filter(([node]) => !parts.has(node));
  };
  const templates = new Set(all.filter(isMarkup).map(({ template }) => template));
  for (const [node, texts] of whole([...templates])) for (const text of texts) checkMarkup(node, text);
  const others = (kinds) =>
    all.filter((node) => is(node, ...kinds) && !templates.has(node) && !parts.has(node));
  for (const [node, texts] of whole(others([TemplateExpression]))) checkText(node, texts);
  for (const [node, texts] of whole(others([StringLiteral, NoSubstitutionTemplateLiteral])))
    checkText(node, texts);
  lease.dispose();
}

const NOT_PAGES = /\/(?:en|records)\.ts$|dictionary/;
for (const file of [...files].sort()) if (!NOT_PAGES.test(file)) check(file);
api.close();

for (const fault of faults) console.error(fault);
exit(faults.length ? 1 : 0);
