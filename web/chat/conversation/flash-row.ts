// Jumping to one message: its row comes to the middle of the view and lights up for a moment.

import { bringToMiddle } from "../../core/bring-to-middle";
import { pageAfter } from "../../core/page";

const FLASH_MS = 1600;

export function chatFlashRow(row: HTMLElement | null): void {
  if (!row) return;
  bringToMiddle(row);
  row.classList.add("msg-flash");
  pageAfter(FLASH_MS, () => row.classList.remove("msg-flash"));
}
