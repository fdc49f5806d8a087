// The collectors: when each runs, what it has brought, which stretches of time it has covered, and on which device it
// works. A run takes some seconds by the daemon's clock; another one has to wait for its end.

import type {
  CollectorDetail,
  CollectorItem,
  Placement,
  RefreshEntry,
} from "../../web/connections/collectors/records";
import { installed } from "../apps/store";
import { devices, many, sources } from "../cast";
import { after, ago, now } from "../clock";
import { onBlank } from "../controls";
import { log, onStop } from "../core";
import { fields, get, phrase, post, refuse, remove } from "../http";
import { Job } from "../jobs";
import { known, pageOf } from "../lists";
import { overviewParts } from "../overview";
import { calendarEvents, lakeEvent } from "./lakes";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/**
 * The keys are also the kinds of run, so a new kind needs its duration here.
 */
const COLLECTS_MS = { inc: 6000, des: 30_000 };
/** A device that takes a collector over reads what the other one had. */
const CATCHES_UP_MS = 60_000;
/**
 * Stands in `place` where a device's id would be; `placementOf` turns it into the study.
 */
const FOLLOW_CENTER = "follow-center";

interface Stretch {
  /** Unix milliseconds. */
  start: number;
  /**
   * For a live stretch this is merely the time when it was noted; `detailOf` shows the present
   * moment instead.
   */
  end: number;
  live: boolean;
}

interface Run {
  kind: keyof typeof COLLECTS_MS;
  /**
   * Unix milliseconds. It can lie before the call of `begin`, for a run that is shown as half
   * done.
   */
  since: number;
  /** The new entry of the history; nothing when it was stopped. */
  end: Promise<RefreshEntry | undefined>;
  /**
   * True if this call ended the run, false if it was over already.
   */
  stop: () => boolean;
}

interface Collector {
  id: string;
  name: string;
  mode: "snapshot" | "incremental";
  /**
   * A whole number with `m` or `h` behind it, such as "15m"; `add` reads it by that last letter.
   */
  every: string;
  prompt: string;
  /**
   * Switching this off doesn't forbid a run that the owner asks for; a reset, though, collects
   * again only if it is on.
   */
  armed: boolean;
  /** A device, or whichever is the centre. */
  place: string;
  /**
   * True while a new device is still catching up.
   */
  held: boolean;
  /** The connection that could do this better, and the one that does it by now. */
  replaceWith?: string;
  through?: string;
  /** Why it can't collect. */
  fails: string;
  /**
   * Also the highest sequence number: the events are numbered from 1 to this.
   */
  events: number;
  lastObserved: string;
  /**
   * Newest first; `itemOf` takes the state of the last run from the first entry.
   */
  history: RefreshEntry[];
  covered: Stretch[];
  /** The oldest data that it has come across. */
  oldest: number;
  /** Its source has nothing older. */
  beginning: number;
  /**
   * Set exactly while a run is going on, which makes it the lock against a second one.
   */
  run?: Run;
}

interface Sample extends Partial<Collector> {
  prompt: string;
  /**
   * How many past runs to make up for the history, not a limit on later ones.
   */
  runs: number;
  /** Covered stretches in days before now; one that ends at 0 goes on. */
  days?: readonly (readonly [from: number, to: number])[];
}

const DETAILS: Record<keyof typeof sources, Sample> = {
  calendar: {
    mode: "snapshot",
    every: "1h",
    prompt: "读出我所有日历里从昨天起三个月内的日程：标题、时间、地点、一起去的人。",
    place: FOLLOW_CENTER,
    events: calendarEvents,
    runs: 96,
    days: [[455, 0]],
  },
  mail: {
    every: "15m",
    prompt: "读出收件箱里的新邮件：谁写的、标题、正文。广告和验证码不要。",
    replaceWith: "mail",
    events: 9310,
    runs: 214,
    days: [[200, 0]],
  },
  wechat: {
    every: "30m",
    prompt: "读出微信里的新消息，按会话分开；语音转成文字，红包和表情跳过。",
    events: 48_120,
    runs: 412,
    days: [
      [320, 215],
      [140, 0],
    ],
  },
  weather: {
    mode: "snapshot",
    every: "3h",
    prompt: "读出这里和周末要去的地方三天内的天气。",
    armed: false,
    events: 365,
    runs: 5,
    days: [[60, 12]],
  },
  drive: {
    every: "6h",
    prompt: "读出网盘里改过的文档，图片和安装包不要。",
    fails: "网盘说登录过期了，要重新授权才能读。",
    events: 120,
    runs: 31,
    days: [[90, 0.75]],
  },
  photos: {
    mode: "snapshot",
    every: "24h",
    prompt: "读出相册里每张照片的时间和地点。照片本身留在手机上。",
    place: devices.phone.id,
    events: 6204,
    runs: 0,
    days: [[700, 0]],
  },
};

