// What the debug pages are made of: parts that unfold, and what stands where something couldn't be read.

import { html, type Markup, type Part } from "../../core/markup";
import { errCard, messageOf } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";

/** Its head says how much it holds, and what pressing it does. */
export function unfolds(title: string, count: Part, body: Markup | false, open = false): Markup {
  return html`<details class="md-section" ${open && "open"}><summary><b>${title}</b><small>${count}</small><small>展开</small><small>收起</small></summary>${body || html`<p class="md-soft">无</p>`}</details>`;
}

export const unread = (failure: unknown, again: Markup): Markup =>
  errCard(failure, again, html`<p>${t("读取失败：{message}", { message: messageOf(failure) })}</p>`);
