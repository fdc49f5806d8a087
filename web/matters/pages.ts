// The matters on the desktop, as a list beside the matter that is chosen in it, and on the phone, each on a page of its own.
// The address follows the choice without a step in the history, so back still leaves the page.

import { latest } from "../core/asking";
import { mGo, renamePage } from "../core/back-stack";
import { type Exposed, expose } from "../core/by-name";
import { drawRows, type Row } from "../core/drawing/keyed";
import { onKey } from "../core/input/key-order";
import { addSheet } from "../core/look/sheets";
import { drawChanged, html } from "../core/markup";
import { onPageEnd, onReread, pageAfter, pageEvery, viewGuard } from "../core/page";
import { openColumns } from "../core/page-parts/pages";
import { mShell } from "../core/page-parts/phone-frame";
import { isOver, showFailure } from "../core/page-parts/show";
import { mSpin } from "../core/page-parts/snapshots";
import { isMissing } from "../core/requests/daemon";
import { holdStill } from "../core/scrolling/hold-still";
import { actionRows, withWritten } from "./actions";
import { doneRow } from "./ask-card";
import { askNewsRead, decidedIn, matterOfAsk, onAsks, readAsks } from "./asks";
import { drawDetail, menuButton } from "./detail";
import { drawList, elementOf, TITLE } from "./list";
import { matterLiveStart } from "./live";
import sheet from "./matters.css" with { type: "text" };
import type { Ask, Matter } from "./records";
import { mtwAttach } from "./scripts";
import {
  addressOf,
  type Beside,
  matterFilesGet,
  matterGet,
  matterListGet,
  matters,
  mattersPage,
  redrawMatters,
  rereadMatters,
  topsOf,
} from "./state";
import "./chat-asks";

addSheet("matters", sheet);

onAsks(() => redrawMatters());

const asksOf = (id: string): Promise<readonly Ask[]> =>
  readAsks(`matter=${encodeURIComponent(id)}`, (ask) => matterOfAsk(ask) === id);

const beside = <T>(reading: Promise<T>): Promise<Beside<T>> =>
  reading.then(
    (value) => ({ value }),
    (failure: unknown) => ({ failure }),
  );

/** Stands where there is nothing to show yet, or why nothing can be shown. `above` is there in any case. */
function drawInstead(
  host: HTMLElement,
  failure: unknown,
  again: () => unknown,
  above: readonly Row[] = [],
): void {
  drawRows(host, [
    ...above,
    { key: "instead", made: "", markup: () => html`<div class="matter-instead"></div>` },
  ]);
  const place = host.lastElementChild!;
  if (failure === undefined) drawChanged(place, html`<div class="spin">载入中…</div>`);
  else showFailure(place, failure, again);
}

const SLOW_MS = 300;
const MATTER_MS = 4000;
const LIST_MS = 10_000;

/** Looks again while the page can be seen. */
const whileSeen = (ms: number, read: () => Promise<unknown>) =>
  pageEvery(ms, () => (document.hidden ? undefined : read()));

/** Of the changes that have reached a matter more may be on screen than the daemon sends by itself. */
const contentOf = (m: Matter): string => JSON.stringify({ ...m, inbox: m.inbox.total });

/** Shows one matter at a time in `host`. Only the matter itself is waited for: its files and questions come by themselves. */
function openReading(host: HTMLElement, phone: boolean) {
  const alive = viewGuard();
  const newest = latest();
  let wanted = "";
  let failure: unknown;

  const paint = () => {
    if (!alive()) return;
    if (matters.cur || !wanted) drawDetail(host, phone);
    // Until then the phone shows its last picture of the page.
    else if (!phone || failure !== undefined) {
      const written = failure ? [...actionRows(wanted, "head"), ...actionRows(wanted, "conditions")] : [];
      drawInstead(host, failure, () => open(wanted), [...decidedIn(wanted).map(doneRow), ...written]);
    }
  };

  const clear = (why?: unknown) => {
    matters.cur = null;
    failure = why;
    paint();
    if (!phone) mtwAttach("");
  };

  const showMatter = (m: Matter) => {
    const isOther = matters.cur?.id !== m.id;
    if (isOther)
      Object.assign(matters, { files: {}, asks: {}, askPlaces: [], allChanges: false, tab: "history" });
    matters.cur = m;
    matterLiveStart(m, paint, rereadMatters);
    if (isOther) paint();
    else holdStill(paint);
    if (phone) return;
    if (isOther) host.scrollTop = 0;
    mtwAttach(m.id);
  };

  const open = async (id: string): Promise<void> => {
    const isNewest = newest();
    const isWanted = () => alive() && isNewest();
    const isShown = () => matters.cur?.id === id;
    wanted = id;
    failure = undefined;
    if (!id) return clear();
    const take = async (name: "files" | "asks", reading: Promise<Beside<unknown>>) => {
      const read = await reading;
      // What was shown stays after a read that failed.
      if (!isWanted() || (matters[name].value && !read.value)) return;
      if (name === "asks") askNewsRead();
      const isFirst = !matters[name].value;
      Object.assign(matters, { [name]: read });
      if (isFirst) paint();
      else holdStill(paint);
    };
    // The one before would seem to be this one, with its buttons.
    const notSlow = pageAfter(SLOW_MS, () => isNewest() && !isShown() && clear());
    const [asks, files] = [beside(asksOf(id)), beside(matterFilesGet(id))];
    try {
      const m = await matterGet(id, isShown() && matters.allChanges ? "?inbox=all" : "");
      if (!isWanted()) return;
      showMatter(m);
    } catch (why) {
      if (isWanted() && (!isShown() || isOver(host, why))) clear(why);
      return;
    } finally {
      notSlow();
    }
    take("asks", asks);
    take("files", files);
  };

  // The Vozud may ask something at any time, and the owner may have decided, changed or deleted it elsewhere.
  whileSeen(MATTER_MS, async () => {
    const { cur, asks } = matters;
    if (!cur) return;
    const before = [contentOf(cur), JSON.stringify(asks.value ?? [])];
    const now = await Promise.all([
      matterGet(cur.id).then(contentOf, (why) => (isMissing(why) ? "" : before[0])),
      asksOf(cur.id).then(JSON.stringify, () => before[1]),
    ]);
    if (!alive() || matters.cur !== cur) return;
    if (now.some((part, i) => part !== before[i])) await rereadMatters();
    // What it says of times has changed meanwhile.
    else holdStill(paint);
  });
  return { open, paint };
}

