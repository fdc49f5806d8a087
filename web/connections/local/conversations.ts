// Which conversations the picker shows, and in what order: what is searched for, the filter, the tags and the sorting.
// There may be tens of thousands, so whatever takes long is worked out once and kept.

import { api } from "../../core/requests/daemon";
import { fit, oneOf, type Shaped } from "../../core/shape";
import { stored } from "../../core/stored";
import { wxiPyColl, wxiPyInitials } from "./pinyin";
import { WECHAT_SESSIONS, type WechatContactRow, type WechatGroupRow, type WechatSessions } from "./records";

export const readSessions = async (): Promise<WechatSessions> =>
  fit(WECHAT_SESSIONS, await api("/api/connectors/wechat/sessions"));

/** A contact or a group. Times and counts may come later than the rest, and pictures only when they are asked for. */
export interface Conversation {
  readonly key: string;
  readonly isGroup: boolean;
  readonly name: string;
  /** What the second line says: the contact's own WeChat ID, or who is in the group. */
  readonly about: string;
  /** How many are in the group. */
  readonly count: number;
  readonly tags: readonly string[];
  /** The owner's contacts among the members. */
  readonly friends: readonly string[];
  /** All that the search looks at, in small letters. */
  readonly text: string;
  last: string;
  last_ts: number;
  msgs: number;
  recent: boolean;
  avatar_url: string;
  /** It is collected already. */
  imported: boolean;
  /** Counts up with each choice, so that the latest stands last; 0 while it isn't chosen. */
  chosen: number;
}

/** What the choice changes for those who are collected, in the order in which they show. */
export interface Changes {
  readonly added: readonly Conversation[];
  readonly removed: readonly Conversation[];
  /** How many are chosen in all. */
  readonly chosen: number;
}

/** Contacts and groups. */
interface Found {
  readonly F: readonly Conversation[];
  readonly G: readonly Conversation[];
}

const SORTED_BY = { default: undefined, recent: "last_ts", msgs: "msgs" } as const;
export type SortKey = keyof typeof SORTED_BY;
const SORT = { k: oneOf("default", "recent", "msgs"), dir: oneOf("desc", "asc") };
type Sort = Shaped<typeof SORT>;

const storedSort = stored("qz.wxi.sort", SORT);
const UNSORTED: Sort = { k: "default", dir: "desc" };

export function wxiSortLoad(): Sort {
  const sort = storedSort.get();
  return sort.k === "default" ? UNSORTED : sort;
}

export function wxiSortSave(sort: Sort): void {
  if (sort.k === "default") storedSort.clear();
  else storedSort.set(sort);
}

/** Who has it in force begins with the most or the newest; who had it already keeps its direction. */
export function sortBy(k: SortKey, now: Sort): Sort {
  if (k === "default") return UNSORTED;
  return k === now.k ? now : { k, dir: "desc" };
}

/** Whoever has no time or count comes last in both directions. */
function wxiSortApply(list: readonly Conversation[], { k, dir }: Sort): readonly Conversation[] {
  const field = SORTED_BY[k];
  if (!field) return list;
  const sign = dir === "asc" ? 1 : -1;
  const counted = list.filter((one) => one[field] > 0);
  return [
    ...counted.sort((a, b) => sign * (a[field] - b[field])),
    ...list.filter((one) => !(one[field] > 0)),
  ];
}

export type Filter = "all" | "notimported" | "imported" | "recent" | "stale";

/** What the owner wants to see. */
export interface Wish {
  q: string;
  filter: Filter;
  readonly tags: Set<string>;
  sort: Sort;
}

const isTag = (tag: string): boolean => tag.trim() !== "";

function contact(row: WechatContactRow): Conversation {
  const key = row.wxid || row.id;
  const { name, wechat_id } = row;
  const tags = row.tags.filter(isTag);
  return {
    ...timesOf(row),
    imported: row.imported,
    chosen: 0,
    key,
    isGroup: false,
    name: name || key,
    about: wechat_id,
    count: 0,
    tags,
    friends: [],
    text: textOf(name, row.wxid, row.id, wechat_id),
  };
}

function group(row: WechatGroupRow): Conversation {
  const { id: key, name, members, count, friends } = row;
  return {
    ...timesOf(row),
    imported: row.imported,
    chosen: 0,
    key,
    isGroup: true,
    name: name || key,
    about: members,
    count,
    tags: [],
    friends,
    text: textOf(name, key, members),
  };
}

const timesOf = ({ last, last_ts, msgs, recent, avatar_url }: WechatContactRow | WechatGroupRow) => ({
  last,
  last_ts,
  msgs,
  recent,
  avatar_url,
});

const textOf = (...parts: string[]): string => parts.filter(Boolean).join(" ").toLowerCase();

