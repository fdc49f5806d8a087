// The documents in which the Vozud writes down what it knows of its owner. They speak of each other.

import { friends, many, pages } from "../cast";
import { ago } from "../clock";
import { onBlank } from "../controls";
import { fields, get, phrase, post } from "../http";
import { known } from "../lists";
import { contains, searchable } from "../search";
import { forgetHistory, remember, revisionsOf } from "./history";
import { isHidden, nodeVisible } from "./schema";

/**
 * Keeps the documents in one array, which the routes, the search and the exported functions read
 * and change in place; the path tells them apart. Whether one shows depends on its own switch, on
 * its node in the schema and on an exception for single paths, and hiddenBy() weighs the three. A
 * hidden document still appears in the tree and can be found by name, but the search quotes
 * nothing from it. write() changes the text and passes the document on to the history, and
 * deleting one drops its history as well.
 */
export interface Document {
  path: string;
  /** The node of the schema that it belongs to. */
  id: string;
  /**
   * Starts with a head between two lines of dashes that repeats the id; snippetOf() cuts it off.
   */
  content: string;
  maturity: string;
  /**
   * The document's own switch. Its node can hide it even when this is true, so ask hiddenBy()
   * instead of reading it alone.
   */
  visible: boolean;
  modified: string;
}

const [HINT, BASIC, SOLID, MATURE] = ["苗头", "初步", "扎实", "成熟"].map((level) => phrase(level)) as [
  string,
  string,
  string,
  string,
];

/**
 * `more` is spread last, so it can replace the visibility and the time. Otherwise the age grows
 * with the length of the path, which spreads the times out: the 23 characters of
 * "internal/personality.md" make it 32 hours old.
 */
const document = (
  path: string,
  id: string,
  maturity: string,
  text: string,
  more: Partial<Document> = {},
): Document => ({
  path,
  id,
  content: `---\nid: ${id}\n---\n\n${text}\n`,
  maturity,
  visible: true,
  modified: ago({ hours: 9 + path.length }),
  ...more,
});

const ENERGY = `# 作息与精力

上午清醒，午后两点最困。重要的事排在上午，[[口径]]评审尽量不放在周一早上。

## P12 九点半以前不开会

> 「九点半以前别给我排会，我要先把最难的那件事做掉。」

主人说过。孩子送园的日子顺延到十点。

## F07 一周的精力

| 时段 | 周一至周四 | 周五 | 周末 |
|---|---|---|---|
| 09:30–12:00 | 最好 | 最好 | 运动 |
| 14:00–15:30 | 低，适合杂事 | 低 | 低 |
| 21:00 以后 | 不看工作消息 | 可以聊天 | 陪家人 |

## C03 每周三晚上跑步

- 五公里，下雨改成室内。
- 连续两周没跑，分身可以提醒一次，见 [[目标与承诺]]。`;

/**
 * The name becomes part of the path, so two people with the same name would share one path, and
 * lookups would find only the first.
 */
const person = ({ name, about }: { name: string; about: string }, maturity: string, text: string) =>
  document(`external/people/${name}.md`, "network", maturity, `# ${name}\n\n${about}\n\n${text}`);

