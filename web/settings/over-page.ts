// What a settings row opens over its page: a drawer on the desktop, a sheet on the phone. It opens at once; what it shows may
// come later (`show` fills the body).

import { attempt, attemptOn } from "../core/asking";
import { isMobileMode } from "../core/layout";
import { html, type Markup } from "../core/markup";
import { closeDrawer, openDrawer } from "../core/surfaces/drawer";
import { closeSaved } from "../core/surfaces/layers";
import { mCloseSheet, mSheet } from "../core/surfaces/phone-sheets";

interface OverPage {
  readonly title: Markup;
  readonly body?: Markup;
  /** The drawer's second line. */
  readonly sub?: string;
  /** Saves what is in the body: in the drawer's tool bar, with what that says, or at the end of the sheet. */
  readonly save?: Markup;
  readonly tools?: string;
}

/** Returns the element that holds the body. */
export function openOver({ title, body, sub = "", save, tools }: OverPage): HTMLElement {
  const over = html`<div class="over-page">${body}</div>`;
  const surface = isMobileMode()
    ? mSheet(html`<h2>${title}</h2>${over}${save}`)
    : openDrawer(title, sub, over, save && html`<span>${tools}</span>${save}`, "settings");
  return surface.querySelector<HTMLElement>(".over-page")!;
}

function closeOver(): void {
  if (isMobileMode()) mCloseSheet();
  else closeDrawer();
}

/**
 * Saves what is in the body, and closes it; whether that went well. On the phone the button itself says why not: a toast
 * would lie above it.
 */
export async function saveOver(
  button: HTMLButtonElement,
  failed: string,
  save: () => Promise<unknown>,
): Promise<boolean> {
  const form = document.querySelector(".over-page")!;
  const done = isMobileMode()
    ? await attemptOn(button, "保存中…", failed, save)
    : (await attempt(failed, () => save().then(() => true))) === true;
  if (done) closeSaved(form, closeOver);
  return done;
}
