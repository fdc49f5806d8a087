// Holds the folders of the panel apart, and finds what would only show when somebody presses a button. Imports go down,
// never up or in a circle; calls by name (web/core/by-name.ts) go up. Every function that is reachable by name belongs
// to one file, and that file is loaded. Markup is written in one place, failures are told with what has failed, and the
// daemon's default password stands nowhere in the panel.

import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve, sep } from "node:path";
import { argv, exit } from "node:process";

/**
 * The folders of web/, from the ground up: each may import those before it. The two largest have rooms, in the same
 * order; what stands beside the rooms comes before them.
 */
const LAYERS = [
  "core",
  "core/look",
  "core/drawing",
  "core/words",
  "core/toasts",
  "core/device",
  "core/input",
  "core/requests",
  "core/scrolling",
  "core/page-parts",
  "core/surfaces",
  "core/search",
  "core/inspect",
  "core/frame",
  "files",
  "chat",
  "chat/people",
  "chat/steps",
  "chat/composer",
  "chat/conversation",
  "chat/message",
  "chat/vozud",
  "chat/list",
  "chat/sidebar",
  "chat/pages",
  "wiki",
  "matters",
  "friends",
  "groups",
  "organizations",
  "connections",
  "apps",
  "automation",
  "billing",
  "account",
  "inbox",
  "discover",
  "settings",
];

/** The interface kit that the pages of generated apps load; it stands by itself. */
const APP_KIT = "assets";

/** What the browser loads without being told to by another script. */
const BEGINS = /^web\/[^/]+\.ts$/;

const root = resolve(argv[2] ?? join(import.meta.dirname, ".."));
const faults = [];

/** All files below some folders, by their path from the root, with "/" on every system. */
const files = new Map(
  ["web", "daemon", "tests", "bench"]
    .filter((folder) => existsSync(join(root, folder)))
    .flatMap((folder) => readdirSync(join(root, folder), { recursive: true, withFileTypes: true }))
    .filter((entry) => entry.isFile() && /\.(ts|js|html|css|svg|webmanifest)$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name))
    .map((path) => [relative(root, path).split(sep).join("/"), readFileSync(path, "utf8")]),
);

function fault(file, index, sentence) {
  const line = files.get(file).slice(0, index).split("\n").length;
  faults.push(`${file}:${line}: ${sentence}`);
}