/** `#/matters`, and `#/matters/<id>` with that one chosen. */
export async function viewMatters(id = ""): Promise<void> {
  const alive = viewGuard();
  const newest = latest();
  const { list, reading } = openColumns("rows");
  list.setAttribute("aria-label", "事项列表");
  reading.setAttribute("aria-label", "事项详情");
  Object.assign(matters, { list: null, cur: null, sel: id, doneOpen: false });
  const matter = openReading(reading, false);
  let failure: unknown;

  const paintList = () => {
    if (matters.list) drawList(list, matters.list);
    else drawInstead(list, failure, readList, [TITLE]);
  };
  const paint = () => {
    if (!alive()) return;
    paintList();
    matter.paint();
  };

  let named = id;
  const name = (wanted: string) => {
    if (wanted === named) return;
    named = wanted;
    renamePage(wanted ? addressOf(wanted) : "#/matters");
  };

  const choose = (wanted: string) => {
    if (!wanted || wanted === matters.sel) return;
    matters.sel = wanted;
    name(wanted);
    paint();
    matter.open(wanted);
  };

  const readList = async () => {
    const isNewest = newest();
    const isFirst = !matters.list;
    failure = undefined;
    try {
      const read = await matterListGet();
      if (!alive() || !isNewest()) return;
      matters.list = withWritten(read);
    } catch (why) {
      failure = why;
      if (alive()) paintList();
      return;
    }
    const isChosen = matters.sel !== "";
    matters.sel ||= topsOf(matters.list)[0]?.id ?? "";
    paintList();
    if (isFirst) elementOf(list, matters.sel)?.scrollIntoView({ block: "nearest" });
    // The one that the address names may have been deleted, or put with others.
    if (named) name(matters.sel);
    if (isChosen) return;
    await matter.open(matters.sel);
  };

  const reload = async () => {
    await Promise.all([readList(), matters.sel && matter.open(matters.sel)]);
  };

  mattersPage.draw = paint;
  mattersPage.reload = reload;
  mattersPage.choose = choose;
  onReread(reload);
  whileSeen(LIST_MS, readList);
  onPageEnd(onKey("list", (event) => byArrow(event, list, choose)));
  paint();
  await reload();
}

/** Up and down go through the rows that can be seen. */
function byArrow(event: KeyboardEvent, list: HTMLElement, choose: (id: string) => void): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
  const focused = document.activeElement;
  if (
    focused?.closest("input, textarea, select, [contenteditable], [role=dialog], .matter-menu, .script-log")
  )
    return;
  const rows = [...list.querySelectorAll<HTMLElement>("[data-id]")].map(({ dataset }) => dataset.id!);
  const at = rows.indexOf(matters.sel);
  const next = at < 0 ? rows[0] : rows[at + step];
  if (!next) return;
  event.preventDefault();
  choose(next);
  const row = elementOf(list, next);
  row?.scrollIntoView({ block: "nearest" });
  if (list.contains(focused)) row?.querySelector<HTMLElement>(".matter-title > button")?.focus();
}

/** The phone's list. */
export async function mMatters(): Promise<void> {
  const screen = mShell({ tab: "matters", title: "事项" });
  mSpin(screen);
  const alive = viewGuard();
  Object.assign(matters, { list: null, cur: null, sel: "" });
  const paint = () => alive() && matters.list && drawList(screen, matters.list);
  const newest = latest();
  const reload = async () => {
    const isNewest = newest();
    try {
      const read = await matterListGet();
      if (alive() && isNewest()) matters.list = withWritten(read);
    } catch (failure) {
      if (alive() && !matters.list) showFailure(screen, failure, reload);
      return;
    }
    paint();
  };
  mattersPage.draw = paint;
  mattersPage.reload = reload;
  mattersPage.choose = (id) => mGo(addressOf(id));
  onReread(reload);
  whileSeen(LIST_MS, reload);
  await reload();
}

/** The phone's page of one matter. */
export async function mMatter(id: string): Promise<void> {
  const screen = mShell({ title: "事项", back: "#/matters", action: menuButton() });
  mSpin(screen);
  matters.cur = null;
  const { open, paint } = openReading(screen, true);
  const reload = () => open(id);
  mattersPage.draw = paint;
  mattersPage.reload = reload;
  onReread(reload);
  await reload();
}

/** The owner has answered a question, here or elsewhere. */
function matterAsksChanged(): void {
  if (matters.cur && location.hash.startsWith("#/matters")) rereadMatters();
}

const on = expose({ matterReload: rereadMatters, matterAsksChanged });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}

export { viewMatterFolders } from "./folders";