const collectors = new Map<string, Collector>();

/**
 * Builds the collector together with a made-up past, but starts nothing. The sample is spread over
 * the defaults, so `runs` and `days` are taken out first: they describe the past and aren't part
 * of a collector.
 */
function add(id: string, name: string, { runs, days = [], ...sample }: Sample): Collector {
  const daysAgo = (count: number) => now() - count * DAY;
  // A disarmed collector has been quiet since its coverage ended: the weather, covered until 12
  // days ago, gets its newest run 12 days back. An armed one gets 0.
  const silent = sample.armed === false ? (days.at(-1)?.[1] ?? 0) * DAY : 0;
  // Staggers the newest runs by the number of collectors already there: the first ran 4 minutes
  // ago, the second 13. It has to be worked out before the collector joins the map.
  const minutes = 4 + 9 * collectors.size + silent / MINUTE;
  const collector: Collector = {
    id,
    name,
    mode: "incremental",
    every: "1h",
    armed: true,
    place: devices.study.id,
    held: false,
    fails: "",
    events: 0,
    lastObserved: sample.events ? ago({ minutes }) : "",
    history: [],
    covered: days.map(([from, to]) => ({ start: daysAgo(from), end: daysAgo(to), live: to === 0 })),
    oldest: days[0] ? daysAgo(days[0][0]) : 0,
    beginning: daysAgo(1100),
    ...sample,
  };
  // Milliseconds between two runs: "15m" gives 900,000. Anything that doesn't end in `m` counts as
  // hours.
  const apart = Number.parseInt(collector.every, 10) * (collector.every.endsWith("m") ? MINUTE : HOUR);
  // Together they have brought no more than there is.
  const share = Math.min(1, collector.events / (20 * runs));
  for (let i = 0; i < runs; i++) {
    // Run 0 is the newest and each further one lies an interval earlier, so pushing them keeps the
    // history newest first.
    const time = new Date(now() - minutes * MINUTE - i * apart).toISOString();
    // Runs 1, 18, 35 and so on time out. Otherwise the three newest carry the collector's own
    // failure, so a broken one shows its reason at 0 and 2 and the timeout at 1.
    const failed = i % 17 === 1 ? "等了 30 秒，对方没有回答。" : i < 3 ? collector.fails : "";
    collector.history.push(
      entry(failed, time, Math.round(share * [36, 12, 0, 41, 3][i % 5]!), 900 + ((i * 733) % 4000)),
    );
  }
  // A failed run observes nothing, so the newest successful one counts. For the drive that is run
  // 3, 18 hours before the newest, which fits its coverage ending 0.75 days ago. Without a history
  // the first guess stays.
  collector.lastObserved = collector.history.find(({ ok }) => ok)?.time ?? collector.lastObserved;
  collectors.set(id, collector);
  return collector;
}

/**
 * An empty `error` means success. A failed entry brings no events and has no `added` at all.
 */
function entry(error: string, time: string, events: number, millis: number): RefreshEntry {
  if (error) return { ok: false, time, error, records: 0, events: 0, millis, note: "" };
  return { ok: true, time, error, records: 80 + events, events, millis, added: events, note: "" };
}

for (const key of Object.keys(sources) as (keyof typeof sources)[])
  add(sources[key].id, sources[key].name, DETAILS[key]);
