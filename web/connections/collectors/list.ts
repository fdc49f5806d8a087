// The connections page: all collectors, on the desktop as cards, on the phone as rows. Its other tab, the connectors, is
// mounted into the same frame.

import { on as nav } from "../../core/back-stack";
import { type Exposed, expose } from "../../core/by-name";
import { draw, drawChanged, html, type Markup, nothing } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { appIconHTML } from "../../core/page-parts/app-icon";
import { btn, pressable } from "../../core/page-parts/buttons";
import { openPage, section, tabBar } from "../../core/page-parts/pages";
import { mChip } from "../../core/page-parts/phone-frame";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { show } from "../../core/page-parts/show";
import { leadsTo } from "../../core/scrolling/left-off";
import { fmtTime } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { on as connections } from "../accounts/replace";
import { connectors, cxRead } from "../accounts/state";
import { cxMount } from "../accounts/tab";
import { _askAgentInChat } from "../ask-vozud";
import { collectorAddress } from "./address";
import { modeOf } from "./modes";
import { nodeTagFor } from "./placement";
import type { CollectorItem } from "./records";
import { readCollectors } from "./run";

const CONNECTORS = "connectors";

/** `#/collectors`, and `#/collectors/connectors` with the other tab. Each says by itself what the other tab holds. */
export async function viewCollectors(tab = ""): Promise<void> {
  const alive = viewGuard();
  const body = openFrame(tab);
  const read = async () => {
    const collectors = await readCollectors();
    if (alive()) showSums(collectors);
    return collectors;
  };
  if (tab === CONNECTORS) {
    draw(body, html`<div id="cx-root"></div>`);
    return cxMount(body.firstElementChild as HTMLElement, false, () => read().catch(() => {}));
  }
  cxTabCount(alive);
  const flash = () => {
    const card = body.querySelector(".cx-flash");
    if (card) leadsTo(card);
    card?.scrollIntoView({ block: "center" });
  };
  await show(body, read, cardsHTML, { fill: flash, givesLeave: true });
}

function openFrame(tab: string): HTMLElement {
  const tabs = [
    { id: "", label: "采集", countId: "collectors-n" },
    { id: CONNECTORS, label: "连接器", countId: "cx-tab-n" },
  ];
  return openPage({
    title: "🔌 连接",
    soft: "分身通过这些连接看见你的世界：每个连接定时把数据采进共享数据湖，供应用蒸馏。",
    actions: btn(
      "➕ 添加连接",
      on.connAskAgent(),
      "plain",
      undefined,
      html`title="跟你的 Agent 说想接什么数据源，它来配置"`,
    ),
    tabs: tabBar("连接", tab === CONNECTORS ? tab : "", tabs, (id) =>
      id ? `#/collectors/${id}` : "#/collectors",
    ),
    remark: html`<span id="collectors-sum"></span>`,
  });
}

function showSums(collectors: readonly CollectorItem[]): void {
  const active = collectors.filter(({ armed }) => armed).length;
  const runs = collectors.reduce((sum, { refreshes }) => sum + refreshes, 0);
  drawChanged(document.getElementById("collectors-n")!, html`${collectors.length}`);
  drawChanged(
    document.getElementById("collectors-sum")!,
    html`${collectors.length} 个连接 · ${active} 已激活 · 累计 ${runs.toLocaleString()} 次采集`,
  );
}

/** Writes how many connections there are into the other tab; without an answer it shows no count. */
async function cxTabCount(alive: () => boolean): Promise<void> {
  const reply = await cxRead().catch(() => null);
  if (reply && alive()) document.getElementById("cx-tab-n")!.textContent = String(reply.connections.length);
}

function cardsHTML(collectors: readonly CollectorItem[]): Markup {
  if (collectors.length === 0) return noneHTML("还没有连接");
  const addCard = pressable(
    on.connAskAgent(),
    "collector-card collector-add",
    html`<i aria-hidden="true">＋</i><b>添加连接</b><p>微信、滴答清单、飞书、本地文件…跟 Agent 说想接什么，它来配</p>`,
  );
  return html`<div class="collector-cards">${collectors.map(cardHTML)}${addCard}</div>`;
}

const noneHTML = (title: string): Markup =>
  html`<div class="empty collectors-none"><i aria-hidden="true">🔌</i><h2>${title}</h2><p>分身还看不见你的世界——先接一个数据源，它才有原料可蒸馏。</p>${btn("➕ 添加连接", on.connAskAgent())}</div>`;

