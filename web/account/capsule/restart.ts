// The daemon restarts at the end of some takeovers. Meanwhile the panel waits for it to come back, and then begins anew.

import { every } from "../../core/page";
import { perTab, stored } from "../../core/stored";

const PROBE_MS = 1000;
const LIMIT_MS = 5000;
/** It has answered all this time: the restart was over before anybody looked. */
const SURELY_UP_MS = 8000;

export const restart = { isAwaited: false };

/** The beginning of the takeover whose restart this tab has already waited for. */
const awaited = stored("si_restart_done", "", perTab);

const isUp = (): Promise<boolean> =>
  fetch("/api/health", { cache: "no-store", signal: AbortSignal.timeout(LIMIT_MS) }).then(
    ({ ok }) => ok,
    () => false,
  );

export function awaitRestart(): void {
  if (restart.isAwaited) return;
  restart.isAwaited = true;
  const since = Date.now();
  let wasDown = false;
  const stop = every(PROBE_MS, async () => {
    if (!(await isUp())) wasDown = true;
    else if (wasDown || Date.now() - since > SURELY_UP_MS) {
      stop();
      location.reload();
      // Whoever has half-typed words may stay, and has waited long enough.
      restart.isAwaited = false;
    }
  });
}

/** The daemon goes on telling of a takeover that is over, also to the page that has come back from its restart. */
export function awaitRestartOnce(takeoverBegan: string): void {
  if (takeoverBegan && awaited.get() === takeoverBegan) return;
  awaited.set(takeoverBegan);
  awaitRestart();
}
