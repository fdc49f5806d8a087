// English of sharing apps, publishing them, and of what friends share.

import type { Rule } from "../../core/dictionary-types";

/**
 * Holds the English for Chinese phrases as plain data: `en` for fixed wording, `rules` for phrases
 * with a changing part. Where a name or markup interrupts a sentence, each piece has its own
 * entry, and the English pieces must read well together. "📤 把「" becomes "📤 Share “" and "」分享出去"
 * only the closing quotation mark, since the verb has moved in front of the name. Keys that look
 * alike differ in a few characters, as with the two that begin "✅ 已开启", so a change of wording in
 * the interface needs the same change here. TypeScript refuses the same key twice.
 */
export const en: Record<string, string> = {
  "📤 把「": "📤 Share “",
  "」分享出去": "”",
  "两种分享方式，互不影响、随时可关：":
    "Two ways to share. Each works by itself and can be ended at any time:",
  "= 好友凭身份访问实时数据；": "= friends sign in as themselves and see the live data;",
  "= 任何人打开公开链接即可访问（展示 + 引流）。": "= anybody with the public link can open it.",
  "🏢 发布到组织": "🏢 Publish to an organization",
  "界面 + 当前数据托管在组织节点 · 电脑关了链接照样开 · 组织里所有人可见":
    "The interface with its present data, kept by the organization · opens while your computer is off · every member can see it",
  "应用每跑完一轮，会自动把最新数据再推一次": "After each run of the app its latest data goes there again",
  这个应用暂不能发布到组织: "This app can't be published to organizations yet",
  "你还没加入任何组织 ·": "You aren't in any organization ·",
  去加入: "join one",
  未发布: "Not published",
  发布: "Publish",
  更新: "Update",
  取消发布: "Withdraw",
  复制链接: "Copy link",
  上次自动更新失败: "the last automatic update failed",
  "正在打包并发布到组织…": "Packing the app and publishing it to the organization…",
  已从组织取消发布: "Withdrawn from the organization",
  已复制链接: "Link copied",

  "🌐 公开分享": "🌐 Public link",
  "公开链接 = 应用全页 + 安装引导 · 随时可关":
    "The whole app, with a guide to install it · can be closed at any time",
  "提示：上架应用广场后，访客装好澄枢即可一键获得此应用":
    "Once the app is on the market, visitors who install Quazel get it with one click",
  "未开启 · 开启后生成公开链接，任何人无需登录即可访问应用":
    "Off · when it is on, anybody with the link can open the app without signing in",
  开启公开分享: "Make a public link",
  先开启远程访问: "Switch on remote access first",
  "✅ 已开启 · 任何人打开下面的链接即可访问（应用全页 + 安装引导气泡）":
    "✅ On · anybody with this link can open the app (the whole page, with a guide to install it)",
  "✅ 已开启 · 任何人打开链接即可访问（应用全页 + 安装引导气泡）":
    "✅ On · anybody with this link can open the app (the whole page, with a guide to install it)",
  管理留言: "Comments",
  关闭公开分享: "Close the public link",
  已开启并复制链接: "The public link is on, and copied",
  "已开启公开分享，复制没成功，请手动复制链接":
    "The public link is on. It couldn't be copied: please copy it yourself",
  已开启公开分享: "The public link is on",
  已复制公开链接: "Public link copied",
  已关闭公开分享: "The public link is closed",
  "关闭后公开链接将立即失效（访问者看到 403）。确定关闭「":
    "The link stops working at once (visitors see a 403). Close the public link of “",
  "」的公开分享？": "”?",
  还没有留言: "No comments yet",
  已发布: "Published",
  待精选: "Not chosen yet",
  删除留言: "Delete the comment",
  "删除后该留言立即从公开页消失。确定删除？": "It disappears from the public page at once. Delete it?",

  "👥 分享给好友": "👥 Share with friends",
  "实时数据 · 验票访问 · 随时可撤": "Live data · each with their own ticket · can be taken back at any time",
  "⚠ 还没开启远程访问（反向隧道），对方无法访问共享应用。请先在":
    "⚠ Remote access is off, so nobody can reach what you share. Switch it on in ",
  "⚠ 还没开启远程访问（反向隧道），对方无法访问共享应用。请先到":
    "⚠ Remote access is off, so nobody can reach what you share. Switch it on in ",
  "「我的 · 远程访问」": "Me · Remote access",
  "里开启。": ".",
  "开启。": ".",
  "你还没有 A2A 好友。先去「通讯录」加个好友，再分享应用给他。":
    "You have no friends here yet. Add one in the contacts, then share the app.",
  "你还没有 A2A 好友。": "You have no friends here yet.",
  "先去「通讯录」加个好友，再把应用分享给他。": "Add one in the contacts, then share the app.",
  "已分享 · 尚未访问": "Shared · not opened yet",
  未分享: "Not shared",
  分享: "Share",
  撤销: "Take back",

  "🛒 应用广场": "🛒 App market",
  "模板上架 · 别人装上填自己的数据": "As a template that others fill with their own data",
  "↻ 更新广场版本": "↻ Update on the market",
  "⇢ 转交作者": "⇢ Hand over authorship",
  "↑ 发布为我的版本": "↑ Publish as my version",
  "✓ 接受作者转交": "✓ Accept the authorship",
  "↑ 分享到广场": "↑ Share on the market",

  分享到应用广场: "Share on the app market",
  "把应用「": "Share the app “",
  "」作为通用模板分享到应用广场？": "” on the market as a template?",
  "」作为通用模板分享到应用广场？只分享界面与数据结构，你的数据不外流；分身会先体检个人信息、自动改成通用占位，然后上架。":
    "” on the market as a template? Only its interface and data structure are shared, never your data. Your Vozud first replaces personal details with placeholders, then publishes it.",
  "只分享界面与数据结构(Schema)，你的数据不外流":
    "Only the interface and the data structure are shared, never your data",
  "分身会先体检个人信息、自动改成通用占位，然后上架":
    "Your Vozud first replaces personal details with placeholders, then publishes the app",
  "🔁 重新生成示例数据 + 截图封面（较慢）": "🔁 Make new sample data and pictures (slower)",
  "首次发布必须生成示例数据与封面；更新发布时可取消勾选跳过。":
    "The first time, sample data and pictures are needed. You can leave them out in updates.",
  "已上架过：取消勾选可跳过造数据与截图，上架快很多，广场封面保留旧图。":
    "Published before: without this it is much faster, and the market keeps the old pictures.",
  确认分享: "Share",
  上架到应用广场: "Publishing on the app market",
  "↑ 正在上架「": "↑ Publishing “",
  "分身自助中：体检个人数据 → 造示例数据 → 给界面截图 → 上架广场…（约需一到三分钟，可以关掉这个窗口，上架会在后台继续）":
    "Your Vozud checks for personal data → makes samples → takes pictures → publishes… (one to three minutes; you can close this window, the work goes on)",
  "分身自助中：体检个人数据 → 补全详情 → 上架广场…（跳过造数据与截图，会快很多）":
    "Your Vozud checks for personal data → completes the details → publishes… (without samples and pictures, so it won't take long)",
  "连接分身输出…": "Connecting to your Vozud…",
  "分身启动中…": "Your Vozud is starting…",
  "✅ 已上架到应用广场": "✅ On the app market",
  "❌ 上架失败": "❌ Couldn't publish",
  "封面是分身用示例数据给你应用界面截的真图。别人现在能在「发现 → 应用广场」看到并安装它。":
    "The pictures show your app with sample data. Others can now find and install it under Discover → App market.",
  "本次跳过造数据与截图，广场封面保留旧图。":
    "No new samples and pictures this time; the market keeps the old ones.",
  分身未能完成分享: "Your Vozud couldn't finish",
  "上架没有跑起来或被中断了，请重试": "The work didn't start or was interrupted. Please try again",
  去应用广场看看: "See it on the market",

  从应用广场下架: "Take off the app market",
  "确认下架「": "Take “",
  "」？已安装的本地副本不会删除，但新用户将无法再安装，推荐状态也会一并撤销。":
    "” off the market? Copies that are installed stay, but nobody new can install it, and it is no longer recommended.",
  "」？本地副本不会删除，推荐状态会一并撤销。":
    "” off the market? Copies that are installed stay. It is no longer recommended.",
  确认下架: "Take it off",
  已从应用广场下架: "Taken off the app market",
  "它正在上架，完成后才能下架": "It is being published. You can take it off once that is done",

  转交作者: "Hand over the authorship",
  "转交「": "Hand over the authorship of “",
  "」的作者": "”",
  "好友名单没读到。可以在下面输入对方的完整身份指纹，或稍后再选。":
    "Your friends couldn't be read. Type the full fingerprint of the other person, or choose later.",
  "你还没有可选择的 A2A 好友。可以先去通讯录添加好友，或在下面输入对方的完整身份指纹。":
    "You have no friends to choose from yet. Add one in the contacts, or type the full fingerprint of the other person.",
  "对方的 A2A 身份指纹": "Their fingerprint",
  继续转交: "Continue",
  "从 A2A 好友中选择新作者。系统会在后台使用完整身份指纹验签。":
    "Choose the new author among your friends. Their full fingerprint is checked in the background.",
  搜索好友姓名: "Search by name",
  未备注好友: "Friend without a name",
  没有匹配的好友: "No such friend",
  "找不到？输入其他身份指纹": "Not there? Type a fingerprint",
  "对方的完整 A2A 身份指纹": "Their full fingerprint",
  发起转交: "Hand over",
  发起转交给: "Hand over to",
  "转交邀请已发起，请目标作者在其应用详情中点击“接受作者转交”":
    "The invitation is on its way. The new author accepts it on the app's page, under “Accept the authorship”",
  转交邀请已发起: "The invitation is on its way",
  接受作者转交: "Accept the authorship",
  "接受后，你将成为「": "You become the new author of “",
  "」的新作者。旧应用 ID 会安全迁移，原有安装用户仍能继续更新。":
    "”. Its old ID moves with it, and whoever has it installed still gets updates.",
  "接受后你将成为「": "You become the new author of “",
  "」的新作者，旧安装用户仍能继续更新。": "”. Whoever has it installed still gets updates.",
  确认接受: "Accept",
  作者转交已完成: "You are the author now",

  "正在连接好友的应用…": "Connecting to your friend's app…",
  "· 好友共享 · 实时数据": "· shared by a friend · live data",
  "拿不到访问地址（分享可能已被撤销）": "There is no address to open it. It may no longer be shared",
  "打不开：没拿到访问地址": "Can't open it: there is no address",
  这个环境不允许内嵌好友的应用: "Your friend's app can't be shown here",
  "好友那边没有认下你的访问凭据（分享可能刚被撤销，或当前客户端拦下了内嵌页面的请求）。":
    "Your friend's side didn't accept your ticket. The app may no longer be shared, or this client blocks pages inside pages.",
  "可以先在新窗口里试试，仍不行请让好友重新分享一次。":
    "Try a new window first. If that doesn't work either, ask your friend to share it again.",
  "👥 好友共享给我的": "👥 Shared with me by friends",
  好友共享给我的: "Shared with me by friends",
  "好友把他的应用开放给你 · 实时数据 · 只你可见":
    "Apps that friends opened to you · live data · only you can see them",
  "👥 好友共享": "👥 Shared",
  来自: "From",
  "· 实时数据 · 只你可见": "· live data · only for you",
  "· 实时数据": "· live data",
};

