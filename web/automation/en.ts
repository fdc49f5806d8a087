// English of schedules, scenes and skills.

import type { Rule } from "../core/dictionary-types";

/**
 * These are fixed phrases, looked up whole. A phrase that carries a number, a source or an app
 * name can't be a key and has a pattern in `rules` below.
 */
export const en: Record<string, string> = {
  定时: "Schedule",
  定时任务: "Scheduled tasks",
  技能: "Skills",
  终端会话: "Terminal sessions",

  新内容: "New content",
  邮件: "Mail",
  "每天 08:00 · 早间简报": "Daily 08:00 · Morning brief",
  读你的日历: "Read your calendar",
  先把手机连上澄枢: "Connect your phone to Quazel first",
};

/**
 * Its keys repeat the alternatives in the first two patterns of `rules`. A source added to a
 * pattern but not here would read "Connect undefined".
 */
const KINDS: Record<string, string> = {
  微信: "WeChat",
  日历: "Calendar",
  邮箱: "Mail",
  腾讯会议: "Tencent Meeting",
  腾讯文档: "Tencent Docs",
  手机: "Phone",
};

/**
 * Every pattern is anchored at both ends, so it has to match the whole phrase. The numbers may
 * change places: "照以前办成的做法办 · 5 次成了 3 次" becomes "Same way as before · 3 of 5 runs done".
 */
export const rules: Rule[] = [
  [/^连接(微信|日历|邮箱|腾讯会议|腾讯文档|手机)$/, (_, kind) => `Connect ${KINDS[kind!]}`],
  [/^先连接(微信|日历|邮箱|腾讯会议|腾讯文档|手机)$/, (_, kind) => `Connect ${KINDS[kind!]} first`],
  [
    /^先在手机上(装|登录)(.+)$/,
    (_, verb, app) => `${verb === "装" ? "Install" : "Log in to"} ${app} on your phone first`,
  ],
  [/^照以前办成的做法办 · (\d+) 次成了 (\d+) 次$/, "Same way as before · $2 of $1 runs done"],
  [/^(\d+) 个 · (\d+) 个在跑 · 今天 (\d+) 次有产出$/, "$1 · $2 running · $3 with output today"],
  [/^技能 ([a-z\d-]+) 已装上$/, "Skill $1 installed"],
  [
    /^这台设备上还没有技能 ([a-z\d-]+)，跟分身说一句「装一下 ([a-z\d-]+)」$/,
    "Skill $1 isn't on this device yet — ask your Vozud to install it",
  ],
];
