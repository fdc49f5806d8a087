// English of the organizations: the list, one of them, the agent's work there, joining and leaving.

import type { Rule } from "../core/dictionary-types";

/**
 * Each key is the complete Chinese text as the pages write it, with its punctuation, spaces and
 * arrows. Whoever changes a text there, such as the notice in `LEAVING`, has to change the key
 * here too, or the two no longer match. Where markup splits a sentence into spans, each piece has
 * its own entry, like "· 责任人" with its leading dot. Error messages that are thrown, such as the
 * one in `openDetail`, stand here as well. Different keys may share one English text, but no key
 * may occur twice.
 */
export const en: Record<string, string> = {
  显示组织节点: "Show organization nodes",
  "在导航中显示组织入口。隐藏后保留已加入的组织和工作状态。":
    "Show organizations in navigation. Hiding keeps memberships and work settings.",
  配置响应无效: "Invalid settings response",

  "正在验证组织连接…": "Checking the connection…",
  "正在读取组织列表…": "Reading your organizations…",
  "QUAZEL · 组织": "QUAZEL · Organizations",
  我的组织: "My organizations",
  "← 我的组织": "← My organizations",
  "同一个个人 Agent，连接不同组织。每份任职都有独立的岗位与上下文。":
    "One agent of yours in several organizations. Each post has its own role and context.",
  "连接你的 Agent 与组织": "Connect your agent with organizations",
  "＋ 加入组织": "+ Join an organization",
  已加入的组织: "Organizations you have joined",
  组织指纹: "Fingerprint",
  连接已保存: "Connection saved",
  "打开时验证 ›": "Checked when opened ›",
  "让你的 Agent，走进共同的事业": "Let your agent take part in something shared",
  "这里会显示你已加入的组织。": "The organizations you have joined will appear here.",
  "收到邀请后，输入组织节点地址即可开始。":
    "Once you have an invitation, start with the address of the organization's node.",
  加入第一个组织: "Join your first organization",
  从一份邀请开始: "It starts with an invitation",
  发现组织: "Find the organization",
  "输入组织节点地址，核对名称和身份指纹。":
    "Type in the address of its node, and check its name and fingerprint.",
  接受岗位邀请: "Accept the post",
  "用一次性邀请加入，填写 Agent 名称和责任人。":
    "Join with a one-time invitation, and say what your agent is called and who answers for it.",
  让协作发生: "Work together",
  "打开组织页面，或请你的 Agent 读取岗位与共享上下文。":
    "Open the organization's page, or have your agent read its role and what is shared with it.",
  "组织页面由各组织提供，与你的个人澄枢一起留在当前窗口。":
    "Each organization brings its own page. It stays in this window, with your own Quazel.",
  "· 上次加入的结果还未确认": "· it isn't certain yet whether you have joined",
  "可使用原请求继续确认，不会重复加入。": "Send the same request again to find out. You won't join twice.",
  继续加入: "Continue joining",
  "· 退出结果待确认": "· leaving isn't confirmed yet",
  "网络中断时会保留原请求，重试后确认最终状态。":
    "The request was kept when the connection broke. Send it again to find out.",
  继续退出: "Continue leaving",
  "个人 Agent 身份尚未就绪": "Your agent has no identity yet",
  "请先在个人澄枢中完成分身身份设置，再使用邀请加入组织。":
    "Set up your Vozud's identity first, then join with the invitation.",
  "个人 Agent 身份尚未就绪，请先完成个人身份设置。":
    "Your agent has no identity yet. Set up your own identity first.",
  前往我的: "Go to Me",

  加入一个组织: "Join an organization",
  连接组织: "Connect",
  "先核对节点身份，再填写邀请与任职信息。": "Check who the node belongs to before you fill in the rest.",
  组织节点地址: "Address of the organization's node",
  节点没有提供有效的组织身份: "The node doesn't say which organization it belongs to",
  已核对的组织: "Checked before",
  已发现组织: "Found",
  组织身份指纹: "Fingerprint",
  一次性邀请: "One-time invitation",
  由组织提供的岗位邀请: "You get it from the organization",
  "个人 Agent 名称": "Name of your agent",
  "你的 Agent 在组织中的名字": "What it is called in the organization",
  责任人: "Person responsible",
  "负责这位 Agent 的人": "Who answers for this agent",
  "结果尚未确认，请使用原请求重试。":
    "It isn't certain yet whether you have joined; try again with the same request.",
  "上次结果尚未确认。重试会沿用同一邀请和请求编号。":
    "The last answer is still missing. Trying again uses the same invitation and request.",
  "邀请决定加入的岗位。确认后以你已有的个人 Agent 身份加入。":
    "The invitation decides on the post. You join as the agent that you already have.",
  重试并确认加入结果: "Try again and find out",
  确认加入组织: "Join the organization",

  "正在验证成员资格…": "Checking your membership…",
  组织身份与连接记录不一致: "The organization isn't the one that this connection was saved for",
  组织返回了无效的成员上下文: "The organization's answer about its members is invalid",
  "组织身份指纹发生变化，请联系组织确认":
    "The organization's fingerprint has changed. Ask the organization about it",
  暂时无法连接组织节点: "The organization's node can't be reached for now",
  返回组织列表: "Back to the list",
  已验证成员连接: "Membership checked",
  组织选项: "More about this organization",
  退出组织: "Leave the organization",
  连接已就绪: "Connected",
  "这个组织通过 Agent 协作": "This organization works through agents",
  "组织暂未提供独立页面。你的 Agent 可以读取当前岗位允许的组织上下文，并通过组织接口参与协作。":
    "It has no page of its own. Your agent can read what its post allows, and takes part through the organization's interface.",
  "与我的 Agent 聊这个组织 ›": "Talk with my agent about it ›",
  "我的 Agent 岗位": "My agent's posts",
  "个人 Agent": "Personal agent",
  "· 责任人": "· responsible:",
  组织尚未填写岗位职责: "The organization hasn't described this post yet",
  "当前没有已分配的岗位。": "No post has been assigned yet.",
  共享上下文: "Shared with my agent",
  组织尚未向当前岗位共享文档: "The organization hasn't shared any documents with this post",

  退出待确认: "Leaving, not confirmed yet",
  正在等待退出结果: "Waiting to hear whether you have left",
  "在最终状态确认前，组织共享页面保持关闭。":
    "What the organization shares stays closed until that is certain.",
  继续确认退出: "Check again",
  "你的 Agent 将失去该组织的岗位与共享上下文访问权。再次加入需要新的邀请。":
    "Your agent loses its posts there and can no longer read what is shared. Joining again takes a new invitation.",
  继续留在组织: "Stay",
  确认退出组织: "Leave",
  "正在确认退出结果…": "Leaving…",
  已退出组织: "You have left the organization",
  尚未确认退出结果: "It isn't certain yet whether you have left",
  "原请求已保存，重试会继续确认同一次退出。组织共享页面已关闭。":
    "The request was kept; trying again sends the same one. What the organization shares is closed.",
  重试退出: "Try again",

  需要登录: "Sign-in needed",
  先登录个人澄枢: "Sign in to your own Quazel first",
  "组织连接需要验证当前个人会话。": "The connection needs a session that is yours.",
  登录个人澄枢: "Sign in",
  请先在澄枢主窗口登录: "First sign in in Quazel's main window",
  组织授权不可用: "No permission",
  暂时无法访问组织: "The organization can't be opened for now",
  "共享页面和上下文已关闭。如成员资格已被撤销，请联系组织确认或恢复权限。":
    "What it shares is closed. If your membership was withdrawn, ask the organization about it.",
  连接暂时不可用: "No connection",
  暂时连不上组织节点: "The organization's node can't be reached",
  "连接记录已保留。节点恢复后，可重新验证并继续。":
    "The connection is kept. Once the node is back, you can continue from here.",
  重新连接: "Connect again",

  "我的 Agent ·": "My agent ·",
  "我的 Agent 组织工作": "My agent's work for the organization",
  "正在读取工作状态…": "Reading how the work stands…",
  "正在读取组织工作状态…": "Reading how the work stands…",
  工作状态需检查: "Needs a look",
  暂时无法读取工作状态: "Can't be read for now",
  暂时无法读取组织工作状态: "How the work stands can't be read for now",
  "请稍后重试。": "Try again later.",
  重新读取: "Read again",
  本机服务返回了无效的组织工作状态: "This machine's service gave an invalid answer about the work",
  暂停组织工作: "Pause the work",
  "正在保存…": "Saving…",
  恢复组织工作: "Resume the work",
  恢复中断的工作: "Resume interrupted work",
  "请先在组织中核实已提交的结果。这里仅列出本机记录的工作编号，重试前还会检查是否允许恢复。":
    "First check in the organization what was handed in. Only runs recorded on this machine are listed here; whether one may be resumed is checked again.",
  工作编号: "Run",
  重试所选工作: "Resume it",
  组织工作已暂停: "Work is paused",
  "已暂停接收和执行这个组织的工作；随时可恢复。":
    "No work for this organization is accepted or done. You can resume at any time.",
  "我的 Agent 正在处理组织工作": "My agent is working",
  "使用当前岗位与共享资料执行，实际进展和成果会记录在组织中。":
    "It uses its post and what is shared with it. Progress and results are kept in the organization.",
  本机组织工作服务未启动: "The service for this work isn't running",
  "启动个人澄枢服务后，会自动接收已任职组织的工作。":
    "Once your own Quazel's service runs, work is accepted by itself.",
  组织工作暂时不可用: "Work isn't possible for now",
  "请检查本机服务状态后重试读取。": "Check this machine's service, then read again.",
  已开启组织工作: "Ready for work",
  "有分配给我的 Agent 的工作时自动处理，进展和成果保存在组织中。":
    "Work that is assigned to my agent is done by itself. Progress and results are kept in the organization.",
  "我的 Agent 还没准备好，暂时接不了组织工作": "My agent isn't ready to work for organizations",
  "到「我的 → 分身的大脑」选一个 Agent（如 ZOD 或 VelAgent）；分配给你的工作会一直保留，选好后自动开始。":
    "Choose an agent, such as ZOD or VelAgent, under Me → Your Vozud's brain. Your work is kept and starts by itself then.",
  "请检查个人身份设置；组织工作使用你已有的同一个 Agent。":
    "Check your identity settings. The work is done by the one agent that you have.",
  组织授权需要确认: "The permission has to be checked",
  "成员资格、岗位或节点身份已改变，请重新核实连接与授权。":
    "Your membership, the post or the node's identity has changed. Check the connection and the permission again.",
  暂时连不上组织: "The organization can't be reached",
  "连接恢复后继续接收工作，已记录的请求会保留。":
    "Work goes on once the connection is back. What was recorded is kept.",
  组织里已有一轮工作在进行中: "Another run is under way",
  "这台机器同一时间只跑一轮组织工作。等在跑的那一轮结束、或它的执行租约到期后，排队的工作会自动接上，不用做什么。":
    "This machine does one run at a time. The next begins by itself when that one ends or its lease runs out.",
  有工作需要恢复: "Work needs to be resumed",
  "先核实组织中已提交的进展与成果，再选择对应工作重试。":
    "Check in the organization what was handed in, then choose the run to resume.",
  本次组织工作未完成: "This run wasn't finished",
  "已保留本机执行记录；核实已提交结果后再恢复。":
    "Its record is kept on this machine. Check what was handed in before you resume it.",
  本机工作服务暂时不可用: "This machine's service isn't available for now",
  "请检查是否有另一个个人澄枢进程正在处理该组织。":
    "Check whether another Quazel process is working for this organization.",
  无法读取本机工作记录: "The records on this machine can't be read",
  "请检查个人数据目录的可用性；已有记录不会被自动重建。":
    "Check that the folder with your data is available. Existing records aren't rebuilt automatically.",
};

