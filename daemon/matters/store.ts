// The matters themselves: what they are, how they stand, and everything that has happened in them.

import type { Birth, Matter, MatterFiles, MatterRow, TimelineStep } from "../../web/matters/records";
import { matters as cast, many, withDetails } from "../cast";
import { ago, dayIn, stamp } from "../clock";
import { onBlank } from "../controls";
import { phrase } from "../http";
import { known, newId } from "../lists";

/**
 * A short form of a history entry, which `itemOf` expands; `more` replaces fields such as
 * `session` and `href`.
 */
type Step = readonly [
  when: Parameters<typeof ago>[0],
  kind: string,
  text: string,
  more?: Partial<TimelineStep>,
];

export interface Item {
  id: string;
  title: string;
  status: string;
  /** Where it stands, in the Vozud's sentence. */
  line: string;
  /**
   * The id of the matter that this one belongs to. The link is kept on the child alone; `kidsOf`
   * searches for it.
   */
  parent?: string;
  updated_at: string;
  goal: string;
  acceptance: string[];
  proofs: Matter["acceptance_proof"];
  timeline: TimelineStep[];
  inbox: Matter["inbox"]["lines"];
  birth?: Birth;
  birth_path: string;
  anchor: string;
  files: MatterFiles["groups"];
  origin: "chat" | "mail";
  system: boolean;
  unplaced: boolean;
}

/**
 * `since` and `steps` become `updated_at` and `timeline` in `itemOf`, and other fields left out
 * get defaults there. `timeline` is omitted from the type so that it can come from `steps` alone.
 */
interface Details extends Partial<Omit<Item, "timeline">> {
  status: string;
  line: string;
  since: Parameters<typeof ago>[0];
  steps?: readonly Step[];
}

/**
 * The name goes into the address twice, encoded both times: "a b.pdf" gives
 * /api/autonomy/chat/files/file-a%20b.pdf?name=a%20b.pdf.
 */
const file = (name: string, size: number) => ({
  name,
  size,
  url: `/api/autonomy/chat/files/${encodeURIComponent(`file-${name}`)}?name=${encodeURIComponent(name)}`,
});

const note = (kind: string, source: string, text: string) => ({ kind, source, text, at: ago({ hours: 2 }) });

const BIRTH: Birth = {
  why: "房东月底收房，你要周六前搬完，别超一千五。新家在四楼，没有电梯；钢琴已经卖了，最重的是两面书架。",
  sources: [
    {
      who: phrase("你", "who"),
      where: phrase("主聊", "where"),
      at: ago({ hours: 26 }),
      text: "周六前搬完，找三家比一比，别超一千五",
      cut: 0,
      files: ["客厅.jpg"],
    },
  ],
  by: "分身",
  at: ago({ hours: 26 }),
  session: "S-12",
  checks: [
    { name: "原话", result: "对得上", bad: false, detail: "主聊里有这一句" },
    { name: "重复", result: "可能重复", bad: true, detail: "和「旧房退租」有两处重叠" },
  ],
};

/**
 * Keyed by the names in the cast, so the type check fails when a matter is added there without an
 * entry here.
 */
