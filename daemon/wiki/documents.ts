// The documents in which the Vozud writes down what it knows of its owner.

import { friends, many, pages } from "../cast";
import { ago, now } from "../clock";
import { fields, get, post } from "../http";
import { known } from "../lists";
import { searchable, titled } from "../search";
import { hiddenNodes } from "./schema";

export interface Document {
  path: string;
  id: string;
  content: string;
  maturity: string;
  revisions: number;
  visible: boolean;
  modified: string;
}

const document = (path: string, id: string, content: string, more: Partial<Document> = {}): Document => ({
  path,
  id,
  content: `---\nid: ${id}\n---\n\n${content}\n`,
  maturity: "初步",
  revisions: 1,
  visible: true,
  modified: ago({ hours: 9 }),
  ...more,
});

const ENERGY = `# 作息与精力

上午清醒，午后两点最困。重要的事排在上午，[[口径]]评审尽量不放在周一早上。

## P12 九点半以前不开会

> 「九点半以前别给我排会，我要先把最难的那件事做掉。」

主人说过 · 12 月 21 日。孩子送园的日子顺延到十点。

## F07 一周的精力

| 时段 | 周一至周四 | 周五 | 周末 |
|---|---|---|---|
| 09:30–12:00 | 最好 | 最好 | 运动 |
| 14:00–15:30 | 低，适合杂事 | 低 | 低 |
| 21:00 以后 | 不看工作消息 | 可以聊天 | 陪家人 |

## C03 每周三晚上跑步

- 五公里，下雨改成室内。
- 连续两周没跑，分身可以提醒一次，见 [[goals]]。`;

export const documents: Document[] = [
  document(
    pages.worldview.path,
    "worldview",
    `# 世界观\n\n${pages.worldview.about}。\n\n## P01 先自己试\n\n听来的话，先小范围试一次再信。`,
    { maturity: "扎实", revisions: 9 },
  ),
  document(pages.values.path, "values", `# 价值观\n\n${pages.values.about}。见 [[世界观]]。`, {
    maturity: "初步",
    revisions: 4,
  }),
  document(
    "internal/goals.md",
    "goals",
    "# 目标\n\n- 三月前跑完第一个半马\n- 读完去年没读完的那几本，见 [[没读完的书]]",
    { maturity: "苗头" },
  ),
  document(
    pages.lin.path,
    "network",
    `# 林晚\n\n${pages.lin.about}。\n\n- 周六下午常有空\n- 最近在准备一个展`,
    { maturity: "扎实", revisions: 14 },
  ),
  ...[friends.chen, friends.mama, friends.he].map(({ name, about }) =>
    document(`external/people/${name}.md`, "network", `# ${name}\n\n${about}`, { revisions: 3 }),
  ),
  document(pages.figures.path, "figures", `# 口径\n\n${pages.figures.about}。\n\n每周一早上更新。`, {
    maturity: "成熟",
    revisions: 3,
  }),
  document(pages.energy.path, "energy", ENERGY, {
    maturity: "扎实",
    revisions: 14,
    modified: ago({ minutes: 40 }),
  }),
  document(
    "external/daily/一周吃什么.md",
    "meals",
    "# 一周吃什么\n\n周二周四自己做，周五出去吃。不吃香菜。",
    { revisions: 6 },
  ),
  document("external/daily/出行与天气.md", "weather", "# 出行与天气\n\n下雨坐地铁，风大不骑车。", {
    maturity: "苗头",
    revisions: 2,
  }),
  document("external/identity.md", "identity", "# 身份\n\n做产品的，住在临江路。", {
    maturity: "成熟",
    revisions: 21,
    visible: false,
  }),
];

if (many()) {
  for (let i = 1; i <= 2000; i++)
    documents.push(
      document(
        `external/people/第 ${i} 位.md`,
        "network",
        `# 第 ${i} 位\n\n在读书会上见过，认识 [[第 ${(i * 7) % 2000} 位]]。`,
      ),
    );
}

export const documentAt = (path: string): Document =>
  known(
    documents.find((one) => one.path === path),
    "没有这篇文档",
  );

get("/api/wiki/tree", () => {
  const groups = ["internal", "external"].map((group) => [
    group,
    documents
      .filter(({ path }) => path.startsWith(`${group}/`))
      .map(({ content, ...file }) => ({ ...file, size: Buffer.byteLength(content) })),
  ]);
  return { tree: Object.fromEntries(groups), node_visible: hiddenNodes() };
});

get("/api/wiki/file", ({ query }) => {
  const { content, visible, id } = documentAt(query.get("path") ?? "");
  const byNode = hiddenNodes()[id] === false;
  return { content, visible: visible && !byNode, hidden_by: byNode ? "node" : "" };
});

post("/api/wiki/visibility", ({ body }) => {
  const { path, visible } = fields(body, { path: "", visible: true });
  documentAt(path).visible = visible;
});

post("/api/wiki/file/delete", ({ body }) => {
  documents.splice(documents.indexOf(documentAt(fields(body, { path: "" }).path)), 1);
});

get("/api/wiki/search", ({ query }) => {
  const wanted = (query.get("q") ?? "").toLowerCase();
  const hits = documents.flatMap(({ path, maturity, content }) => {
    const at = content.toLowerCase().indexOf(wanted);
    const name_match = path.toLowerCase().includes(wanted);
    if (at < 0 && !name_match) return [];
    const snippet = at < 0 ? "" : content.slice(Math.max(0, at - 20), at + 60).replace(/\s+/g, " ");
    return [{ path, maturity, name_match, snippet }];
  });
  return { hits: hits.slice(0, 30) };
});

/** Writes a document anew. */
export function write(path: string, change: (content: string) => string): void {
  const found = documents.find((one) => one.path === path);
  if (!found) return;
  found.content = change(found.content);
  found.revisions++;
  found.modified = new Date(now()).toISOString();
}

searchable("wiki", titled(Object.values(pages).map(({ path, ...page }) => ({ id: path, ...page }))));
