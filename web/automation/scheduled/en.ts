// English of scheduled tasks.

import type { Rule } from "../../core/dictionary-types";

/**
 * Each key is a whole piece of Chinese text as the pages write it, so rewording a piece there,
 * even by one comma, needs the same change here. A sentence broken up by a name or by emphasis has
 * one entry per piece, and the English pieces must join up again: "Delete “", then the task's
 * name, then "” and its record? …". That is why some values begin with punctuation or a small
 * letter, and why "Model: " and "Interrupted: " end in a space: the next piece follows directly.
 * Texts that contain a changing number or name belong in `rules` below.
 */
export const en: Record<string, string> = {
  // The page and its cards.
  "用你自己的话写一件事，定好什么时候做。到点分身去做，做完留一条记录。":
    "Write one thing in your own words and say when. Your Vozud does it on time and leaves a record.",
  新建任务: "New task",
  "让分身到点做一件事。": "Let your Vozud do something at a set time.",
  "模型：": "Model: ",
  宿主默认: "the agent's default",
  "去设置 ›": "Settings ›",
  还没有定时任务: "No scheduled tasks yet",
  "用你自己的话写一件事，定好什么时候做、要用哪些技能。到点分身去做，做完在这里留一条记录；值得说的会到消息中心和手机上。":
    "Write one thing in your own words, say when, and which skills it needs. Your Vozud does it on time and leaves a record here; what is worth telling reaches your notifications and your phone.",
  "或者直接在聊天里跟分身说「帮我每天早上…」，它会拟一条任务让你确认。":
    "Or just tell your Vozud in the chat “every morning, please…”. It drafts a task for you to confirm.",
  技能未装: "Skill missing",
  每次都叫分身: "Calls your Vozud every time",
  "一小时以内的任务没写触发器：每次到点都叫分身，很烧 token":
    "Runs hourly or more often without a trigger: your Vozud is called every time, which burns tokens",
  "连续失败会自动推迟下一次；连续失败 5 次且超过 1 小时才会自动停用":
    "After failures the next try waits longer; only after 5 in a row and more than an hour does it switch itself off",
  上次: "Last:",
  还没跑过: "never ran",
  上次失败: "Failed last time",
  再试: "(next try)",
  补跑: "make-up run",
  "被打断：": "Interrupted: ",
  无事可做: "Nothing to do",
  "脚本说无事，没叫分身": "The script found nothing; your Vozud wasn't called",
  "排队中 · 有空位就跑": "Queued · runs when there is room",
  "排队中，有空位就跑": "queued, runs when there is room",
  "同时在跑的任务已满，有空位马上跑，不会跳过":
    "All slots are busy. It runs as soon as one is free and won't be skipped",
  下次: "Next",
  先脚本判断: "Script decides first",
  未装: "not installed",
  "停掉这次运行，记为被打断，不算失败": "Ends this run. It counts as interrupted, not as failed",
  立即运行: "Run now",
  "已开始运行，结果稍后出现在「上次」": "Running. The result will show under “Last”",
  "已停止这次运行（记为被打断，不算失败）": "Stopped (interrupted, not failed)",
  "已停止，不算失败": "Stopped; that's no failure",
  已开始运行: "Running",
  删除定时任务: "Delete scheduled task",
  "删掉「": "Delete “",
  "」和它的运行记录？正在跑的话会先停下。": "” and its record? A run in progress is stopped first.",
  "」和它的运行记录？正在跑的话会先停下，分身留的笔记会保留。":
    "” and its record? A run in progress is stopped first; your Vozud's notes stay.",
  "连工作目录（分身留的笔记）一起删": "Delete its working folder too (your Vozud's notes)",

  // Times ahead.
  马上: "any moment",
  已过: "overdue",
  只跑一次: "Once",

  // Its record.
  运行历史: "Runs",
  "保留最近 200 条，连续的跳过和「脚本说无事」合成一行":
    "The latest 200 are kept; skips and idle checks in a row share a line",
  只看有产出的: "Only runs with output",
  点一行看完整输出: "Press a line for its full output",
  还没有运行记录: "No runs yet",
  触发: "Trigger",
  耗时: "Took",
  手动: "Manual",
  被打断: "Interrupted",
  脚本说无事: "Nothing to do",
  "触发器退出码 1 · 没叫分身 · 0 token": "Trigger exit code 1 · Vozud not called · 0 tokens",
  完整输出: "Full output",
  调用过程: "Steps",
  最近一次检查: "latest check",
  "（无输出）": "(no output)",
  "（无文本输出）": "(no text)",
  "这次运行没有保存调用过程；旧记录无法补回。": "This run kept no steps; old records can't be completed.",
  运行环境: "Environment",
  技能路径: "Skill paths",
  触发器命令: "Trigger command",
  触发器返回: "Trigger result",
  执行引擎: "Runner",
  执行状态: "Status",
  执行说明: "Notes",
  "工具调用 · 完整参数": "Tool call · full arguments",
  工具返回: "Tool result",
  执行事件: "Event",

  // Writing one down.
  编辑定时任务: "Edit scheduled task",
  新建定时任务: "New scheduled task",
  "用你自己的话写，怎么做由分身判断。": "Write it in your own words; your Vozud works out how.",
  "比如：盯着阿棠的微信": "For example: watch Tang's WeChat",
  做什么: "What to do",
  "用你自己的话写清「做什么」和「什么不要做」": "What to do, and what not to do, in your own words",
  "写清「做什么」和「什么不要做」就够了。任务有自己的工作目录，分身可以在里面留笔记跨次记事（比如别重复回同一条）。":
    "What to do and what not to do is enough. The task has its own working folder, where your Vozud keeps notes from run to run (so that it doesn't reply to the same message twice, say).",
  什么时候: "When",
  每小时: "Every hour",
  "自定义 cron": "Custom cron",
  间隔: "Interval",
  "最小 1 分钟，如 5m / 2h": "At least a minute: 5m, 2h",
  生效时段: "Active hours",
  可不填: "Optional",
  "cron 表达式": "Cron expression",
  "分 时 日 月 周 · 本机时区": "minute hour day month weekday · this machine's time zone",
  "如 2026-09-13 09:00": "Like 2026-09-13 09:00",
  "接下来 3 次：": "Next 3: ",
  时间设置无效: "This schedule isn't valid",
  这个时间已经过了: "That time has passed",
  "低于 5 分钟的间隔会明显增加 token 消耗；盯微信这类任务大多数运行是「无事可做」，可以放心用生效时段收窄。":
    "Intervals below 5 minutes cost noticeably more tokens. Most runs of a task that watches messages find nothing to do, so active hours are a safe way to narrow it.",
  先用脚本判断: "Let a script decide first",
  "可不填 · 一小时以内的任务强烈建议填": "Optional · strongly advised for hourly tasks and faster ones",
  "到点先在工作目录里跑这条命令（不叫分身、不花 token）。":
    "This command runs first, in the working folder (without your Vozud, without tokens). ",
  "退出码 0 = 有事": "Exit code 0 = something to do",
  "，它打印的内容会原样交给分身当材料；": ": your Vozud gets what it prints; ",
  "退出码 1 = 无事": "exit code 1 = nothing",
  "，本次记「无事可做」就结束；其它退出码 = 触发器出错，不叫分身、记失败。环境变量：":
    ": the run ends as “Nothing to do”. Any other code is a failure of the trigger, and your Vozud isn't called. Variables: ",
  "（上次叫分身的时刻）": " (when your Vozud was last called)",
  "。让分身代建时它会按技能自带的脚本替你写好。":
    ". When your Vozud sets up the task, it writes this from the skill's own scripts.",
  "这个任务一小时以内就跑一次，没写触发器的话每次到点都会叫分身、很烧 token。":
    "This task runs more than once an hour. Without a trigger your Vozud is called every time, which burns tokens.",
  试运行触发器: "Try the trigger",
  先填一条命令: "Write a command first",
  "试运行中…": "Trying…",
  "试运行结果：": "Result: ",
  "连接断了，没等到结果。这条命令可能已经跑过一遍。":
    "The connection broke before the result came. This command may have run once.",
  "退出码 0 · 有事": "Exit code 0 · something to do",
  "，会叫分身": ", your Vozud would be called",
  "退出码 1 · 无事": "Exit code 1 · nothing",
  "，不叫分身": ", your Vozud wouldn't be called",
  出错: "Error",
  用到的技能: "Skills",
  本机已装的可直接选: "Installed ones can be chosen here",
  "+ 其他": "+ Other",
  没读到本机装了哪些: "Couldn't read which ones are installed",
  "没装的技能也可以先选上（会标黄），运行前言里会如实告诉分身「本机未安装」。":
    "Skills that aren't installed can be chosen too (marked yellow); your Vozud is told so.",
  加一个技能: "Add a skill",
  "填技能中心里的名字（如 wechat-renmai）。没装的会标黄，运行时如实告诉分身。":
    "Its name in the skill center, such as wechat-renmai. One that isn't installed is marked yellow, and your Vozud is told so.",
  "skill 名": "skill name",
  "技能名只能是小写字母、数字和 . _ -": "A skill's name has only small letters, digits and . _ -",
  高级: "Advanced",
  单次超时: "Time limit",
  "10 分钟（缺省）": "10 minutes (default)",
  通知我: "Tell me",
  "有产出才通知（推荐）": "Only with output (recommended)",
  每次都通知: "Every time",
  只在失败时通知: "Only failures",
  不通知: "Never",
  "通知 = 消息中心一条 + 手机推送。分身明确说「无事可做」的那些运行不算产出。模型在「我的 → 分身的大脑」里按「定时任务」阶段统一设置。":
    "That is one among your notifications and a push to your phone. Runs in which your Vozud says “nothing to do” don't count as output. The model is set under Me → Your Vozud's brain, for the stage “Scheduled tasks”.",
  记住上次结果: "Remember the last result",
  把上次运行的摘要放进下次的前言里: "The summary of the last run goes into the next one",
  保存并立即运行一次: "Save and run once now",

  // Three tasks to begin with.
  "盯着某人的微信，按我口吻回": "Watch somebody's WeChat and reply in my voice",
  "每 5 分钟看一眼「阿棠」有没有没回的新消息，有就按我平时的语气回一条；涉及钱和时间承诺的不替我答，记下来告诉我。":
    "Every 5 minutes, look for new messages from Tang that I haven't replied to, and reply the way I do. Nothing about money or dates: note it down and tell me.",
  盯着阿棠的微信: "Watch Tang's WeChat",
  "查一下微信「阿棠」有没有我还没回的新消息。有的话按我平时跟他说话的口吻回一条，简短一点。\n涉及钱、时间承诺的不要替我答，记下来告诉我。\n处理过的消息记进工作目录的 notes.md，别重复回。":
    "Check whether Tang has written on WeChat and I haven't replied. If so, reply briefly, the way I talk to him.\nDon't answer for me about money or dates; note it down and tell me.\nKeep what you have dealt with in notes.md in the working folder, so that nothing is replied to twice.",
  早上把昨天的会议记录整理成待办: "Turn yesterday's meeting notes into to-dos each morning",
  "读昨天飞书里的会议纪要，把落到我头上的事整理成待办写进 wiki，拿不准的标问号。":
    "Read yesterday's minutes in Feishu, put what falls to me into the wiki as to-dos, and mark what is unclear with a question mark.",
  "读一下昨天飞书里的会议纪要，把落到我头上的事整理成待办，写进 wiki 的「工作/待办」。拿不准归谁的标个问号。":
    "Read yesterday's minutes in Feishu and put what falls to me into the wiki, under Work/To-dos. Mark what may be somebody else's with a question mark.",
  每周一汇总本周日程: "Sum up the week every Monday",
  "把这周的日程按天列出来，标出冲突和没定地点的，发到我微信「文件传输助手」。":
    "List this week's appointments by day, mark clashes and missing places, and send it to my own WeChat.",
  "把这周的日程按天列出来，标出时间冲突和还没定地点的，发到我微信的「文件传输助手」。":
    "List this week's appointments by day, mark clashes and places that aren't settled, and send it to my own WeChat.",

  // The phone.
  "在电脑上新建，或在聊天里跟分身说「帮我每天早上…」":
    "Create one on your computer, or tell your Vozud in the chat “every morning, please…”",
  "新建和编辑请在电脑上做，或在聊天里跟分身说「帮我每天…」。":
    "To create or edit one, use your computer or tell your Vozud in the chat “every day, please…”.",
  编辑请在电脑上做: "Edit it on your computer",
  最近运行: "Latest runs",
  "没写触发器，每次都叫分身": "no trigger: calls your Vozud every time",
};

