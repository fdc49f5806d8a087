// Two searches: the chat list's, which looks into every conversation, and the palette's, which looks everywhere.

import type { CHAT_HITS, SessionRow } from "../../web/chat/records";
import type { Shaped } from "../../web/core/shape";
import { ago } from "../clock";
import { get, numberIn, phrase } from "../http";
import { agents, currentOf } from "./agents";
import { isPicture } from "./attachments";
import { network } from "./friends";
import { groups } from "./groups";
import { conversationOf, history } from "./history";
import { sessionId, sessionRows, VOZUD_NAME } from "./sessions";

const HITS_SHOWN = 3;
const ITEMS_SHOWN = 10;

interface Hit {
  message_id: string;
  snippet: string;
  ts: string;
}

/** The messages of a conversation that contain the text, the latest first. */
function hitsIn<Message extends { ts: string; body: string; recalled?: boolean }>(
  messages: readonly Message[],
  text: string,
  idOf: (message: Message, index: number) => string,
): Hit[] {
  return messages
    .flatMap((message, index) => {
      const snippet = message.recalled ? "" : around(message.body, text);
      return snippet ? [{ message_id: idOf(message, index), snippet, ts: message.ts }] : [];
    })
    .reverse();
}

/** The text with a little of what stands before and behind it; nothing when it isn't there. */
function around(body: string, text: string): string {
  if (!contains(text, body)) return "";
  const plain = body.replace(/[*#`>|\s]+/g, " ");
  const at = plain.toLowerCase().indexOf(text.toLowerCase());
  const from = Math.max(0, at - 12);
  const to = at + text.length + 40;
  return `${from > 0 ? "…" : ""}${plain.slice(from, to).trim()}${to < plain.length ? "…" : ""}`;
}

get("/api/a2a/search", ({ query }): Shaped<typeof CHAT_HITS> => {
  const text = (query.get("q") ?? "").trim();
  if (!text) return { results: [] };
  const own = hitsIn(conversationOf("")!.messages, text, (_message, i) => `__vozud__-${i}`);
  const conversations = [
    { peer: "__vozud__", note: VOZUD_NAME, hits: own },
    ...agents.map((agent) => ({
      peer: `ag_${agent.name}`,
      note: agent.name,
      hits: hitsIn(currentOf(agent).messages, text, ({ ts }) => `ag-${Date.parse(ts)}`),
    })),
    ...network.people.map(({ fingerprint, note, messages }) => ({
      peer: fingerprint,
      note,
      hits: hitsIn(messages, text, ({ id }) => id),
    })),
    ...groups.map(({ gid, name, messages }) => ({
      peer: `g_${gid}`,
      note: name,
      hits: hitsIn(messages, text, ({ id }) => id),
    })),
  ];
  const results = conversations
    .filter(({ hits }) => hits.length > 0)
    .map(({ hits, ...whose }) => ({ ...whose, hit_count: hits.length, hits: hits.slice(0, HITS_SHOWN) }));
  return { results };
});

/** The kinds of things that the palette finds, in the order in which it shows them. */
const KINDS = {
  session: phrase("会话"),
  matter: phrase("事项"),
  wiki: "Wiki",
  vozud: phrase("分身"),
  file: phrase("文件"),
  media: phrase("图片与视频"),
  connector: phrase("连接"),
};
type Kind = keyof typeof KINDS;

/** `updated_at` is the time that the date filter goes by; what has none isn't found by date. */
interface Found {
  updated_at?: string;
  [field: string]: unknown;
}

const searches = new Map<Kind, (text: string) => Found[]>();

/** Says how to find a kind of thing. The feature that keeps it does so, and replaces the samples below. */
export function searchable(kind: Kind, find: (text: string) => Found[]): void {
  searches.set(kind, find);
}

get("/api/search", ({ query }) => {
  const text = (query.get("q") ?? "").trim();
  const wanted = query.get("types");
  const since = numberIn(query, "since", 0);
  const until = numberIn(query, "until", 0);
  const inTime = ({ updated_at = "" }: Found): boolean => {
    const time = Date.parse(updated_at);
    return !(since || until) || (time >= since && time <= (until || Infinity));
  };
  const kinds = Object.entries(KINDS) as [Kind, string][];
  const groups = kinds
    .filter(([type]) => text !== "" && (!wanted || wanted.split(",").includes(type)))
    .map(([type, label]) => {
      const found = (searches.get(type)?.(text) ?? []).filter(inTime);
      return { type, label, total: found.length, items: found.slice(0, ITEMS_SHOWN) };
    });
  return { groups: groups.filter(({ total }) => total > 0) };
});

const contains = (text: string, where: string): boolean => where.toLowerCase().includes(text.toLowerCase());

/** A message of the Vozud's or a named agent's conversations, as a search sees it. */
interface Spoken {
  ts: string;
  dir: string;
  body: string;
  attachments: readonly string[];
}

const namesOf = (files: readonly { name: string }[] = []): string[] => files.map(({ name }) => name);

function segments(): (SessionRow & { messages: readonly Spoken[] })[] {
  const spoken = new Map<string, Spoken[]>();
  for (const { id, messages } of history.own) {
    const said = messages.map(({ images, files, ...message }) => {
      return { ...message, attachments: [...namesOf(images), ...namesOf(files)] };
    });
    spoken.set(sessionId(id), said);
  }
  for (const agent of agents) {
    for (const { id, messages } of agent.segments) {
      const said = messages.map(({ ts, role, body, files }) => {
        return { ts, dir: role === "owner" ? "in" : "out", body, attachments: namesOf(files) };
      });
      spoken.set(sessionId(id, agent), said);
    }
  }
  return sessionRows().map((row) => ({ ...row, messages: spoken.get(row.id)! }));
}

searchable("session", (text) =>
  segments().flatMap(({ messages, ...segment }) => {
    const hits = messages.flatMap(({ ts, dir, body }, index) => {
      const snippet = around(body, text);
      return snippet ? [{ dir, snippet, index, ts: Date.parse(ts) }] : [];
    });
    if (hits.length === 0 && !contains(text, segment.title)) return [];
    return [{ ...segment, hit: hits.at(-1), hit_count: hits.length }];
  }),
);

/** Files, or pictures and videos, by their names. */
const attachments = (pictures: boolean) => (text: string) =>
  segments().flatMap(({ id, agent, title, messages }) =>
    messages.flatMap(({ ts, attachments }, index) =>
      attachments
        .filter((name) => isPicture(name) === pictures && contains(text, name))
        .map((name) => ({
          id,
          agent,
          title: name,
          media_kind: pictures ? "image" : "document",
          sub: `来自「${title}」`,
          updated_at: ts,
          hit: { index, ts: Date.parse(ts) },
        })),
    ),
  );

searchable("file", attachments(false));
searchable("media", attachments(true));

searchable("vozud", (text) =>
  [
    { agent: "__vozud__", name: VOZUD_NAME, title: VOZUD_NAME },
    ...agents.map(({ name }) => ({ agent: `ag_${name}`, name, title: name })),
    ...network.people.map(({ fingerprint, note }) => ({ agent: fingerprint, name: note, title: note })),
  ].filter(({ name }) => contains(text, name)),
);

const MATTERS = [
  ["m-phone-plan", "给妈妈换手机套餐", "两种合适，等你定一个"],
  ["m-checkup", "体检改到周五上午", "已经改好，带身份证"],
  ["m-page-4", "补上方案第 4 页的数据", "口径核过了，退货不算在内"],
] as const;

const PAGES = [
  ["external/people/林晚.md", "林晚", "喜欢看展，周末下午有空，不吃香菜"],
  ["external/work/口径.md", "口径", "销售额不含退货，去年三月定的"],
  ["internal/values.md", "价值观", "说到做到，麻烦别人之前先自己试一次"],
] as const;

const samples = (list: readonly (readonly [string, string, string])[]) => (text: string) =>
  list
    .filter(([, title, about]) => contains(text, title + about))
    .map(([id, title, snippet], i) => ({
      id,
      title,
      hit: { snippet },
      updated_at: ago({ days: 1 + i * 3 }),
    }));

searchable("matter", samples(MATTERS));
searchable("wiki", samples(PAGES));

searchable("connector", (text) =>
  [
    { title: "日历", sub: "connected" },
    { title: "邮箱", sub: "connected" },
    { title: "网盘", sub: "error" },
    { title: "记账本", sub: "catalog" },
  ].filter(({ title }) => contains(text, title)),
);
