// What pages show things with, the same everywhere and in both layouts:
//
//   rowList(apps.map(({ name, title }) => listRow({ name: title, own: true, icon: "apps", act: `#/app/${name}` })))
//
// Names that the owner or somebody else has given are `own`: they are never translated.

import { type Exposed, expose, theElement } from "../by-name";
import { type IconName, icon } from "../drawing/icons";
import { html, type Markup, nothing, type Part } from "../markup";
import { type Act, pressable } from "./buttons";

/**
 * How something stands: `fine`, `going` on now, `soon` to need the owner, `waits` for them or has `failed`, or `over`
 * and put away.
 */
export type Tone = "fine" | "going" | "soon" | "waits" | "failed" | "over";

/** A state that is one fact among others. */
export const statusDot = (tone: Tone, word: Part): Markup =>
  html`<span class="status-dot ${tone}">${word}</span>`;

/** A state that one looks for: of matters, runs, orders, connections. */
export const statusPill = (tone: Tone, word: Part, sign?: IconName): Markup =>
  html`<span class="chip ${tone}">${sign && icon(sign)}${word}</span>`;

interface RowOptions {
  readonly name: Part;
  readonly own?: boolean;
  /** Beside the name: pills. They go below it before they would be cut. */
  readonly pills?: Part;
  /** One line below the name; the row is higher with it. */
  readonly soft?: Part;
  readonly icon?: IconName;
  /** In place of the icon: an `appIconHTML`, an avatar. */
  readonly face?: Markup;
  /** A text at the right. */
  readonly value?: Part;
  /** Buttons or a switch at the right. */
  readonly controls?: Part;
  /** What pressing the row does, anywhere but on its controls. An address brings an arrow. */
  readonly act?: Act;
  /** Brings it as well: pressing opens something here. */
  readonly opens?: boolean;
  /** Another in its place. */
  readonly arrow?: Markup;
  readonly on?: boolean;
  /** It destroys something, or something is wrong with it. */
  readonly warns?: boolean;
}

/** Settings, files, devices, sources, agents, skills. */
export function listRow(row: RowOptions): Markup {
  const arrow = row.arrow ?? ((row.opens || typeof row.act === "string") && icon("chev", "arrow"));
  return rowHTML(row, arrow, row.on && html`aria-current="true"`);
}

function rowHTML(row: RowOptions, arrow: Part, state: Part): Markup {
  const { name, own, pills, soft, icon: sign, face, value, controls, act, on, warns } = row;
  const title = pressable(act, "list-row-name", name, html`${own && "data-no-i18n"} ${state}`);
  return html`<div class="list-row ${on && "on"} ${warns && "warns"} ${!!controls && "controlled"}">${face ?? (sign && icon(sign, "sign"))}
    <div class="list-row-text"><div>${title}${pills}</div>${!!soft && html`<small>${soft}</small>`}</div>
    ${value !== undefined && html`<span class="list-row-value">${value}</span>`}${!!controls && html`<span class="list-row-controls">${controls}</span>`}${arrow}</div>`;
}

/** Rows with hairlines between them, on the phone in a card. */
export const rowList = (rows: Part): Markup => html`<div class="row-list">${rows}</div>`;

/** A row that unfolds what belongs to it. */
export function foldRow(row: Omit<RowOptions, "act" | "on">, below: Part, open = false): Markup {
  const act = on.unfold(theElement);
  return html`<div class="fold-row">${rowHTML({ ...row, act }, icon("chev", "turns"), isOpen(open))}<div class="fold-row-below" ${!open && "hidden"}>${below}</div></div>`;
}

const isOpen = (open: boolean) => html`aria-expanded="${String(open)}"`;

/** Shows or hides what stands below a row, which was pressed itself or by its button. */
function unfold(pressed: HTMLElement): void {
  const row = pressed.closest(".list-row, tr")!;
  const below = row.nextElementSibling as HTMLElement;
  below.hidden = !below.hidden;
  row.querySelector("[aria-expanded]")!.setAttribute("aria-expanded", String(!below.hidden));
}

/** Several facts in one line. Each stands by itself, or it would have no English. */
export const dotted = (...facts: readonly Part[]): Markup =>
  html`${facts.filter((fact) => !!fact && String(fact)).map((fact, i) => html`${i > 0 && " · "}<span>${fact}</span>`)}`;

