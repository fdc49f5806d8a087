// The collectors as the daemon tells of them, and how a run has ended whose own answer got lost.

import { once } from "../../core/asking";
import { api } from "../../core/requests/daemon";
import { type Found, hasBecome, type Look, whenOver } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { collectorPath } from "./address";
import { areAppsKnown, learnApps, learnNames } from "./names";
import {
  COLLECTOR_DETAIL,
  COLLECTORS,
  type CollectorDetail,
  type CollectorItem,
  type RefreshEntry,
} from "./records";

export async function readCollectors(): Promise<CollectorItem[]> {
  const { collectors, apps } = fit(COLLECTORS, await api("/api/overview"));
  learnNames(collectors);
  learnApps(apps);
  return collectors;
}

const SOON_MS = 1000;

/** The page of a collector that opens first doesn't know yet what its apps are called, and doesn't wait long for that. */
const learnOnce = once(() => readCollectors().catch(() => []));
const appNames = (): Promise<unknown> | true =>
  areAppsKnown() || Promise.race([learnOnce(), new Promise((over) => setTimeout(over, SOON_MS))]);

/** As they were read last. */
const known = new Map<string, CollectorDetail>();

export async function readCollector(id: string): Promise<CollectorDetail> {
  const [answer] = await Promise.all([api(collectorPath(id)), appNames()]);
  const detail = fit(COLLECTOR_DETAIL, answer);
  learnNames([{ id, display_name: detail.config.display_name }]);
  known.set(id, detail);
  return detail;
}

interface RunEnd {
  /** Nothing when it was stopped, or never began. */
  readonly run?: RefreshEntry;
  readonly hasBegun: boolean;
  readonly isEmpty: boolean;
}

/** Waits for the end of the run that is to begin now, however long it takes; `outcome` says what that means. */
export function endOfNextRun<T>(id: string, outcome: (end: RunEnd) => Found<T>): Look<T> {
  const before = known.get(id);
  let hasBegun = before?.collecting === true;
  const endIn = ({ collecting, history, lake }: CollectorDetail): RunEnd => {
    hasBegun ||= collecting;
    const run = history[0]?.time === before?.history[0]?.time ? undefined : history[0];
    return { run, hasBegun, isEmpty: lake.events === 0 };
  };
  const end = () =>
    whenOver(async () => {
      const now = await readCollector(id);
      const end = endIn(now);
      return now.collecting ? undefined : end;
    }, Number.POSITIVE_INFINITY);
  return hasBecome(before && endIn(before), end, outcome);
}
