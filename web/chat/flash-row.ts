// Jumping to one message: its row comes to the middle of the view and lights up for a moment.

import { pageAfter } from "../core/page";

const FLASH_MS = 1600;
const FRAMES = 30;

export function chatFlashRow(row: HTMLElement | null): void {
  if (!row) return;
  const area = row.closest(".wx-convb");
  // Only the conversation moves: with a banner above the page, scrollIntoView would move its head out of view.
  if (area) bringToMiddle(area, row, FRAMES);
  else row.scrollIntoView({ block: "center", behavior: "smooth" });
  row.classList.add("msg-flash");
  pageAfter(FLASH_MS, () => row.classList.remove("msg-flash"));
}

/**
 * Scrolls smoothly, and works out the way anew in each frame: messages out of sight have guessed heights, which only
 * become true on the way.
 */
function bringToMiddle(area: Element, row: Element, framesLeft: number): void {
  if (framesLeft === 0) return;
  const middle = (element: Element) => {
    const { top, height } = element.getBoundingClientRect();
    return top + height / 2;
  };
  area.scrollTop += (middle(row) - middle(area)) / Math.min(framesLeft, 5);
  requestAnimationFrame(() => bringToMiddle(area, row, framesLeft - 1));
}
