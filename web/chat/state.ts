// What the conversations of the panel have open and under way. Every file of the folder, and the friends and
// groups above it, read and write these live values; a value that only one file needs stays in that file.

import type { A2aData, NamedAgent, OrgSessionRow, OwnerMsg, SessionRow } from "./records";

export const VOZUD = "__vozud__";

export const chat = {
  /** Which of the chat page's views is shown. */
  _a2aView: "chat" as "chat" | "agent" | "contacts",
  /** The conversation on screen: `__vozud__`, a friend's fingerprint, `g_<gid>` or `ag_<name>`. */
  _a2aPeer: "",
  /** The contact selected in the contacts view, or "new" for the friend requests. */
  _a2aContactSel: "new",
  _a2aData: null as A2aData | null,
  /** When the daemon was asked for it. */
  _a2aDataAt: 0,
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
  /** A new segment; the daemon lists it once it has a message. */
  _sessDraft: null as { id: string; agent: string } | null,
  /** The terminal session in the main pane. */
  _agentOpenId: "",
};
