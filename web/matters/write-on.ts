// Where the owner goes on writing.

import { isInSight } from "../core/page";

/** A question can stand in two places. */
export const fieldsOf = (id: string) => [
  ...document.querySelectorAll<HTMLTextAreaElement>(`#${CSS.escape(id)}`),
];

interface Options extends FocusOptions {
  /** The one of these places where it was asked for. */
  readonly place?: Element | null;
}

/** The next word goes behind what is written in a field. */
export function writeOn(id: string, { place, ...options }: Options = {}): void {
  const fields = fieldsOf(id);
  const field = fields.find((one) => place?.contains(one)) ?? fields.findLast(isInSight) ?? fields[0];
  field?.focus(options);
  field?.setSelectionRange(field.value.length, field.value.length);
}

/** What wasn't taken has lost the focus on its way, to nothing or to a heading. Whoever has gone elsewhere stays there. */
export function writeOnAgain(id: string): void {
  const { activeElement } = document;
  const place = document.getElementById(id)?.closest(".matter-action, .question-card");
  if (activeElement?.matches("body, h1, h2") || place?.contains(activeElement))
    writeOn(id, { preventScroll: true });
}
