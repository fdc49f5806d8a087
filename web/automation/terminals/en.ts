// English of the terminal sessions.

import type { Rule } from "../../core/dictionary-types";
import { counted } from "../../core/en";

export const en: Record<string, string> = {
  "我的会话（点开续聊）": "My sessions (open one to continue)",
  "已结束 · 点击续聊": "Ended · press to continue",
  "还没有会话，点「+ 新建」开始。": "No sessions yet. Start with “+ New”.",
  "+ 新建": "+ New",
  当前用的是内置: "Your Vozud thinks with the built-in",
  "，直接在": ". Just talk to it in",
  "「聊天」": "the chat",
  "和你的分身对话即可，无需创建 Agent 会话。": ": no terminal session is needed.",
  "（换成宿主 Agent —— Claude / Hermes / Codex —— 才会在这里起独立的终端会话。）":
    "(Terminal sessions start here with an agent of this machine, such as Claude, Hermes or Codex.)",
  "在新标签打开 ↗": "Open in a new tab ↗",
  选择工作目录: "Choose a working folder",
  "新会话在哪个目录里跑 · 只能从用过的目录选": "Where the new session runs · one of the folders used before",
  "新会话在哪个目录里跑。只能从用过的目录里选。":
    "Where the new session runs: one of the folders used before.",
  "结束 Agent Session": "End terminal session",
  "结束这个运行中的会话？记录已自动保存，可日后点击历史会话续聊。":
    "End this running session? Its record is saved, and you can continue it later.",
  "结束这个运行中的会话？记录已自动保存，可日后续聊。":
    "End this running session? Its record is saved, and you can continue it later.",
  结束: "End",
  结束会话: "End session",
  继续运行: "Keep it running",
  "会话已结束。选择左侧会话或新建一个。":
    "The session has ended. Choose one on the left, or start a new one.",
  "新建 Agent 会话": "New terminal session",
  "选个目录，起一个新的": "Choose a folder and start a new",

  "澄枢 · 终端": "Quazel · Terminal",
  "‹ 返回": "‹ Back",
  终端: "Terminal",
  按键: "Keys",
  "连接中…": "Connecting…",
  会话已结束: "The session has ended",
  "正在打开会话…": "Opening the session…",
  会话已经在运行: "The session is running",
  "正在结束…": "Ending it…",
  "没结束成，会话还在运行": "Couldn't end it; the session is still running",
  "连不上澄枢，不知道会话结束了没有":
    "Quazel isn't answering, so it isn't known whether the session has ended",
  会话已结束或不可达: "The session has ended or can't be reached",
  "结束这个会话？": "End this session?",
  "对话记录已自动保存，日后还能续聊。": "Its record is saved, and you can continue it later.",

  "展开 ▸": "Show ▸",
  "收起 ▾": "Hide ▾",
};

export const rules: Rule[] = [
  [/^重连中…\((\d+)\)$/, "Connecting again… ($1)"],
  [/^((?!Agent )[\w ]+) 会话$/, "$1 sessions"],
  [/^分身 · 后台会话（(\d+)）$/, "Your Vozud · in the background ($1)"],
  [/^(\d+) 个会话$/, counted("session")],
  [/^续聊失败: (.+)$/, "Couldn't continue: $1"],
  [/^新建失败: (.+)$/, "Couldn't start: $1"],
  [/^结束失败: (.+)$/, "Couldn't end it: $1"],
];
