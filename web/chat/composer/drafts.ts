// Text that was typed and not sent. Every text area with a `data-draft-key` keeps its draft by itself: it survives
// redraws, a change of conversation and the end of the page. Drafts stay on this device. What its owner has sent is no draft
// any more; the outbox has it.
//
// The key names the conversation for everything else that waits in its composer, too (`onComposer`). Several tabs may
// show the same one: each keeps its own text, and only what was sent or left behind concerns the others.

import { chatAutoGrow } from "../../core/input/typing";
import { html, type Markup, nothing } from "../../core/markup";
import { isRecord } from "../../core/shape";
import { trunc } from "../../core/words/format";
import { isNameOf, partnerOf } from "../people/conversations";
import { historyIn, nothingSaidIn } from "./history";

const CHAT_DRAFTS_LS = "chat.drafts";
const CHAT_DRAFTS_MAX = 100;
const CHAT_DRAFT_SAVE_MS = 400;
const PREVIEW_LENGTH = 40;

interface DraftEntry {
  /** The text as typed. */
  readonly v: string;
  /** When it was written, in Unix milliseconds. */
  readonly t: number;
  /** Its page was closed: another one that shows the conversation takes it over. */
  readonly left?: boolean;
  /** The owner has said nothing there yet. */
  readonly first?: boolean;
}

let stored = { text: "", drafts: {} as Record<string, DraftEntry> };

function chatDraftsLoad(): Readonly<Record<string, DraftEntry>> {
  try {
    const text = localStorage.getItem(CHAT_DRAFTS_LS) ?? "";
    // Lists ask once for each row.
    if (text !== stored.text) stored = { text, drafts: draftsIn(text) };
    return stored.drafts;
  } catch {
    return {};
  }
}

function draftsIn(text: string): Record<string, DraftEntry> {
  try {
    const drafts: unknown = JSON.parse(text);
    return isRecord(drafts) ? (drafts as Record<string, DraftEntry>) : {};
  } catch {
    return {};
  }
}

/** What this page has stored and hasn't left to the others. */
const storedHere = new Set<string>();

export function chatDraftPut(key: string, value: string, left = false): void {
  if (_chatDraftPend?.key === key) _chatDraftPend = null;
  storedHere[left ? "delete" : "add"](key);
  const all = chatDraftsLoad();
  const drafts = Object.entries(all).filter(([other]) => other !== key);
  const first = historyIn(key) ? nothingSaidIn(key) : all[key]?.first;
  if (value.trim())
    drafts.push([key, { v: value, t: Date.now(), ...(left && { left }), ...(first && { first }) }]);
  drafts.sort(([, a], [, b]) => (a?.t || 0) - (b?.t || 0));
  try {
    localStorage.setItem(CHAT_DRAFTS_LS, JSON.stringify(Object.fromEntries(drafts.slice(-CHAT_DRAFTS_MAX))));
  } catch {
    // Full or forbidden storage: the text stays in its text area only.
  }
}

/** The one write that isn't stored yet, and its timer. */
let _chatDraftPend: { readonly key: string; readonly value: string } | null = null;
let _chatDraftTimer: ReturnType<typeof setTimeout> | undefined;

function chatDraftNote(key: string, value: string): void {
  if (_chatDraftPend?.key !== key) chatDraftFlush();
  _chatDraftPend = { key, value };
  clearTimeout(_chatDraftTimer);
  _chatDraftTimer = setTimeout(chatDraftFlush, CHAT_DRAFT_SAVE_MS);
}

function chatDraftFlush(): void {
  clearTimeout(_chatDraftTimer);
  const pending = _chatDraftPend;
  _chatDraftPend = null;
  if (pending) chatDraftPut(pending.key, pending.value);
}

export function chatDraftGet(key: string): string {
  if (_chatDraftPend?.key === key) return _chatDraftPend.value;
  const value: unknown = chatDraftsLoad()[key]?.v;
  return typeof value === "string" ? value : "";
}

/** What the composer of a conversation held has left it. */
export function chatDraftTaken(key: string): void {
  chatDraftFlush();
  chatDraftPut(key, "");
}

/** It was said: another tab that still shows the same words needn't offer them again. */
export function chatDraftSaid(key: string, text: string): void {
  const draft = offered.get(key) ?? text;
  // What was sent in place of it leaves it to whoever has typed it.
  otherTabs.postMessage({ key, texts: text.includes(draft.trim()) ? [text, draft] : [text] });
}

/** The draft that each conversation has offered last. Another tab may still show it when more of it has been sent. */
const offered = new Map<string, string>();

