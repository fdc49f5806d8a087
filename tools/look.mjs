// Holds the look of the panel together: sheets take their texts, colours, radii and spaces from web/core/tokens.css.
// Each fault comes with the measure that is nearest.

import { readdirSync, readFileSync } from "node:fs";
import { join, relative, resolve, sep } from "node:path";
import { argv, exit } from "node:process";

const TOKENS = "web/core/tokens.css";
/** The interface kit that generated apps use stands by itself. */
const NOT_OURS = /^web\/assets\//;

const root = resolve(argv[2] ?? join(import.meta.dirname, ".."));
const faults = [];

const files = readdirSync(join(root, "web"), { recursive: true, withFileTypes: true })
  .filter((entry) => entry.isFile() && /\.(css|ts)$/.test(entry.name))
  .map((entry) => relative(root, join(entry.parentPath, entry.name)).split(sep).join("/"))
  .filter((file) => !NOT_OURS.test(file));
const read = (file) => readFileSync(join(root, file), "utf8");

const tokens = [...read(TOKENS).matchAll(/^\s*(--[\w-]+): ([^;]+);/gm)].map(([, name, value]) => ({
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

function fault(file, text, index, [raw, instead]) {
  const line = text.slice(0, index).split("\n").length;
  faults.push(`${file}:${line}: ${raw} stands for itself: write ${instead}.`);
}

/** Comments blanked out, so that everything stays at its place. */
const withoutComments = (css) => css.replace(/\/\*.*?\*\//gs, (comment) => comment.replace(/[^\n]/g, " "));

for (const file of files) {
  if (file === TOKENS) continue;
  const text = read(file);
  if (file.endsWith(".css")) {
    const css = withoutComments(text);
    for (const { 1: property, 2: value, index, 0: all } of css.matchAll(/([\w-]+):\s*([^;{}]+)(?=[;}])/g)) {
      const found = judge(property, value.trim());
      if (found) fault(file, css, index + all.indexOf(found[0]), found);
    }
  } else {
    // What a style in markup computes is the page's own affair.
    for (const { 1: style, index } of text.matchAll(/\bstyle="([^"]*)"/g)) {
      const fixed = style.replace(/\$\{[^}]*\}/g, "…");
      const raw = COLOUR.exec(fixed)?.[0];
      if (raw) fault(file, text, index, [raw, colour(raw)]);
      if (/\bfont(-size)?:/.test(fixed)) fault(file, text, index, [fixed, "its text into a sheet"]);
    }
  }
}

for (const line of faults) console.error(line);
exit(faults.length ? 1 : 0);
