// What the Vozud, its owner and the apps have changed in the wiki, and taking it back. The Vozud goes on learning while
// the panel is open. Each change is one of a document, so what is listed is what has happened to the text.
//
// Tests play
//   wiki.learn   the Vozud learns something at once

import type { DiffLine, WikiUpdate } from "../../web/wiki/records";
import { apps, friends, many, pages } from "../cast";
import { after, ago } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, get, phrase, post, refuse } from "../http";
import { known, newId } from "../lists";
import { documents, isHiddenAt, write } from "./documents";
import { linesBetween } from "./history";

/**
 * Serves both as a status and as the words written under an entry; change compares against it to
 * decide whether an entry can still be rejected.
 */
const OVERTURNED = phrase("主人推翻过");
const INFERRED = phrase("推断");
const WHOLE = phrase("整段文件");

/** The newest first. */
const updates: Omit<WikiUpdate, "exists">[] = [];
/** The text before and after each change. */
const texts = new Map<string, { readonly before: string; readonly after: string }>();

/**
 * A missing document reads as "", the same value that makes put remove one. Creating and deleting
 * are therefore ordinary edits from or to an empty text.
 */
const textAt = (path: string) => documents.find((one) => one.path === path)?.content ?? "";

const OLD_FLAT = "external/daily/旧房的水电.md";
const SPENT = "external/possessions/十二月的开销.md";
/** Documents that come and go, each with its node of the schema. */
const NODES: Readonly<Record<string, string>> = { [OLD_FLAT]: "home", [SPENT]: "possessions" };

/** A document without a text isn't there. */
function put(path: string, content: string): void {
  const at = documents.findIndex((one) => one.path === path);
  if (at >= 0 && content) write(path, () => content);
  else if (at >= 0) documents.splice(at, 1);
  else if (content) {
    // A document that comes back after a deletion needs its node again; one that isn't in the
    // table gets none.
    const id = NODES[path] ?? "";
    documents.push({ path, id, content, maturity: "苗头", visible: true, modified: ago({}) });
  }
}

type About = Partial<WikiUpdate> & Pick<WikiUpdate, "title" | "summary">;

/**
 * Edits a document and lists what came of it. The whole text before and after is kept under the id
 * of the update, and patch carries that id, by which a revert finds both again. An update with an
 * entry_id can be rejected but not reverted; one without, which concerns the whole file, the other
 * way round.
 */
function change(path: string, edit: (text: string) => string, about: About): void {
  const before = textAt(path);
  const after = edit(before);
  put(path, after);
  const time = about.time ?? ago({});
  // Looked up after put, which may have added or removed the document. After a deletion there is
  // nothing to date.
  const document = documents.find((one) => one.path === path);
  if (document) document.modified = time;
  const id = newId("u");
  texts.set(id, { before, after });
  // Nothing sorts the list by time, so changes with a time in the past have to be made from the
  // oldest to the newest. What the caller says comes last and overrides the values above it.
  updates.unshift({
    id,
    time,
    author: "vozud",
    app: "",
    action: "mod",
    source: "聊天「周报怎么写得短一点」",
    status: about.entry_id ? INFERRED : WHOLE,
    unread: false,
    entry_id: "",
    path,
    quote: "",
    diff: withoutFar(linesBetween(linesOf(before), linesOf(after))),
    rejectable: about.entry_id !== undefined && about.status !== OVERTURNED,
    revertable: about.entry_id === undefined,
    patch: { change: id },
    ...about,
  });
}

/**
 * Front matter and blank lines are dropped, so a change to those alone shows no difference.
 */
const linesOf = (text: string) =>
  text
    .replace(/^---\n.*?\n---\n/s, "")
    .split("\n")
    .filter((line) => line.trim());

/** More lines than this don't travel with the change. */
const MOST_LEFT_OUT = 10;

