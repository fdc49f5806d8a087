// The WeChat on this computer: whom the owner knows there, and which of these conversations are collected. With
// `--many` there are 20,000, and how much was said in each is known only a while after the list.

import type { WechatSessions } from "../../web/connections/local/records";
import { friends, groups, many } from "../cast";
import { now } from "../clock";
import { onBlank } from "../controls";
import { fields, get, post } from "../http";
import { Job } from "../jobs";

/**
 * Spreading the string gives a list of single characters, one surname each.
 */
const SURNAMES = [..."王李张刘陈杨赵黄周吴徐孙马朱胡郭何林高罗"];
const GIVEN = [
  "雨桐",
  "子涵",
  "一鸣",
  "思远",
  "佳宁",
  "文博",
  "晓彤",
  "俊杰",
  "静怡",
  "志强",
  "小满",
  "安",
  "越",
  "青",
];
const TAGS = ["同事", "大学同学", "家人", "徒步", "读书会", "客户", "邻居", "西安", "装修"];
const ABOUT = ["早餐群", "项目进度", "业主群", "拼车", "羽毛球", "家长会", "年会筹备", "老同学"];

const CONTACTS = many() ? 16_000 : 240;
const GROUPS = many() ? 4_000 : 60;
const DAY_MS = 86_400_000;

/** Chance that gives the same for the same number, so that every start has the same people. */
const dice = (n: number, sides: number): number => ((n * 7919 + 104_729) % 1_000_003) % sides;
/**
 * The list must not be empty. `pick(SURNAMES, 0)` rolls 104,729 % 20 = 9 and gives 吴.
 */
const pick = <One>(list: readonly One[], n: number): One => list[dice(n, list.length)]!;

const known = Object.values(friends).map(({ name }) => name);
/**
 * The friends of the cast come first, under their own names; everybody after them gets a made-up
 * one. The 7 makes the given name a different roll from the surname.
 */
const nameOf = (n: number): string => known[n] ?? pick(SURNAMES, n) + pick(GIVEN, n + 7);
/**
 * Another `n` gives another number and so another id, which matters because these ids are the keys
 * of `collected`.
 */
const wxid = (n: number): string => `wxid_${(n * 2_654_435 + 1_000_003).toString(36)}`;

/** Some have never said a word. */
function talk(n: number) {
  // A roll of 0 out of 11 means silence, with the same fields as for the others.
  if (dice(n, 11) === 0) return { last: "", last_ts: 0, msgs: 0, recent: false };
  // Between 0 and 899 whole days back; up to 59 days count as recent. The numbers added to `n`
  // keep date and message count from being the same roll.
  const ago = dice(n + 3, 900) * DAY_MS;
  const at = new Date(now() - ago);
  // Built from the local parts of the date, because `toISOString` would give the day in UTC, which
  // can be a different one. Months count from 0, hence the 1.
  const last = `${at.getFullYear()}-${String(at.getMonth() + 1).padStart(2, "0")}-${String(at.getDate()).padStart(2, "0")}`;
  return {
    last,
    last_ts: Math.floor(at.getTime() / 1000),
    msgs: 1 + dice(n + 5, 8000),
    recent: ago < 60 * DAY_MS,
  };
}

/**
 * Has the same fields as the result of `talk`, so that it can take its place in an answer.
 */
const UNTOLD = { last: "", last_ts: 0, msgs: 0, recent: false };

/**
 * A second tag needs rolls of 0 for both 3 and 4, so whoever has two tags has no `wechat_id`
 * either.
 */
const contacts = Array.from({ length: CONTACTS }, (_, n) => ({
  id: "",
  wxid: wxid(n),
  name: nameOf(n),
  wechat_id: dice(n, 4) ? `user${1000 + n}` : "",
  tags: dice(n, 3) ? [] : [pick(TAGS, n), ...(dice(n, 4) ? [] : [pick(TAGS, n + 1)])],
  avatar_url: "",
  talk: talk(n),
}));
const chats = Array.from({ length: GROUPS }, (_, n) => {
  // Neighbours in the list, 3 to 11 of them; the first group has 3 + 5 = 8, contacts 0 to 7.
  // Keeping the start 12 short of the end means that a slice never runs out of contacts.
  const members = contacts.slice((n * 3) % (CONTACTS - 12), ((n * 3) % (CONTACTS - 12)) + 3 + dice(n, 9));
  return {
    id: `${10_000_000 + n * 37}@chatroom`,
    name: Object.values(groups)[n]?.name ?? `${pick(SURNAMES, n)}家${pick(ABOUT, n)}`,
    members: dice(n, 5) ? members.map(({ name }) => name).join("、") : "",
    count: members.length,
    friends: members.map((one) => one.wxid),
    avatar_url: "",
    talk: talk(n + 31),
  };
});

/** The conversations that are collected. */
export const collected = new Set([...contacts.slice(0, 3).map((one) => one.wxid), chats[0]!.id]);
// Emptied in place, since the imports hold on to this same set.
onBlank(() => collected.clear());

/**
 * Contacts also have an `id`, but an empty one, so `wxid` is tested first. An unknown key gives 0.
 */
export const messagesIn = (key: string): number =>
  [...contacts, ...chats].find((one) => ("wxid" in one ? one.wxid : one.id) === key)?.talk.msgs ?? 0;

const COUNTING_MS = 5000;
let counting: Job | undefined;

get("/api/connectors/wechat/sessions", (): WechatSessions => {
  // The first request starts the count, and `??=` keeps later ones from starting it again. The job
  // does no work of its own; only whether it is running matters here.
  if (many()) counting ??= new Job(COUNTING_MS, () => {});
  const computing = counting?.running ?? false;
  // Lifts the fields of `talk` into the row itself, or the empty ones while counting goes on.
  // `imported` is looked up at each request.
  const told = <One extends { talk: typeof UNTOLD }>({ talk, ...one }: One, key: string) => ({
    ...one,
    ...(computing ? UNTOLD : talk),
    imported: collected.has(key),
  });
  return {
    friends: contacts.map((one) => told(one, one.wxid)),
    groups: chats.map((one) => told(one, one.id)),
    stats_ready: !computing,
    computing,
    error: "",
  };
});

/** Not everybody has a picture. */
const picture = (key: string): string => {
  // The same key gives the same hue at each request.
  const hue = [...key].reduce((sum, char) => sum + char.charCodeAt(0), 0) % 360;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><rect width="24" height="24" fill="hsl(${hue} 30% 78%)"/><circle cx="12" cy="9" r="4" fill="hsl(${hue} 25% 50%)"/><path d="M4 24a8 8 0 0 1 16 0" fill="hsl(${hue} 25% 50%)"/></svg>`;
  // The drawing holds `%` signs and quotes, which have to be encoded to survive in a URL.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
};
post("/api/connectors/wechat/avatars", ({ body }) => {
  const { ids } = fields(body, { ids: [] as string[] });
  // The seventh character decides: contact 0 is `wxid_lflv`, and "f" has the code 102, which 3
  // divides, so there is no picture. Such ids are left out of the answer, as are shorter ones,
  // whose code is NaN.
  return {
    avatars: Object.fromEntries(ids.filter((id) => id.charCodeAt(6)! % 3).map((id) => [id, picture(id)])),
  };
});

post("/api/connectors/wechat/remove", ({ body }) => {
  // These are the keys that were sent; inside this handler they hide the `friends` and `groups` of
  // the cast.
  const { friends, groups } = fields(body, { friends: [] as string[], groups: [] as string[] });
  for (const key of [...friends, ...groups]) collected.delete(key);
});
