// What the owner types while a conversation is on its way. Its composer isn't there yet, so a field out of sight takes the
// words, also those of an input method, and hands them over together with the cursor.

import { element, html } from "../../core/markup";
import { chatAutoGrow, chatWireComposition, isComposing } from "../../core/typing";
import { chatDraftBind, chatRestoreDraft, composersOf, onComposer } from "../composer/drafts";

const ID = "type-ahead";
const standIn = () => document.getElementById(ID) as HTMLTextAreaElement | null;

/** Takes whatever is typed from now on, as the draft of this conversation. */
export function typeAhead(draftKey: string): void {
  if (standIn()?.dataset.draftKey !== draftKey) {
    endTypeAhead();
    const field = html`<textarea id="${ID}" data-draft-key="${draftKey}" aria-label="载入中…" tabindex="-1"></textarea>`;
    document.body.append(element(field));
    chatRestoreDraft(ID, null);
    chatWireComposition(ID);
  }
  standIn()!.focus({ preventScroll: true });
}

/** A new conversation has got its name. */
export const nameTypeAhead = (draftKey: string): void => chatDraftBind(ID, draftKey);

/** No composer takes over. The words stay a draft. */
export function endTypeAhead(draftKey = standIn()?.dataset.draftKey): void {
  if (standIn()?.dataset.draftKey === draftKey) standIn()?.remove();
}

function handOver(field: HTMLTextAreaElement): void {
  const composer = composersOf(field.dataset.draftKey!).find((input) => input !== field);
  if (!composer || !field.isConnected) return;
  if (isComposing(field)) {
    field.addEventListener("compositionend", () => setTimeout(handOver, 0, field), { once: true });
    return;
  }
  if (field === document.activeElement) {
    composer.value = field.value;
    chatAutoGrow(composer);
    composer.focus({ preventScroll: true });
    composer.setSelectionRange(field.value.length, field.value.length);
  }
  field.remove();
}

onComposer({
  serves() {
    const field = standIn();
    if (field) handOver(field);
  },
});
