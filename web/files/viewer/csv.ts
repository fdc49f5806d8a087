// Tables in text files.

import { html, type Markup } from "../../core/markup";
import { cutLine } from "./cards";
import { preHTML } from "./text";

const LARGEST_TABLE = 2000;

/** A longer text that has its row for itself, such as a title, reaches over the columns behind it. */
export const LONG_TEXT = 12;

export function csvHTML(text: string, separator: string): Markup {
  // Programs disagree on what parts the cells; the first line shows it.
  const line = /^.*/.exec(text)![0];
  const parting = [separator, "\t", ",", ";"].find((char) => line.includes(char)) ?? separator;
  const rows = parseCSV(text.replace(/^\ufeff/, ""), parting);
  const width = Math.max(...rows.map((row) => row.length));
  const [head, ...body] = rows.slice(0, LARGEST_TABLE).map(([first = "", ...others]) => {
    const isTitle = first.length > LONG_TEXT && !others.some(Boolean);
    return isTitle
      ? { cells: [html`<div>${first}</div>`], span: html` colspan="${width}"` }
      : { cells: [first, ...others], span: "" };
  });
  if (!head) return preHTML("");
  return html`<table class="fv-table" data-no-i18n><thead><tr>${head.cells.map((cell) => html`<th${head.span}>${cell}</th>`)}</tr></thead><tbody>${body.map(
    ({ cells, span }) => html`<tr>${cells.map((cell) => html`<td${span}>${cell}</td>`)}</tr>`,
  )}</tbody></table>${rows.length > LARGEST_TABLE && cutLine(html`只显示前 ${LARGEST_TABLE} 行`)}`;
}

/** The first rows, and one that tells that there are more; a quoted cell may hold separators and line ends, and a doubled
 *  quote in it is one. */
function parseCSV(text: string, separator: string): string[][] {
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = "";
  let quoted = false;
  const endRow = () => {
    rows.push([...row, cell.trim()]);
    row = [];
    cell = "";
  };
  for (let i = 0; i < text.length && rows.length <= LARGEST_TABLE; i++) {
    const char = text[i]!;
    if (quoted) {
      if (char !== '"') cell += char;
      else if (text[i + 1] === '"') cell += text[i++];
      else quoted = false;
    } else if (char === '"') {
      quoted = true;
    } else if (char === separator) {
      row.push(cell.trim());
      cell = "";
    } else if (char === "\n" || char === "\r") {
      if (char === "\r" && text[i + 1] === "\n") i++;
      endRow();
    } else {
      cell += char;
    }
  }
  const open = row.length > 0 || cell !== "";
  if (open && rows.length <= LARGEST_TABLE) endRow();
  return rows;
}
