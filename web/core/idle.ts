// Work that can wait until the page the owner asked for is there: badges, marks, what other pages will need.

const AT_THE_LATEST_MS = 500;

/** Whether such work is being done right now. What it asks the daemon for can wait as well (daemon.ts). */
export let isIdleWork = false;

export function whenIdle(run: () => void): void {
  const work = () => {
    isIdleWork = true;
    try {
      run();
    } finally {
      isIdleWork = false;
    }
  };
  if ("requestIdleCallback" in globalThis) requestIdleCallback(work, { timeout: AT_THE_LATEST_MS });
  else setTimeout(work, 50);
}
