// On which of the owner's devices the Vozud is, and what is under way between them: a takeover, the rest of its data in the
// background, and a code for a new device. Everything here can break off at any stage and be tried again.
//
// Tests play
//   away            {pinned?, restart?, incomplete?}   the Vozud has gone to the phone. Its next takeover ends with a restart
//                   of the daemon, or leaves newer data behind
//   transfer.hold   {stage}   what moves stays at this stage, as far as the panel is told
//   transfer.break  {error}   whatever moves now has broken off

import type { AccountOp, BgSync, LastSync } from "../../web/account/records";
import { apps, devices } from "../cast";
import { after, ago, now, stamp } from "../clock";
import { onBlank, onPlay } from "../controls";
import { phrase, post, refuse } from "../http";
import { Job } from "../jobs";
import { onJoined } from "./join";
import { restart } from "./restart";
import { account, type Standing } from "./session";
import { progressOf, type Stage, TOTAL_BYTES } from "./transfer";

const TAKES_MS = 40_000;
const APPS_MS = 60_000;
const APPS_BYTES = 650_000_000;
const RESTARTS_AFTER_MS = 1000;

/** The owner may give it another name. */
export const here: { readonly id: string; name: string } = devices.study;
const phone = devices.phone;

export const place = {
  centre: here as { readonly id: string; readonly name: string },
  /** The Vozud stays on this device. */
  pinned: undefined as { readonly id: string; readonly name: string; readonly since: string } | undefined,
  lastSync: lastSync("takeover", phone.name, 9400, ago({ days: 3, hours: 2 })) as LastSync | undefined,
  incomplete: undefined as { reason: string; peer_name: string } | undefined,
};

/** What the next takeover comes to. */
let next = { restart: false, incomplete: false };

let op: AccountOp | undefined;
let opJob: Job | undefined;
let bg: BgSync | undefined;
let bgJob: Job | undefined;

export const isMoving = (): boolean => op?.state === "running";

interface Begun {
  /** What became of it. */
  readonly end: () => Partial<AccountOp>;
  /** Nothing moves yet, so there is nothing to measure. */
  readonly waits?: boolean;
  readonly more?: Partial<AccountOp>;
}
let waits = false;
let held: Stage | undefined;

/** Begins the one operation that a device has at a time. */
export function begin(kind: string, ms: number, { end, waits: isWaiting = false, more }: Begun): void {
  if (isMoving()) throw refuse(409, "另一个操作还没结束");
  op = { kind, state: "running", detail: "", started_at: stamp(), ...more };
  waits = isWaiting;
  held = undefined;
  opJob = new Job(ms, () => finish({ state: "done", ...end() }));
}

export function finish(end: Partial<AccountOp>): void {
  opJob?.stop();
  opJob = undefined;
  if (op) op = { ...op, ...end, ended_at: stamp() };
}

/** As the panel is told. */
export function opNow(): AccountOp | undefined {
  return op && opJob && !waits ? { ...op, progress: progressOf(opJob, held) } : op;
}

export function backgroundNow(): BgSync | undefined {
  if (!bg || !bgJob) return bg;
  const names = Object.values(apps).map(({ title }) => title);
  return {
    ...bg,
    received_bytes: Math.round(bgJob.progress * APPS_BYTES),
    total_bytes: APPS_BYTES,
    apps_done: bgJob.soFar(names).length - 1,
    apps_total: names.length,
    current: bgJob.soFar(names).at(-1),
  };
}

function beginBackground(): void {
  bg = { state: "receiving", started_at: stamp(), transport: "lan" };
  bgJob = new Job(APPS_MS, () => {
    bgJob = undefined;
    bg = { ...bg!, state: "done" };
  });
}

function lastSync(direction: string, from: string, duration_ms: number, at = stamp()): LastSync {
  const part = (path: string, label: string, files: number, bytes: number, came = bytes) => ({
    ...{ path, label, files, bytes, pending: false },
    transferred_files: came > 0 ? Math.ceil(files / 4) : 0,
    transferred_bytes: came,
    reused_files: came > 0 ? files - Math.ceil(files / 4) : files,
    reused_bytes: bytes - came,
  });
  const categories = [
    part("wiki", phrase("Wiki"), 812, 24_000_000, 3_100_000),
    part("messages", phrase("对话"), 1640, 160_000_000, 41_000_000),
    part("matters", phrase("事项"), 96, 4_200_000, 0),
    { ...part("apps", phrase("应用"), 3600, APPS_BYTES), pending: true },
  ];
  return { at, direction, from: { name: from }, duration_ms, categories };
}

/** Everything has come: the Vozud is here now, and the data of its apps follows. */
function arrive(from: string): Partial<AccountOp> {
  const ms = now() - Date.parse(op!.started_at!);
  place.centre = here;
  place.pinned = place.pinned && { ...here, since: stamp() };
  place.lastSync = lastSync("takeover", from, ms);
  place.incomplete = next.incomplete ? { reason: "那台设备中途离线了", peer_name: from } : undefined;
  const restarts = next.restart;
  next = { restart: false, incomplete: false };
  if (restarts) after(RESTARTS_AFTER_MS, restart);
  else beginBackground();
  return { restart: restarts };
}

const takeOver = (): void => {
  const from = place.centre.name;
  begin("activate", TAKES_MS, { end: () => arrive(from), more: { transport: "lan" } });
};

post("/api/account/activate", () => {
  const { pinned } = place;
  if (pinned && pinned.id !== here.id)
    return { mode: "connect_center", center: { url: "", name: pinned.name }, center_session: "" };
  // Whoever signs in twice, or where the Vozud is already, has nothing to begin.
  if (place.centre !== here && !isMoving()) takeOver();
});

post("/api/account/cloud-restore", () => {
  place.pinned = undefined;
  if (!isMoving()) takeOver();
});

post("/api/account/sync/retry", () => {
  if (bg?.state === "failed") return beginBackground();
  begin("resync", TAKES_MS, {
    end() {
      place.incomplete = undefined;
      return {};
    },
  });
});

function leave(to: { id: string; name: string }): void {
  finish({});
  bgJob?.stop();
  op = bg = bgJob = undefined;
  place.centre = to;
}

onPlay("away", ({ pinned = false, ...ends }: { pinned?: boolean } & Partial<typeof next>) => {
  leave(phone);
  place.pinned = pinned ? { ...phone, since: stamp() } : undefined;
  next = { restart: false, incomplete: false, ...ends };
});
onPlay("transfer.hold", ({ stage }: { stage: Stage }) => {
  held = stage;
});
onPlay("transfer.break", ({ error = "" }: { error?: string }) => {
  if (isMoving()) return finish({ state: "failed", error });
  bgJob?.stop();
  bgJob = undefined;
  if (bg) bg = { ...bg, state: "failed", error };
});
onBlank(() => {
  leave(here);
  place.pinned = place.lastSync = place.incomplete = undefined;
});
// The Vozud has been copied here and goes on running where it was, until the owner signs in.
onJoined(() => {
  leave(phone);
  place.lastSync = lastSync("join", phone.name, TOTAL_BYTES / 10_000);
});

/** What whoever signs in is told. A takeover that runs brings the Vozud here by itself. */
account.standing = (): Partial<Standing> => {
  const isHere = place.centre === here;
  const isPinned = place.pinned && { here: place.pinned.id === here.id };
  const isComing = op?.kind === "activate" && isMoving();
  return {
    center_here: isHere,
    pinned: isPinned,
    frozen: isHere || isPinned || isComing ? undefined : { active_name: place.centre.name },
  };
};
