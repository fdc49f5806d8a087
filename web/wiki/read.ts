// What the wiki's pages stand on. Only the tree is waited for; how well the Vozud knows its owner, and what is pinned, come
// beside it.

import { SCORES, type Scores } from "../chat/records";
import { api } from "../core/requests/daemon";
import { readSchema } from "../core/requests/schema";
import { fit, type Shaped } from "../core/shape";
import { WIKI_DOC } from "./records";
import { readTree, wiki } from "./state";

/** Reads schema and documents anew. */
export async function readWiki(): Promise<void> {
  await Promise.all([readTree(), readSchema()]);
  wiki.isKnown = true;
}

export const readDocument = async (path: string): Promise<Shaped<typeof WIKI_DOC>> =>
  fit(WIKI_DOC, await api(`/api/wiki/file?path=${encodeURIComponent(path)}`));

export async function readScores(): Promise<Scores> {
  wiki.scores = fit(SCORES, await api("/api/scores"));
  return wiki.scores;
}
