// What the owner keeps at the top of the wiki: nodes, which open in place into all their documents, and single documents.
// The daemon holds the list, so every device shows the same. Nothing changes here before it has answered.

import { type Exposed, expose, theElement, theEvent } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { drawLong } from "../core/drawing/long-list";
import { drawChanged, html, type Markup, nothing } from "../core/markup";
import { api } from "../core/requests/daemon";
import { deed, hasBecome } from "../core/requests/deed";
import { schemaNode } from "../core/requests/schema";
import { fit } from "../core/shape";
import { mCloseSheet, mSheet } from "../core/surfaces/phone-sheets";
import { LANG, t } from "../core/words/labels";
import { on as links } from "./markdown";
import { PINS, type WikiFile, type WikiPin } from "./records";
import { allFiles, levelOf, wiki, wikiAddress, wpStem } from "./state";

type Kind = "node" | "file";

/** The button of the same name is “Pin” in English. */
const HEADING = LANG === "en" ? "Pinned" : "置顶";

/**
 * Replaced whole by wpLoad and wpPost, never edited in place. Its order is the order on screen,
 * and the one that reorder sends.
 */
let _wpPins: readonly WikiPin[] = [];
/** The pinned nodes that stand open, in both layouts. */
const _wpOpen = new Set<string>();
/**
 * The key of the pin being dragged, "" between drags. It is kept here because a page can't read
 * the data of a drag during dragover, and wpDragOver has to know whose row is moving.
 */
let _wpDrag = "";

/**
 * A pin's identity wherever one is needed: in _wpOpen, in data-k, and in the handlers. The id
 * "sleep" of a node becomes "node:sleep".
 */
const wpKey = (kind: string, value: string) => `${kind}:${value}`;
const keyOf = ({ kind, id, path }: WikiPin) => wpKey(kind, kind === "node" ? id : path);
/**
 * Splits at the first colon only, so the value may hold colons itself: "file:a/b:c.md" gives
 * "file" and "a/b:c.md".
 */
const partsOf = (key: string): { kind: Kind; value: string } => {
  const colon = key.indexOf(":");
  return { kind: key.slice(0, colon) as Kind, value: key.slice(colon + 1) };
};

/** Reads them anew; what is known stays when that fails. */
export async function wpLoad(): Promise<void> {
  // The fallback is read when the request fails, not when it starts, so a list that wpPost has
  // stored in between is kept.
  _wpPins = await readPins().catch(() => _wpPins);
  wpRefresh();
}

const PATH = "/api/wiki/pins";
const readPins = async (): Promise<WikiPin[]> => fit(PINS, await api(PATH)).pins;

const isPinned = (key: string) => _wpPins.some((pin) => keyOf(pin) === key);

/**
 * The compare of a collator is bound to it, so it can be passed on alone, and one collator serves
 * all the sorting.
 */
const inOrder = new Intl.Collator().compare;

/** The documents of a node and of everything below it. */
function wpNodeFiles(id: string): WikiFile[] {
  // Begins with the node itself. The set takes an id once, so a node reached by two ways, or a
  // ring of children, still lets the walk end.
  const ids = new Set([id]);
  // A set also gives what is added while it is walked.
  for (const one of ids) for (const child of schemaNode(one)?.children ?? []) ids.add(child);
  // Filtering gives a new array, so the sorting leaves the order of allFiles alone. Documents with
  // an empty id belong to no node and are left out.
  return allFiles()
    .filter((file) => file.id !== "" && ids.has(file.id))
    .sort((a, b) => inOrder(a.path, b.path));
}

/**
 * What both layouts draw a pin from. wpRefresh builds it anew each time, so it is never kept or
 * compared.
 */
interface View {
  readonly key: string;
  readonly kind: string;
  readonly name: string;
  /** What it stands for is no longer there. */
  readonly gone: boolean;
  /**
   * Filled for a node that is still there; empty for a pinned document and for whatever is gone.
   */
  readonly files: readonly WikiFile[];
  /**
   * The name of the node that a pinned document belongs to, or "". The desktop shows it; the
   * phone's row doesn't use it.
   */
  readonly sub: string;
}

