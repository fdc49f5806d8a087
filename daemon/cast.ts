// Who and what there is in the sample data, each once. So a card in the chat leads to the matter that the matters page
// shows, and a friend in the list is the member of the group, the author of the app and the partner of the mission.
//
// Here stands only who they are and who belongs to whom. Whatever else a feature knows of them it keeps in its own
// file, by the same names; the compiler then asks for a word about everybody:
//
//   const DETAILS: Record<keyof typeof matters, { status: string }> = { moving: { status: "parent" }, … };
//   const rows = withDetails(matters, DETAILS);
//
// Whoever only points at somebody says it by name: `matter_id: matters.phonePlan.id`, `from: friends.lin.fingerprint`.

/** Everybody of one kind, by names that the compiler knows: `all<Kind>()({ name: … })`. */
const all =
  <Kind>() =>
  <Name extends string>(part: Readonly<Record<Name, Readonly<Kind>>>) =>
    part;

interface Person {
  fingerprint: string;
  /** What the owner calls them. */
  name: string;
  about: string;
}

/** Goes everywhere by the name that they give themselves, which is empty until there is a Vozud here. */
export const owner: Person = { fingerprint: "acheng0000000000000000", name: "阿澄", about: "主人。" };

export const friends = all<Person>()({
  lin: { fingerprint: "linwan0000000000000000", name: "林晚", about: "做设计，爱看展，周末下午有空。" },
  chen: { fingerprint: "chenyu0000000000000000", name: "陈屿", about: "徒步的领头人，也管报销。" },
  mama: { fingerprint: "mama000000000000000000", name: "妈妈", about: "膝盖不好，不爱麻烦人。" },
  zhou: {
    fingerprint: "zhoulaoshi000000000000",
    name: "周老师（三年二班班主任，兼管课后足球和家长读书角）",
    about: "什么都管一点。",
  },
  he: { fingerprint: "heyutong00000000000000", name: "何雨桐", about: "从前的室友，住三号楼。" },
  /** Has taken the owner off his list. */
  xu: { fingerprint: "laoxu00000000000000000", name: "房东老许", about: "旧房的房东。" },
  xiaoman: {
    fingerprint: "xiaoman000000000000000",
    name: "小满",
    about: "何雨桐的妹妹，喜欢画册。",
  },
  /** Hasn't accepted yet. */
  azhe: { fingerprint: "azhe000000000000000000", name: "阿哲", about: "陈屿的同事。" },
});

/** People whom the owner doesn't know yet. */
export const strangers = all<Person>()({
  qiao: { fingerprint: "qiaoyi0000000000000000", name: "乔一", about: "读书会上坐你旁边的。" },
});

/** Helpers that the owner made beside the Vozud; each goes by its name. */
export const agents = all<{ name: string; persona: string }>()({
  translator: { name: "译者", persona: "中英互译，合同逐条对照，拿不准的地方标出来。" },
  bookkeeper: { name: "账房", persona: "每天记账，月底给我一张图。" },
  proofreader: { name: "校对", persona: "只挑错字，不改句子。" },
});

const { lin, chen, mama, he, xiaoman, xu } = friends;

export const groups = all<{ gid: string; name: string; founder: Person; members: readonly Person[] }>()({
  hike: { gid: gid("hike"), name: "周末徒步", founder: chen, members: [owner, lin, chen, he] },
  neighbours: {
    gid: gid("neighbours"),
    name: "三号楼邻居互助与闲置交换",
    founder: he,
    members: [owner, he],
  },
  bookClub: { gid: gid("bookclub"), name: "读书会筹备", founder: owner, members: [owner, chen, lin] },
  family: { gid: gid("family"), name: "一家人", founder: mama, members: [owner, mama] },
  /** Only the landlord writes here. */
  notices: { gid: gid("notices"), name: "临江路房客通知", founder: xu, members: [owner, xu, he] },
  /** Was dissolved long ago. */
  flat: { gid: gid("flat"), name: "合租那几年", founder: he, members: [owner, he] },
});

function gid(name: string): string {
  return name.padEnd(32, "0");
}

