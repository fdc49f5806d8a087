// Work that can wait until the page the owner asked for is there: badges, marks, what other pages will need.

const AT_THE_LATEST_MS = 500;

export function whenIdle(run: () => void): void {
  if ("requestIdleCallback" in globalThis) requestIdleCallback(run, { timeout: AT_THE_LATEST_MS });
  else setTimeout(run, 50);
}