function wpView(pin: WikiPin): View {
  const key = keyOf(pin);
  if (pin.kind === "node") {
    const node = schemaNode(pin.id);
    // The schema's present name goes first, then the one stored with the pin, then the bare id, so
    // that a node that is gone still has a label. With || an empty name counts as none.
    const name = node?.name || pin.name || pin.id;
    return { key, kind: "node", name, gone: !node, files: node ? wpNodeFiles(pin.id) : [], sub: "" };
  }
  const file = allFiles().find(({ path }) => path === pin.path);
  // Both a document that isn't found and one without a node end up with "".
  const sub = (file?.id && schemaNode(file.id)?.name) || "";
  return { key, kind: "file", name: wpStem(pin.path) || pin.name, gone: !file, files: [], sub };
}

function wpDeskHTML(pins: readonly View[]): Markup {
  if (pins.length === 0) return nothing;
  return html`<h2 class="wk-half">${HEADING}</h2>${pins.map(deskRow)}`;
}

function deskRow({ key, kind, name, gone, files, sub }: View): Markup {
  // For a pinned node this is its id. It serves as an address only in the branches for documents.
  const path = partsOf(key).value;
  const open = kind === "node" && _wpOpen.has(key);
  const content = html`<i>${kind === "node" && (open ? "▾" : "▸")}</i>${icon(kind === "node" ? "folder" : "doc")}<span class="cut">${name}</span>`;
  // What is gone becomes plain text, since there is nothing to open. A document is a real link,
  // whose handler's return value decides whether the browser follows it. A node is a button that
  // unfolds.
  const title = gone
    ? html`<span class="wk-name">${content}</span>`
    : kind === "file"
      ? html`<a class="wk-name" href="${wikiAddress(path)}" onclick="return ${links.wikiFollow(path, theEvent)}">${content}</a>`
      : html`<button type="button" class="wk-name" aria-expanded="${String(open)}" onclick="${on.toggleOpenPin(key)}">${content}</button>`;
  // data-k is what the drag handlers and drawGroup know the row by. The data-pinned element is
  // left empty here; drawGroup fills it afterwards. Without documents there is no such element,
  // but a line saying so.
  return html`<div class="wk-row pin ${gone && "gone"} ${kind === "file" && "file"} ${path === wiki.opened && "on"}" draggable="true" data-k="${key}" ${kind === "file" && html`data-path="${path}"`}
      ondragstart="${on.wpDragStart(theElement, theEvent)}" ondragover="${on.wpDragOver(theElement, theEvent)}" ondragleave="${on.wpDragLeave(theElement)}" ondrop="${on.wpDrop(theElement, theEvent)}" ondragend="${on.wpDragEnd()}">${title}
      <small class="cut">${kind === "node" ? !gone && files.length : sub}</small><button type="button" class="wk-pin" title="${t("取消置顶")}" onclick="${on.wpUnpinKey(key)}">${icon("x")}</button></div>
    ${open && !gone && (files.length > 0 ? html`<div data-pinned="${key}"></div>` : html`<div class="wk-row none" style="--depth:1">${t("（空）")}</div>`)}`;
}

const deskFile = ({ path }: WikiFile): Markup =>
  html`<div class="wk-row file ${path === wiki.opened && "on"}" style="--depth:1" data-path="${path}"><a class="wk-name" href="${wikiAddress(path)}" onclick="return ${links.wikiFollow(path, theEvent)}"><span class="cut">${wpStem(path)}</span></a></div>`;

function toggleOpenPin(key: string): void {
  // delete tells whether the key was there, so one line flips it: an open node is closed by the
  // deletion itself, a closed one is added.
  if (!_wpOpen.delete(key)) _wpOpen.add(key);
  wpRefresh();
}

