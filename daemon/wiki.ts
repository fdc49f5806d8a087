// What the Vozud knows of its owner: the schema of it, the documents, what changes in them, and their history.

import { pages, runs } from "./cast";
import { ago } from "./clock";
import { get } from "./http";
import "./wiki/documents";
import "./wiki/pins";
import "./wiki/schema";
import "./wiki/updates";

/** A revision carries the whole file, each line with its sign. */
const HISTORY = new Map([
  [
    pages.figures.path,
    [
      {
        hash: "9c41e7a",
        time: ago({ days: 1 }),
        message: `run ${runs.agenda.id}`,
        lines: [
          " # 口径",
          " ",
          "-销售额含退货。",
          "+销售额不含退货，去年三月定的。",
          " ",
          " 每周一早上更新。",
        ],
      },
      {
        hash: "5b02d1f",
        time: ago({ days: 40 }),
        message: "手动修改：写上更新时间",
        lines: [" # 口径", " ", " 销售额含退货。", "+", "+每周一早上更新。"],
      },
      {
        hash: "17fe330",
        time: ago({ days: 210 }),
        message: "新建",
        lines: ["+# 口径", "+", "+销售额含退货。"],
      },
    ],
  ],
  [
    pages.lin.path,
    [
      {
        hash: "9c41e7a",
        time: ago({ days: 1 }),
        message: `run ${runs.agenda.id}`,
        lines: [" # 林晚", " ", " 喜欢看展。", "+周末下午有空，不吃香菜。"],
      },
    ],
  ],
]);

const diffOf = (path: string, lines: readonly string[]): string =>
  [`diff --git a/${path} b/${path}`, "index 3b18e51..9c41e7a 100644", `--- a/${path}`, `+++ b/${path}`]
    .concat(`@@ -1,${lines.length} +1,${lines.length} @@`, lines, "")
    .join("\n");

get("/api/wiki/history", ({ query }) =>
  (HISTORY.get(query.get("path") ?? "") ?? []).map(({ hash, time, message }) => ({ hash, time, message })),
);

get("/api/wiki/filediff", ({ query }) => {
  const path = query.get("path") ?? "";
  const revision = HISTORY.get(path)?.find(({ hash }) => hash === query.get("commit"));
  return { diff: revision ? diffOf(path, revision.lines) : "" };
});

/** Everything that a run of an app has written into the wiki. */
export const writtenBy = (run: string): string =>
  [...HISTORY]
    .flatMap(([path, revisions]) =>
      revisions.filter(({ message }) => message === `run ${run}`).map(({ lines }) => diffOf(path, lines)),
    )
    .join("");
