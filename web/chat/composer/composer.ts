// What makes a composer, in every kind of conversation: a text area with the key of its conversation's drafts, and around
// it what else goes along with a message: a quote (quote-chip.ts), attachments (tray.ts), emoji.

import type { Markup } from "../../core/markup";
import { isDisplayed } from "../../core/page";

/** How a composer is drawn, and wired once it is there. */
export interface ComposerForm {
  markup(): Markup;
  built(): void;
}

const COMPOSERS = ".composer, [data-mc]";
const USABLE = `:is(${COMPOSERS}) textarea[data-draft-key]:read-write:not([inert] *)`;
const SHUT = "[data-conversation] ~ * textarea[data-draft-key]:disabled:not([inert] *)";

/** The composer around one of its parts. */
export const composerOf = (part: Element): HTMLElement | null => part.closest<HTMLElement>(COMPOSERS);

/** What the conversation on the screen is written in, if anybody may write there now. */
export const inputOnScreen = (): HTMLTextAreaElement | undefined => onScreen(USABLE);

/** The conversation on the screen shows as it was. Once it is read another one may stand there. */
export const isBeingRead = (): boolean =>
  document.querySelector("[data-conversation] > .wx-convb > [inert]") !== null;

/** What stands in its place while nobody may write there, and says why. */
export const shutOnScreen = (): HTMLTextAreaElement | undefined => onScreen(SHUT);

function onScreen(inputs: string): HTMLTextAreaElement | undefined {
  const all = document.querySelectorAll<HTMLTextAreaElement>(inputs);
  return [...all].find(isDisplayed);
}
