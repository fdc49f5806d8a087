// Searching, sorting and filtering the list: a line of controls on the desktop; on the phone a search box with two sheets.
// The controls are written once and then only told how things stand, so the owner's hands are never disturbed.

import { type Exposed, expose, theElement, theValue } from "../../core/by-name";
import { type IconName, icon } from "../../core/drawing/icons";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { followTyping, isComposing } from "../../core/input/typing";
import { isPhonePage } from "../../core/layout";
import { draw, drawChanged, html, type Markup } from "../../core/markup";
import { btn, iconBtn, pressable } from "../../core/page-parts/buttons";
import { choiceChips, searchField, toolbar, viewSwitch, wordChoice } from "../../core/page-parts/pages";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { mSheet, on as sheets } from "../../core/surfaces/phone-sheets";
import type { AppsView } from "../records";
import { apps, appsRepaintAll } from "../state";
import {
  APPS_SORTS,
  APPS_SOURCE,
  APPS_STATUS,
  appsAllTags,
  appsFiltersActive,
  appsLookAnew,
  appsView,
} from "./arrange";
import { appsSetView, on as preferences } from "./preferences";
import { on as tagging } from "./tags";

/**
 * Draws the controls once and afterwards changes them in place. A control writes to the stored
 * view through `appsSetView`, or to `apps._appsSearch`; `syncToolbar` reads both and sets values,
 * classes and hidden flags on elements found by their ids. Desktop and phone share some of these
 * ids, and others exist in one layout alone, which is why several lookups allow for null. Typing
 * takes a path of its own: `appsOnSearch` brings the controls up to date at once, but arranges and
 * repaints the list only after a pause of this many milliseconds.
 */
const SEARCH_AFTER_MS = 200;
/**
 * Finds the box of whichever layout is drawn. `syncToolbar` takes null as the sign that there is
 * no toolbar.
 */
const searchBox = () => document.querySelector<HTMLInputElement>("#apps-q, #mapp-q");

/**
 * The button that empties the box calls the same handler as typing, with an empty text.
 */
const searchHTML = (id: string): Markup =>
  html`<div class="apps-search">${searchField(id, "搜索名字 / 描述 / 标签", apps._appsSearch)}${iconBtn("x", "清空", on.appsOnSearch(""), html`id="apps-q-clear"`)}</div>`;

/** Draws the line of controls into its place. */
export function openToolbar(host: Element): void {
  draw(host, isPhonePage() ? mAppsToolbarHTML() : appsToolbarHTML());
  // The box is looked up in the whole document, so `host` must be attached and drawn before this
  // line. The sync comes last because the counts, the phone's layout icon and the hidden flags
  // aren't in the drawn markup.
  followTyping(searchBox()!.id, appsOnSearch);
  syncToolbar();
}

function appsToolbarHTML(): Markup {
  const { sort, status, source, layout } = appsView();
  // `key` names both the field of the view that a choice changes and the id, such as `apps-sort`,
  // by which `syncToolbar` finds the control again.
  const choice = (
    key: keyof AppsView,
    name: string,
    sign: IconName,
    chosen: string,
    all: typeof APPS_SORTS,
  ) => wordChoice(name, sign, chosen, all, on.appsChoose(key, theValue), `apps-${key}`);
  // The order matters: `syncToolbar` takes the first button for the grid and any other for the
  // list.
  const layouts = [
    { id: "grid", label: "网格", icon: "apps" },
    { id: "list", label: "紧凑列表", icon: "list" },
  ] as const;
  return toolbar(
    searchHTML("apps-q"),
    html`<span class="apps-sort">排序 ${choice("sort", "排序", "sort", sort, APPS_SORTS)}</span>`,
    choice("status", "状态", "dot", status, APPS_STATUS),
    choice("source", "来源", "box", source, APPS_SOURCE),
    pressable(
      tagging.appsToggleTagMenu(theElement),
      "btn quiet",
      html`${icon("tag")}标签<b></b>`,
      html`id="apps-filter" title="按标签筛选" aria-haspopup="true"`,
    ),
    html`<span id="apps-layout">${viewSwitch("视图", layout, layouts, (id) => on.appsChoose("layout", id))}</span>`,
    pressable(
      preferences.appsClearFilters(),
      "btn quiet",
      html`${icon("undo")}清空筛选`,
      html`id="apps-clear"`,
    ),
  );
}

/**
 * The empty `<b>` and the layout button without an icon are filled by `syncToolbar`.
 */
const mAppsToolbarHTML = (): Markup =>
  html`<div class="toolbar">${searchHTML("mapp-q")}<div>${iconBtn("sort", "排序", on.mAppsSortSheet())}${pressable(
    on.mAppsFilterSheet(),
    "icon-btn",
    html`${icon("tag")}<b></b>`,
    html`id="apps-filter" title="筛选" aria-label="筛选"`,
  )}${pressable(on.appsSwitchLayout(), "icon-btn", "", html`id="mapp-layout" title="切换视图" aria-label="切换视图"`)}</div></div>`;

const byId = (id: string) => document.getElementById(id);

