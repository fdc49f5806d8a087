// Spreadsheets: one table for each sheet, as the cells show their values.

import type { WorkSheet } from "@e965/xlsx";
import { type Exposed, expose } from "../core/by-name";
import { draw, html, type Markup } from "../core/markup";
import { cutLine } from "./cards";
import { readOffice } from "./office";
import { type FvState, fvBody } from "./state";
import { reader } from "./vendor";

const FV_SHEET_ROWS = 2000;
const FV_SHEET_COLS = 100;
/** Wide sheets are mostly empty: more empty cells than this at the end of a row are one, which is laid out sooner. */
const MANY_EMPTY = 20;

interface Sheet {
  readonly name: string;
  /** The texts of its cells; one row and column more than are shown tell that there are more. */
  readonly rows: () => string[][];
}

/** The sheets of the workbook in the viewer, and which of them is shown. */
let book: { readonly file: FvState; readonly sheets: readonly Sheet[]; at: number } | null = null;

export async function showSheets(file: FvState, body: HTMLElement): Promise<void> {
  const [{ read, utils }, bytes] = await file.until(Promise.all([reader("XLSX"), readOffice(file, body)]));
  if (!bytes) return;
  const { SheetNames, Sheets } = read(new Uint8Array(bytes), {
    type: "array",
    sheetRows: FV_SHEET_ROWS + 1,
    cellDates: true,
    cellHTML: false,
    cellFormula: false,
    bookVBA: false,
  });
  const rowsOf = (sheet?: WorkSheet): string[][] => {
    if (!sheet?.["!ref"]) return [];
    const { e: end } = utils.decode_range(sheet["!ref"]);
    // From the first cell on, so that every one stands under its letter. A sheet may claim to be endlessly wide.
    const range = { s: { r: 0, c: 0 }, e: { r: end.r, c: Math.min(end.c, FV_SHEET_COLS) } };
    return utils.sheet_to_json(sheet, { header: 1, raw: false, defval: "", blankrows: true, range });
  };
  if (SheetNames.length === 0) throw new Error("no sheets");
  book = { file, at: 0, sheets: SheetNames.map((name) => ({ name, rows: () => rowsOf(Sheets[name]) })) };
  file.onEnd(() => {
    if (book?.file === file) book = null;
  });
  draw(body, sheetHTML(book.sheets, 0));
}

function sheetHTML(sheets: readonly Sheet[], at: number): Markup {
  const tabs = sheets.map(
    ({ name }, i) =>
      html`<button type="button" class="${i === at && "on"}" aria-pressed="${String(i === at)}" onclick="${on._fvSheetGo(i)}" data-no-i18n>${name}</button>`,
  );
  return html`${sheets.length > 1 && html`<div class="fv-tabs">${tabs}</div>`}${tableHTML(sheets[at]!.rows())}`;
}

function tableHTML(rows: readonly string[][]): Markup {
  if (rows.length === 0) return html`<p class="fv-none">这一页是空的</p>`;
  const width = Math.max(...rows.map((row) => row.length));
  const isCut = rows.length > FV_SHEET_ROWS || width > FV_SHEET_COLS;
  const columns = Array.from({ length: Math.min(width, FV_SHEET_COLS) }, (_, i) => i);
  const line = (row: readonly string[], i: number) => {
    const rest = columns.length - 1 - columns.findLastIndex((column) => row[column]);
    const joined = rest > MANY_EMPTY ? rest : 0;
    const cells = columns.slice(0, columns.length - joined).map((column) => html`<td>${row[column]}</td>`);
    return html`<tr><td class="fv-rn">${i + 1}</td>${cells}${joined > 0 && html`<td colspan="${joined}"></td>`}</tr>`;
  };
  return html`<table class="fv-table" data-no-i18n><thead><tr><th class="fv-rn"></th>${columns.map((column) => html`<th>${columnName(column)}</th>`)}</tr></thead>
    <tbody>${rows.slice(0, FV_SHEET_ROWS).map(line)}</tbody></table>${
      isCut && cutLine(html`只显示前 ${FV_SHEET_ROWS} 行、${FV_SHEET_COLS} 列`)
    }`;
}

/** A … Z, AA, AB … */
function columnName(column: number): string {
  const letter = String.fromCharCode(65 + (column % 26));
  return column < 26 ? letter : columnName(Math.floor(column / 26) - 1) + letter;
}

function _fvSheetGo(at: number): void {
  const body = fvBody();
  if (!book || !body || at === book.at) return;
  book.at = at;
  draw(body, sheetHTML(book.sheets, at));
  body.scrollTo(0, 0);
  body.querySelector<HTMLElement>(".fv-tabs .on")?.focus();
}

export const on = expose({ _fvSheetGo });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
