// The list of matters, the same rows in both layouts: what waits for the owner, what is under way, what is done. The parts
// of a matter unfold below it. A row that looks as before keeps its element, so a long list costs no more than its changes.

import { type Exposed, expose, theElement, theEvent, theValue } from "../core/by-name";
import { type IconName, icon } from "../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../core/drawing/keyed";
import { drawLong } from "../core/drawing/long-list";
import { isPhonePage } from "../core/layout";
import { html, type Markup, type Part } from "../core/markup";
import { btn, iconBtn } from "../core/page-parts/buttons";
import { options } from "../core/page-parts/pages";
import { statusPill } from "../core/page-parts/pieces";
import { on as act, actionRows, candidateButtons, confirmButtons, groupButtons } from "./actions";
import { kidState, mtpAgo, mtpPill, mtpPillHTML } from "./pills";
import type { MatterGroupProposal, MatterList, MatterRow } from "./records";
import {
  GROUPS,
  isCandidate,
  isOpen,
  isUndecided,
  matters,
  mattersPage,
  redrawMatters,
  setOpen,
  topOf,
  topsOf,
} from "./state";

/**
 * Draws the list in two passes: first a skeleton with the origin filter, the proposals and a
 * section for each group that has matters, then the rows within each section. rowsOf decides
 * whether a matter is drawn as a candidate, a parent or a plain row, and what follows it. Choice,
 * filter and folds are held in the shared `matters`, not in the elements. Handlers change that
 * state and call redrawMatters, or pass an id to mattersPage.choose, which the page has to set
 * first.
 */
type Kid = NonNullable<MatterRow["kids"]>[number];

/** Finished matters that show without being asked for. */
const DONE_SHOWN = 3;

/**
 * The desktop page also shows it while there is no list yet.
 */
export const TITLE: Row = { key: "title", markup: html`<h1>事项</h1>` };

export function drawList(host: HTMLElement, all: MatterList): void {
  // Sections and proposals come from the filtered list, but originRow gets `all`; otherwise
  // picking one source would remove the others from the choices.
  const list = ofOrigin(all);
  const groups = GROUPS.filter(([key]) => list[key].length > 0);
  const skeleton: Row[] = [
    ...(isPhonePage() ? [] : [TITLE]),
    ...originRow(all),
    ...list.groups.filter(({ id, items }) => id && items.length > 0).map(proposalRow),
    ...groups.map(([key, word]) => {
      const count = html`<small>${list[key].length}</small>`;
      return {
        key,
        markup: html`<section class="matter-group ${key}"><h2>${word}${count}</h2><div></div></section>`,
      };
    }),
  ];
  // Judged by the groups alone, so proposals may still stand above this message.
  if (groups.length === 0) skeleton.push({ key: "none", markup: emptyHTML() });
  drawRows(host, skeleton, keepFocus);
  for (const [key] of groups) {
    // The section is sure to exist only because the skeleton was drawn just before.
    const section = host.querySelector<HTMLElement>(`.matter-group.${key}`)!;
    // Candidates go below the others; the sort is stable, so the order within both parts stays. It
    // works on a copy to leave the list itself alone.
    const rows = [...list[key]].sort((a, b) => Number(isCandidate(a)) - Number(isCandidate(b)));
    if (key === "done") drawDone(section, rows);
    else drawRows(section.lastElementChild!, rows.flatMap(rowsOf), keepFocus);
  }
  if (!matters.focus) return;
  const wanted = matters.focus;
  // Cleared before the search, so the scrolling happens once and later redraws don't move the
  // page, even when the id isn't found.
  matters.focus = "";
  elementOf(host, wanted)?.scrollIntoView({ block: "center" });
}

/**
 * The id is escaped because it stands inside a quoted selector. Null when no such row is drawn.
 */
export const elementOf = (host: ParentNode, id: string): HTMLElement | null =>
  host.querySelector(`[data-id="${CSS.escape(id)}"]`);

const emptyHTML = (): Markup =>
  html`<div class="empty">${icon("target")}<p>还没有事项</p>${btn("跟分身说一件事", isPhonePage() ? "#/chat/__vozud__" : "#/chat", "main")}</div>`;

