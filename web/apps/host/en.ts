// English of the apps' own interfaces inside the panel, and of the home app.

import type { Rule } from "../../core/dictionary-types";

/**
 * The keys are the Chinese texts exactly as the panel writes them; another space or mark makes
 * another key. Some are pieces of one sentence with a name or address between them. Their English
 * must fit together in the same order: the piece before the home app's name ends with an opening
 * quotation mark, and the piece after it begins with the closing one.
 */
export const en: Record<string, string> = {
  "· 应用界面": "· app interface",
  "⚙ 应用设置": "⚙ App settings",
  应用设置: "App settings",
  "管理运行状态、配置、数据源、运行记录与卸载": "Runs, settings, data sources, history and removal",
  "↗ 新窗口打开": "↗ Open in a new window",

  启动: "Start",
  静态页: "Page",
  数据接口: "Data",
  可交互: "Ready",
  "正在加载应用界面…（静态页出来即可看，后端数据随后自动补上）":
    "Loading the app… (you can look as soon as the page is there; its data follows by itself)",
  "应用静态界面 12 秒内没有加载出来（可能界面文件缺失或 daemon 无响应）。":
    "The app's page didn't load within 12 seconds. Its files may be missing, or the daemon doesn't answer.",
  "加载卡在「静态页」阶段": "Stuck while loading the page",
  "应用后端启动中…（数据接口）": "The app's backend is starting… (data)",
  "后端仍未就绪，卡在「数据接口」阶段": "The backend still isn't ready: stuck at its data",

  "数据源状态载入中…": "Reading the data sources…",
  数据源状态暂不可用: "The data sources can't be read right now",
  专属: "own",
  正在采集: "Collecting",
  指定采集: "Collect a period",
  未激活: "Off",
  采集器未激活: "This collector is off",
  空闲: "Idle",
  点击查看采集详情: "Click for details",
  "当前空闲，点击查看采集详情": "Idle; click for details",

  设为首页: "Set as home",
  取消首页: "Unset as home",
  "取消后，/ 恢复为澄枢面板": "Then / opens the Quazel panel again",
  "设为首页后，打开这台澄枢的地址（": "The address of this Quazel (",
  "）会直接进「": ") will then open “",
  "」；澄枢面板仍在": "”. The panel stays at",
  "，应用右下角有个小澄枢按钮可以回来。访客能不能看到，仍按这个应用的分享设置定。":
    ", and a small Quazel button at the app's lower right leads back to it. Who else can see the app still depends on how it is shared.",
  "当前首页是「": "The home app is now “",
  "」，会被替换。": "”. It will be replaced.",
  "已取消首页 · / 恢复为澄枢面板": "No home app any more · / opens the panel again",
  已取消首页: "No home app any more",

  回到应用: "Back to the app",
};

/**
 * For texts with a name, address or message inside, which no fixed key can match. Each pattern
 * spans the whole text, from `^` to `$`, so the short "设为首页" rule can't take the longer message
 * that goes on after it. `(.*)` reaches to the last fitting bracket, so a name may contain 」
 * itself. `(?!·)` leaves "· 应用界面" to its own entry above; without it, the dot would be taken for
 * an app's name and give "·, app interface".
 */
export const rules: Rule[] = [
  [/^已把「(.*)」设为首页 · 打开 \/ 直接进应用$/, "“$1” is the home app now · / opens it"],
  [/^已把「(.*)」设为首页$/, "“$1” is the home app now"],
  [/^设为首页失败: (.*)$/, "Couldn't set the home app: $1"],
  [/^取消首页失败: (.*)$/, "Couldn't unset the home app: $1"],
  [/^首页应用 · (.*) · 点击离开面板、回到应用$/, "Home app · $1 · leave the panel and go back to the app"],
  [/^(?!·)(.+) 应用界面$/, "$1, app interface"],
  [
    /^设为首页后，打开这台澄枢的地址直接进这个应用；面板在 (\S+)（应用右下角的小澄枢按钮可回）$/,
    "Then this Quazel's address opens the app; the panel is at $1 (a small Quazel button at the app's lower right leads back)",
  ],
];
