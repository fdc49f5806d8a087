// What one does to a task from its card or its sheet. The daemon's own word is the last one: the page reads again after
// each.

import { lastWish } from "../../core/asking";
import { reread, viewGuard } from "../../core/page";
import { api } from "../../core/requests/daemon";
import { deed, holds, isGone } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { CRON_TASK_REPLY, CRON_TASKS, type CronTask, type CronTaskList } from "./records";

/** A run that has just begun or ended is in the daemon's list by then. */
const SETTLED_MS = 400;

export const taskPath = (id: string, more = ""): string => `/api/cron/tasks/${encodeURIComponent(id)}${more}`;

export const tasks = {
  /** As they were read last. */
  known: [] as readonly CronTask[],
  /** The one that was just made, until the list shows it. */
  made: "",
};

export async function readTasks(): Promise<CronTaskList> {
  const list = fit(CRON_TASKS, await api("/api/cron/tasks"));
  tasks.known = list.tasks;
  return list;
}

export const readTask = async (id: string): Promise<CronTask> =>
  fit(CRON_TASK_REPLY, await api(taskPath(id))).task;

/** By task, what its owner has switched it to and the daemon may not know yet. */
const wishes = new Map<string, boolean>();

/** What its switch shows. */
export const isWanted = ({ id, enabled }: CronTask): boolean => wishes.get(id) ?? enabled;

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
    wishes.set(id, enabled);
    const done = await deed<unknown>(
      failed ?? (enabled ? "定时任务没启用" : "定时任务没停用"),
      (send) => send(taskPath(id, "/enabled"), "POST", { enabled }),
      {
        sets: taskPath(id, "/enabled"),
        look: holds(
          () => readTask(id),
          (task) => task.enabled === enabled,
        ),
      },
    );
    if (done) toast(enabled ? "已启用" : "已停用", "success");
    if (!isLast()) return;
    wishes.delete(id);
    if (!done && box) (box as HTMLInputElement).checked = !enabled;
    await reread();
  });

export function enableTask(id: string, wish: Switched): Promise<void> {
  const save = switches.get(id) ?? switchOf(id);
  switches.set(id, save);
  return save(wish);
}

/** Begins a run, or stops the one that is under way. */
export async function steerTask(id: string, action: "run" | "stop", says: string): Promise<void> {
  const alive = viewGuard();
  const begins = action === "run";
  const done = await deed(
    begins ? "定时任务没开始运行" : "定时任务没停下",
    (send) => send(taskPath(id, `/${action}`), "POST", {}),
    // Without an answer nobody can tell: runs begin and end by themselves, too.
    { stops: !begins },
  );
  if (done) toast(says, "success");
  await new Promise((then) => setTimeout(then, SETTLED_MS));
  if (alive()) await reread();
}

/** True when it is gone. */
export async function deleteTask(id: string, workspaceToo: boolean): Promise<boolean> {
  const path = taskPath(id, workspaceToo ? "?workspace=1" : "");
  const done = await deed("定时任务没删除", (send) => send(path, "DELETE"), {
    look: isGone(() => readTask(id)),
  });
  if (done) toast("已删除", "success");
  await reread();
  return !!done;
}
