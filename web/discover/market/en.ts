// English of the app market.

import type { Rule } from "../../core/dictionary-types";
import { counted } from "../../core/en";

/**
 * Each key has to equal the Chinese wording in the panel's code, down to emoji, spaces and
 * punctuation, so a change there needs the same change here. Some keys are pieces of one sentence.
 * `pickPolicy` puts the name and the versions between "应用「", "」从" and 更新到, so an app Notes going
 * from 1 to 2 reads “Notes” goes from v1 to v2. Translate such pieces together: the quote opened
 * in one is closed in the next, and the space after "since: " parts it from the file names that
 * follow directly.
 */
export const en: Record<string, string> = {
  "📦 应用广场": "📦 Apps",
  "🧩 能力广场": "🧩 Vozuds",
  "💡 需求": "💡 Requests",
  "🐞 系统反馈": "🐞 Feedback",
  "📦 应用": "📦 Apps",
  "🧩 能力": "🧩 Vozuds",
  "🐞 反馈": "🐞 Feedback",
  即将: "soon",
  "·即将": "· soon",
  "需求广场 · 即将上线": "Requests · coming soon",
  "没找到合适应用？在这里提需求，让会做的人接走、做成模板上架。":
    "No app that fits? Ask for it here, and somebody who can will build it and publish it as a template.",

  "🔍 搜应用：周报 / 看板 / 提醒…": "🔍 Search apps: reports, boards…",
  "搜应用：周报 / 看板…": "Search apps…",
  "↺ 刷新": "↺ Refresh",
  重新从广场拉取最新应用: "Read the latest apps from the market",
  "通用模板——装上跑你自己的数据，数据不外流，只复用界面与结构。封面是 📸 应用界面预览（示例数据），点卡看大图预览。":
    "General templates: they run on your own data, which stays here; only the interface and structure are shared. Covers show the app with sample data 📸. Press one for a larger picture.",
  "应用广场即将开放，敬请期待": "The app market opens soon",
  没有匹配的应用: "No app matches",
  "装上通用模板，跑你自己的数据。封面是 📸 应用界面预览（示例数据），点卡看大图预览。":
    "Install a general template and run it on your own data. Covers show the app with sample data 📸. Press one for a larger picture.",
  "装上通用模板，跑你自己的数据。封面是 📸 应用界面预览（示例数据）。":
    "Install a general template and run it on your own data. Covers show the app with sample data 📸.",
  暂无封面预览: "No preview yet",

  "← 返回应用广场": "← Back to the market",
  应用加载失败: "The app couldn't be loaded",
  "应用界面预览（示例数据）": "Preview with sample data",
  "📸 应用界面预览（示例数据）": "📸 Preview with sample data",
  上架时分身用示例数据给真实界面截的图: "taken of the real app when it was published",
  "· 上架时分身用示例数据给真实界面截的图（装上后跑你自己的数据）":
    "· taken of the real app when it was published (yours runs on your own data)",
  通用模板: "General template",
  "通用模板 · 装上跑你自己的数据": "A general template for your own data",
  装它需要: "What it needs",
  无额外依赖: "Nothing else",
  你已有: "you have it",
  "缺 → 安装时引导": "missing → we'll help you install it",
  支持系统: "Systems",
  "（全平台）": " (all)",
  "本机系统不受支持，无法安装。": "It doesn't run on this system and can't be installed.",
  数据结构: "Data structure",
  "已装到「我的应用」": "Installed in “My apps”",

  补齐依赖并安装: "Install with what it needs",
  "处理中…": "Working…",
  "🚫 本机系统不支持": "🚫 Not for this system",
  本机系统不支持这个应用: "This app doesn't run on this system",
  "⬆ 更新到 新版本": "⬆ Update",
  "我的作品 ✓": "Your own ✓",
  "我的作品 · 本机未安装": "Your own · not installed here",
  "这是你自己上架的作品，无需从广场安装":
    "You published this yourself. There is no need to install it from the market.",
  "✓ 已安装": "✓ Installed",
  "✓ 已更新": "✓ Updated",
  "——更新时会先请你选保护方式": ": before an update you choose how to protect them",

  "更新前：保护你的本地修改": "Before the update: protect your changes",
  更新前保护你的本地修改: "Protect your changes before the update",
  "应用「": "“",
  "」从": "” goes from",
  更新到: "to",
  "你装后改过这些文件：": "You have changed these files since: ",
  "。请选择如何处理：": ". What should happen to them?",
  "备份后更新（推荐）": "Back up, then update (recommended)",
  "把你改过的文件另存为 .bak，再装新版本": "Your changed files are kept as .bak beside the new version",
  保留我的修改: "Keep my changes",
  "你改过的文件不动，只更新其它文件": "Your changed files stay, only the others are updated",
  "覆盖（丢弃我的修改）": "Overwrite (drop my changes)",
  "用官方新版本完全覆盖，你的改动会丢失": "The new version replaces everything; your changes are lost",

  "✅ 已重装（同版本）": "✅ Reinstalled (same version)",
  "已装入「我的应用」· 记得装上缺的依赖才能正常跑":
    "Installed in “My apps”. It needs what is missing before it can run properly.",
  "已装入「我的应用」· 记得装上缺的依赖才能跑":
    "Installed in “My apps”. It needs what is missing before it can run.",
};

