// The mouse and the finger on the floating window: a press is a click unless it moves, and then it carries the window along.

import { draw } from "./look";
import { decide, float, isTooEarly, MOMENT_MS, stop, toHost } from "./state";

/**
 * Slack is the sideways and the upright distance added up, in screen pixels. A mouse that went 3
 * and 1 still clicks, as 4 is within its slack; a finger that went 3 and 3 already moves the
 * window.
 */
const MOUSE_SLACK = 4;
const FINGER_SLACK = 6;

/** Buttons that steer a matter; they never carry the window. */
function pressButton(target: Element): boolean {
  const button = target.closest<HTMLButtonElement>("[data-stop]");
  if (button) {
    // A disabled button still counts as pressed. Otherwise the press would go on to the pill or
    // row around it and open the matter.
    if (!button.disabled) stop(button.dataset.stop!);
    return true;
  }
  if (!target.closest("[data-more]")) return false;
  float.listOpen = !float.listOpen;
  draw();
  return true;
}

function press(target: Element): void {
  // The nearest marked ancestor wins, so a press on the text inside a pill counts for the pill.
  const part = target.closest<HTMLElement>("[data-choice], [data-bubble], [data-wake], [data-open]");
  if (!part) return;
  const { choice, open } = part.dataset;
  // Has to be asked before `decide`, which starts the moment anew and would make any “allow” look
  // early. `decide` is called all the same, for that very restart.
  if (isTooEarly(choice)) part.animate({ opacity: [0.5, 0.5] }, MOMENT_MS);
  if (choice) decide(choice);
  else if (part.matches("[data-bubble]")) {
    float.bubbleUntil = 0;
    toHost("float-open:#/matters");
    draw();
  } else if (part.matches("[data-wake]")) {
    // Keeps the snoozed card unfolded however long ago it was put off.
    float.snoozedOpen = true;
    draw();
  } else {
    toHost(`float-open:${open}`);
  }
}

interface Press {
  x: number;
  y: number;
  readonly target: Element;
  moved: boolean;
}

/**
 * Shared by the three mouse listeners. Null means that nothing is held, or that the press has
 * already become a drag.
 */
let held: Press | null = null;

export function useHands(): void {
  // Buttons are left to the click listener, which hears the keyboard too. Positions are those on
  // the screen, since ones within the window would shift as it moves.
  addEventListener("mousedown", ({ button, screenX: x, screenY: y, target }) => {
    if (button === 0 && !(target as Element).closest("button"))
      held = { x, y, target: target as Element, moved: false };
  });
  addEventListener("mousemove", ({ screenX, screenY }) => {
    if (!held || Math.abs(screenX - held.x) + Math.abs(screenY - held.y) <= MOUSE_SLACK) return;
    // Let go of before the drag starts, so that the mouseup after it doesn't count as a click and
    // the host is told once.
    held = null;
    toHost("float-drag");
  });
  addEventListener("mouseup", () => {
    const pressed = held;
    held = null;
    if (pressed) press(pressed.target);
  });
  // A press by keyboard comes with a detail of 0 and passes. Clicks beside buttons are ignored
  // here because mouseup has dealt with them.
  addEventListener("click", ({ target, detail }) => {
    const element = target as Element;
    // The second half of a double click was meant for what the first half has pressed.
    if (detail < 2 && element.closest("button") && !pressButton(element)) press(element);
  });
  addEventListener("contextmenu", (event) => {
    event.preventDefault();
    toHost("float-hide");
  });
  useFinger();
}

function useFinger(): void {
  let finger: Press | null = null;
  addEventListener(
    "touchstart",
    ({ touches, target }) => {
      const { screenX: x, screenY: y } = touches[0]!;
      finger = { x, y, target: target as Element, moved: false };
    },
    { passive: true },
  );
  addEventListener(
    "touchmove",
    (event) => {
      const { screenX, screenY } = event.touches[0]!;
      if (!finger) return;
      const dx = screenX - finger.x;
      const dy = screenY - finger.y;
      if (!finger.moved && Math.abs(dx) + Math.abs(dy) < FINGER_SLACK) return;
      // Keeps the page from scrolling along; the browser heeds it only because the listener is
      // registered as not passive.
      event.preventDefault();
      // Measures the next step from here. A finger going from 100 to 107 and on to 110 sends 7 and
      // then 3, or 14 and 6 at a pixel ratio of 2.
      Object.assign(finger, { moved: true, x: screenX, y: screenY });
      const ratio = devicePixelRatio || 1;
      toHost(`float-moveby:${Math.round(dx * ratio)},${Math.round(dy * ratio)}`);
    },
    { passive: false },
  );
  addEventListener(
    "touchend",
    (event) => {
      const lifted = finger;
      finger = null;
      // Without this the browser adds a click of its own.
      event.preventDefault();
      // Buttons are handled here as well, since no click follows a touch.
      if (lifted?.moved) toHost("float-moveend");
      else if (lifted && !pressButton(lifted.target)) press(lifted.target);
    },
    { passive: false },
  );
}
