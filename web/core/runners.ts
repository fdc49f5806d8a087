// What the programs that can think for the Vozud are called, wherever one is named: sessions, costs, settings, reports.

const NAMES = {
  velagent: "VelAgent",
  "claude-code": "Claude Code",
  claude: "Claude Code",
  codex: "Codex",
  kimi: "Kimi Code",
  "kimi-code": "Kimi Code",
  hermes: "Hermes",
  workbuddy: "WorkBuddy",
  mock: "Mock",
};

/** As the daemon names it; a newer daemon may know more of them than the panel, and those show their id. */
type RunnerId = keyof typeof NAMES | (string & {});

export function runnerLabel(runner: RunnerId): string {
  return Object.hasOwn(NAMES, runner) ? NAMES[runner as keyof typeof NAMES] : runner || "Agent";
}

/** The same on the desktop, where the demonstration says what it is. */
export function agentRunnerLabel(runner: RunnerId): string {
  return runner === "mock" ? "演示" : runnerLabel(runner);
}
