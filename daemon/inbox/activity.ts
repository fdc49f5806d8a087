// The log of what the Vozud did: a few things a day, for two months back.

import type { ActivityEntry } from "../../web/inbox/records";
import { agents, friends, groups, many, missions } from "../cast";
import { ago } from "../clock";
import { onBlank } from "../controls";
import { TERMS } from "../friends/terms";
import { get, refuse } from "../http";
import { pageOf } from "../lists";

const { chen } = friends;

type Kind = Partial<ActivityEntry> & { kind: string; summary: string };

const DAILY: readonly Kind[] = [
  { kind: "conversation", summary: "和**陈屿**的分身对了一下周六的时间，约在九点", ref: chen.fingerprint },
  { kind: "group_send", id: "gm-1", summary: "在群里说：我带热水和地图", group: groups.hike.name },
  { kind: "profile_updated", summary: `名片上多了一位“${agents.translator.name}”` },
];

/** What other pages tell as well. */
const ONCE: readonly (readonly [when: Parameters<typeof ago>[0], entry: Kind])[] = [
  [{ hours: 2 }, { kind: "autonomy", summary: "把周四的体检改到了周五上午，等你点头", ref: "q3" }],
  [{ hours: 3 }, { kind: "research", summary: "查了三家搬家公司的报价，最低 1,060 元", ref: "搬家报价" }],
  [
    TERMS.contract.steps.at(-1)![1],
    {
      kind: "task_delivered",
      summary: "合同的英文版核对完了，两处存疑",
      ref: missions.contract.id,
      mission_id: missions.contract.id,
    },
  ],
  [
    TERMS.tickets.steps.at(-1)![1],
    { kind: "settlement", summary: "陈屿的分身结清了 12 zu", ref: chen.fingerprint, result: "+11" },
  ],
  [
    TERMS.route.steps[0]![1],
    {
      kind: "task_sent",
      summary: "把周六的路线托给了林晚的分身",
      ref: missions.route.id,
      task_title: missions.route.title,
    },
  ],
];

/**
 * Empty values for the fields that an entry leaves out. It is spread first, so whatever the entry
 * does have wins.
 */
const NOTHING = { id: "", ref: "", mission_id: "", task_title: "", group: "", result: "" };

let entries: ActivityEntry[] = ONCE.map(([when, entry]) => ({ ...NOTHING, ...entry, ts: ago(when) }));
for (let days = 0; days < (many() ? 1000 : 60); days++)
  for (const [i, entry] of DAILY.entries())
    if ((days + i) % 3 || days === 0)
      entries.push({ ...NOTHING, ...entry, ts: ago({ days, minutes: 20 + i * 35 }) });
// Newest first. The entries of `ONCE` were put in ahead of the daily ones whatever their age, and
// pages are cut from this order.
entries.sort((a, b) => (a.ts < b.ts ? 1 : -1));

onBlank(() => {
  entries = [];
});

/** Times without their zone could mean another day where the panel is. */
function bound(query: URLSearchParams, name: string, otherwise: number): number {
  const text = query.get(name);
  if (text === null) return otherwise;
  // The text must end in "Z" or an offset such as "+08:00". In a query a bare "+" is read as a
  // space, so it has to be sent as "%2B" or the time is refused.
  if (!/([+-]\d\d:\d\d|Z)$/.test(text)) throw refuse(400, `${name} 要带时区`);
  return Date.parse(text);
}

function within(query: URLSearchParams): ActivityEntry[] {
  // Without bounds the range runs from 0 to Infinity, which lets every entry through.
  const since = bound(query, "since", 0);
  const until = bound(query, "until", Infinity);
  // `since` is included and `until` is not, so an entry on the border of two adjoining ranges
  // shows up in one of them. Times are compared as numbers, because the bounds may be in another
  // zone than the entries.
  return entries.filter(({ ts }) => Date.parse(ts) >= since && Date.parse(ts) < until);
}

get("/api/a2a/activity", ({ query }) => ({ entries: pageOf(within(query), query).items }));
