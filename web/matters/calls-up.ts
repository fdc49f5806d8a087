// Functions that the matters pages call by name and that higher folders will own. Whoever builds one exposes it from its own
// folder and deletes its line here.

export {};

declare module "../core/by-name" {
  interface Named {
    /** Counts again what waits in the message centre. */
    refreshPendingBadge(): void;
  }
}
