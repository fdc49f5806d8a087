// What the "＋" of the conversation lists offers: a menu below the desktop's button, a sheet on the phone.

import { moveInMenu } from "../../chat/message/menu";
import { callUp, type Exposed, expose } from "../../core/by-name";
import { icon, type PhoneIconName } from "../../core/icons";
import { element, html, type Markup } from "../../core/markup";
import { mMeChip } from "../../core/phone-frame";
import { listRow, rowList } from "../../core/pieces";
import { mSheet, on as sheets } from "../../core/surfaces/phone-sheets";
import { openPopover, type Popover } from "../../core/surfaces/popover";
import { on as adding } from "./adding";

type Entry = readonly [sign: PhoneIconName, label: string, act: Markup];

const BELOW = 6;
const TO_THE_LEFT = 150;
const EDGE = 8;

let menu: Popover | undefined;

function a2aPlusMenu(button: HTMLElement): void {
  if (menu && !menu.signal.aborted) return menu.close();
  const entries: Entry[] = [
    ["group", "发起群聊", callUp("groupCreateDrawer")],
    ["addc", "加好友", adding.a2aAddFriendDrawer()],
    ["enter", "加入群", callUp("groupJoinDrawer")],
    ["bot", "创建 Agent", callUp("myAgentCreateDrawer")],
  ];
  const items = entries.map(
    ([sign, label, act]) =>
      html`<button type="button" role="menuitem" onclick="${act}">${icon(sign)}${label}</button>`,
  );
  const surface = element(html`<div class="pc-ctxmenu" role="menu">${items}</div>`);
  const { right, bottom } = button.getBoundingClientRect();
  surface.style.top = `${bottom + BELOW}px`;
  surface.style.left = `${Math.max(EDGE, right - TO_THE_LEFT)}px`;
  menu = openPopover(surface, (event) => moveInMenu(surface, event), button);
  // Before the entry acts: what it opens then gets the focus.
  surface.addEventListener("click", menu.close, { capture: true });
  surface.querySelector("button")!.focus();
}

function mPlusSheet(): void {
  const entries: Entry[] = [
    ["scan", "扫一扫", callUp("mScanQR")],
    ["group", "发起群聊", callUp("mCreateGroupSheet")],
    ["addc", "加好友", adding.mAddFriendSheet()],
    ["enter", "加入群", callUp("mGroupJoinSheet")],
    ["bot", "创建 Agent", callUp("mMyAgentCreateSheet")],
  ];
  const rows = entries.map(([sign, name, act]) =>
    listRow({ name, face: mMeChip(sign), act: html`${sheets.mCloseSheet()};${act}` }),
  );
  mSheet(html`<h2>${icon("plus")} 更多</h2><div class="friend-form">${rowList(rows)}</div>`);
}

const on = expose({ a2aPlusMenu, mPlusSheet });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
