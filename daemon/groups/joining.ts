// How a group begins, and how people come into one by its link.

import type { GroupMember } from "../../web/groups/settings/records";
import { friends, owner, strangers } from "../cast";
import { after } from "../clock";
import { network, trueFriends } from "../friends/people";
import { fields, get, numberIn, post, refuse } from "../http";
import { known, newId } from "../lists";
import { type Group, groupOf, groups, linkOf, type Member, newGroup, type Profile } from "./table";

/** Groups that the owner isn't in, found by their links. */
const elsewhere: Group[] = [
  { name: "临江夜跑", join: "open", rules: "七点江边见，下雨不跑。" },
  { name: "底片冲洗交流", join: "apply", rules: "先说说你用什么相机。" },
  {
    name: "独立书店选书会",
    join: "paid",
    rules: "每月一箱书，退费只到当月五日。",
    join_price: "5.00",
    join_addr: "0x52b1a7c09e4d3f6a8c1b2d3e4f5061728394a5b6",
    join_note: "转账时备注你的名字。",
  },
  { name: "三年二班家长", join: "invite", rules: "" },
].map(({ name, ...rules }, i) =>
  newGroup({
    gid: `public${i + 1}`.padEnd(32, "0"),
    name,
    founder: strangers.qiao,
    members: [strangers.qiao, friends.lin],
    profile: { ...rules, public: true, tags: ["同城"] },
  }),
);

/**
 * Holds gids for resolve to report. A gid stays here even after the owner has been let in.
 */
const applied = new Set<string>();

/**
 * Someone whom the network doesn't know is called by the first eight characters of the
 * fingerprint.
 */
export const named = (fingerprint: string): Member => ({
  fingerprint,
  name: network.people.find((person) => person.fingerprint === fingerprint)?.note ?? fingerprint.slice(0, 8),
});

const KEPT_MS = 5 * 60_000;
/** What each request led to; whoever repeats it gets the same group. */
const answered = new Map<string, string>();

post("/api/a2a/groups/create", ({ body, request }) => {
  // Without the header the key is empty. An empty key is never stored below, so such a request
  // can't be taken for a repeat.
  const key = String(request.headers["idempotency-key"] ?? "");
  const earlier = groups.find(({ gid }) => gid === answered.get(key));
  if (earlier) return { group: { gid: earlier.gid }, deduped: false };
  const given = fields(body, { name: "", members: [""], profile: {} as Partial<Profile> });
  if (!given.name) throw refuse(400, "群名不能为空");
  // The 1 is the owner, who is added to the members sent. Two friends chosen match a group of
  // three with the same name, in whatever order they come.
  const same = groups.find(
    ({ name, members }) =>
      name === given.name &&
      members.length === given.members.length + 1 &&
      given.members.every((fingerprint) => members.some((member) => member.fingerprint === fingerprint)),
  );
  // A new gid keeps just the lower-case letters and digits of newId, then is filled up with zeros
  // to 32 characters.
  const group =
    same ??
    newGroup({
      gid: newId("g")
        .replace(/[^a-z0-9]/g, "")
        .padEnd(32, "0"),
      name: given.name,
      founder: owner,
      members: [owner, ...given.members.map(named)],
      profile: given.profile,
    });
  if (!same) groups.push(group);
  if (key) {
    answered.set(key, group.gid);
    // After five minutes the key is forgotten but the group stays; a repeat is then caught by the
    // comparison of name and members, if at all.
    after(KEPT_MS, () => answered.delete(key));
  }
  return { group: { gid: group.gid }, deduped: same !== undefined };
});

/** By the link as it is shared. */
const linked = (uri: string): Group =>
  known(
    [...groups, ...elsewhere].find((group) => linkOf(group) === uri),
    "这个链接解析不到公开的群",
  );

post("/api/a2a/groups/resolve", ({ body }) => {
  const group = linked(fields(body, { uri: "" }).uri);
  const { gid, name, members, profile } = group;
  const { join, tags, rules: rules_head, join_price, join_addr, join_note } = profile;
  const card = { name, members: members.length, join, tags, rules_head, join_price, join_addr, join_note };
  // Membership goes by identity, not by gid: joining puts the very object from elsewhere into
  // groups.
  return { resolve: { member: groups.includes(group), gid, applied: applied.has(gid), card } };
});

const LET_IN_MS = 4000;

post("/api/a2a/groups/apply", ({ body }) => {
  const { uri, tx_hash } = fields(body, { uri: "", note: "", tx_hash: "" });
  const group = linked(uri);
  if (group.profile.join === "invite") throw refuse(403, "本群仅限受邀加入");
  if (group.profile.join === "paid" && !tx_hash) throw refuse(400, "付费群需要交易哈希");
  // Comes after the refusals, so a refused request isn't reported as applied. Only an open group
  // goes on to let the owner in; with the others it rests at this mark.
  applied.add(group.gid);
  if (group.profile.join === "open")
    after(LET_IN_MS, () => {
      // Applying twice within the four seconds starts two timers. The second finds the group
      // already here and must stop, or the owner would be a member twice.
      if (groups.includes(group)) return;
      group.members.push(owner);
      groups.push(group);
    });
});

/** Members by the beginning of their name, fingerprint or agents; or the friends who aren't in yet. */
get("/api/a2a/groups/:gid/members", ({ params, query }) => {
  const group = groupOf(params.gid);
  const { members, voices } = group;
  const inside = new Set(members.map(({ fingerprint }) => fingerprint));
  const outside = trueFriends()
    .filter(({ fingerprint }) => !inside.has(fingerprint))
    .map(({ fingerprint, note }) => ({ fingerprint, name: note }));
  const all = query.get("scope") === "invitable" ? outside : members;
  const word = (query.get("q") ?? "").toLowerCase();
  // An empty word matches everyone, so without q the whole list comes back. Names and agents match
  // anywhere in their text, fingerprints only from the start.
  const found = all.filter(
    ({ fingerprint, name }) =>
      [name, ...(voices[fingerprint] ?? [])].some((text) => text.toLowerCase().includes(word)) ||
      fingerprint.startsWith(word),
  );
  const offset = numberIn(query, "offset", 0);
  // An offset past the end gives an empty page. In the reply, matched counts the hits before
  // paging, and total the people before the search.
  const page = found.slice(offset, offset + numberIn(query, "limit", 50));
  return {
    members: page.map((member) => memberOf(member, group)),
    matched: found.length,
    total: all.length,
  };
});

/** As the owner knows them, and as they call themselves. */
export function memberOf({ fingerprint: fp, name }: Member, { voices, invited }: Group): GroupMember {
  const friend = network.people.find(({ fingerprint }) => fingerprint === fp);
  // An empty note falls back to the name in the group, and so does someone outside the network.
  const known = friend?.note || name;
  // An invitation recorded in the group outranks whatever the friend's own entry says.
  const not_mutual = invited.has(fp) ? "group" : friend?.not_mutual;
  return { fp, name: known, card_name: known === name ? "" : name, agents: voices[fp] ?? [], not_mutual };
}
