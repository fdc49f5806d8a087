// The connectors tab of the connections page: the accounts that the Vozud is connected to and those that it could be,
// and beside them, for each of its devices, the sources that the device has of its own.

import { addressQuery } from "../../core/address";
import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { addSheet } from "../../core/look/sheets";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { onReread, pageEvery } from "../../core/page";
import { pressable } from "../../core/page-parts/buttons";
import { onSeenAgain } from "../../core/page-parts/seen-again";
import { cxAdbWatchStart, cxPhGot, cxPhRow, cxRemoteGot } from "../local/sources";
import sheet from "./accounts.css" with { type: "text" };
import { availableRows, failedHTML, LOADING, searchHTML } from "./available";
import { connectionRow } from "./connection";
import { pill, sectionHead } from "./look";
import type { ConnectorsData, DeviceGroup, SourceCard } from "./records";
import { CX_GENERAL, connectors, cxFold, cxGroup, cxIsPC, cxLoad, cxRender, type TabState } from "./state";

addSheet("connections-accounts", sheet);

/** First readings and imports go on by themselves; so often the tab then asks how far they are. */
const GOES_ON_MS = 5000;

const isGoingOn = ({ connections, devices }: ConnectorsData): boolean =>
  connections.some(({ status, read_state }) => status === "connecting" || read_state === "reading") ||
  devices.some(({ cards }) =>
    cards.some(({ state, import_job }) => state === "reading" || import_job?.state === "running"),
  );

/** Draws the tab into `root`. What was there before, in this layout, shows until the daemon has answered. */
export async function cxMount(
  root: HTMLElement,
  mobile: boolean,
  readBeside?: TabState["readBeside"],
): Promise<void> {
  const before = connectors._cx?.mobile === mobile ? connectors._cx : undefined;
  const tab: TabState = {
    root,
    mobile,
    draw: drawTab,
    readBeside,
    data: before?.data,
    open: before?.open,
    source: addressQuery().get("source"),
    q: "",
    busy: new Set(),
  };
  connectors._cx = tab;
  if (tab.data) drawTab();
  else draw(root, LOADING);
  onReread(() => cxLoad());
  onSeenAgain(() => cxLoad());
  pageEvery(GOES_ON_MS, () => !document.hidden && tab.data && isGoingOn(tab.data) && cxLoad());
  await cxLoad();
  if (connectors._cx === tab) cxAdbWatchStart();
}

/** A head or a list; lists keep their rows when only one of them changes. */
type Block = Row & { readonly rows?: readonly Row[] };

const block = (key: string, markup: Markup): Block => ({ key, markup });
const list = (key: string, rows: readonly Row[], look = "cx-list"): Block => ({
  key,
  markup: html`<div class="${look}" id="cx-${key}"></div>`,
  rows,
});

function drawTab(): void {
  const { root, data, failure } = connectors._cx!;
  if (!data) return draw(root, failedHTML(failure));
  const group = cxGroup();
  const blocks = group ? sourcesOf(group) : accounts(data);
  if (data.devices.length > 0) blocks.unshift(block("devices", devicesHTML(data.devices, group)));
  drawRows(root, blocks, keepFocus);
  for (const { key, rows } of blocks)
    if (rows) drawRows(document.getElementById(`cx-${key}`)!, rows, keepFocus);
  showChosenDevice(root);
  const count = document.getElementById("cx-tab-n");
  const connections = String(data.connections.length);
  if (count && count.textContent !== connections) count.textContent = connections;
}

function devicesHTML(devices: readonly DeviceGroup[], chosen: DeviceGroup | undefined): Markup {
  const chip = (id: string, label: Part, isChosen: boolean) =>
    pressable(on.cxDev(id), `cxm-chip ${isChosen && "on"}`, label, isChosen && html`aria-current="true"`);
  const device = (one: DeviceGroup) => {
    const isAway = !one.self && !one.online;
    return chip(
      one.id,
      html`<span class="cut" data-no-i18n>${one.name}</span>${isAway && html`<span> · 离线</span>`}`,
      one === chosen,
    );
  };
  return html`<div class="cxm-seg" role="group" aria-label="设备">${chip(CX_GENERAL.id, CX_GENERAL.name, !chosen)}${devices.map(device)}</div>`;
}

