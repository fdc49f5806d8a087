// What stands around a page that isn't the panel's own: a bar with the way back, and the frame below it. For the
// interfaces of the owner's apps and for those that friends share.

import { addSheet } from "../../core/look/sheets";
import { html, type Markup, type Part } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import sheet from "./host.css" with { type: "text" };

addSheet("apps-host", sheet);

interface EmbedOptions {
  readonly title: Part;
  /** The page's own address, to open it in a window. */
  readonly address: string;
  /** Beside the title. */
  readonly beside?: Markup;
  readonly actions?: Markup;
  /** The id of the stage and what stands on it. */
  readonly id: string;
  readonly stage: Markup;
}

/** The desktop's page; its way back leads to the apps. */
export function embedHTML({ title, address, beside, actions, id, stage }: EmbedOptions): Markup {
  return html`<div class="page appui-embed"><header class="page-head page-bar appui-embed-bar">${btn("返回", "#/apps", "quiet", "back")}<h1 class="appui-embed-title">${title}</h1>${beside}
    <div class="btns">${actions}${openInWindow(address)}</div></header>
    <div class="appui-embed-stage" id="${id}">${stage}</div></div>`;
}

/** The page there gets no handle on this one. */
export const openInWindow = (address: string, look: "quiet" | "ghost" = "quiet"): Markup =>
  html`<a class="btn ${look} appui-embed-open" href="${address}" target="_blank" rel="noopener">↗ 新窗口打开</a>`;
