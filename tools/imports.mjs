// Holds the layers of the panel apart: imports only go down, nothing imports in a circle, markup is written in one
// place, and the daemon's default password stands nowhere in the panel. What must reach upwards goes by name
// (web/core/by-name.ts), which is no import.

import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve, sep } from "node:path";
import { argv, exit } from "node:process";

/** What a folder of web/ may import beside itself; what those may import comes with them. */
const MAY_IMPORT = {
  core: [],
  assets: ["core"],
  chat: ["core"],
  matters: ["chat"],
  wiki: ["chat"],
  account: ["chat"],
  connections: ["chat"],
  inbox: ["chat"],
  automation: ["chat"],
  settings: ["chat"],
  billing: ["chat"],
  friends: ["chat"],
  groups: ["friends"],
  apps: ["connections"],
  discover: ["apps"],
};

const root = resolve(argv[2] ?? join(import.meta.dirname, ".."));
const faults = [];

/** All files below some folders, by their path from the root, with "/" on every system. */
const files = new Map(
  ["web", "daemon"]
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
    ...text.matchAll(/\bimport\((?<type>)"(?<from>\.[^"]*)"\)/g),
  ];
  return found.map(({ groups, index }) => {
    const path = join(dirname(file), groups.from).split(sep).join("/");
    const target = [path, `${path}.ts`].find((name) => files.has(name)) ?? path;
    return { target, index, onlyTypes: Boolean(groups.type) };
  });
}

const imports = new Map(
  [...files.keys()].filter((file) => file.endsWith(".ts")).map((file) => [file, importsOf(file)]),
);

/** The folder of web/ that a file belongs to; nothing for the files that put a page together. */
const featureOf = (file) => /^web\/([^/]+)\//.exec(file)?.[1];

function mayImport(feature, other) {
  return feature === other || (MAY_IMPORT[feature] ?? []).some((below) => mayImport(below, other));
}

function checkLayers(file) {
  const feature = featureOf(file);
  if (feature && !MAY_IMPORT[feature])
    fault(file, 0, `web/${feature} has no place in the layers yet: give it one in tools/imports.mjs.`);
  for (const { target, index, onlyTypes } of imports.get(file)) {
    const other = featureOf(target);
    if (file.startsWith("daemon/")) {
      if (target.startsWith("web/") && !onlyTypes)
        fault(file, index, `The daemon takes only types from the panel: write "import type".`);
    } else if (!target.startsWith("web/")) {
      fault(file, index, `The panel doesn't import ${target}; it only asks the daemon.`);
    } else if (feature && !other) {
      fault(file, index, `${target} puts a page together; folders don't import it.`);
    } else if (feature && MAY_IMPORT[feature] && !mayImport(feature, other)) {
      fault(
        file,
        index,
        `web/${feature} may not import web/${other}: call it by name (web/core/by-name.ts).`,
      );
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

const WRITES_MARKUP =
  /\.(?:inner|outer)HTML\s*[+?|&]*=(?!=)|\binsertAdjacentHTML\b|\bdocument\.write(?:ln)?\(/g;

function checkMarkup(file) {
  if (file === "web/core/markup.ts") return;
  for (const { index } of files.get(file).matchAll(WRITES_MARKUP)) {
    fault(file, index, "Only web/core/markup.ts writes markup: use draw, drawChanged, replace or element.");
  }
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
for (const file of imports.keys()) checkLayers(file);
checkCircles();
for (const file of panelFiles) checkMarkup(file);
checkPassword(panelFiles);

for (const line of faults) console.error(line);
exit(faults.length ? 1 : 0);
