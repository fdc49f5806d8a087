// The phone's page of one collector: how it stands, what can be done with it and who reads it; the rest unfolds.

import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { openPage, section } from "../../core/page-parts/pages";
import { mChip } from "../../core/page-parts/phone-frame";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { show } from "../../core/page-parts/show";
import { fmtTime } from "../../core/words/format";
import { on as actions } from "./actions";
import { againHTML, eventsText, newIn, totalOf } from "./detail";
import { appKnownAs, nameKnownOf } from "./names";
import { collectorNotOnServer, collectorPlaceControl } from "./placement";
import type { CollectorDetail, RefreshEntry } from "./records";
import { readCollector } from "./run";

const AGAIN_MS = 5000;

export async function mCollectorDetail(id: string): Promise<void> {
  const body = openPage({ title: nameKnownOf(id), own: true, back: "#/" });
  await show(
    body,
    () => readCollector(id),
    () => html`<div id="collector-parts"></div>`,
    {
      everyMs: AGAIN_MS,
      picture: true,
      // Parts that are as they were keep their elements, so nobody loses a button that they are about to press.
      fill(detail) {
        document.querySelector(".m-title > span")!.textContent = nameKnownOf(id);
        drawRows(document.getElementById("collector-parts")!, partsOf(id, detail), keepFocus);
      },
    },
  );
}

const RUNS = 30;

function partsOf(id: string, detail: CollectorDetail): Row[] {
  const { config, lake, subscribers, history } = detail;
  const readers = subscribers.map(({ name, last_seq }) =>
    listRow({
      name: html`📱 ${appKnownAs(name)}`,
      own: true,
      value: last_seq === undefined ? "—" : `已读到 seq ${last_seq}`,
      act: `#/app/${encodeURIComponent(name)}`,
    }),
  );
  const prompt = config.prompt.trim();
  const none = (words: string) => html`<p class="collector-note">${words}</p>`;
  const state = rowList([
    listRow({ name: "events.jsonl", value: eventsText(lake.events) }),
    listRow({ name: "当前游标 max seq", value: lake.max_seq }),
    listRow({ name: "retention", value: html`<span data-no-i18n>${config.retention || "—"}</span>` }),
    listRow({ name: "最近采集", value: fmtTime(lake.last_observed) }),
  ]);
  const interval = html`<span data-no-i18n>${config.refresh_interval || "—"}</span>`;
  const settings = rowList([
    listRow({ name: "在哪台设备", controls: collectorPlaceControl(id, detail) }),
    listRow({ name: "refresh_interval", value: interval }),
    !!prompt && listRow({ name: "采集意图 prompt", soft: html`<span data-no-i18n>${prompt}</span>` }),
  ]);
  const runs = history.slice(0, RUNS).map(runRow);
  const hasFailed = history[0]?.ok === false;
  return [
    headHTML(id, detail),
    buttonsHTML(id, detail),
    section("被哪些应用订阅", readers.length > 0 ? rowList(readers) : none("还没有应用订阅")),
    section("采集记录（按次）", runs.length > 0 ? rowList(runs) : none("还没有采集记录"), {
      soft: totalOf(history),
      folded: !hasFailed,
    }),
    section("采集配置", settings, { folded: true }),
    section("Lake 状态", html`${state}${againHTML(id, detail)}`, { folded: true }),
  ].map((markup, i) => ({ key: String(i), markup }));
}

function headHTML(id: string, detail: CollectorDetail): Markup {
  const { config } = detail;
  const off = !config.armed && html`<span class="chip plain">未激活</span>`;
  return html`<section class="card collector-head">${mChip("inbox", "amber")}
    <div><h2><span data-no-i18n>${config.display_name || id}</span> ${off}</h2>
    <p>${stateHTML(detail)}</p><p class="soft"><span data-no-i18n>${id}</span> · <span>系统层采集器，定时拉数据到共享 Lake</span></p></div></section>`;
}

function stateHTML({ collecting, history, lake }: CollectorDetail): Markup {
  const [last] = history;
  if (collecting) return html`<b class="due">● 采集中…</b>`;
  if (last) {
    const when = html` · <span>上次 ${fmtTime(last.time)}</span>`;
    if (!last.ok) return html`<b class="err">● 失败</b>${when}`;
    return html`<b class="ok">● 正常</b>${when} · <span>新增 ${newIn(last)} 条</span>`;
  }
  if (lake.events > 0) return html`<b class="ok">● 数据已就绪</b> · ${fmtTime(lake.last_observed)}`;
  return html`○ 未采集`;
}

function buttonsHTML(id: string, { config, collecting, placement }: CollectorDetail): Markup {
  const collect = collecting
    ? btn("采集中…", html``, "main", undefined, "disabled")
    : btn("↻ 立即采集一次", actions.mColRefresh(id), "main");
  const buttons = config.armed
    ? [
        (collecting || !collectorNotOnServer(placement)) && collect,
        btn("⏸ 禁用自动采集", actions.armCollector(id, false)),
      ]
    : btn("▶ 激活（让 daemon 定时采集）", actions.armCollector(id, true), "main");
  return html`<div class="btns collector-do">${buttons}</div>`;
}

function runRow({ ok, time, added, note, error }: RefreshEntry): Markup {
  const more = [
    added !== undefined && html`<span>新增 ${added} 条</span>`,
    !!note && html`<span data-no-i18n>${note}</span>`,
    !!error && html`<span data-no-i18n>${error}</span>`,
  ].filter((part) => part !== false);
  return listRow({
    name: html`<b class="${ok ? "ok" : "err"}">${ok ? "✓" : "⚠"}</b> ${fmtTime(time)}`,
    soft: more.length > 0 && more.map((part, i) => html`${i > 0 && " · "}${part}`),
  });
}
