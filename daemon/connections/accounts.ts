// The accounts that the Vozud is connected to. Some are authorised on a page of the provider (accounts-provider.ts),
// some by a code that somebody scans, some by a token.
//
// Tests play
//   connector   {id, …}   what a connection has come to, or a new one
//   catalogue   {stale, error?, connectors?}   how old the list of connectors is
//   runner      {mcp}   whether what thinks for the Vozud can use connectors
//   scan        {id}   the owner has scanned the code of a connection

import type {
  ConnectorAddResult,
  ConnectorConn,
  ConnectorsData,
  DeviceGroup,
} from "../../web/connections/accounts/records";
import type { CollectorItem } from "../../web/connections/collectors/records";
import { after, ago, now } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, get, phrase, post, remove } from "../http";
import { known, newId } from "../lists";
import { overviewParts } from "../overview";
import { contains, searchable } from "../search";
import { catalogue } from "./accounts-catalogue";
import { collect, collectorsOf, collectThrough, dropCollector } from "./collectors";

/** Filled in by whoever knows the devices. */
export const connectorParts: { devices: () => DeviceGroup[] } = { devices: () => [] };

type Connection = Omit<ConnectorConn, "used_by" | "replaceable">;

const entryOf = (id: string) =>
  known(
    catalogue.find((entry) => entry.id === id),
    "目录里没有这个连接器",
  );

/** `id` is also the catalogue entry's, unless `entry_id` says otherwise. */
function connection({ id, ...known }: Partial<Connection> & { id: string }): Connection {
  return {
    ...entryOf(known.entry_id || id),
    entry_id: "",
    added_at: ago({ days: 40 }),
    status: "connected",
    read_state: "",
    read_count: 0,
    read_need: "",
    progress: "",
    error: "",
    scope_note: "",
    tools: [],
    last_used_at: "0001-01-01T00:00:00Z",
    capabilities: [],
    authorize_url: "",
    authorize_app_url: "",
    auth_step: "",
    ...known,
    id,
  };
}

const TOOLS = {
  feishu: {
    list_events: "看一段时间里的日程",
    create_event: "加一个日程，先问过你",
    search_documents: "按标题和内容找文档",
    read_document: "读一篇文档",
    list_chats: "列出你在的群",
  },
  mail: { search_mail: "按人、标题和日期找邮件", read_mail: "读一封邮件和它的附件" },
  ledger: { list_entries: "看某个月的账", add_entry: "记一笔" },
};
const toolsOf = (id: string) =>
  Object.entries<string>(TOOLS[id as keyof typeof TOOLS] ?? {}).map(([name, description]) => ({
    name,
    description,
  }));

const can = (id: string, name: string, reason = "", link = "") => ({
  id,
  name,
  available: !reason,
  reason,
  link,
});

const SAMPLES: readonly (Partial<Connection> & { id: string })[] = [
  { id: "docs", status: "needs_auth" },
  {
    id: "feishu",
    read_state: "ready",
    read_count: 1284,
    tools: toolsOf("feishu"),
    last_used_at: ago({ hours: 3 }),
    capabilities: [
      can("feishu-calendar", "日历"),
      can("feishu-chats", "群消息", "管理员还没有开放这项权限", "https://feishu.example/admin"),
    ],
  },
  {
    id: "mail",
    name: "邮箱 · 工作",
    read_state: "reading",
    tools: toolsOf("mail"),
    last_used_at: ago({ minutes: 12 }),
  },
  {
    id: "meeting",
    status: "error",
    error: "会议那边没有应答，隔十分钟再试一次也还是这样。",
  },
  {
    id: "ledger",
    read_state: "need",
    read_need: phrase("账本正被别的程序占着，关掉它就接着读"),
    tools: toolsOf("ledger"),
    last_used_at: ago({ days: 2 }),
  },
  { id: "events", name: "在线日历 · 家里", last_used_at: ago({ hours: 20 }) },
  { id: "wechat", read_state: "ready", read_count: 48_120 },
];

const connections = new Map(SAMPLES.map((sample) => [sample.id, connection(sample)]));
onBlank(() => connections.clear());

export const accountOf = (id: string): Connection | undefined => connections.get(id);

/** Whether the Vozud gets into an account of this kind, or reads this source of a device. */
export const isConnected = (id: string): boolean =>
  [...connections.values()].some((one) => (one.entry_id || one.id) === id && one.status === "connected") ||
  connectorParts
    .devices()
    .some(({ cards }) => cards.some((card) => card.id === id && /^(reading|ready)$/.test(card.state)));

searchable("connector", (text) =>
  [...connections.values()]
    .filter(({ name }) => contains(text, name))
    .map(({ name, status }) => ({ title: name, sub: status === "needs_auth" ? "pending" : status })),
);

let catalog = { connectors: [...catalogue], stale: false, error: "" };
const runner = { name: "ZOD", mcp: true };
onPlay("catalogue", (news) => void Object.assign(catalog, news));
onPlay("runner", ({ mcp }) => {
  runner.mcp = mcp;
});
onPlay("connector", ({ id, ...news }: Partial<Connection> & { id: string }) => {
  connections.set(id, { ...(connections.get(id) ?? connection({ id, ...news })), ...news });
});

/** Older collectors that could go on through a connection. */
const replaceableBy = (id: string) =>
  (overviewParts.collectors() as CollectorItem[]).flatMap(
    ({ id: old, display_name: old_name, replace_with }) =>
      replace_with?.connection === id ? [{ old, old_name, ...replace_with }] : [],
  );

