// Text that was typed and not sent. Every text area with a `data-draft-key` keeps its draft by itself: it survives
// redraws, a change of conversation and the end of the page. Drafts stay on this device.
//
// A send goes through `chatDraftSending` before its text area is emptied and `chatDraftSent` when its outcome is
// known. In between the text stays stored, but isn't shown as a draft.
//
// The key names the conversation for everything else that waits in its composer, too (`onComposer`). Several tabs may
// show the same one: each keeps its own text, and only what was sent or left behind concerns the others.

import { isRecord } from "../../core/daemon";
import { toast } from "../../core/feedback";
import { trunc } from "../../core/format";
import { html, type Markup, nothing } from "../../core/markup";
import { chatAutoGrow } from "../../core/typing";
import { sessIdFor } from "../people/session-ids";
import { VOZUD } from "../state";
import {
  conversationsSentTo,
  forgetSent,
  type History,
  historyIn,
  historyRead,
  isSentFrom,
  isUnanswered,
  moveSent,
  type OnItsWay,
  sentTo,
  setsOut,
} from "./on-its-way";
import { chatQuoteSplit } from "./quotes";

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
  /** What of it was on its way then, and may have arrived. */
  readonly way?: readonly OnItsWay[];
  /** The owner has said nothing there yet. */
  readonly first?: boolean;
}

/** The conversation that a text area belongs to. Friends use `peer:<fingerprint>`. */
export function chatDraftKey(kind: string, id?: string, conv?: string): string {
  if (kind === "ag") return ["ag", encodeURIComponent(id ?? ""), conv].filter(Boolean).join(":");
  if (kind !== "vozud") return `${kind}:${id}`;
  if (conv) return `vozud:${conv}`;
  return id ? `vozud:org:${id}` : "vozud";
}

