// The desktop's page of one collector: how it stands, what each run has brought, which stretches of time it has covered,
// and who reads its lake. While it collects, the page follows the run.

import { latest } from "../../core/asking";
import { btn } from "../../core/buttons";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { api } from "../../core/daemon";
import { fmtDur, fmtTime, timeOf } from "../../core/format";
import { on as shared } from "../../core/inspect/detail-page";
import { on as lakes } from "../../core/inspect/lake-drawer";
import { LOG, on as logs } from "../../core/inspect/log-drawer";
import { drawRows, keepFocus } from "../../core/keyed";
import { LANG, t } from "../../core/labels";
import { draw, drawChanged, html, type Markup, type Part } from "../../core/markup";
import { $view, onReread, pageEvery, type Stop, viewGuard } from "../../core/page";
import { pageFrame, section } from "../../core/pages";
import { listRow, rowList, statusPill } from "../../core/pieces";
import { fit } from "../../core/shape";
import { showFailure } from "../../core/show";
import { on as actions } from "./actions";
import { collectorPath } from "./address";
import { cov, covLoadState } from "./coverage";
import { drawCoverage } from "./coverage-bar";
import { drawHistory, logChannel } from "./history";
import { modeOf } from "./modes";
import { collectorNotOnServer, collectorPlaceControl, collectorPlaceLabel } from "./placement";
import { COLLECTOR_DETAIL, type CollectorDetail, type Subscribers } from "./records";

export const readCollector = async (id: string): Promise<CollectorDetail> =>
  fit(COLLECTOR_DETAIL, await api(collectorPath(id)));

/** The page on screen; its runs are drawn anew only when there is another one. */
const shown = { id: "", runs: 0, drawings: 0 };
const byId = (id: string) => document.getElementById(id);
const isShown = (id: string): boolean => shown.id === id && byId("collector-state") !== null;

const newest = latest();
let isCurrent = () => false;
let stopFollowing: Stop = () => {};
let stopRereading: Stop = () => {};

/** Also draws the page in place of itself, after something was done; the owner then stays where they were in it. */
export async function viewCollector(id: string): Promise<void> {
  const alive = viewGuard();
  const isNewest = newest();
  const mine = () => alive() && isNewest();
  isCurrent = mine;
  if (!isShown(id)) draw($view(), html`<div class="spin">载入中…</div>`);
  stopRereading();
  stopRereading = onReread(() => (isShown(id) ? pollCollecting(id) : viewCollector(id)));
  try {
    const detail = await readCollector(id);
    if (mine()) paint(id, detail);
  } catch (failure) {
    if (!mine()) return;
    stopFollowing();
    showFailure($view(), failure, () => viewCollector(id));
  }
}

function paint(id: string, detail: CollectorDetail): void {
  const view = $view();
  const scrolled = view.querySelector(".page-scroll")?.scrollTop ?? 0;
  covLoadState(detail);
  // Never kept as it is: a button may still say what was being done.
  const made = String(++shown.drawings);
  drawRows(view, [{ key: "collector", made, markup: () => pageHTML(id, detail) }], keepFocus);
  Object.assign(shown, { id, runs: -1 });
  patch(id, detail);
  drawCoverage(id);
  view.querySelector(".page-scroll")!.scrollTop = scrolled;
  stopFollowing();
  if (detail.collecting) follow(id, detail);
}

const CLOCK_MS = 1000;
const POLL_MS = 2000;

function follow(id: string, { collecting_since }: CollectorDetail): void {
  const since = timeOf(collecting_since)?.getTime() ?? Date.now();
  const updateColElapsed = () => {
    const clock = byId("collector-elapsed");
    if (clock) clock.textContent = fmtDur((Date.now() - since) / 1000);
  };
  const timers = [pageEvery(CLOCK_MS, updateColElapsed), pageEvery(POLL_MS, () => pollCollecting(id))];
  stopFollowing = () => {
    for (const stop of timers) stop();
  };
  updateColElapsed();
  pollCollecting(id);
}

/** Brings the page up to date where it stands. Only the beginning or the end of a run draws it anew. */
async function pollCollecting(id: string): Promise<void> {
  const mine = isCurrent;
  const detail = await readCollector(id).catch(() => null);
  if (!detail || !mine()) return;
  if (detail.collecting === cov.collecting) patch(id, detail);
  // The period that the owner is just dragging would be lost; the next time will do.
  else if (!cov.drag) return paint(id, detail);
  if (!detail.collecting) return;
  const log = await api(`/api/logs?channel=${encodeURIComponent(logChannel(id))}`).catch(() => null);
  const last = fit(LOG, log).at(-1);
  const activity = byId("collector-activity");
  if (last && activity && mine()) drawChanged(activity, html`⋯ <span data-no-i18n>${last.msg}</span>`);
}

