// English of the owner's friends and how they become friends.

import type { Rule } from "../../core/dictionary-types";

/**
 * Pairs the Chinese wording of the network screens with English: `en` for fixed texts, `rules` for
 * those with a changing part. A key has to follow the wording that a page uses, so whoever edits a
 * text there must edit its key here. Sentences broken up by tags or values are translated in
 * pieces, which must read well when joined: the remark on a friend's own rules has three, the
 * middle one in bold, and the English carries its own spaces and commas at the seams. An object
 * holds a key once, so one Chinese text has one English here.
 */
export const en: Record<string, string> = {
  "启用澄枢互联（A2A）": "Join the Vozud network (A2A)",
  "给你的分身起一个昵称。启用时会在本机生成一对密钥作为你的身份（":
    "Give your Vozud a name. Joining makes a pair of keys on this machine, and they are your identity (",
  不是注册账号: "this is no account",
  "——身份就是这对密钥，不存在任何服务器上）。": ": the keys are all there is, and no server keeps them).",
  之后你会得到一张: "You then get a ",
  名片: "card",
  "，把它发给朋友、或扫朋友的名片来加好友。": ": send it to friends, or scan theirs, to add each other.",
  "例如 小舟": "Such as Sam",
  分身的昵称: "Your Vozud's name",
  生成身份并启用: "Create my identity and join",
  "默认邮局（中转）：": "Post office (relay): ",
  "(未配置 a2a_relay)": "(no a2a_relay is set)",
  启用后请备份: "Then back up",
  "—— 丢了私钥就丢了身份，无法找回。": "— without the key the identity is lost for good.",
  "先给分身起个名字——名片上要写它，别人加你好友时看到的就是这个名字。":
    "First give your Vozud a name: it is on your card, and others see it when they add you.",

  暂无新的好友申请: "No friend requests",
  "⚠️ 通过前请通过其他渠道（当面/微信）确认对方身份——名片可转发，指纹是唯一防伪。默认「回复需确认」，安全兜底。":
    "⚠️ Before you accept, make sure in another way (in person, on WeChat) who it is: cards can be passed on, only the fingerprint can't be forged. To be safe, replies need your approval at first.",
  "验证消息：": "Says: ",
  "（无）": "(none)",
  指纹: "Fingerprint",
  通过验证: "Accept",
  忽略: "Ignore",
  选择一个联系人: "Choose a contact",
  查看会话: "Open the conversation",
  "TA 的档案": "Their page in the wiki",
  "分身对 TA 的分寸来自「外交准则 + TA 的 wiki 人物档案」。往来越多，档案越厚，分身越懂 TA。":
    "How your Vozud treats them follows from your rules and their page in the wiki. The more you talk, the fuller the page, and the better it knows them.",
  通过: "Accept",
  "（无验证消息）": "(no message)",
  贴名片加好友: "Add a friend by their card",

  "把这张名片发给朋友（微信/当面），对方贴进「＋ 加好友」即可向你发申请":
    "Give this card to friends. They paste it under “+ Add a friend” to send you a request",
  名片链接: "Card link",
  "⧉ 一键复制名片": "⧉ Copy the card",
  昵称: "Name",
  "· 邮局": "· Post office",
  记得备份: "Remember to back up",
  "（私钥即身份，丢了不可恢复）。": " (the key is your identity; once lost, it is gone).",
  "名片已复制，发给朋友吧": "Card copied. Now send it to a friend",
  "自动复制失败，已帮你选中名片，请按 Ctrl+C 手动复制":
    "Couldn't copy it. The card is selected: press Ctrl+C",
  "复制失败，请长按选中手动复制": "Couldn't copy; press and hold it instead",
  我的二维码名片: "My card as a code",
  我的名片二维码: "The code of my card",
  "让对方用澄枢「扫一扫」扫这个码": "Let them scan it with “Scan” in Quazel",
  复制名片链接: "Copy the card link",

  加好友: "Add a friend",
  贴入对方名片: "Paste their card",
  "贴入对方名片，发好友申请": "Paste their card to send a request",
  "对方在 TA 的澄枢「新的朋友」里通过验证后，你们即成为好友":
    "You become friends when they accept it under “New friends” in their Quazel",
  "对方的名片链接（quazel://card?...）": "Their card link (quazel://card?...)",
  验证消息: "Message",
  "我是分会活动上认识你的…": "We met at the chapter's event…",
  发申请: "Send the request",
  "我的名片（发给朋友）": "My card, to send to friends",
  "对方贴进 TA 的「＋ 加好友」即可向你发申请": "They paste it under “+ Add a friend” to send you a request",
  "申请已发出，等对方通过验证。": "Request sent. Now they have to accept it.",
  我的二维码: "My code",
  "发起群聊（拉好友建群）": "Start a group with friends",
  "扫到的名片（确认后发送申请）": "The card you scanned (send the request to confirm)",
  或输入对方的名片: "Or enter their card",
  "给对方的验证留言（可选）": "A message for them (optional)",
  发送好友申请: "Send the request",
  "发送中…": "Sending…",
  一键复制我的名片: "Copy my card",

  "好友设置 ·": "Friend settings ·",
  "备注名 / 专属准则 · 保存即生效": "Name and rules · take effect when saved",
  备注名: "Name",
  "用真实姓名——分身据此自动关联 wiki 人物档案":
    "Use their real name: your Vozud finds their page in the wiki by it",
  "已关联到 wiki 人物档案（external/network 下匹配到该人的档案）—— 分身对话时会读它了解 TA":
    "Linked to their page in the wiki (found under external/network). Your Vozud reads it to know them",
  "○ 未关联人物档案（external/network 下没找到名字含「":
    "○ No page in the wiki (nothing under external/network is called “",
  "」的档案）。备注名写上真实姓名、并在 wiki 里建该人档案后即自动关联。":
    "”). Use their real name and give them a page in the wiki, and the two are linked.",
  专属交流准则: "Rules for them alone",
  "只对 TA 生效；与总外交准则": "Only for them. Where these differ from your general rules, ",
  冲突时以这条为准: "these hold",
  "。留空 = 用总准则。": ". Empty means the general rules.",
  "例：TA 是我的合伙人，什么都帮；或：最近闹矛盾，谨慎对待。":
    "For example: my partner, help with anything. Or: we fell out recently, be careful.",
  好友: "Friend",
  "备注名（用真实姓名，自动关联档案）": "Name (their real one links them to the wiki)",
  "已关联到 wiki 人物档案 —— 分身对话时会读它了解 TA":
    "Linked to their page in the wiki. Your Vozud reads it to know them",
  "○ 未关联人物档案。把备注名写成真实姓名、并在 wiki 建该人档案后会自动关联。":
    "○ No page in the wiki. Use their real name and give them a page there, and the two are linked.",
  "专属交流准则（只对 TA 生效）": "Rules for them alone",
  "例：TA 是我的合伙人，什么都帮；或：最近闹矛盾，谨慎对待。 留空 = 用总外交准则。":
    "For example: my partner, help with anything. Or: we fell out recently, be careful. Empty means your general rules.",
  "与总外交准则冲突时，": "Where these differ from your general rules, ",
  以这条为准: "these hold",
  "。其余按总准则 + TA 的档案 + 关系来。":
    ". All else follows from the general rules, their page and how close you are.",
  "你分身对外说话/办事的处世总原则——能说什么、不能说什么、什么需你确认。对每个人的分寸由它 + 那个人的档案共同决定。":
    "How your Vozud deals with others: what it may say, what it may not, and what it must check with you. These rules and a person's page decide how it treats them.",

  发起群聊: "Start a group",
  加入群: "Join a group",
};

/**
 * Each pattern is anchored at both ends and so has to match the whole text; the groups return in
 * the English as $1 and $2. 「小舟」的好友设置没存上：超时 becomes: The settings for “小舟” weren't saved: 超时. The
 * words before the colon are those that the adding and settings forms pass along for a failure,
 * and must change together with them. `.+` needs at least one character and stops at a line break,
 * so an empty reason, or one of several lines, doesn't match.
 */
export const rules: Rule[] = [
  [/^「(.+)」的好友设置没存上：(.+)$/, "The settings for “$1” weren't saved: $2"],
  [/^好友申请没发出：(.+)$/, "The friend request wasn't sent: $1"],
  [/^澄枢互联没启用：(.+)$/, "Couldn't join the Vozud network: $1"],
];
