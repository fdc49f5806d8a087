// English of the connectors tab and its dialogs.

import type { Rule } from "../../core/dictionary-types";

export const en: Record<string, string> = {
  设备: "Devices",
  "· 离线": "· offline",
  添加: "Add",
  断开: "Disconnect",
  重新授权: "Authorise again",
  更新凭据: "Change sign-in",
  目录载入失败: "Couldn't load the catalogue",
  离线目录: "Old catalogue",
  没有匹配的连接器: "No connector matches",
  目录里的都连上了: "Everything in the catalogue is connected",
  都连上了: "All connected",

  待授权: "To be authorised",
  授权过期: "Authorisation expired",
  连接出错: "Connection failed",
  正在读: "Reading",
  上次没读成: "Last reading failed",

  在用: "Used by",
  去授权: "Authorise",
  暂不可用: "Not available yet",
  从未: "Never",
  查看详情: "Show details",
  授权: "Authorisation",
  扫码授权: "Scan to authorise",
  令牌: "Token",
  无需认证: "None needed",
  地址: "Address",
  连接于: "Connected",
  已换成连接器采集: "It now collects through the connector",

  "只存在你自己的设备里，不给任何人。": "Kept only on your own devices, and given to nobody.",
  "读到的东西只存在这台手机，以及你自己登录过的其它设备里；在设备之间同步时是加密传输的。":
    "What is read stays on this phone and on the other devices that you have signed in to. Between them it travels encrypted.",
  "我们不会把它给到任何第三方，不用它做广告，也不拿它训练模型。":
    "We give it to no third party, use it for no advertising, and train no models with it.",
  "分身整理你的资料时，会把当次需要的那一部分交给模型处理——这是它认识你的方式；只送需要的，处理完不留存。":
    "When your Vozud sorts your documents, it gives the model the part that it needs. That is how it gets to know you. Only what is needed is sent, and nothing is kept afterwards.",
  "断开一项之后就不再读它；想全部清掉，在「我的 → 重新走一遍首次引导」里一次清光。":
    "What you disconnect is no longer read. To clear everything at once, go to “Me → Run first-time setup again”.",

  连接失败: "Couldn't connect",
  显示: "Show",
  登录后自动获取: "Sign in to fill it in",
  或自己粘贴: "or paste it yourself",
  打开获取页: "Open the page to get it",
  登录后会自动填好并连接: "Once you have signed in, it connects by itself",

  等待授权: "Waiting for your authorisation",
  "第 1 步 · 在浏览器里创建应用": "Step 1 · Create an app in the browser",
  "第 2 步 · 确认授权": "Step 2 · Authorise it",
  "已授权 · 正在连接": "Authorised · connecting",
  已在浏览器打开: "Opened in your browser",
  打开授权页: "Open the page",
  重新打开授权页: "Open the page again",
  授权二维码: "Code to scan",
  验证码: "Code",
  授权未完成: "Not authorised",

  "《微信本地辅助工具使用授权及免责协议》": "Agreement on the local WeChat tool",
  "请务必仔细阅读，勾选同意后方可继续连接": "Please read this with care. You can go on once you have agreed.",
  "我已仔细阅读并同意《微信本地辅助工具使用授权及免责协议》":
    "I have read and accept the agreement on the local WeChat tool",
  同意并连接: "Agree and connect",
  拒绝: "Decline",
  未连接微信: "WeChat isn't connected",
};

export const rules: Rule[] = [
  [/^没记上：(.+)$/, "Couldn't store it: $1"],
  [/^(\d+) 个工具$/, "$1 tools"],
  [/^在「(.+)」上连$/, "Connect on $1"],
  [/^可用 · 在「(.+)」上连$/, "Available · connect on $1"],
  [/^(?!\d+ 家)(.+) 用不了$/, "$1 can't use these"],
  [
    /^当前 Agent（(.+)）接不了连接器，对话里用不到这些服务；换 (.+) 即可$/,
    "The agent in use ($1) can't use connectors, so these services are missing in your talks. Change to one of these: $2",
  ],
  [/^连接 (?!·|\d+ 项并继续)(.+)$/, "Connect $1"],
  [/^重新授权 (.+)$/, "Authorise $1 again"],
  [/^更新凭据 · (.+)$/, "Change sign-in · $1"],
  [/^再加一个账号 · (.+)$/, "Another account · $1"],
  [/^(?!●)(.+) 已连接$/, "$1 is connected"],
  [/^(.+) 没连上：(.+)$/, "Couldn't connect $1: $2"],
  [/^(.+) 已恢复$/, "$1 works again"],
  [/^断开 (.+)？$/, "Disconnect $1?"],
  [/^(.+) 还等你授权$/, "$1 still waits for your consent"],
  [/^已断开 (.+)$/, "$1 is disconnected"],
  [/^「(.+)」没换成连接器采集：(.+)$/, "Couldn't change “$1” over to the connection: $2"],
  [/^(.+) 没恢复：(.+)$/, "Couldn't bring $1 back: $2"],
  [/^(.+) 没断开：(.+)$/, "Couldn't disconnect $1: $2"],
];