/** The older ones stand in a list of their own, which is there only when it is open. */
function drawDone(section: HTMLElement, rows: readonly MatterRow[]): void {
  const host = section.lastElementChild as HTMLElement;
  // Of ten finished matters, three show here and seven go to `older`.
  const shown = rows.slice(0, DONE_SHOWN);
  const older = rows.slice(DONE_SHOWN);
  // The older matter that is selected itself or has the selected one among its parts.
  const chosen = older.find(({ id, kids }) =>
    [id, ...(kids ?? []).map((kid) => kid.id)].includes(matters.sel),
  );
  // On the desktop a selected older matter opens the list even if the owner hasn't, so that its
  // row can be seen. The phone goes by doneOpen alone.
  const open = matters.doneOpen || (!!chosen && !isPhonePage());
  // The button carries the state it leads to, so mattersOlder stores it as it comes.
  const fold = html`<button type="button" class="link-btn matter-older" aria-expanded="${String(open)}" onclick="${on.mattersOlder(!open)}">更早 ${older.length}${icon("chev")}</button>`;
  const visible = [
    ...shown.flatMap(rowsOf),
    ...(older.length > 0 ? [{ key: "fold", markup: fold }] : []),
    ...(open && older.length > 0 ? [{ key: "older", markup: html`<div></div>` }] : []),
  ];
  drawRows(host, visible, keepFocus);
  if (open && older.length > 0) {
    // Their rows are as they were while this is.
    const items = older.map((row) => ({
      row,
      open: isOpen(row),
      on: chosen === row && matters.sel,
      act: actionRows(row.id, "list")[0]?.made,
    }));
    // The `older` element is the last one in `visible`, which is why lastElementChild finds it;
    // nothing may be added after it. Each item joins all the rows of one matter, so markup given
    // as a function has to be called here.
    drawLong(
      host.lastElementChild as HTMLElement,
      items,
      ({ row }) =>
        html`${rowsOf(row).map(({ markup }) => (typeof markup === "function" ? markup() : markup))}`,
      items.find((item) => item.on),
    );
  }
}

function mattersOlder(open: boolean): void {
  matters.doneOpen = open;
  redrawMatters();
}

/** A matter with whatever stands below it: the owner's word, the line of an action, its parts. */
function rowsOf(row: MatterRow): Row[] {
  const { id, kids = [], status } = row;
  const undecided = isUndecided(row);
  // Being undecided comes first: a candidate with parts is drawn as a candidate, and its parts
  // aren't listed.
  const parent = kids.length > 0 && !undecided;
  const own = {
    key: id,
    markup: parent ? parentHTML(row) : undecided ? candidateHTML(row) : plainHTML(row),
  };
  // Only a parent gets its confirm buttons as a row of their own, between it and its parts.
  const confirm = parent && status === "wait_confirm";
  return [
    own,
    ...(confirm
      ? [{ key: `yes ${id}`, markup: html`<div class="matter-confirm">${confirmButtons(row, true)}</div>` }]
      : []),
    ...actionRows(id, "list"),
    ...(parent && isOpen(row) ? kids.map((kid) => kidRow(kid, row)) : []),
  ];
}

const SYSTEM = html`<small class="matter-system">系统</small>`;

/**
 * What rowHTML needs for one row. `fold` stands first, as a button or a mark, and adds the class
 * `signed`. `more` follows the title, `top` stands above it and `sub` below. `click` is the
 * handler of the name's button, and `state` holds further attributes for that same button.
 */
interface RowParts {
  readonly id: string;
  readonly look: string;
  readonly click: Markup;
  readonly top?: Part;
  readonly title: string;
  readonly system?: boolean;
  readonly sub?: string;
  readonly more?: Part;
  readonly fold?: Part;
  readonly state?: Part;
}

