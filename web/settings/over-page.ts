// What a settings row opens over its page: a drawer on the desktop, a sheet on the phone.

import { closeDrawer, openDrawer } from "../core/drawer";
import { isMobileMode } from "../core/layout";
import { html, type Markup } from "../core/markup";
import { mCloseSheet, mSheet } from "../core/phone-sheets";

export interface OverPage {
  readonly title: Markup;
  readonly body: Markup;
  /** The drawer's second line. */
  readonly sub?: string;
  /** Saves what is in the body: in the drawer's tool bar, with what that says, or at the end of the sheet. */
  readonly save?: Markup;
  readonly tools?: string;
}

export function openOver({ title, body, sub = "", save, tools }: OverPage): void {
  if (isMobileMode()) mSheet(html`<h2>${title}</h2><div class="over-page">${body}${save}</div>`);
  else {
    const bar = save && html`<span>${tools}</span>${save}`;
    openDrawer(title, sub, html`<div class="over-page">${body}</div>`, bar, "settings");
  }
}

export function closeOver(): void {
  if (isMobileMode()) mCloseSheet();
  else closeDrawer();
}