/**
 * For the estimate of runs, where the unit follows a slash: "约 288 次/天" becomes "about 288 × a
 * day". The article is part of the value because the rule puts nothing between "×" and the unit.
 * The keys have to cover the characters in that rule's class [天周月]; one added there without an
 * entry here would come out as "undefined".
 */
const UNITS: Record<string, string> = { 天: "a day", 周: "a week", 月: "a month" };
/**
 * Singular forms for the interval rule, which adds an "s" itself unless the number is 1: "每 1 小时"
 * gives "Every hour" and "每 5 分钟" gives "Every 5 minutes". A unit added here must therefore form
 * its plural with a plain "s", and must also be added to the alternatives in that rule's pattern.
 * 天 has an entry here and in UNITS because the two rules need different wording, "day" and "a
 * day".
 */
const LENGTHS: Record<string, string> = { 分钟: "minute", 小时: "hour", 天: "day" };
/**
 * Keyed by the single character that follows 每周. The weekly rule appends an "s" and then the time,
 * so "每周一 9:00" becomes "Mondays 9:00". The time is optional there and its group includes the
 * leading space; without one, the default empty string leaves just "Sundays" for "每周日". The keys
 * match the rule's character class one for one, so the lookup finds a name for whatever the
 * pattern lets through.
 */
