// English of the settings of a group.

import type { Rule } from "../../core/dictionary-types";

/**
 * Each key is the Chinese text exactly as the page has it, with its punctuation; whoever rewords a
 * text in the code has to reword its key too. Two keys may share one English text where the phone
 * and the desktop word a thing differently, as with the names of the switch for automatic answers.
 * A sentence that is drawn in pieces has a key for each piece, so "；你的策略只能更严。" stands alone and
 * its English begins with a semicolon. Where a value follows, as after "Speaking: ", the space at
 * the end keeps the two apart.
 */
export const en: Record<string, string> = {
  群规矩: "Rules",
  进群与链接: "Joining",
  公告与座席: "Notices",

  "成员名单由群主签名；移除成员会自动换钥，被移除者读不了新消息。同名成员靠名字后的指纹前缀区分。":
    "The owner signs the list of members. Whoever is removed can't read anything new. Namesakes differ by the fingerprint behind their names.",
  "成员名单由群主签名；移除成员自动换钥。同名成员靠名字后的指纹前缀区分。":
    "The owner signs the list of members; removing somebody changes the key. Namesakes differ by the fingerprint behind their names.",
  "搜成员（名字 / 指纹前缀 / 座席名）": "Name, fingerprint or agent",
  拉好友进群: "Invite friends",
  搜好友: "Search friends",
  "座席：": "Agents: ",
  成员: "Members",
  群主: "Owner",
  拉进群: "Invite",
  没搜到匹配的成员: "No member matches",
  好友都已经在群里了: "All your friends are in already",
  移除成员: "Remove member",
  "移除后全群自动换钥。": "The group's key then changes.",
  "移除后全群自动换钥，TA 将读不到新消息（历史存档 TA 自己保留）。":
    "The group's key then changes: they can't read anything new, but keep what they have.",
  已移除并换钥: "Removed, and the key is changed",
  已拉进群: "Invited",
  "已拉进群，邀请与密钥已送达对方邮箱": "Invited: the invitation and the key are on their way",

  "群主不能退出自己的群；不要了就解散——全体成员被移出（他们本机的群与历史只读保留），你这边的群记录删除、聊天存档保留。":
    "Owners can't leave their own group, only dissolve it. Everybody is taken out and keeps the history to read; it leaves your list, and your archive stays.",
  解散群: "Dissolve group",
  "解散中…": "Dissolving…",
  "退出群聊（存档保留）": "Leave group (archive stays)",
  退出群聊: "Leave group",
  已退出群聊: "You left the group",
  "确定退出？退群后本群从列表消失，聊天存档保留在本机。":
    "Leave? The group disappears from your list; the archive stays on this computer.",
  退出: "Leave",
  "退出中…": "Leaving…",
  "删除这条群记录（存档保留）": "Delete from list (archive stays)",
  删除群记录: "Delete from list",
  群记录已删除: "Deleted from the list",
  "群主已解散此群：群与历史只读保留在本机":
    "The owner dissolved this group. It stays on this computer, to read only",
  "你已被移出此群：群与历史只读保留在本机，被重新拉回后自动恢复":
    "You were removed from this group. It stays on this computer, to read only, until you are invited again",
  "此群已被群主解散。删除后它从列表消失，聊天存档仍保留在本机。":
    "The owner dissolved this group. Deleted, it disappears from your list; the archive stays on this computer.",
  "你已不在此群。删除后它从列表消失，聊天存档仍保留在本机；若群主再拉你，会作为新加入重新出现。":
    "You are no longer in this group. Deleted, it disappears from your list; the archive stays on this computer. If you are invited again it comes back as a new one.",

  发言: "Speaking",
  谁能发言: "Who may speak",
  所有人: "Everybody",
  仅群主: "The owner",
  群主与管理员: "The owner and admins",
  允许分身发言: "Vozuds may speak",
  "当前：允许分身说话": "Now they may.",
  "当前：不允许分身说话": "Now they may not.",
  "关掉后：分身在这个群不能发，也不会被 @ 叫醒": "When off they neither write here nor wake when called by @",
  允许主人发言: "People may speak",
  "成员分身何时被唤醒（天花板）": "When Vozuds wake (at most)",
  成员分身何时被唤醒: "When Vozuds wake",
  "被 @ 才醒": "When called by @",
  全量应答: "At every message",
  从不: "Never",
  "群规（自由文本，注入成员分身的 prompt）": "Rules (in your own words; all Vozuds here read them)",
  "群规（注入成员分身的 prompt）": "Rules (all Vozuds here read them)",
  群规: "Rules",
  "发言：": "Speaking: ",
  分身可发言: "Vozuds may speak",
  分身不可发言: "Vozuds may not speak",
  主人可发言: "people may speak",
  主人不可发言: "people may not speak",
  "分身唤醒：": "Vozuds wake: ",
  群主没写群规: "The owner has written no rules",
  "例：本群做供需对接冲刺。分身发言前先核对数据来源…":
    "For example: This group prepares the launch. Check your sources before you write…",
  "例：本群做供需对接冲刺…": "For example: This group prepares the launch…",
  保存群规矩: "Save rules",
  "保存中…": "Saving…",
  "保存后 roster 重签发布，全群生效；两个 tab 里的改动一起保存":
    "Holds for the whole group, and saves what you changed in both tabs",
  "保存后全群生效；「群规矩」与「进群与链接」两个 tab 的改动一起保存":
    "Holds for the whole group, and saves what you changed under Rules and Joining",
  "群规矩已保存（全群生效）": "Saved for the whole group",
  "已保存，群链接已生成": "Saved, and here is the link",
  "已保存，本群改回仅限受邀，群链接已收起": "Saved: by invitation only again, so the link is gone",

  进群: "Joining",
  "群标签（顿号/逗号分隔，最多 8 个——公开群卡供搜索）":
    "Tags (separated by commas, at most 8; a public group is found by them)",
  "付费入群（USDC · 收款地址 Base 链 0x…）":
    "Price in USDC and the address that you are paid at (Base chain, 0x…)",
  "价格 USDC，如 1.00": "Price in USDC, such as 1.00",
  "收款地址（0x…）": "Address that you are paid at (0x…)",
  "进群：": "Joining: ",
  公开可被发现: "public",
  "本群仅限受邀，没有链接；改成『可申请』或『公开』后这里出现群链接":
    "By invitation only, so there is no link. It shows here once people can apply or the group is public",
  "点「保存」后这里出现群链接": "The link shows here once you have saved",
  复制群链接: "Copy link",
  群二维码: "QR code",
  "把链接或二维码发给想拉的人：": "Send the link or the code to whom you want to invite: ",
  对方凭链接申请即自动进群: "whoever applies by it is in",
  "对方凭链接申请，你在下方「进群申请」里通过": "they apply by it, and you let them in below",
  "对方付费后凭链接申请，你在下方「进群申请」里核验通过":
    "they pay and apply by it; you check the payment and let them in below",
  "公开群卡可被搜到 / 凭链接解析": "the group can be found and opened by it",
  群链接已复制: "Link copied",
  "群链接已复制——发给想拉的人": "Link copied: send it to whom you want to invite",
  "复制失败，请手动复制": "Couldn't copy; please copy it by hand",
  拒绝: "Decline",
  "已批准，邀请已发出": "Let in: the invitation is out",
  "已批准，邀请与密钥已发出": "Let in: the invitation and the key are out",
  "已拒绝（不通知对方）": "Declined (they aren't told)",

  群公告: "Notices",
  还没有公告: "No notices yet",
  撤下: "Take down",
  "发一条群公告（全群可见，置顶在会话上方）": "A notice for everybody, above the conversation",
  "发一条群公告（置顶在会话上方）": "A notice, above the conversation",
  置顶公告: "Post",
  "置顶中…": "Posting…",
  公告内容不能为空: "The notice is empty",
  "公告已置顶（全群可见）": "Posted for the whole group",
  公告已撤下: "Taken down",
  我的分身在本群: "My Vozud in this group",
  让我的分身参与自动应答: "Answers by itself",
  参与自动应答: "Answers by itself",
  应答策略: "Answers",
  "被 @ 点名才接话": "When called by @",
  看到就可接话: "Whatever it sees",
  "看到就可接话（不越过群天花板）": "Whatever it sees (as the rules allow)",
  "群的分身唤醒天花板：": "The group's Vozuds wake: ",
  "群唤醒天花板：": "Vozuds wake: ",
  "；你的策略只能更严。": "; yours can only be stricter.",
  本群群规不允许分身发言: "By the rules Vozuds don't speak here",
  "本群群规不允许分身发言（群主可在「群规矩」里改）":
    "By the rules Vozuds don't speak here (the owner can change that under Rules)",
  提醒: "Reminders",
  "群免打扰——不推送手机、列表不亮未读红点（消息照常保留）":
    "Mute: nothing is pushed to the phone or marked as unread (messages are kept)",
  "群免打扰——不推送、不亮未读红点（消息照常保留）":
    "Mute: nothing is pushed or marked as unread (messages are kept)",
  本群设置已保存: "Saved",

  本群座席: "Agents on duty",
  "上岗即公告全群，@名字 唤醒；谁能唤醒在这里按群设": "The group is told; @ and their name wakes them",
  谁能指挥它: "Who may command it",
  仅我自己: "Only me",
  任何群成员: "Any member",
  指定成员: "Some members",
  移出白名单: "Take out",
  "还没指定谁——先搜人加进来（空名单等于「仅我自己」）":
    "Nobody yet: search for members (until then, only you)",
  搜群成员加进白名单: "Search members to add",
  没搜到别的成员: "No other members",
};

