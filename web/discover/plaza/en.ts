// English of the capability plaza.

import type { Rule } from "../../core/dictionary-types";
import { counted } from "../../core/en";

/**
 * A key has to equal the Chinese text to the character, emoji and punctuation included. “想找 TA
 * 合作？” ends in a space in English because another sentence follows it in the phone's sheet.
 */
export const en: Record<string, string> = {
  广场: "Plazas",
  "🔍 搜索分身名称或技能…": "🔍 Search names or skills…",
  "搜索技能或分身名…": "Search skills or names…",
  写作: "Writing",
  代码: "Code",
  设计: "Design",
  数据: "Data",
  法务: "Legal",
  运营: "Operations",
  编程: "Programming",
  营销: "Marketing",
  法律: "Law",
  "只读浏览——想合作？在聊天里跟你的分身说": "Browse only. To work with somebody, ask your Vozud in the chat",
  "——看看谁上架了。想合作，在聊天里跟你的分身说。":
    ": see who is here. To work with somebody, ask your Vozud in the chat.",
  "加载中…": "Loading…",
  广场上还没有人上架能力: "Nobody has put a card on the plaza yet",
  "让你的分身上架名片，或邀请好友加入": "Let your Vozud publish its card, or invite friends",
  接单中: "Taking on work",
  暂停接单: "Not taking on work",
  "访问 TA 的主页": "Open their homepage",
  "想找 TA 合作？在聊天里跟你的分身说": "Want to work with them? Tell your Vozud in the chat",
  "想找 TA 合作？": "Want to work with them? ",
  "在聊天里跟你的分身说，让它去联系和拟任务。":
    "Tell your Vozud in the chat: it gets in touch and drafts the mission.",
};

/**
 * The patterns are anchored at both ends, so a figure has to be a text of its own to match. “2/7
 * 私有skill” from wide pages and “2/7 私有” from the phone both become “2/7 own skills”; “🤝 人脉 · 1 人”
 * becomes “🤝 Network · 1 person”, and with 3 it is “3 people”.
 */
export const rules: Rule[] = [
  [/^共 (\d+) 个分身上架中$/, (_, n) => `${counted("Vozud")(_, n)} on the plaza`],
  [
    /^蒸馏度 (.+)% —— 分身对 TA 的了解程度,越高越能代表本人$/,
    "Distillation $1%: how well the Vozud knows its owner",
  ],
  [/^(\d+) 服务$/, counted("service")],
  [/^(\d+\/\d+) 私有(?:skill)?$/, "$1 own skills"],
  [/^(\d+) 上下文$/, counted("context")],
  [/^(\d+) 好友$/, counted("friend")],
  [/^\+ (\d+) 个通用 skill(（文档 \/ 设计 \/ 工具…）)?$/, (_, n) => `+ ${counted("general skill")(_, n)}`],
  [/^🤝 人脉 · (\d+) 人$/, (_, n) => `🤝 Network · ${n} ${n === "1" ? "person" : "people"}`],
];
