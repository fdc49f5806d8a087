// The four screens of the first run and the ways between them: a welcome, the sources, the name, and what the Vozud has
// recognised. Their frames stand in the page itself, so that they are there before any script.

import { expose } from "../../core/by-name";
import "../../core/input/double-click";

type Screen = "s0" | "s1" | "s2" | "s3";
const SCREENS: readonly Screen[] = ["s0", "s1", "s2", "s3"];

export const $ = <E extends HTMLElement = HTMLElement>(id: string): E => document.getElementById(id) as E;

let showing: Screen = "s0";
export const isShowing = (screen: Screen): boolean => screen === showing;

interface Moments {
  enter: () => void;
  leave?: () => void;
}
const moments: Partial<Record<Screen, Moments>> = {};

/** What a screen does when it opens and when it is left. */
export function onScreen(screen: Screen, of: Moments): void {
  moments[screen] = of;
}

export function go(screen: Screen): void {
  moments[showing]?.leave?.();
  showing = screen;
  const place = SCREENS.indexOf(screen);
  document.body.classList.toggle("welcome", place === 0);
  for (const one of SCREENS) $(one).hidden = one !== screen;
  for (const [i, step] of [...$("steps").children].entries()) {
    step.classList.toggle("done", i + 1 < place);
    step.setAttribute("aria-current", i + 1 === place ? "step" : "false");
  }
  $(screen).focus({ preventScroll: true });
  moments[screen]?.enter();
}

/** An address may name a screen; any other begins with the welcome. */
export function goWhereTheAddressSays(): void {
  const [, screen] = /^#(s[123])$/.exec(location.hash) ?? [];
  if (screen) go(screen as Screen);
}

/** The small line above a screen's button. */
export function say(screen: Screen, text: string, isError = false): void {
  const line = $(`${screen}-fine`);
  line.textContent = text;
  line.classList.toggle("err", isError);
}

expose({ go });