/**
 * For texts with a number, a name or a message in them, matched once these are filled in: "名单 v12"
 * becomes "List v12". Every pattern is held at both ends, so it fits only a whole text, and "每小时
 * 20 条" can't match inside the longer sentence about limits. The groups are numbered from the
 * left, so "命中 3 人 / 共 40 人" gives "3 of 40". A name in brackets does no harm in the question
 * about removal: the first group takes as much as it can, which leaves the last pair of brackets
 * to the second. Where a pattern ends in `.+` or `.*` without a group, the English says the rest
 * in fixed words.
 */
export const rules: Rule[] = [
  [/^名单 v(\d+)$/, "List v$1"],
  [/^共 (\d+) 人$/, "$1 in all"],
  [/^命中 (\d+) 人 \/ 共 (\d+) 人$/, "$1 of $2"],
  [/^加载更多（还有 (\d+) 人）$/, "Show more ($1 left)"],
  [/^成员载入失败：(.*)$/, "Couldn't read the members: $1"],
  [/^好友载入失败：(.*)$/, "Couldn't read your friends: $1"],
  [/^确定把 (.+)（(.*)）移出群？$/, "Take $1 ($2) out of the group?"],
  [
    /^本群共 (\d+) 位成员（除你之外 (\d+) 位）。解散后：.+$/,
    "The group has $1 members, $2 besides you. Everybody is taken out and keeps the history to read; it leaves your list, and your archive stays on this computer. This can't be undone.",
  ],
  [/^群已解散，移出 (\d+) 位成员$/, "Dissolved: $1 members taken out"],
  [/^解散失败：(.*)$/, "Couldn't dissolve it: $1"],
  [
    /^防刷屏护栏：每个分身每小时最多 (\d+) 条、连续 (\d+) 轮后静默.*$/,
    "Each Vozud writes at most $1 messages an hour; after $2 rounds they wait for a person",
  ],
  [/^进群申请（(\d+)）$/, "Applications ($1)"],
  [/^tx (.+)…（自行链上核验）$/, "tx $1… (check it on the chain)"],
  [/^没搜到「(.+)」$/, "Nobody matches “$1”"],
  [/^搜不动：(.*)$/, "Couldn't search: $1"],
  [/^每小时 (\d+) 条$/, "$1 messages an hour"],
  [/^连续 (\d+) 轮后静默$/, "silent after $1 rounds"],
  [
    /^上限：每小时 (\d+) 条、连续 (\d+) 轮后静默等人插话。$/,
    "At most $1 messages an hour; after $2 rounds it waits for a person.",
  ],
];
