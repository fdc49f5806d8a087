// The scenes that everybody can begin with, shown while the daemon hasn't picked any for the owner.

/** Which source it uses, what for, and whether the owner can leave it out. */
export type SceneUse = readonly [kind: string, text: string, optional?: boolean];

/**
 * A card takes one of two ways: scnRunStart sends the daemon only its id and the owner's choices,
 * while startTemplate has scnMessage turn its texts into a sentence. Wording changed here
 * therefore changes what the Vozud is asked, not just what is shown.
 */
export interface SceneCard {
  readonly id: string;
  /**
   * Goes to /api/scenes/start along with the id and the title, but scnMessage leaves it out of the
   * sentence.
   */
  readonly cat: string;
  /**
   * Opens the message by itself; the clauses about how, what to skip and the task name follow in
   * brackets after a blank line, or not at all when each is empty.
   */
  readonly t: string;
  /**
   * Shown text that is also compared: exactly "一次" makes scnRunStart drop the card after a start,
   * and lets hasBegun take its absence from the pool as a begun run. Reworded, such a card would
   * only be refetched.
   */
  readonly freq: string;
  /**
   * Positions matter, since the owner's selection holds indexes into this list. With c-brief and a
   * selection of 0 and 3, entries 1 and 2 are optional and unselected, so the message says to skip
   * them; an entry without the third value is never named there. Each kind needs an entry in
   * SCENE_KINDS, whose name is read unchecked.
   */
  readonly uses: readonly SceneUse[];
  /**
   * Empty, it drops its clause from the message.
   */
  readonly how: string;
  /** Shown before a category is chosen. */
  readonly top?: true;
  /** One of its optional sources at least must take part. */
  readonly needOne?: true;
  /** The rest only cards have that the daemon has picked. */
  readonly pick?: true;
  /**
   * After a start the pool is refetched at once for a pinned card and soon for others; "一次" is
   * tested first, so such a card is dropped even when pinned.
   */
  readonly pinned?: boolean;
  readonly watching?: boolean;
  readonly why?: string;
  readonly from?: readonly [kind: string, label: string];
  readonly exp?: string;
  readonly pb?: string;
  readonly fix?: string;
  readonly app?: string;
  readonly made?: string;
}

/**
 * A scheduled card states its time in several places that must agree: c-weekly has 17:00 in freq
 * and in its cron entry, and 17 点 in how, which reaches the Vozud.
 */
