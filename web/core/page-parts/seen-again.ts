// What gives leave (who may do, say or see what, and how much of it) may have been changed on another device. It is read again
// as soon as its owner looks at its page again, without a timer, and drawn with `holdStill` (hold-still.ts): what they are about to
// press stays where it is.

import { whenBack } from "../input/presence";
import { whenLineIsBack } from "../line";
import { every, onPageEnd, reread, type Stop } from "../page";
import { refreshPage } from "../redraw";
import { HOUR_MS, MINUTE_MS } from "../words/format";

const reads = new Set<() => unknown>();

/** Until the next route. A `read` that fails changes nothing on the screen. */
export function onSeenAgain(read: () => unknown): Stop {
  reads.add(read);
  return onPageEnd(() => reads.delete(read));
}

// A laptop whose owner was away with their phone has been in sight all the time.
whenBack(() => {
  for (const read of reads) read();
});

const hourNow = (): number => Math.floor(Date.now() / HOUR_MS);
let readIn = hourNow();

/** A page that is left open would go on saying "3 分钟前", and "今天" the next morning. */
function readEachHour(): unknown {
  if (document.hidden || hourNow() === readIn) return undefined;
  readIn = hourNow();
  return reread();
}
every(MINUTE_MS, readEachHour);
document.addEventListener("visibilitychange", readEachHour);
// What was opened in a tunnel couldn't be read, and a phone that wakes up has no network yet.
whenLineIsBack(refreshPage);
