// The end of an organization's page in the panel, and its full screen, which must never outlive it.

import { type OrgView, organizationIsActive } from "../state";

/** Returns a check that holds while this very page is mounted. Its view may live on, with another page or none. */
export function mountGuard(view: OrgView): () => boolean {
  const { channel } = view;
  return () => organizationIsActive(view) && view.channel === channel;
}

/** Whatever still runs for the page finds its channel gone, and is dropped. */
export function organizationStopFrame(view: OrgView | null): void {
  if (!view) return;
  if (view.listener) removeEventListener("message", view.listener);
  clearTimeout(view.bridgeTimer);
  view.authTimer?.();
  view.frame?.remove();
  organizationClearFullscreen(view);
  Object.assign(view, {
    frame: undefined,
    channel: undefined,
    listener: undefined,
    bridgeTimer: undefined,
    authTimer: undefined,
    bridgeSeen: false,
    snapshot: null,
  });
}

/** On the phone an office may have the whole screen: everything around the page then hides. */
export function organizationSetFullscreen(view: OrgView, on: boolean): void {
  view.fullscreen = on;
  document.documentElement.classList.toggle("org-office-fullscreen", on);
}

export function organizationClearFullscreen(view: OrgView | null): void {
  if (view) view.fullscreen = false;
  document.documentElement.classList.remove("org-office-fullscreen");
}
