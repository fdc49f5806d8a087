// What a skill looks like, wherever it comes from.

import type { IconName } from "../../core/drawing/icons";
import { isMobileMode } from "../../core/layout";
import { html, type Markup, type Part } from "../../core/markup";
import { appIconHTML } from "../../core/page-parts/app-icon";
import { type Act, btn, type Look } from "../../core/page-parts/buttons";
import { toolbar } from "../../core/page-parts/pages";
import { _sk } from "./state";

/** A letter on the colour of its id, under the picture that it may have. */
export function skLogo(id: string, title: string, picture = ""): Markup {
  const letter = /[a-z0-9\u4e00-\u9fa5]/i.exec(title || id)?.[0]?.toUpperCase() ?? "?";
  // Only pictures that can't tell who looks at them in the clear, and none where it fails to load.
  const image =
    picture.startsWith("https:") &&
    html`<img src="${picture}" alt="" onerror="this.remove()" loading="lazy" referrerpolicy="no-referrer">`;
  return appIconHTML({ name: id || title }, "sk-logo", html`${letter}${image}`);
}

/** A button that says so while it is at work. */
export function skBtn(key: string, word: Part, act: Act, look: Look = "plain", sign?: IconName): Markup {
  const busy = _sk.busy.get(key);
  return busy
    ? btn(html`<span>${busy}</span>…`, html``, "plain", undefined, html`disabled`)
    : btn(word, act, look, sign);
}

/** On the phone the chips have a row of their own, above the field. */
export const skFind = (field: Markup, chips: Markup): Markup =>
  isMobileMode() ? html`<div class="sk-look">${chips}${field}</div>` : toolbar(field, chips);

export const errorLine = (key: string): Part => {
  const message = _sk.err.get(key);
  return (
    !!message &&
    html`<p class="err sk-err" data-key="${key}" role="alert">⚠ <span data-no-i18n>${message}</span></p>`
  );
};
