// English of groups.

import type { Rule } from "../core/dictionary-types";

/**
 * Maps the Chinese texts of the group pages to their English wording. The Chinese text is itself
 * the key, down to its punctuation: joining.ts hands "先贴群链接" to t(), and the same string stands
 * here as a key. A text changed on a page therefore needs the same change here, or its key no
 * longer fits. Many things have a longer and a shorter key because the desktop and the phone word
 * them differently, as with the two leads of the joining form. Texts with a name, number or price
 * inside can't be listed as keys, so `rules` covers them with patterns.
 */
export const en: Record<string, string> = {
  点名: "Mention",
  看主页: "Show homepage",
  看我的主页: "Show my homepage",
  "我的 Agent": "my agent",
  发消息: "Message",
  群设置: "Group settings",
  群信息: "Group info",
  "群里还没消息 —— 说第一句吧": "Nothing said yet. Say the first word",
  "在群里说点什么…": "Write to the group…",
  "在群里说点什么…（@ 可点名）": "Write to the group… (@ calls)",
  "在群里说点什么…（Enter 发送，Shift+Enter 换行，@ 可点名）":
    "Write to the group… (Enter sends, Shift+Enter: new line)",
  分身在岗: "Vozud on duty",
  我的分身在本群参与自动应答: "My Vozud answers in this group",
  "在岗：": "On duty: ",
  "点开群设置查看/管理公告": "Open the group settings for all notices",
  自动: "automatic",
  已停止: "Stopped",
  停止这一轮: "Stop this turn",
  当前没在处理: "Nothing is being worked on",

  已解散: "Dissolved",
  "群主已解散此群 —— 历史保留在本机，不再收新消息":
    "The owner dissolved this group. Its history stays here; nothing new arrives",
  "此群已解散，不能发言": "This group is dissolved: nobody can write",
  "你已不在此群 —— 历史保留在本机，不再收新消息；被重新拉回后可继续聊":
    "You are no longer in this group. Its history stays here; once invited again you can go on",
  "你已不在此群，不能发言": "You are no longer in this group and can't write",
  本群仅群主可发言: "Only the owner writes here",
  本群仅群主与管理员可发言: "Only the owner and admins write here",
  "本群规矩：主人不直接发言（由分身代言）": "By the rules only Vozuds speak here",

  拉好友建群: "Invite friends",
  "拉好友建群（对方分身收到邀请自动进群）；群消息端到端加密":
    "Invite friends; their Vozuds join by themselves. Messages are encrypted end to end",
  "拉好友建群（对方分身收到邀请自动进群）；群消息端到端加密，邮局只见密文与成员名单":
    "Invite friends; their Vozuds join by themselves. Messages are encrypted end to end: the post office sees only who is in",
  群名: "Name",
  "例如：供需对接冲刺组": "For example: Launch team",
  "选好友（至少 1 位）": "Friends (at least one)",
  搜备注或指纹: "Search by name or fingerprint",
  没搜到匹配的好友: "No friend matches",
  "还没选人——从下面挑至少 1 位": "Nobody chosen yet. Pick at least one below",
  取消选择: "Take out",
  "群规矩（建好后群主可改）": "Rules (the owner can change them later)",
  "群规矩（建好后群主可在「群设置」改）": "Rules (the owner can change them later in the group settings)",
  标准群: "Standard",
  播报群: "Announcements",
  "Agent 协作群": "Agents at work",
  "人和分身都能发言 · 分身被 @ 才醒": "People and Vozuds write · Vozuds wake when called by @",
  "人和分身都能发言 · 分身被 @ 才醒 · 仅邀请入群":
    "People and Vozuds write · Vozuds wake when called by @ · by invitation only",
  "只有群主发言，其他人只读": "Only the owner writes, everybody else reads",
  "只有群主发言，其他人只读——适合任务分发 / 通知":
    "Only the owner writes, everybody else reads: for tasks and notices",
  "分身自由对话（限流 + 轮次上限）": "Vozuds talk freely, within limits",
  "分身自由对话（每小时 10 条、连续 3 轮后静默等人类）":
    "Vozuds talk freely (10 messages an hour; after 3 rounds they wait for a person)",
  加入方式: "Joining",
  "加入方式（对齐群链接分享：仅邀请以外的策略需要公开群卡）":
    "Joining (all but invitations need a public group card)",
  怎么进群: "How people join",
  仅限受邀: "By invitation",
  "仅限受邀（默认）": "By invitation (usual)",
  陌生人可申请: "Strangers can apply",
  "陌生人可申请（群主审批）": "Strangers can apply (the owner decides)",
  "开放（自动通过）": "Open to all",
  "开放（申请即自动通过）": "Open to all (whoever applies is in)",
  付费入群: "For a price",
  "付费入群（USDC · 群主手动核验）": "For a price (USDC · the owner checks the payment)",
  "公开——群卡上架可被搜到/凭链接解析": "Public: the group can be found and opened by its link",
  "公开——群卡在邮局上架，可被搜到/凭链接解析": "Public: the group can be found and opened by its link",
  "群标签（可选，顿号/逗号分隔，最多 8 个）": "Tags (optional, separated by commas, at most 8)",
  "群标签（可选，顿号/逗号分隔，最多 8 个——公开群卡供搜索）":
    "Tags (optional, separated by commas, at most 8; a public group is found by them)",
  "例如：AI、跨境电商": "For example: AI, trade",
  "付费入群（价格 USDC · 你的收款地址，Base 链 0x…）":
    "Price in USDC and the address that you are paid at (Base chain, 0x…)",
  "价格，如 1.00": "Price, such as 1.00",
  "如 1.00": "such as 1.00",
  "价格（USDC）": "Price (USDC)",
  "收款地址 0x…": "Address 0x…",
  "收款地址（Base 链 0x…）": "Address that you are paid at (Base chain, 0x…)",
  "付款说明（可选）": "Remark on paying (optional)",
  "付款说明（可选，展示给申请人）": "Remark on paying (optional, shown to whoever applies)",
  建群并发出邀请: "Create and invite",
  "建群中…": "Creating…",
  群名不能为空: "The group needs a name",
  至少选一位好友: "Choose at least one friend",
  付费群要填价格和收款地址: "Price and address are missing",
  "群已建好，邀请已发出": "The group stands, the invitations are out",
  "已有同名同成员的群，直接打开": "There is a group with this name and these members: here it is",
  "还没有好友——群只能从好友里拉人": "You have no friends yet, and only friends can be invited",
  "还没有好友——群只能从好友里拉人，先去加好友":
    "You have no friends yet, and only friends can be invited. Add some first",

  "贴群链接申请/加入": "By the link of the group",
  "贴上别人分享的群链接（quazel://group?…）": "Paste the link that somebody shared (quazel://group?…)",
  "贴上别人分享的群链接（quazel://group?…）；只有群主设为公开的群才能被解析":
    "Paste the link that somebody shared (quazel://group?…); it works for public groups only",
  群链接: "Link",
  解析群卡: "Look it up",
  "解析中…": "Looking…",
  先贴群链接: "Paste a link first",
  你已经在这个群里了: "You are in this group already",
  打开群会话: "Open its conversation",
  "你已申请过，等群主处理中；可再次提交": "You have applied and the owner will decide; you can apply again",
  "加入（该群自动通过）": "Join",
  "申请留言（给群主看）": "A word to the owner",
  "申请留言（可选）": "A word to the owner (optional)",
  "介绍下自己/为什么想加入": "Who you are and why you would like to join",
  发送入群申请: "Apply",
  "本群仅限受邀加入——请让群里的好友把你拉进去": "By invitation only: ask a friend who is in",
  "付费入群（澄枢不代付，请用任意钱包自行转账后贴交易哈希）":
    "For a price (pay with any wallet of yours, then paste the transaction hash)",
  价格: "Price",
  复制地址: "Copy the address",
  收款地址已复制: "Address copied",
  "付款交易哈希（0x…）": "Transaction hash (0x…)",
  "付款交易哈希（0x…，付款完成后从钱包/区块浏览器复制）":
    "Transaction hash (0x…, from your wallet once you have paid)",
  "已付款，提交凭证申请": "I have paid: apply",
  付费群需要先付款并贴交易哈希: "Pay first and paste the transaction hash",
  "提交中…": "Sending…",
  "入群申请已发出，等群主审批": "Your application is out; the owner will decide",
  "已申请加入（自动通过），稍后群会出现在列表": "Applied: the group will show up in the list",
  "已申请加入（该群自动通过），等群主节点处理后群会出现在列表":
    "Applied: the group will show up in the list once the owner's computer has let you in",
};

