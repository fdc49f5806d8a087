// The board on which owners' Vozuds report to the makers of the panel. Reports are filed by the Vozud, never here.
//
// Tests play
//   board   {offline}   the board is out of reach; the daemon then tells what it remembers

import type { FeedbackList, FeedbackReport } from "../../web/discover/feedback/records";
import { feedback, many, owner } from "../cast";
import { ago, now } from "../clock";
import { onBlank, onPlay } from "../controls";
import { png } from "../files/pictures-and-sound";
import { get, numberIn, post, refuse } from "../http";
import { known } from "../lists";

/**
 * Answers the panel's requests for the feedback board from an array of sample reports held in
 * memory. The array is built once at load: the owner's three reports come first, then a run of
 * generated ones whose status, grade and author follow from their index. The list endpoint
 * flattens reports into entries, the detail endpoint returns one almost whole, and confirming
 * changes the stored object, so later answers show it. The offline flag and the blank hook change
 * what these endpoints answer.
 */
type Entry = FeedbackList["entries"][number];

/**
 * Adds the two fields that the list shows but the detail answer leaves out; the detail endpoint
 * strips them before it returns the rest.
 */
interface Report extends FeedbackReport {
  author_fp: string;
  updated_at: string;
}

interface Found {
  readonly title: string;
  readonly category: string;
  readonly severity: string;
  readonly current: string;
  readonly repro?: string;
  readonly expected?: string;
}

/**
 * Generated reports take these by index modulo eight, and STATES has eight members too, so a text
 * keeps its status throughout the run: the fifth, at index 4, comes out closed. The owner's second
 * and third reports use positions 1 and 4, so reordering changes those as well.
 */
const FOUND: readonly Found[] = [
  {
    title: "开着两个窗口时，草稿会跳到另一个窗口里",
    category: "bug",
    severity: "s2",
    current: "在左边窗口写到一半，右边窗口的输入框里也出现了同样的字。",
    repro: "1. 开两个窗口，停在同一个会话\n2. 在左边打字\n3. 看右边",
    expected: "各写各的。",
  },
  {
    title: "希望 Wiki 页可以打印",
    category: "feature",
    severity: "s4",
    current: "给家里老人看，还是纸上方便。现在只能截图。",
    expected: "有一个「打印」，**不带侧栏**，图片不要被切成两半。",
  },
  {
    title: "相册多于三千张时，翻到底要等十几秒",
    category: "perf",
    severity: "s3",
    current: "前两屏很快，越往下越慢，风扇也响。",
    repro: "1. 打开一个三千张以上的相册\n2. 按住 `End`",
    expected: "和前两屏一样快。",
  },
  {
    title: "夜里的提醒声音太大",
    category: "ux",
    severity: "s3",
    current: "十一点以后响一声，全家都醒。",
    expected: "夜里只亮屏，不出声。",
  },
  {
    title: "备份说明里少了一步",
    category: "docs",
    severity: "s4",
    current: "照着做到第三步，没有说要先停下正在跑的任务。",
  },
  {
    title: "升级以后打不开面板，一直转圈",
    category: "bug",
    severity: "s1",
    current: "转了十分钟。重启电脑也一样。",
    repro: "1. 点更新\n2. 等它重启\n3. 打开面板",
    expected: "能打开，或者说清楚为什么打不开。",
  },
  {
    title: "语音转文字把「下周四」听成「下周日」",
    category: "bug",
    severity: "s2",
    current: "连着三次。约错了一次牙医。",
    expected: "拿不准的日子先问一句。",
  },
  {
    title: "想给任务换个图标",
    category: "other",
    severity: "s4",
    current: "二十几个任务长得一样，找起来费眼。",
  },
];

const REPORTERS = ["qiaoyi", "guyu", "nanzhou", "tai", "songyan", ""];
const STATES = ["open", "doing", "fixed", "ack", "closed", "open", "released", "fixed"];
/**
 * Seven grades run against eight statuses and six reporters, so a full combination comes back only
 * after 168 reports.
 */
const GRADED: readonly (readonly [level: string, code: string])[] = [
  ["normal", "C2"],
  ["", ""],
  ["minor", "D1"],
  ["major", "B1"],
  ["", ""],
  ["fatal", "A1"],
  ["suggestion", "E1"],
];
const NO_GRADE = { level: "", code: "", reason: "" };

