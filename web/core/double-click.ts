// The second half of a double click, or of a double tap, was meant for what the first half has pressed, and not for what
// that has put in its place: another page, the next row, the button of a dialog. Nor does it fold up what the first half has
// unfolded. What really wants several quick presses, such as paging, carries `data-again`.

const CONTROLS = "a[href], button, input, select, textarea, label, summary, [role=button], [onclick]";

/** What stands under the finger; a field and its label are one. */
function controlAt(target: EventTarget | null): Element | null {
  const control = target instanceof Element ? target.closest(CONTROLS) : null;
  return (control as HTMLInputElement | null)?.labels?.[0] ?? control;
}

/** Drawn anew, a control is still the same if it does the same; what asks for itself is told by what stands around it. */
function looksOf(control: Element | null): string | null | undefined {
  const deed = control?.getAttribute("onclick") ?? control?.getAttribute("href");
  return deed && !/\b(this|event)\b/.test(deed) ? deed : `${deed} ${control?.parentElement?.textContent}`;
}

let pressed: Element | null = null;
let looks: ReturnType<typeof looksOf>;

addEventListener(
  "click",
  (event) => {
    const control = controlAt(event.target);
    if (event.detail === 1) {
      pressed = control;
      looks = looksOf(control);
    } else if (event.detail > 1 && (unfolds(control) || (control !== pressed && !isAgain(control)))) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  },
  true,
);

const unfolds = (control: Element | null): boolean =>
  !!control && control.matches("[aria-expanded], summary") && !control.matches("[data-again]");

const isAgain = (control: Element | null): boolean =>
  !!control && (control.matches("[data-again]") || (!pressed?.isConnected && looksOf(control) === looks));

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
