// What one does to a task from its card or its sheet. The daemon's own word is the last one: the page reads again after
// each.

import { attempt, attemptInWords, lastWish } from "../../core/asking";
import { api } from "../../core/daemon";
import { toast } from "../../core/feedback";
import { reread, viewGuard } from "../../core/page";

/** A run that has just begun or ended is in the daemon's list by then. */
const SETTLED_MS = 400;

export const taskPath = (id: string, more = ""): string => `/api/cron/tasks/${encodeURIComponent(id)}${more}`;

/** Says how it went; true when the daemon took it. */
async function tell(
  work: () => Promise<unknown>,
  done: string,
  failed: string,
  say = attemptInWords,
): Promise<boolean> {
  const worked = await say(failed, async () => {
    await work();
    return true;
  });
  if (worked) toast(done, "success");
  return !!worked;
}

interface Switched {
  readonly enabled: boolean;
  readonly failed?: string;
  /** The switch, which goes back when it was refused. */
  readonly box?: HTMLElement;
}

/** Each task has its own, so that quick changes of one end in the last one. */
const switches = new Map<string, (wish: Switched) => Promise<void>>();

const switchOf = (id: string) =>
  lastWish(async ({ enabled, failed, box }: Switched, isLast) => {
    const set = () => api(taskPath(id, "/enabled"), "POST", { enabled });
    const [says, otherwise] = enabled
      ? ["已启用", "定时任务没启用：{message}"]
      : ["已停用", "定时任务没停用：{message}"];
    const done = await (failed ? tell(set, says, failed, attempt) : tell(set, says, otherwise));
    if (!isLast()) return;
    if (!done && box) (box as HTMLInputElement).checked = !enabled;
    await reread();
  });

export function enableTask(id: string, wish: Switched): Promise<void> {
  const save = switches.get(id) ?? switchOf(id);
  switches.set(id, save);
  return save(wish);
}

export async function steerTask(id: string, action: "run" | "stop", done: string): Promise<void> {
  const alive = viewGuard();
  const failed = action === "run" ? "定时任务没开始运行：{message}" : "定时任务没停下：{message}";
  await tell(() => api(taskPath(id, `/${action}`), "POST", {}), done, failed);
  await new Promise((then) => setTimeout(then, SETTLED_MS));
  if (alive()) await reread();
}

/** True when it is gone. */
export async function deleteTask(id: string, workspaceToo: boolean): Promise<boolean> {
  const remove = () => api(taskPath(id, workspaceToo ? "?workspace=1" : ""), "DELETE");
  const done = await tell(remove, "已删除", "定时任务没删除：{message}");
  await reread();
  return done;
}