/** The pin at the end of a row of the desktop's tree. */
export function wpPinBtn(kind: Kind, value: string, name: string): Markup {
  // The key and the name travel in the button's data attributes. wpTreeToggle reads them on a
  // click, and wpRefresh finds the button by its data-k to update it in place.
  const key = wpKey(kind, value);
  const pinned = isPinned(key);
  return html`<button type="button" class="wk-pin ${pinned && "on"}" data-k="${key}" data-nm="${name}" aria-pressed="${String(pinned)}" title="${t(pinned ? "取消置顶" : "置顶")}" onclick="${on.wpTreeToggle(theElement)}">${icon("pin")}</button>`;
}

function wpTreeToggle(button: HTMLElement): Promise<void> {
  const { k = "", nm = "" } = button.dataset;
  // Which way to go is decided by the list at the moment of the click, not by how the button
  // looks.
  return wpSet(k, nm, !isPinned(k));
}

const wpUnpinKey = (key: string): Promise<void> => wpSet(key, "", false);

function wpSet(key: string, name: string, pin: boolean): Promise<void> {
  const { kind, value } = partsOf(key);
  const what = kind === "node" ? { id: value } : { path: value };
  // One test for both directions: after adding, the key has to be in the list; after removing, it
  // has to be missing.
  const isDone = (keys: readonly string[]) => keys.includes(key) === pin;
  // Pinning the node "sleep" as "Sleep" sends action "add", kind "node", id "sleep" and name
  // "Sleep". Removing it sends no name, which is why wpUnpinKey can pass "".
  return wpPost({ action: pin ? "add" : "remove", kind, ...what, ...(pin && { name }) }, isDone);
}

/**
 * Every change to the list goes through here. The daemon answers with the whole new list, which
 * replaces the old one. The look option lets the list itself show whether the change has taken
 * hold.
 */
async function wpPost(change: object, isDone: (keys: readonly string[]) => boolean): Promise<void> {
  const pins = await deed(
    "置顶没存下：{message}",
    async (send) => fit(PINS, await send(PATH, "POST", change)).pins,
    { look: hasBecome(_wpPins, readPins, (now) => isDone(now.map(keyOf)) && now) },
  );
  // An empty list is truthy as well, so removing the last pin is taken over. Without a result the
  // old list stays, and drawing it again is harmless.
  if (pins) _wpPins = pins;
  wpRefresh();
}

/** Brings the group and the pins of the rows in line with the list; the tree itself stays as it is. */
export function wpRefresh(): void {
  // Until the documents are known, all of them would seem to be gone.
  const pins = wiki.isKnown ? _wpPins.map(wpView) : [];
  // A layout whose box isn't on the page is passed over by drawGroup, so both can be asked for.
  drawGroup("wkp-box", pins, wpDeskHTML, deskFile);
  drawGroup("mwp-box", pins, wpMobHTML, phoneFile);
  // The selector asks for data-k, which the unpin buttons in the pinned rows don't carry; those
  // keep their fixed title.
  for (const button of document.querySelectorAll<HTMLElement>(".wk-pin[data-k]")) {
    const pinned = isPinned(button.dataset.k!);
    button.classList.toggle("on", pinned);
    button.title = t(pinned ? "取消置顶" : "置顶");
    button.setAttribute("aria-pressed", String(pinned));
  }
}

function drawGroup(
  id: string,
  pins: readonly View[],
  markup: (pins: readonly View[]) => Markup,
  row: (file: WikiFile) => Markup,
): void {
  const box = document.getElementById(id);
  if (!box) return;
  // Looked up before the drawing, because an element taken out of the page loses the focus. It is
  // missing when the focus lies outside this box.
  const focused = document.activeElement?.closest<HTMLElement>(`#${id} [data-k]`);
  const at = focused ? controlsOf(focused).indexOf(document.activeElement as HTMLElement) : -1;
  drawChanged(box, markup(pins));
  // The focus stays with its pin, wherever that stands now.
  const again = focused && find(box, "k", focused.dataset.k!);
  // Only a row that was replaced needs this. The same position among its links and buttons is
  // focused again; if there is none any more, nothing happens.
  if (again && !focused.isConnected) controlsOf(again)[at]?.focus({ preventScroll: true });
  for (const { key, files } of pins) {
    // Only open nodes with documents have a host, and it exists only once the markup above is
    // drawn.
    const host = find(box, "pinned", key);
    if (host) drawLong(host, files, row);
  }
}

