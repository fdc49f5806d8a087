// What the programs that can think for the Vozud are called, wherever one is named: conversations, sessions, costs, settings,
// reports.

import { isMobileMode } from "../layout";

const NAMES = {
  velagent: "VelAgent",
  "claude-code": "Claude Code",
  claude: "Claude Code",
  codex: "Codex",
  kimi: "Kimi Code",
  "kimi-code": "Kimi Code",
  hermes: "Hermes",
  workbuddy: "WorkBuddy",
  codebuddy: "WorkBuddy",
  cbc: "WorkBuddy",
  zod: "ZOD",
  "deepseek-harness": "ZOD",
  mock: "Mock",
};

/** As the daemon names it; a newer daemon may know more of them than the panel, and those show their id. */
type RunnerId = keyof typeof NAMES | (string & {});

export function runnerLabel(runner: RunnerId): string {
  const id = runner.toLowerCase();
  // On the desktop the demonstration says what it is.
  if (id === "mock" && !isMobileMode()) return "演示";
  return Object.hasOwn(NAMES, id) ? NAMES[id as keyof typeof NAMES] : runner || "Agent";
}
