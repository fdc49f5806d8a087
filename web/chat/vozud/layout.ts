// What the desktop and the phone each bring to the owner's conversation with their Vozud.

import type { Markup } from "../../core/markup";
import type { ComposerForm } from "../composer/composer";
import type { MainChatState } from "../records";

export interface Layout {
  readonly phone: boolean;
  /** Ids are the same in both layouts but for this prefix. */
  readonly prefix: "" | "m-";
  /** Whether the owner looks at this conversation. */
  onScreen(): boolean;
  head?(d: MainChatState): Markup;
  /** Between the head and the messages, once there are any. */
  strip(): Markup;
  composer(draftKey: string, d: MainChatState): ComposerForm;
  /** What the page around the owner's own conversation has to know of its messages. */
  shows?(d: MainChatState): void;
  drawn?(d: MainChatState): void;
  /** How soon to read again after this read; 0 leaves it to the page's poll. */
  pollDelay(delay: number): number;
}

export const idOf = ({ prefix }: Layout, name: string): string => `${prefix}${name}`;
