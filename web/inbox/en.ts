// English of the message centre and the activity log.

import type { Rule } from "../core/dictionary-types";
import { counted } from "../core/en";

/**
 * Wording with nothing variable in it, keyed by the very Chinese that the views draw, so a text
 * reworded there needs its key changed here too: 导出 and 导出中… are separate entries. Some entries
 * are only pieces of a sentence, which is why their English may begin with a colon or end with a
 * space.
 */
export const en: Record<string, string> = {
  通知详情: "Notification",
  活动日志: "Activity log",

  系统通知与发送异常: "From Quazel, and messages that couldn't be sent",
  暂无系统通知: "No notifications",
  "聊天消息在对应会话查看，待拍板在拍板中心处理。":
    "Messages are in their conversations. Whatever needs your decision is in the chat with your Vozud.",

  发给: "A message to",
  未知收件人: "an unknown recipient",
  "的一条消息发不出去 ——": "can't be delivered —",
  "的名片有问题 ——": ": there is a problem with this card —",
  "没能读到有没有发不出去的消息：": "Couldn't check for undelivered messages: ",
  重发: "Send again",
  已放回待发队列: "Back in the outbox",
  "确定放弃这条发不出去的消息？删了就找不回来了。":
    "Give up this message? Once deleted it can't be brought back.",

  无法打开提醒: "This notification can't be opened",
  "← 消息中心": "← Notifications",
  "← 任务运行记录": "← The task's runs",
  "← 应用列表": "← Apps",
  留言: "Comments",
  "这条留言已被删除，以下是现有留言。": "This comment was deleted. These are the ones that remain.",
  本次运行: "This run",
  运行记录无法打开: "This run can't be opened",
  "← 通知原文": "← The notification",
  "← 任务列表": "← Tasks",
  无法打开留言: "These comments can't be opened",
  应用无法打开: "This app can't be opened",

  "分身最近在做什么——工作流水，摘要级记录": "What your Vozud has been doing, in a line each",
  起: "From",
  止: "Until",
  导出: "Export",
  "导出中…": "Exporting…",
  暂无动态: "Nothing in this period",
  查看任务: "See the mission",
  查看待确认: "See what needs you",
  打开聊天: "Open the chat",
};

/**
 * For texts that carry a number, a name or an error message. Each pattern is anchored at both
 * ends, so it has to fit the whole text: with 100 entries listed, 这里只列最近 100 条，导出的是全部。 becomes
 * "These are the latest 100. The export has them all." The first one passes over a text that ends
 * in an ellipsis.
 */
export const rules: Rule[] = [
  [/^发给 (.+[^…])$/, "To $1"],
  [
    /^有 (\d+) 条消息发不出去（已停止重试，不会再打扰邮局）$/,
    (_, n) => `${counted("message")(_, n)} can't be delivered (no longer retrying)`,
  ],
  [/^发现 (\d+) 条名片数据有问题$/, (_, n) => `Problems with ${counted("contact card")(_, n)}`],
  [/^这里只列最近 (\d+) 条，导出的是全部。$/, "These are the latest $1. The export has them all."],
  [/^导出失败：(.+)$/, "Export failed: $1"],
  [/^消息没重发：(.+)$/, "The message wasn't sent again: $1"],
  [/^消息没删除：(.+)$/, "The message wasn't deleted: $1"],
];
