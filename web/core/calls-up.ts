// Functions that the core calls by name and that no folder owns yet. Whoever builds one exposes it from its own
// folder and deletes its line here.

export {};

declare module "./by-name" {
  interface Named {
    acctPollStatus(): void;
    syncIndicatorRender(): void;
  }
}
