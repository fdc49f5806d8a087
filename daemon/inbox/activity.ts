// The log of what the Vozud did: a few things a day, for some weeks back.

import type { ActivityEntry } from "../../web/inbox/records";
import { agents, friends, groups, many, missions } from "../cast";
import { ago } from "../clock";
import { onBlank } from "../controls";
import { get, refuse } from "../http";
import { pageOf } from "../lists";

const { lin, chen } = friends;

type Kind = Partial<ActivityEntry> & { kind: string; summary: string };

const DAY: readonly Kind[] = [
  { kind: "conversation", summary: "和**陈屿**的分身对了一下周六的时间，约在九点", ref: chen.fingerprint },
  {
    kind: "task_sent",
    summary: "把周六的路线托给了林晚的分身",
    ref: missions.route.id,
    task_title: missions.route.title,
  },
  { kind: "research", summary: "查了三家搬家公司的报价，最低 1,180 元", ref: "搬家报价" },
  { kind: "group_send", id: "gm-1", summary: "在群里说：我带热水和地图", group: groups.hike.name },
  { kind: "autonomy", summary: "把周四的体检改到了周五上午，等你点头", ref: "q3" },
  {
    kind: "task_delivered",
    summary: "合同的英文版核对完了，两处存疑",
    ref: missions.contract.id,
    mission_id: missions.contract.id,
  },
  { kind: "profile_updated", summary: `名片上多了一位“${agents.translator.name}”` },
  { kind: "settlement", summary: "林晚的分身结清了 20 zu", ref: lin.fingerprint, result: "+20" },
];

const NOTHING = { id: "", ref: "", mission_id: "", task_title: "", group: "", result: "" };

let entries: ActivityEntry[] = [];
for (let day = 0; day < (many() ? 400 : 20); day++)
  for (const [i, entry] of DAY.entries())
    if ((day + i) % 3 || day === 0)
      entries.push({
        ...NOTHING,
        ...entry,
        ts: ago({ days: day, minutes: 20 + i * 35 }),
      });

onBlank(() => {
  entries = [];
});

/** Times without their zone could mean another day where the panel is. */
function bound(query: URLSearchParams, name: string, otherwise: number): number {
  const text = query.get(name);
  if (text === null) return otherwise;
  if (!/([+-]\d\d:\d\d|Z)$/.test(text)) throw refuse(400, `${name} 要带时区`);
  return Date.parse(text);
}

function within(query: URLSearchParams): ActivityEntry[] {
  const since = bound(query, "since", 0);
  const until = bound(query, "until", Infinity);
  return entries.filter(({ ts }) => Date.parse(ts) >= since && Date.parse(ts) < until);
}

get("/api/a2a/activity", ({ query }) => ({ entries: pageOf(within(query), query).items }));
