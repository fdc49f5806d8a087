// What the wiki's pages stand on, read together so that they wait for the daemon only once.

import { SCORES, type Scores } from "../chat/records";
import { api } from "../core/daemon";
import { loadSchema } from "../core/schema";
import { fit } from "../core/shape";
import { wpLoad } from "./pins";
import { WIKI_TREE } from "./records";
import { wiki } from "./state";

/** Reads schema, documents and pins anew, and gives the scores: on the phone nobody waits for those in vain. */
export async function readWiki(scores = api<unknown>("/api/scores")): Promise<Scores> {
  const [reply, read] = await Promise.all([api("/api/wiki/tree"), scores, loadSchema(), wpLoad()]);
  // An older daemon answers with the documents alone.
  const wrapped = typeof reply === "object" && reply !== null && "tree" in reply ? reply : { tree: reply };
  const { tree, node_visible } = fit(WIKI_TREE, wrapped);
  wiki._wikiTree = tree;
  wiki.node_visible = node_visible;
  return fit(SCORES, read);
}
