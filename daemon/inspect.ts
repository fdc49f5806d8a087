// What happened behind the panel, for the drawers that show it: the lakes of the collectors, the logs of their runs and
// of the apps', and the revisions of the wiki.
//
// Tests play
//   log   {channel, msg, level?}   a line more in a log

import { ago } from "./clock";
import { onPlay } from "./controls";
import { log } from "./core";
import { get, numberIn } from "./http";

onPlay("log", ({ channel, msg, level }) => log(channel, msg, level));

interface LakeEvent {
  seq: number;
  change: "created" | "updated";
  id: string;
  data: Record<string, unknown>;
  observed_at: string;
}

const APPOINTMENTS = ["方案评审", "和林晚看展", "体检", "取快递", "读书会", "给妈妈打电话", "交房租"];
/**
 * 65 weeks of seven appointments, each week with one change, make 520 events. That is more than
 * the 200 the endpoint gives by default, so reading them all takes three requests.
 */
const WEEKS = 65;

/** Each appointment comes into the calendar once a week; some are moved a little later, and then have a new hour. */
const calendar: LakeEvent[] = [];
// Counts down from the oldest week, so that `seq` and `observed_at` grow together. The first event
// is from week 65, day 0, which is 455 days and 20 hours ago.
for (let week = WEEKS; week > 0; week--) {
  for (const [day, title] of APPOINTMENTS.entries()) {
    const id = `evt-${week}-${day}`;
    const seen = (hours: number) => ago({ days: week * 7 - day, hours });
    // `seq` comes from the length of the list, so it starts at 1 and has no gaps as long as events
    // are only added at the end.
    const note = (change: LakeEvent["change"], data: object, hours: number) =>
      calendar.push({
        seq: calendar.length + 1,
        change,
        id,
        data: { title, ...data },
        observed_at: seen(hours),
      });
    note("created", { start: `${9 + day}:00`, people: day % 3 ? ["阿澄"] : ["阿澄", "林晚"] }, 20);
    // Seen 12 hours after its creation and still before the next day's appointment, which keeps
    // the order. It moves from 11:00 to 12:30, and the event carries the title and what changed,
    // without the people.
    if (day === 2) note("updated", { start: `${10 + day}:30`, moved: true }, 8);
  }
}

const lakes = new Map([["calendar", calendar]]);

get("/api/collectors/:id/events", ({ params, query }) => {
  // A collector without a lake gives an empty list and a total of 0, not an error.
  const lake = lakes.get(params.id) ?? [];
  const offset = numberIn(query, "offset", 0);
  // `total` counts the whole lake, so the reader can tell whether more follows; an offset past the
  // end gives no events.
  return { events: lake.slice(offset, offset + numberIn(query, "limit", 200)), total: lake.length, offset };
});

for (const [seconds, msg, level] of [
  [95, "开始采集日历", "info"],
  [94, "连上日历，从上次的游标接着读", "info"],
  [92, "有一条没有时间，跳过", "warn"],
  [90, "完成：2 条新增，1 条变更", "info"],
] as const) {
  log("collector-calendar", msg, level, ago({ seconds }));
}

/**
 * Ties a run to its traces: the messages in `HISTORY` contain it, and the endpoints for the log
 * and the diff of a run look for it.
 */
const RUN = "r-20261221-0700";

const RUN_LOG = [
  [58, "开始整理昨天的记录", "info"],
  [41, "读了 3 段会话、12 条日历", "info"],
  [17, "口径这一页和会话里说的不一样，以会话为准", "warn"],
  [3, "写好 2 页，提交", "info"],
] as const;
/**
 * The times are worked out once, so the log of the app and the log of the run show the same ones.
 */
const runLog = RUN_LOG.map(([seconds, msg, level]) => ({ time: ago({ days: 1, seconds }), level, msg }));
for (const { time, level, msg } of runLog) log("app-agenda", msg, level, time);

/** A revision carries the whole file, each line with its sign. */
const HISTORY = new Map([
  [
    "external/work/口径.md",
    [
      {
        hash: "9c41e7a",
        time: ago({ days: 1 }),
        message: `run ${RUN}`,
        lines: [
          " # 口径",
          " ",
          "-销售额含退货。",
          "+销售额不含退货，去年三月定的。",
          " ",
          " 每周一早上更新。",
        ],
      },
      {
        hash: "5b02d1f",
        time: ago({ days: 40 }),
        message: "手动修改：写上更新时间",
        lines: [" # 口径", " ", " 销售额含退货。", "+", "+每周一早上更新。"],
      },
      {
        hash: "17fe330",
        time: ago({ days: 210 }),
        message: "新建",
        lines: ["+# 口径", "+", "+销售额含退货。"],
      },
    ],
  ],
  [
    "external/people/林晚.md",
    [
      {
        hash: "9c41e7a",
        time: ago({ days: 1 }),
        message: `run ${RUN}`,
        lines: [" # 林晚", " ", " 喜欢看展。", "+周末下午有空，不吃香菜。"],
      },
    ],
  ],
]);

/**
 * The empty string at the end gives each diff a closing line break, so that several can be joined
 * with nothing between them.
 */
const diffOf = (path: string, lines: readonly string[]): string =>
  [`diff --git a/${path} b/${path}`, "index 3b18e51..9c41e7a 100644", `--- a/${path}`, `+++ b/${path}`]
    .concat(`@@ -1,${lines.length} +1,${lines.length} @@`, lines, "")
    .join("\n");

get("/api/wiki/history", ({ query }) =>
  (HISTORY.get(query.get("path") ?? "") ?? []).map(({ hash, time, message }) => ({ hash, time, message })),
);

get("/api/wiki/filediff", ({ query }) => {
  const path = query.get("path") ?? "";
  // The path is needed along with the hash, as one run writes several files under the same hash:
  // 9c41e7a stands under both.
  const revision = HISTORY.get(path)?.find(({ hash }) => hash === query.get("commit"));
  return { diff: revision ? diffOf(path, revision.lines) : "" };
});

get("/api/apps/:app/runs/:run/wikidiff", ({ params }) => {
  // Gathers what the run wrote across all files by its message; the app in the path plays no part.
  // For `RUN` that makes two diffs in one text, for an unknown run an empty one.
  const written = [...HISTORY].flatMap(([path, revisions]) =>
    revisions
      .filter(({ message }) => message === `run ${params.run}`)
      .map(({ lines }) => diffOf(path, lines)),
  );
  return { diff: written.join("") };
});

get("/api/apps/:app/runs/:run/log", ({ params }) => (params.run === RUN ? runLog : []));
