// The wiki's two pages, in both layouts: what has changed in it, and what it holds.

import { html, type Markup } from "../core/markup";
import { wiki } from "./state";
import { on, wuHasUnread } from "./updates";

export function wuTabsHTML(look: "view-switch" | "m-seg"): Markup {
  const tab = (name: "feed" | "tree", label: string) =>
    html`<button type="button" class="wkd-tab ${wiki._wuTab === name && "on"}" data-t="${name}" aria-pressed="${String(wiki._wuTab === name)}" onclick="${on.wuSetTab(name)}"><span>${label}</span>${name === "feed" && wuHasUnread() && html`<i class="wkd-dot"></i>`}</button>`;
  return html`<div class="${look}" role="group" aria-label="Wiki">${tab("feed", "动态")}${tab("tree", "目录")}</div>`;
}

/** Hides the page that isn't chosen. */
export const hiddenUnless = (tab: "feed" | "tree"): string | false => wiki._wuTab !== tab && "hidden";