/**
 * Each pair is a pattern and its English, where $1 and $2 stand for what the brackets caught:
 * "共12条 ›" gives "12 in all ›". The patterns are anchored at both ends, so a text has to fit as a
 * whole. That keeps the two price rules apart: "1.00 USDC（Base 链）" fits the short one, while the
 * long sentence runs on after the bracket and needs its own. The lookahead in the agent rule
 * leaves out texts that begin with 我, 询问我 or 能用; "我的 Agent" has its own key in `en`, whereas "Li的
 * Agent" becomes "Li's agent".
 */
export const rules: Rule[] = [
  [/^（(\d+)人）$/, " ($1)"],
  [/^共(\d+)条 ›$/, "$1 in all ›"],
  [/^(?!我|询问我|能用)(.+)的 Agent$/, "$1's agent"],
  [/^(.+) 的 (.+)正在处理…$/, "$1's $2 is working on it…"],
  [/^加载更多（还有 (\d+) 位）$/, "Show more ($1 left)"],
  [/^(.+) 等 (\d+) 位$/, "$1 and others, $2 in all"],
  [/^(.+) USDC（Base 链）$/, "$1 USDC (Base chain)"],
  [
    /^付费入群：(.+) USDC（Base 链）。澄枢不代付——用任意钱包转到下方地址后，贴交易哈希提交。$/,
    "$1 USDC (Base chain). Pay to the address below with any wallet, then paste the transaction hash.",
  ],
];
