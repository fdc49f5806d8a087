// The conversations of the WeChat on this computer, as the daemon lists them for the owner to choose from.

import { dict, type Shaped } from "../../core/shape";

/** What contacts and groups have in common. `last` is shown as it comes; `last_ts` is for sorting, 0 for never. */
const CONVERSATION = {
  id: "",
  name: "",
  last: "",
  last_ts: 0,
  msgs: 0,
  /** The daemon's word on whether they have talked of late. */
  recent: false,
  avatar_url: "",
  /** It is collected already. */
  imported: false,
};
const CONTACT = { ...CONVERSATION, wxid: "", wechat_id: "", tags: [""] };
const GROUP = { ...CONVERSATION, members: "", count: 0, friends: [""] };

export const WECHAT_SESSIONS = {
  friends: [CONTACT],
  groups: [GROUP],
  /** False while times and counts are still being worked out; a later answer has them. */
  stats_ready: true,
  computing: false,
  error: "",
};
export type WechatSessions = Shaped<typeof WECHAT_SESSIONS>;
export type WechatContactRow = Shaped<typeof CONTACT>;
export type WechatGroupRow = Shaped<typeof GROUP>;

export const AVATARS = { avatars: dict("") };
