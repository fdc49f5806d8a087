// English of the reminders about friends who wait, and of handing back to the Vozud.

import type { Rule } from "../../core/dictionary-types";

/**
 * Pairs the Chinese words of the interface with English ones. Fixed texts stand here under their
 * exact wording, so a text changed where it is drawn needs its key changed as well; texts with a
 * name, number or message in them are covered by the patterns in `rules`.
 */
export const en: Record<string, string> = {
  已回复: "Replied",
  一键回复: "Reply",
  去处理: "Open",
  分身起草的回复: "A draft by your Vozud",
  "可以直接改，发出去就是你本人说的": "Change what you like: it goes out in your own name",
  重新起草: "Draft again",
  "分身正在起草…": "Your Vozud is drafting…",
  "你已经在别处回过 TA 了": "You have replied to them elsewhere already",
  写下你要回的话: "Write your reply",
  自动交回: "Back to my Vozud after",
  多久没说话自动交回分身: "After how long of silence your Vozud takes over again",
  自动交回分身: "Back to your Vozud",
  永不: "Never",
  不会自动交回分身: "It doesn't go back to your Vozud by itself",
  "你自己回 · 不自动交回分身": "You reply · it doesn't go back by itself",
  "选「永不」：不自动交回，一直由你自己回": "“Never”: you always reply yourself",
};

/**
 * $1 takes what the first group matched: "回复 小舟" becomes "Reply to 小舟". That rule passes over a
 * text with a full-width colon after the name, such as "回复 小舟：好", and the one for "已发给" passes
 * over exactly "已发给 TA".
 */
export const rules: Rule[] = [
  [/^(.+) 的原话$/, "What $1 wrote"],
  [/^回复 (?!.+：)(.+)$/, "Reply to $1"],
  [/^分身没起草成（(.+)），你可以自己写。$/, "There is no draft ($1); write it yourself."],
  [/^没发出去：(.+)$/, "It wasn't sent: $1"],
  [/^已发给 (?!TA$)(.+)$/, "Sent to $1"],
  [
    /^有 (\d+) 位好友的消息还没回复，我合在一起提醒您$/,
    "$1 friends are waiting for a reply; here they are together",
  ],
  [/^你 (\d+) 小时没说话会自动交回分身$/, "Goes back to your Vozud after $1 hours of your silence"],
  [/^你自己回 · (\d+) 小时没说话自动交回分身$/, "You reply · back to your Vozud after $1 hours of silence"],
];