// With no events and no runs it shows what a collector looks like before its first data: no last
// observation, no history, no coverage.
add("ticktick", "滴答清单", { prompt: "读出我的清单、到期时间和做完的事。", every: "1h", runs: 0 });
const files = add("filesystem", "本地文件", {
  prompt: "读出「文稿」里的文档。名字带「草稿」的不要。",
  every: "2h",
  events: 1840,
  runs: 0,
});
// The events grow with the number, so the first feeds scale their history down: `feed-1` has 40
// events for 40 runs, a share of 0.05, and its runs bring 2, 1, 0, 2 and 0 in turn. From `feed-20`
// on the share is 1.
if (many()) {
  for (let i = 1; i <= 50; i++)
    add(`feed-${i}`, `订阅的第 ${i} 份周刊`, { prompt: "读出新的一期。", runs: 40, events: 40 * i });
}

/**
 * Spread evenly over a run: in one of 6 seconds they come at 0, 1.5, 3 and 4.5 seconds, and the
 * closing line at its end.
 */
const LOG = [
  "开始采集",
  "连上了，从上次读到的地方接着读",
  "读完，和上次的快照比对",
  "写进 Lake，告诉订阅的应用",
];

/** Begins a run; it ends by itself, or when everything is stopped. */
function begin(collector: Collector, kind: Run["kind"], ms = COLLECTS_MS[kind], since = now()): Run {
  // Thrown before anything is set up, so the run under way isn't touched.
  if (collector.run) throw refuse(409, "正在采集，等这一次结束再来。");
  const note = (msg: string, level?: "error" | "warn") => log(`collector-${collector.id}`, msg, level);
  let finish!: (result?: RefreshEntry) => void;
  // The function given to a promise runs at once, so `finish` is there before the job or `stop`
  // can call it.
  const end = new Promise<RefreshEntry | undefined>((resolve) => {
    finish = (result) => {
      // The lock is released before the promise resolves, so whoever waited for the end can begin
      // the next run straight away.
      collector.run = undefined;
      resolve(result);
    };
  });
  const job = new Job(ms, () => {
    // `fails` is read at the end, not at the start: a collector that is moved to a connection
    // during its run still succeeds. The duration counts from `since`, including any head start.
    const result = entry(collector.fails, new Date(now()).toISOString(), 14, now() - since);
    collector.history.unshift(result);
    // A failure goes into the history but leaves the events and the last observation as they were.
    if (result.ok) {
      collector.events += result.events;
      collector.lastObserved = result.time;
      note(`完成：${result.events} 条变化`);
    } else note(result.error, "error");
    finish(result);
  });
  const run: Run = {
    kind,
    since,
    end,
    // Finishing without a result resolves `end` with undefined; that is how those who wait tell a
    // stopped run from a failed one. Nothing is added to the history.
    stop() {
      if (!job.stop()) return false;
      note("停下了", "warn");
      finish();
      return true;
    },
  };
  collector.run = run;
  // These timers aren't called off with the run. Comparing the run itself, not just whether there
  // is one, keeps a stopped run's lines out of the log of its successor.
  for (const [i, line] of LOG.entries())
    after((i * ms) / LOG.length, () => collector.run === run && note(line));
  return run;
}

// The first time takes long: the owner may come in the middle of it.
begin(files, "inc", 4 * MINUTE, now() - 90_000);

// Stops every run and returns how many there were; idle collectors don't count.
onStop(() => [...collectors.values()].filter(({ run }) => run?.stop()).length);
onBlank(() => {
  // Must come before the clearing: afterwards the runs couldn't be reached and would go on writing
  // to the log.
  for (const { run } of collectors.values()) run?.stop();
  collectors.clear();
});

/** The stretches with another one among them; those that touch are one. */
function joined(stretches: readonly Stretch[], another: Stretch): Stretch[] {
  const all: Stretch[] = [];
  // Sorted by start, each stretch has to be compared only with the last one kept. The sorting
  // works on a new array, so the caller's order stays.
  for (const next of [...stretches, another].sort((a, b) => a.start - b.start)) {
    const last = all.at(-1);
    // A gap of up to an hour still counts as touching: after one that ends at 10:00, a start at
    // 11:00 joins and 11:01 opens a new stretch. The copy keeps the later merging from changing
    // the stretches passed in.
    if (!last || next.start > last.end + HOUR) all.push({ ...next });
    else Object.assign(last, { end: Math.max(last.end, next.end), live: last.live || next.live });
  }
  return all;
}

const timeText = (time: number) => new Date(time).toISOString();

