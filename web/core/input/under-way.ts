// Shows that a press is under way (`aria-busy`), also where its control is drawn anew meanwhile.

import { showPresses } from "../by-name";
import { nowOf } from "./controls";

const underWay = new Set<{ control: Element }>();

const mark = (): void => {
  for (const press of underWay) {
    press.control = nowOf(press.control) ?? press.control;
    press.control.setAttribute("aria-busy", "true");
  }
};
const drawn = globalThis.document && new MutationObserver(mark);

showPresses((pressed) => {
  // What was chosen in a menu goes with it, and the focus is back on the menu's button.
  const press = { control: nowOf(pressed) ?? document.activeElement?.closest("[onclick]") ?? pressed };
  underWay.add(press);
  mark();
  drawn.observe(document.body, { childList: true, subtree: true });
  return () => {
    underWay.delete(press);
    press.control.removeAttribute("aria-busy");
    if (underWay.size === 0) drawn.disconnect();
  };
});