/** Leaves out what isn't next to anything that has changed. */
function withoutFar(lines: readonly string[]): DiffLine[] {
  // Before the first line and after the last the neighbour is undefined; the default makes it
  // count as unchanged.
  const changed = (line = " ") => line[0] !== " ";
  const near: DiffLine[] = [];
  let left: string[] = [];
  for (const [i, line] of lines.entries()) {
    const text = line.slice(1);
    if ([lines[i - 1], line, lines[i + 1]].some(changed)) {
      near.push({ t: line[0] === "+" ? "a" : line[0] === "-" ? "d" : "c", s: text });
      // A new array, not an emptied one: the marker pushed for the last gap still holds the old
      // one.
      left = [];
      continue;
    }
    // The marker goes in with the first line of a gap, and its array fills up afterwards. From "
    // a", " b", " c", "+d", " e" come a marker holding a and b, then c, d and e.
    if (left.length === 0) near.push({ t: "x", s: "…", h: left });
    left.push(text);
  }
  // Gaps can be measured only now that their arrays are full. Ten lines still travel with the
  // marker; with eleven it stays without them.
  return near.map((line) => ((line.h?.length ?? 0) > MOST_LEFT_OUT ? { t: "x", s: "…" } : line));
}

/**
 * Trimming the end first leaves exactly one blank line above the new heading, however the text
 * ended.
 */
const add = (entry: string, text: string) => (before: string) =>
  `${before.trimEnd()}\n\n## ${entry}\n\n${text}\n`;
/**
 * The pairs are applied in turn, each to the result of the one before, and each replaces the first
 * place found. The replacement is a function because a "$" in a plain string would have a special
 * meaning. Words that aren't found leave the text as it is.
 */
const swap =
  (...pairs: readonly (readonly [from: string, to: string])[]) =>
  (before: string) =>
    pairs.reduce((text, [from, to]) => text.replace(from, () => to), before);

const { energy, figures, lin, values, worldview } = pages;
const MEALS = "external/daily/一周吃什么.md";
const WEATHER = "external/daily/出行与天气.md";
const peopleAt = ({ name }: { name: string }) => `external/people/${name}.md`;

/** What the Vozud learns by and by, and then finds confirmed again and again. */
const LEARNT: readonly (readonly [path: string, entry: string, title: string])[] = [
  [MEALS, "F31", "咖啡不加糖"],
  [values.path, "P32", "麻烦别人之前先自己试一次"],
  [peopleAt(friends.mama), "C33", "每周日晚饭后给妈妈打电话"],
  [WEATHER, "F34", "车停在地下二层"],
  [lin.path, "F35", "周末想看展，可以先问林晚"],
  [worldview.path, "P36", "听来的话，先小范围试一次再信"],
  ["internal/目标与承诺.md", "C37", "每周跑三次，三月前跑完第一个半马"],
  [peopleAt(friends.chen), "F38", "周五下午找他最好"],
  [MEALS, "P39", "周末出门前先看天气，下雨就改在家做饭，菜前一天晚上买好"],
];
const overturned = new Set<string>();
let learnt = 0;

function learnNext(more: Partial<WikiUpdate> = { unread: true }): void {
  // What the owner has called wrong isn't used again, nor is a document that is gone.
  const used = LEARNT.filter(([path, entry]) => !overturned.has(entry) && textAt(path));
  // With nothing left the remainder below would be NaN, and there would be no entry to take apart.
  if (used.length === 0) return;
  // The counter runs on for good and the remainder leads it round: with nine usable entries, the
  // tenth call takes the first again.
  const [path, entry_id, title] = used[learnt++ % used.length]!;
  const name = `${entry_id} ${title}`;
  // Whether an entry is new is read from the document itself, so one whose heading has vanished is
  // learnt afresh.
  const isNew = !textAt(path).includes(`## ${name}`);
  // The lookbehind finds just the number under this heading, so 1 becomes 2 and the rest stays. It
  // relies on the words and the blank line with which a new entry is written below.
  const count = new RegExp(`(?<=## ${name}\\n\\n印证过 )\\d+`);
  const edit = isNew
    ? add(name, "印证过 1 次。")
    : (text: string) => text.replace(count, (before) => String(Number(before) + 1));
  const summary = isNew ? "聊天里提到的。" : "又一次得到印证。";
  change(path, edit, { entry_id, title, summary, action: isNew ? "new" : "mod", ...more });
}

