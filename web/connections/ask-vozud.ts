// Begins a talk with the Vozud about something that it is to set up. The owner finishes the sentence and sends it.

import { ownComposer } from "../chat/composer/share-in";

export async function _askAgentInChat(text: string): Promise<void> {
  const input = await ownComposer();
  if (!input) return;
  // Behind what the owner had begun to write; asked twice, it stands there once.
  const begun = input.value.trimEnd();
  if (!begun.endsWith(text.trimEnd())) input.value = begun ? `${begun}\n${text}` : text;
  input.dispatchEvent(new Event("input", { bubbles: true }));
  input.focus();
  input.setSelectionRange(input.value.length, input.value.length);
}