/** A window with a few lines in it, one of them marked. */
function screenshot(width: number, height: number, marked: number): string {
  const line = (y: number) => Math.floor(y / 24);
  const picture = png(width, height, (x, y) => {
    if (y < 28) return [94, 168, 167];
    if (x < 120) return [240, 238, 230];
    // Text fills pixels 10 to 15 of a 24-pixel row and starts at x 141. Its length is row × 97
    // modulo (width − 180), uneven but repeatable: row 6 at width 640 gives 582 % 460 = 122, so it
    // ends at x 261. The width must be more than 180.
    const isText = y % 24 > 9 && y % 24 < 16 && x > 140 && x < 140 + ((line(y) * 97) % (width - 180));
    if (isText) return line(y) === marked ? [193, 89, 55] : [150, 150, 140];
    return [255, 255, 255];
  });
  return picture.toString("base64");
}

const base64 = (text: string): string => Buffer.from(text).toString("base64");

/** Drawn when the first of them is opened: that takes longer than the rest of the daemon's start. */
const attached = () => (drawn ??= draw());
/**
 * Keeps the finished set, so the PNGs are drawn once and reports share them. Reports take a slice,
 * which leaves this array as it is.
 */
let drawn: ReturnType<typeof draw> | undefined;

/**
 * The order counts, because a report takes the first few. Two attachments mean the bare base64
 * string and the phone picture; five add the wide picture, the log and a JSON file given as a data
 * URL.
 */
const draw = () => [
  screenshot(640, 400, 6),
  { name: "手机上.png", mime: "image/png", data: screenshot(300, 620, 11) },
  { name: "很宽.png", mime: "image/png", data: screenshot(1600, 240, 4) },
  {
    name: "panel.log",
    mime: "text/plain; charset=utf-8",
    data: base64("09:12:04 打开日程\n09:12:05 全天日程 3 条\n09:12:05 排序：按开始时间\n"),
  },
  {
    name: "日程.json",
    mime: "application/json",
    url: `data:application/json;base64,${base64('{"allDay":true}')}`,
  },
];

/**
 * Derives a whole report from its index, which must not be negative. What stands in `more` is
 * spread last and wins over the derived fields.
 */
function report(id: string, found: Found, i: number, more: Partial<Report> = {}): Report {
  const handle = REPORTERS[i % REPORTERS.length]!;
  const status = STATES[i % STATES.length]!;
  const [level, code] = GRADED[i % GRADED.length]!;
  const isFixed = ["fixed", "released"].includes(status);
  // Age grows with the index: index 3 gives 5 + 3 × 31 = 98 hours, or 32 in the large sample.
  const hours = 5 + i * (many() ? 9 : 31);
  // Half the age, so an answer falls between filing and now: filed 98 hours ago, answered 49 hours
  // ago.
  const moved = ago({ hours: hours / 2 });
  const answer = { from: "official", at: moved, text: "收到，已经能重现。改好了会写在这里。" };
  const files = id === feedback.allDay.id ? 5 : i % 4 === 1 ? 2 : 0;
  return {
    status,
    report: {
      ...{ id, title: found.title, category: found.category, severity: found.severity },
      created_at: ago({ hours }),
      author: { handle, name: "" },
      env: { version: "1.0.0", os: "linux", arch: "x64", runner: "velagent", commit: "4f1c9a7be2d0" },
      ...{ current: found.current, repro: found.repro ?? "", expected: found.expected ?? "" },
      // A getter, so that building the reports draws nothing. It sits on the inner object, which
      // spreads of the outer one pass on by reference; spreading the inner object would run it at
      // once.
      get attachments() {
        return attached().slice(0, files);
      },
      log_excerpt: "",
    },
    replies: status === "open" ? [] : [answer],
    grade: level ? { level, code, reason: "影响面不大，有别的办法绕开。" } : NO_GRADE,
    fixed_in: isFixed ? "v1.0.0" : "",
    close_reason: status === "closed" ? ["duplicate", "wontfix", "confirmed"][i % 3]! : "",
    dup_of: status === "closed" && i % 3 === 0 ? "1004" : "",
    mine: false,
    author_fp: handle ? `${handle}0000000000000000` : `9f3a07c1${i}`,
    updated_at: status === "open" ? "" : moved,
    ...more,
  };
}

/**
 * The owner's reports are made this much younger. In the small sample their ages of 67, 5 and 129
 * hours become 66, 4 and 128, which no generated report has, since those are 5 plus a multiple of
 * 31.
 */
const HOUR_MS = 3_600_000;
const mine = { mine: true, author_fp: owner.fingerprint };