const DETAILS: Record<keyof typeof cast, Details> = {
  moving: { status: "parent", line: "在办", since: { minutes: 8 }, goal: "月底前搬完，旧房交还。" },
  movers: {
    status: "waiting",
    line: "等你定：三家报价都到了",
    since: { minutes: 8 },
    goal: "周六上午把两居室搬到临江路，总价不超过 1,500 元。\n书架先拆，书按层装箱。\n旧房的钥匙当天交给房东。",
    acceptance: ["至少比过三家，有书面报价", "贵重物品有保险"],
    proofs: [
      {
        text: "至少比过三家，有书面报价",
        ok: true,
        proof: "已满足：三份报价都在文件里",
        at: ago({ minutes: 8 }),
        state: "met",
        notes: [
          note(
            "program",
            "程序",
            "三份 PDF 都能打开：/home/acheng/.quazel/matters/m2/results/三家搬家公司报价_含保险和加项_已核对.zip",
          ),
          note("relay", "稳达客服", "我们最便宜"),
          note("migration", "旧记录", "从上一版迁来"),
        ],
      },
      {
        text: "贵重物品有保险",
        ok: false,
        proof: "三家都说有，合同里还没看到",
        at: ago({ hours: 1 }),
        state: "unsure",
        notes: [],
      },
    ],
    birth: BIRTH,
    birth_path: phrase("你在聊天里交代的"),
    steps: [
      [{ hours: 26 }, "open", "你说：周六前搬完，找三家比一比。"],
      [
        { hours: 3 },
        "session",
        "打了三通电话：\n- 人手和时间都问清了\n- 保险只有两家肯写进合同",
        { session: "S-12" },
      ],
      [{ hours: 2 }, "wait", "等最后一家的书面报价"],
      [{ minutes: 40 }, "file", "稳达搬家-报价单.pdf", { href: file("稳达搬家-报价单.pdf", 0).url }],
    ],
    files: [
      {
        key: "results",
        label: phrase("结果"),
        files: [file("稳达搬家-报价单.pdf", 219_000), file("三家搬家公司对比（含保险和加项）.xlsx", 18_000)],
      },
      {
        key: "sent",
        label: phrase("你发来的"),
        files: [file("客厅.jpg", 2_411_724), file("书房和两面书架.jpg", 1_992_294)],
      },
    ],
  },
  broadband: {
    status: "running",
    line: "正在办：给燃气公司打电话要户号",
    since: { hours: 1 },
    steps: [[{ hours: 5 }, "open", "从搬家里分出来"]],
  },
  oldFlat: {
    status: "done",
    line: "已办完，押金退了，钥匙交了",
    since: { days: 1 },
    acceptance: ["押金到账"],
  },
  checkup: {
    status: "wait_confirm",
    line: "待你确认，约好了：周五 08:30，市二院，要空腹",
    since: { hours: 2 },
    steps: [
      [{ days: 1 }, "open", "你说：给妈妈约个体检"],
      [{ hours: 2 }, "result", "周五 08:30，市二院，要空腹"],
    ],
  },
  phonePlan: { status: "waiting", line: "等你定：两种合适", since: { hours: 4 }, goal: "每月不超过 60 元。" },
  tickets: {
    status: "running",
    line: "正在办：在比三趟早班车，等陈屿回人数",
    since: { minutes: 0 },
    steps: [
      [{ hours: 9 }, "open", "陈屿在「周末徒步」里问车票"],
      [{ hours: 8 }, "ask", "六点二十那趟行吗？"],
      [{ hours: 7 }, "answer", "太早了，七点以后的"],
      [{ minutes: 1 }, "session", "人数可能要变，先不买票。", { session: "S-40" }],
    ],
    origin: "mail",
  },
  carInsurance: { status: "wait_external", line: `到 ${dayIn(6)} 09:00 再报一次价`, since: { days: 1 } },
  pageFour: {
    status: "wait_external",
    line: "在等：销售部核对退货口径",
    since: { hours: 6 },
    origin: "mail",
  },
  bookList: { status: "candidate", line: "陈屿在群里问了两次，没人接", since: { days: 1 } },
  invoices: { status: "done", line: "已办完，二十三张，少一张打车的", since: { days: 1 }, system: true },
  gift: { status: "done", line: "已办完", since: { days: 4 }, anchor: "小满的生日快到了" },
};

function itemOf({ since, steps = [], ...details }: Details & { id: string; title: string }): Item {
  // `more` is spread last to override the blanks: `{ session: "S-12" }` fills the session while
  // `href` stays empty. Without steps the timeline is an empty array.
  const timeline = steps.map(([when, kind, text, more]) => ({
    kind,
    text,
    full: "",
    at: ago(when),
    session: "",
    href: "",
    ...more,
  }));
  // The order matters: defaults stand before `details`, so `tickets` keeps its origin "mail" while
  // `moving`, which names none, gets "chat". A field passed as undefined would still wipe out its
  // default.
  return {
    updated_at: ago(since),
    goal: "",
    acceptance: [],
    proofs: [],
    inbox: [],
    birth_path: "",
    anchor: "",
    files: [],
    origin: "chat",
    system: false,
    unplaced: false,
    ...details,
    timeline,
  };
}