/** What changes while a run is under way. The coverage, in which the owner may be choosing a period, isn't part of it. */
function patch(id: string, detail: CollectorDetail): void {
  const { history, subscribers } = detail;
  drawRows(
    byId("collector-state")!,
    stateParts(detail).map((part, i) => ({ key: String(i), markup: html`<span>${part}</span>` })),
  );
  drawChanged(byId("collector-readers")!, subRowsHTML(subscribers));
  drawChanged(byId("collector-lake")!, lakeHTML(id, detail));
  if (history.length === shown.runs) return;
  shown.runs = history.length;
  drawHistory(byId("collector-runs")!, id, detail);
}

function pageHTML(id: string, detail: CollectorDetail): Markup {
  const { config, collecting } = detail;
  const badge = config.armed
    ? html`<span title="已激活 — daemon 按 refresh_interval 自动调度">${statusPill("fine", "● 已激活")}</span>`
    : html`<span title="未激活 — daemon 不会自动跑此采集器">${statusPill("over", "⏸ 未激活")}</span>`;
  const head = {
    icon: "inboxs",
    title: config.display_name || id,
    own: true,
    beside: html`<span data-no-i18n>${id}</span> ${badge}`,
    above: html`<a href="#/collectors">← 返回连接</a>`,
    soft: "系统层采集器 · 定时拉取数据到共享 Lake",
    actions: buttons(id, detail),
    below: html`<div class="collector-facts"><div id="collector-state"></div>${collectorPlaceControl(id, detail)}</div>${collecting && html`<p id="collector-activity">⋯ 采集启动中…</p>`}`,
  } as const;
  const side = html`${section("时 间 覆 盖 · 已 采 / 未 采", html`<div id="cov-host"></div>`)}
    ${section("被 哪 些 应 用 订 阅", html`<div id="collector-readers"></div><p class="collector-note">★ 一次采集多 app 共享 · 点应用名进详情页</p>`)}
    ${section("Lake 状 态", html`<div id="collector-lake"></div>${againHTML(id, detail)}`)}
    ${section("采 集 配 置", configHTML(detail))}`;
  const body = html`<div class="collector-columns">${section("采 集 历 史 · 按 次", html`<div id="collector-runs"></div>`)}<div>${side}</div></div>`;
  return html`<div class="page">${pageFrame(head, body)}</div>`;
}

function buttons(id: string, { config, collecting, placement }: CollectorDetail): Part {
  const collect = collecting
    ? btn("采集中…", html``, "main", undefined, "disabled")
    : !collectorNotOnServer(placement) && btn(t("refreshNow"), actions.doRefresh(id, theElement), "main");
  const state = config.armed
    ? [collect, btn("⏸ 禁用", actions.armCollector(id, false))]
    : btn("▶ 激活", actions.armCollector(id, true), "main");
  return [
    state,
    btn("✎ 编辑", shared.agentHint(), "quiet"),
    btn("📜 采集日志", logs.openLogDrawer(logChannel(id), ""), "quiet"),
  ];
}

function stateParts(detail: CollectorDetail): Part[] {
  const { config, lake, history, collecting } = detail;
  const [last] = history;
  const mode = modeOf(config.mode);
  const interval = html`${!!mode && html`<span title="${mode.briefly}">${mode.sign} <b>${mode.word}</b></span> · `}<span>采集间隔 ${config.refresh_interval || "—"}</span>`;
  const events = `Lake ${lake.events.toLocaleString()} 条`;
  const state = (look: string, word: string) => html`<b class="${look}">${word}</b>`;
  if (collecting) {
    const clock = html`已运行 <b id="collector-elapsed">00:00</b>`;
    return [state("due", "● 采集中"), clock, interval, events];
  }
  if (last) {
    const word = last.ok ? state("ok", "● 正常") : state("err", "● 失败");
    return [word, `上次采集 ${fmtTime(last.time)}`, interval, `累计 ${history.length.toLocaleString()} 次`];
  }
  if (lake.events > 0)
    return [state("ok", "● 数据已就绪"), `最近采集 ${fmtTime(lake.last_observed)}`, events, interval];
  return ["○ 未采集", interval];
}

function subRowsHTML(subscribers: Subscribers): Markup {
  if (subscribers.length === 0) return html`<p class="collector-note">${t("noData")}</p>`;
  return rowList(
    subscribers.map(({ name, last_seq = 0 }) =>
      listRow({
        icon: "apps",
        name,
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
  const off = collecting && "disabled";
  return html`<div class="btns collector-again">${btn("↺ 重置并重新采集", actions.resetCollectorLake(id, config.armed, theElement), "danger", undefined, off)}${btn("删除采集器", actions.deleteCollectorCfg(id, theElement), "danger", "x", off)}</div>`;
}

function configHTML({ config, placement }: CollectorDetail): Markup {
  const line = (key: string, value: Part) => html`<p><span>${key}</span>: ${value || "—"}</p>`;
  const own = (text: string) => !!text && html`<b data-no-i18n>${text}</b>`;
  return html`<div class="collector-config">${line("refresh_interval", own(config.refresh_interval))}${line("retention", own(config.retention))}${line("在哪台设备", html`<b>${collectorPlaceLabel(placement, config.node)}</b>`)}
    <h3>采集意图 prompt</h3><p class="collector-prompt" data-no-i18n>${config.prompt.trim()}</p></div>`;
}

const on = expose({ viewCollector });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