const PAST = many() ? 3000 : 30;
// Counts down, so that the oldest comes first. With 30 the times run from 62 days ago to 4; with
// 3000 they end a little over 2 days ago, still before the changes written out below.
for (let i = PAST; i > 0; i--) learnNext({ time: ago({ days: 2 + (i * 60) / PAST }) });

/** Some documents go back to what they were two days ago, and live through them. */
put(OLD_FLAT, "# 旧房的水电\n\n- 水表在门后\n- 电费每月十号扣\n");
// These texts go in through write and not through change, so they aren't listed as updates. The
// swaps further down look for exactly these words.
write(
  WEATHER,
  (text) => `${text.trimEnd()}\n\n## F18 常坐的早班车\n\n- 坐 7:40 的车\n- 坐 7:52 的车\n- 坐 8:05 的车\n`,
);
write(figures.path, swap(["销售额不含退货", "销售额含退货"]));
// The entry reaches up to the next heading, which the pattern needs in order to match.
write(energy.path, (text) =>
  text
    .replace(
      /## P12.*?(?=\n## )/s,
      "## P12 九点以前不开会\n\n推断。\n\n- 周一早上可以排评审。\n- 其他日子先问一声。\n",
    )
    .replace("每周三晚上跑步", "每周四晚上跑步"),
);

// The empty text removes the document. Without an entry_id the update can be reverted, and the
// text kept from before brings the document back.
change(OLD_FLAT, () => "", {
  title: "旧房的水电",
  time: ago({ hours: 44 }),
  summary: "房子退了，用不着了。",
  action: "del",
  source: "事项「旧房退租」",
});
change(WEATHER, swap(["- 坐 7:40 的车\n- 坐 7:52 的车\n- 坐 8:05 的车", "- 7:40 到 8:05 之间的三趟都行"]), {
  title: "常坐的三趟早班车",
  entry_id: "F18",
  time: ago({ hours: 40 }),
  summary: "三条合成一条。",
  action: "mrg",
  status: phrase("已被替代"),
});
change(MEALS, add("P08 不吃香菜", "主人推翻过。其实只是那家店放得太多。"), {
  title: "不吃香菜",
  entry_id: "P08",
  time: ago({ hours: 31 }),
  summary: "点菜时两次划掉了香菜。",
  action: "new",
  status: OVERTURNED,
});
// The status has already made the listed update unrejectable; this makes a request to reject the
// entry fail as well.
overturned.add("P08");
change(figures.path, swap(["销售额含退货", "销售额不含退货"]), {
  title: figures.title,
  time: ago({ hours: 27 }),
  app: apps.agenda.title,
  summary: "和陈屿对过，退货不算在内。",
  source: "日历里的备注",
});
change(energy.path, swap(["每周四晚上跑步", "每周三晚上跑步"]), {
  title: "每周三晚上跑步",
  entry_id: "C03",
  time: ago({ hours: 15 }),
  author: "owner",
  summary: "从周四改到周三。",
  source: "自己改的",
  status: phrase("主人确认"),
});
change(
  SPENT,
  () => "# 十二月的开销\n\n合计 1,284 元，比上个月少。\n\n- 买菜 612 元\n- 打车 208 元\n- 水电煤 464 元\n",
  {
    title: "十二月的开销",
    time: ago({ hours: 5 }),
    app: apps.ledger.title,
    summary: "六笔，合计 1,284 元。",
    action: "new",
    source: "账单邮件",
    unread: true,
  },
);
change(WEATHER, add("F21 快递一律放门口的柜子", "三次代收，三次都放在那儿。"), {
  title: "快递一律放门口的柜子",
  entry_id: "F21",
  time: ago({ hours: 2 }),
  summary: "三次代收里有三次都放在那儿。",
  action: "new",
  unread: true,
});
change(
  energy.path,
  swap(
    ["P12 九点以前不开会", "P12 九点半以前不开会"],
    ["推断。", "主人说过。"],
    ["可以排评审。\n", "尽量不排评审。\n- 周二、周四送孩子，十点以后再排。\n"],
    ["先问一声。", "先问一声。\n\n> 「九点半以前别给我排会，我要先把最难的那件事做掉。」"],
  ),
  {
    title: "九点半以前不开会",
    entry_id: "P12",
    time: ago({ minutes: 40 }),
    summary: "从「九点」改到「九点半」。\n补上了孩子送园的日子：周二、周四。",
    source: "聊天「帮我看看今天的安排」",
    status: phrase("主人说过"),
    unread: true,
    quote: "九点半以前别给我排会，我要先把最难的那件事做掉。周二周四要送孩子，十点再说。",
  },
);

