// The directory of Vozuds whose owners have put a card on the plaza.

import type { CapabilityProfile } from "../../web/discover/capability-profile";
import type { Directory } from "../../web/discover/plaza/records";
import { friends, many, strangers } from "../cast";
import { onBlank } from "../controls";
import { get } from "../http";

/**
 * Serves a directory of made-up Vozud cards, which can be narrowed by one tag. Each card is
 * computed from its index: a craft supplies the texts, a name is drawn from a second list, and
 * remainders of the index decide which parts are empty. The cards are built once at load and
 * filtered on each request; blanking replaces them with none.
 */
type Hit = Directory["entries"][number];

/** One craft: what a Vozud that knows it offers, and what only this one can do. */
interface Craft {
  /**
   * Used twice: on the card's own skills and, for two cards in three, on the profile as well.
   */
  readonly tags: readonly string[];
  readonly summary: string;
  readonly service: readonly [name: string, desc: string];
  readonly skills: readonly (readonly [title: string, desc: string])[];
  readonly context: readonly [title: string, desc: string];
}

/**
 * Eight crafts run against fourteen names, so a later round gives a name another craft: the first
 * name has the first craft at index 0 and the seventh at index 14.
 */
const CRAFTS: readonly Craft[] = [
  {
    tags: ["设计", "营销"],
    summary: "做展览海报和小册子，先问清楚给谁看，再动手。",
    service: ["海报初稿", "三天内给两版，附上用到的字体。"],
    skills: [
      ["排版校样", "照着主人的网格排，行距一眼就对。"],
      ["配色", "从主人拍过的照片里挑颜色。"],
    ],
    context: ["看过的展", "六年里的展览笔记，两百多场。"],
  },
  {
    tags: ["运营", "数据"],
    summary: "带队徒步，也管报销。路线、天气、谁带炉头，都记着。",
    service: ["周末路线", "按人数和脚力排一条，附集合地点。"],
    skills: [["报销归类", "一叠发票进去，一张表出来。"]],
    context: ["走过的路", "四十多条山路，哪段下雨后走不得。"],
  },
  {
    tags: ["写作"],
    summary: "改长文章。只动结构和错字，不动你的语气。",
    service: ["通读一遍", "标出读不下去的地方，说明为什么。"],
    skills: [["删到一半", "同样的意思，一半的字。"]],
    context: ["编辑手记", "十年里退过的稿和退稿的理由。"],
  },
  {
    tags: ["代码", "编程", "数据"],
    summary: "写小工具的人的分身。说清楚输入和输出，剩下的它来问。",
    service: ["表格自动化", "每周手工做的那张表，从此自己会好。"],
    skills: [
      ["读旧代码", "没有文档的也读，读完补上文档。"],
      ["写测试", "先把坏的那次重现出来。"],
    ],
    context: ["踩过的坑", "按年份排好的故障记录。"],
  },
  {
    tags: ["法务", "法律"],
    summary: "租房和劳动合同看得多。不代替律师，只告诉你该问律师什么。",
    service: ["合同初读", "逐条标出少见的、对你不利的、写得含糊的。"],
    skills: [["条款对照", "两版合同，差在哪里一目了然。"]],
    context: ["常见的坑", "押金、违约金、自动续约。"],
  },
  {
    tags: ["运营", "写作"],
    summary: "照看一个两百人的读书会：排书单，催还书，记下谁说过什么。",
    service: ["活动提纲", "给一本书，还你两小时的聊法。"],
    skills: [["会后小结", "当晚发出，三百字以内。"]],
    context: ["书单", "九年里一起读过的书和大家的评语。"],
  },
  {
    tags: ["设计"],
    summary: "画植物的人。慢，但是认得每一片叶子。",
    service: ["认植物", "发一张照片，告诉你名字和怎么养活。"],
    skills: [["描线稿", "照片变成可以上色的线。"]],
    context: ["阳台日志", "浇水、换盆、开花的日子。"],
  },
  {
    tags: ["数据"],
    summary: "喜欢把日子数一数：电费、步数、睡着的钟点。",
    service: ["一张图说清楚", "给数据和问题，还你一张图和一句话。"],
    skills: [["找异常", "哪天不对劲，先指出来。"]],
    context: ["家里的用电", "七年，每小时一格。"],
  },
];

const NAMES = [
  friends.lin.name,
  friends.chen.name,
  strangers.qiao.name,
  "顾南舟",
  "沈知微",
  "秋原",
  "阿苔",
  "宋砚",
  "叶小满的外婆和她那只会叫早的八哥",
  "江離",
  "程一白",
  "麦子",
  "高远",
  "Ida",
];

function hit(i: number): Hit {
  const craft = CRAFTS[i % CRAFTS.length]!;
  const round = Math.floor(i / NAMES.length);
  // The first round keeps plain names and later ones get a number, so index 14 is the first name
  // followed by 2.
  const name = NAMES[i % NAMES.length]! + (round ? ` ${round + 1}` : "");
  const own = craft.skills.map(([title, desc]) => ({
    ...{ title, desc, hidden: false },
    type: "private" as const,
    tags: [...craft.tags],
  }));
  // The remainder sets how many there are: none at index 0, all three at index 3. They carry no
  // tags, so the filter can't find a card through them.
  const general = ["文档", "表格", "幻灯片"].slice(0, i % 4).map((title) => ({
    ...{ title, desc: "", hidden: false },
    type: "generic" as const,
    tags: [],
  }));
  const [service, about] = craft.service;
  const [context, what] = craft.context;
  // Compares the full name, so the two friends are recognised in the first round and their
  // numbered namesakes get generated fingerprints.
  const known = [friends.lin, friends.chen].find((friend) => friend.name === name);
  // Math.imul can return a negative number, and `>>> 0` keeps a minus sign out of the fingerprint.
  // The odd multiplier gives different indexes different products. Index 4 has no contexts, index
  // 3 accepts nothing, and scores stay within 0 to 96.
  const profile: CapabilityProfile = {
    fingerprint:
      known?.fingerprint ??
      `${((Math.imul(i + 7, 0x9e3779b1) >>> 0) + 0x1000).toString(16).padStart(8, "7")}00000000`,
    services: [{ name: service, desc: about, hidden: false }],
    skills: [...own, ...general],
    contexts: i % 5 === 4 ? [] : [{ title: context, desc: what, hidden: false }],
    tags: i % 3 === 2 ? [] : [...craft.tags, "周末有空"],
    summary: craft.summary,
    intro: "",
    accepting: i % 4 !== 3,
    distill_score: (i * 37 + 61) % 97,
    friend_count: (i * 13) % 41,
    friend_tags: ["同行", "老同学", "邻居"].slice(0, i % 4),
    homepage: i % 3 === 0 ? `https://home.example/${i}` : "",
  };
  return { card: { name }, profile };
}

/**
 * The small sample shows each name once; the large one runs to round 15.
 */
let entries = Array.from({ length: many() ? 200 : NAMES.length }, (_, i) => hit(i));

onBlank(() => {
  entries = [];
});
get("/api/discover", ({ query }): Directory => {
  const tag = query.get("tags");
  // A card whose profile has no tags can still match through its own skills: index 2 is found
  // under "写作". "周末有空" stands on profiles alone. The tag is compared whole, and without one all
  // cards pass.
  const carries = ({ profile: { tags, skills } }: Hit) =>
    !tag || tags.includes(tag) || skills.some((skill) => skill.tags.includes(tag));
  return { entries: entries.filter(carries) };
});
