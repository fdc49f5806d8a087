// What gives leave (who may do, say or see what, and how much of it) may have been changed on another device. It is read again
// as soon as its owner looks at its page again, without a timer, and drawn with `holdStill` (hold-still.ts): what they are about to
// press stays where it is.

import { onPageEnd, type Stop } from "./page";

const reads = new Set<() => unknown>();

/** Until the next route. A `read` that fails changes nothing on the screen. */
export function onSeenAgain(read: () => unknown): Stop {
  reads.add(read);
  return onPageEnd(() => reads.delete(read));
}

document.addEventListener("visibilitychange", () => {
  if (!document.hidden) for (const read of reads) read();
});
