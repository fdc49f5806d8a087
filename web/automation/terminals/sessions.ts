// What both layouts do with terminal sessions: begin one in a folder, go on with one that has ended, end one that runs.

import { api } from "../../core/requests/daemon";
import { deed, hasBecome, hasEnded } from "../../core/requests/deed";
import { fit, type Shaped } from "../../core/shape";
import { AGENT_DIRS, AGENT_SESSIONS, type AgentDir, type AgentSession } from "./records";

export type Sessions = Shaped<typeof AGENT_SESSIONS>;
/** As they were read last. */
export let lastSessions: Sessions | undefined;

export async function readSessions(): Promise<Sessions> {
  lastSessions = fit(AGENT_SESSIONS, await api("/api/agent/sessions"));
  return lastSessions;
}
const readRunning = async () => (await readSessions()).mine.filter(({ live }) => live);

/** The page of one session; it stands beside the panel's own. */
export const terminalPage = (id: string): string => `/terminal.html?id=${encodeURIComponent(id)}`;

/** The folder's own name. */
export const projectOf = ({ cwd, project }: AgentSession): string =>
  cwd ? cwd.slice(cwd.lastIndexOf("/") + 1) : project;

/** Where a new session can run. Without an answer it runs where they usually do. */
export const readDirs = (): Promise<readonly AgentDir[]> =>
  api("/api/agent/dirs").then(
    (reply) => fit(AGENT_DIRS, reply).dirs,
    () => [],
  );

/** Begins a session or goes on with an old one; its id, or nothing when the daemon didn't. */
export function beginSession(how: { cwd?: string } | { resume: string }): Promise<string | undefined> {
  const known = lastSessions ? [...lastSessions.mine, ...lastSessions.others] : [];
  const cwd = "resume" in how ? known.find(({ id }) => id === how.resume)?.cwd : how.cwd;
  return deed(
    "resume" in how ? "续聊失败: {message}" : "新建失败: {message}",
    async (send) => fit({ id: "" }, await send("/api/agent/sessions/new", "POST", how)).id,
    {
      // Other devices begin some, too.
      look: hasBecome(readRunning(), readRunning, (now, before) => {
        const begun = now.filter(
          (one) => !before.some(({ id }) => id === one.id) && (!cwd || one.cwd === cwd),
        );
        return begun.length > 1 ? undefined : (begun[0]?.id ?? false);
      }),
    },
  );
}

export const endSession = (id: string): Promise<unknown> =>
  deed("结束失败: {message}", (send) => send(`/api/agent/sessions/${encodeURIComponent(id)}/close`, "POST"), {
    look: hasEnded(async () => (await readRunning()).some((one) => one.id === id)),
    stops: true,
  });
