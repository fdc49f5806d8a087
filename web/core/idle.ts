// How urgent things are. What the owner has asked for goes first; polls, badges, marks and what other pages will need can wait.

interface Need {
  readonly canWait?: boolean;
  /** Nobody is interested in it any more. */
  readonly isOver?: () => boolean;
}

/** How urgent is what is being done right now, and so what it asks the daemon for (reads.ts). */
export let need: Need = {};

export function needed<T>(how: Need, run: () => T): T {
  const before = need;
  need = how;
  try {
    return run();
  } finally {
    need = before;
  }
}

const AT_THE_LATEST_MS = 500;

export function whenIdle(run: () => void): void {
  const work = () => needed({ canWait: true }, run);
  if ("requestIdleCallback" in globalThis) requestIdleCallback(work, { timeout: AT_THE_LATEST_MS });
  else setTimeout(work, 50);
}