export const organizations = all<{ id: string; name: string }>()({
  readers: { id: "yunshangdushuhui000001", name: "云上读书会" },
  garden: { id: "qingmiaoshequ000000002", name: "青苗社区花园" },
  /** Has invited the owner, who hasn't joined yet. */
  choir: { id: "beianhechangtuan000003", name: "北岸合唱团" },
});

/** The owner's conversations with their Vozud that others point at, and what each began with. */
export const conversations = all<{ id: string; opening: string }>()({
  today: { id: "today", opening: "帮我看看今天的安排" },
  weekly: { id: "weekly", opening: "周报怎么写得短一点" },
  shanghai: { id: "shanghai", opening: "上海三日行程，带爸妈，别太赶" },
  everything: { id: "everything", opening: "把你会发的消息都给我看一遍" },
  moving: { id: "moving", opening: "搬家那一年，从找房子开始记" },
});

interface Matter {
  id: string;
  title: string;
  /** The matter that it is a part of. */
  parent?: string;
}

export const matters = all<Matter>()({
  moving: { id: "m1", title: "搬家到临江路" },
  movers: { id: "m2", title: "选一家搬家公司", parent: "m1" },
  broadband: { id: "m3", title: "宽带和燃气过户", parent: "m1" },
  oldFlat: { id: "m4", title: "旧房退租", parent: "m1" },
  checkup: { id: "m5", title: "给妈妈约体检" },
  phonePlan: { id: "m6", title: "给妈妈换手机套餐" },
  tickets: { id: "m7", title: "周六徒步的车票" },
  carInsurance: { id: "m8", title: "车险续保" },
  pageFour: { id: "m9", title: "补上方案第 4 页的数据" },
  /** Only a suggestion so far. */
  bookList: { id: "m10", title: "给读书会排一月的书单" },
  invoices: { id: "m11", title: "十二月的发票按月归档" },
  gift: { id: "m12", title: "小满的生日礼物寄出" },
});

/** What the Vozud asks the owner, in the chat and on the page of the matter. */
export const questions = all<{ id: string; matter: string; say: string }>()({
  movers: { id: "q1", matter: matters.movers.id, say: "三家报价都到了，选哪一家？" },
  phonePlan: { id: "q2", matter: matters.phonePlan.id, say: "套餐有两种合适，你定一个？" },
  /** Already done; the owner can only take it back. */
  checkup: { id: "q3", matter: matters.checkup.id, say: "我把周四的体检改到了周五上午。" },
  /** Belongs to no matter. */
  letter: { id: "q4", matter: "", say: "回给物业的信写好了，你点个头我再发。" },
});

/** Whoever takes on a mission that is open to all. */
const anybody: Person = { fingerprint: "", name: "", about: "" };

/** Contracts between the Vozud of the owner and those of friends. */
export const missions = all<{ id: string; title: string; from: Person; to: Person }>()({
  route: { id: "t1", title: "周六的路线", from: owner, to: lin },
  contract: { id: "t2", title: "核对合同的英文版", from: chen, to: owner },
  photos: { id: "t3", title: "从海边的照片里挑二十张", from: owner, to: he },
  stories: { id: "t4", title: "给读书会挑三个短篇", from: owner, to: chen },
  camera: { id: "t5", title: "找一位会修老相机的师傅", from: owner, to: anybody },
  films: { id: "t6", title: "把十年的家庭录像转成文件", from: owner, to: anybody },
  newYear: { id: "t7", title: "一起排春节的行程", from: owner, to: lin },
  cat: { id: "t8", title: "看房那天帮忙看两小时猫", from: owner, to: xiaoman },
  shelf: { id: "t9", title: "把旧书架送去回收站", from: owner, to: he },
  projector: { id: "t10", title: "读书会那晚借用投影仪", from: owner, to: chen },
  foreword: { id: "t11", title: "给影展写一段开场白", from: lin, to: owner },
  swaps: { id: "t12", title: "理一份三号楼的闲置清单", from: he, to: owner },
  booklet: { id: "t13", title: "校对展览的小册子", from: lin, to: owner },
  tickets: { id: "t14", title: "比一比周六的早班车", from: chen, to: owner },
});

