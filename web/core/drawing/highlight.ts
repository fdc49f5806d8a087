// Marking, in what a search has found, the text that was searched for.

import { html, type Markup } from "../markup";

/** Marks every occurrence of the query, in capitals or not, whatever characters it has. */
export function hlMark(text: string, query: string): Markup {
  if (!query) return html`${text}`;
  const literally = query.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
  const parts = text.split(new RegExp(`(${literally})`, "gi"));
  return html`${parts.map((part, i) => (i % 2 ? html`<mark class="hl">${part}</mark>` : part))}`;
}
