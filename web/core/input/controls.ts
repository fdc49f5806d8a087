// What can be pressed, and which control is which once its part of the page was drawn anew.

export const CONTROLS = "a[href], button, input, select, textarea, label, summary, [role=button], [onclick]";

/** What stands under the finger; a field and its label are one. */
export function controlAt(target: EventTarget | null): Element | null {
  const control = target instanceof Element ? target.closest(CONTROLS) : null;
  return (control as HTMLInputElement | null)?.labels?.[0] ?? control;
}

/** A hand moves a little between two clicks, and while it clicks. */
const NEAR = 12;
export const isNear = (a: MouseEvent, b: MouseEvent): boolean =>
  Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) < NEAR;

/** Such a call reads the same in every row, and does something else in each. */
const NAMES_ITS_ELEMENT = /\b(this|event(?!\.stop))\b/;

const DEEDS = ["onclick", "href", "onchange"];

/** What a control says that it does. */
const deedOf = (control: Element | null | undefined): string | undefined =>
  DEEDS.map((name) => control?.getAttribute(name)).find(Boolean) ?? undefined;

/** Tells controls apart: by their call, or by that of their row and their own words, and fields by their names. */
export function doesWhat(control: Element): string {
  const field = (control as HTMLLabelElement).control ?? control;
  if (field.matches("input, select, textarea")) {
    const { id, name, labels } = field as HTMLInputElement;
    // Outside of the page a field has no labels.
    const label = control.closest("label") ?? labels?.[0];
    return `${deedOf(field)} ${id || field.getAttribute("aria-label") || name || label?.textContent}`;
  }
  const deed = deedOf(control);
  if (deed && !NAMES_ITS_ELEMENT.test(deed)) return deed;
  const row = deedOf(control.parentElement?.closest("[onclick], a[href]"));
  const own = Object.values((control as HTMLElement).dataset).join(" ");
  return `${deed} ${row} ${own} ${control.getAttribute("aria-label") ?? control.textContent}`;
}

/** The element that a control is by now: drawn anew, it still does the same. Undefined when there is none any more. */
export function nowOf(control: Element, within: ParentNode = document): Element | undefined {
  if (control.isConnected) return control;
  const does = doesWhat(control);
  const deed = deedOf(control);
  // There may be thousands of others.
  const alike = deed ? DEEDS.map((name) => `[${name}="${CSS.escape(deed)}"]`).join() : CONTROLS;
  return [...within.querySelectorAll(alike)].find((one) => doesWhat(one) === does);
}