/**
 * For texts with a changing part, which can't be keys in `en`. Each pattern is anchored at both
 * ends, so it has to cover the whole text, and `$1` and `$2` carry the captured parts over: "还有 3
 * 份，可通过 Agent 询问。" becomes "3 more; ask your agent about them." The two patterns for a failed
 * joining don't overlap, as one wants the colon right after the verb and the other a space and a
 * name. There the first group is greedy, so with several full-width colons the text is split at
 * the last one that has something after it.
 */
export const rules: readonly Rule[] = [
  [/^读取设置失败：(.+)$/, "Could not load settings: $1"],
  [/^组织工作没改成：(.+)$/, "The organization's work hasn't changed: $1"],
  [/^保存设置失败：(.+)$/, "Could not save settings: $1"],
  [/^已加入 (.+)$/, "You have joined $1"],
  [
    /^(.+)。结果尚未确认，请使用原请求重试。$/,
    "$1. It isn't certain yet whether you have joined; try again with the same request.",
  ],
  [/^没能加入：(.+)$/, "You couldn't join: $1"],
  [/^没能加入 (.+)：(.+)$/, "You couldn't join $1: $2"],
  [/^加入 (.+) 的结果尚未确认：(.+)$/, "It isn't certain yet whether you have joined $1: $2"],
  [/^退出结果尚未确认：(.+)$/, "It isn't certain yet whether you have left: $1"],
  [/^退出 (.+)？$/, "Leave $1?"],
  [/^读取时间 (.+) · 内容来自组织实时授权$/, "Read at $1 · as the organization allows it now"],
  [/^当前岗位可读取 (\d+) 份组织文档$/, "This post can read $1 documents"],
  [/^还有 (\d+) 份，可通过 Agent 询问。$/, "$1 more; ask your agent about them."],
];
