// How far a transfer between two devices is, as the panel is told.

import type { SyncProgressRec } from "../../web/account/records";
import type { Job } from "../jobs";

/** How much of its time has passed when each stage begins. */
const STAGES = [
  [0, "handshake"],
  [0.06, "manifest"],
  [0.12, "need"],
  [0.18, "receiving"],
  [0.86, "assembling"],
  [0.93, "importing"],
] as const;
const MOVES_FROM = 0.18;
const MOVES_UNTIL = 0.86;

const FILES = [
  "wiki/external/people.md",
  "messages/2026.db",
  "matters/open.json",
  "memory/long-term.db",
  "settings/panel.json",
];

export const TOTAL_BYTES = 214_000_000;

export type Stage = (typeof STAGES)[number][1];

/** Somewhere in the middle of a stage. */
function middleOf(stage: Stage): number {
  const place = STAGES.findIndex(([, name]) => name === stage);
  return (STAGES[place]![0] + (STAGES[place + 1]?.[0] ?? 1)) / 2;
}

/** Tests may hold it at a stage. */
export function progressOf(job: Job, held?: Stage): SyncProgressRec {
  const progress = held ? middleOf(held) : job.progress;
  const moved = Math.min(1, Math.max(0, (progress - MOVES_FROM) / (MOVES_UNTIL - MOVES_FROM)));
  return {
    stage: STAGES.findLast(([from]) => progress >= from)![1],
    file: job.soFar(FILES).at(-1),
    received_bytes: Math.round(moved * TOTAL_BYTES),
    total_bytes: TOTAL_BYTES,
    files_total: 412,
    reused_files: 2708,
    pack_files: 3120,
    transport: "lan",
  };
}
