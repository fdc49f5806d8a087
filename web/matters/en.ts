// English of the matters pages, of the autonomy settings and of screen control.

import type { Rule } from "../core/dictionary-types";

/**
 * Looked up by the exact Chinese text, so a key must match the page's wording down to its
 * full-width colon. Texts that carry a number, a date or a name can't stand here and go into
 * `rules`.
 */
export const en: Record<string, string> = {
  任务: "Task",
  任务汇总: "All tasks",
  事项文件: "Matter files",
  内部调试: "Internal debugging",
  清理调试数据: "Clear debugging data",

  立项记录: "Intake record",
  "来源：": "From: ",
  "附：": "Attached: ",
  "查过：": "Searched: ",

  办事方式: "Autonomy",
  分身全权: "Full",
  全权: "Full",
  重要的事问我: "Ask first",
  按清单问: "Ask by list",
  都先问我: "Always ask",

  后台脚本: "Background scripts",
  "→ 已叫醒这件事": "→ woke the matter",
  "事项暂停，脚本先停": "Matter paused; the script stops for now",
  "事项继续，脚本重新开始": "Matter resumed; the script starts again",
  "脚本自己结束了（退出码 0），不再重启":
    "The script finished by itself (exit code 0) and won't be restarted",
};

/**
 * Keyed by what follows “已停：”. A reason that isn't listed is shown as it came, so a new one
 * appears in Chinese until it is added here.
 */
const STOP_REASONS: Record<string, string> = {
  你停掉了: "you stopped it",
  办这件事的会话停的: "stopped by the matter's session",
  事项已办完: "matter finished",
  事项没办成: "matter failed",
  事项不办了: "matter cancelled",
  事项已删除: "matter deleted",
  停掉了: "stopped",
};

/**
 * The rule for saved exceptions admits just these three words and looks them up without a
 * fallback. A fourth choice has to be added in both places, or it would read “undefined”.
 */
const LEARNED: Record<string, string> = { 直接办: "Just do it", 继续问: "Keep asking", 不许: "Never" };

/**
 * Each pattern is anchored at both ends, so it has to fit the whole text. Functions skip the full
 * match and take the captures; an optional one may be undefined: “按清单问 · 3 项问我 · 2 条例外” becomes
 * “Ask by list · 3 ask · 2 exceptions”.
 */
export const rules: Rule[] = [
  [/^(\d+(?:\.\d+)?) 次\/件$/, "$1 per matter"],
  [/^出卡 (\d+) · 点开 (\d+) · 开始 (\d+) · 办成 (\d+)$/, "Picked $1 · opened $2 · started $3 · done $4"],
  [/^· 自 (\d\d-\d\d)$/, "· since $1"],
  [/^已安排成事项：「(.+)」，进度在事项页。$/, "Filed as a matter: “$1”. Progress is on the Matters page."],

  [/^开始盯：(.+)$/, "Watching: $1"],
  [/^已停：(.*)$/, (_, reason) => `Stopped: ${STOP_REASONS[reason!] ?? reason}`],
  [/^连续 (\d+) 次出错停下（(.+)）$/, "Stopped after $1 failures in a row ($2)"],
  [
    /^出错了（(.*)），(\d+) (秒|分钟) 后重试（连续第 (\d+) 次）$/,
    (_, reason, wait, unit, times) =>
      `Failed (${reason}) — retrying in ${wait} ${unit === "秒" ? "s" : "min"} (failure #${times} in a row)`,
  ],
  [
    /^今天已经叫醒 (\d+) 次，到上限了：新内容攒到明天一并交$/,
    "Woke the matter $1 times today (daily limit) — new lines will be delivered tomorrow",
  ],

  [
    /^按清单问 · (\d+) 项问我(?: · (\d+) 项不许)? · (\d+) 条例外$/,
    (_, ask, never, exceptions) =>
      `Ask by list · ${ask} ask${never ? ` · ${never} never` : ""} · ${exceptions} exceptions`,
  ],
  [/^这类已连批 3 次。以后(.+)：$/, "Approved 3 times in a row. From now on, $1:"],
  [
    /^已记成例外：(.+) · (直接办|继续问|不许)$/,
    (_, what, choice) => `Saved as exception: ${what} · ${LEARNED[choice!]}`,
  ],
  [/^(\d\d-\d\d) 你说的$/, "$1 you said"],
  [/^(\d\d-\d\d) 拍板卡上定的$/, "$1 decided on a card"],
  [/^(\d\d-\d\d) 设置页加的$/, "$1 added in settings"],

  [/^(.+?)想操作这台电脑：(.+)$/, "$1 wants to use this computer: $2"],
  [/^(.+) 正在操作 ·$/, "$1 is using the screen ·"],
];
