// What the Vozuds have agreed on for each mission, and how far it has come.

import type { missions } from "../cast";
import { type ago, dayIn } from "../clock";

/**
 * The last step is the present state, so a new one goes at the end. Each step's time is a span
 * back from now, in the form that ago takes, so the spans shrink down the list: photos goes from
 * 18 days to 17 days 20 hours, 17 days, and 16 days 3 hours for its rework.
 */
interface Terms {
  /**
   * May run over several lines, as the numbered points of route do.
   */
  goal: string;
  /**
   * Left out altogether where nothing was named, as in contract, instead of being set to an empty
   * string.
   */
  deliverable?: string;
  /**
   * Must be there even when no conditions were set; photos has an empty list.
   */
  acceptance: string[];
  /** 0 is open to bargaining. */
  budget: number;
  /**
   * Text to be shown, not a date to reckon with: some are phrases, some come from dayIn, and it is
   * empty where no deadline was set.
   */
  deadline: string;
  /** Each state that it has entered; the last is how it stands. */
  steps: readonly (readonly [status: string, when: Parameters<typeof ago>[0]])[];
}

/**
 * A mission of the cast without terms here doesn't compile. The ledger in points.ts reads the
 * budgets of booklet and tickets from this table but writes out its other sums, and its times
 * follow the steps: cat is settled 10 days back, where the ledger pays 35, and route is assigned 7
 * days and 2 hours back, where it freezes 40. Whoever changes a budget or a step has to bring
 * those rows along. Deadlines from dayIn are worked out once, when the module loads.
 */
export const TERMS: Record<keyof typeof missions, Terms> = {
  route: {
    goal: "从地铁北口到白云岭：\n1. 避开正午没有树荫的一段\n2. 午饭在松间，要提前一天订\n3. 下山的路别和上山的一样",
    deliverable: "一张标好集合点和休息点的路线图",
    acceptance: ["全程不超过 12 公里", "中午前能走到有树荫的地方", "附一张能存进手机的图"],
    budget: 40,
    deadline: "周五晚上",
    steps: [
      ["assigned", { days: 7, hours: 2 }],
      ["in_progress", { days: 7 }],
    ],
  },
  contract: {
    goal: "英文版逐条对照中文版，数字和日期不能错。\n原件：/home/acheng/contracts/riverside_lease_agreement_with_annexes_a_to_f.docx",
    acceptance: ["31 条都对过", "有出入的标出来"],
    budget: 60,
    deadline: dayIn(-2),
    steps: [
      ["assigned", { days: 5 }],
      ["in_progress", { days: 4, hours: 20 }],
      ["delivered", { days: 4 }],
    ],
  },
  photos: {
    goal: "海边那天一共三百多张，要有人脸、不要重复的。",
    acceptance: [],
    budget: 25,
    deadline: "",
    steps: [
      ["assigned", { days: 18 }],
      ["in_progress", { days: 17, hours: 20 }],
      ["delivered", { days: 17 }],
      ["rework", { days: 16, hours: 3 }],
    ],
  },
  stories: {
    goal: "一个半小时能读完三篇，最好有一篇是写冬天的。",
    deliverable: "书名、页数和在哪儿能读到",
    acceptance: ["每篇不超过 30 页", "至少一篇没人读过"],
    budget: 30,
    deadline: dayIn(3),
    steps: [
      ["assigned", { days: 6 }],
      ["in_progress", { days: 5, hours: 22 }],
      ["delivered", { days: 2, hours: 4 }],
      ["accepted", { hours: 5 }],
    ],
  },
  camera: {
    goal: "爸爸那台海鸥 4A 快门卡住了，要能当面看的师傅。",
    acceptance: ["修之前先报价"],
    budget: 20,
    deadline: "",
    steps: [["open", { days: 1, hours: 3 }]],
  },
  films: {
    goal: "十四盘小带子，转好以后按年份放进网盘。",
    acceptance: ["每盘一个文件", "原带完好寄回"],
    budget: 0,
    deadline: "春节前",
    steps: [
      ["open", { days: 4 }],
      ["bidding", { days: 3 }],
    ],
  },
  newYear: {
    goal: "两家人一起走三天，老人不爬山。",
    acceptance: [],
    budget: 0,
    deadline: "",
    steps: [["draft", { hours: 20 }]],
  },
  cat: {
    goal: "周六上午有人来看房，豆包不能留在屋里。",
    acceptance: ["带上它的毯子"],
    budget: 35,
    deadline: "周六 9:00",
    steps: [
      ["assigned", { days: 12 }],
      ["in_progress", { days: 11, hours: 20 }],
      ["delivered", { days: 10, hours: 5 }],
      ["accepted", { days: 10, hours: 4 }],
      ["settled", { days: 10 }],
    ],
  },
  shelf: {
    goal: "三号楼门口那两个，回收站下午五点关门。",
    acceptance: [],
    budget: 15,
    deadline: "",
    steps: [
      ["assigned", { days: 22 }],
      ["cancelled", { days: 21 }],
    ],
  },
  projector: {
    goal: "七点到九点，用完当晚送回。",
    acceptance: ["带一根 HDMI 线"],
    budget: 10,
    deadline: "",
    steps: [
      ["assigned", { days: 9 }],
      ["rejected", { days: 8, hours: 21 }],
    ],
  },
  foreword: {
    goal: "两百字以内，说说为什么都是黑白的。",
    acceptance: ["别用成语", "能念出来"],
    budget: 45,
    deadline: "下周三",
    steps: [["assigned", { hours: 2 }]],
  },
  swaps: {
    goal: "把群里这个月说要送、要换的东西排成一张表。",
    deliverable: "一张带照片和楼层的表",
    acceptance: ["送掉的划掉", "每样写明找谁"],
    budget: 50,
    deadline: "月底",
    steps: [
      ["assigned", { days: 8 }],
      ["in_progress", { days: 7, hours: 23 }],
      ["delivered", { days: 3 }],
      ["accepted", { days: 2 }],
    ],
  },
  booklet: {
    goal: "三十二页，只挑错字，不改句子。",
    acceptance: ["页码和目录对得上"],
    budget: 80,
    deadline: dayIn(-12),
    steps: [
      ["assigned", { days: 20 }],
      ["in_progress", { days: 19, hours: 22 }],
      ["delivered", { days: 16 }],
      ["accepted", { days: 15, hours: 20 }],
      ["settled", { days: 15 }],
    ],
  },
  tickets: {
    goal: "三趟早班车，哪趟坐得下六个人。",
    acceptance: [],
    budget: 12,
    deadline: "",
    steps: [
      ["assigned", { days: 6, hours: 4 }],
      ["in_progress", { days: 6, hours: 3 }],
      ["delivered", { days: 6, hours: 1 }],
      ["accepted", { days: 5, hours: 23 }],
      ["settled", { days: 5, hours: 22 }],
    ],
  },
};
