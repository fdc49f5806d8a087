// Who else can see an app: organizations, friends, and everybody with its public link. Without remote access nobody gets
// here, and what was shared can still be taken back.

import type {
  FriendShareState,
  OrgShareState,
  PublicShareState,
  ShareComment,
} from "../../web/apps/sharing/records";
import { apps, comments, friends, organizations, withDetails } from "../cast";
import { ago } from "../clock";
import { onBlank } from "../controls";
import { trueFriends } from "../friends/people";
import { fields, get, post, refuse } from "../http";
import { known } from "../lists";
import { joined } from "../organizations/node";
import { tunnel } from "../settings/tunnel";
import { installedApp } from "./store";

const isReached = () => tunnel.enabled && tunnel.state === "online";
/**
 * Handlers call this before they open anything to friends or the public, so a refusal leaves the
 * state as it was.
 */
const needsReach = () => {
  if (!isReached()) throw refuse(409, "先开启远程访问");
};

/** How often each friend has opened an app, by the app's name. */
const grants = new Map<string, Map<string, number>>([
  [
    apps.brief.name,
    new Map([
      [friends.lin.fingerprint, 4],
      [friends.mama.fingerprint, 0],
    ]),
  ],
]);
/**
 * The new map is stored before it is returned, so what a caller sets in it stays. Right after set,
 * get can't be empty, which is why the assertion holds.
 */
const grantsOf = (app: string) => grants.get(app) ?? grants.set(app, new Map()).get(app)!;

// A friend may have access and never have opened the app: the count is then 0 but granted is true.
// That is why granted asks has and doesn't look at the count.
get("/api/friendshare/app/:name", ({ params }): FriendShareState => {
  const granted = grantsOf(installedApp(params.name).name);
  return {
    tunnel_ready: isReached(),
    friends: trueFriends().map(({ fingerprint, note }) => ({
      fingerprint,
      note,
      granted: granted.has(fingerprint),
      access_count: granted.get(fingerprint) ?? 0,
    })),
  };
});

post("/api/friendshare/grant", ({ body }) => {
  const { app, fp } = fields(body, { app: "", fp: "" });
  needsReach();
  if (!trueFriends().some(({ fingerprint }) => fingerprint === fp)) throw refuse(403, "只能分享给好友");
  grantsOf(installedApp(app).name).set(fp, 0);
});

// Neither remote access nor friendship is checked, so access can also be taken from somebody who
// is no longer a friend. Without a grant, delete does nothing.
post("/api/friendshare/revoke", ({ body }) => {
  const { app, fp } = fields(body, { app: "", fp: "" });
  grantsOf(installedApp(app).name).delete(fp);
});

/** What stands on the node of each organization, with the time of its latest data. */
const hosted = new Map<string, { updated_at: string; last_error: string }>([
  [
    `${organizations.readers.id}/${apps.reading.name}`,
    { updated_at: ago({ days: 1 }), last_error: "组织节点 30 秒没有回应" },
  ],
]);

/** The owner's agent has left an organization: its node keeps nothing of theirs. */
export function takeBack(organization: string): void {
  // The slash ends the id, so an organization whose id merely begins with the same characters
  // keeps its copies. A Map allows entries to be deleted while its keys are walked.
  for (const copy of hosted.keys()) if (copy.startsWith(`${organization}/`)) hosted.delete(copy);
}

const hostedAt = (id: string, app: string) => `https://${id.slice(0, 8)}.org.example/apps/${app}`;

/**
 * This is worked out at each call, so an organization that was joined or left shows at the next
 * request.
 */
const theirs = () => Object.values(organizations).filter(({ id }) => joined.has(id));

/** It holds what nobody else should see. */
const KEPT_HERE = apps.ledger.name;

get("/api/orgapps/:name", ({ params }): OrgShareState => {
  const { name: app } = installedApp(params.name);
  const supported = app !== KEPT_HERE;
  const rows = theirs().map(({ id, name }) => {
    // The key has to be built just as publishing builds it, id, slash, app name. No entry means
    // that the app isn't published there.
    const copy = hosted.get(`${id}/${app}`);
    const { updated_at, last_error } = copy ?? { updated_at: "", last_error: "" };
    return {
      id,
      name,
      published: copy !== undefined,
      updated_at,
      last_error,
      url: copy ? hostedAt(id, app) : "",
    };
  });
  return { supported, reason: supported ? "" : "账本里有银行流水，只能留在这台电脑上", organizations: rows };
});