/**
 * Names and words pair up by position, so a new noun goes at the same place in both lists. The
 * results have the shape of a replacement callback, with the whole match first and the captured
 * number second. That is why `installs` can stand as a rule's replacement by itself, while the
 * other rules pass `_` and `n` on and add words around the result, which brings the number with
 * it.
 */
const [apps, installs, tables, files] = [
  counted("app"),
  counted("install"),
  counted("table"),
  counted("file"),
];

/**
 * These are for texts with a changing part. The patterns are anchored at both ends, so a text must
 * fit as a whole, and $1 or `n` is what the brackets caught. `[^（]+` keeps the "已更新" rules off a
 * text that already has its bracketed note. `whatWasDone` translates that note separately and
 * appends it, hence the leading space in " (kept …". Needs are nested likewise: `namesOf` first
 * makes "sources a", which then lands in "Missing: sources a. Press again…", so those two stay
 * lower case. `将?` accepts the phone's wording and the desktop's.
 */
export const rules: Rule[] = [
  [/^刷新失败：(.*)$/, "Couldn't refresh: $1"],
  [
    /^「(.+)」还没更新：你改过它的文件，请回到它的页面选怎么处理$/,
    "“$1” isn't updated yet: you have changed its files. Go back to its page and choose what to do with them",
  ],
  [/^共 (\d+) 个应用上架中$/, (_, n) => `${apps(_, n)} on the market`],
  [/^· (\d+) 装$/, (_, n) => `· ${installs(_, n)}`],
  [/^(\d+) 人已装$/, installs],
  [/^(.+) 封面预览$/, "Preview of $1"],
  [/^(.+) 界面截图$/, "Picture of $1"],
  [/^· 当前 v(.+)$/, "· now v$1"],
  [/^上架于 (.+)$/, "Published $1"],
  [/^🗄 (\d+) 张表$/, (_, n) => `🗄 ${tables(_, n)}`],
  [
    /^(\d+) 张表，跟着模板带走（结构），你的数据不外流。$/,
    (_, n) => `The structure of ${tables(_, n)} comes with the template. Your data stays here.`,
  ],
  [/^⬆ 更新到 v(.+)$/, "⬆ Update to v$1"],
  [/^我的作品 ✓（广场 v(.+)）$/, "Your own ✓ (market v$1)"],
  [/^✓ 已安装（最新 v(.+)）$/, "✓ Installed (latest v$1)"],
  [/^⚠ 你装后改过 (\d+) 个文件$/, (_, n) => `⚠ You have changed ${files(_, n)} since`],
  [/^缺依赖（(.+)）——再点一次将?补齐并安装$/, "Missing: $1. Press again to install with them."],
  [/^采集器：(.+)$/, "sources $1"],
  [/^技能：(.+)$/, "skills $1"],
  [/^✅ 已更新 v(.+) → v([^（]+)$/, "✅ Updated v$1 → v$2"],
  [/^✅ 已更新 → v([^（]+)$/, "✅ Updated → v$1"],
  [/^（已备份你改过的 (\d+) 个文件为 \.bak）$/, (_, n) => ` (kept ${files(_, n)} of yours as .bak)`],
  [/^（已备份 (\d+) 个改过的文件）$/, (_, n) => ` (backed up ${files(_, n)} of yours)`],
  [/^（保留了你改过的 (\d+) 个文件）$/, (_, n) => ` (left ${files(_, n)} of yours alone)`],
  [
    /^应用「(.+)」从 v(.+) 更新到 v(.+)。你装后改过：(.+)。更新会先把你改过的文件备份为 \.bak，再装新版本。继续？$/,
    "“$1” goes from v$2 to v$3. You have changed: $4. These files are kept as .bak before the new version is installed. Continue?",
  ],
];