const controlsOf = (row: Element) => [...row.querySelectorAll<HTMLElement>("a, button")];
/**
 * Compares the values in code instead of putting the key into the selector, where quotes or
 * backslashes in a path would need escaping.
 */
const find = (box: Element, name: "k" | "pinned", key: string) =>
  [...box.querySelectorAll<HTMLElement>(`[data-${name}]`)].find(({ dataset }) => dataset[name] === key);

/** A key moved in front of another, or behind it. */
function wpMove(keys: readonly string[], from: string, to: string, after: boolean): string[] {
  if (from === to || !keys.includes(from) || !keys.includes(to)) return [...keys];
  const others = keys.filter((key) => key !== from);
  // The target is looked up after the moved key has been taken out, so the index fits the shorter
  // list. Moving a behind c in a, b, c, d: the others are b, c, d, c stands at 1, a goes in at 2,
  // giving b, c, a, d.
  others.splice(others.indexOf(to) + (after ? 1 : 0), 0, from);
  return others;
}

function reorder(from: string, to: string, after: boolean): Promise<void> {
  const keys = wpMove(_wpPins.map(keyOf), from, to, after);
  // The whole order is sent, and counts as stored when the daemon's list has the same keys in the
  // same order.
  return wpPost({ action: "reorder", keys }, (now) => now.join() === keys.join());
}

function wpDragStart(row: HTMLElement, event: DragEvent): void {
  _wpDrag = row.dataset.k!;
  row.classList.add("drag");
  if (!event.dataTransfer) return;
  event.dataTransfer.effectAllowed = "move";
  event.dataTransfer.setData("text/plain", _wpDrag);
}

function wpDragOver(row: HTMLElement, event: DragEvent): void {
  if (!_wpDrag || row.dataset.k === _wpDrag) return;
  // This is what makes the row a place to drop on. Returning earlier refuses the dragged row
  // itself, and drags that didn't start at a pin.
  event.preventDefault();
  const { top, height } = row.getBoundingClientRect();
  // With a top of 100 and a height of 40, a pointer at 121 marks the lower edge and one at 120 the
  // upper. wpDrop reads the side from the class set here.
  const below = event.clientY > top + height / 2;
  row.classList.toggle("ov-b", below);
  row.classList.toggle("ov-t", !below);
}

const wpDragLeave = (row: HTMLElement): void => row.classList.remove("ov-b", "ov-t");

function wpDrop(row: HTMLElement, event: DragEvent): void {
  event.preventDefault();
  // The side and the key are read before wpDragEnd, which clears both.
  const after = row.classList.contains("ov-b");
  const from = _wpDrag;
  wpDragEnd();
  if (from && from !== row.dataset.k) reorder(from, row.dataset.k!, after);
}

/**
 * Also runs when a drag is given up, and a second time after a drop, when there is nothing left to
 * clear.
 */
function wpDragEnd(): void {
  _wpDrag = "";
  for (const row of document.querySelectorAll(".wk-row.pin")) row.classList.remove("drag", "ov-b", "ov-t");
}

function wpMobHTML(pins: readonly View[]): Markup {
  if (pins.length === 0) return nothing;
  return html`<h2 class="mw-half" data-no-i18n>${HEADING}</h2><div class="m-cells">${pins.map((pin, i) => phoneRow(pin, i === 0, i === pins.length - 1))}</div>`;
}

