// What the conversations of the panel have open and under way. Every file of the folder, and the friends and
// groups above it, read and write these live values; a value that only one file needs stays in that file.

import type {
  A2aData,
  A2aStatus,
  GroupSummary,
  NamedAgent,
  OrgSessionRow,
  OwnerMsg,
  SessionRow,
} from "./records";

export const VOZUD = "__vozud__";

/** The lists are read in parts: `people` are the friends, and who wants to be one. */
export type ListPart = "network" | "people" | "groups" | "agents" | "organizations";

export const chat = {
  /** Which of the chat page's views is shown. */
  _a2aView: "chat" as "chat" | "agent" | "contacts",
  /** The conversation on screen: `__vozud__`, a friend's fingerprint, `g_<gid>` or `ag_<name>`. */
  _a2aPeer: "",
  /** The contact selected in the contacts view, or "new" for the friend requests. */
  _a2aContactSel: "new",
  /** What the daemon last said of the network. */
  _network: null as A2aStatus | null,
  _a2aData: null as A2aData | null,
  /** They may come before the friends, with whom they then stand in `_a2aData`. */
  _groups: [] as GroupSummary[],
  /** When the daemon was asked for what is known of each part; 0 while nothing is. */
  _askedAt: { network: 0, people: 0, groups: 0, agents: 0, organizations: 0 } as Record<ListPart, number>,
  /** Why a part isn't known, once a read has failed. */
  _notRead: {} as Partial<Record<ListPart, unknown>>,
  _myAgents: [] as NamedAgent[],
  /** A message that the next drawing of its conversation scrolls to and flashes. */
  _flashMsgId: "",

  /** The conversation of the owner that is on screen, and its last read. */
  _vozudConvId: "",
  _vozudLastMsgs: [] as OwnerMsg[],

  /** The rows of the sidebar, newest first, and the organizations' beside them. */
  _sessList: [] as SessionRow[],
  _sessOrgs: [] as OrgSessionRow[],
  _sessOrgUnread: 0,
  /** Whether a segment fills the window, and the last that did. */
  _sessMode: false,
  _sessCur: "",
  /** The same if it is a new conversation (conversation/new-conversations.ts), else "". */
  _sessDraft: "",
  /** The terminal session in the main pane. */
  _agentOpenId: "",
};