export const SCENES_COMMON: readonly SceneCard[] = [
  {
    id: "c-wxreply",
    cat: "msg",
    top: true,
    t: "帮我回复微信消息",
    freq: "有事就办",
    uses: [["wechat", "读没回的私聊，写好回复，你点头后用电脑微信发出去"]],
    how: "把没回的微信私聊一条条看过，按你的口吻各写一条回复。你看过、改过、点了头，才从这台电脑的微信发出去",
  },
  {
    id: "c-brief",
    cat: "cal",
    top: true,
    needOne: true,
    t: "每天早上 8 点，把今天的日程和没回的消息理给我",
    freq: "每天 08:00",
    uses: [
      ["cal", "读今天的日程", true],
      ["wechat", "看谁还在等你回", true],
      ["meet", "看今天有哪些会", true],
      ["cron", "每天 08:00 · 早间简报"],
    ],
    how: "每天早上 8 点在聊天里发你一条：今天几点有什么事，谁还在等你的回复",
  },
  {
    id: "c-promise",
    cat: "msg",
    top: true,
    t: "每晚 9 点，告诉我今天答应了别人什么",
    freq: "每天 21:00",
    uses: [
      ["wechat", "找出你今天答应过的话"],
      ["matter", "把答应的事记成事项，到点提醒你", true],
      ["cron", "每天 21:00 · 今日承诺"],
    ],
    how: "每晚 9 点把你当天在聊天里答应别人的事列出来：答应了谁、什么事、什么时候要给",
  },
  {
    id: "c-unreplied",
    cat: "msg",
    top: true,
    t: "客户的微信过一天没回，每天上午提醒我",
    freq: "每天 10:00",
    uses: [
      ["wechat", "找出超过一天没回的客户消息"],
      ["cron", "每天 10:00 · 未回提醒"],
    ],
    how: "每天上午 10 点把超过一天没回的客户消息列给你；一条都没有，就不打扰你",
  },
  {
    id: "c-free",
    cat: "cal",
    top: true,
    t: "约人见面时，帮我从日程里找出整块的空闲",
    freq: "有事就办",
    uses: [["cal", "读最近两周的日程，只看空档"]],
    how: "你说要见谁、见多久，就从日历里挑出三段整块的空闲，方便你直接发给对方",
  },
  {
    id: "c-mail",
    cat: "doc",
    top: true,
    t: "邮箱里需要我回的邮件，帮我起草回复",
    freq: "一次",
    uses: [["mail", "读没回的邮件，写好回复，你看过再发"]],
    how: "挑出真正等你回的邮件，每封起草一个回复。你看过、改过，再发出去",
  },
  {
    id: "c-wiki",
    cat: "me",
    top: true,
    t: "根据最近的聊天，更新一下 Wiki 里的我",
    freq: "一次",
    uses: [["wiki", "把新认识到的习惯和喜好写进去，改动都有记录"]],
    how: "从最近两周的聊天里看出你新的习惯和喜好，补进 Wiki。每处改动都能在历史里看到，不对就退回去",
  },
  {
    id: "c-dm",
    cat: "out",
    top: true,
    t: "好友私聊我两小时没回，让分身先接着回",
    freq: "一直",
    uses: [
      ["a2a", "两小时没等到你，就用分身的身份先回"],
      ["wiki", "照你平时的说法回", true],
    ],
    how: "把好友私聊的交还时间设成 2 小时：到时候你还没回，分身先接着聊。拿不准的，它会说你晚点亲自回",
  },
  {
    id: "c-refund",
    cat: "act",
    top: true,
    t: "外卖、网购要退款时，在手机上替我办",
    freq: "有事就办",
    uses: [["phone", "打开外卖或购物应用，替你提交退款"]],
    how: "你说哪一单、为什么退，就在你的手机上把退款申请填好。要密码、要确认的地方，停下来等你",
  },
  {
    id: "c-findpeople",
    cat: "team",
    top: true,
    t: "要找外包的人时，先替我问好档期和报价",
    freq: "有事就办",
    uses: [
      ["a2a", "和对方的分身问档期、问报价"],
      ["wiki", "参考你以前合作过的人", true],
    ],
    how: "在发现广场挑三个合适的人，由分身找他们的分身问清档期和报价，列成一张表给你选",
  },
  {
    id: "c-meetnote",
    cat: "cal",
    t: "每天下班前，把今天开会的纪要和我答应的事理出来",
    freq: "每天 18:00",
    uses: [
      ["meet", "读今天的会议记录"],
      ["matter", "把答应的事记成事项", true],
      ["cron", "每天 18:00 · 会议纪要"],
    ],
    how: "每天 18 点把当天每个会的要点列出来，再分开写：你答应了谁什么，别人答应了你什么",
  },
  {
    id: "c-weekly",
    cat: "doc",
    t: "每周五把这周做的事写成周报，放进腾讯文档",
    freq: "每周五 17:00",
    uses: [
      ["matter", "看这周办完了哪些事"],
      ["wechat", "从聊天里补上没记下来的", true],
      ["docs", "新建一篇周报，写好初稿"],
      ["cron", "每周五 17:00 · 周报"],
    ],
    how: "每周五 17 点，用这周的事项和聊天写出周报的初稿，放进腾讯文档，最后由你定稿",
  },
  {
    id: "c-stranger",
    cat: "out",
    t: "陌生人的分身找上门，先帮我问清楚来意",
    freq: "一直",
    uses: [["a2a", "先问对方是谁、有什么事"]],
    how: "打开陌生人接待：陌生人的分身来了，先问清是谁、想做什么。推销的直接谢绝，其余的告诉你",
  },
  {
    id: "c-downloads",
    cat: "act",
    t: "把电脑的下载文件夹按类型整理一下",
    freq: "一次",
    uses: [["pc", "整理下载文件夹，动手前先给你看清单"]],
    how: "把下载的文件分成文档、图片、安装包和压缩包。先列清单给你看，点头再动；放了一个月的安装包会问你要不要删",
  },
  {
    id: "c-card",
    cat: "team",
    t: "把我的能力名片挂出去，有人来问先替我聊",
    freq: "一次",
    uses: [
      ["card", "照 Wiki 写一张名片，你看过再发布"],
      ["a2a", "有人来问，分身先聊", true],
    ],
    how: "从 Wiki 里整理出你会什么、能帮什么，写成能力名片。你看过再发布；有人来问，分身先聊清楚",
  },
  {
    id: "c-portrait",
    cat: "me",
    t: "看看分身眼里的我，哪里不对帮我改",
    freq: "一次",
    uses: [["wiki", "列出对你的十条看法，照你说的改"]],
    how: "把分身对你的十条看法一条条列出来，你说对不对，它就照着改 Wiki",
  },
];