/**
 * Worked out at each request, since nodes can be hidden and shown meanwhile. Changes of hidden
 * documents are neither listed nor counted as unread.
 */
const shown = () => updates.filter(({ path }) => !isHiddenAt(path));
const unread = () => shown().filter((item) => item.unread).length;

get("/api/wiki/updates", ({ query }) => {
  // A limit that is missing, zero or not a number becomes 10.
  const limit = Number(query.get("limit")) || 10;
  const all = shown();
  // The page starts behind the update named by before; an id that isn't found gives -1 + 1 and so
  // starts at the newest. Of 25 updates, pages of 10 begin at 0, 10 and 20, and the last has an
  // empty next.
  const from = query.get("before") ? all.findIndex(({ id }) => id === query.get("before")) + 1 : 0;
  const items = all.slice(from, from + limit).map((one) => ({ ...one, exists: textAt(one.path) !== "" }));
  return { items, unread: unread(), next: from + limit < all.length ? items.at(-1)!.id : "" };
});

post("/api/wiki/updates/read", ({ body }) => {
  const { ids, all } = fields(body, {}, { ids: [] as string[], all: false });
  // Goes through the whole list, so "all" marks those of hidden documents, too.
  for (const item of updates) if (all || ids.includes(item.id)) item.unread = false;
  return { unread: unread() };
});

post("/api/wiki/entries/op", ({ body }) => {
  const { id, reason } = fields(body, { id: "" }, { action: "", reason: "" });
  // The newest update of the entry comes first in the list, and its path and title are used.
  const { path, title } = known(
    updates.find(({ entry_id }) => entry_id === id),
    "没有这一条",
  );
  if (overturned.has(id)) throw refuse(409, "这条已经推翻过了");
  overturned.add(id);
  // Earlier updates of the same entry lose the possibility as well, not just the one that was
  // clicked.
  for (const item of updates) if (item.entry_id === id) item.rejectable = false;
  // The verdict goes right under the heading, with the reason after a colon if there is one. The
  // space after the id matters: without it, F3 would also hit F31.
  const edit = (text: string) =>
    text
      .split("\n")
      .map((line) =>
        line.startsWith(`## ${id} `) ? `${line}\n\n${[OVERTURNED, reason].filter(Boolean).join("：")}` : line,
      )
      .join("\n");
  const summary = reason || "主人说这条记错了。";
  change(path, edit, { title, entry_id: id, author: "owner", source: "动态", status: OVERTURNED, summary });
});

post("/api/wiki/updates/revert", ({ body }) => {
  const { change: id } = fields(body, { patch: { change: "" } }).patch;
  // Texts stay after a revert while the update goes. An id with texts but without an update has
  // therefore been reverted before, which is what the second message says.
  const { before, after } = known(texts.get(id), "改动已经不在了");
  const at = updates.findIndex((item) => item.id === id);
  const { path } = known(updates[at], "这次修改已经撤回过了");
  // Putting the old text back would wipe out whatever came later, so the document must read
  // exactly as this change left it. After a deletion both sides are "".
  if (textAt(path) !== after) throw refuse(409, "这篇文档后来又改过，撤不回去了");
  // If the change created the document, the text before is empty and put removes it.
  put(path, before);
  updates.splice(at, 1);
});

const EVERY_MS = 120_000;
/**
 * Sets the next wait only after learning, so one wait is pending at a time.
 */
const goOn = () =>
  after(EVERY_MS, () => {
    learnNext();
    goOn();
  });
goOn();

// Wrapped, so that what the test sends doesn't arrive as the argument and displace the default,
// which marks the update unread.
onPlay("wiki.learn", () => learnNext());
// Emptied in place, as the other functions hold on to this same array.
onBlank(() => updates.splice(0));