export const documents: Document[] = [
  document(
    pages.worldview.path,
    "worldview",
    SOLID,
    `# 世界观\n\n${pages.worldview.about}。\n\n## P01 先自己试\n\n听来的话，先小范围试一次再信。和[[价值观-values]]里的「先不麻烦别人」是一回事。\n\n---\n\n**没把握的地方**：他信不信运气，还看不出来。`,
  ),
  document(
    pages.values.path,
    "values",
    BASIC,
    `# 价值观\n\n${pages.values.about}。\n\n- 答应了就做到，做不到提前说\n- 欠别人的，记得比别人欠他的清楚\n\n来处见[[世界观-worldview]]。`,
  ),
  document(
    "internal/personality.md",
    "personality",
    BASIC,
    "# 性格\n\n先想清楚再动手。人多的时候话少，熟了以后话多。\n\n## F41 拿主意\n\n两个选项里挑得很快，三个以上就会放着。所以分身只给他两个。",
  ),
  document(
    "internal/thinking.md",
    "thinking",
    BASIC,
    "# 思维方式\n\n喜欢先看数字，再听道理。数字怎么算，以[[口径]]为准。",
  ),
  document(
    "internal/emotions.md",
    "emotions",
    HINT,
    "# 情绪\n\n累的时候回得短，不是生气。见[[作息与精力]]。",
  ),
  document(
    "internal/目标与承诺.md",
    "goals",
    HINT,
    "# 目标与承诺\n\n- 三月前跑完第一个半马\n- 读完去年没读完的那几本，见[[没读完的书]]\n- 月底前搬到临江路",
  ),
  document(
    "internal/abilities.md",
    "abilities",
    SOLID,
    "# 能力\n\n| 什么事 | 怎么样 |\n|---|---|\n| 把话说短 | 很好 |\n| 看数据 | 好 |\n| 记人名 | 不好，分身多提醒 |",
  ),
  document(
    "external/identity.md",
    "identity",
    MATURE,
    "# 身份\n\n做产品的，正从旧房搬到临江路。房东是[[老许]]。",
    { visible: false },
  ),
  document(
    pages.lin.path,
    "network",
    SOLID,
    "# 林晚\n\n喜欢看展。\n周末下午有空，不吃香菜。\n\n做设计，和[[陈屿]]在徒步时认识。约她看展，周六下午最容易成。",
  ),
  person(
    friends.chen,
    SOLID,
    "- 周六徒步的人数他来定，车票等他回话\n- 报销的单子交给他，合计要和[[口径]]对得上",
  ),
  person(
    friends.mama,
    MATURE,
    "- 周五 08:30 体检，要空腹\n- 报喜不报忧，问三遍才说膝盖疼\n- 生病的事先跟主人说",
  ),
  person(friends.he, BASIC, "合租过几年，现在住三号楼。[[小满]]是她妹妹。"),
  person(friends.xiaoman, HINT, "生日礼物今年送画册，托[[何雨桐]]转交。"),
  document(
    "external/work/trajectory/做产品这几年.md",
    "trajectory",
    BASIC,
    "# 做产品这几年\n\n从写周报开始学会把话说短。现在每周一看数，数字的算法在[[口径]]。",
  ),
  document(pages.figures.path, "figures", MATURE, `# 口径\n\n${pages.figures.about}。\n\n每周一早上更新。`),
  document(pages.energy.path, "energy", SOLID, ENERGY, { modified: ago({ minutes: 40 }) }),
  document(
    "external/daily/一周吃什么.md",
    "meals",
    BASIC,
    "# 一周吃什么\n\n周二周四自己做，周五出去吃。\n\n- 和[[林晚]]吃饭不点香菜\n- 跑步那天晚饭提前，见[[作息与精力]]",
  ),
  document(
    "external/daily/出行与天气.md",
    "weather",
    HINT,
    "# 出行与天气\n\n下雨坐地铁，风大不骑车。周六徒步看[[陈屿]]定的时间。",
  ),
  document("external/health.md", "health", HINT, "# 健康\n\n每周三跑五公里。午后两点最困，咖啡不过三点。"),
];

if (many()) {
  for (let i = 1; i <= 2000; i++) {
    // The link stays within 1 to 2000: document 1 points to 8, and document 2000 to 1. As 7 and
    // 2000 have no common factor, each of them is linked to exactly once.
    const text = `# 第 ${i} 位\n\n在读书会上见过，认识[[第 ${((i * 7) % 2000) + 1} 位]]。`;
    documents.push(document(`external/people/第 ${i} 位.md`, "network", HINT, text));
  }
}

/**
 * What a blank start takes away waits here, in its old order, until learn() moves it back from the
 * front.
 */
const notYetKnown: Document[] = [];
// splice(0) empties the array itself and returns what was in it. A new array wouldn't do, because
// other modules hold this one.
onBlank(() => notYetKnown.push(...documents.splice(0)));

/** Writes down the next things that the Vozud learns of an owner who has just begun. */
export const learn = (howMany: number): void => void documents.push(...notYetKnown.splice(0, howMany));

/**
 * For callers to whom a missing document is an error. isHiddenAt() and write() search by
 * themselves, since they take an unknown path calmly: the one says false, the other does nothing.
 */
const documentAt = (path: string): Document =>
  known(
    documents.find((one) => one.path === path),
    "没有这篇文档",
  );

