// The matters on the desktop, as a list beside the matter that is chosen in it, and on the phone, each on a page of its own.
// The address follows the choice without a step in the history, so back still leaves the page.

import { latest } from "../core/asking";
import { mGo, renamePage } from "../core/back-stack";
import { type Exposed, expose } from "../core/by-name";
import { type ApiError, api } from "../core/daemon";
import { errCard } from "../core/feedback";
import { drawRows } from "../core/keyed";
import { draw, html, type Markup } from "../core/markup";
import { $view, onReread, pageAfter, pageListen, viewGuard } from "../core/page";
import { openColumns } from "../core/pages";
import { mErr, mShell } from "../core/phone-frame";
import { fit } from "../core/shape";
import { addSheet } from "../core/sheets";
import { mSpin } from "../core/snapshots";
import { known, onAsks } from "./asks";
import { drawDetail, menuButton } from "./detail";
import { chosenBy, drawList, elementOf } from "./list";
import { matterLiveStart } from "./live";
import sheet from "./matters.css" with { type: "text" };
import { ASKS, type Ask } from "./records";
import { mtwAttach } from "./scripts";
import {
  addressOf,
  drawnBy,
  matterFilesGet,
  matterGet,
  matterListGet,
  matters,
  redrawMatters,
  topsOf,
} from "./state";
import "./chat-asks";

addSheet("matters", sheet);

/** The open questions of the open matter. */
let asks: readonly Ask[] = [];
let matterReload = async (): Promise<void> => {};

onAsks(() => redrawMatters());

async function readAsks(id: string): Promise<readonly Ask[]> {
  const reply = await api(`/api/asks?matter=${encodeURIComponent(id)}&status=open`).catch(() => null);
  return known(fit(ASKS, reply).items);
}

/** The matter with what belongs to it. Its files may fail without it. */
async function readMatter(id: string) {
  const [matter, files, open] = await Promise.all([
    matterGet(id),
    matterFilesGet(id).catch(() => null),
    readAsks(id),
  ]);
  return { matter, files, open };
}

function take({ matter, files, open }: Awaited<ReturnType<typeof readMatter>>): void {
  matters.cur = matter;
  matters.files = files;
  asks = open;
}

const WAITING = html`<div class="spin">载入中…</div>`;
const SLOW_MS = 300;

/** Any other failure leaves what is on screen, with whatever the owner is writing there. */
const isGone = (failure: unknown): boolean => (failure as ApiError).status === 404;

/** `#/matters`, and `#/matters/<id>` with that one chosen. */
export async function viewMatters(id = ""): Promise<void> {
  const alive = viewGuard();
  draw($view(), WAITING);
  let columns: ReturnType<typeof openColumns> | undefined;
  const newest = latest();
  matters.sel = id;
  matters.cur = null;
  matters.doneOpen = false;

  let instead = WAITING;

  const paint = () => {
    if (!columns || !matters.list) return;
    drawList(columns.list, matters.list);
    if (matters.cur || !matters.sel) drawDetail(columns.reading, false, asks);
    else drawRows(columns.reading, [{ key: "instead", markup: instead }]);
  };

  const showInstead = (markup: Markup) => {
    matters.cur = null;
    instead = markup;
    paint();
  };

  const open = async (wanted: string) => {
    const isNewest = newest();
    matters.sel = wanted;
    if (!wanted) {
      matters.cur = null;
      paint();
      return mtwAttach("");
    }
    const isShown = () => matters.cur?.id === wanted;
    // The one before would seem to be this one, with its buttons.
    const notSlow = pageAfter(SLOW_MS, () => isNewest() && !isShown() && showInstead(WAITING));
    let read: Awaited<ReturnType<typeof readMatter>>;
    try {
      read = await readMatter(wanted);
    } catch (failure) {
      if (!alive() || !isNewest() || (isShown() && !isGone(failure))) return;
      showInstead(errCard(failure));
      return mtwAttach("");
    } finally {
      notSlow();
    }
    if (!alive() || !isNewest()) return;
    const other = !isShown();
    take(read);
    matterLiveStart(read.matter, paint, matterReload);
    paint();
    if (other) columns!.reading.scrollTop = 0;
    mtwAttach(wanted);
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
    open(wanted);
  };

  const reload = async () => {
    const isNewest = newest();
    try {
      matters.list = await matterListGet();
    } catch (failure) {
      if (!alive()) return;
      if (!columns) draw($view(), errCard(failure));
      else if (isNewest()) await open(matters.sel);
      return;
    }
    if (!alive()) return;
    const isFirst = !columns;
    columns ??= openColumns("rows");
    columns.list.setAttribute("aria-label", "事项列表");
    columns.reading.setAttribute("aria-label", "事项详情");
    paint();
    if (isFirst) elementOf(columns.list, matters.sel)?.scrollIntoView({ block: "nearest" });
    // The owner has chosen another one meanwhile.
    if (!isNewest()) return;
    matters.sel ||= topsOf(matters.list)[0]?.id ?? "";
    // The one that the address names may have been deleted.
    if (named) name(matters.sel);
    await open(matters.sel);
  };

  matterReload = reload;
  drawnBy(paint);
  chosenBy(choose);
  onReread(reload);
  pageListen<KeyboardEvent>(document, "keydown", (event) => columns && byArrow(event, columns.list, choose));
  await reload();
}

/** Up and down go through the rows that can be seen. */
function byArrow(event: KeyboardEvent, list: HTMLElement, choose: (id: string) => void): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey)
    return;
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
  matters.sel = "";
  matters.cur = null;
  let there = false;
  const paint = () => there && matters.list && drawList(screen, matters.list);
  const reload = async () => {
    try {
      matters.list = await matterListGet();
    } catch (failure) {
      if (alive() && !there) draw(screen, mErr(failure));
      return;
    }
    if (!alive()) return;
    if (!there) draw(screen, html``);
    there = true;
    paint();
  };
  matterReload = reload;
  drawnBy(paint);
  chosenBy((id) => mGo(addressOf(id)));
  onReread(reload);
  await reload();
}

/** The phone's page of one matter. */
export async function mMatter(id: string): Promise<void> {
  const screen = mShell({ title: "事项", back: "#/matters", action: menuButton() });
  mSpin(screen);
  const alive = viewGuard();
  matters.cur = null;
  let there = false;
  const paint = () => there && drawDetail(screen, true, asks);
  const reload = async () => {
    let read: Awaited<ReturnType<typeof readMatter>>;
    try {
      read = await readMatter(id);
    } catch (failure) {
      if (!alive() || (there && !isGone(failure))) return;
      there = false;
      draw(screen, mErr(failure));
      return;
    }
    if (!alive()) return;
    if (!there) draw(screen, html``);
    there = true;
    take(read);
    matterLiveStart(read.matter, paint, reload);
    paint();
  };
  matterReload = reload;
  drawnBy(paint);
  onReread(reload);
  await reload();
}

/** The owner has answered a question, here or elsewhere. */
function matterAsksChanged(): void {
  if (matters.cur && location.hash.startsWith("#/matters")) matterReload();
}

const on = expose({ matterReload: () => matterReload(), matterAsksChanged });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}

export { viewMatterFolders } from "./folders";
