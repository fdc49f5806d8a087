// The owner's groups: who is in them, their rules, and how this device takes part.

import type { GroupView } from "../../web/groups/records";
import { owner } from "../cast";
import { stamp } from "../clock";
import { onBlank } from "../controls";
import type { Message } from "../friends/messages";
import { known } from "../lists";

export interface GroupMessage extends Message {
  /** The speaker's fingerprint. */
  from: string;
  by?: "vozud";
  auto?: boolean;
  /** The named agent that spoke for its owner. */
  agent?: string;
  status?: string;
  /** Joins what was sent in one go. */
  batch?: string;
}

export interface Member {
  readonly fingerprint: string;
  /** What they call themselves. */
  readonly name: string;
}

export interface Application {
  readonly fp: string;
  readonly name: string;
  readonly note: string;
  readonly payment?: { readonly tx_hash: string };
}

export interface Profile {
  template: string;
  room: string;
  speak_who: string;
  speak_agents: boolean;
  speak_humans: boolean;
  agent_wake: string;
  auto_per_hour: number;
  agent_rounds: number;
  rules: string;
  join: string;
  public: boolean;
  tags: string[];
  join_price: string;
  join_addr: string;
  join_note: string;
}

export interface Local {
  vozud_on: boolean;
  mode: string;
  muted: boolean;
  agents: string[];
  commanders: Record<string, string[]>;
}

export interface Group {
  readonly gid: string;
  name: string;
  founder: Member;
  readonly founded: string;
  admins: string[];
  members: Member[];
  /** Members who haven't come in yet. */
  readonly invited: Set<string>;
  /** Grows with every change of the members or the rules. */
  version: number;
  left_reason: string;
  applications: Application[];
  profile: Profile;
  local: Local;
  /** The agents that others have put on duty, by their fingerprints. */
  voices: Record<string, string[]>;
  /** The latest is last. */
  pins: GroupView["pins"];
  messages: GroupMessage[];
  unread: number;
}

const PROFILE: Profile = {
  template: "standard",
  room: "chat",
  speak_who: "all",
  speak_agents: true,
  speak_humans: true,
  agent_wake: "mention",
  auto_per_hour: 10,
  agent_rounds: 3,
  rules: "",
  join: "invite",
  public: false,
  tags: [],
  join_price: "",
  join_addr: "",
  join_note: "",
};

type New = Pick<Group, "gid" | "name" | "founder" | "members"> &
  Partial<Omit<Group, "profile" | "local">> & { profile?: Partial<Profile>; local?: Partial<Local> };

export const newGroup = ({ profile, local, ...group }: New): Group => ({
  founded: stamp(),
  admins: [],
  invited: new Set(),
  version: 1,
  left_reason: "",
  applications: [],
  voices: {},
  pins: [],
  messages: [],
  unread: 0,
  ...group,
  profile: { ...PROFILE, ...profile },
  local: { vozud_on: false, mode: "mention", muted: false, agents: [], commanders: {}, ...local },
});

export const groups: Group[] = [];

onBlank(() => {
  groups.length = 0;
});

export const groupOf = (gid: string): Group =>
  known(
    groups.find((one) => one.gid === gid),
    "没有这个群",
  );

export const isMine = ({ founder }: Group): boolean => founder.fingerprint === owner.fingerprint;

export const namesOf = (members: readonly Member[]): Record<string, string> =>
  Object.fromEntries(members.map(({ fingerprint, name }) => [fingerprint, name]));

/** A public group has a link, by which others find its card. */
export const linkOf = ({ gid, profile }: Group): string => (profile.public ? `quazel://group?id=${gid}` : "");
