// What changes a group: its owner lets people in and takes them out, sets the rules and ends it; everybody else can leave.

import type { Shaped } from "../../web/core/shape";
import type { GROUP_APPLICATIONS } from "../../web/groups/settings/records";
import { owner } from "../cast";
import { after, stamp } from "../clock";
import { fields, get, post, refuse } from "../http";
import { known, newId } from "../lists";
import { named } from "./joining";
import { type Group, groupOf, groups, isMine, type Local, type Profile } from "./table";

/** For what only its owner does. */
function ownGroup(gid: string): Group {
  const group = groupOf(gid);
  // The owner check comes before the endpoints read the body, so in somebody else's group a
  // malformed body still gets the 403.
  if (!isMine(group)) throw refuse(403, "只有群主能这么做");
  return group;
}

/** For notices. */
function ledGroup(gid: string): Group {
  const group = groupOf(gid);
  if (!isMine(group) && !group.admins.includes(owner.fingerprint))
    throw refuse(403, "只有群主和管理员能发公告");
  return group;
}

/**
 * How long a new member stays in `invited`, in milliseconds.
 */
const ENTERS_MS = 4000;

/** The invitation has to reach them first. */
function letIn(group: Group, fingerprint: string, name?: string): void {
  // A fingerprint stands in `members` once at most; kicking relies on this, as it takes out a
  // single entry.
  if (group.members.some((member) => member.fingerprint === fingerprint))
    throw refuse(409, "TA 已经在群里了");
  // An applicant brings their own name, while an invited fingerprint is looked up. The test is for
  // undefined, so an empty name from an application is kept as it is.
  const member = name === undefined ? named(fingerprint) : { fingerprint, name };
  group.members.push(member);
  group.invited.add(fingerprint);
  group.version++;
  // Only the mark in `invited` goes; the member has been in `members` from the start, and the
  // version doesn't grow a second time.
  after(ENTERS_MS, () => group.invited.delete(fingerprint));
}

post("/api/a2a/groups/:gid/invite", ({ params, body }) =>
  letIn(ownGroup(params.gid), fields(body, { fp: "" }).fp),
);

post("/api/a2a/groups/:gid/kick", ({ params, body }) => {
  const group = ownGroup(params.gid);
  const { fp } = fields(body, { fp: "" });
  if (fp === owner.fingerprint) throw refuse(409, "群主不能移除自己");
  const at = group.members.findIndex(({ fingerprint }) => fingerprint === fp);
  // Without this, the -1 would make `splice` take out the last member.
  if (at < 0) throw refuse(404, "群里没有这个人");
  group.members.splice(at, 1);
  // `hear` in turns.ts looks up agents by the fingerprint of each member, so agents left here
  // would answer again once this person is let back in.
  delete group.voices[fp];
  group.version++;
});

get(
  "/api/a2a/groups/:gid/applications",
  ({ params }): Shaped<typeof GROUP_APPLICATIONS> => ({ applications: ownGroup(params.gid).applications }),
);

function decide(gid: string, body: unknown): { group: Group; fp: string; name: string } {
  const group = ownGroup(gid);
  const { fp } = fields(body, { fp: "" });
  const { name } = known(
    group.applications.find((one) => one.fp === fp),
    "这个申请已经处理过了",
  );
  // Taken off before anything else happens, so a second decision on the same application finds
  // nothing and is refused.
  group.applications = group.applications.filter((one) => one.fp !== fp);
  return { group, fp, name };
}

post("/api/a2a/groups/:gid/applications/approve", ({ params, body }) => {
  const { group, fp, name } = decide(params.gid, body);
  letIn(group, fp, name);
});

post("/api/a2a/groups/:gid/applications/reject", ({ params, body }) => {
  decide(params.gid, body);
});

post("/api/a2a/groups/:gid/pin", ({ params, body }) => {
  const text = fields(body, { body: "" }).body;
  // Added at the end, as the latest pin is last. The version stays, since it counts changes of
  // members and rules.
  ledGroup(params.gid).pins.push({ id: newId("p"), body: text, from: owner.fingerprint, ts: stamp() });
});

post("/api/a2a/groups/:gid/unpin", ({ params, body }) => {
  const group = ledGroup(params.gid);
  const { id } = fields(body, { id: "" });
  group.pins = group.pins.filter((pin) => pin.id !== id);
});

post("/api/a2a/groups/:gid/profile", ({ params, body }) => {
  const group = ownGroup(params.gid);
  // Only the rules that were sent are overwritten: `{profile: {room: "x"}}` leaves the other rules
  // alone.
  Object.assign(group.profile, fields(body, { profile: {} as Partial<Profile> }).profile);
  group.version++;
});

post("/api/a2a/groups/:gid/local", ({ params, body }) => {
  const { local } = groupOf(params.gid);
  // The present settings serve both as defaults and as examples of the types. `{muted: true}`
  // changes that one and keeps the rest; `{muted: "yes"}` is refused before anything is assigned.
  Object.assign(local, fields(body, {}, local) satisfies Local);
});

function remove(group: Group): void {
  // Changes the shared array in place, since other modules hold the same one. The group must still
  // be in it, which `groupOf` has just made sure of.
  groups.splice(groups.indexOf(group), 1);
}

post("/api/a2a/groups/:gid/dissolve", ({ params }) => {
  const group = ownGroup(params.gid);
  remove(group);
  // The owner isn't counted: a group of five gives 4.
  return { removed: group.members.length - 1 };
});

post("/api/a2a/groups/:gid/leave", ({ params }) => {
  const group = groupOf(params.gid);
  if (isMine(group)) throw refuse(409, "群主不能退出自己的群");
  remove(group);
});
