// What a settings row opens over its page: a drawer on the desktop, a sheet on the phone. It opens at once; what it shows may
// come later (`show` fills the body).

import { isPhonePage } from "../core/layout";
import { html, type Markup, type Part } from "../core/markup";
import { closeDrawer, openDrawer } from "../core/surfaces/drawer";
import { closeSaved } from "../core/surfaces/layers";
import { mCloseSheet, mSheet } from "../core/surfaces/phone-sheets";

interface OverPage {
  readonly title: Markup;
  readonly body?: Markup;
  /** The drawer's second line. */
  readonly sub?: Part;
  /** Saves what is in the body: in the drawer's tool bar, with what that says, or at the end of the sheet. */
  readonly save?: Markup;
  readonly tools?: string;
}

/** Returns the element that holds the body. */
export function openOver({ title, body, sub = "", save, tools }: OverPage): HTMLElement {
  const over = html`<div class="over-page">${body}</div>`;
  const surface = isPhonePage()
    ? mSheet(html`<h2>${title}</h2>${over}${save}`)
    : openDrawer(title, sub, over, save && html`<span>${tools}</span>${save}`, "settings");
  return surface.querySelector<HTMLElement>(".over-page")!;
}

/** What stands over the page was saved with this button. */
export function closeOver(button: HTMLButtonElement): void {
  const surface = button.closest("[aria-modal=true]");
  if (surface) closeSaved(surface, isPhonePage() ? mCloseSheet : closeDrawer);
}
