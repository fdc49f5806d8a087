// From when on a conversation is collected: the control in its row, and the menu that it opens.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { btn, pressable } from "../../core/page-parts/buttons";
import { options } from "../../core/page-parts/pages";
import { LANG, t } from "../../core/words/labels";
import { clamp, type Day, dateOf, dayOf, limits, type Quick, WXI_SINCE_QUICK, wxiQuickDate } from "./dates";
import { closeMenus, type ImportPicker, picker, type Since, wxiSinceOf } from "./state";

const ALL = "全部";

/**
 * A quick choice shows its own label; a day chosen by hand has no quick and so shows its date.
 */
function labelOf({ date, quick }: Since): string {
  if (!date) return ALL;
  return WXI_SINCE_QUICK.find(({ id }) => id === quick)?.label ?? `从 ${date} 起`;
}

/** `name` is whose history it is. */
export function wxiSinceHTML(key: string, name: string, since: Since): Markup {
  const label = labelOf(since);
  const clear = html`<button type="button" class="icon-btn" title="${t("全部")}" aria-label="${t("全部")} · ${name}" data-no-i18n onclick="${on.wxiSinceClear(key)}">${icon("x")}</button>`;
  // data-since carries the key by which opener() finds this control again after a drawing. The
  // button to clear comes only with a date, as without one there is nothing to clear.
  return html`<span class="wxi-since">${pressable(on.wxiSpToggle(key), "link-btn", label, html`data-since="${key}" aria-haspopup="true"`)}${!!since.date && clear}</span>`;
}

/** The menu stands above everything, so that no list cuts it off. */
export const SINCE_MENU = html`<div id="wxi-sp" class="pc-ctxmenu" hidden></div>`;
const menu = () => document.getElementById("wxi-sp")!;

/** Draws the open menu beside its control, or puts it away. */
export function drawSinceMenu(state: ImportPicker): void {
  // Shown first, then filled, then placed: a hidden element measures 0 by 0, and an unfilled one
  // has the wrong height.
  menu().hidden = !state.sp;
  if (!state.sp) return;
  const { key, custom } = state.sp;
  // With a custom day the lists for year, month and day stand in the menu, otherwise the quick
  // choices.
  draw(menu(), custom ? wxiSpCustomHTML(custom) : wxiSpMenuHTML(wxiSinceOf(state, key)));
  wxiSpPlace();
}

const GAP = 4;
/**
 * Pixels kept free at the border of the window; GAP is the distance between menu and control.
 */
const EDGE = 8;

/**
 * Escaped because a key may hold characters that would break the selector.
 */
const opener = (key: string): HTMLElement | null =>
  document.querySelector<HTMLElement>(`[data-since="${CSS.escape(key)}"]`);

/** Below its control, or above where there is no room, and never beyond the window. */
export function wxiSpPlace(): void {
  const key = picker._wxi?.sp?.key;
  const control = key !== undefined && opener(key);
  // The control may not be drawn at the moment; the menu then stays where it is.
  if (!control) return;
  const { offsetWidth: width, offsetHeight: height, style } = menu();
  const { top, bottom, right } = control.parentElement!.getBoundingClientRect();
  const above = top - GAP - height;
  const below = bottom + GAP;
  // In a window 800 high, a control from 700 to 720 and a menu of 200: below would reach 924, past
  // 792, so it goes above, at 496. Where neither side has room it stays below.
  style.top = `${below + height > innerHeight - EDGE && above >= EDGE ? above : below}px`;
  // The right edges are lined up: a control ending at 600 puts a menu 180 wide at 420. One ending
  // at 100 would give -80, so the left edge is held at 8.
  style.left = `${Math.max(EDGE, Math.min(right, innerWidth - EDGE) - width)}px`;
}

const option = (word: Part, act: Markup, chosen: boolean): Markup =>
  html`<button type="button" onclick="${act}" aria-pressed="${String(chosen)}"><span class="tick">${chosen && icon("check")}</span>${word}</button>`;

/**
 * Without a date the whole history is ticked, with a quick choice that one, and with a date alone
 * the custom entry.
 */
function wxiSpMenuHTML({ date, quick }: Since): Markup {
  const quicks = WXI_SINCE_QUICK.map(({ id, label }) => option(label, on.wxiSpPick(id), id === quick));
  const custom = html`<span>自定义</span><span data-no-i18n>›</span>`;
  return html`${option(ALL, on.wxiSpPick(""), !date)}${quicks}${option(custom, on.wxiSpCustom(), !!date && !quick)}`;
}

/** 日 by itself is Sunday elsewhere. */
const PARTS = LANG === "en" ? { y: "Year", m: "Month", d: "Day" } : { y: "年", m: "月", d: "日" };

/** As far back as the list of years goes. */
const YEARS = 10;

