// What both layouts do with terminal sessions: begin one in a folder, go on with one that has ended, end one that runs.

import { attempt } from "../../core/asking";
import { api } from "../../core/daemon";
import { fit, type Shaped } from "../../core/shape";
import { AGENT_DIRS, AGENT_SESSIONS, type AgentDir, type AgentSession } from "./records";

export type Sessions = Shaped<typeof AGENT_SESSIONS>;
export const readSessions = async (): Promise<Sessions> =>
  fit(AGENT_SESSIONS, await api("/api/agent/sessions"));

/** The page of one session; it stands beside the panel's own. */
export const terminalPage = (id: string): string => `/terminal.html?id=${encodeURIComponent(id)}`;

/** The folder's own name. */
export const projectOf = ({ cwd, project }: AgentSession): string =>
  cwd ? cwd.slice(cwd.lastIndexOf("/") + 1) : project;

/** Where a new session can run; nothing when that couldn't be read, which the owner is told. */
export const readDirs = (): Promise<readonly AgentDir[] | undefined> =>
  attempt("新建失败: {message}", async () => fit(AGENT_DIRS, await api("/api/agent/dirs")).dirs);

/** Begins a session or goes on with an old one; its id, or nothing when the daemon didn't. */
export const beginSession = (how: { cwd?: string } | { resume: string }): Promise<string | undefined> =>
  attempt(
    "resume" in how ? "续聊失败: {message}" : "新建失败: {message}",
    async () => fit({ id: "" }, await api("/api/agent/sessions/new", "POST", how)).id,
  );

export const endSession = (id: string): Promise<unknown> =>
  attempt("结束失败: {message}", () => api(`/api/agent/sessions/${encodeURIComponent(id)}/close`, "POST"));
