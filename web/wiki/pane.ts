// The desktop's reading pane: a document, the card of a node, or a form.

import { latest } from "../core/asking";
import { drawChanged, type Markup } from "../core/markup";
import { setAside } from "../core/requests/unsaved";

export const paneOf = (): HTMLElement | null => document.getElementById("wk-doc");

/** Whoever has begun last fills the pane, so a document that comes late never replaces a form. */
export const takePane = latest();

/** Fills the pane from its top, unless it holds just that. The focus, when it was inside, stays there. */
export function fillPane(markup: Markup): HTMLElement | null {
  const pane = paneOf();
  if (!pane) return null;
  setAside(pane);
  const hadFocus = pane.contains(document.activeElement);
  if (!drawChanged(pane, markup)) return pane;
  pane.scrollTop = 0;
  if (hadFocus) pane.focus({ preventScroll: true });
  return pane;
}
