// Holds the look of the panel together: sheets take their texts, colours, radii and spaces from web/core/look/tokens.css, and a
// folder's sheet leaves the shared pieces alone. Each raw measure comes with the token that is nearest. No selector makes every
// change on the page dear, and nobody's browser is too old for what they need.

import { readdirSync, readFileSync } from "node:fs";
import { join, relative, resolve, sep } from "node:path";
import { argv, exit } from "node:process";

const TOKENS = "web/core/look/tokens.css";
const MEASURES = ["web/core/look/palette.css", TOKENS];
/** The interface kit that generated apps use stands by itself. */
const NOT_OURS = /^web\/assets\//;
/** For pages that have nothing of the panel around them. */
const STANDS_ALONE = /^web\/(?:[^/]+|.*-page)\.css$/;
const CORE = /^web\/core\//;

const root = resolve(argv[2] ?? join(import.meta.dirname, ".."));
const faults = [];

const files = readdirSync(join(root, "web"), { recursive: true, withFileTypes: true })
  .filter((entry) => entry.isFile() && /\.(css|ts)$/.test(entry.name))
  .map((entry) => relative(root, join(entry.parentPath, entry.name)).split(sep).join("/"))
  .filter((file) => !NOT_OURS.test(file));
const read = (file) => readFileSync(join(root, file), "utf8");

const tokens = [
  ...MEASURES.map(read)
    .join("")
    .matchAll(/^\s*(--[\w-]+): ([^;]+);/gm),
].map(([, name, value]) => ({
  name,
  value,
}));

/** The token whose measure comes nearest, among those whose name and value fit the patterns. */
function nearest(size, name, value) {
  const fitting = tokens.filter((token) => name.test(token.name) && value.test(token.value));
  const off = (token) => Math.abs(Number.parseFloat(token.value) - size);
  return fitting.reduce((best, token) => (off(token) < off(best) ? token : best)).name;
}
const text = (size) => `font: var(${nearest(size, /^--t\d+$/, /px/)})`;
const radius = (size) => `var(${nearest(size, /^--r(-|$)/, /^\d+px$/)})`;
const space = (size) => `var(${nearest(size, /^--s\d$/, /^\d+px$/)})`;

const COLOUR = /#[\da-f]{3,8}\b|\b(?:rgb|hsl|hwb|lab|lch|oklab|oklch)a?\([^)]*\)/i;
const NAMED =
  /(?<![\w-])(?:white|black|gr[ae]y|silver|red|green|blue|teal|gold|orange|yellow|purple)(?![\w-])/;

/** Red, green and blue of a colour written in digits. */
function parts(colour) {
  const hex = /^#([\da-f]{6}|[\da-f]{3})/i.exec(colour)?.[1];
  if (!hex)
    return colour
      .match(/[\d.]+/g)
      .slice(0, 3)
      .map(Number);
  const digits = hex.length === 3 ? hex.replace(/./g, "$&$&") : hex;
  return [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16));
}

function colour(raw) {
  if (!/^(#|rgb)/i.test(raw)) return `a colour of ${TOKENS}`;
  const wanted = parts(raw);
  const off = ({ value }) => Math.hypot(...parts(value).map((part, i) => part - wanted[i]));
  const plain = tokens.filter(({ value }) => /^#[\da-f]+$/i.test(value));
  const { name } = plain.reduce((best, token) => (off(token) < off(best) ? token : best));
  return raw.includes("/") ? `color-mix(in srgb, var(${name}) 20%, transparent)` : `var(${name})`;
}

/** The first measure in a value, other than 0 and hairlines: as it stands there, and in pixels. */
function firstSize(value) {
  for (const [raw, number, unit] of value.matchAll(/-?([\d.]+)(px|rem)\b/g))
    if (Number(number) && raw !== "1px") return { raw, pixels: Number(number) * (unit === "rem" ? 16 : 1) };
}

/** What is wrong with a declaration: the part that is raw, and what to write instead. */
function judge(property, value) {
  const paints = /colou?r|background|border|outline|shadow|fill|stroke/.test(property);
  const raw = (COLOUR.exec(value) ?? (paints && NAMED.exec(value)))?.[0];
  if (raw) return [raw, colour(raw)];
  const size = firstSize(value);
  if (/^font(-size)?$/.test(property) && /\d/.test(value.replace(/var\([^)]*\)|\b[1-9]00\b/g, "")))
    return [value, text(size?.pixels ?? 14)];
  if (property === "line-height" && !/^(?:[01]|\d+px|inherit|var\(.*\))$/.test(value))
    return [value, "a text with its line, such as font: var(--t13)"];
  if (property.endsWith("radius")) {
    if (/\d%/.test(value)) return [value, "var(--r-round) or var(--r-face)"];
    if (size) return [size.raw, radius(size.pixels)];
  }
  if (size && /^(?:padding|margin|gap|row-gap|column-gap)/.test(property))
    return [size.raw, space(size.pixels)];
}

function fault(file, index, sentence) {
  const line = read(file).slice(0, index).split("\n").length;
  faults.push(`${file}:${line}: ${sentence}`);
}
const standsForItself = (file, index, [raw, instead]) =>
  fault(file, index, `${raw} stands for itself: write ${instead}.`);

/** Comments blanked out, so that everything stays at its place. */
const withoutComments = (css) => css.replace(/\/\*.*?\*\//gs, (comment) => comment.replace(/[^\n]/g, " "));

for (const file of files) {
  if (MEASURES.includes(file)) continue;
  const text = read(file);
  if (file.endsWith(".css")) {
    const css = withoutComments(text);
    for (const { 1: property, 2: value, index, 0: all } of css.matchAll(/([\w-]+):\s*([^;{}]+)(?=[;}])/g)) {
      const found = judge(property, value.trim());
      if (found) standsForItself(file, index + all.indexOf(found[0]), found);
    }
  } else {
    // What a style in markup computes is the page's own affair.
    for (const { 1: style, index } of text.matchAll(/\bstyle="([^"]*)"/g)) {
      const fixed = style.replace(/\$\{[^}]*\}/g, "…");
      const raw = COLOUR.exec(fixed)?.[0];
      if (raw) standsForItself(file, index, [raw, colour(raw)]);
      if (/\bfont(-size)?:/.test(fixed)) standsForItself(file, index, [fixed, "its text into a sheet"]);
    }
  }
}

