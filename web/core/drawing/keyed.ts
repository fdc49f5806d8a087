// Lists that change a little: a row whose markup is the same as last time keeps its very element, with its
// pictures, focus and open parts. Conversations, conversation lists and the sidebar are drawn this way, so a poll
// that brings one new message adds one row, and one that brings nothing writes nothing.

import { drawnOver, element, type Markup } from "../markup";

export interface Row {
  /** Unique within the list and the same for the same thing at the next drawing. */
  readonly key: string;
  /** One element. */
  readonly markup: Markup | (() => Markup);
  /** Everything the markup is made of. With it, the markup of an unchanged row isn't even built. */
  readonly made?: string;
}

const sources = new WeakMap<Element, { key: string; made: string }>();

export const keyOf = (row: Element): string | undefined => sources.get(row)?.key;

/**
 * Switches that act at once. Their owner flips them without a drawing, so each drawing sets them to what their markup says; a
 * wish that is still under way belongs into it. Those of a form have an id, and wait to be saved.
 */
const SWITCHES = ".sw[onchange]:not([id])";

/**
 * Makes the children of `host` these rows. `adopt` may carry something over from a row that is about to be
 * replaced (a picture that has loaded). Says whether it wrote anything.
 */
export function drawRows(
  host: Element,
  rows: readonly Row[],
  adopt?: (old: Element, fresh: Element) => void,
): boolean {
  const wanted = new Set(rows.map((row) => row.key));
  const byKey = new Map<string, Element>();
  let wrote = false;
  for (const child of [...host.children]) {
    const key = keyOf(child);
    if (key !== undefined && wanted.has(key) && !byKey.has(key)) byKey.set(key, child);
    else {
      child.remove();
      wrote = true;
    }
  }
  let next = host.firstElementChild;
  for (const { key, markup, made } of rows) {
    const old = byKey.get(key);
    byKey.delete(key);
    const built = made === undefined ? markupOf(markup) : null;
    const source = built ? built.text : made!;
    if (old && sources.get(old)!.made === source) {
      if (old === next) next = next.nextElementSibling;
      else {
        host.insertBefore(old, next);
        wrote = true;
      }
      continue;
    }
    const fresh = element(built ?? markupOf(markup));
    sources.set(fresh, { key, made: source });
    if (old) adopt?.(old, fresh);
    // For a moment both are there, and a browser that holds on to a focused field would scroll after the old one.
    if (old instanceof HTMLElement) old.style.overflowAnchor = "none";
    host.insertBefore(fresh, next);
    if (old === next) next = next?.nextElementSibling ?? null;
    old?.remove();
    wrote = true;
  }
  for (const one of host.querySelectorAll<HTMLInputElement>(SWITCHES)) one.checked = one.defaultChecked;
  if (wrote) drawnOver(host);
  return wrote;
}

const markupOf = (markup: Row["markup"]): Markup => (typeof markup === "function" ? markup() : markup);

const controlsOf = (row: Element) => [
  row,
  ...row.querySelectorAll<HTMLElement>("a, button, input, select, textarea, summary"),
];

const foldsOf = (row: Element): HTMLDetailsElement[] =>
  row instanceof HTMLDetailsElement ? [row] : [...row.querySelectorAll("details")];

/**
 * An `adopt` for rows that are drawn again while the owner is using them: the focus stays, the caret in a text, its place, and
 * what is folded or unfolded.
 */
export function keepFocus(old: Element, fresh: Element): void {
  const folds = foldsOf(old);
  for (const [i, fold] of foldsOf(fresh).entries()) fold.open = folds[i]?.open ?? fold.open;
  // Who has sent a long text off sees its end again if it is refused.
  for (const { id, scrollTop } of old.querySelectorAll("textarea[id]"))
    if (scrollTop > 0)
      queueMicrotask(() => fresh.querySelector(`#${CSS.escape(id)}`)?.scrollTo(0, scrollTop));
  const focused = document.activeElement as HTMLInputElement;
  const at = controlsOf(old).indexOf(focused);
  if (at < 0) return;
  const { selectionStart: from, selectionEnd: to } = focused;
  // Choices that don't fit scroll sideways.
  const scrolled = focused.parentElement!.scrollLeft;
  // The new row isn't on the page yet; by then the focus may have been given to something else.
  queueMicrotask(() => {
    if (document.activeElement !== document.body) return;
    const controls = controlsOf(fresh) as HTMLInputElement[];
    const isSame = (one?: Element) =>
      one !== undefined &&
      (focused.id ? one.id === focused.id : one.getAttribute("onclick") === focused.getAttribute("onclick"));
    // Others may have come or gone before it.
    const same = isSame(controls[at]) ? controls[at] : controls.find(isSame);
    // What was pressed may be gone by now, or switched off: then its neighbour has the focus.
    const control = [same, ...controls.slice(0, at + 1).reverse(), ...controls.slice(at + 1)].find((one) => {
      one?.focus({ preventScroll: true });
      return one === document.activeElement;
    });
    if (scrolled > 0 && control) control.parentElement!.scrollLeft = scrolled;
    if (typeof control?.selectionStart === "number") control.setSelectionRange(from, to);
  });
}
