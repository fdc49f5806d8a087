// `npm run check`: types, formatting and lint, the import rules, the look, and texts without English, side by side in a few
// seconds. Quiet about what is well, complete about what isn't.

import { spawn } from "node:child_process";
import { root } from "./setup.mjs";

const CHECKS = {
  types: ["node_modules/typescript/bin/tsc", "-p", "."],
  "format and lint": ["node_modules/@biomejs/biome/bin/biome", "check", "--error-on-warnings", "."],
  imports: ["tools/imports.mjs"],
  look: ["tools/look.mjs"],
  English: ["tools/english.mjs"],
};

/** Runs every check, prints what those that failed have to say, and returns how many passed and failed. */
export async function check() {
  const results = await Promise.all(Object.entries(CHECKS).map(([name, command]) => run(name, command)));
  for (const { name, ok, output } of results) if (!ok) console.error(`${output.trim()}\n\nFailed: ${name}\n`);
  const failed = results.filter((result) => !result.ok).length;
  return { passed: results.length - failed, failed };
}

function run(name, command) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, command, { cwd: root, stdio: ["ignore", "pipe", "pipe"] });
    let output = "";
    for (const stream of [child.stdout, child.stderr]) stream.on("data", (data) => (output += data));
    child.on("close", (code) => resolve({ name, ok: code === 0, output }));
  });
}

if (process.argv[1] === import.meta.filename) {
  const { failed } = await check();
  process.exitCode = failed ? 1 : 0;
}
