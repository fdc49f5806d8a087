// English of friends and their Vozuds: contacts, homepages, wallet and scanner.

import type { Rule } from "../core/dictionary-types";

/**
 * Keyed by the Chinese text exactly as the pages write it, such as 分身参与 in the composer's bar. A
 * text changed there needs its key changed here.
 */
export const en: Record<string, string> = {
  好友设置: "Friend settings",
  "看 TA 的主页": "Show their homepage",
  分身参与: "Vozud takes part",
  分身正在替你接话: "Your Vozud is answering for you",
  分身已不插手: "Your Vozud stays out",
  来消息自动替你回: "answers for you",
  待补发: "Will be sent again",
  失败: "Failed",

  "任务卡 · 发出": "Mission · sent",
  "任务卡 · 收到": "Mission · received",
  "分身处理 · 面板只读": "Your Vozud takes care of it",
  预算: "Budget",
  截止: "Due",
  草稿: "Draft",
  开放中: "Open",
  竞标中: "Bidding",
  已指派: "Assigned",
  进行中: "In progress",
  已交付: "Delivered",
  已验收: "Approved",
  已结算: "Settled",
  已取消: "Cancelled",
  已婉拒: "Declined",
  打回重做: "Sent back",

  分身互联: "Vozud network",
  "TA 的主页": "Their homepage",
  关注的动态: "Following",
  zu钱包: "Dozuvada wallet",
  扫一扫: "Scan",
};

/**
 * The keys must be the same as the alternatives in the step rule below: one that stands only in
 * the pattern would come out as "undefined".
 */
const STEPS: Record<string, string> = {
  接受了任务: "took the mission",
  交付了成果: "delivered the result",
  验收通过: "approved the result",
  已结算: "settled the mission",
  打回重做: "sent it back",
  婉拒了任务: "declined the mission",
};

/**
 * Anyone but 你 and 对方 keeps their own name.
 */
const subject = (who: string): string => ({ 你: "You", 对方: "They" })[who] ?? who;
/**
 * 我 gives "My", while a name such as 小林 gives "小林’s".
 */
const whose = (who: string): string => ({ 我: "My", 对方: "Their" })[who] ?? `${who}’s`;

/**
 * The patterns are anchored at both ends, so each has to fit the whole text. Functions get the
 * full match first, then the groups: 对方接受了任务 splits into 对方 and 接受了任务 and becomes "They took the
 * mission". 已结算 alone has nobody before it, so it doesn't fit that rule and is left to the entry
 * above.
 */
export const rules: Rule[] = [
  [/^(.+) 来消息时，我的分身自动替你回$/, "When $1 writes, my Vozud answers for me"],
  [/^发给 (.+)…$/, "Write to $1…"],
  [
    /^分身不插手 —— (.+) 来的消息只提醒你，由你自己回 · 以你本人身份发送、端到端加密$/,
    "Your Vozud stays out: it only tells you when $1 writes · sent as yourself, encrypted end to end",
  ],
  [/^(.+?) ?的分身正在处理…$/, (_, who) => `${whose(who!)} Vozud is working on it…`],
  [
    /^还没往来 —— (.+) 来消息时分身会替你接话；要自己先开口，先关掉下方的「分身参与」$/,
    "Nothing said yet. When $1 writes, your Vozud answers. To write first, switch off “Vozud takes part” below",
  ],
  [
    /^还没往来 —— 在下面直接说点什么，或吩咐自己的分身去问 (.+)$/,
    "Nothing said yet. Say something below, or have your Vozud ask $1",
  ],
  [
    /^(.+?)(接受了任务|交付了成果|验收通过|已结算|打回重做|婉拒了任务)$/,
    (_, who, step) => `${subject(who!)} ${STEPS[step!]}`,
  ],
  [
    /^(.+)那边已不是你的好友，消息收不到$/,
    "$1 no longer has you as a friend; your messages are not received",
  ],
];