function phoneRow({ key, kind, name, gone, files }: View, first: boolean, last: boolean): Markup {
  const { value } = partsOf(key);
  const open = kind === "node" && _wpOpen.has(key);
  const content = html`<i>${kind === "node" && (open ? "▾" : "▸")}</i><span class="cut" data-no-i18n>${name}</span>${kind === "node" && !gone && html`<small>${files.length}</small>`}`;
  const title = gone
    ? html`<span class="mw-name">${content}</span>`
    : kind === "file"
      ? html`<a class="mw-name" href="${wikiAddress(value)}">${content}</a>`
      : html`<button type="button" class="mw-name" aria-expanded="${String(open)}" onclick="${on.toggleOpenPin(key)}">${content}</button>`;
  const move = (dir: number, label: string, sign: "up" | "down", off: boolean) =>
    html`<button type="button" class="mw-btn" aria-label="${label}" ${off && "disabled"} onclick="${on.wpMobMove(key, dir)}">${icon(sign)}</button>`;
  // No name is handed to the "…" button here; wpMobMore then finds one from the key.
  return html`<div class="mw-row ${gone && "gone"}" data-k="${key}">${title}${move(-1, "上移", "up", first)}${move(1, "下移", "down", last)}${wpMobRow(partsOf(key).kind, value, "")}</div>
    ${open && !gone && (files.length > 0 ? html`<div data-pinned="${key}"></div>` : html`<div class="mw-row none" style="--depth:1">（空）</div>`)}`;
}

const phoneFile = ({ path, maturity }: WikiFile): Markup =>
  html`<div class="mw-row" style="--depth:1"><a class="mw-name" href="${wikiAddress(path)}">${mMat(maturity)} <span class="cut" data-no-i18n>${wpStem(path)}</span></a></div>`;

function wpMobMove(key: string, dir: number): Promise<void> | undefined {
  const keys = _wpPins.map(keyOf);
  // Past either end the index finds nothing, and nothing is sent. With a, b, c, moving b by 1
  // finds c and puts b behind it; moving it by -1 finds a and puts b in front.
  const neighbour = keys[keys.indexOf(key) + dir];
  return neighbour === undefined ? undefined : reorder(key, neighbour, dir > 0);
}

/** The "…" at the end of a row on the phone. */
export const wpMobRow = (kind: Kind, value: string, name: string): Markup =>
  html`<button type="button" class="mw-btn" aria-label="更多" onclick="${on.wpMobMore(wpKey(kind, value), name)}">${icon("more")}</button>`;

function wpMobMore(key: string, said: string): void {
  const { kind, value } = partsOf(key);
  const name = said || (kind === "node" ? schemaNode(value)?.name || value : wpStem(value));
  const pinned = isPinned(key);
  mSheet(
    html`<h2 data-no-i18n>${name}</h2><button type="button" class="m-cell" id="wkp-sheet-go" onclick="${on.wpSheetGo(key, name)}">${icon("pin")}${pinned ? "取消置顶" : "置顶"}</button>`,
  );
}

function wpSheetGo(key: string, name: string): Promise<void> {
  // The sheet closes at once, without waiting for the daemon's answer.
  mCloseSheet();
  return wpSet(key, name, !isPinned(key));
}

/**
 * Its keys have to cover whatever key levelOf can give, since mMat takes the entry for granted.
 */
const MARKS: Readonly<Record<string, string>> = {
  mature: "🟢",
  solid: "🟢",
  basic: "🟡",
  hint: "🟠",
  empty: "⚪️",
};

/** How far a document has come, as the phone shows it. */
export const mMat = (name: string): string => MARKS[levelOf(name).key]!;

/**
 * The markup above names these handlers through this object. That it is declared last does no
 * harm, because those functions run only after the module has loaded.
 */
export const on = expose({
  toggleOpenPin,
  wpTreeToggle,
  wpUnpinKey,
  wpDragStart,
  wpDragOver,
  wpDragLeave,
  wpDrop,
  wpDragEnd,
  wpMobMove,
  wpMobMore,
  wpSheetGo,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
