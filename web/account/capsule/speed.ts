// How fast the data moves, estimated from one look at the account to the next.

import { SyncProgress } from "../progress";
import type { AccountStatus } from "../records";
import { transferOf } from "./state";

/** Looks closer together than this say little. */
const APART_MS = 400;

let last: { readonly bytes: number; readonly at: number } | undefined;
let bytesPerSecond = 0;

function movedBytes(status: AccountStatus): number | undefined {
  const { bg_sync, bg_send } = status;
  const sent = bg_send?.state === "sending" ? bg_send.progress?.received_bytes : undefined;
  const moved =
    (bg_sync?.state ? bg_sync.received_bytes : undefined) ??
    transferOf(status)?.progress?.received_bytes ??
    sent;
  return moved === undefined ? undefined : Number(moved) || 0;
}

export function feedSpeed(status: AccountStatus): void {
  const bytes = movedBytes(status);
  const at = Date.now();
  if (bytes === undefined || !last || bytes < last.bytes) {
    // Nothing moves, or another transfer has begun.
    last = bytes === undefined ? undefined : { bytes, at };
    bytesPerSecond = 0;
    return;
  }
  const ms = at - last.at;
  if (ms < APART_MS) return;
  const now = ((bytes - last.bytes) * 1000) / ms;
  bytesPerSecond = bytesPerSecond > 0 ? (bytesPerSecond + now) / 2 : now;
  last = { bytes, at };
}

/** The speed, and how much longer it takes; each only when there is something to say. */
export const speedParts = (moved: { received_bytes?: number; total_bytes?: number }): string[] =>
  [
    SyncProgress.fmtSpeed(bytesPerSecond),
    SyncProgress.etaText(moved.received_bytes, moved.total_bytes, bytesPerSecond),
  ].filter(Boolean);
