// Whether something can go back into a composer: its owner has nothing of their own there, and isn't about to write.

import { viewGuard } from "../../core/page";
import { chatDraftBeside, chatDraftGet, composersOf, onComposer } from "./drafts";

/** Holds for a composer until its owner opens another page, which may take a moment to come. */
const isOpen = new WeakMap<Element, () => boolean>();
onComposer({
  serves(input) {
    isOpen.set(input, viewGuard());
  },
});

const inputsOf = (to: string) => composersOf(to).filter((input) => isOpen.get(input)?.());
export const isOnScreen = (to: string): boolean => inputsOf(to).length > 0;

/** What is typed while a conversation opens isn't in its composer yet, which can't be reached by the Tab key either. */
export const fieldsOf = (to: string): HTMLTextAreaElement[] =>
  inputsOf(to).filter(({ tabIndex }) => tabIndex >= 0);

/** Without a composer on the page, its draft tells. */
export function isFree(to: string): boolean {
  const inputs = inputsOf(to);
  const isEmpty = inputs.length > 0 ? inputs.every(({ value }) => !value.trim()) : !chatDraftGet(to).trim();
  const isOpening = inputs.length > 0 && fieldsOf(to).length === 0;
  return isEmpty && !isOpening && chatDraftBeside(to).length === 0;
}

/** Whoever is writing goes on with the next sentence, which must not end up behind what comes back. */
export const WRITES_MS = 2000;
let wrote: { readonly input: EventTarget | null; readonly at: number } = { input: null, at: 0 };
document.addEventListener(
  "keydown",
  ({ target }) => {
    wrote = { input: target, at: Date.now() };
  },
  true,
);

export const isWriting = (to: string): boolean =>
  Date.now() - wrote.at < WRITES_MS && inputsOf(to).some((input) => input === wrote.input);
