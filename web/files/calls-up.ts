// Functions that the viewer calls by name and that nobody owns yet. Whoever builds one exposes it from its own file and
// deletes its line here.

declare module "../core/by-name" {
  interface Named {
    /** Shares the markdown file in the viewer as one long picture. */
    fileViewerShare(): void;
    /** Whether this browser or app can make such pictures. */
    mdShareAvailable(): boolean;
  }
}

export {};
