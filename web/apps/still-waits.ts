// Some questions need an answer of the daemon before they can be asked. They come only to an owner who still waits for them.

import { latest } from "../core/asking";
import { topLayer, viewGuard } from "../core/page";

const ask = latest();

/**
 * Returns a check that holds until the owner goes to another page, opens or closes something on this one, or asks for another
 * question: whoever goes down a list means the app that they pressed last.
 */
export function stillWaits(): () => boolean {
  const alive = viewGuard();
  const isLatest = ask();
  const top = topLayer();
  return () => alive() && isLatest() && topLayer() === top;
}
