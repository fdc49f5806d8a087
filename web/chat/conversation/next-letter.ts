// Where the next letter goes: into the composer of the conversation on the screen, unless the owner has gone to another
// field. Buttons needn't see to that, whatever they do.

import { toast, toasts } from "../../core/feedback";
import { isPhonePage } from "../../core/layout";
import { composerOf, inputOnScreen, shutOnScreen } from "../composer/composer";

/** What takes letters itself, and what lies over the page. */
const TAKEN = ":read-write, select, [role=menu], [role=listbox], [role=dialog], [aria-modal=true]";
const CONTROLS = "button, label, summary, input";

/** With what the owner goes about. After a mouse the next letter is for the composer, after the Tab key for where that led. */
let hand: "mouse" | "finger" | "keys" = "keys";
document.addEventListener(
  "pointerdown",
  ({ pointerType }) => {
    hand = pointerType === "mouse" ? "mouse" : "finger";
  },
  true,
);

/** Whether the cursor would bring up a tablet's keyboard. */
export const isByFinger = (): boolean => hand === "finger";

/** Puts the cursor there. */
export function toComposer(): void {
  if (isFree()) inputOnScreen()?.focus({ preventScroll: true });
}

const isFree = () =>
  !isPhonePage() &&
  !isByFinger() &&
  !document.activeElement?.closest(TAKEN) &&
  !document.querySelector("[aria-modal=true]");

const conversation = () => document.querySelector<HTMLElement>("[data-conversation] > .wx-convb");

/** Where nobody can write, what they type presses nothing, and they hear why. */
function sayWhyShut(): void {
  const why = isFree() && shutOnScreen()?.getAttribute("aria-label");
  if (!why) return;
  conversation()?.focus({ preventScroll: true });
  if (!toasts().textContent!.includes(why)) toast(why);
}

// The buttons of a composer leave the cursor in it, and the phone's keyboard open.
document.addEventListener("mousedown", (event) => {
  const place = event.target as Element;
  if (!composerOf(place) || place.closest("textarea, a")) return;
  event.preventDefault();
  toComposer();
});

// An input method only takes a letter in a field that has the focus before it comes. So a button elsewhere in the conversation,
// or in what lies over it, keeps the focus only for those who press it by keyboard. It may be gone right away, and it may keep
// its click to itself.
document.addEventListener(
  "click",
  ({ target, detail }) => {
    const place = target as Element;
    if (detail === 0) return;
    if (place.closest(CONTROLS)?.closest("#wx-main, [role=menu], [role=dialog]")) setTimeout(toComposer);
    else if (place.closest("#wx-main")) setTimeout(leaveText);
  },
  true,
);

/** Where the owner has last clicked in a text. The cursor has left it since. */
let clicked: Range | undefined;

/** What is selected stays so. */
function leaveText(): void {
  const selection = getSelection();
  if (!selection?.isCollapsed || !isFree()) return;
  if (selection.rangeCount > 0) clicked = selection.getRangeAt(0);
  toComposer();
}

// With the shift key it is selected from there on.
document.addEventListener("mousedown", ({ target, shiftKey }) => {
  const leaves =
    document.activeElement === inputOnScreen() && (target as Element).closest("#wx-main .wx-convb");
  if (shiftKey && clicked && leaves) getSelection()!.collapse(clicked.startContainer, clicked.startOffset);
});

// What was opened from such a button gives the focus back to it, maybe only once it has been saved.
document.addEventListener("focusin", ({ target }) => {
  if (hand === "mouse" && (target as Element).matches(`#wx-main :is(${CONTROLS})`)) setTimeout(toComposer);
});

const SCROLLS = /^(Arrow|Page|Home$|End$)/;

/** A key does it by itself where the focus is. In an empty composer it has nothing else to do. */
function scrollConversation(): void {
  const [input, area] = [inputOnScreen(), conversation()];
  if (!input || input.value || input !== document.activeElement || !area) return;
  area.focus({ preventScroll: true });
  const back = () => area === document.activeElement && input.focus({ preventScroll: true });
  addEventListener("keyup", back, { once: true });
}

document.addEventListener(
  "keydown",
  ({ key, ctrlKey, metaKey }) => {
    if (hand === "finger" || key === "Tab") hand = "keys";
    // It closes what was opened from a message, which gets the focus back.
    if (key === "Escape" && hand === "mouse") setTimeout(leaveText);
    if (SCROLLS.test(key)) scrollConversation();
    // A letter for nobody, or what is to be pasted, finds its way at the last moment.
    const isCommand = ctrlKey || metaKey;
    const presses = key === " " && !(hand === "mouse" && document.activeElement?.matches(CONTROLS));
    const isWord = isCommand ? key === "v" : key.length === 1 && !presses;
    if (!isWord) return;
    toComposer();
    sayWhyShut();
  },
  true,
);