/**
 * The study is the centre and also the device that counts as "here". A place that matches no
 * device, `FOLLOW_CENTER` among them, ends up there; `kind` still tells following the centre from
 * being set to the study.
 */
function placementOf({ place, held }: Collector): Placement {
  const follows = place === FOLLOW_CENTER;
  const device = Object.values(devices).find(({ id }) => id === place) ?? devices.study;
  const here = device === devices.study;
  return {
    kind: follows ? "center" : "device",
    device: device.id,
    label: device.name,
    here,
    on_server: here,
    held,
  };
}

/**
 * Worked out afresh at each call, so an app that comes or goes changes the readers without any
 * notice to the collectors.
 */
const readersOf = (id: string) => installed.filter((app) => app.sources.includes(id));

/**
 * The short form for lists. Without a history the last run counts as good, so a new collector
 * doesn't look broken. `replace_with` is left out when there is nothing to offer; accounts.ts
 * finds the replaceable collectors by it.
 */
function itemOf(collector: Collector): CollectorItem {
  const { id, name, mode, every, armed, history, replaceWith, events, lastObserved } = collector;
  const placement = placementOf(collector);
  return {
    id,
    display_name: name,
    mode,
    refresh_interval: every,
    subscribers: readersOf(id).length,
    armed,
    refreshes: history.length,
    remote_seen: !placement.on_server && events > 0,
    last_ok: history[0]?.ok ?? true,
    last_refresh: history[0]?.time ?? lastObserved,
    node: "",
    placement,
    ...(replaceWith && { replace_with: { connection: replaceWith, template: id } }),
  };
}

// Hands the list over as a function, so the overview and accounts.ts see the collectors as they
// are when they ask.
overviewParts.collectors = () => [...collectors.values()].map(itemOf);

/**
 * The full form for one collector. Readers are shown 36 events further behind one after another,
 * never below 0: with 100 events they stand at 100, 64, 28 and 0. A live stretch ends at the
 * moment of asking.
 */
function detailOf(collector: Collector): CollectorDetail {
  const { id, name, mode, every, prompt, armed, events, lastObserved, history, covered, oldest, run } =
    collector;
  return {
    config: {
      display_name: name,
      armed,
      mode,
      refresh_interval: every,
      retention: "3650d",
      node: "",
      prompt,
    },
    lake: { events, max_seq: events, last_observed: lastObserved },
    history,
    subscribers: readersOf(id).map((app, i) => ({ name: app.name, last_seq: Math.max(0, events - 36 * i) })),
    coverage: {
      intervals: covered.map(({ start, end, live }) => ({
        start: timeText(start),
        end: timeText(live ? now() : end),
        live,
      })),
      oldest_seen: oldest ? timeText(oldest) : "",
    },
    placement: placementOf(collector),
    owner_options: [
      { value: FOLLOW_CENTER, label: phrase("跟随中心") },
      ...Object.values(devices).map((device) => ({ value: device.id, label: device.name })),
    ],
    collecting: run !== undefined,
    collecting_since: run ? timeText(run.since) : "",
    collecting_kind: run?.kind ?? "",
  };
}

const find = (id: string): Collector => known(collectors.get(id), "没有这个采集器");

get("/api/collectors/:id", ({ params }) => detailOf(find(params.id)));

// An unknown id gives an empty list here, as it isn't looked up with `find`. Paging goes over bare
// sequence numbers, and an event is made up only for those on the page, so 48,120 of them cost
// little.
get("/api/collectors/:id/events", ({ params, query }) => {
  const total = collectors.get(params.id)?.events ?? 0;
  const all = Array.from({ length: total }, (_, i) => i + 1);
  const { items, ...page } = pageOf(all, query, 200);
  return { events: items.map((seq) => lakeEvent(params.id, seq, total)), ...page };
});

// Answers when the run has ended. A failure becomes a 502 with its reason; a stopped run is no
// error and reports `stopped` with no new events.
post("/api/collectors/:id/refresh", async ({ params }) => {
  const result = await begin(find(params.id), "inc").end;
  if (result?.error) throw refuse(502, result.error);
  return { stopped: !result, new_events: result?.events ?? 0 };
});

