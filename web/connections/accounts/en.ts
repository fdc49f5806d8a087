// English of the connectors tab and its dialogs.

import type { Rule } from "../../core/dictionary-types";

export const en: Record<string, string> = {
  设备: "Devices",
  "· 离线": "· offline",
  添加: "Add",
  断开: "Disconnect",
  重新授权: "Authorize again",
  更新凭据: "Change sign-in",
  目录载入失败: "Couldn't load the catalog",
  离线目录: "Old catalog",
  没有匹配的连接器: "No connector matches",
  目录里的都连上了: "Everything in the catalog is connected",
  都连上了: "All connected",

  待授权: "Not authorized yet",
  授权过期: "Authorization expired",
  连接出错: "Connection failed",
  正在读: "Reading",
  上次没读成: "Last reading failed",

  在用: "Used by",
  去授权: "Authorize",
  暂不可用: "Not available yet",
  从未: "Never",
  查看详情: "Show details",
  授权: "Authorization",
  扫码授权: "Scan to authorize",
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

  等待授权: "Waiting for your authorization",
  "第 1 步 · 在浏览器里创建应用": "Step 1 · Create an app in the browser",
  "第 2 步 · 确认授权": "Step 2 · Authorize it",
  "已授权 · 正在连接": "Authorized · connecting",
  已在浏览器打开: "Opened in your browser",
  打开授权页: "Open the page",
  // What the catalogue says of them, and the fields of their forms.
  飞书: "Feishu",
  滴答清单: "TickTick",
  读写你的文档和表格: "Reads and writes your documents and sheets",
  "日历、文档和群消息": "Calendar, documents and group messages",
  "收件箱和已发送都读得到，可以接好几个": "Reads your inbox and what you sent; add as many as you have",
  "会议、纪要和录音文字": "Meetings, minutes and transcripts",
  "日程、待办和通讯录": "Events, to-dos and contacts",
  "改过的文档，图片和安装包不读": "Documents that changed; no pictures, no installers",
  "别处的日历，家里和公司的都行": "Calendars kept elsewhere, at home or at work",
  "待办、日程和习惯打卡": "To-dos, events and habits",
  "划线、批注和读到哪一页": "Highlights, notes and how far you have read",
  这台电脑上的记账表: "The accounts you keep on this computer",
  "今天专注了多久，在哪件事上": "How long you focused today, and on what",
  这台电脑上的聊天记录: "The chat history on this computer",
  邮箱地址: "Email address",
  授权码: "Authorization code",
  "收信服务器（不填就自己找）": "Incoming mail server (found by itself if left empty)",
  "授权码不是登录密码。到邮箱的网页版，在「设置 → 账户 → 开启收信服务」里生成一个，贴到这里。 不想用了，随时可以在同一个地方作废它。":
    "The authorization code isn't your password. Open your mail in a browser, create a code under Settings → Account → Mail access, and paste it here. You can revoke it there at any time.",
  机器人: "Bot",
  密钥: "Secret key",
  用企业微信扫一扫: "Scan with WeCom",
  在手机上打开: "Open on your phone",
  "用手机扫码，核对下面的验证码": "Scan with your phone and compare the code below",
  "账本正被别的程序占着，关掉它就接着读": "File in use: close it elsewhere",
  重新打开授权页: "Open the page again",
  授权二维码: "Code to scan",
  验证码: "Code",
  授权未完成: "Not authorized",

  "《微信本地辅助工具使用授权及免责协议》": "Agreement on the local WeChat tool",
  "请务必仔细阅读，勾选同意后方可继续连接":
    "Please read this carefully. You can continue once you have agreed.",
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
    "The agent in use ($1) can't use connectors, so these services aren't available in your chats. Switch to one of these: $2",
  ],
  [/^连接 (?!·|\d+ 项并继续)(.+)$/, "Connect $1"],
  [/^重新授权 (.+)$/, "Authorize $1 again"],
  [/^更新凭据 · (.+)$/, "Change sign-in · $1"],
  [/^再加一个账号 · (.+)$/, "Another account · $1"],
  [/^(?!●)(.+) 已连接$/, "$1 is connected"],
  [/^(.+) 没连上：(.+)$/, "Couldn't connect $1: $2"],
  [/^(.+) 已恢复$/, "$1 works again"],
  [/^断开 (.+)？$/, "Disconnect $1?"],
  [/^(.+) 还等你授权$/, "$1 is still waiting for your authorization"],
  [/^已断开 (.+)$/, "$1 is disconnected"],
  [/^「(.+)」没换成连接器采集：(.+)$/, "Couldn't switch “$1” to the connector: $2"],
  [/^(.+) 没恢复：(.+)$/, "Couldn't bring $1 back: $2"],
  [/^(.+) 没断开：(.+)$/, "Couldn't disconnect $1: $2"],
];
