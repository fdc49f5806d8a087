// Spreadsheets: one table for each sheet, as the cells show their values.

import type * as Library from "@e965/xlsx";
import type { CellObject, ParsingOptions, WorkBook, WorkSheet } from "@e965/xlsx";
import { type Exposed, expose } from "../../core/by-name";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { cutLine } from "../viewer/cards";
import { csvHTML, LONG_TEXT } from "../viewer/csv";
import { isPage, pageHTML } from "../viewer/page-frame";
import { type FvState, fvBody } from "../viewer/state";
import { textOf } from "../viewer/text";
import { reader } from "../viewer/vendor";
import { isRed, loadFormats, numberText } from "./number-text";
import { readOffice } from "./office";

const FV_SHEET_ROWS = 2000;
const FV_SHEET_COLS = 100;
/** Wide sheets are mostly empty: more empty cells than this at the end of a row are one, which is laid out sooner. */
const MANY_EMPTY = 20;

/** Gives a web page that is meant as a sheet its lines, unless it has its own. */
const GRID =
  "<style>table{width:max-content;border-collapse:collapse}td,th{max-width:24em;padding:4px 12px;border:1px solid lightgray;font:13px/20px sans-serif;vertical-align:top}</style>";

/** What the library says of a workbook beyond its types. */
interface Book extends WorkBook {
  readonly Directory?: { readonly drawings?: readonly string[] };
  readonly Workbook?: WorkBook["Workbook"] & { readonly CalcPr?: { readonly fullCalcOnLoad?: string } };
}

interface Sheet {
  readonly name: string;
  readonly table: () => Markup;
}

/** The sheets of the workbook in the viewer, and which of them is shown. */
let book: { readonly file: FvState; readonly sheets: readonly Sheet[]; at: number } | null = null;

export async function showSheets(file: FvState, body: HTMLElement): Promise<void> {
  const [library, content] = await file.until(Promise.all([reader("XLSX"), readOffice(file, body)]));
  if (!content) return;
  const bytes = new Uint8Array(content);
  // Banks, schools and offices call web pages and texts .xls.
  const isBook = /^(?:PK|\xd0\xcf)/.test(String.fromCharCode(...bytes.subarray(0, 2)));
  const text = isBook ? "" : textOf(bytes);
  if (text.includes("\0")) throw new Error("neither a workbook nor a text");
  if (!isBook && !/<(?:\w+:)?Workbook\b/.test(text)) {
    draw(body, isPage(text) ? pageHTML(GRID + text) : csvHTML(text, "\t"));
    return;
  }
  const sheets = sheetsOf(library, bytes);
  if (sheets.length === 0) throw new Error("no sheets");
  book = { file, sheets, at: 0 };
  file.onEnd(() => {
    if (book?.file === file) book = null;
  });
  draw(body, sheetHTML(sheets, 0));
}

/** The sheets that Excel would show. */
function sheetsOf({ read, SSF, utils }: typeof Library, bytes: Uint8Array): Sheet[] {
  const options: ParsingOptions = {
    type: "array",
    sheetRows: FV_SHEET_ROWS + 1,
    dense: true,
    cellStyles: true,
    cellHTML: false,
    // The library begins with formats of its own, and then asks for this.
    get bookVBA() {
      loadFormats(SSF);
      return false;
    },
  };
  const { SheetNames, Sheets, Workbook, Directory }: Book = read(bytes, options);
  const { CalcPr, WBProps = {}, Sheets: about } = Workbook ?? {};
  // Some programs write no value for a formula, or 0, and leave the counting to Excel.
  const isCounted = CalcPr?.fullCalcOnLoad !== "1";
  const said = (cell?: CellObject): string => {
    if (!cell) return "";
    if (cell.f && (cell.t === "z" || (cell.v === 0 && !isCounted))) return `=${cell.f}`;
    return cell.t === "n" ? numberText(cell, SSF, WBProps) : utils.format_cell(cell).trimEnd();
  };
  const missing = Directory?.drawings?.length ? cutLine(html`图表和图片不在这里`) : nothing;
  return SheetNames.filter((_, i) => !about?.[i]?.Hidden).map((name) => ({
    name,
    table: () => html`${tableHTML(Sheets[name]!, said)}${missing}`,
  }));
}

function sheetHTML(sheets: readonly Sheet[], at: number): Markup {
  const tabs = sheets.map(
    ({ name }, i) =>
      html`<button type="button" class="${i === at && "on"}" aria-pressed="${String(i === at)}" onclick="${on._fvSheetGo(i)}" data-no-i18n>${name}</button>`,
  );
  return html`${sheets.length > 1 && html`<div class="fv-tabs">${tabs}</div>`}${sheets[at]!.table()}`;
}

function tableHTML(sheet: WorkSheet, said: (cell?: CellObject) => string): Markup {
  const data = sheet["!data"] ?? [];
  // Cells that only have a border or a colour end no sheet.
  const widths = Array.from(
    data,
    (row = []) => row.findLastIndex((cell) => cell && (cell.t !== "z" || cell.f)) + 1,
  );
  const [width, height] = [Math.max(0, ...widths), widths.findLastIndex(Boolean) + 1];
  if (width === 0) return html`<p class="fv-none">这一页是空的</p>`;
  const shown = (count: number, lines: readonly { readonly hidden?: boolean }[] = []) =>
    Array.from({ length: count }, (_, i) => i).filter((i) => !lines[i]?.hidden);
  const columns = shown(Math.min(width, FV_SHEET_COLS), sheet["!cols"]);
  const rows = shown(Math.min(height, FV_SHEET_ROWS), sheet["!rows"]);
  /** The last column of each cell that is several in one. */
  const ends = new Map<CellObject, number>();
  for (const { s, e } of sheet["!merges"] ?? []) {
    const cell = data[s.r]?.[s.c];
    if (cell) ends.set(cell, e.c);
  }

  const line = (row: number) => {
    const cells = columns.map((column) => data[row]?.[column]);
    const texts = cells.map(said);
    const last = texts.findLastIndex(Boolean);
    const isAlone =
      texts.findIndex(Boolean) === last && cells[last]?.t === "s" && texts[last]!.length > LONG_TEXT;
    const parts: Markup[] = [];
    let at = 0;
    while (at <= last) {
      const cell = cells[at];
      const end = isAlone && at === last ? FV_SHEET_COLS : ((cell && ends.get(cell)) ?? 0);
      let next = at + 1;
      while (columns[next]! <= end) next++;
      const look = cell?.t === "n" && (isRed(cell) ? "fv-num fv-red" : "fv-num");
      const span = next - at > 1 && html` colspan="${next - at}"`;
      const text = span && !look ? html`<div>${texts[at]}</div>` : texts[at];
      parts.push(html`<td${look && html` class="${look}"`}${span}>${text}</td>`);
      at = next;
    }
    const rest = columns.length - at;
    const empty =
      rest > MANY_EMPTY ? html`<td colspan="${rest}"></td>` : columns.slice(at).map(() => html`<td></td>`);
    return html`<tr><td class="fv-rn">${row + 1}</td>${parts}${empty}</tr>`;
  };
  const isCut = height > FV_SHEET_ROWS || width > FV_SHEET_COLS;
  return html`<table class="fv-table" data-no-i18n><thead><tr><th class="fv-rn"></th>${columns.map((column) => html`<th>${columnName(column)}</th>`)}</tr></thead>
    <tbody>${rows.map(line)}</tbody></table>${isCut && cutLine(html`只显示前 ${FV_SHEET_ROWS} 行、${FV_SHEET_COLS} 列`)}`;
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
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