/** A click anywhere on a row is one on its name; its other controls lie above that. */
function rowHTML({ id, look, click, top, title, system, sub, more, fold, state }: RowParts): Markup {
  // The phone marks no row as chosen, whatever `sel` holds.
  const chosen = id === matters.sel && !isPhonePage();
  return html`<div class="matter-row ${look} ${!!fold && "signed"} ${chosen && "on"}" data-id="${id}">${fold}${!!top && html`<div class="matter-top">${top}</div>`}
    <div class="matter-title"><button type="button" data-no-i18n onclick="${click}" ${chosen && html`aria-current="true"`} ${state}>${title}</button>${system && SYSTEM}${more}</div>${
      !!sub && html`<p class="brief" data-no-i18n>${sub}</p>`
    }</div>`;
}

const when = ({ updated_at }: { updated_at: string }): Markup => html`<time>${mtpAgo(updated_at)}</time>`;

const MARKS: Readonly<Record<string, IconName>> = { failed: "x", cancelled: "minus" };
/**
 * A status without a mark of its own gets the check.
 */
const markOf = (status: string): Markup => icon(MARKS[status] ?? "check", "matter-mark");
const waits = (status: string): Part => status === "wait_confirm" && statusPill("waits", "待你确认");

function plainHTML(row: MatterRow): Markup {
  const { id, title, system, group, status } = row;
  const common = { id, title, system, click: on.matterOpen(id) };
  // A finished matter gets a mark in place of the pill and has no line below its title.
  if (group === "done")
    return rowHTML({
      ...common,
      look: "over",
      fold: markOf(status),
      more: html`${waits(status)}${when(row)}`,
    });
  const pill = mtpPill(row);
  return rowHTML({ ...common, look: "", top: html`${mtpPillHTML(pill)}${when(row)}`, sub: pill.sub });
}

function candidateHTML(row: MatterRow): Markup {
  const { id, title, system, line } = row;
  // The pill is fixed here and not taken from mtpPill; the line below comes from `line`.
  const top = html`${mtpPillHTML({ cls: "cand", text: "候选", sub: "" })}${when(row)}`;
  const click = on.matterOpen(id);
  return html`<div class="matter-candidate">${rowHTML({ id, title, system, click, look: "", top, sub: line })}${candidateButtons(row)}</div>`;
}

function parentHTML(row: MatterRow): Markup {
  const { id, title, system, group, status, kids = [], unplaced_n = 0 } = row;
  // One value for both the fold button and the name's button, so the two report the same state.
  const open = isOpen(row);
  const chips = html`<small>${kids.length} 子</small>${unplaced_n > 0 && html`<span class="chip soon">${unplaced_n} 待归位</span>`}`;
  // Passes the event along, because matterTreeFold has to stop it from going further.
  const fold = html`<button type="button" class="matter-fold" aria-label="展开" aria-expanded="${String(open)}" onclick="${on.matterTreeFold(theEvent, id)}">${icon("chev")}</button>`;
  const common = {
    id,
    title,
    system,
    fold,
    click: on.matterParent(id),
    state: html`aria-expanded="${String(open)}"`,
  };
  // A finished parent keeps its chips and its fold but has no menu button.
  if (group === "done")
    return rowHTML({ ...common, look: "over parent", more: html`${chips}${waits(status)}${when(row)}` });
  const pill = mtpPill(row);
  const more = iconBtn("more", "更多", act.matterNodeMenu(theElement, id), html`aria-haspopup="true"`);
  const top = html`${mtpPillHTML(pill)}${chips}${when(row)}`;
  return rowHTML({ ...common, look: "parent", top, sub: pill.sub, more });
}

function kidRow(kid: Kid, parent: MatterRow): Row {
  const { id, title, system, status, unplaced } = kid;
  const { cls, word } = kidState(kid, parent);
  // Only a finished part shows a mark for how it ended; the others get a dot.
  const dot = cls === "k-done" ? markOf(status) : html`<i class="matter-dot"></i>`;
  // A part not yet placed gets a button to move it, which is told both its own id and that of its
  // present parent.
  const place =
    unplaced &&
    html`<div class="matter-place"><span class="chip soon">待归位</span>${btn("移到…", act.matterMoveMenu(theElement, id, parent.id), "quiet", undefined, html`aria-haspopup="true"`)}</div>`;
  const row = rowHTML({
    id,
    title,
    system,
    look: `kid ${cls}`,
    fold: dot,
    click: on.matterOpen(id),
    more: html`<span class="matter-word">${word}</span>${when(kid)}`,
    sub: mtpPill(kid).sub,
  });
  // The key names the parent as well, so it differs from the key the same id would have as a row
  // of its own. With `place` there are two elements, and the wrapper makes them one row.
  return { key: `${parent.id}/${id}`, markup: place ? html`<div>${row}${place}</div>` : row };
}

