// What both layouts do with terminal sessions: begin one in a folder, go on with one that has ended, end one that runs.

import { api } from "../../core/daemon";
import { deed, hasBecome, hasEnded } from "../../core/deed";
import { fit, type Shaped } from "../../core/shape";
import { AGENT_DIRS, AGENT_SESSIONS, type AgentDir, type AgentSession } from "./records";

export type Sessions = Shaped<typeof AGENT_SESSIONS>;
/** As they were read last. */
export let lastSessions: Sessions | undefined;

export async function readSessions(): Promise<Sessions> {
  lastSessions = fit(AGENT_SESSIONS, await api("/api/agent/sessions"));
  return lastSessions;
}
const idsOf = (sessions?: Sessions) => sessions?.mine.filter(({ live }) => live).map(({ id }) => id);
const readRunning = async () => idsOf(await readSessions());

/** The page of one session; it stands beside the panel's own. */
export const terminalPage = (id: string): string => `/terminal.html?id=${encodeURIComponent(id)}`;

/** The folder's own name. */
export const projectOf = ({ cwd, project }: AgentSession): string =>
  cwd ? cwd.slice(cwd.lastIndexOf("/") + 1) : project;

/** Where a new session can run; nothing when that couldn't be read, which the owner is told. */
export const readDirs = (): Promise<readonly AgentDir[] | undefined> =>
  deed("新建失败: {message}", async () => fit(AGENT_DIRS, await api("/api/agent/dirs")).dirs);

/** Begins a session or goes on with an old one; its id, or nothing when the daemon didn't. */
export function beginSession(how: { cwd?: string } | { resume: string }): Promise<string | undefined> {
  const before = idsOf(lastSessions);
  return deed(
    "resume" in how ? "续聊失败: {message}" : "新建失败: {message}",
    async (send) => fit({ id: "" }, await send("/api/agent/sessions/new", "POST", how)).id,
    {
      look: hasBecome(before, readRunning, (now) => now.find((id) => !before!.includes(id)) ?? false),
    },
  );
}

export const endSession = (id: string): Promise<unknown> =>
  deed("结束失败: {message}", (send) => send(`/api/agent/sessions/${encodeURIComponent(id)}/close`, "POST"), {
    look: hasEnded(async () => (await readRunning())?.includes(id)),
    stops: true,
  });
