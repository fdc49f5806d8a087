// What there is on the app market. Most of it runs everywhere and needs nothing; some needs what this machine lacks,
// some runs on other systems only, and some has trouble of its own.

import { apps, friends, many, marketApps, organizations, owner, sources, strangers } from "../cast";
import type { Look } from "./covers";

/**
 * Holds the market's sample listings and the shape they share. Apps that the cast already knows go
 * through a helper that maps their names and authors onto that shape, while the rest are written
 * out in full. When the large sample is asked for, numbered copies of the same entries fill the
 * list up to a fixed size. The optional fields steer what the market does with an app: whether it
 * has a cover, whether it runs here, what it lacks and how its installation fails.
 */
export interface Listing {
  /** Its address on the market, and what the app goes by once it is installed. */
  readonly id: string;
  readonly title: string;
  readonly about: string;
  readonly author: string;
  readonly emoji: string;
  /**
   * More than a number to show: the market derives the creation date from it and passes it to the
   * cover drawing, so changing it changes those too.
   */
  readonly installs: number;
  /**
   * Compared for equality and never for order, so "1.2" and "1.2.0" would count as different
   * versions.
   */
  readonly version: string;
  readonly tags?: readonly string[];
  /**
   * Without it the listing has no cover, and its detail page names no tables.
   */
  readonly look?: Look;
  /** What its cover shows. */
  readonly rows: readonly string[];
  /**
   * Matched by exact name against the connected sources; a name that isn't among them is reported
   * as missing.
   */
  readonly collectors?: readonly string[];
  /**
   * Matched by exact name against the few skills the market takes as present.
   */
  readonly skills?: readonly string[];
  /**
   * Left out, the app runs everywhere. An empty list would mean the opposite, because no system is
   * found in it. The comparison is exact, including upper and lower case.
   */
  readonly platforms?: readonly string[];
  /** The first install breaks off halfway; or its package is never let in. */
  readonly trouble?: "halfway" | "unsigned";
  /** Published by the owner. */
  readonly own?: boolean;
}

const { lin, chen, he, xiaoman } = friends;

/**
 * The cast's `name` becomes the id, which is how the market recognises an installed app. `rest` is
 * spread last, so a field given there replaces the one taken from the cast.
 */
const fromCast = (
  { name, title, about, author }: { name: string; title: string; about: string; author?: { name: string } },
  rest: Pick<Listing, "emoji" | "installs" | "version" | "rows"> & Partial<Listing>,
): Listing => ({ id: name, title, about, author: author?.name ?? "", ...rest });

/**
 * Ids must be unique, since a lookup takes the first match. The position matters too: the numbered
 * copies are made by walking this list in order, so a new entry in the middle shifts which app
 * stands at a given place in the large sample.
 */