/** The parts of a list, without those in brackets. */
const listed = (list) =>
  list.match(/(?:\((?:[^()]|\((?:[^()]|\([^()]*\))*\))*\)|[^,(])+/g).map((part) => part.trim());

/** What `:is(a, b) c` stands for: `a c` and `b c`. */
function spelledOut(selector) {
  const [all, list] = /:(?:is|where|has)\(((?:[^()]|\([^()]*\))*)\)/.exec(selector) ?? [];
  if (!all) return [selector];
  return listed(list).flatMap((one) => spelledOut(selector.replace(all, () => ` ${one}`)));
}

/** What a sheet styles: selectors spelled out with those that they stand in, as they are written, and where. */
function* rulesOf(css) {
  const around = [{ selectors: [""] }];
  for (const { 1: text, 2: sign, index } of css.matchAll(/([^{};]*)([{};])/g)) {
    const outer = around.at(-1);
    if (sign === "{") {
      const isRule = !/^\s*(?:@|from|to|\d)/.test(text);
      const selectors =
        isRule && listed(text).flatMap((one) => outer.selectors.map((start) => `${start} ${one}`));
      const head = text.trim().replace(/\s+/g, " ");
      const rule = { selectors: (selectors || []).flatMap(spelledOut), head, at: index + text.search(/\S/) };
      around.push(isRule ? rule : { ...outer });
    } else {
      if (text.trim() && outer.head && !outer.isTold) yield outer;
      outer.isTold = true;
      if (sign === "}") around.pop();
    }
  }
}
/** The classes, ids and marks in a selector; what it leaves out doesn't count. */
const namesIn = (selector) =>
  selector.replace(/:not\([^()]*\)/g, "").match(/[.#][a-z][\w-]*|\[data-[\w-]+/gi) ?? [];

const sheets = files.filter((file) => file.endsWith(".css"));
const rulesIn = (file) => [...rulesOf(withoutComments(read(file)))];
const shared = new Set(
  sheets
    .filter((file) => CORE.test(file))
    .flatMap(rulesIn)
    .flatMap(({ selectors }) => selectors.flatMap(namesIn)),
);
const isShared = (selector) => namesIn(selector).every((name) => shared.has(name));
for (const file of sheets) {
  if (CORE.test(file) || STANDS_ALONE.test(file)) continue;
  for (const { selectors, head, at } of rulesIn(file))
    if (selectors.some(isShared))
      fault(file, at, `${head} restyles shared pieces on every page: put a class of your own before it.`);
}

/**
 * Behind a `:has()` a last part such as `> :first-child` could be anything. Whenever something comes or goes, the browser then
 * finds the styles of the whole page anew, which takes a hundred times as long.
 */
function isDear(selector) {
  let outside = selector;
  for (let before; before !== outside; ) {
    before = outside;
    outside = before.replace(/\(([^()]*)\)/g, (_, inside) => (/:has|\?/.test(inside) ? "?" : ""));
  }
  const [, start, end] = /^(.*?)([^\s>+~]+)$/s.exec(outside);
  return /:has|\?/.test(start) && /^(?:\*|:(?!is\b|where\b)[\w-]+)+$/.test(end);
}
for (const file of sheets) {
  for (const { head, at } of rulesIn(file)) {
    const dear = listed(head).find(isDear);
    if (dear)
      fault(file, at, `${dear} slows the whole page down: say by a class or a tag what it ends with.`);
  }
}

/** Niceties: paint, spaces, and that something is hidden. */
const NICE =
  /^(?:(?:[\w-]*color|background|border|outline|box-shadow|font|text-decoration|opacity|transform|animation|backdrop-filter|margin|padding|gap)\b|display: none|visibility: hidden)/;
/** Rules that are only for browsers that know it. */
const ASKED = /^( *)@supports selector\(:has.*?^\1\}/gms;

// The oldest browsers that README.md names drop every rule with `:has()`, and what the build makes of `@media (width < …)`.
for (const file of sheets) {
  const css = withoutComments(read(file)).replace(ASKED, (rules) => rules.replace(/[^\n]/g, " "));
  for (const { 0: head, index } of css.matchAll(/@media[^{]*[<>](?!=)[^{]*/g))
    fault(file, index, `older browsers don't know ${head.trim()}: write max-width or min-width.`);
  for (const { 1: selector, 2: body, index } of css.matchAll(/([^{};]*:has\([^{};]*)\{([^{}]*)/g)) {
    if (/::(?:before|after)\s*$/.test(selector)) continue;
    const needed = body.split(";").find((one) => one.trim() && !NICE.test(one.trim()));
    if (!needed) continue;
    fault(
      file,
      index + selector.search(/\S/),
      `${needed.trim()} hangs on :has(), which older browsers lack: say it by a class, or put it into @supports selector(:has(*)) if they can do without.`,
    );
  }
}

for (const line of faults) console.error(line);
exit(faults.length ? 1 : 0);
