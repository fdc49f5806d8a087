// English of the owner page and the settings.

import type { Rule } from "../core/dictionary-types";

/**
 * The keys are the pages' Chinese wording, to the character: "📣 更新日志" and "更新日志" are two entries
 * because the desktop and the phone title differ. Whoever rewords a text in a page rewords its key
 * here too. Some entries are pieces of one sentence, split where the page puts a link, a value or
 * bold text, so their English carries the spaces and punctuation that join them: "（" becomes " ("
 * with a space in front, and "请先到", "好友页" and the piece after them read "Join the network on the",
 * "friends page", "first, then come back." Change such pieces together.
 */
export const en: Record<string, string> = {
  能力名片: "Skill card",
  分身眼里的你: "You, as your Vozud sees you",
  分身的大脑: "Your Vozud's brain",
  更新日志: "What's new",
  更换: "Replace",
  "（未安装）": " (not installed)",
  名称冲突: "Name taken",
  未连接: "Not connected",
  网络不通: "No network",
  "澄枢 App": "Quazel app",
  "先隐藏，等你看过": "Hidden until you have read it",
  新的简介: "New introduction",
  "现在只有你自己能看，没有可以给别人的链接。": "Only you can see it now, so there is no link to give away.",
  "设一个自己的面板密码，才能从别处登录。": "Signing in from elsewhere takes a panel password of your own.",
  现在就设: "Set one now",
  "已经发给别人的链接会一起失效：分享的应用、你的主页。":
    "Links that others have from you stop working with it: shared apps and your homepage.",
  远程访问: "Remote access",
  "如 xiaolin": "e.g. ada",
  "名字最多 32 字符": "Name can be at most 32 characters",
  "重新走一遍首次引导？": "Run first-time setup again?",

  上次更新没有装完: "The last update didn't finish installing",
  "上次更新没有装完。": "The last update didn't finish installing.",

  分身与办事: "Vozud & work",
  模型与用量: "Model & usage",
  连接与权限: "Connections & access",
  文件与工具: "Files & tools",
  通知与界面: "Notifications & display",
  账户与安全: "Account & security",
  关于与更新: "About & updates",

  在办任务: "Missions under way",
  暂无任务: "No missions",
  让分身到点做一件事: "Let your Vozud do something at a set time",
  我的名片: "My card",
  运行模式与模型: "Runtime & model",
  微信: "WeChat",
  "Agent 会话": "Terminal sessions",
  "更新日志 / 版本发布": "What's new / releases",
  服务状态: "Service status",
  重新走一遍首次引导: "Run first-time setup again",
  首次引导: "First-time setup",
  回到面板: "Back to the panel",
  退出登录: "Sign out",

  悬浮窗: "Floating window",
  "开着 · 后台在办的事显示在屏幕一角，随时能停":
    "On · running work shows in a corner of the screen and can be stopped",
  "关着 · 平时不显示；分身要动手机屏幕时仍会弹出来问你":
    "Off · hidden; your Vozud still asks before it operates the phone's screen",
  悬浮窗已打开: "Floating window on",
  悬浮窗已关闭: "Floating window off",
  手机上的设置没写进去: "the phone didn't store the setting",
  电脑上的设置没写进去: "the computer didn't store the setting",
  "远程访问还开着：关了没保存": "Remote access is still on: switching it off wasn't saved",
  "远程访问还没开启：开了没保存": "Remote access is still off: switching it on wasn't saved",
  没读到现在是开是关: "Couldn't read whether it is on",
  电脑上的设置没读到: "the computer didn't answer",

  允许分身获取位置: "Let your Vozud know where you are",
  "关着：分身问不到你的位置": "Off: your Vozud can't see where you are",
  "还没给定位权限：点开关重新授权，或去系统设置里给":
    "No location permission yet: tap the switch to grant it, or use the system settings",
  "手机定位服务关着：分身问起时会取不到": "The phone's location services are off: there will be no answer",
  让分身操作手机: "Let your Vozud operate the phone",
  "已开启：分身能替你读界面、点按、输入": "On: your Vozud can read the screen, tap and type for you",
  "已开启，服务还没起来；稍等或重启澄枢": "On, but the service isn't up yet; wait a moment or restart Quazel",
  "未开启：去系统设置里打开": "Off: turn it on in the system settings",
  "未开启：去系统设置里打开（先点「允许受限设置」）":
    "Off: turn it on in the system settings (tap “Allow restricted settings” first)",

  修改面板密码: "Change panel password",
  "默认密码写在登录页上，退出登录就能看到。":
    "The default password is on the sign-in page. Sign out to see it.",
  "🔒 修改面板密码": "🔒 Change panel password",
  "面板可从公网访问，且 Agent 终端是全权的，":
    "The panel can be reached from the internet, and the agent terminal has full rights: ",
  "面板已可从公网访问，且 Agent 终端是全权的，":
    "The panel can be reached from the internet, and the agent terminal has full rights: ",
  请设一个强密码: "please choose a strong password",
  当前密码: "Current password",
  新密码: "New password",
  "新密码（至少 6 位）": "New password (at least 6 characters)",
  "新密码至少 6 位": "At least 6 characters",
  "密码已修改，下次登录用新密码": "Password changed; use the new one next time you sign in",

  开启推送通知: "Turn on push notifications",
  "已开启 · 分身有事会推到这台手机": "On · your Vozud reaches you on this phone",
  "推送已开启！分身有事时会推到这台手机。":
    "Push notifications are on! Your Vozud will reach you on this phone.",
  这个浏览器不支持推送通知: "This browser doesn't support push notifications",
  "没有授权通知，无法推送": "Notifications aren't allowed, so nothing can be pushed",
  这个浏览器连不上它的推送服务: "This browser can't reach its push service",
  先添加到主屏幕: "Add to the home screen first",
  "iPhone 上要先把澄枢「添加到主屏幕」：": "On an iPhone, first add Quazel to the home screen:",
  "① Safari 底部「分享」→「添加到主屏幕」": "① In Safari, Share → Add to Home Screen",
  "② 从桌面的澄枢图标打开": "② Open Quazel from its icon there",
  "③ 再来「我的 → 开启推送通知」": "③ Then Me → Turn on push notifications",
  "（iOS 不允许在普通 Safari 网页里开推送）":
    "(iOS doesn't allow push notifications in an ordinary Safari page)",
  开启失败: "Couldn't turn it on",
  "（iOS 需先把页面「添加到主屏幕」再开）": "(On iOS, add the page to the home screen first)",

  "📣 更新日志": "📣 What's new",
  当前版本: "Current version",
  当前: "Current",
  "（本版无条目）": "(no entries)",
  新功能: "New",
  修复: "Fixed",
  优化: "Improved",
  "还没有发布记录。": "No releases yet.",

  "分身把它读到的资料整理成的一份整体认识，后台会随 Wiki 变化自动更新。":
    "What your Vozud makes of everything it has read. It keeps up with the wiki by itself.",
  重新整理: "Compile now",
  "整理中…": "Compiling…",
  "正在重新整理…": "Compiling…",
  还没整理过: "Not compiled yet",
  "还没有整理出来。分身读到你的资料后会自动整理；也可以现在点「重新整理」。":
    "Nothing yet. Your Vozud compiles it once it has read about you, or press “Compile now”.",

  "回到第一屏，从头再连一遍。已连上的来源、Wiki 和聊天都不动。":
    "Back to the first screen, to connect everything once more. Connected sources, wiki and chats stay.",
  重新走: "Start over",
  "重新走一遍首次引导？会清掉手机读进来的日历、通讯录、短信、文件、通话、照片记录，从头再连一遍。Wiki 和聊天不动。":
    "Run first-time setup again? This clears what was read from the phone (calendar, contacts, messages, files, calls, photos) so that you connect it once more. Wiki and chats stay.",

  "开启后，别处的浏览器输入下面的网址、过面板密码就能访问这台电脑的澄枢。":
    "Once on, a browser anywhere reaches Quazel on this computer at the address below, behind the panel password.",
  "只有这台电脑开机且澄枢在运行时才可达——":
    "It can only be reached while this computer is on and Quazel is running. ",
  "开启后，别处的浏览器输入网址、过面板密码即可访问这台电脑的澄枢。":
    "Once on, a browser anywhere reaches Quazel on this computer at this address, behind the panel password. ",
  关机即不可访问: "While this computer is off, it can't be reached",
  开启远程访问: "Remote access",
  "关闭远程访问？": "Turn remote access off?",
  "你正在用这个公网地址打开面板。关闭后这里马上连不上，只能回到那台电脑上重新开启。":
    "You are using the panel through this very address. It stops working at once, and you can only turn it on again at that computer.",
  "换掉这个网址？": "Give this address up?",
  "你正在用这个网址打开面板。保存后它就失效了，要用新网址重新登录。":
    "You are using the panel through this very address. It stops working, and you have to sign in again at the new one.",
  换掉: "Change it",
  你的公网地址: "Your public address",
  "● 已连接": "● Connected",
  "● 连接中…": "● Connecting…",
  "● 名称冲突": "● Name taken",
  "● 连接异常": "● Connection failed",
  "● 未连接": "● Not connected",
  "打开 ↗": "Open ↗",
  "你的网址名称（handle）": "Your name in the address (handle)",
  "只能用小写字母、数字、连字符。首次保存即认领并绑定到你的身份，别人就无法再用同一个名字。":
    "Only lower-case letters, digits and hyphens. Saving it for the first time claims it for your identity; nobody else can use it then.",
  "只能用小写字母、数字、连字符。首次保存即认领并绑定到你的身份。":
    "Only lower-case letters, digits and hyphens. Saving it for the first time claims it for your identity.",
  检查可用: "Check",
  "检查中…": "Checking…",
  请先填名称: "Enter a name first",
  "✓ 可用": "✓ Free",
  "✓ 这个已经是你的": "✓ This one is yours already",
  "✗ 已被别人占用，换一个吧": "✗ Somebody else has it; try another",
  "✗ 已被别人占用，换一个": "✗ Somebody else has it; try another",
  "✗ 名称格式不对": "✗ Not a valid name",
  未知: "Unknown",
  "已保存，正在连接…": "Saved, connecting…",
  "已保存（已关闭）": "Saved (switched off)",
  "远程访问复用「澄枢互联」的密钥身份。": "Remote access uses your identity on the Vozud network.",
  请先到: "Join the network on the",
  好友页: "friends page",
  "启用互联，再回来开启。": "first, then come back.",
  "远程访问需先在电脑端启用「澄枢互联」获得身份密钥。":
    "Remote access needs an identity: join the Vozud network on your computer first.",
  "复制失败，请手动复制": "Couldn't copy; please copy it by hand",

  "指纹 / 面容登录": "Fingerprint / face sign-in",
  此设备不支持: "Not supported here",
  本设备已启用: "On for this device",
  未启用: "Off",
  本设备: "This device",
  未命名设备: "Unnamed device",
  "澄枢 App（本机）": "Quazel app (this phone)",
  停用: "Turn off",
  在此设备启用: "Turn on here",
  "等待系统验证…": "Waiting for your device…",
  还没有设备登记过: "No device has been set up yet",
  "指纹 / 面容登录已启用": "Fingerprint / face sign-in is on",
  "系统里还没录指纹 / 面容，或此浏览器不支持":
    "No fingerprint or face is set up on this system, or this browser doesn't support it",
  "这台设备 / 浏览器不支持指纹、面容或 Windows Hello":
    "This device or browser doesn't support fingerprints, faces or Windows Hello",
  "这个 Mac 桌面窗口用的是系统 WebView，暂时用不了 Touch ID 登录。用密码就行；想用 Touch ID 可以在浏览器里打开面板。":
    "This Mac window uses the system's web view, which can't sign in with Touch ID yet. The password works; for Touch ID, open the panel in a browser.",
  在浏览器打开面板: "Open the panel in a browser",
  已取消或超时: "Cancelled or timed out",
  这台设备已经登记过了: "This device is set up already",
  "这台设备不支持指纹 / 面容": "This device doesn't support fingerprints or faces",
  "当前地址不能用指纹登录（要 https 或本机地址）":
    "Fingerprints don't work at this address (it takes https or this computer's own)",
  "这台设备不支持指纹 / 面容登录": "This device doesn't support signing in with a fingerprint or face",
  "这台设备的澄枢 App 不支持指纹登录，请先升级 App":
    "The Quazel app on this device doesn't support fingerprints; please update it",
  指纹验证失败: "The fingerprint wasn't accepted",

  检查更新: "Check for updates",
  "正在检查…": "Checking…",
  点一下看看有没有新版: "Tap to look for a new version",
  "· 点一下看看有没有新版": "· tap to look for a new one",
  "· 有新版本可升级": "· an update is available",
  已是最新版本: "Up to date:",
  尝鲜: "Early access",
  检查失败: "The check failed",
  检查超时: "The check took too long",
  澄枢需要重新打开一次才能完成更新: "Quazel has to be reopened once to finish the update",
  "桌面版会在后台把新版下载好，装好前不打扰你；下载校验通过后会来提示你更新。":
    "The desktop app downloads new versions in the background and tells you once one is ready.",
  "想马上装：点系统托盘（Windows）或菜单栏（macOS）的澄枢图标 →「检查更新…」。":
    "To install it now: the Quazel icon in the system tray (Windows) or menu bar (macOS) → “Check for updates…”.",
  "跟你的 AI 助手说一句「帮我升级澄枢」就行，它会跑技能中心的升级脚本、换好程序并重启。":
    "Just tell your AI assistant “update Quazel for me”: it runs the update script, swaps the program and restarts it.",
  "也可以自己跑这一行（Windows 上把": "Or run this line yourself (on Windows, write",
  换成: "as",
  "）：": "):",
  升级命令已复制: "Update command copied",
  "复制失败，请手动选中命令复制": "Couldn't copy; please select the command and copy it",
  "到官网下载新版：": "Download the new version from ",
  "（下完覆盖原来那份可执行文件，再重启澄枢）。": " (replace the old program with it, then restart Quazel).",
  独立程序: "Stand-alone",
  "桌面版正在检查更新…": "The desktop app is checking for updates…",
  "正在检查更新…": "Checking for updates…",
  "点一下，桌面版就去下载新版并校验；下好后这里会变成「更新并重启」。":
    "The desktop app downloads and verifies the new version; this button then becomes “Update and restart”.",
  "（下完校验通过后这里会变成「更新并重启」）": " (then you can update and restart here)",
  "（下完校验通过后这里会变成「安装」）": " (then you can install it here)",
  "上一次下载没成功。": "The last download failed.",
  "上一次下载没成功（": "The last download failed (",
  "）。": ").",
  下载并更新: "Download and update",
  更新并重启: "Update and restart",
  安装: "Install",
  打开下载页: "Open the download page",
  重新打开: "Reopen",
  重新安装: "Reinstall",
  "请稍候…": "One moment…",

  关闭窗口时: "When the window is closed",
  关闭澄枢窗口: "Close the Quazel window",
  每次询问: "Ask each time",
  最小化到托盘: "Minimize to the tray",
  退出澄枢: "Quit Quazel",
  "记住我的选择，不再提示": "Remember my choice and don't ask again",

  主页: "Homepage",
  分身名字: "Vozud's name",
  分身头像: "Vozud's picture",
  "AI 生成或上传一张": "Have one made, or upload one",
  我的主页: "My homepage",
  "谁能看 · 公开链接 · 预览": "Who can see it · public link · preview",
  未命名: "Unnamed",
  "分身名字（1–32 字符）": "Vozud's name (1–32 characters)",
  "例如：小澄": "e.g. Ada",
  "1–32 字符，例如：小澄": "1–32 characters, e.g. Ada",
  "这是好友名片上看到的你。改名": "This is you on your friends' cards. A new name ",
  不换指纹: "keeps your fingerprint",
  "（": " (",
  "），好友、群、余额都不受影响。": "); friends, groups and balance stay as they are.",
  "，好友、群、余额都不受影响；好友那边在打开与你的会话或收到你下一条消息时更新，对方手改过的备注会保留。":
    "; friends, groups and balance stay as they are. Friends see it when they next open your conversation or get a message from you; names they gave you themselves stay.",
  "好友那边不会立刻变：对方打开与你的会话、或收到你下一条消息时会拿到新名片并更新；对方自己手改过的备注会保留。":
    "Friends don't see it at once, but when they next open your conversation or get a message from you; names they gave you themselves stay.",
  尚未启用互联: "You haven't joined the network yet",
  "——名字在启用那一步设定。": ": the name is set when you do.",
  名字不能为空: "The name can't be empty",
  "最多 32 字符": "At most 32 characters",

  "🌐 我的主页": "🌐 My homepage",
  "访客视角的你：名片 + 公开应用 + 动态 + 和分身聊天":
    "You as visitors see you: card, public apps, posts and a chat with your Vozud",
  "这是访客看到的你：公开分享页点你头像、发现广场点你名字，都会落到这一页。":
    "This is what visitors see: your picture on shared pages and your name on the plaza both lead here.",
  "👀 预览我的主页": "👀 Preview my homepage",
  "公开链接（发给别人就能看）": "Public link (whoever has it can look)",
  复制主页链接: "Copy the link",
  "访客打开即见你的名片、公开应用，还能和你的分身聊几句（上限见「陌生人接待」）。":
    "Visitors see your card and public apps, and can chat a little with your Vozud (how much is set under “Visitors”).",
  "还没有公开链接——先在「远程访问」开启隧道，主页才能被外网访问。本机预览不受影响。":
    "No public link yet: turn on remote access first, so that others can reach the page. You can preview it here all the same.",
  "你的网址名称被别人占用了，公开链接现在不通向你。先在「远程访问」换一个名称。":
    "Somebody else has the name in your address, so the public link doesn't lead to you. Choose another one under “Remote access” first.",
  谁能看我的主页: "Who can see my homepage",
  "任何人（公开）": "Anybody (public)",
  只有我自己: "Only me",
  "仅好友（下一期）": "Friends only (later)",
  "要认出「你是我的好友」得靠对方用私钥签的访问票，这一层排在下一期":
    "Recognizing friends takes tickets signed with their own keys, which come in a later version",
  "已对外关闭：别人打开你的主页只会看到「主页还没公开」，你自己仍然看得到。":
    "Closed: others only see that your homepage isn't public yet. You still see it yourself.",
  "已对外关闭：别人打开只会看到「主页还没公开」，你自己仍看得到。":
    "Closed: others only see that your homepage isn't public yet. You still see it yourself.",
  "公开：任何拿到链接的人都能看到你的名片、公开应用与公开动态。":
    "Public: whoever has the link sees your card, public apps and public posts.",
  "公开：任何拿到链接的人都能看到名片、公开应用与公开动态。「仅好友」这一档等下一期的好友访问票。":
    "Public: whoever has the link sees your card, public apps and public posts. “Friends only” comes in a later version.",
  动态: "Updates",
  直接在主页上写: "Write them right on the homepage",
  "——打开主页，最上面就是发布框；分身拟的动态会进「聊天 · 拍板中心」，你点一下才发出去。":
    ", at its top. Posts that your Vozud drafts wait in the chat until you approve them.",
  "直接在主页上写；分身拟的会进「聊天 · 拍板中心」，你点一下才发出去。":
    "Write them right on the homepage. Posts that your Vozud drafts wait in the chat until you approve them.",
  "✍ 去主页发动态": "✍ Write a post there",
  主页已对外关闭: "Your homepage is closed to others",
  主页已公开: "Your homepage is public",
  已复制主页链接: "Link copied",

  陌生人接待: "Visitors",
  "👋 陌生人接待": "👋 Visitors",
  "👋 陌生人接待 · 改完保存": "👋 Visitors · save when done",
  主页访客和分身聊天的上限与规则: "How much visitors of your homepage can say, and by which rules",
  "💾 保存": "💾 Save",
  "访客在你的公开主页（/u）可以和分身聊几句——分身只引用对外公开的 wiki，不透露隐私、不承诺、不执行任何动作。⚠️ 陌生人聊天会消耗你的模型额度。":
    "Visitors of your public homepage (/u) can chat a little with your Vozud. It only quotes what is public, gives away nothing private, promises nothing and takes no action. ⚠️ You pay for what the model costs in these chats.",
  "访客在你的公开主页可以和分身聊几句——分身只引用对外公开的 wiki，不透露隐私、不承诺、不执行任何动作。⚠️ 陌生人聊天会消耗你的模型额度。":
    "Visitors of your public homepage can chat a little with your Vozud. It only quotes what is public, gives away nothing private, promises nothing and takes no action. ⚠️ You pay for what the model costs in these chats.",
  每个陌生会话的访客句数上限: "Messages a visitor can send per chat",
  "每个陌生会话的访客句数上限（0 = 关闭陌生人聊天）": "Messages a visitor can send per chat (0 = no chats)",
  "0 = 关闭陌生人聊天（主页不再显示聊天入口）": "0 = no chats (the homepage then doesn't offer one)",
  "接待规则（留空 = 用默认规则，默认全文见输入框提示）":
    "Rules (empty = the built-in ones, which the field then shows)",
  "接待规则（留空 = 用默认规则）": "Rules (empty = the built-in ones)",
  陌生人接待设置已保存: "Saved",

  能力名片管理: "Skill card",
  已上架广场: "On the plaza",
  未上架: "Not on the plaza",
  还没生成: "Not written yet",
  "🛎 可提供的服务": "🛎 Services",
  分身识别: "as your Vozud sees them",
  "分身还没识别出可提供的服务 —— 点「重新生成」或在下方让它想想":
    "Your Vozud hasn't found any services yet. Press “Rewrite”, or ask it below.",
  "还没有 skill": "No skills yet",
  "🧠 私有上下文": "🧠 Private context",
  还没有上下文: "No context yet",
  服务: "Service",
  私有: "Own",
  通用: "General",
  已隐藏: "Hidden",
  "已隐藏，点一下公开": "Hidden; press to show it to others",
  "公开，点一下隐藏": "Public; press to hide it",
  跟分身说怎么改: "Tell your Vozud what to change",
  "跟分身说怎么改：把摄像头隐藏 / 服务写具体点…": "What to change: hide the camera…",
  "分身在改…（约 10s）": "Your Vozud is revising it… (about 10 s)",
  "分身在读 wiki + 扫 skill 生成…（约 20s）":
    "Your Vozud is reading the wiki and its skills to write the card… (about 20 s)",
  改: "Revise",
  "✨ 重新生成": "✨ Rewrite",
  "↑ 上架广场": "↑ Put on the plaza",
  "⊗ 下架": "⊗ Unpublish",
  已上架: "Put on",
  已下架: "Taken off",
  已上架到发现广场: "The card is on the plaza",
  "这条刚改过，看过再公开": "This has just changed; read it first",
  已从发现广场下架: "The card is off the plaza",
  "● 接单中": "● Taking on work",
  "● 暂停接单": "● Not taking on work",
  分身还没生成能力名片: "Your Vozud hasn't written a skill card yet",
  "在聊天里跟分身说「给我生成能力名片」": "Ask for one in the chat: “write my skill card”",
  "名片由分身自己维护——想改，在聊天里跟它说": "Your Vozud keeps this card; to change it, say so in the chat",
};

