// The box that shows which stretches of time a collector has covered. Unfolded, it lets the owner drag out a period, see
// what is missing in it, and have that collected.

import { type Exposed, expose } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { drawChanged, html, type Markup, nothing, type Part } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { viewSwitch } from "../../core/page-parts/pages";
import { deed, hasBecome } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { LANG, t } from "../../core/words/labels";
import { collectorPath, isOpen, showBegun } from "./address";
import {
  agoText,
  chooseSpan,
  chosenGaps,
  chosenPeriod,
  chosenStretch,
  cov,
  dayOf,
  monthsAt,
  moveEnd,
  placeOf,
  reachesAll,
  reachesNow,
  type Stretch,
  spanOptions,
} from "./coverage";
import { readCollector } from "./run";

const byId = (id: string) => document.getElementById(id);

/** Draws the box into its place on the page, and what is chosen on it. */
export function drawCoverage(id: string): void {
  // The host is made by pageHTML in detail.ts. After an awaited request the owner may have left
  // that page, and then there is nothing to draw into.
  const host = byId("cov-host");
  if (!host) return;
  drawRows(host, [{ key: "box", markup: coverageBarHTML(id) }], keepFocus);
  // Binding comes after drawing, since it looks the bar and the handles up by id.
  covBind();
}

function coverageBarHTML(id: string): Markup {
  const { desOpen } = cov;
  // While the panel is open this is false, and no hint is drawn.
  const hint = !desOpen && html`<small>展开拖选一段时间采集（跨度含「全部」）。</small>`;
  return html`<div class="cov">${stateHTML()}
    <div class="cov-fold"><button type="button" id="cov-fold" aria-expanded="${String(desOpen)}" onclick="${on.covToggleDes(id)}"><i aria-hidden="true">${desOpen ? "▾" : "▸"}</i> <b>指定采集</b></button>${hint}</div>
    ${desOpen && panelHTML(id)}</div>`;
}

function stateHTML(): Markup {
  const line = (look: string, state: string, means: string) =>
    html`<p class="cov-state ${look}"><b>${state}</b> <span>—— ${means}</span></p>`;
  // Idle and not armed: there is nothing to report, so no line appears. An idle collector that is
  // armed gets the line about steady watching below.
  if (!cov.collecting && !cov.armed) return nothing;
  if (!cov.collecting) return line("", "● 增量采集 · 持续监控", "贴着「现在」自动采新数据，无需设置。");
  // "des" is the same value of collecting_kind that covStartCollect waits for; any other kind
  // reads as an ordinary run.
  return cov.collectingKind === "des"
    ? line("des", "⛏ 指定采集进行中", "正在补采历史区间，采完自动转回增量监控。")
    : line("", "● 增量采集中…", "正在拉取新数据。");
}

function panelHTML(id: string): Markup {
  // "3月" by itself is March.
  const [month, year] = LANG === "en" ? [" mo", " y"] : ["月", "年"];
  // 6 becomes "6月" and 24 becomes 24 / 12 = "2年". Every option from 12 upwards is a multiple of
  // 12, so no fraction shows; a new option such as 18 would read "1.5年".
  const span = (months: number) => (months < 12 ? `${months}${month}` : `${months / 12}${year}`);
  const spans = [
    ...spanOptions.map((months) => ({ id: String(months), label: span(months) })),
    { id: "all", label: "全部", hint: "从最早一直采到现在" },
  ];
  // spanAll is asked first, because chooseSpan then sets spanMonths to a computed number of at
  // least 60, which is the id of no option.
  const chosen = cov.spanAll ? "all" : String(cov.spanMonths);
  return html`<div class="cov-panel">
    <div class="cov-span"><span>时间跨度</span>${viewSwitch("时间跨度", chosen, spans, (months) => on.covSetSpan(id, months))}</div>
    <small>切换轴的起始时间 · 数据按真实日期重新映射</small>
    <div class="cov-bar" id="cov-bar">${unknownHTML()}${cov.intervals.map(stretchHTML)}<div id="cov-gaps"></div><i class="cov-band"></i>${handleHTML("left", "开始时间")}${handleHTML("right", "结束时间")}</div>
    <ol class="cov-axis">${[0, 0.25, 0.5, 0.75, 1].map(tickHTML)}</ol>
    <p class="cov-legend">${LEGEND.map(([look, words]) => html`<span><i class="${look}"></i>${words}</span>`)}</p>
    <p id="cov-readout" role="status"></p>
    <div class="cov-start">${btn("开始采集", on.covStartCollect(id))}<small><span>采集器</span><b>空闲时立即开采</b><span>，正在执行则需等待 · 只补「将补采」段，采完自动转增量</span></small></div></div>`;
}

const LEGEND = [
  ["got", "已采集"],
  ["got", "增量·活段"],
  ["gap", "将补采"],
  ["unknown", "未知区"],
] as const;

const percent = (place: number): string => `${(100 * place).toFixed(2)}%`;
/**
 * Takes places between 0 and 1, as placeOf returns them. The default choice begins 9.8 months ago
 * on an axis of 12, at 1 - 9.8 / 12 = 0.1833, which gives "left:18.33%".
 */
