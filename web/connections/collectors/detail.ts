// The desktop's page of one collector: how it stands, who reads it, what each run has brought and which stretches of time it
// has covered; how it works unfolds. While it collects, the page follows the run.

import { latest } from "../../core/asking";
import { theElement } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { on as shared } from "../../core/inspect/detail-page";
import { on as lakes } from "../../core/inspect/lake-drawer";
import { LOG, on as logs } from "../../core/inspect/log-drawer";
import { draw, drawChanged, html, type Markup, type Part } from "../../core/markup";
import { $view, onReread, pageEvery, viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { openPage, pageFrame, section } from "../../core/page-parts/pages";
import { listRow, rowList, statusPill } from "../../core/page-parts/pieces";
import { isOver, showFailure } from "../../core/page-parts/show";
import { redrawPage } from "../../core/redraw";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { fmtDur, fmtTime, timeOf } from "../../core/words/format";
import { LANG, t } from "../../core/words/labels";
import { on as actions } from "./actions";
import { cov, covLoadState } from "./coverage";
import { drawCoverage, isDragged } from "./coverage-bar";
import { drawHistory, logChannel } from "./history";
import { modeOf } from "./modes";
import { appKnownAs, nameKnownOf } from "./names";
import { collectorNotOnServer, collectorPlaceControl, collectorPlaceLabel } from "./placement";
import type { CollectorDetail, RefreshEntry, Subscribers } from "./records";
import { readCollector } from "./run";

const byId = (id: string) => document.getElementById(id);

const CLOCK_MS = 1000;
/** So often the page reads again while a run is under way, and while none is. */
const RUNNING_MS = 2000;
/**
 * The timer ticks every RUNNING_MS in both cases; this is the age a reading must exceed before an
 * idle page asks again.
 */
const IDLE_MS = 10_000;

/** The page on screen: since when a run has been going on, and which runs it lists. */
const shown = { since: 0, runs: "" };

/**
 * Opens an empty frame, then reads, paints and keeps reading. Each reading goes through paint,
 * which rebuilds the page if its structure has changed, and patch, which fills in what moves
 * during a run.
 */
export async function viewCollector(id: string): Promise<void> {
  const alive = viewGuard();
  const ask = latest();
  const body = openPage({ ...FRAME, title: nameKnownOf(id) });
  // 0 until the first paint has succeeded. It decides whether a failure replaces the page, whether
  // paint resets the owner's choice, and when an idle page is due again.
  let readAt = 0;
  const refresh = async (): Promise<void> => {
    // Taken before the request, so that an answer overtaken by a later reading can be told apart
    // and dropped.
    const isLatest = ask();
    let detail: CollectorDetail;
    try {
      detail = await readCollector(id);
    } catch (failure) {
      if (!alive()) return;
      // Before the first paint there is nothing to keep, so the failure fills the body, with
      // refresh to try again. Later the old page stays, unless isOver applies. readAt isn't moved
      // by a failure, so an overdue page tries again at the next tick.
      if (!readAt) showFailure(body, failure, refresh);
      else if (isOver($view(), failure)) redrawPage();
      return;
    }
    // The period that the owner is just dragging would be lost; the next time will do.
    if (!alive() || !isLatest() || isDragged()) return;
    // Has to come before readAt is set, as paint takes 0 to mean the first time.
    paint(id, detail, !readAt);
    readAt = Date.now();
    // After paint, which creates the line that this fills when a run has begun.
    if (detail.collecting) await showActivity(id);
  };
  draw(body, html`<div class="spin">载入中…</div>`);
  onReread(refresh);
  pageEvery(CLOCK_MS, showElapsed);
  // During a run every tick reads. Otherwise a tick reads once more than 10 seconds have passed,
  // so with ticks 2 seconds apart an idle page is read again after roughly 10 to 12 seconds.
  pageEvery(RUNNING_MS, () => (cov.collecting || Date.now() > readAt + IDLE_MS) && refresh());
  await refresh();
}

/** Only what the owner can do draws the page anew; they then stay where they were in it. */
function paint(id: string, detail: CollectorDetail, isFirst: boolean): void {
  const { config, placement, owner_options, collecting, collecting_since } = detail;
  const view = $view();
  // Read before drawing, which may replace the scrolled element.
  const scrolled = view.querySelector(".page-scroll")!.scrollTop;
  // Whatever pageHTML shows and patch doesn't refresh has to be in here, or a change to it stays
  // unseen. `collecting` matters twice: covLoadState runs only on a new drawing, and the timer in
  // viewCollector goes by the cov.collecting it sets. When a run begins or ends, the page is thus
  // rebuilt, the covered stretches are loaded again and the pace of reading changes.
  const made = JSON.stringify([id, config, placement, owner_options, collecting]);
  const isNew = drawRows(view, [{ key: "collector", made, markup: () => pageHTML(id, detail) }], keepFocus);
  if (isNew) {
    // Fills cov before drawCoverage reads it. On a later drawing the chosen period and the
    // unfolded panel survive, because isFirst is false.
    covLoadState(detail, isFirst);
    drawCoverage(id);
    // The new page has an empty list of runs. Without this, patch would find the same runs as
    // before and leave it empty.
    shown.runs = "";
  }
  // Needs the containers that pageHTML has just made, and looks them up without a check.
  patch(id, detail);
  // If no start is known, the clock counts from this reading.
  shown.since = timeOf(collecting_since)?.getTime() ?? Date.now();
  // Otherwise a fresh clock would stand at 00:00 until the next tick.
  showElapsed();
  // Last, because patch has by now filled the containers; before that the page could be too short
  // to scroll this far.
  if (isNew) view.querySelector(".page-scroll")!.scrollTop = scrolled;
}

function showElapsed(): void {
  const clock = byId("collector-elapsed");
  // The clock exists only while stateParts reports a run; at other times the tick does nothing.
  if (clock) clock.textContent = fmtDur((Date.now() - shown.since) / 1000);
}

/** What the run says about itself. */
async function showActivity(id: string): Promise<void> {
  // Held from before the request, so a late answer goes to this page's own line and not to one
  // with the same id on a page opened since.
  const activity = byId("collector-activity");
  // A failed read becomes null and can't make refresh fail. With no last entry, the line keeps its
  // text.
  const log = await api(`/api/logs?channel=${encodeURIComponent(logChannel(id))}`).catch(() => null);
  const last = fit(LOG, log).at(-1);
  if (last && activity) drawChanged(activity, html`⋯ <span data-no-i18n>${last.msg}</span>`);
}

/** What changes while a run is under way. The coverage, in which the owner may be choosing a period, isn't part of it. */
function patch(id: string, detail: CollectorDetail): void {
  const { history, subscribers } = detail;
  // Parts are keyed by position. One that is false still gets its span, so the others keep their
  // keys.
  drawRows(
    byId("collector-state")!,
    stateParts(detail).map((part, i) => ({ key: String(i), markup: html`<span>${part}</span>` })),
  );
  drawChanged(byId("collector-readers")!, subRowsHTML(subscribers));
  drawChanged(byId("collector-lake")!, lakeHTML(id, detail));
  // The daemon may keep only so many.
  const runs = `${history.length} ${history[0]?.time}`;
  // The count alone isn't enough: once old runs are dropped it can stand still while the newest
  // time moves on. An empty history gives "0 undefined", which differs from the "" set by paint,
  // so it too is drawn once.
  if (runs === shown.runs) return;
  drawChanged(byId("collector-total")!, html`${totalOf(history)}`);
  shown.runs = runs;
  drawHistory(byId("collector-runs")!, id, detail);
}

/**
 * Used both while loading and for the finished page, so the frame stays the same when the content
 * arrives.
 */
const FRAME = {
  icon: "inboxs",
  own: true,
  above: html`<a href="#/collectors">← 返回连接</a>`,
} as const;

/**
 * Leaves the state, readers, lake, runs and coverage as empty containers; patch and drawCoverage
 * fill them right after. What is written in directly must be covered by `made` in paint or be
 * refreshed by id.
 */
function pageHTML(id: string, detail: CollectorDetail): Markup {
  const { config, collecting, history, lake } = detail;
  const badge = config.armed
    ? html`<span title="已激活 — daemon 按 refresh_interval 自动调度">${statusPill("fine", "● 已激活")}</span>`
    : html`<span title="未激活 — daemon 不会自动跑此采集器">${statusPill("over", "⏸ 未激活")}</span>`;
  const head = {
    ...FRAME,
    title: config.display_name || id,
    beside: html`<span data-no-i18n>${id}</span> ${badge}`,
    actions: buttons(id, detail),
    below: html`<div class="collector-facts" id="collector-state"></div><div class="collector-facts soft">${howHTML(detail)}${collectorPlaceControl(id, detail)}</div>${collecting && html`<p id="collector-activity">⋯ 采集启动中…</p>`}`,
  } as const;
  // Without a run its events are all there is to see.
  const folded = history.length > 0 || lake.events === 0;
  const side = html`${section("被 哪 些 应 用 订 阅", html`<div id="collector-readers"></div><p class="collector-note">★ 一次采集多 app 共享 · 点应用名进详情页</p>`)}
    ${section("时 间 覆 盖 · 已 采 / 未 采", html`<div id="cov-host"></div>`)}
    ${section("采 集 配 置", configHTML(detail), { folded: true })}
    ${section("Lake 状 态", html`<div id="collector-lake"></div>${againHTML(id, detail)}`, { folded })}`;
  const body = html`<div class="collector-columns">${section("采 集 历 史 · 按 次", html`<div id="collector-runs"></div>`)}<div>${side}</div></div>`;
  return html`<div class="page">${pageFrame(head, body)}</div>`;
}

function buttons(id: string, { config, collecting, placement }: CollectorDetail): Part {
  // A run under way comes first and gives a disabled button without an action. Otherwise
  // collecting is offered unless collectorNotOnServer holds, and then the place stays empty.
  const collect = collecting
    ? btn("采集中…", html``, "main", undefined, "disabled")
    : !collectorNotOnServer(placement) && btn(t("refreshNow"), actions.doRefresh(id), "main");
  // A collector that isn't armed gets the button to activate it and none to collect.
  const state = config.armed
    ? [collect, btn("⏸ 禁用", actions.armCollector(id, false))]
    : btn("▶ 激活", actions.armCollector(id, true), "main");
  return [
    state,
    btn("✎ 编辑", shared.agentHint(), "quiet"),
    btn("📜 采集日志", logs.openLogDrawer(logChannel(id), ""), "quiet"),
  ];
}

/** When it read last, how much of that was new, and how many use it. */
function stateParts({ lake, history, subscribers, collecting }: CollectorDetail): Part[] {
  // The newest run comes first in history; patch relies on the same order.
  const [last] = history;
  const events = `Lake ${lake.events.toLocaleString()} 条`;
  const state = (look: string, word: string) => html`<b class="${look}">${word}</b>`;
  const users = subscribers.length > 0 && `${subscribers.length} 个应用在用`;
  // Checked before the history, so a run under way hides how the previous one ended.
  if (collecting) return [state("due", "● 采集中"), CLOCK, events];
  if (last?.ok)
    return [state("ok", "● 正常"), `上次采集 ${fmtTime(last.time)}`, `新增 ${newIn(last)} 条`, users];
  if (last) return [state("err", "● 失败"), `上次采集 ${fmtTime(last.time)}`, users];
  // Reached when no run is listed: events in the lake still show that data is there, and their
  // time stands in for that of a run.
  if (lake.events > 0)
    return [state("ok", "● 数据已就绪"), `最近采集 ${fmtTime(lake.last_observed)}`, events, users];
  return ["○ 未采集", users];
}

/**
 * Carries no time itself, so the markup is equal at every reading; showElapsed writes the time in
 * by this id.
 */
const CLOCK = html`已运行 <b id="collector-elapsed">00:00</b>`;

/** What a run has brought that wasn't there before. */
export const newIn = ({ added, events }: RefreshEntry): string => (added ?? events).toLocaleString();

/** How it works. */
function howHTML({ config, history }: CollectorDetail): Markup {
  // An unknown mode may yield nothing, and its sign and word are then left out.
  const mode = modeOf(config.mode);
  return html`${!!mode && html`<span title="${mode.briefly}">${mode.sign} <b>${mode.word}</b></span>`}<span>采集间隔 ${config.refresh_interval || "—"}</span><span id="collector-total">${totalOf(history)}</span>`;
}

export const totalOf = (history: readonly RefreshEntry[]): string | false =>
  history.length > 0 && `累计 ${history.length.toLocaleString()} 次`;

function subRowsHTML(subscribers: Subscribers): Markup {
  if (subscribers.length === 0) return html`<p class="collector-note">${t("noData")}</p>`;
  return rowList(
    subscribers.map(({ name, last_seq = 0 }) =>
      listRow({
        icon: "apps",
        name: appKnownAs(name),
        own: true,
        value: `已读到 seq ${last_seq}`,
        act: `#/app/${encodeURIComponent(name)}`,
      }),
    ),
  );
}

/** What is counted as "条" elsewhere are messages. */
export const eventsText = (count: number): string =>
  `${count.toLocaleString()} ${LANG === "en" ? "events" : "条"}`;

/**
 * Drawn again at every reading, as the counts grow during a run. The buttons of againHTML stand
 * outside its container and change with the page.
 */
function lakeHTML(id: string, { lake, config }: CollectorDetail): Markup {
  return rowList([
    listRow({
      name: "📄 events.jsonl",
      value: eventsText(lake.events),
      act: lakes.openLake(id),
      opens: true,
    }),
    listRow({ name: "当前游标 max seq", value: lake.max_seq }),
    listRow({ name: "retention", value: html`<span data-no-i18n>${config.retention || "—"}</span>` }),
    listRow({ name: "最近采集", value: fmtTime(lake.last_observed) }),
  ]);
}

/** What begins anew or ends, both only where it runs. */
export function againHTML(id: string, { config, collecting, placement }: CollectorDetail): Markup | false {
  if (collectorNotOnServer(placement)) return false;
  // The word is put on the button as data; the button is disabled while a run is under way.
  const busy = (word: string) => html`data-busy="${word}" ${collecting && "disabled"}`;
  const { armed } = config;
  // resetCollectorLake is given `armed` as well, and the wording follows it: an armed collector
  // collects again after the reset.
  const reset = busy(armed ? "重置后重新采集中…" : "正在重置…");
  return html`<div class="btns collector-again">${btn("↺ 重置并重新采集", actions.resetCollectorLake(id, armed, theElement), "danger", undefined, reset)}${btn("删除采集器", actions.deleteCollectorCfg(id, theElement), "danger", "x", busy("正在删除…"))}</div>`;
}

function configHTML({ config, placement }: CollectorDetail): Markup {
  const line = (key: string, value: Part) => html`<p><span>${key}</span>: ${value || "—"}</p>`;
  // Marks the owner's own text as not to be translated. Empty text gives false rather than an
  // empty element, so that `line` falls back to "—".
  const own = (text: string) => !!text && html`<b data-no-i18n>${text}</b>`;
  return html`<div class="collector-config"><p>系统层采集器 · 定时拉取数据到共享 Lake</p>${line("refresh_interval", own(config.refresh_interval))}${line("retention", own(config.retention))}${line("在哪台设备", html`<b>${collectorPlaceLabel(placement, config.node)}</b>`)}
    <h3>采集意图 prompt</h3><p class="collector-prompt" data-no-i18n>${config.prompt.trim()}</p></div>`;
}