/** Unfolds, and stays where it is. */
function matterTreeFold(event: Event, id: string): void {
  event.stopPropagation();
  const row = topOf(id);
  // The list may have changed since the button was drawn.
  if (!row) return;
  setOpen(id, !isOpen(row));
  redrawMatters();
}

function proposalRow(group: MatterGroupProposal): Row {
  const { id, title, items } = group;
  const markup = html`<section class="matter-proposal"><b>这 ${items.length} 件像一家</b><ul data-no-i18n>${items.map((item) => html`<li>${item}</li>`)}</ul><p>归到 <b data-no-i18n>${title}</b></p>${groupButtons(group)}</section>`;
  return { key: `group ${id}`, markup };
}

function originsOf(all: MatterList): Map<string, string> {
  // A Map keeps the order of insertion, so sources are offered in the order in which their first
  // matters come. The first matter of a source also gives the label, or the bare origin when that
  // is empty.
  const labels = new Map<string, string>();
  for (const { origin, origin_label } of topsOf(all))
    if (origin && !labels.has(origin)) labels.set(origin, origin_label || origin);
  return labels;
}

function originRow(all: MatterList): Row[] {
  const labels = originsOf(all);
  const { origin } = matters;
  // With one source or none there is nothing to choose. An origin already picked keeps the row
  // there, as it is the way back to all.
  if (labels.size < 2 && !origin) return [];
  // A source whose last matter has gone can still be left.
  if (origin && !labels.has(origin)) labels.set(origin, origin);
  // The empty id stands for no filter, which is how ofOrigin reads it.
  const choices = [{ id: "", label: "全部来源" }, ...[...labels].map(([id, label]) => ({ id, label }))];
  const select = html`<select class="inp" aria-label="按来源筛" onchange="${on.matterOriginPick(theValue)}">${options(choices, origin)}</select>`;
  return [{ key: "origin", markup: html`<label class="matter-origin">来源 ${select}</label>` }];
}

function ofOrigin(all: MatterList): MatterList {
  // Without a filter the list is handed back as it is, not copied.
  if (!matters.origin) return all;
  const from = <One extends { origin?: string }>(rows: readonly One[]) =>
    rows.filter(({ origin }) => origin === matters.origin);
  // Proposals are filtered by origin as well.
  return { you: from(all.you), doing: from(all.doing), done: from(all.done), groups: from(all.groups) };
}

function matterOriginPick(origin: string): void {
  matters.origin = origin;
  redrawMatters();
}

/**
 * The page decides what choosing means: the desktop shows the matter beside the list, the phone
 * goes to its address.
 */
const matterOpen = (id: string): void => mattersPage.choose(id);

/** A matter with parts: the first click shows it and them, the next ones fold. On the phone it only folds. */
function matterParent(id: string): void {
  const row = topOf(id);
  if (!row) return;
  // On the desktop, a closed parent that isn't chosen opens and is chosen; an open one is chosen
  // and stays open; a chosen one folds or unfolds. The phone always takes the last way.
  const chosen = isPhonePage() || matters.sel === id;
  if (chosen || !isOpen(row)) setOpen(id, !isOpen(row));
  // Choosing redraws by itself on the desktop, but does nothing for the id already chosen, so a
  // mere fold needs its own redraw.
  if (chosen) redrawMatters();
  else matterOpen(id);
}

export const on = expose({
  mattersOlder,
  matterTreeFold,
  matterOriginPick,
  matterOpen,
  matterParent,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
