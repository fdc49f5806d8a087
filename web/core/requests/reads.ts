// Who may ask the daemon next. A browser has six connections to it, and some are needed for scripts, pictures and what the owner
// does. So all reads stand in one queue:
//
// - What the owner waits for goes first, and what can wait (idle.ts) comes after it, two at a time.
// - Each part of the daemon, such as `/api/a2a`, takes three at a time, so one that doesn't answer leaves connections for others.
// - What pages have left behind gives way while there are more than three to read.

import type { need } from "../idle";
import { onPageEnd, type Stop } from "../page";

const AT_ONCE = 3;
const PATIENT_AT_ONCE = 2;
/** After so long a read counts as slow, and one whose page has gone as left behind. */
const LONG_MS = 3000;

interface Read {
  readonly part: string;
  readonly canWait: boolean;
  readonly leave: () => void;
  readonly giveUp: () => void;
  /** It has a connection. */
  isOut: boolean;
  /** Others that can wait needn't wait for it any more. */
  isSlow: boolean;
  isLeftBehind: boolean;
  leavePage: Stop;
  readonly clocks: ReturnType<typeof setTimeout>[];
}

/** Those without an answer, in the order in which they were asked for. */
const reads = new Set<Read>();

/** Another read takes its place in the queue. It leaves once `turn` has come, and calls `end` when it is over. */
export function queueUp(path: string, { canWait = false, isOver }: typeof need, giveUp: () => void) {
  let leave = () => {};
  const turn = new Promise<void>((goOn) => {
    leave = () => (isOver?.() ? giveUp() : goOn());
  });
  const part = path.split(/[/?]/, 3).join("/");
  const marks = { isOut: false, isSlow: false, isLeftBehind: false };
  const read: Read = { part, canWait, leave, giveUp, ...marks, leavePage: () => {}, clocks: [] };
  reads.add(read);
  if (!canWait) belongToPage(read);
  callNext();
  const end = () => {
    reads.delete(read);
    read.leavePage();
    for (const clock of read.clocks) clearTimeout(clock);
    callNext();
  };
  return { turn, end };
}

function markLater(read: Read, mark: "isSlow" | "isLeftBehind"): void {
  const clock = setTimeout(() => {
    read[mark] = true;
    callNext();
  }, LONG_MS);
  read.clocks.push(clock);
}

function belongToPage(read: Read): void {
  read.leavePage = onPageEnd(() => markLater(read, "isLeftBehind"));
}

function callNext(): void {
  // An address that doesn't answer would hold up the whole panel otherwise.
  const pressing = [...reads].filter(({ isOut, canWait }) => isOut || !canWait);
  const tooMany = Math.max(0, pressing.length - AT_ONCE);
  for (const read of pressing.filter(({ isLeftBehind }) => isLeftBehind).slice(0, tooMany)) {
    reads.delete(read);
    read.giveUp();
  }
  for (const canWait of [false, true])
    for (const read of reads)
      if (!read.isOut && read.canWait === canWait && hasRoom(read)) {
        read.isOut = true;
        read.leave();
        if (!canWait) continue;
        markLater(read, "isSlow");
        // Not before: what is around the pages waits while they change.
        belongToPage(read);
      }
}

function hasRoom({ part, canWait }: Read): boolean {
  const out = [...reads].filter(({ isOut }) => isOut);
  const inPart = out.filter((other) => other.part === part);
  const patient = out.filter((other) => other.canWait && !other.isSlow);
  return inPart.length < AT_ONCE && (!canWait || patient.length < PATIENT_AT_ONCE);
}