/**
 * English for the first half of the location line, used by the location rule at the end of rules.
 * That rule's pattern admits just these three wordings and looks them up without a fallback, so a
 * wording added to the pattern needs its entry here, or the line would begin with "undefined".
 */
const ACCURACY: Record<string, string> = {
  大致位置: "Approximate location",
  精确位置: "Precise location",
  只有大致位置: "Only approximate location",
};
/**
 * English for the rest of the location line, after the accuracy and " · ". The values begin in
 * lower case because they continue that line. The first key holds a " · " of its own; it stays
 * whole, because the rule splits right after the accuracy: "大致位置 · 分身问起时当场取一次，不留历史" becomes
 * "Approximate location · read once when your Vozud asks, no history". A wording that isn't listed
 * stays in Chinese behind the translated accuracy.
 */
const WHEN: Record<string, string> = {
  "只在 App 打开时能取到 · 分身问起时当场取一次，不留历史":
    "only while the app is open · read once when your Vozud asks, no history",
  "只在 App 打开时能取到（系统设置里改成「始终允许」后台也能取）":
    "only while the app is open (choose “Always” in the system settings for the background)",
  "分身问起时当场取一次，不留历史": "read once when your Vozud asks, no history",
};

/**
 * Platform names that need English inside the rule about a missing automatic update. A name that
 * isn't listed is put in as it came: "安卓" gives "no automatic update for Android yet", while
 * "Windows" stays "Windows".
 */