const placed = ([from, to]: Stretch): Markup =>
  html`style="left:${percent(from)};width:${percent(to - from)}"`;

/** Before the oldest data that was seen there may be more; only a run finds out. */
function unknownHTML(): Markup | false {
  const oldest = placeOf(cov.oldestSeenMo);
  // placeOf cuts off at 0, so oldest data at or before the axis's left end gives 0 and no unknown
  // part. On an axis of 12 months, oldest data from 9 months ago gives 0.25, and the left quarter
  // is marked.
  if (!cov.hasOldest || oldest <= 0.001) return false;
  return html`<div class="unknown" ${placed([0, oldest])} title="未知 · 采时探测"><span>未知 · 采时探测</span></div><i class="cov-oldest" style="left:${percent(oldest)}" title="已知最早数据 ${dayOf(cov.oldestSeenMo)}"></i>`;
}

/**
 * A live stretch is drawn as far as its data reaches, while covCoveredForGaps counts it as covered
 * up to now. The bit between its end and now is therefore neither drawn as collected nor offered
 * as a gap.
 */
function stretchHTML({ sMo, eMo, live }: (typeof cov.intervals)[number]): Markup | false {
  const [from, to] = [placeOf(sMo), placeOf(eMo)];
  // Such a stretch ended before the axis begins. One that merely starts earlier is cut at the left
  // edge by placeOf.
  if (to <= 0.0005) return false;
  return html`<div class="got" ${placed([from, to])}>${live && html`<i class="cov-live" title="活段·持续采集中"></i>`}</div>`;
}

/** One end of the chosen period, for the mouse, the finger and the arrow keys. */
function handleHTML(end: "left" | "right", name: string): Markup {
  // covRenderSel and covBind find these elements by the ids built here from "left" and "right".
  // The current value is left out, as covRenderSel sets it on every change, on the same scale of 0
  // to 100.
  return html`<b class="cov-flag ${end}" id="cov-flag-${end}"></b><span class="cov-handle ${end}" id="cov-${end}" role="slider" tabindex="0" aria-label="${name}" aria-valuemin="0" aria-valuemax="100"></span>`;
}

/**
 * On an axis of 12 months, place 0.25 is (1 - 0.25) * 12 = 9 months back, "9月前", and place 1 is
 * "现在".
 */
function tickHTML(place: number): Markup {
  const months = monthsAt(place);
  if (cov.spanAll && place === 0) return html`<li><b>最早</b><span>(全部)</span></li>`;
  return html`<li><b>${agoText(months)}</b><span>${dayOf(months)}</span></li>`;
}

/** Shows the chosen period on the bar, what is missing in it, and both in words. */
function covRenderSel(): void {
  // While the panel is folded there is no bar, and nothing to show.
  const bar = byId("cov-bar");
  if (!bar) return;
  const [older, newer] = cov.selMo;
  const chosen = chosenStretch();
  const gaps = chosenGaps();
  // The handles and the band have no position in their markup; where the chosen period lies is
  // passed on through these two properties. A drag thus moves them without drawing them again, and
  // the held handle stays the same element.
  bar.style.setProperty("--from", percent(chosen[0]));
  bar.style.setProperty("--to", percent(chosen[1]));
  bar.classList.toggle("begin", chosen[0] < 0.1);
  bar.classList.toggle("now", reachesNow());
  drawChanged(byId("cov-gaps")!, html`${gaps.map((gap) => html`<div class="gap" ${placed(gap)}></div>`)}`);
  const flags = {
    left: reachesAll() ? "最早" : agoText(older),
    right: reachesNow() ? "现在·持续" : agoText(newer),
  };
  // Index 0 is the older, left end and index 1 the newer, right one, in cov.selMo as in
  // chosenStretch. The order of this list has to match both.
  for (const [i, end] of (["left", "right"] as const).entries()) {
    drawChanged(byId(`cov-flag-${end}`)!, html`${flags[end]}`);
    const handle = byId(`cov-${end}`)!;
    handle.ariaValueNow = String(Math.round(100 * chosen[i]!));
    handle.ariaValueText = `${t(flags[end])} ${dayOf(cov.selMo[i]!)}`;
  }
  drawChanged(byId("cov-readout")!, readoutHTML(chosen, gaps));
}

