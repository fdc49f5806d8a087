// The runs of a collector on its desktop page: a card for each. The newest is open when it has failed.

import { drawLong } from "../../core/drawing/long-list";
import { runCard } from "../../core/inspect/detail-page";
import { on as logs } from "../../core/inspect/log-drawer";
import { draw, html, type Markup } from "../../core/markup";
import { statusPill, type Tone } from "../../core/page-parts/pieces";
import { fmtMs, fmtTimeSec, trunc } from "../../core/words/format";
import { t } from "../../core/words/labels";
import type { CollectorDetail, RefreshEntry } from "./records";

export const logChannel = (id: string): string => `collector-${id}`;

const ERROR_CHARS = 160;

interface Run {
  readonly entry: RefreshEntry;
  /** Counted from the first run. */
  readonly n: number;
  readonly newest: boolean;
}

export function drawHistory(host: Element, id: string, { history, lake }: CollectorDetail): void {
  if (history.length === 0) return draw(host, noHistoryHTML(lake.events));
  const runs = history.map((entry, i) => ({ entry, n: history.length - i, newest: i === 0 }));
  drawLong(host, runs, (run) => runHTML(id, run));
}

function noHistoryHTML(lakeEvents: number): Markup {
  if (lakeEvents === 0) return html`<p class="empty">${t("noData")}</p>`;
  return html`<p class="empty"><span>还没有按次采集记录（采集历史从现在起会持久化保存，daemon 重启不丢）。</span><br><span>Lake 里已有 ${lakeEvents} 条数据 —— 点右侧 📄 events.jsonl 查看。</span></p>`;
}

interface Result {
  readonly tone: Tone;
  readonly word: string;
  readonly summary: string;
}

function resultOf({ ok, records, events }: RefreshEntry): Result {
  if (!ok) return { tone: "failed", word: "⚠ 失败", summary: "拉取失败，已记录，下次采集自动重试" };
  if (events === 0)
    return { tone: "over", word: "— 无变化", summary: `拉取 ${records} 条，diff 后 0 变化，不写 Lake` };
  const summary = `拉取 ${records} 条，diff 出 ${events} 条变化，已写入 Lake 并通知订阅方`;
  return { tone: "fine", word: "✓ 有变化", summary };
}

function runHTML(id: string, { entry, n, newest }: Run): Markup {
  const { tone, word, summary } = resultOf(entry);
  const name = `采集 #${n}`;
  const took = fmtMs(entry.millis);
  return runCard({
    name,
    soft: html`${fmtTimeSec(entry.time)}${!!took && html` · <span>耗时 ${took}</span>`}`,
    pill: statusPill(tone, word),
    open: newest && !entry.ok,
    body: html`<p>本次总结：<span>${summary}</span></p><div class="run-steps">${stepsHTML(entry)}</div>
      <button type="button" class="link-btn" onclick="${logs.openLogDrawer(logChannel(id), name)}">📜 本次日志</button>`,
  });
}

function stepsHTML({ ok, error, records, events }: RefreshEntry): Markup {
  if (!ok) {
    return html`<p class="err">· 错误: <span data-no-i18n>${trunc(error, ERROR_CHARS)}</span></p>
      <p>· Lake 未改动 · _snapshot.json 未改动 · 不发事件</p>`;
  }
  const written =
    events > 0
      ? html`<p>· append <code>events.jsonl</code> · EventBus 通知订阅方</p>`
      : html`<p>· 无 append · 不发事件</p>`;
  return html`<p>· 通过 AgentRunner 拉取 → 返回 ${records} 条记录</p>
    <p>· diff 比对 <code>_snapshot.json</code> → ${events} 条变化</p>${written}`;
}
