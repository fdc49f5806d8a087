// What typing a message has in common everywhere: when Enter sends, and how the text area grows.

import { byName } from "./by-name";

/**
 * Some input methods finish a word before the key that did it arrives, as one of its own. If that is Enter, it has taken the
 * letters as they are, and doesn't send. Whoever has picked a word by another key sends it with Enter, however fast.
 */
const IME_ENTER_GRACE_MS = 120;
const TALLEST_PX = 160;

/** When a word was finished while no key was down: the one that did it is still to come. */
let _chatCompoEndAt = 0;
let isKeyDown = false;
addEventListener(
  "keydown",
  ({ key }) => {
    isKeyDown = true;
    if (key !== "Enter") _chatCompoEndAt = 0;
  },
  true,
);
addEventListener(
  "keyup",
  () => {
    isKeyDown = false;
    _chatCompoEndAt = 0;
  },
  true,
);
addEventListener(
  "compositionend",
  () => {
    _chatCompoEndAt = isKeyDown ? 0 : Date.now();
  },
  true,
);

const composing = new WeakSet<EventTarget>();

/** Follows the input method in a text area that was just built: no key sends while it is at work. */
export function chatWireComposition(id: string): void {
  const input = document.getElementById(id);
  if (!input || input.dataset.imeWired) return;
  input.dataset.imeWired = "1";
  input.addEventListener("compositionstart", () => composing.add(input));
  input.addEventListener("compositionend", () => composing.delete(input));
}

/** Whether an input method is at work in a text area: taken away now, it would lose what is being written. */
export const isComposing = (input: Element | null): boolean => input !== null && composing.has(input);

/**
 * Fields that only look for something, and those that put right what is typed. Nobody hears of a word in them before the input
 * method is done with it.
 */
const WHOLE_WORDS = "[type=search], [data-passing], [data-whole-words]";
const wantsWhole = ({ target }: Event) => (target as Element).matches(WHOLE_WORDS);

addEventListener(
  "input",
  (event) => (event as InputEvent).isComposing && wantsWhole(event) && event.stopPropagation(),
  true,
);
addEventListener("compositionend", (event) => {
  if (wantsWhole(event)) event.target!.dispatchEvent(new Event("input", { bubbles: true }));
});

/** Tells what stands in a field that was just built, each time that changes. */
export function followTyping(id: string, typed: (text: string) => void): void {
  const field = document.getElementById(id) as HTMLInputElement;
  chatWireComposition(id);
  field.addEventListener("input", () => typed(field.value));
}

/** Whether this key sends the message; the caller then cancels what the key does by itself. */
export function chatEnterSends(event: KeyboardEvent): boolean {
  if (event.key !== "Enter") return false;
  if (event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return false;
  // Some input methods report their keys only by the code 229.
  if (event.isComposing || event.keyCode === 229 || composing.has(event.target!)) return false;
  if (Date.now() - _chatCompoEndAt >= IME_ENTER_GRACE_MS) return true;
  event.preventDefault();
  return false;
}

/** As high as its text, up to a limit, from where on the text scrolls inside. */
export function chatAutoGrow(input: HTMLTextAreaElement): void {
  // A placeholder may be longer than a line, and would count. So what is empty isn't measured.
  const bar = input.value ? input.parentElement : null;
  // It is measured at its lowest, and a conversation above that grew meanwhile would lose its place.
  if (bar) bar.style.minHeight = `${bar.offsetHeight}px`;
  input.style.height = "auto";
  if (input.value) input.style.height = `${Math.min(input.scrollHeight, TALLEST_PX)}px`;
  if (bar) bar.style.minHeight = "";
  byName.mcSync?.(input);
}
