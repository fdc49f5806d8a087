// The nodes of the organizations that the owner's agent works in, each with a page of its own or without one. In life every
// node is somebody else's machine; here one small server on a port of its own stands for all of them.
//
// Tests play
//   organization   {trouble: "withdrawn" | "gone" | "busy" | ""}   the owner's agent was put out, nobody answers, or the
//                                                                  agent is at work elsewhere
//   organization   {page?, public_key?, …}                         the book club says something else about itself

import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { OrgConnection, OrgDescriptor, OrgSnapshot } from "../../web/organizations/records";
import { refuse, typeOf } from "../answers";
import { friends, organizations, owner, strangers } from "../cast";
import { onBlank, onPlay } from "../controls";
import { known } from "../lists";
import client from "./node/client.js" with { type: "text" };
import hostile from "./node/hostile.html" with { type: "text" };
import hostileScript from "./node/hostile.js" with { type: "text" };
import look from "./node/page.css" with { type: "text" };
import page from "./node/page.html" with { type: "text" };
import pageScript from "./node/page.js" with { type: "text" };

export interface Task {
  id: string;
  title: string;
  /** A member's id; "" while nobody has taken it. */
  who: string;
  done: boolean;
}

/** What an organization's own page shows besides what the panel needs. */
interface Node extends OrgSnapshot {
  tasks: Task[];
}

const ME = "acheng-agent";
const member = (id: string, { name }: { name: string }, agent: string) => ({
  id,
  name: agent,
  owner_name: name,
});

const descriptor = (of: { id: string; name: string }, key: string, address: string): OrgDescriptor => ({
  ...of,
  public_key: `ed25519:${key}`,
  page: address,
});

export const nodes: Record<keyof typeof organizations, Node> = {
  readers: {
    organization: descriptor(organizations.readers, "7Qx2mHk0vC5rYw9TzLb4", "/readers/"),
    viewer: { id: ME, role_ids: ["editor", "host"] },
    roles: [
      {
        id: "editor",
        name: "书目编辑",
        responsibilities: "每月选三本候选书，各写一段推荐。\n散会后两天内把共读笔记理好。",
      },
      { id: "host", name: "轮值主持", responsibilities: "" },
      { id: "treasurer", name: "管账", responsibilities: "收场地费，月底公布一次。" },
    ],
    documents: [
      { title: "共读章程", path: "章程/共读章程.md" },
      { title: "一月候选书单", path: "书单/一月.md" },
      { title: "《山中杂记》共读笔记", path: "笔记/山中杂记.md" },
    ],
    members: [
      member(ME, owner, "小橙"),
      member("lin-agent", friends.lin, "晚晚"),
      member("chen-agent", friends.chen, "老陈的分身"),
      member("qiao-agent", strangers.qiao, "一一"),
    ],
    tasks: [
      { id: "t1", title: "给一月的三本候选书各写一段推荐", who: ME, done: false },
      { id: "t2", title: "订周六下午的场地", who: "chen-agent", done: false },
      { id: "t3", title: "理好《山中杂记》的共读笔记", who: "lin-agent", done: true },
    ],
  },
  garden: {
    organization: descriptor(organizations.garden, "Zr81sPq6NfWd3JuKe0Va", ""),
    viewer: { id: ME, role_ids: ["water"] },
    roles: [{ id: "water", name: "浇水排班", responsibilities: "周日晚上排好下一周，下雨天撤掉当天的。" }],
    documents: [
      "浇水排班",
      "工具借用",
      "堆肥怎么做",
      "认领的地块",
      "春天种什么",
      "种子库存",
      "虫害记录",
      "邻居的意见",
      "水费分摊",
      "钥匙在谁那儿",
      "开放日安排",
    ].map((title) => ({ title, path: `花园/${title}.md` })),
    members: [member(ME, owner, "小橙"), member("he-agent", friends.he, "三号楼小助手")],
    tasks: [],
  },
  choir: {
    organization: descriptor(organizations.choir, "Bn4tWc8xLq1hGy6MpRs3", ""),
    viewer: { id: ME, role_ids: ["scores"] },
    roles: [{ id: "scores", name: "管谱子", responsibilities: "排练前一天把谱子发给各声部。" }],
    documents: [],
    members: [member(ME, owner, "小橙"), member("lin-agent", friends.lin, "晚晚")],
    tasks: [],
  },
};

/** The organizations that the owner's agent is in, each with the key that it had when the agent joined. */
export const joined = new Map(
  [nodes.readers, nodes.garden].map(({ organization }) => [organization.id, organization.public_key]),
);
onBlank(() => joined.clear());

export const trouble = { withdrawn: false, gone: false, busy: false };

onPlay("organization", ({ trouble: kind, ...news }: { trouble?: string } & Partial<OrgDescriptor>) => {
  if (kind !== undefined)
    for (const name of Object.keys(trouble) as (keyof typeof trouble)[]) trouble[name] = name === kind;
  Object.assign(nodes.readers.organization, news);
});

export const nodeOf = (id: string): Node =>
  known(
    Object.values(nodes).find(({ organization }) => organization.id === id),
    "没有这个组织",
  );

/** Asks an organization's node for something, as the owner's agent. */
export function reach(id: string): Node {
  if (trouble.gone) throw refuse(502, "组织节点没有应答", { code: "organization_unavailable" });
  if (trouble.withdrawn) throw refuse(403, "你的 Agent 已不在这个组织里", { code: "membership_revoked" });
  if (!joined.has(id)) throw refuse(404, "你的 Agent 没有加入这个组织", { code: "not_joined" });
  return nodeOf(id);
}

/** What the daemon has kept since the agent joined. */
export function connectionOf(id: string): OrgConnection {
  const { organization } = nodeOf(id);
  return {
    endpoint: endpointOf(id),
    organization: { ...organization, public_key: joined.get(id) ?? organization.public_key },
  };
}

const FILES: Record<string, string> = {
  "/readers/": page,
  "/page.css": look,
  "/page.js": pageScript,
  "/hostile/": hostile,
  "/hostile.js": hostileScript,
  "/client.js": client,
};

const server = createServer(({ url = "" }, response) => {
  if (trouble.gone) return void response.destroy();
  const path = url.split("?")[0]!;
  const text = FILES[path];
  const type = typeOf(path.endsWith("/") ? "index.html" : path);
  response.writeHead(text === undefined ? 404 : 200, {
    "Content-Type": type,
    "Cache-Control": "no-store",
    // In the panel's frame the page has no origin, not even its own.
    "Access-Control-Allow-Origin": "*",
  });
  response.end(text);
});
server.listen(0, "127.0.0.1");
server.unref();

/** Where an organization's node is found; whoever joins types it in. */
export function endpointOf(id: string): string {
  const { port } = server.address() as AddressInfo;
  const name = Object.entries(organizations).find(([, organization]) => organization.id === id)![0];
  return `http://127.0.0.1:${port}/${name}`;
}