const otherTabs = new BroadcastChannel(CHAT_DRAFTS_LS);
otherTabs.onmessage = ({ data }: MessageEvent<{ key: string; texts: string[] }>) => {
  const isIt = (draft: string) => data.texts.some((text) => text.trim() === draft.trim());
  // It was only offered here, and finished there.
  const isFinished = (draft: string) =>
    draft === offered.get(data.key) && data.texts.some((text) => text.includes(draft.trim()));
  for (const { saidElsewhere } of watchers) saidElsewhere?.(data.key, isIt);
  for (const input of composersOf(data.key))
    if (isIt(input.value) || isFinished(input.value)) fill(input, "");
  if (isIt(chatDraftGet(data.key))) chatDraftTaken(data.key);
};

/** What was typed in a conversation that its owner has given up goes on in another, behind what was typed there. */
export function chatDraftMove(from: string, to: string): void {
  if (from === to) return;
  const typed = composersOf(from).find(({ value }) => value.trim())?.value ?? chatDraftGet(from);
  // A field that has just got this name still holds what was typed under the old one.
  const there =
    composersOf(to).find(({ value }) => value.trim() && value !== typed)?.value ?? chatDraftGet(to);
  // Another tab may have been quicker, with the beginning of the same words.
  const texts = (typed.startsWith(there.trim()) ? [typed] : [there, typed]).filter((text) => text.trim());
  chatDraftFlush();
  chatDraftPut(to, texts.join("\n\n"));
  chatDraftPut(from, "");
  // Left as it is, a composer would store them once more.
  for (const input of composersOf(from)) fill(input, "");
  for (const input of composersOf(to)) fill(input, chatDraftGet(to));
  for (const { moved } of watchers) moved?.(from, to);
}

/** Where the owner has begun to write and hasn't said anything yet, the latest first. */
export const chatFirstDrafts = (): string[] =>
  Object.entries(chatDraftsLoad())
    .filter(([, draft]) => draft?.first)
    .map(([key]) => key)
    .reverse();

interface ComposerWatcher {
  /** A text area has come to serve a conversation: it was just built, or has changed hands. */
  serves(input: HTMLTextAreaElement): void;
  /** What waited in a deleted conversation belongs to another one now. */
  moved?(from: string, to: string): void;
  /** Another tab has said something, which may be what the composer holds. */
  saidElsewhere?(draftKey: string, isIt: (text: string) => boolean): void;
  /** What waits there beside the text, as lists name it. */
  beside?(draftKey: string): readonly string[];
}

const watchers: ComposerWatcher[] = [];

/** For what a composer holds beside its text. */
export function onComposer(watcher: ComposerWatcher): void {
  watchers.push(watcher);
}

/** What waits in a conversation beside its text, whether or not it is on screen. */
export const chatDraftBeside = (key: string): string[] =>
  watchers.flatMap(({ beside }) => beside?.(key) ?? []);

/** The text areas on the page that serve a conversation and can be written in. */
export function composersOf(key: string): HTMLTextAreaElement[] {
  return composers().filter((input) => keyOf(input) === key);
}

const composers = () => [
  ...document.querySelectorAll<HTMLTextAreaElement>("textarea[data-draft-key]:enabled"),
];

/** Where something waits for somebody, with whom there may be several conversations. */
export const chatDraftsFor = (partner: string): string[] =>
  [...new Set([...Object.keys(chatDraftsLoad()), ...composers().map(keyOf)])].filter(
    (key) => partnerOf(key) === partner && chatDraftPreview(key) !== "",
  );

/** The beginning of what waits somewhere, in one line. */
export const previewOf = (texts: readonly string[]): string =>
  trunc(texts.filter(Boolean).join(" ").replace(/\s+/g, " ").trim(), PREVIEW_LENGTH);

/** The beginning of a draft in one line, or what waits without words. */
export const chatDraftPreview = (key: string): string =>
  previewOf([chatDraftGet(key).trim() || chatDraftBeside(key).join("、")]);

/** What a conversation list shows in place of the last message. */
export function chatDraftPreviewHTML(key: string): Markup {
  const draft = chatDraftPreview(key);
  return draft ? html`<span class="list-draft">[草稿] <span data-no-i18n>${draft}</span></span>` : nothing;
}

/** A text area as it was before its composer is drawn again. */
interface DraftSnapshot {
  readonly key: string;
  readonly value: string;
  readonly focus: boolean;
  readonly selStart: number;
  readonly selEnd: number;
}

