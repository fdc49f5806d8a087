// The messages of a conversation by keyboard, on the desktop. All of them together are one stop of the Tab key: the newest
// first, and from there the arrow keys lead to the others. The message that has the focus can be asked for its menu.

import { onKey } from "../../core/input/key-order";
import { isPhonePage } from "../../core/layout";

/** The bubbles that have a menu. */
export const BUBBLES = ":is(#wx-main, #view) :is(.wx-bubble, .ma-bubble)";

const bubbles = () => [...document.querySelectorAll<HTMLElement>(BUBBLES)];

/** Only as the key is pressed, so that no drawing has to keep the stop. */
function offerStop(): void {
  for (const old of document.querySelectorAll<HTMLElement>(`${BUBBLES}[tabindex="0"]`)) old.tabIndex = -1;
  const newest = bubbles().at(-1);
  if (newest) newest.tabIndex = 0;
}

const STEPS = new Map([
  ["ArrowUp", -1],
  ["ArrowDown", 1],
]);

function goOn(event: KeyboardEvent, from: Element, step: number): void {
  const all = bubbles();
  const next = all[all.indexOf(from as HTMLElement) + step];
  if (!next) return;
  event.preventDefault();
  next.tabIndex = 0;
  next.focus();
}

onKey("messages", (event) => {
  if (isPhonePage()) return;
  const focused = (event.target as Element).closest(BUBBLES);
  const step = STEPS.get(event.key);
  if (event.key === "Tab" && !focused) offerStop();
  else if (step && focused && event.target === focused) goOn(event, focused, step);
});