const listed: readonly Listing[] = [
  fromCast(apps.promises, {
    ...{ emoji: "🤝", installs: 342, version: "1.4", look: "list", tags: ["提醒", "人情"] },
    rows: ["周五前把合同发给陈屿", "陪妈妈去看牙", "给小满找一本画册", "把梯子还给三号楼"],
    collectors: [sources.wechat.name, "滴答清单"],
    skills: ["提醒"],
  }),
  fromCast(apps.ledger, {
    ...{ emoji: "🧾", installs: 518, version: "2.0", look: "bars", tags: ["记账"] },
    rows: ["买菜", "房贷以外的房子", "孩子", "出门吃饭"],
    collectors: [sources.mail.name, sources.wechat.name],
  }),
  fromCast(marketApps.chores, {
    ...{ emoji: "🧹", installs: 97, version: "1.2.0", look: "week" },
    rows: ["洗碗", "倒垃圾", "浇花", "遛狗"],
  }),
  fromCast(marketApps.packing, {
    ...{ emoji: "🧳", installs: 206, version: "1.2.0", look: "list" },
    rows: ["身份证", "防晒", "妈妈的药", "充电器"],
    collectors: [sources.weather.name],
  }),
  fromCast(marketApps.fridge, {
    ...{ emoji: "🥬", installs: 31, version: "1.2.0" },
    rows: ["食材", "菜谱"],
    collectors: [sources.photos.name],
    skills: ["认图"],
  }),
  fromCast(marketApps.unread, {
    ...{ emoji: "📚", installs: 64, version: "1.0", look: "bars" },
    rows: ["第三章", "第九章", "刚翻开", "还剩后记"],
  }),
  {
    ...{ id: "deep-sleep", title: "睡得怎么样", emoji: "🌙", author: strangers.qiao.name, installs: 890 },
    about: "手环记下的钟点连成一条线。睡不好的那几天，替你想想前一晚做了什么。",
    ...{ version: "3.1", look: "bars", tags: ["健康"], rows: ["周四", "周五", "周六", "周日"] },
    collectors: ["手环"],
    skills: ["画图", "提醒"],
  },
  {
    ...{ id: "utilities-at-home", title: "水电燃气", emoji: "💡", author: he.name, installs: 143 },
    about: "三张账单放在一起看，哪个月多了、多在哪，一眼就明白。",
    ...{ version: "1.1", look: "bars", rows: ["水", "电", "燃气", "宽带"], collectors: [sources.mail.name] },
  },
  {
    ...{ id: "timetable", title: "小学课程表", emoji: "🎒", author: xiaoman.name, installs: 277 },
    about: "明天上什么课、带什么东西，晚上八点说一次。",
    ...{ version: "1.6", look: "week", rows: ["早读", "上午", "下午", "课后"] },
  },
  {
    ...{ id: "desk-cleaner", title: "桌面收拾", emoji: "🗂️", author: "程一白", installs: 1204 },
    about: "桌面上的文件每晚归到该去的地方，第二天早上给你一张单子。",
    ...{ version: "2.3", look: "list", rows: ["发票 3 张", "截图 18 张", "没名字的文档", "安装包"] },
    platforms: ["windows"],
  },
  {
    ...{ id: "shortcuts", title: "快捷指令箱", emoji: "⌨️", author: "麦子", installs: 65, version: "0.9" },
    about: "说一句话，电脑上的五步变成一步。",
    ...{ rows: ["指令"], platforms: ["Darwin", "haiku"] },
  },
  {
    ...{ id: "trail-weather", title: "山里的天气", emoji: "⛰️", author: chen.name, installs: 188 },
    about: "按海拔看风和雨。下过雨的路段标出来，集合前一晚再看一次。",
    ...{ version: "1.3", look: "week", rows: ["北坡线", "溪谷线", "山脊", "营地"] },
    collectors: [sources.weather.name],
    trouble: "halfway",
  },
  {
    ...{ id: "exhibitions", title: "周末看什么展", emoji: "🖼️", author: lin.name, installs: 412 },
    about: "城里的展按快撤的排前面，远近和票价写在旁边。",
    ...{ version: "2.2", look: "list", rows: ["旧海报展", "小册子市集", "版画展", "植物标本"] },
  },
  {
    ...{ id: "free-money", title: "每天多赚一点", emoji: "💰", author: "", installs: 3, version: "9.9" },
    about: "把钱包交给我，什么都不用管。",
    ...{ rows: [], trouble: "unsigned" },
  },
  {
    ...{ id: "birthdays", title: "谁快过生日", emoji: "🎂", author: "叶小满", installs: 623, version: "1.3" },
    about: "提前一周提醒，顺便说去年送了什么。",
    ...{ look: "list", rows: ["小满", "妈妈", "周老师", "陈屿"], trouble: "halfway" },
  },
  {
    ...{ id: "plants", title: "阳台上种了什么", emoji: "🪴", author: he.name, installs: 156 },
    about: "每盆一页：什么时候浇的水，什么时候换的盆，去年这天开了几朵。",
    ...{ version: "1.0", look: "list", rows: ["薄荷", "栀子", "番茄", "不知道叫什么的那盆"] },
  },
  {
    ...{
      id: "club-votes",
      title: "下次读哪本",
      emoji: "🗳️",
      author: organizations.readers.name,
      installs: 48,
    },
    about: "群里提过的书自动排上，投票到周三晚上，没投的人它会去问。",
    ...{ version: "1.2", look: "bars", rows: ["长篇", "短篇集", "游记", "一本很厚的"] },
    collectors: [sources.wechat.name],
  },
  {
    ...{ id: "old-letters", title: "旧信", emoji: "✉️", author: "沈知微", installs: 0, version: "1.0" },
    about: "十年前的今天，你给谁写过什么。",
    ...{ look: "list", rows: ["给林晚", "给房东", "给自己", "没寄出的"], collectors: [sources.mail.name] },
  },
  {
    ...{
      id: "seeds",
      title: "种子交换",
      emoji: "🌱",
      author: owner.name,
      installs: 12,
      version: "0.4",
      own: true,
    },
    about: "邻居之间换种子，谁有什么、谁想要什么。",
    ...{ look: "list", rows: ["向日葵", "小番茄", "紫苏", "凤仙花"] },
  },
];

/** The market as it is after a few good years. */
const more = (i: number): Listing => {
  // Called with indexes from the list's length upwards and wraps around: with 19 entries, index 19
  // is the first one again and index 299 is the fifteenth.
  const one = listed[i % listed.length]!;
  // Starts at 2 for the first copies, as 19 / 19 + 1 is 2, so a copy's id such as "plants-2" never
  // equals the original's. Index 299 belongs to round 16.
  const round = Math.floor(i / listed.length) + 1;
  // The overrides must follow the spread of the original. They clear `own` and `trouble`, so
  // copies install without breaking off, but platforms and needed collectors or skills carry over.
  // Installs are scattered by a remainder: 342 at index 19 becomes 2394 % 109 = 105.
  return {
    ...one,
    ...{ id: `${one.id}-${round}`, title: `${one.title} ${round}`, installs: (one.installs * 7) % (90 + i) },
    ...{ own: false, trouble: undefined },
  };
};

/**
 * The size of the large sample, originals included: 19 written entries leave 281 to generate.
 */
const ALL = 300;

/**
 * Decided once at load. The offset passed to `more` lets the copies go on where the originals
 * stop.
 */
export const listings: readonly Listing[] = [
  ...listed,
  ...(many() ? Array.from({ length: ALL - listed.length }, (_, i) => more(i + listed.length)) : []),
];
