// Whoever has signed out has left every page, also those in tabs of their own, which the panel's heartbeat doesn't reach.

import { every } from "../page";

const LOOKS_EVERY_MS = 5000;

/** Only the daemon's own word counts: a proxy or a tunnel may have said 401 by itself. */
export async function isSignedOut(): Promise<boolean> {
  const answer = await fetch("/api/auth/status", { cache: "no-store" }).catch(() => null);
  const status: { authed?: unknown } | null = answer?.ok ? await answer.json().catch(() => null) : null;
  return status?.authed === false;
}

/** Whoever signs in again is back at the same address. */
export const leaveForSignIn = (): void => location.replace(`/login.html${location.hash}`);

/** For a page in a tab of its own. */
export function leaveWhenSignedOut(): void {
  every(LOOKS_EVERY_MS, async () => {
    if (await isSignedOut()) leaveForSignIn();
  });
}

/** Whoever signs out may be gone in a moment: in no tab does a question about unsaved words keep the panel in sight. */
export let leavesUnasked = false;

const tabs = new BroadcastChannel("qz.signed-out");
tabs.onmessage = () => {
  leavesUnasked = true;
  leaveForSignIn();
};

export function leaveUnasked(): void {
  leavesUnasked = true;
  tabs.postMessage("");
}
