// The search palette, which looks everywhere. A feature says how to find what it keeps:
//
//   searchable("vozud", (text) => people.filter(({ name }) => contains(text, name)));

import { get, numberIn, phrase } from "./http";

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

const ITEMS_SHOWN = 10;

/** `updated_at` is the time that the date filter goes by; what has none isn't found by date. */
interface Found {
  updated_at?: string;
  [field: string]: unknown;
}

/** `isThen` tells whether the owner asks about that time. */
type Find = (text: string, isThen: (time: string) => boolean) => Found[];

const searches = new Map<Kind, Find>();

export function searchable(kind: Kind, find: Find): void {
  searches.set(kind, find);
}

export const contains = (text: string, where: string): boolean =>
  where.toLowerCase().includes(text.toLowerCase());

get("/api/search", ({ query }) => {
  const text = (query.get("q") ?? "").trim();
  const wanted = query.get("types");
  const since = numberIn(query, "since", 0);
  const until = numberIn(query, "until", 0);
  const isThen = (at: string): boolean => {
    const time = Date.parse(at);
    return !(since || until) || (time >= since && time <= (until || Infinity));
  };
  const kinds = Object.entries(KINDS) as [Kind, string][];
  const groups = kinds
    .filter(([type]) => text !== "" && (!wanted || wanted.split(",").includes(type)))
    .map(([type, label]) => {
      const found = (searches.get(type)?.(text, isThen) ?? []).filter((one) => isThen(one.updated_at ?? ""));
      return { type, label, total: found.length, items: found.slice(0, ITEMS_SHOWN) };
    });
  return { groups: groups.filter(({ total }) => total > 0) };
});