function wxiSpCustomHTML(day: Day): Markup {
  const thisYear = new Date().getFullYear();
  // Longer when the chosen year lies further back, or it would be missing from its own list. If
  // this year is 2025, a day in 2010 gives 16 years, one in 2020 the usual 11.
  const years = Array.from({ length: Math.max(YEARS, thisYear - day.y) + 1 }, (_, i) => thisYear - i);
  const select = (part: keyof Day, inside: Markup) =>
    html`<select class="inp" data-part="${part}" aria-label="${PARTS[part]}" onchange="${on.wxiSpSel(theElement)}">${inside}</select>`;
  return html`<button type="button" onclick="${on.wxiSpBack()}"><span data-no-i18n>‹</span><span>返回</span></button>
    <div class="wxi-day">${select("y", numbers(years, day.y, "年"))}${select("m", monthsOf(day))}${select("d", daysOf(day))}</div>
    <div class="btns">${btn("取消", on.wxiSpClose())}${btn("确定", on.wxiSpOk(), "main")}</div>`;
}

/**
 * The values of a select are strings; wxiSpSel() turns them into numbers again.
 */
const numbers = (all: readonly number[], chosen: number, unit: string): Markup =>
  options(
    all.map((n) => ({ id: String(n), label: `${n}${unit}` })),
    String(chosen),
  );
const upTo = (last: number): number[] => Array.from({ length: last }, (_, i) => i + 1);
const monthsOf = (day: Day): Markup => numbers(upTo(limits(day).months), day.m, "月");
const daysOf = (day: Day): Markup => numbers(upTo(limits(day).days), day.d, "日");

/** A list to choose from stays open under the finger, so only the shorter ones are drawn again. */
function wxiSpSel(select: HTMLSelectElement): void {
  const sp = picker._wxi?.sp;
  if (!sp?.custom) return;
  const part = select.dataset.part as keyof Day;
  // A new year or month can make the rest impossible, such as day 31 in February, so the whole day
  // goes through clamp(). It is only kept in the menu; state.since changes with the confirm
  // button.
  const day = clamp({ ...sp.custom, [part]: Number(select.value) });
  sp.custom = day;
  const list = (name: keyof Day) => menu().querySelector(`[data-part="${name}"]`)!;
  if (part === "y") draw(list("m"), monthsOf(day));
  if (part !== "d") draw(list("d"), daysOf(day));
}

function wxiSpToggle(key: string): void {
  const state = picker._wxi!;
  // Asked before closeMenus(), since afterwards no menu is open. A press on the control of another
  // row closes the one menu and opens the other.
  const wasOpen = state.sp?.key === key;
  closeMenus(state);
  if (!wasOpen) state.sp = { key };
  state.wxiRender();
  // Only after the drawing are the choices there. If the menu was just closed it is hidden, and
  // focusing something in it has no effect.
  menu().querySelector<HTMLElement>('[aria-pressed="true"]')?.focus();
}

/** Puts the menu away and gives the focus back to where it was opened. */
export function wxiSpClose(chosen?: Since): void {
  const state = picker._wxi!;
  const { key } = state.sp!;
  if (chosen) state.since.set(key, chosen);
  closeMenus(state);
  state.wxiRender();
  opener(key)?.focus();
}

/**
 * The empty choice is stored as an empty date and not removed, so it stands as a choice of its
 * own.
 */
const wxiSpPick = (quick: Quick | ""): void =>
  wxiSpClose(quick ? { date: wxiQuickDate(quick), quick } : { date: "" });

/**
 * Stored without a quick, so the control names the date itself.
 */
const wxiSpOk = (): void => wxiSpClose({ date: dateOf(clamp(picker._wxi!.sp!.custom!)) });

function wxiSpCustom(): void {
  const state = picker._wxi!;
  const { key } = state.sp!;
  // Starts from the date that holds now, or from today where there is none. Only the menu is
  // drawn, as nothing in the rows has changed yet.
  state.sp = { key, custom: clamp(dayOf(wxiSinceOf(state, key).date || dateOf(today()))) };
  drawSinceMenu(state);
  menu().querySelector("select")!.focus();
}

const today = (): Day => {
  const now = new Date();
  // getMonth() counts from 0, and a Day from 1.
  return { y: now.getFullYear(), m: now.getMonth() + 1, d: now.getDate() };
};

function wxiSpBack(): void {
  const state = picker._wxi!;
  // Leaving out the custom day brings back the quick choices and drops what was set in the lists.
  state.sp = { key: state.sp!.key };
  drawSinceMenu(state);
  menu().querySelector("button")!.focus();
}

/** All of its history, not the default again. */
function wxiSinceClear(key: string): void {
  const state = picker._wxi!;
  state.since.set(key, { date: "" });
  closeMenus(state);
  state.wxiRender();
}

const on = expose({
  wxiSpToggle,
  wxiSpPick,
  wxiSpCustom,
  wxiSpBack,
  wxiSpSel,
  wxiSpOk,
  // Wrapped so that markup can only call it without a choice: from there it cancels and never sets
  // a date.
  wxiSpClose: () => wxiSpClose(),
  wxiSinceClear,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