get("/api/connectors", ({ query }): ConnectorsData => {
  if (query.has("refresh")) catalog = { connectors: [...catalogue], stale: false, error: "" };
  return {
    connections: [...connections.values()].map((one) => ({
      ...one,
      used_by: collectorsOf(one.id),
      replaceable: replaceableBy(one.id),
    })),
    catalog,
    devices: connectorParts.devices(),
    runner,
  };
});

const CONNECTS_MS = 5000;
const READS_MS = 9000;

/** Whom the provider has turned away. No further try helps until the owner authorises the account after all. */
const refused = new Set<string>();

/** The provider has let the Vozud in. */
export function letIn(id: string): void {
  const account = connections.get(id);
  if (!account) return;
  refused.delete(id);
  Object.assign(account, {
    status: "connecting",
    authorize_url: "",
    auth_step: "connecting",
    scope_note: "",
  });
  after(CONNECTS_MS, () => connect(account));
}

function connect(account: Connection): void {
  Object.assign(account, { status: "connected", error: "", auth_step: "", read_state: "reading" });
  account.tools = toolsOf(account.entry_id || account.id);
  collect(account.id, account.name, { prompt: account.description, through: account.id });
  after(READS_MS, () => Object.assign(account, { read_state: "ready", read_count: 320 }));
}

export function turnAway(id: string, error: string): void {
  const account = connections.get(id);
  if (!account) return;
  refused.add(id);
  Object.assign(account, { status: "error", error, authorize_url: "", auth_step: "" });
}

/** The second page of a provider that has two. */
export function nextPage(id: string, url: string): void {
  const account = known(connections.get(id), "没有这个连接");
  Object.assign(account, {
    authorize_url: url,
    auth_step: "authorize",
    scope_note: "应用建好了，还差最后一步",
  });
}

onPlay("scan", ({ id }) => letIn(id));

/** What a provider says to a token, or to the code of a mailbox. */
const WRONG = /错|wrong/;

const SCANNED_AFTER_MS = 12_000;

post("/api/connectors/add", async ({ body, request }): Promise<ConnectorAddResult> => {
  const { id, fields: typed, update } = fields(body, { id: "", fields: {} }, { update: false });
  const account = update ? known(connections.get(id), "没有这个连接") : begin(id);
  const entry = entryOf(account.entry_id || account.id);
  const provider = `http://${request.headers.host}/provider/${encodeURIComponent(account.id)}`;
  const pages = { authorize_url: "", authorize_app_url: "", auth_qr: "", auth_code: "" };
  const pending = (step: string) => Object.assign(account, { status: "pending", error: "", auth_step: step });
  switch (entry.auth) {
    case "oauth":
      pending("");
      pages.authorize_url = account.authorize_url = provider;
      break;
    case "device":
      pending("register");
      pages.authorize_url = account.authorize_url = `${provider}/register`;
      break;
    case "qrcode":
      pending("scan");
      Object.assign(pages, { auth_qr: provider, authorize_url: provider });
      // Nobody holds a phone to the sample data.
      after(SCANNED_AFTER_MS, () => account.status === "pending" && letIn(account.id));
      break;
    case "cli-device":
      pending("scan");
      Object.assign(pages, { auth_qr: provider, auth_code: "KQ7-4MX", authorize_url: provider });
      break;
    default:
      if (Object.values(typed).some((value) => WRONG.test(String(value)))) {
        if (!update) connections.delete(account.id);
        return {
          ...pages,
          connection: { ...account, status: "error", error: "对方说这个码不对，再核对一下" },
        };
      }
      connect(account);
  }
  return { ...pages, connection: account };
});

/** A further account of the same kind gets an id of its own; one that was never authorised is taken up again. */
function begin(id: string): Connection {
  const entry = entryOf(id);
  const unfinished = [...connections.values()].find(
    (one) =>
      (one.entry_id || one.id) === id && (!entry.multi || one.status === "pending" || refused.has(one.id)),
  );
  if (unfinished) return unfinished;
  const isFurther = connections.has(id);
  const made = connection({
    id: isFurther ? newId(id) : id,
    entry_id: isFurther ? id : "",
    added_at: new Date(now()).toISOString(),
    status: "pending",
  });
  const ofThisKind = [...connections.values()].filter((one) => (one.entry_id || one.id) === id);
  if (isFurther) made.name = `${entry.name} ${ofThisKind.length + 1}`;
  connections.set(made.id, made);
  return made;
}

post("/api/connectors/:id/refresh", ({ params }) => {
  const account = known(connections.get(params.id), "没有这个连接");
  if (refused.has(account.id)) {
    account.status = "pending";
    return { error: "还没有授权，先授权再连", connection: { name: account.name } };
  }
  connect(account);
  return { error: "", connection: { name: account.name } };
});

remove("/api/connectors/:id", ({ params }) => {
  known(connections.get(params.id), "没有这个连接");
  connections.delete(params.id);
  for (const { id } of collectorsOf(params.id)) dropCollector(id);
  if (params.id === "wechat") agreed = false;
});

post("/api/connectors/:id/replace", ({ params, body }) => {
  const { old } = fields(body, { template: "", old: "" });
  known(connections.get(params.id), "没有这个连接");
  collectThrough(old, params.id);
});

let agreed = connections.has("wechat");
get("/api/connectors/wechat/consent", () => ({ agreed }));
post("/api/connectors/wechat/consent", () => {
  agreed = true;
});
