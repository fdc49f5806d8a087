// English of the first run.

import type { Rule } from "../../core/dictionary-types";

export const en: Record<string, string> = {
  你的分身: "Your Vozud",
  起名: "Name",
  认出你: "Recognize you",
  我就是你: "I am you",
  "你给我的越多，我越懂你。读到的只留在你自己的设备里。":
    "The more you give me, the better I know you. What I read stays on your own devices.",
  先让我认识你: "Let me get to know you first",
  以后再说: "Later",

  "你给我的越多，": "The more you give me,",
  我越懂你: "the better I know you",
  这台手机上的: "On this phone",
  这台电脑上的: "On this computer",
  你的账号: "Your accounts",
  加手机后可连: "With a phone you could add",
  加电脑后可连: "With a computer you could add",
  "已连接，正在读": "Connected, reading",
  "已连接，暂时没读到东西": "Connected, nothing to read yet",
  "没给权限 · 点这里去设置": "No permission · tap to change that",
  正在启用: "Turning on",
  "+ 连接": "+ Connect",
  这台手机上还没有日历安排: "No events on this phone yet",
  通讯录里没读到人: "No people in your contacts",
  最近没有短信: "No recent text messages",
  最近没有新文件: "No recent files",
  最近没有通话: "No recent calls",
  最近没拍照片: "No recent photos",
  还没读到聊天记录: "No conversations read yet",
  至少留一项: "Keep at least one",
  至少连上一项: "Connect at least one",
  继续: "Continue",
  "正在授权…": "Asking for permission…",
  "正在连接…": "Connecting…",
  "已打开系统设置：把澄枢打开后回来点「重试」":
    "System settings are open: turn Quazel on, then come back and press “Retry”",
  "打不开系统设置，请手动到 隐私与安全性 → 完全磁盘访问 里打开澄枢":
    "Couldn't open the system settings. Please turn Quazel on under Privacy & Security → Full Disk Access",

  怎么用你的资料: "How your data is used",
  "读到的东西只存在这台设备，以及你自己登录过的其它设备里；在设备之间同步时是加密传输的。":
    "What is read stays on this device and on others where you have signed in yourself. It is encrypted on its way between them.",

  你叫什么名字: "What is your name?",
  "我就是你，用你的名字": "I am you, so I use your name",
  你的名字或昵称: "Your name or nickname",
  我的样子: "How I look",
  默认头像: "Default avatar",
  上传一张图片: "Upload a picture",
  "已经有分身了？加入已有分身 ›": "Already have a Vozud? Bring it here ›",
  就这样: "Continue",
  先告诉我你叫什么: "Tell me your name first",
  "图片要在 1 MB 以内": "The picture can be 1 MB at most",
  "头像先没存，进去后在「我的」里再换": "The avatar isn't saved yet: change it under “Me” once you're in",

  条资料: "items read",
  件认出的事: "things recognized",
  我先看到的: "What I saw first",
  我先认出了这些: "This is what I recognized",
  先看到这些: "This is what I saw",
  "连上了，但还没读到能说的东西": "Connected, but nothing worth telling yet",
  再仔细认一认: "A closer look",
  正在仔细认你: "Getting to know you",
  认完了: "Done",
  这轮没认成: "It didn't work out this time",
  出了点问题: "Something went wrong",
  进去之后我在后台慢慢认: "I'll get to know you in the background once you're in",
  我想说: "What I want to say",
  "这一轮没认出什么新东西。进去之后你多跟我聊几句，我会越来越像你。":
    "Nothing new this time. Chat with me a little once you're in, and I'll become more and more like you.",
  "认出的事 · 说得对不对": "What I recognized · is it right?",
  对: "Right",
  不太对: "Not quite",
  你还没给我什么: "You haven't given me anything yet",
  "刚才一项都没连上，我现在对你一无所知。": "Nothing was connected, so I know nothing about you.",
  "回去给我一些，或者先进去也行，之后在「连接器」里随时能加。":
    "Go back and give me something, or go in first: you can add more under “Connectors” at any time.",
  回去再给我一些: "Go back and give me more",
  先去跟它聊: "Chat with it first",
  去跟它聊: "Chat with it",
  "先去跟它聊，我接着认": "Chat with it while I continue",
  "我在后台认，聊着也不会停": "I continue in the background, also while you chat",
  "之后我会接着读，越来越像你": "I'll keep reading and become more and more like you",
};

/**
 * For text with a number or a reason in it, which a fixed key can't hold: "授权 3 项并继续" becomes
 * "Allow 3 and continue", and the "用了 42 秒" of a finished recognition becomes "took 42 s". Reasons
 * are matched with .* so that a failure without a message still gets its English, with nothing
 * after the colon. Numbers have to be whole ones, and 配色 takes a single digit, so "配色 12" would
 * not fit. The anchors make each pattern cover the whole text.
 */
export const rules: Rule[] = [
  [/^授权 (\d+) 项并继续$/, "Allow $1 and continue"],
  [/^连接 (\d+) 项并继续$/, "Connect $1 and continue"],
  [/^读不到连接列表：(.*)$/, "Couldn't read the list of sources: $1"],
  [/^配色 (\d)$/, "colors $1"],
  [/^没记下：(.*)$/, "Not noted: $1"],
  [/^头像没存上：(.*)$/, "The avatar wasn't saved: $1"],
  [/^用了 (\d+) 秒$/, "took $1 s"],
];
