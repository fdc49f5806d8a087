// Functions that friends and their conversations call by name and that aren't built yet. Whoever builds one exposes it from
// its own file and deletes its line here.

declare module "../core/by-name" {
  interface Named {
    groupCreateDrawer(): void;
    groupJoinDrawer(): void;
    mCreateGroupSheet(): void;
    /** Given a link, it looks for the group at once. */
    mGroupJoinSheet(link?: string): void;
    mMyAgentCreateSheet(): void;
  }
}

export {};
