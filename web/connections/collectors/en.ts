// English of the collectors: their list, the page of one, and the bar of what it has covered.

import type { Rule } from "../../core/dictionary-types";
import { counted } from "../../core/en";

export const en: Record<string, string> = {
  "🔌 连接": "🔌 Connections",
  "分身通过这些连接看见你的世界：每个连接定时把数据采进共享数据湖，供应用蒸馏。":
    "Your Vozud sees your world through these connections — each one feeds the shared data lake on schedule.",
  "分身通过这些连接看见你的世界 · 定时采到共享数据湖":
    "How your Vozud sees your world · collected on schedule",
  "➕ 添加连接": "➕ Add connection",
  "跟你的 Agent 说想接什么数据源，它来配置": "Tell your Agent which source you want; it sets it up",
  采集: "Collect",
  连接器: "Connectors",
  添加连接: "Add a connection",
  "微信、滴答清单、飞书、本地文件…跟 Agent 说想接什么，它来配":
    "WeChat, TickTick, Feishu, local files… ask your Agent to hook one up",
  还没有连接: "No connections yet",
  "分身还看不见你的世界——先接一个数据源，它才有原料可蒸馏。":
    "Your Vozud can't see your world until you connect a data source.",
  还没有数据源: "No sources yet",
  "帮我添加一个数据连接：先告诉我现在支持接入哪些数据源（微信、滴答清单、飞书日历、本地文件等），然后一步步引导我完成配置。我想接的是：":
    "Help me add a data connection: first tell me which sources you can connect (WeChat, TickTick, Feishu calendar, local files and so on), then guide me through the setup step by step. What I want to connect is: ",

  状态型: "state",
  流式: "stream",
  "状态型：每次交付完整全量快照，平台机械比对出新增/变更/消失":
    "State: each run delivers a full snapshot, which is compared for what is new, changed or gone",
  "流式：按游标只采上次之后的新事实（如聊天消息）":
    "Stream: each run fetches only what has come since the last one, such as messages",
  "每次交付完整全量快照，平台比对出新增/变更/消失":
    "Each run delivers a full snapshot, which is compared for what is new, changed or gone",
  按游标只采上次之后的新事实: "Each run fetches only what has come since the last one",
  换成连接器采集: "Use the connector",
  "⏸ 未激活": "⏸ Inactive",
  "● 已激活": "● Active",
  "已激活 — daemon 按 refresh_interval 自动调度": "Active: runs by itself, as often as refresh_interval says",
  "未激活 — daemon 不会自动跑此采集器": "Inactive: never runs by itself",

  在哪台设备: "Device",
  跟随中心: "Follows the center",
  本机: "This machine",
  "💻 本机": "💻 This machine",
  "运行节点：中心本机": "Runs on the center itself",
  运行节点: "Where it runs",
  "· 补齐中": "· catching up",

  "← 返回连接": "← Connections",
  "系统层采集器 · 定时拉取数据到共享 Lake": "System collector · brings data into the shared lake on schedule",
  "系统层采集器，定时拉数据到共享 Lake": "system collector, brings data into the shared lake on schedule",
  "▶ 激活": "▶ Activate",
  "⏸ 禁用": "⏸ Deactivate",
  "▶ 激活（让 daemon 定时采集）": "▶ Activate (collects on schedule)",
  "⏸ 禁用自动采集": "⏸ Deactivate",
  "↻ 立即采集一次": "↻ Collect now",
  "✎ 编辑": "✎ Edit",
  "📜 本次日志": "📜 Log of this run",
  "采集中…": "Collecting…",
  "● 采集中": "● Collecting",
  "● 采集中…": "● Collecting…",
  "● 正常": "● OK",
  "● 失败": "● Failed",
  "● 数据已就绪": "● Data is there",
  "○ 未采集": "○ Not collected yet",
  已运行: "Running for",
  "⋯ 采集启动中…": "⋯ Starting…",

  "采 集 历 史 · 按 次": "Runs, one by one",
  "采集记录（按次）": "Runs, one by one",
  还没有采集记录: "No runs yet",
  "还没有按次采集记录（采集历史从现在起会持久化保存，daemon 重启不丢）。":
    "No runs are recorded yet. From now on they are kept, also when the daemon restarts.",
  "✓ 有变化": "✓ Changes",
  "— 无变化": "— No changes",
  "⚠ 失败": "⚠ Failed",
  "本次总结：": "In short: ",
  "拉取失败，已记录，下次采集自动重试": "couldn't fetch; noted, and tried again with the next run",
  "· diff 比对": "· Compared with",
  "· EventBus 通知订阅方": "· EventBus tells the subscribers",
  "· 无 append · 不发事件": "· Nothing appended · no event sent",
  "· 错误:": "· Error:",
  "· Lake 未改动 · _snapshot.json 未改动 · 不发事件":
    "· Lake unchanged · _snapshot.json unchanged · no event sent",

  "被 哪 些 应 用 订 阅": "Read by these apps",
  被哪些应用订阅: "Read by these apps",
  还没有应用订阅: "No app reads it yet",
  "★ 一次采集多 app 共享 · 点应用名进详情页":
    "★ Collected once, shared by all apps · press a name for its page",
  "Lake 状 态": "Lake",
  "Lake 状态": "Lake",
  "当前游标 max seq": "Cursor (max seq)",
  最近采集: "Latest data",
  "采 集 配 置": "Configuration",
  采集配置: "Configuration",
  "采集意图 prompt": "Prompt: what to collect",

  "本次采集 · 实时监控": "This run, live",
  "⏹ 采集已停止": "⏹ Collection stopped",

  "↺ 重置并重新采集": "↺ Reset and collect again",
  重置并重新采集: "Reset and collect again",
  "重置后重新采集中…": "Collecting again…",
  "正在重置…": "Resetting…",
  "这会从头采集并重新触发所有订阅应用：":
    "It then collects from the very beginning, and every app that reads it starts over:",
  "删除该采集器的 Lake 事件与快照": "its lake events and snapshot are deleted",
  "清空增量、回溯和覆盖进度": "its progress and coverage are cleared",
  "所有订阅工作流的 sequence 重置为 0": "every workflow that reads it begins at sequence 0",
  "采集历史、采集器配置、应用、运行记录和 Wiki 都会保留。":
    "Its history and configuration, the apps, their runs and the wiki all stay.",
  "当前采集器已激活，重置后会立即重新采集。": "It is active, and collects again at once.",
  "当前采集器未激活，重置后需先激活才会采集。": "It is inactive, and collects only once you activate it.",
  "将删除该采集器的 Lake 事件与快照，清空采集进度，并把所有订阅 sequence 重置为 0。采集历史、采集器配置、应用、运行记录和 Wiki 都会保留。":
    "Its lake events and snapshot are deleted, its progress is cleared, and every app that reads it begins at sequence 0. Its history and configuration, the apps, their runs and the wiki all stay.",
  "重置后立即重新采集。": "It collects again at once.",
  "当前未激活，重置后需激活才会采集。": "It is inactive, and collects only once you activate it.",
  确认重置并重新采集: "Reset and collect again",
  确认重置: "Reset",
  "已完成重置；采集器未激活，激活后会开始采集":
    "Reset. The collector is inactive and begins once you activate it",
  "已完成重置，激活后开始采集": "Reset. It begins once you activate it",

  删除采集器: "Delete collector",
  "正在删除…": "Deleting…",
  "采集器配置会先备份到 backups/collectors/ 再删掉，定时采集随即停止。":
    "Its configuration is backed up to backups/collectors/ and then deleted, and it stops collecting.",
  "连已采到的数据（Lake 事件、采集进度、订阅游标）一起清掉":
    "Also clear what it has collected (lake events, progress, the apps' cursors)",
  "不勾的话数据留着，同名采集器再建能接着用。":
    "Otherwise the data stays, for a collector of the same name to go on with.",
  确认删除: "Delete",
  采集器与数据已删除: "The collector and its data are deleted",
  "采集器已删除（数据留着）": "The collector is deleted (its data stays)",

  "时 间 覆 盖 · 已 采 / 未 采": "Time covered",
  "● 增量采集 · 持续监控": "● Collecting as it comes",
  "—— 贴着「现在」自动采新数据，无需设置。": "— new data is collected by itself.",
  "● 增量采集中…": "● Collecting new data…",
  "—— 正在拉取新数据。": "— fetching what is new.",
  "⛏ 指定采集进行中": "⛏ Collecting a period",
  "—— 正在补采历史区间，采完自动转回增量监控。": "— after that, new data is collected again by itself.",
  "展开拖选一段时间采集（跨度含「全部」）。": "Unfold to choose a stretch of time.",
  时间跨度: "Span",
  从最早一直采到现在: "From the very beginning until now",
  "切换轴的起始时间 · 数据按真实日期重新映射": "Where the axis begins · data keeps its real dates",
  "未知 · 采时探测": "Unknown · explored when collecting",
  活段·持续采集中: "Goes on as data comes",
  开始时间: "Start",
  结束时间: "End",
  最早: "Earliest",
  "(全部)": "(all)",
  已采集: "Collected",
  增量·活段: "Goes on",
  将补采: "To be filled in",
  未知区: "Unknown",
  现在·持续: "Now, ongoing",
  "最早（全部）": "Earliest (all)",
  已选: "Chosen:",
  "此段已全部采集 ✓": "all collected ✓",
  "右端到现在，采完转增量": "reaches now, and then goes on",
  "含未知区，采时探测最早边界": "includes unknown time, explored when collecting",
  开始采集: "Collect",
  空闲时立即开采: " begins at once when idle",
  "，正在执行则需等待 · 只补「将补采」段，采完自动转增量":
    ", else after its run · only what is missing is filled in",
  "所选区间已全部采集过 ✓ 无需采集": "All of this period is collected already ✓",
  已开始指定采集: "Collecting the period",
};