/** Says with the controls how the list is arranged now, and with the phone's sheet if it is open. */
export function syncToolbar(): void {
  const box = searchBox();
  if (!box) return;
  const view = appsView();
  const search = apps._appsSearch;
  // What the owner is typing is theirs.
  if (box.value !== search && !isComposing(box)) box.value = search;
  // Spaces alone count as no search here, so the button stays hidden though the box isn't quite
  // empty.
  byId("apps-q-clear")!.hidden = search.trim() === "";
  for (const key of ["sort", "status", "source"] as const) {
    // The phone has sheets in place of these three selects, so there the loop finds nothing and
    // goes on.
    const select = byId(`apps-${key}`) as HTMLSelectElement | null;
    if (!select) continue;
    // A select that has no option with this value is left with a `selectedIndex` of -1, which the
    // check below looks for.
    select.value = view[key];
    // A choice that this version doesn't know does what the first one does.
    if (select.selectedIndex < 0) select.selectedIndex = 0;
  }
  for (const [i, button] of [...document.querySelectorAll("#apps-layout button")].entries()) {
    // With the list layout, button 0 compares true with false and is off; button 1 compares false
    // with false and is on.
    const chosen = (i === 0) === (view.layout === "grid");
    button.classList.toggle("on", chosen);
    button.setAttribute("aria-current", String(chosen));
  }
  const clear = byId("apps-clear");
  if (clear) clear.hidden = !appsFiltersActive(view, search);
  const switcher = byId("mapp-layout");
  // The icon shows the layout that a press leads to, not the present one, in step with
  // `appsSwitchLayout`.
  if (switcher) drawChanged(switcher, icon(view.layout === "grid" ? "list" : "apps"));
  // The phone's button stands for all filters, the desktop's for tags alone.
  const others = switcher ? [view.status, view.source].filter(Boolean) : [];
  // Two tags and a status, with the source left at "", count as 3 on the phone and as 2 on the
  // desktop. An empty choice means no filter and drops out.
  const count = view.tags.length + others.length;
  const button = byId("apps-filter")!;
  button.classList.toggle("on", count > 0);
  // For a count of 0 the expression gives `false` and not the number.
  drawChanged(button.querySelector("b")!, html`${count > 0 && count}`);
  drawFilters();
}

/**
 * One timer for all calls, so that each new text can cancel the wait of the one before.
 */
let _appsSearchT: ReturnType<typeof setTimeout> | undefined;

/** The list follows when the typing has paused. */
function appsOnSearch(text: string): void {
  // Stored before the sync, which would otherwise put the older text back into the box.
  apps._appsSearch = text;
  // The button that empties the box goes with the text.
  if (document.activeElement?.id === "apps-q-clear") searchBox()?.focus();
  // Comes after the focus has moved: for an empty text this hides the button, and a hidden element
  // can't keep the focus.
  syncToolbar();
  clearTimeout(_appsSearchT);
  // Texts that arrive at 0, 150 and 300 ms lead to a single repaint, at about 500 ms.
  _appsSearchT = setTimeout(() => {
    appsLookAnew();
    appsRepaintAll();
  }, SEARCH_AFTER_MS);
}

/**
 * Meant for the fields that hold one string: sort, status, source and layout. The tags are a list
 * and go through `appsToggleTagFilter`.
 */
const appsChoose = (key: keyof AppsView, value: string): void => appsSetView({ [key]: value });

const appsSwitchLayout = (): void => appsSetView({ layout: appsView().layout === "grid" ? "list" : "grid" });

/**
 * A row closes the sheet and then sets the order, both in one press. The tick therefore needs no
 * redrawing while the sheet is open.
 */
function mAppsSortSheet(): void {
  const chosen = appsView().sort;
  const rows = APPS_SORTS.map(({ id, label }) =>
    listRow({
      name: label,
      on: id === chosen,
      value: id === chosen ? icon("check") : undefined,
      act: html`${sheets.mCloseSheet()};${on.appsChoose("sort", id)}`,
    }),
  );
  mSheet(html`<h2>排序方式</h2>${rowList(rows)}`);
}

/**
 * Unlike the sorting sheet, this one stays open while choices are made. It is opened with an empty
 * place for them, which has to be in the document before `drawFilters` can find it.
 */
function mAppsFilterSheet(): void {
  const clear = html`${sheets.mCloseSheet()};${preferences.appsClearFilters()}`;
  mSheet(
    html`<h2>筛选</h2><div id="mapp-filters"></div><div class="btns">${btn("清空筛选", clear)}${btn("完成", sheets.mCloseSheet(), "main")}</div>`,
  );
  drawFilters();
}

function drawFilters(): void {
  const host = byId("mapp-filters");
  // The place exists only in the phone's filter sheet, so `syncToolbar` can call this every time.
  if (!host) return;
  const { status, source, tags } = appsView();
  // Each button carries the opposite of its present state. After a change it has to be drawn
  // again, or the next press would ask for a state already reached and do nothing.
  const known = appsAllTags().map((tag) => {
    const chosen = tags.includes(tag);
    const state = html`data-no-i18n aria-pressed="${String(chosen)}"`;
    return pressable(tagging.appsToggleTagFilter(tag, !chosen), chosen ? "on" : "", tag, state);
  });
  const groups: [name: string, choices: Markup][] = [
    ["状态", choiceChips("状态", status, APPS_STATUS, (id) => on.appsChoose("status", id))],
    ["来源", choiceChips("来源", source, APPS_SOURCE, (id) => on.appsChoose("source", id))],
    [
      "标签",
      known.length > 0
        ? html`<div class="choice-chips" role="group" aria-label="标签">${known}</div>`
        : html`<small>还没有标签——在应用卡片上点「标签」给它归归类</small>`,
    ],
  ];
  // The group names serve as keys because they stay the same from one drawing to the next, while
  // the choices inside change.
  const rows = groups.map(([name, choices]) => ({
    key: name,
    markup: html`<section><p>${name}</p>${choices}</section>`,
  }));
  drawRows(host, rows, keepFocus);
}

/**
 * The functions above use `on` only when they are called, by which time the module has loaded and
 * this is set.
 */
const on = expose({ appsOnSearch, appsChoose, appsSwitchLayout, mAppsSortSheet, mAppsFilterSheet });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
