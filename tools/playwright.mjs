// Runs Playwright against a fresh build of the panel and the daemon. The build has a folder of its own, so that it
// doesn't disturb a panel that is running.

import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "./chromium.mjs";
import { root } from "./setup.mjs";

/** Returns the exit code. */
export function playwright(...args) {
  const browser = chromium();
  const launcher = process.platform === "win32" ? browser : `${root}tools/chromium.sh`;
  const env = { ...process.env, QZ_BROWSER: browser, QZ_CHROMIUM: launcher };
  const scratch = env.QZ_OUT ? "" : mkdtempSync(join(tmpdir(), "quazel-"));
  env.QZ_OUT ||= scratch;
  // Ctrl-C reaches Playwright as well, which ends the tests; then there is still the build to take away.
  process.on("SIGINT", () => {});
  try {
    const build = spawnSync(process.execPath, ["build.mjs"], { cwd: root, stdio: "inherit", env });
    if (build.status !== 0) return 1;
    // Pictures of what failed are kept, also when the build isn't.
    const results = scratch ? "test-results" : `${env.QZ_OUT}/test-results`;
    const command = ["node_modules/@playwright/test/cli.js", "test", `--output=${results}`, ...args];
    return spawnSync(process.execPath, command, { cwd: root, stdio: "inherit", env }).status ?? 1;
  } finally {
    if (scratch) rmSync(scratch, { recursive: true });
  }
}