const textArea = (id: string) => document.getElementById(id) as HTMLTextAreaElement | null;
const keyOf = (input: HTMLTextAreaElement) => input.dataset.draftKey ?? "";

export function chatCaptureDraft(id: string): DraftSnapshot | null {
  const input = textArea(id);
  if (input && !input.disabled) noteOnLeaving(keyOf(input), input.value);
  return (
    input && {
      key: keyOf(input),
      value: input.value,
      focus: input === document.activeElement,
      selStart: input.selectionStart,
      selEnd: input.selectionEnd,
    }
  );
}

/** Fills a text area that was drawn anew: as it was, or from its draft if it now belongs to another conversation. */
export function chatRestoreDraft(id: string, snapshot: DraftSnapshot | null): void {
  const input = textArea(id);
  if (!input) return;
  const key = keyOf(input);
  const before = snapshot?.key && key && snapshot.key !== key ? null : snapshot;
  // One that can't be used stays empty; its draft comes back when it can.
  if (before?.value && !input.disabled) fill(input, before.value);
  else fillFromDraft(input);
  for (const { serves } of watchers) serves(input);
  if (!before?.focus) return;
  input.focus();
  input.setSelectionRange(before.selStart, before.selEnd);
}

/** Hands a text area that stays on the page to another conversation. */
export function chatDraftBind(id: string, key: string): void {
  const input = textArea(id);
  if (!input || !key || keyOf(input) === key) return;
  const before = keyOf(input);
  input.dataset.draftKey = key;
  if (isNameOf(key, before)) {
    chatDraftMove(before, key);
  } else if (before && !input.disabled) {
    // What is on its way belongs where it was said.
    if (!input.readOnly) noteOnLeaving(before, input.value);
    fill(input, "");
  }
  fillFromDraft(input);
  for (const { serves } of watchers) serves(input);
}

function fill(input: HTMLTextAreaElement, text: string): void {
  input.value = text;
  chatAutoGrow(input);
}

function fillFromDraft(input: HTMLTextAreaElement): void {
  const draft = chatDraftGet(keyOf(input));
  if (!draft || input.disabled || input.value) return;
  fill(input, draft);
  offered.set(keyOf(input), draft);
}

/**
 * Also catches what code has put into a text area, such as the name of a member. An empty one says nothing: code
 * empties it for a send, which may yet fail.
 */
function noteOnLeaving(key: string, value: string): void {
  if (value.trim()) chatDraftNote(key, value);
  chatDraftFlush();
}

function chatDraftTrack(event: Event): void {
  const input = event.target;
  if (!(input instanceof HTMLTextAreaElement) || input.disabled || input.readOnly || !keyOf(input)) return;
  const note = event.type === "input" ? chatDraftNote : noteOnLeaving;
  note(keyOf(input), input.value);
}

/** Keeps the words of a page that closes, behind what is stored already. */
function chatDraftLeave(key: string, text: string): void {
  if (key && text.trim()) chatDraftPut(key, both(chatDraftGet(key), text), true);
}

/** Two texts in one, unless one holds the other. */
function both(first: string, second: string): string {
  if (second.includes(first.trim())) return second;
  return first.includes(second.trim()) ? first : `${first}\n${second}`;
}

/** Another tab may have stored its own text in the place of this one. */
function leaveAll(): void {
  chatDraftFlush();
  for (const input of composers()) if (!input.readOnly) chatDraftLeave(keyOf(input), input.value);
}

/** Takes over what another tab has left behind, or typing here would replace it. */
function takeOver({ key: store, oldValue, newValue }: StorageEvent): void {
  if (store !== CHAT_DRAFTS_LS) return;
  const [before, now] = [draftsIn(oldValue ?? ""), draftsIn(newValue ?? "")];
  for (const input of composers()) {
    const key = keyOf(input);
    const draft = now[key];
    const known = before[key]?.left && before[key].t === draft?.t;
    if (!draft?.left || known) continue;
    fill(input, both(input.value, draft.v));
    chatDraftNote(key, input.value);
  }
}

/** The owner turns to another window: typing there would replace what no composer here holds any more. */
function letGo(): void {
  chatDraftFlush();
  for (const key of storedHere) {
    const text = chatDraftGet(key);
    if (text && composersOf(key).length === 0) chatDraftPut(key, text, true);
  }
}

document.addEventListener("input", chatDraftTrack, true);
document.addEventListener("focusout", chatDraftTrack, true);
document.addEventListener("visibilitychange", () => {
  if (document.hidden) letGo();
});
addEventListener("blur", letGo);
addEventListener("pagehide", leaveAll);
addEventListener("storage", takeOver);
