// What was said in the owner's groups so far, and how they are kept.

import { groups as cast, friends, owner, strangers, withDetails } from "../cast";
import { ago } from "../clock";
import { messageId, type Said, sampleFile } from "../friends/messages";
import {
  type Group,
  type GroupMessage,
  groups,
  type Local,
  type Member,
  newGroup,
  type Profile,
} from "./table";

const { lin, chen, mama, he, xu } = friends;
const { qiao } = strangers;

interface Details extends Partial<Omit<Group, "profile" | "local" | "messages">> {
  profile?: Partial<Profile>;
  local?: Partial<Local>;
  /**
   * Written oldest first: the loop at the end keeps this order, and the list of groups looks for
   * the latest message from the back.
   */
  said: readonly Said<GroupMessage, { fingerprint: string }>[];
}

const SURNAMES = [..."赵钱孙李周吴郑王冯陈卫蒋沈韩杨朱秦许何吕施张孔曹严华金魏陶姜"];
/**
 * Surnames advance by one and given names by seven, over 30 and 25 characters, so a full name
 * comes back after 150 people: index 1 is 钱磊, and so are 151, 301 and 451.
 */
const GIVEN = [..."明芳军丽强敏静磊洋艳勇娟涛超霞平刚桂英玉兰红波宁斌"];

/** A whole quarter of the town; some go by the same name. */
const neighbours: Member[] = Array.from({ length: 498 }, (_, i) => ({
  fingerprint: `n${String(i).padStart(4, "0")}`.padEnd(22, "x"),
  name: `${SURNAMES[i % SURNAMES.length]}${GIVEN[(i * 7) % GIVEN.length]}`,
}));

/**
 * A group of the cast without an entry here doesn't compile. In neighbours, he and the owner join
 * the 498 made above, which gives 500 members. Commanders are listed by agent, as fingerprints or
 * as "*".
 */
const DETAILS: Record<keyof typeof cast, Details> = {
  hike: {
    admins: [lin.fingerprint],
    local: { vozud_on: true, agents: ["译者", "校对"], commanders: { 译者: ["*"] } },
    voices: { [chen.fingerprint]: ["向导"], [lin.fingerprint]: ["画师"] },
    pins: [
      { id: "p1", body: "雨天改室内攀岩，前一晚八点定", from: chen.fingerprint, ts: ago({ days: 20 }) },
      {
        id: "p2",
        body: "周日七点半，地铁四号线临江路站 B 口集合，过时不候；带够两升水和一件挡风的衣服",
        from: chen.fingerprint,
        ts: ago({ days: 2 }),
      },
    ],
    profile: { rules: "报名的人自己带水。路线由陈屿定，临时不来要提前一天说。" },
    said: [
      [{ days: 3 }, lin, "这周日走哪条？"],
      [{ days: 2 }, chen, "西边的古道，来回三小时", { by: "vozud", auto: true }],
      [{ days: 1, hours: 4 }, owner, "山上有吃的吗"],
      [{ days: 1, hours: 3 }, chen, "带够水，山上没有店"],
    ],
  },
  neighbours: {
    members: [he, owner, ...neighbours],
    local: { muted: true },
    unread: 128,
    said: [[{ hours: 6 }, he, "谁家有梯子借一下"]],
  },
  bookClub: {
    local: { agents: ["译者"], commanders: { 译者: [chen.fingerprint] } },
    applications: [
      { fp: qiao.fingerprint, name: qiao.name, note: "上次读书会坐你旁边的，想一起排一月的书单。" },
      {
        fp: he.fingerprint,
        name: he.name,
        note: "一月的书费先转了，算我一个。",
        payment: { tx_hash: "0x7be41c90a5d2f386e1b7c4d09f52a6381ec74b0d95fa2c6e83d1470b9ae5f216" },
      },
    ],
    profile: { join: "apply", public: true, tags: ["读书", "短篇"], rules: "一个月两本，先读完再说话。" },
    said: [
      [{ days: 5, minutes: 2 }, chen, "书单整理好了"],
      [{ days: 5 }, chen, "", sampleFile("books", "书单.csv", 2_140)],
    ],
  },
  family: {
    said: [
      [{ days: 8, hours: 1 }, owner, "我周六到"],
      [{ days: 8 }, mama, "语音点错了", { recalled: true }],
    ],
  },
  notices: {
    profile: { template: "broadcast", speak_who: "owner" },
    said: [[{ days: 40 }, xu, "下周一上午停水，九点到十一点，提前接好。"]],
  },
  flat: { left_reason: "dissolved", said: [[{ days: 190 }, he, "散了散了，常联系"]] },
};

for (const { said, members, ...group } of withDetails(cast, DETAILS)) {
  // Each tuple holds the time, the speaker, the body and, if needed, more fields. Those are spread
  // last, so they add to the standard ones or replace them.
  const messages = said.map(([when, { fingerprint: from }, body, more]): GroupMessage => {
    // Seen from the owner's side; the tuples don't state it, so it follows from the speaker.
    const dir = from === owner.fingerprint ? "out" : "in";
    return { id: messageId(), ts: ago(when), dir, from, body, ...more };
  });
  // Runs while the module loads, which is why groups.ts imports it without taking a name from it.
  // The members are copied, so a change to the group's list doesn't reach the array it came from.
  groups.push(newGroup({ ...group, members: [...members], messages }));
}
