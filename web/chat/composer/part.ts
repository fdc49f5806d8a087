// Words that went back into a composer. There they are their owner's again, who goes on in front of them and behind, changes
// them, or types over them as a whole: what is left of them, and where, can be told after each change.

import { onKey } from "../../core/input/key-order";
import { endWord } from "../../core/input/typing";

interface Part {
  /** What stood in the composer then. */
  readonly whole: string;
  readonly at: number;
  readonly text: string;
}

interface Change {
  readonly from: number;
  readonly to: number;
  readonly added: string;
}

/** A text area right before its owner changed it by hand. */
let before: { readonly field: EventTarget; readonly value: string; readonly start: number } | undefined;
document.addEventListener(
  "beforeinput",
  ({ target }) => {
    if (target instanceof HTMLTextAreaElement)
      before = { field: target, value: target.value, start: target.selectionStart };
  },
  true,
);

/** The cursor stands behind what was typed, also where the letters around it are the same. */
function changeByHand(field: HTMLTextAreaElement, old: string): Change | undefined {
  if (before?.field !== field || before.value !== old) return;
  const { value, selectionEnd: caret } = field;
  const from = Math.min(before.start, caret);
  const to = old.length - (value.length - caret);
  const added = value.slice(from, caret);
  return old.slice(0, from) + added + old.slice(to) === value && to >= from ? { from, to, added } : undefined;
}

function changeBetween(old: string, value: string): Change {
  const most = Math.min(old.length, value.length);
  let from = 0;
  while (from < most && old[from] === value[from]) from++;
  let same = 0;
  while (same < most - from && old.at(-1 - same) === value.at(-1 - same)) same++;
  return { from, to: old.length - same, added: value.slice(from, value.length - same) };
}

/** What is left after a change. What was typed right before or behind isn't part of it. */
export function partAfter(part: Part, field: HTMLTextAreaElement): Part {
  const { whole, at, text } = part;
  const { value } = field;
  if (value === whole) return part;
  const { from, to, added } = changeByHand(field, whole) ?? changeBetween(whole, value);
  const end = at + text.length;
  if (to <= at) return { whole: value, at: at + added.length - (to - from), text };
  if (from >= end) return { whole: value, at, text };
  const isWithin = from > at && to < end;
  const left = text.slice(0, Math.max(0, from - at)) + (isWithin ? added : "") + text.slice(to - at);
  return { whole: value, at: from > at ? at : from + added.length, text: left };
}

/** Finds the words of a part in a composer that was built anew. */
export function partIn({ at, text }: Part, value: string): Part {
  const place = value.startsWith(text, at) ? at : value.indexOf(text);
  return place < 0 ? { whole: value, at: 0, text: "" } : { whole: value, at: place, text };
}

export const without = ({ at, text }: Part, value: string): string =>
  `${value.slice(0, at).trimEnd()}\n${value.slice(at + text.length).trimStart()}`.trim();

/** Puts words into an empty composer, as if the owner had typed them. */
export function writeBack(input: HTMLTextAreaElement, text: string): void {
  rewrite(input, text);
  cameBack = { input, text: input.value, at: Date.now() };
}

export function rewrite(input: HTMLTextAreaElement, text: string): void {
  endWord(input);
  input.value = text;
  input.dispatchEvent(new Event("input", { bubbles: true }));
}

let cameBack: { readonly input: HTMLTextAreaElement; readonly text: string; readonly at: number } | undefined;
const TYPES_ON_MS = 1500;

// Whoever types on while words come back does so in a line of its own, or the two would run together.
onKey("words that came back", ({ target, key, keyCode, ctrlKey, metaKey }) => {
  // Nothing is typed by these alone.
  if (!cameBack || /^(Shift|Control|Alt|Meta|CapsLock)$/.test(key)) return;
  const isLetter = (key.length === 1 && !ctrlKey && !metaKey) || keyCode === 229;
  const { input, text, at } = cameBack;
  cameBack = undefined;
  const end = text.length;
  // They may have been sent again already.
  const isThere = target === input && input.value === text && input.selectionStart === end;
  if (isLetter && isThere && Date.now() - at < TYPES_ON_MS) input.setRangeText("\n", end, end, "end");
});
