// While a conversation can't be written in, its composer only says why. What its owner had begun to write stands there all
// the same, to be read and copied, and goes on when they may write again.

import { chatAutoGrow } from "../../core/input/typing";
import { html, type Markup } from "../../core/markup";
import { chatRestoreDraft } from "./drafts";

const ID = "kept-words";

/** Out of sight while there is nothing. Disabled until its draft is in it, or other words would take the place. */
export const keptWordsHTML = (draftKey: string): Markup =>
  html`<textarea class="kept-words" id="${ID}" rows="1" data-draft-key="${draftKey}" placeholder=" " aria-label="写到一半的话" readonly disabled onclick="event.stopPropagation()"></textarea>`;

/** More is being typed, elsewhere. */
export function keptWordsGrow(text: string): void {
  const words = document.getElementById(ID) as HTMLTextAreaElement | null;
  if (!words) return;
  words.value = text;
  chatAutoGrow(words);
}

/**
 * Fills it when it was just built and whatever was typed ahead is in the draft. Nobody sees it before, and nothing takes it for
 * a composer that the cursor could go to.
 */
export function keptWordsBuilt(): void {
  requestAnimationFrame(() => {
    const words = document.getElementById(ID) as HTMLTextAreaElement | null;
    if (!words) return;
    words.disabled = false;
    chatRestoreDraft(ID, null);
  });
}
