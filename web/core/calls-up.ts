// Functions that the core calls by name and that no folder owns yet. Whoever builds one exposes it from its own
// folder and deletes its line here.

export {};

declare module "./by-name" {
  interface Named {
    acctPollStatus(): void;
    loadAppNames(): void;
    organizationLoadPreferences(): void;
    organizationPopoutBoot(): void;
    /** The organization whose office this window is; "" for the ordinary panel. */
    organizationPopoutID(): string;
    organizationResizeShell(): void;
    paintHomeAppEntry(): void;
    refreshHomeAppEntry(): void;
    syncIndicatorRender(): void;
  }
}