/** Where the owner's Vozud runs; the first is its centre. */
export const devices = all<{ id: string; name: string }>()({
  study: { id: "d1", name: "书房的电脑" },
  phone: { id: "d2", name: "我的手机" },
  tablet: { id: "d3", name: "客厅平板" },
});

/** What flows in from outside. Apps subscribe to a source by its id. */
export const sources = all<{ id: string; name: string; device: { id: string; name: string } }>()({
  calendar: { id: "calendar", name: "日历", device: devices.study },
  mail: { id: "mail", name: "邮箱", device: devices.study },
  wechat: { id: "wechat", name: "我的微信", device: devices.study },
  weather: { id: "weather", name: "天气", device: devices.study },
  drive: { id: "drive", name: "网盘", device: devices.study },
  photos: { id: "photos", name: "手机相册", device: devices.phone },
});

interface App {
  /** Its key in every address. */
  name: string;
  title: string;
  about: string;
  sources: readonly { id: string }[];
  /** Who published it on the market; without anybody the Vozud built it. */
  author?: { name: string };
}

export const apps = all<App>()({
  brief: {
    name: "morning-brief",
    title: "晨间简报",
    about: "把夜里的邮件、日历和天气理成一页，起床先看它。",
    sources: [sources.mail, sources.calendar, sources.weather],
  },
  ledger: {
    name: "ledger",
    title: "家庭账本",
    about: "从账单短信和小票里记账，月底告诉你钱花在哪。",
    sources: [sources.mail, sources.wechat],
    author: chen,
  },
  agenda: {
    name: "agenda",
    title: "日程管家",
    about: "盯着日历，冲突和空档提前一天说。",
    sources: [sources.calendar],
  },
  invoices: {
    name: "invoices",
    title: "发票归档",
    about: "邮件里的发票存进文件中心，按月份和抬头归好。",
    sources: [sources.mail],
  },
  reading: {
    name: "reading",
    title: "读书笔记",
    about: "把划线和笔记按主题归进 Wiki，周日理一次。",
    sources: [sources.drive],
  },
  trails: {
    name: "trails",
    title: "Weekend trail conditions",
    about: "周五晚上看天气和路况，给出两条能走的路线。",
    sources: [sources.weather],
  },
  pills: { name: "pills", title: "妈妈的药盒", about: "到点提醒，吃过就记一笔。", sources: [] },
  utilities: {
    name: "utilities",
    title: "水电煤",
    about: "账单到了就记，比上月多三成就说一声。",
    sources: [sources.mail],
  },
  promises: {
    name: "promises",
    title: "承诺本",
    about: "你在聊天里答应过别人的事，到期前一天先问你。",
    sources: [sources.wechat, sources.calendar],
    author: lin,
  },
  album: {
    name: "album",
    title: "家庭相册墙",
    about: "手机里的照片按人和地方排成一面墙，朋友也能看。",
    sources: [sources.photos],
  },
});

/** On the market, and not installed yet. */
export const marketApps = all<Omit<App, "sources">>()({
  chores: { name: "chores", title: "家务轮值表", about: "谁洗碗，谁倒垃圾，一周一换。", author: he },
  packing: { name: "packing", title: "出门清单", about: "去几天、去哪儿，就列出该带的。", author: xiaoman },
  fridge: { name: "fridge", title: "冰箱里还有什么", about: "拍一张，就知道晚饭能做什么。", author: mama },
  unread: {
    name: "unread",
    title: "没读完的那几本",
    about: "每本读到哪儿，今晚接着读哪本。",
    author: organizations.readers,
  },
});

/** Apps on the machines of friends, which they share with the owner. */
export const friendApps = all<{ from: Person; name: string; title: string; shows: readonly string[] }>()({
  exhibitions: {
    from: lin,
    name: "agenda",
    title: "林晚的看展日程",
    shows: ["周六 15:00　旧海报展，银杏街", "下周三 19:00　小册子市集", "月底前　版画展，票已经订了两张"],
  },
  trailLog: { from: chen, name: "trail-log", title: "", shows: ["北坡线　9.4 公里", "溪谷线　7.1 公里"] },
  /** Has been taken back, though it is still listed. */
  garden: { from: he, name: "balcony", title: "阳台上种了什么", shows: [] },
  /** Its machine is off. */
  rent: { from: xu, name: "rent-book", title: "临江路收租本", shows: [] },
});

