// English of the owner's named agents.

import type { Rule } from "../../core/dictionary-types";

/**
 * Each key is a whole fixed sentence as the agents' pages write it, so changing one character of a
 * sentence there, even a full-width bracket or a dash, calls for the same change here; a stale key
 * still compiles, because the type admits any string. The desktop and the phone word some
 * sentences differently, which is why two keys can share one English text. 在群「 and 」发言 are halves
 * of one line: the group's name stands between them in an element of its own, so for a group named
 * Lab the halves read Spoke in “Lab”.
 */
export const en: Record<string, string> = {
  "Agent 设置": "Agent settings",
  "创建 Agent": "Create an agent",
  "删除 Agent": "Delete agent",
  "删除这个 Agent": "Delete this agent",
  "没有这个 Agent": "There is no such agent",
  独立干活的智能体: "A helper that works on its own",
  唤醒自: "Woken by",
  群聊: "Group",
  "在群「": "Spoke in “",
  "」发言": "”",
  已发到群里: "Sent to the group",
  判定无需插话: "Had nothing to add",
  这轮没干成: "Didn't get it done",
  终止这一轮: "End this turn",
  "终止这一轮（排着的也一并清掉）": "End this turn (and whatever waits behind it)",
  "它会在自己的工作目录里干活、在这里向你汇报": "It works in its own folder and reports to you here",
  "一个独立干活的智能体：有自己的名字、指令和工作目录，在自己的会话里听你吩咐、干活、汇报。群里 @它的名字 也能唤它（它不是新的网络身份——对外仍走你唯一的 A2A 身份）":
    "A helper that works on its own: it has its own name, instructions and working folder, takes tasks from you and reports in its own conversation. In groups, @ and its name wakes it as well (it is no new identity on the network: to others it acts as you)",
  "一个独立干活的智能体：自己的名字、指令和工作目录，在会话里听你吩咐、干活、汇报（不是新的网络身份，对外仍走你唯一的 A2A 身份）":
    "A helper that works on its own: its own name, instructions and working folder; it takes tasks from you and reports in a conversation (it is no new identity on the network: to others it acts as you)",
  "改指令/目录/审批/指挥权（名字不可改）；删除会连它的会话存档一起删":
    "Change its instructions, folder, approvals and who may command it (not its name); deleting it deletes its conversations too",
  "改指令/目录/审批/指挥权（名字不可改）；删除会连会话存档一起删":
    "Change its instructions, folder, approvals and who may command it (not its name); deleting it deletes its conversations too",
  "例：你是我的行业调研员。每次给你一个主题，就去搜集资料、交叉核实，整理成 markdown 报告放进你的工作目录，并把要点汇报给我。拿不准的先问我。":
    "For example: you are my market researcher. For each topic, gather material, check it against other sources, put a markdown report into your working folder and tell me the main points. Ask me when in doubt.",
  "例：你是我的行业调研员。每次给你一个主题，就去搜集资料、整理成报告放进工作目录，并把要点汇报给我。":
    "For example: you are my market researcher. For each topic, gather material, put a report into your working folder and tell me the main points.",
  "行事指令（persona——它照这个干活；改了下一轮生效）": "Instructions (changes apply from its next turn)",
  "工作目录（可选；留空 = 每个 Agent 自己的缺省目录）": "Working folder (optional; empty = its own)",
  "工作目录（可选；留空 = 缺省目录）": "Working folder (optional; empty = its own)",
  "例如 D:/work/research": "For example D:/work/research",
  "谁能在群里 @ 唤醒它——在各个群的「群设置 → 本群座席」里按群设置（指挥权属于每个群，不是它自身定义的一部分）":
    "Who may wake it with an @ is set in each group, under “Group settings → Notices & agents” (that belongs to the group, not to the agent itself)",
  "谁能在群里 @ 唤醒它——在各个群的「群设置 → 本群座席」里按群设置":
    "Who may wake it with an @ is set in each group, under “Group settings → Notices & agents”",
  "名字（即 @点名词，创建后不可改）": "Name (what follows the @; it can't be changed later)",
  "例如：小工 / 调研员": "For example: helper / researcher",
  "它的会话存档一并删除；各群的上岗名单会自动失效。":
    "Its conversations are deleted too, and it is no longer on duty in any group.",
  "会话存档一并删除。": "Its conversations are deleted too.",
  "已保存（下一轮生效）": "Saved (from its next turn)",
  创建: "Create",
  "创建中…": "Creating…",
};

/**
 * Sentences that carry a name or a reason can't be fixed keys, so a pattern catches the changing
 * part and $1 or $2 puts it back: 已停止 小工 这一轮 becomes Stopped 小工's turn. The anchors make a pattern
 * cover the whole sentence, not a piece of a longer one. The short 还没吩咐过 pattern shuts out the
 * long dash, since it would otherwise also match the desktop's longer sentence and swallow its
 * second half as part of the name. The plus in Shift\+Enter is escaped because a bare one would
 * mean repetition.
 */
export const rules: Rule[] = [
  [/^确定删除「(.+)」？$/, "Delete “$1”?"],
  [/^Agent 设置 · (.+)$/, "Agent settings · $1"],
  [/^Agent「(.+)」已创建——点开会话吩咐它干活$/, "“$1” is here: open its conversation and give it work"],
  [/^(.+) 还在干上一件，这句排上了，干完接着办$/, "$1 is still busy; this comes next"],
  [/^没吩咐成：(.+)$/, "That didn't get through: $1"],
  [/^已停止 (.+) 这一轮$/, "Stopped $1's turn"],
  [/^(.+) 当前没在干活$/, "$1 isn't working on anything"],
  [
    /^吩咐 (.+)…（Enter 发送，Shift\+Enter 换行）$/,
    "Give $1 work… (Enter sends, Shift+Enter for a new line)",
  ],
  [/^吩咐 (.+)…$/, "Give $1 work…"],
  [
    /^还没吩咐过 (.+) —— 它会在自己的工作目录里干活，并在这里向你汇报$/,
    "You haven't given $1 any work yet: it works in its own folder and reports to you here",
  ],
  [/^还没吩咐过 ([^—]+)$/, "You haven't given $1 any work yet"],
  [/^没删除 Agent「(.+)」：(.+)$/, "The agent “$1” wasn't deleted: $2"],
  [/^没创建 Agent「(.+)」：(.+)$/, "The agent “$1” wasn't created: $2"],
  [/^Agent「(.+)」的设置没存上：(.+)$/, "The settings of the agent “$1” weren't saved: $2"],
];
