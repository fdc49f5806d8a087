// The scenes page, and the scenes under an empty conversation: jobs that the Vozud can do at one tap.

import { once } from "../../core/asking";
import { on as nav } from "../../core/back-stack";
import { callUp, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import { every, onReread, viewGuard } from "../../core/page";
import { btn, iconBtn } from "../../core/page-parts/buttons";
import { choiceChips, openPage, section } from "../../core/page-parts/pages";
import { statusPill } from "../../core/page-parts/pieces";
import { showFailure } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { deed, hasEnded } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { daysAgo, fmtHM, fmtTime, timeOf } from "../../core/words/format";
import { LANG } from "../../core/words/labels";
import { fromIcon, SCENE_CATS, SCENE_KINDS } from "./kinds";
import {
  scenes,
  scnBase,
  scnConnText,
  scnExpLabel,
  scnMissing,
  scnPbStat,
  scnPicks,
  scnRunning,
} from "./pool";
import { CRON_NAMES, SCENE_POOL } from "./records";
import { SCENES_COMMON, type SceneCard } from "./templates";

const GENERATING_MS = 4000;
/**
 * Ten minutes. After that, `waitForPicks` takes the next answer as final even if the pool still
 * says it is generating.
 */
const PATIENCE_MS = 600_000;
const SOON_MS = 60_000;
const FIRST = 4;

/** The sources that one thinks of it by. */
function sourcesHTML({ from, uses }: SceneCard): Part {
  // A card that names its own origin shows that alone; its uses are then not listed.
  if (from) return html`<span>${icon(fromIcon(from[0]))}<span>${from[1]}</span></span>`;
  // Two uses of the same kind give one entry. Kinds without `conn`, or unknown to SCENE_KINDS,
  // drop out here, which is why the lookups below can do without a check.
  const kinds = [...new Set(uses.map(([kind]) => kind))].filter((kind) => SCENE_KINDS[kind]?.conn);
  return kinds.map(
    (kind) => html`<span>${icon(SCENE_KINDS[kind]!.icon)}<span>${SCENE_KINDS[kind]!.name}</span></span>`,
  );
}

/**
 * The first state that applies wins, so the order matters: a missing source, something to fix, a
 * standing watch, a run. A watched card that lacks a source therefore shows the source and no stop
 * button.
 */
function stateHTML(card: SceneCard): Part {
  const missing = scnMissing(card);
  if (missing) return statusPill("waits", scnConnText(missing));
  if (card.fix) return statusPill("waits", html`<span data-no-i18n>${card.fix}</span>`);
  if (card.watching)
    return html`${statusPill("fine", "盯着中")}${btn("停", on.scnWatchStop(card.id), "quiet")}`;
  return scnRunning(card) && statusPill("fine", "在跑");
}

/**
 * Texts of a pick are marked `data-no-i18n`, while those of a common scene are left to
 * translation. The card opens its dialog by name through `callUp`, because dialog.ts imports this
 * file and not the other way round. The "urgent" look depends on `scnExpLabel` starting its words
 * with "今天".
 */
function scnCardHTML(card: SceneCard): Markup {
  const { id, t, why, freq, pick, pinned, made, fix } = card;
  const own = !!pick && html`data-no-i18n`;
  const deadline = scnExpLabel(card);
  // Without a record this is 0, and the line about earlier successes is left out.
  const done = scnPbStat(card)?.ok ?? 0;
  return html`<article class="scn-card ${(scnMissing(card) || fix) && "blocked"} ${deadline.startsWith("今天") && "urgent"}" data-scene="${id}">
    <button type="button" class="scn-open" ${own} onclick="${callUp("scnOpen", id)}">${t}</button>${pick && !pinned && iconBtn("x", "不感兴趣", on.scnDismiss(id))}
    ${!!why && html`<p ${own}>${why}</p>`}
    <footer><span>${icon("clock")}<span>${freq}</span></span>${sourcesHTML(card)}${!!deadline && statusPill("soon", deadline)}${done > 0 && html`<span>办成过 ${done} 次</span>`}${!!made && btn("打开应用", `#/appui/${encodeURIComponent(made)}`, "quiet")}<i></i>${stateHTML(card)}</footer></article>`;
}

const scnGrid = (cards: readonly SceneCard[]): Markup =>
  html`<div class="scn-grid">${cards.map(scnCardHTML)}</div>`;

/** The bold number splits the sentence, so its English stands here. */
function scnStatsHTML(): Markup {
  const picks = scnPicks().length;
  // Once there are picks, their number stays in view even while new ones are being generated.
  if (scenes._scn?.generating && !picks) return html`<span>分身正在为你挑…</span>`;
  const time = timeOf(scenes._scn?.generated_at);
  const today = LANG === "en" ? "today" : "今天";
  // Without a time of generation this is falsy, and the "updated" part drops out of both
  // sentences.
  const when = time && (daysAgo(time) === 0 ? `${today} ${fmtHM(time)}` : fmtTime(scenes._scn?.generated_at));
  const all = SCENES_COMMON.length;
  const words =
    LANG === "en"
      ? picks
        ? html`<b>${picks}</b> picked for you${when && ` · updated ${when}`}`
        : html`<b>${all}</b> scenes`
      : picks
        ? html`为你挑了 <b>${picks}</b> 件${when && ` · ${when} 更新`}`
        : html`共 <b>${all}</b> 个场景`;
  return html`<span data-no-i18n>${words}</span>`;
}

function scnBodyRows(): Row[] {
  const base = scnBase();
  const chosen = scenes._scnCat;
  const inCat = (cat: string) => base.filter((card) => card.cat === cat);
  // Counts come from the same base as the cards, so a chip's number is what its category will
  // show. "all" carries none: without picks, that view shows just the `top` cards of the base.
  const chips = SCENE_CATS.map(({ id, label }) =>
    id === "all" ? { id, label } : { id, label, count: inCat(id).length },
  );
  const picked = scnPicks().length > 0;
  // The category in memory must be an id from SCENE_CATS, or the lookup of its label throws. Under
  // "all", the title says whether the cards are picks or the common ones.
  const [title, cards] =
    chosen !== "all"
      ? [SCENE_CATS.find(({ id }) => id === chosen)!.label, inCat(chosen)]
      : picked
        ? ["为你挑的", base]
        : ["常用", base.filter(({ top }) => top)];
  return [
    { key: "chips", markup: choiceChips("场景", chosen, chips, (id) => on.scnSetCat(id)) },
    { key: "cards", markup: section(title, scnGrid(cards), { soft: cards.length }) },
  ];
}

const block = (id: string) => document.getElementById(id);

/** Draws again whatever of the scenes is on the page, and nothing else. */
function scnRepaint(): void {
  // Before the first pool has arrived nothing is drawn, so the spinner of `viewScenes` stays.
  if (!scenes._scn) return;
  // The scenes page has the first two places and the empty conversation has the third. They are
  // looked up at each call, and a missing one is skipped, so callers needn't know which page is
  // open.
  const [stats, body, empty] = ["scn-stats", "scn-body", "scn-empty"].map(block);
  if (stats) drawChanged(stats, scnStatsHTML());
  if (body) drawRows(body, scnBodyRows(), keepFocus);
  if (!empty) return;
  const picks = scnPicks();
  // With six picks, the first four are drawn and the link leads to the rest. Without picks, the
  // `top` common scenes stand in.
  const cards = picks.length > 0 ? picks : SCENES_COMMON.filter(({ top }) => top);
  const more = html`<button type="button" class="link-btn" onclick="${nav.mGo("#/scenes")}">更多场景 ›</button>`;
  drawChanged(empty, html`${scnGrid(cards.slice(0, FIRST))}${more}`);
}

async function readPool(): Promise<void> {
  // The assignment comes after both the request and the check of its shape, so a failure in either
  // leaves the last pool in place. The whole object is replaced; code that waits must read
  // `scenes._scn` again afterwards.
  scenes._scn = fit(SCENE_POOL, await api("/api/scenes"));
}
const readPicks = () => readPool().then(scnPicks);

/** Which scheduled tasks are on. The cards don't wait for it. */
async function readTasks(): Promise<void> {
  const { tasks } = fit(CRON_NAMES, await api("/api/cron/tasks"));
  // Tasks that are switched off are left out, so the set holds names of enabled ones alone.
  scenes._scnCron = new Set(tasks.filter(({ enabled }) => enabled).map(({ name }) => name));
  // If this answer comes before the first pool, the call draws nothing, and the later repaint by
  // the pool's reader uses the set.
  scnRepaint();
}

/**
 * Ends the current wait for picks. It starts as a function that does nothing, so `scnFetch` can
 * call it without asking whether a wait is on.
 */
let stopWaiting = () => {};

/** Reads the pool; without an answer the last one stays, and the caller says why. */
export async function scnFetch(): Promise<void> {
  // A failure here is dropped, and the set of tasks known before stays in use.
  readTasks().catch(() => {});
  await readPool();
  // The old wait ends before another may begin, so two never run side by side. If `readPool`
  // throws, this isn't reached and a wait already under way goes on.
  stopWaiting();
  if (scenes._scn!.generating) waitForPicks();
}

/** While the daemon picks, the page stays as it is; the finished pool shows in one step. */
function waitForPicks(): void {
  const until = Date.now() + PATIENCE_MS;
  // Either place will do. When the owner has left both, the next round ends the wait without a
  // request.
  const isShown = () => !!(block("scn-body") ?? block("scn-empty"));
  const stop = every(GENERATING_MS, async () => {
    if (!isShown()) return stop();
    // A failed read counts as no news: the old pool still says it is generating, so the next round
    // tries again until the time is up.
    await readPool().catch(() => {});
    if (scenes._scn!.generating && Date.now() < until) return;
    stop();
    scnRepaint();
  });
  stopWaiting = stop;
}

/**
 * A failed read is swallowed, so the promise resolves and the old cards stay. Unlike `scnFetch`,
 * this neither reads the tasks nor starts a wait for picks.
 */
export const scnRefetchNow = (): Promise<void> => readPool().then(scnRepaint, () => {});
export const scnRefetchSoon = (): unknown => setTimeout(scnRefetchNow, SOON_MS);

/** The place that has been filled last. */
let filled: Element | null = null;

/** The scenes under an empty conversation, once the folder is there. The first ones stay while nothing is known. */
const scnFillEmpty = once(async () => {
  // Draws at once from what is in memory; the repaint at the end brings in what was read.
  scnRepaint();
  const place = block("scn-empty");
  // Compares the element itself, so a place that was created anew is read for again, while the
  // same one costs no further request. `filled` is set after a successful read only, so a failure
  // leaves the next call free to try again.
  if (place === filled) return;
  // Sources may have been connected since the conversation was open last.
  await scnFetch().then(
    () => (filled = place),
    () => {},
  );
  scnRepaint();
});

/** In both layouts. */
export async function viewScenes(): Promise<void> {
  const alive = viewGuard();
  const body = openPage({
    title: "场景",
    beside: html`<span id="scn-stats"></span>`,
    wide: true,
    phone: { tab: "scenes" },
  });
  drawChanged(body, html`<div id="scn-body"><div class="spin">载入中…</div></div>`);
  // A pool known from earlier replaces the spinner right away, before the request below.
  scnRepaint();
  const refresh = async () => {
    try {
      await scnFetch();
    } catch (failure) {
      // The failure takes the place of the cards only if there are none to show and the owner is
      // still on this page. Otherwise the old cards stay. Its retry runs `refresh` again.
      if (alive() && !scenes._scn) showFailure(block("scn-body")!, failure, refresh);
      return;
    }
    scnRepaint();
  };
  onReread(refresh);
  await refresh();
}

function scnSetCat(cat: string): void {
  // Kept in the shared state, not in the page, so the choice is still there when the scenes are
  // opened again.
  scenes._scnCat = cat;
  scnRepaint();
}

/** Takes a card out of what is in memory. */
export function scnDrop(id: string): void {
  const pool = scenes._scn;
  // Changes memory alone: nothing is sent or drawn, so the caller has to repaint.
  if (pool) pool.picks = pool.picks.filter((pick) => pick.id !== id);
}

export async function scnDismiss(id: string): Promise<void> {
  // `look` reads the pool again and asks whether the card is still among the picks, so the outcome
  // can be told from the daemon's state.
  const done = await deed("「不感兴趣」没记下", (send) => send("/api/scenes/dismiss", "POST", { id }), {
    look: hasEnded(async () => (await readPicks()).some((card) => card.id === id)),
  });
  // It may have been put away elsewhere.
  if (!done) return scnRefetchNow();
  // After a success the card leaves memory directly, which saves another read of the pool.
  scnDrop(id);
  scnRepaint();
}

/** There is one standing watch, whichever card it shows on. */
async function scnWatchStop(_id: string): Promise<void> {
  // The id is ignored: the request names no card and switches the watch off as a whole.
  // Accordingly, `look` asks whether any pick is still being watched.
  await deed("盯着的场景没停下", (send) => send("/api/scenes/watch", "POST", { on: false }), {
    look: hasEnded(async () => (await readPicks()).some(({ watching }) => watching)),
    stops: true,
  });
  // Runs whatever became of the deed, so the cards show what the daemon holds now.
  await scnRefetchNow();
}

/**
 * The markup functions above use `on` before this line. That works because they run after the
 * module has loaded; calling one while it loads would throw.
 */
export const on = expose({ scnSetCat, scnDismiss, scnWatchStop, scnFillEmpty });
/**
 * Declaration merging adds these names to the shared `Named` type, beside those that dialog.ts
 * adds.
 */
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
