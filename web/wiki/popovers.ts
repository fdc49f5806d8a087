// What unfolds below a button of the wiki, such as the dimensions below the score. A click anywhere else closes it, and so
// does Escape.

/** Shows or hides the panel that follows its button, of the class `wk-pop`; without a wish it flips it. */
export function unfold(id: string, open?: boolean): void {
  const panel = document.getElementById(id);
  const button = panel?.previousElementSibling as HTMLElement | null | undefined;
  if (!panel || !button) return;
  if (!panel.hidden && panel.contains(document.activeElement)) button.focus();
  panel.hidden = !(open ?? panel.hidden);
  button.setAttribute("aria-expanded", String(!panel.hidden));
}

function foldAll(except?: EventTarget | null): void {
  for (const panel of document.querySelectorAll(".wk-pop:not([hidden])"))
    if (!panel.parentElement!.contains(except as Node | null)) unfold(panel.id, false);
}

document.addEventListener("click", ({ target }) => foldAll(target));
document.addEventListener("keydown", ({ key }) => key === "Escape" && foldAll());
