// The check that holds the layers apart. It is only worth its time if it finds what it is there for.

import { spawnSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "@playwright/test";

/**
 * Writes the given texts below the folder, runs the checker on it in a child Node process and
 * returns the place that starts each line of its error output. An empty array means that nothing
 * was found.
 */
function faultsIn(folder: string, files: Record<string, string>): string[] {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(`${folder}/${name}`), { recursive: true });
    writeFileSync(`${folder}/${name}`, text);
  }
  // The path of the tool is relative, so the tests have to run from the directory that holds
  // tools/.
  const check = spawnSync(process.execPath, ["tools/imports.mjs", folder], { encoding: "utf8" });
  const lines = check.stderr.split("\n").filter(Boolean);
  // The exit code has to agree with the output: 1 if anything was reported, 0 if not. A process
  // that could not be started has the status null and fails here too.
  expect(check.status).toBe(lines.length ? 1 : 0);
  // Only the part before the first space is kept, such as "daemon/chat.ts:2:", so the wording of a
  // report can change freely.
  return lines.map((line) => line.split(" ")[0]!);
}

test("sound code passes, and each fault is found in its line", () => {
  const daemon = { "daemon/session.ts": 'export const DEFAULT_PASSWORD = "letmein";\n' };
  // Near misses that must stay unreported: type-only imports across layers, a comparison with
  // innerHTML instead of a write, and an import spread over several lines.
  const sound = {
    ...daemon,
    "daemon/chat.ts": 'import type { Row } from "../web/chat/records";\n',
    "web/panel.ts": 'import "./chat/rows";\nimport "./core/up";\n',
    "web/core/markup.ts": "host.innerHTML = markup.text;\n",
    "web/core/up.ts": 'byName.chClose?.();\nif (a.innerHTML === "") b();\n',
    "web/chat/records.ts": 'import type { rows } from "./rows";\n',
    "web/chat/rows.ts": 'import {\n  up,\n} from "../core/up";\nimport { Row } from "./records";\n',
    "web/discover/shop.ts": 'import "../apps/list";\nimport "../chat/rows";\n',
    "web/apps/list.ts": "",
    "web/core/surfaces/drawer.ts": 'import "../markup";\n',
    "web/core/frame/rail.ts": 'import "../surfaces/drawer";\n',
  };
  expect(faultsIn(test.info().outputPath("sound"), sound)).toEqual([]);

  const faulty = {
    ...daemon,
    "daemon/chat.ts": '\nimport { ROW } from "../web/chat/records";\n',
    "web/core/up.ts": '\n\nimport type { Row } from "../chat/records";\n',
    "web/chat/records.ts": 'import { b } from "./b";\n',
    "web/chat/b.ts": 'export { c } from "./c";\n',
    "web/chat/c.ts": 'const b = await import("./b");\n',
    "web/chat/server.ts": 'import "../../daemon/chat";\n',
    "web/friends/list.ts": 'import {\n  members,\n} from "../groups/members";\n',
    "web/core/pages.ts": 'import "./surfaces/drawer";\n',
    "web/core/surfaces/drawer.ts": 'import "../frame/rail";\n',
    "web/core/frame/rail.ts": "",
    "web/groups/members.ts": "host\n  .outerHTML += text;\nsetInterval(read, 1500);\n",
    "web/groups/leaving.ts": 'const left = await deed("{message}", leave);\n',
    "web/groups/joining.ts": 'const say = (failure) =>\n  toast(messageOf(failure), "error");\n',
    "web/groups/dissolving.ts": 'import { api, change } from "../core/daemon";\n',
    "web/inbox/page.ts": 'import "../panel";\nhost.insertAdjacentHTML("beforeend", text);\n',
    "web/panel.ts": 'import "./apps/state";\n',
    "web/apps/state.ts":
      "export const apps = {};\nexport const open = () => {};\nopen();\nexpose({ lost });\n",
    "web/shop/page.ts": "",
    "web/login.html": "<input\n value='letmein'>\n",
  };
  expect(faultsIn(test.info().outputPath("faulty"), faulty).toSorted()).toEqual([
    "daemon/chat.ts:2:",
    "web/apps/state.ts:1:",
    "web/apps/state.ts:2:",
    "web/apps/state.ts:4:",
    "web/chat/c.ts:1:",
    "web/chat/server.ts:1:",
    "web/core/pages.ts:1:",
    "web/core/surfaces/drawer.ts:1:",
    "web/core/up.ts:3:",
    "web/friends/list.ts:1:",
    "web/groups/dissolving.ts:1:",
    "web/groups/joining.ts:2:",
    "web/groups/leaving.ts:1:",
    "web/groups/members.ts:2:",
    "web/groups/members.ts:3:",
    "web/inbox/page.ts:1:",
    "web/inbox/page.ts:2:",
    "web/login.html:2:",
    "web/shop/page.ts:1:",
  ]);
});
