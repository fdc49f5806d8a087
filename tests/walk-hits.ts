// What a press hits, for the looks of a walk.

export const CONTROLS = "a[href], button, input, select, textarea, summary, [role=button], [onclick]";

/** Looks while the control is scrolled into sight. */
export function scrolledTo<T>(control: Element, look: () => T): T {
  const scrolled: [Element, number, number][] = [];
  for (let box = control.parentElement; box; box = box.parentElement) {
    scrolled.push([box, box.scrollLeft, box.scrollTop]);
  }
  control.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
  const seen = look();
  for (const [box, left, top] of scrolled) box.scrollTo({ left, top, behavior: "instant" });
  return seen;
}

/** Whether a press at that place is one on the control. */
export function hits(control: Element, x: number, y: number): boolean {
  const hit = document.elementFromPoint(x, y);
  return hit !== null && (control.contains(hit) || hit.closest("label")?.control === control);
}
