// How the account stands, as the daemon tells it: which of the owner's devices holds the Vozud, what is under way between
// them, and the backup. The daemon leaves out what there is nothing to say about.

import { anything, optional, type Shaped } from "../core/shape";

const TEXT = optional("");
/** Read by the progress widget, which takes a number in any form. */
const COUNT = optional(anything<number>());

/** One transfer. On the sending side `received_bytes` counts what has been sent. */
export const SYNC_PROGRESS = {
  /**
   * "handshake", "manifest" and "need" prepare it, "receiving" moves the data, and "assembling" and "importing" write to
   * disk what has come.
   */
  stage: TEXT,
  /** What is moving now: a category, its entry, a file's path. */
  cat: TEXT,
  item: TEXT,
  file: TEXT,
  received_bytes: COUNT,
  total_bytes: COUNT,
  files_total: COUNT,
  /** Files that the receiver has already, and files in all. */
  reused_files: COUNT,
  pack_files: COUNT,
  /** Came with an earlier attempt that was broken off. */
  resumed_bytes: COUNT,
  /** "lan" or "relay"; older daemons don't say. */
  transport: TEXT,
};
export type SyncProgressRec = Shaped<typeof SYNC_PROGRESS>;

/** What goes on in the background once the Vozud can be used here: first the rest of its own data, then the apps'. */
const BG_SYNC = {
  /** "receiving", "applying", "done" or "failed". */
  state: "",
  /** "core", or the apps. */
  phase: TEXT,
  received_bytes: COUNT,
  total_bytes: COUNT,
  apps_done: COUNT,
  apps_total: COUNT,
  /** An app's name; a file's path in the phase "core". */
  current: TEXT,
  error: TEXT,
  transport: TEXT,
  started_at: TEXT,
  resumed_bytes: COUNT,
};
export type BgSync = Shaped<typeof BG_SYNC>;

/** This device sends the Vozud's data to a new one. */
const BG_SEND = {
  state: "",
  peer_name: "",
  progress: optional(SYNC_PROGRESS),
  started_at: TEXT,
  transport: TEXT,
};
export type BgSend = Shaped<typeof BG_SEND>;

const SYNC_TOTALS = {
  files: COUNT,
  bytes: COUNT,
  transferred_files: COUNT,
  transferred_bytes: COUNT,
  reused_files: COUNT,
  reused_bytes: COUNT,
  /** Of these files only the new end or the changed blocks were sent, which `transferred_bytes` counts already. */
  appended_files: COUNT,
  appended_bytes: COUNT,
  patched_files: COUNT,
  patched_bytes: COUNT,
};
export type SyncTotals = Shaped<typeof SYNC_TOTALS>;

const SYNC_CATEGORY = {
  ...SYNC_TOTALS,
  path: "",
  label: "",
  /** Goes on in the background. */
  pending: false,
};
export type SyncCategory = Shaped<typeof SYNC_CATEGORY>;

/** The last sync into this device that came to its end. */
const LAST_SYNC = {
  at: "",
  /** "join" or "takeover". */
  direction: "",
  from: { name: "" },
  duration_ms: COUNT,
  categories: optional([SYNC_CATEGORY]),
  total: optional(SYNC_TOTALS),
};
export type LastSync = Shaped<typeof LAST_SYNC>;

const ACCOUNT_OP = {
  /** "add" shows a code to a new device, "activate" takes the Vozud over, "resync" fetches what a takeover has missed. */
  kind: "",
  /** "running", "done" or "failed". */
  state: "",
  code: TEXT,
  expires_at: TEXT,
  /** The daemon's own sentence, shown as it is. */
  detail: TEXT,
  error: TEXT,
  progress: optional(SYNC_PROGRESS),
  transport: TEXT,
  /** A takeover that ends with a restart of the daemon. */
  restart: optional(false),
  started_at: TEXT,
  ended_at: TEXT,
};
export type AccountOp = Shaped<typeof ACCOUNT_OP>;

const VAULT = {
  opt_in: false,
  /** "on" or "failed"; anything else is on its way there. */
  state: "",
  uploading: false,
  /** Missing until the size is known. */
  progress: optional(0),
  at: "",
  conflicts: 0,
};
export type VaultStatus = Shaped<typeof VAULT>;

export const ACCOUNT_STATUS = {
  /**
   * "active": the Vozud is here. "frozen": another device has it. "node": it is pinned to another device. Otherwise no
   * device has it yet.
   */
  role: "",
  /** Missing while there is no Vozud on this device. */
  identity: optional({ name: "" }),
  device: { id: "", name: "" },
  /** The device that has it; `stale` when the relay couldn't be asked again. */
  active: { name: "", device: "", stale: false },
  frozen: optional({ active_name: "" }),
  op: optional(ACCOUNT_OP),
  bg_sync: optional(BG_SYNC),
  bg_send: optional(BG_SEND),
  last_sync: optional(LAST_SYNC),
  /** A takeover has left newer data behind on the other device. */
  core_incomplete: optional({ reason: "", peer_name: "" }),
  vault: optional(VAULT),
  pinned_center: false,
  pinned_device: optional({ id: "", name: "", since: "", this_device: false }),
  /** The device that has the Vozud answers for this one. */
  via_center: false,
};
export type AccountStatus = Shaped<typeof ACCOUNT_STATUS>;

export const ACCOUNT_DEVICE = {
  id: "",
  name: "",
  platform: "",
  /** "active", "node" or "offline". */
  role: "",
  this_device: false,
  /** The relay sees it. */
  exec_online: false,
  last_seen: "",
  last_sync_at: "",
  last_sync_files: 0,
};
export type AccountDevice = Shaped<typeof ACCOUNT_DEVICE>;
