// What can be pressed, and which control is which once its part of the page was drawn anew.

export const CONTROLS = "a[href], button, input, select, textarea, label, summary, [role=button], [onclick]";

/** What stands under the finger; a field and its label are one. */
export function controlAt(target: EventTarget | null): Element | null {
  const control = target instanceof Element ? target.closest(CONTROLS) : null;
  return (control as HTMLInputElement | null)?.labels?.[0] ?? control;
}

const ASKS_FOR_ITSELF = /\b(this|event(?!\.stop))\b/;

/** The attribute that says what a control does. */
const deedOf = (control: Element | null | undefined): Attr | undefined =>
  ["onclick", "href", "onchange"]
    .map((name) => control?.getAttributeNode(name))
    .find((deed) => deed?.value) ?? undefined;

/** What asks for itself is told by the row that it stands in, or else by what stands around it. */
export function doesWhat(control: Element): string {
  const field = (control as HTMLLabelElement).control ?? control;
  const name = field.id || field.getAttribute("aria-label");
  // What stands around a field may change with it.
  if (field.matches("input, select, textarea") && name) return `${deedOf(field)?.value} ${name}`;
  const deed = deedOf(control)?.value;
  if (deed && !ASKS_FOR_ITSELF.test(deed)) return deed;
  const around = control.parentElement;
  return `${deed} ${deedOf(around?.closest("[onclick], a[href]"))?.value ?? around?.textContent}`;
}

/** Drawn anew, a control is still the same if it does the same. */
export const isSameControl = (a: Element, b: Element): boolean => a === b || doesWhat(a) === doesWhat(b);

/** The element that a control is by now; undefined when there is none any more. */
export function nowOf(control: Element): Element | undefined {
  if (control.isConnected) return control;
  const { name, value = "" } = deedOf(control) ?? {};
  const isSame = name ? `[${name}="${CSS.escape(value)}"]` : CONTROLS;
  return [...document.querySelectorAll(isSame)].find((one) => isSameControl(one, control));
}
