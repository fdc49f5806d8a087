// The window in which the owner chooses which conversations of the WeChat on this computer their Vozud may read: whom
// there is on the left, what changes on the right. It has no address of its own and stays until it is closed.

import { type Exposed, expose } from "../../core/by-name";
import type { Row } from "../../core/drawing/keyed";
import { drawManyRows } from "../../core/drawing/long-list";
import { addSheet } from "../../core/look/sheets";
import { drawChanged, element, html, type Markup, nothing } from "../../core/markup";
import { btn, cross } from "../../core/page-parts/buttons";
import { statusPill } from "../../core/page-parts/pieces";
import { askBeforeClosing, askBeforeReload } from "../../core/requests/unsaved";
import { closeByMask, type Layer, openLayer } from "../../core/surfaces/layers";
import { moveInMenu } from "../../core/surfaces/menu";
import { messageOf } from "../../core/toasts/toast";
import { LANG } from "../../core/words/labels";
import { changesHTML, drawChanges, moreBtn, takeBack, wxiStartImport } from "./changes";
import { type Changes, type Conversation, Conversations, readSessions, wxiSortLoad } from "./conversations";
import { wxiAvatarsWant, wxiAvHTML } from "./faces";
import sheet from "./picker.css" with { type: "text" };
import type { WechatSessions } from "./records";
import { drawSinceMenu, SINCE_MENU, wxiSpClose, wxiSpPlace } from "./since";
import { closeMenus, type ImportPicker, type ListName, picker, ROWS_AT_ONCE, WXI_DRAW } from "./state";
import { drawTools, toolsHTML } from "./tools";

addSheet("wechat-picker", sheet, "wxi-style");

/**
 * The cast hides that an element may be missing: null comes back then. It holds only while the
 * window stands in the document, which is why wxiClose() asks with "?.".
 */
const $ = <E extends HTMLElement>(id: string) => document.getElementById(id) as E;

/**
 * The layer of the window last opened: openWindow() sets it and wxiClose() closes it.
 */
let layer: Layer | undefined;

/**
 * One window at a time: picker._wxi holds the state of the open one, and a second call returns at
 * once. The window is drawn before anything is read, so the owner sees that reading goes on.
 */
export async function wxiOpen(): Promise<void> {
  if (picker._wxi) return;
  const state: ImportPicker = {
    // Bound to this state, so it can be taken out of the object and called by itself, as
    // wxiExpand() and wxiMore() do.
    wxiRender: () => wxiRender(state),
    err: "",
    statsReady: true,
    expanded: new Set(),
    drawn: { f: WXI_DRAW, g: WXI_DRAW, a: WXI_DRAW, r: WXI_DRAW },
    asked: new Set(),
    q: "",
    filter: "all",
    tags: new Set(),
    sort: wxiSortLoad(),
    tagsub: false,
    tagq: "",
    since: new Map(),
  };
  // Has to come before the first drawing: wxiRender() does nothing for a state that isn't the one
  // in picker._wxi.
  picker._wxi = state;
  openWindow(state);
  state.wxiRender();

  await read(state);
}

/**
 * A failure ends up as words in state.err, and statsReady then stays as it was. Only an answer
 * that says its times and counts are unfinished starts the polling, which isn't waited for here.
 */
async function read(state: ImportPicker): Promise<void> {
  let sessions: WechatSessions | undefined;
  try {
    sessions = await readSessions();
  } catch (failure) {
    state.err = messageOf(failure);
  }
  // The window may have been closed meanwhile, or closed and opened again with a new state.
  // Comparing the object itself covers both.
  if (picker._wxi !== state) return;
  if (sessions) {
    state.all = new Conversations(sessions);
    state.statsReady = sessions.stats_ready;
  }
  state.wxiRender();
  if (!state.statsReady) wxiPollStats(state);
}

/**
 * With the error gone and still no list, the first drawing says that WeChat is being read; the
 * second shows what came of it.
 */
async function wxiReadAgain(): Promise<void> {
  const state = picker._wxi!;
  state.err = "";
  state.wxiRender();
  await read(state);
}

/**
 * The wait comes before each question, so 901 tries take 1802 seconds and the time of the answers
 * on top.
 */
const STATS_EVERY_MS = 2000;
/** Half an hour; whoever still waits then sees the rest all the same. */
const STATS_TRIES = 901;

