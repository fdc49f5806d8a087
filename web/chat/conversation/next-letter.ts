// Where the next letter goes: into the composer of the conversation on the screen, unless the owner has gone to another
// field. Buttons needn't see to that, whatever they do.

import { onKey } from "../../core/input/key-order";
import { isPhonePage } from "../../core/layout";
import { toast, toasts } from "../../core/toasts/toast";
import { composerOf, inputOnScreen, shutOnScreen } from "../composer/composer";

/** What takes letters itself, and what lies over the page. */
const TAKEN = ":read-write, select, [role=menu], [role=listbox], [role=dialog], [aria-modal=true]";
const CONTROLS = "button, label, summary, input";

/** Whether the last key came from a real keyboard. One on the screen covers a part of the page, or doesn't name its keys. */
let hasKeyboard = false;

/** With what the owner goes about. Beside a real keyboard a finger is as good as a mouse. */
let hand: "mouse" | "finger" | "keys" = "keys";
document.addEventListener(
  "pointerdown",
  ({ pointerType }) => {
    hand = pointerType === "mouse" || hasKeyboard ? "mouse" : "finger";
  },
  true,
);

/** Whether the cursor would bring up a tablet's keyboard. */
export const isByFinger = (): boolean => hand === "finger";

/** Puts the cursor there. Where nobody can write, the messages get the keys that scroll. */
export function toComposer(): void {
  // While a conversation is on its way, a field out of sight takes the words (sidebar/type-ahead.ts).
  const ahead = document.getElementById("type-ahead");
  const place = inputOnScreen() ?? ahead ?? (shutOnScreen() && conversation());
  if (isUnclaimed()) place?.focus({ preventScroll: true });
}

/** Nothing else takes the next letter. */
const isUnclaimed = () =>
  !isPhonePage() &&
  !isByFinger() &&
  !document.activeElement?.closest(TAKEN) &&
  !document.querySelector("[aria-modal=true]");

const conversation = () => document.querySelector<HTMLElement>("[data-conversation] > .wx-convb");

/** Where nobody can write, what they type presses nothing, and they hear why. */
function sayWhyShut(): void {
  const why = isUnclaimed() && shutOnScreen()?.getAttribute("aria-label");
  if (why && !toasts().textContent!.includes(why)) toast(why);
}

// The buttons of a composer leave the cursor in it, and the phone's keyboard open. So does the scroll bar beside the messages.
document.addEventListener("mousedown", (event) => {
  const place = event.target as Element;
  const isButton = composerOf(place) && !place.closest("textarea, a");
  const isScrollBar = place === conversation() && event.offsetX >= place.clientWidth;
  if (isButton || isScrollBar) event.preventDefault();
  if (isButton) toComposer();
});

// An input method only takes a letter in a field that has the focus before it comes. So after a mouse the composer has it,
// whatever was pressed, or gets it back from what was opened there, and from what was copied. After the Tab key it stays where
// that led.
for (const moment of ["click", "focusin", "copy"])
  document.addEventListener(
    moment,
    ({ type, target }) => {
      const place = target as Element;
      // In Safari a press gives the focus to what the button stands in, and so it is the whole view that gets it back.
      const isHere = place.closest(".wx-page, [role=menu], [role=dialog]") ?? place.querySelector(".wx-page");
      if (isHere) setTimeout(leave, 0, type);
    },
    true,
  );

/** Where the owner has last clicked in a text. The cursor has left it since. */
let clicked: Range | undefined;

/** What is selected stays so until it is copied, and a press that isn't over may yet select something. */
function leave(moment: string): void {
  const selection = getSelection()!;
  const focused = document.activeElement!;
  const isSelected = !selection.isCollapsed && !focused.matches(CONTROLS) && moment !== "copy";
  const isPressed = moment === "focusin" && focused.matches(":active");
  if (hand !== "mouse" || isSelected || isPressed || !isUnclaimed()) return;
  if (selection.rangeCount > 0) clicked = selection.getRangeAt(0);
  toComposer();
}

// With the shift key it is selected from there on.
document.addEventListener("mousedown", ({ target, shiftKey }) => {
  const leaves =
    document.activeElement === inputOnScreen() && (target as Element).closest("#wx-main .wx-convb");
  if (shiftKey && clicked && leaves) getSelection()!.collapse(clicked.startContainer, clicked.startOffset);
});

/** What the draft has no use for moves the conversation. A key does so by itself where the focus is. */
function scrollConversation({ key, shiftKey, isComposing }: KeyboardEvent): void {
  const input = inputOnScreen();
  if (!input || input !== document.activeElement || isComposing) return;
  const isPage = key.startsWith("Page") && !shiftKey && input.scrollHeight <= input.clientHeight;
  if (input.value && !isPage) return;
  // Firefox does so only after this event, so the focus stays there until the key is let go.
  hand = "keys";
  const area = conversation();
  area?.focus({ preventScroll: true });
  const back = () => area === document.activeElement && input.focus({ preventScroll: true });
  addEventListener("keyup", back, { once: true });
}

onKey("next letter", (event) => {
  const { key, code, ctrlKey, metaKey } = event;
  if (code) hasKeyboard = visualViewport!.height > 0.8 * innerHeight;
  if (hand === "finger" || key === "Tab") hand = "keys";
  if (/^(Arrow|Page|Home$|End$)/.test(key)) scrollConversation(event);
  // A letter for nobody, or what is to be pasted, finds its way at the last moment.
  const isCommand = ctrlKey || metaKey;
  const presses = key === " " && !(hand === "mouse" && document.activeElement?.matches(CONTROLS));
  const isWord = isCommand ? key === "v" : key.length === 1 && !presses;
  if (!isWord) return;
  toComposer();
  sayWhyShut();
});
