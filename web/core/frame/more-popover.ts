// The rail's "更多": a popover with the less-used links. It opens on a click, and when the pointer stays on it for a moment:
// it covers conversations, and the way to them may cross the button. It closes a moment after the pointer has left, so that
// the way from the button into the popover may cross the gap.

import { type Exposed, expose } from "../by-name";
import { type Layer, openLayer } from "../surfaces/layers";

const OPEN_AFTER_MS = 150;
const CLOSE_AFTER_MS = 220;
/** A click this soon after the pointer came was aimed at the closed popover. */
const CLICK_FOLLOWS_MS = 600;
const GAP = 6;
const EDGE = 8;

let _pcMoreT: ReturnType<typeof setTimeout> | undefined;
let _pcMoreHoverAt = 0;
let layer: Layer | undefined;

/** What holds the two others, the button, and the popover. The rail has them from the start. */
const wrapper = () => document.getElementById("pcrail-more")!;
const button = () => document.getElementById("pcrail-more-btn")!;
const popover = () => document.getElementById("pcrail-more-pop")!;

const isOpen = () => document.querySelector("#pcrail-more.open") !== null;

function pcMoreOpen(): void {
  clearTimeout(_pcMoreT);
  if (isOpen()) return;
  wrapper().classList.add("open");
  button().setAttribute("aria-expanded", "true");
  pcMorePlace();
  layer = openLayer({ element: popover(), close: () => pcMoreClose(true), modal: false });
}

function pcMoreClose(now: boolean): void {
  clearTimeout(_pcMoreT);
  if (!now) {
    _pcMoreT = setTimeout(pcMoreClose, CLOSE_AFTER_MS, true);
    return;
  }
  wrapper().classList.remove("open");
  button().setAttribute("aria-expanded", "false");
  layer?.close();
}

export function pcMoreToggle(event: Event): void {
  event.stopPropagation();
  if (isOpen() && Date.now() - _pcMoreHoverAt > CLICK_FOLLOWS_MS) pcMoreClose(true);
  else pcMoreOpen();
}

/** Beside the rail, level with the button, and wholly inside the window. */
function pcMorePlace(): void {
  const { top } = button().getBoundingClientRect();
  const { right } = button().closest("header")!.getBoundingClientRect();
  const { style, offsetHeight } = popover();
  const lowest = innerHeight - offsetHeight - EDGE;
  style.left = `${Math.round(right + GAP)}px`;
  style.top = `${Math.round(Math.max(EDGE, Math.min(top - GAP, lowest)))}px`;
}

/** The button carries a dot while a count inside the popover asks for the owner. */
function pcMoreSyncDot(): void {
  const waiting = document.querySelector("#pcrail-more-pop .pending-badge:not(.hidden)") !== null;
  document.getElementById("pcrail-more-dot")?.classList.toggle("hidden", !waiting);
}

/** Brings the popover of a newly drawn rail to life. */
export function pcMoreWire(): void {
  wrapper().addEventListener("pointerenter", () => {
    if (isOpen()) return pcMoreOpen();
    _pcMoreHoverAt = Date.now();
    clearTimeout(_pcMoreT);
    _pcMoreT = setTimeout(pcMoreOpen, OPEN_AFTER_MS);
  });
  wrapper().addEventListener("pointerleave", () => pcMoreClose(false));
  popover().addEventListener("click", (event) => {
    if ((event.target as Element).closest("a")) pcMoreClose(true);
  });
  new MutationObserver(pcMoreSyncDot).observe(popover(), {
    attributes: true,
    childList: true,
    characterData: true,
    subtree: true,
  });
  pcMoreSyncDot();
}

document.addEventListener("click", (event) => {
  if (isOpen() && !(event.target as Element).closest("#pcrail-more")) pcMoreClose(true);
});
addEventListener("resize", () => {
  if (isOpen()) pcMorePlace();
});

export const on = expose({ pcMoreToggle });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
