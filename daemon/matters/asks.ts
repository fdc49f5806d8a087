// The questions that are open. The text of an open question never changes: the Vozud closes it and asks anew.
//
//   matters.ask     {ask}      the Vozud asks; `ask` has fields of a question
//   matters.close   {id}       a question has passed, or was answered on another device

import type { Ask } from "../../web/matters/records";
import { matters, questions } from "../cast";
import { ago, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, get, post, refuse } from "../http";
import { known, newId } from "../lists";
import { except } from "./agency";
import { happened, items } from "./store";

const EMPTY: Omit<Ask, "id"> = {
  status: "open",
  reply: "say",
  say: "",
  title: "",
  to: "",
  to_label: "",
  channel: "",
  body: "",
  detail: "",
  at: "",
  source: { label: "", url: "", matter_id: "", matter_title: "" },
  matter_id: "",
  files: [],
  quick: [],
  options: [],
  because: "",
  cell: "",
  pending_id: "",
  grant: false,
};

const about = ({ id, title }: { id: string; title: string }) => ({
  source: { label: "", url: "", matter_id: id, matter_title: title },
});

const asks: Ask[] = [
  {
    ...EMPTY,
    ...about(matters.movers),
    id: questions.movers.id,
    reply: "choose",
    say: questions.movers.say,
    detail:
      "都能周六上午来：\n\n| 公司 | 人手 | 拆装空调 | 保险 |\n| --- | --- | --- | --- |\n| A 邻里 | 四个人 | **含** | 赔到 5,000 元 |\n| B 稳达 | 三个人 | 另算 200 元 | 没写 |\n| C 全包 | 五个人，代打包 | 含 | 赔到 20,000 元 |\n\n我倾向 A：陈屿上次用的就是他们。",
    at: ago({ minutes: 8 }),
    options: [
      { id: "A", label: "¥1,280 · 四个人，含拆装空调" },
      { id: "B", label: "¥1,060 · 三个人，空调另算 ¥200" },
      { id: "C", label: "¥1,650 · 五个人，全程代打包" },
    ],
  },
  {
    ...EMPTY,
    ...about(matters.phonePlan),
    id: questions.phonePlan.id,
    say: questions.phonePlan.say,
    detail: "38 元的流量 20 GB；59 元的多一张副卡。",
    at: ago({ hours: 4 }),
    quick: ["38 元的", "59 元的", "先不换，等她过年来的时候，我带她去营业厅当面问清楚了再定"],
  },
  {
    ...EMPTY,
    id: questions.letter.id,
    reply: "approve",
    say: questions.letter.say,
    to: "物业前台",
    channel: "mail",
    body: "您好，三号楼 402 的水表读数是 1186。上月多收的 32 元请退到原账户，谢谢。",
    at: ago({ hours: 1 }),
    source: { label: "主聊", url: "/#/chat", matter_id: "", matter_title: "" },
    because: "这封信发给外面的人",
    cell: "给物业回信",
    pending_id: "p1",
  },
];

onBlank(() => {
  asks.length = 0;
});

get("/api/asks", ({ query }) => {
  const ids = query.get("ids")?.split(",");
  const matter = query.get("matter");
  return {
    items: asks.filter(
      (ask) =>
        ask.status === "open" &&
        (!ids || ids.includes(ask.id)) &&
        (!matter || ask.source.matter_id === matter || ask.matter_id === matter),
    ),
  };
});

export const openAsks = (matter: string): Ask[] =>
  asks.filter(
    ({ status, source, matter_id }) => status === "open" && [source.matter_id, matter_id].includes(matter),
  );

export const isClosed = (id: string): boolean => asks.some((ask) => ask.id === id && ask.status === "closed");
const openAsk = (id: string): Ask | undefined => asks.find((ask) => ask.id === id && ask.status === "open");

/** Each question is settled once, whoever comes second. */
function close(id: string): Ask {
  const ask = openAsk(id);
  if (!ask) throw refuse(409, "这件事已经定过了");
  ask.status = "closed";
  return ask;
}

function goesOn({ source }: Ask, kind: string, text: string): void {
  const matter = items.find(({ id }) => id === source.matter_id);
  if (!matter) return;
  matter.status = "running";
  matter.line = "正在办：照你说的去办";
  happened(matter, kind, text);
}

let approvals = 0;

post("/api/asks/:id/answer", ({ params, body }) => {
  const { answer: text } = fields(body, { answer: "" });
  goesOn(close(params.id), "answer", text);
});

/** In the chat every sentence counts, also one that comes after its question was settled. */
export function answerInChat(id: string, text: string): void {
  if (openAsk(id)) goesOn(close(id), "answer", text);
}

post("/api/asks/:id/approve", ({ params, body }) => {
  const ask = close(params.id);
  const { body: text } = fields(body ?? {}, {}, { body: ask.body });
  goesOn(ask, "action", `发出：${text}`);
  return { ask_learn: ++approvals % 3 === 0 && !!ask.pending_id, cell: ask.cell };
});

/** The owner makes a rule of what they have decided. */
post("/api/agency/learn", ({ body }) => {
  const { pending_id, decide } = fields(body, { pending_id: "", decide: "" });
  const ask = known(
    asks.find((one) => one.pending_id === pending_id),
    "这件事已经不在了",
  );
  except(ask.cell, "send", decide, "owner_confirmed");
  return { text: ask.cell };
});

post("/api/asks/:id/reject", ({ params, body }) => {
  const { note } = fields(body ?? {}, {}, { note: "" });
  goesOn(close(params.id), "answer", note || "不发");
});

onPlay("matters.ask", ({ ask }: { ask: Partial<Ask> }) => {
  const id = ask.id ?? newId("q");
  asks.push({ ...EMPTY, at: stamp(), ...ask, id });
  return { id };
});
onPlay("matters.close", ({ id }: { id: string }) => void close(id));
