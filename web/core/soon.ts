// Stands where a page will be: its title and one calm line, in both layouts. A control whose folder isn't there yet
// says the same.

import { type Arguments, callUp, type Exposed, expose, type Named } from "./by-name";
import { toast } from "./feedback";
import { icon } from "./icons";
import { draw, html, type Markup } from "./markup";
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

/** A call up from a control that would seem broken if nobody answered it. */
export function callSoon<K extends keyof Named>(name: K, ...args: Arguments<Parameters<Named[K]>>): Markup {
  return html`window.${name}?${callUp(name, ...args)}:${on.notBuilt()}`;
}

export const notBuilt = (): void => toast("这里还没有建好。");

const on = expose({ notBuilt });
declare module "./by-name" {
  interface Named extends Exposed<typeof on> {}
}
