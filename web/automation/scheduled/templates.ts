// The schedules that one chooses most, and three tasks to begin with.

import type { IconName } from "../../core/drawing/icons";
import type { CronSchedule } from "./records";

/**
 * `k` tells which of the optional fields count: `every` with `window`, or `cron`. The "at" preset
 * has no time of its own.
 */
interface Preset {
  readonly k: "every" | "cron" | "at";
  readonly label: string;
  readonly every?: string;
  readonly window?: string;
  readonly cron?: string;
  /** The expression stays what it is. */
  readonly custom?: true;
}

/**
 * cronPresetOf returns places in this list, counted from 0, so moving an entry changes what a
 * number means.
 */
export const CRON_PRESETS: readonly Preset[] = [
  { k: "every", label: "每 5 分钟", every: "5m", window: "09:00-22:00" },
  { k: "every", label: "每 30 分钟", every: "30m", window: "" },
  { k: "every", label: "每小时", every: "1h", window: "" },
  { k: "cron", label: "每天 9:00", cron: "0 9 * * *" },
  { k: "cron", label: "工作日 9:00", cron: "0 9 * * 1-5" },
  { k: "at", label: "只跑一次" },
  { k: "cron", label: "自定义 cron", custom: true },
];

/** The preset of a stored schedule; -1 for an interval that none has. */
export function cronPresetOf(schedule: CronSchedule | undefined): number {
  // A stored interval without a window is treated like one with an empty window, and so matches "每
  // 30 分钟" and "每小时".
  const { every, window = "", cron, at } = schedule ?? {};
  // Both parts must agree: "5m" with "09:00-22:00" gives 0, but "5m" without a window gives -1.
  if (every) return CRON_PRESETS.findIndex((preset) => preset.every === every && preset.window === window);
  if (at) return CRON_PRESETS.findIndex(({ k }) => k === "at");
  const same = CRON_PRESETS.findIndex((preset) => preset.cron === cron && !preset.custom);
  // "0 9 * * 1-5" is found at 4. "30 8 * * 1" is in no preset and goes to the custom one at 6.
  // With no schedule at all the result is 0, the first preset.
  return cron && same < 0 ? CRON_PRESETS.findIndex(({ custom }) => custom) : Math.max(0, same);
}

/**
 * The outer fields describe the template; `task` holds the values of the task itself, whose name
 * may differ from the template's.
 */
interface Template {
  readonly name: string;
  readonly desc: string;
  readonly when: string;
  readonly icon: IconName;
  readonly task: {
    readonly name: string;
    readonly prompt: string;
    readonly schedule: CronSchedule;
    readonly skills: readonly string[];
  };
}

/**
 * `when` is plain wording that nothing here derives from `schedule`, so the two must be changed
 * together. A schedule needn't have a preset: the Monday one counts as custom.
 */
export const CRON_TEMPLATES: readonly Template[] = [
  {
    name: "盯着某人的微信，按我口吻回",
    desc: "每 5 分钟看一眼「阿棠」有没有没回的新消息，有就按我平时的语气回一条；涉及钱和时间承诺的不替我答，记下来告诉我。",
    when: "每 5 分钟 · 09:00–22:00",
    icon: "clock",
    task: {
      name: "盯着阿棠的微信",
      prompt:
        "查一下微信「阿棠」有没有我还没回的新消息。有的话按我平时跟他说话的口吻回一条，简短一点。\n涉及钱、时间承诺的不要替我答，记下来告诉我。\n处理过的消息记进工作目录的 notes.md，别重复回。",
      schedule: { every: "5m", window: "09:00-22:00" },
      skills: ["wechat-export", "wechat-send"],
    },
  },
  {
    name: "早上把昨天的会议记录整理成待办",
    desc: "读昨天飞书里的会议纪要，把落到我头上的事整理成待办写进 wiki，拿不准的标问号。",
    when: "工作日 09:00",
    icon: "calendar",
    task: {
      name: "早上把昨天的会议记录整理成待办",
      prompt:
        "读一下昨天飞书里的会议纪要，把落到我头上的事整理成待办，写进 wiki 的「工作/待办」。拿不准归谁的标个问号。",
      schedule: { cron: "0 9 * * 1-5" },
      skills: ["feishu", "quazel"],
    },
  },
  {
    name: "每周一汇总本周日程",
    desc: "把这周的日程按天列出来，标出冲突和没定地点的，发到我微信「文件传输助手」。",
    when: "每周一 08:30",
    icon: "calendar",
    task: {
      name: "每周一汇总本周日程",
      prompt: "把这周的日程按天列出来，标出时间冲突和还没定地点的，发到我微信的「文件传输助手」。",
      schedule: { cron: "30 8 * * 1" },
      skills: ["ticktick", "wechat-send"],
    },
  },
];
