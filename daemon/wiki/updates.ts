// What has changed in the wiki, and taking it back. The Vozud goes on learning while the panel is open.

import type { WikiUpdate } from "../../web/wiki/records";
import { apps, pages } from "../cast";
import { after, ago, now } from "../clock";
import { onPlay } from "../controls";
import { fields, get, post, refuse } from "../http";
import { known, newId } from "../lists";
import { write } from "./documents";

const line = (text: string) => ({ t: text[0] === "+" ? "a" : text[0] === "-" ? "d" : "c", s: text.slice(1) });

let made = 0;
function update(change: Partial<WikiUpdate> & Pick<WikiUpdate, "title" | "path">): WikiUpdate {
  return {
    id: `u${++made}`,
    time: ago({ hours: made * 5 }),
    author: "vozud",
    app: "",
    summary: "",
    action: "mod",
    source: "聊天",
    status: "推断",
    unread: false,
    entry_id: "",
    quote: "",
    diff: [],
    exists: true,
    rejectable: change.entry_id !== undefined,
    revertable: change.entry_id === undefined,
    patch: { undo: made },
    ...change,
  };
}

const { energy, figures, lin, values } = pages;

const updates: WikiUpdate[] = [
  update({
    title: "九点半以前不开会",
    path: energy.path,
    entry_id: "P12",
    time: ago({ minutes: 40 }),
    summary: "从「九点」改到「九点半」，并补上孩子送园的日子。",
    source: "聊天「帮我看看今天的安排」",
    status: "主人说过",
    unread: true,
    quote: "九点半以前别给我排会，我要先把最难的那件事做掉。周二周四要送孩子，十点再说。",
    diff: [
      {
        t: "x",
        s: "",
        h: ["# 作息与精力", "", "上午清醒，午后两点最困。", "重要的事排在上午。", "", "## 上午"],
      },
      line(" P12 上午的会"),
      line("-九点以前不开会。"),
      line("+九点半以前不开会。"),
      line("+周二、周四送孩子，十点以后再排。"),
      line(" 重要的事在上午。"),
      line("-周一早上可以排评审。"),
      line("+周一早上尽量不排评审。"),
      { t: "x", s: "", h: ["", "## 下午", "两点最困。"] },
      line(" C03 每周三晚上跑步"),
    ],
  }),
  update({
    title: "快递一律放门口的柜子",
    path: "external/daily/出行与天气.md",
    entry_id: "F21",
    summary: "三次代收里有三次都放在那儿。",
    action: "new",
    status: "推断",
    unread: true,
    diff: [line("+## F21 快递放门口的柜子"), line("+三次代收，三次都在那儿。")],
  }),
  update({
    title: "十二月的开销",
    path: figures.path,
    app: apps.ledger.title,
    summary: "多了 6 笔，合计 1,284 元。",
    source: "账单邮件",
    status: "整段文件",
    unread: true,
    diff: [
      line(" # 口径"),
      line("-销售额含退货。"),
      line("+销售额不含退货，去年三月定的。"),
      line(" 每周一早上更新。"),
    ],
  }),
  update({
    title: "每周三晚上跑步",
    path: energy.path,
    entry_id: "C03",
    author: "owner",
    summary: "从周四改到周三。",
    source: "自己改的",
    status: "主人确认",
    diff: [line("-每周四晚上跑五公里。"), line("+每周三晚上跑五公里。")],
  }),
  update({
    title: "不吃香菜",
    path: "external/daily/一周吃什么.md",
    entry_id: "P08",
    action: "new",
    status: "主人推翻过",
    summary: "点菜时两次划掉了香菜。",
    rejectable: false,
    diff: [line("+不吃香菜。")],
  }),
  update({
    title: "常坐的三趟早班车",
    path: "external/daily/出行与天气.md",
    entry_id: "F18",
    action: "mrg",
    status: "已被替代",
    summary: "三条合成一条。",
    diff: [
      line("-坐 7:40 的车。"),
      line("-坐 7:52 的车。"),
      line("-坐 8:05 的车。"),
      line("+7:40 到 8:05 之间的三趟都行。"),
    ],
  }),
  update({
    title: "林晚",
    path: lin.path,
    action: "del",
    status: "整段文件",
    summary: "旧的地址删掉了。",
    diff: [line("-住在江对岸。")],
  }),
  ...Array.from({ length: 26 }, (_, i) =>
    update({
      title: ["说到做到", "麻烦别人之前先自己试一次", "周末出门前先看天气，下雨就改去室内的地方"][i % 3]!,
      path: values.path,
      entry_id: `P${40 + i}`,
      time: ago({ days: 2 + i * 3 }),
      summary: "又一次得到印证。",
      diff: [line(` P${40 + i}`), line("+又一次得到印证。")],
    }),
  ),
];

const unread = () => updates.filter((item) => item.unread).length;

get("/api/wiki/updates", ({ query }) => {
  const limit = Number(query.get("limit")) || 10;
  const from = query.get("before") ? updates.findIndex(({ id }) => id === query.get("before")) + 1 : 0;
  const items = updates.slice(from, from + limit);
  return { items, unread: unread(), next: from + limit < updates.length ? items.at(-1)!.id : "" };
});

post("/api/wiki/updates/read", ({ body }) => {
  const { ids, all } = fields(body, {}, { ids: [] as string[], all: false });
  for (const item of updates) if (all || ids.includes(item.id)) item.unread = false;
  return { unread: unread() };
});

function learn(change: Parameters<typeof update>[0]): void {
  updates.unshift({ ...update(change), id: newId("u"), time: new Date(now()).toISOString() });
}

post("/api/wiki/entries/op", ({ body }) => {
  const { id, reason } = fields(body, { id: "" }, { action: "", reason: "" });
  const wrong = known(
    updates.find(({ entry_id }) => entry_id === id),
    "没有这一条",
  );
  if (wrong.status === "主人推翻过") throw refuse(409, "这条已经推翻过了");
  for (const item of updates) if (item.entry_id === id) item.rejectable = false;
  write(wrong.path, (content) => `${content}\n~~${wrong.title}~~\n`);
  learn({
    ...wrong,
    author: "owner",
    status: "主人推翻过",
    unread: false,
    rejectable: false,
    summary: reason || "主人说这条记错了。",
  });
});

post("/api/wiki/updates/revert", ({ body }) => {
  const { undo } = fields(body, { patch: { undo: 0 } }).patch;
  const item = known(
    updates.find(({ patch }) => (patch as { undo: number }).undo === undo),
    "改动已经不在了",
  );
  write(item.path, (content) =>
    item.diff.reduce((text, { t, s }) => (t === "a" ? text.replace(`${s}\n`, "") : text), content),
  );
  updates.splice(updates.indexOf(item), 1);
});

const LEARNT = ["喝咖啡不加糖", "周五下午不约会议", "车停地下二层", "给妈妈打电话在晚饭后"];
const learnNext = (i = 0) => {
  const title = LEARNT[i % LEARNT.length]!;
  learn({
    title,
    path: energy.path,
    entry_id: `F${60 + i}`,
    action: "new",
    unread: true,
    summary: "聊天里提到的。",
    diff: [line(`+${title}。`)],
  });
};
const goOn = (i: number) =>
  after(240_000, () => {
    learnNext(i);
    goOn(i + 1);
  });
goOn(0);
onPlay("wiki.learn", ({ at = 0 }) => learnNext(at));
