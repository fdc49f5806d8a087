// What the daemon tells of the terminal sessions in which an agent on the owner's machine works.

import type { Shaped } from "../../core/shape";

const AGENT_SESSION = {
  id: "",
  title: "",
  live: false,
  cwd: "",
  project: "",
  updated_at: "",
  kind: "",
};
export type AgentSession = Shaped<typeof AGENT_SESSION>;

export const AGENT_SESSIONS = {
  mine: [AGENT_SESSION],
  /** The Vozud's own, in the background. */
  others: [AGENT_SESSION],
  runner: "",
  /** The Vozud thinks with the built-in program, which has no terminals. */
  builtin: false,
};

export const AGENT_DIRS = { dirs: [{ path: "", name: "", default: false, count: 0 }] };
export type AgentDir = Shaped<typeof AGENT_DIRS>["dirs"][number];