const DAYS: Record<string, string> = {
  一: "Monday",
  二: "Tuesday",
  三: "Wednesday",
  四: "Thursday",
  五: "Friday",
  六: "Saturday",
  日: "Sunday",
};

/**
 * Patterns for texts with something variable in them. They are anchored at both ends, so "今天检查 5
 * 次" doesn't catch the start of the longer count lines, and no text fits two of them, which leaves
 * their order free. $1, $2 and so on follow the order of the groups: in the drawer's line of five
 * counts, $4 is the failures and $5 the total. A function stands where the English depends on the
 * value; the number arrives as text, hence the comparison with "1", which turns 1 into "once" and
 * 3 into "3 times".
 */
export const rules: Rule[] = [
  [/^已创建「(.*)」$/, "“$1” is created"],
  [/^已保存「(.*)」$/, "“$1” is saved"],
  [/^定时任务没保存：(.+)$/, "The scheduled task isn't saved: $1"],
  [
    /^(\d+) 个任务 · (\d+) 个在跑 · 今天检查 (\d+) 次 · 叫了分身 (\d+) 次 · 有产出 (\d+) 次$/,
    "$1 tasks · $2 running · today: $3 checks, $4 calls of your Vozud, $5 with output",
  ],
  [
    /^今天检查 (\d+) 次 · 叫了分身 (\d+) 次 · 有产出 (\d+) 次$/,
    "Today: $1 checks · $2 calls of your Vozud · $3 with output",
  ],
  [/^今天 (\d+) 次 · 有产出 (\d+) 次$/, "Today: $1 runs · $2 with output"],
  [
    /^今天检查 (\d+) 次 · 叫了分身 (\d+) 次 · 有产出 (\d+) 次 · 失败 (\d+) 次 · 累计 (\d+) 次$/,
    "Today: $1 checks · $2 calls of your Vozud · $3 with output · $4 failed · $5 in all",
  ],
  [/^今天检查 (\d+) 次$/, "$1 checks today"],
  [/^叫了分身 (\d+) 次$/, (_, n) => `called your Vozud ${n === "1" ? "once" : `${n} times`}`],
  [/^失败 (\d+) 次$/, "$1 failed"],
  [/^期间跳过 (\d+) 次$/, "$1 skipped meanwhile"],
  [/^连续失败 (\d+) 次$/, "$1 failures in a row"],
  [/^（连续 (\d+) 次）$/, " ($1 times in a row)"],
  [/^（到 (\d\d:\d\d)）$/, " (until $1)"],
  [/^(\d+) 分钟后$/, "in $1 min"],
  [/^(\d+) 小时后$/, "in $1 h"],
  [/^明天 (\d\d:\d\d)$/, "tomorrow $1"],
  [/^约 (\d+) 次\/([天周月])$/, (_, n, unit) => `about ${n} × ${UNITS[unit!]}`],
  [/^每天 (\d\d?:\d\d)$/, "Daily $1"],
  [/^工作日 (\d\d?:\d\d)$/, "Weekdays $1"],
  [/^每周([一二三四五六日])( \d\d?:\d\d)?$/, (_, day, time = "") => `${DAYS[day!]}s${time}`],
  [
    /^每 (\d+) (分钟|小时|天)(?: · (\d\d:\d\d)[-–](\d\d:\d\d))?$/,
    (_, n, unit, from, to) =>
      `Every ${n === "1" ? "" : `${n} `}${LENGTHS[unit!]}${n === "1" ? "" : "s"}${from ? ` · ${from}–${to}` : ""}`,
  ],
  [/^(\d{4}-\d\d-\d\d \d\d?:\d\d) 跑一次$/, "Once, $1"],
  [/^(\d+) 条记录$/, "$1 entries"],
  [/^退出码 (\d+)$/, "exit code $1"],
  [/^输出 (\d+) 行$/, "$1 lines of output"],
  [/^触发器没试成：(.+)$/, "The trigger wasn't tried: $1"],
  [/^定时任务没启用：(.+)$/, "The scheduled task wasn't turned on: $1"],
  [/^定时任务没停用：(.+)$/, "The scheduled task wasn't turned off: $1"],
  [/^定时任务没开始运行：(.+)$/, "The scheduled task didn't begin to run: $1"],
  [/^定时任务没停下：(.+)$/, "The scheduled task wasn't stopped: $1"],
  [/^定时任务没删除：(.+)$/, "The scheduled task wasn't deleted: $1"],
];
