// The daemon's restart: for a few seconds it answers nobody, as while a new process takes over from the old one.

import { after } from "../clock";
import { onPlay } from "../controls";

const RESTARTS_MS = 3000;

export const restarting = { now: false };

export function restart(ms = RESTARTS_MS): void {
  restarting.now = true;
  after(ms, () => {
    restarting.now = false;
  });
}
onPlay("restart", ({ ms }: { ms?: number }) => restart(ms));
