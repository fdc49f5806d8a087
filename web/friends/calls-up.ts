// Functions that the conversations with friends call by name and that aren't built yet. Whoever builds one exposes it from
// its own file and deletes its line here.

import type { Markup } from "../core/markup";

declare module "../core/by-name" {
  interface Named {
    a2aFriendSettings(fingerprint: string): void;
    /** Opens the panel with a conversation's history. */
    chOpen(key: string, title: string): void;
    /** After how long of the owner's silence the Vozud takes over again, and the way to change that. */
    dmRevertHint(mode: string, short?: boolean): string;
    dmRevertSelectHTML(fingerprint: string, mode: string): Markup;
  }
}
