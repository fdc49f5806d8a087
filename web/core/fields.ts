// Fields of forms: what stands in them, what is stored, and what of it is on its way (saving.ts), also when their form is drawn
// anew meanwhile (keyed.ts).

export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const isTick = (field: Field): field is HTMLInputElement => ["checkbox", "radio"].includes(field.type);
export const contentOf = (field: Field): string => (isTick(field) ? String(field.checked) : field.value);

export function fill(field: Field, content: string): void {
  if (isTick(field)) field.checked = content === "true";
  // A list that has no such choice any more stays as it is.
  else if (!(field instanceof HTMLSelectElement) || [...field.options].some(({ value }) => value === content))
    field.value = content;
}

/** What was stored when the field was drawn, or since. */
export function storedIn(field: Field): string {
  if (isTick(field)) return String(field.defaultChecked);
  // Text from Windows has other line ends than fields give.
  if (!(field instanceof HTMLSelectElement)) return field.defaultValue.replaceAll("\r\n", "\n");
  const all = [...field.options];
  return (all.find(({ defaultSelected }) => defaultSelected) ?? all[0])?.value ?? "";
}

export function store(field: Field, content: string): void {
  const standing = contentOf(field);
  if (isTick(field)) field.defaultChecked = content === "true";
  else if (field instanceof HTMLSelectElement)
    for (const option of field.options) option.defaultSelected = option.value === content;
  else field.defaultValue = content;
  fill(field, standing);
}

/** By field, the saves that may have arrived and aren't stored for certain; without `content` nobody knows of one. */
export const sent = new WeakMap<Element, Set<{ content?: string }>>();

/** What stands in the field is on its way. */
export const isBeingSaved = (field: Field): boolean =>
  [...(sent.get(field) ?? [])].at(-1)?.content === contentOf(field);

/** Back to what it was, a field is a change as well while something else is on its way, or may have arrived. */
export const isChanged = (field: Field): boolean =>
  !!sent.get(field)?.size || contentOf(field) !== storedIn(field);

const successors = new WeakMap<Element, Element>();

/** The field that stands in its place by now, if its form was drawn anew meanwhile. */
export function standingFor<E extends Element>(field: E): E {
  const next = successors.get(field) as E | undefined;
  return next ? standingFor(next) : field;
}

/** Another field takes its place, and with it what is on its way. */
export function succeed(field: Element, next: Element): void {
  successors.set(field, next);
  const tries = sent.get(field);
  if (tries) sent.set(next, tries);
}
