// English of scenes, with the ones that everybody can begin with.

import type { Rule } from "../../core/dictionary-types";

export const en: Record<string, string> = {
  "分身正在为你挑…": "Your Vozud is picking some for you…",
  为你挑的: "Picked for you",
  常用: "Popular",
  消息与人脉: "Messages & people",
  日程与会议: "Calendar & meetings",
  邮件与文档: "Mail & documents",
  替我出面: "Speak for me",
  替我动手: "Do it for me",
  找人合作: "Find partners",
  认识我: "Know me",
  "更多场景 ›": "More scenes ›",
  不感兴趣: "Not for me",
  接上微信聊天记录: "Connect WeChat history",
  先接上微信聊天记录: "Connect WeChat history first",
  盯着中: "Watching",
  在跑: "Running",
  引用了场景: "From a scene",
  开始: "Start",

  会用到: "Uses",
  做成应用: "Make it an app",
  需要你授权: "You allow",
  "点「马上开始」即表示同意以上授权": "Pressing “Start now” gives this permission",
  开始前检查: "Checked before the start",
  "第一次办，要发出去或花钱的地方先问你": "The first time: you are asked before anything is sent or paid",
  收起记录: "Hide runs",
  正在主聊里办: "Under way in the chat",
  已在跑: "Running already",
  正在检查: "Checking",
  马上开始: "Start now",
  办成: "Done",
  卡住: "Stuck",
  在办: "Under way",
  等你确认: "Needs your OK",
  "没打开聊天，稍后再试": "The chat didn't open. Try again in a moment",
  "已经在办了，进度在聊天里": "Under way. The chat shows how far it is",

  微信: "WeChat",
  邮箱: "Mail",
  电脑: "Computer",
  上网搜: "Web search",
  读这台电脑上的微信聊天记录: "Read the WeChat history on this computer",
  读你的邮箱: "Read your mail",
  读你的腾讯会议记录: "Read your Tencent Meeting records",
  读写你的腾讯文档: "Read and write your Tencent Docs",
  操作你的手机: "Operate your phone",
  动这台电脑上的文件和程序: "Handle files and programs on this computer",
  用你分身的身份联系澄枢好友: "Write to your Quazel friends as your Vozud",

  "等你确认：": "Needs your OK: ",
  "开始前检查：": "Checked before the start: ",
  "你点开始时同意：": "You agreed at the start: ",
  "要继续吗？": "Continue?",
  不了: "No",
  "办成了。": "Done.",
  "这次的做法记下来，下次照着办？": "Keep this way of doing it for next time?",
  记下: "Keep",
  不用: "No need",
  "做法记下了，下次照着办": "Kept for next time",
  "好，不记": "Fine, not kept",
  手机停下时的样子: "The phone where it stopped",
  "我先停下了，没有再往下点。你看一眼手机。":
    "I have stopped there and pressed nothing further. Have a look at your phone.",
  "我先停下了。": "I have stopped there.",
  停下了: "Stopped",
  已按你以前的规矩理好了: "Sorted by your earlier rules:",
  "条，": ". ",
  "这条拿不准，处理吗：": "I'm not sure about this one. Handle it?",
  "这几条拿不准，先处理哪些：": "I'm not sure about these. Which first?",
  "补一句细化，比如：就说让我回来再谈": "Add a detail, such as: say I'll talk when I'm back",
  "补一句细化，比如：客户的只挑报过价的": "Add a detail, such as: only clients with a quote",
  "以后这类照我这次选的办，不用再问我": "From now on, do these the way I chose, without asking",
  先不管: "Leave it",
  处理: "Handle it",
  这次全处理: "All of them",
  就处理选中的: "Only the chosen",
  "先挑几簇，或补一句细化": "Choose some, or add a detail",

  有事就办: "When needed",
  一次: "Once",
  一直: "Always",
  早间简报: "Morning brief",
  今日承诺: "Today's promises",
  未回提醒: "Unanswered messages",
  会议纪要: "Meeting notes",
  周报: "Weekly report",
  "每天 21:00 · 今日承诺": "Daily 21:00 · Today's promises",
  "每天 10:00 · 未回提醒": "Daily 10:00 · Unanswered messages",
  "每天 18:00 · 会议纪要": "Daily 18:00 · Meeting notes",
  "每周五 17:00 · 周报": "Fridays 17:00 · Weekly report",

  帮我回复微信消息: "Reply to my WeChat messages",
  "读没回的私聊，写好回复，你点头后用电脑微信发出去":
    "Reads private chats without a reply, writes replies, and sends them from this computer once you agree",
  "把没回的微信私聊一条条看过，按你的口吻各写一条回复。你看过、改过、点了头，才从这台电脑的微信发出去":
    "Goes through the private WeChat chats you haven't replied to and writes a reply to each in your voice. Only what you have read, changed and agreed to is sent, from WeChat on this computer",

  "每天早上 8 点，把今天的日程和没回的消息理给我":
    "Every morning at 8, sum up today's schedule and who is waiting for a reply",
  读今天的日程: "Reads today's schedule",
  看谁还在等你回: "Checks who is still waiting for your reply",
  看今天有哪些会: "Checks which meetings there are today",
  "每天早上 8 点在聊天里发你一条：今天几点有什么事，谁还在等你的回复":
    "Writes to you in the chat every morning at 8: what happens when today, and who is still waiting for your reply",

  "每晚 9 点，告诉我今天答应了别人什么": "Every evening at 9, tell me what I promised today",
  找出你今天答应过的话: "Finds what you promised today",
  "把答应的事记成事项，到点提醒你": "Notes promises as matters and reminds you in time",
  "每晚 9 点把你当天在聊天里答应别人的事列出来：答应了谁、什么事、什么时候要给":
    "Lists every evening at 9 what you promised people in chats that day: to whom, what, and by when",

  "客户的微信过一天没回，每天上午提醒我": "Remind me each morning of clients' messages unanswered for a day",
  找出超过一天没回的客户消息: "Finds client messages unanswered for over a day",
  "每天上午 10 点把超过一天没回的客户消息列给你；一条都没有，就不打扰你":
    "Lists every day at 10 the client messages unanswered for over a day. When there are none, it stays silent",

  "约人见面时，帮我从日程里找出整块的空闲": "When I want to meet somebody, find time in my calendar",
  "读最近两周的日程，只看空档": "Reads the next two weeks, only for gaps",
  "你说要见谁、见多久，就从日历里挑出三段整块的空闲，方便你直接发给对方":
    "Say whom you want to meet and for how long. It picks three free slots from your calendar, ready to send",

  "邮箱里需要我回的邮件，帮我起草回复": "Draft replies to the mails that need one",
  "读没回的邮件，写好回复，你看过再发": "Reads mail without a reply and drafts one; you review and send",
  "挑出真正等你回的邮件，每封起草一个回复。你看过、改过，再发出去":
    "Picks the mails that are really waiting for you and drafts a reply to each. You read and change them before they are sent",

  "根据最近的聊天，更新一下 Wiki 里的我": "Update what the wiki says about me from recent chats",
  "把新认识到的习惯和喜好写进去，改动都有记录":
    "Writes down new habits and preferences; every change is on record",
  "从最近两周的聊天里看出你新的习惯和喜好，补进 Wiki。每处改动都能在历史里看到，不对就退回去":
    "Learns new habits and preferences from the last two weeks of chats and adds them to the wiki. Each change shows in the history and can be undone",

  "好友私聊我两小时没回，让分身先接着回": "When a friend has waited two hours for me, let my Vozud continue",
  "两小时没等到你，就用分身的身份先回": "After two hours without you, your Vozud replies as itself",
  照你平时的说法回: "Replies the way you would",
  "把好友私聊的交还时间设成 2 小时：到时候你还没回，分身先接着聊。拿不准的，它会说你晚点亲自回":
    "Sets the hand-back time of friends' chats to 2 hours: if you haven't replied by then, your Vozud continues. When unsure it says that you will reply later yourself",

  "外卖、网购要退款时，在手机上替我办": "Ask for refunds of deliveries and purchases on my phone",
  "打开外卖或购物应用，替你提交退款": "Opens the delivery or shopping app and files the refund",
  "你说哪一单、为什么退，就在你的手机上把退款申请填好。要密码、要确认的地方，停下来等你":
    "Say which order and why, and it fills in the refund on your phone. Wherever a password or a confirmation is needed, it stops and waits for you",

  "要找外包的人时，先替我问好档期和报价": "When I look for a freelancer, ask for dates and prices first",
  "和对方的分身问档期、问报价": "Asks their Vozuds about dates and prices",
  参考你以前合作过的人: "Considers whom you have worked with before",
  "在发现广场挑三个合适的人，由分身找他们的分身问清档期和报价，列成一张表给你选":
    "Picks three suitable people on the discover plaza, asks their Vozuds about dates and prices, and gives you a table to choose from",

  "每天下班前，把今天开会的纪要和我答应的事理出来":
    "Before I finish each day, sum up today's meetings and what I promised",
  读今天的会议记录: "Reads today's meeting records",
  把答应的事记成事项: "Notes promises as matters",
  "每天 18 点把当天每个会的要点列出来，再分开写：你答应了谁什么，别人答应了你什么":
    "Lists every day at 18:00 the key points of each meeting, and apart from them what you promised others and what others promised you",

  "每周五把这周做的事写成周报，放进腾讯文档": "Every Friday, write up my week as a report in Tencent Docs",
  看这周办完了哪些事: "Checks what got done this week",
  从聊天里补上没记下来的: "Adds from chats what wasn't noted",
  "新建一篇周报，写好初稿": "Creates the report with a first version",
  "每周五 17 点，用这周的事项和聊天写出周报的初稿，放进腾讯文档，最后由你定稿":
    "Writes every Friday at 17:00 a first version of your report from the week's matters and chats into Tencent Docs, for you to finish",

  "陌生人的分身找上门，先帮我问清楚来意": "When a stranger's Vozud turns up, ask what it wants first",
  "先问对方是谁、有什么事": "Asks who they are and what it is about",
  "打开陌生人接待：陌生人的分身来了，先问清是谁、想做什么。推销的直接谢绝，其余的告诉你":
    "Turns on the reception for strangers: a stranger's Vozud is first asked who it is and what it wants. Sales pitches are declined; you hear of the rest",

  把电脑的下载文件夹按类型整理一下: "Sort the download folder of my computer by kind",
  "整理下载文件夹，动手前先给你看清单": "Sorts the download folder; you see the list first",
  "把下载的文件分成文档、图片、安装包和压缩包。先列清单给你看，点头再动；放了一个月的安装包会问你要不要删":
    "Sorts downloads into documents, pictures, installers and archives. You see the list before anything moves; month-old installers are offered for deletion",

  "把我的能力名片挂出去，有人来问先替我聊": "Publish my skill card and take enquiries for me",
  "照 Wiki 写一张名片，你看过再发布": "Writes a card from the wiki; you review it first",
  "有人来问，分身先聊": "Your Vozud talks to whoever asks",
  "从 Wiki 里整理出你会什么、能帮什么，写成能力名片。你看过再发布；有人来问，分身先聊清楚":
    "Writes a skill card from what the wiki knows you can do. You review it before it is published; your Vozud talks to whoever asks first",

  "看看分身眼里的我，哪里不对帮我改": "Show me how my Vozud sees me and correct what's wrong",
  "列出对你的十条看法，照你说的改": "Lists ten things it believes about you and corrects them",
  "把分身对你的十条看法一条条列出来，你说对不对，它就照着改 Wiki":
    "Lists ten things your Vozud believes about you, one by one. You say what's right, and it corrects the wiki",
};

/**
 * These serve texts with a changing part, which no fixed key could hold. Each pattern runs from
 * start to end of the text, so a longer sentence that merely contains one of them doesn't match.
 * The groups fill $1 and $2 in order: "运行记录 4" gives "4 runs", and "「周报」没开始：" followed by a reason
 * gives the title first and the reason second. The colon and the corner brackets are the
 * full-width ones, and the spaces around the number count too, so the places that build these
 * messages have to keep them exactly.
 */
export const rules: Rule[] = [
  [/^办成过 (\d+) 次$/, "done $1 times"],
  [/^运行记录 (\d+)$/, "$1 runs"],
  [/^「(.+)」没开始：(.+)$/, "“$1” didn't begin: $2"],
  [/^场景没读到：(.+)$/, "Couldn't read the scenes: $1"],
  [/^「不感兴趣」没记下：(.+)$/, "The scene wasn't dismissed: $1"],
  [/^盯着的场景没停下：(.+)$/, "The watch wasn't stopped: $1"],
];
