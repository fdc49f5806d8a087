// English of the panel with a conversation's history.

import type { Rule } from "../../core/dictionary-types";

/**
 * Each key has to match, character for character, the Chinese that the panel's code writes. Text
 * that carries a number or a name is handled by the rules below.
 */
export const en: Record<string, string> = {
  "关闭（Esc）": "Close (Esc)",
  类别: "Kinds",
  链接: "Links",
  搜索文件名: "Search file names",
  搜索图片与视频: "Search pictures and videos",
  搜索链接: "Search links",
  没有找到: "Nothing found",
  加载失败: "This couldn't be read",
  "输入关键词，或选上面的类别 / 日期": "Type a word, or choose a kind or a date above",
  这个聊天还没有消息: "Nothing has been said here yet",
  "有消息的日子可点，点了跳到那天第一条": "Days with messages lead to the first one of the day",
  上个月: "Previous month",
  下个月: "Next month",
  一: "Mon",
  二: "Tue",
  三: "Wed",
  四: "Thu",
  五: "Fri",
  六: "Sat",
  日: "Sun",
};

const month = new Intl.DateTimeFormat("en", { month: "long" });

/**
 * The regular expression hands over strings, so "2025 年 3 月" gives at = "3". Date counts months
 * from 0, hence the minus one: "March 2025". The year 2000 only carries the month.
 */
export const rules: Rule[] = [
  [/^与 (.+) 的聊天记录$/, "Messages with $1"],
  [/^(\d+) 年 (\d+) 月$/, (_, year, at) => `${month.format(new Date(2000, Number(at) - 1))} ${year}`],
  [
    /^共 (\d+) 条，只列最近 (\d+) 条，换个更具体的词$/,
    "Only the latest $2 of $1 are shown; try a more specific word",
  ],
  [/^那天的消息没读到：(.+)$/, "Couldn't read the messages of that day: $1"],
];
