// The line to the daemon may break without a word. Whoever notices that it lives again says so here: the browser, the relay that
// had found the owner's computer offline, or whoever gets an answer after others had got none (requests/daemon.ts). And whatever
// the line has cost listens here, so that it comes by itself.
//
// And it is narrow. A file that its owner has opened takes it, and what nobody waits for gives way.

import type { Stop } from "./page";

const waiting = new Set<() => unknown>();

/** Runs each time, until it is stopped. */
export function whenLineIsBack(run: () => unknown): Stop {
  waiting.add(run);
  return () => waiting.delete(run);
}

/** What is read only once is read again: it may not have come. */
export function readWhenBack(read: () => unknown): void {
  whenLineIsBack(read);
  read();
}

export function lineIsBack(): void {
  for (const run of [...waiting]) run();
}
globalThis.addEventListener?.("online", lineIsBack);

const takers = new Set<object>();
const others = new Set<(isTaken: boolean) => unknown>();

/** Hears when the line is taken, and when it is free again. */
export function whenLineIsTaken(hear: (isTaken: boolean) => unknown): void {
  others.add(hear);
}

/** Its owner waits for something large, until the returned function is called. */
export function takeLine(): Stop {
  const taker = {};
  const tell = () => {
    for (const hear of others) hear(takers.size > 0);
  };
  takers.add(taker);
  if (takers.size === 1) tell();
  return () => {
    if (takers.delete(taker) && takers.size === 0) tell();
  };
}
