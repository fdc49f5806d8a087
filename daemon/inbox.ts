// What waits for the owner outside the conversations: notices, what the Vozud couldn't send, and the log of what it did.

import "./inbox/activity";
import type { Inbox, Notice, Outbox } from "../web/inbox/records";
import { lastRunOf } from "./automation/scheduled";
import {
  comments,
  devices,
  feedback,
  friendApps,
  friends,
  many,
  missions,
  pages,
  runs,
  scheduled,
} from "./cast";
import { ago } from "./clock";
import { onBlank } from "./controls";
import { fields, get, post, refuse } from "./http";
import { known } from "./lists";

const notice = (id: string, status: string, at: string, summary: string, body: string, url = ""): Notice => ({
  id,
  status,
  at,
  summary,
  body,
  url,
});

const { lin, he, chen } = friends;
const run = `/#/cron/${scheduled.bills.id}?run=${runs.bills.id}`;

/** Each leads in another way to what it speaks of, or to its own text. */
let notices: Notice[] = [
  notice(
    "n1",
    "unread",
    lastRunOf(scheduled.bills.id),
    `任务「${scheduled.bills.name}」这次没跑完`,
    "燃气公司的网页要重新登录，分身停在了验证码这一步。登录一次，它会从停下的地方接着办。\n\n已经理好的：\n水费 86.40 元，已扣\n电费 213.75 元，已扣\n宽带 99.00 元，月底扣",
    run,
  ),
  notice(
    "n2",
    "unread",
    ago({ hours: 4 }),
    "何雨桐在「家庭相册墙」下留言",
    `「${comments.places.text}」`,
    `/#/comments/${comments.places.app}/${comments.places.id}`,
  ),
  notice(
    "n3",
    "unread",
    ago({ days: 11, hours: 22 }),
    `「${devices.tablet.name}」两小时没有连上`,
    "交给它的事都在等它。开机联网后会自己补上，不用重设。",
  ),
  notice(
    "n4",
    "read",
    ago({ days: 1 }),
    "你的反馈有了回复",
    `「${feedback.allDay.title}」：已经改好，随下个版本发出。`,
    `/#/discover/fb/${feedback.allDay.id}`,
  ),
  notice(
    "n5",
    "read",
    ago({ days: 2 }),
    "本周蒸馏完成，新写了 14 篇 Wiki",
    "多了三个人、两个地点，还有你答应过的六件事。",
    `/#/wiki/${pages.lin.path}`,
  ),
  notice(
    "n6",
    "read",
    ago({ days: 7 }),
    "林晚接受了你的委托",
    `「${missions.route.title}」，她周五前给你。`,
    `/#/tasks/detail/${missions.route.id}`,
  ),
  notice(
    "n7",
    "read",
    ago({ days: 1, hours: 2 }),
    "陈屿有一条消息等你亲自回",
    "分身没有替你答应时间。",
    `/#/a2a/chat/${chen.fingerprint}`,
  ),
  notice(
    "n8",
    "read",
    ago({ days: 5 }),
    `林晚把「${friendApps.exhibitions.title}」共享给你`,
    "打开就能看她空着的时间。",
    `/#/friendapp/${lin.fingerprint}/agenda`,
  ),
  notice(
    "n9",
    "read",
    ago({ days: 14, hours: 23 }),
    "何雨桐撤回了你要看的那条消息",
    "点开会回到你们的对话。",
    `/#/chat/${he.fingerprint}?message=gone`,
  ),
  notice(
    "n10",
    "read",
    ago({ days: 7 }),
    "新版本装好了",
    "重开一次面板就是新的。",
    "https://quazel.invalid/notes",
  ),
];
// The number in the summary falls as the notices get older: i = 0 is 8 days old and number 500, i
// = 499 is 507 days old and number 1.
if (many())
  for (let i = 0; i < 500; i++)
    notices.push(
      notice(`old-${i}`, "read", ago({ days: 8 + i }), `第 ${500 - i} 次每周整理`, "没有要你做的事。"),
    );

// Newest first, comparing the times as text. The list above isn't in order of time, and the
// endpoint hands it out as it stands.
notices.sort((a, b) => (a.at < b.at ? 1 : -1));

const outbox: Outbox = {
  dead: [
    {
      name: "letter 1/林",
      peer_name: lin.name,
      to: "",
      reason: "对方换了地址，新名片还没到",
      retriable: true,
    },
    { name: "letter-2", peer_name: "房东老许", to: "", reason: "你们已经不是好友", retriable: false },
  ],
  bad_cards: [],
};

// `notices` gets a new array, but `outbox` is a constant that the endpoints below hold on to, so
// its fields are replaced instead.
onBlank(() => {
  notices = [];
  Object.assign(outbox, { dead: [], bad_cards: [] });
});

get("/api/inbox", ({ query }): Inbox => {
  // Counts the unread ones whatever tab is asked for, so the number is there even when `items`
  // stays empty.
  const unread_notice = notices.filter(({ status }) => status === "unread").length;
  return { items: query.get("tab") === "notice" ? notices : [], unread_notice };
});
get("/api/notices/:id", ({ params }) =>
  known(
    notices.find(({ id }) => id === params.id),
    "这条通知已经不在了",
  ),
);

/** Where a notice leads, without what the panel adds to the address. */
function place(url: string): string {
  // What stands before the "#" is dropped, so a full address and one that begins with "/#/"
  // compare as equal. With "/#/cron/7?run=2&notice=n1" the result is "#/cron/7?run=2".
  const [path, query] = url.slice(url.indexOf("#")).split("?");
  const rest = new URLSearchParams(query);
  rest.delete("notice");
  // The "?" is there even without a query. Both sides of a comparison go through here, so they
  // still match; the order of the parameters does count.
  return `${path}?${rest}`;
}

post("/api/notices/read", ({ body }) => {
  const { id, target, system_only } = fields(body, {}, { id: "", target: "", system_only: false });
  // A notice is read for one of three reasons: `system_only` marks them all, `id` marks one, and
  // `target` marks each that leads to the same place. The fields left out default to "" and false
  // and so match nothing; notices without an address are never compared by place.
  for (const one of notices)
    if (system_only || one.id === id || (target && one.url && place(one.url) === place(target)))
      one.status = "read";
  return {};
});

get("/api/a2a/outbox", (): Outbox => outbox);

/**
 * Names can hold a space or a "/", as "letter 1/林" does. They have to come encoded in the path,
 * and `params` has them decoded.
 */
const letter = (name: string) =>
  known(
    outbox.dead.find((one) => one.name === name),
    "这条消息已经不在了",
  );
/**
 * Going through `letter` keeps `indexOf` from giving -1, with which `splice` would drop the last
 * letter.
 */
const drop = (name: string) => outbox.dead.splice(outbox.dead.indexOf(letter(name)), 1);

post("/api/a2a/outbox/dead/:name/retry", ({ params }) => {
  // Checked before `drop`, so a letter that can't be sent again stays in the list. Deleting has no
  // such condition.
  if (!letter(params.name).retriable) throw refuse(409, "这条消息不能重发");
  drop(params.name);
  return {};
});
post("/api/a2a/outbox/dead/:name/delete", ({ params }) => {
  drop(params.name);
  return {};
});
