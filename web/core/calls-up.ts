// Functions that the core calls by name and that no folder owns yet. Whoever builds one exposes it from its own
// folder and deletes its line here.

import type { Markup } from "./markup";

declare module "./by-name" {
  interface Named {
    acctPollStatus(): void;
    /** Downloads a file of the daemon under its name. */
    fileDownload(address: string, name: string): void;
    /** Shows the file of a link in the viewer, for the link's click; false when it did. */
    fileLinkOpen(link: HTMLElement, event: Event): boolean;
    /** A file name that keeps its extension when it is cut short. */
    fileNameHTML(name: string): Markup;
    fileTypeIconName(name: string): string;
    loadAppNames(): void;
    /** Opens the sheet with the friend requests that wait. */
    mFriendRequests(): void;
    notificationRouteBegin(): void;
    /** True when it replaced the address, which begins another route. */
    notificationRouteNormalize(): boolean;
    /** Shows a file in the viewer; with a gallery the owner can page through its files. */
    openFile(
      address: string,
      name?: string,
      gallery?: { items: { url: string; name: string }[]; index: number },
    ): void;
    organizationLoadPreferences(): void;
    organizationPopoutBoot(): void;
    /** The organization whose office this window is; "" for the ordinary panel. */
    organizationPopoutID(): string;
    organizationResizeShell(): void;
    paintHomeAppEntry(): void;
    refreshHomeAppEntry(): void;
    refreshMattersBadge(force?: boolean): void;
    syncIndicatorRender(): void;
    updLocalAppVersion(): string;
  }
}