/** What visitors wrote under an app that the owner shares with everybody. */
export const comments = all<{ id: string; app: string; from: Person; text: string }>()({
  weekend: { id: "c1", app: apps.agenda.name, from: lin, text: "能不能只看周末的？" },
  places: {
    id: "c2",
    app: apps.album.name,
    from: he,
    text: "能不能按地点分一下？去年海边那几张想单独放一起。",
  },
});

/** What the Vozud does by the clock. */
export const scheduled = all<{ id: string; name: string }>()({
  bills: { id: "s1", name: "每天理账单" },
  brief: { id: "s2", name: "早间简报" },
  week: { id: "s3", name: "每周回顾" },
  trails: { id: "s4", name: "周五看路况" },
  rent: { id: "s5", name: "月底对房租" },
  sleep: { id: "s6", name: "睡前提醒" },
});

/** Jobs that the Vozud has picked for the owner, to start with one tap. */
export const scenes = all<{ id: string; title: string }>()({
  weekAhead: { id: "scene-week-ahead", title: "每周日晚上，把下周要见的人和要带的东西列给我。" },
  invoices: { id: "scene-invoices", title: "把十二月的发票理好，发给陈屿" },
  dentist: { id: "scene-dentist", title: "约好周四接妈妈去看牙" },
  watch: { id: "scene-watch", title: "有人在微信上找我，先替我看着" },
  morning: { id: "scene-morning", title: "每天早上 8 点，把日程和没回的消息理给我" },
  leave: { id: "scene-leave", title: "把没休完的年假排进明年一月" },
  gifts: { id: "scene-gifts", title: "给妈妈挑三样生日礼物" },
  album: { id: "scene-album", title: "把海边那几天的照片做成小册子" },
  clients: { id: "scene-clients", title: "客户的微信过一天没回，每天上午提醒我" },
  heating: { id: "scene-heating", title: "问房东暖气什么时候来修" },
});

/** What the owner reported to the makers of the panel. */
export const feedback = all<{ id: string; title: string }>()({
  allDay: { id: "f1", title: "日历里的全天日程排在最后" },
});

/** Pages of the wiki that others point at; the wiki itself has more. */
export const pages = all<{ path: string; title: string; about: string }>()({
  worldview: { path: "internal/worldview.md", title: "世界观", about: "凡事先信一半，剩下的一半自己去看" },
  values: {
    path: "internal/values.md",
    title: "价值观",
    about: "说到做到，麻烦别人之前先自己试一次",
  },
  lin: {
    path: "external/people/林晚.md",
    title: "林晚",
    about: "喜欢看展，周末下午有空，不吃香菜",
  },
  figures: { path: "external/work/口径.md", title: "口径", about: "销售额不含退货，去年三月定的" },
  energy: {
    path: "external/daily/作息与精力.md",
    title: "作息与精力",
    about: "上午清醒，午后两点最困，重要的事排在上午",
  },
});

/** What the Vozud did once, and others point at. */
export const runs = all<{ id: string; of: string }>()({
  /** Wrote into the wiki. */
  agenda: { id: "r-20261221-0700", of: apps.agenda.name },
  /** Stopped halfway, which the owner was told. */
  bills: { id: "r-20261222-2140", of: scheduled.bills.id },
  /** Shows in the chat. */
  weekAhead: { id: "run-week-ahead-1", of: scenes.weekAhead.id },
});

/** A part of the cast as a list, each with what a feature knows of them besides. */
export function withDetails<Key extends string, One extends object, Details extends object>(
  part: Readonly<Record<Key, One>>,
  details: Readonly<Record<Key, Details>>,
): (One & Details)[] {
  return (Object.keys(part) as Key[]).map((key) => ({ ...part[key], ...details[key] }));
}

/**
 * Whether to be many (`--many`): a feature that keeps a list then makes it as long as it gets in the longest life, so
 * that pages are tried with it.
 */
export const many = (): boolean => process.argv.includes("--many");
