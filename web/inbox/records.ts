// What the daemon tells of notices, of messages that it can't deliver, and of what the Vozud has done.

import type { Shaped } from "../core/shape";

export const NOTICE = {
  id: "",
  summary: "",
  body: "",
  at: "",
  /** "unread"; anything else counts as read. */
  status: "",
  /** Where it leads: a whole address, a path with a hash, or a bare hash. */
  url: "",
};
export type Notice = Shaped<typeof NOTICE>;

export const INBOX = { items: [NOTICE], unread_notice: 0 };
export type Inbox = Shaped<typeof INBOX>;

/** What the Vozud's outbox has given up on, and contact cards that hold nonsense. */
export const OUTBOX = {
  dead: [{ name: "", peer_name: "", to: "", reason: "", retriable: false }],
  bad_cards: [{ where: "", group: "", name: "", fp: "", reason: "" }],
};
export type Outbox = Shaped<typeof OUTBOX>;

const ACTIVITY_ENTRY = {
  /** Only what was said in groups has one. */
  id: "",
  ts: "",
  kind: "",
  summary: "",
  /** A mission, a friend's fingerprint, or anything else that it refers to. */
  ref: "",
  mission_id: "",
  task_title: "",
  group: "",
  result: "",
};
export type ActivityEntry = Shaped<typeof ACTIVITY_ENTRY>;

export const ACTIVITY = { entries: [ACTIVITY_ENTRY] };
