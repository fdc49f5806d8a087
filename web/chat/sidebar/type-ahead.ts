// What the owner types while a conversation is on its way. Its composer isn't there yet, so a field out of sight takes the
// words, also those of an input method, and hands them over together with the cursor. Enter sends them, unless something older
// waits in that composer: it would go along unseen.

import { chatEnterSends, isComposing } from "../../core/input/typing";
import { element, html } from "../../core/markup";
import { onPageEnd } from "../../core/page";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { isBeingRead, shutOnScreen } from "../composer/composer";
import {
  chatDraftBeside,
  chatDraftGet,
  chatDraftMove,
  chatDraftPut,
  chatRestoreDraft,
  composersOf,
  onComposer,
} from "../composer/drafts";
import { WRITES_MS } from "../composer/free";
import { keptWordsGrow } from "../composer/kept-words";
import { rewrite } from "../composer/part";
import { chatImgAddTo, isPictureOfText, trayOf, trayPlace } from "../composer/tray";
import { isByFinger } from "../conversation/next-letter";
import { putBack, release, sayUnseen } from "../message/outbox";
import { inConversation, isNameOf, partnerName, partnerOf } from "../people/conversations";

const ID = "type-ahead";
const standIn = () => document.getElementById(ID) as HTMLTextAreaElement | null;

/** The conversation is still to be begun: what is sent there waits for that. */
let isUnnamed = false;
/** Enter was pressed and has sent nothing: something older was there, or nobody can write there. */
let isHeldBack = false;
/** What was pasted there beside text. */
let files: readonly File[] = [];

/** Takes whatever is typed from now on, for a conversation that is still to be begun. */
export function typeAhead(draftKey: string, begins = true): void {
  if (standIn()?.dataset.draftKey !== draftKey) {
    endTypeAhead();
    const made = html`<textarea id="${ID}" data-draft-key="${draftKey}" aria-label="载入中…" tabindex="-1"></textarea>`;
    const field = element(made) as HTMLTextAreaElement;
    document.body.append(field);
    chatRestoreDraft(ID, null);
    field.defaultValue = field.value;
    isHeldBack = false;
    files = [];
    field.addEventListener("keydown", enter);
    field.addEventListener("paste", paste);
  }
  isUnnamed = begins;
  standIn()!.focus({ preventScroll: true });
}

/** Whoever opens a conversation begins to type at once, unless they are busy with something else, or have only tapped on it. */
export function takeWords(draftKey: string): void {
  // What was typed for the one before stays there.
  if (standIn()?.dataset.draftKey !== draftKey) endTypeAhead();
  const composer = composersOf(draftKey).find((input) => input.id !== ID && !input.closest("[inert]"));
  const focused = document.activeElement;
  const isBusy = focused !== composer && focused?.closest(`input, textarea:not(#${ID}), [role=dialog]`);
  if (isByFinger() || isBusy) return;
  if (!composer) {
    typeAhead(draftKey, false);
    onPageEnd(() => endTypeAhead(draftKey));
    return;
  }
  composer.focus({ preventScroll: true });
  if ([composer.value, ...chatDraftBeside(draftKey)].some((text) => text.trim())) holdFirst(composer);
}

/** What waits in a composer has only just come into sight, so the first Enter doesn't take it along while its conversation is read. */
function holdFirst(composer: HTMLTextAreaElement): void {
  const { draftKey } = composer.dataset;
  const hold = (event: KeyboardEvent) => {
    if (!chatEnterSends(event)) return;
    composer.removeEventListener("keydown", hold, true);
    if (event.defaultPrevented || composer.dataset.draftKey !== draftKey || !isBeingRead()) return;
    event.preventDefault();
    toast(HELD_BACK);
  };
  composer.addEventListener("keydown", hold, true);
}

const HELD_BACK = "这里还有没发的，和刚写的放在一起了，看过再发";

/** A new conversation has begun. */
export function nameTypeAhead(unnamed: string, draftKey: string): void {
  const field = standIn();
  const older = unnamed !== draftKey && chatDraftGet(draftKey);
  const isHere = field?.dataset.draftKey === unnamed;
  if (isHere) {
    isUnnamed = false;
    field.dataset.draftKey = draftKey;
  }
  chatDraftMove(unnamed, draftKey);
  if (isHere && older) field.defaultValue = older;
  release(unnamed, draftKey);
}

/** It hasn't, and the cursor goes back. */
export function giveUpTypeAhead(unnamed: string, back?: HTMLElement | null): void {
  if (standIn() === document.activeElement) back?.focus({ preventScroll: true });
  endTypeAhead(unnamed);
  release(unnamed);
}

