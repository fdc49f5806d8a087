// The second half of a double click, or of a double tap, was meant for what the first half has pressed, and not for what
// that has put in its place: another page, the next row, the button of a dialog. Nor does it fold up what the first half has
// unfolded. What really wants several quick presses, such as paging, carries `data-again`.

import { nothingHappens } from "../nothing-happens";
import { controlAt, doesWhat, isNear } from "./controls";

/** How soon the second half of a double tap comes: an iPhone counts each half as the first. */
const SOON_MS = 400;

let isFinger = false;
addEventListener(
  "pointerdown",
  ({ pointerType }) => {
    isFinger = pointerType === "touch";
  },
  { capture: true, passive: true },
);

/** Also when nothing came of it: whoever goes on pressing means what stands there by now. */
let pressed: { readonly control: Element | null; readonly does: string } | undefined;
let last: MouseEvent | undefined;

/** The keyboard, and the panel itself, click without counting. */
function isSecondHalf(click: MouseEvent): boolean {
  if (click.detail !== 1) return click.detail > 1;
  const first = last;
  last = click;
  return isFinger && !!first && click.timeStamp < first.timeStamp + SOON_MS && isNear(click, first);
}

addEventListener(
  "click",
  (event) => {
    const control = controlAt(event.target);
    const before = pressed;
    // Once it is gone, a label doesn't know its field any more.
    const does = control ? doesWhat(control) : "";
    pressed = { control, does };
    if (!isSecondHalf(event) || control?.matches("[data-again]")) return;
    const isDrawnAnew = before?.control?.isConnected === false && does === before.does;
    const isSame = control === before?.control || isDrawnAnew;
    if (isSame && !control?.matches("[aria-expanded], summary")) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    nothingHappens("it is the second half of a double click", control);
  },
  true,
);

let beganOnControl = false;

// Nor may it select the text that has come in place of a button or a link: a page with a selection waits before it
// changes.
addEventListener(
  "mousedown",
  (event) => {
    if (event.detail < 2) beganOnControl = (event.target as Element).closest("button, a[href]") !== null;
    else if (beganOnControl) event.preventDefault();
  },
  true,
);
