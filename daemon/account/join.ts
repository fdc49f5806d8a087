// Joining: this device fetches the Vozud from another one of the owner's, which shows six digits for it, and restarts. Here
// the phone shows them, and takes any but six zeros.
//
// Tests play
//   join.break {state, error?}   the running join has "expired" or "failed"

import type { JoinStatus } from "../../web/account/join/records";
import { devices, owner } from "../cast";
import { after } from "../clock";
import { onBlank, onPlay } from "../controls";
import { fields, get, post, refuse } from "../http";
import { Job } from "../jobs";
import { restart } from "./restart";
import { endSessions } from "./session";

const JOINS_MS = 40_000;
/** So long it says that it is done, for whoever follows it. */
const RESTARTS_AFTER_MS = 3000;
const TOTAL_BYTES = 684_000_000;
const FILES = [
  "wiki/people.md",
  "wiki/health.md",
  "messages/2026.db",
  "memory/long-term.db",
  "photos/index.db",
];
/** How far it is when each stage begins; the last two are one for the page. */
const STAGES = [
  { from: 0, state: "waiting", stage: "handshake" },
  { from: 0.1, state: "receiving", stage: "receiving" },
  { from: 0.8, state: "importing", stage: "importing" },
] as const;

/** What the Vozud that comes from there calls its owner. */
const { name } = owner;

let job: Job | undefined;
/** How the last one ended, until there is another or the daemon restarts. */
let ended: Pick<JoinStatus, "state" | "error"> | undefined;

const joined = new Set<(from: string) => void>();

/** Runs when the Vozud has come here from another device, just before the restart. */
export function onJoined(heard: (from: string) => void): void {
  joined.add(heard);
}

function end(): void {
  job?.stop();
  job = undefined;
  ended = undefined;
}
onBlank(end);
onPlay("join.break", ({ state, error = "" }: { state: "expired" | "failed"; error?: string }) => {
  end();
  ended = { state, error };
});

function arrive(): void {
  end();
  ended = { state: "done", error: "" };
  after(RESTARTS_AFTER_MS, () => {
    end();
    owner.name ||= name;
    for (const heard of joined) heard(devices.phone.name);
    endSessions();
    restart();
  });
}

function status(): JoinStatus {
  const nothing = { from: { name: "" }, progress: undefined, received_bytes: 0, total_bytes: 0, error: "" };
  if (!job) return { ...nothing, state: "idle", ...ended };
  const { progress } = job;
  const { state, stage } = STAGES.findLast(({ from }) => progress >= from)!;
  const received = Math.min(1, Math.max(0, (progress - 0.1) / 0.7));
  return {
    ...nothing,
    state,
    from: { name: devices.phone.name },
    progress: {
      stage,
      file: job.soFar(FILES).at(-1),
      received_bytes: Math.round(received * TOTAL_BYTES),
      total_bytes: TOTAL_BYTES,
      files_total: 3120,
      reused_files: 0,
      pack_files: 3120,
    },
  };
}

get("/api/account/join/status", status);

post("/api/account/join/start", ({ body }): JoinStatus => {
  const { code } = fields(body, { code: "" });
  if (!/^\d{6}$/.test(code) || Number(code) === 0) throw refuse(400, "配对码不对，看看那台设备上现在的码");
  if (!job && ended?.state !== "done") {
    end();
    job = new Job(JOINS_MS, arrive);
  }
  return status();
});

post("/api/account/join/cancel", () => {
  // What has arrived can't be called off.
  if (ended?.state !== "done") end();
});