const PLATFORMS: Record<string, string> = { 安卓: "Android", 本平台: "this platform" };

/**
 * For texts with a changing part, which en can't list. A result is a string with $1 and $2 for the
 * captured parts, or a function given the whole match and then the parts, for when a part needs
 * translating itself. Each pattern is anchored at both ends, so "失败：" doesn't catch "开启失败：", and
 * colons count: "保存失败：" and "保存失败: " have a rule each. For example, loadTasks writes "3 个进行中",
 * which becomes "3 under way". A captured reason or version goes into the English unchanged,
 * except where a function looks it up.
 */
export const rules: Rule[] = [
  [/^开启失败：(.*)$/, "Couldn't turn it on: $1"],
  [/^指纹 \/ 面容登录没启用：(.*)$/, "Sign-in by finger or face isn't on: $1"],
  [/^这台设备没删掉：(.*)$/, "The device wasn't removed: $1"],
  [/^(\d+) 条先隐藏着，看过再公开$/, "Hidden until you have read and shown them: $1"],
  [/^公开新写的 (\d+) 条$/, "Show what is new ($1)"],
  [
    /^另外 (\d+) 条可能是你隐藏过的，要一条条看过再公开$/,
    "What you may have hidden before ($1) waits for you to read and show it",
  ],
  [/^没改成：(.*)$/, "Not changed: $1"],
  [/^失败：(.*)$/, "Failed: $1"],
  [/^改不了位置设置：(.*)$/, "Couldn't change the location setting: $1"],
  [/^打不开系统设置：(.*)$/, "Couldn't open the system settings: $1"],
  [/^打不开服务状态：(.*)$/, "Couldn't open the service status: $1"],
  [/^没能重置引导：(.*)$/, "Couldn't reset the setup: $1"],
  [/^检查失败: (.*)$/, "Couldn't check: $1"],
  [/^保存失败：(.*)$/, "Couldn't save: $1"],
  [/^现在的状态没读到：(.*)$/, "Couldn't read the current state: $1"],
  [/^公开链接没读到：(.*)$/, "Couldn't read the public link: $1"],
  [/^陌生人接待没存上：(.*)$/, "Couldn't save how visitors are received: $1"],
  [/^没能重新整理：(.*)$/, "Couldn't compile: $1"],
  [/^改名失败：(.*)$/, "Couldn't rename: $1"],
  [/^分身已改名为「(.*)」，指纹不变$/, "Your Vozud is now called “$1”; its fingerprint stays"],
  [/^现在谁能看没读到：(.*)$/, "Couldn't read who can see it: $1"],
  [/^改不动：(.*)$/, "Couldn't change it: $1"],
  [/^上架失败: (.*)$/, "Couldn't put it on the plaza: $1"],
  [/^下架失败: (.*)$/, "Couldn't take it off: $1"],
  [/^改失败: (.*)$/, "Couldn't revise it: $1"],
  [/^生成失败: (.*)$/, "Couldn't make it: $1"],
  [/^保存失败: (.*)$/, "Couldn't save: $1"],
  [/^新写的已经公开，没能先隐藏: (.*)$/, "What is new is public already, and couldn't be hidden first: $1"],
  [/^· 今天 (\d\d:\d\d)$/, "· today $1"],
  [/^开发构建（(.+)），不参与升级 · 线上最新$/, "Development build ($1), takes no updates · latest:"],
  [/^发现新版本 v(.+)$/, "New version v$1"],
  [/^正在更新到 v(.+)，完成后澄枢会自动重启…$/, "Updating to v$1; Quazel will restart when done…"],
  [
    /^新版 v(.+) 已下载并校验通过，更新只需几秒。$/,
    "Version $1 is downloaded and verified; updating takes seconds.",
  ],
  [/^新版 v(.+) 已下载并校验通过。$/, "Version $1 is downloaded and verified."],
  [/^正在下载 v(.+?)( ·|…)$/, "Downloading v$1$2"],
  [
    /^这个版本暂时没有 (.+) 的自动更新包，可以到下载页手动安装。$/,
    (_, platform = "") =>
      `There is no automatic update for ${PLATFORMS[platform] ?? platform} yet; you can install it from the download page.`,
  ],
  [/^已发 (\d+) 条（其中 (\d+) 条公开）。$/, "$1 posts, $2 of them public. "],
  [/^🛠 Skills · (\d+) 私有 \/ (\d+)$/, "🛠 Skills · $1 own / $2"],
  [/^🤝 人脉 · (\d+)$/, "🤝 Network · $1"],
  [/^🌱 蒸馏度 (.+)%$/, "🌱 Distillation $1%"],
  [/^(\d+) 个进行中$/, "$1 under way"],
  [/^(\d+) 个 · (\d+) 个在跑$/, "$1 · $2 running"],
  [
    /^每个版本的新功能、Bug 修复与优化。当前版本 v(.+)。$/,
    "New features, fixes and improvements of each version. Current version v$1.",
  ],
  [/^上次整理：(.+)$/, "Last compiled: $1"],
  [/^上次没整理成：(.+)$/, "Last attempt failed: $1"],
  [
    /^(大致位置|精确位置|只有大致位置) · (.+)$/,
    (_, accuracy = "", when = "") => `${ACCURACY[accuracy]} · ${WHEN[when] ?? when}`,
  ],
  [/^正在重新安装 v?(.+)，完成后自动重启…$/, "Reinstalling $1 — Quazel will restart when done…"],
];