/** All conversations of the WeChat on this computer. Whoever is collected is chosen from the start. */
export class Conversations {
  readonly byKey: ReadonlyMap<string, Conversation>;
  private readonly friends: readonly Conversation[];
  private readonly groups: readonly Conversation[];
  /** With each tag, how many contacts have it. */
  private readonly tagCounts = new Map<string, number>();
  private choices = 0;
  /** Raised when the conversations themselves have changed, and not only what the owner wants of them. */
  private version = 0;
  private sorted?: Found & { readonly by: string };
  private found?: Found & { readonly by: string };

  constructor({ friends, groups }: Pick<WechatSessions, "friends" | "groups">) {
    this.friends = friends.map(contact);
    this.groups = groups.map(group);
    const all = [...this.friends, ...this.groups];
    this.byKey = new Map(all.map((one) => [one.key, one]));
    this.choose(
      all.filter(({ imported }) => imported),
      true,
    );
    for (const tag of this.friends.flatMap(({ tags }) => [...new Set(tags)]))
      this.tagCounts.set(tag, (this.tagCounts.get(tag) ?? 0) + 1);
  }

  choose(some: readonly Conversation[], on: boolean): void {
    const now = on ? ++this.choices : 0;
    for (const one of some) if (!one.chosen === on) one.chosen = now;
  }

  changes(): Changes {
    const added: Conversation[][] = [[], []];
    const removed: Conversation[] = [];
    let chosen = 0;
    for (const [i, list] of [this.friends, this.groups].entries()) {
      for (const one of list) {
        if (one.chosen) chosen++;
        if (one.chosen && !one.imported) added[i]!.push(one);
        if (!one.chosen && one.imported) removed.push(one);
      }
      added[i]!.sort((a, b) => a.chosen - b.chosen);
    }
    return { added: added.flat(), removed, chosen };
  }

  /** They are no longer collected. */
  wereRemoved(some: readonly Conversation[]): void {
    for (const one of some) one.imported = false;
    this.version++;
  }

  /** Takes over the times and counts of a later answer. */
  complete({ friends, groups }: WechatSessions): void {
    for (const row of [...friends, ...groups]) {
      const known = this.byKey.get(("wxid" in row && row.wxid) || row.id);
      if (known) Object.assign(known, timesOf(row), { avatar_url: known.avatar_url || row.avatar_url });
    }
    this.version++;
  }

  /** Whom the owner wants to see. The same wish gets the very same lists. */
  wxiFiltered({ q, filter, tags, sort }: Wish): Found {
    const order = JSON.stringify([sort, this.version]);
    if (this.sorted?.by !== order)
      this.sorted = { by: order, F: wxiSortApply(this.friends, sort), G: wxiSortApply(this.groups, sort) };
    const wanted = q.trim().toLowerCase();
    const by = JSON.stringify([wanted, filter, [...tags].sort(), order]);
    if (this.found?.by === by) return this.found;

    const passes = (one: Conversation): boolean => {
      if (wanted && !one.text.includes(wanted)) return false;
      if (filter === "recent" || filter === "stale") return one.recent === (filter === "recent");
      return filter === "all" || one.imported === (filter === "imported");
    };
    let F = this.sorted.F.filter(passes);
    let G = this.sorted.G.filter(passes);
    if (tags.size > 0) {
      const isTagged = (one?: Conversation) => one?.tags.some((tag) => tags.has(tag)) === true;
      F = F.filter((one) => isTagged(one));
      // Groups have no tags of their own.
      G = G.filter(({ friends }) => friends.some((friend) => isTagged(this.byKey.get(friend))));
    }
    this.found = { by, F, G };
    return this.found;
  }

  /** The tags that match what is typed, the chosen ones first, then those that most contacts have. */
  wxiTagList(typed: string, chosen: ReadonlySet<string>): { readonly tag: string; readonly count: number }[] {
    const order = wxiPyColl()?.compare ?? ((a: string, b: string) => Number(a > b) - Number(a < b));
    const all = new Set([...chosen, ...this.tagCounts.keys()]);
    return [...all]
      .filter((tag) => wxiTagMatch(tag, typed.trim().toLowerCase()))
      .map((tag) => ({ tag, count: this.tagCounts.get(tag) ?? 0 }))
      .sort(
        (a, b) =>
          Number(chosen.has(b.tag)) - Number(chosen.has(a.tag)) || b.count - a.count || order(a.tag, b.tag),
      );
  }
}

/** By its text, or by its initials in pinyin. */
const wxiTagMatch = (tag: string, typed: string): boolean =>
  tag.toLowerCase().includes(typed) || (/^[a-z0-9]+$/.test(typed) && wxiPyInitials(tag).includes(typed));