const BESIDE_CHOSEN_PX = 12;

/** Once, when the devices are drawn: afterwards the owner scrolls. */
function showChosenDevice(root: HTMLElement): void {
  const devices = root.querySelector<HTMLElement>(".cxm-seg:not([data-placed])");
  if (!devices) return;
  devices.dataset.placed = "";
  devices.scrollLeft = devices.querySelector<HTMLElement>(".on")!.offsetLeft - BESIDE_CHOSEN_PX;
}

function cxDev(id: string): void {
  const tab = connectors._cx!;
  tab.dev = id;
  tab.open = undefined;
  cxRender();
}

/** The accounts follow the Vozud, whatever device it is on. */
function accounts({ connections, catalog, runner }: ConnectorsData): Block[] {
  const { mobile } = connectors._cx!;
  const rows = connections
    .filter((one) => !cxIsPC(one))
    .map((one) => ({ key: one.id, markup: connectionRow(one) }));
  const connected = [
    block("connected-head", sectionHead("已连接", runnerNote(runner))),
    list("connected", rows),
  ];
  const isOld = !mobile && catalog.stale && catalog.connectors.length > 0;
  const old = isOld && pill("exp", "离线目录", { title: catalog.error });
  return [
    ...(rows.length > 0 ? connected : []),
    // What is being typed stays, so it isn't part of what the head is made of.
    { key: "search", markup: () => sectionHead("可用", old, searchHTML()), made: String(old) },
    list("avail-body", availableRows(), mobile ? "cx-list" : "cx-grid"),
  ];
}

const ABLE = "换 ZOD / Claude Code / Codex / WorkBuddy / VelAgent 即可";

function runnerNote(runner: ConnectorsData["runner"]): Part {
  if (!runner || runner.mcp) return false;
  const { name } = runner;
  return pill("err", `${name} 用不了`, {
    title: `当前 Agent（${name}）接不了连接器，对话里用不到这些服务；${ABLE}`,
  });
}

function sourcesOf({ self, name, cards }: DeviceGroup): Block[] {
  const { mobile } = connectors._cx!;
  const isConnected = self ? cxPhGot : cxRemoteGot;
  const rows = (some: readonly SourceCard[]) =>
    some.map((card) => ({ key: card.id, markup: cxPhRow(card, !self) }));
  const connected = rows(cards.filter(isConnected));
  const others = rows(cards.filter((card) => !isConnected(card)));
  const where = `在「${name}」上连`;
  const head = self
    ? sectionHead("可用")
    : mobile
      ? sectionHead(`可用 · ${where}`)
      : sectionHead("可用", pill("loc", where, { sign: "monitor" }));
  return [
    ...(self ? [block("note", dataNote())] : []),
    ...(connected.length > 0
      ? [block("connected-head", sectionHead("已连接")), list("connected", connected)]
      : []),
    block("others-head", head),
    others.length > 0 ? list("others", others) : block("all", html`<p class="cx-fail">都连上了</p>`),
  ];
}

const PROMISES = [
  "读到的东西只存在这台手机，以及你自己登录过的其它设备里；在设备之间同步时是加密传输的。",
  "我们不会把它给到任何第三方，不用它做广告，也不拿它训练模型。",
  "分身整理你的资料时，会把当次需要的那一部分交给模型处理——这是它认识你的方式；只送需要的，处理完不留存。",
  "断开一项之后就不再读它。",
];

/** What becomes of what is read here. */
function dataNote(): Markup {
  const open = !!connectors._cx!.dataOpen;
  const fold = pressable(
    on.cxDataToggle(),
    "link-btn",
    open ? "收起" : "详情",
    html`aria-expanded="${String(open)}"`,
  );
  return html`<div class="cx-data-note">${icon("lock")}<div><p><span>只存在你自己的设备里，不给任何人。</span>${fold}</p>${open && PROMISES.map((promise) => html`<p>${promise}</p>`)}</div></div>`;
}

const on = expose({ cxDev, cxDataToggle: () => cxFold("dataOpen") });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
