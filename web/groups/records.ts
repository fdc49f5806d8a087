// What the daemon answers about a group, and where. What the conversation lists show of it stands in chat/records.ts.

import { GROUP, LIVE_TRACE, MSG_TRACE, OWNER_MSG } from "../chat/records";
import { dict, optional, type Shaped } from "../core/shape";
import { GROUP_LOCAL, GROUP_MEMBER, GROUP_PROFILE } from "./settings/records";

export const pathOf = (gid: string): string => `/api/a2a/groups/${encodeURIComponent(gid)}`;

const GROUP_VIEW = {
  gid: "",
  name: "",
  members: GROUP.members,
  version: GROUP.version,
  mine: false,
  left: false,
  left_reason: "",
  /** "owner", "admin" or "member". */
  my_role: "",
  my_fp: "",
  owner_fp: "",
  /** How others are let in. */
  uri: "",
  /** The latest is last. */
  pins: [{ id: "", body: "", from: "", ts: "" }],
  local: GROUP_LOCAL,
  /** Agents on duty, by the fingerprints of those they belong to. */
  voices: dict([""]),
  /** The rules; older groups have none. */
  profile: optional(GROUP_PROFILE),
  /** The first of them. Everybody else is found by searching. */
  member_list: [GROUP_MEMBER],
};
export type GroupView = Shaped<typeof GROUP_VIEW>;

/** `typing` names who is at work: a fingerprint, with "/" and a name when it is an agent. */
export const GROUP_REPLY = { group: GROUP_VIEW, names: dict(""), typing: [""] };
export type GroupDetails = Shaped<typeof GROUP_REPLY>;

const GROUP_MESSAGE = {
  id: "",
  ts: "",
  dir: "",
  by: optional(""),
  agent: optional(""),
  from: "",
  body: "",
  auto: optional(false),
  /** "queued", "error", "retried" or "stopped"; anything else has arrived. */
  status: optional(""),
  recalled: optional(false),
  type: optional(""),
  batch: optional(""),
  artifact_name: optional(""),
  artifact_id: optional(""),
  artifact_size: optional(0),
  error_kind: optional(""),
  error_data: OWNER_MSG.error_data,
};
export type GroupMessage = Shaped<typeof GROUP_MESSAGE>;

export const GROUP_MESSAGES = {
  messages: [GROUP_MESSAGE],
  names: dict(""),
  traces: dict(MSG_TRACE),
  live_traces: [LIVE_TRACE],
  artifact_peer: "",
  artifacts_pending: [""],
  artifacts_progress: dict({ got: 0, total: 0, stalled: false }),
  offset: 0,
  total: 0,
  recall_window_sec: 0,
};
export type GroupMessagesPage = Shaped<typeof GROUP_MESSAGES>;
