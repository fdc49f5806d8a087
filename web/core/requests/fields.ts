// Fields of forms: what stands in them, what is stored, and what of it is on its way (saving.ts), also when their form is drawn
// anew meanwhile.

export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const hasTick = (field: Field): field is HTMLInputElement => ["checkbox", "radio"].includes(field.type);
export const contentOf = (field: Field): string => (hasTick(field) ? String(field.checked) : field.value);

export function fill(field: Field, content: string): void {
  if (hasTick(field)) field.checked = content === "true";
  // A list that has no such choice any more stays as it is.
  else if (!(field instanceof HTMLSelectElement) || [...field.options].some(({ value }) => value === content))
    field.value = content;
}

/** What was stored when the field was drawn, or since. */
export function storedIn(field: Field): string {
  if (hasTick(field)) return String(field.defaultChecked);
  // Text from Windows has other line ends than fields give.
  if (!(field instanceof HTMLSelectElement)) return field.defaultValue.replaceAll("\r\n", "\n");
  const all = [...field.options];
  return (all.find(({ defaultSelected }) => defaultSelected) ?? all[0])?.value ?? "";
}

export function store(field: Field, content: string): void {
  const standing = contentOf(field);
  if (hasTick(field)) field.defaultChecked = content === "true";
  else if (field instanceof HTMLSelectElement)
    for (const option of field.options) option.defaultSelected = option.value === content;
  else field.defaultValue = content;
  fill(field, standing);
}

/**
 * By field, what was sent from it and isn't stored for certain. `content` is gone once the answer got lost: nobody knows then what
 * the daemon has.
 */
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
function succeed(field: Element, next: Element): void {
  successors.set(field, next);
  const tries = sent.get(field);
  if (tries) sent.set(next, tries);
}

/** By a field that takes nothing while its list is read, the one before it, in which the owner has changed something. */
const held = new WeakMap<Element, Field>();

/** For `drawRows` (keyed.ts), an `adopt` for forms: what the owner has changed and not saved yet stays, where the new row still has its field. */
export function keepTyped(old: Element, fresh: Element): void {
  for (const last of old.querySelectorAll<Field>("input[id], textarea[id], select[id]")) {
    const next = fresh.querySelector<Field>(`#${CSS.escape(last.id)}`);
    if (!next) continue;
    const field = last.disabled ? held.get(last) : last;
    if (!field || !isChanged(field)) succeed(last, next);
    else if (next.disabled) {
      succeed(last, next);
      held.set(next, field);
    } else {
      const content = contentOf(field);
      const isInList = (list: HTMLSelectElement) => [...list.options].some(({ value }) => value === content);
      const isOwn = next instanceof HTMLSelectElement && field instanceof HTMLInputElement && !isInList(next);
      // A list has arrived that doesn't hold what was typed: the field stays one to type in.
      const place = isOwn && content ? (field.cloneNode() as Field) : next;
      if (place !== next) next.replaceWith(place);
      succeed(last, place);
      fill(place, content);
    }
  }
}
