// Makes sure that node_modules holds what package-lock.json names. Every command imports this file before anything
// that needs a package, so it uses nothing but Node itself; when all is there it costs a few milliseconds.

import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));

/** Ends the command with the one line that says what to do. */
export function giveUp(line) {
  console.error(line);
  process.exit(1);
}

// It came with 20.16, the oldest one that all of this was tried with.
if (!process.getBuiltinModule) {
  giveUp(
    `This needs Node.js 20.16 or newer, and here is ${process.version}: please update Node.js, then try again.`,
  );
}
if (!installed()) install();

function packagesIn(lockFile) {
  return existsSync(root + lockFile) ? JSON.parse(readFileSync(root + lockFile, "utf8")).packages : {};
}

function installed() {
  const there = packagesIn("node_modules/.package-lock.json");
  return Object.entries(packagesIn("package-lock.json")).every(([path, wanted]) => {
    // The first entry is this project; packages for other systems are never installed.
    return path === "" || there[path]?.version === wanted.version || (wanted.optional && !there[path]);
  });
}

function install() {
  console.error("Installing the packages, once…");
  const npm = spawnSync("npm ci --include=dev --no-audit --no-fund", {
    cwd: root,
    encoding: "utf8",
    shell: true,
  });
  if (npm.status === 0) return;
  const reason = /npm error (?!code)(.+)/.exec(npm.stderr)?.[1] ?? npm.stderr.trim().split("\n")[0];
  giveUp(`The packages couldn't be installed (${reason}): see that "npm ci" works here, then try again.`);
}
