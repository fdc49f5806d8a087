// What stands above the conversations: the search, the sorting, the filter with its tags, and a chip for each of them
// that is in force.

import { type Exposed, expose, theValue } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import { btn, iconBtn, pressable } from "../../core/page-parts/buttons";
import { searchField } from "../../core/page-parts/pages";
import { type Filter, type SortKey, sortBy, type Wish, wxiSortSave } from "./conversations";
import { closeMenus, type ImportPicker, picker } from "./state";

const WXI_SORTS: Record<SortKey, string> = { default: "默认", recent: "日期", msgs: "条数" };
const FILTERS: Record<Filter, string> = {
  all: "全部",
  notimported: "未采集",
  imported: "已采集",
  recent: "近期聊过",
  stale: "不常联系",
};

/** The field stays as long as the window, so nothing disturbs who types. */
export const toolsHTML = (): Markup => html`<div class="wxi-tools">
  ${searchField("wxi-q", "搜索名字 / 微信号 / 群名", "", on.wxiQ(theValue))}
  <div id="wxi-sort" class="wxi-drop"></div><div id="wxi-filter" class="wxi-drop"></div></div>
  <div id="wxi-chips"></div>`;

const $ = (id: string) => document.getElementById(id)!;
const own = (text: Part): Markup => html`<span data-no-i18n>${text}</span>`;
const ARROWS = { asc: "↑", desc: "↓" };

export function drawTools(state: ImportPicker): void {
  const { sort, menu, filter, tags } = state;
  const sorted = sort.k !== "default";
  const turn = sorted
    ? btn(
        own(ARROWS[sort.dir]),
        on.wxiFlipSort(),
        "quiet",
        undefined,
        html`title="${sort.dir === "asc" ? "升序" : "降序"}"`,
      )
    : btn(own("↕"), on.wxiFlipSort(), "quiet", undefined, html`disabled`);
  rows("wxi-sort", [
    ["open", opener("排序", on.wxiToggleSortDd(), menu === "sort", sorted)],
    ["turn", turn],
    ["menu", menu === "sort" && sortMenu(state)],
  ]);
  rows("wxi-filter", [
    ["open", opener("筛选", on.wxiToggleDd(), menu === "filter", filter !== "all" || tags.size > 0)],
    ["menu", menu === "filter" && FILTER_MENU],
  ]);
  if (menu === "filter") drawFilters(state);
  rows("wxi-chips", chips(state));
}

/** What changes around the owner's finger or keyboard keeps the focus. */
function rows(host: string, parts: readonly (readonly [key: string, markup: Markup | false])[]): void {
  const there: Row[] = parts.flatMap(([key, markup]) => (markup ? [{ key, markup }] : []));
  drawRows($(host), there, keepFocus);
}

const opener = (word: string, act: Markup, open: boolean, active: boolean): Markup =>
  pressable(
    act,
    `btn quiet ${open || active ? "on" : ""}`,
    html`<span>${word}</span> ${own("▾")}`,
    html`aria-expanded="${String(open)}"`,
  );

function option(word: Part, act: Markup, chosen: boolean, beside?: Part): Markup {
  return html`<button type="button" onclick="${act}" aria-pressed="${String(chosen)}"><span class="tick">${chosen && icon("check")}</span><span>${word}</span>${beside}</button>`;
}

function sortMenu({ sort }: ImportPicker): Markup {
  const one = (k: SortKey) => {
    const arrow = k === sort.k && k !== "default" && own(` ${ARROWS[sort.dir]}`);
    return option(WXI_SORTS[k], on.wxiPickSort(k), k === sort.k, arrow);
  };
  return html`<div class="pc-ctxmenu">${(Object.keys(WXI_SORTS) as SortKey[]).map(one)}</div>`;
}

/** The field for tags is drawn once as well, when they are unfolded. */
const FILTER_MENU = html`<div class="pc-ctxmenu wxi-filters"><div id="wxi-filter-list"></div><div id="wxi-tags"></div></div>`;

