// What one does to a task from its card or its sheet. The daemon's own word is the last one: the page reads again after
// each.

import { attempt, onceEach } from "../../core/asking";
import { api } from "../../core/daemon";
import { toast } from "../../core/feedback";
import { reread, viewGuard } from "../../core/page";

/** A run that has just begun or ended is in the daemon's list by then. */
const SETTLED_MS = 400;

export const taskPath = (id: string, more = ""): string => `/api/cron/tasks/${encodeURIComponent(id)}${more}`;

/** Says how it went; true when the daemon took it. */
async function tell(work: () => Promise<unknown>, done: string, failed = "{message}"): Promise<boolean> {
  const worked = await attempt(failed, async () => {
    await work();
    return true;
  });
  if (worked) toast(done, "success");
  return !!worked;
}

/** A refused switch goes back to where it was. */
export async function enableTask(
  id: string,
  enabled: boolean,
  failed?: string,
  box?: HTMLElement,
): Promise<void> {
  const set = () => api(taskPath(id, "/enabled"), "POST", { enabled });
  if (!(await tell(set, enabled ? "已启用" : "已停用", failed)) && box)
    (box as HTMLInputElement).checked = !enabled;
  reread();
}

/** A second click before the page has changed is the same one. */
export const steerTask = onceEach(async (id: string, action: "run" | "stop", done: string) => {
  const alive = viewGuard();
  await tell(() => api(taskPath(id, `/${action}`), "POST", {}), done);
  await new Promise((then) => setTimeout(then, SETTLED_MS));
  if (alive()) reread();
});

export async function deleteTask(id: string, workspaceToo: boolean): Promise<void> {
  await tell(() => api(taskPath(id, workspaceToo ? "?workspace=1" : ""), "DELETE"), "已删除");
  reread();
}
