// What the owner can change: on which device the Vozud stays, a new device, joining another Vozud, and this device's name.

import { lastWish } from "../../core/asking";
import { type Exposed, expose, theElement } from "../../core/by-name";
import type { Row } from "../../core/drawing/keyed";
import { html, type Markup } from "../../core/markup";
import { theTick } from "../../core/page-parts/forms";
import { listRow } from "../../core/page-parts/pieces";
import { deed, holds, Look } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { closeSaved } from "../../core/surfaces/layers";
import { toast } from "../../core/toasts/toast";
import { fmtShortDay, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { account, acctExpect, acctRead } from "../early";
import type { AccountStatus } from "../records";
import { pairingActs } from "./pairing";
import { closeUntouchedName, nameField, page, pinnedTo, redraw, reloadDevices, runningOp } from "./state";

/**
 * Shows three states in one switch: pinned to this device, pinned to another, or not pinned. When
 * another device holds the pin the switch is on but locked, and its name stands where the word for
 * this device would be.
 */
function pinHTML(status: AccountStatus): Markup {
  const pinned = pinnedTo(status);
  const isNode = status.role === "frozen" || status.role === "node";
  const isElsewhere = pinned !== undefined && !pinned.this_device;
  // The comparison binds tighter than `??`, so a wish of false also counts: with a pinned device
  // and a wish of false the switch already shows off. Only without a wish does the status decide.
  const isOn = page._acctPinWish ?? pinned !== undefined;
  const canChange = page._acctPinWish === undefined && !runningOp(status) && !isNode && !isElsewhere;
  const since = timeOf(pinned?.since);
  const day = since && html`<span>${` · 自 ${fmtShortDay(since)}`}</span>`;
  const place = pinned?.this_device ? "本机" : html`<span data-no-i18n>${pinned?.name}</span>`;
  return listRow({
    icon: "pin",
    name: "固定中心",
    soft: pinned ? html`<span>${place}</span>${day}` : "未固定",
    controls: html`<input type="checkbox" role="switch" class="sw" aria-label="固定中心" ${isOn && "checked"} ${!canChange && "disabled"} onchange="${on.acctPinToggle(theTick)}">`,
  });
}

function addHTML(status: AccountStatus): Markup {
  // Three cases follow: nothing running, or a running "add", leaves the row usable, and
  // acctAddToggle then starts a code or folds the area. Any other running operation takes the
  // action away.
  const op = runningOp(status);
  const isOut = op !== undefined && op.kind === "add";
  return listRow({
    icon: "plus",
    name: "添加设备",
    soft: isOut ? "配对码已出，等新设备输入" : "本机出一个 6 位配对码，在新设备的「加入已有分身」页填进去",
    act: op && !isOut ? undefined : pairingActs.acctAddToggle(),
    opens: !op || isOut,
  });
}

/**
 * A pin on any device blocks joining, not just a pin on this one: the row then loses its link and
 * says why.
 */
const joinHTML = (status: AccountStatus): Markup =>
  listRow({
    icon: "enter",
    name: html`<span>加入已有分身</span> <small>（替换本机分身）</small>`,
    soft: pinnedTo(status) ? "固定中心时不可用" : "把另一台设备上的分身搬到本机；本机现有分身会被替换",
    act: pinnedTo(status) ? undefined : "/join.html",
  });

/**
 * The id on the name is also how acctRenameSubmit finds this row's button again.
 */
const nameHTML = ({ device }: AccountStatus): Markup =>
  listRow({
    icon: "edit",
    name: "本机设备名",
    soft: html`<span>当前：</span><b id="acct-my-name" ${!!device.name && "data-no-i18n"}>${device.name || "未命名"}</b><span> · 其它设备的列表里看到的就是这个名字</span>`,
    act: on.acctRenameToggle(),
    opens: true,
  });

/**
 * Serves both the field's maxlength and the check on submit. Both count UTF-16 units, so an emoji
 * may take two or more of the 32.
 */
const NAME_MAX = 32;

/**
 * `value` becomes the field's defaultValue, against which closeUntouchedName tells typed text from
 * untouched. The `return false` keeps the browser from submitting the form itself and leaving the
 * page.
 */
const renameHTML = ({ device }: AccountStatus): Markup =>
  html`<form id="acct-rename" onsubmit="${on.acctRenameSubmit(theElement)};return false"><div><input id="acct-rename-in" class="inp" value="${device.name}" maxlength="${NAME_MAX}" placeholder="1–32 字符，例如：Windows 台式机" aria-label="本机设备名" autocomplete="off"><button class="btn">保存</button></div><small id="acct-rename-msg" role="status"></small></form>`;

export function manageRows(status: AccountStatus): Row[] {
  const rows: Row[] = [];
  if (status.identity) rows.push({ key: "pin", markup: pinHTML(status) });
  rows.push({ key: "add", markup: addHTML(status) });
  // Both stay the same element while they are open, whatever is read meanwhile.
  const code = html`<div id="acct-add"></div>`;
  // The area is empty here. acctRefreshParts fills it with pairingRows right after these rows are
  // drawn, and expects the element to exist by then.
  if (page._acctAddOpen) rows.push({ key: "code", markup: code, made: "open" });
  rows.push({ key: "join", markup: joinHTML(status) }, { key: "name", markup: nameHTML(status) });
  if (page._acctRenameOpen) rows.push({ key: "rename", markup: () => renameHTML(status), made: "open" });
  return rows;
}

/**
 * The wish is set before the redraw, so the switch holds its new place and is locked while the
 * request is out.
 */
const acctPinToggle = lastWish(async (isOn: boolean, isLast) => {
  page._acctPinWish = isOn;
  redraw();
  const done = await deed<unknown>(
    "没能改固定中心",
    (send) => send("/api/account/pin-center", "POST", { on: isOn }),
    {
      sets: "/api/account/pin-center",
      look: holds(acctRead, (status) => !!status && (pinnedTo(status) !== undefined) === isOn),
    },
  );
  // Spreading the known device makes it the pinned one. When switching off, pinned_device is
  // filled in too, but pinnedTo ignores it once pinned_center is false.
  const { device } = account._acctStatus ?? {};
  if (done !== undefined && device)
    acctExpect({ pinned_center: isOn, pinned_device: { ...device, since: "", this_device: true } });
  // An overtaken call must not clear the wish, which by now belongs to a later one.
  if (!isLast()) return;
  // The wish goes only after this read, so the switch doesn't jump back to an old status in
  // between. A failed read is swallowed, or the switch would stay locked.
  await acctRead().catch(() => {});
  page._acctPinWish = undefined;
  redraw();
});

function acctRenameToggle(): void {
  const opens = !page._acctRenameOpen;
  if (opens) page._acctRenameOpen = true;
  else closeUntouchedName();
  // Has to come before nameField, since drawing is what creates or removes the field. After
  // closing, the lookup finds null and the rest does nothing.
  redraw();
  const field = nameField();
  field?.focus();
  // Selected only on opening; otherwise the next key would wipe out what was typed.
  if (opens) field?.select();
  field?.form?.scrollIntoView({ block: "nearest" });
}

async function acctRenameSubmit(form: HTMLElement): Promise<void> {
  const say = (text: string, look = "err") => {
    const line = form.querySelector<HTMLElement>(":scope > small")!;
    line.className = look;
    line.textContent = text;
  };
  // Trimmed first, so a name of spaces counts as empty and outer spaces don't count towards the
  // limit.
  const name = form.querySelector("input")!.value.trim();
  if (!name) return say("名字不能为空");
  if (name.length > NAME_MAX) return say("最多 32 字符");
  say("保存中…", "");
  const done = await deed(
    "设备名没改成",
    async (send) => fit(RENAMED, await send("/api/account/device", "POST", { name })),
    {
      // Answers whether the form is still on the page, as the message is of no use in a form that
      // is gone.
      at(why) {
        say(why);
        return form.isConnected;
      },
      sets: "/api/account/device",
      look: new Look(async () => (await acctRead())?.device.name === name && fit(RENAMED, {})),
    },
  );
  if (!done) return;
  // The rename can succeed in part: a reason here means that the name was changed but the records
  // on the device weren't, so it is told as an error although the form closes.
  const { remote_error: why } = done;
  say("", "");
  const isClosed = closeSaved(form, () => {
    page._acctRenameOpen = false;
  });
  if (why) toast(t("设备名已改，这台设备上的记录没改成：{why}", { why }), "error");
  else toast(t("本机设备名已改为「{name}」", { name }), "success");
  const { device } = account._acctStatus ?? {};
  // Put in before the reload, so the new name is known even if that read fails.
  if (device) acctExpect({ device: { ...device, name } });
  await reloadDevices();
  // Looked up only after the reload has redrawn the rows. Focus goes back to the button only if it
  // has fallen to the body, so a field the owner has moved to meanwhile keeps it.
  const opener = document.getElementById("acct-my-name")?.closest(".list-row")?.querySelector("button");
  if (isClosed && document.activeElement === document.body) opener?.focus({ preventScroll: true });
}

const RENAMED = { remote_error: "" };

const on = expose({ acctPinToggle, acctRenameToggle, acctRenameSubmit });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
