// How the settings change a group: the button waits, a toast says how it went, and what is on screen is read again. Whatever
// the owner has written and not saved stays.

import { refreshConversation } from "../../chat/conversation/view";
import { attemptInWords, attemptOn } from "../../core/asking";
import { byName } from "../../core/by-name";
import { api } from "../../core/daemon";
import { toast } from "../../core/feedback";
import { isMobileMode } from "../../core/layout";
import { nothingUnsaved } from "../../core/unsaved";
import type { GroupView } from "../records";

/** The group whose settings are open, as it was read last. */
export const settings = { view: null as GroupView | null };

export const pathOf = (gid: string): string => `/api/a2a/groups/${encodeURIComponent(gid)}`;

interface Change {
  readonly gid: string;
  /** The end of its address. */
  readonly what: string;
  readonly body?: object;
  readonly done: string;
  readonly failed: string;
}

export async function change({ gid, what, body, done, failed }: Change): Promise<void> {
  const reply = await attemptInWords(failed, () => api(`${pathOf(gid)}/${what}`, "POST", body));
  if (reply !== undefined) toast(done, "success");
  // What was refused may have been handled elsewhere.
  await changed(gid);
}

/** Shows how the group stands now, in its settings, if they are still open, and in the conversation below them. */
export async function changed(gid: string): Promise<void> {
  refreshConversation();
  await byName.groupSettingsReread?.(gid);
}

/** On the phone the button itself says what is under way and what failed, on the desktop a toast. */
export async function workOn(
  button: HTMLButtonElement,
  underWay: string,
  failed: string,
  work: () => Promise<unknown>,
  say = attemptInWords,
): Promise<boolean> {
  if (isMobileMode()) return attemptOn(button, underWay, "失败：{message}", work);
  return (await say(failed, work)) !== undefined;
}

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export const fieldOf = <F extends Field>(id: string): F | null => document.getElementById(id) as F | null;

const contentOf = (field: Field): string =>
  field instanceof HTMLInputElement && field.type === "checkbox" ? String(field.checked) : field.value;

/** Shows what is saved, unless the owner has changed the field since. */
export function showSaved(id: string, saved: string | boolean): void {
  const field = fieldOf(id);
  if (!field) return;
  const before = field.dataset.saved;
  field.dataset.saved = String(saved);
  if (before !== undefined && contentOf(field) !== before) return;
  if (typeof saved === "boolean") (field as HTMLInputElement).checked = saved;
  else field.value = saved;
}

/** Call it before these fields are sent, and the result when they are saved: what was changed meanwhile isn't. */
export function sending(ids: readonly string[]): () => void {
  const sent = ids.map(fieldOf).filter((field) => !!field);
  const contents = sent.map(contentOf);
  return () => {
    for (const [i, field] of sent.entries()) {
      if (contentOf(field) !== contents[i]) continue;
      field.dataset.saved = contents[i];
      nothingUnsaved(field.parentElement!);
    }
  };
}