export const items: Item[] = withDetails(cast, DETAILS).map(itemOf);

/** 120 changes have reached the tickets; five of them woke the Vozud. */
itemAt(cast.tickets.id).inbox = Array.from({ length: 120 }, (_, i) => ({
  event_id: `e${i}`,
  source: i % 3 === 0 ? "周末徒步" : "邮箱",
  text: i % 3 === 0 ? "陈屿：人数明天定" : "车次余票有变化",
  full: i % 3 === 0 ? "陈屿：人数明天定，可能再多两个人，一个带孩子" : "",
  at: ago({ minutes: 5 * i + 1 }),
  woke: i % 25 === 0,
  session: i % 25 === 0 ? `S-${40 + i}` : "",
  reason: i % 25 === 0 ? "和人数有关" : "",
}));

// Ids run from many-0 to many-999, titles count from 1, and the last changes lie 5 to 1004 days
// back.
if (many())
  for (let i = 0; i < 1000; i++)
    items.push(
      itemOf({
        id: `many-${i}`,
        title: `第 ${i + 1} 件办完的事`,
        status: "done",
        line: "已办完",
        since: { days: i + 5 },
      }),
    );

// Emptied in place, because whoever imports `items` holds this very array; a new one wouldn't
// reach them.
onBlank(() => {
  items.length = 0;
});

/**
 * Callers may change what they get: it is the object in the list, as the filling of the tickets'
 * inbox above relies on.
 */
export function itemAt(id: string): Item {
  return known(
    items.find((item) => item.id === id),
    "没有这件事",
  );
}

const ENDED = ["done", "failed", "cancelled"];

/**
 * "doing" takes in whatever is neither the owner's turn nor ended: running, parent, candidate, and
 * wait_external, where somebody else has to move. A new status lands there too until it is named
 * here or in `ENDED`.
 */
export function groupOf({ status }: Pick<Item, "status">): "you" | "doing" | "done" {
  if (status === "waiting" || status === "wait_confirm") return "you";
  return ENDED.includes(status) ? "done" : "doing";
}

export const kidsOf = (id: string): Item[] => items.filter(({ parent }) => parent === id);

/**
 * Calls itself for each child, so the `parent` links mustn't form a circle.
 */
export function rowOf(item: Item): MatterRow {
  const { id, title, status, line, updated_at, system, unplaced, origin } = item;
  const kids = kidsOf(id);
  // Counts direct children by their own status. One is enough to lift the parent: a matter with
  // status "parent" is "doing" by itself, but with a child in "wait_confirm" its group is "you"
  // and `kid_you` is 1.
  const waiting = kids.filter((kid) => groupOf(kid) === "you").length;
  return {
    id,
    title,
    status,
    line,
    updated_at,
    system,
    unplaced,
    candidate: status === "candidate",
    group: waiting > 0 ? "you" : groupOf(item),
    origin,
    origin_label: origin === "chat" ? phrase("聊天") : phrase("群和邮件"),
    kids: kids.map((kid) => {
      // The child's row is built whole and then loses these three fields, so a list goes one level
      // deep even where a child has children.
      const { kids: _, kid_you: _you, unplaced_n: _n, ...row } = rowOf(kid);
      return row;
    }),
    kid_you: waiting,
    unplaced_n: kids.filter((kid) => kid.unplaced).length,
  };
}

/** Something has happened; it stands last in the history. */
export function happened(item: Item, kind: string, text: string, more: Partial<TimelineStep> = {}): void {
  // One stamp for both, so the matter's last change agrees with its last entry unless `more`
  // brings its own `at`.
  const at = stamp();
  item.updated_at = at;
  item.timeline.push({ kind, text, full: "", at, session: "", href: "", ...more });
}

/**
 * The kids must be objects from `items`, since `kidsOf` looks for `parent` there; one that had
 * another parent leaves it. The new matter goes to the front of the list.
 */
export function opened(title: string, kids: readonly Item[]): Item {
  const item = itemOf({ id: newId("m"), title, status: "parent", line: "在办", since: {} });
  for (const kid of kids) kid.parent = item.id;
  items.unshift(item);
  return item;
}
