// Scrolls a conversation to one of its messages.

import { scrollsAlong } from "../input/presses";

const FRAMES = 30;

export function bringToMiddle(row: Element): void {
  const area = row.closest("[data-follows]");
  // Only the conversation moves: with a banner above the page, scrollIntoView would move its head out of view.
  if (area) approach(area, row, FRAMES);
  else row.scrollIntoView({ block: "center", behavior: "smooth" });
}

/**
 * Scrolls smoothly, and works out the way anew in each frame: messages out of sight have guessed heights, which only
 * become true on the way.
 */
function approach(area: Element, row: Element, framesLeft: number): void {
  if (framesLeft === 0) return;
  const middle = (element: Element) => {
    const { top, height } = element.getBoundingClientRect();
    return top + height / 2;
  };
  area.scrollTop += (middle(row) - middle(area)) / Math.min(framesLeft, 5);
  scrollsAlong();
  requestAnimationFrame(() => approach(area, row, framesLeft - 1));
}
