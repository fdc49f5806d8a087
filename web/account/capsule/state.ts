// What the capsule has to tell, worked out from how the account stands.

import { SyncProgress } from "../progress";
import type { AccountOp, AccountStatus, BgSend, BgSync, SyncProgressRec } from "../records";
import { restart } from "./restart";

/** A failure that another try may mend: of the core data, of a takeover, of what follows in the background. */
export type Via = "core" | "activate" | "bg";

export type SyncPillState = { readonly text: string; readonly pct?: number } & (
  | { readonly kind: "restart" }
  | { readonly kind: "activate"; readonly op: AccountOp }
  | { readonly kind: "bg"; readonly bg: BgSync }
  | { readonly kind: "send"; readonly send: BgSend }
  | { readonly kind: "failed"; readonly via: Via; readonly err: string }
);

/** The operation that brings data here; a pairing code for another device is none. */
export const transferOf = ({ op }: AccountStatus): AccountOp | undefined =>
  op?.kind === "activate" || op?.kind === "resync" ? op : undefined;

/** The background sync, if there is one. */
export const backgroundOf = ({ bg_sync }: AccountStatus): BgSync | undefined =>
  bg_sync?.state ? bg_sync : undefined;

const WRITES = new Map([
  ["assembling", "数据已收到，正在整理"],
  ["importing", "数据已收到，正在写入本机"],
]);

function percentOf(progress: SyncProgressRec | undefined): number | undefined {
  const { stage = "" } = progress ?? {};
  if (WRITES.has(stage)) return 100;
  return stage === "" || stage === "receiving" ? SyncProgress.bgPct(progress) : undefined;
}

function running(op: AccountOp): SyncPillState {
  const writes = WRITES.get(op.progress?.stage ?? "");
  if (writes) return { kind: "activate", op, text: writes };
  const text = op.kind === "resync" ? "正在拉取最新数据" : "正在同步数据";
  return { kind: "activate", op, text, pct: percentOf(op.progress) };
}

/** Nothing when there is nothing to tell. */
export function syncIndicatorState(status: AccountStatus | undefined): SyncPillState | undefined {
  if (restart.isAwaited) return { kind: "restart", text: "正在重启…" };
  if (!status) return undefined;
  const op = transferOf(status);
  const bg = backgroundOf(status);
  const { core_incomplete: core, bg_send: send } = status;
  const hasFailed = op?.state === "failed";

  if (op?.state === "running") return running(op);
  if (core) {
    const err = (hasFailed && op.error) || core.reason;
    return { kind: "failed", via: "core", text: "最新数据没拉全", err };
  }
  if (hasFailed && op.kind === "activate")
    return { kind: "failed", via: "activate", text: "同步未完成", err: op.error ?? "" };
  if (bg?.state === "receiving" || bg?.state === "applying") {
    const text = bg.phase === "core" ? "数据同步中" : "应用数据同步中";
    return { kind: "bg", bg, text, pct: SyncProgress.bgPct(bg) };
  }
  if (bg?.state === "failed") return { kind: "failed", via: "bg", text: "同步未完成", err: bg.error ?? "" };
  if (send?.state === "sending")
    return { kind: "send", send, text: "正在同步数据", pct: percentOf(send.progress) };
  return undefined;
}

/** The device that the data comes from, as far as anybody knows. */
export function peerOf({ op, core_incomplete, frozen, last_sync, active, device }: AccountStatus): string {
  // A takeover that runs brings everything anew, wherever the last one has left something.
  const isAnew = op?.kind === "activate" && op.state === "running";
  const left = isAnew ? "" : core_incomplete?.peer_name;
  const other = active.device !== "" && active.device === device.id ? "" : active.name;
  return left || frozen?.active_name || last_sync?.from.name || other;
}