const SIGNS: Readonly<Record<string, string>> = {
  wechat: "💬",
  "wechat-contacts": "👥",
  ticktick: "✅",
  feishu_cal: "📅",
  filesystem: "📁",
  a2a: "🤝",
};
const _connIcon = (id: string): string => (Object.hasOwn(SIGNS, id) ? SIGNS[id]! : "🔌");

function cardHTML(collector: CollectorItem): Markup {
  const { id, display_name, mode, refresh_interval, subscribers, node, placement } = collector;
  return html`<article class="collector-card ${id === connectors._cxFlash && "cx-flash"}">
    ${appIconHTML({ name: id }, "", _connIcon(id))}
    <div><a href="${collectorAddress(id)}" data-no-i18n>${display_name || id}</a> <small data-no-i18n>${id}</small></div>
    <div class="collector-tags">${connModeTag(mode)}${nodeTagFor(node, placement)}</div>
    <p>每 ${refresh_interval || "—"} 采一次 · ${subscribers} 个应用在用</p>
    <footer><span>${stateHTML(collector)}</span>${replaceBtn(collector)}</footer></article>`;
}

/** It ran here, or on another device whose data is here. */
const hasRun = ({ refreshes, remote_seen }: CollectorItem): boolean => refreshes > 0 || remote_seen;

const lastRun = ({ last_ok, last_refresh }: CollectorItem): Markup =>
  html`<b class="${last_ok ? "ok" : "err"}">${last_ok ? "✓" : "⚠"}</b> ${fmtTime(last_refresh)}`;

function stateHTML(collector: CollectorItem): Markup {
  const state = !collector.armed
    ? html`<span>⏸ 未激活</span>`
    : hasRun(collector)
      ? lastRun(collector)
      : html`○ ${t("never")}`;
  const { refreshes } = collector;
  return html`${state}${refreshes > 0 && html` · ${refreshes.toLocaleString()} ${t("refreshes")}`}`;
}

function replaceBtn({ id, replace_with: other }: CollectorItem): Markup | false {
  if (!other) return false;
  const replace = connections.cxReplace(other.connection, other.template, id);
  return btn("换成连接器采集", replace, "plain", undefined, "data-for-good");
}

function connModeTag(id: string): Markup {
  const mode = modeOf(id);
  if (!mode) return nothing;
  return html`<span class="chip ${mode.tone}" title="${mode.means}">${mode.sign} <span>${mode.word}</span></span>`;
}

/** The phone's list of collectors, without sums. */
export async function mCollectorsList(tab = ""): Promise<void> {
  const tabs = [
    { id: "", label: "采集" },
    { id: CONNECTORS, label: "连接器" },
  ];
  const at = tab === CONNECTORS ? tab : "";
  const body = openPage({
    title: "连接 · 数据源",
    back: "#/me",
    tabs: tabBar("连接", at, tabs, (id) => (id ? `#/mcollectors/${id}` : "#/mcollectors")),
  });
  if (tab !== CONNECTORS) return show(body, readCollectors, rowsHTML, { picture: true, givesLeave: true });
  draw(body, html`<div id="cx-root"></div>`);
  await cxMount(body.firstElementChild as HTMLElement, true);
}

function rowsHTML(collectors: readonly CollectorItem[]): Markup {
  const rows = collectors.length > 0 ? rowList(collectors.map(rowHTML)) : noneHTML("还没有数据源");
  return section("分身通过这些连接看见你的世界 · 定时采到共享数据湖", rows);
}

function rowHTML(collector: CollectorItem): Markup {
  const { id, display_name, mode, node, placement, armed, subscribers } = collector;
  const word = modeOf(mode)?.word;
  const replace = replaceBtn(collector);
  return listRow({
    face: mChip("inbox", "amber"),
    name: display_name || id,
    own: true,
    pills: html`${!!word && html`<span class="chip">${word}</span>`}${nodeTagFor(node, placement)}${!armed && html`<span class="chip plain">未激活</span>`}`,
    soft: hasRun(collector)
      ? html`${lastRun(collector)} · <span>${subscribers} 订阅</span>`
      : `${subscribers} 订阅 · 从未采集`,
    controls: replace,
    // An address would bring an arrow; the button has its place.
    act: replace ? nav.mGo(collectorAddress(id)) : collectorAddress(id),
  });
}

function connAskAgent(): Promise<void> {
  return _askAgentInChat(
    t(
      "帮我添加一个数据连接：先告诉我现在支持接入哪些数据源（微信、滴答清单、飞书日历、本地文件等），然后一步步引导我完成配置。我想接的是：",
    ),
  );
}

const on = expose({ connAskAgent });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
