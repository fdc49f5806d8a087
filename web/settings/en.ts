// English of the owner page and the settings.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  能力名片: "Skill card",
  分身眼里的你: "You, as your Vozud sees you",
  分身的大脑: "Your Vozud's brain",
  更新日志: "What's new",
  远程访问: "Remote access",
  "如 xiaolin": "e.g. ada",
  "名字最多 32 字符": "Name can be at most 32 characters",
  "重新走一遍首次引导？": "Run first-time setup again?",

  上次更新没有装完: "The last update didn't finish installing",
  "上次更新没有装完。": "The last update didn't finish installing.",
};

export const rules: Rule[] = [
  [/^正在重新安装 v?(.+)，完成后自动重启…$/, "Reinstalling $1 — Quazel will restart when done…"],
];
