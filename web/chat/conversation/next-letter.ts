// Where the next letter goes: into the composer of the conversation on the screen, unless the owner has gone to another
// field. Buttons needn't see to that, whatever they do.

import { toast, toasts } from "../../core/feedback";
import { isPhonePage } from "../../core/layout";
import { composerOf, inputOnScreen, shutOnScreen } from "../composer/composer";

/** What takes letters itself, and what lies over the page. */
const TAKEN = ":read-write, select, [role=menu], [role=listbox], [role=dialog], [aria-modal=true]";
const CONTROLS = "button, label, summary, input";

/** Puts the cursor there. On the phone that would bring up the keyboard. */
export function toComposer(): void {
  if (isFree()) inputOnScreen()?.focus({ preventScroll: true });
}

const isFree = () =>
  !isPhonePage() && !document.activeElement?.closest(TAKEN) && !document.querySelector("[aria-modal=true]");

/** Where nobody can write, what they type presses nothing, and they hear why. */
function sayWhyShut(): void {
  const why = isFree() && shutOnScreen()?.getAttribute("aria-label");
  if (!why) return;
  document.querySelector<HTMLElement>("[data-conversation] > .wx-convb")?.focus({ preventScroll: true });
  if (!toasts().textContent!.includes(why)) toast(why);
}

// The buttons of a composer leave the cursor in it, and the phone's keyboard open.
document.addEventListener("mousedown", (event) => {
  const place = event.target as Element;
  if (!composerOf(place) || place.closest("textarea, a")) return;
  event.preventDefault();
  toComposer();
});

/** What the owner has pressed last, they have pressed with the mouse: a space is the next letter, and no other press. */
let byMouse = false;

// A button elsewhere in the conversation, or in what lies over it, keeps the focus only for those who press it by keyboard. It
// may be gone right away, and it may keep its click to itself.
document.addEventListener(
  "click",
  ({ target, detail }) => {
    if (detail > 0) byMouse = true;
    const control = detail > 0 ? (target as Element).closest(CONTROLS) : null;
    if (control?.closest("#wx-main, [role=menu], [role=dialog]")) setTimeout(toComposer);
  },
  true,
);

// What was opened from such a button gives the focus back to it, maybe only once it has been saved. An input method wouldn't
// take a first letter there.
document.addEventListener("focusin", ({ target }) => {
  if (byMouse && (target as Element).matches(`#wx-main :is(${CONTROLS})`)) setTimeout(toComposer);
});

// A letter for nobody, or what is to be pasted, finds its way at the last moment.
document.addEventListener(
  "keydown",
  ({ key, ctrlKey, metaKey }) => {
    const isCommand = ctrlKey || metaKey;
    const presses = key === " " && !(byMouse && document.activeElement?.matches(CONTROLS));
    const isWord = isCommand ? key === "v" : key.length === 1 && !presses;
    byMouse = false;
    if (!isWord) return;
    toComposer();
    sayWhyShut();
  },
  true,
);
