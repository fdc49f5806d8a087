// What there is to know about somebody. The owner edits it, and the Vozud may, too.
//
// Tests play
//   wiki.schema   {id, …}   the Vozud changes texts of a node

import type { Schema, SchemaNode } from "../../web/core/requests/schema";
import { onPlay } from "../controls";
import { fields, get, patch, post, refuse, remove } from "../http";
import { known } from "../lists";

/**
 * These are the texts for a new node, and also what a change of a node falls back on.
 */
const MATURITY = {
  empty: "什么都不知道",
  hint: "听说过一两次",
  basic: "说得出三件事",
  solid: "说得出为什么",
  mature: "能替主人回答",
};

/** Each with the half of life that it belongs to, and how well the Vozud knows it at first. */
export const DIMENSIONS: Readonly<Record<string, readonly [group: string, name: string, score: number]>> = {
  worldview: ["internal", "世界观", 62],
  values: ["internal", "价值观", 55],
  personality: ["internal", "性格", 48],
  thinking: ["internal", "思维方式", 41],
  emotions: ["internal", "情绪", 23],
  goals: ["internal", "目标", 37],
  abilities: ["internal", "能力", 58],
  identity: ["external", "身份", 80],
  relationships: ["external", "人际关系", 52],
  work: ["external", "工作", 71],
  daily: ["external", "日常生活", 34],
  health: ["external", "健康", 12],
  possessions: ["external", "财产", 0],
};

/**
 * A map keeps the order of insertion, and the schema is handed out in that order.
 */
const nodes = new Map<string, SchemaNode>();

function add(node: Pick<SchemaNode, "id" | "name" | "type"> & Partial<SchemaNode>): void {
  // The defaults come first, so that whatever the caller gives replaces them. The maturity texts
  // are copied; with one shared object, a change inside one node's texts would show in the others.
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
  // A parent has to be added before its children, or they would be missing from its list. The
  // groups have no parent, and "" finds none.
  const parent = nodes.get(node.parent ?? "");
  if (parent && !parent.children.includes(node.id)) parent.children.push(node.id);
}

add({ id: "internal", name: "内在", type: "group", desc: "主人是谁。" });
add({ id: "external", name: "外在", type: "group", desc: "主人和世界。" });
// The score isn't needed for the node itself, so only group and name are taken from the entry.
for (const [id, [parent, name]] of Object.entries(DIMENSIONS))
  add({ id, name, type: "dimension", parent, desc: `主人的${name}。` });

add({
  id: "network",
  name: "身边的人",
  type: "item",
  parent: "relationships",
  multiplicity: "many",
  write: { storage: "file", path: "external/people" },
  desc: "一个人一篇：他是谁，和主人怎么认识，什么事可以找他。",
  content_hint: "名字、关系、常聊什么、答应过什么。别人的隐私不写。",
  format_hint: "第一段说他是谁，后面一事一条。",
});
add({
  id: "trajectory",
  name: "经历",
  type: "item",
  parent: "work",
  multiplicity: "many",
  write: { storage: "file", path: "external/work/trajectory" },
  desc: "一段经历一篇。",
});
add({ id: "figures", name: "口径", type: "item", parent: "work", scoring: { method: "none" } });

/** Single pages, which aren't scored. */
const DAILY = { energy: "作息与精力", meals: "一周吃什么", weather: "出行与天气", home: "居住" };
for (const [id, name] of Object.entries(DAILY))
  add({ id, name, type: "item", parent: "daily", scoring: { method: "none" } });

nodes.get("emotions")!.visible = false;

/**
 * An id that isn't in the schema counts as not hidden.
 */
export const isHidden = (id: string): boolean => nodes.get(id)?.visible === false;
/**
 * Lists the hidden nodes alone, each with false; a node that is absent here is visible.
 */
export const nodeVisible = (): Record<string, boolean> =>
  Object.fromEntries([...nodes.keys()].filter(isHidden).map((id) => [id, false]));

/** A node is below itself. */
export function isBelow(id: string, above: string): boolean {
  const node = nodes.get(id);
  // Climbs from parent to parent until it meets the one asked for. "network" leads to
  // "relationships" and then to "external", so it is below both. Past a group the id is "", which
  // no node has, and the answer is false. An unknown id isn't even below itself.
  return node !== undefined && (id === above || isBelow(node.parent ?? "", above));
}

get("/api/schema", (): Schema => ({ version: 1, nodes: [...nodes.values()] }));

const nodeOf = (id: string): SchemaNode => known(nodes.get(id), "没有这个节点");

patch("/api/schema/node/:id", ({ params, body }) => {
  const node = nodeOf(params.id);
  const change = fields(
    body,
    { name: "" },
    { desc: "", content_hint: "", format_hint: "", maturity: MATURITY },
  );
  // Checked before anything is assigned, so a refused change leaves the node as it was.
  if (!change.name.trim()) throw refuse(400, "名字不能为空");
  // The node is changed in place, which keeps its position in the map and its children.
  Object.assign(node, change);
});

post("/api/schema/node", ({ body }) => {
  const { parent, node } = fields(body, { parent: "", node: { id: "", name: "" } as SchemaNode });
  if (!/^[a-z0-9-]+$/.test(node.id)) throw refuse(400, "id 只能用小写字母、数字和短横");
  if (nodes.has(node.id)) throw refuse(409, `已经有 ${node.id} 了`);
  // Type and parent come after the spread, so they win over whatever the request says about them.
  // The new node then enters its parent's children through add.
  add({ ...node, type: "item", parent: nodeOf(parent).id });
});

remove("/api/schema/node/:id", ({ params }) => {
  const { id, parent = "" } = nodeOf(params.id);
  // A node is listed twice, in the map and among its parent's children, and has to leave both.
  const above = nodeOf(parent);
  above.children = above.children.filter((child) => child !== id);
  nodes.delete(id);
});

post("/api/schema/node/:id/visibility", ({ params, body }) => {
  nodeOf(params.id).visible = fields(body, { visible: true }).visible;
});

// The id only chooses the node and isn't assigned, as the key in the map would no longer fit.
// Unlike the owner's request, this may set any other field.
onPlay("wiki.schema", ({ id, ...change }) => Object.assign(nodeOf(id), change));
