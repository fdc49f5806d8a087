// What the wiki's pages stand on, read together so that they wait for the daemon only once.

import { SCORES, type Scores } from "../chat/records";
import { api } from "../core/daemon";
import { loadSchema } from "../core/schema";
import { fit } from "../core/shape";
import { wpLoad } from "./pins";
import { readTree } from "./state";

/** Reads schema, documents and pins anew, and gives the scores: on the phone nobody waits for those in vain. */
export async function readWiki(scores = api<unknown>("/api/scores")): Promise<Scores> {
  const [read] = await Promise.all([scores, readTree(), loadSchema(), wpLoad()]);
  return fit(SCORES, read);
}
