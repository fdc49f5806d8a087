// The button for a finger or a face. Where one was set up on this very device, the page asks for it by itself, once.

import { host } from "../../core/device/host";
import {
  CANCELLED,
  madeHere,
  signInThroughApp,
  signInWithPasskey,
  tellApp,
  whyNoFinger,
} from "../biometrics";
import { enter } from "./enter";
import { $, page, say, setButtons } from "./page";
import type { AuthStatus } from "./records";

const PROMPT_MS = 40_000;

const inApp = (): boolean => Boolean(host.QuazelLocal?.biometricLogin);

/** Signing out loads the page anew: whoever has just gone isn't asked back in, which some confirm at once. */
const isReloaded = performance
  .getEntriesByType("navigation")
  .some((entry) => (entry as PerformanceNavigationTiming).type === "reload");
let hasPrompted = isReloaded;

export function offerFinger({ biometric }: AuthStatus, mayPrompt: boolean): void {
  const isEnrolled = inApp() ? Boolean(tellApp("biometricEnrolled")) : madeHere.get() !== "";
  const isOffered = inApp() ? isEnrolled : biometric && "credentials" in navigator;
  const button = $<HTMLButtonElement>("finger");
  button.hidden = !isOffered;
  if (!mayPrompt || hasPrompted || !isOffered || !isEnrolled || button.disabled || page.frozen) return;
  hasPrompted = true;
  useFinger(true);
}

export async function useFinger(byItself = false): Promise<void> {
  page.prompting = true;
  setButtons();
  say("");
  try {
    await (inApp() ? signInThroughApp(PROMPT_MS) : signInWithPasskey());
  } catch (failure) {
    const why = whyNoFinger(failure);
    if (!byItself || why !== CANCELLED) say(why);
    return;
  } finally {
    page.prompting = false;
    setButtons();
  }
  // The password may have been quicker.
  if (!page.busy && !page.leaving) await enter();
}