/** Whom a conversation is with, as lists name them. */
export function chatDraftPartner(key: string): string {
  const [kind, id = ""] = key.split(":");
  if (kind === "peer") return id;
  return kind === "g" ? `g_${id}` : kind === "ag" ? `ag_${decodeURIComponent(id)}` : VOZUD;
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

export function chatDraftPut(
  key: string,
  value: string,
  left = false,
  unsure: readonly OnItsWay[] = [],
): void {
  const all = chatDraftsLoad();
  const known = [...(all[key]?.way ?? []), ...sentTo(key).filter(({ isLost }) => isLost), ...unsure];
  const way = known.filter(
    ({ text }, i) => without(value, text) !== value && known.findIndex((one) => one.text === text) === i,
  );
  const drafts = Object.entries(all).filter(([other]) => other !== key);
  const first = historyIn(key) ? hasSaidNothing(key) : all[key]?.first;
  const more = { ...(left && { left }), ...(way.length > 0 && { way }), ...(first && { first }) };
  if (value.trim()) drafts.push([key, { v: value, t: Date.now(), ...more }]);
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

const inflight = (key: string) => sentTo(key).filter(isUnanswered);

const hasSaidNothing = (key: string) =>
  historyIn(key)?.said.length === 0 && !sentTo(key).some(({ takenAt }) => takenAt !== undefined);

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

function chatDraftGet(key: string): string {
  if (_chatDraftPend?.key === key) return _chatDraftPend.value;
  const value: unknown = chatDraftsLoad()[key]?.v;
  return typeof value === "string" ? value : "";
}

/** The draft that may be shown: not a text that is being sent. */
function chatDraftRestorable(key: string): string {
  const draft = chatDraftGet(key);
  return inflight(key).some(({ text }) => isSentFrom(draft, text)) ? "" : draft;
}

/**
 * The history was read. What was on its way as a page was closed, or was given up for lost, and is there now, is no draft any
 * more. `asked` says when the read began.
 */
export function chatDraftHeard(key: string, history: History, asked = performance.now()): void {
  const lost = sentTo(key).filter(({ isLost }) => isLost);
  const stored = chatDraftsLoad()[key]?.way ?? [];
  const older = stored.filter(({ text }) => !lost.some((one) => one.text === text));
  historyRead(key, history, older);
  for (const { isHeard, text } of [...older, ...lost]) if (isHeard) takeOut(key, text);
  for (const { heard } of watchers) heard?.(key, asked);
}

/** It has arrived after all. */
function takeOut(key: string, text: string): void {
  for (const input of composersOf(key)) {
    const rest = without(input.value, text);
    if (rest === input.value) continue;
    fill(input, rest);
    toast("刚才那句其实送到了，已经从输入框里拿掉");
  }
  const draft = chatDraftGet(key);
  chatDraftFlush();
  chatDraftPut(key, without(draft, text));
}

/** A draft without the lines of a text that it holds, whose quote may be gone. */
function without(draft: string, text: string): string {
  const lines = `\n${draft.trim()}\n`;
  const part = [text, chatQuoteSplit(text).rest]
    .map((words) => words.trim() && `\n${words.trim()}\n`)
    .find((words) => words && lines.includes(words));
  return part ? lines.replace(part, () => "\n").trim() : draft;
}

/** `body` is the text as it is sent, with what stands in front of it. */
export function chatDraftSending(key: string, text: string, body = text): OnItsWay {
  chatDraftFlush();
  return setsOut(key, text, body);
}

/**
 * Ends a send. What the owner has typed since stays; a text that wasn't sent becomes the draft again. `mayArrive` says that
 * nobody knows whether it was.
 */
export function chatDraftSent(
  key: string,
  body: string,
  ok: boolean,
  mayArrive = false,
  sent = inflight(key).find(({ text }) => isSentFrom(text, body)),
): void {
  if (!key) return;
  if (ok) {
    if (sent) sent.takenAt = performance.now();
    // Said once more, it was meant to be the same.
    for (const one of sentTo(key))
      if (one === sent ? !historyIn(key) : one.isLost && isSentFrom(one.text, body)) forgetSent(key, one);
    forget(key, body);
    const draft = offered.get(key) ?? body;
    // What was sent in place of it leaves it to whoever has typed it.
    otherTabs.postMessage({ key, texts: body.includes(draft.trim()) ? [body, draft] : [body] });
    return;
  }
  if (sent && mayArrive) sent.isLost = true;
  else if (sent) forgetSent(key, sent);
  if (!chatDraftRestorable(key).trim()) {
    chatDraftFlush();
    chatDraftPut(key, body);
  }
}

function forget(key: string, body: string): void {
  if (!isSentFrom(chatDraftGet(key), body)) return;
  chatDraftFlush();
  chatDraftPut(key, "");
}

/** The draft that each conversation has offered last. Another tab may still show it when more of it has been sent. */
const offered = new Map<string, string>();

const otherTabs = new BroadcastChannel(CHAT_DRAFTS_LS);
otherTabs.onmessage = ({ data }: MessageEvent<{ key: string; texts: string[] }>) => {
  for (const text of data.texts) {
    for (const input of composersOf(data.key)) if (isSentFrom(input.value, text)) fill(input, "");
    forget(data.key, text);
  }
};

/** What was typed in a conversation that its owner has given up goes on in another, behind what was typed there. */
export function chatDraftMove(from: string, to: string): void {
  const typed = composersOf(from).find(({ value }) => value.trim())?.value ?? chatDraftRestorable(from);
  const there = chatDraftGet(to);
  // Another tab may have been quicker, with the beginning of the same words.
  const texts = (typed.startsWith(there.trim()) ? [typed] : [there, typed]).filter((text) => text.trim());
  chatDraftFlush();
  chatDraftPut(to, texts.join("\n\n"));
  chatDraftPut(from, "");
  moveSent(from, to);
  // Left as it is, a composer would store them once more.
  for (const input of composersOf(from)) fill(input, "");
  for (const input of composersOf(to)) fillFromDraft(input);
  for (const { moved } of watchers) moved?.(from, to);
}

/** One of the owner's conversations, with their Vozud or with an agent. */
interface BegunConversation {
  readonly id: string;
  readonly agent: string;
}

/** Where the owner has begun to write and hasn't said anything yet, the latest first. The daemon lists none of them. */
export function chatDraftsBegun(): BegunConversation[] {
  const begun = Object.entries(chatDraftsLoad()).filter(([, draft]) => draft?.first);
  return begun.reverse().flatMap(([key]) => {
    const [, own, name = "", conv] = /^(?:vozud:(?!org:)(.+)|ag:([^:]+):(.+))$/.exec(key) ?? [];
    const agent = own ? VOZUD : `ag_${decodeURIComponent(name)}`;
    const id = own ?? conv;
    return id ? { id: sessIdFor(agent, id), agent } : [];
  });
}

interface ComposerWatcher {
  /** A text area has come to serve a conversation: it was just built, or has changed hands. */
  serves(input: HTMLTextAreaElement): void;
  /** What waited in a deleted conversation belongs to another one now. */
  moved?(from: string, to: string): void;
  /** The history was read; `asked` says when that began. */
  heard?(draftKey: string, asked: number): void;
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
    (key) => chatDraftPartner(key) === partner && chatDraftPreview(key) !== "",
  );

/** Whether words wait in a conversation that aren't being sent. */
export const hasDraft = (key: string): boolean => chatDraftRestorable(key).trim() !== "";

/** The beginning of a draft, in one line, or what waits without words. */
export function chatDraftPreview(key: string): string {
  const draft = hasDraft(key) ? chatDraftRestorable(key) : chatDraftBeside(key).join("、");
  return trunc(draft.replace(/\s+/g, " ").trim(), PREVIEW_LENGTH);
}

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
    noteOnLeaving(before, input.value);
    fill(input, "");
  }
  fillFromDraft(input);
  for (const { serves } of watchers) serves(input);
}

