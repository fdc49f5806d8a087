// What was said in the owner's groups so far.

import { friends, type groups, owner } from "../cast";
import { type Said, sampleFile } from "../friends/messages";
import type { Group, GroupMessage } from "../groups";

const { lin, chen, mama, he } = friends;

interface Details extends Partial<Group> {
  said: readonly Said<GroupMessage, { fingerprint: string }>[];
}

export const DETAILS: Record<keyof typeof groups, Details> = {
  hike: {
    said: [
      [{ days: 3 }, lin, "这周日走哪条？"],
      [{ days: 2 }, chen, "西边的古道，来回三小时", { by: "vozud" }],
      [{ days: 1, hours: 4 }, owner, "山上有吃的吗"],
      [{ days: 1, hours: 3 }, chen, "带够水，山上没有店"],
    ],
  },
  neighbours: { muted: true, unread: 128, said: [[{ hours: 6 }, he, "谁家有梯子借一下"]] },
  bookClub: {
    applications: 1,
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
  flat: { left_reason: "dissolved", said: [[{ days: 190 }, he, "散了散了，常联系"]] },
};