function readoutHTML([from, to]: Stretch, gaps: readonly Stretch[]): Markup {
  const [older, newer] = cov.selMo;
  const start = reachesAll() ? "最早（全部）" : dayOf(older);
  const end = reachesNow() ? "现在·持续" : dayOf(newer);
  const period = html`<b>${start}</b> → <b>${end}</b> · `;
  if (gaps.length === 0) return html`<span>已选</span> ${period}<b class="ok">此段已全部采集 ✓</b>`;

  // Sums parts of the bar, not months; the ratio below is the same either way. With 0.2 to 1
  // chosen and a gap from 0.2 to 0.4, missing is 0.2 of 0.8, so 75% is covered. Slivers that
  // covSubtract drops count as covered.
  const missing = gaps.reduce((sum, gap) => sum + gap[1] - gap[0], 0);
  const covered = to > from ? Math.round(100 * (1 - missing / (to - from))) : 0;
  // The unknown part matters when a gap starts before the oldest data seen; the small margin keeps
  // a gap that starts right at it from counting.
  const unknown = cov.hasOldest && gaps.some(([start]) => start < placeOf(cov.oldestSeenMo) - 0.001);
  const also = (look: string, words: string): Part => html` · <span class="${look}">${words}</span>`;
  return html`<span>指定采集</span> ${period}<b class="due">补 ${gaps.length} 段</b><span>（已覆盖 ${covered}%）</span>${reachesNow() && also("ok", "右端到现在，采完转增量")}${unknown && also("err", "含未知区，采时探测最早边界")}`;
}

/** How far a key moves an end, as parts of the span. */
const STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: 0.01,
  ArrowDown: 0.01,
  ArrowRight: -0.01,
  ArrowUp: -0.01,
  PageDown: 0.1,
  PageUp: -0.1,
  Home: 1,
  End: -1,
};

/** The owner is dragging one end of the period. What is held as its page is left goes with the page. */
export const isDragged = (): boolean => document.querySelector(".cov-handle.held") !== null;

/**
 * Runs after every drawing of the box. Handlers are assigned as properties, so binding an element
 * again replaces them instead of adding a second set.
 */
function covBind(): void {
  covRenderSel();
  const bar = byId("cov-bar");
  if (!bar) return;
  for (const [i, end] of (["left", "right"] as const).entries()) {
    const handle = byId(`cov-${end}`)!;
    // The months may lie beyond what is allowed: moveEnd cuts them to the axis and keeps the two
    // ends apart, and covRenderSel then shows what was really stored.
    const move = (months: number) => {
      moveEnd(end, months);
      covRenderSel();
    };
    handle.onpointerdown = (event) => {
      if (event.button !== 0) return;
      event.preventDefault();
      // With the focus here, the arrow keys carry on with the end that was just grabbed.
      handle.focus();
      // The handle then gets every move, wherever the pointer goes.
      handle.setPointerCapture(event.pointerId);
      // isDragged looks for this class, and while it is set the page in detail.ts drops what it
      // has read rather than draw over the drag.
      handle.classList.add("held");
    };
    handle.onpointermove = ({ clientX }) => {
      // Moves also arrive when the pointer merely passes over the handle.
      if (!handle.matches(".held")) return;
      // Measured at each move, so scrolling or resizing during a drag does no harm. With the bar
      // at 100 and 400 wide, a pointer at 300 is place 0.5, or 6 months back on an axis of 12.
      const { left, width } = bar.getBoundingClientRect();
      move(monthsAt(Math.min(1, Math.max(0, (clientX - left) / width))));
    };
    // Capture is lost on release and also when the browser cancels the pointer, so this one
    // handler ends a drag either way.
    handle.onlostpointercapture = () => handle.classList.remove("held");
    handle.onkeydown = (event) => {
      const step = STEPS[event.key];
      // Keys without a step, Tab among them, keep their usual effect.
      if (step === undefined) return;
      event.preventDefault();
      // Months count backwards, so a positive step moves left. On an axis of 12, ArrowLeft takes
      // 9.8 to 9.92. Home and End overshoot by a whole span and rely on moveEnd to stop them: End
      // takes the left handle to 0.24 when the other end is at 0.
      move(cov.selMo[i]! + step * cov.spanMonths);
    };
  }
}

function covToggleDes(id: string): void {
  cov.desOpen = !cov.desOpen;
  drawCoverage(id);
}

function covSetSpan(id: string, span: string): void {
  chooseSpan(span);
  drawCoverage(id);
}

async function covStartCollect(id: string): Promise<void> {
  // Stops before any request when no gap is left that is worth a run.
  if (chosenGaps().length === 0) return toast(t("所选区间已全部采集过 ✓ 无需采集"));
  // By the time it leaves, another collector may be open.
  const period = chosenPeriod();
  // Called once while the arguments are put together, so the reading from before the request is
  // already under way when deed starts; the function itself is handed over for later readings.
  const isCollecting = async () => (await readCollector(id)).collecting_kind === "des";
  const begun = await deed(
    "✗ {message}",
    async (send) => fit({ message: "" }, await send(`${collectorPath(id)}/collect-range`, "POST", period)),
    {
      look: hasBecome(isCollecting(), isCollecting, (is) => (is ? { message: "" } : undefined)),
    },
  );
  if (!begun) return;
  toast(begun.message || t("已开始指定采集"));
  // cov is shared by whichever collector is on screen. Folding it after the owner has moved on
  // would close the box of another one.
  if (isOpen(id)) {
    cov.desOpen = false;
    drawCoverage(id);
  }
  // Outside the check above, since the list shows the run too.
  await showBegun();
}

/**
 * The markup above calls these to get what goes into onclick, not to run them. Being a const at
 * the end, `on` can't be used while the module is still loading.
 */
const on = expose({ covToggleDes, covSetSpan, covStartCollect });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