function drawFilters({ filter, tags, tagsub, tagq, all }: ImportPicker): void {
  const one = (id: Filter) => {
    const chosen = id === filter && (id !== "all" || tags.size === 0);
    return [id, option(FILTERS[id], on.wxiPick(id), chosen)] as const;
  };
  const count = tags.size > 0 && html`<b data-no-i18n>${tags.size}</b>`;
  const unfold = html`<button type="button" onclick="${on.wxiToggleTagsub()}" aria-expanded="${String(tagsub)}"><span class="tick"></span><span>标签</span>${count}${own("›")}</button>`;
  rows("wxi-filter-list", [...(Object.keys(FILTERS) as Filter[]).map(one), ["tags", unfold]]);
  drawChanged($("wxi-tags"), tagsub ? TAG_PANEL() : html``);
  if (!tagsub) return;

  drawChanged(
    $("wxi-tags-clear"),
    html`${tags.size > 0 && pressable(on.wxiClearTags(), "link-btn", "清除")}`,
  );
  const found = all?.wxiTagList(tagq, tags) ?? [];
  const none = html`<p>${tagq.trim() ? "没有对上的标签" : "微信里还没有标签"}</p>`;
  const tag = ({ tag, count }: (typeof found)[number]) =>
    [
      tag,
      option(own(tag), on.wxiToggleTag(tag), tags.has(tag), html`<small data-no-i18n>${count}</small>`),
    ] as const;
  rows("wxi-tag-list", found.length > 0 ? found.map(tag) : [["", none]]);
}

const TAG_PANEL =
  (): Markup => html`<div class="wxi-tags-head"><b>标签（可多选）</b><span id="wxi-tags-clear"></span></div>
  <input type="search" class="inp" placeholder="搜索标签" aria-label="搜索标签" autocomplete="off" oninput="${on.wxiTagQ(theValue)}">
  <div id="wxi-tag-list"></div>`;

function chips({ filter, tags, sort }: Wish): [string, Markup][] {
  const chip = (key: string, word: Part, clear: Markup): [string, Markup] => [
    key,
    html`<span class="chip">${word}${iconBtn("x", "去掉", clear)}</span>`,
  ];
  const all = [
    ...(filter === "all" ? [] : [chip("filter", html`<span>${FILTERS[filter]}</span>`, on.wxiClearFilter())]),
    ...[...tags].map((tag) => chip(`tag ${tag}`, html`<span>标签·</span>${own(tag)}`, on.wxiToggleTag(tag))),
    ...(sort.k === "default"
      ? []
      : [
          chip(
            "sort",
            html`<span>排序·</span><span>${WXI_SORTS[sort.k]}</span>${own(ARROWS[sort.dir])}`,
            on.wxiPickSort("default"),
          ),
        ]),
  ];
  return all.length > 1 ? [...all, ["clear", pressable(on.wxiClearAllChips(), "link-btn", "清空")]] : all;
}

/** Changes what the owner wants to see, and shows it. */
function change(how: (state: ImportPicker) => void): void {
  const state = picker._wxi;
  if (!state) return;
  how(state);
  state.wxiRender();
}

const wxiQ = (text: string): void =>
  change((state) => {
    state.q = text;
  });

const wxiTagQ = (text: string): void =>
  change((state) => {
    state.tagq = text;
  });

const toggleMenu = (menu: "sort" | "filter"): void =>
  change((state) => {
    const wasOpen = state.menu === menu;
    closeMenus(state);
    if (!wasOpen) state.menu = menu;
  });
const wxiToggleDd = (): void => toggleMenu("filter");
const wxiToggleSortDd = (): void => toggleMenu("sort");

const wxiPick = (filter: Filter): void =>
  change((state) => {
    state.filter = filter;
    if (filter === "all") state.tags.clear();
    closeMenus(state);
  });

const wxiToggleTagsub = (): void =>
  change((state) => {
    state.tagsub = !state.tagsub;
    state.tagq = "";
  });

/** Several can be chosen in a row. */
const wxiToggleTag = (tag: string): void => change(({ tags }) => void (tags.delete(tag) || tags.add(tag)));
const wxiClearTags = (): void => change(({ tags }) => tags.clear());

const wxiClearFilter = (): void =>
  change((state) => {
    state.filter = "all";
  });

function setSort(state: ImportPicker, sort: Wish["sort"]): void {
  state.sort = sort;
  wxiSortSave(sort);
}

const wxiPickSort = (k: SortKey): void =>
  change((state) => {
    setSort(state, sortBy(k, state.sort));
    closeMenus(state);
  });

const wxiFlipSort = (): void =>
  change((state) => {
    const { k, dir } = state.sort;
    if (k !== "default") setSort(state, { k, dir: dir === "asc" ? "desc" : "asc" });
  });

const wxiClearAllChips = (): void =>
  change((state) => {
    setSort(state, sortBy("default", state.sort));
    state.filter = "all";
    state.tags.clear();
  });

const on = expose({
  wxiQ,
  wxiTagQ,
  wxiToggleDd,
  wxiToggleSortDd,
  wxiPick,
  wxiToggleTagsub,
  wxiToggleTag,
  wxiClearTags,
  wxiClearFilter,
  wxiPickSort,
  wxiFlipSort,
  wxiClearAllChips,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