/**
 * Each pattern is anchored at both ends, so it has to fit the whole phrase, and `$1`, `$2` put the
 * captured parts into the English. "「A」上架失败：x" becomes "“A” couldn't be published: x". Some
 * patterns have the full-width colon and others ": " with a space; they must agree with the
 * message exactly. `.*` also accepts an empty part, `.+` needs at least one character, and neither
 * crosses a line break. The counters accept digits alone, so "1,234" wouldn't match. A name that
 * itself contains "」" still works, because the greedy group runs on to the last place that fits.
 */
export const rules: Rule[] = [
  [/^已发布到组织：(.*)$/, "Published to the organization: $1"],
  [/^发布失败：(.*)$/, "Couldn't publish: $1"],
  [/^取消失败：(.*)$/, "Couldn't withdraw: $1"],
  [/^复制失败，请手动复制：(.*)$/, "Couldn't copy. Please copy it yourself: $1"],
  [/^关闭失败: (.*)$/, "Couldn't close it: $1"],
  [/^发起转交失败: (.*)$/, "Couldn't hand it over: $1"],
  [/^· 版本已升级为 (.*)$/, "· the version is now $1"],
  [/^，新应用 ID：(.*)$/, ", its new ID: $1"],
  [/^「(.+)」已上架到应用广场$/, "“$1” is on the app market"],
  [/^「(.+)」上架失败：(.*)$/, "“$1” couldn't be published: $2"],
  [/^接受转交失败: (.*)$/, "Couldn't accept it: $1"],
  [/^打开 (.+) 共享的应用$/, "Open the app that $1 shares"],
  [/^已分享 · 访问 (\d+) 次$/, "Shared · opened $1 times"],
  [/^已发布 · 更新于 ?(.*)$/, "Published · updated $1"],
  [/^👁 阅读 (\d+) · 👍 (\d+) · 💬 (\d+) · 🔁 (\d+)$/, "👁 $1 views · 👍 $2 · 💬 $3 · 🔁 $4"],
  [/^「(.+)」的公开分享没开启：(.+)$/, "The public link of “$1” wasn't opened: $2"],
  [/^「(.+)」的公开分享没关闭：(.+)$/, "The public link of “$1” wasn't closed: $2"],
  [/^好友的应用没打开：(.+)$/, "Your friend's app didn't open: $1"],
  [/^留言没删除：(.+)$/, "The comment wasn't deleted: $1"],
  [/^「(.+)」没分享出去：(.+)$/, "“$1” wasn't shared: $2"],
  [/^「(.+)」的分享没撤销：(.+)$/, "Couldn't stop sharing “$1”: $2"],
];
