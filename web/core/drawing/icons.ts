// Icons as markup: one set for the desktop, one for the phone. They are drawings, never words; a control that
// shows only an icon carries a title.

import { html, type Markup, trusted } from "../markup";
import { ICON_SHAPES, PHONE_ICON_SHAPES } from "./icon-shapes";

export type IconName = keyof typeof ICON_SHAPES;
export type PhoneIconName = IconName | keyof typeof PHONE_ICON_SHAPES;

/** Marked as pure, so that the small pages outside the panel don't load drawings that they never show. */
const M_ICONS = /* @__PURE__ */ Object.assign({}, ICON_SHAPES, PHONE_ICON_SHAPES);

export const icon = (name: IconName, cls = ""): Markup => drawing(ICON_SHAPES[name], `ic ${cls}`);

export const mIcon = (name: PhoneIconName): Markup => drawing(M_ICONS[name], "ic");

const drawing = (shape: string, cls: string): Markup =>
  html`<svg class="${cls}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.7" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${trusted(shape)}</svg>`;