/** How much of something is done or used. */
export function progress(percent: number): Markup {
  const width = Math.min(100, Math.max(0, percent));
  return html`<span class="progress"><i style="width:${width}%"></i></span>`;
}

/** What went wrong, on top of the page and at most once: a `listRow` for each case, with its buttons as controls. */
export function trouble(title: Part, soft: Part, cases?: Part): Markup {
  return html`<section class="trouble"><header>${icon("warn")}<h2>${title}</h2><small>${soft}</small></header>${cases}</section>`;
}

export interface Figure {
  readonly label: Part;
  readonly value: Part;
  readonly unit?: Part;
  /** What it is made of. */
  readonly soft?: Part;
  /** The one that the page is about. */
  readonly main?: boolean;
}

export function figures(all: readonly Figure[]): Markup {
  return html`<dl class="figures">${all.map(
    ({ label, value, unit, soft, main }) =>
      html`<div><dt>${label}</dt><dd class="${main && "main"}">${value}${!!unit && html` <small>${unit}</small>`}</dd>${!!soft && html`<dd>${soft}</dd>`}</div>`,
  )}</dl>`;
}

interface Column {
  readonly label: string;
  /** Numbers stand at the right. */
  readonly number?: boolean;
  /** Sorts by this column. */
  readonly sort?: Act;
  readonly sorted?: "up" | "down";
}

export interface TableRow {
  readonly cells: readonly Part[];
  /** Unfolds under the row. */
  readonly details?: Part;
  readonly open?: boolean;
}

export function dataTable(name: string, columns: readonly Column[], rows: readonly TableRow[]): Markup {
  const folds = rows.some(({ details }) => details);
  const look = (column: Column) => column.number && html`class="number"`;
  const head = (column: Column) => {
    const { label, sort, sorted } = column;
    const order = sorted && html`aria-sort="${sorted === "up" ? "ascending" : "descending"}"`;
    const arrow = html`<i aria-hidden="true">${sorted ? (sorted === "up" ? "▴" : "▾") : "↕"}</i>`;
    return html`<th scope="col" ${look(column)} ${order}>${sort ? pressable(sort, "", html`${label}${arrow}`) : label}</th>`;
  };
  const row = ({ cells, details, open = false }: TableRow) =>
    html`<tr ${!!details && html`onclick="${on.unfold(theElement)}"`}>${cells.map(
      (cell, i) => html`<td ${look(columns[i]!)}>${cell}</td>`,
    )}${folds && html`<td class="folds">${!!details && html`<button type="button" class="unfolds" aria-label="详情" ${isOpen(open)}>${icon("chev")}</button>`}</td>`}</tr>${
      !!details &&
      html`<tr class="details" ${!open && "hidden"}><td colspan="${columns.length + 1}">${details}</td></tr>`
    }`;
  return html`<div class="data-table" tabindex="0" role="region" aria-label="${name}"><table><thead><tr>${columns.map(head)}${folds && html`<th class="folds"><span class="sr">详情</span></th>`}</tr></thead><tbody>${rows.map(row)}</tbody></table></div>`;
}

/** For what is shown page by page: the steps back and forward, where there are any, and between them where one is. */
export function pageSteps(back: Markup | false, here: Part, next: Markup | false): Markup {
  const step = (word: string, act: Markup | false) =>
    pressable(
      act || nothing,
      `btn quiet pg-btn ${!act && "off"}`,
      word,
      html`data-again ${!act && "disabled"}`,
    );
  return html`<nav class="page-steps" aria-label="分页">${step("‹ 上一页", back)}<span>${here}</span>${step("下一页 ›", next)}</nav>`;
}

/** One line under a conversation's head. */
export function infoStrip(sign: IconName, text: Part, control?: Part): Markup {
  return html`<div class="info-strip">${icon(sign)}<span class="cut">${text}</span>${control}</div>`;
}

/** The names of others one after another, as the panel's language separates them. */
export const nameList = (names: readonly string[]): Markup =>
  html`${names.map((name, i) => html`${i > 0 && html`<span>、</span>`}<span data-no-i18n>${name}</span>`)}`;

const on = expose({ unfold });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
