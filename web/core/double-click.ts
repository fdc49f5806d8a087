// The second half of a double click, or of a double tap, was meant for what the first half has pressed, and not for what
// that has put in its place: another page, the next row, the button of a dialog. Nor does it fold up what the first half has
// unfolded. What really wants several quick presses, such as paging, carries `data-again`.

import { controlAt, isSameControl } from "./controls";
import { nothingHappens } from "./nothing-happens";

let pressed: Element | null = null;

addEventListener(
  "click",
  (event) => {
    const control = controlAt(event.target);
    if (event.detail === 1) {
      pressed = control;
    } else if (event.detail > 1 && (unfolds(control) || (control !== pressed && !isAgain(control)))) {
      event.preventDefault();
      event.stopImmediatePropagation();
      nothingHappens("it is the second half of a double click", control);
    }
  },
  true,
);

const unfolds = (control: Element | null): boolean =>
  !!control && control.matches("[aria-expanded], summary") && !control.matches("[data-again]");

const isAgain = (control: Element | null): boolean =>
  !!control &&
  (control.matches("[data-again]") || (!!pressed && !pressed.isConnected && isSameControl(control, pressed)));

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
