// Icons as markup: one set for the desktop, one for the phone. They are drawings, never words; a control that
// shows only an icon carries a title.

import { ICON_SHAPES, PHONE_ICON_SHAPES } from "./icon-shapes";
import { html, type Markup, trusted } from "./markup";

export type IconName = keyof typeof ICON_SHAPES;
export type PhoneIconName = IconName | keyof typeof PHONE_ICON_SHAPES;

const ICONS: Readonly<Record<string, string>> = ICON_SHAPES;

/** What the phone's own set is made of: shapes of the desktop set, and a few that only the phone has. */
const SHARED_WITH_PHONE =
  "star home wiki task chat user bell plus chev back info apps discover doc fingerprint addc logout refresh search x tag pin list up down sort undo zap stop check gear shield globe";
const phoneIcons = () => ({
  ...Object.fromEntries(SHARED_WITH_PHONE.split(" ").map((name) => [name, ICONS[name]!])),
  ...PHONE_ICON_SHAPES,
});
/** Marked as pure, so that the small pages outside the panel don't load drawings that they never show. */
export const M_ICONS: Readonly<Record<string, string>> = /* @__PURE__ */ phoneIcons();

/** One drawing; an unknown name gives an empty one of the same size. */
export function icon(name: IconName | (string & {}), cls = ""): Markup {
  return drawing(ICONS, name, `ic ${cls}`);
}

export function mIcon(name: PhoneIconName | (string & {})): Markup {
  return drawing(M_ICONS, name, "ic");
}

function drawing(shapes: Readonly<Record<string, string>>, name: string, cls: string): Markup {
  // The shapes are our own constants; only names that the table itself holds are looked up.
  const shape = trusted(Object.hasOwn(shapes, name) ? shapes[name]! : "");
  return html`<svg class="${cls}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.7" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${shape}</svg>`;
}
