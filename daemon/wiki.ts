// What the Vozud knows of its owner: the schema of it, the documents, what changes in them, and their history.

import type { Scores } from "../web/chat/records";
import { get } from "./http";
import { documents } from "./wiki/documents";
import { diffOf, revisionsOf } from "./wiki/history";
import "./wiki/pins";
import { DIMENSIONS, isBelow } from "./wiki/schema";
import "./wiki/updates";

export { writtenBy } from "./wiki/history";

/**
 * Answers for the history of a document and for the scores of the schema's dimensions. A revision
 * is known by its place in what revisionsOf() gives, written as "r0", "r1" and so on, and the diff
 * route turns that back into an index. Scores are worked out on each request from how many
 * documents are left below a dimension, compared with the count taken when the module loaded.
 */
const historyOf = (query: URLSearchParams) => {
  const document = documents.find(({ path }) => path === query.get("path"));
  return document ? revisionsOf(document) : [];
};

// The hash is given before the list is turned round, so it still names the place that the diff
// route looks up.
get("/api/wiki/history", ({ query }) =>
  historyOf(query)
    .map(({ time, message }, i) => ({ hash: `r${i}`, time, message }))
    .reverse(),
);

get("/api/wiki/filediff", ({ query }) => {
  // "r2" becomes 2. Without a commit this is NaN, no revision is found there, and the diff is
  // empty.
  const at = Number(query.get("commit")?.slice(1));
  const history = historyOf(query);
  return { diff: history[at] ? diffOf(query.get("path") ?? "", history, at) : "" };
});

const documentsBelow = (dimension: string) => documents.filter(({ id }) => isBelow(id, dimension)).length;
const atFirst = new Map(Object.keys(DIMENSIONS).map((id) => [id, documentsBelow(id)]));

/** Whatever the owner deletes, the Vozud knows them less well. */
function scoreOf(id: string): number {
  const [, , score] = DIMENSIONS[id]!;
  const before = atFirst.get(id)!;
  // With a score of 80 and three of four documents left, this gives 60. The minimum keeps
  // documents added later from lifting a score above its start, and a dimension that had none at
  // first keeps its score, which also avoids dividing by zero.
  return before ? Math.round((score * Math.min(before, documentsBelow(id))) / before) : score;
}

get("/api/scores", (): Scores => {
  const dimensions = Object.fromEntries(Object.keys(DIMENSIONS).map((id) => [id, scoreOf(id)]));
  const average = (ids: string[]) =>
    Math.round(ids.reduce((sum, id) => sum + dimensions[id]!, 0) / ids.length);
  const under = (group: string) => average(Object.keys(DIMENSIONS).filter((id) => isBelow(id, group)));
  return {
    total: average(Object.keys(DIMENSIONS)),
    internal: under("internal"),
    external: under("external"),
    dimensions,
  };
});