/** Whether a conversation that had none yet has got its name, as the first one does with its first message. */
function isNameOf(key: string, before: string): boolean {
  return before !== "" && key.startsWith(`${before}:`) && !key.startsWith("vozud:org:");
}

function fill(input: HTMLTextAreaElement, text: string): void {
  input.value = text;
  chatAutoGrow(input);
}

function fillFromDraft(input: HTMLTextAreaElement): void {
  const draft = chatDraftRestorable(keyOf(input));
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
  if (!(input instanceof HTMLTextAreaElement) || input.disabled || !keyOf(input)) return;
  const note = event.type === "input" ? chatDraftNote : noteOnLeaving;
  note(keyOf(input), input.value);
}

/** Keeps the words of a page that closes, behind what is stored already. */
export function chatDraftLeave(key: string, text: string): void {
  if (key && text.trim()) chatDraftPut(key, both(chatDraftGet(key), text), true);
}

/** Two texts in one, unless one holds the other. */
function both(first: string, second: string): string {
  if (second.includes(first.trim())) return second;
  return first.includes(second.trim()) ? first : `${first}\n${second}`;
}

/** Texts on their way may never arrive once the page is gone: they are kept, in front of what was typed since. */
function keepUnsent(): void {
  chatDraftFlush();
  // Another tab may have stored its own text in the place of this one.
  for (const input of composers()) chatDraftLeave(keyOf(input), input.value);
  for (const key of conversationsSentTo()) {
    for (const one of inflight(key).toReversed()) {
      const draft = chatDraftGet(key);
      const kept = draft.trim().startsWith(chatQuoteSplit(one.text).rest.trim());
      chatDraftPut(key, kept ? draft : `${one.text}\n${draft}`.trimEnd(), true, [one]);
    }
  }
}

/** Takes over what another tab has left behind, or typing here would replace it. */
function takeOver({ key: store, oldValue, newValue }: StorageEvent): void {
  if (store !== CHAT_DRAFTS_LS) return;
  const [before, now] = [draftsIn(oldValue ?? ""), draftsIn(newValue ?? "")];
  for (const input of composers()) {
    const key = keyOf(input);
    const draft = now[key];
    const known = before[key]?.left && before[key].t === draft?.t;
    if (!draft?.left || known || !chatDraftRestorable(key)) continue;
    fill(input, both(input.value, draft.v));
    chatDraftNote(key, input.value);
  }
}

document.addEventListener("input", chatDraftTrack, true);
document.addEventListener("focusout", chatDraftTrack, true);
document.addEventListener("visibilitychange", () => {
  if (document.hidden) chatDraftFlush();
});
addEventListener("pagehide", keepUnsent);
addEventListener("storage", takeOver);
