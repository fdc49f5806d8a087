// The owner's devices: which one has the Vozud, which others have joined, and what can be changed. The heartbeat keeps the page
// up to date, piece by piece, so that nothing half typed or half pressed is lost.

import { type Exposed, expose } from "../../core/by-name";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { addSheet } from "../../core/look/sheets";
import { drawChanged, html, type Markup } from "../../core/markup";
import { onPageEnd } from "../../core/page";
import { openPage, section } from "../../core/page-parts/pages";
import { foldRow, rowList } from "../../core/page-parts/pieces";
import { show } from "../../core/page-parts/show";
import { isMissing } from "../../core/requests/daemon";
import { errCard, messageOf, toast } from "../../core/toasts/toast";
import { fmtTime } from "../../core/words/format";
import { account, acctRead } from "../early";
import { lineHTML, partsHTML, SyncProgress } from "../progress";
import type { AccountStatus, LastSync } from "../records";
import sheet from "./devices.css" with { type: "text" };
import { deviceRows, stripHTML } from "./list";
import { manageRows } from "./manage";
import { followCode, pairingRows } from "./pairing";
import { closeUntouchedName, hasJustEnded, page, pairing, readDevices, redraw, reloadDevices } from "./state";
import { vaultRows } from "./vault";

addSheet("account-devices", sheet);

const ABOUT =
  "同一分身可装在多台设备，任一时刻只有一台是「中心」在收发消息；其余设备是节点：只读分身、采集照常。";

export function viewAccountDevices(): void {
  page._acctAddOpen = false;
  // Half a name comes back by itself, if its field is there.
  onPageEnd(closeUntouchedName);
  const host = openPage({
    title: "设备与节点",
    soft: ABOUT,
    back: "#/me/settings",
    phone: { back: "#/me" },
  });
  const fill = () => {
    body = $("acct-body");
    acctRefreshParts();
  };
  show(host, read, () => FRAME, { fill, failed: unreadHTML });
}
export const mAccountDevices = viewAccountDevices;

/** The list of devices may take its time. */
async function read(): Promise<AccountStatus> {
  readDevices().then(redraw);
  const status = await acctRead();
  if (!status) throw new Error("未知错误");
  return status;
}

function unreadHTML(failure: unknown, again: Markup): Markup {
  const isOld = isMissing(failure);
  const says = html`<p><span>读不到分身账户状态：</span><span>${messageOf(failure)}</span></p>${isOld && html`<p>老版本后端没有这组接口；升级到 3.12.0 后再来。</p>`}`;
  return errCard(failure, again, says);
}

const FRAME = html`<div id="acct-body"><div id="acct-status"></div>
  ${section("已加入的设备", html`<div id="acct-list" class="row-list"></div>`)}
  <div id="acct-vault" class="row-list"></div><div id="acct-lastsync"></div>
  ${section("管理", html`<div id="acct-manage" class="row-list"></div>`)}</div>`;

const DIRECTIONS = new Map([
  ["takeover", "接管"],
  ["join", "加入"],
]);

function lastSyncHTML(last: LastSync, isOpen: boolean): Markup {
  const { at, from, direction, duration_ms } = last;
  const name = partsHTML([
    SyncProgress.ago(at) || fmtTime(at),
    !!from.name && html`来自 <span data-no-i18n>${from.name}</span>`,
    DIRECTIONS.get(direction),
  ]);
  const took = Number(duration_ms) > 0 && `用时 ${SyncProgress.fmtDur(duration_ms)}`;
  const soft = partsHTML([lineHTML(SyncProgress.summaryLine(last)), took]);
  const row = { icon: "refresh", name: html`<span title="${fmtTime(at)}">${name}</span>`, soft } as const;
  return section("上次同步", rowList(foldRow(row, SyncProgress.catsHTML(last), isOpen)));
}

function lastSyncRows({ last_sync }: AccountStatus, host: Element): Row[] {
  if (!last_sync?.categories) return [];
  const isOpen = host.querySelector("[aria-expanded=true]") !== null;
  return [{ key: "last", markup: lastSyncHTML(last_sync, isOpen) }];
}

const $ = (id: string) => document.getElementById(id)!;

/** Not the phone's last picture of it, which is about to go with all that is drawn into it. */
let body: Element | undefined;

/** Shows what is known now, where the page is open. What hasn't changed is left alone. */
function acctRefreshParts(): void {
  const status = account._acctStatus;
  if (!body?.isConnected || !status) return;
  if (hasJustEnded()) {
    if (pairing()) toast(pairing()?.detail || "新设备已加入", "success");
    reloadDevices();
  }
  followCode();
  drawChanged($("acct-status"), stripHTML(status));
  drawRows($("acct-list"), deviceRows(status), keepFocus);
  drawRows($("acct-vault"), vaultRows(status), keepFocus);
  drawRows($("acct-lastsync"), lastSyncRows(status, $("acct-lastsync")), keepFocus);
  drawRows($("acct-manage"), manageRows(status), keepFocus);
  if (page._acctAddOpen) drawRows($("acct-add"), pairingRows(), keepFocus);
}

const on = expose({ acctRefreshParts });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
