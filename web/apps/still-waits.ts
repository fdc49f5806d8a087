// Some questions need an answer of the daemon before they can be asked. They come only to an owner who still waits for them.

import { viewGuard } from "../core/page";

const topLayer = () => [...document.querySelectorAll("[aria-modal=true]")].at(-1);

/** Returns a check that holds until the owner goes to another page, or opens or closes something on this one. */
export function stillWaits(): () => boolean {
  const alive = viewGuard();
  const top = topLayer();
  return () => alive() && topLayer() === top;
}
