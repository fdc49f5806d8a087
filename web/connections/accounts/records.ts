// What the daemon answers about the connectors: which accounts the Vozud is connected to, which it could be, and which
// sources each device has of its own.

import { oneOf, optional, type Shaped } from "../../core/shape";

/** What the owner fills in to connect. A `secret` is masked while it is typed. */
const FIELD = { key: "", label: "", secret: false, optional: false };

const SCAN_LABELS = { scan_label: "", open_label: "", code_label: "" };

/** How the owner proves that an account is theirs, whether for a new connection or for one that has lapsed. */
const AUTHORISATION = {
  /** "oauth", "device", "qrcode", "cli-device", "token" or "none". */
  auth: "",
  fields: [FIELD],
  help: "",
  /** The Android app can read the token from the provider's page once the owner has signed in there. */
  capture: optional({ label: "", start_url: "", page_prefix: "", script: "", field: "" }),
  qrcode: optional(SCAN_LABELS),
  cli_device: optional(SCAN_LABELS),
  /** Several accounts can be connected. */
  multi: false,
};

const PRESENTED = {
  id: "",
  name: "",
  description: "",
  icon: "",
  /** "pc" for what lives on one computer. */
  kind: optional(""),
  /** "stdio" runs as a program on the Vozud's computer; `where` is then its command, else an address. */
  transport: "",
  where: "",
  ...AUTHORISATION,
};

export type ConnectorCatalogEntry = Shaped<typeof PRESENTED>;

const CONNECTION = {
  ...PRESENTED,
  /** The catalogue entry that it was made from, when that has another id. */
  entry_id: "",
  entry: optional({ kind: optional("") }),
  added_at: "",
  status: oneOf("", "connected", "needs_auth", "pending", "connecting", "error"),
  /** How the first reading of its data goes. */
  read_state: oneOf("", "ready", "reading", "need"),
  read_count: 0,
  read_need: "",
  progress: "",
  error: "",
  /** The provider granted less than was asked. */
  scope_note: "",
  tools: [{ name: "", description: "" }],
  last_used_at: "",
  used_by: [{ id: "", name: "" }],
  capabilities: [{ id: "", name: "", available: true, reason: "", link: "" }],
  replaceable: [{ old: "", old_name: "", connection: "", template: "" }],
  /** Where the owner authorises it while it is pending, on the web and in the provider's own app. */
  authorize_url: "",
  authorize_app_url: "",
  auth_step: "",
};
export type ConnectorConn = Shaped<typeof CONNECTION>;

/** An import of local conversations, which goes on in the background. */
export const IMPORT_JOB = {
  /** "idle", "done", or else under way. */
  state: "",
  total: 0,
  done: 0,
  failed: 0,
  msgs: 0,
  note: "",
  /** `n` messages have been read of each conversation. */
  rows: [{ key: "", name: "", state: "", n: 0, err: "" }],
};
export type ImportJob = Shaped<typeof IMPORT_JOB>;

/** A source that a device has of its own. */
const SOURCE_CARD = {
  id: "",
  name: "",
  say: "",
  icon: "",
  state: oneOf("unconnected", "reading", "ready", "need"),
  count: 0,
  need: "",
  permissions: [""],
  /** The app itself keeps its state. */
  app_state: false,
  action: oneOf("", "connector", "adb"),
  fix: "",
  collector: "",
  roots: [""],
  detail: "",
  target: "",
  import_job: optional(IMPORT_JOB),
  /** Chosen from the start in the first-run wizard. */
  checked: false,
};
export type SourceCard = Shaped<typeof SOURCE_CARD>;

const DEVICE = { id: "", name: "", self: false, online: false, platform: "", cards: [SOURCE_CARD] };
export type DeviceGroup = Shaped<typeof DEVICE>;

export const CONNECTORS = {
  connections: [CONNECTION],
  /** `stale`: an older copy, and why. */
  catalog: { connectors: [PRESENTED], stale: false, error: "" },
  devices: [DEVICE],
  /** What thinks for the Vozud; not every one can use connectors. */
  runner: optional({ name: "", mcp: true }),
};
export type ConnectorsData = Shaped<typeof CONNECTORS>;

/** What the daemon answers when a connection is to be made, or made anew. */
export const CONNECTOR_ADD_RESULT = {
  /** To be scanned, with the code that is shown below it. */
  auth_qr: "",
  auth_code: "",
  authorize_url: "",
  authorize_app_url: "",
  connection: optional({ id: "", name: "", status: "", error: "", auth_step: "" }),
};
export type ConnectorAddResult = Shaped<typeof CONNECTOR_ADD_RESULT>;
