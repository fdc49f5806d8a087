// What the files of the owner's conversation share: the face that each layout gives it.

import type { Markup } from "../../core/markup";
import type { ComposerForm } from "../composer/composer";
import type { MainChatState } from "../records";

/** What a layout brings to the conversation. */
export interface Face {
  readonly phone: boolean;
  /** Ids are the same in both layouts but for this prefix. */
  readonly prefix: "" | "m-";
  /** Whether the owner looks at this conversation. */
  onScreen(): boolean;
  head?(d: MainChatState): Markup;
  /** Between the head and the messages, once there are any. */
  strip(): Markup;
  composer(draftKey: string, d: MainChatState): ComposerForm;
  /** After every read of the owner's own conversation. */
  taken?(d: MainChatState): void;
  drawn?(d: MainChatState): void;
  /** How soon to read again after this read; 0 leaves it to the page's poll. */
  pollDelay(delay: number): number;
}

export const idOf = (face: Face, name: string) => `${face.prefix}${name}`;
export const inputOf = (face: Face) =>
  document.getElementById(idOf(face, "vozud-input")) as HTMLTextAreaElement | null;