for (const [action, armed] of [
  ["arm", true],
  ["disarm", false],
] as const) {
  // Changes the flag alone; a run under way goes on after disarming.
  post(`/api/collectors/:id/${action}`, ({ params }) => void Object.assign(find(params.id), { armed }));
}

post("/api/collectors/:id/reset", async ({ params }) => {
  const collector = find(params.id);
  // `begin` would refuse as well, but only after the data had been cleared.
  if (collector.run) throw refuse(409, "正在采集，等这一次结束再来。");
  // The history of runs stays; what they brought is forgotten.
  Object.assign(collector, { events: 0, lastObserved: "", covered: [], oldest: 0 });
  if (!collector.armed) return {};
  // A failed run is reported within a normal answer, unlike in a refresh, because the reset itself
  // has been done.
  const result = await begin(collector, "inc").end;
  return { refresh_started: true, refresh_error: result?.error ?? "", new_events: result?.events ?? 0 };
});

/** Whatever the owner connects is collected from then on; an account `through` its connection. */
export function collect(
  id: string,
  name: string,
  { prompt, through }: { prompt: string; through?: string },
): void {
  // Connecting an account again comes through here too, so a collector that exists is left alone,
  // with its name, prompt and history. Nobody waits for the first run.
  if (!collectors.has(id)) begin(add(id, name, { prompt, through, runs: 0 }), "inc");
}

export function dropCollector(id: string): void {
  // Stopped first, or the run would still finish and log for a collector that is gone. An unknown
  // id does nothing.
  collectors.get(id)?.run?.stop();
  collectors.delete(id);
}
remove("/api/collectors/:id", ({ params }) => dropCollector(find(params.id).id));

post("/api/collectors/:id/owner", ({ params, body }) => {
  const { node } = fields(body, { node: "" });
  const collector = find(params.id);
  if (node === devices.tablet.id) throw refuse(409, `${devices.tablet.name}不在线，换不过去。`);
  // The new place shows at once, while `held` stays on for the minute of catching up.
  Object.assign(collector, { place: node, held: true });
  after(CATCHES_UP_MS, () => {
    collector.held = false;
  });
});

post("/api/collectors/:id/collect-range", ({ params, body }) => {
  const { start, end } = fields(body, { start: "", end: "" });
  const collector = find(params.id);
  // A period that ends less than a minute ago, or in the future, is taken to go on.
  const period = { start: Date.parse(start), end: Date.parse(end), live: now() - Date.parse(end) < MINUTE };
  // Written as a negation so that unreadable dates are refused too: they parse to NaN, and every
  // comparison with NaN is false.
  if (!(period.start < period.end)) throw refuse(400, "开始的时间要早于结束的时间。");
  // The answer doesn't wait for these 30 seconds, but a run already under way is still refused at
  // once. A failed or stopped run adds no coverage.
  begin(collector, "des").end.then((result) => {
    if (!result?.ok) return;
    collector.covered = joined(collector.covered, period);
    // Asking for 1200 days back reaches just 1100, where the source begins. An `oldest` of 0 means
    // nothing seen yet, so it gives way to what was reached instead of winning as the minimum.
    const reached = Math.max(period.start, collector.beginning);
    collector.oldest = Math.min(collector.oldest || reached, reached);
  });
});

/** What an app that reads this source says about it; nothing for a source without a collector. */
export function collectorNow(id: string) {
  const collector = collectors.get(id);
  if (!collector) return undefined;
  // Taken from `detailOf`, so an app and the collector's own page can't disagree.
  const { config, lake, collecting, collecting_since, collecting_kind } = detailOf(collector);
  const { display_name, armed } = config;
  return { id, display_name, armed, collecting, collecting_since, collecting_kind, events: lake.events };
}

/** From now on the collector gets its data through a connection. */
export function collectThrough(id: string, connection: string): void {
  // Clearing `replaceWith` withdraws the offer to switch, and clearing `fails` lets the next run
  // succeed. With `through` set, the collector is also dropped when its connection is removed.
  Object.assign(find(id), { through: connection, replaceWith: undefined, fails: "" });
}

/** The collectors that a connection works for. */
export const collectorsOf = (connection: string): { id: string; name: string }[] =>
  [...collectors.values()]
    .filter(({ through }) => through === connection)
    .map(({ id, name }) => ({ id, name }));