/** What the owner's Vozud has filed. */
function ownReports(): Report[] {
  const allDay: Found = {
    title: feedback.allDay.title,
    category: "ux",
    severity: "s3",
    current: "全天的日程（生日、出差）排在当天最后，早上看一眼常常漏掉。",
    repro: "1. 打开今天的日程\n2. 拉到最下面",
    expected: "全天的排在最前，再按钟点往下排。",
  };
  // Index 2 gives the status that confirming requires. The outer object is new, but the inner one
  // is the same that report() built, so its getter survives.
  const filed = { ...report(feedback.allDay.id, allDay, 2), ...mine };
  filed.report.author = { handle: "acheng", name: owner.name };
  filed.status = "fixed";
  filed.fixed_in = "v1.0.1";
  filed.replies = [
    { from: "official", at: ago({ days: 2 }), text: "确实不合理。全天日程会移到最前。" },
    { from: "reporter", at: ago({ days: 2 }), text: "跨几天的也一起吗？" },
    {
      from: "official",
      at: ago({ days: 1 }),
      text: "一起。已经改好，随下个版本发出：\n\n- 全天的在最前\n- 跨天的写明第几天",
    },
  ];
  const own = { ...mine, replies: [] };
  const second = report("1031-7be2", FOUND[1]!, 0, own);
  // Index 4 makes it closed, with "wontfix" as the derived reason because 4 % 3 is 1; the override
  // turns that into "confirmed".
  const third = report("1018-c04d", FOUND[4]!, 4, { ...own, close_reason: "confirmed", dup_of: "" });
  for (const one of [second, third]) one.report.author = { handle: "acheng", name: owner.name };
  // No other report is from the same moment, so their order is certain.
  for (const { report } of [filed, second, third])
    report.created_at = new Date(Date.parse(report.created_at) + HOUR_MS).toISOString();
  return [filed, second, third];
}

/**
 * With the owner's three this makes 500 reports or 26.
 */
const COUNT = many() ? 497 : 23;
/**
 * Numbers count down as reports get older. Generated index 12 also gets number 1018, like one of
 * the owner's, so the suffix is what keeps the ids apart.
 */
const NEWEST = 1030;

let reports: Report[] = [
  ...ownReports(),
  ...Array.from({ length: COUNT }, (_, i) =>
    report(`${NEWEST - i}-${((i + 3) * 0x9e37).toString(16)}`, FOUND[i % FOUND.length]!, i),
  ),
];
let offline = false;

onBlank(() => {
  reports = [];
});
onPlay("board", (state: { offline: boolean }) => {
  offline = state.offline;
});

/**
 * Confirming writes into the object returned here, so it has to be the stored one and not a copy.
 */
const reportOf = (id: string): Report =>
  known(
    reports.find(({ report }) => report.id === id),
    "没有这条反馈",
  );

/**
 * Leaves the attachments unread, so listing does not set off the drawing.
 */
function entryOf({ report, status, grade, replies, ...rest }: Report): Entry {
  const { id, title, category, severity, created_at, author } = report;
  const { author_fp, updated_at, fixed_in, close_reason } = rest;
  return {
    ...{ id, title, status, category, severity, created_at, updated_at, author_fp, fixed_in, close_reason },
    ...{ grade: grade.level, grade_code: grade.code },
    author_handle: author.handle,
    reply_count: replies.length,
  };
}

get("/api/feedback", ({ query }): FeedbackList => {
  const keyword = (query.get("kw") ?? "").toLowerCase();
  // Fields are joined with line breaks, so a keyword on one line can't match across two of them.
  // The `expected` text isn't searched.
  const says = ({ report: { title, current, repro, author } }: Report) =>
    [title, current, repro, author.handle].join("\n").toLowerCase().includes(keyword);
  // Filtering comes before the cut, so the limit counts matches. The order is that of the array,
  // the owner's reports first.
  const entries = reports
    .filter(says)
    .map(entryOf)
    .slice(0, numberIn(query, "limit", 500));
  return { entries, mine_fp: owner.fingerprint, offline };
});

get("/api/feedback/:id", ({ params }): FeedbackReport => {
  const { author_fp, updated_at, ...report } = reportOf(params.id);
  // Of others' reports the daemon remembers no more than the list.
  if (offline && !report.mine) throw refuse(502, "反馈板现在连不上");
  return report;
});

post("/api/feedback/:id/confirm", ({ params }) => {
  const report = reportOf(params.id);
  // Comes before the offline check, so a report that can't be confirmed gets 409 even when the
  // board is out of reach.
  if (!report.mine || report.status !== "fixed") throw refuse(409, "这条反馈不用确认");
  if (offline) throw refuse(502, "反馈板现在连不上");
  // Changes the report in place. Its status is no longer "fixed", so confirming a second time ends
  // in the 409 above.
  Object.assign(report, {
    status: "closed",
    close_reason: "confirmed",
    updated_at: new Date(now()).toISOString(),
  });
});
