// What the owner has said to their Vozud, and what is suggested that they say.

import { type History, historyOf } from "../composer/history";
import type { MainChatState } from "../records";
import { type Face, inputOf } from "./face";

/** What the owner has said in their own conversation. */
export const ownWordsIn = ({ messages, offset }: MainChatState): History =>
  historyOf(messages, offset, ({ dir, kind }) => dir === "in" && !kind);

let suggested = { value: "", own: "" };

/** Puts a suggestion into the composer, unsent: behind the owner's words, and in place of the suggestion before. */
export function suggest(face: Face, text: string): void {
  const input = inputOf(face);
  if (!input) return;
  const own = input.value === suggested.value ? suggested.own : input.value.trim();
  input.value = [own, text].filter(Boolean).join("\n");
  suggested = { value: input.value, own };
  input.dispatchEvent(new Event("input", { bubbles: true }));
  input.focus();
}
