// What there is to know about somebody, and how well the Vozud knows it. The owner can edit it.

import type { Scores } from "../../web/chat/records";
import type { Schema, SchemaNode } from "../../web/core/schema";
import { fields, get, patch, post, refuse, remove } from "../http";

const MATURITY = {
  empty: "什么都不知道",
  hint: "听说过一两次",
  basic: "说得出三件事",
  solid: "说得出为什么",
  mature: "能替主人回答",
};

/** Groups of dimensions, each with its score; what stands below a dimension has none of its own. */
const DIMENSIONS: Record<
  string,
  [name: string, Record<string, [name: string, score: number, below?: Record<string, string>]>]
> = {
  internal: [
    "内在",
    {
      worldview: ["世界观", 62],
      values: ["价值观", 55],
      personality: ["性格", 48],
      thinking: ["思维方式", 41],
      emotions: ["情绪", 23],
      goals: ["目标", 37],
      abilities: ["能力", 58],
    },
  ],
  external: [
    "外在",
    {
      identity: ["身份", 80],
      relationships: ["人际关系", 52, { network: "身边的人" }],
      work: ["工作", 71, { trajectory: "经历", figures: "口径" }],
      daily: [
        "日常生活",
        34,
        { energy: "作息与精力", meals: "一周吃什么", weather: "出行与天气", home: "居住" },
      ],
      health: ["健康", 12],
      possessions: ["财产", 0],
    },
  ],
};

const MANY = ["network", "trajectory"];

const nodes = new Map<string, SchemaNode>();

function add(node: Pick<SchemaNode, "id" | "name" | "type"> & Partial<SchemaNode>): void {
  nodes.set(node.id, {
    children: [],
    scoring: { method: "llm" },
    write: { storage: "file" },
    maturity: { ...MATURITY },
    desc: "",
    content_hint: "主人自己的说法，和反复出现的做法。",
    format_hint: "",
    visible: true,
    ...node,
  });
  const parent = nodes.get(node.parent ?? "");
  if (parent && !parent.children.includes(node.id)) parent.children.push(node.id);
}

for (const [group, [name, dimensions]] of Object.entries(DIMENSIONS)) {
  add({ id: group, name, type: "group" });
  for (const [id, [name, , below = {}]] of Object.entries(dimensions)) {
    add({ id, name, type: "dimension", parent: group, desc: `主人的${name}。` });
    for (const [item, name] of Object.entries(below))
      add({ id: item, name, type: "item", parent: id, multiplicity: MANY.includes(item) ? "many" : "" });
  }
}

export const nodeIds = (): string[] => [...nodes.keys()];
export const hiddenNodes = (): Record<string, boolean> =>
  Object.fromEntries([...nodes.values()].filter(({ visible }) => !visible).map(({ id }) => [id, false]));

get("/api/schema", (): Schema => ({ version: 1, nodes: [...nodes.values()] }));

function nodeOf(id: string): SchemaNode {
  const node = nodes.get(id);
  if (!node) throw refuse(404, "没有这个节点");
  return node;
}

patch("/api/schema/node/:id", ({ params, body }) => {
  const node = nodeOf(params.id);
  const change = fields(
    body,
    { name: "" },
    { desc: "", content_hint: "", format_hint: "", maturity: MATURITY },
  );
  if (!change.name.trim()) throw refuse(400, "名字不能为空");
  Object.assign(node, change);
});

post("/api/schema/node", ({ body }) => {
  const { parent, node } = fields(body, { parent: "", node: { id: "", name: "" } as SchemaNode });
  if (!/^[a-z0-9-]+$/.test(node.id)) throw refuse(400, "id 只能用小写字母、数字和短横");
  if (nodes.has(node.id)) throw refuse(409, `已经有 ${node.id} 了`);
  add({ ...node, type: "item", parent: nodeOf(parent).id });
});

remove("/api/schema/node/:id", ({ params }) => {
  const { id, parent = "" } = nodeOf(params.id);
  const above = nodeOf(parent);
  above.children = above.children.filter((child) => child !== id);
  nodes.delete(id);
});

post("/api/schema/node/:id/visibility", ({ params, body }) => {
  nodeOf(params.id).visible = fields(body, { visible: true }).visible;
});

get("/api/scores", (): Scores => {
  const average = (scores: number[]) =>
    Math.round(scores.reduce((sum, score) => sum + score, 0) / scores.length);
  const scoresOf = (group: string) =>
    Object.entries(DIMENSIONS[group]![1]).map(([id, [, score]]) => [id, score] as const);
  const of = (group: string) => average(scoresOf(group).map(([, score]) => score));
  const all = [...scoresOf("internal"), ...scoresOf("external")];
  return {
    total: average(all.map(([, score]) => score)),
    internal: of("internal"),
    external: of("external"),
    dimensions: Object.fromEntries(all),
  };
});
