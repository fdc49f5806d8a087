// What each data source of an app is doing right now, in the bar above the app's interface.

import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { html, type Markup } from "../../core/markup";
import { pageEvery } from "../../core/page";
import { pressable } from "../../core/page-parts/buttons";
import { statusDot, type Tone } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { fit, type Shaped } from "../../core/shape";
import { fmtDur, timeOf } from "../../core/words/format";

const COLLECTOR = {
  id: "",
  display_name: "",
  /** It works for this app alone. */
  dedicated: false,
  collecting: false,
  collecting_since: "",
  /** "des" when the owner has chosen the period. */
  collecting_kind: "",
  armed: false,
};
type CollectorStatus = Shaped<typeof COLLECTOR>;

/**
 * The time a collection has taken is worked out only when its chip is drawn, so reading once a
 * second is also what makes it count up.
 */
const EVERY_MS = 1000;

export function watchCollectors(area: Element, name: string): void {
  const read = async () => {
    // A failed request becomes null, which is told apart from an app without sources: null draws
    // the one row `UNKNOWN`, an empty list draws no chips. The next round tries again by itself.
    const reply = await api(`/api/apps/${encodeURIComponent(name)}/collector-status`).catch(() => null);
    const { collectors } = fit({ collectors: [COLLECTOR] }, reply);
    const chips = collectors.map((one) => ({ key: one.id, markup: chipHTML(one) }));
    drawRows(area, reply ? chips : [{ key: "", markup: UNKNOWN }], keepFocus);
  };
  // The first read starts at once, and nobody waits for it; otherwise the bar would stay as it was
  // for the first second.
  read();
  pageEvery(EVERY_MS, read);
}

const UNKNOWN = html`<span>数据源状态暂不可用</span>`;

/**
 * A start that can't be read counts as now, which gives about zero seconds instead of NaN. A start
 * 65 seconds ago hands 65 to `fmtDur`.
 */
function elapsed({ collecting_since: since }: CollectorStatus): string {
  return fmtDur((Date.now() - (timeOf(since)?.getTime() ?? Date.now())) / 1000);
}

type State = readonly [look: string, tone: Tone, words: Markup | string, hint: string];

/**
 * Collecting is asked first, so a collector at work shows as active even when `armed` is false.
 * Only one that rests is told apart as off or idle.
 */
function stateOf(collector: CollectorStatus): State {
  const { collecting, collecting_kind: kind, armed } = collector;
  if (collecting) {
    const words = html`<span>${kind === "des" ? "指定采集" : "正在采集"}</span> ${elapsed(collector)}`;
    return ["active", "going", words, "点击查看采集详情"];
  }
  if (!armed) return ["off", "over", "未激活", "采集器未激活"];
  return ["idle", "fine", "空闲", "当前空闲，点击查看采集详情"];
}

/**
 * The chip leads to the collector's own page. An empty display name falls back to the id, so a
 * chip always has words to press.
 */
function chipHTML(collector: CollectorStatus): Markup {
  const { id, display_name, dedicated } = collector;
  const [look, tone, words, hint] = stateOf(collector);
  const name = html`<span data-no-i18n>${display_name || id}</span>`;
  return pressable(
    `#/collector/${encodeURIComponent(id)}`,
    `appui-source ${look}`,
    html`${statusDot(tone, name)}${dedicated && html`<small>专属</small>`}<small>${words}</small>`,
    html`title="${hint}"`,
  );
}
