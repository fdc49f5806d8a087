// What a group says of itself and of those in it. A group can have a thousand members and more: its view names only the first,
// everybody else is known from what has mentioned them.

import type { GroupSummary } from "../chat/records";
import { chat } from "../chat/state";
import { isPhonePage } from "../core/layout";
import { t } from "../core/words/labels";
import { nameOnCard } from "../friends/names";
import type { GroupView } from "./records";

/** When their owner has left a group. Nobody has to tell them that it is gone because of a read that began before. */
export const leftAt = new Map<string, number>();
/** They are just leaving it. */
export const LEAVING = Number.POSITIVE_INFINITY;

const _grpNames = new Map<string, Map<string, string>>();

/** Keeps the names that a reply brings along; an empty one says nothing. */
export function groupNamesMerge(gid: string, names: Readonly<Record<string, string>>): void {
  const known = _grpNames.get(gid) ?? new Map<string, string>();
  _grpNames.set(gid, known);
  for (const [fingerprint, name] of Object.entries(names)) if (name) known.set(fingerprint, name);
}

/** Tells those apart who go by the same name. */
export const groupShortFp = (fingerprint = ""): string => fingerprint.slice(0, 8);

/** The owner's own name for somebody comes first. */
export function groupMemberName({ gid, member_list }: GroupView, fingerprint: string): string {
  return (
    chat._a2aData?.friends.find((friend) => friend.fingerprint === fingerprint)?.note ||
    member_list.find(({ fp }) => fp === fingerprint)?.name ||
    _grpNames.get(gid)?.get(fingerprint) ||
    groupShortFp(fingerprint)
  );
}

/** What a group reads of a member: their own name, which their Vozud listens for. The owner's is private. */
export function groupNameSaid(view: GroupView, fingerprint: string): string {
  const member = view.member_list.find(({ fp }) => fp === fingerprint);
  if (member?.card_name) return member.card_name;
  const shown = groupMemberName(view, fingerprint);
  const friends = chat._a2aData?.friends;
  // Until the friends are known, anybody beyond the first members may be one.
  const hasNote = friends ? friends.some((friend) => friend.fingerprint === fingerprint) : !member;
  return hasNote ? nameOnCard(fingerprint, shown) : shown;
}

/** What the lists say of a group. */
export const listedGroup = (gid: string): GroupSummary | undefined =>
  chat._a2aData?.groups.find((group) => group.gid === gid);

/** How others get in. */
export const JOIN_NAMES = {
  invite: "仅限受邀",
  apply: "陌生人可申请",
  open: "开放（自动通过）",
  paid: "付费入群",
};

/** What a newer daemon may add shows as it is. */
export const nameIn = (names: Readonly<Record<string, string>>, key: string): string =>
  Object.hasOwn(names, key) ? names[key]! : key;

/** The phone has forms of its own, and their fields ids that begin with "m-". */
export const fieldId = (id: string): string => (isPhonePage() ? `m-${id}` : id);

const MOST_TAGS = 8;

export const groupParseTags = (text = ""): string[] =>
  [...new Set(text.split(/[,，、\s]+/).filter(Boolean))].slice(0, MOST_TAGS);

const DISSOLVED = {
  tag: "已解散",
  bar: "群主已解散此群 —— 历史保留在本机，不再收新消息",
  ro: "此群已解散，不能发言",
  mode: "dissolved",
};

const REMOVED: typeof DISSOLVED = {
  tag: "已不在群",
  bar: "你已不在此群 —— 历史保留在本机，不再收新消息；被重新拉回后可继续聊",
  ro: "你已不在此群，不能发言",
  mode: "left",
};

/** What is said of a group that the owner is no longer in. */
export const groupLeftWords = ({ left_reason }: Pick<GroupView, "left_reason">): typeof DISSOLVED =>
  left_reason === "dissolved" ? DISSOLVED : REMOVED;

/** The owner's Vozud and agents first, then those of others. */
function groupDutyRoster(view: GroupView): string[] {
  const { local, voices, my_fp } = view;
  const others = Object.entries(voices).filter(([fingerprint]) => fingerprint !== my_fp);
  return [
    ...(local.vozud_on ? [t("我的分身")] : []),
    ...local.agents.map((name) => `${t("我")}·${name}`),
    ...others.flatMap(([fingerprint, names]) =>
      names.map((name) => `${groupMemberName(view, fingerprint)}·${name}`),
    ),
  ];
}

const MOST_ON_DUTY = 12;

export function groupDutyText(view: GroupView): string {
  const names = groupDutyRoster(view);
  const shown = names.slice(0, MOST_ON_DUTY).join(" · ");
  return names.length > MOST_ON_DUTY ? t("{names} 等 {n} 位", { names: shown, n: names.length }) : shown;
}

/** Why the owner can't speak here; "" when they can. The daemon holds everybody to it. */
export function whyMute({ profile, my_role }: GroupView): string {
  if (!profile) return "";
  const { speak_who, speak_humans } = profile;
  if (speak_who === "owner" && my_role !== "owner") return "本群仅群主可发言";
  if (speak_who === "admins" && my_role === "member") return "本群仅群主与管理员可发言";
  return speak_humans === false ? "本群规矩：主人不直接发言（由分身代言）" : "";
}
