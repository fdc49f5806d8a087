// A list that Tab goes past in one step, or the way to the page would lead through every conversation. Within it the arrow
// keys move.

import { isDisplayed } from "../../core/page";

/** By keyboard a conversation is opened by its name. */
export const NAMES = ".wx-ci-h > .cut";

const wired = new WeakSet<Element>();

const isChosen = (entry: Element): boolean => entry.matches("[aria-current], .on *");

/** Call it after each drawing. Tab arrives at what is chosen, or where the owner has been. */
export function oneTabStop(list: HTMLElement, entries: string): void {
  const all = [...list.querySelectorAll<HTMLElement>(entries)];
  const stop =
    all.find((entry) => entry === document.activeElement) ??
    all.find((entry) => isChosen(entry) && isDisplayed(entry)) ??
    all.find(isDisplayed);
  for (const entry of all) {
    const tabIndex = entry === stop ? 0 : -1;
    if (entry.tabIndex !== tabIndex) entry.tabIndex = tabIndex;
  }
  if (wired.has(list)) return;
  wired.add(list);
  list.addEventListener("focusin", () => oneTabStop(list, entries));
  list.addEventListener("keydown", (event) => move(event, list, entries));
}

function move(event: KeyboardEvent, list: HTMLElement, entries: string): void {
  const shown = [...list.querySelectorAll<HTMLElement>(entries)].filter(isDisplayed);
  const at = shown.indexOf(event.target as HTMLElement);
  const to = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: shown.length - 1 }[event.key];
  if (at < 0 || to === undefined) return;
  event.preventDefault();
  shown[to]?.focus();
}
