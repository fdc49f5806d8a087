// The group's settings, which the conversation opens.

declare module "../core/by-name" {
  interface Named {
    groupSettingsDrawer(gid: string): Promise<void>;
    mGroupInfoSheet(gid: string): Promise<void>;
  }
}

export {};
