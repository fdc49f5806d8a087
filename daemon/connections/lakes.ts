// What the collectors have noticed, change by change: each source has a lake of such events, which only grows.

import { sources } from "../cast";
import { ago } from "../clock";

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
export const calendarEvents = calendar.length;

const SAMPLES: Record<string, readonly [object, ...object[]]> = {
  [sources.calendar.id]: APPOINTMENTS.map((title) => ({ title, start: "15:00" })) as [object],
  [sources.mail.id]: [
    { from: "房东老许", subject: "暖气下周三来修" },
    { from: "市二院", subject: "体检预约成功" },
    { from: "临江路物业", subject: "十二月的水电账单" },
  ],
  [sources.wechat.id]: [
    { chat: "周末徒步", from: "陈屿", text: "周六七点，地铁口见" },
    { chat: "林晚", from: "林晚", text: "展览的票我买好了" },
    { chat: "一家人", from: "妈妈", text: "到家说一声" },
  ],
};

/** One event of a lake that holds so many; the latest was seen just now. */
export function lakeEvent(source: string, seq: number, total: number): LakeEvent {
  const known = source === sources.calendar.id && calendar[seq - 1];
  if (known) return known;
  const samples = SAMPLES[source] ?? [{ name: "一条记录" }];
  return {
    seq,
    change: seq % 9 ? "created" : "updated",
    id: `${source}-${seq}`,
    data: { ...samples[seq % samples.length] },
    observed_at: ago({ minutes: 7 * (total - seq) }),
  };
}
