// A part of the debug pages that unfolds. Its head says how much it holds, and what pressing it does.

import { html, type Markup, type Part } from "../../core/markup";

export function unfolds(title: string, count: Part, body: Markup | false, open = false): Markup {
  return html`<details class="md-section" ${open && "open"}><summary><b>${title}</b><small>${count}</small><small>展开</small><small>收起</small></summary>${body || html`<p class="md-soft">无</p>`}</details>`;
}
