// What the daemon answers about a group's settings, and who is in it.

import { anything, dict, optional, type Shaped } from "../../core/shape";

export const GROUP_MEMBER = {
  fp: "",
  /** As the owner knows them, and as they call themselves if that differs. */
  name: "",
  card_name: "",
  /** Their agents on duty. */
  agents: [""],
  /** "group": invited but not in yet. Any other text, or true: no longer a friend. */
  not_mutual: optional(anything()),
};
export type GroupMember = Shaped<typeof GROUP_MEMBER>;

/** One page of members, or of friends who could be invited: `matched` of them fit the search. */
export const GROUP_MEMBERS = { members: [GROUP_MEMBER], matched: 0, total: 0 };
export type GroupMembersPage = Shaped<typeof GROUP_MEMBERS>;

/** How this device takes part in a group. */
export const GROUP_LOCAL = {
  vozud_on: false,
  /** "mention": answers when called. "always": may answer anything. */
  mode: "",
  muted: false,
  /** The owner's agents on duty. */
  agents: [""],
  /** Who may command each of them: "*" is everybody, nobody listed is the owner alone. */
  commanders: dict([""]),
};
export type GroupLocal = Shaped<typeof GROUP_LOCAL>;

/** The rules of a group; older groups know only some of them. */
export const GROUP_PROFILE = {
  speak_who: optional(""),
  speak_agents: optional(true),
  speak_humans: optional(true),
  agent_wake: optional(""),
  auto_per_hour: optional(0),
  agent_rounds: optional(0),
  rules: optional(""),
  join: optional(""),
  public: optional(false),
  tags: optional([""]),
  join_price: optional(""),
  join_addr: optional(""),
  join_note: optional(""),
};
export type GroupProfile = Shaped<typeof GROUP_PROFILE>;

export const GROUP_APPLICATIONS = {
  applications: [{ fp: "", name: "", note: "", payment: optional({ tx_hash: "" }) }],
};
export type JoinApplication = Shaped<typeof GROUP_APPLICATIONS>["applications"][number];
