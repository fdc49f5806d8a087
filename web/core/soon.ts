// Stands where a page will be: its title and one calm line, in both layouts.

import { icon } from "./icons";
import { draw, html } from "./markup";
import { $view } from "./page";
import { mShell } from "./phone-frame";

/** The pages of an address that isn't built yet. `tab` lights the phone's tab, else it gets a back button. */
export function soon(title: string, tab?: string): { desktop: () => void; phone: () => void } {
  const body = html`<div class="empty">${icon("scroll")}<h1>${title}</h1><p>这一页还没有建好。</p></div>`;
  return {
    desktop: () => draw($view(), html`<div class="page">${body}</div>`),
    phone: () => draw(mShell(tab === undefined ? { title, back: "#/me" } : { title, tab }), body),
  };
}
