// Home pages of other Vozuds, which the daemon reads on the owner's behalf, whom the owner follows, and the picture on the
// owner's own page.

import type { FollowingFeed, HomeFeed, PeerHome } from "../../web/friends/homes/records";
import { Answer } from "../answers";
import { apps, friends, many, owner, strangers, withDetails } from "../cast";
import { ago, pause } from "../clock";
import { onBlank } from "../controls";
import { fields, get, phrase, post, refuse, remove, reply } from "../http";
import { known } from "../lists";
import { askToBeFriends } from "./joining";
import { NO_ATTACHMENT, written } from "./messages";
import { network } from "./people";
import { deliver } from "./talk";

/**
 * Whatever a person leaves out is filled in by the peerhome route, so an empty object is a valid
 * home.
 */
interface Home extends Partial<Omit<HomeFeed, "moments">> {
  /** Their computer is off, so nobody can read the page. */
  away?: boolean;
  /** Posts, newest first; those with a third part are by the Vozud. */
  said?: readonly (readonly [when: Parameters<typeof ago>[0], text: string, by?: "vozud"])[];
}

const shared = ({ name, title, about }: { name: string; title: string; about: string }) => ({
  title,
  desc: about,
  path: `/apps/${name}`,
});

/**
 * Strangers have pages too, which is how the owner can greet or follow someone who isn't a friend.
 */
const people = { ...friends, ...strangers };

const HOMES: Record<keyof typeof people, Home> = {
  lin: {
    bio: "做设计，周末多半在看展。想约我看展，先问我的分身哪天有空。",
    distill: 61,
    friend_count: 38,
    follower_count: 12,
    honor: "「旧海报」展志愿者 · 连续两年",
    tags: ["平面设计", "看展", "旧海报", "手冲咖啡", "不吃香菜", "周末下午有空", "小册子", "字体"],
    groups: [
      {
        name: "能办的事",
        rows: [
          { title: "约时间", desc: "周末下午，半天以内" },
          { title: "看一眼排版", desc: "两页以内" },
        ],
      },
      { name: "公开的应用", rows: [shared(apps.promises)] },
    ],
    said: [
      [
        { hours: 3 },
        "周六下午三点的「旧海报」展还有两个位置，想来的直接跟我说。\n地铁出来走五分钟，门口有一棵很大的银杏。",
      ],
      [{ days: 2 }, "这个月只接小册子，海报排到二月了。", "vozud"],
      [{ days: 6 }, "桥边那家松间，终于订上了。"],
    ],
  },
  chen: {
    bio: "周末带人走山路。",
    distill: 35,
    friend_count: 52,
    follower_count: 27,
    tags: ["徒步", "路线图"],
    groups: [{ name: "公开的应用", rows: [shared(apps.ledger)] }],
    said: [
      [{ hours: 9 }, "周六走白云岭北坡，七点半地铁北口集合。", "vozud"],
      [{ days: 5 }, "新画了三条适合带孩子走的路线，都在两小时以内。"],
    ],
  },
  mama: { friend_count: 4 },
  zhou: {
    bio: "三年二班的事先问分身，急事打电话。",
    distill: 48,
    follower_count: 41,
    said: [[{ days: 1 }, "周五足球课照常，记得带护腿板。", "vozud"]],
  },
  he: { bio: "三号楼的何雨桐。", follower_count: 3 },
  xu: { away: true },
  xiaoman: { tags: ["画册"], said: [[{ days: 8 }, "想要一本讲猫的画册。"]] },
  azhe: {},
  qiao: {
    bio: "读得慢，记得牢。",
    distill: 22,
    follower_count: 5,
    tags: ["短篇小说", "读书会"],
    said: [[{ days: 3 }, "这周读完了《山中杂记》，讲猫的那一篇读了两遍。"]],
  },
};

const homes = withDetails(people, HOMES);

if (many()) {
  const [lin] = homes;
  // Runs from number 300, seven days old, down to number 1, which is 306 days old. That keeps the
  // list newest first when it is put behind the posts above, the oldest of which is six days old.
  const earlier = Array.from(
    { length: 300 },
    (_, n) => [{ days: 7 + n }, `第 ${300 - n} 张海报画完了。`] as const,
  );
  lin!.said = [...lin!.said!, ...earlier];
}

/**
 * Holds fingerprints rather than homes. One of the three has the computer off, so the feed starts
 * out with an entry under errors.
 */
const following = new Set([friends.lin, friends.chen, friends.xu].map(({ fingerprint }) => fingerprint));
onBlank(() => following.clear());

const homeOf = (fingerprint: string) =>
  known(
    homes.find((home) => home.fingerprint === fingerprint),
    "没找到这个人的主页",
  );

/**
 * Ids count from the oldest post: of three, the newest ends in -3 and the last in -1. A post put
 * in front therefore leaves the ids of the others unchanged.
 */
const postsOf = ({ fingerprint, said = [] }: (typeof homes)[number]): HomeFeed["moments"] =>
  said.map(([when, text, by = ""], i) => ({
    id: `${fingerprint}-${said.length - i}`,
    ts: ago(when),
    text,
    by,
  }));

/**
 * The stored count leaves the owner out, and true adds one: 12 becomes 13 while the owner follows.
 */
const followersOf = ({ fingerprint, follower_count = 0 }: (typeof homes)[number]): number =>
  follower_count + Number(following.has(fingerprint));

/**
 * Looks in the live list each time, so a request accepted a moment ago counts. A stranger gives
 * undefined.
 */
const friendOf = (fingerprint: string) => network.people.find((friend) => friend.fingerprint === fingerprint);