/** No composer takes over: the words stay a draft. */
export function endTypeAhead(draftKey = standIn()?.dataset.draftKey): void {
  const field = standIn();
  if (!field || field.dataset.draftKey !== draftKey) return;
  field.remove();
  putBack();
  const name = partnerName(partnerOf(draftKey!));
  // Unlike words, they have no place there yet.
  if (files.length > 0) toast(t("贴给「{name}」的文件没留住，再贴一次", { name }), "error");
  if (!isHeldBack) return;
  const where = inConversation(draftKey!);
  toast(where + t("给「{name}」的这句还没发出去，留在那边的草稿里了", { name }), "error");
}

function paste(event: ClipboardEvent): void {
  const pasted = event.clipboardData!;
  if (pasted.files.length === 0 || isPictureOfText(pasted)) return;
  event.preventDefault();
  files = [...files, ...pasted.files];
}

function enter(event: KeyboardEvent): void {
  if (!chatEnterSends(event)) return;
  event.preventDefault();
  const field = event.currentTarget as HTMLTextAreaElement;
  const { defaultValue: before, dataset } = field;
  if (!typedIn(field).trim()) return;
  // Another conversation may still be on the screen.
  const isShut = shutOnScreen()?.dataset.draftKey === dataset.draftKey;
  const older = [before, ...chatDraftBeside(dataset.draftKey!)];
  isHeldBack = isShut || files.length > 0 || older.some((text) => text.trim());
  const typed = typedIn(field).trim();
  rewrite(field, isHeldBack ? `${[before.trimEnd(), typed].filter(Boolean).join("\n")}\n` : "");
  if (!isHeldBack) sayUnseen(dataset.draftKey!, typed, isUnnamed);
}

/** Without the draft that was there before. */
const typedIn = ({ value, defaultValue: before }: HTMLTextAreaElement) =>
  value.startsWith(before) ? value.slice(before.length) : value;

function isForPartnerOf(field: HTMLElement, composer: HTMLElement): boolean {
  const [to, shown] = [field, composer].map(({ dataset }) => partnerOf(dataset.draftKey ?? ""));
  return to === shown;
}

function handOver(field: HTMLTextAreaElement, composer: HTMLTextAreaElement): void {
  if (!field.isConnected || !composer.isConnected) return;
  if (isComposing(field)) {
    field.addEventListener("compositionend", () => setTimeout(handOver, 0, field, composer), { once: true });
    return;
  }
  const { value, defaultValue: before } = field;
  const [from, to] = [field.dataset.draftKey!, composer.dataset.draftKey!];
  // It has no draft any more, and stores none when the cursor leaves it.
  delete field.dataset.draftKey;
  if (isNameOf(to, from)) {
    chatDraftPut(from, value);
    chatDraftMove(from, to);
  } else if (from !== to) {
    // Another conversation is the current one. The draft of the one that was expected stays there.
    chatDraftPut(from, before);
    rewrite(composer, composer.value + typedIn(field));
  } else if (value !== before) rewrite(composer, value);
  if (field === document.activeElement) {
    composer.focus({ preventScroll: true });
    composer.setSelectionRange(composer.value.length, composer.value.length);
  }
  field.remove();
  if (files.length > 0) chatImgAddTo(trayPlace(trayOf(composer)), files);
  if (isHeldBack) toast(HELD_BACK);
}

/**
 * The conversation has been drawn, perhaps with the composer that was there before. If nobody can write in it, the focus goes
 * to its row.
 */
export function landTypeAhead(pane: Element, rowOf: () => HTMLElement | null): void {
  const field = standIn();
  const composer = pane.querySelector<HTMLTextAreaElement>("textarea[data-draft-key]:not([inert] *)");
  // It may be for a conversation that the owner has asked for since.
  if (!field || !composer || !isForPartnerOf(field, composer)) return;
  if (composer.matches(":read-write")) return handOver(field, composer);
  const end = () => {
    if (field === document.activeElement) rowOf()?.focus({ preventScroll: true });
    endTypeAhead(field.dataset.draftKey);
  };
  if (field.value === field.defaultValue) end();
  else whenFinished(field, end);
}

/** Whoever is in the middle of a sentence goes on with it, and sees it grow among the words that are kept. */
function whenFinished(field: HTMLTextAreaElement, end: () => void): void {
  let timer: ReturnType<typeof setTimeout>;
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(() => (isComposing(field) ? wait() : field.isConnected && end()), WRITES_MS);
  };
  field.addEventListener("input", () => {
    keptWordsGrow(field.value);
    wait();
  });
  wait();
}

onComposer({
  serves(input) {
    const field = standIn();
    const isFor = field && field !== input && isForPartnerOf(field, input);
    if (isFor && input.matches(":read-write:not([inert] *)")) handOver(field, input);
  },
  moved(from, to) {
    // The owner is writing in a conversation that is gone.
    if (composersOf(from).some((input) => input === document.activeElement)) typeAhead(to, false);
  },
});