/** Hidden with their node, but shown again by themselves. */
const shownAnyway = new Set<string>();

/**
 * Gives the reason, or an empty string when the document shows. Its own switch is looked at first,
 * so "file" wins when both would hide it, and the exception in shownAnyway lifts only what the
 * node does.
 */
const hiddenBy = ({ path, id, visible }: Document): string => {
  if (!visible) return "file";
  return isHidden(id) && !shownAnyway.has(path) ? "node" : "";
};

/** Then what it says is quoted nowhere. */
export const isHiddenAt = (path: string): boolean =>
  documents.some((one) => one.path === path && hiddenBy(one) !== "");

get("/api/wiki/tree", () => {
  const groups = ["internal", "external"].map((group) => [
    group,
    documents
      .filter(({ path }) => path.startsWith(`${group}/`))
      .map((document) => {
        // The tree carries no texts, only their size in bytes; a Chinese character counts as three
        // of them in UTF-8.
        const { content, ...file } = document;
        const size = Buffer.byteLength(content);
        // Here `visible` is the outcome of hiddenBy() and replaces the document's own switch from
        // the spread.
        return { ...file, size, visible: !hiddenBy(document), revisions: revisionsOf(document).length };
      }),
  ]);
  return { tree: Object.fromEntries(groups), node_visible: nodeVisible() };
});

get("/api/wiki/file", ({ query }) => {
  const document = documentAt(query.get("path") ?? "");
  const hidden_by = hiddenBy(document);
  return { content: document.content, visible: !hidden_by, hidden_by };
});

post("/api/wiki/visibility", ({ body }) => {
  const { path, visible } = fields(body, { path: "", visible: true });
  // Comes before the exception is noted, so a path without a document never gets into shownAnyway.
  documentAt(path).visible = visible;
  // Hiding needn't take the exception back, because hiddenBy() looks at the document's own switch
  // first.
  if (visible) shownAnyway.add(path);
});

post("/api/wiki/file/delete", ({ body }) => {
  const document = documentAt(fields(body, { path: "" }).path);
  documents.splice(documents.indexOf(document), 1);
  forgetHistory(document);
});

/**
 * "internal/emotions.md" gives "emotions".
 */
const nameOf = (path: string) => path.split("/").at(-1)!.replace(/\.md$/, "");

/** A piece of the text around what was looked for, without the facts at its head. */
function snippetOf(content: string, text: string): string {
  // The s flag lets the dot run across lines, and the lazy match stops at the first closing
  // dashes, so a rule further down in the text stays. Then line breaks and runs of spaces shrink
  // to one space each.
  const body = content.replace(/^---\n.*?\n---\n/s, "").replace(/\s+/g, " ");
  const at = body.toLowerCase().indexOf(text.toLowerCase());
  // Takes up to 20 characters before the match and 60 from its start: a match at 100 gives 80 to
  // 160, one at 5 gives 0 to 65.
  return at < 0 ? "" : body.slice(Math.max(0, at - 20), at + 60).trim();
}

/** Those whose name says it come first. */
function find(text: string) {
  const hits = documents.map((document) => {
    const { path, maturity, content } = document;
    // With no snippet, a hidden document can only be found by its name.
    const snippet = hiddenBy(document) ? "" : snippetOf(content, text);
    return { path, maturity, name_match: contains(text, nameOf(path)), snippet };
  });
  return [
    ...hits.filter(({ name_match }) => name_match),
    ...hits.filter(({ name_match, snippet }) => !name_match && snippet),
  ];
}

// Cut after the sorting, so matches in the text are dropped before matches in the name.
get("/api/wiki/search", ({ query }) => ({ hits: find(query.get("q") ?? "").slice(0, 30) }));

searchable("wiki", (text) =>
  find(text).map(({ path, snippet }) => ({
    id: path,
    title: nameOf(path),
    hit: { snippet },
    updated_at: documentAt(path).modified,
  })),
);

/** Writes a document anew. */
export function write(path: string, change: (content: string) => string): void {
  const found = documents.find((one) => one.path === path);
  // The document may have been deleted, or may still be waiting in notYetKnown; then there is
  // nothing to change.
  if (!found) return;
  found.content = change(found.content);
  found.modified = ago({});
  // Comes last, so that the history is handed the document with its new text and time.
  remember(found);
}
