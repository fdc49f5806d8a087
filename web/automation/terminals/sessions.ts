// What both layouts do with terminal sessions: begin one in a folder, go on with one that has ended, end one that runs.

import { api } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { fit } from "../../core/shape";
import { AGENT_DIRS, AGENT_SESSIONS, type AgentDir, type AgentSession } from "./records";

export const readSessions = async () => fit(AGENT_SESSIONS, await api("/api/agent/sessions"));

/** The page of one session; it stands beside the panel's own. */
export const terminalPage = (id: string): string => `/terminal.html?id=${encodeURIComponent(id)}`;

/** The folder's own name. */
export const projectOf = ({ cwd, project }: AgentSession): string =>
  cwd ? cwd.slice(cwd.lastIndexOf("/") + 1) : project;

export async function readDirs(): Promise<readonly AgentDir[]> {
  const reply = await api("/api/agent/dirs").catch(() => null);
  return fit(AGENT_DIRS, reply).dirs;
}

/** Begins a session or goes on with an old one; its id, or "" when the daemon didn't. */
export async function beginSession(how: { cwd?: string } | { resume: string }): Promise<string> {
  try {
    return fit({ id: "" }, await api("/api/agent/sessions/new", "POST", how)).id;
  } catch (failure) {
    const failed = "resume" in how ? "续聊失败: {message}" : "新建失败: {message}";
    toast(t(failed, { message: messageOf(failure) }), "error");
    return "";
  }
}

export async function endSession(id: string): Promise<boolean> {
  try {
    await api(`/api/agent/sessions/${encodeURIComponent(id)}/close`, "POST");
    return true;
  } catch (failure) {
    toast(t("结束失败: {message}", { message: messageOf(failure) }), "error");
    return false;
  }
}