/** Times and counts take the daemon a while, and the owner chooses meanwhile. */
async function wxiPollStats(state: ImportPicker): Promise<void> {
  // Asked after each wait, because a window closed in between must neither be drawn nor keep the
  // polling alive.
  const isOpen = () => picker._wxi === state;
  for (let tries = 0; tries < STATS_TRIES && isOpen(); tries++) {
    await new Promise((waited) => setTimeout(waited, STATS_EVERY_MS));
    if (!isOpen()) return;
    const reply = await readSessions().catch(() => null);
    if (!isOpen()) return;
    // An error with no more computing means that the figures won't come. The rows then stop saying
    // that they are being counted and show what they have.
    const gaveUp = !!reply?.error && !reply.computing;
    if (!reply || (!reply.stats_ready && !gaveUp)) continue;
    // The figures go into the Conversations that are already there, instead of new ones being made
    // as in read(). state.all is set by now: polling starts only after a list has come.
    if (reply.stats_ready) state.all!.complete(reply);
    state.statsReady = true;
    return state.wxiRender();
  }
}

/**
 * Builds the frame once, with empty places that wxiRender() fills by their ids. Handlers that need
 * the state close over it here or get it through listen().
 */
function openWindow(state: ImportPicker): void {
  const mask =
    element(html`<div id="wxi-mask" class="wxi-mask on"><div class="wxi" aria-labelledby="wxi-title">
    <header><div><h2 id="wxi-title">选择要采集的联系人 / 群</h2><span id="wxi-count"></span></div>${cross(on.wxiClose())}</header>
    <div class="wxi-body">
      <div class="wxi-choose">${toolsHTML()}
        <div class="wxi-scroll" id="wxi-list" tabindex="0"><p id="wxi-says" role="status"></p>${sectionHTML("f")}${sectionHTML("g")}</div></div>
      <div class="wxi-changes">${changesHTML()}</div></div>
    <footer><div id="wxi-all"></div><small>本机解密读取，只落到你分身的记忆里，不上传</small><div class="btns">${btn("取消", on.wxiClose())}${btn("确认", on.wxiConfirm(), "main", undefined, html`id="wxi-ok"`)}</div></footer></div>${SINCE_MENU}</div>`);
  // Must be in the document before the first drawing, since $() looks there.
  document.body.append(mask);
  const surface = mask.firstElementChild as HTMLElement;
  // Tells whether there was a menu to put away. Whoever calls it takes true to mean that the press
  // or key has done its work and must not close the window as well.
  const foldMenus = (): boolean => {
    if (!state.menu && !state.sp) return false;
    if (state.sp) wxiSpClose();
    else closeMenus(state);
    state.wxiRender();
    return true;
  };
  layer = openLayer({
    element: surface,
    // One step at a time: with a menu open only that goes, and the next request closes the window.
    close: () => foldMenus() || wxiClose(),
    keys: (event) => {
      // Keys pressed in a select are left to it, because they change its own value.
      const menu = mask.querySelector<HTMLElement>(".pc-ctxmenu:not([hidden])");
      if (menu && !(event.target as Element).matches("select")) moveInMenu(menu, event);
    },
  });
  // Nothing is asked before the list has come, as there are no changes then, nor while the choices
  // are being confirmed. One conversation added and none removed is enough to ask.
  askBeforeClosing(surface, () => {
    const { added, removed } = state.all?.changes() ?? NO_CHANGES;
    return !onTheirWay.has(state) && added.length + removed.length > 0;
  });
  listen(mask, state, foldMenus);
}