const [connections, collections, apps] = [counted("connection"), counted("collection"), counted("app")];

export const rules: Rule[] = [
  [
    /^([\d,]+) 个连接 · ([\d,]+) 已激活 · 累计 ([\d,]+) 次采集$/,
    (_, all, active, runs) => `${connections(_, all)} · ${active} active · total ${collections(_, runs)}`,
  ],
  [
    /^每 (.+) 采一次 · (\d+) 个应用在用$/,
    (_, time, n) => `every ${time} refresh · ${apps(_, n)} ${n === "1" ? "subscribes" : "subscribe"}`,
  ],
  [/^(\d+) 个应用在用$/, (_, n) => `used by ${apps(_, n)}`],
  [/^(\d+) 订阅$/, (_, n) => `read by ${apps(_, n)}`],
  [/^(\d+) 订阅 · 从未采集$/, (_, n) => `read by ${apps(_, n)} · never collected`],
  [/^采集间隔 (.+)$/, "every $1"],
  [/^上次(?:采集)? (.+)$/, "last $1"],
  [/^最近采集 (.+)$/, "latest data $1"],
  [/^累计 ([\d,]+) 次$/, counted("run")],
  [/^Lake ([\d,]+) 条$/, "Lake: $1 events"],
  [/^已读到 seq (\d+)$/, "read up to seq $1"],
  [/^采集 #(\d+)$/, "Run #$1"],
  [/^耗时 (.+)$/, "took $1"],
  [/^拉取 (\d+) 条，diff 后 0 变化，不写 Lake$/, "$1 records, no changes, nothing written"],
  [
    /^拉取 (\d+) 条，diff 出 (\d+) 条变化，已写入 Lake 并通知订阅方$/,
    "$1 records, $2 changes, written into the lake; the subscribers know",
  ],
  [/^· 通过 AgentRunner 拉取 → 返回 (\d+) 条记录$/, "· Fetched through AgentRunner → $1 records"],
  [/^→ (\d+) 条变化$/, "→ $1 changes"],
  [
    /^Lake 里已有 ([\d,]+) 条数据 —— 点右侧 📄 events\.jsonl 查看。$/,
    "The lake already holds $1 events: see 📄 events.jsonl at the right.",
  ],
  [/^采集失败[:：] ?(.+)$/, "Collection failed: $1"],
  [/^激活失败: (.+)$/, "Couldn't activate it: $1"],
  [/^禁用失败: (.+)$/, "Couldn't deactivate it: $1"],
  [/^✓ 采集器 (.+) 已激活$/, "✓ Collector $1 is active"],
  [/^⏸ 采集器 (.+) 已禁用$/, "⏸ Collector $1 is inactive"],
  [/^重置「(.+)」采集器？$/, "Reset the collector “$1”?"],
  [/^重置失败：(.+)$/, "Couldn't reset it: $1"],
  [/^(?:数据)?已重置，但重新采集失败：(.+)$/, "Reset, but collecting again failed: $1"],
  [/^删除「(.+)」采集器？$/, "Delete the collector “$1”?"],
  [
    /^删掉「(.+)」的配置（会先备份），定时采集停止。$/,
    "The configuration of “$1” is backed up and deleted, and it stops collecting.",
  ],
  [/^新增 (\d+) 条$/, "$1 new"],
  [/^采集完成 · (\d+) 条新变化$/, "Collected · $1 changes"],
  [/^已重置并重新采集，(?:Lake 新写入|新增) (\d+) 条变化$/, "Reset and collected again: $1 changes"],
  [/^(\d+)月前$/, "$1 mo ago"],
  [/^([\d.]+)年前$/, "$1 y ago"],
  [/^已知最早数据 (.+)$/, "Oldest known data: $1"],
  [/^补 (\d+) 段$/, "$1 to fill in"],
  [/^（已覆盖 (\d+)%）$/, " ($1% covered)"],
  [/^采集没换到那台设备：(.+)$/, "It doesn't collect on that device: $1"],
];
