// What the Vozud knows of its owner: the dimensions of it and how well it knows each, the pages, and their history.

import type { Scores } from "../web/chat/records";
import type { Schema } from "../web/core/schema";
import { pages, runs } from "./cast";
import { ago } from "./clock";
import { get } from "./http";
import { searchable, titled } from "./search";

/** What there is to know about somebody, and how well the Vozud knows it. */
const DIMENSIONS = {
  internal: {
    name: "内在",
    children: {
      worldview: ["世界观", 62],
      values: ["价值观", 55],
      personality: ["性格", 48],
      thinking: ["思维方式", 41],
      emotions: ["情绪", 23],
      goals: ["目标", 37],
      abilities: ["能力", 58],
    },
  },
  external: {
    name: "外在",
    children: {
      identity: ["身份", 80],
      relationships: ["人际关系", 52],
      work: ["工作", 71],
      daily: ["日常生活", 34],
      health: ["健康", 12],
      possessions: ["财产", 0],
    },
  },
} as const satisfies Record<string, { name: string; children: Record<string, readonly [string, number]> }>;

const dimensions = Object.values(DIMENSIONS).flatMap((group) => Object.entries(group.children));

get("/api/schema", (): Schema => {
  const groups = Object.entries(DIMENSIONS).map(([id, { name, children }]) => {
    return { id, name, type: "group", children: Object.keys(children) };
  });
  const leaves = dimensions.map(([id, [name]]) => ({ id, name, type: "dimension", children: [] }));
  return { version: 1, nodes: [...groups, ...leaves] };
});

get("/api/scores", (): Scores => {
  const average = (scores: number[]) =>
    Math.round(scores.reduce((sum, score) => sum + score, 0) / scores.length);
  const under = (group: keyof typeof DIMENSIONS) =>
    average(Object.values(DIMENSIONS[group].children).map(([, score]) => score));
  const scores = Object.fromEntries(dimensions.map(([id, [, score]]) => [id, score]));
  return {
    total: average(Object.values(scores)),
    internal: under("internal"),
    external: under("external"),
    dimensions: scores,
  };
});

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

searchable("wiki", titled(Object.values(pages).map(({ path, ...page }) => ({ id: path, ...page }))));