/** What is pressed, scrolled and ticked anywhere in the window. */
function listen(mask: HTMLElement, state: ImportPicker, foldMenus: () => boolean): void {
  // What was pressed may have been drawn anew since, so its place is that at the time of the press.
  const at = (event: Event, place: string) =>
    event.composedPath().find((part): part is HTMLElement => part instanceof Element && part.matches(place));
  // A press beside the menu of a start date only puts it away, and so does one beside the window.
  mask.addEventListener(
    "click",
    (event) => {
      // With the date menu open, everything but the menu and the date controls counts as beside
      // it. Otherwise only the bare mask does.
      const isBeside = state.sp ? !at(event, "#wxi-sp, .wxi-since") : event.target === mask;
      if (!isBeside || !foldMenus()) return;
      // This runs in the capture phase, before the press reaches a row or button. preventDefault()
      // keeps a tick under the pointer from changing, and the stop keeps the later listeners, such
      // as closeByMask(), from closing the window too.
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
  mask.addEventListener("keydown", (event) => {
    if (event.key === "Escape" && foldMenus()) event.preventDefault();
  });
  closeByMask(mask, wxiClose);
  // One listener for the whole window, since rows come and go. A press on a change takes it back,
  // unless it was on its start date. The bare mask is left out because the listener above deals
  // with it.
  mask.addEventListener("click", (event) => {
    const more = at(event, "[data-wxi-more]");
    if (more) wxiMore(more.dataset.wxiMore as ListName);
    const change = at(event, ".wxi-change");
    if (change && !at(event, ".wxi-since")) takeBack(change);
    if (event.target !== mask && state.menu && !at(event, ".wxi-drop")) foldMenus();
  });
  // The tick for everyone has no key around it and goes through its own handler, wxiToggleAll().
  mask.addEventListener("change", (event) => {
    const row = at(event, "[data-wxi-key]");
    if (row) wxiToggleSel(row.dataset.wxiKey!);
  });
  // Scroll events don't bubble, so the lists inside are only heard in the capture phase.
  mask.addEventListener("scroll", (event) => wxiListScroll(event.target as HTMLElement), true);
}

/**
 * Clears the state first: read(), the polling and wxiRender() compare theirs with it, so whatever
 * is still on its way ends without drawing.
 */
function wxiClose(): void {
  picker._wxi = undefined;
  $("wxi-mask")?.remove();
  layer?.close();
}

/**
 * The keys are also the ends of the element ids and the names under which state.drawn counts.
 */
const SECTIONS = { f: "联系人", g: "群聊" } as const;
type Section = keyof typeof SECTIONS;

/**
 * Starts hidden; drawSection() shows it once it has somebody in it.
 */
const sectionHTML = (which: Section): Markup =>
  html`<section id="wxi-sec-${which}" hidden><header id="wxi-head-${which}"></header><div class="wxi-rows" id="wxi-${which}"></div><footer id="wxi-end-${which}"></footer></section>`;

const own = (text: string): Markup => html`<span data-no-i18n>${text}</span>`;

/**
 * Stands in until the list has been read, so that drawing and the question before closing need no
 * case of their own.
 */
const NO_CHANGES: Changes = { added: [], removed: [], chosen: 0 };

/** Draws whatever has changed; rows that stay as they are keep their elements. */
function wxiRender(state: ImportPicker): void {
  if (picker._wxi !== state) return;
  const changes = state.all?.changes() ?? NO_CHANGES;
  // Noted before drawTools(), which may remove the focused element; the focus then falls to the
  // body and nothing tells any more where it was.
  const menu = document.activeElement?.closest(".wxi-drop");
  drawTools(state);
  // Whoever was in a menu that is gone is back at its button.
  if (document.activeElement === document.body) menu?.querySelector("button")?.focus();
  // Both return the conversations that they have drawn, and pictures are asked for these alone.
  const shown = [...drawList(state), ...drawChanges(state, changes)];
  // After the lists, because the menu is placed by measuring its control, which has to be drawn by
  // then.
  drawSinceMenu(state);
  drawChanged($("wxi-count"), html`已选 ${changes.chosen} 个`);
  drawFoot(state, changes);
  if (shown.length > 0) wxiAvatarsWant(state, shown);
}

/** What the list was last drawn for. */
const drawnFor = new WeakMap<ImportPicker, string>();

/**
 * Draws both sections and returns who is in them. A new search, filter or order starts again from
 * the top; any other drawing keeps the rows and the place.
 */
function drawList(state: ImportPicker): readonly Conversation[] {
  const { all, err, q, filter, tags, sort } = state;
  const { F, G } = all?.wxiFiltered(state) ?? { F: [], G: [] };
  drawChanged(
    $("wxi-says"),
    html`${wordsFor(state, F.length + G.length)}${!!err && html`<span data-no-i18n>${err}</span> ${btn("重试", on.wxiReadAgain())}`}`,
  );

  // The tags are a Set, which JSON would write as {}, so they are spread into an array. The search
  // is trimmed: "li" and "li " are the same wish and don't throw the rows away.
  const wish = JSON.stringify([q.trim(), filter, [...tags], sort]);
  const others = drawnFor.get(state) !== wish;
  if (others) {
    drawnFor.set(state, wish);
    // Only these two start again; the lengths of the lists on the right stay.
    Object.assign(state.drawn, { f: WXI_DRAW, g: WXI_DRAW });
    // So that only what can be seen is drawn at once.
    for (const which of ["f", "g"]) $(`wxi-${which}`).replaceChildren();
  }
  const shown = [...drawSection(state, "f", F), ...drawSection(state, "g", G)];
  // Set on the element at each drawing: a row isn't made anew when only its choice changes, and
  // once the owner has clicked, the attribute no longer decides what the tick shows.
  for (const tick of $("wxi-list").querySelectorAll<HTMLInputElement>("[data-wxi-key] > input"))
    tick.checked = all!.byKey.get(tick.parentElement!.dataset.wxiKey!)!.chosen > 0;
  if (others) $("wxi-list").scrollTop = 0;
  return shown;
}

/**
 * The order counts: after a failed first reading there is an error and no list either, and the
 * error has to win.
 */
function wordsFor({ all, err, q }: ImportPicker, count: number): string {
  if (err) return "读不到微信数据：";
  if (!all) return "正在读这台电脑的微信…";
  if (count > 0) return "";
  return q.trim() ? "没有对上的，换个词试试" : "没有可选的";
}

/** A few are enough until the owner looks for somebody. */
const WXI_SHOW = 4;

/**
 * The order of sorting is left out, since it hides nobody.
 */
const isActive = ({ q, filter, tags }: ImportPicker): boolean =>
  q.trim() !== "" || filter !== "all" || tags.size > 0;

/**
 * Folded, a section shows its first four; unfolded or narrowed by a search, as many as state.drawn
 * allows. Of 30 contacts four show at first, with a button that names all 30; with four or fewer
 * there is no button.
 */
function drawSection(
  state: ImportPicker,
  which: Section,
  list: readonly Conversation[],
): readonly Conversation[] {
  const { statsReady, expanded, drawn } = state;
  const isOpen = expanded.has(which);
  const active = isActive(state);
  const full = active || isOpen;
  const shown = list.slice(0, full ? drawn[which] : WXI_SHOW);
  $(`wxi-sec-${which}`).hidden = list.length === 0;
  const unfold = isOpen ? html`收起` : html`<span>展开全部</span> ${own(`(${list.length})`)}`;
  const more = !active && list.length > WXI_SHOW && btn(unfold, on.wxiExpand(which), "quiet");
  drawChanged(
    $(`wxi-head-${which}`),
    html`<h3>${which === "g" && LANG === "en" ? "Groups" : SECTIONS[which]}</h3>${more}`,
  );
  // "made" lists what can change in a row. The choice isn't in it, as drawList() sets the ticks
  // afterwards, nor the picture, as wxiAvatarsWant() swaps that in by itself. Another changing
  // value shown in the row would have to be added.
  const row = (one: Conversation): Row => ({
    key: one.key,
    made: [one.last, one.msgs, statsReady, one.imported].join(),
    markup: () => wxiRowHTML(state, one),
  });
  drawManyRows($(`wxi-${which}`), shown.map(row), ROWS_AT_ONCE);
  // A folded section also leaves some out, but has its unfold button for them; the one for more
  // rows comes only when it is full.
  const rest = list.length - shown.length;
  drawChanged($(`wxi-end-${which}`), full && rest > 0 ? moreBtn(which, rest) : nothing);
  return shown;
}

function wxiRowHTML({ statsReady }: ImportPicker, one: Conversation): Markup {
  const { key, name, last, msgs } = one;
  const isIn = one.imported && statusPill("fine", "已采集", "check");
  // While counting goes on, 0 messages says nothing yet, so that case has to come first.
  const count = !statsReady ? "统计中" : msgs > 0 ? `共 ${msgs} 条` : "没聊过";
  return html`<label class="wxi-row" data-wxi-key="${key}"><input type="checkbox" class="wxi-tick" ${one.chosen > 0 && "checked"}>${wxiAvHTML(one)}
    <span class="who"><span><b data-no-i18n>${name}</b>${isIn}</span><small class="cut">${aboutHTML(one)}</small></span>
    <span class="when"><span data-no-i18n>${last || (statsReady && "—")}</span><small>${count}</small></span></label>`;
}

/**
 * A group without a description falls back to its number of members; for a contact the tags go
 * before the description.
 */
function aboutHTML({ isGroup, about, count, tags }: Conversation): Markup {
  if (isGroup) return about ? html`<span>含：</span>${own(about)}` : html`${count} 人`;
  return tags.length > 0 ? html`<span>标签：</span>${own(tags.join("、"))}` : own(about);
}

/**
 * The two numbers differ in reach: the tick for everyone counts those found now, the confirm
 * button all changes, found or not.
 */
function drawFoot(state: ImportPicker, { added, removed }: Changes): void {
  const { F, G } = state.all?.wxiFiltered(state) ?? { F: [], G: [] };
  const count = F.length + G.length;
  const whole = html`<label class="wxi-everyone"><input type="checkbox" class="wxi-tick" onchange="${on.wxiToggleAll()}"><span>全选</span>${own(`（${count}）`)}</label>`;
  drawChanged($("wxi-all"), count > 0 ? whole : nothing);
  // Missing when nobody is found. That also keeps allChosen() from running before there is a list,
  // where state.all would be undefined.
  const tick = $("wxi-all").querySelector("input");
  if (tick) tick.checked = allChosen(state);
  // What is confirmed may be out of sight: far down, or beside what is searched for.
  const comes = added.length > 0 && html`<span>采集 ${added.length} 个</span>`;
  const goes = removed.length > 0 && html`<span>停采 ${removed.length} 个</span>`;
  const ok = $<HTMLButtonElement>("wxi-ok");
  ok.disabled = !comes && !goes;
  // With 2 added and 1 removed the button reads 采集 2 个 · 停采 1 个; without changes it is disabled
  // and just says 确认.
  const both = comes && goes ? " · " : "";
  drawChanged(ok, ok.disabled ? html`确认` : html`${comes}${both}${goes}`);
}

/**
 * True for empty lists as well, but it is only asked where the tick for everyone is, and so at
 * least one is found.
 */
function allChosen(state: ImportPicker): boolean {
  const { F, G } = state.all!.wxiFiltered(state);
  return F.every(({ chosen }) => chosen) && G.every(({ chosen }) => chosen);
}

/** All that are found, or none of them; whoever isn't found stays as they are. */
function wxiToggleAll(): void {
  const state = picker._wxi!;
  const { F, G } = state.all!.wxiFiltered(state);
  // With 3 of 5 chosen not all are, so a press chooses all 5; the next press then drops them.
  state.all!.choose([...F, ...G], !allChosen(state));
  state.wxiRender();
}

/**
 * Goes by the stored choice and not by the tick, which the drawing then brings into line.
 */
function wxiToggleSel(key: string): void {
  const { all, wxiRender } = picker._wxi!;
  const one = all!.byKey.get(key)!;
  all!.choose([one], !one.chosen);
  wxiRender();
}

function wxiExpand(which: Section): void {
  const { expanded, wxiRender } = picker._wxi!;
  // delete() tells whether the section was there, so this one line both folds and unfolds.
  if (!expanded.delete(which)) expanded.add(which);
  wxiRender();
}

function wxiMore(which: ListName): void {
  const { drawn, wxiRender } = picker._wxi!;
  drawn[which] += WXI_DRAW;
  wxiRender();
}

/**
 * In pixels below the visible edge: with the edge at 600, the button for more counts as near when
 * its top is above 840.
 */
const NEAR_THE_END = 240;

/** The next rows come when the end of a list is near: all contacts first, and then the groups. */
function wxiListScroll(list: HTMLElement): void {
  // The date menu lies outside the lists, so it has to be moved after its control when they
  // scroll.
  if (picker._wxi?.sp) wxiSpPlace();
  const more = list.querySelector<HTMLElement>("[data-wxi-more]");
  if (!more) return;
  const { bottom } = list.getBoundingClientRect();
  // As long as the rows before it are still being drawn it is no end.
  const rows = more.closest("section")!.querySelectorAll("[data-wxi-key], .wxi-change").length;
  // Only when as many rows stand there as were allowed may the number grow; otherwise each scroll
  // event during the drawing would raise it again.
  const which = more.dataset.wxiMore as ListName;
  if (more.getBoundingClientRect().top < bottom + NEAR_THE_END && rows >= picker._wxi!.drawn[which])
    wxiMore(which);
}

/** Confirmed choices: closing the window no longer loses them, only a reload could. */
const onTheirWay = new Set<ImportPicker>();
// Registered once for all windows; the set still holds a state whose window has gone.
askBeforeReload(() => onTheirWay.size > 0);

/** What is being confirmed stays as it is until the answer. */
async function wxiConfirm(): Promise<void> {
  // State and elements are taken before the wait, so that afterwards the same ones are released,
  // even if the window has closed or another has opened. The buttons in the footer aren't made
  // inert.
  const state = picker._wxi!;
  const parts = [...$("wxi-mask").querySelectorAll<HTMLElement>(".wxi-body, #wxi-all")];
  for (const part of parts) part.inert = true;
  onTheirWay.add(state);
  await wxiStartImport(wxiClose);
  onTheirWay.delete(state);
  for (const part of parts) part.inert = false;
}

const on = expose({
  wxiOpen,
  wxiReadAgain,
  wxiClose,
  wxiExpand,
  wxiToggleAll,
  wxiConfirm,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
