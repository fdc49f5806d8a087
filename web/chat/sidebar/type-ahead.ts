// What the owner types while a conversation is on its way. Its composer isn't there yet, so a field out of sight takes the
// words, also those of an input method, and hands them over together with the cursor. Enter sends them then, unless something
// older waits in that composer: it would go along unseen.

import { toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { element, html } from "../../core/markup";
import { onPageEnd } from "../../core/page";
import { chatEnterSends, chatWireComposition, isComposing } from "../../core/typing";
import {
  chatDraftBeside,
  chatDraftBind,
  chatDraftMove,
  chatDraftPut,
  chatRestoreDraft,
  composersOf,
  onComposer,
} from "../composer/drafts";
import { rewrite } from "../composer/part";
import { sayIn, sayUnseen } from "../message/outbox";
import { partnerName, partnerOf } from "../people/conversations";

const ID = "type-ahead";
const standIn = () => document.getElementById(ID) as HTMLTextAreaElement | null;

/** What the owner has ended with Enter, and what the field held then. */
let sent = { sentences: [] as readonly string[], text: "" };
const NOTHING = sent;

/** Takes whatever is typed from now on, as the draft of this conversation. */
export function typeAhead(draftKey: string): void {
  if (standIn()?.dataset.draftKey !== draftKey) {
    endTypeAhead();
    const made = html`<textarea id="${ID}" data-draft-key="${draftKey}" aria-label="载入中…" tabindex="-1"></textarea>`;
    const field = element(made) as HTMLTextAreaElement;
    document.body.append(field);
    chatRestoreDraft(ID, null);
    field.defaultValue = field.value;
    chatWireComposition(ID);
    sent = NOTHING;
    field.addEventListener("keydown", enter);
  }
  standIn()!.focus({ preventScroll: true });
}

/** Whoever opens a conversation begins to type at once, unless they are busy with something else. */
export function takeWords(draftKey: string): void {
  if (document.activeElement?.closest(`input, textarea:not(#${ID}), [role=dialog]`)) return;
  const composer = composersOf(draftKey).find((input) => input.id !== ID && !input.closest("[inert]"));
  if (composer) return composer.focus({ preventScroll: true });
  typeAhead(draftKey);
  onPageEnd(() => endTypeAhead(draftKey));
}

/** A new conversation has got its name. */
export function nameTypeAhead(unnamed: string, draftKey: string): void {
  if (standIn()?.dataset.draftKey === unnamed) chatDraftBind(ID, draftKey);
  else chatDraftMove(unnamed, draftKey);
}

/** No composer takes over, and the cursor goes `back`. The words stay a draft, unless the owner has pressed Enter: then they go out all the same. */
export function endTypeAhead(draftKey = standIn()?.dataset.draftKey, back?: HTMLElement): void {
  const field = standIn();
  if (!field || field.dataset.draftKey !== draftKey) return;
  if (field === document.activeElement) back?.focus({ preventScroll: true });
  field.remove();
  if (isSent(field)) sendUnseen(draftKey!, field);
}

/** What can't go, such as to a friend whom the Vozud answers, stays there as a draft. */
async function sendUnseen(
  draftKey: string,
  { value, defaultValue: before }: HTMLTextAreaElement,
): Promise<void> {
  const isAlone = !before.trim() && chatDraftBeside(draftKey).length === 0;
  const { sentences, text } = sent;
  const since = value.slice(text.length);
  if (isAlone && (await sayUnseen(draftKey, sentences).catch(() => false)))
    return chatDraftPut(draftKey, since);
  const name = partnerName(partnerOf(draftKey));
  toast(t("给「{name}」的这句还没发出去，留在那边的草稿里了", { name }), "error");
}

const isSent = ({ value }: HTMLTextAreaElement) => sent !== NOTHING && value.startsWith(sent.text);

function enter(event: KeyboardEvent): void {
  if (!chatEnterSends(event)) return;
  event.preventDefault();
  const field = event.currentTarget as HTMLTextAreaElement;
  const { value, defaultValue: before } = field;
  const { sentences, text } = isSent(field)
    ? sent
    : { sentences: [], text: before && `${before.trimEnd()}\n` };
  const typed = (isSent(field) ? value.slice(text.length) : typedIn(field)).trim();
  if (!typed) return;
  sent = { sentences: [...sentences, typed], text: `${text}${typed}\n` };
  rewrite(field, sent.text);
}

/** Without the draft that was there before. */
const typedIn = ({ value, defaultValue: before }: HTMLTextAreaElement) =>
  value.startsWith(before) ? value.slice(before.length) : value;

function handOver(field: HTMLTextAreaElement, composer: HTMLTextAreaElement): void {
  if (!field.isConnected || !composer.isConnected) return;
  if (isComposing(field)) {
    field.addEventListener("compositionend", () => setTimeout(handOver, 0, field, composer), { once: true });
    return;
  }
  const { value, defaultValue: before } = field;
  const draftKey = field.dataset.draftKey!;
  // It has no draft any more, and stores none when the cursor leaves it.
  delete field.dataset.draftKey;
  const isExpected = composer.dataset.draftKey === draftKey;
  const older = [isExpected ? before : composer.value, ...chatDraftBeside(composer.dataset.draftKey!)];
  const isWaiting = isSent(field);
  const isAlone = !older.some((text) => text.trim());
  const sentences = isWaiting && isAlone ? sent.sentences : [];
  const typed = sentences.length > 0 ? value.slice(sent.text.length) : value;
  // Another conversation was the current one. The draft of the one that was expected stays there.
  if (!isExpected) chatDraftPut(draftKey, before);
  if (value !== before)
    rewrite(composer, isExpected || sentences.length > 0 ? typed : composer.value + typedIn(field));
  if (field === document.activeElement) {
    composer.focus({ preventScroll: true });
    composer.setSelectionRange(composer.value.length, composer.value.length);
  }
  field.remove();
  if (isWaiting && !isAlone) toast("这里还有没发的，和刚写的放在一起了，看过再发");
  // The conversation is still being drawn.
  queueMicrotask(() => sayIn(composer.dataset.draftKey!, sentences));
}

/**
 * The conversation has been drawn, perhaps with the composer that was there before. If nobody can write in it, the focus goes
 * to its row.
 */
export function landTypeAhead(pane: Element, row: HTMLElement | null): void {
  const field = standIn();
  const composer = pane.querySelector<HTMLTextAreaElement>("textarea[data-draft-key]:not([inert] *)");
  if (!field || !composer) return;
  if (composer.matches(":read-write")) return handOver(field, composer);
  if (field === document.activeElement) row?.focus({ preventScroll: true });
  endTypeAhead();
}

onComposer({
  serves(input) {
    const field = standIn();
    const whose = ({ dataset }: HTMLElement) => partnerOf(dataset.draftKey ?? "");
    const isFor = field && field !== input && whose(field) === whose(input);
    if (isFor && input.matches(":read-write:not([inert] *)")) handOver(field, input);
  },
  moved(from, to) {
    // The owner is writing in a conversation that is gone.
    if (composersOf(from).some((input) => input === document.activeElement)) typeAhead(to);
  },
});
