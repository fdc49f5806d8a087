// Tables in text files.

import { html, type Markup } from "../core/markup";
import { preHTML } from "./text";

/**
 * Counts the head too, so a table shows at most 1999 rows below it.
 */
const LARGEST_TABLE = 2000;

export function csvHTML(text: string, separator: string): Markup {
  // A byte order mark would otherwise stick to the first heading.
  const [head, ...rows] = parseCSV(text.replace(/^\ufeff/, ""), separator);
  if (!head) return preHTML("");
  return html`<table class="fv-table" data-no-i18n><thead><tr>${head.map((cell) => html`<th>${cell}</th>`)}</tr></thead><tbody>${rows.map(
    (row) => html`<tr>${row.map((cell) => html`<td>${cell}</td>`)}</tr>`,
  )}</tbody></table>`;
}

/** The first rows; a quoted cell may hold separators and line ends, and a doubled quote in it is one. */
function parseCSV(text: string, separator: string): string[][] {
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = "";
  let quoted = false;
  const endRow = () => {
    rows.push([...row, cell]);
    row = [];
    cell = "";
  };
  for (let i = 0; i < text.length && rows.length < LARGEST_TABLE; i++) {
    const char = text[i]!;
    // Inside quotes, separators and line ends are text. "a""b" gives a"b: the doubled quote adds
    // one and i++ skips the other.
    if (quoted) {
      if (char !== '"') cell += char;
      else if (text[i + 1] === '"') cell += text[i++];
      else quoted = false;
    } else if (char === '"') {
      quoted = true;
    } else if (char === separator) {
      row.push(cell);
      cell = "";
    } else if (char === "\n" || char === "\r") {
      // A carriage return with a line feed ends one row, not two.
      if (char === "\r" && text[i + 1] === "\n") i++;
      endRow();
    } else {
      cell += char;
    }
  }
  // Text without a final line end still gets its last row, and “a,b\n” adds no empty one after it.
  const open = row.length > 0 || cell !== "";
  if (open && rows.length < LARGEST_TABLE) endRow();
  return rows;
}