/** The files that a file imports; formatted code starts each import at the beginning of a line. */
function importsOf(file) {
  const text = files.get(file);
  const found = [
    ...text.matchAll(/^(?:import|export)\b(?<type> type\b)?(?:[^;"]*?\bfrom)?\s*"(?<from>\.[^"]*)"/gm),
    ...text.matchAll(/\b(?<late>import)\("(?<from>\.[^"]*)"\)/g),
  ];
  return found.map(({ groups, index }) => {
    const path = join(dirname(file), groups.from).split(sep).join("/");
    const target = [path, `${path}.ts`].find((name) => files.has(name)) ?? path;
    return { target, index, onlyTypes: Boolean(groups.type), late: Boolean(groups.late) };
  });
}

const imports = new Map(
  [...files.keys()].filter((file) => file.endsWith(".ts")).map((file) => [file, importsOf(file)]),
);

/** The folder of web/ that a file belongs to; nothing for the files that put a page together. */
const featureOf = (file) => /^web\/([^/]+)\//.exec(file)?.[1];

/** The folder or room that a file belongs to, as far as it has a place in the layers. */
const roomOf = (file) => LAYERS.findLast((room) => file.startsWith(`web/${room}/`));

/** How high a file stands; −1 for one whose folder has no place. */
const heightOf = (file) => LAYERS.indexOf(roomOf(file));

/** Tests and benchmarks may import what they like, but nothing is there for them alone. */
const isTried = (file) => /^(?:tests|bench)\//.test(file);

function checkLayers(file) {
  const feature = featureOf(file);
  if (feature && feature !== APP_KIT && heightOf(file) < 0)
    fault(file, 0, `web/${feature} has no place in the layers yet: give it one in tools/imports.mjs.`);
  for (const { target, index, onlyTypes } of imports.get(file)) {
    if (file.startsWith("daemon/")) {
      if (target.startsWith("web/") && !onlyTypes)
        fault(file, index, `The daemon takes only types from the panel: write "import type".`);
    } else if (!target.startsWith("web/")) {
      fault(file, index, `The panel doesn't import ${target}; it only asks the daemon.`);
    } else if (feature && !featureOf(target)) {
      fault(file, index, `${target} puts a page together; folders don't import it.`);
    } else if (feature && heightOf(file) >= 0 && heightOf(target) > heightOf(file)) {
      const [low, high] = [roomOf(file), roomOf(target)];
      fault(file, index, `web/${low} stands below web/${high}: call it by name (web/core/by-name.ts).`);
    }
  }
}

/** Follows the imports that exist at run time; one that leads back into the trail closes a circle. */
function checkCircles() {
  const done = new Set();
  const follow = (file, trail) => {
    if (done.has(file)) return;
    for (const { target, index, onlyTypes } of imports.get(file) ?? []) {
      if (onlyTypes) continue;
      const start = [...trail, file].indexOf(target);
      if (start < 0) follow(target, [...trail, file]);
      else
        fault(file, index, `This closes a circle: ${[...trail, file].slice(start).join(" → ")} → ${target}.`);
    }
    done.add(file);
  };
  for (const file of imports.keys()) follow(file, []);
}

/** Every file that some page loads, at once or later. */
function loadedFiles(onlyAtOnce) {
  const loaded = new Set();
  const load = (file) => {
    if (loaded.has(file)) return;
    loaded.add(file);
    for (const { target, onlyTypes, late } of imports.get(file) ?? [])
      if (!onlyTypes && !(late && onlyAtOnce)) load(target);
  };
  for (const file of imports.keys()) if (BEGINS.test(file)) load(file);
  return loaded;
}

/** A file with its comments blanked out, so that everything stays at its place. */
const codeOf = (file) => files.get(file).replace(/^\s*(\/\/|\/?\*).*/gm, (line) => " ".repeat(line.length));

/** The functions that files make reachable by name: `expose({ sessOpen, qzBack: mBack })`. */
function exposedNames() {
  const exposed = [];
  for (const file of imports.keys()) {
    if (!featureOf(file)) continue;
    for (const call of codeOf(file).matchAll(/\bexpose\(\{([^}]*)\}\)/g))
      for (const name of call[1].matchAll(/(?:^|,)\s*(\w+)/g))
        exposed.push({ name: name[1], file, index: call.index });
  }
  return exposed;
}

/** A name that nobody answers does nothing, and nobody notices before the owner does. */
function checkNames() {
  const loaded = loadedFiles(false);
  const atOnce = loadedFiles(true);
  const owners = new Map();
  for (const { name, file, index } of exposedNames()) {
    const owner = owners.get(name);
    if (owner) fault(file, index, `${owner} exposes ${name} as well: one name, one function.`);
    else owners.set(name, file);
  }
  for (const file of new Set(owners.values())) {
    if (!loaded.has(file))
      fault(
        file,
        files.get(file).indexOf("expose("),
        "Nothing loads this file, so its buttons do nothing: import it.",
      );
  }
  for (const file of imports.keys()) {
    const text = codeOf(file);
    for (const { 1: dotted, 2: quoted, index } of text.matchAll(
      /\bbyName\.(\w+)|\bcall(?:Up|Soon)\(\s*"(\w+)"/g,
    )) {
      const owner = owners.get(dotted ?? quoted);
      if (owner && featureOf(file) && heightOf(owner) < heightOf(file) && atOnce.has(owner))
        fault(file, index, `${dotted ?? quoted} stands below, in ${owner}: import it.`);
    }
  }
}

const WRITES_MARKUP =
  /\.(?:inner|outer)HTML\s*[+?|&]*=(?!=)|\binsertAdjacentHTML\b|\bdocument\.write(?:ln)?\(/g;

function checkMarkup(file) {
  if (file === "web/core/markup.ts") return;
  for (const { index } of files.get(file).matchAll(WRITES_MARKUP)) {
    fault(file, index, "Only web/core/markup.ts writes markup: use draw, drawChanged, replace or element.");
  }
}

/** A poll that doesn't wait for its last answer piles up when the daemon hangs, and takes every connection. */
function checkTimers(file) {
  if (file === "web/core/page.ts" || featureOf(file) === APP_KIT) return;
  for (const { index } of codeOf(file).matchAll(/\bsetInterval\(/g))
    fault(file, index, "Repeat it with every, pageEvery (web/core/page.ts) or drawerEvery, which wait.");
}

/** Whoever reads "HTTP 500" on another page doesn't know what has failed. */
function checkReasons(file) {
  for (const { index } of codeOf(file).matchAll(/(?<!\breplace\()"\{message\}"/g))
    fault(file, index, `Say what has failed, not only why: "没存上：{message}".`);
  for (const { index } of codeOf(file).matchAll(/\btoast\(\s*messageOf\(/g))
    fault(file, index, "Say what has failed: do it with deed (web/core/requests/deed.ts).");
}

/** An organization's page says itself how it went, and so does the floating window. */
const SAY_IT_THEMSELVES = ["web/organizations/frame/methods.ts", "web/matters/floating/state.ts"];

/** Whoever changes something past `deed` has to see to lost answers, typed words and owners who have gone on. */
function checkDeeds(file) {
  if (!featureOf(file) || file === "web/core/requests/deed.ts" || SAY_IT_THEMSELVES.includes(file)) return;
  for (const { index } of codeOf(file).matchAll(
    /^import \{[^}]*(?<!type )\bchange\b[^}]*\} from "[^"]*\/daemon";/gm,
  ))
    fault(
      file,
      index,
      "Do it with deed (web/core/requests/deed.ts), which hands you what changes something.",
    );
}

/** By file, every word of its code but for the names of other files. */
const words = new Map(
  [...imports.keys()].map((file) => [
    file,
    new Set(
      codeOf(file)
        .replace(/"\.[^"]*"/g, "")
        .match(/\w+/g),
    ),
  ]),
);

/** What nobody imports is the file's own business, or nobody's. */
function checkExports() {
  const importers = new Map();
  for (const [file, found] of imports)
    for (const { target } of found) importers.set(target, [...(importers.get(target) ?? []), file]);
  for (const file of imports.keys()) {
    if (!featureOf(file) || featureOf(file) === APP_KIT || /\/en\.ts$/.test(file)) continue;
    for (const { 1: name, index } of codeOf(file).matchAll(
      /^export (?:async |abstract )?(?:const|let|function\*?|class|interface|type) (\w+)/gm,
    )) {
      const users = (importers.get(file) ?? []).filter((other) => words.get(other).has(name));
      if (name === "on" || !users.every(isTried)) continue;
      const isNeeded = codeOf(file).match(new RegExp(`\\b${name}\\b`, "g")).length > 1;
      if (!isNeeded) fault(file, index, `Nobody uses ${name}${users.length > 0 ? " but tests" : ""}.`);
      else if (users.length === 0) fault(file, index, `Only this file uses ${name}: no export.`);
    }
  }
}

/** A function on the window that no handler, folder or page calls. What the host shells call, the tests call as they do. */
function checkCallers() {
  const called = new Set();
  for (const file of files.keys()) {
    const calls = file.endsWith(".html") ? /\b(\w+)\b/g : /(?:\.|")(\w+)\b/g;
    for (const [, name] of codeOf(file).matchAll(calls)) called.add(name);
  }
  for (const { name, file, index } of exposedNames())
    if (!called.has(name)) fault(file, index, `Nobody calls ${name} by name.`);
}

function checkPassword(panelFiles) {
  const daemon = [...files].filter(([file]) => file.startsWith("daemon/")).map(([, text]) => text);
  const password = /DEFAULT_PASSWORD = "([^"]+)"/.exec(daemon.join("\n"))?.[1];
  if (!password)
    return faults.push(
      `daemon/: No DEFAULT_PASSWORD = "…" found, so nobody can tell whether the panel gives it away.`,
    );
  for (const file of panelFiles) {
    const index = files.get(file).indexOf(password);
    if (index >= 0) fault(file, index, "The daemon's default password must not stand in the panel.");
  }
}

const panelFiles = [...files.keys()].filter((file) => file.startsWith("web/"));
for (const file of imports.keys()) if (!isTried(file)) checkLayers(file);
checkCircles();
checkNames();
checkExports();
checkCallers();
for (const file of panelFiles) checkMarkup(file);
for (const file of panelFiles) if (file.endsWith(".ts")) checkTimers(file);
for (const file of panelFiles) if (file.endsWith(".ts")) checkReasons(file);
for (const file of panelFiles) if (file.endsWith(".ts")) checkDeeds(file);
checkPassword(panelFiles);

for (const line of faults) console.error(line);
exit(faults.length ? 1 : 0);
