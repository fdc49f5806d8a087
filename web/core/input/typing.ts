// What typing has in common everywhere: when Enter sends a message, how its text area grows, and when a search hears of a word.

import { byName } from "../by-name";

/**
 * Some input methods finish a word before the key that did it arrives, as one of its own. If that is Enter, it has taken the
 * letters as they are, and doesn't send. Whoever has picked a word by another key sends it with Enter, however fast.
 */
const IME_ENTER_GRACE_MS = 120;
const TALLEST_PX = 160;

/** When a word was finished while no key was down: the one that did it is still to come. */
let _chatCompoEndAt = 0;
let isKeyDown = false;
/**
 * Whether the last key was one of a keyboard on the screen, which doesn't name them. It composes every word, also in English, and
 * isn't done with the last one until its owner goes on; its Enter only ever means itself.
 */
let isOnScreen = false;
/** The fields in which an input method is at work. */
const composing = new WeakSet<EventTarget>();

addEventListener(
  "keydown",
  ({ key, code }) => {
    isKeyDown = true;
    isOnScreen = !code;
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
addEventListener("compositionstart", ({ target }) => composing.add(target!), true);
addEventListener(
  "compositionend",
  ({ target }) => {
    composing.delete(target!);
    _chatCompoEndAt = isKeyDown || isOnScreen ? 0 : Date.now();
  },
  true,
);

/** Whether an input method is at work in a text area: taken away now, it would lose what is being written. */
export const isComposing = (input: Element | null): boolean => input !== null && composing.has(input);

/**
 * Ends the word that is being written, before code changes its text area: the input method doesn't hear of that, and would
 * write the word there once more.
 */
export function endWord(input: HTMLTextAreaElement): void {
  if (!isComposing(input) || input !== document.activeElement) return;
  input.blur();
  input.focus({ preventScroll: true });
}

/**
 * Fields that only look for something, and those that put right what is typed. Nobody hears of a word in them before the input
 * method is done with it, or, in a search, a keyboard on the screen has come to rest.
 */
const WHOLE_WORDS = "[type=search], [data-passing], [data-whole-words]";
const RESTS_MS = 400;
let rests: ReturnType<typeof setTimeout> | undefined;
/** Letters that nobody has heard of yet. */
let unheard: { readonly field: HTMLInputElement; readonly text: string } | undefined;

function tell(): void {
  const { field, text } = unheard ?? {};
  if (field?.isConnected && field.value === text) field.dispatchEvent(new Event("input", { bubbles: true }));
}

addEventListener(
  "input",
  (event) => {
    const field = event.target as HTMLInputElement;
    if (!field.matches(WHOLE_WORDS)) return;
    clearTimeout(rests);
    unheard = undefined;
    if (!(event as InputEvent).isComposing) return;
    event.stopPropagation();
    unheard = { field, text: field.value };
    if (isOnScreen && !field.matches("[data-whole-words]")) rests = setTimeout(tell, RESTS_MS);
  },
  true,
);
addEventListener("compositionend", () => {
  clearTimeout(rests);
  // A press that ends the word is meant for what stands there now, and would be lost if that changed.
  if (document.querySelector(":active")) addEventListener("mouseup", () => setTimeout(tell), { once: true });
  else tell();
});

/** What a search looks for. Dictation ends even a name with a full stop. */
export const soughtIn = (text: string): string => text.trim().replace(/。$/, "");

/** Tells what stands in a field that was just built, each time that changes. */
export function followTyping(id: string, typed: (text: string) => void): void {
  const field = document.getElementById(id) as HTMLInputElement;
  field.addEventListener("input", () => typed(field.value));
}

/** Whether this key sends the message; the caller then cancels what the key does by itself. */
export function chatEnterSends(event: KeyboardEvent): boolean {
  if (event.key !== "Enter") return false;
  if (event.shiftKey) return false;
  // Some input methods report their keys only by the code 229.
  if (event.isComposing || event.keyCode === 229 || composing.has(event.target!)) return false;
  // WeChat and Excel begin a new line with them, and browsers do nothing.
  if (event.ctrlKey || event.metaKey || event.altKey) {
    event.preventDefault();
    if (event.target instanceof HTMLTextAreaElement) document.execCommand("insertText", false, "\n");
    return false;
  }
  if (Date.now() - _chatCompoEndAt >= IME_ENTER_GRACE_MS) return true;
  event.preventDefault();
  return false;
}

/** As high as its text, up to a limit, from where on the text scrolls inside. */
export function chatAutoGrow(input: HTMLTextAreaElement): void {
  // With the first words the phone's 发送 appears beside them. A dictated sentence comes all at once, and needs that width.
  byName.mcSync?.(input);
  // A placeholder may be longer than a line, and would count. So what is empty isn't measured.
  const bar = input.value ? input.parentElement : null;
  // It is measured at its lowest, and a conversation above that grew meanwhile would lose its place.
  if (bar) bar.style.minHeight = `${bar.offsetHeight}px`;
  input.style.height = "auto";
  if (input.value) input.style.height = `${Math.min(input.scrollHeight, TALLEST_PX)}px`;
  if (bar) bar.style.minHeight = "";
}
