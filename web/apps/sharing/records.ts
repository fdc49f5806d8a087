// What the daemon says about who else can see an app, and about what friends share of theirs.

import { oneOf, optional, type Shaped } from "../../core/shape";

/** An app on the node of an organization that the owner is in. */
const ORG_SHARE = {
  id: "",
  name: "",
  published: false,
  updated_at: "",
  /** Why the latest data didn't get there after a run. */
  last_error: "",
  url: "",
};
export type OrgShareRow = Shaped<typeof ORG_SHARE>;

export const ORG_SHARES = {
  /** Some apps can't leave this machine; `reason` says why. */
  supported: true,
  reason: "",
  organizations: [ORG_SHARE],
};
export type OrgShareState = Shaped<typeof ORG_SHARES>;

const FRIEND_GRANT = { fingerprint: "", note: "", granted: false, access_count: 0 };
export type FriendGrant = Shaped<typeof FRIEND_GRANT>;

export const FRIEND_SHARES = {
  /** Remote access is on; without it nobody gets here. */
  tunnel_ready: false,
  friends: [FRIEND_GRANT],
};
export type FriendShareState = Shaped<typeof FRIEND_SHARES>;

export const PUBLIC_SHARE = { enabled: false, url: "", tunnel_ready: false };
export type PublicShareState = Shaped<typeof PUBLIC_SHARE>;

export const PUBLIC_STATS = { views: 0, likes: 0, comments: 0, shares: 0 };
export type PublicShareStats = Shaped<typeof PUBLIC_STATS>;

/** What a visitor of the public link wrote; `ts` is in Unix seconds. */
export const SHARE_COMMENT = { id: "", nickname: "", text: "", ts: 0, status: "" };
export type ShareComment = Shaped<typeof SHARE_COMMENT>;

/** An app that a friend shares with the owner. */
export const INCOMING_SHARE = { fingerprint: "", app: "", app_title: "", from_note: "" };
export type IncomingShare = Shaped<typeof INCOMING_SHARE>;

/** What came of publishing an app on the market. */
export const SHARE_OUTCOME = { ok: false, published: false, warning: "", error: "" };
export type ShareOutcome = Shaped<typeof SHARE_OUTCOME>;

/** The daemon may answer as soon as the work has begun, or when it is done. */
export const SHARE_START = { ...SHARE_OUTCOME, started: false };

export const SHARE_JOB = {
  /** "none": no such work is known. */
  state: oneOf("running", "done", "none"),
  result: optional(SHARE_OUTCOME),
};
export type ShareJobStatus = Shaped<typeof SHARE_JOB>;

export const TRANSFERRED = { version: "", new_id: "" };
