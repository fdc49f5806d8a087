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

const searches = new Map<Kind, (text: string) => Found[]>();

export function searchable(kind: Kind, find: (text: string) => Found[]): void {
  searches.set(kind, find);
}

export const contains = (text: string, where: string): boolean =>
  where.toLowerCase().includes(text.toLowerCase());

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
