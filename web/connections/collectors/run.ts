// The collectors as the daemon tells of them, and how a run has ended whose own answer got lost.

import { api } from "../../core/daemon";
import { whenOver } from "../../core/deed";
import { fit } from "../../core/shape";
import { collectorPath } from "./address";
import { learnNames } from "./names";
import {
  COLLECTOR_DETAIL,
  COLLECTORS,
  type CollectorDetail,
  type CollectorItem,
  type RefreshEntry,
} from "./records";

export async function readCollectors(): Promise<CollectorItem[]> {
  const { collectors } = fit(COLLECTORS, await api("/api/overview"));
  learnNames(collectors);
  return collectors;
}

/** By collector, when its newest run was that anybody has read of. */
const newest = new Map<string, string | undefined>();

export async function readCollector(id: string): Promise<CollectorDetail> {
  const detail = fit(COLLECTOR_DETAIL, await api(collectorPath(id)));
  learnNames([{ id, display_name: detail.config.display_name }]);
  newest.set(id, detail.history[0]?.time);
  return detail;
}

interface RunEnd {
  /** Nothing when it was stopped, or never began. */
  readonly run?: RefreshEntry;
  readonly hasBegun: boolean;
  readonly isEmpty: boolean;
}

/** Asked for before a run begins; what it returns waits for the end of that run, however long it takes. */
export function endOfNextRun(id: string): () => Promise<RunEnd> {
  const before = newest.get(id);
  let hasBegun = false;
  return () =>
    whenOver(async () => {
      const { collecting, history, lake } = await readCollector(id);
      hasBegun ||= collecting;
      const run = history[0]?.time === before ? undefined : history[0];
      return collecting ? undefined : { run, hasBegun, isEmpty: lake.events === 0 };
    });
}
