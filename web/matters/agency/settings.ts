// How much the Vozud may do alone: in three ways, by kinds of action, and with the owner's exceptions. The daemon keeps it
// for the Vozud, whichever device the owner holds.

import { lastWish } from "../../core/asking";
import { mGo } from "../../core/back-stack";
import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { isPhonePage } from "../../core/layout";
import { addSheet } from "../../core/look/sheets";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { btn, iconBtn } from "../../core/page-parts/buttons";
import { formLine } from "../../core/page-parts/forms";
import { options, viewSwitch } from "../../core/page-parts/pages";
import { mShell } from "../../core/page-parts/phone-frame";
import { foldRow, listRow } from "../../core/page-parts/pieces";
import { onSeenAgain } from "../../core/page-parts/seen-again";
import { showFailure } from "../../core/page-parts/show";
import { api, type change } from "../../core/requests/daemon";
import { deed, hasBecome, hasEnded, holds } from "../../core/requests/deed";
import { forgetWords, setAside } from "../../core/requests/unsaved";
import { holdStill } from "../../core/scrolling/hold-still";
import { fit, optional, type Shaped } from "../../core/shape";
import { fmtShortDay, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { AB_LV } from "../ask-card";
import sheet from "./agency.css" with { type: "text" };
import { drawWays, type Side } from "./row";

addSheet("matters", sheet, "agency-sheet");

/**
 * Both the shape that read gives to fit and the source of the Settings type, so a field that is
 * added here reaches both at once. An exception's on is the id of the checklist item it belongs
 * to.
 */
const SETTINGS = {
  /** "full", "list" or "all"; only with "list" the checklist counts. */
  mode: "",
  modes: [{ id: "", label: "" }],
  dims: [{ id: "", label: "", tag: "" }],
  /** Older daemons have none. */
  checklist: optional([{ id: "", dim: "", label: "", sub: "", short: "", value: "" }]),
  exceptions: [{ ref: "", text: "", on: "", decide: "", source: "", at: "" }],
};
type Settings = Shaped<typeof SETTINGS>;
type Item = NonNullable<Settings["checklist"]>[number];
type Exception = Settings["exceptions"][number];

/**
 * Stands in when the daemon sends an empty list of modes; drawSettings makes that choice, as it
 * does for DIMENSIONS below.
 */
const MODES = [
  { id: "full", label: "全权" },
  { id: "list", label: "按清单问" },
  { id: "all", label: "都先问我" },
];

const DIMENSIONS = [
  { id: "act", label: "动作", tag: "" },
  { id: "content", label: "内容", tag: "对外时" },
  { id: "object", label: "对象", tag: "" },
];

/**
 * An exception whose source has no entry here is drawn without its day and origin.
 */
const AB_SRC: Readonly<Record<string, string>> = {
  owner_said: "你说的",
  owner_confirmed: "拍板卡上定的",
  settings: "设置页加的",
};

/**
 * Takes its ids and words from AB_LV, so the switches on the items and the select in the form
 * offer the same decisions. The one marked forGood is auto, as drawSettings marks the mode full.
 */
const DECISIONS = Object.entries(AB_LV).map(([id, label]) => ({ id, label, forGood: id === "auto" }));

/**
 * Shared by the desktop's panel and the phone's page. What is drawn is d with mode and wished laid
 * over it, so a choice shows at once and falls back to d when it is dropped. d is null before the
 * first answer and after a reload that failed.
 */
const _abSet = {
  /** As the daemon has them. */
  d: null as Settings | null,
  err: undefined as unknown,
  /** What the owner has chosen and the daemon doesn't have yet: the mode, and the items by their ids. */
  mode: undefined as string | undefined,
  wished: new Map<string, string>(),
  /** The exception form, by side. */
  add: { pc: false, m: false },
  open: false,
  /** The kinds of action that are unfolded, also when their owner comes back. */
  unfolded: new Set<string>(),
};

const panelOf = (side: Side) => document.getElementById(`ab-panel-${side}`);
/**
 * Copies the items with the wishes laid over them and leaves d as it was. If d says "ask" for an
 * item and wished holds "auto", the copy says "auto"; once the wish is deleted it says "ask"
 * again.
 */
const itemsOf = (d: Settings): readonly Item[] =>
  (d.checklist ?? []).map((item) => ({ ...item, value: _abSet.wished.get(item.id) ?? item.value }));
const modeOf = (d: Settings): string => _abSet.mode ?? d.mode;

/** What the Vozud has only concluded is no rule of the owner's. */
const exceptionsOf = (d: Settings): Exception[] => d.exceptions.filter(({ source }) => source !== "inferred");

/** For a page that has just begun. */
function abSetLoad(side: Side): Promise<void> {
  // Clears what an earlier visit left, so that old settings aren't painted as if they held while
  // the new answer is on its way.
  _abSet.d = null;
  onSeenAgain(lookAgain);
  return reload(side);
}

/** Another device may have changed them. What was known stays when they can't be read. */
async function lookAgain(): Promise<void> {
  // Taken before the wait, so that an answer which arrives after the page has been left changes
  // nothing.
  const alive = viewGuard();
  const d = await read().catch(() => null);
  if (!d || !alive()) return;
  Object.assign(_abSet, { d, err: undefined });
  holdStill(() => paint(isPhonePage() ? "m" : "pc"));
}

/** How many changes the daemon has taken: an answer from before one is old. */
let changes = 0;

/**
 * Asks again when a change was taken during the request. If changes was 3 at the start and a post
 * makes it 4 before the answer is here, that answer may lack the change and is dropped. A failing
 * request rejects, and the callers deal with it.
 */
async function read(): Promise<Settings> {
  const before = changes;
  const d = fit(SETTINGS, await api("/api/agency"));
  return before === changes ? d : read();
}

/** Nothing is shown as holding that may hold no more. */
async function reload(side: Side): Promise<void> {
  try {
    // The answer is awaited before Object.assign runs, so d and err change together and the old d
    // stays in view until then.
    Object.assign(_abSet, { d: await read(), err: undefined });
  } catch (failure) {
    // With d gone, paint shows the failure in an open panel, with a way to call reload again.
    Object.assign(_abSet, { d: null, err: failure });
  }
  paint(side);
}

/** What a deed sends. */
const post =
  (path: string, body: object) =>
  async (send: typeof change): Promise<unknown> => {
    // The count goes up after the reply and not before, so a read that began while the change was
    // under way is also taken as old. If send throws, the count stays.
    const reply = await send(`/api/agency${path}`, "POST", body);
    changes++;
    return reply;
  };

/**
 * Counts with the wishes laid over, so the row follows a choice before it is saved. Values of ask,
 * ask, deny and auto with one exception give "按清单问 · 2 项问我 · 1 项不许 · 1 条例外"; with no deny that
 * part is left out.
 */
function abSummary(d: Settings): string {
  if (modeOf(d) === "full") return "全权";
  if (modeOf(d) === "all") return "都先问我";
  const count = (value: string) => itemsOf(d).filter((item) => item.value === value).length;
  const denied = count("deny") > 0 ? ` · ${count("deny")} 项不许` : "";
  return `按清单问 · ${count("ask")} 项问我${denied} · ${exceptionsOf(d).length} 条例外`;
}

/**
 * Draws the row, its summary and the panel from _abSet, and can be called at any time: elements
 * that aren't on the page are passed over. Change _abSet first, then call this.
 */
function paint(side: Side): void {
  const { d, open } = _abSet;
  // No checklist means an older daemon. The row then becomes the choice between two ways, and the
  // rest of the drawing is skipped, as there is no more to set.
  if (d) drawWays(side, d.checklist ? undefined : d.mode);
  if (d && !d.checklist) return;
  const summary = document.getElementById(`ab-sum-${side}`);
  if (summary) summary.textContent = d ? abSummary(d) : "";
  const fold = document.getElementById("ab-chev-pc");
  if (fold) draw(fold, icon(open ? "up" : "down"));
  const panel = panelOf(side);
  if (!panel) return;
  panel.hidden = !open;
  // Has to come before the drawing below, which replaces the form while the owner's words may
  // still be in it.
  if (!open || !d) setAside(panel);
  // The order matters: a closed panel is emptied whatever is known, then settings go before a
  // failure, and loading is what remains.
  if (!open) draw(panel, nothing);
  else if (d) drawSettings(panel, d, side);
  else if (_abSet.err) showFailure(panel, _abSet.err, () => reload(side));
  else draw(panel, html`<div class="spin">载入中…</div>`);
}

/** Each part by itself, so that an exception which is being written outlives the others. */
function drawSettings(panel: HTMLElement, d: Settings, side: Side): void {
  const items = itemsOf(d);
  const known = new Set(items.map(({ id }) => id));
  // Exceptions that belong to no item of the checklist; they get a row of their own below the
  // dimensions.
  const others = exceptionsOf(d).filter(({ on }) => !known.has(on));
  const dimensions = d.dims.length > 0 ? d.dims : DIMENSIONS;
  const modes = (d.modes.length > 0 ? d.modes : MODES).map((mode) => ({
    ...mode,
    forGood: mode.id === "full",
  }));
  const rows: Row[] = [
    {
      key: "mode",
      markup: html`<div class="ab-mode">${viewSwitch("办事方式", modeOf(d), modes, (id) => on.abSetMode(id, side))}</div>`,
    },
    ...dimensions.flatMap((dimension) => {
      // A dimension without items gives no row. The key carries the dimension's id, so that a
      // group is matched with itself on the next drawing.
      const own = items.filter(({ dim }) => dim === dimension.id);
      if (own.length === 0) return [];
      return [{ key: `dim ${dimension.id}`, markup: groupHTML(d, dimension, own, side) }];
    }),
    { key: "others", markup: html`<div class="ab-rules">${others.map(exceptionHTML)}</div>` },
    { key: "add", markup: formHTML(items, side) },
  ];
  drawRows(panel, rows, keepFocus);
  // Assigned as a property, so that a repaint replaces the handler and doesn't add a second one.
  // Clicks bubble up from the button, so a handler on the button itself has run by now and
  // aria-expanded tells the new state, which is kept for the next drawing.
  panel.onclick = ({ target }) => {
    const group = (target as Element).closest<HTMLElement>("[data-dim]");
    const isOpen = group?.querySelector("[aria-expanded=true]");
    if (group) _abSet.unfolded[isOpen ? "add" : "delete"](group.dataset.dim!);
  };
}

/**
 * One foldable dimension, with its counts in the heading and, under each item, that item's
 * exceptions. Items valued ask, deny and deny with one exception give 1 问我, 2 不许 and 1 例外; a count
 * of 0 gives no chip.
 */
function groupHTML(
  d: Settings,
  { id, label, tag }: Settings["dims"][number],
  items: readonly Item[],
  side: Side,
): Markup {
  const exceptions = exceptionsOf(d);
  const rulesOf = (item: Item) => exceptions.filter(({ on }) => on === item.id);
  const count = (value: string) => items.filter((item) => item.value === value).length;
  const chip = (n: number, word: string, look: string) =>
    n > 0 && html`<span class="chip ${look}">${n} ${word}</span>`;
  const pills = html`${!!tag && html`<span class="chip plain">${tag}</span>`}${chip(count("ask"), "问我", "soon")}${chip(count("deny"), "不许", "warn")}${chip(items.flatMap(rulesOf).length, "例外", "ok")}`;
  const below = items.map(
    (item) => html`${itemHTML(item, side)}<div class="ab-rules">${rulesOf(item).map(exceptionHTML)}</div>`,
  );
  // The checklist counts with the mode "list" alone, so in another mode the group is inert and
  // takes neither clicks nor focus. As modeOf knows the wish, this changes as soon as a mode is
  // chosen.
  const rest = modeOf(d) === "list" ? "" : "ab-rests";
  return html`<div class="${rest}" data-dim="${id}" ${!!rest && "inert"}>${foldRow({ name: label, pills }, below, _abSet.unfolded.has(id))}</div>`;
}

function itemHTML({ id, label, sub, value }: Item, side: Side): Markup {
  const choice = viewSwitch(label, value, DECISIONS, (decide) => on.abSetItem(id, decide, side));
  return listRow({
    name: label,
    soft: sub || undefined,
    controls: html`<span class="ab-lv ${value}">${choice}</span>`,
  });
}

const LOOKS: Readonly<Record<string, string>> = { auto: "ok", ask: "soon", deny: "warn" };

/**
 * The text is the owner's own wording and is marked to stay untranslated. Object.hasOwn keeps a
 * source such as "constructor" from finding something on the prototype.
 */
function exceptionHTML({ ref, text, decide, source, at }: Exception): Markup {
  const says = decide === "ask" ? "继续问" : AB_LV[decide];
  const from = Object.hasOwn(AB_SRC, source) && html`<small>${dayOf(at)} ${AB_SRC[source]}</small>`;
  return html`<p><span data-no-i18n>${text}</span>${!!says && html`<span class="chip ${LOOKS[decide]}">${says}</span>`}${from}${iconBtn("x", "去掉", on.abExRemove(ref), "data-for-good")}</p>`;
}

/** As it was written down: another time zone doesn't move the day. */
function dayOf(at: string): string {
  // Cuts off the time and the offset: "2030-01-31T23:30Z" becomes "2030-01-31T00:00", with no zone
  // left to shift it. Text that doesn't begin with a date goes to timeOf as it is, and no result
  // there gives an empty string.
  const written = /^\d{4}-\d\d-\d\d/.exec(at)?.[0];
  const day = timeOf(written ? `${written}T00:00` : at);
  return day ? fmtShortDay(day) : "";
}

function formHTML(items: readonly Item[], side: Side): Markup {
  if (!_abSet.add[side])
    return html`<div class="ab-add">${btn("加例外", on.abSetAdd(side, true), "quiet", "plus")}</div>`;
  const kinds = items.map(({ id, short, label }) => ({ id, label: short || label }));
  // Preselects the item "client" when there is one, otherwise the first. With no items first is
  // undefined and list falls back to an empty choice.
  const first = kinds.find(({ id }) => id === "client") ?? kinds[0];
  const list = (id: string, name: string, all: typeof kinds, chosen = "") =>
    html`<select class="inp" id="${id}-${side}" aria-label="${name}">${options(all, chosen)}</select>`;
  return html`<form class="ab-add" onsubmit="event.preventDefault();${on.abSetAddGo(side)}">
    ${formLine("例外", { id: `ab-text-${side}`, placeholder: "给谁发什么直接发" })}
    <div class="btns">${list("ab-on", "哪一类", kinds, first?.id)}${list("ab-decide", "怎么办", DECISIONS, "auto")}</div>
    <div class="btns"><button class="btn">加</button>${btn("取消", on.abSetAdd(side, false), "quiet")}</div></form>`;
}

/**
 * An older daemon has no panel to unfold, so nothing happens. Otherwise the panel opens at once
 * with what is known, and lookAgain then brings it up to date.
 */
function abSetToggle(side: Side): void {
  if (_abSet.d && !_abSet.d.checklist) return;
  _abSet.open = !_abSet.open;
  paint(side);
  if (_abSet.open) lookAgain();
}

const saveMode = lastWish(async ({ mode, side }: { mode: string; side: Side }, isLast) => {
  const done = await deed<unknown>("办事方式没改成", post("", { mode }), {
    sets: "/api/agency",
    look: holds(read, (now) => now.mode === mode),
  });
  // Written into d before the wish is dropped, or the switch would jump back to the old mode until
  // reload has its answer. After a failure d is left alone, and dropping the wish brings the old
  // mode back.
  if (done !== undefined && _abSet.d) _abSet.d = { ..._abSet.d, mode };
  // If the owner picks "list" and then "all", the end of the first save must not clear the wish
  // for "all".
  if (isLast()) _abSet.mode = undefined;
  paint(side);
  if (isLast()) reload(side);
});

/** Also for the one that is shown: it may hold no more. */
function abSetMode(mode: string, side: Side): Promise<void> {
  _abSet.mode = mode;
  paint(side);
  return saveMode({ mode, side });
}

/**
 * Makes a saver for one item. It keeps the id and the label for its messages, while the decision
 * comes with each call.
 */
const itemSaver = ({ id, short, label }: Item) =>
  lastWish(async ({ decide, side }: { decide: string; side: Side }, isLast) => {
    const look = holds(
      read,
      (now) => now.checklist?.some((one) => one.id === id && one.value === decide) === true,
    );
    const sets = `/api/agency/item ${id}`;
    const reply = await deed<unknown>(`「${t(short || label)}」没改成`, post("/item", { id, decide }), {
      sets,
      look,
    });
    // Read after the wait, since a reload may have put another d in place meanwhile.
    const { d } = _abSet;
    if (reply !== undefined && d) {
      // The daemon may settle on another one.
      const { value } = fit({ value: decide }, reply);
      const checklist = d.checklist?.map((item) => (item.id === id ? { ...item, value } : item));
      _abSet.d = { ...d, checklist };
    }
    if (isLast()) _abSet.wished.delete(id);
    paint(side);
    // Another device may have set it, or the Vozud free to do all of it.
    if (isLast()) reload(side);
  });
/**
 * One saver for each item id, kept between calls, so that a newer wish for one item doesn't count
 * as the newer wish for another.
 */
const itemSavers = new Map<string, ReturnType<typeof itemSaver>>();

/**
 * Without settings, or with an id they don't hold, nothing is wished or sent.
 */
function abSetItem(id: string, decide: string, side: Side): Promise<void> | undefined {
  const item = _abSet.d && itemsOf(_abSet.d).find((one) => one.id === id);
  if (!item) return;
  _abSet.wished.set(id, decide);
  paint(side);
  const save = itemSavers.get(id) ?? itemSaver(item);
  itemSavers.set(id, save);
  return save({ decide, side });
}

/**
 * paint comes first, because the form or button that gets the focus is drawn by it.
 */
function abSetAdd(side: Side, open: boolean): void {
  _abSet.add[side] = open;
  paint(side);
  const form = panelOf(side)?.querySelector(".ab-add");
  form?.querySelector<HTMLElement>("input, button")?.focus();
  // Enter adds it, with the two choices below the field.
  form?.scrollIntoView({ block: "nearest" });
}

async function abSetAddGo(side: Side): Promise<void> {
  // Needs the form on the page; the ids with the side are those that formHTML gives. A field with
  // nothing but spaces gets the focus back and nothing is sent.
  const field = document.getElementById(`ab-text-${side}`) as HTMLInputElement;
  const text = field.value.trim();
  if (!text) return field.focus();
  const chosen = (id: string) => (document.getElementById(`${id}-${side}`) as HTMLSelectElement).value;
  // This on is the chosen item's id and hides the module's own on within the function.
  const [on, decide] = [chosen("ab-on"), chosen("ab-decide") || "auto"];
  // Counts equals instead of looking for one, since the same exception may have been there before:
  // going from 1 to 2 shows that this one was added, while finding 1 shows nothing.
  const countIn = ({ exceptions }: Settings) =>
    exceptions.filter((one) => one.text === text && one.on === on && one.decide === decide).length;
  const done = await deed(`例外「${text}」没加上`, post("/exception", { text, on, decide }), {
    look: hasBecome(_abSet.d ?? undefined, read, (now, before) => countIn(now) > countIn(before)),
  });
  // The form stays open with its words, so the owner can try again.
  if (done === undefined) return;
  // The owner may have written on meanwhile.
  _abSet.add[side] = field.isConnected && field.value.trim() !== text;
  if (!_abSet.add[side]) forgetWords(field.form!);
  await reload(side);
  unfold(on, side);
}

/** So that a new exception is seen. */
function unfold(item: string, side: Side): void {
  // An exception outside the checklist has no dimension; the selector then looks for an empty id,
  // and without a match nothing is clicked.
  const dimension = _abSet.d && itemsOf(_abSet.d).find(({ id }) => id === item)?.dim;
  const group = panelOf(side)?.querySelector(`[data-dim="${CSS.escape(dimension ?? "")}"]`);
  // Clicks the fold's own button, and does so on a closed one alone, as a click on an open one
  // would close it. The click bubbles to the panel's handler, which remembers the group as
  // unfolded.
  group?.querySelector<HTMLElement>("[aria-expanded=false]")?.click();
}

async function abExRemove(ref: string): Promise<void> {
  // The ref becomes part of the path and is encoded for that. The list is read again afterwards
  // whether or not the removal went through.
  await deed("例外没去掉", post(`/exception/${encodeURIComponent(ref)}/remove`, {}), {
    look: hasEnded(async () => (await read()).exceptions.some((one) => one.ref === ref)),
  });
  await reload(isPhonePage() ? "m" : "pc");
}

/** A rule was added elsewhere. */
function abSetInvalidate(): void {
  const side = isPhonePage() ? "m" : "pc";
  // With neither panel nor row on the page there is nothing to redraw, and no request is made.
  if (panelOf(side) || document.getElementById(`ab-row-${side}`)) reload(side);
}

/** The phone's page. */
export async function abMobilePage(): Promise<void> {
  const screen = mShell({ title: "办事方式", back: "#/me/settings" });
  draw(screen, html`<div class="card" id="ab-panel-m"><div class="spin">载入中…</div></div>`);
  // The phone has no fold to open, and paint would leave the panel hidden and empty without this.
  _abSet.open = true;
  const alive = viewGuard();
  onReread(() => reload("m"));
  await abSetLoad("m");
  // An older daemon has nothing for this page; its two ways are in the row among the settings, so
  // the owner is sent there, unless the page was left during the load.
  if (alive() && _abSet.d && !_abSet.d.checklist) mGo("#/me/settings");
}

/**
 * The markup calls these by name. The row reaches abSetToggle that way too, since importing it
 * from here would close a circle: this module already imports the row.
 */
export const on = expose({
  abSetLoad,
  abSetToggle,
  abSetMode,
  abSetItem,
  abSetAdd,
  abSetAddGo,
  abExRemove,
  abSetInvalidate,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