const organization = (id: string) =>
  known(
    theirs().find((one) => one.id === id),
    "你不在这个组织里",
  );

post("/api/organizations/:id/apps/:name/publish", ({ params }) => {
  const { id } = organization(params.id);
  const { name } = installedApp(params.name);
  // Publishing again replaces the whole entry, which renews the time and clears the last error.
  hosted.set(`${id}/${name}`, { updated_at: ago({}), last_error: "" });
  return { url: hostedAt(id, name) };
});

post("/api/organizations/:id/apps/:name/unpublish", ({ params }) => {
  hosted.delete(`${organization(params.id).id}/${installedApp(params.name).name}`);
});

/**
 * One of these is kept for each app, made by linkOf when first asked for. Handlers change it in
 * place, so all of them see the same state.
 */
interface PublicLink {
  enabled: boolean;
  views: number;
  likes: number;
  shares: number;
  comments: ShareComment[];
}

/**
 * ago gives a date as text; parsed it is in milliseconds, and comments carry whole seconds.
 */
const seconds = (time: Parameters<typeof ago>[0]) => Math.floor(Date.parse(ago(time)) / 1000);

const written = withDetails(comments, {
  weekend: { ts: seconds({ minutes: 40 }), status: "approved" },
  places: { ts: seconds({ hours: 4 }), status: "pending" },
});
const commentsOf = (name: string): ShareComment[] =>
  written
    .filter(({ app }) => app === name)
    .map(({ id, from, text, ts, status }) => ({ id, nickname: from.name, text, ts, status }));

const links = new Map<string, PublicLink>();

function linkOf(name: string): PublicLink {
  const all = commentsOf(name);
  // The sample comments decide how a link begins. With two comments it is open with 146 views, 24
  // likes and 6 shares; with none it is closed and all counts are 0.
  const fresh = {
    enabled: all.length > 0,
    views: 73 * all.length,
    likes: 12 * all.length,
    shares: 3 * all.length,
  };
  // The fresh values count only the first time. After that the stored object wins, so a closed
  // link or a deleted comment isn't undone by the next look.
  const link = links.get(name) ?? { ...fresh, comments: all };
  links.set(name, link);
  return link;
}

/** Installed anew, it must not be open to those who saw the old one. */
export function endSharing(name: string): void {
  grants.delete(name);
  // A closed link is written, not deleted: without an entry, linkOf would begin again from the
  // sample comments and could open it.
  links.set(name, { enabled: false, views: 0, likes: 0, shares: 0, comments: [] });
  for (const copy of hosted.keys()) if (copy.endsWith(`/${name}`)) hosted.delete(copy);
}

onBlank(() => {
  grants.clear();
  hosted.clear();
  links.clear();
});

get("/api/friendshare/public/:name", ({ params }): PublicShareState => {
  const { enabled } = linkOf(installedApp(params.name).name);
  // enabled and tunnel_ready are told apart, because a link stays enabled while remote access is
  // off.
  return { enabled, url: enabled ? publicAddress(params.name) : "", tunnel_ready: isReached() };
});

/**
 * The tunnel's address is read at each call, so the link follows it when it changes.
 */
const publicAddress = (name: string) => `${tunnel.url}/open/${encodeURIComponent(name)}`;

post("/api/friendshare/public/:name", ({ params }) => {
  needsReach();
  linkOf(installedApp(params.name).name).enabled = true;
  return { url: publicAddress(params.name) };
});

post("/api/friendshare/public/:name/revoke", ({ params }) => {
  // Only the switch changes. Counts and comments are kept and are there again when the link is
  // reopened.
  linkOf(installedApp(params.name).name).enabled = false;
});

get("/api/friendshare/public/:name/stats", ({ params }) => {
  const { views, likes, shares, comments: all } = linkOf(params.name);
  // The count is of the comments still in the list, pending ones included, so it falls when one is
  // deleted.
  return { views, likes, shares, comments: all.length };
});

get("/api/friendshare/public/:name/comments/all", ({ params }) => ({
  comments: linkOf(params.name).comments,
}));

post("/api/friendshare/public/:name/comments/:id/delete", ({ params }) => {
  const link = linkOf(params.name);
  // The list is replaced, not cut in place, and an unknown id leaves its contents the same.
  link.comments = link.comments.filter(({ id }) => id !== params.id);
});
