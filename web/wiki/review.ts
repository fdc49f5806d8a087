// The wiki's changes on the desktop: the list with its filters at the left, the selected change at the right. The arrow
// keys go through the list.

import { type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../core/drawing/keyed";
import { onKey } from "../core/input/key-order";
import { isMobileMode } from "../core/layout";
import { draw, html, type Markup, nothing } from "../core/markup";
import { isDisplayed } from "../core/page";
import { dimName } from "../core/requests/schema";
import { t } from "../core/words/labels";
import { section, wudChangeHTML } from "./changes";
import { openWikiFile } from "./reader";
import type { WikiUpdate } from "./records";
import { fileAt, wiki } from "./state";
import { refreshWiki } from "./tree";
import {
  type Face,
  WU,
  wuFind,
  wuIsFurtherDown,
  wuLoad,
  wuLoadMore,
  wuMarkRead,
  wuMount,
  wuRender,
} from "./updates";
import {
  actionPill,
  actionsHTML,
  carryOut,
  drawList,
  forgetReason,
  hasStanding,
  kindOf,
  listFrame,
  questionHTML,
  readAll,
  type Step,
  standingPill,
  stepOf,
  wuDayLabel,
  wuHM,
} from "./updates-parts";

type Who = "vozud" | "owner" | "app";
/**
 * The owner goes first, whatever app is named; then any app name counts as "app", and an empty one
 * as "vozud".
 */
const wuWho = ({ author, app }: WikiUpdate): Who => (author === "owner" ? "owner" : app ? "app" : "vozud");
/**
 * Does double duty: it is a value that an item's app can have, and the label of the filter for all
 * apps.
 */
const BY_APPS = "应用整理";
function wuWhoLabel(item: WikiUpdate): string {
  const who = wuWho(item);
  if (who !== "app") return t(who === "owner" ? "你" : "分身");
  return item.app === BY_APPS ? t(BY_APPS) : t("应用「{app}」", { app: item.app });
}

const WHOLE = "整段文件";
const wuKindOf = (item: WikiUpdate): string => kindOf(item) ?? WHOLE;

const ELSEWHERE = "其他";
/**
 * Takes the second part of the path: "wiki/health.md" and "wiki/health/sleep.md" both give
 * "health". A path without a slash has no second part and falls under ELSEWHERE.
 */
function wuDimOf({ path }: WikiUpdate): string {
  return path.split("/")[1]?.replace(/\.md$/, "") || ELSEWHERE;
}

/**
 * Compared with the status as the daemon sends it, so these words must not be translated.
 */
const wuStruck = ({ status }: WikiUpdate): boolean => status === "主人推翻过" || status === "已被替代";

interface Filter {
  readonly name: string;
  of(item: WikiUpdate): string;
  /** The values to choose from, each with its label. */
  choices(): readonly (readonly [value: string, label: string])[];
}

/**
 * The values in choices have to be ones that `of` can return, or the choice matches nothing. With
 * satisfies the object is checked as filters and still keeps its own keys, from which FilterKey is
 * made.
 */
const FILTERS = {
  who: {
    name: "谁改的",
    of: wuWho,
    choices: () => [
      ["vozud", t("分身")],
      ["owner", t("你")],
      ["app", t(BY_APPS)],
    ],
  },
  kind: {
    name: "类型",
    of: wuKindOf,
    choices: () => ["偏好", "事实", "承诺", WHOLE].map((kind) => [kind, t(kind)]),
  },
  dim: {
    name: "维度",
    of: wuDimOf,
    // Built from the changes loaded so far, without duplicates, so the choices can grow as more of
    // them arrive.
    choices: () =>
      [...new Set(WU.items.map(wuDimOf))].map((dim) => [dim, dim === ELSEWHERE ? t(dim) : dimName(dim)]),
  },
} satisfies Record<string, Filter>;
type FilterKey = keyof typeof FILTERS;
const FILTER_KEYS = Object.keys(FILTERS) as FilterKey[];

/** What the owner looks at, for as long as the panel is open. */
const review = {
  sel: "",
  flt: { who: "", kind: "", dim: "" },
  /** The change on screen. */
  det: undefined as WikiUpdate | undefined,
  /** The question below it. Without a step it is answered, and the list is on its way. */
  asked: null as { step: Step | null; readonly item: WikiUpdate } | null,
};

const listOf = () => document.getElementById("wud-lst");
const detailOf = () => document.getElementById("wud-det");

export function wudMount(list: HTMLElement, detail: HTMLElement): void {
  // Emptied so that the next wudRender sees a difference and paints the detail. The selection and
  // the filters stay.
  review.det = undefined;
  draw(detail, nothing);
  // The frame comes before wuMount, since wudRender looks for the filters' element inside the
  // list.
  draw(list, html`<div class="wud-filters"></div>${listFrame()}`);
  wuMount(list, list, face);
}

const face: Face = {
  draw: wudRender,
  follow(before, now) {
    // The owner may have gone on to another one by now.
    if (review.sel === before.id) wudPick(now.id);
  },
};

/**
 * A filter set to "" lets everything through; those that are set must all match.
 */
const visible = () =>
  WU.items.filter((item) =>
    FILTER_KEYS.every((key) => !review.flt[key] || FILTERS[key].of(item) === review.flt[key]),
  );

/** The question about the selected change. */
const question = () => (review.asked?.item.id === review.sel ? review.asked : null);
/** The selected change. It stays, even if what is new has pushed it off the list. */
const selected = () =>
  wuFind(review.sel) ??
  [question()?.item, review.det].find((item) => item?.id === review.sel && wuIsFurtherDown(item));

function wudRender(): void {
  const list = listOf();
  if (!list) return;
  const items = visible();
  // The selection stays if its row is shown, or if it has merely slid off the loaded list. One
  // that is loaded but filtered out doesn't stay.
  const stays = items.some(({ id }) => id === review.sel) || (selected() && !wuFind(review.sel));
  // Before the list has loaded, the selection is left alone. After that the first visible change
  // takes over, or "" when there is none.
  if (WU.loaded && !stays) review.sel = items[0]?.id ?? "";
  const item = selected();
  // A change counts as read only when the list is really on display, not when it is drawn in the
  // background.
  if (item && isDisplayed(list)) wuMarkRead(item);
  drawRows(list.querySelector(".wud-filters")!, filterRows(), keepFocus);
  drawList(
    list,
    items,
    ({ label, items: { length } }) => html`<h2>${label}</h2> <small>${length}</small>`,
    rowHTML,
    madeOf,
  );
  // Compared as objects: a newer copy of the same change is painted again but keeps its scroll
  // position, while a different change starts at the top.
  if (item !== review.det) wudPaintDetail(item?.id === review.det?.id);
}

function filterRows(): Row[] {
  const rows = FILTER_KEYS.map((key) => ({ key, markup: filterHTML(key) }));
  const all = readAll();
  return all ? [...rows, { key: "read", markup: all }] : rows;
}

/** The first option is only ever seen in the closed list, and says what it is about. */
function filterHTML(key: FilterKey): Markup {
  const { name, choices } = FILTERS[key];
  const all: readonly (readonly string[])[] = [["", t("全部")], ...choices()];
  // An empty value never counts as set. So without a filter no option is marked as selected, and
  // the hidden first one, with the filter's name, is what shows.
  const isSet = (value = "") => value !== "" && value === review.flt[key];
  return html`<label class="word-choice ${all.some(([value]) => isSet(value)) && "set"}"><select data-no-i18n aria-label="${t(name)}" onchange="${on.wudFilter(key, theElement)}"><option hidden>${t(name)}</option>${all.map(
    ([value, label]) => html`<option value="${value}" ${isSet(value) && "selected"}>${label}</option>`,
  )}</select></label>`;
}

function wudFilter(key: FilterKey, select: HTMLSelectElement): void {
  review.flt[key] = select.value;
  // Choosing "all" gives "". Going back to the hidden first option makes the closed list show the
  // filter's name again.
  if (!select.value) select.selectedIndex = 0;
  wuRender();
  wuLoadMore();
}

/**
 * A text that stands for what the row shows. The parts that rowHTML doesn't use are left out, and
 * being selected is included because it changes the row. Whatever rowHTML comes to show has to be
 * part of this.
 */
function madeOf({ diff: _diff, quote: _quote, patch: _patch, ...shown }: WikiUpdate): { made: string } {
  return { made: JSON.stringify([shown, shown.id === review.sel]) };
}

function whoBadge(item: WikiUpdate): Markup {
  const who = wuWho(item);
  const sign = { vozud: "vozud", owner: "user", app: "apps" } as const;
  return html`<span class="wu-who ${who}" title="${wuWhoLabel(item)}">${icon(sign[who])}</span>`;
}

function rowHTML(item: WikiUpdate): Markup {
  const { id, action, entry_id, title, time, unread } = item;
  const chosen = id === review.sel;
  return html`<button type="button" class="wud-row ${chosen && "on"} ${unread && "unread"}" data-id="${id}" ${chosen && html`aria-current="true"`} onclick="${on.wudPick(id)}">${whoBadge(item)}
    <span class="wu-text"><span class="wu-title ${wuStruck(item) && "struck"}" data-no-i18n>${title}</span><span class="wu-marks">${actionPill(action)}<span>${entry_id ? wuKindOf(item) : "文件"}</span></span></span><time>${wuHM(time)}</time></button>`;
}

function wudPick(id: string): void {
  // Set before the drawing, which works out from it the marked row, what has been read, and the
  // detail.
  review.sel = id;
  wudRender();
}

/** Draws the change; the question below it stays as it is, with what is being written there. */
function wudPaintDetail(keep: boolean): void {
  const detail = detailOf();
  if (!detail) return;
  const item = selected();
  // Read before the rows are drawn, because new content can move it.
  const { scrollTop } = detail;
  review.det = item;
  drawRows(detail, item ? [{ key: "change", markup: changeHTML(item) }, ...footRows(item)] : [], keepFocus);
  detail.scrollTop = keep ? scrollTop : 0;
}

// Lets the section that shows the change ask for a repaint, without the reader losing their place.
section.redraw = () => wudPaintDetail(true);

function changeHTML(item: WikiUpdate): Markup {
  const { action, time, title, summary, source, quote, path, entry_id } = item;
  const change = wudChangeHTML(item);
  // The path is left out only when a whole file has changed and the change itself can be shown.
  const where =
    (entry_id || !change) &&
    html`<p class="wud-file">${icon("doc")}<span data-no-i18n>${path}${entry_id && ` · ${entry_id}`}</span></p>`;
  return html`<article><header class="wud-top">${actionPill(action)}<span class="chip plain">${wuKindOf(item)}</span>${hasStanding(item) && standingPill(item)}<time><span>${wuDayLabel(time)}</span> ${wuHM(time)}</time></header>
    <h1 class="${wuStruck(item) && "struck"}" data-no-i18n>${title}</h1>${summary && html`<p data-no-i18n>${summary}</p>`}
    <p class="wud-source">${whoBadge(item)}<b data-no-i18n>${wuWhoLabel(item)}</b>${source && html`<span data-no-i18n>· ${source}</span>`}</p>
    ${quote && html`<blockquote data-no-i18n>${quote}</blockquote>`}${where}${change}</article>`;
}

function footRows(item: WikiUpdate): Row[] {
  const step = question()?.step;
  const can = stepOf(item);
  // No footer when the document doesn't exist, no step can be taken, and no question is open.
  if (!item.exists && !can && !step) return [];
  const ask = { reject: on.wudAsk("reject"), revert: on.wudAsk("revert") };
  const markup = () =>
    html`<footer><div class="btns">${actionsHTML(item, ask)}</div>${step && html`<div id="wud-inl">${questionHTML(step, item, on.wudCallOff(), on.wudGo(theElement))}</div>`}</footer>`;
  // Lists what the footer depends on. A repaint for any other reason gives the same text, so a
  // reason being typed isn't disturbed.
  return [{ key: "actions", made: JSON.stringify([item.id, item.title, item.exists, can, step]), markup }];
}

function wudAsk(step: Step): void {
  const item = selected();
  if (!item) return;
  // Holds the change itself, not just its id, so that selected still has it after it has left the
  // list.
  review.asked = { step, item };
  wudPaintDetail(true);
  // Already there, since the repaint has just drawn the question. Its input gets the focus, or its
  // first button if it has none.
  const place = document.getElementById("wud-inl")!;
  (place.querySelector("input") ?? place.querySelector("button"))!.focus();
}

function wudCallOff(): void {
  if (review.asked) forgetReason(review.asked.item);
  review.asked = null;
  wudRender();
  // Needed besides wudRender, which paints the detail only when the change is another object and
  // so wouldn't notice that the question is gone.
  wudPaintDetail(true);
  document.querySelector<HTMLElement>("#wud-det footer button:last-child")?.focus();
}

async function wudGo(button: HTMLButtonElement): Promise<void> {
  const { asked } = review;
  if (!asked?.step) return;
  // Kept apart, because the callback below clears the step while the work goes on.
  const { step, item } = asked;
  const done = await carryOut(step, item, button, () => {
    // The question disappears, but `asked` itself stays, so the selected change is still found
    // while the list is on its way.
    asked.step = null;
    wudPaintDetail(true);
  });
  // Compared as objects, so a question that the owner has asked meanwhile isn't wiped.
  if (!asked.step && review.asked === asked) {
    review.asked = null;
    wudRender();
  }
  if (!done) return;
  // The button that was pressed is gone.
  if (document.activeElement === document.body)
    document.querySelector<HTMLElement>(".wud-row.on")?.focus({ preventScroll: true });
  // The tree and the open document beside this page are to say the same.
  await refreshWiki();
  // Asked after the refresh, because the change may have removed the document; then there is
  // nothing to open again.
  if (wiki.opened === item.path && fileAt(item.path)) await openWikiFile(item.path, true);
}

onKey("list", wudKey);

function wudKey(event: KeyboardEvent): void {
  const step = event.key === "ArrowDown" ? 1 : event.key === "ArrowUp" ? -1 : 0;
  if (!step || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
  const list = listOf();
  // The arrows are left alone while the list is out of sight, on the phone, or under a modal
  // dialog.
  if (!list || !isDisplayed(list) || isMobileMode() || document.querySelector("[aria-modal=true]")) return;
  const focused = document.activeElement;
  if (focused?.matches("input, textarea, select, [contenteditable]")) return;
  const rows = [...list.querySelectorAll<HTMLElement>(".wud-row")];
  const at = rows.findIndex(({ dataset }) => dataset.id === review.sel);
  // When the selection has no row, either arrow goes to the first one. At the top, going up gives
  // -1, which finds no row, and the key keeps its usual effect.
  const to = at < 0 ? 0 : at + step;
  const row = rows[to];
  if (!row) return;
  event.preventDefault();
  // The focus moves along only if it was on a row already; elsewhere it stays and just the
  // selection moves.
  if (focused?.matches(".wud-row")) row.focus({ preventScroll: true });
  row.scrollIntoView({ block: "nearest" });
  wudPick(row.dataset.id!);
  // More is asked for from the last row but one: with 20 rows, on reaching index 18.
  if (to >= rows.length - 2) wuLoad(false);
}

export const on = expose({ wudPick, wudFilter, wudAsk, wudCallOff, wudGo });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
