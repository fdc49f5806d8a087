// Where the Vozud is now, and the devices that have joined.

import { type Exposed, expose } from "../../core/by-name";
import { type IconName, icon } from "../../core/drawing/icons";
import type { Row } from "../../core/drawing/keyed";
import { isMobileMode } from "../../core/layout";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { listRow, statusPill } from "../../core/page-parts/pieces";
import { isMissing } from "../../core/requests/daemon";
import { deed, hasEnded } from "../../core/requests/deed";
import { mConfirm } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { DAY_MS, fmtAgo, fmtTime, MINUTE_MS, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { partsHTML } from "../progress";
import type { AccountDevice, AccountStatus } from "../records";
import { askDevices, page, pinnedTo, redraw, reloadDevices, runningOp } from "./state";

const strip = (sign: IconName, tone: "" | "good" | "soon", text: Markup): Markup =>
  html`<p class="acct-strip ${tone}">${icon(sign)}<span>${text}</span></p>`;

const nameHTML = (name: string): Markup =>
  name ? html`<b data-no-i18n>${name}</b>` : html`<b>另一台设备</b>`;

/** The one sentence on where the Vozud is. */
export function stripHTML(status: AccountStatus): Markup {
  // The order of the cases decides: no identity comes first, then a pin, then the role. A pin to
  // another device speaks only if this one is a node; with another role the sentences further down
  // apply.
  const { identity, role, frozen, active } = status;
  const pinned = pinnedTo(status);
  if (!identity)
    return strip(
      "info",
      "",
      html`本机还没有分身。<b>加入已有分身</b>可把别处的分身搬过来，或在登录页给分身起个名字从头开始。`,
    );
  if (pinned?.this_device) return strip("pin", "good", html`分身固定在 <b>这台设备</b> 上。`);
  if (pinned && role === "node")
    return strip(
      "pin",
      "soon",
      html`分身固定在 ${nameHTML(pinned.name)} 上。本机是节点：只读分身、采集照常。`,
    );
  if (role === "active") return strip("check", "good", html`分身正在 <b>这台设备</b> 上。`);
  if (role === "frozen") {
    // The name given with the freeze comes first, then that of the active device; if both are
    // empty, nameHTML says "another device".
    const holder = nameHTML(frozen?.active_name || active.name);
    return strip("lock", "soon", html`分身正在 ${holder} 上使用。本机是节点：只读分身、采集照常。`);
  }
  // Left for whatever is neither active nor frozen, such as a node while nothing is pinned.
  const stale = active.stale && "（邮局暂时连不上，这是上次的结果）";
  return strip("info", "", html`还没有设备在使用分身${stale}。本机第一次收发消息时会自动成为中心。`);
}

/**
 * The first match wins, so Android stands before Linux for a platform that names both. "win"
 * counts only as the whole word, because "darwin" ends in it too.
 */
const PLATFORMS: readonly (readonly [RegExp, string])[] = [
  [/android/, "Android"],
  [/darwin|^mac$|macos/, "macOS"],
  [/windows|^win$/, "Windows"],
  [/linux/, "Linux"],
];

function platformName(platform: string): string {
  const word = platform.toLowerCase();
  // An unknown platform shows its own word in lower case; only an empty one is called unknown.
  return PLATFORMS.find(([pattern]) => pattern.test(word))?.[1] ?? (word || "未知平台");
}

/** "3 分钟前"; nothing for never. */
export function shortAge(wire: string): string {
  const then = timeOf(wire);
  return then ? fmtAgo(then, { justMs: 2 * MINUTE_MS }) : "";
}

/** When a device was last seen. */
function awayText(wire: string): string {
  const then = timeOf(wire);
  // No readable time: empty, or a year 0001 as in Go's zero time, means never seen, and anything
  // else unreadable gives a dash.
  if (!then) return wire === "" || wire.startsWith("0001") ? "从未在线" : "—";
  // Seen 12 days ago reads as an age, 45 days ago as a date; the limit is 30 days.
  return Date.now() - then.getTime() < 30 * DAY_MS ? `${shortAge(wire)}在线` : `最近 ${fmtTime(wire)} 在线`;
}

/**
 * Empty when there was no sync, and a count of 0 files is left out.
 */
function lastSyncText({ last_sync_at, last_sync_files }: AccountDevice): string {
  const age = shortAge(last_sync_at);
  return age && `最近同步 ${age}${last_sync_files ? `，${last_sync_files} 个文件` : ""}`;
}

const ROLES = {
  pinned: statusPill("fine", "固定中心"),
  active: statusPill("fine", "中心"),
  node: statusPill("going", "节点"),
  offline: statusPill("over", "离线"),
};

function deviceHTML(device: AccountDevice, status: AccountStatus): Markup {
  const { id, name, platform, this_device: isHere, exec_online, last_seen } = device;
  const isPinned = pinnedTo(status)?.id === id;
  // Without a role from the account, this device counts as a node and another one as offline.
  const role = device.role || (isHere ? "node" : "offline");
  // The pin goes before the role, and a role other than active or node falls back to the offline
  // pill.
  const pill = isPinned ? ROLES.pinned : role === "active" || role === "node" ? ROLES[role] : ROLES.offline;
  // This device, the pinned one and the active one get no button at all. For the rest the button
  // is there, but disabled while an operation runs.
  const canGo = !isHere && !isPinned && role !== "active";
  const more = html`title="${t("移除 {name}", { name })}" ${!!runningOp(status) && "disabled"}`;
  return listRow({
    icon: /android/i.test(platform) ? "phone" : "monitor",
    name: name ? html`<span data-no-i18n>${name}</span>` : "未命名设备",
    pills: html`${isHere && html`<small class="acct-here">（本机）</small>`}${pill}`,
    soft: partsHTML([
      platformName(platform),
      isHere || exec_online ? "在线" : awayText(last_seen),
      lastSyncText(device),
    ]),
    controls: canGo && btn("移除", on.acctRemove(id, name), "quiet", "x", more),
  });
}

export function deviceRows(status: AccountStatus): Row[] {
  const { _acctDevices: devices, unread } = page;
  // A list with devices is shown even if a later reading failed. Below, undefined means not read
  // yet, or failed when unread holds a message, while an empty list means that there are none.
  if (devices?.length)
    return devices.map((device) => ({ key: device.id, markup: deviceHTML(device, status) }));
  const line = (markup: Markup): Row[] => [{ key: "", markup: html`<p class="acct-none">${markup}</p>` }];
  if (!devices && !unread) return line(html`载入中…`);
  if (!devices)
    return line(
      html`<span class="err">${t("设备列表没读到：{message}", { message: unread })}</span>${btn("重试", on.acctReloadDevices())}`,
    );
  // The hint about the 6-digit code needs a Vozud on this device, since another one would be
  // joining it.
  const how =
    status.identity &&
    html`<span>点下面「添加设备」出一个 6 位码，在另一台设备的登录页点「加入已有分身」把它填进去。</span>`;
  return line(html`<span>还没有其它设备。</span>${how}`);
}

const WARNING = "它将不能再收发消息；已复制到它上面的密钥拿不回，彻底切断要「换钥匙」（第二期）。";

async function acctRemove(id: string, name: string): Promise<void> {
  const title = t("移除 {name}？", { name: name || t("这台设备") });
  const isSure = isMobileMode()
    ? await mConfirm(title, WARNING, { danger: true })
    : confirm(`${title}\n\n${WARNING}`);
  if (!isSure) return;
  // Reads the list afresh rather than trusting the page's copy. It serves both the check after a
  // "missing" answer and the look that deed is given.
  const isThere = async () => (await askDevices()).some((device) => device.id === id);
  const done = await deed(
    "移除失败：{message}",
    (send) =>
      send(`/api/account/devices/${encodeURIComponent(id)}`, "DELETE").catch(async (failure) => {
        // It may have been removed from another device.
        if (!isMissing(failure) || (await isThere())) throw failure;
      }),
    { look: hasEnded(isThere) },
  );
  // After a failure the list is read again, as what the page shows may no longer hold.
  if (!done) return reloadDevices();
  // Takes the row out at once, so the page doesn't wait for the reading at the end, which then
  // brings the daemon's own list.
  page._acctDevices = page._acctDevices?.filter((device) => device.id !== id);
  redraw();
  toast(t("已移除 {name}", { name: name || t("设备") }), "success");
  await reloadDevices();
}

/**
 * Gives the imported function the name under which it is exposed and which the retry button calls.
 */
const acctReloadDevices = reloadDevices;

const on = expose({ acctRemove, acctReloadDevices });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
