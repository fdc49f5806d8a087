// How far each workflow of an app has read each of its sources. A run reads on to the end of the lake; one that is stopped
// leaves the rest for the next.

import type { Flow, ProgressRow } from "../../web/apps/detail/records";
import { apps, sources } from "../cast";
import { collectorNow } from "../connections/collectors";
import type { Job } from "../jobs";
import type { InstalledApp } from "./store";

interface Cursor {
  seq: number;
  /** The run that it was last moved by, and where that one began. */
  job?: Job;
  from: number;
}

const cursors = new Map<string, Cursor>();

/** What came in since, for whom the daemon has not got round to it yet. */
const BEHIND: Readonly<Record<string, number>> = {
  [`${apps.brief.name} ${sources.mail.id}`]: 2460,
  [`${apps.trails.name} ${sources.weather.id}`]: 31,
  [`${apps.invoices.name} ${sources.mail.id}`]: 212,
};

export const lakeOf = (source: string): number => collectorNow(source)?.events ?? 0;

function cursorOf(app: InstalledApp, flow: string, source: string): Cursor {
  const key = JSON.stringify([app.name, flow, source]);
  const known = cursors.get(key);
  if (known) return known;
  const seq = Math.max(0, lakeOf(source) - (BEHIND[`${app.name} ${source}`] ?? 0));
  const cursor = { seq, from: seq };
  cursors.set(key, cursor);
  return cursor;
}

/** Where the run under way, or the last one, has brought a cursor. */
function moved(app: InstalledApp, cursor: Cursor, end: number): number {
  const { job, runs } = app;
  if (!job) return cursor.seq;
  if (cursor.job !== job) Object.assign(cursor, { job, from: cursor.seq });
  if (job.running) cursor.seq = Math.floor(cursor.from + job.progress * Math.max(0, end - cursor.from));
  else if (runs[0]?.status === "completed") cursor.seq = Math.max(cursor.seq, end);
  return cursor.seq;
}

export const progressOf = (app: InstalledApp, flow: string): Flow["progress"] =>
  app.sources.map((collector): ProgressRow => {
    const lake_max = lakeOf(collector);
    const last_seq = Math.min(lake_max, moved(app, cursorOf(app, flow, collector), lake_max));
    return { collector, lake_max, last_seq };
  });

/** Puts a cursor somewhere else and returns where it was. */
export function moveCursor(app: InstalledApp, flow: string, source: string, seq: number): number {
  const cursor = cursorOf(app, flow, source);
  const before = moved(app, cursor, lakeOf(source));
  Object.assign(cursor, { seq, from: seq });
  return before;
}
