// The rail folded to a strip of icons: by its button, and by itself where the window is narrow. Unfolded there, it lies over the
// page until its owner goes on with that.

import { type Exposed, expose } from "../by-name";
import { FOLDED_QUERY, isPhonePage } from "../layout";
import { $view } from "../page";
import { stored } from "../stored";

const chosen = stored("sidebar.collapsed", "");
const narrow = matchMedia(FOLDED_QUERY);
const isFolded = (): boolean => document.documentElement.classList.contains("sbc");

function foldRail(folded: boolean): void {
  document.documentElement.classList.toggle("sbc", folded);
  nameButton();
}

function nameButton(): void {
  document.getElementById("pcrail-fold")?.setAttribute("title", isFolded() ? "展开侧栏" : "收起侧栏");
}

function sidebarToggle(): void {
  const folded = !isFolded();
  if (!narrow.matches) chosen.set(folded ? "1" : "0");
  foldRail(folded);
}

/** For a rail that was just drawn. What its owner has chosen holds already: the page's first script knows it before it paints. */
export function foldWire(): void {
  nameButton();
  narrow.addEventListener("change", () => foldRail(narrow.matches || chosen.get() === "1"));
  const uncoverPage = () => narrow.matches && !isPhonePage() && foldRail(true);
  $view().addEventListener("pointerdown", uncoverPage);
  addEventListener("hashchange", uncoverPage);
}

export const on = expose({ sidebarToggle });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
