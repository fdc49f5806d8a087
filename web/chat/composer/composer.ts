// What makes a composer, in every kind of conversation: a text area with the key of its conversation's drafts, and around
// it what else goes along with a message: a quote (quote-chip.ts), attachments (tray.ts), emoji.

const COMPOSERS = ".composer, .grp-composer, [data-mc]";

/** The composer around one of its parts. */
export const composerOf = (part: Element): HTMLElement | null => part.closest<HTMLElement>(COMPOSERS);
