// What flows in from outside: the sources, each with its lake of events, and the logs of their collectors.

import { sources } from "./cast";
import { ago } from "./clock";
import { log } from "./core";
import { get } from "./http";
import { pageOf } from "./lists";
import { contains, searchable } from "./search";

interface LakeEvent {
  seq: number;
  change: "created" | "updated";
  id: string;
  data: Record<string, unknown>;
  observed_at: string;
}

const APPOINTMENTS = ["方案评审", "和林晚看展", "体检", "取快递", "读书会", "给妈妈打电话", "交房租"];
const WEEKS = 65;

/** Each appointment comes into the calendar once a week; some are moved a little later, and then have a new hour. */
const calendar: LakeEvent[] = [];
for (let week = WEEKS; week > 0; week--) {
  for (const [day, title] of APPOINTMENTS.entries()) {
    const id = `evt-${week}-${day}`;
    const seen = (hours: number) => ago({ days: week * 7 - day, hours });
    const note = (change: LakeEvent["change"], data: object, hours: number) =>
      calendar.push({
        seq: calendar.length + 1,
        change,
        id,
        data: { title, ...data },
        observed_at: seen(hours),
      });
    note("created", { start: `${9 + day}:00`, people: day % 3 ? ["阿澄"] : ["阿澄", "林晚"] }, 20);
    if (day === 2) note("updated", { start: `${10 + day}:30`, moved: true }, 8);
  }
}

const lakes = new Map([[sources.calendar.id, calendar]]);

get("/api/collectors/:id/events", ({ params, query }) => {
  const { items: events, ...page } = pageOf(lakes.get(params.id) ?? [], query, 200);
  return { events, ...page };
});

for (const [seconds, msg, level] of [
  [95, "开始采集日历", "info"],
  [94, "连上日历，从上次的游标接着读", "info"],
  [92, "有一条没有时间，跳过", "warn"],
  [90, "完成：2 条新增，1 条变更", "info"],
] as const) {
  log(`collector-${sources.calendar.id}`, msg, level, ago({ seconds }));
}

searchable("connector", (text) =>
  Object.values(sources)
    .filter(({ name }) => contains(text, name))
    .map(({ id, name }) => ({ title: name, sub: id === sources.drive.id ? "error" : "connected" })),
);