get("/api/peerhome/:fingerprint", ({ params }): PeerHome => {
  const home = homeOf(params.fingerprint);
  // Takes out what must not travel in the feed as it stands: said goes out as moments, and away as
  // an error.
  const { fingerprint, away, said: _said, about: _about, ...page } = home;
  const friend = friendOf(fingerprint);
  const moments = postsOf(home);
  // The order matters: defaults first, then what the person has, then the follower count, which
  // must replace the stored number that page brings along.
  const feed: HomeFeed = {
    bio: "",
    distill: 0,
    friend_count: 0,
    honor: "",
    tags: [],
    groups: [],
    ...page,
    follower_count: followersOf(home),
    moment_count: moments.length,
    moments,
  };
  // The owner's own note for a friend goes before the name on the page. A stranger has no
  // pending_confirm and a pending friend has true, so comparing with false leaves confirmed
  // friends only. In the homepage address the fingerprint loses its trailing zeros.
  return {
    name: friend?.note ?? home.name,
    feed: away ? undefined : feed,
    homepage: `https://${fingerprint.replace(/0+$/, "")}.relay.example/u`,
    following: following.has(fingerprint),
    is_friend: friend?.pending_confirm === false,
    error: away ? phrase("TA 的电脑没开，主页要等它上线") : "",
  };
});

post("/api/peerhome/:fingerprint/greet", ({ params, body }) => {
  const { text, moment_text } = fields(body, { text: "" }, { moment_text: "" });
  const { fingerprint, name } = homeOf(params.fingerprint);
  const friend = friendOf(fingerprint);
  if (friend?.pending_confirm === false) {
    // A post that the greeting refers to is put in front as a Markdown quote, with a blank line to
    // end the quote.
    deliver(friend, written(moment_text ? `> ${moment_text}\n\n${text}` : text, NO_ATTACHMENT));
    return { via: "message" };
  }
  // Someone already asked is in network.people with pending_confirm set. Asking again would add
  // them a second time, so only the answer is the same.
  if (!friend) askToBeFriends(fingerprint, name);
  return { via: "friend_request" };
});

post("/api/peerhome/:fingerprint/follow", ({ params, body }) => {
  const home = homeOf(params.fingerprint);
  // A Set makes repeated requests harmless: following twice still counts once.
  if (fields(body, { on: false }).on) following.add(home.fingerprint);
  else following.delete(home.fingerprint);
  // Computed after the change, so the number already includes or leaves out the owner.
  return { follower_count: followersOf(home) };
});

get("/api/following/feed", (): FollowingFeed => {
  const followed = homes.filter(({ fingerprint }) => following.has(fingerprint));
  // Flattens the posts of everyone followed, each with its author, as the sort below mixes them by
  // time.
  const posts = followed.flatMap((home) =>
    postsOf(home).map((moment) => ({ fp: home.fingerprint, name: home.name, moment })),
  );
  return {
    items: posts.sort((a, b) => b.moment.ts.localeCompare(a.moment.ts)),
    errors: Object.fromEntries(
      followed.filter(({ away }) => away).map(({ fingerprint }) => [fingerprint, "连不上"]),
    ),
    following: following.size,
  };
});

interface Picture {
  readonly type: string;
  /**
   * Text for a drawing, bytes for an uploaded picture.
   */
  readonly data: string | Uint8Array;
}

let ownPicture: Picture | undefined;
onBlank(() => {
  ownPicture = undefined;
});

/** Pages that load anew ask by the same address as before the last change, so it is never kept. */
get("/u/avatar", () => {
  // Browsers don't report no content.
  if (!ownPicture) return reply(204);
  const { type, data } = ownPicture;
  // An SVG can carry scripts. The sandbox policy keeps them from running when the picture is
  // opened as a page of its own, and nosniff holds the browser to the stated type.
  return new Answer((_request, response) => {
    response
      .writeHead(200, {
        "Content-Type": type,
        "Cache-Control": "no-store",
        "Content-Security-Policy": "sandbox",
        "X-Content-Type-Options": "nosniff",
      })
      .end(data);
  });
});

const drawing = (svg: string): Picture => ({ type: "image/svg+xml", data: svg });

post("/api/homepage/avatar", ({ body }) => {
  const { svg, data_url } = fields(body, {}, { svg: "", data_url: "" });
  // Without a match the empty array leaves type and data undefined. An SVG sent as a base64 data
  // URL takes this path too, and is kept as bytes.
  const [, type, data] = /^data:(image\/[\w.+-]+);base64,(.+)$/.exec(data_url) ?? [];
  // Reached with no data, the svg text has to contain an opening svg tag. If both are sent, the
  // data URL wins.
  if (!data && !svg.includes("<svg")) throw refuse(400, "这不是图片");
  ownPicture = data ? { type: type!, data: Buffer.from(data, "base64") } : drawing(svg);
});

remove("/api/homepage/avatar", () => {
  // From here on the avatar route answers with 204 again.
  ownPicture = undefined;
});

/**
 * Pairs of a sky and a hill colour, in the order the generate route reads them.
 */
const SKIES = [
  ["#f3dfae", "#c15937"],
  ["#bfdcda", "#2a6464"],
  ["#eeebf5", "#6d5c91"],
];
let drawn = 0;

/** Each time another one: a hill with the sun over it. */
post("/api/homepage/avatar/generate", async () => {
  await pause(6000);
  // The counter moves on with each drawing and the remainder wraps it: with three pairs, the
  // fourth picture has the colours of the first.
  const [sky, hill] = SKIES[drawn++ % SKIES.length]!;
  ownPicture = drawing(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><title>${owner.name}</title><rect width="64" height="64" fill="${sky}"/><circle cx="42" cy="22" r="9" fill="#fff"/><path d="M0 64V46q16-18 32-6t32-4v28z" fill="${hill}"/></svg>`,
  );
});
