// The browser for the tests: the Chromium of this machine, installed first where that is possible. Debian also packs one
// without windows, which loads a page in two thirds of the time.

import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { giveUp } from "./setup.mjs";

const NAMES = ["chromium-headless-shell", "chromium", "chromium-browser", "google-chrome"];

function onPath(names) {
  const folders = (process.env.PATH ?? "").split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(existsSync);
}

/** The full path of a Chromium; ends the command when there is none and none can be installed. */
export function chromium() {
  const found = process.env.QZ_CHROMIUM || onPath(NAMES) || (installed() && onPath(NAMES));
  if (found && existsSync(found)) return found;
  return giveUp(
    found
      ? `QZ_CHROMIUM names ${found}, which isn't there.`
      : "The tests need Chromium: install it (on Debian: apt install chromium fonts-noto-cjk), or name one in QZ_CHROMIUM.",
  );
}

/** Only on Debian and as root can we help ourselves. */
function installed() {
  if (process.getuid?.() !== 0 || !onPath(["apt-get"])) return false;
  console.error("Installing Chromium, once…");
  const install = (name) => `apt-get install -y --no-install-recommends ${name} fonts-noto-cjk`;
  const command = `apt-get update && (${install(NAMES[0])} || ${install(NAMES[1])})`;
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  return spawnSync(command, { shell: true, stdio: "ignore", env }).status === 0;
}
