// What the files of the owner's conversation share: the face that each layout gives it, the sentences on their
// way and the stop under way.

import type { Markup } from "../core/markup";
import { vozudOrganizationID } from "./paging";
import type { MainChatState } from "./records";
import type { TrayItem } from "./tray";

/** What a layout brings to the conversation. */
export interface Face {
  readonly phone: boolean;
  /** Ids are the same in both layouts but for this prefix. */
  readonly prefix: "" | "m-";
  /** Holds the conversation and the composer. */
  pane(): HTMLElement | null;
  /** Whether the owner looks at this conversation. */
  onScreen(): boolean;
  /** Stands in the pane when the first read fails. */
  failed(failure: unknown): Markup;
  /** The head of the conversation. */
  head(d: MainChatState): Markup;
  /** Between the head and the messages, once there are any. */
  strip(): Markup;
  /** Greets the owner in an empty conversation. */
  welcome(): Markup;
  composer(draftKey: string, d: MainChatState): Markup;
  /** Wires a composer that was just built. */
  composerBuilt(): void;
  markRead(): void;
  /** After every read of the owner's own conversation, and after every drawing. */
  afterRead(d: MainChatState): void;
  afterDraw(d: MainChatState): void;
  /** How soon to read again after this read; 0 leaves it to the page's poll. */
  pollDelay(delay: number): number;
}

export const idOf = (face: Face, name: string) => `${face.prefix}${name}`;
export const inputOf = (face: Face) =>
  document.getElementById(idOf(face, "vozud-input")) as HTMLTextAreaElement | null;

/** Something the owner has said, from the click until the history holds it or the owner has it back. */
export interface Sentence {
  readonly since: number;
  /** The text as sent, quote included; "" when only attachments went. */
  readonly body: string;
  readonly items: readonly TrayItem[];
  /** How many such messages there were before. */
  readonly seen: number;
  readonly draftKey: string;
  readonly organization: string;
  readonly conv: string;
  /** The connection broke without an answer: only the history can tell. */
  net: boolean;
  /** Why it was refused, to stand under its bubble. */
  failure: Markup | null;
}

export const sending = {
  /** When the owner last sent anything: the next seconds are read more often. */
  at: 0,
  sentences: [] as readonly Sentence[],
};

/** What was said in the conversation of this read and isn't in its history. */
export function saidIn(d: MainChatState): Sentence[] {
  const here = vozudOrganizationID();
  return sending.sentences.filter(
    ({ organization, conv }) => organization === here && (!conv || conv === d.conv_id),
  );
}

/** Ends the wait for a sentence; false when it was over already. */
export function settle(sentence: Sentence): boolean {
  const waited = sending.sentences.includes(sentence);
  sending.sentences = sending.sentences.filter((other) => other !== sentence);
  return waited;
}

/** The owner asked to stop, and the daemon still reports the turn as running. */
export const stopping = { on: false };
