// What a button says in place of its own words: what it is doing, while it does; for a moment how it went; and on the phone what
// is wrong or missing.

import { t } from "../words/labels";

/** What buttons say by themselves. */
const ownWords = new WeakMap<HTMLElement, readonly Node[]>();

/** Lets a button say something else for now, or again what it says by itself. */
function say(button: HTMLElement, ...words: string[]): void {
  const own = ownWords.get(button) ?? [...button.childNodes];
  button.classList.remove("says-why");
  button.replaceChildren(...(words.length > 0 ? words : own));
  // Next time it may have others.
  if (words.length > 0) ownWords.set(button, own);
  else ownWords.delete(button);
}

export const COPIED_MS = 1200;

/** Says something for a moment. */
export function sayFor(ms: number, button: HTMLElement, words: string): void {
  say(button, words);
  setTimeout(say, ms, button);
}

/**
 * A button that says what it is doing while it does. What is set can be set anew as soon as the owner has typed or chosen
 * something else: the last word holds.
 */
export function busy(button: HTMLButtonElement, isSet: boolean): () => void {
  const words = button.dataset.busy;
  if (!words) return () => {};
  const hadFocus = document.activeElement === button;
  say(button, t(words));
  button.disabled = true;
  const heard = new AbortController();
  const end = () => {
    if (heard.signal.aborted) return;
    heard.abort();
    button.disabled = false;
    if (!button.matches(".says-why")) say(button);
    if (hadFocus && document.activeElement === document.body) button.focus({ preventScroll: true });
  };
  if (isSet) for (const change of ["input", "change"]) addEventListener(change, end, heard);
  return end;
}

/** On the phone a button itself says what is wrong or missing, until its owner has typed something. */
export function complainOn(button: HTMLButtonElement, why: string): void {
  say(button, why);
  button.classList.add("says-why");
}

addEventListener("input", () => {
  for (const button of document.querySelectorAll<HTMLButtonElement>("button.says-why")) say(button);
});
